/*
 * Builds a campaign file in memory, byte by byte, and checks what the campaign code reads out of
 * it. The fixture starts with thirty zeroed records, ten steps for each of three houses. A test
 * writes the bytes it needs and only then parses, and the table goes on to the functions for land
 * owners, reveal order and choice by pixel. Region outlines and map names are checked without a
 * table.
 */
#include "game/missions/campaign.h"

#include <gmock/gmock.h>

#include <cstring>
#include <vector>

using namespace vyr::game;

namespace {

class CampaignFile : public testing::Test {
protected:
    static constexpr std::size_t kRecord = 260;

    // The caller keeps house within 0 to 2 and step within 0 to 9. House 2, step 9 is record 29,
    // which starts at byte 7540.
    void put(int house, int step, std::size_t at, const void* data, std::size_t size) {
        std::memcpy(file.data() + static_cast<std::size_t>(house * 10 + step) * kRecord + at, data, size);
    }
    void regions(int step, std::size_t at, const std::vector<u8>& numbers) {
        put(0, step, at, numbers.data(), numbers.size());
    }

    std::vector<u8> file = std::vector<u8>(7800);
};

} // namespace

TEST_F(CampaignFile, ReadsItsRecords) {
    const i32 places[4] = {10, 20, 30, 40};
    // Two region bytes, then names five bytes wide: V3V1x fills its field with no zero to end it.
    put(2, 9, 0, "\x05\x06V3V1xM3", 9);
    put(2, 9, 20, places, sizeof places);
    put(2, 9, 64, std::string(60, 's').data(), 60);
    file.resize(8000);
    const CampaignTable table = CampaignTable::parse(file);
    const CampaignRecord& record = table.at(7, 99); // the last there is
    EXPECT_THAT(record.choiceRegion, testing::ElementsAre(5, 6));
    EXPECT_THAT(record.choiceMission, testing::ElementsAre("V3V1x", "M3"));
    EXPECT_THAT(record.pointerX, testing::ElementsAre(10, 30));
    EXPECT_THAT(record.pointerY, testing::ElementsAre(20, 40));
    EXPECT_EQ(record.revealSpeech[0], std::string(60, 's'));
    file.resize(7799);
    EXPECT_THROW(CampaignTable::parse(file), std::runtime_error);
}

TEST_F(CampaignFile, LandsChangeHandsAndAreShownHouseByHouse) {
    // Each house has three bytes and zero is an empty place, so 3 goes to house 1 and 4 to house
    // 2. 99 lies beyond the last region, 27.
    regions(0, 36, {1, 2, 0, 3, 99, 0, 4}); // houses 0, 1 and 2
    regions(1, 0, {3, 8});                  // won by the player
    regions(1, 36, {8, 0, 0, 1});
    // House 1 is shown first with the first speech, then house 0 with the second, where NONE means
    // silence. 5 is no house and is passed over.
    const i32 order[3] = {1, 0, 5};
    put(0, 2, 52, order, sizeof order);
    put(0, 2, 64, "LOST", 5);
    put(0, 2, 124, "NONE", 5);
    const CampaignTable table = CampaignTable::parse(file);

    const GlobeState before = globeState(table, 0, 0), after = globeState(table, 0, 2);
    EXPECT_THAT(std::vector(before.owner.begin(), before.owner.begin() + 5),
                testing::ElementsAre(0, 0, 1, 2, kNobody));
    EXPECT_TRUE(before.changed[0]);
    EXPECT_THAT(std::vector(after.owner.begin(), after.owner.begin() + 5),
                testing::ElementsAre(1, 0, 0, 2, kNobody));
    EXPECT_FALSE(after.changed[1]);

    std::string shown;
    for (const RevealStep& step : revealOrder(table, after, 0, 2))
        shown += std::to_string(step.region) + step.speech + " ";
    EXPECT_EQ(shown, "1LOST 3 8 ");
}

TEST_F(CampaignFile, FindsTheLandUnderAPixel) {
    EXPECT_TRUE(pointInRegion(1, 30, 120));
    EXPECT_FALSE(pointInRegion(1, 100, 120));
    EXPECT_TRUE(pointInRegion(5, 100, 120));
    EXPECT_TRUE(pointInRegion(1, 0, 74));
    EXPECT_FALSE(pointInRegion(1, 0, 73));
    EXPECT_FALSE(pointInRegion(0, 30, 120));
    EXPECT_EQ(regionPointerPos(1), (StagePoint{24, 89}));
    EXPECT_EQ(regionPointerPos(27), (StagePoint{590, 257}));
    EXPECT_EQ(regionPointerPos(28), StagePoint{});

    // choiceAt returns the place in this pair, not the region: region 1 stands second, so it gives
    // 1.
    regions(1, 0, {5, 1});
    const CampaignTable table = CampaignTable::parse(file);
    EXPECT_EQ(choiceAt(table, 0, 1, 30, 120), 1);
    EXPECT_EQ(choiceAt(table, 0, 1, 100, 120), 0);
    EXPECT_EQ(choiceAt(table, 0, 1, 600, 300), -1);
}

TEST(CampaignMap, NamesAHouseAndAMission) {
    int house = -1, mission = -1;
    for (const char* name : {"V1", "V1V", "X1V1", "VV11", "V12V", "V0V1", "V1X1", "1V1V", ""})
        EXPECT_FALSE(parseCampaignMap(name, house, mission)) << name;
    // Checked before the first good name, as a failed parse must leave house alone.
    EXPECT_EQ(house, -1);
    EXPECT_TRUE(parseCampaignMap("m3v1.map", house, mission));
    EXPECT_EQ(house, 1);
    EXPECT_EQ(mission, 3);
}
