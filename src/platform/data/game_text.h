// The older game's texts, fonts and drawn texts in the active language.
#pragma once

#include <string>

namespace vyr::formats {
struct Font;
struct StringTable;
} // namespace vyr::formats

namespace vyr::platform {

// Texts are in the active code page. `overrideFile`: the text file a mission brings along.
formats::StringTable loadGameText(const std::string& dataDir, const std::string& overrideFile = {});
formats::Font loadGameFont(const std::string& dataDir, bool coloured); // throws when there is none

std::string uiR16Path(const std::string& dataDir);
const std::string& uiGfxOverlayDir(); // empty: none
std::string campaignTextSuffix();     // of translated mission files

} // namespace vyr::platform
