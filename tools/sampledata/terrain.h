// Maps are drawn as ground on the corners of cells; tiles with matching edges follow from it.
#pragma once

#include "sampledata/tiles.h"

#include <cstdint>
#include <functional>
#include <vector>

namespace sampledata {

// Smooth noise between -1 and 1, the same on every machine.
double noise(double x, double y, std::uint32_t seed);

inline constexpr int kBloom = 43; // the code of a cell where the resource breaks out of the ground

class Terrain {
public:
    Terrain(int width, int height, std::uint32_t seed);

    int width, height; // cells

    // `heightAt` says for each corner how high the ground lies: below -1 dunes, up to 1 sand, up to 2.5 rock,
    // above that mountains. Between mountains and sand there is always a strip of rock, and so on.
    void shape(const std::function<double(double x, double y)>& heightAt);
    // Mountains that stand alone lose the rock around them: they rise straight from the sand.
    void bareMountains();
    Ground groundOfCorner(int x, int y) const;
    bool isPlain(int x, int y, Ground ground) const; // the cell's four corners are of that ground

    // What the map places in a cell; 0 nothing.
    std::uint16_t& special(int x, int y) { return specials_[index(x, y)]; }
    bool isFree(int x, int y) const {
        return x >= 0 && y >= 0 && x < width && y < height && specials_[index(x, y)] == 0;
    }
    // The resource on sand, in a rough circle, thick in its middle.
    void addSpice(double x, double y, double radius);
    // On the nearest free sand.
    void placeOnSand(double x, double y, int code);

    std::vector<std::uint8_t> mapFile() const;

private:
    std::size_t index(int x, int y) const { return static_cast<std::size_t>(y * width + x); }
    int& level(int x, int y) { return levels_[static_cast<std::size_t>(y * (width + 1) + x)]; }
    int level(int x, int y) const { return levels_[static_cast<std::size_t>(y * (width + 1) + x)]; }
    int tile(int x, int y) const;

    std::uint32_t seed_;
    std::vector<int> levels_; // -1 dunes, 0 sand, 1 rock, 2 mountain
    std::vector<std::uint16_t> specials_;
};

} // namespace sampledata
