// One running game. The application builds it, gives it events and frames, and reads what it asks for.
#pragma once

#include "game/saves/save_file.h"
#include "game/world/world.h"
#include "platform/app/not_built.h"
#include "platform/data/game_data.h"
#include "platform/session/session_config.h"
#include "platform/sound/movies.h"
#include "platform/sound/sound_bank.h"
#include "platform/ui/ui.h"
#include "render/battlefield/cursors.h"
#include "render/battlefield/map_renderer.h"
#include "render/sprites/tile_atlas.h"

#include <memory>
#include <span>
#include <string>

namespace vyr::game {
struct ScoreInput {}; // the numbers of the score page
} // namespace vyr::game

namespace vyr::platform {

class Session {
public:
    // Builds the world. Throws when it cannot be built.
    Session(SDL_Renderer* sdlRenderer, std::unique_ptr<GameData> gameData, Settings& userSettings,
            Audio* audio, SoundBank* bank, const SessionConfig& sessionConfig);
    ~Session();
    Session(const Session&) = delete;
    Session& operator=(const Session&) = delete;

    void handleEvent(const SDL_Event& event);
    void update();
    void render(Ui& ui);

    enum class End { Running, Won, Lost };
    End endState() const { return static_cast<End>(world->gameEndState()); }
    game::ScoreInput scoreInput() const { return {}; }
    void setPaused(bool on) { paused = on; }
    void showPausePage(const std::string& /*name*/) { paused = true; }
    bool saveToSlot(int /*slot*/, std::string& error, const std::string& /*name*/, bool /*automatic*/) {
        error = NotBuilt("Saving").what();
        return false;
    }
    void applySave(const game::SaveMeta&, std::span<const std::uint8_t> /*world*/) {}
    void runTicks(int count);
    void uiSound(const char* /*name*/) {}

    struct Pointer {
        render::Cursor cursor = render::Cursor::Arrow;
        float scale = 1;
        bool hq = true;
    };
    Pointer cursorAt(float /*x*/, float /*y*/) { return {}; } // output pixels

    // --- Set by the application ----------------------------------------------------------------------------
    Movies* movies = nullptr;
    double fixedFrameSeconds = 0; // each frame advances the game by this much; 0: by the clock
    bool touchInput = false;

    // --- Read by the application ---------------------------------------------------------------------------
    enum class Leave { Stay, ToMenu, Quit, LoadSlot };
    Leave leave = Leave::Stay;
    int slotToLoad = -1;
    bool paused = false;
    bool phoneLayout = false;
    bool endMoviePlays = false; // of a network game, which goes on under it
    std::string notice;         // taken and emptied, like the next
    std::string musicRequest;
    std::unique_ptr<GameData> data;
    std::unique_ptr<game::World> world;
    std::shared_ptr<NetGame> netGame;

private:
    void scroll(float seconds);
    void keepCameraOnMap();

    SDL_Renderer* renderer_;
    Settings& settings_;
    SessionConfig config_;
    std::unique_ptr<render::TileAtlas> atlas_;
    std::unique_ptr<render::SpriteCache> sprites_;
    std::unique_ptr<render::MapRenderer> map_;
    render::Camera camera_;
    std::uint64_t lastFrameNs_ = 0;
    double tickFraction_ = 0; // of the next tick, already gone by
};

} // namespace vyr::platform
