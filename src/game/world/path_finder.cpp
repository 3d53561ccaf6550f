#include "game/world/path_finder.h"

namespace vyr::game {

void PathFinder::Bresenham::init(int, int, int, int) {}
PathPoint PathFinder::Bresenham::step(PathPoint from) {
    return from;
}
PathFinder::Result PathFinder::findPath(int, int, int, int, PassTest) {
    return {};
}
void PathFinder::smoothPath(int, int, const PathPoint*&, int&, PassTest) {}

} // namespace vyr::game
