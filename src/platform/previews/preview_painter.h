// Draws the example pictures in a process of its own: a second run of this program, without a window. So a
// menu never waits for a picture, however long the game behind it takes, and ends one at once when it leaves.
//
// The painter reads settings as their file has them, a value on each line, then a line "picture SHOT FILE";
// it answers with a line for each picture. After a line "stop" it gives up what it was told before.
#pragma once

#include "platform/previews/preview_keys.h"

#include <SDL3/SDL_process.h>

#include <condition_variable>
#include <deque>
#include <iosfwd>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <thread>
#include <vector>

namespace vyr::platform {

class PreviewPainter {
public:
    static constexpr const char* kOption = "--paint-previews"; // that makes a run a painter

    // With the arguments of this program's own run; throws when there is no such program. A patient one
    // leaves the processor to others.
    PreviewPainter(const std::vector<std::string>& arguments, bool patient);

    // One at a time: a picture that is not finished is given up.
    void paint(const Settings& settings, PreviewShot shot, const std::string& file);
    // Once the picture is finished: an empty text when its file is there, else what went wrong.
    std::optional<std::string> answer();
    bool ended = false; // it draws nothing any more

private:
    struct Closer {
        void operator()(SDL_Process* process) const;
    };
    std::unique_ptr<SDL_Process, Closer> process_;
    std::string heard_; // the beginning of an answer
    int awaited_ = 0;   // answers; only the last one counts
};

// What a painter is told, read beside its drawing.
class PaintOrders {
public:
    struct Order {
        std::vector<std::string> settings; // lines "key=value"
        PreviewShot shot = PreviewShot::Overview;
        std::string file;
        int number = 0;
    };

    explicit PaintOrders(std::istream& from) : reader_([this, &from] { read(from); }) {}

    std::optional<Order> next(); // waits for it; nothing: the input has ended
    bool givenUp(const Order& order);

private:
    void read(std::istream& from);

    std::mutex mutex_; // guards what follows
    std::condition_variable told_;
    std::deque<Order> orders_;
    int count_ = 0, stopped_ = 0; // orders so far, and how many of them are given up
    bool ended_ = false;

    std::jthread reader_; // the last member: it uses the others
};

} // namespace vyr::platform
