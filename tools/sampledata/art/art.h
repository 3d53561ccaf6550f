// The pictures of the sample game, drawn by code: what to draw is asked for by key, plain frames come back.
//
// The keys, the numbers of frames and their order come from the roster (roster.h); the ground tiles from
// tiles.h. A unit that nobody has drawn yet looks like a tank, a building like a plain block.
#pragma once

#include "sampledata/roster.h"
#include "sampledata/tiles.h"

#include <array>
#include <cstdint>
#include <string_view>
#include <vector>

namespace sampledata {

// A picture, either indexed (with the palette of its archive) or in RGB555. Size 0: an empty slot.
struct Frame {
    int width = 0, height = 0;
    // The point of the picture that lies on the object's own place: the middle of a unit's foot, the lower
    // left corner of a building's cells, the upper left corner of what has no place (icons, tiles, marks on
    // cells).
    int x = 0, y = 0;
    std::vector<std::uint8_t> indexed;
    std::vector<std::uint16_t> rgb555;
};

enum class ArtKind {
    Unit,      // facings pictures for each of its steps; clockwise from north
    Turret,    // of a unit: the same
    Building,  // 2 * states + 1: the ground under it, its states whole, its states damaged
    GunTop,    // of a building: one empty picture, then 32 facings
    BuildUp,   // a building going up, first to last
    Working,   // drawn over the building while it works
    Bullet,    // its directions, or the steps of its turning
    Explosion, // its steps
    UnitIcon,  // 60 x 47; by the unit's name
    BuildingIcon,
};

struct ArtRequest {
    ArtKind kind = ArtKind::Unit;
    std::string_view key = {};
    int frames = 1; // how many must come back
    int facings = 1, steps = 1;
    int states = 1;
    int columns = 0, rows = 0; // of a building, in cells
};
std::vector<Frame> framesFor(const ArtRequest& request);

// The main archive's palette: 0 transparent, 1 shadow, 240 to 255 the side's colour from dark to light.
std::array<std::uint16_t, 256> spritePalette();
// The colours of eight sides, 16 shades each, dark to light.
std::array<std::uint16_t, 128> sideColours();
// The 206 pictures that stand before the units: placement squares, marks, digits, shroud edges, crates,
// craters.
std::vector<Frame> fixedFrames();

// 800 tiles of 32 x 32, RGB555. All tile sets share their numbering.
enum class TileSet { Base, Tree, Waste, Winter, Default };
std::vector<Frame> groundTiles(TileSet set);

// UI_ENG.R16: 55. Its words are English, French, German, Spanish or Russian.
inline constexpr int kLanguages = 5;
std::vector<Frame> interfaceFrames(int language = 0);
std::vector<Frame> cursorFrames(); // MOUSE.R16: 264, at most 48 x 48
Frame interfaceBackdrop();         // UIBB.R16: 640 x 400, RGB555
// A picture of the menus by its file's stem in capitals ("TITLE", "BUT1"); RGB555.
Frame menuPicture(std::string_view name);
constexpr int kCheckWidth = 76; // of a box to tick with the place of the word beside it

// One picture for each character code from `first` on; values are colours of the font's own 16.
struct FontArt {
    int first = 33;
    int spaceWidth = 4, spacing = 1, lineHeight = 14;
    std::vector<Frame> glyphs;
    std::array<std::uint16_t, 16> palette{};
};
FontArt fontArt(bool coloured, int codepage);

} // namespace sampledata
