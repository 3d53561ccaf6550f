// Matrices of a model's skeleton, at rest and at a moment of an animation.
#pragma once

#include "formats/data/model3d.h"

#include <vector>

namespace vyr::render3d {

using formats::Mat4;
using formats::Model3D;
using formats::PreparedTexture;
using formats::Quat;
using formats::Vec3;

// False, and `out` as it was, for a matrix without an inverse.
bool mat4Inverse(const Mat4& m, Mat4& out);
// Scales, then turns, then moves. The quaternion is used as it is.
Mat4 mat4FromTrs(Vec3 translation, Quat rotation, Vec3 scale);

// The nodes' matrices at rest, in the nodes' own space. Parents that go round in a circle give finite
// matrices.
void restWorld(const Model3D::Skeleton& skeleton, std::vector<Mat4>& out);

// Appends 16 floats for each node: the matrix that moves a vertex from where it rests to where it is `time`
// seconds into the animation, in model space. No such animation: nothing moves.
void posePalette(const Model3D::Skeleton& skeleton, std::int32_t animation, float time,
                 std::vector<float>& palette);

} // namespace vyr::render3d
