// The small animals of the 3D look: bodies posed for how near they are, which the model shaders light, and
// the soft shadows of those that the sun's shadow map leaves out. All bodies of a frame lie in one mesh:
// first those solid on the ground, then those solid in the air, then those that fade, one range each.
#pragma once

#include "render/wildlife/raster.h"
#include "render/wildlife/wildlife_sprites.h"
#include "render3d/core/camera3d.h"
#include "render3d/core/gpu_objects.h"
#include "render3d/core/model_hook.h"
#include "render3d/models/renderer/model_shading.h"

#include <array>
#include <cstdint>
#include <unordered_map>
#include <vector>

namespace vyr::render3d {

class Terrain;

class Wildlife3D {
public:
    struct Light {
        Vec3 sun; // towards it
        float brightness = 1;
        bool mapped = true;     // the shadow map holds the animals on the ground
        float highestFlyer = 0; // none is drawn above
    };
    struct Fading {
        std::uint32_t first = 0, count = 0; // of the indices
        float alpha = 1;
    };
    struct Shadow { // lies flat on the ground
        SDL_FPoint centre{};
        float halfWidth = 0, halfDepth = 0;
        std::array<float, 4> uv{}; // of the shadows' texture
        float alpha = 0;
    };

    explicit Wildlife3D(SDL_GPUDevice* device) : device_(device) {}

    // ---------------------------------------------------------------- wildlife_posing.cpp

    void collect(const game::World& world, const render::Wildlife& wildlife, const Terrain& terrain,
                 const Camera3D& camera, const Light& light);

    // Of this frame
    std::vector<ModelVertex> vertices;
    std::vector<std::uint32_t> indices;
    std::uint32_t onGround = 0, solid = 0; // indices up to the end of each kind
    std::vector<Fading> fading;
    std::vector<Shadow> shadows;

    // ---------------------------------------------------------------- wildlife_drawing.cpp

    SDL_GPUTexture* shadowTexture();              // null: the shadows cannot be drawn
    void prepare(SDL_GPUCommandBuffer* commands); // before the frame's passes
    // These return the number of draw calls.
    int draw(SDL_GPURenderPass* pass, SDL_GPUCommandBuffer* commands, const ModelFrame& frame,
             SDL_GPUTexture* white);
    // With `sunlit` for the sun's shadow map, which only animals on the ground fall into.
    int drawDepth(SDL_GPURenderPass* pass, SDL_GPUCommandBuffer* commands, const Mat4& viewProj,
                  SDL_GPUTextureFormat depth, bool sunlit);

private:
    struct Frame; // what one collect is about
    struct Posed {
        double time = -1e9; // of the animals' clock
        float detail = 0;
        int idleFrames = 0;
        render::WildMesh mesh;
    };

    // wildlife_posing.cpp
    void add(const Frame& frame, const render::Wildlife::Critter& critter);
    const render::WildMesh& posed(const Frame& frame, const render::Wildlife::Critter& critter, float detail);
    void append(const Frame& frame, const render::WildMesh& mesh, Vec3 at, bool flies);
    void addShadow(const Frame& frame, const render::Wildlife::Critter& critter, Vec3 ground, float detail,
                   float blur, float alpha);
    bool pack(const render::WildSpriteCache::Entry& picture, int& x, int& y);

    // wildlife_drawing.cpp
    bool ensurePipelines(const ModelFrame& frame);
    bool ensureDepthPipelines(SDL_GPUTextureFormat depth);
    void bindMesh(SDL_GPURenderPass* pass) const;

    static constexpr int kAtlas = 512;

    SDL_GPUDevice* device_;
    render::WildRaster raster_;
    render::WildSpriteCache pictures_; // of shadows
    Vec3 sun_;                         // that they were made for
    std::unordered_map<std::uint32_t, Posed> poses_;

    std::vector<std::uint8_t> atlas_;
    int cursorX_ = 0, shelfY_ = 0, shelfHeight_ = 0;
    GpuTexture atlasTexture_;
    GpuTransfer atlasTransfer_;

    GpuBuffer vertexBuffer_, indexBuffer_;
    GpuTransfer transfer_;
    std::uint32_t vertexRoom_ = 0, indexRoom_ = 0, transferRoom_ = 0; // bytes
    GpuBuffer joints_; // the shaders want one; no animal has any
    bool uploaded_ = false;

    GpuPipeline solidPipe_, fadingPipe_, sunPipe_, depthPipe_;
    bool failed_ = false, depthFailed_ = false;
};

} // namespace vyr::render3d
