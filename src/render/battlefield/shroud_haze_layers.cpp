/*
 * Builds the haze by blending tiling noise textures into one off-screen picture. The first draw
 * makes the textures and keeps the relief's heights and slopes in memory, so that lightRelief can
 * repaint it when the light moves. Then drawCoverage writes the picture's alpha from the mask, and
 * drawPattern colours it with blend modes that leave that alpha alone; this order is needed, as
 * the closing veil reads the finished alpha. The helpers rely on the mask, look, map, work area
 * and scale that draw stores just before calling them.
 */
#include "render/battlefield/shroud_haze_layers.h"

#include "render/battlefield/haze_noise.h"
#include "render/battlefield/noise.h"
#include "render/battlefield/target_scope.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <string_view>
#include <utility>

namespace vyr::render {

namespace {

// The relief size must stay a power of two, since makeTextures wraps its coordinates with a bit
// mask.
constexpr int kReliefSize = 512, kHalfCloud = 128;
constexpr float kSlopeStep = 0.2519685f; // of the noise's slope codes
constexpr float kStormTime = 0.41666666f;

SDL_BlendMode custom(SDL_BlendFactor fromColour, SDL_BlendFactor toColour, SDL_BlendFactor fromAlpha,
                     SDL_BlendFactor toAlpha) {
    return SDL_ComposeCustomBlendMode(fromColour, toColour, SDL_BLENDOPERATION_ADD, fromAlpha, toAlpha,
                                      SDL_BLENDOPERATION_ADD);
}
// Multiplies the target's alpha, and tints where it is thin.
SDL_BlendMode alphaMultiply() {
    // The target keeps its colour, and its alpha becomes its own times the source's: 0.8 under a
    // source of 0.5 ends at 0.4. Source colour has no effect.
    static const SDL_BlendMode mode =
        custom(SDL_BLENDFACTOR_ZERO, SDL_BLENDFACTOR_ONE, SDL_BLENDFACTOR_ZERO, SDL_BLENDFACTOR_SRC_ALPHA);
    return mode;
}
SDL_BlendMode veilMix() {
    // Weighs the new colour by what the target's alpha lacks and keeps that alpha: at 0.25 the
    // result is three quarters new colour, at 1 the old colour stays.
    static const SDL_BlendMode mode = custom(SDL_BLENDFACTOR_ONE_MINUS_DST_ALPHA, SDL_BLENDFACTOR_DST_ALPHA,
                                             SDL_BLENDFACTOR_ZERO, SDL_BLENDFACTOR_ONE);
    return mode;
}

std::uint8_t byteOf(float value) {
    // Clamping comes first, so values outside 0 to 1 are allowed; several callers use this to drop
    // negative halves.
    return static_cast<std::uint8_t>(std::lround(std::clamp(value, 0.0f, 1.0f) * 255));
}

// A picture whose texels are made one by one from the bytes of another.
template<class Make> std::vector<std::uint8_t> remade(std::span<const std::uint8_t> rgba, const Make& make) {
    // `make` gets a pointer to the four bytes of a texel and returns grey and alpha; the size of
    // `rgba` must be a multiple of four.
    std::vector<std::uint8_t> result;
    result.reserve(rgba.size());
    for (std::size_t i = 0; i < rgba.size(); i += 4) {
        const auto [grey, alpha] = make(&rgba[i]);
        result.insert(result.end(), {byteOf(grey), byteOf(grey), byteOf(grey), byteOf(alpha)});
    }
    return result;
}

// One channel of a tiling picture at a texel of a larger one.
float channelAt(std::span<const std::uint8_t> rgba, int size, int channel, int x, int y, int ofSize) {
    // Lines up texel centres, not corners. From 128 to 512 texels, place 0 falls on 0.125 - 0.5 =
    // -0.375, between the last texel and the first.
    const auto place = [&](int i) {
        return (static_cast<float>(i) + 0.5f) * static_cast<float>(size) / static_cast<float>(ofSize) - 0.5f;
    };
    const float px = place(x), py = place(y);
    const int x0 = static_cast<int>(std::floor(px)), y0 = static_cast<int>(std::floor(py));
    const auto at = [&](int dx, int dy) {
        // The added size keeps the remainder from going negative: column -1 of 128 becomes 127, so
        // the result tiles as well.
        const int column = (x0 + dx + size) % size, row = (y0 + dy + size) % size;
        return static_cast<float>(rgba[static_cast<std::size_t>((row * size + column) * 4 + channel)]);
    };
    const float fx = px - std::floor(px), fy = py - std::floor(py);
    return std::lerp(std::lerp(at(0, 0), at(1, 0), fx), std::lerp(at(0, 1), at(1, 1), fx), fy);
}

} // namespace

ShroudHaze2D::Layers::Layers(SDL_Renderer* renderer)
    : renderer_(renderer), software_(SDL_GetRendererName(renderer) == std::string_view("software")) {}

// --- The noise textures ------------------------------------------------------------------------------------

TexturePtr ShroudHaze2D::Layers::makeTexture(std::span<const std::uint8_t> rgba, int size) const {
    // With empty `rgba` the texture is created but not filled; the relief textures get their
    // content later, from lightRelief. A failed upload gives null, like a failed creation.
    TexturePtr texture(
        SDL_CreateTexture(renderer_, SDL_PIXELFORMAT_ABGR8888, SDL_TEXTUREACCESS_STATIC, size, size));
    if (!texture || (!rgba.empty() && !uploadTexture(texture.get(), rgba.data(), size, size))) return nullptr;
    SDL_SetTextureScaleMode(texture.get(), SDL_SCALEMODE_LINEAR);
    return texture;
}

bool ShroudHaze2D::Layers::makeMips(Mips& mips, std::vector<std::uint8_t> rgba) const {
    // The levels are separate textures, each half the size of the one before, so that `level` can
    // pick one by hand.
    int size = HazeNoise::kWispSize;
    for (TexturePtr& mip : mips) {
        mip = makeTexture(rgba, size);
        if (!mip) return false;
        rgba = hazeNoiseHalf(rgba, size);
        size /= 2;
    }
    return true;
}

bool ShroudHaze2D::Layers::makeTextures() {
    // Runs once, at the first draw. The heights, slopes and halved cloud stay in members because
    // lightRelief needs them again for each new light.
    const auto noise = hazeNoise();
    halfCloud_ = hazeNoiseHalf(noise->cloud, HazeNoise::kCloudSize);
    const auto texels = static_cast<std::size_t>(kReliefSize) * kReliefSize;
    std::vector<float> dome(texels);
    height_.resize(texels);
    slopeX_.resize(texels);
    slopeY_.resize(texels);
    // Wraps at the borders: -1 & 511 is 511, so slopes at the edge use the opposite side and the
    // relief tiles without a seam.
    const auto index = [](int x, int y) {
        return static_cast<std::size_t>((y & (kReliefSize - 1)) * kReliefSize + (x & (kReliefSize - 1)));
    };
    // The dome is finished before the next loop, which reads neighbours on all four sides.
    // Contrast is stretched around the middle: 0.5 stays, 1 becomes 1.1 and 0 becomes -0.1.
    for (int y = 0; y < kReliefSize; ++y)
        for (int x = 0; x < kReliefSize; ++x)
            dome[index(x, y)] =
                1.2f * (channelAt(noise->cloud, HazeNoise::kCloudSize, 3, x, y, kReliefSize) / 255 - 0.5f) +
                0.5f;
    for (int y = 0; y < kReliefSize; ++y) {
        for (int x = 0; x < kReliefSize; ++x) {
            const auto half = [&](int channel) {
                return channelAt(halfCloud_, kHalfCloud, channel, x, y, kReliefSize);
            };
            const std::size_t i = index(x, y);
            height_[i] = 0.34f * dome[i] + 0.26f * half(0) / 255 + 0.15f;
            // The difference between both neighbours gives the broad slope; the noise's own slope
            // bytes add the finer one, with 128 standing for flat.
            slopeX_[i] = (dome[index(x + 1, y)] - dome[index(x - 1, y)]) * 15.625f +
                         (half(1) - 128) * kSlopeStep / 2048 * 190;
            slopeY_[i] = (dome[index(x, y + 1)] - dome[index(x, y - 1)]) * 15.625f +
                         (half(2) - 128) * kSlopeStep / 2048 * 190;
        }
    }
    reliefLit_ = makeTexture({}, kReliefSize);
    reliefShade_ = makeTexture({}, kReliefSize);
    fineRelief_ = makeTexture({}, kHalfCloud);

    // Turns the cloud's alpha into soft-edged patches: from 0.32 with width 0.36 rises from
    // nothing at 0.32 to full at 0.68. Grey equals alpha, so a multiplying layer fades to no
    // effect outside the patches.
    const auto patches = [&](float from, float width) {
        return makeTexture(remade(noise->cloud,
                                  [&](const std::uint8_t* p) {
                                      const float v =
                                          smoothstep((static_cast<float>(p[3]) / 255 - from) / width);
                                      return std::pair{v, v};
                                  }),
                           HazeNoise::kCloudSize);
    };
    softMask_ = patches(0.32f, 0.36f);
    streaks_ = patches(0.55f, 0.35f);
    billows_ = makeTexture(remade(halfCloud_,
                                  [](const std::uint8_t* p) {
                                      const float r = static_cast<float>(p[0]) / 255;
                                      // The alpha ends at 0.1 rather than 0, so multiplying by
                                      // billows thins the dust but never cuts it out completely.
                                      return std::pair{0.0f, smoothstep((r - 0.34f) / 0.36f) * 0.9f + 0.1f};
                                  }),
                           kHalfCloud);
    const bool mips =
        makeMips(grain_, remade(noise->wisp,
                                [](const std::uint8_t* p) {
                                    // Splits the noise at its middle: 0.75 gives grey 0.5 and
                                    // alpha 0, while 0.25 gives grey 0 and alpha 0.5. Under
                                    // SDL_BLENDMODE_MUL, which computes target * (colour + 1 -
                                    // alpha), the first brightens and the second darkens.
                                    const float r = 2 * (static_cast<float>(p[0]) / 255 - 0.5f);
                                    return std::pair{r, -r};
                                })) &&
        makeMips(specks_, remade(noise->wisp,
                                 [](const std::uint8_t* p) {
                                     const float v = smoothstep(2 * (static_cast<float>(p[3]) / 255 - 0.3f));
                                     return std::pair{v, v};
                                 })) &&
        makeMips(wisps_, remade(noise->wisp, [](const std::uint8_t* p) {
                     const float r = static_cast<float>(p[0]) / 255;
                     // As with the billows, a floor of 0.16 keeps some dust in the gaps.
                     return std::pair{0.0f, smoothstep((r - 0.3f) / 0.4f) * 0.84f + 0.16f};
                 }));

    constexpr int kSpot = 64;
    std::vector<std::uint8_t> glow, puff;
    for (int y = 0; y < kSpot; ++y) {
        for (int x = 0; x < kSpot; ++x) {
            // Texel centres run from just above -1 to just below 1, and r2 is the squared distance
            // from the middle. Both spots reach zero at r2 = 1, so the quad's corners stay
            // invisible.
            const float dx = (static_cast<float>(x) + 0.5f) * 2 / kSpot - 1,
                        dy = (static_cast<float>(y) + 0.5f) * 2 / kSpot - 1, r2 = dx * dx + dy * dy;
            const std::uint8_t light = r2 < 1 ? byteOf(std::exp(-1.9f * r2) * (1 - r2) * (1 - r2)) : 0;
            glow.insert(glow.end(), {light, light, light, 255});
            puff.insert(puff.end(), {255, 255, 255, byteOf(1 - r2)});
        }
    }
    glow_ = makeTexture(glow, kSpot);
    puff_ = makeTexture(puff, kSpot);
    // One missing texture fails the whole set, so the drawing code needs no null checks on them.
    return reliefLit_ && reliefShade_ && fineRelief_ && softMask_ && streaks_ && billows_ && mips && glow_ &&
           puff_;
}

SDL_Texture* ShroudHaze2D::Layers::level(const Mips& mips, float period, const HazeLook& look) {
    // A ratio of 1 or less gives 0.35 and the full size; 4 gives 2.35 and level 2. The added 0.35
    // moves to the next level early, at a ratio of about 1.57. The clamp means that Mips needs
    // four levels.
    const float coarse = std::log2(std::max(look.wind[3] * HazeNoise::kWispSize / period, 1.0f)) + 0.35f;
    return mips[static_cast<std::size_t>(std::clamp(static_cast<int>(std::floor(coarse)), 0, 3))].get();
}

// The relief is painted with its light: again whenever the sun has moved by three degrees.
void ShroudHaze2D::Layers::lightRelief(const HazeLook& look) {
    // The sun in the wind's frame, by dot and cross product. The relief is laid along the wind, so
    // its light must be worked out in the texture's own directions.
    const float x = look.sun[0] * look.wind[0] + look.sun[1] * look.wind[1],
                y = look.wind[0] * look.sun[1] - look.sun[0] * look.wind[1];
    const float degrees = std::atan2(y, x) * 180 / std::numbers::pi_v<float>;
    // One number for both inputs: the angle in steps of three degrees and look.lo[3] in steps of a
    // twelfth. 30 degrees with 0.5 gives 640 + 6 = 646. The second part must stay small against
    // 64, or different lights would share a key.
    const int key =
        64 * static_cast<int>(std::lround(degrees / 3)) + static_cast<int>(std::lround(12 * look.lo[3]));
    // The new key is stored at once, so the next call with the same light returns here.
    if (std::exchange(litFor_, key) == key) return;
    const float strength = 0.9f * look.lo[3];
    std::vector<std::uint8_t> lit, shade, fine;
    for (std::size_t i = 0; i < height_.size(); ++i) {
        // Positive where the ground falls away towards the sun. The division squeezes any
        // steepness into -1 to 1, so steep spots do not burn out.
        const float g = -(slopeX_[i] * x + slopeY_[i] * y) * strength, s = g / std::sqrt(1 + g * g);
        const float high = smoothstep((height_[i] + 0.15f - 0.38f) / 0.28f);
        // Low ground and slopes facing the sun go into the bright picture, high ground and averted
        // slopes into the dark one. The division by 1.15 cancels the 1.15 in drawPattern's fold,
        // so full shade lands on look.lo.
        const std::uint8_t bright = byteOf(0.9f * (1 - high) + 0.35f * std::max(s, 0.0f)),
                           dark = byteOf(std::min(0.8f * high + 0.35f * std::max(-s, 0.0f), 1.0f) / 1.15f);
        lit.insert(lit.end(), {bright, bright, bright, 255});
        shade.insert(shade.end(), {dark, dark, dark, dark});
    }
    // Turns the light by 20 degrees, whose cosine and sine are also the direction in which
    // drawPattern lays this texture.
    const float fx = 0.9397f * x + 0.342f * y, fy = 0.9397f * y - 0.342f * x;
    for (std::size_t i = 0; i < halfCloud_.size(); i += 4) {
        const auto slope = [&](std::size_t c) {
            return (static_cast<float>(halfCloud_[i + c]) - 128) * kSlopeStep;
        };
        const float g = (slope(1) * fx + slope(2) * fy) * -0.06315789f * strength,
                    s = g / std::sqrt(1 + g * g);
        // Signed like the grain: above zero it goes into grey and brightens, below zero into alpha
        // and darkens. Denser cloud lowers it, a lit slope raises it.
        const float e = 0.35f * s - 0.9f * (static_cast<float>(halfCloud_[i]) / 255 - 0.5f);
        const std::uint8_t bright = byteOf(std::min(e, 1.0f) * 0.9f);
        fine.insert(fine.end(), {bright, bright, bright, byteOf(-e)});
    }
    uploadTexture(reliefLit_.get(), lit.data(), kReliefSize, kReliefSize);
    uploadTexture(reliefShade_.get(), shade.data(), kReliefSize, kReliefSize);
    uploadTexture(fineRelief_.get(), fine.data(), kHalfCloud, kHalfCloud);
}

// --- A frame -----------------------------------------------------------------------------------------------

bool ShroudHaze2D::Layers::makeTargets(int w, int h) {
    // Reused until the viewport changes size. A null haze_ is tried again on the next call.
    if (w == targetW_ && h == targetH_ && haze_) return true;
    haze_.reset(createTargetTexture(renderer_, w, h, "shroudHaze"));
    // The scratch picture may be null, by choice for the software renderer or by failure;
    // drawCoverage then takes its simpler way, so only haze_ decides the result.
    scratch_.reset(software_ ? nullptr : createTargetTexture(renderer_, w, h, "shroudHazeScratch"));
    targetW_ = w;
    targetH_ = h;
    for (SDL_Texture* target : {haze_.get(), scratch_.get()}) {
        if (!target) continue;
        SDL_SetTextureBlendMode(target, SDL_BLENDMODE_BLEND);
        // The targets are copied pixel for pixel at the viewport's size, so filtering could only
        // blur them.
        SDL_SetTextureScaleMode(target, SDL_SCALEMODE_NEAREST);
    }
    return haze_ != nullptr;
}

bool ShroudHaze2D::Layers::draw(SDL_Texture* mask, const SDL_FRect& map, const SDL_FRect& view,
                                const HazeLook& look) {
    // Tried once: after a failure the optional holds false, and later calls return false without
    // another attempt or log line.
    if (!usable_) {
        usable_ = makeTextures();
        if (!*usable_)
            SDL_Log("Sandstorm shroud: texture haze unavailable (%s) - black shroud", SDL_GetError());
    }
    if (!*usable_ || map.w <= 0 || map.h <= 0) return false;
    lightRelief(look);
    float scaleX = 1, scaleY = 1;
    SDL_GetRenderScale(renderer_, &scaleX, &scaleY);
    SDL_Rect viewport{};
    SDL_GetRenderViewport(renderer_, &viewport);
    // The targets are measured in viewport pixels, so the drawing assumes a render scale of 1.
    // Anything else reports false, and the caller shows the plain shroud.
    if (scaleX != 1 || scaleY != 1 || viewport.w < 1 || viewport.h < 1 ||
        !makeTargets(viewport.w, viewport.h))
        return false;

    const bool beyond = look.map[2] > 0.5f;
    const SDL_FRect all{0, 0, static_cast<float>(viewport.w), static_cast<float>(viewport.h)};
    SDL_FRect area{};
    // Nothing in sight counts as done: false would make the caller draw the plain shroud instead.
    if (!SDL_GetRectIntersectionFloat(beyond ? &view : &map, &all, &area)) return true;
    // Rounded outwards to whole pixels: 2.5 to 5.5 becomes 2 to 6, a width of 4, so half-covered
    // border pixels are painted too.
    SDL_Rect whole{static_cast<int>(std::floor(area.x)), static_cast<int>(std::floor(area.y)), 0, 0};
    whole.w = static_cast<int>(std::ceil(area.x + area.w)) - whole.x;
    whole.h = static_cast<int>(std::ceil(area.y + area.h)) - whole.y;
    SDL_Rect clip{};
    // Within the map the work also shrinks to the current clip, which saves blending; an empty
    // overlap is again a finished draw.
    if (!beyond && SDL_RenderClipEnabled(renderer_) && SDL_GetRenderClipRect(renderer_, &clip) &&
        !SDL_GetRectIntersection(&whole, &clip, &whole))
        return true;

    mask_ = mask;
    // Only pointers are kept for the mask and the look, so the helpers may use them during this
    // call alone.
    look_ = &look;
    map_ = map;
    SDL_RectToFRect(&whole, &work_);
    // Screen pixels for one unit of the map: 2048 pixels over 1024 units give 2. The lower bound
    // avoids a division by zero.
    scale_ = map.w / std::max(look.map[0], 1.0f);
    const TextureStateGuard maskState(mask);
    // Only the mask's alpha is wanted. Black coverage also gives drawPattern, which starts by
    // adding, a base of zero.
    SDL_SetTextureColorModFloat(mask, 0, 0, 0);
    const DrawStateGuard drawState(renderer_);
    drawCoverage();
    {
        const RenderTargetGuard target(renderer_, haze_.get());
        drawPattern();
    }
    const ClipGuard shown(renderer_, whole, !beyond);
    SDL_RenderTexture(renderer_, haze_.get(), nullptr, &all);
    return true;
}

void ShroudHaze2D::Layers::lay(const Layer& layer, SDL_BlendMode blend, SDL_FColor colour) const {
    // Covers the work area with one quad and turns the texture instead: u runs along (alongX,
    // alongY), v across it. Positions count from the map's corner in map units, so the pattern
    // stays on the ground when the view scrolls. Drift moves it forwards: 33 with a period of 330
    // is a tenth of a repeat.
    SDL_Vertex corners[4];
    float leastU = 1e30f, leastV = 1e30f;
    for (int i = 0; i < 4; ++i) {
        const SDL_FPoint at{work_.x + (i == 1 || i == 2 ? work_.w : 0), work_.y + (i > 1 ? work_.h : 0)};
        const float x = (at.x - map_.x) / scale_, y = (at.y - map_.y) / scale_;
        const SDL_FPoint tex{(x * layer.alongX + y * layer.alongY - layer.drift) / layer.period +
                                 layer.offsetU,
                             (y * layer.alongX - x * layer.alongY) / layer.periodAcross + layer.offsetV};
        corners[i] = {at, colour, tex};
        leastU = std::min(leastU, tex.x);
        leastV = std::min(leastV, tex.y);
    }
    for (SDL_Vertex& corner : corners) { // small numbers keep their precision
        // Only whole repeats are taken off, the same for all four corners, so wrapping shows the
        // same picture: 812.3 with a least value of 812.1 becomes 0.3.
        corner.tex_coord.x -= std::floor(leastU);
        corner.tex_coord.y -= std::floor(leastV);
    }
    constexpr int kTriangles[] = {0, 1, 2, 0, 2, 3};
    const TextureStateGuard state(layer.texture);
    // A renderer that refuses the blend mode loses this layer; drawn with another mode it could
    // cover the rest.
    if (!SDL_SetTextureBlendMode(layer.texture, blend)) return;
    // Needed for the repeat, as the coordinates run past 1; the automatic mode is put back for
    // later draws.
    SDL_SetRenderTextureAddressMode(renderer_, SDL_TEXTURE_ADDRESS_WRAP, SDL_TEXTURE_ADDRESS_WRAP);
    SDL_RenderGeometry(renderer_, layer.texture, corners, 4, kTriangles, 6);
    SDL_SetRenderTextureAddressMode(renderer_, SDL_TEXTURE_ADDRESS_AUTO, SDL_TEXTURE_ADDRESS_AUTO);
}

// --- How much dust lies where ------------------------------------------------------------------------------

// Beyond the map everything is unexplored, and the storm rises towards its edge.
void ShroudHaze2D::Layers::fillOutside(const SDL_FRect& copy, float alpha, SDL_BlendMode blend) const {
    SDL_SetRenderDrawBlendMode(renderer_, blend);
    SDL_SetRenderDrawColorFloat(renderer_, 0, 0, 0, alpha);
    const float right = work_.x + work_.w, bottom = work_.y + work_.h;
    // Clamping to the work area makes sides out of sight come out empty, and they are skipped
    // below.
    const float x0 = std::clamp(copy.x, work_.x, right), x1 = std::clamp(copy.x + copy.w, work_.x, right),
                y0 = std::clamp(copy.y, work_.y, bottom), y1 = std::clamp(copy.y + copy.h, work_.y, bottom);
    // Top and bottom take the full width, left and right only the height between them. Without
    // overlap no pixel gets the alpha twice.
    for (const SDL_FRect& side :
         {SDL_FRect{work_.x, work_.y, work_.w, y0 - work_.y}, SDL_FRect{work_.x, y1, work_.w, bottom - y1},
          SDL_FRect{work_.x, y0, x0 - work_.x, y1 - y0}, SDL_FRect{x1, y0, right - x1, y1 - y0}})
        if (side.w > 0 && side.h > 0) SDL_RenderFillRect(renderer_, &side);

    // A ring 16 map units wide inside the border, from `alpha` at the outside to nothing, so the
    // mask's edge does not end in a hard line.
    const float band = 16 * scale_, l = copy.x, t = copy.y, r = copy.x + copy.w, b = copy.y + copy.h;
    const SDL_FPoint outer[4] = {{l, t}, {r, t}, {r, b}, {l, b}}, inner[4] = {{l + band, t + band},
                                                                              {r - band, t + band},
                                                                              {r - band, b - band},
                                                                              {l + band, b - band}};
    SDL_Vertex edge[8];
    int triangles[24], count = 0;
    for (int i = 0; i < 4; ++i) {
        edge[i] = {outer[i], {0, 0, 0, alpha}, {}};
        edge[i + 4] = {inner[i], {0, 0, 0, 0}, {}};
        // Two triangles for a side, between outer corners 0 to 3 and inner corners 4 to 7. The
        // last side wraps around: 3, 0, 4 and 3, 4, 7.
        for (const int corner : {i, (i + 1) % 4, (i + 1) % 4 + 4, i, (i + 1) % 4 + 4, i + 4})
            triangles[count++] = corner;
    }
    // Always blended, even when the fill replaced pixels: the ring's clear inner side would
    // otherwise wipe out the mask under it.
    SDL_SetRenderDrawBlendMode(renderer_, SDL_BLENDMODE_BLEND);
    SDL_RenderGeometry(renderer_, nullptr, edge, 8, triangles, count);
}

void ShroudHaze2D::Layers::drawMask(float downwind, float alpha, SDL_BlendMode blend) const {
    // The whole mask is moved with the wind, by a distance in map units; zero leaves it in place.
    const SDL_FRect copy{map_.x + look_->wind[0] * downwind * scale_,
                         map_.y + look_->wind[1] * downwind * scale_, map_.w, map_.h};
    SDL_SetTextureBlendMode(mask_, blend);
    SDL_SetTextureAlphaModFloat(mask_, alpha);
    SDL_RenderTexture(renderer_, mask_, nullptr, &copy);
    SDL_SetTextureAlphaModFloat(mask_, 1);
    // When multiplying, the outside is left alone: it counts as fully dark, and a factor of 1
    // changes nothing.
    if (look_->map[2] > 0.5f && blend != alphaMultiply()) fillOutside(copy, alpha, blend);
}

void ShroudHaze2D::Layers::drawPuffs() const {
    const float wx = look_->wind[0], wy = look_->wind[1];
    for (const Vec4& puff : look_->puff) {
        // Too faint to see, and it spares the draw for puffs that are not in use.
        if (puff[3] <= 0.002f) continue;
        SDL_Vertex corners[4];
        for (int i = 0; i < 4; ++i) {
            // The quad reaches further upwind than downwind, like a tail: a size of 100 gives 115
            // behind, 77 ahead and 84 across.
            const float along = (i == 1 || i == 2 ? 0.77f : -1.15f) * puff[2],
                        aside = (i > 1 ? 0.42f : -0.42f) * puff[2];
            const float x = puff[0] + along * wx - aside * wy, y = puff[1] + along * wy + aside * wx;
            // The strength is raised and capped: 0.5 becomes an alpha of 0.8, and from 0.625 on it
            // is full.
            corners[i] = {{map_.x + x * scale_, map_.y + y * scale_},
                          {0, 0, 0, std::min(1.6f * puff[3], 1.0f)},
                          {i == 1 || i == 2 ? 1.0f : 0.0f, i > 1 ? 1.0f : 0.0f}};
        }
        constexpr int kTriangles[] = {0, 1, 2, 0, 2, 3};
        SDL_SetTextureBlendMode(puff_.get(), SDL_BLENDMODE_BLEND);
        SDL_RenderGeometry(renderer_, puff_.get(), corners, 4, kTriangles, 6);
    }
}

void ShroudHaze2D::Layers::drawCoverage() {
    constexpr SDL_FColor kClear{0, 0, 0, 0}, kBlack{0, 0, 0, 1};
    const HazeLook& look = *look_;
    const float t = look.wind[2] * kStormTime, wx = look.wind[0], wy = look.wind[1];
    // Lets the shifts swell and shrink slowly between 0.86 and 1.14 times, so the farthest copy
    // moves between about 114 and 150 units.
    const float breathe = 1 + 0.14f * std::sin(0.15f * t) * std::sin(0.05f * t + 1);
    const SDL_FRect all{0, 0, static_cast<float>(targetW_), static_cast<float>(targetH_)};
    // Holes need both the scratch picture and a renderer that accepts the multiplying mode, so
    // setting the mode doubles as the test.
    const bool billowed = scratch_ && SDL_SetTextureBlendMode(billows_.get(), alphaMultiply()) &&
                          SDL_SetTextureBlendMode(mask_, alphaMultiply());
    if (!billowed) {
        const TargetScope target(renderer_, haze_.get(), kClear, false);
        // Faint copies far downwind, stronger ones nearer, then the mask itself. The last pass
        // thickens the half tones: on its own, 0.5 rises to 0.575, while 0 and 1 stay.
        for (const auto& [shift, alpha] :
             {std::pair{132.0f, 0.11f}, {88.0f, 0.15f}, {44.0f, 0.19f}, {0.0f, 1.0f}, {0.0f, 0.3f}})
            drawMask(shift * breathe, alpha, SDL_BLENDMODE_BLEND);
        return;
    }
    { // the mask with holes between the billows
        const TargetScope target(renderer_, scratch_.get(), kClear, false);
        drawMask(0, 1, SDL_BLENDMODE_BLEND);
        // Squares the mask, 0.5 to 0.25, so the billows draw back from its soft edge. The two
        // layers after it cross at right angles with different periods, which hides their repeats.
        drawMask(0, 1, alphaMultiply());
        lay({billows_.get(), wx, wy, 330, 330, 8 * t, 0.57f, 0.21f}, alphaMultiply(), kBlack);
        lay({billows_.get(), -wy, wx, 470, 470, 3 * t, 0.23f, 0.81f}, alphaMultiply(), kBlack);
    }
    { // a dense core, and three times the billows around it
        const TargetScope target(renderer_, haze_.get(), kClear, false);
        // Replaces instead of blending, then multiplies three times: the fourth power leaves 1 as
        // it is but takes 0.5 down to about 0.06, a core with a steep edge.
        drawMask(0, 1, SDL_BLENDMODE_NONE);
        for (int i = 0; i < 3; ++i) drawMask(0, 1, alphaMultiply());
        // Repeated blending fills up the billows without passing 1: 0.5 becomes 1 - 0.5 * 0.5 *
        // 0.5 = 0.875.
        for (int i = 0; i < 3; ++i) SDL_RenderTexture(renderer_, scratch_.get(), nullptr, &all);
    }
    { // what the wind carries out
        // The scratch picture is free again, as its billows are already in haze_.
        const TargetScope target(renderer_, scratch_.get(), kClear, false);
        for (const auto& [shift, alpha] :
             {std::pair{132.0f, 0.1f}, {88.0f, 0.15f}, {44.0f, 0.22f}, {0.0f, 0.4f}})
            drawMask(shift * breathe, alpha, SDL_BLENDMODE_BLEND);
        // Before the wisps and billows, so that these tear holes into the puffs as well as into
        // the shifted masks.
        drawPuffs();
        lay({level(wisps_, 340, look), wx, wy, 1100, 340, 25 * t, 0.31f, 0.77f}, alphaMultiply(), kBlack);
        lay({billows_.get(), wx, wy, 190, 190, 12 * t, 0.09f, 0.35f}, alphaMultiply(), kBlack);
    }
    const RenderTargetGuard target(renderer_, haze_.get());
    SDL_RenderTexture(renderer_, scratch_.get(), nullptr, &all);
}

// --- Its colours -------------------------------------------------------------------------------------------

void ShroudHaze2D::Layers::drawPattern() {
    const HazeLook& look = *look_;
    const float m = look.wind[2] * kStormTime, detail = look.mid[3], wx = look.wind[0], wy = look.wind[1];
    // As look.wind[3] goes from 1.2 to 3, the fine layers weaken: q falls to 0.65 and v to 0.4.
    const float far = smoothstep((look.wind[3] - 1.2f) / 1.8f), q = 1 - 0.35f * far, v = 1 - 0.6f * far;
    const auto each = [](const auto& make) { return Rgb{make(0), make(1), make(2)}; };
    // The base is tinted the opposite way to look.warm: 0.8 gives 1.04. Dividing by it below makes
    // full patches end at exactly mid * warm.
    const Rgb cool = each([&](std::size_t i) { return 1 + (1 - look.warm[i]) * 0.2f; });
    const auto brightest = [](const Rgb& c) { return std::max({c[0], c[1], c[2]}); };
    const auto grey = [](float c, float alpha) { return SDL_FColor{c, c, c, alpha}; };
    const SDL_BlendMode times = SDL_BLENDMODE_MUL;

    // Added to the black that drawCoverage left, so this sets the base colour and keeps the alpha.
    SDL_SetRenderDrawBlendMode(renderer_, SDL_BLENDMODE_ADD);
    SDL_SetRenderDrawColorFloat(renderer_, look.mid[0] * cool[0], look.mid[1] * cool[1],
                                look.mid[2] * cool[2], 1);
    SDL_RenderFillRect(renderer_, &work_);
    // A layer that multiplies leads from 1 to a factor: colour factor - 1 + alpha, with the alpha as given.
    if (!software_) {
        const Rgb factor = each([&](std::size_t i) { return look.warm[i] / cool[i]; });
        // Lifts the smallest colour to zero, since a colour cannot be negative: a factor of 0.7
        // becomes colour 0 with alpha 0.3, and 0 + 1 - 0.3 is 0.7 again.
        const float e = std::max(1 - std::min({factor[0], factor[1], factor[2]}), 0.0f);
        lay({softMask_.get(), wx, wy, 2048, 2048, 3.5f * m}, times,
            {factor[0] - 1 + e, factor[1] - 1 + e, factor[2] - 1 + e, e});
    }
    const Rgb fold = each([&](std::size_t i) {
        return 1.15f * std::max(1 - look.lo[i] / std::max(look.mid[i], 0.001f), 0.0f);
    });
    // Alpha is shared by the three channels, so it takes the deepest fold and the colour gives
    // back what a channel should lose less. Each channel is multiplied by 1 - dark * fold.
    const float deepest = brightest(fold);
    lay({reliefShade_.get(), wx, wy, 4096, 4096, 3.5f * m}, times,
        {deepest - fold[0], deepest - fold[1], deepest - fold[2], deepest});
    // Added after the shade, so full light brings the base up by the step from mid to hi without
    // being darkened.
    const Rgb top = each([&](std::size_t i) { return std::max(look.hi[i] - look.mid[i], 0.0f); });
    lay({reliefLit_.get(), wx, wy, 4096, 4096, 3.5f * m}, SDL_BLENDMODE_ADD, {top[0], top[1], top[2], 1});
    if (!software_) {
        const Rgb fine = each([&](std::size_t i) {
            return q * 0.85f * std::clamp(look.hi[i] / std::max(look.mid[i], 0.001f) - 1, 0.0f, 1.0f);
        });
        float depth = 0;
        // Darkening goes through the single alpha, so the three channels share their average drop;
        // brightening above keeps its own value for each.
        for (std::size_t i = 0; i < 3; ++i) depth += (1 - look.lo[i] / std::max(look.mid[i], 0.001f)) / 3;
        lay({fineRelief_.get(), 0.9397f, 0.342f, 760, 760, 8 * m, 0.41f, 0.23f}, times,
            {fine[0], fine[1], fine[2], q * 0.85f * depth});
        const auto grain = [&](float period, float x, float y, float drift, float u, float w,
                               float strength) {
            lay({level(grain_, period, look), x, y, period, period, drift, u, w}, times,
                grey(strength, strength));
        };
        grain(430, 0.766f, 0.6428f, 18 * m, 0.97f, 0.16f, 0.05f * detail);
        grain(150, 0.766f, 0.6428f, 13 * m, 0.41f, 0.13f, 0.1f * detail * v);
        grain(62, 0.9397f, 0.342f, 13 * m, 0.07f, 0.59f, 0.12f * detail * v);
        lay({level(specks_, 150, look), wx, wy, 150, 150, 13 * m, 0.13f, 0.71f}, times,
            grey(1 - 0.24f * detail * v, 1));
        lay({level(specks_, 210, look), wx, wy, 210, 210, 21 * m, 0.57f, 0.29f}, times,
            grey(1 - 0.15f * detail * v, 1));
        lay({streaks_.get(), wx, wy, 3000, 5200, 70 * m}, times, grey(0.94f, 1));
    }
    if (look.flash[3] > 0.002f) {
        // flash[2] is the radius in map units, and the glow texture is stretched to twice that
        // around the centre. It comes after the multiplying layers so that they do not dim it.
        const float reach = look.flash[2] * scale_;
        const SDL_FRect place{map_.x + look.flash[0] * scale_ - reach,
                              map_.y + look.flash[1] * scale_ - reach, 2 * reach, 2 * reach};
        const TextureStateGuard state(glow_.get());
        SDL_SetTextureBlendMode(glow_.get(), SDL_BLENDMODE_ADD);
        SDL_SetTextureColorModFloat(glow_.get(), look.flashCol[0] * look.flash[3],
                                    look.flashCol[1] * look.flash[3], look.flashCol[2] * look.flash[3]);
        SDL_RenderTexture(renderer_, glow_.get(), nullptr, &place);
    }
    // Comes last because it mixes by the finished alpha: thin dust takes on the paler veil colour,
    // dense dust keeps its pattern. Without the blend mode the fill would paint over everything,
    // so it is left out.
    if (software_ || !SDL_SetRenderDrawBlendMode(renderer_, veilMix())) return;
    const Rgb veil = each([&](std::size_t i) { return std::lerp(look.mid[i], look.hi[i], 0.4f); });
    SDL_SetRenderDrawColorFloat(renderer_, veil[0], veil[1], veil[2], 1);
    SDL_RenderFillRect(renderer_, &work_);
}

} // namespace vyr::render
