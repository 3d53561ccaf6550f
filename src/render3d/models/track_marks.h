// The marks that vehicles leave in the ground: where across the vehicle, in which pattern, and the texture
// that holds the relief of every pattern.
#pragma once

#include "render3d/models/running_gear.h"

#include <cstdint>
#include <string_view>
#include <vector>

namespace vyr::render3d {

enum class TrackPattern : std::uint8_t { Tread, NarrowTyre, WideTyre, Smooth };

struct TrackContact {
    struct Band {
        float centre = 0; // across the vehicle
        float halfWidth = 0;
    };
    std::vector<Band> bands{};
    TrackPattern pattern = TrackPattern::Tread;
    float period = 8; // one repeat of the pattern along the way
    float depth = 1;
};

// False, with `out` of no use, when the gear leaves no marks that make sense.
bool trackContactFromGear(const std::vector<DriveContact>& contacts, TrackContact& out);
// For unit types without such a model, by words in their names.
TrackContact fallbackTrackContact(std::string_view name);

// Red and green the relief's normal, blue its height, alpha how much of the ground it covers.
struct TrackTexture {
    std::int32_t width = 0, height = 0;
    std::vector<std::vector<std::uint32_t>> levels{}; // red in the lowest byte
};
inline constexpr int kTrackTextureWidth = 160, kTrackTextureHeight = 64, kTrackTextureLevels = 4;
TrackTexture buildTrackTexture();
// The texture's part from left to right that shows the pattern.
void trackColumnU(TrackPattern pattern, std::int32_t textureWidth, float& u0, float& u1);

} // namespace vyr::render3d
