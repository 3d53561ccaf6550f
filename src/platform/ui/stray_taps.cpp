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

// The four points around the place tell whether that has come, and the nearest one what was there before:
// nothing that can be pressed is smaller than that.
bool StrayTaps::isNew(SDL_FPoint at, std::uint64_t when, std::uint64_t what) const {
    const SDL_FPoint corner = placeOf(0);
    const float x = (at.x - corner.x) / pitch_, y = (at.y - corner.y) / pitch_;
    const auto point = [](float column, float row) {
        const auto within = [](float steps, int last) {
            return static_cast<std::size_t>(std::clamp(static_cast<int>(steps), 0, last));
        };
        return kSide * within(row, kSide - 1) + within(column, kSide - 1);
    };
    if (net_[point(std::round(x), std::round(y))].then == what) return false;
    const std::size_t first = point(std::min(x, kSide - 2.0f), std::min(y, kSide - 2.0f));
    return std::ranges::any_of(
        std::array{first, first + 1, first + kSide, first + kSide + 1},
        [&](std::size_t i) { return net_[i].now == what && when < net_[i].since + patience; });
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
