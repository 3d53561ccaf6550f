// Small files beside a model that tie the pictures of the older game's art to it: which moment of which
// animation stands for a picture, and which pose for an animation step. They come from downloaded packs.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace vyr::render3d {

struct FrameMapEntry {
    std::string anim{}; // empty: this picture has no moment of its own
    float frame = 0;    // 24 to a second
    float yaw = 0;
    float shiftX = 0, shiftY = 0;
    float scale = 1;
    float alpha = 1;
};

struct FrameMap {
    std::int32_t dirs = 8;
    std::vector<FrameMapEntry> frames{}; // by picture
};

// False when no picture is mapped; the error may then say why.
bool loadFrameMap(const std::string& path, FrameMap& map, std::string& error);

// Pose numbers by a building's animation step and level, and by a unit's row of pictures.
struct PoseSpec {
    std::vector<std::int32_t> animFrames{};
    std::vector<std::int32_t> levels{};
    std::vector<std::int32_t> rows{};

    bool empty() const { return animFrames.empty() && levels.empty() && rows.empty(); }
};

// False, with `spec` as it was, when there is no such file or it belongs to another model.
bool loadPoseSpec(const std::string& path, const std::string& key, PoseSpec& spec);

} // namespace vyr::render3d
