// Stands in for a person who knows the game: builds a base, earns money, defends what is his, gathers an
// army, and hunts down the enemy. He acts through orders alone, as the panels and the mouse do, and the same
// mission always gets the same orders.
#pragma once

#include "game/world/world.h"

#include <vector>

namespace vyr::platform {

class Commander {
public:
    explicit Commander(game::World& played);

    void play(); // before each tick

private:
    void build();
    void train();
    void lead();
    void look();
    bool place(int type);
    int count(int buildingClass) const;
    int money() const { return world.credits(me); }
    void attackMove(const game::Unit& unit, game::PathPoint to);
    void storm(const game::Unit& unit);
    bool strikes(const game::Unit& unit) const;
    game::PathPoint passableNear(game::PathPoint at) const;

    game::World& world;
    int me;
    game::Side& side;
    game::PathPoint home{}, front{}; // the base, and where the army gathers before it
    game::PathPoint outpost{};       // where it gathers again before the enemy's base
    int savings = 0;                 // the mission asks for this much money
    enum { Gathering, Marching, Storming } phase = Gathering;
    game::u32 marchingSince = 0;
    int launched = 0;              // what the strike was worth
    int failures = 0;              // each makes him wait for a larger army
    std::vector<game::u32> strike; // the units that have set out
    std::vector<const game::Unit*> army;
    int strength = 0, resistance = 0; // what army and enemies are worth
};

// Gives up all he has: sells the base and sends everybody into the enemy's.
void squander(game::World& world);

} // namespace vyr::platform
