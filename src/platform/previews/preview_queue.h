// Which example picture is drawn next: what the player looks at comes first, the newest before the others.
// Times are in milliseconds.
#pragma once

#include "platform/previews/preview_keys.h"

#include <cstdint>
#include <deque>
#include <optional>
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
    };

    // Asked for again in every frame in which the picture is wanted.
    void ask(const std::string& key, const Settings& settings, PreviewShot shot, bool background,
             std::uint64_t now);
    std::optional<Job> take(std::uint64_t now);

    bool holds(const std::string& key) const;
    bool empty() const { return jobs_.empty(); }
    void clear() { jobs_.clear(); }

private:
    std::deque<Job> jobs_;
};

} // namespace vyr::platform
