/*
 * Watches the downloads folder for a finished installer. The caller calls poll() again and again
 * with a clock in milliseconds; the folder is read at most once in two seconds, and calls in
 * between get the last result. Sizes are kept from one scan to the next to notice files that still
 * grow.
 */
#include "platform/data/download_watch.h"
#include "switches/switches.h"

#include <SDL3/SDL_filesystem.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <system_error>
#include <utility>

namespace vyr::platform {

namespace fs = std::filesystem;

std::string downloadsDir() {
    // The switch goes first, and "-" turns the watch off, since poll() finds nothing without a
    // folder.
    if (const char* chosen = switchValue("VYR_DOWNLOADS_DIR"); chosen && *chosen)
        return std::string_view(chosen) == "-" ? "" : chosen;
    if (const char* folder = SDL_GetUserFolder(SDL_FOLDER_DOWNLOADS); folder && *folder) return folder;
    const char* home = switchValue("HOME");
    return home && *home ? (fs::path(home) / "Downloads").string() : std::string();
}

bool isFenwrightEditionInstallerName(std::string_view name) {
    std::string plain(name);
    std::ranges::transform(plain, plain.begin(), [](char c) {
        // Makes "Torvana_Fenwright_Edition_1.EXE" and "torvana fenwright edition (1).exe" match
        // alike. Only ASCII letters are changed: 'A' is 65 and 'a' is 97.
        return c == '_' ? ' ' : c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c;
    });
    return plain.starts_with("torvana fenwright edition") && plain.ends_with(".exe");
}

static bool isUnfinished(const fs::path& path) {
    std::error_code error;
    // Looks for a companion such as "setup.exe.part" beside "setup.exe".
    return std::ranges::any_of(std::initializer_list<const char*>{".part", ".crdownload", ".download"},
                               [&](const char* twin) { return fs::exists(path.string() + twin, error); });
}

const std::string& FenwrightDownloadWatch::poll(std::uint64_t nowMs) {
    if (scanned_ && nowMs - lastScanMs_ < 2000) return found_;
    scanned_ = true;
    lastScanMs_ = nowMs;
    folder = downloadsDir();
    found_.clear();
    if (folder.empty()) return found_;

    const auto now = fs::file_time_type::clock::now();
    fs::file_time_type newest;
    std::map<std::string, std::uint64_t> sizes;
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        const fs::path& path = entry->path();
        std::error_code unknown;
        if (!isFenwrightEditionInstallerName(path.filename().string()) || !entry->is_regular_file(unknown) ||
            isUnfinished(path))
            continue;
        const std::uintmax_t size = fs::file_size(path, unknown);
        if (unknown) continue;
        const auto written = fs::last_write_time(path, unknown);
        if (unknown) continue;
        // Stored before the test below, so that a file passed over now can be compared in the next
        // scan.
        sizes[path.string()] = size;
        const auto before = sizes_.find(path.string());
        // A file written less than two seconds ago, or with another size than in the last scan,
        // has to wait. One seen for the first time counts at once if its last write is old enough.
        if (now - written < std::chrono::seconds(2) || (before != sizes_.end() && before->second != size))
            continue;
        if (found_.empty() || written > newest) {
            found_ = path.string();
            newest = written;
        }
    }
    // Replaces the old sizes as a whole, so files that have gone are forgotten.
    sizes_ = std::move(sizes);
    return found_;
}

} // namespace vyr::platform
