/*
 * Turns sound files held in memory into 16-bit samples. Both parsers walk a file chunk by chunk
 * and append to one clip: WAV chunks hold plain samples, AUD chunks hold four-bit codes that pass
 * through a running decoder state. The archive reads its directory once, keeps the file's bytes,
 * and hands the stretch of a named entry to the WAV parser on request. Malformed input ends in a
 * runtime_error, while a last chunk that is cut short gives the samples it still has.
 */
#include "formats/data/sound_file.h"

#include "formats/data/bytes.h"
#include "formats/data/files.h"
#include "formats/data/ima_steps.h"
#include "formats/text/text_tools.h"

#include <algorithm>
#include <array>
#include <format>
#include <stdexcept>
#include <utility>

namespace vyr::formats {

namespace {

void require(bool right, const char* error) {
    if (!right) throw std::runtime_error(error);
}

// A view and not a copy, so it lives no longer than the bytes under it. It is always four
// characters, which is why the format chunk is compared with a trailing space.
std::string_view word(ByteReader& reader) {
    return {reinterpret_cast<const char*>(reader.take(4).data()), 4};
}

void appendPcm(std::vector<std::int16_t>& samples, std::span<const std::uint8_t> bytes, int bits) {
    // Also catches a data chunk that comes before the format chunk, since the depth is then still
    // 0.
    require(bits == 8 || bits == 16, "WAV: unsupported bit depth");
    const std::size_t first = samples.size();
    // Grows the list instead of replacing it, so several data chunks join up. An odd last byte of
    // 16-bit data is dropped: 5 bytes make 2 samples.
    samples.resize(first + (bits == 8 ? bytes.size() : bytes.size() / 2));
    // Eight-bit samples are unsigned around 128: 0 becomes -32768, 128 becomes 0 and 255 becomes
    // 32512. Sixteen-bit ones have the low byte first.
    for (std::size_t i = first, at = 0; i < samples.size(); i++, at += static_cast<std::size_t>(bits / 8))
        samples[i] =
            static_cast<std::int16_t>(bits == 8 ? (bytes[at] - 128) * 256 : bytes[at] | bytes[at + 1] << 8);
}

} // namespace

// The code must be 0 to 15, as it indexes a table. Its low three bits add a whole, a half and a
// quarter step to a fixed eighth, and bit 8 makes the move downward. With a step of 16, code 5
// gives 2 + 16 + 4 = 22 and code 13 gives -22.
std::int16_t ImaAdpcmState::decode(int code) {
    const std::int32_t step = ima::kSteps[static_cast<std::size_t>(stepIndex)];
    std::int32_t difference = step >> 3;
    if (code & 4) difference += step;
    if (code & 2) difference += step >> 1;
    if (code & 1) difference += step >> 2;
    predictor = std::clamp(code & 8 ? predictor - difference : predictor + difference, -32768, 32767);
    // Changed only after the step was used, so it takes effect with the next sample. The limits
    // keep it inside the step table.
    stepIndex = std::clamp(stepIndex + ima::kStepChange[static_cast<std::size_t>(code)], 0, 88);
    return static_cast<std::int16_t>(predictor);
}

AudClip parseAud(std::span<const std::uint8_t> bytes) {
    ByteReader reader(bytes);
    AudClip clip;
    clip.rate = reader.u16();
    reader.skip(4);
    // The header counts bytes of decoded sound, two for each sample.
    const std::size_t length = reader.u32() / 2;
    const int flags = reader.u8(), compression = reader.u8();
    if (compression != 99 || (flags & 3) != 2)
        throw std::runtime_error(std::format("AUD: unsupported encoding (comp {})", compression));
    // A byte holds two codes, so the bytes left bound the memory however large the claimed length
    // is.
    clip.samples.reserve(std::min(length, 2 * reader.remaining()));
    // One state for the whole file: each chunk goes on from the last sample and step of the one
    // before.
    ImaAdpcmState state;
    while (reader.remaining() >= 8) {
        const std::size_t size = reader.u16();
        reader.skip(2);
        require(reader.u32() == 0xDEAF, "AUD: bad chunk magic");
        for (const std::uint8_t codes : reader.take(std::min(size, reader.remaining()))) {
            // The low half comes first. Both halves check the length, as an odd one ends in the
            // middle of a byte.
            if (clip.samples.size() < length) clip.samples.push_back(state.decode(codes & 15));
            if (clip.samples.size() < length) clip.samples.push_back(state.decode(codes >> 4));
        }
    }
    return clip;
}

AudClip loadAud(const std::string& path) {
    return parseAud(readFile(path));
}

AudClip parseWav(std::span<const std::uint8_t> bytes) {
    constexpr int kPcm = 1;
    ByteReader reader(bytes);
    require(word(reader) == "RIFF", "WAV: not RIFF");
    reader.skip(4);
    require(word(reader) == "WAVE", "WAV: not WAVE");
    AudClip clip;
    int bits = 0;
    while (reader.remaining() >= 8) {
        const std::string_view name = word(reader);
        const std::size_t size = reader.u32();
        const auto body = reader.take(std::min(size, reader.remaining()));
        if (name == "fmt ") {
            // A reader of its own stays within the chunk, and extra format bytes are passed over
            // with the body.
            ByteReader format(body);
            require(format.u16() == kPcm, "WAV: not PCM");
            clip.channels = format.u16();
            clip.rate = format.u32();
            format.skip(6);
            bits = format.u16();
            require(clip.channels == 1 || clip.channels == 2, "WAV: unsupported channel count");
        } else if (name == "data") {
            appendPcm(clip.samples, body, bits);
        }
        // Chunks start at even places, so an odd size is followed by a padding byte that the size
        // leaves out.
        if (size % 2 && reader.remaining() > 0) reader.skip(1);
    }
    require(clip.rate != 0, "WAV: no fmt chunk");
    return clip;
}

SoundArchive SoundArchive::parse(std::vector<std::uint8_t> file) {
    SoundArchive archive;
    // Moved in before the reader is made, so that the reader looks at the bytes the archive keeps.
    archive.bytes = std::move(file);
    ByteReader reader(archive.bytes);
    const std::size_t end = reader.u32();
    require(end <= archive.bytes.size(), "SOUND.RS: bad header size");
    while (reader.pos < end) {
        const auto rest = std::span(archive.bytes).subspan(reader.pos);
        const auto length = static_cast<std::size_t>(std::ranges::find(rest, 0) - rest.begin());
        const std::string name = fixedName(reader, length + 1);
        // Braces fix the order of the two reads: offset first, then size.
        const Entry entry{reader.u32(), reader.u32()};
        // Added in 64 bits, because two large 32-bit numbers could wrap round to a small sum.
        // clip() cuts out its stretch relying on this check.
        require(std::uint64_t{entry.offset} + entry.size <= archive.bytes.size(),
                "SOUND.RS: entry out of range");
        archive.entries.emplace(lowerCase(name), entry); // the first of equal names stays
    }
    return archive;
}

SoundArchive SoundArchive::load(const std::string& path) {
    return parse(readFile(path));
}

bool SoundArchive::contains(std::string_view name) const {
    return entries.contains(lowerCase(name));
}

AudClip SoundArchive::clip(std::string_view name) const {
    const auto found = entries.find(lowerCase(name));
    if (found == entries.end()) throw std::runtime_error("SOUND.RS: no entry " + std::string(name));
    return parseWav(std::span(bytes).subspan(found->second.offset, found->second.size));
}

} // namespace vyr::formats
