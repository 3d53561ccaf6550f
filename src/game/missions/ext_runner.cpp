#include "game/missions/ext_runner.h"

namespace vyr::game {

void World::extLoad(const formats::MisFile&) {}
void World::extInitMap(const formats::MapFile&, const formats::TileAtr&) {}
void World::extCheckEvents() {}

int ExtEventRunner::findEndMarker(int) {
    return {};
}
void ExtEventRunner::executeRange(int, int, BlockType) {}
void ExtEventRunner::executeEvent(int) {}

} // namespace vyr::game
