// Asks the server of every region how far it is and which public games it has.
#pragma once

#include "net/messages.h"
#include "net/online_regions.h"
#include "rendezvous/messages.h"

#include <future>
#include <string>
#include <vector>

namespace vyr::net {

class RegionDirectory {
public:
    enum State { Pending, Online, Full, Offline };

    struct Region {
        OnlineRegion region{};
        corvane::Endpoint address{}; // none: its name has led nowhere so far
        std::future<corvane::Endpoint> lookUp{};
        State state = Pending;
        int pingMs = -1; // the shortest so far
        int rooms = 0;
        std::vector<corvane::RoomListing> games{}; // the last complete list
        bool listed = false;

        std::vector<u64> pending{}; // when the unanswered queries were sent
        int answers = 0, lost = 0;  // lost: since the last answer
        u64 lastStatusMs = 0;

        bool listing = false; // a new list comes in, page by page
        std::vector<corvane::RoomListing> collecting{};
        u16 listOffset = 0;
        int listTries = 0;
        u64 lastListMs = 0;
    };
    struct Game {
        corvane::RoomListing room;
        int region = 0;
    };

    bool start(const std::vector<OnlineRegion>& list, u32 protocol, u64 now);
    void poll(u64 now); // every frame
    void refresh(u64 now);

    bool settled() const; // every region has answered or is given up
    bool anyOnline() const;
    int best() const; // the nearest region that takes new games; -1: none
    int find(const std::string& code) const;
    std::vector<Game> games() const; // the nearest regions' first

    std::vector<Region> regions;
    u64 refreshedMs = 0;

private:
    void lookUp(Region& region);
    void sendStatus(Region& region, u64 now);
    void askList(Region& region, u64 now);
    void hear(Region& region, Bytes datagram, u64 now);
    void hearStatus(Region& region, const std::string& text, u64 now);
    void hearList(Region& region, corvane::ListReplyMsg reply, u64 now);
    void nameAfter(Region& region, const std::string& code);
    void runTimers(Region& region, u64 now);

    corvane::UdpSocket socket_;
    u32 protocol_ = 0;
    bool started_ = false;
};

} // namespace vyr::net
