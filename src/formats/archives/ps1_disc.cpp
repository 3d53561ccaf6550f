/*
 * Opens a raw disc image, directly or through a cue sheet, and finds files in it. open() checks
 * the volume descriptor, reads the root directory and from that the table of the two archives; the
 * lookups and readMixFile depend on these lists. Every data read goes through readForm1, which
 * strips the raw sectors to their 2048 data bytes and returns less when the image ends, so callers
 * compare lengths.
 */
#include "formats/archives/ps1_disc.h"

#include "formats/archives/cd_image.h"
#include "formats/data/bytes.h"
#include "formats/text/text_tools.h"

#include <algorithm>
#include <array>
#include <filesystem>

namespace vyr::formats::ps1 {

static constexpr std::uint32_t kData = 2048, kDataOffset = 24; // of a sector
static constexpr std::uint32_t kLargestDirectory = 0x100000;
static constexpr std::size_t kFatEntrySize = 28;

static const FatEntry* findEntry(const std::vector<FatEntry>& fat, std::string_view name, bool xa) {
    const auto found = std::ranges::find_if(
        fat, [&](const FatEntry& entry) { return entry.xa == xa && sameNoCase(entry.name, name); });
    return found == fat.end() ? nullptr : &*found;
}

bool Disc::open(const std::string& imagePath) {
    const auto fail = [&](std::string text) {
        error = std::move(text);
        return false;
    };
    error.clear();
    dir.clear();
    fat.clear();
    mixStart = xaStart = sectorCount = 0;
    const bool isCue = sameNoCase(std::filesystem::path(imagePath).extension().string(), ".cue");
    path = isCue ? iso9660::cueImageFile(imagePath) : imagePath;
    if (path.empty()) return fail("no FILE line in " + imagePath);
    image_ = std::make_unique<FileSource>(path);
    if (!image_->good() || image_->size() < 20 * kRawSector) return fail("cannot open " + path);
    sectorCount =
        static_cast<std::uint32_t>(std::min<std::uint64_t>(image_->size() / kRawSector, UINT32_MAX));

    const auto volume = readForm1(16, kData);
    if (volume.size() < kData || !std::equal(volume.begin() + 1, volume.begin() + 6, "CD001"))
        return fail("not a MODE2/2352 ISO9660 image");
    // The root directory's record starts at byte 156 of the descriptor and its first sector at
    // 158. ISO 9660 stores each number in both byte orders, so the big-endian copy is skipped.
    ByteReader root(volume, 158);
    const std::uint32_t firstSector = root.u32();
    root.skip(4);
    readDirectory(firstSector, root.u32());
    readFat();
    return true;
}

void Disc::readDirectory(std::uint32_t firstSector, std::uint32_t length) {
    const auto data = readForm1(firstSector, std::min(length, kLargestDirectory));
    for (std::size_t at = 0; at < data.size();) {
        const std::size_t size = data[at];
        if (size == 0) {
            // Records do not cross sectors; a zero length means the rest of this one is padding.
            // From 2000 the walk goes on at 2048.
            at = (at / kData + 1) * kData;
            continue;
        }
        // A record has 33 fixed bytes and a name of at least one. A damaged one ends the walk, and
        // the entries found so far stay.
        if (size < 34 || size > data.size() - at || size < std::size_t(34) + data[at + 32]) return;
        ByteReader record(data, at + 2);
        DirEntry entry;
        entry.lba = record.u32();
        record.skip(4);
        entry.size = record.u32();
        record.skip(18);
        const auto name = record.take(record.u8());
        // Cuts the version, as in "NAME.EXT;1".
        entry.name.assign(name.begin(), std::ranges::find(name, ';'));
        at += size;
        if (name.size() < 2 && entry.name.size() == 1 && entry.name[0] >= 0 && entry.name[0] <= 1)
            continue; // the directory itself and its parent
        dir.push_back(std::move(entry));
    }
}

void Disc::readFat() {
    DirEntry mix, xa, table;
    if (find("DATA.MIX", mix)) mixStart = mix.lba;
    if (!find("DATA.FAT", table) || !find("DATA.XA", xa)) return;
    xaStart = xa.lba;
    const auto data = readForm1(table.lba, table.size);
    if (data.size() < 8) return;
    ByteReader reader(data);
    // Added in 64 bits so that two large counts cannot wrap.
    const std::uint64_t mixCount = reader.u32(), all = mixCount + reader.u32();
    while (fat.size() < all && reader.remaining() >= kFatEntrySize) {
        FatEntry entry;
        entry.name = fixedName(reader, 16);
        entry.sector = reader.u32();
        entry.size = reader.u32();
        // The table lists the entries of DATA.MIX first and those of DATA.XA behind them.
        entry.xa = fat.size() >= mixCount;
        reader.skip(4);
        fat.push_back(std::move(entry));
    }
}

bool Disc::find(std::string_view name, DirEntry& entry) const {
    const auto found =
        std::ranges::find_if(dir, [&](const DirEntry& one) { return sameNoCase(one.name, name); });
    if (found == dir.end()) return false;
    entry = *found;
    return true;
}

const FatEntry* Disc::xaEntry(std::string_view name) const {
    return findEntry(fat, name, true);
}
const FatEntry* Disc::mixEntry(std::string_view name) const {
    return findEntry(fat, name, false);
}

std::vector<std::uint8_t> Disc::readForm1(std::uint32_t firstSector, std::uint32_t byteCount) {
    std::vector<std::uint8_t> bytes; // grows with what the image really holds
    std::array<std::uint8_t, kRawSector> sector;
    // The 64-bit counter cannot wrap at the highest sector number.
    for (std::uint64_t at = firstSector; bytes.size() < byteCount && at < sectorCount; at++) {
        if (!readRaw(static_cast<std::uint32_t>(at), sector)) break;
        const std::size_t count = std::min<std::size_t>(kData, byteCount - bytes.size());
        bytes.insert(bytes.end(), sector.begin() + kDataOffset,
                     sector.begin() + kDataOffset + static_cast<std::ptrdiff_t>(count));
    }
    return bytes;
}

bool Disc::readRaw(std::uint32_t sector, std::span<std::uint8_t, kRawSector> to) {
    return image_ && sector < sectorCount && image_->read(std::uint64_t(sector) * kRawSector, to);
}

std::vector<std::uint8_t> Disc::readMixFile(std::string_view name) {
    const FatEntry* entry = mixEntry(name);
    // Sectors in the table count from the archive's start; a sum beyond 32 bits would wrap to some
    // other sector.
    if (!entry || mixStart == 0 || entry->sector > UINT32_MAX - mixStart) return {};
    auto bytes = readForm1(mixStart + entry->sector, entry->size);
    // A partly read file counts as missing.
    if (bytes.size() < entry->size) bytes.clear();
    return bytes;
}

} // namespace vyr::formats::ps1
