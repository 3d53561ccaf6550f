/*
 * Brings typed text and invite links to one canonical form of region and room code, and writes
 * codes and links from it. parseInvite cuts a link apart and leaves the room in it to
 * parseRoomCode, which splits region from code and has both checked by normalizeRegion and
 * normalizeRoomCode. These two answer bad text with an empty string, which the parsers turn into
 * false. The output strings may have changed by then, so they count only after a true result.
 */
#include "rendezvous/room_code.h"

#include "rendezvous/messages.h"

#include <algorithm>

namespace corvane {

namespace {

constexpr std::string_view kSpace = " \t\n\v\f\r", kJoinPath = "/join/", kServerKey = "server=";

char upper(char c) {
    return c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c;
}

std::string_view trimmed(std::string_view text) {
    const std::size_t first = text.find_first_not_of(kSpace);
    return first == text.npos ? "" : text.substr(first, text.find_last_not_of(kSpace) - first + 1);
}

std::string compact(std::string_view text) {
    std::string kept;
    for (const char c : text)
        if (c != '-' && !kSpace.contains(c)) kept += upper(c);
    return kept;
}

} // namespace

// Writes the number in base 24, lowest digit first: 25 gives "BBAAAA". Numbers that differ by a
// multiple of 24 to the 6th share a code.
std::string makeRoomCode(std::uint64_t number) {
    std::string code;
    for (; code.size() < kRoomCodeSize; number /= kRoomCodeAlphabet.size())
        code += kRoomCodeAlphabet[number % kRoomCodeAlphabet.size()];
    return code;
}

std::string normalizeRoomCode(std::string_view text) {
    std::string code;
    for (const char c : text) {
        if (c == ' ' || c == '\t' || c == '-') continue;
        if (!kRoomCodeAlphabet.contains(upper(c))) return "";
        code += upper(c);
    }
    return code.size() == kRoomCodeSize ? code : "";
}

std::string normalizeRegion(std::string_view text) {
    std::string region;
    for (const char each : text) {
        const char c = upper(each);
        if (kSpace.contains(c)) continue;
        if ((c < 'A' || c > 'Z') && (c < '0' || c > '9')) return "";
        region += c;
    }
    return region.size() <= 8 ? region : "";
}

bool parseRoomCode(std::string_view text, std::string& region, std::string& code) {
    text = trimmed(text);
    region.clear();
    const std::string all = compact(text);
    // Six characters besides spaces and dashes are a code alone: "abc-def" gives ABCDEF and no
    // region.
    if (all.size() == kRoomCodeSize) {
        code = normalizeRoomCode(all);
        return !code.empty();
    }
    // The first gap ends the region, later ones are ignored: "eu abc-def" gives EU and ABCDEF.
    if (const std::size_t gap = text.find_first_of("\t -"); gap != text.npos) {
        region = normalizeRegion(text.substr(0, gap));
        code = normalizeRoomCode(compact(text.substr(gap + 1)));
    } else if (all.size() > kRoomCodeSize) {
        // Without a gap the last six characters are the code: "euabcdef" gives EU and ABCDEF.
        region = normalizeRegion(all.substr(0, all.size() - kRoomCodeSize));
        code = normalizeRoomCode(all.substr(all.size() - kRoomCodeSize));
    } else {
        return false;
    }
    return !region.empty() && !code.empty();
}

bool parseInvite(std::string_view text, std::string& region, std::string& code, std::string& server) {
    server.clear();
    region.clear();
    text = trimmed(text);
    const std::size_t join = text.find(kJoinPath);
    if (join == text.npos) return parseRoomCode(text, region, code);

    std::string before(text.substr(0, join));
    for (char& c : before)
        if (c >= 'A' && c <= 'Z') c = static_cast<char>(c - 'A' + 'a');
    if (!before.starts_with("corvane:") && !before.starts_with("https://") && !before.starts_with("http://"))
        return false;

    const std::string_view rest = text.substr(join + kJoinPath.size());
    const std::size_t mark = std::min(rest.find_first_of("?#"), rest.size());
    // A link may end right after the room; min then keeps substr from starting past the end, where
    // it would throw.
    std::string_view room = rest.substr(0, mark), query = rest.substr(std::min(mark + 1, rest.size()));
    while (room.ends_with('/')) room.remove_suffix(1);
    if (!parseRoomCode(room, region, code)) return false;

    while (!query.empty()) {
        const std::size_t end = std::min(query.find('&'), query.size());
        const std::string_view piece = query.substr(0, end);
        if (piece.starts_with(kServerKey)) server = piece.substr(kServerKey.size());
        query.remove_prefix(std::min(end + 1, query.size()));
    }
    std::string host;
    std::uint16_t port = 0;
    // An unusable or absent server is dropped, yet the room still counts. The check leaves the
    // text of a good one as it was.
    if (!splitHostPort(server, host, port, kServerPort)) server.clear();
    return true;
}

std::string displayRoomCode(const std::string& region, const std::string& code) {
    return region.empty() ? code : region + "-" + code;
}

std::string makeInviteLink(const std::string& code, const std::string& server) {
    return "corvane:/" + std::string(kJoinPath) + code + (server.empty() ? "" : "?server=" + server);
}

std::uint64_t passwordHash(std::string_view password) {
    if (password.empty()) return 0;
    std::uint64_t hash = 14695981039346656037u;
    // The cast keeps bytes above 127 from being sign-extended where char is signed, which would
    // give other hashes there.
    for (const std::string_view part : {std::string_view("Maltrow gate phrasing x4:"), password})
        for (const char c : part) hash = (hash ^ static_cast<std::uint8_t>(c)) * 1099511628211u;
    for (int round = 0; round < 4096; ++round) {
        hash ^= hash >> 31;
        hash *= 0x9e3779b97f4a7c15u;
        hash ^= hash >> 29;
    }
    // 0 is kept for "no password", so a real password that hashes to it gets 1.
    return hash == 0 ? 1 : hash;
}

} // namespace corvane
