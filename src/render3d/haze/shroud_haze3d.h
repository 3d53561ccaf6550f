// The sandstorm over unexplored ground in the 3D look, drawn over the finished scene from the soft shroud and
// the scene's depth: a flat layer, alone or under smoke that rises
// in puffs, or dust with real height. What the device cannot do is tried
// once, logged, and from then on left out.
#pragma once

#include "render/battlefield/haze_look.h"
#include "render/battlefield/haze_textures.h"
#include "render3d/core/camera3d.h"
#include "render3d/core/frame_light.h"
#include "render3d/core/gpu_objects.h"

#include <array>
#include <cstdint>
#include <memory>

namespace vyr::render3d {

class Terrain;

class ShroudHaze3D {
public:
    // One frame, as the storm needs it. World pixels; y is up.
    struct View {
        Vec3 eye, forward, right, up;
        float tanHalfFovX = 1, tanHalfFovY = 1, nearPlane = 1, farPlane = 2;
        float width = 1, height = 1;          // of the scene, pixels
        std::array<float, 2> depthSize{1, 1}; // of the depth texture
        float depthScale = 0.5f;              // its texels per scene pixel
        float hazePlaneY = 0;                 // the storm lies flat at this height
        float voidDarkness = 1;               // where nothing was drawn
        bool edgeFade = false;                // the map ends in nothing
        Float4 edge{};                        // of the land around it: PointLights::edge
        // Under the smoke: how fast the dust thins over raised surfaces, 0: there is no smoke.
        float smokeFalloff = 0;
        float edgeWiden = 1; // draws the dense dust's edge out

        // For all but the flat layer
        float mapWidth = 0, mapHeight = 0;
        const Terrain* terrain = nullptr;
        int terrainRevision = 0;
        Vec3 sun{0, 1, 0};
        float lightHeight = 0.64f; // of the sun by day: the sine of its elevation
        float cameraDistance = 1000;
        float seconds = 0;      // since the last frame
        bool maskReset = false; // the shroud changed at once
    };
    // The puffs of smoke. World pixels, seconds.
    struct Puffs {
        float spacing = 52;
        int perSlot = 2;
        float radiusMin = 54, radiusMax = 108, tallest = 136;
        float lifeMin = 14, lifeMax = 26;
        float strength = 1, softness = 0.5f;
        int most = 40000;
    };

    // The dust of the storm with real height; heights count from the ground that the camera looks at.
    struct Dust {
        float lowest = -96, highest = 200;
        float scaleHeight = 34, plumes = 1.2f, density = 1.25f;
        float sunProbe = 22;
        float noisePeriod = 300, noiseRise = 3, noiseWarp = 1.3f, noiseDrift = 8;
        int steps = 12;
        bool jitter = true;
        float newWeight = 0.12f; // of a frame against those before it
    };

    explicit ShroudHaze3D(SDL_GPUDevice* device) : device_(device) {}

    // --- shroud_haze3d.cpp: the flat layer -----------------------------------------------------------------

    // False, for good, when the storm cannot be drawn into pictures of this format.
    bool ready(SDL_GPUTextureFormat targetFormat);
    // For the scene's depth, at half its size; null, for good, when the device has no such texture.
    SDL_GPUTexture* ensureDepth(int width, int height, SDL_GPUTextureFormat format);
    SDL_GPUTexture* ensureFullDepth(int width, int height, SDL_GPUTextureFormat format);
    // `mask` is dark where nothing is explored; `eased`: what easeMask made of it, or null. Returns whether
    // anything was drawn.
    bool draw(SDL_GPUCommandBuffer* commands, SDL_GPUTexture* target, SDL_GPUTextureFormat targetFormat,
              SDL_GPUTexture* depth, SDL_GPUTexture* mask, SDL_GPUTexture* eased,
              const render::HazeLook& look, const View& view);

    // --- sand_smoke.cpp ------------------------------------------------------------------------------------

    bool readyPuffs(SDL_GPUTextureFormat targetFormat);
    // The mask as the smoke follows it, clearing slowly; the mask itself when that cannot be.
    SDL_GPUTexture* easeMask(SDL_GPUCommandBuffer* commands, SDL_GPUTexture* mask, int maskWidth,
                             int maskHeight, SDL_GPUTextureFormat targetFormat, const View& view);
    void forgetMask() { easedBefore_ = false; }
    // `depth` and `eased` as for `draw`. True also when no puff is in view.
    bool drawPuffs(SDL_GPUCommandBuffer* commands, SDL_GPUTexture* target, SDL_GPUTextureFormat targetFormat,
                   SDL_GPUTexture* depth, SDL_GPUTexture* mask, SDL_GPUTexture* eased,
                   const render::HazeLook& look, const View& view);

    // --- storm_volume.cpp ----------------------------------------------------------------------------------

    bool readyVolume(SDL_GPUTextureFormat targetFormat);
    // `depth` must be at half the scene's size.
    bool drawVolume(SDL_GPUCommandBuffer* commands, SDL_GPUTexture* target, SDL_GPUTextureFormat targetFormat,
                    SDL_GPUTexture* depth, SDL_GPUTexture* mask, const render::HazeLook& look,
                    const View& view);

    Dust dust;
    Puffs puffs;
    int puffCount = 0; // drawn last

private:
    struct Depth {
        GpuTexture texture;
        SDL_GPUTextureFormat format = SDL_GPU_TEXTUREFORMAT_INVALID;
        int width = 0, height = 0;
    };
    struct Area { // slots of the grid of puffs
        int x0 = 0, y0 = 0, x1 = -1, y1 = -1;
    };

    SDL_GPUTexture* ensure(Depth& depth, int width, int height, SDL_GPUTextureFormat format);
    bool smokeFails(const char* what);
    bool makePuffPipeline();
    bool ensurePuffTargets(int width, int height);
    bool uploadSmokeInputs(SDL_GPUCommandBuffer* commands, const View& view);
    bool volumeFails(const char* what);
    bool ensureVolumeTargets(int width, int height);
    Area puffArea(const View& view) const;

    SDL_GPUDevice* device_;
    std::unique_ptr<render::HazeTextures> noise_;
    GpuSampler point_, linear_;
    GpuPipeline flat_;
    SDL_GPUTextureFormat flatFormat_ = SDL_GPU_TEXTUREFORMAT_INVALID;
    Depth halfDepth_, fullDepth_;
    bool failed_ = false, depthFailed_ = false;

    // Smoke
    GpuPipeline ease_, puff_, puffDepth_, puffOver_;
    SDL_GPUTextureFormat overFormat_ = SDL_GPU_TEXTUREFORMAT_INVALID,
                         thicknessFormat_ = SDL_GPU_TEXTUREFORMAT_R16_FLOAT;
    std::array<GpuTexture, 2> eased_; // this frame's and the last one's
    int easedWidth_ = 0, easedHeight_ = 0;
    std::size_t easedNow_ = 0;
    bool easedBefore_ = false;
    GpuTexture volume_, heights_;
    GpuSampler repeat_;
    int heightsOf_ = -1;          // terrain revision
    float heightsStep_ = 0;       // world pixels to a texel
    std::uint64_t heightsAt_ = 0; // ns
    GpuTexture sum_, thickness_, smallDepth_;
    int puffWidth_ = 0, puffHeight_ = 0;
    float loggedScale_ = 0;
    bool smokeFailed_ = false;

    // Dust with real height
    GpuPipeline dustMapPipe_, march_, resolve_, volumeOver_;
    SDL_GPUTextureFormat volumeFormat_ = SDL_GPU_TEXTUREFORMAT_INVALID;
    GpuTexture dustMap_, marched_;
    std::array<GpuTexture, 2> history_;
    int marchWidth_ = 0, marchHeight_ = 0;
    std::size_t historyNow_ = 0;
    bool historyValid_ = false;
    View before_; // the last frame's camera
    int frames_ = 0;
    bool volumeFailed_ = false;
};

} // namespace vyr::render3d
