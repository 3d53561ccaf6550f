/*
 * Turns the keyframes of a skeleton into one matrix for each node that carries vertices from rest
 * to a moment of an animation. posePalette copies the rest pose, lets the channels overwrite parts
 * of it, and has worldMatrices chain both poses down from parent to child. The posed matrix times
 * the inverse of the resting one then goes into the palette. Matrices lie column by column, with
 * the translation in elements 12 to 14.
 */
#include "render3d/models/skinning.h"

#include <algorithm>
#include <cmath>

namespace vyr::render3d {

using Skeleton = Model3D::Skeleton;

namespace {

struct Trs {
    Vec3 translation;
    Quat rotation;
    Vec3 scale;
};

std::vector<Trs> restPose(const Skeleton& skeleton) {
    std::vector<Trs> pose;
    pose.reserve(skeleton.nodes.size());
    for (const Skeleton::Node& node : skeleton.nodes)
        pose.push_back({node.translation, node.rotation, node.scale});
    return pose;
}

// Works for parents listed in any order. From each node it climbs until a finished ancestor or a
// root, then multiplies on the way back down, so each node is worked out once. The pose needs an
// entry for each node.
std::vector<Mat4> worldMatrices(const Skeleton& skeleton, const std::vector<Trs>& pose) {
    const std::size_t count = skeleton.nodes.size();
    std::vector<Mat4> world(count, Mat4{});
    std::vector<char> done(count, 0);
    std::vector<std::size_t> chain;
    for (std::size_t i = 0; i < count; ++i) {
        chain.clear();
        // The bound on the length ends the climb when parents form a circle.
        for (std::size_t node = i; !done[node] && chain.size() <= count;) {
            chain.push_back(node);
            const std::int32_t parent = skeleton.nodes[node].parent;
            if (parent < 0 || static_cast<std::size_t>(parent) >= count) break;
            node = static_cast<std::size_t>(parent);
        }
        // The furthest ancestor comes last in the chain and goes first here: for 2 under 1 under
        // 0, the chain is 2, 1, 0 and the work runs 0, 1, 2.
        for (std::size_t k = chain.size(); k-- > 0;) {
            const std::size_t node = chain[k];
            if (done[node]) continue; // met twice in a circle
            const Mat4 local = mat4FromTrs(pose[node].translation, pose[node].rotation, pose[node].scale);
            // A parent of -1 becomes a huge number here and fails the range test below, so a root
            // keeps its local matrix. So does the node at which a circle is cut open, as its
            // parent is not done yet.
            const auto parent = static_cast<std::size_t>(skeleton.nodes[node].parent);
            world[node] = parent < count && done[parent] ? world[parent] * local : local;
            done[node] = 1;
        }
    }
    return world;
}

struct KeySpan {
    std::size_t from, to;
    float part; // of the way; 0: `from` alone
};

// Finds the keys around a time and holds the first or last one outside their range. With times 0,
// 1 and 3, time 2 gives keys 1 and 2 with part 0.5. The channel must have a key, or `last` would
// wrap round.
KeySpan keysAt(const Skeleton::Channel& channel, float time) {
    const std::vector<float>& times = channel.times;
    const std::size_t last = times.size() - 1;
    if (last == 0 || time <= times.front()) return {0, 0, 0};
    if (time >= times.back()) return {last, last, 0};
    auto next = static_cast<std::size_t>(std::ranges::upper_bound(times, time) - times.begin());
    next = std::clamp<std::size_t>(next, 1, last); // times that do not ascend
    const float span = times[next] - times[next - 1];
    const float part = span > 0 ? (time - times[next - 1]) / span : 0;
    // Written as a negation so that a part that is not a number also falls back to a single key.
    if (channel.step || !(part > 0)) return {next - 1, next - 1, 0};
    return {next - 1, next, part};
}

Vec3 vectorAt(const Skeleton::Channel& channel, const KeySpan& keys) {
    const auto key = [&](std::size_t i) {
        return Vec3{channel.values[3 * i], channel.values[3 * i + 1], channel.values[3 * i + 2]};
    };
    const Vec3 a = key(keys.from);
    return keys.part > 0 ? a + (key(keys.to) - a) * keys.part : a;
}

Quat rotationAt(const Skeleton::Channel& channel, const KeySpan& keys) {
    const auto key = [&](std::size_t i) {
        const float* v = &channel.values[4 * i];
        return Quat{v[0], v[1], v[2], v[3]};
    };
    const Quat a = key(keys.from);
    if (!(keys.part > 0)) return a;
    const Quat b = key(keys.to);
    // A quaternion and its negative are the same rotation. With a negative dot product the second
    // is flipped, or the mix would pass close to zero and turn the long way.
    const float sign = a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w < 0 ? -1.0f : 1.0f; // the shorter way
    const auto mix = [&](float from, float to) { return from + (sign * to - from) * keys.part; };
    Quat q{mix(a.x, b.x), mix(a.y, b.y), mix(a.z, b.z), mix(a.w, b.w)};
    // A mix of two unit quaternions is shorter than 1, and mat4FromTrs would turn that into a
    // distortion. A single key is returned above just as stored.
    const float length = std::sqrt(q.x * q.x + q.y * q.y + q.z * q.z + q.w * q.w);
    if (length > 1e-12f) q = {q.x / length, q.y / length, q.z / length, q.w / length};
    return q;
}

void appendMatrix(std::vector<float>& palette, const Mat4& m) {
    palette.insert(palette.end(), m.m.begin(), m.m.end());
}

} // namespace

bool mat4Inverse(const Mat4& m, Mat4& out) {
    // The 2 x 2 minors of the upper and of the lower two columns, in double: models of a tiny scale stay
    // exact.
    const auto e = [&](std::size_t i) { return static_cast<double>(m[i]); };
    const double a0 = e(0) * e(5) - e(1) * e(4), a1 = e(0) * e(6) - e(2) * e(4);
    const double a2 = e(0) * e(7) - e(3) * e(4), a3 = e(1) * e(6) - e(2) * e(5);
    const double a4 = e(1) * e(7) - e(3) * e(5), a5 = e(2) * e(7) - e(3) * e(6);
    const double b0 = e(8) * e(13) - e(9) * e(12), b1 = e(8) * e(14) - e(10) * e(12);
    const double b2 = e(8) * e(15) - e(11) * e(12), b3 = e(9) * e(14) - e(10) * e(13);
    const double b4 = e(9) * e(15) - e(11) * e(13), b5 = e(10) * e(15) - e(11) * e(14);
    const double determinant = a0 * b5 - a1 * b4 + a2 * b3 + a3 * b2 - a4 * b1 + a5 * b0;
    // Also refuses a determinant that is not a number. A scale of 1e-9 on each axis gives 1e-27
    // and passes; 1e-11 gives 1e-33 and does not.
    if (!(std::abs(determinant) >= 1e-30)) return false;
    const double k = 1 / determinant;
    const std::array<double, 16> inverse = {
        e(5) * b5 - e(6) * b4 + e(7) * b3,     -e(1) * b5 + e(2) * b4 - e(3) * b3,
        e(13) * a5 - e(14) * a4 + e(15) * a3,  -e(9) * a5 + e(10) * a4 - e(11) * a3,
        -e(4) * b5 + e(6) * b2 - e(7) * b1,    e(0) * b5 - e(2) * b2 + e(3) * b1,
        -e(12) * a5 + e(14) * a2 - e(15) * a1, e(8) * a5 - e(10) * a2 + e(11) * a1,
        e(4) * b4 - e(5) * b2 + e(7) * b0,     -e(0) * b4 + e(1) * b2 - e(3) * b0,
        e(12) * a4 - e(13) * a2 + e(15) * a0,  -e(8) * a4 + e(9) * a2 - e(11) * a0,
        -e(4) * b3 + e(5) * b1 - e(6) * b0,    e(0) * b3 - e(1) * b1 + e(2) * b0,
        -e(12) * a3 + e(13) * a1 - e(14) * a0, e(8) * a3 - e(9) * a1 + e(10) * a0,
    };
    // Written after the whole inverse is known, so `out` may be the same matrix as `m`.
    for (std::size_t i = 0; i < 16; ++i) out[i] = static_cast<float>(inverse[i] * k);
    return true;
}

Mat4 mat4FromTrs(Vec3 t, Quat q, Vec3 s) {
    // Each of the first three columns is a turned axis times its scale. For a quarter turn about
    // z, zz and zw are 0.5, so the first column is (0, 1, 0): x goes to y.
    const float xx = q.x * q.x, yy = q.y * q.y, zz = q.z * q.z;
    const float xy = q.x * q.y, xz = q.x * q.z, yz = q.y * q.z;
    const float xw = q.x * q.w, yw = q.y * q.w, zw = q.z * q.w;
    return {{(1 - 2 * (yy + zz)) * s.x, 2 * (xy + zw) * s.x, 2 * (xz - yw) * s.x, 0, //
             2 * (xy - zw) * s.y, (1 - 2 * (xx + zz)) * s.y, 2 * (yz + xw) * s.y, 0, //
             2 * (xz + yw) * s.z, 2 * (yz - xw) * s.z, (1 - 2 * (xx + yy)) * s.z, 0, //
             t.x, t.y, t.z, 1}};
}

void restWorld(const Skeleton& skeleton, std::vector<Mat4>& out) {
    out = worldMatrices(skeleton, restPose(skeleton));
}

void posePalette(const Skeleton& skeleton, std::int32_t animation, float time, std::vector<float>& palette) {
    const std::size_t count = skeleton.nodes.size();
    palette.reserve(palette.size() + count * 16);
    if (animation < 0 || static_cast<std::size_t>(animation) >= skeleton.animations.size()) {
        // Still one matrix for each node, so joint numbers stay valid.
        for (std::size_t i = 0; i < count; ++i) appendMatrix(palette, Mat4::identity());
        return;
    }

    std::vector<Trs> pose = restPose(skeleton);
    const std::vector<Mat4> rest = worldMatrices(skeleton, pose);
    for (const Skeleton::Channel& channel :
         skeleton.animations[static_cast<std::size_t>(animation)].channels) {
        const bool turns = channel.path == Skeleton::Channel::Path::Rotation;
        // Skips channels whose node is out of range, that have no keys, or that have fewer values
        // than keys need. The key functions index without checks and depend on this; the node
        // keeps its rest value.
        if (channel.node < 0 || static_cast<std::size_t>(channel.node) >= count || channel.times.empty() ||
            channel.values.size() / (turns ? 4 : 3) < channel.times.size())
            continue;
        Trs& node = pose[static_cast<std::size_t>(channel.node)];
        const KeySpan keys = keysAt(channel, time);
        if (turns)
            node.rotation = rotationAt(channel, keys);
        else if (channel.path == Skeleton::Channel::Path::Translation)
            node.translation = vectorAt(channel, keys);
        else
            node.scale = vectorAt(channel, keys);
    }

    const std::vector<Mat4> posed = worldMatrices(skeleton, pose);
    for (std::size_t i = 0; i < count; ++i) {
        Mat4 back;
        // Takes a vertex from model space into the resting node's space and out again through the
        // posed node. With no root transform, a node moved from x = 1 to x = 3 carries a vertex at
        // 1.5 to 3.5. A node scaled to 0 at rest has no inverse and moves nothing.
        if (mat4Inverse(skeleton.rootTransform * rest[i], back))
            appendMatrix(palette, skeleton.rootTransform * posed[i] * back);
        else
            appendMatrix(palette, Mat4::identity());
    }
}

} // namespace vyr::render3d
