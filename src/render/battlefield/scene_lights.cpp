/*
 * Turns the state of the game world into two lists for one frame, the pools and cones that light
 * the ground and the flares seen at the lamps themselves. The constructor sorts the types into
 * classes once. Each update then empties both lists, stores its arguments in members that the
 * helpers read, and walks the sides, where a unit takes its lamps from anchors, from flyer offsets
 * or from a table of headlights. Shading under flyers comes last, since it lowers pools that must
 * already be in the list. The helpers rely on the members set by the update under way.
 */
#include "render/battlefield/scene_lights.h"

#include "formats/data/names.h"
#include "formats/data/templates.h"
#include "formats/text/text_tools.h"
#include "game/world/world.h"
#include "render/battlefield/noise.h"
#include "render/cells.h"
#include "render/effects/effects.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <numbers>
#include <string>

namespace vyr::render {

namespace {

constexpr std::uint32_t kWarmLamp = 0xFFF0D2, kColdLamp = 0xF2F6FF, kColdBeam = 0xC6D8FF, kTail = 0xFF2A14,
                        kAmber = 0xFFA22A, kPort = 0xFF2010, kStarboard = 0x40FF60, kWhite = 0xFFFFFF;
// Units that show no lamps: cloaked, airborne or carried, hidden under another, or not yet launched.
constexpr std::uint32_t kDark = game::unit::UnderVehicle | game::unit::Hidden | game::unit::Carried |
                                game::unit::Airborne | game::unit::Cloaked;
// Flyers are tested against this shorter mask, because being airborne is their normal state and
// must not put their lamps out.
constexpr std::uint32_t kDarkFlyer = game::unit::UnderVehicle | game::unit::Hidden;
constexpr float kTurn = 2 * std::numbers::pi_v<float>;

// By light vehicle, vehicle, heavy vehicle, harvester and base vehicle
struct Headlights {
    float height, beam, spacing, forward; // world pixels
};
// Indexed by UnitClass minus 1, so the rows must follow the enum from Light to Mcv. None and Flyer
// have no row and must not get here.
constexpr Headlights kHeadlights[5] = {
    {3.5f, 64, 3, 7}, {4.5f, 80, 4.5f, 10}, {6, 92, 6, 13}, {6, 92, 6, 13}, {6, 92, 6, 13}};

// Takes 0xRRGGBB and gives 0 to 1 per channel: 0xFFA22A becomes 1, 162/255 = 0.635 and 42/255 =
// 0.165.
Rgb rgbOf(std::uint32_t colour) {
    return {static_cast<float>(colour >> 16 & 255) / 255, static_cast<float>(colour >> 8 & 255) / 255,
            static_cast<float>(colour & 255) / 255};
}

// Side and slot are each multiplied by a large odd number before they are mixed, so that
// neighbouring units don't pulse in step.
float beaconPhase(const game::Unit& unit) {
    return lampPhase((unit.side * 0x9E3779B1u) ^ (unit.slot * 0x85EBCA77u));
}

// Wing-tip strobes flash shortly, each flyer in its own rhythm.
bool strobeOn(const game::Unit& unit, double clock) {
    const float phase = lampPhase((unit.slot * 0x85EBCA77u + 1206642123u) ^ (unit.side * 0x9E3779B1u));
    // A flash lasts 8% of a period of 1.1 seconds, about 0.09 seconds.
    return fraction(phase + clock / 1.1) < 0.08;
}

} // namespace

// Keeps a reference to the templates and reads them again in later updates, so they must outlive
// this object.
SceneLights::SceneLights(SDL_Renderer* renderer, const formats::Templates& templates)
    : renderer_(renderer), templates_(templates) {
    for (int type = 0; type < game::kUnitTypes; ++type)
        unitClass_[type] = classOf(templates.unit(type), formats::upperCase(templates.unitName(type)));
    for (int type = 0; type < game::kBuildingTypes; ++type)
        buildingClass_[type] =
            classOf(templates.building(type), formats::upperCase(templates.buildingName(type)));
    makeTextures();
}

// The order of the tests matters: infantry and the special kinds are settled before the name is
// looked at. The name must come in upper case, as the constructor passes it, and a type without a
// name gets no lamps.
SceneLights::UnitClass SceneLights::classOf(const formats::UnitTemplate& unit, std::string_view name) {
    if (unit.isInfantry) return UnitClass::None;
    switch (unit.kind) {
    case game::kind::Harvester: return UnitClass::Harvester;
    case game::kind::Carryall:
    case game::kind::Frigate:
    case game::kind::Bomber: return UnitClass::Flyer;
    case game::kind::Mcv: return UnitClass::Mcv;
    case game::kind::SelfDestructing: return UnitClass::Heavy;
    case game::kind::Worm:
    case game::kind::Missile:
    case 15: return UnitClass::None;
    default: break;
    }
    for (const std::string_view light : formats::names::kLightVehicles)
        if (name.contains(light)) return UnitClass::Light;
    return name.empty() ? UnitClass::None : UnitClass::Vehicle;
}

void SceneLights::update(const game::World& world, const SceneLight& light, double clockSeconds,
                         const float (&view)[4], bool shroudTest, const Effects* effects,
                         const EffectAnchors* anchors, const std::vector<std::uint8_t>* buildingArt,
                         const std::vector<std::uint8_t>* unitModels) {
    // Emptied before the test for night, so that daylight leaves no lamps of an earlier frame
    // behind.
    lights.clear();
    flares.clear();
    if (light.night <= 0.001f) return;
    // Lamps reach into the view from outside, tall ones most from below.
    constexpr float kMargin = 160, kBelow = 64;
    // Stored as left, top, width and height. A view from 0, 0 to 640, 480 gives -160, -160, 960,
    // 864, which reaches 224 pixels below the view and 160 past the other edges.
    view_ = {view[0] - kMargin, view[1] - kMargin, view[2] - view[0] + 2 * kMargin,
             view[3] - view[1] + 2 * kMargin + kBelow};
    // When the clock jumps, the stored times mean nothing: after a jump back, a last work in the
    // future would count as no idle time and hold the lamp on. Daylight updates return above
    // without moving clock_, so more than 5 seconds of day also drop the holds.
    if (clockSeconds < clock_ - 0.5 || clockSeconds > clock_ + 5) workHolds_.clear();
    world_ = &world;
    light_ = &light;
    night_ = light.night;
    clock_ = clockSeconds;
    anchors_ = anchors;
    shroudTest_ = shroudTest;

    // A missing table or a type beyond its end counts as 0, which is Art::Game for a building and
    // no model for a unit.
    const auto statusOf = [](const std::vector<std::uint8_t>* table, std::uint32_t type) {
        return table && type < table->size() ? (*table)[type] : 0;
    };
    for (const game::Side& side : world.sides) {
        for (const game::Building& building : liveBuildings(side)) {
            // The upper bits of a lamp's id: a mark for building or unit, then the side, then 12
            // bits of slot. The low byte stays free for the lamp's number within its object. The
            // third light of unit 5 on side 2 gets 0x40200502.
            objectKey_ = 0x80000000u | building.side << 20 | (building.slot & 0xfff) << 8;
            objectCount_ = 0;
            addBuilding(building, static_cast<Art>(statusOf(buildingArt, building.type)));
        }
        for (const game::Unit& unit : liveUnits(side)) {
            const UnitClass kind = unitClass_[unit.type];
            if (kind == UnitClass::None) continue;
            objectKey_ = (0x40000000u + unit.side * 0x100000u) | (unit.slot & 0xfff) << 8;
            objectCount_ = 0;
            airborne_ = unit.flags & (game::unit::Airborne | game::unit::Carried);
            // The effects may hold a finer facing for ground units than the 32 steps of the game.
            // Flyers always use the game's own.
            const Effects::UnitVisual* visual =
                effects && kind != UnitClass::Flyer ? effects->unitVisual(unit.side, unit.slot) : nullptr;
            const float facing = visual ? visual->facing : static_cast<float>(unit.facing & 31);
            addUnit(unit, facing, statusOf(unitModels, unit.type) != 0);
            // Reset here because the next side's buildings follow, and their lamps must count as
            // standing on the ground.
            airborne_ = false;
        }
    }
    shadeUnderFlyers();
}

// Also true where there is no cell, so a position off the map shows no lamps. Needs view_, world_
// and shroudTest_ of the current update.
bool SceneLights::hidden(float x, float y) const {
    if (x < view_.x || y < view_.y || x > view_.x + view_.w || y > view_.y + view_.h) return true;
    const game::Cell* cell = cellUnder(*world_, x, y);
    return !cell || (shroudTest_ && (cell->shroudByte & 15) == 1);
}

// ---------------------------------------------------------------- One light

void SceneLights::pool(Spot at, float reach, std::uint32_t colour, float intensity, float softness) {
    if (intensity < 0.01f) return;
    const auto [red, green, blue] = rgbOf(colour);
    // Designated initialisers must keep the order of Lamp's fields, so reordering the struct means
    // reordering this and the cone below.
    lights.push_back({.x = at.x,
                      .y = at.y,
                      .height = at.height,
                      .reach = reach,
                      .red = red,
                      .green = green,
                      .blue = blue,
                      .intensity = intensity,
                      .softness = softness,
                      .id = (objectKey_ & ~0xffu) | (objectCount_++ & 0xff),
                      .airborne = airborne_});
}

void SceneLights::cone(Spot at, float reach, float dirX, float dirY, float intensity, float width,
                       float tilt) {
    if (intensity < 0.01f) return;
    const auto [red, green, blue] = rgbOf(coldHeadlights ? kColdBeam : kWarmLamp);
    lights.push_back({.shape = 1,
                      .x = at.x,
                      .y = at.y,
                      .height = at.height,
                      .reach = reach,
                      .dirX = dirX,
                      .dirY = dirY,
                      .tilt = tilt,
                      .spread = 0.42f,
                      .red = red,
                      .green = green,
                      .blue = blue,
                      .intensity = intensity,
                      .softness = 3,
                      .id = (objectKey_ & ~0xffu) | (objectCount_++ & 0xff),
                      .airborne = airborne_,
                      .cold = coldHeadlights,
                      .width = width});
}

void SceneLights::flare(Spot at, float size, std::uint32_t colour, float intensity, float falloff) {
    if (intensity < 0.01f) return;
    const auto [red, green, blue] = rgbOf(colour);
    // Filled by position, so the order must match Flare's fields. The last one, flat, is left
    // false and is set afterwards for flyers.
    flares.push_back({at.x, at.y, at.height, size, red, green, blue, intensity, falloff, airborne_});
}

// ---------------------------------------------------------------- Units

void SceneLights::addUnit(const game::Unit& unit, float facing, bool model) {
    const UnitClass kind = unitClass_[unit.type];
    const bool flyer = kind == UnitClass::Flyer;
    // World positions are fixed point with 16 fraction bits, hence the division by 65536 to get
    // world pixels.
    if ((unit.flags & (flyer ? kDarkFlyer : kDark)) || (!flyer && unit.state == game::UnitState::Dead) ||
        hidden(static_cast<float>(unit.x) / 65536, static_cast<float>(unit.y) / 65536))
        return;
    if (model) {
        // A model without anchors shows no lamps at all; the table's offsets are not used in its
        // place.
        if (anchors_) addAnchored(unit, facing, kind);
    } else if (flyer) {
        addFlyer(unit, facing);
    } else {
        addVehicle(unit, facing, kind);
    }
}

void SceneLights::addVehicle(const game::Unit& unit, float facing, UnitClass kind) {
    const Headlights& lamps = kHeadlights[static_cast<int>(kind) - 1];
    const float x = static_cast<float>(unit.x) / 65536, y = static_cast<float>(unit.y) / 65536;
    // 32 steps make a full turn, with 0 pointing up the screen. At facing 8, s is 1 and c is 0, so
    // a lamp 7 forward and 3 aside lands at x + 7, y + 3.
    const float angle = facing * kTurn / 32, s = std::sin(angle), c = std::cos(angle);
    const auto at = [&](float forward, float aside, float height) {
        return Spot{x + s * forward + c * aside, y - c * forward + s * aside, height};
    };
    // One cone serves both headlights, with half their distance as its width. It fades with the
    // night, while the flares below have a floor: at night 0.1 the cone has 0.085 and each
    // headlight flare 0.1875.
    cone(at(lamps.forward, 0, lamps.height), lamps.beam, s, -c, 0.85f * night_, lamps.spacing, 0);
    for (const float aside : {-lamps.spacing, lamps.spacing}) {
        flare(at(lamps.forward, aside, lamps.height), 5.5f, coldHeadlights ? kColdLamp : kWarmLamp,
              0.75f * std::max(0.25f, night_));
        flare(at(-lamps.forward, aside, lamps.height), 4.5f, kTail, 0.8f * std::max(0.3f, night_));
    }
    if (kind != UnitClass::Harvester && kind != UnitClass::Mcv) return;
    // Swings between 0 and 1 every 0.9 seconds. The fraction is taken before narrowing to float,
    // so that a long running clock doesn't make the pulse jerky.
    const float beacon =
        0.5f + 0.5f * std::sin(kTurn * static_cast<float>(fraction(beaconPhase(unit) + clock_ / 0.9)));
    flare({x, y, 16}, 7, kAmber, std::max(0.3f, night_) * (0.35f + 0.65f * beacon));
    pool({x, y, 16}, 46, kAmber, 0.22f * beacon * night_, 0.8f);
    if (kind != UnitClass::Harvester) return;
    // Called whether or not the harvester is working, since the level has to fade out after the
    // work ends.
    const float work = workLevel(unit, unit.state == game::UnitState::Harvesting);
    for (const float aside : {-16.0f, 16.0f}) pool(at(0, aside, 10), 58, kAmber, 0.55f * night_ * work, 1.5f);
}

// On within a quarter of a second, and still on for a while after the work has stopped.
float SceneLights::workLevel(const game::Unit& unit, bool working) {
    // A new entry starts with its last work far in the past, so a harvester that has not worked
    // yet is dark.
    WorkHold& hold = workHolds_.try_emplace(unit.side << 16 | unit.slot, WorkHold{-1000, 0}).first->second;
    if (working) {
        // 1.1 seconds is when the fade below reaches 0, so the lamp comes up afresh only after it
        // went out. A shorter pause keeps the old start and returns to full level at once.
        if (clock_ > hold.lastActive + 1.1) hold.since = clock_;
        hold.lastActive = clock_;
    }
    const double idle = clock_ - hold.lastActive;
    // Full for 0.6 seconds after the work, half at 0.85 and out at 1.1.
    const double fade = idle <= 0.6 ? 1 : std::max(0.0, 1 - (idle - 0.6) * 2);
    return static_cast<float>(fade * std::clamp((clock_ - hold.since) * 4, 0.0, 1.0));
}

void SceneLights::addFlyer(const game::Unit& unit, float facing) {
    const float x = static_cast<float>(unit.x) / 65536, y = static_cast<float>(unit.y) / 65536;
    const float height = static_cast<float>(unit.z >> 16);
    const float angle = facing * kTurn / 32, s = std::sin(angle), c = std::cos(angle);
    const float span = templates_.unit(unit.type).kind == game::kind::Frigate ? 22 : 12;
    // The strobe is not always there, so the start of this flyer's flares is remembered and the
    // loop at the end marks just those. An index stays valid when the vector grows.
    const std::size_t first = flares.size();
    const float level = 0.85f * std::max(0.35f, night_);
    flare({x - span * c, y - span * s, height}, 5, kPort, level);
    flare({x + span * c, y + span * s, height}, 5, kStarboard, level);
    if (strobeOn(unit, clock_))
        flare({x - 0.8f * span * s, y + 0.8f * span * c, height}, 9, kWhite, std::max(0.4f, night_));
    for (std::size_t i = first; i < flares.size(); ++i) flares[i].flat = true;
}

// Lamps where a model or an art pack has them.
void SceneLights::addAnchored(const game::Unit& unit, float facing, UnitClass kind) {
    // Answers go to the shared scratch_, so a loop over it must be finished before the next role
    // is asked for.
    const auto ask = [&](std::string_view role) {
        return anchors_->unitAnchors(*world_, unit.side, unit.slot, role, scratch_) && !scratch_.empty();
    };
    const auto flaresAt = [&](std::string_view role, float size, std::uint32_t colour, float intensity) {
        if (intensity < 0.01f || !ask(role)) return;
        for (const EffectAnchor& a : scratch_)
            flare({a.x, a.y, a.height}, size * a.size, colour, intensity, 3);
    };
    const float angle = facing * kTurn / 32;
    const float bright = std::max(0.3f, night_);

    if (ask("fx_light_head")) {
        Spot middle{0, 0, 0};
        float dir[3] = {0, 0, 0};
        const float count = static_cast<float>(scratch_.size());
        for (const EffectAnchor& a : scratch_) {
            const float level = std::max(0.25f, night_);
            flare({a.x, a.y, a.height}, (coldHeadlights ? 5 : 4.5f) * a.size,
                  coldHeadlights ? kColdLamp : kWarmLamp, 0.75f * level, 3);
            if (coldHeadlights) flare({a.x, a.y, a.height}, 3 * a.size, kWhite, 0.5f * level, 3);
            // Adds up to the average position of the headlights, from which the single cone
            // starts.
            middle = {middle.x + a.x / count, middle.y + a.y / count, middle.height + a.height / count};
            for (int i = 0; i < 3; ++i) dir[i] += a.dir[i];
        }
        const float length = std::hypot(dir[0], dir[1]);
        // Directions that cancel out or point straight up or down leave no length on the ground.
        // The unit's facing is used then, which also avoids a division by nearly 0.
        const bool known = length >= 0.001f;
        const float dx = known ? dir[0] / length : std::sin(angle),
                    dy = known ? dir[1] / length : -std::cos(angle);
        float width = 0;
        for (const EffectAnchor& a : scratch_)
            width = std::max(width, std::abs((a.x - middle.x) * -dy + (a.y - middle.y) * dx));
        // The same reaches as in kHeadlights, so a change there belongs here too.
        const float beam = kind == UnitClass::Light ? 64 : kind == UnitClass::Vehicle ? 80 : 92;
        middle.height = std::max(2.0f, middle.height);
        cone(middle, beam, dx, dy, 0.85f * night_, width,
             known ? std::clamp(dir[2] / length, -0.6f, 0.6f) : 0);
    }
    flaresAt("fx_light_tail", 3.5f, kTail, 0.8f * bright);
    if (ask("fx_light_beacon")) {
        const float turn = kTurn * static_cast<float>(fraction(beaconPhase(unit) + clock_ / 0.9));
        const float beacon = 0.5f + 0.5f * std::sin(turn);
        for (const EffectAnchor& a : scratch_) {
            flare({a.x, a.y, a.height}, 5 * a.size, kAmber, bright * (0.35f + 0.65f * beacon), 3);
            // The pool circles the lamp on a flattened path once per pulse, and is brightest when
            // it lies 8 pixels below it on the screen.
            pool({a.x + 10 * std::cos(turn), a.y + 8 * std::sin(turn), a.height}, 46, kAmber,
                 0.22f * beacon * night_, 0.8f);
        }
    }
    const bool working = unit.state == game::UnitState::Harvesting;
    // Only harvesters keep a hold; the work lamps of other classes switch on and off with the
    // state.
    const float work = kind == UnitClass::Harvester ? workLevel(unit, working) : working ? 1 : 0;
    if (work > 0.001f && ask("fx_light_work")) {
        for (const EffectAnchor& a : scratch_) {
            flare({a.x, a.y, a.height}, 4 * a.size, kAmber, 0.8f * bright * work, 3);
            pool({a.x + 18 * std::sin(angle), a.y - 18 * std::cos(angle), std::max(4.0f, a.height)}, 58,
                 kAmber, 0.55f * night_ * work, 1.5f);
        }
    }
    if (kind != UnitClass::Flyer) return;
    const float level = 0.85f * std::max(0.35f, night_);
    flaresAt("fx_light_port", 4.5f, kPort, level);
    flaresAt("fx_light_starboard", 4.5f, kStarboard, level);
    // Between flashes the intensity is 0, and flaresAt then returns before asking for anchors.
    flaresAt("fx_light_strobe", 7, kWhite, strobeOn(unit, clock_) ? std::max(0.4f, night_) : 0);
}

// A flyer over a lamp pushes its light to the ground, as if it stood in the way.
void SceneLights::shadeUnderFlyers() {
    for (const game::Side& side : world_->sides) {
        for (const game::Unit& unit : liveUnits(side)) {
            if ((unit.flags & (game::unit::Airborne | game::unit::Hidden)) != game::unit::Airborne) continue;
            const float x = static_cast<float>(unit.x) / 65536, y = static_cast<float>(unit.y) / 65536;
            const float altitude = static_cast<float>(unit.z >> 16);
            const float radius = templates_.unit(unit.type).kind == game::kind::Frigate ? 88 : 48;
            for (Lamp& lamp : lights) {
                // Cones and the lamps of flyers keep their height. Lamps at 2 or lower are
                // skipped, as the step below would raise them.
                if (lamp.shape != 0 || lamp.airborne || lamp.height <= 2) continue;
                // Full up to 20 above the lamp and 0 from 40 above it, times a fade over the outer
                // 24 pixels of the radius. A lamp at height 16 under a flyer at 46 gets 0.5; at 30
                // pixels from the centre of a radius of 48 that is times 0.75, so 0.375, and the
                // lamp sinks to 10.75.
                const float cover =
                    std::clamp((lamp.height + 40 - altitude) / 20, 0.0f, 1.0f) *
                    std::clamp((radius - std::hypot(lamp.x - x, lamp.y - y)) / 24, 0.0f, 1.0f);
                lamp.height += cover * (2 - lamp.height);
            }
        }
    }
}

} // namespace vyr::render
