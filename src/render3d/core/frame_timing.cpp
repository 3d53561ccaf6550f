/*
 * Measures frames by waiting for the GPU's fence, and compares those with a feature against those
 * without. The renderer calls nextFrame first, which settles whether a tested feature is left out;
 * passes can then ask leavesOut, and submit books the time under the same choice.
 */
#include "render3d/core/frame_timing.h"

#include "render3d/core/gpu.h"
#include "render3d/core/switches.h"

#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>

namespace vyr::render3d {

namespace {

constexpr int kPhase = 30, kWarmUp = 120, kReportEvery = 600, kWindow = 120; // frames
// In the order of the Feature enum, like the names below, since both are read by its numbers.
constexpr std::array<SwitchName, FrameTiming::kFeatures> kSwitches{"VYR_PHOTO_AB",      "VYR_SSAO_AB",
                                                                   "VYR_SAND_DRIFT_AB", "VYR_SANDSTORM_AB",
                                                                   "VYR_STORM_PUFF_AB", "VYR_CLUTTER_AB"};
constexpr std::array<const char*, FrameTiming::kFeatures> kNames{
    "photo terrain", "ambient occlusion", "sand drift", "sandstorm shroud", "storm puffs", "clutter"};

} // namespace

// The clutter may be tested beside one of the others.
FrameTiming::FrameTiming() : on_(isOne("VYR_GPU_TIMING")) {
    // Takes the first switch that is set and ignores the rest. The loop relies on Clutter being
    // the last feature.
    for (std::size_t i = 0; i < Clutter; ++i)
        if (isOne(kSwitches[i])) {
            tests_[i].on = true;
            break;
        }
    tests_[Clutter].on = isOne(kSwitches[Clutter]);
}

void FrameTiming::nextFrame() {
    // Frames 0 to 29 have the feature, 30 to 59 do not, and so on.
    for (Test& test : tests_)
        if (test.on) test.off = test.frame++ / kPhase % 2 == 1;
}

bool FrameTiming::leavesOut(Feature feature) const {
    return tests_[feature].off;
}

bool FrameTiming::submit(SDL_GPUDevice* device, SDL_GPUCommandBuffer* commands, std::uint64_t start) {
    const std::uint64_t submitted = SDL_GetTicksNS();
    SDL_GPUFence* const fence = gpuSubmitWithFence(commands, "3D frame");
    if (fence) {
        SDL_WaitForGPUFences(device, true, &fence, 1);
        SDL_ReleaseGPUFence(device, fence);
    }
    const double ms = static_cast<double>(SDL_GetTicksNS() - submitted) / 1e6;
    for (std::size_t i = 0; i < kFeatures; ++i) {
        Test& test = tests_[i];
        // The warm-up is four whole phases, so counting starts with a phase that has the feature.
        if (!test.on || test.frame <= kWarmUp) continue;
        test.ms[test.off ? 1 : 0].add(ms);
        const auto& [with, without] = test.ms;
        // Neither mean may be empty, or it would divide by zero. These means run on over all
        // reports: the first, at frame 600, covers 240 frames of each kind.
        if (test.frame % kReportEvery == 0 && with.count > 0 && without.count > 0)
            SDL_Log("3D GPU pass A/B: %s on %.2f ms, off %.2f ms, cost %.2f ms (%.0f + %.0f frames)",
                    kNames[i], with.value(), without.value(), with.value() - without.value(), with.count,
                    without.count);
    }
    window_.add(ms);
    worst_ = std::max(worst_, ms);
    if (window_.count < kWindow) return fence != nullptr;
    SDL_Log("3D GPU pass: avg %.2f ms, max %.2f ms (120 frames, submit -> fence); CPU build %.2f ms",
            window_.value(), worst_, static_cast<double>(submitted - start) / 1e6);
    // Average and maximum start anew for the next 120 frames; the CPU time logged above is that of
    // the last frame alone.
    window_ = {};
    worst_ = 0;
    return fence != nullptr;
}

} // namespace vyr::render3d
