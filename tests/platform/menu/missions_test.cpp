// From the mission lists and campaigns to the start of a mission, and the progress that is kept.
#include "menu_pages.h"
#include "platform/data/community_text.h"
#include "support/temp_dir.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <format>
#include <fstream>

#include <stdlib.h>

using namespace vyr;
using namespace vyr::platform;
namespace fs = std::filesystem;

namespace {

// Two campaigns that share the mission "b"; the first has a choice of versions and a bonus.
Catalog sharedCatalog() {
    Catalog catalog;
    // The order matters, as the steps below name missions by position: a is 0, b is 1, b2 is 2, c
    // is 3 and bonus is 4.
    for (const char* stem : {"a", "b", "b2", "c", "bonus"}) {
        MissionInfo mission;
        mission.name = mission.label = stem;
        mission.title = "Title " + mission.name;
        catalog.customMissions.push_back(mission);
    }
    catalog.communityCampaigns.resize(2);
    formats::CommunityCampaign& first = catalog.communityCampaigns[0];
    first.id = "first";
    // Each step pairs positions with stems. The second step writes "B" where the mission is called
    // "b", so stems have to match whatever their case.
    first.steps = {{.missions = {0}, .stems = {"a"}, .title = {}},
                   {.missions = {1, 2}, .stems = {"B", "b2"}, .title = {}},
                   {.missions = {3}, .stems = {"c"}, .title = {}},
                   {.missions = {4, 99}, // 99: no longer there
                    .stems = {"bonus", "lost"},
                    .optional = true,
                    .title = {}}};
    formats::CommunityCampaign& second = catalog.communityCampaigns[1];
    second.id = "second";
    // With more than one arc a row is labelled with its arc and the mission's title, "Arc 2  Title
    // b", instead of the bare mission label.
    second.arcs = 2;
    second.steps = {{.missions = {1}, .stems = {"b"}, .arc = 2, .title = {}}};
    return catalog;
}

// Puts all rows on one line so that a test can compare the whole state at once. A star marks the
// suggested row, the detail follows the colon, and "!" means locked: "*a: b:Locked! " suggests a
// and locks b.
std::string describe(const Catalog& catalog, int campaign, const formats::CommunityProgress& progress) {
    const auto& which = catalog.communityCampaigns[campaign];
    const std::vector<CommunityRow> rows = communityRows(catalog, which, progress);
    const int next = communitySuggestedRow(rows, which, progress);
    std::string text;
    for (int i = 0; i < std::ssize(rows); ++i)
        text += std::format("{}{}:{}{} ", i == next ? "*" : "", rows[i].label, rows[i].detail,
                            rows[i].locked ? "!" : "");
    return text;
}

// Reads byte by byte, so white space and zero bytes are kept. A file that cannot be opened gives
// an empty string.
std::string contents(const fs::path& file) {
    std::ifstream in(file);
    return {std::istreambuf_iterator<char>(in), {}};
}

} // namespace

TEST(CommunityCampaigns, RowsFollowTheWinsOfEveryCampaignThatSharesAMission) {
    const Catalog catalog = sharedCatalog();
    formats::CommunityProgress progress;
    // At the start only the first step is open. The fourth step has two missions but gives one
    // row, because position 99 is not in the catalog.
    EXPECT_EQ(describe(catalog, 0, progress), "*a: b:Locked! b2:Locked! c:Locked! bonus:Locked! ");
    EXPECT_EQ(describe(catalog, 1, progress), "*Arc 2  Title b: ");
    // The win is reported as "A" and counts for mission "a". It opens both versions of the second
    // step as a choice.
    recordCommunityWin(catalog, progress, "A");
    EXPECT_EQ(describe(catalog, 0, progress), "a:Won *b:Choice b2:Choice c:Locked! bonus:Locked! ");
    // One version is enough to finish the step: b2 becomes an alternative and c opens. The second
    // campaign counts the same win, as it holds the same mission.
    recordCommunityWin(catalog, progress, "b");
    EXPECT_EQ(describe(catalog, 0, progress), "a:Won b:Won b2:Alternative *c: bonus:Locked! ");
    // With everything won there is still a suggested row.
    EXPECT_EQ(describe(catalog, 1, progress), "*Arc 2  Title b:Won ");
    recordCommunityWin(catalog, progress, "c");
    EXPECT_EQ(describe(catalog, 0, progress), "a:Won b:Won b2:Alternative c:Won *bonus:Bonus ");
}

TEST(CommunityCampaigns, AProgressFileThatCannotBeReadIsKeptAside) {
    const test::TempDir folder;
    const fs::path file = folder / "community_progress.ini",
                   aside = folder / "community_progress.ini.unreadable";
    // Reads the file anew on each call, so every check sees what is on the disk at that moment.
    const auto read = [&] { return readCommunityProgress(file.string()); };

    // No file is written yet; that means no wins and is not an error.
    EXPECT_FALSE(read().isWon("first", "a"));
    // A byte order mark, a remark, an empty line and a line without "=" do not make the file
    // unreadable, so it stays where it is.
    std::ofstream(file) << "\xEF\xBB\xBF# wins\n\n[first]\na line of notes\nwon=a,b\n";
    EXPECT_TRUE(read().isWon("first", "b"));
    EXPECT_FALSE(fs::exists(aside));
    // The second text would parse up to its last byte, but a single zero byte is enough to refuse
    // all of it, so "a" is not won. The zero is added as a character, since a literal would end
    // there.
    for (const std::string& damaged : {std::string(300, '\0'), std::string("[first]\nwon=a\n") + '\0'}) {
        std::ofstream(file) << damaged;
        EXPECT_FALSE(read().isWon("first", "a"));
        // The file is moved, not copied. On the second pass it replaces the one put aside before,
        // so the contents match the damage of each pass.
        EXPECT_FALSE(fs::exists(file));
        EXPECT_EQ(contents(aside), damaged);
    }
}

namespace {

class MissionPages : public test::MenuPages {};

} // namespace

TEST_F(MissionPages, AHouseMissionStartsWithTheSideAndDifficultyChosen) {
    // The difficulty is chosen on a page of its own, and the mission started later from another
    // page must carry it: "Hard" arrives as 2.
    menu.open(MenuPage::Difficulty);
    click("Hard");
    click("Continue");
    EXPECT_EQ(menu.page, MenuPage::Campaign);
    menu.open(MenuPage::Missions);
    click("Morvaskar");
    click("Mission 2b");
    click("Briefing");
    EXPECT_EQ(menu.page, MenuPage::Briefing);
    click("Play as");
    const GameStart start = click("Start mission").start;
    EXPECT_EQ(start.map, "M2V2.MAP");
    EXPECT_EQ(start.title, "Morvaskar - Mission 2b");
    EXPECT_EQ(menu.titleOf(start), start.title) << "whatever a save of it is called";
    EXPECT_EQ(start.difficulty, 2);
    EXPECT_EQ(start.origin, 1);
    // Positions in the list count from 0, so "Mission 2b" is the fourth row.
    EXPECT_EQ(start.originIndex, 3);
    // The click on "Play as" set a side. Without it playAs stays -1, as in the test with the
    // keyboard.
    EXPECT_GE(start.playAs, 0);
    // Returning a start does not leave the briefing, so "Back" still works and goes to the list
    // the mission came from.
    EXPECT_EQ(click("Back").action, MenuResult::Action::None);
    EXPECT_EQ(menu.page, MenuPage::Missions);
}

TEST_F(MissionPages, TheKeyboardAloneLeadsToAMission) {
    menu.open(MenuPage::Missions);
    key(SDL_SCANCODE_DOWN);
    // The first Enter opens the selected mission and the second one starts it.
    key(SDL_SCANCODE_RETURN);
    const MenuResult result = key(SDL_SCANCODE_RETURN);
    EXPECT_EQ(result.action, MenuResult::Action::StartGame);
    EXPECT_EQ(result.start.map, "V1V2.MAP");
    EXPECT_EQ(result.start.playAs, -1);
}

TEST_F(MissionPages, ACampaignOpensAtItsNextMissionAndKeepsLaterOnesLocked) {
    menu.open(MenuPage::Community);
    click("Saltline - Velantis");
    click("Open campaign");
    frame();
    // The line begins with the author where one is given, so both forms are accepted.
    EXPECT_TRUE(find("2 / 3 missions won") || find("by Ann   2 / 3 missions won"));
    // Nothing was selected by hand: with two of three missions won the campaign opens at the
    // third, SL3.MAP.
    click("Briefing");
    const GameStart start = click("Start mission").start;
    EXPECT_EQ(start.map, "SL3.MAP");
    EXPECT_EQ(start.origin, 4);
    EXPECT_FALSE(start.communityId.empty());
    // Escape goes from the briefing back to the campaign, not to the list of campaigns.
    key(SDL_SCANCODE_ESCAPE);
    EXPECT_EQ(menu.page, MenuPage::CommunityCampaign);
    click("Velantis Bonus"); // locked: the selection stays
    click("Briefing");
    EXPECT_EQ(click("Start mission").start.map, "SL3.MAP");
}

TEST_F(MissionPages, ALongBriefingScrolls) {
    constexpr std::string_view kEnd = "Good luck. The line is yours now.";
    menu.open(MenuPage::Community);
    click("Saltline - Velantis");
    click("Open campaign");
    click("Velantis Mission 1");
    click("Briefing");
    frame();
    EXPECT_TRUE(find("(scroll for more)"));
    EXPECT_FALSE(find(kEnd));
    key(SDL_SCANCODE_PAGEDOWN);
    EXPECT_TRUE(find(kEnd));
    key(SDL_SCANCODE_PAGEUP);
    EXPECT_FALSE(find(kEnd));
    SDL_Event wheel{};
    // The wheel event that follows brings no position set here, so the pointer is first moved over
    // the text that should scroll.
    wheel.type = SDL_EVENT_MOUSE_MOTION;
    wheel.motion.x = 640;
    wheel.motion.y = 400;
    ui.handleEvent(wheel);
    // SDL_Event is a union. Without clearing it, the motion's fields would be read as fields of
    // the wheel event.
    wheel = {};
    wheel.type = SDL_EVENT_MOUSE_WHEEL;
    // A negative y turns the wheel towards the user, which scrolls down. Twenty steps are meant to
    // reach the end of the text in one event.
    wheel.wheel.y = -20;
    ui.handleEvent(wheel);
    frame();
    EXPECT_TRUE(find(kEnd));
}

TEST_F(MissionPages, AWinLeavesThoseOfAnotherProgram) {
    const test::TempDir user;
    // Has to come before anything that asks for the progress path, or the test would use the
    // folder of whoever runs it.
    setenv("VYR_PREF_DIR", user.path().c_str(), 1);
    menu.setPersistent(true);
    menu.setData(std::string(CORVANE_SAMPLE_DIR) + "/data");
    // Written after the menu has taken its data, as another program might do. keepWin must add to
    // what is in the file now instead of writing back only what the menu knows.
    test::writeText(communityProgressPath(), "[other]\nwon=theirs\n");
    GameStart start;
    start.map = "IC01.MAP";
    start.origin = 3;
    menu.keepWin(start);
    // The variable belongs to the whole process and the folder goes away with this test.
    unsetenv("VYR_PREF_DIR");
    // IC01.MAP is kept as "ic01", in small letters, and the foreign entry must still stand beside
    // it.
    const std::string kept = test::readText(user / "community_progress.ini");
    EXPECT_TRUE(kept.contains("theirs") && kept.contains("ic01")) << kept;
}
