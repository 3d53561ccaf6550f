// The service on the sample game: pictures from the hidden game, from the disk and from a shipped set.
#include "platform/previews/graphics_previews.h"

#include "formats/data/fonts.h"
#include "platform/data/game_text.h"
#include "render/thread_time.h"
#include "support/temp_dir.h"
#include "support/test_screen.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <thread>

using namespace vyr;
using namespace vyr::platform;
namespace fs = std::filesystem;

namespace {

constexpr const char* kData = CORVANE_SAMPLE_DIR "/data";

class GraphicsPreviewsTest : public testing::Test {
protected:
    GraphicsPreviewsTest() {
        setenv("VYR_SHIPPED_PREVIEWS", "-", 1);
        // As the program does with a driver that draws in software: else it runs out of memory maps.
        render::uploadsOneByOne() = static_cast<SDL_GPUDevice*>(SDL_GetPointerProperty(
            SDL_GetRendererProperties(screen.renderer), SDL_PROP_RENDERER_GPU_DEVICE_POINTER, nullptr));
    }
    ~GraphicsPreviewsTest() override {
        render::uploadsOneByOne() = nullptr;
        unsetenv("VYR_SHIPPED_PREVIEWS");
    }

    void use(const std::string& data = kData) {
        previews.setData(data, "en", (dir / "kept").string(), "en");
        // The player's own command line comes first: what it imported from may be gone by now.
        previews.painterArguments = {
            "--install-from", dir / "ejected.iso", "--user-dir", dir / "user", "--data", data};
    }
    long kept() const {
        std::error_code none;
        return std::distance(fs::directory_iterator(dir / "kept", none), fs::directory_iterator());
    }
    // As the menu does, until there is a picture.
    GraphicsPreviews::Picture wait(const Settings& settings, PreviewShot shot) {
        GraphicsPreviews::Picture picture;
        for (int i = 0; i < 12'000; ++i) {
            const std::uint64_t before = render::threadTimeNs();
            previews.work();
            picture = previews.picture(settings, shot);
            longestStep = std::max(longestStep, render::threadTimeNs() - before);
            if (!picture.rendering) return picture;
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        }
        return picture;
    }

    test::TempDir dir;
    test::TestScreen screen{1280, 800, test::TestScreen::Gpu};
    formats::Font font = loadGameFont(kData, false);
    render::TextRenderer text{screen.renderer, font};
    GraphicsPreviews previews{screen.renderer, text};
    std::uint64_t longestStep = 0; // of the menu's own time
    Settings user;
};

TEST_F(GraphicsPreviewsTest, ThePictureIsDrawnBesideTheMenuAndKeptOnDisk) {
    use();
    screen.clear(0xff123456);
    EXPECT_TRUE(previews.picture(user, PreviewShot::Overview).rendering);
    const GraphicsPreviews::Picture drawn = wait(user, PreviewShot::Overview);
    ASSERT_TRUE(drawn.texture);
    EXPECT_EQ(drawn.width, 640);
    EXPECT_EQ(drawn.height, 400);
    EXPECT_EQ(screen.count(0xff123456), 1280 * 800); // the menu's own picture is as it was
    EXPECT_EQ(kept(), 1);

    use(std::string(kData) + "/"); // another folder: nothing that was drawn for the old one counts
    EXPECT_TRUE(previews.picture(user, PreviewShot::Overview).rendering);
    use();
    EXPECT_TRUE(previews.picture(user, PreviewShot::Overview).texture);

    // A menu that drew them itself would stutter.
    previews.synchronous = true;
    const std::uint64_t before = render::threadTimeNs();
    EXPECT_TRUE(previews.picture(user, PreviewShot::Base).texture);
    EXPECT_LT(longestStep, (render::threadTimeNs() - before) / 3);
}

TEST_F(GraphicsPreviewsTest, WithoutItsMapNoPictureComes) {
    use((dir / "nothing").string());
    EXPECT_TRUE(wait(user, PreviewShot::Base).unavailable);
    use("");
    EXPECT_TRUE(previews.picture(user, PreviewShot::Base).unavailable);
}

TEST_F(GraphicsPreviewsTest, KeysNameWhatShowsAndNothingElse) {
    use();
    user.graphics = Settings::kEnhancedLook;
    const auto same = [&](auto change) {
        Settings other = user;
        change(other);
        return previews.samePicture(user, other, PreviewShot::Battle);
    };
    EXPECT_FALSE(same([](Settings& s) { s.effects = 0; }));
    EXPECT_FALSE(same([](Settings& s) { s.infantryScale = 150; }));
    EXPECT_FALSE(same([](Settings& s) { s.graphics = Settings::kOriginalLook; }));
    EXPECT_TRUE(same([](Settings& s) { s.terrain3d = 0; })); // of the 3D look
    EXPECT_TRUE(same([](Settings& s) { s.naturalGrade = true; }));
    EXPECT_TRUE(same([](Settings& s) { s.musicVolume = 0; }));
    user.graphics = Settings::k3dLook;
    EXPECT_FALSE(same([](Settings& s) { s.naturalGrade = true; }));
    user.graphics = Settings::kOriginalLook;
    EXPECT_TRUE(same([](Settings& s) { s.effects = 0; }));
    user.language = "de"; // to draw a scene in another one would leave the menu in that
    EXPECT_EQ(previewComparison(user, PictureOption::TimeOfDay, 1).stepped.textLanguage(), "de");
    // Files are found by these on every machine.
    EXPECT_EQ(previewFileName("abc"), "preview-e16801510db89efd.png");
}

TEST_F(GraphicsPreviewsTest, TheShippedSetIsFoundAgain) {
    const std::string set = (dir / "set").string();
    fs::create_directories(set);
    for (const char* name : {"preview-0123456789abcdef.png", "preview-mine.png", "notes.txt"})
        std::ofstream(dir / "set" / name) << "x";
    use();
    ASSERT_EQ(previews.renderShippedSet(set, user, 3), 0);              // all of them take minutes
    EXPECT_FALSE(fs::exists(dir / "set/preview-0123456789abcdef.png")); // of an older set
    EXPECT_TRUE(fs::exists(dir / "set/preview-mine.png"));
    EXPECT_TRUE(fs::exists(dir / "set/notes.txt"));
    EXPECT_EQ(kept(), 0);

    setenv("VYR_SHIPPED_PREVIEWS", set.c_str(), 1);
    GraphicsPreviews later(screen.renderer, text);
    later.setData(kData, "fr", "", "fr");
    const Comparison look = previewComparison(user, PictureOption::GraphicsMode, 1);
    // Nothing is drawn here: work() is never called.
    GraphicsPreviews::Picture shown;
    for (int i = 0; i < 12'000 && !shown.texture; ++i) {
        shown = later.picture(look.now, PreviewShot::Overview);
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    EXPECT_TRUE(shown.texture);
}

} // namespace
