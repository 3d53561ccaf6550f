/*
 * Turns the places where a vehicle's gear meets the ground into bands of marks, and draws the
 * relief that those bands show. Contacts are sorted, merged, filtered and mirrored before a
 * pattern and its repeat length are chosen; a second route picks a ready set by words in the
 * unit's name. The texture has one column per pattern, computed from a height formula and then
 * halved level by level. The pattern's number in its enum picks the column both when drawing and
 * when looking it up, so the two must keep the same order.
 */
#include "render3d/models/track_marks.h"

#include "formats/data/names.h"
#include "render/battlefield/noise.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace vyr::render3d {

namespace names = formats::names;
using render::fraction;
using render::smoothstep;

namespace {

// A column is 40, 20, 10 and 5 texels wide on the four levels, whole each time, so halving does
// not average texels of two patterns.
constexpr int kColumn = 40, kGutter = 4, kDrawn = kColumn - 2 * kGutter; // texels
constexpr int kPatterns = 4, kHeight = kTrackTextureHeight, kLevels = kTrackTextureLevels;
static_assert(kColumn * kPatterns == kTrackTextureWidth);

// The relief at u across the strip (its sides are near -1 and 1) and v along it, which repeats after 1.
float heightAt(TrackPattern pattern, float u, float v) {
    constexpr float kPi = std::numbers::pi_v<float>;
    const float side = std::abs(u);
    // A ragged distance from the middle line. Its sines make 2, 5 and 9 full turns while v runs
    // from 0 to 1, so the ragged border meets itself at the seam.
    const float r = side + 0.05f * std::sin(1.3f * u + 4 * kPi * v) +
                    0.035f * std::sin(4 * u + 10 * kPi * v + 2.1f) + 0.02f * std::sin(18 * kPi * v + 0.4f);
    // 1 inside the mark, fading to 0 between r = 0.74 and 1.04.
    const float edge = 1 - smoothstep((r - 0.74f) / 0.3f);
    // A bump of earth pushed up beside the mark. `width` is a squared distance: 0.0289 means the
    // bump falls to 1/e at 0.17 from its crest.
    const auto rim = [&](float at, float width) { return std::exp(-(r - at) * (r - at) / width); };
    switch (pattern) {
    case TrackPattern::Tread: {
        // Four lugs per repeat. In the middle the ground lies at -0.85 between lugs and at -0.55
        // where a lug is full.
        const float f = fraction(4 * v + 0.03f * side);
        const float lug = smoothstep(4 * f) * (1 - smoothstep(4 * (f - 0.3f)));
        return 0.36f * rim(1.17f, 0.0289f) - edge * (0.85f - 0.3f * lug);
    }
    case TrackPattern::NarrowTyre: {
        // The left half runs half a block ahead of the right, so the blocks alternate; within 0.12
        // of the middle line there are none.
        const float f = fraction(5 * v + 0.35f * side + (u < 0 ? 0.5f : 0));
        const float block = smoothstep((side - 0.12f) / 0.13f) * smoothstep(f / 0.12f) *
                            (1 - smoothstep((f - 0.33f) / 0.12f));
        return 0.3f * rim(1.17f, 0.0289f) - 0.75f * edge * (1 - 0.5f * block);
    }
    case TrackPattern::WideTyre: {
        // The rut is deepest in the middle, -1 without a bar, and rises to a factor of 0.45 at the
        // sides. The bars use u, not its absolute value, and so slant one way across the whole
        // width.
        const float k = std::min(1.0f, (u / 0.95f) * (u / 0.95f));
        const float f = fraction(3 * v + 0.4f * u);
        const float bar = smoothstep(f / 0.15f) * (1 - smoothstep((f - 0.35f) / 0.15f));
        return 0.32f * rim(1.17f, 0.0289f) - edge * (0.45f + 0.55f * (1 - k)) * (1 - 0.35f * bar);
    }
    case TrackPattern::Smooth: break;
    }
    const float wave = 0.5f * std::sin(17 * v + 2 * std::sin(5 * u)) + 0.5f;
    return 0.7f * rim(1.2f, 0.0576f) - 0.9f * edge * (1 - 0.35f * wave);
}

std::uint32_t byte(float value) {
    return static_cast<std::uint32_t>(255 * std::clamp(value, 0.0f, 1.0f) + 0.5f);
}

std::uint32_t texel(TrackPattern pattern, float u, float v) {
    const float h = heightAt(pattern, u, v);
    // Slopes come from the heights on both sides, 0.05 apart across and 1/128 along, hence the
    // factor 128.
    const float nx =
        -0.3076923f * (heightAt(pattern, u + 0.025f, v) - heightAt(pattern, u - 0.025f, v)) / 0.05f;
    const float ny =
        -0.1f * 128 * (heightAt(pattern, u, v + 1 / 256.0f) - heightAt(pattern, u, v - 1 / 256.0f));
    const float length = std::sqrt(nx * nx + ny * ny + 1);
    constexpr float kPi = std::numbers::pi_v<float>;
    const float out =
        std::abs(u) + 0.06f * std::sin(6 * kPi * v + 2 * u) + 0.04f * std::sin(14 * kPi * v + 1);
    // Components from -1 to 1 are stored around 128. Level ground has blue 128, a rut of -1 has
    // 110; ruts are scaled more strongly than rims.
    return byte(0.5f + 0.5f * nx / length) | byte(0.5f + 0.5f * ny / length) << 8 |
           byte(0.5f + (h < 0 ? 0.07f : 0.03f) * h) << 16 | byte(1 - smoothstep((out - 1.28f) / 0.28f)) << 24;
}

std::vector<std::uint32_t> half(const std::vector<std::uint32_t>& from, std::size_t width) {
    std::vector<std::uint32_t> to(from.size() / 4);
    for (std::size_t i = 0; i < to.size(); ++i) {
        // `width` is that of the larger picture. With 160, texel 81 is column 1 of row 1 and reads
        // from 2 * 160 + 2 = 322. Both sides of the picture must be even.
        const std::size_t corner = i / (width / 2) * 2 * width + i % (width / 2) * 2;
        for (int shift = 0; shift < 32; shift += 8) {
            // Starting at 2 rounds the division by 4 to nearest.
            std::uint32_t sum = 2;
            for (const std::size_t at : {corner, corner + 1, corner + width, corner + width + 1})
                sum += from[at] >> shift & 255;
            to[i] |= sum / 4 << shift;
        }
    }
    return to;
}

} // namespace

bool trackContactFromGear(const std::vector<DriveContact>& contacts, TrackContact& out) {
    if (contacts.empty()) return false;
    std::vector<DriveContact> sorted = contacts;
    std::ranges::sort(sorted, {}, &DriveContact::from);
    std::vector<DriveContact> merged;
    for (const DriveContact& contact : sorted) {
        // Needs the order by `from`. 0 to 2 and 2.2 to 4 become 0 to 4; the maximum keeps the end
        // when a contact lies inside the one before it.
        if (!merged.empty() && contact.from <= merged.back().to + 0.3f) {
            merged.back().to = std::max(merged.back().to, contact.to);
            merged.back().tracked |= contact.tracked;
        } else {
            merged.push_back(contact);
        }
    }

    out = {};
    float widest = 0;
    bool tracked = false;
    for (const DriveContact& span : merged) {
        const float halfWidth = (span.to - span.from) / 2;
        if (halfWidth < 0.4f) continue;
        out.bands.push_back({(span.from + span.to) / 2, halfWidth});
        widest = std::max(widest, halfWidth);
        tracked |= span.tracked;
    }
    if (out.bands.empty() || out.bands.size() > 6) return false;

    // Left and right that are nearly alike become alike.
    for (std::size_t i = 0; i < out.bands.size(); ++i) {
        for (std::size_t j = i + 1; j < out.bands.size(); ++j) {
            TrackContact::Band &a = out.bands[i], &b = out.bands[j];
            const float middle = (std::abs(a.centre) + std::abs(b.centre)) / 2;
            // Only bands on opposite sides pair up. Centres -7 and 7.6 differ by 0.6, less than
            // 0.3 * 7.3 + 0.5, and become -7.3 and 7.3, both with the greater width.
            if (a.centre * b.centre >= 0 || std::abs(a.centre + b.centre) > 0.3f * middle + 0.5f) continue;
            a.centre = std::copysign(middle, a.centre);
            b.centre = std::copysign(middle, b.centre);
            a.halfWidth = b.halfWidth = std::max(a.halfWidth, b.halfWidth);
        }
    }

    // One tracked band decides for the whole vehicle. Pattern and depth keep their defaults, and
    // the period comes from `widest` as it was before the bands are broadened: 1.2 gives 9.
    if (tracked) {
        for (TrackContact::Band& band : out.bands) band.halfWidth *= 1.5f;
        out.period = std::clamp(7.5f * widest, 7.0f, 12.0f);
    } else if (widest >= 2.2f) {
        out.pattern = TrackPattern::WideTyre;
        out.period = std::clamp(4 * widest, 8.0f, 16.0f);
        out.depth = 0.95f;
    } else {
        out.pattern = TrackPattern::NarrowTyre;
        out.period = std::clamp(6 * widest, 5.0f, 10.0f);
        out.depth = 0.7f;
    }
    return true;
}

TrackContact fallbackTrackContact(std::string_view name) {
    const auto has = [&](std::string_view word) { return name.contains(word); };
    // The first match wins, so a name with words of several groups takes the earliest; a name with
    // none gets the last set.
    if (std::ranges::any_of(names::kThreeWheelers, has))
        return {{{-4.5f, 1.2f}, {0, 1.2f}, {4.5f, 1.2f}}, TrackPattern::NarrowTyre, 6, 0.6f};
    if (has(names::kFourWheeler)) return {{{-5.5f, 1.5f}, {5.5f, 1.5f}}, TrackPattern::NarrowTyre, 7, 0.7f};
    if (std::ranges::any_of(names::kWideWheelers, has))
        return {{{-9, 3.2f}, {9, 3.2f}}, TrackPattern::WideTyre, 12, 0.95f};
    if (has(names::kWideTracks)) return {{{-10, 3.5f}, {10, 3.5f}}, TrackPattern::Tread, 10, 1};
    return {{{-7.5f, 2.6f}, {7.5f, 2.6f}}, TrackPattern::Tread, 8, 1};
}

TrackTexture buildTrackTexture() {
    TrackTexture texture{kColumn * kPatterns, kHeight, {}};
    // The gutters between the patterns show nothing.
    std::vector<std::uint32_t> pixels(std::size_t{kColumn} * kPatterns * kHeight, 0x00808080);
    // Texel centres run from u = -1.55 to 1.55, beyond the sides at 1, which leaves room for the
    // rims.
    for (int p = 0; p < kPatterns; ++p)
        for (int y = 0; y < kHeight; ++y)
            for (int i = 0; i < kDrawn; ++i)
                pixels[static_cast<std::size_t>(y * kColumn * kPatterns + p * kColumn + kGutter + i)] =
                    texel(static_cast<TrackPattern>(p), (static_cast<float>(i) + 0.5f) * 0.1f - 1.6f,
                          (static_cast<float>(y) + 0.5f) / kHeight);
    texture.levels.push_back(std::move(pixels));
    for (int level = 1; level < kLevels; ++level)
        texture.levels.push_back(
            half(texture.levels.back(), static_cast<std::size_t>(texture.width >> (level - 1))));
    return texture;
}

void trackColumnU(TrackPattern pattern, std::int32_t textureWidth, float& u0, float& u1) {
    // The gutters are left out: of 160 texels, the first column gives 4 / 160 = 0.025 to 36 / 160
    // = 0.225.
    const auto column = static_cast<float>(kColumn * static_cast<int>(pattern));
    u0 = (column + kGutter) / static_cast<float>(textureWidth);
    u1 = (column + kColumn - kGutter) / static_cast<float>(textureWidth);
}

} // namespace vyr::render3d
