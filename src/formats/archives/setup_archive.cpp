/*
 * Lists the contents of an InstallShield 3 archive and unpacks single files from it. open reads
 * the header, then the directory table, then the file table, whose entries refer to directories by
 * index. readFile takes one of the resulting records with the same source and has explode unpack
 * its data. Sizes and offsets are checked before use, and failures throw through fail.
 */
#include "formats/archives/setup_archive.h"

#include "formats/data/bytes.h"

#include <algorithm>
#include <array>
#include <format>
#include <stdexcept>

namespace vyr::formats::is3 {

// The limit on a table, 16 MiB, keeps a damaged size from asking for a huge buffer.
static constexpr std::uint32_t kSignature = 0x8C655D13, kLargestTable = 0x1000000;
// The folder and file sizes are those of an entry without its name, hence the least an entry can
// have: 2 + 2 + 2 = 6 and 1 + 2 + 12 + 8 + 2 + 4 + 1 = 30.
static constexpr std::size_t kHeaderSize = 59, kFolderSize = 6, kFileSize = 30;

[[noreturn]] static void fail(const std::string& text) {
    throw std::runtime_error("InstallShield archive: " + text);
}

static std::vector<std::uint8_t> readRange(ByteSource& source, std::uint32_t offset, std::uint32_t size,
                                           const char* what) {
    // Testing the offset first keeps the subtraction from wrapping.
    if (offset > source.size() || size > source.size() - offset) fail(std::string("cannot read the ") + what);
    std::vector<std::uint8_t> bytes(size);
    if (size > 0 && !source.read(offset, bytes)) fail(std::string("cannot read the ") + what);
    return bytes;
}

static std::string text(std::span<const std::uint8_t> bytes) {
    return {bytes.begin(), bytes.end()};
}

Archive open(ByteSource& source) {
    std::array<std::uint8_t, kHeaderSize> header;
    if (source.size() < header.size()) fail("too small");
    if (!source.read(0, header)) fail("cannot read the header");
    ByteReader fields(header);
    if (fields.u32() != kSignature) fail("not an InstallShield 3 archive (bad signature)");
    fields.skip(8);
    const std::uint16_t fileCount = fields.u16();
    fields.skip(4);
    Archive archive;
    archive.archiveSize = fields.u32();
    fields.skip(19);
    const std::uint32_t foldersAt = fields.u32(), foldersSize = fields.u32();
    const std::uint16_t folderCount = fields.u16();
    const std::uint32_t filesAt = fields.u32(), filesSize = fields.u32();
    // A source longer than the archive is accepted, a shorter one is not.
    if (source.size() < archive.archiveSize)
        fail("truncated (or a multi-disk archive, which is not supported)");
    // The sums are made in 64 bits, as two large 32-bit values could wrap round to a small one.
    if (std::max(foldersSize, filesSize) > kLargestTable ||
        std::uint64_t(foldersAt) + foldersSize > source.size() ||
        std::uint64_t(filesAt) + filesSize > source.size())
        fail("tables outside the archive");

    const auto folders = readRange(source, foldersAt, foldersSize, "directory table");
    ByteReader folder(folders);
    for (int i = 0; i < folderCount; i++) {
        if (folder.remaining() < kFolderSize) fail("directory table too short");
        // A second reader looks into the entry while the first stays at its start, so that the
        // stored length alone decides where the next entry begins.
        ByteReader entry(folders, folder.pos + 2);
        const std::size_t length = entry.u16(), nameLength = entry.u16();
        if (nameLength + kFolderSize > length || length > folder.remaining())
            fail("malformed directory entry");
        // The length is at least 6 after the check, so each round moves on.
        folder.skip(length);
        std::string path = text(entry.take(nameLength));
        // Separators at the end go too, since open adds its own "/" between directory and file. A
        // root directory becomes the empty path.
        std::ranges::replace(path, '\\', '/');
        while (path.ends_with('/')) path.pop_back();
        archive.directories.push_back(std::move(path));
    }

    const auto table = readRange(source, filesAt, filesSize, "file table");
    ByteReader file(table);
    for (int i = 0; i < fileCount; i++) {
        if (file.remaining() < kFileSize) fail("file table too short");
        ByteReader entry(table, file.pos + 1);
        File record;
        record.dirIndex = entry.u16();
        record.unpackedSize = entry.u32();
        record.packedSize = entry.u32();
        record.offset = entry.u32();
        entry.skip(8);
        const std::size_t length = entry.u16();
        entry.skip(4);
        const std::size_t nameLength = entry.u8();
        if (nameLength + kFileSize > length || length > file.remaining()) fail("malformed file entry");
        file.skip(length);
        // The index counts directories in table order, so open must keep even those with an empty
        // path.
        if (record.dirIndex >= archive.directories.size()) fail("file entry with an unknown directory");
        if (std::uint64_t(record.offset) + record.packedSize > archive.archiveSize)
            fail("file data outside the archive");
        const std::string& parent = archive.directories[record.dirIndex];
        // A file in the root gets no leading "/".
        record.path = (parent.empty() ? "" : parent + "/") + text(entry.take(nameLength));
        archive.files.push_back(std::move(record));
    }
    return archive;
}

std::vector<std::uint8_t> readFile(ByteSource& source, const File& file) {
    const auto packed = readRange(source, file.offset, file.packedSize, "file data");
    // An empty file needs no unpacking, but its range has been checked by then.
    if (file.unpackedSize == 0) return {};
    auto bytes = explode(packed, file.unpackedSize);
    // explode gives at most the expected size, so a difference means that the data ended early.
    if (bytes.size() != file.unpackedSize)
        fail(std::format("{}: unpacked {} bytes, expected {}", file.path, bytes.size(), file.unpackedSize));
    return bytes;
}

} // namespace vyr::formats::is3
