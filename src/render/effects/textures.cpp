// The pictures of all particles, painted when the effects start: one strip of square cells, and the vignette.
#include "render/effects/effect_maths.h"
#include "render/effects/effects.h"

#include <array>
#include <cmath>
#include <functional>
#include <future>
#include <vector>

namespace vyr::render {

using fx::clamp01;

namespace {

// The order of the Tex values fixes the strip: paintCell turns a cell number into a Tex and
// texRect turns a Tex back into a place. A value added before Count widens the strip by one cell,
// which stays transparent until paint has a case for it.
constexpr int kCell = 128, kCells = static_cast<int>(Tex::Count), kVignette = 256;

// All four run from 0 to 1, and paintCell scales them to 255. Braces with a single number give
// white at that alpha, which is how the plain cells in paint are written.
struct Shade {
    float alpha = 0;
    float red = 1, green = 1, blue = 1;
};
constexpr Shade grey(float alpha, float value) {
    return {alpha, value, value, value};
}

float noise(float x, float y, int seed) {
    return fx::valueNoise(x, y, static_cast<std::uint32_t>(seed));
}
float square(float value) {
    return value * value;
}
// 1 at distance 0 and about 0.37 at one width. The square makes the sign of the distance
// irrelevant.
float bell(float distance, float width) {
    return std::exp(-square(distance / width));
}

Shade flash(float x, float y) {
    struct Spike {
        float length, dx, dy;
    };
    // Length, then a direction of length 1, so along and across below come out in cell units
    // without another division.
    static constexpr Spike kSpikes[] = {{0.62f, 0.73168886f, 0.6816388f},
                                        {0.62f, 0.73168886f, -0.6816388f},
                                        {0.32f, -0.029199546f, 0.9995736f},
                                        {0.32f, -0.029199546f, -0.9995736f}};
    // The bright core and the roots of the spikes lie at x = -0.62, not in the middle of the cell.
    const float p = x + 0.62f;
    float spikes = 0;
    for (const auto& [length, dx, dy] : kSpikes) {
        const float along = p * dx + y * dy, across = p * dy - y * dx;
        // Behind the root, along is negative and the clamp would give full strength, so the test
        // keeps each spike from running on backwards.
        if (along > 0) spikes += std::exp(-520 * square(across)) * clamp01(1 - along / length);
    }
    // m goes from 0 at the left edge to 1 at the right, while the cone's spread q opens from 0.1
    // to 0.52. The max below keeps the base of the power from going negative, which would give
    // NaN.
    const float m = (x + 1) / 2, q = 0.42f * m + 0.1f;
    const float cone =
        clamp01(m / 0.06f) * std::pow(std::max(1 - m, 0.0f), 1.25f) * std::exp(-2.2f * square(y) / square(q));
    const float core = std::exp(-(26 * square(p) + 34 * square(y)));
    return {clamp01(0.7f * spikes + core + cone)};
}

// `other` shifts both the noise coordinates and the seeds, so 0 and 40 give two tongues of the
// same build with different edges and sway.
Shade flame(float x, float y, int other) {
    struct Stop {
        float at, red, green, blue;
    };
    static constexpr Stop kRamp[] = {{0, 0.42f, 0.06f, 0.02f}, {0.22f, 0.78f, 0.18f, 0.03f},
                                     {0.45f, 1, 0.46f, 0.07f}, {0.68f, 1, 0.72f, 0.24f},
                                     {0.86f, 1, 0.92f, 0.62f}, {1, 1, 0.98f, 0.88f}};
    const auto o = static_cast<float>(other);
    const float f = clamp01((x + 0.82f) / 1.74f); // from the tail to the tip
    // The factor f holds the tail still and lets the sway grow towards the tip.
    const float sway = 0.55f * (noise(2.6f * f + 3 + o, 1.7f, 151 + other) - 0.5f) * f;
    const float n = 0.6f * noise(4 * x + 5 + o, 4 * y + 2, 157 + other) +
                    0.4f * noise(9 * x + 1, 9 * y + 7 + o, 163 + other);
    float width = (0.36f * n + 0.82f) * 0.58f * std::pow(1 - f, 0.62f);
    // Left of -0.62 the width follows a quarter ellipse down to nothing at -0.92, so the tail ends
    // round instead of cut off.
    if (x < -0.62f) width *= std::sqrt(std::max(1 - square((-0.62f - x) / 0.3f), 0.0f));
    // 1 on the swaying middle line, 0 on the outline and negative outside. At the tip the width
    // reaches 0, hence the test before the division.
    const float across = width > 0.001f ? 1 - std::abs(y - sway) / width : 0;
    const float heat = clamp01((1.15f - 1.05f * f) * across + 0.12f * (n - 0.5f));
    // Finds the upper of the two stops around the heat. Heat 0.5 stops at i = 3, between 0.45 and
    // 0.68, so t is about 0.22 and green about 0.52. Starting at 1 and ending at the last stop
    // keeps both indices inside the ramp.
    std::size_t i = 1;
    while (i + 1 < std::size(kRamp) && heat > kRamp[i].at) ++i;
    const Stop &a = kRamp[i - 1], &b = kRamp[i];
    const float t = (heat - a.at) / (b.at - a.at);
    return {smoothstep(across / 0.55f) * clamp01(3.2f * (1 - f) + 0.15f), std::lerp(a.red, b.red, t),
            std::lerp(a.green, b.green, t), std::lerp(a.blue, b.blue, t)};
}

Shade splash(float x, float y, float radius) {
    const float n = 0.6f * noise(3 * x + 11, 3 * y + 4, 101) + 0.4f * noise(7 * x + 2, 7 * y + 13, 103);
    const float angle = std::atan2(y, x);
    // Five arms, bent by noise. The max flattens the negative half of each sine wave, and the
    // third power makes what remains narrow.
    const float lobe =
        std::pow(std::max(std::sin(5 * angle + 3 * noise(1.5f * angle, 0.5f, 107)), 0.0f), 3.0f);
    const float edge = clamp01(2.2f * (1 - radius / (0.1f * lobe + 0.3f * n + 0.58f)));
    return {clamp01((0.45f * noise(14 * x, 14 * y, 109) + 0.7f) * square(edge))};
}

Shade rock(float x, float y, float radius) {
    const float size =
        0.78f + 0.16f * (0.6f * noise(3 * x + 17, 3 * y + 5, 131) + 0.4f * noise(6 * x + 3, 6 * y + 19, 137));
    // Distance measured against the uneven outline, so 1 is the rim whatever the noise made of the
    // size.
    const float r = radius / size;
    // Past the rim the root below would be of a negative number. The transparent pixels are dark
    // grey rather than white because linear scaling mixes them into the rim.
    if (r >= 1) return grey(0, 0.25f);
    // Shaded like a ball: the root is the height of its surface, and the x and y terms brighten
    // the upper left, as y runs downwards.
    const float light = std::clamp(
        0.45f + 0.65f * (0.67f * std::sqrt(1 - square(r)) - 0.5f * x / size - 0.55f * y / size), 0.25f, 1.0f);
    return grey(clamp01(6 * (1 - r)), (0.3f * noise(16 * x, 16 * y, 139) + 0.85f) * light);
}

// (x, y) runs from -1 to 1, downwards; `g` is the distance from the middle.
Shade paint(Tex tex, float x, float y, float g) {
    switch (tex) {
    case Tex::Dot: return {clamp01(4 * (1 - g)) * std::exp(-4.5f * square(g))};
    case Tex::Light: {
        // The falloff of Dot, but in the grey as well as in alpha, so the colour darkens towards
        // the rim too.
        const float a = clamp01(4 * (1 - g)) * std::exp(-4.5f * square(g));
        return grey(a, a);
    }
    case Tex::Smoke: {
        const float n = 0.55f * noise(2.5f * x + 7, 2.5f * y + 3, 11) +
                        0.3f * noise(5 * x + 1, 5 * y + 9, 23) + 0.15f * noise(10 * x, 10 * y, 37);
        // The noise moves the outline in and out: b reaches 0 where 0.5 * d + g is 1, not on an
        // exact circle.
        const float d = n - 0.5f, b = clamp01(1 - (0.5f * d + g));
        return grey((0.5f * n + 0.65f) * std::pow(b, 1.4f), 0.15f * d + 0.75f + 0.25f * (1 - (y + 1) / 2));
    }
    case Tex::DenseSmoke: {
        const float n = 0.5f * noise(2 * x + 3, 2 * y + 8, 71) + 0.3f * noise(4 * x + 9, 4 * y + 1, 73) +
                        0.2f * noise(8 * x + 5, 8 * y + 6, 79);
        const float d = n - 0.5f, b = clamp01(1 - (0.7f * d + g));
        return grey((0.6f * n + 0.55f) * std::pow(b, 1.8f), 0.12f * (1 - (y + 1) / 2) + 0.3f * d + 0.82f);
    }
    case Tex::Glow: return {std::exp(-22 * square(g)) + 0.35f * std::exp(-5 * square(g))};
    case Tex::Chunk: {
        const float angle = std::atan2(y, x);
        // Whole multiples of the angle make the outline close where atan2 jumps from pi to -pi.
        const float edge = 0.55f + 0.18f * std::sin(3 * angle + 1.1f) + 0.1f * std::sin(5 * angle + 0.3f);
        const float light = 0.3f - 0.7f * (x + y);
        return grey(g < edge ? 1 : clamp01(1 - 12 * (g - edge)), 0.6f + 0.4f * clamp01(light));
    }
    case Tex::Blob: {
        const float m = clamp01(1 - g * (0.4f * noise(3 * x + 5, 3 * y + 2, 51) + 0.9f));
        return {(1.4f - 0.4f * m) * square(m)};
    }
    case Tex::Ring: return {bell(g - 0.72f, 0.12f)};
    case Tex::Print: return {clamp01(3 * (1 - std::abs(x))) * clamp01(2.5f * (1 - std::abs(y)))};
    case Tex::ShockRing:
        // Both sides peak at 0.8, but the outer falls off more than twice as fast; the last term
        // leaves a faint film inside the ring.
        return {g > 0.8f ? bell(g - 0.8f, 0.06f) : bell(0.8f - g, 0.14f) + 0.07f * clamp01(3 * (0.8f - g))};
    case Tex::Arc: {
        const float k = g > 0.82f ? (g - 0.82f) / 0.05f : (0.82f - g) / 0.2f;
        // x / g is the cosine of the angle from the right. The arc begins at 0.42, about 65
        // degrees away, and is full from 0.82, about 35 degrees. In the very middle there is no
        // angle to divide for.
        return {g > 0 ? smoothstep((x / g - 0.42f) / 0.4f) * std::exp(-square(k)) : 0};
    }
    case Tex::Beam: return {0.85f * std::exp(-9 * square(y)) + 0.15f * std::exp(-2.5f * square(y))};
    case Tex::Fireball: {
        const float n = 0.45f * noise(3 * x + 4, 3 * y + 1, 91) + 0.33f * noise(6 * x + 2, 6 * y + 7, 93) +
                        0.22f * noise(12 * x + 3, 12 * y + 5, 97);
        const float edge = (1 - ((n - 0.5f) * 0.75f + g)) / 0.3f, b = std::max(1 - 1.15f * g, 0.0f);
        return grey(smoothstep(edge) * clamp01(0.6f * n + 0.62f),
                    clamp01(0.38f + (0.55f * n + 0.7f) * 0.62f * std::pow(b, 0.75f)));
    }
    case Tex::MuzzleFlash: return flash(x, y);
    case Tex::Tracer:
        return {clamp01(square((x + 1) / 2) * std::exp(-16 * square(y)) +
                        0.8f * std::exp(-(70 * square(x - 0.82f) + 40 * square(y))))};
    case Tex::Slab: {
        // Distance to a box of 0.55 by 0.12. The outline lies 0.3 outside it, which rounds the
        // corners and makes the slab reach 0.85 by 0.42; alpha is one half exactly there.
        const float dx = std::max(std::abs(x) - 0.55f, 0.0f), dy = std::max(std::abs(y) - 0.12f, 0.0f);
        return grey(clamp01(0.5f - 14 * (std::hypot(dx, dy) - 0.3f)),
                    std::clamp(0.18f * std::exp(-30 * square(y + 0.2f)) + 0.72f - 0.45f * y, 0.3f, 1.0f));
    }
    case Tex::Splash: return splash(x, y, g);
    case Tex::ThinRing:
        return {clamp01(bell(g - 0.86f, 0.035f) + (g < 0.86f ? 0.3f * bell(0.86f - g, 0.16f) : 0))};
    case Tex::Rock: return rock(x, y, g);
    case Tex::FlameTongue: return flame(x, y, 0);
    case Tex::FlameTongue2: return flame(x, y, 40);
    case Tex::Count: break;
    }
    return {};
}

// `pixels` must hold w * h colours, row by row. If SDL cannot create the texture the result is
// null. Linear scaling reads neighbouring pixels, which is why the cells have unpainted borders.
TexturePtr staticTexture(SDL_Renderer* renderer, const std::vector<Colour>& pixels, int w, int h) {
    TexturePtr texture(SDL_CreateTexture(renderer, SDL_PIXELFORMAT_ABGR8888, SDL_TEXTUREACCESS_STATIC, w, h));
    if (!texture) return nullptr;
    uploadTexture(texture.get(), pixels.data(), w, h);
    SDL_SetTextureScaleMode(texture.get(), SDL_SCALEMODE_LINEAR);
    SDL_SetTextureBlendMode(texture.get(), SDL_BLENDMODE_BLEND);
    return texture;
}

// Writes only inside its own cell, so several of these can run at once on one vector, provided
// nobody resizes it meanwhile.
void paintCell(std::vector<Colour>& pixels, int cell) {
    // Takes the middle of the pixel: 0 becomes -0.992 and 127 becomes 0.992, so neither the edge
    // nor exactly 0 occurs.
    const auto place = [](int i) { return 2 * (static_cast<float>(i) + 0.5f) / kCell - 1; };
    const auto tex = static_cast<Tex>(cell);
    for (int row = 1; row < kCell - 1; ++row) {
        for (int column = 0; column < kCell; ++column) {
            // The outer columns stay empty as a border to the next cell. A beam does not change
            // along x, so it is painted to both ends; otherwise it would fade out there.
            if ((column == 0 || column == kCell - 1) && tex != Tex::Beam) continue;
            const float x = place(column), y = place(row);
            const Shade shade = paint(tex, x, y, std::hypot(x, y));
            pixels[static_cast<std::size_t>((row * kCells + cell) * kCell + column)] =
                fx::colourOf(shade.red * 255 + 0.5f, shade.green * 255 + 0.5f, shade.blue * 255 + 0.5f,
                             shade.alpha * 255 + 0.5f);
        }
    }
}

// The same in every game.
const std::vector<Colour>& strip() {
    // Built on the first call and kept, so calling buildTextures again only uploads the strip.
    static const std::vector<Colour> pixels = [] {
        std::vector<Colour> all(static_cast<std::size_t>(kCell * kCells * kCell));
        // Declared after `all`, so it is destroyed first: if one painter throws, the other futures
        // still wait for their threads before the pixels go.
        std::vector<std::future<void>> painters;
        for (int cell = 0; cell < kCells; ++cell)
            painters.push_back(std::async(std::launch::async, paintCell, std::ref(all), cell));
        // Waits for each painter and passes on what it threw; the vector may only be returned
        // after that.
        for (std::future<void>& painter : painters) painter.get();
        return all;
    }();
    return pixels;
}

} // namespace

void Effects::buildTextures() {
    texture_ = staticTexture(renderer_, strip(), kCell * kCells, kCell);

    std::vector<Colour> vignette;
    vignette.reserve(kVignette * kVignette);
    for (int row = 0; row < kVignette; ++row) {
        for (int column = 0; column < kVignette; ++column) {
            const float x = 2 * (static_cast<float>(column) + 0.5f) / kVignette - 1,
                        y = 2 * (static_cast<float>(row) + 0.5f) / kVignette - 1;
            // Clear up to 0.55 from the middle, then darker with the square. The 0.8 weakens the
            // sides: alpha is about 22 there, 37 at top and bottom and 116 in the corners.
            const float k = clamp01((std::sqrt(0.8f * square(x) + square(y)) - 0.55f) / 0.9f);
            vignette.push_back(fx::colourOf(0, 0, 0, 150 * square(k)));
        }
    }
    postTexture_ = staticTexture(renderer_, vignette, kVignette, kVignette);
}

// Gives fractions of the whole strip, not pixels. Cell 2 spans 256.5 to 383.5 pixels, divided by
// the strip's width.
void Effects::texRect(Tex tex, float& left, float& top, float& right, float& bottom) {
    constexpr float kWidth = kCell * kCells;
    const auto cell = static_cast<float>(tex);
    left = (kCell * cell + 0.5f) / kWidth; // half a pixel in, to keep out what lies beside it
    right = (kCell * (cell + 1) - 0.5f) / kWidth;
    top = 0.5f / kCell;
    bottom = 1 - top;
}

} // namespace vyr::render
