#include "formats/data/mis_file.h"
#include "formats/data/templates.h"
#include "game/missions/script_codes.h"
#include "platform/data/game_data.h"

#include <algorithm>
#include <format>

namespace vyr::platform {

namespace {

namespace record = game::eventrecord;
namespace kind = game::eventkind;
using Event = std::array<std::uint8_t, 72>;

constexpr std::size_t kType = 16; // V2

enum class Names { Nothing, Unit, Units, Building };

// What stands in an event: one type in V2, or V0 types in its data.
Names namesOf(int eventKind) {
    switch (eventKind) {
    case kind::CarryallDelivery:
    case kind::StarportDelivery:
    case kind::SpawnUnits: return Names::Units;
    case kind::AddUnit:
    case kind::UnitType:
    case kind::StarportStock:
    case kind::StarportPrice:
    case kind::StarportOffer:
    case kind::BuildUnit:
    case kind::StarportPick:
    case kind::StarportUnpick: return Names::Unit;
    case kind::AddBuilding:
    case kind::AddRuin:
    case kind::BuildingType:
    case kind::BuildBuilding: return Names::Building;
    default: return Names::Nothing;
    }
}

std::string missingType(const Event& event, const formats::Templates& templates) {
    constexpr int countVaries = 2, typeVaries = 4; // a variable holds it
    const Names names = namesOf(event[record::Kind]);
    const int varies = event[record::VFromVariable], type = event[kType];
    if (names == Names::Units && !(varies & countVaries)) {
        const auto types =
            std::span(event).subspan(record::Data, std::min<int>(event[record::ObjectCount], 25));
        const auto wrong =
            std::ranges::find_if(types, [&](int each) { return each >= templates.unitCount(); });
        if (wrong != types.end()) return std::format("unit type {} does not exist", *wrong);
    }
    if (varies & typeVaries) return {};
    if (names == Names::Unit && type >= templates.unitCount())
        return std::format("unit type {} does not exist", type);
    if (names == Names::Building && type >= templates.buildingCount())
        return std::format("building type {} does not exist", type);
    return {};
}

bool opensBlock(int eventKind) {
    return eventKind == kind::CallableBlock || eventKind == kind::UnusedBlock || eventKind == kind::If ||
           (eventKind >= kind::FirstLoop && eventKind <= kind::EachSide);
}

} // namespace

std::vector<std::string> scriptFaults(const formats::MisFile& mission, const formats::Templates& templates) {
    constexpr int listed = 12;
    const auto& events = mission.hasExtension ? mission.extEvents : mission.events;
    const std::size_t conditions =
        mission.hasExtension ? mission.extConditions.size() : mission.conditions.size();
    std::vector<std::string> faults;
    std::vector<std::size_t> open; // blocks whose end is still to come
    for (std::size_t i = 0; i < events.size(); i++) {
        const Event& event = events[i];
        for (int k = 0; k < std::min<int>(event[record::ConditionCount], listed); k++)
            if (const int condition = event[record::Conditions + k];
                static_cast<std::size_t>(condition) >= conditions)
                faults.push_back(std::format("event {}: condition {} does not exist", i, condition));
        if (const std::string fault = missingType(event, templates); !fault.empty())
            faults.push_back(std::format("event {}: {}", i, fault));
        if (!mission.hasExtension) continue;
        if (opensBlock(event[record::Kind])) open.push_back(i);
        if (event[record::Kind] == kind::End && !open.empty()) open.pop_back();
    }
    for (const std::size_t i : open)
        faults.push_back(
            std::format("event {}: its block has no end (255), so all later events belong to it", i));
    return faults;
}

} // namespace vyr::platform
