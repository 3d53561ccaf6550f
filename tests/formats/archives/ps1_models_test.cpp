/*
 * Builds a small program file holding one model and its texture, parses it and checks the meshes
 * and pixels that result. The error cases spoil one word of the same good file, so the builder's
 * offsets and the case table depend on each other: moving a section means changing both.
 */
#include "formats/archives/ps1_models.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <initializer_list>

namespace vyr::formats::ps1 {
namespace {

// An address in the file becomes a file position by taking away this base and adding 2048. The
// model at byte 3000 is thus entered in the table as 0x80010000 + 952.
constexpr std::uint32_t kAddress = 0x80010000; // of the file's byte 2048
constexpr std::size_t kHmd = 3000, kTexture = 3600, kTable = 2048;

// A program file with one model: its first block is a roof that leans up to the back, its second a triangle.
class Program {
public:
    Program() : bytes_(4096) {
        const std::string_view mark = "PS-X EXE";
        std::ranges::copy(mark, bytes_.begin());
        words(24, {kAddress});
        entry("trike");
        // 3 blocks; primitive section at word 8, polygons 40, vertices 60, normals 70, coordinates 80.
        words(kHmd, {0x50, 0, 8, 3, 0, 16, 20, 0, 0, 8, 40, 60, 70, 80});
        words(kHmd + 4 * 18, {1, 20, 1 << 16, 0});                      // block 1: a quad in one colour
        // The last word counts from the start of the polygon section at word 40. The quad takes
        // five words there, so the triangle begins at 5, which is word 45.
        words(kHmd + 4 * 22, {1, 13 | 1 << 21, 1 << 16, 5});            // block 2: a textured triangle, unlit
        words(kHmd + 4 * 40, {0x0000ff, 0, 1 << 16, 2 << 16, 3 << 16}); // the quad
        words(kHmd + 4 * 45, {0x0000, 0x0001, 0x0100, 0, 1 << 16, 2 << 16});
        vertex(0, {0, 0, 0});
        vertex(1, {80, 0, 0});
        vertex(2, {0, -80, 160});
        vertex(3, {80, -80, 160});
        words(kHmd + 4 * 70, {0xf0000000, 0}); // y is -4096
        words(kHmd + 4 * 80, {2});
        // Coordinate records take 80 bytes and follow the count. This writes the shift of the
        // second record, at its byte 24, and that is the one the triangle's block is moved by.
        words(kHmd + 4 * 81 + 80 + 24, {8, 16, 24});
        // 16 colours, the first see-through; 4 x 1 pixels.
        words(kTexture + 8, {0x10, 8, 44, 0, 1 << 16 | 16, 31 << 16});
        // The pixel word 0x0011 is read from its lowest four bits up, giving colours 1, 1, 0, 0:
        // two red pixels, then two see-through ones.
        words(kTexture + 8 + 52, {14, 0, 1 << 16 | 1, 0x0011});
    }
    // Values are stored lowest byte first and there is no check against the 4096 bytes, so a
    // caller must stay inside them.
    void words(std::size_t at, std::initializer_list<std::uint32_t> values) {
        for (const std::uint32_t value : values)
            for (int i = 0; i < 4; ++i) bytes_[at++] = static_cast<std::uint8_t>(value >> (8 * i));
    }
    void entry(std::string_view name) {
        words(kTable, {kAddress + kHmd - 2048, kAddress + kTexture - 2048, 0, 0, 0});
        std::ranges::copy(name, bytes_.begin() + kTable + 8);
    }
    bool parse() { return parseModels(bytes_, models, error); }

    std::vector<Model3D> models;
    std::string error;

private:
    void vertex(std::size_t index, std::array<std::int16_t, 3> at) {
        // Going through the unsigned 16-bit type keeps the sign of a negative number out of the
        // other half of the word: -80 becomes 0xFFB0 and not 0xFFFFFFB0.
        const auto part = [&](std::size_t i) { return std::uint32_t{static_cast<std::uint16_t>(at[i])}; };
        words(kHmd + 4 * 60 + 8 * index, {part(0) | part(1) << 16, part(2)});
    }
    std::vector<std::uint8_t> bytes_;
};

TEST(Ps1Models, ReadsBlocksAndTexture) {
    Program program;
    ASSERT_TRUE(program.parse()) << program.error;
    ASSERT_EQ(program.models.size(), 1u);
    const Model3D& model = program.models[0];
    EXPECT_EQ(model.name, "trike");
    EXPECT_EQ(model.albedo, (std::vector<std::uint32_t>{0xff0000ff, 0xff0000ff, 0, 0}));
    ASSERT_EQ(model.body.vertices.size(), 6u);
    // The file's corner 2 is (0, -80, 160). Lengths are divided by 8 and y and z change sign,
    // which gives (0, 10, -20). It comes second because corners 1 and 2 trade places.
    EXPECT_EQ(model.body.vertices[1].position, (Vec3{0, 10, -20}));
    EXPECT_EQ(model.body.vertices[0].normal.y, 1);
    EXPECT_EQ(model.body.vertices[0].colour, (std::array<float, 4>{1, 0, 0, 1}));
    ASSERT_EQ(model.plainPart.vertices.size(), 3u);
    // This is the file's corner 1: x is (80 + 8) / 8 = 11 and y is -(0 + 16) / 8 = -2. Its texture
    // column 1 of 4 is taken at the middle of the pixel, hence 1.5 / 4.
    const MeshVertex& corner = model.plainPart.vertices[2]; // moved with its block, then turned round
    EXPECT_EQ(corner.position.x, 11);
    EXPECT_EQ(corner.position.y, -2);
    EXPECT_EQ(corner.params.lit, 0);
    EXPECT_EQ(corner.uv, (std::array<float, 2>{1.5f / 4, 0.5f}));
}

TEST(Ps1Models, SaysWhatIsWrong) {
    struct Case {
        std::size_t at;
        std::uint32_t word;
        const char* error;
    };
    // Once the table is found, an error begins with the model's name. Clearing the word at the
    // table's byte 8 wipes the first four letters of that name, and then no table is recognised at
    // all.
    for (const Case& c : {
             Case{0, 0, "not a PS-X EXE"},
             Case{kTable + 8, 0, "model table not found in TORV.EXE"},
             Case{kHmd, 1, "trike: not an HMD"},
             Case{kHmd + 12, 65, "trike: bad HMD header"},
             Case{kHmd + 36, 99, "trike: bad primitive header"},
             Case{kHmd + 4 * 80, 65, "trike: bad coordinate section"},
             Case{kHmd + 4 * 18, 17, "trike: bad block"},
             Case{kHmd + 4 * 19, 1, "trike: unknown polygon type"},
             Case{kHmd + 4 * 21, 0xffffffff, "trike: polygon outside the file"},
             Case{kHmd + 4 * 42, 0xffff0000, "trike: bad vertex indices"},
             Case{kHmd + 44, 0x7fffffff, "trike: vertices outside the file"},
             Case{kTexture + 12, 9, "trike: no texture"},
         }) {
        Program program;
        program.words(c.at, {c.word});
        EXPECT_FALSE(program.parse());
        EXPECT_EQ(program.error, c.error);
    }
}

TEST(Ps1Models, Names) {
    EXPECT_EQ(modelForUnit("STEALTH_RAIDER"), "trike");
    EXPECT_EQ(modelForUnit("trike"), "");
    EXPECT_EQ(modelForBuilding("MORVASKAR BARRACKS", "BARRACKS"), "m_barrak");
    EXPECT_EQ(modelForBuilding("IMPERIAL", "BARRACKS"), "");
    EXPECT_EQ(modelForBuilding("", "SP_OUTPOST"), "outpst");
}

} // namespace
} // namespace vyr::formats::ps1
