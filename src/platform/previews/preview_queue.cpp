#include "platform/previews/preview_queue.h"

#include <algorithm>
#include <utility>

namespace vyr::platform {

namespace {

constexpr std::uint64_t kForgotten = 1500; // a picture that nobody asked for since
constexpr std::uint64_t kStillShown = 250; // asked for so lately, a picture is on the screen
constexpr std::uint64_t kMouseRest = 400;
constexpr std::uint64_t kPause = 350, kBackgroundPause = 1500; // after a new request

} // namespace

bool PreviewQueue::holds(const std::string& key) const {
    return std::ranges::contains(jobs_, key, &Job::key);
}

void PreviewQueue::beginAgain() {
    for (Job& job : jobs_) job.steps = 0;
}

void PreviewQueue::toFront(Job job) {
    beginAgain(); // the one game shows another scene now
    jobs_.push_front(std::move(job));
}

void PreviewQueue::ask(const std::string& key, const Settings& settings, PreviewShot shot, bool background,
                       std::uint64_t now) {
    const auto known = std::ranges::find(jobs_, key, &Job::key);
    if (known == jobs_.end()) {
        Job job{key, settings, shot, background, now};
        if (background) {
            jobs_.push_back(std::move(job));
            return;
        }
        frontAskedAt_ = now;
        toFront(std::move(job));
        return;
    }
    if (background) return;
    known->background = false;
    known->askedAt = now;
    // Several pictures on one page must not push each other aside for ever.
    const Job& front = jobs_.front();
    if (known == jobs_.begin() || (!front.background && now - front.askedAt < kStillShown)) return;
    Job job = std::move(*known);
    jobs_.erase(known);
    toFront(std::move(job));
}

void PreviewQueue::dropForgotten(std::uint64_t now) {
    std::erase_if(jobs_, [&](const Job& job) {
        return job.steps == 0 && !job.background && now - job.askedAt > kForgotten;
    });
}

PreviewQueue::Job* PreviewQueue::next(std::uint64_t now, bool mouseHeld) {
    dropForgotten(now);
    if (jobs_.empty()) return nullptr;
    Job& job = jobs_.front();
    if (job.steps > 0) return &job;
    const bool resting = !mouseHeld && now - mouseMovedAt_ >= kMouseRest;
    const bool settled = now - frontAskedAt_ >= (job.background ? kBackgroundPause : kPause);
    return resting && settled ? &job : nullptr;
}

} // namespace vyr::platform
