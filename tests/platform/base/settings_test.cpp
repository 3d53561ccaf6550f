#include "platform/base/settings.h"

#include "support/temp_dir.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <sstream>

#include <stdlib.h>

namespace vyr::platform {
namespace {

using Preset = Settings::GraphicsPreset;
using testing::HasSubstr;

class SettingsFile : public testing::Test {
protected:
    SettingsFile() { setenv("VYR_PREF_DIR", dir.path().c_str(), 1); }
    ~SettingsFile() override { unsetenv("VYR_PREF_DIR"); }

    Settings loaded(const std::string& text) {
        test::writeText(file, text);
        return Settings::load();
    }

    test::TempDir dir;
    std::filesystem::path file = dir / "settings.ini";
};

std::string textOf(const Settings& settings) {
    std::ostringstream out;
    settings.write(out);
    return out.str();
}

TEST_F(SettingsFile, FirstStart) {
    Settings first = Settings::load();
    EXPECT_EQ(first.graphicsPreset, Preset::Enhanced);
    EXPECT_TRUE(first.hdrOutput);
    EXPECT_FALSE(first.firstRunArtPackAsked);

    ASSERT_TRUE(first.save());
    const std::string text = test::readText(file);
    EXPECT_EQ(std::ranges::count(text, '\n'), 144);
    EXPECT_TRUE(text.starts_with("# vyr-mac settings\ndataDir=\ngraphics=enhanced\ngraphicsPreset=enhanced\n"
                                 "artPack=original\n"));
    EXPECT_TRUE(text.ends_with("mpRoomCode=\n"));
    for (const char* line :
         {"terrain2d=faithful", "timeOfDay=cycle", "hdrOutput=on", "firstRunArtPackAsked=0",
          "musicVolume=0.35", "cyclePhase=0", "buildingPlacementRev=3"})
        EXPECT_THAT(text, HasSubstr("\n" + std::string(line) + "\n"));

    ASSERT_TRUE(Settings::load().save());
    EXPECT_EQ(test::readText(file), text);
}

// Every stored setting, away from its default, survives being written and read.
TEST_F(SettingsFile, EveryValueComesBack) {
    std::string text = textOf(Settings());
    const auto change = [&](const std::string& from, const std::string& to) {
        for (std::size_t at = 0; (at = text.find(from, at)) != std::string::npos; at += to.size())
            text.replace(at, from.size(), to);
    };
    change("=on\n", "=OFF\n");
    change("=off\n", "=on\n");
    change("=OFF\n", "=off\n");
    change("=auto\n", "=2\n");
    change("=original\n", "=modern\n");
    change("=\n", "=some text\n");
    const Settings odd = loaded(text);
    ASSERT_TRUE(odd.save());
    EXPECT_EQ(textOf(Settings::load()), textOf(odd));
    EXPECT_NE(textOf(odd), textOf(Settings()));
}

TEST_F(SettingsFile, ValuesAreBroughtIntoRange) {
    struct Case {
        const char* line;
        int Settings::* field;
        int expected;
    };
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
    EXPECT_EQ(s.cursorSize + s.gpuDriver + s.artPack + s.playerName, "autoautoupscaled");
    EXPECT_EQ(s.musicVolume, 1);
    EXPECT_EQ(s.soundVolume, 0.8f);
    EXPECT_EQ(s.gameSpeed, 100);
    EXPECT_TRUE(s.gameSpeedStored);
}

TEST_F(SettingsFile, TextsCannotSetOtherKeys) {
    Settings s;
    s.playerName = "Eve\ncheats=0\r\n";
    ASSERT_TRUE(s.save());
    EXPECT_TRUE(Settings::load().cheats);
    EXPECT_EQ(Settings::load().playerName, "Eve cheats=0  ");
}

TEST_F(SettingsFile, AFileThatCannotBeReadIsKept) {
    // A folder cannot be read as a file, not even by root.
    std::filesystem::create_directories(file);
    test::writeText(file / "inside", "old");
    ASSERT_TRUE(Settings::load().save());
    EXPECT_TRUE(std::filesystem::is_regular_file(file));
    EXPECT_EQ(test::readText(dir / "settings.ini.unreadable/inside"), "old");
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
    s.deviceProfile = "lite";
    EXPECT_EQ(s.activePreset(), Preset::Custom);
    s.applyPreset(Preset::ThreeD);
    EXPECT_FALSE(s.reimagined);
    s.applyPreset(Preset::Custom);
    EXPECT_EQ(s.graphicsPreset, Preset::ThreeD);
}

TEST(Presets, GameSpeed) {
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
    EXPECT_EQ(Settings::uiScaleFor("300", 1, 1000), 2.5f);
    EXPECT_EQ(Settings::uiScaleFor("100", 1, 300), 1);
    EXPECT_EQ(Settings::uiScaleFor("x", 2, 4000), 2);
    EXPECT_EQ(Settings::uiScaleFor("900", 1, 4000), 4);
}

} // namespace
} // namespace vyr::platform
