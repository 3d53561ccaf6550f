/*
 * Makes shapes from four-cornered faces and works out how much of the sky reaches them. The shape
 * methods append to `faces`, with normals to the outside and `open` at 1; scale, turn and tilt
 * change whatever has been added so far. shade() cuts the faces into small pieces, sets their
 * `open` with a set of LightMaps and keeps the uncut faces in outline_. From then on both lists
 * describe one body, so add, scale, turn and tilt work on the two together.
 */
#include "sampledata/art/solid.h"

#include "sampledata/art/triangle.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace sampledata {

namespace {

constexpr double kTurn = 2 * std::numbers::pi;

Vec cross(Vec a, Vec b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
double length(Vec a) {
    return std::sqrt(dot(a, a));
}
// A vector too short to have a direction gives straight up, which avoids a division by zero.
Vec unit(Vec a) {
    const double size = length(a);
    return size > 1e-9 ? a * (1 / size) : Vec{0, 0, 1};
}
// u runs from corner 0 to 1 and from 3 to 2, v from the first of these edges to the second, so the
// corners must go round the face in order.
Vec between(const std::array<Vec, 4>& corners, double u, double v) {
    return (corners[0] * (1 - u) + corners[1] * u) * (1 - v) + (corners[3] * (1 - u) + corners[2] * u) * v;
}

} // namespace

// About the upright axis, 32 steps to a round. With y growing southwards this is clockwise from
// above: {0, -1, 0} turned by 8 becomes {1, 0, 0}.
Vec turned(Vec point, double turn) {
    const double s = std::sin(turn * kTurn / 32), c = std::cos(turn * kTurn / 32);
    return {point.x * c - point.y * s, point.x * s + point.y * c, point.z};
}

// Flat, looking away from `centre`.
void Solid::face(std::array<Vec, 4> corners, Vec centre, Finish finish) {
    // The diagonals still give a normal when the last two corners coincide, as in slab()'s
    // triangles.
    const Vec normal = unit(cross(corners[2] - corners[0], corners[3] - corners[1]));
    const Vec middle = (corners[0] + corners[1] + corners[2] + corners[3]) * 0.25;
    // Flipping a normal that points at the centre lets callers list the corners in either
    // direction.
    const Vec outwards = dot(normal, middle - centre) < 0 ? normal * -1 : normal;
    faces.push_back({corners, {outwards, outwards, outwards, outwards}, {1, 1, 1, 1}, finish});
}

// The centre is put 1 below the middle, so a face that is not upright looks upwards whichever way
// its corners go.
void Solid::quad(Vec a, Vec b, Vec c, Vec d, Finish finish) {
    face({a, b, c, d}, (a + c) * 0.5 - Vec{0, 0, 1}, finish);
}

// `foot` and `top` hold the low x and y, then the high x and y. There is no underside, and the top
// is pushed last, which box() relies on.
void Solid::block(std::array<double, 4> foot, double low, std::array<double, 4> top, double high,
                  Finish finish) {
    const Vec lower[4] = {
        {foot[0], foot[1], low}, {foot[2], foot[1], low}, {foot[2], foot[3], low}, {foot[0], foot[3], low}};
    const Vec upper[4] = {
        {top[0], top[1], high}, {top[2], top[1], high}, {top[2], top[3], high}, {top[0], top[3], high}};
    Vec centre;
    for (int i = 0; i < 4; ++i) centre = centre + (lower[i] + upper[i]) * 0.125;
    for (int i = 0; i < 4; ++i) {
        const int next = (i + 1) % 4;
        face({lower[i], lower[next], upper[next], upper[i]}, centre, finish);
    }
    face({upper[0], upper[1], upper[2], upper[3]}, centre, finish);
}

void Solid::box(Vec low, Vec high, Finish finish, double bevel) {
    // The bevel needs room: with a bevel of 1, a height of 2 gives 1.5 * 2 = 3, which is not more
    // than 3, so the edges stay sharp.
    const double room = std::min({high.x - low.x, high.y - low.y, 1.5 * (high.z - low.z)});
    const double edge = room > 3 * bevel ? bevel : 0;
    block({low.x, low.y, high.x, high.y}, low.z, {low.x, low.y, high.x, high.y}, high.z - edge, finish);
    if (edge == 0) return;
    // Removes the lower block's top, which the bevelled block is about to cover.
    faces.pop_back();
    block({low.x, low.y, high.x, high.y}, high.z - edge,
          {low.x + edge, low.y + edge, high.x - edge, high.y - edge}, high.z, finish);
}

// The outline lists y and z and is stretched from west to east. Both ends are fans of triangles
// from its first corner, which suits convex outlines; five corners make three triangles at each
// end.
void Solid::slab(const std::vector<std::array<double, 2>>& outline, double west, double east, Finish finish) {
    Vec centre{(west + east) / 2, 0, 0};
    for (const auto& [y, z] : outline) centre = centre + Vec{0, y, z} * (1.0 / std::ssize(outline));
    const auto at = [&](std::size_t i, double x) {
        const auto& [y, z] = outline[i % outline.size()];
        return Vec{x, y, z};
    };
    for (std::size_t i = 0; i < outline.size(); ++i) {
        face({at(i, west), at(i + 1, west), at(i + 1, east), at(i, east)}, centre, finish);
        for (const double x : {west, east}) {
            if (i > 0 && i + 1 < outline.size())
                face({at(0, x), at(i, x), at(i + 1, x), at(i + 1, x)}, centre, finish);
        }
    }
}

void Solid::tube(Vec from, Vec to, double radius, double endRadius, Finish finish, int sides) {
    // The helper direction must not run along the tube, or the cross product would vanish, so a
    // steep tube takes x instead of z.
    const Vec axis = unit(to - from),
              aside = unit(cross(axis, std::abs(axis.z) < 0.9 ? Vec{0, 0, 1} : Vec{1, 0, 0})),
              up = cross(axis, aside);
    // How far the normals of a cone lean along its axis: from radius 2 to 1 over a length of 4 it
    // is 0.25. The lower limit keeps a tube without length from dividing by zero.
    const double slope = (radius - endRadius) / std::max(length(to - from), 1e-6);
    const auto ring = [&](int i) {
        const double angle = kTurn * i / sides;
        return aside * std::cos(angle) + up * std::sin(angle);
    };
    for (int i = 0; i < sides; ++i) {
        // Neighbouring sides share the normals along their common edge, which makes the tube look
        // round.
        const Vec a = ring(i), b = ring(i + 1), na = unit(a + axis * slope), nb = unit(b + axis * slope);
        faces.push_back({{from + a * radius, from + b * radius, to + b * endRadius, to + a * endRadius},
                         {na, nb, nb, na},
                         {1, 1, 1, 1},
                         finish});
        for (const auto& [end, size, out] : {std::tuple{from, radius, axis * -1}, {to, endRadius, axis}}) {
            // An end of radius 0.2 or less counts as a point and gets no lid.
            if (size > 0.2)
                faces.push_back(
                    {{end, end + a * size, end + b * size, end}, {out, out, out, out}, {1, 1, 1, 1}, finish});
        }
    }
}

void Solid::dome(Vec foot, double radius, double height, Finish finish) {
    constexpr int kSides = 16, kRings = 5;
    const auto at = [&](int i, int j) {
        const double around = kTurn * i / kSides, up = kTurn / 4 * j / kRings;
        return Vec{std::cos(around) * std::cos(up), std::sin(around) * std::cos(up), std::sin(up)};
    };
    for (int j = 0; j < kRings; ++j) {
        for (int i = 0; i < kSides; ++i) {
            Face part;
            part.finish = finish;
            // In the last ring the upper two corners meet at the pole. The dome has no floor.
            const Vec corners[4] = {at(i, j), at(i + 1, j), at(i + 1, j + 1), at(i, j + 1)};
            for (std::size_t k = 0; k < 4; ++k) {
                const Vec& c = corners[k];
                part.corners[k] = foot + Vec{c.x * radius, c.y * radius, c.z * height};
                // Dividing by the measures keeps the normal at right angles to a squashed dome:
                // with radius 4 and height 2 it leans more upwards than the line from the middle.
                // Neither measure may be 0.
                part.normals[k] = unit({c.x / radius, c.y / radius, c.z / height});
            }
            faces.push_back(part);
        }
    }
}

void Solid::ball(Vec centre, double radius, Finish finish) {
    dome(centre, radius, radius, finish);
    Solid lower;
    lower.dome({}, radius, radius, finish);
    for (Face& part : lower.faces) {
        for (std::size_t k = 0; k < 4; ++k) {
            // Mirroring reverses the order of the corners, but the normals are mirrored too and
            // not worked out from that order.
            part.corners[k] = centre + Vec{part.corners[k].x, part.corners[k].y, -part.corners[k].z};
            part.normals[k].z *= -1;
        }
        faces.push_back(part);
    }
}

void Solid::add(const Solid& part, Vec place, double turn) {
    const auto append = [&](std::vector<Face>& to, const std::vector<Face>& from) {
        for (Face copy : from) {
            // The part turns about its own origin first and is then moved to its place; normals
            // are directions and just turn. `open` is copied as it is, so a shaded part keeps its
            // shading.
            for (Vec& corner : copy.corners) corner = turned(corner, turn) + place;
            for (Vec& normal : copy.normals) normal = turned(normal, turn);
            to.push_back(copy);
        }
    };
    if (!outline_.empty() || !part.outline_.empty()) {
        // Must happen before the part joins `faces`, or the outline would hold it twice.
        if (outline_.empty()) outline_ = faces;
        append(outline_, part.outline());
    }
    append(faces, part.faces);
}

// The factor is the same in x, y and z, so the normals can stay as they are.
void Solid::scale(double factor) {
    if (factor == 1) return;
    for (std::vector<Face>* all : {&faces, &outline_})
        for (Face& part : *all)
            for (Vec& corner : part.corners) corner = corner * factor;
}

// The same rotation as turned(), with sine and cosine worked out once for the whole body.
void Solid::turn(double steps) {
    if (steps == 0) return;
    const double s = std::sin(steps * kTurn / 32), c = std::cos(steps * kTurn / 32);
    const auto turn = [&](Vec v) { return Vec{v.x * c - v.y * s, v.x * s + v.y * c, v.z}; };
    for (std::vector<Face>* all : {&faces, &outline_}) {
        for (Face& part : *all) {
            for (Vec& corner : part.corners) corner = turn(corner);
            for (Vec& normal : part.normals) normal = turn(normal);
        }
    }
}

// The angle is in radians, in the plane of y and z. A positive one brings what is on top towards
// negative y.
void Solid::tilt(double angle, Vec about) {
    const double s = std::sin(angle), c = std::cos(angle);
    const auto turn = [&](Vec v) { return Vec{v.x, v.y * c - v.z * s, v.z * c + v.y * s}; };
    for (std::vector<Face>* all : {&faces, &outline_}) {
        for (Face& part : *all) {
            for (Vec& corner : part.corners) corner = turn(corner - about) + about;
            for (Vec& normal : part.normals) normal = turn(normal);
        }
    }
}

void Solid::shade(const Solid* around) {
    constexpr int kLights = 14;
    constexpr double kLargest = 4; // side of the pieces that are shaded one by one
    std::vector<Face> pieces;
    for (const Face& part : faces) {
        const double width = std::max(length(part.corners[1] - part.corners[0]),
                                      length(part.corners[2] - part.corners[3])),
                     height = std::max(length(part.corners[3] - part.corners[0]),
                                       length(part.corners[2] - part.corners[1]));
        // A width of 10 gives ceil(10 / 4) = 3 columns. Beyond 160 the limit of 40 holds, and the
        // pieces grow larger than kLargest.
        const int columns = std::clamp(static_cast<int>(std::ceil(width / kLargest)), 1, 40),
                  rows = std::clamp(static_cast<int>(std::ceil(height / kLargest)), 1, 40);
        for (int row = 0; row < rows; ++row) {
            for (int column = 0; column < columns; ++column) {
                Face piece = part;
                for (std::size_t k = 0; k < 4; ++k) {
                    // Corners go round the piece, so 1 and 2 take the far u, and 2 and 3 the far
                    // v.
                    const double u = (column + (k == 1 || k == 2)) / static_cast<double>(columns),
                                 v = (row + (k >= 2)) / static_cast<double>(rows);
                    piece.corners[k] = between(part.corners, u, v);
                    piece.normals[k] = unit(between(part.normals, u, v));
                }
                pieces.push_back(piece);
            }
        }
    }
    // The uncut faces cast the shadows, which saves drawing the many pieces into each map.
    // `around` blocks light but is not shaded itself.
    std::vector<Face> blockers = faces;
    if (around) blockers.insert(blockers.end(), around->faces.begin(), around->faces.end());
    std::vector<LightMap> sky;
    for (int i = 0; i < kLights; ++i) {
        // `share` is the squared sine of the angle from straight up and `tilt` its tangent, from
        // about 0.25 for the first light to 2.02 for the last. The angle moves on by about 137.5
        // degrees each time, which spreads the lights round the compass.
        const double share = 0.06 + 0.80 * i / kLights, tilt = std::sqrt(share / (1 - share)),
                     angle = 2.399963 * i;
        sky.emplace_back(blockers, tilt * std::cos(angle), tilt * std::sin(angle), 1);
    }
    for (Face& piece : pieces) {
        const Vec middle = (piece.corners[0] + piece.corners[1] + piece.corners[2] + piece.corners[3]) * 0.25;
        for (std::size_t k = 0; k < 4; ++k) {
            // A little off the surface and off its rim, which it shares with others.
            const Vec point = piece.corners[k] * 0.85 + middle * 0.15 + piece.normals[k] * 0.7;
            int seen = 0;
            // The map has cells of a whole unit, so the height found there can be a little above
            // the point even on its own surface. The slack of 0.9 keeps a face from shading
            // itself.
            for (const LightMap& light : sky) seen += light.highest(point) <= point.z + 0.9;
            // Seven of the 14 lights seen make 0.5.
            piece.open[k] = static_cast<float>(seen) / kLights;
        }
    }
    // The old faces must be moved out before the pieces take their place. Shapes made later would
    // go to `faces` alone, so they belong before shade() or in a Solid that add() joins.
    outline_ = std::move(faces);
    faces = std::move(pieces);
}

// A height map as seen from the light, which lies in the direction (x, y, 1). Points slide along
// it down to z = 0, so those on one ray share a cell, and z is kept to tell which is highest. With
// x = 0.5, (0, 0, 0) and (1, 0, 2) both land at 0.
LightMap::LightMap(const std::vector<Face>& faces, double x, double y, double detail)
    : x_(x), y_(y), detail_(detail) {
    double left = 1e9, right = -1e9, top = 1e9, bottom = -1e9;
    const auto flat = [&](const Vec& p) {
        return Vec{(p.x - x_ * p.z) * detail_, (p.y - y_ * p.z) * detail_, p.z};
    };
    for (const Face& part : faces) {
        for (const Vec& corner : part.corners) {
            const Vec p = flat(corner);
            left = std::min(left, p.x);
            right = std::max(right, p.x);
            top = std::min(top, p.y);
            bottom = std::max(bottom, p.y);
        }
    }
    // Without faces the bounds are still the wrong way round, and no size could be taken from
    // them.
    if (left > right) return;
    left_ = static_cast<int>(std::floor(left));
    top_ = static_cast<int>(std::floor(top));
    width_ = static_cast<int>(std::ceil(right)) - left_ + 1;
    height_ = static_cast<int>(std::ceil(bottom)) - top_ + 1;
    // Far below a body, so a cell that nothing covers blocks no light.
    heights_.assign(static_cast<std::size_t>(width_) * static_cast<std::size_t>(height_), -1e6f);
    for (const Face& part : faces) {
        // What is highest looks towards the light.
        if (dot(part.normals[0] + part.normals[1] + part.normals[2], {x_, y_, 1}) <= 0) continue;
        const Vec a = flat(part.corners[0]), b = flat(part.corners[1]), c = flat(part.corners[2]),
                  d = flat(part.corners[3]);
        // The two halves share the diagonal from a to c. If c and d coincide, the second has no
        // area.
        cover(a, b, c);
        cover(a, c, d);
    }
}

// Rows and columns are cut to the map, since the cells are addressed without a further test. u and
// v are the shares of the way from a to b and from a to c, so with a.z as the start they give the
// height at each cell. Keeping the larger value makes the order of the faces unimportant.
void LightMap::cover(const Vec& a, const Vec& b, const Vec& c) {
    const Triangle triangle(a.x, a.y, b.x, b.y, c.x, c.y);
    const int last = std::min(triangle.lastRow, top_ + height_ - 1);
    for (int y = std::max(triangle.firstRow, top_); y <= last; ++y) {
        const Triangle::Row row = triangle.row(y, left_, left_ + width_ - 1);
        float* heights = &heights_[static_cast<std::size_t>(y - top_) * static_cast<std::size_t>(width_)];
        for (int x = row.first; x <= row.last; ++x) {
            const double u = row.u + x * triangle.uStep, v = row.v + x * triangle.vStep;
            heights[x - left_] =
                std::max(heights[x - left_], static_cast<float>(a.z + u * (b.z - a.z) + v * (c.z - a.z)));
        }
    }
}

} // namespace sampledata
