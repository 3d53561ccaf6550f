#include "game/missions/coop.h"

namespace vyr::game {

CoopPlan analyseCoopMission(const World&, const formats::MisFile&, std::vector<u8>*) {
    return {};
}
CoopMode bestCoopMode(const CoopPlan& plan) {
    return plan.mode;
}
std::string coopReasonText(CoopReason, int) {
    return {};
}
std::string_view coopSpotName(CoopSpot) {
    return {};
}

} // namespace vyr::game
