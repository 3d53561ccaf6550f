// The world of a network game: made alike on every peer, and stepped with what the peers agreed on.
#pragma once

#include "game/saves/mp_start.h"
#include "game/world/orders.h"

#include <span>
#include <vector>

namespace vyr::game {

class World;

struct MpRecord {
    u32 tick = 0; // whose step applies it
    u8 player = 0;
    u8 kind = 0; // 2 surrender, 3 the side goes to the computer
    u8 side = 0;
    u8 spare = 0;

    bool operator==(const MpRecord&) const = default;
};

// Turns a mission's world, just built, into that of a network game. The table may be null.
void applyMpCampaign(World& world, const MpStart& start, const formats::TechPos* techPositions);
// Puts a world just built into the state that the game goes on from. Who came back has his side for himself,
// even if the computer played it meanwhile. Throws SaveError.
void resumeMpWorld(World& world, const MpStart& start, std::span<const u8> state, u32 version);
bool applyMpRecord(World& world, const MpRecord& record); // false: it concerns nobody
// One tick: first the records, then the orders.
void runMpTick(World& world, std::span<const MpRecord> records, std::vector<Order> orders);

} // namespace vyr::game
