// For looking into movement: the units of a game as a table, tick by tick, written while ticks run without
// drawing. Switched on by the environment.
#pragma once

#include "formats/data/templates.h"
#include "game/world/world.h"

#include <cstdio>
#include <memory>

namespace vyr::platform {

void dumpUnits(const game::World& world, std::FILE* file);
// Vehicles that drove the modern way go on the original way, from the middle of their cells.
void forceOriginalMovement(game::World& world);

// Writes to the file that VYR_UNIT_DUMP names, and does nothing without it.
class UnitDump {
public:
    UnitDump(game::World& world, const formats::Templates& templates);
    void afterTick(int number); // from 1
    void finish();

private:
    struct Close {
        void operator()(std::FILE* file) const { std::fclose(file); }
    };

    game::World& world_;
    std::unique_ptr<std::FILE, Close> file_;
    int interval_ = 1; // ticks; 0 or less: once, at the end
};

} // namespace vyr::platform
