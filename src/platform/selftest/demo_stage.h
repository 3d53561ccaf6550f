// What the demo scenes share. A scene is a function that is called before every tick of a game: it puts
// things on the battlefield in the first ticks and gives orders later on. Its static variables hold what it
// has put there; they outlive the game, so they are looked up anew before use.
#pragma once

#include "formats/data/scene_names.h"
#include "game/world/world.h"
#include "platform/base/environment.h"

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>

namespace vyr::platform {

namespace names = formats::names::scene;

// How World::addBuilding is asked for a building.
struct BuildingKind {
    bool initial, noFreeHarvester, keepYardStill;
};
inline constexpr BuildingKind kOnConcrete{true, true, false}, kOnBareGround{false, true, false},
    kStandingStill{false, true, true};

struct DemoStage {
    game::World& world;
    int px, py; // the scene's middle in world pixels
    int side;   // the player's
    int fx = px / 32, fy = py / 32;
    int t = static_cast<int>(world.ticks);

    bool every(int period, int phase = 0) const { return t % period == phase; }

    // Types by their names; -1: none.
    int building(std::string_view name) const;
    int unit(std::string_view name) const;
    int lastUnit(std::string_view name) const; // of several with one name
    int weapon(std::string_view name) const;
    int explosion(std::string_view name) const;
    // A house's own building; the emperor borrows what he has none of.
    int houseBuilding(std::string_view house, std::string_view name) const;
    int cellsWide(int buildingType) const;
    int cellsHigh(int buildingType) const;

    // Each returns the new object's slot or -1. "add" takes the cell as it is, "place" looks for a free one.
    int addUnit(int owner, int type, int x, int y) const;
    int addUnit(int owner, std::string_view name, int x, int y) const {
        return addUnit(owner, unit(name), x, y);
    }
    int addBuilding(int owner, int type, int x, int y, BuildingKind kind) const;
    int addBuilding(int owner, std::string_view name, int x, int y, BuildingKind kind) const {
        return addBuilding(owner, building(name), x, y, kind);
    }
    int placeUnit(int owner, std::string_view name, int x, int y) const;
    int placeBuilding(int owner, int type, int x, int y, BuildingKind kind) const;
    int placeBuilding(int owner, std::string_view name, int x, int y, BuildingKind kind) const {
        return placeBuilding(owner, building(name), x, y, kind);
    }
    void addSlab(int type, int x, int y) const; // two by two cells of concrete
    void placeCrate(int x, int y, int amount, game::CrateType type) const;

    // Null when the slot holds none, or a dying one.
    game::Unit* living(int owner, int slot) const;
    game::Building* standing(int owner, int slot) const;
    void destroyUnit(int owner, int slot) const;
    void destroyBuilding(int owner, int slot) const;
    void setHealth(auto& object, int percent) const { // a unit's or a building's
        object.health = std::max(percent * static_cast<int>(world.templateOf(object).maxHealth) / 100, 1);
    }
    // Sets the buildings' health to VYR_VFX_DEMO_HEALTH: "30", or "30:REFINERY" for those with this in their
    // names.
    void applyHealthWish(int owner) const;
    // A hit as if a shot had landed there.
    void hit(int x, int y, std::string_view weaponName, int attacker) const;
    // A shot without a shooter.
    void shoot(int owner, std::string_view weaponName, int fromX, int fromY, int toX, int toY,
               int delay = 0) const;
    void cycleSpice() const; // a silo shows empty, a third, two thirds and full in turn

    int activeEnemy() const; // in play; -1: none
    int enemyWithBase() const;
    // A side without anything of its own, kept in `other` once it is found. False: there is none yet.
    bool findFreeSide(int& other) const;
    void makeHostile(int from, int to) const { world.alliance[at(from)][at(to)] = 1; }
    void makeEnemies(int a, int b) const {
        makeHostile(a, b);
        makeHostile(b, a);
    }
    static std::size_t at(int index) { return static_cast<std::size_t>(index); }
};

// The variables of the scenes.
std::string demoSetting(SwitchName name);
std::string demoSettingOr(SwitchName name, std::string_view usual); // when unset or empty
int demoNumber(SwitchName name, int usual = 0);
bool demoLogs();
std::optional<std::pair<int, int>> demoCell(SwitchName name); // "12,9"

struct DemoScene {
    std::string_view name;
    void (*play)(const DemoStage& stage);
};
std::span<const DemoScene> baseScenes();
std::span<const DemoScene> unitScenes();
std::span<const DemoScene> combatScenes();
void playFiringRange(const DemoStage& stage);

} // namespace vyr::platform
