/*
 * Paints the designed ground of a map into textures that the 2D renderer can draw. build makes the
 * heights and the chunks, 16 cells square, and paintAll fills them; only then is ready_ true and
 * has update something to show. From then on update compares world and light with what was
 * painted, about four times a second collects the changed cells as one dirty rectangle per chunk,
 * and repaints one chunk a call. The dirty rectangles and ready_ carry the state from frame to
 * frame, and paint is the way to the GPU for the whole map, new light and small changes alike.
 */
#include "render3d/terrain/terrain_baker.h"

#include "game/world/world.h"
#include "render/battlefield/scene_light.h"
#include "render/frame_probe.h"
#include "render/sprites/tile_atlas.h"
#include "render3d/core/gpu.h"
#include "render3d/core/switches.h"
#include "render3d/terrain/designed_pipelines.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace vyr::render3d {

namespace {

// Chunks start at cell 0, so a cell's chunk is its coordinate divided by this.
constexpr int kChunk = 16;        // cells
constexpr int kShadowSize = 2048; // pixels
constexpr auto kFormat = SDL_GPU_TEXTUREFORMAT_R8G8B8A8_UNORM;
constexpr auto kSampled = SDL_GPU_TEXTUREUSAGE_SAMPLER,
               kDepthTarget = SDL_GPU_TEXTUREUSAGE_DEPTH_STENCIL_TARGET,
               kColourTarget = SDL_GPU_TEXTUREUSAGE_COLOR_TARGET;

double msSince(std::uint64_t start) {
    return static_cast<double>(SDL_GetTicksNS() - start) / 1e6;
}

} // namespace

// --- Rectangles of cells -----------------------------------------------------------------------------------

TerrainBaker::Cells TerrainBaker::Cells::within(const Cells& other) const {
    // The far edges x1 and y1 are exclusive. Rectangles that do not meet give an end before the
    // start: {2, 2, 9, 9} within {16, 0, 32, 16} is {16, 2, 9, 9}, which covers no cell.
    return {std::max(x0, other.x0), std::max(y0, other.y0), std::min(x1, other.x1), std::min(y1, other.y1)};
}

// Grows to the box around both, which may take in cells that neither had: {0, 0, 2, 2} and {10,
// 10, 12, 12} become {0, 0, 12, 12}, 144 cells instead of 8.
void TerrainBaker::Cells::add(const Cells& other) {
    // The inverted rectangles that within may return would otherwise pull the edges to places
    // where nothing changed.
    if (other.empty()) return;
    *this = empty() ? other
                    : Cells{std::min(x0, other.x0), std::min(y0, other.y0), std::max(x1, other.x1),
                            std::max(y1, other.y1)};
}

// --- Making it ---------------------------------------------------------------------------------------------

TerrainBaker::Tuning::Tuning() {
    // atoi reads text that is not a number as 0, so such a value counts as 0 and not as the
    // default.
    const auto number = [](SwitchName name, int otherwise) {
        return isSet(name) ? std::atoi(switchValue(name)) : otherwise;
    };
    // 0 means that nothing is timed; a switch that is set gives at least one repeat.
    repeats = isSet("VYR_BAKE_TIMING") ? std::max(number("VYR_BAKE_TIMING", 1), 1) : 0;
    tiles = number("VYR_BAKE_DETAIL", 1) != 0;
    firstViewAtOnce = number("VYR_BAKE_DETAIL_SYNC", 1) != 0;
    ramp = !isSet("VYR_BAKE_NORAMP");
    selfTest = isSet("VYR_BAKE_TEST");
    // Megabytes to bytes. The cast comes before the shift because 2048 MB, the upper limit, is
    // 2^31 and would not fit an int.
    tileBytes = static_cast<std::size_t>(std::clamp(number("VYR_BAKE_DETAIL_MB", 160), 8, 2048)) << 20;
    pixelsPerFrame =
        static_cast<std::size_t>(std::clamp(number("VYR_BAKE_DETAIL_FRAME", 1 << 20), 1 << 16, 1 << 26));
}

// Null means that the caller has to draw the ordinary tiles; each reason is logged.
std::unique_ptr<TerrainBaker> TerrainBaker::create(SDL_Renderer* renderer) {
    SDL_GPUDevice* device = gpuDeviceOf(renderer);
    if (!device) {
        SDL_Log("Terrain: Designed needs the SDL GPU renderer - using the tiles");
        return nullptr;
    }
    if (!deviceHasShaders(device)) {
        SDL_Log("Terrain: Designed - no shaders for GPU driver %s in this build - using the tiles",
                SDL_GetGPUDeviceDriver(device));
        return nullptr;
    }
    // A software device is accepted only when hasTime is set or the user chose a resolution by
    // switch.
    if (gpuIsSoftware() && !hasTime && !isSet("VYR_BAKE_PPC")) { // it would take minutes
        SDL_Log("Terrain: Designed needs a graphics card - using the tiles");
        return nullptr;
    }
    std::unique_ptr<TerrainBaker> result(new TerrainBaker(renderer));
    // The move must be written out: inside a conditional expression the local is not moved by
    // itself, and a unique_ptr cannot be copied. When init fails, the half-made baker is destroyed
    // here.
    return result->init() ? std::move(result) : nullptr;
}

TerrainBaker::TerrainBaker(SDL_Renderer* renderer) : renderer_(renderer), device_(gpuDeviceOf(renderer)) {}

TerrainBaker::~TerrainBaker() {
    if (tilesPainted_ > 0)
        SDL_Log(
            "Terrain: Designed (2D) detail tiles: %llu baked, %llu evicted, peak %.1f MB resident (budget "
            "%zu MB)",
            static_cast<unsigned long long>(tilesPainted_), static_cast<unsigned long long>(tilesEvicted_),
            static_cast<double>(mostTileBytes_) / (1 << 20), tuning_.tileBytes >> 20);
    // A fence belongs to whoever got it from the submission. Releasing it does not wait for the
    // GPU.
    if (pending_) SDL_ReleaseGPUFence(device_, pending_);
}

bool TerrainBaker::init() {
    const auto fits = [&](SDL_GPUTextureFormat format, SDL_GPUTextureUsageFlags usage) {
        return SDL_GPUTextureSupportsFormat(device_, format, SDL_GPU_TEXTURETYPE_2D, usage);
    };
    // The most precise format first. D16 is not asked for, since SDL guarantees it as a depth
    // target.
    depthFormat_ = fits(SDL_GPU_TEXTUREFORMAT_D32_FLOAT, kDepthTarget)   ? SDL_GPU_TEXTUREFORMAT_D32_FLOAT
                   : fits(SDL_GPU_TEXTUREFORMAT_D24_UNORM, kDepthTarget) ? SDL_GPU_TEXTUREFORMAT_D24_UNORM
                                                                         : SDL_GPU_TEXTUREFORMAT_D16_UNORM;
    // The shadow map is drawn to and then sampled, so the format must allow both uses.
    shadowFormat_ = fits(SDL_GPU_TEXTUREFORMAT_D32_FLOAT, kDepthTarget | kSampled)
                        ? SDL_GPU_TEXTUREFORMAT_D32_FLOAT
                        : SDL_GPU_TEXTUREFORMAT_D16_UNORM;
    // Colour and depth are attached to the same pass and need the same sample count, so both must
    // manage four.
    if (SDL_GPUTextureSupportsSampleCount(device_, kFormat, SDL_GPU_SAMPLECOUNT_4) &&
        SDL_GPUTextureSupportsSampleCount(device_, depthFormat_, SDL_GPU_SAMPLECOUNT_4))
        samples_ = SDL_GPU_SAMPLECOUNT_4;
    designed_ = DesignedTerrain::create(device_, kFormat, depthFormat_, samples_, 8);
    if (!designed_) return false;
    designed_->baked2D = true;
    tilesOff_ = !tuning_.tiles;

    SDL_GPUSamplerCreateInfo sampler{};
    sampler.min_filter = sampler.mag_filter = SDL_GPU_FILTER_LINEAR;
    sampler.address_mode_u = sampler.address_mode_v = sampler.address_mode_w =
        SDL_GPU_SAMPLERADDRESSMODE_CLAMP_TO_EDGE;
    linear_ = {device_, SDL_CreateGPUSampler(device_, &sampler)};
    // The same settings once more, but this sampler compares depths: it yields how far the
    // reference is less than or equal to the stored depth, not the depth itself.
    sampler.enable_compare = true;
    sampler.compare_op = SDL_GPU_COMPAREOP_LESS_OR_EQUAL;
    shadowSampler_ = {device_, SDL_CreateGPUSampler(device_, &sampler)};
    shadowMap_ = makeTexture(device_, shadowFormat_, kShadowSize, kShadowSize, kSampled | kDepthTarget);
    blank_ = makeTexture(device_, kFormat, 1, 1, kSampled);

    SDL_GPUGraphicsPipelineCreateInfo info = solidPipelineInfo(shadowFormat_);
    info.vertex_input_state = kGroundInput;
    // Pushes the stored depth a little away from the light, more on slopes, so that ground does
    // not shade itself through rounding.
    info.rasterizer_state.enable_depth_bias = true;
    info.rasterizer_state.depth_bias_constant_factor = 2;
    info.rasterizer_state.depth_bias_slope_factor = 2.5f;
    depthPipe_ = makePipeline(device_, info, ShaderId::TerrainVertex, ShaderId::DepthFragment,
                              "terrain_bake terrainDepthPipe");
    // The results are checked together, as nothing before this line draws with them.
    if (linear_ && shadowSampler_ && shadowMap_ && blank_ && depthPipe_) return true;
    SDL_Log("Terrain: Designed (2D) setup failed: %s", SDL_GetError());
    return false;
}

// --- One map -----------------------------------------------------------------------------------------------

int TerrainBaker::pixelsPerCell(int chunks) {
    // The budget is shared by all cells, 256 to a chunk, and the side is rounded down to a
    // multiple of 16. 16 chunks: 50331648 / 4096 = 12288 pixels a cell, root 110.9, six steps, so
    // 96. One chunk would get 432 and is held to 128; very large maps get 32 even where that
    // exceeds the budget.
    constexpr double kMostPixels = 48 * 1048576; // of all chunks together
    const int steps = static_cast<int>(std::sqrt(kMostPixels / std::max(1, 256 * chunks)) / 16);
    return steps < 2 ? 32 : std::min(16 * steps, 128);
}

// Each level has half the side of the one before, and its index is the same in textures and views.
// After a failure the surface holds just the levels made so far.
bool TerrainBaker::makeTextures(Surface& surface, int levels) {
    for (int level = 0; level < levels; ++level) {
        // The product is taken before the shift: 16 cells of 96 pixels give 1536, 768 and 384.
        const int side = surface.cells * surface.pxPerCell >> level;
        GpuTexture texture = makeTexture(device_, kFormat, side, side, kSampled | kColourTarget);
        if (!texture) {
            SDL_Log("Designed terrain (2D): texture %dx%d failed: %s", side, side, SDL_GetError());
            return false;
        }
        // The renderer's texture is wrapped around the existing GPU texture, so what is painted
        // there shows without a copy. Format and size must agree with those given to makeTexture;
        // ABGR8888 is the same byte order, R first, on little-endian machines.
        const SDL_PropertiesID props = SDL_CreateProperties();
        SDL_SetPointerProperty(props, SDL_PROP_TEXTURE_CREATE_GPU_TEXTURE_POINTER, texture.get());
        SDL_SetNumberProperty(props, SDL_PROP_TEXTURE_CREATE_FORMAT_NUMBER, SDL_PIXELFORMAT_ABGR8888);
        SDL_SetNumberProperty(props, SDL_PROP_TEXTURE_CREATE_ACCESS_NUMBER, SDL_TEXTUREACCESS_STATIC);
        SDL_SetNumberProperty(props, SDL_PROP_TEXTURE_CREATE_WIDTH_NUMBER, side);
        SDL_SetNumberProperty(props, SDL_PROP_TEXTURE_CREATE_HEIGHT_NUMBER, side);
        render::TexturePtr view(SDL_CreateTextureWithProperties(renderer_, props));
        SDL_DestroyProperties(props);
        if (!view) {
            SDL_Log("Designed terrain (2D): chunk texture failed: %s", SDL_GetError());
            return false;
        }
        SDL_SetTextureBlendMode(view.get(), SDL_BLENDMODE_NONE);
        SDL_SetTextureScaleMode(view.get(), SDL_SCALEMODE_LINEAR);
        surface.textures.push_back(std::move(texture));
        surface.views.push_back(std::move(view));
    }
    return true;
}

bool TerrainBaker::makeChunks() {
    // The old textures go first, so that memory need not hold two maps at once.
    tiles_.clear();
    tileBytes_ = 0;
    chunks_.clear();
    multisampled_.reset();
    resolved_.reset();
    depth_.reset();
    // Rounded up, so that a rest gets a chunk too: 70 cells make (70 + 15) / 16 = 5.
    chunksX_ = (mapWidth_ + kChunk - 1) / kChunk;
    chunksY_ = (mapHeight_ + kChunk - 1) / kChunk;
    pxPerCell_ = pixelsPerCell(chunksX_ * chunksY_);
    if (gpuIsSoftware()) pxPerCell_ = std::min(pxPerCell_, 64);
    // Comes last and so overrides both the budget and the limit for software devices.
    if (const char* wanted = switchValue("VYR_BAKE_PPC")) pxPerCell_ = std::clamp(std::atoi(wanted), 8, 128);
    targetSize_ = kChunk * pxPerCell_;
    // A detail tile of 4 x 4 cells at 256 pixels a cell needs 1024; chunks and tiles share these
    // targets.
    if (!tilesOff_) targetSize_ = std::max(targetSize_, 1024);
    const bool many = samples_ != SDL_GPU_SAMPLECOUNT_1;
    if (many)
        multisampled_ =
            makeTexture(device_, kFormat, targetSize_, targetSize_, kColourTarget, 1, 0, samples_);
    depth_ = makeTexture(device_, depthFormat_, targetSize_, targetSize_, kDepthTarget, 1, 0, samples_);
    resolved_ = makeTexture(device_, kFormat, targetSize_, targetSize_, kSampled | kColourTarget);
    if (!depth_ || !resolved_ || (many && !multisampled_)) {
        SDL_Log("Designed terrain (2D): texture %dx%d failed: %s", targetSize_, targetSize_, SDL_GetError());
        return false;
    }
    // Row by row: noteChanges finds a chunk at row * chunksX_ + column.
    for (int y = 0; y < mapHeight_; y += kChunk)
        for (int x = 0; x < mapWidth_; x += kChunk) {
            Surface& chunk = chunks_.emplace_back();
            // At the right and lower edges the place is cut to the map, while the texture keeps
            // its full 16 cells. On a map 70 cells wide the last chunk covers 64 to 70.
            chunk.place = {x, y, std::min(x + kChunk, mapWidth_), std::min(y + kChunk, mapHeight_)};
            chunk.cells = kChunk;
            chunk.pxPerCell = pxPerCell_;
            if (!makeTextures(chunk, 3)) return false;
        }
    return true;
}

void TerrainBaker::build(const game::World& world, const render::TileAtlas& atlas) {
    buildStarted_ = SDL_GetTicksNS();
    // Nothing may be shown or painted until the new chunks exist; a return or failure further down
    // leaves it so.
    ready_ = false;
    triesLeft_ = 0;
    world_ = &world;
    groundKey_ = groundKey(world);
    atlas_ = &atlas;
    mapWidth_ = world.width;
    mapHeight_ = world.height;
    builtFaithful_ = faithful;
    // World, atlas and size are already noted, so update does not build an empty map again with
    // every frame.
    if (mapWidth_ < 1 || mapHeight_ < 1) return;
    const std::vector<float> means = DesignedTerrain::tileMeans(&atlas);
    designed_->faithful = faithful;
    // The guide must be ready before terrain_.build, which reads it, and it also decides which sun
    // directions are used.
    const TerrainGuide* guide = designed_->prepareGuide(world, &atlas, false);
    baseSun_ = guide ? DesignedTerrain::faithfulBakeSun() : Terrain::sunDirection();
    baseShadowSun_ = guide ? DesignedTerrain::faithfulBakeShadowSun() : Terrain::sunDirection();
    // Needs the two base directions set just above.
    applyLight();
    // Must be set before the ground is built: here the ground gets no pads under buildings.
    terrain_.foundationsEnabled = false;
    terrain_.sun = baseSun_;
    terrain_.build(world, means, true, guide);
    designed_->build(world, terrain_, means);
    peak_ = 0;
    for (const TerrainVertex& vertex : terrain_.vertices) peak_ = std::max(peak_, vertex.pos.y);
    groundChanged_ = true;

    // Allows five attempts at painting. Chunks that were only partly made are dropped.
    if (makeChunks())
        triesLeft_ = 5;
    else
        chunks_.clear();
}

// What the GPU loses is painted again with the next frame; a map is given up only when it never works.
void TerrainBaker::paintAll() {
    std::vector<Job> jobs;
    for (Surface& chunk : chunks_) jobs.push_back({&chunk, chunk.place});
    // Waits for the GPU, so that ready_ is not set before the chunks are filled.
    if (!paint(std::move(jobs), true, "whole map")) {
        // After the last failure update stops trying, since triesLeft_ is 0, until something calls
        // for a new build.
        if (--triesLeft_ == 0) chunks_.clear();
        return;
    }
    ready_ = true;
    firstView_ = tuning_.firstViewAtOnce;
    polledAt_ = SDL_GetTicksNS();
    SDL_Log(
        "Terrain: Designed%s (2D) %dx%d cells, %zu chunks of %d px (%d px per cell, %dx MSAA): build %.0f ms",
        builtFaithful_ && designed_->guide.active ? " (faithful)" : "", mapWidth_, mapHeight_, chunks_.size(),
        kChunk * pxPerCell_, pxPerCell_, 1 << samples_, msSince(buildStarted_));
    // Four bytes a pixel. The factor 1.3125 is 1 + 1/4 + 1/16 for the three levels; the 9 is four
    // samples each of colour and depth plus the resolved image, the 2 is depth and image alone.
    const auto megabytes = [](double pixels) { return 4 * pixels / (1 << 20); };
    const double chunk = static_cast<double>(kChunk) * pxPerCell_, target = targetSize_;
    SDL_Log(
        "Terrain: Designed (2D) GPU memory: chunks %.0f MB, render targets %.0f MB, detail tiles up to %zu "
        "MB (levels 64..256 px per cell, 4 x 4-cell tiles, %zu texels per frame)",
        megabytes(1.3125 * static_cast<double>(chunks_.size()) * chunk * chunk),
        megabytes((multisampled_ ? 9 : 2) * target * target + kShadowSize * kShadowSize),
        tuning_.tileBytes >> 20, tuning_.pixelsPerFrame);
    if (tuning_.selfTest)
        for (Surface& each : chunks_) markTestPlaces(each);
}

// Small places all over the map, which are then painted again: nothing of it may show.
void TerrainBaker::markTestPlaces(Surface& surface) const {
    // A surface keeps one rectangle, so the places inside it merge: in the first chunk of a large
    // map they become {3, 2, 16, 12}.
    for (int y = 2; y + 3 < mapHeight_; y += 7)
        for (int x = 3; x + 3 < mapWidth_; x += 6)
            surface.dirty.add(Cells{x, y, x + 3, y + 3}.within(surface.place));
}

// --- Keeping it up to date ---------------------------------------------------------------------------------

void TerrainBaker::applyLight() {
    // Noted first, so that update sees no difference as long as the light stays the same. When
    // painting fails, update puts the old value back.
    painted_ = light;
    render::SceneLight scene;
    scene.sunAzimuth = light.azimuth;
    scene.sunElevation = light.elevation;
    const auto turned = [&](Vec3 base) {
        const auto sun = scene.sunDirection({base.x, base.y, base.z});
        const Vec3 way{sun[0], sun[1], sun[2]};
        // A vector shorter than a millionth has no usable direction; straight up stands in and
        // avoids a division by almost nothing.
        return formats::dot(way, way) > 1e-12f ? formats::normalised(way) : Vec3{0, 1, 0};
    };
    sun_ = turned(baseSun_);
    shadowSun_ = turned(baseShadowSun_);
    detailSun_ = turned(Terrain::sunDirection());
    lights_ = {};
    lights_.info[2] = light.saturation;
    for (std::size_t i = 0; i < 3; ++i) {
        lights_.sunColor[i] = light.sun[i];
        lights_.ambColor[i] = light.ambient[i];
    }
}

// Records all jobs into one command buffer and submits it. True only if every recording and the
// submission succeeded; without wait that does not mean that the GPU is done.
bool TerrainBaker::paint(std::vector<Job> jobs, bool wait, const char* what) {
    const int repeats = wait ? 1 : std::max(tuning_.repeats, 1);
    // Earlier work would otherwise count in the measured time.
    if (tuning_.repeats > 0) SDL_WaitForGPUIdle(device_);
    const std::uint64_t start = SDL_GetTicksNS();
    SDL_GPUCommandBuffer* commands = gpuAcquire(device_, "Terrain bake");
    if (!commands) return false;
    bool painted = true;
    // A failed recording does not end the function: an acquired command buffer still has to be
    // submitted.
    for (int i = 0; i < repeats; ++i) painted &= record(commands, jobs);
    const double recorded = msSince(start);
    SDL_GPUFence* fence = gpuSubmitWithFence(commands, "Terrain bake");
    designed_->submitted(fence != nullptr);
    // None of the buffer's uploads took place, so ground and blank texture are marked as still to
    // be sent.
    if (!fence) {
        groundChanged_ = true;
        blankUploaded_ = false;
        return false;
    }
    if (wait || tuning_.repeats > 0) {
        SDL_WaitForGPUFences(device_, true, &fence, 1);
        SDL_ReleaseGPUFence(device_, fence);
        int cells = 0;
        for (const Job& job : jobs) cells += job.cells.count();
        if (tuning_.repeats > 0)
            SDL_Log("Terrain: Designed (2D) %s: %zu region(s), %d cells in %.2f ms (CPU recording %.2f ms)",
                    what, jobs.size(), cells, msSince(start) / repeats, recorded);
    } else {
        // Only the newest fence is kept; the older one is released without waiting.
        if (pending_) SDL_ReleaseGPUFence(device_, pending_);
        pending_ = fence;
    }
    return painted;
}

// What changes on a cell shows up to three cells away.
void TerrainBaker::noteChanges(const game::World& world) {
    changed_.clear();
    designed_->update(world, &changed_);
    for (const int cell : changed_) {
        // Cells are numbered row by row: on a map 64 wide, 135 is x 7, y 2.
        const int x = cell % mapWidth_, y = cell / mapWidth_;
        const Cells around{x - 3, y - 3, x + 4, y + 4};
        // The surroundings can reach into neighbouring chunks: x 14 spans 11 to 17 and so marks
        // columns 0 and 1. The limits keep the index on the map.
        for (int row = std::max(0, y - 3) / kChunk; row <= std::min((y + 3) / kChunk, chunksY_ - 1); ++row)
            for (int column = std::max(0, x - 3) / kChunk; column <= std::min((x + 3) / kChunk, chunksX_ - 1);
                 ++column) {
                Surface& chunk = chunks_[static_cast<std::size_t>(row * chunksX_ + column)];
                chunk.dirty.add(around.within(chunk.place));
            }
        // No search for the right tiles is needed, since add ignores a rectangle that misses the
        // tile.
        for (auto& [key, tile] : tiles_) tile.dirty.add(around.within(tile.place));
    }
}

// One place a frame.
void TerrainBaker::repaintChanges() {
    // The first in row order; the others keep their rectangles for later frames.
    const auto chunk = std::ranges::find_if(chunks_, [](const Surface& each) { return !each.dirty.empty(); });
    if (chunk == chunks_.end()) return;
    // The rectangle is cleared only after success, so a failed repaint is tried again with the
    // next frame.
    if (!paint({{&*chunk, chunk->dirty}}, false, "re-baked")) return;
    render::FrameProbe::addNumber("chunkRebakeCells", chunk->dirty.count());
    chunk->dirty = {};
}

// True when there is painted ground to draw. Call it once a frame, as repairs and retries advance
// by one step a call.
bool TerrainBaker::update(const game::World& world, const render::TileAtlas& atlas) {
    constexpr std::uint64_t kPollEvery = 250'000'000;                   // ns
    // Another world object on the same ground keeps its textures. Setting polledAt_ to 0 makes the
    // poll below due at once, so the differences are found in this call.
    if (ready_ && world_ != &world && groundKey(world) == groundKey_) { // what differs is painted again
        world_ = &world;
        designed_->beginsAgain = true;
        polledAt_ = 0;
    }
    if (world_ != &world || atlas_ != &atlas || mapWidth_ != world.width || mapHeight_ != world.height ||
        builtFaithful_ != faithful)
        build(world, atlas);
    if (triesLeft_ > 0 && !ready_) paintAll();
    if (!ready_) return false;
    const std::uint64_t now = SDL_GetTicksNS();
    if (light != painted_) {
        const Light before = painted_;
        applyLight();
        // The light is in every pixel, so each chunk is painted whole, and that also settles
        // whatever was dirty.
        std::vector<Job> jobs;
        for (Surface& chunk : chunks_) jobs.push_back({&chunk, chunk.place});
        if (paint(std::move(jobs), true, "new light")) {
            for (Surface& chunk : chunks_) chunk.dirty = {};
            // Detail tiles still carry the old light.
            tiles_.clear();
            tileBytes_ = 0;
            firstView_ = true;
            SDL_Log("Terrain: re-baked under a new light in %.0f ms", msSince(now));
        } else {
            painted_ = before; // tried again with the next frame
        }
    }
    if (now - polledAt_ > kPollEvery) {
        polledAt_ = now;
        noteChanges(world);
        // Both must go: with the old key, the shortcut at the top could take the world for the
        // same ground and skip the build. The old picture stays for this frame.
        if (!terrain_.fits(world)) { // the next frame builds it anew
            world_ = nullptr;
            groundKey_ = 0;
        }
    }
    repaintChanges();
    return true;
}

} // namespace vyr::render3d
