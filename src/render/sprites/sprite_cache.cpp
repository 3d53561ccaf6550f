/*
 * Keeps the sprites' textures and hands them out by frame, house and grey. A request is answered
 * from the map, by the workers, or by building on the spot, where prepare computes pixels and
 * finish turns them into textures. Once a frame pump advances the frame counter, evicts what has
 * long been unused if the budget is exceeded, and uploads finished work. That counter is the clock
 * of eviction, and the byte total has to match the textures of the cached sprites. Changing
 * quality or art pack empties the cache.
 */
#include "render/sprites/sprite_cache.h"

#include "render/drawing.h"
#include "render/frame_probe.h"
#include "render/sprites/art_pack.h"
#include "render/sprites/pictures.h"
#include "render/sprites/sprite_key.h"
#include "render/sprites/sprite_workers.h"
#include "switches/switches.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <cstdlib>
#include <format>
#include <string>
#include <tuple>
#include <utility>

namespace vyr::render {

// Static, so that sprites whose number lies beyond the file can point to it for as long as they
// live.
static const formats::R16Frame kNoFrame{};

static double megabytes(std::uint64_t bytes) {
    return static_cast<double>(bytes) / 1048576;
}

// Takes the first, so the largest, level with at most twice the pixels the screen shows. With
// scales 4, 2 and 1, zoom 1 picks 2 and zoom 0.5 picks 1; below that nothing fits and the smallest
// serves. The small addend absorbs rounding of the zoom.
const Sprite::Level& Sprite::level(float zoom) const {
    const auto fits = [&](const Level& level) { return level.scale <= zoom * 2 + 0.001f; };
    const auto found = std::ranges::find_if(levels, fits);
    return found != levels.end() ? *found : levels.back();
}

SpriteCache::SpriteCache(SDL_Renderer* renderer, const formats::R16File& spriteFile,
                         const HouseColours& colours)
    : file(spriteFile), houseColours(colours), renderer_(renderer) {}

static std::string budgetText(std::uint64_t budget) {
    return budget == 0 ? "none" : std::format("{} MB", budget / 1048576);
}

SpriteCache::~SpriteCache() {
    // Logged before clear(), which empties the map and sets the byte count to zero.
    if (switchValue("VYR_SPRITE_LOG") && !sprites_.empty())
        SDL_Log("sprite cache: %zu sprites, %.0f MB of textures (peak %.0f MB, budget %s, %llu evicted)",
                sprites_.size(), megabytes(bytes), megabytes(peak), budgetText(budget).c_str(),
                static_cast<unsigned long long>(evicted));
    stopAsync();
    clear();
}

static void destroyTextures(Sprite& sprite) {
    for (const Sprite::Level& level : sprite.levels) {
        for (SDL_Texture* texture : {level.colour, level.shadow, level.glow}) {
            if (texture) SDL_DestroyTexture(texture);
        }
    }
}

void SpriteCache::clear() {
    drain();
    for (auto& [key, sprite] : sprites_) destroyTextures(sprite);
    for (auto& [frame, sprite] : intensity_) destroyTextures(sprite);
    sprites_.clear();
    intensity_.clear();
    // Sprites may point to these frames, so both go together.
    ownFrames_.clear();
    bytes = 0;
}

void SpriteCache::setHq(bool on) {
    if (on == hq) return;
    // The key holds frame, house and grey but not the quality. Sprites left from the old setting
    // would be found again and returned as if they were of the new one.
    clear();
    hq = on;
}

void SpriteCache::setArtPack(const ArtPack* newPack) {
    if (newPack == pack) return;
    // As with the quality, the key does not tell which pack a picture came from.
    clear();
    pack = newPack;
}

// Only stores the limits. Textures over a lowered budget go at the next pump; a budget of 0
// switches eviction off.
void SpriteCache::setMemoryBudget(std::uint64_t newBudget, std::int32_t radius) {
    budget = newBudget;
    radius_ = std::clamp(radius, 0, 4);
}

// --- Sprites ---------------------------------------------------------------------------------------------

static const Sprite* drawable(const Sprite& sprite) {
    // A sprite without textures stays in the map and reads as null, so an empty or failed picture
    // is not built anew with each request.
    return sprite.colour ? &sprite : nullptr;
}

bool SpriteCache::hasPicture(std::int32_t frame) const {
    if (pack && pack->hasFrame(frame)) return true;
    const auto index = static_cast<std::size_t>(frame);
    if (index >= file.frames.size()) return false;
    const formats::R16Frame& source = file.frames[index];
    return source.type != 0 && source.width != 0 && source.height != 0;
}

const Sprite* SpriteCache::get(std::int32_t frame, std::int32_t house, bool grey) {
    // The pack may have pictures for numbers beyond the end of the file, so such a number is
    // turned down only if the pack lacks it too.
    if (frame < 0 || (static_cast<std::size_t>(frame) >= file.frames.size() && !hasPicture(frame)))
        return nullptr;
    // Every house out of range shares one key, and with it one set of textures.
    if (house < 0 || house > 15) house = -1;
    const std::int64_t key = spriteKey(frame, house, grey);
    if (const auto found = sprites_.find(key); found != sprites_.end()) {
        // Marks the sprite as used in this frame, which keeps evict() away from it.
        found->second.lastUse = frameCounter_;
        return drawable(found->second);
    }

    const FrameProbe::Scope scope("spriteLoad");
    // A plain sprite is built at once: a neighbour in its place would show a unit that turns too far. An empty
    // frame must not show its neighbour while a worker finds that out.
    if (async_ && (pack || hq) && hasPicture(frame)) {
        bool found = false;
        const Sprite* sprite = fromWorkers(key, frame, house, grey, found);
        // Null is a valid answer here, so `found` and not the pointer tells whether the workers'
        // answer counts. Otherwise the picture is built below, while the caller waits.
        if (found) return sprite;
    }

    if (FrameProbe::get().enabled) {
        FrameProbe::add("syncLoads", 1'000'000); // shows as one millisecond each
        static const bool kLog = switchValue("VYR_SPRITE_LOG") != nullptr;
        if (kLog) SDL_Log("sprite: sync build of frame %d house %d%s", frame, house, grey ? " grey" : "");
    }
    const Sprite* sprite = finish(key, frame, prepare(frame, house, grey));
    if (!grey) prefetch(frame, house, radius_);
    return sprite;
}

namespace {
// Makes the textures of one sprite. Failures are counted, and logged for the first 30 and then every 200th.
struct TextureMaker {
    // Lives for one sprite only; `failed` refers to the cache's own counter, so that the thinning
    // of the log works across sprites.
    SDL_Renderer* renderer;
    std::uint64_t& failed;
    std::uint64_t cacheBytes;
    std::int32_t frame;
    bool linear;

    void report(const char* what, std::size_t level, int width, int height, const char* layer) const {
        ++failed;
        if (failed > 30 && failed % 200 != 0) return;
        SDL_Log(
            "Sprite texture %s: frame %d, level %zu, %dx%d, layer %s: %s (%llu failed so far, cache %.0f MB)",
            what, frame, level, width, height, layer, SDL_GetError(), static_cast<unsigned long long>(failed),
            megabytes(cacheBytes));
    }

    SDL_Texture* make(const std::vector<Colour>& pixels, std::size_t level, int width, int height,
                      const char* layer, SDL_BlendMode blend) const {
        // An empty layer means that there is none; it is not counted as a failure.
        if (pixels.empty()) return nullptr;
        // The owning pointer frees the texture if the upload fails. On success release() hands it
        // to the level, and destroyTextures ends it.
        TexturePtr texture(
            SDL_CreateTexture(renderer, SDL_PIXELFORMAT_ABGR8888, SDL_TEXTUREACCESS_STATIC, width, height));
        if (!texture) {
            report("failed", level, width, height, layer);
            return nullptr;
        }
        if (!uploadTexture(texture.get(), pixels.data(), width, height)) {
            report("upload failed", level, width, height, layer);
            return nullptr;
        }
        SDL_SetTextureBlendMode(texture.get(), blend);
        SDL_SetTextureScaleMode(texture.get(), linear ? SDL_SCALEMODE_LINEAR : SDL_SCALEMODE_NEAREST);
        return texture.release();
    }

    // A level without its colour layer is left out.
    void addLevels(Sprite& sprite, const std::vector<SpriteCache::Prepared::Lvl>& levels) const {
        for (std::size_t i = 0; i < levels.size(); ++i) {
            const auto& [width, height, scale, colour, shadow, glow] = levels[i];
            Sprite::Level level;
            level.scale = scale;
            level.colour = make(colour, i, width, height, "colour", SDL_BLENDMODE_BLEND);
            // Shadow and glow are not even tried then, since they would have no level to belong
            // to. The remaining levels stay in order, largest first.
            if (!level.colour) continue;
            level.shadow = make(shadow, i, width, height, "shadow", SDL_BLENDMODE_MOD);
            level.glow = make(glow, i, width, height, "glow", SDL_BLENDMODE_ADD);
            const std::uint64_t layers = 1u + (level.shadow ? 1u : 0u) + (level.glow ? 1u : 0u);
            // Four bytes per pixel and layer that was really made: 64x48 with a shadow but no glow
            // counts 2*4*64*48 = 24,576.
            sprite.bytes +=
                layers * 4 * static_cast<std::uint64_t>(width) * static_cast<std::uint64_t>(height);
            sprite.levels.push_back(level);
        }
        // Leaves `colour` null, by which drawable() recognises a sprite with nothing to show.
        if (sprite.levels.empty()) return;
        sprite.colour = sprite.levels.front().colour;
        sprite.shadow = sprite.levels.front().shadow;
    }
};
} // namespace

// Turns prepared pixels into a cached sprite. If nothing could be prepared, an empty sprite is
// stored under the key all the same, with its frame pointer set.
const Sprite* SpriteCache::finish(std::int64_t key, std::int32_t frame, Prepared&& prepared) {
    Sprite sprite;
    const auto index = static_cast<std::size_t>(frame);
    sprite.frame = index < file.frames.size() ? &file.frames[index] : &kNoFrame;
    if (prepared.ok) {
        sprite.width = prepared.width;
        sprite.height = prepared.height;
        sprite.drawW = prepared.drawW;
        sprite.drawH = prepared.drawH;
        sprite.fromPack = prepared.fromPack;
        sprite.packHotspot = prepared.packHotspot;
        sprite.top = prepared.top;
        sprite.bottom = prepared.bottom;
        sprite.left = prepared.left;
        sprite.right = prepared.right;
        sprite.foot = prepared.foot;
        sprite.hasFoot = prepared.hasFoot;
        if (prepared.ownFrame) {
            // One entry for each frame number: the sprites of a frame in different houses share
            // it, and a later build overwrites it in place.
            formats::R16Frame& own = ownFrames_[frame];
            own = std::move(prepared.frame);
            sprite.frame = &own;
        }
        TextureMaker{renderer_, failed, bytes, frame, prepared.linear}.addLevels(sprite, prepared.levels);
        // The same amount is kept in the sprite, and evict() takes it off again.
        bytes += sprite.bytes;
        peak = std::max(peak, bytes);
    }
    // Without this a new sprite would count as last used in frame 0 and could be evicted at the
    // next pump.
    sprite.lastUse = frameCounter_;
    return drawable(sprites_.emplace(key, std::move(sprite)).first->second);
}

// Reads the pixel indices of an 8-bit frame as brightness, without palette, house or art pack.
// Frames of another depth and empty ones are stored without textures and give null from then on.
const Sprite* SpriteCache::getIntensity(std::int32_t frame) {
    if (frame < 0 || static_cast<std::size_t>(frame) >= file.frames.size()) return nullptr;
    if (const auto found = intensity_.find(frame); found != intensity_.end()) return drawable(found->second);

    const formats::R16Frame& source = file.frames[static_cast<std::size_t>(frame)];
    Sprite sprite;
    sprite.frame = &source;
    if (source.type != 0 && source.width != 0 && source.height != 0 && source.bits == 8) {
        sprite.width = source.width;
        sprite.height = source.height;
        sprite.drawW = static_cast<float>(source.width);
        sprite.drawH = static_cast<float>(source.height);
        std::vector<Colour> pixels(source.pixels.size());
        std::ranges::transform(source.pixels, pixels.begin(), [](std::uint8_t pixelIndex) {
            // Index 10 gives 10*255/31 = 82; 31 and everything above it give 255.
            const int grey = std::min<int>(pixelIndex, 31) * 255 / 31;
            return rgba(grey, grey, grey);
        });
        const int scale = hq ? 4 : 1;
        if (hq) pixels = scale4x(pixels, source.width, source.height);
        Prepared prepared;
        // `prepared` only carries the levels to the textures; size and frame are already in the
        // sprite.
        mips(prepared, std::move(pixels), {}, {}, source.width * scale, source.height * scale,
             static_cast<float>(scale), hq);
        TextureMaker{renderer_, failed, bytes, frame, hq}.addLevels(sprite, prepared.levels);
    }
    return drawable(intensity_.emplace(frame, std::move(sprite)).first->second);
}

// --- Once a frame ----------------------------------------------------------------------------------------

void SpriteCache::pump(double ms) {
    ++frameCounter_;
    const std::uint64_t now = SDL_GetTicksNS();
    // The first call only starts the clock, so the first report comes a minute later at the
    // earliest.
    if (lastStats_ == 0) lastStats_ = now;
    // While the cache is empty the clock is not reset, so an overdue report follows as soon as
    // there are sprites.
    if (now - lastStats_ >= 60'000'000'000 && !sprites_.empty()) {
        lastStats_ = now;
        SDL_Log("sprite cache: %zu sprites, %.0f MB of textures (peak %.0f MB, budget %s, %llu evicted, %llu "
                "textures "
                "failed)",
                sprites_.size(), megabytes(bytes), megabytes(peak), budgetText(budget).c_str(),
                static_cast<unsigned long long>(evicted), static_cast<unsigned long long>(failed));
    }
    if (budget != 0 && bytes > budget) {
        const FrameProbe::Scope scope("spriteEvict");
        evict();
    }
    uploadFinished(ms);
}

// Drops the least recently used sprites down to 90 % of the budget, but none that the last three frames used.
void SpriteCache::evict() {
    std::vector<std::tuple<std::uint64_t, std::int64_t>> candidates;
    for (const auto& [key, sprite] : sprites_) {
        // A sprite last used in frame 10 is spared in 11 and 12 and may go from 13 on. Sprites
        // without textures would free nothing; they stay and remember that there is no picture.
        if (sprite.lastUse + 2 < frameCounter_ && sprite.bytes > 0)
            candidates.emplace_back(sprite.lastUse, key);
    }
    // Oldest first; among sprites of the same age the key decides.
    std::ranges::sort(candidates);
    // Going below the budget leaves room for new sprites, so that not every frame has to evict.
    // Dividing first keeps a huge budget from overflowing.
    const std::uint64_t target = budget / 10 * 9;
    for (const auto& [lastUse, key] : candidates) {
        // If the candidates run out first, the cache stays above the target until more sprites
        // have aged.
        if (bytes <= target) return;
        const auto found = sprites_.find(key);
        destroyTextures(found->second);
        bytes -= found->second.bytes;
        sprites_.erase(found);
        ++evicted;
    }
}

} // namespace vyr::render
