// The vectors and matrices of everything three-dimensional. World coordinates: x runs east and z south over
// the map, y is up, all in world pixels (32 to a cell).
#pragma once

#include <array>
#include <cmath>

namespace vyr::formats {

struct Vec3 {
    float x = 0, y = 0, z = 0;

    friend constexpr bool operator==(const Vec3&, const Vec3&) = default;
};

constexpr Vec3 operator+(Vec3 a, Vec3 b) {
    return {a.x + b.x, a.y + b.y, a.z + b.z};
}
constexpr Vec3 operator-(Vec3 a, Vec3 b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}
constexpr Vec3 operator*(Vec3 a, float k) {
    return {a.x * k, a.y * k, a.z * k};
}
constexpr Vec3 operator*(float k, Vec3 a) {
    return a * k;
}
constexpr Vec3& operator+=(Vec3& a, Vec3 b) {
    return a = a + b;
}
constexpr Vec3 mix(Vec3 a, Vec3 b, float share) {
    return a + (b - a) * share;
}
constexpr float dot(Vec3 a, Vec3 b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}
constexpr Vec3 cross(Vec3 a, Vec3 b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline float length(Vec3 a) {
    return std::sqrt(dot(a, a));
}
// Up for a vector without length.
inline Vec3 normalised(Vec3 a) {
    const float l = length(a);
    return l > 1e-12f ? a * (1 / l) : Vec3{0, 1, 0};
}

// Column-major: row r of column c is m[4 * c + r], the translation is in m[12] to m[14]. A point is
// transformed as a column, so a * b applies b first.
struct Mat4 {
    std::array<float, 16> m;

    static constexpr Mat4 identity() { return {{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}}; }
    constexpr float& operator[](std::size_t i) { return m[i]; }
    constexpr float operator[](std::size_t i) const { return m[i]; }

    friend constexpr Mat4 operator*(const Mat4& a, const Mat4& b) {
        Mat4 result{};
        for (std::size_t c = 0; c < 4; ++c)
            for (std::size_t r = 0; r < 4; ++r)
                for (std::size_t k = 0; k < 4; ++k) result[4 * c + r] += a[4 * k + r] * b[4 * c + k];
        return result;
    }
    friend constexpr bool operator==(const Mat4&, const Mat4&) = default;
};

// Without the perspective division.
constexpr std::array<float, 4> transform(const Mat4& m, Vec3 p, float w = 1) {
    std::array<float, 4> result{};
    for (std::size_t r = 0; r < 4; ++r)
        result[r] = m[r] * p.x + m[4 + r] * p.y + m[8 + r] * p.z + m[12 + r] * w;
    return result;
}
constexpr Vec3 transformPoint(const Mat4& m, Vec3 p) {
    const auto v = transform(m, p);
    return {v[0], v[1], v[2]};
}
constexpr Vec3 transformDirection(const Mat4& m, Vec3 d) {
    const auto v = transform(m, d, 0);
    return {v[0], v[1], v[2]};
}

} // namespace vyr::formats
