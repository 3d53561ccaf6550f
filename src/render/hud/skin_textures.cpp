// The looks of the skin's widgets, computed pixel by pixel for the size at which they are drawn. Shapes are
// rounded rectangles given by their distance, light falls from the upper left, and shadows are black.
#include "render/battlefield/noise.h"
#include "render/hud/ui_skin.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace vyr::render {

namespace {

using State = UiSkin::State;
using Bezel = UiSkin::Bezel;

struct Rgb {
    float r, g, b;

    Rgb operator+(const Rgb& o) const { return {r + o.r, g + o.g, b + o.b}; }
    Rgb operator*(float f) const { return {r * f, g * f, b * f}; }
    // A share of 0 keeps this colour and 1 gives the other; the share is not clamped.
    Rgb towards(const Rgb& o, float share) const {
        return {r + (o.r - r) * share, g + (o.g - g) * share, b + (o.b - b) * share};
    }
};

Rgb rgbOf(Colour colour) {
    return {static_cast<float>(redOf(colour)), static_cast<float>(greenOf(colour)),
            static_cast<float>(blueOf(colour))};
}

constexpr Rgb kBlack{0, 0, 0};

// Straight alpha.
struct Pixel {
    // Channels run from 0 to 255, but alpha from 0 to 1.
    Rgb colour = kBlack;
    float alpha = 0;

    // `top` lies over this.
    void cover(const Rgb& top, float topAlpha) {
        // Dividing by the total alpha takes the weights out of the colour again. White at 0.5 over
        // black at 0.5 gives alpha 0.75 and a grey of 127.5 / 0.75 = 170. Where both are clear
        // there is nothing to divide by, hence the test.
        const float below = alpha * (1 - topAlpha);
        const float sum = topAlpha + below;
        colour = sum > 0 ? (top * topAlpha + colour * below) * (1 / sum) : kBlack;
        alpha = sum;
    }
    Colour packed() const {
        // Looks may overshoot the range, as highlights do, so values are clamped here before
        // rounding to the nearest whole number.
        const auto byte = [](float value) {
            return static_cast<int>(std::clamp(value, 0.0f, 255.0f) + 0.5f);
        };
        return rgba(byte(colour.r), byte(colour.g), byte(colour.b), byte(alpha * 255));
    }
};

// The distance to a rounded rectangle with its corner at the origin.
struct RoundedRect {
    float x, y, w, h, radius;

    // Shrinks the rectangle by the radius, measures to what is left and takes the radius off
    // again. With sides of 20 and radius 4, the sharp corner gives 4 on both axes, so 5.66 - 4 =
    // 1.66 outside. The radius must not exceed half the shorter side.
    float distance(float px, float py) const {
        const float qx = std::abs(px - x - w / 2) - (w / 2 - radius);
        const float qy = std::abs(py - y - h / 2) - (h / 2 - radius);
        const float outX = std::max(qx, 0.0f), outY = std::max(qy, 0.0f);
        return std::sqrt(outX * outX + outY * outY) + std::min(std::max(qx, qy), 0.0f) - radius;
    }
};

// Softens an edge over one pixel: full at -0.5, half at 0, none at 0.5. The distance must be in
// pixels, so icon distances are scaled first.
float coverage(float distance) {
    return clamp01(0.5f - distance);
}

// A hash, not a random generator: the same input gives the same value, so a look baked again has
// the same grain. Unsigned overflow is intended, and the low 16 bits become 0 to 1.
float noiseOf(std::uint32_t v) {
    v *= 0x9e3779b1u;
    v ^= v >> 15;
    v *= 0x85ebca77u;
    v ^= v >> 13;
    return static_cast<float>(v & 0xffff) / 65535;
}

// Smooth noise, 0 to 1, with cells of that size.
float cloud(float x, float y, float cellW, float cellH) {
    const float column = std::floor(x / cellW), row = std::floor(y / cellH);
    // The slope is zero at both ends, so neighbouring cells meet without a crease.
    const auto ease = [](float t) { return (3 - 2 * t) * t * t; };
    const float fx = ease(x / cellW - column), fy = ease(y / cellH - row);
    const auto corner = [&](int right, int down) {
        // Goes through int because a negative float can't be converted to unsigned directly; as an
        // int it wraps. Adjacent cells compute the same value for a shared corner, which keeps the
        // noise continuous.
        return noiseOf((static_cast<std::uint32_t>(static_cast<int>(column) + right) * 73856093u) ^
                       (static_cast<std::uint32_t>(static_cast<int>(row) + down) * 19349663u));
    };
    return std::lerp(std::lerp(corner(0, 0), corner(1, 0), fx), std::lerp(corner(0, 1), corner(1, 1), fx),
                     fy);
}

struct Vec3 {
    float x, y, z;

    float dot(const Vec3& o) const { return x * o.x + y * o.y + z * o.z; }
    Vec3 normalised() const {
        const float length = std::sqrt(dot(*this));
        return {x / length, y / length, z / length};
    }
};

// Points towards the light: left, up, and out of the screen. It must come before kHalf, which is
// computed from it.
const Vec3 kLight = Vec3{-0.55f, -0.75f, 0.62f}.normalised();
// Halfway between the light and the viewer, who looks straight on; a surface facing this way
// shines the most.
const Vec3 kHalf = Vec3{kLight.x, kLight.y, kLight.z + 1}.normalised();

// What a look is computed from. Its functions take the place of a pixel's centre, with the widget's corner at
// the origin, and return the pixel.
struct Baker {
    // The widget's size without the pad around it.
    float w, h;
    float s; // pixels of a skin unit
    Rgb accent;

    // Whole pixels keep borders crisp: at s = 1.5, 3 units are 4.5 and become 5. Small values can
    // become 0.
    float px(float units) const { return std::round(units * s); }
    // Keeps the radius within half of either side, as RoundedRect needs.
    float cornerRadius(float wanted) const { return std::max(0.0f, std::min({wanted, w / 2, h / 2})); }

    // --- Icon

    Pixel icon(UiSkin::Icon which, float x, float y) const {
        // Both axes are scaled by the width, so the icon stays square. The shadow is the same
        // shape sampled higher up, which moves it down; it fades out 2.5 drops from its edge.
        const float drop = std::max(1.0f, 0.05f * w);
        const float shadowAt = iconSd(which, x / w, (y - drop) / w) * w;
        Pixel pixel;
        if (shadowAt < 3 * drop) pixel.cover(kBlack, 0.6f * clamp01(1 - shadowAt / (2.5f * drop)));
        pixel.cover({255, 255, 255}, coverage(iconSd(which, x / w, y / w) * w));
        return pixel;
    }

    // --- Panel: brushed metal with a strip of the house's colour on its left edge

    Pixel panel(float centreX, float centreY) const {
        const float x = std::floor(centreX), y = std::floor(centreY);
        // A panel has no pad, so the coordinates are never negative and the conversion to unsigned
        // holds.
        const auto column = static_cast<std::uint32_t>(x), row = static_cast<std::uint32_t>(y);
        // A tone falling from 33 to 22 down the panel, with a shift of up to 2.1 for a whole row,
        // up to 4 from wide flat clouds, and up to 1.5 for a single pixel. The row and cloud parts
        // make the brushed look.
        const float tone = 33 - 11 * y / h + (noiseOf(row * 977 + 13) - 0.5f) * 4.2f +
                           (cloud(x, y, 40 * s, 9 * s) - 0.5f) * 8 +
                           (noiseOf(column * 7919 + row * 104729) - 0.5f) * 3;
        // A soft bump of light at half the width, practically zero at both sides.
        const float across = 9 * (x / w - 0.5f);
        const float sheen = 3 * std::exp(-across * across);
        const Rgb metal{1.42f * tone + 3 + 1.3f * sheen, tone + sheen, 0.66f * tone + 0.6f * sheen};
        const Rgb strip = accent.towards({214, 150, 72}, 0.45f);
        const float lit = clamp01(clamp01(1.5f * s - x) / (1.5f * s) + 0.18f * std::exp(-x / (5 * s)));
        return {metal.towards(strip, lit), 1};
    }

    // --- Well: sunken and dark, with light on its lower rim

    Pixel well(float x, float y) const {
        const float radius = cornerRadius(std::min(0.3f * std::min(w, h), px(3)));
        const RoundedRect shape{0, 0, w, h, radius};
        const float d = shape.distance(x, y);
        const float inside = coverage(d);
        // Leaves the pixels outside the rounded corners clear.
        if (inside == 0) return {};
        const float tone = 10 + 6 * (y / h) + (cloud(x, y, 8 * s, 8 * s) - 0.5f) * 3;
        // Measures against the shape moved down by 2.5 units, so the shadow is deepest under the
        // upper edge. There the value is above 1 and the shade is 0.45; away from the sides it
        // ends 5.5 units down.
        const float fromTop = (shape.distance(x, y - 2.5f * s) + 3 * s) / (3 * s);
        const float shade = fromTop < 0 ? 1 : 1 - 0.55f * std::min(1.0f, fromTop);
        // A line about one pixel inside the edge, starting at half the height and growing towards
        // the bottom.
        const float rim = clamp01((y - h / 2) / (h / 2)) * clamp01(1 - std::abs(d + 1));
        const Rgb colour{1.3f * tone * shade + 96 * rim, tone * shade + 70 * rim,
                         0.72f * tone * shade + 42 * rim};
        return {colour.towards({3, 2, 1}, clamp01(d + 1) * 0.6f), inside * 0.97f};
    }

    // --- Bezel

    Pixel bezelUnder(Bezel bezel, float x, float y) const {
        const RoundedRect shape{0, 0, w, h, cornerRadius(px(4))};
        const float d = shape.distance(x, y);
        // The shadow is the shape moved down. A pressed bezel moves it by 0.4 units instead of
        // 1.3, so it seems to lie closer to the ground.
        const float below = shape.distance(x, y - (bezel == Bezel::Pressed ? 0.4f : 1.3f) * s);
        const float strength = bezel == Bezel::Empty ? 0.3f : 0.55f;
        Pixel pixel;
        // Shadow, glow and body go on in this order, so the body hides the parts of the other two
        // that lie beneath it.
        pixel.cover(kBlack, strength * (below < 0 ? 1 : std::exp(-below / (1.3f * s))));
        if (bezel == Bezel::Hover || bezel == Bezel::Selected)
            pixel.cover(bezel == Bezel::Hover ? Rgb{255, 196, 100} : accent,
                        0.8f * (d <= 0 ? 1 : std::exp(-d / (1.8f * s))));
        const float t = clamp01(y / h);
        pixel.cover({15 + 14 * t, 10 + 10 * t, 6 + 6 * t}, coverage(d));
        return pixel;
    }

    // Bronze from 156, 112, 70 at the top to 66, 44, 26 at the bottom, then tinted or dimmed by
    // state.
    Rgb bezelMetal(Bezel bezel, float y) const {
        const float t = clamp01(y / h);
        const Rgb bronze{156 - 90 * t, 112 - 68 * t, 70 - 44 * t};
        switch (bezel) {
        case Bezel::Hover: return bronze.towards({255, 196, 100}, 0.35f);
        case Bezel::Selected: return bronze.towards(accent, 0.5f);
        case Bezel::Disabled:
        case Bezel::Empty: return bronze * 0.6f;
        default: return bronze;
        }
    }

    // Paints only the ring and the shading of the glass, leaving the window mostly clear so that
    // what was drawn earlier shows through.
    Pixel bezelOver(Bezel bezel, float x, float y) const {
        const bool dull = bezel == Bezel::Disabled || bezel == Bezel::Empty;
        const bool pressed = bezel == Bezel::Pressed;
        const float border = px(2);
        const RoundedRect shape{0, 0, w, h, cornerRadius(px(4))};
        // The ring's inner edge. Its corners have a radius of at least 1.5 pixels where there is
        // room, and the outer limit of 0 covers widgets narrower than two borders.
        const RoundedRect window{
            border, border, w - 2 * border, h - 2 * border,
            std::max(0.0f, std::min({std::max(1.5f, border), w / 2 - border, h / 2 - border}))};
        const float outer = shape.distance(x, y), inner = window.distance(x, y);

        // The picture lies behind glass, in the shadow of the ring.
        Pixel pixel;
        const float glass = coverage(inner);
        if (glass > 0) {
            const float lowered = window.distance(x, y - (pressed ? 2.2f : 1.4f) * s);
            // The larger of a faint shadow all round and a strong one from the top; adding them
            // would make the corners too dark. Pressing lowers and deepens the second.
            const float shadow = std::max(0.28f * clamp01(inner / (2.5f * s) + 1),
                                          (pressed ? 0.7f : 0.5f) * clamp01((lowered + 2 * s) / (3 * s)));
            pixel.cover(kBlack, shadow * glass);
            if (!dull) pixel.cover({255, 250, 240}, glass * sheen(x, y, inner));
        }

        // The second factor is one minus the window's coverage, so glass and ring share the pixels
        // along their common edge without a seam.
        const float ring = coverage(outer) * clamp01(inner + 0.5f);
        if (ring == 0) return pixel;
        // A rounded ridge: it tilts inward beside the window and outward at its outer edge.
        const float across = inner / std::max(1.0f, inner - outer);
        const float slope = 0.7f * std::numbers::pi_v<float> *
                            std::cos(std::numbers::pi_v<float> * std::clamp(across, 0.0f, 1.0f));
        // The differences across one pixel give the direction pointing out of the shape, and slope
        // tilts the normal along it. At the outer edge of the top side the normal leans up towards
        // the light and is bright; at the bottom it leans away.
        const float towardsX = shape.distance(x + 0.5f, y) - shape.distance(x - 0.5f, y);
        const float towardsY = shape.distance(x, y + 0.5f) - shape.distance(x, y - 0.5f);
        const Vec3 normal = Vec3{-slope * towardsX, -slope * towardsY, 1}.normalised();
        const float diffuse = 0.9f * std::max(0.0f, normal.dot(kLight)) + 0.35f;
        // The shine of a flat surface is subtracted, so only tilted parts of the ridge get a
        // highlight.
        const float specular =
            std::max(0.0f, std::pow(std::max(0.0f, normal.dot(kHalf)), 30.0f) - std::pow(kHalf.z, 30.0f)) *
            (dull ? 60.0f : 170.0f);
        // Darkens both rims of the ring over 0.8 units, which sets it off from the glass and the
        // background.
        const float nearEdge = std::max(clamp01(1 + outer / (0.8f * s)), clamp01(1 - inner / (0.8f * s)));
        const Rgb metal = bezelMetal(bezel, y) * diffuse + Rgb{1, 0.86f, 0.6f} * specular;
        pixel.cover(metal * (1 - 0.6f * nearEdge), ring);
        return pixel;
    }

    // A curved band of light over the upper part of the glass and a bright line just inside its edge.
    float sheen(float x, float y, float inner) const {
        const float aside = (x - w / 2) / (w / 2);
        // The band ends in an arc, 0.42 of the height down in the middle and 0.28 at the sides,
        // and is brightest at the top.
        const float bottom = ((1 - aside * aside) * 0.14f + 0.28f) * h;
        const float band =
            y < bottom ? 0.12f * std::pow(1 - std::max(0.0f, y) / bottom, 1.3f) * clamp01(bottom - y) : 0;
        // The line peaks one unit inside the window. It is whole in the upper quarter and gone at
        // half the height.
        const float fromLine = (s + inner) / (0.45f * s);
        return band + 0.16f * std::exp(-fromLine * fromLine) * clamp01((h / 2 - y) / (h / 4));
    }

    // --- Button

    Rgb face(State state, float t) const {
        // A raised face is lighter at the top; a pressed or active one turns the gradient round
        // and so looks sunken.
        switch (state) {
        case State::Hover: return Rgb{116, 84, 54}.towards({46, 31, 19}, t);
        case State::Disabled: return Rgb{48, 38, 29}.towards({36, 28, 21}, t);
        case State::Pressed:
        case State::Active: return Rgb{34, 24, 16}.towards({58, 40, 25}, t);
        default: return Rgb{98, 70, 44}.towards({46, 31, 19}, t);
        }
    }

    Pixel button(State state, UiSkin::Icon icon, bool caption, float x, float y) const {
        const bool down = state == State::Pressed || state == State::Active;
        const RoundedRect shape{0, 0, w, h, cornerRadius(std::min(0.3f * h, px(3.5f)))};
        const float d = shape.distance(x, y);
        Pixel pixel;
        // A button that is down has no ground shadow, as it no longer stands out.
        if (!down) {
            const float below = shape.distance(x, y - 1.2f * s);
            pixel.cover(kBlack, (state == State::Disabled ? 0.3f : 0.5f) *
                                    (below < 0 ? 1 : std::exp(-below / (1.2f * s))));
        }
        // The glow stays outside the edge, so it doesn't show through the half-covered pixels
        // within.
        if (d > 0 && (state == State::Hover || state == State::Active)) {
            const bool active = state == State::Active;
            pixel.cover(active ? accent : Rgb{255, 190, 90},
                        clamp01(std::exp(-d / (1.6f * s)) * (active ? 0.55f : 0.45f)));
        }
        if (const float inside = coverage(d); inside > 0) {
            // Flat clouds plus a shift per row. The width goes into the seed, so buttons of
            // different widths don't repeat the same streaks.
            const float grain = (cloud(x, y, 6 * s, 2 * s) - 0.5f) * 6 +
                                (noiseOf(static_cast<std::uint32_t>(static_cast<int>(y)) * 131u +
                                         static_cast<std::uint32_t>(w)) -
                                 0.5f) *
                                    5;
            Rgb colour = face(state, clamp01(y / h)) + Rgb{grain, grain, grain};
            if (down) {
                // The upper edge throws a shadow into the sunken face: half the light at the top,
                // all of it from 3.5 units down.
                colour = colour * (1 - 0.5f * clamp01(1 - y / (3.5f * s)));
            } else {
                const float rim = clamp01(1 - std::abs(d + 1.5f));
                // Positive where the edge faces up, which gets warm light. Sides and bottom give
                // zero or less and are darkened instead.
                const float upward = shape.distance(x, y - 0.5f) - shape.distance(x, y + 0.5f);
                colour =
                    colour + (upward > 0 ? Rgb{110, 84, 52} * (rim * upward) : Rgb{1, 1, 1} * (-20 * rim));
            }
            if (state == State::Active)
                colour = colour.towards(accent, 0.9f * clamp01(1 - std::abs(h - y - 2.2f * s) / s));
            const float border = clamp01(d + 1);
            colour = state == State::Hover ? colour.towards({255, 186, 90}, 0.75f * border)
                                           : colour.towards({10, 6, 3}, 0.85f * border);
            pixel.cover(colour, inside);
        }
        if (icon != UiSkin::Icon::None) buttonIcon(pixel, state, icon, caption, x, y);
        return pixel;
    }

    void buttonIcon(Pixel& pixel, State state, UiSkin::Icon icon, bool caption, float x, float y) const {
        // With a caption the icon goes to the left and leaves the rest for the text; otherwise it
        // is centred. For h = 30 and s = 1, a captioned icon is 22 in size, 5 from the left and 4
        // from the top.
        const float size = std::round(0.72f * (caption ? h : std::min(w, h)));
        const float left = std::round(caption ? s + (h - size) / 2 : (w - size) / 2);
        const float top =
            std::round((h - size) / 2) + (state == State::Pressed || state == State::Active ? px(0.5f) : 0);
        const float u = (x - left) / size, v = (y - top) / size;
        // Saves two distance computations for pixels well clear of the icon.
        if (u < -0.3f || u > 1.3f || v < -0.3f || v > 1.3f) return;
        // Divided by size because the icon is sampled in its own unit square.
        const float drop = std::max(1.0f, 0.8f * s) / size;
        const float shadowAt = iconSd(icon, u, v - drop) * size;
        if (shadowAt < 1.5f) pixel.cover(kBlack, 0.55f * clamp01(1.3f - shadowAt));

        const float d = iconSd(icon, u, v) * size;
        const float t = clamp01(v);
        Rgb colour = Rgb{250, 224, 160}.towards({214, 148, 62}, t);
        if (state == State::Hover) colour = Rgb{255, 244, 205}.towards({255, 186, 88}, t);
        if (state == State::Disabled) colour = {120, 104, 86};
        if (state == State::Active) colour = Rgb{255, 232, 170}.towards(accent, 0.6f * t);
        // Darkens the icon by 35 percent at its edge, fading to nothing 0.9 units inside.
        pixel.cover(colour * (1 - 0.35f * clamp01(d / (0.9f * s) + 1)), coverage(d));
    }

    // --- All

    // How far a look reaches beyond the widget.
    int pad(UiSkin::Look look) const {
        // Shadows and glows must have nearly vanished at this distance, or the texture's border
        // cuts them visibly. A bezel's glow is down to 0.8 * exp(-5 / 1.8), about 0.05, after its
        // 5 units.
        switch (look) {
        case UiSkin::Look::Icon: return static_cast<int>(std::ceil(2 * s));
        case UiSkin::Look::BezelUnder: return static_cast<int>(std::ceil(5 * s));
        case UiSkin::Look::Button: return static_cast<int>(std::ceil(4 * s));
        default: return 0;
        }
    }

    // The parameter is a Bezel or a State, depending on the look. In detail, the bits below
    // kCaption hold the icon, which requires kCaption to be a power of two. Coordinates are
    // negative in the pad.
    Pixel at(UiSkin::Look look, int parameter, int detail, float x, float y) const {
        const auto which = static_cast<UiSkin::Icon>(detail & (UiSkin::kCaption - 1));
        switch (look) {
        case UiSkin::Look::BezelUnder: return bezelUnder(static_cast<Bezel>(parameter), x, y);
        case UiSkin::Look::BezelOver: return bezelOver(static_cast<Bezel>(parameter), x, y);
        case UiSkin::Look::Button:
            return button(static_cast<State>(parameter), which, (detail & UiSkin::kCaption) != 0, x, y);
        case UiSkin::Look::Panel: return panel(x, y);
        case UiSkin::Look::Icon: return icon(which, x, y);
        case UiSkin::Look::Well: break;
        }
        return well(x, y);
    }
};

constexpr std::size_t kMostTextures = 600;

} // namespace

// Returns the texture for a look, computing it the first time it is asked for. The reference
// points into the cache, which a later call may empty, so use it before asking for another.
const UiSkin::Tex& UiSkin::baked(Look look, int width, int height, int parameter, int detail) {
    // The scale is not part of the key, so a new one makes the whole cache stale. The size limit
    // stops a widget that keeps changing its size from filling memory; everything is dropped at
    // once and baked again as needed.
    if (scale != cacheScale || bakedCache.size() > kMostTextures) {
        clearCache();
        cacheScale = scale;
    }
    // Raised before the key is made, so all smaller sizes share one entry.
    width = std::max(4, width);
    height = std::max(4, height);
    // Cuts a value to its field so that it can't spill into the next. Larger values would collide:
    // a parameter must stay below 16 and a side below 1048576.
    const auto bits = [](auto value, int count, int shift) {
        return (static_cast<std::uint64_t>(value) & ((std::uint64_t{1} << count) - 1)) << shift;
    };
    // The six fields fill all 64 bits, so a new one needs room taken from another. The accent is
    // absent and house stands for it: if the accent changes while house doesn't, the old textures
    // are found unless the cache is cleared.
    const std::uint64_t key = bits(look, 6, 58) | bits(parameter, 4, 54) | bits(house, 4, 50) |
                              bits(detail, 10, 40) | bits(width, 20, 20) | bits(height, 20, 0);
    const auto [entry, isNew] = bakedCache.try_emplace(key);
    if (!isNew) return entry->second;

    const Baker baker{static_cast<float>(width), static_cast<float>(height), scale, rgbOf(accent)};
    const int pad = baker.pad(look);
    const int w = width + 2 * pad, h = height + 2 * pad;
    std::vector<Colour> pixels;
    pixels.reserve(static_cast<std::size_t>(w) * static_cast<std::size_t>(h));
    // Row by row from the upper left of the pad, sampling pixel centres. A width of 20 with a pad
    // of 5 gives 30 columns, from -5 to 24, and the widget begins at the sixth.
    for (int row = -pad; row < height + pad; ++row) {
        for (int column = -pad; column < width + pad; ++column)
            pixels.push_back(baker
                                 .at(look, parameter, detail, static_cast<float>(column) + 0.5f,
                                     static_cast<float>(row) + 0.5f)
                                 .packed());
    }
    entry->second = upload(pixels, w, h);
    // Set after upload, which returns a pad of 0.
    entry->second.pad = pad;
    return entry->second;
}

UiSkin::Tex UiSkin::upload(const std::vector<Colour>& pixels, int width, int height) {
    Tex tex{nullptr, width, height, 0};
    tex.texture =
        SDL_CreateTexture(renderer_, SDL_PIXELFORMAT_ABGR8888, SDL_TEXTUREACCESS_STATIC, width, height);
    // The size is filled in but the texture is null, and baked stores it like that, so users of a
    // Tex must expect it.
    if (!tex.texture) return tex;
    SDL_SetTextureBlendMode(tex.texture, SDL_BLENDMODE_BLEND);
    // Looks are computed for their exact size, so one texel falls on one pixel and filtering would
    // only blur them.
    SDL_SetTextureScaleMode(tex.texture, SDL_SCALEMODE_NEAREST);
    uploadTexture(tex.texture, pixels.data(), width, height);
    return tex;
}

void UiSkin::drop(Tex& tex) {
    SDL_DestroyTexture(tex.texture);
    tex.texture = nullptr;
}

// Destroys the textures before the entries holding their pointers go. SDL frees a renderer's
// textures along with it, so this has to run while the renderer still exists.
void UiSkin::clearCache() {
    for (auto& [key, tex] : bakedCache) drop(tex);
    bakedCache.clear();
}

} // namespace vyr::render
