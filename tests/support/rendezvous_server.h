// A small rendezvous server on this machine: rooms, their members, relaying, lists and status.
#pragma once

#include "rendezvous/messages.h"
#include "rendezvous/room_code.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <map>
#include <random>
#include <string>
#include <thread>
#include <vector>

namespace vyr::test {

// Tests either call poll() themselves or let run() do it on a thread. Each datagram is handled to
// its end within poll(), and the answer goes back to the address it came from. Nothing locks the
// rooms or the plain settings, so while the thread runs only the atomic members may be used from
// outside.
class RendezvousServer {
public:
    RendezvousServer() {
        std::string error;
        // The address is 127.0.0.1. The error's text is not looked at.
        socket_.open(0, error, 0x7f000001);
    }
    ~RendezvousServer() { stop(); }

    std::string address() const { return "127.0.0.1:" + std::to_string(socket_.localPort()); }

    // Answers what has come. For tests that run the time themselves.
    void poll() {
        corvane::Endpoint from;
        for (corvane::Bytes datagram; socket_.receiveFrom(from, datagram);) {
            // Such datagrams are taken from the socket but get no answer. With lost = 30 about
            // three in ten go this way, with 100 all of them.
            if (!answering || static_cast<int>(random_() % 100) < lost) continue;
            try {
                hear(from, datagram);
            } catch (const corvane::DecodeError&) { // not for a server
            }
        }
    }
    void run() {
        thread_ = std::thread([this] {
            // stopped_ is never cleared, so a thread started after stop() ends at once.
            for (; !stopped_; std::this_thread::sleep_for(std::chrono::microseconds(200))) poll();
        });
    }
    void stop() {
        // May be called more than once, as the destructor calls it again after a test has done so;
        // joinable() is false by then.
        stopped_ = true;
        if (thread_.joinable()) thread_.join();
    }

    // The session id tells who sends a message; the number in `info` is how the others in the room
    // address this member.
    struct Member {
        std::uint64_t sessionId = 0;
        corvane::MemberInfo info;
    };
    struct Room {
        std::string code;
        corvane::HostRegisterMsg details;
        std::vector<Member> members; // the host's first
        // Counts only upwards, so the number of a member who has left is not given to the next
        // one. The host has 0.
        int nextMember = 1, registrations = 0;
    };

    std::string region = "TT", nextCode{}; // empty: any
    std::atomic<bool> hosted = false;      // a game has been
    std::atomic<bool> answering = true;
    bool full = false;
    int lost = 0;                        // percent of what comes in
    std::size_t page = 20;               // rooms in a list's datagram
    std::map<std::uint64_t, Room> rooms; // by room key
    std::atomic<int> relayed = 0;

private:
    using Found = std::pair<Room*, Member*>;
    // The pointers lead into `rooms` and a room's member list, so they hold only until that list
    // or room changes. Both are null for an unknown session.
    Found find(std::uint64_t sessionId) {
        for (auto& [key, room] : rooms)
            for (Member& member : room.members)
                if (member.sessionId == sessionId) return {&room, &member};
        return {};
    }
    // The same sum as in hearHost(), so it gives the right key only once the room's details are
    // stored.
    static std::uint64_t keyOf(const Room& room) { return 1000 + room.details.sessionId; }
    // From 0 the list includes the host, from 1 it leaves the host out.
    static std::vector<corvane::MemberInfo> membersOf(const Room& room, std::size_t from) {
        std::vector<corvane::MemberInfo> members;
        for (std::size_t i = from; i < room.members.size(); ++i) members.push_back(room.members[i].info);
        return members;
    }

    void hear(const corvane::Endpoint& from, const corvane::Bytes& datagram) {
        // Datagrams without a known type are dropped without an answer.
        const auto type = corvane::rvType(datagram);
        if (!type) return;
        switch (*type) {
        case corvane::RvType::HostRegister: hearHost(from, corvane::decodeHostRegister(datagram)); break;
        case corvane::RvType::Join: hearJoin(from, corvane::decodeJoin(datagram)); break;
        case corvane::RvType::Leave: hearLeave(corvane::decodeLeave(datagram).sessionId); break;
        case corvane::RvType::RelaySend: relay(datagram); break;
        case corvane::RvType::StatusQuery:
            socket_.sendTo(from, corvane::encodeStatusReply("status=ok\nregion=" + region +
                                                            "\nrooms=" + std::to_string(rooms.size()) +
                                                            "\nfull=" + (full ? "1" : "0")));
            break;
        case corvane::RvType::List: sendList(from, corvane::decodeList(datagram).offset); break;
        default: break;
        }
    }

    void hearHost(const corvane::Endpoint& from, corvane::HostRegisterMsg message) {
        corvane::RoomStateMsg answer{.region = region};
        if (full) {
            answer.error = corvane::RvError::ServerFull;
        } else {
            // The first registration creates the room, and its empty code shows that it is new.
            // Later ones from the same session find it again and renew address and details, but
            // keep the code and the members.
            Room& room = rooms[1000 + message.sessionId];
            if (room.code.empty()) {
                room.code = nextCode.empty() ? corvane::makeRoomCode(message.sessionId) : nextCode;
                room.members.push_back({message.sessionId, {}});
            }
            // The candidates are copied here before the next line moves the message away.
            room.members[0].info = {0, from, message.candidates};
            room.details = std::move(message);
            ++room.registrations;
            hosted = true;
            answer.code = room.code;
            answer.roomKey = keyOf(room);
            answer.publicAddress = from;
            answer.members = membersOf(room, 0);
        }
        socket_.sendTo(from, encode(answer));
    }

    corvane::RvError refusal(const Room& room, const corvane::JoinMsg& message) const {
        // The first reason that applies is the one reported, so a wrong password in a full room
        // gives WrongPassword. The capacity includes the host, who is in the member list.
        if (room.details.protocol != message.protocol) return corvane::RvError::VersionMismatch;
        if (room.details.passwordHash != message.passwordHash) return corvane::RvError::WrongPassword;
        if (!(room.details.flags & corvane::kJoinable)) return corvane::RvError::AlreadyStarted;
        return room.members.size() >= room.details.capacity ? corvane::RvError::RoomFull
                                                            : corvane::RvError::Ok;
    }

    void hearJoin(const corvane::Endpoint& from, const corvane::JoinMsg& message) {
        // This error stays if no room has the code.
        corvane::JoinStateMsg answer{.error = corvane::RvError::NoSuchRoom, .region = region};
        for (auto& [key, room] : rooms) {
            if (room.code != message.code) continue;
            Member* self = find(message.sessionId).second;
            // A session that is already a member skips the checks, so a repeated join is answered
            // with Ok even if the room has since filled up or started.
            answer.error = self ? corvane::RvError::Ok : refusal(room, message);
            if (answer.error != corvane::RvError::Ok) break;
            if (!self) {
                room.members.push_back({message.sessionId, {}});
                // Taken only after the append, which may move the list's elements.
                self = &room.members.back();
                self->info.member = static_cast<std::uint8_t>(room.nextMember++);
            }
            // Renewed at each join, so relayed data follows a member whose address has changed.
            self->info.publicAddress = from;
            self->info.candidates = message.candidates;
            answer.code = room.code;
            answer.memberId = self->info.member;
            answer.roomKey = key;
            answer.publicAddress = from;
            answer.host = room.members[0].info;
            // The host is given separately above, so this list starts after it; the member who has
            // just joined is in it.
            answer.members = membersOf(room, 1);
        }
        socket_.sendTo(from, encode(answer));
    }

    void hearLeave(std::uint64_t sessionId) {
        const auto [room, member] = find(sessionId);
        if (!room) return;
        // The first member is the host, and the room goes with it. Anyone else is only taken off
        // the list. Nobody is told in either case.
        if (member == room->members.data())
            rooms.erase(keyOf(*room));
        else
            room->members.erase(room->members.begin() + (member - room->members.data()));
    }

    void relay(const corvane::Bytes& datagram) {
        std::size_t payloadAt = 0;
        // Decoding also finds where the payload starts; from there the datagram is passed on
        // unchanged.
        const corvane::RelaySendMsg message = corvane::decodeRelaySend(datagram, payloadAt);
        const auto [room, sender] = find(message.sessionId);
        if (!room) return;
        // Goes only to a member of the sender's own room. The receiver is given the sender's
        // number in place of its own; if nobody has the wanted number, nothing is sent or counted.
        for (const Member& to : room->members)
            if (to.info.member == message.member) {
                socket_.sendTo(
                    to.info.publicAddress,
                    corvane::encodeRelayData(sender->info.member, std::span(datagram).subspan(payloadAt)));
                ++relayed;
            }
    }

    void sendList(const corvane::Endpoint& from, std::uint16_t offset) {
        corvane::ListReplyMsg reply{.region = region, .offset = offset};
        for (const auto& [key, room] : rooms) {
            const corvane::HostRegisterMsg& host = room.details;
            if (!(host.flags & corvane::kPublicRoom)) continue;
            // The total grows for each public room, including those not on this page. With 50
            // public rooms, offset 20 and page 20, the reply holds the 21st to the 40th in order
            // of room key, and a total of 50.
            if (reply.total++ >= offset && reply.rooms.size() < page)
                reply.rooms.push_back({room.code, host.name, host.map, host.version, host.mode, host.players,
                                       host.capacity, host.flags, host.protocol});
        }
        socket_.sendTo(from, encode(reply));
    }

    corvane::UdpSocket socket_;
    std::thread thread_;
    std::atomic<bool> stopped_ = false;
    // Starts from the default seed, so the same datagrams in the same order are lost in each run.
    std::minstd_rand random_;
};

} // namespace vyr::test
