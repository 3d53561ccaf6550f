// One picture of a PS1 film: blocks of 8 x 8 frequencies, packed with the codes of MPEG-1.
#include "formats/archives/ps1_movie.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace vyr::formats::ps1 {

namespace {

using Block = std::array<std::int32_t, 64>;
using Samples = std::array<float, 64>;

// Indexed by the place in the block, row by row, not by the order in which the values are coded.
constexpr std::array<std::uint8_t, 64> kQuant{2,  16, 19, 22, 26, 27, 29, 34, 16, 16, 22, 24, 27, 29, 34, 37,
                                              19, 22, 26, 27, 29, 34, 34, 38, 22, 22, 26, 27, 29, 34, 37, 40,
                                              22, 26, 27, 29, 32, 35, 40, 48, 26, 27, 29, 32, 35, 40, 48, 58,
                                              26, 27, 29, 34, 38, 46, 56, 69, 27, 29, 35, 38, 46, 56, 69, 83};
// From the coded order to the place (row * 8 + column): the value with k = 2 goes to place 8, the
// start of the second row.
constexpr std::array<std::uint8_t, 64> kZigzag{
    0,  1,  8,  16, 9,  2,  3,  10, 17, 24, 32, 25, 18, 11, 4,  5,  12, 19, 26, 33, 40, 48,
    41, 34, 27, 20, 13, 6,  7,  14, 21, 28, 35, 42, 49, 56, 57, 50, 43, 36, 29, 22, 15, 23,
    30, 37, 44, 51, 58, 59, 52, 45, 38, 31, 39, 46, 53, 60, 61, 54, 47, 55, 62, 63};

// The bits stand at the low end and leave out the sign, which follows the code as one more bit.
// {2, 3, 0, 1} is thus 11, then the sign: no zeros skipped, level 1.
struct Code {
    std::uint8_t length;
    std::uint8_t bits;
    std::uint8_t run;
    std::uint8_t level;
};
constexpr Code kCodes[]{
    {2, 3, 0, 1},    {3, 3, 1, 1},    {4, 4, 0, 2},    {4, 5, 2, 1},    {5, 5, 0, 3},    {5, 7, 3, 1},
    {5, 6, 4, 1},    {6, 6, 1, 2},    {6, 7, 5, 1},    {6, 5, 6, 1},    {6, 4, 7, 1},    {7, 6, 0, 4},
    {7, 4, 2, 2},    {7, 7, 8, 1},    {7, 5, 9, 1},    {8, 38, 0, 5},   {8, 33, 0, 6},   {8, 37, 1, 3},
    {8, 36, 3, 2},   {8, 39, 10, 1},  {8, 35, 11, 1},  {8, 34, 12, 1},  {8, 32, 13, 1},  {10, 10, 0, 7},
    {10, 12, 1, 4},  {10, 11, 2, 3},  {10, 15, 4, 2},  {10, 9, 5, 2},   {10, 14, 14, 1}, {10, 13, 15, 1},
    {10, 8, 16, 1},  {12, 29, 0, 8},  {12, 24, 0, 9},  {12, 19, 0, 10}, {12, 16, 0, 11}, {12, 27, 1, 5},
    {12, 20, 2, 4},  {12, 28, 3, 3},  {12, 18, 4, 3},  {12, 30, 6, 2},  {12, 21, 7, 2},  {12, 17, 8, 2},
    {12, 31, 17, 1}, {12, 26, 18, 1}, {12, 25, 19, 1}, {12, 23, 20, 1}, {12, 22, 21, 1}, {13, 26, 0, 12},
    {13, 25, 0, 13}, {13, 24, 0, 14}, {13, 23, 0, 15}, {13, 22, 1, 6},  {13, 21, 1, 7},  {13, 20, 2, 5},
    {13, 19, 3, 4},  {13, 18, 5, 3},  {13, 17, 9, 2},  {13, 16, 10, 2}, {13, 31, 22, 1}, {13, 30, 23, 1},
    {13, 29, 24, 1}, {13, 28, 25, 1}, {13, 27, 26, 1}, {14, 31, 0, 16}, {14, 30, 0, 17}, {14, 29, 0, 18},
    {14, 28, 0, 19}, {14, 27, 0, 20}, {14, 26, 0, 21}, {14, 25, 0, 22}, {14, 24, 0, 23}, {14, 23, 0, 24},
    {14, 22, 0, 25}, {14, 21, 0, 26}, {14, 20, 0, 27}, {14, 19, 0, 28}, {14, 18, 0, 29}, {14, 17, 0, 30},
    {14, 16, 0, 31}, {15, 24, 0, 32}, {15, 23, 0, 33}, {15, 22, 0, 34}, {15, 21, 0, 35}, {15, 20, 0, 36},
    {15, 19, 0, 37}, {15, 18, 0, 38}, {15, 17, 0, 39}, {15, 16, 0, 40}, {15, 31, 1, 8},  {15, 30, 1, 9},
    {15, 29, 1, 10}, {15, 28, 1, 11}, {15, 27, 1, 12}, {15, 26, 1, 13}, {15, 25, 1, 14}, {16, 19, 1, 15},
    {16, 18, 1, 16}, {16, 17, 1, 17}, {16, 16, 1, 18}, {16, 20, 6, 3},  {16, 26, 11, 2}, {16, 25, 12, 2},
    {16, 24, 13, 2}, {16, 23, 14, 2}, {16, 22, 15, 2}, {16, 21, 16, 2}, {16, 31, 27, 1}, {16, 30, 28, 1},
    {16, 29, 29, 1}, {16, 28, 30, 1}, {16, 27, 31, 1}};
static_assert(std::size(kCodes) == 111);

// What a code at the head of 16 bits means. Entries that no code fills stay Invalid, among them
// the one for sixteen zeros, so reading on past the end of the data soon stops.
struct Lookup {
    enum Kind : std::uint8_t { Invalid, RunLevel, End, Escape };
    Kind kind = Invalid;
    std::uint8_t length = 0, run = 0, level = 0;
};

// By the next 16 bits.
const std::vector<Lookup>& lookups() {
    static const std::vector<Lookup> table = [] {
        std::vector<Lookup> made(65536);
        // A short code owns every entry that begins with its bits. For length 2 and bits 3 that is
        // 16384 entries from 49152 on, whatever the 14 bits behind it are.
        const auto fill = [&](int length, int bits, Lookup value) {
            value.length = static_cast<std::uint8_t>(length);
            std::fill_n(made.begin() + (bits << (16 - length)), 1 << (16 - length), value);
        };
        for (const Code& code : kCodes)
            fill(code.length, code.bits, {Lookup::RunLevel, 0, code.run, code.level});
        fill(2, 2, {Lookup::End});
        fill(6, 1, {Lookup::Escape});
        return made;
    }();
    return table;
}

// 16-bit words, each from its highest bit. After the end come zeros.
class BitReader {
public:
    explicit BitReader(std::span<const std::uint8_t> bytes) : bytes_(bytes) {}
    std::uint32_t peek(int count) {
        // Refilling at 32 or fewer leaves 33 to 48 bits held, enough for the 16 that the longest
        // request here needs, and the 64-bit store never overflows. Bits already taken stay above
        // the held ones until they are shifted out, hence the mask below.
        while (held_ <= 32) {
            const bool more = pos_ + 2 <= bytes_.size();
            // The low byte comes first in the data: 34 12 (hex) becomes the word 0x1234, read from
            // its top bit. A lone last byte counts as past the end.
            bits_ = bits_ << 16 | (more ? bytes_[pos_] | std::uint64_t(bytes_[pos_ + 1]) << 8 : 0);
            if (!more) padding_ += 16;
            held_ += 16;
            pos_ += 2;
        }
        return static_cast<std::uint32_t>(bits_ >> (held_ - count) & ((1u << count) - 1));
    }
    std::uint32_t take(int count) {
        const std::uint32_t value = peek(count);
        held_ -= count;
        return value;
    }
    // Two's complement in count bits: of ten bits, 511 stays 511, 512 becomes -512 and 1023
    // becomes -1.
    int takeSigned(int count) {
        const int value = static_cast<int>(take(count));
        return value >> (count - 1) ? value - (1 << count) : value;
    }
    // The zeros lie below the real bits, so once no more bits are held than were padded, the real
    // ones are used up. This is true already when the last real bit has just been taken.
    bool ended() const { return padding_ >= held_ && padding_ > 0; }

private:
    std::span<const std::uint8_t> bytes_;
    std::size_t pos_ = 0;
    std::uint64_t bits_ = 0;
    int held_ = 0, padding_ = 0; // bits
};

// Reads the mean value first, then pairs of run and level up to the end code. False leaves the
// block partly filled, and the caller must not draw it.
bool decodeBlock(BitReader& reader, int scale, Block& block) {
    block.fill(0);
    block[0] = reader.takeSigned(10) * 2;
    // k is the last coded position filled. Each code moves it on by at least one, so the loop ends
    // at the latest when k passes 63.
    for (std::size_t k = 0;;) {
        const Lookup& code = lookups()[reader.peek(16)];
        if (code.kind == Lookup::Invalid) return false;
        reader.take(code.length);
        if (code.kind == Lookup::End) return true;
        int level = code.level;
        if (code.kind == Lookup::Escape) {
            // The escape carries its run and level outright, for pairs without a code; this level
            // has its sign within its ten bits, so no sign bit follows.
            k += reader.take(6) + 1;
            level = reader.takeSigned(10);
        } else {
            k += code.run + std::size_t(1);
            if (reader.take(1)) level = -level;
        }
        // Must come before kZigzag is indexed. Data used up here is a fault as well, since the end
        // code is still due.
        if (k > 63 || reader.ended()) return false;
        const std::size_t place = kZigzag[k];
        // The 4 rounds to the nearest eighth part: level 1, scale 2 and factor 16 give (32 + 4) >>
        // 3 = 4. The product needs 64 bits, as level -512 with a scale of 65535 and factor 83 goes
        // beyond 32.
        const std::int64_t value = (std::int64_t(level) * scale * kQuant[place] + 4) >> 3;
        block[place] = static_cast<std::int32_t>(std::clamp<std::int64_t>(value, -1024, 1023));
    }
}

// From frequencies to samples.
class Idct {
public:
    // waves_[x][u] is the share of frequency u in sample x. The smaller factor for u = 0 is the
    // square root of 1/8, so a block with only block[0] = 80 gives 10 in all samples.
    Idct() {
        for (std::size_t x = 0; x < 8; x++)
            for (std::size_t u = 0; u < 8; u++)
                waves_[x][u] = static_cast<float>(
                    (u == 0 ? 0.35355338 : 0.5) *
                    std::cos(static_cast<double>((2 * x + 1) * u) * std::numbers::pi / 16));
    }
    // Rows first, then columns over their results: 1024 products in place of the 4096 that a
    // direct sum over both frequencies would take.
    void run(const Block& block, Samples& out) const {
        Samples rows;
        for (std::size_t r = 0; r < 8; r++)
            for (std::size_t x = 0; x < 8; x++) {
                float sum = 0;
                for (std::size_t u = 0; u < 8; u++)
                    sum += static_cast<float>(block[r * 8 + u]) * waves_[x][u];
                rows[r * 8 + x] = sum;
            }
        for (std::size_t y = 0; y < 8; y++)
            for (std::size_t x = 0; x < 8; x++) {
                float sum = 0;
                for (std::size_t v = 0; v < 8; v++) sum += waves_[y][v] * rows[v * 8 + x];
                out[y * 8 + x] = sum;
            }
    }

private:
    float waves_[8][8];
};

// Expects luma from 0 to 255 and both colours around 0; luma 138 without colour gives 0xff8a8a8a.
// Clamping precedes the cast because a negative float has no defined unsigned value.
std::uint32_t pixelOf(float luma, float blue, float red) {
    const auto channel = [](float value) {
        return static_cast<std::uint32_t>(std::clamp(std::round(value), 0.0f, 255.0f));
    };
    const float r = red * 1.402f + luma, g = (blue * -0.3437f + luma) + red * -0.7143f,
                b = luma + blue * 1.772f;
    return 0xff000000 | channel(r) << 16 | channel(g) << 8 | channel(b);
}

} // namespace

// out needs width * height entries. The squares of 16 x 16 run down each column before the next
// one to the right, and the reader goes through them without a break, so after a bad block the
// rest can't be found.
bool decodeMdecFrame(std::span<const std::uint8_t> data, int width, int height,
                     std::span<std::uint32_t> out) {
    const auto u16 = [&](std::size_t at) { return data[at] | data[at + 1] << 8; };
    if (data.size() < 8 || u16(2) != 0x3800 || u16(6) != 2) return false;
    static const Idct idct;
    BitReader reader(data.subspan(8));
    // The colours' two blocks come first, then the brightness in four.
    for (int left = 0; left < width; left += 16)
        for (int top = 0; top < height; top += 16) {
            std::array<Samples, 6> samples;
            // All six blocks are decoded before a pixel is written, so a faulty square keeps what
            // out held there before.
            for (Samples& one : samples) {
                Block block;
                if (!decodeBlock(reader, u16(4), block)) return false;
                idct.run(block, one);
            }
            // Squares that reach over the right or lower edge are decoded whole but drawn only as
            // far as the picture goes.
            for (int y = 0; y < std::min(16, height - top); y++)
                for (int x = 0; x < std::min(16, width - left); x++) {
                    // One colour sample covers 2 x 2 pixels, while brightness has one for each.
                    // For x = 9, y = 3 the colour is sample 12, and the brightness is sample 25 of
                    // block 3, the upper right one.
                    const auto colour = static_cast<std::size_t>(y / 2 * 8 + x / 2);
                    const auto quarter = static_cast<std::size_t>(2 + (x >= 8 ? 1 : 0) + (y >= 8 ? 2 : 0));
                    const auto within = static_cast<std::size_t>(y % 8 * 8 + x % 8);
                    out[static_cast<std::size_t>((top + y) * width + left + x)] =
                        pixelOf(samples[quarter][within] + 128, samples[1][colour], samples[0][colour]);
                }
        }
    return true;
}

} // namespace vyr::formats::ps1
