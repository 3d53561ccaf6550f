/*
 * Builds a glTF binary in one pass over the nodes: faces become triangles sorted by finish, their
 * floats go into one block of data, and the JSON lists that describe them grow beside it as text.
 * Entries refer to each other by position, so the running numbers must keep step with what is
 * appended. Heading, JSON and data are joined last, when their sizes are known.
 */
#include "sampledata/writers/glb_writer.h"

#include "sampledata/art/finish.h"
#include "sampledata/writers/bytes_writer.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <format>

namespace sampledata {

namespace {

using Point = std::array<float, 3>;

// Swaps y and z, since a solid's height is z and a model's is y. The swap mirrors the shape, which
// reverses the turn of its triangles.
Point point(Vec v, double scale) {
    return {static_cast<float>(v.x * scale), static_cast<float>(v.z * scale),
            static_cast<float>(v.y * scale)};
}

struct Surface {
    std::vector<Point> places, normals; // three for each triangle
};

// Triangles turn counter-clockwise for who looks at their outer side.
void addTriangle(Surface& surface, const Face& face, std::array<std::size_t, 3> corners) {
    const Vec a = face.corners[corners[0]], ab = face.corners[corners[1]] - a,
              ac = face.corners[corners[2]] - a;
    // The cross product looks along the normal when the corners turn counter-clockwise in the
    // solid's axes. Corners (0,0,0), (1,0,0), (0,1,0) give (0,0,1); if the normal points up too,
    // the last two corners change places, and after the mirroring in point() the triangle again
    // faces up.
    const Vec across{ab.y * ac.z - ab.z * ac.y, ab.z * ac.x - ab.x * ac.z, ab.x * ac.y - ab.y * ac.x};
    // A face with two corners in one place yields one triangle without area, which is dropped
    // here.
    if (dot(across, across) < 1e-9) return;
    // Solids count their axes the other way round than models.
    if (dot(across, face.normals[corners[0]]) > 0) std::swap(corners[1], corners[2]);
    for (const std::size_t corner : corners) {
        surface.places.push_back(point(face.corners[corner], 1.0 / 32));
        surface.normals.push_back(point(face.normals[corner], 1));
    }
}

// Each face takes the texture from the side it looks to.
std::vector<Point> textureOf(const Surface& surface) {
    std::vector<Point> result;
    for (std::size_t i = 0; i < surface.places.size(); ++i) {
        // All three corners go by the normal of the triangle's first one; choosing for each corner
        // could tear the texture across a rounded face.
        const Point &at = surface.places[i], &n = surface.normals[i / 3 * 3];
        const float x = std::abs(n[0]), y = std::abs(n[1]), z = std::abs(n[2]);
        // Ground and roofs take x and z, sides that look along x take z and y, the rest x and y.
        // On a tie y comes first, then z.
        result.push_back(y >= x && y >= z ? Point{at[0], at[2]}
                         : x > z          ? Point{at[2], at[1]}
                                          : Point{at[0], at[1]});
    }
    return result;
}

// Finishes are given as shades for the screen, but glTF wants its factors linear: 0.5 becomes
// about 0.218.
double linear(double shade) {
    return std::pow(shade, 2.2);
}

} // namespace

std::vector<std::uint8_t> glbFile(const std::vector<ModelNode>& nodes, bool mapped) {
    ByteWriter data;
    std::string nodeText, meshText, accessors, views, materials, roots;
    int meshes = 0, buffers = 0;
    const auto comma = [](const std::string& list) { return list.empty() ? "" : ","; };
    for (std::size_t i = 0; i < nodes.size(); ++i) {
        const ModelNode& node = nodes[i];
        std::string primitives, children;
        std::array<Surface, std::size(kFinishes)> surfaces;
        for (const Face& face : node.shape.faces) {
            // A face has four corners and is cut along the line from corner 0 to corner 2.
            addTriangle(surfaces[static_cast<std::size_t>(face.finish)], face, {0, 1, 2});
            addTriangle(surfaces[static_cast<std::size_t>(face.finish)], face, {0, 2, 3});
        }
        // Appends the points as floats and returns the number of their accessor. One view and one
        // accessor are made at each call, so the same number serves both. The points must not be
        // empty, since the first one starts the bounds.
        const auto store = [&](const std::vector<Point>& points, std::size_t axes = 3) {
            const std::size_t start = data.bytes.size();
            Point low = points[0], high = points[0];
            for (const Point& each : points) {
                for (std::size_t axis = 0; axis < axes; ++axis) {
                    data.u32(std::bit_cast<std::uint32_t>(each[axis]));
                    low[axis] = std::min(low[axis], each[axis]);
                    high[axis] = std::max(high[axis], each[axis]);
                }
            }
            views += std::format(R"({}{{"buffer":0,"byteOffset":{},"byteLength":{}}})", comma(views), start,
                                 data.bytes.size() - start);
            accessors += std::format(R"({}{{"bufferView":{},"componentType":5126,"count":{},"type":"VEC{}")",
                                     comma(accessors), buffers, points.size(), axes);
            // glTF demands bounds for positions; normals get them too, while texture places, with
            // two axes, do not.
            if (axes == 3)
                accessors += std::format(R"(,"min":[{},{},{}],"max":[{},{},{}])", low[0], low[1], low[2],
                                         high[0], high[1], high[2]);
            accessors += "}";
            return buffers++;
        };
        for (std::size_t finish = 0; finish < surfaces.size(); ++finish) {
            // Skipping a finish leaves the material numbers alone: they are places in kFinishes,
            // and every finish is written below, used or not.
            if (surfaces[finish].places.empty()) continue;
            const int places = store(surfaces[finish].places), normals = store(surfaces[finish].normals);
            const std::string texture =
                mapped ? std::format(R"(,"TEXCOORD_0":{})", store(textureOf(surfaces[finish]), 2)) : "";
            primitives += std::format(R"({}{{"attributes":{{"POSITION":{},"NORMAL":{}{}}},"material":{}}})",
                                      comma(primitives), places, normals, texture, finish);
        }
        // Looks through all nodes, so a child may stand before or after its parent in the list.
        for (std::size_t child = 0; child < nodes.size(); ++child) {
            if (nodes[child].parent == static_cast<int>(i))
                children += std::format("{}{}", comma(children), child);
        }
        const Point at = point(node.at, 1.0 / 32);
        nodeText += std::format(R"({}{{"name":"{}","translation":[{},{},{}])", comma(nodeText), node.name,
                                at[0], at[1], at[2]);
        // A quarter turn about x, which carries the up axis y to +z, south. Child nodes turn with
        // it.
        if (node.toSouth) nodeText += R"(,"rotation":[0.70710678,0,0,0.70710678])";
        if (!primitives.empty()) {
            // Nodes without triangles get no mesh, so this number falls behind the node's own.
            nodeText += std::format(R"(,"mesh":{})", meshes++);
            meshText += std::format(R"({}{{"primitives":[{}]}})", comma(meshText), primitives);
        }
        nodeText += children.empty() ? "}" : std::format(R"(,"children":[{}]}})", children);
        if (node.parent < 0) roots += std::format("{}{}", comma(roots), i);
    }
    for (const FinishRow& finish : kFinishes) {
        const double red = linear(finish.red), green = linear(finish.green), blue = linear(finish.blue),
                     glow = finish.shines ? 1 : 0;
        // Gloss 0 gives metallic 0 and roughness 0.9, gloss 1 gives 0.5 and 0.3. A finish that
        // does not shine has its glow multiplied to black.
        materials += std::format(
            R"({}{{"name":"{}","emissiveFactor":[{:.3f},{:.3f},{:.3f}],"pbrMetallicRoughness":{{"baseColorFactor":[{:.3f},{:.3f},{:.3f},1],"metallicFactor":{:.2f},"roughnessFactor":{:.2f}}}}})",
            comma(materials), finish.name, red * glow, green * glow, blue * glow, red, green, blue,
            0.5 * finish.gloss, 0.9 - 0.6 * finish.gloss);
    }
    std::string json = std::format(
        R"({{"asset":{{"version":"2.0"}},"scene":0,"scenes":[{{"nodes":[{}]}}],"nodes":[{}],"meshes":[{}],"materials":[{}],"accessors":[{}],"bufferViews":[{}],"buffers":[{{"byteLength":{}}}]}})",
        roots, nodeText, meshText, materials, accessors, views, data.bytes.size());
    // Chunks must end on a multiple of 4, and spaces do not disturb JSON: 101 bytes become 104.
    // The data holds nothing but 4-byte floats and needs no filling.
    json.resize((json.size() + 3) / 4 * 4, ' ');

    ByteWriter out;
    out.text("glTF");
    out.u32(2);
    // The whole file: 12 bytes of heading, then 8 before each of the two chunks.
    out.u32(static_cast<std::uint32_t>(12 + 8 + json.size() + 8 + data.bytes.size()));
    out.u32(static_cast<std::uint32_t>(json.size()));
    out.text("JSON");
    out.text(json);
    out.u32(static_cast<std::uint32_t>(data.bytes.size()));
    out.u32(0x004e4942);
    out.raw(data.bytes);
    return std::move(out.bytes);
}

} // namespace sampledata
