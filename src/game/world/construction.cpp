/*
 * Builds a world in one of three ways: bare, from a mission, or as a skirmish, and answers a few
 * lookups in the templates. The constructors share one order: sides first, then computer players,
 * then the objects on the map if there is one, and the economy at the end. The skirmish
 * constructor steps in after the sides are set up, to replace the mission file's houses, credits
 * and tech levels with the chosen ones. The economy step works on the finished sides, clears their
 * production slots and, for worlds with a map, uncovers what the players can see.
 */
#include "formats/data/player_colours.h"
#include "game/world/world.h"

#include <algorithm>
#include <stdexcept>

namespace vyr::game {
namespace {

// Rules holds plain pointers to these, so they live at namespace scope, where they outlast any
// world built while the program runs.
const formats::Templates kNoTemplates{};
const formats::Vars kBuiltInRules{};
const RulesExt kBuiltInMissionRules{};

// Works on its own copy, so the caller's rules keep their null pointers.
Rules completed(Rules rules) {
    if (!rules.templates) rules.templates = &kNoTemplates;
    if (!rules.gameRules) rules.gameRules = &kBuiltInRules;
    if (!rules.missionRules) rules.missionRules = &kBuiltInMissionRules;
    return rules;
}

// Flyers outside the map and stored routes hold cells in 8 bits.
const formats::MapFile& checked(const formats::MapFile& map) {
    // A map of exactly kLargestMap cells a side still passes. The constructors call this while
    // initialising width, from which the size of cells is computed; width must therefore be
    // declared before cells in the class.
    if (map.width > kLargestMap || map.height > kLargestMap) {
        throw std::runtime_error("The map is too large to play on");
    }
    return map;
}

} // namespace

World::World(int mapWidth, int mapHeight, const Rules& gameData, int playedSide)
    : width(mapWidth), height(mapHeight),
      cells(static_cast<std::size_t>(mapWidth) * static_cast<std::size_t>(mapHeight)),
      rules(completed(gameData)), localSide(playedSide), particles(kParticles) {
    initSides(nullptr);
    aiInit(nullptr);
    initEconomy(false);
}

World::World(const formats::MapFile& map, const formats::MisFile& missionFile,
             const formats::TileAtr& tileAttributes, const TileData& tileData, const Rules& gameData,
             int playedSide, int playAs, int level)
    : difficulty(std::clamp(level, 0, 2)), width(checked(map).width), height(map.height),
      cells(static_cast<std::size_t>(width) * static_cast<std::size_t>(height)), rules(completed(gameData)),
      localSide(playedSide & 7), particles(kParticles) {
    initSides(&missionFile);
    aiInit(&missionFile);
    // A negative playAs means no change of side, and so does one that equals the local side after
    // masking, such as 9 for local side 1.
    if (playAs >= 0 && (playAs & 7) != localSide) {
        playAsSide = playAs & 7;
        setupPlayAs(missionFile);
    }
    loadMissionEvents(missionFile);
    spawnMapObjects(map, tileAttributes, tileData, nullptr);
    if (mission.enabled) extInitMap(map, tileAttributes);
    initEconomy(true);
    ticks = 0;
}

World::World(const formats::MapFile& map, const formats::MisFile& missionFile,
             const formats::TileAtr& tileAttributes, const TileData& tileData, const Rules& gameData,
             const SkirmishSetup& setup)
    : difficulty(setup.difficulty), skirmish(1), width(checked(map).width), height(map.height),
      cells(static_cast<std::size_t>(width) * static_cast<std::size_t>(height)), seed(setup.seed),
      rules(completed(gameData)), particles(kParticles), wormsEnabled(setup.worms != 0) {
    // Players beyond kSides are dropped. An empty list still counts as one human for the colours,
    // and the single house and colour in the setup then apply.
    const int players = static_cast<int>(std::min<std::size_t>(setup.players.size(), kSides));
    const int humans = std::max(players, 1);

    std::array<i32, kSides> colours;
    colours.fill(-1);
    // The first player in the list, if there is one, overwrites this colour. Sides left at -1 have
    // no colour chosen.
    colours[0] = setup.colour;
    for (int i = 0; i < players; ++i) {
        const SkirmishPlayer& player = setup.players[i];
        colours[i] = player.rgb ? formats::customColourOf(player.colour, player.rgb) : player.colour & 7;
    }
    if (players) {
        // The mask has one bit per player from side 0 up: three players give 7, which is sides 0,
        // 1 and 2.
        setHumanSides(static_cast<u8>((1 << players) - 1), false);
        // Has to be set before initSides, which copies it into poolsGrow and reserves the pools by
        // it.
        rules.poolsMayGrow = (setup.mpRules & mprule::PoolsGrow) != 0;
        setMpRules(setup.mpRules);
    }
    assignSkirmishColours(colours, humans);
    if (setup.crates == 1) crateTarget = vars().numberofcrates;

    initSides(&missionFile);
    // Has to follow initSides, which fills the same fields from the mission file. Computer players
    // start with 7000, 10500 or 14000 credits by difficulty, whatever the setup grants to humans.
    for (Side& side : sides) {
        side.techLevel = setup.techLevel;
        side.credits = isHuman(side.index) ? setup.credits
                       : difficulty == 1   ? 10500
                       : difficulty == 2   ? 14000
                                           : 7000;
        side.startCredits = side.credits;
    }
    sides[localSide].house = setup.house;
    for (int i = 0; i < players; ++i) sides[i].house = std::clamp(setup.players[i].house, 0, 2);
    if (players) applyTeams(setup, players);

    aiInit(&missionFile);
    missionTimer = missionFile.timer;
    spawnMapObjects(map, tileAttributes, tileData, &setup);
    initEconomy(true);
    ticks = 0;
}

void World::initSides(const formats::MisFile* missionFile) {
    poolsGrow = rules.poolsMayGrow;
    for (int i = 0; i < kSides; ++i) {
        Side& side = sides[i];
        side.index = i;
        side.initPool();
        if (poolsGrow == 1) side.reservePool(kPoolLimit);
        side.primary.fill(kNoSlot);
        side.previousPowerPercent = 0xffff;
        if (missionFile) {
            side.house = missionFile->house[i];
            side.credits = side.startCredits = missionFile->credits[i];
            side.techLevel = missionFile->techLevel[i];
            for (int j = 0; j < kSides; ++j) alliance[i][j] = missionFile->alliance[i][j];
        } else {
            // Without a mission each side takes its own index as its house, and its alliance entry
            // is 0 towards itself and 1 towards the others.
            side.house = i;
            for (int j = 0; j < kSides; ++j) alliance[i][j] = i != j;
        }
    }
}

void World::initEconomy(bool reveal) {
    for (Side& side : sides) {
        updateIcons(side.index);
        // So the first tick announces nothing.
        side.announcedBuildingCount = side.buildableBuildings.size();
        side.announcedUnitCount = side.buildableUnits.size();
        side.buildingSlot = side.upgradeSlot = {};
        side.unitSlots.fill({});
    }
    // A loop of its own, so that the slots of all sides have been cleared before the first
    // computer player is activated.
    for (int i = 0; i < kSides; ++i) {
        if (aiActive(i)) aiActivate(i);
    }
    if (reveal) {
        revealTilesSeenByBuildingsAndUnits(localSide);
        for (int i = 0; i < kSides; ++i) {
            // The shift binds tighter than the mask: a humanMask of 5 picks sides 0 and 2.
            if (mpRules && i != localSide && (humanMask >> i & 1)) revealTilesSeenByBuildingsAndUnits(i);
        }
        for (Side& side : sides) initStarport(side);
    }
    evaluateAllExists();
}

int World::unitTypeCount() const {
    return templates().unitCount();
}
int World::buildingTypeCount() const {
    return templates().buildingCount();
}

bool World::ownsBuildingOfClass(int side, int buildingClass) const {
    for (const Building& building : liveBuildings(sides[side & 7])) {
        // Dead buildings can still turn up in this walk, so they are passed over.
        if (building.state != UnitState::Dead && classOf(building) == buildingClass) return true;
    }
    return false;
}

int World::unitFor(int id, int house) const {
    if (id < 0 || id >= kUnitTypes || house < 0 || house >= kSides) return -1;
    return templates().lookup[id][house];
}

// Buildings follow the units in the same lookup table, so id 3 is read from row kUnitTypes + 3. An
// id or house out of range gives -1 instead of reading past the table.
int World::buildingFor(int id, int house) const {
    if (id < 0 || id >= kBuildingTypes || house < 0 || house >= kSides) return -1;
    return templates().lookup[kUnitTypes + id][house];
}

} // namespace vyr::game
