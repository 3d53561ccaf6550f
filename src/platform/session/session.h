// One running game. The application builds it, gives it events and frames, and reads what it asks for.
#pragma once

#include "game/saves/save_file.h"
#include "game/world/world.h"
#include "platform/data/game_data.h"
#include "platform/app/not_built.h"
#include "platform/session/session_config.h"
#include "platform/sound/movies.h"
#include "platform/sound/sound_bank.h"
#include "platform/ui/ui.h"
#include "render/battlefield/cursors.h"

#include <memory>
#include <span>
#include <string>

namespace vyr::game {
struct ScoreInput {}; // the numbers of the score page
} // namespace vyr::game

namespace vyr::platform {

class Session {
public:
    Session(SDL_Renderer*, std::unique_ptr<GameData>, Settings&, Audio*, SoundBank*, const SessionConfig&) {
        throw NotBuilt("Playing");
    }

    void handleEvent(const SDL_Event&) {}
    void update() {}
    void render(Ui&) {}

    enum class End { Running, Won, Lost };
    End endState() const { return End::Running; }
    game::ScoreInput scoreInput() const { return {}; }
    void setPaused(bool on) { paused = on; }
    void showPausePage(const std::string& /*name*/) {}
    bool saveToSlot(int /*slot*/, std::string& /*error*/, const std::string& /*name*/, bool /*automatic*/) {
        return false;
    }
    void applySave(const game::SaveMeta&, std::span<const std::uint8_t> /*world*/) {}
    void runTicks(int) {}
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
};

} // namespace vyr::platform
