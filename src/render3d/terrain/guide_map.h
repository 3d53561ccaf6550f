// A map's tile pictures taken apart, pixel by pixel, while its guide is built.
#pragma once

#include "render3d/terrain/terrain_guide.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <vector>

namespace vyr::render3d {

struct GuideMap {
    static constexpr int kCell = 32; // pixels along each side

    enum class Kind : std::uint8_t { Sand, Rock, Mixed };
    struct Cell {
        Kind kind = Kind::Rock;
        std::uint16_t tile = 0;
        std::uint32_t flags = 0;
    };

    struct Tile { // 32 x 32 pixels; tone is below 0 where one is darker than most rock
        std::vector<std::uint8_t> sand, rugged, luma;
        std::vector<std::int8_t> tone;
        float sandShare = 0;
    };

    // False, with the reason in the log, when sand and rock cannot be told apart. Sets the guide's size and
    // its two main colours.
    bool read(const game::World& world, const render::TileAtlas& atlas, TerrainGuide& guide);

    std::size_t cellAt(int cx, int cy) const {
        return static_cast<std::size_t>(cy) * static_cast<std::size_t>(cellsX) + static_cast<std::size_t>(cx);
    }
    std::size_t at(int x, int y) const {
        return static_cast<std::size_t>(y) * static_cast<std::size_t>(width) + static_cast<std::size_t>(x);
    }
    std::size_t clampedCell(int cx, int cy) const {
        return cellAt(std::clamp(cx, 0, cellsX - 1), std::clamp(cy, 0, cellsY - 1));
    }
    static std::size_t inTile(int x, int y) { // of a pixel of the map
        return static_cast<std::size_t>(y % kCell * kCell + x % kCell);
    }
    // Null where a cell is all sand or all rock.
    const Tile* detail(std::size_t cell) const {
        return cells[cell].kind == Kind::Mixed ? &tiles[cells[cell].tile] : nullptr;
    }
    bool onMap(int cx, int cy) const { return cx >= 0 && cy >= 0 && cx < cellsX && cy < cellsY; }

    int cellsX = 0, cellsY = 0, width = 0, height = 0;
    std::vector<Cell> cells;
    std::vector<std::uint8_t> sand; // of each pixel: 1, or 0 for rock
    std::vector<Tile> tiles;        // those of mixed cells are filled

private:
    struct Colours { // in shares of red and blue
        float rockRed = 0, rockBlue = 0, towardsSandRed = 0, towardsSandBlue = 0, distance = 0;
        float rockLuma = 0, rockDeviation = 0;
    };

    bool measureColours(const render::TileAtlas& atlas, TerrainGuide& guide, Colours& colours) const;
    static Tile analyse(const render::TileAtlas& atlas, int tile, const Colours& colours);
    void floodSand();
};

// What of a map's rock is high, and the stones at its foot.
struct GuideRelief {
    GuideRelief(const GuideMap& map, const TerrainGuide::Params& params);

    // A byte for each pixel. `bake`, when given, gets the heights for the 2D view's ground.
    std::vector<std::uint8_t> heights(std::vector<std::uint8_t>* bake) const;
    std::array<Rgb, 5> toneColours(const render::TileAtlas& atlas, const TerrainGuide& guide) const;
    std::vector<TerrainGuide::Stone> stones() const;
    void dump(const char* folder) const; // pictures of the cells

    enum class Code : std::uint8_t { Open, Partial, Rim, Solid };
    struct Cell {
        Code code = Code::Open;
        bool blocked = false;  // sand and rock in one, and no vehicle enters
        bool rough = false;    // of these, those that infantry crosses
        bool enclosed = false; // partial, and of a group that touches no open ground
        bool flat = false;     // partial, and it stays low
        float rock = 0;        // share of its pixels
        float shade = 0;       // how dark its rock is
        float height = 0;

        bool firm() const { return code == Code::Rim || code == Code::Solid || enclosed; }
        bool free() const { return code != Code::Partial || enclosed; } // its height may be limited
    };
    std::vector<Cell> cells;

private:
    struct Blend;

    void findCodes();
    void findEnclosed();
    void relax();
    float darkness(int cx, int cy) const;
    void bandHeights(int band, std::vector<std::uint8_t>& bytes, std::vector<std::uint8_t>* bake,
                     std::vector<float>* values) const;
    void limitSlopes(std::vector<float>& heights, std::vector<std::uint8_t>& bytes) const;

    const GuideMap& map_;
    const TerrainGuide::Params params_;
};

// One pixel for each number that `colourOf` is asked for, row by row. False: there is no memory for it.
bool saveGuidePicture(const char* folder, const char* name, int width, int height,
                      const std::function<std::array<std::uint8_t, 3>(std::size_t)>& colourOf);

} // namespace vyr::render3d
