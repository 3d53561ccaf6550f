// Every setting of the user, as one plain record. The application owns the one instance; menus, the running
// game and the renderers get a reference and change it in place. Main thread only.
//
// setting_rows.cpp says how each field is stored, which values it takes and what the command line and menus
// call it; settings_file.cpp reads and writes settings.ini; graphics_presets.cpp holds the presets and choice
// lists.
#pragma once

#include "formats/data/names.h"

#include <array>
#include <cstdint>
#include <iosfwd>
#include <string>
#include <string_view>
#include <vector>

namespace vyr::platform {

struct Settings {
    enum class GraphicsPreset : std::int32_t { Original, Enhanced, ThreeD, ThreeDClassic, Custom, None };
    static constexpr std::array<std::string_view, 6> kPresetWords{"original",   "enhanced", "3d",
                                                                  "3d-classic", "custom",   "none"};
    static constexpr std::array<const char*, 5> kPresetLabels{"Original", "Enhanced", "3D", "3D Classic",
                                                              "Custom"}; // English
    enum class Quality : std::int32_t { Low, Medium, High, Custom };

    static constexpr int kMinGameSpeed = 0, kMaxGameSpeed = 100;
    static constexpr int kMinScrollRate = 4, kMaxScrollRate = 40;

    // Values of `graphics`, the look of the battlefield.
    static constexpr int kOriginalLook = 0, kEnhancedLook = 1, k3dLook = 2;

    // --- The look of the battlefield -----------------------------------------------------------------------
    std::string dataDir; // the older game's data; empty: not chosen yet
    int graphics = kOriginalLook;
    std::string artPack = "upscaled";
    int models3d = 0;      // 0 new, 1 ps1
    std::string modelPack; // art pack that supplies the 3D models
    int infantry3d = 0;    // 0 models, 1 sprites
    int terrain3d = 1;     // 0 tiles, 1 designed, 2 faithful
    int terrain2d = 2;     // 0 original, 1 upscaled, 2 designed, 3 faithful
    bool shadows3d = true;
    bool reimagined = false;
    int groundDetail = 2; // 0 off, 1 sparse, 2 dense
    bool dustHaze = true;
    bool groundDust = true;
    bool aerialHaze = true;
    bool tiltWithZoom = true;
    bool sandDrift = true;
    bool mapSurroundings = true;
    bool mapSurroundingsFull = false; // only together with mapSurroundings
    bool naturalGrade = false;
    bool vehicleWrecks = true;
    int headlights = 0;            // 0 warm, 1 natural
    bool headlightsForced = false; // natural ones apply only when the command line asked for them; not stored
    bool photoTerrain = true;
    bool ambientOcclusion = true;
    int effects = 1;          // 0 classic, 1 modern
    int effectsIntensity = 0; // 0 clean, 1 balanced, 2 cinematic
    int vehicleAnimation = 1; // 0 original, 1 modern
    int shroud = 1;           // 0 classic, 1 soft
    int shroudLook = 1;       // 0 black, 1 sandstorm
    bool stormLightning = true;
    int panelTransparency = 0; // 0 off, 1 light, 2 medium
    int classicView = 1;       // key for the original look: 0 off, 1 hold, 2 toggle
    int timeOfDay = 0;         // 0 day, 1 dawn, 2 dusk, 3 night, 4 cycle
    double cyclePhase = 0;     // where the day-night cycle stood when the last game ended
    float lastZoom = 0;        // when the last game ended; 0: none
    int lighting = 0;          // 0 classic, 1 modern

    // --- Display -------------------------------------------------------------------------------------------
    bool hdr = false;
    bool hdrOutput = false;
    int msaa = 4;         // 1, 2, 4
    int aniso = 16;       // 1, 4, 16
    int resolution3d = 0; // percent: 100, 75, 50; 0 automatic
    int vsync = 0;        // 0 on, 1 off, 2 adaptive
    int fpsLimit = -1;    // -1 the display's rate, 0 none
    int brightness = 0;   // -50 to 50, like contrast and saturation
    int contrast = 0;
    int gamma = 100; // 80 to 140
    int saturation = 0;

    // Switches for testing graphics drivers; "auto" leaves the choice to the program.
    std::string gpuDriver = "auto";
    std::string fullscreenStyle = "auto";
    std::string cursorStyle = "auto";
    std::string resizeFlush = "auto";
    std::string presentMode = "auto";
    std::string fullscreenGap = "auto";
    std::string gpuSync3d = "auto";
    std::string vkExclusiveFullscreen = "auto";
    std::string vkMinImages = "auto";
    std::string fullscreenTopmost = "auto";
    std::string msaaAmdD3d12 = "auto";
    std::string uploadBands = "auto";

    int healthBars = 0;                                   // 0 selected, 1 damaged, 2 damaged-all, 3 always
    int groupNumbers = 2;                                 // 0 off, 1 selected, 2 always
    int infantryScale = 125;                              // percent: 80, 100, 125, 150
    GraphicsPreset graphicsPreset = GraphicsPreset::None; // last chosen
    bool fullscreen = false;
    int fullscreenScale = 100; // percent: 100, 75, 67, 50

    // --- Sound, speed and controls -------------------------------------------------------------------------
    float musicVolume = 0.35f; // 0 to 1
    bool musicShuffle = true;
    float soundVolume = 0.8f;
    int gameSpeed = 75;
    int scrollRate = 20;
    bool gameSpeedStored = false; // no import from the older game's own ini is needed any more; not stored
    int controls = 0;             // 0 original, 1 modern
    bool smoothMotion = true;
    bool perfOverlay = false;
    std::string deviceProfile; // "lite" on weak devices
    int renderResolution = 0;  // 0 auto, 1 full, 2 half
    int productionQueue = 1;   // 0 original, 1 extended
    bool cheats = true;
    bool rallyPoints = true;
    bool attackMove = false;
    bool rightDragKeepsSelection = true;
    int scrollDevice = 0; // 0 auto, 1 trackpad, 2 mouse
    bool tacticalPause = false;
    bool announcer = false;      // modern
    int minimapWithoutRadar = 0; // 0 auto, 1 original, 2 navigate
    bool wildlife = false;
    bool unitMovement = false; // modern
    bool starportRetry = false;
    bool buildTopRow = false;
    bool modernAi = false;
    bool smoothCamera = false;
    bool upgradeReminder = false;
    std::string cursorSize = "auto"; // or percent: 100, 150, 200, 300
    bool shiftAddsGroup = true;
    int autoSave = 0; // minutes: 5, 10, 15; 0 off
    bool smoothDriving = false;
    int buildingPlacement = 0; // 0 rise, 1 dropin, 2 assemble
    bool orderLimit = false;   // true: unlimited
    bool unitLimit = false;    // true: unlimited

    // --- Films and languages -------------------------------------------------------------------------------
    bool cutscenes = true;
    bool introOnStartup = true;
    bool introSeen = false; // the full one; later starts play the short one
    std::string ps1Image;
    std::string language = "en";
    std::string languageText; // this and the next two: empty follows `language`
    std::string languageVoices;
    std::string languageMovies;
    std::string translationDir;
    std::string aiVoicesDir;
    std::string russianText = "fixes"; // or pavrel, corvane, own

    // --- Interface -----------------------------------------------------------------------------------------
    std::string resolution = "auto"; // of resolutionChoices()
    std::string uiScale = "auto";    // of uiScaleChoices()
    int touchLayout = 0;             // 0 auto, 1 phone, 2 tablet
    int phoneUiSize = 1;             // 0 tiny, 1 small, 2 normal
    std::string safeInsets;          // edges that the display covers; empty: as the system says
    std::string quickBuildPins;      // kept as the display hands them over
    std::string quickBuildCounts;

    // --- The last skirmish and network game ----------------------------------------------------------------
    std::string skirmishMap{formats::names::kStockMaps[0]};
    int skirmishHouse = 0;
    int skirmishAi = 1; // computer opponents
    int skirmishTech = 7;
    int skirmishCredits = 5000;
    int skirmishDifficulty = 1; // 0 easy, 1 normal, 2 hard
    int skirmishUnits = 10;     // beside the construction vehicle
    int skirmishWorms = 0;      // 0 off to 3 high
    int skirmishColour = 0;
    int customColour = 0; // 0xRRGGBB; 0: skirmishColour, which else is the nearest preset
    bool skirmishCrates = false;
    std::string playerName = "Player";
    std::string mpLastIp;
    int mpPort = 47100;
    int mpMode = 0; // 0 versus, 1 co-op skirmish, 2 co-op mission
    std::string mpRegion;
    std::string mpServers; // from the command line; not stored
    bool mpOnlinePublic = true;
    std::string mpRoomCode;
    bool mpRelayOnly = false;
    bool artPackUpdateCheck = true;
    std::string artPackManifestUrl;   // empty: the built-in address
    bool firstRunArtPackAsked = true; // false until the welcome page is finished
    std::string appUpdateUrl;         // empty: the built-in address

    // --- The file: settings_file.cpp -----------------------------------------------------------------------
    static Settings load(); // never fails
    bool save() const;
    void write(std::ostream& out) const;
    // One value as the file writes it; a key that is not known changes nothing.
    void set(std::string_view key, const std::string& value);
    static std::string path();            // empty: there is no user folder
    static std::string previewCacheDir(); // likewise

    // The language of texts: languageText, else language.
    const std::string& textLanguage() const { return languageText.empty() ? language : languageText; }

    // --- Presets, quality, choice lists: graphics_presets.cpp ----------------------------------------------
    struct PresetValues { // what makes up a look; compared before and after a change
        int graphics;
        std::string artPack;
        int terrain2d, terrain3d;
        bool shadows3d;
        int effects, shroud, shroudLook, healthBars, panelTransparency, classicView, timeOfDay, lighting,
            vehicleAnimation;
        bool reimagined;

        bool operator==(const PresetValues&) const = default;
    };

    void applyPreset(GraphicsPreset preset);
    bool matchesPreset(GraphicsPreset preset) const;
    GraphicsPreset activePreset() const;
    PresetValues presetValues() const;
    void applyQuality(Quality level);
    Quality quality() const;
    static bool modelPackInstalled();
    bool fullPixelDensity() const { return renderResolution < 2; }

    static int gameTicksPerSecond(int gameSpeed);
    static const std::vector<std::string>& resolutionChoices();
    static const std::vector<std::string>& uiScaleChoices();
    static std::string resolutionLabel(const std::string& value); // in English
    static std::string uiScaleLabel(const std::string& value);
    static float uiScaleFor(const std::string& value, float automatic, int width);
    static void gameResolution(const std::string& value, int windowWidth, int windowHeight, int& width,
                               int& height);

    // A word that is not known gives None, or 100 percent.
    static GraphicsPreset graphicsPresetFrom(std::string_view word);
    static int infantryScaleFrom(std::string_view text); // "150", "150%", "1.5" or "1.5x"
};

} // namespace vyr::platform
