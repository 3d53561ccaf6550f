// For runs that make files for minutes and look at no events: told to end (Ctrl+C, SIGTERM), they do so at
// once, but never in the middle of a file.
#pragma once

#include <array>
#include <functional>
#include <mutex>
#include <thread>

namespace vyr::platform {

class Interruptible {
public:
    // `leave` removes what must not stay behind; another thread calls it. One at a time, on the main thread,
    // once SDL is ready.
    explicit Interruptible(std::function<void()> leave);
    ~Interruptible();
    Interruptible(const Interruptible&) = delete;
    Interruptible& operator=(const Interruptible&) = delete;

    static std::mutex& writing(); // held while a file is written

private:
    std::array<void (*)(int), 2> before_{};
    std::jthread watcher_;
};

} // namespace vyr::platform
