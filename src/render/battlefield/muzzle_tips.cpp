/*
 * Finds where a unit's gun ends by looking at the pixels of its picture. tip picks the turret's or
 * body's frame for a facing, has measure search it once, keeps the result in tips_, and turns it
 * by what the rounded facing left over.
 */
#include "formats/data/r16_file.h"
#include "formats/data/templates.h"
#include "game/world/world.h"
#include "render/battlefield/motion.h"

#include <cmath>
#include <numbers>

namespace vyr::render {

MuzzleTips::MuzzleTips(const formats::R16File& sprites, const formats::Templates& templates)
    : sprites_(sprites), templates_(templates) {}

bool MuzzleTips::turreted(int type) const {
    return type >= 0 && type < game::kUnitTypes &&
           formats::Templates::isUnitArt(templates_.unit(type).turretArt);
}

// The picture's furthest solid pixels in the direction it points to, close to its middle line.
MuzzleTips::Tip MuzzleTips::measure(std::int32_t frameNumber, int facing) const {
    if (frameNumber < 0 || static_cast<std::size_t>(frameNumber) >= sprites_.frames.size()) return {};
    const formats::R16Frame& frame = sprites_.frames[frameNumber];
    // Two bytes per pixel at 16 bits, otherwise one.
    const std::size_t pixelSize = frame.bits == 16 ? 2 : 1;
    const std::size_t count = static_cast<std::size_t>(frame.width) * static_cast<std::size_t>(frame.height);
    if (count == 0 || frame.pixels.size() < count * pixelSize) return {};
    // Facing 0 points up and 8 to the right. The vertical part is flattened for the slanted view,
    // then the direction is brought back to length 1.
    const float angle = static_cast<float>(facing) * std::numbers::pi_v<float> / 16;
    float forwardX = std::sin(angle), forwardY = -0.70710677f * std::cos(angle);
    const float length = std::hypot(forwardX, forwardY);
    forwardX /= length;
    forwardY /= length;

    // Starts with a narrow strip and widens it only if no solid pixel lies far enough ahead.
    for (const float halfWidth : {2.0f, 3.5f, 6.0f}) {
        float furthest = -1000, sum = 0;
        int hits = 0;
        for (std::size_t i = 0; i < count; ++i) {
            const std::uint8_t* pixel = &frame.pixels[i * pixelSize];
            if (pixelSize == 2 ? !(pixel[0] | pixel[1]) : pixel[0] <= 1) continue;
            const auto column = static_cast<int>(i % static_cast<std::size_t>(frame.width));
            const auto row = static_cast<int>(i / static_cast<std::size_t>(frame.width));
            const float x = static_cast<float>(column - frame.x) + 0.5f,
                        y = static_cast<float>(row - frame.y) + 0.5f;
            const float along = x * forwardX + y * forwardY, across = -x * forwardY + y * forwardX;
            if (std::abs(across) > halfWidth || along < furthest - 0.5f) continue;
            // A clearly further pixel restarts the average, a nearly level one joins it: after 10,
            // 10.4 joins and 10.6 restarts. A wide barrel thus yields its middle.
            if (along > furthest + 0.5f) {
                sum = 0;
                hits = 0;
            }
            furthest = std::max(furthest, along);
            sum += across;
            ++hits;
        }
        if (hits == 0 || furthest < 1) continue;
        const float across = sum / static_cast<float>(hits);
        return {(furthest - 0.5f) * forwardX - across * forwardY,
                (furthest - 0.5f) * forwardY + across * forwardX, true};
    }
    return {};
}

bool MuzzleTips::tip(const game::Unit& unit, float facing, float& x, float& y, float& z) const {
    if (unit.type >= game::kUnitTypes) return false;
    const formats::UnitTemplate& traits = templates_.unit(unit.type);
    const bool turret = turreted(unit.type);
    const int art = turret ? traits.turretArt : traits.bodyArt;
    if (!formats::Templates::isUnitArt(art)) return false;
    const float nearest = std::round(facing);
    // Wraps 32 to 0: facing 31.7 uses step 0, with a rest of -0.3 because the rest is taken from
    // the unwrapped value.
    const int step = static_cast<int>(nearest) & 31;
    const std::int32_t frame = templates_.unitArtFrames[art] + traits.facingFrames[step];
    // The step is part of the key because the same frame measured in another direction has another
    // tip. Failures are kept too, so they are not searched again.
    const auto [entry, added] = tips_.try_emplace(frame << 6 | step);
    if (added) entry->second = measure(frame, step);
    const Tip& found = entry->second;
    if (!found.found) return false;
    const float rest =
        templates_.unitArtFacings(art) == 32 ? (facing - nearest) * std::numbers::pi_v<float> / 16 : 0;
    const float c = std::cos(rest), s = std::sin(rest);
    z = turret ? 7 : 5;
    x = found.x * c - found.y * s;
    // Adding z makes y a place on the ground, and y - z is the picture's point again.
    y = found.x * s + found.y * c + z;
    return true;
}

} // namespace vyr::render
