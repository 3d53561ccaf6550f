/*
 * Renders a short clip for each entry of a table of options and writes it as one JPEG sheet of
 * frames, with a text file that describes the layout. The entry point runs one PreviewGame through
 * the table. For each clip, makeClip goes through its parts, which differ in their settings. In
 * each frame the clip's act may change the shared Stage or the battle, then the game moves on, the
 * Stage's pointer and caption are drawn over it, and the picture is copied into its place on the
 * sheet. A clip that fails is logged and the next one follows.
 */
#include "platform/previews/clip_maker.h"

#include "formats/data/names.h"
#include "platform/base/mouse_events.h"
#include "platform/base/safefs.h"
#include "platform/previews/preview_game.h"
#include "platform/selftest/demo_world.h"
#include "platform/session/rally.h"
#include "render3d/terrain/terrain_baker.h"

#include <SDL3/SDL_log.h>

#define STB_IMAGE_WRITE_IMPLEMENTATION
#define STB_IMAGE_WRITE_STATIC
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wmissing-field-initializers"
#pragma GCC diagnostic ignored "-Wunused-function"
#include <stb/stb_image_write.h>
#pragma GCC diagnostic pop

#include <algorithm>
#include <array>
#include <cmath>
#include <fstream>
#include <stdexcept>
#include <vector>

namespace vyr::platform {

namespace {

// The sheet has 5 columns and 20 / 5 = 4 rows, so it measures 1200 by 600. The frame count must
// stay a multiple of the columns, or the last row is lost. At 10 frames a second a clip lasts 2
// seconds.
constexpr int kWidth = 240, kHeight = 150, kColumns = 5, kFrames = 20, kFps = 10, kQuality = 78;

// What a clip shows of the example battle, and what happens in it.
struct Stage {
    // Borrowed from the PreviewGame; a new Stage is made for each part once the game is ready.
    Session& game;
    int part = 0;               // of the clip, from 0
    int frame = 0;              // of the part
    int frames = 0;             // that it has
    float between = -1;         // 0 to 1: this far between two ticks; below 0: a tick passes
    SDL_FPoint pointer{-1, -1}; // pixels of the game's picture; below 0: none
    int button = 0;             // of the mouse that is held
    std::string caption{};
    int brightness = 0, contrast = 0; // as the settings have them

    // Runs from 0 at the first frame to exactly 1 at the last: frame 3 of 10 gives 3 / 9. The
    // lower limit of 1 prevents a division by zero in a part of one frame.
    float done() const { return static_cast<float>(frame) / static_cast<float>(std::max(frames - 1, 1)); }
    // Takes places in cells, 32 world units each: 14.5 becomes 464, the middle of cell 14.
    SDL_FPoint seen(float cellX, float cellY) const {
        SDL_FPoint at{};
        game.worldToScreen(32 * cellX, 32 * cellY, at.x, at.y);
        return at;
    }
    void pointAt(float cellX, float cellY) { pointer = seen(cellX, cellY); }
    game::World& world() const { return *game.world; }
    // The first living building of that type on the player's side, or -1. Callers must check for
    // that before they use the slot.
    int slotOf(std::string_view name) const {
        const int type =
            demoBuildingType(world(), std::string(formats::names::kBuildingPrefixes[0]) + std::string(name));
        for (const game::Building& building :
             liveBuildings(world().sides[static_cast<std::size_t>(game.side)]))
            if (static_cast<int>(building.type) == type) return static_cast<int>(building.slot);
        return -1;
    }
    // A press and its release at the same spot, sent through the game's normal event handling.
    void click(float x, float y) const {
        for (const bool down : {true, false}) game.handleEvent(mouseButtonEvent(down, x, y));
    }
    // Lowers the health of hostile units to 12 at most, so that they fall soon; units already
    // weaker keep what they have.
    void weakEnemies() const {
        for (int side = 0; side < game::kSides; ++side)
            for (game::Unit& unit : liveUnits(world().sides[static_cast<std::size_t>(side)]))
                if (world().hostile(game.side, side)) unit.health = std::min(unit.health, 12);
    }
};

using Change = void (*)(Settings&);
using Act = void (*)(Stage&);

using View = PreviewGame::View;
// The acts that move the camera reckon from kBattle, so a clip with glide, dragView or tilt should
// have it as its view, or the picture starts somewhere else.
constexpr View kBattle{400, 352, 2.0f, 46, 24}, kBase{192, 160, 1.6f, 48, 18},
    kGround{512, 496, 1.4f, 52, 30}, kNear{400, 352, 3.2f, 46, 24}, kWide{330, 300, 0.9f, 40, 14},
    kSoldiers{280, 395, 3.2f, 46, 24}, kEdge{620, 600, 1.4f, 46, 24};
// The empty kField is told by its width of 0. The other two have the 240 to 150 shape of a frame,
// so nothing is stretched: kPanel is copied at its own size, and kAll is scaled down evenly.
constexpr SDL_Rect kField{}, kPanel{400, 150, 240, 150}, kAll{0, 0, 640, 400};

// The name also becomes the file name, so it must be unique. The parts share the clip's 20 frames
// between them, and each starts from the preset in look.
struct Clip {
    const char* name;
    Settings::GraphicsPreset look;
    View view;
    std::vector<Change> parts;
    // Called for each frame before the game moves on; null leaves the battle to itself.
    Act act = nullptr;
    SDL_Rect cut = kField; // of the game's picture; empty: the middle of the battlefield
};

constexpr auto k2d = Settings::GraphicsPreset::Enhanced, k3d = Settings::GraphicsPreset::ThreeD,
               kOriginal = Settings::GraphicsPreset::Original;

// Makes a function without captures, which fits the plain pointer in Change. Several statements
// may be joined with semicolons; an empty one leaves the preset as it is. A comma outside brackets
// would split the macro's argument.
#define SET(what) []([[maybe_unused]] Settings& s) { what; }

// One full sine wave over the part, so brightness, then contrast, starts and ends at 0 and the
// loop closes without a jump. On frame 2 of 10 the wave is about 0.985, which gives 31.
void sweepPicture(Stage& stage) {
    const float wave = std::sin(stage.done() * 6.2832f);
    stage.brightness = stage.part == 0 ? static_cast<int>(32 * wave) : 0;
    stage.contrast = stage.part == 1 ? static_cast<int>(32 * wave) : 0;
}

void attackMove(Stage& stage) {
    stage.pointAt(14.5f, 12.5f);
    // The division holds the button for frames 4 and 5; the order itself is given once, on frame
    // 4.
    stage.button = stage.frame / 2 == 2 ? 1 : 0;
    if (stage.frame == 4) stage.game.attackMoveClick(14.5f * 32, 12.5f * 32);
}

void place(Stage& stage) {
    const int type = demoBuildingType(stage.world(), std::string(formats::names::kBuildingPrefixes[0]) +
                                                         std::string(formats::names::kWindTrapType));
    // The pointer crosses two cells in the first half of the part and then rests: x goes from 6.5
    // to 8.5.
    const float x = 6.5f + std::min(stage.done() * 2, 1.0f) * 2;
    stage.pointAt(x, 7);
    // The game's own input follows the drawn pointer, so that the building being placed goes along
    // with it.
    stage.game.input.x = stage.pointer.x;
    stage.game.input.y = stage.pointer.y;
    if (stage.frame == 0) stage.game.input.placing = type;
    // At the halfway frame, when the pointer has arrived, placing ends and the building is put
    // into the world directly, without a click.
    if (stage.frame != stage.frames / 2) return;
    stage.game.input.placing = -1;
    stage.world().addBuilding(stage.game.side, type, 8, 6, true, true, true);
}

// The right button pulls the ground along.
void dragView(Stage& stage) {
    // The ground moves between 0.2 and 0.8 of the part, and the button is held until 0.9. In a
    // part of 10 frames that is frames 2 to 8, so the picture rests before and after the pull.
    const float pulled = std::clamp((stage.done() - 0.2f) / 0.6f, 0.0f, 1.0f);
    stage.button = stage.done() >= 0.2f && stage.done() < 0.9f ? 3 : 0;
    // Both parts have the same settings, so the difference is staged here: the selection is lost
    // in the first and kept in the second.
    if (stage.part == 0 && stage.button != 0) stage.game.deselectAll();
    stage.game.previewCamera(kBattle.x + 40 * pulled, kBattle.y + 14 * pulled, kBattle.zoom, kBattle.tilt,
                             kBattle.yaw);
    // The pointer stays on one spot of the ground, and so travels over the picture as the camera
    // moves.
    stage.pointAt(13.4f, 10.4f);
}

void groups(Stage& stage) {
    if (stage.frame == 0) stage.game.controlGroup(1, true, false);
}

void minimap(Stage& stage) {
    const SDL_FRect map = stage.game.minimapRect;
    // Goes from 8 to 28 percent of the map's width and from 8 to 22 percent of its height, with
    // the view centred anew on each frame.
    stage.pointer = {map.x + map.w * (0.08f + 0.2f * stage.done()),
                     map.y + map.h * (0.08f + 0.14f * stage.done())};
    stage.button = 1;
    stage.game.centreFromMinimap(stage.pointer.x, stage.pointer.y);
}

// A left click at the first place on frames 1 and 2, then one at the target on frames 5 and 6,
// with the left button in part 0 and the right in part 1. The clicks are only drawn: the order
// goes straight to the world, the same in both parts.
void mouse(Stage& stage) {
    const bool there = stage.frame >= 4;
    stage.pointAt(there ? 13.5f : 10.5f, there ? 12.5f : 10.5f);
    if (stage.frame == 1 || stage.frame == 2) stage.button = 1;
    if (stage.frame == 5 || stage.frame == 6) stage.button = stage.part == 0 ? 1 : 3;
    if (stage.frame == 5) stage.world().orderGroupAttackMove(stage.game.side, 13, 12);
}

void queueUnits(Stage& stage) {
    // The place is in pixels of the preview's picture, so it depends on the side panel's layout.
    if (stage.frame == 0) stage.click(547, 227); // the soldiers' tab
    // Lets frames 1, 4 and 7 of a part of 10 through. The first part orders a single unit on frame
    // 1, the second adds one each time, so that a queue builds up.
    if (stage.frame % 3 != 1) return;
    const auto options = stage.world().buildableUnits(stage.game.side);
    if (options.empty()) return;
    if (stage.part == 1)
        stage.world().orderAutoAdd(stage.game.side, options[0].type, 1);
    else if (stage.frame == 1)
        stage.world().orderBuildUnit(stage.game.side, options[0].type);
}

// Shows two rally points, one in each half of the part.
void rally(Stage& stage) {
    game::World& world = stage.world();
    const int side = stage.game.side;
    const bool first = stage.frame < stage.frames / 2;
    const float x = first ? 8 : 3.2f, y = first ? 7.4f : 8.3f;
    stage.pointAt(x, y);
    // With 20 frames this acts on frames 2 and 12, shortly after the pointer has reached each
    // place.
    if (stage.frame % (stage.frames / 2) != 2) return;
    stage.button = 3;
    // Selects the factory alone, so that the rally click concerns no other building or unit.
    stage.game.deselectAll();
    if (const int slot = stage.slotOf(formats::names::kLightFactoryType); slot >= 0) {
        world.building(side, slot)->selected = true;
        rallyClick(world, side, static_cast<int>(32 * x), static_cast<int>(32 * y));
    }
}

void glide(Stage& stage) {
    // The same way across in two manners: steps moves in quarters, soft speeds up and slows down.
    // On frame 1 of 10 the stepped view is still 90 to the left of kBattle, the soft one about 84.
    const float t = stage.done(), steps = std::floor(t * 4) / 4, soft = t * t * (3 - 2 * t);
    stage.game.previewCamera(kBattle.x - 90 + 180 * (stage.part == 0 ? steps : soft), kBattle.y, kBattle.zoom,
                             kBattle.tilt, kBattle.yaw);
}

void tilt(Stage& stage) {
    // Rises from 0 to 1 and falls back to 0, so zoom goes from 1 to 2.6 and tilt from 20 to 54
    // together, and the clip ends as it began.
    const float wave = 0.5f - 0.5f * std::cos(stage.done() * 6.2832f);
    stage.game.previewCamera(kBattle.x, kBattle.y, 1.0f + 1.6f * wave, 20 + 34 * wave, 18);
}

// The order is given once in each part, and only to units of the ordinary kind; they then drive on
// by themselves while the game ticks.
void march(Stage& stage) {
    if (stage.frame != 0) return;
    for (game::Unit& unit : liveUnits(stage.world().sides[static_cast<std::size_t>(stage.game.side)]))
        if (stage.world().kindOf(unit) == game::kind::Ordinary)
            stage.world().orderMove(stage.game.side, static_cast<int>(unit.slot), 6, 15);
}

void slowMotion(Stage& stage) {
    march(stage);
    // Frames 0, 4 and 8 let a tick pass; those between are drawn at 0.25, 0.5 and 0.75 of the way
    // to the next. A part of 10 frames thus spans only 3 ticks.
    stage.between = stage.frame % 4 == 0 ? -1 : static_cast<float>(stage.frame % 4) / 4;
}

// Once at the start is enough, as the battle itself does the rest.
void burn(Stage& stage) {
    if (stage.frame == 0) stage.weakEnemies();
}

void frameTimes(Stage& stage) {
    constexpr std::array kTimes{"60 fps   4.1 ms", "60 fps   4.4 ms", "59 fps   6.0 ms", "60 fps   4.2 ms"};
    // Each text stays for 4 frames. They are fixed samples, not measurements, so the clip comes
    // out the same on each run.
    stage.caption = kTimes.at(static_cast<std::size_t>(stage.frame / 4 % 4));
}

// Built at the first call and then kept. A clip is found by its name, and the table's order is the
// order of rendering.
const std::vector<Clip>& clips() {
    static const std::vector<Clip> all{
        {"graphics-mode", k2d, kBattle, {SET(s.applyPreset(kOriginal)), SET(), SET(s.applyPreset(k3d))}},
        {"art", k2d, kNear, {SET(s.artPack = "original"), SET(s.artPack = "upscaled"), SET()}},
        {"terrain", k2d, kGround, {SET(s.terrain2d = 0), SET(s.terrain2d = 1), SET(s.terrain2d = 3)}},
        {"terrain-3d", k3d, kGround, {SET(s.terrain3d = 0), SET(s.terrain3d = 1), SET(s.terrain3d = 2)}},
        {"effects", k2d, kBattle, {SET(s.effects = 0), SET(s.effects = 1)}},
        {"effects-intensity", k2d, kBattle, {SET(s.effectsIntensity = 0), SET(s.effectsIntensity = 2)}, burn},
        {"time-of-day",
         k2d,
         kBase,
         {SET(s.timeOfDay = 1), SET(s.timeOfDay = 0), SET(s.timeOfDay = 2), SET(s.timeOfDay = 3)}},
        {"lighting",
         k2d,
         kBase,
         {SET(s.timeOfDay = 3; s.lighting = 0), SET(s.timeOfDay = 3; s.lighting = 1)}},
        {"shroud-edge", k2d, kEdge, {SET(s.shroud = 0), SET(s.shroud = 1; s.shroudLook = 0)}},
        {"shroud-look", k2d, kEdge, {SET(s.shroudLook = 0), SET(s.shroudLook = 1)}},
        {"storm-lightning",
         k2d,
         kEdge,
         {SET(s.shroudLook = 1; s.stormLightning = false), SET(s.shroudLook = 1; s.stormLightning = true)}},
        {"health-bars", k2d, kBattle, {SET(s.healthBars = 0), SET(s.healthBars = 2), SET(s.healthBars = 3)}},
        {"group-numbers", k2d, kBattle, {SET(s.groupNumbers = 0), SET(s.groupNumbers = 2)}, groups},
        {"infantry-size", k2d, kSoldiers, {SET(s.infantryScale = 100), SET(s.infantryScale = 150)}},
        {"panel-transparency",
         k2d,
         kWide,
         {SET(s.panelTransparency = 0), SET(s.panelTransparency = 2)},
         nullptr,
         kPanel},
        {"dust-haze", k2d, kWide, {SET(s.dustHaze = false), SET(s.dustHaze = true)}},
        {"sand-drift", k2d, kGround, {SET(s.sandDrift = false), SET(s.sandDrift = true)}},
        {"wildlife", k2d, {512, 500, 8.0f, 52, 30}, {SET(s.wildlife = false), SET(s.wildlife = true)}},
        {"vehicle-wrecks", k2d, kBattle, {SET(s.vehicleWrecks = false), SET(s.vehicleWrecks = true)}, burn},
        {"vehicle-animation", k2d, kNear, {SET(s.vehicleAnimation = 0), SET(s.vehicleAnimation = 1)}, march},
        {"smooth-unit-motion",
         k2d,
         kNear,
         {SET(s.smoothMotion = false), SET(s.smoothMotion = true)},
         slowMotion},
        {"smooth-driving", k2d, kBattle, {SET(s.smoothDriving = false), SET(s.smoothDriving = true)}, march},
        {"unit-movement", k2d, kBattle, {SET(s.unitMovement = false), SET(s.unitMovement = true)}, march},
        {"smooth-camera", k2d, kBattle, {SET(), SET()}, glide},
        {"classic-view", k2d, kBattle, {SET(), SET(s.applyPreset(kOriginal)), SET()}},
        {"display-adjust", k2d, kBattle, {SET(), SET()}, sweepPicture},
        {"frame-time", k2d, kBattle, {SET()}, frameTimes},
        {"attack-move", k2d, kBattle, {SET()}, attackMove},
        {"building-placement",
         k3d,
         kBase,
         {SET(s.buildingPlacement = 0), SET(s.buildingPlacement = 2)},
         place},
        {"drag-keeps-selection", k2d, kBattle, {SET(), SET()}, dragView},
        {"minimap-nav",
         k2d,
         kBase,
         {SET(s.minimapWithoutRadar = 1), SET(s.minimapWithoutRadar = 2)},
         minimap,
         kAll},
        {"mouse-controls", k2d, kBattle, {SET(s.controls = 0), SET(s.controls = 1)}, mouse},
        {"production-queue",
         k2d,
         kBase,
         {SET(s.productionQueue = 0), SET(s.productionQueue = 1)},
         queueUnits,
         kPanel},
        {"upgrade-reminder",
         k2d,
         kBase,
         {SET(s.upgradeReminder = false), SET(s.upgradeReminder = true)},
         nullptr,
         kPanel},
        {"rally-points", k2d, kBase, {SET(s.rallyPoints = true)}, rally},
        {"hud-size",
         k2d,
         kBase,
         {SET(s.touchLayout = 1; s.phoneUiSize = 0), SET(s.touchLayout = 1; s.phoneUiSize = 2)},
         nullptr,
         kAll},
        {"ui-scale", k2d, kBase, {SET(s.uiScale = "100"), SET(s.uiScale = "150")}, nullptr, kAll},
        {"sun-shadows", k3d, kBase, {SET(s.shadows3d = false), SET(s.shadows3d = true)}},
        {"ambient-occlusion", k3d, kNear, {SET(s.ambientOcclusion = false), SET(s.ambientOcclusion = true)}},
        {"aerial-haze", k3d, kWide, {SET(s.aerialHaze = false), SET(s.aerialHaze = true)}},
        {"anti-aliasing", k3d, kNear, {SET(s.msaa = 1), SET(s.msaa = 4)}},
        {"texture-filtering", k3d, kWide, {SET(s.aniso = 1), SET(s.aniso = 16)}},
        {"ground-detail", k3d, kGround, {SET(s.groundDetail = 0), SET(s.groundDetail = 2)}},
        {"ground-dust", k3d, kBattle, {SET(s.groundDust = false), SET(s.groundDust = true)}, march},
        {"photo-terrain", k3d, kGround, {SET(s.photoTerrain = false), SET(s.photoTerrain = true)}},
        {"realistic-grade", k3d, kBattle, {SET(s.naturalGrade = false), SET(s.naturalGrade = true)}},
        {"reimagined", k3d, kBattle, {SET(s.reimagined = false), SET(s.reimagined = true)}},
        {"infantry-3d", k3d, kSoldiers, {SET(s.infantry3d = 1), SET(s.infantry3d = 0)}},
        {"models-3d", k3d, kBase, {SET()}},
        {"tilt-with-zoom", k3d, kBattle, {SET()}, tilt},
        {"world-beyond-map", k3d, {20, 20, 1.2f, 40, 20}, {SET(s.mapSurroundings = false), SET()}},
    };
    return all;
}

#undef SET

// Runs as the game's overlay while it draws, and reads the Stage as the act has just left it.
void drawOver(Ui& ui, const Stage& stage) {
    if (!stage.caption.empty()) {
        ui.fill({150, 112, ui.textWidth(stage.caption, 1.3f) + 12, ui.textHeight(1.3f) + 6}, 0xb4000000);
        ui.text(stage.caption, 156, 115, theme::kText, 1.3f);
    }
    const SDL_FPoint at = stage.pointer;
    // Without a pointer the mouse is not drawn either, so an act that holds a button must also
    // place the pointer.
    if (at.x < 0) return;
    const auto corner = [&](float x, float y) { return SDL_Vertex{{at.x + x, at.y + y}, {1, 1, 1, 1}, {}}; };
    const std::array arrow{corner(0, 0), corner(0, 22), corner(15, 15)};
    SDL_RenderGeometry(ui.renderer, nullptr, arrow.data(), 3, nullptr, 0);
    if (stage.button == 0) return;
    const SDL_FRect body{at.x + 18, at.y + 8, 22, 30};
    ui.fill(body, 0xff302418);
    // Lights the left half of the little mouse for button 1 and the right half for another one.
    ui.fill({body.x + (stage.button == 1 ? 1.0f : 12.0f), body.y + 1, 9, 12}, theme::kAccent);
    ui.outline(body, theme::kText);
}

// Applies the Stage's brightness and contrast to the finished picture, since the acts do not write
// them into the settings. The pixels are taken as 32 bits each.
void adjust(SDL_Surface& picture, const Stage& stage) {
    if (stage.brightness == 0 && stage.contrast == 0) return;
    // Contrast spreads the values around 110: at 25 the gain is 1.5, so 150 becomes 40 * 1.5 + 110
    // = 170, while 110 stays. A brightness of 16 then adds 32.
    const float gain = 1 + static_cast<float>(stage.contrast) / 50;
    const auto* format = SDL_GetPixelFormatDetails(picture.format);
    for (int y = 0; y < picture.h; ++y)
        for (int x = 0; x < picture.w; ++x) {
            // The pitch counts bytes, so the row is found on a byte pointer before the cast to
            // whole pixels.
            auto* pixel =
                reinterpret_cast<Uint32*>(static_cast<Uint8*>(picture.pixels) + y * picture.pitch) + x;
            std::array<Uint8, 3> c{};
            SDL_GetRGB(*pixel, format, nullptr, &c[0], &c[1], &c[2]);
            // Limited to 0 to 255 before the cast, as a float outside the range of Uint8 has no
            // defined result.
            for (Uint8& value : c)
                value = static_cast<Uint8>(std::clamp((static_cast<float>(value) - 110) * gain + 110 +
                                                          static_cast<float>(2 * stage.brightness),
                                                      0.0f, 255.0f));
            *pixel = SDL_MapRGB(format, nullptr, c[0], c[1], c[2]);
        }
}

// The clips serve players of every language: two buttons of the side panel go without their words.
void leaveWordsOut(SDL_Surface& picture) {
    for (const SDL_Rect& word : {SDL_Rect{508, 187, 51, 17}, SDL_Rect{585, 187, 50, 17}}) {
        // The column of pixels just left of the word is stretched across it, so each line of the
        // button keeps its own shade. The places fit the panel as the preview draws it.
        const SDL_Rect plain{word.x - 1, word.y, 1, word.h};
        SDL_BlitSurfaceScaled(&picture, &plain, &picture, &word, SDL_SCALEMODE_NEAREST);
    }
}

void copyFrame(SDL_Surface& from, SDL_Rect part, SDL_Surface& sheet, int frame) {
    // Takes the largest middle piece with the shape of a frame: from 800 by 400 it is 640 by 400
    // starting at x 80, and from 480 by 400 it is 480 by 300 starting at y 50.
    if (part.w == 0) {
        part.w = std::min(from.w, from.h * kWidth / kHeight);
        part.h = part.w * kHeight / kWidth;
        part.x = (from.w - part.w) / 2;
        part.y = (from.h - part.h) / 2;
    }
    // Frames fill the sheet row by row: frame 7 goes to column 2 of row 1, at 480, 150.
    const SDL_Rect to{frame % kColumns * kWidth, frame / kColumns * kHeight, kWidth, kHeight};
    SDL_BlitSurfaceScaled(&from, &part, &sheet, &to, SDL_SCALEMODE_LINEAR);
}

// Writes its files only after the last part, so a clip broken off on the way leaves nothing new
// behind.
void makeClip(PreviewGame& game, const Clip& clip, const std::string& folder) {
    const PreviewPicture sheet(
        SDL_CreateSurface(kColumns * kWidth, kFrames / kColumns * kHeight, SDL_PIXELFORMAT_RGB24));
    const int parts = static_cast<int>(clip.parts.size());
    int drawn = 0;
    for (int part = 0; part < parts; ++part) {
        // Made afresh for each part, so that no change carries over from the one before.
        Settings settings;
        settings.applyPreset(clip.look);
        // Set after the preset and before the part's own change, so that a part can still choose
        // another time.
        settings.timeOfDay = 0;
        clip.parts[static_cast<std::size_t>(part)](settings);
        // A clip with a cut of its own needs the interface in the picture, the others only the
        // battlefield.
        const bool whole = clip.cut.w != 0;
        game.wholeSettings = whole;
        game.begin(settings, whole ? PreviewShot::Overview : PreviewShot::Battle);
        game.view = clip.view;
        // Steps until the game reports that it is ready; the session is asked for only after that.
        while (!game.step())
            if (toldToEnd()) return;
        Stage stage{game.session(), part};
        // Shares the frames without losing one to rounding: three parts get 6, 7 and 7. The
        // running total in drawn carries on across the parts and gives the place on the sheet.
        stage.frames = kFrames * (part + 1) / parts - drawn;
        // Holds a reference to this part's Stage, which is why it is taken off again when the part
        // ends.
        game.over = [&](Ui& ui) { drawOver(ui, stage); };
        for (; stage.frame < stage.frames; ++stage.frame, ++drawn) {
            if (toldToEnd()) return;
            // Reset before the act, so a button or a place between ticks lasts for one frame only.
            // The pointer and the caption stay until they are changed.
            stage.button = 0;
            stage.between = -1;
            if (clip.act) clip.act(stage);
            // Two ticks to a frame, or one in slow motion. If the act asked for a place between
            // ticks, none passes and the frame is drawn there instead.
            for (int ticks = clip.act == slowMotion ? 1 : 2; ticks > 0 && stage.between < 0; --ticks)
                game.step();
            if (stage.between >= 0) game.drawBetween(stage.between);
            const PreviewPicture picture = game.picture(false);
            adjust(*picture, stage);
            // Only this cut shows the two buttons at the places that are painted over.
            if (SDL_RectsEqual(&clip.cut, &kPanel)) leaveWordsOut(*picture);
            copyFrame(*picture, clip.cut, *sheet, drawn);
        }
        game.over = nullptr;
    }
    const std::string file = folder + "/" + clip.name;
    // The writer takes no row length, so the sheet's rows must have no padding: 1200 pixels of 3
    // bytes make 3600, a multiple of 4. A failure is thrown, and the caller counts it against this
    // clip.
    if (!stbi_write_jpg((file + ".jpg").c_str(), sheet->w, sheet->h, 3, sheet->pixels, kQuality))
        throw std::runtime_error("cannot write " + file + ".jpg");
    // Whoever plays the clip can read the grid from this line: frames=20 cols=5 w=240 h=150
    // fps=10.
    std::ofstream(file + ".txt") << "frames=" << kFrames << " cols=" << kColumns << " w=" << kWidth
                                 << " h=" << kHeight << " fps=" << kFps << "\n";
}

} // namespace

// The result serves as an exit code: 0 if at least one clip was rendered and none failed,
// otherwise 1, also when the folder cannot be made or the run is told to end.
int renderOptionClips(SDL_Renderer* renderer, render::TextRenderer& text, const std::string& dataDir,
                      const std::string& folder, const std::string& only) {
    if (std::string error; !safefs::ensureDir(folder, &error)) {
        SDL_Log("--render-clips: %s", error.c_str());
        return 1;
    }
    render3d::TerrainBaker::hasTime = true;
    int failures = 0;
    bool any = false;
    // One game serves the whole table, so the scene is loaded once.
    PreviewGame game(renderer, text, loadPreviewScene(dataDir), Settings());
    for (const Clip& clip : clips()) {
        if (toldToEnd()) return 1;
        if (!only.empty() && only != clip.name) continue;
        any = true;
        // Caught for each clip, so that one failure does not cost the rest.
        try {
            makeClip(game, clip, folder);
            SDL_Log("--render-clips: %s", clip.name);
        } catch (const std::exception& error) {
            SDL_Log("--render-clips: FAILED %s (%s)", clip.name, error.what());
            ++failures;
        }
        SDL_RenderPresent(renderer); // without it the driver keeps all that was drawn
    }
    if (!any) SDL_Log("--only-clip %s: there is no such clip", only.c_str());
    return !any || failures > 0;
}

} // namespace vyr::platform
