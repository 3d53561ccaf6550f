// From a pack's archive to the folder that the game reads. The new copy is complete beside its place before
// the old one is touched.
#include "formats/archives/zip.h"
#include "platform/base/folder_lock.h"
#include "platform/base/safefs.h"
#include "platform/data/language.h"
#include "platform/downloads/art_pack_downloader.h"
#include "platform/downloads/version.h"
#include "render/sprites/art_pack.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <format>
#include <span>
#include <thread>
#include <utility>
#include <vector>

namespace vyr::platform {

namespace fs = std::filesystem;
using formats::ArtPackManifest;
using render::ArtPack;

namespace {

bool isVoices(const ArtPackManifest& item) {
    return item.install == formats::kInstallVoices;
}

std::span<const std::uint8_t> bytesOf(const std::string& text) {
    return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

std::string inTheWay(const std::string& voices) {
    return "a voice set that was not downloaded is already in " + voices + " - move it away first";
}

// A line break in a manifest's value must not become a line of its own.
std::string recordOf(const ArtPackManifest& item) {
    std::string record = "; written by the Corvane art pack download (platform/artpack_download)\n";
    const auto add = [&](const char* key, std::string value) {
        // A version made of "1.2", a line break and "sha256=x" becomes the one value "1.2
        // sha256=x". The cast keeps bytes above 127 from counting as negative, so UTF-8 letters
        // survive.
        std::ranges::replace_if(
            value, [](char c) { return static_cast<unsigned char>(c) < 32 || c == 127; }, ' ');
        record += std::string(key) + "=" + value + "\n";
    };
    add("name", item.name);
    add("version", item.version);
    add("sha256", item.sha256);
    add("licence", item.licence);
    return record;
}

// The archive's folder that holds the pack; empty when there is none. A main pack is known by its pack.ini
// and may lie in a folder of another name; an extra has none, but its folder has its name.
std::string rootIn(const formats::zip::Archive& archive, const ArtPackManifest& item) {
    constexpr std::string_view kSettings = "/pack.ini";
    const std::array roots{item.name, "artpacks/" + item.name};
    std::vector<std::string> candidates;
    for (const formats::zip::Entry& entry : archive.entries) {
        std::string path = formats::zip::safeRelativePath(entry.name);
        if (!path.ends_with(kSettings)) continue;
        path.resize(path.size() - kSettings.size());
        // For an item named hd, "hd/pack.ini" or "artpacks/hd/pack.ini" settles it at once.
        // Otherwise "x/y/pack.ini" is still a candidate, its folder having one slash, while
        // "x/y/z/pack.ini" lies too deep.
        if (std::ranges::contains(roots, path)) return path;
        if (std::ranges::count(path, '/') <= 1) candidates.push_back(std::move(path));
    }
    // Two candidates leave it open which one is meant, so a main pack needs exactly one.
    if (!item.isExtra) return candidates.size() == 1 ? candidates[0] : "";
    for (const formats::zip::Entry& entry : archive.entries) {
        const std::string path = formats::zip::safeRelativePath(entry.name);
        // The slash keeps a folder hd2 from passing for hd.
        for (const std::string& root : roots)
            if (path.starts_with(root + "/")) return root;
    }
    return {};
}

constexpr std::string_view kOldMark = ".old-"; // before the name of a pack that is being replaced

bool move(const fs::path& from, const fs::path& to, std::string& error) {
    if (safefs::movePath(from, to, error)) return true;
    SDL_Log("Art pack: rename %s -> %s failed: %s", from.c_str(), to.c_str(), error.c_str());
    return false;
}

bool isReplaced(const fs::path& folder) {
    std::error_code unknown;
    return folder.filename().string().starts_with(kOldMark) && fs::is_directory(folder, unknown);
}

// Puts a replaced pack back when its successor never came into its place.
void restore(const fs::path& old) {
    if (!isReplaced(old)) return;
    const fs::path pack = old.parent_path() / old.filename().string().substr(kOldMark.size());
    std::error_code unknown;
    std::string error;
    // Moves only into a vacant place, and only when that is certain: if the pack exists, its
    // successor arrived and the old copy is a mere leftover. A failed check leaves everything as
    // it is.
    if (!fs::exists(pack, unknown) && !unknown && move(old, pack, error)) ArtPack::invalidate();
}

} // namespace

// Repairs replacements that ended between the two renames of install(). The paths are gathered
// before anything moves, since renaming entries during the iteration could disturb it.
void ArtPackDownloader::restoreReplacedPacks() {
    std::error_code failed;
    std::vector<fs::path> folders;
    if (const std::string packs = ArtPack::userDir(); !packs.empty())
        for (fs::directory_iterator entry(packs, failed), end; !failed && entry != end;
             entry.increment(failed))
            folders.push_back(entry->path());
    // The voices need not lie among the packs, so their one possible old folder is named directly.
    // If it does not exist, the filter below drops it.
    if (const fs::path voices = defaultAiVoicesDir(); !voices.empty())
        folders.push_back(voices.parent_path() / (std::string(kOldMark) + voices.filename().string()));
    std::erase_if(folders, [](const fs::path& folder) { return !isReplaced(folder); });
    if (folders.empty()) return;
    FolderLock lock(ArtPack::userDir());
    if (lock.take()) std::ranges::for_each(folders, restore); // or another program is about to replace them
}

// Refuses what cannot work before it waits or downloads, then takes the lock on the packs folder
// before anything is fetched or moved.
bool ArtPackDownloader::installItem(const Manifest& item) {
    if (!item.minEngine.empty() && formats::compareVersions(appVersion(), item.minEngine) < 0)
        return fail(State::Failed, "this art pack needs Corvane " + item.minEngine + " or newer");
    if (ArtPack::userDir().empty()) return fail(State::Failed, "no writable app data folder");
    const std::string destination = installDir(item);
    if (foreignVoiceSet(item, destination)) return fail(State::Failed, inTheWay(destination));
    change([&](Status& status) {
        status.state = State::Downloading;
        status.message.clear();
        status.total = item.size;
        status.done = 0;
        status.bytesPerSecond = 0;
    });

    const fs::path packs = ArtPack::userDir(), folder = packs / ".download";
    FolderLock lock(packs);
    bool waited = false;
    // Tries again every 100 ms, so a cancel is still heard. waited stays false when the first try
    // gets the lock, and the download then goes ahead even if the same pack is installed.
    for (; !lock.take(); waited = true) {
        if (cancel_) return fail(State::Cancelled, "cancelled");
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
    }
    // What the other program has installed need not come twice.
    if (!(waited && installed(item).sha256 == item.sha256) && !fetchAndInstall(item, folder)) return false;
    ArtPack::invalidate();
    if (isVoices(item)) noteAiVoicesChanged();
    SDL_Log("Art pack %s %s installed in %s", item.name.c_str(), item.version.c_str(), destination.c_str());
    return true;
}

bool ArtPackDownloader::fetchAndInstall(const Manifest& item, const fs::path& folder) {
    std::string error;
    if (!safefs::ensureDir(folder, &error))
        return fail(State::Failed, "cannot create " + folder.string() + ": " + error);

    // The archive and what comes out of it lie side by side for a while. What has arrived of it has its room.
    constexpr std::uint64_t kSpare = 64 << 20;
    // The checksum's first 16 characters are part of the name, so that another version of the pack
    // does not go on from this one's bytes.
    const fs::path partial = folder / std::format("{}-{}.zip.part", item.name, item.sha256.substr(0, 16));
    std::error_code unknown, none, ignored;
    const fs::space_info disk = fs::space(folder, unknown);
    const std::uint64_t size = fs::file_size(partial, none), arrived = none ? 0 : std::min(size, item.size);
    // For an item of 300 MiB of which 100 have arrived, 564 MiB must be free: 2 x 300 + 64 - 100.
    // If the free space cannot be told, the download is tried anyway.
    if (!unknown && disk.available + arrived < 2 * item.size + kSpare)
        return fail(State::Failed,
                    "not enough free disk space (needs about " + formatBytes(2 * item.size) + ")");

    // After a failure the partial file stays, unless verify() threw it out, so that a retry can go
    // on from it. A complete one skips the download but not the check.
    if (!downloadZip(item, partial) || !verify(item, partial) || !install(item, partial)) return false;
    fs::remove(partial, ignored);
    fs::remove(folder, ignored); // when nothing else waits there
    return true;
}

bool ArtPackDownloader::install(const Manifest& item, const fs::path& zip) {
    std::string manifestText;
    {
        const std::scoped_lock lock(mutex_);
        manifestText = manifestText_;
        status_.state = State::Installing;
        status_.done = 0;
    }
    std::string error;
    formats::zip::Archive archive;
    if (!archive.open(zip, error)) return fail(State::Failed, "cannot read the pack: " + error);
    const std::string root = rootIn(archive, item);
    if (root.empty())
        return fail(State::Failed, "the zip has no " + item.name + (item.isExtra ? "/ folder" : "/pack.ini"));
    const fs::path destination = installDir(item);
    if (destination.empty()) return fail(State::Failed, "no writable folder for " + item.name);
    const fs::path parent = destination.parent_path();
    // Has the same parent as the destination, so that putting it in place is a rename within one
    // folder and not a copy.
    const fs::path staging = parent / (".install-" + item.name);
    const fs::path old = parent / (std::string(kOldMark) + destination.filename().string());
    safefs::ensureDir(parent);
    // Must come before old is removed below: after an interrupted replacement that may be the only
    // copy of the pack.
    restore(old);
    std::error_code ignored;
    safefs::removeTree(staging);
    safefs::removeTree(old);

    const auto failed = [&](const std::string& message) {
        safefs::removeTree(staging);
        return fail(State::Failed, message);
    };
    const formats::zip::ExtractResult unpacked =
        formats::zip::extractAll(zip, staging, root, [&](std::uint64_t done, std::uint64_t total) {
            change([&](Status& status) {
                status.done = done;
                status.total = total;
            });
            return !cancel_;
        });
    if (!unpacked.ok) return failed("unpacking failed: " + unpacked.error);
    if (!item.isExtra && !fs::is_regular_file(staging / "pack.ini", ignored))
        return failed("the unpacked pack has no pack.ini");
    // Written while still in staging, so that the pack comes into place together with its record.
    // Without it foreignVoiceSet() would take a downloaded voice set for one that was not.
    if (!safefs::writeFileVerified(staging / "installed.ini", bytesOf(recordOf(item)), error))
        return failed("unpacking failed: " + error);
    // The result is not looked at: the pack installs even without this copy of the manifest.
    if (!manifestText.empty())
        safefs::writeFileVerified(staging / "artpack-manifest.json", bytesOf(manifestText), error);

    if (foreignVoiceSet(item, destination)) return failed(inTheWay(destination)); // it came meanwhile
    const bool replaces = fs::exists(destination, ignored);
    // Between this rename and the next there is no pack in its place. If the program ends here,
    // the copy under the .old- name is what restore() brings back.
    if (replaces && !move(destination, old, error))
        return failed(
            "cannot replace the installed pack (a file is in use - close the game's other windows or "
            "exclude the folder from antivirus): " +
            error);
    if (!move(staging, destination, error)) {
        std::string lost;
        // Has an error string of its own, so that the message below still tells why the new pack
        // could not move in.
        if (replaces) move(old, destination, lost);
        return failed(std::format(
            "cannot install the pack into {} ({} chars; antivirus or a path that is too long?): {}",
            destination.string(), destination.string().size(), error));
    }
    // Only now can the old copy be spared. Should some of it remain, restore() leaves it alone
    // because the place is taken, and the next install() clears it.
    safefs::removeTree(old);
    SDL_Log("Art pack: unpacked %zu files (%s) into %s", static_cast<std::size_t>(unpacked.files),
            formatBytes(unpacked.bytes).c_str(), destination.c_str());
    return true;
}

} // namespace vyr::platform
