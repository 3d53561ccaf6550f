// Shapes that units and buildings are built of. x points east, y south, z up; 32 to a cell. A unit looks
// north and stands on the origin; a building's cells begin there.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

namespace sampledata {

struct Vec {
    double x = 0, y = 0, z = 0;
};
constexpr Vec operator+(Vec a, Vec b) {
    return {a.x + b.x, a.y + b.y, a.z + b.z};
}
constexpr Vec operator-(Vec a, Vec b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}
constexpr Vec operator*(Vec a, double factor) {
    return {a.x * factor, a.y * factor, a.z * factor};
}
constexpr double dot(Vec a, Vec b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}

enum class Finish : std::uint8_t {
    House, // the side's colour
    Armour,
    Plaster,
    Concrete,
    Steel,
    Iron,
    Rubber,
    Glass,
    Copper,
    Cloth,
    Skin,
    Spice,
    White,
    Black,
    Sand,
    Hide,
    Lamp, // these shine
    RedLamp,
    BlueLamp,
    Flame,
};

struct Face {
    std::array<Vec, 4> corners, normals;
    std::array<float, 4> open{1, 1, 1, 1}; // how much of the sky each corner sees
    Finish finish = Finish::House;
    bool standsAlone = false; // stays whole where the rest is cut off
};

class Solid {
public:
    std::vector<Face> faces;

    void box(Vec low, Vec high, Finish finish, double bevel = 0.6);
    // Between two level rectangles, each given by its west, north, east and south.
    void block(std::array<double, 4> foot, double low, std::array<double, 4> top, double high, Finish finish);
    // A convex outline of (y, z) points, drawn out from west to east.
    void slab(const std::vector<std::array<double, 2>>& outline, double west, double east, Finish finish);
    void tube(Vec from, Vec to, double radius, double endRadius, Finish finish, int sides = 14);
    void dome(Vec foot, double radius, double height, Finish finish);
    void ball(Vec centre, double radius, Finish finish);
    void quad(Vec a, Vec b, Vec c, Vec d, Finish finish);

    void add(const Solid& part, Vec place = {}, double turn = 0); // in 32 steps, clockwise
    void scale(double factor);
    void turn(double steps);
    void tilt(double angle, Vec about = {}); // forwards, in radians
    // Finds how much of the sky every point sees: corners and the ground below things grow dark. Shapes
    // `around` stand in the way without being part of it.
    void shade(const Solid* around = nullptr);
    // The shape as it was before shading cut its faces up: for shadows.
    const std::vector<Face>& outline() const { return outline_.empty() ? faces : outline_; }

private:
    std::vector<Face> outline_;

    void face(std::array<Vec, 4> corners, Vec centre, Finish finish);
};

// A piece that can move by itself, or a place without a shape where effects begin.
struct Part {
    std::string name;
    Vec at;
    Solid shape = {};
    bool onTurret = false;
    bool toSouth = false; // an effect's direction, which is up otherwise
};

Vec turned(Vec point, double turn);

// Rounds down; quicker than the library's, for what lies near a picture.
constexpr int below(double value) {
    return static_cast<int>(value + 65536) - 65536;
}

// For each line along a direction, how high the highest thing on it is: what stands in that light.
class LightMap {
public:
    // Light comes from (x, y, 1).
    LightMap(const std::vector<Face>& faces, double x, double y, double detail);
    float highest(Vec point) const { // on the light's line through the point
        const int x = below((point.x - x_ * point.z) * detail_) - left_,
                  y = below((point.y - y_ * point.z) * detail_) - top_;
        if (x < 0 || y < 0 || x >= width_ || y >= height_) return -1e6f;
        return heights_[static_cast<std::size_t>(y) * static_cast<std::size_t>(width_) +
                        static_cast<std::size_t>(x)];
    }

private:
    void cover(const Vec& a, const Vec& b, const Vec& c);

    double x_, y_, detail_;
    int left_ = 0, top_ = 0, width_ = 0, height_ = 0;
    std::vector<float> heights_;
};

} // namespace sampledata
