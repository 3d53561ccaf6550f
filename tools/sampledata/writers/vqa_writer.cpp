/*
 * Writes a film as nested chunks. Each picture is cut into blocks of 4 by 2 pixels; the different
 * ones go into a codebook, and a packed table says which block stands where. The sound due by the
 * end of a frame goes just before that frame. One encoder serves the whole film, because its state
 * must run on across the sound chunks.
 */
#include "sampledata/writers/vqa_writer.h"

#include "sampledata/writers/audio_writer.h"
#include "sampledata/writers/bytes_writer.h"

#include <algorithm>
#include <cstring>
#include <stdexcept>
#include <unordered_map>

namespace sampledata {

namespace {

constexpr int kBlockWidth = 4, kBlockHeight = 2;
constexpr std::size_t kMostBlocks = 0xf00; // higher numbers mean plain colours

// Sizes stand with their highest byte first; an odd chunk is followed by one more byte.
void chunk(ByteWriter& out, std::string_view name, std::span<const std::uint8_t> body) {
    out.text(name);
    for (const int shift : {24, 16, 8, 0}) out.u8(static_cast<unsigned>(body.size() >> shift));
    out.raw(body);
    if (body.size() % 2) out.u8(0);
}

// Runs of one value and plain stretches: the simplest that the decompressor takes.
std::vector<std::uint8_t> packed(std::span<const std::uint8_t> data) {
    ByteWriter out;
    std::size_t plain = 0, place = 0;
    // Writes the bytes waiting between plain and place, at most 63 to a command because the count
    // has six bits.
    const auto flush = [&] {
        while (plain < place) {
            const std::size_t count = std::min<std::size_t>(place - plain, 63);
            out.u8(0x80 | static_cast<unsigned>(count));
            out.raw(data.subspan(plain, count));
            plain += count;
        }
    };
    while (place < data.size()) {
        std::size_t run = 1;
        while (place + run < data.size() && data[place + run] == data[place] && run < 0xffff) ++run;
        // A run command takes 4 bytes, so shorter runs just wait with the plain ones. 1, 2 and six
        // 9s become 82 01 02, FE 06 00 09 and the closing 80, in hex.
        if (run < 5) {
            place += run;
            continue;
        }
        flush();
        out.u8(0xfe);
        out.u16(static_cast<unsigned>(run));
        out.u8(data[place]);
        place += run;
        // The run is written, so the next plain stretch starts behind it; otherwise flush would
        // write it again.
        plain = place;
    }
    flush();
    // A plain command with count 0 ends the data.
    out.u8(0x80);
    return std::move(out.bytes);
}

} // namespace

std::vector<std::uint8_t> vqaFile(const Film& film) {
    ByteWriter header;
    header.u16(2);
    header.u16(film.sound.empty() ? 0 : 1);
    header.u16(static_cast<unsigned>(film.frames));
    header.u16(static_cast<unsigned>(film.width));
    header.u16(static_cast<unsigned>(film.height));
    header.u8(kBlockWidth);
    header.u8(kBlockHeight);
    header.u8(static_cast<unsigned>(film.framesASecond));
    header.u8(1);
    header.u16(256);
    header.u16(kMostBlocks);
    header.fill(6);
    header.u16(film.sound.empty() ? 0 : static_cast<unsigned>(film.rate));
    header.u8(film.sound.empty() ? 0 : 1);
    header.u8(film.sound.empty() ? 0 : 16);
    header.fill(14);

    ByteWriter out;
    out.text("WVQA");
    chunk(out, "VQHD", header.bytes);
    ByteWriter index; // places of the frames, which nobody needs to play them in order
    index.fill(4 * static_cast<std::size_t>(film.frames));
    chunk(out, "FINF", index.bytes);

    // Only whole blocks are stored, so the width should divide by 4 and the height by 2.
    const int across = film.width / kBlockWidth, down = film.height / kBlockHeight;
    // The buffer lives through all frames: draw gets it with the previous picture still in it.
    std::vector<std::uint8_t> pixels(static_cast<std::size_t>(film.width * film.height));
    std::vector<std::uint8_t> table(static_cast<std::size_t>(2 * across * down));
    AdpcmEncoder encoder;
    std::size_t heard = 0;
    for (int frame = 0; frame < film.frames; ++frame) {
        film.draw(frame, pixels);
        ByteWriter codebook;
        std::unordered_map<std::uint64_t, int> numbers;
        for (int block = 0; block < across * down; ++block) {
            std::array<std::uint8_t, kBlockWidth * kBlockHeight> bytes;
            // The block's upper left pixel. At width 320 there are 80 blocks across, so block 81
            // starts at 1 * 2 * 320 + 1 * 4 = 644.
            const std::size_t corner = static_cast<std::size_t>(block / across * kBlockHeight * film.width +
                                                                block % across * kBlockWidth);
            for (std::size_t row = 0; row < kBlockHeight; ++row)
                std::memcpy(&bytes[row * kBlockWidth],
                            &pixels[corner + row * static_cast<std::size_t>(film.width)], kBlockWidth);
            std::uint64_t key;
            // A block's 8 pixels fill the key exactly; another block size would need another key.
            std::memcpy(&key, bytes.data(), sizeof key);
            // The size is taken before the insertion, so a new block's number is its place in the
            // codebook.
            const auto [found, isNew] = numbers.try_emplace(key, static_cast<int>(numbers.size()));
            if (isNew) codebook.raw(bytes);
            // Low bytes of all blocks come first, then all high ones, which gives packed longer
            // runs. Block number 300 is stored as 44 here and 1 in the second half.
            table[static_cast<std::size_t>(block)] = static_cast<std::uint8_t>(found->second);
            table[static_cast<std::size_t>(across * down + block)] =
                static_cast<std::uint8_t>(found->second >> 8);
        }
        if (numbers.size() > kMostBlocks)
            throw std::runtime_error("a film's picture has too many different blocks");

        ByteWriter body;
        // The codebook is built anew for each frame, so numbers mean nothing beyond their own
        // picture.
        chunk(body, "CBF0", codebook.bytes);
        if (frame == 0) {
            ByteWriter palette;
            for (const auto& colour : film.palette) palette.raw(colour);
            chunk(body, "CPL0", palette.bytes);
        }
        chunk(body, "VPTZ", packed(table));

        // Counts from the film's start, so rounding does not add up. It rounds down to an even
        // count to fill whole bytes: at rate 22050 and 10 frames a second, frame 0 takes 2204
        // samples and frame 1 goes on to 4410.
        const std::size_t until = std::min(
            film.sound.size(), static_cast<std::size_t>(film.rate) * static_cast<std::size_t>(frame + 1) /
                                   static_cast<std::size_t>(film.framesASecond) / 2 * 2);
        if (until > heard) {
            chunk(out, "SND2", encoder.encode(std::span(film.sound).subspan(heard, until - heard)));
            heard = until;
        }
        chunk(out, "VQFR", body.bytes);
    }
    ByteWriter file;
    // The outer chunk needs the length of everything inside, so it is written last.
    chunk(file, "FORM", out.bytes);
    return std::move(file.bytes);
}

} // namespace sampledata
