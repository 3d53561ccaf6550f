/*
 * Presents an ISO image or a folder tree as one Disc: a flat list of files and a way to open one
 * by its listed name. openDisc() chooses the kind, and that kind's constructor fills items, label
 * and description or throws, so callers never hold a disc without its list. A folder is first
 * resolved to the root that holds SETUP/SETUP.Z, and listed names are relative to that root.
 * isCdSource() applies the same tests without listing anything.
 */
#include "platform/data/cd_source.h"

#include "formats/archives/cd_image.h"
#include "formats/data/files.h"
#include "formats/text/text_tools.h"
#include "platform/data/game_import.h"

#include <algorithm>
#include <filesystem>
#include <stdexcept>
#include <system_error>

namespace vyr::platform {

namespace fs = std::filesystem;

static constexpr int kDeepest = 9; // levels of folders
static constexpr const char* kSetupFolder = "SETUP";
static constexpr const char* kSetupArchive = "SETUP.Z";

// Checks the path part by part. "maps/a.dat" passes; "", "/a", "a//b", "a/" and "a/../b" fail,
// since each yields an empty or dotted part.
bool safeRelative(std::string_view path) {
    // The length is given because the NUL would otherwise end the text. On Windows a colon can
    // name a drive and a backslash separates folders, which the split at "/" would not notice.
    if (path.find_first_of(std::string_view(":\\\0", 3)) != std::string_view::npos) return false;
    for (;;) {
        const std::string_view part = path.substr(0, path.find('/'));
        if (part.empty() || part == "." || part == "..") return false;
        if (part.size() == path.size()) return true;
        path.remove_prefix(part.size() + 1);
    }
}

// --- What is a disc? ---------------------------------------------------------------------------------------

static bool isImage(const std::string& path) {
    const std::string extension = formats::lowerCase(fs::path(path).extension().string());
    // Only the extension decides here, so opening may still fail later. A folder named "disc.iso"
    // is not taken for an image.
    return !formats::isFolder(path) &&
           (extension == ".iso" || extension == ".cue" || extension == ".bin" || extension == ".img");
}

// People pick the disc, its installer or a file beside that: all mean the same folder.
static fs::path cdRootOf(const std::string& path) {
    fs::path folder = path;
    if (!formats::isFolder(folder)) folder = folder.parent_path();
    // With a slash at the end the last part is empty, and the first step upwards would only remove
    // the slash.
    if (!folder.has_filename()) folder = folder.parent_path();
    // Looks in the folder and in its parent. For D/SETUP/SETUP.Z it starts in D/SETUP, finds no
    // SETUP there and succeeds in D.
    for (int level = 0; level < 2 && !folder.empty(); level++) {
        const std::string setup = formats::findFileNoCase(folder.string(), kSetupFolder);
        if (formats::isFolder(setup) && !formats::findFileNoCase(setup, kSetupArchive).empty()) return folder;
        if (folder.parent_path() == folder) break;
        folder = folder.parent_path();
    }
    return {};
}

bool isCdSource(const std::string& path) {
    return !path.empty() && (isImage(path) || !cdRootOf(path).empty());
}

// --- The two kinds -----------------------------------------------------------------------------------------

namespace {

struct ImageDisc : Disc {
    explicit ImageDisc(const std::string& path) {
        if (!image.open(path)) throw std::runtime_error(image.error);
        label = image.volumeId;
        description = std::string("ISO 9660 image") + (image.joliet ? " (Joliet)" : "") + ", volume " + label;
        for (const auto& entry : image.entries)
            if (!entry.isDir) items.push_back({entry.path, entry.size});
    }
    std::unique_ptr<formats::ByteSource> open(const std::string& name) override {
        const auto* entry = image.find(name);
        return entry ? image.openFile(*entry) : nullptr;
    }
    formats::iso9660::Image image;
};

struct FolderDisc : Disc {
    explicit FolderDisc(const std::string& path) : root(cdRootOf(path)) {
        if (root.empty()) throw std::runtime_error("no SETUP/SETUP.Z found: not the Torvana CD");
        label = root.filename().string();
        description = "CD folder " + root.string();

        std::error_code error;
        fs::recursive_directory_iterator entry(root, fs::directory_options::skip_permission_denied, error),
            end;
        for (; !error && entry != end; entry.increment(error)) {
            // Depth counts from 0, so files at depths 0 to 8 are listed, which makes nine levels.
            if (entry.depth() >= kDeepest - 1) entry.disable_recursion_pending();
            std::error_code dead; // links may lead nowhere
            if (!entry->is_regular_file(dead) || dead) continue;
            const std::uintmax_t size = entry->file_size(dead);
            std::string name = entry->path().lexically_relative(root).generic_string();
            if (!dead && safeRelative(name)) items.push_back({std::move(name), size});
        }
        // Half a disc must not pass for a whole one.
        if (error) throw std::runtime_error("cannot read " + root.string() + ": " + error.message());
        // Directory iteration has no fixed order; sorting gives the same list each time.
        std::ranges::sort(items, {}, &Item::name);
    }
    std::unique_ptr<formats::ByteSource> open(const std::string& name) override {
        auto file = std::make_unique<formats::FileSource>((root / name).string());
        return file->good() ? std::move(file) : nullptr;
    }
    fs::path root;
};

} // namespace

std::unique_ptr<Disc> openDisc(const std::string& path) {
    if (isImage(path)) return std::make_unique<ImageDisc>(path);
    return std::make_unique<FolderDisc>(path);
}

} // namespace vyr::platform
