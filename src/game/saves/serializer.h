// Little-endian bytes for everything that is stored or sent: saves, orders, replays, network messages.
#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace vyr::game {

// Thrown by every reader of stored or received records.
struct SaveError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// Appends to `buf`. To reuse the memory, clear `buf` and write again.
struct SaveWriter {
    std::vector<std::uint8_t> buf;

    void u8(std::uint8_t v) { buf.push_back(v); }
    void u16(std::uint16_t v) { append(v); }
    void u32(std::uint32_t v) { append(v); }
    void u64(std::uint64_t v) { append(v); }
    void f32(float v) { append(std::bit_cast<std::uint32_t>(v)); }
    // Room for further bytes, to be filled at once.
    std::uint8_t* extend(std::size_t size) {
        const std::size_t at = buf.size();
        buf.resize(at + size);
        return buf.data() + at;
    }
    void bytes(const void* data, std::size_t size) {
        const auto* from = static_cast<const std::uint8_t*>(data);
        if (size) buf.insert(buf.end(), from, from + size);
    }
    void str(std::string_view text) {
        u32(static_cast<std::uint32_t>(text.size()));
        bytes(text.data(), text.size());
    }

private:
    template<class Value> void append(Value v) {
        if constexpr (std::endian::native == std::endian::big) v = std::byteswap(v);
        std::memcpy(extend(sizeof v), &v, sizeof v);
    }
};

// Reads what a SaveWriter wrote. Each read throws when fewer bytes are left than it needs.
struct SaveReader {
    const std::uint8_t* data = nullptr;
    std::size_t size = 0;
    std::size_t pos = 0;

    SaveReader() = default;
    explicit SaveReader(std::span<const std::uint8_t> from) : data(from.data()), size(from.size()) {}

    std::size_t left() const { return size - pos; }

    std::uint8_t u8() { return value<std::uint8_t>(); }
    std::uint16_t u16() { return value<std::uint16_t>(); }
    std::uint32_t u32() { return value<std::uint32_t>(); }
    std::uint64_t u64() { return value<std::uint64_t>(); }
    float f32() { return std::bit_cast<float>(u32()); }
    void bytes(void* to, std::size_t count) {
        const auto from = take(count);
        if (count) std::memcpy(to, from.data(), count);
    }
    std::string str() {
        const auto text = take(u32());
        return {text.begin(), text.end()};
    }
    std::span<const std::uint8_t> take(std::size_t count) {
        if (left() < count) throw SaveError("save file truncated");
        const std::span taken(data + pos, count);
        pos += count;
        return taken;
    }

private:
    template<class Value> Value value() {
        Value v;
        std::memcpy(&v, take(sizeof v).data(), sizeof v);
        if constexpr (std::endian::native == std::endian::big) v = std::byteswap(v);
        return v;
    }
};

// FNV-1a, 64 bits. Most bytes of a world are zero: four or eight such take one multiplication.
inline std::uint64_t fnv1a64(std::span<const std::uint8_t> bytes) {
    constexpr std::uint64_t kPrime = 0x100000001b3, kPrime4 = kPrime * kPrime * kPrime * kPrime;
    std::uint64_t hash = 0xcbf29ce484222325;
    const auto add = [&hash](const std::uint8_t* from, std::size_t count) {
        for (std::size_t i = 0; i < count; ++i) hash = (hash ^ from[i]) * kPrime;
    };
    const std::uint8_t* next = bytes.data();
    std::size_t left = bytes.size();
    for (; left >= 8; next += 8, left -= 8) {
        std::uint32_t halves[2];
        std::memcpy(halves, next, sizeof halves);
        if ((halves[0] | halves[1]) == 0) {
            hash *= kPrime4 * kPrime4;
            continue;
        }
        for (int i = 0; i < 2; ++i) {
            if (halves[i] == 0)
                hash *= kPrime4;
            else
                add(next + 4 * i, 4);
        }
    }
    add(next, left);
    return hash;
}

} // namespace vyr::game
