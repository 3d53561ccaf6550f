// Paints places of the designed ground from straight above.
#include "render3d/terrain/terrain_baker.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <span>

namespace vyr::render3d {

namespace {

// The shadow's softness is counted in these steps: 4 of them are 1/512 of the map's width.
constexpr float kShadowTexel = 1 / 2048.0f;

struct Region { // world pixels
    float x0, z0, x1, z1;
};

SDL_GPURenderPass* beginPass(SDL_GPUCommandBuffer* commands, const SDL_GPUColorTargetInfo* colour,
                             SDL_GPUTexture* depth, SDL_GPUStoreOp keepDepth) {
    // The depth is cleared whatever keepDepth says, which only decides whether it outlives the
    // pass: the shadow map must, for the painting reads it, while the painting's own depth need
    // not.
    const SDL_GPUDepthStencilTargetInfo target = clearedDepth(depth, keepDepth);
    return SDL_BeginGPURenderPass(commands, colour, colour ? 1 : 0, &target);
}

} // namespace

// The sun's view of a place, deep enough for the whole map.
TerrainBaker::SunView TerrainBaker::sunView(const Cells& cells) const {
    // A cell is 32 world pixels wide.
    const auto pixels = [](int cell) { return 32 * static_cast<float>(cell); };
    const Region r{pixels(cells.x0), pixels(cells.y0), pixels(cells.x1), pixels(cells.y1)};
    const float ceiling = peak_ + 64;
    // The eye stands towards the sun from the middle of the place. The view is parallel, so the
    // distance does not change sizes. The sun must not be straight overhead, as side comes from a
    // cross product with the upward axis.
    const Vec3 eye = Vec3{(r.x0 + r.x1) / 2, ceiling / 2, (r.z0 + r.z1) / 2} + shadowSun_ * 4000,
               forward = shadowSun_ * -1, side = formats::normalised(formats::cross(forward, {0, 1, 0})),
               up = formats::cross(side, forward);
    constexpr float kMost = std::numeric_limits<float>::max();
    float left = kMost, right = -kMost, bottom = kMost, top = -kMost, nearest = kMost, farthest = -kMost;
    for (const float x : {r.x0, r.x1})
        for (const float y : {0.0f, ceiling})
            for (const float z : {r.z0, r.z1}) {
                // The eight corners of the place, measured along the sun's own axes, give the
                // smallest window that holds it, with 16 pixels to spare on each side.
                const Vec3 way = Vec3{x, y, z} - eye;
                const float a = formats::dot(way, side), b = formats::dot(way, up);
                left = std::min(left, a - 16);
                right = std::max(right, a + 16);
                bottom = std::min(bottom, b - 16);
                top = std::max(top, b + 16);
            }
    for (const float x : {-64.0f, pixels(mapWidth_) + 64})
        for (const float y : {-16.0f, peak_ + 128})
            for (const float z : {-64.0f, pixels(mapHeight_) + 64}) {
                // The depth takes in the whole map, so that a far hill between the sun and the
                // place is not cut away. The sides need no such care: light is parallel, and what
                // lies beside the window cannot shade the place.
                const float depth = formats::dot(Vec3{x, y, z} - eye, forward);
                nearest = std::min(nearest, depth);
                farthest = std::max(farthest, depth);
            }
    const float near = std::max(nearest - 1, 1.0f), depth = farthest + 1 - near, w = right - left,
                h = top - bottom;
    // Listed column by column. The third row is forward itself, so depth grows away from the sun.
    const Mat4 look{{side.x, up.x, forward.x, 0, side.y, up.y, forward.y, 0, side.z, up.z, forward.z, 0,
                     -formats::dot(side, eye), -formats::dot(up, eye), -formats::dot(forward, eye), 1}};
    // Brings left and right to -1 and 1, and the depth from near to near + depth to 0 and 1. With
    // left at -100 and right at 300, a point at 100 comes to 0.5 - 0.5 = 0.
    const Mat4 projection{{2 / w, 0, 0, 0, 0, 2 / h, 0, 0, 0, 0, 1 / depth, 0, -(left + right) / w,
                           -(bottom + top) / h, -near / depth, 1}};
    // recordJob needs the depth to turn a distance into a share of it, and the width and height to
    // match the softness of differently sized views.
    return {projection * look, std::max(farthest - nearest, 1.0f), w, h};
}

// The rows of the height field between two lines.
std::array<std::uint32_t, 2> TerrainBaker::indexRange(float north, float south) const {
    // Lines beyond the map are pulled back to it, and first always leaves a row below it. This
    // needs at least two rows of vertices.
    const int first =
                  std::clamp(static_cast<int>(std::floor(north / terrain_.spacing)), 0, terrain_.vertsY - 2),
              end = std::min(static_cast<int>(std::ceil(south / terrain_.spacing)), terrain_.vertsY - 1);
    const int row = 6 * (terrain_.vertsX - 1);
    return {static_cast<std::uint32_t>(row * first),
            static_cast<std::uint32_t>(row * std::max(end - first, 1))};
}

// Whether all that is needed was recorded.
bool TerrainBaker::uploadGround(SDL_GPUCommandBuffer* commands,
                                const std::vector<DesignedTerrain::RockInst>& rocks) {
    SDL_GPUCopyPass* pass = SDL_BeginGPUCopyPass(commands);
    if (!pass) return false;
    // The flag is set only when the upload was recorded, so a failure is tried again the next
    // time.
    if (!blankUploaded_) {
        constexpr std::uint32_t kNothing = 0;
        blankUploaded_ = uploadTexture(device_, pass, blank_, std::as_bytes(std::span(&kNothing, 1)), 1, 1);
    }
    // Both buffers are made anew, as the size may have changed. The ground counts as changed until
    // both uploads have been recorded.
    if (groundChanged_) {
        const auto vertices = std::as_bytes(std::span(terrain_.vertices)),
                   indices = std::as_bytes(std::span(terrain_.indices));
        vertices_ =
            makeBuffer(device_, SDL_GPU_BUFFERUSAGE_VERTEX, static_cast<std::uint32_t>(vertices.size()));
        indices_ = makeBuffer(device_, SDL_GPU_BUFFERUSAGE_INDEX, static_cast<std::uint32_t>(indices.size()));
        groundChanged_ = !uploadBuffer(device_, pass, vertices_, vertices) ||
                         !uploadBuffer(device_, pass, indices_, indices);
    }
    bool complete = blankUploaded_ && !groundChanged_;
    if (!rocks.empty()) {
        if (!rocks_ || rockRoom_ < rocks.size()) {
            // Half as much room again, so that a slowly growing number of rocks does not need a
            // new buffer each time: 1536 at first, 3000 for 2000 rocks.
            rockRoom_ = std::max(1024u, static_cast<std::uint32_t>(rocks.size())) * 3 / 2;
            rocks_ = makeBuffer(device_, SDL_GPU_BUFFERUSAGE_VERTEX,
                                rockRoom_ * static_cast<std::uint32_t>(sizeof(DesignedTerrain::RockInst)));
        }
        // Sent for each batch, as the list is put together for just these jobs.
        complete &= uploadBuffer(device_, pass, rocks_, std::as_bytes(std::span(rocks)));
    }
    // Reached after failed uploads too, because an open copy pass would block all that follows on
    // these commands.
    SDL_EndGPUCopyPass(pass);
    return complete;
}

// False: not all could be painted.
bool TerrainBaker::record(SDL_GPUCommandBuffer* commands, std::vector<Job>& jobs) {
    designed_->prepare(commands);
    // The rocks that stand on each place or throw their shadow on it.
    std::vector<DesignedTerrain::RockInst> rocks;
    std::vector<DesignedTerrain::RockSet> sets;
    for (const Job& job : jobs) {
        constexpr float kReach = 112; // world pixels
        DesignedTerrain::RockSet& set = sets.emplace_back();
        const auto reaches = [](float at, int from, int to) {
            // A place from cell 16 to 20 spans 512 to 640 and takes rocks from 400 to 752.
            return at >= 32 * static_cast<float>(from) - kReach && at <= 32 * static_cast<float>(to) + kReach;
        };
        // A rock near several places is stored once for each, so that every job finds its own
        // rocks in one stretch of the buffer.
        for (const DesignedTerrain::RockInst& rock : designed_->rocks) {
            if (!reaches(rock.position.x, job.cells.x0, job.cells.x1) ||
                !reaches(rock.position.z, job.cells.y0, job.cells.y1))
                continue;
            const std::size_t mesh =
                std::min(static_cast<std::size_t>(rock.layer), DesignedTerrain::kRocks - 1);
            // A set knows only the start and the length of a mesh's run. The rocks of one mesh
            // must therefore follow one another in designed_->rocks.
            if (set.count[mesh]++ == 0) set.first[mesh] = static_cast<std::uint32_t>(rocks.size());
            rocks.push_back(rock);
        }
    }
    // Comes before the jobs because a copy pass cannot lie inside a render pass, and because it
    // may replace rocks_, whose handle the sets take afterwards.
    if (!uploadGround(commands, rocks)) return false;
    for (std::size_t i = 0; i < jobs.size(); ++i) {
        // No set would mean all rocks.
        sets[i].buffer = rocks_.get();
        recordJob(commands, jobs[i], &sets[i]);
    }
    return true;
}

void TerrainBaker::recordJob(SDL_GPUCommandBuffer* commands, const Job& job,
                             const DesignedTerrain::RockSet* rocks) {
    Surface& surface = *job.surface;
    // A surface with smaller copies of its picture is a chunk; a detail tile has one texture only.
    const bool chunk = surface.textures.size() > 1, guided = builtFaithful_ && designed_->guide.active;
    const bool whole = job.cells.x0 == surface.place.x0 && job.cells.y0 == surface.place.y0 &&
                       job.cells.x1 == surface.place.x1 && job.cells.y1 == surface.place.y1;
    Cells cells = job.cells;
    // At the map's edge the place is smaller than the surface. A full repaint covers the whole
    // square all the same, so its size can match the shared targets.
    if (whole) cells = {cells.x0, cells.y0, cells.x0 + surface.cells, cells.y0 + surface.cells};
    const int p = surface.pxPerCell, w = (cells.x1 - cells.x0) * p, h = (cells.y1 - cells.y0) * p;
    const Region r{32 * static_cast<float>(cells.x0), 32 * static_cast<float>(cells.y0),
                   32 * static_cast<float>(cells.x1), 32 * static_cast<float>(cells.y1)};

    // A small place has the shadows of its whole surface, or its border would show.
    const SunView sun = sunView({surface.place.x0, surface.place.y0, surface.place.x0 + surface.cells,
                                 surface.place.y0 + surface.cells});
    float softness = 1;
    if (!chunk) { // as soft as those of a chunk
        const int x = surface.place.x0 / 16 * 16, y = surface.place.y0 / 16 * 16;
        const SunView usual = sunView({x, y, x + 16, y + 16});
        // Softness counts in shadow map texels, and a smaller view makes each of them smaller on
        // the ground. If this view is a quarter as wide and as high as a chunk's, the result is 4,
        // and the soft edge stays equally wide in the world.
        softness = std::sqrt(usual.width * usual.height / std::max(1.0f, sun.width * sun.height));
    }
    const SDL_GPUBufferBinding vertex{vertices_.get(), 0}, index{indices_.get(), 0};
    if (SDL_GPURenderPass* pass = beginPass(commands, nullptr, shadowMap_.get(), SDL_GPU_STOREOP_STORE)) {
        // Ground outside the place is drawn as well, since it may throw its shadow in.
        const auto [first, count] = indexRange(r.z0 - 160, r.z1 + (guided ? 64 : 16));
        SDL_BindGPUGraphicsPipeline(pass, depthPipe_.get());
        SDL_PushGPUVertexUniformData(commands, 0, &sun.matrix, sizeof sun.matrix);
        SDL_BindGPUVertexBuffers(pass, 0, &vertex, 1);
        SDL_BindGPUIndexBuffer(pass, &index, SDL_GPU_INDEXELEMENTSIZE_32BIT);
        SDL_DrawGPUIndexedPrimitives(pass, count, 1, first, 0, 0);
        designed_->drawShadow(pass, commands, sun.matrix, shadowFormat_, rocks, true);
        SDL_EndGPURenderPass(pass);
    }

    DesignedTerrain::Frame frame;
    const float wide = r.x1 - r.x0, deep = r.z1 - r.z0, range = peak_ + 512;
    // Height changes only the depth, never the place on the screen, so hills do not lean. North is
    // at the top. Depth runs from 0 at peak_ + 256 down to 1 at -256.
    frame.viewProj = {{2 / wide, 0, 0, 0, 0, 0, -1 / range, 0, 0, -2 / deep, 0, 0, -1 - 2 * r.x0 / wide,
                       1 + 2 * r.z0 / deep, (peak_ + 256) / range, 1}};
    frame.eye = {(r.x0 + r.x1) / 2, 4000, (r.z0 + r.z1) / 2};
    frame.sunDir = sun_;
    frame.ambient = 0.46f;
    frame.diffuse = 0.78f;
    frame.shadowFloor = guided ? 0.3f : 0.12f;
    // Far beyond the eye's height of 4000, so that no fog gets into the painting.
    frame.fogStart = 1e8f;
    frame.fogEnd = 2e8f;
    frame.mapSize = {32 * static_cast<float>(mapWidth_), 32 * static_cast<float>(mapHeight_)};
    frame.bakedFor2D = true;
    frame.shroudTex = blank_.get();
    frame.clampSampler = linear_.get();
    frame.lightViewProj = sun.matrix;
    frame.shadowTex = shadowMap_.get();
    frame.shadowSampler = shadowSampler_.get();
    // The last value is a distance divided by the depth of the sun's view, so it means the same
    // length in the world however deep that view is.
    frame.shadowParams = {1, softness * (guided ? 4.0f : 2.0f) * kShadowTexel, guided ? 0.3f : 0.12f,
                          (guided ? 3.5f : 1.0f) / sun.depth};
    frame.lights = &lights_;
    if (guided) {
        frame.detailSun = detailSun_;
        frame.reliefLight = {0.7f, 0.5f};
    }

    // Beginning the pass clears the whole target, so a part cannot be painted into the picture
    // directly without wiping the rest. It goes by way of resolved_, as does a surface of another
    // size than the shared targets.
    const bool direct = whole && w == targetSize_;
    SDL_GPUTexture* const picture = surface.textures[0].get();
    SDL_GPUTexture* const to = direct ? picture : resolved_.get();
    SDL_GPUColorTargetInfo colour{};
    colour.texture = multisampled_ ? multisampled_.get() : to;
    colour.clear_color = {0, 0, 0, 1};
    colour.load_op = SDL_GPU_LOADOP_CLEAR;
    // With several samples, only the resolved picture is kept.
    colour.store_op = multisampled_ ? SDL_GPU_STOREOP_RESOLVE : SDL_GPU_STOREOP_STORE;
    colour.resolve_texture = multisampled_ ? to : nullptr;
    if (SDL_GPURenderPass* pass = beginPass(commands, &colour, depth_.get(), SDL_GPU_STOREOP_DONT_CARE)) {
        // Confines a small job to the corner of the shared target from which it is copied below.
        const SDL_GPUViewport viewport{0, 0, static_cast<float>(w), static_cast<float>(h), 0, 1};
        SDL_SetGPUViewport(pass, &viewport);
        const auto [first, count] = indexRange(r.z0 - 8, r.z1 + 8);
        designed_->draw(pass, commands, vertices_.get(), indices_.get(), count, frame, first, rocks);
        SDL_EndGPURenderPass(pass);
    }

    // Where the job lies within its surface, in texels; 0, 0 for a whole one.
    const auto x = static_cast<Uint32>((cells.x0 - surface.place.x0) * p),
               y = static_cast<Uint32>((cells.y0 - surface.place.y0) * p), width = static_cast<Uint32>(w),
               height = static_cast<Uint32>(h);
    if (!direct) {
        if (SDL_GPUCopyPass* pass = SDL_BeginGPUCopyPass(commands)) {
            const SDL_GPUTextureLocation from{resolved_.get(), 0, 0, 0, 0, 0}, place{picture, 0, 0, x, y, 0};
            SDL_CopyGPUTextureToTexture(pass, &from, &place, width, height, 1, false);
            SDL_EndGPUCopyPass(pass);
        }
    }
    // Each smaller picture is made from the one before, so the order matters, and the copy above
    // must be done first. Only the changed part is redone: x 192 and width 64 become 96 and 32,
    // then 48 and 16.
    for (std::size_t level = 1; level < surface.textures.size(); ++level) {
        const auto region = [&](std::size_t i) {
            return SDL_GPUBlitRegion{
                surface.textures[i].get(), 0, 0, x >> i, y >> i, width >> i, height >> i};
        };
        SDL_GPUBlitInfo info{};
        info.source = region(level - 1);
        info.destination = region(level);
        // Keeps what lies around the changed part.
        info.load_op = SDL_GPU_LOADOP_LOAD;
        info.filter = SDL_GPU_FILTER_LINEAR;
        SDL_BlitGPUTexture(commands, &info);
    }
}

} // namespace vyr::render3d
