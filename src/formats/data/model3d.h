// A 3D model as every reader fills it and everything else only looks at it. Model space: y is up, x and z
// span the ground, 32 units to a map cell, and the origin is the point that stands on the ground.
#pragma once

#include "formats/data/vectors.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

namespace vyr::formats {

struct Quat {
    float x = 0, y = 0, z = 0, w = 1;

    friend constexpr bool operator==(const Quat&, const Quat&) = default;
};

// A texture ready for the GPU: every mip level, the largest first, without gaps.
struct PreparedTexture {
    enum class Format : std::uint8_t { Rgba8, Bc1, Bc3, Bc5 };

    Format format = Format::Rgba8;
    std::int32_t width = 0, height = 0; // of level 0
    std::int32_t levels = 0;
    std::vector<std::uint8_t> data{};

    std::int32_t levelWidth(std::int32_t level) const { return std::max(1, width >> level); }
    std::int32_t levelHeight(std::int32_t level) const { return std::max(1, height >> level); }
    std::uint64_t levelBytes(std::int32_t level) const {
        const auto w = static_cast<std::uint64_t>(levelWidth(level));
        const auto h = static_cast<std::uint64_t>(levelHeight(level));
        if (format == Format::Rgba8) return w * h * 4;
        return (w + 3) / 4 * ((h + 3) / 4) * (format == Format::Bc1 ? 8 : 16);
    }
    std::uint64_t levelOffset(std::int32_t level) const {
        std::uint64_t offset = 0;
        for (std::int32_t l = 0; l < level; ++l) offset += levelBytes(l);
        return offset;
    }
};

// The first 80 bytes of the vertex that the model shaders read.
struct MeshVertex {
    struct Params {
        float house = 0;    // 0 to 1: share of the house colour mixed in; 2: nothing but house colour
        float lit = 1;      // 0: not lit by the scene
        float textured = 0; // 1: samples the texture
        float oneSided = 0; // 1: back faces are not drawn
    };
    struct Pbr {
        float gloss = 0; // 1 minus roughness; above 0 only for models with such shading
        float metallic = 0;
    };

    Vec3 position{};
    Vec3 normal{0, 1, 0};
    std::array<float, 2> uv{}; // (0, 0) is the top left corner
    std::array<float, 4> colour{1, 1, 1, 1};
    Params params{};
    Pbr pbr{};
    std::array<std::uint8_t, 4> joints{};  // skeleton nodes
    std::array<std::uint8_t, 4> weights{}; // in 255ths; all 0: moved by no node
};
static_assert(sizeof(MeshVertex) == 80);

struct MeshPart {
    std::vector<MeshVertex> vertices{}; // three for each triangle
    // x, y, z of each corner, all that the main memory keeps of a part once it is on the GPU.
    std::vector<float> points{};

    bool empty() const { return vertices.empty() && points.empty(); }
};

struct Model3D {
    struct Skeleton {
        struct Node {
            std::int32_t parent = -1; // may stand after its child; -1: a root
            std::string name{};
            Vec3 translation{};
            Quat rotation{};
            Vec3 scale{1, 1, 1};
        };
        struct Channel {
            enum class Path : std::uint8_t { Translation, Rotation, Scale };

            std::int32_t node = 0;
            Path path = Path::Translation;
            bool step = false;
            std::vector<float> times{};  // seconds, ascending
            std::vector<float> values{}; // 4 for each key of a rotation, else 3
        };
        struct Animation {
            std::string name{};
            float duration = 0; // seconds
            std::vector<Channel> channels{};
        };

        std::vector<Node> nodes{};
        std::vector<Animation> animations{};
        Mat4 rootTransform = Mat4::identity(); // from the nodes' space to model space
    };

    // A named place on the model: where smoke leaves it, a lamp hangs or a barrel ends.
    struct AnchorPoint {
        std::string name{};
        Vec3 position{};
        float size = 1;
        bool turret = false; // turns with the turret
        Vec3 direction{};    // length 1, or zero: faces nowhere in particular
        std::int32_t node = -1;
    };

    std::string name{};
    std::uint8_t ps1Kind = 0; // 2: a building of the PS1 disc

    std::int32_t albedoWidth = 0, albedoHeight = 0;
    std::vector<std::uint32_t> albedo{}; // red in the lowest byte; emptied once albedoTexture is made
    bool fromPs1 = false;
    bool glowInAlpha = false; // alpha 128 to 254 is glow, not transparency

    std::int32_t materialWidth = 0, materialHeight = 0;
    std::int32_t normalWidth = 0, normalHeight = 0;
    std::vector<std::uint32_t> materialMap{}; // red ambient occlusion, green roughness, blue metallic
    std::vector<std::uint32_t> normalMap{};
    PreparedTexture albedoTexture{}, materialTexture{}, normalTexture{};
    bool pbr = false; // both maps are there

    MeshPart body{};
    MeshPart turret{};    // turns about turretPivot
    MeshPart plainPart{}; // drawn without the texture (PS1 disc only)
    MeshPart housePart{}; // drawn in house colour (PS1 disc only)
    Vec3 turretPivot{};
    bool houseAboveBody = false;
    bool ps1Lit = false;
    std::array<Vec3, 6> houseTints{}; // red, green and blue for each house (PS1 disc only)

    std::vector<AnchorPoint> anchors{}; // by name, each name once
    Skeleton skeleton{};
    bool skinned = false;
    std::vector<MeshPart> meshPoses{}; // by pose number; an entry may be empty

    MeshPart simplifiedBody{}, simplifiedTurret{}, simplifiedHouse{};
};

} // namespace vyr::formats
