// Players hold the sample game in folders whose names are written in many ways; their fingerprints must
// agree.
#include "formats/data/content.h"
#include "formats/data/files.h"
#include "support/temp_dir.h"

#include <gtest/gtest.h>

#include <cctype>
#include <random>

namespace vyr::formats {
namespace {

namespace fs = std::filesystem;

const std::string kSample = CORVANE_SAMPLE_DIR;

// The same files, with letters of their names in another case.
void linkRecased(const fs::path& from, const fs::path& to, std::minstd_rand& random) {
    fs::create_directories(to);
    for (const auto& entry : fs::directory_iterator(from)) {
        std::string name = entry.path().filename().string();
        // Every letter draws its own case from the generator, so one folder mixes upper and lower
        // case within a single name.
        for (char& letter : name)
            letter = static_cast<char>(random() % 2 ? std::toupper(letter) : std::tolower(letter));
        if (entry.is_directory()) {
            // The generator is passed by reference, so a subfolder goes on with the sequence
            // instead of repeating it.
            linkRecased(entry.path(), to / name, random);
        } else {
            // Files are linked and folders are made anew, since a linked folder would show its
            // contents under their old names. A link holds the path as given, so the sample folder
            // must be an absolute path to be found from the temporary one.
            fs::create_symlink(entry.path(), to / name);
        }
    }
}

TEST(SampleContent, IsTheSameHoweverNamesAreWritten) {
    const test::TempDir dir;
    // The fixed seed gives the same spellings on each run, as long as the folder is listed in the
    // same order.
    std::minstd_rand random(1);
    linkRecased(kSample, dir.path(), random);
    // The data folder was recased too, so its name has to be looked up.
    const std::string own = kSample + "/data", other = findFileNoCase(dir.path().string(), "data");
    EXPECT_EQ(rulesFingerprint(own), rulesFingerprint(other));
    for (const auto& entry : fs::directory_iterator(own + "/maps")) {
        const std::string name = entry.path().filename().string();
        if (!name.ends_with(".MAP")) continue;
        const ContentManifest content = skirmishContent(own, name, "");
        EXPECT_TRUE(content.loadable) << name;
        // Both sides get the name as the sample spells it; in the recased copy the file has to be
        // found regardless of case.
        EXPECT_EQ(content.fingerprint(), skirmishContent(other, name, "").fingerprint()) << name;
    }
    int missions = 0;
    for (const auto& entry : fs::directory_iterator(own + "/Missions")) {
        if (entry.path().extension() != ".MAP") continue;
        const std::string name = entry.path().filename().string();
        const ContentManifest content = missionContent(own, {}, name, "", "");
        // A mission need not be loadable by itself, but at least one must be, or the fingerprints
        // compared might all belong to content that failed to load.
        missions += content.loadable;
        EXPECT_EQ(content.fingerprint(), missionContent(other, {}, name, "", "").fingerprint()) << name;
    }
    EXPECT_GT(missions, 0);
}

} // namespace
} // namespace vyr::formats
