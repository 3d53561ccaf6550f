/*
 * Fetches the record of the latest release on a worker thread and turns it into a status that
 * other threads copy out under mutex_. check() claims busy_, joins the thread of the check before,
 * and starts work(), which either puts a whole new status in place or ends in fail(). The working
 * thread touches status_ only with the lock held, while busy_ and cancel_ are atomics and need
 * none.
 */
#include "platform/downloads/update_checker.h"

#include "platform/base/environment.h"
#include "platform/downloads/addresses.h"
#include "platform/downloads/http.h"
#include "platform/downloads/version.h"

#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <format>
#include <utility>

namespace vyr::platform {

// 2 * 1048576 = 2097152 bytes, the limit handed to the download.
static constexpr std::size_t kLargestRecord = 2 << 20;

AppUpdateChecker& AppUpdateChecker::instance() {
    static AppUpdateChecker checker;
    return checker;
}

// The flag is raised before the join so that a running download can see it. Destroying a
// std::thread that is still joinable would end the program.
AppUpdateChecker::~AppUpdateChecker() {
    cancel_ = true;
    if (worker_.joinable()) worker_.join();
}

std::string AppUpdateChecker::url() const {
    if (!urlOverride.empty()) return urlOverride;
    // An empty result here falls through to the built-in address, so a blank setting does not
    // switch the check off.
    const std::string chosen = environmentOr("VYR_UPDATE_URL", settingsUrl);
    return chosen.empty() ? addresses::kReleaseRecord : chosen;
}

AppUpdateChecker::Status AppUpdateChecker::status() const {
    const std::scoped_lock lock(mutex_);
    return status_;
}

void AppUpdateChecker::check() {
    // The exchange tests and claims in one step: of two callers at once, one sees false and goes
    // on.
    if (busy_.exchange(true)) return;
    // A worker that has finished stays joinable, and assigning a new thread over it would
    // terminate the program.
    if (worker_.joinable()) worker_.join();
    cancel_ = false;
    {
        const std::scoped_lock lock(mutex_);
        // hasRelease and release are left alone, so pages can go on showing what an earlier check
        // found.
        status_.state = State::Checking;
        status_.message.clear();
        status_.checkStartTicks = SDL_GetTicks();
    }
    worker_ = std::thread([this] {
        // An exception that left the thread's function would end the program; here it becomes a
        // failed check, and busy_ is still cleared.
        try {
            work();
        } catch (const std::exception& error) {
            fail(error.what());
        }
        busy_ = false;
    });
}

void AppUpdateChecker::autoCheck(bool enabled) {
    // Returning here does not use up the one automatic check, so a later call may still make it.
    if (!enabled || !autoCheckAllowed || autoCheckUsed_ || busy_ || !addresses::isChosen(url())) return;
    autoCheckUsed_ = true;
    if (!status().hasRelease) check();
}

void AppUpdateChecker::fail(const std::string& message) {
    {
        const std::scoped_lock lock(mutex_);
        status_.state = State::Failed;
        status_.message = message;
        status_.lastCheckTime = std::time(nullptr);
    }
    SDL_Log("Update check: %s", message.c_str());
}

void AppUpdateChecker::work() {
    const std::string address = url();
    if (!addresses::isChosen(address)) return fail("no address is set (appUpdateUrl in settings.ini)");
    std::string text, error;
    if (!http::available(&error)) return fail(error);
    const http::Result result = http::getText(address, text, kLargestRecord, cancel_);
    // Tested before the HTTP status, so that a cancelled download is not reported as a server's
    // answer.
    if (cancel_) return fail("cancelled");
    if (result.status == 403 || result.status == 429)
        return fail(std::format("GitHub's request limit reached - try again later (HTTP {})", result.status));
    if (result.status == 404) return fail("no release published yet (HTTP 404)");
    if (!result.ok) return fail(result.error);

    formats::ReleaseInfo release;
    if (!formats::parseReleaseInfo(text, address, release, error)) return fail("bad release info: " + error);
    Status found = evaluate(release);
    SDL_Log("Update check: latest %s (this build %s)%s; download %s", release.version.c_str(), appVersion(),
            found.newer ? " - newer" : "", downloadUrl(found).c_str());
    found.lastCheckTime = std::time(nullptr);
    // Taken only for the swap, after parsing and logging. The new status replaces the old one
    // whole, so the start time has to be carried over first.
    const std::scoped_lock lock(mutex_);
    found.checkStartTicks = status_.checkStartTicks;
    status_ = std::move(found);
}

AppUpdateChecker::Status AppUpdateChecker::evaluate(const formats::ReleaseInfo& release) {
    Status status;
    status.state = State::Done;
    status.hasRelease = true;
    status.release = release;
    status.assetIndex = formats::selectReleaseAsset(release, formats::currentPlatform());
    // Drafts and prereleases never count as newer, whatever their number; an equal version does
    // not either, since the comparison must be above 0.
    status.newer =
        !release.draft && !release.prerelease && formats::compareSemver(release.version, appVersion()) > 0;
    return status;
}

std::string AppUpdateChecker::downloadUrl(const Status& status) {
    // assetIndex may be -1 when no file suits this computer; the release's page is then given
    // instead.
    if (status.hasRelease && status.assetIndex >= 0 &&
        status.assetIndex < std::ssize(status.release.assets)) {
        const std::string& url = status.release.assets[static_cast<std::size_t>(status.assetIndex)].url;
        if (http::urlAllowed(url)) return url;
    }
    return releasePage(status);
}

std::string AppUpdateChecker::releasePage(const Status& status) {
    const bool known = status.hasRelease && http::urlAllowed(status.release.htmlUrl);
    return known ? status.release.htmlUrl : addresses::kReleasePage;
}

void AppUpdateChecker::previewState(State state, const formats::ReleaseInfo& release,
                                    const std::string& message) {
    // evaluate() takes no lock and may run under this one; status() or fail() would lock mutex_ a
    // second time and hang.
    const std::scoped_lock lock(mutex_);
    status_ = release.tag.empty() ? Status() : evaluate(release);
    status_.state = state;
    status_.message = message;
    status_.lastCheckTime = state == State::Done || state == State::Failed ? previewCheckedAt() : 0;
    // Keeps a later autoCheck() from replacing the made-up state.
    autoCheckUsed_ = true;
}

std::time_t previewCheckedAt() {
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    // Only the time of day is replaced; the date stays today's in local time.
    local.tm_hour = 14;
    local.tm_min = 32;
    local.tm_sec = 0;
    return std::mktime(&local);
}

} // namespace vyr::platform
