/*
 * Checks the two ways to draw text: bitmap fonts from the game's data and an embedded TrueType
 * font. The bitmap tests use a made-up font of solid boxes, each one pixel wider than the last, so
 * widths and pixels can be worked out by hand. The TrueType tests mostly compare whole pictures or
 * widths with each other, as the exact shapes are not known here. Both kinds draw to a small test
 * screen, whose pixels are then read back.
 */
#include "render/text/text.h"

#include "formats/data/fonts.h"
#include "formats/text/languages.h"
#include "render/text/translate.h"
#include "support/pixels.h"
#include "support/test_screen.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <functional>

using namespace vyr;
using namespace vyr::render;
using test::pixelsOf;
using test::TestScreen;
using testing::ElementsAre;

namespace {

// Boxes: "!" is 2 x 3 pixels, "\"" 3 x 3, "#" 4 x 3 and so on.
formats::Font boxFont(int glyphs) {
    formats::Font font;
    font.spaceWidth = 5;
    font.firstChar = 33;
    font.spacing = 1;
    font.lineHeight = 3;
    // Codes below 32 become a space; the others stand for themselves.
    for (int i = 0; i < 256; ++i)
        font.charMap[static_cast<std::size_t>(i)] = static_cast<std::uint8_t>(std::max(i, 32));
    for (int i = 0; i < glyphs; ++i) {
        formats::Glyph glyph;
        // Glyph i belongs to character 33 + i, so the width tells which glyph was used.
        glyph.width = i + 2;
        glyph.height = 3;
        glyph.pixels.assign(static_cast<std::size_t>(3 * glyph.width), 1);
        font.glyphs.push_back(glyph);
    }
    return font;
}

TtfFont regular(SDL_Renderer* renderer) {
    std::size_t size = 0;
    const unsigned char* data = embeddedFont("play_regular", size);
    return {renderer, data, size};
}

} // namespace

TEST(BitmapText, DrawsGlyphsWithTheirAdvanceAndShadow) {
    TestScreen screen(64, 16);
    screen.clear(0xffffffff);
    const formats::Font font = boxFont(3);
    TextRenderer text(screen.renderer, font);
    EXPECT_EQ(text.lineHeight(), 3);
    // The box of "!" takes 2 + 1 for the spacing, the space takes 5 without spacing, and "#" takes
    // 4 + 1.
    EXPECT_EQ(text.width("! #", 2), 2 * (3 + 5 + 5));
    EXPECT_EQ(text.draw("! #", 1.4f, 2, rgba(255, 0, 0), 2, true), text.width("! #", 2));
    // The start at 1.4 falls on pixel 1. At scale 2 the box is 4 x 6, so its last pixel is (4, 7),
    // and (5, 8) already belongs to the shadow.
    EXPECT_EQ(screen.pixel(1, 2), rgba(255, 0, 0));
    EXPECT_EQ(screen.pixel(4, 7), rgba(255, 0, 0));
    EXPECT_EQ(screen.pixel(5, 8), rgba(64, 64, 64)); // black at three quarters
    EXPECT_EQ(screen.pixel(8, 4), 0xffffffff);       // the space
    EXPECT_EQ(screen.pixel(17, 2), rgba(255, 0, 0)); // 1.4 + 2 * (3 + 5)
    EXPECT_EQ(text.draw("", 0, 0, 0xffffffff), 0);
}

TEST(BitmapText, MissingCharactersAreReplacedBySimilarOnes) {
    TestScreen screen(8, 8);
    const formats::Font font = boxFont(13); // up to "-"
    const TextRenderer text(screen.renderer, font);
    EXPECT_EQ(text.width("\x96"), text.width("-"));
    // The bytes are code page characters: 0x96 is a dash and 0xab an opening quotation mark.
    EXPECT_EQ(text.width("\xab"), text.width("\""));
    EXPECT_EQ(text.width("\x80"), 5); // nothing like it: a gap
    const formats::Font ascii = boxFont(94);
    const TextRenderer letters(screen.renderer, ascii);
    // One letter may become two: the sharp s counts as "ss" and the joined oe as "oe".
    EXPECT_EQ(letters.width("Größe, cœur"), letters.width("Grosse, coeur"));
    // Code page and Cyrillic flag outlive the test, so they are set to 1252 and false at the end.
    // With them changed, 0xab finds no replacement and leaves a gap of 5.
    formats::lang::setActiveCodepage(1251);
    formats::lang::setBitmapFontsCyrillic(true);
    EXPECT_EQ(text.width("\xab"), 5);
    formats::lang::setBitmapFontsCyrillic(false);
    formats::lang::setActiveCodepage(1252);
}

TEST(BitmapText, AWideFontTakesSeveralRowsOfItsTexture) {
    TestScreen screen(300, 8);
    // The widths 2 to 91 add up to 4185 pixels, too much for one row here.
    const formats::Font font = boxFont(90);
    TextRenderer text(screen.renderer, font);
    const std::string last(1, static_cast<char>(33 + 89));
    text.draw(last, 0, 0, 0xffffffff);
    // The last glyph is 91 wide, so column 90 is filled and 91 is not. A wrong place in the
    // texture would show a part of another box.
    EXPECT_EQ(screen.pixel(90, 2), 0xffffffff);
    EXPECT_EQ(screen.pixel(91, 2), 0xff000000);
}

TEST(TtfText, ReadsUtf8AndCodePageBytes) {
    // One character each of one, two, three and four bytes.
    EXPECT_THAT(TtfFont::decode("a\xd0\x96\xe2\x82\xac\xf0\x9f\x98\x80"),
                ElementsAre('a', 0x416, 0x20ac, 0x1f600));
    // A lone 0xe9 is not valid UTF-8, so the whole text is read byte by byte in the code page.
    EXPECT_THAT(TtfFont::decode("caf\xe9"), ElementsAre('c', 'a', 'f', 0xe9));
    EXPECT_THAT(TtfFont::decode(""), ElementsAre());
    EXPECT_FALSE(isUtf8("cut \xd0"));
}

TEST(TtfText, EqualTextsLookEqual) {
    TestScreen screen(80, 40);
    TtfFont font = regular(screen.renderer);
    ASSERT_TRUE(font.valid());
    // Clears first, so that each picture depends on its own text alone.
    const auto picture = [&](const char* text, float size) {
        screen.clear();
        font.draw(text, 2, 2, size, 0xffffffff);
        return pixelsOf(screen);
    };
    const std::vector<Colour> blank = picture("", 20);
    EXPECT_NE(picture("\xc3\xa9", 20), blank);
    EXPECT_EQ(picture("\xe9", 20), picture("\xc3\xa9", 20));
    EXPECT_EQ(picture("\xee\x80\x80", 20), picture("?", 20)); // no such letter
    // Sizes are rounded to whole ones and have a lower limit: 2 and 4.4 both end at the same size,
    // while 4.5 goes up to the next.
    EXPECT_EQ(picture("A", 2), picture("A", 4.4f));
    EXPECT_NE(picture("A", 4.5f), picture("A", 4.4f));
}

TEST(TtfText, WidthsAreWholeAndKerned) {
    TestScreen screen(8, 8);
    TtfFont font = regular(screen.renderer);
    const float pair = font.width("AVAVAVAV", 64);
    EXPECT_EQ(pair, std::floor(pair));
    // Kerning pulls A and V together, so the eight letters must be more than 8 pixels narrower
    // than their single widths added up.
    EXPECT_LT(pair, 4 * (font.width("A", 64) + font.width("V", 64)) - 8);

    const unsigned char junk[64] = {1, 2, 3};
    TtfFont invalid(screen.renderer, junk, sizeof junk);
    EXPECT_FALSE(invalid.valid());
    // A font that could not be read measures and draws nothing, but may still be called.
    EXPECT_EQ(invalid.width("A", 64) + invalid.draw("A", 0, 0, 64, 0xffffffff), 0);
    EXPECT_FALSE(TtfFont(screen.renderer, nullptr, 0).valid());
}

TEST(TtfText, AFullTextureKeepsTheSpacingAndIsReplaced) {
    TestScreen screen(500, 500);
    TtfFont font = regular(screen.renderer);
    std::string alphabet;
    for (char c = 'A'; c <= 'Z'; ++c) alphabet += c;
    // Letters of this size fill the glyph texture quickly. The second measurement must agree with
    // the first although the texture has changed in between.
    const float before = font.width(alphabet, 500);
    EXPECT_EQ(font.width(alphabet, 500), before);
    screen.clear();
    const std::vector<Colour> blank = pixelsOf(screen);
    font.draw("Z", 0, 0, 500, 0xffffffff);
    // Z comes last in the alphabet, so it has to be drawable even after the others have used up
    // the room.
    EXPECT_NE(pixelsOf(screen), blank);
}
