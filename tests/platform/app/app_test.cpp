// The whole program, run in this process on a screen without a display.
#include "platform/app/app.h"
#include "platform/data/data_folder.h"
#include "platform/data/language.h"
#include "platform/multiplayer/from_options.h"
#include "render/drawn_items.h"
#include "support/port.h"
#include "support/temp_dir.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <chrono>
#include <thread>

#include <stdlib.h>

#ifdef __SANITIZE_ADDRESS__
#include <dlfcn.h>
#include <sanitizer/lsan_interface.h>
#endif

namespace vyr::platform {
namespace {

namespace fs = std::filesystem;
using testing::HasSubstr;
using testing::UnorderedElementsAre;

const std::string kSampleData = CORVANE_SAMPLE_DIR "/data";

// Runs the program in a home of its own: settings, marker and imports go to a temporary folder
// through VYR_PREF_DIR, and picture and sound go to drivers that need no hardware. The variables
// are read by the program, so a test sets them before it calls run.
class Program : public testing::Test {
protected:
    Program() {
        set("SDL_VIDEO_DRIVER", "offscreen");
        set("SDL_AUDIO_DRIVER", "dummy");
        set("VYR_PREF_DIR", (dir / "user").string());
        set("VYR_NO_LOG_FILE", "1");
#ifdef __SANITIZE_ADDRESS__
        // What the driver keeps until the process ends would look lost once it is unloaded.
        dlopen("libvulkan_lvp.so", RTLD_LAZY | RTLD_NODELETE);
#endif
    }
    ~Program() override {
        // The variables are removed, not put back to an earlier value. One that the process needs
        // afterwards, such as PATH, must not go through set.
        for (const std::string& name : changed_) unsetenv(name.c_str());
    }
    void set(const std::string& name, const std::string& value) {
        setenv(name.c_str(), value.c_str(), 1);
        changed_.push_back(name);
    }

    int run(std::vector<std::string> args) {
        // The pointers lead into args, which is this function's own copy and lasts until the
        // program has ended.
        std::vector<const char*> argv{"corvane"};
        for (const std::string& arg : args) argv.push_back(arg.c_str());
        return App(parseArgs(static_cast<int>(argv.size()), argv.data())).run();
    }
    // Somebody who looks at the screen now and then, as long as this is kept; on the program's own thread.
    static std::jthread onlooker(SDL_MainThreadCallback look) {
        // The thread only asks for a look; the look itself runs on the program's thread, where
        // drawn items can be read without a lock. It takes a plain function pointer, so a look
        // cannot capture anything, and the tests keep what it needs in static variables.
        return std::jthread([look](const std::stop_token& ended) {
            while (!ended.stop_requested()) {
                std::this_thread::sleep_for(std::chrono::milliseconds(100));
                // Without waiting for the answer: once the program no longer serves its queue,
                // waiting here would keep the thread from being joined.
                SDL_RunOnMainThread(look, nullptr, false);
            }
        });
    }
    std::string settingsText() const { return test::readText(dir / "user/settings.ini"); }
    std::vector<std::string> userFiles() const {
        std::vector<std::string> names;
        // The folder must exist, or this throws; a test in which the program may not create it has
        // to do so itself.
        for (const auto& entry : fs::directory_iterator(dir / "user"))
            names.push_back(entry.path().filename());
        return names;
    }

    test::TempDir dir;

private:
    std::vector<std::string> changed_;
};

TEST_F(Program, StartsWithoutGameData) {
    set("VYR_QUIT_AFTER", "0.1");
    EXPECT_EQ(run({"--data", "/nowhere"}), 0);
    // The start marker is gone again, since the program came to a proper end.
    EXPECT_THAT(userFiles(), UnorderedElementsAre("settings.ini"));
    EXPECT_THAT(settingsText(), HasSubstr("\ngraphics=enhanced\n"));
}

TEST_F(Program, AFailedStartIsFollowedByACarefulOne) {
    set("VYR_QUIT_AFTER", "0.1");
    test::writeText(dir / "user/settings.ini", "fullscreen=1\n");
    // A marker without a living owner is what an earlier start that never finished leaves behind.
    test::writeText(dir / "user/starting.marker", "");
    EXPECT_EQ(run({"--data", "/nowhere"}), 0);
    // Compared as a whole: the careful start must write neither its own cautious values nor the
    // defaults that a usual start would add.
    EXPECT_EQ(settingsText(), "fullscreen=1\n");
    EXPECT_THAT(userFiles(), UnorderedElementsAre("settings.ini"));
}

// The program itself remembers things too: they do not end the careful start's promise.
TEST_F(Program, ACarefulStartKeepsTheSettingsWhateverTheProgramNotes) {
    set("VYR_QUIT_AFTER", "0.1");
    // With the intro unseen and no data folder these are also things that the program would note
    // by itself, and the comparison below covers each line of them.
    const std::string own = "graphics=3d\nfullscreen=1\nhdrOutput=on\nintroSeen=0\ndataDir=\n";
    test::writeText(dir / "user/settings.ini", own);
    set("VYR_SAMPLE_GAME", CORVANE_SAMPLE_DIR);
    EXPECT_EQ(run({"--safe-mode", "--mute"}), 0);
    EXPECT_EQ(settingsText(), own);
}

// What the player chooses is kept all the same, such as the folder of his game.
TEST_F(Program, ACarefulStartKeepsTheDataFolderThatThePlayerChooses) {
    // Copied before PATH is changed, as the pointer from getenv need not outlive that.
    const std::string dialog = (dir / "bin/zenity").string(), programs = getenv("PATH");
    fs::create_directories(dir / "bin");
    // Stands in for the system's folder dialog: it prints the chosen path as zenity does, and the
    // program takes that for the player's answer.
    test::writeText(dialog, "#!/bin/sh\necho \"" + kSampleData + "\"\n");
    fs::permissions(dialog, fs::perms::owner_all);
    // The folder comes first in PATH, so this zenity is found before an installed one. PATH is not
    // set through set, whose cleanup would remove it for the tests that follow.
    setenv("PATH", ((dir / "bin").string() + ":" + programs).c_str(), 1);
    set("SDL_FILE_DIALOG_DRIVER", "zenity");
    test::writeText(dir / "user/settings.ini", "fullscreen=1\n");
    // Plays from a thread of its own while run keeps this one busy; SDL lets events be pushed from
    // any thread.
    std::jthread player([&](const std::stop_token& ended) {
        const auto send = [](Uint32 type, SDL_Scancode scancode, SDL_Keycode key) {
            SDL_Event event{};
            event.type = type;
            event.key.scancode = scancode;
            event.key.key = key;
            SDL_PushEvent(&event);
        };
        // Tab leads to the first button: "Choose folder...". The next one would lead on to another.
        for (int i = 0; !ended.stop_requested() && !settingsText().contains("dataDir=" + kSampleData);) {
            std::this_thread::sleep_for(std::chrono::milliseconds(200));
            // Before the marker is there, the program has not got far enough to take a key, and
            // the turn does not count.
            if (!fs::exists(dir / "user/starting.marker")) continue;
            // One Tab is followed by 19 times Return, about four seconds, so that a page that
            // comes up late still gets its press before the next Tab moves on.
            if (i++ % 20 == 0)
                send(SDL_EVENT_KEY_DOWN, SDL_SCANCODE_TAB, SDLK_TAB);
            else
                send(SDL_EVENT_KEY_DOWN, SDL_SCANCODE_RETURN, SDLK_RETURN);
        }
        // Sent once the folder stands in the settings, so the save has been seen before the
        // program ends.
        send(SDL_EVENT_QUIT, SDL_SCANCODE_UNKNOWN, SDLK_UNKNOWN);
    });
    set("VYR_QUIT_AFTER", "1000");
    EXPECT_EQ(run({"--safe-mode", "--mute"}), 0);
    setenv("PATH", programs.c_str(), 1);
    EXPECT_THAT(settingsText(), HasSubstr("\ndataDir=" + kSampleData + "\n"));
}

// The sample game is for when there is nothing else.
TEST_F(Program, DataPutInPlaceIsPlayedInsteadOfTheSampleGame) {
    set("VYR_QUIT_AFTER", "0.1");
    set("VYR_SAMPLE_GAME", CORVANE_SAMPLE_DIR);
    EXPECT_EQ(run({"--mute"}), 0);
    // The sample game is played but not noted as the player's folder, or it would stay in the way
    // of data that he adds later.
    EXPECT_THAT(settingsText(), HasSubstr("\ndataDir=\n"));
    EXPECT_FALSE(builtinMissionDirs().empty()) << "it has campaigns";

    const fs::path import = dir / "user/GameData/own";
    fs::create_directories(import / "Torvana/data");
    // The files are links to those of the sample, so where they lie is what makes them the
    // player's own, not what they contain.
    for (const auto& entry : fs::directory_iterator(kSampleData))
        fs::create_symlink(entry.path(), import / "Torvana/data" / entry.path().filename());
    test::writeText(import / kExtractedMarker, "");
    test::writeText(import / "Torvana/torvana.ini", "GameSpeed=40\nScrollRate=9\n");
    // The settings name the sample's folder and have seen the intro, so the import has to win over
    // a folder that exists and works.
    test::writeText(dir / "user/settings.ini",
                    "introOnStartup=0\nintroSeen=1\ngameSpeed=75\nscrollRate=20\ndataDir=" + kSampleData +
                        "\n"); // as older releases left it
    EXPECT_EQ(run({"--mute"}), 0);
    EXPECT_THAT(settingsText(), HasSubstr("\ndataDir=" + (import / "Torvana/data").string() + "\n"));
    // The speeds come from the torvana.ini beside the imported data folder and replace the 75 and
    // 20 that were there.
    EXPECT_THAT(settingsText(), HasSubstr("\ngameSpeed=40\nscrollRate=9\n"));
    EXPECT_THAT(settingsText(), HasSubstr("\nintroSeen=0\n")) << "his own films are new to him";
    EXPECT_TRUE(builtinMissionDirs().empty());
    EXPECT_FALSE(Settings::modelPackInstalled());
}

// A double click too many starts the program twice.
TEST_F(Program, TwoStartsAtOnceAreNoFailedStart) {
    const std::string folder = (dir / "").string();
    StartMarker first, second, third;
    EXPECT_FALSE(first.leftIn(folder));
    first.write({});
    // There is a marker now, but the one who wrote it still lives, so this is no failed start.
    EXPECT_FALSE(second.leftIn(folder));
    second.write({});
    // The second must not take away the marker of the first: if the first failed after that,
    // nobody would learn of it.
    second.remove();
    EXPECT_TRUE(fs::exists(dir / "starting.marker"));
    first.remove();
    EXPECT_FALSE(fs::exists(dir / "starting.marker"));
    {
        // Goes out of scope without remove, as in a crash. The destructor leaves the marker where
        // it is, and that is what the third finds.
        StartMarker killed;
        killed.leftIn(folder);
        killed.write("vulkan");
    }
    EXPECT_TRUE(third.leftIn(folder));
}

TEST_F(Program, TakesTheOlderGamesSpeedOverOnce) {
    set("VYR_QUIT_AFTER", "0.1");
    const fs::path data = dir / "game/data";
    fs::create_directories(data);
    for (const auto& entry : fs::directory_iterator(kSampleData))
        fs::create_symlink(entry.path(), data / entry.path().filename());
    // Both values lie outside what the settings take: 150 becomes 100 and 2 becomes 4. The line
    // ends are those of Windows and must not end up in the numbers.
    test::writeText(dir / "game/torvana.ini", "GameSpeed=150\r\nScrollRate=2\r\n");
    EXPECT_EQ(run({"--data", data.string(), "--mute"}), 0);
    EXPECT_THAT(settingsText(), HasSubstr("\ngameSpeed=100\nscrollRate=4\n"));
    // The ini still says 150 and 2, but the settings now have values of their own, and these stay.
    test::writeText(dir / "user/settings.ini", "gameSpeed=50\nscrollRate=9\n");
    EXPECT_EQ(run({"--data", data.string(), "--mute"}), 0);
    EXPECT_THAT(settingsText(), HasSubstr("\ngameSpeed=50\nscrollRate=9\n"));
}

TEST_F(Program, CapturesSaveWhatWasAskedAndNothingElse) {
    // Created here because the program must leave no trace in it, and userFiles can list only a
    // folder that exists.
    fs::create_directories(dir / "user");
    set("VYR_RECORD_FROM", "4");
    set("VYR_RECORD_EVERY", "3");
    EXPECT_EQ(run({"--data", kSampleData, "--record", (dir / "out").string(), "--frames", "12"}), 0);
    std::vector<std::string> pictures;
    for (const auto& entry : fs::directory_iterator(dir / "out")) pictures.push_back(entry.path().filename());
    // From 4 in steps of 3: 4, 7 and 10; the next would be 13, past the 12 frames.
    EXPECT_THAT(pictures, UnorderedElementsAre("frame_00004.bmp", "frame_00007.bmp", "frame_00010.bmp"));
    EXPECT_EQ(run({"--data", "/nowhere", "--smoke"}), 1);
    // The game data is fine here, but the picture cannot be written, and that has to show in the
    // exit code too.
    EXPECT_EQ(run({"--data", kSampleData, "--smoke", "--screenshot", "/nowhere/a.bmp"}), 1);
    EXPECT_THAT(userFiles(), testing::IsEmpty());
}

TEST_F(Program, ATabletHasItsButtonsFromTheFirstFrame) {
    set("VYR_SAMPLE_GAME", CORVANE_SAMPLE_DIR);
    for (const bool tablet : {false, true}) {
        std::vector<render::DrawnItem> drawn;
        // The program fills this vector from outside, so the pointer must be taken back before the
        // vector goes away at the end of the turn.
        render::gDrawnItems = &drawn;
        // --mute merely fills the place of the other option, so that both runs have the same
        // number of arguments.
        EXPECT_EQ(run({"--map", "V1V1.MAP", "--smoke", tablet ? "--tablet-layout" : "--mute"}), 0);
        render::gDrawnItems = nullptr;
        EXPECT_EQ(std::ranges::any_of(
                      drawn, [](const auto& item) { return std::string_view(item.kind) == "touch"; }),
                  tablet);
    }
}

// Of two films a click ends the first and a key the second: the next click is for the page, once it can be
// seen.
TEST_F(Program, TheFirstClickAfterTheFilmsCounts) {
    constexpr double kGivesUp = 1000;
    static std::vector<render::DrawnItem> drawn;
    static int looks;
    render::gDrawnItems = &drawn;
    // A first run only draws the menu, to learn where its Quit button is.
    EXPECT_EQ(run({"--data", kSampleData, "--graphics", "enhanced", "--menu-page", "main",
                   "--menu-screenshot", (dir / "main.png").string()}),
              0);
    const auto quit = std::ranges::find(drawn, "Quit", &render::DrawnItem::text);
    ASSERT_NE(quit, drawn.end());

    static SDL_FPoint onQuit;
    // Assigned apart from the declaration, since a static is initialised once but the test may be
    // repeated in one process.
    onQuit = {quit->rect.x + quit->rect.w / 2, quit->rect.y + quit->rect.h / 2};
    static const auto click = [] {
        for (const Uint32 type : {SDL_EVENT_MOUSE_BUTTON_DOWN, SDL_EVENT_MOUSE_BUTTON_UP}) {
            SDL_Event event{};
            event.type = type;
            event.button.button = SDL_BUTTON_LEFT;
            event.button.x = onQuit.x;
            event.button.y = onQuit.y;
            SDL_PushEvent(&event);
        }
    };
    // The log tells when a film begins. The first gets a click and the second Escape; with the
    // second the count of looks starts again, so that what was drawn before the films is not taken
    // for the menu.
    const auto player = [](void*, int, SDL_LogPriority, const char* line) {
        if (std::string_view(line).starts_with("Movie mve_intro1: ")) click();
        if (!std::string_view(line).starts_with("Movie mve_intro2: ")) return;
        SDL_Event escape{};
        escape.type = SDL_EVENT_KEY_DOWN;
        escape.key.key = SDLK_ESCAPE;
        SDL_PushEvent(&escape);
        drawn.clear();
        looks = 0;
    };
    const auto look = [](void*) {
        // At ten looks a second Quit has been there for about one second when the click comes. It
        // comes only once, since the count passes 10 a single time: if the program swallows it,
        // nothing ends the run early.
        if (std::ranges::contains(drawn, "Quit", &render::DrawnItem::text) && ++looks == 10) click();
    };
    SDL_SetLogOutputFunction(player, nullptr);
    set("VYR_QUIT_AFTER", std::to_string(kGivesUp));
    test::writeText(dir / "user/settings.ini", "graphics=enhanced\nintroSeen=0\nfirstRunArtPackAsked=1\n");
    drawn.clear();
    // The next look would make it 11, so nothing is clicked until the second film sets it back to
    // 0.
    looks = 10; // the films come first
    const auto start = std::chrono::steady_clock::now();
    {
        const std::jthread eyes = onlooker(look);
        EXPECT_EQ(run({"--data", kSampleData, "--mute"}), 0);
    }
    // Had the click been lost, the program would have ended only when its time was up.
    EXPECT_LT(std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count(), kGivesUp);
    render::gDrawnItems = nullptr;
    SDL_SetLogOutputFunction(SDL_GetDefaultLogOutputFunction(), nullptr);
}

// The second click comes when the menu has closed, and would be an order to whoever is selected.
TEST_F(Program, ADoubleClickThatLeadsIntoTheGameSendsNobodyAway) {
    static std::vector<render::DrawnItem> drawn;
    static std::vector<std::string_view> buttons; // the last one gets the double click
    static SDL_Event click;
    static std::size_t step;
    static std::uint64_t shownMs;
    static int orders;
    // Goes one step further whenever the screen shows what the step needs, and otherwise returns
    // to look again: open the menu, click through the buttons, send the second half of the double
    // click, then a single late click, and quit.
    const auto player = [](void*) {
        const auto press = [](Uint8 clicks, std::uint64_t laterMs) {
            click.button.button = SDL_BUTTON_LEFT;
            click.button.clicks = clicks;
            // The time stamp is moved on in the event, not waited for. It counts nanoseconds, so
            // 200 ms are 200'000'000, and the clicks add up from the last real one.
            click.common.timestamp += laterMs * 1'000'000;
            for (const Uint32 type : {SDL_EVENT_MOUSE_BUTTON_DOWN, SDL_EVENT_MOUSE_BUTTON_UP}) {
                click.type = type;
                SDL_PushEvent(&click);
            }
        };
        const auto shown = [](std::string_view text) {
            return std::ranges::find(drawn, text, &render::DrawnItem::text);
        };
        SDL_Event event{};
        if (step == 0) {
            if (shown("OPTIONS") == drawn.end()) return; // no game runs yet
            event.type = SDL_EVENT_KEY_DOWN;
            event.key.key = SDLK_ESCAPE;
            event.key.scancode = SDL_SCANCODE_ESCAPE;
            SDL_PushEvent(&event);
        } else if (step <= buttons.size()) {
            const auto button = shown(buttons[step - 1]);
            if (button == drawn.end()) return;
            // The wait runs from the first look at this button; it is set back to 0 after the
            // press, so that the next button gets its own.
            if (shownMs == 0) shownMs = SDL_GetTicks();
            if (SDL_GetTicks() < shownMs + 600) return; // a hurried press loads no game
            click.button.x = button->rect.x + button->rect.w / 2;
            click.button.y = button->rect.y + button->rect.h / 2;
            click.common.timestamp = SDL_GetTicksNS();
            press(1, 0);
            shownMs = 0;
        } else if (step == buttons.size() + 1) {
            // The menu must be gone and the game be back. The click then lands where the button
            // was, which is now the battlefield, still as the second of a pair.
            if (shown(buttons.back()) != drawn.end() || shown("OPTIONS") == drawn.end()) return;
            press(2, 200);
        } else if (step == buttons.size() + 2) {
            // Ten seconds later by its stamp, this is a click of its own and has to count as an
            // order. It shows that clicks at this spot do give orders, without which no order
            // would prove nothing.
            press(1, 10'000);
        } else {
            event.type = SDL_EVENT_QUIT;
            SDL_PushEvent(&event);
        }
        ++step;
    };
    set("VYR_PICK_LOG", "1");
    set("VYR_REVEAL_AT", "23 27 3");
    set("VYR_QUIT_AFTER", "1000");
    test::writeText(dir / "user/settings.ini", "graphics=enhanced\nfirstRunArtPackAsked=1\n");
    SDL_SetLogOutputFunction(
        [](void*, int, SDL_LogPriority, const char* line) {
            orders += std::string_view(line).starts_with("order (left click)");
        },
        nullptr);
    render::gDrawnItems = &drawn;
    // Both ways out of the menu are tried: back into the running game by one button, and into a
    // loaded one by two.
    for (const std::vector<std::string_view>& way :
         {std::vector<std::string_view>{"Resume"}, {"Load game", "Load"}}) {
        buttons = way;
        drawn.clear();
        click = {};
        step = shownMs = 0;
        orders = 0;
        const std::jthread eyes = onlooker(player);
        EXPECT_EQ(run({"--data", kSampleData, "--map", "V1V1.MAP", "--at", "15", "20", "--select", "--save",
                       "0", "--mute"}),
                  0);
        EXPECT_EQ(orders, 1) << way.back() << ": that of the click long after";
    }
    render::gDrawnItems = nullptr;
    SDL_SetLogOutputFunction(SDL_GetDefaultLogOutputFunction(), nullptr);
}

// New voices may be installed while a mission runs. Their texts must not cost the player his campaign.
TEST_F(Program, ACampaignGoesOnAfterTheLanguageChangedDuringAMission) {
    static std::vector<render::DrawnItem> drawn;
    static int step, looksAfter;
    static std::uint64_t shownMs;
    drawn.clear();
    step = looksAfter = 0;
    shownMs = 0;
    static const auto send = [](SDL_Event event, Uint32 type) {
        event.type = type;
        SDL_PushEvent(&event);
    };
    const auto player = [](void*) {
        const auto leaves = std::ranges::find(drawn, "Quit to main menu", &render::DrawnItem::text);
        const bool plays = std::ranges::contains(drawn, "OPTIONS", &render::DrawnItem::text);
        SDL_Event event{};
        if (step == 0 && plays) {
            // Called while the mission runs and before the menu opens, so the change falls in the
            // middle of it.
            noteAiVoicesChanged();
            event.key.key = SDLK_ESCAPE;
            event.key.scancode = SDL_SCANCODE_ESCAPE;
            send(event, SDL_EVENT_KEY_DOWN);
            step = 1;
        } else if (step == 1 && leaves != drawn.end()) {
            if (shownMs == 0) shownMs = SDL_GetTicks();
            if (SDL_GetTicks() < shownMs + 600) return; // a hurried press ends no game
            event.button.button = SDL_BUTTON_LEFT;
            event.button.x = leaves->rect.x + leaves->rect.w / 2;
            event.button.y = leaves->rect.y + leaves->rect.h / 2;
            send(event, SDL_EVENT_MOUSE_BUTTON_DOWN);
            send(event, SDL_EVENT_MOUSE_BUTTON_UP);
            step = 2;
        } else if (step == 2 && leaves == drawn.end() && ++looksAfter == 5) {
            send(event, SDL_EVENT_QUIT);
        }
    };
    test::writeText(dir / "user/settings.ini", "graphics=enhanced\nfirstRunArtPackAsked=1\ncutscenes=0\n");
    set("VYR_QUIT_AFTER", "1000");
    render::gDrawnItems = &drawn;
    {
        const std::jthread eyes = onlooker(player);
        EXPECT_EQ(run({"--data", kSampleData, "--map", "V1V1.MAP", "--mute"}), 0);
    }
    render::gDrawnItems = nullptr;
    // The drawn items outlive the program, so this is the last page: the campaign offers its next
    // battle instead of having ended.
    EXPECT_NE(std::ranges::find(drawn, "Choose the next battle", &render::DrawnItem::text), drawn.end());
}

// The others play on: he has neither won nor lost.
TEST_F(Program, WhoLeavesANetworkGameReadsThatHeLeft) {
    static std::vector<render::DrawnItem> drawn;
    static enum { Waits, Plays, Leaves, Left } step;
    static std::uint64_t shownMs;
    drawn.clear();
    step = Waits;
    shownMs = 0;
    static const auto find = [](std::string_view text) {
        return std::ranges::find(drawn, text, &render::DrawnItem::text);
    };
    const auto player = [](void*) {
        // The game counts as running when this page has been seen and has gone again. Its absence
        // alone would not do, as nothing at all is drawn at the start.
        const bool connecting = find("Multiplayer (LAN / IP)") != drawn.end();
        const auto leaves = find("Leave the game");
        SDL_Event event{};
        if (step == Waits && connecting) {
            step = Plays;
        } else if (step == Plays && !connecting) {
            event.type = SDL_EVENT_KEY_DOWN;
            event.key.key = SDLK_ESCAPE;
            event.key.scancode = SDL_SCANCODE_ESCAPE;
            SDL_PushEvent(&event);
            step = Leaves;
        } else if (step == Leaves && leaves != drawn.end()) {
            if (shownMs == 0) shownMs = SDL_GetTicks();
            if (SDL_GetTicks() < shownMs + 600) return; // a hurried press ends no game
            event.button.button = SDL_BUTTON_LEFT;
            event.button.x = leaves->rect.x + leaves->rect.w / 2;
            event.button.y = leaves->rect.y + leaves->rect.h / 2;
            for (const Uint32 type : {SDL_EVENT_MOUSE_BUTTON_DOWN, SDL_EVENT_MOUSE_BUTTON_UP}) {
                event.type = type;
                SDL_PushEvent(&event);
            }
            // Quits only when the rules can be seen again, so the program has come back from the
            // game by itself and had the chance to tell how it ended.
            step = Left;
        } else if (step == Left && find("Rules of this game") != drawn.end()) {
            event.type = SDL_EVENT_QUIT;
            SDL_PushEvent(&event);
        }
    };
    test::writeText(dir / "user/settings.ini", "graphics=enhanced\nfirstRunArtPackAsked=1\n");
    set("VYR_QUIT_AFTER", "1000");
    set("VYR_MP_REPLAY_DIR", (dir / "replays").string());
    const std::string port = std::to_string(test::ownPort()), address = "127.0.0.1:" + port;
    // A second player without a screen joins from another thread. The thread is declared after the
    // address that it uses, so it is joined before that goes away.
    std::jthread other([&] {
        const char* const arguments[]{"corvane", "--join", address.c_str(), "--ticks", "600"};
        runMpHeadless(parseArgs(std::ssize(arguments), arguments), Settings{}, kSampleData,
                      (dir / "reports").string());
    });
    render::gDrawnItems = &drawn;
    {
        const std::jthread eyes = onlooker(player);
        EXPECT_EQ(run({"--data", kSampleData, "--host", "--port", port, "--mute"}), 0);
    }
    render::gDrawnItems = nullptr;
    EXPECT_NE(find("You left the game"), drawn.end());
}

// Desktops never send these; phones do.
TEST_F(Program, SavesAndSleepsInTheBackground) {
    // Plays the part of the phone's system. The settings must be written on the way to the
    // background, so the quit is held back until the file is there; a save at the end would come
    // too late to be of use.
    std::jthread system([&] {
        const auto send = [](Uint32 type) {
            SDL_Event event{};
            event.type = type;
            SDL_PushEvent(&event);
        };
        const fs::path settingsFile = dir / "user/settings.ini";
        while (!fs::exists(dir / "user/starting.marker"))
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        // Sent again and again, as the first may come before the program is ready to act on it.
        while (!fs::exists(settingsFile)) {
            send(SDL_EVENT_DID_ENTER_BACKGROUND);
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
        }
        send(SDL_EVENT_QUIT);
    });
    EXPECT_EQ(run({"--data", "/nowhere"}), 0);
}

} // namespace
} // namespace vyr::platform
