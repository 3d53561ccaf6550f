#include "game/world/world.h"

namespace vyr::game {

void World::extLoad(const formats::MisFile&) {}
void World::extInitMap(const formats::MapFile&, const formats::TileAtr&) {}
void World::extCheckEvents() {}

} // namespace vyr::game
