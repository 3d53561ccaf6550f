// The bodies of the animals: each function appends one, in the pose that its channels say.
#pragma once

#include "render/wildlife/mesh.h"
#include "render/wildlife/wildlife.h"

namespace vyr::render {

void poseMouse(const Wildlife::Critter& critter, WildMesh& mesh, float detail);
void poseHawk(const Wildlife::Critter& critter, WildMesh& mesh, float detail);
void poseBat(const Wildlife::Critter& critter, WildMesh& mesh, float detail);
void poseScorpion(const Wildlife::Critter& critter, WildMesh& mesh, float detail);

} // namespace vyr::render
