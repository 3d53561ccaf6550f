// Guards the simulation against saves that were changed by hand or by accident.
#pragma once

namespace vyr::game {

class World;

// Throws SaveError for values of a loaded world that the simulation uses as an index or a length without
// asking. The object lists must be sound already.
void checkLoadedValues(const World& world);

} // namespace vyr::game
