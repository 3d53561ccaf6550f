// Eight sides fight each other without end: units are sent at the enemy in turn and the dead replaced.
// The same battle serves the benchmark, the checks after every tick and the comparison of builds.
#pragma once

#include "game/support/flat_world.h"

#include <algorithm>
#include <random>

namespace testworld {

class Battle {
public:
    Game game;

    // With bases, each side has refineries, factories and harvesters on a field of their own.
    Battle(int unitsPerSide, int mapSize, bool modernMovement, const Data& rules = data(), bool bases = false)
        : game(mapSize, mapSize, 0, rules, true), size(mapSize), count(unitsPerSide) {
        World& world = game.world;
        world.modernMovement = modernMovement;
        // Ridges to find a way around, and patches of sand.
        for (int i = 0; i < mapSize / 2; ++i) {
            const int x = pick(mapSize), y = pick(mapSize), length = 2 + pick(6);
            for (int k = 0; k < length; ++k) {
                if (vyr::game::Cell* cell = world.cellAt(x + k, y)) cell->flags = i % 4 ? 0 : kSandGround;
            }
        }
        for (int side = 0; side < kSides; ++side) {
            const auto [x, y] = home(side);
            for (const int type : {Yard, PowerPlant, GunTurret, GunTurret}) {
                const int dx = pick(8) - 4, dy = pick(8) - 4; // one draw after the other, on every compiler
                game.building(side, type, x + dx, y + dy);
            }
            if (bases) addBase(side);
            for (int i = 0; i < count; ++i) reinforce(side);
        }
    }

    void step() {
        for (int side = 0; side < kSides; ++side) {
            // A few units at a time are sent to a neighbour's home, each about every half minute.
            Side& own = game.world.sides[side];
            const int turn = static_cast<int>(game.world.ticks % 512);
            const auto [x, y] = home((side + (pick(2) ? 1 : 7)) % kSides);
            int alive = 0;
            for (const Unit& unit : liveUnits(own)) {
                ++alive;
                if (static_cast<int>(unit.slot % 512) != turn) continue;
                const int goalX = clampCell(x + pick(16) - 8), goalY = clampCell(y + pick(16) - 8);
                game.world.orderMove(side, static_cast<int>(unit.slot), goalX, goalY);
            }
            for (int i = 0; alive + i < count && i < 4; ++i) reinforce(side);
        }
        game.world.tick();
        game.world.messages.clear();
    }

    std::pair<int, int> home(int side) const {
        constexpr int kColumn[]{1, 4, 7, 7, 7, 4, 1, 1}, kRow[]{1, 1, 1, 4, 7, 7, 7, 4};
        return {kColumn[side] * size / 8, kRow[side] * size / 8};
    }

private:
    int pick(int below) { return static_cast<int>(random() % static_cast<unsigned>(below)); }
    int clampCell(int cell) const { return std::clamp(cell, 0, size - 1); }
    void addBase(int side) {
        const auto [x, y] = home(side);
        for (int cy = y + 6; cy < y + 12; ++cy)
            for (int cx = x - 6; cx < x + 6; ++cx)
                if (vyr::game::Cell* cell = game.world.cellAt(cx, cy);
                    cell && !(cell->flags & cell::Occupied))
                    cell->flags = kSandGround | 2u << cell::SpiceShift;
        constexpr int kBase[]{Refinery, Refinery, Silo, Barracks, Factory, PowerPlant, PowerPlant, RepairPad};
        for (int i = 0; i < 8; ++i) game.building(side, kBase[i], x - 8 + 4 * (i % 4), y - 12 + 4 * (i / 4));
        for (int i = 0; i < 6; ++i) game.unit(side, Harvester, x - 6 + 2 * i, y + 7);
        game.world.sides[side].credits = 1 << 20;
        game.world.updateIcons(side);
    }
    void reinforce(int side) {
        constexpr int kTypes[]{Infantry, Tank, Tank, Launcher, Trooper, Tank, Infantry, Deviator};
        const auto [x, y] = home(side);
        const int spread = std::max(size / 5, 6);
        for (int tries = 0; tries < 20; ++tries) {
            const int cx = clampCell(x + pick(spread) - spread / 2),
                      cy = clampCell(y + pick(spread) - spread / 2);
            const u32 flags = game.flags(cx, cy);
            if (!(flags & cell::VehiclesPass) || flags & cell::Occupied) continue;
            game.unit(side, kTypes[pick(8)], cx, cy);
            return;
        }
    }

    int size, count;
    std::minstd_rand random{7};
};

} // namespace testworld
