/*
 * Parses JSON text into a tree of Values and looks up members in it. parse() runs one Parser,
 * whose value() chooses a reader by the next character, and array() and object() call value()
 * again for what they contain. The readers share the position `at_` and return false on failure,
 * with the first message kept in `error`. object() leaves its members sorted by name, and field()
 * needs that order for its binary search, as do str() and size(), which go through it.
 */
#include "formats/archives/json.h"

#include "formats/text/text_tools.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <optional>
#include <utility>

namespace vyr::formats::json {

namespace {

// Bounds the recursion, and with it the use of the stack. The outermost value has depth 0, so 17
// levels are accepted.
constexpr int kDeepest = 17;

class Parser {
public:
    explicit Parser(std::string_view text) : text_(text) {}

    bool value(Value& out, int depth);
    void skipBlanks() {
        while (at_ < text_.size() && std::string_view(" \t\n\r").contains(text_[at_])) ++at_;
    }
    bool atEnd() const { return at_ == text_.size(); }

    std::string error; // the first

private:
    // The result is false in all cases, so that a reader can return the call itself.
    bool fail(std::string_view what) {
        if (error.empty()) error = std::string(what) + " at offset " + std::to_string(at_);
        return false;
    }
    bool next(char c) {
        if (atEnd() || text_[at_] != c) return false;
        ++at_;
        return true;
    }
    bool string(std::string& out);
    bool escape(std::string& out);
    bool hex4(std::uint32_t& unit);
    std::optional<std::uint32_t> lowSurrogate() const;
    bool number(Value& out);
    bool literal(std::string_view word);
    bool array(Value& out, int depth);
    bool object(Value& out, int depth);

    std::string_view text_;
    std::size_t at_ = 0;
};

int hexDigit(char c) {
    if (isDigit(c)) return c - '0';
    c = lowerChar(c);
    return c >= 'a' && c <= 'f' ? c - 'a' + 10 : -1;
}

} // namespace

// `out` should be a fresh Value: "false" does not set `boolean`, and "null" sets nothing at all.
bool Parser::value(Value& out, int depth) {
    if (depth >= kDeepest) return fail("nested too deep");
    skipBlanks();
    if (atEnd()) return fail("unexpected end");
    switch (const char c = text_[at_]) {
    case '"': out.kind = Value::Kind::String; return string(out.string);
    case '[': return array(out, depth);
    case '{': return object(out, depth);
    case 't':
        out.kind = Value::Kind::Bool;
        out.boolean = true;
        return literal("true");
    case 'f': out.kind = Value::Kind::Bool; return literal("false");
    case 'n': return literal("null");
    default: return c == '-' || isDigit(c) ? number(out) : fail("unexpected character");
    }
}

// Compares just the beginning. In "truex" the "x" is left over, and the caller fails on it.
bool Parser::literal(std::string_view word) {
    if (!text_.substr(at_).starts_with(word)) return fail("bad literal");
    at_ += word.size();
    return true;
}

// Takes every character that numbers are made of, and reads the number they begin with.
bool Parser::number(Value& out) {
    out.kind = Value::Kind::Number;
    const char* const first = text_.data() + at_;
    // value() has already found a digit or a minus sign here.
    ++at_;
    while (at_ < text_.size() && (isDigit(text_[at_]) || std::string_view(".eE+-").contains(text_[at_])))
        ++at_;
    // A number beyond the range of a double, such as 1e999, also fails here.
    if (std::from_chars(first, text_.data() + at_, out.number).ec != std::errc{}) return fail("bad number");
    return true;
}

bool Parser::array(Value& out, int depth) {
    out.kind = Value::Kind::Array;
    ++at_;
    skipBlanks();
    // An empty array is recognised just here. After a comma a value must follow, so "[1,]" fails.
    if (next(']')) return true;
    for (;;) {
        if (!value(out.items.emplace_back(), depth + 1)) return false;
        skipBlanks();
        if (next(']')) return true;
        if (!next(',')) return fail("expected ',' or ']'");
    }
}

// Of members with the same name the last one counts.
static void sortMembers(std::vector<Member>& members) {
    // Finds a neighbour that is not strictly greater than the one before. If there is none, the
    // names are in order without duplicates and nothing needs to move.
    const auto unsorted = std::ranges::adjacent_find(members, std::ranges::greater_equal{}, &Member::name);
    if (unsorted == members.end()) return;
    // The sort must be stable: it keeps members of the same name in the order of the text, so the
    // last of a run is also the last one written.
    std::ranges::stable_sort(members, {}, &Member::name);
    std::size_t kept = 0;
    for (std::size_t i = 0; i < members.size(); ++i) {
        // With b:1, a:2, b:3 the sorted order is a:2, b:1, b:3. The first b is passed over and b:3
        // moves into its place, which leaves two members.
        if (i + 1 < members.size() && members[i + 1].name == members[i].name) continue;
        if (kept != i) members[kept] = std::move(members[i]);
        ++kept;
    }
    members.resize(kept);
}

bool Parser::object(Value& out, int depth) {
    out.kind = Value::Kind::Object;
    ++at_;
    skipBlanks();
    if (next('}')) return true;
    for (;;) {
        skipBlanks();
        // The reference stays valid while the value is read, since nested values go into the
        // member itself and not into this list.
        Member& member = out.members.emplace_back();
        if (!string(member.name)) return false;
        skipBlanks();
        if (!next(':')) return fail("expected ':'");
        if (!value(member.value, depth + 1)) return false;
        skipBlanks();
        if (next('}')) break;
        if (!next(',')) return fail("expected ',' or '}'");
    }
    sortMembers(out.members);
    return true;
}

bool Parser::string(std::string& out) {
    if (!next('"')) return fail("expected a string");
    for (;;) {
        // Takes a run of ordinary characters at once. The cast keeps bytes of 0x80 and more, which
        // a signed char holds as negative numbers, from passing for control characters.
        const std::size_t start = at_;
        while (at_ < text_.size() && text_[at_] != '"' && text_[at_] != '\\' &&
               static_cast<unsigned char>(text_[at_]) >= 0x20)
            ++at_;
        out.append(text_, start, at_ - start);
        if (atEnd()) return fail("unterminated string");
        const char c = text_[at_++];
        if (c == '"') return true;
        if (c != '\\') return fail("control character in a string");
        if (!escape(out)) return false;
    }
}

bool Parser::escape(std::string& out) {
    if (atEnd()) return fail("unterminated string");
    const char c = text_[at_++];
    if (c == 'u') {
        std::uint32_t unit = 0;
        if (!hex4(unit)) return false;
        if (unit >= 0xd800 && unit < 0xdc00) {
            if (const auto low = lowSurrogate()) {
                // Joins the halves of a surrogate pair: d83d and de00 give 0x10000 + 0x3d * 1024 +
                // 0x200 = 0x1f600.
                unit = 0x10000 + (unit - 0xd800) * 1024 + (*low - 0xdc00);
                // lowSurrogate() only looked ahead, so the six characters of the second escape are
                // passed here.
                at_ += 6;
            }
        }
        appendUtf8(out, unit);
        return true;
    }
    // The two strings match by position: "n" is at index 5 in the first, and the line feed at
    // index 5 in the second.
    constexpr std::string_view kLetters = "\"\\/bfnrt", kMeant = "\"\\/\b\f\n\r\t";
    const std::size_t found = kLetters.find(c);
    if (found == std::string_view::npos) return fail("bad escape");
    out += kMeant[found];
    return true;
}

bool Parser::hex4(std::uint32_t& unit) {
    // The position is at most the text's size, so the subtraction cannot wrap.
    if (text_.size() - at_ < 4) return fail("short \\u escape");
    for (int i = 0; i < 4; ++i) {
        const int digit = hexDigit(text_[at_++]);
        if (digit < 0) return fail("bad \\u escape");
        unit = unit * 16 + static_cast<std::uint32_t>(digit);
    }
    return true;
}

// The second half of a pair, when it comes next. Anything else there is read as a character of its own.
std::optional<std::uint32_t> Parser::lowSurrogate() const {
    // A parser of its own reads ahead, so that a failed attempt changes neither `at_` nor `error`.
    Parser ahead(text_.substr(at_));
    std::uint32_t unit = 0;
    if (!ahead.next('\\') || !ahead.next('u') || !ahead.hex4(unit)) return std::nullopt;
    return unit >= 0xdc00 && unit < 0xe000 ? std::optional(unit) : std::nullopt;
}

// On failure `out` may hold the part read so far. On success `error` is left as it was.
bool parse(std::string_view text, Value& out, std::string& error) {
    Parser parser(text);
    if (!parser.value(out, 0)) {
        error = parser.error;
        return false;
    }
    parser.skipBlanks();
    if (parser.atEnd()) return true;
    error = "trailing data after the JSON value";
    return false;
}

// A value that is no object has no members, so the result is null as for a missing name. The
// pointer goes into `value` and lives no longer than it.
const Value* field(const Value& value, std::string_view name) {
    const auto found = std::ranges::lower_bound(value.members, name, {}, &Member::name);
    return found != value.members.end() && found->name == name ? &found->value : nullptr;
}

// A missing member, one of another kind and an empty string all give the same result.
std::string str(const Value& value, std::string_view name) {
    const Value* member = field(value, name);
    return member && member->kind == Value::Kind::String ? member->string : std::string();
}

// Gives 0 for anything but a positive whole number below 1e15. Up to there a double holds whole
// numbers exactly, so the cast loses nothing.
std::uint64_t size(const Value& value, std::string_view name) {
    const Value* member = field(value, name);
    const double number = member && member->kind == Value::Kind::Number ? member->number : 0;
    return number > 0 && number < 1e15 && number == std::floor(number) ? static_cast<std::uint64_t>(number)
                                                                       : 0;
}

} // namespace vyr::formats::json
