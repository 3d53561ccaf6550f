// The walk over all that a saved world consists of.
//
// Its order and widths are a file format: append, and count up kSaveVersion, or old saves cannot be loaded.
#pragma once

#include "game/saves/archives.h"

namespace vyr::game {

class World;

struct SaveAccess {
    // What is not written, because its rule is off, starts afresh in the world too: it plays on as its copy
    // will.
    static void io(OutAr& ar, World& world);
    // Reads and checks: whatever the bytes hold, the world can be played on afterwards. Does not ask whether
    // bytes are left over.
    static void load(World& world, SaveReader& in, u32 version);
};

} // namespace vyr::game
