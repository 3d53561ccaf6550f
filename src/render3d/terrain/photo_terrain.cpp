/*
 * Finds a folder of block-compressed ground textures and puts them on the GPU as three arrays, one
 * for each kind of picture, with a layer for each role. create() takes the folder from packDir()
 * and hands it to load(), which reads and parses every file and records all uploads in one copy
 * pass. PhotoTexture keeps the bytes of its file: level() gives the blocks as they are, and
 * pixels() expands them for a device that cannot sample these formats. Role and kind are plain
 * indices shared by the tables, the file names, the layers and the shader-side values.
 */
#include "render3d/terrain/photo_terrain.h"

#include "formats/data/files.h"
#include "render/sprites/art_pack.h"
#include "render3d/core/gpu.h"
#include "render3d/core/switches.h"
#include "render3d/models/texture.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <cstring>
#include <exception>

namespace fs = std::filesystem;

namespace vyr::render3d {

namespace {

using Format = PhotoTexture::Format;

// Bytes before the largest level: 8 of signature, then little-endian words. parse() reads the
// format at 8, the side at 12 and again at 16, the level count at 20 and three floats from 24.
constexpr std::size_t kHeader = 40;
// The position is the role number. It picks the file, the layer of each array and the entries of
// kRepeats and `layers`, so the order must stay the same in all of them.
constexpr std::array<const char*, PhotoTerrain::kRoles> kRoleNames{"sand",  "ripples", "gravel",  "rock",
                                                                   "rough", "cliff",   "concrete"};
constexpr PhotoTerrain::Repeats kRepeats{160, 200, 220, 150, 130, 104, 96};
struct Kind {
    const char* name;
    Format format;
    SDL_GPUTextureFormat compressed;
};
// The albedo has to stay first, since load() takes the mean colours from index 0 alone.
constexpr std::array<Kind, PhotoTerrain::kKinds> kKindTable{{
    {"albedo", Format::Bc1, SDL_GPU_TEXTUREFORMAT_BC1_RGBA_UNORM},
    {"normal", Format::Bc5, SDL_GPU_TEXTUREFORMAT_BC5_RG_UNORM},
    {"orh", Format::Bc1, SDL_GPU_TEXTUREFORMAT_BC1_RGBA_UNORM},
}};

// Role 0 with the first kind gives "sand_albedo.vyrt".
fs::path fileOf(const fs::path& folder, std::size_t role, const Kind& kind) {
    return folder / (std::string(kRoleNames[role]) + "_" + kind.name + ".vyrt");
}

// Looks only for the presence of all 21 files, so load() can still turn down a folder that passes
// here. The error code keeps the file system from throwing; a path that cannot be examined counts
// as missing.
bool isComplete(const fs::path& folder) {
    std::error_code ignored;
    for (std::size_t role = 0; role < PhotoTerrain::kRoles; ++role)
        for (const Kind& kind : kKindTable)
            if (!fs::is_regular_file(fileOf(folder, role, kind), ignored)) return false;
    return true;
}

// A file that cannot be read ends up as the same empty result as one that parse() rejects.
std::optional<PhotoTexture> readTexture(const fs::path& path) {
    try {
        return PhotoTexture::parse(formats::readFile(path.string()));
    } catch (const std::exception&) {
        return std::nullopt;
    }
}

// All or nothing: if one of the formats is not supported, load() expands every kind.
bool samplesCompressed(SDL_GPUDevice* device) {
    return modelTextureCaps(device) && std::ranges::all_of(kKindTable, [&](const Kind& kind) {
               return SDL_GPUTextureSupportsFormat(device, kind.compressed, SDL_GPU_TEXTURETYPE_2D_ARRAY,
                                                   SDL_GPU_TEXTUREUSAGE_SAMPLER);
           });
}

} // namespace

// --- One picture -------------------------------------------------------------------------------------------

std::size_t PhotoTexture::levelBytes(std::uint32_t index) const {
    // A block covers 4 x 4 pixels and takes 16 bytes in BC5, 8 in BC1. Level 0 of a BC1 picture of
    // 1024 pixels has 256 x 256 blocks, or 524288 bytes.
    const std::size_t blocks = (size >> index) / 4;
    return blocks * blocks * (format == Format::Bc5 ? 16 : 8);
}

std::optional<PhotoTexture> PhotoTexture::parse(std::vector<std::uint8_t> file) {
    // The eight bytes compared include the zero that ends the literal. The length is tested first,
    // as word() reads the header without checks of its own.
    if (file.size() < kHeader || std::memcmp(file.data(), "VYRTEX1", 8) != 0) return std::nullopt;
    const auto word = [&](std::size_t at) {
        return file[at] | std::uint32_t{file[at + 1]} << 8 | std::uint32_t{file[at + 2]} << 16 |
               std::uint32_t{file[at + 3]} << 24;
    };
    PhotoTexture result;
    result.format = static_cast<Format>(word(8));
    result.size = word(12);
    result.levels = word(20);
    // Takes only squares with a power of two as side, whose smallest level is still one whole
    // block: 1024 pixels allow 9 levels, as 1024 >> 8 is 4. The level count is tested before it is
    // used as a shift.
    if ((result.format != Format::Bc1 && result.format != Format::Bc5) || !std::has_single_bit(result.size) ||
        result.size < 4 || result.size > 8192 || word(16) != result.size || result.levels < 1 ||
        result.levels > 14 || result.size >> (result.levels - 1) < 4)
        return std::nullopt;
    std::size_t bytes = kHeader;
    for (std::uint32_t i = 0; i < result.levels; ++i) bytes += result.levelBytes(i);
    // Bytes after the last level are accepted and ignored.
    if (file.size() < bytes) return std::nullopt;
    for (std::size_t part = 0; part < 3; ++part)
        result.mean[part] = std::bit_cast<float>(word(24 + 4 * part));
    result.file_ = std::move(file);
    return result;
}

std::span<const std::uint8_t> PhotoTexture::level(std::uint32_t index) const {
    // Levels lie one after the other, the largest first, so the start is the sum of those before.
    // The span points into file_ and must not outlive this picture.
    std::size_t start = kHeader;
    for (std::uint32_t i = 0; i < index; ++i) start += levelBytes(i);
    return std::span(file_).subspan(start, levelBytes(index));
}

std::vector<std::uint32_t> PhotoTexture::pixels(std::uint32_t index) const {
    const std::size_t side = size >> index;
    std::vector<std::uint32_t> result(side * side);
    std::span<const std::uint8_t> from = level(index);
    // Each call moves on by one block, so the order of the calls is the order in the file.
    const auto take = [&] {
        Block block;
        std::copy_n(from.begin(), block.size(), block.begin());
        from = from.subspan(block.size());
        return block;
    };
    for (std::size_t y = 0; y < side; y += 4)
        for (std::size_t x = 0; x < side; x += 4) {
            std::array<std::uint32_t, 16> block{};
            if (format == Format::Bc1) {
                block = decodeBc1(take());
            } else {
                // The red block comes before the green one; declarators are initialised from left
                // to right, which keeps the two calls in that order.
                const auto red = decodeBc4(take()), green = decodeBc4(take());
                for (std::size_t i = 0; i < 16; ++i)
                    block[i] = red[i] | std::uint32_t{green[i]} << 8 | 0xff0000u;
            }
            // Pixel i of a block lies in row i / 4 and column i % 4. With side 8 and the block at
            // 4, 4, pixel 6 goes to 5 * 8 + 6 = 46. Alpha is made opaque whatever the block says.
            for (std::size_t i = 0; i < 16; ++i)
                result[(y + i / 4) * side + x + i % 4] = block[i] | 0xff000000u;
        }
    return result;
}

// --- The pack ----------------------------------------------------------------------------------------------

std::string PhotoTerrain::packDir() {
    // A chosen folder replaces the search: if it is incomplete the answer is empty, and the usual
    // places are not tried.
    if (const std::string_view chosen = switchText("VYR_PHOTO_PACK"); !chosen.empty())
        return isComplete(chosen) ? std::string(chosen) : std::string();
    for (const std::string& dir : render::ArtPack::searchDirs())
        if (const fs::path pack = fs::path(dir) / "photo-terrain"; isComplete(pack)) return pack.string();
    return {};
}

// Numbers go to the roles by position, and roles without one keep their default: "300,200" changes
// sand and ripples only.
PhotoTerrain::Repeats PhotoTerrain::repeats(std::string_view wanted) {
    Repeats result = kRepeats;
    const std::string text(wanted);
    const char* at = text.c_str();
    for (float& repeat : result) {
        char* end = nullptr;
        const float value = std::strtof(at, &end);
        // An empty entry ends the reading, so "300,,250" changes only the first role.
        if (end == at) break;
        // A small value still uses up its place: "0,200" leaves sand at 160 and sets ripples to
        // 200.
        if (value >= 8) repeat = value;
        at = *end == ',' ? end + 1 : end;
    }
    return result;
}

std::unique_ptr<PhotoTerrain> PhotoTerrain::create(SDL_GPUDevice* device, int anisotropy) {
    const std::string folder = packDir();
    if (folder.empty()) {
        SDL_Log(
            "3D: photo terrain pack not installed (artpacks/photo-terrain: tools/fetch_photo_terrain) - the "
            "procedural Reimagined ground");
        return nullptr;
    }
    auto result = std::make_unique<PhotoTerrain>();
    return result->load(device, folder, anisotropy) ? std::move(result) : nullptr;
}

bool PhotoTerrain::load(SDL_GPUDevice* device, const fs::path& folder, int anisotropy) {
    constexpr const char* kLabel = "3D photo terrain upload";
    const std::uint64_t start = SDL_GetTicksNS();
    const bool compressed = samplesCompressed(device);
    const Repeats repeat = repeats(switchText("VYR_PHOTO_SCALE"));
    SDL_GPUCommandBuffer* commands = gpuAcquire(device, kLabel);
    if (!commands) return false;
    SDL_GPUCopyPass* pass = SDL_BeginGPUCopyPass(commands);

    std::size_t bytes = 0;
    std::uint32_t side = 0; // of the last kind
    const auto loadKind = [&](std::size_t index) {
        const Kind& kind = kKindTable[index];
        std::uint32_t levels = 0;
        for (std::size_t role = 0; role < kRoles; ++role) {
            const fs::path path = fileOf(folder, role, kind);
            const std::optional<PhotoTexture> texture = readTexture(path);
            if (!texture || texture->format != kind.format) {
                SDL_Log("3D: photo terrain: %s is not a texture of this pack", path.string().c_str());
                return false;
            }
            // Four times as large when it is expanded, so the largest level stays out.
            const std::uint32_t drop = !compressed && texture->levels >= 2 ? 1 : 0;
            // The first role fixes side and level count for the array, because all its layers
            // share them; every later role must match. Without compressed formats a pack of 1024
            // pixels with 9 levels becomes 512 with 8.
            if (role == 0) {
                side = texture->size >> drop;
                levels = texture->levels - drop;
                textures[index] =
                    makeTexture(device, compressed ? kind.compressed : SDL_GPU_TEXTUREFORMAT_R8G8B8A8_UNORM,
                                static_cast<int>(side), static_cast<int>(side), SDL_GPU_TEXTUREUSAGE_SAMPLER,
                                static_cast<int>(levels), kRoles);
                if (!textures[index]) {
                    SDL_Log("3D: photo terrain: texture array %ux%u failed: %s", side, side, SDL_GetError());
                    return false;
                }
            } else if (texture->size >> drop != side || texture->levels - drop != levels) {
                SDL_Log("3D: photo terrain: %s has another size than the rest of the pack",
                        path.string().c_str());
                return false;
            }
            if (index == 0) {
                const auto inverse = [&](std::size_t part) {
                    // The floor of 0.02 keeps a black mean from dividing by zero and limits the
                    // factor to 50.
                    return 1 / std::max(0.02f, texture->mean[part]);
                };
                layers[role] = {inverse(0), inverse(1), inverse(2), repeat[role]};
            }
            for (std::uint32_t level = drop; level < texture->levels; ++level) {
                // Declared outside the choice below because `data` may be a view of it during the
                // upload.
                std::vector<std::uint32_t> expanded;
                if (!compressed) expanded = texture->pixels(level);
                const auto data =
                    compressed ? std::as_bytes(texture->level(level)) : std::as_bytes(std::span(expanded));
                if (!uploadTexture(device, pass, textures[index], data,
                                   static_cast<int>(texture->size >> level),
                                   static_cast<int>(texture->size >> level), static_cast<int>(level - drop),
                                   static_cast<int>(role)))
                    return false;
                bytes += data.size();
            }
        }
        return true;
    };
    // Stops at the first kind that fails, and does nothing without a copy pass.
    const bool loaded = pass && loadKind(0) && loadKind(1) && loadKind(2);
    if (pass) SDL_EndGPUCopyPass(pass);
    // gpuSubmit() stands first so that it runs after a failed load too: a command buffer, once
    // acquired, must not be left hanging.
    if (!gpuSubmit(commands, kLabel) || !loaded) return false;

    sampler = makeMaterialSampler(device, anisotropy);
    if (!sampler) return false;
    SDL_Log("3D: photo terrain - %d layers %ux%u (%s, %.0f MB) from %s in %.0f ms", static_cast<int>(kRoles),
            side, side, compressed ? "BC1 / BC5" : "RGBA8", static_cast<double>(bytes) / 1e6,
            folder.string().c_str(), static_cast<double>(SDL_GetTicksNS() - start) / 1e6);
    return true;
}

} // namespace vyr::render3d
