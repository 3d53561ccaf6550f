/*
 * Checks how settings travel between memory, settings.ini, menu rows and presets. The file tests
 * point the preference folder at a temporary one, write a text, load it, and often save and load
 * again; whole states are compared by the text they write. The row tests take each menu value
 * through its stored word and back. The preset tests need no file and pin the look, game speed,
 * resolution and interface scale calculations at their limits.
 */
#include "platform/base/setting_rows.h"

#include "support/temp_dir.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <sstream>

#include <stdlib.h>

namespace vyr::platform {
namespace {

using Preset = Settings::GraphicsPreset;
using testing::HasSubstr;

// VYR_PREF_DIR makes load and save use the temporary folder instead of the user's own settings.
// The member dir must stay declared before file, whose initial value is built from it. The
// variable is removed before dir is destroyed, so it does not outlast the folder.
class SettingsFile : public testing::Test {
protected:
    SettingsFile() { setenv("VYR_PREF_DIR", dir.path().c_str(), 1); }
    ~SettingsFile() override { unsetenv("VYR_PREF_DIR"); }

    // Replaces the whole file, so keys left out of the text are absent and nothing carries over
    // from an earlier call.
    Settings loaded(const std::string& text) {
        test::writeText(file, text);
        return Settings::load();
    }

    test::TempDir dir;
    std::filesystem::path file = dir / "settings.ini";
};

// Comparing two states through this covers the stored keys; a member that write leaves out goes
// unnoticed.
std::string textOf(const Settings& settings) {
    std::ostringstream out;
    settings.write(out);
    return out.str();
}

// Older and newer releases read each other's files.
TEST_F(SettingsFile, IsWrittenInThisForm) {
    // The complete text is compared, so a new key, a changed default or a different order has to
    // be entered here as well.
    EXPECT_EQ(textOf(Settings()), R"(# vyr-mac settings
dataDir=
graphics=original
graphicsPreset=original
artPack=upscaled
models3d=new
infantry3d=models
modelPack=
artPackUpdateCheck=1
artPackManifestUrl=
firstRunArtPackAsked=1
appUpdateUrl=
terrain3d=designed
terrain2d=designed
classicView=hold
shadows3d=on
reimagined=off
groundDetail=dense
dustHaze=on
groundDust=on
tiltWithZoom=on
aerialHaze=on
sandDrift=on
mapSurroundings=on
mapSurroundingsFull=off
naturalGrade=off
vehicleWrecks=on
headlights=warm
photoTerrain=on
ambientOcclusion=on
timeOfDay=day
cycleDefault=1
cyclePhase=0
lastZoom=0
lighting=classic
hdr=off
hdrOutput=off
msaa=4
aniso=16
resolution3d=auto
vsync=on
gpuDriver=auto
fullscreenStyle=auto
cursorStyle=auto
resizeFlush=auto
presentMode=auto
fullscreenGap=auto
gpuSync3d=auto
vkExclusiveFullscreen=auto
vkMinImages=auto
fullscreenTopmost=auto
msaaAmdD3d12=auto
uploadBands=auto
fpsLimit=-1
fpsLimitRev=1
minimapRev=1
brightness=0
contrast=0
gamma=100
saturation=0
effects=modern
effectsIntensity=clean
vehicleAnimation=modern
shroud=soft
shroudLook=sandstorm
stormLightning=on
healthBars=selected
groupNumbers=always
infantryScale=125
infantryRev=1
panelTransparency=off
fullscreen=0
fullscreenScale=100
musicVolume=0.35
musicShuffle=1
soundVolume=0.8
gameSpeed=75
scrollRate=20
controls=original
smoothMotion=1
perfOverlay=0
deviceProfile=
renderResolution=auto
productionQueue=extended
cheats=1
rallyPoints=1
unitMovement=original
starportRetry=0
buildTopRow=0
modernAi=0
attackMove=0
scrollDevice=auto
rightDragKeepsSelection=1
announcer=original
tacticalPause=0
minimapWithoutRadar=auto
wildlife=off
wildlifeRev=2
smoothCamera=0
upgradeReminder=0
cursorSize=auto
shiftAddsGroup=1
autoSave=0
smoothDriving=0
buildingPlacement=rise
buildingPlacementRev=3
orderLimit=original
unitLimit=original
cutscenes=1
introOnStartup=1
introSeen=0
ps1Image=
language=en
languageText=
languageVoices=
languageMovies=
translationDir=
aiVoicesDir=
russianText=fixes
resolution=auto
uiScale=auto
touchLayout=auto
phoneUiSize=small
safeInsets=
quickBuildPins=
quickBuildCounts=
skirmishMap=2PLAY1
skirmishHouse=0
skirmishAi=1
skirmishTech=7
skirmishCredits=5000
skirmishDifficulty=1
skirmishUnits=10
skirmishWorms=0
skirmishColour=0
customColour=0
skirmishCrates=0
playerName=Player
mpLastIp=
mpPort=47100
mpMode=0
mpRegion=
mpRelayOnly=0
mpOnlinePublic=1
mpRoomCode=
)");
}

TEST_F(SettingsFile, FirstStart) {
    // With no file in the folder, load chooses the enhanced look, unlike Settings(), whose preset
    // is original.
    Settings first = Settings::load();
    EXPECT_EQ(first.graphicsPreset, Preset::Enhanced);
    EXPECT_TRUE(first.hdrOutput);
    EXPECT_FALSE(first.firstRunArtPackAsked);

    ASSERT_TRUE(first.save());
    const std::string text = test::readText(file);
    for (const char* line :
         {"graphics=enhanced", "graphicsPreset=enhanced", "artPack=original", "terrain2d=faithful",
          "timeOfDay=cycle", "hdrOutput=on", "firstRunArtPackAsked=0"})
        EXPECT_THAT(text, HasSubstr("\n" + std::string(line) + "\n"));

    // Loading what the first start saved and saving it again must not alter the text, so the
    // choices made for a first start hold from then on.
    ASSERT_TRUE(Settings::load().save());
    EXPECT_EQ(test::readText(file), text);
}

// Every stored setting, away from its default, survives being written and read.
TEST_F(SettingsFile, EveryValueComesBack) {
    std::string text = textOf(Settings());
    // The search goes on behind the inserted text, so one call does not replace its own result.
    const auto change = [&](const std::string& from, const std::string& to) {
        for (std::size_t at = 0; (at = text.find(from, at)) != std::string::npos; at += to.size())
            text.replace(at, from.size(), to);
    };
    // The capital OFF marks lines that were on. Without this step, the second change would also
    // turn the lines just switched off back on, and no line would end up off.
    change("=on\n", "=OFF\n");
    change("=off\n", "=on\n");
    change("=OFF\n", "=off\n");
    change("=auto\n", "=2\n");
    change("=original\n", "=modern\n");
    change("=\n", "=some text\n");
    // Some of the substituted words may not be valid for their key and are corrected on loading.
    // The comparison therefore starts from the loaded state and not from the text.
    const Settings odd = loaded(text);
    ASSERT_TRUE(odd.save());
    EXPECT_EQ(textOf(Settings::load()), textOf(odd));
    // Guards the check above, which would also pass if loading ignored the file and returned the
    // defaults.
    EXPECT_NE(textOf(odd), textOf(Settings()));
}

TEST_F(SettingsFile, TwoProgramsKeepEachOthersChanges) {
    const Settings before = loaded(textOf(Settings()));
    // Both copies start from the same state. The second still holds the old preset and name, so
    // writing it whole would undo the first one's save; saveChanges must write just what differs
    // from before.
    Settings one = before, other = before;
    one.applyPreset(Preset::ThreeD);
    one.playerName = "Ada";
    other.musicVolume = 0.5f;
    ASSERT_TRUE(saveChanges(one, before) && saveChanges(other, before));
    // Adds the other copy's change, so that one now describes the expected mix of both.
    one.musicVolume = 0.5f;
    EXPECT_EQ(textOf(Settings::load()), textOf(one));

    std::filesystem::remove(file);
    // Comparing one with itself finds no change, yet the missing file has to be written with its
    // full content.
    ASSERT_TRUE(saveChanges(one, one));
    EXPECT_EQ(textOf(Settings::load()), textOf(one)) << "a file that is gone is written whole";
}

TEST_F(SettingsFile, ValuesAreBroughtIntoRange) {
    struct Case {
        const char* line;
        // A pointer to a member lets each row name the field it checks, which limits the table to
        // int settings.
        int Settings::* field;
        int expected;
    };
    // Each text is loaded with a UTF-8 byte order mark in front and a Windows line end behind, and
    // neither may spoil a key or value. Numbers are brought to an allowed value, such as msaa 3 to
    // 2 and port 80 to 1024, while unusable ones such as fpsLimit=x or a port too large for an int
    // give the default. The revision keys matter too: fpsLimit=0 without fpsLimitRev becomes -1. A
    // space before the equals sign makes the key unknown, so skirmishAi stays 1.
    for (const Case& c : std::initializer_list<Case>{
             {"fpsLimitRev=1\nfpsLimit=100", &Settings::fpsLimit, 60},
             {"fpsLimitRev=1\nfpsLimit=25", &Settings::fpsLimit, 0},
             {"fpsLimitRev=1\nfpsLimit=x", &Settings::fpsLimit, -1},
             {"fpsLimit=0", &Settings::fpsLimit, -1},
             {"msaa=3", &Settings::msaa, 2},
             {"aniso=8", &Settings::aniso, 4},
             {"aniso=", &Settings::aniso, 1},
             {"fullscreenScale=58", &Settings::fullscreenScale, 67},
             {"fullscreenScale=-4", &Settings::fullscreenScale, 50},
             {"mpPort=80", &Settings::mpPort, 1024},
             {"mpPort=99999999999", &Settings::mpPort, 47100},
             {"autoSave=7", &Settings::autoSave, 0},
             {"skirmishAi=3abc", &Settings::skirmishAi, 3},
             {"skirmishAi =3", &Settings::skirmishAi, 1},
             {"terrain2d=Faithful", &Settings::terrain2d, 2},
             {"buildingPlacement=drop-in\nbuildingPlacementRev=3", &Settings::buildingPlacement, 1},
             {"buildingPlacement=dropin\nbuildingPlacementRev=2", &Settings::buildingPlacement, 2},
             {"hq=1", &Settings::graphics, 1},
             {"hq=1\ngraphics=original", &Settings::graphics, 0},
             {"graphicsPreset=3d\ngraphics=3d\neffects=modern\nhealthBars=selected\nartPack=original\n"
              "terrain3d=designed",
              &Settings::terrain3d, 2},
         })
        EXPECT_EQ(loaded("\xEF\xBB\xBF" + std::string(c.line) + "\r\n").*c.field, c.expected) << c.line;

    const Settings s = loaded("cursorSize=125\ngpuDriver=x\nartPack=\nplayerName=\nmusicVolume=7\n"
                              "soundVolume=nan\nrussianTextFixes=0\ngameSpeed=150\n");
    // The four texts are checked joined together: two fall back to auto, the empty artPack to
    // upscaled, and the empty player name adds nothing because it is kept empty.
    EXPECT_EQ(s.cursorSize + s.gpuDriver + s.artPack + s.playerName, "autoautoupscaled");
    EXPECT_EQ(s.musicVolume, 1);
    // NaN compares false with both ends of a range, so clamping alone could let it through; the
    // default is used.
    EXPECT_EQ(s.soundVolume, 0.8f);
    EXPECT_EQ(s.gameSpeed, 100);
    // Tells a speed that was read from the file apart from the default.
    EXPECT_TRUE(s.gameSpeedStored);
}

TEST_F(SettingsFile, TextsCannotSetOtherKeys) {
    Settings s;
    // Written as it is, the line break would start a line of its own and switch cheats off. Each
    // of the three control characters becomes a space, which accounts for the two spaces at the
    // end of the loaded name.
    s.playerName = "Eve\ncheats=0\r\n";
    ASSERT_TRUE(s.save());
    EXPECT_TRUE(Settings::load().cheats);
    EXPECT_EQ(Settings::load().playerName, "Eve cheats=0  ");
}

TEST_F(SettingsFile, AFileThatCannotBeReadIsKept) {
    // A folder cannot be read as a file, not even by root.
    std::filesystem::create_directories(file);
    test::writeText(file / "inside", "old");
    // What cannot be read is moved aside with its content, so saving can put a regular file in its
    // place without destroying anything.
    ASSERT_TRUE(Settings::load().save());
    EXPECT_TRUE(std::filesystem::is_regular_file(file));
    EXPECT_EQ(test::readText(dir / "settings.ini.unreadable/inside"), "old");
}

// Menus, settings.ini and the command line all say what a row's values are called.
TEST(SettingRows, EachValueIsChosenByItsWordAndShownByALabel) {
    // The added line break lets the first row match like the others. A label is searched for
    // between a line break and a tab, so it must fill the first column and cannot match as part of
    // a longer text.
    std::string table =
        "\n" + test::readText(std::filesystem::path(CORVANE_SOURCE_DIR) / "src/render/text/ui_texts.tsv");
    const auto translated = [&](const char* label) {
        return table.contains("\n" + std::string(label) + "\t");
    };
    for (const SettingRow& row : settingRows()) {
        EXPECT_TRUE(!*row.label || translated(row.label)) << row.label;
        for (std::size_t place = 0; place < row.values.size(); ++place) {
            // Fresh objects for each place keep an earlier choice from hiding a failure. The
            // object read gets its value through the written word alone, which proves that write
            // and read agree.
            Settings chosen, read;
            row.choose(chosen, place);
            EXPECT_EQ(row.placeOf(chosen), place) << row.key;
            row.read(read, row.write(chosen));
            EXPECT_EQ(row.placeOf(read), place) << row.key;
            const std::string label = row.values[place].label;
            // Labels that begin with a digit need no translation; the empty check comes first, so
            // isdigit sees a real character.
            EXPECT_TRUE(label.empty() || std::isdigit(label[0]) || translated(label.c_str())) << label;
        }
    }
}

TEST(Presets, MatchUntilSomethingOfTheLookChanges) {
    for (const Preset preset : {Preset::Original, Preset::Enhanced, Preset::ThreeD, Preset::ThreeDClassic}) {
        Settings s;
        s.applyPreset(preset);
        EXPECT_TRUE(s.matchesPreset(preset));
        EXPECT_EQ(s.activePreset(), preset);
    }
    Settings s;
    s.applyPreset(Preset::ThreeD);
    // The active preset is worked out from the current values, so a single change that belongs to
    // the look makes it Custom.
    s.deviceProfile = "lite";
    EXPECT_EQ(s.activePreset(), Preset::Custom);
    s.applyPreset(Preset::ThreeD);
    EXPECT_FALSE(s.reimagined);
    // Custom has no values of its own to apply, so the stored preset stays ThreeD.
    s.applyPreset(Preset::Custom);
    EXPECT_EQ(s.graphicsPreset, Preset::ThreeD);
}

TEST(Presets, GameSpeed) {
    // The speed setting selects one of a few tick rates, and the pairs sit on both sides of the
    // steps: 78 still gives 20 ticks, 79 gives 25. Values below 0 get the slowest rate.
    for (const auto& [speed, ticks] : {std::pair(-5, 8),
                                       {7, 8},
                                       {8, 10},
                                       {23, 10},
                                       {24, 12},
                                       {75, 20},
                                       {78, 20},
                                       {79, 25},
                                       {94, 25},
                                       {95, 60}})
        EXPECT_EQ(Settings::gameTicksPerSecond(speed), ticks) << speed;
}

TEST(Presets, GameResolution) {
    struct Case {
        const char* value;
        int windowWidth, windowHeight, width, height;
    };
    // On auto, both window sizes are halved: 1920x1080 gives 960x540. A usable explicit size
    // ignores the window, as 800x600 does in a 300x200 one. Results do not fall below 640x400,
    // even for a window with a zero or negative side.
    for (const Case& c : {Case{"auto", 1280, 800, 640, 400},
                          {"auto", 1920, 1080, 960, 540},
                          {"800x600", 300, 200, 800, 600},
                          {"100x100", 1280, 800, 640, 400},
                          {"0x600", 1280, 800, 640, 400},
                          {"native", 500, 300, 640, 400},
                          {"auto", 0, -3, 640, 400}}) {
        int width = 0, height = 0;
        Settings::gameResolution(c.value, c.windowWidth, c.windowHeight, width, height);
        EXPECT_EQ(std::pair(width, height), std::pair(c.width, c.height)) << c.value << " " << c.windowWidth;
    }
}

TEST(Presets, UiScale) {
    EXPECT_EQ(Settings::uiScaleFor("150", 1, 1280), 1.5f);
    // The width holds the scale back: 300 percent would be 3, but 1000 / 400 allows 2.5. At a
    // width of 300 the scale still stays at 1, and 900 percent ends at 4 however wide the window
    // is.
    EXPECT_EQ(Settings::uiScaleFor("300", 1, 1000), 2.5f);
    EXPECT_EQ(Settings::uiScaleFor("100", 1, 300), 1);
    // Text that is not a number gives the second argument.
    EXPECT_EQ(Settings::uiScaleFor("x", 2, 4000), 2);
    EXPECT_EQ(Settings::uiScaleFor("900", 1, 4000), 4);
}

} // namespace
} // namespace vyr::platform
