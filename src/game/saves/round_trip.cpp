/*
 * Runs two worlds side by side and reports the first difference between them. saveRoundTrip loads
 * the save of one into the other and gives both the same further steps; runLockstepPair lets each
 * world give orders of its own and exchanges them through two streams. Both need worlds that are
 * equal when made, and saveRoundTrip also needs a step callback that acts alike on equal worlds.
 * The message names the problem, and ok is set only after the final comparison.
 */
#include "game/saves/round_trip.h"

#include "game/saves/order_stream.h"
#include "game/saves/save_file.h"
#include "game/world/world.h"

#include <algorithm>
#include <ranges>

namespace vyr::game {
namespace {

// Loads what was saved of `world` into `loaded`. The problem met, or nothing.
std::string restore(const World& world, World& loaded, RoundTripResult& result) {
    // Saved once by itself, to hold against the section that comes back out of the file.
    const std::vector<u8> section = saveWorldState(world);
    result.worldBytes = section.size();
    SaveMeta meta;
    meta.title = "round trip";
    meta.mission = "TEST.MAP";
    meta.tick = world.ticks;
    const std::vector<u8> file = writeSaveFile(meta, world);
    result.fileBytes = file.size();
    try {
        // Becomes a view into the file's bytes, which therefore have to stay until the load is
        // done.
        std::span<const u8> read;
        const SaveMeta readMeta = readSaveFile(file, read);
        if (readMeta.title != meta.title || readMeta.tick != meta.tick) return "metadata did not round-trip";
        if (!std::ranges::equal(read, section))
            return "world section in the file differs from saveWorldState";
        loadWorldState(loaded, read, readMeta.version);
    } catch (const SaveError& error) {
        return std::string("load failed: ") + error.what();
    }
    // Finds a field that is saved but not loaded, provided its value differs from that of a world
    // just made.
    if (saveWorldState(loaded) != section) return "loaded world saves differently (a field is not restored)";
    return "";
}

// Makes the peers differ on purpose, with the first ordinary unit of the side that is on the map.
// If there is none, nothing is added and the worlds stay alike.
void injectMove(World& world, int side, OrderStream& stream) {
    for (const Unit& unit : liveUnits(world.sides[side])) {
        if (unit.flags & unit::OffMap || world.kindOf(unit) != kind::Ordinary) continue;
        // Stamped for the step about to run, and with the highest sequence, so it comes after the
        // player's other orders. The target lies 8 cells towards the middle: on a map 64 wide, x
        // 10 becomes 18 and x 40 becomes 32. That stays on any map at least 16 wide.
        stream.add({.tick = world.ticks + 1,
                    .side = static_cast<u8>(side),
                    .player = 1,
                    .sequence = UINT32_MAX,
                    .order = {.type = OrderType::Move,
                              .side = side,
                              .slot = static_cast<i32>(unit.slot),
                              .x = unit.cellX + (unit.cellX < world.width / 2 ? 8 : -8),
                              .y = unit.cellY}});
        return;
    }
}

} // namespace

RoundTripResult saveRoundTrip(const MakeWorld& make, int stepsBefore, int stepsAfter,
                              const std::function<void(World&, u32)>& step, int hashEvery) {
    RoundTripResult result;
    const std::unique_ptr<World> world = make(), loaded = make();
    for (int i = 0; i < stepsBefore; ++i) {
        step(*world, static_cast<u32>(i));
        world->tick();
    }
    step(*world, static_cast<u32>(stepsBefore)); // its orders are pending in the save
    result.pendingOrders = static_cast<int>(world->pending.size());
    result.message = restore(*world, *loaded, result);
    if (!result.message.empty()) return result;

    for (int done = 1; done <= stepsAfter; ++done) {
        for (World* each : {world.get(), loaded.get()}) {
            // The orders of the first step were given before the save and are pending in both
            // worlds, so asking again would double them. With 10 steps before, the save holds
            // those of step 10, and the second round asks for step 11.
            if (done > 1) step(*each, static_cast<u32>(stepsBefore + done - 1));
            each->tick();
        }
        // The last step is compared in any case: with 10 steps and a hashEvery of 4, that makes 4,
        // 8 and 10. Unlike in runLockstepPair, hashEvery must not be 0, for it divides here.
        if (done != stepsAfter && done % hashEvery != 0) continue;
        if (worldStateHash(*world) == worldStateHash(*loaded)) continue;
        result.divergedAtStep = stepsBefore + done;
        result.message = "state diverged after loading, at step " + std::to_string(result.divergedAtStep);
        return result;
    }
    const std::vector<u8> last = saveWorldState(*world);
    result.finalHash = fnv1a64(last);
    // The whole bytes are compared at the end, not only their hashes.
    result.ok = last == saveWorldState(*loaded);
    if (!result.ok) result.message = "final save bytes differ";
    return result;
}

LockstepResult runLockstepPair(const MakeWorld& make, std::array<int, 2> sides, int ticks, u32 inputDelay,
                               int hashEvery, const PeerOrders& orders, int desyncTick) {
    struct Peer {
        std::unique_ptr<World> world;
        OrderStamper stamper;
        OrderStream stream;
        std::vector<StampedOrder> given;
    };
    std::array<Peer, 2> peers;
    for (int i = 0; i < 2; ++i) {
        peers[i].world = make();
        peers[i].stamper = {.inputDelay = static_cast<i32>(inputDelay), .player = static_cast<u8>(i)};
    }
    const auto hashOf = [&](int peer) { return worldSyncHash(*peers[peer].world); };

    LockstepResult result;
    if (hashOf(0) != hashOf(1)) {
        result.message = "the two worlds differ right after construction";
        return result;
    }
    for (int step = 0; step < ticks; ++step) {
        // Both peers give their orders before either world steps, so even with a delay of 0 an
        // order reaches the other side in time.
        for (int i = 0; i < 2; ++i) {
            Peer& peer = peers[i];
            orders(*peer.world, sides[i], i, static_cast<u32>(step));
            // A peer's own orders take the way through bytes too, so both streams hold what
            // decoding made of them.
            peer.given = decodeOrders(encodeOrders(peer.stamper.collect(*peer.world)));
            result.orders += static_cast<int>(peer.given.size());
        }
        // Each stream gets its own peer's orders first, and the second gets the other's backwards,
        // one by one. Only sorting by stamp can make the two ticks alike again.
        peers[0].stream.add(peers[0].given);
        peers[0].stream.add(peers[1].given);
        peers[1].stream.add(peers[1].given);
        for (const StampedOrder& order : peers[0].given | std::views::reverse) peers[1].stream.add(order);
        if (desyncTick > 0 && step == desyncTick) injectMove(*peers[1].world, sides[1], peers[1].stream);
        for (Peer& peer : peers) {
            stepWithStream(*peer.world, peer.stream);
            peer.stream.dropBefore(peer.world->ticks + 1);
        }

        result.ticks = step + 1;
        // With 0 or less there are no checks on the way, just the one after the last step.
        if (hashEvery <= 0 || result.ticks % hashEvery != 0) continue;
        ++result.hashChecks;
        if (hashOf(0) == hashOf(1)) continue;
        // This is where the difference was noticed, not where it arose: with checks at 10 and 20,
        // one from tick 12 is reported at 20.
        result.desyncTick = static_cast<int>(peers[0].world->ticks);
        result.message = "desync at tick " + std::to_string(result.desyncTick);
        return result;
    }
    result.hash = hashOf(0);
    result.ok = result.hash == hashOf(1);
    if (!result.ok) {
        result.desyncTick = static_cast<int>(peers[0].world->ticks);
        result.message = "desync at the end";
    }
    return result;
}

} // namespace vyr::game
