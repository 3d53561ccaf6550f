/*
 * Makes a smooth wing beat from three poses of a model: wings up, level and down. It blends them
 * into a cycle of meshes and gathers the moving triangles at both extremes, then appends all of it
 * to the model's poses. The two output numbers tell where the cycle and the extremes begin; they
 * stay unchanged when the poses don't fit together.
 */
#include "render3d/models/wing_beat.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace vyr::render3d {

using formats::MeshPart;
using formats::MeshVertex;
using formats::Vec3;

namespace {

bool sameTexture(const MeshPart& a, const MeshPart& b) {
    // Differing vertex counts also compare as unequal. Equal coordinates in equal order are taken
    // to mean the same vertices, which lets `blend` pair them by index.
    return std::ranges::equal(a.vertices, b.vertices, [](const MeshVertex& x, const MeshVertex& y) {
        return std::abs(x.uv[0] - y.uv[0]) <= 1e-4f && std::abs(x.uv[1] - y.uv[1]) <= 1e-4f;
    });
}

MeshPart blend(const MeshPart& from, const MeshPart& to, float share) {
    MeshPart mesh = from;
    for (std::size_t i = 0; i < mesh.vertices.size(); ++i) {
        MeshVertex& v = mesh.vertices[i];
        v.position = v.position + (to.vertices[i].position - v.position) * share;
        v.normal = v.normal + (to.vertices[i].normal - v.normal) * share;
        // A blend of unit normals is shorter than 1; where opposite ones cancel out, there is no
        // direction to restore.
        if (const float square = formats::dot(v.normal, v.normal); square > 1e-12f)
            v.normal = v.normal * (1 / std::sqrt(square));
    }
    return mesh;
}

} // namespace

void buildWingBeat(formats::Model3D& model, const std::vector<std::int32_t>& rows, std::int32_t& wingBeat,
                   std::int32_t& wingBlur) {
    const std::size_t count = model.body.vertices.size();
    std::array<const MeshPart*, 3> poses{};
    for (std::size_t i = 0; i < 3; ++i) {
        // Without rows, poses 0 to 2 serve. A missing row or an empty pose falls back to the body.
        const std::int32_t row = rows.empty() ? static_cast<std::int32_t>(i) : i < rows.size() ? rows[i] : -1;
        const auto at = static_cast<std::size_t>(row);
        const bool known = row >= 0 && at < model.meshPoses.size() && !model.meshPoses[at].vertices.empty();
        poses[i] = known ? &model.meshPoses[at] : &model.body;
    }
    const auto [up, level, down] = poses;
    // If up and down are the same mesh, nothing beats. Past this test all three have `count`
    // vertices, in whole triangles.
    if (count == 0 || count % 3 != 0 || up == down || !sameTexture(*up, *level) ||
        !sameTexture(*down, *level) || level->vertices.size() != count)
        return;

    std::vector<MeshPart> beat;
    for (int j = 0; j < kWingBeats; ++j) {
        // Starts level, is fully down after a quarter and fully up after three quarters. The
        // cycle's end would repeat its start, so it isn't stored.
        const float swing = std::sin(2 * std::numbers::pi_v<float> * static_cast<float>(j) / kWingBeats);
        beat.push_back(blend(*level, swing >= 0 ? *down : *up, std::abs(swing)));
    }
    MeshPart upper, lower;
    for (std::size_t i = 0; i < count; i += 3) {
        const auto apart = [&](std::size_t k) {
            return formats::length(up->vertices[k].position - down->vertices[k].position) > 0.5f;
        };
        // One corner that moves more than 0.5 makes the whole triangle part of a wing.
        if (!apart(i) && !apart(i + 1) && !apart(i + 2)) continue;
        for (std::size_t k = i; k < i + 3; ++k) {
            upper.vertices.push_back(up->vertices[k]);
            lower.vertices.push_back(down->vertices[k]);
        }
    }
    SDL_Log("3D models: wing beat: %d blended poses, %zu of %zu triangles are wings", kWingBeats,
            upper.vertices.size() / 3, count / 3);
    beat.push_back(std::move(upper));
    beat.push_back(std::move(lower));
    // Taken before appending: with 3 poses the cycle starts at 3, and the upper and lower wings
    // follow it at `wingBlur` and `wingBlur` + 1.
    wingBeat = static_cast<std::int32_t>(model.meshPoses.size());
    wingBlur = wingBeat + kWingBeats;
    // Comes last because `up`, `level` and `down` may point into `meshPoses`, whose elements can
    // move when it grows.
    std::ranges::move(beat, std::back_inserter(model.meshPoses));
}

} // namespace vyr::render3d
