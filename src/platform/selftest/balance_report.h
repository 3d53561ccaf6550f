// What the balance probe prints about the mission it plays: a table of strengths, the events worth knowing
// with their ticks, and a summary.
#pragma once

#include "platform/selftest/selftest.h"

#include <array>
#include <map>
#include <string>
#include <vector>

namespace vyr::game {
class World;
struct Side;
struct Unit;
} // namespace vyr::game

namespace vyr::platform {

inline constexpr std::array<const char*, 5> kPilot{"idle", "ai", "rush", "hold", "build"};

// What the pilots have achieved.
struct PilotTally {
    int placed = 0, ordered = 0; // buildings, units
    int bought = 0, spent = 0;   // units at the starport, credits
};

bool isArmed(const game::World& world, const game::Unit& unit); // no worm
int armyValue(const game::World& world, int unitType);
bool isEnemy(const game::World& world, int side, int other); // one of them looks on the other so
bool canBeStruck(int strikeSide, int player);

class BalanceReport {
public:
    BalanceReport(const GameData& loaded, const game::World& played, const ProbeOptions& asked);

    void begin();
    bool observe(); // after each tick; true when the strike side has just lost its last unit
    void row();
    void end(const PilotTally& tally);

private:
    struct Group {
        int buildings = 0, armed = 0, value = 0, credits = 0, harvested = 0, lost = 0, killed = 0;
    };
    struct Harvester {
        int x, y, hitBy;
    };
    struct Mark {
        std::uint32_t tick;
        std::string text;
    };

    void add(Group& group, int side) const;
    const char* house(int side) const;
    void mark(std::string text);
    void watchDeliveries();
    bool watchStrikeSide();
    void watchFirstDamage();
    void watchHarvesters();
    std::map<std::uint32_t, Harvester> harvesters() const;

    const GameData& data;
    const game::World& world;
    const ProbeOptions& options;
    int player;
    bool strikes;

    std::vector<Mark> marks;
    std::array<bool, 80> deliverySeen{};
    std::map<std::uint32_t, Harvester> seenHarvesters;
    long long received = 0, money = 0;
    int firstDelivery = -1, firstAttack = -1, firstUnitLost = -1, firstBuildingLost = -1;
    int endState = 0, endTick = -1;
    int valueAtStart = -1, highestValue = 0, highestAt = 0, latestValue = 0;
    int strikeX = 0, strikeY = 0, stance = 0;
    bool strikeHadBuildings = false, noUnits = false, noBuildings = false;
};

} // namespace vyr::platform
