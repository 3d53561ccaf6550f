// Every mission of the sample campaign can be won and lost, and neither happens by itself.
#include "game/world/world.h"
#include "platform/data/catalog.h"
#include "platform/data/game_data.h"

#include <gtest/gtest.h>

namespace vyr::platform {
namespace {

const std::string kData = CORVANE_SAMPLE_DIR "/data";
constexpr int kMinute = 60 * 20;

GameData load(const std::string& map) {
    GameStart start;
    start.map = map;
    return loadGameData(kData, start);
}

class Mission {
public:
    explicit Mission(const std::string& map)
        : data(load(map)), world(data.map, data.mission, data.tileAtr, data.tileData, rulesOf(data),
                                 data.side, data.start.playAs, data.start.difficulty),
          player(world.localSide) {}

    // Nobody acts; all that belongs to sides of which `falls` holds is lost, as are survivors.
    template<class Falls> int play(int minutes, Falls falls) {
        for (int tick = 0; tick < minutes * kMinute && world.gameEndState() == 0; ++tick) {
            if (tick % 100 == 0) destroy(falls);
            world.tick();
        }
        return world.gameEndState();
    }

    GameData data;
    game::World world;
    int player;

private:
    template<class Falls> void destroy(Falls falls) {
        for (game::Side& side : world.sides) {
            if (!falls(side.index)) continue;
            for (game::Unit& unit : game::liveUnits(side))
                if (world.templateOf(unit).kind != game::kind::Worm) world.destroyUnit(unit);
            for (game::Building& building : side.buildings)
                if (building.inUse) world.destroyBuilding(building, false);
        }
    }
};

TEST(SampleCampaign, MissionsAreWonAndLost) {
    constexpr int kWon = 1, kLost = 2;
    const Catalog catalog = Catalog::load(kData);
    for (const auto& missions : catalog.campaignMissions) {
        for (const MissionInfo& info : missions) {
            SCOPED_TRACE(info.mapFile);
            EXPECT_EQ(Mission(info.mapFile).play(1, [](int) { return false; }), 0);

            Mission lost(info.mapFile);
            EXPECT_EQ(lost.play(1, [&](int side) { return side == lost.player; }), kLost);

            // Some are won by force, some by money, one by holding out.
            Mission won(info.mapFile);
            won.world.sides[static_cast<std::size_t>(won.player)].credits += 20000;
            EXPECT_EQ(won.play(13, [&](int side) { return side != won.player; }), kWon);
        }
    }
}

} // namespace
} // namespace vyr::platform
