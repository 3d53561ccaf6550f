// Close-up pictures of the ground, from an optional pack: the colour, the relief and the light of seven kinds
// of ground, all block-compressed. Main thread only.
#pragma once

#include "render3d/core/frame_light.h"
#include "render3d/core/gpu_objects.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace vyr::render3d {

// One picture of the pack with its smaller levels, the largest first.
struct PhotoTexture {
    enum class Format : std::uint32_t { Bc1 = 1, Bc5 = 5 };

    static std::optional<PhotoTexture> parse(std::vector<std::uint8_t> file); // nothing for a damaged file

    Format format = Format::Bc1;
    std::uint32_t size = 0, levels = 0; // pixels along each side
    std::array<float, 3> mean{};        // colour, 0 to 1

    std::span<const std::uint8_t> level(std::uint32_t index) const;
    std::vector<std::uint32_t> pixels(std::uint32_t index) const; // RGBA

private:
    std::size_t levelBytes(std::uint32_t index) const;

    std::vector<std::uint8_t> file_;
};

class PhotoTerrain {
public:
    static constexpr std::size_t kRoles = 7;   // sand, ripples, gravel, rock, rough rock, cliff, concrete
    static constexpr std::size_t kKinds = 3;   // colour, normal, and occlusion with roughness and height
    using Repeats = std::array<float, kRoles>; // world pixels

    static std::string packDir(); // empty: no complete pack is installed
    // Null, with the reason in the log, without a usable pack.
    static std::unique_ptr<PhotoTerrain> create(SDL_GPUDevice* device, int anisotropy);
    // The usual sizes, but for those that the text gives ("300,200"); less than 8 changes nothing.
    static Repeats repeats(std::string_view wanted);

    std::array<GpuTexture, kKinds> textures; // a layer for each role
    GpuSampler sampler;
    std::array<Float4, kRoles> layers{}; // 1 / mean colour, world pixels of one repeat

private:
    bool load(SDL_GPUDevice* device, const std::filesystem::path& folder, int anisotropy);
};

} // namespace vyr::render3d
