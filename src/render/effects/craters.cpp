// Craters are soft pictures of our own: eight shapes, small ones for sand and large ones for rock, tinted
// with the colour of the ground they lie on.
#include "game/world/world.h"
#include "render/effects/effect_maths.h"
#include "render/effects/effects.h"
#include "render/sprites/tile_atlas.h"
#include "switches/switches.h"

#include <SDL3/SDL_surface.h>

#include <array>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <future>

namespace vyr::render {

using fx::clamp01, fx::hash01;

namespace {

// The atlas is 1024 by 256 pixels: eight tiles side by side, the relief in the upper row and the
// soot and dust of the same crater right below it.
constexpr int kTile = 128, kTiles = 8, kWidth = kTile * kTiles, kHeight = 2 * kTile;

// Radius, warp and the distances of the specks are in half tiles, so 0.42 is about 27 pixels. Rim
// width and reach are in crater radii, and speck sizes in pixels.
struct Shape {
    float warp, radius, rimWidth, rimHeight, fine, depth, rays;
    int specks;
    float speckNear, speckSpread, speckSize, sootShare;
    float swirl, reach, ejecta, streaks;
};
constexpr Shape kSmall{0.13f, 0.42f, 0.34f, 0.14f, 0.025f, 0.62f, 0.06f, 10,
                       0.5f,  0.38f, 1,     0.45f, 3.6f,   2.3f,  0.42f, 0.2f};
constexpr Shape kLarge{0.2f, 0.36f, 0.26f, 0.1f, 0.07f, 0.5f, 0.03f, 16,
                       0.4f, 0.42f, 1.6f,  0.6f, 2.4f,  1.9f, 0.3f,  0.24f};

// Three octaves of noise whose weights add up to 1, so the sum stays in the range of valueNoise.
// The shifted seeds keep the octaves from repeating each other's pattern.
float fbm(float x, float y, std::uint32_t seed) {
    return 0.55f * fx::valueNoise(x, y, seed) + 0.3f * fx::valueNoise(2.1f * x, 2.1f * y, seed + 17) +
           0.15f * fx::valueNoise(4.3f * x, 4.3f * y, seed + 41);
}

struct Texel {
    float height = 0;
    float distance = 0, angle = 0; // from the crater's warped middle, in its radii
};
// Position and radius are in pixels within the tile, unlike the texels' distances.
struct Speck {
    float x, y, radius;
    bool soot;
};

// Maps a pixel's centre to the span from -1 to 1 across the tile: pixel 0 gives about -0.992 and
// pixel 127 about 0.992, so the middle falls between pixels 63 and 64.
float place(int i) {
    return (static_cast<float>(i) + 0.5f) / (kTile / 2) - 1;
}

std::vector<Texel> heights(const Shape& shape, std::uint32_t seed) {
    std::vector<Texel> field(kTile * kTile);
    // A direction picked by the seed; the middle is shifted 0.025 half tiles that way, so the
    // craters don't all sit dead centre.
    const float turn = 6.28f * hash01(seed ^ 0x9e3779b1u);
    for (int j = 0; j < kTile; ++j) {
        for (int i = 0; i < kTile; ++i) {
            const float x = place(i), y = place(j);
            // Noise bends the coordinates before the distance is measured, which turns the round
            // outline into an uneven one. The two axes use different offsets and seeds so that
            // they bend independently.
            const float wx =
                x + 0.025f * std::sin(turn) + 2 * shape.warp * (fbm(1.8f * x + 3, 1.8f * y + 7, seed) - 0.5f);
            const float wy = y + 0.025f * std::cos(turn) +
                             2 * shape.warp * (fbm(1.8f * x + 13, 1.8f * y + 1, seed + 1) - 0.5f);
            Texel& texel = field[static_cast<std::size_t>(j * kTile + i)];
            const float d = texel.distance = std::hypot(wx, wy) / shape.radius;
            // The angle is taken from the unbent point, while the distance comes from the bent
            // one.
            texel.angle = std::atan2(y, x);
            const float inside = 1 - d * d, rim = (d - 0.95f) / shape.rimWidth;
            // A bell-shaped rim with its crest at 0.95 radii, less a bowl that is deepest in the
            // middle. The squared term makes the bowl run out level at d = 1, so no crease shows
            // where it ends.
            texel.height =
                shape.rimHeight * std::exp(-rim * rim) - (d < 1 ? shape.depth * inside * inside : 0);
            if (d > 1)
                texel.height += std::exp(-2.2f * (d - 1)) * shape.rays *
                                fbm(3 * std::cos(texel.angle) + d, 3 * std::sin(texel.angle), seed + 3);
            // Fine roughness at full strength out to 1.2 radii, gone at 3.2. Subtracting a half
            // lets it raise as well as lower the ground.
            texel.height += clamp01(1.6f - 0.5f * d) * shape.fine * (fbm(9 * x, 9 * y, seed + 7) - 0.5f);
        }
    }
    return field;
}

// Scatters pebbles and soot flecks around the middle, each property drawn from its own hash. The
// farthest of the small shape lies 0.88 half tiles out, about 56 pixels, so specks stay inside the
// tile.
std::vector<Speck> specksOf(const Shape& shape, std::uint32_t seed) {
    std::vector<Speck> specks;
    for (std::uint32_t k = 0; k < static_cast<std::uint32_t>(shape.specks); ++k) {
        const std::uint32_t h = 0x36ae2490u + k * 0x9e3779b1u;
        const float angle = 6.28f * hash01(seed ^ (h - 0x69029b6cu));
        const float away = shape.speckNear + shape.speckSpread * hash01(seed ^ (h + 0x64a8edb8u));
        specks.push_back({64 * (1 + away * std::cos(angle)), 64 * (1 + away * std::sin(angle)),
                          0.9f + shape.speckSize * hash01(seed ^ (h + 0x325476dcu)),
                          shape.sootShare > hash01(seed ^ h)});
    }
    return specks;
}

// Two layers: the ground's relief, and soot with pale dust on it.
void paintTile(std::vector<Colour>& pixels, int tile) {
    const Shape& shape = tile < 4 ? kSmall : kLarge;
    // The seed depends on the tile alone, so the eight pictures are the same on every run.
    const std::uint32_t seed = static_cast<std::uint32_t>(tile) * 7919 + 12625893;
    const std::vector<Texel> field = heights(shape, seed);
    const std::vector<Speck> specks = specksOf(shape, seed);
    // Clamping repeats the outermost row and column, so the slopes below can be taken at the
    // tile's edge without reading beside the field.
    const auto heightAt = [&](int i, int j) {
        return field[static_cast<std::size_t>(std::clamp(j, 0, kTile - 1) * kTile +
                                              std::clamp(i, 0, kTile - 1))]
            .height;
    };
    for (int j = 0; j < kTile; ++j) {
        for (int i = 0; i < kTile; ++i) {
            const float x = place(i), y = place(j);
            const Texel& texel = field[static_cast<std::size_t>(j * kTile + i)];
            const float d = texel.distance;
            // Slopes from the neighbours on both sides, with the sign turned to give the sideways
            // parts of a surface normal whose upward part is 1.
            const float gx = -15 * (heightAt(i + 1, j) - heightAt(i - 1, j)),
                        gy = -15 * (heightAt(i, j + 1) - heightAt(i, j - 1));
            const float length = std::hypot(gx, gy, 1.0f);
            // Light falls from the upper left. Dividing by 0.68 makes level ground exactly 1, so
            // slopes facing the light go above it and those turned away fall towards 0.
            const float light = std::max(0.68f - 0.52f * gx - 0.52f * gy, 0.0f) / length / 0.68f;
            const float swirl = fbm(0.25f * d + shape.swirl * std::cos(texel.angle) + 11,
                                    shape.swirl * std::sin(texel.angle) + 4, seed + 9);
            const float grain = fbm(14 * x, 14 * y, seed + 13),
                        patches = fbm(5 * x + 3, 5 * y + 1, seed + 21);
            const float value = clamp01((d < 1 ? 0.84f + 0.16f * d * d : 1) * (0.93f + 0.1f * grain) *
                                        (0.42f + 0.58f * light));
            // Fades the picture out over the last 14 percent before the tile's inscribed circle,
            // so that its square shape doesn't show.
            const float edge = smoothstep((1 - std::hypot(x, y)) / 0.14f);
            // The relief is solid inside the crater and gone at 1.35 radii; beyond that only the
            // soot and dust layer can reach.
            const float outer = d >= 1 ? smoothstep((1.35f - d) / 0.35f) : 1;

            // Dark streaks thrown outwards: they begin past 1.05 radii, end at 2 and appear only
            // where the swirl noise exceeds a half.
            const float streaks = smoothstep((swirl - 0.5f) / 0.35f) * smoothstep((2 - d) / 0.75f) *
                                  shape.streaks * smoothstep(4 * (d - 1.05f));
            const float middle = 0.78f * (1 - smoothstep((d - 0.1f) / (0.5f + 0.55f * patches)));
            float soot = (0.7f + 0.45f * patches) * std::max(streaks, middle);
            float pale = std::max(d < 1.05f ? 0.25f * std::max(light - 1.05f, 0.0f) : 0,
                                  (0.3f + 0.7f * swirl) * shape.ejecta *
                                      smoothstep((d - shape.reach) / (1.05f - shape.reach)) *
                                      smoothstep((d - 0.9f) / 0.15f));
            // The cover falls from 1 to 0 over one pixel for a smooth outline: a radius of 1.5 is
            // full up to 1 pixel away and gone at 2. Taking the larger value keeps overlapping
            // specks from adding up.
            for (const Speck& speck : specks) {
                const float away = std::hypot(static_cast<float>(i) + 0.5f - speck.x,
                                              static_cast<float>(j) + 0.5f - speck.y);
                const float cover = clamp01(speck.radius + 0.5f - away);
                if (speck.soot)
                    soot = std::max(soot, 0.6f * cover);
                else
                    pale = std::max(pale, 0.8f * cover);
            }
            soot *= edge;
            // Soot lies over dust, so dust only gets the share that soot leaves free. Soot 0.5 and
            // pale 0.4, with edge at 1, give 0.2 of dust and a joint alpha of 0.7.
            const float dust = (1 - soot) * pale * edge, both = dust + soot;
            // The outermost pixels stay fully clear, so smooth scaling has nothing to smear in
            // from the rim of a tile.
            const bool border = i == 0 || j == 0 || i == kTile - 1 || j == kTile - 1;

            // A tile writes only its own columns in both rows, which is why the eight can be
            // painted at once without a lock.
            const auto at = static_cast<std::size_t>(j * kWidth + tile * kTile + i);
            const float grey = 255 * value + 0.5f;
            pixels[at] = fx::colourOf(grey, grey, grey, border ? 0 : 255 * outer * edge + 0.5f);
            // The colours are divided by the joint alpha because the texture is blended with
            // straight alpha. The threshold avoids dividing by zero; skipped pixels keep the zero
            // they were created with.
            if (both > 0.0001f && !border)
                pixels[at + static_cast<std::size_t>(kTile * kWidth)] =
                    fx::colourOf((246 * dust + 46 * soot) / both, (232 * dust + 32 * soot) / both,
                                 (204 * dust + 22 * soot) / both, 255 * both + 0.5f);
        }
    }
}

const std::vector<Colour>& craterPixels() {
    // Painted at the first call and kept for the program's life. Each tile gets a task of its own,
    // and get() waits for it and passes on its exception; only then may `all` be returned, as the
    // tasks write into it.
    static const std::vector<Colour> pixels = [] {
        std::vector<Colour> all(kWidth * kHeight);
        std::vector<std::future<void>> painters;
        for (int tile = 0; tile < kTiles; ++tile)
            painters.push_back(std::async(std::launch::async, paintTile, std::ref(all), tile));
        for (std::future<void>& painter : painters) painter.get();
        return all;
    }();
    return pixels;
}

// The mean of nine pixels, a little stronger and darker.
Colour groundOf(const TileAtlas& atlas, int tile, float saturation, float brightness) {
    int red = 0, green = 0, blue = 0;
    for (const int y : {5, 16, 27})
        for (const int x : {5, 16, 27}) {
            const Colour pixel = atlas.pixel(tile, x, y);
            red += redOf(pixel);
            green += greenOf(pixel);
            blue += blueOf(pixel);
        }
    const auto r = static_cast<float>(red / 9), g = static_cast<float>(green / 9),
               b = static_cast<float>(blue / 9);
    const float luma = 0.3f * r + 0.59f * g + 0.11f * b;
    // A saturation above 1 pushes a channel away from the grey of the same brightness. With a luma
    // of 120, a channel at 150, 1.2 and 0.92, the result is (120 + 36) * 0.92, about 143.
    const auto mix = [&](float value) { return (luma + (value - luma) * saturation) * brightness; };
    return fx::colourOf(mix(r), mix(g), mix(b));
}

} // namespace

void Effects::buildCraterTexture() {
    const std::vector<Colour>& pixels = craterPixels();
    // If this switch names a path, the atlas is also saved there as a bitmap. The surface merely
    // borrows the pixels, and the cast is there because SDL takes a pointer that isn't const.
    if (const char* path = switchValue("VYR_CRATER_DUMP"); path && *path) {
        if (SDL_Surface* surface = SDL_CreateSurfaceFrom(kWidth, kHeight, SDL_PIXELFORMAT_ABGR8888,
                                                         const_cast<Colour*>(pixels.data()), kWidth * 4)) {
            SDL_SaveBMP(surface, path);
            SDL_DestroySurface(surface);
        }
    }
    craterTexture_.reset(
        SDL_CreateTexture(renderer_, SDL_PIXELFORMAT_ABGR8888, SDL_TEXTUREACCESS_STATIC, kWidth, kHeight));
    // On failure the texture stays null, which craterDecals and drawCraters both check before they
    // do anything.
    if (!craterTexture_) return;
    uploadTexture(craterTexture_.get(), pixels.data(), kWidth, kHeight);
    SDL_SetTextureScaleMode(craterTexture_.get(), SDL_SCALEMODE_LINEAR);
    SDL_SetTextureBlendMode(craterTexture_.get(), SDL_BLENDMODE_BLEND);
}

void Effects::craterDecals(const game::World& world, const TileAtlas& atlas, int x0, int y0, int x1, int y1,
                           bool shroudOn, std::vector<CraterDecal>& out) const {
    constexpr int kFirstMark = 17;
    out.clear();
    if (!craterTexture_) return;
    // One cell more on each side is looked at, because a large crater reaches up to about 16
    // pixels beyond its own cell and would otherwise vanish at the edge of the range.
    for (int y = std::max(y0 - 1, 0); y < std::min(y1 + 1, world.height); ++y) {
        for (int x = std::max(x0 - 1, 0); x < std::min(x1 + 1, world.width); ++x) {
            const game::Cell& cell = world.cells[world.cellIndex(x, y)];
            // Marks from 17 up have a stage of at least 1 in their upper bits, so the square root
            // below never gets a negative number.
            if (cell.mark < kFirstMark || (shroudOn && (cell.shroudByte & 15) == 1)) continue;
            // A cell flagged both buildable and sand counts as rock; one with neither flag gets no
            // crater.
            const bool rock = cell.flags & game::cell::Buildable;
            if (!rock && !(cell.flags & game::cell::Sand)) continue;
            const int stage = cell.mark >> 4;
            // The hash comes from the cell alone, so a crater keeps its shape and place from frame
            // to frame. Bits 0 to 2 shift it in x, bits 3 to 5 in y, and bits 6 and 7 pick one of
            // four shapes.
            const std::uint32_t q = lowbias32(static_cast<std::uint32_t>(x) * 92837111u ^
                                              static_cast<std::uint32_t>(y) * 689287499u);
            CraterDecal& crater = out.emplace_back();
            // Stage 1 gives 24 pixels on rock and 26 on sand, stage 15 gives 50 and 56. The root
            // makes the early stages grow fastest.
            crater.size = (rock ? 24.0f : 26.0f) +
                          (rock ? 26.0f : 30.0f) * std::sqrt(static_cast<float>(stage - 1) / 14);
            crater.x = static_cast<float>(x * 32 + 16) + static_cast<float>(q & 7) - 3.5f;
            crater.y = static_cast<float>(y * 32 + 16) + static_cast<float>(q >> 3 & 7) - 3.5f;
            const auto tile = static_cast<float>((rock ? 4 : 0) + static_cast<int>(q >> 6 & 3));
            // The edges are drawn in by half a texel, so that linear filtering doesn't pick up the
            // neighbouring tile or, in v, the other layer.
            crater.u0 = tile / kTiles + 0.5f / kWidth;
            crater.u1 = (tile + 1) / kTiles - 0.5f / kWidth;
            for (std::size_t layer = 0; layer < 2; ++layer) {
                crater.v0[layer] = (layer ? 0.5f : 0) + 0.5f / kHeight;
                crater.v1[layer] = crater.v0[layer] + 0.5f - 1.0f / kHeight;
            }
            crater.ground =
                rock ? groundOf(atlas, cell.tile, 1.2f, 0.92f) : groundOf(atlas, cell.tile, 1.35f, 0.9f);
            // Soot and dust gain strength with the stage, from about 0.61 at stage 1 to 1 at stage
            // 8 and beyond.
            crater.strength = 0.55f + 0.45f * std::min(static_cast<float>(stage) / 8, 1.0f);
        }
    }
}

bool Effects::drawCraters(const game::World& world, const TileAtlas& atlas, const Camera& camera, int x0,
                          int y0, int x1, int y1, bool shroudOn) {
    // False means that there is no texture to draw with; having no craters in range still counts
    // as success.
    if (!craterTexture_) return false;
    craterDecals(world, atlas, x0, y0, x1, y1, shroudOn, craterScratch_);
    if (craterScratch_.empty()) return true;
    // The batch is a shared member, so it is emptied before use and again after drawing.
    std::vector<SDL_Vertex>& batch = alphaBatch_;
    batch.clear();
    // The layers form the outer loop so that the relief of all craters lies beneath the soot of
    // all; otherwise a crater's ground would cover its neighbour's soot where they overlap.
    for (std::size_t layer = 0; layer < 2; ++layer)
        for (const CraterDecal& crater : craterScratch_) {
            // The vertex colour multiplies the texture: the grey relief takes on the ground's
            // tint, while soot and dust keep their own colours and only vary in alpha.
            const SDL_FColor colour =
                layer ? SDL_FColor{1, 1, 1, crater.strength} : floatColour(crater.ground);
            const float x = camera.exactX(crater.x), y = camera.exactY(crater.y),
                        half = crater.size * camera.zoom / 2;
            const SDL_Vertex a{{x - half, y - half}, colour, {crater.u0, crater.v0[layer]}},
                b{{x + half, y - half}, colour, {crater.u1, crater.v0[layer]}},
                c{{x + half, y + half}, colour, {crater.u1, crater.v1[layer]}},
                d{{x - half, y + half}, colour, {crater.u0, crater.v1[layer]}};
            batch.insert(batch.end(), {a, b, c, a, c, d});
        }
    SDL_RenderGeometry(renderer_, craterTexture_.get(), batch.data(), static_cast<int>(batch.size()), nullptr,
                       0);
    batch.clear();
    return true;
}

} // namespace vyr::render
