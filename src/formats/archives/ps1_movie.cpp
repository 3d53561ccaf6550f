/*
 * Walks a film's sectors in order and sorts them by their headers into picture chunks and sound.
 * open() looks ahead for the size and the sound's format but leaves the cursor at the first
 * sector, so nextFrame() meets the same sectors again. That call decodes sound into audio_ on its
 * way until the chunks of one picture are all there and drawn into pixels; takeAudio() then
 * empties what has piled up.
 */
#include "formats/archives/ps1_movie.h"

#include "formats/data/bytes.h"

#include <algorithm>
#include <utility>

namespace vyr::formats::ps1 {

static constexpr std::size_t kChunk = 2016, kChunkAt = 56;
static constexpr std::uint32_t kXaSector = 2336; // as the sizes of films count them
static constexpr std::uint32_t kSectorsLookedAt = 200;

static bool isVideo(std::span<const std::uint8_t> sector) {
    return u16At(sector, 24) == 0x0160 && u16At(sector, 26) == 0x8001;
}
static bool isAudio(std::span<const std::uint8_t> sector) {
    return sector[18] & 4;
}

bool StrDecoder::open(Disc& disc, const FatEntry& entry) {
    *this = {};
    disc_ = &disc;
    firstSector_ = disc.xaStart + entry.sector;
    sectors_ = entry.size / kXaSector;
    std::array<std::uint8_t, kRawSector> sector;
    // A silent film costs the whole look-ahead and keeps audioRate at 0.
    for (std::uint32_t i = 0; i < std::min(sectors_, kSectorsLookedAt) && (width == 0 || audioRate == 0);
         i++) {
        if (!disc.readRaw(firstSector_ + i, sector)) break;
        if (isVideo(sector)) {
            width = static_cast<std::int32_t>(u16At(sector, 40));
            height = static_cast<std::int32_t>(u16At(sector, 42));
        } else if (isAudio(sector) && audioRate == 0) {
            audioChannel_ = sector[17];
            stereo = sector[19] & 1;
            audioRate = sector[19] & 4 ? 18900 : 37800;
        }
    }
    if (width < 1 || width > 1024 || height < 1 || height > 1024) return false;
    pixels.assign(static_cast<std::size_t>(width) * static_cast<std::size_t>(height), 0xff000000);
    return true;
}

bool StrDecoder::nextFrame() {
    std::array<std::uint8_t, kRawSector> sector;
    while (disc_ && cursor_ < sectors_) {
        if (!disc_->readRaw(firstSector_ + cursor_++, sector)) return false;
        if (isVideo(sector)) {
            if (takeChunk(sector)) return true;
        } else if (isAudio(sector) && sector[17] == audioChannel_) {
            decodeXaSector(std::span(sector).subspan<24, kXaSectorSize>(), stereo, predictors_, audio_);
        }
    }
    return false;
}

bool StrDecoder::takeChunk(Sector sector) {
    const std::size_t index = u16At(sector, 28), count = u16At(sector, 30), size = u32At(sector, 36);
    const std::int64_t number = u32At(sector, 32);
    // A count of 0 fails here too, as no index is below it. The limit on size keeps first(size)
    // further down within frameData_.
    if (index >= count || size > count * kChunk) return false;
    if (number != frameNumber_) { // one that is still incomplete is dropped
        frameNumber_ = number;
        frameData_.assign(count * kChunk, 0);
        received_.assign(count, false);
        receivedCount_ = 0;
    }
    // A chunk that comes twice must not raise the count, or a picture with a gap would pass as
    // complete.
    if (count != received_.size() || received_[index]) return false;
    std::copy_n(sector.begin() + kChunkAt, kChunk,
                frameData_.begin() + static_cast<std::ptrdiff_t>(index * kChunk));
    received_[index] = true;
    if (++receivedCount_ < count) return false;
    decodeMdecFrame(std::span(frameData_).first(size), width, height, pixels);
    // No 32-bit number equals -1, so the next chunk starts afresh even if it repeats this number.
    frameNumber_ = -1;
    return true;
}

std::vector<std::int16_t> StrDecoder::takeAudio() {
    return std::exchange(audio_, {});
}

} // namespace vyr::formats::ps1
