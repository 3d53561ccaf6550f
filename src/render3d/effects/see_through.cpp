// Smoke that hangs before a unit fades, the player's own selected ones above all.
#include "render3d/effects/cinematic_fx.h"

#include <algorithm>
#include <cmath>

namespace vyr::render3d {

// Eases the hide value of each puff towards a target found from the pins it covers on the screen.
// A grid over the pins spares testing every puff against every pin.
void CinematicFx::seeThrough(const Frame& frame) {
    constexpr float kCell = 64, kReach = 40; // screen pixels of a world that is seen without perspective
    constexpr int kMostCells = 512;
    // Share of the smoke that stays, by intensity: over other objects, and over selected ones.
    static constexpr std::array<std::array<float, 2>, 3> kKept{
        {{0.25f, 0.12f}, {0.38f, 0.2f}, {0.75f, 0.55f}}};
    // An exponential step, so the speed of the fade does not hang on the frame rate: at 60 frames
    // a second it closes about 15% of the gap each time.
    const float step = 1 - std::exp(-10 * frameDt);
    if (step <= 0) return;
    if (pins.empty()) {
        for (Part& part : parts) part.hide -= part.hide * step;
        return;
    }

    const auto seen = [&](Vec3 at) {
        return SeenPin{formats::dot(at, frame.right), formats::dot(at, frame.up),
                       formats::dot(at - frame.eye, frame.forward)};
    };
    // The box around all pins, radii included. It places the grid and lets puffs that lie wholly
    // outside skip the search.
    float left = 1e9f, bottom = 1e9f, right = -1e9f, top = -1e9f;
    seenPins_.clear();
    for (const UnitPin& pin : pins) {
        SeenPin& at = seenPins_.emplace_back(seen(pin.pos));
        at.radius = pin.radius;
        at.thinned = 1 - kKept[static_cast<std::size_t>(intensity)][pin.selected];
        left = std::min(left, at.x - pin.radius);
        bottom = std::min(bottom, at.y - pin.radius);
        right = std::max(right, at.x + pin.radius);
        top = std::max(top, at.y + pin.radius);
    }
    // The pins of each cell of a grid, one list after the other.
    const auto cells = [](float length) {
        return static_cast<int>(std::clamp(std::ceil(length / kCell), 1.0f, static_cast<float>(kMostCells)));
    };
    // Even a flat box gets one cell, and what lies beyond the last column or row is clamped into
    // it.
    const int across = cells(right - left), down = cells(top - bottom);
    const auto column = [&](float x) {
        return static_cast<int>(std::clamp((x - left) / kCell, 0.0f, static_cast<float>(across - 1)));
    };
    const auto row = [&](float y) {
        return static_cast<int>(std::clamp((y - bottom) / kCell, 0.0f, static_cast<float>(down - 1)));
    };
    const auto cellOf = [&](const SeenPin& pin) {
        return static_cast<std::size_t>(row(pin.y) * across + column(pin.x));
    };
    pinStarts_.assign(static_cast<std::size_t>(across * down) + 1, 0);
    for (const SeenPin& pin : seenPins_) ++pinStarts_[cellOf(pin) + 1];
    // Running sums turn counts into starts: pins in cells 0, 2 and 2 of three give 0, 1, 1, 3. The
    // sort must use the same cellOf, or the starts point at the wrong pins.
    for (std::size_t i = 1; i < pinStarts_.size(); ++i) pinStarts_[i] += pinStarts_[i - 1];
    std::ranges::sort(seenPins_, {}, cellOf);

    for (Part& part : parts) {
        if (part.mode != Mode::Puff || part.age < 0) continue;
        // A pin is listed only in the cell of its centre, so the search reaches further than the
        // puff itself. That is enough for pins with a radius of up to 40.
        const float half = sizeNow(part) / 2, reach = half + kReach;
        const SeenPin at = seen(part.pos);
        float target = 0;
        if (at.x + reach >= left && at.x - reach <= right && at.y + reach >= bottom && at.y - reach <= top) {
            const int from = column(at.x - reach), to = column(at.x + reach), last = row(at.y + reach);
            for (int r = row(at.y - reach); r <= last; ++r) {
                // Cells next to each other in a row are also next to each other in the list, so
                // one range serves the row.
                const auto begin = static_cast<std::size_t>(r * across + from),
                           end = static_cast<std::size_t>(r * across + to) + 1;
                for (std::uint32_t i = pinStarts_[begin]; i < pinStarts_[end]; ++i) {
                    const SeenPin& pin = seenPins_[i];
                    if (at.depth > pin.depth + half) continue; // it is behind
                    const float cover = 0.85f * half + pin.radius,
                                away = std::hypot(pin.x - at.x, pin.y - at.y);
                    // Full effect in the inner 37.5% of cover, then down to nothing at its edge.
                    // With cover 44, a pin 22 away and thinned 0.8 gives 0.5 * 1.6 * 0.8 = 0.64.
                    // The largest value counts, so several units do not add up.
                    if (away < cover)
                        target = std::max(target, pin.thinned * std::min((1 - away / cover) * 1.6f, 1.0f));
                }
            }
        }
        part.hide += (target - part.hide) * step;
        // The easing alone would only come near zero, so the tail is cut here.
        if (part.hide < 0.001f) part.hide = 0;
    }
}

} // namespace vyr::render3d
