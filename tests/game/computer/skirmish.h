// Whole games between computer players, on the maps and rules of the sample game.
#pragma once

#include "formats/data/map_file.h"
#include "formats/data/mis_file.h"
#include "formats/data/rules_tables.h"
#include "formats/data/templates.h"
#include "game/world/world.h"

#include <memory>
#include <string>

namespace testworld {

using namespace vyr::game;

// The macro has to be a string literal, since it is joined to "/data/" while compiling. The slash
// at the end is needed because file names are appended as they are.
inline const std::string kSampleData = CORVANE_SAMPLE_DIR "/data/";

// The rules as they lie in the sample game's files.
struct SampleRules {
    vyr::formats::Templates templates = vyr::formats::loadTemplates(kSampleData + "bin/Templates.bin");
    vyr::formats::SpeedTable speeds = vyr::formats::loadSpeed(kSampleData + "bin/SPEED.BIN");
    vyr::formats::ArmourTable armour = vyr::formats::loadArmour(kSampleData + "bin/ARMOUR.BIN");
    vyr::formats::Vars vars = vyr::formats::loadVars(kSampleData + "bin/VARS.BIN");
    vyr::formats::TechPos techPos = vyr::formats::loadTechPos(kSampleData + "bin/TECHPOS.BIN");
    vyr::formats::TileAtr attributes = vyr::formats::loadTileAtr(kSampleData + "bin/TILEATR1.BIN");
    TileData codes = vyr::formats::loadTileData(kSampleData + "bin/TILEDATA.BIN");
    vyr::formats::MisFile mission = vyr::formats::loadMis(kSampleData + "maps/_SPAWN.MIS");

    // The files are read at the first call and shared afterwards. Rules and SkirmishSetup hold
    // addresses inside this object, which as a static lasts until the program ends.
    static const SampleRules& get() {
        static const SampleRules shared;
        return shared;
    }
};

// Callers name the fields they set, and C++ accepts those only in the order of declaration, so
// reordering the fields can stop them compiling.
struct SkirmishOptions {
    std::string map = "2PLAY1.MAP";
    int sides = 2;
    u32 seed = 1;
    int difficulty = 1;
    bool modernArmy = true;
    bool modernMovement = false;
};

// Every side is played by the computer.
inline std::unique_ptr<World> computerSkirmish(const SkirmishOptions& options) {
    const SampleRules& data = SampleRules::get();
    const vyr::formats::MapFile map = vyr::formats::loadMap(kSampleData + "maps/" + options.map);
    SkirmishSetup setup;
    setup.techPositions = &data.techPos;
    // Side 0 is left out of this count, as it becomes a computer player only further down: eight
    // sides give 7 here.
    setup.aiPlayers = options.sides - 1;
    setup.techLevel = 9;
    setup.startingUnits = 6;
    setup.difficulty = options.difficulty;
    setup.seed = options.seed;
    const Rules rules{.templates = &data.templates,
                      .terrainSpeeds = &data.speeds,
                      .warheads = &data.armour,
                      .gameRules = &data.vars};
    auto world = std::make_unique<World>(map, data.mission, data.attributes, data.codes, rules, setup);
    world->modernAi = options.modernArmy;
    world->modernMovement = options.modernMovement;
    // Side 0 gets the same money as side 1, so side 1 must be in play. Its ai switch is set before
    // aiActivate is called.
    world->sides[0].credits = world->sides[1].credits;
    world->ai[0][1] = 1;
    world->aiActivate(0);
    return world;
}

} // namespace testworld
