/*
 * Advances the simulation by one tick in a fixed sequence: sounds, old shots and rules first, then
 * computer sides, waiting orders, objects and economy. modelUpdate() builds the unit grid, updates
 * the objects side by side while it is valid, and clears it at the end. An update that returns
 * false has its object freed at once.
 */
#include "game/world/world.h"

#include <algorithm>

namespace vyr::game {

// The order of these steps, and of the random draws within them, is what keeps two worlds identical.
void World::tick() {
    ++ticks;

    sounds.clear();
    std::swap(sounds, uiSounds);
    // A shot of tick 100 with delay 5 is kept through tick 121 and dropped in tick 122.
    std::erase_if(shots, [this](const ShotEvent& shot) {
        return shot.tick + static_cast<u32>(shot.delay) + 16 < ticks;
    });
    if (mpRules) applyMpRules();
    if (missionTimer != -1) --missionTimer;

    for (int side = 0; side < kSides; ++side) {
        if (aiActive(side)) aiUpdate(side);
    }
    checkEvents();
    uncloakRemainingStealthUnit();
    updateCrates();
    autoPickSpecialWeapons();
    updateScreenShake();

    // Orders appended from here on wait for the next tick.
    std::vector<Order> orders;
    std::swap(orders, pending);
    if (modernMovement) modernIndexVehicles();
    for (const Order& order : orders) processOrder(order);

    updateCheats();
    updateRally();
    modelUpdate();
    updateBuildingRepair();
    updatePower();
    updateStorage();
    revealUnitsSlice();
    updateProduction();

    // One side has its turn per tick, so a given side is served every eighth tick; an absent
    // side's turn passes unused.
    if (Side& side = sides[ticks & 7]; side.present) {
        updatePickupQueue(side);
        updateStarport(side);
        updateDeliveries(side);
    }
    setDeadOrder();
    updateGameEnd();
    updateParticles();
}

void World::modelUpdate() {
    u32 fastest = 0;
    // The high 16 bits of a speed are whole pixels; the cap of 1000 keeps the grid's margin at
    // 2040 or less.
    for (int type = 0; type < kUnitTypes; ++type) fastest = std::max(fastest, unitTemplate(type).speed >> 16);
    unitGrid.build(sides, width, height, static_cast<int>(std::min(fastest, 1000u)));
    withinReachOf = 0;
    updateAttackMoves();
    applyModernFormations();

    for (Side& side : sides) {
        for (Unit& unit : liveUnits(side)) {
            if (!updateUnit(unit)) freeUnit(side, unit);
        }
        for (Building& building : liveBuildings(side)) {
            if (!updateBuilding(building)) freeBuilding(side, building);
        }
        for (Bullet& bullet : liveBullets(side)) {
            if (!updateBullet(bullet)) side.freeObject(static_cast<int>(bullet.slot));
        }
        for (Explosion& explosion : liveExplosions(side)) {
            if (!updateExplosion(explosion)) side.freeObject(static_cast<int>(explosion.slot));
        }
    }
    unitGrid.clear();
}

void World::updateParticles() {
    if (particleCount == 0) return;
    for (Particle& particle : particles) {
        if (!particle.active) continue;
        // With life 2 a particle moves in two calls and is retired in the third.
        if (particle.life == 0) {
            particle.active = 0;
            --particleCount;
            continue;
        }
        --particle.life;
        particle.x += particle.vx;
        particle.y += particle.vy;
    }
}

int World::gameEndState() const {
    return won ? 1 : lost ? 2 : 0;
}

} // namespace vyr::game
