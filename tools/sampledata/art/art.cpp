#include "sampledata/art/art.h"

#include "sampledata/art/placeholder.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace sampledata {

namespace {

constexpr std::uint16_t rgb(int red, int green, int blue) {
    return static_cast<std::uint16_t>(std::clamp(red, 0, 255) >> 3 << 10 |
                                      std::clamp(green, 0, 255) >> 3 << 5 | std::clamp(blue, 0, 255) >> 3);
}

// A square with a bar that points where the unit looks.
Frame pointer(const ArtRequest& request, int number, int size, std::uint8_t colour) {
    Frame frame = placeholder(request.key, size, size, number);
    const double angle = 2 * std::numbers::pi * (number % request.facings) / request.facings;
    for (int i = 0; i < size / 2; ++i) {
        const int x = size / 2 + static_cast<int>(std::lround(i * std::sin(angle))),
                  y = size / 2 - static_cast<int>(std::lround(i * std::cos(angle)));
        frame.indexed[static_cast<std::size_t>(std::clamp(y, 0, size - 1) * size +
                                               std::clamp(x, 0, size - 1))] = colour;
    }
    return frame;
}

} // namespace

std::vector<Frame> framesFor(const ArtRequest& request) {
    std::vector<Frame> frames;
    for (int i = 0; i < request.frames; ++i) {
        switch (request.kind) {
        case ArtKind::Unit:
            frames.push_back(pointer(request, i, request.facings == kInfantryFacings ? 12 : 26, 255));
            break;
        case ArtKind::Turret: frames.push_back(pointer(request, i, 14, 243)); break;
        case ArtKind::GunTop:
            if (i == 0) {
                frames.emplace_back();
                break;
            }
            frames.push_back(pointer(request, i - 1, 20, 243));
            frames.back().x -= 16;
            frames.back().y += 16;
            break;
        case ArtKind::Building:
        case ArtKind::BuildUp:
            frames.push_back(placeholder(request.key, 32 * request.columns, 32 * request.rows, i));
            frames.back().x = 0;
            frames.back().y = 32 * request.rows;
            break;
        case ArtKind::Working:
            frames.push_back(placeholder("", 12, 12, i));
            frames.back().x = -8;
            frames.back().y = 32 * request.rows - 8;
            break;
        case ArtKind::Bullet: frames.push_back(placeholder("", 4, 4, i)); break;
        case ArtKind::Explosion: frames.push_back(placeholder("", 8 + 2 * i, 8 + 2 * i, i)); break;
        case ArtKind::UnitIcon:
        case ArtKind::BuildingIcon:
            frames.push_back(placeholder(request.key, 60, 47, i));
            frames.back().x = frames.back().y = 0;
            break;
        }
    }
    return frames;
}

std::array<std::uint16_t, 256> spritePalette() {
    std::array<std::uint16_t, 256> palette{};
    for (int i = 0; i < 256; ++i) palette[static_cast<std::size_t>(i)] = rgb(i, i, i);
    return palette;
}

std::array<std::uint16_t, 128> sideColours() {
    constexpr int kColours[8][3] = {{60, 110, 220}, {200, 40, 40},  {50, 170, 70},   {150, 70, 190},
                                    {220, 160, 50}, {70, 180, 180}, {190, 190, 190}, {220, 120, 160}};
    std::array<std::uint16_t, 128> colours{};
    for (int i = 0; i < 128; ++i) {
        const int* colour = kColours[i / 16];
        const int light = 40 + 12 * (i % 16);
        colours[static_cast<std::size_t>(i)] =
            rgb(colour[0] * light / 160, colour[1] * light / 160, colour[2] * light / 160);
    }
    return colours;
}

std::vector<Frame> fixedFrames() {
    std::vector<Frame> frames;
    for (int i = 0; i < 206; ++i) {
        frames.push_back(i == 4 ? placeholder("", 60, 47)
                                : placeholder("", i < 2 ? 32 : 6, i < 2 ? 32 : 8, i));
        frames.back().x = frames.back().y = 0;
    }
    return frames;
}

std::vector<Frame> groundTiles(TileSet) {
    std::vector<std::uint16_t> colours(kTileCount, rgb(200, 150, 100));
    const auto paint = [&](const auto& tiles, std::uint16_t colour) {
        for (const int tile : tiles) colours[static_cast<std::size_t>(tile)] = colour;
    };
    const std::uint16_t dunes = rgb(215, 170, 115), rock = rgb(150, 90, 50), mountain = rgb(90, 55, 35),
                        spice = rgb(190, 90, 30);
    paint(kDuneTiles, dunes);
    paint(kRockTiles, rock);
    paint(kMountainTiles, mountain);
    paint(kConcreteTiles, rgb(140, 140, 140));
    paint(kBrokenConcreteTiles, rgb(130, 110, 90));
    paint(kThickSpiceTiles, rgb(160, 60, 20));
    for (const SpiceTile& tile : kThinSpiceTiles) colours[static_cast<std::size_t>(tile.tile)] = spice;
    const auto plain = [&](Ground ground) {
        return ground == Ground::Sand    ? rgb(200, 150, 100)
               : ground == Ground::Dunes ? dunes
               : ground == Ground::Rock  ? rock
                                         : mountain;
    };

    std::vector<Frame> tiles;
    for (const std::uint16_t colour : colours) tiles.push_back({32, 32, 0, 0, {}, std::vector(1024, colour)});
    for (const TileEdge& edge : kTileEdges) {
        for (int i = 0; i < 16 * kEdgeLooks; ++i) {
            Frame& tile = tiles[static_cast<std::size_t>(edge.first + i)];
            for (int pixel = 0; pixel < 1024; ++pixel) {
                const int corner = pixel % 32 < 16 ? (pixel < 512 ? 1 : 8) : (pixel < 512 ? 2 : 4);
                tile.rgb555[static_cast<std::size_t>(pixel)] = plain(i & corner ? edge.upper : edge.lower);
            }
        }
    }
    return tiles;
}

std::vector<Frame> interfaceFrames() {
    std::vector<Frame> frames;
    for (int i = 0; i < 55; ++i) {
        const bool bar = i >= 45 && i <= 48, radar = i >= 51;
        frames.push_back(placeholder("", bar ? 8 : radar ? 128 : 60, bar ? 200 : radar ? 128 : 24, i));
        frames.back().x = frames.back().y = 0;
    }
    return frames;
}

std::vector<Frame> cursorFrames() {
    std::vector<Frame> frames;
    for (int i = 0; i < 264; ++i) {
        frames.push_back(placeholder("", 12, 12, i));
        frames.back().x = frames.back().y = 0;
    }
    return frames;
}

Frame interfaceBackdrop() {
    return {640, 400, 0, 0, {}, std::vector<std::uint16_t>(640 * 400, rgb(60, 50, 45))};
}

Frame menuPicture(std::string_view name) {
    const bool whole = name == "TITLE" || name == "BACK" || name == "MULTIUI";
    const int width = whole ? 640 : 64, height = whole ? 480 : 32;
    return {width, height, 0, 0, {}, std::vector(static_cast<std::size_t>(width * height), rgb(90, 70, 50))};
}

FontArt fontArt(bool) {
    FontArt font;
    for (int code = font.first; code < 256; ++code) {
        const char letter = static_cast<char>(code >= 'a' && code <= 'z' ? code - 32 : code);
        Frame glyph = placeholder(std::string_view(&letter, 1), 7, 10);
        for (std::uint8_t& pixel : glyph.indexed) pixel = pixel == 240 ? 15 : 0;
        font.glyphs.push_back(std::move(glyph));
    }
    for (int i = 0; i < 16; ++i) font.palette[static_cast<std::size_t>(i)] = rgb(17 * i, 16 * i, 14 * i);
    return font;
}

} // namespace sampledata
