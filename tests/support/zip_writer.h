// Makes ZIP archives for tests, sound ones and others.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include <zlib.h>

namespace vyr::test {

// Packs named pieces of data into a ZIP archive held in a string. Each ZipFile describes one
// entry, with its data given unpacked, and can make the headers lie about the checksum or the
// unpacked size. zipOf writes the entries one after another while it gathers the central
// directory, then puts that directory and the end record behind them.
struct ZipFile {
    std::string name;
    std::string data{};
    bool deflated = false;
    std::uint32_t attributes = 0; // of Unix, in the upper half
    std::uint16_t flags = 0;
    std::uint32_t crcError = 0;      // added to the right sum
    // All bits set stands for the true size; any other value, 0 included, is written as it is.
    std::uint32_t claimedSize = ~0u; // of the unpacked data, when it lies
};

// Negative window bits give a bare deflate stream without zlib's header and checksum, which is
// what ZIP's method 8 holds.
inline std::string deflated(const std::string& data) {
    z_stream stream{};
    deflateInit2(&stream, 9, Z_DEFLATED, -MAX_WBITS, 8, Z_DEFAULT_STRATEGY);
    // deflateBound gives room for the worst case, so a single call with Z_FINISH can complete the
    // stream; the string is then cut to what was written.
    std::string out(deflateBound(&stream, data.size()), '\0');
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(data.data()));
    stream.avail_in = static_cast<uInt>(data.size());
    stream.next_out = reinterpret_cast<Bytef*>(out.data());
    stream.avail_out = static_cast<uInt>(out.size());
    deflate(&stream, Z_FINISH);
    out.resize(stream.total_out);
    deflateEnd(&stream);
    return out;
}

inline std::string zipOf(const std::vector<ZipFile>& files, const std::string& comment = "") {
    const auto number = [](std::uint64_t value, int bytes) {
        std::string text;
        for (int i = 0; i < bytes; ++i) text += static_cast<char>(value >> (8 * i));
        return text;
    };
    std::string archive, directory;
    for (const ZipFile& file : files) {
        const std::string packed = file.deflated ? deflated(file.data) : file.data;
        // The sum is taken over the unpacked data, as ZIP wants it. Adding crcError wraps at 32
        // bits, so any value but 0 makes it wrong.
        const std::uint32_t crc =
            static_cast<std::uint32_t>(crc32(0, reinterpret_cast<const Bytef*>(file.data.data()),
                                             static_cast<uInt>(file.data.size()))) +
            file.crcError;
        const std::size_t size = file.claimedSize != ~0u ? file.claimedSize : file.data.size();
        // The run of fields that the local header and the directory entry share. The packed size
        // in it is the real one even when the unpacked size is false.
        const std::string common = number(file.flags, 2) + number(file.deflated ? 8 : 0, 2) + number(0, 4) +
                                   number(crc, 4) + number(packed.size(), 4) + number(size, 4) +
                                   number(file.name.size(), 2) + number(0, 2);
        // This has to come before the archive grows: its size is now the offset of this file's
        // local header. The 3 in 0x0314 says Unix, so readers take the upper half of the
        // attributes as a file mode, such as 0x81a4 for a plain file with 0644.
        directory += number(0x02014b50, 4) + number(0x0314, 2) + number(20, 2) + common + number(0, 2) +
                     number(0, 4) + number(file.attributes, 4) + number(archive.size(), 4) + file.name;
        archive += number(0x04034b50, 4) + number(20, 2) + common + file.name + packed;
    }
    // Taken before the directory is added, since the end record needs the offset where it begins.
    // With no files and no comment the archive is just that record, 22 bytes.
    const std::size_t start = archive.size();
    archive += directory + number(0x06054b50, 4) + number(0, 4) + number(files.size(), 2) +
               number(files.size(), 2) + number(directory.size(), 4) + number(start, 4) +
               number(comment.size(), 2) + comment;
    return archive;
}

} // namespace vyr::test
