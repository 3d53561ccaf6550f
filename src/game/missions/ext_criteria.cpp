#include "game/missions/ext_runner.h"

namespace vyr::game {

bool ExtEventRunner::unitCriteria(Unit&, int, int, bool, bool, int) {
    return {};
}
bool ExtEventRunner::buildingCriteria(Building&, int, int, bool, bool, int) {
    return {};
}
bool ExtEventRunner::tileCriteria(int, int, int, bool, bool, int) {
    return {};
}
bool ExtEventRunner::unitCategory(const Unit&, int, int) const {
    return {};
}
bool ExtEventRunner::buildingCategory(const Building&, int, int) const {
    return {};
}
bool ExtEventRunner::tileCheck(int, int, int, bool, int) const {
    return {};
}
bool ExtEventRunner::objectCheck(int, int, int, int, int, bool, int) const {
    return {};
}

} // namespace vyr::game
