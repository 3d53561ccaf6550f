// The time of day of a frame, the lamps it needs, and the animals that live by it.
#include "platform/base/environment.h"
#include "platform/base/numbers.h"
#include "platform/session/session.h"
#include "render/frame_probe.h"
#include "render3d/core/renderer3d.h"
#include "render3d/terrain/terrain_baker.h"

#include <algorithm>

namespace vyr::platform {

namespace {
constexpr std::array<float, 3> kSun{-0.5416731f, 0.6427912f, -0.5416731f}; // of the painted shadows
} // namespace

// Where the sun stood when the ground in view was painted.
std::array<float, 3> Session::paintedSun() const {
    if (!baker_ || !baker_->faithful) return kSun;
    const auto sun = render3d::DesignedTerrain::faithfulBakeSun();
    return {sun.x, sun.y, sun.z};
}

// The colour of open ground under this light.
render::Rgb Session::averageLight(const render::SceneLight& light) const {
    const float direct = 0.55f * light.sunDirection(paintedSun())[1], sum = direct + 0.62f;
    render::Rgb colour{1, 1, 1};
    for (std::size_t i = 0; i < 3 && sum > 0; ++i)
        colour[i] = (direct * light.sun[i] + 0.62f * light.ambient[i]) / sum;
    return colour;
}

// The painted ground has its own light, against which the map is lit. It does not follow a day that passes.
void Session::updateGround2d(bool lit) {
    if (!baker_) return;
    const render::FrameProbe::Scope scope("bakeUpd");
    const bool passes =
        settings_.timeOfDay == static_cast<int>(render::TimeOfDay::Cycle) || sharedHour() != 0;
    const render::SceneLight fixed =
        lit && passes ? render::sceneLight(render::TimeOfDay::Day,
                                           static_cast<render::LightingStyle>(settings_.lighting), 0, false)
                      : light_;
    render3d::TerrainBaker::Light light;
    if (lit && !fixed.neutral) {
        const float direct = 0.78f * fixed.sunDirection(paintedSun())[1], sum = direct + 0.46f;
        light = {fixed.sunAzimuth, fixed.sunElevation, {}, {}, fixed.saturation};
        for (std::size_t i = 0; i < 3; ++i) {
            const float open = sum > 0 ? (direct * fixed.sun[i] + 0.46f * fixed.ambient[i]) / sum : 1;
            light.sun[i] = fixed.sun[i] / std::max(open, 0.05f);
            light.ambient[i] = fixed.ambient[i] / std::max(open, 0.05f);
        }
    }
    baker_->light = light;
    map_->terrainLayer = baker_->update(*world, *atlas_) ? baker_.get() : nullptr;
}

// Of a game in which all players see the same: the phase that it began in. 0: each has an hour of his own.
int Session::sharedHour() const {
    const int shared = config_.replay   ? config_.replay->start.startTime
                       : data->start.mp ? data->start.mp->startTime
                                        : 0;
    return world->mpRules && shared >= 1 && shared <= 4 ? shared : 0;
}

bool Session::prepareLighting(const float (&area)[4]) {
    using render::TimeOfDay;
    light_ = {};
    if (originalLook()) return false;
    static const double start = realFrom(environment("VYR_CYCLE_START")).value_or(0);
    const int shared = sharedHour();
    auto time = static_cast<TimeOfDay>(settings_.timeOfDay);
    double seconds = 0;
    if (shared != 0) { // the same hour for every player
        seconds = render::syncedCycleSeconds(shared, world->ticks, ticksOwed_);
        time = TimeOfDay::Cycle;
    } else {
        seconds = (world->ticks + ticksOwed_) / 20 + (config_.previewFlag ? 0 : settings_.cyclePhase) + start;
        cycleClock_ = seconds;
    }
    light_ = render::sceneLight(time, static_cast<render::LightingStyle>(settings_.lighting), seconds,
                                settings_.deviceProfile == "lite");
    if (light_.neutral) return false;
    if (light_.bloom > 0 && !bloom_) bloom_ = std::make_unique<render::Bloom>(renderer_);
    if (light_.night <= 0) {
        if (lamps_)
            lamps_->update(*world, light_, seconds, area, map_->shroudOn, nullptr, nullptr, nullptr, nullptr);
        return true;
    }

    // Types whose pictures in the art pack say where they glow bring their own lamps.
    if (!lamps_) lamps_ = std::make_unique<render::SceneLights>(renderer_, data->templates);
    const formats::Templates& rules = data->templates;
    const auto hasSpot = [&](const std::vector<std::int32_t>& frames, int art, int next) {
        std::int32_t x = 0, y = 0;
        if (!artPack_ || art < 0 || static_cast<std::size_t>(art) >= frames.size()) return false;
        const std::int32_t frame = frames[static_cast<std::size_t>(art)];
        return artPack_->hotspot(frame, x, y) || (next > 0 && artPack_->hotspot(frame + next, x, y));
    };
    litBuildings_.assign(game::kBuildingTypes, 0);
    litUnits_.assign(game::kUnitTypes, 0);
    for (int i = 0; i < rules.buildingCount(); ++i)
        litBuildings_[static_cast<std::size_t>(i)] =
            hasSpot(rules.buildingArtFrames, rules.building(i).imageArt, 1);
    // A vehicle whose pack says nothing of its lamps keeps the usual ones.
    const auto isLamp = [](const render::PackAnchors::UnitPoint& point) {
        return point.name.starts_with("fx_light");
    };
    for (std::size_t i = 0; i < anchors_.units.size(); ++i)
        litUnits_[i] = std::ranges::any_of(anchors_.units[i], isLamp);
    // In the 3D look the models say where their lamps are. Those of the console's disc do not: what they show
    // has the usual lamps.
    const render::EffectAnchors* places = map_->anchors;
    if (in3d()) {
        const render3d::View3D& view = look3d_.renderer->view;
        places = look3d_.renderer.get();
        using Art = render::SceneLights::Art;
        const bool console = view.models() && view.hook->originalFallback();
        for (int i = 0; i < rules.buildingCount() && view.models(); ++i)
            if (view.hook->hasBuildingModel(i))
                litBuildings_[static_cast<std::size_t>(i)] =
                    static_cast<std::uint8_t>(console ? Art::ConsoleModel : Art::Model);
        for (int i = 0; i < rules.unitCount(); ++i)
            litUnits_[static_cast<std::size_t>(i)] = view.models() && !console && view.hook->hasUnitModel(i);
    }
    lamps_->coldHeadlights = settings_.headlights == 1 && settings_.headlightsForced &&
                             settings_.effects == 1 && (!in3d() || settings_.reimagined);
    lamps_->update(*world, light_, seconds, area, map_->shroudOn, map_->effects(), places, &litBuildings_,
                   &litUnits_);
    return true;
}

// They stand still while the game does.
void Session::updateWildlife(const float (&area)[4], float seconds) {
    if (!settings_.wildlife || originalLook()) {
        wildlife_.reset();
        map_->wildlife = nullptr;
        return;
    }
    const render::FrameProbe::Scope scope("wildlifeUpd");
    if (!wildlife_) wildlife_ = std::make_unique<render::Wildlife>();
    if (world->ticks < wildlifeTick_) { // loaded or restarted
        wildlife_->reset();
        wildlifeClock_ = 0;
    }
    wildlifeTick_ = world->ticks;
    if (!paused && !tacticalPause) wildlifeClock_ += static_cast<double>(seconds);
    wildlife_->update(*world, wildlifeClock_, area, light_.night, map_->shroudOn);
    map_->wildlife = wildlife_.get();
}

} // namespace vyr::platform
