// The low sun in the lens: a glow at the edge of the picture, and discs of light across it.
#pragma once

#include "render/drawing.h"
#include "render3d/core/camera3d.h"

namespace vyr::render {
struct SceneLight;
} // namespace vyr::render

namespace vyr::render3d {

class SunGlare {
public:
    // 0 when the camera looks down or away from the sun, or the sun stands high. `hdr`: the screen shows more
    // than white.
    static float strength(const Camera3D& camera, Vec3 sun, const render::SceneLight& light, bool hdr);
    void draw(SDL_Renderer* renderer, const Camera3D& camera, Vec3 sun, const render::SceneLight& light,
              bool hdr, int width, int height);

private:
    render::TexturePtr glow_, disc_;
};

} // namespace vyr::render3d
