// The pages by name, most of them in a state made up for pictures: those need no network and no pack.
#include "platform/downloads/addresses.h"
#include "platform/downloads/version.h"
#include "platform/menu/downloads/download_pages.h"

#include <algorithm>
#include <optional>

namespace vyr::platform {

namespace {

using Packs = ArtPackDownloader;
using Updates = AppUpdateChecker;

// The version goes to the main pack alone; the extras keep 0.0.3 whatever is asked for. The three
// extras for 3D add up to 438.5 million bytes, or 1050.9 million together with the main pack.
Packs::Manifest sampleManifest(const std::string& version) {
    const auto item = [](const char* name, const char* title, const char* itemVersion, std::uint64_t size) {
        Packs::Manifest made;
        made.name = name;
        made.title = title;
        made.version = itemVersion;
        made.size = size;
        made.sha256.assign(64, '0');
        return made;
    };
    Packs::Manifest manifest = item(Packs::kRedesign, "Corvane redesign pack", version.c_str(), 612'400'000);
    manifest.extras = {item("models-reimagined", "3D Reimagined models", "0.0.3", 355'000'000),
                       item("photo-terrain", "Photo terrain", "0.0.3", 78'000'000),
                       item("ground-clutter", "Ground clutter", "0.0.3", 5'500'000),
                       item("ru-ai-voices", "Russian AI voices", "0.0.3", 4'900'000)};
    // Marks all extras as needed for 3D first; the voices are taken out again below.
    for (Packs::Manifest& extra : manifest.extras) {
        extra.isExtra = true;
        extra.for3d = true;
    }
    // Relies on the voices being last in the list. An extra added after them would get their
    // install kind, text and licence instead.
    Packs::Manifest& voices = manifest.extras.back();
    voices.for3d = false;
    voices.install = formats::kInstallVoices;
    voices.description = "Russian voices created with AI, similar to the original (unofficial fan work). "
                         "Russian text needs your "
                         "own Russian translation, else the text stays English.";
    manifest.licence = voices.licence = "cc-by-nc-sa-4.0";
    return manifest;
}

// Builds every name and address from the version: 0.0.2 gives the tag v0.0.2 and files such as
// Corvane-0.0.2-windows-x64.zip, whose address is the release page, the tag and the file name
// joined by slashes.
formats::ReleaseInfo sampleRelease(const std::string& version) {
    formats::ReleaseInfo release;
    release.tag = "v" + version;
    release.version = version;
    release.name = "Corvane " + version;
    release.htmlUrl = std::string(addresses::kReleasePage) + "/" + release.tag;
    for (const char* file :
         {"macos-universal.zip", "windows-x64.zip", "linux-x86_64.tar.gz", "android.apk"}) {
        const std::string name = "Corvane-" + version + "-" + file;
        release.assets.push_back({name, release.htmlUrl + "/" + name, 48'300'000});
    }
    return release;
}

// One row is a whole picture: installed goes to pretended_, the rest to the pack service. The done
// bytes are measured against the sample's size, so 276'000'000 of 612'400'000 shows a download at
// about 45 percent.
struct PackState {
    const char* name;
    bool installed;
    Packs::State state;
    const char* version; // of the sample manifest; null: none is known
    std::uint64_t done = 0;
    const char* message = "";
};
// Names must differ, as the search stops at the first match. For artpack-update the manifest says
// 0.0.2 while installed() pretends 0.0.1.
constexpr PackState kPackStates[]{
    {"artpack", false, Packs::State::Ready, "0.0.1"},
    {"artpack-checking", false, Packs::State::Checking, nullptr},
    {"artpack-update", true, Packs::State::Ready, "0.0.2"},
    {"artpack-downloading", false, Packs::State::Downloading, "0.0.1", 276'000'000},
    {"artpack-error", false, Packs::State::Failed, "0.0.1", 0,
     "checksum mismatch - the download was damaged, please retry"},
    {"artpack-offline", false, Packs::State::CheckFailed, nullptr, 0,
     "The Internet connection appears to be offline."},
    {"artpack-done", true, Packs::State::Done, "0.0.1", 612'400'000},
    {"artpack-prompt", false, Packs::State::Ready, "0.0.1"},
    {"welcome", false, Packs::State::Ready, "0.0.1"},
    {"welcome-nomanifest", false, Packs::State::Idle, nullptr},
    {"welcome-downloading", false, Packs::State::Downloading, "0.0.1", 276'000'000},
    {"welcome-failed", false, Packs::State::Failed, "0.0.1", 0,
     "checksum mismatch - the download was damaged, please retry"},
    {"welcome-installed", true, Packs::State::Done, "0.0.1", 612'400'000},
    {"welcome-graphics", false, Packs::State::Ready, "0.0.1"},
    {"welcome-graphics-custom", false, Packs::State::Ready, "0.0.1"},
};

struct UpdateState {
    const char* name;
    Updates::State state;
    // Three cases: null gives an empty release, an empty text gives a release with this program's
    // own version, and any other text is the version itself.
    const char* version; // of the release; null: none is known
    Packs::State packs;
    const char* message = "";
};
constexpr UpdateState kUpdateStates[]{
    {"updates", Updates::State::Done, "", Packs::State::Ready}, // this program's
    {"updates-uptodate", Updates::State::Done, "", Packs::State::Ready},
    {"updates-available", Updates::State::Done, "0.0.2", Packs::State::Ready},
    {"updates-checking", Updates::State::Checking, nullptr, Packs::State::Checking},
    {"updates-failed", Updates::State::Failed, nullptr, Packs::State::Ready,
     "GitHub's request limit reached - try again later (HTTP 403)"},
    {"updates-disabled", Updates::State::Idle, nullptr, Packs::State::Idle},
};

// What the page really shows, and begins to download.
std::optional<Packs::Names> liveDownload(std::string_view name) {
    // What follows the prefix is taken as the pack's name: artpack-live-get-photo-terrain asks for
    // photo-terrain.
    constexpr std::string_view kOne = "artpack-live-get-";
    // An empty list is still a match, unlike the empty optional at the end, which means that the
    // name is no live one.
    if (name == "artpack-live") return Packs::Names();
    if (name == "artpack-live-download") return Packs::Names{Packs::kMainPack};
    if (name == "artpack-live-download3d") return Packs::Names{Packs::kAllFor3d};
    if (name.starts_with(kOne)) return Packs::Names{std::string(name.substr(kOne.size()))};
    return {};
}

} // namespace

// Changes the state but opens no page; openByName does that. An unknown name returns false before
// anything is touched.
bool DownloadPages::pretend(std::string_view name) {
    if (name == "welcome-live") {
        // Back to the disk's answers; the pack service is left in the state it has.
        pretended_ = -1;
        return true;
    }
    const auto* state = std::ranges::find(kPackStates, name, &PackState::name);
    if (state == std::end(kPackStates)) return false;
    // The bool becomes 0 or 1, and either value keeps installed() and missingFor3d() away from the
    // disk.
    pretended_ = state->installed;
    Packs::Manifest manifest = state->version ? sampleManifest(state->version) : Packs::Manifest();
    if (name.starts_with("welcome")) manifest.extras.clear(); // the size is that of the pack alone
    Packs::instance().previewState(state->state, manifest, state->done, state->message);
    return true;
}

// Tries the live names first, then the update states, then the pack states. When none of them
// matches, it returns false without opening a page.
bool DownloadPages::openByName(const std::string& name) {
    if (name == "updates-live") {
        menu_.open(MenuPage::Updates);
        return true;
    }
    if (const auto names = liveDownload(name)) {
        // Sets the way back to Options before the download starts, so its progress is seen on the
        // page that is already open.
        openArtPacks(MenuPage::Options);
        Packs::instance().download(*names);
        return true;
    }
    if (const auto* state = std::ranges::find(kUpdateStates, name, &UpdateState::name);
        state != std::end(kUpdateStates)) {
        // The page draws its text about automatic checks being off only while this setting is
        // false. This changes the menu's real setting, not a copy.
        if (name == "updates-disabled") settings_.artPackUpdateCheck = false;
        // The null test has to come before the look at the first character. For a null version the
        // text goes unused, since an empty release is passed below.
        const std::string version = state->version && *state->version ? state->version : appVersion();
        Updates::instance().previewState(
            state->state, state->version ? sampleRelease(version) : formats::ReleaseInfo(), state->message);
        // The updates page has a row for the art pack too, so that service needs a matching state.
        // pretended_ is not changed here.
        Packs::instance().previewState(state->packs, {}, 0, "");
        menu_.open(MenuPage::Updates);
        return true;
    }
    if (!pretend(name)) return false;
    // This state is shown on the Graphics page with the 3D preset selected; the others open the
    // art pack page.
    if (name == "artpack-prompt") {
        menu_.open(MenuPage::Graphics);
        menu_.shownPreset_ = static_cast<int>(Settings::GraphicsPreset::ThreeD);
    } else {
        openArtPacks(MenuPage::Options);
    }
    return true;
}

} // namespace vyr::platform
