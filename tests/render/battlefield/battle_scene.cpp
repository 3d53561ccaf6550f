/*
 * Paints a palette, sprites and ground tiles from formulas, and sets up a world with a renderer to
 * show them. Small painters map a point relative to a hotspot to a palette index, and picture()
 * samples them into frames. BattleArt appends the frames to one list and writes their start
 * indices into the rule templates as it goes, so pushes and table writes must stay in step. Scenes
 * share one BattleArt; deploy() fills a scene's world and draw() shows it.
 */
#include "render/battlefield/battle_scene.h"

#include "render/battlefield/noise.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>

namespace vyr::test {

namespace {

using formats::R16Frame;

// Ramps of 16 colours in the palette
enum Ramp : std::uint8_t { Grey = 16, Ochre = 32, Brown = 48, Fire = 64, House = 240 };
constexpr std::uint8_t kShadow = 1;

// The clamp keeps the result within the ramp's 16 entries, so light outside 0 to 1 can't run into
// a neighbouring ramp: Grey at 0.5 gives 16 + 7 = 23, at 1 or more 31.
std::uint8_t shade(Ramp ramp, float light) {
    return static_cast<std::uint8_t>(ramp + std::clamp(static_cast<int>(light * 15.9f), 0, 15));
}

// A picture around its hotspot: `paint` gives the palette index of each pixel, 0 for none.
R16Frame picture(int w, int h, int hotX, int hotY, const std::function<std::uint8_t(float, float)>& paint) {
    R16Frame frame;
    frame.type = 1;
    frame.width = w;
    frame.height = h;
    frame.x = hotX;
    frame.y = hotY;
    frame.bits = 8;
    frame.palette = 0;
    // Row by row, sampled at pixel centres: with the hotspot at 20 the first column is painted at
    // x = -19.5.
    for (int y = 0; y < h; ++y)
        for (int x = 0; x < w; ++x)
            frame.pixels.push_back(
                paint(static_cast<float>(x - hotX) + 0.5f, static_cast<float>(y - hotY) + 0.5f));
    return frame;
}

// Noise from 0 to 1 that depends on the arguments alone, so a picture comes out the same on each
// run. The unsigned cast lets negative coordinates wrap.
float grain(int x, int y, int seed) {
    return static_cast<float>(render::lowbias32(static_cast<std::uint32_t>(x + 640 * y + 77777 * seed)) &
                              255) /
           255;
}

// Solid where `inside` says so, with a shadow to the lower right.
std::uint8_t withShadow(float x, float y, float height,
                        const std::function<std::uint8_t(float, float)>& inside) {
    // The object covers its own shadow. A free point looks `height` up and to the left: with
    // height 5, (10, 10) is shadow if (5, 5) is solid.
    if (const std::uint8_t index = inside(x, y)) return index;
    return inside(x - height, y - height) ? kShadow : 0;
}

// 32 facings make a full turn, clockwise from up: facing 0 gives along = -y / 0.8, facing 8 gives
// along = x.
R16Frame vehicle(int facing, bool turret) {
    const float angle = static_cast<float>(facing) * std::numbers::pi_v<float> / 16;
    const float s = std::sin(angle), c = std::cos(angle);
    const auto body = [=](float x, float y) -> std::uint8_t {
        // Turns the pixel back into the vehicle's own axes. Dividing y by 0.8 flattens the
        // picture, so a hull reaching 11 forwards covers 11 pixels sideways but 8.8 upwards.
        const float along = x * s - y / 0.8f * c, across = x * c + y / 0.8f * s;
        const float light = 0.6f - 0.25f * across / 8 * (c - s) + 0.1f * along / 11;
        if (turret) {
            if (std::abs(along) < 4.5f && std::abs(across) < 4) return shade(House, light + 0.25f);
            return std::abs(across) < 1.3f && along > 0 && along < 14 ? shade(Grey, 0.75f) : 0;
        }
        if (std::abs(along) > 11 || std::abs(across) > 8) return 0;
        return std::abs(across) > 5.5f ? shade(Grey, 0.25f + 0.1f * grain(static_cast<int>(along * 2), 0, 1))
                                       : shade(House, light);
    };
    // The barrel's 14 plus the shadow's 5 make 19, just inside the 20 pixels around the hotspot.
    return picture(40, 40, 20, 20, [=](float x, float y) { return withShadow(x, y, turret ? 5 : 3, body); });
}

R16Frame soldier(int facing, int step) {
    const float side = std::sin(static_cast<float>(facing) * std::numbers::pi_v<float> / 4);
    // The gait repeats after six steps; the legs stand 1.5 + swing from the middle, about 2.4 at
    // step 1 and 0.6 at step 4.
    const float swing = std::sin(static_cast<float>(step) * std::numbers::pi_v<float> / 3);
    const auto body = [=](float x, float y) -> std::uint8_t {
        if (x * x + (y + 8) * (y + 8) < 4) return shade(Ochre, 0.7f);
        if (std::abs(x) < 2.5f && y > -6 && y < 1) return shade(House, 0.55f);
        if (std::abs(y + 3) < 0.8f && x * side > 0 && std::abs(x) < 6) return shade(Grey, 0.4f);
        return std::abs(std::abs(x) - 1.5f - swing) < 0.8f && y >= 1 && y < 4 ? shade(Grey, 0.3f) : 0;
    };
    return picture(16, 18, 8, 12, [=](float x, float y) { return withShadow(x, y, 2, body); });
}

// Turns like vehicle, but without flattening y and without a shadow. The body is tested first and
// so covers the middle of the wings.
R16Frame flyer(int facing) {
    const float angle = static_cast<float>(facing) * std::numbers::pi_v<float> / 16;
    const float s = std::sin(angle), c = std::cos(angle);
    return picture(64, 64, 32, 32, [=](float x, float y) -> std::uint8_t {
        const float along = x * s - y * c, across = x * c + y * s;
        if (std::abs(across) < 5 && std::abs(along) < 22)
            return shade(House, 0.7f - 0.05f * std::abs(across));
        return std::abs(across) < 26 && std::abs(along - 2) < 5 ? shade(Grey, 0.7f) : 0;
    });
}

// The plate a building stands on.
R16Frame plate(int w, int h) {
    return picture(w, h, 0, 0, [=](float x, float y) {
        const bool edge = std::fmod(x, 32) < 1 || std::fmod(y, 32) < 1;
        return shade(Grey, edge ? 0.35f : 0.45f + 0.08f * grain(static_cast<int>(x), static_cast<int>(y), 2));
    });
}

// The hotspot lies `tall` below the picture's top, so the roof rises above the plate while the
// foot stays on it. The wall below the roof is tall + 2 pixels high, and the 12 extra columns give
// the shadow room.
R16Frame house(int w, int h, int tall, bool damaged, int fill) {
    return picture(w + 12, h + tall, 0, tall, [=](float x, float y) -> std::uint8_t {
        const auto solid = [=](float px, float py) -> std::uint8_t {
            const auto roofTop = static_cast<float>(-tall), roofBottom = static_cast<float>(h - 8 - tall);
            if (px < 4 || px > static_cast<float>(w - 4) || py < roofTop || py > static_cast<float>(h - 6))
                return 0;
            // Tested before wall and stripe, so the dark blocks break up both.
            if (damaged && grain(static_cast<int>(px / 4), static_cast<int>(py / 4), 3) > 0.75f)
                return shade(Grey, 0.1f);
            if (py > roofBottom) return shade(Brown, 0.35f + 0.1f * std::fmod(px, 8) / 8); // wall
            const bool stripe = std::abs(py - (roofTop + roofBottom) / 2) < 5;
            // The stripe grows with fill: for w = 64 it ends at x = 20 for fill 0 and at 56 for
            // fill 3.
            if (stripe && px < static_cast<float>(8 + (fill + 1) * (w - 16) / 4)) return shade(House, 0.7f);
            return shade(Brown, 0.6f + 0.2f * (1 - px / static_cast<float>(w)));
        };
        return withShadow(x, y, 8, solid);
    });
}

R16Frame wall(int shape) {
    return picture(36, 40, 0, 8, [=](float x, float y) -> std::uint8_t {
        const auto solid = [=](float px, float py) -> std::uint8_t {
            // Only bit 0 of shape matters: an odd shape adds a bar over the full 32 pixels, so
            // that neighbouring pieces meet.
            const bool across = shape & 1 ? std::abs(py - 12) < 8 : false;
            const bool post = std::abs(px - 16) < 8 && std::abs(py - 10) < 12;
            return (across && px >= 0 && px < 32) || post ? shade(Grey, py < 8 ? 0.75f : 0.5f) : 0;
        };
        return withShadow(x, y, 4, solid);
    });
}

R16Frame blast(int step, int size) {
    // Size 16 grows from radius 6.4 at step 0 to about 15.4 at step 7. The noise below eats up to
    // 0.3 of that for a ragged rim, with the step as seed.
    const float radius = static_cast<float>(size) * (0.4f + 0.08f * static_cast<float>(step));
    return picture(2 * size, 2 * size, size, size, [=](float x, float y) -> std::uint8_t {
        const float d = std::hypot(x, y) / radius;
        return d + 0.3f * grain(static_cast<int>(x), static_cast<int>(y), step) < 1 ? shade(Fire, 1 - d) : 0;
    });
}

} // namespace

BattleArt::BattleArt() {
    for (std::size_t h = 0; h < colours.size(); ++h) {
        static constexpr float kHouses[8][3] = {{0.2f, 0.4f, 1},    {1, 0.25f, 0.2f},   {0.2f, 0.8f, 0.25f},
                                                {0.8f, 0.5f, 0.1f}, {0.6f, 0.2f, 0.8f}, {0.9f, 0.9f, 0.2f},
                                                {0.2f, 0.8f, 0.8f}, {0.9f, 0.9f, 0.9f}};
        for (std::size_t i = 0; i < 16; ++i) {
            const float light = 60 + 195 * static_cast<float>(i) / 15;
            const float (&c)[3] = kHouses[h % 8];
            colours[h][i] = render::rgba(static_cast<int>(c[0] * light), static_cast<int>(c[1] * light),
                                         static_cast<int>(c[2] * light));
        }
    }
    std::array<std::uint32_t, 256> palette;
    // Greys fill everything first, then the ramps overwrite 16 to 79. House gets no ramp here and
    // keeps its greys; the sides' own shades are in `colours`.
    for (int i = 0; i < 256; ++i) palette[i] = render::rgba(i, i, i);
    const auto ramp = [&](Ramp first, int r0, int g0, int b0, int r1, int g1, int b1) {
        for (int i = 0; i < 16; ++i)
            palette[first + i] =
                render::rgba(r0 + (r1 - r0) * i / 15, g0 + (g1 - g0) * i / 15, b0 + (b1 - b0) * i / 15);
    };
    ramp(Grey, 10, 10, 12, 235, 235, 240);
    ramp(Ochre, 150, 105, 55, 235, 190, 125);
    ramp(Brown, 60, 42, 30, 190, 165, 135);
    ramp(Fire, 140, 20, 0, 255, 250, 170);
    sprites.palettes = tiles.palettes = {palette};
    paintSprites();
    paintTiles();
}

void BattleArt::paintSprites() {
    std::vector<R16Frame>& frames = sprites.frames;
    const auto solid = [](int w, int h, Ramp ramp, float light) {
        return picture(w, h, 0, 0, [=](float, float) { return shade(ramp, light); });
    };
    // Slots with fixed numbers come first, and those that get no picture stay blank. Unit art
    // begins right after them, at 206.
    frames.resize(206);
    frames[3] = solid(12, 12, Fire, 0.9f); // repair sign
    for (int i = 0; i < 4; ++i) {
        frames[5 + i] = picture(4, 4, 0, 0, [=](float x, float y) -> std::uint8_t {
            return static_cast<int>(x) == (i & 1 ? 3 : 0) || static_cast<int>(y) == (i & 2 ? 3 : 0)
                       ? shade(Grey, 1)
                       : 0;
        });
    }
    static constexpr int kBoxes[6] = {16, 24, 32, 64, 96, 32};
    for (std::size_t i = 0; i < 6; ++i)
        frames[9 + i] = picture(kBoxes[i], 4, 0, 0, [](float, float y) -> std::uint8_t {
            return y < 1 || y > 3 ? shade(Grey, 0.9f) : shade(Grey, 0);
        });
    frames[15] = solid(2, 2, Grey, 0.1f);
    frames[16] = solid(2, 2, Ochre, 1);
    for (std::size_t i = 17; i < 27; ++i) frames[i] = solid(4, 6, Fire, 1);
    // Edges of the shroud, darker towards their neighbour
    for (int shroud = 2; shroud < 64; ++shroud) {
        if (frames[38 + shroud].type) continue;
        frames[38 + shroud] = picture(32, 32, 0, 0, [=](float x, float y) {
            // A raw level instead of a ramp colour: 30 at the first column or row, falling to 0 at
            // the last.
            const float toEdge = shroud & 1 ? x : y;
            return static_cast<std::uint8_t>(std::clamp(31 - toEdge, 0.0f, 31.0f));
        });
    }
    for (std::size_t i = 102; i < 112; ++i) frames[i] = solid(24, 24, Brown, 0.8f);
    frames[112] = solid(8, 8, Fire, 0.6f);
    for (std::size_t i = 114; i < 178; ++i) frames[i] = blast(static_cast<int>(i % 16) / 4, 12);

    using formats::Templates;
    Templates& t = rules.templates;
    // Copies bytes because the offsets need not be aligned for an int: 45715 is odd.
    const auto number = [&](std::size_t offset, int value) {
        const std::int32_t stored = value;
        std::memcpy(&t.image[offset], &stored, sizeof stored);
    };
    // Take this before pushing the frames it should point to.
    const auto next = [&] { return static_cast<std::int32_t>(frames.size()); };

    constexpr int kTurret = testworld::UnitTypes; // the art after all bodies
    t.unitArtFrames.assign(90, 206);
    for (int type = 0; type <= kTurret; ++type) {
        const auto art = static_cast<std::size_t>(type);
        t.unitArtFrames[art] = next();
        const bool infantry = type < kTurret && t.unit(type).isInfantry;
        const int kind = type < kTurret ? t.unit(type).kind : 0;
        const int facings = infantry ? 8 : 32, steps = infantry ? 34 : 1;
        number(44464 + 4 * art, facings);
        number(44824 + 4 * art, steps);
        // All facings of a step lie together, at step * facings + facing: a soldier's step 2,
        // facing 3 is 2 * 8 + 3 = 19 frames into the art.
        for (int step = 0; step < steps; ++step) {
            for (int facing = 0; facing < facings; ++facing)
                frames.push_back(infantry                        ? soldier(facing, step)
                                 : game::kind::holdsNoCell(kind) ? flyer(facing)
                                                                 : vehicle(facing, type == kTurret));
        }
        if (type == kTurret) continue;
        formats::UnitTemplate& unit = t.unit(type);
        unit.bodyArt = type;
        if (unit.turretArt >= 0) unit.turretArt = kTurret;
        // 32 directions share a soldier's 8 pictures, so direction 13 shows 13 / 4 = 3.
        for (std::size_t f = 0; f < 32; ++f)
            unit.facingFrames[f] = static_cast<std::uint8_t>(infantry ? f / 4 : f);
        unit.selectionSize = infantry ? 0 : 1;
    }

    constexpr int kGun = testworld::BuildingTypes;
    t.buildingArtFrames.assign(120, next());
    for (int type = 0; type <= kGun; ++type) {
        const auto art = static_cast<std::size_t>(type);
        t.buildingArtFrames[art] = next();
        if (type == kGun) { // 32 turrets after an unused base
            // The blank base keeps the layout of the other buildings, one base and then two sets
            // of `states` frames; the 32 turrets fill two sets of 16.
            frames.emplace_back();
            for (int facing = 0; facing < 32; ++facing) {
                frames.push_back(vehicle(facing, true));
                // Puts the turret's middle at (16, 8) of the cell, near the middle of a wall's
                // post at (16, 10).
                frames.back().x = 4;
                frames.back().y = 12;
            }
            number(45715 + 4 * art, 16);
            continue;
        }
        formats::BuildingTemplate& building = t.building(type);
        building.imageArt = type;
        building.selectionSize = 3;
        // The mask has four bits to a row, so 0xccc tests the third and fourth columns and 0x222
        // the second. Mask 0x33 gives 64 x 64.
        const int w = building.occupiedMask & 0xccc ? 96 : building.occupiedMask & 0x222 ? 64 : 32;
        const int h = building.occupiedMask & 0xf00 ? 96 : building.occupiedMask & 0xf0 ? 64 : 32;
        const bool joins = building.buildingClass == game::buildingclass::Wall ||
                           building.buildingClass == game::buildingclass::Turret;
        const int states = joins ? 16 : building.buildingClass == game::buildingclass::Silo ? 4 : 1;
        number(45715 + 4 * art, states);
        frames.push_back(plate(w, h));
        // Intact states first, then as many damaged ones: a silo's picture 6 is damaged, with fill
        // 6 % 4 = 2.
        for (int i = 0; i < 2 * states; ++i)
            frames.push_back(joins ? wall(i % states)
                                   : house(w, h, 20, i >= states, states == 4 ? i % states : 3));
        if (building.art >= 0) {
            building.art = kGun;
            for (std::size_t f = 0; f < 32; ++f) building.turretFrames[f] = static_cast<std::uint8_t>(f);
        }
        building.buildUpArt = building.workingArt = 255;
    }
    t.bulletArtFrames.assign(64, next());
    for (int i = 0; i < 16; ++i)
        frames.push_back(picture(4, 4, 2, 2, [](float, float) { return shade(Fire, 1); }));
    t.explosionArtFrames.assign(64, next());
    for (int i = 0; i < 8; ++i) frames.push_back(blast(i, 16));
    // The power plant shows ten steps of its building site.
    t.buildUpArtFrames.assign(100, 0);
    // Has to follow the loop, which sets buildUpArt to 255 for each building.
    t.building(testworld::PowerPlant).buildUpArt = testworld::PowerPlant;
    t.building(testworld::PowerPlant).survivorsFrame = 10;
    t.buildUpArtFrames[testworld::PowerPlant] = next();
    t.image[133038 + testworld::PowerPlant] = 10;
    for (int i = 1; i <= 10; ++i) frames.push_back(house(64, 64, 2 * i, true, 0));
    t.animationArtFrames.assign(100, 0);
}

void BattleArt::paintTiles() {
    for (int tile = 0; tile < Tiles; ++tile) {
        // The place in the list is the tile's number, so the frames go in by the order of the
        // enum. As a seed, that number gives each shade its own grain.
        tiles.frames.push_back(picture(32, 32, 0, 0, [=](float x, float y) {
            if (tile == Red) return shade(Fire, 0);
            if (tile == Blue) return shade(Grey, 1);
            const float light = 0.55f + 0.12f * grain(static_cast<int>(x), static_cast<int>(y), tile);
            return shade(tile < Rock ? Ochre : Brown, light);
        }));
    }
}

const BattleArt& battleArt() {
    // Built on the first call and kept until the program ends.
    static const BattleArt art;
    return art;
}

// Members are built in the order the header declares them: screen has to stay before sprites and
// atlas, and those before map, as the later ones are built from the earlier.
BattleScene::BattleScene(int w, int h, TestScreen::Kind kind, bool hq)
    : width(w), height(h), game(64, 64, 0, battleArt().rules), screen(w, h, kind),
      sprites(screen.renderer, battleArt().sprites, battleArt().colours),
      atlas(screen.renderer, battleArt().tiles, hq),
      map(screen.renderer, atlas, sprites, battleArt().rules.templates) {
    sprites.setHq(hq);
    map.originalLook = !hq;
    map.shroudOn = false;
    for (std::size_t i = 0; i < game.world.cells.size(); ++i) {
        game::Cell& cell = game.world.cells[i];
        // Diagonal bands nine cells wide: row 3, column 5 gives 8 / 9 = 0, sand; column 6 gives 9
        // / 9 = 1, rock.
        const bool sand = (i / 64 + i % 64) / 9 % 2 == 0;
        cell.tile = static_cast<std::uint16_t>((sand ? Sand : Rock) +
                                               render::lowbias32(static_cast<std::uint32_t>(i)) % 4);
    }
}

void BattleScene::deploy(int unitsOfEachSide) {
    using namespace testworld;
    for (int side = 0; side < 3; ++side) {
        const int x = 8 + 14 * side, y = 6 + side;
        int column = 0;
        for (const int type : {Yard, PowerPlant, Refinery, Silo}) {
            // Two buildings to a row: columns 0, 4, 8 and 12 become the offsets (0, 0), (4, 0),
            // (0, 4) and (4, 4).
            game.building(side, type, x + column % 8, y + column / 8 * 4);
            column += 4;
        }
        for (int i = 0; i < 4; ++i) game.building(side, Wall, x + i, y + 8);
        game.building(side, GunTurret, x + 4, y + 8);
        for (int i = 0; i < unitsOfEachSide; ++i) {
            static constexpr int kArmy[] = {Tank, Infantry, Tank, Launcher, Infantry, Harvester};
            // Rows of 14 in blocks 16 columns apart leave two free columns between the armies.
            const int slot = game.unit(side, kArmy[i % 6], 6 + 16 * side + i % 14, 16 + i / 14);
            // The mask wraps the facing, 7 * 5 = 35 to 3. As 5 is odd, 32 values of i in a row
            // give all 32 facings.
            if (slot >= 0) game.at(side, slot).facing = game.at(side, slot).turretFacing = i * 5 & 31;
        }
        const int slot = game.unit(side, Ornithopter, x + 4, y + 6);
        // Fixed point with 16 fraction bits and 32 pixels to a cell, hence 21: cell 12 is 384 <<
        // 16.
        game.at(side, slot).x = (x + 4) << 21;
        game.at(side, slot).y = (y + 6) << 21;
        game.at(side, slot).z = 30 << 16;
        game.at(side, slot).flags |= game::unit::Airborne;
    }
}

void BattleScene::draw(const render::Camera& camera) {
    // The pump comes first, as the map draws from this cache.
    sprites.pump(1000);
    map.draw(game.world, scenario, camera, width, height);
}

} // namespace vyr::test
