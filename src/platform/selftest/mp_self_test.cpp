// Two peers in one process: they must play the same game whatever their own settings are, and a difference
// must be noticed.
#include "game/computer/scripted_players.h"
#include "game/saves/round_trip.h"
#include "platform/selftest/selftest.h"

#include "game/world/world.h"

#include <SDL3/SDL_log.h>

#include <cinttypes>

namespace vyr::platform {
namespace {

using game::World;

constexpr int kTicks = 3000;
constexpr int kHashEvery = 100;

// What a player can change on one machine alone must not matter.
void changeLocalSettings(World& world, int side) {
    const std::uint32_t rules = world.mpRuleBits;
    const bool modern = (rules & game::mprule::ModernMovement) != 0;
    // With mpRules set this equals the shared rule bit; without them it is the opposite. If the
    // bit is set and mpRules is 0, true == false turns modern movement off.
    world.modernMovement = modern == (world.mpRules != 0);
    world.rallyEnabled = !(rules & game::mprule::RallyPoints);
    // Left alone under mpRules. Otherwise a set NoGroupLimit bit gives 64 and a clear one gives 0.
    if (!world.mpRules) world.groupOrderLimit = rules & game::mprule::NoGroupLimit ? 64 : 0;
    world.orderCheatAddCredits(side, 100000);
}

} // namespace

int runMpSelfTest(const GameData& data) {
    if (!data.start.mp) {
        SDL_Log("mp-selftest: no multiplayer start");
        return 1;
    }
    const game::MpStart& start = *data.start.mp;
    // A copy in which the second player sits on side 0 too; start itself must stay as it is for
    // the other cases.
    game::MpStart shared = start;
    if (shared.players.size() > 1) shared.players[1].side = 0;

    const game::PeerOrders play = [](World& world, int side, int, std::uint32_t step) {
        mpScriptedOrders(world, side, step);
    };
    // Two players on one side need different scripts: player 0 gives the usual orders and the
    // other acts as the partner.
    const game::PeerOrders partner = [](World& world, int side, int player, std::uint32_t step) {
        if (player == 0)
            mpScriptedOrders(world, side, step);
        else
            coopPartnerOrders(world, side, step);
    };
    const game::PeerOrders ownSettings = [](World& world, int side, int player, std::uint32_t step) {
        if (player == 1) changeLocalSettings(world, side);
        mpScriptedOrders(world, side, step);
    };
    // Holds references, so the starts and the order functions above must outlive the loop. A
    // desyncTick of 0 asks for no disturbance.
    const struct {
        const char* name;
        const game::MpStart& start;
        std::array<int, 2> sides;
        const game::PeerOrders& orders;
        int desyncTick;
    } cases[] = {
        {"2 humans + AI", start, {0, 1}, play, 0},
        {"co-op shared side", shared, {0, 0}, partner, 0},
        {"different local settings", start, {0, 1}, ownSettings, 0},
        {"deliberate desync is caught", start, {0, 1}, play, 1234},
    };

    int failures = 0;
    for (const auto& test : cases) {
        const game::SkirmishSetup setup =
            game::skirmishSetupOf(test.start, data.hasTechPos ? &data.techPos : nullptr);
        // Builds a new world at each call from the same data and setup, so the peers start equal
        // and no case inherits anything from the one before.
        const auto make = [&] {
            return std::make_unique<World>(data.map, data.mission, data.tileAtr, data.tileData, rulesOf(data),
                                           setup);
        };
        const game::LockstepResult result =
            runLockstepPair(make, test.sides, kTicks, static_cast<std::uint32_t>(test.start.inputDelay),
                            kHashEvery, test.orders, test.desyncTick);
        // The disturbed case passes only if the run failed and names a tick above 0. That tick
        // need not be 1234, as a difference is found at a later comparison.
        const bool good = test.desyncTick ? !result.ok && result.desyncTick > 0 : result.ok;
        if (!good) ++failures;
        SDL_Log("mp-selftest: %s: %s - %d ticks, %d hash checks, %d orders%s%s, hash %016" PRIx64, test.name,
                good ? "ok" : "FAILED", result.ticks, result.hashChecks, result.orders,
                result.message.empty() ? "" : ", ", result.message.c_str(), result.hash);
    }
    SDL_Log("mp-selftest: %s", failures ? "FAILED" : "all passed");
    return failures ? 1 : 0;
}

} // namespace vyr::platform
