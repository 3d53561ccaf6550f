// State of the hooks that scripted runs use: captures, recordings, timings and test input.
#pragma once

#include <cstdint>
#include <cstdio>
#include <string>
#include <vector>

namespace vyr::platform {

struct ScriptedRun {
    explicit ScriptedRun(int frames);
    ~ScriptedRun();
    ScriptedRun(const ScriptedRun&) = delete;
    ScriptedRun& operator=(const ScriptedRun&) = delete;

    void start(std::uint64_t now); // when the loop begins
    void cpuSample(double ms);
    // One line for each frame, with what the frame probe gathered.
    void logFrame(std::uint64_t now, double cpuMs);
    void logStatistics() const;

    int frames;     // wanted
    int framesLeft; // of a capture run
    int recordFrame = 0;
    int loopNo = 0;  // frames seen by the fullscreen test
    int clickNo = 0; // frames seen by the click test
    int testWidth = 0, testHeight = 0;
    bool mpShotTaken = false;
    int reloads; // restarts of the game before the run ends

private:
    std::vector<double> cpuMs_;
    std::vector<double> frameMs_;
    std::FILE* log_ = nullptr;
    std::uint64_t startedAt_ = 0, lastFrameAt_ = 0, lastLogAt_ = 0;
};

} // namespace vyr::platform
