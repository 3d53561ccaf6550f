/*
 * Reads a mission in two steps: a part of fixed size, whose fields are taken strictly in order,
 * and a section that may follow and allows longer lists of events and conditions. Both parts store
 * every slot, used or not, and give the used numbers separately. So the lists are first filled
 * whole and cut to those numbers at the end.
 */
#include "formats/data/mis_file.h"

#include "formats/data/bytes.h"
#include "formats/data/files.h"

#include <algorithm>
#include <format>
#include <stdexcept>

namespace vyr::formats {

namespace {

constexpr std::size_t kFixedSize = 68066; // what follows is the section of newer missions
constexpr std::size_t kBaseEvents = 64, kBaseConditions = 48;
constexpr std::size_t kMostEvents = 1024, kMostConditions = 256;

// Records as they stand; beyond the end of the file they are filled with zeros.
template<std::size_t Size>
void appendRecords(std::vector<std::array<std::uint8_t, Size>>& records, ByteReader& reader,
                   std::size_t count) {
    for (std::size_t i = 0; i < count; i++) {
        // A record cut short keeps zeros in its rest: with 60 bytes left, an event of 72 ends in
        // 12 zeros.
        const auto bytes = reader.take(std::min(Size, reader.remaining()));
        std::ranges::copy(bytes, records.emplace_back().begin());
    }
}

} // namespace

MisFile parseMis(std::span<const std::uint8_t> bytes) {
    // The reads and skips up to the section add up to exactly this size, so only records of the
    // section can run past the end.
    if (bytes.size() < kFixedSize)
        throw std::runtime_error(std::format("MIS: file too small ({} bytes)", bytes.size()));
    ByteReader reader(bytes);
    MisFile mission;
    for (auto& level : mission.techLevel) level = reader.u8();
    for (auto& credits : mission.credits) credits = static_cast<std::int32_t>(reader.u32());
    reader.skip(40);
    for (auto& house : mission.house) house = reader.u8();
    appendRecords(mission.aiBlocks, reader, 8);
    for (auto& side : mission.alliance)
        for (auto& relation : side) relation = reader.u8();
    appendRecords(mission.events, reader, kBaseEvents);
    appendRecords(mission.conditions, reader, kBaseConditions);
    mission.tileSet = fixedName(reader, 200);
    mission.tileAtr = fixedName(reader, 200);
    // The numbers stand behind the records they count, and one above the slots is lowered: 200
    // events become 64.
    const std::size_t events = std::min<std::size_t>(reader.u8(), kBaseEvents);
    const std::size_t conditions = std::min<std::size_t>(reader.u8(), kBaseConditions);
    mission.timer = static_cast<std::int32_t>(reader.u32());
    reader.skip(692);

    // The section opens with two counts of 2 bytes; with less left, hasExtension stays false and
    // its lists stay empty.
    if (reader.remaining() >= 4) {
        mission.hasExtension = true;
        const std::size_t extEvents = std::min<std::size_t>(reader.u16(), kMostEvents);
        const std::size_t extConditions = std::min<std::size_t>(reader.u16(), kMostConditions);
        mission.extEventCount = static_cast<std::int32_t>(extEvents);
        mission.extConditionCount = static_cast<std::int32_t>(extConditions);
        // The longer lists begin with all the base slots, so this copy must come before the base
        // lists are cut below.
        mission.extConditions = mission.conditions;
        mission.extEvents = mission.events;
        // Conditions come first here, 208 more, then 960 more events, though the fixed part has
        // the events first.
        appendRecords(mission.extConditions, reader, kMostConditions - kBaseConditions);
        appendRecords(mission.extEvents, reader, kMostEvents - kBaseEvents);
        mission.extConditions.resize(extConditions);
        // With a count of 100, the 64 base events and the first 36 of the section remain.
        mission.extEvents.resize(extEvents);
    }
    mission.events.resize(events);
    mission.conditions.resize(conditions);
    return mission;
}

MisFile loadMis(const std::string& path) {
    return parseMis(readFile(path));
}

} // namespace vyr::formats
