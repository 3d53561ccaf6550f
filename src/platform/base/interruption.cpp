/*
 * Lets a long run end at once on SIGINT or SIGTERM. The signal handler only stores the number in
 * gTold; a thread looks at it every 50 ms, waits for the writing() mutex, calls leave() and raises
 * the signal again with its default action.
 */
#include "platform/base/interruption.h"

#include <SDL3/SDL_events.h>

#include <array>
#include <atomic>
#include <chrono>
#include <csignal>
#include <cstddef>
#include <utility>

namespace vyr::platform {

namespace {

constexpr std::array kSignals{SIGINT, SIGTERM};
std::atomic<int> gTold = 0; // the signal
static_assert(std::atomic<int>::is_always_lock_free);

} // namespace

std::mutex& Interruptible::writing() {
    static std::mutex mutex;
    return mutex;
}

Interruptible::Interruptible(std::function<void()> leave) {
    for (std::size_t i = 0; i < kSignals.size(); ++i)
        before_[i] = std::signal(kSignals[i], [](int signal) { gTold = signal; });
    SDL_PumpEvents(); // told before this began
    if (SDL_HasEvent(SDL_EVENT_QUIT)) gTold = SIGINT;
    watcher_ = std::jthread([leave = std::move(leave)](const std::stop_token& stop) {
        while (!stop.stop_requested()) {
            if (gTold != 0) {
                // Waits for a file in progress and keeps later writers out, so leave() does not
                // run while one of them holds the mutex.
                writing().lock(); // for good
                leave();
                std::signal(gTold, SIG_DFL); // so that whoever waits for the run learns why it ended
                std::raise(gTold);
            }
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
        }
    });
}

Interruptible::~Interruptible() {
    for (std::size_t i = 0; i < kSignals.size(); ++i) std::signal(kSignals[i], before_[i]);
}

} // namespace vyr::platform
