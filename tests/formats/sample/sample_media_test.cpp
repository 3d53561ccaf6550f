// What the sample game shows and plays: every page, sound and film of it is whole.
#include "formats/data/files.h"
#include "formats/data/sound_file.h"
#include "formats/data/string_table.h"
#include "formats/data/ui_pages.h"
#include "formats/data/vqa.h"
#include "formats/text/text_tools.h"

#include <algorithm>
#include <filesystem>
#include <gtest/gtest.h>
#include <set>
#include <string>
#include <utility>

namespace {

namespace fs = std::filesystem;
namespace formats = vyr::formats;

const fs::path kRoot = CORVANE_SAMPLE_DIR;
const fs::path kData = kRoot / "data";

// Searches subfolders too. The extension must be given in lower case with its dot, as the file's
// own is lowered before comparing. The order of the result is whatever the file system gives.
std::vector<fs::path> filesOf(const fs::path& folder, std::string_view extension) {
    std::vector<fs::path> files;
    for (const auto& entry : fs::recursive_directory_iterator(folder))
        if (formats::lowerCase(entry.path().extension().string()) == extension) files.push_back(entry.path());
    return files;
}

// One sample beyond 1000 either way is enough, out of a range of 32767; an empty clip counts as
// silent. Samples are widened to int, so -32768 has an absolute value too.
bool heard(const std::vector<std::int16_t>& samples) {
    return std::ranges::any_of(samples, [](int sample) { return std::abs(sample) > 1000; });
}

TEST(SampleMedia, MenusNamePagesThatCanBeRead) {
    std::set<std::string> pages;
    for (const fs::path& file : filesOf(kData, ".uil")) {
        EXPECT_FALSE(formats::loadUil(file.string()).widgets.empty()) << file;
        // Pages are kept by lowered stem, because menus name them without extension and in any
        // case.
        pages.insert(formats::lowerCase(file.stem().string()));
    }
    const auto menus = formats::parseMenus(formats::readFile((kData / "UI_DATA/menus.uib").string()));
    EXPECT_GT(menus.size(), 50u);
    for (const auto& [menu, file] : menus) EXPECT_TRUE(pages.contains(formats::lowerCase(file))) << menu;
}

TEST(SampleMedia, DialogsCutNoButtonOfTheMenuBelow) {
    const auto menus = formats::parseMenus(formats::readFile((kData / "UI_DATA/menus.uib").string()));
    // Finds a menu's page by the same lowered stem. A page with no file comes back without
    // widgets, which the ASSERT below turns into a failure instead of a loop over nothing.
    const auto page = [&](const char* name) {
        const std::string file = formats::lowerCase(menus.at(name));
        for (const fs::path& path : filesOf(kData, ".uil"))
            if (formats::lowerCase(path.stem().string()) == file) return formats::loadUil(path.string());
        return formats::UilPage{};
    };
    // Pairs of a dialog and the menu it is shown over; a dialog may stand here more than once, as
    // NO_SAVED_GAMES does.
    constexpr std::pair<const char*, const char*> kShownOver[] = {
        {"CONFIRMABORT", "INGAME"},      {"REALLY_RESTART", "INGAME"},  {"NO_SAVED_GAMES", "INGAME"},
        {"NO_SAVED_GAMES", "MAINMENU"},  {"CONFIRM_OVERWRITE", "SAVE"}, {"SAVE_DESC", "SAVE"},
        {"CONFIRM_DELETE", "DELETEGAME"}};
    for (const auto& [dialog, below] : kShownOver) {
        const formats::UilPage over = page(dialog), menu = page(below);
        const formats::UilWidget* frame = over.find("frame");
        // Checked before the loop because the frame pointer is read there, and a menu without
        // widgets would pass with nothing compared.
        ASSERT_TRUE(frame && !menu.widgets.empty()) << dialog;
        for (const formats::UilWidget& button : menu.widgets) {
            if (button.kind != "BUTTON") continue;
            // A button must lie wholly within the dialog's frame, edges included. With a frame at
            // x 80 and 100 wide, a button at x 100 and 50 wide ends at 150, within 180; one at x
            // 140 ends at 190 and fails.
            EXPECT_TRUE(button.x >= frame->x && button.x + button.width <= frame->x + frame->width &&
                        button.y >= frame->y && button.y + button.height <= frame->y + frame->height)
                << dialog << " over " << button.name;
        }
    }
}

TEST(SampleMedia, SoundsAreHeard) {
    const auto bank = formats::SoundArchive::load((kData / "GAMESFX/SOUND.RS").string());
    EXPECT_GT(bank.entries.size(), 100u);
    for (const auto& [name, entry] : bank.entries) {
        const formats::AudClip clip = bank.clip(name);
        EXPECT_TRUE(heard(clip.samples)) << name;
        // The limit grows with the clip's own rate: at 22050 samples a second a clip must hold
        // fewer than 110250, which is five seconds for a single channel.
        EXPECT_LT(clip.samples.size(), clip.rate * 5) << name;
    }
    for (const fs::path& file : filesOf(kData / "Music", ".aud"))
        EXPECT_TRUE(heard(formats::loadAud(file.string()).samples)) << file;
}

TEST(SampleMedia, FilmsPlayToTheEnd) {
    const std::vector<fs::path> films = filesOf(kRoot, ".vqa");
    EXPECT_GT(films.size(), 40u);
    for (const fs::path& file : films) {
        SCOPED_TRACE(file);
        formats::VqaDecoder film;
        ASSERT_TRUE(film.open(file.string())) << film.error;
        std::size_t samples = 0;
        // Whole pictures are the keys, so a picture shown twice is counted once and the set ends
        // up smaller than the frame count.
        std::set<std::vector<std::uint32_t>> pictures;
        while (film.nextFrame()) {
            samples += film.takeAudio().size();
            pictures.insert(film.pixels);
        }
        // The loop stops on a false nextFrame, which does not say why it stopped; the error text
        // and the number of frames read tell a finished film from a broken one.
        EXPECT_EQ(film.error, "");
        EXPECT_EQ(film.framesRead, film.frameCount);
        EXPECT_EQ(pictures.size(), film.frameCount) << "each shows its own number";
        // A film with no sample rate has no sound to measure, and the division below would have
        // zero under it.
        if (film.sampleRate != 0) {
            // Samples of all channels are counted together, so 44100 of them in two channels at
            // 22050 make one second.
            const double heardSeconds = static_cast<double>(samples) / film.channels / film.sampleRate;
            EXPECT_GT(heardSeconds, 0.9);
            // Sound may outlast the pictures by less than 0.2 seconds: 15 frames at 15 a second
            // allow anything under 1.2.
            EXPECT_LT(heardSeconds, static_cast<double>(film.frameCount) / film.fps + 0.2);
        }
    }
}

} // namespace
