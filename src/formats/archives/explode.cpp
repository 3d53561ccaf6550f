// The format of PKWARE's Data Compression Library: bytes and copies of earlier bytes, in fixed prefix codes.
#include "formats/archives/setup_archive.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <initializer_list>
#include <stdexcept>

namespace vyr::formats::is3 {

namespace {

// Limits just the memory reserved in advance, so a wrong size costs at most 64 MiB at the start.
// The output can still grow beyond it.
constexpr std::uint32_t kMostReserved = 0x4000000;
// The highest length there is: base 264 plus eight set bits, 255.
constexpr int kEndLength = 519; // a copy of this length ends the data

// explode() puts these numbers into its message, so a changed value changes the reported error.
enum class Fault { Full = 1, Short = 2, BadLiterals = -1, BadWindow = -2, TooFar = -3 };

constexpr int kLongestCode = 13;

// Codes in the order of their lengths, then of their symbols.
struct Codes {
    std::array<int, kLongestCode + 1> count{}; // by length
    std::array<std::uint8_t, 256> symbols{};

    // Runs of lengths: the low four bits are the length, the upper ones the run less one.
    constexpr explicit Codes(std::initializer_list<std::uint8_t> runs) {
        std::array<std::uint8_t, 256> lengths{};
        std::size_t used = 0;
        // In kLengths, 35 is 0x23 and stands for three codes of length 3.
        for (const std::uint8_t run : runs)
            for (int i = 0; i <= run >> 4; i++) lengths[used++] = run & 15;
        std::size_t next = 0;
        for (int length = 1; length <= kLongestCode; length++)
            for (std::size_t symbol = 0; symbol < used; symbol++)
                if (lengths[symbol] == length) {
                    symbols[next++] = static_cast<std::uint8_t>(symbol);
                    count[static_cast<std::size_t>(length)]++;
                }
    }
    // Every sequence of bits must be the start of some code.
    constexpr bool complete() const {
        // Counts the codes still free: each further bit doubles them, and the codes of that length
        // use some up. For kLengths this runs 1, 2, 3, 3, 3, 2, 1, 0. A remainder would be
        // unassigned bits, and a negative number too many codes.
        int left = 1;
        for (int length = 1; length <= kLongestCode; length++)
            left = 2 * left - count[static_cast<std::size_t>(length)];
        return left == 0;
    }
};

constexpr Codes kLiterals{
    11, 124, 8,  7,  28, 7,  188, 13,  76,  4,   10,  8,   12, 10, 12, 10, 8,  23, 8,  9,  7,  6,  7,  8,  7,
    6,  55,  8,  23, 24, 12, 11,  7,   9,   11,  12,  6,   7,  22, 5,  7,  24, 6,  11, 9,  6,  7,  22, 7,  11,
    38, 7,   9,  8,  25, 11, 8,   11,  9,   12,  8,   12,  5,  38, 5,  38, 5,  11, 7,  5,  6,  21, 6,  10, 53,
    8,  7,   24, 10, 27, 44, 253, 253, 253, 252, 252, 252, 13, 12, 45, 12, 45, 12, 61, 12, 45, 44, 173};
constexpr Codes kLengths{2, 35, 36, 53, 38, 23};
constexpr Codes kDistances{2, 20, 53, 230, 247, 151, 248};
// symbol() has no bound on its loop and relies on this: in a complete set some code of at most 13
// bits must match.
static_assert(kLiterals.complete() && kLengths.complete() && kDistances.complete());

// A length is its base plus the extra bits of the same index: index 9 covers 12 to 15, and index
// 10 goes on from 16.
constexpr std::array<int, 16> kLengthBase{3, 2, 4, 5, 6, 7, 8, 9, 10, 12, 16, 24, 40, 72, 136, 264};
constexpr std::array<int, 16> kLengthBits{0, 0, 0, 0, 0, 0, 0, 0, 1, 2, 3, 4, 5, 6, 7, 8};

class Bits {
public:
    explicit Bits(std::span<const std::uint8_t> bytes) : bytes_(bytes) {}
    // The first bit read is the lowest, so 1, 0, 1, 1 gives 13. A count of 0 reads nothing and
    // gives 0.
    int take(int count) {
        int value = 0;
        for (int i = 0; i < count; i++) value |= bit() << i;
        return value;
    }
    // `first` is the lowest code of the current length and `index` the number of shorter codes.
    // Bits are stored inverted, hence the ^ 1. With kLengths, the bits 1, 0, 1 become 0, 1, 0. At
    // length 3 the code is 2, `first` is 2 and `index` is 1, which gives symbol 1, a copy of two
    // bytes.
    int symbol(const Codes& codes) {
        int code = 0, first = 0, index = 0;
        for (int length = 1;; length++) {
            code |= bit() ^ 1;
            const int count = codes.count[static_cast<std::size_t>(length)];
            if (code < first + count) return codes.symbols[static_cast<std::size_t>(index + code - first)];
            index += count;
            first = (first + count) << 1;
            code <<= 1;
        }
    }

private:
    int bit() {
        // Throwing here spares take() and symbol() a check for the end of the input.
        if (pos_ / 8 == bytes_.size()) throw Fault::Short;
        const int value = bytes_[pos_ / 8] >> (pos_ % 8) & 1;
        pos_++;
        return value;
    }
    std::span<const std::uint8_t> bytes_;
    std::size_t pos_ = 0; // in bits
};

void unpack(Bits bits, std::uint32_t limit, std::vector<std::uint8_t>& out) {
    const int coded = bits.take(8), window = bits.take(8);
    if (coded > 1) throw Fault::BadLiterals;
    // The window is the number of low distance bits. With 6 of them and 64 symbols for the upper
    // part, a copy reaches back at most 63 * 64 + 63 + 1 = 4096 bytes.
    if (window < 4 || window > 6) throw Fault::BadWindow;
    for (;;) {
        if (bits.take(1) == 0) {
            const int byte = coded ? bits.symbol(kLiterals) : bits.take(8);
            if (out.size() >= limit) throw Fault::Full;
            out.push_back(static_cast<std::uint8_t>(byte));
            continue;
        }
        const auto kind = static_cast<std::size_t>(bits.symbol(kLengths));
        const int length = kLengthBase[kind] + bits.take(kLengthBits[kind]);
        // No distance follows the end mark, so this test has to come before one is read.
        if (length == kEndLength) return;
        // Copies of two bytes take just two low bits and so reach back at most 256 bytes.
        const int lowBits = length == 2 ? 2 : window;
        const int high = bits.symbol(kDistances) << lowBits;
        const auto distance = static_cast<std::size_t>(high + bits.take(lowBits) + 1);
        if (distance > out.size()) throw Fault::TooFar;
        // The output is at no point longer than the limit, so the subtraction cannot wrap.
        if (static_cast<std::uint32_t>(length) > limit - out.size()) throw Fault::Full;
        // Copies byte by byte because source and output may overlap: distance 1 and length 5
        // repeat the last byte five times.
        for (int i = 0; i < length; i++) out.push_back(out[out.size() - distance]);
    }
}

} // namespace

// An `expected` of 0 means an unknown size and allows up to 2 GiB. Otherwise it is an upper limit,
// and data that ends sooner is returned without an error.
std::vector<std::uint8_t> explode(std::span<const std::uint8_t> packed, std::uint32_t expected) {
    std::vector<std::uint8_t> out;
    out.reserve(std::min(expected, kMostReserved));
    try {
        unpack(Bits(packed), expected ? expected : 0x80000000, out);
    } catch (Fault fault) {
        throw std::runtime_error("InstallShield archive: corrupt compressed data (DCL error " +
                                 std::to_string(static_cast<int>(fault)) + ")");
    }
    return out;
}

} // namespace vyr::formats::is3
