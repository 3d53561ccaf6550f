// Sprites of the game's sprite file (or an art pack's pictures in their place) by frame, house and grey flag.
// They are built on first use, or ahead of need by worker threads, and kept until the settings change or the
// memory budget forces them out. Everything but prepare() belongs to the main thread.
#pragma once

#include "formats/data/r16_file.h"
#include "render/colour.h"
#include "render/sprites/sprite.h"

#include <SDL3/SDL_render.h>

#include <array>
#include <cstdint>
#include <memory>
#include <unordered_map>
#include <vector>

namespace vyr::render {

class ArtPack;

// 16 houses of 16 colours.
using HouseColours = std::array<std::array<Colour, 16>, 16>;

inline constexpr std::int32_t kRepairSign = 3;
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

    // Once a frame: keeps to the budget and uploads finished builds for at most `ms` milliseconds.
    void pump(double ms);

    void setHq(bool on);                                            // four times the size
    void setArtPack(const ArtPack* newPack);                        // null for none
    void setMemoryBudget(std::uint64_t bytes, std::int32_t radius); // 0 bytes: no budget
    void clear();

    // --- Workers: sprite_workers.cpp -----------------------------------------------------------------------
    // First frames of the art groups. The first call with any starts the workers.
    void setPrefetchGroups(std::vector<std::int32_t> firstFrames);
    // Asks the workers for the frames within `radius` of `frame` in its group, the nearest first.
    void prefetch(std::int32_t frame, std::int32_t house, std::int32_t radius);
    void stopAsync();
    // The workers have nothing to build and nothing waits for upload.
    bool settled() const;

    // --- Building: sprite_building.cpp ---------------------------------------------------------------------
    // A sprite that is built but has no textures yet.
    struct Prepared {
        struct Lvl {
            std::int32_t width = 0, height = 0;
            float scale = 1;
            std::vector<Colour> colour, shadow, glow; // the last two may be empty
        };

        bool ok = false; // otherwise nothing below is set
        std::int32_t width = 0, height = 0;
        float drawW = 0, drawH = 0;
        bool fromPack = false;
        bool packHotspot = false;
        bool ownFrame = false; // `frame` places the sprite instead of the file's
        float top = 0, bottom = 0, left = 0, right = 0;
        std::array<float, 25> foot{};
        bool hasFoot = false;
        formats::R16Frame frame;
        bool linear = false;
        std::vector<Lvl> levels; // largest first, each half the one before
    };
    // Runs on any thread, as long as the settings stay as they are.
    Prepared prepare(std::int32_t frame, std::int32_t house, bool grey) const;
    // Adds the layers to `levels`, and their halves down to the size of the game's own art.
    static void mips(Prepared& prepared, std::vector<Colour> colour, std::vector<Colour> shadow,
                     std::vector<Colour> glow, int width, int height, float scale, bool linear);

    // --- State, to read ------------------------------------------------------------------------------------
    const formats::R16File& file;
    const HouseColours& houseColours;
    const ArtPack* pack = nullptr;
    bool hq = false;
    std::uint64_t budget = 0;
    std::uint64_t bytes = 0; // texture memory of all sprites
    std::uint64_t peak = 0;
    std::uint64_t evicted = 0;     // sprites dropped for the budget
    std::uint64_t failed = 0;      // textures that could not be made or filled
    std::uint64_t substitutes = 0; // neighbouring frames handed out

private:
    struct Async;

    bool hasPicture(std::int32_t frame) const;
    // pack_sprites.cpp
    bool prepareFromPack(Prepared& prepared, const formats::R16Frame& r16Frame, std::int32_t frame,
                         std::int32_t house, bool grey) const;
    const Sprite* finish(std::int64_t key, std::int32_t frame, Prepared&& prepared);
    const Sprite* fromWorkers(std::int64_t key, std::int32_t frame, std::int32_t house, bool grey,
                              bool& found);
    const Sprite* standIn(std::int32_t frame, std::int32_t house, bool grey);
    void work();
    void drain();
    void uploadFinished(double ms);
    void evict();

    SDL_Renderer* renderer_;
    std::unordered_map<std::int64_t, Sprite> sprites_; // entries never move
    std::unordered_map<std::int32_t, Sprite> intensity_;
    std::unordered_map<std::int32_t, formats::R16Frame> ownFrames_; // made from an art pack's hotspots
    std::uint64_t frameCounter_ = 0;
    std::uint64_t lastStats_ = 0;
    std::int32_t radius_ = 4;
    std::vector<std::int32_t> groups_; // ascending
    std::unique_ptr<Async> async_;     // null until the workers start
};

} // namespace vyr::render
