// Draws the lamps over the finished scene. Light multiplies: what is dark stays dark, what is there gets
// brighter.
#include "render/battlefield/noise.h"
#include "render/battlefield/scene_lights.h"

#include <algorithm>
#include <cmath>

namespace vyr::render {

namespace {

constexpr int kSide = 128; // of a light's picture

// r2 is the squared distance from the middle of the picture, so the light reaches 0 at r = 0.5,
// just at the sides, and max cuts off the corners. Squaring makes the slope end at 0 as well,
// which leaves no visible rim. At r = 0.25, r2 is 0.0625, fall 0.75 and the result 0.5625.
float poolLight(float u, float v) {
    const float r2 = (u - 0.5f) * (u - 0.5f) + (v - 0.5f) * (v - 0.5f);
    const float fall = std::max(0.0f, 1 - 4 * r2);
    return fall * fall;
}

// Along the beam, and across it
float coneLight(float along, float across) {
    // 0 on the axis, 1 at both long sides of the picture.
    const float side = 2 * std::abs(across - 0.5f);
    // The rim lies where side equals along, so the cone opens from a point. The light ramps up
    // over the first 8% of the length and has died away at the end. The lower bound keeps the
    // division from meeting a zero at the tip.
    return std::min(1.0f, along / 0.08f) * (1 - along * along) *
           smoothstep((1 - side / std::max(0.001f, along)) / 0.45f) * (0.6f + 0.4f * (1 - along));
}

// The added 0.06 gives the beam some width right at its start. o is 1 at the rim, where exp(-3.2)
// is about 0.0408: subtracting that brings the rim to 0, and 1.0425 lifts the axis back to 1.
float beamLight(float along, float across) {
    const float o = 2 * std::abs(across - 0.5f) / std::max(0.001f, along + 0.06f);
    const float core = std::max(0.0f, std::exp(-3.2f * std::min(o * o, 1.0f)) - 0.0408f) * 1.0425f;
    return std::min(1.0f, along / 0.03f) / (1 + along * along / 0.3f) * std::max(0.0f, 1 - along * along) *
           core;
}

// A narrow core in a wide, faint halo. The middle comes to 1.45, which makeTexture cuts to 1; half
// way out the core is nearly gone and the halo gives 0.45 * 0.25 = 0.11.
float flareLight(float u, float v) {
    const float r = 2 * std::hypot(u - 0.5f, v - 0.5f), halo = std::max(0.0f, 1 - r);
    return std::exp(-28 * r * r) + 0.45f * halo * halo;
}

// Smooth noise of so many cells along and across; its right end meets its left one.
float dustGrain(float along, float across, int cellsAlong, int cellsAcross, std::uint32_t saltAlong,
                std::uint32_t saltAcross) {
    // Both inputs must not be negative, as the casts below cut towards zero instead of rounding
    // down.
    const float x = along * static_cast<float>(cellsAlong), y = across * static_cast<float>(cellsAcross);
    const int i = static_cast<int>(x), j = static_cast<int>(y);
    // The value of a grid point comes from a hash of its place, so neighbouring cells agree on
    // their shared corners. The modulo makes column cellsAlong equal to column 0, which closes the
    // seam; rows don't wrap.
    const auto at = [&](int column, int row) {
        std::uint32_t h = (static_cast<std::uint32_t>(column % cellsAlong) * 0x8DA6B343u + saltAlong) ^
                          (static_cast<std::uint32_t>(row) * 0xD8163841u + saltAcross);
        h = (h ^ h >> 13) * 0x2C1B3C6Du;
        return static_cast<float>((h ^ h >> 15) & 0xFFFF) / 65535;
    };
    const float fx = smoothstep(x - static_cast<float>(i)), fy = smoothstep(y - static_cast<float>(j));
    return std::lerp(std::lerp(at(i, j), at(i + 1, j), fx), std::lerp(at(i, j + 1), at(i + 1, j + 1), fx),
                     fy);
}

// The margin keeps a light whose centre is off the screen but whose reach may still touch it.
bool outside(SDL_FPoint at, float reach, int w, int h) {
    return at.x < -reach || at.y < -reach || at.x > static_cast<float>(w) + reach ||
           at.y > static_cast<float>(h) + reach;
}

} // namespace

// Samples `value` at the texel centres. With onLight the texture multiplies what is below it,
// otherwise it adds to it. Returns null if the texture can't be created, and drawBatch then skips
// its batch.
TexturePtr SceneLights::makeTexture(float (*value)(float u, float v), bool onLight) {
    TexturePtr texture(
        SDL_CreateTexture(renderer_, SDL_PIXELFORMAT_ARGB8888, SDL_TEXTUREACCESS_STATIC, kSide, kSide));
    if (!texture) return nullptr;
    std::vector<std::uint32_t> pixels;
    for (int y = 0; y < kSide; ++y)
        for (int x = 0; x < kSide; ++x)
            pixels.push_back(0x01010101u * static_cast<std::uint32_t>(std::lround(
                                               255 * std::clamp(value((static_cast<float>(x) + 0.5f) / kSide,
                                                                      (static_cast<float>(y) + 0.5f) / kSide),
                                                                0.0f, 1.0f))));
    uploadTextureLogged(texture.get(), pixels.data(), kSide, kSide, "light");
    SDL_SetTextureScaleMode(texture.get(), SDL_SCALEMODE_LINEAR);
    // Source times destination plus destination gives scene * (1 + light), and the target's alpha
    // stays as it is.
    static const SDL_BlendMode kLight =
        SDL_ComposeCustomBlendMode(SDL_BLENDFACTOR_DST_COLOR, SDL_BLENDFACTOR_ONE, SDL_BLENDOPERATION_ADD,
                                   SDL_BLENDFACTOR_ZERO, SDL_BLENDFACTOR_ONE, SDL_BLENDOPERATION_ADD);
    if (onLight && SDL_SetTextureBlendMode(texture.get(), kLight)) return texture;
    // The renderer refused the custom mode. draw2D reads this flag to choose weaker, single-pass
    // light for the additive mode set below.
    if (onLight) multiplies_ = false;
    SDL_SetTextureBlendMode(texture.get(), SDL_BLENDMODE_ADD);
    return texture;
}

void SceneLights::makeTextures() {
    if (!renderer_) return;
    poolTexture_ = makeTexture(poolLight, true);
    coneTexture_ = makeTexture(coneLight, true);
    beamTexture_ = makeTexture(beamLight, true);
    // A flare glows by itself, so it has to add: multiplying would leave it invisible over black.
    flareTexture_ = makeTexture(flareLight, false);
    makeShaftTexture();
}

void SceneLights::makeShaftTexture() {
    // The picture holds the same 128 columns twice. dustGrain closes on itself after one repeat,
    // so neither the middle nor the two ends show a seam.
    constexpr int kWidth = 256, kHeight = 64, kRepeat = 128;
    shaftTexture_.reset(
        SDL_CreateTexture(renderer_, SDL_PIXELFORMAT_ARGB8888, SDL_TEXTUREACCESS_STATIC, kWidth, kHeight));
    if (!shaftTexture_) return;
    std::vector<std::uint32_t> pixels;
    for (int y = 0; y < kHeight; ++y)
        for (int x = 0; x < kWidth; ++x) {
            const float along = (static_cast<float>(x % kRepeat) + 0.5f) / kRepeat,
                        across = (static_cast<float>(y) + 0.5f) / kHeight, b = 2 * across - 1;
            // b runs from -1 to 1 across the shaft. The exponential still leaves about 0.011 at
            // the rim; the first factor takes that to 0.
            const float profile = std::max(0.0f, 1 - b * b * b * b) * std::exp(-4.5f * b * b);
            // Fine and coarse dust over a base of 0.74, from 0.74 to 1.04 in all; the clamp below
            // cuts what exceeds 1.
            const float grain = 0.74f + 0.1f * dustGrain(along, across, 16, 22, 0xF89B7692u, 0xDC53340Eu) +
                                0.2f * dustGrain(along, across, 3, 9, 0x7C4DBB49u, 0xEE299A07u);
            const long alpha = std::lround(255 * std::clamp(grain * profile, 0.0f, 1.0f));
            // White with the shape in alpha, which the additive mode multiplies into the colour.
            pixels.push_back(static_cast<std::uint32_t>(alpha) << 24 | 0xffffffu);
        }
    uploadTextureLogged(shaftTexture_.get(), pixels.data(), kWidth, kHeight, "light");
    SDL_SetTextureScaleMode(shaftTexture_.get(), SDL_SCALEMODE_LINEAR);
    SDL_SetTextureBlendMode(shaftTexture_.get(), SDL_BLENDMODE_ADD);
}

void SceneLights::Batch::clear() {
    vertices.clear();
    indices.clear();
}

// The corners must come in the order of kCorners: u runs from corner 0 to 1, v from corner 0 to 3.
// Several copies blend the same quad over itself, so a multiplying light c gives (1 + c) to the
// power of copies. Zero copies add nothing.
void SceneLights::Batch::add(const Quad& quad, SDL_FColor colour, int copies) {
    static constexpr SDL_FPoint kCorners[4] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
    for (; copies > 0; --copies) {
        // Indices count from the start of the whole batch, so they are shifted by the vertices
        // already there.
        const int q = static_cast<int>(vertices.size());
        for (int i = 0; i < 4; ++i) vertices.push_back({quad[i], colour, kCorners[i]});
        for (const int i : {0, 1, 2, 0, 2, 3}) indices.push_back(q + i);
    }
}

// The ground is seen at a slant, so a round pool of light is an ellipse.
SceneLights::Quad SceneLights::poolQuad(const Lamp& lamp, const Camera& camera) {
    const float x = camera.exactX(lamp.x), y = camera.exactY(lamp.y);
    // The whole reach is the width of the pool: a reach of 200 at zoom 1 gives w = 100 and h = 86.
    const float w = lamp.reach * camera.zoom / 2, h = 0.86f * w;
    return {{{x - w, y - h}, {x + w, y - h}, {x + w, y + h}, {x - w, y + h}}};
}

SceneLights::Quad SceneLights::coneQuad(const Lamp& lamp, const Camera& camera) const {
    // Without a beam texture a cold lamp falls back to the cone. draw2D makes the same test to
    // pick the batch, and the two must agree or the shape is stretched over the wrong quad.
    const bool beam = lamp.cold && beamTexture_;
    const float x = camera.exactX(lamp.x);
    const float y = camera.exactY(lamp.y) - (beam ? lamp.height * camera.zoom / 2 : 0);
    // spread is half the opening angle in radians, and side half the width at the far end.
    const float reach = lamp.reach * camera.zoom, side = reach * std::tan((beam ? 1.5f : 1) * lamp.spread);
    const float endX = x + lamp.dirX * reach, endY = y + lamp.dirY * reach;
    // The direction turned by a right angle. The quad is a rectangle, as wide at the lamp as at
    // its end; the narrowing is in the texture.
    const float sideX = -lamp.dirY * side, sideY = lamp.dirX * side;
    return {{{x - sideX, y - sideY},
             {endX - sideX, endY - sideY},
             {endX + sideX, endY + sideY},
             {x + sideX, y + sideY}}};
}

SceneLights::Quad SceneLights::flareQuad(const Flare& flare, const Camera& camera) {
    const float x = camera.exactX(flare.x), y = camera.exactY(flare.y - flare.height);
    // Keeps a flare at least 5 pixels wide when zoomed out. draw2D uses the same bound to skip
    // flares off the screen.
    const float s = std::max(2.5f, flare.size * camera.zoom);
    return {{{x - s, y - s}, {x + s, y - s}, {x + s, y + s}, {x - s, y + s}}};
}

void SceneLights::drawBatch(Batch& batch, SDL_Texture* texture, bool additive) {
    if (batch.indices.empty() || !texture) return;
    // Cones and beams are drawn twice from one texture, first in its own mode and then additively,
    // so the mode set here must not outlast the call.
    const TextureStateGuard guard(texture);
    if (additive) SDL_SetTextureBlendMode(texture, SDL_BLENDMODE_ADD);
    SDL_RenderGeometry(renderer_, texture, batch.vertices.data(), static_cast<int>(batch.vertices.size()),
                       batch.indices.data(), static_cast<int>(batch.indices.size()));
}

// Gathers the visible lights into one batch per texture and blend mode, then draws each batch with
// a single call.
void SceneLights::draw2D(const Camera& camera, int w, int h, Which which) {
    if (!renderer_ || (lights.empty() && flares.empty())) return;
    const auto admits = [&](bool airborne) {
        return which == Which::All || airborne == (which == Which::Air);
    };
    for (Batch* batch : {&pools_, &cones_, &coneGlare_, &beams_, &beamGlare_, &flareBatch_}) batch->clear();
    for (const Lamp& lamp : lights) {
        if (!admits(lamp.airborne) ||
            outside({camera.exactX(lamp.x), camera.exactY(lamp.y)}, lamp.reach * camera.zoom, w, h))
            continue;
        const float intensity = std::min(lamp.intensity, 1.0f);
        // Full white light in a pool raises the scene to 2.6 times its brightness when
        // multiplying.
        const float strength = intensity * (multiplies_ ? 1.6f : 0.7f) * (lamp.shape == 0 ? 1 : 0.7f);
        Rgb colour{strength * lamp.red * gain[0], strength * lamp.green * gain[1],
                   strength * lamp.blue * gain[2]};
        // More than doubling the scene takes several passes.
        const float brightest = std::max({colour[0], colour[1], colour[2]});
        // A vertex colour ends at 1, so one pass can at most double the scene, two give 4 times
        // and three 8 times, which is a channel of 1, 3 and 7.
        const int passes = !multiplies_ || brightest <= 1 ? 1 : brightest <= 3 ? 2 : 3;
        // Takes the root so that the passes together give 1 + channel: 1.6 in two passes becomes
        // sqrt(2.6) - 1 = 0.61 for each. Weaker channels share the pass count of the brightest, or
        // the hue would shift.
        for (float& channel : colour)
            channel = std::min(
                1.0f, passes == 1
                          ? channel
                          : std::pow(std::min(7.0f, channel) + 1, 1 / static_cast<float>(passes)) - 1);
        const SDL_FColor light{colour[0], colour[1], colour[2], 1};
        if (lamp.shape == 0) {
            pools_.add(poolQuad(lamp, camera), light, passes);
            continue;
        }
        const bool beam = lamp.cold && beamTexture_;
        // A little additive light along the same quad lets the ray itself show over dark ground,
        // which multiplying can't brighten.
        const float glare = (beam ? 0.36f : 0.16f) * intensity;
        const Quad quad = coneQuad(lamp, camera);
        (beam ? beams_ : cones_).add(quad, light, passes);
        (beam ? beamGlare_ : coneGlare_)
            .add(quad, {glare * lamp.red, glare * lamp.green, glare * lamp.blue, 1});
    }
    for (const Flare& flare : flares) {
        const float size = std::max(2.5f, flare.size * camera.zoom);
        if (!admits(flare.airborne) ||
            outside({camera.exactX(flare.x), camera.exactY(flare.y - flare.height)}, size, w, h))
            continue;
        const float k = std::min(flare.intensity, 1.0f);
        flareBatch_.add(flareQuad(flare, camera), {k * flare.red, k * flare.green, k * flare.blue, 1});
    }
    // Flares come last, so none of these lamps multiplies them.
    drawBatch(pools_, poolTexture_.get(), false);
    drawBatch(cones_, coneTexture_.get(), false);
    drawBatch(coneGlare_, coneTexture_.get(), true);
    drawBatch(beams_, beamTexture_.get(), false);
    drawBatch(beamGlare_, beamTexture_.get(), true);
    drawBatch(flareBatch_, flareTexture_.get(), false);
}

// Appends the screen boxes of the quads draw2D would use, without clearing `out`. Boxes may
// overlap, and intensity plays no part: a lamp at 0 still gives one.
void SceneLights::screenRects2D(const Camera& camera, int w, int h, bool airborne,
                                std::vector<SDL_FRect>& out) const {
    const auto add = [&](const Quad& quad) {
        float x0 = quad[0].x, x1 = x0, y0 = quad[0].y, y1 = y0;
        for (const SDL_FPoint& p : quad) {
            x0 = std::min(x0, p.x);
            x1 = std::max(x1, p.x);
            y0 = std::min(y0, p.y);
            y1 = std::max(y1, p.y);
        }
        x0 = std::max(x0, 0.0f);
        y0 = std::max(y0, 0.0f);
        x1 = std::min(x1, static_cast<float>(w));
        y1 = std::min(y1, static_cast<float>(h));
        // A quad wholly outside ends up with its sides crossed by the clipping, for example x0 = 0
        // and x1 = -20, and is dropped.
        if (x0 < x1 && y0 < y1) out.push_back({x0, y0, x1 - x0, y1 - y0});
    };
    for (const Lamp& lamp : lights)
        if (lamp.airborne == airborne) add(lamp.shape == 0 ? poolQuad(lamp, camera) : coneQuad(lamp, camera));
    for (const Flare& flare : flares)
        if (flare.airborne == airborne) add(flareQuad(flare, camera));
}

} // namespace vyr::render
