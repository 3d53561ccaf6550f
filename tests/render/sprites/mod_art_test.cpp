/*
 * Checks how a campaign's changed frames, unit types and tiles are traced back to those of the
 * base game, so that an art pack made for the base game can still be used. Pictures are reduced to
 * hashes, and sourceMap() looks for runs of equal hashes in the base list. analyseModArt() applies
 * this to a whole campaign: it takes the campaign's data from memory and the base data by path. A
 * path that differs from its base path is what starts a comparison.
 */
#include "render/sprites/mod_art.h"

#include "formats/data/templates.h"
#include "render/sprites/frame_hashes.h"
#include "support/tiny_game.h"

#include <gmock/gmock.h>

#include <algorithm>

namespace vyr::render {
namespace {

using formats::R16File;
using testing::Each;
using testing::ElementsAre;
using testing::StartsWith;

// Consecutive numbers serve as hashes, so a place in the base list can be read off directly: in
// hashes(0, 200), the value 100 sits at place 100.
FrameHashes hashes(int first, int count) {
    FrameHashes result;
    for (int i = 0; i < count; i++) result.push_back(static_cast<std::uint64_t>(first + i));
    return result;
}

// Takes the first list by value, so appending leaves the caller's list unchanged.
FrameHashes operator+(FrameHashes a, const FrameHashes& b) {
    a.insert(a.end(), b.begin(), b.end());
    return a;
}

TEST(FrameHashes, TellPicturesApart) {
    R16File file;
    file.frames = test::tinyFrames(1, 6);
    file.frames[1] = file.frames[0];
    file.frames[2] = file.frames[0];
    file.frames[2].x = 1;
    file.frames[3] = file.frames[4] = file.frames[0];
    file.frames[3].palette = 0;
    file.frames[4].palette = 1;
    file.palettes.resize(2);
    // The two palettes differ in this one colour only, which is enough to tell frames 3 and 4
    // apart.
    file.palettes[1][200] = 7;
    const FrameHashes all = frameHashes(file);
    EXPECT_EQ(all[0], all[1]);
    // Frame 0 is left out, as it equals frame 1 on purpose. After sorting, two equal hashes among
    // the rest would be neighbours.
    FrameHashes different(all.begin() + 1, all.end());
    std::ranges::sort(different);
    EXPECT_EQ(std::ranges::adjacent_find(different), different.end());
}

TEST(FrameHashes, FindWhereFramesCameFrom) {
    const FrameHashes base = hashes(0, 200);
    EXPECT_EQ(sourceMap(base, base).movedFrames + sourceMap(base, base).newFrames, 0);

    // Ten new frames come first, so frame i comes from base frame i - 10, and the last, 209, from
    // 199.
    const SourceMap inserted = sourceMap(hashes(1000, 10) + base, base);
    EXPECT_EQ(inserted.newFrames, 10);
    EXPECT_EQ(inserted.movedFrames, 200);
    EXPECT_EQ(inserted.source[9], -1);
    EXPECT_EQ(inserted.source[10], 0);
    EXPECT_EQ(inserted.source[209], 199);

    EXPECT_THAT(sourceMap(hashes(100, 7), base).source, Each(-1)) << "too few to be sure";
    // Eight frames in a row are the shortest run that is accepted; the seven above are not traced
    // at all.
    EXPECT_THAT(sourceMap(hashes(100, 8), base).source, ElementsAre(100, 101, 102, 103, 104, 105, 106, 107));
    // The run of 50 to 57 starts at place 5 and again at 5 + 8 + 1 = 14. The first place is the
    // one reported.
    const FrameHashes twice = hashes(500, 5) + hashes(50, 8) + hashes(600, 1) + hashes(50, 8);
    EXPECT_EQ(sourceMap(hashes(50, 8), twice).source[0], 5);
    EXPECT_EQ(sourceMap(hashes(0, 3), {}).newFrames, 3);
}

// A campaign that changes files of the tiny game. Its types have two frames each, from frame 206 on.
struct Campaign {
    test::TinyGame game;
    // Differs from the base paths, and the constructor puts no file there. Tests assign it to a
    // path to mark that data as the campaign's and then change the copy in memory.
    std::string own = game.root + "/own";
    R16File frames, tiles;
    formats::Templates templates;
    // Points at the members above, so a Campaign must not be copied or moved once it is built.
    ModArtInput input;

    Campaign() {
        std::string types(133140, '\0');
        // Overwrites bytes in place; the image keeps its size, so the offsets of the other fields
        // stay valid.
        const auto set = [&](std::size_t place, const std::string& value) {
            types.replace(place, value.size(), value);
        };
        set(45184, test::littleEndian(3, 4)); // unit arts
        set(45188, test::littleEndian(3, 1)); // units
        // Unit i uses art i and each art has two frames, so from frame 206 on the arts start at
        // 206, 208 and 210.
        for (int i = 0; i < 3; i++) {
            set(44464 + 4 * i, test::littleEndian(2, 4));
            set(44824 + 4 * i, test::littleEndian(1, 4));
            set(256 * i + 1, test::littleEndian(i, 1));
            set(256 * i + 20, test::littleEndian(i, 4));
            set(256 * i + 24, test::littleEndian(0xFFFFFFFF, 4));
            set(97596 + 450 * i, "UNIT" + std::to_string(i));
            set(124596 + 50 * i, "ART" + std::to_string(i));
        }
        // The file on disk stays as the base, while the templates loaded from it are the copy that
        // tests change.
        game.add("data/bin/Templates.bin", types);
        templates = formats::loadTemplates(game.data + "/bin/Templates.bin");
        frames = formats::loadR16(game.data + "/DATA.R16");
        tiles = formats::loadR16(game.data + "/BLOXBASE.R16");
        input.frames = &frames;
        // Every path starts out equal to its base path, which means that there is nothing to
        // compare.
        input.framesPath = input.baseFramesPath = game.data + "/DATA.R16";
        input.templates = &templates;
        input.templatesPath = input.baseTemplatesPath = game.data + "/bin/Templates.bin";
        input.tiles = &tiles;
        input.tilesetName = "BLOXBASE";
        input.tilesPath = input.baseTilesPath = game.data + "/BLOXBASE.R16";
    }
};

TEST(ModArt, TheGamesOwnFilesNeedNoAnalysis) {
    Campaign campaign;
    campaign.input.ownTileAttributes = true;
    const ModArt art = analyseModArt(campaign.input);
    EXPECT_FALSE(art.active);
    EXPECT_TRUE(art.ownTileAttributes);
    EXPECT_EQ(art.summary, "");
}

TEST(ModArt, ACopyUnderAnotherPathChangesNothing) {
    Campaign campaign;
    campaign.input.framesPath = campaign.own;
    const ModArt art = analyseModArt(campaign.input);
    EXPECT_TRUE(art.active);
    // Empty maps stand for "everything as in the base game", so an unchanged copy needs no
    // entries.
    EXPECT_TRUE(art.frameMap.empty() && art.unitBase.empty() && art.notes.empty());
    EXPECT_EQ(art.summary,
              "Mod art: 0 DATA.R16 frames, 0 types (0 units, 0 buildings) use the campaign's own art; "
              "terrain: base tileset; designed terrain follows the mission's own tiles");
}

TEST(ModArt, InsertedFramesMoveTheRest) {
    Campaign campaign;
    campaign.input.framesPath = campaign.own;
    const auto added = test::tinyFrames(1000, 10);
    campaign.frames.frames.insert(campaign.frames.frames.begin(), added.begin(), added.end());
    const ModArt art = analyseModArt(campaign.input);
    EXPECT_EQ(art.newFrames, 10);
    // The 250 old frames keep their pictures but sit ten places later, and that counts as moved.
    EXPECT_EQ(art.movedFrames, 250);
    EXPECT_EQ(art.frameMap[9], -1);
    EXPECT_EQ(art.frameMap[10], 0);
}

TEST(ModArt, TypesKeepOrBorrowTheirLooks) {
    Campaign campaign;
    campaign.input.framesPath = campaign.input.templatesPath = campaign.own;
    campaign.templates.image[97596] = 'X';                      // a new name for the first unit
    // The third unit's art starts at 206 + 2 * 2 = 210, so only this unit counts as having its own
    // art. The renamed first unit still has the frames of base UNIT0 and borrows its looks, and
    // the second has no note.
    campaign.frames.frames[206 + 2 * 2] = test::tinyFrame(999); // a new picture for the third
    const ModArt art = analyseModArt(campaign.input);
    EXPECT_THAT(art.notes,
                ElementsAre("unit 0 XNIT0: new / renamed type - drawn as base UNIT0", "unit 2 UNIT2: art"));
    EXPECT_EQ(art.ownUnits, 1);
    EXPECT_EQ(art.unitBase[0], 0);
    EXPECT_EQ(art.unitBase[2], -1);
    EXPECT_EQ(art.unitBaseName[0], "UNIT0");
    EXPECT_EQ(art.unitBaseArt[1], "ART1");

    // Without base templates there is nothing to compare with, so each unit is noted instead of
    // being matched.
    campaign.input.baseTemplatesPath = "/no/such/file";
    EXPECT_THAT(analyseModArt(campaign.input).notes,
                ElementsAre("unit 0 XNIT0: no base Templates.bin", "unit 1 UNIT1: no base Templates.bin",
                            "unit 2 UNIT2: no base Templates.bin"));
}

TEST(ModArt, DamagedArtNumbersEndTheComparisonSoon) {
    Campaign campaign;
    campaign.input.templatesPath = campaign.own;
    // Each frame count becomes 0x7F7F7F7F, over two billion, and each art starts at the lowest
    // integer. A comparison that walked through all those frames would hardly end.
    for (int place = 44464; place < 45184; place++) campaign.templates.image[place] = 0x7F; // frame counts
    campaign.templates.unitArtFrames.assign(90, INT32_MIN);
    EXPECT_EQ(analyseModArt(campaign.input).ownUnits, 3);
}

TEST(ModArt, TilesAreFoundInTheBaseSet) {
    Campaign campaign;
    campaign.input.tilesPath = campaign.own;
    // Tile i now holds the picture of base tile i + 2. The last two hold base tiles 0 and 1, a run
    // of only two, and tile 11 is not traced back.
    std::ranges::rotate(campaign.tiles.frames, campaign.tiles.frames.begin() + 2);
    const ModArt art = analyseModArt(campaign.input);
    EXPECT_EQ(art.packTile("bloxbase", 0), 2);
    EXPECT_EQ(art.packTile("bloxbase", 11), -1);
    EXPECT_EQ(art.packTile("bloxbase", 12), -1);
    // Tile sets other than the campaign's pass through with their numbers unchanged, while a
    // number past the end of its own set gives -1.
    EXPECT_EQ(art.packTile("BLOXTREE", 5), 5);
    EXPECT_THAT(art.summary,
                testing::HasSubstr("tileset BLOXBASE from the campaign (12 of 12 tiles not in the base"));

    campaign.input.noBaseTiles = true;
    EXPECT_THAT(analyseModArt(campaign.input).tileMap, Each(-1));
}

} // namespace
} // namespace vyr::render
