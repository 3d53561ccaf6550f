// The small rules tables beside the templates: what map codes place, warheads against armour, terrain
// speeds, tile attributes, game-rule values and starting units.
#pragma once

#include <array>
#include <cstdint>
#include <span>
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

// The members are named by the keys that set them in a mission's [Vars] section. Their first values hold when
// nothing sets them.
struct Vars {
    std::int32_t harvestunloaddelay = 60;
    std::int32_t harvestblobvalue = 100;
    std::int32_t harvestloadspicedelay = 60;
    std::int32_t starportupdatedelay = 1500;
    std::int32_t starportstockincreasedelay = 1500;
    std::int32_t starportstockincreaseprob = 10;
    std::int32_t starportcostvariationpercent = 25;
    std::int32_t starportfrigatedelay = 1500;
    std::int32_t refineryexplosionoffsetx = 62;
    std::int32_t refineryexplosionoffsety = -79;
    std::int32_t harvesterdrivedistance = 64;
    std::int32_t repairdrivedistance = 64;
    std::int32_t buildingrepairvalue = 12;
    std::int32_t unitrepairvalue = 8;
    std::int32_t singleplayerdelay = 2;
    std::uint8_t numberofdalvis = 2;
    std::uint8_t sandwormappetite = 3;
    std::uint8_t sandworminitialsleep = 50;
    std::uint8_t sandwormfedsleep = 40;
    std::uint8_t sandwormshotsleep = 90;
    std::uint8_t numberofcrates = 1;
    std::uint8_t cratesperplayer = 0;
    std::uint8_t devastatorexplodedelay = 100;
    std::int32_t ignoredistance = 2;
    std::int32_t cratecash = 1000;
    std::uint8_t showwarnings = 1;
    std::uint8_t zazivuvuraccuracy = 3;
};

struct TechPosEntry {
    std::array<std::uint8_t, 3> unitTypes{}; // by house; 255 first: no entry
    std::int8_t dx = 0, dy = 0;
};
struct TechPos {
    std::array<std::array<TechPosEntry, 10>, 10> levels{};
};

using Bytes = std::span<const std::uint8_t>;

std::array<TileDataEntry, 1000> parseTileData(Bytes bytes);
std::array<std::uint32_t, 256> parseColours(Bytes bytes); // 16 sets of 16 shades
ArmourTable parseArmour(Bytes bytes);
SpeedTable parseSpeed(Bytes bytes);
TileAtr parseTileAtr(Bytes bytes);
Vars parseVars(Bytes bytes);
TechPos parseTechPos(Bytes bytes);

std::array<TileDataEntry, 1000> loadTileData(const std::string& path);
std::array<std::uint32_t, 256> loadColours(const std::string& path);
ArmourTable loadArmour(const std::string& path);
SpeedTable loadSpeed(const std::string& path);
TileAtr loadTileAtr(const std::string& path);
Vars loadVars(const std::string& path);
TechPos loadTechPos(const std::string& path);

} // namespace vyr::formats
