// One pass of the loop is one frame: events, one branch (film, game, network connection or menu), what every
// frame carries, present, pace, sound.
#include "net/clock.h"
#include "platform/app/app.h"
#include "platform/app/watchdog.h"
#include "platform/base/environment.h"
#include "platform/base/output_size.h"
#include "platform/base/window_mode.h"
#include "platform/data/game_data.h"
#include "platform/data/language.h"
#include "render/frame_probe.h"
#include "render/text/translate.h"
#include "render/thread_time.h"

#include <algorithm>
#include <cstdlib>

namespace vyr::platform {

using render::FrameProbe;
using render::tr;
using render::trf;

namespace {

// Length of the ring that holds frame times for the overlay.
constexpr std::size_t kPerfFrames = 120;

double millis(std::uint64_t ns) {
    return static_cast<double>(ns) / 1e6;
}

bool isFinger(const SDL_Event& event) {
    return event.type == SDL_EVENT_FINGER_DOWN || event.type == SDL_EVENT_FINGER_UP ||
           event.type == SDL_EVENT_FINGER_MOTION || event.type == SDL_EVENT_FINGER_CANCELED;
}

// Gives 0 for events that come from no mouse; inputEvent compares the result with
// SDL_TOUCH_MOUSEID to tell real clicks from those made out of touches.
SDL_MouseID mouseOf(const SDL_Event& event) {
    switch (event.type) {
    case SDL_EVENT_MOUSE_MOTION: return event.motion.which;
    case SDL_EVENT_MOUSE_BUTTON_DOWN:
    case SDL_EVENT_MOUSE_BUTTON_UP: return event.button.which;
    case SDL_EVENT_MOUSE_WHEEL: return event.wheel.which;
    default: return 0;
    }
}

// Events come in window points; everything is drawn in pixels.
void scalePointer(SDL_Event& event, float scale) {
    // With a scale of 2, a click at point 100 becomes pixel 200. Finger events stay as they are,
    // because SDL gives them as fractions of the window, and so do the wheel's own steps.
    switch (event.type) {
    case SDL_EVENT_MOUSE_MOTION:
        for (float* value : {&event.motion.x, &event.motion.y, &event.motion.xrel, &event.motion.yrel})
            *value *= scale;
        break;
    case SDL_EVENT_MOUSE_BUTTON_DOWN:
    case SDL_EVENT_MOUSE_BUTTON_UP:
        event.button.x *= scale;
        event.button.y *= scale;
        break;
    case SDL_EVENT_MOUSE_WHEEL:
        event.wheel.mouse_x *= scale;
        event.wheel.mouse_y *= scale;
        break;
    default: break;
    }
}

// Whoever asks everybody to save and leaves at once gets the save, too.
bool awaitsSave(const Session* game) {
    return game && game->netGame && game->netGame->session->awaitsSave(net::clockMs());
}

// The result refers into start, so it must be copied if start goes first, as gameStopped does.
const std::string& nameOf(const GameStart& start) {
    return start.title.empty() ? start.map : start.title;
}

} // namespace

int App::frameLoop() {
    // atof gives 0 for text that is no number, and 0 sets no time limit.
    quitAfter = std::atof(environment("VYR_QUIT_AFTER").c_str());
    loopStart = SDL_GetTicksNS();
    scripted.start(loopStart);
    if (interactive) watchdog::start();
    while (keepRunning && pass()) {
    }
    // A win normally reaches the menu through gameLeft. When the loop ends with the game still
    // open, that has not happened, and the win has to be handed over here.
    if (runningGame && runningGame->endState() == Session::End::Won) // and the window was closed
        menu->keepWin(runningGame->data->start);
    menu->takeNewArt(); // what came while a game ran
    persistSettings();
    return exitCode;
}

// False ends the loop at once; clearing keepRunning lets the current frame finish first. The early
// exits that return true must still call watchdog::beat, since they never reach the one at the
// end.
bool App::pass() {
    frameStart = SDL_GetTicksNS();
    // 0 means that the probe is off, and nothing is added further down.
    const std::uint64_t busyStart = FrameProbe::get().enabled ? render::threadTimeNs() : 0;
    watchdog::phase("events");
    if (quitAfter > 0 && static_cast<double>(frameStart - loopStart) / 1e9 > quitAfter) keepRunning = false;
    pollEvents();
    testFullscreen();
    testClicks();
    finishFullscreenShortcut();
    // appEventWatch only notes the wish, perhaps on another thread; the change itself is made
    // here. In the background nothing is drawn, but events are still polled about ten times a
    // second, so that the return is noticed.
    enterBackground(backgroundRequested);
    if (inBackground) {
        SDL_Delay(100);
        watchdog::beat();
        return true;
    }

    watchdog::phase("window size / render scale");
    flushAfterResize();
    // While the window's size settles, frames are left out at 16 ms each: a count of 3 means about
    // 48 ms. The pass that reaches 0 sets the present mode, and the next one draws again.
    if (skipFrames > 0) {
        watchdog::phase("window size: skipped frame");
        SDL_Delay(16);
        if (--skipFrames == 0) {
            SDL_Log("Window: size change settled - drawing again");
            applyPresentMode();
        }
        watchdog::beat();
        return true;
    }

    applyRenderScale();
    watchdog::phase("begin frame");
    beginFrame();
    watchdog::phase("draw (menu / game / movie)");
    render::setUiLanguage(settings.textLanguage());
    drawBranch();
    // gameStopped sets both values during a capture, and then no screenshot may be taken of what
    // is left. A plain quit has exit code 0 and still completes its frame.
    if (!keepRunning && exitCode != 0) return false;

    // Comes after the branch, whose update may leave a notice or even close the game. Once taken
    // over, the notice no longer depends on the game.
    if (runningGame) takeGameNotice();
    drawGameNotice();
    if (!movies->playing())
        drawCursor();
    else if (cursors && SDL_CursorVisible())
        SDL_HideCursor();
    drawPerfOverlay();
    if (handleLostGpu()) {
        exitCode = 1;
        return false;
    }

    // The picture has to be read before it is presented, because SDL does not promise the back
    // buffer's content after SDL_RenderPresent.
    const std::string capture = captureOf();
    // Taken before the screenshot is saved and before the wait for the display, so that neither
    // counts as work of the frame.
    cpuEnd = SDL_GetTicksNS();
    if (busyStart != 0) FrameProbe::add("busy", render::threadTimeNs() - busyStart);
    scripted.cpuSample(millis(cpuEnd - frameStart));
    if (!capture.empty()) {
        if (!hdrActive) resolveFrame();
        if (!saveScreenshot(capture)) {
            exitCode = 1;
            SDL_Log("Screenshot failed: %s", SDL_GetError());
        }
    }
    {
        const FrameProbe::Scope scope("present");
        watchdog::phase("present (SDL_RenderPresent)");
        presentFrame();
        watchdog::phase("frame pacing / sound");
    }
    // The menu may have changed the setting during this frame; it is applied between two frames,
    // after the present.
    if (vsyncApplied != settings.vsync) applySync();
    // Smoke tests, single frames and screenshots have nobody watching, so they are told not to
    // wait.
    paceFrame(!options.smoke && options.frames <= 1 && capture.empty() && options.menuScreenshot.empty());
    {
        const FrameProbe::Scope scope("sound");
        updateSound();
    }
    watchdog::beat();

    const std::uint64_t now = SDL_GetTicksNS();
    // The ring grows by one entry a frame up to 120 and then overwrites the oldest: frame 120
    // writes index 119 and leaves perfIndex at 120, so frame 121 writes 120 % 120 = 0. The frame
    // time runs from end to end and includes waiting; the CPU time does not.
    if (settings.perfOverlay) {
        if (perfFrameMs.size() < kPerfFrames) {
            perfFrameMs.push_back(0);
            perfCpuMs.push_back(0);
        }
        const std::size_t i = perfIndex % perfFrameMs.size();
        perfFrameMs[i] = static_cast<float>(millis(now - lastFrameEnd));
        perfCpuMs[i] = static_cast<float>(millis(cpuEnd - frameStart));
        perfIndex = i + 1;
    }
    lastFrameEnd = now;
    scripted.logFrame(now, millis(cpuEnd - frameStart));
    if (capturing()) endOfCaptureFrame();
    // Comes last because it may destroy the running game, which the steps above still use.
    if (runningGame) gameLeft();
    return true;
}

// --- Events ------------------------------------------------------------------------------------------------

void App::pollEvents() {
    const float scale = windowToPixels(window);
    for (SDL_Event event; SDL_PollEvent(&event);) {
        scalePointer(event, scale);
        // Closing the window of a network game that awaits a save only records the wish. gameLeft
        // carries it out when the save is no longer awaited.
        if (event.type == SDL_EVENT_QUIT && awaitsSave(runningGame.get()))
            runningGame->leave = Session::Leave::Quit;
        else if (event.type == SDL_EVENT_QUIT)
            keepRunning = false;
        windowEvent(event);
        if (interactive && !handleFullscreenShortcut(event)) inputEvent(event);
    }
}

void App::windowEvent(const SDL_Event& event) {
    switch (event.type) {
    case SDL_EVENT_AUDIO_DEVICE_ADDED:
    case SDL_EVENT_AUDIO_DEVICE_REMOVED:
        if (audio && !event.adevice.recording)
            audio->deviceEvent(event.type == SDL_EVENT_AUDIO_DEVICE_REMOVED);
        break;
    case SDL_EVENT_WILL_ENTER_FOREGROUND:
    case SDL_EVENT_DID_ENTER_FOREGROUND:
        if (audio) audio->foreground();
        break;
    case SDL_EVENT_WINDOW_FOCUS_GAINED:
    case SDL_EVENT_WINDOW_FOCUS_LOST:
        // Remembered until the first click in the active game, which inputEvent then swallows.
        windowLeft = event.type == SDL_EVENT_WINDOW_FOCUS_LOST;
        window_mode::onFocus(window, !windowLeft);
        break;
    case SDL_EVENT_WINDOW_PIXEL_SIZE_CHANGED:
    case SDL_EVENT_WINDOW_ENTER_FULLSCREEN:
    case SDL_EVENT_WINDOW_LEAVE_FULLSCREEN: {
        const bool resized = event.type == SDL_EVENT_WINDOW_PIXEL_SIZE_CHANGED;
        SDL_Point pixels{}, points{};
        SDL_GetWindowSizeInPixels(window, &pixels.x, &pixels.y);
        SDL_GetWindowSize(window, &points.x, &points.y);
        SDL_Log("Window: %s - drawable %dx%d pixels, window %dx%d points, fullscreen %d",
                resized ? "resized" : "fullscreen change", pixels.x, pixels.y, points.x, points.y,
                window_mode::isFullscreen(window) ? 1 : 0);
        if (!resized) window_mode::logWindowState(window, "fullscreen event");
        break;
    }
    // Another display needs a new target and a new headroom; a mere change of HDR state needs only
    // the headroom.
    case SDL_EVENT_WINDOW_DISPLAY_CHANGED: retargetHdr(); [[fallthrough]];
    case SDL_EVENT_WINDOW_HDR_STATE_CHANGED: updateHdrHeadroom(false); break;
    default: break;
    }
}

// A touch screen, not a trackpad.
static bool onScreen(const SDL_TouchFingerEvent& finger) {
    const SDL_TouchDeviceType device = SDL_GetTouchDeviceType(finger.touchID);
    return device != SDL_TOUCH_DEVICE_INDIRECT_ABSOLUTE && device != SDL_TOUCH_DEVICE_INDIRECT_RELATIVE;
}

// The first taker ends the event's way: film, swallowed release, late Escape, network connection,
// touch controls, then game or menu. Changing this order lets one click act in two places.
void App::inputEvent(SDL_Event& event) {
    const bool press = event.type == SDL_EVENT_MOUSE_BUTTON_DOWN;
    if (movies->playing()) {
        movies->handleEvent(event);
        // Set by a press and cleared by its release, so it stays set only if the film ends between
        // the two. The release that follows is then dropped below.
        if (press || event.type == SDL_EVENT_MOUSE_BUTTON_UP) swallowMouseUp = press;
        return;
    }
    // The click that ended a film must not reach the page below it.
    if (event.type == SDL_EVENT_MOUSE_BUTTON_UP && std::exchange(swallowMouseUp, false)) {
        touch->mouseRelease(); // of a button that is held
        return;
    }
    // Whoever skips a film a moment too late does not want to leave the menu that follows it.
    constexpr std::uint64_t kTooLate = 1000;
    if (event.type == SDL_EVENT_KEY_DOWN && event.key.key == SDLK_ESCAPE && !runningGame &&
        (filmWasLast || SDL_GetTicks() - filmGoneMs < kTooLate)) {
        // Each ignored press starts the second anew: presses at 900 and 1800 ms are both dropped,
        // and Escape works again after a pause of 1000 ms.
        filmGoneMs = SDL_GetTicks(); // nor does who goes on pressing
        return;
    }
    if (netConnect && !runningGame) {
        // Once the game has started, the others wait for him in it.
        if (event.type == SDL_EVENT_KEY_DOWN && event.key.key == SDLK_ESCAPE && !netConnect->started()) {
            // Escape gives up the connection; other input is dropped while it is being made.
            netConnect.reset();
            menu->open(MenuPage::Main);
        }
        return;
    }

    if (isFinger(event)) {
        // In an active game the touch controls take the finger. Elsewhere it goes on to the ui
        // below, and the controls forget what they were holding.
        if (onScreen(event.tfinger)) {
            mouseInUse = false;
            if (gameActive()) {
                touch->handleEvent(event, *runningGame, *ui, window);
                return;
            }
        }
        if (!gameActive()) touch->reset();
    }
    const SDL_MouseID mouse = mouseOf(event);
    // Mouse events that SDL makes out of touches carry SDL_TOUCH_MOUSEID and do not count as use
    // of a mouse.
    if ((event.type == SDL_EVENT_MOUSE_MOTION || press) && mouse != SDL_TOUCH_MOUSEID) mouseInUse = true;
    if (gameActive()) {
        if (mouse == SDL_TOUCH_MOUSEID) return; // the finger itself has been handled
        if (press) runningGame->touchInput = false;
        // The click that brings the window back sends nobody away.
        if (press && std::exchange(windowLeft, false)) {
            swallowMouseUp = true;
            return;
        }
        // The buttons for fingers can be clicked with the mouse, too. The game must not see the
        // release of such a click, so it is swallowed and goes to mouseRelease instead.
        if (press && event.button.button == SDL_BUTTON_LEFT && touchButtonsShown() &&
            touch->mousePress(event.button.x, event.button.y, *runningGame, *ui)) {
            swallowMouseUp = true;
            return;
        }
        runningGame->handleEvent(event);
        // During an active game the ui follows the pointer but gets no clicks from here.
        if (event.type == SDL_EVENT_MOUSE_MOTION) ui->handleEvent(event);
    } else {
        // A game that is there but not active offers the event to its overlay first; if that
        // declines, the ui and then the game see it.
        if (runningGame && runningGame->overlayEvent(event)) return;
        ui->handleEvent(event);
        if (runningGame) runningGame->handleEvent(event);
    }
}

// May be called on any thread.
bool App::appEventWatch(void* data, SDL_Event* event) {
    // Leaves the real work to enterBackground in the loop's own pass. Only termination saves right
    // here, because no further pass may come. SDL ignores the return value of an event watch.
    App& app = *static_cast<App*>(data);
    switch (event->type) {
    case SDL_EVENT_WILL_ENTER_BACKGROUND:
    case SDL_EVENT_DID_ENTER_BACKGROUND: app.backgroundRequested = true; break;
    case SDL_EVENT_WILL_ENTER_FOREGROUND:
    case SDL_EVENT_DID_ENTER_FOREGROUND: app.backgroundRequested = false; break;
    case SDL_EVENT_TERMINATING: app.persistSettings(); break;
    default: break;
    }
    return true;
}

void App::enterBackground(bool background) {
    // Called in each pass, but acts only on a change.
    if (background == inBackground) return;
    inBackground = background;
    if (background) {
        // Only the sound device resumes on return; the game stays paused until something else
        // continues it.
        if (gameActive()) runningGame->setPaused(true);
        touch->reset();
        persistSettings();
    }
    if (audio) audio->setDevicePaused(background);
}

// --- The branches ------------------------------------------------------------------------------------------

void App::drawBranch() {
    // A film comes before the game, the game before the connection, and that before the menu. The
    // first frame without a film stamps filmGoneMs, from which inputEvent counts its second for
    // late Escapes.
    if (movies->playing()) {
        filmWasLast = true;
        return movieFrame();
    }
    if (runningGame)
        gameFrame();
    else if (netConnect)
        netConnectFrame();
    else
        menuFrame();
    if (std::exchange(filmWasLast, false)) filmGoneMs = SDL_GetTicks();
}

void App::movieFrame() {
    if (!runningGame) menu->pollNetDuringMovie();
    try {
        // A network game goes on under the film that follows it.
        if (runningGame && runningGame->endMoviePlays) runningGame->update();
    } catch (const std::exception& error) {
        // gameStopped has closed the game and may have opened the menu, so this frame of the film
        // is left out.
        gameStopped(error.what());
        return;
    }
    movies->render();
}

// Waits for the lobby to start the game, and says how it stands.
void App::netConnectFrame() {
    netConnect->poll(net::clockMs());
    // Copied because the reset on the next line destroys the object that holds it.
    // startNetworkGame can fill the same string, so both kinds of failure end in the notice below.
    std::string error = netConnect->error;
    if (!error.empty()) netConnect.reset();
    if (netConnect && netConnect->started() && startNetworkGame(error)) return;
    if (!error.empty()) {
        SDL_Log("Multiplayer: %s", error.c_str());
        menu->open(MenuPage::Main);
        menu->showNotice(error);
        return;
    }
    const std::vector<std::string> lines = netConnect->statusLines();
    for (std::size_t i = 0; i < lines.size(); ++i)
        if (i >= netLines.size() || netLines[i] != lines[i]) SDL_Log("Multiplayer: %s", lines[i].c_str());
    // Kept for comparison, so that a line is logged when it changes and not once a frame.
    netLines = lines;

    ui->beginFrame();
    // This page uses the modern text whatever the look; the old value is put back before the frame
    // ends.
    const bool modern = std::exchange(ui->modernText, true);
    const SDL_Point size = drawingSize(renderer);
    const auto w = static_cast<float>(size.x), h = static_cast<float>(size.y);
    const float s = size.y >= 1100 ? 2 : 1;
    ui->gradient({0, 0, w, h}, 0xff0a121a, 0xff000000);
    float y = h * 0.3f;
    ui->text(render::tr("Multiplayer (LAN / IP)"), w / 2, y, 0xff8cd6ff, 2 * s, Align::Centre);
    y += 16 * s + ui->textHeight(2 * s);
    for (const std::string& line : lines) {
        ui->text(line, w / 2, y, 0xff7c9cb0, s, Align::Centre);
        y += ui->textHeight(s) + 6 * s;
    }
    ui->modernText = modern;
    ui->endFrame();
}

// Players of a phone or tablet need them from the start, in every look.
bool App::touchButtonsShown() const {
    return touch->fingersSeen || settings.touchLayout != 0;
}

void App::gameFrame() {
    // Asked once, because update may change the answer: the buttons are drawn only if the touch
    // controls were updated in this frame.
    const bool touchActive = gameActive();
    if (touchActive)
        touch->update(*runningGame, *ui);
    else
        touch->reset();
    try {
        {
            const FrameProbe::Scope scope("update");
            runningGame->update();
        }
        ui->beginFrame();
        {
            const FrameProbe::Scope scope("render");
            runningGame->render(*ui);
        }
        if (touchActive && touchButtonsShown()) touch->draw(*runningGame, *ui);
        ui->endFrame();
    } catch (const std::exception& error) {
        gameStopped(error.what());
    }
}

void App::gameStopped(const std::string& error) {
    SDL_LogError(SDL_LOG_CATEGORY_APPLICATION, "The game stopped: %s", error.c_str());
    // The name is copied before closeGame, since nameOf refers into the game's own data. If render
    // threw, the ui's frame is still open and has to be ended before the menu can begin its own.
    const std::string name = nameOf(runningGame->data->start);
    ui->endFrame();
    closeGame();
    // A capture has nobody to read a notice; it ends with exit code 1 instead.
    if (capturing()) {
        exitCode = 1;
        keepRunning = false;
        return;
    }
    menu->open(MenuPage::Main);
    menu->showNotice(trf("%s stopped: %s", name.c_str(), error.c_str()));
}

void App::menuFrame() {
    if (previews) previews->work();
    const MenuResult result = menu->frame();
    using Action = MenuResult::Action;
    if (result.action == Action::NetGame) {
        // From the next frame on, drawBranch sees the connection and calls netConnectFrame instead
        // of the menu.
        netConnect = menu->takeNet();
        persistSettings();
    }
    if (std::exchange(menu->dirty, false)) persistSettings();
    // Only in a frame without an action, because the reload may open a page and the action would
    // then meet another state.
    if (result.action == Action::None && languageChanged() && menu->takesNewTexts()) reloadLanguage();

    std::string error;
    switch (result.action) {
    case Action::DataFolder:
        // loadData has already put its message on the page, so a failure needs no notice here.
        if (!loadData(result.dataDir)) break;
        keepDataDir(result.dataDir);
        persistSettings();
        menu->open(MenuPage::Main);
        break;
    case Action::LoadSlot:
        persistSettings();
        if (!loadSavedGame(result.slot, error)) showLoadError(error);
        break;
    case Action::Replay:
        if (!startReplay(result.replay, error))
            menu->showNotice(trf("Could not play the replay: %s", error.c_str()));
        break;
    case Action::StartGame:
        persistSettings();
        if (!startGame(result.start))
            menu->showNotice(trf("Could not start %s: %s", nameOf(result.start).c_str(), lastError.c_str()));
        break;
    case Action::Quit: keepRunning = false; break;
    default: break;
    }
}

bool App::languageChanged() const {
    return !loadedDataDir.empty() && languageKey(settings) != loadedLanguageKey;
}

// Texts, fonts and pictures follow the language; the player stays on the page that changed it. Russian ones
// follow the look, too.
void App::reloadLanguage() {
    const MenuPage page = menu->page;
    const int focus = ui->focus;
    persistSettings();
    // loadData takes a reference and assigns loadedDataDir itself; the copy keeps its argument
    // apart from that member.
    if (!loadData(std::string(loadedDataDir))) return;
    if (page == MenuPage::Welcome || page == MenuPage::Graphics || page == MenuPage::Original) return;
    // Pages not named here lead to the options. The focus is a position within one page, so it is
    // restored only if the same page is open again.
    const bool stays = page == MenuPage::Main || page == MenuPage::DataDir || page == MenuPage::ArtPack;
    menu->open(stays ? page : MenuPage::Options);
    if (menu->page != page) return;
    ui->focus = focus;
    ui->focusHold = 2;
}

// Where the player stands he stays: with the save that he chose, or on the campaign's map.
void App::showLoadError(const std::string& error) {
    SDL_Log("Load failed: %s", error.c_str());
    if (menu->page == MenuPage::Load)
        menu->pageMessage = error;
    else
        menu->showNotice(error);
}

// --- After the branch --------------------------------------------------------------------------------------

void App::takeGameNotice() {
    // Emptying the game's notice makes each one count once; an empty one leaves the notice on the
    // screen alone.
    std::string notice = std::exchange(runningGame->notice, {});
    if (notice.empty()) return;
    gameNotice = std::move(notice);
    gameNoticeAt = SDL_GetTicks();
}

// What the running game asked for on its way out.
void App::gameLeft() {
    // As long as a save is awaited the wish counts as Stay. It remains in the game and is read
    // again after the next frame.
    const Session::Leave leave = awaitsSave(runningGame.get()) ? Session::Leave::Stay : runningGame->leave;
    if (leave == Session::Leave::Quit) keepRunning = false;
    if (leave != Session::Leave::ToMenu && leave != Session::Leave::LoadSlot) return;

    // What the menu needs is copied out before the game is destroyed. Leaving a running campaign
    // game gives no score; leaving a skirmish against nobody on the network does, and a network
    // game only once it has ended.
    const GameStart start = runningGame->data->start;
    const Session::End end = runningGame->endState();
    const game::ScoreInput score = runningGame->scoreInput();
    const int slot = runningGame->slotToLoad;
    // Who leaves the others to their game has neither won nor lost it.
    const bool scored = end != Session::End::Running || (start.skirmish && !runningGame->netGame);
    runningGame.reset();
    persistSettings();
    touch->reset();
    // Before the page to go on from opens: a later reload would leave it, and the campaign with it.
    if (languageChanged()) loadData(std::string(loadedDataDir));
    if (leave == Session::Leave::ToMenu) {
        if (!loadedDataDir.empty())
            menu->returnFromGame(start, end == Session::End::Won, scored ? &score : nullptr);
        return;
    }
    std::string error;
    if (loadSavedGame(slot, error)) return;
    // The page is opened before the message is shown, because showLoadError looks at the menu's
    // page to decide where the text goes.
    if (!loadedDataDir.empty()) menu->returnFromGame(start, false, nullptr);
    showLoadError(error);
}

} // namespace vyr::platform
