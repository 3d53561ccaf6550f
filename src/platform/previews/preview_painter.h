// Draws the example pictures in a process of its own: a second run of this program, without a window. So a
// menu never waits for a picture, however long the game behind it takes, and ends one at once when it leaves.
//
// The painter reads settings as their file has them, a value on each line, then a line "picture SHOT FILE";
// it answers with a line for each picture.
#pragma once

#include "platform/previews/preview_keys.h"

#include <SDL3/SDL_process.h>

#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace vyr::platform {

class PreviewPainter {
public:
    static constexpr const char* kOption = "--paint-previews"; // that makes a run a painter

    // With the arguments of this program's own run; throws when there is no such program.
    explicit PreviewPainter(const std::vector<std::string>& arguments);

    void paint(const Settings& settings, PreviewShot shot, const std::string& file); // one at a time
    // Once the picture is finished: an empty text when its file is there, else what went wrong.
    std::optional<std::string> answer();
    bool ended = false; // it draws nothing any more

private:
    struct Closer {
        void operator()(SDL_Process* process) const;
    };
    std::unique_ptr<SDL_Process, Closer> process_;
    std::string heard_; // the beginning of an answer
};

} // namespace vyr::platform
