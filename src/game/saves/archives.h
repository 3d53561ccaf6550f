// Two archives that a walk over the world's members drives: one writes each member, the other reads it back.
// Because both follow the same walk they agree on the order by construction. Numbers keep the width of their
// member; a bool is one byte, 0 or 1; a vector is its length and its elements.
//
// A record's members are listed once, in a function template fields(archive, record).
#pragma once

#include "game/saves/serializer.h"
#include "game/world/orders.h"

#include <algorithm>
#include <array>
#include <concepts>
#include <cstring>
#include <type_traits>
#include <utility>
#include <vector>

namespace vyr::game {

inline constexpr u32 kMostElements = 0x100000;

// The record, const when it is written.
template<class Type, class Record>
concept Of = std::same_as<std::remove_const_t<Type>, Record>;

template<class Type>
concept Number = std::is_arithmetic_v<Type> || std::is_enum_v<Type>;

template<class Type> inline constexpr bool kPlain = Number<Type>;
template<Number Type, std::size_t count> inline constexpr bool kPlain<std::array<Type, count>> = true;

// How many members a record has. Beside its walk stands the number that the walk was written for: a new
// member stops the build until somebody has decided whether it is saved.
struct AnyValue {
    template<class Type> constexpr operator Type() const noexcept;
};
template<class Record, class... Values> consteval int memberCount() {
    if constexpr (requires { Record{Values{}..., AnyValue{}}; })
        return memberCount<Record, Values..., AnyValue>();
    else
        return sizeof...(Values);
}

// What a pool slot holds that was never used: a fresh record, with the slot's number where it has one.
template<class Record> Record blankRecord(u32 index) {
    Record record{};
    if constexpr (requires { record.slot; }) record.slot = index;
    return record;
}

class OutAr {
public:
    SaveWriter& out;
    bool sync = false;              // write zeros for members that may differ between peers
    SaveWriter* snapshot = nullptr; // receives the same walk with those members, beside a `sync` one
    std::size_t flushed = 0;        // how much of `out` the snapshot has already
    bool localSeen = false;         // such a member was not zero

    template<class... Values> void operator()(const Values&... values) {
        if constexpr ((kPlain<Values> && ...)) {
            u8* to = out.extend((sizeof values + ...));
            (put(to, values), ...);
        } else {
            (one(values), ...);
        }
    }
    // Bytes that hold yes or no.
    template<class... Values> void flags(const Values&... values) { (out.u8(values != 0), ...); }

    // Members that may differ between the peers of one game.
    template<class... Values> void local(const Values&... values) { (oneLocal(values), ...); }

    // Members that saves have only from a version on; where an older one is read they stay as they are.
    template<class... Values> void since(u32, const Values&... values) { (*this)(values...); }

    // One byte for a slot that holds just what a fresh pool does, else the whole record.
    template<class Record> void slot(const Record& record, u32 index) {
        static const Record kBlank{};
        static const std::vector<u8> kBlankBytes = [] {
            SaveWriter bytes;
            OutAr{bytes}(kBlank);
            return std::move(bytes.buf);
        }();
        constexpr bool kNumbered = requires { record.slot; };
        bool ownNumber = true;
        Record unnumbered = record;
        if constexpr (kNumbered) {
            ownNumber = record.slot == index;
            unnumbered.slot = 0;
        }
        if (ownNumber && std::memcmp(&unnumbered, &kBlank, sizeof kBlank) == 0) return out.u8(0);

        const std::size_t start = out.buf.size();
        out.u8(1);
        OutAr inner{out, sync};
        inner(unnumbered);
        const auto written = out.buf.begin() + static_cast<std::ptrdiff_t>(start) + 1;
        if (ownNumber && std::equal(written, out.buf.end(), kBlankBytes.begin(), kBlankBytes.end())) {
            out.buf.resize(start);
            out.u8(0);
        } else if constexpr (kNumbered) {
            for (int byte = 0; byte < 4; ++byte) written[1 + byte] = static_cast<u8>(record.slot >> 8 * byte);
        }
        if (snapshot && inner.localSeen) {
            snapshot->bytes(out.buf.data() + flushed, start - flushed);
            OutAr{*snapshot}.slot(record, index);
            flushed = out.buf.size();
        }
    }
    // Many slots of a pool hold the same but for their number: those are copied from the bytes of the one
    // before.
    template<class Record> void pool(const std::vector<Record>& records) {
        out.u32(static_cast<u32>(records.size()));
        std::size_t start = 0, size = 0; // of the bytes of the record before, while they can be copied
        for (u32 i = 0; i < records.size(); ++i) {
            if (size != 0 && sameButNumber(records[i], records[i - 1], i)) {
                const std::size_t at = out.buf.size();
                u8* copy = out.extend(size);
                std::memcpy(copy, out.buf.data() + start, size);
                if constexpr (requires { records[i].slot; })
                    if (size > 1) put(copy += 2, i);
                start = at;
                continue;
            }
            start = out.buf.size();
            const std::size_t before = flushed;
            slot(records[i], i);
            size = flushed == before ? out.buf.size() - start : 0;
        }
    }

    void catchUp() {
        snapshot->bytes(out.buf.data() + flushed, out.buf.size() - flushed);
        flushed = out.buf.size();
    }

private:
    template<Number Value> static void put(u8*& to, Value value) {
        if constexpr (std::endian::native == std::endian::big && sizeof value > 1) {
            auto bytes = std::bit_cast<std::array<u8, sizeof value>>(value);
            std::ranges::reverse(bytes);
            std::memcpy(to, bytes.data(), sizeof value);
        } else {
            std::memcpy(to, &value, sizeof value);
        }
        to += sizeof value;
    }
    template<Number Value, std::size_t count>
    static void put(u8*& to, const std::array<Value, count>& values) {
        for (const Value& value : values) put(to, value);
    }
    // Whether a slot knows its own number, as the one before does, and otherwise holds the same.
    template<class Record> static bool sameButNumber(const Record& record, const Record& before, u32 index) {
        if constexpr (requires { record.slot; }) {
            if (record.slot != index || before.slot != index - 1) return false;
            const auto *a = reinterpret_cast<const char*>(&record),
                       *b = reinterpret_cast<const char*>(&before);
            const auto at = static_cast<std::size_t>(reinterpret_cast<const char*>(&record.slot) - a);
            const std::size_t rest = at + sizeof record.slot;
            return std::memcmp(a, b, at) == 0 && std::memcmp(a + rest, b + rest, sizeof record - rest) == 0;
        } else {
            return std::memcmp(&record, &before, sizeof record) == 0;
        }
    }
    template<Number Value> void one(Value value) {
        if constexpr (std::is_enum_v<Value>)
            one(std::to_underlying(value));
        else if constexpr (std::is_same_v<Value, float>)
            out.f32(value);
        else if constexpr (sizeof value == 1)
            out.u8(static_cast<u8>(value));
        else if constexpr (sizeof value == 2)
            out.u16(static_cast<u16>(value));
        else if constexpr (sizeof value == 4)
            out.u32(static_cast<u32>(value));
        else
            out.u64(static_cast<u64>(value));
    }
    template<class Value, std::size_t count> void one(const std::array<Value, count>& values) {
        if constexpr (Number<Value> && sizeof(Value) == 1)
            out.bytes(values.data(), count);
        else
            for (const Value& value : values) one(value);
    }
    template<class Value> void one(const std::vector<Value>& values) {
        out.u32(static_cast<u32>(values.size()));
        if constexpr (std::is_same_v<Value, u8>)
            out.bytes(values.data(), values.size());
        else
            for (const Value& value : values) one(value);
    }
    template<class Record>
        requires std::is_class_v<Record>
    void one(const Record& record) {
        fields(*this, record);
    }
    template<class Value> void oneLocal(const Value& value) {
        if (!sync) return one(value);
        if constexpr (Number<Value>) localSeen |= value != Value{};
        if (snapshot) {
            catchUp();
            OutAr{*snapshot}(value);
        }
        one(Value{});
        if (snapshot) flushed = out.buf.size();
    }
};

class InAr {
public:
    SaveReader& in;
    u32 version;

    template<class... Values> void operator()(Values&... values) { (one(values), ...); }
    template<class... Values> void flags(Values&... values) { ((values = flag()), ...); }
    template<class... Values> void local(Values&... values) { (one(values), ...); }
    template<class... Values> void since(u32 first, Values&... values) {
        if (version >= first) (*this)(values...);
    }

    template<class Record> void slot(Record& record, u32 index) {
        const u8 marker = in.u8();
        if (marker > 1) throw SaveError("save game: bad slot marker");
        record = blankRecord<Record>(index);
        if (marker) one(record);
    }
    template<class Record> void pool(std::vector<Record>& records, u32 most) {
        const u32 count = in.u32();
        if (count > kMostElements) throw SaveError("save game: bad slot count");
        if (count > most) throw SaveError("save game: inconsistent object pool");
        if (count > in.left()) throw SaveError("save file truncated");
        records.resize(count);
        for (u32 i = 0; i < count; ++i) slot(records[i], i);
    }

private:
    bool flag() {
        const u8 value = in.u8();
        if (value > 1) throw SaveError("save game: bad boolean");
        return value != 0;
    }
    template<Number Value> void one(Value& value) {
        if constexpr (std::is_enum_v<Value>) {
            std::underlying_type_t<Value> number{};
            one(number);
            value = static_cast<Value>(number);
        } else if constexpr (std::is_same_v<Value, bool>)
            value = flag();
        else if constexpr (std::is_same_v<Value, float>)
            value = in.f32();
        else if constexpr (sizeof value == 1)
            value = static_cast<Value>(in.u8());
        else if constexpr (sizeof value == 2)
            value = static_cast<Value>(in.u16());
        else if constexpr (sizeof value == 4)
            value = static_cast<Value>(in.u32());
        else
            value = static_cast<Value>(in.u64());
    }
    template<class Value, std::size_t count> void one(std::array<Value, count>& values) {
        if constexpr (Number<Value> && sizeof(Value) == 1)
            in.bytes(values.data(), count);
        else
            for (Value& value : values) one(value);
    }
    template<class Value> void one(std::vector<Value>& values) {
        const u32 count = in.u32();
        if (count > kMostElements) throw SaveError("save game: bad element count");
        values.clear();
        if constexpr (std::is_same_v<Value, u8>) {
            const auto bytes = in.take(count);
            values.assign(bytes.begin(), bytes.end());
        } else {
            // Grown as it is read: a wrong count takes no more memory than the file can back.
            for (u32 i = 0; i < count; ++i) one(values.emplace_back());
        }
    }
    template<class Record>
        requires std::is_class_v<Record>
    void one(Record& record) {
        fields(*this, record);
    }
};

// Orders have the same form in worlds, replays and on the wire.
template<class Archive> void fields(Archive& ar, Of<Order> auto& o) {
    ar(o.type, o.side, o.slot, o.x, o.y, o.targetSide, o.targetSlot, o.payload);
}
static_assert(sizeof(Order) == 56 || sizeof(void*) != 8);

} // namespace vyr::game
