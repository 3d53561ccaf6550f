// The icons' shapes, in a square from 0 to 1 with v pointing down. Distances are negative inside; the smaller
// of two joins two shapes.
#include "render/hud/ui_skin.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <span>

namespace vyr::render {

namespace {

struct Point {
    float u, v;
};

float length(float u, float v) {
    return std::sqrt(u * u + v * v);
}

float circle(Point p, Point centre, float radius) {
    return length(p.u - centre.u, p.v - centre.v) - radius;
}

// The absolute value measures to the circle's rim from either side, so the band covers halfWidth
// inwards and outwards. Coin, with radius 0.38 and halfWidth 0.05, runs from 0.33 to 0.43 from the
// middle.
float ring(Point p, Point centre, float radius, float halfWidth) {
    return std::abs(circle(p, centre, radius)) - halfWidth;
}

// Projects p onto the line through a and b and clamps the result to the segment, so that past an
// end the distance is taken to the end point. That gives strokes their round ends. The points must
// differ, or the division is 0 by 0.
float toSegment(Point p, Point a, Point b) {
    const float du = b.u - a.u, dv = b.v - a.v;
    const float along = std::clamp(((p.u - a.u) * du + (p.v - a.v) * dv) / (du * du + dv * dv), 0.0f, 1.0f);
    return length(p.u - a.u - along * du, p.v - a.v - along * dv);
}

float stroke(Point p, Point a, Point b, float halfWidth) {
    return toSegment(p, a, b) - halfWidth;
}

// Grown and rounded by `round` on every side.
float box(Point p, Point centre, Point half, float round) {
    // The first term is the distance outside, the second the negative depth inside; one of them is
    // zero. Stop has half 0.21 and round 0.07, so its sides lie 0.28 from the middle, where the
    // result is -0.21 - 0.07 = -0.28.
    const float u = std::abs(p.u - centre.u) - half.u, v = std::abs(p.v - centre.v) - half.v;
    return length(std::max(u, 0.0f), std::max(v, 0.0f)) + std::min(std::max(u, v), 0.0f) - round;
}

// The nearest edge gives the size of the distance, and the parity of edges crossed to the right of
// p gives its sign, so the winding of the corners doesn't matter. Starting at the last corner
// closes the outline. The list must not be empty.
float polygon(Point p, std::span<const Point> corners) {
    float distance = 1e9f;
    bool inside = false;
    Point a = corners.back();
    for (const Point b : corners) {
        distance = std::min(distance, toSegment(p, a, b));
        // With one side strict and the other not, a corner at p's height is counted for one of two
        // edges passing through it, not both. A horizontal edge fails the first test, which also
        // keeps the division from meeting zero.
        if ((a.v > p.v) != (b.v > p.v) && p.u < a.u + (p.v - a.v) / (b.v - a.v) * (b.u - a.u))
            inside = !inside;
        a = b;
    }
    return inside ? -distance : distance;
}

// Keeps what is in the shape and not in the hole. The sign is exact, but outside the result the
// value may be less than the true distance.
float cut(float shape, float hole) {
    return std::max(shape, -hole);
}

constexpr Point kMiddle{0.5f, 0.5f};

constexpr std::array<Point, 6> kShield{
    {{0.5f, 0.08f}, {0.86f, 0.2f}, {0.82f, 0.55f}, {0.5f, 0.92f}, {0.18f, 0.55f}, {0.14f, 0.2f}}};
constexpr std::array<Point, 3> kBackHead{{{0.1f, 0.5f}, {0.44f, 0.2f}, {0.44f, 0.8f}}};
// The left half mirrors the right about u = 0.5, so a corner moved on one side needs its twin
// moved too.
constexpr std::array<Point, 11> kAircraft{{{0.5f, 0.06f},
                                           {0.63f, 0.36f},
                                           {0.9f, 0.6f},
                                           {0.9f, 0.7f},
                                           {0.61f, 0.63f},
                                           {0.59f, 0.86f},
                                           {0.41f, 0.86f},
                                           {0.39f, 0.63f},
                                           {0.1f, 0.7f},
                                           {0.1f, 0.6f},
                                           {0.37f, 0.36f}}};
constexpr std::array<Point, 3> kUp{{{0.5f, 0.2f}, {0.84f, 0.72f}, {0.16f, 0.72f}}};
constexpr std::array<Point, 3> kDown{{{0.16f, 0.28f}, {0.84f, 0.28f}, {0.5f, 0.8f}}};
constexpr std::array<Point, 7> kHouse{
    {{0.1f, 0.5f}, {0.5f, 0.14f}, {0.9f, 0.5f}, {0.8f, 0.5f}, {0.8f, 0.86f}, {0.2f, 0.86f}, {0.2f, 0.5f}}};
constexpr std::array<Point, 3> kDropHead{{{0.26f, 0.46f}, {0.74f, 0.46f}, {0.5f, 0.74f}}};
constexpr std::array<Point, 6> kBolt{
    {{0.6f, 0.04f}, {0.2f, 0.56f}, {0.46f, 0.56f}, {0.38f, 0.96f}, {0.8f, 0.42f}, {0.54f, 0.42f}}};
constexpr std::array<Point, 3> kPlay{{{0.3f, 0.2f}, {0.8f, 0.5f}, {0.3f, 0.8f}}};

// Computed on the first call and kept, so the span handed to polygon stays valid. Tips and notches
// alternate every 36 degrees from the top. The centre is at 0.53 because the star reaches further
// up than down: from 0.09 to about 0.89.
const std::array<Point, 10>& starCorners() {
    static const std::array<Point, 10> corners = [] {
        std::array<Point, 10> star{};
        for (std::size_t i = 0; i < star.size(); ++i) {
            const float angle =
                static_cast<float>(i) * std::numbers::pi_v<float> / 5 - std::numbers::pi_v<float> / 2;
            const float radius = i % 2 == 0 ? 0.44f : 0.19f;
            star[i] = {0.5f + radius * std::cos(angle), 0.53f + radius * std::sin(angle)};
        }
        return star;
    }();
    return corners;
}

// The bite's centre lies 0.17 from the head's, and 0.17 + 0.13 is more than the head's 0.21, so
// the jaw is open towards the upper right.
float wrench(Point p) {
    const float head = cut(circle(p, {0.64f, 0.37f}, 0.21f), circle(p, {0.76f, 0.25f}, 0.13f));
    return std::min(stroke(p, {0.24f, 0.78f}, {0.56f, 0.46f}, 0.075f), head);
}

float shield(Point p) {
    const float cross = std::min(stroke(p, {0.5f, 0.28f}, {0.5f, 0.72f}, 0.055f),
                                 stroke(p, {0.31f, 0.44f}, {0.69f, 0.44f}, 0.055f));
    return cut(polygon(p, kShield), cross);
}

float chevrons(Point p) {
    return std::min(
        {stroke(p, {0.22f, 0.5f}, {0.5f, 0.24f}, 0.075f), stroke(p, {0.5f, 0.24f}, {0.78f, 0.5f}, 0.075f),
         stroke(p, {0.22f, 0.78f}, {0.5f, 0.52f}, 0.075f), stroke(p, {0.5f, 0.52f}, {0.78f, 0.78f}, 0.075f)});
}

// Eight teeth, 45 degrees apart, start within the wheel so that they join it. Their round ends
// reach 0.37 + 0.075 = 0.445 from the middle, still inside the square.
float gear(Point p) {
    float wheel = circle(p, kMiddle, 0.27f);
    for (int i = 0; i < 8; ++i) {
        const float angle = static_cast<float>(i) * std::numbers::pi_v<float> / 4;
        const float u = std::cos(angle), v = std::sin(angle);
        wheel = std::min(wheel, stroke(p, {0.5f + 0.24f * u, 0.5f + 0.24f * v},
                                       {0.5f + 0.37f * u, 0.5f + 0.37f * v}, 0.075f));
    }
    return cut(wheel, circle(p, kMiddle, 0.12f));
}

float soldier(Point p) {
    return std::min({circle(p, {0.5f, 0.2f}, 0.115f), stroke(p, {0.5f, 0.42f}, {0.5f, 0.58f}, 0.135f),
                     stroke(p, {0.43f, 0.66f}, {0.38f, 0.9f}, 0.065f),
                     stroke(p, {0.57f, 0.66f}, {0.62f, 0.9f}, 0.065f),
                     stroke(p, {0.24f, 0.52f}, {0.86f, 0.34f}, 0.04f)});
}

float tank(Point p) {
    return std::min({box(p, {0.5f, 0.68f}, {0.33f, 0.07f}, 0.07f), circle(p, {0.45f, 0.48f}, 0.15f),
                     stroke(p, {0.5f, 0.45f}, {0.92f, 0.36f}, 0.045f)});
}

float menu(Point p) {
    return std::min({stroke(p, {0.2f, 0.28f}, {0.8f, 0.28f}, 0.07f),
                     stroke(p, {0.2f, 0.5f}, {0.8f, 0.5f}, 0.07f),
                     stroke(p, {0.2f, 0.72f}, {0.8f, 0.72f}, 0.07f)});
}

float eye(Point p) {
    // The larger of two distances keeps the overlap of two big circles: a lens from v 0.33 to
    // 0.67. Its absolute value below then leaves only the outline.
    const float lens = std::max(circle(p, {0.5f, 0.03f}, 0.64f), circle(p, {0.5f, 0.97f}, 0.64f));
    return std::min(std::abs(lens) - 0.05f, circle(p, kMiddle, 0.13f));
}

// The wide stroke clears a gap before the narrow one is added; the other way round it would remove
// the slash as well. A gap of 0.12 - 0.055 = 0.065 stays on each side.
float eyeOff(Point p) {
    return std::min(cut(eye(p), stroke(p, {0.14f, 0.86f}, {0.86f, 0.14f}, 0.12f)),
                    stroke(p, {0.18f, 0.82f}, {0.82f, 0.18f}, 0.055f));
}

float radar(Point p) {
    return std::min({circle(p, kMiddle, 0.08f), ring(p, kMiddle, 0.36f, 0.05f),
                     stroke(p, kMiddle, {0.74f, 0.26f}, 0.05f), circle(p, {0.33f, 0.6f}, 0.055f)});
}

} // namespace

// Distances are in fractions of the square, so callers multiply by the icon's size to get pixels.
// Points outside the square are allowed, as shadows and margins ask for them.
float iconSd(UiSkin::Icon icon, float u, float v) {
    using enum UiSkin::Icon;
    const Point p{u, v};
    switch (icon) {
    case None: break;
    case Wrench: return wrench(p);
    case Coin: return ring(p, kMiddle, 0.38f, 0.05f);
    case Shield: return shield(p);
    case Back: return std::min(polygon(p, kBackHead), stroke(p, {0.38f, 0.5f}, {0.86f, 0.5f}, 0.085f));
    case Upgrade: return chevrons(p);
    case Aircraft: return polygon(p, kAircraft);
    case Gear: return gear(p);
    // Subtracting a constant grows the triangle by that much and rounds its corners.
    case Up: return polygon(p, kUp) - 0.03f;
    case Down: return polygon(p, kDown) - 0.03f;
    // The door ends at 0.74 + 0.11 + 0.02 = 0.87, just below the wall's 0.86, so no sill is left
    // under it.
    case Building: return cut(polygon(p, kHouse), box(p, {0.5f, 0.74f}, {0.07f, 0.11f}, 0.02f));
    case Infantry: return soldier(p);
    case Vehicle: return tank(p);
    case Star: return polygon(p, starCorners());
    case Menu: return menu(p);
    case Eye: return eye(p);
    case EyeOff: return eyeOff(p);
    case Radar: return radar(p);
    case Left:
        return std::min(stroke(p, {0.62f, 0.2f}, {0.36f, 0.5f}, 0.08f),
                        stroke(p, {0.36f, 0.5f}, {0.62f, 0.8f}, 0.08f));
    case Right:
        return std::min(stroke(p, {0.38f, 0.2f}, {0.64f, 0.5f}, 0.08f),
                        stroke(p, {0.64f, 0.5f}, {0.38f, 0.8f}, 0.08f));
    case Stop: return box(p, kMiddle, {0.21f, 0.21f}, 0.07f);
    case Drop:
        return std::min({polygon(p, kDropHead), stroke(p, {0.5f, 0.14f}, {0.5f, 0.52f}, 0.075f),
                         stroke(p, {0.18f, 0.87f}, {0.82f, 0.87f}, 0.065f)});
    case Close:
        return std::min(stroke(p, {0.24f, 0.24f}, {0.76f, 0.76f}, 0.075f),
                        stroke(p, {0.24f, 0.76f}, {0.76f, 0.24f}, 0.075f));
    case Pin: return std::min(circle(p, {0.5f, 0.32f}, 0.2f), stroke(p, {0.5f, 0.45f}, {0.5f, 0.9f}, 0.05f));
    case Power: return polygon(p, kBolt);
    case Pause:
        return std::min(box(p, {0.36f, 0.5f}, {0.06f, 0.25f}, 0.03f),
                        box(p, {0.64f, 0.5f}, {0.06f, 0.25f}, 0.03f));
    case Play: return polygon(p, kPlay);
    }
    // None is far away everywhere, so neither a shape nor a shadow appears.
    return 1e9f;
}

} // namespace vyr::render
