// Finds the wheels and tracks of a vehicle in its triangles, so that they can turn as it drives. In model
// space x is across the vehicle and z along it.
#pragma once

#include "formats/data/model3d.h"

#include <array>
#include <cstdint>
#include <span>
#include <vector>

namespace vyr::render3d {

// What the vertex shader reads to move a vertex by the way its side of the hull has driven.
struct DriveAttr {
    enum class Kind : std::uint8_t { None, Wheel, TurningLink, SlidingLink };

    // Wheel: axle y and z, radius, 0. Links: pivot (shift) y and z, angle (0), pitch.
    std::array<float, 4> param{};
    Kind kind = Kind::None;
    std::uint8_t lateralHi = 0, lateralLo = 0; // place across the vehicle: (x + 128) * 256
    std::uint8_t reserved = 0;                 // anything else marks a building's part

    friend bool operator==(const DriveAttr&, const DriveAttr&) = default;
};
static_assert(sizeof(DriveAttr) == 20);

// Where the gear touches the ground.
struct DriveContact {
    float from = 0, to = 0;    // across
    float front = 0, back = 0; // along
    bool tracked = false;
};

struct DriveGear {
    std::vector<std::vector<DriveAttr>> attrs{}; // for each part: empty, or one for each vertex
    std::vector<DriveContact> contacts{};        // of the wheels, then of the tracks
    std::int32_t wheels = 0, loops = 0, links = 0;
};

// Parts may be null. `nodeFlags`: skeleton nodes that move by themselves; what hangs on them is left alone.
DriveGear planDriveGear(std::span<const formats::MeshPart* const> parts,
                        std::span<const std::uint8_t> nodeFlags);

} // namespace vyr::render3d
