/*
 * Writes the whole sample game below one root folder: pictures, sounds, music, films, maps, rules
 * and texts. writeSampleGame collects the work as independent jobs and runs them together, then
 * does the steps that need the finished files. The helpers before it build the parts that need
 * some assembly of their own, namely the tile and interface pictures, the sound files, the
 * skirmish mission and the list of maps.
 */
#include "sampledata/sample_game.h"

#include "formats/text/languages.h"
#include "sampledata/battlefields.h"
#include "sampledata/campaign.h"
#include "sampledata/clutter.h"
#include "sampledata/community.h"
#include "sampledata/films.h"
#include "sampledata/languages.h"
#include "sampledata/mission_file.h"
#include "sampledata/models.h"
#include "sampledata/music.h"
#include "sampledata/pages.h"
#include "sampledata/parallel.h"
#include "sampledata/picture_pack.h"
#include "sampledata/proving_grounds.h"
#include "sampledata/rules_files.h"
#include "sampledata/sounds.h"
#include "sampledata/sprite_archive.h"
#include "sampledata/texts.h"
#include "sampledata/writers/audio_writer.h"
#include "sampledata/writers/bytes_writer.h"
#include "sampledata/writers/font_writer.h"
#include "sampledata/writers/r16_writer.h"

#include <algorithm>
#include <functional>
#include <string>

namespace sampledata {

namespace {

void writePictures(const std::filesystem::path& data) {
    constexpr std::pair<std::string_view, TileSet> kTileSets[] = {{"BLOXBASE.R16", TileSet::Base},
                                                                  {"BLOXTREE.R16", TileSet::Tree},
                                                                  {"BLOXWAST.R16", TileSet::Waste},
                                                                  {"BLOXBGBS.R16", TileSet::Default}};
    for (const auto& [name, set] : kTileSets) {
        std::vector<Frame> tiles = groundTiles(set);
        // Replaces whatever groundTiles drew first, so each set must hold at least one frame. The
        // winter tiles below are written as they come.
        tiles[0] = {32, 32, 0, 0, std::vector<std::uint8_t>(32 * 32, 128), {}}; // exactly the middle grey
        writeFile(data / name, r16Bytes(tiles));
    }
    writeIndexedTiles(data, "BLOXXMAS.R8", groundTiles(TileSet::Winter));
    writeFile(data / "UI_ENG.R16",
              r16Bytes(interfaceFrames(), spritePalette(), vyr::formats::R16Layout::Grouped));
    writeFile(data / "MOUSE.R16", r16Bytes(cursorFrames(), spritePalette()));
    ByteWriter backdrop;
    for (const std::uint16_t pixel : interfaceBackdrop().rgb555) backdrop.u16(pixel);
    writeFile(data / "UIBB.R16", backdrop.bytes);
    writeFonts(data, vyr::formats::lang::kWestern);
}

void writeSounds(const std::filesystem::path& data) {
    constexpr int kRate = 22050;
    // One sound lies beside the archive, behind a silent file that players of older versions have.
    constexpr std::string_view kLoose = "S_STEALTHDOWN";
    Texts table;
    std::vector<std::pair<std::string, std::vector<std::uint8_t>>> files;
    for (const SoundRow& row : soundRows()) {
        // Stands before the branch, so the loose sound is listed in the table too, although the
        // archive leaves it out.
        table.emplace_back(row.name, row.name);
        const std::vector<std::int16_t> samples = synthesise(row, kRate);
        if (row.name != kLoose) {
            files.emplace_back(row.name + ".wav", wavFile(samples, kRate));
            continue;
        }
        // A thousand zero samples, about 45 milliseconds of silence. The real sound goes under the
        // same name into the other folder.
        writeFile(data / "GAMESFX" / (row.name + ".AUD"), audFile(std::vector<std::int16_t>(1000), kRate));
        writeFile(data / "GAMESFXEng" / (row.name + ".AUD"), audFile(samples, kRate));
    }
    writeFile(data / "UI_DATA" / "samples.uib", uibFile(table));
    writeFile(data / "GAMESFX" / "SOUND.RS", soundArchive(files));
}

// The mission that every skirmish starts from: what the computer players are like, and the ground.
MissionFile skirmish() {
    MissionFile mission;
    for (MissionSide& side : mission.sides) {
        side.mind.wake();
        side.mind.buildsWholeBase();
        side.mind.attacks(6600, 3000, 75);
        // Comes after the calls above so that its 0 is the value that stays.
        side.mind.byte(1, 0); // the game wakes those that play
    }
    return mission;
}

// One line per battlefield, name=title, below a single section heading and with CR LF line ends.
std::string mapList() {
    std::string list = "[maps]\r\n";
    for (const BattlefieldRow& row : battlefieldRows())
        list.append(row.name).append("=").append(titleOf(row)).append("\r\n");
    return list;
}

} // namespace

void writeSampleGame(const std::filesystem::path& root) {
    const std::filesystem::path data = root / "data", maps = data / "maps";
    // Each job writes files of its own; the slowest ones first.
    std::vector<std::function<void()>> jobs;
    // The captures are copies, so a job does not depend on the paths of this function.
    jobs.emplace_back([=] { writeFile(data / "DATA.R16", spriteArchive()); });
    for (const TrackRow& track : trackRows())
        jobs.emplace_back([&track, file = data / "Music" / (std::string(track.file) + ".AUD")] {
            writeFile(file, audFile(compose(track), kMusicRate));
        });
    jobs.emplace_back([=] { writeSounds(data); });
    for (const FilmRow& film : filmRows())
        jobs.emplace_back([&film, file = root / "Movies" / (film.file + ".vqa")] {
            writeFile(file, vqaFile(makeFilm(film)));
        });
    jobs.emplace_back([=] { writePictures(data); });
    jobs.emplace_back([=] { writeCampaign(data / "Missions"); });
    jobs.emplace_back([=] { writePages(data); });
    jobs.emplace_back([=] { writeModelPack(root / "artpacks" / "sample3d"); });
    jobs.emplace_back([=] { writeClutterPack(root / "artpacks" / "ground-clutter" / "clutter"); });
    jobs.emplace_back([=] { writeBattlefields(maps); });
    jobs.emplace_back([=] { writeProvingGrounds(maps); });
    // Small files that share one job. Both missions get the same content, built anew for each.
    jobs.emplace_back([=] {
        writeRules(data / "bin");
        writeFile(maps / "_SPAWN.MIS", skirmish().bytes());
        writeFile(maps / "_PRAC.MIS", skirmish().bytes());
        writeFile(maps / "MultiplayerMaps.ini", mapList());
        writeFile(data / "UI_DATA" / "Text.UIB", uibFile(gameTexts()));
        // The older game's own settings, which the program takes over once.
        writeFile(root / "torvana.ini", "GameSpeed=75\r\nScrollRate=20\r\n");
    });
    // Jobs may finish in any order, so none may read what another writes. The steps below count on
    // this call returning only when the files are complete.
    runAll(jobs);
    writePicturePack(root / "artpacks" / "sample");
    // These copy files written above.
    writeLanguages(root);
    writeCommunityMissions(root);
}

} // namespace sampledata
