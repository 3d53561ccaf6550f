/*
 * Checks how loose missions become campaigns and how a player's progress through them is kept.
 * Titles are split into campaign, house, number, part and option, and buildCommunityCampaigns
 * turns them, or the arc files of a campaign's folder, into ordered steps. Results are compared as
 * one line of text made by outline. Progress is stored by campaign id and mission stem, goes
 * through a file and back, and decides which steps are open and which comes next.
 */
#include "formats/text/community.h"

#include "support/temp_dir.h"

#include <gmock/gmock.h>

#include <format>

namespace vyr::formats {
namespace {

using testing::ElementsAre;

// Stems count up from m0 in the order of the titles, so missions[2] is the m2 of an expected
// outline. Author, side and folders stay empty for a test to fill in.
std::vector<CommunityMissionRef> titled(std::initializer_list<const char*> titles) {
    std::vector<CommunityMissionRef> missions;
    for (const char* title : titles)
        missions.push_back({std::format("m{}", missions.size()), title, "", 0, "", ""});
    return missions;
}

// "title: step=stem+stem, bonus*=stem"
std::string outline(const CommunityCampaign& campaign) {
    std::string text = campaign.title + ":";
    for (const CommunityStep& step : campaign.steps) {
        text += " " + step.title + (step.optional ? "*=" : "=");
        for (const std::string& stem : step.stems) text += stem + "+";
        // Takes off the plus after the last stem. A step is expected to have at least one, or its
        // equals sign would go instead.
        text.pop_back();
    }
    return text;
}

TEST(CommunityNames, FollowTheConvention) {
    struct Case {
        const char* title;
        const char* expected; // campaign|title|house|number|part|option|bonus, or empty: not valid
    };
    // The table fixes the fine points. A single letter after the number is an option, so 5b with
    // (Part 2 of 2) gives number 5, part 2, option 2, but the two letters of 12ab give none.
    // Middle sections stay together as the title, as in B - C. The dash needs its spaces, the
    // campaign must not be blank, and Original Campaign is not taken as a name.
    for (const Case& example : {
             Case{"Iron Coast - Landfall - Velantis Mission 3", "Iron Coast|Landfall|Velantis|3|0|0|0"},
             Case{"Iron Coast - Mission 5b (Part 2 of 2)", "Iron Coast|||5|2|2|0"},
             Case{"A - B - C - Mission 1", "A|B - C||1|0|0|0"},
             Case{"Iron Coast - MISSION 12", "Iron Coast|||12|0|0|0"},
             Case{"Iron Coast - Misión 4", "Iron Coast|||4|0|0|0"},
             Case{"Железный берег - Миссия 4", "Железный берег|||4|0|0|0"},
             Case{"Iron Coast - Mission 7c (Option 3)", "Iron Coast|||7|0|3|0"},
             Case{"Iron Coast - Mission 12ab", "Iron Coast|||12|0|0|0"},
             Case{"Iron Coast - Morvaskar Bonus", "Iron Coast||Morvaskar|0|0|0|1"},
             Case{"Iron Coast - Mission Bonus 2", "Iron Coast|||0|0|0|1"},
             Case{"Iron Coast - Bonus Mission", ""},
             Case{"Iron Coast - Velantis-Mission 2", ""},
             Case{"Iron Coast - Mission", ""},
             Case{"Iron Coast - Mission X", ""},
             Case{"Iron Coast-Mission 1", ""},
             Case{" - Mission 1", ""},
             Case{"Original Campaign - Mission 2", ""},
             Case{"x", ""},
         }) {
        const MissionNameParts parts = parseCommunityMissionName(example.title);
        // The parts of an invalid name are not looked at; it just has to be refused.
        EXPECT_EQ(parts.valid ? std::format("{}|{}|{}|{}|{}|{}|{:d}", parts.campaign, parts.title,
                                            parts.house, parts.number, parts.part, parts.option, parts.bonus)
                              : "",
                  example.expected)
            << example.title;
    }
}

TEST(CommunityCampaigns, ComeFromTitles) {
    std::vector<CommunityMissionRef> missions = titled({
        "Iron Coast - Morvaskar Mission 2",
        "Iron Coast - Morvaskar Mission 1", // 0, 1
        "Iron Coast - Velantis Mission 3b",
        "iron coast - velantis mission 3a", // 2, 3
        "Iron Coast - Velantis Bonus",
        "Iron Coast - Velantis Mission 4 (Part 2 of 2)",
        "Iron Coast - Velantis Mission 4 (Part 1 of 2)",
        "Lone - Mission 1a",
        "Lone - Mission 1b",
        "No campaign",
        "Zulu - Mission 1",
    });
    // The author's name differs in case between m2 and m3, and m5 names another. The campaign
    // shows m3's spelling, since option a comes before option b.
    missions[2].author = "Red";
    missions[3].author = "red";
    missions[5].author = "Blue";
    missions[10].builtinFolder = "Zulu One"; // the program's own need no second mission and come first

    const std::vector<CommunityCampaign> campaigns = buildCommunityCampaigns(missions, "");
    // Three of the titles make no campaign: No campaign does not follow the convention, and Lone
    // has two options of one mission, which are a single step.
    ASSERT_EQ(campaigns.size(), 3u);
    EXPECT_EQ(outline(campaigns[0]), "Zulu: Mission 1=m10");
    // The id of a built-in campaign comes from its folder, Zulu One, and not from the title Zulu.
    EXPECT_EQ(campaigns[0].id, "corvane_zulu_one");
    // Options of one number share a step, ordered by letter, so m3 stands before m2. Parts are
    // steps of their own, put in order although part 2 was listed first, and the bonus goes last
    // as optional.
    EXPECT_EQ(outline(campaigns[1]), "Iron Coast - Velantis: Mission 3=m3+m2 Mission 4 part 1=m6 "
                                     "Mission 4 part 2=m5 Bonus*=m4");
    EXPECT_EQ(campaigns[1].id, "iron_coast_velantis");
    EXPECT_EQ(campaigns[1].author, "red") << "as written in the first of its missions";
    // Missions are counted, not steps: m2 to m6 are five, in four steps.
    EXPECT_EQ(campaigns[1].missionCount(), 5);
    EXPECT_EQ(outline(campaigns[2]), "Iron Coast - Morvaskar: Mission 1=m1 Mission 2=m0");
}

// A campaign folder on disk with its config and arc files, and the missions that refer to it. The
// members are set up in the order they stand, so dir must come before data, which is made from it.
struct IronCoast {
    test::TempDir dir;
    std::string data = (dir / "data").string();
    std::vector<CommunityMissionRef> missions;

    explicit IronCoast(const std::string& config) {
        const std::string art = "CustomCampaignData/IronCoast/SplashArtData/";
        test::writeText(dir / (art + "config.ini"), config);
        // Holds what hand-written lists bring: a byte order mark, Windows line ends, a blank line,
        // another case, a stem that no mission has, and ic01 twice.
        test::writeText(dir / (art + "ARC1.txt"), "\xEF\xBB\xBFic01\r\n\r\nIC03\r\nunknown\nic01\n");
        // There is an arc 1 and an arc 3 but no arc 2, and the names of the two files differ in
        // case.
        test::writeText(dir / (art + "arc3.txt"), "IC02\nIC0B1\n  ic04  \n");
        for (const char* stem : {"IC01", "IC02", "IC03", "IC04", "IC0B1", "rest1", "rest2"})
            missions.push_back({stem, stem, "Ann", 2, "IronCoast", ""});
        // The last two missions are in no arc file, but their titles follow the convention.
        missions[5].title = "Iron Coast - Velantis Mission 1";
        missions[6].title = "Iron Coast - Velantis Mission 2";
    }
};

TEST(CommunityCampaigns, ComeFromArcFiles) {
    // IC01 and IC02 share Index 5 and so a step, even across arcs. A title is cut at its colon;
    // nothing is left of IC03's, so its stem is shown. IC03 has no Index and gets the key 1002,
    // the very one IC04 asks for, which puts both in one step.
    const IronCoast game("[Misc]\nArcs=3\n[ic01]\nIndex=5\nTitle=Landfall: the first day\n[IC02]\nIndex=5\n"
                         "[ic03]\nTitle=: nothing\n[IC04]\nIndex=1002\n");
    std::vector<std::string> faults;
    const std::vector<CommunityCampaign> campaigns =
        buildCommunityCampaigns(game.missions, game.data, &faults);
    // The unknown stem is the sole fault: neither the missing arc 2 nor the repeated ic01 is
    // reported.
    EXPECT_THAT(faults, ElementsAre(testing::EndsWith("ARC1.txt: no mission unknown")));
    ASSERT_EQ(campaigns.size(), 2u);
    EXPECT_EQ(outline(campaigns[0]), "Iron Coast: Landfall=IC01+IC02 IC03=IC03+IC04 IC0B1*=IC0B1")
        << "the third mission's own step key is 1002";
    // The first step has missions from arcs 1 and 3 and keeps the arc of the first.
    EXPECT_THAT((std::array{campaigns[0].steps[0].arc, campaigns[0].steps[2].arc}), ElementsAre(1, 3));
    EXPECT_EQ(campaigns[0].id, "iron_coast");
    EXPECT_EQ(campaigns[0].arcs, 3);
    EXPECT_EQ(campaigns[0].side, 2);
    // Missions of the folder that no arc lists are still grouped by their titles.
    EXPECT_EQ(outline(campaigns[1]), "Iron Coast - Velantis: Mission 1=rest1 Mission 2=rest2");
}

TEST(CommunityCampaigns, ArcCountsAreNotBelieved) {
    // The largest int must not become that many searches for files. Without any Index the five
    // listed missions are five steps.
    const IronCoast endless("[Misc]\nArcs=2147483647\n");
    EXPECT_EQ(buildCommunityCampaigns(endless.missions, endless.data)[0].steps.size(), 5u);
    // A count that is missing, zero or no number gives no arcs, which leaves the one campaign that
    // the titles of rest1 and rest2 make.
    for (const char* config : {"", "[Misc]\nArcs=0\n", "[Misc]\nArcs=many\n"}) {
        const IronCoast none(config);
        EXPECT_EQ(buildCommunityCampaigns(none.missions, none.data).size(), 1u) << config;
    }
}

TEST(CommunityProgress, SurvivesARestart) {
    const test::TempDir dir;
    const std::string path = (dir / "user/progress.ini").string();
    // Opened as binary so that the bytes land in the file unchanged. The stream makes no folders,
    // and the test does not make the user folder either.
    const FileWriter write = [](const std::string& file, std::span<const std::uint8_t> bytes) {
        std::ofstream(file, std::ios::binary)
            .write(reinterpret_cast<const char*>(bytes.data()), std::ssize(bytes));
        return true;
    };
    // Titled wholly in Cyrillic: no Latin letter to make an id of.
    const auto campaigns = buildCommunityCampaigns(
        titled({"Берег - Миссия 1", "Берег - Миссия 2", "Холмы - Миссия 1", "Холмы - Миссия 2"}), "");
    ASSERT_EQ(campaigns.size(), 2u);
    // With no letters to use, an id is c_ and hexadecimal digits; it still has to differ between
    // campaigns, or they would share their progress.
    EXPECT_NE(campaigns[0].id, campaigns[1].id);
    EXPECT_THAT(campaigns[0].id, testing::MatchesRegex("c_[0-9a-f]+"));

    CommunityProgress progress;
    progress.markWon("Iron_Coast", "IC02 "); // as its file is named
    progress.markWon("iron_coast", "ic01");
    // A comma parts the stems in a won line, so a stem that has one itself is written on a line of
    // its own, as wonstem.
    progress.markWon("iron_coast", "First, the storm");
    progress.markWon(campaigns[0].id, "M0");
    // An empty path is refused.
    EXPECT_FALSE(progress.save("", write));
    ASSERT_TRUE(progress.save(path, write));
    EXPECT_THAT(
        test::readText(path),
        testing::StartsWith("; vyr-mac: community campaign progress (won missions per campaign)\n\n["));
    // Both spellings of the campaign end in one section, with stems lowered, trimmed and sorted:
    // ic01 comes first though it was won second.
    EXPECT_THAT(test::readText(path),
                testing::HasSubstr("\n\n[iron_coast]\nwon=ic01,ic02\nwonstem=first, the storm\n"));

    const CommunityProgress loaded = CommunityProgress::load(path);
    for (const char* stem : {"ic01", "IC02 ", "first, the storm"})
        EXPECT_TRUE(loaded.isWon("IRON_COAST", stem)) << stem;
    // Had the stem been split at its comma, this half would count as won.
    EXPECT_FALSE(loaded.isWon("iron_coast", "the storm"));
    EXPECT_EQ(communityNextStep(campaigns[0], loaded), 1);
    EXPECT_EQ(communityNextStep(campaigns[1], loaded), 0);
}

TEST(CommunityProgress, ReadsWhatPeopleWrite) {
    const test::TempDir dir;
    // A won line ahead of any section belongs to no campaign and is dropped. Blanks around names,
    // empty entries and unknown keys do no harm, and a second won line adds to the first instead
    // of replacing it.
    test::writeText(dir / "p.ini", "won=lost\n[Iron_Coast]\nWon = IC01 , ic02,,\nother=x\nWON=ic03\n");
    const CommunityProgress progress = CommunityProgress::load((dir / "p.ini").string());
    for (const char* stem : {"ic01", "ic02", "ic03"}) EXPECT_TRUE(progress.isWon("iron_coast", stem));
    EXPECT_FALSE(progress.isWon("", "lost"));
}

TEST(CommunityProgress, RequiredStepsOpenTheNextOnes) {
    CommunityCampaign campaign;
    campaign.id = "c";
    // Step 0 is required, step 1 optional, and step 2 required with a choice of two missions.
    campaign.steps = {
        {{0}, {"a"}, false, 0, ""}, {{1}, {"b"}, true, 0, ""}, {{2, 3}, {"c", "d"}, false, 0, ""}};
    // Gives one digit for each step from -1 to 3. The first and last lie outside the campaign and
    // must stay 0, so 01000 means that step 0 alone is open.
    const auto unlocked = [&](const CommunityProgress& progress) {
        std::string open;
        for (int step = -1; step <= 3; step++)
            open += communityStepUnlocked(campaign, step, progress) ? '1' : '0';
        return open;
    };
    CommunityProgress progress;
    EXPECT_EQ(unlocked(progress), "01000");
    progress.markWon("c", "b");
    // Winning the optional step opens nothing while step 0 is unwon, and it does not count among
    // the won steps.
    EXPECT_EQ(unlocked(progress), "01000");
    EXPECT_EQ(communityWonSteps(campaign, progress), 0);
    progress.markWon("c", "a");
    // Winning step 0 opens both the optional step and the required one after it, so a bonus never
    // bars the way.
    EXPECT_EQ(unlocked(progress), "01110");
    EXPECT_EQ(communityNextStep(campaign, progress), 2);
    // One of the two choices is enough to win step 2.
    progress.markWon("c", "d");
    EXPECT_EQ(communityWonSteps(campaign, progress), 2);
    EXPECT_EQ(communityRequiredSteps(campaign), 2);
    // With everything won, the last step is still given as the next, so there is something to
    // select.
    EXPECT_EQ(communityNextStep(campaign, progress), 2);
    campaign.allMissionsOpen = true;
    EXPECT_EQ(unlocked({}), "01110");
    // A campaign without steps has no next one, which is -1.
    EXPECT_EQ(communityNextStep({}, progress), -1);
}

} // namespace
} // namespace vyr::formats
