// Small pieces lie where units pass, most of them at the foot of cliffs; large ones only where nobody can go.
#include "game/world/world.h"
#include "render/cells.h"
#include "render3d/scenery/ground_clutter.h"
#include "render3d/scenery/scatter.h"
#include "render3d/terrain/terrain.h"

#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <cmath>
#include <numeric>

namespace vyr::render3d {

namespace {

using Class = GroundClutter::Class;

// Fills a map with loose pieces, cell by cell. `build` first works out how far each passable cell
// lies from impassable ground, then points one `Placing` at each cell that is not blocked:
// passable cells go to `passable`, the rest to `cliffEdges` and `cliffTop`. Those turn hashed
// numbers into a `Piece` and hand it to `small` or `large`, which check its type and footprint
// before `add` appends to `pieces` and `metas` in step. The numbers come from the cell's seed and
// fixed keys, so no result depends on the order of visits. At the end the pieces are sorted by
// chunk.
constexpr std::uint32_t kPasses = game::cell::VehiclesPass | game::cell::InfantryPasses;
// In the order of `Class`, because `build` indexes it by class number.
constexpr std::array<const char*, GroundClutter::kClasses> kLogNames{
    "pebble", "gravel", "slab", "tuft", "boulder", "rubble", "shrub", "dead wood", "scrap"};

// Relies on the order of the enum: the four small classes come first. `add` and `cliffTop` compare
// classes by order too, so a new class has to go on the right side of each of these limits.
bool isSmall(Class kind) {
    return kind <= Class::Tuft;
}
float luma(Vec3 c) {
    return 0.299f * c.x + 0.587f * c.y + 0.114f * c.z;
}
// As pale as the ground that the pieces lie on.
Vec3 paled(Vec3 c) {
    // The shares 0.47 and 0.53 add up to 1, so colours move towards their own grey without
    // changing brightness; the three factors then warm them. A grey of 0.5 becomes 0.54, 0.49,
    // 0.415.
    const float grey = 0.53f * luma(c);
    return {(0.47f * c.x + grey) * 1.08f, (0.47f * c.y + grey) * 0.98f, (0.47f * c.z + grey) * 0.83f};
}

// Takes the first class whose limit is above the number.
struct Limit {
    float below;
    Class kind;
};
// Limits are cumulative and must ascend. With 0.33, 0.7 and 0.85, the number 0.5 takes the second
// class, whose share is 0.37; from 0.85 upwards `otherwise` is taken.
Class choose(float number, std::initializer_list<Limit> limits, Class otherwise) {
    for (const Limit& limit : limits)
        if (number < limit.below) return limit.kind;
    return otherwise;
}

} // namespace

// Works on one cell at a time: `cx`, `cy` and `seed` must all be set before `passable`,
// `cliffEdges` or `cliffTop` runs. It holds references only, so the clutter, world and terrain
// must outlive it.
struct GroundClutter::Placing {
    struct Piece {
        Class kind = Class::Pebble;
        float x = 0, z = 0, size = 0, dust = 0;
        std::uint32_t salt = 0;
        float pick = 0;
    };

    GroundClutter& clutter;
    const game::World& world;
    const Terrain& terrain;
    int cx = 0, cy = 0;
    std::uint32_t seed = 0;
    std::array<int, kClasses> counts{};

    float height(float x, float z) const { return terrain.height(x, z); }
    // Does no range check, and neither does `blocked`; callers ask `onMap` first wherever the cell
    // may lie outside.
    std::uint32_t flags(int x, int y) const {
        return world.cells[static_cast<std::size_t>(y * world.width + x)].flags;
    }
    bool onMap(int x, int y) const { return x >= 0 && y >= 0 && x < world.width && y < world.height; }
    bool blocked(int x, int y) const {
        constexpr std::uint32_t kTaken =
            game::cell::Building | game::cell::Wall | game::cell::Concrete | game::cell::Spice;
        // The -1e9f handed over lies below the -1e8f limit, so only a higher answer from the
        // terrain counts as a foundation.
        return (flags(x, y) & kTaken) || terrain.foundationAt(x, y, -1e9f) > -1e8f;
    }
    // `salt` tells the pieces of a cell apart and `key` the purpose of the number. Negative keys
    // wrap round to large unsigned ones, which is well defined.
    float salted(std::uint32_t salt, std::uint32_t key) const {
        return hash01((salt * 0xCB1AB31Fu + key) ^ seed);
    }

    // Tests the centre and eight points at half the size around it. Each must be on the map and
    // not blocked, and for a large piece also impassable. A boulder of size 20 at x = 26 reaches x
    // = 36, so the cell to the right has to qualify as well.
    bool fits(const Piece& piece, float size) const {
        const auto free = [&](float dx, float dz) {
            // Rounds down instead of truncating: x = -1 must give cell -1, which is off the map,
            // and not cell 0.
            const int x = static_cast<int>(std::floor((piece.x + dx) / 32)),
                      y = static_cast<int>(std::floor((piece.z + dz) / 32));
            return onMap(x, y) && !blocked(x, y) && (isSmall(piece.kind) || !(flags(x, y) & kPasses));
        };
        return free(0, 0) && std::ranges::all_of(kWays, [&](const auto& way) {
                   return free(0.5f * size * way[0], 0.5f * size * way[1]);
               });
    }

    // Picks evenly from the loaded types of the class: with three types, 0.7 gives index 2. The
    // upper bound keeps a `pick` of exactly 1 inside the list. False means that the class has no
    // types.
    bool typeOf(const Piece& piece, std::uint8_t& type) const {
        const auto& list = clutter.classTypes_[static_cast<std::size_t>(piece.kind)];
        if (list.empty()) return false;
        type = list[std::min(list.size() - 1,
                             static_cast<std::size_t>(piece.pick * static_cast<float>(list.size())))];
        return true;
    }

    // Drops a piece that does not fit instead of shrinking it. The limit on the factor keeps
    // height ratio times size times factor at 3 or less: ratio 0.5 and size 10 allow a factor of
    // 0.6 at most.
    bool small(const Piece& piece) {
        std::uint8_t type = 0;
        if (!typeOf(piece, type) || !fits(piece, piece.size)) return false;
        const float r = salted(piece.salt, 0x5D01C8C4);
        // Never so high that it hides anybody.
        const float factor = std::min(piece.kind == Class::Tuft ? 0.4f * r + 0.8f : 0.35f * r + 0.75f,
                                      3 / (clutter.types[type].heightRatio * piece.size));
        add(piece, type, factor, piece.kind == Class::Gravel || piece.kind == Class::Slab ? 0.2f : 0);
        return true;
    }

    // Takes a copy because it shrinks the piece; the caller's own stays as it was and can be
    // reused after a failure.
    bool large(Piece piece) {
        std::uint8_t type = 0;
        if (!typeOf(piece, type)) return false;
        // Tries up to three sizes: 30, then 19.5, then about 12.7. It gives up sooner once the
        // size falls below 6, so a piece of 8 gets one try, as the next would be 5.2.
        for (int tries = 1; !fits(piece, piece.size); ++tries) {
            piece.size *= 0.65f;
            if (tries == 3 || piece.size < 6) return false;
        }
        const bool boulder = piece.kind == Class::Boulder;
        const float r = salted(piece.salt, 0x0A80CAE8);
        const Layer& layer = clutter.layers_[static_cast<std::size_t>(clutter.types[type].layer)];
        // Replaces whatever dust the caller set. Only stone layers vary, from 0.15 to 0.5.
        piece.dust =
            layer.kind != LayerKind::Default ? 0.3f : salted(piece.salt, -0x2A6481F9) * 0.35f + 0.15f;
        // Boulders vary more in height than the other large classes, 0.7 to 1.2 against 0.85 to
        // 1.15, and sink deeper the larger they are: at size 20 by at least 0.6 to 1.6.
        add(piece, type, boulder ? r * 0.5f + 0.7f : r * 0.3f + 0.85f,
            boulder ? salted(piece.salt, -0x5F49CEDA) * 0.05f * piece.size + 0.6f : 0.3f);
        return true;
    }

    // The one place that appends pieces. `pieces` and `metas` must grow together, since later
    // steps match them by index.
    void add(const Piece& piece, std::uint8_t type, float factor, float leastSink) {
        const Type& kind = clutter.types[type];
        const auto ground = [&](float x, float z) { return height(x, z); };
        // `factor` stretches the height alone; the width stays `size`. Size 20, factor 0.9 and
        // ratio 0.5 give a vertical scale of 18 and a height of 9.
        const float vertical = factor * piece.size, tall = std::max(kind.heightRatio * vertical, 0.5f);
        const Seat seat =
            seatOf(ground, piece.x, piece.z, piece.size, tall, conformOf(piece.kind), leastSink);
        // The nearest terrain vertex along one axis, kept within the grid so that pieces at the
        // map's edge still read a valid one.
        const auto vertex = [&](float at, int count) {
            return static_cast<std::size_t>(
                std::clamp(static_cast<int>(std::lround(at / terrain.spacing)), 0, count - 1));
        };
        const float r = salted(piece.salt, -0x4FDA2774);
        // The position's height is the ground less the sink, so the foot is buried. The yaw hashes
        // the cell and salt directly, without `seed`; `hue` runs from -1 to 1.
        clutter.pieces.push_back(
            {.pos = {piece.x, height(piece.x, piece.z) - seat.sink, piece.z},
             .yaw = kTurn * hash01(static_cast<std::uint32_t>(cy) * 0xF920DB4Du ^
                                   (piece.salt + 7 * static_cast<std::uint32_t>(cx)) * 0x8DA6B343u ^
                                   0x24D2938Fu),
             .scale = {piece.size, vertical, piece.size},
             .layer = static_cast<float>(kind.layer),
             .sun = terrain
                        .vertices[vertex(piece.z, terrain.vertsY) * static_cast<std::size_t>(terrain.vertsX) +
                                  vertex(piece.x, terrain.vertsX)]
                        .sun,
             .height = tall,
             .dust = piece.dust,
             .brightness = piece.kind <= Class::Slab ? r * 0.45f + 0.62f : r * 0.3f + 0.8f,
             .slopeX = seat.slopeX,
             .slopeZ = seat.slopeZ,
             .hue = 2 * salted(piece.salt, 0x0693D0A8) - 1});
        // The cell number decides the piece's chunk in `build`. The radius is half the final size,
        // after any shrinking.
        clutter.metas.push_back({cx + cy * world.width, type, piece.kind, seat.sink, 0.5f * piece.size});
        ++counts[static_cast<std::size_t>(piece.kind)];
    }

    // How much the highest piece hides of somebody behind it.
    float tallestInTheWay() const {
        float tallest = 0;
        for (std::size_t i = 0; i < clutter.pieces.size(); ++i) {
            const Inst& piece = clutter.pieces[i];
            const float r = clutter.metas[i].radius;
            float lowest = 1e9f;
            bool used = false;
            // Samples the centre and four points at the radius, because a piece on a cliff may
            // reach over a cell that units use. Ground off the map counts as used.
            for (const auto& [dx, dz] : {std::array{0.0f, 0.0f}, {r, 0}, {-r, 0}, {0, r}, {0, -r}}) {
                const float x = piece.pos.x + dx, z = piece.pos.z + dz;
                const int column = render::cellOfPixel(x), row = render::cellOfPixel(z);
                used = used || !onMap(column, row) || (flags(column, row) & kPasses);
                lowest = std::min(lowest, height(x, z));
            }
            // Measures from the piece's base, or from the lowest sampled ground if the base is
            // buried below that. Base 10, height 5 and lowest ground 11 give 4. A drop beside the
            // piece adds nothing.
            if (used) tallest = std::max(tallest, piece.pos.y + piece.height - std::max(piece.pos.y, lowest));
        }
        return tallest;
    }

    // --- What lies in one cell ---

    void passable(int cliffDistance) {
        const bool rock = terrain.cellClass[static_cast<std::size_t>(cx + cy * world.width)] == Terrain::Rock;
        // The shift binds tighter than the comparison, so it is the terrain number that is
        // compared with 2.
        const bool rough = flags(cx, cy) >> game::cell::TerrainShift == 2, foot = cliffDistance < 3;
        // The distance is 1 to 3 here, which gives 4, 3 or 2 samples. With the chances below and
        // full density that is about 2 pieces in a cell right beside impassable ground, but 0.12
        // on plain ground far from it.
        const int samples = 5 - cliffDistance;
        const float chance = cliffDistance == 1   ? 0.5f
                             : cliffDistance == 2 ? 0.26f
                             : rock               ? 0.2f
                             : rough              ? 0.03f
                                                  : 0.06f;
        for (int k = 0; k < samples; ++k) {
            const Chance h{0x4517A0F9u + static_cast<std::uint32_t>(k) * 0x7CC5E50Fu, seed};
            // Density only moves this threshold. A lower one drops some pieces and leaves the
            // others exactly where they were, as each sample has its own numbers.
            if (h(0x34E54CE1) > chance * clutter.density_) continue;
            const float u = h(-0x69CA99C2), r0 = h(0x2C6ACC7C), r1 = h(0x6150195D);
            Piece piece;
            piece.kind =
                foot   ? choose(u, {{0.33f, Class::Gravel}, {0.7f, Class::Pebble}, {0.85f, Class::Slab}},
                                Class::Tuft)
                : rock ? choose(u, {{0.45f, Class::Slab}, {0.8f, Class::Pebble}, {0.95f, Class::Gravel}},
                                Class::Tuft)
                       : choose(u, {{0.5f, Class::Pebble}, {0.66f, Class::Gravel}, {0.9f, Class::Tuft}},
                                Class::Slab);
            piece.dust = piece.kind == Class::Slab ? 0.15f * r0 + 0.05f
                         : rock                    ? 0.25f * r0 + 0.15f
                                                   : 0.35f * r0 + 0.2f;
            // Pebbles come out at 3 to 7 beside impassable ground and 3 to 6 elsewhere, gravel at
            // 10 to 22 or 10 to 18, tufts at 4 to 7 and slabs at 6 to 15.
            piece.size = piece.kind == Class::Pebble   ? (cliffDistance == 1 ? 4 : 3) * r1 + 3
                         : piece.kind == Class::Gravel ? (foot ? 12 : 8) * r1 + 10
                         : piece.kind == Class::Tuft   ? 3 * r1 + 4
                                                       : 9 * r1 + 6;
            // Keeps the centre 2 to 30 pixels into the 32 of the cell. Wide pieces can still reach
            // into a neighbour, which `fits` checks.
            piece.x = 32 * static_cast<float>(cx) + 2 + 28 * h(0);
            piece.z = 32 * static_cast<float>(cy) + 2 + 28 * h(-0x34E54CE1);
            // Salts must not meet within a cell, or two pieces would share their numbers. These
            // start at 200, those of `cliffEdges` at 1000, and those of `cliffTop` end at 85.
            piece.salt = 200 + 17 * static_cast<std::uint32_t>(k);
            piece.pick = r0;
            small(piece);
        }
    }

    // Along the edge with passable ground.
    void cliffEdges() {
        constexpr std::array<std::array<int, 2>, 4> kSides{{{1, 0}, {-1, 0}, {0, 1}, {0, -1}}};
        for (std::uint32_t j = 0; j < 4; ++j) {
            const auto [dx, dy] = kSides[j];
            // `onMap` has to come first, as the other two tests read the neighbour's cell
            // unchecked.
            if (!onMap(cx + dx, cy + dy) || !(flags(cx + dx, cy + dy) & kPasses) || blocked(cx + dx, cy + dy))
                continue;
            for (std::uint32_t k = 0; k < 3; ++k) {
                const Chance h{0xF6811756u - j * 0x54C903F2u + k * 0x8DBAE5D9u, seed};
                if (h(0x69CA99C2) > 0.72f * clutter.density_) continue;
                const float p = h(0);
                Piece piece;
                piece.kind = choose(h(0x34E54CE1),
                                    {{0.3f, Class::Rubble}, {0.86f, Class::Boulder}, {0.95f, Class::Shrub}},
                                    Class::Deadwood);
                // Squaring favours small boulders: the range is 7 to 19, but 0.5 gives just 10.
                piece.size = piece.kind == Class::Rubble    ? 10 * p + 16
                             : piece.kind == Class::Boulder ? 12 * p * p + 7
                             : piece.kind == Class::Shrub   ? 4 * p + 9
                                                            : 5 * p + 11;
                // The inset is half the size plus 1 to 4 pixels, so the piece ends short of the
                // passable cell: size 20 puts the centre at least 11 from the edge. `along` keeps
                // each sample in its own third of the side; for k = 1 and 0.5 it is 16.
                const float inset = 3 * h(0x6150195D) + 0.5f * piece.size + 1,
                            along = (0.7f * h(-0x69CA99C2) + static_cast<float>(k) + 0.15f) * 32 / 3;
                // `way` is the side's direction on this axis: positive measures the inset from the
                // far edge, negative from the near one, and 0 means that the side runs along this
                // axis.
                const auto place = [&](int cell, int way) {
                    return 32 * static_cast<float>(cell) + (way > 0 ? 32 - inset : way < 0 ? inset : along);
                };
                piece.x = place(cx, dx);
                piece.z = place(cy, dy);
                piece.salt = 1000 + 50 * j + 7 * k;
                piece.pick = h(-0x34E54CE1);
                large(piece);
            }
        }
    }

    // Scatters up to six pieces over an impassable cell. A large one that finds no type or no room
    // is replaced by gravel or a pebble, so a narrow ledge does not stay bare.
    void cliffTop() {
        for (std::uint32_t k = 0; k < 6; ++k) {
            const Chance h{0x3F6617C9u + k * 0x7CC5E50Fu, seed};
            Piece piece;
            piece.x = 32 * static_cast<float>(cx) + 3 + 26 * h(-0x505B1893);
            piece.z = 32 * static_cast<float>(cy) + 3 + 26 * h(0x7ABF9A8C);
            const Lie lie = lieOf([&](float x, float z) { return height(x, z); }, piece.x, piece.z);
            // The slope test comes first because `lieOf` leaves rise and ruggedness at 0 on
            // steeper ground. Level ground with nothing higher around has a chance of 0.24; level
            // ground with a rise of 36 or more nearby has 0.58.
            if (lie.slope > 1.3f || h(-0x6150195D) > (0.5f * lie.rugged + 0.08f +
                                                      (lie.rise < 10 && lie.slope < 0.4f ? 0.16f : 0)) *
                                                         clutter.density_)
                continue;
            const float a = h(0x69CA99C2), n = h(0), p = h(0x34E54CE1);
            // On slopes below 0.45 this means ground more than 14.4 higher within the 36 pixels
            // that `lieOf` looks around.
            const bool rugged = lie.rugged > 0.4f;
            piece.kind = rugged ? choose(a,
                                         {{0.24f, Class::Rubble},
                                          {0.66f, Class::Boulder},
                                          {0.76f, Class::Shrub},
                                          {0.8f, Class::Deadwood},
                                          {0.81f, Class::Scrap},
                                          {0.9f, Class::Gravel}},
                                         Class::Pebble)
                                : choose(a,
                                         {{0.38f, Class::Boulder},
                                          {0.6f, Class::Shrub},
                                          {0.65f, Class::Deadwood},
                                          {0.658f, Class::Scrap},
                                          {0.82f, Class::Gravel}},
                                         Class::Pebble);
            // Shrubs, dead wood and scrap are the classes from `Shrub` on; on steeper slopes
            // boulders take their place.
            if (lie.slope > 0.45f && piece.kind >= Class::Shrub) piece.kind = Class::Boulder;
            piece.salt = 17 * k;
            piece.pick = p;
            if (!isSmall(piece.kind)) {
                piece.size = piece.kind == Class::Boulder    ? n * n * (rugged ? 22 : 14) + 8
                             : piece.kind == Class::Rubble   ? 16 * n + 22
                             : piece.kind == Class::Shrub    ? 8 * n + 9
                             : piece.kind == Class::Deadwood ? 9 * n + 12
                                                             : 12 * n + 14;
                if (large(piece)) continue;
                // `a` also chose the class, so the replacement is tied to it: failed rubble always
                // becomes gravel, while boulders may become either.
                piece.kind = a < 0.5f ? Class::Gravel : Class::Pebble;
            }
            // Only gravel and pebbles get here, as neither list above holds slabs or tufts.
            piece.size = piece.kind == Class::Gravel ? 10 * n + 10 : 4 * n + 3;
            piece.dust = 0.4f * p + 0.3f;
            small(piece);
        }
    }
};

// --- The whole map -----------------------------------------------------------------------------------------

// Stones take the colour of the map's rock, plants and dust that of its sand.
void GroundClutter::setColours(Vec3 sand, Vec3 rock) {
    // Dividing by the layer's mean makes a texture of that mean come out at the target: 0.3 over
    // 0.5 is 0.6, and 0.6 times 0.5 is 0.3 again. The mean goes along as the fourth value, where
    // untinted layers and plants carry -1.
    const auto tinted = [](Vec3 target, float mean) {
        return std::array{target.x / mean, target.y / mean, target.z / mean, mean};
    };
    dust_ = paled(sand);
    const Vec3 stone = (paled(rock) * 0.4f + Vec3{1.2f, 0.96f, 0.76f} * (0.63f * luma(rock))) * 0.74f;
    // Scales the dust colour to a brightness of 0.3, so the sand lends plants its hue and not its
    // lightness. The lower bound avoids a division by zero on black sand; `dust_` must be set
    // before this.
    const Vec3 plant = (Vec3{0.7f, 0.7f, 0.7f} + dust_ * (0.3f / std::max(0.05f, luma(dust_)))) * 0.92f;
    for (Layer& layer : layers_) {
        // Keeps a black or empty layer from dividing by zero in `tinted`.
        const float mean = std::max(0.02f, layer.luma);
        layer.tint = {1, 1, 1, -1}; // as it was painted
        layer.look = {0, 0, 0.6f, 0};
        switch (layer.kind) {
        case LayerKind::Default:
            layer.tint = tinted(stone, mean);
            layer.look = {0.15f, 0.85f, 1, 0};
            break;
        case LayerKind::Wood:
            layer.tint = tinted({0.37f, 0.32f, 0.27f}, mean);
            layer.look = {0.2f, 0.9f, 0.5f, 0};
            break;
        case LayerKind::Plant:
            layer.tint = {plant.x, plant.y, plant.z, -1};
            layer.look = {0, 0, 0.3f, 0};
            break;
        // Keeps the values set before the switch.
        case LayerKind::Metal: break;
        case LayerKind::Spice:
            layer.tint = tinted({0.74f, 0.37f, 0.16f}, mean);
            layer.look = {0, 0.85f, 0, 0};
            break;
        }
    }
}

// Starts afresh each time, dropping earlier pieces, also those beyond the map. With density 0 or
// no types it places nothing, but still makes the empty chunks, builds the resource's clumps and
// refreshes the heights.
void GroundClutter::build(const game::World& world, const Terrain& terrain, Vec3 sand, Vec3 rock,
                          float wantedDensity) {
    const std::uint64_t start = SDL_GetTicksNS();
    density_ = std::clamp(wantedDensity, 0.0f, 1.0f);
    setColours(sand, rock);
    mapWidth_ = world.width;
    mapHeight_ = world.height;
    // Rounds up, so a map 50 cells wide has 7 chunks across, the last one only partly filled.
    chunksAcross_ = (mapWidth_ + 7) / 8;
    const auto cells = static_cast<std::size_t>(mapWidth_) * static_cast<std::size_t>(mapHeight_);
    blocked_.assign(cells, 0);
    pieces.clear();
    metas.clear();
    chunks.assign(static_cast<std::size_t>(chunksAcross_ * ((mapHeight_ + 7) / 8)), {});
    beyondPieces.clear();
    beyondMetas.clear();
    beyondChunks.clear();

    Placing placing{*this, world, terrain};
    if (density_ > 0 && !types.empty()) {
        std::vector<std::uint8_t> cliff(cells);
        // Impassable cells start at 0 and passable ones at 3, which in the end stands for three or
        // more.
        for (std::size_t i = 0; i < cells; ++i) cliff[i] = world.cells[i].flags & kPasses ? 3 : 0;
        // Each pass lowers a cell to its lowest neighbour plus one, diagonals included. As cells
        // change in place, one pass can carry a distance several cells right or down but only one
        // step left or up, so it takes more than one.
        for (int pass = 0; pass < 3; ++pass)
            for (int y = 0; y < mapHeight_; ++y)
                for (int x = 0; x < mapWidth_; ++x)
                    for (int i = 0; i < 9; ++i) {
                        // Walks the 3 by 3 block: i = 5 is the cell to the right, and i = 4 the
                        // cell itself, which changes nothing.
                        const int nx = x - 1 + i % 3, ny = y - 1 + i / 3;
                        if (!placing.onMap(nx, ny)) continue;
                        std::uint8_t& here = cliff[static_cast<std::size_t>(y * mapWidth_ + x)];
                        const int near = cliff[static_cast<std::size_t>(ny * mapWidth_ + nx)] + 1;
                        here = static_cast<std::uint8_t>(std::min<int>(here, near));
                    }
        for (int y = 0; y < mapHeight_; ++y)
            for (int x = 0; x < mapWidth_; ++x) {
                if (placing.blocked(x, y)) continue;
                placing.cx = x;
                placing.cy = y;
                placing.seed = cellSeed(x, y);
                if (placing.flags(x, y) & kPasses) {
                    placing.passable(cliff[static_cast<std::size_t>(y * mapWidth_ + x)]);
                } else {
                    placing.cliffEdges();
                    placing.cliffTop();
                }
            }
    }

    // Pieces of a chunk lie together.
    const auto chunkOf = [&](const Meta& meta) {
        // Row of chunks times chunks across, plus the column. On a map 50 wide, cell 1013 is x =
        // 13, y = 20, which gives chunk 2 * 7 + 1 = 15.
        return static_cast<std::size_t>(meta.cell / mapWidth_ / 8 * chunksAcross_ +
                                        meta.cell % mapWidth_ / 8);
    };
    std::vector<std::size_t> order(pieces.size());
    std::iota(order.begin(), order.end(), std::size_t{0});
    // Sorts indices so that pieces and metas can be moved alike. Being stable, it keeps the order
    // of placement within a chunk, and so the same result each time.
    std::ranges::stable_sort(order, {}, [&](std::size_t i) { return chunkOf(metas[i]); });
    std::vector<Inst> sorted;
    std::vector<Meta> sortedMetas;
    for (const std::size_t i : order) {
        Chunk& chunk = chunks[chunkOf(metas[i])];
        // Works only because the pieces arrive sorted: the first one of a chunk marks its start,
        // and the rest follow without a gap.
        if (chunk.count++ == 0) chunk.first = static_cast<std::uint32_t>(sorted.size());
        sorted.push_back(pieces[i]);
        sortedMetas.push_back(metas[i]);
    }
    pieces = std::move(sorted);
    metas = std::move(sortedMetas);
    SDL_Log("3D: ground clutter: tallest piece over cells units use %.1f px",
            static_cast<double>(placing.tallestInTheWay()));
    std::string text;
    for (std::size_t i = 0; i < kClasses; ++i)
        text += (i ? ", " : "") + std::string(kLogNames[i]) + " " + std::to_string(placing.counts[i]);
    SDL_Log("3D: ground clutter: %zu pieces (%s) in %.0f ms", pieces.size(), text.c_str(),
            static_cast<double>(SDL_GetTicksNS() - start) / 1e6);
    buildSpice(world, terrain);
    refreshHeights(terrain);
}

} // namespace vyr::render3d
