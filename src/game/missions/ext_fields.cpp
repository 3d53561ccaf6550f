#include "game/missions/ext_runner.h"

namespace vyr::game {

bool ExtEventRunner::unitField(Unit&, int, int, int, i32) {
    return {};
}
bool ExtEventRunner::buildingField(Building&, int, int, int, i32) {
    return {};
}
int ExtEventRunner::slotKind(int, int) const {
    return {};
}
void ExtEventRunner::selectionBackup(int, bool, bool) {}
void ExtEventRunner::restoreUnitSelection(int, bool) {}
void ExtEventRunner::restoreBuildingSelection(int, bool) {}

} // namespace vyr::game
