/*
 * Feeds argument lists to parseArgs and checks the Options that come out, then applies such
 * Options to fresh Settings and checks the result. Some options land in fields of their own,
 * others as text under a settings key, which applyOptions later turns into a value and brings into
 * range. Bad values are dropped or clamped one by one, so the remaining arguments still count.
 */
#include "platform/base/command_line_settings.h"
#include "platform/base/options.h"

#include <gmock/gmock.h>

#include <filesystem>

namespace vyr::platform {
namespace {

using testing::ElementsAre;

// The first entry takes the place of the program name. No null pointer follows the last argument,
// so parsing has to go by the count.
Options parse(std::vector<const char*> args) {
    args.insert(args.begin(), "corvane");
    return parseArgs(static_cast<int>(args.size()), args.data());
}

// Passing false for interactive stands for a scripted run, which accepts further options and has
// other defaults.
Settings settingsFor(std::vector<const char*> args, bool interactive = true) {
    Settings settings;
    applyOptions(parse(std::move(args)), settings, interactive);
    return settings;
}

TEST(Options, NumbersAreClampedOrRefused) {
    EXPECT_EQ(parse({"--players", "1"}).players, 2);
    EXPECT_EQ(parse({"--players", "20"}).players, 8);
    EXPECT_EQ(parse({"--mp-pauses", "unlimited"}).mpPauses, -1);
    EXPECT_EQ(parse({"--mp-pauses", "150"}).mpPauses, 99);
    EXPECT_EQ(parse({"--frames", "-3"}).frames, 1);
    // A number too large for an int gives 0 here and is not clamped to the largest value.
    EXPECT_EQ(parse({"--ticks", "99999999999"}).ticks, 0);
    EXPECT_EQ(parse({"--seed"}).seed, 0u);
    EXPECT_EQ(parse({"--port"}).port, 0);
    // A missing height does not discard the width, whereas the insets below need four numbers or
    // are dropped whole.
    EXPECT_EQ(parse({"--window", "1280x"}).windowWidth, 1280);
    EXPECT_FALSE(parse({"--safe-insets", "1,2,3"}).settings.contains("safeInsets"));
    EXPECT_EQ(parse({"--safe-insets", "44,0,0,21"}).settings.at("safeInsets"), "44,0,0,21");
    EXPECT_EQ(*parse({"--at", "3", "7"}).at, std::pair(3, 7));
}

TEST(Options, ABadValueLeavesTheOthersAlone) {
    // The "x" must not make --at swallow --map, and the unknown option must not take --zoom with
    // it.
    const Options o = parse({"--at", "x", "--map", "A.MAP", "--nonsense", "--zoom", "2"});
    EXPECT_FALSE(o.at);
    EXPECT_EQ(o.map, "A.MAP");
    EXPECT_EQ(o.zoom, 2);
}

TEST(Options, FixedWordsAreChecked) {
    using testing::IsEmpty, testing::Pair;
    EXPECT_THAT(parse({"--graphics", "2d"}).settings, IsEmpty());
    EXPECT_THAT(parse({"--graphics", "original|enhanced"}).settings, IsEmpty());
    // Both options concern the same key, so the later --graphics leaves a single entry.
    EXPECT_THAT(parse({"--hq", "--graphics", "3d"}).settings, ElementsAre(Pair("graphics", "3d")));
    EXPECT_THAT(parse({"--infantry-scale", "1x"}).settings, ElementsAre(Pair("infantryScale", "1x")));
    EXPECT_THAT(parse({"--infantry-scale", "huge"}).settings, IsEmpty());
    EXPECT_THAT(parse({"--msaa", "much", "--fps-limit"}).settings, IsEmpty());
}

TEST(Options, FoldersThatAreKeptAreWhole) {
    // A relative folder is completed with the working directory, since a stored one would point
    // elsewhere when the program is started from another place.
    EXPECT_EQ(settingsFor({"--translation", "ru"}).translationDir, std::filesystem::current_path() / "ru");
    EXPECT_EQ(settingsFor({"--ai-voices", "/voices"}).aiVoicesDir, "/voices");
}

TEST(Options, Lists) {
    // The empty entry is skipped, 9 becomes 7 and -2 becomes 0. Colours are read as hexadecimal
    // and keep their low 24 bits, so 12345678 turns into 345678.
    const Options o = parse({"--mp-local-sides", "1,,9,-2", "--mp-colours", "ff,12345678"});
    EXPECT_THAT(o.mpLocalSides, ElementsAre(1, 7, 0));
    EXPECT_THAT(o.mpColours, ElementsAre(0xffu, 0x345678u));
    EXPECT_TRUE(o.skirmish);
}

TEST(Options, JoinTargets) {
    const Options link = parse({"corvane://join/EU-ABCDEF"});
    EXPECT_EQ(link.joinRoom, "corvane://join/EU-ABCDEF");
    EXPECT_EQ(link.join, link.joinRoom);
    EXPECT_EQ(parse({"--join", "https://host/join/X"}).joinRoom, "https://host/join/X");
    EXPECT_EQ(parse({"--join", "10.0.0.1"}).joinRoom, "");
    EXPECT_EQ(parse({"--join", "ABC", "--server", "s"}).joinRoom, "ABC");
}

TEST(Options, ScriptedRunsGetAMap) {
    EXPECT_EQ(parse({}).map, "");
    EXPECT_EQ(parse({"--record", "d"}).map, "2PLAY1.MAP");
    // Loading a game, even slot 0, or taking a menu screenshot stops the default map from being
    // filled in.
    EXPECT_EQ(parse({"--simtest", "--load", "0"}).map, "");
    EXPECT_EQ(parse({"--smoke", "--menu-screenshot", "f"}).map, "");
}

TEST(Options, PasswordsStayOutOfTheLog) {
    const Options o = parse({"--room", "X", "--room-password", "hunter2"});
    EXPECT_EQ(o.roomPassword, "hunter2");
    // The stored arguments are masked when printed, while roomPassword keeps the real text for
    // use.
    EXPECT_EQ(printableArguments(o.args), " --room X --room-password ***");
}

TEST(CommandLineSettings, OverrideWhatWasLoaded) {
    EXPECT_EQ(settingsFor({"--game-speed", "250"}).gameSpeed, 100);
    EXPECT_EQ(settingsFor({"--msaa", "3"}).msaa, 2);
    EXPECT_EQ(settingsFor({"--quality", "high", "--aniso", "8"}).aniso, 4);
    // Brightness and contrast stop at 50 and -50, gamma at 140; the fourth number is missing, so
    // saturation stays 0.
    const Settings display = settingsFor({"--display", "99,-99,200"});
    EXPECT_THAT((std::vector{display.brightness, display.contrast, display.gamma, display.saturation}),
                ElementsAre(50, -50, 140, 0));
    const Settings language = settingsFor({"--language", "de", "--voices-language", "fr"});
    EXPECT_EQ(language.textLanguage(), "de");
    EXPECT_EQ(language.languageVoices, "fr");
    EXPECT_TRUE(settingsFor({"--map-surroundings", "full"}).mapSurroundingsFull);
    EXPECT_FALSE(settingsFor({"--map-surroundings", "off"}).mapSurroundings);
}

TEST(CommandLineSettings, SomeOptionsAreForScriptedRuns) {
    // An interactive run ignores this option and keeps the default 0; a scripted one takes it.
    EXPECT_EQ(settingsFor({"--health-bars", "always"}).healthBars, 0);
    EXPECT_EQ(settingsFor({"--health-bars", "always"}, false).healthBars, 3);
    // A scripted run without options gets 2, but a resolution named on the command line wins over
    // that.
    EXPECT_EQ(settingsFor({}, false).renderResolution, 2);
    EXPECT_EQ(settingsFor({"--render-resolution", "full"}, false).renderResolution, 1);
    EXPECT_EQ(settingsFor({"--graphics-preset", "enhanced"}, false).shroudLook, 0);
}

} // namespace
} // namespace vyr::platform
