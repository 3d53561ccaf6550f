// One frame of a running game, from the ground up to the panels. What is changed in the world for drawing
// (units between two ticks, the viewed side's shroud) is put back before anything may be saved.
#include "platform/base/environment.h"
#include "platform/session/net_play.h"
#include "platform/session/rally.h"
#include "platform/session/session.h"
#include "render/drawing.h"
#include "render/frame_probe.h"
#include "render/hud/classic_sidebar.h"
#include "render/sprites/patience.h"

#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <numbers>
#include <optional>

namespace vyr::platform {

namespace {

using render::FrameProbe;

// Draws one frame of the session and keeps the clocks that run by real time beside the world's
// ticks. render() settles layout and camera, then draws the battlefield, messages, end picture and
// panels while the shroud is swapped, and last the menus, votes and replay bar. drawBattlefield()
// sets up the motion helpers and hands over to the peek, 3D or 2D path; the 2D path fills the
// map's per-frame fields in configureMap() before it draws. Several of those fields are borrowed
// pointers, which drawBattlefield() clears once the picture is done.
constexpr double kFlickerStep = 1.0 / 60;

// The cells hold what the viewed side has explored while it lives.
class ViewShroud {
public:
    // The same swap runs at both ends, so the second undoes the first. A copy would swap once more
    // when it died and leave the wrong cells in the world, hence no copying.
    explicit ViewShroud(game::World& world) : world_(world) { world_.swapViewShroud(); }
    ~ViewShroud() { world_.swapViewShroud(); }
    ViewShroud(const ViewShroud&) = delete;
    ViewShroud& operator=(const ViewShroud&) = delete;

private:
    game::World& world_;
};

} // namespace

void Session::render(Ui& ui) {
    syncGraphics();
    layout();
    testRestarts();
    ++frames_;
    pumpArt();
    followDebugCamera();
    if (config_.cursorAt) {
        pointAt({config_.cursorAt->first, config_.cursorAt->second});
        if (classicOn()) classic_->pointerPinned = true;
    }
    // The older game's picture has whole pixels only.
    const render::Camera exact = camera;
    // Rounded down for the drawing alone: a camera at 100.7 draws at 100, and the fraction comes
    // back from the saved copy below.
    if (classicOn()) camera = {std::floor(camera.x), std::floor(camera.y), camera.zoom};

    SDL_SetRenderDrawColor(renderer_, 0, 0, 0, 255);
    SDL_RenderClear(renderer_);
    if (classicOn()) beginClassicFrame();
    const std::uint64_t now = SDL_GetTicksNS(), before = std::exchange(lastDrawNs_, now);
    // The first frame has nothing to measure from and counts as 0 s. A long stall counts as at
    // most 0.1 s, so animations do not leap after it. A fixed frame time, when set, replaces the
    // measured one.
    const double elapsed = before == 0 ? 0 : std::min(static_cast<double>(now - before) / 1e9, 0.1);
    const auto seconds = static_cast<float>(fixedFrameSeconds > 0 ? fixedFrameSeconds : elapsed);
    {
        const ViewShroud shroud(*world);
        {
            // Only the map, unless the storm around it shows.
            const float right = (static_cast<float>(world->width * 32) - camera.x) * camera.zoom,
                        bottom = (static_cast<float>(world->height * 32) - camera.y) * camera.zoom;
            SDL_Rect area{0, 0, viewWidth, fieldHeight};
            if (!in3d() && !cameraBeyond()) {
                area.w = std::clamp(static_cast<int>(std::ceil(right)), 0, area.w);
                area.h = std::clamp(static_cast<int>(std::ceil(bottom)), 0, area.h);
            }
            const render::ClipGuard clip(renderer_, area);
            drawBattlefield(seconds);
            if (!paused) feedback_.update(static_cast<double>(seconds));
            drawPlacement();
            if (settings_.rallyPoints)
                drawRallyPoint(
                    renderer_, *world, side, camera.zoom, [&](int x, int y) -> std::optional<SDL_FPoint> {
                        SDL_FPoint at{};
                        if (!worldToScreen(static_cast<float>(x), static_cast<float>(y), at.x, at.y))
                            return std::nullopt;
                        return at;
                    });
            drawCheatPlacement(ui);
            drawSelectionBox();
            if (netPlay_ && !originalLook() && !classicPeek()) netPlay_->drawMarkers(ui);
        }
        if (!paused && !tacticalPause) {
            // Flicker decays in steps of 1/60 s whatever the frame rate: a frame of 0.1 s owes
            // about six steps, and one of 1/144 s often none, its time being kept for the next.
            // The cap of eight steps bounds the work after a long fixed frame.
            flickerOwed_ = std::min(flickerOwed_ + static_cast<double>(seconds), 8 * kFlickerStep);
            for (; flickerOwed_ >= kFlickerStep; flickerOwed_ -= kFlickerStep) world->decayFlicker();
        }
        // A message's end is a world tick, not a time of day: one with until 500 goes in the first
        // frame that finds the world at tick 500 or later.
        std::erase_if(messages, [&](const MessageLine& line) { return line.until <= world->ticks; });
        if (classicPeek()) drawClassicPeekLabel();
        if (!classicOn()) drawMessages();
        drawEndPicture();
        if (classicOn())
            endClassicFrame();
        else
            drawHud(ui);
    }
    // Without this a slow scroll of less than a pixel a frame would be rounded away each time. It
    // also drops whatever changed the camera since the copy was taken.
    camera = exact;
    if (paused)
        drawPauseMenu(ui);
    else if (over())
        drawEndPrompt(ui);
    if (netPlay_) netPlay_->draw(ui); // over the menu: votes do not wait for it
    if (replayPlayer_ && !paused) drawReplayBar(ui);
    // Read once per run. The value must be non-empty and not begin with 0, so "1" turns the check
    // on, while "", "0" and "01" leave it off.
    static const bool check = environment("VYR_INPUT_CHECK").find_first_not_of('0') == 0;
    if (check) inputCheck();
}

// For tests: opens the pause menu at the frames that the variable lists, and restarts ten frames later.
void Session::testRestarts() {
    static const std::string list = environment("VYR_TEST_RESTART");
    unsigned long long frame = 0;
    int length = 0;
    // %n gives the length of the number without counting as a result, so 1 means a number was
    // read. "120,300" pauses at frames 120 and 300 and asks for restarts at 130 and 310. The end
    // of the text or anything that is not a number ends the loop.
    for (const char* at = list.c_str(); std::sscanf(at, "%llu%n", &frame, &length) == 1; at += *at == ',') {
        at += length;
        if (frames_ == frame) setPaused(true);
        if (frames_ == frame + 10) requestRestart();
    }
}

// Writes where the first units are and where they face, for the smoothing of driving vehicles.
void Session::logDriving() {
    // Called while the motion guard still holds, so with smooth motion on the positions are those
    // the picture used. At most four units of side 0 are written per frame.
    static const std::string path = environment("VYR_DRIVE_LOG");
    static std::FILE* const file = path.empty() ? nullptr : std::fopen(path.c_str(), "w");
    if (!file) return;
    int count = 0;
    for (const game::Unit& unit : liveUnits(world->sides[0])) {
        if (count++ == 4) break;
        const int slot = static_cast<int>(unit.slot);
        const render::Effects* effects = map_->effects();
        const auto* drawn = effects ? effects->unitVisual(0, slot) : nullptr;
        // Positions are fixed point with 16 fraction bits: 163840 is written as 2.500. The drawn
        // facings come before the world's own, so that one row shows both; without a visual the
        // two are equal.
        std::fprintf(file, "%.4f,%d,%.3f,%.3f,%.3f,%.3f,%d,%d,%d\n", world->ticks + ticksOwed_, slot,
                     unit.x / 65536.0, unit.y / 65536.0,
                     drawn ? static_cast<double>(drawn->facing) : unit.facing,
                     drawn ? static_cast<double>(drawn->turretFacing) : unit.turretFacing, unit.facing,
                     unit.turretFacing, unit.stepsLeft);
    }
}

// Sprites are built ahead of need: every 8th frame for what is in view, and for where the view is going.
void Session::pumpArt() {
    const FrameProbe::Scope scope("artPump");
    const bool models = in3d() && look3d_.models; // they stand in for nearly all pictures
    if (frames_ % 8 == 1 && !models) {
        const FrameProbe::Scope queue("artQueue");
        // The camera's move since the last prefetch, since exchange stores the new place at once.
        // With 3D models this block is skipped, so the first move after it may be large; the clamp
        // below limits what it can do.
        const float dx = camera.x - std::exchange(prefetchX_, camera.x),
                    dy = camera.y - std::exchange(prefetchY_, camera.y);
        const float w = static_cast<float>(fieldWidth) / camera.zoom,
                    h = static_cast<float>(fieldHeight) / camera.zoom;
        const auto prefetch = [&](float x, float y) {
            const float view[4] = {x, y, x + w, y + h};
            map_->prefetchArt(*world, view);
        };
        // Dividing before multiplying keeps a large budget from overflowing. A budget of 0 counts
        // as having room; otherwise a quarter is kept free.
        const bool room = sprites_->budget == 0 || sprites_->bytes < sprites_->budget / 4 * 3;
        if (!spriteBudget_ && room) { // of the whole map
            map_->prefetchArt(*world, nullptr);
        } else {
            // Looks four such moves ahead, at most one view's size: 40 pixels in eight frames asks
            // for art 160 pixels further on. A camera at rest asks for its own view alone.
            if (dx != 0 || dy != 0)
                prefetch(camera.x + std::clamp(4 * dx, -w, w), camera.y + std::clamp(4 * dy, -h, h));
            prefetch(camera.x, camera.y);
        }
    }
    // Pictures for files are drawn at their best, and the first frame belongs to the loading.
    const bool live = config_.interactive && fixedFrameSeconds == 0 && frames_ > 1;
    render::spritePatience() = live ? 3 : 0;
    sprites_->pump(1);
    icons_->pump(1);
}

// For pictures: the view on one cell, or on one flyer.
void Session::followDebugCamera() {
    static const std::string lock = environment("VYR_CAM_LOCK"), follow = environment("VYR_CAM_FOLLOW");
    float x = 0, y = 0;
    // The lock is given in cells: "10 20" centres on pixel 320, 640. A flyer found below overrides
    // it, because it centres the view later.
    if (std::sscanf(lock.c_str(), "%f %f", &x, &y) == 2) centreViewOn(32 * x, 32 * y);
    if (follow.empty()) return;
    // Any other non-empty text means the carryall.
    const int kind = follow == "ornithopter" ? game::kind::Bomber
                     : follow == "frigate"   ? game::kind::Frigate
                                             : game::kind::Carryall;
    for (const game::Unit& unit : liveUnits(ownSide())) {
        if (!(unit.flags & game::unit::Airborne) || world->kindOf(unit) != kind) continue;
        const bool busy =
            unit.flags & (game::unit::Carried | game::unit::ShowsCargo) || unit.targetSlot != game::kNoSlot;
        // An idle carryall is passed over, so the view goes to one that carries something or has a
        // target. The first unit that fits wins; if none does, the camera stays as it was.
        if (kind == game::kind::Carryall && !busy) continue;
        return centreViewOn(static_cast<float>(game::pixelOf(unit.x)),
                            static_cast<float>(game::pixelOf(unit.y) - game::pixelOf(unit.z) / 2));
    }
}

void Session::drawBattlefield(float seconds) {
    const double now = world->ticks + ticksOwed_;
    const auto fraction = static_cast<float>(ticksOwed_);
    const bool peek = classicPeek();
    render::SmoothDrive* drive = nullptr;
    if (!peek && smoothsMotion() && (settings_.smoothDriving || world->modernMovement)) {
        // Begun before the motion guard, which is handed this helper and needs it set to the
        // current frame.
        drive = &drive_;
        drive_.beginFrame(now, fraction, seconds);
    }
    std::optional<render::MotionGuard> between;
    // A time of -1 stands for no camera smoothing, used in the original look, in the peek and when
    // the setting is off.
    if (settings_.smoothMotion)
        between.emplace(motion_, *world, fraction,
                        settings_.smoothCamera && !originalLook() && !peek ? seconds : -1, drive);
    // Set even when null, so that the effects do not keep using the helper of an earlier frame.
    if (render::Effects* effects = map_->effects()) effects->drive = drive;

    render::VehicleMotion* vehicles = nullptr;
    if (!originalLook() && settings_.vehicleAnimation == 1) {
        vehicles = vehicles_.get();
        // A clock that went back by more than one tick, or animation that was off before (-1),
        // starts afresh instead of moving vehicles by a false distance.
        const bool rewound = lastMotionTick_ < 0 || now < lastMotionTick_ - 1;
        if (rewound) vehicles->reset();
        // One tick gives a step of 0.05, and two or more give the limit of 0.1. A step back within
        // the allowed tick gives 0.
        const double step = rewound ? 0 : std::clamp((now - lastMotionTick_) / 20, 0.0, 0.1);
        lastMotionTick_ = now;
        vehicles->update(*world, static_cast<float>(step), drive, in3d());
    } else {
        lastMotionTick_ = -1;
    }

    const bool anchored =
        !anchors_.buildings.empty() || !anchors_.units.empty() || !anchors_.overlayOff.empty();
    anchors_.effects = map_->effects();
    map_->anchors = !originalLook() && anchored ? &anchors_ : nullptr;
    if (peek) {
        look3d_.jump = true; // for the picture after it
        // Set here because configureMap(), which does it for the 2D picture, does not run on this
        // path.
        map_->renderTick = now;
        map_->updateEffects(*world, camera, viewWidth, fieldHeight);
        drawClassicPeek();
    } else if (in3d()) {
        drawBattlefield3d(seconds, vehicles, drive);
    } else {
        drawBattlefield2d(seconds, vehicles);
    }
    // The map and its effects outlive the frame, while these pointers were lent for one picture.
    // Clearing them keeps later drawing from using stale helpers.
    map_->vehicleMotion = nullptr;
    map_->anchors = nullptr;
    if (render::Effects* effects = map_->effects()) {
        effects->anchors = nullptr;
        effects->dropInSource = nullptr;
        effects->assemblySource = nullptr;
        effects->viewTilt.reset();
    }
    if (lamps_) lamps_->dropIn = nullptr;
    logDriving();
    if (!map_->originalLook && !peek) { // on units where they are drawn
        feedback_.drawModern(renderer_, *world, [&](float x, float y, float& screenX, float& screenY) {
            return worldToScreen(x, y, screenX, screenY);
        });
    }
    // Ends the guard's changes to the units. The log and the order feedback above read drawn
    // positions and so must stay before it.
    between.reset();
}

void Session::drawBattlefield2d(float seconds, render::VehicleMotion* vehicles) {
    const float area[4] = {camera.x, camera.y, camera.x + static_cast<float>(viewWidth) / camera.zoom,
                           camera.y + static_cast<float>(fieldHeight) / camera.zoom};
    bool lit = false;
    {
        const FrameProbe::Scope scope("lighting");
        // Comes before configureMap(), which reads the light and needs to know whether it is in
        // use.
        lit = prepareLighting(area);
    }
    updateWildlife(area, seconds);
    configureMap(seconds, lit, vehicles);
    updateGround2d(lit);
    {
        const FrameProbe::Scope scope("mapDraw");
        map_->draw(*world, data->scenario, camera, viewWidth, fieldHeight);
    }
    playDropInSounds();
}

void Session::configureMap(float seconds, bool lit, render::VehicleMotion* vehicles) {
    map_->renderTick = world->ticks + ticksOwed_;
    map_->frameSeconds = seconds;
    map_->vehicleMotion = vehicles;
    if (render::Effects* effects = map_->effects()) {
        effects->level = settings_.effectsIntensity;
        // Exactly 2 samples give 0.7 even with HDR; more samples, or HDR without them, give 1; the
        // rest give 0.45.
        effects->density = settings_.msaa == 2 ? 0.7f : settings_.msaa > 1 || settings_.hdr ? 1 : 0.45f;
        effects->startDust = vehicles != nullptr;
        effects->hulksOn = map_->wrecks;
        if (!effects->hulksOn) effects->hulks.clear();
        effects->anchors = map_->anchors;
    }
    map_->orderFeedback = &feedback_;
    map_->infantryScale = infantryScaleDrawn();
    map_->badgeFont = skin_->font(true);
    map_->controlGroups = &groups;
    map_->sceneLight = lit ? &light_ : nullptr;
    map_->ambientTint = averageLight(light_);
    const std::array<float, 3> sun = paintedSun();
    map_->sunDir = light_.sunDirection(sun);
    // In degrees, with 0 for a sun along positive z: a sun vector with x = -1 and z = 0 gives 90.
    map_->sunAzimuth = std::atan2(-sun[0], sun[2]) * 180 / std::numbers::pi_v<float>;
    // Lamps need both a lit scene and some night; by full day the map gets null.
    map_->sceneLights = lit && light_.night > 0 ? lamps_.get() : nullptr;
    map_->bloom = lit ? bloom_.get() : nullptr;
    map_->hdr = lit ? hdrIfOn() : nullptr;
}

void Session::drawSelectionBox() {
    if (!input.leftHeld) return;
    refreshBoxAnchor();
    const float w = std::abs(input.x - input.leftX), h = std::abs(input.y - input.leftY);
    // A hand that trembles by up to 3 pixels in both directions is still a click and shows no box.
    // A flat drag of 10 by 0 does show one.
    if (w <= 3 && h <= 3) return;
    const SDL_FRect box{std::min(input.x, input.leftX), std::min(input.y, input.leftY), w, h};
    const render::DrawStateGuard guard(renderer_);
    SDL_SetRenderDrawBlendMode(renderer_, SDL_BLENDMODE_BLEND);
    SDL_SetRenderDrawColor(renderer_, 255, 255, 255, 40);
    SDL_RenderFillRect(renderer_, &box);
    SDL_SetRenderDrawColor(renderer_, 255, 255, 255, 220);
    SDL_RenderRect(renderer_, &box);
}

} // namespace vyr::platform
