// From a request to a running game: new ones, replays, saved ones.
#include "formats/data/content.h"
#include "net/clock.h"
#include "platform/app/app.h"
#include "platform/base/user_folders.h"
#include "platform/data/game_data.h"
#include "platform/data/save_slots.h"
#include "platform/multiplayer/game_folders.h"
#include "platform/multiplayer/start_records.h"
#include "render/text/translate.h"
#include "render3d/core/gpu.h"
#include "render3d/models/memory.h"

#include <algorithm>
#include <filesystem>
#include <format>

namespace vyr::platform {

// Turns a request for a game into a running Session. startReplay, loadSavedGame and
// startNetworkGame each build a GameStart from their own source and hand it to startGame, which
// loads the data, closes the old session and builds the new one from what sessionConfig gathers.
// pendingReplay and netConnect carry a replay or a network game across that call, so they must be
// set before it. startGame leaves the reason for a failure in lastError, and these callers work it
// into their own error text.
void App::logMap(const GameData& data) {
    const auto count = [&](int kind) {
        return static_cast<int>(std::ranges::count(data.scenario.objects, kind,
                                                   [](const auto& object) { return int(object.kind); }));
    };
    SDL_Log("Map %s: %dx%d, tileset %s, %d buildings, %d units", data.start.map.c_str(),
            static_cast<int>(data.scenario.width), static_cast<int>(data.scenario.height),
            data.tilesetFile.c_str(), count(0), count(1));
}

// Nothing of the old game may be in use by the GPU when the next one builds its renderers.
void App::closeGame() {
    // The order counts: destroying the session may leave commands queued, the flush hands them on,
    // and only then does the wait for an idle device cover them.
    runningGame.reset();
    SDL_FlushRenderer(renderer);
    if (SDL_GPUDevice* device = render3d::gpuDeviceOf(renderer)) SDL_WaitForGPUIdle(device);
}

// The data is loaded before the old game is touched, so a load that fails returns false with the
// old session still in place. A failure after closeGame leaves no session at all. With restores
// set, the first frame is left to the caller, who must put the saved world in place before
// anything is drawn.
bool App::startGame(const GameStart& request, bool restores) {
    GameStart start = request;
    // A negative value means that the request leaves the choice open. Here the options come before
    // the settings: with options.movement 1 and settings 0 the game gets 1, with options.movement
    // -1 it gets 0.
    if (start.unitMovement < 0)
        start.unitMovement = options.movement >= 0 ? options.movement : settings.unitMovement;
    if (start.starportRetry < 0) start.starportRetry = settings.starportRetry;
    if (start.buildTopRow < 0) start.buildTopRow = settings.buildTopRow;
    if (start.modernAi < 0) start.modernAi = settings.modernAi;
    if (!start.skirmish && start.briefing.empty()) start.briefing = menu->briefingOf(start.map);
    if (!capturing()) drawLoading(start.title.empty() ? start.map : start.title);
    SDL_Log("Mission start: difficulty %s (%d) map %s",
            start.difficulty == 0   ? "Easy"
            : start.difficulty == 2 ? "Hard"
                                    : "Normal",
            start.difficulty, start.map.c_str());

    // Cleared so that the reason of an earlier failure cannot be reported for this one.
    lastError.clear();
    std::unique_ptr<GameData> data;
    try {
        data = std::make_unique<GameData>(loadGameData(loadedDataDir, start));
    } catch (const std::exception& error) {
        SDL_Log("Failed to load game data: %s", error.what());
        lastError = error.what();
        return false;
    }
    logMap(*data);

    // This has to be worked out now, because data is moved into the Session below. The player is
    // not among the opponents, hence the one added: 3 opponents make 4 players, and a skirmish map
    // with 2 starts is then too small.
    const int players = start.opponents + 1, starts = formats::mapStartPositions(data->map);
    const bool crowded = start.skirmish && !start.mp && !restores && starts < players;

    // Called only after the load has succeeded, since it takes netConnect and pendingReplay away.
    // After a failed load netConnect is still there for startNetworkGame to abort.
    const SessionConfig config = sessionConfig(start);
    if (previews) previews->release();
    closeGame();
    render::mem::releaseFreeMemory();
    if (soundBank && soundBank->setOverlay(data->modsDataDir)) soundBank->startPrefetch();
    render::mem::checkpoint("game data loaded");
    try {
        runningGame = std::make_unique<Session>(renderer, std::move(data), settings, audio.get(),
                                                soundBank.get(), config);
        if (interactive) { // a mouse rests where it chose the game; a finger is gone
            runningGame->touchInput = ui->byFinger;
            runningGame->pointAt(ui->byFinger ? SDL_FPoint{-10000, -10000}
                                              : SDL_FPoint{ui->mouseX, ui->mouseY});
        }
        if (!restores) drawFirstFrame();
    } catch (const std::exception& error) {
        SDL_LogError(SDL_LOG_CATEGORY_APPLICATION, "Failed to start the game: %s", error.what());
        lastError = error.what();
        // The exception may come from the constructor, with no session stored yet, or from
        // drawFirstFrame, with one in place. closeGame copes with both.
        closeGame();
        return false;
    }
    // The notice had to wait until there was a session to hold it.
    if (crowded)
        runningGame->notice = render::trf("Too few starts on this map: %d for %d players", starts, players);
    runningGame->movies = movies.get();
    musicGame = nullptr; // this game may lie where the last one did
    render::mem::checkpoint("session created");
    if (!options.record.empty() || options.recordFpsGiven) {
        // With an error code, a folder that cannot be created does not throw here, outside the try
        // block.
        std::error_code ignored;
        if (!options.record.empty()) std::filesystem::create_directories(options.record, ignored);
        // Each recorded frame stands for the same span: 50 frames per second give 0.02 seconds. A
        // rate of 0 counts as 1, which avoids a division by zero.
        runningGame->fixedFrameSeconds = 1.0 / std::max(options.recordFps, 1);
    }

    // These belong to the first game alone.
    options.at.reset();
    // sessionConfig has read them by now. They are cleared only on success, so a start that fails
    // leaves them for the next attempt.
    options.killBuilding.reset();
    options.battle = options.vfxDemo = options.select = false;
    options.ticks = 0;
    return true;
}

// The first frame makes pictures that all others share: part of loading, not of play.
void App::drawFirstFrame() {
    if (capturing()) return;
    // The view lies where the next frames have it, or the 3D camera would drift there.
    runningGame->syncGraphics();
    runningGame->keepCameraInBounds();
    ui->beginFrame();
    runningGame->render(*ui);
    ui->endFrame();
    // The second press of a double click on "Load" comes only now. It sends nobody there.
    runningGame->input.press = {{ui->mouseX, ui->mouseY}, SDL_GetTicksNS()};
}

// Takes over the network game or the replay that waits for this start.
SessionConfig App::sessionConfig(const GameStart& start) {
    SessionConfig config;
    config.at = options.at;
    config.zoom = options.zoom;
    config.ticks = options.ticks;
    config.battle = options.battle;
    config.vfxDemo = options.vfxDemo;
    config.persistent = interactive;
    config.select = options.select;
    config.reveal = options.reveal;
    if (options.killBuilding) config.killBuilding = *options.killBuilding;
    config.cursorMode = options.cursorMode;
    if (options.smoke) config.cursorAt = options.cursorAt;
    config.sidebarPage = options.sidebarPage;
    config.cameraTilt = options.cameraTilt;
    config.cameraYaw = options.cameraYaw;
    config.classicPeek = options.classicPeek;
    config.tacticalPause = options.tacticalPause;
    config.pixelsPerPoint = options.phoneMenus;
    config.interactive = interactive;
    config.viewSide = options.mpView;

    // A network game is taken only for a start that has a multiplayer record; otherwise netConnect
    // stays as it is. Once the game has moved into the config, the connection object has done its
    // work.
    if (netConnect && netConnect->started() && start.mp) {
        config.netGame = netConnect->takeGame(net::clockMs());
        config.netGame->reportDir = prefPath() + "desync";
        netConnect.reset();
    }
    // pendingReplay is emptied even when this start is no replay, so one left behind by a failed
    // load cannot slip into a later game.
    if (const std::shared_ptr<game::Replay> replay = std::exchange(pendingReplay, nullptr);
        replay && start.replay) {
        config.replay = replay;
        // With two recorded players, 0 and 1 pick the side to watch from, while 2 would leave the
        // side from the options.
        if (replay->player < replay->start.players.size())
            config.viewSide = replay->start.sideOf(static_cast<int>(replay->player));
    }
    return config;
}

// The lobby has agreed: every player checks that he holds the same files.
bool App::startNetworkGame(std::string& error) {
    const game::MpStart record = netConnect->start();
    // The reason goes to abort before the connection is dropped. The result is false in every
    // case, so that callers can return it directly.
    const auto giveUp = [&](const std::string& reason) {
        netConnect->abort(reason);
        netConnect.reset();
        return false;
    };
    const auto couldNot = [&](const std::string& reason) {
        error = render::trf("Could not start the network game: %s", reason.c_str());
        // netConnect is gone if startGame failed after sessionConfig had taken the game over.
        // There is nothing left to abort then.
        return netConnect ? giveUp("could not start: " + reason) : false;
    };
    GameStart start;
    try {
        start = gameStartOf(record);
    } catch (const std::exception& failure) {
        return couldNot(failure.what());
    }
    // Only a lobby client compares: it hashes its own files for this start and checks them against
    // the hash in the agreed record.
    if (netConnect->lobbyClient && mpDataHash(loadedDataDir, record) != record.dataHash) {
        error = render::trf("Map / data mismatch: %s or its mission file differs from the host's",
                            start.map.c_str());
        return giveUp("Map / data mismatch: " + start.map + " or its mission file differs from the host's");
    }
    start.mpSave = netConnect->resumePath;
    return startGame(start) || couldNot(lastError);
}

// The replay waits in pendingReplay until sessionConfig picks it up. That happens only with
// start.replay set; without the flag the replay would be dropped and an ordinary game started.
bool App::startReplay(const std::string& path, std::string& error) {
    GameStart start;
    try {
        pendingReplay = std::make_shared<game::Replay>(readReplayFile(path));
        start = gameStartOf(pendingReplay->start);
    } catch (const std::exception& failure) {
        error = failure.what();
        return false;
    }
    start.replay = true;
    start.title = std::string(render::tr("Replay")) + " - " +
                  (pendingReplay->title.empty() ? start.map : pendingReplay->title);
    if (startGame(start)) return true;
    error = lastError;
    return false;
}

// A save of kind 1 reopens the campaign map in the menu and needs no session. Any other kind
// starts its mission afresh and then lays the saved world over it.
bool App::loadSavedGame(int slot, std::string& error) {
    const std::vector<std::uint8_t> file = readSaveSlot(slot, error);
    if (file.empty()) return false;
    game::SaveMeta meta;
    // A span owns nothing, so the bytes it views must stay alive until applySave has read them.
    std::span<const std::uint8_t> world;
    try {
        meta = game::readSaveFile(file, world);
    } catch (const std::exception& failure) {
        error = failure.what();
        return false;
    }

    if (meta.kind == 1) {
        // House 0 to 2 and mission 1 to 9 are accepted. The test comes before the running game is
        // dropped, so a bad save leaves that game alone.
        if (meta.house < 0 || meta.house > 2 || meta.territoryMission < 1 || meta.territoryMission > 9) {
            error = std::format("Bad campaign-map save (house {}, mission {})", meta.house,
                                meta.territoryMission);
            return false;
        }
        runningGame.reset();
        menu->openCampaignSave(meta);
        persistSettings();
        SDL_Log("Loaded the territory map: house %d, mission %d", meta.house, meta.territoryMission);
        return true;
    }

    // Taken out so that sessionConfig sees 0. With 500 ticks asked for, the session is built and
    // restored first, and runTicks(500) follows at the end.
    const int ticks = std::exchange(options.ticks, 0); // they come after the saved ones
    GameStart start = gameStartOf(meta);
    if (std::string own = menu->titleOf(start); !own.empty()) start.title = std::move(own); // not the save's
    if (!startGame(start, true)) {
        error =
            "Could not load the game data for " + meta.mission + (lastError.empty() ? "" : ": " + lastError);
        return false;
    }
    try {
        runningGame->applySave(meta, world);
        // startGame skipped this frame because of restores; now it shows the restored world.
        drawFirstFrame();
    } catch (const std::exception& failure) {
        // applySave may have stopped halfway, so the session goes rather than play on with a
        // partly restored world.
        runningGame.reset();
        error = std::string("Could not restore the save: ") + failure.what();
        return false;
    }
    if (ticks > 0) runningGame->runTicks(ticks);
    return true;
}

} // namespace vyr::platform
