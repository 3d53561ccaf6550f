/*
 * Makes the sample films wholly by calculation: a fixed table of films, and for one of its rows a
 * Film whose sound is computed at once and whose pictures are painted on request. makeFilm sets
 * size, palette and samples and stores a callback that hands the frame number and the pixels to
 * drawScene. The pixels are palette indexes, so the ramps used in drawing must match the palette
 * that makeFilm builds. Picture and sound meet at 15 frames a second: frames 0, 15 and 30 flash
 * where a whole second begins.
 */
#include "sampledata/films.h"

#include "sampledata/art/letters.h"
#include "sampledata/art/machines.h"
#include "sampledata/art/palette.h"
#include "sampledata/art/render.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace sampledata {

namespace {

constexpr int kWidth = 320, kHeight = 200, kHorizon = 96;
constexpr std::uint8_t kBlack = kDarkRamp, kWhite = kLampRamp + 15;

std::vector<FilmRow> allFilms() {
    std::vector<FilmRow> films{
        {"g_int1_e", "THE DESERT", 2, 2, 0}, {"g_int2_e", "THREE HOUSES", 2, 2, 1},
        {"t_titl_e", "TITLE", 2, 2, 2},      {"g_maps_e", "THE WORLD", 2, 2, 0},
        {"vo_sizzl", "SNEAK PEEK", 3, 1, 1},
    };
    // The place of a letter is its house number, which also picks the sky, the tanks and the side
    // colours, so these orders must agree. The list comes to 5 + 3 * 12 = 41 films.
    constexpr std::string_view kLetters = "vmi";
    for (int house = 0; house < 3; ++house) {
        const std::string letter(1, kLetters[static_cast<std::size_t>(house)]);
        for (int step = 1; step <= 9; ++step)
            films.push_back({letter + "_br0" + std::to_string(step) + "_e",
                             "BRIEFING " + std::to_string(step), 2, 2, house});
        films.push_back({letter + "_lose_e", "DEFEAT", 2, 2, house});
        films.push_back({letter + "_finl_e", "VICTORY", 2, 2, house});
        // With 0.0 seconds makeFilm computes no samples, so this film of house 2 has an empty
        // sound.
        films.push_back({letter + "_mntg_e", "THE HOUSE", 2, house == 2 ? 0.0 : 2.0, house});
    }
    return films;
}

class Canvas {
public:
    explicit Canvas(std::span<std::uint8_t> target) : pixels(target) {}
    void box(int left, int top, int width, int height, std::uint8_t colour) {
        // Cut to the picture, so callers may draw partly or wholly outside it. The span is not
        // checked and must hold 320 * 200 bytes.
        for (int y = std::max(top, 0); y < std::min(top + height, kHeight); ++y)
            for (int x = std::max(left, 0); x < std::min(left + width, kWidth); ++x)
                pixels[static_cast<std::size_t>(y * kWidth + x)] = colour;
    }
    void paste(const Frame& picture, int x, int y) {
        for (int row = 0; row < picture.height; ++row) {
            for (int column = 0; column < picture.width; ++column) {
                const std::uint8_t pixel =
                    picture.indexed[static_cast<std::size_t>(row * picture.width + column)];
                // Index 0 is see-through. Shadows become one flat dust colour, since nothing here
                // blends with what lies below.
                if (pixel != 0)
                    box(x - picture.x + column, y - picture.y + row, 1, 1,
                        pixel == kShadowIndex ? kDustRamp + 3 : pixel);
            }
        }
    }
    // Letters of 3 x 5 dots, each dot a square.
    void text(std::string_view words, int x, int y, int dot, std::uint8_t colour) {
        for (const char letter : words) {
            const std::uint16_t dots = letterDots(letter);
            for (int bit = 0; bit < 15; ++bit) {
                // The highest of the 15 bits is the top left dot. Bit 4 lands in column 4 % 3 = 1
                // and row 4 / 3 = 1.
                if (dots >> (14 - bit) & 1) box(x + bit % 3 * dot, y + bit / 3 * dot, dot, dot, colour);
            }
            x += 4 * dot;
        }
    }

private:
    std::span<std::uint8_t> pixels;
};

struct Traveller {
    std::string_view key;
    double x, speed; // pixels a frame
    int y;
    double size;
};
constexpr Traveller kConvoy[] = {{"CARRYALL", 330, -2.6, 44, 0.8},    {"COMBAT_TANK", 20, 1.3, 118, 1.1},
                                 {"COMBAT_TANK", 90, 1.3, 124, 1.2},  {"HARVESTER", 8, 1.7, 152, 1.7},
                                 {"COMBAT_TANK", 120, 2.0, 164, 1.9}, {"TRIKE", 210, 2.7, 170, 1.8}};

// The convoy of each house, seen from the side.
const std::vector<Frame>& convoy(int house) {
    // Rendered once, at the first call, and kept for later frames. The pictures of a house stand
    // in the order of kConvoy, and drawScene pairs the two by index.
    static const std::array<std::vector<Frame>, 3> all = [] {
        constexpr std::string_view kTanks[] = {"COMBAT_TANK_V", "COMBAT_TANK_M", "COMBAT_TANK_I"};
        std::array<std::vector<Frame>, 3> frames;
        for (std::size_t i = 0; i < 3; ++i) {
            for (const Traveller& one : kConvoy) {
                Machine drawn = machine(one.key == "COMBAT_TANK" ? kTanks[i] : one.key);
                drawn.body.add(drawn.turret);
                frames[i].push_back(render(drawn.body, {.facing = one.speed < 0 ? 23.0 : 9.0,
                                                        .zoom = one.size,
                                                        .flatness = 0.45,
                                                        .tallness = 0.90,
                                                        .shadow = !drawn.flies}));
            }
        }
        return frames;
    }();
    return all[static_cast<std::size_t>(house)];
}

// Plain surfaces with few colours: a film's picture must not have too many different blocks.
void drawScene(const FilmRow& row, int frame, std::span<std::uint8_t> pixels) {
    Canvas canvas(pixels);
    // Only the scene is left out of a flash. The bars and digits further down are still painted,
    // so these frames can be told apart too.
    if (frame % 15 == 0) { // a flash with each click
        canvas.box(0, 0, kWidth, kHeight, kWhite);
    } else {
        constexpr double kSkies[3][2][3] = {{{0.36, 0.52, 0.72}, {0.97, 0.86, 0.66}},
                                            {{0.42, 0.27, 0.18}, {0.90, 0.60, 0.34}},
                                            {{0.24, 0.16, 0.30}, {0.98, 0.62, 0.30}}};
        const auto& [high, low] = kSkies[row.house];
        for (int y = 0; y < kHorizon + 12; y += 4) {
            // Squared, so the upper colour lasts longer: at y = 48, t is 0.5 and the blend has
            // gone only a quarter of the way. The last bands pass the horizon and are held at 1.
            const double t = std::min(1.0, static_cast<double>(y) / kHorizon);
            canvas.box(0, y, kWidth, 4,
                       nearestIndex(std::lerp(high[0], low[0], t * t), std::lerp(high[1], low[1], t * t),
                                    std::lerp(high[2], low[2], t * t)));
        }
        const int sunX = 60 + frame * 2, sunY = 70 - frame / 2;
        for (int y = -14; y <= 14; ++y) {
            const int half = static_cast<int>(std::sqrt(196.0 - y * y));
            canvas.box(sunX - half, sunY + y, 2 * half, 1, kWhite);
        }
        for (int layer = 0; layer < 5; ++layer) {
            for (int x = 0; x < kWidth; ++x) {
                // Layer 0 stands still and layer 4 moves 2 pixels a frame, with wider waves, which
                // gives depth. Layers go from far to near, each filled down to the bottom edge, so
                // the nearer one covers the one behind.
                const double place = (x + frame * layer * 0.5) * 0.012 * (4 - 0.6 * layer) + 2.3 * layer;
                const double roll = std::abs(std::sin(place)), rising = std::cos(place) * std::sin(place);
                const int top = kHorizon + 22 * layer - static_cast<int>((4 + 4 * layer) * (1 - roll));
                const double light = 0.50 + 0.05 * layer + (rising > 0 ? 0.16 : 0);
                canvas.box(x, top, 1, kHeight - top, shadeOf(kDustRamp, light));
                canvas.box(x, top, 1, 1, shadeOf(kDustRamp, light + 0.2));
            }
        }
        const std::vector<Frame>& vehicles = convoy(row.house);
        for (std::size_t i = 0; i < vehicles.size(); ++i)
            canvas.paste(vehicles[i], static_cast<int>(kConvoy[i].x + kConvoy[i].speed * frame),
                         kConvoy[i].y);
        canvas.box(0, 0, kWidth, 6, kHouseRamp + 9);
        canvas.text(row.title, 18, 18, 4, kBlack);
        canvas.text(row.title, 16, 16, 4, kWhite);
    }
    // The number as bars: one for each bit, the lowest on the right.
    canvas.box(8, 180, 10 * 8 + 4, 14, kBlack);
    // Frame 5 is binary 101 and lights the bars at x = 84 and x = 68. Ten bits reach up to frame
    // 1023.
    for (int bit = 0; bit < 10; ++bit) {
        if (frame >> bit & 1) canvas.box(8 + 4 + (9 - bit) * 8, 182, 4, 10, kWhite);
    }
    canvas.box(252, 176, 60, 20, kBlack);
    // Adding 1000 and dropping the first digit keeps the zeros in front: 7 becomes "1007", then
    // "007".
    canvas.text(std::to_string(1000 + frame).substr(1), 256, 178, 3, kWhite);
}

} // namespace

const std::vector<FilmRow>& filmRows() {
    static const std::vector<FilmRow> rows = allFilms();
    return rows;
}

Film makeFilm(const FilmRow& row) {
    Film film{.width = kWidth,
              .height = kHeight,
              .frames = 15 * row.seconds,
              .palette = {},
              .draw = {},
              .sound = {}};
    std::array<std::uint16_t, 256> palette = spritePalette();
    const std::array<std::uint16_t, 128> sides = sideColours();
    // The 16 colours of the house replace the house ramp, so the same indexes show a different
    // colour in each house's films.
    std::copy_n(sides.begin() + 16 * row.house, 16, palette.begin() + kHouseRamp);
    for (std::size_t i = 0; i < 256; ++i) {
        // Five bits a channel are stretched to six: 31 becomes 63, and 16 becomes 1008 / 31 = 32.
        for (std::size_t channel = 0; channel < 3; ++channel)
            film.palette[i][channel] =
                static_cast<std::uint8_t>((palette[i] >> (10 - 5 * channel) & 31) * 63 / 31);
    }
    // The row is captured by value, so the film can outlive the row it was made from.
    film.draw = [row](int frame, std::span<std::uint8_t> pixels) { drawScene(row, frame, pixels); };

    const int samples = static_cast<int>(row.soundSeconds * film.rate);
    constexpr double kTurn = 2 * std::numbers::pi;
    for (int i = 0; i < samples; ++i) {
        const double t = static_cast<double>(i) / film.rate, second = t - std::floor(t);
        // 30 milliseconds of 1000 Hz at the start of each second. Click and wind together stay
        // below 0.7 + 0.12 = 0.82, which times 32000 still fits 16 bits.
        const double click = second < 0.03 ? 0.7 * std::sin(kTurn * 1000 * second) : 0;
        const double wind = 0.12 * std::sin(kTurn * 110 * (1 + row.house * 0.2) * t) *
                            (0.6 + 0.4 * std::sin(kTurn * 0.5 * t));
        film.sound.push_back(static_cast<std::int16_t>((click + wind) * 32000));
    }
    return film;
}

} // namespace sampledata
