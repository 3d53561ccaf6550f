// At which part of the window's size the 3D look draws its picture: fixed by the player, or as much as the
// GPU manages in the time of a frame.
#pragma once

namespace vyr::platform {

class Resolution3D {
public:
    struct Frame {
        double milliseconds = 0;     // since the frame before
        double workMilliseconds = 0; // of it the program's own
        double budget = 0;           // for a frame
        bool counts = false;         // false: paused, hidden or recorded
    };

    // What update can give for this window by itself, at most. Multisampling costs as much as more pixels.
    static float largest(int width, int height, int msaa);
    // Once a frame; 0 per cent chooses by itself. 0.25 to 1.
    float update(int percent, int width, int height, int msaa, const Frame& frame);

private:
    int width_ = 0, height_ = 0, msaa_ = 0; // measured for
    float scale_ = 0;
    double frameMs_ = 0, workMs_ = 0; // smoothed
    double over_ = 0, under_ = 0;     // seconds beyond and within the budget
    double sinceChange_ = 0, raiseDelay_ = 3;
    bool raised_ = false; // and it is not yet proved that this was right
};

} // namespace vyr::platform
