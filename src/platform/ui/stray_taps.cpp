#include "platform/ui/stray_taps.h"

#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <cmath>
#include <utility>

namespace vyr::platform {

bool StrayTaps::near(SDL_FPoint at, float reach) const {
    return std::hypot(at.x - last_.x, at.y - last_.y) <= reach;
}

SDL_FPoint StrayTaps::placeOf(std::size_t point) const {
    const auto steps = [](std::size_t i) { return static_cast<float>(i) - (kSide - 1) / 2; };
    return {last_.x + pitch_ * steps(point % kSide), last_.y + pitch_ * steps(point / kSide)};
}

// A change counts from its first picture on. One that begins long after the press has nothing to do with it,
// but a busy program may need as long for the next frame.
void StrayTaps::see(const Meets& meets, std::uint64_t now) {
    if (patience == 0 || (frames_ >= 3 && now > lastAt_ + 2 * patience)) return;
    for (std::size_t i = 0; i < net_.size(); ++i)
        if (const std::uint64_t what = meets(placeOf(i)); std::exchange(net_[i].now, what) != what)
            net_[i].since = now;
}

void StrayTaps::know() {
    for (Point& point : net_) point.then = point.now;
}

void StrayTaps::changed(std::uint64_t now) {
    for (Point& point : net_) point = {.then = ~point.now, .now = point.now, .since = now};
}

void StrayTaps::newPicture(std::uint64_t now) {
    newUntil_ = now + patience;
}

// The four points around the place tell what lay there: nothing that can be pressed is smaller than that.
bool StrayTaps::isNew(SDL_FPoint at, std::uint64_t when, std::uint64_t what) const {
    const auto before = [](float steps) {
        return static_cast<std::size_t>(std::clamp(static_cast<int>(std::floor(steps)), 0, kSide - 2));
    };
    const SDL_FPoint corner = placeOf(0);
    const std::size_t first = kSide * before((at.y - corner.y) / pitch_) + before((at.x - corner.x) / pitch_);
    bool fresh = false;
    for (const std::size_t i : {first, first + 1, first + kSide, first + kSide + 1}) {
        if (net_[i].then == what) return false;
        fresh |= net_[i].now == what && when < net_[i].since + patience;
    }
    return fresh;
}

bool StrayTaps::stray(SDL_FPoint at, float reach, std::uint64_t when, const Meets& meets) {
    if (patience == 0) return false;
    see(meets, SDL_GetTicksNS());
    if (when < newUntil_ || (near(at, reach) && isNew(at, when, meets(at)))) return true;
    last_ = at;
    lastAt_ = when;
    frames_ = 0;
    pitch_ = 2 * reach / (kSide - 1);
    for (std::size_t i = 0; i < net_.size(); ++i) {
        const std::uint64_t what = meets(placeOf(i));
        net_[i] = {.then = what, .now = what};
    }
    return false;
}

void StrayTaps::lifted(std::uint64_t when) {
    lastAt_ = std::max(lastAt_, when);
    frames_ = 0;
}

} // namespace vyr::platform
