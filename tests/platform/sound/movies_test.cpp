/*
 * Follows a film from its name in the game to the file that is played. stemFor turns name and
 * house into a file stem, locate looks for that stem in the folders and on a disc image, and play,
 * queue and playFile start what was found. The tests write small files into a temporary folder or
 * use the sample data, then change the settings and expect the same Movies object to follow. The
 * active language is shared by the whole process, so the fixture resets it around each test.
 */
#include "platform/sound/movies.h"

#include "platform/data/language.h"
#include "sampledata/texts.h"
#include "sampledata/writers/bytes_writer.h"
#include "support/ps1_maker.h"
#include "support/temp_dir.h"
#include "support/test_screen.h"

#include <gtest/gtest.h>

using namespace vyr;
using platform::Movies;

namespace {

const std::string kSampleData = std::string(CORVANE_SAMPLE_DIR) + "/data";

// Settings are declared before movies, which is built from them and must see later changes to
// them. The language is applied in both constructor and destructor, so a test neither inherits
// another's choice nor leaves its own behind.
class MoviesTest : public testing::Test {
protected:
    MoviesTest() { platform::applyLanguage({}, kSampleData); }
    ~MoviesTest() override { platform::applyLanguage({}, kSampleData); }

    test::TestScreen screen{64, 40};
    platform::Settings settings;
    Movies movies{screen.renderer, settings};
    test::TempDir root;
};

} // namespace

TEST_F(MoviesTest, NamesLeadToFiles) {
    struct Case {
        const char* name;
        int house;
        const char* stem;
    };
    // Names are matched without regard to case. A house out of range still leads to a film: 7
    // gives the i_ stem and -3 the v_ stem. Briefings run from 1 to 9 and are written with two
    // digits, so 0 and 10 have no stem, just like an unknown name.
    for (const Case& c : {Case{"MVE_Intro1", 0, "g_int1_e"},
                          {"mve_lost", 7, "i_lose_e"},
                          {"mve_lost", -3, "v_lose_e"},
                          {"mve_briefing_ilvar9", 0, "i_br09_e"},
                          {"mve_briefing_ilvar10", 2, ""},
                          {"mve_briefing_ilvar0", 2, ""},
                          {"mve_sneakpeak", 0, "vo_sizzl"},
                          {"mve_other", 0, ""}})
        EXPECT_EQ(movies.stemFor(c.name, c.house), c.stem) << c.name;

    // The data folder's texts come first, in the language of films.
    const std::vector<std::pair<std::string, std::string>> texts{{"MVE_FAST", "Short_E"},
                                                                 {"mve_intro1", "x_own_e"}};
    sampledata::writeFile(root / "data/UI_DATA/text.uib", sampledata::uibFile(texts));
    movies.setData((root / "data").string());
    settings.languageMovies = "de";
    sampledata::writeFile(root / "movies/x_own_g.vqa", std::string_view("film"));
    platform::applyLanguage(settings, (root / "data").string());
    // Read back from the active language, so the expected stem follows whatever letter was settled
    // on.
    const char letter = platform::activeLanguage().cutsceneLetter;
    EXPECT_EQ(movies.stemFor("mve_fast", 0), "short_e");
    EXPECT_EQ(movies.stemFor("mve_intro1", 0), std::string("x_own_") + letter);
}

TEST_F(MoviesTest, FilmsInOtherLanguagesStandIn) {
    const auto add = [&](const std::string& file, std::string_view content = "film") {
        sampledata::writeFile(root / file, content);
    };
    // For v_br01_f only G and E exist, and E is taken although the file name is in capitals.
    add("movies/V_BR01_G.VQA");
    add("movies/V_BR01_E.VQA");
    add("movies/v_br02_g.vqa");
    // An empty file does not count as a film, so v_br03_f is found in the next folder.
    add("movies/v_br03_e.vqa", "");
    add("data/movies/v_br02_f.vqa");
    add("data/movies/v_br03_f.vqa");
    add("own/vo_sizzl.vqa");
    movies.moviesDir = (root / "own").string();
    movies.setData((root / "data").string());
    const std::string top = root.path().string();
    EXPECT_EQ(movies.locate("v_br01_f"), top + "/movies/V_BR01_E.VQA");
    EXPECT_EQ(movies.locate("v_br02_f"), top + "/movies/v_br02_g.vqa"); // the first folder that has it
    EXPECT_EQ(movies.locate("v_br03_f"), top + "/data/movies/v_br03_f.vqa");
    EXPECT_EQ(movies.locate("vo_sizzl"), top + "/own/vo_sizzl.vqa");
    // Only the language letter may be exchanged; vo_sizzx does not lead to vo_sizzl.
    EXPECT_EQ(movies.locate("vo_sizzx"), "");
    EXPECT_EQ(movies.locate(""), "");
}

TEST_F(MoviesTest, AddedFilmsInThePlayersLanguageComeBeforeTheGamesOwn) {
    sampledata::writeFile(root / "movies/v_br01_e.vqa", std::string_view("film"));
    sampledata::writeFile(root / "movies/v_br02_e.vqa", std::string_view("film"));
    sampledata::writeFile(root / "own/v_br01_g.vqa", std::string_view("film"));
    movies.moviesDir = (root / "own").string();
    // The data folder itself is not created; its path is enough to find the movies folder beside
    // it.
    movies.setData((root / "data").string());
    settings.language = "de";
    platform::applyLanguage(settings, (root / "data").string());
    EXPECT_EQ(movies.locate("v_br01_g"), (root / "own/v_br01_g.vqa").string());
    // The player's own folder has no second briefing, so the search goes on to the game's film in
    // another language.
    EXPECT_EQ(movies.locate("v_br02_g"), (root / "movies/v_br02_e.vqa").string());
}

TEST_F(MoviesTest, TheGalleryListsEveryFilmOfTheGame) {
    const std::vector<Movies::Entry>& all = Movies::gallery();
    // Stops the test here if the size is wrong, since the indices below reach up to 39. They also
    // pin the order: an entry put in further up shifts them.
    ASSERT_EQ(all.size(), 41u);
    EXPECT_EQ(all[13].name, "mve_briefing_velantis9");
    EXPECT_EQ(all[15].title, "Velantis defeat");
    EXPECT_EQ(all[39].name, "mve_lost");
    EXPECT_EQ(all[39].house, 2);
    movies.setData(kSampleData);
    for (const Movies::Entry& entry : all)
        EXPECT_TRUE(movies.available(entry.name, entry.house)) << entry.title;
}

TEST_F(MoviesTest, QueuedFilmsFollowEachOther) {
    movies.setData(kSampleData);
    settings.cutscenes = false;
    // With cutscenes switched off only a play whose last argument is true goes ahead.
    EXPECT_FALSE(movies.play("mve_intro1", 0, false));
    EXPECT_TRUE(movies.play("mve_intro1", 0, true));
    settings.cutscenes = true;
    // This name has no film. It must be passed over without holding up the one queued behind it.
    movies.queue("mve_nothing", 0);
    movies.queue("mve_intro2", 0);
    SDL_Event click{};
    click.type = SDL_EVENT_MOUSE_BUTTON_DOWN;
    movies.handleEvent(click);
    // The click ended the first film, but playing() also counts what is queued; the render below
    // moves on to it.
    EXPECT_TRUE(movies.playing()); // one waits
    movies.render();
    movies.handleEvent(click);
    EXPECT_FALSE(movies.playing());

    EXPECT_FALSE(movies.playFile(kSampleData + "/UI_DATA/samples.uib"));
    EXPECT_TRUE(movies.playFile(std::string(CORVANE_SAMPLE_DIR) + "/Movies/vo_sizzl.vqa"));
    // Changing the data folder also stops the film that is running.
    movies.setData("");
    EXPECT_FALSE(movies.playing());
    EXPECT_NE(Movies::checkPs1Image(kSampleData + "/UI_DATA/samples.uib"), "");
}

TEST_F(MoviesTest, TheConsolesDiscStandsIn) {
    const auto picture = test::pictureSectors(1, 32, 16, test::plainPicture(2, 100));
    // The third film is listed on the disc but has no sectors, so it can be named and still not be
    // played.
    const std::vector<test::Film> films{
        {"T_TITL.STR", picture}, {"MNTG_MOR.STR", picture}, {"BROKEN.STR", {}}};
    test::writeText(root / "disc.bin", test::ps1DiscOf({}, films));
    settings.ps1Image = (root / "disc.bin").string();
    movies.moviesDir = root.path().string();
    EXPECT_EQ(movies.locate("t_titl_e"), "ps1:T_TITL.STR");
    EXPECT_EQ(movies.locate("m_mntg_e"), "ps1:MNTG_MOR.STR");
    EXPECT_EQ(movies.locate("v_br01_e"), "");
    EXPECT_TRUE(movies.playFile("ps1:T_TITL.STR"));
    EXPECT_FALSE(movies.playFile("ps1:broken.str"));
    // The image lacks DATA.XA and fails this check, although single films on it were found and
    // played above.
    EXPECT_EQ(Movies::checkPs1Image(settings.ps1Image), "not a Torvana PS1 disc (no DATA.XA movies)");
    test::writeText(root / "t_titl_e.vqa", "a file comes first");
    // A new Movies meets the folder with the file already in it. locate goes by the name alone:
    // the content is plain text, yet the file wins over the disc.
    Movies later(screen.renderer, settings);
    later.moviesDir = root.path().string();
    EXPECT_EQ(later.locate("t_titl_e"), (root / "t_titl_e.vqa").string());
    // The change of path has to be noticed even though films were found on the old image before.
    settings.ps1Image = (root / "none.bin").string();
    EXPECT_EQ(movies.locate("m_mntg_e"), "");
}
