// Finds the pictures of one sprite file in another by their content.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace vyr::formats {
struct R16File;
} // namespace vyr::formats

namespace vyr::render {

using FrameHashes = std::vector<std::uint64_t>; // one per frame

std::uint64_t frameHash(const formats::R16File& file, std::size_t frame);
FrameHashes frameHashes(const formats::R16File& file);
// Of a file of the base game: read once per version of the file and kept. Empty when it cannot be read.
// Any thread.
const FrameHashes& baseHashes(const std::string& path);

// The base frame each frame stands for, or -1. A frame that moved is recognised only within a run of frames
// that moved together: single pictures are alike by chance.
struct SourceMap {
    std::vector<std::int32_t> source;
    std::int32_t newFrames = 0;
    std::int32_t movedFrames = 0;
};
SourceMap sourceMap(const FrameHashes& frames, const FrameHashes& base);

} // namespace vyr::render
