/*
 * Fits a freshly built world to the players of a network game and steps it with agreed input
 * alone. A mission's world goes through applyMpCampaign, a resumed one gets its state from
 * resumeMpWorld, and runMpTick then moves it on tick by tick. Nothing here asks which peer is
 * running it: equal input in equal order is what keeps the peers' worlds equal.
 */
#include "game/saves/mp_world.h"

#include "game/computer/ai_fields.h"
#include "game/missions/coop.h"
#include "game/saves/world_state.h"
#include "game/world/world.h"

#include <algorithm>
#include <iterator>

namespace vyr::game {

void applyMpCampaign(World& world, const MpStart& start, const formats::TechPos* techPositions) {
    const i32 partner = start.coopPartnerSide();
    if (partner >= 0) {
        CoopPartnerSetup setup{.partnerSide = partner,
                               .missionSide = start.missionSide,
                               .spawnX = start.partnerSpawnX,
                               .spawnY = start.partnerSpawnY,
                               .techPos = techPositions};
        // The first player on the partner's side gives the base its house and colours; if nobody
        // sits there, the defaults of the set-up stay.
        for (i32 i = 0; i < std::ssize(start.players); ++i) {
            if (start.sideOf(i) != partner) continue;
            setup.house = start.players[i].house;
            setup.colour = start.players[i].colour;
            setup.rgb = start.players[i].rgb;
            break;
        }
        world.coopAddPartner(setup);
    }
    world.setHumanSides(static_cast<u8>(start.humanMask()), true);
    if (partner >= 0) world.coopScaleEnemies();
    world.setMpRules(start.rules);
}

void resumeMpWorld(World& world, const MpStart& start, std::span<const u8> state, u32 version) {
    loadWorldState(world, state, version);
    // Cleared after the load, which may have brought back a side that the computer was playing.
    for (i32 i = 0; i < start.humanCount(); ++i)
        if (!start.players[i].left) writeField(world.ai[start.sideOf(i)], mind::active, 0);
}

bool applyMpRecord(World& world, const MpRecord& record) {
    if (record.side >= kSides || !world.isHuman(record.side)) return false;
    if (record.kind == 3)
        world.aiTakeover(record.side);
    else if (record.kind == 2)
        world.surrender(record.side);
    else
        return false;
    return true;
}

void runMpTick(World& world, std::span<const MpRecord> records, std::vector<Order> orders) {
    for (const MpRecord& record : records) applyMpRecord(world, record);
    // Appended behind what already waits in the world, in the order given, which must therefore be
    // the same on every peer.
    world.pending.insert(world.pending.end(), std::make_move_iterator(orders.begin()),
                         std::make_move_iterator(orders.end()));
    world.tick();
}

} // namespace vyr::game
