// Named timings of the current frame, for the performance overlay and the frame log. Names are compared by
// address, so every call site passes its own constant text. Main thread only.
#pragma once

#include <SDL3/SDL_timer.h>

#include <array>
#include <cstdint>

namespace vyr::render {

struct FrameProbe {
    struct Entry {
        const char* name = nullptr;
        std::uint64_t value = 0; // normally nanoseconds
    };

    bool enabled = false;
    std::array<Entry, 48> entries{};
    int count = 0;
    int ticks = 0; // simulation ticks of this frame, counted by the running game

    static FrameProbe& get() {
        static FrameProbe probe;
        return probe;
    }

    // Names beyond the 48th are dropped.
    static void add(const char* name, std::uint64_t value) {
        FrameProbe& probe = get();
        for (int i = 0; i < probe.count; ++i) {
            if (probe.entries[static_cast<std::size_t>(i)].name == name) {
                probe.entries[static_cast<std::size_t>(i)].value += value;
                return;
            }
        }
        if (probe.count < static_cast<int>(probe.entries.size()))
            probe.entries[static_cast<std::size_t>(probe.count++)] = {name, value};
    }

    // Shown as this number, in place of milliseconds.
    static void addNumber(const char* name, double value) {
        if (get().enabled) add(name, static_cast<std::uint64_t>(value * 1e6));
    }

    // Adds the time it lives, when the probe was enabled at its start.
    class Scope {
    public:
        explicit Scope(const char* name) : name_(name), start_(get().enabled ? SDL_GetTicksNS() : 0) {}
        ~Scope() {
            if (start_ != 0) add(name_, SDL_GetTicksNS() - start_);
        }
        Scope(const Scope&) = delete;
        Scope& operator=(const Scope&) = delete;

    private:
        const char* name_;
        std::uint64_t start_;
    };
};

} // namespace vyr::render
