// The original look's sidebar and menus: worn metal and warm stone.
#include "sampledata/art/art.h"
#include "sampledata/art/canvas.h"
#include "sampledata/art/palette.h"
#include "sampledata/terrain.h"

#include <algorithm>
#include <array>
#include <string>

namespace sampledata {

namespace {

std::uint16_t metal(int x, int y, double light = 1) {
    const double stain =
        light * (1 + 0.12 * noise(x * 0.05, y * 0.05, 5) + 0.05 * noise(x * 0.4, y * 0.4, 6));
    return rgb(0.36 * stain, 0.25 * stain, 0.17 * stain);
}
void cover(ColourCanvas& canvas, double light = 1) {
    for (int y = 0; y < canvas.height; ++y)
        for (int x = 0; x < canvas.width; ++x) canvas.dot(x, y, metal(x, y, light));
}
constexpr std::uint16_t kLight = rgb(0.75, 0.52, 0.32), kShade = rgb(0.13, 0.08, 0.05),
                        kPale = rgb(0.95, 0.85, 0.65), kGlow = rgb(0.95, 0.62, 0.2);
constexpr std::uint16_t kHouseColours[] = {rgb(0.25, 0.45, 0.9), rgb(0.82, 0.2, 0.16), rgb(0.25, 0.68, 0.3)};

Frame plate(int width, int height, std::string_view words, bool pressed) {
    ColourCanvas canvas(width, height);
    cover(canvas, pressed ? 0.75 : 1.25);
    canvas.outline(0, 0, width, height, pressed ? kShade : kLight, pressed ? kLight : kShade);
    const int size = height >= 16 && static_cast<int>(words.size()) * 8 < width ? 2 : 1;
    canvas.text(words, (width - 4 * size * static_cast<int>(words.size())) / 2 + pressed,
                (height - 5 * size) / 2 + pressed, pressed ? kGlow : kPale, size);
    return std::move(canvas).frame();
}

struct ButtonRow {
    int width, height;
    std::string_view words;
};
constexpr ButtonRow kButtons[15] = {
    {30, 24, "UP"},   {30, 24, "DN"},      {30, 24, "UP"},   {30, 24, "DN"},     {24, 26, "R"},
    {24, 26, "S"},    {22, 20, "M"},       {24, 26, "G"},    {24, 26, "B"},      {60, 15, "UPGRADE"},
    {60, 15, "PORT"}, {70, 20, "OPTIONS"}, {60, 15, "BACK"}, {60, 15, "CANCEL"}, {60, 24, "BUY"}};

// Dunes under an evening sky.
void landscape(ColourCanvas& canvas, std::uint32_t seed) {
    const int horizon = canvas.height * 55 / 100;
    for (int y = 0; y < canvas.height; ++y) {
        for (int x = 0; x < canvas.width; ++x) {
            const double t = static_cast<double>(y) / horizon,
                         sun = std::hypot(x - canvas.width * 0.7, y - horizon * 0.62);
            std::uint16_t colour = rgb(0.22 + 0.65 * t + (sun < 24 ? 1 : 8 / (sun + 8)),
                                       0.16 + 0.36 * t + (sun < 24 ? 0.8 : 4 / (sun + 8)), 0.32 - 0.1 * t);
            for (int layer = 0; layer < 4; ++layer) {
                const double crest = horizon + layer * canvas.height * 0.11 +
                                     canvas.height * 0.05 * noise(x * 0.012 * (4 - layer), layer * 9.0, seed);
                if (y < crest) break;
                const double light =
                    0.9 - 0.17 * layer - 0.004 * (y - crest) + 0.06 * noise(x * 0.06, y * 0.3, seed + 3);
                colour = rgb(0.78 * light, 0.5 * light, 0.3 * light);
            }
            canvas.dot(x, y, colour);
        }
    }
}

int houseOf(std::string_view name) {
    return name.starts_with("V") ? 0 : name.starts_with("M") ? 1 : 2;
}

} // namespace

std::vector<Frame> interfaceFrames() {
    std::vector<Frame> frames;
    for (const ButtonRow& button : kButtons) {
        frames.push_back(plate(button.width, button.height, button.words, false));
        frames.push_back(plate(button.width, button.height, button.words, true));
        frames.push_back(plate(button.width, button.height, "", false));
    }
    for (const std::uint16_t colour : {kShade, kHouseColours[1], kGlow, kHouseColours[2]}) { // power
        ColourCanvas bar(10, 200, colour);
        for (int y = 0; y < 200; y += 4) bar.box(0, y, 10, 1, kShade);
        frames.push_back(std::move(bar).frame());
    }
    for (const std::string_view words : {"VICTORY", "DEFEAT"}) {
        ColourCanvas end(300, 60);
        cover(end, 0.8);
        end.outline(0, 0, 300, 60, kLight, kShade);
        end.text(words, 150 - 12 * static_cast<int>(words.size()), 15,
                 words == "VICTORY" ? kGlow : kHouseColours[1], 6);
        frames.push_back(std::move(end).frame());
    }
    for (const std::uint16_t colour : kHouseColours) { // the radar while it is off
        ColourCanvas off(128, 128, kShade);
        for (int ring = 10; ring < 60; ring += 12) off.ring(64, 64, ring, colour);
        off.line(64, 8, 64, 120, colour);
        off.line(8, 64, 120, 64, colour);
        frames.push_back(std::move(off).frame());
    }
    frames.push_back(std::move(ColourCanvas(128, 128, rgb(0.05, 0.04, 0.03))).frame());
    return frames;
}

Frame interfaceBackdrop() {
    ColourCanvas canvas(640, 400);
    cover(canvas);
    canvas.box(0, 20, 480, 380, 0);
    canvas.box(0, 19, 480, 1, kShade);
    canvas.box(480, 0, 1, 400, kLight);
    canvas.outline(496, 7, 130, 130, kShade, kLight);
    canvas.outline(484, 171, 12, 202, kShade, kLight);
    for (const int x : {501, 563}) canvas.box(x, 184, 60, 187, rgb(0.1, 0.06, 0.05));
    for (int x = 0; x < 480; x += 61) canvas.outline(x, 1, 60, 17, kLight, kShade);
    return std::move(canvas).frame();
}

Frame menuPicture(std::string_view name) {
    const bool down = name.ends_with("_DN");
    if (name.starts_with("BUT")) return plate(name.starts_with("BUT8") ? 80 : 139, 19, "", down);
    if (name.starts_with("ARROW")) return plate(16, 16, name.starts_with("ARROWUP") ? "A" : "V", down);
    if (name == "TICK" || name == "CROSS") return plate(14, 14, name == "TICK" ? "X" : "", name == "TICK");
    if (name == "THUMB") return plate(16, 200, "", false);
    if (name.starts_with("STATE")) return plate(14, 14, name.substr(5), false);
    if (name == "LAMP") {
        ColourCanvas strip(64, 16, kShade);
        for (int i = 0; i < 4; ++i) strip.ring(8 + 16 * i, 8, 2 + i, kGlow);
        return std::move(strip).frame();
    }
    if (name.ends_with("POINT")) { // ten steps of a pointer that drops onto a land
        ColourCanvas strip(720, 70);
        for (int i = 0; i < 10; ++i) {
            const int x = 72 * i + 16, y = 32 - std::abs(5 - i) * 2;
            strip.line(x, y, x - 8, y - 14, kHouseColours[houseOf(name)], 3);
            strip.line(x, y, x + 8, y - 14, kHouseColours[houseOf(name)], 3);
            strip.line(x - 8, y - 14, x + 8, y - 14, kPale, 3);
        }
        return std::move(strip).frame();
    }
    if (name.size() == 4 && name[2] == '_') { // score bars: u1_b
        const char colour = name[3];
        ColourCanvas bar(300, 14, kHouseColours[colour == 'B' ? 0 : colour == 'R' ? 1 : 2]);
        bar.outline(0, 0, 300, 14, kPale, kShade);
        return std::move(bar).frame();
    }
    if (name.size() <= 3 && name.size() >= 2 && name[1] >= '0' &&
        name[1] <= '9') { // a land under a house's flag
        ColourCanvas land(44, 30, kHouseColours[houseOf(name)]);
        land.outline(0, 0, 44, 30, kPale, kShade);
        land.text(name.substr(1), 14, 10, kPale, 2);
        return std::move(land).frame();
    }
    if (name.ends_with("LOGO") || name.starts_with("MP_") || name.ends_with("_SCORE")) {
        const int house = houseOf(name.starts_with("MP_") ? name.substr(3) : name);
        ColourCanvas sign(64, 64, kShade);
        for (int ring = 4; ring < 31; ring += 2 + house) sign.ring(32, 32, ring, kHouseColours[house]);
        sign.text(std::string(1, "VMI"[house]), 23, 17, kPale, 6);
        return std::move(sign).frame();
    }
    if (name == "HS_TABLE") {
        ColourCanvas table(460, 120);
        cover(table, 0.5);
        table.outline(0, 0, 460, 120, kLight, kShade);
        return std::move(table).frame();
    }
    ColourCanvas page(640, 400);
    if (name == "TITLE" || name.ends_with("ACCT") || name == "MISBACK") {
        landscape(page, static_cast<std::uint32_t>(name.size() * 31 + name.front()));
        if (name == "TITLE") {
            page.text("SAMPLE GAME", 114, 64, kShade, 9);
            page.text("SAMPLE GAME", 112, 62, kPale, 9);
        }
        if (name.ends_with("ACCT")) page.box(0, 0, 640, 10, kHouseColours[houseOf(name)]);
        return std::move(page).frame();
    }
    cover(page, name == "TORVMAP" || name == "GLOBE" ? 0.9 : 0.6);
    page.outline(6, 6, 628, 388, kLight, kShade);
    page.outline(10, 10, 620, 380, kShade, kLight);
    return std::move(page).frame();
}

} // namespace sampledata
