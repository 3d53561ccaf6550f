// The light and the air of one frame, from the hour of the day and the player's choices.
#include "game/world/world.h"
#include "render/battlefield/scene_light.h"
#include "render3d/core/renderer3d.h"
#include "render3d/core/switches.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <string>

namespace vyr::render3d {

namespace {

// A unit vector (0.824 + 0.176 = 1 when squared). The haze and the drifting sand both get it, so
// they move the same way.
constexpr float kWindX = 0.9079593f, kWindZ = -0.4190582f;

// Null without a scene light and also for a neutral one, so callers need one test to keep the
// plain light.
const render::SceneLight* litBy(const Options3D& options) {
    return options.sceneLight && !options.sceneLight->neutral ? options.sceneLight : nullptr;
}

// How saturated and how dusty models are with the realistic grade.
std::array<float, 2> modelGrade() {
    // Read once, at the first call. "0.5,1.5" gives 0.5 and 1.5, while "0.5" alone keeps the dust
    // at 1. A first number below 0.3 is raised to 0.3.
    static const std::array<float, 2> grade = [] {
        std::array<float, 2> result{0.7f, 1};
        const std::string text(switchText("VYR_GRADE_MODELS"));
        if (text.empty()) return result;
        result[0] = std::clamp(std::strtof(text.c_str(), nullptr), 0.3f, 1.0f);
        if (const std::size_t comma = text.find(','); comma != std::string::npos)
            result[1] = std::clamp(std::strtof(text.c_str() + comma + 1, nullptr), 0.0f, 2.0f);
        return result;
    }();
    return grade;
}

// Gusts come and go.
float gustiness(double clock) {
    static const std::string forced(switchText("VYR_SAND_DRIFT_ACT"));
    // Three waves with periods of about 30, 82 and 12 on the clock, so the pattern hardly repeats.
    // Their sum runs from -0.24 to 1.08, which is why it is clamped; the cut at the lower end
    // gives moments of full calm.
    const double activity = !forced.empty()
                                ? std::strtod(forced.c_str(), nullptr)
                                : 0.42 + 0.28 * std::sin(1 + 0.21 * clock) +
                                      0.24 * std::sin(4 + 0.077 * clock) + 0.14 * std::sin(2 + 0.533 * clock);
    return static_cast<float>(std::clamp(activity, 0.0, 1.0));
}

Float4 driftMode() {
    static const std::string_view mode = switchText("VYR_SAND_DRIFT_MODE");
    return {mode == "ground" ? 0.0f : 1.0f, mode == "ribbons" ? 0.0f : 1.0f, 0, 0};
}

} // namespace

// Clears lights_, so it has to run before updateAir, which writes its share into the same
// structure. Without a scene light the terrain's own sun and the default lights stay.
void Renderer3D::updateLight(const Options3D& options) {
    lights_ = {};
    sun_ = view.terrain.sun;
    if (options.shroudOn && !view.surround.empty()) {
        static const bool always = isOne("VYR_SURROUND_FULL");
        const bool full = options.surroundFull || always;
        lights_.edge = {full ? 2.0f : 1.0f, 0.5f, full ? 0.22f : 1.0f, 0.3f};
    }
    const render::SceneLight* light = litBy(options);
    if (!light) return;
    const auto sun = light->sunDirection({sun_.x, sun_.y, sun_.z});
    sun_ = formats::normalised({sun[0], sun[1], sun[2]});
    // A mean of sun and ambient light, weighted by how steeply the sun falls. With the sun
    // overhead direct is 0.55 and the weights are 0.47 and 0.53. Dividing by their sum keeps the
    // tint at 1 for white light, however low the sun stands.
    const float direct = 0.55f * sun_.y, all = direct + 0.62f;
    for (std::size_t i = 0; i < 3; ++i) {
        lights_.spriteTint[i] = all > 0 ? (direct * light->sun[i] + 0.62f * light->ambient[i]) / all : 1;
        lights_.sunColor[i] = light->sun[i];
        lights_.ambColor[i] = light->ambient[i];
    }
    lights_.info[1] = light->specular;
    lights_.info[2] = light->saturation;
}

// Starts from a fresh Air, so each branch only sets what it switches on.
void Renderer3D::updateAir(const game::World& world, float dt, const Options3D& options) {
    const render::SceneLight* light = litBy(options);
    // Full night is reached when the light's own value is two thirds.
    const float night = light ? std::clamp(1.5f * light->night, 0.0f, 1.0f) : 0,
                distance = view.camera.distance;
    const bool richGround = ground_.designed && view.terrain.reimagined;
    air_ = {};
    air_.fogStart = (richGround ? 1.35f : 1.8f) * distance;
    air_.fogEnd = 6 * distance;
    for (std::size_t i = 0; light && i < 3; ++i) air_.fogColor[i] *= light->tint[i];
    // Asks the option itself and not litBy, so a neutral light still brings its bloom.
    if (options.sceneLight) {
        air_.bloom = options.sceneLight->bloom;
        air_.bloomThreshold = options.sceneLight->bloomThreshold;
    }

    // Replaces the fog set above, colour included, so the tint is applied anew. Bloom is only ever
    // strengthened here, hence after the scene light's values were stored.
    if (options.aerialHaze) { // what is far away turns pale
        air_.fogStart = 0.8f * distance;
        air_.fogEnd = 2 * distance;
        air_.fogCut = 0.5f + 0.275f * night;
        air_.fogColor = {0.9f, 0.81f, 0.69f};
        for (std::size_t i = 0; light && i < 3; ++i)
            air_.fogColor[i] *= (0.5f + 0.5f * light->sun[i]) * light->tint[i];
        air_.bloom = std::max(air_.bloom, 0.24f * (1 - night));
        air_.bloomThreshold = std::min(air_.bloomThreshold, 1 - 0.2f * (1 - night));
    }
    // Follows the world's ticks, not dt: tick 200 gives 150. The wrap is done in double before the
    // value becomes a float, which would lose the fine steps of a large number.
    if (options.reimagined && options.dustHaze)
        air_.haze = {kWindX, kWindZ, static_cast<float>(std::fmod(world.ticks / 20.0 * 15, 1e6)),
                     1 - 0.5f * night};
    // Runs on even while no drift is drawn; the wrap keeps the float passed on below fine enough.
    driftClock_ = std::fmod(driftClock_ + static_cast<double>(dt), 3600.0);
    if (richGround && options.sandDrift && !timing_.leavesOut(FrameTiming::SandDrift)) {
        air_.drift = {kWindX, kWindZ, static_cast<float>(driftClock_), 1 - 0.45f * night};
        const Rgb sand = designed_->reimaginedSand(groundOcclusion_);
        for (std::size_t i = 0; i < 3; ++i)
            air_.driftColor[i] = (0.72f * sand[i] + 0.3f) * (groundOcclusion_ ? 1.16f : 1.3f);
        air_.driftColor[3] = gustiness(driftClock_);
        air_.drift2 = driftMode();
    }
    if (groundOcclusion_) { // the calmer colours of the ground, on models and on the whole picture
        const auto [albedo, dust] = modelGrade();
        air_.grade = {albedo, dust, 0, 0};
        const Rgb sand = designed_->reimaginedSand(true);
        for (std::size_t i = 0; i < 3; ++i) air_.dustColor[i] = 0.94f * sand[i];
        // Nothing up to a night of 0.12, everything from about 0.83. A night of 0.5 gives 0.53, so
        // the natural grade gets 0.47.
        const float dark = light ? (light->night - 0.12f) * 1.4f : 0;
        air_.pictureGrade = render::Grade::natural(1 - std::clamp(dark, 0.0f, 1.0f));
    }

    // Has to come last, when no branch changes air_ any more. Only the fourth number of info is
    // written; the second and third are from updateLight.
    lights_.info[3] = air_.fogCut;
    lights_.haze = air_.haze;
    lights_.drift = air_.drift;
    lights_.driftColor = air_.driftColor;
    lights_.drift2 = air_.drift2;
    lights_.grade = air_.grade;
    lights_.dustColor = air_.dustColor;
}

} // namespace vyr::render3d
