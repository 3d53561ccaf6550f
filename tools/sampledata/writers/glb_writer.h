// Writes 3D models as glTF binaries. A unit is one cell, up is y, a nose points to -z.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

namespace sampledata {

using Point = std::array<float, 3>;

enum class Paint : std::uint8_t { Hull, Dark, House, Lamp }; // House takes the side's colour

struct ModelNode {
    std::string name;
    int parent = -1;
    Point at{};
    std::array<std::vector<Point>, 4> corners; // three for each triangle, by paint

    // All in the node's own space.
    void box(Point low, Point high, Paint paint);
    void pillar(Point foot, float radius, float height, Paint paint, float topRadius = -1);
    void wheel(Point centre, float radius, float width, Paint paint); // turns about x
};

std::vector<std::uint8_t> glbFile(const std::vector<ModelNode>& nodes);

} // namespace sampledata
