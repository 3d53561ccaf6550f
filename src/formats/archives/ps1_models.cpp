/*
 * Finds the table of models inside the console program and turns each entry into a Model3D. An
 * entry gives the addresses of a shape and a texture; the shape is first read into an Hmd with all
 * its indices checked, then the texture, and from both the triangles, curtains and tints are
 * built. Raw coordinates keep y down and z away until toModel converts them. Structural damage
 * throws a runtime_error, which parseModels turns into a message, while single reads beyond the
 * file give 0 and are caught by the checks on the values.
 */
#include "formats/archives/ps1_models.h"

#include "formats/data/names.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <limits>
#include <map>
#include <stdexcept>
#include <utility>

namespace vyr::formats::ps1 {

namespace {

constexpr std::size_t kImageStart = 2048; // of what is loaded into memory, in the program's file
// Two addresses of 4 bytes and a name of 12.
constexpr std::size_t kEntrySize = 20;
constexpr std::uint32_t kMostVertices = 4000;
// Clamping to this keeps the sum over 64 records within 2^26, far from overflowing 32 bits.
constexpr std::int32_t kFarthest = 1 << 20; // no part of a model lies so far out
constexpr float kScale = 0.125f;

using Point = std::array<std::int32_t, 3>; // y down, z away

// The program's file. Reads beyond its end give 0.
struct Program {
    std::span<const std::uint8_t> bytes;

    bool holds(std::size_t at, std::size_t size) const {
        // Subtracting after the first test avoids a sum that could wrap.
        return at <= bytes.size() && size <= bytes.size() - at;
    }
    std::uint32_t u32(std::size_t at) const {
        std::uint32_t value = 0;
        if (holds(at, 4))
            for (std::size_t i = 0; i < 4; ++i) value |= static_cast<std::uint32_t>(bytes[at + i]) << (8 * i);
        return value;
    }
    std::uint32_t u16(std::size_t at) const { return u32(at) & 0xffff; }
    // Three 16-bit numbers of a vertex or normal.
    Point point(std::size_t at) const {
        // Asks for 8 bytes although 6 are used, since vertices and normals are stored 8 bytes
        // apart.
        if (!holds(at, 8)) return {};
        const auto part = [&](std::size_t i) {
            return static_cast<std::int16_t>(static_cast<std::uint16_t>(u16(at + 2 * i)));
        };
        return {part(0), part(1), part(2)};
    }
    // Where an address lies in the file; 0: outside.
    std::size_t place(std::uint32_t address) const {
        const std::uint32_t start = u32(24);
        // The header's word at 24 is the address where the loaded part begins. With a start of
        // 0x80010000, address 0x80010100 lies at 256 + 2048 = 2304. The header is not part of what
        // is loaded, so 0 is free to mean outside.
        const std::uint32_t at = address - start + kImageStart;
        return address >= start && at < bytes.size() ? at : 0;
    }
};

struct Poly {
    std::size_t corners = 3;
    bool textured = false, cornerColours = false, unlit = false;
    std::array<std::uint32_t, 4> colour{}; // red in the lowest byte
    std::array<std::int32_t, 4> u{}, v{};
    std::array<std::uint32_t, 4> normal{}, vertex{};
};

// A model as a tree of blocks, each with its own place.
struct Hmd {
    std::vector<std::vector<Poly>> blocks{};
    std::vector<Point> translations{};
    // Index of the record above; 0 or less ends the chain.
    std::vector<std::int64_t> parents{};
    std::size_t vertices = 0, normals = 0; // in the file

    // Of a coordinate record and all above it.
    Point translation(std::size_t record) const {
        Point sum{};
        // The limit on steps ends the walk even when damaged records point at each other in a
        // circle.
        for (int steps = 0; steps < 64 && record < translations.size(); ++steps) {
            for (std::size_t i = 0; i < 3; ++i) sum[i] += translations[record][i];
            // Record 0 is thus not added through a chain, only when it is asked for itself.
            if (parents[record] <= 0) break;
            record = static_cast<std::size_t>(parents[record]);
        }
        return sum;
    }
};

Poly readPoly(const Program& program, std::size_t at, std::uint32_t kind) {
    // Bit 4 of the kind gives a fourth corner, bit 0 a texture and bit 1 a colour for each corner.
    // Kind 21 is 16 + 4 + 1: four corners, textured, one colour.
    Poly poly{.corners = kind & 16 ? 4u : 3u, .textured = (kind & 1) != 0, .cornerColours = (kind & 2) != 0};
    const auto next = [&] { return program.u32(std::exchange(at, at + 4)); };
    if (poly.cornerColours) {
        for (std::size_t i = 0; i < poly.corners; ++i) poly.colour[i] = next();
    } else {
        // A textured polygon without corner colours stores no colour word. It gets 128 in each
        // channel, which shade() turns into 1 when it divides by 128, so the texture stays as it
        // is.
        poly.colour.fill(poly.textured ? 0x808080 : next());
    }
    std::size_t first = 0; // corner whose indices come next
    if (poly.textured) {
        for (std::size_t i = 0; i < poly.corners; ++i) {
            const std::uint32_t word = next();
            poly.u[i] = word & 0xff;
            poly.v[i] = word >> 8 & 0xff;
            // The first corner's indices fill the room beside the last two.
            if (i == 2 && poly.corners == 4) poly.normal[0] = word >> 16;
            if (i == 3) poly.vertex[0] = word >> 16;
        }
        // With a texture and four corners, the first corner's indices are already read, so the
        // words that follow start at corner 1.
        first = poly.corners == 4;
    }
    for (std::size_t i = first; i < poly.corners; ++i) {
        const std::uint32_t word = next();
        poly.normal[i] = word & 0xffff;
        poly.vertex[i] = word >> 16;
    }
    return poly;
}

std::size_t recordWords(std::uint32_t kind) {
    // The lengths have to match what readPoly consumes. For kind 21 that is four texture words and
    // three index words, 7 in all; for kind 20 one colour and four index words, 5. Any other kind
    // throws, because without its length the records behind it could not be found.
    switch (kind) {
    case 12: return 4;
    case 13:
    case 14: return 6;
    case 15: return 9;
    case 20: return 5;
    case 21: return 7;
    case 22: return 8;
    case 23: return 11;
    default: throw std::runtime_error("unknown polygon type");
    }
}

Hmd readHmd(const Program& program, std::size_t start) {
    // Offsets inside a model count 32-bit words from its start.
    const auto word = [&](std::size_t index) { return program.u32(start + 4 * index); };
    if (word(0) != 0x50) throw std::runtime_error("not an HMD");
    // The pointers of the blocks fill the words from 4 on, so the primitive header must lie behind
    // them.
    const std::size_t header = word(2), blockCount = word(3);
    if (blockCount < 1 || blockCount > 64 || header < blockCount + 4)
        throw std::runtime_error("bad HMD header");
    if (word(header + 1) < 4 || word(header + 1) > 16) throw std::runtime_error("bad primitive header");
    const std::size_t polygons = word(header + 2), coordinates = word(header + 5) & 0x7fffffff;
    Hmd hmd;
    hmd.vertices = start + 4 * std::size_t{word(header + 3)};
    hmd.normals = start + 4 * std::size_t{word(header + 4)};

    const std::size_t records = word(coordinates);
    if (records > 64) throw std::runtime_error("bad coordinate section");
    for (std::size_t i = 0; i < records; ++i) {
        const std::size_t at = start + 4 * (coordinates + 1) + 80 * i;
        // A record beyond the file gets no translation and no parent instead of failing the model.
        const bool whole = program.holds(at, 80);
        Point translation{};
        for (std::size_t k = 0; whole && k < 3; ++k)
            translation[k] =
                std::clamp(static_cast<std::int32_t>(program.u32(at + 24 + 4 * k)), -kFarthest, kFarthest);
        hmd.translations.push_back(translation);
        const std::size_t pointer = whole ? program.u32(at + 76) : 0;
        // Turns a word offset into a record index, at 20 words a record: with the section at 100,
        // a pointer of 141 gives (141 - 101) / 20 = 2.
        hmd.parents.push_back(
            pointer > coordinates ? static_cast<std::int64_t>((pointer - coordinates - 1) / 20) : -1);
    }

    std::uint32_t highestVertex = 0, highestNormal = 0;
    hmd.blocks.resize(blockCount);
    for (std::size_t j = 0; j < blockCount; ++j) {
        const std::size_t pointer = word(4 + j);
        // An absent block stays in the list as an empty one, because the geometry code picks
        // blocks by number.
        if (pointer == 0) continue;
        const std::size_t types = word(2 + pointer) & 0x7fffffff;
        if (types > 16) throw std::runtime_error("bad block");
        for (std::size_t t = 0; t < types; ++t) {
            // Three words describe each polygon type: the kind with its flags, the count in the
            // upper half, and the offset from the polygon section.
            const std::size_t type = pointer + 3 + 3 * t;
            const std::uint32_t kind = word(type) & 0xff;
            const std::size_t size = 4 * recordWords(kind), count = word(type + 1) >> 16 & 0x7fff;
            if (count == 0) continue; // its place may be anything
            const std::size_t first = start + 4 * (polygons + word(type + 2));
            // Checked for the whole run at once, so that readPoly does not take zeros from beyond
            // the file for indices.
            if (!program.holds(first, count * size)) throw std::runtime_error("polygon outside the file");
            for (std::size_t i = 0; i < count; ++i) {
                Poly& poly = hmd.blocks[j].emplace_back(readPoly(program, first + i * size, kind));
                poly.unlit = word(type) >> 21 & 1;
                // Unused fourth slots are 0 and cannot raise the maximum.
                highestVertex = std::max(highestVertex, std::ranges::max(poly.vertex));
                highestNormal = std::max(highestNormal, std::ranges::max(poly.normal));
            }
        }
    }
    if (highestVertex > kMostVertices || highestNormal > kMostVertices)
        throw std::runtime_error("bad vertex indices");
    // The highest index settles it for all: with index 10, 88 bytes must be there. After this
    // every point lookup of the model finds real data.
    if (!program.holds(hmd.vertices, 8 * (std::size_t{highestVertex} + 1)) ||
        !program.holds(hmd.normals, 8 * (std::size_t{highestNormal} + 1)))
        throw std::runtime_error("vertices outside the file");
    return hmd;
}

// A picture of 16 colours.
void readTexture(const Program& program, std::size_t at, Model3D& model) {
    const std::size_t tableBytes = program.u32(at + 8), colours = program.u16(at + 16),
                      rows = program.u16(at + 18);
    // The colour table is followed by the pixels, each part led by 12 bytes that include its own
    // length.
    const std::size_t pixels = at + 8 + tableBytes;
    const std::size_t width = program.u16(pixels + 8), height = program.u16(pixels + 10);
    // All sizes are tested before anything is stored. The lengths must agree with the dimensions,
    // and since reads outside the file give 0, a wrong place fails here too.
    if (program.u32(at) != 0x10 || (program.u32(at + 4) & 15) != 8 || colours < 16 || rows < 1 ||
        rows > 32767 || tableBytes != colours * 2 * rows + 12 || width < 1 || height < 1 || height > 32767 ||
        program.u32(pixels) != width * 2 * height + 12 || !program.holds(pixels + 12, width * 2 * height))
        throw std::runtime_error("no texture");
    std::array<std::uint32_t, 16> table{};
    // Takes the first 16 colours of the first row, even if the table has more.
    for (std::size_t i = 0; i < 16; ++i) {
        const std::uint32_t entry = program.u16(at + 20 + 2 * i);
        // Stretches 5 bits to 8: 31 becomes 255 and 16 becomes 131.
        const auto part = [&](int shift) { return (entry >> shift & 31) * 255 / 31; };
        // Entry 0 keeps alpha 0 and is transparent; the others become opaque with red in the
        // lowest byte.
        if (entry != 0) table[i] = 0xff000000 | part(10) << 16 | part(5) << 8 | part(0);
    }
    // The width counts units of two bytes, each of which holds four pixels.
    model.albedoWidth = static_cast<std::int32_t>(width * 4);
    model.albedoHeight = static_cast<std::int32_t>(height);
    model.albedo.reserve(width * 4 * height);
    for (const std::uint8_t byte : program.bytes.subspan(pixels + 12, width * 2 * height)) {
        // The low nibble is the left one of two pixels.
        model.albedo.push_back(table[byte & 15]);
        model.albedo.push_back(table[byte >> 4]);
    }
}

Vec3 toModel(const Point& p) {
    // Negating both y and z is a half turn around x, not a mirroring, so triangles keep their
    // winding. The point (80, -160, 8) becomes (10, 20, -1).
    return {static_cast<float>(p[0]) * kScale, static_cast<float>(p[1]) * -kScale,
            static_cast<float>(p[2]) * -kScale};
}

// `full` is the channel value that gives 1: 255 for plain colours and 128 for those that tint a
// texture, which can therefore brighten it to nearly 2.
Vec3 shade(std::uint32_t colour, float full) {
    return Vec3{static_cast<float>(colour & 255), static_cast<float>(colour >> 8 & 255),
                static_cast<float>(colour >> 16 & 255)} *
           (1 / full);
}

using Triangle = std::array<std::size_t, 3>;
// The shared edge is walked from 2 to 1 in the first triangle and from 1 to 2 in the second, so
// both face the same side.
constexpr std::array<Triangle, 2> kTriangles = {{{0, 2, 1}, {1, 2, 3}}}; // the second of four corners alone

// What a polygon looks like from far away.
Vec3 polyColour(const Model3D& model, const Poly& poly) {
    // Multiplies the mean corner colour by the mean of the texture samples; without a texture the
    // first is the result.
    Vec3 colour{1, 1, 1};
    if (!poly.textured || poly.cornerColours) {
        colour = {};
        for (std::size_t i = 0; i < poly.corners; ++i)
            colour = colour + shade(poly.colour[i], poly.textured ? 128 : 255);
        colour = colour * (1 / static_cast<float>(poly.corners));
    }
    if (!poly.textured || model.albedo.empty()) return colour;
    Vec3 sum{};
    float samples = 0;
    for (std::size_t t = 0; t + 2 < poly.corners; ++t) {
        const auto& [i, j, k] = kTriangles[t];
        for (int a = 0; a <= 8; ++a) {
            // Weights a, b and the rest of 8 spread 45 samples evenly over the triangle, its
            // corners included. For u of 0, 16 and 8 with a = 4 and b = 2 the sample lies at (0 +
            // 32 + 16) / 8 = 6.
            for (int b = 0; a + b <= 8; ++b) {
                const auto mix = [&](const std::array<std::int32_t, 4>& at, std::int32_t size) {
                    const int sum8 = at[i] * a + at[j] * b + at[k] * (8 - a - b);
                    return std::clamp(sum8 / 8, 0, size - 1);
                };
                const std::int32_t x = mix(poly.u, model.albedoWidth), y = mix(poly.v, model.albedoHeight);
                const std::uint32_t texel = model.albedo[static_cast<std::size_t>(y * model.albedoWidth + x)];
                // Transparent texels do not count, or their zeros would darken the mean.
                if (texel >> 24 == 0) continue;
                sum = sum + shade(texel, 255);
                ++samples;
            }
        }
    }
    // Nothing visible was sampled, and dividing by zero samples must be avoided.
    if (samples == 0) return colour * 0.5f;
    return {colour.x * sum.x / samples, colour.y * sum.y / samples, colour.z * sum.z / samples};
}

void addBlock(const Program& program, const Hmd& hmd, const Model3D& model, std::size_t block, MeshPart& part,
              float house) {
    // Block 0 adds nothing, and neither does a number beyond the list, so callers may name blocks
    // that a model lacks.
    if (block == 0 || block >= hmd.blocks.size()) return;
    // A block's place comes from the coordinate record one below its number; the first block
    // stands at the origin.
    const Point offset = block == 1 ? Point{} : hmd.translation(block - 1);
    for (const Poly& poly : hmd.blocks[block]) {
        for (std::size_t t = 0; t + 2 < poly.corners; ++t) {
            for (const std::size_t corner : kTriangles[t]) {
                MeshVertex vertex;
                Point at = program.point(hmd.vertices + 8 * std::size_t{poly.vertex[corner]});
                for (std::size_t i = 0; i < 3; ++i) at[i] += offset[i];
                vertex.position = toModel(at);
                const Point n = program.point(hmd.normals + 8 * std::size_t{poly.normal[corner]});
                // Normals are stored with 4096 as 1. toModel is used for its change of axes, and
                // the factor takes its scale out again.
                vertex.normal = toModel(n) * (1 / (4096 * kScale));
                vertex.params = {
                    .house = house, .lit = poly.unlit ? 0.0f : 1.0f, .textured = poly.textured ? 1.0f : 0};
                Vec3 colour = shade(poly.colour[corner], poly.textured ? 128 : 255);
                if (poly.textured) {
                    // Half a texel is added so that the coordinate hits the texel's middle and not
                    // its border.
                    vertex.uv = {
                        (static_cast<float>(poly.u[corner]) + 0.5f) / static_cast<float>(model.albedoWidth),
                        (static_cast<float>(poly.v[corner]) + 0.5f) / static_cast<float>(model.albedoHeight)};
                    if (!poly.cornerColours) colour = {1, 1, 1};
                }
                vertex.colour = {colour.x, colour.y, colour.z, 1};
                part.vertices.push_back(vertex);
            }
        }
    }
}

// Buildings have no front walls: the older game never showed them. From the
// outline of the first block, skirts hang down to the ground on that side.
void addCurtains(const Program& program, const Hmd& hmd, Model3D& model) {
    const auto at = [&](const Poly& poly, std::size_t corner) {
        return program.point(hmd.vertices + 8 * std::size_t{poly.vertex[corner]});
    };
    static constexpr std::array<std::pair<std::size_t, std::size_t>, 3> kThree = {{{0, 1}, {1, 2}, {2, 0}}};
    // Corners 2 and 3 are stored in zigzag order, so the way round the outline is 0, 1, 3, 2.
    static constexpr std::array<std::pair<std::size_t, std::size_t>, 4> kFour = {
        {{0, 1}, {1, 3}, {3, 2}, {2, 0}}};
    const auto edgesOf = [](const Poly& poly) {
        return poly.corners == 4 ? std::span<const std::pair<std::size_t, std::size_t>>(kFour)
                                 : std::span<const std::pair<std::size_t, std::size_t>>(kThree);
    };
    std::map<std::pair<Point, Point>, int> shared;
    // Sorting the ends makes an edge the same key whichever way a polygon runs along it.
    const auto key = [](const Point& a, const Point& b) { return std::pair(std::min(a, b), std::max(a, b)); };
    // An edge counted once belongs to one polygon and so lies on the outline. Needs a block 1,
    // which the caller ensures.
    for (const Poly& poly : hmd.blocks[1])
        for (const auto& [i, j] : edgesOf(poly)) ++shared[key(at(poly, i), at(poly, j))];

    for (const Poly& poly : hmd.blocks[1]) {
        Vec3 centre{};
        const auto raw = [](const Point& p) {
            return Vec3{static_cast<float>(p[0]), static_cast<float>(p[1]), static_cast<float>(p[2])};
        };
        for (std::size_t i = 0; i < poly.corners; ++i) centre = centre + raw(at(poly, i));
        centre = centre * (1 / static_cast<float>(poly.corners));
        for (const auto& [i, j] : edgesOf(poly)) {
            const Point a = at(poly, i), b = at(poly, j);
            // Since y points down, heights above ground are negative. An edge with ends at -5 and
            // -3 is skipped as too low for a skirt; one at -20 and -3 is kept.
            if (shared[key(a, b)] != 1 || std::min(a[1], b[1]) > -8) continue;
            const Vec3 along = raw(b) - raw(a);
            const float length = std::hypot(along.x, along.z);
            // A nearly upright edge has no direction on the ground to hang a wall from.
            if (length < 1) continue;
            // The edge's direction turned by a quarter on the ground, which may still point
            // inwards.
            Vec3 out{along.z / length, 0, -along.x / length};
            const Vec3 toEdge = (raw(a) + raw(b)) * 0.5f - centre;
            const float outward = dot(out, toEdge);
            // When the middle of the edge lies almost along the edge as seen from the centre, the
            // sign of `outward` says too little about which side is outside.
            if (0.2f * formats::length(toEdge) > std::abs(outward)) continue;
            if (outward < 0) out = out * -1;
            // Keeps the sides that look towards positive z by at least about 14 degrees.
            if (out.z < 0.25f) continue;

            const Vec3 colour = polyColour(model, poly) * 0.9f;
            // The edge's two ends and the points below them at height 0, in order around the wall.
            const std::array<Vec3, 4> corners = {toModel(a), toModel(b), toModel({b[0], 0, b[2]}),
                                                 toModel({a[0], 0, a[2]})};
            const Vec3 normal{out.x, 0, -out.z};
            // The edges run either way round, so the winding is measured and the index order
            // chosen to make the front face outwards. The wall is one-sided and would otherwise be
            // seen from the wrong side.
            const bool faces = dot(cross(corners[1] - corners[0], corners[2] - corners[0]), normal) > 0;
            static constexpr std::array<std::size_t, 6> kFacing = {0, 1, 2, 0, 2, 3},
                                                        kAway = {0, 2, 1, 0, 3, 2};
            for (const std::size_t corner : faces ? kFacing : kAway) {
                MeshVertex vertex;
                vertex.position = corners[corner];
                vertex.normal = normal;
                vertex.colour = {colour.x, colour.y, colour.z, 1};
                vertex.params.oneSided = 1;
                model.body.vertices.push_back(vertex);
            }
        }
    }
}

std::pair<float, float> range(const MeshPart& part, float Vec3::* axis) {
    // An empty part returns these unchanged, with the lowest value above the highest, so callers
    // test for that first.
    std::pair<float, float> result{1e9f, -1e9f};
    for (const MeshVertex& vertex : part.vertices) {
        result.first = std::min(result.first, vertex.position.*axis);
        result.second = std::max(result.second, vertex.position.*axis);
    }
    return result;
}

void addGeometry(const Program& program, const Hmd& hmd, Model3D& model) {
    const std::size_t blocks = hmd.blocks.size();
    // With ten blocks or more each number has a fixed role; block 9 is a turret only if there are
    // at least eleven.
    if (blocks > 9) {
        addBlock(program, hmd, model, 1, model.body, 0);
        addBlock(program, hmd, model, 2, model.housePart, 2);
        addBlock(program, hmd, model, 8, model.plainPart, 0);
        if (blocks > 10) {
            addBlock(program, hmd, model, 9, model.turret, 0);
            // The same record that addBlock uses to place block 9, so the pivot is the turret's
            // own origin.
            model.turretPivot = toModel(hmd.translation(8));
            model.houseAboveBody =
                !model.housePart.vertices.empty() &&
                range(model.housePart, &Vec3::y).first > range(model.body, &Vec3::y).second;
        }
    } else {
        for (std::size_t block = 1; block < blocks; ++block)
            if (!hmd.blocks[block].empty())
                addBlock(program, hmd, model, block,
                         hmd.blocks[block].front().unlit ? model.plainPart : model.body, 0);
    }
    // The unlit part is stored the other way round.
    MeshPart foot;
    // Only the body's vertices near the ground, below 3 units, measure the middle to mirror
    // around; overhanging parts higher up would shift it.
    for (const MeshVertex& vertex : model.body.vertices)
        if (vertex.position.y < 3) foot.vertices.push_back(vertex);
    if (foot.vertices.empty()) return;
    const auto [nearest, farthest] = range(foot, &Vec3::z);
    // Mirrors z within the foot's extent: between -10 and 30, a vertex at 0 moves to 20.
    for (MeshVertex& vertex : model.plainPart.vertices)
        vertex.position.z = nearest + farthest - vertex.position.z;
}

void measureTints(const Hmd& hmd, Model3D& model) {
    for (std::size_t k = 0; k < model.houseTints.size(); ++k) {
        model.houseTints[k] = {0.5f, 0.5f, 0.5f};
        // Models without the fixed block roles, or with that block empty, keep the middle grey.
        if (hmd.blocks.size() < 10 || hmd.blocks[k + 2].empty()) continue;
        Vec3 sum{};
        for (const Poly& poly : hmd.blocks[k + 2]) sum = sum + polyColour(model, poly);
        sum = sum * (1 / static_cast<float>(hmd.blocks[k + 2].size()));
        // Corner colours over a texture can exceed 1, so the mean is cut off there.
        model.houseTints[k] = {std::min(sum.x, 1.0f), std::min(sum.y, 1.0f), std::min(sum.z, 1.0f)};
    }
}

// The sixteen ways in which a piece of wall joins its neighbours, out of five
// shapes.
void addWallPieces(const Program& program, const Hmd& hmd, const Model3D& wall,
                   std::vector<Model3D>& models) {
    struct Piece {
        std::uint8_t block;
        std::int8_t turns; // quarters
        bool shiftX, shiftZ;
    };
    // The index is the number in the piece's name. All entries use blocks 1 to 5, which is why the
    // caller asks for more than five blocks.
    static constexpr std::array<Piece, 16> kPieces = {{{4, 0, false, false},
                                                       {4, 0, false, false},
                                                       {4, 0, false, false},
                                                       {1, 0, false, false},
                                                       {1, 0, false, false},
                                                       {1, 0, false, false},
                                                       {4, 0, false, false},
                                                       {5, 2, true, true},
                                                       {5, -1, true, false},
                                                       {5, 1, false, true},
                                                       {5, 0, false, false},
                                                       {2, 0, false, false},
                                                       {2, -1, true, false},
                                                       {2, 2, true, true},
                                                       {3, 0, false, false},
                                                       {2, 1, false, true}}};
    for (std::size_t n = 0; n < kPieces.size(); ++n) {
        const Piece& piece = kPieces[n];
        Model3D model;
        model.name = std::string(names::kPs1WallPiece) + std::to_string(n);
        model.ps1Kind = wall.ps1Kind;
        model.fromPs1 = model.ps1Lit = true;
        model.albedoWidth = wall.albedoWidth;
        model.albedoHeight = wall.albedoHeight;
        model.albedo = wall.albedo;
        model.houseTints = wall.houseTints;
        addBlock(program, hmd, model, piece.block, model.body, 0);
        // Cosine and sine of whole quarter turns, written out so that the results are exact: -1
        // turn gives 0 and -1.
        const float c = piece.turns == 0 ? 1.0f : piece.turns == 2 ? -1.0f : 0.0f;
        const float s = piece.turns % 2 == 0 ? 0.0f : static_cast<float>(piece.turns);
        const auto turn = [&](Vec3 v) { return Vec3{c * v.x - s * v.z, v.y, s * v.x + c * v.z}; };
        for (MeshVertex& vertex : model.body.vertices) {
            vertex.normal = turn(vertex.normal);
            // Turning around the origin moves a piece off its square, x from 0 to 32 and z from
            // -32 to 0, and the shift brings it back. One turn sends x 8, z -4 to x 4, z 8, and
            // -32 makes that z -24. Normals are directions and are only turned.
            vertex.position =
                turn(vertex.position) + Vec3{piece.shiftX ? 32.0f : 0.0f, 0, piece.shiftZ ? -32.0f : 0.0f};
        }
        models.push_back(std::move(model));
    }
}

// Empty when the entry is none.
std::string entryName(const Program& program, std::size_t at) {
    if (!program.holds(at, kEntrySize) || program.place(program.u32(at)) == 0 ||
        program.place(program.u32(at + 4)) == 0)
        return {};
    std::string name(reinterpret_cast<const char*>(&program.bytes[at + 8]), 12);
    // A name of all 12 characters has no closing zero; find then returns npos and the length stays
    // 12.
    name.resize(std::min(name.size(), name.find('\0')));
    const auto allowed = [](char c) { return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || c == '_'; };
    return std::ranges::all_of(name, allowed) ? name : std::string();
}

std::size_t findTable(const Program& program) {
    // The zeros fill up a shorter name, so the comparison covers its terminator as well.
    std::array<char, 8> first{};
    names::kPs1FirstModel.copy(first.data(), first.size());
    // Starts at 4 so that 0 can mean not found. The range asked for covers the bytes compared, and
    // entryName then confirms that both addresses lie in the program.
    for (std::size_t at = 4; program.holds(at, kEntrySize + 8); at += 4)
        if (std::memcmp(&program.bytes[at + 8], first.data(), first.size()) == 0 &&
            !entryName(program, at).empty())
            return at;
    return 0;
}

} // namespace

bool parseModels(std::span<const std::uint8_t> bytes, std::vector<Model3D>& models, std::string& error) {
    models.clear();
    const Program program{bytes};
    if (bytes.size() < 4096 || std::memcmp(bytes.data(), "PS-X EXE", 8) != 0) {
        error = "not a PS-X EXE";
        return false;
    }
    const std::size_t table = findTable(program);
    if (table == 0) {
        error = std::string("model table not found in ") + names::kPs1Program;
        return false;
    }
    std::string name;
    // The table has no count: the first entry that fails entryName's tests ends it.
    for (std::size_t at = table; !(name = entryName(program, at)).empty(); at += kEntrySize) {
        try {
            Model3D model;
            model.name = name;
            model.fromPs1 = model.ps1Lit = true;
            const bool isBuilding = std::ranges::contains(names::kPs1Buildings, name);
            model.ps1Kind = isBuilding ? 2 : 0;
            const Hmd hmd = readHmd(program, program.place(program.u32(at)));
            // Has to come before the geometry, which divides texture coordinates by the picture's
            // size, and before curtains and tints, which sample it.
            readTexture(program, program.place(program.u32(at + 4)) + 8, model);
            addGeometry(program, hmd, model);
            // After addGeometry, so that the skirts do not enter the measurements of the body.
            // They need block 1 to exist.
            if (isBuilding && hmd.blocks.size() >= 10) addCurtains(program, hmd, model);
            measureTints(hmd, model);
            models.push_back(std::move(model));
            if (name == names::kPs1Wall && hmd.blocks.size() > 5) {
                const Model3D& wall = models.back();
                // Collected apart because `wall` refers into `models`, and adding there directly
                // could move it away while it is still being copied from.
                std::vector<Model3D> pieces;
                addWallPieces(program, hmd, wall, pieces);
                std::ranges::move(pieces, std::back_inserter(models));
            }
        } catch (const std::runtime_error& reason) {
            // One bad model fails the whole call; those finished before it stay in `models`.
            error = name + ": " + reason.what();
            return false;
        }
    }
    return true;
}

bool loadModels(Disc& disc, std::vector<Model3D>& models, std::string& error) {
    Disc::DirEntry file;
    if (!disc.find(names::kPs1Program, file)) {
        error = std::string(names::kPs1Program) + " not found on the disc";
        return false;
    }
    const std::vector<std::uint8_t> program = disc.readForm1(file.lba, file.size);
    // readForm1 returns less when the image ends early, and a cut program could still parse up to
    // some point.
    if (program.size() < file.size) {
        error = std::string("cannot read ") + names::kPs1Program;
        return false;
    }
    return parseModels(program, models, error);
}

std::string modelForUnit(std::string_view unitKey) {
    const auto* row = std::ranges::find(names::kPs1UnitModels, unitKey, &names::ModelName::key);
    return row == std::end(names::kPs1UnitModels) ? std::string() : std::string(row->model);
}

std::string modelForBuilding(std::string_view houseKey, std::string_view buildingKey) {
    if (buildingKey == names::kBarracks) {
        // Barracks differ by house. Rows are matched by prefix, so the first whose key begins the
        // house key wins.
        for (const names::ModelName& row : names::kPs1Barracks)
            if (houseKey.starts_with(row.key)) return std::string(row.model);
        return {};
    }
    const auto* row = std::ranges::find(names::kPs1BuildingModels, buildingKey, &names::ModelName::key);
    return row == std::end(names::kPs1BuildingModels) ? std::string() : std::string(row->model);
}

} // namespace vyr::formats::ps1
