// What a building's lit parts do at this moment. The 2D and the 3D view share it, so that both show the same.
#include "formats/data/names.h"
#include "formats/data/templates.h"
#include "game/world/world.h"
#include "render/battlefield/noise.h"
#include "render/battlefield/scene_lights.h"
#include "switches/switches.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>

namespace vyr::render {

namespace {

// Either flag counts as working, so tests against this mask ask for any bit, not both.
constexpr std::uint32_t kWorking = game::building::Producing | game::building::WorksOnce;
constexpr double kTurn = 2 * std::numbers::pi;

// Strictly below half: 100 of 200 is still whole, 99 is not. Doubling in 64 bits keeps large
// health values from overflowing.
bool damaged(const game::Building& building, const formats::BuildingTemplate& traits) {
    return 2 * std::int64_t{building.health} < traits.maxHealth;
}

bool stands(const game::Building& building) {
    return building.inUse == 1 && building.state != game::UnitState::Dead;
}

// The building's working pictures; no frames when it has none.
struct WorkingArt {
    int frames = 0;
    int speed = 1; // animation counts for each

    // Numbers from 100 up mean no working pictures, which leaves frames at 0. The speed comes from
    // the building itself or from the entry its art number points to, and is at least 1 because
    // callers divide by it.
    WorkingArt(const formats::Templates& templates, const formats::BuildingTemplate& traits, bool ownSpeed) {
        if (traits.workingArt >= 100) return;
        frames = templates.workingFrames(traits.workingArt);
        speed = std::max<int>((ownSpeed ? traits : templates.building(traits.workingArt)).workingSpeed, 1);
    }
};

bool worksUndamaged(const game::Building& building, const formats::BuildingTemplate& traits) {
    return stands(building) && !(building.flags & game::building::Changing) &&
           (building.flags & game::building::HasWorkingArt) && (building.flags & kWorking) &&
           !damaged(building, traits);
}

} // namespace

// Returns the brightness of the lit parts, 0 for dark. A steady building reaches 1.2 at full
// night, and a blinking one peaks at 1.56. With no night to speak of the result is 0 before the
// building is even looked up.
float buildingGlow(const game::World& world, const formats::Templates& templates, int side, int slot,
                   float night, double clock, bool trapWave, int blink) {
    const game::Building* building = night > 0.001f ? world.building(side, slot) : nullptr;
    if (!building || !stands(*building) ||
        (building->flags & (game::building::Changing | game::building::Hidden)))
        return 0;
    const formats::BuildingTemplate& traits = templates.building(building->type);
    const bool trap = templates.buildingName(building->type).contains(formats::names::kWindTrap);
    // Drawn from type, side and slot, so a building keeps its own rhythm from frame to frame and
    // neighbours don't pulse in step.
    const double phase =
        lampPhase((building->type * 0x85EBCA77u) ^ (side * 0xF6634593u - slot * 0x61C88647u));
    const int power = static_cast<int>(world.sides[side].powerPercent);
    const float day = std::clamp(1 - night, 0.0f, 1.0f);

    float strength = 0.95f * night + 0.25f;
    if (traits.maxHealth != 0 && damaged(*building, traits)) {
        // A damaged building runs at 0.8 and dips twice to 0.45 early in each period, at 0 to 0.08
        // and again at 0.16 to 0.22.
        const double period = 3.5 + 1.5 * phase, t = std::fmod(phase * period + clock, period);
        strength *= t < 0.08 || (t >= 0.16 && t < 0.22) ? 0.45f : 0.8f;
    }
    // How far its working animation has come, in whole runs
    const auto run = [&](bool ownSpeed) -> double {
        const WorkingArt art(templates, traits, ownSpeed);
        if (art.frames == 0 || !(building->flags & kWorking) ||
            !(building->flags & game::building::HasWorkingArt))
            return -1;
        // The clock runs 20 ticks to the unit, so the clamped difference is the part of a tick
        // since the last world step and smooths the motion between ticks. With 10 frames of 6
        // counts, animTick 30 is half a run.
        return (building->animTick + std::clamp(20 * clock - world.ticks, 0.0, 1.0)) /
               (art.frames * art.speed);
    };
    const double breath = 0.5 + 0.5 * std::sin(kTurn * (phase + clock / 2.2));
    if (trap && trapWave) {
        if (power == 0) return 0;
        const double turning = run(true);
        // Brightest at the start of a turn and dimmest halfway through. Without a running
        // animation the slow breath takes over.
        const auto wave = static_cast<float>(turning >= 0 ? 0.5 + 0.5 * std::cos(kTurn * turning) : breath);
        // The wave swings the night light between 0.55 and 1 of its strength. The second part
        // grows towards day, so the movement doesn't vanish as the first part fades.
        return strength * (0.55f + 0.45f * wave * wave) + 0.55f * wave * wave * day;
    }
    // Stands before the general power test, so a trap without the wave glows even at zero power.
    if (trap) return strength * static_cast<float>(0.78 + 0.3 * breath);

    if (power == 0) return 0;
    float byDay = 0.6f;
    // Low power flickers: 0.44 for 70 percent of each 0.23 cycle, then 0.22. The share that shows
    // by day drops as well.
    if (power <= 99) {
        byDay = 0.25f;
        strength *= fraction(phase + clock / 0.23) < 0.7 ? 0.44f : 0.22f;
    }
    if (blink == 0) return strength;
    float wave = 0;
    // An idle or damaged building keeps a wave of 0, which leaves it at a quarter of its strength.
    if (const double done = run(false); done >= 0 && !damaged(*building, traits)) {
        const double u = fraction(2 * done);
        if (blink == 2) {
            // One swell per run, darkest at its ends. Squaring narrows the bright part.
            wave = static_cast<float>(0.5 - 0.5 * std::cos(kTurn * done));
            wave *= wave;
        } else {
            // Two flashes per run: full until u is 0.3, then a fade that ends at 0.42. At 0.36 it
            // is half gone.
            wave = u < 0.3 ? 1 : std::max(0.0f, static_cast<float>(1 - (u - 0.3) / 0.12));
        }
    }
    return strength * (1.05f * wave + 0.25f) + day * byDay * wave;
}

// Picks one of `count` weld places and the look of its flash at this tick. The result depends only
// on world and building state, so separate callers get the same flash. `flash` is left alone when
// this returns false.
bool weldFlash(const game::World& world, const game::Building& building, const formats::Templates& templates,
               int count, WeldFlash& flash) {
    const formats::BuildingTemplate& traits = templates.building(building.type);
    const WorkingArt art(templates, traits, false);
    const int step = building.animTick / art.speed;
    // The first picture has no flash, so steps count from 1. The test of `count` also protects the
    // remainder below from a division by zero.
    if (count <= 0 || !worksUndamaged(building, traits) || step < 1 || step >= art.frames) return false;
    const std::uint32_t own = lowbias32(building.side * 1009 + building.slot * 7919 + 1);
    // Hashed from the step and not the tick, so the flash stays at one place for a whole picture
    // and may move with the next.
    const std::uint32_t draw = lowbias32(own ^ (static_cast<std::uint32_t>(step) * 0x9E3779B9u));
    flash.which = static_cast<int>(draw % static_cast<std::uint32_t>(count));

    // One flash runs into the next; the first begins and the last ends in the dark.
    const float t =
        (static_cast<float>(building.animTick % art.speed) + 0.5f) / static_cast<float>(art.speed);
    const float before = step == 1 ? 0 : 0.4f, after = step == art.frames - 1 ? 0 : 0.4f;
    // Rises over the first fifth of a step and falls over the last three tenths. At t = 0.05 the
    // first step is at 0.25, while a middle one, starting from 0.4, is at 0.55.
    const float level = std::min(before + (1 - before) * std::min(1.0f, t / 0.2f),
                                 after + (1 - after) * std::min(1.0f, (1 - t) / 0.3f));
    const auto byte = [](std::uint32_t value) { return static_cast<float>(value & 255) / 255; };
    // The brightness is drawn anew each tick, whereas the random part of the size below holds for
    // the whole step.
    flash.intensity = level * (0.85f + 0.15f * byte(lowbias32(own - world.ticks * 2048144789u)));
    flash.size = (0.8f + 0.2f * level) * (0.85f + 0.3f * byte(draw >> 16));
    return true;
}

// Fills the brightness of a row of lamps. On false `levels` keeps what the caller had in it.
bool workLamps(const game::World& world, const game::Building& building, const formats::Templates& templates,
               int count, std::array<float, 16>& levels) {
    if (count <= 0 || !stands(building) || (building.flags & game::building::Changing) ||
        !(building.flags & kWorking) || damaged(building, templates.building(building.type)))
        return false;
    levels.fill(0);
    if (count == 1) {
        // A single lamp can't run, so it switches between bright and dim every 6 ticks.
        levels[0] = world.ticks / 6 % 2 ? 1 : 0.2f;
        return true;
    }
    // One light runs along the row and leaves a trace.
    const std::uint32_t lamps = std::min(count, 16);
    // Moves on every 4 ticks, from a start of 0 to 63 that differs between buildings. Rows over 16
    // lamps light only the first 16, the size of the array.
    const std::uint32_t at = world.ticks / 4 + (lowbias32(building.side * 131 + building.slot) & 63);
    levels[at % lamps] = 1;
    // Adding lamps - 1 steps back one place without going below zero: with 5 lamps and `at` 10,
    // lamp 0 is full and lamp 4 holds the trace.
    levels[(at + lamps - 1) % lamps] = 0.35f;
    return true;
}

bool launchFlame(const game::World& world, const game::Building& building,
                 const formats::Templates& templates, float& strength, float& size) {
    const formats::BuildingTemplate& traits = templates.building(building.type);
    const WorkingArt art(templates, traits, false);
    const int step = building.animTick / art.speed;
    // Also catches a building without working pictures, as step 0 is not below 0 frames, so the
    // division below has a divisor.
    if (!worksUndamaged(building, traits) || step >= art.frames) return false;
    const float t = (static_cast<float>(step) + 0.5f) / static_cast<float>(art.frames);
    // Rises over the first quarter, holds, and dies away over the last third. Of 8 pictures the
    // first is at 0.25 and the last at about 0.19.
    const float ramp = t < 0.25f ? 4 * t : t > 0.67f ? std::max((1 - t) / 0.33f, 0.0f) : 1;
    const std::uint32_t draw =
        lowbias32(building.side * 977 + building.slot * 31 - world.ticks * 0x61C88647u);
    strength = (0.75f + 0.25f * static_cast<float>(draw & 255) / 255) * ramp;
    size = 0.6f + 0.7f * ramp + 0.15f * static_cast<float>(draw >> 8 & 255) / 255;
    return strength > 0.01f;
}

bool starportLanding(const game::World& world, const game::Building& building,
                     const formats::Templates& templates, double clock, int count, LandingLights& lights) {
    constexpr int kStarport = 7; // among the primary buildings
    const game::Side& side = world.sides[building.side];
    // Only the side's primary starport lights up, as it is the one whose slot is stored there.
    if (count <= 0 || side.primary[kStarport] != static_cast<std::int32_t>(building.slot) ||
        !stands(building) || (building.flags & game::building::Changing) ||
        damaged(building, templates.building(building.type)))
        return false;
    float nearest = 1e9f;
    for (const game::Unit& unit : liveUnits(side)) {
        if (templates.unit(unit.type).kind != game::kind::Frigate || !(unit.flags & game::unit::Carried) ||
            (unit.flags & game::unit::LeavingMap))
            continue;
        // Unit places are 16.16 fixed-point pixels and cells are 32 pixels wide. Adding 48 aims at
        // the middle of a 3 x 3 building, and the result is in cells.
        nearest =
            std::min(nearest, std::hypot(static_cast<float>(unit.x) / 65536 - building.cellX * 32 - 48,
                                         static_cast<float>(unit.y) / 65536 - building.cellY * 32 - 48) /
                                  32);
    }
    if (nearest >= 1e9f) return false;
    lights = {count, 1, 1};
    // Close in, all lamps blink together.
    if (nearest <= 1.6f) {
        lights.level = fraction(2 * clock) < 0.55 ? 1 : 0;
        return true;
    }
    // Runs from 0 at 14 cells to 1 at 1.6 cells.
    const float closer = std::clamp((14 - nearest) / 12.4f, 0.0f, 1.0f);
    // At least one lamp is lit. With 9 lamps and a frigate 7.8 cells away, half of the other 8
    // join it, which makes 5.
    lights.lit = std::min(count, static_cast<int>(static_cast<float>(count - 1) * closer + 0.5f) + 1);
    lights.newest = fraction(clock / 0.3) < 0.5 ? 1 : 0.45f;
    return true;
}

// A wide glow in the first colour and a small bright one in the second.
static void addGlow(const EffectAnchor& at, float scale, const GlowSpot& outer, const GlowSpot& inner,
                    std::vector<GlowSpot>& out) {
    // Copies the spots, whose sizes are those at an anchor of size 1. The anchor supplies the
    // place and scales them.
    for (GlowSpot glow : {outer, inner}) {
        glow.x = at.x;
        glow.y = at.y;
        glow.height = at.height;
        glow.size *= at.size * scale;
        glow.alpha = std::min(glow.alpha, 1.0f);
        out.push_back(glow);
    }
}

bool hidesWorkingArt(const game::World& world, const game::Building& building, const EffectAnchors& anchors) {
    const int type = static_cast<int>(building.type);
    std::vector<EffectAnchor> welds;
    // The "off" list wins over the "keep" list. A building on neither loses its overlay if it has
    // weld anchors.
    return anchors.buildingOverlayOff(type) ||
           (!anchors.buildingOverlayKeep(type) &&
            anchors.buildingAnchors(world, static_cast<int>(building.side), static_cast<int>(building.slot),
                                    "fx_weld", welds) &&
            !welds.empty());
}

void weldGlows(const game::World& world, const game::Building& building, const formats::Templates& templates,
               const EffectAnchors& anchors, std::vector<GlowSpot>& out) {
    static const bool all = switchValue("VYR_WELD_ALL") != nullptr;
    out.clear();
    std::vector<EffectAnchor> places;
    if (!anchors.buildingAnchors(world, static_cast<int>(building.side), static_cast<int>(building.slot),
                                 "fx_weld", places))
        return;
    const int count = static_cast<int>(places.size());
    // These values are used only when the switch shows every place, since weldFlash() is then not
    // called.
    WeldFlash flash{-1, 1, 1};
    if (!all && !weldFlash(world, building, templates, count, flash)) return;
    for (int i = 0; i < count; ++i)
        if (all || i == flash.which)
            addGlow(places[static_cast<std::size_t>(i)], flash.size,
                    {0, 0, 0, 26, {0.55f, 0.75f, 1}, 0.75f * flash.intensity},
                    {0, 0, 0, 9, {0.92f, 0.96f, 1}, flash.intensity}, out);
}

void workGlows(const game::World& world, const game::Building& building, const formats::Templates& templates,
               const EffectAnchors& anchors, std::vector<GlowSpot>& out) {
    static const bool all = switchValue("VYR_WORK_ALL") != nullptr;
    out.clear();
    const int side = static_cast<int>(building.side), slot = static_cast<int>(building.slot);
    std::vector<EffectAnchor> places;
    if (anchors.buildingAnchors(world, side, slot, "fx_work", places)) {
        std::array<float, 16> levels{};
        // Called even when the switch is on, and its levels are then overwritten.
        const bool lit = workLamps(world, building, templates, static_cast<int>(places.size()), levels);
        if (all) levels.fill(1);
        for (std::size_t i = 0; (lit || all) && i < std::min(places.size(), levels.size()); ++i)
            if (levels[i] > 0.01f)
                addGlow(places[i], 1, {0, 0, 0, 18, {1, 0.62f, 0.16f}, levels[i]},
                        {0, 0, 0, 7, {1, 0.93f, 0.75f}, levels[i]}, out);
    }
    if (anchors.buildingAnchors(world, side, slot, "fx_launch", places)) {
        float strength = 0, size = 1;
        const bool lit = launchFlame(world, building, templates, strength, size);
        if (all) strength = size = 1;
        for (std::size_t i = 0; (lit || all) && i < places.size(); ++i)
            addGlow(places[i], size, {0, 0, 0, 64, {1, 0.45f, 0.1f}, 0.8f * strength},
                    {0, 0, 0, 22, {1, 0.88f, 0.55f}, strength}, out);
    }
}

TexturePtr makeWeldGlowTexture(SDL_Renderer* renderer) {
    constexpr int kSide = 64;
    TexturePtr texture(
        SDL_CreateTexture(renderer, SDL_PIXELFORMAT_ABGR8888, SDL_TEXTUREACCESS_STATIC, kSide, kSide));
    if (!texture) return nullptr;
    std::vector<Colour> pixels;
    for (int y = 0; y < kSide; ++y) {
        for (int x = 0; x < kSide; ++x) {
            // Distance from the centre in half widths: 1 at the middle of a side, more in the
            // corners.
            const float r =
                std::hypot((static_cast<float>(x) + 0.5f) / 32 - 1, (static_cast<float>(y) + 0.5f) / 32 - 1);
            const float core =
                std::exp(-(r / 0.16f) * (r / 0.16f)) + 0.55f * std::exp(-(r / 0.45f) * (r / 0.45f));
            // The shape lies in alpha alone. The first factor fades the last quarter of the radius
            // to zero, so the square's edge doesn't show; the clamp flattens the centre, where the
            // two bells sum to about 1.55.
            pixels.push_back(rgba(255, 255, 255,
                                  static_cast<int>(std::lround(
                                      255 * std::clamp(std::min(1.0f, 4 * (1 - r)) * core, 0.0f, 1.0f)))));
        }
    }
    uploadTextureLogged(texture.get(), pixels.data(), kSide, kSide, "glow");
    SDL_SetTextureBlendMode(texture.get(), SDL_BLENDMODE_ADD);
    SDL_SetTextureScaleMode(texture.get(), SDL_SCALEMODE_LINEAR);
    return texture;
}

} // namespace vyr::render
