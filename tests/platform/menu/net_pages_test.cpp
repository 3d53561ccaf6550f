// Two menus on one machine: one hosts, the other joins, and both start the same game.
#include "game/missions/score.h"
#include "menu_pages.h"
#include "net/clock.h"
#include "platform/base/folder_lock.h"
#include "platform/menu/net/lobby_pages.h"
#include "platform/multiplayer/game_folders.h"
#include "platform/multiplayer/net_connect.h"
#include "platform/sound/movies.h"
#include "support/port.h"
#include "support/rendezvous_server.h"
#include "support/temp_dir.h"

#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <functional>
#include <thread>

using namespace vyr;
using namespace vyr::platform;

namespace {

// A second set of pages that a test holds as an object. googletest neither runs it nor sets it up:
// the empty TestBody only makes the class complete, and whoever creates one must call SetUp.
struct Guest : test::MenuPages {
    void TestBody() override {}
    void join() {
        click("Multiplayer");
        click("Join on LAN");
        click("Join game");
    }
};

class Lobbies : public test::MenuPages {
public:
    void SetUp() override {
        MenuPages::SetUp();
        guest.SetUp();
        // Each side knows the menu of the other. Both are members of this fixture, so the pointers
        // hold for the whole test.
        partner = &guest.menu;
        guest.partner = &menu;
        settings.playerName = "Ann";
        guest.settings.playerName = "Ben";
        settings.mpPort = test::ownPort();
        // The address names this machine and the port the host listens on, so "Join game" works
        // without anything typed.
        guest.settings.mpLastIp = "127.0.0.1:" + std::to_string(test::ownPort());
    }
    void host() {
        click("Multiplayer");
        click("Host on LAN");
        click("Host game");
    }
    // Both menus run until it is so; a busy machine takes its time.
    bool awaitThat(const std::function<bool()>& done) {
        // Gives up only when both limits are passed: 300 rounds and 40 seconds. On a fast machine
        // 300 rounds take some 3 seconds and the clock decides; where a round takes a second, the
        // count gives it 300 seconds.
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(40);
        for (int count = 0; count < 300 || std::chrono::steady_clock::now() < end; ++count) {
            // Draws the host first, then the guest, and replaces the results of the round before.
            // The condition is asked afterwards, so it sees what was just drawn.
            results = {frame(), guest.frame()};
            if (done()) return true;
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
        return false;
    }
    // Looks for the text on one side only, but runs both, as neither lobby gets on without the
    // other answering.
    bool await(test::MenuPages& where, std::string_view text) {
        return awaitThat([&] { return where.find(text) != nullptr; });
    }

    // Looks at the last round of awaitThat only, so both menus must report the game in the same
    // round.
    bool bothStart() const {
        return results.first.action == MenuResult::Action::NetGame &&
               results.second.action == MenuResult::Action::NetGame;
    }

    Guest guest;
    std::pair<MenuResult, MenuResult> results;
};

// The previews use one port of the machine: test programs that run at the same time take turns. Where another
// program has it there is nothing to see.
void awaitPreviewPort() {
    // Being static, the lock is made once and shared by all tests of this program. It lies in the
    // temporary folder because other test programs find it there too.
    static FolderLock turn(std::filesystem::temp_directory_path()); // until this program ends
    while (!turn.take()) std::this_thread::sleep_for(std::chrono::milliseconds(20));
}

} // namespace

TEST_F(Lobbies, AGameIsHostedJoinedAndStarted) {
    host();
    ASSERT_EQ(menu.page, MenuPage::Lobby);
    guest.join();
    ASSERT_TRUE(await(*this, "Ben"));
    ASSERT_TRUE(await(guest, "Press Ready when you are set."));
    EXPECT_TRUE(find("waiting for Ben to be ready"));
    guest.click("Ready");
    ASSERT_TRUE(await(guest, "Waiting for the host to start the game..."));
    // The guest sees his own state first. The host's page follows when the message has arrived, so
    // it is waited for separately.
    ASSERT_TRUE(awaitThat([&] { return find("Start game") && !find("waiting for Ben to be ready"); }));
    screen.save("lobby");
    click("Start game");
    ASSERT_TRUE(awaitThat([&] { return bothStart(); }));
    // From here the sessions belong to the test and the menus no longer drive them, which is why
    // the host is polled by hand below.
    auto host = menu.takeNet(), joined = guest.menu.takeNet();
    EXPECT_EQ(host->start(), joined->start());
    EXPECT_EQ(joined->start().players[1].name, "Ben");

    joined.reset(); // he closes the window before the game is loaded
    EXPECT_TRUE(awaitThat([&] {
        host->poll(net::clockMs());
        // The links leave out the host: Ben is players[1] but links[0].
        return host->lobbyHost->config().links[0].left;
    }));
}

// The keyboard is on the button of the own house.
TEST_F(Lobbies, WhoTypesWithoutAClickChats) {
    host();
    frame();
    ASSERT_TRUE(find("Velantis"));
    // The pieces try different keys: a letter that must open the chat and not be lost, a space
    // that would press the button with the keyboard on it, and text beyond ASCII.
    for (const char* letters : {"all", " ", "gotowi, część"}) {
        SDL_Event pressed{}, typed{};
        pressed.type = SDL_EVENT_KEY_DOWN;
        // The key is the first byte of the piece, for example 'a' for "all". The text itself comes
        // with the second event.
        pressed.key.key = static_cast<SDL_Keycode>(*letters);
        typed.type = SDL_EVENT_TEXT_INPUT;
        typed.text.text = letters;
        // The key goes before its text, as SDL sends them, so the page has to take the text after
        // a key that it did not use for a button.
        ui.handleEvent(pressed);
        ui.handleEvent(typed);
        frame();
    }
    key(SDL_SCANCODE_RETURN);
    frame();
    EXPECT_TRUE(find("all gotowi, część"));
    EXPECT_TRUE(find("Velantis")) << "no key pressed a button";
}

// Others who come and go move the buttons on the page; the keyboard stays on its own.
TEST_F(Lobbies, EnterRemovesNobodyWhoWasNotChosen) {
    click("Multiplayer");
    click("Host on LAN");
    click("Three Wells");
    click("Host game");
    guest.join();
    // Leaves the keyboard on this button. When Ben's row appears, Enter must not fall on an "x"
    // that has moved there.
    click("+ Computer player");
    ASSERT_TRUE(await(*this, "Ben"));
    key(SDL_SCANCODE_RETURN);
    frame();
    EXPECT_TRUE(find("Ben"));
    EXPECT_TRUE(find("Computer 1"));
}

// The host's own row has no buttons in a mission: the first one on the page is the partner's "x".
TEST_F(Lobbies, NobodyIsRemovedByEnterAfterALookAtAnotherPage) {
    // In mode 2 the lobby is for a mission and has a briefing page to look at.
    settings.mpMode = 2;
    host();
    guest.join();
    ASSERT_TRUE(await(*this, "Ben"));
    click("Briefing");
    frame();
    ASSERT_TRUE(find("MISSION BRIEFING"));
    // Back in the lobby the keyboard must not settle on the first button of the page, or the Enter
    // that follows would remove Ben.
    key(SDL_SCANCODE_ESCAPE);
    key(SDL_SCANCODE_RETURN);
    frame();
    EXPECT_TRUE(find("Ben"));
}

TEST_F(Lobbies, EnterInAListChoosesTheMap) {
    host();
    frame();
    // Searches again at each call, because every frame draws new items and an iterator kept from
    // an earlier one would be stale.
    const auto row = [this] {
        return std::ranges::find_if(drawn, [](const auto& item) { return item.text.starts_with("Map: "); });
    };
    // A copy of the text, as it is compared after further frames.
    const std::string before = row()->text;
    click(before);
    frame();
    ASSERT_TRUE(find("Choose a map"));
    key(SDL_SCANCODE_DOWN);
    key(SDL_SCANCODE_RETURN);
    frame();
    // While the list is open there is no such row. It has to be back before its text is read.
    ASSERT_NE(row(), drawn.end());
    EXPECT_NE(row()->text, before);
}

// Everybody reads the briefing, also who was just writing to the others.
TEST_F(Lobbies, AMissionBeginsWithItsBriefing) {
    settings.mpMode = 2;
    host();
    guest.join();
    ASSERT_TRUE(await(guest, "Press Ready when you are set."));
    guest.click("Ready");
    // Puts the guest's keyboard into the chat line. The Enter below must still press "Continue" on
    // the briefing.
    guest.click("Say");
    // Before Ben has joined there is no line about waiting for him either, so his name is asked
    // for as well.
    ASSERT_TRUE(awaitThat([&] { return find("Ben") && !find("waiting for Ben to be ready"); }));
    click("Start game");
    ASSERT_TRUE(await(guest, "Continue"));
    screen.save("lobby-briefing");
    guest.key(SDL_SCANCODE_RETURN);
    // Nobody starts alone: the guest has read his briefing and now waits until the host has done
    // the same.
    ASSERT_TRUE(await(guest, "Waiting for Ann..."));
    click("Continue");
    ASSERT_TRUE(awaitThat([&] { return bothStart(); }));
    EXPECT_EQ(menu.takeNet()->start(), guest.menu.takeNet()->start());
}

// Numbers that no row offers give way to what the rows show.
TEST_F(Lobbies, ARuleIsWhatItsRowShows) {
    // The row has no 4750 and shows 4500 instead. A click on a different rule stores that shown
    // value too, so the game gets what the player saw.
    settings.skirmishCredits = 4750;
    host();
    click("Crates");
    EXPECT_TRUE(settings.skirmishCrates);
    EXPECT_EQ(settings.skirmishCredits, 4500);
}

TEST_F(Lobbies, AMapFromTheHostIsPictured) {
    namespace fs = std::filesystem;
    const test::TempDir dir;
    const fs::path sample = CORVANE_SAMPLE_DIR, own = dir / "host";
    fs::create_directories(own / "data");
    // The host's folder links to everything of the sample except the maps. It gets a maps folder
    // of its own, so that a file can be added without touching the sample.
    for (const fs::directory_entry& entry : fs::directory_iterator(sample / "data"))
        if (entry.path().filename() != "maps")
            fs::create_symlink(entry.path(), own / "data" / entry.path().filename());
    fs::create_directory(own / "data/maps");
    fs::copy_file(sample / "data/maps/_SPAWN.MIS", own / "data/maps/_SPAWN.MIS");
    // The same map under a name the guest does not have, so it must be sent before he can show it.
    fs::copy_file(sample / "data/maps/2PLAY1.MAP", own / "data/maps/2ANN.MAP");
    // What the guest receives goes to the temporary folder and disappears with it.
    setMpDownloadsRoot((dir / "received").string());
    menu.setData((own / "data").string());
    host();
    guest.join();
    ASSERT_TRUE(await(guest, "Press Ready when you are set."));
    ASSERT_TRUE(await(guest, "OK")); // the same files
    // The point lies in the guest's picture of the map. The picture may come some frames after the
    // files, so it is waited for.
    EXPECT_TRUE(awaitThat([&] { return render::redOf(guest.screen.pixel(1052, 212)) > 100; })) << "sand";
    guest.screen.save("lobby-received");
    setMpDownloadsRoot("");
}

TEST_F(Lobbies, ALostHostIsTold) {
    host();
    guest.join();
    ASSERT_TRUE(await(*this, "Ben"));
    // Leaving takes the host back at once. The guest learns of it by a message and must end up on
    // the same page with the reason shown.
    click("Leave");
    EXPECT_EQ(menu.page, MenuPage::Multiplayer);
    EXPECT_TRUE(await(guest, "The host refused: the host closed the game"));
    EXPECT_EQ(guest.menu.page, MenuPage::Multiplayer);
}

// Only a lobby's own film ends with the lobby.
TEST_F(Lobbies, AFilmPlaysWithAndWithoutALobby) {
    Movies movies(screen.renderer, settings);
    movies.setData(std::string(CORVANE_SAMPLE_DIR) + "/data");
    menu.setMovies(&movies);
    ASSERT_TRUE(movies.play("mve_intro1", 0, true));
    // Without a lobby there is nothing to poll, and the film must go on. The second call checks
    // the same with a lobby that did not start the film.
    menu.pollNetDuringMovie();
    EXPECT_TRUE(movies.playing());
    host();
    menu.pollNetDuringMovie();
    EXPECT_TRUE(movies.playing());
    // The films are a local of this test while the menu lives on in the fixture, so the menu must
    // let go of them first.
    menu.setMovies(nullptr);
}

TEST_F(Lobbies, AnOnlineRoomIsHostedFoundInTheListAndJoined) {
    test::RendezvousServer server, silent;
    // One server that never answers, and below a host whose name ends in ".invalid", which cannot
    // be resolved. Both regions must be shown as offline without holding up the one that works.
    silent.answering = false;
    server.region = "EU";
    server.run();
    settings.mpServers = guest.settings.mpServers =
        "EU=" + server.address() + ",US=" + silent.address() + ",AS=host.invalid";

    click("Multiplayer");
    ASSERT_TRUE(await(*this, "No public games right now. Host one, or join a friend's private game with its "
                             "room code."));
    EXPECT_TRUE(find("America offline"));
    EXPECT_TRUE(find("Asia offline"));
    screen.save("internet");
    click("Choose map...");
    click("Use this and go back");
    click("Host public game");
    ASSERT_EQ(menu.page, MenuPage::Lobby);

    // The link on the page and the room on the server come at different times; the guest can find
    // the game only when the server has it.
    ASSERT_TRUE(awaitThat([&] { return find("Copy invite link") && server.hosted; }));

    guest.click("Multiplayer");
    // Keeps the text of the row, as the drawn items change with each frame. The same text serves
    // later to look for the room as a latecomer.
    std::string row;
    ASSERT_TRUE(awaitThat([&] {
        for (const render::DrawnItem& item : guest.drawn)
            if (item.text.starts_with("Ann's game  -  ")) row = item.text;
        return !row.empty();
    }));
    // A password left in the field from another room must not keep the guest out of this one.
    guest.click("Password");
    SDL_Event typed{};
    typed.type = SDL_EVENT_TEXT_INPUT;
    typed.text.text = "of the room before";
    guest.ui.handleEvent(typed);
    guest.click(row);
    // The region stands before the room's own code, which tells the guest's menu which of the
    // servers to ask.
    EXPECT_EQ(guest.settings.mpRoomCode, "EU-" + server.rooms.begin()->second.code);
    guest.screen.save("internet-list");
    guest.click("Join game");
    ASSERT_TRUE(await(guest, "Press Ready when you are set."));
    ASSERT_TRUE(await(*this, "Ben"));
    screen.save("internet-lobby");
    guest.click("Ready");
    ASSERT_TRUE(awaitThat([&] { // a late packet may take back that he is ready, for a moment
        // Clicks again in each round until the host's menu reports the game, and then stops, as
        // the button is no longer needed.
        if (results.first.action != MenuResult::Action::NetGame) click("Start game");
        return bothStart();
    }));
    // Once the game has begun the room stays in the server's list but loses the flag that lets
    // others join.
    ASSERT_TRUE(
        awaitThat([&] { return !(server.rooms.begin()->second.details.flags & corvane::kJoinable); }));
    Guest late;
    late.SetUp();
    late.settings.mpServers = settings.mpServers;
    late.click("Multiplayer");
    // This third menu is not part of the fixture, so awaitThat does not run it. The comma draws a
    // frame and then searches it.
    ASSERT_TRUE(awaitThat([&] { return (late.frame(), late.find(row) != nullptr); }));
    late.click(row);
    EXPECT_EQ(late.settings.mpRoomCode, "") << "a game that has begun is not offered";
    EXPECT_TRUE(menu.takeNet()->online && guest.menu.takeNet()->online);
}

TEST_F(Lobbies, NothingOfALobbyReachesTheNextOne) {
    guest.settings.customColour = 0x4a9ad8;
    guest.click("Multiplayer");
    guest.click("Join on LAN");
    click("Multiplayer");
    click("Host on LAN");
    // The same two menus go through two lobbies without being reset, so whatever the first leaves
    // behind shows in the second.
    for (int game = 0; game < 2; ++game) {
        click("Host game");
        guest.click("Join game");
        ASSERT_TRUE(await(*this, "Ben"));
        ASSERT_TRUE(await(guest, "Press Ready when you are set.")) << "the seats, not the page left open";
        ASSERT_TRUE(await(*this, "Custom")) << "a colour of his own is asked for";
        // The guest has the colour page open when the host leaves. In the second round he must see
        // the seats again.
        guest.click("Custom");
        ASSERT_TRUE(await(guest, "Choose your colour"));
        click("Leave");
        ASSERT_TRUE(await(guest, "The host refused: the host closed the game"));
        // A notice takes no input at first, so a single click could be lost. It is clicked every
        // 20 ms until a frame no longer shows it.
        for (guest.frame(); guest.find("OK"); guest.frame()) { // a notice stays for a moment
            guest.click("OK");
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
        }
    }
}

TEST_F(Lobbies, PreviewsShowRealLobbies) {
    awaitPreviewPort();
    struct Case {
        const char *name, *text;
    };
    for (const auto& [name, text] :
         {Case{"lobby-client", "Waiting for the host to start the game..."},
          Case{"lobby-files", "Osprey has other files than the host for this map"},
          Case{"lobby-transfer-client", "Getting the files from the host: 42% (1.4 of 3.3 MB)"},
          Case{"lobby-colour-taken", "Practically the same as another player's colour."},
          Case{"mp-result", "Victory"}}) {
        // openByName also fails when the port of the previews is in use, which says nothing about
        // the pages.
        if (!menu.openByName(name)) GTEST_SKIP() << "port 47190 is taken";
        frame();
        EXPECT_TRUE(find(text)) << name;
        screen.save(name);
    }
    ASSERT_TRUE(menu.openByName("lobby-colour-taken"));
    frame();
    // Points into the drawn items, so it is used before the next frame replaces them.
    const render::DrawnItem* slider = find("Brightness");
    ASSERT_TRUE(slider);
    // Only moves the pointer onto the slider, 20 from its left edge. The help text must come
    // without a press.
    ui.handleEvent(mouseMoveEvent(slider->rect.x + 20, slider->rect.y + slider->rect.h / 2));
    frame();
    EXPECT_TRUE(find("How bright this colour is.")) << "not what the graphics option of this name does";

    ASSERT_TRUE(menu.openByName("lobby-pause"));
    frame();
    frame();
    const auto last = std::ranges::find_if(
        drawn, [](const auto& item) { return item.text.starts_with("Send missing files"); });
    ASSERT_NE(last, drawn.end());
    // The lower edge may lie at 708 at most, which it does only when the last rule has been
    // scrolled into view.
    EXPECT_LE(last->rect.y + last->rect.h, 2 * 354) << "the rules are scrolled to their end";
    // An unknown name is refused and leaves the open page as it is.
    EXPECT_FALSE(menu.openByName("lobby-none"));
    EXPECT_EQ(menu.page, MenuPage::Lobby);

    render::setUiLanguage("fr");
    ASSERT_TRUE(menu.openByName("lobby-shared"));
    frame();
    // Searches for a part of an item's text, as the note stands within a longer sentence.
    const auto has = [this](std::string_view text) {
        return std::ranges::any_of(drawn, [&](const auto& item) { return item.text.contains(text); });
    };
    EXPECT_TRUE(has("Pas de camp allié")) << "why a co-op mode is not offered";
    // The language is not part of the fixture, and later tests look for English texts.
    render::setUiLanguage("en");
}

TEST_F(Lobbies, ADoubleClickPutsOnePlayerOutAndEndsNoLobby) {
    awaitPreviewPort();
    constexpr struct {
        const char *page, *pressed;
        // The number of "x" buttons afterwards. Two players can be put out at first, so the press
        // on "x" leaves 1, and "Cancel" and "Apply" leave both.
        int players; // who can be put out then
    } kCases[]{{"lobby", "x", 1}, {"lobby-colour", "Cancel", 2}, {"lobby-colour", "Apply", 2}};
    for (const auto& each : kCases) {
        if (!menu.openByName(each.page)) GTEST_SKIP() << "port 47190 is taken";
        frame();
        const auto first = std::ranges::find(drawn, each.pressed, &render::DrawnItem::text);
        ASSERT_NE(first, drawn.end());
        const SDL_FPoint at{first->rect.x + first->rect.w / 2, first->rect.y + first->rect.h / 2};
        // The first press counts at once. The second hits the same point within a minute and must
        // do nothing, whatever button the first one has brought there.
        for (const std::uint64_t patience : {0, 60'000}) {
            ui.patience = patience;
            EXPECT_EQ(press(at.x, at.y).action, MenuResult::Action::None);
            EXPECT_EQ(frame().action, MenuResult::Action::None);
        }
        EXPECT_EQ(menu.page, MenuPage::Lobby);
        // Other items may also read "x", so only buttons are counted.
        EXPECT_EQ(std::ranges::count_if(drawn,
                                        [](const render::DrawnItem& item) {
                                            return item.text == "x" &&
                                                   item.kind == std::string_view("button");
                                        }),
                  each.players)
            << each.pressed;
    }
}

TEST_F(Lobbies, ADoubleClickJoinsAndIsReady) {
    host();
    // With a minute of patience a second click in the same place is ignored if the button there
    // has changed. The clicks on "Cancel" and "Not ready" below are such second clicks.
    guest.ui.patience = 60'000;
    guest.join();
    guest.click("Cancel"); // has come where "Join game" was
    ASSERT_TRUE(await(guest, "Ready"));
    guest.click("Ready");
    guest.click("Not ready");
    // Escape so soon after must not undo it either: the guest is still in the lobby and ready.
    guest.key(SDL_SCANCODE_ESCAPE);
    EXPECT_TRUE(await(guest, "Waiting for the host to start the game..."));
}

// Also for who left early and has no score.
TEST_F(Lobbies, TheResultOfAMissionShowsTheColoursItWasPlayedIn) {
    GameStart game;
    game.mp.emplace();
    game.mp->dataHash = 1;
    game.mp->mission = "M1V1.MAP";
    game.mp->missionSide = 1;
    game.mp->coopMode = 2;
    // Both have house 1, so the house cannot tell them apart. Ann, with colour 0, is shown in
    // preset 1, and Ben in the 2 he chose.
    game.mp->players = {{.name = "Ann", .side = 1, .house = 1, .colour = 0},
                        {.name = "Ben", .side = 4, .house = 1, .colour = 2}};
    game::ScoreInput score;
    // The score knows only the colour of side 4. Ann's must come from the players of the game.
    score.sides[4].colour = 2;
    // The cast gives both entries the same type, which the list needs. Null stands for a player
    // without a score, and both passes must show both colours.
    for (const game::ScoreInput* known : {static_cast<game::ScoreInput*>(nullptr), &score}) {
        menu.returnFromGame(game, known != nullptr, known);
        frame();
        for (const int preset : {1, 2}) EXPECT_GT(screen.count(swatchColour(0, preset)), 100) << preset;
    }
}
