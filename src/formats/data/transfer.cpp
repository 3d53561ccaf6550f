/*
 * Decides which files of a map or mission a host may hand over, and packs and unpacks bytes with
 * zlib. transferManifestOf has fillManifest turn a content manifest into entries. For a
 * transferable file that means passing its target through sanitizeTransferPath, then marking it as
 * not sent if it has an original game file name or an identical copy in the data folder. Limits on
 * size and count follow. A refusal leaves its reason in the manifest's error and no entries.
 */
#include "formats/data/transfer.h"

#include "formats/data/bytes.h"
#include "formats/data/files.h"
#include "formats/text/folders.h"
#include "formats/text/text_tools.h"

#include <zlib.h>

#include <algorithm>
#include <array>
#include <filesystem>
#include <ranges>
#include <set>
#include <string_view>

namespace vyr::formats {

namespace fs = std::filesystem;

namespace {

constexpr std::size_t kLongestPath = 240, kLongestPart = 120;
// These are compared with a lower-cased extension, so an entry must be in lower case and keep its
// dot.
constexpr std::array<std::string_view, 12> kExtensions{".map", ".mis", ".ini", ".txt", ".pal", ".r8",
                                                       ".r16", ".bin", ".uib", ".uil", ".aud", ".rs"};

std::vector<std::string> partsOf(const std::string& path) {
    // Two slashes in a row leave an empty part: "a//b" gives three parts, and isSafePart refuses
    // the middle one.
    return path | std::views::split('/') |
           std::views::transform([](auto part) { return std::string(part.begin(), part.end()); }) |
           std::ranges::to<std::vector>();
}

// Names that some system takes for a device.
bool isDeviceName(const std::string& part) {
    // Cut at the first dot, because "con.txt" still means the device.
    const std::string base = lowerCase(part.substr(0, part.find('.')));
    const bool port = base.size() == 4 && (base.starts_with("com") || base.starts_with("lpt")) &&
                      base[3] >= '0' && base[3] <= '9';
    return port || std::ranges::contains(std::array{"con", "prn", "aux", "nul"}, base);
}

bool isSafePart(const std::string& part) {
    const auto forbidden = [](char c) {
        // Without the cast, bytes above 0x7f would be negative where char is signed, and would
        // count as control characters.
        return static_cast<unsigned char>(c) < 0x20 || c == 0x7f ||
               std::string_view("\"*:<>?\\|").contains(c);
    };
    // The test for a final dot also refuses "." and "..", so no part can lead upwards.
    return !part.empty() && part.size() <= kLongestPart && !std::ranges::any_of(part, forbidden) &&
           !part.ends_with(' ') && !part.ends_with('.') && !isDeviceName(part);
}

// Where the game looks for files of maps, missions and campaigns.
bool isKnownPlace(const std::vector<std::string>& parts) {
    // The index is not checked here, so the number of parts must be known before an index above 0
    // is asked for.
    const auto is = [&](std::size_t index, std::string_view name) { return lowerCase(parts[index]) == name; };
    const std::size_t count = parts.size();
    if (is(0, "data")) return count == 3 && (is(1, "maps") || is(1, "missions"));
    if (is(0, "campaigns")) return count == 2;
    if (!is(0, "customcampaigndata")) return false;
    // Four parts fit "customcampaigndata/a/colours/x.pal"; five to ten need "data" as the fourth,
    // as in "customcampaigndata/a/b/data/maps/x.map".
    return count == 4 ? is(2, "colours") || is(2, "players") : count >= 5 && count <= 10 && is(3, "data");
}

// The part of a mission's own data that replaces a file of the data folder, as a path in that folder.
std::string replacedDataPath(const std::string& path) {
    const std::vector<std::string> parts = partsOf(path);
    if (parts.size() < 5 || lowerCase(parts[0]) != "customcampaigndata" || lowerCase(parts[3]) != "data")
        return {};
    // Dropping the first four parts turns "customcampaigndata/a/b/data/maps/x.map" into
    // "maps/x.map".
    return parts | std::views::drop(4) | std::views::join_with('/') | std::ranges::to<std::string>();
}

} // namespace

// Entries marked as not sent add nothing, so files that players already have do not use up the
// limit for the whole transfer.
std::uint64_t TransferManifest::sendBytes() const {
    std::uint64_t sum = 0;
    for (const TransferEntry& entry : entries)
        if (!entry.notSent) sum += entry.size;
    return sum;
}

std::string sanitizeTransferPath(const std::string& path) {
    // The empty path has to leave here: it splits into no parts, and parts.back() needs one.
    if (path.empty() || path.size() > kLongestPath) return {};
    const std::vector<std::string> parts = partsOf(path);
    // For fs::path a bare ".map" is a name without an extension, so such a file is refused.
    const std::string extension = lowerCase(fs::path(parts.back()).extension().string());
    const bool safe = std::ranges::all_of(parts, isSafePart) && std::ranges::contains(kExtensions, extension);
    // The path keeps its own upper and lower case; only the comparisons ignore it.
    return safe && isKnownPlace(parts) ? path : std::string();
}

std::string transferDataFile(const std::string& dataDir, const std::string& path) {
    const fs::path file(path);
    return findOverlayFile("", dataDir, file.parent_path().string(), file.filename().string());
}

bool fileMatches(const std::string& path, std::uint64_t size, std::uint64_t hash,
                 std::vector<std::uint8_t>* bytes) {
    std::error_code error;
    // The size is asked first, so that a file of the wrong length is not read and hashed. A
    // missing file sets the error and does not match.
    if (path.empty() || fs::file_size(path, error) != size || error) return false;
    try {
        std::vector<std::uint8_t> file = readFile(path);
        // The file may have changed since its size was asked, so the bytes actually read are
        // measured again.
        if (file.size() != size || fnv1a64(file) != hash) return false;
        if (bytes) *bytes = std::move(file);
        return true;
    } catch (const std::exception&) {
        return false;
    }
}

static void fillManifest(TransferManifest& manifest, const ContentManifest& content,
                         const std::string& dataDir) {
    // Holds lower-cased paths: "data/maps/A.map" and "data/maps/a.map" would be one file on a
    // system that ignores case.
    std::set<std::string> taken;
    for (const ContentFile& file : content.files) {
        if (file.origin == ContentOrigin::Value || !file.present) continue;
        // notSent starts as true and path as empty. An entry that is not transferable keeps both,
        // which means that players must have the file already.
        TransferEntry entry{.name = file.name, .size = file.size, .hash = file.hash, .source = file.path};
        if (file.origin == ContentOrigin::Transferable) {
            entry.path = sanitizeTransferPath(file.target);
            const std::string name = fileNameOf(file.path);
            if (entry.path.empty()) {
                manifest.error = "the file " + name + " cannot be sent (its type or place is not allowed)";
                return;
            }
            if (!taken.insert(lowerCase(entry.path)).second) {
                manifest.error = "two files would go to " + entry.path;
                return;
            }
            entry.notSent = isOriginalGameFileName(name) || isOriginalGameFileName(file.target);
            if (!entry.notSent) {
                // Mission data may merely repeat a file of the data folder. Then the entry names
                // that file in dataPath, and nothing has to travel.
                const std::string replaced = replacedDataPath(entry.path);
                if (!replaced.empty() &&
                    fileMatches(transferDataFile(dataDir, replaced), entry.size, entry.hash)) {
                    entry.notSent = true;
                    entry.dataPath = replaced;
                }
            }
            // Checked only after notSent is settled, since a file that stays at home may be of any
            // size.
            if (!entry.notSent && entry.size > kLargestTransferFile) {
                manifest.error = "the file " + name + " is too large to send";
                return;
            }
        }
        manifest.entries.push_back(std::move(entry));
    }
    if (manifest.entries.size() > kMostTransferFiles) {
        manifest.error = "too many files to send";
    } else if (std::ranges::all_of(manifest.entries, &TransferEntry::notSent)) {
        manifest.error = "nothing to send: this map / mission is part of the original game data";
        manifest.nothingToSend = true;
    } else if (manifest.sendBytes() > kLargestTransfer) {
        manifest.error = "too large to send (more than 50 MB)";
    }
}

TransferManifest transferManifestOf(const ContentManifest& content, const std::string& dataDir,
                                    std::uint64_t contentKey) {
    TransferManifest manifest;
    manifest.contentKey = contentKey;
    if (content.loadable)
        fillManifest(manifest, content, dataDir);
    else
        manifest.error = "the host cannot load this map / mission itself";
    // fillManifest may stop halfway with some entries already in the list. They go, so that an
    // error and entries do not occur together.
    if (!manifest.error.empty()) manifest.entries.clear();
    return manifest;
}

bool deflateZlib(std::span<const std::uint8_t> bytes, std::vector<std::uint8_t>& out) {
    // compressBound gives the worst case, so the output has room even for data that grows.
    // compress2 then replaces size with the length really used.
    uLongf size = compressBound(bytes.size());
    out.resize(size);
    const bool smaller =
        compress2(out.data(), &size, bytes.data(), bytes.size(), 6) == Z_OK && size < bytes.size();
    out.resize(smaller ? size : 0);
    return smaller;
}

bool inflateZlib(std::span<const std::uint8_t> packed, std::size_t size, std::vector<std::uint8_t>& out) {
    constexpr std::size_t most = 0x7fffffff;
    // uLong has only 32 bits on some platforms. Below this limit both sizes fit, and the spare
    // byte cannot make the buffer size wrap to zero.
    if (packed.size() > most || size > most) return false;
    out.resize(size + 1); // one to spare: what is longer does not pass for complete
    uLongf length = out.size();
    // With size 100 the buffer holds 101 bytes. A stream of 101 gives the wrong length, and a
    // longer one fails for lack of room.
    const bool done = uncompress(out.data(), &length, packed.data(), packed.size()) == Z_OK && length == size;
    out.resize(done ? size : 0);
    return done;
}

} // namespace vyr::formats
