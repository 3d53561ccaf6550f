// A first running game: the world lives and can be looked at.
#include "platform/session/session.h"

#include "platform/app/output_size.h"
#include "render/frame_probe.h"

#include <algorithm>
#include <cmath>

namespace vyr::platform {

namespace {

constexpr float kCell = 32;

std::unique_ptr<game::World> makeWorld(const GameData& data) {
    const game::Rules rules = rulesOf(data);
    if (data.isMission)
        return std::make_unique<game::World>(data.map, data.mission, data.tileAtr, data.tileData, rules,
                                             data.side, data.start.playAs, data.start.difficulty);
    return std::make_unique<game::World>(data.map, data.mission, data.tileAtr, data.tileData, rules,
                                         skirmishSetupOf(data));
}

} // namespace

Session::Session(SDL_Renderer* sdlRenderer, std::unique_ptr<GameData> gameData, Settings& userSettings,
                 Audio*, SoundBank*, const SessionConfig& sessionConfig)
    : data(std::move(gameData)), netGame(sessionConfig.netGame), renderer_(sdlRenderer),
      settings_(userSettings), config_(sessionConfig) {
    const bool hq = settings_.graphics != Settings::kOriginalLook;
    atlas_ = std::make_unique<render::TileAtlas>(renderer_, data->tiles, hq);
    sprites_ = std::make_unique<render::SpriteCache>(renderer_, data->sprites, data->houseColours);
    sprites_->setHq(hq);
    map_ = std::make_unique<render::MapRenderer>(renderer_, *atlas_, *sprites_, data->templates);
    map_->originalLook = !hq;
    map_->shroudOn = !config_.reveal;
    map_->healthBarMode = settings_.healthBars;
    world = makeWorld(*data);
    map_->viewerSide = world->localSide;

    // The view starts on the player's first unit or building.
    const game::Side& side = world->sides[static_cast<std::size_t>(world->localSide)];
    float x = static_cast<float>(world->width) * kCell / 2, y = static_cast<float>(world->height) * kCell / 2;
    if (const auto unit = std::ranges::find_if(side.units, [](const game::Unit& u) { return u.inUse != 0; });
        unit != side.units.end()) {
        x = static_cast<float>(unit->cellX) * kCell;
        y = static_cast<float>(unit->cellY) * kCell;
    }
    if (config_.at) {
        x = static_cast<float>(config_.at->first) * kCell;
        y = static_cast<float>(config_.at->second) * kCell;
    }
    camera_.zoom = config_.zoom;
    const SDL_Point size = drawingSize(renderer_);
    camera_.x = x - static_cast<float>(size.x) / camera_.zoom / 2;
    camera_.y = y - static_cast<float>(size.y) / camera_.zoom / 2;
    runTicks(config_.ticks);
    lastFrameNs_ = SDL_GetTicksNS();
}

Session::~Session() = default;

void Session::runTicks(int count) {
    for (int i = 0; i < count; ++i) world->tick();
    render::FrameProbe::get().ticks += count;
}

void Session::handleEvent(const SDL_Event& event) {
    if (event.type == SDL_EVENT_KEY_DOWN && event.key.key == SDLK_ESCAPE) leave = Leave::ToMenu;
    if (event.type == SDL_EVENT_KEY_DOWN && event.key.key == SDLK_P) paused = !paused;
    if (event.type != SDL_EVENT_MOUSE_WHEEL) return;
    // The point under the pointer stays where it is.
    const float before = camera_.zoom;
    camera_.zoom = std::clamp(before * std::pow(1.15f, event.wheel.y), 0.25f, 4.0f);
    camera_.x += event.wheel.mouse_x * (1 / before - 1 / camera_.zoom);
    camera_.y += event.wheel.mouse_y * (1 / before - 1 / camera_.zoom);
}

void Session::update() {
    const std::uint64_t now = SDL_GetTicksNS();
    const double elapsed = static_cast<double>(now - lastFrameNs_) / 1e9;
    const double seconds = fixedFrameSeconds > 0 ? fixedFrameSeconds : std::min(elapsed, 0.25);
    lastFrameNs_ = now;
    map_->frameSeconds = static_cast<float>(seconds);
    scroll(static_cast<float>(seconds));
    if (paused || endState() != End::Running) return;
    tickFraction_ += seconds * Settings::gameTicksPerSecond(settings_.gameSpeed);
    const double due = std::floor(tickFraction_);
    tickFraction_ -= due;
    runTicks(static_cast<int>(due));
}

void Session::scroll(float seconds) {
    if (!config_.interactive) return;
    const bool* keys = SDL_GetKeyboardState(nullptr);
    const auto held = [&](SDL_Scancode more, SDL_Scancode less) {
        return static_cast<float>(keys[more]) - static_cast<float>(keys[less]);
    };
    const float distance = static_cast<float>(settings_.scrollRate) * 50 * seconds / camera_.zoom;
    camera_.x += distance * held(SDL_SCANCODE_RIGHT, SDL_SCANCODE_LEFT);
    camera_.y += distance * held(SDL_SCANCODE_DOWN, SDL_SCANCODE_UP);
}

// A map smaller than the view lies in its middle.
void Session::keepCameraOnMap() {
    const SDL_Point size = drawingSize(renderer_);
    const auto within = [&](float at, int viewPixels, int cells) {
        const float room = static_cast<float>(cells) * kCell - static_cast<float>(viewPixels) / camera_.zoom;
        return room < 0 ? room / 2 : std::clamp(at, 0.0f, room);
    };
    camera_.x = within(camera_.x, size.x, world->width);
    camera_.y = within(camera_.y, size.y, world->height);
}

void Session::render(Ui&) {
    keepCameraOnMap();
    SDL_SetRenderDrawColor(renderer_, 0, 0, 0, 255);
    SDL_RenderClear(renderer_);
    sprites_->pump(4);
    const SDL_Point size = drawingSize(renderer_);
    map_->draw(*world, data->scenario, camera_, size.x, size.y);
}

} // namespace vyr::platform
