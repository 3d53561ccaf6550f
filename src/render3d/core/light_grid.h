// Many small lights for the shaders: a grid over the ground whose cells list the lights that reach into them.
#pragma once

#include "formats/data/vectors.h"

#include <SDL3/SDL_gpu.h>

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace vyr::render3d {

using formats::Vec3;

struct GridLight {
    Vec3 pos;
    float radius = 0; // where its light ends
    Vec3 color;
    float beam = 0; // 1: a soft headlight beam
    Vec3 spotDir;
    float spotCos = -2; // of a cone's edge; -2: it shines all round
    // The circle on the ground that it lights, for sorting it into cells.
    float binX = 0, binZ = 0, binRadius = 0;
};

struct LightGrid {
    static constexpr std::size_t kMostLights = 768, kMostEntries = 98304, kMostCells = 16384;
    static constexpr std::uint32_t kMostBytes = kMostLights * 48 + kMostCells * 4 + kMostEntries * 4;

    void build(std::span<const GridLight> lights, int maxPerCell, float minCell);

    // As the shaders read it, in units of four words: three for each light, then the table of cells (count
    // and first entry << 8), then the lists of lights.
    std::vector<std::uint32_t> data;
    float originX = 0, originZ = 0, cellSize = 32; // world pixels
    int across = 0, down = 0;
    int count = 0;
    std::uint32_t tableStart = 0, indexStart = 0; // units
    int maxInCell = 0;
    int dropped = 0; // entries without room

private:
    std::vector<std::uint32_t> cellCount_, cellFirst_;
};

// The same on the GPU.
class LightGridBuffer {
public:
    LightGridBuffer() = default;
    ~LightGridBuffer() { release(); }
    LightGridBuffer(const LightGridBuffer&) = delete;
    LightGridBuffer& operator=(const LightGridBuffer&) = delete;

    // False: it cannot be made now.
    bool ensure(SDL_GPUDevice* device, std::uint32_t bytes);
    void upload(SDL_GPUCommandBuffer* commands, std::span<const std::byte> bytes);
    SDL_GPUBuffer* buffer() const { return buffer_; }

private:
    void release();

    SDL_GPUDevice* device_ = nullptr;
    SDL_GPUBuffer* buffer_ = nullptr;
    SDL_GPUTransferBuffer* transfer_ = nullptr;
    std::uint32_t capacity_ = 0;
};

} // namespace vyr::render3d
