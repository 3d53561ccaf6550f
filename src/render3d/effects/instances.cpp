// What the GPU draws in a frame: every particle that shows, in order, with its look at this moment.
#include "render/battlefield/noise.h"
#include "render3d/effects/cinematic_fx.h"

#include <algorithm>
#include <cmath>
#include <tuple>

namespace vyr::render3d {

namespace {

using render::smoothstep;
using Part = CinematicFx::Part;
using Mode = CinematicFx::Mode;
using Colour = CinematicFx::Colour;

// Stays at 1 once the age passes the life. The life must not be zero, since it is the divisor.
float ageShare(const Part& part) {
    return std::clamp(part.age / part.life, 0.0f, 1.0f);
}

// Multiplies independent fades, so one that reaches zero hides the part whatever the others say.
// fadeIn and fadeOut are shares of the life, while cutoff is in the same unit as age.
float alphaNow(const Part& part) {
    const float t = ageShare(part);
    float alpha = part.opacity * (1 - part.hide);
    if (part.fadeIn > 0) alpha *= smoothstep(t / part.fadeIn);
    // With fadeOut 0.25 the argument is 0 at t = 0.75 and 1 at the end of life. The floor of 0.001
    // avoids a division by zero when there is no fade.
    alpha *= 1 - smoothstep((t - (1 - part.fadeOut)) / std::max(part.fadeOut, 0.001f));
    // The last fade before the cutoff takes 45% of it, but at most 1. A cutoff of 4 starts fading
    // at age 3, a cutoff of 1 at age 0.55.
    if (part.cutoff > 0) alpha *= smoothstep((part.cutoff - part.age) / std::min(0.45f * part.cutoff, 1.0f));
    return alpha;
}

// Without a heatTime a puff is cold and other parts keep full heat. Halfway through heatTime a
// puff still has about 0.41, the rest 0.25.
float heatNow(const Part& part) {
    const bool puff = part.mode == Mode::Puff;
    if (part.heatTime <= 0) return puff ? 0 : 1;
    // The floor at zero matters for puffs: pow of a negative base with the exponent 1.3 would give
    // NaN.
    const float left = std::max(1 - part.age / part.heatTime, 0.0f);
    return puff ? std::pow(left, 1.3f) : left * left;
}

// Large and soft: half the pixels are enough.
bool fitsHalf(const Part& part) {
    return part.mode == Mode::Puff || (part.mode == Mode::Flash && part.rays == 0 && part.size1 >= 20);
}

// Flames and embers never shine evenly.
float flicker(float age, float x, float z) {
    // Stays between 0.5 and 1. The position shifts both phases, so fires in different places do
    // not pulse together.
    return 0.75f + 0.25f * std::sin(13 * age + 0.1f * x) * std::sin(7.3f * age + 0.1f * z);
}

} // namespace

float CinematicFx::sizeNow(const Part& part) {
    return part.size0 + (part.size1 - part.size0) * render::easeOut(ageShare(part));
}

// --- Lights ------------------------------------------------------------------------------------------------

void CinematicFx::lights(std::vector<Light>& out) const {
    // More red than 1 is intended to be scaled down by the factors below, which also carry the
    // fade and the flicker.
    constexpr Colour kFire{1.5f, 0.62f, 0.2f};
    // The assignment drops whatever the caller had in the list; the lights added below follow
    // these.
    out = lifeLights;
    const auto add = [&](float x, float z, float height, float radius, Colour colour) {
        out.push_back({x, z, height, radius, colour.x, colour.y, colour.z});
    };
    for (const Glow& glow : glows) {
        const float t = glow.age / glow.life;
        // Rises during the first twelfth of the life, then falls with the square of what is left.
        // At t = 0.5 that gives 0.25, times a wobble between 0.7 and 1.
        const float k =
            std::min(12 * t, 1.0f) * (1 - t) * (1 - t) * (0.85f + 0.15f * std::sin(37 * glow.age + glow.x));
        if (k >= 0.02f) add(glow.x, glow.z, glow.height, glow.radius, glow.colour * k);
    }
    for (const Burner& fire : burners) {
        // The light is gone at 70% of the fire's life: with a life of 10, the argument reaches 1
        // at age 7.
        const float left = 1 - smoothstep(fire.age / (0.7f * fire.life));
        if (left < 0.05f) continue;
        add(fire.x, fire.z, 10 * fire.strength, 26 * fire.strength + 34,
            kFire * (std::min(3 * fire.age, 1.0f) * left * 0.55f * flicker(fire.age, fire.x, fire.z)));
    }
    if (!wrecks || wrecks->count == 0) return;
    for (const Wrecks::Hulk& hulk : wrecks->hulks) {
        if (!hulk.active) continue;
        const Wrecks::HulkPose pose = Wrecks::pose(hulk);
        // Grows in over the first third of a unit of age, then follows the pose: a faded hulk or
        // one that no longer burns gives no light.
        const float k = std::min(3 * hulk.age, 1.0f) * (1 - pose.fade) * pose.burning * 0.5f *
                        flicker(hulk.age, hulk.x, hulk.z);
        if (k >= 0.03f)
            add(hulk.x, hulk.z, hulk.crashing ? hulk.clearance + 9 : 9,
                9 * static_cast<float>(hulk.weight) + 30, kFire * k);
    }
}

// The lights that fall on smoke.
void CinematicFx::gatherLights(const Effects& effects, const Terrain& terrain) {
    // Rebuilds the list that lightAt reads, so this must run before instanceOf in the same frame.
    smokeLights_.clear();
    for (const render::EffectLight& light : effects.lights()) {
        const SDL_FColor colour = render::floatColour(light.colour);
        if (light.fed3d || colour.a < 0.05f || light.size < 24) continue;
        // Screen-plane y plus the height gives the world's z, and the ground is sampled at that
        // shifted place.
        const float reach = 0.6f * light.size, y = light.y + light.height;
        smokeLights_.push_back({{light.x, terrain.height(light.x, y) + light.height + 8, y},
                                reach * reach,
                                Colour{colour.r, colour.g, colour.b} * (colour.a * 1.6f)});
    }
    // The effects' own glows, fires and hulks light the smoke too, with a shorter reach and less
    // strength than the lights that lights() hands out.
    lights(ownLights_);
    for (const Light& light : ownLights_) {
        const float reach = 0.8f * light.radius;
        smokeLights_.push_back({{light.x, terrain.height(light.x, light.z) + light.height, light.z},
                                reach * reach,
                                Colour{light.r, light.g, light.b} * 0.6f});
    }
}

// Adds up the lights without a cap. The falloff reaches zero at the edge of the reach, so no
// border shows: at half the reach k is 0.75 and the light counts with 0.5625. The reach is kept
// squared, which saves a root per light.
CinematicFx::Colour CinematicFx::lightAt(Vec3 pos) const {
    Colour sum;
    for (const SmokeLight& light : smokeLights_) {
        const Vec3 away = pos - light.pos;
        const float distance2 = formats::dot(away, away);
        if (distance2 >= light.reach2) continue;
        const float k = 1 - distance2 / light.reach2;
        sum = sum + light.colour * (k * k);
    }
    return sum;
}

// --- Instances ---------------------------------------------------------------------------------------------

void CinematicFx::buildInstances(const Frame& frame, const Effects& effects, const Terrain& terrain,
                                 const Hidden& hidden) {
    orders.clear();
    instances.clear();
    sceneCount = 0;
    // Inside out, so that the first half-size part sets all four bounds. Without such a part it
    // stays inside out.
    halfBounds = {1e9f, 1e9f, -1e9f, -1e9f};
    for (std::size_t i = 0; i < parts.size(); ++i) {
        const Part& part = parts[i];
        // A negative age means that the part has not begun yet.
        if (part.age < 0 || hidden(part.pos.x, part.pos.z)) continue;
        Order order{.depth = formats::dot(part.pos - frame.eye, frame.forward),
                    .id = part.id,
                    .index = static_cast<std::int32_t>(i)};
        // A dusty part gets a second order for its shadow. The index is stored as -1 - i, so that
        // part 0 becomes -1 and can still be told from a real index; the same sum turns it back.
        if (part.dust > 0 && frame.sunDir.y > 0.05f) {
            orders.push_back({0, order.depth, order.id, -1 - order.index});
            ++sceneCount;
        }
        if (fitsHalf(part)) {
            const float half = std::max(part.size0, part.size1) / 2;
            halfBounds = {
                std::min(halfBounds[0], part.pos.x - half), std::min(halfBounds[1], part.pos.z - half),
                std::max(halfBounds[2], part.pos.x + half), std::max(halfBounds[3], part.pos.z + half)};
            order.tag = kHalfTag;
        } else {
            order.tag = part.mode == Mode::Scorch ? 0 : part.mode == Mode::Ring ? 1 : 2;
            ++sceneCount;
        }
        orders.push_back(order);
    }
    // Groups by tag, then the farthest first, as blending needs. The id settles equal depths, so
    // that such parts do not swap places from frame to frame.
    std::ranges::sort(orders, [](const Order& a, const Order& b) {
        return std::tuple(a.tag, -a.depth, a.id) < std::tuple(b.tag, -b.depth, b.id);
    });
    // Must come before the loop below, where ground marks change sceneCount and it no longer
    // matches the number of orders.
    halfCount = static_cast<std::uint32_t>(orders.size()) - sceneCount;
    if (orders.empty()) return;

    gatherLights(effects, terrain);
    for (const Order& order : orders) {
        if (order.index < 0) {
            addDustShadow(parts[static_cast<std::size_t>(-1 - order.index)], frame, terrain);
            continue;
        }
        const Part& part = parts[static_cast<std::size_t>(order.index)];
        const Inst inst = instanceOf(part, frame, terrain);
        // The mark was already counted once above, hence the -1: a mark that yields 3 adds 2 more.
        // With 0 the unsigned sum wraps and takes the one away again.
        if (part.mode == Mode::Scorch || part.mode == Mode::Ring)
            sceneCount += static_cast<std::uint32_t>(emitGroundMark(inst, terrain) - 1);
        else
            instances.push_back(inst);
    }
}

CinematicFx::Inst CinematicFx::instanceOf(const Part& part, const Frame& frame,
                                          const Terrain& terrain) const {
    const bool puff = part.mode == Mode::Puff, solid = part.mode == Mode::Debris,
               spark = part.mode == Mode::Spark;
    const float t = ageShare(part), size = sizeNow(part), ground = terrain.height(part.pos.x, part.pos.z),
                heat = heatNow(part);
    Colour colour = mix(part.colour0, part.colour1, puff && part.soot > 0 ? render::easeOut(t) : t);
    float soot = part.soot;
    if (puff && part.dustMix > 0) {
        // Ground dust colours a puff less the higher it is and not at all from 60 up. With dustMix
        // 0.8 at a height of 30, w is 0.4 and the soot drops to 0.72 of its value.
        const float w = part.dustMix * std::clamp(1 - (part.pos.y - ground) / 60, 0.0f, 1.0f);
        colour = mix(colour, part.dustColour, w);
        soot *= 1 - 0.7f * w;
    }
    Colour emit = part.emit;
    if (spark || solid) emit = emit * heat;
    if ((spark || solid) && part.sticky && part.stuck) { // embers on the ground
        // Swings between 0.2 and 0.44, with the seed as phase. Green and blue are cut further,
        // which makes the ember redder.
        const float f = 0.32f + 0.12f * std::sin(11 * part.age + 40 * part.seed);
        emit = {emit.x * f, emit.y * f * 0.75f, emit.z * f * 0.5f};
    }
    // Flashes and sparks take no light from others, which also spares them the walk through the
    // list.
    const Colour light = spark || part.mode == Mode::Flash ? Colour{} : lightAt(part.pos);
    float angle = part.angle;
    // Projects the direction on the camera's axes, so the flash points the right way on screen.
    if (part.mode == Mode::Flash && (part.dir.x != 0 || part.dir.z != 0))
        angle = std::atan2(formats::dot(part.dir, frame.up), formats::dot(part.dir, frame.right));
    float noise = part.noiseScale;
    // The fraction of 7.31 * seed varies the noise scale from 0.86 to 1.16, so puffs of one kind
    // differ. Seed 0.5 gives 3.655, hence about 1.06.
    if (puff) noise *= 0.86f + 0.3f * (7.31f * part.seed - std::floor(7.31f * part.seed));
    // Some slots change their meaning with the mode: soot shares one with rays, and dust one with
    // the first corner. Whoever reads them must look at the mode first.
    return {{part.pos.x, part.pos.y, part.pos.z, size},
            {part.vel.x, part.vel.y, part.vel.z, angle},
            {colour.x, colour.y, colour.z, alphaNow(part)},
            {emit.x, emit.y, emit.z, static_cast<float>(part.mode)},
            {ground, formats::length(part.vel) * part.streak, puff ? size * part.soft : 0, heat},
            {light.x, light.y, light.z, t},
            {part.seed, noise, part.erode0 + (part.erode1 - part.erode0) * t, puff ? soot : part.rays},
            {puff ? part.dust : part.corners[0], part.corners[1], part.corners[2], part.corners[3]}};
}

void CinematicFx::addDustShadow(const Part& part, const Frame& frame, const Terrain& terrain) {
    const float size = sizeNow(part),
                lift = std::max(part.pos.y - terrain.height(part.pos.x, part.pos.z), 0.0f);
    // Higher and larger parts throw their shadow farther. Size 20, lift 30 and a sun height of 0.5
    // give (6 + 30) / 0.5 = 72. The floor of 0.25 keeps a low sun from throwing it endlessly far.
    const float away = (0.3f * size + lift) / std::max(frame.sunDir.y, 0.25f);
    const float x = part.pos.x - frame.sunDir.x * away, z = part.pos.z - frame.sunDir.z * away,
                ground = terrain.height(x, z);
    // Lift thins the shadow here and widens it below: at 60 it is half as dark before the cap and
    // 2.15 instead of 1.15 times the part's size.
    const float dark = std::min(alphaNow(part) * part.dust * 0.6f / (lift / 60 + 1), 0.4f);
    const Inst inst{{x, ground, z, size * (lift / 60 + 1.15f)},
                    {0, 0, 0, part.angle},
                    {0, 0, 0, dark},
                    {0, 0, 0, static_cast<float>(Mode::DustShadow)},
                    {ground, 0, 0, 0},
                    {0, 0, 0, ageShare(part)},
                    {part.seed, 1, 0, 0},
                    {}};
    sceneCount += static_cast<std::uint32_t>(emitGroundMark(inst, terrain) - 1);
}

} // namespace vyr::render3d
