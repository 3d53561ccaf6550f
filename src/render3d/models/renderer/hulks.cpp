// Destroyed vehicles stay as burnt hulks: they hop, throw off their turret, burn out, and sink into the
// ground.
#include "formats/data/templates.h"
#include "game/world/world.h"
#include "render/effects/effects.h"
#include "render3d/core/view3d.h"
#include "render3d/models/renderer/model_renderer.h"
#include "render3d/models/renderer/transforms.h"
#include "render3d/terrain/value_noise.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace vyr::render3d {

namespace {

struct HulkPose {
    float charring = 0, embers = 0;
    float gone = 0; // 1: nothing is left
    float lift = 0; // world pixels
    float roll = 0, pitch = 0;
    Vec3 turretOffset, turretAxis{1, 0, 0};
    float turretSpin = 0, turretTwist = 0;
};

int weightOf(const formats::UnitTemplate& rules) {
    using namespace game::kind;
    if (rules.kind == Harvester || rules.kind == Mcv || rules.kind == SelfDestructing) return 2;
    return rules.crushes ? 1 : 0;
}

// Four numbers from 0 to 1 that belong to one hulk.
std::array<float, 4> chances(float phase) {
    std::array<float, 4> result{phase};
    for (std::size_t i = 1; i < 4; ++i) result[i] = std::fmod(result[i - 1] * 97.13f + 0.371f, 1.0f);
    return result;
}

HulkPose poseOf(const render::Effects::Hulk& hulk, int weight, float size, float mount) {
    constexpr float kSinks = 1.8f, kThrownAfter = 0.55f; // seconds
    constexpr std::array<float, 3> kHop{60, 36, 22}, kTilt{0.2f, 0.07f, 0.035f};
    const auto w = static_cast<std::size_t>(weight);
    const auto [r1, r2, r3, r4] = chances(hulk.phase);
    const float t = std::max(hulk.age, 0.0f), end = clamp01((t - (hulk.life - kSinks)) / kSinks);

    HulkPose pose;
    pose.charring = 0.5f + 0.5f * smoothstep(std::min(2 * t, 1.0f));
    const float flicker = 0.82f + 0.18f * std::sin(9 * t + 40 * r1) * std::sin(5.3f * t + 23 * r2);
    pose.embers = (1 - smoothstep(clamp01(2 * end))) *
                  (0.3f + 0.7f * (1 - smoothstep(clamp01(t / (0.65f * hulk.life))))) * flicker;
    pose.gone = std::max(hulk.crush, smoothstep(clamp01((end - 0.15f) / 0.85f)));

    const float sunk = -0.42f * size * smoothstep(end), hop = kHop[w], hopTime = 2 * hop / 260;
    pose.lift = (t < hopTime ? hop * t - 130 * t * t : 0) + sunk;
    const float tilted = smoothstep(std::min(t / hopTime, 1.0f)) * kTilt[w];
    pose.roll = std::copysign(tilted, r1 - 0.5f) * (0.6f + 0.8f * r2);
    pose.pitch = std::copysign(tilted, r3 - 0.5f) * 0.5f * (0.4f + 0.8f * r4);

    // The turret flies in an arc and lands upside down beside the hull.
    const float angle = 2 * std::numbers::pi_v<float> * r3, drop = size - 2 * mount + 0.5f;
    const float speed = std::max(std::sqrt(600 * (std::max(drop, 0.0f) + 8)), 104 + 30 * r4);
    const float flight = (speed + std::sqrt(std::max(speed * speed - 600 * drop, 0.0f))) / 300;
    const float flown = std::clamp(t - kThrownAfter, 0.0f, flight), share = flown / flight;
    const float way = (12 + 8 * r2 + 3 * static_cast<float>(weight)) * share;
    pose.turretOffset = {way * std::cos(angle),
                         sunk + (share < 1 ? speed * flown - 150 * flown * flown : drop),
                         way * std::sin(angle)};
    pose.turretAxis = {-std::sin(angle), 0, std::cos(angle)};
    pose.turretSpin = share * (std::numbers::pi_v<float> + 0.5f * (r1 - 0.5f));
    pose.turretTwist = share * 2.4f * (r4 - 0.5f);
    return pose;
}

} // namespace

bool ModelRenderer::isHulk(const game::Unit& unit) const {
    return effects_ && unit.state == game::UnitState::Dead &&
           std::ranges::any_of(effects_->hulks, [&](const render::Effects::Hulk& hulk) {
               return hulk.side == static_cast<int>(unit.side) && hulk.slot == static_cast<int>(unit.slot);
           });
}

void ModelRenderer::addHulks(const ModelFrame& frame) {
    const Terrain& terrain = frame.view->terrain;
    for (const render::Effects::Hulk& hulk : effects_->hulks) {
        const int index = library_->unitModel[static_cast<std::size_t>(hulk.type)];
        if (!uploaded(index) || frame.view->pointHidden(hulk.x, hulk.y)) continue;
        const GpuModel& model = models_[static_cast<std::size_t>(index)];
        const Vec3 at{hulk.x, terrain.height(hulk.x, hulk.y), hulk.y},
            pivot = library_->models[static_cast<std::size_t>(index)].turretPivot;
        const HulkPose pose =
            poseOf(hulk, weightOf(library_->templates.unit(hulk.type)), std::max(model.top, 4.0f), pivot.y);
        if (pose.gone >= 0.999f) continue;

        const Mat4 hull = moved(at) * slopeAt(terrain, at.x, at.z) * yawed(hulk.facing * kFacing);
        Draw draw;
        draw.model = index;
        draw.world = moved({0, pose.lift, 0}) * hull * rolled(pose.roll) * pitched(pose.pitch);
        draw.blob = moved(at + Vec3{0, 0.6f, 0});
        draw.ground[3] = at.y;
        draw.house = colourOf(hulk.colour);
        draw.alpha = pose.gone > 0.35f ? 0.999f : 1;
        draw.charred = pose.charring;
        draw.ember = pose.gone > 0 ? -pose.gone : pose.embers;
        draw.simplified = smallOnScreen(frame, index, at);
        draw.parts = Draw::Hull;
        draws_.push_back(draw);
        if (model.turret.empty()) continue;
        const Vec3 mount = formats::transformPoint(hull, pivot);
        draw.turret = moved(mount + pose.turretOffset) * turnedAbout(pose.turretAxis, pose.turretSpin) *
                      yawed(pose.turretTwist) * moved(mount * -1) *
                      turnedTurret(hull, pivot, (hulk.turretFacing - hulk.facing) * kFacing);
        draw.parts = Draw::Turret;
        draws_.push_back(draw);
    }
}

} // namespace vyr::render3d
