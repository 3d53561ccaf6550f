/*
 * Translates a unit's animation counters into a pose of its model. Where the model has a frame map
 * and the body uses unit art, the counters pick an entry that brings its own animation, time, yaw
 * and shift. Otherwise they lead to a pose number, directly or through a table of rows. Whatever
 * can't be resolved ends as a default pose, whose -1 values stand for none.
 */
#include "render3d/models/unit_pose.h"

#include "game/world/records.h"
#include "render3d/core/switches.h"

#include <algorithm>
#include <cmath>

namespace vyr::render3d {

namespace {

constexpr float kFramesASecond = 24;
constexpr int kOwnFrames = 9; // animation states from here on name a direction themselves

UnitPose numbered(const ModelLibrary::AnimInfo& info, int number) {
    UnitPose pose;
    // A number out of range, such as a negative entry in the rows, gives no pose.
    if (number < 0 || number >= info.poseCount) return pose;
    pose.mesh = number;
    if (info.poseAnim >= 0) {
        pose.anim = info.poseAnim;
        // The numbered poses lie one frame apart in the animation: number 12 is at 0.5 seconds.
        pose.seconds = static_cast<float>(number) / kFramesASecond;
    }
    return pose;
}

UnitPose framed(const ModelLibrary::AnimInfo& info, const formats::Templates& templates,
                const game::Unit& unit, const formats::UnitTemplate& traits, float tickPhase) {
    const std::vector<FrameMapEntry>& frames = info.frameMap.frames;
    const int directions = std::max(templates.unitArtFacings(traits.bodyArt), 1);
    const int direction = unit.animState < kOwnFrames
                              ? traits.facingFrames[static_cast<std::size_t>(unit.facing & 31)]
                              : unit.animState - kOwnFrames;
    // Entries are grouped by frame, one for each direction. With 8 directions, frame 2 and
    // direction 3 make 19, and the same direction's next frame is 27.
    const int index = unit.animFrame * directions + direction;
    const auto entry = [&](int i) -> const FrameMapEntry* {
        const auto at = static_cast<std::size_t>(i);
        return i >= 0 && at < frames.size() && at < info.frameAnims.size() && !frames[at].anim.empty()
                   ? &frames[at]
                   : nullptr;
    };
    const FrameMapEntry* now = entry(index);
    if (!now) return {};
    float frame = now->frame;
    // On the way to the next picture, in eighths.
    if (const FrameMapEntry* next = entry(index + directions);
        smoothAnimation() && next && next->anim == now->anim && next->frame == now->frame + 1) {
        // Three ticks make up the way: tick 1 with phase 0.2 gives 0.4, rounded to 3/8.
        const float share = (static_cast<float>(std::min<int>(unit.animTick, 2)) + tickPhase) / 3;
        frame += std::round(8 * std::min(share, 1.0f)) / 8;
    }
    UnitPose pose;
    pose.framed = true;
    pose.anim = info.frameAnims[static_cast<std::size_t>(index)];
    pose.seconds = frame / kFramesASecond;
    pose.yaw = now->yaw;
    pose.shiftX = now->shiftX;
    pose.shiftY = now->shiftY;
    pose.scale = now->scale;
    pose.alpha = now->alpha;
    return pose;
}

} // namespace

UnitPose unitPose(const ModelLibrary& library, const game::Unit& unit, int type, int model, float tickPhase) {
    if (type < 0 || type >= static_cast<int>(kUnitModels) || model < 0 ||
        static_cast<std::size_t>(model) >= library.animInfo.size())
        return {};
    const ModelLibrary::AnimInfo& info = library.animInfo[static_cast<std::size_t>(model)];
    const formats::UnitTemplate& traits = library.templates.unit(type);
    if (!info.frameMap.frames.empty() && formats::Templates::isUnitArt(traits.bodyArt))
        return framed(info, library.templates, unit, traits, tickPhase);
    // Frame 0 is the model at rest here, so it asks for no pose.
    if (traits.kind == game::kind::Harvester)
        return unit.animFrame > 0 ? numbered(info, unit.animFrame) : UnitPose();
    if (!info.artRows) return {};
    const std::vector<std::int32_t>& rows = info.poses.rows;
    // Without rows the frame is itself the pose number; with rows it is looked up, and a frame
    // past their end gives none.
    if (rows.empty()) return numbered(info, unit.animFrame);
    const auto row = static_cast<std::size_t>(unit.animFrame);
    return unit.animFrame >= 0 && row < rows.size() ? numbered(info, rows[row]) : UnitPose();
}

} // namespace vyr::render3d
