// Online play is organised in regions, each with a rendezvous server of its own.
#pragma once

#include <string>
#include <vector>

namespace vyr::net {

struct OnlineRegion {
    std::string code{}; // "EU"; empty for a server whose region is not known yet
    std::string label{};
    std::string server{}; // HOST or HOST:PORT
};

const std::vector<OnlineRegion>& defaultRegions();
// "EU=host:port, US=host, host": the setting. Without a usable entry: the built-in regions.
std::vector<OnlineRegion> parseRegionList(const std::string& text);
std::string formatRegionList(const std::vector<OnlineRegion>& regions);
std::string regionLabel(const OnlineRegion& region);
std::string builtInLabel(const std::string& code);

// Which room, on which server, a player means by a code or an invite link. False with a reason.
bool resolveRoom(const std::string& text, const std::vector<OnlineRegion>& regions,
                 const std::string& preferredRegion, std::string& server, std::string& code,
                 std::string& region, std::string& error);
// It names the server only when the regions don't.
std::string inviteLinkFor(const std::string& region, const std::string& code, const std::string& server,
                          const std::vector<OnlineRegion>& regions);

} // namespace vyr::net
