// Where on a unit or building its effects and lamps sit. The 2D look asks the art pack, the 3D look its
// models.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace vyr::formats {
struct Templates;
} // namespace vyr::formats

namespace vyr::game {
class World;
} // namespace vyr::game

namespace vyr::render {

class ArtPack;
class Effects;

struct EffectAnchor {
    float x = 0; // world pixels, 32 to a cell
    float y = 0;
    float height = 0; // above that point
    float size = 1;
    float dir[3] = {0, 0, 0};
};

class EffectAnchors {
public:
    virtual ~EffectAnchors() = default;

    // Both empty `out` first and return whether it then holds a point. `index` is the slot in the side's
    // pool.
    virtual bool buildingAnchors(const game::World& world, int side, int index, std::string_view kind,
                                 std::vector<EffectAnchor>& out) const = 0;
    virtual bool unitAnchors(const game::World& world, int side, int index, std::string_view kind,
                             std::vector<EffectAnchor>& out) const = 0;
    virtual bool buildingSurface(const game::World&, int /*side*/, int /*index*/, float& /*x*/, float& /*y*/,
                                 float& /*height*/) const {
        return false;
    }
    // By building type: whether the game's own working animation is hidden, or stays on while others hide it.
    virtual bool buildingOverlayOff(int /*type*/) const { return false; }
    virtual int buildingGlowBlink(int type) const = 0; // 0 none, 1 blink, 2 pulse
    virtual bool buildingOverlayKeep(int /*type*/) const { return false; }
};

// The anchors of an art pack; none until load() finds some.
class PackAnchors : public EffectAnchors {
public:
    struct Point {
        std::string name;
        float x = 0, z = 0, y = 0, size = 1;
    };
    struct UnitPoint {
        std::string name;
        float x = 0, y = 0, z = 0, size = 1;
        float dy = 0;
        bool turret = false;
        float pivotX = 0, pivotZ = 0;
    };

    // Replaces everything; a null pack has no anchors.
    void load(const ArtPack* pack, const formats::Templates& templates);

    bool buildingAnchors(const game::World& world, int side, int index, std::string_view kind,
                         std::vector<EffectAnchor>& out) const override;
    bool unitAnchors(const game::World& world, int side, int index, std::string_view kind,
                     std::vector<EffectAnchor>& out) const override;
    bool buildingOverlayOff(int type) const override;
    int buildingGlowBlink(int type) const override;
    bool buildingOverlayKeep(int type) const override;

    std::vector<std::vector<Point>> buildings; // by type, in world pixels from the top-left cell
    std::vector<std::vector<Point>> rodededBuildings;
    std::vector<std::vector<UnitPoint>> units; // by type, in model units
    std::vector<std::uint8_t> overlayOff;
    std::vector<std::uint8_t> glowBlink;
    std::vector<std::uint8_t> overlayKeep;
    const Effects* effects = nullptr; // when set, units turn by its smoothed facings
};

} // namespace vyr::render
