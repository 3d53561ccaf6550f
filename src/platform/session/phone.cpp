// The phone layout: the battlefield fills the screen, and the panels shrink to a bar, a minimap and a drawer.
#include "game/world/world.h"
#include "platform/base/output_size.h"
#include "platform/session/session.h"
#include "render/hud/phone_hud.h"

#include <SDL3/SDL_timer.h>
#include <SDL3/SDL_video.h>

#include <algorithm>
#include <array>
#include <cmath>

namespace vyr::platform {

using Kind = render::PhoneHudAction::Kind;

namespace {

// By the setting for the display's size: tiny, small, normal.
constexpr std::array<float, 3> kSkinScale{1.15f, 1.3f, 1.45f}, kIconSize{22, 26, 30}; // points
// Four seconds, in the nanoseconds that SDL_GetTicksNS counts.
constexpr std::uint64_t kKeepOrderNs = 4'000'000'000;

// Clamped because the result indexes the three-entry tables above: a stored size of 7 counts as 2,
// a negative one as 0.
std::size_t sizeOf(const Settings& settings) {
    return static_cast<std::size_t>(std::clamp(settings.phoneUiSize, 0, 2));
}

} // namespace

float Session::phoneIconPx() const {
    // Points become whole pixels: the middle size at density 1.25 is 26 * 1.25 = 32.5, rounded to
    // 33.
    return std::round(kIconSize[sizeOf(settings_)] * density);
}

float Session::pageScale() const {
    const float scale = Ui::bodyScaleFor(outputWidth, outputHeight);
    // On a phone the window's size alone could make controls too small for a finger, so the
    // density is the lower limit.
    return phoneLayout ? std::max(scale, density) : scale;
}

float Session::pageTextScale() const {
    const float scale = Ui::labelScaleFor(outputWidth, outputHeight);
    // The density is rounded to half steps before it competes with the window's scale: 1.3 becomes
    // round(2.6) / 2 = 1.5.
    return phoneLayout ? std::max(scale, std::round(2 * density) / 2) : scale;
}

// Full while the player is at it, then half.
float Session::phoneAlpha() const {
    if (phone.hudIdle) return 0.5f;
    if (phone.hudAwake) return 1;
    const double idle = static_cast<double>(SDL_GetTicksNS() - phone.lastTouchNs) / 1e9;
    // Stays at 1 for four seconds after the last touch and then falls evenly for one second: 4.5
    // seconds idle give 0.75, and from 5 on it is 0.5.
    return static_cast<float>(1 - 0.5 * std::clamp(idle - 4, 0.0, 1.0));
}

render::UiSkin* Session::phoneSkin() const {
    return phoneLayout ? skin_.get() : nullptr;
}

void Session::layoutPhone() {
    // Set before anything is measured, as the drawer's width is asked of the skin further down.
    skin_->setScale(density * kSkinScale[sizeOf(settings_)]);
    fieldTop_ = 0;
    // The field takes the whole output because the phone's panels lie over it instead of beside
    // it.
    viewWidth = fieldWidth = outputWidth;
    fieldHeight = outputHeight;
    setPanelOpacity();
    phone.safeRect = config_.fixedView
                         ? SDL_FRect{0, 0, static_cast<float>(outputWidth), static_cast<float>(outputHeight)}
                         : safeArea(renderer_, settings_.safeInsets, density);
    // A collapsed display hides the drawer but leaves phone.drawerOpen alone, so expanding brings
    // it back. The icon size is divided by density again because the layout gets that as uiScale.
    // The order of the quick slots is kept for four seconds after a touch, so that icons do not
    // move under a finger, unless the pins have changed.
    phoneHud_->layout(
        {.screenW = outputWidth,
         .screenH = outputHeight,
         .uiScale = density,
         .safe = phone.safeRect,
         .iconSize = phoneIconPx() / density,
         .quickSlots = settings_.phoneUiSize == 2 ? 5 : 6,
         .collapsed = phone.hudCollapsed,
         .drawerOpen = phone.drawerOpen && !phone.hudCollapsed,
         .minimapMode = phone.minimapMode,
         .radarActive = radarOn(),
         .minimapWithoutRadar = minimapNavigate(),
         .mapW = world->width,
         .mapH = world->height,
         .drawerWidth = skin_->px(render::CommandPanel::kColumnWidth),
         .pins = quickPins,
         .mode = static_cast<int>(input.mode),
         .placing = input.placing >= 0 || cheatPlacing(),
         .keepOrder = !phone.pinsChanged && SDL_GetTicksNS() - phone.lastTouchNs < kKeepOrderNs},
        *world, side);
    // Cleared only after the layout has read it, so a changed pin lifts the hold on the order for
    // one pass.
    phone.pinsChanged = false;
    minimapRect = phoneHud_->minimap;
    // A width of 0 means that no minimap is shown; renderPhoneUi tests for the same thing.
    if (minimapRect.w > 0) minimapRect = minimap_->placement(minimapRect);
}

// --- Presses -----------------------------------------------------------------------------------------------

// False: the press goes on.
bool Session::phoneMouseDown(float x, float y, int button) {
    // Only Kind::None lets the press through to the battlefield. Every other kind uses it up, even
    // where its condition below fails and nothing happens.
    const auto [kind, type] = phoneHud_->hit(x, y, button);
    switch (kind) {
    case Kind::None: return false;
    case Kind::Menu:
        if (!over()) setPaused(true);
        break;
    case Kind::Cancel:
        // One press ends one thing, in this order: cheat placing, then placing a building, then
        // the pointer mode.
        if (cheatPlacing())
            stopCheatPlacing();
        else if (input.placing >= 0)
            cancelPlacement();
        else
            input.mode = PointerMode::None;
        break;
    case Kind::Collapse: phone.hudCollapsed = true; break;
    case Kind::Expand: phone.hudCollapsed = false; break;
    // Goes round the modes 0, 1, 2 and back to 0.
    case Kind::MinimapSize: phone.minimapMode = (phone.minimapMode + 1) % 3; break;
    case Kind::DrawerTab:
        phone.drawerOpen = !phone.drawerOpen;
        // The player has now decided about the drawer, so a reopening still pending from
        // makeRoomFor is dropped.
        phone.reopenDrawer = false;
        break;
    case Kind::QuickBuild: unitIconClick(type, false); break;
    case Kind::QuickBuildAlt: unitIconClick(type, true); break;
    case Kind::SpecialWeapon: phoneWeapon(type); break;
    case Kind::Repair:
    case Kind::Sell: {
        togglePointerMode(kind == Kind::Repair ? PointerMode::Repair : PointerMode::Sell);
        // The toggle may just have switched the mode off; the drawer gives way only while a target
        // has to be picked.
        if (input.mode != PointerMode::None) phone.drawerOpen = false;
        break;
    }
    case Kind::Guard: doHotkey(KeyAction::Guard); break;
    case Kind::Retreat: doHotkey(KeyAction::Retreat); break;
    case Kind::Upgrade:
        // An upgrade under way opens the section too, even when no further building can be
        // upgraded.
        if (!world->upgradableBuildings(side).empty() || world->upgradeQueue(side).active)
            sidebar_->openSection(render::Sidebar::Upgrades);
        break;
    case Kind::Starport:
        if (world->starportOpen(side)) sidebar_->openSection(render::Sidebar::Starport);
        break;
    case Kind::Absorb: break;
    }
    return true;
}

void Session::phoneWeapon(int type) {
    // A weapon that is not ready ignores the press.
    if (!world->unitQueueFor(side, type).ready) return;
    const int unitKind = world->unitTemplate(type).kind;
    // Bombers and missiles need a target first, while other kinds are launched directly. Both go
    // through sidebarAction, as a click in the sidebar would.
    const bool aims = unitKind == game::kind::Bomber || unitKind == game::kind::Missile;
    const render::Sidebar::Click click{
        aims ? render::Sidebar::Action::AimWeapon : render::Sidebar::Action::LaunchWeapon, unitKind};
    sidebarAction(click);
}

// The drawer makes room for what the battlefield is needed for.
void Session::makeRoomFor(render::Sidebar::Action action) {
    if (!phoneLayout) return;
    const bool places = action == render::Sidebar::Action::PlaceBuilding;
    if (!places && action != render::Sidebar::Action::AimWeapon) return;
    // Only a drawer that was open is remembered, and only for placing; after aiming it stays shut.
    if (places && phone.drawerOpen) phone.reopenDrawer = true;
    phone.drawerOpen = false;
}

// --- Drawing -----------------------------------------------------------------------------------------------

void Session::renderPhoneUi() {
    using render::rgba, render::Sidebar;
    // placing turns negative whether the building was put down or given up, so both bring the
    // drawer back. The layout runs again because it was made for a closed drawer.
    if (phone.reopenDrawer && input.placing < 0) {
        phone.drawerOpen = true;
        phone.reopenDrawer = false;
        layout();
    }
    const float alpha = phoneAlpha();
    if (minimapRect.w > 0) {
        // The minimap's picture is rebuilt on one frame in four and drawn on each.
        if (frames_ % 4 == 1) minimap_->rebuild(*world, side, !radarOn());
        // The minimap fades less than the rest: at alpha 0.5 the first factor is 0.8, which makes
        // 0.576 in mode 1 and 0.416 otherwise.
        const float shown = (0.4f * alpha + 0.6f) * (phone.minimapMode == 1 ? 0.72f : 0.52f);
        skin_->fill(minimapRect, rgba(0, 0, 0, static_cast<int>(80 * shown)));
        const std::vector<SDL_FPoint> outline = in3d() ? viewFootprint3d() : std::vector<SDL_FPoint>();
        minimap_->draw(minimapRect, camera, fieldWidth, fieldHeight, shown, false,
                       in3d() ? &outline : nullptr);
        skin_->outline(minimapRect, rgba(255, 236, 200, static_cast<int>(110 * shown)),
                       std::max(1.0f, std::round(density)));
    }
    const bool special = sidebar_->tab == Sidebar::Tab::Special, queue = ruleExtendedQueue();
    if (phoneHud_->drawer.w > 0) {
        phoneHud_->drawDrawer(*world, side, special && sidebar_->section == Sidebar::Upgrades,
                              special && sidebar_->section == Sidebar::Starport, input.x, input.y);
        sidebar_->extendedQueue = queue;
        sidebar_->draw(phoneHud_->drawerList, *world, side, input.x, input.y);
    }
    phoneHud_->draw(*world, side, alpha, queue);
    // A finger's menu covers the place.
    if (!touchInput && !paused && !over() && sidebarLive(input.x, input.y))
        sidebar_->drawTooltip(input.x, input.y, *world, side, static_cast<float>(outputWidth),
                              static_cast<float>(outputHeight));
}

} // namespace vyr::platform
