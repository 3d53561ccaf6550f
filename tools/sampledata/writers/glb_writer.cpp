#include "sampledata/writers/glb_writer.h"

#include "sampledata/writers/bytes_writer.h"

#include <bit>
#include <cmath>
#include <format>
#include <numbers>

namespace sampledata {

namespace {

constexpr int kSides = 10; // of round things

void quad(std::vector<Point>& corners, Point a, Point b, Point c, Point d) {
    for (const Point& point : {a, b, c, a, c, d}) corners.push_back(point);
}

struct PaintRow {
    const char* name;
    float red, green, blue, glow;
};
constexpr PaintRow kPaints[] = {{"HULL", 0.42f, 0.34f, 0.24f, 0},
                                {"DARK", 0.08f, 0.07f, 0.06f, 0},
                                {"HOUSE", 0.8f, 0.8f, 0.8f, 0},
                                {"LAMP", 1, 0.85f, 0.5f, 1}};

} // namespace

void ModelNode::box(Point low, Point high, Paint paint) {
    auto& out = corners[static_cast<std::size_t>(paint)];
    const auto [x0, y0, z0] = low;
    const auto [x1, y1, z1] = high;
    quad(out, {x0, y1, z1}, {x1, y1, z1}, {x1, y1, z0}, {x0, y1, z0});
    quad(out, {x0, y0, z1}, {x1, y0, z1}, {x1, y1, z1}, {x0, y1, z1});
    quad(out, {x1, y0, z0}, {x0, y0, z0}, {x0, y1, z0}, {x1, y1, z0});
    quad(out, {x1, y0, z1}, {x1, y0, z0}, {x1, y1, z0}, {x1, y1, z1});
    quad(out, {x0, y0, z0}, {x0, y0, z1}, {x0, y1, z1}, {x0, y1, z0});
}

void ModelNode::pillar(Point foot, float radius, float height, Paint paint, float topRadius) {
    auto& out = corners[static_cast<std::size_t>(paint)];
    const float top = topRadius < 0 ? radius : topRadius;
    const auto rim = [&](int i, float size, float up) {
        const float turn = static_cast<float>(i) * 2 * std::numbers::pi_v<float> / kSides;
        return Point{foot[0] + size * std::cos(turn), foot[1] + up, foot[2] - size * std::sin(turn)};
    };
    for (int i = 0; i < kSides; ++i) {
        quad(out, rim(i, radius, 0), rim(i + 1, radius, 0), rim(i + 1, top, height), rim(i, top, height));
        for (const Point& point :
             {Point{foot[0], foot[1] + height, foot[2]}, rim(i, top, height), rim(i + 1, top, height)})
            out.push_back(point);
    }
}

void ModelNode::wheel(Point centre, float radius, float width, Paint paint) {
    ModelNode upright;
    upright.pillar({0, -width / 2, 0}, radius, width, paint);
    auto& out = corners[static_cast<std::size_t>(paint)];
    for (const Point& point : upright.corners[static_cast<std::size_t>(paint)])
        out.push_back({centre[0] + point[1], centre[1] - point[0], centre[2] + point[2]});
}

std::vector<std::uint8_t> glbFile(const std::vector<ModelNode>& nodes) {
    ByteWriter data;
    std::string nodeText, meshText, accessors, views, materials, roots;
    int meshes = 0, buffers = 0;
    const auto comma = [](const std::string& list) { return list.empty() ? "" : ","; };
    for (std::size_t i = 0; i < nodes.size(); ++i) {
        const ModelNode& node = nodes[i];
        std::string primitives, children;
        for (std::size_t paint = 0; paint < node.corners.size(); ++paint) {
            const std::vector<Point>& corners = node.corners[paint];
            if (corners.empty()) continue;
            const std::size_t start = data.bytes.size();
            Point low = corners[0], high = corners[0];
            for (const Point& corner : corners) {
                for (std::size_t axis = 0; axis < 3; ++axis) {
                    data.u32(std::bit_cast<std::uint32_t>(corner[axis]));
                    low[axis] = std::min(low[axis], corner[axis]);
                    high[axis] = std::max(high[axis], corner[axis]);
                }
            }
            views += std::format(R"({}{{"buffer":0,"byteOffset":{},"byteLength":{}}})", comma(views), start,
                                 data.bytes.size() - start);
            accessors += std::format(
                R"({}{{"bufferView":{},"componentType":5126,"count":{},"type":"VEC3","min":[{},{},{}],"max":[{},{},{}]}})",
                comma(accessors), buffers, corners.size(), low[0], low[1], low[2], high[0], high[1], high[2]);
            primitives += std::format(R"({}{{"attributes":{{"POSITION":{}}},"material":{}}})",
                                      comma(primitives), buffers, paint);
            ++buffers;
        }
        for (std::size_t child = 0; child < nodes.size(); ++child) {
            if (nodes[child].parent == static_cast<int>(i))
                children += std::format("{}{}", comma(children), child);
        }
        nodeText += std::format(R"({}{{"name":"{}","translation":[{},{},{}])", comma(nodeText), node.name,
                                node.at[0], node.at[1], node.at[2]);
        if (!primitives.empty()) {
            nodeText += std::format(R"(,"mesh":{})", meshes++);
            meshText += std::format(R"({}{{"primitives":[{}]}})", comma(meshText), primitives);
        }
        nodeText += children.empty() ? "}" : std::format(R"(,"children":[{}]}})", children);
        if (node.parent < 0) roots += std::format("{}{}", comma(roots), i);
    }
    for (const PaintRow& paint : kPaints)
        materials += std::format(
            R"({}{{"name":"{}","emissiveFactor":[{},{},{}],"pbrMetallicRoughness":{{"baseColorFactor":[{},{},{},1],"metallicFactor":0.1,"roughnessFactor":0.8}}}})",
            comma(materials), paint.name, paint.red * paint.glow, paint.green * paint.glow,
            paint.blue * paint.glow, paint.red, paint.green, paint.blue);
    std::string json = std::format(
        R"({{"asset":{{"version":"2.0"}},"scene":0,"scenes":[{{"nodes":[{}]}}],"nodes":[{}],"meshes":[{}],"materials":[{}],"accessors":[{}],"bufferViews":[{}],"buffers":[{{"byteLength":{}}}]}})",
        roots, nodeText, meshText, materials, accessors, views, data.bytes.size());
    json.resize((json.size() + 3) / 4 * 4, ' ');

    ByteWriter out;
    out.text("glTF");
    out.u32(2);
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
