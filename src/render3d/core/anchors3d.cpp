// Effects and lamps of the flat view ask for points of pictures; here the models answer, in the same terms: a
// map point, and the height above the ground there.
#include "render3d/core/renderer3d.h"

#include <algorithm>

namespace vyr::render3d {

namespace {

// Turns world points into the flat view's terms: world z becomes map y, and the height is counted
// from the ground. A point at (100, 30, 200) above ground of 12 becomes map point (100, 200) with
// height 18. Directions swap their last two parts likewise.
bool convert(const Terrain& terrain, const std::vector<ModelHook::AnchorWorld>& found,
             std::vector<render::EffectAnchor>& out) {
    for (const auto& [at, size, direction] : found)
        out.push_back(
            {at.x, at.z, at.y - terrain.height(at.x, at.z), size, {direction.x, direction.z, direction.y}});
    return !out.empty();
}

} // namespace

// The hook is asked only when models are on and built. Whenever the answer is false, out is empty.
bool Renderer3D::buildingAnchors(const game::World& world, int side, int index, std::string_view kind,
                                 std::vector<render::EffectAnchor>& out) const {
    out.clear();
    std::vector<ModelHook::AnchorWorld> found;
    return view.models() && view.built &&
           view.hook->buildingAnchors(world, view.terrain, side, index, kind, found) &&
           convert(view.terrain, found, out);
}

bool Renderer3D::unitAnchors(const game::World& world, int side, int index, std::string_view kind,
                             std::vector<render::EffectAnchor>& out) const {
    out.clear();
    std::vector<ModelHook::AnchorWorld> found;
    return view.models() && view.built &&
           view.hook->unitAnchors(world, view.terrain, side, index, kind, found) &&
           convert(view.terrain, found, out);
}

// The hook receives x and y by reference, and the ground is measured at what they hold afterwards.
// On false, height is left as it was.
bool Renderer3D::buildingSurface(const game::World& world, int side, int index, float& x, float& y,
                                 float& height) const {
    float top = 0;
    if (!view.models() || !view.built ||
        !view.hook->buildingSurface(world, view.terrain, side, index, x, y, top))
        return false;
    height = std::max(top - view.terrain.height(x, y), 0.0f);
    return true;
}

// A building with a model takes its blink from the hook; others take it from the picture pack, or
// 0 without one.
int Renderer3D::buildingGlowBlink(int type) const {
    if (view.models() && view.hook->hasBuildingModel(type)) return view.hook->buildingGlowBlink(type);
    return scene.packAnchors ? scene.packAnchors->buildingGlowBlink(type) : 0;
}

} // namespace vyr::render3d
