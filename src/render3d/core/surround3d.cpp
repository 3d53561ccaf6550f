// The land around the map, as the frame sees it: kept in step with the terrain, drawn only where it is in
// view.
#include "render3d/core/renderer3d.h"
#include "render3d/core/switches.h"

#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>

namespace vyr::render3d {

void Renderer3D::updateSurround(const Options3D& options) {
    static const bool off = isSet("VYR_SURROUND_OFF");
    Surround& surround = view.surround;
    if (!richGround() || !options.surround || off) {
        surround.clear();
        surroundOf_ = -1;
        return;
    }
    if (surroundOf_ != view.terrain.generation) {
        const std::uint64_t start = SDL_GetTicksNS();
        surround.build(view.terrain);
        surroundOf_ = view.terrain.generation;
        surroundBuilt_ = !surround.empty();
        SDL_Log("3D: world beyond the map: %zu vertices, %zu triangles, far texture %dx%d in %.0f ms",
                surround.vertices.size(), surround.indices.size() / 3, surround.cols, surround.rows,
                static_cast<double>(SDL_GetTicksNS() - start) / 1e6);
    } else if (terrainChanged_ && surround.refresh(view.terrain, view.terrain.undrawn)) {
        surroundMoved_ = true;
    }
}

// Whether any pixel may show land beyond the map, or land there may throw its shadow into the view.
bool Renderer3D::seesSurround() const {
    if (!surroundVertices_ || !surroundIndices_ || view.surround.empty()) return false;
    constexpr float kShadow = 96; // world pixels
    const float width = 32 * static_cast<float>(view.terrain.mapWidth) - kShadow,
                height = 32 * static_cast<float>(view.terrain.mapHeight) - kShadow,
                top = std::max(view.terrain.topHeight, view.surround.topHeight);
    for (int i = 0; i < 8; ++i) {
        Vec3 origin, way;
        view.camera.ray(i % 2 ? static_cast<float>(view.camera.width) : 0,
                        i / 2 % 2 ? static_cast<float>(view.camera.height) : 0, origin, way);
        if (way.y > -0.001f) return true;
        const Vec3 at = origin + way * std::max((origin.y - (i < 4 ? -1 : top)) / -way.y, 0.0f);
        if (at.x < kShadow || at.z < kShadow || at.x > width || at.z > height) return true;
    }
    return false;
}

} // namespace vyr::render3d
