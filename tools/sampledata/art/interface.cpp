// The original look's sidebar and menus: worn metal and warm stone.
#include "game/missions/territories.h"
#include "sampledata/art/art.h"
#include "sampledata/art/canvas.h"
#include "sampledata/art/palette.h"
#include "sampledata/art/scene.h"
#include "sampledata/art/sketch.h"
#include "sampledata/art/writing.h"
#include "sampledata/terrain.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <string>
#include <utility>

namespace sampledata {

namespace game = vyr::game;

namespace {

// Brushed bronze.
std::uint16_t metal(int x, int y, double light = 1) {
    // The middle noise changes fifteen times faster down than across, which draws the metal out
    // into level streaks. The point is taken in canvas coordinates, so the grain runs on unbroken
    // from one slab to the next.
    const double worn = light * (1 + 0.10 * noise(x * 0.04, y * 0.05, 5) +
                                 0.06 * noise(x * 0.06, y * 0.9, 6) + 0.03 * noise(x, y, 7));
    return rgb(0.40 * worn, 0.29 * worn, 0.20 * worn);
}
// Paints every pixel of the canvas, so it has to come before anything that is to stay visible.
void cover(ColourCanvas& canvas, double light = 1) {
    for (int y = 0; y < canvas.height; ++y)
        for (int x = 0; x < canvas.width; ++x) canvas.dot(x, y, metal(x, y, light));
}
constexpr std::uint16_t kLight = rgb(0.74, 0.56, 0.37), kShade = rgb(0.13, 0.09, 0.06),
                        kPale = rgb(0.97, 0.88, 0.68), kGlow = rgb(0.98, 0.68, 0.24);
// Indexed by house number: 0 blue, 1 red, 2 green. houseOf and the ramps in emblem keep the same
// order, so the three must change together.
constexpr std::uint16_t kHouseColours[] = {rgb(0.25, 0.45, 0.9), rgb(0.82, 0.2, 0.16), rgb(0.25, 0.68, 0.3)};

// A slab with sloping rims; sunk when it is not raised.
void slab(ColourCanvas& canvas, int left, int top, int width, int height, bool raised, double light = 1) {
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            // Distances to the nearer of the left and top rims, and to the nearer of the right and
            // bottom ones.
            const int upper = std::min(x, y), lower = std::min(width - 1 - x, height - 1 - y);
            // The face darkens from 1.10 at the top to about 0.85 at the bottom, as if lit from
            // above.
            double shade = light * (1.10 - 0.25 * y / height);
            // Only the two outermost pixels are rim. With raised set, the left and top are bright
            // and the others dark; sunk swaps them. In a raised slab of 30 by 24, the point (0, 5)
            // has upper 0 and lower 18, so it is multiplied by 1.65; sunk, by 0.45. Corners where
            // both distances are equal count as upper left.
            if (std::min(upper, lower) < 2) shade *= (upper <= lower) == raised ? 1.65 : 0.45;
            canvas.dot(left + x, top + y, metal(left + x, top + y, shade));
        }
    }
    // Comes after the fill because it replaces the outermost pixels of the rim.
    canvas.outline(left, top, width, height, kShade, kShade);
}
void rivet(ColourCanvas& canvas, int x, int y) {
    // The dark square goes first; the smaller light one leaves it showing along the right and the
    // bottom as a shadow.
    canvas.box(x, y, 3, 3, kShade);
    canvas.box(x, y, 2, 2, kLight);
}

// Draws around the origin, with y growing downwards; plate places the result in the middle of its
// button.
void sign(Sketch& sketch, std::string_view what, Ramp ramp) {
    if (what == "UP" || what == "DN") {
        // The way of a head counts eighths of a turn clockwise from up: 0 is up, 4 down, and 6,
        // used for the last sign, left.
        const double way = what == "UP" ? 0 : 4, y = what == "UP" ? -4 : 4;
        sketch.line(0, -y, 0, y, ramp, 1.2);
        sketch.head(0, y, way, 7, ramp);
    } else if (what == "R") {
        sketch.line(-5, 5, 2.5, -2.5, ramp, 1.6);
        for (const double side : {-1.0, 1.0})
            sketch.line(3 + side * 2, -3 + side * 2, 5.5 + side * 1.5, -5.5 + side * 1.5, ramp, 1);
    } else if (what == "S") {
        sketch.ring(0, 0, 6, ramp, 1);
        sketch.line(0, -2.5, 0, 2.5, ramp, 1);
    } else if (what == "M") {
        // Three strokes each way make a grid of two by two cells.
        for (const double at : {-5.0, 0.0, 5.0}) {
            sketch.line(at, -5, at, 5, ramp, 0.5);
            sketch.line(-5, at, 5, at, ramp, 0.5);
        }
    } else if (what == "G") {
        sketch.line(-5, -5, 5, -5, ramp, 1);
        sketch.line(-5, -5, -5, 1, ramp, 1);
        sketch.line(5, -5, 5, 1, ramp, 1);
        sketch.line(-5, 1, 0, 6.5, ramp, 1);
        sketch.line(5, 1, 0, 6.5, ramp, 1);
    } else {
        // Whatever short word has no branch above ends up here; among the buttons that is "B".
        sketch.line(-5, 0, 6, 0, ramp, 1.2);
        sketch.head(-6, 0, 6, 7, ramp);
    }
}

// One or two bytes are taken as the name of a sign, anything longer is written out as text, and an
// empty string leaves the plate bare. The length is in bytes, not letters, so a two-letter word in
// Cyrillic would count as text.
Frame plate(int width, int height, std::string_view words, bool pressed) {
    ColourCanvas canvas(width, height);
    slab(canvas, 0, 0, width, height, !pressed, pressed ? 0.75 : 1.25);
    if (words.size() > 0 && words.size() <= 2) {
        Sketch sketch;
        sign(sketch, words, pressed ? kFireRamp : kLampRamp);
        const Frame drawn = sketch.frame(24, pressed ? 0.95 : 1.1);
        // pressed adds 0 or 1 to the position, so the mark moves one pixel right and down with the
        // button.
        paste(canvas, {24, 24, 12, 12, drawn.indexed, {}}, width / 2 + pressed, height / 2 + pressed, 0);
    } else {
        // The smallest of three limits wins: the height, a fixed 13, and what the width allows for
        // the number of letters. UPGRADE on 60 by 15 gives 12, 13 and 54 / (0.78 * 8) = 8.65, so
        // the size is 8.65 and top is 3. The extra letter in the divisor leaves some margin.
        const double size = std::min({height - 3.0, 13.0, (width - 6) / (0.78 * (lettersIn(words) + 1))});
        const int top = static_cast<int>((height - size) / 2) + pressed;
        // The dark copy, one pixel right and down, must be written first so that the bright
        // letters lie over it.
        write(canvas, words, width / 2.0 + pressed + 1, top + 1, size, kShade);
        write(canvas, words, width / 2.0 + pressed, top, size, pressed ? kGlow : kPale);
    }
    return std::move(canvas).frame();
}

struct ButtonRow {
    int width, height;
    std::string_view words;
};
// The order here fixes the order of the frames: interfaceFrames makes three for each entry, so
// entry n begins at frame 3 * n, and CANCEL, entry 13, at frame 39.
constexpr ButtonRow kButtons[15] = {
    {30, 24, "UP"},   {30, 24, "DN"},      {30, 24, "UP"},   {30, 24, "DN"},     {24, 26, "R"},
    {24, 26, "S"},    {22, 20, "M"},       {24, 26, "G"},    {24, 26, "B"},      {60, 15, "UPGRADE"},
    {60, 15, "PORT"}, {70, 20, "OPTIONS"}, {60, 15, "BACK"}, {60, 15, "CANCEL"}, {60, 24, "BUY"}};

// The words on the pictures, in English, French, German, Spanish and Russian. The signs need none.
using Words = std::array<std::string_view, kLanguages>;
// The first column is also the key that translated looks for, so it must match the words in
// kButtons and in interfaceFrames letter by letter. The columns follow the language numbers.
constexpr Words kWords[] = {{"UPGRADE", "AMÉLIORER", "AUSBAU", "MEJORAR", "УЛУЧШИТЬ"},
                            {"PORT", "PORT", "HAFEN", "PUERTO", "ПОРТ"},
                            {"OPTIONS", "OPTIONS", "OPTIONEN", "OPCIONES", "НАСТРОЙКИ"},
                            {"BACK", "RETOUR", "ZURÜCK", "ATRÁS", "НАЗАД"},
                            {"CANCEL", "ANNULER", "ABBRUCH", "CANCELAR", "ОТМЕНА"},
                            {"BUY", "ACHETER", "KAUFEN", "COMPRAR", "КУПИТЬ"},
                            {"VICTORY", "VICTOIRE", "SIEG", "VICTORIA", "ПОБЕДА"},
                            {"DEFEAT", "DÉFAITE", "NIEDERLAGE", "DERROTA", "ПОРАЖЕНИЕ"}};
std::string_view translated(std::string_view english, int language) {
    for (const Words& words : kWords)
        if (words[0] == english) return words[static_cast<std::size_t>(language)];
    // Words that are not in the table, such as the signs, come back unchanged whatever the
    // language. For the others, language is used as an index without a check.
    return english;
}

// A house's sign: wings, a hammer, a coil.
void emblem(ColourCanvas& canvas, int house, int x, int y) {
    Sketch sketch;
    constexpr Ramp kRamps[] = {kBlueRamp, kRedRamp, kGreenRamp};
    // The ring is common to all houses; house then picks the ramp and the figure, and has to be 0,
    // 1 or 2.
    sketch.ring(0, 0, 24, kLampRamp, 2);
    const Ramp ramp = kRamps[house];
    if (house == 0) {
        // Each side has four feathers; every next one starts higher on the body, ends higher and
        // reaches less far out.
        for (const double side : {-1.0, 1.0})
            for (int feather = 0; feather < 4; ++feather)
                sketch.line(side * 1.5, 10.0 - feather * 2, side * (17 - feather * 2.5), -3.0 - feather * 4,
                            ramp, 1.8);
        sketch.line(0, -8, 0, 12, kLampRamp, 1.8);
    } else if (house == 1) {
        sketch.line(0, -6, 0, 15, kLampRamp, 2);
        sketch.line(-11, -8, 11, -8, ramp, 4.5);
        sketch.line(-15, -8, 15, -8, ramp, 2);
    } else {
        for (int i = 0; i < 26; ++i) {
            // Each piece starts at the angle and radius where the last one ended, so the coil has
            // no gaps. After 26 pieces it has made not quite two turns and reached a radius of
            // about 16.6, well within the ring of 24.
            const double from = i * 0.45, to = from + 0.45, near = 1.5 + i * 0.58, far = near + 0.58;
            sketch.line(near * std::cos(from), near * std::sin(from), far * std::cos(to), far * std::sin(to),
                        ramp, 0.8 + 0.07 * i);
        }
    }
    // The anchor is the middle of the 62 pixel square, so x and y give the centre of the sign.
    paste(canvas, {62, 62, 31, 31, sketch.frame(62, 1.05).indexed, {}}, x, y, 0);
}

constexpr std::uint16_t kClear = rgb(1, 0, 1); // see-through in pictures of menus

// Whether a border runs through a pixel of the territory.
bool onBorder(int territory, int x, int y) {
    // The pixel itself is taken to lie in the territory; one neighbour outside it, straight across
    // or up and down, is enough.
    for (const auto& [dx, dy] : {std::pair{-1, 0}, {1, 0}, {0, -1}, {0, 1}})
        if (!game::pointInRegion(territory, x + dx, y + dy)) return true;
    return false;
}

const ColourCanvas& relief() {
    // Painted on the first call and kept, since each picture of a territory reads from the same
    // relief.
    static const ColourCanvas canvas = [] {
        ColourCanvas land(640, 400);
        paintRelief(land);
        return land;
    }();
    return canvas;
}

// A pixel of the relief, with so much of a colour laid over it.
std::uint16_t tinted(int x, int y, std::uint16_t colour, double share) {
    // x and y are coordinates of the whole 640 by 400 map, not of the picture being made, and are
    // not checked.
    const std::uint16_t ground = relief().pixels[static_cast<std::size_t>(y * 640 + x)];
    // The three channels, 0 to 31 each, are added up: a sum of 50 leaves the colour as it is, and
    // white ground, with 93, makes it 1.86 times as bright. So hills and shadows still show
    // through the tint.
    const double light = ((ground >> 10) + (ground >> 5 & 31) + (ground & 31)) / 50.0;
    const auto mix = [&](int shift) {
        return std::lerp((ground >> shift & 31) / 31.0, (colour >> shift & 31) / 31.0 * light, share);
    };
    // The shifts pick red, green and blue out of a 5-5-5 pixel.
    return rgb(mix(10), mix(5), mix(0));
}

// The whole land without owners.
Frame territories() {
    // Everything starts see-through, so whatever lies in no territory stays that way.
    ColourCanvas canvas(640, 400, kClear);
    for (int land = 1; land <= game::kTerritories; ++land)
        for (int y = 70; y < 330; ++y)
            for (int x = 0; x < 640; ++x)
                if (game::pointInRegion(land, x, y))
                    canvas.dot(x, y, tinted(x, y, kShade, onBorder(land, x, y) ? 0.7 : 0.15));
    return std::move(canvas).frame();
}

// One territory in its owner's colour.
Frame territory(int house, int number) {
    // Territories count from 1, their shapes from 0.
    const game::RegionShape& shape = game::kTerritoryShapes[static_cast<std::size_t>(number - 1)];
    int right = 0, bottom = 0;
    // The outline gives only the far corner; the near one is the origin of the shape. Both ends
    // are inclusive, hence the + 1 in the size of the canvas: from 100 to 139 makes 40 pixels.
    for (const game::StagePoint& point : shape.outline()) {
        right = std::max(right, point.x);
        bottom = std::max(bottom, point.y);
    }
    const int left = shape.origin.x, top = shape.origin.y;
    ColourCanvas canvas(right - left + 1, bottom - top + 1, kClear);
    const std::uint16_t colour = kHouseColours[house];
    // Runs in map coordinates, which pointInRegion and tinted need; only the target is shifted.
    // Laid at the origin of its shape, the picture therefore matches the relief of the whole map.
    for (int y = top; y <= bottom; ++y)
        for (int x = left; x <= right; ++x)
            if (game::pointInRegion(number, x, y))
                canvas.dot(x - left, y - top,
                           onBorder(number, x, y) ? tinted(x, y, kPale, 0.55) : tinted(x, y, colour, 0.62));
    return std::move(canvas).frame();
}

int houseOf(std::string_view name) {
    // Any name that begins with neither V nor M counts as house 2.
    return name.starts_with("V") ? 0 : name.starts_with("M") ? 1 : 2;
}

} // namespace

std::vector<Frame> interfaceFrames(int language) {
    // The order of the frames is: 45 for the buttons, four power bars, victory and defeat, a radar
    // for each house, and one blank radar, 55 in all. A new picture in between would shift all
    // that follow.
    std::vector<Frame> frames;
    for (const ButtonRow& button : kButtons) {
        const std::string_view words = translated(button.words, language);
        frames.push_back(plate(button.width, button.height, words, false));
        frames.push_back(plate(button.width, button.height, words, true));
        // The third state is raised like the first, but bare.
        frames.push_back(plate(button.width, button.height, "", false));
    }
    for (const std::uint16_t colour : {kShade, kHouseColours[1], kGlow, kHouseColours[2]}) { // power
        ColourCanvas bar(10, 200, kShade);
        for (int y = 0; y < 200; ++y) {
            // For kShade the loop never runs, which leaves an empty bar. In the others every
            // fourth row and the outer columns stay dark, so the bar looks cut into segments of
            // three rows.
            for (int x = 1; x < 9 && colour != kShade && y % 4 != 0; ++x) {
                // Brightest at column 3 with 1.15, and down to 0.60 at column 8, which makes the
                // bar look round.
                const double light = 1.15 - 0.11 * std::abs(x - 3);
                bar.dot(x, y,
                        rgb((colour >> 10) / 31.0 * light, (colour >> 5 & 31) / 31.0 * light,
                            (colour & 31) / 31.0 * light));
            }
        }
        frames.push_back(std::move(bar).frame());
    }
    for (const std::string_view words : {"VICTORY", "DEFEAT"}) {
        ColourCanvas end(200, 40); // what the game asks afterwards appears right below
        slab(end, 0, 0, 200, 40, true);
        slab(end, 6, 6, 188, 28, false, 0.5);
        for (const int x : {2, 195})
            for (const int y : {2, 35}) rivet(end, x, y);
        const std::string_view shown = translated(words, language);
        // Short words get the full 24; from nine letters on they shrink. NIEDERLAGE has ten, so
        // its size is 20 and its top 10.
        const double size = std::min(24.0, 200.0 / lettersIn(shown));
        const int top = static_cast<int>(20 - size / 2);
        write(end, shown, 101, top + 1, size, kShade);
        // Compares the English key, not the translated word, so the colour is the same in each
        // language.
        write(end, shown, 100, top, size, words == "VICTORY" ? kGlow : kHouseColours[1]);
        frames.push_back(std::move(end).frame());
    }
    for (int house = 0; house < 3; ++house) { // the radar while it is off
        ColourCanvas off(128, 128);
        for (int y = 0; y < 128; ++y)
            for (int x = 0; x < 128; ++x) {
                // Every third row is darker, like the lines of a screen, and the light fades from
                // 1.15 in the middle to about 0.15 in the corners.
                const double light = (y % 3 == 0 ? 0.7 : 1) * (1.15 - 0.011 * std::hypot(x - 64, y - 64));
                off.dot(x, y, rgb(0.16 * light, 0.12 * light, 0.10 * light));
            }
        emblem(off, house, 64, 64);
        frames.push_back(std::move(off).frame());
    }
    frames.push_back(std::move(ColourCanvas(128, 128, rgb(0.05, 0.04, 0.03))).frame());
    return frames;
}

Frame interfaceBackdrop() {
    ColourCanvas canvas(640, 400);
    cover(canvas);
    // Black, and drawn over the metal; the slabs along the top and the right follow and frame it.
    canvas.box(0, 20, 480, 380, 0);
    slab(canvas, 480, 0, 160, 400, true);
    for (int x = 0; x < 480; x += 60) slab(canvas, x, 0, 60, 20, true, 0.95);
    // The sunk fields must come after the raised slabs they are cut into. The one for the radar
    // leaves 3 pixels around its 128, and the one for power 2 around a bar of 10 by 200.
    slab(canvas, 388, 0, 84, 20, false, 0.4);      // credits
    slab(canvas, 494, 5, 134, 134, false, 0.4);    // the radar
    slab(canvas, 483, 170, 14, 204, false, 0.4);   // power
    slab(canvas, 499, 182, 126, 191, false, 0.35); // what can be built
    for (const int x : {483, 634})
        for (const int y : {4, 160, 393}) rivet(canvas, x, y);
    return std::move(canvas).frame();
}

// Picks a picture by its name. The tests run from top to bottom and the first that fits wins, so a
// broad test, such as one on the ending, must stay below the narrower ones. A name that fits none
// gets the plain metal page at the end.
Frame menuPicture(std::string_view name) {
    const bool down = name.ends_with("_DN");
    if (name.starts_with("BUT"))
        return plate(name.starts_with("BUT2") ? 70 : name.starts_with("BUT8") ? 80 : 139, 19, "", down);
    if (name.starts_with("ARROW")) {
        ColourCanvas arrow(16, 16);
        slab(arrow, 0, 0, 16, 16, !down, down ? 0.75 : 1.25);
        // Five rows, 2 to 10 pixels wide, around the same middle; they run downwards from the tip
        // for an up arrow and upwards for a down arrow.
        for (int i = 0; i < 5; ++i)
            arrow.box(7 - i + down, (name.starts_with("ARROWUP") ? 5 + i : 10 - i) + down, 2 + 2 * i, 1,
                      down ? kGlow : kPale);
        return std::move(arrow).frame();
    }
    if (name == "TICK" || name == "CROSS" || name.starts_with("STATE")) { // sunk, with a mark or some dots
        ColourCanvas box(kCheckWidth, 14, kClear); // a click on the word beside it counts too
        slab(box, 0, 0, 14, 14, false, 0.5);
        // CROSS has no strokes of its own, so it shows as the empty box.
        if (name == "TICK") {
            box.line(3, 7, 6, 10, kGlow, 2);
            box.line(6, 10, 11, 4, kGlow, 2);
        }
        // The character after STATE is the number of bars and has to be there. All bars end on the
        // same row: STATE3 draws heights of 2, 5 and 8, each with its lower end at 11.
        if (name.starts_with("STATE"))
            for (int i = 0; i < name[5] - '0'; ++i) box.box(3 + 3 * i, 9 - 3 * i, 2, 2 + 3 * i, kGlow);
        return std::move(box).frame();
    }
    if (name == "THUMB") return plate(16, 200, "", false);
    if (name == "KNOB") return plate(30, 14, "", false);
    if (name.starts_with("GROOVE")) {
        ColourCanvas groove(name == "GROOVE" ? 150 : 110, 14);
        slab(groove, 0, 0, groove.width, 14, false, 0.45);
        return std::move(groove).frame();
    }
    if (name.ends_with("PANEL")) { // a small page, with the houses' signs where there is room
        const bool wide = name != "PANEL";
        ColourCanvas panel(wide ? 288 : 220, 306);
        slab(panel, 0, 0, panel.width, panel.height, true, 0.7);
        slab(panel, 8, 8, panel.width - 16, 26, false, 0.4);
        slab(panel, 8, 40, panel.width - 16, panel.height - 48, false, 0.5);
        for (const int x : {3, panel.width - 6})
            for (const int y : {3, panel.height - 6}) rivet(panel, x, y);
        // The signs stand 62 pixels apart, just their own width, so they touch without
        // overlapping.
        for (int house = 0; house < 3; ++house)
            emblem(panel, house, panel.width / 2 + 62 * (house - 1), wide ? 260 : 78);
        return std::move(panel).frame();
    }
    if (name.starts_with("FRAME")) { // its size follows
        // FRAME300X200 gives 300 by 200: std::stoi stops at the X for the width, and the height
        // starts behind it. Without an X the search result wraps round to 0, and std::stoi throws
        // on the letters it then meets.
        const int width = std::stoi(std::string(name.substr(5))),
                  height = std::stoi(std::string(name.substr(name.find('X') + 1)));
        ColourCanvas frame(width, height);
        slab(frame, 0, 0, width, height, true, 0.7);
        slab(frame, 6, 6, width - 12, height - 12, false, 0.5);
        for (const int x : {2, width - 5})
            for (const int y : {2, height - 5}) rivet(frame, x, y);
        return std::move(frame).frame();
    }
    if (name == "LAMP") {
        ColourCanvas strip(64, 16, kShade);
        // Four steps of 16 pixels side by side, with the ring growing from radius 2 to 5.
        for (int i = 0; i < 4; ++i) strip.ring(8 + 16 * i, 8, 2 + i, kGlow);
        return std::move(strip).frame();
    }
    if (name.ends_with("POINT")) { // ten steps of an arrow that drops onto a land
        ColourCanvas strip(720, 70, kClear);
        for (int i = 0; i < 10; ++i) {
            // The tip moves from 41 in the first step down to 56 in the sixth and is back at 44 in
            // the last, so the strip can run in a loop.
            const int x = 72 * i + 16, tip = 56 - std::abs(5 - i) * 3;
            for (int y = 0; y < 30; ++y) {
                // y counts upwards from the tip: the head widens to 12 on each side over 14 rows,
                // then the shaft keeps 5.
                const int half = y < 14 ? 13 * y / 14 : 5;
                strip.box(x - half - 1, tip - y, 2 * half + 3, 1, kShade);
                // Leaves dark ends above and below. It also skips the rows where half is 0, for
                // which the width of the coloured box would be negative.
                if (y > 1 && y < 29)
                    strip.box(x - half + 1, tip - y, 2 * half - 1, 1,
                              y % 14 < 3 && y > 3 ? kPale : kHouseColours[houseOf(name)]);
            }
        }
        return std::move(strip).frame();
    }
    if (name.size() == 4 && name[2] == '_') { // score bars: u1_b
        const char colour = name[3];
        ColourCanvas bar(300, 14, kHouseColours[colour == 'B' ? 0 : colour == 'R' ? 1 : 2]);
        bar.outline(0, 0, 300, 14, kPale, kShade);
        return std::move(bar).frame();
    }
    // A letter for the house and a number for the territory: V12 is territory 12 in the colour of
    // house 0. The number has to be one that kTerritoryShapes holds, counted from 1.
    if (name.size() <= 3 && name.size() >= 2 && name[1] >= '0' && name[1] <= '9')
        return territory(houseOf(name), std::stoi(std::string(name.substr(1))));
    if (name == "TORVMAP") return territories();
    if (name.ends_with("LOGO") || name.starts_with("MP_") || name.ends_with("_SCORE")) {
        ColourCanvas picture(64, 64);
        slab(picture, 0, 0, 64, 64, false, 0.5);
        // MP_ is cut off first, as its M would otherwise make every such name house 1.
        emblem(picture, houseOf(name.starts_with("MP_") ? name.substr(3) : name), 32, 32);
        return std::move(picture).frame();
    }
    if (name == "HS_TABLE") {
        ColourCanvas table(460, 108); // the numbers of its rows stand on the left edge
        cover(table, 0.45);
        for (const int y : {0, 14, 107}) table.box(0, y, 460, 1, kLight);
        return std::move(table).frame();
    }
    // All that remains are full pages of 640 by 400.
    ColourCanvas page(640, 400);
    if (name == "TITLE") {
        paintDesert(page, Scene::Evening, 0);
        // Above where dialogs begin.
        write(page, "CORVANE", 323, 3, 56, kShade);
        write(page, "CORVANE", 320, 0, 56, kPale);
        return std::move(page).frame();
    }
    // The length keeps plain BACK out of here; it gets the metal page below.
    if (name.ends_with("ACCT") || (name.size() > 4 && name.ends_with("BACK"))) {
        // MISBACK belongs to no house, but its M would be read as house 1, so it is set to the
        // first scene by hand.
        const int house = name == "MISBACK" ? 0 : houseOf(name);
        constexpr Scene kScenes[] = {Scene::Morning, Scene::Storm, Scene::Night};
        paintDesert(page, kScenes[house], house);
        return std::move(page).frame();
    }
    cover(page, 0.8);
    if (name == "GLOBE")
        slab(page, 0, 64, 640, 272, false, 0.35);
    else
        slab(page, 14, 14, 612, name == "BACK" ? 356 : 372, false, 0.55); // with room for a row of buttons
    if (name == "TITLED") slab(page, 190, 16, 260, 29, true, 0.8);
    // Four nested outlines, one pixel apart; the inner two swap the colours of the outer two, so
    // the rim rises and then falls again towards the page.
    for (int i = 0; i < 4; ++i)
        page.outline(i, i, 640 - 2 * i, 400 - 2 * i, i < 2 ? kLight : kShade, i < 2 ? kShade : kLight);
    for (const int x : {6, 631})
        for (const int y : {6, 197, 391}) rivet(page, x, y);
    return std::move(page).frame();
}

} // namespace sampledata
