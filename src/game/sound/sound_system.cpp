/*
 * Picks a channel, pan and volume for each sound and feeds spoken lines one at a time to the
 * speech channel. Effects keep no state here: playAt works out a mix from the view and hands it to
 * startSample, which asks the output which channels are free. Speech does: queueEx puts an offered
 * line into one of two queues or the pending list, and update moves pending lines on and starts
 * the next. Both read from the output what is being spoken, so they need the same one.
 */
#include "game/sound/sound_system.h"

#include <algorithm>
#include <cstdlib>

namespace vyr::game {

// --- Effects -----------------------------------------------------------------------------------------------

int SoundSystem::startSample(SoundOutput& out, int sample, int pan, int volume, int first, int last,
                             WhenBusy whenBusy) {
    constexpr int kNeverTaken = 255; // a sound this loud keeps its channel
    last = std::max(last, first);
    if (sample < 0 || first < 0 || last >= kSoundChannels) return -1;

    int taken = -1, quietest = kNeverTaken;
    for (int channel = first; channel <= last; ++channel) {
        if (!out.busy(channel)) {
            out.start(channel, sample, pan, volume);
            return channel;
        }
        // The strict comparison picks the lowest channel among equally quiet ones. Volumes of 0 to
        // 100 all lie below kNeverTaken.
        if (out.volume(channel) < quietest) {
            quietest = out.volume(channel);
            taken = channel;
        }
    }
    if (taken < 0 || whenBusy == WhenBusy::Refuse) return -1;
    if (whenBusy == WhenBusy::TakeQuieter && quietest >= volume) return -1;
    out.start(taken, sample, pan, volume);
    return taken;
}

SoundSystem::Mix SoundSystem::positionalMix(int cellX, int cellY, const SoundView& view, int range,
                                            int volume) {
    constexpr int kOnScreen = 50, kBeyond = 35, kFaintest = 5; // percent
    constexpr u32 kFarthestPan = 16;                           // from either side, within the range
    range = range >= 2 ? range : 1;
    const int halfWidth = (view.width / 2) >> 5, halfHeight = (view.height / 2) >> 5;
    const int centreX = (view.x >> 5) + halfWidth, centreY = (view.y >> 5) + halfHeight;
    const int distanceX = std::abs(cellX - centreX), distanceY = std::abs(cellY - centreY);
    const int distance = std::max(distanceX, distanceY);

    Mix mix;
    // A sound beside the view leaves the middle. With a range of 64, one 20 cells to the west gets
    // 64 - 20 = 44 and one to the east 128 - 44 = 84. At 64 cells the 0 is raised to 16, but at 80
    // the wrapped value passes that test and ends as -16 or 144.
    if (distanceX > halfWidth) {
        // Beyond the range the subtraction wraps round: hard left or right.
        u32 left = 64 - static_cast<u32>(distanceX) * 64 / static_cast<u32>(range);
        if (left < kFarthestPan) left = kFarthestPan;
        mix.pan = static_cast<i32>(cellX < centreX ? left : 128 - left);
    } else if (distanceY <= halfHeight) {
        mix.volume = kOnScreen * volume / 100;
        return mix;
    }
    // Falls from 35 percent to the floor of 5: at 20 of 64 cells, 35 - 700 / 64 = 25. A sound
    // above or below the view comes here with its pan still in the middle.
    const int factor = distance < range ? kBeyond - distance * kBeyond / range : 0;
    mix.volume = std::max(factor, kFaintest) * volume / 100;
    return mix;
}

int SoundSystem::playAt(SoundOutput& out, int sample, int cellX, int cellY, const SoundView& view, int range,
                        int volume) {
    const Mix mix = positionalMix(cellX, cellY, view, range, volume);
    return startSample(out, sample, mix.pan, mix.volume, kSpeechChannel + 1, kSoundChannels - 1,
                       WhenBusy::TakeQuieter);
}

bool SoundSystem::playing(const SoundOutput& out, int sample) {
    for (int channel = 0; channel < kSoundChannels; ++channel)
        if (out.busy(channel) && out.sample(channel) == sample) return true;
    return false;
}

// --- Speech ------------------------------------------------------------------------------------------------

const char* SoundSystem::resultName(Result result) {
    switch (result) {
    case Result::Queued: return "queued";
    case Result::ReplacedWarning: return "queued: replaced the newest waiting warning";
    case Result::Waits: return "queued: waits for a free slot";
    case Result::TooSoon: return "dropped: repeat guard (throttle)";
    case Result::NotIdle: return "dropped: flag 0 and a queue is not empty";
    case Result::MoneyTick: return "dropped: money tick rule";
    case Result::Playing: return "dropped: this line is playing";
    case Result::AlreadyWaiting: return "dropped: already waiting";
    case Result::Full: return "dropped: queue full (4 waiting)";
    case Result::UnknownSample: return "dropped: unknown sample";
    }
    return "?";
}

SoundSystem::LineClass SoundSystem::classOf(int sample) const {
    const auto found = lineClass.find(sample);
    return found == lineClass.end() ? LineClass::Ordinary : found->second;
}

bool SoundSystem::waits(int priority, int sample) const {
    return std::ranges::contains(queues[static_cast<std::size_t>(priority)], sample);
}

SoundSystem::Result SoundSystem::queueEx(const SoundOutput& out, int sample, bool always, int throttle,
                                         int priority, u32 tick) {
    if (sample < 0) return Result::UnknownSample;
    if (priority != 1) priority = 0;
    if (throttle != 0) {
        // After an offer let through at tick 100 with a throttle of 50, those up to 149 are
        // dropped without moving the mark, and 150 passes. The mark is set before the checks
        // below, so a line they drop counts as well.
        u32& last = lastTick[sample]; // 0: never
        if (last != 0 && tick < last + static_cast<u32>(throttle)) return Result::TooSoon;
        last = tick;
    }

    std::vector<int>& queue = queues[static_cast<std::size_t>(priority)];
    const bool full = queue.size() >= kMostWaiting;
    const int spoken = out.busy(kSpeechChannel) ? out.sample(kSpeechChannel) : -1;
    if (!always) {
        if (!queues[0].empty() || !queues[1].empty()) return Result::NotIdle;
        // The test for busy matters while moneyTick is -1, since `spoken` is -1 too on a silent
        // channel.
        if (out.busy(kSpeechChannel) && (sample == moneyTick || spoken == moneyTick))
            return Result::MoneyTick;
    } else {
        if (spoken == sample) return Result::Playing;
        // The modern announcer looks through both queues and the pending lines; otherwise a line
        // may wait once at each priority.
        const bool repeated = modern ? waits(0, sample) || waits(1, sample) ||
                                           std::ranges::contains(pending, sample, &Pending::sample)
                                     : waits(priority, sample);
        if (repeated) return Result::AlreadyWaiting;
        if (full && modern && classOf(sample) == LineClass::Announcement) {
            // One out and one in keeps the queue at four. The announcement goes to the end, not to
            // the warning's place.
            if (replaceNewestWarning(priority)) {
                queue.push_back(sample);
                return Result::ReplacedWarning;
            }
            if (pending.size() >= kMostWaiting) return Result::Full;
            pending.push_back({priority, sample});
            return Result::Waits;
        }
    }
    if (full) return Result::Full;
    queue.push_back(sample);
    return Result::Queued;
}

bool SoundSystem::replaceNewestWarning(int priority) {
    std::vector<int>& queue = queues[static_cast<std::size_t>(priority)];
    for (std::size_t i = queue.size(); i-- > 0;) {
        if (classOf(queue[i]) != LineClass::Warning) continue;
        queue.erase(queue.begin() + static_cast<std::ptrdiff_t>(i));
        return true;
    }
    return false;
}

void SoundSystem::flushPending() {
    // The predicate moves lines as a side effect, which works because it is called once for each.
    // A line whose queue is full stays without holding up one for the other priority.
    std::erase_if(pending, [this](const Pending& line) {
        std::vector<int>& queue = queues[static_cast<std::size_t>(line.priority)];
        if (queue.size() >= kMostWaiting) return false;
        queue.push_back(line.sample);
        return true;
    });
}

void SoundSystem::update(SoundOutput& out, int volume) {
    flushPending();
    std::vector<int>& queue = queues[1].empty() ? queues[0] : queues[1];
    if (!queue.empty() && !speaking) {
        const int sample = queue.front();
        queue.erase(queue.begin());
        speaking = true;
        out.start(kSpeechChannel, sample, kPanMiddle, volume);
    }
    // Comes after the start, so the next line begins a frame after the last one was found to have
    // ended. If the output started nothing, the flag drops at once and the queue moves on.
    if (speaking && !out.busy(kSpeechChannel)) speaking = false;
}

// The line classes, moneyTick and modern are settings and stay. There is no output here to
// silence, so a line already started plays on.
void SoundSystem::reset() {
    for (std::vector<int>& queue : queues) queue.clear();
    pending.clear();
    lastTick.clear(); // a mission that starts again counts its ticks from 0
    speaking = false;
}

} // namespace vyr::game
