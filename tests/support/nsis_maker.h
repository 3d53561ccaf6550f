// Makes installers for tests, in every arrangement that the reader knows.
#pragma once

#include "formats/archives/nsis.h"
#include "support/little.h"
#include "support/zip_writer.h"

#include <array>
#include <cstdint>
#include <cstdlib>
#include <map>
#include <string>
#include <vector>

#include <lzma.h>
#include <zlib.h>

namespace vyr::test {

// With its five bytes of properties, and a mark at its end unless `mark` is false.
inline std::string lzmaPacked(const std::string& data, bool mark = true) {
    lzma_options_lzma options;
    lzma_lzma_preset(&options, 1);
    std::array<lzma_filter, 2> filters{{{LZMA_FILTER_LZMA1, &options}, {LZMA_VLI_UNKNOWN, nullptr}}};
    std::string out(5, '\0');
    // Written while the filter is still plain LZMA1; the change below concerns only the mark at
    // the end, not these properties.
    lzma_properties_encode(&filters[0], reinterpret_cast<std::uint8_t*>(out.data()));
    // The extended filter is told the size beforehand and, with no flags set, writes no end mark.
    // A reader must then know the size from elsewhere.
    if (!mark) {
        filters[0].id = LZMA_FILTER_LZMA1EXT;
        lzma_set_ext_size(options, data.size());
        options.ext_flags = 0;
    }
    lzma_stream stream = LZMA_STREAM_INIT;
    if (lzma_raw_encoder(&stream, filters.data()) != LZMA_OK) std::abort();
    // The buffer must hold everything, as lzma_code() is called just once; if the room ran out,
    // the stream would not end and the test would abort.
    out.resize(data.size() * 2 + 1000);
    stream.next_in = reinterpret_cast<const std::uint8_t*>(data.data());
    stream.avail_in = data.size();
    stream.next_out = reinterpret_cast<std::uint8_t*>(out.data()) + 5;
    stream.avail_out = out.size() - 5;
    if (lzma_code(&stream, LZMA_FINISH) != LZMA_STREAM_END) std::abort();
    // total_out does not include the five bytes of properties that stand before the stream.
    out.resize(5 + stream.total_out);
    lzma_end(&stream);
    return out;
}

struct InstallerFile {
    std::string path; // below the installation's folder, with "/"
    std::string data{};
};

// Which arrangement installerOf() builds. `filterByte` matters only for the solid layout, and bit
// 4 of `flags` leaves out the checksum at the end.
struct InstallerForm {
    formats::nsis::Layout layout = formats::nsis::Layout::Solid;
    formats::nsis::Compression compression = formats::nsis::Compression::Lzma;
    bool unicode = true;
    bool filterByte = false;
    bool wideEntries = false;
    std::uint32_t flags = 0;
    std::string rootMark = "\x03"; // begins the paths: the installation's folder
};

// The script's texts, each of which may begin with a variable's mark.
class InstallerStrings {
public:
    // The empty text comes first, so index 0 always means no text.
    explicit InstallerStrings(bool unicode) : unicode_(unicode) { add(""); }
    // Returns the position in characters, not bytes. In Unicode the empty text takes 2 bytes, so
    // the next text has index 1; if that is "AB", it takes 6 bytes and the one after it has index
    // 4.
    std::uint32_t add(const std::string& text) {
        const auto index = static_cast<std::uint32_t>(bytes.size() / (unicode_ ? 2 : 1));
        for (const char c : text) {
            bytes += c;
            if (unicode_) bytes += '\0';
            // The mark 3 is followed by the variable's number, 21: as 15 80 in Unicode, and as 95
            // 80 otherwise, where both bytes have their top bit set so that neither is zero.
            if (c == 3) bytes += unicode_ ? little(0x8000 | 21, 2) : "\x95\x80";
        }
        bytes += std::string(unicode_ ? 2 : 1, '\0');
        return index;
    }
    std::string bytes;

private:
    bool unicode_;
};

inline std::string installerOf(const std::vector<InstallerFile>& files, const InstallerForm& form = {}) {
    using formats::nsis::Compression, formats::nsis::Layout;
    // Chunked64 counts as solid as well: its files are not packed one by one. Its chunks are LZMA
    // whatever `compression` says.
    const bool chunked = form.layout == Layout::Chunked64, solid = form.layout != Layout::NonSolid;
    const auto pack = [&](const std::string& data) {
        return form.compression == Compression::Lzma      ? lzmaPacked(data)
               : form.compression == Compression::Deflate ? deflated(data)
                                                          : data;
    };
    // The top bit of a block's size says that the block is packed.
    const std::uint32_t packedBit = form.compression == Compression::Stored ? 0 : 0x80000000;
    std::string fileData, entries;
    std::map<std::string, std::uint64_t> offsets; // files with the same data share it
    InstallerStrings strings(form.unicode);
    const std::size_t words = form.wideEntries ? 9 : 7;
    // Values not given are zero. An entry has 28 bytes, or 36 with wide entries.
    const auto entry = [&](const std::array<std::uint32_t, 9>& values) {
        for (std::size_t i = 0; i < words; ++i) entries += little(values[i], 4);
    };
    for (const InstallerFile& file : files) {
        // The offset is that of the size field before the data, counted from the start of the file
        // data. A file with known data adds nothing and points to the earlier copy.
        const auto [place, isNew] = offsets.try_emplace(file.data, fileData.size());
        if (isNew) {
            const std::string data = solid ? file.data : pack(file.data);
            fileData += little(data.size() | (solid ? 0 : packedBit), chunked ? 8 : 4) + data;
        }
        const std::size_t slash = file.path.rfind('/');
        std::string folder = slash == std::string::npos ? "" : "/" + file.path.substr(0, slash);
        for (char& c : folder)
            if (c == '/') c = '\\';
        // Each file gets two entries: 11 with its folder, then 20 with its name and the offset of
        // its data. The folder must come first, as the second entry holds only the bare name.
        entry({11, strings.add(form.rootMark + folder), 1});
        entry({20, 0, strings.add(file.path.substr(slash + 1)), static_cast<std::uint32_t>(place->second)});
    }

    const std::uint32_t sectionSize = form.unicode ? 0x818 : 0x418;
    const std::uint32_t entriesAt = 68 + sectionSize;
    const auto stringsAt = static_cast<std::uint32_t>(entriesAt + entries.size());
    const auto end = static_cast<std::uint32_t>(stringsAt + strings.bytes.size());
    // Pairs of offset and count: one section at 68, then the entries, then the texts. These
    // offsets count from the start of the unpacked header.
    std::string header = little(0, 12) + little(68, 4) + little(1, 4) + little(entriesAt, 4) +
                         little(entries.size() / (4 * words), 4) + little(stringsAt, 4) + little(0, 4) +
                         little(end, 4);
    // Fills the rest of the fixed part and the whole section with zeros, so that the entries
    // really begin at entriesAt.
    header.resize(entriesAt);
    header += entries + strings.bytes;

    std::string body;
    if (form.layout == Layout::NonSolid) {
        const std::string block = pack(header);
        body = little(block.size() | packedBit, 4) + block + fileData;
    } else if (chunked) {
        const std::string content = little(header.size(), 8) + header + fileData;
        body = std::string(8, 'x');
        // Each chunk is packed by itself, every other one without an end mark, so that a reader
        // meets both kinds. 12,000 bytes give chunks of 5000, 5000 and 2000, the middle one
        // without a mark. A size of zero ends the list.
        for (std::size_t at = 0, i = 0; at < content.size(); at += 5000, ++i) {
            const std::string chunk = lzmaPacked(content.substr(at, 5000), i % 2 == 0);
            body += little(chunk.size(), 3) + chunk;
        }
        body += little(0, 3);
    } else {
        body = (form.filterByte ? std::string(1, '\0') : "") +
               pack(little(header.size(), 4) + header + fileData);
    }
    // This block has 28 bytes. Its last number covers the block itself, the body and, if there is
    // one, the checksum of 4 bytes.
    const std::string first = little(form.flags, 4) + "\xEF\xBE\xAD\xDENullsoftInst" +
                              little(header.size(), 4) +
                              little(28 + body.size() + (form.flags & 4 ? 0 : 4), 4);
    const std::string installer = "MZ" + std::string(1022, 'p') + first + body;
    if (form.flags & 4) return installer;
    // The checksum leaves out the first 512 bytes of the file but covers the other half of the
    // filler.
    const auto* checked = reinterpret_cast<const Bytef*>(installer.data()) + 512;
    return installer + little(crc32(0, checked, static_cast<uInt>(installer.size() - 512)), 4);
}

} // namespace vyr::test
