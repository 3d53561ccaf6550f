/*
 * Gives each frame of a sprite file a 64-bit hash of its content and finds the frames of one file
 * in another by these hashes. A loaded file is hashed frame by frame; for a base file, given by
 * path, the list is kept for the life of the process and shared between threads under one mutex.
 * The search then works on two hash lists alone and needs neither file.
 */
#include "render/sprites/frame_hashes.h"

#include "formats/data/r16_file.h"

#include <algorithm>
#include <exception>
#include <filesystem>
#include <format>
#include <map>
#include <mutex>
#include <span>
#include <system_error>
#include <tuple>
#include <unordered_map>
#include <utility>

namespace vyr::render {

namespace {

constexpr std::size_t kShortestRun = 8;
constexpr std::size_t kMostPlaces = 32; // per content; pictures that repeat often tell nothing

class Hash {
public:
    void add(std::uint8_t byte) { state = (state ^ byte) * 0x100000001b3; }
    void add(std::int32_t value) {
        for (int shift = 0; shift < 32; shift += 8)
            add(static_cast<std::uint8_t>(static_cast<std::uint32_t>(value) >> shift));
    }

    std::uint64_t state = 0x14650fb0739d0383;
};

std::size_t runLength(std::span<const std::uint64_t> a, std::span<const std::uint64_t> b) {
    return std::ranges::mismatch(a, b).in1 - a.begin();
}

} // namespace

std::uint64_t frameHash(const formats::R16File& file, std::size_t index) {
    const formats::R16Frame& frame = file.frames[index];
    Hash hash;
    hash.add(std::int32_t{frame.type});
    // A frame without a picture counts by its type alone, so two empty ones are equal whatever
    // place or palette they carry.
    if (frame.type == 0 || frame.width == 0 || frame.height == 0) return hash.state;
    for (const std::int32_t value :
         {frame.width, frame.height, frame.x, frame.y, frame.bits, frame.headerByte27, frame.headerByte26})
        hash.add(value);
    for (const std::uint8_t pixel : frame.pixels) hash.add(pixel);
    // The colours go in and not the palette's number, so a picture still matches when its palette
    // has another place in the other file.
    if (frame.bits == 8 && frame.palette >= 0 && frame.palette < std::ssize(file.palettes))
        for (const std::uint32_t colour : file.palettes[frame.palette])
            hash.add(static_cast<std::int32_t>(colour));
    return hash.state;
}

FrameHashes frameHashes(const formats::R16File& file) {
    FrameHashes hashes(file.frames.size());
    for (std::size_t i = 0; i < hashes.size(); i++) hashes[i] = frameHash(file, i);
    return hashes;
}

const FrameHashes& baseHashes(const std::string& path) {
    static std::mutex mutex;
    static std::map<std::string, FrameHashes> known;
    std::error_code ignored;
    const auto size = std::filesystem::file_size(path, ignored);
    const auto time = std::filesystem::last_write_time(path, ignored).time_since_epoch().count();
    const std::scoped_lock lock(mutex);
    // The lock is held during the read as well, so a second caller with the same key waits instead
    // of reading again. Map entries do not move and none is erased, which keeps the returned
    // reference valid. A failed read leaves its empty list under the key.
    const auto [entry, isNew] = known.try_emplace(std::format("{}|{}|{}", path, size, time));
    if (isNew) {
        try {
            entry->second = frameHashes(formats::loadR16(path, formats::R16Layout::Plain));
        } catch (const std::exception&) { // no base to compare with
        }
    }
    return entry->second;
}

SourceMap sourceMap(const FrameHashes& frames, const FrameHashes& base) {
    std::unordered_map<std::uint64_t, std::vector<std::size_t>> places;
    for (std::size_t i = 0; i < base.size(); i++) {
        auto& list = places[base[i]];
        if (list.size() < kMostPlaces) list.push_back(i);
    }

    SourceMap map;
    map.source.assign(frames.size(), -1);
    const auto inPlace = [&](std::size_t i) { return i < base.size() && frames[i] == base[i]; };
    // With 100 distinct base frames and 3 new ones put in at 10, frames 10 to 12 become new; frame
    // 13 finds place 10 and a run of 90, so 13 to 102 map to 10 to 99.
    for (std::size_t i = 0; i < frames.size();) {
        if (inPlace(i)) {
            map.source[i] = static_cast<std::int32_t>(i);
            i++;
            continue;
        }
        std::size_t start = 0, length = 0;
        if (const auto found = places.find(frames[i]); found != places.end())
            for (const std::size_t place : found->second) {
                const std::size_t run =
                    runLength(std::span(frames).subspan(i), std::span(base).subspan(place));
                if (run > length) std::tie(start, length) = std::pair(place, run);
            }
        if (length < kShortestRun) {
            map.newFrames++;
            i++;
            continue;
        }
        for (std::size_t k = 0; k < length; k++) {
            // Inside a moved run, a frame that also equals the base at its own number keeps that
            // number.
            const bool stayed = inPlace(i + k);
            map.source[i + k] = static_cast<std::int32_t>(stayed ? i + k : start + k);
            if (!stayed) map.movedFrames++;
        }
        i += length;
    }
    return map;
}

} // namespace vyr::render
