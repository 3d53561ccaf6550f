// New buildings that arrive from the sky, in the looks that show them so.
#pragma once

namespace vyr::game {
class World;
} // namespace vyr::game

namespace vyr::render {

// Whoever draws the buildings tells how far each has come: 0 to 1, negative when it does not drop in.
class DropInSource {
public:
    virtual ~DropInSource() = default;
    virtual float buildingDropIn(const game::World& world, int side, int slot) const = 0;
};

struct DropInPose {
    float height = 0;            // above its ground, world pixels
    float unfolded = 0;          // 0 to 1
    float squash = 1, scale = 1; // of its height and its width
    float finish = 0;            // 0 to 1; its lights go on
    float burn = 0;              // of the engine that slows it down, 0 to 1
};

// Some buildings rise in their place instead of falling. `extra`: how much higher it starts.
DropInPose dropInPose(float progress, bool popsUp, float extra);
// When it touches the ground.
constexpr float dropInLands(bool popsUp) {
    return popsUp ? 0.02f : 0.24f;
}

} // namespace vyr::render
