#include "game/missions/coop.h"

namespace vyr::game {

std::string coopPlanIni(std::string_view, const CoopPlan&) {
    return {};
}

} // namespace vyr::game
