// A hurried second tap must not hit what the first one has brought up. So a press close to the last one does
// nothing when what it hits was not there, at that place, as the last one came, and the player has had no
// time to see it. What has stayed can be pressed as fast as one likes: double clicks and values that are
// stepped through.
//
// What lies where is told by a number for each place, and is watched at a net of points round the last press.
// Times are nanoseconds since the start of the program, places pixels.
#pragma once

#include <SDL3/SDL_rect.h>

#include <array>
#include <cstddef>
#include <cstdint>
#include <functional>

namespace vyr::platform {

class StrayTaps {
public:
    // A number for what a press there meets.
    using Meets = std::function<std::uint64_t(SDL_FPoint)>;

    // For every press: whether to ignore it. It may have come long ago: events wait while the program is
    // busy.
    bool stray(SDL_FPoint at, float reach, std::uint64_t when, const Meets& meets);
    void lifted(std::uint64_t when);

    void see(const Meets& meets, std::uint64_t now); // every frame
    void know();                                     // what the player moves there himself is no surprise
    void changed(std::uint64_t now);    // all that is near the last press, though no number tells
    void newPicture(std::uint64_t now); // nothing on it has been seen before, wherever one presses

    // What a press has done shows in the second frame after it. Until then nobody knows what lies there.
    bool unsettled(SDL_FPoint at, float reach) const {
        return patience > 0 && frames_ < 2 && near(at, reach);
    }
    void frameDrawn() { ++frames_; }

    std::uint64_t patience = 400'000'000; // 0: every press counts, for tests that do not wait

private:
    static constexpr int kSide = 11; // points of the net in a row
    struct Point {
        std::uint64_t then = 0, now = 0; // what lay there as the last press came, and what does now
        std::uint64_t since = 0;
    };
    bool near(SDL_FPoint at, float reach) const;
    SDL_FPoint placeOf(std::size_t point) const;
    bool isNew(SDL_FPoint at, std::uint64_t when, std::uint64_t what) const;

    SDL_FPoint last_{-1e6f, -1e6f};
    float pitch_ = 1; // of the net
    std::array<Point, std::size_t{kSide} * kSide> net_{};
    std::uint64_t lastAt_ = 0, newUntil_ = 0;
    int frames_ = 3; // since a finger or button went down or up
};

} // namespace vyr::platform
