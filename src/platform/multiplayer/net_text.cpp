/*
 * Puts the network code's English messages into the player's language at the moment they are
 * shown. trNet looks up the whole text first, then takes it apart with match along the known
 * patterns and lets fill put the values into the translated pattern. A text that fits nowhere
 * comes back unchanged. blockerText builds on trNet but words problems with files itself, and
 * trSeat handles the names of computer players.
 */
#include "platform/multiplayer/net_text.h"

#include "render/text/translate.h"

#include <optional>
#include <string_view>
#include <vector>

namespace vyr::platform {

using render::tr;
using render::trf;

namespace {

// The network code's messages as their writers put them together; the first that fits counts.
constexpr const char* kPatterns[]{
    "Online server not available (%s): %s",
    "Online server not available (%s)",
    "Not a room code or invite link: \"%s\" (e.g. EU-K7QZ3M)",
    "Not a room code: \"%s\" (e.g. EU-K7QZ3M)",
    "Unknown region \"%s\" in the room code (this game knows: %s)",
    "version mismatch: the host runs network protocol %s, you run %s (use the same Corvane build)",
    "game data mismatch: the rules files (data/bin: Templates.bin, VARS.BIN, ...) differ%s",
    "cannot read the host's game (%s): use the same Corvane build",
    "cannot create a UDP socket: %s",
    "cannot use UDP port %s: %s",
    "cannot find the address of \"%s\"",
    "bad address \"%s\" (HOST or HOST:PORT)",
    "%s joined from %s",
    "%s left (connection lost)",
    "%s was removed",
    "%s left",
    "waiting for %s to be ready",
    "%s does not have this saved game",
    "Missing original game data: install the game data (%s)",
    "the joiner cancelled: %s",
    "the received files do not match the host's (fingerprint %s, host %s)",
};

// What stands in the places of the pattern's "%s"; none: the text is another.
std::optional<std::vector<std::string>> match(std::string_view text, std::string_view pattern) {
    // Cuts text and pattern from the left in step. "Ann joined from X" against "%s joined from %s"
    // finds " joined from " at 3, which gives "Ann", and the rest up to the end gives "X". The
    // pattern must contain at least one "%s".
    std::vector<std::string> values;
    std::size_t place = pattern.find("%s");
    if (!text.starts_with(pattern.substr(0, place))) return {};
    text.remove_prefix(place);
    while (place != std::string_view::npos) {
        pattern.remove_prefix(place + 2);
        place = pattern.find("%s");
        const std::string_view next = pattern.substr(0, place);
        // The last piece is tied to the end of the text, so the last value may contain that piece
        // itself. Earlier values end at the first place where the next piece occurs.
        const bool last = place == std::string_view::npos;
        if (last && !text.ends_with(next)) return {};
        const std::size_t at = last ? text.size() - next.size() : text.find(next);
        if (at == std::string_view::npos) return {};
        values.emplace_back(text.substr(0, at));
        text.remove_prefix(at + next.size());
    }
    return values;
}

std::string fill(const char* format, std::vector<std::string> values) {
    // The format always gets two arguments; with one place in the pattern the second is an empty
    // string that goes unused. A pattern with three places needs a change here.
    values.resize(2);
    return trf(format, values[0].c_str(), values[1].c_str());
}

} // namespace

std::string trNet(const std::string& text) {
    if (text.empty() || render::uiLanguage() == 0) return text;
    // Compares the characters, not the pointers: an unchanged text means that there is no
    // translation of the whole.
    if (const char* whole = tr(text.c_str()); whole != text) return whole;
    // The order decides: "Online server not available (A): B (C)" also fits the shorter pattern
    // that ends in ")", with "A): B (C" as its value.
    for (const char* pattern : kPatterns)
        if (const auto values = match(text, pattern)) return fill(pattern, *values);
    // The reason of a refusal is a message of its own, so it goes through trNet again, while the
    // name before it stays as it is.
    if (auto values = match(text, "Refused %s: %s"))
        return fill("Refused %s: %s", {(*values)[0], trNet((*values)[1])});
    return text;
}

std::string trSeat(const std::string& name, bool human) {
    constexpr std::string_view kComputer = "Computer";
    // "Computer 2" keeps its " 2" behind the translated word. A human's name is left alone even if
    // it begins with "Computer".
    return human || !name.starts_with(kComputer) ? name : tr("Computer") + name.substr(kComputer.size());
}

std::string blockerText(const net::LobbyState& state) {
    const std::string blocker = lobbyBlocker(state);
    net::FilesState files{};
    const int row = firstFilesProblem(state, &files);
    // The more exact wording applies only if the blocker speaks of the very player whose files are
    // at fault; otherwise something else holds up the start.
    if (row < 0 || !blocker.contains(state.rows[row].name)) return trNet(blocker);
    const bool mission = state.settings.mode == net::LobbyMode::CoopMission;
    const char* name = state.rows[row].name.c_str();
    if (files == net::FilesState::Different)
        return mission ? trf("%s has other files than the host for this mission", name)
                       : trf("%s has other files than the host for this map", name);
    if (files == net::FilesState::Missing)
        return mission ? trf("%s does not have the files of this mission", name)
                       : trf("%s does not have the files of this map", name);
    return trf("Checking %s's files...", name);
}

} // namespace vyr::platform
