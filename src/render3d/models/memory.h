// How much memory the 3D models take and how large the process is, for VYR_MEM=1. Any thread.
#pragma once

#include <cstdint>

namespace vyr::render::mem {

enum class Cat : std::int32_t { ModelCpuGeometry, ModelCpuImages, ModelGpuTextures, ModelGpuBuffers };

void add(Cat category, std::int64_t bytes); // negative when they are freed
std::int64_t get(Cat category);
const char* name(Cat category);

std::uint64_t footprint(); // bytes of the process; 0: unknown
std::uint64_t peakFootprint();
void releaseFreeMemory(); // back to the system

bool enabled();
void checkpoint(const char* label); // logs all of this when enabled

std::int64_t textureBytes(int width, int height, double bytesPerPixel, int levels);

} // namespace vyr::render::mem
