/*
 * Checks how room numbers become codes, how codes and links are read from what a player enters,
 * how links are written, and how passwords are hashed. A code has six letters, with an optional
 * region before it. Reading is generous with spaces, dashes and case, while the written form is
 * fixed.
 */
#include "rendezvous/room_code.h"

#include <gtest/gtest.h>

using namespace corvane;

// The number is written in base 24 with the lowest digit first, so 24 becomes AB. 24 to the power
// of 6 is 191102976, where the codes begin again.
TEST(RoomCode, NumbersBecomeCodes) {
    for (const auto& [number, code] :
         {std::pair{0, "AAAAAA"}, {1, "BAAAAA"}, {24, "ABAAAA"}, {191'102'976, "AAAAAA"}})
        EXPECT_EQ(makeRoomCode(static_cast<std::uint64_t>(number)), code);
}

TEST(RoomCode, WhatPlayersTypeOrPasteIsUnderstood) {
    struct Case {
        const char *text, *region, *code, *server; // no code: refused
    };
    // Spaces and dashes are dropped and the last six letters are the code; what stands before them
    // is the region, so ABCDEFGHJ splits into ABC and DEFGHJ. A server with a port of 0 or 70000
    // is dropped while the room is kept, and the last of several servers counts. The scheme may be
    // in capitals, the word join may not.
    for (const auto& [text, region, code, server] : {
             Case{"abcdef", "", "ABCDEF", ""},
             Case{"ABC-DEF", "", "ABCDEF", ""},
             Case{"EU-ABCDEF", "EU", "ABCDEF", ""},
             Case{" eu abcdef\n", "EU", "ABCDEF", ""},
             Case{"EUABCDEF", "EU", "ABCDEF", ""},
             Case{"EU - ABCDEF", "EU", "ABCDEF", ""},
             Case{"EU-ABC-DEF", "EU", "ABCDEF", ""},
             Case{"ABCDEFGHJ", "ABC", "DEFGHJ", ""},
             Case{"ABCDE", "", "", ""},
             Case{"E.U-ABCDEF", "", "", ""},
             Case{"EU-ABCDE1", "", "", ""},
             Case{"ABCDEI", "", "", ""},
             Case{"", "", "", ""},
             Case{"corvane://join/EU-ABCDEF", "EU", "ABCDEF", ""},
             Case{"corvane://join/EU-ABCDEF/", "EU", "ABCDEF", ""},
             Case{"CORVANE://join/EU-ABCDEF?server=rv1:47300", "EU", "ABCDEF", "rv1:47300"},
             Case{"corvane://join/EU-ABCDEF#server=rv1", "EU", "ABCDEF", "rv1"},
             Case{"corvane://join/EU-ABCDEF?server=rv1:0", "EU", "ABCDEF", ""},
             Case{"corvane://join/EU-ABCDEF?server=rv1:70000", "EU", "ABCDEF", ""},
             Case{"corvane://join/EU-ABCDEF?x=1&server=a&server=b", "EU", "ABCDEF", "b"},
             Case{"https://example.invalid/join/EU-ABCDEF", "EU", "ABCDEF", ""},
             Case{"corvane://JOIN/EU-ABCDEF", "", "", ""},
             Case{"ftp://host/join/EU-ABCDEF", "", "", ""},
             Case{"/join/EU-ABCDEF", "", "", ""},
         }) {
        std::string r, c, s;
        const bool ok = parseInvite(text, r, c, s);
        EXPECT_EQ(ok, *code != 0) << text;
        // The results are compared only where the text was accepted.
        if (!ok) continue;
        EXPECT_EQ(r, region) << text;
        EXPECT_EQ(c, code) << text;
        EXPECT_EQ(s, server) << text;
    }
    EXPECT_EQ(normalizeRegion("u s1"), "US1");
    // Joined together, the two are empty only if each of them is refused.
    EXPECT_EQ(normalizeRegion("us-east") + normalizeRegion("ABCDEFGHJ"), "");
}

TEST(RoomCode, LinksNameRoomAndServer) {
    // An empty server leaves out the query, and an empty region leaves out its dash.
    EXPECT_EQ(makeInviteLink(displayRoomCode("EU", "ABCDEF"), ""), "corvane://join/EU-ABCDEF");
    EXPECT_EQ(makeInviteLink(displayRoomCode("", "ABCDEF"), "rv1:47300"),
              "corvane://join/ABCDEF?server=rv1:47300");
}

TEST(RoomCode, OnlyAnEmptyPasswordHashesToNothing) {
    EXPECT_EQ(passwordHash(""), 0u);
    // Case and trailing spaces count, unlike in room codes.
    EXPECT_NE(passwordHash("a"), passwordHash("A"));
    EXPECT_NE(passwordHash("a"), passwordHash("a "));
    EXPECT_EQ(passwordHash("sand"), 1034658293079315541u); // every machine must give the same
}
