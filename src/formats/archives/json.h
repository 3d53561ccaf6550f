// Reading JSON texts into plain records. Input may come from strangers: nothing here throws, and values nest
// only so deep.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace vyr::formats::json {

struct Member;

struct Value {
    enum class Kind : std::int32_t { Null, Bool, Number, String, Array, Object };

    // Only the field of its kind means anything.
    Kind kind = Kind::Null;
    bool boolean = false;
    double number = 0;
    std::string string{}; // UTF-8 as it came
    std::vector<Value> items{};
    std::vector<Member> members{}; // in the order of their names, each name once
};

struct Member {
    std::string name;
    Value value;
};

// False when the text is not one whole JSON value; the error then says where. `out` must be new.
bool parse(std::string_view text, Value& out, std::string& error);

// Null when the value is no object or has no such member.
const Value* field(const Value& value, std::string_view name);
// The member's text; empty when there is none, or when it is no text.
std::string str(const Value& value, std::string_view name);
// The member as a size in bytes: a whole number above 0 that a file may have. Anything else is 0.
std::uint64_t size(const Value& value, std::string_view name);

} // namespace vyr::formats::json
