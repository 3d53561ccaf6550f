// Mission files: eight sides, their computer players, events and conditions.
#pragma once

#include <array>
#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

namespace sampledata {

// How a computer player thinks: its section of a mission file, by places as the game reads them.
class Mind {
public:
    explicit Mind(int side); // switched off, with everyday values
    void byte(int place, int value) {
        bytes[static_cast<std::size_t>(place)] = static_cast<std::uint8_t>(value);
    }
    void number(int place, std::int32_t value);
    void share(int place, float value);

    void wake();                    // plays, keeps its base and builds units
    void buildsWholeBase();         // also builds one from nothing, as in a skirmish
    void trains(int everyTicks);    // a unit, at most; more often while enemies are about
    void neverMends();              // its buildings
    void keepsAtHome(int strength); // for each cell of its base's width
    void harvests(int perRefinery); // harvesters
    void attacks(int firstTicks, int everyTicks, int percentOfArmy);
    void saves(int credits); // before it trains an army; one that sees enemies in its base trains it at once

    std::array<std::uint8_t, 7608> bytes{};
};

struct MissionSide {
    int house = 0, credits = 0, techLevel = 0;
    Mind mind;
};

// A condition or event as the file stores it; see the game's tables of kinds.
struct Condition {
    int kind = 0;
    int side = 0;
    int interval = 0, counter = 0, amount = 0;
    int x = 0, y = 0;
    int building = 0, unit = 0; // numbers of types; `unit` also holds how a timer compares
};
enum ConditionKind { NoBuildings = 5, NoUnits = 6, Timer = 3, Credits = 8, Revealed = 7, Flag = 9 };
enum TimerTest { After = 0, Before = 1, Exactly = 2, Every = 3 };

struct Event {
    int kind = 0;
    int side = 0;
    int x = 0, y = 0, value = 0;
    std::vector<int> when, unless; // numbers of conditions
    std::vector<int> units = {};   // numbers of types
    int message = 0, radius = 0;
    int arrival = 0; // of a computer player's reinforcements
};
enum Arrival { GuardsThere = 0, Hunts = 1, ComesHome = 2 };
enum EventKind {
    Reinforce = 0,
    Relation = 2,
    BuildPace = 6,
    AttackPace = 7,
    Win = 10,
    Lose = 11,
    Reveal = 14,
    ShowTimer = 15,
    HideTimer = 16,
    Message = 17,
    Spawn = 18,
    SetAmount = 19
};

struct MissionFile {
    MissionFile();

    std::vector<MissionSide> sides; // eight
    // 0 allied, 1 hostile, 2 neutral; at first all are hostile.
    std::array<std::array<std::uint8_t, 8>, 8> relation{};
    std::vector<Event> events;
    std::vector<Condition> conditions;
    std::string tileSet = "BLOXBGBS", tileAttributes = "TILEATR1";
    int timer = -1;

    std::vector<std::uint8_t> bytes() const;
};

} // namespace sampledata
