// Opening an installer: where its data lies, how it is packed, and which files its script installs.
#include "formats/archives/nsis.h"

#include "formats/archives/nsis_streams.h"
#include "formats/data/bytes.h"
#include "formats/text/text_tools.h"

#include <algorithm>
#include <array>
#include <format>
#include <map>
#include <optional>
#include <span>
#include <string_view>
#include <utility>

namespace vyr::formats::nsis {

namespace {

// The code turns an installer into an Archive in steps that must run in this order.
// readFirstHeader finds the header and sets the bounds of the data; readHeaderBlock tries one
// packing after another inside them until the header block unpacks; readScript then walks the
// script's entries once. During that walk Script holds the variables and the output folder as the
// entries so far have left them, and FileList gathers the paths that result.
constexpr std::size_t kPiece = 0x100000;
constexpr std::size_t kFirstHeaderSize = 28;
constexpr std::size_t kHeaderAlignment = 512;
constexpr std::uint32_t kPackedBlock = 0x80000000; // in the size of a block
constexpr std::string_view kMagic = "\xEF\xBE\xAD\xDENullsoftInst";

// Folders that only the running installer knows stand in texts as these.
constexpr char kInstDir = 1, kPluginsDir = 2, kUnresolved = 3;
constexpr std::size_t kLongestString = 65536;

// --- Where the data lies -----------------------------------------------------------------------------------

std::uint64_t findFirstHeader(InFile& file) {
    std::vector<std::uint8_t> piece;
    for (std::uint64_t at = 0; at < file.size(); at += kPiece) {
        piece.resize(std::min<std::uint64_t>(kPiece, file.size() - at));
        file.readAt(at, piece);
        // A piece is a multiple of 512 long, so the steps carry on evenly from one piece to the
        // next and a header of 28 bytes never straddles two. The condition only drops a tail too
        // short to hold one.
        for (std::size_t i = 0; i + kFirstHeaderSize <= piece.size(); i += kHeaderAlignment)
            if (std::string_view(reinterpret_cast<const char*>(&piece[i + 4]), kMagic.size()) == kMagic)
                return at + i;
    }
    throw Error(ErrorKind::NotInstaller, "not an NSIS installer (no NullsoftInst header)");
}

void readFirstHeader(InFile& file, Archive& archive) {
    archive.headerOffset = findFirstHeader(file);
    std::array<std::uint8_t, kFirstHeaderSize> header;
    file.readAt(archive.headerOffset, header);
    const std::uint32_t flags = u32At(header, 0), length = u32At(header, 24);
    archive.headerSize = u32At(header, 20);
    if (flags & 1) throw Error(ErrorKind::NotInstaller, "this is an uninstaller, not an installer");
    // The length counts from the header's first byte to the end of the checksum. At the least, 32,
    // the header takes 28 and the checksum 4, so dataStart and dataEnd meet but never cross.
    if (length < 32 || length > file.size() - archive.headerOffset)
        throw Error(ErrorKind::Truncated, "installer is truncated");
    archive.dataStart = archive.headerOffset + kFirstHeaderSize;
    archive.hasChecksum = !(flags & 4);
    archive.dataEnd = archive.headerOffset + length - (archive.hasChecksum ? 4 : 0);
    if (archive.headerSize < 64 || archive.headerSize > 0x4000000)
        throw Error(ErrorKind::Corrupt, "implausible header size");
}

// --- How it is packed --------------------------------------------------------------------------------------

struct Candidate {
    Layout layout;
    Compression compression;
    bool filterByte = false; // before the packed data
};

// LZMA properties are one byte of packed settings, at most 0xe0, and a dictionary size, lowest
// byte first; the packed data behind them opens with a 0. So 5d 00 00 80 00 00 passes: 93 for the
// settings and a dictionary of 0x800000, within the 4 KiB to 1 GiB accepted. The caller must
// supply at + 6 bytes.
bool lzmaAt(std::span<const std::uint8_t> start, std::size_t at) {
    const std::uint32_t dictionary = u32At(start, at + 1);
    return start[at] <= 0xe0 && dictionary >= 0x1000 && dictionary <= 0x40000000 && start[at + 5] == 0;
}

// Nothing names the packing: the first bytes only say what is worth a try.
std::vector<Candidate> candidates(std::span<const std::uint8_t> start) {
    std::vector<Candidate> list;
    // Several guesses may hold at once, and they are tried in the order of this list. 5d 00 00 80
    // 00 00 looks like solid LZMA, but as one word it is 0x8000005d, so the packed bit is set too
    // and non-solid deflate is listed behind it.
    if (lzmaAt(start, 11)) list.emplace_back(Layout::Chunked64, Compression::Lzma);
    if (lzmaAt(start, 0)) list.emplace_back(Layout::Solid, Compression::Lzma);
    if (start[0] <= 1 && lzmaAt(start, 1)) {
        // The list is built outside the try block of readHeaderBlock, so this ends the opening
        // without trying another candidate.
        if (start[0] == 1)
            throw Error(ErrorKind::Unsupported, "LZMA with the BCJ x86 filter is not supported");
        list.emplace_back(Layout::Solid, Compression::Lzma, true);
    }
    if (u32At(start, 0) & kPackedBlock) {
        if (lzmaAt(start, 4)) list.emplace_back(Layout::NonSolid, Compression::Lzma);
        list.emplace_back(Layout::NonSolid, Compression::Deflate);
    } else {
        list.emplace_back(Layout::NonSolid, Compression::Stored);
    }
    list.emplace_back(Layout::Solid, Compression::Deflate);
    return list;
}

// The header block, when the data really is packed that way.
std::optional<std::vector<std::uint8_t>> tryLayout(InFile& file, Archive& archive, bool filterByte) {
    std::vector<std::uint8_t> header;
    if (archive.layout == Layout::NonSolid) {
        const std::uint32_t word = file.u32At(archive.dataStart), length = word & ~kPackedBlock;
        const std::uint64_t start = archive.dataStart + 4;
        if (start > archive.dataEnd || length > archive.dataEnd - start) return std::nullopt;
        archive.fileDataStart = start + length;
        const bool packed = word & kPackedBlock;
        // A stored block is as long as its content, so any other length rules the layout out. A
        // packed one can only be judged by unpacking it.
        if (!packed && length != archive.headerSize) return std::nullopt;
        header.resize(archive.headerSize);
        readExactly(*makeBlockStream(file, packed ? archive.compression : Compression::Stored, start,
                                     archive.fileDataStart),
                    header);
        return header;
    }
    // After a success the shift stays in the archive, so extraction starts behind the filter byte
    // as well. After a failure readHeaderBlock restores its copy before the next try.
    if (filterByte) archive.dataStart++;
    const auto stream = makeSolidStream(file, archive, 1);
    // A solid stream opens with the header's unpacked size, in 8 bytes for Chunked64 and 4
    // otherwise. In the short form the upper half keeps its zeros and passes the test below.
    std::array<std::uint8_t, 8> size{};
    readExactly(*stream, std::span(size).first(archive.layout == Layout::Chunked64 ? 8 : 4));
    if (u32At(size, 0) != archive.headerSize || u32At(size, 4) != 0) return std::nullopt;
    header.resize(archive.headerSize);
    readExactly(*stream, header);
    return header;
}

std::vector<std::uint8_t> readHeaderBlock(InFile& file, Archive& archive) {
    std::array<std::uint8_t, 32> start{};
    file.readAt(archive.dataStart,
                std::span(start).first(std::min<std::uint64_t>(32, archive.dataEnd - archive.dataStart)));
    const Archive before = archive;
    for (const auto& [layout, compression, filterByte] : candidates(start)) {
        archive = before;
        archive.layout = layout;
        archive.compression = compression;
        try {
            if (auto header = tryLayout(file, archive, filterByte)) return std::move(*header);
        } catch (const std::exception&) { // not this one
        }
    }
    throw Error(ErrorKind::Corrupt,
                "unsupported or corrupt data block (BZIP2, deflate or an unknown NSIS variant?)");
}

// --- The script's texts ------------------------------------------------------------------------------------

enum Variable : std::int32_t { kVarInstDir = 21, kVarOutDir = 22, kVarPluginsDir = 26 };

// Variables hold finished text, expanded when they were assigned, so str gives the right answer
// only if the entries are handled in order. The block is borrowed and must outlive the script.
// stringsEnd must not lie beyond the block, since the readers check against nothing else.
struct Script {
    std::span<const std::uint8_t> block;
    bool unicode = false;
    bool nsis3Codes = true;
    std::uint32_t stringsOffset = 0, stringsEnd = 0;
    std::map<std::int32_t, std::string> vars{};
    std::string outDir{kUnresolved};

    std::string var(std::int32_t index) const {
        if (index == kVarPluginsDir) return {kPluginsDir};
        if (index == kVarOutDir) return outDir;
        if (index == kVarInstDir) return {kInstDir};
        const auto found = vars.find(index);
        return found == vars.end() ? std::string{kUnresolved} : found->second;
    }

    // The index counts characters: 10 lies 20 bytes into the texts for Unicode, 10 for ANSI. The
    // sum is made in 64 bits, so a huge index lands past stringsEnd and gives an empty text
    // instead of wrapping round.
    std::string str(std::int32_t index) const {
        if (index < 0) return {kUnresolved};
        const std::uint64_t at = stringsOffset + std::uint64_t(unicode ? 2 : 1) * std::uint32_t(index);
        std::string text = unicode ? wide(at) : narrow(at);
        // A variable that is set to itself twice over would double without end.
        return text.size() > kLongestString ? std::string{kUnresolved} : text;
    }

private:
    // Units 1 to 4 are codes that take the next unit as their argument: 3 brings in a variable, 4
    // takes the unit literally, 1 and 2 leave the unresolved mark. A code with nothing behind it
    // ends the text.
    std::string wide(std::uint64_t at) const {
        std::string text;
        const auto more = [&] { return at + 2 <= stringsEnd && text.size() <= kLongestString; };
        const auto next = [&] { return u16At(block, std::exchange(at, at + 2)); };
        while (more()) {
            std::uint32_t unit = next();
            if (unit == 0) break;
            if (unit > 4) {
                // Two halves make one character: d83d de00 gives 0x10000 + (0x3d << 10) + 0x200 =
                // 0x1f600. The position moves on only when the second half fits; otherwise that
                // unit is read again by itself.
                if (unit >= 0xd800 && unit < 0xdc00 && more())
                    if (const std::uint32_t low = u16At(block, at); low >= 0xdc00 && low < 0xe000) {
                        unit = 0x10000 + ((unit - 0xd800) << 10) + (low - 0xdc00);
                        at += 2;
                    }
                appendUtf8(text, unit);
                continue;
            }
            if (!more()) break;
            const std::uint32_t value = next();
            // The number has 14 bits, seven from each byte, without their top bits. 0x8095 gives
            // 0x15 = 21, the installation folder; 0x8195 gives 0x80 | 0x15 = 149.
            if (unit == 3)
                text += var(static_cast<std::int32_t>((value >> 1 & 0x3f80) | (value & 0x7f)));
            else if (unit == 4)
                appendUtf8(text, value);
            else
                text += kUnresolved;
        }
        return text;
    }

    std::string narrow(std::uint64_t at) const {
        enum Code : std::uint32_t { Language = 1, Shell, Var, Skip };
        std::string text;
        while (at < stringsEnd && text.size() <= kLongestString) {
            const std::uint32_t byte = block[at++];
            if (byte == 0) break;
            // Without nsis3Codes the codes count down from 255: byte 253 gives 256 - 253 = 3, a
            // variable, and 252 gives 4. The letter 65 gives 191 and is plain text.
            const std::uint32_t code = nsis3Codes ? byte : 256 - byte;
            if (code > Skip) {
                appendUtf8(text, byte);
            } else if (code == Skip) {
                if (at < stringsEnd) appendUtf8(text, block[at++]);
            } else {
                if (at + 2 > stringsEnd) break;
                const std::uint32_t low = block[at], high = block[at + 1];
                at += 2;
                if (code == Var)
                    text += var(static_cast<std::int32_t>((high << 7 & 0x3fff) | (low & 0x7f)));
                else
                    text += kUnresolved;
            }
        }
        return text;
    }
};

// The path below the installation's folder; empty when it lies elsewhere or is not safe.
std::string relativeInstPath(std::string_view target) {
    if (!target.starts_with(kInstDir)) return {};
    target.remove_prefix(1);
    std::string path;
    while (!target.empty()) {
        std::string_view part = target.substr(0, target.find_first_of("\\/"));
        target.remove_prefix(std::min(part.size() + 1, target.size()));
        if (part.empty() || part == ".") continue;
        // A mark inside the path stands for a folder that is not known here, and a colon for a
        // drive or stream. Either refuses the whole path.
        if (part == ".." || std::ranges::any_of(part, [](char c) { return (c >= 0 && c <= 3) || c == ':'; }))
            return {};
        while (part.ends_with('.') || part.ends_with(' ')) part.remove_suffix(1);
        // Windows ignores dots and spaces at the end of a name. A part made of nothing else, such
        // as three dots, refuses the path.
        if (part.empty()) return {};
        if (!path.empty()) path += '/';
        path += part;
    }
    return path;
}

// --- The script --------------------------------------------------------------------------------------------

// Folders keep the spelling first seen; a file named again takes the place of the earlier one.
class FileList {
public:
    explicit FileList(std::vector<File>& to) : files_(to) {}
    void add(std::string path, std::uint64_t dataOffset, std::uint64_t fileTime) {
        for (std::size_t slash = path.find('/'); slash != std::string::npos;
             slash = path.find('/', slash + 1)) {
            const std::string folder = path.substr(0, slash);
            path.replace(0, slash, folders_.try_emplace(lowerCase(folder), folder).first->second);
        }
        // The place is an index because files_ may move its elements as it grows. A repeated path
        // keeps its first position in the list but takes the offset and time of the latest entry
        // that names it.
        const auto [place, isNew] = places_.try_emplace(lowerCase(path), files_.size());
        if (isNew) files_.emplace_back();
        files_[place->second] = {std::move(path), dataOffset, fileTime};
    }

private:
    std::vector<File>& files_;
    std::map<std::string, std::string> folders_;
    std::map<std::string, std::size_t> places_;
};

// readScript puts the output folder before names that fail this test. A name that starts with the
// unresolved mark counts as complete too, and relativeInstPath then turns it down.
bool isComplete(std::string_view name) {
    return (!name.empty() && name[0] >= kInstDir && name[0] <= kUnresolved) ||
           (name.size() >= 2 && (name[1] == ':' || name.starts_with("\\\\")));
}

bool hasUnicodeStrings(const Script& script, std::uint32_t sectionsOffset, std::uint32_t sectionsCount,
                       std::uint32_t entriesOffset) {
    if (sectionsCount != 0 && entriesOffset > sectionsOffset) {
        const std::uint32_t sectionSize = (entriesOffset - sectionsOffset) / sectionsCount;
        if (sectionSize == 0x418 || sectionSize == 0x818) return sectionSize == 0x818;
    }
    // Of the sizes that say nothing: most texts are Latin, so every second byte is 0.
    std::uint32_t samples = 0, zeros = 0;
    for (std::uint64_t at = script.stringsOffset + std::uint64_t(1); at < script.stringsEnd && samples < 2048;
         at += 2, samples++)
        if (script.block[at] == 0) zeros++;
    // Unicode needs more than 60 percent zeros: 61 of 100 samples will do, 60 will not. With fewer
    // than 17 samples the answer is ANSI.
    return samples >= 17 && zeros * 10 > samples * 6;
}

void readScript(std::span<const std::uint8_t> block, Archive& archive) {
    if (block.size() < 68) throw Error(ErrorKind::Corrupt, "header block too small");
    const std::uint32_t sectionsOffset = u32At(block, 0x0c), sectionsCount = u32At(block, 0x10);
    const std::uint32_t entriesOffset = u32At(block, 0x14), entriesCount = u32At(block, 0x18);
    const std::uint32_t stringsOffset = u32At(block, 0x1c), languagesOffset = u32At(block, 0x24);
    if (entriesOffset >= block.size() || stringsOffset > block.size() || entriesOffset >= stringsOffset ||
        entriesCount == 0)
        throw Error(ErrorKind::Corrupt, "bad header block table");
    // The entries are taken to fill the space up to the texts: 100 of them from 1000 to 3800 give
    // 28 bytes each. Rounding down keeps the last one inside that space.
    const std::uint32_t entrySize = archive.entrySize = (stringsOffset - entriesOffset) / entriesCount;
    // An entry is an opcode and parameters of 4 bytes each. The least size, 28, leaves room for
    // p(0) to p(5), the highest one read below.
    if (entrySize < 28 || entrySize > 64 || entrySize % 4 != 0)
        throw Error(ErrorKind::Corrupt, "bad script entry size");

    Script script{.block = block, .stringsOffset = stringsOffset};
    script.stringsEnd = languagesOffset > stringsOffset && languagesOffset <= block.size()
                            ? languagesOffset
                            : static_cast<std::uint32_t>(block.size());
    script.unicode = archive.unicode =
        hasUnicodeStrings(script, sectionsOffset, sectionsCount, entriesOffset);
    if (!script.unicode)
        script.nsis3Codes =
            std::ranges::any_of(block.subspan(stringsOffset, script.stringsEnd - stringsOffset),
                                [](std::uint8_t byte) { return byte >= 1 && byte <= 4; });

    enum Opcode : std::uint32_t { CreateFolder = 11, ExtractFile = 20, Assign = 25, AssignWide = 27 };
    const bool wide = entrySize >= 36; // installers for large files have more in each entry
    FileList list(archive.files);
    // Entries are taken as they stand and no jump is followed, so files on both sides of a choice
    // in the script are listed.
    for (std::uint32_t i = 0; i < entriesCount; i++) {
        const std::size_t at = entriesOffset + std::size_t(i) * entrySize;
        const auto p = [&](std::size_t n) { return u32At(block, at + 4 + 4 * n); };
        const auto textOf = [&](std::size_t n) { return script.str(static_cast<std::int32_t>(p(n))); };
        const auto u64 = [&](std::size_t n) { return p(n) | std::uint64_t(p(n + 1)) << 32; };
        const std::uint32_t opcode = u32At(block, at);
        if (opcode == (wide ? AssignWide : Assign)) {
            const auto variable = static_cast<std::int32_t>(p(0));
            // With p(2) or p(3) set the value is not worked out, and files placed through this
            // variable count as skipped.
            std::string value = p(2) == 0 && p(3) == 0 ? textOf(1) : std::string{kUnresolved};
            if (variable == kVarOutDir)
                script.outDir = std::move(value);
            else if (variable != kVarInstDir && variable != kVarPluginsDir)
                script.vars[variable] = std::move(value);
        } else if (opcode == CreateFolder && p(1) != 0) {
            script.outDir = textOf(0);
        } else if (opcode == ExtractFile) {
            // In a wide entry the data offset fills p(2) and p(3), and the time p(4) and p(5).
            // Otherwise the offset is p(2) alone and the time moves up to p(3) and p(4).
            const std::string name = textOf(1);
            std::string path = relativeInstPath(isComplete(name) ? name : script.outDir + "\\" + name);
            if (path.empty())
                archive.skipped++;
            else
                list.add(std::move(path), wide ? u64(2) : p(2), wide ? u64(4) : u64(3));
        }
    }
}

} // namespace

Archive open(const std::string& path) {
    InFile file(path);
    Archive archive;
    archive.path = path;
    readFirstHeader(file, archive);
    // The header block is a temporary that lives until readScript returns. Script points into it,
    // while the archive receives only copies.
    readScript(readHeaderBlock(file, archive), archive);
    return archive;
}

std::string Archive::describe() const {
    // The enum values serve as indexes, so both arrays must keep the order of Compression and
    // Layout and grow with them.
    constexpr std::array packings{"stored", "LZMA", "deflate", "BZIP2"};
    constexpr std::array layouts{"solid", "non-solid", "chunked64 solid"};
    return std::format("NSIS {}, {} {}, {} files under $INSTDIR", unicode ? "Unicode" : "ANSI",
                       packings[static_cast<std::size_t>(compression)],
                       layouts[static_cast<std::size_t>(layout)], files.size());
}

} // namespace vyr::formats::nsis
