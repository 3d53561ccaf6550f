// Several transports in one program, joined by a network that loses, doubles and reorders datagrams. Time is
// what the test says.
#pragma once

#include "net/transport.h"

#include <algorithm>
#include <functional>
#include <map>
#include <memory>
#include <random>
#include <set>
#include <span>
#include <string>
#include <vector>

namespace vyr::test {

// Each machine is a transport of its own and sends through `carry`, which puts datagrams into the
// receiver's `waiting` list with the time they are due. What is delayed arrives once the test has
// raised `now` far enough, and the same seed with the same calls gives the same losses and delays.
class FakeNetwork {
public:
    explicit FakeNetwork(int machines, unsigned seed = 1) : random_(seed) {
        for (int i = 0; i < machines; ++i) machines_.push_back(std::make_unique<Machine>(*this, i, machines));
    }

    struct Machine : net::Transport {
        Machine(FakeNetwork& owner, int index, int machines) : network(owner), self(index) {
            for (int i = 0; i < machines; ++i) peers.push_back(i);
        }
        void send(int peer, std::span<const std::uint8_t> datagram) override {
            // A number outside the list is dropped without a word, like a datagram lost on the
            // way.
            if (peer >= 0 && peer < std::ssize(peers)) network.carry(self, peers[peer], datagram);
        }
        bool receive(int& peer, std::vector<std::uint8_t>& datagram) override {
            // The earliest datagram due goes first, not the one sent first: this is where jitter
            // turns into a changed order.
            const auto due = std::ranges::min_element(waiting, {}, &Datagram::at);
            if (due == waiting.end() || due->at > network.now) return false;
            peer = due->from;
            datagram = std::move(due->bytes);
            waiting.erase(due);
            return true;
        }
        std::string peerName(int peer) const override { return "machine " + std::to_string(peer); }

        struct Datagram {
            std::uint64_t at;
            int from;
            std::vector<std::uint8_t> bytes;
        };
        FakeNetwork& network;
        int self;
        std::vector<int> peers; // a machine's number is the peer's
        std::vector<Datagram> waiting;
        bool unplugged = false;
    };

    Machine& operator[](int index) { return *machines_[static_cast<std::size_t>(index)]; }

    void cut(int one, int other, bool on = true) { // the connection between two machines
        cutOneWay(one, other, on);
        cutOneWay(other, one, on);
    }
    void cutOneWay(int from, int to, bool on = true) {
        // insert and erase return different types, so both are cast to void to fit one conditional
        // expression.
        on ? (void)cuts_.insert({from, to}) : (void)cuts_.erase({from, to});
    }

    std::uint64_t now = 1000;
    int lost = 0, doubled = 0;                 // percent
    int delay = 0, jitter = 0;                 // ms
    std::map<std::pair<int, int>, int> slower; // by how many ms: lines between two machines, the first below
    std::size_t largest = 65'507;              // bytes
    std::function<void(int from, int to, std::vector<std::uint8_t>&)> tamper; // with what is sent

private:
    void carry(int from, int to, std::span<const std::uint8_t> datagram) {
        const auto percent = [this](int share) { return static_cast<int>(random_() % 100) < share; };
        // Leaves before a random number is drawn, so a blocked datagram does not shift the luck of
        // the later ones.
        if (machines_[from]->unplugged || machines_[to]->unplugged || datagram.size() > largest ||
            cuts_.contains({from, to}))
            return;
        std::vector<std::uint8_t> bytes(datagram.begin(), datagram.end());
        // Works on the copy, and before loss and doubling are decided, so two copies carry the
        // same change.
        if (tamper) tamper(from, to, bytes);
        const auto line = slower.find(std::minmax(from, to));
        const int far = delay + (line == slower.end() ? 0 : line->second);
        // Loss is tried first, and just what survives it can be doubled. Each copy draws its own
        // delay: with a delay of 20 and a jitter of 12 that is 8 to 31 ms.
        for (int copies = percent(lost) ? 0 : percent(doubled) ? 2 : 1; copies > 0; --copies)
            machines_[to]->waiting.push_back(
                {now + static_cast<std::uint64_t>(
                           far + (jitter > 0 ? static_cast<int>(random_() % (2 * jitter)) - jitter : 0)),
                 from, bytes});
    }

    std::mt19937 random_;
    std::vector<std::unique_ptr<Machine>> machines_;
    std::set<std::pair<int, int>> cuts_;
};

} // namespace vyr::test
