// What is wanted and in which order; the steps for a single pack are in pack_transfer.cpp and
// pack_installation.cpp.
#include "platform/downloads/art_pack_downloader.h"

#include "platform/base/environment.h"
#include "platform/downloads/addresses.h"
#include "platform/downloads/http.h"
#include "platform/downloads/update_checker.h"
#include "render/text/translate.h"

#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <exception>
#include <format>
#include <utility>

namespace vyr::platform {

// Turns requests for packs into batches for one worker thread and decides which packs of the
// manifest each batch installs. Requests go into pending_ and start the worker if none runs; the
// worker fetches the manifest when it must, matches the wanted names against it and installs them
// one after another, noting its progress in status_. Callers see that as copies taken under
// mutex_, while cancel_ and busy_ are atomic and need no lock. The constant is the limit handed to
// http::getText for the manifest: 1 << 18 = 262,144 bytes.
static constexpr std::size_t kLargestManifest = 1 << 18;

ArtPackDownloader& ArtPackDownloader::instance() {
    static ArtPackDownloader downloader;
    return downloader;
}

ArtPackDownloader::~ArtPackDownloader() {
    // The flag comes first so that the worker can stop early; a std::thread destroyed while
    // joinable would end the program.
    cancel_ = true;
    if (worker_.joinable()) worker_.join();
}

std::string ArtPackDownloader::manifestUrl() const {
    if (!urlOverride.empty()) return urlOverride;
    // urlOverride beats both of these, and the built-in address serves only when they give
    // nothing. That one ends in ".invalid", so without a setting no check goes out.
    const std::string chosen = environmentOr("VYR_ARTPACK_MANIFEST_URL", settingsUrl);
    return chosen.empty() ? addresses::kArtPackManifest : chosen;
}

ArtPackDownloader::Status ArtPackDownloader::status() const {
    const std::scoped_lock lock(mutex_);
    return status_;
}

void ArtPackDownloader::check() {
    start(false, {});
}

void ArtPackDownloader::autoCheck(bool enabled) {
    if (!enabled || !autoCheckAllowed || autoCheckUsed_ || busy_ || !addresses::isChosen(manifestUrl()))
        return;
    // Spent only once the conditions above hold: a call that came while busy_ or without a chosen
    // address leaves the one automatic check for later.
    autoCheckUsed_ = true;
    if (!status().hasManifest) check();
}

void ArtPackDownloader::download(const Names& names) {
    if (!names.empty()) start(true, names);
}

void ArtPackDownloader::cancel() {
    cancel_ = true;
    const std::scoped_lock lock(mutex_);
    pending_.clear();
}

bool ArtPackDownloader::takeInstalled(std::string& name) {
    const std::scoped_lock lock(mutex_);
    if (installedName_.empty()) return false;
    // Emptying the name makes the next call return false. Should two main packs be installed
    // before anyone asks, the later name is the one reported.
    name = std::exchange(installedName_, {});
    return true;
}

void ArtPackDownloader::previewState(State state, const Manifest& manifest, std::uint64_t done,
                                     const std::string& message) {
    const std::scoped_lock lock(mutex_);
    status_.state = state;
    status_.hasManifest = !manifest.name.empty();
    status_.manifest = manifest;
    status_.done = done;
    status_.total = manifest.size;
    status_.bytesPerSecond = state == State::Downloading ? 6'400'000 : 0;
    status_.message = message;
    status_.checkStartTicks = 0;
    // Relies on the order of State: Idle and Checking come before any result, everything from
    // Ready on follows one.
    status_.lastCheckTime = state > State::Checking ? previewCheckedAt() : 0;
    // Keeps a later autoCheck() from replacing the made-up state with a real one.
    autoCheckUsed_ = true;
}

// --- The worker --------------------------------------------------------------------------------------------

// Packs that are asked for while something runs wait for it; a check is then of no use.
void ArtPackDownloader::start(bool install, const Names& names) {
    {
        const std::scoped_lock lock(mutex_);
        for (const std::string& name : names)
            if (!std::ranges::contains(pending_, name)) pending_.push_back(name);
        // A running worker will find the names just queued when it next empties pending_, so
        // nothing more is needed.
        if (busy_.exchange(true)) return;
    }
    // The previous worker cleared busy_ just before returning and may still be joinable; assigning
    // a new thread over it would call std::terminate.
    if (worker_.joinable()) worker_.join();
    cancel_ = false;
    worker_ = std::thread([this, install] { run(install); });
}

void ArtPackDownloader::run(bool install) {
    // An exception that left the thread function would end the whole program, so it becomes a
    // Failed state and the loop goes on.
    const auto guarded = [this](const Names& names) {
        try {
            work(names);
        } catch (const std::exception& error) {
            fail(State::Failed, std::string("unexpected error: ") + error.what());
        }
    };
    if (!install) guarded({});
    for (;;) {
        Names names;
        {
            const std::scoped_lock lock(mutex_);
            if (cancel_) pending_.clear();
            // Takes the whole queue as one batch. Names that arrive during it form the next batch,
            // also after a mere check.
            names = std::exchange(pending_, {});
            if (names.empty()) {
                busy_ = false; // under the lock: whoever asks next either finds it so, or was taken
                return;
            }
        }
        guarded(names);
    }
}

// Returns false so that callers can write "return fail(...)". After a cancel the given state and
// message give way to Cancelled and no text, though the log still gets the message.
bool ArtPackDownloader::fail(State state, const std::string& message) {
    const std::scoped_lock lock(mutex_);
    status_.state = cancel_ ? State::Cancelled : state;
    status_.message = cancel_ ? "" : message;
    if (state == State::CheckFailed) status_.lastCheckTime = std::time(nullptr);
    SDL_Log("Art pack: %s", message.c_str());
    return false;
}

bool ArtPackDownloader::fetchManifest() {
    std::string text, error;
    if (!http::available(&error)) {
        change([](Status& status) { status.httpUnavailable = true; });
        return fail(State::CheckFailed, error);
    }
    change([](Status& status) {
        status.state = State::Checking;
        status.message.clear();
        status.checkStartTicks = SDL_GetTicks();
    });
    const std::string url = manifestUrl();
    if (!addresses::isChosen(url))
        return fail(State::CheckFailed, "no address is set (artPackManifestUrl in settings.ini)");
    const http::Result result = http::getText(url, text, kLargestManifest, cancel_);
    if (!result.ok)
        return fail(State::CheckFailed,
                    result.status == 404 ? "no art pack published yet (HTTP 404)" : result.error);
    Manifest manifest;
    if (!formats::parseArtPackManifest(text, url, manifest, error))
        return fail(State::CheckFailed, "bad manifest: " + error);
    SDL_Log("Art pack manifest: %s %s, %s (%s)", manifest.name.c_str(), manifest.version.c_str(),
            formatBytes(manifest.size).c_str(), url.c_str());

    // The new manifest replaces the old one only after it has been parsed, so a failed check
    // leaves the last good one usable.
    const std::scoped_lock lock(mutex_);
    status_.manifest = std::move(manifest);
    status_.hasManifest = true;
    status_.state = State::Ready;
    status_.message.clear();
    status_.lastCheckTime = std::time(nullptr);
    manifestText_ = std::move(text);
    return true;
}

// Without names this is a check alone.
void ArtPackDownloader::work(const Names& names) {
    // The order matters: a check always fetches, while a download does so only without a manifest
    // or when outdated_ is set, which exchange clears in the same step.
    if ((names.empty() || !status().hasManifest || std::exchange(outdated_, false)) && !fetchManifest())
        return;
    if (names.empty()) return;
    // A copy, taken under the lock. The pointers in items lead into it, so it must outlive the
    // loop below.
    const Manifest manifest = status().manifest;

    Names wanted = names;
    if (std::ranges::contains(names, kAllFor3d)) {
        const Names missing = missingFor3d(manifest);
        // Only when "@3d" was the sole wish is there nothing to do; with {"@3d", "x"} the other
        // name must still be looked up.
        if (missing.empty() && names.size() == 1)
            return change([](Status& status) {
                status.state = State::Done;
                status.message.clear();
            });
        wanted.insert(wanted.end(), missing.begin(), missing.end());
    }
    // Walks the manifest, not the wishes: the main pack comes first, and a name that was asked for
    // twice is installed once. Unknown names are passed over as long as one matches.
    std::vector<const Manifest*> items;
    if (std::ranges::contains(wanted, kMainPack) || std::ranges::contains(wanted, manifest.name))
        items.push_back(&manifest);
    for (const Manifest& extra : manifest.extras)
        if (std::ranges::contains(wanted, extra.name)) items.push_back(&extra);
    if (items.empty()) {
        fail(State::Failed, "the art pack list has changed - press Check now");
        return;
    }

    Names done;
    for (const Manifest* item : items) {
        change([&](Status& status) {
            status.currentName = item->name;
            status.currentTitle = item->title;
            status.itemIndex = static_cast<int>(done.size()) + 1;
            status.itemCount = static_cast<int>(items.size());
        });
        // One failure ends the batch: later items are not tried, and installedNames is not set.
        if (!installItem(*item)) return;
        done.push_back(item->name);
        if (item->isExtra) continue;
        const std::scoped_lock lock(mutex_); // it is used whatever becomes of the others
        installedName_ = item->name;
    }
    const std::scoped_lock lock(mutex_);
    status_.state = State::Done;
    status_.message.clear();
    status_.currentName.clear();
    status_.currentTitle.clear();
    status_.installedNames = std::move(done);
}

// --- What to offer -----------------------------------------------------------------------------------------

bool ArtPackDownloader::isUpdate(const Manifest& item, const InstalledArtPack& pack) {
    if (!pack.installed || pack.version.empty() || item.name != pack.name) return false;
    const int order = formats::compareVersions(item.version, pack.version);
    // The same version with another sum is a file published anew, and counts as an update if both
    // sums are known. A pack of unknown version never does.
    return order > 0 ||
           (order == 0 && !pack.sha256.empty() && !item.sha256.empty() && pack.sha256 != item.sha256);
}

bool ArtPackDownloader::needed(const Manifest& item) {
    const InstalledArtPack pack = installed(item);
    return !pack.installed || isUpdate(item, pack);
}

ArtPackDownloader::Names ArtPackDownloader::missingFor3d(const Manifest& manifest) {
    Names names;
    // The main pack counts as missing only when it is absent, but an extra also when an update for
    // it exists.
    if (!installed(manifest.name).installed) names.push_back(manifest.name);
    for (const Manifest& extra : manifest.extras)
        if (extra.for3d && needed(extra)) names.push_back(extra.name);
    return names;
}

std::uint64_t ArtPackDownloader::sizeOf(const Manifest& manifest, const Names& names) {
    std::uint64_t bytes = 0;
    // An empty name means the main pack. Names that item() does not find add nothing, and "@3d" is
    // not expanded here, so pass the result of missingFor3d() instead.
    for (const std::string& name : names)
        if (const Manifest* item = manifest.item(name.empty() ? manifest.name : name)) bytes += item->size;
    return bytes;
}

// Decimal units, rounded: 1,500,000,000 gives "1.5 GB", 6,400,000 gives "6 MB" and 400 gives "0
// KB".
std::string formatBytes(std::uint64_t bytes) {
    const double number = static_cast<double>(bytes);
    if (bytes >= 1'000'000'000) return std::format("{:.1f} GB", number / 1e9);
    if (bytes >= 1'000'000) return std::format("{:.0f} MB", number / 1e6);
    return std::format("{:.0f} KB", number / 1e3);
}

std::string shownBytes(std::uint64_t bytes) {
    const std::string text = formatBytes(bytes);
    // Counts on the single space that formatBytes puts before the unit: "1.5 GB" splits at 4 into
    // "1.5 " and "GB", and only the latter is translated.
    const std::size_t unit = text.find(' ') + 1;
    return text.substr(0, unit) + render::tr(text.c_str() + unit);
}

} // namespace vyr::platform
