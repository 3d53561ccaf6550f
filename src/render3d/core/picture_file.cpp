/*
 * Reads a picture file whole, unpacks it from memory and resamples it to a square by picking
 * single pixels, without blending or keeping the proportions. The decoder is compiled in here with
 * static functions, so it cannot clash with another copy in the program.
 */
#include "render3d/core/picture_file.h"

#include "formats/data/files.h"

#include <SDL3/SDL_log.h>

#define STB_IMAGE_IMPLEMENTATION
#define STB_IMAGE_STATIC
#define STBI_NO_STDIO
#define STBI_NO_HDR
#define STBI_NO_LINEAR
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-function"
#include <stb/stb_image.h>
#pragma GCC diagnostic pop

#include <algorithm>
#include <exception>
#include <memory>

namespace vyr::render3d {

// Several are unpacked at once. However small the file: smooth heights take little room as JPG.
constexpr int kMostSide = 4096;
// In 64 bits, to be compared with a product of two sides that may not fit an int.
constexpr std::int64_t kMostPixels = std::int64_t{kMostSide} * kMostSide;

std::vector<std::uint8_t> readPicture(const std::filesystem::path& path, int size, int channels) {
    std::vector<std::uint8_t> file;
    try {
        file = formats::readFile(path.string());
    } catch (const std::exception&) {
        return {};
    }
    int width = 0, height = 0, stored = 0;
    const auto length = static_cast<int>(file.size());
    // Reads only the header, so that the size is known before memory is taken for the pixels. The
    // limit is on the area: 8192 x 2048 still passes.
    if (!stbi_info_from_memory(file.data(), length, &width, &height, &stored)) return {};
    if (std::int64_t{width} * height > kMostPixels) {
        SDL_Log("3D: %s has %d x %d pixels, more than %d x %d", path.string().c_str(), width, height,
                kMostSide, kMostSide);
        return {};
    }
    // Frees the pixels on each way out, also when the result cannot be allocated.
    const std::unique_ptr<stbi_uc, decltype(&stbi_image_free)> picture(
        stbi_load_from_memory(file.data(), length, &width, &height, &stored, channels), stbi_image_free);
    if (!picture) return {};
    const auto count = static_cast<std::size_t>(channels);
    std::vector<std::uint8_t> result(static_cast<std::size_t>(size) * static_cast<std::size_t>(size) * count);
    auto out = result.begin();
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            // The division comes before the multiplication by width, so that a whole row is
            // chosen. From 8 x 4 to size 2, the pixel x = 1, y = 1 takes row 2 and column 4: 2 * 8
            // + 4 = 20.
            const auto at = static_cast<std::size_t>(std::int64_t{height} * y / size * width +
                                                     std::int64_t{width} * x / size);
            out = std::copy_n(picture.get() + count * at, count, out);
        }
    return result;
}

} // namespace vyr::render3d
