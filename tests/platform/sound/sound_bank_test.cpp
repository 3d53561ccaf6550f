/*
 * Builds small game folders in a temporary directory and checks which sound a SoundBank finds for
 * a name. A folder holds a table that maps sound names to file names, an archive with WAV files
 * and loose AUD files in language folders. A bank takes in its folder when it is made, and
 * setOverlay puts a mission's folder on top. Since the sources hold sounds of different lengths,
 * the length of the returned clip tells which source won. The last tests play a line through the
 * sound system and read voices from a PS1 disc image.
 */
#include "platform/sound/sound_bank.h"

#include "platform/data/language.h"
#include "platform/sound/channel_output.h"
#include "platform/sound/recording.h"
#include "sampledata/texts.h"
#include "sampledata/writers/audio_writer.h"
#include "sampledata/writers/bytes_writer.h"
#include "support/ps1_maker.h"
#include "support/temp_dir.h"

#include <gtest/gtest.h>

#include <algorithm>

using namespace vyr;
using platform::SoundBank;

namespace {

constexpr int kRate = 22050;

// Sounds tell each other apart by their length.
std::vector<std::int16_t> noise(int length) {
    // Well away from zero, so that these sounds differ from the silent ones that a test makes with
    // zero samples.
    return std::vector<std::int16_t>(static_cast<std::size_t>(length), 5000);
}

class SoundBankTest : public testing::Test {
protected:
    // The place of a row in the table becomes the sound's id, so the order of the rows matters to
    // the tests that check ids.
    void writeTable(const std::string& folder, const std::vector<std::pair<std::string, std::string>>& rows) {
        sampledata::writeFile(root / folder / "UI_Data" / "SAMPLES.uib", sampledata::uibFile(rows));
    }
    // Takes names without an ending, as the tables give them, and adds ".WAV" itself. The number
    // is the length in samples.
    void writeArchive(const std::string& folder, const std::vector<std::pair<std::string, int>>& sounds) {
        std::vector<std::pair<std::string, std::vector<std::uint8_t>>> files;
        for (const auto& [name, length] : sounds)
            files.emplace_back(name + ".WAV", sampledata::wavFile(noise(length), kRate));
        sampledata::writeFile(root / folder / "GAMESFX" / "sound.rs", sampledata::soundArchive(files));
    }
    // The path starts at the temporary root and not at a game folder, so a test can also put a
    // sound outside the sound folders.
    void writeAud(const std::string& path, const std::vector<std::int16_t>& samples) {
        sampledata::writeFile(root / path, sampledata::audFile(samples, kRate));
    }
    // Gives -1 both for a name that no table knows, whose id is already -1, and for a known name
    // without a usable file. An empty clip would give 0.
    static int lengthOf(SoundBank& bank, const std::string& name) {
        const formats::AudClip* clip = bank.clip(bank.idOf(name));
        return clip ? static_cast<int>(clip->samples.size()) : -1;
    }

    // Must stay above the two paths below, which are built from it: members are initialized in the
    // order of their declaration.
    test::TempDir root;
    std::string dataDir = (root / "data").string(), mission = (root / "mission").string();
};

} // namespace

TEST_F(SoundBankTest, LooksForSoundsInTheirOrder) {
    // Ids follow the rows: BUTTON 0, HUM 1, LOST 2, QUIET 3, READY 4. So 5 is the first id past
    // the end.
    writeTable(
        "data",
        {{"BUTTON", "click"}, {"HUM", "hum"}, {"LOST", "lost"}, {"QUIET", "quiet"}, {"READY", "ready"}});
    // Spelled "Click" here and "click" in the table, so the case of a file name must not matter.
    // The loose file of 110 samples has to lose against this one of 100.
    writeArchive("data", {{"Click", 100}});
    writeAud("data/GAMESFX/click.aud", noise(110));
    writeAud("data/GAMESFX/Hum.AUD", std::vector<std::int16_t>(120)); // holds a place
    writeAud("data/GAMESFXEng/hum.aud", noise(130));
    // Silent too, but nothing better exists for this name, so the bank must still return its 140
    // samples.
    writeAud("data/GAMESFXEng/quiet.aud", std::vector<std::int16_t>(140));
    writeAud("data/GAMESFX/ready.aud", noise(150)); // in another language
    writeAud("data/GAMESFXEng/ready.aud", noise(160));
    // The language is set for the whole program and not per bank, so it has to be in place before
    // the bank is made.
    platform::applyLanguage({}, dataDir);
    SoundBank bank(dataDir);
    EXPECT_EQ(bank.idOf("HUM"), 1);
    // Unlike file names, the names of sounds are compared with their case.
    EXPECT_EQ(bank.idOf("hum"), -1);
    EXPECT_EQ(bank.nameOf(1), "HUM");
    EXPECT_EQ(bank.nameOf(5), "");
    EXPECT_EQ(bank.clip(-1), nullptr);
    EXPECT_EQ(lengthOf(bank, "BUTTON"), 100);
    EXPECT_EQ(lengthOf(bank, "HUM"), 130);
    EXPECT_EQ(lengthOf(bank, "QUIET"), 140);
    EXPECT_EQ(lengthOf(bank, "READY"), 160);
    EXPECT_EQ(lengthOf(bank, "LOST"), -1);
    // A sound from the archive names just the archive, a loose one its full path, and one that was
    // not found nothing.
    EXPECT_EQ(bank.sourceOf("BUTTON"), "SOUND.RS");
    EXPECT_EQ(bank.sourceOf("HUM"), dataDir + "/GAMESFXEng/hum.aud");
    EXPECT_EQ(bank.sourceOf("LOST"), "");
}

TEST_F(SoundBankTest, TranslatedLinesReplaceTheGamesOwnAndNothingElse) {
    writeTable("data", {{"BUTTON", "click"}, {"READY", "ready"}, {"GUARD", "guard"}});
    writeArchive("data", {{"click", 100}, {"ready", 101}, {"guard", 102}});
    // The helper writes into a folder called GAMESFX, so the archive is made under "french" and
    // then moved to the French folder, which has to exist before the rename.
    writeArchive("french", {{"ready", 201}});
    std::filesystem::create_directories(root / "data/GAMESFXFre");
    std::filesystem::rename(root / "french/GAMESFX/sound.rs", root / "data/GAMESFXFre/sound.rs");
    writeAud("data/GAMESFXFre/guard.aud", noise(202));
    platform::Settings settings;
    settings.languageVoices = "fr";
    platform::applyLanguage(settings, dataDir);
    SoundBank bank(dataDir);
    // Set back before the questions are asked: the bank has to keep the voices that were chosen
    // when it was made.
    platform::applyLanguage({}, dataDir);
    // No French file exists for this one, so the game's own 100 samples remain.
    EXPECT_EQ(lengthOf(bank, "BUTTON"), 100);
    EXPECT_EQ(lengthOf(bank, "READY"), 201);
    EXPECT_EQ(lengthOf(bank, "GUARD"), 202);
}

TEST_F(SoundBankTest, AMissionBringsSoundsOfItsOwn) {
    writeTable("data", {{"BUTTON", "click"}, {"HUM", "hum"}});
    writeArchive("data", {{"click", 100}, {"hum", 101}});
    // HUM moves from row 1 to row 0 here, which shows that ids belong to the table in force and
    // must be looked up again after a change of overlay.
    writeTable("mission", {{"HUM", "hum"}, {"BUTTON", "click"}, {"NEW", "new"}});
    writeArchive("mission", {{"hum", 201}});
    writeAud("mission/GAMESFXEng/new.aud", noise(202));
    SoundBank bank(dataDir);
    // Asked before the mission is set, so that a clip kept from the game's folder would show up as
    // 101 instead of 201 below.
    EXPECT_EQ(lengthOf(bank, "HUM"), 101);
    // The result tells whether anything changed: the same folder a second time gives false.
    EXPECT_TRUE(bank.setOverlay(mission));
    EXPECT_FALSE(bank.setOverlay(mission));
    EXPECT_EQ(bank.idOf("HUM"), 0);
    EXPECT_EQ(lengthOf(bank, "HUM"), 201);
    // The mission's table names this sound but its folder has no file for it, so the search goes
    // on to the game's own archive.
    EXPECT_EQ(lengthOf(bank, "BUTTON"), 100);
    EXPECT_EQ(lengthOf(bank, "NEW"), 202);
    // An empty path takes the overlay away, and with it the ids and names that the mission added.
    EXPECT_TRUE(bank.setOverlay(""));
    EXPECT_EQ(lengthOf(bank, "HUM"), 101);
    EXPECT_EQ(bank.idOf("NEW"), -1);
}

// Missions are downloaded: their tables must not reach files beyond the sound folders.
TEST_F(SoundBankTest, TablesCannotNamePaths) {
    // Both files are well-formed sounds in places that the rows below point to, so -1 means that
    // the name was refused and not that the file was missing or damaged.
    writeAud("secret.aud", noise(50));
    writeAud("data/GAMESFX/sub/deep.aud", noise(50));
    // Four ways to name a path: an absolute one after an asterisk, one that climbs out of
    // data/GAMESFX to the root, and a subfolder with either kind of slash.
    writeTable("data", {{"A", "*" + (root / "secret.aud").string()},
                        {"B", "../../secret"},
                        {"C", "sub/deep"},
                        {"D", "sub\\deep"}});
    SoundBank bank(dataDir);
    for (const char* name : {"A", "B", "C", "D"}) EXPECT_EQ(lengthOf(bank, name), -1) << name;
}

TEST_F(SoundBankTest, DamagedFilesLeaveTheRestWhole) {
    writeTable("data", {{"BUTTON", "click"}, {"BAD", "bad"}});
    writeArchive("data", {{"click", 100}});
    test::writeText(root / "data/GAMESFX/bad.aud", "no sound");
    test::writeText(root / "mission/UI_DATA/samples.uib", "no table");
    SoundBank bank(dataDir);
    EXPECT_EQ(lengthOf(bank, "BAD"), -1);
    // A table that can't be read still counts as a change of overlay, and the game's own table
    // goes on answering.
    EXPECT_TRUE(bank.setOverlay(mission));
    EXPECT_EQ(lengthOf(bank, "BUTTON"), 100);
    // A folder that does not exist gives an empty bank, in which even id 0 has no name.
    SoundBank none((root / "nowhere").string());
    EXPECT_EQ(none.nameOf(0), "");
}

TEST_F(SoundBankTest, SpokenLinesComeWithTheProgram) {
    // The table has just this one row. E_HELLO and E_BYE must be found by their files in the
    // campaign's voice folder.
    writeTable("data", {{"E_OWN", "own"}});
    writeArchive("data", {{"own", 100}});
    writeAud("campaigns/emperor/voice/own.aud", noise(300));
    writeAud("campaigns/emperor/voice/Hello.aud", noise(301));
    writeAud("campaigns/emperor/voice/bye.aud", noise(302));
    writeAud("campaigns/emperor/voice/fr/hello.aud", noise(303));
    setenv("VYR_CAMPAIGNS_DIR", (root / "campaigns").c_str(), 1);
    platform::Settings settings;
    settings.languageVoices = "fr";
    platform::applyLanguage(settings, std::string(CORVANE_SAMPLE_DIR) + "/data");
    SoundBank bank(dataDir);
    platform::applyLanguage({}, std::string(CORVANE_SAMPLE_DIR) + "/data");
    // Taken away before the first question, so the bank must have learned where the voices are
    // when it was made.
    unsetenv("VYR_CAMPAIGNS_DIR");
    EXPECT_EQ(lengthOf(bank, "E_OWN"), 100); // the table wins
    // The French file of 303 samples goes before the common one of 301. "bye" has no French file
    // and keeps its 302.
    EXPECT_EQ(lengthOf(bank, "E_HELLO"), 303);
    EXPECT_EQ(lengthOf(bank, "E_BYE"), 302);
}

TEST_F(SoundBankTest, ChangesWhileItDecodes) {
    std::vector<std::pair<std::string, std::string>> table;
    std::vector<std::pair<std::string, int>> sounds;
    for (int i = 0; i < 200; ++i) {
        table.emplace_back("S" + std::to_string(i), "f" + std::to_string(i));
        // Lengths run from 1000 to 1199, so a clip that got mixed up with another during a change
        // would be noticed.
        sounds.emplace_back("f" + std::to_string(i), 1000 + i);
    }
    writeTable("data", table);
    writeArchive("data", sounds);
    // Backwards, S7 stands in row 199 - 7 = 192. The mission has no sounds of its own, so the
    // length stays 1007 under both tables.
    std::ranges::reverse(table);
    writeTable("mission", table);
    SoundBank bank(dataDir);
    bank.startPrefetch();
    for (int i = 0; i < 100; ++i) {
        // The first pass sets the empty overlay that is already in force, so the prefetch started
        // above goes on. From then on the folder changes in each pass and the prefetch starts
        // again, while the next line already asks for a clip.
        if (bank.setOverlay(i % 2 ? mission : "")) bank.startPrefetch();
        ASSERT_EQ(lengthOf(bank, "S7"), 1007);
        ASSERT_EQ(bank.idOf("S7"), i % 2 ? 192 : 7);
    }
}

TEST_F(SoundBankTest, IsHeardThroughTheSoundSystem) {
    test::Recording recording(0.2);
    SoundBank bank(std::string(CORVANE_SAMPLE_DIR) + "/data");
    platform::ChannelOutput output(&*recording.audio, &bank);
    game::SoundSystem sound;
    platform::classifySpeech(sound, bank);
    EXPECT_EQ(sound.moneyTick, bank.idOf("S_MONEYTICK"));
    EXPECT_EQ(sound.lineClass.at(bank.idOf("M_LOWPOWER")), game::SoundSystem::LineClass::Warning);
    EXPECT_EQ(sound.lineClass.at(bank.idOf("I_UNITREADY")), game::SoundSystem::LineClass::Announcement);

    sound.queueEx(output, bank.idOf("S_UNITREADY"), true, 0, 0, 1);
    // The queued line starts in an update, not when it is queued.
    sound.update(output, 100);
    EXPECT_TRUE(sound.speaking);
    EXPECT_EQ(output.sample(0), bank.idOf("S_UNITREADY"));
    // The updates have to go on while the sound plays, because it is an update that notices the
    // end of the line.
    EXPECT_TRUE(recording.runUntil([&] {
        sound.update(output, 100);
        return !sound.speaking;
    }));
    // The states above could be right without a sound, so the recorded samples are looked at too.
    EXPECT_TRUE(std::ranges::any_of(recording.heard(), [](const auto& frame) { return frame.left > 1000; }));

    // Without an audio device a started sound must not count as playing, or whoever waits for its
    // end would wait forever.
    platform::ChannelOutput silent(nullptr, &bank);
    silent.start(0, 0, 64, 100);
    EXPECT_FALSE(silent.busy(0));
}

TEST_F(SoundBankTest, SpeaksFromTheConsolesDisc) {
    // One block of the console's ADPCM: 2 bytes of header and 14 of data with two samples each,
    // which makes the 28 samples expected below.
    const std::string line = std::string{'\0', '\1'} + std::string(14, '\x11');
    // The 16 is the size of the line above in bytes, so the two have to change together.
    const std::string table = test::little(1, 4) + test::little(0, 4) + test::little(16, 4);
    test::writeText(root / "disc.bin", test::ps1DiscOf({{"svel.dat", table},
                                                        {"svel00.snd", line},
                                                        {"mvel.dat", table},
                                                        {"mvel00.snd", line},
                                                        {"vyrtext.dat", "MOPBACKAP"}},
                                                       {{"X.STR", {}}}));
    writeTable("data", {{"HATTK", "VI_HATTK"}, {"GUARD", "VI_GUARD"}});
    writeArchive("data", {{"VI_HATTK", 100}, {"VI_GUARD", 101}});
    platform::Settings settings;
    settings.languageVoices = "ru-ps1";
    settings.ps1Image = (root / "disc.bin").string();
    platform::applyLanguage(settings, dataDir);
    SoundBank bank(dataDir);
    platform::applyLanguage({}, dataDir);
    // Both voice files on the disc hold the same line, so the length could not tell them apart and
    // the source is checked as well.
    EXPECT_EQ(bank.sourceOf("HATTK"), "ps1:mvel#0");
    EXPECT_EQ(lengthOf(bank, "HATTK"), 28);
    EXPECT_EQ(lengthOf(bank, "GUARD"), 101) << "the disc lacks it";
}
