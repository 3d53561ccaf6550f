// Playing a mission as another of its sides: the mission's own side is run by the computer.
#include "formats/data/mis_file.h"
#include "game/computer/ai_fields.h"
#include "game/world/world.h"

#include <algorithm>

namespace vyr::game {

void World::setupPlayAs(const formats::MisFile& file) {
    writeField(ai[static_cast<u32>(localSide) & 7], mind::active, 0);
    const u32 side = static_cast<u32>(playAsSide) & 7;
    // A block that says next to nothing was never meant to play.
    const bool written = side < file.aiBlocks.size() &&
                         std::ranges::count_if(file.aiBlocks[side], [](u8 byte) { return byte != 0; }) > 63;
    if (!written) aiDefaults(static_cast<int>(side));
    writeField(ai[side], mind::sideNumber, static_cast<u8>(side));
    writeField(ai[side], mind::active, 1);
}

bool World::playAsHostile(int side) const {
    const u32 a = static_cast<u32>(side) & 7;
    const u32 b = static_cast<u32>(localSide) & 7;
    return a != b && (alliance[a][b] == 1 || alliance[b][a] == 1);
}

void World::checkPlayAsEnd() {
    bool enemies = false;
    for (int side = 0; side < kSides; ++side) {
        if (!playAsHostile(side) || !sidePresent(side)) continue;
        playAsEnd = static_cast<u8>(playAsEnd | 1 << side);
        enemies = true;
    }
    if (!sidePresent(localSide)) {
        if (!won) lost = 1;
    } else if (!enemies && playAsEnd && !lost) {
        won = 1;
    }
}

} // namespace vyr::game
