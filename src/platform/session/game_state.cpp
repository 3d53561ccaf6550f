// What others ask a running game: has it ended, which rules hold, what is the score.
#include "platform/base/environment.h"
#include "platform/base/numbers.h"
#include "platform/session/session.h"
#include "render/battlefield/map_renderer.h"

#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <cmath>
#include <numbers>

namespace vyr::platform {

Session::End Session::endState() const {
    return static_cast<End>(world->mpRules ? world->gameEndState(side) : world->gameEndState());
}

// In a replay others may still fight, and whoever watches by touch has no other way out than its menu.
bool Session::over() const {
    return endState() != End::Running && !replayPlayer_;
}

// Every peer of one game plays by its rules; alone the player's settings hold.
bool Session::ruleCheats() const {
    return !world->mpRules && !world->skirmish && settings_.cheats;
}
bool Session::ruleTacticalPause() const {
    return world->mpRules ? (world->mpRuleBits & game::mprule::TacticalPause) != 0 : settings_.tacticalPause;
}
bool Session::ruleExtendedQueue() const {
    return world->mpRules ? (world->mpRuleBits & game::mprule::AutoQueue) != 0
                          : settings_.productionQueue == 1;
}
bool Session::ruleAttackMove() const {
    return world->mpRules ? (world->mpRuleBits & game::mprule::AttackMove) != 0 : settings_.attackMove;
}
int Session::ruleTicksPerSecond() const {
    return Settings::gameTicksPerSecond(data->start.mp ? data->start.mp->gameSpeed : settings_.gameSpeed);
}

bool Session::tacticalPauseAvailable() const {
    return !netGame && !replayPlayer_ && ruleTacticalPause() && endState() == End::Running;
}

void Session::toggleTacticalPause() {
    if (!tacticalPause && !tacticalPauseAvailable()) return;
    tacticalPause = !tacticalPause;
    lastFrameNs_ = SDL_GetTicksNS();
    SDL_Log("Tactical pause %s (tick %u)", tacticalPause ? "on" : "off", world->ticks);
}

float Session::upgradePulse() const {
    if (!settings_.upgradeReminder) return -1;
    if (const auto phase = realFrom(environment("VYR_UPGRADE_PULSE_PHASE")))
        return static_cast<float>(std::clamp(*phase, 0.0, 1.0));
    const auto time = static_cast<float>(SDL_GetTicks() % 1800) / 1800;
    return 0.5f - 0.5f * std::cos(2 * std::numbers::pi_v<float> * time);
}

// Selection, panels and map follow to another side; what was being aimed or placed belongs to the old one.
void Session::playSide(int next) {
    deselectAll();
    cancelPlacement();
    input.mode = PointerMode::None;
    input.attackMove = false;
    side = map_->viewerSide = next;
    minimap_->rebuild(*world, side, !radarOn());
}

// Whoever watches a game sees it through the eyes of each player in turn.
void Session::cycleViewSide() {
    if (!world->mpRules) return;
    for (int i = 1; i <= game::kSides; ++i) {
        const int next = (side + i) % game::kSides;
        if (!world->isHuman(next) && !world->aiActive(next)) continue;
        world->viewSide = next;
        playSide(next);
        const SDL_FPoint middle = viewCentre();
        const int shroud =
            world->shroudOf(next, static_cast<int>(middle.x) / 32, static_cast<int>(middle.y) / 32);
        if (map_->shroudOn && (shroud & 15) != 0) centreOnBase(); // he has never been here
        SDL_Log("Multiplayer: now viewing side %d", side);
        return;
    }
}

game::ScoreInput Session::scoreInput() const {
    game::ScoreInput score;
    for (std::size_t i = 0; i < score.sides.size(); ++i) {
        const game::Side& from = world->sides[i];
        // A skirmish has sides that nobody plays: those without a start, and the owners of worms and ruins.
        const bool idle = data->start.skirmish && !data->start.mp && static_cast<int>(i) != side &&
                          !world->aiActive(static_cast<int>(i));
        score.sides[i] = {.present = from.present && !idle,
                          .house = from.house,
                          .unitsLost = from.unitsLost,
                          .buildingsLost = from.buildingsLost,
                          .spice = from.spiceHarvested,
                          .unitsKilled = from.unitsKilled,
                          .buildingsKilled = from.buildingsKilled,
                          .colour = render::presetOf(*world, static_cast<int>(i))};
    }
    score.side = side;
    score.house = std::clamp(ownSide().house, 0, 2);
    score.lost = endState() == End::Lost;
    score.again = loadedWon_;
    return score;
}

} // namespace vyr::platform
