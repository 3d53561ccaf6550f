/*
 * Checks how indexed sprite frames become textures, and how the cache that holds them builds,
 * replaces and drops them. The helpers make small files with known pixels and a computed palette,
 * so an expected colour can be worked out from its index. Most tests give such a file to a
 * SpriteCache, ask for sprites with get or prepare, and then look at pointers, counters or pixels
 * drawn to a small screen. Tests with workers call pump between draws until the cache has settled.
 * The last part covers the tile atlas, which packs the frames into cells of one texture.
 */
#include "render/sprites/sprite_cache.h"

#include "render/sprites/patience.h"
#include "render/sprites/tile_atlas.h"
#include "render/thread_time.h"
#include "support/pixels.h"
#include "support/test_screen.h"

#include <gmock/gmock.h>

#include <cstring>
#include <numeric>
#include <span>

using namespace vyr;
using namespace vyr::render;
using test::pixelsOf;
using test::TestScreen;
using testing::ElementsAre;

namespace {

// The width and height must match the number of pixels, as nothing here checks them. A palette of
// -1 means that the frame has none.
formats::R16Frame frame8(int w, int h, std::vector<std::uint8_t> pixels, int palette = 0) {
    formats::R16Frame frame;
    frame.type = 1;
    frame.width = w;
    frame.height = h;
    frame.bits = 8;
    frame.palette = palette;
    frame.pixels = std::move(pixels);
    return frame;
}

// Row and column can be read back from a colour: rgba(3, 5, 77) can only be house 3, column 5. The
// blue of 77 marks it as a house colour.
HouseColours testHouses() {
    HouseColours houses{};
    for (std::size_t row = 0; row < 16; ++row) {
        for (std::size_t column = 0; column < 16; ++column)
            houses[row][column] = rgba(static_cast<int>(row), static_cast<int>(column), 77);
    }
    return houses;
}

// A palette whose colour e is (e, 0, 255 - e).
formats::R16File fileWith(std::vector<formats::R16Frame> frames) {
    formats::R16File file;
    auto& palette = file.palettes.emplace_back();
    for (int e = 0; e < 256; ++e) palette[static_cast<std::size_t>(e)] = rgba(e, 0, 255 - e);
    file.frames = std::move(frames);
    return file;
}

// n frames of 16 x 16 in one colour each, the number of the frame.
formats::R16File plainFrames(int n) {
    std::vector<formats::R16Frame> frames;
    // The indices run from 2 to 201 and so avoid 0 (transparent), 1 (shadow) and the house colours
    // near the end of the palette. Up to 200 frames differ in colour; after that they repeat.
    for (int i = 0; i < n; ++i)
        frames.push_back(
            frame8(16, 16, std::vector<std::uint8_t>(256, static_cast<std::uint8_t>(2 + i % 200))));
    return fileWith(std::move(frames));
}

class Sprites : public testing::Test {
protected:
    TestScreen screen{64, 32};
    const HouseColours houses = testHouses();
};

} // namespace

TEST_F(Sprites, PaletteIndicesBecomeHouseColoursShadowsAndGreys) {
    // Frame 0 has one pixel of each sort, frame 1 has no palette, frame 2 has no shadow pixel and
    // frame 3 has no picture at all.
    const formats::R16File file =
        fileWith({frame8(4, 1, {0, 1, 200, 245}), frame8(1, 1, {200}, -1), frame8(2, 1, {0, 5}), {}});
    const SpriteCache cache(screen.renderer, file, houses);
    const auto level = [&](int frame, int house, bool grey = false) {
        return cache.prepare(frame, house, grey).levels.at(0);
    };
    // Index 1 leaves a hole in the colour picture, because it goes to the shadow picture instead.
    // Index 245 is column 5 of the house's row, as the house colours begin at 240.
    EXPECT_THAT(level(0, 3).colour, ElementsAre(0u, 0u, rgba(200, 0, 55), rgba(3, 5, 77)));
    // White leaves the ground as it is when multiplied, so only the pixel of index 1 is grey.
    EXPECT_THAT(level(0, 3).shadow, ElementsAre(~0u, 0xff808080u, ~0u, ~0u));
    // A house outside 0 to 15 has no row, so the colour of the palette stays: 245 gives (245, 0,
    // 255 - 245).
    for (const int house : {-1, 16}) EXPECT_EQ(level(0, house).colour[3], rgba(245, 0, 10));
    // Without a palette the index itself is the brightness.
    EXPECT_THAT(level(1, 3).colour, ElementsAre(rgba(200, 200, 200)));
    EXPECT_TRUE(level(2, 3).shadow.empty());
    EXPECT_FALSE(cache.prepare(3, 0, false).ok);
    EXPECT_FALSE(cache.prepare(99, 0, false).ok);
}

TEST_F(Sprites, GreyIsDarkAndFlat) {
    formats::R16Frame frame;
    frame.type = 1;
    frame.width = 3;
    frame.height = 1;
    frame.bits = 16;
    // Two bytes make a pixel, the low one first: 0xff, 0x7f is 0x7fff. The value 0 is transparent,
    // so black has to be written as 0x8000.
    frame.pixels = {0xff, 0x7f, 0x00, 0x80, 0x00, 0x00}; // white, black (its top bit unused), transparent
    const formats::R16File file = fileWith({frame});
    const SpriteCache cache(screen.renderer, file, houses);
    EXPECT_THAT(cache.prepare(0, 5, true).levels.at(0).colour,
                ElementsAre(rgba(148, 148, 148), rgba(24, 24, 24), 0u));
}

TEST_F(Sprites, ShadowsDarkenTheGround) {
    const formats::R16File file = fileWith({frame8(1, 1, {1})});
    SpriteCache cache(screen.renderer, file, houses);
    const Sprite* sprite = cache.get(0);
    ASSERT_TRUE(sprite && sprite->shadow);
    screen.clear(rgba(200, 200, 200));
    const SDL_FRect place{5, 5, 1, 1};
    // The shadow multiplies what is below it: 200 * 128 / 255 is 100. The colour picture drawn
    // over it is transparent at this pixel and must not change the result.
    SDL_RenderTexture(screen.renderer, sprite->shadow, nullptr, &place);
    SDL_RenderTexture(screen.renderer, sprite->colour, nullptr, &place);
    EXPECT_EQ(screen.pixel(5, 5), rgba(100, 100, 100));
}

TEST_F(Sprites, LevelsAreHalvesOfEachOther) {
    const formats::R16File file =
        fileWith({frame8(24, 24, std::vector<std::uint8_t>(576, 9)), frame8(1, 1, {9})});
    SpriteCache cache(screen.renderer, file, houses);
    // Without HQ there is just the picture in its own size.
    EXPECT_EQ(cache.prepare(0, -1, false).levels.size(), 1u);
    cache.setHq(true);
    const SpriteCache::Prepared prepared = cache.prepare(0, -1, false);
    std::vector<std::pair<int, float>> sizes;
    for (const auto& level : prepared.levels) sizes.emplace_back(level.width, level.scale);
    // The largest comes first: 24 * 4 = 96, then half of it, then half again.
    EXPECT_THAT(sizes, ElementsAre(std::pair(96, 4.0f), std::pair(48, 2.0f), std::pair(24, 1.0f)));
    EXPECT_EQ(cache.prepare(1, -1, false).levels.size(), 2u); // 4 x 4 and 2 x 2

    const Sprite* sprite = cache.get(0);
    // The picture chosen has at least twice the scale asked for: 2 gives 4, 1 gives 2, and 0.4
    // needs 0.8, for which 1 is enough.
    EXPECT_EQ(sprite->level(2).scale, 4);
    EXPECT_EQ(sprite->level(1).scale, 2);
    EXPECT_EQ(sprite->level(0.4f).scale, 1);
    // Four bytes a pixel over all three levels, 48384 in total. The cache holds only this sprite,
    // as prepare adds nothing to its count.
    EXPECT_EQ(sprite->bytes, 4u * (96 * 96 + 48 * 48 + 24 * 24));
    EXPECT_EQ(cache.bytes, sprite->bytes);
}

TEST_F(Sprites, IntensityIsARampOf32Greys) {
    // With 16 bits a pixel the two bytes are one pixel. Such a frame has no index to use as an
    // intensity, so it gives no sprite.
    formats::R16Frame deep = frame8(1, 1, {0, 0});
    deep.bits = 16;
    const formats::R16File file = fileWith({frame8(3, 1, {0, 15, 200}), deep});
    SpriteCache cache(screen.renderer, file, houses);
    const Sprite* sprite = cache.getIntensity(0);
    ASSERT_NE(sprite, nullptr);
    const SDL_FRect place{0, 0, 3, 1};
    SDL_RenderTexture(screen.renderer, sprite->colour, nullptr, &place);
    EXPECT_EQ(screen.pixel(0, 0), rgba(0, 0, 0));
    // Step 15 of 0 to 31 is 15 * 255 / 31 = 123. Index 200 lies beyond the ramp and gets its last
    // step, white.
    EXPECT_EQ(screen.pixel(1, 0), rgba(123, 123, 123));
    EXPECT_EQ(screen.pixel(2, 0), rgba(255, 255, 255));
    for (const int frame : {-1, 1, 2}) EXPECT_EQ(cache.getIntensity(frame), nullptr);
}

TEST_F(Sprites, SpritesAreKeptPerFrameHouseAndGrey) {
    const formats::R16File file = plainFrames(12);
    SpriteCache cache(screen.renderer, file, houses);
    const Sprite* sprite = cache.get(10, 15);
    EXPECT_EQ(cache.get(10, 15), sprite);
    EXPECT_NE(cache.get(11), sprite);
    EXPECT_NE(cache.get(10, 15, true), sprite);
    EXPECT_NE(cache.get(10), sprite);
    // House 16 does not exist and shares the sprite made without a house, so no second copy is
    // built.
    EXPECT_EQ(cache.get(10, 16), cache.get(10));
    for (const int frame : {-1, 12, 500000}) EXPECT_EQ(cache.get(frame), nullptr);
}

TEST_F(Sprites, TheBudgetDropsWhatWasNotUsedLately) {
    const formats::R16File file = plainFrames(20);
    SpriteCache cache(screen.renderer, file, houses);
    // The bytes of one 16 x 16 sprite with a single level.
    constexpr std::uint64_t kOne = 16 * 16 * 4;
    cache.setMemoryBudget(10 * kOne, 0);
    for (int i = 0; i < 20; ++i) {
        // The budget is enforced in pump and not in get, so the sprite fetched after it may go
        // over by one: 11 and not 10.
        cache.pump(0);
        cache.get(i);
        EXPECT_LE(cache.bytes, 11 * kOne);
    }
    const std::uint64_t before = cache.evicted;
    cache.setMemoryBudget(kOne, 0);
    cache.pump(0); // the sprites of this frame and the two before it stay
    // Frames 18 and 19 were fetched in the last two rounds. They are kept although the budget has
    // room for one, since a sprite in recent use must not vanish.
    EXPECT_EQ(cache.bytes, 2 * kOne);
    EXPECT_GT(cache.evicted, before);
    // Now both are older than the two protected frames, and the budget counts again.
    for (int i = 0; i < 3; ++i) cache.pump(0);
    EXPECT_LE(cache.bytes, kOne);
}

// --- Workers ---------------------------------------------------------------------------------------------

static void drawAll(TestScreen& screen, SpriteCache& cache, int frames) {
    screen.clear();
    for (int i = 0; i < frames; ++i) {
        // Cells of 4 x 4 pixels, 16 in a row: 120 sprites take 8 rows and just fill the 64 x 32
        // screen.
        const SDL_FRect place{static_cast<float>(i % 16 * 4), static_cast<float>(i / 16 * 4), 4, 4};
        // A 16 pixel frame in a 4 pixel cell is drawn at scale 0.25. Houses and grey vary so that
        // each part of the cache's key is used.
        if (const Sprite* sprite = cache.get(i, i % 8, i % 5 == 0))
            SDL_RenderTexture(screen.renderer, sprite->level(0.25f).colour, nullptr, &place);
    }
}

TEST_F(Sprites, WorkersComeToTheSamePicture) {
    const formats::R16File file = plainFrames(120);
    SpriteCache plain(screen.renderer, file, houses), working(screen.renderer, file, houses);
    plain.setHq(true);
    working.setHq(true);
    // Each number is the first frame of a group. They are out of order and 60 comes twice, which
    // the cache has to accept.
    working.setPrefetchGroups({30, 0, 60, 60});
    drawAll(screen, plain, 120);
    const std::vector<Colour> expected = pixelsOf(screen);

    drawAll(screen, working, 120);
    // The first pass cannot have every sprite ready, so some cells show a neighbour from the same
    // group.
    EXPECT_GT(working.substitutes, 0u);
    // The limit only keeps a stuck worker from hanging the test; normally the loop ends much
    // earlier.
    for (int i = 0; i < 100'000 && !working.settled(); ++i) {
        SDL_Delay(1);
        working.pump(1);
    }
    ASSERT_TRUE(working.settled());
    const std::uint64_t substitutes = working.substitutes;
    drawAll(screen, working, 120);
    // No new substitutes means that each cell was drawn with its own sprite, so the pictures can
    // be compared.
    EXPECT_EQ(working.substitutes, substitutes);
    EXPECT_EQ(pixelsOf(screen), expected);
}

TEST_F(Sprites, MemoryRestsWithinTheBudgetWhenTheViewRests) {
    const formats::R16File file = plainFrames(200);
    SpriteCache cache(screen.renderer, file, houses);
    cache.setHq(true);
    cache.setPrefetchGroups({0});
    // The bytes of a 16 x 16 sprite in HQ with its three levels, 21504.
    constexpr std::uint64_t kOne = 4 * (64 * 64 + 32 * 32 + 16 * 16);
    cache.setMemoryBudget(30 * kOne, 4);
    // One frame of a view that shows ten sprites. A failed ASSERT leaves only this lambda, not the
    // test.
    const auto frame = [&](int first) {
        for (int i = first; i < first + 10; ++i) {
            cache.prefetch(i, -1, 2);
            ASSERT_NE(cache.get(i), nullptr);
        }
        SDL_Delay(1);
        cache.pump(1);
    };
    // The view moves on by one sprite a frame, so the budget of 30 sprites is exceeded many times
    // over and old ones must go.
    for (int first = 0; first < 180; ++first) frame(first);
    int quiet = 0; // frames in a row in which nothing came or went
    for (int i = 0; i < 100'000 && quiet < 20; ++i) {
        const std::uint64_t evicted = cache.evicted;
        frame(180);
        // One eviction or unfinished job starts the count anew. A cache that keeps dropping and
        // rebuilding the same sprites never gets to 20.
        quiet = cache.settled() && cache.evicted == evicted ? quiet + 1 : 0;
    }
    EXPECT_EQ(quiet, 20);
    EXPECT_LE(cache.bytes, cache.budget);
    EXPECT_GT(cache.evicted, 100u);
}

// Frames of the size of the largest buildings, far more than can be built in one frame.
TEST_F(Sprites, NoFrameWaitsLongerThanItsPatience) {
    std::vector<formats::R16Frame> frames;
    for (int i = 0; i < 300; ++i) frames.push_back(frame8(64, 64, std::vector<std::uint8_t>(64 * 64, 9)));
    const formats::R16File file = fileWith(std::move(frames));
    SpriteCache cache(screen.renderer, file, houses), patient(screen.renderer, file, houses);
    cache.setHq(true);
    patient.setHq(true);
    std::vector<std::int32_t> groups(300); // no neighbour stands in for another
    std::iota(groups.begin(), groups.end(), 0);
    cache.setPrefetchGroups(std::move(groups));
    // The patience is set through a reference and outlives the test, so the last line puts it back
    // to 0.
    spritePatience() = 2;
    int waiting = 300;
    for (int pass = 0; pass < 100'000 && waiting > 0; ++pass) {
        cache.pump(1);
        waiting = 0;
        const std::uint64_t start = threadTimeNs();
        for (int i = 0; i < 300; ++i) {
            const Sprite* sprite = cache.get(i);
            ASSERT_TRUE(sprite && sprite->colour);
            // Even a sprite that is not finished has its final drawing size, so nothing jumps when
            // the better levels arrive.
            EXPECT_EQ(sprite->drawW, 64);
            // A single level marks a sprite whose HQ levels are still to come.
            waiting += sprite->levels.size() == 1;
        }
        if (pass == 0) {
            // Two claims for the first pass: many sprites were put off, and it took less than a
            // third of the time needed to build all 300 at once.
            EXPECT_GT(waiting, 100);
            const std::uint64_t end = threadTimeNs();
            for (int i = 0; i < 300; ++i) patient.get(i); // builds them all
            EXPECT_LT(end - start, (threadTimeNs() - end) / 3);
        }
        SDL_Delay(1);
    }
    EXPECT_EQ(waiting, 0);
    spritePatience() = 0;
}

TEST_F(Sprites, SubstitutesStayInTheirGroup) {
    formats::R16File file = plainFrames(40);
    file.frames[21] = {};
    SpriteCache cache(screen.renderer, file, houses);
    cache.setPrefetchGroups({10, 20});
    // Both lie in the group that starts at 20, yet neither stands in for the other without HQ.
    EXPECT_NE(cache.get(22), cache.get(20)); // plain sprites are built at once
    cache.setHq(true);
    cache.setMemoryBudget(0, 0); // none is built ahead
    // Nothing of this group is ready in HQ, so frame 20 is built now and can serve its neighbours.
    const Sprite* first = cache.get(20);
    EXPECT_EQ(cache.get(21), nullptr); // it has no picture: a neighbour would be wrong
    // The plain sprite of 22 made above no longer counts after setHq, or it would be returned
    // here.
    EXPECT_EQ(cache.get(22), first);
    // 19 belongs to the group from 10, and 9 to the frames before the first start, so neither may
    // borrow across the border.
    EXPECT_NE(cache.get(19), first);
    EXPECT_NE(cache.get(9), cache.get(10));
}

TEST_F(Sprites, SettingsChangeWhileWorkersBuild) {
    const formats::R16File file = plainFrames(64);
    SpriteCache cache(screen.renderer, file, houses);
    cache.setPrefetchGroups({0});
    for (int i = 0; i < 500; ++i) {
        // The setting flips in each round while jobs for the previous one may still be running;
        // their results must not count as failures.
        cache.setHq(i % 2 == 0);
        for (int frame = 0; frame < 8; ++frame) {
            // Prefetch and get ask for different frames in most steps, which mixes work in the
            // background with work needed at once.
            cache.prefetch((i + 8 * frame) % 64, frame, 2);
            cache.get((i + frame) % 64, frame);
        }
        cache.pump(0.2);
    }
    EXPECT_EQ(cache.failed, 0u);
}

// --- Tiles -----------------------------------------------------------------------------------------------

static formats::R16File tiles(int n) {
    std::vector<formats::R16Frame> frames;
    for (int i = 0; i < n; ++i) {
        std::vector<std::uint8_t> pixels(1024, static_cast<std::uint8_t>(i + 1));
        // The top left pixel differs from the rest, so a shifted or flipped tile shows.
        pixels[0] = 250;
        frames.push_back(frame8(32, 32, std::move(pixels)));
    }
    return fileWith(std::move(frames));
}

static bool operator==(const SDL_FRect& a, const SDL_FRect& b) {
    // SDL compares with a small tolerance, not bit by bit.
    return SDL_RectsEqualFloat(&a, &b);
}

TEST_F(Sprites, TilesLieInCellsWithGutters) {
    const formats::R16File file = tiles(42);
    const TileAtlas plain(screen.renderer, file);
    // A cell is 32 + 2 * 1 = 34 pixels wide, and 40 of them make 1360. The 42 tiles need a second
    // row: 2 * 34 = 68.
    EXPECT_EQ(plain.texture->w, 1360);
    EXPECT_EQ(plain.texture->h, 68);
    // The brackets around the rectangle keep the macro from splitting it at its commas.
    EXPECT_TRUE(plain.sourceRect(0) == (SDL_FRect{1, 1, 32, 32}));
    // Tile 41 is in column 1 of row 1, so it starts at 34 + 1. The scale makes no difference where
    // there is one texture.
    EXPECT_TRUE(plain.sourceRect(41, 0.1f) == (SDL_FRect{35, 35, 32, 32}));
    EXPECT_EQ(plain.pixel(41, 0, 0), rgba(250, 0, 5));
    EXPECT_EQ(plain.pixel(41, 31, 31), rgba(42, 0, 213));
    for (const auto& [n, x, y] : {std::tuple{42, 0, 0}, {-1, 0, 0}, {0, 32, 0}, {0, 0, -1}})
        EXPECT_EQ(plain.pixel(n, x, y), 0xff000000);
    // The gutter repeats the tile's edge.
    const SDL_FRect corner{34, 34, 2, 2}, place{0, 0, 2, 2};
    SDL_RenderTexture(screen.renderer, plain.texture.get(), &corner, &place);
    for (const int at : {0, 1}) EXPECT_EQ(screen.pixel(at, at), rgba(250, 0, 5));

    const TileAtlas fine(screen.renderer, file, true);
    EXPECT_EQ(fine.scale, 4);
    // At scale 4 the gutter is 4 and the tile 128 wide. Half a pixel is taken off at each side, so
    // filtering stays within the tile: 4.5 and 127.
    EXPECT_TRUE(fine.sourceRect(0) == (SDL_FRect{4.5f, 4.5f, 127, 127}));
    // Below scale 2 the half texture is used, where gutter and tile are half as large: 2.5 and 63.
    // Scale 2 itself already takes the full one.
    EXPECT_TRUE(fine.sourceRect(0, 1.999f) == (SDL_FRect{2.5f, 2.5f, 63, 63}));
    EXPECT_EQ(fine.textureFor(1.999f), fine.halfTexture.get());
    EXPECT_EQ(fine.textureFor(2), fine.texture.get());
    EXPECT_TRUE(fine.sourceRect(0, 2) == fine.sourceRect(0));

    // An atlas needs at least one frame, but that frame may be without a picture and then reads as
    // black.
    EXPECT_THROW(TileAtlas(screen.renderer, fileWith({})), std::runtime_error);
    EXPECT_EQ(TileAtlas(screen.renderer, fileWith({{}})).pixel(0, 5, 5), 0xff000000);
}
