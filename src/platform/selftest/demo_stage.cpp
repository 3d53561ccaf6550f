/*
 * Runs the visual demos: on each call vfxDemoTick settles where the scene is, wraps the world in a
 * new DemoStage and plays the one scene named by a setting, or the firing range if none matches. A
 * stage holds no memory from tick to tick, so scenes keep slot numbers in their own static
 * variables. The stage turns names into type numbers, places things and acts on them. Lookups
 * report failure as -1, and the calls that take such a type or slot mostly ignore it, so a missing
 * name leaves a gap in the scene instead of stopping it.
 */
#include "platform/selftest/demo_stage.h"

#include "platform/selftest/demo_world.h"
#include "platform/selftest/selftest.h"
#include "switches/switches.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>

namespace vyr::platform {

using game::World;
namespace cell = game::cell;

// --- Settings ----------------------------------------------------------------------------------------------

std::string demoSetting(SwitchName name) {
    return environment(name);
}

std::string demoSettingOr(SwitchName name, std::string_view usual) {
    const std::string value = demoSetting(name);
    return value.empty() ? std::string(usual) : value;
}

// The usual value counts only if the switch is not set. Text without a leading number gives 0, and
// anything after the number is ignored, so "40:Trap" reads as 40.
int demoNumber(SwitchName name, int usual) {
    const char* value = switchValue(name);
    return value ? static_cast<int>(std::strtol(value, nullptr, 10)) : usual;
}

bool demoLogs() {
    return switchValue("VYR_VFX_DEMO_LOG") != nullptr;
}

std::optional<std::pair<int, int>> demoCell(SwitchName name) {
    int x = 0, y = 0;
    // Both numbers and the comma are needed: "12,7" gives a cell, while "12" or "12 7" gives none.
    if (std::sscanf(demoSetting(name).c_str(), "%d,%d", &x, &y) != 2) return std::nullopt;
    return std::pair{x, y};
}

// --- Types -------------------------------------------------------------------------------------------------

int DemoStage::building(std::string_view name) const {
    return demoBuildingType(world, name);
}

int DemoStage::unit(std::string_view name) const {
    return demoUnitType(world, name);
}

// Searches from the end, so if several types share a name, this returns the one with the highest
// number.
int DemoStage::lastUnit(std::string_view name) const {
    for (int type = world.unitTypeCount() - 1; type >= 0; --type)
        if (world.templates().unitName(type) == name) return type;
    return -1;
}

int DemoStage::weapon(std::string_view name) const {
    for (int type = 0; type < 64; ++type)
        if (world.templates().weaponName(type) == name) return type;
    return -1;
}

int DemoStage::explosion(std::string_view name) const {
    const auto& all = world.templates().explosionNames;
    const auto found = std::ranges::find(all, name);
    // The position in the list of names is the type number that addExplosion takes.
    return found == all.end() ? -1 : static_cast<int>(found - all.begin());
}

// Joins house and name with a space to find the building. If the Imperial house has none of its
// own, Morvaskar's is taken; other houses get -1.
int DemoStage::houseBuilding(std::string_view house, std::string_view name) const {
    const auto named = [&](std::string_view first) {
        return building(std::string(first) + " " + std::string(name));
    };
    const int type = named(house);
    return type < 0 && house == names::kImperial ? named(names::kMorvaskar) : type;
}

// Tiles are 32 pixels wide, and a part of a tile is dropped: 96 pixels make 3, while 16 would make
// 0 and are raised to 1. Every building thus covers at least one tile.
int DemoStage::cellsWide(int buildingType) const {
    return std::max(world.buildingTemplate(buildingType).pixelWidth / 32, 1);
}

int DemoStage::cellsHigh(int buildingType) const {
    return std::max(world.buildingTemplate(buildingType).pixelHeight / 32, 1);
}

// --- Putting things there ----------------------------------------------------------------------------------

int DemoStage::addUnit(int owner, int type, int x, int y) const {
    // An unknown type or a tile off the map gives -1 without reaching the world, so scenes may
    // pass on the result of a failed lookup.
    return type < 0 || !world.onMap(x, y) ? -1 : world.addUnit(owner, type, x, y, x, y, 0, 0);
}

int DemoStage::addBuilding(int owner, int type, int x, int y, BuildingKind kind) const {
    // The type is tested first because the size comes from its template. The first and last tile
    // are enough to check the whole rectangle: a 3 by 2 building at 10,10 needs 10,10 and 12,11 on
    // the map.
    if (type < 0 || !world.onMap(x, y) || !world.onMap(x + cellsWide(type) - 1, y + cellsHigh(type) - 1))
        return -1;
    return world.addBuilding(owner, type, x, y, kind.initial, kind.noFreeHarvester, kind.keepYardStill);
}

int DemoStage::placeUnit(int owner, std::string_view name, int x, int y) const {
    return demoAddUnit(world, owner, unit(name), x, y);
}

int DemoStage::placeBuilding(int owner, int type, int x, int y, BuildingKind kind) const {
    return demoAddBuilding(world, owner, type, x, y, kind.initial, kind.noFreeHarvester, kind.keepYardStill);
}

void DemoStage::addSlab(int type, int x, int y) const {
    if (type >= 0) world.addConcrete(0, type, x, y, 0x33);
}

// Tries twelve tiles, four to a row and three rows down, and takes the first with sand that has no
// spice, crate or occupant. The seventh try is x + 2, y + 1. If none fits, no crate is placed and
// the caller is not told.
void DemoStage::placeCrate(int x, int y, int amount, game::CrateType type) const {
    for (int i = 0; i < 12; ++i) {
        const int atX = x + i % 4, atY = y + i / 4;
        const game::Cell* ground = world.cellAt(atX, atY);
        if (!ground ||
            (ground->flags & (cell::Spice | cell::Sand | cell::Crate | cell::Occupied)) != cell::Sand)
            continue;
        const int kind = static_cast<int>(type);
        world.placeCrate(atX, atY, static_cast<game::u32>(amount), kind, kind - 3, 5);
        return;
    }
}

// --- What happens to them ----------------------------------------------------------------------------------

game::Unit* DemoStage::living(int owner, int slot) const {
    // A slot can still hold a unit that has died, so its state is checked too. Negative slots give
    // null, which lets callers pass on a failed placement unchecked.
    game::Unit* found = slot < 0 ? nullptr : world.unit(owner, slot);
    return found && found->state != game::UnitState::Dead ? found : nullptr;
}

game::Building* DemoStage::standing(int owner, int slot) const {
    return slot < 0 ? nullptr : world.building(owner, slot);
}

void DemoStage::destroyUnit(int owner, int slot) const {
    if (game::Unit* found = living(owner, slot)) world.destroyUnit(*found);
}

void DemoStage::destroyBuilding(int owner, int slot) const {
    if (game::Building* found = standing(owner, slot)) world.destroyBuilding(*found, false);
}

// The setting is a percentage, optionally followed by a colon and part of a building name:
// "40:Trap" sets only buildings with Trap in their name to 40 percent. Values above 100 are
// capped, and 0 or less changes nothing.
void DemoStage::applyHealthWish(int owner) const {
    const int percent = std::min(demoNumber("VYR_VFX_DEMO_HEALTH"), 100);
    if (percent <= 0) return;
    const std::string wish = demoSetting("VYR_VFX_DEMO_HEALTH");
    // Without a colon the part is empty, and as every name contains an empty string, all the
    // side's buildings are set.
    const std::string part = wish.contains(':') ? wish.substr(wish.find(':') + 1) : "";
    for (game::Building& each : liveBuildings(world.sides[at(owner)]))
        if (world.templates().buildingName(static_cast<int>(each.type)).contains(part))
            setHealth(each, percent);
}

void DemoStage::hit(int x, int y, std::string_view weaponName, int attacker) const {
    if (const int type = weapon(weaponName); type >= 0) world.damageTiles(x, y, 0, type, attacker, -1, false);
}

// Takes pixel positions, not tiles, and needs no unit to fire the shot. An unknown weapon fires
// nothing.
void DemoStage::shoot(int owner, std::string_view weaponName, int fromX, int fromY, int toX, int toY,
                      int delay) const {
    if (const int type = weapon(weaponName); type >= 0)
        world.addBullet(owner, type, delay, -1, fromX, fromY, toX, toY, -1, -1);
}

void DemoStage::cycleSpice() const {
    game::Side& own = world.sides[at(side)];
    // Steps the store through empty, one third, two thirds and full. The product is formed before
    // the division, so with a storage of 1000 the steps are 0, 333, 666 and 1000.
    if (every(100)) own.spice = t / 100 % 4 * own.storage / 3;
}

// --- Opponents ---------------------------------------------------------------------------------------------

int DemoStage::activeEnemy() const {
    for (int other = 0; other < game::kSides; ++other)
        if (other != side && world.hostile(side, other) && world.sides[at(other)].present) return other;
    return -1;
}

int DemoStage::enemyWithBase() const {
    for (int other = 0; other < game::kSides; ++other)
        if (other != side && world.hostile(side, other) && world.sides[at(other)].present &&
            world.sides[at(other)].first(game::SlotKind::Building) >= 0)
            return other;
    return -1;
}

// Looks for a side with no buildings or units, leaving out the stage's own side and the next one,
// which scenes use as the attacker. It searches only while other is negative, so the caller must
// start with -1 and keep the variable, or the side would be rejected once it owns something.
bool DemoStage::findFreeSide(int& other) const {
    for (int each = 0; each < game::kSides && other < 0; ++each) {
        const game::Side& owner = world.sides[at(each)];
        if (each != side && each != (side + 1) % game::kSides && owner.first(game::SlotKind::Building) < 0 &&
            owner.first(game::SlotKind::Unit) < 0)
            other = each;
    }
    if (other >= 0) world.sides[at(other)].present = true; // else it could own nothing
    return other >= 0;
}

// --- The scenes' common beginning --------------------------------------------------------------------------

namespace {

// Prints one letter per tile, with the last digit of each column on top and the row number at the
// left, then each building type's footprint mask in hex. The first matching flag decides the
// letter, so buildable ground shows as b whatever else is set.
void printMap(const World& world) {
    std::printf("map %d x %d (rows: y, columns: x)\n     ", world.width, world.height);
    for (int x = 0; x < world.width; ++x) std::putchar('0' + x % 10);
    std::putchar('\n');
    for (int y = 0; y < world.height; ++y) {
        std::printf("%3d  ", y);
        for (int x = 0; x < world.width; ++x) {
            const game::u32 flags = world.cellAt(x, y)->flags;
            char letter = '#';
            if (flags & cell::Buildable)
                letter = 'b';
            else if (flags & cell::Spice)
                letter = '~';
            else if (flags & cell::Sand)
                letter = 's';
            else if (flags & cell::VehiclesPass)
                letter = 'r';
            else if (flags & cell::InfantryPasses)
                letter = 'i';
            // Occupied or walled tiles turn to upper case, so s becomes S. '#' has no upper case
            // and becomes '@', and spice keeps its '~', so things on it do not show.
            if (flags & (cell::Occupied | cell::Wall)) {
                if (letter == '#')
                    letter = '@';
                else if (letter != '~')
                    letter = static_cast<char>(letter - 'a' + 'A');
            }
            std::putchar(letter);
        }
        std::putchar('\n');
    }
    for (int type = 0; type < world.buildingTypeCount(); ++type)
        std::printf("footprint %04x %s\n", world.buildingTemplate(type).placementMask & 0xffff,
                    std::string(world.templates().buildingName(type)).c_str());
    std::fflush(stdout);
}

// Room for a whole base, as near as possible to the map's middle.
std::optional<std::pair<int, int>> findBaseSite(const World& world) {
    // The block reaches from 6 left to 4 right and from 5 up to 3 down, 11 by 9 tiles. Each must
    // be buildable and unoccupied.
    const auto free = [&](int x, int y) {
        for (int atY = y - 5; atY <= y + 3; ++atY)
            for (int atX = x - 6; atX <= x + 4; ++atX)
                if ((world.cellAt(atX, atY)->flags & (cell::Buildable | cell::Occupied)) != cell::Buildable)
                    return false;
        return true;
    };
    std::optional<std::pair<int, int>> best;
    int nearest = 0;
    // The limits keep the whole block at least one tile inside the edge: x = 7 reaches back to
    // column 1, and y = height - 5 down to row height - 2. That is why cellAt can be used here
    // without a null check.
    for (int y = 6; y <= world.height - 5; ++y)
        for (int x = 7; x <= world.width - 6; ++x) {
            const int dx = x - world.width / 2, dy = y - world.height / 2, distance = dx * dx + dy * dy;
            // Squared distances are enough for comparing. The cheap distance test comes before the
            // 99 tiles of free, and among equally near places the first one scanned stays.
            if ((best && distance >= nearest) || !free(x, y)) continue;
            best = std::pair{x, y};
            nearest = distance;
        }
    return best;
}

std::optional<std::pair<int, int>> wishedSite(const World& world) {
    if (demoSetting("VYR_VFX_DEMO_SITE") != "auto") return demoCell("VYR_VFX_DEMO_SITE");
    // Searched once, on the first call, and then kept. The base built there occupies its tiles, so
    // a new search would pick another place on the next tick.
    static const auto site = [&] {
        const auto found = findBaseSite(world);
        const auto [x, y] = found.value_or(std::pair{0, 0});
        SDL_Log("base demo: auto site %s %d,%d (barracks at %d,%d)", found ? "found at" : "NOT found, using",
                x, y, x + 2, y - 4);
        return found;
    }();
    return site;
}

} // namespace

void vfxDemoTick(World& world, int px, int py) {
    if (world.ticks == 1 && switchValue("VYR_VFX_DEMO_DUMP")) printMap(world);
    // A site from the settings replaces the point passed in. It is in tiles and the stage works in
    // pixels, hence the factor of 32; without a site px and py stay as given.
    if (const auto site = wishedSite(world))
        std::tie(px, py) = std::pair{site->first * 32, site->second * 32};

    const DemoStage stage{.world = world, .px = px, .py = py, .side = world.localSide};
    const std::string wanted = environment("VYR_VFX_DEMO");
    // The first scene with the wanted name is played and ends the call, so if a name occurred
    // twice, the base scenes would win over unit scenes, and those over combat scenes.
    for (const auto scenes : {baseScenes(), unitScenes(), combatScenes()})
        for (const DemoScene& scene : scenes)
            if (scene.name == wanted) return scene.play(stage);
    playFiringRange(stage);
}

} // namespace vyr::platform
