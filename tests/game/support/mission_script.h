// Missions written by hand: records as they lie in a mission file, put into a flat world.
#pragma once

#include "formats/data/mis_file.h"
#include "game/support/flat_world.h"

#include <cstring>
#include <vector>

namespace testworld {

template<class Record> void putNumber(Record& record, std::size_t at, i32 value) {
    std::memcpy(&record[at], &value, sizeof value);
}

struct ConditionFields {
    int kind = 0;
    i32 a = 0, b = 0, c = 0, d = 0; // classic: interval, counter, amount, ratio
    int side = 0;
    int p4 = 0, p5 = 0; // classic: types of a building and a unit
    int fromVariable = 0;
    int x = 0, y = 0; // classic conditions keep the cell here
};

inline ExtCondition condition(const ConditionFields& f) {
    ExtCondition record{};
    putNumber(record, 0, f.a);
    putNumber(record, 4, f.b);
    putNumber(record, 8, f.c);
    if (f.x || f.y) {
        putNumber(record, 12, f.x);
        putNumber(record, 16, f.y);
    }
    record[15] = static_cast<u8>(f.fromVariable);
    putNumber(record, 20, f.d);
    record[24] = static_cast<u8>(f.side);
    record[25] = static_cast<u8>(f.kind);
    record[26] = static_cast<u8>(f.p4);
    record[27] = static_cast<u8>(f.p5);
    return record;
}

struct EventFields {
    int kind = 0;
    std::vector<int> when = {}; // numbers of conditions; ~n: when n does not hold
    std::array<int, 4> x{}, y{};
    std::array<int, 5> v{}; // classic: count, side, target side, relation, tag
    i32 value = 0;
    int flags = 0;
    int skip = 0;
    int xyFromVariable = 0, vFromVariable = 0;
    std::vector<int> data = {}; // the first is the limit of an action on many objects
};

inline ExtEvent event(const EventFields& f) {
    ExtEvent record{};
    for (std::size_t i = 0; i < 4; ++i) {
        record[i] = static_cast<u8>(f.x[i]);
        record[4 + i] = static_cast<u8>(f.y[i]);
    }
    putNumber(record, 8, f.value);
    record[12] = static_cast<u8>(f.when.size());
    record[13] = static_cast<u8>(f.kind);
    for (std::size_t i = 0; i < 5; ++i) record[14 + i] = static_cast<u8>(f.v[i]);
    std::size_t at = 0;
    for (const int n : f.when) {
        record[19 + at] = static_cast<u8>(n < 0 ? ~n : n);
        record[33 + at] = n < 0;
        ++at;
    }
    record[31] = static_cast<u8>(f.xyFromVariable);
    record[32] = static_cast<u8>(f.vFromVariable);
    record[45] = static_cast<u8>(f.skip);
    record[46] = static_cast<u8>(f.flags);
    at = 47;
    for (const int byte : f.data) record[at++] = static_cast<u8>(byte);
    return record;
}

// The number of a message event lies at the end of its data.
inline ExtEvent message(int number, const std::vector<int>& when) {
    ExtEvent record = event({.kind = 17, .when = when});
    putNumber(record, 68, number);
    return record;
}

inline void loadClassic(World& world, std::vector<ExtCondition> conditions, std::vector<ExtEvent> events) {
    vyr::formats::MisFile file;
    file.conditions = std::move(conditions);
    file.events = std::move(events);
    world.loadMissionEvents(file);
}

inline void loadExtended(World& world, std::vector<ExtCondition> conditions, std::vector<ExtEvent> events) {
    vyr::formats::MisFile file;
    file.hasExtension = true;
    file.extConditions = std::move(conditions);
    file.extEvents = std::move(events);
    world.loadMissionEvents(file);
}

// The ticks on which a message came, up to the last one run.
inline std::vector<u32> messageTicks(World& world, int number, int ticks) {
    std::vector<u32> found;
    while (ticks-- > 0) {
        world.messages.clear();
        world.tick();
        for (const MissionMessage& message : world.messages)
            if (message.code == number) found.push_back(world.ticks);
    }
    return found;
}

} // namespace testworld
