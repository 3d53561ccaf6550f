// What stands first in the main archive, and the pointers: marks, digits, the shroud's edges, crates,
// craters.
#include "sampledata/art/art.h"
#include "sampledata/art/canvas.h"
#include "sampledata/art/palette.h"
#include "sampledata/art/render.h"
#include "sampledata/art/sketch.h"
#include "sampledata/terrain.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <string>
#include <utility>
#include <vector>

namespace sampledata {

namespace {

// Each is the start of a ramp plus a shade from 0 to 15, so kWhite is 48 + 15 = 63 and kInk is 32
// + 1 = 33. A step above 15 would land in the next ramp.
constexpr std::uint8_t kWhite = kLampRamp + 15, kGrey = kStoneRamp + 9, kInk = kDarkRamp + 1,
                       kRed = kRedRamp + 11, kGreen = kGreenRamp + 11;

// Dots lie where x + y is a multiple of 4, which gives slanting rows four pixels apart. The
// outline comes last and closes the border over them.
Frame square(std::uint8_t colour) {
    IndexCanvas canvas(32, 32);
    for (int y = 0; y < 32; ++y)
        for (int x = 0; x < 32; ++x)
            if ((x + y) % 4 == 0) canvas.dot(x, y, colour);
    canvas.outline(0, 0, 32, 32, colour, colour);
    return std::move(canvas).frame();
}

// A glyph is 3 x 5 dots, each `size` pixels wide, and the two extra pixels leave room for the
// margin and the shadow: size 2 with 3 rows above gives a picture of 8 x 15. `value` must be 0 to
// 9, as it becomes a single character.
Frame digit(int value, int size, std::uint8_t colour, int above = 0) {
    IndexCanvas canvas(3 * size + 2, above + 5 * size + 2);
    const std::string text(1, static_cast<char>('0' + value));
    // The ink goes down first, one pixel further right and down, so that the coloured digit covers
    // most of it and the rest shows as a shadow.
    canvas.text(text, 2, above + 2, kInk, size);
    canvas.text(text, 1, above + 1, colour, size);
    return std::move(canvas).frame();
}

// How much light each piece of the shroud's edge takes away, 0 to 31. A piece stands where these neighbours
// are covered: 1 upper left, 2 above, 4 upper right, 8 left, 16 right, 32 lower left, 64 below, 128 lower
// right.
constexpr std::array<std::uint8_t, 16> kCovered{0,   255, 127, 31,  223, 107, 214, 251,
                                                248, 254, 208, 104, 22,  11,  219, 126};

// Spreads nine values, at the corners, the middles of the sides and the centre, smoothly over the
// cell. `piece` must be 0 to 15 as it indexes kCovered; `variant` changes nothing but the noise.
Frame shroudEdge(int piece, int variant) {
    IndexCanvas canvas(32, 32);
    const std::uint8_t covered = kCovered[static_cast<std::size_t>(piece)];
    // All the asked bits must be set. A corner therefore needs its diagonal neighbour and both
    // sides next to it: piece 2 has 127, which lacks 128, so its lower right corner is 0 while its
    // right and lower sides are 1.
    const auto on = [&](int bits) { return (covered & bits) == bits ? 1.0 : 0.0; };
    const double grid[3][3] = {{on(1 | 2 | 8), on(2), on(2 | 4 | 16)},
                               {on(8), 0.75, on(16)},
                               {on(8 | 32 | 64), on(64), on(16 | 64 | 128)}};
    // The pixel centres run from 0.03 to 1.97 across the grid, so the whole part picks one of two
    // squares each way and the remainder is the weight within it.
    for (int y = 0; y < 32; ++y) {
        for (int x = 0; x < 32; ++x) {
            const double u = (x + 0.5) / 16, v = (y + 0.5) / 16;
            const int i = std::min(static_cast<int>(u), 1), j = std::min(static_cast<int>(v), 1);
            const double dark = std::lerp(std::lerp(grid[j][i], grid[j][i + 1], u - i),
                                          std::lerp(grid[j + 1][i], grid[j + 1][i + 1], u - i), v - j);
            // The noise fades to almost nothing at the cell's sides. That way pieces of different
            // variants still meet without a visible seam.
            const double rim = std::min({u, v, 2 - u, 2 - v}) * 0.1 *
                               noise(x * 0.3, y * 0.3, static_cast<std::uint32_t>(variant + 3));
            // Stretches the range a little so that both ends are really reached: without noise,
            // anything below about 0.07 becomes 0 and anything above about 0.94 becomes 31.
            canvas.dot(x, y,
                       static_cast<std::uint8_t>(std::clamp((dark + rim) * 1.15 - 0.08, 0.0, 1.0) * 31));
        }
    }
    return std::move(canvas).frame();
}

// Cuts a picture of a solid to one cell whose upper left corner is the origin.
Frame onCell(const Solid& solid) {
    // The frame's x and y tell where the solid's origin lies in the picture, so subtracting them
    // gives places in the cell. render() leaves a margin before the origin, so the first row and
    // column get negative places, which dot() has to pass over.
    const Frame drawn = render(solid, {});
    IndexCanvas canvas(32, 32);
    for (int y = 0; y < drawn.height; ++y)
        for (int x = 0; x < drawn.width; ++x)
            canvas.dot(x - drawn.x, y - drawn.y,
                       drawn.indexed[static_cast<std::size_t>(y * drawn.width + x)]);
    return std::move(canvas).frame();
}

// Kinds 0 to 3 give the same box, 4 a low mound, and 5 and up a bloom of three domes. Coordinates
// are pixels of the cell, with z upwards.
Frame crate(int kind) {
    Solid solid;
    if (kind == 4) { // a bloom still below the sand: the modern looks don't show it at all
        solid.dome({16, 17, 0}, 3, 1, Finish::Spice);
    } else if (kind > 4) { // riper each time
        // Kind 5 gives 0.7 and kind 6 gives 1.4; from kind 7 on the limit of 2 holds, which keeps
        // the widest dome at a radius of 13, inside the cell.
        const double ripe = std::min(0.7 * (kind - 4), 2.0);
        solid.dome({16, 17, 0}, 11 + ripe, 4 + ripe, Finish::Sand);
        solid.dome({16, 17, 1.5}, 6.5 + 1.5 * ripe, 4.5 + 1.2 * ripe, Finish::Copper);
        solid.dome({15, 16, 3.5 + ripe}, 3 + ripe, 3, Finish::Spice);
    } else {
        solid.box({7, 11, 0}, {23, 25, 10}, Finish::Copper, 0.5);
        // The straps stand 0.6 out from the box at the sides and on top, so that they win over its
        // faces when depths are compared.
        for (const double x : {6.4, 14.0, 21.6})
            solid.box({x, 10.6, 0}, {x + 2, 25.5, 10.6}, Finish::Cloth, 0);
        for (const double z : {0.4, 8.4}) solid.box({6.6, 24.8, z}, {23.4, 25.8, z + 1.8}, Finish::Cloth, 0);
        // The plate begins above the box's top at 10 and ends above the straps at 10.6, so the
        // middle strap doesn't cut through it.
        solid.box({12, 15, 10.2}, {18, 21, 11.2}, Finish::Lamp, 0);
    }
    solid.shade();
    return onCell(solid);
}

// Wear on rock or sand: a pit with a rim that grows with its number. The far wall is lit.
Frame pit(int size, Ramp ramp, std::uint32_t seed) {
    // Works from a height for every pixel: 0 is untouched ground, which stays empty so that the
    // terrain below shows. Sizes 1 to 15 give radii from 4.88 to 14.4.
    IndexCanvas canvas(32, 32);
    const double radius = 4.2 + 0.68 * size;
    // Despite its name the result is a height. Coming from outside it climbs from 0 at 1.05 radii
    // to about 0.3 at 0.72, then drops to about -0.49 in the middle. The factor 1.25 flattens the
    // pit as seen from a slant, and the noise bends its edge.
    const auto depth = [&](double x, double y) {
        const double away =
            std::hypot(x - 15.5, (y - 15.5) * 1.25) / radius + 0.22 * noise(x * 0.35, y * 0.35, seed);
        return away > 1.05 ? 0 : away > 0.72 ? 0.9 * (1.05 - away) : -1.1 * (0.72 - away) + 0.3;
    };
    for (int y = 0; y < 32; ++y) {
        for (int x = 0; x < 32; ++x) {
            // Positive where the ground climbs towards the lower right, that is, where it faces
            // the upper left. Such slopes become lighter below, the opposite ones darker.
            const double here = depth(x, y), slope = depth(x + 1, y + 1) - depth(x - 1, y - 1);
            const double scatter = noise(x, y, seed + 1);
            // Heights between 0 and 0.14 are kept just where the scatter isn't positive. This
            // frays the outer edge of the rim, and also breaks up the inner wall where it passes
            // ground level.
            if (here == 0 || (here < 0.14 && here > 0 && scatter > 0)) continue;
            const double light =
                (here > 0.3 ? 0.62 : 0.40 + 0.35 * std::max(here, -0.5)) + 1.1 * slope + 0.05 * scatter;
            canvas.dot(x, y, shadeOf(ramp, std::clamp(light, 0.08, 0.95)));
        }
    }
    return std::move(canvas).frame();
}

// --- Pointers ---------------------------------------------------------------------------------------------

enum class Sign { Arrow, Ways, Cross, Barred, Enter, Frame, Coin, Wrench, Deploy, Bomb, Missile, Scroll };
// The rows of kPointers fill these fields by position, so a new field belongs at the end and with
// a default.
struct PointerRow {
    Sign sign;
    Ramp ramp;
    bool barred = false; // crossed out
    int way = 0;         // of scrolling, in eighths clockwise from north
};
// The order fixes the picture numbers, since cursorFrames() makes eight pictures of each row: row
// 14, scrolling north, starts at picture 112. The two runs of scrolling rows go clockwise from
// north.
constexpr PointerRow kPointers[33] = {{Sign::Arrow, kLampRamp},
                                      {Sign::Ways, kGreenRamp},
                                      {Sign::Cross, kRedRamp},
                                      {Sign::Barred, kRedRamp},
                                      {Sign::Enter, kGreenRamp},
                                      {Sign::Frame, kLampRamp},
                                      {Sign::Ways, kLampRamp},
                                      {Sign::Coin, kStoneRamp, true},
                                      {Sign::Wrench, kStoneRamp, true},
                                      {Sign::Cross, kFireRamp},
                                      {Sign::Coin, kLampRamp},
                                      {Sign::Wrench, kSteelRamp},
                                      {Sign::Deploy, kGreenRamp},
                                      {Sign::Deploy, kStoneRamp, true},
                                      {Sign::Scroll, kLampRamp, false, 0},
                                      {Sign::Scroll, kLampRamp, false, 1},
                                      {Sign::Scroll, kLampRamp, false, 2},
                                      {Sign::Scroll, kLampRamp, false, 3},
                                      {Sign::Scroll, kLampRamp, false, 4},
                                      {Sign::Scroll, kLampRamp, false, 5},
                                      {Sign::Scroll, kLampRamp, false, 6},
                                      {Sign::Scroll, kLampRamp, false, 7},
                                      {Sign::Scroll, kStoneRamp, true, 0},
                                      {Sign::Scroll, kStoneRamp, true, 1},
                                      {Sign::Scroll, kStoneRamp, true, 2},
                                      {Sign::Scroll, kStoneRamp, true, 3},
                                      {Sign::Scroll, kStoneRamp, true, 4},
                                      {Sign::Scroll, kStoneRamp, true, 5},
                                      {Sign::Scroll, kStoneRamp, true, 6},
                                      {Sign::Scroll, kStoneRamp, true, 7},
                                      {Sign::Missile, kRedRamp},
                                      {Sign::Bomb, kRedRamp},
                                      {Sign::Ways, kBlueRamp}};

// '#' is ink, 'o' a light shade and a space stays empty. Every row needs 14 characters, because
// the loop reads the full width of the canvas from each.
Frame arrowPointer() {
    // Its tip is the picture's upper left corner.
    constexpr std::string_view kRows[] = {
        "#             ", "##            ", "#o#           ", "#oo#          ", "#ooo#         ",
        "#oooo#        ", "#ooooo#       ", "#oooooo#      ", "#ooooooo#     ", "#oooooooo#    ",
        "#ooooooooo#   ", "#oooooooooo#  ", "#ooooooooooo# ", "#oooooo#######", "#ooo#ooo#     ",
        "#oo# #ooo#    ", "#o#  #ooo#    ", "##    #ooo#   ", "       #oo#   ", "        ##    "};
    IndexCanvas canvas(14, static_cast<int>(std::size(kRows)));
    for (int y = 0; y < canvas.height; ++y)
        for (int x = 0; x < canvas.width; ++x) {
            // The fill darkens to the right and downwards: at x = 6, y = 9 the light is 0.676,
            // which is shade 10 of the ramp.
            const char dot = kRows[y][static_cast<std::size_t>(x)];
            if (dot != ' ')
                canvas.dot(x, y, dot == '#' ? kInk : shadeOf(kLampRamp, 1.0 - 0.016 * y - 0.03 * x));
        }
    return std::move(canvas).frame(-24, -24);
}

// Draws one step of a pointer about its middle, with y downwards. The steps 0 to 7 go once through
// a sine wave, so step 7 leads back to step 0 without a jump. Signs that don't use `beat` give
// eight equal pictures, as does the arrow.
Frame pointer(const PointerRow& row, int step) {
    if (row.sign == Sign::Arrow) return arrowPointer();
    Sketch sketch;
    const double beat = std::sin(step * std::numbers::pi / 4);
    // Turns a direction in eighths, clockwise from north, and a distance into a point: at(0, 5) is
    // (0, -5) and at(2, 5) is (5, 0). Fractions are allowed; the wrench uses them.
    const auto at = [](double eighths, double away) {
        const double angle = eighths * std::numbers::pi / 4;
        return std::pair{away * std::sin(angle), -away * std::cos(angle)};
    };
    switch (row.sign) {
    case Sign::Ways: // four arrows that close in on the place
        // Odd directions are the diagonals. Adding 4 turns a head by half a circle, so the one in
        // the north-east points south-west, to the middle.
        for (int way = 1; way < 8; way += 2) {
            const auto [x, y] = at(way, 5.5 + 1.7 * beat);
            sketch.head(x, y, way + 4, 6, row.ramp);
        }
        break;
    case Sign::Cross:
        sketch.ring(0, 0, 8 + 0.8 * beat, row.ramp);
        for (int way = 0; way < 8; way += 2) {
            const auto [x0, y0] = at(way, 4.5);
            const auto [x1, y1] = at(way, 13.5);
            sketch.line(x0, y0, x1, y1, row.ramp, 0.9);
        }
        // A line from the middle to itself, for a dot in the gap that the four strokes leave.
        sketch.line(0, 0, 0, 0, row.ramp, 0.9);
        break;
    case Sign::Barred:
        sketch.ring(0, 0, 9.5, row.ramp, 1.3);
        sketch.line(-6.2, -6.2, 6.2, 6.2, row.ramp, 1.3);
        break;
    case Sign::Enter:
        // Three sides of a box that is open at the top, and an arrow that dips into it. Shaft and
        // head add the same part of the beat, or they would come apart.
        sketch.line(-11, 3, -11, 11, row.ramp);
        sketch.line(-11, 11, 11, 11, row.ramp);
        sketch.line(11, 11, 11, 3, row.ramp);
        sketch.line(0, -12 + 1.5 * beat, 0, 4 + 1.5 * beat, row.ramp, 1.3);
        sketch.head(0, 5 + 1.5 * beat, 4, 7, row.ramp);
        break;
    case Sign::Frame:
        for (const double x : {-1.0, 1.0})
            for (const double y : {-1.0, 1.0}) {
                // The corners move between 10.2 and 11.8 from the middle, and both arms, each 6
                // long, hang on the same value, so the corner stays closed.
                const double out = 11 + 0.8 * beat;
                sketch.line(x * out, y * out, x * (out - 6), y * out, row.ramp);
                sketch.line(x * out, y * out, x * out, y * (out - 6), row.ramp);
            }
        break;
    case Sign::Coin: {
        sketch.ring(0, 0, 9, row.ramp, 1.5);
        constexpr double kBend[][2] = {{2.9, -2.9}, {1.4, -4}, {-1.4, -4}, {-2.9, -2.2}, {0, 0},
                                       {2.9, 2.2},  {1.4, 4},  {-1.4, 4},  {-2.9, 2.9}};
        // Nine points give eight strokes, which together form an S; the upright stroke through it
        // follows.
        for (std::size_t i = 0; i + 1 < std::size(kBend); ++i)
            sketch.line(kBend[i][0], kBend[i][1], kBend[i + 1][0], kBend[i + 1][1], row.ramp, 0.6);
        sketch.line(0, -6.4, 0, 6.4, row.ramp, 0.4);
        break;
    }
    case Sign::Wrench: {
        // Just the lower end of the handle moves, by half a pixel at most, and the jaw stays. The
        // barred wrench doesn't move at all.
        const double swing = row.barred ? 0 : 0.5 * beat;
        sketch.line(-7, 8 + swing, 4, -3, row.ramp, 2);
        // Five short, thick strokes around (7, -6.5) form the jaw. No direction lies between 6.1
        // and 1.9, by way of north, and that gap is its opening.
        for (const double turn : {1.9, 2.7, 5.3, 6.1, 4.0}) {
            const auto [x, y] = at(turn, 4);
            sketch.line(7 + x * 0.9, -6.5 + y * 0.9, 7 + x, -6.5 + y, row.ramp, 1.5);
        }
        break;
    }
    case Sign::Deploy:
        sketch.line(-8, 0, 8, 0, row.ramp, 1);
        sketch.line(-8, 0, 0, -7, row.ramp, 1);
        sketch.line(8, 0, 0, -7, row.ramp, 1);
        sketch.line(-6, 0, -6, 9, row.ramp, 1);
        sketch.line(6, 0, 6, 9, row.ramp, 1);
        sketch.line(-6, 9, 6, 9, row.ramp, 1);
        // The heads stand left and right of the house and point outwards: direction 2 is east, 6
        // is west.
        for (const double side : {-1.0, 1.0})
            sketch.head(side * (13 + beat), 4, side > 0 ? 2 : 6, 4, row.ramp);
        break;
    case Sign::Bomb:
    case Sign::Missile:
        // Both signs share this ring and its four ticks. The ring breathes between 11.1 and 12.9
        // while the ticks keep their place.
        sketch.ring(0, 0, 12 + 0.9 * beat, row.ramp, 1);
        for (int way = 0; way < 8; way += 2) {
            const auto [x0, y0] = at(way, 12);
            const auto [x1, y1] = at(way, 15.5);
            sketch.line(x0, y0, x1, y1, row.ramp, 0.9);
        }
        if (row.sign == Sign::Bomb) {
            sketch.line(0, 1, 0, 3, kSteelRamp, 3.4);
            sketch.line(-3, -6, 3, -6, kSteelRamp, 0.8);
            sketch.line(0, -5, 0, -1, kSteelRamp, 1);
        } else {
            sketch.line(0, -4, 0, 5, kSteelRamp, 2);
            sketch.line(0, -7, 0, -6, kRedRamp, 1.2);
            for (const double side : {-1.0, 1.0}) sketch.line(side * 2, 3, side * 4.4, 7, kSteelRamp, 0.9);
        }
        break;
    // Arrow has already returned, so Scroll alone comes here. The shaft is 13 long and moves along
    // its own direction: with `away` at 7 it runs from 6 behind the middle to 7 ahead of it.
    default: { // scrolling
        const double away = 7 + (row.barred ? 0 : 1.5 * beat);
        const auto [x0, y0] = at(row.way, away - 13);
        const auto [x1, y1] = at(row.way, away);
        sketch.line(x0, y0, x1, y1, row.ramp, 1.6);
        sketch.head(x1, y1, row.way, 8, row.ramp);
        sketch.head(x1, y1, row.way, 6, row.ramp);
    }
    }
    // Drawn last so that the bar lies over the sign. Barred scrolling arrows get no bar: they
    // differ by their stone ramp, by standing still and by the lower value passed to frame()
    // below.
    if (row.barred && row.sign != Sign::Scroll) {
        sketch.ring(0, 0, 12.5, kRedRamp, 1.1);
        sketch.line(-8.6, -8.6, 8.6, 8.6, kRedRamp, 1.1);
    }
    return sketch.frame(36, row.barred && row.sign == Sign::Scroll ? 0.7 : 1.1);
}

// Blinks on what is being repaired.
Frame wrench() {
    // Step 0 has a beat of 0, so the wrench is at rest. The loop takes the middle 24 x 24 pixels
    // out of the 36 that pointer() draws, hence the 6 on each side.
    const Frame drawn = pointer({Sign::Wrench, kLampRamp}, 0);
    IndexCanvas canvas(24, 24);
    for (int y = 0; y < 24; ++y)
        for (int x = 0; x < 24; ++x)
            canvas.dot(x, y, drawn.indexed[static_cast<std::size_t>((y + 6) * drawn.width + x + 6)]);
    return std::move(canvas).frame();
}

} // namespace

// The position in the list is the picture's number, so the numbers below must stay as they are.
// Those that nothing is put to, such as 2, 113 and 178 to 205, remain default frames.
std::vector<Frame> fixedFrames() {
    std::vector<Frame> frames(206);
    const auto put = [&](int number, Frame frame) {
        frames[static_cast<std::size_t>(number)] = std::move(frame);
    };
    put(0, square(kWhite));
    put(1, square(kRed));
    put(3, wrench());
    IndexCanvas slot(60, 47, kSlotIndex);
    slot.outline(0, 0, 60, 47, kDarkRamp, kDarkRamp + 7);
    put(4, std::move(slot).frame());
    // The lowest bit of `corner` chooses right over left, the next one bottom over top: 3 is the
    // lower right corner and becomes picture 8.
    for (int corner = 0; corner < 4; ++corner) {
        IndexCanvas canvas(6, 6);
        canvas.box(0, corner < 2 ? 0 : 5, 6, 1, kWhite);
        canvas.box(corner % 2 ? 5 : 0, 0, 1, 6, kWhite);
        put(5 + corner, std::move(canvas).frame());
    }
    constexpr int kBoxWidths[] = {16, 26, 32, 64, 96, 64}; // for health, by the size of what is selected
    for (int size = 0; size < 6; ++size) {
        IndexCanvas canvas(kBoxWidths[size], 4);
        canvas.box(0, 0, kBoxWidths[size], 4, kInk);
        put(9 + size, std::move(canvas).frame());
    }
    // The coloured 2 x 2 dots leave a line of ink at the right and below, which keeps neighbouring
    // marks apart when they stand in a row.
    for (const int full : {0, 1}) {
        IndexCanvas canvas(3, 3, kInk);
        canvas.box(0, 0, 2, 2, full ? kGreen : kDarkRamp + 6);
        put(15 + full, std::move(canvas).frame());
    }
    // Two sets of ten: small digits in the house's colour from 17, and large ones from 27 with
    // three empty rows on top.
    for (int value = 0; value < 10; ++value) {
        put(17 + value, digit(value, 1, kHouseRamp + 14));
        put(27 + value, digit(value, 2, kLampRamp + 12, 3)); // credits, drawn at the screen's edge
    }
    put(37, std::move(IndexCanvas(8, 12)).frame());
    // Four variants of the sixteen pieces, one variant after the other: picture 58 is shroud 20,
    // so piece 4 of variant 1.
    for (int shroud = 0; shroud < 64; ++shroud) put(38 + shroud, shroudEdge(shroud % 16, shroud / 16));
    for (int kind = 0; kind < 10; ++kind) put(102 + kind, crate(kind));
    IndexCanvas lift(9, 9);
    lift.line(4, 8, 4, 1, kWhite);
    lift.line(1, 4, 4, 1, kWhite);
    lift.line(7, 4, 4, 1, kWhite);
    put(112, std::move(lift).frame());
    // Mark 0 is left out, so 114, 130, 146 and 162 stay empty. `look` shifts both the number and
    // the noise, so each size has two shapes: mark 3 is 117 and 133 on rock, 149 and 165 on sand.
    for (int mark = 1; mark < 16; ++mark) {
        for (const int look : {0, 16}) {
            put(114 + look + mark, pit(mark, kCopperRamp, static_cast<std::uint32_t>(mark + look)));
            put(146 + look + mark, pit(mark, kDustRamp, static_cast<std::uint32_t>(mark + look + 50)));
        }
    }
    return frames;
}

// Step s of row n is picture 8 * n + s, 264 in all.
std::vector<Frame> cursorFrames() {
    std::vector<Frame> frames;
    for (const PointerRow& row : kPointers)
        for (int step = 0; step < 8; ++step) frames.push_back(pointer(row, step));
    return frames;
}

} // namespace sampledata
