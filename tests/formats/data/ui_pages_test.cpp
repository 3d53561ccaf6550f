/*
 * Feeds the readers of widget pages, menu tables and colour tables with files made of
 * length-prefixed strings. A page is a flat list of lines, so the checks settle which line opens a
 * widget, which one closes it and which become its fields. Pages and menu tables may announce more
 * than the file holds, while a colour table that is cut short is an error.
 */
#include "formats/data/ui_pages.h"

#include "support/bytes.h"
#include "support/tiny_game.h"

#include <gmock/gmock.h>

namespace vyr::formats {
namespace {

using test::bytesOf;
using test::littleEndian;
using testing::ElementsAre;

std::string text(const std::string& value) {
    return littleEndian(value.size(), 2) + value;
}

UilPage page(const std::vector<std::string>& lines) {
    std::string file = littleEndian(lines.size() + 5, 4); // it may end early
    for (const std::string& line : lines) file += text(line);
    return parseUil(bytesOf(file));
}

TEST(UiPages, WidgetsBeginAndEndWithTheirLines) {
    // The BUTTON line inside BACKGROUND opens nothing, and the "1,2" there leaves x at 0, hence
    // three widgets. "abc" is no size, so the button's width stays 0.
    const UilPage menu =
        page({"END_nothing", "BUTTONS a", "// BUTTON hidden", "BACKGROUND", "1,2", "BUTTON x",
              "END_BACKGROUND", "BUTTON_OK  Quit extra", " 10 , 20 // place", "abc", "one", "", "three",
              "END_", "LISTBOXEMPTYSLOT", "-3\t,4", "5 6", "open"});
    ASSERT_EQ(menu.widgets.size(), 3u);
    EXPECT_EQ(menu.widgets[0].kind, "BACKGROUND");
    EXPECT_EQ(menu.widgets[0].x, 0);
    const UilWidget& button = *menu.find("Quit");
    EXPECT_EQ(button.kind, "BUTTON");
    EXPECT_EQ(button.variant, "_OK");
    EXPECT_EQ(button.x, 10);
    EXPECT_EQ(button.y, 20);
    EXPECT_EQ(button.width, 0);
    // The empty line must stay a field, since commands are found by position, from index 9 on.
    EXPECT_THAT(button.fields, ElementsAre("one", "", "three"));
    const UilWidget& list = menu.widgets[2];
    EXPECT_EQ(list.kind, "LISTBOXEMPTYSLOT");
    EXPECT_EQ(list.name, "");
    EXPECT_EQ(list.x, -3);
    EXPECT_EQ(list.height, 6);
    // The page ends without an END_ line, and the widget still open is kept.
    EXPECT_THAT(list.fields, ElementsAre("open"));
    EXPECT_EQ(menu.find("quit"), nullptr);
}

TEST(UiPages, CommandsStandBehindTheFixedFields) {
    UilWidget button{.kind = "BUTTON", .variant = "", .name = "", .fields = {}};
    for (int i = 0; i < 11; i++) button.fields.push_back(std::to_string(i));
    EXPECT_THAT(button.commands(), ElementsAre("9", "10"));
    EXPECT_EQ(button.field(20), "");
    button.fields.resize(9);
    EXPECT_TRUE(button.commands().empty());
}

TEST(UiPages, TablesOfPagesAndColours) {
    // Three menus are announced and two are there. A page name ends at its first dot or zero byte:
    // "a.b.uil" gives "a".
    const auto menus = parseMenus(bytesOf(littleEndian(3, 4) + text("Main") + text("a.b.uil") + "12345678" +
                                          text("Other") + text(std::string("ab\0cd", 5)) + "12345678"));
    EXPECT_EQ(menus.size(), 2u);
    EXPECT_EQ(menus.at("Main"), "a");
    EXPECT_EQ(menus.at("Other"), "ab");
    const std::string colours = littleEndian(2, 4) + text("Red") + littleEndian(0xFF0000, 4) + text("Red") +
                                littleEndian(0xEE0000, 4);
    // Of two equal names the later one wins.
    EXPECT_EQ(parseUiColours(bytesOf(colours)).at("Red"), 0xEE0000u);
    EXPECT_EQ(test::errorOf([&] { parseUiColours(bytesOf(colours.substr(0, colours.size() - 1))); }),
              "unexpected end of data");
}

} // namespace
} // namespace vyr::formats
