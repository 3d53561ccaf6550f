/*
 * Turns a glTF file into a Model3D: triangles for body and turret, anchors, a skeleton with
 * animations, and textures taken from one material. loadGltfModel opens the file and runs the
 * Importer's steps in a fixed order, since later ones use what earlier ones left. Meshes need the
 * materials, the choice of the textured one and the skeleton, and texture preparation measures the
 * finished triangles. Placement carries positions and directions from the file's scene to model
 * space for all of them. Two smaller loaders read only the nodes, for their names or for their
 * local transforms.
 */
#include "render3d/models/gltf_import.h"

#include "formats/data/free_memory.h"
#include "formats/text/text_tools.h"
#include "render/battlefield/noise.h"
#include "render/sprites/pictures.h"
#include "render3d/models/gltf_file.h"
#include "render3d/models/skinning.h"
#include "render3d/models/texture.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_log.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <map>
#include <memory>
#include <numbers>
#include <optional>
#include <string_view>

namespace vyr::render3d {

using formats::MeshPart;
using formats::MeshVertex;
using formats::json::field;
using formats::json::Value;
using Skeleton = Model3D::Skeleton;

namespace {

// With an adjust scale of 1, a point 1.5 glTF units up stands 48 model units up, before the lift.
constexpr float kCell = 32;             // model units of a glTF unit
// Vertices hold node numbers in one byte each. Code that narrows a node number to a byte relies on
// readSkeleton leaving the skeleton empty above this limit.
constexpr std::size_t kMostNodes = 255; // that a vertex can name
// A few bytes can ask for the same mesh or the same keys again and again. So much is free; more must be
// backed by the size of the file.
constexpr std::size_t kFreeVertices = 256 << 10, kMostVertices = 3 << 20, kBytesOfVertex = 4;
// One budget for all channels of all animations together, not for each of them.
constexpr std::size_t kMostKeys = 1 << 20;

// Rounds to the nearest, halves upwards, so 127.5 gives 128. Clamping comes first, so the result
// fits eight bits and can be shifted into a pixel without touching its neighbours.
std::uint32_t byte(float value) { // of 0 to 255
    return static_cast<std::uint32_t>(std::lround(std::clamp(value, 0.0f, 255.0f)));
}

// A node's transform relative to its parent. What a node leaves out keeps the values set here.
struct Trs {
    Vec3 translation{};
    Quat rotation{};
    Vec3 scale{1, 1, 1};
};

// Quaternion, as x, y, z, w, of a rotation whose columns are the three axes; m21 is row 2 of
// column 1. Each case divides by four times one component, so the case is chosen by which
// component is surely large. The identity has a trace of 3, so s is 4 and the result is 0, 0, 0,
// 1.
Quat rotationOf(const std::array<Vec3, 3>& axes) {
    const float m00 = axes[0].x, m10 = axes[0].y, m20 = axes[0].z;
    const float m01 = axes[1].x, m11 = axes[1].y, m21 = axes[1].z;
    const float m02 = axes[2].x, m12 = axes[2].y, m22 = axes[2].z;
    // The floor keeps rounding errors from giving the root of a negative number or a division by
    // zero.
    const auto root = [](float square) { return 2 * std::sqrt(std::max(square, 1e-12f)); };
    if (m00 + m11 + m22 > 0) {
        const float s = root(1 + m00 + m11 + m22);
        return {(m21 - m12) / s, (m02 - m20) / s, (m10 - m01) / s, s / 4};
    }
    // With a trace of 0 or less, w may be near 0, so the largest diagonal entry picks x, y or z as
    // the divisor. A half turn about x has the diagonal 1, -1, -1: the trace is -1, s is 4 and x
    // becomes 1.
    if (m00 > m11 && m00 > m22) {
        const float s = root(1 + m00 - m11 - m22);
        return {s / 4, (m01 + m10) / s, (m02 + m20) / s, (m21 - m12) / s};
    }
    if (m11 > m22) {
        const float s = root(1 + m11 - m00 - m22);
        return {(m01 + m10) / s, s / 4, (m12 + m21) / s, (m02 - m20) / s};
    }
    // What remains is z as the largest, ties with it included.
    const float s = root(1 + m22 - m00 - m11);
    return {(m02 + m20) / s, (m12 + m21) / s, s / 4, (m10 - m01) / s};
}

// A matrix wins over separate members, which are then not looked at. It is stored column by
// column: entries 0 to 2, 4 to 6 and 8 to 10 are the axes, 12 to 14 the translation. The length of
// each axis becomes the scale, and what is left after dividing by it gives the rotation.
Trs nodeTrs(const Value* node) {
    Trs result;
    std::array<float, 16> m{};
    if (gltfNumbers(node, "matrix", m)) {
        result.translation = {m[12], m[13], m[14]};
        std::array<Vec3, 3> axes{{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
        std::array<float, 3> lengths{};
        for (std::size_t c = 0; c < 3; ++c) {
            const Vec3 column{m[4 * c], m[4 * c + 1], m[4 * c + 2]};
            lengths[c] = formats::length(column);
            // A column flattened to nothing has no direction. It keeps its default axis, so the
            // rotation stays defined while the scale is 0.
            if (lengths[c] > 1e-12f) axes[c] = column * (1 / lengths[c]);
        }
        result.scale = {lengths[0], lengths[1], lengths[2]};
        result.rotation = rotationOf(axes);
        return result;
    }
    std::array<float, 3> v{};
    if (gltfNumbers(node, "translation", v)) result.translation = {v[0], v[1], v[2]};
    if (gltfNumbers(node, "scale", v)) result.scale = {v[0], v[1], v[2]};
    std::array<float, 4> q{};
    if (gltfNumbers(node, "rotation", q)) result.rotation = {q[0], q[1], q[2], q[3]};
    return result;
}

// From the file's scene to model space.
class Placement {
public:
    // The yaw is in degrees. The lift is in glTF units and is not multiplied by the adjust scale:
    // with scale 2 and y 0.5 the factor is 64 and the lift 16.
    explicit Placement(const GltfAdjust& adjust) : scale_(kCell * adjust.scale), lift_(kCell * adjust.y) {
        const double angle = static_cast<double>(adjust.yaw) * std::numbers::pi / 180;
        cos_ = static_cast<float>(std::cos(angle));
        sin_ = static_cast<float>(std::sin(angle));
    }
    // Turns about the vertical axis without changing lengths, so it also serves for normals and
    // other directions. A yaw of 90 takes (1, 0, 0) to (0, 0, 1).
    Vec3 turn(Vec3 v) const { return {cos_ * v.x - sin_ * v.z, v.y, sin_ * v.x + cos_ * v.z}; }
    // The lift is added last, so it is neither turned nor scaled.
    Vec3 place(Vec3 p) const { return turn(p) * scale_ + Vec3{0, lift_, 0}; }
    // The same mapping as place(), column by column. The two must change together: vertices and
    // anchors go through place(), while the skeleton gets this matrix as its root, and they would
    // drift apart otherwise.
    Mat4 matrix() const {
        const float c = scale_ * cos_, n = scale_ * sin_;
        return {{c, 0, n, 0, 0, scale_, 0, 0, -n, 0, c, 0, 0, lift_, 0, 1}};
    }

private:
    float scale_, lift_, cos_ = 1, sin_ = 0;
};

Vec3 translationOf(const Mat4& m) {
    return {m[12], m[13], m[14]};
}

using Image = render::ArtImage;

struct Material {
    std::string name{};
    // Whether the file gives the metallic-roughness block at all. Without it readPrimitive uses a
    // fixed low gloss and no metal instead of the factors below.
    bool metallicRoughness = false;
    std::array<float, 4> baseColour{1, 1, 1, 1};
    float metallic = 1, roughness = 1;
    std::array<float, 3> emission{};
    float emissionStrength = 1;
    // Places in the file's lists of textures and images.
    std::optional<std::size_t> baseTexture{}, roughnessImage{}, normalTexture{}, normalImage{},
        occlusionImage{}, emissionTexture{}, emissionImage{}, baseImage{};

    // The strongest colour channel of the factor alone; emissionStrength is not in it.
    float strongestEmission() const { return std::ranges::max(emission); }
};

// Holds references to the file, path, adjustments and model, so all four must outlive it.
class Importer {
public:
    Importer(const GltfFile& file, const std::string& path, const GltfAdjust& adjust, Model3D& model)
        : file_(file), path_(path), adjust_(adjust), model_(model), placement_(adjust) {}

    void readMaterials();
    void readTextures();
    void readAnchors();
    void readSkeleton();
    bool readMeshes(); // false: too many triangles
    void prepareTextures();

private:
    // Both lists are indexed by the joint's number within its skin: the node it stands for, and
    // the matrix that takes a vertex from the mesh's bind space to the file's scene.
    struct Joints {
        std::vector<std::size_t> nodes{};
        std::vector<Mat4> matrices{};
    };

    std::optional<std::size_t> image(std::optional<std::size_t> texture) const;
    bool decode(std::optional<std::size_t> image, Image& out) const;
    void mixGlowIntoAlpha(const Material& material);
    void readMaps(const Material& material);
    using Anchors = std::map<std::string, Model3D::AnchorPoint>; // of the same name the last one counts
    void addNodeAnchors(std::string_view beginning, std::string_view prefix, bool sized,
                        Anchors& anchors) const;
    Joints readJoints(const Value& skin) const;
    bool readPrimitive(const Value& primitive, std::size_t node, const std::optional<Joints>& joints);
    void bindVertex(MeshVertex& vertex, const GltfAccessor& joint, const GltfAccessor& weight, std::size_t at,
                    const Joints& joints, Mat4& matrix) const;
    float texelDensity() const;

    const GltfFile& file_;
    const std::string& path_;
    const GltfAdjust& adjust_;
    Model3D& model_;
    Placement placement_;
    std::vector<Material> materials_{};
    std::optional<std::size_t> textured_{}; // the material whose texture the model wears
};

// The texture number must already have been checked against the list of textures, as link() does
// with the size given in readMaterials; it is used here as an index without another check.
std::optional<std::size_t> Importer::image(std::optional<std::size_t> texture) const {
    if (!texture) return std::nullopt;
    return file_.link(&file_.list("textures")[*texture], "source", file_.list("images").size());
}

// Adds one entry for each material of the file, in its order, so that a primitive's material
// number is also the place in materials_.
void Importer::readMaterials() {
    const std::size_t textures = file_.list("textures").size();
    for (const Value& json : file_.list("materials")) {
        Material& m = materials_.emplace_back();
        m.name = formats::json::str(json, "name");
        if (const Value* shading = field(json, "pbrMetallicRoughness")) {
            m.metallicRoughness = true;
            gltfNumbers(shading, "baseColorFactor", m.baseColour);
            m.metallic = gltfNumber(shading, "metallicFactor", 1);
            m.roughness = gltfNumber(shading, "roughnessFactor", 1);
            m.baseTexture = file_.link(field(*shading, "baseColorTexture"), "index", textures);
            m.baseImage = image(m.baseTexture);
            m.roughnessImage =
                image(file_.link(field(*shading, "metallicRoughnessTexture"), "index", textures));
        }
        m.normalTexture = file_.link(field(json, "normalTexture"), "index", textures);
        m.normalImage = image(m.normalTexture);
        m.occlusionImage = image(file_.link(field(json, "occlusionTexture"), "index", textures));
        m.emissionTexture = file_.link(field(json, "emissiveTexture"), "index", textures);
        m.emissionImage = image(m.emissionTexture);
        gltfNumbers(&json, "emissiveFactor", m.emission);
        // The extension's strength scales only the glow that is mixed into the texture. The
        // threshold in readPrimitive looks at the plain factor.
        if (const Value* extensions = field(json, "extensions"))
            m.emissionStrength =
                gltfNumber(field(*extensions, "KHR_materials_emissive_strength"), "emissiveStrength", 1);
    }
}

// Only PNG pictures inside the file's buffers.
bool Importer::decode(std::optional<std::size_t> index, Image& out) const {
    if (!index) return false;
    const Value& json = file_.list("images")[*index];
    const std::string type = formats::json::str(json, "mimeType");
    const auto bytes = file_.view(&json, "bufferView");
    // A picture without a stated type is still tried, and unpackPng decides. An empty view or
    // another stated type is passed over without a log line.
    if (bytes.empty() || (!type.empty() && type != "image/png")) return false;
    if (render::unpackPng(bytes, out)) return true;
    SDL_Log("3D models: %s: %s", path_.c_str(), SDL_GetError());
    return false;
}

// The model wears a single texture: that of the first material whose base picture can be decoded.
// The glow, normal and roughness pictures come from the same material. Triangles of other
// materials are drawn with their colours alone.
void Importer::readTextures() {
    Image albedo;
    for (std::size_t i = 0; i < materials_.size() && !textured_; ++i)
        if (materials_[i].baseTexture && decode(materials_[i].baseImage, albedo)) textured_ = i;
    if (!textured_) return;
    model_.albedoWidth = albedo.width;
    model_.albedoHeight = albedo.height;
    model_.albedo = std::move(albedo.pixels);
    // Writes into the albedo pixels, so it has to follow their move into the model.
    mixGlowIntoAlpha(materials_[*textured_]);
    readMaps(materials_[*textured_]);
}

// Stores glow in the upper half of the alpha range: 255 is none, 128 the strongest. With strength
// 1, a glow pixel whose brightest channel is 128 gives e = 64 and an alpha of 191.
void Importer::mixGlowIntoAlpha(const Material& material) {
    const float strength = material.strongestEmission() * material.emissionStrength;
    Image glow;
    // Written as a negation so that a strength that is not a number also ends here.
    if (!(strength > 0) || !decode(material.emissionImage, glow)) return;
    const std::int64_t width = model_.albedoWidth, height = model_.albedoHeight;
    for (std::int64_t y = 0; y < height; ++y) {
        // The glow picture may have another size, so the nearest lower row is taken: row 1023 of
        // 1024 reads row 255 of 256. The products are 64 bits wide and so cannot overflow for
        // 32-bit sizes.
        const std::int64_t row =
            std::min<std::int64_t>(glow.height - 1, y * glow.height / height) * glow.width;
        for (std::int64_t x = 0; x < width; ++x) {
            std::uint32_t& pixel = model_.albedo[static_cast<std::size_t>(y * width + x)];
            // Alpha below 128 is left as it is. As e is at most 127, glow cannot push any other
            // pixel below that limit, so the two meanings stay apart.
            if (pixel >> 24 < 128) continue;
            const std::uint32_t light = glow.pixels[static_cast<std::size_t>(
                row + std::min<std::int64_t>(glow.width - 1, x * glow.width / width))];
            const std::uint32_t brightest = std::max({light & 255, light >> 8 & 255, light >> 16 & 255});
            const std::uint32_t e =
                byte(render::clamp01(static_cast<float>(brightest) / 255 * strength) * 127);
            if (e == 0) continue;
            // Set only once a pixel really glows; a wholly black glow picture leaves the flag
            // alone.
            model_.glowInAlpha = true;
            // Alpha that is already lower stays, so the glow only ever lowers it.
            pixel = (pixel & 0xffffff) | std::min(pixel >> 24, 255 - e) << 24;
        }
    }
}

// Without a normal picture nothing is stored, not even the roughness, because prepareTextures uses
// the two maps only as a pair.
void Importer::readMaps(const Material& material) {
    Image normals;
    if (!decode(material.normalImage, normals)) return;
    model_.normalWidth = normals.width;
    model_.normalHeight = normals.height;
    model_.normalMap = std::move(normals.pixels);

    const float roughness = render::clamp01(material.roughness),
                metallic = render::clamp01(material.metallic);
    Image map;
    if (decode(material.roughnessImage, map)) {
        // Occlusion is taken from the red channel only when it shares the picture with roughness
        // and metal. A separate occlusion picture is not read, and red becomes 255, which is no
        // occlusion.
        const bool occlusion = material.occlusionImage == material.roughnessImage;
        // Without alpha in the picture the channel is cleared to 0; an opaque 255 would otherwise
        // mark the whole surface.
        const std::uint32_t house = map.hasAlpha ? 0xff000000 : 0; // where it has the side's colour
        for (std::uint32_t& pixel : map.pixels) {
            // The material's factors are multiplied into the pixels: a green of 200 with a
            // roughness of 0.5 is stored as 100.
            const std::uint32_t green = byte(static_cast<float>(pixel >> 8 & 255) * roughness);
            const std::uint32_t blue = byte(static_cast<float>(pixel >> 16 & 255) * metallic);
            pixel = (pixel & house) | blue << 16 | green << 8 | (occlusion ? pixel & 255 : 255);
        }
    } else {
        // With no readable picture a single pixel carries the factors. Roughness 0.5 and metallic
        // 0 give 0x000080ff: no side's colour, no metal, green 128 and red 255.
        map = {1, 1, {byte(metallic * 255) << 16 | byte(roughness * 255) << 8 | 255}};
    }
    model_.materialWidth = map.width;
    model_.materialHeight = map.height;
    model_.materialMap = std::move(map.pixels);
}

// Nodes whose names begin so are anchors of that name, with the prefix before it.
void Importer::addNodeAnchors(std::string_view beginning, std::string_view prefix, bool sized,
                              Anchors& anchors) const {
    const auto& nodes = file_.nodes();
    for (std::size_t i = 0; i < nodes.size(); ++i) {
        // Case is ignored here and the anchor's name is made lower case, so a node "Eye_L" becomes
        // "fx_glint_eye_l".
        if (!formats::startsWithNoCase(nodes[i].name, beginning)) continue;
        const Mat4& world = nodes[i].world;
        // The node's scale along its x axis, those of its parents included, taken before the
        // placement and so free of its factor.
        const float size = formats::length({world[0], world[1], world[2]});
        // The node's y axis is its direction. It is only turned: the lift would bend it, and its
        // length is divided out below.
        const Vec3 up = placement_.turn({world[4], world[5], world[6]});
        const float length = formats::length(up);
        std::string name = std::string(prefix) + formats::lowerCase(nodes[i].name);
        // A later node whose name differs only in case replaces the earlier one. A size close to 0
        // falls back to 1, and a direction without length stays zero instead of being divided by
        // it.
        anchors[name] = {.name = name,
                         .position = placement_.place(translationOf(world)),
                         .size = sized && size > 1e-4f ? size : 1,
                         .turret = nodes[i].onTurret,
                         .direction = length > 1e-6f ? up * (1 / length) : Vec3{},
                         .node = static_cast<std::int32_t>(i)};
    }
}

// The adjustments come last, so they replace anchors of the file with the same name. Their names
// are taken as written while those of nodes are in lower case, so only a lower-case name can
// replace one. The map hands them to the model sorted by name.
void Importer::readAnchors() {
    Anchors anchors;
    addNodeAnchors("fx_", "", true, anchors);
    addNodeAnchors("eye", "fx_glint_", false, anchors);
    addNodeAnchors("horn_light", "fx_hornglow_", false, anchors);
    for (const GltfAdjust::Anchor& anchor : adjust_.anchors)
        anchors[anchor.name] = {.name = anchor.name,
                                .position = placement_.place({anchor.x, anchor.y, anchor.z}),
                                .size = anchor.size,
                                .turret = anchor.turret};
    for (auto& [name, anchor] : anchors) model_.anchors.push_back(std::move(anchor));
}

// Leaves the skeleton empty when there are no nodes or more than a byte can number. The model then
// loads in its rest pose: readMeshes passes over the skins and readPrimitive binds nothing.
// Otherwise the nodes keep the file's order, so the file's numbers are valid in the skeleton too.
void Importer::readSkeleton() {
    const auto& nodes = file_.nodes();
    if (nodes.empty() || nodes.size() > kMostNodes) return;
    for (const GltfNode& node : nodes) {
        const Trs trs = nodeTrs(node.json);
        model_.skeleton.nodes.push_back({node.parent, node.name, trs.translation, trs.rotation, trs.scale});
    }
    // Node transforms stay in the file's own units; this root takes the posed nodes to model
    // space.
    model_.skeleton.rootTransform = placement_.matrix();

    std::size_t keysLeft = kMostKeys;
    const auto animations = file_.list("animations");
    for (std::size_t i = 0; i < animations.size(); ++i) {
        // Added before anything is checked, so the model's animations keep the file's numbers even
        // when one has no usable channels.
        Skeleton::Animation& animation = model_.skeleton.animations.emplace_back();
        animation.name = formats::json::str(animations[i], "name");
        // The third animation, if nameless, is called "anim2".
        if (animation.name.empty()) animation.name = "anim" + std::to_string(i);
        const Value* channels = field(animations[i], "channels");
        const Value* samplers = field(animations[i], "samplers");
        if (!channels || !samplers) continue;
        for (const Value& json : channels->items) {
            const Value* target = field(json, "target");
            const auto node = file_.link(target, "node", nodes.size());
            const auto sampler = file_.link(&json, "sampler", samplers->items.size());
            // The order must match Channel::Path, since the place found here is cast to it below.
            static constexpr std::array<std::string_view, 3> kPaths = {"translation", "rotation", "scale"};
            const auto* path =
                target ? std::ranges::find(kPaths, formats::json::str(*target, "path")) : kPaths.end();
            // Channels for anything else, such as morph weights, end here.
            if (!node || !sampler || path == kPaths.end()) continue;
            const Value* keys = &samplers->items[*sampler];
            const std::size_t accessors = file_.list("accessors").size();
            // A channel is added only when both its times and its values name an accessor that
            // exists.
            if (!file_.link(keys, "input", accessors) || !file_.link(keys, "output", accessors)) continue;

            const GltfAccessor input = file_.accessor(keys, "input"), output = file_.accessor(keys, "output");
            const std::string interpolation = formats::json::str(*keys, "interpolation");
            const bool cubic = interpolation == "CUBICSPLINE"; // its tangents are left out
            Skeleton::Channel& channel = animation.channels.emplace_back();
            channel.node = static_cast<std::int32_t>(*node);
            channel.path = static_cast<Skeleton::Channel::Path>(path - kPaths.begin());
            channel.step = interpolation == "STEP";
            const std::size_t size = channel.path == Skeleton::Channel::Path::Rotation ? 4 : 3;
            // Only keys backed by the file's bytes count, whatever the file states. Once the
            // budget is used up, later channels are still added but have no keys.
            channel.times.resize(std::min(input.backed(), keysLeft));
            keysLeft -= channel.times.size();
            channel.values.resize(channel.times.size() * size);
            for (std::size_t k = 0; k < channel.times.size(); ++k) {
                input.read(k, {&channel.times[k], 1});
                // A cubic spline stores three entries for each key: the tangent in, the value and
                // the tangent out. The value of key 2 is therefore entry 7.
                output.read(cubic ? 3 * k + 1 : k, {&channel.values[k * size], size});
            }
            // Takes the last key as the latest, which holds because glTF wants times in rising
            // order. The longest channel sets the duration.
            if (!channel.times.empty())
                animation.duration = std::max(animation.duration, channel.times.back());
        }
    }
}

// Each matrix is the joint's place at rest times its inverse bind matrix. In the bind pose they
// all come out equal, which is why comparing each with the first shows whether the file rests in
// another pose. That case is only logged.
Importer::Joints Importer::readJoints(const Value& skin) const {
    Joints joints;
    const Value* list = field(skin, "joints");
    if (!list) return joints;
    const GltfAccessor inverse = file_.accessor(&skin, "inverseBindMatrices");
    float difference = 0;
    for (const Value& joint : list->items) {
        // A joint that names no existing node becomes node 0 and is not dropped, or the numbers of
        // all joints after it would shift.
        const std::size_t node = joint.number >= 0 && joint.number < static_cast<double>(file_.nodes().size())
                                     ? static_cast<std::size_t>(joint.number)
                                     : 0;
        // Stays the identity when the skin has no inverse bind matrices, because a failed read
        // leaves its target alone.
        Mat4 bind = Mat4::identity();
        inverse.read(joints.nodes.size(), bind.m);
        joints.nodes.push_back(node);
        joints.matrices.push_back(file_.nodes()[node].world * bind);
        for (std::size_t i = 0; i < 16; ++i)
            difference =
                std::max(difference, std::abs(joints.matrices.back()[i] - joints.matrices.front()[i]));
    }
    if (difference > 0.001f)
        SDL_Log("3D models: %s: skin rest pose differs from its bind pose (%.4f); poses may be off",
                path_.c_str(), static_cast<double>(difference));
    return joints;
}

// Where a vertex of a skin rests, and the nodes that move it.
void Importer::bindVertex(MeshVertex& vertex, const GltfAccessor& joint, const GltfAccessor& weight,
                          std::size_t at, const Joints& joints, Mat4& matrix) const {
    // The weights stay 0 when they cannot be read, and the vertex then keeps the place and binding
    // the caller gave it.
    std::array<float, 4> weights{};
    weight.read(at, weights);
    std::array<std::size_t, 4> numbers{};
    float sum = 0, positive = 0;
    Mat4 blend{};
    for (std::size_t k = 0; k < 4; ++k) {
        numbers[k] = joint.matrix ? 0 : joint.whole(at, k);
        // A joint beyond the skin's list loses its weight, which also keeps the access to matrices
        // below within bounds.
        if (numbers[k] >= joints.matrices.size()) weights[k] = 0;
        sum += weights[k];
        if (!(weights[k] > 0)) continue;
        positive += weights[k];
        for (std::size_t i = 0; i < 16; ++i) blend[i] += weights[k] * joints.matrices[numbers[k]][i];
    }
    // Replaces the mesh node's own matrix, which has no say in where a skinned vertex rests. With
    // no usable weight the node's matrix stays.
    if (sum > 1e-6f) {
        for (float& entry : blend.m) entry /= sum;
        matrix = blend;
    }
    // Also guards the division by this sum below.
    if (positive <= 1e-8f) return;

    std::size_t heaviest = 0;
    int others = 255;
    for (std::size_t k = 0; k < 4; ++k) {
        // Stores the node's number, not the joint's, so vertices of different skins can share one
        // skeleton. It fits a byte, since joints are read only when the skeleton is not empty.
        if (numbers[k] < joints.nodes.size())
            vertex.joints[k] = static_cast<std::uint8_t>(joints.nodes[numbers[k]]);
        // Rounding each weight alone can miss 255. Two weights of 0.5 become 128 each, which
        // leaves others at -1; the first is the heaviest and drops to 127.
        vertex.weights[k] = static_cast<std::uint8_t>(byte(std::max(weights[k], 0.0f) / positive * 255));
        others -= vertex.weights[k];
        if (vertex.weights[k] > vertex.weights[heaviest]) heaviest = k;
    }
    // They add up to 255 exactly.
    vertex.weights[heaviest] = static_cast<std::uint8_t>(std::max(0, vertex.weights[heaviest] + others));
}

// The sRGB curve, from linear light to screen values: 0.5 becomes about 0.735. Input is clamped to
// 0 to 1 first.
float toScreenColour(float linear) {
    linear = render::clamp01(linear);
    return linear <= 0.0031308f ? 12.92f * linear : 1.055f * std::pow(linear, 1 / 2.4f) - 0.055f;
}

// Appends the primitive's triangles to the body or the turret, three separate vertices for each,
// with indices resolved. False means only that the vertex limit is reached; a primitive that
// cannot be used is passed over with true.
bool Importer::readPrimitive(const Value& primitive, std::size_t node, const std::optional<Joints>& joints) {
    const Value* attributes = field(primitive, "attributes");
    if (!attributes || gltfNumber(&primitive, "mode", 4) != 4) return true; // triangles alone
    const GltfAccessor position = file_.accessor(attributes, "POSITION");
    const GltfAccessor normal = file_.accessor(attributes, "NORMAL");
    const GltfAccessor uv = file_.accessor(attributes, "TEXCOORD_0");
    const GltfAccessor colour = file_.accessor(attributes, "COLOR_0");
    const GltfAccessor joint = file_.accessor(attributes, "JOINTS_0");
    const GltfAccessor weight = file_.accessor(attributes, "WEIGHTS_0");
    GltfAccessor house;
    bool hasHouse = false;
    // The attribute's name is matched without regard to case, so the accessor is asked for by the
    // file's own spelling.
    for (const formats::json::Member& member : attributes->members) {
        if (!formats::sameNoCase(member.name, "_HOUSE")) continue;
        house = file_.accessor(attributes, member.name);
        hasHouse = true;
    }
    const bool hasNormals = field(*attributes, "NORMAL"), hasUv = field(*attributes, "TEXCOORD_0");
    const bool skinned = joints && field(*attributes, "JOINTS_0") && field(*attributes, "WEIGHTS_0");

    const auto materialIndex = file_.link(&primitive, "material", materials_.size());
    // A primitive without a material, or with a number beyond the list, gets the defaults: white,
    // no texture and no glow.
    const Material material = materialIndex ? materials_[*materialIndex] : Material{};
    // Holds what all corners of the primitive share; each corner starts as a copy of it.
    MeshVertex sample;
    sample.normal = {};
    sample.params.house = material.name.starts_with("HOUSE") ? 1.0f : 0.0f;
    // With textures skipped none was decoded and textured_ is empty, so any material with a base
    // texture counts as wearing one. Otherwise the first test on materialIndex is needed: two
    // empty optionals compare equal, and a primitive without material would pass for textured.
    const bool wearsTexture =
        adjust_.skipTextures ? material.baseTexture.has_value() : materialIndex && materialIndex == textured_;
    if (material.strongestEmission() > 0.05f) {
        const std::string name = formats::upperCase(material.name);
        // Where a picture tells what glows, the sun lights the rest as usual.
        const bool tells = wearsTexture && material.emissionTexture;
        // The name decides before the picture does, so a material called "HeadLight" gets 0 even
        // if it has an emission texture. Without either sign the value is 0.35.
        sample.params.lit =
            name.contains("GLOW") || name.contains("LIGHT") || name.contains("LAMP") || name.contains("FLASH")
                ? 0
            : tells ? 1
                    : 0.35f;
    }
    sample.params.textured = hasUv && wearsTexture ? 1.0f : 0.0f;
    // Gloss is the reverse of roughness with a floor: roughness 0.7 gives 0.3, roughness 1 gives
    // 0.02.
    sample.pbr.gloss = material.metallicRoughness ? std::clamp(1 - material.roughness, 0.02f, 1.0f) : 0.02f;
    sample.pbr.metallic = material.metallicRoughness ? render::clamp01(material.metallic) : 0;

    const GltfNode& meshNode = file_.nodes()[node];
    // A mesh without skin hangs with full weight on its own node, so it follows that node's
    // animation. The skeleton is not empty here, so the node's number fits a byte.
    if (!skinned && !model_.skeleton.nodes.empty()) {
        sample.joints[0] = static_cast<std::uint8_t>(node);
        sample.weights[0] = 255;
    }

    const auto axis = [&](Vec3 way) { return formats::transformDirection(meshNode.world, way); };
    // A negative triple product of the transformed axes means that the node turns right-handed
    // into left-handed, as a scale of -1 along x does.
    const bool mirrored =
        !skinned && formats::dot(formats::cross(axis({1, 0, 0}), axis({0, 1, 0})), axis({0, 0, 1})) < 0;

    // Asks whether the member is there, not whether it can be read. Unreadable indices then give
    // no triangles, and the positions are not wrongly joined in file order.
    const bool indexed = field(primitive, "indices");
    const GltfAccessor indices = file_.accessor(&primitive, "indices");
    // Rounded down to whole triangles: 10 indices give 9.
    const std::size_t count = (indexed ? indices : position).backed() / 3 * 3;
    MeshPart& part = meshNode.onTurret ? model_.turret : model_.body;
    // The limit grows with the file: one of 1048576 bytes may make 262144 + 262144 = 524288
    // vertices, and none may pass kMostVertices.
    const std::size_t most = std::min(kMostVertices, kFreeVertices + file_.bytes() / kBytesOfVertex),
                      held = model_.body.vertices.size() + model_.turret.vertices.size();
    // The inner minimum keeps the unsigned difference from wrapping around.
    if (count > most - std::min(most, held)) return false;
    for (std::size_t first = 0; first < count; first += 3) {
        std::array<MeshVertex, 3> corners;
        bool sound = true;
        for (std::size_t k = 0; k < 3 && sound; ++k) {
            const std::size_t at = indexed ? indices.whole(first + k) : first + k;
            MeshVertex& v = corners[k] = sample;
            std::array<float, 3> p{};
            // An index beyond the positions drops this triangle alone; the others are still read.
            sound = at < position.backed() && position.read(at, p);
            if (!sound) break;
            Mat4 matrix = meshNode.world;
            if (skinned) bindVertex(v, joint, weight, at, *joints, matrix);
            v.position = placement_.place(formats::transformPoint(matrix, {p[0], p[1], p[2]}));
            std::array<float, 3> n{};
            normal.read(at, n);
            Vec3 turned = formats::transformDirection(matrix, {n[0], n[1], n[2]});
            // The node's scale changes the length of a normal, so it is brought back to 1. One of
            // length 0 is left alone.
            if (const float length = formats::length(turned); length > 1e-8f) turned = turned * (1 / length);
            v.normal = placement_.turn(turned);
            uv.read(at, v.uv);
            // White and opaque unless the file says otherwise. A colour of three components leaves
            // the fourth at 1.
            std::array<float, 4> tint{1, 1, 1, 1};
            if (!colour.matrix) colour.read(at, tint);
            // Vertex and material colours are multiplied while still linear and only then
            // converted. Alpha is not light, so it skips the curve.
            for (std::size_t c = 0; c < 3; ++c)
                v.colour[c] = toScreenColour(tint[c] * material.baseColour[c]);
            v.colour[3] = tint[3] * material.baseColour[3];
            // Overrides the value derived from the material's name, but only where the file really
            // holds one for this vertex.
            if (hasHouse) house.read(at, {&v.params.house, 1});
        }
        if (!sound) continue;
        if (mirrored) std::swap(corners[1], corners[2]); // or its front would be taken for its back
        // Comes after the swap, because the order of the corners decides which way the flat normal
        // points. The positions are already in model space, so it needs no further turning.
        if (!hasNormals) {
            Vec3 flat = formats::cross(corners[1].position - corners[0].position,
                                       corners[2].position - corners[0].position);
            if (const float length = formats::length(flat); length > 1e-8f) flat = flat * (1 / length);
            for (MeshVertex& v : corners) v.normal = flat;
        }
        part.vertices.insert(part.vertices.end(), corners.begin(), corners.end());
    }
    return true;
}

// Walks the nodes, not the meshes, so a mesh used by several nodes is added once for each, at each
// one's place. Materials and skeleton must have been read before. After false the model holds the
// triangles added so far.
bool Importer::readMeshes() {
    const auto& nodes = file_.nodes();
    for (std::size_t i = 0; i < nodes.size(); ++i) {
        const Value* mesh = file_.linked(nodes[i].json, "mesh", "meshes");
        if (!mesh) continue;
        std::optional<Joints> joints;
        // A skin counts only with a skeleton to move it; without one the mesh rests where its node
        // puts it.
        const Value* skin = file_.linked(nodes[i].json, "skin", "skins");
        if (skin && !model_.skeleton.nodes.empty()) {
            joints = readJoints(*skin);
            model_.skinned = true;
        }
        // Reached only for a node that has a mesh; of several such nodes named "turret" the last
        // one sets the pivot.
        if (formats::sameNoCase(nodes[i].name, "turret"))
            model_.turretPivot = placement_.place(translationOf(nodes[i].world));
        const Value* primitives = field(*mesh, "primitives");
        if (!primitives) continue;
        for (const Value& primitive : primitives->items)
            if (!readPrimitive(primitive, i, joints)) return false;
    }
    // The vertices were added triangle by triangle, so the lists may have reserved more than they
    // use.
    model_.body.vertices.shrink_to_fit();
    model_.turret.vertices.shrink_to_fit();
    return true;
}

// Pixels of the texture to a model unit, on average over all that wears it.
float Importer::texelDensity() const {
    // The root of texels covered over surface area. Triangles of 100 square units that cover a
    // quarter of a 1024 by 1024 texture give 262144 / 100, so about 51.2 texels to a unit.
    double area = 0, covered = 0;
    for (const MeshPart* part : {&model_.body, &model_.turret}) {
        for (std::size_t i = 0; i + 2 < part->vertices.size(); i += 3) {
            const MeshVertex &a = part->vertices[i], &b = part->vertices[i + 1], &c = part->vertices[i + 2];
            if (a.params.textured < 0.5f) continue;
            area += static_cast<double>(
                        formats::length(formats::cross(b.position - a.position, c.position - a.position))) /
                    2;
            // Mirrored texture coordinates give a negative area, which would cancel out others
            // without the absolute value.
            covered +=
                std::abs(static_cast<double>(b.uv[0] - a.uv[0]) * static_cast<double>(c.uv[1] - a.uv[1]) -
                         static_cast<double>(c.uv[0] - a.uv[0]) * static_cast<double>(b.uv[1] - a.uv[1])) /
                2;
        }
    }
    // 0 stands for no usable measure: nothing textured, or no area in space or on the texture. The
    // negated tests also catch sums that are not numbers.
    if (!(area > 1e-6) || !(covered > 1e-9)) return 0;
    return static_cast<float>(std::sqrt(covered * model_.albedoWidth * model_.albedoHeight / area));
}

// Must follow readMeshes, whose vertices give the density. When it returns at the first check, the
// raw pixels stay in the model as they were read.
void Importer::prepareTextures() {
    if (!adjust_.prepareTextures || model_.albedo.empty()) return;
    const float density = texelDensity();
    const TexCaps caps = adjust_.textureCaps;
    const auto prepare = [&](std::vector<std::uint32_t>& pixels, std::int32_t width, std::int32_t height,
                             TexKind kind) {
        // The density was measured for the albedo. A map of half its width has half as many texels
        // to a unit.
        const float share = static_cast<float>(width) / static_cast<float>(model_.albedoWidth);
        PreparedTexture texture = prepareTexture(pixels, width, height, kind, density * share, caps);
        // The raw pixels are given up as soon as the texture is made. The albedo's width stays in
        // the model, and the calls for the other maps still divide by it.
        formats::freeMemory(pixels);
        return texture;
    };
    model_.albedoTexture = prepare(model_.albedo, model_.albedoWidth, model_.albedoHeight, TexKind::Colour);
    // The physically based maps are used as a pair or not at all.
    if (model_.materialMap.empty() || model_.normalMap.empty()) return;
    model_.pbr = true;
    model_.materialTexture =
        prepare(model_.materialMap, model_.materialWidth, model_.materialHeight, TexKind::FourChannels);
    model_.normalTexture =
        prepare(model_.normalMap, model_.normalWidth, model_.normalHeight, TexKind::TwoChannels);
}

} // namespace

// Clears the model first, so nothing of an earlier load survives. On false the error is set and
// the model may be partly filled; on success the error is left untouched.
bool loadGltfModel(const std::string& path, const GltfAdjust& adjust, Model3D& model, std::string& error) {
    model = {};
    GltfFile file;
    switch (file.open(path, true)) {
    case GltfFile::Error::None: break;
    case GltfFile::Error::Parse: error = "cannot parse " + path; return false;
    case GltfFile::Error::Buffers: error = "cannot load the buffers of " + path; return false;
    }
    Importer importer(file, path, adjust, model);
    importer.readMaterials();
    // When skipped, textured_ stays empty, and readPrimitive decides by the material's base
    // texture instead.
    if (!adjust.skipTextures) importer.readTextures();
    importer.readAnchors();
    importer.readSkeleton();
    if (!importer.readMeshes()) {
        error = "too many triangles in " + path;
        return false;
    }
    // A file can parse well and still give nothing to draw, for instance when its primitives are
    // all lines or points.
    if (model.body.vertices.empty() && model.turret.vertices.empty()) {
        error = "no triangles in " + path;
        return false;
    }
    importer.prepareTextures();
    return true;
}

// Names come in the file's order, one for each node, empty ones included. On failure the list is
// empty. The buffers are not loaded, since nodes do not need them.
bool loadGltfNodeNames(const std::string& path, std::vector<std::string>& names) {
    names.clear();
    GltfFile file;
    if (file.open(path, false) != GltfFile::Error::None) return false;
    for (const GltfNode& node : file.nodes()) names.push_back(node.name);
    return true;
}

// Writes ten floats for each node: translation, rotation as x, y, z, w, then scale. Node 2
// therefore starts at entry 20. On failure trs is empty.
bool loadGltfNodeTrs(const std::string& path, const std::vector<std::string>& names, std::vector<float>& trs,
                     std::string& error) {
    trs.clear();
    GltfFile file;
    if (file.open(path, false) != GltfFile::Error::None) {
        error = "cannot parse " + path;
        return false;
    }
    // The numbers are matched to the model's nodes by place alone, so count, order and exact
    // spelling of the names must all agree.
    if (!std::ranges::equal(file.nodes(), names, {}, &GltfNode::name)) {
        error = path + ": its nodes differ from the model's";
        return false;
    }
    for (const GltfNode& node : file.nodes()) {
        const auto [t, q, s] = nodeTrs(node.json);
        trs.insert(trs.end(), {t.x, t.y, t.z, q.x, q.y, q.z, q.w, s.x, s.y, s.z});
    }
    return true;
}

} // namespace vyr::render3d
