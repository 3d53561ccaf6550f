// Worker threads that build sprites ahead of need. They only ever call prepare(); textures, and everything
// else of the cache, belong to the main thread. What both share is in Async, under its mutex.

#include "render/sprites/sprite_workers.h"

#include "render/frame_probe.h"
#include "render/sprites/patience.h"
#include "render/sprites/sprite_key.h"
#include "switches/switches.h"

#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <exception>
#include <thread>
#include <utility>

namespace vyr::render {

// Milliseconds that fromWorkers() may spend in one frame; callers set it through the reference. At
// 0 there is no limit, and a build in work is awaited to its end.
double& spritePatience() {
    static double milliseconds = 0;
    return milliseconds;
}

static constexpr std::size_t kMostJobs = 512;

namespace {
struct Group {
    std::int32_t first = 0, end = 0; // none: empty
    bool holds(std::int32_t frame) const { return frame >= first && frame < end; }
};
} // namespace

// Looks for the last start that is not above the frame, so `firstFrames` must be ascending. With
// starts 0, 40, 100 and 80 frames, frame 57 gives 40 up to 80, as the file ends before the next
// start. A frame below the first start gets the empty group, which holds nothing.
static Group groupOf(const std::vector<std::int32_t>& firstFrames, std::int32_t frame,
                     std::size_t frameCount) {
    const auto next = std::ranges::upper_bound(firstFrames, frame);
    if (next == firstFrames.begin()) return {};
    const auto count = static_cast<std::int32_t>(frameCount);
    return {*std::prev(next), next == firstFrames.end() ? count : std::min(*next, count)};
}

void SpriteCache::setPrefetchGroups(std::vector<std::int32_t> firstFrames) {
    std::ranges::sort(firstFrames);
    const auto repeats = std::ranges::unique(firstFrames);
    firstFrames.erase(repeats.begin(), repeats.end());
    groups_ = std::move(firstFrames);
    if (groups_.empty() || async_) return;

    // Must exist before the first thread starts, since work() goes straight to `async_`.
    async_ = std::make_unique<Async>();
    // 8 hardware threads give 2 workers and 12 give 3. An unknown count is reported as 0 and still
    // gives 1.
    const unsigned threads = std::clamp(std::thread::hardware_concurrency() / 3, 1u, 3u);
    for (unsigned i = 0; i < threads; ++i) async_->threads.emplace_back([this] { work(); });
}

void SpriteCache::work() {
    Async& shared = *async_;
    std::unique_lock lock(shared.mutex);
    while (true) {
        shared.work.wait(lock, [&] { return shared.stop || !shared.jobs.empty(); });
        if (shared.stop) return;
        const Async::Job job = shared.jobs.front();
        shared.jobs.pop_front();
        // The key passes from `queued` to `building` under one lock, so the main thread never
        // finds a job that is in neither.
        shared.queued.erase(job.key);
        shared.building.insert(job.key);
        // Remembered before the lock is given up: if drain() raises the number during the build,
        // the result belongs to old settings and is dropped below.
        const std::uint64_t generation = shared.generation;
        lock.unlock();

        Prepared prepared;
        try {
            prepared = prepare(job.frame, job.house, job.grey);
        } catch (const std::exception& error) {
            // A failed build still becomes a result, with `ok` false, so that whoever waits for
            // this key finds an answer.
            SDL_Log("sprite: frame %d cannot be built: %s", job.frame, error.what());
            prepared = {};
        }

        lock.lock();
        shared.building.erase(job.key);
        if (generation == shared.generation)
            shared.results.try_emplace(job.key, job.frame, std::move(prepared));
        // Wakes everyone, whether a result was stored or not: drain() waits only for `building` to
        // become empty.
        shared.done.notify_all();
    }
}

void SpriteCache::stopAsync() {
    if (!async_) return;
    {
        // Set under the mutex, or a worker that has just tested the condition and is about to
        // sleep would miss the wake-up.
        const std::lock_guard lock(async_->mutex);
        async_->stop = true;
    }
    async_->work.notify_all();
    // A worker in the middle of a build finishes it first. Only after the joins may Async go, as
    // the threads still use its mutex.
    for (std::thread& thread : async_->threads) thread.join();
    async_.reset();
}

// After this no worker reads the settings until the main thread queues again.
void SpriteCache::drain() {
    if (!async_) return;
    std::unique_lock lock(async_->mutex);
    // Raised before the wait, which releases the mutex: builds that end meanwhile see the new
    // number and leave no result behind.
    ++async_->generation;
    async_->jobs.clear();
    async_->queued.clear();
    async_->results.clear();
    async_->done.wait(lock, [&] { return async_->building.empty(); });
}

bool SpriteCache::settled() const {
    if (!async_) return true;
    const std::lock_guard lock(async_->mutex);
    // Workers move a job from one of these to the next within a single lock, so no job can slip
    // through between the three tests.
    return async_->jobs.empty() && async_->building.empty() && async_->results.empty();
}

void SpriteCache::prefetch(std::int32_t frame, std::int32_t house, std::int32_t radius) {
    if (!async_ || frame < 0 || static_cast<std::size_t>(frame) >= file.frames.size()) return;
    if (!pack && !hq) return; // plain sprites are built faster than they are queued
    // What is made ahead must not push out what will be needed again: that would never end.
    if (budget > 0 && bytes > budget / 5 * 4) return;
    const Group group = groupOf(groups_, frame, file.frames.size());
    if (!group.holds(frame)) return;
    // Any other house shares the key of the file's own colours.
    if (house < 0 || house > 15) house = -1;

    const std::lock_guard lock(async_->mutex);
    bool added = false;
    // Leaves out what is built, in work or without a picture. A job already queued is moved to the
    // front.
    const auto queue = [&](std::int32_t candidate) {
        const std::int64_t key = spriteKey(candidate, house, false);
        if (!group.holds(candidate) || sprites_.contains(key) || async_->building.contains(key) ||
            async_->results.contains(key) || !hasPicture(candidate))
            return;
        async_->putFirst({key, candidate, house, false});
        added = true;
    };
    // The nearest comes last, and so stands first.
    for (std::int32_t distance = radius; distance >= 0; --distance) {
        // For frame 50 and radius 2 the calls are 48, 52, 49, 51, 50, so the queue then reads 50,
        // 51, 49, 52, 48.
        queue(frame - distance);
        if (distance > 0) queue(frame + distance);
    }
    while (async_->jobs.size() > kMostJobs) {
        // The index entry goes first: its key is read from the job, and its iterator would dangle
        // once the job is gone.
        async_->queued.erase(async_->jobs.back().key);
        async_->jobs.pop_back();
    }
    if (added) async_->work.notify_all();
}

// A finished neighbour of the same group: for a moment, a unit turned a little differently.
const Sprite* SpriteCache::standIn(std::int32_t frame, std::int32_t house, bool grey) {
    const Group group = groupOf(groups_, frame, file.frames.size());
    if (!group.holds(frame)) return nullptr;
    // Frame 20 tries 19, 21, 18, 22 and so on out to 12 and 28. House and grey flag must match
    // exactly.
    for (std::int32_t distance = 1; distance <= 8; ++distance) {
        for (const std::int32_t candidate : {frame - distance, frame + distance}) {
            if (!group.holds(candidate)) continue;
            const auto found = sprites_.find(spriteKey(candidate, house, grey));
            if (found == sprites_.end() || !found->second.colour) continue;
            found->second.lastUse = frameCounter_;
            return &found->second;
        }
    }
    return nullptr;
}

// What the workers can give for a sprite that is not in the cache: the sprite itself, when its build is ready
// or in work, or something close to it, while the sprite is put first in the queue. Otherwise `found` stays
// false, and the job is taken back from the queue.
const Sprite* SpriteCache::fromWorkers(std::int64_t key, std::int32_t frame, std::int32_t house, bool grey,
                                       bool& found) {
    const Sprite* substitute = standIn(frame, house, grey);
    const auto index = static_cast<std::size_t>(frame);
    // The file's own picture can fill in only where a pack or the large size would make a better
    // one.
    const bool hasPlain =
        (hq || pack) && index < file.frames.size() && file.frames[index].width && file.frames[index].type;
    const auto limit = static_cast<std::uint64_t>(spritePatience() * 1e6);
    const bool hurried = limit > 0 && (substitute || hasPlain);
    // True once the waits and uploads of this frame have used up the allowance; uploadFinished()
    // sets the sum back to 0.
    const bool late = hurried && async_->spentNs >= limit;

    std::unique_lock lock(async_->mutex);
    const auto ready = [&] { return async_->results.contains(key); };
    // Queued only if there is something to show meanwhile. Otherwise the job would have a worker
    // build what the caller is about to need at once.
    if ((substitute || hurried) && !ready() && !async_->building.contains(key)) {
        async_->putFirst({key, frame, house, grey});
        async_->work.notify_one();
    }
    if (substitute && (late || !ready())) {
        ++substitutes;
        found = true;
        return substitute;
    }

    const std::uint64_t start = SDL_GetTicksNS();
    if (hurried) {
        // Waits for the rest of the allowance only: with a limit of 4 ms and 1 ms spent, at most 3
        // ms.
        if (!late) async_->done.wait_for(lock, std::chrono::nanoseconds(limit - async_->spentNs), ready);
        found = late || !ready();
    } else if (async_->building.contains(key)) {
        // Waiting is better than building the same sprite twice. The wait releases the mutex, so
        // the worker can hand in its result.
        async_->done.wait(lock, [&] { return !async_->building.contains(key); });
    }
    const std::uint64_t waited = SDL_GetTicksNS() - start;
    if (FrameProbe::get().enabled) FrameProbe::add("spriteWait", waited);
    if (found) {
        // The plain cache builds on this thread, and the workers must not be held up by that. It
        // has no groups, so it never starts workers of its own.
        lock.unlock();
        async_->spentNs += waited;
        if (!async_->plain) async_->plain = std::make_unique<SpriteCache>(renderer_, file, houseColours);
        return async_->plain->get(frame, house, grey);
    }

    auto result = async_->results.extract(key);
    if (result.empty()) {
        // Nobody has begun it, and the caller will have to do without the workers, so none of them
        // should start on it now.
        async_->removeJob(key);
        return nullptr;
    }
    lock.unlock();
    found = true;
    const Sprite* sprite = finish(key, frame, std::move(result.mapped().second));
    async_->spentNs += SDL_GetTicksNS() - start;
    // Possible only after the unlock above, because prefetch() takes the same mutex.
    prefetch(frame, house, radius_);
    return sprite;
}

void SpriteCache::uploadFinished(double ms) {
    if (!async_) return;
    async_->spentNs = 0;
    // Sprites handed out from the plain cache die with it, so it stays while anything is still
    // being built or uploaded.
    if (async_->plain && settled()) async_->plain.reset();
    static const bool kLog = switchValue("VYR_SPRITE_LOG") != nullptr;
    const std::uint64_t start = SDL_GetTicksNS();
    // The time is tested before each upload, not during it, so the last one may run over.
    while (static_cast<double>(SDL_GetTicksNS() - start) < ms * 1e6) {
        std::unique_lock lock(async_->mutex);
        if (async_->results.empty()) return;
        // Taken out whole, so the upload runs without the lock. The map has no order, so neither
        // have the uploads.
        auto result = async_->results.extract(async_->results.begin());
        lock.unlock();

        const std::int64_t key = result.key();
        auto& [frame, prepared] = result.mapped();
        if (sprites_.contains(key)) continue;
        const std::uint64_t before = SDL_GetTicksNS();
        // Read now, because finish() is given the levels by move.
        const std::size_t levels = prepared.levels.size();
        const int width = levels ? prepared.levels.front().width : 0;
        const int height = levels ? prepared.levels.front().height : 0;
        finish(key, frame, std::move(prepared));
        const std::uint64_t took = SDL_GetTicksNS() - before;
        if (kLog && took > 2'000'000)
            SDL_Log("sprite: upload of frame %d (%zu levels, %dx%d) took %.2f ms", frame, levels, width,
                    height, static_cast<double>(took) / 1e6);
    }
}

} // namespace vyr::render
