// The lamps of buildings at night.
#include "formats/data/names.h"
#include "formats/data/templates.h"
#include "game/world/world.h"
#include "render/battlefield/buildup.h"
#include "render/battlefield/footprint.h"
#include "render/battlefield/noise.h"
#include "render/battlefield/scene_lights.h"
#include "render/effects/effects.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace vyr::render {

namespace {

constexpr std::uint32_t kWarm = 0xFFC878, kPale = 0xFFE6B4, kFire = 0xFF7A26, kRed = 0xFF2010,
                        kAmber = 0xFFA22A, kGreen = 0x40FF60, kIce = 0x78D8FF;
constexpr double kTurn = 2 * std::numbers::pi;

} // namespace

// The template's class number decides first, and the name is searched only for classes the switch
// doesn't list. Walls and concrete end in the switch, so a word in their name can't give them
// lamps.
SceneLights::BuildingClass SceneLights::classOf(const formats::BuildingTemplate& building,
                                                std::string_view name) {
    if (building.maxHealth == 0) return BuildingClass::None;
    switch (building.buildingClass) {
    case game::buildingclass::Radar: return BuildingClass::Outpost;
    case game::buildingclass::ConstructionYard: return BuildingClass::Yard;
    case game::buildingclass::Refinery: return BuildingClass::Refinery;
    case game::buildingclass::Silo: return BuildingClass::Silo;
    case game::buildingclass::RepairPad: return BuildingClass::RepairPad;
    case game::buildingclass::LightFactory:
    case game::buildingclass::HeavyFactory: return BuildingClass::Factory;
    case game::buildingclass::Starport: return BuildingClass::Starport;
    case game::buildingclass::Turret: return BuildingClass::Turret;
    case game::buildingclass::Wall:
    case game::buildingclass::Concrete: return BuildingClass::None;
    default: break;
    }
    using namespace formats::names;
    static constexpr std::pair<std::string_view, BuildingClass> kWords[] = {
        {kBarracks, BuildingClass::Barracks},   {kPalace, BuildingClass::Palace},
        {kResearch, BuildingClass::Research},   {kWindTrap, BuildingClass::WindTrap},
        {kConstruction, BuildingClass::Yard},   {kFactory, BuildingClass::Factory},
        {kTurret, BuildingClass::Turret},       {kOutpost, BuildingClass::Outpost},
        {kRefinery, BuildingClass::Refinery},   {kStarport, BuildingClass::Starport},
        {kRepairPad, BuildingClass::RepairPad}, {kSilo, BuildingClass::Silo}};
    // The first word found wins, so the order of the table settles names that hold more than one.
    for (const auto& [word, kind] : kWords)
        if (name.contains(word)) return kind;
    return BuildingClass::None;
}

// Adds everything one building throws on the night scene. One still going up gets a single pool; a
// finished one gets the lamps at its anchors, then either lamps placed by kind or a glow as a
// whole.
void SceneLights::addBuilding(const game::Building& building, Art art) {
    const BuildingClass kind = buildingClass_[building.type];
    if (building.state == game::UnitState::Dead || (building.flags & game::building::Hidden) ||
        kind == BuildingClass::None)
        return;
    const formats::BuildingTemplate& traits = templates_.building(building.type);
    // An empty occupied mask falls back to the placement mask, so the area still has a size.
    const CellBox box = cellBox(traits.occupiedMask ? traits.occupiedMask : traits.placementMask);
    // World pixels, 32 to a cell: columns 0 to 2 of a building at cell 10 give x 320 and width 96.
    const SDL_FRect area{static_cast<float>((building.cellX + box.column0) * 32),
                         static_cast<float>((building.cellY + box.row0) * 32),
                         static_cast<float>((box.column1 - box.column0 + 1) * 32),
                         static_cast<float>((box.row1 - box.row0 + 1) * 32)};
    const float middle = area.x + area.w / 2;
    // Skipped only if the middle and two opposite corners are all hidden, so a partly seen
    // building keeps its light.
    if (hidden(middle, area.y + area.h / 2) && hidden(area.x, area.y) &&
        hidden(area.x + area.w, area.y + area.h))
        return;

    float level = night_;
    if (dropIn) {
        const float progress = dropIn->buildingDropIn(*world_, building.side, building.slot);
        // Negative progress means no drop-in is under way. Otherwise the light grows with the
        // finish of the pose, and at zero nothing is added.
        if (progress >= 0) level *= dropInPose(progress, false, 0).finish;
        if (level <= 0) return;
    }
    // The game's own pictures skip this branch through the -1 and keep their lamps.
    if (const float progress = art == Art::Game ? -1 : buildupProgress(templates_, building, 0);
        progress >= 0) {
        if (progress <= 0.02f || progress >= 0.98f) return;
        if (art == Art::Model) {
            // The light climbs with the work, from about 6 to 36 above the ground; halfway it is
            // at 21.
            pool({middle, area.y + 0.6f * area.h, 6 + 30 * progress}, 0.6f * std::max(area.w, area.h), kFire,
                 0.3f * level, 1.2f);
        } else {
            pool({middle, area.y + 0.7f * area.h, 14}, 0.45f * std::max(area.w, area.h), kWarm, 0.12f * level,
                 1);
        }
        return;
    }

    // Two levels from here on: lampLevel flickers when power is short, while welding, work lights
    // and launch flames use the steady one.
    float lampLevel = level;
    if (world_->sides[building.side].powerPercent <= 99) { // the lamps flicker
        const float phase = lampPhase((building.slot * 0x9E3779B1u) ^ (building.side * 0x85EBCA77u));
        lampLevel *= fraction(phase + clock_ / 0.23) < 0.7 ? 0.6f : 0.35f;
    }
    if (anchors_) addAnchorLamps(building, art, level, lampLevel);
    if (art == Art::Game || art == Art::ConsoleModel) {
        addOwnLamps(building, kind, area, lampLevel);
    } else {
        addGlow(building, kind, art, area, lampLevel);
    }
}

void SceneLights::addAnchorLamps(const game::Building& building, Art art, float level, float lampLevel) {
    // Every call refills scratch_, so the places of one role must be used up before the next is
    // asked for.
    const auto ask = [&](std::string_view role) {
        return anchors_->buildingAnchors(*world_, building.side, building.slot, role, scratch_) &&
               !scratch_.empty();
    };
    if (ask("fx_light")) {
        const bool own = art == Art::Game;
        for (const EffectAnchor& a : scratch_) {
            // The flare keeps at least a fifth of its strength, so the lamp itself stays visible
            // by day. The pool on the ground has no such floor and fades out.
            flare({a.x, a.y, a.height}, (own ? 6 : 4) * a.size, kWarm,
                  (own ? 0.9f : 0.6f) * std::max(0.2f, lampLevel), own ? 14 : 3);
            pool({a.x, a.y, std::max(6.0f, a.height / 2)}, 54 * a.size, kWarm, 0.5625f * lampLevel, 1.2f);
        }
    }
    WeldFlash flash;
    // ask() has to come first, as weldFlash() picks among as many places as it left in scratch_.
    if (ask("fx_weld") &&
        weldFlash(*world_, building, templates_, static_cast<int>(scratch_.size()), flash)) {
        const EffectAnchor& a = scratch_[flash.which];
        pool({a.x, a.y, std::max(4.0f, a.height)}, 64 * a.size * flash.size, 0xA8C8FF,
             0.85f * flash.intensity * level, 1.8f);
    }
    std::array<float, 16> levels{};
    if (ask("fx_work") &&
        workLamps(*world_, building, templates_, static_cast<int>(scratch_.size()), levels)) {
        for (std::size_t i = 0; i < std::min(scratch_.size(), levels.size()); ++i) {
            const EffectAnchor& a = scratch_[i];
            // Only the leading lamp lights the ground. The trace at 0.35 and the dim phase at 0.2
            // stay below the bar.
            if (levels[i] > 0.5f)
                pool({a.x, a.y, std::max(4.0f, a.height)}, 40 * a.size, 0xFFA030, 0.6f * levels[i] * level,
                     1.4f);
        }
    }
    float strength = 0, size = 1;
    if (ask("fx_launch") && launchFlame(*world_, building, templates_, strength, size)) {
        for (const EffectAnchor& a : scratch_)
            pool({a.x, a.y, std::max(8.0f, a.height)}, 110 * a.size * size, 0xFF7A20, 1.1f * strength * level,
                 2);
    }
}

// Buildings with pictures of their own light the ground as a whole.
void SceneLights::addGlow(const game::Building& building, BuildingClass kind, Art art, const SDL_FRect& area,
                          float lampLevel) {
    // addLanding() uses anchors_ without a test of its own, so the check belongs here.
    if (kind == BuildingClass::Starport && anchors_ &&
        !(art == Art::Pack && templates_.building(building.type).noPackLanding()))
        addLanding(building, art, area, lampLevel);
    const int blink = anchors_ ? anchors_->buildingGlowBlink(building.type) : 0;
    // 1.2 is the steady strength at full night, which brings that case to 1. A blinking building
    // can still go above it, up to 1.3. Low power is already in this value, so lampLevel isn't
    // applied again.
    const float glow =
        buildingGlow(*world_, templates_, building.side, building.slot, light_->night, clock_, false, blink) /
        1.2f;
    if (glow <= 0.01f) return;
    const float reach = 0.9f * std::max(area.w, area.h);
    const auto ground = [&](float height, float width, std::uint32_t colour, float strength, float softness) {
        pool({area.x + area.w / 2, area.y + 0.55f * area.h, height}, width, colour, strength * glow,
             softness);
    };
    switch (kind) {
    case BuildingClass::Refinery: ground(16, reach, kFire, 0.4375f, 1.1f); break;
    case BuildingClass::Research: ground(16, reach, kIce, 0.4375f, 1); break;
    case BuildingClass::WindTrap: ground(18, 1.2f * reach, kIce, 0.4f, 1.3f); break;
    // These two are left without a pool.
    case BuildingClass::Silo:
    case BuildingClass::Turret: break;
    default: ground(14, reach, kWarm, 0.275f, 0.8f);
    }
}

void SceneLights::addLanding(const game::Building& building, Art art, const SDL_FRect& area,
                             float lampLevel) {
    LandingLights landing;
    if (!anchors_->buildingAnchors(*world_, building.side, building.slot, "fx_landing", scratch_)) return;
    const int count = static_cast<int>(scratch_.size());
    // Returns false for zero places, which also keeps the share below from dividing by zero. The
    // number lit doesn't exceed the count, so the loop stays within scratch_.
    if (!starportLanding(*world_, building, templates_, clock_, count, landing)) return;
    for (int k = 0; k < landing.lit; ++k) {
        const EffectAnchor& a = scratch_[k];
        // Only the lamp lit last blinks while the row is still filling.
        const float own = k == landing.lit - 1 ? landing.newest : 1;
        // The last place is red, every third amber, the rest green: with 9 places, 8 is red and 2
        // and 5 are amber.
        flare({a.x, a.y, a.height}, 4.5f * a.size,
              k == count - 1 ? kRed
              : k % 3 == 2   ? kAmber
                             : kGreen,
              own * landing.level * 0.95f * std::max(0.35f, lampLevel), 3);
    }
    const float share = static_cast<float>(landing.lit) / static_cast<float>(count);
    // Brightens as the row fills, and goes dark with the lamps when they blink together.
    pool({area.x + area.w / 2, area.y + 0.55f * area.h, 14}, 0.9f * std::max(area.w, area.h), kGreen,
         lampLevel * (0.1f + 0.15f * share) * (art == Art::Model ? 1 : 0.5f) * landing.level * 1.25f, 1.6f);
}

// The lamps of the game's own pictures, by the kind of building. Places are parts of its area. On a model,
// what hangs above the ground moves to the nearest roof.
void SceneLights::addOwnLamps(const game::Building& building, BuildingClass kind, const SDL_FRect& area,
                              float level) {
    // Takes in slot, side and type, so that masts on different buildings don't blink in step.
    const float phase =
        lampPhase(((building.side * 131 + building.slot) * 0x9E3779B1u) ^ (building.type * 0x85EBCA77u));
    // Fractions above 1 are meant: 1.08 puts a light just in front of the building's lower edge.
    const auto at = [&](float a, float b, float height) {
        return Spot{area.x + a * area.w, area.y + b * area.h, height};
    };
    const auto onRoof = [&](float a, float b, float height) {
        Spot spot = at(a, b, height);
        // Heights up to 4 count as ground lights and keep their place.
        if (anchors_ && height > 4)
            anchors_->buildingSurface(*world_, building.side, building.slot, spot.x, spot.y, spot.height);
        return spot;
    };
    // Scaled by the plain level, so pools vanish by day, whereas lamps and masts below keep a
    // minimum.
    const auto ground = [&](float a, float b, float height, float reach, std::uint32_t colour, float strength,
                            float softness) {
        pool(at(a, b, height), reach, colour, strength * level, softness);
    };
    const auto lamp = [&](float a, float b, float height, float size, std::uint32_t colour, float strength) {
        flare(onRoof(a, b, height), size, colour, strength * std::max(0.2f, level));
    };
    // True for the first `part` of every `period`. The shift is a fraction of a cycle, not a time.
    const auto on = [&](double period, double part, double shift = 0) {
        return fraction(phase + shift + clock_ / period) < part;
    };
    const auto mast = [&](float a, float b, float height, float size, float strength) {
        flare(onRoof(a, b, height), size, kRed, strength * std::max(0.25f, level));
    };
    const auto wave = [&](double period) {
        return static_cast<float>(0.5 + 0.5 * std::sin(kTurn * (phase + clock_ / period)));
    };
    // A mirrored pair at a and 1 - a. Where the building has light anchors, addAnchorLamps() has
    // already drawn its lamps, and a second pair would double them.
    const auto frontLamps = [&](float a, float b, float height, float size, std::uint32_t colour,
                                float strength) {
        if (anchors_ &&
            anchors_->buildingAnchors(*world_, building.side, building.slot, "fx_light", scratch_) &&
            !scratch_.empty())
            return;
        lamp(a, b, height, size, colour, strength);
        lamp(1 - a, b, height, size, colour, strength);
    };
    switch (kind) {
    case BuildingClass::Yard:
        ground(0.5f, 1.02f, 12, 76, kPale, 0.625f, 1.4f);
        frontLamps(0.3f, 0.92f, 10, 6, kWarm, 0.85f);
        // The strength is the yes or no of on(), so the mast is either full or out.
        mast(0.82f, 0.25f, 36, 7, on(1.4, 0.5));
        break;
    case BuildingClass::Refinery:
        // Swings between about 0.56 and 0.71, a slow flicker of fire.
        ground(0.38f, 0.62f, 14, 68, kFire, (0.45f + 0.12f * wave(2.3)) * 1.25f, 1.3f);
        mast(0.88f, 0.2f, 34, 6, on(1.6, 0.5));
        lamp(0.6f, 1, 8, 5, kAmber, 0.8f);
        break;
    case BuildingClass::Barracks:
    case BuildingClass::Palace:
        ground(0.5f, 1.02f, 10, kind == BuildingClass::Palace ? 80 : 56, kWarm, 0.625f, 1.2f);
        frontLamps(0.35f, 0.94f, 9, 5.5f, kWarm, 0.8f);
        if (kind == BuildingClass::Palace) {
            mast(0.12f, 0.2f, 40, 6, on(1.8, 0.5));
            // Half a cycle behind the other mast, so the two take turns.
            mast(0.88f, 0.2f, 40, 6, on(1.8, 0.5, 0.5));
        }
        break;
    case BuildingClass::Factory:
        ground(0.5f, 1.08f, 14, 92, kPale, 0.6875f, 1.5f);
        frontLamps(0.18f, 0.96f, 14, 6, kPale, 0.85f);
        mast(0.85f, 0.22f, 34, 6, on(1.5, 0.5));
        break;
    case BuildingClass::Starport: {
        ground(0.5f, 0.55f, 16, 96, kPale, 0.4375f, 1.2f);
        // Values 0 to 9. At 6 lamps per clock unit a round takes about 1.7.
        const int running = static_cast<int>(std::fmod(6 * clock_, 10)); // a light that runs round the pad
        for (int k = 0; k < 10; ++k) {
            const auto angle = static_cast<float>(kTurn * k / 10);
            // Ten places on an ellipse, 36 degrees apart. Height 4 keeps them off the roof search.
            lamp(0.5f + 0.42f * std::cos(angle), 0.55f + 0.38f * std::sin(angle), 4, 5, kAmber,
                 k == running              ? 1
                 : k == (running + 9) % 10 ? 0.45f
                                           : 0.18f);
        }
        break;
    }
    case BuildingClass::Outpost:
        ground(0.5f, 1, 10, 52, kWarm, 0.5f, 1);
        // Drops to a quarter between blinks and doesn't go out.
        mast(0.5f, 0.3f, 38, 7, on(1.2, 0.35) ? 1 : 0.25f);
        lamp(0.25f, 0.85f, 10, 4.5f, kGreen, 0.7f);
        break;
    case BuildingClass::Research:
        ground(0.5f, 0.6f, 14, 64, kIce, (0.4f + 0.1f * wave(3)) * 1.25f, 1.1f);
        lamp(0.5f, 0.92f, 10, 6, kIce, 0.8f);
        break;
    case BuildingClass::RepairPad: {
        ground(0.5f, 0.55f, 8, 70, kGreen, 0.3125f, 1);
        static constexpr float kCorners[4][2] = {
            {0.12f, 0.15f}, {0.88f, 0.15f}, {0.12f, 0.92f}, {0.88f, 0.92f}};
        // Each corner is a quarter cycle from the next and on for half, so two of the four are
        // bright at any moment.
        for (int i = 0; i < 4; ++i)
            lamp(kCorners[i][0], kCorners[i][1], 4, 5, kGreen, on(1, 0.5, 0.25 * i) ? 1 : 0.35f);
        break;
    }
    case BuildingClass::Silo:
        ground(0.5f, 0.8f, 8, 34, kAmber, 0.3125f, 0.6f);
        lamp(0.5f, 0.8f, 16, 4.5f, kAmber, 0.7f);
        break;
    case BuildingClass::WindTrap:
        ground(0.5f, 0.75f, 12, 50, kIce, 0.4375f, 0.9f);
        lamp(0.5f, 0.75f, 20, 5, kIce, 0.7f);
        break;
    // A turret gets its mast light alone, with no pool on the ground.
    case BuildingClass::Turret: mast(0.5f, 0.5f, 18, 4.5f, on(2, 0.5) ? 1 : 0.4f); break;
    case BuildingClass::None: break;
    }
}

} // namespace vyr::render
