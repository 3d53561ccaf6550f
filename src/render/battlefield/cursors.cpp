/*
 * Shows the animated pointers in one of two ways, both from the same frames. showSystem() builds a
 * system cursor the first time a combination of pointer and scales is asked for and keeps it until
 * the renderer goes; draw() paints the current frame through the sprite cache instead. Each
 * pointer owns eight consecutive frames, so its number times eight plus the step finds a picture.
 * Both ways put the hotspot in the middle of a 48 pixel square.
 */
#include "render/battlefield/cursors.h"

#include "formats/data/r16_file.h"
#include "render/sprites/pictures.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_log.h>
#include <SDL3/SDL_surface.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <stdexcept>

namespace vyr::render {

namespace {

constexpr int kFrames = 8;     // of one pointer
constexpr int kFrameTime = 50; // milliseconds
constexpr int kSize = 48;      // of a pointer's square, its hotspot in the middle
constexpr int kCentre = kSize / 2;

// Values past the last pointer fall back to it, which keeps the frame index within the count the
// constructor checked.
int kindOf(Cursor cursor) {
    return std::min(static_cast<int>(cursor), kCursors - 1);
}

// In frames of other depths, index 0 keeps the empty colour and 1 becomes half-transparent black.
// The rest go through the frame's palette, or turn grey when it has none that exists.
std::vector<Colour> pixelsOf(const formats::R16File& file, const formats::R16Frame& frame) {
    if (frame.bits == 16) return formats::decodeFrame(file, frame, true);
    std::vector<Colour> pixels(frame.pixels.size());
    const auto palette = static_cast<std::size_t>(frame.palette);
    for (std::size_t i = 0; i < pixels.size(); ++i) {
        const std::uint8_t index = frame.pixels[i];
        if (index == 0) continue;
        pixels[i] = index == 1                                             ? rgba(0, 0, 0, 128)
                    : frame.palette >= 0 && palette < file.palettes.size() ? file.palettes[palette][index]
                                                                           : rgba(index, index, index);
    }
    return pixels;
}

// One picture in the middle of the pointer's square, four times as large when `hq`.
SurfacePtr pointerPicture(const formats::R16File& file, const formats::R16Frame& frame, bool hq) {
    const int scale = hq ? 4 : 1;
    SurfacePtr canvas(SDL_CreateSurface(kSize * scale, kSize * scale, SDL_PIXELFORMAT_ABGR8888));
    if (!canvas) return nullptr;
    SDL_FillSurfaceRect(canvas.get(), nullptr, 0);
    // A frame without a picture yields an empty square; null is kept for SDL failures, on which
    // makeSystem() gives up.
    if (!frame.type || frame.width <= 0 || frame.height <= 0) return canvas;
    std::vector<Colour> pixels = pixelsOf(file, frame);
    if (pixels.size() < static_cast<std::size_t>(frame.width) * static_cast<std::size_t>(frame.height))
        return canvas;
    if (hq) pixels = scale4x(pixels, frame.width, frame.height);
    const int w = frame.width * scale, h = frame.height * scale;
    // The surface borrows the pixels without copying them, so the vector must outlive it.
    const SurfacePtr picture(SDL_CreateSurfaceFrom(w, h, SDL_PIXELFORMAT_ABGR8888, pixels.data(), w * 4));
    if (!picture) return nullptr;
    // Copies the alpha values as they are; blending would mix them with the empty canvas.
    SDL_SetSurfaceBlendMode(picture.get(), SDL_BLENDMODE_NONE);
    // A frame x of -10 puts the picture's left edge at 10 in the square, so the hotspot at 24 lies
    // 14 pixels into it. With hq all of this is four times as large.
    const SDL_Rect where{-frame.x * scale, -frame.y * scale, w, h};
    SDL_BlitSurface(picture.get(), nullptr, canvas.get(), &where);
    return canvas;
}

} // namespace

const char* cursorName(Cursor cursor) {
    // The names must stay in the order of the enum, whose value is the index.
    static constexpr std::array<const char*, kCursors> kNames = {
        "arrow",      "move",        "attack",      "no-move",    "enter",        "select",     "radar-move",
        "no-sell",    "no-repair",   "air-strike",  "sell",       "repair",       "deploy",     "no-deploy",
        "scroll-n",   "scroll-ne",   "scroll-e",    "scroll-se",  "scroll-s",     "scroll-sw",  "scroll-w",
        "scroll-nw",  "noscroll-n",  "noscroll-ne", "noscroll-e", "noscroll-se",  "noscroll-s", "noscroll-sw",
        "noscroll-w", "noscroll-nw", "death-hand",  "sabotage",   "infantry-move"};
    const auto index = static_cast<std::size_t>(cursor);
    return index < kNames.size() ? kNames[index] : "?";
}

CursorRenderer::CursorRenderer(SDL_Renderer* renderer, const std::string& path)
    : renderer_(renderer), frames_(std::make_unique<formats::R16File>(formats::loadR16(path))),
      startTicks_(SDL_GetTicks()) {
    if (frames_->frames.size() < kCursors * kFrames) throw std::runtime_error("MOUSE.R16 has too few frames");
    sprites_ = std::make_unique<SpriteCache>(renderer, *frames_, colours_);
}

CursorRenderer::~CursorRenderer() {
    // Puts the default pointer back first, so that none of the cursors destroyed below is still in
    // use.
    if (current_) SDL_SetCursor(SDL_GetDefaultCursor());
    for (const auto& [key, cursor] : systemCursors_)
        if (cursor) SDL_DestroyCursor(cursor);
}

SDL_Cursor* CursorRenderer::makeSystem(Cursor cursor, float uiScale, bool hq, float displayScale) const {
    const int size = std::max(kCentre, static_cast<int>(std::lround(kSize * uiScale)));
    const int fineSize = std::max(
        static_cast<int>(std::lround(static_cast<float>(size) * std::max(displayScale, 1.0f))), size);
    const SDL_ScaleMode mode = hq ? SDL_SCALEMODE_LINEAR : SDL_SCALEMODE_NEAREST;
    std::array<SurfacePtr, kFrames> surfaces;
    std::array<SDL_CursorFrameInfo, kFrames> frames{};
    for (std::size_t i = 0; i < surfaces.size(); ++i) {
        const std::size_t frame = static_cast<std::size_t>(kindOf(cursor)) * kFrames + i;
        const SurfacePtr picture = pointerPicture(*frames_, frames_->frames[frame], hq);
        if (picture) surfaces[i].reset(SDL_ScaleSurface(picture.get(), size, size, mode));
        if (!surfaces[i]) return nullptr;
        if (fineSize > size) {
            // Scaled from the picture itself to keep its detail. With both scales at 1.0 and 2.0,
            // the cursor is 48 pixels with a 96 pixel alternate. SDL holds its own reference to
            // it, so this one may go.
            const SurfacePtr fine(SDL_ScaleSurface(picture.get(), fineSize, fineSize, mode));
            if (!fine || !SDL_AddSurfaceAlternateImage(surfaces[i].get(), fine.get())) return nullptr;
        }
        frames[i] = {surfaces[i].get(), kFrameTime};
    }
    SDL_Cursor* made = SDL_CreateAnimatedCursor(frames.data(), kFrames, size / 2, size / 2);
    if (!made)
        SDL_Log("Cursor %s: system cursor failed (%s) - drawn by the game", cursorName(cursor),
                SDL_GetError());
    return made;
}

bool CursorRenderer::showSystem(Cursor cursor, float uiScale, bool hq, float displayScale) {
    // The pointer takes the low 8 bits, the interface scale in 64ths starts at bit 8, hq is bit 30
    // and the display scale starts at bit 32. A scale of 1.5 is stored as 96.
    const std::uint64_t key = static_cast<std::uint64_t>(kindOf(cursor)) |
                              static_cast<std::uint64_t>(std::lround(uiScale * 64)) << 8 |
                              static_cast<std::uint64_t>(hq) << 30 |
                              static_cast<std::uint64_t>(std::lround(displayScale * 64)) << 32;
    // A failed build stays in the map as null, so it is not tried again on each call; the result
    // is then false.
    const auto [entry, added] = systemCursors_.try_emplace(key);
    if (added) entry->second = makeSystem(cursor, uiScale, hq, displayScale);
    if (entry->second && entry->second != current_) {
        current_ = entry->second;
        SDL_SetCursor(current_);
    }
    return entry->second != nullptr;
}

void CursorRenderer::draw(Cursor cursor, float x, float y, float scale, bool hq) {
    // The loop lasts 8 * 50 = 400 milliseconds; after 470 it is back at step 1.
    const auto step = static_cast<int>((SDL_GetTicks() - startTicks_) / kFrameTime % kFrames);
    sprites_->setHq(hq);
    const Sprite* sprite = sprites_->get(kindOf(cursor) * kFrames + step);
    if (!sprite) return;
    const auto offsetX = static_cast<float>(sprite->frame->x + kCentre);
    const auto offsetY = static_cast<float>(sprite->frame->y + kCentre);
    SDL_FRect rect{x - scale * offsetX, y - scale * offsetY, 0, 0};
    if (!hq) { // on whole pixels of the pointer
        scale = std::max(scale, 1.0f);
        // At scale 2 with an offset of 14, x = 101 gives (50 - 14) * 2 = 72, where the smooth way
        // gives 73.
        rect.x = std::round((std::floor(x / scale) - offsetX) * scale);
        rect.y = std::round((std::floor(y / scale) - offsetY) * scale);
    }
    rect.w = scale * static_cast<float>(sprite->width);
    rect.h = scale * static_cast<float>(sprite->height);
    if (sprite->shadow) SDL_RenderTexture(renderer_, sprite->shadow, nullptr, &rect);
    SDL_RenderTexture(renderer_, sprite->colour, nullptr, &rect);
}

} // namespace vyr::render
