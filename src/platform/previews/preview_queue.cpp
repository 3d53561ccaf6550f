#include "platform/previews/preview_queue.h"

#include <algorithm>
#include <utility>

namespace vyr::platform {

namespace {

constexpr std::uint64_t kForgotten = 1500; // a picture that nobody asked for since

} // namespace

bool PreviewQueue::holds(const std::string& key) const {
    return std::ranges::contains(jobs_, key, &Job::key);
}

void PreviewQueue::ask(const std::string& key, const Settings& settings, PreviewShot shot, bool background,
                       std::uint64_t now) {
    const auto known = std::ranges::find(jobs_, key, &Job::key);
    if (known == jobs_.end()) {
        Job job{key, settings, shot, background, now};
        if (background)
            jobs_.push_back(std::move(job));
        else
            jobs_.push_front(std::move(job));
    } else if (!background) {
        known->askedAt = now;
        if (std::exchange(known->background, false)) std::rotate(jobs_.begin(), known, known + 1);
    }
}

std::optional<PreviewQueue::Job> PreviewQueue::take(std::uint64_t now) {
    std::erase_if(jobs_, [&](const Job& job) { return !job.background && now - job.askedAt > kForgotten; });
    if (jobs_.empty()) return std::nullopt;
    Job job = std::move(jobs_.front());
    jobs_.pop_front();
    return job;
}

} // namespace vyr::platform
