/*
 * Checks the save file around the world state: the description that can be read without the world,
 * the checksum, and the reading of older versions. writeSaveFile stores both parts and
 * writeCampaignSaveFile the description alone, while readSaveFile returns the description and sets
 * a span to the world bytes. Older files are made by cutting and sealing a current one, and
 * damaged ones must end in a SaveError.
 */
#include "game/saves/save_file.h"

#include "game/support/flat_world.h"

#include <gtest/gtest.h>

#include <format>

using namespace testworld;

namespace {

SaveMeta fullMeta() {
    SaveMeta meta;
    meta.territoryMission = 3;
    meta.title = "Before the ridge";
    meta.savedAt = 0x123456789a;
    meta.mission = "V4V1.MAP";
    meta.folder = "BLOXTREE.R16";
    meta.isMap = true;
    meta.house = 1;
    meta.computerPlayers = 2;
    meta.techLevel = 3;
    meta.credits = 4;
    meta.startingUnits = 5;
    meta.worms = 6;
    meta.difficulty = 2;
    meta.campaignHouse = 7;
    meta.campaignMission = 8;
    meta.localSide = 9;
    meta.playAsSide = 10;
    meta.starportRetries = meta.modernAi = meta.modernMovement = true;
    // These fractions are exact in binary, so they can be compared for equality after the trip.
    meta.cameraX = 1.5f;
    meta.cameraY = -2.25f;
    meta.zoom = 0.75f;
    meta.tick = 11;
    meta.messages = {{"first", 12}, {"", 13}};
    return meta;
}

std::string errorOfReading(std::span<const u8> file) {
    try {
        std::span<const u8> world;
        readSaveFile(file, world);
        return "";
    } catch (const SaveError& error) {
        return error.what();
    }
}

// A save of an older version: the same, but what it says of itself ends earlier.
std::vector<u8> olderSave(const std::vector<u8>& file, u32 version, u32 bytesLess) {
    // Skips 8 leading bytes and the 4 of the version. Next comes the length of the description,
    // and take leaves the reader at the world part behind it.
    SaveReader in{std::span(file).subspan(12)};
    const std::span<const u8> meta = in.take(in.u32());
    SaveWriter out;
    out.bytes(file.data(), 8);
    out.u32(version);
    // The length must shrink with the bytes, or the reader would take the start of the world for
    // the description.
    out.u32(static_cast<u32>(meta.size()) - bytesLess);
    out.bytes(meta.data(), meta.size() - bytesLess);
    // The old checksum, the last 8 bytes, is left behind. A new one is made over the changed file,
    // so that the version is what gets tested.
    out.bytes(in.data + in.pos, in.left() - 8);
    out.u64(fnv1a64(out.buf));
    return out.buf;
}

} // namespace

TEST(SaveFile, KeepsWhatItSaysOfItself) {
    Game game;
    std::span<const u8> world;
    const std::vector<u8> file = writeSaveFile(fullMeta(), game.world);
    EXPECT_EQ(readSaveFile(file, world), fullMeta());
    EXPECT_TRUE(std::ranges::equal(world, saveWorldState(game.world)));

    SaveMeta map = fullMeta();
    // The writer decides the kind: a campaign save gives 1, and a world save gives 0 even though
    // the description asks for 1.
    EXPECT_EQ(readSaveMeta(writeCampaignSaveFile(map)).kind, 1);
    map.kind = 1;
    EXPECT_EQ(readSaveMeta(writeSaveFile(map, game.world)).kind, 0);
    readSaveFile(writeCampaignSaveFile(map), world);
    // The span still pointed to the world read above, so a file without one has to clear it.
    EXPECT_TRUE(world.empty());
}

TEST(SaveFile, KeepsTheNewestThousandMessages) {
    SaveMeta meta;
    for (u32 i = 0; i < 1005; ++i) meta.messages.push_back({"", i});
    const SaveMeta read = readSaveMeta(writeCampaignSaveFile(meta));
    ASSERT_EQ(read.messages.size(), 1000u);
    // Of 1005 messages the first five, ticks 0 to 4, are dropped.
    EXPECT_EQ(read.messages.front().tick, 5u);
}

TEST(SaveFile, ReadsOlderVersions) {
    Game game;
    const std::vector<u8> file = writeSaveFile(fullMeta(), game.world);
    // bytesLess is the whole cut from today's description, not the step from one version to the
    // next.
    const auto read = [&](u32 version, u32 bytesLess) {
        std::span<const u8> world;
        return readSaveFile(olderSave(file, version, bytesLess), world);
    };
    EXPECT_TRUE(read(15, 0).modernAi);
    // Nothing is cut here: the setting is in the bytes, but it counts only from version 15 on.
    EXPECT_FALSE(read(14, 0).modernAi);
    EXPECT_TRUE(read(14, 0).starportRetries);
    EXPECT_FALSE(read(12, 1).starportRetries);
    EXPECT_TRUE(read(10, 1).modernMovement);
    EXPECT_FALSE(read(9, 2).modernMovement);
    EXPECT_EQ(read(7, 2).territoryMission, 3);
    // Five bytes more are gone than in version 7, and the mission falls back to 0, while the
    // messages must still be read whole.
    EXPECT_EQ(read(6, 7).territoryMission, 0);
    EXPECT_EQ(read(6, 7).messages, fullMeta().messages);
    // The nearest versions outside the accepted range, one on each side.
    for (const u32 version : {kOldestSaveVersion - 1, kSaveVersion + 1})
        EXPECT_EQ(errorOfReading(olderSave(file, version, 0)),
                  std::format("unsupported save game version {} (expected {})", version, kSaveVersion));
}

TEST(SaveFile, RefusesEveryDamage) {
    Game game;
    const std::vector<u8> file = writeSaveFile(fullMeta(), game.world);
    for (std::size_t at = 0; at < file.size(); at += 997) {
        std::vector<u8> bytes = file;
        bytes[at] ^= 0x40;
        // Which check answers depends on where the byte lies, so only a refusal is asked for. A
        // file cut short has one answer at any of these lengths, 0 included.
        EXPECT_NE(errorOfReading(bytes), "") << "byte " << at;
        EXPECT_EQ(errorOfReading(std::span(file).first(at)), "save file truncated");
    }
    std::vector<u8> longer = file;
    longer.push_back(0);
    EXPECT_EQ(errorOfReading(longer), "save file: trailing data");
    // Reading the description alone does not object to bytes after the end.
    EXPECT_EQ(readSaveMeta(longer), fullMeta());
    longer = file;
    longer[file.size() / 2] ^= 1;
    EXPECT_EQ(errorOfReading(longer), "save file is corrupt (checksum mismatch)");
    // The byte in the middle is still wrong, yet the first bytes are named: they are looked at
    // before the checksum.
    longer[0] = 'v';
    EXPECT_EQ(errorOfReading(longer), "not a VYR save game");
}
