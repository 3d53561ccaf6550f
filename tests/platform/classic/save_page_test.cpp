/*
 * Checks the dialogs that save and delete games, worked by keys alone, with the save slots kept in
 * a temporary folder. One press() is one key and one frame, so the next key meets the page that
 * the last one opened. A test first calls setup, then opens a dialog, and reads the outcome from
 * the page stack, from the slot handed to saveFunction or from the slots on disk.
 */
#include "classic_page.h"
#include "platform/classic/in_game_pages.h"
#include "platform/data/save_slots.h"
#include "support/temp_dir.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <utility>

using namespace vyr;
using namespace vyr::platform;

namespace {

class SavePage : public test::ClassicPage {
protected:
    // The body runs after the members are built, so the folder exists by then, but pages is
    // constructed before the variable is set. Slots must be touched only from the tests on.
    SavePage() { setenv("VYR_PREF_DIR", folder.path().c_str(), 1); }
    ~SavePage() override { unsetenv("VYR_PREF_DIR"); }

    void press(SDL_Keycode code, bool repeat = false) {
        key(code, repeat);
        ui.beginFrame();
        pages.frame(false);
        ui.endFrame();
    }

    const test::TempDir folder;
    Settings settings;
    InGamePages pages{screen.renderer, ui, settings};
};

} // namespace

TEST_F(SavePage, AQuestionKeepsTheChosenSlotAndName) {
    int saved = -1;
    pages.setup(std::string(CORVANE_SAMPLE_DIR) + "/data", nullptr, false, "", "");
    // Notes the slot and reports success without writing a file. Slot 0 therefore stays free, and
    // the second save raises no question.
    pages.saveFunction = [&](int slot, const std::string&, std::string&) {
        saved = slot;
        return true;
    };
    pages.openDialog("SAVE");
    for (int i = 0; i < 4; ++i) press(SDLK_DOWN);
    // Without a name Return asks for one. Escape then leads back to SAVE with slot 4 still chosen,
    // which the save below proves.
    press(SDLK_RETURN);
    EXPECT_EQ(pages.stack.back(), "SAVE_DESC");
    press(SDLK_ESCAPE);
    ASSERT_EQ(pages.stack.back(), "SAVE");
    type("Dunes");
    press(SDLK_RETURN);
    EXPECT_EQ(saved, 4);

    pages.openDialog("SAVE"); // begins anew
    type("Again");
    press(SDLK_RETURN);
    EXPECT_EQ(saved, 0);

    pages.openDialog("SAVE");
    std::string error; // another window saves
    // The slot is filled after the dialog was opened, so the page has to look again when it saves;
    // the list from the opening would show it as free.
    ASSERT_TRUE(writeSaveSlot(0, game::writeCampaignSaveFile(campaignSaveMeta(0, 2, 1, "")), error)) << error;
    type("Third");
    press(SDLK_RETURN);
    EXPECT_EQ(pages.stack.back(), "CONFIRM_OVERWRITE");
    const auto patience = std::exchange(ui.patience, 3'600'000);
    press(SDLK_RETURN); // a second key before the question was read
    EXPECT_EQ(pages.stack.back(), "CONFIRM_OVERWRITE");
    ui.patience = patience;
    press(SDLK_RETURN);
    EXPECT_TRUE(pages.stack.empty());
}

TEST_F(SavePage, AskedTwiceTheSameGameIsDeleted) {
    std::string error;
    for (const int slot : {2, 5, 7}) { // the newest last
        game::SaveMeta meta = campaignSaveMeta(0, 2, 1, "");
        meta.savedAt = static_cast<std::uint64_t>(slot);
        ASSERT_TRUE(writeSaveSlot(slot, game::writeCampaignSaveFile(meta), error)) << error;
    }
    pages.setup(std::string(CORVANE_SAMPLE_DIR) + "/data", nullptr, false, "", "");
    pages.openDialog("DELETEGAME");
    // The dialog opens on 7, the newest, and one step up chooses 5.
    press(SDLK_UP);
    // The first answer refuses and the second agrees. Game 5 must still be the chosen one when the
    // question comes again.
    for (const SDL_Keycode answer : {SDLK_ESCAPE, SDLK_RETURN}) {
        press(SDLK_RETURN);
        ASSERT_EQ(pages.stack.back(), "CONFIRM_DELETE");
        press(answer);
    }
    const std::vector<SaveSlot> slots = listSaveSlots(false);
    EXPECT_TRUE(slots[2].exists);
    EXPECT_FALSE(slots[5].exists);
    EXPECT_TRUE(slots[7].exists);
}

TEST_F(SavePage, AfterADeletionTheNextGameIsChosen) {
    std::string error;
    for (const int slot : {2, 5, 7, 8}) { // the newest last
        game::SaveMeta meta = campaignSaveMeta(0, 2, 1, "");
        meta.savedAt = static_cast<std::uint64_t>(slot);
        ASSERT_TRUE(writeSaveSlot(slot, game::writeCampaignSaveFile(meta), error)) << error;
    }
    pages.setup(std::string(CORVANE_SAMPLE_DIR) + "/data", nullptr, false, "", "");
    pages.openDialog("DELETEGAME");
    // From 8 by way of 7 and 5 to 2.
    for (int i = 0; i < 3; ++i) press(SDLK_UP);
    for (int i = 0; i < 4; ++i) { // delete, yes, delete, yes
        press(SDLK_RETURN);
        // A held key must neither answer the question nor start another deletion. If repeats
        // counted, 7 and 8 would be lost too.
        for (int held = 0; held < 6; ++held) press(SDLK_RETURN, true);
    }
    const std::vector<SaveSlot> slots = listSaveSlots(false);
    EXPECT_FALSE(slots[2].exists || slots[5].exists);
    EXPECT_TRUE(slots[7].exists && slots[8].exists);
}
