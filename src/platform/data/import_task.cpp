#include "platform/data/import_task.h"

#include "formats/text/text_tools.h"
#include "platform/base/user_folders.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_iostream.h>
#include <SDL3/SDL_thread.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <memory>
#include <stdexcept>
#include <string_view>
#include <system_error>
#include <utility>
#include <vector>

namespace vyr::platform {

namespace fs = std::filesystem;

// --- Addresses in place of files ---------------------------------------------------------------------------

static std::string decoded(std::string_view uri) {
    const auto digit = [](char c) {
        return c >= '0' && c <= '9'   ? c - '0'
               : c >= 'A' && c <= 'F' ? c - 'A' + 10
               : c >= 'a' && c <= 'f' ? c - 'a' + 10
                                      : -1;
    };
    std::string text;
    for (std::size_t i = 0; i < uri.size(); i++) {
        // An escape needs two hex digits after the percent sign: "%3A" gives 3 << 4 | 10, which is
        // a colon. Anything else, such as "%zz" or a "%4" at the end, is copied as it stands.
        const int high = i + 2 < uri.size() ? digit(uri[i + 1]) : -1;
        const int low = high >= 0 ? digit(uri[i + 2]) : -1;
        if (uri[i] == '%' && low >= 0) {
            text += static_cast<char>(high << 4 | low);
            i += 2;
        } else {
            text += uri[i];
        }
    }
    return text;
}

// The name is kept, since the import's folder is named after it.
static std::string localName(std::string_view uri, bool isCd) {
    std::string name = decoded(uri);
    // Decoding has to come first, as the separators may be escaped: "disk%3Agames%2Fa.iso" becomes
    // "disk:games/a.iso" and then "a.iso".
    name.erase(0, name.find_last_of(":/") + 1);
    std::ranges::replace_if(
        name,
        [](char c) {
            return static_cast<unsigned char>(c) < 32 || std::string_view("\"*<>?\\|").contains(c);
        },
        '_');
    const auto endsWith = [&](std::string_view end) {
        // The name must be longer than the ending, so a bare ".iso" gets the fallback name.
        return name.size() > end.size() && formats::endsWithNoCase(name, end);
    };
    if (isCd) return endsWith(".iso") || endsWith(".bin") || endsWith(".img") ? name : "cd.iso";
    return endsWith(".exe") ? name : "installer.exe";
}

// A new folder of the import's own, so that the copy replaces nobody's file.
static fs::path privateFolder() {
    for (int i = 1;; i++) {
        fs::path folder = fs::path(prefPath()) / ("import-" + std::to_string(i));
        std::error_code error;
        // create_directories returns false without an error when the folder exists, and then the
        // next number is tried. An error ends the search as well, since it could otherwise go on
        // forever.
        if (fs::create_directories(folder, error) || error) return folder;
    }
}

void InstallerImportTask::copyFrom(const std::string& uri) {
    setCurrentFile("Copying " + fs::path(source).filename().string());
    const std::unique_ptr<SDL_IOStream, bool (*)(SDL_IOStream*)> in(SDL_IOFromFile(uri.c_str(), "rb"),
                                                                    SDL_CloseIO);
    if (!in) throw std::runtime_error(std::string("Cannot open the chosen file: ") + SDL_GetError());
    std::unique_ptr<std::FILE, int (*)(std::FILE*)> out(std::fopen(source.c_str(), "wb"), std::fclose);
    if (!out) throw std::runtime_error("Cannot write " + source);
    const Sint64 size = SDL_GetIOSize(in.get());
    std::vector<char> buffer(0x100000);
    for (std::uint64_t copied = 0;;) {
        const std::size_t count = SDL_ReadIO(in.get(), buffer.data(), buffer.size());
        // A count of 0 means either the end or an error, and only the stream's status tells which.
        if (count == 0 && SDL_GetIOStatus(in.get()) != SDL_IO_STATUS_EOF)
            throw std::runtime_error(std::string("Read error: ") + SDL_GetError());
        // At the end count is 0, so nothing is written and the file is closed instead. That result
        // is checked because buffered data may fail to reach the disk only then.
        if (std::fwrite(buffer.data(), 1, count, out.get()) != count ||
            (count == 0 && std::fclose(out.release()) != 0))
            throw std::runtime_error("Write error (storage full?)");
        if (count == 0) break;
        copied += count;
        // The size is negative when SDL cannot tell it; the progress then stays at 0.
        progress = size > 0 ? static_cast<float>(copied) / static_cast<float>(size) : 0.0f;
        if (cancel) throw std::runtime_error("Cancelled");
    }
    // The import that follows counts from 0 again.
    progress = 0;
}

// --- The task ----------------------------------------------------------------------------------------------

InstallerImportTask::InstallerImportTask(std::string from, std::string currentDataDir, std::string importRoot,
                                         bool forceCd)
    : source(std::move(from)), isCd(forceCd || isCdSource(source)) {
    // Stays empty for an ordinary file, which is how run knows that there is nothing to copy or
    // remove.
    std::string uri;
    if (formats::startsWithNoCase(source, "content://")) {
        uri = source;
        source = (privateFolder() / localName(uri, isCd)).string();
    }
    // Started last, since the thread uses source and isCd at once. The strings are handed over as
    // its own copies.
    worker_ = std::thread([this, uri, current = std::move(currentDataDir), root = std::move(importRoot)] {
        run(uri, current, root);
        SDL_CleanupTLS(); // what SDL keeps for a thread that it did not start
    });
}

void InstallerImportTask::run(const std::string& uri, const std::string& currentDataDir,
                              const std::string& importRoot) {
    try {
        if (!uri.empty()) copyFrom(uri);
        const ImportProgress report = [this](const formats::nsis::Progress& p) {
            // The total is 0 while timedImport waits for its lock, hence the check before
            // dividing.
            progress =
                p.bytesTotal ? static_cast<float>(p.bytesDone) / static_cast<float>(p.bytesTotal) : 0.0f;
            filesDone = p.filesDone;
            filesTotal = p.filesTotal;
            setCurrentFile(p.currentFile);
            return !cancel;
        };
        result = isCd ? importCd(source, currentDataDir, importRoot, report)
                      : importInstaller(source, currentDataDir, importRoot, report);
    } catch (const std::exception& error) {
        // The importers turn their own exceptions into messages, so what arrives here comes mainly
        // from copyFrom.
        result.message = error.what();
    }
    std::error_code ignored;
    // Removes the private folder with the copy in it, after a failure too. The check for uri is
    // vital: for an ordinary file, the parent is the user's own folder.
    if (!uri.empty()) fs::remove_all(fs::path(source).parent_path(), ignored);
    // Set last, so that whoever sees it finds the result filled in and the copy cleared away.
    done = true;
}

// The thread uses this object, so it has to end before the members go. This waits until the import
// next looks at the flag.
InstallerImportTask::~InstallerImportTask() {
    cancel = true;
    worker_.join();
}

std::string InstallerImportTask::currentFile() const {
    // The text is copied while the lock is held, so the caller's string is not affected by later
    // changes.
    const std::lock_guard lock(mutex_);
    return currentFile_;
}

void InstallerImportTask::setCurrentFile(const std::string& name) {
    const std::lock_guard lock(mutex_);
    currentFile_ = name;
}

} // namespace vyr::platform
