/*
 * Fills the four bit maps from the whole map once, and can build a second set from the same cells
 * to tell whether single updates have kept the first one right.
 */
#include "game/world/open_cells.h"

namespace vyr::game {

void OpenCells::prepare(const std::vector<Cell>& cells, int mapWidth, int mapHeight) {
    if (built) return;
    width = mapWidth;
    for (CellBits* bits : {&vehicles, &infantry, &taken, &shared}) bits->resize(mapWidth, mapHeight);
    // Row by row, as changed() takes an index apart.
    const Cell* cell = cells.data();
    for (int y = 0; y < mapHeight; ++y)
        for (int x = 0; x < mapWidth; ++x) enter(x, y, (cell++)->flags);
    built = true;
}

bool OpenCells::matches(const std::vector<Cell>& cells, int mapWidth, int mapHeight) const {
    if (!built) return true;
    OpenCells fresh;
    fresh.prepare(cells, mapWidth, mapHeight);
    return fresh.vehicles == vehicles && fresh.infantry == infantry && fresh.taken == taken &&
           fresh.shared == shared;
}

} // namespace vyr::game
