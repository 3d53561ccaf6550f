// A desk with a screen, a mouse and a keyboard, at which the program itself runs: an X server without a
// display, and events that reach the program the way a person's do. What happens there can only be watched:
// the picture on the screen, the files the program writes, and the times of its frames.
#pragma once

#include "support/temp_dir.h"

#include <SDL3/SDL_surface.h>

#include <fstream>
#include <memory>
#include <string>
#include <vector>

#include <sys/types.h>

namespace vyr::test {

// A program that ends with its owner, at the latest.
class Process {
public:
    explicit Process(const std::vector<std::string>& command, int inheritedPipe = -1);
    ~Process();
    Process(const Process&) = delete;
    Process& operator=(const Process&) = delete;

    bool running();

private:
    pid_t id_;
};

struct SurfaceDeleter {
    void operator()(SDL_Surface* surface) const { SDL_DestroySurface(surface); }
};
using Picture = std::unique_ptr<SDL_Surface, SurfaceDeleter>;

class Desk {
public:
    static constexpr int kWidth = 800, kHeight = 600;

    static bool available(); // its tools are installed

    // Starts the game with these settings and options; settings, saves and log lie in userDir.
    Desk(const std::string& settings, const std::vector<std::string>& options);
    ~Desk();

    void key(const std::string& name);                 // with what is held: "ctrl+1"
    void click(float x, float y, unsigned button = 1); // 3: the right one
    void hold(const std::string& key);
    void letGo(const std::string& key);
    void drag(float x0, float y0, float x1, float y1);

    // These throw when the program has ended or no longer draws.
    void frames(int count); // waits for frames that began later than now
    void ticks(int count);

    Picture picture() const;
    // Saves play-NAME.png in the folder that CORVANE_SCREENSHOTS names, if it does: to look at.
    void show(const std::string& name) const;
    std::string log() const;

    int frameCount = 0, tickCount = 0;

    const TempDir dir;
    const std::string userDir;

private:
    class Hands;

    void readFrames();

    std::string frameFile_;
    std::unique_ptr<Process> server_;
    std::unique_ptr<Hands> hands_;
    std::unique_ptr<Process> game_;
    std::ifstream frames_;
    std::string line_; // read as far as it is written
};

} // namespace vyr::test
