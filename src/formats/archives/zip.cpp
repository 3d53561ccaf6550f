/*
 * Reads a ZIP archive by the directory at its end, unpacks entries piece by piece and extracts one
 * folder of it to disk. Archive::open must come first: it fills `entries` and `size`, on which the
 * range checks in readAt and unpack rest. unpack checks the local header, then passes the data,
 * through an Inflater if it is deflated, to a sink while it counts length and CRC; read and
 * writeEntry are two such sinks. extractAll opens the archive, lets choose vet the names, checks
 * the disk space and only then writes file after file.
 */
#include "formats/archives/zip.h"

#include "formats/data/bytes.h"

#include <zlib.h>

#include <algorithm>
#include <array>
#include <cstdio>
#include <filesystem>
#include <format>
#include <memory>
#include <optional>
#include <system_error>
#include <utility>

namespace vyr::formats::zip {

namespace fs = std::filesystem;

// Signatures as ByteReader::u32 yields them, low byte first: the bytes 50 4b 05 06 read as
// 0x06054b50.
static constexpr std::uint32_t kEndSignature = 0x06054b50, kLocatorSignature = 0x07064b50;
static constexpr std::uint32_t kZip64EndSignature = 0x06064b50, kEntrySignature = 0x02014b50;
static constexpr std::uint32_t kLocalSignature = 0x04034b50;
// Sizes of the fixed parts; names, extra fields and comments follow them. A comment's length has
// 16 bits, hence 65535.
static constexpr std::size_t kEndSize = 22, kLocatorSize = 20, kZip64EndSize = 56;
static constexpr std::size_t kEntrySize = 46, kLocalSize = 30, kLongestComment = 65535;
// Bounds on what an archive can make us hold or write: 2 GiB of directory, and one byte less than
// 2 GiB for an entry.
static constexpr std::uint64_t kLargestDirectory = 0x80000000, kLargestEntry = 0x7fffffff;
static constexpr std::uint32_t kIn64 = 0xffffffff; // the value stands in the zip64 record instead
static constexpr std::size_t kPiece = 1 << 18;

// --- The directory -----------------------------------------------------------------------------------------

namespace {

// The low half is read in a statement of its own, since C++ does not fix which operand of | is
// evaluated first.
std::uint64_t u64(ByteReader& reader) {
    const std::uint64_t low = reader.u32();
    return low | static_cast<std::uint64_t>(reader.u32()) << 32;
}

// Wide enough for both forms of the end record, so that zip64 values can replace the short ones.
struct Directory {
    std::uint64_t count, size, offset;
};

// Sizes and places that do not fit 32 bits stand in a block of the extra field, in this order.
void applyZip64(Entry& entry, std::span<const std::uint8_t> extra) {
    ByteReader blocks(extra);
    // A block is an id, a length and that many bytes. Fewer than 4 bytes left cannot start one and
    // are ignored.
    while (blocks.remaining() >= 4) {
        const std::uint16_t id = blocks.u16(), length = blocks.u16();
        // A damaged block ends the search. A size that still waits for its value stays 0xffffffff,
        // which unpack refuses as too large.
        if (length > blocks.remaining()) return;
        ByteReader block(blocks.take(length));
        if (id != 1) continue;
        // The block holds only values whose 32-bit field is marked, so unmarked fields must not
        // consume anything: if just the offset is marked, the first 8 bytes are the offset.
        for (std::uint64_t* value :
             {&entry.uncompressedSize, &entry.compressedSize, &entry.localHeaderOffset})
            if (*value == kIn64 && block.remaining() >= 8) *value = u64(block);
    }
}

enum class EntryState { Good, Corrupt, Encrypted };

// Leaves the reader at the next record when the entry is not corrupt. Both length checks come
// before the reads they cover, so the ByteReader does not throw here.
EntryState readEntry(ByteReader& reader, Entry& entry) {
    if (reader.remaining() < kEntrySize || reader.u32() != kEntrySignature) return EntryState::Corrupt;
    reader.skip(1);
    // Only archives made on Unix, host system 3, keep a file mode in the upper half of the
    // attributes.
    const bool fromUnix = reader.u8() == 3;
    reader.skip(2);
    const bool encrypted = reader.u16() & 1;
    entry.method = reader.u16();
    reader.skip(4);
    entry.crc = reader.u32();
    entry.compressedSize = reader.u32();
    entry.uncompressedSize = reader.u32();
    const std::size_t nameLength = reader.u16(), extraLength = reader.u16(), commentLength = reader.u16();
    reader.skip(4);
    const std::uint32_t attributes = reader.u32();
    entry.localHeaderOffset = reader.u32();
    // Three 16-bit lengths add up to 196605 at most, so the sum cannot overflow.
    if (nameLength + extraLength + commentLength > reader.remaining()) return EntryState::Corrupt;
    const auto name = reader.take(nameLength);
    entry.name.assign(name.begin(), name.end());
    applyZip64(entry, reader.take(extraLength));
    reader.skip(commentLength);
    entry.isDir = entry.name.ends_with('/');
    // The top four bits of a Unix mode are the file type, and 10 is a symbolic link: 0xa1ff0000 >>
    // 28 is 10.
    entry.isSymlink = fromUnix && attributes >> 28 == 10;
    return encrypted ? EntryState::Encrypted : EntryState::Good;
}

} // namespace

bool Archive::readAt(std::uint64_t offset, std::uint8_t* to, std::size_t length) {
    // Subtracts because offset + length could wrap around. With size 100 and offset 90, a length
    // of 11 fails against the 10 bytes left.
    if (offset > size || length > size - offset) return false;
    // An earlier failed read leaves its state in the stream, and the seek would then fail too.
    file_.clear();
    file_.seekg(static_cast<std::streamoff>(offset));
    file_.read(reinterpret_cast<char*>(to), static_cast<std::streamsize>(length));
    return file_ && static_cast<std::size_t>(file_.gcount()) == length;
}

// Can be called again for another file. After a failure `entries` may hold what was read before
// the bad record, so the result must be heeded.
bool Archive::open(const std::string& path, std::string& error) {
    const auto fail = [&](std::string text) {
        error = std::move(text);
        return false;
    };
    entries.clear();
    file_.close();
    file_.clear();
    file_.open(path, std::ios::binary);
    if (!file_) return fail("cannot open " + path);
    std::error_code unknown;
    size = fs::file_size(path, unknown);
    if (unknown || size < kEndSize) return fail("not a zip file (too small)");

    // The end record is followed by a comment of unknown length, so it starts within the last 22 +
    // 65535 = 65557 bytes. A smaller file is read whole.
    std::vector<std::uint8_t> tail(std::min<std::uint64_t>(size, kEndSize + kLongestComment));
    const std::uint64_t tailStart = size - tail.size();
    if (!readAt(tailStart, tail.data(), tail.size())) return fail("cannot read the zip directory");
    std::size_t end = tail.size() - kEndSize;
    // Searches backwards from the last place where a whole record fits, so the one nearest the end
    // wins. Place 0 is still tested before the search gives up.
    while (ByteReader(tail, end).u32() != kEndSignature)
        if (end-- == 0) return fail("not a zip file (no end of central directory)");

    ByteReader record(tail, end + 10);
    Directory directory{};
    directory.count = record.u16();
    directory.size = record.u32();
    directory.offset = record.u32();
    // One marked field is enough to need the zip64 record. The count has 16 bits, so its mark is
    // 0xffff.
    if (directory.count == 0xffff || directory.size == kIn64 || directory.offset == kIn64) {
        std::array<std::uint8_t, kLocatorSize> locator;
        const std::uint64_t endAt = tailStart + end;
        // The locator lies directly before the end record. The first test keeps the subtraction
        // from wrapping in a short file.
        if (endAt < kLocatorSize || !readAt(endAt - kLocatorSize, locator.data(), locator.size()) ||
            ByteReader(locator).u32() != kLocatorSignature)
            return fail("bad zip64 locator");
        ByteReader place(locator, 8);
        std::array<std::uint8_t, kZip64EndSize> large;
        if (!readAt(u64(place), large.data(), large.size()) || ByteReader(large).u32() != kZip64EndSignature)
            return fail("bad zip64 directory record");
        // Count, size and offset follow each other from byte 32. All three are taken, also where
        // the short field was not marked.
        ByteReader values(large, 32);
        directory.count = u64(values);
        directory.size = u64(values);
        directory.offset = u64(values);
    }
    // Must precede the allocation below, which trusts the size. An entry takes at least 46 bytes,
    // so a directory of 460 bytes cannot claim more than 10. The offset is tested first so that
    // size - offset cannot wrap.
    if (directory.offset > size || directory.size > kLargestDirectory ||
        directory.size > size - directory.offset || directory.count > directory.size / kEntrySize)
        return fail("corrupt zip directory");

    std::vector<std::uint8_t> bytes(directory.size);
    if (!readAt(directory.offset, bytes.data(), bytes.size())) return fail("cannot read the zip directory");
    ByteReader reader(bytes);
    for (std::uint64_t i = 0; i < directory.count; ++i) {
        switch (Entry entry; readEntry(reader, entry)) {
        case EntryState::Corrupt: return fail("corrupt zip directory entry");
        case EntryState::Encrypted: return fail("encrypted zip entries are not supported");
        case EntryState::Good: entries.push_back(std::move(entry));
        }
    }
    return true;
}

// --- Entries -----------------------------------------------------------------------------------------------

namespace {

// One zlib stream for one entry. Its state lives on between calls of feed, so the data may be cut
// into pieces anywhere.
class Inflater { // of deflated data without a header
public:
    // Negative window bits select raw deflate, which has no checksum of its own; unpack compares
    // the CRC instead. A failure here shows at the first feed.
    Inflater() { ready_ = inflateInit2(&stream_, -MAX_WBITS) == Z_OK; }
    ~Inflater() {
        if (ready_) inflateEnd(&stream_);
    }
    // A copy would free the same zlib state a second time.
    Inflater(const Inflater&) = delete;
    Inflater& operator=(const Inflater&) = delete;

    // Hands on what comes out of the piece; nothing when the data is damaged.
    template<class Take> std::optional<bool> feed(std::span<std::uint8_t> in, const Take& take) {
        stream_.next_in = in.data();
        stream_.avail_in = static_cast<uInt>(in.size());
        int state = Z_OK;
        // Goes on while input is left or the output came back full, as zlib may hold more. A piece
        // that grows to 600 KiB takes three rounds of up to 256 KiB.
        do {
            stream_.next_out = out_.data();
            stream_.avail_out = static_cast<uInt>(out_.size());
            state = ready_ ? inflate(&stream_, Z_NO_FLUSH) : Z_MEM_ERROR;
            // Z_BUF_ERROR only says that no progress was possible, as when the round before filled
            // the buffer exactly and nothing was left.
            if (state != Z_OK && state != Z_STREAM_END && state != Z_BUF_ERROR) return std::nullopt;
            // False tells a stop by the taker from damage, which gives nullopt.
            if (!take(std::span(out_).first(out_.size() - stream_.avail_out))) return false;
        } while (state == Z_OK && (stream_.avail_in > 0 || stream_.avail_out == 0));
        ended_ = state == Z_STREAM_END;
        return true;
    }
    bool ended() const { return ended_; }

private:
    // Zeroed because inflateInit2 reads the allocator fields, where null selects zlib's own.
    z_stream stream_{};
    bool ready_ = false, ended_ = false;
    std::vector<std::uint8_t> out_ = std::vector<std::uint8_t>(kPiece);
};

} // namespace

// Sizes and CRC come from the directory; the local header only tells where the data starts. These
// checks precede the first call of the sink.
bool Archive::unpack(const Entry& entry, const Sink& sink, std::string& error) {
    const auto fail = [&](const std::string& text) {
        error = entry.name + ": " + text;
        return false;
    };
    error.clear();
    if (entry.isDir) return true;
    if (std::max(entry.uncompressedSize, entry.compressedSize) > kLargestEntry)
        return fail("entry too large");
    std::array<std::uint8_t, kLocalSize> header;
    if (!readAt(entry.localHeaderOffset, header.data(), header.size()) ||
        ByteReader(header).u32() != kLocalSignature)
        return fail("bad local header");
    // The name and extra lengths must come from here, since the local extra field can differ from
    // the directory's. A header at 100 with a name of 8 and no extra field puts the data at 138.
    ByteReader lengths(header, 26);
    std::uint64_t at = entry.localHeaderOffset + kLocalSize + lengths.u16();
    at += lengths.u16();
    if (at > size || entry.compressedSize > size - at) return fail("truncated data");
    if (entry.method != 0 && entry.method != 8)
        return fail(std::format("unsupported compression method {}", entry.method));
    if (entry.method == 0 && entry.compressedSize != entry.uncompressedSize) return fail("bad stored size");

    std::uint64_t written = 0;
    std::uint32_t sum = 0;
    bool tooLong = false;
    // Takes stored and inflated bytes alike. Excess is caught before the sink sees it, so
    // `written` never passes the declared size and the subtraction cannot wrap. `tooLong` tells
    // this case from a sink that stops.
    const auto take = [&](std::span<const std::uint8_t> bytes) {
        tooLong = bytes.size() > entry.uncompressedSize - written;
        if (tooLong) return false;
        written += bytes.size();
        sum = crc32(bytes, sum);
        return bytes.empty() || sink(bytes);
    };
    std::optional<Inflater> inflater;
    // An empty entry is not inflated and its data is not read: the loop below starts with nothing
    // left, and the CRC must be 0.
    if (entry.method == 8 && entry.uncompressedSize > 0) inflater.emplace();
    std::vector<std::uint8_t> piece(std::min<std::uint64_t>(entry.compressedSize, kPiece));
    for (std::uint64_t left = entry.uncompressedSize > 0 ? entry.compressedSize : 0; left > 0;) {
        const std::span now = std::span(piece).first(std::min<std::uint64_t>(left, piece.size()));
        if (!readAt(at, now.data(), now.size())) return fail("truncated data");
        at += now.size();
        left -= now.size();
        const std::optional<bool> taken = inflater ? inflater->feed(now, take) : take(now);
        // `tooLong` must be asked before the sink's answer, as both arrive as false.
        if (!taken || tooLong) return fail("inflate failed");
        if (!*taken) return false;
        // Bytes behind the end of the deflated stream are ignored.
        if (inflater && inflater->ended()) break;
    }
    // The right length is not enough: deflated data must also have reached its end mark.
    if (written != entry.uncompressedSize || (inflater && !inflater->ended())) return fail("inflate failed");
    if (sum != entry.crc) return fail("CRC mismatch");
    return true;
}

// Its sink never stops, so a false result comes with an error text. `out` then keeps what arrived
// before the failure.
bool Archive::read(const Entry& entry, std::vector<std::uint8_t>& out, std::string& error) {
    out.clear(); // grows with what really comes out
    return unpack(
        entry,
        [&](std::span<const std::uint8_t> bytes) {
            out.insert(out.end(), bytes.begin(), bytes.end());
            return true;
        },
        error);
}

std::uint32_t crc32(std::span<const std::uint8_t> bytes, std::uint32_t sum) {
    // crc32_z takes the length as size_t, where zlib's crc32 takes a narrower uInt.
    return static_cast<std::uint32_t>(crc32_z(sum, bytes.data(), bytes.size()));
}

// --- Extraction --------------------------------------------------------------------------------------------

std::string safeRelativePath(std::string_view name) {
    // Backslash and colon are refused on all platforms, because Windows reads them as separator
    // and drive mark.
    if (name.starts_with('/') || name.find_first_of("\\:") != std::string_view::npos) return {};
    std::string path;
    while (!name.empty()) {
        const std::string_view part = name.substr(0, name.find('/'));
        // The last part has no slash behind it, hence the min.
        name.remove_prefix(std::min(part.size() + 1, name.size()));
        // "a//./b/" becomes "a/b", but "a/../b" is refused although it would stay inside. The cast
        // keeps bytes above 127, as in UTF-8 names, from counting as negative.
        if (part == ".." ||
            std::ranges::any_of(part, [](char c) { return static_cast<unsigned char>(c) < 32; }))
            return {};
        if (part.empty() || part == ".") continue;
        if (!path.empty()) path += '/';
        path += part;
    }
    return path;
}

namespace {

// Points into Archive::entries, so the archive must outlive it and not be opened again meanwhile.
struct Wanted {
    const Entry* entry;
    std::string path; // below the target
};

// What lies below the prefix. The whole archive must be safe, also what is not wanted.
bool choose(const Archive& archive, std::string_view prefix, std::vector<Wanted>& wanted,
            std::string& error) {
    if (prefix.ends_with('/')) prefix.remove_suffix(1);
    for (const Entry& entry : archive.entries) {
        std::string path = safeRelativePath(entry.name);
        if (path.empty()) {
            // An entry for the root itself gives an empty path too, but is harmless to skip.
            if (entry.name == "/" || entry.name == "./") continue;
            error = "unsafe path in the archive: " + entry.name;
            return false;
        }
        if (entry.isSymlink) {
            error = "symbolic link in the archive: " + entry.name;
            return false;
        }
        if (!prefix.empty()) {
            // Asks for a slash and at least one character behind the prefix. With "art",
            // "art/a.png" becomes "a.png", while "artwork/x" and the folder "art" itself are
            // passed over.
            if (!path.starts_with(prefix) || path.size() < prefix.size() + 2 || path[prefix.size()] != '/')
                continue;
            path.erase(0, prefix.size() + 1);
        }
        wanted.push_back({&entry, std::move(path)});
    }
    return true;
}

// An existing file is overwritten, and a failure leaves a partial one. A failed write stops
// unpack, which leaves the error empty, so the text is set after closing. For an empty entry the
// sink is not called and opening the file suffices.
bool writeEntry(Archive& archive, const Entry& entry, const std::string& path, std::string& error) {
    std::FILE* file = std::fopen(path.c_str(), "wb");
    bool written = file != nullptr;
    const bool unpacked =
        file && archive.unpack(
                    entry,
                    [&](std::span<const std::uint8_t> bytes) {
                        written = std::fwrite(bytes.data(), 1, bytes.size(), file) == bytes.size();
                        return written;
                    },
                    error);
    // A full disk often shows only now.
    if (file && std::fclose(file) != 0) written = false;
    if (!written) error = std::format("cannot write {} ({} chars)", path, path.size());
    return unpacked && written;
}

} // namespace

ExtractResult extractAll(const std::string& path, const std::string& target, std::string_view prefix,
                         const Progress& progress) {
    ExtractResult result;
    Archive archive;
    std::vector<Wanted> wanted;
    if (!archive.open(path, result.error) || !choose(archive, prefix, wanted, result.error)) return result;
    std::uint64_t total = 0, done = 0;
    // Capped because unpack refuses larger entries anyway, and invented sizes could otherwise
    // overflow the sum.
    for (const Wanted& one : wanted) total += std::min(one.entry->uncompressedSize, kLargestEntry);

    // `failed` also serves the space query below; if that query fails, extraction goes on.
    std::error_code failed, ignored;
    fs::create_directories(target, failed);
    // Judged by whether the folder exists now, not by what creating it reported.
    if (!fs::is_directory(target, ignored)) {
        result.error = "cannot create " + target + ": " + failed.message();
        return result;
    }
    // A small archive can hold more than any disk does.
    if (const fs::space_info disk = fs::space(target, failed); !failed && total > disk.available) {
        result.error =
            std::format("not enough free disk space ({} of {} MB)", disk.available >> 20, total >> 20);
        return result;
    }

    for (const auto& [entry, relative] : wanted) {
        // Asked before each entry, so cancelling takes effect between files and not within one.
        if (progress && !progress(done, total)) {
            result.cancelled = true;
            result.error = "cancelled";
            return result;
        }
        const fs::path to = fs::path(target) / relative;
        // An archive need not list its folders, so parents are made for each file. If that fails,
        // opening the file fails and is reported.
        fs::create_directories(entry->isDir ? to : to.parent_path(), ignored);
        if (entry->isDir) continue;
        if (!writeEntry(archive, *entry, to.string(), result.error)) return result;
        done += entry->uncompressedSize;
        ++result.files;
        result.bytes += entry->uncompressedSize;
    }
    // The answer no longer matters, as everything is written.
    if (progress) progress(total, total);
    result.ok = true;
    return result;
}

} // namespace vyr::formats::zip
