// A running game is built from what the application loaded, and ends by writing back what the next one starts
// with. Its parts are made in the order in which they need each other.
#include "platform/session/session.h"

#include "formats/data/player_colours.h"
#include "platform/base/environment.h"
#include "platform/base/numbers.h"
#include "platform/cheats/cheat_menu.h"
#include "platform/classic/in_game_pages.h"
#include "platform/multiplayer/net_connect.h"
#include "platform/session/net_play.h"
#include "render/hud/classic_sidebar.h"
#include "render/hud/phone_hud.h"
#include "render3d/core/renderer3d.h"
#include "render3d/models/renderer/model_renderer.h"
#include "render3d/terrain/terrain_baker.h"

#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <cmath>
#include <numbers>

namespace vyr::platform {

namespace {

// Texture memory. What has not been in view for long makes room: without a limit a long game between many
// sides takes ever more, in the end more than a graphics card may hold.
constexpr int kSpriteMegabytes = 256;

// Players with a colour of their own get a ramp made from it, in the row behind their side's preset.
void applyPlayerColours(render::HouseColours& colours, const game::MpStart& start) {
    // The ramp for side 2 goes to row 10. A colour of 0 means that the player has none, and a side
    // outside the range is skipped. Has to run before the caches are made from the colours.
    for (std::size_t i = 0; i < start.players.size(); ++i) {
        const int side = start.sideOf(static_cast<int>(i));
        if (start.players[i].rgb != 0 && side >= 0 && side < game::kSides)
            colours[static_cast<std::size_t>(side) + 8] = formats::makeColourRamp(start.players[i].rgb);
    }
}

// A net game decides first and needs data.start.mp. Then comes the side asked for, if it is one of
// the human sides, and else that of the first player. Without mp, a mission names its side and any
// other game uses 0.
int startSide(const GameData& data, const SessionConfig& config) {
    if (config.netGame) return data.start.mp->sideOf(config.netGame->session->localPlayer);
    if (const auto& mp = data.start.mp)
        return config.viewSide >= 0 && config.viewSide < mp->humanSideCount() ? config.viewSide
                                                                              : mp->sideOf(0);
    return data.isMission ? data.side : 0;
}

// The puff of dust under an order, from the explosions' pictures. It darkens the ground, so it must be one
// that is made for that: the dust of harvesters if it is, else the first such.
void choosePuff(render::OrderFeedback& feedback, const formats::Templates& templates) {
    constexpr std::int32_t kDarkens = 0x2;
    // The shortest of the three lists, so that one number is valid in all of them.
    const std::size_t count =
        std::min({templates.explosionArtFrames.size(), templates.explosionFrameCounts.size(),
                  templates.explosionValues.size()});
    const auto fits = [&](std::size_t type) {
        return type < count && templates.explosionValues[type] & kDarkens &&
               templates.explosionFrameCounts[type] > 0;
    };
    // A negative number turns into a huge one here and fails the test like any other that is out
    // of range.
    std::size_t type = static_cast<std::size_t>(templates.special(formats::Special::HarvestDust));
    if (!fits(type))
        for (type = 0; type < count && !fits(type);) ++type;
    // Nothing fits: the feedback keeps the values it had.
    if (type >= count) return;
    feedback.puffFirstFrame = templates.explosionArtFrames[type];
    feedback.puffFrameCount = templates.explosionFrameCounts[type];
}

} // namespace

// `data` takes over the game data before `side` is worked out from it, so it has to stay declared
// ahead of `side`. In the body the colours come before the caches that use them, the atlas and
// sprites before the map, and the skin before the panels drawn with it.
Session::Session(SDL_Renderer* sdlRenderer, std::unique_ptr<GameData> gameData, Settings& userSettings,
                 Audio* audio, SoundBank* bank, const SessionConfig& sessionConfig)
    : data(std::move(gameData)), netGame(sessionConfig.netGame), side(startSide(*data, sessionConfig)),
      tacticalPause(sessionConfig.tacticalPause), renderer_(sdlRenderer), settings_(userSettings),
      config_(sessionConfig), audio_(audio), bank_(bank),
      soundOut_(audio && audio->open() ? audio : nullptr, bank), look_(userSettings.graphics) {
    if (bank_) classifySpeech(sound, *bank_);
    const auto house = static_cast<int>(
        data->isMission ? data->mission.house[static_cast<std::size_t>(side) & 7] : data->start.house);
    SDL_Log("Playing as side %d (house %d)", side, house);
    // A replay brings the players it was recorded with, and their colours go before those of the
    // start.
    if (config_.replay)
        applyPlayerColours(data->houseColours, config_.replay->start);
    else if (data->start.mp)
        applyPlayerColours(data->houseColours, *data->start.mp);

    const bool hq = !originalLook();
    atlas_ = std::make_unique<render::TileAtlas>(renderer_, data->tiles, hq);
    sprites_ = std::make_unique<render::SpriteCache>(renderer_, data->sprites, data->houseColours);
    sprites_->setHq(hq);
    map_ = std::make_unique<render::MapRenderer>(renderer_, *atlas_, *sprites_, data->templates);
    map_->enableArtPrefetch();
    const std::optional<int> wanted = intFrom(environment("VYR_SPRITE_BUDGET_MB"));
    const int budget = wanted.value_or(kSpriteMegabytes);
    // Set only by a positive number from the environment. Without the variable the limit is 256
    // megabytes, shifted by 20 to 268435456 bytes; a negative number becomes 0.
    spriteBudget_ = wanted.value_or(0) > 0;
    const int radius = environment("VYR_SPRITE_BUDGET_MB").empty() ? 4 : 1;
    sprites_->setMemoryBudget(static_cast<std::uint64_t>(std::max(budget, 0)) << 20,
                              intFrom(environment("VYR_SPRITE_RADIUS")).value_or(radius));
    vehicles_ = std::make_unique<render::VehicleMotion>(data->templates);
    map_->viewerSide = side;
    map_->shroudOn = !config_.reveal;
    choosePuff(feedback_, data->templates);

    artChoice_ = hq ? "upscaled" : "";
    atlasKey_ = hq ? "hq|" : "classic";
    // A cache apart from sprites_, because icons are always drawn in high quality, in the original
    // look too.
    icons_ = std::make_unique<render::SpriteCache>(renderer_, data->sprites, data->houseColours);
    icons_->setHq(true);
    syncVisuals();
    minimap_ = std::make_unique<render::Minimap>(renderer_, data->tiles, data->houseColours);
    text_ = std::make_unique<render::TextRenderer>(renderer_, data->font);
    skin_ = std::make_unique<render::UiSkin>(renderer_, text_.get(), data->houseColours);
    panel_ = std::make_unique<render::CommandPanel>(*skin_);
    sidebar_ = std::make_unique<render::Sidebar>(*skin_, *icons_, &data->text);
    phoneHud_ = std::make_unique<render::PhoneHud>(*skin_, *icons_, quickCounts_);
    uiSprites_ = std::make_unique<render::SpriteCache>(renderer_, data->uiSprites, data->houseColours);
    makeClassicSidebar();
    if (!originalLook() && settings_.classicView != 0 && !config_.previewFlag) ensureClassicPeek();
    loadQuickBuild();
    phone.lastTouchNs = SDL_GetTicksNS();

    camera.zoom = startZoom();
    if (camera.zoom != config_.zoom)
        SDL_Log("Zoom: %.2f (from the last game)", static_cast<double>(camera.zoom));
    constexpr float kDegree = std::numbers::pi_v<float> / 180;
    if (config_.cameraTilt) {
        // The same limit as in applyCameraMove. The tilt is marked as set by hand.
        look3d_.tilt = std::clamp(*config_.cameraTilt, 0.0f, 66.0f) * kDegree;
        look3d_.manualTilt = true;
    }
    look3d_.yaw = config_.cameraYaw.value_or(0) * kDegree;
    lastFrameNs_ = SDL_GetTicksNS();
    if (netGame) netPlay_ = std::make_unique<NetPlay>(*this, netGame);
    createWorld();
    // Held within 0 to 5 before the cast, as the number comes from outside.
    input.mode = static_cast<PointerMode>(std::clamp(config_.cursorMode, 0, 5));
    applySidebarWords();
    if (config_.at) {
        // The sizes of the output and the look have to be settled before the view can be centred.
        layout();
        const auto x = static_cast<float>(config_.at->first * 32),
                   y = static_cast<float>(config_.at->second * 32);
        if (classicOn()) {
            centreViewOn(x, y); // the picture has its own resolution
        } else {
            // Half the output in world pixels: for cell 10, a width of 800 and zoom 2, the corner
            // is 320 - 200 = 120.
            camera.x = x - static_cast<float>(outputWidth) / (2 * camera.zoom);
            camera.y = y - static_cast<float>(outputHeight) / (2 * camera.zoom);
        }
    }
    // Set again, so that the first frame does not take the time of building the world for game
    // time.
    lastFrameNs_ = SDL_GetTicksNS();
}

// Writes the zoom and the time of day back for the next game. A preview leaves the settings as
// they are.
Session::~Session() {
    if (!config_.previewFlag) {
        // Without a density there was no layout, and it must not be divided by. If the zoom is
        // still gliding, its target is kept and not the value on the way.
        if (density > 0 && !classicOn())
            settings_.lastZoom = (smoother.zooming ? smoother.zoomTarget : camera.zoom) / density;
        if (settings_.timeOfDay == static_cast<int>(render::TimeOfDay::Cycle) && cycleClock_ > 0)
            settings_.cyclePhase = std::fmod(cycleClock_, render::cycleLength());
    }
    if (!environment("VYR_LOG_HASH").empty() && world)
        SDL_Log("world hash at tick %u: %016llx", world->ticks,
                static_cast<unsigned long long>(game::worldStateHash(*world)));
}

// What was asked for, else that of the last game.
float Session::startZoom() const {
    // A zoom of 1 counts as not asked for. A stored one of 0.1 or less is not used.
    if (config_.previewFlag || config_.zoom != 1 || settings_.lastZoom <= 0.1f) return config_.zoom;
    return withinZoom(settings_.lastZoom);
}

// Refers to text inside `data`, so it must not be kept longer than the session. A start without a
// title goes by its map.
const std::string& Session::title() const {
    return data->start.title.empty() ? data->start.map : data->start.title;
}

// Makes a new world from the same game data; pictures, panels and camera objects are not built
// again. Cheats and both kinds of pause end with the old world.
void Session::restart() {
    restartRequested = false;
    SDL_Log("Restarting %s", data->start.map.c_str());
    createWorld();
    cheats_.reset();
    cheatsOpen_ = false;
    paused = tacticalPause = false;
    replayPrompted_ = false;
    // The time it took to make the world must not count as a long first frame.
    lastFrameNs_ = SDL_GetTicksNS();
    if (!switchValue("VYR_TEST_RESTART")) return;
    // Seven by seven points at eighths of the view, without its edges. The answers are dropped:
    // what matters is that each lookup goes through the new world.
    for (int i = 1; i < 8; ++i) // points at the new world from everywhere
        for (int j = 1; j < 8; ++j)
            cursorAt(static_cast<float>(viewWidth * i / 8), static_cast<float>(fieldHeight * j / 8));
}

} // namespace vyr::platform
