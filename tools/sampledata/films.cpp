#include "sampledata/films.h"

#include "sampledata/art/letters.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace sampledata {

namespace {

constexpr int kWidth = 320, kHeight = 200, kHorizon = 120;
// Colours: 0 black, 1 white, 2 to 33 the sky from above, 34 to 65 the ground, 66 the sun, 67 the house.
constexpr std::uint8_t kSky = 2, kGround = 34, kSun = 66, kHouse = 67;

std::vector<FilmRow> allFilms() {
    std::vector<FilmRow> films{
        {"g_int1_e", "THE DESERT", 2, 2, 0}, {"g_int2_e", "THREE HOUSES", 2, 2, 1},
        {"t_titl_e", "TITLE", 2, 2, 2},      {"g_maps_e", "THE WORLD", 2, 2, 0},
        {"vo_sizzl", "SNEAK PEEK", 3, 1, 1},
    };
    constexpr std::string_view kLetters = "vmi";
    for (int house = 0; house < 3; ++house) {
        const std::string letter(1, kLetters[static_cast<std::size_t>(house)]);
        for (int step = 1; step <= 9; ++step)
            films.push_back({letter + "_br0" + std::to_string(step) + "_e",
                             "BRIEFING " + std::to_string(step), 2, 2, house});
        films.push_back({letter + "_lose_e", "DEFEAT", 2, 2, house});
        films.push_back({letter + "_finl_e", "VICTORY", 2, 2, house});
        films.push_back({letter + "_mntg_e", "THE HOUSE", 2, house == 2 ? 0.0 : 2.0, house});
    }
    return films;
}

class Canvas {
public:
    explicit Canvas(std::span<std::uint8_t> target) : pixels(target) {}
    void box(int left, int top, int width, int height, std::uint8_t colour) {
        for (int y = std::max(top, 0); y < std::min(top + height, kHeight); ++y)
            for (int x = std::max(left, 0); x < std::min(left + width, kWidth); ++x)
                pixels[static_cast<std::size_t>(y * kWidth + x)] = colour;
    }
    // Letters of 3 x 5 dots, each dot a square.
    void text(std::string_view words, int x, int y, int dot, std::uint8_t colour) {
        for (const char letter : words) {
            const std::uint16_t dots = letterDots(letter);
            for (int bit = 0; bit < 15; ++bit) {
                if (dots >> (14 - bit) & 1) box(x + bit % 3 * dot, y + bit / 3 * dot, dot, dot, colour);
            }
            x += 4 * dot;
        }
    }

private:
    std::span<std::uint8_t> pixels;
};

void drawScene(const FilmRow& row, int frame, std::span<std::uint8_t> pixels) {
    Canvas canvas(pixels);
    if (frame % 15 == 0) { // a flash with each click
        canvas.box(0, 0, kWidth, kHeight, 1);
    } else {
        for (int y = 0; y < kHorizon + 8; y += 4)
            canvas.box(0, y, kWidth, 4, static_cast<std::uint8_t>(kSky + std::min(y * 31 / kHorizon, 31)));
        const int sunX = 60 + frame * 4, sunY = 84 - frame;
        for (int y = -14; y <= 14; ++y) {
            const int half = static_cast<int>(std::sqrt(196.0 - y * y));
            canvas.box(sunX - half, sunY + y, 2 * half, 1, kSun);
        }
        for (int layer = 0; layer < 3; ++layer) {
            for (int x = 0; x < kWidth; x += 4) {
                const double wave = std::sin((x + frame * (layer + 1) * 2) * 0.02 * (3 - layer) + layer);
                const int top = kHorizon + 24 * layer + static_cast<int>(7 * wave) / 2 * 2;
                canvas.box(x, top, 4, kHeight - top,
                           static_cast<std::uint8_t>(kGround + 8 * layer + (wave > 0 ? 3 : 0)));
            }
        }
        canvas.box(0, 0, kWidth, 6, kHouse);
        canvas.text(row.title, 16, 16, 4, 1);
    }
    // The number as bars: one for each bit, the lowest on the right.
    canvas.box(8, 180, 10 * 8 + 4, 14, 0);
    for (int bit = 0; bit < 10; ++bit) {
        if (frame >> bit & 1) canvas.box(8 + 4 + (9 - bit) * 8, 182, 4, 10, 1);
    }
    canvas.box(252, 176, 60, 20, 0);
    canvas.text(std::to_string(1000 + frame).substr(1), 256, 178, 3, 1);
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
    const auto set = [&](std::size_t colour, double red, double green, double blue) {
        film.palette[colour] = {static_cast<std::uint8_t>(63 * red), static_cast<std::uint8_t>(63 * green),
                                static_cast<std::uint8_t>(63 * blue)};
    };
    set(1, 1, 1, 1);
    for (std::size_t i = 0; i < 32; ++i) {
        const double t = static_cast<double>(i) / 31;
        set(kSky + i, 0.25 + 0.7 * t, 0.2 + 0.4 * t, 0.45 - 0.15 * t);
        set(kGround + i, 0.85 - 0.6 * t, 0.6 - 0.45 * t, 0.35 - 0.25 * t);
    }
    set(kSun, 1, 0.9, 0.6);
    constexpr double kColours[3][3] = {{0.2, 0.4, 0.9}, {0.8, 0.15, 0.15}, {0.2, 0.7, 0.25}};
    const auto& house = kColours[row.house];
    set(kHouse, house[0], house[1], house[2]);
    film.draw = [row](int frame, std::span<std::uint8_t> pixels) { drawScene(row, frame, pixels); };

    const int samples = static_cast<int>(row.soundSeconds * film.rate);
    constexpr double kTurn = 2 * std::numbers::pi;
    for (int i = 0; i < samples; ++i) {
        const double t = static_cast<double>(i) / film.rate, second = t - std::floor(t);
        const double click = second < 0.03 ? 0.7 * std::sin(kTurn * 1000 * second) : 0;
        const double wind = 0.12 * std::sin(kTurn * 110 * (1 + row.house * 0.2) * t) *
                            (0.6 + 0.4 * std::sin(kTurn * 0.5 * t));
        film.sound.push_back(static_cast<std::int16_t>((click + wind) * 32000));
    }
    return film;
}

} // namespace sampledata
