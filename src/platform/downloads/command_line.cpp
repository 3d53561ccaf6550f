// Update check, art packs and single files without a window: for scripts, and to see why a download fails.
#include "formats/archives/sha256.h"
#include "platform/downloads/art_pack_downloader.h"
#include "platform/downloads/http.h"
#include "platform/downloads/update_checker.h"
#include "platform/downloads/version.h"
#include "render/sprites/art_pack.h"

#include <array>
#include <chrono>
#include <cstdio>
#include <format>
#include <memory>

namespace vyr::platform {

// Runs the update check, the art pack installation and a single download to their end, prints what
// happens line by line and returns 0 for success or 1 for failure. The two checkers work on
// threads of their own; the functions here start them, join worker_ and only then read the status
// that decides the result. An installation is also polled while it runs, to show its progress. The
// single download calls http::get directly and writes, counts and hashes each piece as it arrives.
int AppUpdateChecker::runBlocking(const TextSink& print) {
    const formats::PlatformId platform = formats::currentPlatform();
    print(std::format("Release info: {} (HTTP backend {}), this build {} ({} {})", url(), http::backendName(),
                      appVersion(), platform.os, platform.arch));
    check();
    if (worker_.joinable()) worker_.join();
    const Status now = status();
    if (now.state != State::Done) {
        print("Check failed: " + now.message);
        return 1;
    }
    const formats::ReleaseInfo& release = now.release;
    print(std::format("Latest: {}{}, {} assets; {}", release.tag,
                      release.name.empty() ? "" : " \"" + release.name + "\"", release.assets.size(),
                      now.newer ? "NEWER than this build" : "this build is up to date"));
    for (int i = 0; i < std::ssize(release.assets); ++i)
        print((i == now.assetIndex ? "  * " : "    ") + release.assets[static_cast<std::size_t>(i)].name);
    print("Download: " + downloadUrl(now));
    return 0;
}

static std::string describe(const InstalledArtPack& pack) {
    if (!pack.installed) return "no";
    return (pack.version.empty() ? "yes (unknown version)" : pack.version) + " at " + pack.folder;
}

int ArtPackDownloader::runBlocking(bool install, const TextSink& print) {
    print(std::format("Manifest: {} (HTTP backend {})", manifestUrl(), http::backendName()));
    check();
    // Waits for the check to end, so that the status read next is its result and not Checking.
    if (worker_.joinable()) worker_.join();
    const Status checked = status();
    if (checked.state != State::Ready) {
        print("Check failed: " + checked.message);
        return 1;
    }
    const Manifest& manifest = checked.manifest;
    print(std::format("Pack {} {}, {}, sha256 {}; installed: {}", manifest.name, manifest.version,
                      formatBytes(manifest.size), manifest.sha256, describe(installed(manifest.name))));
    // The main pack is asked for by its name in the manifest, whether or not it is installed
    // already.
    Names names{manifest.name};
    for (const Manifest& extra : manifest.extras) {
        print(std::format("  extra {} {}, {}{}, {}; installed: {}", extra.name, extra.version,
                          formatBytes(extra.size), extra.for3d ? ", for 3D" : "", extra.licence,
                          describe(installed(extra))));
        const std::string folder = installDir(extra);
        // Such a set stays out of the request, so the installation below never touches it; the
        // user is told why.
        if (foreignVoiceSet(extra, folder))
            print("    (skipped: a voice set that was not downloaded is already in " + folder + ")");
        else
            names.push_back(extra.name);
    }
    if (!install) return 0;

    // Indexed by the value of State, so the texts must keep the order and number of its
    // enumerators.
    static constexpr std::array kStates{"idle",      "checking",   "checked", "check failed", "downloading",
                                        "verifying", "installing", "done",    "failed",       "cancelled"};
    start(true, names);
    State state = State::Idle;
    // No percentage divided by ten gives this value, so the first poll always prints a line.
    std::uint64_t tenth = ~0ull;
    std::string name;
    while (busy()) {
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
        const Status now = status();
        // A total of 0 means that no size is known yet, and shows as 0%.
        const std::uint64_t percent = now.total > 0 ? now.done * 100 / now.total : 0;
        // Prints only when the state, the pack or the tens of the percentage change: after 25% the
        // next line of the same download comes at 30% or later, not every 200 ms.
        if (now.state == state && percent / 10 == tenth && now.currentName == name) continue;
        // work() clears the name at the end, which is a change but deserves no heading.
        if (now.currentName != name && !now.currentName.empty())
            print(std::format("  [{}/{}] {}", now.itemIndex, now.itemCount, now.currentName));
        print(std::format("  {} {}% ({})", kStates[static_cast<std::size_t>(now.state)], percent,
                          formatBytes(now.done)));
        state = now.state;
        tenth = percent / 10;
        name = now.currentName;
    }
    // busy() turns false shortly before the thread returns. States shorter than one pause may go
    // unprinted, so success is judged by the status read after this.
    worker_.join();
    const Status ended = status();
    if (ended.state != State::Done) {
        print("Install failed: " + ended.message);
        return 1;
    }
    print(std::format("Installed {} pack(s) ({} {}{}) in {}", names.size(), manifest.name, manifest.version,
                      names.size() > 1 ? " + extras" : "", render::ArtPack::userDir()));
    return 0;
}

int httpGetToFile(const std::string& url, const std::string& file, const TextSink& print) {
    print(std::format("HTTP backend: {}, User-Agent {}", http::backendName(), http::userAgent()));
    if (std::string reason; !http::available(&reason)) {
        print("not available: " + reason);
        return 1;
    }
    // Closes the file on any early way out. The normal way releases it below, because only a
    // direct fclose shows its result.
    std::unique_ptr<std::FILE, int (*)(std::FILE*)> out(std::fopen(file.c_str(), "wb"), std::fclose);
    if (!out) {
        print("cannot write " + file);
        return 1;
    }
    formats::Sha256 sum;
    std::uint64_t bytes = 0;
    const http::Callbacks callbacks{
        [&](int status, bool partial, std::int64_t length) {
            print(std::format("status {}{}, length {}", status, partial ? " (partial)" : "", length));
            return true;
        },
        [&](std::span<const std::uint8_t> piece) {
            sum.update(piece);
            // Sum and count cover what was received, even a piece that the disk then took only in
            // part. In that case fwrite returns less than the size and the callback answers false.
            bytes += piece.size();
            return std::fwrite(piece.data(), 1, piece.size(), out.get()) == piece.size();
        }};
    const auto start = std::chrono::steady_clock::now();
    // http::get wants a cancel flag; nothing sets this one.
    const std::atomic<bool> never = false;
    http::Result result = http::get({url}, callbacks, never);
    // fclose stands first in the condition so that it runs after a failed transfer too, whose own
    // error is then kept.
    if (std::fclose(out.release()) != 0 && result.ok) { // a full disk often shows only now
        result.ok = false;
        result.error = "write failed";
    }
    const std::chrono::duration<double> seconds = std::chrono::steady_clock::now() - start;
    print(std::format("result: {}, HTTP {}, {} bytes in {:.6f} s, sha256 {}",
                      result.ok ? "ok" : "FAILED " + result.error, result.status, bytes, seconds.count(),
                      sum.finishHex()));
    return result.ok ? 0 : 1;
}

} // namespace vyr::platform
