/*
 * Drives runs that nobody sits in front of: it switches fullscreen and clicks in the menu at given
 * frames, names the picture that a frame is saved to, and gathers frame times for a log and a
 * closing summary. The App methods keep their counters in the shared ScriptedRun, and each counter
 * moves on once per call, so they have to be called once per frame. captureOf looks at framesLeft
 * before endOfCaptureFrame counts it down, which puts the requested picture on the last frame.
 * ScriptedRun::start has to come before the first logFrame, as frame times are differences from
 * it.
 */
#include "platform/app/scripted_run.h"

#include "platform/app/app.h"
#include "platform/base/environment.h"
#include "platform/base/mouse_events.h"
#include "platform/base/window_mode.h"
#include "platform/data/game_data.h"
#include "render/frame_probe.h"
#include "render3d/models/memory.h"

#include <algorithm>
#include <cstdlib>
#include <format>
#include <sstream>

namespace vyr::platform {

using render::FrameProbe;

namespace {

// The fallback is for a variable that is not set; a text that is no number reads as 0.
int numberOr(SwitchName variable, int fallback) {
    const char* value = switchValue(variable);
    return value ? std::atoi(value) : fallback;
}

// The first samples are start-up and say nothing about the frames that follow.
void logTimes(const char* name, std::vector<double> ms) {
    // Works on its own copy, so the sorting leaves the caller's samples in order. There must be
    // more than five, or the erase would run past the end.
    ms.erase(ms.begin(), ms.begin() + 5);
    std::ranges::sort(ms);
    double sum = 0;
    for (const double time : ms) sum += time;
    const std::size_t n = ms.size();
    // For 100 samples the percentiles are at index 50 and 95. For 20 they are at 10 and 19, so p95
    // is then the maximum.
    SDL_Log("%s: avg %.2f ms, p50 %.2f, p95 %.2f, max %.2f (%zu frames)", name, sum / static_cast<double>(n),
            ms[n / 2], ms[n * 95 / 100], ms.back(), n);
}

} // namespace

ScriptedRun::ScriptedRun(int wanted)
    : frames(wanted), framesLeft(wanted), reloads(numberOr("VYR_MEM_RELOADS", 0)) {}

ScriptedRun::~ScriptedRun() {
    if (log_) std::fclose(log_);
}

void ScriptedRun::start(std::uint64_t now) {
    startedAt_ = lastFrameAt_ = lastLogAt_ = now;
    const std::string path = environment("VYR_FRAME_LOG");
    if (path.empty()) return;
    log_ = std::fopen(path.c_str(), "w");
    if (log_) std::setvbuf(log_, nullptr, _IOLBF, BUFSIZ); // it can be followed, and survives a crash
    // The probe gathers only when there is a file to write to; its values are read and cleared in
    // logFrame.
    FrameProbe::get().enabled = log_ != nullptr;
}

// Samples pile up for the whole run, so they are kept only where more than one frame was asked
// for.
void ScriptedRun::cpuSample(double ms) {
    if (frames > 1) cpuMs_.push_back(ms);
}

void ScriptedRun::logFrame(std::uint64_t now, double cpuMs) {
    // Taken before the check for the log file, because the summary at the end needs the frame
    // times even when no log is written.
    if (frames > 1) frameMs_.push_back(static_cast<double>(now - lastFrameAt_) / 1e6);
    lastFrameAt_ = now;
    if (!log_) return;
    FrameProbe& probe = FrameProbe::get();
    std::fprintf(log_, "%.3f cpu %.2f frame %.2f ticks %d", static_cast<double>(now - startedAt_) / 1e9,
                 cpuMs, static_cast<double>(now - lastLogAt_) / 1e6, probe.ticks);
    for (FrameProbe::Entry& entry : std::span(probe.entries).first(static_cast<std::size_t>(probe.count))) {
        // Entries of up to 0.2 ms are left out to keep the lines short. Their value is cleared all
        // the same, or it would add up over the frames and show later as a long one.
        if (entry.value > 200'000)
            std::fprintf(log_, " %s %.2f", entry.name, static_cast<double>(entry.value) / 1e6);
        entry.value = 0;
    }
    std::fputc('\n', log_);
    probe.ticks = 0;
    lastLogAt_ = now;
}

// More than ten samples are asked for because logTimes throws the first five away.
void ScriptedRun::logStatistics() const {
    if (frames < 2 || cpuMs_.size() <= 10) return;
    logTimes("CPU update+render", cpuMs_);
    logTimes("Frame (incl. present/vsync)", frameMs_);
}

// VYR_TEST_FULLSCREEN=3,6: switches in these frames.
void App::testFullscreen() {
    // Read once, as this runs in each frame.
    static const std::string script = environment("VYR_TEST_FULLSCREEN");
    if (script.empty()) return;
    std::istringstream in(script);
    for (std::string entry; std::getline(in, entry, ',');) {
        if (std::atoi(entry.c_str()) != scripted.loopNo) continue;
        SDL_Log("Test fullscreen toggle (iteration %d)", scripted.loopNo);
        // The window's size is noted before it goes fullscreen, so that it can be compared after
        // the way back.
        if (!settings.fullscreen) SDL_GetWindowSize(window, &scripted.testWidth, &scripted.testHeight);
        setFullscreen(!settings.fullscreen);
    }
    // Checked in each later frame and not just once, because the window may reach its final size
    // some time after the switch. Before the first switch testWidth is 0 and nothing is touched.
    if (!settings.fullscreen && !window_mode::isFullscreen(window) && scripted.testWidth > 0) {
        int w = 0, h = 0;
        SDL_GetWindowSize(window, &w, &h);
        if (w != scripted.testWidth || h != scripted.testHeight)
            SDL_SetWindowSize(window, scripted.testWidth, scripted.testHeight);
    }
    ++scripted.loopNo;
}

// VYR_TEST_CLICK=x,y,frame;...: clicks in the menu, in pixels of the picture.
void App::testClicks() {
    static const std::string script = environment("VYR_TEST_CLICK");
    if (script.empty() || runningGame) return;
    std::istringstream in(script);
    for (std::string entry; std::getline(in, entry, ';');) {
        float x = 0, y = 0;
        int frame = 0;
        if (std::sscanf(entry.c_str(), "%f,%f,%d", &x, &y, &frame) != 3) continue;
        // One entry makes two events: "10,20,5" presses in frame 5 and releases in frame 6. The
        // count stands still while a game runs.
        const bool down = frame == scripted.clickNo;
        if (!down && frame != scripted.clickNo - 1) continue;
        // The pointer is moved first, so that what lies under it is known when the button changes.
        ui->handleEvent(mouseMoveEvent(x, y));
        ui->handleEvent(mouseButtonEvent(down, x, y));
        SDL_Log("Test click %s at %.0f,%.0f (frame %d)", down ? "down" : "up", x, y, scripted.clickNo);
    }
    ++scripted.clickNo;
}

// An empty path means no picture of this frame. The sources are asked in turn and a later one
// replaces an earlier one, so a recording wins over a screenshot.
std::string App::captureOf() {
    std::string path;
    if (scripted.framesLeft <= 1)
        path = options.menuScreenshot.empty() ? options.screenshot : options.menuScreenshot;

    // VYR_MP_SHOT=file,tick: one picture of a network game, which then ends.
    if (const char* shot = switchValue("VYR_MP_SHOT"); shot && runningGame && runningGame->netGame) {
        const std::string wanted = shot;
        // "shot.bmp,500" waits for tick 500. Without a comma the whole text is the file name and
        // the tick is 300. The last comma is the one that counts, so the path may contain others.
        const std::size_t comma = wanted.rfind(',');
        const auto tick = static_cast<std::uint32_t>(
            comma == std::string::npos ? 300 : std::atoi(wanted.c_str() + comma + 1));
        const std::uint32_t now = runningGame->world ? runningGame->world->ticks : 0;
        // The tick may be passed between two frames, so reaching it or more is enough, and the
        // flag keeps it to one picture.
        if (!scripted.mpShotTaken && now >= tick) {
            scripted.mpShotTaken = true;
            keepRunning = false;
            path = wanted.substr(0, comma);
        }
    }
    if (!options.record.empty() && runningGame) {
        static const int from = numberOr("VYR_RECORD_FROM", 0);
        // At least 1, as it divides below. From 10 and every 5 gives frames 10, 15 and 20, and the
        // file names carry those numbers, gaps included.
        static const int every = std::max(numberOr("VYR_RECORD_EVERY", 1), 1);
        const int frame = scripted.recordFrame++;
        if (frame >= from && (frame - from) % every == 0)
            path = std::format("{}/frame_{:05}.bmp", options.record, frame);
    }
    return path;
}

void App::endOfCaptureFrame() {
    if (scripted.framesLeft > 1) {
        --scripted.framesLeft;
        return;
    }
    // framesLeft stays at 1 from here on, so after each restart one frame is enough to come back
    // to this point. With two reloads the run passes here three times.
    render::mem::checkpoint(runningGame ? "game frame" : "menu frame");
    // VYR_MEM_RELOADS=N: closes and starts the game N times, to see whether memory comes back.
    if (runningGame && scripted.reloads > 0) {
        --scripted.reloads;
        // A copy, because closeGame takes down the game that it belongs to.
        const GameStart start = runningGame->data->start;
        closeGame();
        render::mem::checkpoint("game closed");
        // startGame stands first so that it runs in any case. A failed start ends the run, and an
        // earlier wish to stop is kept.
        keepRunning = startGame(start) && keepRunning;
    } else {
        keepRunning = false;
    }
    scripted.logStatistics();
}

} // namespace vyr::platform
