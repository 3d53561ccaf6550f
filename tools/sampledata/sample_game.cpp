#include "sampledata/sample_game.h"

#include "sampledata/battlefields.h"
#include "sampledata/campaign.h"
#include "sampledata/community.h"
#include "sampledata/languages.h"
#include "sampledata/mission_file.h"
#include "sampledata/rules_files.h"
#include "sampledata/sprite_archive.h"
#include "sampledata/texts.h"
#include "sampledata/writers/bytes_writer.h"
#include "sampledata/writers/font_writer.h"
#include "sampledata/writers/r16_writer.h"

#include <string>

namespace sampledata {

namespace {

void writePictures(const std::filesystem::path& data) {
    writeFile(data / "DATA.R16", spriteArchive());
    constexpr std::pair<std::string_view, TileSet> kTileSets[] = {{"BLOXBASE.R16", TileSet::Base},
                                                                  {"BLOXTREE.R16", TileSet::Tree},
                                                                  {"BLOXWAST.R16", TileSet::Waste},
                                                                  {"BLOXBGBS.R16", TileSet::Default}};
    for (const auto& [name, set] : kTileSets) writeFile(data / name, r16Bytes(groundTiles(set)));
    writeIndexedTiles(data, "BLOXXMAS.R8", groundTiles(TileSet::Winter));
    writeFile(data / "UI_ENG.R16",
              r16Bytes(interfaceFrames(), spritePalette(), vyr::formats::R16Layout::Grouped));
    writeFile(data / "MOUSE.R16", r16Bytes(cursorFrames(), spritePalette()));
    ByteWriter backdrop;
    for (const std::uint16_t pixel : interfaceBackdrop().rgb555) backdrop.u16(pixel);
    writeFile(data / "UIBB.R16", backdrop.bytes);
    writeFonts(data);
}

// The mission that every skirmish starts from: what the computer players are like, and the ground.
MissionFile skirmish() {
    MissionFile mission;
    for (MissionSide& side : mission.sides) {
        side.mind.wake();
        side.mind.buildsWholeBase();
        side.mind.attacks(6000, 2400, 55);
        side.mind.byte(1, 0); // the game wakes those that play
    }
    return mission;
}

std::string mapList() {
    std::string list = "[maps]\r\n";
    for (const BattlefieldRow& row : battlefieldRows())
        list.append(row.name).append("=").append(row.title).append("\r\n");
    return list;
}

} // namespace

void writeSampleGame(const std::filesystem::path& root) {
    const std::filesystem::path data = root / "data";
    writeRules(data / "bin");
    writePictures(data);
    writeBattlefields(data / "maps");
    writeFile(data / "maps" / "_SPAWN.MIS", skirmish().bytes());
    writeFile(data / "maps" / "_PRAC.MIS", skirmish().bytes());
    writeFile(data / "maps" / "MultiplayerMaps.ini", mapList());
    writeCampaign(data / "Missions");
    writeFile(data / "UI_DATA" / "Text.UIB", uibFile(gameTexts()));
    writeLanguages(root);
    writeCommunityMissions(root);
}

} // namespace sampledata
