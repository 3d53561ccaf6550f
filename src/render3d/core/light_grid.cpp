/*
 * Sorts lights into a flat grid over x and z, so that the lights near a place can be found from
 * its cell, and carries the result to the GPU. LightGrid::build packs everything into one array of
 * 32-bit words: first the lights, then a table with one word per cell, then the light indices the
 * table points to. It walks the lights twice, once to count and once to fill. LightGridBuffer owns
 * the storage buffer and records the copy; ensure must succeed before upload does anything.
 */
#include "render3d/core/light_grid.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <limits>

namespace vyr::render3d {

void LightGrid::build(std::span<const GridLight> lights, int maxPerCell, float minCell) {
    // Reset before the early return, so that no lights means an empty grid and not the last one.
    data.clear();
    across = down = count = maxInCell = dropped = 0;
    lights = lights.first(std::min(lights.size(), kMostLights));
    if (lights.empty()) return;

    float left = std::numeric_limits<float>::max(), top = left, right = -left, bottom = -left;
    for (const GridLight& light : lights) {
        left = std::min(left, light.binX - light.binRadius);
        right = std::max(right, light.binX + light.binRadius);
        top = std::min(top, light.binZ - light.binRadius);
        bottom = std::max(bottom, light.binZ + light.binRadius);
    }
    originX = left;
    originZ = top;
    const auto cellsOver = [&](float extent) {
        // At least one cell, even where the extent is zero.
        return std::max(static_cast<int>(std::ceil(extent / cellSize)), 1);
    };
    // Starts with 128 cells along the longer side, or fewer if minCell is larger, and coarsens
    // until the total fits. An extent of 2560 by 1280 starts at size 20 with 128 by 64 cells; one
    // step on, size 25 gives 103 by 52.
    for (cellSize = std::max(std::max(right - left, bottom - top) / 128, minCell);; cellSize *= 1.25f) {
        across = cellsOver(right - left);
        down = cellsOver(bottom - top);
        if (static_cast<std::size_t>(across) * static_cast<std::size_t>(down) <= kMostCells) break;
    }
    count = static_cast<int>(lights.size());

    // The count shares a word with the first index and has eight bits, hence 255.
    const auto most = static_cast<std::uint32_t>(std::clamp(maxPerCell, 1, 255));
    const auto forCellsOf = [&](const GridLight& light, auto use) {
        const auto cells = [&](float centre, float origin, int number) {
            const auto at = [&](float value) {
                return static_cast<int>(std::floor((value - origin) / cellSize));
            };
            // An edge that falls exactly on the grid's far border would give an index one past the
            // last cell.
            return std::pair{std::max(at(centre - light.binRadius), 0),
                             std::min(at(centre + light.binRadius), number - 1)};
        };
        const auto [x0, x1] = cells(light.binX, originX, across);
        const auto [z0, z1] = cells(light.binZ, originZ, down);
        for (int z = z0; z <= z1; ++z)
            for (int x = x0; x <= x1; ++x) {
                const float cellX = originX + static_cast<float>(x) * cellSize,
                            cellZ = originZ + static_cast<float>(z) * cellSize;
                // Distance from the light to the nearest point of the cell, 0 when inside. For a
                // cell from 10 to 20 and a light at 25, dx is 5. This leaves out corner cells that
                // the bounding square covers but the circle does not reach.
                const float dx = std::max({cellX - light.binX, light.binX - cellX - cellSize, 0.0f}),
                            dz = std::max({cellZ - light.binZ, light.binZ - cellZ - cellSize, 0.0f});
                if (dx * dx + dz * dz <= light.binRadius * light.binRadius)
                    use(static_cast<std::size_t>(z) * static_cast<std::size_t>(across) +
                        static_cast<std::size_t>(x));
            }
    };
    const std::size_t cells = static_cast<std::size_t>(across) * static_cast<std::size_t>(down);
    cellCount_.assign(cells, 0);
    std::size_t entries = 0;
    for (const GridLight& light : lights)
        forCellsOf(light, [&](std::size_t cell) {
            // Earlier lights win when a cell or the whole list is full. dropped counts pairs of
            // light and cell, not lights.
            if (cellCount_[cell] < most && entries < kMostEntries) {
                ++cellCount_[cell];
                ++entries;
            } else {
                ++dropped;
            }
        });

    // Both starts count groups of four words; a light takes 48 bytes, or three groups. Ten lights,
    // 100 cells and 50 entries give tableStart 30, indexStart 55 and 272 words in all.
    tableStart = 3 * static_cast<std::uint32_t>(count);
    indexStart = tableStart + static_cast<std::uint32_t>((cells + 3) / 4);
    data.assign((indexStart + (entries + 3) / 4) * 4, 0);
    for (std::size_t i = 0; i < lights.size(); ++i) {
        // Only the part before binX is copied; the fields from there on serve the sorting here.
        static_assert(offsetof(GridLight, binX) == 48);
        std::memcpy(&data[12 * i], &lights[i], 48);
    }
    cellFirst_.resize(cells);
    std::uint32_t first = 0;
    for (std::size_t cell = 0; cell < cells; ++cell) {
        cellFirst_[cell] = first;
        // Count in the low eight bits, first index above. Counts of 2, 0 and 3 give first indices
        // 0, 2 and 2, and the third word is 3 + 2 * 256 = 515.
        data[4 * tableStart + cell] = cellCount_[cell] | first << 8;
        first += cellCount_[cell];
        maxInCell = std::max(maxInCell, static_cast<int>(cellCount_[cell]));
    }
    // The same walk again meets the same limits.
    std::vector<std::uint32_t>& room = cellCount_;
    for (std::size_t i = 0; i < lights.size(); ++i)
        forCellsOf(lights[i], [&](std::size_t cell) {
            // The lights a cell accepted are the first ones that reached it, so counting its room
            // down picks the same ones again.
            if (room[cell] == 0) return;
            --room[cell];
            data[4 * indexStart + cellFirst_[cell]++] = static_cast<std::uint32_t>(i);
        });
}

bool LightGridBuffer::ensure(SDL_GPUDevice* device, std::uint32_t bytes) {
    // An existing buffer is kept whatever size is asked for; to get another size, call release
    // first.
    if (buffer_) return true;
    release();
    device_ = device;
    SDL_GPUBufferCreateInfo info{};
    info.usage = SDL_GPU_BUFFERUSAGE_GRAPHICS_STORAGE_READ;
    info.size = bytes;
    buffer_ = SDL_CreateGPUBuffer(device, &info);
    capacity_ = buffer_ ? bytes : 0;
    return buffer_ != nullptr;
}

void LightGridBuffer::upload(SDL_GPUCommandBuffer* commands, std::span<const std::byte> bytes) {
    // Bytes beyond the capacity are cut off. Before a successful ensure the capacity is 0, so
    // nothing is uploaded.
    bytes = bytes.first(std::min<std::size_t>(bytes.size(), capacity_));
    if (bytes.empty() || !commands) return;
    if (!transfer_) {
        SDL_GPUTransferBufferCreateInfo info{};
        info.usage = SDL_GPU_TRANSFERBUFFERUSAGE_UPLOAD;
        info.size = capacity_;
        transfer_ = SDL_CreateGPUTransferBuffer(device_, &info);
    }
    void* mapped = transfer_ ? SDL_MapGPUTransferBuffer(device_, transfer_, true) : nullptr;
    if (!mapped) return;
    std::memcpy(mapped, bytes.data(), bytes.size());
    SDL_UnmapGPUTransferBuffer(device_, transfer_);
    // Opens a copy pass of its own, so no other pass may be open on these commands.
    SDL_GPUCopyPass* pass = SDL_BeginGPUCopyPass(commands);
    if (!pass) return;
    const SDL_GPUTransferBufferLocation from{transfer_, 0};
    const SDL_GPUBufferRegion to{buffer_, 0, static_cast<Uint32>(bytes.size())};
    SDL_UploadToGPUBuffer(pass, &from, &to, true);
    SDL_EndGPUCopyPass(pass);
}

// May be called repeatedly, as the pointers are cleared. It must run while the device still
// exists.
void LightGridBuffer::release() {
    if (!device_) return;
    if (buffer_) SDL_ReleaseGPUBuffer(device_, buffer_);
    if (transfer_) SDL_ReleaseGPUTransferBuffer(device_, transfer_);
    buffer_ = nullptr;
    transfer_ = nullptr;
    capacity_ = 0;
}

} // namespace vyr::render3d
