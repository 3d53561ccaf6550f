// How long the GPU takes for a frame, and how much of it one feature costs: with VYR_GPU_TIMING=1 each frame
// is waited for. One more switch names a feature (VYR_SSAO_AB=1, for example), which is then left out of
// every other thirty frames.
#pragma once

#include <SDL3/SDL_gpu.h>

#include <array>
#include <cstdint>

namespace vyr::render3d {

class FrameTiming {
public:
    enum Feature { Photo, Occlusion, SandDrift, Sandstorm, StormPuffs, Clutter, kFeatures };

    FrameTiming();
    void nextFrame();
    bool leavesOut(Feature feature) const;
    bool on() const { return on_; }
    // Submits the frame that was begun at `start` (ns), waits for it and logs what has been measured.
    bool submit(SDL_GPUDevice* device, SDL_GPUCommandBuffer* commands, std::uint64_t start);

private:
    struct Mean {
        double sum = 0, count = 0;

        void add(double ms) {
            sum += ms;
            ++count;
        }
        double value() const { return sum / count; }
    };
    struct Test {
        bool on = false, off = false; // off: in this frame
        std::int64_t frame = 0;
        std::array<Mean, 2> ms{}; // with and without
    };

    bool on_;
    std::array<Test, kFeatures> tests_{};
    Mean window_;
    double worst_ = 0;
};

} // namespace vyr::render3d
