// The pages of the original look: menus, campaign screens, pause pages; their colours, pictures and words.
#pragma once

#include "sampledata/texts.h"

#include <filesystem>

namespace sampledata {

void writePages(const std::filesystem::path& dataFolder);

// The words that text boxes of the pages show, for the table of texts.
const Texts& pageTexts();

} // namespace sampledata
