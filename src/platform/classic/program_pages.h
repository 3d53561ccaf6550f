// Pages that the older game never had, and its own pages with buttons for what this program adds. They are
// put together from copies of the older game's widgets, so that they look like the pages around them.
#pragma once

#include "formats/data/ui_pages.h"

#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace vyr::platform {

namespace pages {
inline constexpr const char* kMain = "MAINMENU";
inline constexpr const char* kDifficulty = "DIFFICULTY"; // another's name begins with it
inline constexpr const char* kHouses = "HOUSESELECTION";
inline constexpr const char* kOpponents = "MULTIPLAYERTYPE"; // against whom to play
inline constexpr const char* kSkirmish = "SKIRMISH";
inline constexpr const char* kNetwork = "IPXLOBBY"; // the local one
inline constexpr const char* kInternet = "INETLOGON";
inline constexpr const char* kSettings = "SETTINGS";
inline constexpr const char* kOptions = "OPTIONS";
inline constexpr const char* kMusic = "SOUNDOPTIONS";
inline constexpr const char* kLoad = "LOAD";
inline constexpr const char* kNoSaves = "NO_SAVED_GAMES";
inline constexpr const char* kMissions = "LOADMISSION";
inline constexpr const char* kCredits = "CREDITS";
inline constexpr const char* kScore = "SCORE";
// The program's own
inline constexpr const char* kLanguage = "VYR_LANGUAGE";
inline constexpr const char* kCustomMissions = "VYR_CUSTOMMISSIONS";
inline constexpr const char* kCommunity = "VYR_COMMUNITY";
inline constexpr const char* kCommunityCampaign = "VYR_COMMUNITYCAMPAIGN";
// Only buttons name these: they lead out of the original look's pages.
inline constexpr const char* kDataFolder = "VYR_DATAFOLDER";
inline constexpr const char* kArtPack = "VYR_ARTPACK";
} // namespace pages

// The older game's own page of a name; null when its data has none.
using OriginalPages = std::function<const formats::UilPage*(const std::string& name)>;

// Nothing when the program has no such page, or when the widgets are missing that it is made from.
std::optional<formats::UilPage> programPage(std::string_view name, const OriginalPages& original);

} // namespace vyr::platform
