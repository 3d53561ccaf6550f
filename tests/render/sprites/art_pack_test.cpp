/*
 * Checks how folders of PNG pictures with a pack.ini stand in for the game's own frames and tiles.
 * Each test writes a small pack into a temporary folder, opens it and compares what was read, from
 * settings and file names up to finished sprites and effect anchors. The folders searched are
 * static state of ArtPack, so they are set before a pack is opened and reset after the test. What
 * is known about packs is remembered as well, until ArtPack::invalidate() is called.
 */
#include "render/sprites/art_pack.h"

#include "game/support/flat_world.h"
#include "render/sprites/effect_anchors.h"
#include "render/sprites/pack_layout.h"
#include "render/sprites/sprite_cache.h"
#include "support/png.h"
#include "support/temp_dir.h"
#include "support/test_screen.h"

#include <gmock/gmock.h>

#include <cstring>

using namespace vyr;
using namespace vyr::render;
using test::writePng;
using test::writeText;
using testing::ElementsAre;

namespace {

constexpr Colour kRed = rgba(255, 0, 0), kWhite = 0xffffffff;

// Makes the temporary folder the exclusive one for packs. The destructor resets this while dir
// still exists, so that later tests in the same process don't search a folder of this one.
class Packs : public testing::Test {
protected:
    Packs() { ArtPack::setExclusiveDir(dir.path()); }
    ~Packs() override { ArtPack::setExclusiveDir(""); }

    // Writes the settings and then opens the pack, so pictures and hotspots have to be in place
    // before the call.
    std::unique_ptr<ArtPack> open(const std::string& settings = "") {
        writeText(dir / "art/pack.ini", settings);
        return ArtPack::open("art");
    }

    const test::TempDir dir;
};

} // namespace

TEST_F(Packs, ReadsSettingsPicturesAndHotspots) {
    // Five of these names are a plain number of at most seven digits with a .png ending in either
    // case, and five frames are expected below. Leading zeros don't matter: 007.PNG is frame 7.
    for (const char* name : {"3.png", "007.PNG", "3.House.png", "9.house.png", "500033.png", "500034.png",
                             "1000003.png", "a12.png", "12345678.png", ".house.png", "5.jpg"})
        writePng(dir / "art/Data" / name, 1, 1, {kRed});
    // The later line for frame 7 wins and the word after its numbers is ignored, which gives 5, 6.
    // Frame 8 has only one coordinate and so gets no hotspot.
    writeText(dir / "art/Data/hotspots.txt", "# a comment\n7 3 4\n7 5 6 more\n-1 2 3\n8 1\n");
    // The text starts with a byte order mark and has CRLF line ends, a section heading and keys in
    // mixed case, none of which may disturb the reading. A scale of 40x ends up as 16. The value 0
    // turns a switch off, while "no" leaves it on.
    const auto pack =
        open("\xEF\xBB\xBF; comment = 1\r\n[part]\r\nName = My art\r\nSCALE=40x\r\nderive_house = 0\r\n"
             "derive_shadows=no\r\n");
    ASSERT_TRUE(pack);
    EXPECT_EQ(pack->title, "My art");
    EXPECT_EQ(pack->scale, 16);
    EXPECT_FALSE(pack->deriveHouse);
    EXPECT_TRUE(pack->deriveShadows);
    EXPECT_EQ(pack->frames.size(), 5);
    EXPECT_TRUE(pack->hasFrame(3));
    EXPECT_FALSE(pack->hasFrame(9)); // a layer alone is no picture
    std::int32_t x = 0, y = 0;
    EXPECT_TRUE(pack->hotspot(7, x, y));
    EXPECT_EQ(std::pair(x, y), std::pair(5, 6));
    EXPECT_FALSE(pack->hotspot(8, x, y));
    EXPECT_EQ(pack->lifeFrames(2, 0), 3);
    EXPECT_EQ(pack->lifeFrames(3, 0), 0);
    ArtImage colour, house, shadow;
    EXPECT_TRUE(pack->loadFrame(7, colour, house, shadow));
    EXPECT_TRUE(pack->loadFrame(3, colour, house, shadow));
    EXPECT_EQ(house.width, 1);
    // A layer without a file comes back as an empty image, not as a failure.
    EXPECT_EQ(shadow.width, 0);

    ModArt campaign; // its frame 1 is the game's frame 3, its frame 3 its own
    campaign.frameMap = {0, 3, 2, -1};
    pack->modArt = &campaign;
    // Frame 1 is looked up as 3, and 1'000'001 likewise as 1'000'003, so the offset survives the
    // mapping. Frame 3 maps to -1 and 7 lies past the end of the map, so neither finds a picture,
    // although the pack has files with these numbers.
    EXPECT_TRUE(pack->hasFrame(1) && pack->hasFrame(1'000'001));
    EXPECT_FALSE(pack->hasFrame(3) || pack->hasFrame(1'000'003) || pack->hasFrame(7));
    EXPECT_EQ(ArtPack::open("missing"), nullptr);
}

TEST_F(Packs, KnowsTilesBySet) {
    writePng(dir / "art/BLOXBASE/0.png", 1, 1, {kRed});
    writePng(dir / "art/BLOXBASE/5.png", 1, 1, {kRed});
    writePng(dir / "art/BLOXBASE/5.house.png", 1, 1, {kRed});
    const auto pack = open();
    // The house layer of tile 5 doesn't count as a tile of its own, and the case of the set's name
    // doesn't matter.
    EXPECT_EQ(pack->tileCount("BloxBase"), 2);
    EXPECT_EQ(pack->tileCount("other"), 0);
    ArtImage image;
    EXPECT_TRUE(pack->loadTile("bloxbase", 5, image));
    EXPECT_FALSE(pack->loadTile("bloxbase", 4, image));
    EXPECT_TRUE(pack->loadImage("bloxbase", 0, image));
}

TEST_F(Packs, AreListedByWhatTheyAre) {
    const std::int32_t before = ArtPack::generation();
    writeText(dir / "plain/pack.ini", "");
    writeText(dir / "rendered/pack.ini", "kind = Rendered\n");
    // The kind setting outweighs the comment above it: this pack is no redesign, while "made",
    // with the same comment and no kind, is one.
    writeText(dir / "changed/pack.ini", "; made by render_pack.py\nkind=other\n");
    writeText(dir / "made/pack.ini", "; made by render_pack.py\n");
    writeText(dir / ".hidden/pack.ini", "");
    writeText(dir / "empty/readme", "");
    // The list is sorted. A folder whose name starts with a dot and one without pack.ini are left
    // out.
    EXPECT_THAT(ArtPack::available(), ElementsAre("changed", "made", "plain", "rendered"));
    EXPECT_TRUE(ArtPack::isRedesign("rendered") && ArtPack::isRedesign("made"));
    EXPECT_FALSE(ArtPack::isRedesign("plain") || ArtPack::isRedesign("changed") ||
                 ArtPack::isRedesign("missing") || ArtPack::isRedesign("original"));
    // Two redesigns exist at this point, but neither has folders for models and data, so there is
    // no answer yet.
    EXPECT_EQ(ArtPack::threeDPack("original"), "");
    std::filesystem::create_directories(dir / "made/Models");
    std::filesystem::create_directories(dir / "made/data");
    writeText(dir / "plain/pack.ini", "kind=redesign");
    EXPECT_FALSE(ArtPack::isRedesign("plain")); // remembered
    // Drops what is remembered, so the changed pack.ini of "plain" is read again. The generation
    // rises with it, which lets holders of older results notice.
    ArtPack::invalidate();
    EXPECT_GT(ArtPack::generation(), before);
    EXPECT_TRUE(ArtPack::isRedesign("plain"));
    EXPECT_EQ(ArtPack::threeDPack("original"), "made"); // at once
}

// The steps build on each other: every file added stays for the later checks, so their order
// matters.
TEST_F(Packs, BadlyUnpackedOnesAreFoundOrExplained) {
    using packlayout::Status;
    const auto detect = [&](const char* name) { return packlayout::detect(dir.path(), name); };
    EXPECT_EQ(detect("corvane-redesign").status, Status::Missing);
    writeText(dir / "corvane-redesign/readme", "");
    EXPECT_EQ(detect("corvane-redesign").status, Status::NoContent);
    EXPECT_THAT(detect("corvane-redesign").message, testing::HasSubstr("has no pack.ini"));
    writeText(dir / "pack.ini", "");
    // A pack.ini directly in the searched folder is reported as the loose content of this pack,
    // but not of ground-clutter, which stays missing.
    EXPECT_EQ(detect("corvane-redesign").status, Status::Loose);
    EXPECT_EQ(detect("ground-clutter").status, Status::Missing);
    writeText(dir / "Downloads/corvane-redesign/pack.ini", "");
    // A whole pack one folder further down is preferred to the loose files found before.
    EXPECT_EQ(detect("corvane-redesign").folder, dir / "Downloads/corvane-redesign");
    writeText(dir / "corvane-redesign/corvane-redesign/pack.ini", "");
    // A pack folder nested in a folder of the same name goes before the one in Downloads.
    EXPECT_EQ(detect("corvane-redesign").folder, dir / "corvane-redesign/corvane-redesign");
    // The terrain pack is recognised by its .VYRT file, in capitals too, and needs no pack.ini.
    writeText(dir / "photo-terrain/sand.VYRT", "");
    EXPECT_EQ(detect("photo-terrain").status, Status::InPlace);

    ArtPack::setExclusiveDir("");
    ArtPack::setUserDir(dir.path());
    EXPECT_THAT(ArtPack::searchDirs(), testing::Contains(dir / "Downloads"));
    EXPECT_TRUE(ArtPack::open("corvane-redesign"));
    // The fixture resets only the exclusive folder, so the user folder has to be cleared here.
    ArtPack::setUserDir("");
}

// A frame of the older game: house colour, shadow and plain.
static formats::R16File oldFrames() {
    formats::R16File file;
    // The frames refer to palette 0, so the file needs at least one palette.
    file.palettes.emplace_back();
    formats::R16Frame frame;
    frame.type = 1;
    frame.width = 3;
    frame.height = 1;
    frame.bits = 8;
    frame.palette = 0;
    frame.pixels = {250, 1, 7};
    file.frames = {frame, frame, frame};
    return file;
}

TEST_F(Packs, PicturesBecomeSprites) {
    const Colour grey = rgba(128, 128, 128);
    // With a pack scale of 2, the 6 by 2 picture covers the older frame of 3 by 1, and each old
    // pixel stands for a block of 2 by 2. The checks count on the last colour listed filling the
    // rest of the picture.
    writePng(dir / "art/DATA/0.png", 6, 2, {grey});
    writePng(dir / "art/DATA/1.png", 4, 4, {grey, grey, grey, grey, grey, grey, grey, grey, grey, 0});
    writePng(dir / "art/DATA/1.house.png", 1, 1, {rgba(128, 0, 0)});
    writePng(dir / "art/DATA/1.shadow.png", 2, 1, {0, kWhite});
    writePng(dir / "art/DATA/1.glow.png", 4, 4, {0, rgba(9, 0, 0, 1), 0});
    writeText(dir / "art/DATA/hotspots.txt", "1 2 4");
    const auto pack = open("scale = 2");
    HouseColours houses{};
    // House 3 gets a ramp of pure reds from 255 at index 0 down to 0 at index 15. As it has no
    // green, a green of 0 tells below that a pixel took the house colour.
    for (int i = 0; i < 16; ++i) houses[3][static_cast<std::size_t>(15 - i)] = rgba(17 * i, 0, 0);
    const test::TestScreen screen{8, 8};
    const formats::R16File file = oldFrames();
    SpriteCache cache(screen.renderer, file, houses);
    cache.setArtPack(pack.get());

    // Without layers of its own the older picture tells what is house colour and shadow.
    const auto first = cache.prepare(0, 3, false);
    ASSERT_TRUE(first.ok);
    const SpriteCache::Prepared::Lvl& level = first.levels.front();
    EXPECT_EQ(std::pair(first.width, first.drawW), std::pair(3, 3.0f));
    EXPECT_NE(level.colour[0], grey);
    EXPECT_EQ(greenOf(level.colour[1]), 0);
    EXPECT_EQ(level.colour[2], grey);
    // The shadow is the second old pixel, so it takes columns 2 and 3 of the new picture; white
    // means no shadow.
    EXPECT_THAT(std::span(level.shadow).first(6),
                ElementsAre(kWhite, kWhite, 0xff808080, 0xff808080, kWhite, kWhite));
    // House -1 leaves the grey of the picture as it is, and the last argument darkens it from 128
    // to 88.
    EXPECT_EQ(cache.prepare(0, -1, false).levels.front().colour[0], grey);
    EXPECT_EQ(cache.prepare(0, -1, true).levels.front().colour[0], rgba(88, 88, 88));

    const auto second = cache.prepare(1, 3, false);
    ASSERT_TRUE(second.ok && second.ownFrame && second.hasFoot);
    // The hotspot 2, 4 is given in pixels of the pack and is divided by the scale of 2, as is the
    // picture's size of 4 by 4.
    EXPECT_EQ(std::pair(second.frame.x, second.frame.y), std::pair(1, 2));
    EXPECT_EQ(std::pair(second.frame.width, second.frame.height), std::pair(2, 2));
    // Nine grey pixels fill two rows of four and start a third, so the content is three rows high,
    // or 1.5 after scaling. Only the leftmost column reaches that third row: its foot is at 1.5,
    // and the foot further right at 1.0.
    EXPECT_EQ(std::pair(second.top, second.bottom), std::pair(0.0f, 1.5f));
    EXPECT_EQ(second.foot[0], 1.5f);
    EXPECT_EQ(second.foot[24], 1.0f);
    // The layer's strength of 128 out of 255 puts a colour without green over grey: 128 * 127 /
    // 255 leaves 63.
    EXPECT_EQ(greenOf(second.levels.front().colour[0]), 63); // half painted over
    EXPECT_EQ(second.levels.front().shadow[3], 0xff808080);
    // A glow pixel with an alpha of only 1 comes out opaque, while one with alpha 0 stays empty.
    EXPECT_THAT(std::span(second.levels.front().glow).first(3), ElementsAre(0, rgba(9, 0, 0), 0));

    EXPECT_FALSE(cache.prepare(2, 3, false).fromPack);
    // The pack still lists frame 0, but its file is read when the sprite is prepared. A file that
    // can't be decoded makes the cache fall back to the older frame.
    writeText(dir / "art/DATA/0.png", "no picture");
    EXPECT_FALSE(cache.prepare(0, 3, false).fromPack);
}

TEST_F(Packs, AnchorsTurnWithTheirObjects) {
    testworld::Data data;
    formats::Templates& templates = data.templates;
    // Writes a zero-terminated name straight into the raw template image, where the rows of a
    // table lie 450 bytes apart.
    const auto name = [&](std::size_t table, std::size_t row, const char* text) {
        std::strcpy(reinterpret_cast<char*>(&templates.image[table + 450 * row]), text);
    };
    name(46196, testworld::Factory, "Heavy Factory");
    name(97596, testworld::Tank, "TANK");
    templates.building(testworld::Factory).imageArt = 0;
    // Bits 0, 1, 4 and 5: with four bits to a row, this is a building of 2 by 2 cells, whose
    // centre lies 32 pixels in from its corner.
    templates.building(testworld::Factory).placementMask = 0x33;
    templates.unit(testworld::Tank).bodyArt = 0;
    templates.buildingArtFrames = {10};
    templates.unitArtFrames = {20};
    writePng(dir / "art/DATA/10.png", 1, 1, {kRed});
    writeText(dir / "art/DATA/hotspots.txt", "20 0 0");
    // The first anchor stands before any section and belongs to no type. Names match without
    // regard to case, with an underscore for the space. The anchor with only two numbers is
    // dropped and leaves the good one before it, and the second section for the same factory adds
    // nothing.
    writeText(dir / "art/models.ini", "anchor.fx_weld = 9 9 9\n"
                                      "[HEAVY_FACTORY]\n"
                                      "yaw = 90 # degrees\n"
                                      "Anchor.FX_Weld = 1 0 0\n"
                                      "anchor.fx_weld = 1 2\n"
                                      "overlay = off\nglow = pulse\n"
                                      "[heavy_factory]\nanchor.fx_work = 1 1 1\n"
                                      "[TANK]\n"
                                      "turret_pivot = 1 0 0\n"
                                      "anchor.fx_muzzle = 2 0 0 3 turret\n"
                                      "anchor.fx_light_head = 2 0 0\n"
                                      "2d.scale = 0.5\n");
    const auto pack = open();
    PackAnchors anchors;
    anchors.load(pack.get(), templates);

    testworld::Game game;
    game.world.sides[0].buildings.resize(1);
    game.world.sides[0].buildings[0].type = testworld::Factory;
    game.world.sides[0].buildings[0].cellX = 2;
    game.world.sides[0].units.resize(1);
    game::Unit& tank = game.world.sides[0].units[0];
    tank.inUse = 1;
    tank.type = testworld::Tank;
    tank.turretFacing = 8; // a quarter turn
    std::vector<EffectAnchor> found;
    ASSERT_TRUE(anchors.buildingAnchors(game.world, 0, 0, "fx_weld", found));
    ASSERT_EQ(found.size(), 1);
    // Cell 2 starts at pixel 64 and the centre is 32 further on. The yaw of 90 degrees turns the
    // offset of one cell from x to y, where it is shortened to 32 * 0.7071 = 22.63.
    EXPECT_NEAR(found[0].x, 64 + 32, 0.01);
    EXPECT_NEAR(found[0].y, 32 + 22.63, 0.01);
    EXPECT_FALSE(anchors.buildingAnchors(game.world, 0, 0, "fx_work", found));
    EXPECT_FALSE(anchors.buildingAnchors(game.world, 8, 0, "fx_weld", found));
    EXPECT_TRUE(anchors.buildingOverlayOff(testworld::Factory));
    EXPECT_EQ(anchors.buildingGlowBlink(testworld::Factory), 2);

    ASSERT_TRUE(anchors.unitAnchors(game.world, 0, 0, "fx_muzzle", found));
    // The scale of 0.5 puts the pivot at 1 * 0.5 * 32 = 16. The muzzle lies one unit beyond it and
    // turns with the turret, which gives 16 * 0.7071 = 11.31 downwards.
    EXPECT_NEAR(found[0].x, 16, 0.01);    // the pivot
    EXPECT_NEAR(found[0].y, 11.31, 0.01); // half a cell in front of it, to the south
    EXPECT_EQ(found[0].size, 3);
    ASSERT_TRUE(anchors.unitAnchors(game.world, 0, 0, "fx_light_head", found));
    // Without the word "turret" the anchor stays with the body: 2 * 0.5 * 32 = 32, whatever the
    // turret's facing.
    EXPECT_NEAR(found[0].x, 32, 0.01);
    tank.inUse = 0;
    EXPECT_FALSE(anchors.unitAnchors(game.world, 0, 0, "fx_muzzle", found));

    // Loading without a pack has to clear the anchors and switches of the previous one.
    anchors.load(nullptr, templates);
    EXPECT_FALSE(anchors.buildingAnchors(game.world, 0, 0, "fx_weld", found));
    EXPECT_FALSE(anchors.buildingOverlayOff(testworld::Factory));
}
