// The lens that bends the picture behind a sonic wave.
#include "formats/data/r16_file.h"
#include "render/battlefield/map_renderer.h"
#include "render/sprites/pictures.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace vyr::render {

namespace {

// The picture is laid out on a 16 x 16 grid, and other sizes are computed in units of that grid.
constexpr int kSide = 16; // of the lens picture

// Copies a square of the current target; false when it does not lie within it.
bool readBack(SDL_Renderer* renderer, int x, int y, int size, std::vector<Colour>& out) {
    // x and y count from the viewport's corner, while the bounds test and the reading use pixels
    // of the whole target. The test comes before any state is changed, so its early return has
    // nothing to restore.
    SDL_Rect viewport{};
    SDL_GetRenderViewport(renderer, &viewport);
    const SDL_Rect rect{x + viewport.x, y + viewport.y, size, size};
    int w = 0, h = 0;
    SDL_GetCurrentRenderOutputSize(renderer, &w, &h);
    if (rect.x < 0 || rect.y < 0 || rect.x + size > w || rect.y + size > h) return false;

    // SDL clips a reading to the current viewport, so the viewport is lifted for it and put back
    // before the result is looked at. One that was not set goes back as null and keeps following
    // the target's size.
    const bool set = SDL_RenderViewportSet(renderer), clipped = SDL_RenderClipEnabled(renderer);
    SDL_Rect clip{};
    SDL_GetRenderClipRect(renderer, &clip);
    SDL_SetRenderViewport(renderer, nullptr);
    const SurfacePtr read(SDL_RenderReadPixels(renderer, &rect));
    SDL_SetRenderViewport(renderer, set ? &viewport : nullptr);
    SDL_SetRenderClipRect(renderer, clipped ? &clip : nullptr);
    // From a smaller surface, converting size x size pixels would read past its end.
    if (!read || read->w != size || read->h != size) return false;
    out.resize(static_cast<std::size_t>(size) * static_cast<std::size_t>(size));
    return SDL_ConvertPixels(size, size, read->format, read->pixels, read->pitch, SDL_PIXELFORMAT_ABGR8888,
                             out.data(), size * 4);
}

// From where in the square each pixel's colour comes: the middle is enlarged.
struct LensTable {
    std::array<std::uint8_t, kSide * kSide> column{}, row{};

    constexpr LensTable() {
        for (int y = 0; y < kSide; ++y) {
            for (int x = 0; x < kSide; ++x) {
                // The circle has radius 8 about (8, 8). Inside it the distance from the middle
                // shrinks to two thirds, cut towards zero: x = 11 reads column 10, and 7, 8 and 9
                // all read 8. Outside, a pixel reads itself.
                const int dx = x - 8, dy = y - 8;
                const bool inside = dx * dx + dy * dy <= 64;
                const auto i = static_cast<std::size_t>(y * kSide + x);
                column[i] = static_cast<std::uint8_t>(inside ? (2 * x - 16) / 3 + 8 : x);
                row[i] = static_cast<std::uint8_t>(inside ? (2 * y - 16) / 3 + 8 : y);
            }
        }
    }
};

} // namespace

bool MapRenderer::buildLens(const formats::R16Frame& frame, float x, float y, int size) {
    float scaleX = 1, scaleY = 1;
    SDL_GetRenderScale(renderer_, &scaleX, &scaleY);
    constexpr std::size_t kPixels = kSide * kSide;
    if (frame.width != kSide || frame.height != kSide || frame.bits != 16 ||
        frame.pixels.size() < 2 * kPixels || size <= 0 || scaleX != 1 || scaleY != 1)
        return false;
    // The frame is unpacked only once, into the picture shown at side 16 until a square has been
    // read.
    if (lens_.empty()) {
        lens_.resize(kPixels);
        for (std::size_t i = 0; i < kPixels; ++i) {
            const int value = frame.pixels[2 * i] | frame.pixels[2 * i + 1] << 8;
            // Repeats the top bits below, so that 31 becomes 255 and 16 becomes 132.
            const auto widen = [](int five) { return five << 3 | five >> 2; };
            if (value) lens_[i] = rgba(widen(value >> 10 & 31), widen(value >> 5 & 31), widen(value & 31));
        }
    }
    // The texture grows but does not shrink; a smaller lens fills only its top left corner.
    if (!lensTexture_ || lensSide_ < size) {
        lensSide_ = std::max(kSide, size);
        lensTexture_.reset(SDL_CreateTexture(renderer_, SDL_PIXELFORMAT_ABGR8888, SDL_TEXTUREACCESS_STREAMING,
                                             lensSide_, lensSide_));
        if (!lensTexture_) {
            lensSide_ = 0;
            return false;
        }
        SDL_SetTextureScaleMode(lensTexture_.get(), SDL_SCALEMODE_NEAREST);
    }

    const bool read = readBack(renderer_, static_cast<int>(x), static_cast<int>(y), size, lensBehind_);
    const SDL_Rect area{0, 0, size, size};
    if (size == kSide) {
        static constexpr LensTable kTable;
        // When the reading failed, lens_ keeps the frame's picture or the last square read, and
        // that is uploaded. Other sizes give up instead.
        for (std::size_t i = 0; read && i < kPixels; ++i)
            lens_[i] = withAlpha(lensBehind_[kTable.row[i] * std::size_t{kSide} + kTable.column[i]], 255);
        return SDL_UpdateTexture(lensTexture_.get(), &area, lens_.data(), kSide * 4);
    }
    if (!read) return false;
    const float unit = static_cast<float>(size) / kSide;
    lensPixels_.resize(lensBehind_.size());
    for (int row = 0; row < size; ++row) {
        for (int column = 0; column < size; ++column) {
            // Pixel centres in grid units from the middle. At size 32, column 0 of row 16 has u =
            // -7.75 and reads column 5.
            const float u = (static_cast<float>(column) + 0.5f) / unit - 8;
            const float v = (static_cast<float>(row) + 0.5f) / unit - 8;
            int fromX = column, fromY = row;
            if (u * u + v * v <= 64) {
                // Inside the circle the source lies between one and five sixths of the side, so
                // the clamp is only a backstop.
                fromX = std::clamp(static_cast<int>(std::floor((u * 0.6666667f + 8) * unit)), 0, size - 1);
                fromY = std::clamp(static_cast<int>(std::floor((v * 0.6666667f + 8) * unit)), 0, size - 1);
            }
            lensPixels_[row * size + column] = withAlpha(lensBehind_[fromY * size + fromX], 255);
        }
    }
    return SDL_UpdateTexture(lensTexture_.get(), &area, lensPixels_.data(), size * 4);
}

} // namespace vyr::render
