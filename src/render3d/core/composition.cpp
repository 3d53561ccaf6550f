// The finished picture goes into the window, with the halo of bright light and the refraction of the air.
#include "render/battlefield/bloom.h"
#include "render/battlefield/hdr.h"
#include "render3d/core/renderer3d.h"
#include "render3d/core/switches.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace vyr::render3d {

void Renderer3D::compose(int width, int height, const Options3D& options) {
    static const bool bloomOff = isSet("VYR_BLOOM_OFF");
    const SDL_FRect source = render::frameIn(*sceneView_, frameWidth_, frameHeight_),
                    target{0, 0, static_cast<float>(width), static_cast<float>(height)};
    const render::SceneLight* light = options.sceneLight;
    // A halo takes one of two ways: with HDR it is computed first and mixed in by the composer,
    // otherwise it is laid over the finished picture further down.
    const bool halo = options.bloom && !bloomOff && air_.bloom > 0.001f,
               hdr = sceneFormat_ == SDL_GPU_TEXTUREFORMAT_R16G16B16A16_FLOAT && options.hdr;
    const render::Rgb tint =
        light && !light->neutral ? render::Bloom::nightTint(light->sun) : render::Rgb{1, 1, 1};

    // Without HDR a composer is used only to take colour out of the picture; with no desaturation
    // the scene is copied as it is.
    render::Hdr* composer = hdr                                  ? options.hdr
                            : air_.pictureGrade.desaturation > 0 ? options.grading
                                                                 : nullptr;
    SDL_Texture* bloom = hdr && halo ? options.bloom->compute(sceneView_.get(), frameWidth_, frameHeight_,
                                                              air_.bloomThreshold, &tint)
                                     : nullptr;
    const bool shown = composer && composer->compose(sceneView_.get(), frameWidth_, frameHeight_, bloom,
                                                     air_.bloom, target, hdr && light, air_.pictureGrade);
    // Also the fallback when the composer reports failure, so the window gets a picture either
    // way.
    if (!shown) SDL_RenderTexture(renderer_, sceneView_.get(), &source, &target);
    // Refraction redraws parts of the scene over the picture, so it has to follow it. It gets the
    // composer only if that drew the picture; otherwise the distorted parts would differ in colour
    // from what surrounds them.
    drawRefraction(width, height, options, shown ? composer : nullptr);
    if (!hdr && halo)
        options.bloom->apply(sceneView_.get(), frameWidth_, frameHeight_, target, air_.bloom,
                             air_.bloomThreshold, &tint);
    // Last, so that neither the halo nor the refraction covers it.
    if (light) glare_.draw(renderer_, view.camera, sun_, *light, hdr, width, height);
}

// Parts of the picture once more, through distorted meshes, in the colours that the composer gave it (null:
// its own).
void Renderer3D::drawRefraction(int width, int height, const Options3D& options, render::Hdr* composer) {
    const auto w = static_cast<float>(width), h = static_cast<float>(height);
    // The part of the scene's texture that this frame fills
    const float across = static_cast<float>(frameWidth_) / static_cast<float>(targetWidth_),
                down = static_cast<float>(frameHeight_) / static_cast<float>(targetHeight_);
    std::vector<SDL_Vertex> vertices;
    std::vector<int> indices;
    // If `composeMesh` refuses, the same mesh is drawn plainly from the scene. Empty lists draw
    // nothing.
    const auto draw = [&] {
        if (indices.empty() || (composer && composer->composeMesh(sceneView_.get(), vertices, indices)))
            return;
        SDL_RenderGeometry(renderer_, sceneView_.get(), vertices.data(), static_cast<int>(vertices.size()),
                           indices.data(), static_cast<int>(indices.size()));
    };
    if (options.effects && options.effects->hasHaze) {
        const render::TextureStateGuard guard(sceneView_.get());
        SDL_SetTextureScaleMode(sceneView_.get(), SDL_SCALEMODE_LINEAR);
        options.effects->buildHaze(
            vertices, indices,
            [&](float x, float y, float& screenX, float& screenY) {
                return view.worldToScreen(x, y, 2, screenX, screenY);
            },
            w, h, true);
        for (SDL_Vertex& vertex : vertices)
            vertex.tex_coord = {vertex.tex_coord.x * across, vertex.tex_coord.y * down};
        draw();
    }
    // The haze is already drawn; the same lists now collect all rings for one call.
    vertices.clear();
    indices.clear();
    constexpr int kCorners = 32;
    for (const Scene3D::Ring& ring : scene.rings) {
        if (ring.x < -ring.radius || ring.y < -ring.radius || ring.x > w + ring.radius ||
            ring.y > h + ring.radius)
            continue;
        // Indices count from the start of the shared list, so each ring adds its own offset.
        const int first = static_cast<int>(vertices.size());
        const auto corner = [&](float dx, float dy, float seen) {
            vertices.push_back({{ring.x + dx, ring.y + dy},
                                {1, 1, 1, 1},
                                {(ring.x + seen * dx) / w * across, (ring.y + seen * dy) / h * down}});
        };
        corner(0, 0, 1);
        // A fan of 32 triangles about the centre. The rim has 33 vertices, the last in the place
        // of the first, which closes the circle.
        for (int k = 0; k <= kCorners; ++k) {
            const float angle = static_cast<float>(k) * 2 * std::numbers::pi_v<float> / kCorners;
            // The rim shows what lies at two thirds of the radius: with radius 30 it samples 20
            // pixels from the centre, so the content appears 1.5 times as large.
            corner(ring.radius * std::cos(angle), ring.radius * std::sin(angle),
                   2.0f / 3); // its middle, enlarged
            if (k > 0) indices.insert(indices.end(), {first, first + k, first + k + 1});
        }
    }
    draw();
}

} // namespace vyr::render3d
