/*
 * Turns the older game's binary rule files into plain structures. Each parser first checks the
 * size of the whole file and then reads the fields strictly in file order through a ByteReader, so
 * the order of the statements is the file format. The load functions only add reading from disk,
 * so the parsers also work on bytes already in memory. A wrong size ends in a runtime_error that
 * names the file.
 */
#include "formats/data/rules_tables.h"

#include "formats/data/bytes.h"
#include "formats/data/files.h"
#include "formats/data/r16_file.h"

#include <bit>
#include <cstring>
#include <stdexcept>

namespace vyr::formats {

namespace {

// Some callers demand an exact size and others a minimum; with a minimum, bytes beyond the fields
// are ignored.
void requireSize(bool right, const char* error) {
    if (!right) throw std::runtime_error(error);
}

} // namespace

std::array<TileDataEntry, 1000> parseTileData(Bytes bytes) {
    // 1000 entries of four bytes: a 16-bit object, then one byte each for side and flags.
    requireSize(bytes.size() == 4000, "TILEDATA.BIN: unexpected size");
    ByteReader reader(bytes);
    std::array<TileDataEntry, 1000> entries;
    for (TileDataEntry& entry : entries) {
        entry.object = reader.u16();
        entry.side = reader.u8();
        entry.flags = reader.u8();
    }
    return entries;
}

std::array<std::uint32_t, 256> parseColours(Bytes bytes) {
    requireSize(bytes.size() == 256, "COLOURS.BIN: unexpected size");
    ByteReader reader(bytes);
    std::array<std::uint32_t, 256> colours;
    // The file holds 128 colours of two bytes, and the upper half of the table repeats the lower,
    // so index 130 gives the same colour as index 2.
    for (std::size_t i = 0; i < 128; i++) colours[i] = colours[i + 128] = rgb555ToRgba(reader.u16());
    return colours;
}

ArmourTable parseArmour(Bytes bytes) {
    requireSize(bytes.size() >= 2702, "ARMOUR.BIN: unexpected size");
    ByteReader reader(bytes);
    ArmourTable table;
    for (Warhead& warhead : table.warheads) {
        for (auto& percent : warhead.versus) percent = reader.u8();
        warhead.value1 = reader.i32();
        warhead.value2 = reader.i32();
    }
    // The names stand together behind the numbers of all warheads, hence a second loop over the
    // same table; merging the two would read names from the wrong place.
    for (Warhead& warhead : table.warheads) warhead.name = fixedName(reader, 50);
    for (std::string& name : table.armourNames) name = fixedName(reader, 50);
    table.byte2700 = reader.u8();
    table.byte2701 = reader.u8();
    return table;
}

SpeedTable parseSpeed(Bytes bytes) {
    requireSize(bytes.size() == 384, "SPEED.BIN: unexpected size");
    ByteReader reader(bytes);
    SpeedTable table;
    // The factors are stored as the bits of 32-bit floats. bit_cast keeps those bits, where a
    // plain conversion would turn 0x3F800000 into about 1.07 billion instead of 1.0.
    for (auto& terrain : table.factors)
        for (float& factor : terrain) factor = std::bit_cast<float>(reader.u32());
    for (std::string& name : table.names) name = fixedName(reader, 32);
    return table;
}

TileAtr parseTileAtr(Bytes bytes) {
    requireSize(bytes.size() >= 6400, "TILEATR: unexpected size");
    ByteReader reader(bytes);
    TileAtr table;
    for (auto& word : table.attributes) word = reader.u32();
    // The values form a second block after all the attributes. A stored 0 is replaced by all bits
    // set, so users of the table never meet a 0 here.
    for (auto& value : table.values) {
        value = reader.u32();
        if (value == 0) value = 0xFFFFFFFF;
    }
    return table;
}

Vars parseVars(Bytes bytes) {
    // 15 words, 8 bytes, 2 words and 2 bytes make 60 + 8 + 8 + 2 = 78.
    requireSize(bytes.size() >= 78, "VARS.BIN too short");
    ByteReader reader(bytes);
    Vars vars;
    // The lists give the order in the file, not just the set of members, so a new or moved name
    // shifts all that follows. Members in one list must share a type, which is why words and bytes
    // have separate loops.
    for (auto member :
         {&Vars::harvestunloaddelay, &Vars::harvestblobvalue, &Vars::harvestloadspicedelay,
          &Vars::starportupdatedelay, &Vars::starportstockincreasedelay, &Vars::starportstockincreaseprob,
          &Vars::starportcostvariationpercent, &Vars::starportfrigatedelay, &Vars::refineryexplosionoffsetx,
          &Vars::refineryexplosionoffsety, &Vars::harvesterdrivedistance, &Vars::repairdrivedistance,
          &Vars::buildingrepairvalue, &Vars::unitrepairvalue, &Vars::singleplayerdelay})
        vars.*member = reader.i32();
    for (auto member : {&Vars::numberofdalvis, &Vars::sandwormappetite, &Vars::sandworminitialsleep,
                        &Vars::sandwormfedsleep, &Vars::sandwormshotsleep, &Vars::numberofcrates,
                        &Vars::cratesperplayer, &Vars::devastatorexplodedelay})
        vars.*member = reader.u8();
    // Words again after the eight bytes, at offset 68, with no padding in between.
    vars.ignoredistance = reader.i32();
    vars.cratecash = reader.i32();
    vars.showwarnings = reader.u8();
    vars.zazivuvuraccuracy = reader.u8();
    return vars;
}

TechPos parseTechPos(Bytes bytes) {
    requireSize(bytes.size() >= 500, "TECHPOS.BIN: file too small");
    ByteReader reader(bytes);
    TechPos table;
    for (auto& level : table.levels)
        for (TechPosEntry& entry : level) {
            for (auto& type : entry.unitTypes) type = reader.u8();
            // The offsets are signed: a byte of 0xFF means -1. Without the cast it would become
            // 255.
            entry.dx = static_cast<std::int8_t>(reader.u8());
            entry.dy = static_cast<std::int8_t>(reader.u8());
        }
    return table;
}

// Here and in the loaders below, exceptions from the parser pass through to the caller.
std::array<TileDataEntry, 1000> loadTileData(const std::string& path) {
    return parseTileData(readFile(path));
}
std::array<std::uint32_t, 256> loadColours(const std::string& path) {
    return parseColours(readFile(path));
}
ArmourTable loadArmour(const std::string& path) {
    return parseArmour(readFile(path));
}
SpeedTable loadSpeed(const std::string& path) {
    return parseSpeed(readFile(path));
}
TileAtr loadTileAtr(const std::string& path) {
    return parseTileAtr(readFile(path));
}
Vars loadVars(const std::string& path) {
    return parseVars(readFile(path));
}
TechPos loadTechPos(const std::string& path) {
    return parseTechPos(readFile(path));
}

} // namespace vyr::formats
