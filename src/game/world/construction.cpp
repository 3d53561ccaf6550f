#include "game/world/world.h"

namespace vyr::game {

World::World(int w, int h, const Rules& gameRules, int local)
    : width(w), height(h), rules(gameRules), localSide(local) {}
World::World(const formats::MapFile&, const formats::MisFile&, const formats::TileAtr&, const TileData&,
             const Rules& gameRules, int, int, int)
    : rules(gameRules) {}
World::World(const formats::MapFile&, const formats::MisFile&, const formats::TileAtr&, const TileData&,
             const Rules& gameRules, const SkirmishSetup&)
    : rules(gameRules) {}

void World::initSides(const formats::MisFile*) {}
void World::initEconomy(bool) {}

Scenario buildScenario(const formats::MapFile&, const formats::MisFile&, const formats::Templates&,
                       const TileData&) {
    return {};
}
std::array<int, kSides> sideObjectCounts(const formats::MapFile&, const TileData&) {
    return {};
}

} // namespace vyr::game
