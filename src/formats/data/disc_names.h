// More words that must match the older game's files: those of its installer and of the console's disc.
#pragma once

#include <array>
#include <string_view>
#include <utility>

namespace vyr::formats::names {

inline constexpr const char* kEdition = "Fenwright"; // the community edition, which has an installer

// Films of the console's disc with another name than in the older game.
inline constexpr std::pair<std::string_view, const char*> kPs1Montages[] = {
    {"v_mntg", "mntg_vel"}, {"m_mntg", "mntg_mor"}, {"i_mntg", "mntg_ilv"}};
// Banks of speech, by house, and the one that goes on where they end. A bank's table is NAME.dat.
inline constexpr std::array<const char*, 3> kPs1Speech{"svel", "smor", "silv"};
inline constexpr const char* kPs1CommonSpeech = "mvel";
inline constexpr const char* kPs1Text = "vyrtext.dat";

} // namespace vyr::formats::names
