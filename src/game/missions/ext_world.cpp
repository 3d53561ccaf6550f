#include "game/missions/ext_runner.h"

namespace vyr::game {

void ExtEventRunner::addDelivery(int, int, int, int, int, int, int, int, const u8*) {}
void ExtEventRunner::setCash(int, int, int) {}
void ExtEventRunner::transferCredits(int, int, int) {}
void ExtEventRunner::unitSpawn(int, int, int, int, int, int, const u8*) {}
void ExtEventRunner::randomSpread(int&, int&, int, int, bool) {}
void ExtEventRunner::addUnit(int, int, int, int, int, int, int, int, int) {}
void ExtEventRunner::addBuilding(int, int, int, int, int, int, int, int, int) {}
void ExtEventRunner::spiceBloom(int, int, int, int, bool) {}
void ExtEventRunner::changeMapTile(int, int, int, int) {}
void ExtEventRunner::setBuildingUpgrades(int, int, int, int) {}
void ExtEventRunner::airliftUnit(int, int, int, bool, int) {}
void ExtEventRunner::hideTile(int, int) {}
void ExtEventRunner::hideMap() {}
void ExtEventRunner::switchMySide(int, int, bool) {}

} // namespace vyr::game
