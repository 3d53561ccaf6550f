// Models in the air. The simulation slides them over the map in 32 directions; here they turn evenly, lean
// into their turns, and carry what hangs below them along.
#include "game/world/world.h"
#include "render/battlefield/missile_flight.h"
#include "render/cells.h"
#include "render3d/core/switches.h"
#include "render3d/core/view3d.h"
#include "render3d/models/renderer/model_renderer.h"
#include "render3d/models/renderer/transforms.h"
#include "render3d/terrain/value_noise.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <vector>

namespace vyr::render3d {

namespace {

constexpr std::uint32_t kBringsUnit = FlyerGhosts::kBringsUnit;

std::FILE* fadeLog() { // null: not wanted
    // Opened once, at the first call. If fopen fails this stays null as well, and seenNow then
    // logs nothing.
    static std::FILE* const file =
        isSet("VYR_FLYER_FADE_LOG") ? std::fopen(switchText("VYR_FLYER_FADE_LOG").data(), "w") : nullptr;
    return file;
}

} // namespace

void ModelRenderer::addFlyer(const ModelFrame& frame, const game::Unit& unit, bool ghost) {
    const auto missile = render::missileFlight(*frame.world, unit);
    const float x = static_cast<float>(unit.x >> 16),
                z = missile ? missile->y : static_cast<float>(unit.y >> 16);
    const float height = noteFloor(frame, unit);
    const Fading now = seenNow(frame, unit, x, z, height, ghost);
    if (now.seen <= 0) return;
    const std::size_t first = draws_.size();
    addUnit(frame, unit, static_cast<int>(unit.type), height, true, now.seen);
    // What a delivery flyer brings is no unit yet.
    if (const int cargo = unit.flags & kBringsUnit ? cargoOf(*frame.world, unit) : -1; cargo >= 0)
        addUnit(frame, unit, cargo, height - 10, true, now.seen);
    if (now.seen >= 1 || !now.shadow) return;
    // Its shadow does not fade with it.
    for (std::size_t i = first, end = draws_.size(); i < end; ++i) {
        // Copied before push_back, which may move the whole vector. `end` is fixed beforehand, so
        // the loop does not run on into its own copies.
        Draw shadow = draws_[i];
        if (shadow.parts == Draw::Hull) continue; // wings, blurred
        // Takes the fade out again: a draw at 0.3 under a `seen` of 0.6 casts its shadow at 0.5.
        shadow.alpha = std::min(1.0f, shadow.alpha / now.seen);
        shadow.onlyShadow = true;
        draws_.push_back(shadow);
    }
}

// A flyer fades at the edge of the explored land, and also where it hides such land from the eye. It comes
// and goes within a moment rather than at once.
ModelRenderer::Fading ModelRenderer::seenNow(const ModelFrame& frame, const game::Unit& unit, float x,
                                             float z, float height, bool ghost) {
    constexpr double kForgotten = 1; // seconds
    View3D& view = *frame.view;
    float seen = view.flyerSeen(x, z);
    const float ground = view.terrain.height(x, z), at = view.flight.ground(view.terrain, unit) + height,
                below = frame.eye.y - at;
    // Follows the line from the eye through the flyer down to the ground. An eye more than 1 above
    // the flyer keeps the divisor below away from zero.
    if (seen > 0 && view.shroudShown && below > 1 && at > ground) {
        // With the ground at 0, the flyer at 50 and the eye at 250, `on` is 50 / 200 = 0.25: a
        // flyer 100 to the side of the eye hides ground 25 further out.
        const float on = (at - ground) / below;
        seen = std::min(seen, view.flyerSeen(x + (x - frame.eye.x) * on, z + (z - frame.eye.z) * on));
    }
    const bool beyond = !render::cellUnder(*frame.world, x, z);
    Fading now{seen, seen >= 0.6f, clock_};
    if (!ghost) {
        const auto [entry, fresh] = fadings_.try_emplace(FlightSmoother::keyOf(unit), now);
        Fading& was = entry->second;
        const double passed = clock_ - was.clock;
        if (!fresh && passed <= kForgotten) {
            const double time = seen > was.seen ? 0.35 : 0.25;
            // Closes the gap exponentially: coming in from 0 to 1, 0.1 seconds give 1 - exp(-0.1 /
            // 0.35), about 0.25. The cap of 0.25 seconds keeps a gap between calls from ending the
            // fade in one step.
            now.seen =
                seen + (was.seen - seen) * static_cast<float>(std::exp(-std::min(passed, 0.25) / time));
            // The exponential alone would only creep towards its goal, while addFlyer tests
            // against 0 and 1.
            if (std::abs(now.seen - seen) < 0.004f) now.seen = seen;
            // Two thresholds keep the shadow from flickering: it appears above 0.75 and stays
            // until the value is down to 0.45.
            now.shadow = now.seen > (was.shadow ? 0.45f : 0.75f);
        }
        was = now;
        if (std::FILE* log = fadeLog())
            std::fprintf(log, "%.4f,%u,%d,%.4f,%.4f,%d\n", clock_, FlightSmoother::keyOf(unit), seen <= 0,
                         static_cast<double>(seen), static_cast<double>(now.seen), now.shadow);
    }
    // Applied after the entry is stored, so the remembered shadow state is that of the fade alone.
    now.shadow &= !beyond;
    return now;
}

void ModelRenderer::moveFlyers(const ModelFrame& frame) {
    // The clock stands while the game does.
    const double ticks = frame.world->ticks + static_cast<double>(tickPhase_);
    // Equal ticks mean a standing game, so no time passes. A long frame counts as 0.1 seconds at
    // most, which bounds the step of the motion.
    const float seconds = ticks != clockTicks_ ? std::clamp(frame.dt, 0.0f, 0.1f) : 0;
    clockTicks_ = ticks;
    clock_ += static_cast<double>(seconds);
    // moveFlyer stamps flyers with this number, so it must be raised before any of them moves. A
    // ghost's copy still holds the previous number, which moveFlyer takes for unbroken flight, and
    // so the motion is kept.
    ++flyerFrame_;
    // One that leaves the map goes on as it flew.
    for (const FlyerGhosts::Ghost& ghost : *frame.ghosts)
        if (const auto was = flyers_.find(ghost.unit.side << 16 | ghost.slot); was != flyers_.end())
            flyers_.try_emplace(FlightSmoother::keyOf(ghost.unit), Flyer(was->second));
    const auto move = [&](const game::Unit& unit) {
        if (!(unit.flags & game::unit::Airborne) || (unit.flags & game::unit::Hidden)) return;
        // Comes before noteFloor, which reads the flyer's `apart` through hang.
        moveFlyer(*frame.world, unit, seconds);
        noteFloor(frame, unit);
    };
    for (const game::Side& side : frame.world->sides)
        for (const game::Unit& unit : liveUnits(side)) move(unit);
    for (const FlyerGhosts::Ghost& ghost : *frame.ghosts) move(ghost.unit);
    // Whatever was not stamped in this frame has landed, gone or been hidden. If it flies again,
    // it starts with a new motion.
    std::erase_if(flyers_, [&](const auto& flyer) { return flyer.second.frame != flyerFrame_; });
    std::erase_if(fadings_, [&](const auto& fading) { return fading.second.clock < clock_ - 1; });
}

void ModelRenderer::moveFlyer(const game::World& world, const game::Unit& unit, float seconds) {
    const auto facing = static_cast<float>(unit.facing & 31);
    Flyer& flyer = flyers_[FlightSmoother::keyOf(unit)];
    // After a change of type or a missed frame the old motion no longer fits. The start value
    // differs by slot: slot 3 gets 3 * 0.731 = 2.193, as does slot 100.
    if (flyer.type != unit.type || flyer.frame + 1 != flyerFrame_)
        flyer = {.motion = FlyerMotion(static_cast<float>(unit.slot % 97) * 0.731f),
                 .type = unit.type,
                 .facing = facing};
    flyer.frame = flyerFrame_;
    // The share of the remaining turn made in this frame: 0.03 seconds give about 0.28, a standing
    // game 0. Without smooth animation the model snaps to the unit's facing.
    const float share = smoothAnimation() ? 1 - std::exp(-seconds / 0.09f) : 1;
    // remainder picks the shorter way round: from 31 to 1 it turns by +2, not by -30.
    flyer.facing += std::remainder(facing - flyer.facing, 32.0f) * share;
    flyer.facing -= 32 * std::floor(flyer.facing / 32);
    const int kind = library_->templates.unit(static_cast<int>(unit.type)).kind;
    const float height = heightOf(unit);
    flyer.motion.step({.x = static_cast<float>(unit.x) / 65536,
                       .y = static_cast<float>(unit.y) / 65536,
                       .altitude = height,
                       .yaw = flyer.facing * kFacing,
                       .heavy = kind == game::kind::Frigate},
                      seconds);
    static const bool logs = isSet("VYR_FLYER_LOG");
    if (logs) {
        const FlyerMotion::Pose pose = flyer.motion.pose(clock_);
        constexpr double kDegrees = 57.3;
        const auto number = [](float value) { return static_cast<double>(value); };
        SDL_Log("FLY t=%u #%u type %u spd %.1f acc %.0f yawr %.2f roll %.2f pitch %.2f hover %.2f bob %.2f "
                "alt %.0f",
                world.ticks, unit.slot, unit.type, number(flyer.motion.speed),
                number(flyer.motion.acceleration), number(flyer.motion.turn), number(pose.bank) * kDegrees,
                number(pose.pitch) * kDegrees, number(flyer.motion.hover), number(pose.bob), number(height));
    }
    // What it has set down lies close below it until it has climbed away.
    if (const int cargo = cargoOf(world, unit); cargo >= 0)
        flyer.apart = apart(static_cast<int>(unit.type), cargo);
    else if (height >= 40)
        flyer.apart = 0;
}

// A carryall with a delivery comes down in the middle of its cell.
void ModelRenderer::towardsLanding(const game::Unit& unit, float& x, float& z) const {
    if (!(unit.flags & game::unit::Airborne) || !(unit.flags & game::unit::DeliveryFlyer) ||
        library_->templates.unit(static_cast<int>(unit.type)).kind != game::kind::Carryall)
        return;
    // 1 at a height of 10 or less, 0 from 40 up, so the pull towards the middle grows as the flyer
    // sinks.
    const float low = 1 - smoothstep(clamp01((heightOf(unit) - 10) / 30));
    // The low byte of the destination is the cell, 32 pixels wide: cell 5 has its middle at 5 * 32
    // + 16 = 176.
    const float dx = 32 * static_cast<float>(unit.destX & 0xff) + 16 - x,
                dz = 32 * static_cast<float>(unit.destY & 0xff) + 16 - z;
    if (std::max(std::abs(dx), std::abs(dz)) > 32) return; // it has another goal by now
    x += low * dx;
    z += low * dz;
}

// Stores in flyerFloors_ the ground below the flyer, with any deck and hang added, and returns the
// unit's height without them.
float ModelRenderer::noteFloor(const ModelFrame& frame, const game::Unit& unit) {
    View3D& view = *frame.view;
    const float height = heightOf(unit), low = 1 - smoothstep(clamp01((height - 10) / 40));
    if (const auto missile = render::missileFlight(*frame.world, unit)) {
        flyerFloors_[FlightSmoother::keyOf(unit)] =
            view.flight.groundAt(view.terrain, static_cast<float>(unit.x) / 65536, missile->y, height);
        return height;
    }
    float floor = view.flight.ground(view.terrain, unit);
    if (low > 0) { // over the deck of a building
        const float x = static_cast<float>(unit.x) / 65536, z = static_cast<float>(unit.y) / 65536;
        // A deck counts in full up to a height of 10 and not at all from 50, so a high flyer does
        // not jump as it crosses a building's edge.
        floor += low * groundOffset(*frame.world, x, z);
    }
    flyerFloors_[FlightSmoother::keyOf(unit)] =
        floor + hang(*frame.world, unit, static_cast<int>(unit.type), height);
    return height;
}

const ModelRenderer::Flyer* ModelRenderer::flyerOf(const game::Unit& unit) const {
    if (!(unit.flags & game::unit::Airborne)) return nullptr;
    const auto flyer = flyers_.find(FlightSmoother::keyOf(unit));
    return flyer != flyers_.end() && flyer->second.type == unit.type ? &flyer->second : nullptr;
}

// --- Cargo -------------------------------------------------------------------------------------------------

const game::Unit* ModelRenderer::carrierOf(const game::World& world, const game::Unit& unit) const {
    if ((unit.flags & game::unit::Flies) != game::unit::Carried || unit.side >= world.sides.size())
        return nullptr;
    // The link runs from the carrier to its cargo's slot, so finding it from the cargo means a
    // search through the side's units.
    for (const game::Unit& other : liveUnits(world.sides[unit.side]))
        if ((other.flags & game::unit::Flies) == game::unit::Flies && other.targetSlot == unit.slot &&
            library_->templates.unit(static_cast<int>(other.type)).kind == game::kind::Carryall)
            return &other;
    return nullptr;
}

// What a flyer carries or comes down to lift.
int ModelRenderer::cargoOf(const game::World& world, const game::Unit& unit) const {
    constexpr int kNone = 254; // set down, or none
    if (unit.side >= world.sides.size()) return -1;
    const game::Side& side = world.sides[unit.side];
    if (unit.flags & kBringsUnit) {
        // For such a flyer stillTicks serves as the index of its delivery; the modulo keeps it
        // inside the array.
        const int type = side.deliveries[unit.stillTicks % side.deliveries.size()].types[0];
        return type < kNone ? type : -1;
    }
    if (library_->templates.unit(static_cast<int>(unit.type)).kind != game::kind::Carryall ||
        unit.targetSlot >= side.units.size())
        return -1;
    const game::Unit& other = side.units[unit.targetSlot];
    // Both must have the bit. A unit still waiting for its airlift counts too, so moveFlyer knows
    // the distance before the two are joined.
    const bool carried = unit.flags & other.flags & game::unit::Carried;
    return other.inUse && (carried || other.state == game::UnitState::AwaitingAirlift)
               ? static_cast<int>(other.type)
               : -1;
}

// How much further the two models must be apart than the game's own rules place them, so that they almost
// touch. What stands out of the cargo, such as an antenna, may reach into its carrier.
float ModelRenderer::apart(int carrierType, int cargoType) const {
    constexpr float kGap = 3, kByRules = 10; // world pixels
    if (std::max(carrierType, cargoType) >= static_cast<int>(kUnitModels)) return 0;
    const int carrier = library_->unitModel[static_cast<std::size_t>(carrierType)],
              cargo = library_->unitModel[static_cast<std::size_t>(cargoType)];
    // Returned before anything is stored, so the distance is still worked out once both models are
    // there.
    if (!uploaded(carrier) || !uploaded(cargo)) return 0;
    const auto [known, fresh] = apart_.try_emplace(carrierType << 16 | cargoType);
    if (!fresh) return known->second;
    static const bool boxes = isSet("VYR_CARGO_HANG_BOX"), tallest = isSet("VYR_CARGO_HANG_MAXFIT");
    float distance =
        models_[static_cast<std::size_t>(cargo)].top - models_[static_cast<std::size_t>(carrier)].bottom;
    const RoofGrid &below = roofOf(cargo), &above = roofOf(carrier);
    // Offset between the grids in whole cells: at a `left` of 3, column 0 of the cargo lies under
    // column 3 of the carrier.
    const int left = static_cast<int>(std::lround((below.originX - above.originX) / RoofGrid::kCell)),
              far = static_cast<int>(std::lround((below.originZ - above.originZ) / RoofGrid::kCell));
    std::vector<float> distances;
    for (int row = std::max(0, -far); row < std::min(below.rows, above.rows - far); ++row)
        for (int column = std::max(0, -left); column < std::min(below.columns, above.columns - left);
             ++column) {
            const auto at = static_cast<std::size_t>(row * below.columns + column),
                       over = static_cast<std::size_t>((row + far) * above.columns + column + left);
            if (below.bottoms[at] < RoofGrid::kNone && above.bottoms[over] < RoofGrid::kNone)
                distances.push_back(below.heights[at] - above.bottoms[over]);
        }
    if (!distances.empty() && !boxes) {
        // Leaves out about the highest twentieth: of 41 distances the index is 40 * 95 / 100 = 38,
        // so two that are as large or larger are passed over. With `tallest` it is 40, the
        // largest.
        const auto most = distances.begin() +
                          static_cast<std::ptrdiff_t>((distances.size() - 1) * (tallest ? 100 : 95) / 100);
        std::ranges::nth_element(distances, most);
        distance = *most;
    }
    // A distance of 18 gives 18 + 3 - 10 = 11; one of 5 gives -2 and so 0. The result is kept for
    // this pair of types.
    return known->second = std::max(distance + kGap - kByRules, 0.0f);
}

// How much higher or lower a model is than the unit's height says. Cargo hangs below its carrier and stands
// on the ground when they land: then the carrier stays higher.
float ModelRenderer::hang(const game::World& world, const game::Unit& unit, int type, float height) const {
    static const bool off = isSet("VYR_CARGO_HANG_OFF");
    if (off) return 0;
    // Negative, as cargo goes down. It grows from 0 on the ground to the full distance at 30, and
    // is held to the height so that the cargo does not sink below its floor.
    const auto hangs = [&](int carrier) {
        return -std::min(height, apart(carrier, type) * smoothstep(clamp01(height / 30)));
    };
    if (type != static_cast<int>(unit.type)) return hangs(static_cast<int>(unit.type));
    // The carrier's share is the reverse: raised by the full `apart` up to a height of 10, by
    // nothing from 40.
    if (const Flyer* flyer = flyerOf(unit))
        return flyer->apart * (1 - smoothstep(clamp01((height - 10) / 30)));
    const game::Unit* carrier = carrierOf(world, unit);
    return carrier ? hangs(static_cast<int>(carrier->type)) : 0;
}

// --- Their place -------------------------------------------------------------------------------------------

// `facing` is in radians. Expects in `out` where the model would be without any of this.
void ModelRenderer::placeInAir(const Terrain& terrain, const game::World& world, const game::Unit& unit,
                               int type, float lift, float facing, Placed& out) const {
    const auto own = static_cast<int>(unit.type);
    if (const game::Unit* carrier = type != own ? &unit : carrierOf(world, unit)) {
        const auto carrierType = static_cast<int>(carrier->type);
        const float height = heightOf(*carrier);
        Placed above;
        if (!placeUnit(terrain, world, *carrier, carrierType, height, true, above)) return;
        // Cargo level minus carrier level, each with its hang: a lift of 40 with a hang of -11,
        // under a carrier at 50 with none, gives -21.
        const float below =
            lift + hang(world, unit, type, lift) - height - hang(world, *carrier, carrierType, height);
        // The shift stands on the right, so it runs along the carrier's own axes and the cargo
        // follows its lean.
        out.model = above.model * moved({0, below, 0});
        out.at = {out.model[12], out.model[13], out.model[14]};
        return;
    }
    const Flyer* flyer = flyerMotion ? flyerOf(unit) : nullptr;
    if (!flyer) return;
    const GpuModel& model =
        models_[static_cast<std::size_t>(library_->unitModel[static_cast<std::size_t>(type)])];
    const FlyerMotion::Pose pose = flyer->motion.pose(clock_);
    const Vec3 middle{0, (model.top + model.bottom) / 2, 0};
    // Read from the right: the middle goes to the origin, the model is pitched and rolled there,
    // moved back, turned and set in place. Without the two shifts it would lean about its own
    // origin.
    out.model = moved(out.at + Vec3{std::cos(facing) * pose.sway, pose.bob, std::sin(facing) * pose.sway}) *
                yawed(facing) * moved(middle) * rolled(pose.bank) * pitched(pose.pitch) * moved(middle * -1);
}

} // namespace vyr::render3d
