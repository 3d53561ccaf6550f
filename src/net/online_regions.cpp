/*
 * Converts the region setting between text and a list, and finds the server for a room code or an
 * invite link. parseRegionList yields the list that the other functions receive as an argument,
 * falling back to the built-in regions when no entry is usable. resolveRoom and inviteLinkFor are
 * counterparts: the link names a server when the list doesn't tie it to the region, and a named
 * server takes precedence over any lookup when the link is resolved.
 */
#include "net/online_regions.h"

#include "formats/text/text_tools.h"
#include "rendezvous/room_code.h"

#include <algorithm>
#include <ranges>
#include <string_view>

namespace vyr::net {

namespace {

// The result points into the caller's vector and lasts only as long as that vector is unchanged.
// An empty code finds nothing, although the list may hold entries without a code; otherwise "no
// region" would match the first of those.
const OnlineRegion* find(const std::vector<OnlineRegion>& regions, const std::string& code) {
    const auto found = std::ranges::find(regions, code, &OnlineRegion::code);
    return code.empty() || found == regions.end() ? nullptr : &*found;
}

} // namespace

// These hosts don't exist: the setting "Online servers" names real ones.
const std::vector<OnlineRegion>& defaultRegions() {
    static const std::vector<OnlineRegion> regions{{"US", "America", "us.rendezvous.invalid:47200"},
                                                   {"EU", "Europe", "eu.rendezvous.invalid:47200"},
                                                   {"AS", "Asia", "as.rendezvous.invalid:47200"}};
    return regions;
}

std::string builtInLabel(const std::string& code) {
    const OnlineRegion* const region = find(defaultRegions(), code);
    return region ? region->label : "";
}

std::vector<OnlineRegion> parseRegionList(const std::string& text) {
    std::vector<OnlineRegion> regions;
    for (const auto part : std::views::split(text, ',')) {
        const std::string_view entry(part.begin(), part.end());
        const std::size_t equals = entry.find('=');
        OnlineRegion region;
        // "EU=alpha:1, beta:2" gives one region with a code, taken from "EU", and one with only
        // the server "beta:2". The split is at the first equals sign, so a later one stays in the
        // server.
        if (equals != entry.npos) region.code = corvane::normalizeRegion(entry.substr(0, equals));
        region.label = builtInLabel(region.code);
        region.server = formats::trim(equals == entry.npos ? entry : entry.substr(equals + 1));
        // An entry such as "EU=" has no server to reach and is dropped; if nothing is left, the
        // built-in regions are returned.
        if (!region.server.empty()) regions.push_back(std::move(region));
    }
    return regions.empty() ? defaultRegions() : regions;
}

// Labels are left out, as parseRegionList restores them from the codes. An empty list gives an
// empty text, which is read back as the built-in regions, not as none.
std::string formatRegionList(const std::vector<OnlineRegion>& regions) {
    std::string text;
    for (const OnlineRegion& region : regions)
        text += (text.empty() ? "" : ",") + (region.code.empty() ? "" : region.code + "=") + region.server;
    return text;
}

std::string regionLabel(const OnlineRegion& region) {
    return !region.label.empty() ? region.label : !region.code.empty() ? region.code : region.server;
}

bool resolveRoom(const std::string& text, const std::vector<OnlineRegion>& regions,
                 const std::string& preferredRegion, std::string& server, std::string& code,
                 std::string& region, std::string& error) {
    std::string named;
    if (!corvane::parseInvite(text, region, code, named)) {
        error = "Not a room code or invite link: \"" + text + "\" (e.g. EU-K7QZ3M)";
        return false;
    }
    // An invite that names its server needs no region from the list, so it works even with one
    // that this game doesn't know.
    if (!named.empty()) {
        server = named;
        return true;
    }
    // The preferred region counts only when the code names none. With US and EU in the list, a
    // bare code goes to EU if that is preferred, and to US, the first, if the preference matches
    // nothing.
    const OnlineRegion* home = find(regions, region.empty() ? preferredRegion : region);
    if (!home && regions.size() == 1 && regions[0].code.empty()) home = &regions[0]; // the only one it can be
    // A region that was named but not found is an error: falling back to another server would look
    // for the room in the wrong place.
    if (!home && !region.empty()) {
        std::string known;
        for (const OnlineRegion& each : regions)
            known += (known.empty() ? "" : ", ") + (each.code.empty() ? each.server : each.code);
        error = "Unknown region \"" + region + "\" in the room code (this game knows: " + known + ")";
        return false;
    }
    // Must come before front() below, which is undefined on an empty vector.
    if (!home && regions.empty()) {
        error = "No online server is set";
        return false;
    }
    if (!home) home = &regions.front();
    server = home->server;
    // Only fills a gap: a region given in the code is kept, even when the server came from an
    // entry without one.
    if (region.empty()) region = home->code;
    return true;
}

std::string inviteLinkFor(const std::string& region, const std::string& code, const std::string& server,
                          const std::vector<OnlineRegion>& regions) {
    // Code and server must match in the same entry. If the region is listed with another server,
    // its code alone would lead the receiver elsewhere, so the link has to carry the server.
    const bool known = !region.empty() && std::ranges::any_of(regions, [&](const OnlineRegion& each) {
        return each.code == region && each.server == server;
    });
    return corvane::makeInviteLink(corvane::displayRoomCode(region, code), known ? "" : server);
}

} // namespace vyr::net
