// Which example picture is made next, and when it may be worked at: what the player looks at comes first, and
// nothing begins while the mouse is in use. Times are in milliseconds.
#pragma once

#include "platform/previews/preview_keys.h"

#include <cstdint>
#include <deque>
#include <string>

namespace vyr::platform {

class PreviewQueue {
public:
    struct Job {
        std::string key;
        Settings settings;
        PreviewShot shot = PreviewShot::Overview;
        bool background = false; // nobody looks at it yet
        std::uint64_t askedAt = 0;
        int steps = 0; // done; 0 also when another picture came between
    };

    // Asked for again in every frame in which the picture is wanted.
    void ask(const std::string& key, const Settings& settings, PreviewShot shot, bool background,
             std::uint64_t now);
    // The job to work at now, or null.
    Job* next(std::uint64_t now, bool mouseHeld);
    void mouseMoved(std::uint64_t now) { mouseMovedAt_ = now; }

    bool holds(const std::string& key) const;
    bool empty() const { return jobs_.empty(); }
    void finish() { jobs_.pop_front(); } // the job that next() gave
    void beginAgain();                   // what was begun is lost
    void clear() { jobs_.clear(); }

private:
    void dropForgotten(std::uint64_t now);
    void toFront(Job job);

    std::deque<Job> jobs_;
    std::uint64_t mouseMovedAt_ = 0;
    std::uint64_t frontAskedAt_ = 0; // when a picture to look at was last new
};

} // namespace vyr::platform
