/*
 * Checks that a world survives being written and read: the bytes of the serializer, the hashes
 * over them, and the behaviour of a loaded world beside the one it came from. Most tests save a
 * small world, load it into another and save that again, since equal bytes show that nothing was
 * lost or invented. The damage tests take the other way: they spoil the bytes or the world first
 * and expect loading to stop with a particular SaveError text. Those byte offsets and lengths
 * follow the save layout by hand and have to change along with it.
 */
#include "game/saves/world_state.h"

#include "game/support/battle.h"
#include "game/support/flat_world.h"

#include <gtest/gtest.h>

using namespace testworld;

namespace {

// Gives the text of the SaveError that act throws, or an empty string when it throws nothing.
// Other exceptions pass through and fail the test.
std::string errorOf(const auto& act) {
    try {
        act();
    } catch (const SaveError& error) {
        return error.what();
    }
    return "";
}

// Loads into a new world of 64 by 64 cells, so the bytes have to come from a map of that size
// unless the size is what is being tested.
std::string errorOfLoading(std::span<const u8> bytes, u32 version = kSaveVersion) {
    Game target;
    return errorOf([&] { loadWorldState(target.world, bytes, version); });
}

// Overwrites four bytes, lowest first, without changing the length: 0x100001 becomes 01 00 10 00.
void putWord(std::vector<u8>& bytes, std::size_t at, u32 value) {
    for (int i = 0; i < 4; ++i) bytes[at + static_cast<std::size_t>(i)] = static_cast<u8>(value >> 8 * i);
}

} // namespace

TEST(Serializer, WritesLittleEndianAndReadsNoFurtherThanTheEnd) {
    SaveWriter out;
    out.u32(258);
    out.u16(513);
    out.str("abc");
    out.f32(-0.0f);
    // 258 is 0x102 and gives 2, 1, 0, 0; 513 is 0x201 and gives 1, 2. A text has its length in
    // four bytes before it and no end mark. Negative zero has nothing but its sign bit, in the
    // last byte.
    EXPECT_EQ(out.buf, (std::vector<u8>{2, 1, 0, 0, 1, 2, 3, 0, 0, 0, 'a', 'b', 'c', 0, 0, 0, 0x80}));

    SaveReader in(out.buf);
    EXPECT_EQ(in.u32(), 258u);
    EXPECT_EQ(in.u16(), 513u);
    EXPECT_EQ(in.str(), "abc");
    // Comparing with -0.0f would also accept plain zero, so the sign itself is asked for.
    EXPECT_TRUE(std::signbit(in.f32()));
    // Taking nothing at the very end is allowed; one byte more is an error.
    EXPECT_TRUE(in.take(0).empty());
    EXPECT_EQ(errorOf([&] { in.u8(); }), "save file truncated");
    // The length promises three characters and two follow.
    const std::array<u8, 6> shortText{3, 0, 0, 0, 'a', 'b'};
    EXPECT_EQ(errorOf([&] { SaveReader(shortText).str(); }), "save file truncated");
}

TEST(Serializer, HashesAsPublished) {
    const auto hash = [](std::string_view text) {
        return fnv1a64({reinterpret_cast<const u8*>(text.data()), text.size()});
    };
    // No bytes leave FNV-1a at its start value.
    EXPECT_EQ(hash(""), 0xcbf29ce484222325u);
    EXPECT_EQ(hash("foobar"), 0x85944171f73967e8u);
}

// Runs of zeros take a way of their own.
TEST(Serializer, HashesZerosLikeOtherBytes) {
    // The default seed gives the same bytes on every run.
    std::minstd_rand random;
    for (std::size_t size = 0; size < 200; ++size) {
        std::vector<u8> bytes(size);
        u64 expected = 0xcbf29ce484222325;
        for (u8& byte : bytes) {
            // About four bytes in five are zero, which mixes runs of many lengths with other
            // bytes. XOR with zero changes nothing, so a zero is just one more multiplication by
            // the prime, and a shortcut for a run must come to the same product.
            byte = random() % 5 ? 0 : static_cast<u8>(random());
            expected = (expected ^ byte) * 0x100000001b3;
        }
        ASSERT_EQ(fnv1a64(bytes), expected) << size;
    }
}

// What one player selects, hears and reads must not tell the peers' worlds apart.
TEST(WorldState, OnlyTheWholeHashSeesThePlayersView) {
    Game game;
    World& world = game.world;
    const int tank = game.unit(0, Tank, 5, 5), yard = game.building(1, Yard, 20, 20);
    const u64 shared = worldSyncHash(world);
    u64 whole = worldStateHash(world);
    // The changes add up: none is undone before the next.
    const std::function<void()> changes[] = {
        [&] { game.at(0, tank).selected = true; },
        [&] { game.at(0, tank).flash = 9; },
        [&] { game.buildingAt(1, yard).selected = true; },
        [&] { world.replyType = 3; },
        [&] { world.replyPending = 1; },
        [&] { world.messages.push_back({4, 50}); },
    };
    for (const auto& change : changes) {
        change();
        EXPECT_EQ(worldSyncHash(world), shared);
        const u64 now = worldStateHash(world);
        // Compares with the hash before this change and keeps the new one for the next round.
        EXPECT_NE(std::exchange(whole, now), now);
    }
    EXPECT_NE(whole, shared);

    SaveWriter sync, snapshot, scratch;
    // One call must produce both forms, byte for byte as the separate functions write them.
    writeSyncAndSnapshot(world, sync, snapshot);
    EXPECT_EQ(worldSyncHash(world, scratch), shared);
    EXPECT_EQ(sync.buf, scratch.buf);
    EXPECT_EQ(snapshot.buf, saveWorldState(world));

    // The shared form loads, with nothing selected and no messages.
    Game other;
    loadWorldState(other.world, sync.buf, kSaveVersion);
    EXPECT_FALSE(other.at(0, tank).selected);
    EXPECT_TRUE(other.world.messages.empty());
    EXPECT_EQ(saveWorldState(other.world), sync.buf);

    // Health belongs to the shared state, so here the shared hash has to move.
    game.at(0, tank).health--;
    EXPECT_NE(worldSyncHash(world), shared);
}

// What a save leaves out must not live on in the world that was saved: it would go another way than its copy.
TEST(WorldState, ForgetsWhatItsRulesDoNotUse) {
    Game game, fresh;
    const std::vector<u8> plain = saveWorldState(fresh.world);
    game.world.humanMask = 3;
    game.world.shroud[1].resize(64 * 64);
    game.world.sideOutcome[0] = 2;
    game.world.coopPartner = 1;
    game.world.modernArmies[2].phase = 4;
    EXPECT_EQ(saveWorldState(game.world), plain);
    // With the rules now on, the fields set above would show in the save if they were still there.
    // Equal bytes mean that the first save reset them in the world itself.
    game.world.mpRules = game.world.modernAi = fresh.world.mpRules = fresh.world.modernAi = 1;
    EXPECT_EQ(saveWorldState(game.world), saveWorldState(fresh.world));
}

// Every state of a long battle with pools that grow can be saved, and goes on alike after loading.
TEST(WorldState, ABattleGoesOnAlikeAfterLoading) {
    for (const bool modern : {false, true}) {
        Battle battle(60, 64, modern);
        for (int round = 0; round < 5; ++round) {
            for (int tick = 0; tick < 80; ++tick) battle.step();
            // Same map size and growing pools as the battle, or its save would not fit.
            World copy(64, 64, data().rules(true), 0);
            const std::vector<u8> saved = saveWorldState(battle.game.world);
            loadWorldState(copy, saved, kSaveVersion);
            ASSERT_EQ(saveWorldState(copy), saved);
            // Copied after saving, because saving itself drops state that the rules do not use.
            // The 30 ticks run on the two copies, and the battle goes on from where it stood.
            World straight = battle.game.world;
            for (int tick = 0; tick < 30; ++tick) {
                copy.tick();
                straight.tick();
            }
            ASSERT_EQ(worldStateHash(copy), worldStateHash(straight)) << "round " << round;
        }
    }
}

TEST(WorldState, GrownPoolsAreRestored) {
    Game game(64, 64, 0, data(), true);
    for (int i = 0; i < 1500; ++i) ASSERT_GE(game.world.sides[2].allocObject(true), 0);
    const std::vector<u8> bytes = saveWorldState(game.world);
    Game other(64, 64, 0, data(), true);
    loadWorldState(other.world, bytes, kSaveVersion);
    // 1500 objects need more than the first pool, and the restored one has to come out as large as
    // the grown one, 2000 slots.
    EXPECT_EQ(other.world.sides[2].links.size(), 2000u);
    // Room up to the limit is reserved, so later growth does not move the units in memory.
    EXPECT_GE(other.world.sides[2].units.capacity(), static_cast<std::size_t>(kPoolLimit));
    EXPECT_EQ(saveWorldState(other.world), bytes);

    // The save now says that pools do not grow and yet holds 2000 slots.
    game.world.poolsGrow = 0;
    EXPECT_EQ(errorOfLoading(saveWorldState(game.world)), "save game: inconsistent object pool");
}

// Older saves end earlier: they know neither growing pools nor the rules that came after.
TEST(WorldState, OlderVersionsLoadWithLaterRulesOff) {
    Game game;
    const int tank = game.unit(0, Tank, 5, 5);
    const std::vector<u8> plain = saveWorldState(game.world);
    // Unusual values, so that the record can be found among the saved bytes: 777 is 0x309 and is
    // stored as 9, 3.
    game.at(0, tank).aside = {.x = 777, .y = 778, .targetSlot = 779, .targetSide = 7};
    const auto saveBefore = [&game] { // without an order put aside
        std::vector<u8> bytes = saveWorldState(game.world);
        constexpr u8 kAside[]{777 & 0xff, 3, 778 & 0xff, 3, 779 & 0xff, 3, 7};
        const auto [first, last] = std::ranges::search(bytes, kAside);
        bytes.erase(first, last);
        return bytes;
    };
    const std::vector<u8> older = saveBefore();
    game.world.modernMovement = game.world.modernAi = game.world.starportRetry = 1;
    const std::vector<u8> olderRuled = saveBefore();
    game.at(0, tank).aside = {};
    const std::vector<u8> ruled = saveWorldState(game.world);
    // One byte and a four-byte word for each of the eight sides, 33 bytes that version 7 does not
    // have.
    constexpr std::size_t kPoolTail = 1 + 4 * kSides;

    Game target;
    const auto load = [&](std::span<const u8> bytes, u32 version) {
        // Switched on first, so that finding them off afterwards is the work of the load.
        target.world.modernMovement = target.world.modernAi = target.world.starportRetry = 1;
        loadWorldState(target.world, bytes, version);
    };
    load(std::span(older).first(older.size() - kPoolTail), 7);
    EXPECT_EQ(saveWorldState(target.world), plain);
    load(older, 8);
    EXPECT_EQ(saveWorldState(target.world), plain);

    load(ruled, kSaveVersion);
    EXPECT_TRUE(target.world.modernMovement && target.world.modernAi && target.world.starportRetry);
    std::vector<u8> longer = ruled;
    // All the optional rules are on here, so no further section can begin after the last one, and
    // an extra byte is plainly left over.
    longer.push_back(0);
    EXPECT_EQ(errorOfLoading(longer), "save game: trailing data in the world section");
    // Read as version 9, the data of the later rules is not expected and remains at the end.
    EXPECT_EQ(errorOfLoading(olderRuled, 9), "save game: trailing data in the world section");
    // Version 14 has the rules, but no armies of computer players.
    constexpr std::size_t kArmies = kSides * (19 * 4 + 1 + 12);
    // The armies take 19 * 4 + 1 + 12 = 89 bytes a side, 712 in all, and are cut off. modernAi
    // must come out off although it was set before loading.
    load(std::span(olderRuled).first(olderRuled.size() - kArmies), 14);
    EXPECT_TRUE(target.world.starportRetry && !target.world.modernAi);
}

TEST(WorldState, KeepsAttackOrdersGivenJustBeforeSaving) {
    testworld::Game game, loaded;
    game.run(5);
    const int tank = game.unit(0, testworld::Tank, 10, 10), target = game.unit(1, testworld::Mcv, 30, 10);
    game.world.orderAttackUnit(0, tank, 1, target);
    // No tick runs between the order and the save.
    loadWorldState(loaded.world, saveWorldState(game.world), kSaveVersion);
    loaded.run(5);
    EXPECT_EQ(loaded.at(0, tank).state, UnitState::AttackUnit);
}

TEST(WorldState, RefusesWhatCannotBe) {
    Game game;
    game.unit(0, Tank, 5, 5);
    const std::vector<u8> good = saveWorldState(game.world);
    EXPECT_EQ(errorOfLoading(good), "");

    // Three words come first: the one at 0 is checked against the map size, the one at 8 counts
    // the cells. At 12 bytes a cell, the first side starts at 12 + 49152 = 49164 and its slot
    // count stands at 49201, with a boolean just before it and the first slot marker four bytes
    // after.
    const std::size_t cells = 12, side = cells + 64 * 64 * 12, units = side + 8 * 4 + 4 + 1;
    // The counts are tried on both sides of their limit: 0x100001 is refused as a number, while
    // 0x100000 is accepted and then runs out of bytes.
    const struct {
        const char* error;
        std::function<void(std::vector<u8>&)> damage;
    } cases[] = {
        {"save file truncated", [](auto& b) { b.push_back(0); }}, // the start of a further section
        {"save file truncated", [](auto& b) { b.pop_back(); }},
        {"save game map size does not match the loaded map", [](auto& b) { putWord(b, 0, 63); }},
        {"save game: bad element count", [&](auto& b) { putWord(b, cells - 4, 0x100001); }},
        {"save file truncated", [&](auto& b) { putWord(b, cells - 4, 0x100000); }},
        {"save game: bad boolean", [&](auto& b) { b[units - 1] = 2; }},
        {"save game: bad slot count", [&](auto& b) { putWord(b, units, 0x100001); }},
        {"save game: inconsistent object pool", [&](auto& b) { putWord(b, units, 10001); }},
        {"save game: bad slot marker", [&](auto& b) { b[units + 4] = 2; }},
        {"save game: bad pool size", [](auto& b) { putWord(b, b.size() - 4, 9001); }},
    };
    for (const auto& test : cases) {
        std::vector<u8> bytes = good;
        test.damage(bytes);
        EXPECT_EQ(errorOfLoading(bytes), test.error);
    }

    // Here the world is damaged and then saved; saving writes it as it is, and loading has to
    // notice. Slots are handed out from the top of a pool of 1000, one row for units and buildings
    // together: the tank has 999 and the silo 998.
    const struct {
        const char* error;
        std::function<void(World&)> damage;
    } worlds[] = {
        {"save game: bad free slot", [](World& w) { w.sides[1].freeSlots[5] = 1000; }},
        {"save game: bad free slot", [](World& w) { w.sides[1].freeSlots[5] = 6; }},
        {"save game: bad object list", [](World& w) { w.sides[0].tail[1] = 3; }},
        {"save game: bad object list", [](World& w) { w.sides[0].links[999].next = 999; }},
        {"save game: bad unit", [](World& w) { w.sides[0].units[999].type = 60; }},
        {"save game: bad unit", [](World& w) { w.sides[0].units[999].slot = 998; }},
        {"save game: bad unit", [](World& w) { w.sides[0].units[999].destX = 1 << 30; }},
        {"save game: bad building", [](World& w) { w.sides[0].buildings[998].rightCell += 4; }},
        {"save game: bad player", [](World& w) { w.localSide = 8; }},
        {"save game: bad pickup queue", [](World& w) { w.sides[0].pickupQueueLength = 33; }},
        {"save game: bad shroud", [](World& w) { w.setHumanSides(3, true), w.shroud[1].pop_back(); }},
    };
    for (const auto& test : worlds) {
        Game changed;
        changed.unit(0, Tank, 5, 5);
        changed.building(0, Silo, 10, 10);
        test.damage(changed.world);
        EXPECT_EQ(errorOfLoading(saveWorldState(changed.world)), test.error);
    }
}
