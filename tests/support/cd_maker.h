// Makes images of CDs and the archives on them for tests.
#pragma once

#include "support/implode.h"
#include "support/little.h"

#include <algorithm>
#include <cstdint>
#include <map>
#include <string>
#include <utility>
#include <vector>

namespace vyr::test {

// Bytes of content in a sector. Everything below is placed in multiples of it.
inline constexpr std::size_t kCdSector = 2048;

// Also cuts: a text longer than the length loses its end, which keeps fixed fields at their size.
inline std::string padded(std::string text, std::size_t length, char with = '\0') {
    text.resize(length, with);
    return text;
}

// Input for a disc or a setup archive. Without data the file is empty.
struct CdFile {
    std::string path; // with "/"
    std::string data{};
};

// One tree of directories, in either spelling of names.
class CdTree {
public:
    // The flag changes only how names are written in directory(); paths are kept the same way in
    // both trees.
    explicit CdTree(bool joliet) : joliet_(joliet) {}
    // Enters an item in its parent's list, making missing parents first by calling itself with
    // sector 0. Sector 0 is the mark of a directory, so a file must come with another number.
    // Adding "A/B/C.TXT" to an empty tree adds "A", then "A/B", then the file.
    void add(const std::string& path, std::uint32_t sector, std::size_t size) {
        const std::size_t slash = path.rfind('/');
        const std::string parent = slash == std::string::npos ? "" : path.substr(0, slash);
        if (!parent.empty() && !folders_.contains(parent)) add(parent, 0, 0);
        folders_[parent].push_back({path.substr(slash + 1), path, sector, size});
        // Gives a directory its own list at once, so that it gets its bytes even if nothing is
        // ever put in it.
        if (sector == 0) folders_[path];
    }
    // The directories from this sector on; the root comes first.
    std::string bytes(std::uint32_t firstSector) {
        // Records hold the places of directories that may be written later. The length of a record
        // does not depend on those numbers, so the first pass, with zeros in them, already gives
        // the right sizes and sectors, and the second pass writes them in. The root is first
        // because the map sorts the empty path before all others.
        std::string out;
        for (int pass = 0; pass < 2; pass++) { // the first finds out where they lie
            out.clear();
            for (const auto& [path, items] : folders_) {
                const auto sector = static_cast<std::uint32_t>(firstSector + out.size() / kCdSector);
                const std::string data = directory(path, items);
                places_[path] = {sector, data.size()};
                out += data;
            }
        }
        return out;
    }
    // Has the right place only after bytes() has run; before that it would say sector 0 and size
    // 0.
    std::string rootRecord() {
        return record(std::string(1, '\0'), places_[""].sector, places_[""].size, true);
    }
    static std::string record(const std::string& name, std::uint32_t sector, std::size_t size, bool isDir) {
        // 33 fixed bytes, the name, a filler byte if the name's length is even, and 14 spare
        // bytes. "A.TXT;1" has 7 bytes and gives 54. The length is stored in one byte, so a name
        // may have at most 207 bytes.
        const std::size_t length = 33 + name.size() + (name.size() % 2 ? 0 : 1) + 14;
        // ISO 9660 keeps sector and size in both byte orders. Only the little-endian halves are
        // filled here; the big-endian ones stay zero.
        return padded(std::string{static_cast<char>(length), '\0'} + little(sector, 4) + little(0, 4) +
                          little(size, 4) + little(0, 4) + little(0, 7) + (isDir ? '\2' : '\0') +
                          little(0, 6) + static_cast<char>(name.size()) + name,
                      length);
    }

private:
    // Where a directory lies, as the latest pass of bytes() found it; its size is in whole
    // sectors.
    struct Place {
        std::uint32_t sector;
        std::size_t size;
    };
    // For a directory sector and size stay 0, and its place is looked up when its record is
    // written.
    struct Item {
        std::string name, path;
        std::uint32_t sector;
        std::size_t size;
    };
    std::string directory(const std::string& path, const std::vector<Item>& items) {
        std::string out = record(std::string(1, '\0'), places_[path].sector, places_[path].size, true) +
                          record("\1", places_[path].sector, places_[path].size, true);
        for (const Item& item : items) {
            const bool isDir = item.sector == 0;
            std::string name;
            // Files get the version ";1", directories do not. In the Joliet spelling a zero byte
            // goes before each character, so "DATA" takes 8 bytes instead of 4.
            for (const char c : item.name + (isDir ? "" : ";1")) {
                if (joliet_) name += '\0';
                name += c;
            }
            const Place place = isDir ? places_[item.path] : Place{item.sector, item.size};
            // With 2030 bytes in the sector and a record of 54, the sum of 2084 is over 2048, so
            // the text is first filled with zeros up to 2048.
            const std::string next = record(name, place.sector, place.size, isDir);
            // No record goes on in the next sector.
            if (out.size() % kCdSector + next.size() > kCdSector)
                out.resize((out.size() / kCdSector + 1) * kCdSector);
            out += next;
        }
        // Rounded up to whole sectors, so that the next directory starts on a boundary: 2049 bytes
        // become 4096.
        return padded(out, (out.size() + kCdSector - 1) / kCdSector * kCdSector);
    }

    bool joliet_;
    std::map<std::string, Place> places_;
    // The root is there from the start, so a disc without files still has a directory.
    std::map<std::string, std::vector<Item>> folders_{{"", {}}};
};

// Primary names are in capitals, as such discs have them.
inline std::string cdOf(const std::vector<CdFile>& files, const std::string& label = "SAMPLE",
                        bool joliet = false) {
    // Sectors 0 to 15 are empty, 16 to 18 hold the descriptors, and the files begin at 19,
    // followed by the two trees. Both trees are always written, but the one with long names has a
    // descriptor only if `joliet` is set.
    CdTree plain(false), longNames(true);
    std::string data;
    const auto sectorsOf = [](std::size_t bytes) { return (bytes + kCdSector - 1) / kCdSector; };
    for (const CdFile& file : files) {
        const auto sector = static_cast<std::uint32_t>(19 + data.size() / kCdSector);
        std::string upper = file.path;
        std::ranges::transform(upper, upper.begin(),
                               [](char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 32) : c; });
        plain.add(upper, sector, file.data.size());
        longNames.add(file.path, sector, file.data.size());
        // An empty file takes a sector too, so that no two files start at the same one.
        data += padded(file.data, std::max<std::size_t>(1, sectorsOf(file.data.size())) * kCdSector);
    }
    // The second tree's first sector is worked out after the first tree has been appended. This
    // must also come before the descriptors, which take their root records from the finished
    // trees.
    for (CdTree* tree : {&plain, &longNames})
        data += tree->bytes(static_cast<std::uint32_t>(19 + data.size() / kCdSector));
    // Offsets in the sector: type and "CD001" at 0, label at 40, escape sequence at 88, root
    // record at 156. A label over 32 characters is cut.
    const auto descriptor = [&](char type, const char* escape, const std::string& root) {
        std::string sector = padded(std::string(1, type) + "CD001\1", 40) + padded(label, 32, ' ');
        sector = padded(padded(sector, 88) + escape, 156);
        return padded(sector + root, kCdSector);
    };
    // Without Joliet a descriptor of type 3 fills the place, so the files stay at sector 19 either
    // way.
    return std::string(16 * kCdSector, '\0') + descriptor(1, "", plain.rootRecord()) +
           (joliet ? descriptor(2, "%/E", longNames.rootRecord()) : descriptor(3, "", "")) +
           descriptor('\xff', "", "") + data;
}

// The same with the frame of raw sectors; mode 1 or 2.
inline std::string rawCd(const std::string& cooked, char mode) {
    // Both modes come to 2352 bytes: 12 of sync, 3 of address, 1 of mode and 2048 of content, with
    // 288 after it in mode 1, or 8 before and 280 after in mode 2. The image must be in whole
    // sectors, or the last one comes out short.
    std::string raw;
    for (std::size_t at = 0; at < cooked.size(); at += kCdSector)
        raw += '\0' + std::string(10, '\xff') + '\0' + little(0, 3) + mode +
               std::string(mode == 2 ? 8 : 0, '\0') + cooked.substr(at, kCdSector) +
               std::string(mode == 2 ? 280 : 288, '\0');
    return raw;
}

// The archive of the older game's installer. Paths have "/".
inline std::string setupArchiveOf(const std::vector<CdFile>& files) {
    // The result is a header of 59 bytes, the packed files, the table of folders and the table of
    // files. All offsets count from the start of the archive.
    std::vector<std::string> folders;
    std::string data, folderTable, fileTable;
    for (const CdFile& file : files) {
        const std::size_t slash = file.path.rfind('/');
        std::string folder = slash == std::string::npos ? "" : file.path.substr(0, slash);
        std::ranges::replace(folder, '/', '\\');
        const auto place = std::ranges::find(folders, folder);
        // For a new folder this is the end of the list, which is just the index it gets when it is
        // appended.
        const auto index = place - folders.begin();
        if (place == folders.end()) {
            folders.push_back(folder);
            // The second number is the length of the whole entry: three numbers of 2 bytes, the
            // folder and a closing zero make its size plus 7.
            folderTable +=
                little(0, 2) + little(folder.size() + 7, 2) + little(folder.size(), 2) + folder + '\0';
        }
        const std::string name = file.path.substr(slash + 1), packed = imploded(file.data);
        // The entry's fixed parts come to 31 bytes with the closing zero. The name's length has
        // one byte, so names end at 255 characters.
        fileTable += little(0, 1) + little(static_cast<std::uint64_t>(index), 2) +
                     little(file.data.size(), 4) + little(packed.size(), 4) + little(59 + data.size(), 4) +
                     little(0, 8) + little(name.size() + 31, 2) + little(0, 4) + little(name.size(), 1) +
                     name + '\0';
        data += packed;
    }
    const std::size_t foldersAt = 59 + data.size(), filesAt = foldersAt + folderTable.size();
    return little(0x8C655D13, 4) + little(0, 8) + little(files.size(), 2) + little(0, 4) +
           little(filesAt + fileTable.size(), 4) + little(0, 19) + little(foldersAt, 4) +
           little(folderTable.size(), 4) + little(folders.size(), 2) + little(filesAt, 4) +
           little(fileTable.size(), 4) + data + folderTable + fileTable;
}

} // namespace vyr::test
