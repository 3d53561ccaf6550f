/*
 * Turns vectors into headings, headings into sines, and squares into roots. Two tables are filled
 * once: a quarter wave, which sinH mirrors into four quadrants and cosH reads a quarter turn
 * ahead, and pixel offsets for 32 facings. headingOf uses a polynomial instead, and dist16 rests
 * on squareRoot, which corrects the floating-point root with integer tests.
 */
#include "game/world/angles.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <memory>
#include <numbers>

namespace vyr::game {
namespace {

// A quarter wave: 65536 * sin(i * pi / 2048).
const std::array<i32, 1025> kQuarterSine = [] {
    // One entry more than 1024, so that sinH can mirror with 1024 - i and find the peak, 65536, at
    // i = 0.
    std::array<i32, 1025> table{};
    for (std::size_t i = 0; i < table.size(); ++i) {
        table[i] = static_cast<i32>(
            std::lround(65536.0 * std::sin(static_cast<double>(i) * std::numbers::pi / 2048)));
    }
    return table;
}();

struct FlatTable {
    std::array<i32, 16384> sine, cosine;
    FlatTable() {
        for (u32 facing = 0; facing < 32; ++facing) {
            const double angle = facing * 6.283185308 * 0.03125;
            const double s = std::sin(angle), c = std::cos(angle);
            for (u32 r = 0; r < 512; ++r) {
                // The cast cuts towards zero: facing 4 with r = 32 gives 46340, where the rounded
                // quarter wave has 46341.
                sine[facing * 512 + r] = static_cast<i32>(s * (r << 11));
                cosine[facing * 512 + r] = static_cast<i32>(c * (r << 11));
            }
        }
    }
};
const FlatTable kFlat;

} // namespace

int headingOf(i64 dx, i64 dy) {
    // Halved until both fit into 15 bits.
    const u64 wide = static_cast<u64>(std::abs(dx)), high = static_cast<u64>(std::abs(dy));
    const int excess = std::max(std::bit_width(wide | high) - 15, 0);
    const u32 across = static_cast<u32>(wide >> excess), down = static_cast<u32>(high >> excess);
    if (across == 0 && down == 0) return 0;
    const bool east = dx > 0 && across != 0, north = dy < 0 && down != 0;
    // The smaller part over the larger, with 32768 for 1. The polynomial turns it into the angle
    // from the nearer axis, 8194 at 45 degrees, where 16384 is a quarter turn.
    const u32 t = (std::min(across, down) << 15) / std::max(across, down);
    const u32 t2 = t * t >> 15, t3 = t2 * t >> 15, t4 = t3 * t >> 15, t5 = t4 * t >> 15;
    const u32 octant =
        (t * 10429 >> 15) + (t2 * 109 >> 15) + (t4 * 2246 >> 15) - (t5 * 300 >> 15) - (t3 * 4290 >> 15);
    const u32 angle = (down >= across ? octant : 16384 - octant) >> 4 & 0xfff;
    // Mirroring by complement lands one step short: due east gives 1023 << 4 = 16368 and due north
    // 65520, which facingOf still turns into 8 and 0.
    if (!north) return static_cast<int>((!east ? angle ^ 0x800 : angle ^ 0x7ff) << 4);
    return static_cast<int>((!east ? (0x7ff - (angle ^ 0x800)) & 0xfff : angle) << 4);
}

int sinH(int heading) {
    const u32 i = static_cast<u32>(heading) >> 4 & 1023;
    switch (heading >> 14 & 3) {
    case 0: return kQuarterSine[i];
    case 1: return kQuarterSine[1024 - i];
    case 2: return -kQuarterSine[i];
    default: return -kQuarterSine[1024 - i];
    }
}

int cosH(int heading) {
    return sinH(heading + 16384);
}

int sinTableFlat(int index) {
    return static_cast<u32>(index) < 16384 ? kFlat.sine[static_cast<u32>(index)] : 0;
}
int cosTableFlat(int index) {
    return static_cast<u32>(index) < 16384 ? kFlat.cosine[static_cast<u32>(index)] : 0;
}

// The processor's root is at most one off for large values.
u32 squareRoot(u64 value) {
    // Close to 2^64 the double rounds up and its root is 2^32, whose square would overflow; hence
    // the cap.
    u64 root = std::min<u64>(static_cast<u64>(std::sqrt(static_cast<double>(value))), 0xffffffff);
    if (root * root > value) --root;
    if (root < 0xffffffff && (root + 1) * (root + 1) <= value) ++root;
    return static_cast<u32>(root);
}

i64 dist16(i64 a, i64 b) {
    // Each square must fit i64, so neither value may exceed 3037000499 in size. The sum of two can
    // pass the signed range and is therefore unsigned.
    return squareRoot(static_cast<u64>(a * a) + static_cast<u64>(b * b));
}

void stepInDirection(int& x, int& y, int facing) {
    // Clockwise from north, unlike kNeighbours, because facing / 4 is the index: facing 12 takes
    // entry 3, south-east.
    static constexpr std::array<std::array<int, 2>, 8> kSteps{
        {{0, -1}, {1, -1}, {1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}}};
    if (facing < 0 || facing > 28 || facing % 4 != 0) return;
    x += kSteps[static_cast<u32>(facing) / 4][0];
    y += kSteps[static_cast<u32>(facing) / 4][1];
}

} // namespace vyr::game
