// What stands first in the main archive, and the pointers: marks, digits, the shroud's edges, crates,
// craters.
#include "sampledata/art/art.h"
#include "sampledata/art/canvas.h"
#include "sampledata/art/palette.h"
#include "sampledata/terrain.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string>

namespace sampledata {

namespace {

constexpr std::uint8_t kWhite = kLampRamp + 15, kGrey = kStoneRamp + 9, kInk = kDarkRamp + 1,
                       kRed = kRedRamp + 11, kGreen = kGreenRamp + 11;

Frame square(std::uint8_t colour) {
    IndexCanvas canvas(32, 32);
    for (int y = 0; y < 32; ++y)
        for (int x = 0; x < 32; ++x)
            if ((x + y) % 4 == 0) canvas.dot(x, y, colour);
    canvas.outline(0, 0, 32, 32, colour, colour);
    return std::move(canvas).frame();
}

Frame wrench() {
    IndexCanvas canvas(22, 22);
    for (const auto& [colour, thick] : {std::pair{kInk, 6}, std::pair{kWhite, 3}}) {
        canvas.line(6, 15, 14, 7, colour, thick);
        canvas.ring(15.5, 5.5, 4, colour);
        canvas.ring(15.5, 5.5, 3, colour);
    }
    return std::move(canvas).frame();
}

Frame digit(int value, int size, std::uint8_t colour) {
    IndexCanvas canvas(3 * size + 2, 5 * size + 2);
    const std::string text(1, static_cast<char>('0' + value));
    canvas.text(text, 2, 2, kInk, size);
    canvas.text(text, 1, 1, colour, size);
    return std::move(canvas).frame();
}

// How much light each piece of the shroud's edge takes away, 0 to 31. A piece stands where these neighbours
// are covered: 1 upper left, 2 above, 4 upper right, 8 left, 16 right, 32 lower left, 64 below, 128 lower
// right.
constexpr std::array<std::uint8_t, 16> kCovered{0,   255, 127, 31,  223, 107, 214, 251,
                                                248, 254, 208, 104, 22,  11,  219, 126};

Frame shroudEdge(int piece, int variant) {
    IndexCanvas canvas(32, 32);
    const std::uint8_t covered = kCovered[static_cast<std::size_t>(piece)];
    const auto on = [&](int bits) { return (covered & bits) == bits ? 1.0 : 0.0; };
    const double grid[3][3] = {{on(1 | 2 | 8), on(2), on(2 | 4 | 16)},
                               {on(8), 0.75, on(16)},
                               {on(8 | 32 | 64), on(64), on(16 | 64 | 128)}};
    for (int y = 0; y < 32; ++y) {
        for (int x = 0; x < 32; ++x) {
            const double u = (x + 0.5) / 16, v = (y + 0.5) / 16;
            const int i = std::min(static_cast<int>(u), 1), j = std::min(static_cast<int>(v), 1);
            const double dark = std::lerp(std::lerp(grid[j][i], grid[j][i + 1], u - i),
                                          std::lerp(grid[j + 1][i], grid[j + 1][i + 1], u - i), v - j);
            const double rim = std::min({u, v, 2 - u, 2 - v}) * 0.1 *
                               noise(x * 0.3, y * 0.3, static_cast<std::uint32_t>(variant + 3));
            canvas.dot(x, y,
                       static_cast<std::uint8_t>(std::clamp((dark + rim) * 1.15 - 0.08, 0.0, 1.0) * 31));
        }
    }
    return std::move(canvas).frame();
}

Frame crate(int kind) {
    IndexCanvas canvas(32, 32);
    if (kind >= 7) { // a bloom in the sand
        for (int y = 0; y < 32; ++y)
            for (int x = 0; x < 32; ++x) {
                const double swell = 1 - std::hypot(x - 15.5, (y - 17) * 1.3) / 13;
                if (swell > 0) canvas.dot(x, y, shadeOf(kSpiceRamp, 0.35 + 0.5 * swell - 0.02 * (x - 16)));
            }
        return std::move(canvas).frame();
    }
    canvas.box(10, 22, 18, 5, kShadowIndex);
    canvas.box(6, 8, 18, 16, kHullRamp + 9);
    canvas.box(6, 8, 18, 5, kHullRamp + 13);
    canvas.outline(6, 8, 18, 16, kHullRamp + 15, kHullRamp + 3);
    canvas.line(6, 13, 23, 23, kHullRamp + 5);
    canvas.line(23, 13, 6, 23, kHullRamp + 5);
    return std::move(canvas).frame();
}

// Wear on rock or sand: a pit that grows with its number.
Frame pit(int size, Ramp ramp, std::uint32_t seed) {
    IndexCanvas canvas(32, 32);
    const double radius = 4 + 0.7 * size;
    for (int y = 0; y < 32; ++y) {
        for (int x = 0; x < 32; ++x) {
            const double away =
                std::hypot(x - 15.5, (y - 15.5) * 1.2) / radius + 0.3 * noise(x * 0.3, y * 0.3, seed);
            if (away < 0.75)
                canvas.dot(x, y, shadeOf(ramp, 0.3 + 0.25 * away + 0.01 * (x - 15)));
            else if (away < 1 && (x + y) % 2 == 0)
                canvas.dot(x, y, shadeOf(ramp, x < 15 ? 0.35 : 0.75));
        }
    }
    return std::move(canvas).frame();
}

// --- Pointers
// ------------------------------------------------------------------------------------------------

enum class Sign { Arrow, Ways, Cross, Barred, Door, Frame, Symbol, Scroll, NoScroll };
struct PointerRow {
    Sign sign;
    std::uint8_t colour;
    std::string_view letters;
    int way; // of scrolling, in eighths clockwise from north
};
constexpr PointerRow kPointers[33] = {
    {Sign::Arrow, kWhite, "", 0},   {Sign::Ways, kGreen, "", 0},    {Sign::Cross, kRed, "", 0},
    {Sign::Barred, kRed, "", 0},    {Sign::Door, kGreen, "", 0},    {Sign::Frame, kWhite, "", 0},
    {Sign::Ways, kWhite, "", 0},    {Sign::Barred, kRed, "S", 0},   {Sign::Barred, kRed, "R", 0},
    {Sign::Cross, kWhite, "", 0},   {Sign::Symbol, kWhite, "S", 0}, {Sign::Symbol, kWhite, "R", 0},
    {Sign::Door, kWhite, "D", 0},   {Sign::Barred, kRed, "D", 0},   {Sign::Scroll, kWhite, "", 0},
    {Sign::Scroll, kWhite, "", 1},  {Sign::Scroll, kWhite, "", 2},  {Sign::Scroll, kWhite, "", 3},
    {Sign::Scroll, kWhite, "", 4},  {Sign::Scroll, kWhite, "", 5},  {Sign::Scroll, kWhite, "", 6},
    {Sign::Scroll, kWhite, "", 7},  {Sign::NoScroll, kGrey, "", 0}, {Sign::NoScroll, kGrey, "", 1},
    {Sign::NoScroll, kGrey, "", 2}, {Sign::NoScroll, kGrey, "", 3}, {Sign::NoScroll, kGrey, "", 4},
    {Sign::NoScroll, kGrey, "", 5}, {Sign::NoScroll, kGrey, "", 6}, {Sign::NoScroll, kGrey, "", 7},
    {Sign::Cross, kRed, "M", 0},    {Sign::Cross, kRed, "B", 0},    {Sign::Ways, kGreen, "I", 0}};

Frame pointer(const PointerRow& row, int step) {
    constexpr int kMiddle = 14;
    IndexCanvas canvas(2 * kMiddle + 1, 2 * kMiddle + 1);
    const double beat = 1.5 * std::sin(step * 0.7853982);
    const auto stroke = [&](double x0, double y0, double x1, double y1) {
        canvas.line(kMiddle + x0 + 1, kMiddle + y0 + 1, kMiddle + x1 + 1, kMiddle + y1 + 1, kInk, 2);
        canvas.line(kMiddle + x0, kMiddle + y0, kMiddle + x1, kMiddle + y1, row.colour, 2);
    };
    const auto head = [&](double turn, double away) { // an arrow's point that looks outwards
        const double s = std::sin(turn), c = -std::cos(turn);
        for (const double side : {-1.0, 1.0})
            stroke(s * away, c * away, s * (away - 4) - side * c * 4, c * (away - 4) + side * s * 4);
    };
    constexpr double kQuarter = 1.5707963;
    switch (row.sign) {
    case Sign::Arrow: {
        IndexCanvas arrow(13, 18);
        for (int y = 0; y < 14; ++y) {
            arrow.box(0, y, std::min(y, 10) + 1, 1, kInk);
            if (y > 1 && y < 13) arrow.box(1, y, std::min(y, 10) - 1, 1, row.colour);
        }
        arrow.line(5, 11, 8, 17, kInk, 3);
        arrow.line(5, 11, 7, 15, row.colour, 1);
        return std::move(arrow).frame(-24, -24);
    }
    case Sign::Ways:
        for (int i = 0; i < 4; ++i) head(i * kQuarter, 10 + beat);
        break;
    case Sign::Cross:
        canvas.ring(kMiddle, kMiddle, 8 + beat, row.colour);
        canvas.ring(kMiddle, kMiddle, 9 + beat, kInk);
        for (int i = 0; i < 4; ++i)
            stroke(4 * std::sin(i * kQuarter), 4 * std::cos(i * kQuarter), 12 * std::sin(i * kQuarter),
                   12 * std::cos(i * kQuarter));
        break;
    case Sign::Barred:
        canvas.ring(kMiddle, kMiddle, 9, row.colour);
        canvas.ring(kMiddle, kMiddle, 10, row.colour);
        stroke(-6, -6, 6, 6);
        break;
    case Sign::Door:
        head(2 * kQuarter, 6 + beat);
        stroke(0, -10 + beat, 0, 4 + beat);
        stroke(-10, 10, 10, 10);
        break;
    case Sign::Frame:
        for (const double x : {-10.0, 10.0})
            for (const double y : {-10.0, 10.0}) {
                stroke(x, y, x * 0.5, y);
                stroke(x, y, x, y * 0.5);
            }
        break;
    case Sign::Symbol: canvas.ring(kMiddle, kMiddle, 10 + beat, row.colour); break;
    case Sign::Scroll:
    case Sign::NoScroll: {
        const double turn = row.way * kQuarter / 2, away = row.sign == Sign::Scroll ? 9 + beat : 9;
        head(turn, away);
        stroke(0, 0, std::sin(turn) * (away - 2), -std::cos(turn) * (away - 2));
        break;
    }
    }
    if (!row.letters.empty()) {
        canvas.text(row.letters, kMiddle - 2, kMiddle - 4, kInk, 2);
        canvas.text(row.letters, kMiddle - 3, kMiddle - 5, row.colour, 2);
    }
    return std::move(canvas).frame(kMiddle - 24, kMiddle - 24);
}

} // namespace

std::vector<Frame> fixedFrames() {
    std::vector<Frame> frames(206);
    const auto put = [&](int number, Frame frame) {
        frames[static_cast<std::size_t>(number)] = std::move(frame);
    };
    put(0, square(kWhite));
    put(1, square(kRed));
    put(3, wrench());
    IndexCanvas slot(60, 47, kDarkRamp + 3);
    slot.outline(0, 0, 60, 47, kDarkRamp, kDarkRamp + 7);
    put(4, std::move(slot).frame());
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
    for (const int full : {0, 1}) {
        IndexCanvas canvas(3, 3, kInk);
        canvas.box(0, 0, 2, 2, full ? kGreen : kDarkRamp + 6);
        put(15 + full, std::move(canvas).frame());
    }
    for (int value = 0; value < 10; ++value) {
        put(17 + value, digit(value, 1, kHouseRamp + 14));
        put(27 + value, digit(value, 2, kLampRamp + 12));
    }
    put(37, std::move(IndexCanvas(8, 12)).frame());
    for (int shroud = 0; shroud < 64; ++shroud) put(38 + shroud, shroudEdge(shroud % 16, shroud / 16));
    for (int kind = 0; kind < 10; ++kind) put(102 + kind, crate(kind));
    IndexCanvas lift(9, 9);
    lift.line(4, 8, 4, 1, kWhite);
    lift.line(1, 4, 4, 1, kWhite);
    lift.line(7, 4, 4, 1, kWhite);
    put(112, std::move(lift).frame());
    for (int mark = 1; mark < 16; ++mark) {
        for (const int look : {0, 16}) {
            put(114 + look + mark, pit(mark, kStoneRamp, static_cast<std::uint32_t>(mark + look)));
            put(146 + look + mark, pit(mark, kDustRamp, static_cast<std::uint32_t>(mark + look + 50)));
        }
    }
    return frames;
}

std::vector<Frame> cursorFrames() {
    std::vector<Frame> frames;
    for (const PointerRow& row : kPointers)
        for (int step = 0; step < 8; ++step) frames.push_back(pointer(row, step));
    return frames;
}

} // namespace sampledata
