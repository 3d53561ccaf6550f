#include "sampledata/campaign.h"

#include "sampledata/mission_file.h"
#include "sampledata/roster.h"
#include "sampledata/rules_files.h"
#include "sampledata/terrain.h"
#include "sampledata/texts.h"
#include "sampledata/writers/bytes_writer.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace sampledata {

namespace {

enum class Goal {
    Destroy, // every building of the enemy
    Earn,    // this much money
    Hold,    // for these minutes of the game's clock
    Palace,  // the enemy's palace
};

struct Step {
    Goal goal;
    int amount;
    int ownBase, enemyBase; // how much of the list below stands at the start
    int techLevel, credits;
    int firstAttack, attacksEvery; // minutes
    int raids, raidsEvery;         // the first row of kRaids that lands, and the minutes between them
    bool ally;
    std::string_view briefing, hint; // "%" is the enemy
};
constexpr Step kSteps[] = {
    {Goal::Destroy, 0, 1, 1, 3, 2500, 8, 6, 0, 4, false,
     "A small camp of the % stands in our way. Send out the harvester, train soldiers and drive them off "
     "the field.",
     "The enemy's camp lies in the far corner. Scouts can find it."},
    {Goal::Earn, 7000, 1, 2, 3, 1500, 3, 3, 1, 2, false,
     "We need money more than land. Put 7000 credits aside and keep the % away from the harvesters.",
     "A silo keeps what the refinery cannot hold."},
    {Goal::Destroy, 0, 1, 2, 4, 7000, 8, 6, 0, 4, false,
     "The % have dug in. Build light vehicles and tear the base down.",
     "Turrets see a long way. Come from two sides."},
    {Goal::Destroy, 0, 1, 3, 5, 5000, 7, 5, 1, 5, true,
     "Friends hold a corner of this field and cannot hold it long. Break the % together with them.",
     "Our friends fight for themselves. Do not wait for them."},
    {Goal::Hold, 10, 1, 3, 5, 4000, 2, 2, 2, 2, false,
     "The % throw everything at us. Hold the shelf for ten minutes until the column is through.",
     "Walls and guns cost less than tanks."},
    {Goal::Destroy, 0, 2, 4, 6, 6000, 6, 4, 2, 5, false,
     "The % build tanks without a pause. Take the middle of the field first, then their factories.",
     "The starport sells what the factory cannot build yet."},
    {Goal::Earn, 16000, 2, 3, 7, 4000, 6, 4, 1, 2, false,
     "The fields here are the richest of all. Put 16000 credits aside while the % try to stop us.",
     "Carryalls lift harvesters over long ways."},
    {Goal::Destroy, 0, 2, 5, 8, 9000, 6, 5, 2, 5, false,
     "The last shelf before the capital. The % will use all they have, and so shall we.",
     "The palace gives each house a weapon of its own."},
    {Goal::Palace, 0, 2, 5, 8, 10000, 6, 4, 2, 5, false,
     "One palace is left to the %. When it falls, this war is over.",
     "Only the palace counts. Strike where it stands."},
};
static_assert(std::size(kSteps) == kCampaignSteps);

constexpr std::string_view kHouses[] = {"Velantis", "Morvaskar", "Ilvar"};
constexpr std::string_view kInitials = "VMI";

// A base around its yard, whose upper left cell is (-1, -1). Each piece stands from some size of the base on.
struct Piece {
    int from;
    std::string_view group;
    int x, y;
};
constexpr Piece kBase[] = {
    {1, "CONSTRUCTION_YARD", -1, -1},
    {1, "WIND_TRAP", 3, -1},
    {1, "REFINERY", -5, -1},
    {1, "BARRACKS", 3, 2},
    {2, "WIND_TRAP", -4, 3},
    {2, "LIGHT_FACTORY", -1, 3},
    {2, "MEDIUM_GUN_TURRET", 6, 4},
    {2, "OUTPOST", 6, 1},
    {3, "HEAVY_FACTORY", 0, -6},
    {3, "WIND_TRAP", 4, -4},
    {3, "WIND_TRAP", 7, -3},
    {3, "MEDIUM_GUN_TURRET", -8, 6},
    {4, "HIGH_TECH_FACTORY", -4, -5},
    {4, "LARGE_GUN_TURRET", 7, 6},
    {4, "WIND_TRAP", -7, -3},
    {4, "MEDIUM_GUN_TURRET", -3, 7},
    {5, "PALACE", -7, 1},
    {5, "WIND_TRAP", 4, -7},
    {5, "LARGE_GUN_TURRET", -2, 7},
    {5, "WIND_TRAP", 6, -6},
};
// The first camp has its barracks towards the player, so that he meets the soldiers before the walls.
constexpr Piece kCamp[] = {
    {1, "CONSTRUCTION_YARD", -1, -1},
    {1, "WIND_TRAP", 3, -1},
    {1, "REFINERY", 2, 3},
    {1, "BARRACKS", -5, -4},
};
constexpr Piece kArmy[] = {
    {1, "HARVESTER", -6, 3},  {1, "LIGHT_INF", 5, 6},  {1, "LIGHT_INF", 6, 7},    {1, "TRIKE", 8, 4},
    {1, "LIGHT_INF", 3, 7},   {2, "TROOPER", 4, 8},    {2, "QUAD", 9, 2},         {3, "COMBAT_TANK", 8, 8},
    {3, "COMBAT_TANK", 6, 9}, {4, "SIEGE_TANK", 9, 7}, {4, "MISSILE_TANK", 7, 8}, {5, "COMBAT_TANK", 9, 5},
};
constexpr Piece kPlayersArmy[] = {
    {0, "HARVESTER", -6, 3}, {0, "TRIKE", 6, 5},       {0, "LIGHT_INF", 5, 6},   {0, "LIGHT_INF", 6, 6},
    {0, "LIGHT_INF", 4, 6},  {0, "COMBAT_TANK", 8, 2}, {0, "COMBAT_TANK", 8, 4}, {2, "QUAD", 8, 6},
};

// Who lands with a raid, from the weakest to the strongest. On easy every other one stays away.
constexpr std::array<std::string_view, 8> kRaids[] = {
    {"LIGHT_INF", "LIGHT_INF", "LIGHT_INF", "LIGHT_INF"},
    {"TROOPER", "LIGHT_INF", "TROOPER", "LIGHT_INF", "TRIKE", "LIGHT_INF"},
    {"QUAD", "TROOPER", "TROOPER", "TRIKE", "TROOPER", "LIGHT_INF", "QUAD"},
    {"COMBAT_TANK", "TROOPER", "QUAD", "TROOPER", "COMBAT_TANK", "TROOPER", "QUAD", "TROOPER"},
};
constexpr int kStrongestRaid = static_cast<int>(std::size(kRaids)) - 1;

struct Field {
    Terrain terrain;
    int playerX, playerY, enemyX, enemyY, allyX, allyY;
};

// The player in one corner, the enemy in the opposite one, a third shelf for an ally; open ground between.
Field makeField(int size, double spice, std::uint32_t seed) {
    constexpr int kIn = 11;
    const int out = size - 1 - kIn;
    Field field{Terrain(size, size, seed), kIn, kIn, out, out, kIn, out};
    field.terrain.shape([&](double x, double y) {
        const double rough = noise(x * 0.24, y * 0.24, seed) + 0.5 * noise(x * 0.55, y * 0.55, seed + 1);
        const auto shelf = [&](int shelfX, int shelfY) {
            return std::hypot(x - shelfX, y - shelfY) - 1.5 * rough;
        };
        const double near = std::min({shelf(field.playerX, field.playerY), shelf(field.enemyX, field.enemyY),
                                      shelf(field.allyX, field.allyY) + 2});
        if (near < 10.5) return 1.8;
        // The first look at the field is open, and so is the way across.
        if (near < 14 || (x < 26 && y < 18) || std::abs(x - y) < 4 + 2 * rough) return 0.0;
        // The resource beside each base lies on open sand.
        const double fromCorner = x + y < size ? 0 : size - 1;
        const double sx = std::abs(x - fromCorner), sy = std::abs(y - fromCorner);
        if (std::min(std::hypot(sx - 25, sy - 8), std::hypot(sx - 9, sy - 27)) < spice + 2) return 0.0;
        const double rocks = noise(x * 0.13, y * 0.13, seed + 3) + 0.25 * rough;
        if (rocks > 0.3) return 1.2 + (rocks - 0.3) * 5;
        return std::min(0.9, 1.9 * noise(x * 0.09, y * 0.09, seed + 2) - 0.2);
    });
    for (const double turn : {0.0, 1.0}) {
        const double far = turn * (size - 1);
        const auto at = [&](double x) { return turn == 0 ? x : far - x; };
        field.terrain.addSpice(at(25), at(8), spice);
        field.terrain.addSpice(at(9), at(27), spice);
        field.terrain.placeOnSand(at(21), at(19), kBloom);
    }
    field.terrain.addSpice(size / 2.0, size / 2.0, spice + 2.5);
    return field;
}

void place(Terrain& terrain, std::span<const Piece> pieces, int size, int side, int x, int y, bool turned) {
    for (const Piece& piece : pieces) {
        if (piece.from > size) continue;
        // The enemy's units stand on the side of its base that looks at the player.
        const int px = turned ? x - piece.x : x + piece.x, py = turned ? y - piece.y : y + piece.y;
        if (terrain.isFree(px, py) || terrain.special(px, py) <= 2)
            terrain.special(px, py) = static_cast<std::uint16_t>(mapCode(piece.group, side));
    }
}

int typeFor(std::string_view group, int house) {
    const auto rows = unitRows();
    int type = -1;
    for (std::size_t i = 0; i < rows.size(); ++i) {
        if (rows[i].group == group && (type < 0 || rows[i].houses >> house & 1)) type = static_cast<int>(i);
    }
    return type;
}

void writeMission(const std::filesystem::path& folder, int house, int number, int version) {
    const Step& step = kSteps[number - 1];
    const int enemy = enemyOf(house, number), ally = 3 - house - enemy;
    constexpr int kMinute = 60 * 20;
    constexpr int kClockMinute = 60 * 25; // as the players' clock counts, at whatever speed they play

    // No field is empty before a long battle ends, and the seventh is fought for its riches.
    const double spice = number == 7 ? 8 : number < 3 ? 5.5 : 7;
    Field field = makeField(number < 4 ? 64 : 80, spice,
                            static_cast<std::uint32_t>(1000 + 100 * house + 10 * number + version));
    place(field.terrain, kBase, step.ownBase, house, field.playerX, field.playerY, false);
    place(field.terrain, kPlayersArmy, step.ownBase, house, field.playerX, field.playerY, false);
    place(field.terrain, number == 1 ? std::span<const Piece>(kCamp) : kBase, step.enemyBase, enemy,
          field.enemyX, field.enemyY, false);
    place(field.terrain, kArmy, step.enemyBase, enemy, field.enemyX, field.enemyY, true);
    if (step.ally) {
        place(field.terrain, kBase, 2, ally, field.allyX, field.allyY, false);
        place(field.terrain, kArmy, 3, ally, field.allyX, field.allyY, false);
    }
    if (number > 2)
        field.terrain.special(field.terrain.width / 2, 3) =
            static_cast<std::uint16_t>(mapCode("SANDWORM", 7));

    MissionFile mission;
    const auto side = [&](int index) -> MissionSide& {
        return mission.sides[static_cast<std::size_t>(index)];
    };
    for (MissionSide& each : mission.sides) each.techLevel = step.techLevel;
    side(house).credits = step.credits;
    // Asleep while a person plays; the balance probe wakes it.
    side(house).mind.wake();
    side(house).mind.buildsWholeBase();
    side(house).mind.attacks(7 * kMinute, 4 * kMinute, 90);
    if (step.goal == Goal::Earn) side(house).mind.saves(step.amount);
    side(house).mind.byte(1, 0);
    side(enemy).credits = std::min(3000 + 1000 * number, 6000);
    side(enemy).mind.wake();
    side(enemy).mind.attacks(step.firstAttack * kMinute, step.attacksEvery * kMinute, 60);
    // The first camps grow slowly, and do not mend their walls either, so that they fall to the rifles and
    // machine guns that a beginner gathers in ten minutes.
    constexpr int kTrainedPerMinute[] = {1, 3, 2, 6};
    if (number <= static_cast<int>(std::size(kTrainedPerMinute)))
        side(enemy).mind.trains(kMinute / kTrainedPerMinute[number - 1]);
    if (number <= 3) side(enemy).mind.neverMends();
    if (number == 1) side(enemy).mind.keepsAtHome(40); // else nobody would ever leave so small a camp
    // The last ones begin with a full base; as rich as the player, they could not be worn down.
    if (number >= 7) side(enemy).mind.harvests(1);
    if (step.ally) {
        side(ally).credits = 6000;
        side(ally).mind.wake();
        side(ally).mind.attacks(8 * kMinute, 5 * kMinute, 50);
        mission.relation[static_cast<std::size_t>(house)][static_cast<std::size_t>(ally)] = 0;
        mission.relation[static_cast<std::size_t>(ally)][static_cast<std::size_t>(house)] = 0;
    }

    const auto when = [&](Condition condition) {
        mission.conditions.push_back(condition);
        return static_cast<int>(mission.conditions.size()) - 1;
    };
    const int noBase = when({.kind = NoBuildings, .side = house}),
              noArmy = when({.kind = NoUnits, .side = house});
    mission.events.push_back({.kind = Lose, .side = house, .when = {noBase, noArmy}, .unless = {}});
    const int soon = when({.kind = Timer, .interval = 100, .unit = Exactly});
    const std::string id =
        std::string(1, kInitials[static_cast<std::size_t>(house)]) + "M" + std::to_string(number);
    mission.events.push_back(
        {.kind = Message, .side = house, .when = {soon}, .unless = {}, .message = textNumber(id + "Hint")});

    switch (step.goal) {
    case Goal::Destroy:
        mission.events.push_back(
            {.kind = Win, .side = house, .when = {when({.kind = NoBuildings, .side = enemy})}, .unless = {}});
        break;
    case Goal::Earn:
        mission.events.push_back({.kind = Win,
                                  .side = house,
                                  .when = {when({.kind = Credits, .side = house, .amount = step.amount})},
                                  .unless = {}});
        break;
    case Goal::Hold:
        mission.timer = step.amount * kClockMinute;
        mission.events.push_back({.kind = Win,
                                  .side = house,
                                  .when = {when({.kind = Timer, .interval = mission.timer, .unit = After})},
                                  .unless = {noBase}});
        break;
    case Goal::Palace: {
        const auto rows = buildingRows();
        int palace = 0;
        for (std::size_t i = 0; i < rows.size(); ++i) {
            if (rows[i].group == "PALACE" && rows[i].houses >> enemy & 1) palace = static_cast<int>(i);
        }
        const int stands = when({.kind = 0, .side = enemy, .building = palace});
        mission.events.push_back({.kind = Win, .side = house, .when = {}, .unless = {stands}});
        break;
    }
    }
    // The enemy's base may stay quiet for long, so raids come by air, as the player was told. They grow, so
    // that nobody holds out with what he had at the start.
    const int pause = step.raidsEvery * (step.goal == Goal::Hold ? kClockMinute : kMinute);
    const auto timer = [&](int ticks, int test) {
        return when({.kind = Timer, .interval = ticks, .unit = test});
    };
    const int raid = timer(pause, Every), third = timer(3 * pause, After), fifth = timer(5 * pause, After);
    const auto say = [&](int condition, const std::string& text) {
        mission.events.push_back(
            {.kind = Message, .side = house, .when = {condition}, .unless = {}, .message = textNumber(text)});
    };
    say(timer(600, Exactly), "RaidsEvery" + std::to_string(step.raidsEvery));
    say(raid, "RaidersLand");
    const auto land = [&](int strength, std::vector<int> from, std::vector<int> until) {
        from.push_back(raid);
        Event& event = mission.events.emplace_back(Event{.kind = Reinforce,
                                                         .side = enemy,
                                                         .x = field.playerX + 17,
                                                         .y = field.playerY + 17,
                                                         .when = std::move(from),
                                                         .unless = std::move(until),
                                                         .arrival = Hunts});
        for (const std::string_view group : kRaids[std::min(strength, kStrongestRaid)])
            if (!group.empty()) event.units.push_back(typeFor(group, enemy));
    };
    land(step.raids, {}, {third});
    land(step.raids + 1, {third}, {fifth});
    land(step.raids + 2, {fifth}, {});
    // Help from home once the first minutes are over.
    const int later = when({.kind = Timer, .interval = 6 * kMinute, .unit = Exactly});
    mission.events.push_back(
        {.kind = Reinforce,
         .side = house,
         .x = field.playerX + 7,
         .y = field.playerY + 9,
         .when = {later},
         .unless = {},
         .units = {typeFor(number < 4 ? "QUAD" : "COMBAT_TANK", house), typeFor("TROOPER", house)}});

    const std::string name = std::string(1, kInitials[static_cast<std::size_t>(house)]) +
                             std::to_string(number) + "V" + std::to_string(version);
    writeFile(folder / (name + ".MAP"), field.terrain.mapFile());
    writeFile(folder / ("_" + name + ".MIS"), mission.bytes());
}

std::string filled(std::string_view text, int house, int step) {
    std::string result(text);
    const std::size_t place = result.find('%');
    if (place != std::string::npos) result.replace(place, 1, kHouses[enemyOf(house, step)]);
    return result;
}

} // namespace

int enemyOf(int house, int step) {
    return (house + 1 + (step + 1) % 2) % 3;
}

std::string briefingOf(int house, int step) {
    return filled(kSteps[step - 1].briefing, house, step);
}
std::string hintOf(int house, int step) {
    return filled(kSteps[step - 1].hint, house, step);
}

void writeCampaign(const std::filesystem::path& folder) {
    for (int house = 0; house < 3; ++house) {
        for (int number = 1; number <= kCampaignSteps; ++number) {
            for (int version = 1; version <= 2; ++version) writeMission(folder, house, number, version);
        }
    }
}

} // namespace sampledata
