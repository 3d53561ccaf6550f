// Explosions, fires and lamps light what is near them. There is room for only so many: those that light most
// of the picture are kept, and lamps fade in and out instead of popping.
#include "render3d/core/renderer3d.h"
#include "render3d/core/switches.h"
#include "render3d/terrain/value_noise.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <charconv>
#include <cmath>

namespace vyr::render3d {

namespace {

constexpr float kFadeSeconds = 0.3f;

// The switch can lower the limit but not raise it. Text that is no number leaves wanted at -1,
// which means the full limit; 0 allows no lights.
std::size_t mostLights() {
    static const std::size_t most = [] {
        int wanted = -1;
        const std::string_view text = switchText("VYR_MAX_LIGHTS");
        std::from_chars(text.data(), text.data() + text.size(), wanted);
        return wanted < 0 ? LightGrid::kMostLights
                          : std::min<std::size_t>(static_cast<std::size_t>(wanted), LightGrid::kMostLights);
    }();
    return most;
}

// Beams side by side that point the same way become one, for when there are far too many.
std::vector<render::Lamp> mergeBeams(const std::vector<render::Lamp>& lamps) {
    // The cosine allows about 31 degrees between two beams, provided that their directions have
    // length 1.
    constexpr float kNear = 56, kAlike = 0.86f; // world pixels; cosine
    std::vector<render::Lamp> merged;
    std::vector<float> weights;
    for (const render::Lamp& lamp : lamps) {
        // Only shape 1 is merged; for others the search starts at the end, so they are added as
        // they are.
        std::size_t into = lamp.shape == 1 ? 0 : merged.size();
        for (; into < merged.size(); ++into) {
            const render::Lamp& other = merged[into];
            if (other.shape == 1 && other.dirX * lamp.dirX + other.dirY * lamp.dirY >= kAlike &&
                std::hypot(other.x - lamp.x, other.y - lamp.y) <= kNear)
                break;
        }
        if (into == merged.size()) {
            merged.push_back(lamp);
            // Kept above zero, so that the share worked out for a later beam never divides by
            // zero.
            weights.push_back(std::max(lamp.intensity, 0.001f));
            continue;
        }
        render::Lamp& one = merged[into];
        // The share makes a running mean weighted by intensity: of three equal beams the second
        // moves the result by 1/2 and the third by 1/3.
        const float sum = weights[into] + lamp.intensity, share = lamp.intensity / sum;
        one.x += share * (lamp.x - one.x);
        one.y += share * (lamp.y - one.y);
        one.height += share * (lamp.height - one.height);
        const float dirX = std::lerp(one.dirX, lamp.dirX, share),
                    dirY = std::lerp(one.dirY, lamp.dirY, share);
        // Directions that nearly cancel out have no usable length, so the old one stays.
        if (const float length = std::hypot(dirX, dirY); length * sum >= 0.0001f) {
            one.dirX = dirX / length;
            one.dirY = dirY / length;
        }
        one.reach = std::max(one.reach, lamp.reach) * 1.04f;
        one.spread = std::min(std::max(one.spread, lamp.spread) * 1.08f, 0.6f);
        const auto [less, more] = std::minmax(one.intensity, lamp.intensity);
        // The weaker beam adds a quarter of itself: 0.8 and 1.0 give 1.2. The cap keeps a long row
        // of beams from glaring.
        one.intensity = std::min(more + 0.25f * less, 1.4f);
        // The plain sum, not the capped intensity, or later beams would pull too hard on the mean.
        weights[into] = sum;
    }
    return merged;
}

// The bin circle, by which the grid sorts the light into cells, starts as the light's own circle.
// fitBin() may shrink it.
GridLight roundLight(Vec3 pos, float radius, Vec3 colour) {
    GridLight light;
    light.pos = pos;
    light.radius = light.binRadius = radius;
    light.color = colour;
    light.binX = pos.x;
    light.binZ = pos.z;
    return light;
}

// A cone lights a smaller circle than its reach.
void fitBin(GridLight& light) {
    // The level part of the direction. Steep or wide cones keep the full circle, as a smaller one
    // would gain little.
    const float flat = std::hypot(light.spotDir.x, light.spotDir.z);
    if (flat < 0.8f || light.spotCos < 0.5f) return;
    // Half the cone's opening plus its slope, with a small margin, bounds how far the light strays
    // sideways on the ground.
    const float angle = std::acos(std::min(light.spotCos, 1.0f)) + std::acos(std::min(flat, 1.0f)) + 0.05f;
    if (angle >= 1) return;
    const float half = light.radius / 2;
    // A circle centred half the reach ahead must still cover the lamp itself and the cone's far
    // corners. For a radius of 100 and an angle of 0.5 the corner is hypot(37.8, 47.9) = 61 away,
    // so 62 replaces 100.
    const float radius =
        std::max(half, std::hypot(light.radius * std::cos(angle) - half, light.radius * std::sin(angle))) + 1;
    if (radius >= light.radius) return;
    light.binX += half * light.spotDir.x / flat;
    light.binZ += half * light.spotDir.z / flat;
    light.binRadius = radius;
}

GridLight lampLight(const render::Lamp& lamp, float ground, float weight) {
    const Vec3 colour = Vec3{lamp.red, lamp.green, lamp.blue} * (lamp.intensity * smoothstep(weight));
    // The y of a lamp on the map is z here, and height goes up along y. With a reach of 100 the
    // light is lifted by 11 and gets a radius of 66.
    if (lamp.shape != 1) {
        const float lift = 0.05f * lamp.reach + 6;
        return roundLight({lamp.x, ground + lamp.height + lift, lamp.y}, 0.55f * lamp.reach + lift,
                          colour * 1.05f);
    }
    const bool beam = !lamp.cold;
    const float above = beam ? 1 : 2, aim = (beam ? 0.9f : 0.5f) * lamp.reach;
    static const float beamGain =
        isSet("VYR_BEAM_GAIN") ? std::strtof(switchText("VYR_BEAM_GAIN").data(), nullptr) : 1.4f;
    GridLight light = roundLight({lamp.x, ground + lamp.height + above, lamp.y},
                                 (beam ? 1.25f : 1.1f) * lamp.reach, colour * (beam ? beamGain : 1.8f));
    light.beam = beam;
    // Aims at a spot on the ground ahead, raised by the tilt. For a beam with reach 200, height 9
    // and no tilt, that is 180 forward and 10 down.
    light.spotDir =
        formats::normalised({lamp.dirX * aim, lamp.tilt * aim - lamp.height - above, lamp.dirY * aim});
    // The cap of 1.3 stays below a quarter turn, so the cosine remains positive.
    light.spotCos = std::cos(std::min(lamp.spread * (beam ? 1.35f : 1.15f), 1.3f));
    fitBin(light);
    return light;
}

} // namespace

// Collects effects, particle lights and lamps as candidates, ranks them by how much of the picture
// they light, and builds the grid from the best. It also fills the grid's part of lights_, so it
// must run before the main pass pushes that.
void Renderer3D::buildPointLights(const Options3D& options, SDL_GPUCommandBuffer* commands, float dt,
                                  bool snap) {
    // One of the three pointers is set. They point into the lists themselves, which must not
    // change until the last loop is done.
    struct Candidate {
        float score = 0;
        const render::EffectLight* effect = nullptr;
        const render::Lamp* lamp = nullptr;
        const CinematicFx::Light* fire = nullptr;
    };
    std::vector<Candidate> candidates;
    const Camera3D& camera = view.camera;
    const auto ground = [&](float x, float y) { return view.terrain.height(x, y); };
    // How much of the picture it can light, as the side of a square. A beam may light beyond the map's edge.
    const auto area = [&](float fromX, float fromY, float height, float reach, float dx = 0,
                          float dy = 0) -> float {
        const Vec3 at{fromX + dx, ground(fromX, fromY) + height, fromY + dy};
        float x = 0, y = 0;
        // One test of the sum catches a value that is not finite in any of the parts.
        if (!std::isfinite(at.x + at.y + at.z + reach) || view.pointHidden(fromX, fromY) ||
            !camera.project(at, x, y))
            return 0;
        // Radius in pixels: a reach of 100 at focal length 1000 and depth 2000 is 50. If the
        // square around it lies fully in the picture, the result is its side, 100.
        const float r = std::max(reach * camera.focal / std::max(camera.depthOf(at), 1.0f), 1.0f);
        const float w = std::min(x + r, static_cast<float>(camera.width)) - std::max(x - r, 0.0f),
                    h = std::min(y + r, static_cast<float>(camera.height)) - std::max(y - r, 0.0f);
        return w > 0 && h > 0 ? std::sqrt(std::max(w * h, 1.0f)) : 0;
    };
    if (options.effects)
        for (const render::EffectLight& light : options.effects->lights()) {
            const float strength = static_cast<float>(render::alphaOf(light.colour)) / 255;
            // Effects marked fed3d are left to the particles while these are on, or they would
            // light the ground twice.
            if (light.size < 2 || strength < 0.02f || (particlesOn_ && light.fed3d)) continue;
            // The height is added back to y to get the spot on the ground below the effect.
            const float size = area(light.x, light.y + light.height, light.height, 0.5f * light.size);
            if (size > 0) candidates.push_back({.score = size * 4 * strength * light.size, .effect = &light});
        }
    if (particlesOn_) {
        particles_->lights(particleLights_);
        for (const CinematicFx::Light& light : particleLights_) {
            const float size = area(light.x, light.z, light.height, light.radius);
            const float strength = std::min(std::max({light.r, light.g, light.b}), 1.0f);
            if (size > 0) candidates.push_back({.score = size * 8 * strength * light.radius, .fire = &light});
        }
    }
    // Declared outside the block because candidates keep pointers into it.
    std::vector<render::Lamp> merged;
    if (options.sceneLights) {
        const std::vector<render::Lamp>* lamps = &options.sceneLights->lights;
        // Merging changes how the lamps look, so it waits until there are more than twice as many
        // lights as the limit.
        if (lamps->size() + candidates.size() > 2 * mostLights()) lamps = &(merged = mergeBeams(*lamps));
        for (const render::Lamp& lamp : *lamps) {
            // A beam is judged around the middle of its reach, not at the lamp.
            const float ahead = lamp.shape == 1 ? lamp.reach / 2 : 0;
            const float size =
                area(lamp.x, lamp.y, lamp.height, 0.6f * lamp.reach, lamp.dirX * ahead, lamp.dirY * ahead);
            if (size > 0)
                candidates.push_back(
                    {.score = size * lamp.softness * lamp.intensity * lamp.reach, .lamp = &lamp});
        }
    }
    // Stable, so that lights of equal score keep their order and do not swap places at the limit
    // from frame to frame.
    std::ranges::stable_sort(candidates, std::ranges::greater(), &Candidate::score);

    const std::size_t most = mostLights();
    // Weights run from 0 to 1, so a step of 2 reaches the target at once. A dt of 0.03 makes a
    // step of 0.1; the clamp keeps a long pause from counting in full.
    const float step = snap ? 2 : std::clamp(dt, 0.0f, 0.25f) / kFadeSeconds;
    std::unordered_map<std::uint32_t, float> weights;
    std::size_t leaving = 0; // that fade out beyond the limit
    gridLights_.clear();
    for (std::size_t i = 0; i < candidates.size(); ++i) {
        const auto& [score, effect, lamp, fire] = candidates[i];
        if (fire) {
            if (i < most)
                gridLights_.push_back(roundLight({fire->x, ground(fire->x, fire->z) + fire->height, fire->z},
                                                 fire->radius, {fire->r, fire->g, fire->b}));
            continue;
        }
        if (effect) {
            if (i >= most) continue;
            const SDL_FColor colour = render::floatColour(effect->colour);
            const float lift = 0.06f * effect->size + 8, y = effect->y + effect->height;
            gridLights_.push_back(roundLight({effect->x, ground(effect->x, y) + effect->height + lift, y},
                                             0.55f * effect->size + lift,
                                             Vec3{colour.r, colour.g, colour.b} * (colour.a * 1.35f)));
            continue;
        }
        const float target = i < most ? 1 : 0;
        float weight = target;
        // Only a lamp with an id that was a candidate last time fades. A new one starts at its
        // target, at full strength if it is within the limit.
        if (const auto before = lampWeights_.find(lamp->id); lamp->id != 0 && before != lampWeights_.end())
            weight = target > before->second ? std::min(before->second + step, target)
                                             : std::max(before->second - step, target);
        // Stored before the lamp may be skipped, so that its fading goes on even while it is not
        // drawn.
        if (lamp->id != 0) weights[lamp->id] = weight;
        // Lamps fading out get room beyond the limit, up to a quarter of it: 16 more for 64. The
        // count rises only for those past the limit.
        if (weight <= 0.001f || (i >= most && leaving++ >= most / 4)) continue;
        gridLights_.push_back(lampLight(*lamp, ground(lamp->x, lamp->y), weight));
    }
    // Lamps that were no candidates this time are forgotten here, which keeps the map from
    // growing.
    lampWeights_ = std::move(weights);

    grid_.build(gridLights_, 40, 32);
    // The shaders want one even without lights.
    const bool room = gridBuffer_.ensure(device_, LightGrid::kMostBytes);
    // Without a buffer the count is 0, whatever the grid holds.
    lights_.info[0] = room ? static_cast<float>(grid_.count) : 0;
    lights_.grid = {grid_.originX, grid_.originZ, 1 / grid_.cellSize, static_cast<float>(grid_.across)};
    lights_.grid2 = {static_cast<float>(grid_.down), static_cast<float>(grid_.tableStart),
                     static_cast<float>(grid_.indexStart), 0};
    if (grid_.count > 0) gridBuffer_.upload(commands, std::as_bytes(std::span(grid_.data)));

    static const bool logs = isSet("VYR_LIGHT_LOG");
    static int calls = 0;
    // At the first call and then every 60th, to keep the log readable.
    if (logs && calls++ % 60 == 0)
        SDL_Log("3D lights: %zu candidates, %d drawn, grid %dx%d cells of %.0f px, max %d in a cell, %d "
                "entries dropped",
                candidates.size(), grid_.count, grid_.across, grid_.down, static_cast<double>(grid_.cellSize),
                grid_.maxInCell, grid_.dropped);
}

} // namespace vyr::render3d
