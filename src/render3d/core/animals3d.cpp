// The small animals: their bodies, and what they leave on the ground and in the air.
#include "render/frame_probe.h"
#include "render/wildlife/wildlife.h"
#include "render3d/core/gpu.h"
#include "render3d/core/scene3d.h"

#include <algorithm>
#include <cmath>

namespace vyr::render3d {

using render::Wildlife;
using Pipe = Card::Pipe;

// Without animals to show, the GPU side is given up at once; it is made again in the first frame
// that needs it.
void Scene3D::addWildlife(const game::World& world, const Pictures& pictures) {
    if (!options_->wildlife) return wildlife.reset();
    const render::FrameProbe::Scope scope("3dWildlife");
    if (!wildlife) wildlife = std::make_unique<Wildlife3D>(gpuDeviceOf(renderer_));
    const Wildlife& animals = *options_->wildlife;
    const Camera3D& camera = view_.camera;
    const float ground = view_.terrain.height(camera.focusX, camera.focusY);
    // Flyers stay below the eye: 45% of its height above the ground at the focus, but at least 30.
    // An eye 200 above gives 90.
    wildlife->collect(world, animals, view_.terrain, camera,
                      {.sun = sun,
                       .brightness = 1 / modelShade, // they keep their own colours
                       .mapped = options_->shadows,
                       .highestFlyer = std::max(0.45f * (camera.eye.y - ground), 30.0f) + ground});

    const auto seen = [&](float x, float y, bool strict) {
        return !view_.pointHidden(x, y) && animals.groundVisible(world, x, y, strict);
    };
    const auto mark = [&](float x, float y, float halfLength, float halfWidth, float angle,
                          const Tint& tint) {
        cards.groundQuad(pictures.disc, {x, y}, halfLength, halfWidth, angle, {Pipe::Alpha, tint}, false);
    };
    for (const Wildlife::Mark& m : animals.marks) {
        if (!seen(m.x, m.y, true)) continue;
        const bool print = m.kind == Wildlife::Mark::Print;
        // Prints reach full strength at age 0.25, other marks at about 0.9. The cubic fade holds
        // long and ends fast: at half its life a mark still has 0.875.
        const float t = m.age / m.life, shown = std::min((print ? 4 : 1.1f) * m.age, 1.0f) * (1 - t * t * t);
        const float size = m.size, c = std::cos(m.heading), s = std::sin(m.heading);
        if (print) {
            // The offset (s, -c) is at right angles to the heading, so one print falls on each
            // side of the track.
            for (const float side : {0.62f, -0.62f})
                mark(m.x + side * size * s, m.y - side * size * c, 0.7f * size, 0.3f * size, m.heading,
                     {0.12f, 0.08f, 0.05f, 0.3f * shown});
        } else {
            // The pale patch trails behind, from 4.2 sizes back to 0.4 ahead of the mark's point,
            // and overlaps the dark one there.
            mark(m.x - 1.9f * size * c, m.y - 1.9f * size * s, 2.3f * size, 1.35f * size, m.heading,
                 {1, 0.88f, 0.66f, 0.3f * shown});
            mark(m.x, m.y, 1.15f * size, 0.85f * size, m.heading, {0.08f, 0.055f, 0.04f, 0.7f * shown});
        }
    }
    // The texture is asked for only when there are shadows, and without one they are all skipped.
    if (SDL_GPUTexture* texture = wildlife->shadows.empty() ? nullptr : wildlife->shadowTexture())
        for (const Wildlife3D::Shadow& shadow : wildlife->shadows)
            if (seen(shadow.centre.x, shadow.centre.y, false))
                cards.groundQuad(texture, shadow.centre, shadow.halfWidth, shadow.halfDepth, 0,
                                 {Pipe::Alpha, {0, 0, 0, shadow.alpha}, 0, 0, shadow.uv}, false);
    // A faint blob under those on the ground. Flyers get none, nor do animals with a radius of 0.1
    // or less.
    for (const Wildlife::Critter& c : animals.critters)
        if (const float radius = Wildlife::blobRadius(c);
            !Wildlife::flies(c) && radius > 0.1f && animals.visible(world, c) && seen(c.x, c.y, true))
            mark(c.x + 0.2f, c.y + 0.2f, 1.1f * radius, 0.75f * radius, c.heading, {0, 0, 0, 0.11f});

    for (const Wildlife::Grain& g : animals.grains) {
        if (!seen(g.x, g.y, true)) continue;
        const float t = g.age / g.life;
        Tint tint{0.95f, 0.84f, 0.64f, 0.42f * (1 - t) * (1 - t)};
        // A puff swells from 1.8 to 5.7 times its size while it fades; a solid grain below keeps
        // 2.4 times its size.
        float side = 2.6f * g.size * (1.5f * t + 0.7f);
        if (g.puff) {
            if (g.rock) tint = {0.62f, 0.56f, 0.5f, tint[3]};
        } else {
            side = 2.4f * g.size;
            tint = g.rock ? Tint{0.55f, 0.48f, 0.42f, 1} : Tint{1, 0.88f, 0.66f, 1};
            // This also darkens the alpha, so the alpha must be set after the loop.
            for (float& channel : tint) channel *= g.shade;
            tint[3] = 0.95f * (1 - t * t);
        }
        // Map y is world z here. The small lift keeps a grain lying at height 0 off the ground
        // surface.
        const Vec3 at{g.x, view_.terrain.height(g.x, g.y) + g.z + 0.25f, g.y};
        cards.push(pictures.disc, at, {-side / 2, -side / 2, side, side}, {Pipe::Alpha, tint}, {g.x, g.y});
    }
}

} // namespace vyr::render3d
