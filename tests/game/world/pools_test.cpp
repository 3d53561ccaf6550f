/*
 * Pins down how a side hands out, takes back and links its object slots. The exact numbers matter,
 * since a change in the order of allocation would give the same object another slot.
 */
#include "game/world/side.h"

#include <gtest/gtest.h>

using namespace vyr::game;

TEST(Pools, HandOutTheirSlotsInAnOrderPeersAgreeOn) {
    Side side;
    side.index = 3;
    side.initPool();
    EXPECT_EQ(side.allocObject(false), 999);
    EXPECT_EQ(side.allocObject(false), 998);
    EXPECT_EQ(side.allocObject(false), 997);
    side.linkObject(998, SlotKind::Unit);
    side.units[998].health = 5;
    side.freeObject(998);
    EXPECT_EQ(side.units[998].health, 0);
    EXPECT_EQ(side.units[998].side, 3u);
    // Were the slot put back twice, the second allocation below would give 998 again and not 996.
    side.freeObject(998); // once is enough
    EXPECT_EQ(side.allocObject(false), 998);
    EXPECT_EQ(side.allocObject(false), 996);
}

TEST(Pools, GrowByAThousandUpToTheLimit) {
    Side side;
    side.initPool();
    for (int i = 0; i < 1000; ++i) side.allocObject(false);
    // False forbids growth, so an empty pool answers -1; true adds a thousand slots, handed out
    // upwards from 1000.
    EXPECT_EQ(side.allocObject(false), -1);
    EXPECT_EQ(side.allocObject(true), 1000);
    EXPECT_EQ(side.allocObject(true), 1001);
    EXPECT_EQ(side.links.size(), 2000u);
    for (int i = 1002; i < kPoolLimit; ++i) ASSERT_EQ(side.allocObject(true), i);
    EXPECT_EQ(side.allocObject(true), -1);
}

TEST(Pools, KeepLiveObjectsInOrderOfCreation) {
    Side side;
    side.initPool();
    for (const int slot : {10, 11, 12, 13}) side.linkObject(slot, SlotKind::Building);
    side.freeObject(11);
    std::vector<unsigned> walked;
    // While at 10 the walk loses 12 and gains 20 at the end; 13 is freed during its own visit, yet
    // the walk still gets on to 20.
    for (Building& building : liveBuildings(side)) {
        walked.push_back(building.slot);
        // Objects may go, and come, while the list is walked.
        if (building.slot == 10) side.freeObject(12);
        if (building.slot == 10) side.linkObject(20, SlotKind::Building);
        if (building.slot == 13) side.freeObject(13);
    }
    EXPECT_EQ(walked, (std::vector<unsigned>{10, 13, 20}));
    EXPECT_EQ(side.first(SlotKind::Building), 10);
    EXPECT_EQ(side.next(10), 20);
    EXPECT_EQ(side.first(SlotKind::Unit), -1);
}
