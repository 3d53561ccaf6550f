// Which cells ground units can enter, a bit each, for the searches that look at thousands of them. Built from
// the map at the first search and told of each cell that changes from then on. It is no part of the state.
#pragma once

#include "game/world/cell_bits.h"
#include "game/world/records.h"

#include <vector>

namespace vyr::game {

class OpenCells {
public:
    void prepare(const std::vector<Cell>& cells, int mapWidth, int mapHeight);
    void changed(std::size_t index, u32 flags) {
        if (built) enter(static_cast<int>(index) % width, static_cast<int>(index) / width, flags);
    }
    bool matches(const std::vector<Cell>& cells, int mapWidth, int mapHeight) const; // or is not built

    CellBits vehicles, infantry; // passable, with nobody and nothing there
    CellBits taken;              // by a unit, a building or a wall
    CellBits shared;             // taken, but not by what bars the cell to everybody who respects others

private:
    void enter(int x, int y, u32 flags) {
        const bool isTaken = flags & (cell::Occupied | cell::Wall);
        const bool barred = (flags & (cell::Vehicle | cell::Building)) && !(flags & cell::OwnVehiclesEnter);
        vehicles.set(x, y, !isTaken && (flags & cell::VehiclesPass));
        infantry.set(x, y, !isTaken && (flags & cell::InfantryPasses));
        taken.set(x, y, isTaken);
        shared.set(x, y, isTaken && !barred);
    }

    bool built = false;
    int width = 1;
};

} // namespace vyr::game
