/*
 * Holds the renderer's compiled shaders inside the program and makes GPU shader objects from them
 * on request. The bytes are embedded at build time, and the table kShaders ties them to a stage, a
 * log name and the resource counts that SDL wants. createShader looks up its entry by ShaderId,
 * asks deviceHasShaders whether the device takes SPIR-V, and hands back an owning handle, which is
 * empty on failure.
 */
#include "render3d/core/shaders.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_log.h>

#include <array>
#include <span>

namespace vyr::render3d {

namespace {

// #embed turns the file into a list of byte values, so the array takes its size from the file and
// has no terminator. The file must be found when this source is compiled.
constexpr unsigned char kTerrainVertex[] = {
#embed "terrain.vert.spv"
};
constexpr unsigned char kTerrainFragment[] = {
#embed "terrain.frag.spv"
};
// Appears in the log as terrain2_fs: the names in the table often differ from those of the
// embedded files.
constexpr unsigned char kDesignedFragment[] = {
#embed "designed.frag.spv"
};
constexpr unsigned char kFaithfulFragment[] = {
#embed "faithful.frag.spv"
};
constexpr unsigned char kRockVertex[] = {
#embed "rock.vert.spv"
};
constexpr unsigned char kRockFragment[] = {
#embed "rock.frag.spv"
};
constexpr unsigned char kSpriteVertex[] = {
#embed "sprite.vert.spv"
};
constexpr unsigned char kSpriteFragment[] = {
#embed "sprite.frag.spv"
};
// The only fragment entry with no samplers and no buffers of either kind.
constexpr unsigned char kDepthFragment[] = {
#embed "depth.frag.spv"
};
constexpr unsigned char kClutterVertex[] = {
#embed "clutter.vert.spv"
};
constexpr unsigned char kClutterFragment[] = {
#embed "clutter.frag.spv"
};
// Listed as fxc_vs, with all counts at 0, so it can't read a uniform buffer.
constexpr unsigned char kFullscreenVertex[] = {
#embed "fullscreen.vert.spv"
};
constexpr unsigned char kSsaoFragment[] = {
#embed "ssao.frag.spv"
};
constexpr unsigned char kSsaoBlurFragment[] = {
#embed "ssao_blur.frag.spv"
};
// This and the model shadow's vertex shader are the only vertex entries with a storage buffer.
constexpr unsigned char kModelVertex[] = {
#embed "model.vert.spv"
};
constexpr unsigned char kModelShadowVertex[] = {
#embed "model_shadow.vert.spv"
};
constexpr unsigned char kModelFragment[] = {
#embed "model.frag.spv"
};
constexpr unsigned char kModelPbrFragment[] = {
#embed "model_pbr.frag.spv"
};
constexpr unsigned char kModelShadowFragment[] = {
#embed "model_shadow.frag.spv"
};
constexpr unsigned char kHazeFragment[] = {
#embed "haze3d.frag.spv"
};
constexpr unsigned char kHazeEaseFragment[] = {
#embed "haze_ease.frag.spv"
};
// The only vertex entry that samples textures; it has two.
constexpr unsigned char kHazePuffVertex[] = {
#embed "haze_puff.vert.spv"
};
constexpr unsigned char kHazePuffFragment[] = {
#embed "haze_puff.frag.spv"
};
constexpr unsigned char kHazePuffDepthFragment[] = {
#embed "haze_puff_depth.frag.spv"
};
constexpr unsigned char kHazePuffOverFragment[] = {
#embed "haze_puff_over.frag.spv"
};
constexpr unsigned char kHazeDustMapFragment[] = {
#embed "haze_dust_map.frag.spv"
};
constexpr unsigned char kHazeMarchFragment[] = {
#embed "haze_march.frag.spv"
};
constexpr unsigned char kHazeResolveFragment[] = {
#embed "haze_resolve.frag.spv"
};
constexpr unsigned char kHazeVolumeOverFragment[] = {
#embed "haze_volume_over.frag.spv"
};
constexpr unsigned char kParticleVertex[] = {
#embed "particle.vert.spv"
};
constexpr unsigned char kParticleFragment[] = {
#embed "particle.frag.spv"
};
constexpr unsigned char kParticleHalfFragment[] = {
#embed "particle_half.frag.spv"
};

// Filled by position, so the order of the fields is part of the table's format. The last three
// numbers are samplers, uniform buffers and storage buffers: terrain3_fs with 13, 3, 1 has 13
// samplers. They must match what the shader declares, so change them together with it.
struct Entry {
    const char* name;
    SDL_GPUShaderStage stage;
    // Refers to the arrays above without copying; these live as long as the program.
    std::span<const unsigned char> code;
    Uint32 samplers, uniforms, storage;
};
// Short names for the table. Its order must follow ShaderId, since the id is the index: an entry
// put in the wrong place compiles but yields another shader.
constexpr auto kVertex = SDL_GPU_SHADERSTAGE_VERTEX;
constexpr auto kFragment = SDL_GPU_SHADERSTAGE_FRAGMENT;

// By ShaderId.
constexpr std::array<Entry, 32> kShaders{{
    {"terrain_vs", kVertex, kTerrainVertex, 0, 1, 0},
    {"terrain_fs", kFragment, kTerrainFragment, 4, 2, 1},
    {"terrain2_fs", kFragment, kDesignedFragment, 7, 2, 1},
    {"terrain3_fs", kFragment, kFaithfulFragment, 13, 3, 1},
    {"rock_vs", kVertex, kRockVertex, 0, 1, 0},
    {"rock_fs", kFragment, kRockFragment, 4, 2, 1},
    {"sprite_vs", kVertex, kSpriteVertex, 0, 1, 0},
    {"sprite_fs", kFragment, kSpriteFragment, 3, 2, 1},
    {"depth_fs", kFragment, kDepthFragment, 0, 0, 0},
    {"clutter_vs", kVertex, kClutterVertex, 0, 1, 0},
    {"clutter_fs", kFragment, kClutterFragment, 3, 2, 1},
    {"fxc_vs", kVertex, kFullscreenVertex, 0, 0, 0},
    {"ssao_fs", kFragment, kSsaoFragment, 1, 1, 0},
    {"ssaoblur_fs", kFragment, kSsaoBlurFragment, 2, 1, 0},
    {"model_vs", kVertex, kModelVertex, 0, 1, 1},
    {"model_shadow_vs", kVertex, kModelShadowVertex, 0, 1, 1},
    {"model_fs", kFragment, kModelFragment, 4, 2, 1},
    {"model_pbr_fs", kFragment, kModelPbrFragment, 6, 3, 1},
    {"model_shadow_fs", kFragment, kModelShadowFragment, 0, 1, 0},
    {"haze3d_fs", kFragment, kHazeFragment, 5, 2, 0},
    {"haze3dsm_fs", kFragment, kHazeEaseFragment, 2, 1, 0},
    {"haze3dpuff_vs", kVertex, kHazePuffVertex, 2, 1, 0},
    {"haze3dpuff_fs", kFragment, kHazePuffFragment, 4, 3, 0},
    {"haze3dpfz_fs", kFragment, kHazePuffDepthFragment, 4, 2, 0},
    {"haze3dpuffc_fs", kFragment, kHazePuffOverFragment, 5, 3, 0},
    {"haze3dmap_fs", kFragment, kHazeDustMapFragment, 5, 3, 0},
    {"haze3dvol_fs", kFragment, kHazeMarchFragment, 6, 3, 0},
    {"haze3dres_fs", kFragment, kHazeResolveFragment, 6, 3, 0},
    {"haze3dcomp_fs", kFragment, kHazeVolumeOverFragment, 6, 3, 0},
    {"fx_vs", kVertex, kParticleVertex, 0, 1, 0},
    {"fx_fs", kFragment, kParticleFragment, 1, 1, 0},
    {"fxc_fs", kFragment, kParticleHalfFragment, 1, 1, 0},
}};

} // namespace

// False for a null device too. The formats come as a bit mask, and SPIR-V is the one format
// embedded here, so a driver that takes only others is refused.
bool deviceHasShaders(SDL_GPUDevice* device) {
    return device && (SDL_GetGPUShaderFormats(device) & SDL_GPU_SHADERFORMAT_SPIRV);
}

GpuShaderHandle createShader(SDL_GPUDevice* device, ShaderId id) {
    // The id is used without a range check, so it must be a real ShaderId below 32.
    const Entry& entry = kShaders[static_cast<std::size_t>(id)];
    if (!deviceHasShaders(device)) {
        // The driver is asked for its name only when there is a device, since a null one also ends
        // up here.
        SDL_Log("3D: no shader format for GPU driver %s", device ? SDL_GetGPUDeviceDriver(device) : "none");
        return {};
    }
    // Zeroed first, so that the fields not set below, such as the count of storage textures, stay
    // 0.
    SDL_GPUShaderCreateInfo info{};
    info.code = entry.code.data();
    info.code_size = entry.code.size();
    // Every embedded shader has to name its entry point main.
    info.entrypoint = "main";
    info.format = SDL_GPU_SHADERFORMAT_SPIRV;
    info.stage = entry.stage;
    info.num_samplers = entry.samplers;
    info.num_uniform_buffers = entry.uniforms;
    info.num_storage_buffers = entry.storage;
    GpuShaderHandle shader(device, SDL_CreateGPUShader(device, &info));
    // A failure is logged but not thrown: the empty handle is returned, and the caller has to test
    // it. The error text is read before any other SDL call can replace it.
    if (!shader) SDL_Log("3D: shader %s failed: %s", entry.name, SDL_GetError());
    return shader;
}

} // namespace vyr::render3d
