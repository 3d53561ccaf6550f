// Downloads and installs art packs, on one thread of its own. Pages read status() every frame and ask for
// what they want; nothing here blocks them.
//
// What arrives is checked against the size and the SHA-256 sum of the manifest, unpacked beside its place and
// moved there in one step: whatever fails, the pack that was installed before still works. What has arrived
// of a download stays for the next attempt.
#pragma once

#include "formats/archives/art_pack_manifest.h"
#include "platform/downloads/downloads.h"

#include <atomic>
#include <cstdint>
#include <ctime>
#include <filesystem>
#include <mutex>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

namespace vyr::platform {

// What is installed of one pack.
struct InstalledArtPack {
    bool installed = false;
    std::string name{};    // that was asked for
    std::string version{}; // may be unknown
    std::string folder{};
    std::string sha256{}; // of the download; empty when it came otherwise
    bool hasModels = false;
    // When it is not installed but its files were unpacked somewhere else: the folder to look at, and whether
    // they lie directly in it.
    std::string layoutProblemFolder{};
    bool layoutFilesLoose = false;
};

class ArtPackDownloader {
public:
    using Manifest = formats::ArtPackManifest;
    using Names = std::vector<std::string>;

    enum class State {
        Idle,
        Checking,
        Ready, // a manifest is known
        CheckFailed,
        Downloading,
        Verifying,
        Installing,
        Done,
        Failed,
        Cancelled,
    };

    struct Status {
        State state = State::Idle;
        bool hasManifest = false;
        Manifest manifest{};               // the last good one
        std::uint64_t done = 0, total = 0; // bytes of what the state names
        double bytesPerSecond = 0;         // 0 until measured
        std::string message{};             // of a failure
        bool httpUnavailable = false;      // this computer cannot download
        std::uint64_t checkStartTicks = 0; // SDL's milliseconds
        std::time_t lastCheckTime = 0;     // 0: none has ended
        std::string currentName{}, currentTitle{};
        int itemIndex = 0, itemCount = 0; // of the packs asked for, from 1
        Names installedNames{};           // at Done
    };

    // Among names: the main pack, and everything that the 3D look still lacks.
    static constexpr const char* kMainPack = "";
    static constexpr const char* kAllFor3d = "@3d";
    static constexpr const char* kRedesign = "corvane-redesign"; // the main pack while no manifest is known

    // ---------------------------------------------------------------- art_pack_downloader.cpp

    ArtPackDownloader() = default;
    ~ArtPackDownloader();
    ArtPackDownloader(const ArtPackDownloader&) = delete;
    ArtPackDownloader& operator=(const ArtPackDownloader&) = delete;
    static ArtPackDownloader& instance();

    std::string manifestUrl() const;
    void check();                 // unless something runs
    void autoCheck(bool enabled); // once a run
    void download(const Names& names = {kMainPack});
    void cancel();
    bool busy() const { return busy_; }
    Status status() const;
    // The main pack that has just been installed; each only once.
    bool takeInstalled(std::string& name);
    // Shows a made-up state, for pictures of the pages.
    void previewState(State state, const Manifest& manifest, std::uint64_t done, const std::string& message);

    static bool isUpdate(const Manifest& item, const InstalledArtPack& installed);
    static bool needed(const Manifest& item);
    static Names missingFor3d(const Manifest& manifest);
    static std::uint64_t sizeOf(const Manifest& manifest, const Names& names); // bytes

    // ---------------------------------------------------------------- command_line.cpp

    int runBlocking(bool install, const TextSink& print);

    // ---------------------------------------------------------------- pack_installation.cpp

    // A program that ended while it put a new pack in the old one's place left the only copy under another
    // name. Called at the start, before anyone looks for packs.
    static void restoreReplacedPacks();

    // ---------------------------------------------------------------- installed_packs.cpp
    // These read the disk on every call.

    static InstalledArtPack installed(const std::string& name);
    static InstalledArtPack installed(const Manifest& item); // voices too
    static std::string installDir(const Manifest& item);     // empty without a folder for the user's files
    // Voices that did not come from here must stay as they are.
    static bool foreignVoiceSet(const Manifest& item, const std::string& folder);

    // Set at the start.
    std::string urlOverride, settingsUrl;
    bool autoCheckAllowed = true;

private:
    void start(bool install, const Names& names);
    void run(bool install);
    void work(const Names& names);
    bool fetchManifest();
    bool fail(State state, const std::string& message); // false

    // ---------------------------------------------------------------- pack_transfer.cpp,
    // pack_installation.cpp

    bool downloadZip(const Manifest& item, const std::filesystem::path& partial);
    bool verify(const Manifest& item, const std::filesystem::path& partial);
    bool installItem(const Manifest& item);
    bool fetchAndInstall(const Manifest& item, const std::filesystem::path& folder);
    bool install(const Manifest& item, const std::filesystem::path& zip);
    template<class Change> void change(const Change& how) {
        const std::scoped_lock lock(mutex_);
        how(status_);
    }

    mutable std::mutex mutex_; // of the four below
    Status status_;
    Names pending_;
    std::string manifestText_;
    std::string installedName_;

    std::thread worker_;
    std::atomic<bool> cancel_ = false, busy_ = false;
    bool autoCheckUsed_ = false;
    bool outdated_ = false; // perhaps: the manifest promised another file than came. The worker's
};

std::string formatBytes(std::uint64_t bytes);
std::string shownBytes(std::uint64_t bytes); // the same in the player's language

} // namespace vyr::platform
