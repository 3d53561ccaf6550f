// Which example picture is drawn next: what the player looks at comes first, the newest before the others.
// One is drawn at a time; one that nobody looks at makes way. Times are in milliseconds.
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
    // What is to be drawn from now on. Null: the same as before, or nothing. In a hurry only what somebody
    // looks at begins.
    const Job* next(std::uint64_t now, bool hurry = false);
    std::string finish(); // that picture; its key

    bool holds(const std::string& key) const;
    bool drawing() const { return drawn_.has_value(); }
    void clear();

private:
    std::optional<Job> drawn_;
    std::deque<Job> jobs_;
};

} // namespace vyr::platform
