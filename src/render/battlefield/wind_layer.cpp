/*
 * Paints three small repeating textures from hashed noise and slides them over the ground with
 * time, as a haze of dust and as drifting sand. The clock, night and gust strength set in update()
 * steer both draw methods, so it has to run before them in a frame. Both make the textures on
 * first use and place them by world position turned into the wind's own axes, which keeps the
 * patterns fixed to the map while the camera moves. The haze is one rectangle over the view; the
 * drift is a mesh over cells of open sand, with its alpha taken from a ground mask and passing
 * gusts.
 */
#include "render/battlefield/wind_layer.h"

#include "game/world/world.h"
#include "render/battlefield/noise.h"
#include "render/cells.h"
#include "switches/switches.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <string_view>

namespace vyr::render {

namespace {

// The low 24 bits are kept because a float holds every whole number of that size exactly. Dividing
// by 16777215, the largest of them, gives 0 to 1 with both ends included. The casts to unsigned
// make negative coordinates wrap in a defined way.
float latticeHash(int x, int y, std::uint32_t seed) {
    const std::uint32_t h =
        (static_cast<std::uint32_t>(x) * 0x8DA6B343u) ^ (static_cast<std::uint32_t>(y) * 0xD8163841u) ^ seed;
    return static_cast<float>(lowbias32(h) & 0xffffff) / 16777215;
}

// A period of 0 does not repeat.
float valueNoise(double x, double y, int periodX, int periodY, std::uint32_t seed) {
    // Rounding down instead of cutting off keeps the cells even on both sides of zero: -0.3 lies
    // in cell -1, at 0.7 of its width.
    const double x0 = std::floor(x), y0 = std::floor(y);
    const float sx = smoothstep(x - x0), sy = smoothstep(y - y0);
    const auto wrap = [](double v, int period) {
        const int i = static_cast<int>(v);
        // The remainder of a negative number is negative in C++, so the period is added once: -1
        // with period 5 gives -1, then 4. The right and lower neighbours wrap too; with period 4,
        // x = 3.5 blends columns 3 and 0, and that closes the seam.
        return period == 0 ? i : (i % period + period) % period;
    };
    const int left = wrap(x0, periodX), right = wrap(x0 + 1, periodX);
    const int top = wrap(y0, periodY), bottom = wrap(y0 + 1, periodY);
    return std::lerp(std::lerp(latticeHash(left, top, seed), latticeHash(right, top, seed), sx),
                     std::lerp(latticeHash(left, bottom, seed), latticeHash(right, bottom, seed), sx), sy);
}

// World pixels along the wind and across it
struct Wind {
    double along, across;

    // A pure rotation: the squares of the two factors add up to 1, so lengths stay in world
    // pixels. The wind blows to the right and, with y growing downwards, a little up. A step of
    // 100 to the right is about 91 along and 42 across.
    Wind(double x, double y)
        : along(x * 0.90795934 - y * 0.41905817), across(x * 0.41905817 + y * 0.90795934) {}
};

Colour texel(float red, float green, float blue, float alpha) {
    // Clamped before rounding, since rgba() does not mask its arguments and a value above 255
    // would spill into the next channel. Grains do reach 0.93 * 1.12 = 1.04.
    const auto byte = [](float v) { return static_cast<int>(std::lround(std::clamp(v, 0.0f, 1.0f) * 255)); };
    return rgba(byte(red), byte(green), byte(blue), byte(alpha));
}

// Dust clouds, which take away light
Colour dustTexel(float u, float v) {
    // Shifts v by at most 0.098 either way, so that the clouds do not lie in straight rows. Here
    // and below each period equals the factor on its coordinate; they must change together, or the
    // texture's edges no longer meet.
    const double bent = v + (valueNoise(5 * u, 2 * v, 5, 2, 11) - 0.5) * 0.1953125;
    // The three weights add up to 1, so n stays within 0 to 1 and the limits in the next step keep
    // their meaning.
    const float n = 0.6f * valueNoise(4 * u, 4 * bent, 4, 4, 1) +
                    0.28f * valueNoise(10 * u, 8 * bent, 10, 8, 2) +
                    0.12f * valueNoise(24 * u, 16 * bent, 24, 16, 3);
    const float dense = smoothstep((n - 0.47f) / 0.23f);
    // The colour is already multiplied by the density, as the MUL blend needs: the ground is
    // multiplied by colour + 1 - alpha. Full dust leaves 0.92 of red, 0.86 of green and 0.75 of
    // blue, and no dust leaves the ground as it was.
    return texel(0.92f * dense, 0.86f * dense, 0.75f * dense, dense);
}

// Thin ribbons of sand, each bent, broken and wide in its own way
Colour ribbonTexel(float u, float v) {
    constexpr int kBands = 20;
    // The noise bends the ribbons by up to 4.5 bands. From v = 0 to v = 1, s grows by exactly
    // kBands, so the band number taken modulo kBands is the same at both edges.
    const double s = 2.2 * valueNoise(2 * u, 2 * v, 2, 2, 21) + 1.6 * valueNoise(5 * u, 2 * v, 5, 2, 22) +
                     0.7 * valueNoise(11 * u, 3 * v, 11, 3, 23) + v * kBands;
    const int band = (static_cast<int>(std::floor(s)) % kBands + kBands) % kBands;
    const float own = latticeHash(band, 7, 24);
    const auto seed = static_cast<std::uint32_t>(131 * band + 25);
    // Moves each band's breaks by its own amount. Over the whole width x still grows by 6, the
    // period of the noise below.
    const double x = 6 * u + 37 * own;
    const float line = (valueNoise(x, 0, 6, 0, seed) + valueNoise(x, 1, 6, 0, seed)) / 2;
    const float there = smoothstep((line - 0.48f) / 0.34f);
    // Distance from the middle of the band, measured in ribbon half-widths. A band is 256 / 20 =
    // 12.8 texture rows high and the half-width runs from 1.68 to 3.92 rows. The band's border is
    // 6.4 rows away, so a ribbon has faded out before the next band begins.
    const double aside = std::abs(s - std::floor(s) - 0.5) * 12.8 / ((0.8 * own + 0.6) * 2.8);
    const float thin = 1 - smoothstep(static_cast<float>(aside));
    return texel(0.98f, 0.93f, 0.81f, (0.45f * own + 0.55f) * thin * thin * there);
}

// Grains that creep over the ground in patches
Colour grainTexel(float u, float v) {
    // makeTexture() passes texel centres, so in a texture of 256 x 256 this gives back the whole
    // texel numbers and each texel gets its own grain. Another texture size needs another factor
    // here.
    const int x = static_cast<int>(u * 256), y = static_cast<int>(v * 256);
    const float light = 0.86f + 0.26f * latticeHash(x, y, 33);
    // Both noises must be high for grains to show. The first has 3 steps along the wind and 11
    // across it, which draws the patches out lengthwise.
    const float patches = smoothstep((valueNoise(3 * u, 11 * v, 3, 11, 31) - 0.38f) / 0.36f) *
                          smoothstep((valueNoise(6 * u, 5 * v, 6, 5, 32) - 0.26f) / 0.42f);
    return texel(0.93f * light, 0.8f * light, 0.62f * light, (0.5f + 0.5f * latticeHash(x, y, 34)) * patches);
}

TexturePtr makeTexture(SDL_Renderer* renderer, int w, int h, SDL_BlendMode blend,
                       Colour (*paint)(float u, float v)) {
    // This pixel format is the layout of Colour, so the painted words can be uploaded as they are,
    // row after row without padding.
    TexturePtr texture(SDL_CreateTexture(renderer, SDL_PIXELFORMAT_ABGR8888, SDL_TEXTUREACCESS_STATIC, w, h));
    if (!texture) return nullptr;
    std::vector<Colour> pixels;
    for (int y = 0; y < h; ++y)
        for (int x = 0; x < w; ++x)
            pixels.push_back(paint((static_cast<float>(x) + 0.5f) / static_cast<float>(w),
                                   (static_cast<float>(y) + 0.5f) / static_cast<float>(h)));
    uploadTextureLogged(texture.get(), pixels.data(), w, h, "wind");
    SDL_SetTextureBlendMode(texture.get(), blend);
    SDL_SetTextureScaleMode(texture.get(), SDL_SCALEMODE_LINEAR);
    return texture;
}

// Textures repeat while it lives.
class RepeatScope {
public:
    // The old modes must be read before the new ones are set, since the destructor puts them back.
    // Texture coordinates beyond 0 to 1 depend on this scope.
    explicit RepeatScope(SDL_Renderer* renderer) : renderer_(renderer) {
        SDL_GetRenderTextureAddressMode(renderer, &u_, &v_);
        SDL_SetRenderTextureAddressMode(renderer, SDL_TEXTURE_ADDRESS_WRAP, SDL_TEXTURE_ADDRESS_WRAP);
    }
    ~RepeatScope() { SDL_SetRenderTextureAddressMode(renderer_, u_, v_); }
    RepeatScope(const RepeatScope&) = delete;
    RepeatScope& operator=(const RepeatScope&) = delete;

private:
    SDL_Renderer* renderer_;
    SDL_TextureAddressMode u_ = SDL_TEXTURE_ADDRESS_AUTO, v_ = SDL_TEXTURE_ADDRESS_AUTO;
};

} // namespace

WindLayer::WindLayer(SDL_Renderer* renderer) : renderer_(renderer) {}

bool WindLayer::makeTextures() {
    // One attempt only: failed_ stays set after a failure, so later frames neither try nor log
    // again, even if some of the textures were made.
    if (dust_ || failed_) return !failed_;
    dust_ = makeTexture(renderer_, 512, 256, SDL_BLENDMODE_MUL, dustTexel);
    ribbons_ = makeTexture(renderer_, 256, 256, SDL_BLENDMODE_BLEND, ribbonTexel);
    grains_ = makeTexture(renderer_, 256, 256, SDL_BLENDMODE_BLEND, grainTexel);
    failed_ = !dust_ || !ribbons_ || !grains_;
    if (failed_) SDL_Log("Wind layer: textures could not be created: %s", SDL_GetError());
    return !failed_;
}

void WindLayer::update(double seconds, float night) {
    static const char* const fixed = switchValue("VYR_SAND_DRIFT_ACT");
    clock_ = seconds;
    night_ = std::clamp(night, 0.0f, 1.0f);
    // The sum swings between -0.24 and 1.08 and is clamped below, which gives spells of full calm.
    // The three waves take about 30, 82 and 12 seconds, so they rarely peak together.
    const double gust = 0.42 + 0.28 * std::sin(0.21 * seconds + 1) + 0.24 * std::sin(0.077 * seconds + 4) +
                        0.14 * std::sin(0.533 * seconds + 2);
    activity_ = static_cast<float>(std::clamp(fixed ? std::atof(fixed) : gust, 0.0, 1.0));
}

void WindLayer::drawHaze(const Camera& camera, int w, int h) {
    if (w <= 0 || h <= 0 || !makeTextures()) return;
    // Scales colour and alpha alike, as the premultiplied texels need. At full night dense dust
    // takes away 12.5% of blue instead of 25%.
    const float k = 1 - 0.5f * night_;
    SDL_Vertex corners[4];
    double u[4], v[4];
    for (int i = 0; i < 4; ++i) {
        // The corners run clockwise from the top left, the order that kIndices expects.
        const SDL_FPoint at{i == 1 || i == 2 ? static_cast<float>(w) : 0, i >= 2 ? static_cast<float>(h) : 0};
        const Wind wind((at.x + std::round(camera.x * camera.zoom)) / camera.zoom,
                        (at.y + std::round(camera.y * camera.zoom)) / camera.zoom);
        // One repeat covers 4096 world pixels along the wind and 1024 across. At 15 pixels a
        // second the pattern returns after about 273 seconds.
        u[i] = (wind.along - 15 * clock_) / 4096;
        v[i] = wind.across / 1024;
        corners[i] = {at, {k, k, k, k}, {0, 0}};
    }
    // Whole repeats are left out, so that the numbers stay small.
    const double u0 = std::floor(std::ranges::min(u)), v0 = std::floor(std::ranges::min(v));
    // All corners lose the same whole number, and while still in double. Taking each one's own
    // floor would turn a span of 0.9 to 1.3 into 0.9 to 0.3 and distort the picture.
    for (int i = 0; i < 4; ++i)
        corners[i].tex_coord = {static_cast<float>(u[i] - u0), static_cast<float>(v[i] - v0)};
    static constexpr int kIndices[6] = {0, 1, 2, 0, 2, 3};
    const RepeatScope repeat(renderer_);
    SDL_RenderGeometry(renderer_, dust_.get(), corners, 4, kIndices, 6);
}

// Where sand can drift: open sand, the less the more of the resource lies on it.
void WindLayer::buildMasks(const game::World& world) {
    const int wide = world.width + 1, high = world.height + 1;
    // The mask is kept for 31 calls and built anew on the 32nd, or at once when the map's size
    // changes. Changed ground therefore shows with a short delay.
    if (wide == maskWidth_ && high == maskHeight_ && --maskCountdown_ > 0) return;
    maskWidth_ = wide;
    maskHeight_ = high;
    maskCountdown_ = 32;
    constexpr std::uint32_t kGround =
        game::cell::Sand | game::cell::Building | game::cell::Wall | game::cell::Concrete;
    const auto sand = [&](int x, int y) {
        const std::uint32_t flags = world.cells[world.cellIndex(x, y)].flags;
        // Of these four flags only Sand may be set; sand under a building, wall or concrete does
        // not drift.
        if ((flags & kGround) != game::cell::Sand) return 0.0f;
        return std::max(0.0f,
                        1 - static_cast<float>((flags & game::cell::Spice) >> game::cell::SpiceShift) / 3);
    };
    cornerMask_.assign(static_cast<std::size_t>(wide) * high, 0);
    // The map's outermost corners keep 0, because they lack four cells around them. Elsewhere the
    // smallest of the four counts, so drift fades out before it reaches ground without sand.
    // Resource levels 0, 1, 2 and 3 give 1, 0.67, 0.33 and 0.
    for (int y = 1; y < world.height; ++y)
        for (int x = 1; x < world.width; ++x)
            cornerMask_[y * wide + x] =
                std::min({sand(x - 1, y - 1), sand(x, y - 1), sand(x - 1, y), sand(x, y)});
}

void WindLayer::drawDrift(const game::World& world, const Camera& camera, int w, int h) {
    static const bool forced = [] {
        const char* value = switchValue("VYR_SAND_DRIFT_FORCE");
        return value && *value && *value != '0';
    }();
    const double zoom = std::max(camera.zoom, 0.01f);
    // Too fine to see from afar.
    const float fade = (1 - 0.45f * night_) * (1 - smoothstep((1 / zoom - 2) / 2.5f));
    // By day fade is 1 down to zoom 0.5 and reaches 0 at about 0.22. Below 0.004 the alpha would
    // be about one step of 255. The textures come last, so they are not made for a view that shows
    // no drift.
    if (w <= 0 || h <= 0 || world.width == 0 || fade <= 0.004f || !makeTextures()) return;

    const double left = std::round(camera.x * camera.zoom), top = std::round(camera.y * camera.zoom);
    // Starts one cell before the view, but not before the map. With left / zoom = 100 the first
    // visible cell is 3 and x0 is 2.
    const int x0 = std::max(1, cellOfPixel(left / zoom)) - 1;
    const int y0 = std::max(1, cellOfPixel(top / zoom)) - 1;
    const int nx = std::min(world.width, static_cast<int>(std::ceil((w + left) / zoom / 32)) + 1) - x0;
    const int ny = std::min(world.height, static_cast<int>(std::ceil((h + top) / zoom / 32)) + 1) - y0;
    if (nx < 1 || ny < 1) return;
    buildMasks(world);

    // Gusts pass over the map on a grid of every fourth cell.
    const int gridWide = nx / 4 + 2, gridHigh = ny / 4 + 2;
    // The two extra entries give the last corner a neighbour to blend with: for nx = 23 there are
    // 7 columns, and corner 23 lies between columns 5 and 6.
    gusts_.clear();
    for (int j = 0; j < gridHigh; ++j) {
        for (int i = 0; i < gridWide; ++i) {
            const Wind wind((x0 + 4 * i) * 32, (y0 + 4 * j) * 32);
            // Period 0, so the gusts do not repeat like the textures. They travel at 38 pixels a
            // second, slower than the sand inside them.
            gusts_.push_back(valueNoise((wind.along - 38 * clock_) / 560,
                                        (wind.across + 3 * clock_) / 330 + 21, 0, 0, 41));
        }
    }
    // In a calm only noise above 0.84 shows and 0.97 is full strength; at full activity these fall
    // to 0.70 and 0.89.
    const float from = 0.84f - 0.14f * activity_, full = 0.97f - 0.08f * activity_;
    // Blending between grid points cannot exceed the highest of them, so nothing could show and
    // the mesh is spared.
    if (std::ranges::max(gusts_) <= (forced ? 0.38f : from)) return;

    const int wide = nx + 1;
    alpha_.assign(static_cast<std::size_t>(wide) * (ny + 1), 0);
    for (int r = 0; r <= ny; ++r) {
        for (int c = 0; c <= nx; ++c) {
            const float mask = cornerMask_[(y0 + r) * maskWidth_ + x0 + c];
            if (mask <= 0) continue;
            // The four grid points around the corner: for c = 10 these are columns 2 and 3, with
            // fx = 0.5.
            const float* const gust = &gusts_[r / 4 * gridWide + c / 4];
            const float fx = static_cast<float>(c % 4) / 4, fy = static_cast<float>(r % 4) / 4;
            const float g = std::lerp(std::lerp(gust[0], gust[1], fx),
                                      std::lerp(gust[gridWide], gust[gridWide + 1], fx), fy);
            float strength = smoothstep((g - from) / (full - from));
            if (forced) strength = std::max(strength, smoothstep((g - 0.38f) / 0.24f));
            alpha_[r * wide + c] = mask * strength * fade;
        }
    }

    // A mesh of only those cells that show something
    vertexOf_.assign(alpha_.size(), -1);
    // vertexOf_ gives a corner's place in corners_, or -1 while it has none. Neighbouring cells
    // thus share vertices: two visible cells side by side need 6 vertices and 12 indices.
    corners_.clear();
    indices_.clear();
    for (int r = 0; r < ny; ++r) {
        for (int c = 0; c < nx; ++c) {
            const int cell[4] = {r * wide + c, r * wide + c + 1, (r + 1) * wide + c + 1, (r + 1) * wide + c};
            if (std::ranges::none_of(cell, [&](int corner) { return alpha_[corner] > 0.004f; })) continue;
            for (const int corner : cell) {
                if (vertexOf_[corner] >= 0) continue;
                vertexOf_[corner] = static_cast<int>(corners_.size());
                corners_.push_back(corner);
            }
            for (const int i : {0, 1, 2, 0, 2, 3}) indices_.push_back(vertexOf_[cell[i]]);
        }
    }
    if (indices_.empty()) return;

    static const std::string_view mode = [] {
        const char* value = switchValue("VYR_SAND_DRIFT_MODE");
        return value ? value : "both";
    }();
    struct Layer {
        SDL_Texture* texture;
        double speed, wide, high, offset; // world pixels, a second and to a repeat
        float strength;
    };
    const Layer layers[] = {{ribbons_.get(), 74, 512, 256, 0, 0.5f},
                            {ribbons_.get(), 52, 1024, 512, 37, 0.3f},
                            {grains_.get(), 50, 256, 256, 0, 0.5f}};
    const RepeatScope repeat(renderer_);
    for (const Layer& layer : layers) {
        // "ground" leaves out the ribbons and "ribbons" the grains; any other value draws all
        // layers.
        if (mode == (layer.texture == ribbons_.get() ? "ground" : "ribbons")) continue;
        const auto place = [&](int cellX, int cellY) {
            const Wind wind(cellX * 32, cellY * 32);
            return std::pair{(wind.along - layer.speed * clock_) / layer.wide,
                             (wind.across + layer.offset) / layer.high};
        };
        const auto [u, v] = place(x0, y0);
        // As in the haze, one whole number is taken from all corners, so that the floats stay
        // precise however long the clock has run.
        const double wholeU = std::floor(u), wholeV = std::floor(v);
        vertices_.clear();
        // The vertices follow the order of corners_, so the same indices_ serve every layer; only
        // alpha and texture coordinates differ. A corner is split back into column and row: with
        // wide = 24, corner 50 is column 2, row 2.
        for (const int corner : corners_) {
            const int x = x0 + corner % wide, y = y0 + corner / wide;
            const auto [tu, tv] = place(x, y);
            vertices_.push_back(
                {{camera.exactX(static_cast<float>(x * 32)), camera.exactY(static_cast<float>(y * 32))},
                 {1, 1, 1, std::min(layer.strength * alpha_[corner], 0.65f)},
                 {static_cast<float>(tu - wholeU), static_cast<float>(tv - wholeV)}});
        }
        SDL_RenderGeometry(renderer_, layer.texture, vertices_.data(), static_cast<int>(vertices_.size()),
                           indices_.data(), static_cast<int>(indices_.size()));
    }
}

} // namespace vyr::render
