/*
 * Turns the live state of a building into picture numbers: whether it has lost more than half its
 * health, which joined shape a wall piece takes, and how full a silo looks. The functions keep no
 * state of their own, so the same world gives the same answer on every call.
 */
#include "render/battlefield/building_state.h"

#include "formats/data/templates.h"
#include "game/world/world.h"

#include <algorithm>

namespace vyr::render {

bool isDamaged(const game::Building& building, const formats::BuildingTemplate& traits) {
    return 2 * static_cast<std::int64_t>(building.health) < traits.maxHealth;
}

bool isWallPiece(const formats::BuildingTemplate& traits) {
    return traits.buildingClass == game::buildingclass::Wall ||
           traits.buildingClass == game::buildingclass::Turret;
}

int wallShape(const game::World& world, const formats::Templates& templates, const game::Building& piece) {
    static constexpr int kShapes[16] = {0, 2, 3, 12, 1, 6, 11, 7, 4, 13, 5, 9, 15, 10, 8, 14};
    static constexpr int kStepX[4] = {-1, 0, 1, 0}, kStepY[4] = {0, -1, 0, 1};
    int joined = 0;
    // Bits 0 to 3 stand for left, up, right and down. Neighbours left and right give 1 + 4 = 5,
    // and entry 5 is picture 6.
    for (int i = 0; i < 4; ++i) {
        const int x = piece.cellX + kStepX[i], y = piece.cellY + kStepY[i];
        const game::Cell* cell = world.cellAt(x, y);
        if (!cell || cell->buildingSide >= game::kSides) continue;
        const game::Building* other = world.building(cell->buildingSide, cell->buildingSlot);
        if (other && other->cellX == x && other->cellY == y && isWallPiece(templates.building(other->type)))
            joined |= 1 << i;
    }
    return kShapes[joined];
}

int fillLevel(const game::Side& side, int levels) {
    if (side.storage <= 0) return 0;
    // Counts in thirds: 500 of 1000 gives 2250 / 1500 = 1, and full stores give 3.
    const std::int64_t level = static_cast<std::int64_t>(side.spice) * 4500 / side.storage / 1500;
    return static_cast<int>(std::clamp(level, std::int64_t{0}, std::int64_t{std::max(levels, 1) - 1}));
}

} // namespace vyr::render
