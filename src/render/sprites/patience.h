// How long a sprite cache with workers may hold its caller in one frame, in milliseconds, all calls together.
// Beyond it, plain pictures stand in until the workers are done. 0: every picture is at its best, whatever it
// takes.
#pragma once

namespace vyr::render {

double& spritePatience();

} // namespace vyr::render
