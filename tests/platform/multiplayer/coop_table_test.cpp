/*
 * Checks the table of co-op modes, a text in INI form with one section per mission, and the
 * pictures written along with it. One test reads the sample game, the other a folder whose only
 * map is damaged.
 */
#include "platform/multiplayer/coop_table.h"

#include "support/temp_dir.h"

#include <SDL3/SDL.h>
#include <gmock/gmock.h>

#include <algorithm>

namespace vyr::platform {
namespace {

using testing::HasSubstr;
using testing::StartsWith;

const std::string kData = CORVANE_SAMPLE_DIR "/data";

TEST(CoopTable, HasASectionForEachMissionAndAPictureOfIt) {
    const test::TempDir dir;
    const std::string table = coopTable(kData, (dir / "new folder").string());
    EXPECT_THAT(table, StartsWith("; Co-op modes per campaign mission"));
    // Counts section headings, as each begins with a bracket.
    EXPECT_EQ(std::ranges::count(table, '['), 54);
    EXPECT_THAT(table, HasSubstr("\n\n[M2V2]\nMissionSide=1\nMissionHouse=1\nModes=Shared\n"));
    SDL_Surface* picture = SDL_LoadPNG((dir / "new folder/V1V1.png").string().c_str());
    ASSERT_TRUE(picture) << SDL_GetError();
    EXPECT_EQ(picture->w, 4 * 64);
    SDL_DestroySurface(picture);
}

TEST(CoopTable, SaysWhatIsWrongWithADamagedMission) {
    const test::TempDir dir;
    test::writeText(dir / "maps/m3v1.map", "x");
    // The damaged mission keeps its section, which holds the error in place of the modes.
    EXPECT_THAT(coopTable(dir.path().string(), ""), HasSubstr("cell.\n\n[M3V1]\nError="));
    const CoopMissionInfo info = coopMissionInfo(dir.path().string(), "M3V1.MAP");
    EXPECT_FALSE(info.ok);
    EXPECT_FALSE(info.error.empty());
    EXPECT_EQ(info.missionSide, -1);
}

} // namespace
} // namespace vyr::platform
