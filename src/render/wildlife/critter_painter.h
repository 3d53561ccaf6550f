// Pictures of animals: drawn at once, or by a helper thread while the last one is still shown.
#pragma once

#include "render/wildlife/raster.h"
#include "render/wildlife/wildlife.h"

#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <thread>
#include <vector>

namespace vyr::render {

struct CritterPicture {
    std::uint32_t seed = 0; // of the animal
    bool isShadow = false;
    double time = 0; // of the animals' clock
    float zoom = 0;
    float fracX = 0, fracY = 0; // where in its pixel the origin was
    int width = 0, height = 0, originX = 0, originY = 0;
    std::vector<std::uint8_t> pixels;
};

// All that a picture depends on.
struct CritterPose {
    Wildlife::Critter critter;
    bool isShadow = false;
    double time = 0;
    float fracX = 0, fracY = 0;
    float detail = 1;
    WildView view;
};

class CritterPainter {
public:
    CritterPainter() = default;
    ~CritterPainter();
    CritterPainter(const CritterPainter&) = delete;
    CritterPainter& operator=(const CritterPainter&) = delete;

    // False when there is nothing to draw, or the picture would reach `maxSize` pixels.
    bool paint(const CritterPose& pose, int maxSize, CritterPicture& picture);

    // The helper draws it; take() gives what is finished, in any later frame.
    void ask(const CritterPose& pose, int maxSize);
    std::vector<CritterPicture> take();

private:
    struct Job {
        CritterPose pose;
        int maxSize;
    };

    void work();

    WildRaster raster_;
    WildMesh mesh_;

    std::mutex mutex_; // for what follows
    std::condition_variable wake_;
    std::vector<Job> jobs_;
    std::vector<CritterPicture> finished_;
    bool stop_ = false;
    std::thread thread_; // from the first ask() on
};

} // namespace vyr::render
