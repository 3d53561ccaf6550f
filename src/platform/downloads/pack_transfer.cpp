// A pack's archive: brought to disk, going on where an earlier attempt ended, and proved to be the right one.
#include "formats/archives/sha256.h"
#include "platform/downloads/art_pack_downloader.h"
#include "platform/downloads/http.h"

#include <SDL3/SDL_log.h>

#include <chrono>
#include <cstdio>
#include <format>
#include <memory>
#include <span>
#include <utility>
#include <vector>

namespace vyr::platform {

namespace fs = std::filesystem;

namespace {

constexpr int kMostResumptions = 100;
constexpr const char* kWrongSize = "the download has the wrong size - please retry";

using File = std::unique_ptr<std::FILE, int (*)(std::FILE*)>;

double secondsNow() {
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

// 0 for a file that is of no use.
std::uint64_t usableSize(const fs::path& partial, std::uint64_t most) {
    std::error_code failed;
    const std::uintmax_t size = fs::file_size(partial, failed);
    return failed || size > most ? 0 : size;
}

} // namespace

// Every address twice, the second time from the first byte where the rest was refused. A connection that
// brought something before it broke is taken up again where it ended. What is on disk goes only when other
// bytes have come: without a network or with a full disk nothing is lost.
bool ArtPackDownloader::downloadZip(const Manifest& item, const fs::path& partial) {
    std::uint64_t onDisk = usableSize(partial, item.size), have = onDisk;
    if (have == item.size) return true;

    std::string lastError = "download failed";
    int resumptions = 0;
    bool refused = false; // the rest of the file, by one of the servers
    for (std::size_t attempt = 0; attempt < 2 * item.urls.size();) {
        const std::string& url = item.urls[attempt % item.urls.size()];
        std::uint64_t written = have, startBytes = have;
        bool writes = true, otherFile = false;
        const double start = secondsNow();
        change([&](Status& status) { status.done = have; });
        SDL_Log("Art pack: downloading %s%s", url.c_str(),
                have > 0 ? std::format(" from byte {}", have).c_str() : "");

        File file(nullptr, std::fclose);
        const auto open = [&](int, bool isRest, std::int64_t length) {
            if (!isRest) written = startBytes = 0; // the whole file comes
            const auto missing = static_cast<std::int64_t>(item.size - written);
            // Such as a page to log in: what has arrived so far is worth more.
            otherFile = length > 0 && (isRest ? length > missing : length != missing);
            return !otherFile;
        };
        const auto write = [&](std::span<const std::uint8_t> bytes) {
            if (bytes.size() > item.size - written) return false;
            if (!file) {
                // A page of unknown length is no archive either.
                otherFile = written == 0 && (bytes.empty() || bytes[0] != 'P');
                if (otherFile) return false;
                file.reset(std::fopen(partial.c_str(), written > 0 ? "ab" : "wb"));
                writes = file != nullptr;
                if (!writes) return false;
            }
            writes = std::fwrite(bytes.data(), 1, bytes.size(), file.get()) == bytes.size();
            written += bytes.size();
            const double seconds = secondsNow() - start;
            change([&](Status& status) {
                status.done = written;
                if (seconds > 0.5)
                    status.bytesPerSecond = static_cast<double>(written - startBytes) / seconds;
            });
            return writes;
        };
        const http::Result result = http::get({url, static_cast<std::int64_t>(have)}, {open, write}, cancel_);
        if (file && std::fclose(file.release()) != 0) writes = false; // a full disk often shows only now
        if (result.cancelled || cancel_) return fail(State::Cancelled, "cancelled");
        if (!writes) return fail(State::Failed, "cannot write " + partial.string() + " (disk full?)");
        if (result.ok && written == item.size) return true;

        if (otherFile) outdated_ = true;
        lastError = otherFile    ? kWrongSize
                    : !result.ok ? result.error
                                 : std::format("download incomplete ({} of {})", formatBytes(written),
                                               formatBytes(item.size));
        SDL_Log("Art pack: %s failed: %s", url.c_str(), lastError.c_str());
        have = usableSize(partial, item.size);
        const bool moved = have > std::exchange(onDisk, have);
        if (moved && ++resumptions <= kMostResumptions) continue;
        // A connection that broke says nothing against what is on disk; a server that refuses the rest may.
        refused = refused || result.ok || result.status / 100 == 4;
        if (++attempt >= item.urls.size() && refused) have = 0;
    }
    return fail(State::Failed, lastError);
}

bool ArtPackDownloader::verify(const Manifest& item, const fs::path& partial) {
    change([&](Status& status) {
        status.state = State::Verifying;
        status.done = 0;
        status.total = item.size;
    });
    std::error_code failed;
    if (fs::file_size(partial, failed) != item.size || failed) {
        fs::remove(partial, failed);
        return fail(State::Failed, kWrongSize);
    }
    const File file(std::fopen(partial.c_str(), "rb"), std::fclose);
    formats::Sha256 sum;
    std::vector<std::uint8_t> piece(1 << 20);
    while (file) {
        if (cancel_) return fail(State::Cancelled, "cancelled");
        const std::size_t length = std::fread(piece.data(), 1, piece.size(), file.get());
        if (length == 0) break;
        sum.update(std::span(piece).first(length));
        change([&](Status& status) { status.done += length; });
    }
    const std::string found = sum.finishHex();
    if (found == item.sha256) return true;
    fs::remove(partial, failed);
    outdated_ = true;
    SDL_Log("Art pack: sha256 %s, expected %s", found.c_str(), item.sha256.c_str());
    return fail(State::Failed, "checksum mismatch - the download was damaged, please retry");
}

} // namespace vyr::platform
