// Turns a posed mesh into a small lit picture, or into its soft shadow on the ground. The animals are a few
// dozen pixels large and their meshes new in every pose, so this is done by the processor.
#pragma once

#include "render/wildlife/mesh.h"

#include <cstdint>
#include <vector>

namespace vyr::render {

struct WildView {
    float scale = 1;            // screen pixels for each world pixel
    float tilt = wild::kPi / 4; // how far the view looks down; a quarter turn: straight down
    wild::V3 sun{0, 1, 0};      // towards it
    float ambient = 0.62f, diffuse = 0.55f, fillLight = 0.2f, rimLight = 0.2f;
    float specular = 1;
    float shadowStrength = 0.42f; // 0: no shadow
    float shadowBlur = 0.35f;     // world pixels
    float shadowReach = 2.4f;     // the farthest a shadow falls, for each pixel of height
    bool groundClip = true;       // what is under the ground is hidden
};

class WildRaster {
public:
    struct Sprite {
        int width = 0, height = 0;
        int originX = 0, originY = 0;         // the pixel of the mesh's origin
        const std::uint8_t* pixels = nullptr; // red, green, blue, alpha; valid until the next call
    };

    // Where the shadow of a point one pixel above the ground falls.
    static void shadowSlope(const WildView& view, float& dx, float& dz);

    // Both give false, and an empty sprite, when there is nothing to draw or it would reach `maxSize` pixels.
    // fracX and fracY place the origin within its pixel.
    bool body(const WildMesh& mesh, const WildView& view, float fracX, float fracY, Sprite& sprite,
              int maxSize);
    // The shadow alone. Points below `floorY` count as lying there.
    bool shadow(const WildMesh& mesh, const WildView& view, float floorY, float fracX, float fracY,
                float strength, float blurRadius, Sprite& sprite, int maxSize);

private:
    struct Vertex {
        float x, y, depth, height;
        wild::V3 front, back; // lit colours of both sides, 0 to 255
    };
    struct Box { // of the picture, in pixels around the origin
        float x0 = 1e30f, y0 = 1e30f, x1 = -1e30f, y1 = -1e30f;
        int left = 0, top = 0, width = 0, height = 0;

        void add(float x, float y);
        bool close(float fracX, float fracY, int margin, int maxSize);
    };

    void shade(const WildMesh& mesh, const WildView& view);
    void fill(const WildMesh& mesh, int w, int h, bool groundClip);
    // Fills shadowCover_, of `box` size, with n x n samples for each pixel, and blurs it.
    void castShadow(const WildMesh& mesh, const WildView& view, float floorY, float fracX, float fracY,
                    const Box& box, int n, int blurRadius);

    std::vector<Vertex> vertices_;
    wild::V3 half_, light_;
    float specular_ = 1;
    std::vector<float> depth_;
    std::vector<std::uint8_t> colour_, covered_, mask_;
    std::vector<float> shadowCover_, blurScratch_;
    std::vector<std::uint8_t> image_;
};

} // namespace vyr::render
