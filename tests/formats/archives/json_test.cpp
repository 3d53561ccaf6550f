/*
 * Checks the JSON reader through two helpers: one wants a successful parse and hands back the
 * value, the other hands back the error text. The tests then look at the value through the lookup
 * functions, which answer a missing or unfit member with null, an empty string or 0 and raise no
 * error.
 */
#include "formats/archives/json.h"

#include <gtest/gtest.h>

#include <utility>

using namespace vyr::formats::json;

static std::string errorOf(std::string_view text) {
    Value value;
    std::string error;
    const bool sound = parse(text, value, error);
    // The return value and the error text must agree, so this is checked for sound input as well
    // as for broken input.
    EXPECT_EQ(sound, error.empty());
    return error;
}

static Value parsed(std::string_view text) {
    Value value;
    std::string error;
    EXPECT_TRUE(parse(text, value, error)) << text << ": " << error;
    return value;
}

TEST(Json, ReadsValues) {
    const Value value = parsed(R"( {"b": [1, -2.5e1, true, null], "a": {"text": "x\n\/"}, "b2": {}} )");
    const Value& list = *field(value, "b");
    ASSERT_EQ(list.items.size(), 4);
    EXPECT_EQ(list.items[1].number, -25);
    EXPECT_TRUE(list.items[2].boolean);
    EXPECT_EQ(list.items[3].kind, Value::Kind::Null);
    EXPECT_EQ(str(*field(value, "a"), "text"), "x\n/");
    EXPECT_EQ(str(value, "b"), "");
    EXPECT_EQ(field(value, "c"), nullptr);
    EXPECT_EQ(field(list, "b"), nullptr);
}

TEST(Json, TheLastOfEqualNamesCounts) {
    const Value value = parsed(R"({"b":1,"a":2,"b":3,"a":4,"c":5})");
    EXPECT_EQ(value.members.size(), 3);
    EXPECT_EQ(field(value, "a")->number, 4);
    EXPECT_EQ(field(value, "b")->number, 3);
    EXPECT_EQ(field(value, "c")->number, 5);
}

TEST(Json, DecodesEscapes) {
    // A high surrogate without its low half is kept as three bytes of its own, so D83D becomes ED
    // A0 BD. In the last case the first one stays alone and the second joins DE00. The literal
    // before "A" is split because A would otherwise be read as another hex digit.
    const std::pair<const char*, const char*> cases[]{
        {R"("\u00e9")", "\xc3\xa9"},
        {R"("\uD83D\uDE00")", "\xf0\x9f\x98\x80"},
        {R"("\ud83d")", "\xed\xa0\xbd"},
        {R"("\ud83d\u0041")", "\xed\xa0\xbd"
                              "A"},
        {R"("\ud83d\ud83d\ude00")", "\xed\xa0\xbd\xf0\x9f\x98\x80"},
    };
    for (const auto& [text, meant] : cases) EXPECT_EQ(parsed(text).string, meant) << text;
}

TEST(Json, SizesAreWholeNumbers) {
    const Value value = parsed(R"({"a":12,"b":12.5,"c":-3,"d":1e15,"e":"7","f":0})");
    EXPECT_EQ(size(value, "a"), 12);
    // A fraction, a negative number, a number too large, a string and a missing name give the same
    // 0 as a real zero, so a caller can't tell them apart.
    for (const char* name : {"b", "c", "d", "e", "f", "g"}) EXPECT_EQ(size(value, name), 0) << name;
}

TEST(Json, SaysWhereAnErrorIs) {
    const std::pair<std::string, const char*> cases[]{
        {"", "unexpected end at offset 0"},
        {"   ", "unexpected end at offset 3"},
        {"[1,2,]", "unexpected character at offset 5"},
        {"[12x]", "expected ',' or ']' at offset 3"},
        {"12x", "trailing data after the JSON value"},
        {"-", "bad number at offset 1"},
        {"1e999", "bad number at offset 5"},
        {"nul", "bad literal at offset 0"},
        {"{1:2}", "expected a string at offset 1"},
        {R"({"a" 1})", "expected ':' at offset 5"},
        {R"({"a":1 "b":2})", "expected ',' or '}' at offset 7"},
        {R"("abc)", "unterminated string at offset 4"},
        {R"("abc\)", "unterminated string at offset 5"},
        {"\"a\nb\"", "control character in a string at offset 3"},
        {R"("\x")", "bad escape at offset 3"},
        {R"("\u12)", "short \\u escape at offset 3"},
        {R"("\u12g4")", "bad \\u escape at offset 6"},
        {std::string(18, '[') + std::string(18, ']'), "nested too deep at offset 17"},
    };
    for (const auto& [text, error] : cases) EXPECT_EQ(errorOf(text), error) << text;
    EXPECT_EQ(errorOf(std::string(17, '[') + std::string(17, ']')), "");
}
