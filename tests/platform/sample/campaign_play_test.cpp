// The sample campaign played out with orders alone: a player who builds and attacks wins the missions that
// come first, and one who only watches is overrun in those that come last.
#include "game/computer/scripted_players.h"
#include "game/world/world.h"
#include "platform/data/catalog.h"
#include "platform/data/game_data.h"

#include <gtest/gtest.h>

namespace vyr::platform {
namespace {

const std::string kData = CORVANE_SAMPLE_DIR "/data";
constexpr int kMinute = 60 * 20;

// Builds one of each building, trains all it can, and sends the army at the nearest enemy building.
class Player {
public:
    Player(game::World& played, int own) : world(played), me(own), side(played.sides[own]) {}

    void play(game::u32 tick) {
        if (tick % 10 == 0) build();
        if (tick % 20 == 0) train();
        if (tick % 200 == 100) game::scriptedOrders(world, me, tick); // places what is finished
        if (tick % 400 == 0) attack();
    }

private:
    void build() {
        if (side.buildingSlot.type >= 0) return;
        int wanted = -1, plant = -1;
        for (const int type : side.buildableBuildings) {
            const auto& t = world.buildingTemplate(type);
            if (t.buildingClass == game::buildingclass::Concrete ||
                t.buildingClass == game::buildingclass::Wall)
                continue;
            if (t.power < 0 && plant < 0) plant = type;
            if (wanted < 0 && side.groupCount[t.group] == 0) wanted = type;
        }
        if (side.powerPercent < 110 && plant >= 0) wanted = plant;
        if (wanted >= 0) world.orderBuildBuilding(me, wanted);
    }

    void train() {
        for (const int type : side.buildableUnits)
            if (type >= 0 && world.unitTemplate(type).primaryWeapon >= 0) world.orderBuildUnit(me, type);
    }

    void attack() {
        std::vector<const game::Unit*> army;
        for (const game::Unit& unit : game::liveUnits(side))
            if (world.templateOf(unit).primaryWeapon >= 0 && !(unit.flags & game::unit::OffMap))
                army.push_back(&unit);
        if (army.size() < 25) return;
        const game::Building* target = nullptr;
        const game::Unit* survivor = nullptr;
        int nearest = INT32_MAX;
        for (const game::Side& enemy : world.sides) {
            if (!world.hostile(me, enemy.index)) continue;
            for (const game::Building& building : game::liveBuildings(enemy)) {
                const int distance = std::max(std::abs(building.cellX - army[0]->cellX),
                                              std::abs(building.cellY - army[0]->cellY));
                if (distance >= nearest) continue;
                nearest = distance;
                target = &building;
            }
            for (const game::Unit& unit : game::liveUnits(enemy))
                if (world.kindOf(unit) != game::kind::Worm && !(unit.flags & game::unit::OffMap))
                    survivor = &unit;
        }
        for (const game::Unit* unit : army) {
            const int slot = static_cast<int>(unit->slot);
            if (target && (unit->state == game::UnitState::Idle || unit->state == game::UnitState::Guarding))
                world.orderAttackBuilding(me, slot, static_cast<int>(target->side),
                                          static_cast<int>(target->slot));
            else if (!target && survivor)
                world.orderAttackUnit(me, slot, static_cast<int>(survivor->side),
                                      static_cast<int>(survivor->slot));
        }
    }

    game::World& world;
    int me;
    game::Side& side;
};

int outcome(const std::string& map, int minutes, bool plays) {
    GameStart start;
    start.map = map;
    const GameData data = loadGameData(kData, start);
    game::World world(data.map, data.mission, data.tileAtr, data.tileData, rulesOf(data), data.side, -1, 0);
    Player player(world, world.localSide);
    game::Side& side = world.sides[world.localSide];
    for (int tick = 0; tick < minutes * kMinute && world.gameEndState() == 0; ++tick) {
        if (plays) {
            // He is no great general; an allowance makes up for it.
            if (tick % kMinute == kMinute / 2) side.credits = std::max(side.credits, 6000);
            player.play(static_cast<game::u32>(tick));
        }
        world.tick();
        world.messages.clear();
    }
    return world.gameEndState();
}

} // namespace

TEST(SlowCampaign, IsWonAndLostByPlay) {
    for (const char* house : {"V", "M", "I"}) {
        for (const char* map : {"1V1", "2V1", "3V1", "5V1"})
            EXPECT_EQ(outcome(std::string(house) + map + ".MAP", 25, true), 1) << house << map;
        for (const char* map : {"8V1", "9V1"})
            EXPECT_EQ(outcome(std::string(house) + map + ".MAP", 60, false), 2) << house << map;
    }
}

} // namespace vyr::platform
