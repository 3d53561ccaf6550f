// What the effects learn of buildings that are put together part by part.
#pragma once

#include <cstdint>
#include <vector>

namespace vyr::game {
class World;
} // namespace vyr::game

namespace vyr::render {

struct AssemblyPartWorld {
    float x = 0, y = 0, z = 0; // its foot in world pixels, above the building's ground
    float sizeX = 0, sizeY = 0, height = 0;
    float start = 0, end = 0; // of its motion, in the building's progress
    std::uint8_t kind = 0; // 0 grows behind a glowing cut, 1 lowered, 2 slides out, 3 swings up, 4 telescopes
};

class AssemblySource {
public:
    virtual ~AssemblySource() = default;
    // 0 to 1, or negative when the building is not being put together. `parts` (or null) receives them.
    virtual float buildingAssembly(const game::World& world, int side, int slot,
                                   std::vector<AssemblyPartWorld>* parts) const = 0;
};

} // namespace vyr::render
