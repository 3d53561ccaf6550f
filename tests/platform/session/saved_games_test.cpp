// Games saved and loaded by the pause menu's pages, as a player does it.
#include "platform/session/running_game.h"

#include <SDL3/SDL_timer.h>

#include <filesystem>

using namespace vyr;
using namespace vyr::platform;

namespace {

// Games here are persistent, unlike those of the base class, and go through real slot files in the
// temporary directory. load builds a fresh session from a slot's header and then applies the saved
// world to it, so the state that a test sees afterwards came from the file.
class SavedGames : public test::RunningGame {
protected:
    SavedGames() { // with a picture that is quickly drawn
        settings.shroudLook = 0;
        settings.dustHaze = settings.sandDrift = false;
    }
    void begin(const GameStart& wanted) {
        SessionConfig config;
        config.interactive = config.persistent = true;
        session = std::make_unique<Session>(
            screen.renderer, std::make_unique<GameData>(loadGameData(CORVANE_SAMPLE_DIR "/data", wanted)),
            settings, nullptr, nullptr, config);
        session->fixedFrameSeconds = 1.0 / 30;
        frames(2); // what the world did before a save was loaded must not matter
    }
    // What the application does when a game asks for a slot.
    void load(int slot) {
        std::string error;
        const std::vector<std::uint8_t> file = readSaveSlot(slot, error);
        // Owns nothing, so file has to live until applySave is done.
        std::span<const std::uint8_t> bytes;
        const game::SaveMeta meta = game::readSaveFile(file, bytes);
        // The header is needed first, because it tells with which start the game has to be built.
        begin(gameStartOf(meta));
        session->applySave(meta, bytes);
    }
    void savePaused() {
        session->setPaused(true);
        clickPage("Save game");
        clickPage("Save");
        session->setPaused(false);
    }
    static GameStart mission() { // won with 7000 credits
        GameStart wanted;
        wanted.map = "V2V1.MAP";
        wanted.unitMovement = wanted.starportRetry = wanted.buildTopRow = wanted.modernAi = 0;
        return wanted;
    }
    // Counts the slots behind the manual ones too, where a victory is stored; exists adds 0 or 1.
    static int saves() {
        int count = 0;
        for (const SaveSlot& slot : listSaveSlots(true)) count += slot.exists;
        return count;
    }
};

TEST_F(SavedGames, GoOnAsTheGameThatWasNeverLeft) {
    GameStart fight = skirmish();
    fight.crates = true;
    fight.unitMovement = fight.modernAi = 1;
    fight.starportRetry = fight.buildTopRow = 0;
    for (const GameStart& wanted : {fight, mission()}) {
        begin(wanted);
        ticks(400);
        savePaused();
        const game::u32 saved = session->world->ticks;
        // Gives the hash now and the one at tick saved + 500. The goal is a fixed tick, so the
        // game that went on and the loaded one are compared at the same moment, 900 for a save at
        // 400.
        const auto later = [&] {
            const std::uint64_t now = game::worldStateHash(*session->world);
            ticks(static_cast<int>(saved + 500 - session->world->ticks));
            return std::pair(now, game::worldStateHash(*session->world));
        };
        const auto straight = later();
        load(0);
        EXPECT_EQ(session->world->ticks, saved);
        EXPECT_EQ(later(), straight) << wanted.map;
        std::string error;
        deleteSaveSlot(0, error);
    }
}

TEST_F(SavedGames, AVictoryIsSavedOnce) {
    begin(mission());
    session->world->orderCheatSetCredits(session->side, 20000);
    // The limit keeps the test from hanging when the victory does not come.
    for (int i = 0; i < 500 && session->endState() == Session::End::Running; ++i) session->update();
    ASSERT_EQ(session->endState(), Session::End::Won);
    // The game goes on ticking after the victory; a second save would show up in the count.
    ticks(50);
    ASSERT_EQ(saves(), 1);
    EXPECT_EQ(listSaveSlots(true)[kManualSlots].meta.title, "V2V1.MAP - won");

    load(kManualSlots);
    EXPECT_EQ(session->endState(), Session::End::Won);
    ticks(50);
    EXPECT_EQ(saves(), 1);
    frames(1);
    // Waits in real time, which the fixed frame length does not shorten. The press in the first
    // frame after it must not leave; the one in the next frame does.
    SDL_Delay(1600);
    for (const auto expected : {Session::Leave::Stay, Session::Leave::ToMenu}) {
        ui.activate = true; // the first time before the prompt could be read
        frames(1);
        EXPECT_EQ(session->leave, expected);
    }

    session->restart();
    session->world->orderCheatSetCredits(session->side, 20000);
    for (int i = 0; i < 500 && session->endState() == Session::End::Running; ++i) session->update();
    // The session began with a save that was already won, but the restart makes this a victory of
    // its own.
    EXPECT_FALSE(session->scoreInput().again) << "another victory";
}

// The original look shows another part of the map around the same middle.
TEST_F(SavedGames, OpenAtTheSamePlaceInEveryLook) {
    const auto middle = [&] {
        // Half the field in world pixels: a field 1000 wide at zoom 0.8 has its middle 625 from
        // the camera.
        return SDL_FPoint{
            session->camera.x + static_cast<float>(session->fieldWidth) / session->camera.zoom / 2,
            session->camera.y + static_cast<float>(session->fieldHeight) / session->camera.zoom / 2};
    };
    begin(mission());
    session->camera.zoom = 0.8f;
    session->centreViewOn(900, 800);
    const SDL_FPoint saved = middle();
    // Each round saves in the look that the round before left, so the place has to survive both
    // changes of look. It is compared with the very first one, so small shifts may not add up.
    for (const int look : {Settings::kEnhancedLook, Settings::kOriginalLook, Settings::kEnhancedLook}) {
        std::string error;
        ASSERT_TRUE(session->saveToSlot(0, error, "", true)) << error;
        settings.graphics = look;
        load(0);
        EXPECT_NEAR(middle().x, saved.x, 2) << look;
        EXPECT_NEAR(middle().y, saved.y, 2) << look;
    }
}

TEST_F(SavedGames, NoneIsOverwrittenUnseen) {
    begin(mission());
    std::string error;
    ASSERT_TRUE(session->saveToSlot(0, error, "Precious", true)) << error;
    session->showPauseSlots(true);
    const auto first = [] { return listSaveSlots(false)[0].meta.title; };
    const std::string row = slotTitle(listSaveSlots(false)[0], true);
    clickPage(row);
    // A second click on the chosen row is still no consent to overwrite.
    clickPage(row);
    EXPECT_EQ(first(), "Precious");
    // With this patience the page counts as just opened and unread.
    const auto patience = std::exchange(ui.patience, 3'600'000);
    ui.activate = true; // a second Enter before the page was read
    frames(1);
    EXPECT_EQ(first(), "Precious");
    ui.patience = patience;
    ui.activate = true;
    frames(1);
    EXPECT_NE(first(), "Precious");

    deleteSaveSlot(0, error);
    session->showPauseSlots(true);
    // The page was opened while slot 0 was empty, so its Save has to look at the slot again and
    // ask before it replaces the file.
    ASSERT_TRUE(session->saveToSlot(0, error, "Of another window", true)) << error;
    clickPage("Save");
    EXPECT_EQ(first(), "Of another window");
    clickPage("Overwrite");
    EXPECT_NE(first(), "Of another window");
}

// The list comes up under the pointer.
TEST_F(SavedGames, ADoubleClickOnSaveGameChoosesNone) {
    begin(mission());
    std::string error;
    // With nine slots filled, a row chosen by accident would turn the button to Overwrite.
    for (const int slot : {0, 1, 2, 3, 4, 5, 6, 7, 8})
        ASSERT_TRUE(session->saveToSlot(slot, error, "", true));
    ui.patience = 60'000;
    session->setPaused(true);
    const std::vector<render::DrawnItem> drawn = look();
    const SDL_FRect button = std::ranges::find(drawn, "Save game", &render::DrawnItem::text)->rect;
    // Both clicks go to the old place of the button, although the first one already brings up the
    // list there.
    for (int i = 0; i < 2; ++i) clickPage(button.x + button.w / 2, button.y + button.h / 2);
    EXPECT_TRUE(std::ranges::contains(look(), "Save", &render::DrawnItem::text)) << "not \"Overwrite\"";
}

TEST_F(SavedGames, OneThatCannotBeLoadedDoesNotEndTheGame) {
    begin(mission());
    // Writes the running world under the given map name; with any other name than its own, header
    // and world do not fit together.
    const auto saved = [&](const std::string& map) {
        game::SaveMeta meta = saveMetaOf(session->data->start, session->side);
        meta.mission = map;
        const std::vector<std::uint8_t> file = game::writeSaveFile(meta, *session->world);
        return std::string(file.begin(), file.end());
    };
    std::string damaged = saved("V2V1.MAP");
    damaged[damaged.size() / 2] ^= 1;
    // One bit flipped in the middle, a map that does not exist, and a map of another size than the
    // saved world.
    const std::vector<std::pair<std::string, std::string_view>> files{
        {damaged, "corrupt"},
        {saved("GONE.MAP"), "GONE.MAP not found"},
        {saved("V4V1.MAP"), "map size"}}; // the map was made anew
    for (const auto& [file, reason] : files) {
        test::writeText(slotPath(0), file);
        session->setPaused(true);
        clickPage("Load game");
        clickPage("Load");
        EXPECT_EQ(session->leave, Session::Leave::Stay) << reason;
        bool told = false;
        for (const render::DrawnItem& item : look()) told |= item.text.contains(reason);
        EXPECT_TRUE(told) << reason;
        session->setPaused(false);
    }
}

TEST_F(SavedGames, TheBriefingIsReadAgain) {
    begin(mission());
    session->setPaused(true);
    clickPage("Mission briefing");
    bool told = false;
    for (const render::DrawnItem& item : look()) told |= item.text.contains("7000 credits");
    EXPECT_TRUE(told);
}

} // namespace
