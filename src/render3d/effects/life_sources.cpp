/*
 * Turns the anchors on building models into a short list of sources for smoke, lamps, sparks and
 * the like, anew in each frame. collect first compares the units with those of the last tick to
 * find factories that one has just left, then walks the live buildings. Which anchors a model has
 * is cached as a bit mask per type, variant and damage, filled by probe when first needed.
 * Buildings in view then pass through addBuilding, which picks the effects by state, and addGroup,
 * which reads the anchors' positions. The caches outlive the frame and are dropped when the hook
 * changes or the ticks run backwards.
 */
#include "render3d/effects/life_sources.h"

#include "formats/data/names.h"
#include "formats/data/templates.h"
#include "game/world/world.h"
#include "render/battlefield/building_state.h"
#include "render3d/core/switches.h"
#include "render3d/core/view3d.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cmath>

namespace vyr::render3d {

namespace {

// The group limit is what the 8-bit index and count of a source can hold.
constexpr std::size_t kMostSources = 64, kMostInGroup = 255;
constexpr std::uint32_t kTicksApart = 20; // after a longer pause nothing is new

// The order must match kNames, as each value is both the bit in the mask and the index of the
// name. Ten bits are used, so a probed mask can never equal kUnknown.
enum Point : std::uint8_t { Smoke, Flue, Vent, Beacon, Glint, Snort, Roar, Brazier, Beam, Hornglow, kPoints };
constexpr std::array<std::string_view, kPoints> kNames{"fx_smoke", "fx_flue",    "fx_vent", "fx_beacon",
                                                       "fx_glint", "fx_snort",   "fx_roar", "fx_brazier",
                                                       "fx_beam",  "fx_hornglow"};

// True for every point when the mask is kUnknown, so callers must rule that out first.
bool has(std::uint16_t points, Point point) {
    return points >> point & 1;
}

bool logs() {
    static const bool result = isOne("VYR_LIFE_LOG");
    return result;
}

// By the house that the building's name tells.
std::uint8_t tintOf(std::string_view building) {
    using namespace formats::names;
    // The first match wins, so the order of the tests decides for a name that contains several of
    // these words.
    return building.contains(kBuildingPrefixes[1])                                                        ? 1
           : building.contains(kEmperor) || building.contains(kImperial) || building.contains(kKhemratis) ? 2
           : building.contains(kBuildingPrefixes[0])                                                      ? 3
                                                                                                          : 0;
}

} // namespace

std::span<const LifeSources::Source> LifeSources::collect(const game::World& world, const View3D& view,
                                                          float night) {
    sources_.clear();
    // The first call also gets here, because pointsFrom_ starts as null. That matters: points_
    // starts as zeros, which would read as models without anchors.
    if (pointsFrom_ != view.hook || world.ticks < tick_) {
        for (auto& model : points_) model.fill(kUnknown);
        pointsFrom_ = view.hook;
        unitsKnown_ = false;
    }
    tick_ = world.ticks;
    // Has to run before the loop, which looks up its result in ready_.
    watchUnits(world, view);

    for (const game::Side& side : world.sides)
        for (const game::Building& building : liveBuildings(side)) {
            if (sources_.size() == kMostSources) return sources_;
            // The test of the type also protects points_, which is indexed by it.
            if (building.inUse != 1 || building.type >= game::kBuildingTypes ||
                building.state == game::UnitState::Dead ||
                (building.flags & (game::building::BuildingUp | game::building::Selling)))
                continue;
            // A reference into the cache, so what probe writes shows up here at once. An empty
            // mask is probed again on ticks that divide by 32, in case the model has come since.
            std::uint16_t& points = pointsOf(view, building);
            // Models arrive late.
            if (points == kUnknown || (points == 0 && world.ticks % 32 == 0)) probe(world, view, building);
            // Of 400 health, 199 is damaged and 200 is not. The 64-bit product cannot overflow. A
            // damaged building goes on even with an empty mask, because its sparks are not part of
            // the mask.
            const bool damaged = 2 * std::int64_t{building.health} < world.templateOf(building).maxHealth;
            if (points == kUnknown || (points == 0 && !damaged)) continue;

            const View3D::Footprint place = view.footprint(building);
            const float x = place.centreX(), z = place.centreY();
            // Half the diagonal of the footprint plus the model's height, so a building whose
            // centre is off screen still counts while its edge or roof may show.
            const float reach = std::hypot(place.width(), place.depth()) / 2 +
                                view.hook->buildingModelHeight(static_cast<int>(building.type));
            if (view.pointHidden(x, z) || !view.camera.sees({x, view.terrain.height(x, z), z}, reach, 300))
                continue;
            // Stays the same from frame to frame for one building. The creation tick changes it
            // when another building takes over the slot.
            const std::uint32_t key = building.side << 26 ^ building.slot << 12 ^
                                      static_cast<std::uint32_t>(building.creationTick) * 0x9E3779B1u;
            const bool ready = std::ranges::any_of(ready_, [&](const Factory& factory) {
                return factory.side == building.side && factory.slot == building.slot;
            });
            addBuilding({world, view, building, key, ready}, points, night);
        }
    return sources_;
}

// --- Units that leave their factory ------------------------------------------------------------------------

void LifeSources::watchUnits(const game::World& world, const View3D& view) {
    // Cleared even when the tick has not moved, so a factory counts as ready in a single call and
    // not again in further frames of the same tick.
    ready_.clear();
    if (unitsKnown_ && unitsTick_ == world.ticks) return;
    // After the first look or a long gap the list is brought up to date without reporting anyone;
    // otherwise every unit would seem to have just left a factory. collect resets unitsKnown_ when
    // time runs back, so the difference does not wrap.
    const bool compares = unitsKnown_ && world.ticks - unitsTick_ <= kTicksApart;
    unitsKnown_ = true;
    unitsTick_ = world.ticks;
    for (const game::Side& side : world.sides) {
        auto& seen = unitsSeen_[static_cast<std::size_t>(side.index)];
        // Slots that are new start at 0, so a unit in one of them counts as having appeared.
        seen.resize(side.units.size());
        for (std::size_t slot = 0; slot < seen.size(); ++slot) {
            const game::Unit& unit = side.units[slot];
            const auto now =
                static_cast<std::uint8_t>(unit.inUse && unit.type < game::kUnitTypes ? unit.type + 1 : 0);
            if (seen[slot] == now) continue;
            // Stored before the flags are tested: a unit that first appears in the air or carried
            // is not reported later when it lands.
            seen[slot] = now;
            constexpr std::uint32_t kElsewhere =
                game::unit::Airborne | game::unit::Carried | game::unit::Hidden;
            if (compares && now && !(unit.flags & kElsewhere)) noteReady(world, view, unit);
        }
    }
}

// Credits the unit to the first building that fits and stops there, so one unit sets off one
// factory at most.
void LifeSources::noteReady(const game::World& world, const View3D& view, const game::Unit& unit) {
    const int builtAt = view.templates.unit(static_cast<int>(unit.type)).builtAt;
    for (const game::Building& building : liveBuildings(world.sides[unit.side])) {
        if (building.type >= game::kBuildingTypes) continue;
        const std::uint16_t points = pointsOf(view, building);
        const View3D::Footprint place = view.footprint(building);
        // The unit must stand on the footprint or within one cell of it. A building at cell 10
        // with 3 columns accepts cells 9 to 13. A negative builtAt accepts any group.
        if (points == kUnknown || !(has(points, Snort) || has(points, Roar)) ||
            (builtAt >= 0 && world.templateOf(building).group != builtAt) ||
            building.cellX > unit.cellX + 1 || building.cellX + place.columns < unit.cellX ||
            building.cellY > unit.cellY + 1 || building.cellY + place.rows < unit.cellY)
            continue;
        ready_.push_back({building.side, building.slot});
        if (logs())
            SDL_Log("life: unit ready: side %u building %u (type %u) unit %u (type %u) tick %u",
                    building.side, building.slot, building.type, unit.slot, unit.type, world.ticks);
        return;
    }
}

// --- Points of a building ----------------------------------------------------------------------------------

std::uint16_t& LifeSources::pointsOf(const View3D& view, const game::Building& building) {
    // Rows 0 and 1 are the whole model's variants, 2 and 3 the damaged ones. The caller must have
    // checked the type.
    const bool damaged =
        render::isDamaged(building, view.templates.building(static_cast<int>(building.type)));
    return points_[(damaged ? 2 : 0) + view.hook->buildingModelVariant(building)][building.type];
}

void LifeSources::probe(const game::World& world, const View3D& view, const game::Building& building) {
    // Leaves the mask unknown, so the next frame asks again.
    if (!view.hook->hasBuildingModel(static_cast<int>(building.type))) return;
    std::uint16_t& points = pointsOf(view, building);
    points = 0;
    // Here only the answer counts; the anchors themselves are overwritten by the next name.
    for (std::size_t i = 0; i < kNames.size(); ++i)
        if (view.hook->buildingAnchors(world, view.terrain, static_cast<int>(building.side),
                                       static_cast<int>(building.slot), kNames[i], anchors_))
            points = static_cast<std::uint16_t>(points | 1 << i);
}

void LifeSources::addBuilding(const Site& site, std::uint16_t points, float night) {
    const formats::BuildingTemplate& traits = site.world.templateOf(site.building);
    // A template without health counts as whole, which avoids a division by zero.
    const float health =
        traits.maxHealth
            ? std::clamp(static_cast<float>(site.building.health) / static_cast<float>(traits.maxHealth),
                         0.0f, 1.0f)
            : 1;
    const bool damaged = 2 * std::int64_t{site.building.health} < traits.maxHealth,
               makesPower = traits.power < 0;

    // Power plants smoke all the time, others while they produce. Smoke falls from full size to
    // half as the health goes to zero.
    if (makesPower || (site.building.flags & game::building::Producing)) {
        const float scale = 0.5f + 0.5f * health;
        const Kind smoke = makesPower ? Kind::Steam : Kind::Flue;
        // The flue is a fallback for models without a smoke point, and refineries do not use it.
        if (has(points, Smoke))
            addEach(site, kNames[Smoke], smoke, 1, scale);
        else if (has(points, Flue) && traits.buildingClass != game::buildingclass::Refinery)
            addEach(site, kNames[Flue], smoke, 2, scale);
        if (has(points, Vent)) addEach(site, kNames[Vent], Kind::Vent, 3, scale);
    }
    if (has(points, Beacon)) addEach(site, kNames[Beacon], Kind::Beacon, 4, 1);
    if (has(points, Glint) && !damaged)
        addGroup(site, kNames[Glint],
                 {.kind = Kind::Glint,
                  .tint = tintOf(site.view.templates.buildingName(static_cast<int>(site.building.type)))},
                 5);
    // The beam starts at night 0.35 and is full at 0.8; 0.575 gives half strength.
    const float burning = damaged ? 0.6f : 1, beam = std::clamp((night - 0.35f) / 0.45f, 0.0f, 1.0f);
    if (has(points, Snort)) addGroup(site, kNames[Snort], {.kind = Kind::Snort, .ready = site.ready}, 6);
    if (has(points, Roar)) addGroup(site, kNames[Roar], {.kind = Kind::Roar, .ready = site.ready}, 7);
    if (has(points, Brazier)) addGroup(site, kNames[Brazier], {.scale = burning, .kind = Kind::Brazier}, 8);
    if (has(points, Beam) && beam > 0.02f)
        addGroup(site, kNames[Beam], {.kind = Kind::Beam, .strength = beam}, 9);
    if (has(points, Hornglow))
        addGroup(site, kNames[Hornglow], {.scale = burning, .kind = Kind::Hornglow}, 10);
    // No mask bit tells of these anchors, so the hook is asked directly, and a model without them
    // adds nothing.
    if (damaged) addGroup(site, "fx_spark", {.kind = Kind::Spark}, 11);
}

// The last argument but one must differ between the calls in addBuilding, since it keeps the keys
// of one building's effects apart.
void LifeSources::addEach(const Site& site, std::string_view name, Kind kind, std::uint32_t tag,
                          float scale) {
    const std::size_t first = sources_.size();
    addGroup(site, name, {.scale = scale, .kind = kind}, tag);
    for (std::size_t i = first; i < sources_.size(); ++i) {
        Source& source = sources_[i];
        // The index fits in the six bits below the tag, because no more than 64 sources exist. So
        // each anchor gets its own key, and then passes as a group of one.
        source.key ^= source.index;
        source.index = 0;
        source.count = 1;
    }
}

void LifeSources::addGroup(const Site& site, std::string_view name, Source like, std::uint32_t tag) {
    const Terrain& terrain = site.view.terrain;
    site.view.hook->buildingAnchors(site.world, terrain, static_cast<int>(site.building.side),
                                    static_cast<int>(site.building.slot), name, anchors_);
    const std::size_t count = std::min(anchors_.size(), kMostInGroup);
    // Stops when the list is full, but count still tells the size of the whole group.
    for (std::size_t i = 0; i < count && sources_.size() < kMostSources; ++i) {
        const auto& [at, size, direction] = anchors_[i];
        Source& source = sources_.emplace_back(like);
        source.x = at.x;
        source.z = at.z;
        // Stored above the ground, not as a world height.
        source.height = at.y - terrain.height(at.x, at.z);
        source.scale = size * like.scale;
        source.key = tag << 6 ^ site.key;
        source.index = static_cast<std::uint8_t>(i);
        source.count = static_cast<std::uint8_t>(count);
        source.dirX = direction.x;
        source.dirZ = direction.z;
        source.dirY = direction.y;
    }
}

} // namespace vyr::render3d
