// How far a building site has come, which decides both its picture and its lights, and the randomness of
// both.
#pragma once

#include <cstdint>

namespace vyr::formats {
struct Templates;
} // namespace vyr::formats

namespace vyr::game {
struct Building;
} // namespace vyr::game

namespace vyr::render {

// 0 to 1, backwards while the building is sold; -1 when it does neither. `fraction` is the part of the
// current tick that is shown.
float buildupProgress(const formats::Templates& templates, const game::Building& building, float fraction);

// Uniform in 0 .. 1 for one item of a building's random choices.
float buildupHash(std::uint32_t seed, std::uint32_t item, std::uint32_t salt);

} // namespace vyr::render
