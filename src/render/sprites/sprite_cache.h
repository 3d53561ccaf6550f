// Sprites of the game's sprite file (or an art pack's pictures in their place) by frame, house and grey flag.
// They are built on first use, or ahead of need by worker threads, and kept until the settings change or the
// memory budget forces them out. Everything here runs on the main thread.
#pragma once

#include "render/colour.h"
#include "render/sprites/sprite.h"

#include <SDL3/SDL_render.h>

#include <array>
#include <cstdint>
#include <memory>
#include <unordered_map>
#include <vector>

namespace vyr::formats {
struct R16File;
} // namespace vyr::formats

namespace vyr::render {

class ArtPack;
struct PreparedSprite;
struct SpriteSource;

// 16 houses of 16 colours.
using HouseColours = std::array<std::array<Colour, 16>, 16>;

// Frame numbers from here on are an art pack's own: extra frames of a building's life animation.
inline constexpr std::int32_t kLifeFrames = 500000;
// Added to a frame number: the house's own variant of that picture.
inline constexpr std::int32_t kHouseVariant = 1000000;

class SpriteCache {
public:
    // The renderer, the file, the colours and the art pack must outlive the cache.
    SpriteCache(SDL_Renderer* renderer, const formats::R16File& file, const HouseColours& houseColours);
    ~SpriteCache();
    SpriteCache(const SpriteCache&) = delete;
    SpriteCache& operator=(const SpriteCache&) = delete;

    // The sprite of a frame, or null when it has no picture. `house` is -1 for the file's own colours. While
    // the sprite is still being built this may be a neighbouring frame of the same group.
    const Sprite* get(std::int32_t frame, std::int32_t house = -1, bool grey = false);
    // The frame's palette indices 0 to 31 as shades of grey; null for frames that have none.
    const Sprite* getIntensity(std::int32_t frame);

    // Asks the workers for the frames within `radius` of `frame`, the nearest first.
    void prefetch(std::int32_t frame, std::int32_t house, std::int32_t radius);
    // First frames of the art groups. The first call with any starts the workers.
    void setPrefetchGroups(std::vector<std::int32_t> firstFrames);
    void stopAsync();

    // Once a frame: keeps to the budget and uploads finished builds for at most `ms` milliseconds.
    void pump(double ms);

    void setHq(bool on);                                            // four times the size
    void setArtPack(const ArtPack* pack);                           // null for none
    void setMemoryBudget(std::uint64_t bytes, std::int32_t radius); // 0 bytes: no budget
    void clear();

    const formats::R16File& file() const { return file_; }
    const HouseColours& houseColours() const { return houseColours_; }
    const ArtPack* artPack() const { return pack_; }
    bool hq() const { return hq_; }

    struct Stats {
        std::size_t sprites = 0;
        std::uint64_t bytes = 0;       // texture memory now
        std::uint64_t peak = 0;        // and at most so far
        std::uint64_t evicted = 0;     // sprites dropped for the budget
        std::uint64_t failed = 0;      // textures that could not be made or filled
        std::uint64_t substitutes = 0; // neighbouring frames handed out
    };
    Stats stats() const;
    // The workers have nothing queued, nothing in work and nothing waiting for upload.
    bool settled() const;

private:
    struct Async;

    SpriteSource source() const;
    const Sprite* finish(std::int64_t key, std::int32_t frame, PreparedSprite&& prepared);
    SDL_Texture* createLayer(const std::vector<Colour>& pixels, int width, int height, bool linear,
                             const char* layer, std::int32_t frame, std::size_t level);
    const Sprite* standIn(std::int32_t frame, std::int32_t house, bool grey);
    bool groupOf(std::int32_t frame, std::int32_t& first, std::int32_t& end) const;
    void startWorkers();
    void work();
    void uploadFinished(double ms);
    void evict();

    std::unique_ptr<Async> async_; // null until the workers start
    std::vector<std::int32_t> groups_;
    std::uint64_t substitutes_ = 0;
    SDL_Renderer* renderer_;
    const formats::R16File& file_;
    const HouseColours& houseColours_;
    std::unordered_map<std::int64_t, Sprite> sprites_; // entries never move
    std::unordered_map<std::int32_t, Sprite> intensity_;
    std::unordered_map<std::int32_t, std::unique_ptr<formats::R16Frame>> ownFrames_; // made from hotspots
    bool hq_ = false;
    const ArtPack* pack_ = nullptr;
    std::uint64_t budget_ = 0;
    std::uint64_t bytes_ = 0;
    std::uint64_t peak_ = 0;
    std::uint64_t frameCounter_ = 0;
    std::uint64_t evicted_ = 0;
    std::uint64_t lastStats_ = 0;
    std::uint64_t failed_ = 0;
    std::int32_t radius_ = 4;
};

} // namespace vyr::render
