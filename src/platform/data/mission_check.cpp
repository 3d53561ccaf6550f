/*
 * Checks a mission's script against the loaded templates and returns readable messages, leaving
 * the mission untouched. scriptFaults goes through the conditions first, then the events, and last
 * reports blocks left open. The two missingType overloads find where a record keeps its unit or
 * building type and pass it to unknownType, which words the message. An empty string means no
 * fault throughout.
 */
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
using Condition = std::array<std::uint8_t, 28>;

constexpr std::size_t kType = 16; // V2

// Unit and Building stand for one type in the type byte, Units for a list of unit types in the
// event's data.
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

// Types count from zero, so with 50 unit types 49 passes and 50 is reported. Names::Units and
// Names::Nothing give an empty string here; lists are checked by the caller.
std::string unknownType(Names names, int type, const formats::Templates& templates) {
    if (names == Names::Unit && type >= templates.unitCount())
        return std::format("unit type {} does not exist", type);
    if (names == Names::Building && type >= templates.buildingCount())
        return std::format("building type {} does not exist", type);
    return {};
}

std::string missingType(const Event& event, const formats::Templates& templates) {
    constexpr int countVaries = 2, typeVaries = 4; // a variable holds it
    const Names names = namesOf(event[record::Kind]);
    const int varies = event[record::VFromVariable];
    // With a count from a variable, the length of the list is unknown before the game runs, so the
    // list is not checked.
    if (names == Names::Units && !(varies & countVaries)) {
        // The count is a byte and could reach beyond the list, hence the cap: a count of 30 has
        // its first 25 types checked.
        const auto types =
            std::span(event).subspan(record::Data, std::min<int>(event[record::ObjectCount], 25));
        const auto wrong =
            std::ranges::find_if(types, [&](int each) { return each >= templates.unitCount(); });
        if (wrong != types.end()) return unknownType(Names::Unit, *wrong, templates);
    }
    // A type taken from a variable cannot be judged here. For Units this yields an empty string,
    // as the list has been dealt with above.
    return varies & typeVaries ? std::string() : unknownType(names, event[kType], templates);
}

std::string missingType(const Condition& condition, const formats::Templates& templates) {
    namespace asks = game::conditionkind;
    constexpr std::size_t kVaries = 15, kP4 = 26, kP5 = 27;
    constexpr int p4Varies = 2, p5Varies = 4;
    const int varies = condition[kVaries], p4 = condition[kP4], p5 = condition[kP5];
    // With p5 at 0 and p4 at 7, type 7 is checked. With p5 at 1, or either value from a variable,
    // p4 is not taken as a type.
    const bool ofOneType = p5 == 0 && !(varies & (p4Varies | p5Varies)); // else of all together
    switch (condition[game::conditionrecord::Kind]) {
    case asks::BuildingExists:
        return varies & p4Varies ? std::string() : unknownType(Names::Building, p4, templates);
    // The unit type is in p5 here, while BuildingExists has its type in p4.
    case asks::UnitExists: return varies & p5Varies ? std::string() : unknownType(Names::Unit, p5, templates);
    case asks::StarportStock:
    case asks::StarportPrice:
    case asks::StarportPicks:
    case asks::UnitsBuilt:
    case asks::UnitsLost: return ofOneType ? unknownType(Names::Unit, p4, templates) : std::string();
    case asks::BuildingsBuilt: return ofOneType ? unknownType(Names::Building, p4, templates) : std::string();
    default: return {};
    }
}

// The loop kinds are tested as a range, so every value from FirstLoop to EachSide must be one that
// opens a block.
bool opensBlock(int eventKind) {
    return eventKind == kind::CallableBlock || eventKind == kind::UnusedBlock || eventKind == kind::If ||
           (eventKind >= kind::FirstLoop && eventKind <= kind::EachSide);
}

} // namespace

std::vector<std::string> scriptFaults(const formats::MisFile& mission, const formats::Templates& templates) {
    constexpr int listed = 12;
    // Indices in events refer to conditions of the same set, so both lists have to be chosen
    // together.
    const auto& events = mission.hasExtension ? mission.extEvents : mission.events;
    const auto& conditions = mission.hasExtension ? mission.extConditions : mission.conditions;
    std::vector<std::string> faults;
    for (std::size_t i = 0; i < conditions.size(); i++)
        if (const std::string fault = missingType(conditions[i], templates); !fault.empty())
            faults.push_back(std::format("condition {}: {}", i, fault));
    std::vector<std::size_t> open; // blocks whose end is still to come
    for (std::size_t i = 0; i < events.size(); i++) {
        const Event& event = events[i];
        // The count byte may exceed the slots, so at most 12 are read. With 3 conditions in the
        // mission, index 2 is valid and 3 is reported.
        for (int k = 0; k < std::min<int>(event[record::ConditionCount], listed); k++)
            if (const int condition = event[record::Conditions + k];
                static_cast<std::size_t>(condition) >= conditions.size())
                faults.push_back(std::format("event {}: condition {} does not exist", i, condition));
        if (const std::string fault = missingType(event, templates); !fault.empty())
            faults.push_back(std::format("event {}: {}", i, fault));
        // Blocks are followed only in missions with the extension.
        if (!mission.hasExtension) continue;
        if (opensBlock(event[record::Kind])) open.push_back(i);
        // An end closes the innermost block. With blocks opened at events 2 and 5 and one end at
        // 7, event 5 is closed and event 2 is reported below. An end with nothing open is ignored.
        if (event[record::Kind] == kind::End && !open.empty()) open.pop_back();
    }
    for (const std::size_t i : open)
        faults.push_back(
            std::format("event {}: its block has no end (255), so all later events belong to it", i));
    return faults;
}

} // namespace vyr::platform
