/*
 * Plays out one duel on a newly made mission world and logs it until somebody dies or the tick
 * limit is reached. The pair is chosen by distance, from side 0's fighters first and from the
 * other sides' only if that finds nothing. One attack order starts the fight; after each tick the
 * units' health is compared with the values kept from the tick before. The same search for the
 * nearest enemy can also send the fighters of all sides at their closest targets.
 */
#include "platform/selftest/mission_world.h"
#include "platform/selftest/selftest.h"

#include <SDL3/SDL_log.h>

#include <array>
#include <cstdlib>

namespace vyr::platform {

using game::Unit;
using game::UnitState;
using game::World;

bool isBattleTarget(const World& world, const Unit& unit) {
    const int kind = world.kindOf(unit);
    return !(unit.flags & game::unit::OffMap) && kind != game::kind::Carryall && kind != game::kind::Worm &&
           kind != game::kind::Frigate;
}

// A weapon index of 0 counts as armed; only a negative one means that there is no primary weapon.
bool isFighter(const World& world, const Unit& unit) {
    return world.templateOf(unit).primaryWeapon >= 0 && !(unit.flags & game::unit::Airborne) &&
           world.kindOf(unit) == game::kind::Ordinary;
}

namespace {

constexpr int kMostTicks = 6000;
constexpr int kMostDetails = 40;

// The enemy that is strictly nearer than `nearest`, which then is its distance.
const Unit* nearestEnemy(const World& world, const Unit& attacker, int& nearest) {
    // `nearest` goes in as the bound to beat and comes out as the new record. Null means that
    // nothing beat it, and then it is unchanged.
    const Unit* found = nullptr;
    for (const game::Side& enemy : world.sides) {
        if (!world.hostile(static_cast<int>(attacker.side), enemy.index)) continue;
        for (const Unit& unit : liveUnits(enemy)) {
            // Steps along both axes are added: from 3,4 to 6,2 it is 3 + 2 = 5.
            const int distance =
                std::abs(unit.cellX - attacker.cellX) + std::abs(unit.cellY - attacker.cellY);
            // On a tie the unit found earlier stays.
            if (distance >= nearest || !isBattleTarget(world, unit)) continue;
            nearest = distance;
            found = &unit;
        }
    }
    return found;
}

struct Pair {
    const Unit* attacker = nullptr;
    const Unit* target = nullptr;
};

Pair nearestPair(const World& world, int firstSide, int endSide) {
    Pair best;
    int nearest = INT32_MAX;
    for (int side = firstSide; side < endSide; ++side) {
        for (const Unit& unit : liveUnits(world.sides[static_cast<std::size_t>(side)])) {
            if (!isFighter(world, unit)) continue;
            // The record is carried from one attacker to the next, so any target returned here is
            // already closer than the best pair so far.
            if (const Unit* target = nearestEnemy(world, unit, nearest)) best = {&unit, target};
        }
    }
    return best;
}

std::string nameOf(const World& world, const Unit& unit) {
    return std::string(world.templates().unitName(static_cast<int>(unit.type)));
}

// Logs who was hit and who died since the last look.
class Casualties {
public:
    // The silent first look stores the starting health. Without it the first tick's hits would go
    // unreported, as every unit would count as new.
    explicit Casualties(const World& watched) : world(watched) { look(0, false); }

    // The number of deaths.
    int look(int tick, bool report = true) {
        int deaths = 0;
        for (const game::Side& side : world.sides) {
            std::vector<int>& health = healths[static_cast<std::size_t>(side.index)];
            // Slots that are new since the last look start at -1, which means not seen yet: a unit
            // that joins later is recorded first and reported only from the next look on.
            health.resize(side.units.size(), -1);
            for (const Unit& unit : liveUnits(side)) {
                const int before = std::exchange(health[unit.slot], unit.health);
                if (!report || before < 0 || before == unit.health) continue;
                const std::string name = nameOf(world, unit);
                // A body that already had 0 health is not counted again. Deaths are logged without
                // limit; only hits and shots share the limit on details.
                if (before != 0 && unit.state == UnitState::Dead) {
                    SDL_Log("  t=%4d %s side %d #%d DIES (%d -> 0)", tick, name.c_str(), side.index,
                            static_cast<int>(unit.slot), before);
                    ++deaths;
                } else if (details++ < kMostDetails) {
                    SDL_Log("  t=%4d %s side %d #%d hit: %d -> %d", tick, name.c_str(), side.index,
                            static_cast<int>(unit.slot), before, static_cast<int>(unit.health));
                }
            }
        }
        return deaths;
    }

    int details = 0; // lines written, or left out, about hits and shots

private:
    const World& world;
    std::array<std::vector<int>, game::kSides> healths;
};

} // namespace

int checkCombat(const GameData& data) {
    const std::unique_ptr<World> world = makeMissionWorld(data, 0);
    Pair pair = nearestPair(*world, 0, 1);
    if (!pair.target) pair = nearestPair(*world, 1, game::kSides);
    if (!pair.target) {
        SDL_Log("simtest: combat: no armed player unit / enemy unit pair on this map");
        return 0;
    }
    // Copies, because the pointers lead into the world's own units, which the ticks change. From
    // here on both are looked up by side and slot.
    const Unit attacker = *pair.attacker, target = *pair.target;
    const int side = static_cast<int>(attacker.side), slot = static_cast<int>(attacker.slot);
    const int targetSide = static_cast<int>(target.side), targetSlot = static_cast<int>(target.slot);
    SDL_Log("simtest: combat: %s (side %d #%d at %d,%d, %d hp) attacks %s (side %d #%d at %d,%d, %d hp)",
            nameOf(*world, attacker).c_str(), side, slot, attacker.cellX, attacker.cellY, attacker.health,
            nameOf(*world, target).c_str(), targetSide, targetSlot, target.cellX, target.cellY,
            target.health);
    world->orderAttackUnit(side, slot, targetSide, targetSlot);

    Casualties casualties(*world);
    int shots = 0;
    for (int tick = 1;; ++tick) {
        world->tick();
        const Unit* shooter = world->unit(side, slot);
        // A shot is read off the reload counter standing at its full delay after the tick. The
        // test for nonzero keeps a delay of 0 from counting as a shot on every tick.
        if (shooter && shooter->reload && shooter->reload == world->templateOf(*shooter).reloadDelay) {
            ++shots;
            if (casualties.details++ < kMostDetails)
                SDL_Log("  t=%4d shot %d by #%d (state %d)", tick, shots, slot,
                        static_cast<int>(shooter->state));
        }
        // This must come before the checks on the victim, so that its death is logged and counted
        // before the return.
        const int deaths = casualties.look(tick);
        const Unit* victim = world->unit(targetSide, targetSlot);
        if (!victim || victim->state == UnitState::Dead) {
            SDL_Log("simtest: combat: target destroyed after %d ticks, %d shots by the attacker, %d deaths",
                    tick, shots, deaths);
            return 0;
        }
        // The death of any other unit ends the check as well, also with success.
        if (deaths > 0) {
            SDL_Log("simtest: combat: first death after %d ticks (%d shots by the attacker)", tick, shots);
            return 0;
        }
        // Tick 6000 is still played and examined. The message below spells the limit out, so
        // change both together.
        if (tick < kMostTicks) continue;
        SDL_Log("simtest: combat: nobody died within 6000 ticks (%d shots)", shots);
        return 1;
    }
}

void orderBattle(World& world) {
    for (const game::Side& side : world.sides) {
        for (const Unit& unit : liveUnits(side)) {
            if (!isFighter(world, unit)) continue;
            // Set back for each fighter, unlike in nearestPair: everyone gets their own nearest
            // enemy, and several may share one.
            int nearest = INT32_MAX;
            if (const Unit* target = nearestEnemy(world, unit, nearest))
                world.orderAttackUnit(side.index, static_cast<int>(unit.slot), static_cast<int>(target->side),
                                      static_cast<int>(target->slot));
        }
    }
}

} // namespace vyr::platform
