// Every word and file name that must match the older game's files.
#pragma once

#include <array>
#include <string_view>
#include <utility>

namespace vyr::formats::names {

inline constexpr std::string_view kStealthUnit = "Stealth Raider";
inline constexpr std::string_view kGrenadier = "Grenadier";
// Names of buildings end in this when they train infantry.
inline constexpr std::string_view kBarracksEnding = " BARRACKS";

// How hard a shot shakes the vehicle whose name holds the word; the first that
// fits.
inline constexpr std::pair<std::string_view, float> kShotWeights[] = {
    {"SIEGE", 1.4f},  {"DEVASTATOR", 1.2f}, {"MISSILE", 0.45f}, {"DEVIATOR", 0.45f},
    {"SONIC", 0.35f}, {"TRIKE", 0.14f},     {"QUAD", 0.14f},    {"RAIDER", 0.14f}};

// What the names of buildings say about their lamps.
inline constexpr std::string_view kWindTrap = "WIND";
inline constexpr std::string_view kBarracks = "BARRACKS";
inline constexpr std::string_view kPalace = "PALACE";
inline constexpr std::string_view kResearch = "RESEARCH";
inline constexpr std::string_view kConstruction = "CONSTRUCTION";
inline constexpr std::string_view kFactory = "FACTORY";
inline constexpr std::string_view kTurret = "TURRET";
inline constexpr std::string_view kOutpost = "OUTPOST";
inline constexpr std::string_view kRefinery = "REFINERY";
inline constexpr std::string_view kStarport = "STAR";
inline constexpr std::string_view kRepairPad = "REPAIR";
inline constexpr std::string_view kSilo = "SILO";
// What the names of the emperor's buildings hold.
inline constexpr std::string_view kEmperor = "EMPEROR";
inline constexpr std::string_view kImperial = "IMPERIAL";
// Light vehicles, with small lamps.
inline constexpr std::string_view kLightVehicles[] = {"TRIKE", "QUAD", "RAIDER"};

// What vehicles without a 3D model press into the ground, by words in their
// names.
inline constexpr std::string_view kThreeWheelers[] = {"TRIKE", "RAIDER"};
inline constexpr std::string_view kFourWheeler = "QUAD";
inline constexpr std::string_view kWideWheelers[] = {"HARVESTER", "MCV"};
inline constexpr std::string_view kWideTracks = "DEVASTATOR";
// Models with a rule of their own, as their files are named.
inline constexpr const char* kHousedBarracksModel = "EMPEROR_BARRACKS";
inline constexpr std::string_view kWindTrapModel = "VELANTIS_WIND_TRAP";

// What the balance probe builds, in this order, and a unit it counts with a
// value of its own.
inline constexpr std::string_view kProbeOrder[] = {
    "WIND_TRAP",  "REFINERY",  "BARRACKS",      "WIND_TRAP",      "LIGHT_FACTORY",     "REFINERY",
    "OUTPOST",    "WIND_TRAP", "HEAVY_FACTORY", "WIND_TRAP",      "MEDIUM_GUN_TURRET", "MEDIUM_GUN_TURRET",
    "REPAIR_PAD", "WIND_TRAP", "STAR_PORT",     "RESEARCH_CENTRE"};
inline constexpr std::string_view kKhemratis = "KHEMRATIS";

// --- Folders
// -----------------------------------------------------------------------------------------------
inline constexpr const char* kGameFolder = "Torvana"; // of an installation; "data" lies in it
inline constexpr const char* kPublisherFolder = "Brannock";
inline constexpr const char* kMaps = "maps";
inline constexpr const char* kMissions = "Missions";
inline constexpr const char* kMovies = "Movies"; // beside the data folder
inline constexpr const char* kCustomCampaigns = "CustomCampaignData";
inline constexpr const char* kCampaignArt = "SplashArtData"; // in a custom campaign's folder, like these two
inline constexpr const char* kCampaignColours = "Colours";
inline constexpr const char* kCampaignPlayers = "Players";

// --- Houses
// ------------------------------------------------------------------------------------------------
// By house number.
inline constexpr std::array<const char*, 8> kHouses{"Velantis", "Morvaskar", "Ilvar",       "Rodeded",
                                                    "Dalvis",   "Smugglers", "Mercenaries", "Sandworm"};
// Of the three playable houses, in the names of their missions ("V1V2").
inline constexpr std::string_view kHouseInitials = "VMI";
// As the titles of community missions name them, in the order their campaigns
// are listed.
inline constexpr std::array<std::string_view, 8> kHouseWords{
    "Velantis", "Morvaskar", "Ilvar", "Khemratis", "Rodeded", "Dalvis", "Smugglers", "Mercenaries"};

// --- Maps and campaigns
// ------------------------------------------------------------------------------------
inline constexpr std::array<std::string_view, 26> kStockMaps{
    "2PLAY1",  "2PLAY2", "2PLAY3", "2PLAY4", "2PLAY5", "2PLAY6", "2PLAY7", "2PLAY8", "2PLAY9",
    "2PLAY10", "3PLAY1", "4PLAY1", "4PLAY2", "4PLAY3", "4PLAY4", "4PLAY5", "4PLAY6", "4PLAY7",
    "6PLAY1",  "6PLAY2", "8PLAY1", "8PLAY2", "8PLAY3", "8PLAY4", "8PLAY5", "8PLAY6"};
// Missions that skirmishes and tests start from.
inline constexpr std::array<std::string_view, 5> kStartMissions{"SPAWN", "PRAC", "TESTV", "TESTM", "TESTI"};
inline constexpr std::array<const char*, 2> kSkirmishMissions{"_SPAWN.MIS", "_PRAC.MIS"}; // the first found
// The ground under the example pictures of the graphics options.
inline constexpr const char* kPreviewMap = "V1V1.MAP";
inline constexpr const char* kPreviewMission = "_V1V1.MIS";
// A campaign folder whose title cannot be told from its name.
inline constexpr std::string_view kEquinoxFolder = "hallornsequinox";
inline constexpr const char* kEquinoxTitle = "Hallorns' Equinox";
// The tenth mission of this campaign does not say so in its title.
inline constexpr std::string_view kZoneZeroStem = "saverian cordon zone zero z";
inline constexpr const char* kZoneZeroCampaign = "Saverian Cordon: Zone Zero";

// --- 3D models of the PS1 disc
// -------------------------------------------------------------------------------
inline constexpr const char* kPs1Program = "TORV.EXE"; // holds them
inline constexpr std::string_view kPs1FirstModel = "trike";
inline constexpr std::string_view kPs1Wall = "wall", kPs1WallPiece = "wall_f";
inline constexpr std::string_view kPs1Buildings[] = {
    "cnyrd",    "wtrap",    "refin",    "gntur",    "rcktur",   "outpst",   "starpt",
    "repair",   "silo",     "lfac",     "hfac",     "tech",     "zu",       "wall",
    "v_barrak", "m_barrak", "l_barrak", "v_palace", "m_palace", "l_palace", "i_palace"};
// The models of the rules' types.
struct ModelName {
    std::string_view key, model;
};
inline constexpr ModelName kPs1UnitModels[] = {
    {"TRIKE", "trike"},       {"RAIDER", "trike"},        {"STEALTH_RAIDER", "trike"},
    {"QUAD", "quad"},         {"HARVESTER", "harvst"},    {"COMBAT_TANK", "cmbtnk"},
    {"MCV", "mcv"},           {"MISSILE_TANK", "msltnk"}, {"DEVIATOR", "dvator"},
    {"SIEGE_TANK", "sgetnk"}, {"SONIC_TANK", "sontnk"},   {"DEVASTATOR", "devast"},
    {"CARRYALL", "carry"},    {"ORNITHOPTER", "thop"},    {"ZAZIV_UVUR", "dthand"},
    {"FRIGATE", "frigat"}};
inline constexpr ModelName kPs1BuildingModels[] = {{"CONSTRUCTION_YARD", "cnyrd"},
                                                   {"WIND_TRAP", "wtrap"},
                                                   {"REFINERY", "refin"},
                                                   {"MEDIUM_GUN_TURRET", "gntur"},
                                                   {"LARGE_GUN_TURRET", "rcktur"},
                                                   {"OUTPOST", "outpst"},
                                                   {"SP_OUTPOST", "outpst"},
                                                   {"HIGH_TECH_FACTORY", "tech"},
                                                   {"VL_HIGH_TECH_FACTORY", "tech"},
                                                   {"LIGHT_FACTORY", "lfac"},
                                                   {"SILO", "silo"},
                                                   {"HEAVY_FACTORY", "hfac"},
                                                   {"STAR_PORT", "starpt"},
                                                   {"REPAIR_PAD", "repair"},
                                                   {"RESEARCH_CENTRE", "zu"},
                                                   {"VELANTIS_PALACE", "v_palace"},
                                                   {"MORVASKAR_PALACE", "m_palace"},
                                                   {"ILVAR_PALACE", "l_palace"},
                                                   {"IMPERIAL_PALACE", "i_palace"},
                                                   {"WALL", "wall_f0"}};
// Barracks, by the beginning of the house's name.
inline constexpr ModelName kPs1Barracks[] = {
    {"MORVASKAR", "m_barrak"}, {"ILVAR", "l_barrak"}, {"VELANTIS", "v_barrak"}};

// --- Types that example scenes show, as the rules name them
// ------------------------------------------------
inline constexpr std::string_view kOwnTank = "VELANTIS COMBAT TANK", kEnemyTank = "MORVASKAR COMBAT TANK",
                                  kHarvester = "HARVESTER", kTrike = "TRIKE", kQuad = "QUAD",
                                  kLightInfantry = "LIGHT INF", kTrooper = "TROOPER";
// Before the names of a house's own buildings, by house number.
inline constexpr std::array<std::string_view, 3> kBuildingPrefixes{"VELANTIS ", "MORVASKAR ", "ILVAR "};
inline constexpr std::string_view kYardType = "CONSTRUCTION YARD", kWindTrapType = "WIND TRAP",
                                  kRefineryType = "REFINERY", kBarracksType = "BARRACKS",
                                  kLightFactoryType = "LIGHT FACTORY", kHeavyFactoryType = "HEAVY FACTORY",
                                  kPalaceType = "PALACE", kGunTurretType = "MEDIUM GUN TURRET";

// --- Rules
// -------------------------------------------------------------------------------------------------
inline constexpr const char* kRules = "bin"; // the folder of these tables
inline constexpr const char* kTemplates = "Templates.bin";
inline constexpr const char* kVars = "VARS.BIN";
inline constexpr const char* kSpeeds = "SPEED.BIN";
inline constexpr const char* kArmour = "ARMOUR.BIN";
inline constexpr const char* kTileData = "TILEDATA.BIN";
inline constexpr const char* kTechPositions = "TECHPOS.BIN";
inline constexpr const char* kBuildingEffects = "BUILEXP.BIN";
inline constexpr const char* kRevealMasks = "CIRCLES.BIN";
inline constexpr const char* kSideColours = "COLOURS.BIN";
inline constexpr const char* kPalette = "PALETTE.BIN";
// Players compare these, in this order.
inline constexpr std::array<const char*, 15> kRulesTables{
    kTemplates,       kVars,          kSpeeds,        kArmour,        kTileData,      kTechPositions,
    kBuildingEffects, kRevealMasks,   "TILEATR1.BIN", "TILEATR2.BIN", "TILEATR3.BIN", "TILEATR4.BIN",
    "TILEATR5.BIN",   "TILEATR6.BIN", "TILEATR7.BIN"};
inline constexpr const char* kRulesOverride = "rules.ini"; // beside the data folder

// --- Pictures, fonts and texts
// -----------------------------------------------------------------------------
inline constexpr const char* kSprites = "DATA.R16";
inline constexpr const char* kUiSprites = "UI_ENG.R16";
inline constexpr const char* kCommonTiles = "BLOXBGBS.R16"; // of most maps
inline constexpr const char* kUiBackdrop = "UIBB.R16";
inline constexpr const char* kFont = "FONT.FNT";
inline constexpr const char* kFontCharacters = "FONT.BIN"; // among the rules
inline constexpr const char* kColourFont = "FONTCOL.FNT";
inline constexpr const char* kColourFontPalette = "FONTCOL.FPL";
inline constexpr const char* kUiData = "UI_DATA"; // a folder; the next three lie in it
inline constexpr const char* kPageTable = "menus.uib";
inline constexpr const char* kUiColours = "colours.uib";
inline constexpr const char* kCampaignTable = "campaign.uib";
inline constexpr const char* kUiPictures = "UI_GFX"; // a folder
inline constexpr const char* kTextTable = "Text.UIB";

// --- Pages of the original look: what is named after a house, by house number
// ------------------------------
inline constexpr std::array<const char*, 3> kHouseChecks{"velantisCheck", "morvaskarCheck", "ilvarCheck"};
inline constexpr std::array<const char*, 3> kHouseMissions{"vlmis", "mkmis", "ivmis"}; // buttons
inline constexpr std::array<const char*, 3> kHouseIcons{"mp_vl", "mp_mk", "mp_iv"};    // pictures

// --- Files, films and sounds that the program itself asks for
// ----------------------------------------------
inline constexpr const char* kPointers = "MOUSE.R16";
inline constexpr const char* kOwnSettings = "torvana.ini"; // beside the data folder
inline constexpr std::string_view kOwnGameSpeed = "GameSpeed",
                                  kOwnScrollRate = "ScrollRate"; // keys in it
inline constexpr const char* kTwoPlayerMap = "2PLAY1.MAP";
inline constexpr const char* kFourPlayerMap = "4PLAY1.MAP";
inline constexpr const char* kShortIntro = "mve_fast";
inline constexpr std::array<const char*, 2> kIntro{"mve_intro1", "mve_intro2"};
inline constexpr const char* kClickSound = "BUTTON";
inline constexpr const char* kLandingSound = "S_BUILDCONC";
// What the names of the advisors' lines begin with, by house; null: the house
// has no advisor.
inline constexpr std::array<const char*, 8> kAdvisors{"S_",    "M_",    "I_", "M_",
                                                      nullptr, nullptr, "I_", nullptr};
// One of each kind: interface, weapon, the three speakers, units.
inline constexpr std::array<const char*, 15> kTestSounds{
    "BUTTON",       "S_LMG",           "S_GAMESAVED",  "M_MISSIONWON",  "I_MISSIONWON",
    "S_UNITREADY",  "M_BUILDREADY",    "I_LOWPOWER",   "S_UNDERATTACK", "M_WORMSIGN",
    "I_FRIGATEIN3", "S_MISSIONFAILED", "S_MISSIONWON", "S_VL_INF_REP1", "S_VL_VEH_CON2"};

// --- Sounds
// ------------------------------------------------------------------------------------------------
inline constexpr const char* kEffects = "GAMESFX"; // folders
inline constexpr const char* kEnglishEffects = "GAMESFXEng";
inline constexpr const char* kMusic = "Music";
inline constexpr const char* kSampleTable = "samples.uib";
inline constexpr const char* kSoundArchive = "SOUND.RS";

// --- The advisor's lines
// -----------------------------------------------------------------------------------
inline constexpr const char* kMoneyTickSound = "S_MONEYTICK";
inline constexpr std::array<std::string_view, 3> kAdvisorPrefixes{"S_", "M_", "I_"}; // of each house
inline constexpr std::array<std::string_view, 4> kAnnouncements{"BUILDREADY", "UNITREADY", "DEATHREADY",
                                                                "NEWOPTIONS"};
inline constexpr std::array<std::string_view, 8> kWarnings{"UNDERATTACK",  "HARVATTACK", "UNITLOST",
                                                           "BUILDINGLOST", "WORMATTACK", "LOWPOWER",
                                                           "LOWMONEY",     "SILOSNEEDED"};
// Its folder among the program's campaigns holds spoken lines of its own.
inline constexpr const char* kSpokenCampaign = "emperor";

// --- Music
// -------------------------------------------------------------------------------------------------
// Tracks that suit one house, with its number, and those that suit all.
inline constexpr std::pair<int, std::string_view> kHouseTracks[] = {
    {0, "velagain.aud"}, {1, "morv_bat.aud"}, {1, "risemorv.aud"}, {2, "entilvar.aud"}};
inline constexpr std::array<std::string_view, 11> kSharedTracks{
    "sorvatak.aud", "fightpwr.aud", "landsand.aud", "spicesct.aud", "undercon.aud", "waitgame.aud",
    "soldappr.aud", "plotting.aud", "robotix.aud",  "dalvis.aud",   "ambush.aud"};

// --- Films
// -------------------------------------------------------------------------------------------------
// Names that the program and the missions use, and the files' names. The last
// letter of most files names the language they are spoken in.
inline constexpr std::pair<std::string_view, std::string_view> kFilmStems[] = {
    {"mve_lostv", "v_lose_e"},           {"mve_lostm", "m_lose_e"},       {"mve_losti", "i_lose_e"},
    {"mve_sneakpeak", "vo_sizzl"},       {"mve_unfold", "g_maps_e"},      {"mve_intro1", "g_int1_e"},
    {"mve_intro2", "g_int2_e"},          {"mve_fast", "t_titl_e"},        {"mve_house_velantis", "v_mntg_e"},
    {"mve_house_morvaskar", "m_mntg_e"}, {"mve_house_ilvar", "i_mntg_e"}, {"mve_velantis_wins", "v_finl_e"},
    {"mve_morvaskar_wins", "m_finl_e"},  {"mve_ilvar_wins", "i_finl_e"}};
inline constexpr std::string_view kLostFilm = "mve_lost"; // followed by the house's initial
inline constexpr std::string_view kBriefingFilm = "mve_briefing_";
inline constexpr const char* kSneakPeekTitle = "Velmarin Orb sneak peek";
inline constexpr const char* kPlanetTitle = "The planet Sorveth";
inline constexpr const char* kPs1Film = "V_BR01.STR"; // on every disc of the game

} // namespace vyr::formats::names
