// The world of a running game, new or restarted: from a replay, a multiplayer start, a skirmish or a mission.
#include "platform/multiplayer/game_folders.h"
#include "platform/multiplayer/start_records.h"
#include "platform/session/net_play.h"
#include "platform/session/session.h"
#include "render/hud/classic_sidebar.h"
#include "render3d/core/renderer3d.h"

#include <stdexcept>

namespace vyr::platform {

// Builds the world and brings the session into line with it. The source is chosen in a fixed
// sequence: a replay, a multiplayer start, then a local skirmish or mission. The side and the rule
// switches are settled before the hooks and the first ticks run, since these already play by them.
// After that forgetOldWorld() drops what the views, the sound and the input still hold of the
// previous world, and the camera goes to the player's base unless the config names a place.
void Session::createWorld() {
    world = makeWorld();
    if (world->mpRules)
        world->viewSide = side;
    else
        side = map_->viewerSide = world->localSide; // the mission may have handed over another one
    groups.setUseWorld(!world->mpRules);
    groups.clear();
    applyRuleSwitches();
    runStartHooks();
    runTicksAhead();

    forgetOldWorld();
    if (config_.select) unitResponse(false);
    if (!config_.at) placeStartCamera();
    flickerOwed_ = 0;
}

void Session::forgetOldWorld() {
    sound.reset();
    motion_.reset();
    map_->forgetWorld();
    if (peek_.map) peek_.map->forgetWorld();
    drive_.reset();
    vehicles_->reset();
    smoother.reset();
    look3d_.jump = true;
    if (look3d_.renderer) look3d_.renderer->forgetWorld();
    lastMotionTick_ = -1;
    // Works on the new world and its side, so both must be in place before forgetOldWorld() is
    // called.
    minimap_->rebuild(*world, side, !radarOn());
    ticksOwed_ = 0;
    messages.clear();
    // Only the pointer's place survives. Held buttons, a building in hand and pointer modes belong
    // to the old world and return to their defaults.
    input = Input{.x = input.x, .y = input.y};
    sidebar_->hasPicked = !netGame && world->starportPickedTotal(side) > 0; // there a partner may have
    feedback_.clear();
    if (classic_) classic_->page = render::ClassicSidebar::Page::Strips;
    pause_.endShownAt = 0;
    pause_.endPromptShown = false;
    loadedWon_ = false;
}

std::unique_ptr<game::World> Session::makeWorld() {
    if (config_.replay) {
        replayPlayer_ = std::make_unique<game::ReplayPlayer>(*config_.replay);
        return makeReplayWorld(*data, *config_.replay);
    }
    if (const auto& start = data->start.mp) {
        auto made = makeMpWorld(*data, *start);
        std::string error;
        // A savedGame of 0 is a fresh start. Otherwise the save is loaded into the world just
        // made; if that fails, the exception leaves before createWorld() has replaced its world.
        if (netPlay_ && start->savedGame != 0 &&
            !loadMpSaveWorld(*made, *start, data->start.mpSave, netPlay_->resumed, error))
            throw std::runtime_error(error);
        return made;
    }
    return makeLocalWorld(*data);
}

std::unique_ptr<game::World> Session::makeLocalWorld(const GameData& of) const {
    game::Rules rules = rulesOf(of);
    rules.poolsMayGrow = settings_.unitLimit;
    if (!of.isMission)
        return std::make_unique<game::World>(of.map, of.mission, of.tileAtr, of.tileData, rules,
                                             skirmishSetupOf(of));
    // The side of the mission is passed only where it differs from the player's; -1 stands for no
    // difference.
    return std::make_unique<game::World>(of.map, of.mission, of.tileAtr, of.tileData, rules, of.side,
                                         of.missionSide != of.side ? of.missionSide : -1,
                                         of.start.difficulty);
}

// Peers of one game play by its record; a local game by its own wishes, else by the settings.
void Session::applyRuleSwitches() {
    if (world->mpRules) {
        world->applyMpRules();
        return;
    }
    // A negative wish leaves the choice to the setting. Otherwise 1 switches on and anything else
    // off, so chosen(0, true) gives 0.
    const auto chosen = [](int wish, bool setting) {
        return static_cast<game::u8>(wish >= 0 ? wish == 1 : setting);
    };
    world->modernMovement = chosen(data->start.unitMovement, settings_.unitMovement);
    world->starportRetry = chosen(data->start.starportRetry, settings_.starportRetry);
    world->buildTopRow = chosen(data->start.buildTopRow, settings_.buildTopRow);
    world->modernAi = chosen(data->start.modernAi, settings_.modernAi);
}

// On the side's first building, else on its first unit.
void Session::placeStartCamera() {
    const game::Side& own = ownSide();
    int x = -1, y = -1;
    if (const int slot = own.first(game::SlotKind::Building); slot >= 0) {
        const game::Building& building = own.buildings[static_cast<std::size_t>(slot)];
        // One cell right of and below the building's own cell: a building at cell (10, 20) puts
        // the camera on world (352, 672).
        x = building.cellX + 1;
        y = building.cellY + 1;
    } else if (const int first = own.first(game::SlotKind::Unit); first >= 0) {
        const game::Unit& unit = own.units[static_cast<std::size_t>(first)];
        x = game::cellOf(unit.x);
        y = game::cellOf(unit.y);
    }
    // A side with neither a building nor a unit leaves the camera where it is.
    if (x < 0) return;
    layout();
    centreViewOn(static_cast<float>(x * 32), static_cast<float>(y * 32));
}

} // namespace vyr::platform
