// A hurried second tap must not hit what the first one has brought up. So a press close to the last one does
// nothing while what lies there is newer than the player's decision to press. What has stayed the same can be
// pressed as fast as one likes: double clicks and values that are stepped through.
//
// Every frame tells what now lies under the last press, as any number that differs when that does. Times are
// nanoseconds since the start of the program, places pixels.
#pragma once

#include <SDL3/SDL_rect.h>

#include <array>
#include <cstdint>

namespace vyr::platform {

class StrayTaps {
public:
    enum Layer { Pages, Game, kLayers }; // each has its own number

    // Both hold for a press that takes place later, too: events wait while the program is busy.
    void see(Layer layer, std::uint64_t what, std::uint64_t now);       // it may have changed by itself
    void know(Layer layer, std::uint64_t what) { seen_[layer] = what; } // the player moved it there

    void changed(std::uint64_t now);    // what lies under the last press, when no number tells
    void newPicture(std::uint64_t now); // nothing on it has been seen before, wherever one presses

    // For every press: whether to ignore it. The caller then tells what lies there.
    bool stray(SDL_FPoint at, float reach, std::uint64_t when);
    void lifted(std::uint64_t when);

    // What a press has done shows in the second frame after it. Until then nobody knows what lies there.
    bool unsettled(SDL_FPoint at, float reach) const {
        return patience > 0 && frames_ < 2 && near(at, reach);
    }
    void frameDrawn() { ++frames_; }

    SDL_FPoint last() const { return last_; }

    std::uint64_t patience = 400'000'000; // 0: every press counts, for tests that do not wait

private:
    bool near(SDL_FPoint at, float reach) const;

    SDL_FPoint last_{-1e6f, -1e6f};
    std::uint64_t lastAt_ = 0, until_ = 0;
    bool everywhere_ = false;
    int frames_ = 2; // since a finger or button went down or up
    std::array<std::uint64_t, kLayers> seen_{}, seenAt_{};
};

} // namespace vyr::platform
