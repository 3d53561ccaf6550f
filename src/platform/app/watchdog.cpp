/*
 * Starts a thread that checks four times a second how long ago the last frame was finished, and
 * logs a stall. beat(), phase() and setInfo() only store what that thread reads: a time and a
 * text's address as atomics, the info text under a mutex. start() and stop() swap gRun, so a
 * repeated call does nothing.
 */
#include "platform/app/watchdog.h"

#include "render3d/core/gpu.h"

#include <SDL3/SDL_log.h>

#include <atomic>
#include <chrono>
#include <cstdint>
#include <mutex>
#include <thread>

namespace vyr::platform::watchdog {

namespace {

std::atomic<std::int64_t> gBeatNs = 0;
std::atomic<const char*> gPhase = "start";
std::atomic<bool> gRun = false;
std::mutex gInfoMutex;
std::string gInfo;
std::thread gThread;

std::int64_t nowNs() {
    return std::chrono::steady_clock::now().time_since_epoch() / std::chrono::nanoseconds(1);
}

void report(double age) {
    std::string info;
    {
        // Copied under the lock and logged after it, so setInfo() does not wait for the log.
        const std::lock_guard lock(gInfoMutex);
        info = gInfo;
    }
    SDL_Log("WATCHDOG: no frame finished for %.0f s - main thread phase: %s; last GPU call: %s%s; %s", age,
            gPhase.load(), render3d::gpuLastCall(), render3d::gpuDeviceLost() ? " (device lost)" : "",
            info.c_str());
}

// One hang is reported after 4, 8, 16 ... seconds; finished frames start the series again.
void watch() {
    double limit = 4;
    while (gRun) {
        std::this_thread::sleep_for(std::chrono::milliseconds(250));
        const double age = static_cast<double>(nowNs() - gBeatNs) / 1e9;
        if (age < 1) {
            limit = 4;
        } else if (age >= limit) {
            report(age);
            limit *= 2;
        }
    }
}

} // namespace

void beat() {
    gBeatNs.store(nowNs(), std::memory_order_relaxed);
}

void phase(const char* name) {
    gPhase.store(name, std::memory_order_relaxed);
}

void setInfo(const std::string& text) {
    const std::lock_guard lock(gInfoMutex);
    gInfo = text;
}

void start() {
    if (gRun.exchange(true)) return;
    // Must come before the thread: with gBeatNs at 0 the first age would count from the clock's
    // epoch and could be reported at once.
    beat();
    gThread = std::thread(watch);
}

void stop() {
    if (gRun.exchange(false) && gThread.joinable()) gThread.join();
}

} // namespace vyr::platform::watchdog
