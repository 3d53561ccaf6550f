/*
 * Decodes VQA movies, which are built of named chunks, into 32-bit pixels and 16-bit sound. open
 * and openMemory both lead to startStream, where readStart checks the header and resets the state;
 * after that, nextFrame reads chunks until a picture is complete. handleFrame updates codebook and
 * palette, then draws through drawPalettized or drawHicolor, which copy codebook entries with
 * putBlock. A picture builds on the one before, since blocks may be left as they were. Sound met
 * on the way gathers in audio until takeAudio fetches it.
 */
#include "formats/data/vqa.h"

#include "formats/data/bytes.h"

#include <algorithm>
#include <cstring>
#include <format>
#include <fstream>
#include <sstream>
#include <string_view>
#include <utility>

namespace vyr::formats {

namespace {

constexpr std::uint32_t kOpaque = 0xff000000;
// Limits the bytes of a full codebook, as worked out from the header.
constexpr std::uint64_t kLargestCodebook = 64 << 20;

// Chunk names and sizes have their highest byte first.
std::uint32_t bigEndian(const std::uint8_t* bytes) {
    // The first byte is widened before the shift, because 24 places could overflow a signed int.
    return std::uint32_t{bytes[0]} << 24 | bytes[1] << 16 | bytes[2] << 8 | bytes[3];
}
// Being constexpr, it can serve in case labels. The last letter ends up in the lowest byte, where
// handleFrame looks for the Z.
constexpr std::uint32_t tag(std::string_view name) {
    std::uint32_t value = 0;
    for (const char letter : name) value = value << 8 | static_cast<std::uint8_t>(letter);
    return value;
}

std::uint32_t hicolorPixel(const std::uint8_t* bytes) {
    const std::uint32_t value = bytes[0] | bytes[1] << 8;
    const auto widen = [value](int shift) {
        // Repeating the top three bits below the five stretches the range fully: 31 becomes 255,
        // 16 becomes 132 and 0 stays 0.
        const std::uint32_t channel = value >> shift & 31;
        return channel << 3 | channel >> 2;
    };
    return kOpaque | widen(10) << 16 | widen(5) << 8 | widen(0);
}

// The packed kinds of a chunk end in Z; a zero in front says how its copies are meant.
bool unpack(std::span<const std::uint8_t> payload, bool packed, std::vector<std::uint8_t>& output,
            std::size_t expectedSize) {
    if (!packed) {
        // Plain data longer than expected is cut. Shorter data is not filled up, so the output may
        // be smaller than expectedSize.
        payload = payload.first(std::min(payload.size(), expectedSize));
        output.assign(payload.begin(), payload.end());
        return true;
    }
    const bool relative = !payload.empty() && payload[0] == 0;
    return decompressFormat80(payload.subspan(relative ? 1 : 0), output, expectedSize, relative);
}

} // namespace

// Unpacks a run of commands that copy earlier output, copy bytes from the source or repeat one
// byte. The output gets its full size at the start and is trimmed to what was written. Decoding
// ends at command 0x80, at the end of the source or when the output is full, and each of these
// counts as success. False means that a command lacks its operands or copies from where nothing
// has been written yet.
bool decompressFormat80(std::span<const std::uint8_t> source, std::vector<std::uint8_t>& output,
                        std::size_t expectedSize, bool relativeOffsets) {
    output.assign(source.empty() ? 0 : expectedSize, 0);
    const std::uint8_t *in = source.data(), *const end = in + source.size();
    std::uint8_t* const out = output.data();
    std::size_t done = 0;
    // Bytes may be copied that this very copy has just written, which repeats them.
    const auto copy = [&](std::size_t from, std::size_t count) {
        if (from >= done) return false;
        // Goes byte by byte on purpose: with from one behind done, the last byte is repeated count
        // times, which a block copy would not do.
        for (count = std::min(count, output.size() - done); count > 0; count--) out[done++] = out[from++];
        return true;
    };
    const auto copyFar = [&](std::size_t offset, std::size_t count) {
        if (!relativeOffsets) return copy(offset, count);
        // A relative offset counts back from the write position, an absolute one from the start of
        // the output. The comparison comes first, as the subtraction would wrap for an offset
        // beyond done.
        return offset <= done && copy(done - offset, count);
    };
    const auto word = [](const std::uint8_t* bytes) {
        return static_cast<std::size_t>(bytes[0] | bytes[1] << 8);
    };

    while (in < end && done < output.size()) {
        const std::size_t command = *in++;
        const auto left = static_cast<std::size_t>(end - in);
        if (command == 0x80) break;
        if (command < 0x80) {
            if (left < 1) return false;
            // Three bits of length and twelve of distance: the bytes 0x12 0x05 copy 1 + 3 = 4
            // bytes from 0x205 = 517 back.
            const std::size_t distance = (command & 15) << 8 | *in++;
            if (distance > done || !copy(done - distance, (command >> 4) + 3)) return false;
        } else if (command < 0xc0) {
            const std::size_t count = command & 0x3f;
            if (left < count) return false;
            // Only what fits is stored, though the source still moves on by the whole count.
            const std::size_t kept = std::min(count, output.size() - done);
            std::memcpy(out + done, in, kept);
            done += kept;
            in += count;
        } else if (command < 0xfe) {
            // 0xc0 copies 3 bytes and 0xfd copies 64; the two highest commands have meanings of
            // their own.
            if (left < 2 || !copyFar(word(in), (command & 0x3f) + 3)) return false;
            in += 2;
        } else if (command == 0xfe) {
            if (left < 3) return false;
            // A fill: two bytes of length, low byte first, then the value to repeat.
            const std::size_t count = std::min(word(in), output.size() - done);
            std::memset(out + done, in[2], count);
            done += count;
            in += 3;
        } else {
            // The long copy has its length in front of its offset.
            if (left < 4 || !copyFar(word(in + 2), word(in))) return false;
            in += 4;
        }
    }
    output.resize(done);
    return true;
}

// Returns false so that a caller can note the reason and give up in one statement.
bool VqaDecoder::fail(std::string text) {
    error = std::move(text);
    return false;
}

bool VqaDecoder::open(const std::string& path) {
    auto file = std::make_unique<std::ifstream>(path, std::ios::binary);
    if (!*file) return fail("cannot open " + path);
    return startStream(std::move(file));
}

bool VqaDecoder::openMemory(std::span<const std::uint8_t> film) {
    // The stream gets its own copy of the film, so the caller's bytes need not outlive this call.
    return startStream(std::make_unique<std::istringstream>(std::string(film.begin(), film.end())));
}

bool VqaDecoder::startStream(std::unique_ptr<std::istream> film) {
    // readStart works on the member, so the stream has to be in place first.
    stream = std::move(film);
    if (readStart()) return true;
    stream.reset(); // there is nothing to go on with
    return false;
}

bool VqaDecoder::readStart() {
    stream->seekg(0, std::ios::end);
    // remaining holds the number of bytes behind the read position. Reads and skips lower it, and
    // chunk sizes are checked against it. A failed tellg gives -1, which is treated as an empty
    // film.
    remaining = static_cast<std::uint64_t>(std::max<std::streamoff>(stream->tellg(), 0));
    stream->seekg(0);

    std::uint32_t name = 0, size = 0;
    if (!readChunkHeader(name, size) || name != tag("FORM") || !readBytes(chunk, 4) ||
        bigEndian(chunk.data()) != tag("WVQA"))
        return fail("not a VQA movie");
    // The fields taken below end at byte 28 of the header chunk, well within the 42 asked for
    // here.
    if (!readChunkHeader(name, size) || name != tag("VQHD") || size < 42 || !readBytes(chunk, size))
        return fail("VQA: missing VQHD");

    ByteReader header(chunk);
    version = header.u16();
    flags = header.u16();
    frameCount = header.u16();
    width = header.u16();
    height = header.u16();
    blockWidth = header.u8();
    blockHeight = header.u8();
    fps = header.u8();
    partsPerCodebook = header.u8();
    colours = header.u16();
    maxBlocks = header.u16();
    header.skip(6);
    sampleRate = header.u16();
    channels = std::clamp<std::uint32_t>(header.u8(), 1, 2);
    bits = header.u8();
    // Zero in the header stands for a default: 15 frames a second, and 65535 blocks for the
    // codebook.
    if (fps == 0) fps = 15;
    if (maxBlocks == 0) maxBlocks = 65535;
    // Without the lowest flag the film has no sound. A rate of zero makes handleAudio drop what
    // comes anyway.
    if (!(flags & 1)) sampleRate = 0;

    constexpr std::uint32_t largestSide = 4096;
    // The tests for zero must stand before the remainders, which would divide by zero. Blocks have
    // to fill the picture exactly, since blockStart counts on whole rows and columns of them. The
    // 64-bit product cannot overflow before it is compared.
    if (width == 0 || height == 0 || blockWidth == 0 || blockHeight == 0 || width % blockWidth != 0 ||
        height % blockHeight != 0 || width > largestSide || height > largestSide ||
        std::uint64_t{entrySize()} * maxBlocks > kLargestCodebook)
        return fail("VQA: bad dimensions");

    // From here on the state is reset, so one decoder can open several films in turn. The picture
    // starts as opaque black.
    pixels.assign(std::size_t{width} * height, kOpaque);
    palette.fill(kOpaque);
    codebook.clear();
    pendingParts.clear();
    pendingCount = framesRead = 0;
    left = right = {};
    audio.clear();
    error.clear();
    return true;
}

bool VqaDecoder::readChunkHeader(std::uint32_t& name, std::uint32_t& size) {
    std::array<std::uint8_t, 8> header;
    // Fewer than eight bytes left is the usual end of a film, so no error text is set here.
    if (remaining < header.size() || !stream->read(reinterpret_cast<char*>(header.data()), header.size()))
        return false;
    remaining -= header.size();
    name = bigEndian(header.data());
    size = bigEndian(header.data() + 4);
    return true;
}

bool VqaDecoder::readBytes(std::vector<std::uint8_t>& bytes, std::uint32_t size) {
    if (size > remaining) return false; // before any memory is taken for it
    bytes.resize(size);
    if (!stream->read(reinterpret_cast<char*>(bytes.data()), size)) return false;
    remaining -= size;
    // Chunks start at even positions, so an odd size is followed by a byte of padding. It may be
    // absent at the very end, as skipBytes goes no further than the film.
    if (size % 2) skipBytes(1);
    return true;
}

void VqaDecoder::skipBytes(std::uint64_t count) {
    count = std::min(count, remaining);
    stream->seekg(static_cast<std::streamoff>(count), std::ios::cur);
    remaining -= count;
}

// Returns true after each picture. False means the end or a failure: damaged frame chunks leave a
// text in error, while reaching the end leaves none.
bool VqaDecoder::nextFrame() {
    // A frame count of zero in the header sets no limit; the film then runs until its chunks end.
    if (!stream || (frameCount != 0 && framesRead >= frameCount)) return false;
    std::uint32_t name = 0, size = 0;
    while (readChunkHeader(name, size)) {
        if (name == tag("VQFR")) {
            if (!readBytes(chunk, size) || !handleFrame(chunk))
                return fail(std::format("VQA: bad frame {}", framesRead));
            framesRead++;
            return true;
        }
        // Such a chunk goes through the same handling but does not count as a frame, so the loop
        // reads on.
        if (name == tag("VQFL")) {
            if (!readBytes(chunk, size) || !handleFrame(chunk)) return fail("VQA: bad VQFL");
        } else if (name == tag("SND0") || name == tag("SND2")) {
            if (!readBytes(chunk, size)) return false;
            handleAudio(name == tag("SND2"), chunk);
        } else {
            // Added up in 64 bits, since the largest odd size plus its padding would wrap to zero
            // in 32.
            skipBytes(std::uint64_t{size} + size % 2);
        }
    }
    return false;
}

std::vector<std::int16_t> VqaDecoder::takeAudio() {
    // Leaves the member empty, so that a sample is handed out once.
    return std::exchange(audio, {});
}

// Goes through the parts of a frame and draws at the end. False means that a part is longer than
// the data left or does not unpack.
bool VqaDecoder::handleFrame(Bytes body) {
    const std::size_t codebookSize = std::size_t{entrySize()} * maxBlocks;
    Bytes table;
    std::uint32_t tableName = 0;
    while (body.size() >= 8) {
        const std::uint32_t name = bigEndian(body.data()), size = bigEndian(body.data() + 4);
        body = body.subspan(8);
        if (size > body.size()) return false;
        const Bytes payload = body.first(size);
        // The padding behind an odd part is passed over too, but the last part may lack it.
        body = body.subspan(std::min<std::size_t>(std::size_t{size} + size % 2, body.size()));

        const bool packed = (name & 0xff) == 'Z';
        switch (name) {
        case tag("CBF0"):
        case tag("CBFZ"):
            if (!unpack(payload, packed, codebook, codebookSize)) return false;
            break;
        case tag("CBP0"):
        case tag("CBPZ"):
            // The pieces are joined still packed and unpacked once, when partsPerCodebook of them
            // have come, whichever frames they came in. With 8 parts, seven calls only collect,
            // and the eighth replaces the codebook.
            pendingParts.insert(pendingParts.end(), payload.begin(), payload.end());
            if (++pendingCount < partsPerCodebook) break;
            pendingCount = 0;
            // exchange empties the collection for the next codebook, while its old content lives
            // on as a temporary until unpack returns.
            if (!unpack(std::exchange(pendingParts, {}), packed, codebook, codebookSize)) return false;
            break;
        case tag("CPL0"):
        case tag("CPLZ"):
            // 768 bytes are 256 colours of three bytes.
            if (!unpack(payload, packed, paletteBytes, 768)) return false;
            setPalette(paletteBytes);
            break;
        case tag("VPT0"):
        case tag("VPTZ"):
        case tag("VPTR"):
        case tag("VPRZ"):
            // Only remembered for now: a palette standing behind the table in the same frame must
            // take effect before the blocks are drawn.
            table = payload;
            tableName = name;
            break;
        default: break;
        }
    }
    // A frame without a table is valid and leaves the picture as it is.
    if (tableName == 0) return true;
    const bool opcodes = tableName == tag("VPTR") || tableName == tag("VPRZ");
    // The size given is an upper limit; blockTable shrinks to what really comes out.
    if (!unpack(table, (tableName & 0xff) == 'Z', blockTable, std::size_t{blockCount()} * 4 + 65536))
        return false;
    // The table's name can ask for opcodes in a film with a palette as well. putBlock decides by
    // itself how an entry's pixels are stored.
    if (opcodes || hicolor()) {
        drawHicolor(blockTable);
    } else {
        drawPalettized(blockTable);
    }
    return true;
}

void VqaDecoder::setPalette(Bytes colourBytes) {
    const std::size_t count = colourBytes.size() / 3;
    const Bytes used = colourBytes.first(count * 3);
    // If no byte reaches 64, the channels are taken as six bits wide and stretched: 63 becomes 252
    // | 3 = 255. Otherwise they are used as they are.
    const bool sixBits = std::ranges::all_of(used, [](std::uint8_t byte) { return byte < 64; });
    const auto widen = [sixBits](std::uint32_t x) { return sixBits ? x << 2 | x >> 4 : x; };
    for (std::size_t i = 0; i < count; i++)
        palette[i] =
            kOpaque | widen(used[3 * i]) << 16 | widen(used[3 * i + 1]) << 8 | widen(used[3 * i + 2]);
}

void VqaDecoder::putBlock(std::uint32_t block, std::uint32_t entry) {
    const std::size_t size = entrySize(), start = entry * size;
    // An entry beyond the codebook draws nothing, and the block keeps its earlier pixels.
    if (start + size > codebook.size()) return;
    const std::uint8_t* source = codebook.data() + start;
    std::uint32_t* row = blockStart(block);
    const bool wide = hicolor();
    // An entry holds its pixels row by row without gaps, so source simply runs on while row jumps
    // a whole picture line.
    for (std::uint32_t y = 0; y < blockHeight; y++, row += width)
        for (std::uint32_t x = 0; x < blockWidth; x++, source += wide ? 2 : 1)
            row[x] = wide ? hicolorPixel(source) : palette[*source];
}

std::uint32_t* VqaDecoder::blockStart(std::uint32_t block) {
    const std::uint32_t across = width / blockWidth;
    // With a width of 320 and blocks of 4 by 2 there are 80 across. Block 83 is the fourth in the
    // second row and starts at pixel 1 * 2 * 320 + 3 * 4 = 652. The block must be below
    // blockCount().
    return &pixels[std::size_t{block / across} * blockHeight * width + block % across * blockWidth];
}

// The low bytes of all blocks' entries, then their high bytes.
void VqaDecoder::drawPalettized(Bytes table) {
    // This high byte marks a block of a single colour. Its low byte is then a palette index and
    // not part of an entry number.
    const std::uint32_t count = blockCount(), plainColour = version == 1 ? 0xff : 0x0f;
    if (table.size() < std::size_t{count} * 2) return;
    for (std::uint32_t block = 0; block < count; block++) {
        const std::uint32_t low = table[block], high = table[count + block];
        if (high != plainColour) {
            // A high byte of 2 and a low byte of 0x10 select entry 0x210 = 528.
            putBlock(block, high << 8 | low);
            continue;
        }
        std::uint32_t* row = blockStart(block);
        for (std::uint32_t y = 0; y < blockHeight; y++, row += width)
            std::fill_n(row, blockWidth, palette[low]);
    }
}

// Words of an opcode and an entry, which draw from one block to the next.
void VqaDecoder::drawHicolor(Bytes table) {
    const std::uint32_t count = blockCount();
    std::uint32_t block = 0;
    std::size_t at = 0;
    const auto draw = [&](std::uint32_t entry, std::uint32_t times) {
        // Stops at the last block, so a run that is too long cannot write past the picture.
        for (; times > 0 && block < count; times--) putBlock(block++, entry);
    };
    while (block < count && at + 2 <= table.size()) {
        const std::uint32_t word = table[at] | table[at + 1] << 8;
        // The top three bits are the opcode; the other 13 are either one entry, or a run length
        // above an 8-bit entry. 0x2305 has opcode 1, run 3 * 2 + 2 = 8 and entry 5, so it draws
        // entry 5 into eight blocks.
        const std::uint32_t entry = word & 0x1fff, low = word & 0xff, run = (word >> 8 & 0x1f) * 2 + 2;
        at += 2;
        switch (word >> 13) {
        // Skipped blocks keep what the previous picture showed.
        case 0: block += entry; break;
        case 1: draw(low, run); break;
        case 2:
            // One block from the word itself, then one for each following byte, as many as run
            // says.
            draw(low, 1);
            for (std::uint32_t i = 0; i < run && block < count && at < table.size(); i++)
                draw(table[at++], 1);
            break;
        case 3: draw(entry, 1); break;
        case 5:
            if (at == table.size()) return;
            // The number of repeats is in a byte of its own behind the word.
            draw(entry, table[at++]);
            break;
        default: return;
        }
    }
}

void VqaDecoder::handleAudio(bool compressed, Bytes body) {
    if (sampleRate == 0) return;
    if (!compressed) {
        const std::size_t width16 = bits == 16 ? 2 : 1;
        // Plain samples keep their order, so stereo stays interleaved. Eight-bit samples are
        // unsigned with 128 as silence: 0 becomes -32768 and 255 becomes 32512.
        for (std::size_t i = 0; i + width16 <= body.size(); i += width16)
            audio.push_back(
                static_cast<std::int16_t>(bits == 16 ? body[i] | body[i + 1] << 8 : (body[i] - 128) * 256));
    } else if (channels == 1) {
        for (const std::uint8_t codes : body) {
            // Each byte holds two codes, the low half first. The decoder's state is not reset
            // between chunks, only in readStart, because the sound runs on.
            audio.push_back(left.decode(codes & 15));
            audio.push_back(left.decode(codes >> 4));
        }
    } else {
        // In stereo the first half of the chunk belongs to the left channel and the second to the
        // right. The output alternates between them, left first, and an odd last byte is left out.
        const std::size_t half = body.size() / 2;
        for (std::size_t i = 0; i < half; i++) {
            audio.push_back(left.decode(body[i] & 15));
            audio.push_back(right.decode(body[half + i] & 15));
            audio.push_back(left.decode(body[i] >> 4));
            audio.push_back(right.decode(body[half + i] >> 4));
        }
    }
}

} // namespace vyr::formats
