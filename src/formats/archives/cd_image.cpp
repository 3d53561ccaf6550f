/*
 * Opens the image of a data CD and lists its files. Image::open() wraps the source so that it
 * reads as plain 2048-byte sectors, scans the volume descriptors from sector 16 on, and lets
 * walk() fill `entries` from the directory tree. The Joliet tree is tried first, and the primary
 * one serves when there is none or its walk fails. find() searches that list, and openFile() gives
 * a window on the same sectors, so it needs an image that open() has accepted.
 */
#include "formats/archives/cd_image.h"
#include "formats/data/bytes.h"
#include "formats/data/files.h"
#include "formats/text/folders.h"
#include "formats/text/text_tools.h"

#include <algorithm>
#include <array>
#include <filesystem>
#include <fstream>
#include <map>
#include <optional>
#include <utility>

namespace vyr::formats::iso9660 {

namespace fs = std::filesystem;

namespace {

constexpr std::uint64_t kSector = 2048, kRawSector = 2352;
constexpr std::array<std::uint8_t, 12> kSync{0, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 0};
// These bound the memory and time that an image can demand: 64 MiB for one directory and 512 MiB
// for all of them together.
constexpr std::uint64_t kLargestDirectory = 0x4000000, kAllDirectories = 0x20000000;
constexpr std::size_t kMostEntries = 200000;
constexpr int kDeepest = 32;

// The data of raw sectors, one after another.
class RawSectorSource : public ByteSource {
public:
    RawSectorSource(ByteSource& base, std::uint64_t dataOffset) : base_(base), dataOffset_(dataOffset) {}
    // An incomplete raw sector at the end does not count.
    std::uint64_t size() const override { return base_.size() / kRawSector * kSector; }
    bool read(std::uint64_t offset, std::span<std::uint8_t> to) override {
        if (offset > size() || to.size() > size() - offset) return false;
        while (!to.empty()) {
            const std::uint64_t within = offset % kSector;
            // A piece stops at the end of its sector's data, because the next sector's header lies
            // between the two in the file.
            const auto piece = to.first(std::min<std::uint64_t>(kSector - within, to.size()));
            // With a data offset of 16, offset 5000 is byte 904 of sector 2 and is read at 2 *
            // 2352 + 16 + 904 = 5624.
            if (!base_.read(offset / kSector * kRawSector + dataOffset_ + within, piece)) return false;
            offset += piece.size();
            to = to.subspan(piece.size());
        }
        return true;
    }

private:
    ByteSource& base_;
    std::uint64_t dataOffset_;
};

// Sector 16 holds the first volume descriptor, so what is found at its place in either layout
// tells the two apart. Null when neither fits.
std::unique_ptr<ByteSource> sectorsOf(ByteSource& source) {
    std::array<std::uint8_t, 6> cooked;
    if (source.read(16 * kSector, cooked) &&
        cooked == std::array<std::uint8_t, 6>{1, 'C', 'D', '0', '0', '1'})
        return std::make_unique<SubSource>(source, 0, source.size() / kSector * kSector);
    std::array<std::uint8_t, 24> raw;
    if (source.read(16 * kRawSector, raw) && std::ranges::equal(std::span(raw).first(12), kSync))
        return std::make_unique<RawSectorSource>(source, raw[15] == 2 ? 24 : 16);
    return nullptr;
}

// Joliet stores names as big-endian 16-bit units. 00 E9 becomes C3 A9, and an odd last byte is
// ignored.
std::string utf8(std::span<const std::uint8_t> ucs2) {
    std::string text;
    for (std::size_t i = 0; i + 1 < ucs2.size(); i += 2) {
        const int code = ucs2[i] << 8 | ucs2[i + 1];
        if (code < 0x80) {
            text += static_cast<char>(code);
        } else {
            if (code < 0x800) {
                text += static_cast<char>(0xc0 | code >> 6);
            } else {
                text += static_cast<char>(0xe0 | code >> 12);
                text += static_cast<char>(0x80 | (code >> 6 & 0x3f));
            }
            text += static_cast<char>(0x80 | (code & 0x3f));
        }
    }
    return text;
}

// Without its version; empty when it is no name for a file.
std::string cleanName(std::string name) {
    // "SETUP.EXE;1" becomes "SETUP.EXE" and "README.;1" becomes "README". A slash, colon or NUL in
    // what remains gives an empty name, and walk() skips that record.
    name.erase(std::min(name.find(';'), name.size()));
    while (name.ends_with('.')) name.pop_back();
    return name.find_first_of(std::string_view("/\\:\0", 4)) == std::string::npos ? name : std::string();
}

} // namespace

// The first FILE line with a usable name decides. Reading stops after about 1 MiB of lines, so a
// large file that is no sheet is not searched to its end.
std::string cueImageFile(const std::string& cuePath) {
    std::ifstream sheet(cuePath, std::ios::binary);
    std::string line;
    for (std::size_t length = 0; length < 0x100000 && std::getline(sheet, line); length += line.size()) {
        constexpr const char* blanks = " \t";
        if (line.starts_with("\xEF\xBB\xBF")) line.erase(0, 3); // some editors mark UTF-8 so
        line.erase(0, std::min(line.find_first_not_of(blanks), line.size()));
        if (line.ends_with('\r')) line.pop_back();
        // The keyword must be followed directly by a blank or a quote, so "FILES" does not count.
        if (lowerCase(line.substr(0, 4)) != "file" || line.find_first_of(" \t\"", 4) != 4) continue;
        line.erase(0, std::min(line.find_first_not_of(blanks, 4), line.size()));
        const bool quoted = line.starts_with('"');
        // A quoted name runs to the closing quote and may hold blanks, and without that quote the
        // line is skipped. A bare name ends at the first blank.
        const std::size_t end =
            quoted ? line.find('"', 1) : std::min(line.find_first_of(blanks), line.size());
        if (end == std::string::npos) continue;
        // `quoted` counts as 1 here and steps over the opening quote.
        const std::string name = line.substr(quoted, end - quoted);
        if (name.empty()) continue;
        const std::string folder = fs::path(cuePath).parent_path().string(),
                          beside = folder.empty() ? "." : folder, path = fs::path(folder) / name;
        std::string found = exists(path) ? path : findFileNoCase(beside, name);
        // It may lie beside the sheet now, whatever folder it was made in.
        if (found.empty()) found = findInFolder(beside, name.substr(name.find_last_of("/\\") + 1));
        // A path that was not found is still returned, so that open() can name it in its error.
        return found.empty() ? path : found;
    }
    return {};
}

// Until the file is known to open, this changes nothing but `error`, so an image opened earlier
// stays usable after a failure here.
bool Image::open(const std::string& path) {
    std::string image = path;
    if (lowerCase(fs::path(path).extension().string()) == ".cue") image = cueImageFile(path);
    if (image.empty()) {
        error = "the .cue names no image file";
        return false;
    }
    auto file = std::make_unique<FileSource>(image);
    if (!file->good()) {
        error = "cannot open " + image;
        return false;
    }
    return open(std::move(file));
}

bool Image::open(std::unique_ptr<ByteSource> source) {
    const auto fail = [&](const char* text) {
        error = text;
        return false;
    };
    sectors_.reset(); // it reads through the source
    source_ = std::move(source);
    entries.clear();
    volumeId.clear();
    error.clear();
    joliet = false;
    sectors_ = sectorsOf(*source_);
    if (!sectors_) return fail("not an ISO 9660 CD image");

    std::optional<Root> primary, longNames;
    std::array<std::uint8_t, kSector> sector;
    // The scan ends at the terminator (type 255), at a sector without the "CD001" mark, or at
    // sector 80 if neither turns up.
    for (std::uint32_t lba = 16; lba < 80 && readSector(lba, sector); lba++) {
        const std::string text(sector.begin(), sector.end());
        if (text.substr(1, 5) != "CD001" || sector[0] == 255) break;
        // The root's directory record starts at byte 156, so these are its bytes 2 and 10, the
        // same fields that walk() reads from other records.
        const Root root{u32At(sector, 158), u32At(sector, 166)};
        // These three escape sequences mark a supplementary descriptor as Joliet. Others of type 2
        // are passed over.
        const std::string escape = text.substr(88, 3);
        if (sector[0] == 1 && !primary) {
            primary = root;
            volumeId = text.substr(40, 32);
            // The field is padded at its end. If it is all padding, npos + 1 is 0 and the whole
            // text goes.
            volumeId.erase(volumeId.find_last_not_of(std::string_view(" \0", 2)) + 1);
        } else if (sector[0] == 2 && !longNames && (escape == "%/@" || escape == "%/C" || escape == "%/E")) {
            longNames = root;
        }
    }
    if (!primary) return fail("no ISO 9660 primary volume descriptor");
    directoryBytes_ = 0;
    // This must be set before the walk, which decodes names by it.
    joliet = longNames.has_value();
    if (joliet && walk(*longNames, "", 0)) return true;
    // A failed Joliet walk may leave some entries and an error behind, and both must go before the
    // second attempt.
    entries.clear();
    error.clear();
    directoryBytes_ = 0;
    joliet = false;
    return walk(*primary, "", 0);
}

// Lists one directory completely before entering its subfolders, so a folder's entry comes before
// those of its contents.
bool Image::walk(Root folder, const std::string& parent, int depth) {
    const auto fail = [&](const char* text) {
        error = text;
        return false;
    };
    // This also ends the descent when a folder leads back to one above it.
    if (depth > kDeepest) return fail("directory tree too deep");
    const std::uint64_t start = folder.extent * kSector;
    const std::uint64_t length = std::min<std::uint64_t>(folder.length, kLargestDirectory);
    if (length == 0 || start > sectors_->size() || length > sectors_->size() - start)
        return fail("cannot read a directory");
    // Folders may overlap, so that a small image lists the same records for ever.
    directoryBytes_ += length;
    if (directoryBytes_ > kAllDirectories) return fail("too many files");
    std::vector<std::uint8_t> data(length);
    if (!sectors_->read(start, data)) return fail("cannot read a directory");

    struct Seen {
        std::size_t entry;
        bool unfinished; // more of the same file follows
    };
    std::map<std::string, Seen> seen; // by path in lower case
    std::vector<std::pair<Root, std::string>> folders;
    for (std::size_t at = 0; at < data.size();) {
        const std::size_t size = data[at];
        if (size == 0) {
            // Records do not cross sectors, and a zero length means that the rest of this one is
            // padding: from 2000 the reading goes on at 2048.
            at = (at / kSector + 1) * kSector;
            continue;
        }
        // A record has 33 fixed bytes and a name of at least one. The size is tested first, so
        // that the name's length at byte 32 is known to lie inside the data.
        if (size < 34 || size > data.size() - at || data[at + 32] + std::size_t(33) > size)
            return fail("malformed directory record");
        const auto record = std::span(data).subspan(at, size);
        at += size;
        const auto bytes = record.subspan(33, record[32]);
        if (bytes.size() == 1 && bytes[0] <= 1) continue; // the folder itself and its parent
        const std::string name = cleanName(joliet ? utf8(bytes) : std::string(bytes.begin(), bytes.end()));
        if (name.empty()) continue;

        Entry entry{.path = parent.empty() ? name : parent + "/" + name,
                    .isDir = (record[25] & 2) != 0,
                    .extent = u32At(record, 2),
                    .size = u32At(record, 10)};
        // A file too large for one record is split over several, and all but the last carry this
        // flag.
        const bool unfinished = record[25] & 0x80;
        const auto [known, isNew] = seen.try_emplace(lowerCase(entry.path), Seen{entries.size(), unfinished});
        if (!isNew) {
            // Further parts add their size to the first entry, whose extent stays, so openFile()
            // reads them as one run. After the last part, more records of that name are ignored.
            if (known->second.unfinished) entries[known->second.entry].size += entry.size;
            known->second.unfinished = known->second.unfinished && unfinished;
            continue;
        }
        if (entries.size() >= kMostEntries) return fail("too many files");
        // A folder that starts where this one does would list the same records again, so it gets
        // an entry but is not entered.
        if (entry.isDir && entry.extent != folder.extent)
            folders.emplace_back(Root{entry.extent, static_cast<std::uint32_t>(entry.size)}, entry.path);
        entries.push_back(std::move(entry));
    }
    // Stops at the first folder that fails, with its message left in `error`.
    return std::ranges::all_of(folders, [&](const auto& f) { return walk(f.first, f.second, depth + 1); });
}

// "\Data\A.TXT" finds "data/a.txt". The pointer goes into `entries` and is valid until the next
// open().
const Entry* Image::find(std::string_view path) const {
    std::string wanted = lowerCase(path);
    std::ranges::replace(wanted, '\\', '/');
    wanted.erase(0, std::min(wanted.find_first_not_of('/'), wanted.size()));
    const auto found =
        std::ranges::find_if(entries, [&](const Entry& e) { return lowerCase(e.path) == wanted; });
    return found == entries.end() ? nullptr : &*found;
}

std::unique_ptr<ByteSource> Image::openFile(const Entry& entry) const {
    // The entry's range is not checked here. One that passes the end of the image shows up as a
    // failed read().
    return std::make_unique<SubSource>(*sectors_, entry.extent * kSector, entry.size);
}

bool Image::readSector(std::uint32_t lba, std::span<std::uint8_t, 2048> to) const {
    return sectors_ && sectors_->read(lba * kSector, to);
}

} // namespace vyr::formats::iso9660
