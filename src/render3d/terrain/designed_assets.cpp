// The pack of the designed ground, and what it needs on the GPU.
#include "render/shipped_files.h"
#include "render3d/core/picture_file.h"
#include "render3d/core/shaders.h"
#include "render3d/models/gltf_import.h"
#include "render3d/terrain/designed_pipelines.h"
#include "render3d/terrain/designed_terrain.h"
#include "render3d/terrain/parallel.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <string>

namespace fs = std::filesystem;

namespace vyr::render3d {

namespace {

constexpr int kSize = DesignedTerrain::kTextureSize;
constexpr std::size_t kPixels = std::size_t{kSize} * kSize;
// A material's place in this list is its index everywhere below: in the job list, in
// materialAlbedo, materialNormal and materialMean, and as the layer of the texture arrays. Crag
// and Cliff are used as such indices, so reordering the names means reordering those as well.
constexpr std::array<const char*, DesignedTerrain::kMaterials> kMaterialDirs{
    "sand", "torvs", "rock", "cliff", "rough", "spice", "concrete", "crag"};
// Each name stands for two files in rocks, a .jpg with the colours and a .glb with the mesh. The
// place in the list is also the rock's layer in rockArray.
constexpr std::array<const char*, DesignedTerrain::kRocks> kRockNames{"boulder_a", "boulder_b", "boulder_c",
                                                                      "boulder_d", "boulder_e", "cliff_a"};

using Picture = std::vector<std::uint8_t>;
// One picture to read. A worker fills in picture, and an empty one counts as missing later on.
struct Job {
    fs::path file;
    int channels;
    Picture picture{};
};

// Red goes into the lowest byte: packed(1, 2, 3, 255) gives 0xFF030201. Nothing is masked, so a
// part above 255 would spill into its neighbour.
std::uint32_t packed(std::uint32_t red, std::uint32_t green, std::uint32_t blue, std::uint32_t alpha) {
    return red | green << 8 | blue << 16 | alpha << 24;
}

} // namespace

DesignedTerrain::DesignedTerrain(SDL_GPUDevice* device) : device_(device) {}
DesignedTerrain::~DesignedTerrain() = default;

// Looks up one file that belongs to the pack and climbs from it: the file's folder is sand, then
// materials, then assets/terrain. An empty path is handed on as it is, and loadAssets turns it
// down.
fs::path DesignedTerrain::assetsDir() {
    const fs::path materials = render::shippedPath("assets/terrain/materials/sand/albedo.jpg");
    return materials.empty() ? materials : materials.parent_path().parent_path().parent_path();
}

// Gives null when the pack or the pipelines fail, so a caller gets either a usable object or none.
// The pack has to be loaded before init, which sizes the rock vertex buffer by the vertices read.
std::unique_ptr<DesignedTerrain> DesignedTerrain::create(SDL_GPUDevice* device,
                                                         SDL_GPUTextureFormat colourFormat,
                                                         SDL_GPUTextureFormat depthFormat,
                                                         SDL_GPUSampleCount samples, int anisotropy) {
    auto result = std::make_unique<DesignedTerrain>(device);
    result->anisotropy_ = std::max(anisotropy, 1);
    if (!result->loadAssets(assetsDir()) || !result->init(colourFormat, depthFormat, samples)) return nullptr;
    return result;
}

// --- The pack ----------------------------------------------------------------------------------------------

bool DesignedTerrain::loadAssets(const fs::path& dir) {
    if (dir.empty()) {
        SDL_Log(
            "3D terrain: Designed needs assets/terrain (run tools/fetch_terrain_assets) - using the original "
            "tiles");
        return false;
    }
    const std::uint64_t start = SDL_GetTicksNS();
    // Four jobs per material in the order albedo, normal, height, ao, then one per rock. Picture k
    // of material m is job 4 * m + k, so the normals of cliff (material 3) are job 13. The loops
    // below rely on this order.
    std::vector<Job> jobs;
    for (const char* name : kMaterialDirs)
        for (const auto& [file, channels] :
             {std::pair{"albedo.jpg", 3}, {"normal.jpg", 3}, {"height.jpg", 1}, {"ao.jpg", 1}})
            jobs.push_back({dir / "materials" / name / file, channels});
    for (const char* name : kRockNames) jobs.push_back({dir / "rocks" / (std::string(name) + ".jpg"), 4});
    // The list has its full length before the workers start, and each worker writes only its own
    // element, so no lock is needed.
    inParallel(static_cast<int>(jobs.size()), [&](int number) {
        Job& job = jobs[static_cast<std::size_t>(number)];
        job.picture = readPicture(job.file, kSize, job.channels);
    });

    // Colour and normals are required, while height and ao may be missing and get substitutes
    // below. Only the crag may be absent as a whole; any other gap gives up the entire pack.
    for (std::size_t m = 0; m < kMaterials; ++m) {
        const bool there = !jobs[4 * m].picture.empty() && !jobs[4 * m + 1].picture.empty();
        if (m == Crag) hasCrag = there;
        if (there || m == Crag) continue;
        SDL_Log("3D terrain: missing textures in %s - using the original tiles",
                (dir / "materials" / kMaterialDirs[m]).string().c_str());
        return false;
    }
    inParallel(kMaterials, [&](int number) {
        const auto m = static_cast<std::size_t>(number);
        if (m == Crag && !hasCrag) return;
        const Picture &albedo = jobs[4 * m].picture, &normal = jobs[4 * m + 1].picture,
                      &height = jobs[4 * m + 2].picture, &open = jobs[4 * m + 3].picture;
        materialAlbedo[m].resize(kPixels);
        materialNormal[m].resize(kPixels);
        std::array<double, 3> sum{};
        // Occlusion scales the colour by 0.45 to 1: a value of 0 turns an albedo of 200 into about
        // 90, and 255 leaves it at 200. Without an ao picture the colour stays unchanged.
        for (std::size_t i = 0; i < kPixels; ++i) {
            // Hollows are dark already in the colour.
            const float light = open.empty() ? 1 : static_cast<float>(open[i]) * 0.55f / 255 + 0.45f;
            std::array<std::uint32_t, 3> colour{};
            for (std::size_t part = 0; part < 3; ++part) {
                const float value = static_cast<float>(albedo[3 * i + part]) * light;
                sum[part] += value;
                colour[part] = static_cast<std::uint32_t>(std::min(value, 255.0f));
            }
            // The alpha of the colour carries the height, with the middle value 128 where there is
            // no height picture.
            materialAlbedo[m][i] = packed(colour[0], colour[1], colour[2], height.empty() ? 128 : height[i]);
            materialNormal[m][i] = packed(normal[3 * i], normal[3 * i + 1], normal[3 * i + 2], 255);
        }
        // The mean is taken from the shaded colour before it is cut to whole numbers, and stays on
        // the scale of 0 to 255.
        for (std::size_t part = 0; part < 3; ++part)
            materialMean[m][part] = static_cast<float>(sum[part] / kPixels);
    });
    // Has to wait until the workers are done, because it copies the finished cliff. The layer of
    // the crag is thus filled even without pictures of its own.
    if (!hasCrag) {
        materialAlbedo[Crag] = materialAlbedo[Cliff];
        materialNormal[Crag] = materialNormal[Cliff];
        materialMean[Crag] = materialMean[Cliff];
    }

    int rockMeshes = 0;
    // One after the other, since loadRock appends to the shared rockVertices. A rock that fails is
    // left out of the count but does not fail the pack.
    for (std::size_t r = 0; r < kRocks; ++r)
        rockMeshes += loadRock(r, dir / "rocks" / (std::string(kRockNames[r]) + ".glb"),
                               jobs[4 * kMaterials + r].picture);
    SDL_Log("3D terrain: Designed - %d materials, %d rock meshes (%zu vertices) from %s in %.0f ms", 7,
            rockMeshes, rockVertices.size() / 8, dir.string().c_str(),
            static_cast<double>(SDL_GetTicksNS() - start) / 1e6);
    return true;
}

bool DesignedTerrain::loadRock(std::size_t rock, const fs::path& file,
                               const std::vector<std::uint8_t>& colours) {
    Model3D model;
    std::string error;
    // Leaves before anything is changed, so a failed rock adds no vertices.
    if (colours.empty() || !loadGltfModel(file.string(), {}, model, error)) return false;
    // Counted in vertices, not floats: position, normal and texture coordinates make eight floats
    // each.
    const std::size_t first = rockVertices.size() / 8;
    // x and z start inside out so that the first vertex sets both ends. The height starts at 0, so
    // it is measured from the ground plane and not from the lowest vertex.
    Vec3 low{1e9f, 0, 1e9f}, high{-1e9f, 0, -1e9f};
    // Both parts go into one unbroken run of vertices, which drawRocks draws without an index
    // buffer.
    for (const formats::MeshPart* part : {&model.body, &model.turret})
        for (const formats::MeshVertex& vertex : part->vertices) {
            const Vec3 &at = vertex.position, &n = vertex.normal;
            rockVertices.insert(rockVertices.end(),
                                {at.x, at.y, at.z, n.x, n.y, n.z, vertex.uv[0], vertex.uv[1]});
            low = {std::min(low.x, at.x), 0, std::min(low.z, at.z)};
            high = {std::max(high.x, at.x), std::max(high.y, at.y), std::max(high.z, at.z)};
        }
    rockFirstVertex[rock] = static_cast<std::uint32_t>(first);
    rockVertexCount[rock] = static_cast<std::uint32_t>(rockVertices.size() / 8 - first);
    rockHeight[rock] = std::max(high.y, 4.0f);
    // True only when the rock is strictly longer along z: 10 by z and 6 by x gives true, a square
    // footprint false.
    rockLongZ[rock] = high.z - low.z > high.x - low.x;
    rockAlbedo[rock].resize(kPixels);
    std::array<double, 3> sum{};
    for (std::size_t i = 0; i < kPixels; ++i) {
        // The pictures are read with four channels, but the fourth is ignored and the alpha set to
        // full.
        rockAlbedo[rock][i] = packed(colours[4 * i], colours[4 * i + 1], colours[4 * i + 2], 255);
        for (std::size_t part = 0; part < 3; ++part) sum[part] += colours[4 * i + part];
    }
    for (std::size_t part = 0; part < 3; ++part)
        rockMean[rock][part] = static_cast<float>(sum[part] / kPixels);
    return true;
}

// --- On the GPU --------------------------------------------------------------------------------------------

bool DesignedTerrain::init(SDL_GPUTextureFormat colour, SDL_GPUTextureFormat depth,
                           SDL_GPUSampleCount samples) {
    // Kept first because scenePipeline reads these members, now and again when ensureFaithPipeline
    // runs later.
    colourFormat_ = colour;
    depthFormat_ = depth;
    samples_ = samples;
    terrainPipe = scenePipeline(kGroundInput, ShaderId::TerrainVertex, ShaderId::DesignedFragment,
                                "terrain_v2 terrainPipe");
    if (!terrainPipe) {
        SDL_Log("3D terrain: pipeline failed: %s", SDL_GetError());
        return false;
    }
    rockPipe = scenePipeline(kRockInput, ShaderId::RockVertex, ShaderId::RockFragment, "terrain_v2 rockPipe");
    if (!rockPipe) {
        SDL_Log("3D terrain: rock pipeline failed: %s", SDL_GetError());
        return false;
    }

    materialSampler = makeMaterialSampler(device_, anisotropy_);
    // Eleven levels reach from a side of 1024 down to a single texel.
    constexpr int kLevels = 11;
    albedoArray = newTexture(kSize, kSize, kLevels, kMaterials);
    normalArray = newTexture(kSize, kSize, kLevels, kMaterials);
    rockArray = newTexture(kSize, kSize, kLevels, kRocks);
    // Only the space is made here; uploadPack fills it. A buffer that could not be made does not
    // fail init, as drawableRocks then gives no rocks and the ground is drawn alone.
    if (!rockVertices.empty())
        rockVertexBuffer = makeBuffer(device_, SDL_GPU_BUFFERUSAGE_VERTEX,
                                      static_cast<std::uint32_t>(rockVertices.size() * sizeof(float)));
    return materialSampler && albedoArray && normalArray && rockArray;
}

GpuPipeline DesignedTerrain::scenePipeline(const SDL_GPUVertexInputState& input, ShaderId vertex,
                                           ShaderId fragment, const char* name) const {
    // The create info only points at this local description, so it has to live until makePipeline
    // has returned.
    SDL_GPUColorTargetDescription target{};
    target.format = colourFormat_;
    SDL_GPUGraphicsPipelineCreateInfo info = solidPipelineInfo(depthFormat_);
    info.vertex_input_state = input;
    info.multisample_state.sample_count = samples_;
    info.target_info.color_target_descriptions = &target;
    info.target_info.num_color_targets = 1;
    return makePipeline(device_, info, vertex, fragment, name);
}

bool DesignedTerrain::ensureFaithPipeline() {
    // Tried until the first outcome: success is remembered by faithPipe, failure by
    // faithUnavailable, so a failing device is not asked again.
    if (faithPipe) return true;
    if (faithUnavailable) return false;
    GpuPipeline pipe = scenePipeline(kGroundInput, ShaderId::TerrainVertex, ShaderId::FaithfulFragment,
                                     "terrain_v2 faithPipe");
    if (!pipe) SDL_Log("3D terrain: faithful pipeline failed: %s", SDL_GetError());
    SDL_GPUSamplerCreateInfo sampler{};
    sampler.min_filter = sampler.mag_filter = SDL_GPU_FILTER_LINEAR;
    sampler.mipmap_mode = SDL_GPU_SAMPLERMIPMAPMODE_LINEAR;
    sampler.max_lod = 16;
    // Changes the address mode in the shared description and makes a sampler from it, so the
    // filters are the same for both.
    const auto repeating = [&](SDL_GPUSamplerAddressMode mode) {
        sampler.address_mode_u = sampler.address_mode_v = sampler.address_mode_w = mode;
        return GpuSampler(device_, SDL_CreateGPUSampler(device_, &sampler));
    };
    guideClampSampler = repeating(SDL_GPU_SAMPLERADDRESSMODE_CLAMP_TO_EDGE);
    guideMirrorSampler = repeating(SDL_GPU_SAMPLERADDRESSMODE_MIRRORED_REPEAT);
    // The pipeline is stored only together with the clamping sampler, so a set faithPipe means
    // that both exist. The mirroring one may be missing; drawGround checks for it before it
    // mirrors.
    if (pipe && guideClampSampler) {
        faithPipe = std::move(pipe);
        return true;
    }
    SDL_Log("3D terrain: Designed (faithful) is not available here - using the Designed layout");
    faithUnavailable = true;
    return false;
}

} // namespace vyr::render3d
