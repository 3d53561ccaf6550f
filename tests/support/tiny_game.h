// The smallest data folder a game can be loaded from: every file there, nearly all of it zeros. Tests put in
// what they are about.
#pragma once

#include "support/temp_dir.h"

#include "formats/data/r16_file.h"

#include <cstdint>
#include <cstring>
#include <filesystem>
#include <string>
#include <utility>
#include <vector>

namespace vyr::test {

// Builds the files of a small installation byte by byte and writes them into a temporary folder.
// The functions ending in Bytes each return a whole file as a string, putting their numbers
// together with littleEndian, which gives the lowest byte first and drops what does not fit: 260
// in two bytes is 4, 1. TinyGame's constructor writes the full set, and a test then replaces or
// removes single files through add and remove before it loads them.
inline std::string littleEndian(std::uint64_t value, int bytes) {
    std::string text;
    for (int i = 0; i < bytes; i++) text += static_cast<char>(value >> (8 * i));
    return text;
}

// An 8-bit picture of 2 x 2 pixels; pictures of different shades differ.
inline formats::R16Frame tinyFrame(int shade) {
    // The shade goes into both y and the pixels. Pixels keep only its low byte, so shades 0 to 255
    // give distinct pictures.
    formats::R16Frame frame;
    frame.type = 2;
    frame.width = frame.height = 2;
    frame.y = shade;
    frame.bits = 8;
    frame.headerByte26 = 20;
    frame.headerByte27 = 30;
    frame.pixels.assign(4, static_cast<std::uint8_t>(shade));
    return frame;
}

inline std::string r16Bytes(const std::vector<formats::R16Frame>& frames) {
    std::string text;
    for (const formats::R16Frame& frame : frames) {
        // The type byte counts as byte 0 and six numbers of four bytes follow, which puts bits at
        // 25 and the two header bytes at 26 and 27. Pixels start at 29, so a tiny frame takes 33
        // bytes.
        text += static_cast<char>(frame.type);
        // A frame of type 0 is this one byte and nothing more.
        if (frame.type == 0) continue;
        for (const std::int32_t value : {frame.width, frame.height, frame.x, frame.y, 0, 0})
            text += littleEndian(static_cast<std::uint32_t>(value), 4);
        for (const int value : {frame.bits, frame.headerByte26, frame.headerByte27, 0})
            text += static_cast<char>(value);
        text.append(frame.pixels.begin(), frame.pixels.end());
    }
    return text;
}

inline std::vector<formats::R16Frame> tinyFrames(int first, int count) {
    std::vector<formats::R16Frame> frames;
    for (int i = 0; i < count; i++) frames.push_back(tinyFrame(first + i));
    return frames;
}

inline std::string uibBytes(const std::vector<std::pair<std::string, std::string>>& entries) {
    // The number of entries comes first, then each key and value behind its own two-byte length.
    // "map_2PLAY1" with "Twins" takes 2 + 10 + 2 + 5 = 19 bytes.
    std::string text = littleEndian(entries.size(), 4);
    for (const auto& [key, value] : entries)
        text += littleEndian(key.size(), 2) + key + littleEndian(value.size(), 2) + value;
    return text;
}

// Eight by eight cells of sand with map-object codes in the first ones.
inline std::string mapBytes(const std::vector<int>& objects = {}) {
    std::string text = littleEndian(8, 2) + littleEndian(8, 2);
    // Each cell is two numbers of two bytes, so the file has 4 + 64 * 4 = 260 bytes. Cells past
    // the end of the list get 0, and codes past the 64th are ignored.
    for (std::size_t i = 0; i < 64; i++)
        text += littleEndian(0, 2) + littleEndian(i < objects.size() ? objects[i] : 0, 2);
    return text;
}

// The default for houses states its length because it begins with a zero, where a plain literal
// would end.
inline std::string misBytes(const std::string& tileset, const std::string& attributes,
                            const std::string& houses = std::string("\0\1\2\3\4\5\6\7", 8)) {
    // Each replace covers as many bytes as it puts in, so the length stays 68066 and the zeros
    // behind a name end it. A tileset name must stay under the 200 bytes between the two offsets.
    std::string text(68066, '\0');
    text.replace(80, houses.size(), houses);
    text.replace(66968, tileset.size(), tileset);
    text.replace(67168, attributes.size(), attributes);
    return text;
}

struct TinyGame {
    // The order of these three matters: members are initialised from top to bottom, root needs dir
    // and data needs root.
    TempDir dir;
    std::string root = dir.path().string(); // of the installation
    std::string data = root + "/data";

    TinyGame() {
        // Frame i has shade i, so a test can tell from a picture which of the 250 was taken.
        add("data/DATA.R16", r16Bytes(tinyFrames(0, 250)));
        for (const char* tileset : {"BLOXBASE.R16", "BLOXTREE.R16", "BLOXXMAS.R8"})
            add(std::string("data/") + tileset, r16Bytes(tinyFrames(0, 12)));
        for (const auto& [name, size] :
             std::vector<std::pair<const char*, std::size_t>>{{"Templates.bin", 133140},
                                                              {"TILEDATA.BIN", 4000},
                                                              {"COLOURS.BIN", 256},
                                                              {"SPEED.BIN", 384},
                                                              {"ARMOUR.BIN", 2702},
                                                              {"TILEATR1.BIN", 6400},
                                                              {"TILEATR2.BIN", 6400},
                                                              {"TILEATR7.BIN", 6400},
                                                              {"PALETTE.BIN", 768},
                                                              {"FONT.BIN", 256}})
            add(std::string("data/bin/") + name, std::string(size, '\0'));
        add("data/FONT.FNT", std::string(1032, '\0'));
        // The second key is "map_" and the name of the map file below without its ending.
        add("data/UI_DATA/Text.UIB",
            uibBytes({{"VM1Text2", "Hold the ridge.__Then march."}, {"map_2PLAY1", "Twins"}}));
        add("data/maps/2PLAY1.MAP", mapBytes());
        // Both names are given without folder or ending, and both files have been written above.
        add("data/maps/_SPAWN.MIS", misBytes("BLOXTREE", "TILEATR1"));
    }

    // Paths start at the installation, so they include "data/". Missing folders are made, and a
    // file already there is replaced.
    void add(const std::string& path, const std::string& bytes) const { writeText(root + "/" + path, bytes); }
    // Takes a file or a whole folder; one that does not exist is no error.
    void remove(const std::string& path) const { std::filesystem::remove_all(root + "/" + path); }
};

} // namespace vyr::test
