// One running game: it owns the world and everything that shows it, turns time into ticks, and input into
// orders. The application builds it, hands it events and frames, and reads what it asks for.
//
// Three spaces of coordinates, told by the names: window points (SDL's), screen pixels (of the render output;
// events arrive in these) and world pixels (32 to a cell).
//
// The functions are grouped by the file that defines them.
#pragma once

#include "game/missions/score.h"
#include "game/saves/replay.h"
#include "game/saves/save_file.h"
#include "game/world/world.h"
#include "platform/data/game_data.h"
#include "platform/data/save_slots.h"
#include "platform/session/keys.h"
#include "platform/session/resolution3d.h"
#include "platform/session/session_config.h"
#include "platform/sound/channel_output.h"
#include "platform/sound/movies.h"
#include "platform/ui/ui.h"
#include "render/battlefield/bloom.h"
#include "render/battlefield/camera_smoother.h"
#include "render/battlefield/control_groups.h"
#include "render/battlefield/cursor_choice.h"
#include "render/battlefield/hdr.h"
#include "render/battlefield/map_renderer.h"
#include "render/battlefield/motion.h"
#include "render/battlefield/scene_lights.h"
#include "render/hud/command_panel.h"
#include "render/hud/minimap.h"
#include "render/hud/order_feedback.h"
#include "render/hud/sidebar.h"
#include "render/sprites/art_pack.h"
#include "render/sprites/tile_atlas.h"
#include "render/wildlife/wildlife.h"

#include <SDL3/SDL_timer.h>

#include <array>
#include <functional>
#include <future>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <tuple>
#include <vector>

namespace vyr::render {
class ClassicSidebar;
class PhoneHud;
struct ClassicAction;
} // namespace vyr::render

namespace vyr::render3d {
struct Camera3D;
struct CameraPose;
class ModelLibrary;
class ModelRenderer;
class Renderer3D;
class TerrainBaker;
} // namespace vyr::render3d

namespace vyr::platform {

class InGamePages;
class CheatMenu;
class NetPlay;

class Session {
public:
    using PointerMode = render::PointerMode;

    // ---------------------------------------------------------------- session.cpp

    // Builds the world. Throws when it cannot be built.
    Session(SDL_Renderer* sdlRenderer, std::unique_ptr<GameData> gameData, Settings& userSettings,
            Audio* audio, SoundBank* bank, const SessionConfig& sessionConfig);
    ~Session();
    Session(const Session&) = delete;
    Session& operator=(const Session&) = delete;

    // The same game from its beginning, at the next update.
    void requestRestart() { restartRequested = true; }
    void restart();
    const std::string& title() const; // of the game: its title, else its map

    // ---------------------------------------------------------------- create_world.cpp

    void createWorld();

    // ---------------------------------------------------------------- start_hooks.cpp: for tests and
    // pictures

    void runStartHooks();
    void runTicksAhead();
    void playVfxDemo(); // before a tick
    void selectAtStart();
    void applySidebarWords();

    // ---------------------------------------------------------------- layout.cpp

    // Divides the render output between battlefield and panels. Cheap; whoever needs the places calls it.
    void layout();
    bool overUi(float screenX, float screenY) const; // a panel lies there
    bool onBattlefield(float screenX, float screenY) const;

    // ---------------------------------------------------------------- touch.cpp: for the touch controls

    enum class TouchZone { Battlefield, Radar, Interface, PhoneElement, Overlay }; // buttons over everything
    enum class TouchCommand { Stop, Deploy, Guard, Back, Deselect, TacticalPause };
    TouchZone touchZone(float x, float y) const;
    enum class TouchIcon { None, Single, Queued }; // queued: made in numbers, or without end
    TouchIcon touchIcon(float x, float y) const;
    SDL_FRect touchBattlefield() const;
    bool toBattlefield(float& x, float& y) const;
    bool touchPlacing() const;
    bool touchConfirms(SDL_FPoint shown, SDL_FPoint tapped) const;
    void touchPan(float dx, float dy);
    void touchPanEnd(bool release); // `release`: the view may coast on
    void touchZoom(float factor, float x, float y);
    void touchRotate(float angle);
    bool touchTapNothing(float x, float y);
    void touchCommand(TouchCommand command);
    void touchActivity();
    bool touchGroupUsed(int group) const;
    int touchQuickType(float x, float y) const; // -1: no unit's icon
    bool touchQuickPinned(int type) const;
    void touchTogglePin(int type);
    bool touchSwipe(float x0, float y0, float dx, float dy);

    // ---------------------------------------------------------------- phone.cpp

    float phoneIconPx() const;
    float phoneAlpha() const;
    float pageScale() const; // of pages and panels over the game; on a phone fingers must hit them
    float pageTextScale() const;
    render::UiSkin* phoneSkin() const; // null outside the phone layout

    // ---------------------------------------------------------------- update.cpp

    void update(); // once a frame
    bool cameraBeyond() const;
    void keepCameraInBounds();

    // ---------------------------------------------------------------- preview.cpp: for example pictures

    void previewCamera(float worldX, float worldY, float zoom, float tilt, float yaw); // degrees
    void previewTick();
    void previewBetween(double part) { ticksOwed_ = part; } // of a tick
    SDL_Rect battlefieldRect() const;                       // screen pixels

    // ---------------------------------------------------------------- ticks.cpp

    void stepSimulation(double seconds);
    void runTicks(int count); // without drawing
    std::string messageText(int code) const;

    // ---------------------------------------------------------------- game_state.cpp

    enum class End { Running, Won, Lost };
    End endState() const;
    bool over() const; // nothing is left for the player to do; a replay is watched on
    bool ruleCheats() const;
    bool ruleTacticalPause() const;
    bool ruleExtendedQueue() const;
    bool ruleAttackMove() const;
    int ruleTicksPerSecond() const;
    bool tacticalPauseAvailable() const;
    void toggleTacticalPause();
    float upgradePulse() const; // 0 to 1; negative: no reminder
    void playSide(int next);
    void cycleViewSide();
    game::ScoreInput scoreInput() const;

    // ---------------------------------------------------------------- saving.cpp

    // An empty label keeps the game's title; `quiet`: without a word from the advisor.
    bool saveToSlot(int slot, std::string& error, const std::string& label, bool quiet);
    void autoSaveTick();
    bool leaveForSlot(int slot, std::string& error); // false: it cannot be loaded, the game goes on
    // Takes over a loaded world. Throws when it is damaged.
    void applySave(const game::SaveMeta& meta, std::span<const std::uint8_t> bytes);

    // ---------------------------------------------------------------- game_sound.cpp

    void uiSound(const char* name);
    void vessenSpeech(const char* cue, bool always); // the advisor of the player's house
    void unitResponse(bool confirm);                 // the voice of what is selected
    void unitVoice(int type, bool confirm);
    void playSoundEvents();
    void playDropInSounds();
    int sfxVolume() const; // 0 to 100

    // ---------------------------------------------------------------- events.cpp

    void handleEvent(const SDL_Event& event); // mouse positions in screen pixels
    void pointAt(SDL_FPoint place);           // moves the pointer without an event
    // True: it was for the other players of a network game. Where the toolkit gets events first, under the
    // menu and after the end, these must not reach it.
    bool overlayEvent(const SDL_Event& event);
    void dropHeldInput(); // ends every drag and lets go of pressed buttons

    // ---------------------------------------------------------------- keys.cpp

    KeyContext keyContext() const;
    bool doHotkey(KeyAction action); // false: the key is still free
    void controlGroup(int group, bool assign, bool add);
    void groupPressed(int group, bool assign); // after it: brings the group into view at the second press

    // ---------------------------------------------------------------- selection.cpp

    void deselectAll();
    bool anyUnitSelected() const;
    bool takesDeployOrder(const game::Unit& unit) const;                      // one's own
    bool clickDeploys(const game::Unit& unit);                                // this one on it
    void selectInRect(float x0, float y0, float x1, float y1, bool add);      // screen pixels
    bool originalBoxSelect(float x0, float y0, float x1, float y1, bool add); // false: nothing was inside
    void selectNextUnit();
    bool selectVisibleUnitsOfTypeAt(float screenX, float screenY, bool add);
    void centreOnSelection();
    void centreOnBase();

    // ---------------------------------------------------------------- clicks.cpp

    bool attackMoveHeld() const;
    bool attackMoveActive() const;
    bool attackMoveClick(float worldX, float worldY);
    bool radarOn() const;
    bool minimapNavigate() const; // the minimap moves the view even without radar
    bool minimapPoint(float screenX, float screenY, float& worldX, float& worldY) const;
    bool centreFromMinimap(float screenX, float screenY);
    void cancelPlacement() { input.placing = -1; }

    // ---------------------------------------------------------------- cursor.cpp

    struct Pointer {
        render::Cursor cursor = render::Cursor::Arrow;
        float scale = 1;
        bool hq = true;
    };
    Pointer cursorAt(float screenX, float screenY);
    bool showsWholeLook() const; // false: this machine cannot, and shows something simpler

    // ---------------------------------------------------------------- view.cpp

    const game::Unit* screenToWorld(float screenX, float screenY, float& worldX, float& worldY,
                                    bool pick) const;
    bool beyondMap(float screenX, float screenY) const;
    float withinZoom(float zoom) const; // kept to the limits of the look in use; without the density
    // Shows that a point on the land around the map is no place for orders.
    void markOutside(float screenX, float screenY, bool click);
    float infantryScaleDrawn() const;
    void refreshBoxAnchor();
    void panView(float worldDx, float worldDy, bool slide = false);
    void zoomAround(float factor, float screenX, float screenY);
    void smoothZoom(float factor, float screenX, float screenY);
    void pinchZoom(float scale);
    void applyCameraSmoothing(float seconds, float scrollX, float scrollY);
    void glideViewOn(float worldX, float worldY);
    void centreViewOn(float worldX, float worldY);

    // ---------------------------------------------------------------- look3d.cpp

    // The 3D look draws the battlefield; false where it cannot.
    bool in3d() const;
    void resetCamera3d(); // north up
    // Where a map point is seen; false: nowhere.
    bool worldToScreen(float worldX, float worldY, float& screenX, float& screenY) const;

    // ---------------------------------------------------------------- frame.cpp

    void render(Ui& ui);

    // ---------------------------------------------------------------- lighting.cpp

    bool prepareLighting(const float (&area)[4]); // world pixels; false: plain daylight
    void updateGround2d(bool lit);
    int sharedHour() const;
    void updateWildlife(const float (&area)[4], float seconds);

    // ---------------------------------------------------------------- look.cpp

    void syncGraphics();      // follows the settings; cheap when nothing changed
    bool readsModels() const; // the 3D look still waits for them; syncGraphics takes them over

    // ---------------------------------------------------------------- pause_menu.cpp

    void setPaused(bool on);
    void showPausePage(const std::string& name);
    void drawPauseMenu(Ui& ui);
    void drawEndPrompt(Ui& ui);

    // ---------------------------------------------------------------- classic.cpp

    // The original look has the older game's panels. Battlefield and mouse then live in a picture that is
    // enlarged to the screen.
    bool classicOn() const { return originalLook() && classic_; }
    SDL_FPoint toPicture(float screenX, float screenY) const;
    SDL_FPoint toScreen(float fieldX, float fieldY) const; // from a place of the battlefield

    // ---------------------------------------------------------------- classic_peek.cpp

    bool classicPeek() const;         // the battlefield shows as the older game drew it
    bool classicPeekPress(bool down); // false: there is no such view

    // ---------------------------------------------------------------- cheats.cpp

    void openCheats(bool fromPause); // closing it leads back to the pause menu, else into the game

    // ---------------------------------------------------------------- pause_slots.cpp, pause_briefing.cpp

    void showPauseSlots(bool save);
    bool hasBriefing();

    // ---------------------------------------------------------------- scripted_input.cpp, input_check.cpp

    void applyDemoInput(double seconds);
    void applyCameraMove(double seconds);
    void applyDemoClicks(double seconds);
    void inputCheck();

    // --- Set by the application ----------------------------------------------------------------------------
    Movies* movies = nullptr;
    double fixedFrameSeconds = 0; // each frame advances the game by this much; 0: by the clock
    bool touchInput = false;
    float touchRowShare = 0; // of the battlefield's height: the touch buttons lie over it, at the bottom

    // --- Read by the application ---------------------------------------------------------------------------
    enum class Leave { Stay, ToMenu, Quit, LoadSlot };
    Leave leave = Leave::Stay;
    int slotToLoad = -1;
    bool paused = false;
    bool phoneLayout = false; // decided by layout()
    struct Phone {
        bool hudCollapsed = false, drawerOpen = false;
        bool reopenDrawer = false;              // once the building has its place
        int minimapMode = 0;                    // 0 normal, 1 large, 2 hidden
        bool hudIdle = false, hudAwake = false; // faded, or never
        SDL_FRect safeRect{};
        std::uint64_t lastTouchNs = 0; // or press
        bool pinsChanged = false;
    } phone;
    std::vector<int> quickPins; // unit types that stand first among the phone's icons
    bool endMoviePlays = false; // of a network game, which goes on under it
    std::string notice;         // taken and emptied, like the next
    std::string musicRequest;
    std::unique_ptr<GameData> data;
    std::unique_ptr<game::World> world;
    std::shared_ptr<NetGame> netGame;

    // --- The view ------------------------------------------------------------------------------------------
    int side = 0; // the viewed one, as a rule the player's
    render::Camera camera;
    render::CameraSmoother smoother;
    int outputWidth = 0, outputHeight = 0; // screen pixels, like the next three
    int viewWidth = 0;                     // of the battlefield's picture, which may run on under the panels
    int fieldWidth = 64, fieldHeight = 64; // of the battlefield beside them
    float density = 1;                     // pixels to a window point
    SDL_FRect minimapRect{};

    // --- Input ---------------------------------------------------------------------------------------------
    struct Input {
        float x = 0, y = 0; // the pointer
        bool rightHeld = false, rightDragged = false;
        float rightX = 0, rightY = 0; // where it was pressed
        bool leftHeld = false;        // on the battlefield: a click or a box
        float leftX = 0, leftY = 0;
        float leftWorldX = 0, leftWorldY = 0; // the same point, which a moving view keeps in place
        bool minimapDrag = false;
        bool rotating = false; // the 3D camera, by the middle button
        bool dragsView() const { return (rightHeld && rightDragged) || rotating || minimapDrag; }
        PointerMode mode = PointerMode::None;
        int weapon = 0;          // that is being aimed
        int placing = -1;        // the building type that waits for its place
        bool canPlace = false;   // and did so after the last tick
        bool attackMove = false; // the next click is one
        struct ClickedUnit {
            int slot = -1;
            float x = 0, y = 0; // where the click was, in world pixels
        };
        ClickedUnit clickedUnit{}; // one's own, by the last click on the battlefield
        int lastGroup = -1;        // recalled, and when
        std::uint64_t lastGroupNs = 0;
        // When the event came that is handled now. In a slow picture many wait for the same frame.
        std::uint64_t eventNs = 0;
        void came(const SDL_Event& event) {
            eventNs = event.common.timestamp ? event.common.timestamp : SDL_GetTicksNS();
        }
        std::uint64_t unitClickNs = 0; // the last click on one's own unit
        struct Press {
            SDL_FPoint at{};
            std::uint64_t ns = 0;
            bool onField = false;     // and not on a page or panel above it
            SDL_FPoint world{};       // the place that it met,
            int side = -1, slot = -1; // the unit there,
            SDL_FPoint unit{};        // and where that was
            Uint8 button = 0;         // which one met them; none if a panel took it
        };
        Press press{}; // the last one
    };
    Input input;

    // --- Everything else -----------------------------------------------------------------------------------
    struct MessageLine {
        std::string text;
        std::uint32_t until = 0; // tick
    };
    std::vector<MessageLine> messages;
    bool restartRequested = false;
    bool tacticalPause = false;
    render::ControlGroups groups;
    game::SoundSystem sound;

private:
    struct ScrollState {
        int dx = 0, dy = 0; // directions held
        bool atEdgeX = false, atEdgeY = false;
    };
    struct Bounds {
        float low = 0, high = 0;
    };
    enum class SlotPage { None, Save, Load };
    // Brightness, contrast, gamma, saturation, natural grade and effects intensity.
    using Picture = std::tuple<int, int, int, int, bool, int>;
    struct PauseState {
        bool fresh = false; // the next frame sets the keyboard focus
        bool options = false;
        bool adjust = false; // over the options page
        Picture pictureBefore;
        int optionsTab = 0;
        float optionsScroll = 0;
        int optionsRows = 0; // drawn last
        SlotPage slots = SlotPage::None;
        int slotRow = 0;
        float slotScroll = 0;
        std::string slotMessage;
        bool briefing = false;
        float briefingScroll = 0;
        std::uint64_t endShownAt = 0; // ms; 0: the game has not ended
        bool endPromptShown = false;
    };
    struct Briefing {
        bool built = false;
        std::string title, text;
    };

    game::Side& ownSide() const { return world->sides[static_cast<std::size_t>(side)]; }
    bool originalLook() const { return look_ == Settings::kOriginalLook; }
    bool smoothsMotion() const { return !originalLook() && settings_.smoothMotion; }
    bool modernControls() const { return settings_.controls == 1 && !touchInput; }
    static SDL_FPoint placeOf(const game::Unit& unit) { // world pixels
        return {static_cast<float>(game::pixelOf(unit.x)), static_cast<float>(game::pixelOf(unit.y))};
    }

    // session.cpp
    float startZoom() const;

    // create_world.cpp
    std::unique_ptr<game::World> makeWorld();
    std::unique_ptr<game::World> makeLocalWorld(const GameData& of) const; // for one player, at its start
    void forgetOldWorld();                                                 // nothing of it may carry over
    void applyRuleSwitches();
    void placeStartCamera();

    // update.cpp
    Bounds cameraBounds(int mapCells, int viewPixels, float covered = 0) const; // in view pixels
    Bounds cameraBoundsX() const { return cameraBounds(world->width, fieldWidth); }
    Bounds cameraBoundsY() const;
    double frameSeconds();
    void disarmAttackMove();
    void scrollView(double seconds);

    // saving.cpp
    SDL_FPoint savedMargin(float zoom) const;
    void saveView(game::SaveMeta& meta) const;

    // ticks.cpp
    void localHooks();
    void afterTick();
    void takeMissionRequests();

    // game_sound.cpp
    // The film after a network game has the sound for itself, though the game goes on.
    bool audible() const { return audio_ && audio_->open() && bank_ && !endMoviePlays; }
    const char* vessenPrefix() const; // null: the house has no advisor
    void requestSpeech(int sample, bool always, int throttle, int priority);
    int sampleOf(const game::SoundEvent& event) const;
    game::SoundView soundView() const;

    // events.cpp
    void dragView(float dx, float dy);
    void endViewDrag(); // the view glides on
    void routeEvent(const SDL_Event& event);
    bool panelPress(const SDL_MouseButtonEvent& event);
    bool meansPanelAbove(const Input::Press& before) const;
    void mouseMotion(const SDL_MouseMotionEvent& event);
    void mousePress(const SDL_MouseButtonEvent& event);
    void mouseRelease(SDL_MouseButtonEvent event);
    void meet(const SDL_MouseButtonEvent& event);
    void meanWhatWasPressed(SDL_MouseButtonEvent& release);
    void mouseWheel(const SDL_MouseWheelEvent& event);
    bool isTrackpad(const SDL_MouseWheelEvent& event);
    void panByScroll(const SDL_MouseWheelEvent& event);
    void panelCommand(render::CommandPanel::Command command);
    void sidebarAction(const render::Sidebar::Click& click);
    void aimWeapon(int kind);
    void unitIconClick(int type, bool right);
    bool sidebarLive(float screenX, float screenY) const;
    void loadQuickBuild();
    void saveQuickBuild();
    void togglePointerMode(PointerMode mode);

    // phone.cpp
    void layoutPhone();
    bool phoneMouseDown(float x, float y, int button);
    void phoneWeapon(int type);
    void makeRoomFor(render::Sidebar::Action action);
    void renderPhoneUi();

    // layout.cpp
    void divideOutput();
    void setPanelOpacity();

    // keys.cpp
    void keyPress(const SDL_KeyboardEvent& event);
    void groupKey(const SDL_KeyboardEvent& event);

    // selection.cpp
    void clickedOn(const game::Unit& unit);
    game::Unit* unitClickedAgain(float screenX, float screenY);
    void selectOnly(game::Unit& unit);
    void selectAt(float worldX, float worldY, bool add);

    // clicks.cpp
    bool unexplored(int cellX, int cellY) const;
    game::SmartOrder order(int worldX, int worldY, bool attack, bool move);
    void moveSelected(int cellX, int cellY);
    void feedback(game::SmartOrder order, float worldX, float worldY);
    void modernLeftRelease(const SDL_MouseButtonEvent& event, bool box);
    void modernRightClick(float screenX, float screenY);
    void originalLeftRelease(const SDL_MouseButtonEvent& event, bool box);
    void originalLeftClick(float screenX, float screenY);
    void originalUnitClick(game::Unit& unit, int px, int py);
    void originalBuildingClick(game::Building& building, int px, int py);
    game::SmartOrder leftOrder(int px, int py);
    void placementPress(float screenX, float screenY, int button);
    void pointerModeClick(float screenX, float screenY);
    bool minimapOrder(float worldX, float worldY, bool right);
    void minimapPress(float worldX, float worldY, int button);

    // view.cpp
    void snapToDrawnInfantry(float& worldX, float& worldY) const;
    const game::Unit* unitUnder(float worldX, float worldY) const;

    // frame.cpp
    void testRestarts();
    void logDriving();
    void followDebugCamera();
    void pumpArt();
    void drawBattlefield(float seconds);
    void drawBattlefield2d(float seconds, render::VehicleMotion* vehicles);
    void configureMap(float seconds, bool lit, render::VehicleMotion* motion);
    void drawSelectionBox();

    // placement_preview.cpp
    SDL_Point placementTile(float screenX, float screenY) const;
    void drawPlacement();
    void paintPlacementCell(int cellX, int cellY, bool free, render::Colour fill, render::Colour line);

    // frame_hud.cpp
    void drawMessages();
    void drawEndPicture();
    void drawHud(Ui& ui);
    void drawMinimap();
    void drawTooltips();
    void drawTacticalPauseMark(float centreX, float top, float textSize);

    // lighting.cpp
    std::array<float, 3> paintedSun() const;
    render::Rgb averageLight(const render::SceneLight& light) const;

    // look3d.cpp
    struct ModelChoice { // where the 3D models come from
        int source = -1;
        std::string pack, image;
        bool reimagined = false;

        bool operator==(const ModelChoice&) const = default;
    };
    void sync3d();
    void syncModels();
    std::function<std::unique_ptr<render3d::ModelRenderer>()> modelReader(const ModelChoice& choice) const;
    void takeModels(std::unique_ptr<render3d::ModelRenderer> models, const ModelChoice& choice);
    void logModelCoverage() const;
    float tiltZoomDelta() const;
    void setTilt(float tilt); // without what the zoom adds
    void turnCamera3d(double seconds);
    bool richGround() const;
    render3d::CameraPose pose3d() const;
    render3d::Camera3D wantedCamera3d() const;
    bool mapInStorm3d(SDL_FRect& place) const;
    SDL_FRect centreRange3d() const;
    SDL_FPoint viewCentre() const; // of the battlefield's picture, world pixels
    void setViewCentre(float worldX, float worldY);
    SDL_FPoint fieldCentre3d() const;
    void centreView3d(float worldX, float worldY);
    void keepCamera3dInBounds();
    void keepMapInWindow3d(const SDL_FRect& place);
    void panView3d(float dx, float dy, bool slide);
    void zoom3d(float factor, float screenX, float screenY);
    bool pick3d(float screenX, float screenY, float& worldX, float& worldY, bool pick) const;
    bool unitInBox3d(const game::Unit& unit, const SDL_FRect& box) const;
    std::vector<SDL_FPoint> viewFootprint3d() const;
    void fillCell3d(int cellX, int cellY, SDL_FColor fill, SDL_FColor line) const;
    void drawBattlefield3d(float seconds, render::VehicleMotion* vehicles, const render::SmoothDrive* drive);

    // look.cpp
    void changeLook();
    void syncVisuals();
    void syncArt();
    void syncUiArt();
    void syncTerrain();
    render::Hdr* hdrIfOn();

    // pause_menu.cpp
    void closePausePages(); // back to the first one
    SDL_FRect pausePanel(Ui& ui, float width, float height) const;
    void drawPauseMain(Ui& ui);
    void resume() { setPaused(false); }

    // classic.cpp
    void makeClassicSidebar();
    void layoutClassic();
    bool handleClassicEvent(SDL_Event& event);
    void classicAction(const render::ClassicAction& action);
    void playClassicSounds();
    void beginClassicFrame();
    void endClassicFrame();

    // classic_peek.cpp
    bool classicPeekKey(const SDL_KeyboardEvent& event);
    void ensureClassicPeek();
    void drawClassicPeek();
    void drawClassicPeekLabel();

    // replay_bar.cpp
    double replaySpeedFactor() const; // 0: paused
    bool handleReplayEvent(const SDL_Event& event);
    bool replayKey(SDL_Keycode key); // false: not one of its keys
    SDL_Keycode replayButtonAt(float x, float y) const;
    void drawReplayBar(Ui& ui);

    // cheats.cpp
    void drawCheats(Ui& ui);
    void closeCheats();
    bool cheatPlacing() const;
    void stopCheatPlacing();
    bool cheatKey(const SDL_KeyboardEvent& event); // false: not its key
    void cheatPress(float screenX, float screenY, int button);
    void drawCheatPlacement(Ui& ui);

    // classic_pause.cpp
    bool classicPages() const { return classicOn() && !netGame; } // the older game's own pause pages
    InGamePages& classicPause(Ui& ui);
    void drawClassicPause(Ui& ui);
    void drawReplayPrompt(Ui& ui);

    // pause_adjust.cpp
    Picture picture() const;
    void setPicture(const Picture& picture);
    void openLiveAdjust();
    void drawLiveAdjust(Ui& ui);

    // pause_options.cpp, pause_slots.cpp, pause_briefing.cpp
    void drawPauseOptions(Ui& ui);
    void openSlots(bool save);
    void drawPauseSlots(Ui& ui);
    void slotAction(int row);
    std::string recapFile() const;
    void buildBriefing();
    void openBriefing();
    void drawPauseBriefing(Ui& ui);

    // start_hooks.cpp
    void addDemoScenes();
    void showBuildUp();
    void buildDemoBase();
    void demoPlace(int type, int cellX, int cellY);

    SDL_Renderer* renderer_;
    Settings& settings_;
    SessionConfig config_;
    Audio* audio_;
    SoundBank* bank_;
    ChannelOutput soundOut_;
    int landingSound_ = -2; // "not looked up yet"

    // Drawing. Each is built from those above it.
    std::unique_ptr<render::ArtPack> artPack_, iconPack_;
    std::unique_ptr<render::TileAtlas> atlas_;
    std::unique_ptr<render::SpriteCache> sprites_;
    std::unique_ptr<render::MapRenderer> map_;
    std::unique_ptr<render3d::TerrainBaker> baker_; // null: the map's tiles are its ground
    bool bakerFailed_ = false;
    std::unique_ptr<render::VehicleMotion> vehicles_;
    std::unique_ptr<render::Minimap> minimap_;
    std::unique_ptr<render::TextRenderer> text_;
    std::unique_ptr<render::UiSkin> skin_;
    std::unique_ptr<render::CommandPanel> panel_;
    std::unique_ptr<render::SpriteCache> icons_;
    std::unique_ptr<render::Sidebar> sidebar_;
    std::unique_ptr<render::SpriteCache> uiSprites_;
    render::OrderFeedback feedback_;
    render::MotionInterpolator motion_;
    render::SmoothDrive drive_;

    // What the drawing objects were last built for (look.cpp)
    int look_ = 0; // of Settings
    std::string artChoice_, iconChoice_, atlasKey_;
    render::PackAnchors anchors_;
    std::unique_ptr<render::Hdr> hdr_;
    bool spriteBudget_ = false;

    // The 3D look (look3d.cpp)
    struct Look3D {
        std::unique_ptr<render::SpriteCache> oldSprites; // without an art pack; null: not needed yet
        std::unique_ptr<render3d::Renderer3D> renderer;  // null: the battlefield is drawn flat
        std::unique_ptr<render3d::ModelRenderer> models;
        ModelChoice chosen;                                            // for which they were read
        std::future<std::unique_ptr<render3d::ModelRenderer>> reading; // others, on a thread of its own
        ModelChoice readingFor;
        float yaw = 0, tilt = 0.61f; // radians; the zoom adds to the tilt
        bool manualTilt = false;     // unless it was given
        bool jump = true;            // the next picture has nothing to do with the last
        bool gaveUp = false;         // for the rest of the game
        int failuresBefore = 0;
        Resolution3D resolution;
        double workMs = 0; // of the last frame
    };
    Look3D look3d_;

    // Light (lighting.cpp)
    render::SceneLight light_;
    std::unique_ptr<render::SceneLights> lamps_;
    std::unique_ptr<render::Bloom> bloom_;
    std::vector<std::uint8_t> litBuildings_, litUnits_;
    double cycleClock_ = 0; // seconds
    std::unique_ptr<render::Wildlife> wildlife_;
    double wildlifeClock_ = 0; // seconds they have lived
    std::uint32_t wildlifeTick_ = 0;

    // Time
    std::uint64_t lastFrameNs_ = 0, lastDrawNs_ = 0;
    double ticksOwed_ = 0;
    double flickerOwed_ = 0;     // seconds
    double lastMotionTick_ = -1; // with its fraction
    std::uint64_t frames_ = 0;

    std::unique_ptr<game::ReplayPlayer> replayPlayer_;
    struct ReplayView {
        int speed = 3, speedBeforePause = 3; // steps; 0: paused
        bool wholeMap = false;
        struct Button {
            SDL_FRect rect;
            SDL_Keycode key;
        };
        std::vector<Button> buttons; // stand in for the keys where fingers play
    } replayView_;
    render::ScrollClassifier scrollDevice_;
    ScrollState scrolling_;
    std::optional<SDL_FPoint> mouseAtStart_;
    bool mouseMoved_ = false;
    render::Cursor lastCursor_ = render::Cursor::Arrow;
    float prefetchX_ = 0, prefetchY_ = 0;
    int radarOffFrames_ = 65;
    int lastAutoSave_ = -1; // tick
    bool wonSaveDone_ = false, loadedWon_ = false;
    PauseState pause_;
    std::unique_ptr<InGamePages> classicPause_; // made when it is first needed
    std::string classicPage_;                   // that opens first; empty: the menu
    bool replayPrompted_ = false;               // for this game
    std::optional<SDL_FPoint> pointerOverMenu_; // where it went while the game was paused
    SDL_FRect endPicture_{};                    // on the screen; the prompt stands below it
    Briefing briefing_;
    std::vector<SaveSlot> slotList_;
    // The original look's picture (classic.cpp)
    std::unique_ptr<render::ClassicSidebar> classic_; // null: without its art
    render::TexturePtr picture_;
    SDL_FRect picturePlace_{}; // on the screen
    float pictureScale_ = 1;
    int fieldTop_ = 0;        // of the battlefield in it
    SDL_FPoint pausedView_{}; // the middle of the view when the pause began
    SDL_FPoint picturePointer_{};

    // The look at the older game's picture (classic_peek.cpp)
    struct ClassicPeek {
        bool held = false, toggled = false;
        // The 3D view reaches further out than this one: it is back where it was if nobody moved it
        // meanwhile.
        bool pushed = false;
        render::Camera before, kept;
        std::unique_ptr<render::TileAtlas> atlas;
        std::unique_ptr<render::SpriteCache> sprites;
        std::unique_ptr<render::MapRenderer> map;
        render::TexturePtr picture;
    } peek_;

    std::unique_ptr<CheatMenu> cheats_; // once opened
    bool cheatsOpen_ = false, cheatsFromPause_ = false;

    std::map<int, int> quickCounts_; // unit types built from the sidebar
    std::unique_ptr<render::PhoneHud> phoneHud_;
    bool touchPanning_ = false;

    // Clocks of scripted input, in seconds, and what it holds down
    double demoClock_ = 0, clickClock_ = 0, cameraClock_ = 0, cameraLogTime_ = 0;
    int demoScroll_ = 0;
    struct FileCloser {
        void operator()(std::FILE* file) const { std::fclose(file); }
    };
    std::unique_ptr<std::FILE, FileCloser> cameraLog_;

    std::unique_ptr<NetPlay> netPlay_; // the other players; null: there are none. Goes first

    friend struct InputCheck;
    friend class NetPlay;
};

} // namespace vyr::platform
