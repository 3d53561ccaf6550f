// VQA films, decoded one picture at a time.
#pragma once

#include "formats/data/sound_file.h"

#include <array>
#include <cstdint>
#include <istream>
#include <memory>
#include <span>
#include <string>
#include <vector>

namespace vyr::formats {

// Open a film, then call nextFrame until it returns false; the error text stays empty when the film just
// ended. Throws nothing of its own. One thread at a time.
class VqaDecoder {
public:
    bool open(const std::string& path);
    bool openMemory(std::span<const std::uint8_t> film); // keeps a copy
    bool nextFrame();
    std::vector<std::int16_t> takeAudio(); // what was heard up to here, channels taking turns

    std::string error;
    std::uint32_t frameCount = 0; // 0: until the film ends
    std::uint32_t framesRead = 0;
    std::uint32_t width = 0, height = 0;
    std::uint32_t fps = 15;
    std::uint32_t sampleRate = 0; // 0: silent
    std::uint32_t channels = 0;
    std::vector<std::uint32_t> pixels; // 0xAARRGGBB; stays in its place for the whole film

private:
    using Bytes = std::span<const std::uint8_t>;

    bool startStream(std::unique_ptr<std::istream> film);
    bool readStart();
    bool fail(std::string text);
    bool readChunkHeader(std::uint32_t& name, std::uint32_t& size);
    bool readBytes(std::vector<std::uint8_t>& bytes, std::uint32_t size);
    void skipBytes(std::uint64_t count);

    bool handleFrame(Bytes body);
    void handleAudio(bool compressed, Bytes body);
    void setPalette(Bytes colours);
    void drawPalettized(Bytes table);
    void drawHicolor(Bytes table);
    void putBlock(std::uint32_t block, std::uint32_t entry);
    std::uint32_t* blockStart(std::uint32_t block);

    bool hicolor() const { return colours == 0 || (flags & 0x10) != 0; }
    std::uint32_t entrySize() const { return blockWidth * blockHeight * (hicolor() ? 2 : 1); }
    std::uint32_t blockCount() const { return width / blockWidth * (height / blockHeight); }

    std::unique_ptr<std::istream> stream;
    std::uint64_t remaining = 0; // bytes of the stream not read yet
    std::uint32_t version = 0, flags = 0, colours = 0, bits = 0;
    std::uint32_t blockWidth = 0, blockHeight = 0, maxBlocks = 0, partsPerCodebook = 0;
    std::vector<std::uint8_t> chunk;
    std::vector<std::uint8_t> codebook, pendingParts, paletteBytes, blockTable;
    std::uint32_t pendingCount = 0;
    std::array<std::uint32_t, 256> palette{};
    std::vector<std::int16_t> audio;
    ImaAdpcmState left, right;
};

// The packing of the parts of a film. False for a damaged stream.
bool decompressFormat80(std::span<const std::uint8_t> source, std::vector<std::uint8_t>& output,
                        std::size_t expectedSize, bool relativeOffsets);

} // namespace vyr::formats
