/*
 * Writes small glTF files, loads them with loadGltfModel and compares the model with numbers
 * worked out by hand. GlbMaker collects the vertex data and pictures and returns their indices,
 * which the tests put into the JSON text they pass to its file(). The fixture's load() stores that
 * as a.glb and fills the shared model and error, so a test may load several times in turn. Later
 * tests cover broken files, the node readers and the sample pack. One glTF unit comes out as 32 in
 * the model.
 */
#include "render3d/models/gltf_import.h"

#include "render3d/models/glb.h"
#include "render3d/models/skinning.h"
#include "support/png.h"
#include "support/temp_dir.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <format>

namespace vyr::render3d {
namespace {

using formats::MeshVertex;
using testing::HasSubstr;

// Three corners, counter-clockwise seen from positive z, so the triangle's own normal is (0, 0,
// 1).
const std::vector<float> kTriangle = {0, 0, 0, 1, 0, 0, 0, 1, 0};

// Each test gets a new folder and an empty GlbMaker. Within a test the maker keeps growing, so
// indices from earlier calls stay valid for later files.
class Gltf : public testing::Test {
protected:
    bool load(const std::string& bytes, const GltfAdjust& adjust = {}) {
        test::writeText(folder / "a.glb", bytes);
        return loadGltfModel(folder / "a.glb", adjust, model, error);
    }
    std::string png(int size, std::uint32_t pixel) {
        // Goes through a file because the writer only writes to a path; the bytes are then read
        // back to be put into a model.
        test::writePng(folder / "p.png", size, size, {pixel});
        return test::readText(folder / "p.png");
    }

    test::TempDir folder;
    Model3D model;
    std::string error;
    GlbMaker glb;
};

void expectNear(Vec3 a, Vec3 b) {
    EXPECT_NEAR(a.x, b.x, 1e-3);
    EXPECT_NEAR(a.y, b.y, 1e-3);
    EXPECT_NEAR(a.z, b.z, 1e-3);
}

TEST_F(Gltf, PlacesMeshesPivotAndAnchors) {
    const std::string position = glb.floats("VEC3", 3, kTriangle);
    // Together these turn a point's x into z, scale it by 2 * 32 = 64 and lift it by 32. The lift
    // is not scaled by 2.
    const GltfAdjust adjust{.scale = 2, .yaw = 90, .y = 1, .anchors = {{.name = "fx_smoke", .x = 1}}};
    ASSERT_TRUE(
        load(glb.file(R"("meshes":[{"primitives":[{"attributes":{"POSITION":)" + position + R"(}}]}],"nodes":[
        {"name":"hull","mesh":0,"children":[1,3]},
        {"name":"Turret","mesh":0,"translation":[0,0.5,0],"children":[2]},
        {"name":"FX_Muzzle","translation":[1,0,0],"scale":[3,3,3]},
        {"name":"fx_smoke"},{"name":"Eye_L"}])"),
             adjust))
        << error;
    ASSERT_EQ(model.body.vertices.size(), 3u);
    ASSERT_EQ(model.turret.vertices.size(), 3u);
    // Corner (1, 0, 0) goes to z = 64 by the yaw, and y is the lift alone.
    expectNear(model.body.vertices[1].position, {0, 32, 64});
    // (1 + 0.5) * 64 + 32 = 128: the node's translation is scaled, then lifted.
    expectNear(model.turret.vertices[2].position, {0, 128, 0});
    expectNear(model.turretPivot, {0, 64, 0});
    expectNear(model.body.vertices[0].normal, {-1, 0, 0}); // of the triangle: the file has none
    EXPECT_EQ(model.body.vertices[0].weights[0], 255);

    ASSERT_EQ(model.anchors.size(), 3u);
    // The node is called Eye_L in the file: an eye becomes a glint anchor, with its name in small
    // letters.
    EXPECT_EQ(model.anchors[0].name, "fx_glint_eye_l");
    EXPECT_EQ(model.anchors[1].name, "fx_muzzle");
    // The muzzle hangs below the turret node and so belongs to the turret. Its size is the node's
    // scale.
    EXPECT_TRUE(model.anchors[1].turret);
    EXPECT_EQ(model.anchors[1].size, 3);
    expectNear(model.anchors[1].position, {0, 64, 64});
    expectNear(model.anchors[1].direction, {0, 1, 0});
    // Node -1 means that no node carries it. Its x of 1 goes through the same scale, yaw and lift
    // as the mesh, whereas the file's own fx_smoke sits at the origin.
    EXPECT_EQ(model.anchors[2].node, -1); // the one of the adjustment counts
    expectNear(model.anchors[2].position, {0, 32, 64});
    expectNear(formats::transformPoint(model.skeleton.rootTransform, {1, 0, 0}), {0, 32, 64});
}

// Lamps and wheels of one side are often those of the other, mirrored.
TEST_F(Gltf, MirroredPartsShowTheirFront) {
    const std::string position = glb.floats("VEC3", 3, kTriangle);
    // The normals are given, so the loader cannot simply take them from the corners' order.
    const std::string normal = glb.floats("VEC3", 3, {0, 0, 1, 0, 0, 1, 0, 0, 1});
    ASSERT_TRUE(
        load(glb.file(R"("meshes":[{"primitives":[{"attributes":{"POSITION":)" + position + R"(,"NORMAL":)" +
                      normal + R"(}}]}],"nodes":[{"mesh":0},{"mesh":0,"scale":[-1,1,1]}])")))
        << error;
    ASSERT_EQ(model.body.vertices.size(), 6u);
    for (const std::size_t i : {0u, 3u}) {
        const MeshVertex* v = &model.body.vertices[i];
        // A scale of -1 in x reverses the order of the corners. Unless the loader swaps two of
        // them back, this product points away from the normal for the second copy, which starts at
        // vertex 3.
        const Vec3 front = formats::cross(v[1].position - v[0].position, v[2].position - v[0].position);
        EXPECT_GT(formats::dot(front, v->normal), 0) << i;
    }
}

TEST_F(Gltf, SkinsRestWhereTheirJointsAre) {
    const std::string position = glb.floats("VEC3", 3, kTriangle);
    const std::string joints =
        glb.accessor<std::uint8_t>("VEC4", 5121, {1, 2, 0, 0, 1, 9, 0, 0, 1, 0, 0, 0}, 4);
    const std::string weights = glb.floats("VEC4", 4, {.5f, .5f, 0, 0, 1, 1, 0, 0, 0, 0, 0, 0});
    const std::string times = glb.floats("SCALAR", 1, {0, 1});
    const std::string turns = glb.floats("VEC4", 4, {0, 0, 0, 1, 0, 0, 1, 0});
    // The mesh's node is moved by 9 on each axis to show that a skinned mesh ignores it. The
    // second channel moves "weights", which the loader leaves out.
    ASSERT_TRUE(load(glb.file(std::format(
        R"("meshes":[{{"primitives":[{{"attributes":{{"POSITION":{},"JOINTS_0":{},"WEIGHTS_0":{}}}}}]}}],
        "nodes":[{{"mesh":0,"skin":0,"translation":[9,9,9]}},{{"name":"a"}},{{"name":"b"}},{{"name":"c"}}],
        "skins":[{{"joints":[3,2,1]}}],
        "animations":[{{"channels":[{{"sampler":0,"target":{{"node":2,"path":"rotation"}}}},
            {{"sampler":0,"target":{{"node":2,"path":"weights"}}}}],
            "samplers":[{{"input":{},"output":{}}}]}}])",
        position, joints, weights, times, turns))))
        << error;
    EXPECT_TRUE(model.skinned);
    const std::vector<MeshVertex>& v = model.body.vertices;
    EXPECT_EQ(v[0].joints, (std::array<std::uint8_t, 4>{2, 1, 3, 3}));
    // Two halves of 255 are 127.5 each; they are rounded so that the sum is still exactly 255.
    EXPECT_EQ(v[0].weights, (std::array<std::uint8_t, 4>{127, 128, 0, 0}));
    EXPECT_EQ(v[1].weights, (std::array<std::uint8_t, 4>{255, 0, 0, 0})); // there is no joint 9
    // A vertex without any weight keeps none and is not tied to a joint in its place.
    EXPECT_EQ(v[2].weights, (std::array<std::uint8_t, 4>{}));
    expectNear(v[1].position, {32, 0, 0}); // the skin's joints, not the mesh's node
    ASSERT_EQ(model.skeleton.animations.size(), 1u);
    EXPECT_EQ(model.skeleton.animations[0].name, "anim0");
    EXPECT_EQ(model.skeleton.animations[0].duration, 1);
    ASSERT_EQ(model.skeleton.animations[0].channels.size(), 1u);
    std::vector<float> palette;
    posePalette(model.skeleton, 0, 1, palette);
    // Each node has 16 floats, so 32 is the first of node 2. The last key, at 1 s, is half a turn
    // about z, where the cosine is -1.
    EXPECT_NEAR(palette[32], -1, 1e-5); // node 2 half round
}

TEST_F(Gltf, MaterialsBecomeColoursAndTextures) {
    const std::string position = glb.floats("VEC3", 3, kTriangle);
    const std::string uv = glb.floats("VEC2", 2, {0, 0, 1, 0, 0, 1});
    // The glow picture is smaller than the base picture, so the two have to be brought to one size
    // before they can share pixels.
    const std::string base = png(8, 0xff204060), light = png(4, 0xff0000ff), normal = png(8, 0xffff8080);
    const auto bytes = [](const std::string& text) {
        return std::span(reinterpret_cast<const std::uint8_t*>(text.data()), text.size());
    };
    const std::string images =
        std::format(R"({{"bufferView":{}}},{{"bufferView":{},"mimeType":"image/png"}},
        {{"bufferView":{}}})",
                    glb.picture(bytes(base)), glb.picture(bytes(light)), glb.picture(bytes(normal)));
    // The first primitive uses material 1 and the second material 0, so vertices 0 to 2 are the
    // textured skin and 3 to 5 the lamp.
    const std::string file = glb.file(std::format(
        R"("images":[{}],"textures":[{{"source":0}},{{"source":1}},{{"source":2}}],
        "meshes":[{{"primitives":[
            {{"attributes":{{"POSITION":{},"TEXCOORD_0":{}}},"material":1}},
            {{"attributes":{{"POSITION":{}}},"material":0}}]}}],
        "nodes":[{{"mesh":0}}],"materials":[
        {{"name":"HOUSE LAMP","emissiveFactor":[1,0,0],"pbrMetallicRoughness":{{"baseColorFactor":[0.5,1,0,1],"roughnessFactor":0.25}}}},
        {{"pbrMetallicRoughness":{{"baseColorTexture":{{"index":0}},"metallicFactor":0.5}},"emissiveFactor":[0,0,1],
          "emissiveTexture":{{"index":1}},"normalTexture":{{"index":2}}}}])",
        images, position, uv, position));
    ASSERT_TRUE(load(file)) << error;
    EXPECT_EQ(model.albedoWidth, 8);
    // The base colour is unchanged and the glow goes into alpha, where 0x80 already stands for the
    // full amount. Pixel 9 is the second one of the second row.
    EXPECT_EQ(model.albedo[9], 0x80204060u); // full glow
    EXPECT_TRUE(model.glowInAlpha);
    // Without a roughness picture a single pixel serves the whole material. The metallic factor of
    // 0.5 becomes 0x80, and the top byte, the house colour, is 0.
    EXPECT_EQ(model.materialMap, std::vector<std::uint32_t>{0x0080ffff});
    const MeshVertex &skin = model.body.vertices[0], &lamp = model.body.vertices[3];
    EXPECT_EQ(skin.params.textured, 1);
    EXPECT_EQ(skin.params.lit, 1); // around what glows in its picture
    EXPECT_EQ(lamp.params.textured, 0);
    // It is the word HOUSE in the material's name that sets this.
    EXPECT_EQ(lamp.params.house, 1);
    EXPECT_EQ(lamp.params.lit, 0);
    // Gloss is the reverse of roughness: 1 - 0.25.
    EXPECT_EQ(lamp.pbr.gloss, 0.75f);
    // Factors in the file are linear; 0.5 becomes 0.7354 as an sRGB value.
    EXPECT_NEAR(lamp.colour[0], 0.7354f, 1e-3);

    // Prepared textures take the place of the plain pixels, which are then released.
    ASSERT_TRUE(load(file, {.prepareTextures = true, .textureCaps = {true}}));
    EXPECT_TRUE(model.pbr);
    EXPECT_TRUE(model.albedo.empty() && model.normalMap.empty());
    EXPECT_EQ(model.albedoTexture.format, PreparedTexture::Format::Bc3);
    EXPECT_EQ(model.normalTexture.format, PreparedTexture::Format::Bc5);
    ASSERT_TRUE(load(file, {.skipTextures = true}));
    EXPECT_TRUE(model.albedo.empty());
    // Leaving the pictures out must not change the vertices, which still say that they are
    // textured and lit.
    EXPECT_EQ(model.body.vertices[0].params.textured, 1);
    EXPECT_EQ(model.body.vertices[0].params.lit, 1);
}

// The alpha of the roughness picture says where the side's colour shows; most programs write none.
TEST_F(Gltf, RoughnessWithoutAlphaHasNoHouseColour) {
    const std::string position = glb.floats("VEC3", 3, kTriangle);
    const std::vector<std::uint8_t> rgb{
        137, 80,  78, 71, 13, 10,  26,  10, 0,   0,   0,   13,  73,  72, 68,  82, 0,   0,
        0,   1,   0,  0,  0,  1,   8,   2,  0,   0,   0,   144, 119, 83, 222, 0,  0,   0,
        12,  73,  68, 65, 84, 120, 156, 99, 104, 104, 104, 0,   0,   3,  4,   1,  129, 75,
        211, 210, 16, 0,  0,  0,   0,   73, 69,  78,  68,  174, 66,  96, 130}; // one grey pixel
    const std::string own = png(1, 0x80808080);
    // Each picture is paired with the house colour it should give: 0 without alpha, and the alpha
    // of 0x80, which is 128, with it.
    for (const auto& [picture, house] : {std::pair{rgb, 0u}, {{own.begin(), own.end()}, 128u}}) {
        // The maker is not reset between the rounds, so the second picture gets a view of its own
        // and the file has to name that one.
        const int view = std::stoi(glb.picture(picture));
        ASSERT_TRUE(load(glb.file(std::format(
            R"("images":[{{"bufferView":{0}}}],"textures":[{{"source":0}}],
            "meshes":[{{"primitives":[{{"attributes":{{"POSITION":{1}}},"material":0}}]}}],"nodes":[{{"mesh":0}}],
            "materials":[{{"normalTexture":{{"index":0}},"pbrMetallicRoughness":{{
                "baseColorTexture":{{"index":0}},"metallicRoughnessTexture":{{"index":0}}}}}}])",
            view, position))))
            << error;
        ASSERT_EQ(model.materialMap.size(), 1u);
        // The top byte of a material pixel is the share of the house colour.
        EXPECT_EQ(model.materialMap[0] >> 24, house);
    }
}

TEST_F(Gltf, BrokenFilesFailOrLoseTheirBrokenParts) {
    const std::string position = glb.floats("VEC3", 3, kTriangle);
    // The second triangle asks for corner 3, but there are only corners 0 to 2. It is dropped and
    // the first one stays.
    const std::string indices = glb.accessor<std::uint16_t>("SCALAR", 5123, {0, 1, 2, 0, 1, 3}, 1);
    const std::string mesh =
        std::format(R"("meshes":[{{"primitives":[{{"attributes":{{"POSITION":{}}},"indices":{}}}]}}],)",
                    position, indices);
    const std::string good = glb.file(mesh + R"("nodes":[{"mesh":0}])");
    ASSERT_TRUE(load(good)) << error;
    EXPECT_EQ(model.body.vertices.size(), 3u); // without the triangle beyond the corners

    // Two nodes that are each other's child would send a walk down the tree round for ever, so the
    // whole file is refused.
    EXPECT_FALSE(load(glb.file(mesh + R"("nodes":[{"mesh":0,"children":[1]},{"children":[0]}])")));
    EXPECT_THAT(error, HasSubstr("cannot parse "));
    EXPECT_FALSE(load(glb.file(mesh + R"("nodes":[{}])")));
    EXPECT_THAT(error, HasSubstr("no triangles in "));
    // This is plain JSON without the binary frame, and its buffer is a file outside the model's
    // folder.
    EXPECT_FALSE(load(R"({"buffers":[{"byteLength":4,"uri":"../p.png"}]})"));
    EXPECT_THAT(error, HasSubstr("cannot load the buffers of "));
    EXPECT_FALSE(loadGltfModel(folder / "none.glb", {}, model, error));
    // Cuts the file off at every third length. Each cut has to fail cleanly, whether it falls in
    // the header, the JSON or the data.
    for (std::size_t size = 0; size < good.size(); size += 3)
        EXPECT_FALSE(load(good.substr(0, size))) << size;

    // Counts that nothing backs.
    std::string counts = good;
    // Replaces the key and its first digit, nine characters for nine, so the lengths in the file's
    // header still hold. Both counts now say 9, while the views hold 3 positions and 6 indices.
    for (std::size_t at = 0; (at = counts.find("\"count\":", at)) != std::string::npos; ++at)
        counts.replace(at, 9, "\"count\":9");
    ASSERT_TRUE(load(counts));
    EXPECT_EQ(model.body.vertices.size(), 3u);
    // More corners than memory could hold, from one byte each.
    const std::string many =
        glb.accessor<std::uint8_t>("SCALAR", 5121, std::vector<std::uint8_t>(3'200'000), 1);
    EXPECT_FALSE(load(glb.file(std::format(
        R"("meshes":[{{"primitives":[{{"attributes":{{"POSITION":{}}},"indices":{}}}]}}],"nodes":[{{"mesh":0}}])",
        position, many))));
    EXPECT_THAT(error, HasSubstr("too many triangles in "));
}

TEST_F(Gltf, ReadsThePoseOfTheSameNodes) {
    // The second node gives a matrix, column by column: a quarter turn about z, scaled by 3, then
    // moved to (7, 8, 9).
    const std::string file = glb.file(R"("nodes":[{"name":"a","scale":[2,2,2]},
        {"matrix":[0,3,0,0,-3,0,0,0,0,0,3,0,7,8,9,1]}])");
    test::writeText(folder / "a.glb", file);
    std::vector<std::string> names;
    ASSERT_TRUE(loadGltfNodeNames(folder / "a.glb", names));
    EXPECT_EQ(names, (std::vector<std::string>{"a", ""}));
    std::vector<float> trs;
    ASSERT_TRUE(loadGltfNodeTrs(folder / "a.glb", names, trs, error));
    ASSERT_EQ(trs.size(), 20u);
    // Ten floats for each node: translation, rotation as x, y, z, w, then scale. The matrix is
    // taken apart into the same form, and .70711 is the sine and cosine of 45 degrees.
    const std::vector<float> wanted = {0, 0, 0, 0, 0, 0,       1,       2, 2, 2,
                                       7, 8, 9, 0, 0, .70711f, .70711f, 3, 3, 3};
    EXPECT_THAT(trs, testing::Pointwise(testing::FloatNear(1e-4f), wanted));
    // The same names in another order are refused, because poses are matched to the model by the
    // node's index.
    EXPECT_FALSE(loadGltfNodeTrs(folder / "a.glb", {"", "a"}, trs, error));
    EXPECT_THAT(error, HasSubstr(": its nodes differ from the model's"));
}

TEST(GltfSample, EveryModelOfTheSamplePackLoads) {
    int models = 0;
    for (const auto& entry :
         std::filesystem::recursive_directory_iterator(CORVANE_SAMPLE_DIR "/artpacks/sample3d/models")) {
        if (entry.path().extension() != ".glb") continue;
        Model3D model;
        std::string error;
        EXPECT_TRUE(loadGltfModel(entry.path(), {.prepareTextures = true}, model, error)) << error;
        ++models;
    }
    // Guards against a pass with no model found at all.
    EXPECT_GT(models, 10);
}

} // namespace
} // namespace vyr::render3d
