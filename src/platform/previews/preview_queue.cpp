/*
 * Keeps at most one picture in drawing and a line of waiting ones, those somebody looks at ahead
 * of the background ones. Asking again for a known key renews its time and can lift it out of the
 * background. Taking the next one drops stale jobs, then starts the front one or lets it displace
 * the picture in drawing.
 */
#include "platform/previews/preview_queue.h"

#include <algorithm>
#include <utility>

namespace vyr::platform {

namespace {

constexpr std::uint64_t kForgotten = 1500; // a picture that nobody asked for since
constexpr std::uint64_t kOutOfSight = 300; // others were asked for since, without it

} // namespace

bool PreviewQueue::holds(const std::string& key) const {
    return (drawn_ && drawn_->key == key) || std::ranges::contains(jobs_, key, &Job::key);
}

void PreviewQueue::clear() {
    drawn_.reset();
    jobs_.clear();
}

void PreviewQueue::ask(const std::string& key, const Settings& settings, PreviewShot shot, bool background,
                       std::uint64_t now) {
    if (drawn_ && drawn_->key == key) {
        if (background) return;
        drawn_->askedAt = now;
        drawn_->background = false;
        return;
    }
    const auto known = std::ranges::find(jobs_, key, &Job::key);
    if (known == jobs_.end()) {
        Job job{key, settings, shot, background, now};
        if (background)
            jobs_.push_back(std::move(job));
        else
            jobs_.push_front(std::move(job));
    } else if (!background) {
        known->askedAt = now;
        // Only the step out of the background moves a job to the front; a repeated request leaves
        // the order alone.
        if (std::exchange(known->background, false)) std::rotate(jobs_.begin(), known, known + 1);
    }
}

const PreviewQueue::Job* PreviewQueue::next(std::uint64_t now, bool hurry) {
    // Background jobs do not age. One asked for at 1000 stays at 2500 and goes at 2501.
    std::erase_if(jobs_, [&](const Job& job) { return !job.background && now - job.askedAt > kForgotten; });
    if (jobs_.empty()) return nullptr;
    const Job& first = jobs_.front();
    const auto makesWay = [&] {
        return !first.background && (drawn_->background || first.askedAt > drawn_->askedAt + kOutOfSight);
    };
    if (drawn_ ? !makesWay() : hurry && first.background) return nullptr;
    std::optional<Job> unfinished = std::exchange(drawn_, std::move(jobs_.front()));
    jobs_.pop_front();
    if (unfinished) {
        unfinished->background = true;
        // Ahead of the other background jobs, so it is resumed before them.
        jobs_.insert(std::ranges::find(jobs_, true, &Job::background), std::move(*unfinished));
    }
    return &*drawn_;
}

std::string PreviewQueue::finish() {
    std::string key = drawn_ ? std::move(drawn_->key) : "";
    drawn_.reset();
    return key;
}

} // namespace vyr::platform
