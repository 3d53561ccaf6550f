// Which pictures show the state of a building, alike in the flat and the 3D look.
#pragma once

namespace vyr::formats {
struct BuildingTemplate;
struct Templates;
} // namespace vyr::formats

namespace vyr::game {
struct Building;
struct Side;
class World;
} // namespace vyr::game

namespace vyr::render {

bool isDamaged(const game::Building& building, const formats::BuildingTemplate& traits);
bool isWallPiece(const formats::BuildingTemplate& traits);
// Which of its pictures a wall piece shows, by the neighbours it joins.
int wallShape(const game::World& world, const formats::Templates& templates, const game::Building& piece);
// A silo's pictures show how full the side's stores are.
int fillLevel(const game::Side& side, int levels);

} // namespace vyr::render
