/*
 * Decides which of the files a host offers are needed here, and stores those that arrive.
 * planTransfer first rejects a faulty offer as a whole, then seeks each file among the player's
 * own and in the neighbouring staging folders, and marks the rest as wanted. storeTransferFile
 * checks each received file against the same manifest before writing it. Both work below the
 * staging folder and find a file's place through placeOf.
 */
#include "platform/multiplayer/received_files.h"

#include "formats/data/bytes.h"
#include "formats/text/text_tools.h"
#include "platform/base/safefs.h"

#include <algorithm>
#include <array>
#include <filesystem>
#include <ranges>
#include <set>

namespace vyr::platform {

namespace fs = std::filesystem;
using formats::fileNameOf;
using formats::TransferEntry;
using formats::TransferManifest;

namespace {

// Below the staging folder. The game's own folders get the names under which it looks for them, also where
// case matters.
fs::path placeOf(const std::string& stage, const std::string& path) {
    // Only the first two parts of a path are compared, without regard to case:
    // "DATA/MAPS/Maps/a.map" becomes "data/maps/Maps/a.map". Deeper parts and unknown names keep
    // their spelling.
    constexpr std::array kFolders{"data", "maps", "Missions", "campaigns", "CustomCampaignData"};
    fs::path place(stage);
    int depth = 0;
    for (const fs::path& part : fs::path(path)) {
        const auto known = std::ranges::find_if(kFolders, [&](const char* folder) {
            return formats::lowerCase(folder) == formats::lowerCase(part.string());
        });
        place /= depth++ < 2 && known != kFolders.end() ? fs::path(*known) : part;
    }
    return place;
}

bool write(const std::string& stage, const std::string& path, std::span<const std::uint8_t> bytes,
           std::string& error) {
    std::string reason;
    if (safefs::writeFileVerified(placeOf(stage, path), bytes, reason)) return true;
    error = "cannot write " + fileNameOf(path) + " (" + reason + ")";
    return false;
}

// Why nothing of this offer may be taken, or nothing.
std::string faultOf(const TransferManifest& offered) {
    if (offered.entries.empty() || offered.entries.size() > formats::kMostTransferFiles)
        return "the host's offer is empty or too long";
    std::set<std::string> taken;
    std::uint64_t sum = 0;
    for (const TransferEntry& entry : offered.entries) {
        // An empty path is allowed only for entries that are not sent; the check further down
        // refuses it for the others.
        if (!entry.path.empty()) {
            if (formats::sanitizeTransferPath(entry.path).empty())
                return "the host offered an unsafe file name: " + entry.path;
            // Lower case, because "A.map" and "a.map" would be one file where case does not
            // matter, and the second would overwrite the first.
            if (!taken.insert(formats::lowerCase(entry.path)).second)
                return "the host offered " + entry.path + " twice";
        }
        if (!entry.notSent) {
            if (entry.path.empty() || formats::isOriginalGameFileName(entry.path))
                return "the host offered an original game file: " + entry.path;
            if (entry.size > formats::kLargestTransferFile)
                return "the host offered a file over the size limit";
            // Only files that are really to be sent count towards the total, each after its own
            // size has passed.
            sum += entry.size;
        }
        if (entry.dataPath.contains("..") || entry.dataPath.starts_with('/'))
            return "the host's offer is malformed";
    }
    return sum > formats::kLargestTransfer ? "the host offered more than 50 MB" : "";
}

std::string ownCopy(const TransferEntry& entry, const formats::ContentManifest& own,
                    const std::string& dataDir) {
    // A data path names the file directly. Otherwise the list is searched from its end, so the
    // last present file of that name wins. An empty result means that there is none.
    if (!entry.dataPath.empty()) return formats::transferDataFile(dataDir, entry.dataPath);
    for (const formats::ContentFile& file : own.files | std::views::reverse)
        if (file.present && file.name == entry.name) return file.path;
    return {};
}

// Missions of one campaign share files: this one may have come with another. It is linked, not copied: the
// lobby waits meanwhile, and writing hundreds of files would cost the player his seat.
bool cameBefore(const TransferEntry& entry, const std::string& stage) {
    std::error_code error;
    for (const fs::directory_entry& other : fs::directory_iterator(fs::path(stage).parent_path(), error)) {
        const fs::path came = placeOf(other.path().string(), entry.path), place = placeOf(stage, entry.path);
        // Size and hash decide, not the name alone, as two campaigns may have different files at
        // the same path.
        if (!formats::fileMatches(came.string(), entry.size, entry.hash)) continue;
        fs::create_directories(place.parent_path(), error);
        fs::create_hard_link(came, place, error);
        // If the link fails, for example because the file system has none, the file counts as not
        // found and is requested from the host.
        return !error;
    }
    return false;
}

} // namespace

TransferPlan planTransfer(const TransferManifest& offered, const formats::ContentManifest& own,
                          const std::string& dataDir, const std::string& stage) {
    // One flag for each entry, all false: every refusal returns this, so that nothing is requested
    // along with an error.
    const std::vector<bool> nothing(offered.entries.size());
    TransferPlan plan{.want = nothing, .error = faultOf(offered)};
    if (!plan.error.empty()) return plan;
    std::uint64_t found = 0;
    for (std::size_t i = 0; i < offered.entries.size(); ++i) {
        const TransferEntry& entry = offered.entries[i];
        std::vector<std::uint8_t> bytes;
        if (formats::fileMatches(ownCopy(entry, own, dataDir), entry.size, entry.hash, &bytes)) {
            // Who names one large file thousands of times would fill the disk with its copies.
            found += entry.size;
            // Adds up what is found here, before it is copied. With the 50 MB that faultOf names
            // as the limit, this stops above 250 MB. Copies made until then stay in the staging
            // folder.
            if (found > 5 * formats::kLargestTransfer) return {nothing, "the host's offer is malformed"};
            std::string error;
            // An entry without a path only had to be present and is not copied.
            if (!entry.path.empty() && !write(stage, entry.path, bytes, error)) return {nothing, error};
        } else if (entry.notSent) {
            // What the host does not send must be here already, so a single such gap ends the
            // whole plan. Only this case sets the third value.
            return {nothing,
                    "Missing original game data: install the game data (" +
                        (entry.path.empty() ? entry.name : fileNameOf(entry.path)) + ")",
                    true};
        } else {
            plan.want[i] = !cameBefore(entry, stage);
        }
    }
    return plan;
}

bool storeTransferFile(const TransferManifest& manifest, std::size_t index,
                       std::span<const std::uint8_t> bytes, const std::string& stage, std::string& error) {
    if (index >= manifest.entries.size()) {
        error = "the host sent an unknown file";
        return false;
    }
    const TransferEntry& entry = manifest.entries[index];
    // Checks the entry again by itself, so it does not rely on planTransfer having seen this
    // manifest.
    if (entry.notSent || formats::sanitizeTransferPath(entry.path).empty()) {
        error = "the host sent a file it may not send";
        return false;
    }
    // The size is compared first, which spares hashing data of the wrong length. Nothing reaches
    // the disk until both agree.
    if (bytes.size() != entry.size || formats::fnv1a64(bytes) != entry.hash) {
        error = fileNameOf(entry.path) + " failed its check (size or hash)";
        return false;
    }
    return write(stage, entry.path, bytes, error);
}

} // namespace vyr::platform
