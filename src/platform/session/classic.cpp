// The original look with the older game's own panels: everything is drawn into a picture of its resolution,
// which is then enlarged to the window, and the mouse is led back the same way.
#include "formats/data/files.h"
#include "formats/data/names.h"
#include "platform/session/session.h"
#include "render/battlefield/hdr.h"
#include "render/hud/classic_sidebar.h"

#include <SDL3/SDL_log.h>
#include <SDL3/SDL_mouse.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <cmath>

namespace vyr::platform {

using render::ClassicAction;
using render::ClassicSidebar;

// With too few interface frames this returns early and creates no panel. A missing backdrop is
// tolerated: its bytes just stay empty. Art, sprites, templates and texts are handed over as
// pointers into data, which therefore has to outlive their use by the panel.
void Session::makeClassicSidebar() {
    namespace names = formats::names;
    if (data->uiSprites.frames.size() < ClassicSidebar::kLeastFrames) {
        SDL_Log("%s missing or incomplete: the Original graphics mode uses the modern panel",
                names::kUiSprites);
        return;
    }
    std::vector<std::uint8_t> backdrop;
    if (const std::string path = formats::findFileNoCase(data->dataDir, names::kUiBackdrop); !path.empty())
        backdrop = formats::readFile(path);
    classic_ = std::make_unique<ClassicSidebar>(
        renderer_, ClassicSidebar::Assets{.uiArt = &data->uiSprites,
                                          .backdrop = std::move(backdrop),
                                          .font = data->hasColourFont ? &data->colourFont : nullptr,
                                          .fontColours = data->colourFontPalette,
                                          .sprites = &data->sprites,
                                          .houseColours = &data->houseColours,
                                          .templates = &data->templates,
                                          .strings = &data->text,
                                          .tileAtr = &data->tileAtr});
    classic_->skirmishGame = !data->isMission;
}

// The picture's resolution, and the largest place for it: whole steps where they cost little room.
void Session::layoutClassic() {
    const auto w = static_cast<float>(outputWidth), h = static_cast<float>(outputHeight);
    // Window pixels become points, 2560 at density 2 giving 1280, and never less than 1.
    const auto points = [&](float pixels) {
        return std::max(static_cast<int>(std::lround(pixels / density)), 1);
    };
    int pictureW = 0, pictureH = 0;
    Settings::gameResolution(settings_.resolution, points(w), points(h), pictureW, pictureH);
    const auto pw = static_cast<float>(pictureW), ph = static_cast<float>(pictureH);
    const float fit = std::min(w / pw, h / ph), whole = std::floor(fit), near = std::round(fit);
    // A whole step wins if it keeps at least 85% of the possible size. In a 1920 x 1080 window a
    // 640 x 480 picture fits 2.25 times and takes 2 (89%); a 640 x 400 picture fits 2.7 times and
    // keeps 2.7, as 2 would be just 74%.
    float scale = fit >= 1 && whole / fit >= 0.85f ? whole : fit;
    // A window a hair too small still gets the whole step if the overhang is less than one picture
    // pixel. For 640 x 360 in 1279 x 719 the fit is about 1.997, but 2 is taken: 1280 is below
    // 1279 + 2 and 720 below 719 + 2.
    if (near >= 1 && w <= near * pw && near * pw < w + near && h <= near * ph && near * ph < h + near)
        scale = near;
    picturePlace_ = {std::floor((w - scale * pw) / 2), std::floor((h - scale * ph) / 2), scale * pw,
                     scale * ph};
    pictureScale_ = scale;
    classic_->layout(pictureW, pictureH);
    const SDL_Rect field = classic_->battlefield();
    // From here the view is measured in picture pixels. The zoom stays 1 because the finished
    // picture is enlarged as a whole, and the modern minimap's place is emptied because the
    // classic panel has its own radar.
    viewWidth = fieldWidth = field.w;
    fieldHeight = field.h;
    fieldTop_ = field.y;
    camera.zoom = 1;
    minimapRect = {};
}

// Gives a place in the whole picture, panels included, so the battlefield's own y still needs
// fieldTop_ taken off. Without the classic look, or before a layout has set the scale, places pass
// through unchanged.
SDL_FPoint Session::toPicture(float screenX, float screenY) const {
    if (!classicOn() || pictureScale_ <= 0) return {screenX, screenY};
    return {(screenX - picturePlace_.x) / pictureScale_, (screenY - picturePlace_.y) / pictureScale_};
}

// Starts from battlefield places, so it adds fieldTop_ that toPicture leaves in. With scale 2, the
// picture at 100,40 and a top of 16, the field's 10,20 lands at 120,112; toPicture turns that into
// 10,36.
SDL_FPoint Session::toScreen(float fieldX, float fieldY) const {
    if (!classicOn()) return {fieldX, fieldY};
    return {fieldX * pictureScale_ + picturePlace_.x,
            (fieldY + static_cast<float>(fieldTop_)) * pictureScale_ + picturePlace_.y};
}

// --- Input -------------------------------------------------------------------------------------------------

// The event's places become those of the battlefield. True: the panels took it.
bool Session::handleClassicEvent(SDL_Event& event) {
    // The event is rewritten in place, so after a false return later handlers read battlefield
    // places. The panel's own tests need picture places, which is why top is subtracted only after
    // them.
    const auto top = static_cast<float>(fieldTop_);
    const auto convert = [&](float& x, float& y) {
        const SDL_FPoint at = toPicture(x, y);
        x = at.x;
        y = at.y;
    };
    const auto centre = [&](int worldX, int worldY) {
        centreViewOn(static_cast<float>(worldX), static_cast<float>(worldY));
    };
    classic_->radarWithoutBuilding = minimapNavigate();
    int worldX = 0, worldY = 0;
    switch (event.type) {
    case SDL_EVENT_MOUSE_MOTION:
        convert(event.motion.x, event.motion.y);
        // Distances are only scaled; the picture's offset must not enter them.
        event.motion.xrel /= pictureScale_;
        event.motion.yrel /= pictureScale_;
        picturePointer_ = {event.motion.x, event.motion.y};
        if (input.minimapDrag) { // also from beyond its edge
            const SDL_FRect map = classic_->radarPlace(*world);
            // Clamping lets the view follow along the radar's edge while the pointer is outside.
            // The last pixel is x + w - 1: a radar at 500 that is 100 wide ends at 599.
            if (classic_->radarToWorld(std::clamp(event.motion.x, map.x, map.x + map.w - 1),
                                       std::clamp(event.motion.y, map.y, map.y + map.h - 1), *world, side,
                                       worldX, worldY))
                centre(worldX, worldY);
        }
        event.motion.y -= top;
        return false;
    case SDL_EVENT_MOUSE_BUTTON_UP:
        convert(event.button.x, event.button.y);
        // The panel hears of each release, wherever it happens, and the false return passes it on
        // to the battlefield as well.
        classic_->mouseUp();
        event.button.y -= top;
        return false;
    case SDL_EVENT_MOUSE_WHEEL:
        convert(event.wheel.mouse_x, event.wheel.mouse_y);
        if (isTrackpad(event.wheel) && classic_->inBattlefield(event.wheel.mouse_x, event.wheel.mouse_y)) {
            // Scrolling with the right button held counts as dragging with it.
            input.rightDragged |= input.rightHeld;
            panByScroll(event.wheel);
        } else {
            classic_->wheel(event.wheel.mouse_x, event.wheel.mouse_y, event.wheel.y, *world, side);
            playClassicSounds();
        }
        return true;
    case SDL_EVENT_MOUSE_BUTTON_DOWN: convert(event.button.x, event.button.y); break;
    default: return false;
    }

    const float x = event.button.x, y = event.button.y;
    const bool left = event.button.button == SDL_BUTTON_LEFT, right = event.button.button == SDL_BUTTON_RIGHT;
    const bool running = !over();
    picturePointer_ = {x, y};
    // On the map a right press that puts a tool away does nothing else.
    const bool putAway = right && std::exchange(input.mode, PointerMode::None) != PointerMode::None;
    if (classic_->inBattlefield(x, y)) {
        if (putAway && running) return true;
        event.button.y -= top;
        // Only a left press with a tool in hand, in a running game and with no building waiting
        // for its place, is dealt with here. Other presses go on to the battlefield's usual
        // handling, with y already converted.
        if (!left || !running || input.mode == PointerMode::None || input.placing >= 0) return false;
        pointerModeClick(event.button.x, event.button.y);
        return true;
    }
    // Once the game is over, the panels swallow presses without acting.
    if (!running) return true;
    if (right) cancelPlacement();
    if (modernControls() && classic_->radarToWorld(x, y, *world, side, worldX, worldY)) {
        const auto middleX = static_cast<float>(worldX + 16), middleY = static_cast<float>(worldY + 16);
        // A right press orders the units, unless it has just put a tool away. A left press orders
        // only with attack-move active, the radar on and units selected; otherwise it moves the
        // view and starts the drag that the motion events carry on.
        if (right && !putAway && radarOn()) {
            minimapOrder(middleX, middleY, true);
        } else if (left && radarOn() && attackMoveActive() && anyUnitSelected()) {
            minimapOrder(middleX, middleY, false);
        } else if (left) {
            centre(worldX, worldY);
            input.minimapDrag = true;
        }
        return true;
    }
    classicAction(classic_->mouseDown(x, y, event.button.button, *world, side, anyUnitSelected()));
    playClassicSounds();
    return true;
}

void Session::playClassicSounds() {
    // The exchange empties the list first, so no sound is played twice. Names that come up while
    // nothing is audible are dropped, not kept for later.
    for (const std::string& name : std::exchange(classic_->sounds, {}))
        if (audible()) requestSpeech(bank_->idOf(name), false, 0, 0);
}

// What the build list beside the modern panels can be asked for too.
static constexpr std::pair<ClassicAction::Kind, render::Sidebar::Action> kShared[]{
    {ClassicAction::BuildBuilding, render::Sidebar::Action::BuildBuilding},
    {ClassicAction::CancelBuilding, render::Sidebar::Action::CancelBuilding},
    {ClassicAction::PlaceBuilding, render::Sidebar::Action::PlaceBuilding},
    {ClassicAction::UnitLeft, render::Sidebar::Action::UnitLeft},
    {ClassicAction::UnitRight, render::Sidebar::Action::UnitRight},
    {ClassicAction::LaunchWeapon, render::Sidebar::Action::LaunchWeapon},
    {ClassicAction::Upgrade, render::Sidebar::Action::Upgrade},
    {ClassicAction::CancelUpgrade, render::Sidebar::Action::CancelUpgrade},
    {ClassicAction::StarportPick, render::Sidebar::Action::StarportPick},
    {ClassicAction::StarportUnpick, render::Sidebar::Action::StarportUnpick},
    {ClassicAction::StarportPurchase, render::Sidebar::Action::StarportPurchase},
    {ClassicAction::StarportCancel, render::Sidebar::Action::StarportCancel},
};

void Session::classicAction(const ClassicAction& action) {
    using enum ClassicAction::Kind;
    // Kinds found in the table go to the modern panel's handler, so both panels share one
    // behaviour; only the others reach the switch.
    for (const auto& [kind, same] : kShared)
        if (action.kind == kind) return sidebarAction({same, action.value});
    switch (action.kind) {
    case AimWeapon: aimWeapon(action.value); break; // a building goes on waiting for its place
    case Repair: togglePointerMode(PointerMode::Repair); break;
    case Sell: togglePointerMode(PointerMode::Sell); break;
    case Guard: doHotkey(KeyAction::Guard); break;
    case Retreat: doHotkey(KeyAction::Retreat); break;
    case Options: setPaused(true); break;
    case MoveView:
        centreViewOn(static_cast<float>(action.x), static_cast<float>(action.y));
        // Marks the drag as begun, so that further motion keeps moving the view.
        input.minimapDrag = true;
        break;
    case RadarOrder:
        // The order arrives as a cell, unlike MoveView's place, and is aimed at the cell's middle:
        // cell 3 gives 3 * 32 + 16 = 112.
        minimapOrder(static_cast<float>(action.x * 32 + 16), static_cast<float>(action.y * 32 + 16), false);
        break;
    case Deselect: deselectAll(); break;
    default: break;
    }
}

// --- Drawing -----------------------------------------------------------------------------------------------

// From here on the battlefield's part of the picture is drawn to.
void Session::beginClassicFrame() {
    const SDL_Rect field = classic_->battlefield();
    const int w = field.w + 160, h = field.y + field.h;
    // The texture is kept between frames and made anew only when its size changes. It is 160
    // pixels wider than the battlefield to hold the panel beside it.
    if (!picture_ || picture_->w != w || picture_->h != h)
        picture_.reset(render::createTargetTexture(renderer_, w, h, "original look"));
    if (picture_) SDL_SetRenderTarget(renderer_, picture_.get());
    SDL_SetRenderDrawColor(renderer_, 0, 0, 0, 255);
    SDL_RenderClear(renderer_);
    // Must follow the change of target, because SDL keeps a viewport for each target. Battlefield
    // drawing then starts at 0,0 in the field's corner and is clipped to it.
    SDL_SetRenderViewport(renderer_, &field);
}

void Session::endClassicFrame() {
    // The whole picture is opened again for the panels, while it is still the target.
    SDL_SetRenderViewport(renderer_, nullptr);
    std::vector<std::string> texts;
    // Takes the last five messages: with 8 it starts at 3, with 2 at 0. The minimum keeps the
    // unsigned subtraction from wrapping round.
    for (std::size_t i = messages.size() - std::min<std::size_t>(messages.size(), 5); i < messages.size();
         ++i)
        texts.push_back(messages[i].text);
    classic_->productionQueue = ruleExtendedQueue();
    classic_->radarWithoutBuilding = minimapNavigate();
    classic_->shroudOn = map_->shroudOn;
    // A finger leaves the pointer where it lifted.
    classic_->showUnrevealed = map_->shroudOn && !touchInput;
    // A finger's menu covers the place beside the build list.
    classic_->tooltipsOn = !over() && !paused && (!touchInput || onBattlefield(input.x, input.y));
    // Set for touch only; with a mouse it is -1 whatever the mode.
    classic_->toolInHand = !touchInput                         ? -1
                           : input.mode == PointerMode::Repair ? 4
                           : input.mode == PointerMode::Sell   ? 5
                                                               : -1;
    classic_->upgradePulse = upgradePulse();
    classic_->draw(*world, side, static_cast<int>(camera.x), static_cast<int>(camera.y), texts,
                   picturePointer_.x, picturePointer_.y);
    // Without the texture the frame was not drawn aside, so there is nothing to enlarge.
    if (!picture_) return;

    SDL_SetRenderTarget(renderer_, render::screenTarget());
    SDL_SetRenderDrawColor(renderer_, 0, 0, 0, 255);
    SDL_RenderClear(renderer_);
    // Shrinking blends pixels. Whole steps use nearest, which makes all pixels equally large; a
    // step such as 2.7 would make them uneven that way and takes SDL's pixel art scaling instead.
    SDL_SetTextureScaleMode(picture_.get(), pictureScale_ < 1 ? SDL_SCALEMODE_LINEAR
                                            : pictureScale_ == std::floor(pictureScale_)
                                                ? SDL_SCALEMODE_NEAREST
                                                : SDL_SCALEMODE_PIXELART);
    SDL_SetTextureBlendMode(picture_.get(), SDL_BLENDMODE_NONE);
    // Heavy blows shake the whole picture.
    const auto w = static_cast<float>(picture_->w), h = static_cast<float>(picture_->h);
    // The limit leaves at least one row of the picture, so the heights below stay positive.
    const float shake = std::clamp(static_cast<float>(world->shakeOffset), 1 - h, h - 1);
    // The rows pushed out are cut off, so the picture never leaves its place. With h = 400 and a
    // shake of 5, rows 0 to 394 are drawn 5 rows lower; with -5, rows 5 to 399 start at the top.
    // The bared strip stays black from the clearing above.
    const SDL_FRect from{0, std::max(-shake, 0.0f), w, h - std::abs(shake)};
    const SDL_FRect to{picturePlace_.x, picturePlace_.y + std::max(shake, 0.0f) * pictureScale_,
                       picturePlace_.w, (h - std::abs(shake)) * pictureScale_};
    SDL_RenderTexture(renderer_, picture_.get(), &from, &to);
    if (tacticalPause && !paused) {
        const SDL_Rect field = classic_->battlefield();
        // Drawn straight onto the window after the picture, so it neither shakes nor gets enlarged
        // with it; its place is therefore converted by hand.
        drawTacticalPauseMark(picturePlace_.x + static_cast<float>(field.w) / 2 * pictureScale_,
                              picturePlace_.y + 24 * pictureScale_, std::max(1.0f, pictureScale_ / 2));
    }
}

} // namespace vyr::platform
