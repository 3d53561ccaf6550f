// From the command line to the first frame, in a fixed order.
#include "net/clock.h"
#include "platform/app/app.h"
#include "platform/data/data_folder.h"
#include "platform/downloads/art_pack_downloader.h"
#include "platform/downloads/update_checker.h"
#include "platform/multiplayer/from_options.h"
#include "platform/multiplayer/start_records.h"
#include "platform/previews/clip_maker.h"
#include "render/text/translate.h"

#include <algorithm>
#include <iostream>

namespace vyr::platform {

// Returns the program's exit code. Tasks that need no window are done first and set
// commandLineMode; all the rest needs the menu, movies and renderer that initVideo creates. Each
// later step either ends the run with a code or lets it go on towards the frame loop.
int App::run() {
    // The processes that draw example pictures have the player's command line, and his data is there already.
    if (!options.installFrom.empty() && !options.paintPreviews) {
        if (runInstallFrom() != 0) return 1;
        if (options.installOnly) {
            commandLineMode = true;
            return 0;
        }
    }
    if (const auto code = runWithoutWindow()) {
        commandLineMode = true;
        return *code;
    }

    if (!initVideo()) return 1;
    // Without sound the pointer stays empty, and the movies are handed that null in the next line.
    if (!options.mute && !capturing()) audio = std::make_unique<Audio>();
    movies->audio = audio.get();
    if (!findData()) return 1;
    showSafeModeNotice();
    if (!options.renderPreviews.empty() || !options.renderClips.empty()) return drawShippedPictures();
    // Where no previews object exists there is nothing to paint with, and the process ends with 1.
    if (options.paintPreviews) return previews ? previews->paintAsAsked(std::cin, std::cout) : 1;
    if (const auto code = startWhatWasAsked()) return *code;
    if (!options.menuScreenshot.empty() && !openScreenshotPage()) return 1;
    startupMovie();
    return frameLoop();
}

int App::drawShippedPictures() {
    // Previews win when both were asked for; the clips are then not drawn.
    const bool clips = options.renderPreviews.empty();
    if (!previews || !text) {
        SDL_Log("--render-%s: no game data (use --data DIR)", clips ? "clips" : "previews");
        return 1;
    }
    return clips ? renderOptionClips(renderer, *text, loadedDataDir, options.renderClips, options.onlyClip)
                 : previews->renderShippedSet(options.renderPreviews, settings);
}

// The first task that matches is run and its exit code returned. No value means that a window is
// wanted and run goes on.
std::optional<int> App::runWithoutWindow() {
    const TextSink log = [](const std::string& line) { SDL_Log("%s", line.c_str()); };
    if (options.updateCheck) return AppUpdateChecker::instance().runBlocking(log);
    // Checking and installing share one call, and its flag tells them apart. With both options
    // given it installs.
    if (options.artpackCheck || options.artpackInstall)
        return ArtPackDownloader::instance().runBlocking(options.artpackInstall, log);
    if (!options.httpGetUrl.empty()) return httpGetToFile(options.httpGetUrl, options.httpGetFile, log);
    if (!options.coopTable.empty()) return writeCoopTable();
    if (options.simtest) return runSimTest();
    // The headless switch alone is not enough: without a game to host or join, the program goes on
    // to its window.
    if (options.mpHeadless && (options.host || !options.join.empty())) return runMpHeadlessMode();
    if (!options.replay.empty() && options.replayVerify) return runReplayVerify();
    if (options.soundTest) return runSoundTest();
    return std::nullopt;
}

// True does not mean that data was found: without any, the program still goes on, so that the
// player can pick a folder in the menu. It is false only for captures that need the data.
bool App::findData() {
    std::vector<std::string> candidates;
    const std::string found = findDataDir(&candidates);
    if (!found.empty() && loadData(found)) {
        // A folder from the command line is meant for this run and is not stored, and one that is
        // stored already needs no writing.
        if (!options.dataDir.empty() || settings.dataDir == found) return true;
        // The notice appears only when the stored folder no longer holds usable data, not when
        // another one was merely found first.
        if (interactive && !settings.dataDir.empty() && normalizeDataDir(settings.dataDir).empty())
            menu->showNotice(trs("Your game data was not found in %s", settings.dataDir));
        ownChange([&] { keepDataDir(found); });
        return true;
    }
    SDL_Log("No Torvana data folder found");
    menu->lookedIn = candidates;
    // A picture of the data page is about the very case that no data is there, so it may go on.
    const bool showsDataPage = !options.menuScreenshot.empty() && options.menuPage.starts_with("datadir");
    if (!capturing() || showsDataPage) return true;
    SDL_Log("Failed to load game data: no data folder (use --data DIR)");
    return false;
}

void App::showSafeModeNotice() {
    // The reason is compared word for word. Where it is set, the same text has to be used, or the
    // notice silently stays away.
    if (!safeModeActive || safeModeReason != "the last start did not finish") return;
    // Set before the text is translated, or the notice could appear in another language than the
    // player's.
    render::setUiLanguage(settings.textLanguage());
    menu->showNotice(render::tr("The last start failed - started in safe mode. Check Options → Graphics."));
}

// A problem with what the command line asked for: the exit code of a capture, or nothing where the menu shows
// the text and the program goes on.
std::optional<int> App::failed(const char* what, const std::string& error) {
    SDL_Log("%s: %s", what, error.c_str());
    if (capturing()) return 1;
    return std::nullopt;
}

// A replay, a network game, a map or a saved game: the first that was asked for.
std::optional<int> App::startWhatWasAsked() {
    // Nothing can be started without data; the menu opens instead.
    if (loadedDataDir.empty()) return std::nullopt;
    std::string error;
    if (!options.replay.empty()) {
        if (startReplay(options.replay, error)) return std::nullopt;
        menu->showNotice(error);
        return failed("Replay", error);
    }
    if (options.host || !options.join.empty()) {
        // The command line goes before the stored name, and "Player" makes sure that the name is
        // not empty.
        const std::string name = !options.name.empty()          ? options.name
                                 : !settings.playerName.empty() ? settings.playerName
                                                                : "Player";
        // This only begins the connection. An empty result means that it could not even be set up,
        // and error then holds the reason.
        netConnect = connectFrom(options, settings, loadedDataDir, name, net::clockMs(), error);
        if (netConnect) return std::nullopt;
        menu->showNotice(error);
        return failed("Multiplayer", error);
    }
    if (!options.map.empty()) {
        if (!startGame(startFromOptions())) {
            menu->showNotice(render::trf("Could not start %s: %s", options.map.c_str(), lastError.c_str()));
            return failed("Game", lastError);
        }
        // Saving is part of the request, so a capture that cannot save ends with 1, while in a
        // normal run the started game goes on.
        if (options.save >= 0 && !runningGame->saveToSlot(options.save, error, "", false))
            return failed("Save failed", error);
        return std::nullopt;
    }
    if (options.load >= 0 && !loadSavedGame(options.load, error)) {
        menu->open(MenuPage::Load);
        menu->pageMessage = error;
        return failed("Load failed", error);
    }
    return std::nullopt;
}

// Turns the command line into a start. A plain map needs only its name, tileset and side; the
// skirmish values come from the player's settings unless an option replaces them.
GameStart App::startFromOptions() const {
    GameStart start;
    start.map = start.title = options.map;
    start.tileset = options.tileset;
    start.playAs = options.playAs;
    if (!options.skirmish) return start;
    start.skirmish = true;
    start.title = "Skirmish - " + options.map;
    start.house = settings.skirmishHouse;
    // An option of 12 is cut to 7 opponents; 0 or less counts as not given and takes the setting.
    start.opponents = options.skirmishAi >= 1 ? std::min(options.skirmishAi, 7) : settings.skirmishAi;
    start.techLevel = settings.skirmishTech;
    start.credits = settings.skirmishCredits;
    start.difficulty = settings.skirmishDifficulty;
    // Last, because hotSeatStart is handed the start as filled in so far. A seed of 0 counts as
    // not given and becomes 1, so such a start has the same seed each time.
    if (!options.mpLocalSides.empty())
        start.mp = hotSeatStart(start, options.mpLocalSides, settings, options.seed ? options.seed : 1,
                                options.mpColours);
    return start;
}

// The page that a menu picture shows.
bool App::openScreenshotPage() {
    // A pause page belongs to a running game, so without one there is nothing to show and the
    // capture fails.
    if (options.menuPage.starts_with("pause")) {
        if (runningGame)
            runningGame->showPausePage(options.menuPage);
        else
            SDL_Log("--menu-page pause needs --map (or --load)");
        return runningGame != nullptr;
    }
    // A loaded campaign save is on its page already.
    if (options.menuPage.empty() && options.load >= 0 && !runningGame && menu->page == MenuPage::Campaign)
        return true;
    // The game is dropped so that the picture shows the menu. The checks above come first, because
    // they need to know whether one was running.
    runningGame.reset();
    if (!menu->openByName(options.menuPage)) {
        SDL_Log("Unknown menu page '%s'", options.menuPage.c_str());
        return false;
    }
    std::string error;
    // The conditions are tried from left to right, so the campaign is saved only on its globe and
    // only without a map option; with one, startWhatWasAsked has already used the slot for the
    // game.
    if (options.save >= 0 && options.map.empty() && menu->page == MenuPage::Campaign &&
        menu->campaignOnGlobe() && !menu->saveCampaignMap(options.save, error)) {
        SDL_Log("Save failed: %s", error.c_str());
        return false;
    }
    return true;
}

} // namespace vyr::platform
