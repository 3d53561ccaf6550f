/*
 * Checks the digest in three ways: against known values, fed in pieces, and read from a file. The
 * one-call form serves as the measure for the other two, so the known values are what anchors the
 * whole set.
 */
#include "formats/archives/sha256.h"

#include "support/bytes.h"
#include "support/temp_dir.h"

#include <gtest/gtest.h>

using namespace vyr::formats;
using vyr::test::bytesOf;

TEST(Sha256, GivesThePublishedDigests) {
    EXPECT_EQ(Sha256::hex(bytesOf("")), "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855");
    EXPECT_EQ(Sha256::hex(bytesOf("abc")),
              "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
    EXPECT_EQ(Sha256::hex(bytesOf("abcdbcdecdefdefgefghfghighijhijkijkljklmklmnlmnomnopnopq")),
              "248d6a61d20638b8e5c026930c3e6039a33ce45964ff2167f6ecedd419db06c1");
    EXPECT_EQ(Sha256::hex(bytesOf(std::string(1'000'000, 'a'))),
              "cdc76e5c9914fb9281a1c7e284d73e67f1809a48a497200e046d39ccc7112cd0");
}

// Padding takes at least 9 bytes, so 55 is the longest text that fits one block of 64 and 56 needs
// a second. The lengths from 63 to 65 lie around a full block.
TEST(Sha256, TakesPiecesOfAnySize) {
    for (const std::size_t length : {55, 56, 63, 64, 65, 200}) {
        const std::string text(length, 'z');
        Sha256 single, sevens;
        for (std::size_t i = 0; i < length; ++i) single.update(bytesOf(text).subspan(i, 1));
        // Since 7 does not divide 64, a piece can cross a block border: the one from 63 runs to
        // 69.
        for (std::size_t i = 0; i < length; i += 7)
            sevens.update(bytesOf(text).subspan(i, std::min<std::size_t>(7, length - i)));
        EXPECT_EQ(single.finishHex(), Sha256::hex(bytesOf(text)));
        EXPECT_EQ(sevens.finishHex(), Sha256::hex(bytesOf(text)));
    }
}

TEST(Sha256, ReadsFiles) {
    const vyr::test::TempDir dir;
    vyr::test::writeText(dir / "abc", "abc");
    EXPECT_EQ(Sha256::fileHex(dir / "abc"), Sha256::hex(bytesOf("abc")));
    // An unreadable path gives an empty text, not the digest of an empty file.
    EXPECT_EQ(Sha256::fileHex(dir / "missing"), "");
    EXPECT_EQ(Sha256::fileHex(dir.path()), "");
}
