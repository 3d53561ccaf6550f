/*
 * Works out the flashes, dust puffs and cleared discs of the sandstorm for one moment and writes
 * them into a HazeLook. Each random choice is a hash of a salt and a slot number, so no generator
 * state is carried along and skipped frames change no timing. Lightning and gusts remember the
 * place found for their current slot, and their update has to run before apply, which only copies
 * the results. Both ask the caller's cover function where the storm lies, while the discs are
 * found afresh from the world on each call.
 */
#include "render/battlefield/storm.h"

#include "formats/data/templates.h"
#include "game/world/world.h"
#include "render/battlefield/noise.h"
#include "render/cells.h"
#include "switches/switches.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <optional>

namespace vyr::render {

namespace {

constexpr double kSlot = 28.0 / 15;
// Gust time runs slower than the haze clock: one gust second takes about 2.4 clock seconds.
constexpr double kGustClock = 0.4166666567325592;
// Multiplied by an index and added to a salt, these give each try, path point or channel its own
// random numbers.
constexpr std::uint32_t kTry = 0x0BD794D6u, kPathPoint = 0x85EBCA6Bu, kChannel = 0xC2B2AE35u;

// 0 to 1, of a slot's own; `salt` tells its choices apart.
float slotRandom(std::uint32_t salt, std::int64_t slot) {
    const auto n = static_cast<std::uint64_t>(slot);
    const auto high = static_cast<std::uint32_t>(n >> 32), low = static_cast<std::uint32_t>(n);
    // Keeps the top 24 bits, which a float holds exactly, so the result stays below 1.
    return static_cast<float>(lowbias32(lowbias32(salt + high) ^ low * 0x9E3779B9u) >> 8) * 0x1p-24f;
}

// Blends along the top and bottom edges by u, then between them by v, so the view may be any
// quadrilateral as long as its corners keep their order.
StormPoint inView(const ViewQuad& q, float u, float v) {
    const auto at = [&](std::size_t i) {
        const float top = std::lerp(q[0][i], q[1][i], u), bottom = std::lerp(q[3][i], q[2][i], u);
        return std::lerp(top, bottom, v);
    };
    return {at(0), at(1)};
}

// From a point to the nearest cell outside the storm.
float clearDistance(StormPoint p, int mapWidth, int mapHeight, const StormCovers& covered) {
    constexpr int kReach = 16;
    const int cx = cellOfPixel(p.x), cy = cellOfPixel(p.y);
    // The search reaches 16 cells, so 512 pixels stands for "nothing clear nearby". Cells outside
    // the map are not looked at and do not shorten the distance.
    float nearest = 512;
    for (int y = std::max(0, cy - kReach); y <= std::min(mapHeight - 1, cy + kReach); ++y) {
        for (int x = std::max(0, cx - kReach); x <= std::min(mapWidth - 1, cx + kReach); ++x) {
            const auto left = static_cast<float>(x * 32), top = static_cast<float>(y * 32);
            // Measured to the cell's square, not its centre: from x 100 to the cell starting at
            // 160 in the same row it is 60, and inside a clear cell it is 0.
            const float d = std::hypot(std::max({left - p.x, p.x - left - 32, 0.0f}),
                                       std::max({top - p.y, p.y - top - 32, 0.0f}));
            // The cover test comes last, so it is asked only for cells that would be nearer.
            if (d < nearest && !covered(x, y)) nearest = d;
        }
    }
    return nearest;
}

// For looking at one flash: its cell, whether it has a bolt, and whether it holds still.
struct Forced {
    StormPoint at;
    bool bolt = false, held = false;
};
// The switch is read once, at the first call; later changes have no effect.
const std::optional<Forced>& forcedFlash() {
    static const std::optional<Forced> forced = []() -> std::optional<Forced> {
        const char* text = switchValue("VYR_STORM_FLASH");
        float x = 0, y = 0;
        char bolt = 0, hold = 0;
        if (!text || std::sscanf(text, "%f,%f,%c%*[^,],%c", &x, &y, &bolt, &hold) < 2) return std::nullopt;
        // The first pattern wants more characters after the bolt's one before it reads the last
        // field. With "10,4,1,h" it stops at the comma, and this second scan picks up the h.
        if (hold == 0) std::sscanf(text, "%*f,%*f,%*c,%c", &hold);
        return Forced{{(x + 0.5f) * 32, (y + 0.5f) * 32}, bolt == '1', hold == 'h'};
    }();
    return forced;
}

} // namespace

// --- Lightning ---------------------------------------------------------------------------------------------

double StormLightning::startOf(std::int64_t slot) {
    return static_cast<double>(slot) * kSlot + 0.43333333333333335 +
           0.8666666666666667 * static_cast<double>(slotRandom(0xADC0B59Au, slot));
}

bool StormLightning::hasBolt(std::int64_t slot) {
    return slotRandom(0x33AC8005u, slot) < 0.3f;
}

// Rises for 0.06 seconds, then decays to about 37 percent by 0.17; the last factor brings it down
// to exactly 0 at 0.46 instead of leaving a tail.
float StormLightning::glowAt(double age) {
    if (age <= 0 || age >= 0.46) return 0;
    const auto a = static_cast<float>(age);
    return std::exp(-std::max(a - 0.06f, 0.0f) / 0.11f) * smoothstep(a / 0.06f) *
           (1 - smoothstep((a - 0.3f) / 0.16f));
}

// Full between 0.035 and 0.07 seconds and gone at 0.18, well before the glow.
float StormLightning::boltAt(double age) {
    if (age <= 0 || age >= 0.18) return 0;
    const auto a = static_cast<float>(age);
    return smoothstep(a / 0.035f) * (1 - smoothstep((a - 0.07f) / 0.11f));
}

// Deep in the storm, in the left half of the view for even slots and in the right one for odd ones.
void StormLightning::place(std::int64_t slot, const ViewQuad& view, int mapWidth, int mapHeight,
                           const StormCovers& covered) {
    // Noted even if no place is found, so that a failed search is not repeated for the rest of the
    // slot.
    slot_ = slot;
    placed_ = false;
    if (const auto& forced = forcedFlash()) {
        placed_ = true;
        at = forced->at;
        maxReach_ = 304;
    }
    for (std::uint32_t i = 0; i < 12 && !placed_; ++i) {
        const float u = (slot % 2 == 0 ? 0.06f : 0.56f) + 0.38f * slotRandom(0x630AD35Du + i * kTry, slot),
                    v = 0.06f + 0.88f * slotRandom(0xE8F69DC8u + i * kTry, slot);
        const StormPoint p = inView(view, u, v);
        const float room = clearDistance(p, mapWidth, mapHeight, covered);
        // At least six cells of storm are needed on all sides.
        if (room < 192) continue;
        placed_ = true;
        at = p;
        // Stays 64 pixels short of clear ground: a room of 192 gives a reach between about 102 and
        // 128.
        maxReach_ = std::min(room - 64, 304.0f) * (0.8f + 0.2f * slotRandom(0x14AC8BE7u, slot));
    }
    if (placed_) shapeBolt(slot);
}

// Lays eight points on a wavering line through the flash's centre, then lets a branch of four
// points leave one of the inner ones. All lengths are shares of maxReach_, so place has to set
// that first.
void StormLightning::shapeBolt(std::int64_t slot) {
    const auto random = [&](std::uint32_t salt) { return slotRandom(salt, slot); };
    const float angle = 6.2831855f * random(0x4FE27415u), c = std::cos(angle), s = std::sin(angle);
    const float half = (0.42f + 0.16f * random(0xD5CE3E80u)) * maxReach_;
    float aside = 0;
    for (std::uint32_t i = 0; i < 8; ++i) {
        // The sideways offset keeps 55 percent of the last one and adds at most a tenth of the
        // reach, so it wanders without running off: it stays below about 0.23 of the reach.
        aside = 0.55f * aside + (random(0x8B185C43u + i * kPathPoint) - 0.5f) * maxReach_ * 0.2f;
        // Runs from -half to +half. The shift of at most 0.06 half is small against the spacing of
        // 2/7 half, so the points keep their order.
        const float along = 2 * (static_cast<float>(i) / 7 - 0.5f) * half +
                            (random(0x01842C9Fu + i * kPathPoint) - 0.5f) * half * 0.12f;
        path_[i] = {at.x + along * c - aside * s, at.y + along * s + aside * c};
    }
    // The branch leaves 0.55 to 1.05 radians off the bolt's line, to either side and either
    // forwards or backwards.
    float turn = 0.55f + 0.5f * random(0x67919DC1u);
    if (random(0xE1A5D356u) < 0.5f) turn = -turn;
    const float side = random(0xED7D682Cu) < 0.5f ? -1.0f : 1.0f;
    const StormPoint way{side * std::cos(angle + turn), side * std::sin(angle + turn)};
    // Picks point 2, 3, 4 or 5; the factor just under 4 keeps it from reaching 6.
    branch_[0] = path_[2 + static_cast<std::size_t>(3.99f * random(0x5BBA08EBu))];
    float jitter = 0;
    constexpr std::uint32_t kJitter[] = {0x4C3A0EDCu, 0xD225D947u, 0x5811A3B2u};
    for (std::size_t i = 1; i < 4; ++i) {
        jitter = 0.5f * jitter + (random(kJitter[i - 1]) - 0.5f) * maxReach_ * 0.14f;
        const float step = static_cast<float>(i) * 0.17f * maxReach_;
        branch_[i] = {branch_[0].x + step * way.x - jitter * way.y,
                      branch_[0].y + step * way.y + jitter * way.x};
    }
}

void StormLightning::update(double clockSeconds, const ViewQuad& view, int mapWidth, int mapHeight,
                            const StormCovers& covered) {
    // Reset first, so that each early return below leaves the flash dark.
    active = false;
    glow = strike = 0;
    if (clockSeconds < 0) return;
    const auto& forced = forcedFlash();
    const auto slot = static_cast<std::int64_t>(std::floor(clockSeconds / kSlot));
    // A held flash stays at 0.065 seconds, where the bolt is at its full strength.
    const double age = forced && forced->held ? 0.065 : clockSeconds - startOf(slot);
    if (age <= 0 || age >= 0.46) return;
    // The place is chosen at the first update within the flash, from the view at that time, and
    // then kept while the view moves.
    if (slot_ != slot) place(slot, view, mapWidth, mapHeight, covered);
    if (!placed_) return;
    if (forced) {
        reach = maxReach_;
        glow = glowAt(age);
        strike = forced->bolt ? boltAt(age) : 0;
        active = true;
        return;
    }
    // The ground may have been explored since.
    const float room = clearDistance(at, mapWidth, mapHeight, covered) - 64;
    if (room < 64) return;
    reach = std::min(room, maxReach_);
    glow = glowAt(age) * std::clamp(room / std::max(maxReach_, 1.0f), 0.0f, 1.0f);
    strike = hasBolt(slot) && room > 0.8f * maxReach_ ? boltAt(age) : 0;
    active = glow > 0.002f;
}

void StormLightning::apply(HazeLook& look, float scale) const {
    // The reach is kept at 1 or more, even before a flash was ever placed.
    look.flash = {at.x, at.y, std::max(reach, 1.0f), active ? glow * scale : 0};
    look.flashCol[3] = active ? strike * scale : 0;
    for (std::size_t i = 0; i < 12; ++i) {
        const StormPoint& p = i < 8 ? path_[i] : branch_[i - 8];
        // Two points share each group of four floats, the path first and then the branch: index 9
        // is branch_[1] and lands in bolt[4], elements 2 and 3.
        look.bolt[i / 2][i % 2 * 2] = p.x;
        look.bolt[i / 2][i % 2 * 2 + 1] = p.y;
    }
}

// --- Gusts -------------------------------------------------------------------------------------------------

static float gustRandom(std::uint32_t salt, int channel, std::int64_t slot) {
    return slotRandom(salt + static_cast<std::uint32_t>(channel) * kChannel, slot);
}

double StormGusts::slotLength(int channel) {
    // From 6.5 to 9.2 seconds; the differing lengths keep the channels from starting their slots
    // in step.
    return 6.5 + 0.9 * channel;
}

float StormGusts::lifeOf(int channel, std::int64_t slot) {
    // Between 3 and 5.5 seconds, shorter than even the shortest slot.
    return 3 + 2.5f * gustRandom(0x222DFC87u, channel, slot);
}

double StormGusts::startOf(int channel, std::int64_t slot) {
    const double length = slotLength(channel);
    // The start is drawn from what the life leaves free, so a gust ends within its slot: a life of
    // 5 in channel 0 starts within the first 1.5 seconds.
    return static_cast<double>(slot) * length + static_cast<double>(gustRandom(0x9C42321Cu, channel, slot)) *
                                                    (length - static_cast<double>(lifeOf(channel, slot)));
}

float StormGusts::envelope(float share) {
    // Takes the share of life passed: up during the first fifth, full until 0.45, then fading to
    // the end.
    return share <= 0 || share >= 1 ? 0
                                    : smoothstep(share / 0.2f) * (1 - smoothstep((share - 0.45f) / 0.55f));
}

// On explored ground at the storm's edge, where the wind carries dust out of it.
void StormGusts::place(Channel& channel, int number, std::int64_t slot, const ViewQuad& view, StormPoint wind,
                       int mapWidth, int mapHeight, const StormCovers& covered) {
    enum class Ground { Outside, Storm, Explored };
    const auto groundAt = [&](StormPoint p) {
        const int x = cellOfPixel(p.x), y = cellOfPixel(p.y);
        if (x < 0 || y < 0 || x >= mapWidth || y >= mapHeight) return Ground::Outside;
        return covered(x, y) ? Ground::Storm : Ground::Explored;
    };
    channel = Channel{};
    // Kept even if all tries fail, so the channel rests until its next slot.
    channel.slot = slot;
    for (std::uint32_t i = 0; i < 8 && !channel.placed; ++i) {
        StormPoint p = inView(view, 0.05f + 0.9f * gustRandom(0x518C4FDFu + i * kTry, number, slot),
                              0.05f + 0.9f * gustRandom(0xD7781A4Au + i * kTry, number, slot));
        const bool upwind = groundAt(p) == Ground::Explored;
        // From explored ground it walks against the wind to find where the storm ends, from
        // elsewhere along the wind to find where explored ground begins.
        const float step = upwind ? -16 : 16;
        for (int steps = 0; steps < 40 && !channel.placed; ++steps) {
            const StormPoint next{p.x + step * wind.x, p.y + step * wind.y};
            const bool explored = groundAt(next) == Ground::Explored;
            // The kind of ground has changed, so the edge lies between p and next. Ground outside
            // the map counts as unexplored here, so the map's border can serve as an edge too.
            if (explored != upwind) {
                channel.placed = true;
                // Whichever of the two points is explored becomes the origin.
                channel.origin = upwind ? p : next;
            }
            p = next;
        }
    }
}

void StormGusts::update(double clockSeconds, const ViewQuad& view, float windX, float windY, int mapWidth,
                        int mapHeight, const StormCovers& covered) {
    // Emptied each time, so channels skipped below have strength 0.
    puffs_ = {};
    const double time = clockSeconds * kGustClock;
    if (time < 0) return;
    for (int c = 0; c < kChannels; ++c) {
        Channel& channel = channels_[static_cast<std::size_t>(c)];
        const auto slot = static_cast<std::int64_t>(std::floor(time / slotLength(c)));
        const float life = lifeOf(c, slot), age = static_cast<float>(time - startOf(c, slot));
        if (age <= 0 || age >= life) continue;
        if (channel.slot != slot) place(channel, c, slot, view, {windX, windY}, mapWidth, mapHeight, covered);
        if (!channel.placed) continue;
        const StormPoint& from = channel.origin;
        // The drift follows the storm's speed at the origin, divided by its mean, which gives a
        // factor between 0.8 and 1.2. The puff starts 14 pixels downwind of its origin. The speed
        // takes the haze clock, not the slower gust time.
        const float speed = 22 + 12 * gustRandom(0xA819C6F2u, c, slot),
                    travel = speed * age * (stormSpeedAt(from.x, from.y, clockSeconds) / 0.41666666f) + 14;
        puffs_[static_cast<std::size_t>(c)] = {
            .at = {from.x + travel * windX, from.y + travel * windY},
            .halfLength = (1 + 1.2f * age / life) * (34 + 22 * gustRandom(0x2E05915Du, c, slot)),
            .strength = (0.72f + 0.28f * gustRandom(0xB3F15BC8u, c, slot)) * envelope(age / life) * 0.32f};
    }
}

void StormGusts::apply(HazeLook& look) const {
    for (std::size_t c = 0; c < puffs_.size(); ++c)
        look.puff[c] = {puffs_[c].at.x, puffs_[c].at.y, std::max(puffs_[c].halfLength, 1.0f),
                        puffs_[c].strength};
}

// --- The storm's motion ------------------------------------------------------------------------------------

namespace {

// As the shader computes it, in its precision.
float hazeHash(float x, float y) {
    float a = fraction(x * 0.1031f), b = fraction(y * 0.1031f), c = a;
    const float d = a * (b + 33.33f) + b * (c + 33.33f) + c * (a + 33.33f);
    a += d;
    b += d;
    c += d;
    return fraction((a + b) * c);
}

float hazeNoiseAt(float x, float y) {
    const float ix = std::floor(x), iy = std::floor(y);
    // This curve is flat at both ends, so the noise shows no creases where its squares meet.
    const auto fade = [](float f) { return f * f * f * (f * (f * 6 - 15) + 10); };
    const float sx = fade(x - ix), sy = fade(y - iy);
    return std::lerp(std::lerp(hazeHash(ix, iy), hazeHash(ix + 1, iy), sx),
                     std::lerp(hazeHash(ix, iy + 1), hazeHash(ix + 1, iy + 1), sx), sy);
}

} // namespace

float stormSpeedAt(float x, float y, double clockSeconds) {
    const auto t = static_cast<float>(clockSeconds);
    const float m1 = hazeNoiseAt(x * 0.0010204081f + 11.3f, y * 0.0010204081f + 5.7f),
                m2 = hazeNoiseAt(x * 0.0006896552f + 29.1f, y * 0.0006896552f + 3.3f);
    // Two slow waves, of about 210 and 337 seconds, are shifted against each other by the noise.
    // Each adds at most 1/24, so the speed stays between about 1/3 and 1/2.
    return (std::cos(6.2832f * m1 + 0.02992f * t) + std::cos(6.2832f * m2 + 0.018644f * t)) * 0.041666668f +
           0.41666666f;
}

// --- Clear ground around the player's own ------------------------------------------------------------------

static bool nearStorm(const game::World& world, int column, int row, bool beyondMap) {
    constexpr int kReach = 8;
    // If the storm goes on beyond the map, cells within 8 of the border are near it without any
    // search.
    if (beyondMap &&
        (column < kReach || row < kReach || column >= world.width - kReach || row >= world.height - kReach))
        return true;
    for (int y = std::max(0, row - kReach); y <= std::min(world.height - 1, row + kReach); ++y)
        for (int x = std::max(0, column - kReach); x <= std::min(world.width - 1, column + kReach); ++x)
            if ((world.cellAt(x, y)->shroudByte & 15) == 1) return true;
    return false;
}

int stormClearDiscs(const game::World& world, const formats::Templates& templates, int side,
                    const ViewQuad& view, bool beyondMap, HazeLook& look) {
    // Cleared before the early return, so no discs of an earlier call remain.
    look.disc = {};
    if (switchValue("VYR_STORM_CLEAR_OFF") || side < 0 || side >= game::kSides) return 0;
    const auto span = [&](std::size_t axis) {
        const auto [low, high] = std::minmax({view[0][axis], view[1][axis], view[2][axis], view[3][axis]});
        // The margin of 96 pixels keeps discs whose centre is just out of view but whose rim may
        // reach into it.
        return std::pair{low - 96, high + 96};
    };
    const auto [left, right] = span(0);
    const auto [top, bottom] = span(1);
    std::size_t count = 0;
    const auto add = [&](float x, float y, float inner, float outer) {
        // Once the array is full, further discs are dropped; units are added first, so buildings
        // are the ones to miss out.
        if (count == look.disc.size() || x < left || x > right || y < top || y > bottom) return;
        const int column = cellOfPixel(x), row = cellOfPixel(y);
        const game::Cell* cell = world.cellAt(column, row);
        // Only clear ground near the storm uses up a disc; a centre under the storm or off the map
        // gets none.
        if (cell && (cell->shroudByte & 15) != 1 && nearStorm(world, column, row, beyondMap))
            look.disc[count++] = {x, y, inner, outer};
    };
    const game::Side& own = world.sides[static_cast<std::size_t>(side)];
    for (const game::Unit& unit : liveUnits(own))
        if (!(unit.flags & (game::unit::Airborne | game::unit::Carried)))
            add(static_cast<float>(game::pixelOf(unit.x)), static_cast<float>(game::pixelOf(unit.y)), 14, 30);
    for (const game::Building& building : liveBuildings(own)) {
        if (building.state == game::UnitState::Dead ||
            static_cast<int>(building.type) >= templates.buildingCount())
            continue;
        const auto& traits = templates.building(static_cast<int>(building.type));
        const std::uint32_t mask = traits.occupiedMask ? traits.occupiedMask : traits.placementMask;
        // An empty mask has to be skipped, since the bounds below would keep their reversed
        // starting values.
        if (traits.buildingClass == game::buildingclass::Concrete || !(mask & 0xffff)) continue;
        int c0 = 3, c1 = 0, r0 = 3, r1 = 0;
        for (int bit = 0; bit < 16; ++bit) {
            if (!(mask >> bit & 1)) continue;
            // The mask is a grid of four by four cells, row by row: bit 6 is column 2, row 1.
            c0 = std::min(c0, bit % 4);
            c1 = std::max(c1, bit % 4);
            r0 = std::min(r0, bit / 4);
            r1 = std::max(r1, bit / 4);
        }
        // Half the longer side: three by two cells give an inner radius of 48 and an outer one of
        // 64, centred 48 pixels right of and 32 below the corner if the cells start there.
        const auto inner = static_cast<float>(16 * (std::max(c1 - c0, r1 - r0) + 1));
        add(static_cast<float>(32 * building.cellX + 16 * (c0 + c1 + 1)),
            static_cast<float>(32 * building.cellY + 16 * (r0 + r1 + 1)), inner, inner + 16);
    }
    return static_cast<int>(count);
}

} // namespace vyr::render
