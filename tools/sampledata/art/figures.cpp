// Units, buildings and their icons, drawn from solids.
#include "sampledata/art/figures.h"

#include "sampledata/art/machines.h"
#include "sampledata/art/palette.h"
#include "sampledata/art/render.h"
#include "sampledata/art/soldiers.h"
#include "sampledata/art/structures.h"
#include "sampledata/terrain.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>

namespace sampledata {

namespace {

// Finds a building by the name of its own picture or of its gun's; the first row that fits wins.
// Gives null if there is none, which both callers check.
const BuildingRow* buildingOfArt(std::string_view art) {
    const auto row = std::ranges::find_if(
        buildingRows(), [&](const BuildingRow& each) { return each.art == art || each.gun == art; });
    return row == buildingRows().end() ? nullptr : &*row;
}

// Moves the frame's place from the upper left corner of a building's cells to the lower left one.
Frame onCells(Frame frame, const ArtRequest& request) {
    // A cell is 32 pixels high, so a building of two rows moves its origin down by 64.
    frame.y += 32 * request.rows;
    return frame;
}

// Finer changes of light do not count.
bool differ(std::uint8_t a, std::uint8_t b) {
    // Made once and kept, since this runs for each pixel compared.
    static const std::array<std::uint16_t, 256> palette = spritePalette();
    const int first = palette[a], second = palette[b];
    // Adds up the steps between the three five-bit channels. Five steps in each make 15 and count
    // as a change; 14 in all do not.
    return std::abs((first >> 10) - (second >> 10)) + std::abs((first >> 5 & 31) - (second >> 5 & 31)) +
               std::abs((first & 31) - (second & 31)) >
           14;
}

// What `picture` shows otherwise than `rest` does, and nothing else.
Frame difference(const Frame& picture, const Frame& rest) {
    // Reads a pixel by its distance from the origin, so two pictures of different size are
    // compared at the same spot. Outside the frame it is empty.
    const auto at = [](const Frame& frame, int x, int y) -> std::uint8_t {
        x += frame.x;
        y += frame.y;
        return x < 0 || y < 0 || x >= frame.width || y >= frame.height
                   ? 0
                   : frame.indexed[static_cast<std::size_t>(y * frame.width + x)];
    };
    // The bounds start inside out, so the first pixel kept sets all four. If none is kept, left
    // stays at or beyond right, which is the test for "no change" below.
    int left = picture.width, right = 0, top = picture.height, bottom = 0;
    Frame result = picture;
    for (int y = 0; y < picture.height; ++y) {
        for (int x = 0; x < picture.width; ++x) {
            std::uint8_t& pixel = result.indexed[static_cast<std::size_t>(y * picture.width + x)];
            // Empty and shadow pixels are dropped even where they differ; only changes of the body
            // itself remain.
            if (pixel <= kShadowIndex || !differ(pixel, at(rest, x - picture.x, y - picture.y))) {
                pixel = 0;
                continue;
            }
            left = std::min(left, x);
            right = std::max(right, x + 1);
            top = std::min(top, y);
            bottom = std::max(bottom, y + 1);
        }
    }
    if (left >= right) return {1, 1, 0, 0, {0}, {}};
    // The origin is shifted by what was cut off, so the piece lands on the same spot as before:
    // origin 20 with 12 columns removed becomes 8.
    Frame cut{right - left, bottom - top, picture.x - left, picture.y - top, {}, {}};
    for (int y = top; y < bottom; ++y) {
        const auto row = result.indexed.begin() + y * picture.width;
        cut.indexed.insert(cut.indexed.end(), row + left, row + right);
    }
    return cut;
}

// Measured from the ground at 0; an empty solid has height 0.
double heightOf(const Solid& solid) {
    double height = 0;
    for (const Face& face : solid.faces)
        for (const Vec& corner : face.corners) height = std::max(height, corner.z);
    return height;
}

// Stands on lit ground before a dark sky, as large as it fits.
Frame icon(Solid solid, double facing) {
    constexpr int kWidth = 60, kHeight = 47;
    Frame frame{kWidth, kHeight, 0, 0, std::vector<std::uint8_t>(kWidth * kHeight), {}};
    for (int y = 0; y < kHeight; ++y) {
        for (int x = 0; x < kWidth; ++x) {
            // The horizon is at row 27: from row 28 on, ground is positive and the dust replaces
            // the sky.
            const double ground = (y - 27.0) / 20, haze = 0.05 * noise(x * 0.2, y * 0.5, 7);
            std::uint8_t pixel = shadeOf(kBlueRamp, 0.16 + 0.010 * y + haze);
            if (ground > 0)
                pixel = shadeOf(kDustRamp, 0.30 + 0.30 * ground - 0.006 * std::abs(x - 30) + haze);
            if (x == 0 || y == 0) pixel = shadeOf(kStoneRamp, 0.55);
            // Comes after the light edge, so the dark one wins in the two corners where they meet.
            if (x == kWidth - 1 || y == kHeight - 1) pixel = shadeOf(kDarkRamp, 0.1);
            frame.indexed[static_cast<std::size_t>(y * kWidth + x)] = pixel;
        }
    }
    // Without a solid the bare background is the result; fade and unknown units depend on that.
    if (solid.faces.empty()) return frame;
    View view{.facing = facing, .flatness = 0.62, .tallness = 0.80};
    // Left out while measuring, so that the shadow neither shrinks the body nor pushes it off
    // centre.
    view.shadow = false;
    const Frame first = render(solid, view);
    // The tighter side decides: a first picture of 114 by 44 gets zoom 0.5. The border stays free.
    view.zoom = std::min(57.0 / first.width, 44.0 / first.height);
    const Frame size = render(solid, view);
    view.shadow = true;
    const Frame picture = render(solid, view);
    // Centres the body without its shadow, then lines up the origins of both renderings. With size
    // 40 wide and size.x 20, left is 10; if the shadow moves picture.x to 25, left becomes 5.
    const int left = (kWidth - size.width) / 2 + size.x - picture.x,
              top = (kHeight - size.height) / 2 + size.y - picture.y;
    for (int y = 0; y < picture.height; ++y) {
        for (int x = 0; x < picture.width; ++x) {
            const std::uint8_t pixel = picture.indexed[static_cast<std::size_t>(y * picture.width + x)];
            const int column = x + left, row = y + top;
            if (pixel == 0 || column < 1 || row < 1 || column >= kWidth - 1 || row >= kHeight - 1) continue;
            std::uint8_t& below = frame.indexed[static_cast<std::size_t>(row * kWidth + column)];
            // A shadow darkens what lies below: the high four bits, the ramp, stay, and the shade
            // in the low four is halved, so 0x3c becomes 0x36.
            below =
                pixel != kShadowIndex ? pixel : static_cast<std::uint8_t>((below & 0xf0) + (below & 15) / 2);
        }
    }
    return frame;
}

// Every other dot gives way to the empty background: the vehicle can make itself unseen.
void fade(Frame& frame) {
    // Drawn once. It has the size of every icon, so one index fits both pictures; the frame passed
    // in has to come from icon.
    static const Frame background = icon({}, 0);
    for (int y = 0; y < frame.height; ++y) {
        for (int x = y % 2; x < frame.width; x += 2) {
            const auto at = static_cast<std::size_t>(y * frame.width + x);
            frame.indexed[at] = background.indexed[at];
        }
    }
}

std::vector<Frame> soldierFrames(const ArtRequest& request) {
    std::vector<Frame> frames;
    Solid body;
    for (int i = 0; i < request.frames; ++i) {
        const int step = i / request.facings, column = i % request.facings;
        // Below step 22 one body serves a whole row of facings and is only turned. From step 22 on
        // the columns are no directions: each has a body of its own, seen from the fixed facing
        // 13.
        if (column == 0 || step >= 22) body = soldier(request.key, step, column);
        frames.push_back(render(body, {.facing = step >= 22 ? 13.0 : 32.0 * column / request.facings}));
    }
    return frames;
}

} // namespace

// The number of facings alone tells infantry from vehicles.
std::vector<Frame> unitFrames(const ArtRequest& request) {
    if (request.facings == kInfantryFacings) return soldierFrames(request);
    std::vector<Frame> frames;
    for (int step = 0; step < request.steps; ++step) {
        // Three steps become -1, 0 and 1, with the rest position in the middle.
        const Machine drawn = machine(request.key, request.steps == 3 ? step - 1 : 0);
        const bool turret = request.kind == ArtKind::Turret;
        // All facings of one step come before the next step. Turrets and flying machines cast no
        // shadow.
        for (int facing = 0; facing < request.facings; ++facing)
            frames.push_back(
                render(turret ? drawn.turret : drawn.body,
                       {.facing = static_cast<double>(facing), .shadow = !turret && !drawn.flies}));
    }
    return frames;
}

std::vector<Frame> buildingFrames(const ArtRequest& request) {
    const BuildingRow* row = buildingOfArt(request.key);
    std::vector<Frame> frames;
    // An unknown building still yields as many frames as were asked for, all blank.
    if (!row) return std::vector<Frame>(static_cast<std::size_t>(request.frames));
    const auto put = [&](const Solid& solid, const View& view) {
        frames.push_back(onCells(render(solid, view), request));
    };
    switch (request.kind) {
    case ArtKind::GunTop: {
        const Structure drawn = structure(*row);
        // A blank picture comes first, so facing n is picture n + 1.
        frames.emplace_back();
        for (int facing = 0; facing < 32; ++facing) {
            Frame gun = render(drawn.gun, {.facing = static_cast<double>(facing), .shadow = false});
            // The gun is drawn around the middle of its cell; this moves the origin to the cell's
            // corner, matching the {16, 16, 0} used where the gun is joined to the body.
            gun.x -= 16;
            gun.y -= 16;
            frames.push_back(onCells(std::move(gun), request));
        }
        break;
    }
    case ArtKind::BuildUp: {
        Structure drawn = structure(*row);
        drawn.body.add(drawn.gun, {16, 16, 0});
        const double height = heightOf(drawn.body);
        for (int i = 0; i < request.frames; ++i) {
            // Reaches full height one picture before the end: with 10 frames it starts at a ninth,
            // and the last two show the finished building.
            const double grown = height * (i + 1) / (request.frames - 1);
            Solid site = drawn.body;
            if (grown < height) {
                // The scaffold is asked for 4 above the work, but at most 80 percent of the
                // height: for height 20, grown 10 gives 14 and grown 15 gives 16.
                site.add(scaffold(*row, std::min(grown + 4, height * 0.8)));
            }
            put(site, {.cutAbove = grown});
        }
        break;
    }
    case ArtKind::Working: {
        const Frame rest = render(structure(*row).body, {});
        for (int i = 0; i < request.frames; ++i) {
            const Structure moment = structure(*row, 0, (i + 0.5) / request.frames);
            // Only what moved against the resting building is kept.
            frames.push_back(onCells(difference(render(moment.body, {}), rest), request));
        }
        break;
    }
    default: {
        // Collected apart because the order is ground, sound states, damaged states: three states
        // make 1 + 3 + 3 = 7 pictures.
        std::vector<Frame> damaged;
        for (int state = 0; state < request.states; ++state) {
            const Structure drawn = structure(*row, stateOfPicture(*row, state));
            if (state == 0) {
                // Keeps the ground's place in the order even if there is none to draw.
                if (drawn.ground.faces.empty())
                    frames.push_back({1, 1, 0, 0, {0}, {}});
                else
                    put(drawn.ground, {.shadow = false});
            }
            put(drawn.body, {});
            damaged.push_back(
                onCells(render(drawn.body, {.damage = row->group == "CONCRETE" ? 0.0 : 1.0}), request));
        }
        std::ranges::move(damaged, std::back_inserter(frames));
    }
    }
    return frames;
}

std::vector<Frame> iconFrames(const ArtRequest& request) {
    if (request.key.empty()) return {Frame{}};
    if (request.kind == ArtKind::UnitIcon) {
        const auto row = std::ranges::find(unitRows(), request.key, &UnitRow::name);
        // A unit without a row gets the bare background.
        if (row == unitRows().end()) return {icon({}, 0)};
        if (row->body == Body::Hidden) return {icon(worm(0.34), 0)};
        if (row->body == Body::Infantry) return {icon(soldier(row->art, 7), 12)};
        Machine drawn = machine(row->art);
        drawn.body.add(drawn.turret);
        Frame frame = icon(std::move(drawn.body), 12);
        if (row->group.starts_with("STEALTH")) fade(frame);
        return {std::move(frame)};
    }
    const BuildingRow* row = buildingOfArt(request.key);
    if (!row) return {Frame{}};
    Structure drawn = structure(*row, row->states == 16 && row->gun.empty() ? 5 : 0);
    // The gun is turned to 12 as in the units' icons, while the building itself stays at 0.
    drawn.body.add(drawn.gun, {16, 16, 0}, 12);
    if (row->group == "REPAIR_PAD") drawn.body.add(drawn.ground); // there is little else to see
    return {icon(std::move(drawn.body), 0)};
}

} // namespace sampledata
