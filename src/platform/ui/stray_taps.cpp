#include "platform/ui/stray_taps.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace vyr::platform {

bool StrayTaps::near(SDL_FPoint at, float reach) const {
    return std::hypot(at.x - last_.x, at.y - last_.y) <= reach;
}

// A change counts from its first picture on. One that begins long after the press has nothing to do with it,
// but a busy program may need as long for the next frame.
void StrayTaps::see(Layer layer, std::uint64_t what, std::uint64_t now) {
    const std::uint64_t before = std::exchange(seenAt_[layer], now);
    const bool follows = frames_ < 3 || before < lastAt_ + patience;
    if (std::exchange(seen_[layer], what) != what && follows) changed(now);
}

void StrayTaps::changed(std::uint64_t now) {
    until_ = std::max(until_, now + patience);
}

void StrayTaps::newPicture(std::uint64_t now) {
    changed(now);
    everywhere_ = true;
}

bool StrayTaps::stray(SDL_FPoint at, float reach, std::uint64_t when) {
    const bool ignored = patience > 0 && when < until_ && (everywhere_ || near(at, reach));
    // Whoever goes on tapping has still not looked.
    until_ = ignored ? std::max(until_, when + patience) : 0;
    everywhere_ = false;
    last_ = at;
    lastAt_ = when;
    frames_ = 0;
    return ignored;
}

void StrayTaps::lifted(std::uint64_t when) {
    lastAt_ = std::max(lastAt_, when);
    frames_ = 0;
}

} // namespace vyr::platform
