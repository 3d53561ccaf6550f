/*
 * Computes SHA-256 over data that may come in pieces of any size. update cuts the input into
 * blocks of 64 bytes and block mixes each into state_, while a remainder waits in buffer_. finish
 * sends the padding through update as well and so changes the state, which is why an object gives
 * one digest only. hex and fileHex each use an object of their own.
 */
#include "formats/archives/sha256.h"

#include <algorithm>
#include <bit>
#include <cstdio>
#include <memory>
#include <vector>

namespace vyr::formats {

// One constant for each round, fixed by the standard; a single changed bit would alter the
// digests.
static constexpr std::array<std::uint32_t, 64> kRounds{
    0x428a2f98, 0x71374491, 0xb5c0fbcf, 0xe9b5dba5, 0x3956c25b, 0x59f111f1, 0x923f82a4, 0xab1c5ed5,
    0xd807aa98, 0x12835b01, 0x243185be, 0x550c7dc3, 0x72be5d74, 0x80deb1fe, 0x9bdc06a7, 0xc19bf174,
    0xe49b69c1, 0xefbe4786, 0x0fc19dc6, 0x240ca1cc, 0x2de92c6f, 0x4a7484aa, 0x5cb0a9dc, 0x76f988da,
    0x983e5152, 0xa831c66d, 0xb00327c8, 0xbf597fc7, 0xc6e00bf3, 0xd5a79147, 0x06ca6351, 0x14292967,
    0x27b70a85, 0x2e1b2138, 0x4d2c6dfc, 0x53380d13, 0x650a7354, 0x766a0abb, 0x81c2c92e, 0x92722c85,
    0xa2bfe8a1, 0xa81a664b, 0xc24b8b70, 0xc76c51a3, 0xd192e819, 0xd6990624, 0xf40e3585, 0x106aa070,
    0x19a4c116, 0x1e376c08, 0x2748774c, 0x34b0bcb5, 0x391c0cb3, 0x4ed8aa4a, 0x5b9cca4f, 0x682e6ff3,
    0x748f82ee, 0x78a5636f, 0x84c87814, 0x8cc70208, 0x90befffa, 0xa4506ceb, 0xbef9a3f7, 0xc67178f2};

// Needs 64 readable bytes at the pointer.
void Sha256::block(const std::uint8_t* bytes) {
    std::array<std::uint32_t, 64> w;
    // Words are put together with the highest byte first, whatever the byte order of the computer.
    for (std::size_t i = 0; i < 16; ++i)
        w[i] = static_cast<std::uint32_t>(bytes[4 * i]) << 24 |
               static_cast<std::uint32_t>(bytes[4 * i + 1]) << 16 |
               static_cast<std::uint32_t>(bytes[4 * i + 2]) << 8 | bytes[4 * i + 3];
    // Each further word comes from those 16, 15, 7 and 2 places back, so they must be made in
    // ascending order.
    for (std::size_t i = 16; i < 64; ++i) {
        const std::uint32_t x = w[i - 15], y = w[i - 2];
        w[i] = w[i - 16] + (std::rotr(x, 7) ^ std::rotr(x, 18) ^ x >> 3) + w[i - 7] +
               (std::rotr(y, 17) ^ std::rotr(y, 19) ^ y >> 10);
    }
    // These are copies: state_ has to keep its old values for the addition at the end.
    auto [a, b, c, d, e, f, g, h] = state_;
    for (std::size_t i = 0; i < 64; ++i) {
        const std::uint32_t one = h + (std::rotr(e, 6) ^ std::rotr(e, 11) ^ std::rotr(e, 25)) +
                                  ((e & f) ^ (~e & g)) + kRounds[i] + w[i];
        const std::uint32_t two =
            (std::rotr(a, 2) ^ std::rotr(a, 13) ^ std::rotr(a, 22)) + ((a & b) ^ (a & c) ^ (b & c));
        // The order matters: each variable is overwritten only after its old value has moved on,
        // and e takes d before d changes.
        h = g, g = f, f = e, e = d + one;
        d = c, c = b, b = a, a = one + two;
    }
    const std::array<std::uint32_t, 8> added{a, b, c, d, e, f, g, h};
    for (std::size_t i = 0; i < 8; ++i) state_[i] += added[i];
}

void Sha256::update(std::span<const std::uint8_t> bytes) {
    total_ += bytes.size();
    // Bytes left from the last call come first, or the blocks would be out of order.
    if (buffered_ > 0) {
        const std::size_t taken = std::min(bytes.size(), buffer_.size() - buffered_);
        std::ranges::copy(bytes.first(taken), buffer_.begin() + static_cast<std::ptrdiff_t>(buffered_));
        buffered_ += taken;
        bytes = bytes.subspan(taken);
        if (buffered_ < buffer_.size()) return;
        block(buffer_.data());
    }
    // Whole blocks are taken straight from the input. Of 150 bytes with an empty buffer, two
    // blocks are mixed and 22 bytes kept.
    for (; bytes.size() >= buffer_.size(); bytes = bytes.subspan(buffer_.size())) block(bytes.data());
    std::ranges::copy(bytes, buffer_.begin());
    buffered_ = bytes.size();
}

std::array<std::uint8_t, 32> Sha256::finish() {
    // Taken before the padding, because update adds that to total_ too.
    const std::uint64_t bits = total_ * 8;
    std::array<std::uint8_t, 72> padding{0x80};
    // The count includes the 0x80 byte, and 8 bytes of length follow. With 3 bytes buffered it is
    // 53, filling one block; with 60 it is also 60, filling two. The most is 64, at 56 buffered,
    // which with the length needs all 72 bytes.
    const std::size_t zeros = (buffered_ < 56 ? 56 : 120) - buffered_;
    for (std::size_t i = 0; i < 8; ++i) padding[zeros + i] = static_cast<std::uint8_t>(bits >> (56 - 8 * i));
    update(std::span(padding).first(zeros + 8));

    std::array<std::uint8_t, 32> digest;
    for (std::size_t i = 0; i < digest.size(); ++i)
        digest[i] = static_cast<std::uint8_t>(state_[i / 4] >> (24 - 8 * (i % 4)));
    return digest;
}

std::string Sha256::finishHex() {
    std::string text;
    for (const std::uint8_t byte : finish()) {
        text += "0123456789abcdef"[byte >> 4];
        text += "0123456789abcdef"[byte & 15];
    }
    return text;
}

std::string Sha256::hex(std::span<const std::uint8_t> bytes) {
    Sha256 sum;
    sum.update(bytes);
    return sum.finishHex();
}

std::string Sha256::fileHex(const std::string& path) {
    // The pointer closes the file on each way out.
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen(path.c_str(), "rb"), std::fclose);
    if (!file) return {};
    Sha256 sum;
    // Reading in pieces of 1 MiB keeps memory use the same for files of any size.
    std::vector<std::uint8_t> piece(1 << 20);
    while (const std::size_t length = std::fread(piece.data(), 1, piece.size(), file.get()))
        sum.update(std::span(piece).first(length));
    // fread returns 0 at the end and on an error alike; without this test a file read in part
    // would yield a digest.
    return std::ferror(file.get()) ? std::string() : sum.finishHex();
}

} // namespace vyr::formats
