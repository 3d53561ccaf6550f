/*
 * Sets up the application object, takes it down again, saves its settings and decides on safe
 * mode. The constructor turns the options into folders, settings and the downloaders' addresses,
 * and finds `interactive`, without which persistSettings() and decideSafeMode() do nothing.
 * `settings` is what the program works with, `storedSettings` what it last read or wrote. In safe
 * mode a third state counts: as long as the settings read as `safeModeSettings`, nothing is saved,
 * and ownChange() moves that text along with changes that the player did not make.
 */
#include "platform/app/app.h"

#include "platform/base/command_line_settings.h"
#include "platform/base/log.h"
#include "platform/base/setting_rows.h"
#include "platform/base/user_folders.h"
#include "platform/data/save_slots.h"
#include "platform/downloads/art_pack_downloader.h"
#include "platform/downloads/update_checker.h"
#include "platform/downloads/version.h"
#include "platform/multiplayer/game_folders.h"
#include "render/sprites/art_pack.h"
#include "switches/switches.h"

#include <ctime>
#include <filesystem>
#include <format>

namespace vyr::platform {

namespace fs = std::filesystem;
using render::ArtPack;

// Downloaded packs lie with the user's files, unless the command line names a folder.
static void setArtPackFolders(const std::string& wanted) {
    const std::string user = prefPath();
    // An unknown user folder stays empty, since "artpacks" alone would be a path relative to the
    // working folder. prefPath() must end in a separator, as none is added here.
    ArtPack::setUserDir(!wanted.empty() ? wanted : user.empty() ? user : user + "artpacks");
    ArtPack::setShippedDir(portablePath("artpacks"));
}

// How far a page scrolls is known after its first frame.
App::App(Options given)
    : options(std::move(given)), scripted(std::max(options.frames, options.menuScreenshot.empty() ? 1 : 2)) {
    // Comes before everything that asks prefPath(), as setArtPackFolders() does below.
    setUserDir(options.userDir);
    const bool scriptedRun = options.smoke || !options.menuScreenshot.empty() || options.simtest ||
                             options.soundTest || !options.renderPreviews.empty() ||
                             !options.coopTable.empty() || options.paintPreviews ||
                             !options.renderClips.empty();
    if (scriptedRun) user_data_detail::migrationAllowed = false;
    setArtPackFolders(options.artpackDir);
    // Not while the menu's process, which this one paints for, may be exchanging a pack.
    if (!options.paintPreviews) ArtPackDownloader::restoreReplacedPacks();
    settings = storedSettings = Settings::load();
    interactive = !scriptedRun;
    if (interactive && !switchValue("VYR_NO_LOG_FILE")) openLog();
    if (!options.renderPreviews.empty() || !options.renderClips.empty()) preparePreviewPack();
    if (!interactive && !options.paintPreviews) {
        // Pictures and tests must not depend on what the user chose.
        Settings fresh;
        fresh.dataDir = settings.dataDir;
        settings = fresh;
    }

    if (!options.savesDir.empty()) setSavesDirOverride(options.savesDir);
    if (!options.mpDownloads.empty()) setMpDownloadsRoot(options.mpDownloads);
    ArtPackDownloader& artPacks = ArtPackDownloader::instance();
    artPacks.urlOverride = options.artpackManifest;
    artPacks.settingsUrl = settings.artPackManifestUrl;
    // A scripted run may look for packs by itself only if the command line names a manifest.
    artPacks.autoCheckAllowed = interactive || !options.artpackManifest.empty();
    AppUpdateChecker& updates = AppUpdateChecker::instance();
    updates.urlOverride = options.updateUrl;
    updates.settingsUrl = settings.appUpdateUrl;
    updates.autoCheckAllowed = interactive || !options.updateUrl.empty();

    // Comes last, since a scripted run has replaced `settings` above and would lose options
    // applied sooner.
    applyOptions(options, settings, interactive);
}

void App::openLog() const {
    char started[32] = "";
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    if (localtime_r(&now, &local)) std::strftime(started, sizeof started, "%Y-%m-%d %H:%M:%S", &local);
    startLogFile(prefPath(),
                 std::format("Corvane {} on {}, SDL {}.{}.{}\nStarted {}\nUser data: {}\nCommand line:{}\n",
                             appVersion(), SDL_GetPlatform(), SDL_MAJOR_VERSION, SDL_MINOR_VERSION,
                             SDL_MICRO_VERSION, started, prefPath(), printableArguments(options.args)));
}

// Example pictures are drawn with one art pack and no other: a temporary folder with a link to it becomes the
// only place where packs are looked for.
void App::preparePreviewPack() {
    constexpr const char* kPack = "corvane-redesign";
    std::error_code failed;
    fs::path pack = options.previewPack;
    if (pack.empty())
        for (const std::string& dir : ArtPack::searchDirs())
            if (pack.empty() && fs::exists(fs::path(dir) / kPack / "pack.ini", failed))
                pack = fs::path(dir) / kPack;
    if (pack.empty() || !fs::exists(pack / "pack.ini", failed)) {
        SDL_Log("--render-previews: no art pack (--preview-pack DIR or an installed %s)", kPack);
        return;
    }
    pack = fs::absolute(pack).lexically_normal();
    // A folder given as /packs/mine/ has no filename because of its last slash. Its parent_path()
    // is /packs/mine, which gives the link its name.
    if (!pack.has_filename()) pack = pack.parent_path();

    const fs::path folder =
        fs::temp_directory_path(failed) / ("vyr-preview-packs-" + std::to_string(SDL_GetTicksNS()));
    fs::create_directories(folder, failed);
    fs::create_directory_symlink(pack, folder / pack.filename(), failed);
    // Each call clears or sets `failed` anew, so this tells of the link alone. Without the folder
    // the link fails too.
    if (failed) SDL_Log("--render-previews: %s", failed.message().c_str());
    ArtPack::setExclusiveDir(folder);
    previewPackDir = folder;
    SDL_Log("--render-previews: art pack %s", pack.c_str());
}

// Objects go in the order of their references: whoever refers to another goes first.
App::~App() {
    std::error_code ignored;
    // Removes the link and not the pack behind it, as remove_all() does not follow symbolic links.
    if (!previewPackDir.empty()) fs::remove_all(previewPackDir, ignored);
    movies.reset();
    runningGame.reset();
    persistSettings();
    // The menu is destroyed after the previews and must not keep a pointer to them.
    if (menu) menu->previews = nullptr;
    previews.reset();
    cursors.reset();
    menu.reset();
    text.reset();
    touch.reset();
    ui.reset();
    soundBank.reset();
    audio.reset();
    shutdownVideo();
}

// Without what changes by itself while playing.
static std::string stableSettingsText(const Settings& settings) {
    std::string text;
    // Rows that change in play are left out, or playing alone would count as a change by the user
    // and end safe mode.
    for (const SettingRow& row : settingRows())
        if (row.write && !row.changesInPlay) text += row.write(settings) + "\n";
    return text;
}

void App::persistSettings() {
    if (!interactive || commandLineMode) return;
    // The first difference ends safe mode, and then all settings go to saveChanges(), the safe
    // values too: who changes one setting also hands over the render scale of 100.
    if (safeModeActive) {
        if (stableSettingsText(settings) == safeModeSettings) return;
        safeModeActive = false;
    }
    const bool saved = saveChanges(settings, storedSettings);
    // Moves on only after a success, so a change that could not be written is still a difference
    // at the next call.
    if (saved) storedSettings = settings;
    if (!saved) SDL_Log("Could not save settings to %s", Settings::path().c_str());
    if (!saved && !settingsUnsaved) { // once, not with each change
        gameNotice = trs("Your settings could not be saved to %s", Settings::path());
        gameNoticeAt = SDL_GetTicks();
    }
    settingsUnsaved = !saved;
}

void App::ownChange(const std::function<void()>& change) {
    // Asked before change() runs, as its effect could not be told from the user's afterwards. If
    // the user has already changed something, `safeModeSettings` stays and persistSettings() saves
    // both.
    const bool untouched = safeModeActive && stableSettingsText(settings) == safeModeSettings;
    change();
    if (untouched) safeModeSettings = stableSettingsText(settings);
    persistSettings();
}

// The last start may have failed because of these settings. What is changed here reaches settings.ini only
// when the user changes something else as well.
void App::decideSafeMode() {
    if (!interactive) return;
    // Read before write() below leaves this start's own marker, which would pass for that of a
    // failed start.
    const bool markerLeft = startMarker.leftIn(prefPath());
    // Brings SDL's keyboard state up to date, or a Shift held since before the start could be
    // missed.
    SDL_PumpEvents();
    if (options.safeMode)
        safeModeReason = "--safe-mode";
    else if (SDL_GetModState() & SDL_KMOD_SHIFT)
        safeModeReason = "Shift held at start";
    else if (markerLeft)
        safeModeReason = "the last start did not finish";

    if (!safeModeReason.empty()) {
        SDL_Log(
            "Safe mode (%s): windowed, Graphics API %s, no 3D / HDR output, render scale 100%%; settings.ini "
            "stays as saved until something is changed",
            safeModeReason.c_str(), "auto");
        settings.fullscreen = false;
        settings.gpuDriver = "auto";
        settings.fullscreenScale = 100;
        settings.hdrOutput = false;
        if (settings.graphics == Settings::k3dLook) settings.graphics = Settings::kEnhancedLook;
        safeModeActive = true;
        // Taken after the safe values are set, so they do not count as a change themselves.
        safeModeSettings = stableSettingsText(settings);
    }
    startMarker.write({});
}

} // namespace vyr::platform
