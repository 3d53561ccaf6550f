// The small rules tables beside the templates: what map codes place, warheads against armour, terrain
// speeds, tile attributes, game-rule values and starting units.
#pragma once

#include <array>
#include <cstdint>
#include <string>

namespace vyr::formats {

struct TileDataEntry {
    std::uint16_t object = 0;
    std::uint8_t side = 0;
    std::uint8_t flags = 0; // 0 a unit, 1 a marker, 128 a building; all bytes 255: nothing
};

struct Warhead {
    std::array<std::uint8_t, 12> versus{}; // per cent by armour type
    std::int32_t value1 = 0;               // blast radius in pixels
    std::int32_t value2 = 0;               // infantry death animation
    std::string name;
};

struct ArmourTable {
    std::array<Warhead, 30> warheads;
    std::array<std::string, 12> armourNames;
    std::int32_t byte2700 = 0, byte2701 = 0;
};

struct SpeedTable {
    std::array<std::array<float, 4>, 8> factors{}; // terrain class, movement class
    std::array<std::string, 4> names;
};

struct TileAtr {
    std::array<std::uint32_t, 800> attributes{};
    std::array<std::uint32_t, 800> values{};
};

// The members are named by the keys that set them in a mission's [Vars] section.
struct Vars {
    std::int32_t harvestunloaddelay = 0;
    std::int32_t harvestblobvalue = 0;
    std::int32_t harvestloadspicedelay = 0;
    std::int32_t starportupdatedelay = 0;
    std::int32_t starportstockincreasedelay = 0;
    std::int32_t starportstockincreaseprob = 0;
    std::int32_t starportcostvariationpercent = 0;
    std::int32_t starportfrigatedelay = 0;
    std::int32_t refineryexplosionoffsetx = 0;
    std::int32_t refineryexplosionoffsety = 0;
    std::int32_t harvesterdrivedistance = 0;
    std::int32_t repairdrivedistance = 0;
    std::int32_t buildingrepairvalue = 0;
    std::int32_t unitrepairvalue = 0;
    std::int32_t singleplayerdelay = 0;
    std::uint8_t numberofdalvis = 0;
    std::uint8_t sandwormappetite = 0;
    std::uint8_t sandworminitialsleep = 0;
    std::uint8_t sandwormfedsleep = 0;
    std::uint8_t sandwormshotsleep = 0;
    std::uint8_t numberofcrates = 0;
    std::uint8_t cratesperplayer = 0;
    std::uint8_t devastatorexplodedelay = 0;
    std::int32_t ignoredistance = 0;
    std::int32_t cratecash = 0;
    std::uint8_t showwarnings = 0;
    std::uint8_t zazivuvuraccuracy = 0;
};

struct TechPosEntry {
    std::array<std::uint8_t, 3> unitTypes{}; // by house; 255 first: no entry
    std::int8_t dx = 0, dy = 0;
};
struct TechPos {
    std::array<std::array<TechPosEntry, 10>, 10> levels{};
};

} // namespace vyr::formats
