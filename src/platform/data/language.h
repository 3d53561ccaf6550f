// The language in use: what the user chose, served by what is installed.
//
// applyLanguage publishes a new record each time and keeps the old ones until the program ends, so that a
// worker may go on reading the one it holds.
#pragma once

#include "formats/text/translations.h"
#include "platform/base/settings.h"

#include <cstdint>
#include <string>

namespace vyr::platform {

formats::lang::Selection languageSelection(const Settings& settings);
// The language's own name, or its name in the player's language where the game's texts cannot write that.
std::string languageName(formats::lang::Id id, bool shortAiName = false);
// Changes whenever the language has to be applied again.
std::string languageKey(const Settings& settings);
void noteAiVoicesChanged(); // any thread
std::int32_t aiVoicesGeneration();

std::string defaultTranslationDir(const std::string& dataDir);
std::string translationDir(const Settings& settings, const std::string& dataDir);
std::string defaultAiVoicesDir();
std::string aiVoicesDir(const Settings& settings);
std::string findOwnRuText(const std::string& folder);
bool ps1DiscIsRussian(const std::string& image); // slow the first time

void applyLanguage(const Settings& settings, const std::string& dataDir, const std::string& ps1Image = {},
                   const std::string& extraMovieDir = {});
const formats::lang::Resolved& activeLanguage();
const formats::lang::Sources& languageSources();

} // namespace vyr::platform
