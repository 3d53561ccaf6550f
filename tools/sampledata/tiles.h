// Which ground tile is which. The numbers that the game itself lays down (resource, concrete, harvested sand)
// are fixed; the others are ours. Every tile set and every attribute table follows this one list.
#pragma once

#include <array>
#include <cstdint>

namespace sampledata {

inline constexpr int kTileCount = 800;

enum class Ground : std::uint8_t {
    Sand,
    Dunes,    // sand, slow to cross
    Rock,     // can be built on
    Mountain, // nobody passes; soldiers climb about its foot where it stands on rock
};

// Tile 0 is plain grey in every set, for trying out how ground is lit; its ground is sand.

// The ground's pattern repeats every two cells: a tile shows the quarter (column & 1) + 2 * (row & 1) of it.
inline constexpr int kBlock = 4;
constexpr int placeInBlock(int column, int row) {
    return (column & 1) + 2 * (row & 1);
}

// Plain ground, several looks for each. Tile = numbers[kBlock * look + place].
inline constexpr std::array<int, 16> kSandTiles{48, 49, 68, 69, 50, 51, 70, 71,
                                                52, 53, 72, 73, 54, 55, 74, 75};
inline constexpr std::array<int, 8> kDuneTiles{120, 121, 122, 123, 124, 125, 126, 127};
inline constexpr std::array<int, 16> kRockTiles{200, 201, 202, 203, 204, 205, 206, 207,
                                                208, 209, 210, 211, 212, 213, 214, 215};
inline constexpr std::array<int, 8> kMountainTiles{260, 261, 262, 263, 264, 265, 266, 267};

// Where two grounds meet. The tile's four corners say which ground lies there: 1 upper left, 2 upper right,
// 4 lower right, 8 lower left, set for the upper ground of the two. Tile = first + 16 * place + corners;
// corners 0 and 15 do not occur (plain tiles stand there). The line between the grounds crosses each edge in
// its middle.
struct TileEdge {
    Ground lower, upper;
    int first;
};
inline constexpr std::array<TileEdge, 4> kTileEdges{{
    {Ground::Sand, Ground::Dunes, 322},
    {Ground::Sand, Ground::Rock, 386},
    {Ground::Rock, Ground::Mountain, 450},
    {Ground::Sand, Ground::Mountain, 130},
}};

// --- Laid down by the game ---------------------------------------------------------------------------------

// The resource. Where it is thick it covers its whole tile; thin it joins the neighbours that hold some:
// 1 upper left, 2 above, 4 upper right, 8 left, 16 right, 32 lower left, 64 below, 128 lower right.
inline constexpr std::array<int, 4> kThickSpiceTiles{300, 301, 320, 321};
struct SpiceTile {
    int tile;
    std::uint8_t neighbours;
};
inline constexpr std::array<SpiceTile, 47> kThinSpiceTiles{
    {{750, 80},  {751, 72},  {752, 18},  {753, 10},  {754, 82},  {755, 74},  {756, 88},  {757, 26},
     {760, 208}, {761, 104}, {762, 22},  {763, 11},  {764, 64},  {765, 2},   {766, 16},  {767, 8},
     {768, 248}, {769, 107}, {770, 214}, {771, 31},  {772, 254}, {773, 251}, {774, 223}, {775, 127},
     {776, 86},  {777, 75},  {778, 120}, {779, 216}, {780, 91},  {781, 94},  {782, 122}, {783, 218},
     {784, 123}, {785, 250}, {786, 219}, {787, 222}, {788, 95},  {789, 126}, {790, 90},  {791, 66},
     {792, 24},  {793, 255}, {794, 0},   {796, 210}, {797, 106}, {798, 27},  {799, 30}}};
inline constexpr int kMarkedThickSpice = 749; // where a map marks the thick resource

inline constexpr std::array<int, 3> kConcreteTiles{651, 671, 691};
inline constexpr std::array<int, 8> kBrokenConcreteTiles{552, 553, 554, 555, 556, 572, 573, 574};
// The two rows of ground that a factory lays before its doors, from left to right.
struct Apron {
    int columns;
    bool onConcrete;
    int upperRow, lowerRow; // first tile of each
};
inline constexpr std::array<Apron, 4> kAprons{
    {{3, false, 611, 631}, {2, false, 617, 637}, {3, true, 643, 663}, {2, true, 649, 669}}};

} // namespace sampledata
