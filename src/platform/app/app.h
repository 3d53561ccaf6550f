// The application: one per process, owner of every top-level object. run() starts it up and stays in the
// frame loop until the program ends. Everything here runs on the main thread, but for appEventWatch.
//
// The functions are grouped by the file that defines them.
#pragma once

#include "formats/data/fonts.h"
#include "platform/app/scripted_run.h"
#include "platform/app/start_marker.h"
#include "platform/base/options.h"
#include "platform/base/settings.h"
#include "platform/data/game_start.h"
#include "platform/menu/menu.h"
#include "platform/multiplayer/net_connect.h"
#include "platform/previews/graphics_previews.h"
#include "platform/session/session.h"
#include "platform/session/touch_controls.h"
#include "platform/sound/channel_output.h"
#include "platform/sound/movies.h"
#include "platform/sound/music.h"
#include "render/battlefield/cursors.h"
#include "render/battlefield/hdr.h"
#include "render3d/core/gpu.h"

#include <SDL3/SDL.h>

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace vyr::platform {

class App {
public:
    explicit App(Options given); // opens no window and starts no thread
    ~App();
    App(const App&) = delete;
    App& operator=(const App&) = delete;

    int run(); // the process's exit code

private:
    // --- Construction, saving the settings, the end: app.cpp -----------------------------------------------
    void openLog() const;
    void preparePreviewPack();
    void persistSettings();
    void ownChange(const std::function<void()>& change); // of the settings, which the player did not make

    // --- From the first check to the first frame: start_up.cpp ---------------------------------------------
    // A value ends the program with this exit code.
    std::optional<int> runWithoutWindow();
    int drawShippedPictures();
    bool findData();
    void showSafeModeNotice();
    std::optional<int> startWhatWasAsked();
    std::optional<int> failed(const char* what, const std::string& error);
    GameStart startFromOptions() const;
    bool openScreenshotPage();
    // Captures and menu pictures end with an error where a player would see a notice.
    bool capturing() const { return options.smoke || !options.menuScreenshot.empty(); }

    // --- Modes that need no window: headless.cpp -----------------------------------------------------------
    int runInstallFrom();
    int writeCoopTable();
    int runMpHeadlessMode();
    int runReplayVerify();
    int runSimTest();
    int runSoundTest();
    std::string findDataDir(std::vector<std::string>* examined = nullptr) const; // empty: none found
    std::string dataWithLanguage();

    // --- Window, renderer, safe mode: video.cpp ------------------------------------------------------------
    bool initVideo();
    void decideSafeMode();
    void resolveDriverSwitches();
    void createTopLevelObjects();
    void shutdownVideo();

    // --- Game data, the loading screen, the first film: data_loading.cpp -----------------------------------
    bool loadData(const std::string& dataDir);
    void keepDataDir(const std::string& dataDir); // for the next start
    void loadCursors(const std::string& dataDir);
    void importOldSettings(const std::string& dataDir);
    void drawLoading(const std::string& detail);
    void startupMovie();

    // --- Starting games: games.cpp -------------------------------------------------------------------------
    // Else lastError tells why. Who `restores` a save puts it in and draws the first frame then.
    bool startGame(const GameStart& request, bool restores = false);
    void drawFirstFrame();
    bool startReplay(const std::string& path, std::string& error);
    bool loadSavedGame(int slot, std::string& error);
    SessionConfig sessionConfig(const GameStart& start);
    static void logMap(const GameData& data);
    void closeGame(); // and waits until the GPU is done with it

    // --- The frame loop: frame_loop.cpp --------------------------------------------------------------------
    int frameLoop();
    bool pass(); // one frame; false: end at once
    void pollEvents();
    void windowEvent(const SDL_Event& event);
    void inputEvent(SDL_Event& event);
    static bool appEventWatch(void* app, SDL_Event* event);
    void enterBackground(bool background);
    void drawBranch();
    void movieFrame();
    bool touchButtonsShown() const;
    void gameFrame();
    void netConnectFrame();
    bool startNetworkGame(std::string& error);
    void gameStopped(const std::string& error);
    void menuFrame();
    bool languageChanged() const;
    void reloadLanguage();
    void showLoadError(const std::string& error);
    void takeGameNotice();
    void gameLeft();
    bool gameActive() const { return runningGame && !runningGame->paused && !runningGame->over(); }

    // --- Presenting and pacing: presentation.cpp -----------------------------------------------------------
    void applySync();
    void applyPresentMode();
    void applyRenderScale();
    const char* resizeFlushMode() const;
    void flushAfterResize();
    void beginFrame();
    void resolveFrame(); // the canvas onto the window, once a frame
    void presentFrame();
    void paceFrame(bool mayIdle);
    render::DisplayAdjust displayAdjust() const;
    void updateWatchdogInfo() const;
    float refreshRate() const; // of the window's display; 0: unknown

    // --- Fullscreen: fullscreen.cpp ------------------------------------------------------------------------
    void setFullscreen(bool on);
    bool handleFullscreenShortcut(const SDL_Event& event); // true: used up
    void finishFullscreenShortcut();

    // --- Output beyond white: hdr_output.cpp ---------------------------------------------------------------
    void startHdr();
    bool edrDisplay(bool log) const;
    bool setHdrSwapchain(bool on);
    void updateHdrHeadroom(bool force);
    void retargetHdr();
    void checkHdrBackbuffer();
    void dropCanvas();

    // --- What every frame carries: overlays.cpp ------------------------------------------------------------
    void drawGameNotice();
    void drawPerfOverlay();
    void drawCursor();
    float cursorSized(float scale, int height) const;
    bool handleLostGpu();
    bool saveScreenshot(const std::string& path);

    // --- Music, menu sounds, clicks: frame_sound.cpp -------------------------------------------------------
    void updateSound();
    void updateMenuSound();
    int menuVolume() const;
    int musicHouse(const GameData& data) const;

    // --- Hooks of scripted runs: scripted_run.cpp ----------------------------------------------------------
    void testFullscreen();
    void testClicks();
    std::string captureOf();  // file for this frame; empty: none
    void endOfCaptureFrame(); // ends the run after its last frame

    // --- Members, in the order they are made ---------------------------------------------------------------
    Options options;
    Settings settings;
    Settings storedSettings;      // as this program last read or wrote them
    bool interactive = true;      // else nothing of the user is changed and no input is taken
    bool commandLineMode = false; // its overrides must not reach settings.ini
    std::string previewPackDir;   // a temporary folder of ours
    std::string loadedDataDir;    // empty: no data yet
    std::string loadedLanguageKey;
    std::string lastError; // of startGame

    // The start
    bool safeModeActive = false;
    std::string safeModeReason;
    std::string safeModeSettings; // settings.ini is left alone while this is their text
    StartMarker startMarker;
    std::uint64_t markerSince = 0; // ns of the first present after it
    bool keepMarker = false;       // this start failed: the next one must be careful

    // The window
    SDL_Window* window = nullptr;
    SDL_Renderer* renderer = nullptr;
    SDL_Point drawableSize{};
    SDL_Point outputSize{};
    float renderScale = 1;
    int skipFrames = 0; // not drawn after a change of size
    std::string presentModeName = "vsync (renderer default)";
    bool vsyncActive = false;
    std::optional<int> vsyncApplied; // the setting
    std::uint64_t nextFrameAt = 0;   // ns
    std::uint64_t presentCount = 0;

    // The canvas that frames are drawn into for HDR output or picture adjustment
    std::unique_ptr<render::Hdr> hdr;                      // always there: it keeps the games' shaders
    std::unique_ptr<render3d::FrameQueueLimit> frameQueue; // none without a GPU device
    render::TexturePtr canvas;
    bool canvasInUse = false;
    bool frameResolved = false;
    bool hdrWanted = false;
    bool hdrActive = false;
    float hdrHeadroom = 1;
    int hdrCheckIn = 0;    // presents until the backbuffer is checked
    int pendingHeight = 0; // of the window, after the next present

    bool fullscreenShortcutPending = false;
    bool systemFullscreenSeen = false;

    // What is drawn and heard
    std::unique_ptr<Ui> ui;
    formats::Font gameFont;
    std::unique_ptr<render::TextRenderer> text;
    std::unique_ptr<GraphicsPreviews> previews;
    std::unique_ptr<render::CursorRenderer> cursors; // null: the system's pointer
    std::unique_ptr<Audio> audio;                    // null: silent
    std::unique_ptr<SoundBank> soundBank;
    MusicPlayer music;
    game::SoundSystem gameSound;
    std::unique_ptr<Menu> menu;
    std::unique_ptr<Session> runningGame;
    std::unique_ptr<NetConnect> netConnect;
    std::vector<std::string> netLines; // logged last
    std::shared_ptr<game::Replay> pendingReplay;
    std::unique_ptr<Movies> movies;
    std::unique_ptr<TouchControls> touch;

    // The loop
    bool keepRunning = true;
    int exitCode = 0;
    std::uint64_t loopStart = 0; // ns, like the next three
    std::uint64_t frameStart = 0;
    std::uint64_t cpuEnd = 0; // everything is drawn
    std::uint64_t lastFrameEnd = 0;
    double quitAfter = 0; // seconds; 0: never
    ScriptedRun scripted;
    bool mouseInUse = true; // and not a finger
    bool swallowMouseUp = false;
    bool filmWasLast = true; // in the last frame, or nothing has been drawn
    bool windowLeft = false; // for another one, and no click has come since
    std::uint64_t filmGoneMs = 0;
    std::atomic<bool> backgroundRequested = false;
    bool inBackground = false;
    std::string gameNotice;
    std::uint64_t gameNoticeAt = 0; // ms
    bool settingsUnsaved = false;   // the last time, and the player knows
    std::vector<float> perfFrameMs; // rings of the last 120 frames
    std::vector<float> perfCpuMs;
    std::size_t perfIndex = 0;

    const Session* musicGame = nullptr; // the game that music was chosen for
    std::string menuMusicKey;           // page and track
    bool systemCursorFailed = false;
    int pointerMode = -1; // last logged
};

} // namespace vyr::platform
