#include "game/missions/ext_runner.h"

namespace vyr::game {

bool ExtEventRunner::evalFilterPosition(const Filter&, int, int) const {
    return {};
}
void ExtEventRunner::boundsForPosFilter(const Filter&, int&, int&, int&, int&) const {}
bool ExtEventRunner::evalExpression(const Filter&, const std::array<bool, 8>&) const {
    return {};
}
bool ExtEventRunner::unitMatches(const Filter&, Unit&, int) {
    return {};
}
bool ExtEventRunner::buildingMatches(const Filter&, Building&, int) {
    return {};
}
bool ExtEventRunner::tileMatches(const Filter&, int, int) {
    return {};
}
bool ExtEventRunner::crateMatches(const Filter&, const Crate&) {
    return {};
}

} // namespace vyr::game
