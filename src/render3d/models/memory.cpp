/*
 * Keeps a running byte count for each category in atomic counters and logs them beside the process
 * size that the kernel reports. Callers of add() raise a counter when they take memory and lower
 * it when they free it, so a count is as right as those pairs of calls. checkpoint() brings both
 * sources together, and does nothing while the switch is off.
 */
#include "render3d/models/memory.h"
#include "switches/switches.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdlib>
#include <fstream>
#include <string>

#include <malloc.h>

namespace vyr::render::mem {

namespace {

constexpr std::array kNames{"model CPU geometry", "model CPU images", "model GPU textures",
                            "model GPU buffers"};
constexpr double kMegabyte = 1024 * 1024;

std::array<std::atomic<std::int64_t>, kNames.size()> gBytes;

// A field of the kernel's status of this process, in bytes.
std::uint64_t statusField(const std::string& field) {
    // A line reads like "VmRSS:   2048 kB": the number after the colon is parsed past its blanks
    // up to the unit, and 2048 * 1024 gives 2097152 bytes. A missing field or file gives 0.
    std::ifstream in("/proc/self/status");
    for (std::string line; std::getline(in, line);)
        if (line.starts_with(field + ":"))
            return std::strtoull(line.c_str() + field.size() + 1, nullptr, 10) * 1024;
    return 0;
}

} // namespace

void add(Cat category, std::int64_t bytes) {
    gBytes[static_cast<std::size_t>(category)] += bytes;
}

std::int64_t get(Cat category) {
    return gBytes[static_cast<std::size_t>(category)];
}

const char* name(Cat category) {
    const auto index = static_cast<std::size_t>(category);
    return index < kNames.size() ? kNames[index] : "?";
}

std::uint64_t footprint() {
    return statusField("VmRSS");
}

std::uint64_t peakFootprint() {
    return std::max(statusField("VmHWM"), footprint()); // the kernel counts the peak late
}

void releaseFreeMemory() {
    malloc_trim(0);
}

bool enabled() {
    // Looked up at the first call and kept, so later changes of the switch have no effect.
    static const char* const value = switchValue("VYR_MEM");
    return value && value[0] == '1';
}

void checkpoint(const char* label) {
    if (!enabled()) return;
    SDL_Log("Memory [%s]: footprint %.0f MB (peak %.0f MB)", label,
            static_cast<double>(footprint()) / kMegabyte, static_cast<double>(peakFootprint()) / kMegabyte);
    for (std::size_t i = 0; i < gBytes.size(); ++i)
        if (const std::int64_t bytes = gBytes[i])
            SDL_Log("Memory [%s]:   %-22s %8.1f MB", label, kNames[i],
                    static_cast<double>(bytes) / kMegabyte);
}

std::int64_t textureBytes(int width, int height, double bytesPerPixel, int levels) {
    double sum = 0;
    // Sums a mip chain: 4x2 at 4 bytes with 3 levels gives 32 + 8 + 4 = 44. A side that has shrunk
    // to 0 counts as 1, and the loop ends after the 1x1 level even when `levels` asks for more.
    for (int level = 0; level < std::max(levels, 1); ++level) {
        sum += static_cast<double>(std::max(width, 1)) * std::max(height, 1) * bytesPerPixel;
        if (width < 2 && height < 2) break;
        width /= 2;
        height /= 2;
    }
    return static_cast<std::int64_t>(sum);
}

} // namespace vyr::render::mem
