// An opened art pack: a folder of pictures that replace the game's own. What open() read does not change
// afterwards, so the sprite workers ask it without a lock; the tile functions belong to the main thread.
#pragma once

#include "render/sprites/mod_art.h"
#include "render/sprites/pictures.h"

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

namespace vyr::render {

class ArtPack {
public:
    using Pictures = std::map<std::int32_t, std::string>; // file names by number
    struct TileDir {
        std::string dir; // empty when the pack has none for the set
        Pictures tiles;
    };

    // Null when no such pack is installed.
    static std::unique_ptr<ArtPack> open(const std::string& name);

    // --- Where packs are looked for, and which there are: art_pack_folders.cpp -----------------------------
    // Empty: none.
    static void setUserDir(const std::string& dir);      // where downloaded packs go
    static void setShippedDir(const std::string& dir);   // of a portable installation, or the sample game
    static void setExclusiveDir(const std::string& dir); // when set, the only one
    static std::string userDir();
    static std::vector<std::string> searchDirs(); // those that exist, the first goes first
    static std::vector<std::string> available();
    // The pack that supplies 3D models for an art choice, and whether a choice is a redesign; empty / false.
    static std::string threeDPack(const std::string& choice);
    static bool isRedesign(const std::string& choice);
    // Called when packs may have changed, from any thread. Whoever remembers something about packs compares
    // generation() to drop it.
    static void invalidate();
    static std::int32_t generation();

    // --- The pack: art_pack.cpp ----------------------------------------------------------------------------
    // The number under which the pack has the frame's pictures, or -1.
    std::int32_t packFrame(std::int32_t frame) const;
    bool hasFrame(std::int32_t frame) const;
    // How many pictures the life animation of a building's frame has, its own included; 0 without any.
    std::int32_t lifeFrames(std::int32_t frame, std::int32_t stage) const;
    bool hotspot(std::int32_t frame, std::int32_t& x, std::int32_t& y) const;
    bool loadFrame(std::int32_t frame, ArtImage& colour, ArtImage& house, ArtImage& shadow) const;
    bool loadGlow(std::int32_t frame, ArtImage& glow) const;

    const TileDir& tileDir(std::string_view set) const;
    std::int32_t tileCount(std::string_view set) const;
    bool loadTile(std::string_view set, std::int32_t index, ArtImage& out) const;
    bool hasSection(std::string_view section) const;
    bool loadImage(std::string_view section, std::int32_t index, ArtImage& out) const;

    // Whether its files are still those that it read: packs may be replaced while a game runs.
    bool isCurrent() const { return openedAt_ == generation(); }

    std::string id;
    std::string title;
    std::string dir;
    const ModArt* modArt = nullptr; // set right after opening, before anyone else uses the pack
    std::int32_t scale = 1;         // pack pixels per pixel of the game's own art
    bool deriveShadows = true;
    bool deriveHouse = true;
    Pictures frames; // the colours
    Pictures houseFrames;
    Pictures shadowFrames;
    Pictures glowFrames;
    std::unordered_map<std::int32_t, std::pair<std::int32_t, std::int32_t>> hotspots;

private:
    ArtPack() = default;
    void readSettings();
    void readHotspots();

    std::int32_t openedAt_ = generation();
    std::string dataDir_; // holds the frames
    mutable std::unordered_map<std::string, TileDir> tileDirs_;
};

} // namespace vyr::render
