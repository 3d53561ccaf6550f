/*
 * Checks that a read gives all the bytes asked for or fails, for a file and for a window into it.
 */
#include "formats/archives/byte_source.h"

#include "support/temp_dir.h"

#include <gtest/gtest.h>

#include <array>

namespace vyr::formats {
namespace {

TEST(ByteSource, ReadsAllOrNothing) {
    const test::TempDir dir;
    test::writeText(dir / "f", std::string(100, '-') + "12345");
    FileSource file((dir / "f").string());
    ASSERT_TRUE(file.good());
    SubSource part(file, 100, 10); // longer than the file
    std::array<std::uint8_t, 10> buffer{};
    const auto read = [&](ByteSource& source, std::uint64_t offset, std::size_t length) {
        return source.read(offset, std::span(buffer).first(length));
    };
    // The file has 105 bytes, so 104 is the last offset with one.
    EXPECT_TRUE(read(file, 104, 1));
    EXPECT_EQ(buffer[0], '5');
    EXPECT_TRUE(read(file, 105, 0));
    EXPECT_FALSE(read(file, 105, 1));
    // Offset plus length would wrap around to 1 here and look like a place inside the file.
    EXPECT_FALSE(read(file, UINT64_MAX, 2));
    EXPECT_TRUE(read(part, 0, 5));
    EXPECT_EQ(buffer[0], '1');
    EXPECT_FALSE(read(part, 0, 10));
    EXPECT_FALSE(read(part, UINT64_MAX - 1, 4));
    EXPECT_FALSE(FileSource(dir.path().string()).good());
}

} // namespace
} // namespace vyr::formats
