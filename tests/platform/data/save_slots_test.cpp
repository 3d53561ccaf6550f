/*
 * Checks how saved games are listed, named, chosen and deleted, and whether a slot stays whole
 * when the program is killed while writing it. The fixture points the saves folder at a temporary
 * directory, and its helper writes small campaign saves whose time and title the tests choose.
 * Slots 0 to 9 are ordinary and 10 to 12 are autosaves; the expected numbers rest on that. One
 * test follows a start request into save data and back without a file. The last one forks, so it
 * needs a POSIX system.
 */
#include "platform/data/save_slots.h"

#include "support/temp_dir.h"

#include <gtest/gtest.h>

#include <chrono>
#include <random>

#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

using namespace vyr;
using namespace vyr::platform;

namespace {

// The constructor body runs after dir exists, and the destructor body runs before dir is removed,
// so the override does not outlast its folder.
class SaveSlots : public testing::Test {
protected:
    SaveSlots() { setSavesDirOverride((dir / "saves").string()); }
    ~SaveSlots() override { setSavesDirOverride(""); }

    void save(int slot, std::uint64_t when, const std::string& title = "") {
        game::SaveMeta meta;
        meta.savedAt = when;
        meta.title = title;
        meta.mission = "V1V1.MAP";
        std::string error;
        EXPECT_TRUE(writeSaveSlot(slot, game::writeCampaignSaveFile(meta), error)) << error;
    }

    test::TempDir dir;
};

using SlowSaveSlots = SaveSlots;

} // namespace

TEST_F(SaveSlots, ListsWhatEachFileSaysOfItself) {
    save(3, 1000, "Ridge");
    save(12, 2000);
    test::writeText(dir / "saves/SAVE0.SAV", "");
    test::writeText(dir / "saves/SAVE1.SAV", "something else");

    const std::vector<SaveSlot> slots = listSaveSlots(true);
    ASSERT_EQ(slots.size(), 13u);
    EXPECT_EQ(listSaveSlots(false).size(), 10u);
    // Shown numbers count from 1: slot 3 reads 4, and slot 12 reads Autosave 3, from 12 - 10 + 1.
    EXPECT_EQ(slotTitle(slots[0], false), "1. (unreadable save)");
    EXPECT_EQ(slotDetail(slots[0]), slotPath(0) + " is empty");
    EXPECT_EQ(slotDetail(slots[1]), "not a VYR save game");
    EXPECT_EQ(slotTitle(slots[2], false), "3. (empty)");
    EXPECT_EQ(slotTitle(slots[3], false), "4. Ridge");
    EXPECT_EQ(slotKindLabel(slots[3], false), "Campaign map");
    EXPECT_EQ(slotTitle(slots[12], false), "Autosave 3. V1V1.MAP");
    EXPECT_TRUE(slotPath(12).ends_with("/saves/AUTOSAVE3.SAV"));

    std::string error;
    EXPECT_TRUE(deleteSaveSlot(3, error));
    // Deleting a slot that is already empty counts as success.
    EXPECT_TRUE(deleteSaveSlot(3, error));
    EXPECT_FALSE(listSaveSlots(false)[3].exists);
    EXPECT_TRUE(readSaveSlot(3, error).empty());
    EXPECT_TRUE(error.starts_with("cannot open " + slotPath(3))) << error;
}

// An empty autosave slot is taken first, the lowest one leading. With all three filled the oldest
// goes: times 100, 50, 50 give slot 11, as the lower slot wins a tie, and 49 in slot 12 then gives
// 12. A time in the future or an unreadable file makes a slot go before the oldest.
TEST_F(SaveSlots, AutosavesReplaceTheOldest) {
    EXPECT_EQ(nextAutoSaveSlot(), 10);
    save(10, 100);
    save(11, 50);
    EXPECT_EQ(nextAutoSaveSlot(), 12);
    save(12, 50);
    EXPECT_EQ(nextAutoSaveSlot(), 11);
    save(12, 49);
    EXPECT_EQ(nextAutoSaveSlot(), 12);
    save(11, 1ULL << 40); // before the clock was set back
    EXPECT_EQ(nextAutoSaveSlot(), 11);
    test::writeText(dir / "saves/AUTOSAVE1.SAV", "damaged");
    EXPECT_EQ(nextAutoSaveSlot(), 10);
}

TEST_F(SaveSlots, TheNewestOfOneSecondIsTheOneWrittenLast) {
    EXPECT_EQ(newestSave(listSaveSlots(true)), -1);
    const auto fileTime = std::filesystem::file_time_type::clock::now();
    // The stored time counts whole seconds, so equal ones are told apart by the time of the file:
    // 30 ms beats 20 and 10. Slot 3 then wins with second 101 although its file is the oldest.
    const auto saveAt = [&](int slot, std::uint64_t second, int milliseconds) {
        save(slot, second);
        std::filesystem::last_write_time(slotPath(slot), fileTime + std::chrono::milliseconds(milliseconds));
    };
    saveAt(0, 100, 10);
    saveAt(1, 100, 30);
    saveAt(2, 100, 20);
    EXPECT_EQ(newestSave(listSaveSlots(true)), 1);
    saveAt(3, 101, 0);
    EXPECT_EQ(newestSave(listSaveSlots(true)), 3);
}

TEST_F(SaveSlots, ARequestSurvivesSaving) {
    GameStart start;
    start.map = "V4V1.MAP";
    start.tileset = "BLOXTREE.R16";
    start.skirmish = true;
    start.house = start.difficulty = 2;
    start.opponents = 3;
    start.techLevel = 4;
    start.credits = 5;
    start.units = 6;
    start.worms = 7;
    start.origin = 3;
    start.originIndex = 8;
    start.playAs = 5;
    start.unitMovement = start.modernAi = 1;
    start.starportRetry = 0;
    const game::SaveMeta meta = saveMetaOf(start, 4);
    EXPECT_EQ(meta.localSide, 4);
    const GameStart back = gameStartOf(meta);
    EXPECT_EQ(back.title, "V4V1.MAP");
    EXPECT_EQ(back.unitMovement, 1);
    EXPECT_EQ(back.buildTopRow, 0);
    EXPECT_EQ(saveMetaOf(back, 4), meta);

    const game::SaveMeta map = campaignSaveMeta(1, 4, 2, "");
    EXPECT_TRUE(map.title.ends_with(" - territory map 4")) << map.title;
    EXPECT_EQ(map.localSide, 1);
    EXPECT_EQ(map.territoryMission, 4);
}

// Whenever the program dies, the slot holds the game before or the one being saved.
TEST_F(SlowSaveSlots, HoldAWholeGameWhenKilledWhileSaving) {
    std::string error;
    std::array<std::vector<std::uint8_t>, 2> games;
    for (std::size_t i = 0; i < 2; ++i) {
        game::SaveMeta meta;
        // Both titles have the same length, so the size cannot tell the games apart and the whole
        // content is compared below.
        meta.title.assign(300000, i ? 'a' : 'b');
        games[i] = game::writeCampaignSaveFile(meta);
    }
    // Starts at 1 so that the remainder taken below never divides by zero.
    std::chrono::microseconds longest{1};
    for (int i = 0; i < 20; ++i) {
        const auto begun = std::chrono::steady_clock::now();
        ASSERT_TRUE(writeSaveSlot(0, games[0], error)) << error;
        longest = std::max(longest, std::chrono::duration_cast<std::chrono::microseconds>(
                                        std::chrono::steady_clock::now() - begun));
    }

    std::minstd_rand random{1};
    int changes = 0;
    std::vector<std::uint8_t> before = games[0];
    for (int kill = 0; kill < 1000; ++kill) {
        const pid_t child = fork();
        if (child == 0) {
            // The child starts with the game that is not in the slot, so its first finished save
            // is a change. It goes on until it is killed and must not return into the test
            // program.
            for (std::size_t i = before == games[0] ? 1 : 0;; i = 1 - i) writeSaveSlot(0, games[i], error);
        }
        usleep(static_cast<useconds_t>(random() % static_cast<unsigned long>(3 * longest.count())));
        ::kill(child, SIGKILL);
        // Waits until the child is gone, so that nothing writes the slot while it is read.
        waitpid(child, nullptr, 0);
        std::vector<std::uint8_t> now = readSaveSlot(0, error);
        ASSERT_TRUE(now == games[0] || now == games[1]) << "kill " << kill << ": " << now.size() << " bytes";
        changes += now != before;
        before = std::move(now);
    }
    EXPECT_GT(changes, 0); // on a busy machine few are saved in time
}
