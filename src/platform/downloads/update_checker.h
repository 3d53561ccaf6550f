// Looks for a newer release of the program, on a thread of its own. Pages read status() every frame. Nothing
// is downloaded here: the player gets the address.
#pragma once

#include "formats/archives/release.h"
#include "platform/downloads/downloads.h"

#include <atomic>
#include <cstdint>
#include <ctime>
#include <mutex>
#include <string>
#include <thread>

namespace vyr::platform {

class AppUpdateChecker {
public:
    enum class State { Idle, Checking, Done, Failed };

    struct Status {
        State state = State::Idle;
        bool hasRelease = false; // stays when a later check fails, with all that belongs to it
        formats::ReleaseInfo release{};
        int assetIndex = -1; // of the release's file for this computer
        bool newer = false;  // than this program
        std::string message{};
        std::uint64_t checkStartTicks = 0; // SDL's milliseconds
        std::time_t lastCheckTime = 0;     // 0: none has ended
    };

    AppUpdateChecker() = default;
    ~AppUpdateChecker();
    AppUpdateChecker(const AppUpdateChecker&) = delete;
    AppUpdateChecker& operator=(const AppUpdateChecker&) = delete;
    static AppUpdateChecker& instance();

    std::string url() const;      // of the release's record
    void check();                 // unless one is running
    void autoCheck(bool enabled); // once a run
    bool busy() const { return busy_; }
    Status status() const;
    int runBlocking(const TextSink& print);

    static Status evaluate(const formats::ReleaseInfo& release);
    // Web addresses that may be opened.
    static std::string downloadUrl(const Status& status);
    static std::string releasePage(const Status& status);
    // Shows a made-up state, for pictures of the pages.
    void previewState(State state, const formats::ReleaseInfo& release, const std::string& message);

    // Set at the start.
    std::string urlOverride, settingsUrl;
    bool autoCheckAllowed = true;

private:
    void work();
    void fail(const std::string& message);

    mutable std::mutex mutex_; // of status_
    Status status_;
    std::thread worker_;
    std::atomic<bool> cancel_ = false, busy_ = false;
    bool autoCheckUsed_ = false;
};

// Today at 14:32, the time that made-up states were checked at.
std::time_t previewCheckedAt();

} // namespace vyr::platform
