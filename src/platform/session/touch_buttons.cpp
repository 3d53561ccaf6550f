// The row of buttons that stands in for the keyboard, and the menu that a held finger opens.
#include "platform/base/output_size.h"
#include "platform/session/touch_controls.h"
#include "render/drawn_items.h"
#include "render/hud/ui_skin.h"
#include "render/text/translate.h"

#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <array>
#include <cmath>

namespace vyr::platform {

using render::rgba, render::tr, render::UiSkin;

namespace {

// Kinds of buttons; from kGroups on the control groups 1 to 5.
enum : int { kMenu, kStop, kDeploy, kGuard, kDeselect, kPeek, kPause, kGroups = 11, kLastGroup = 15 };
enum : int { kBuild, kBuildTen, kAlternative, kOneFewer, kPin }; // of the popup menu

constexpr render::Colour kText = rgba(238, 224, 196), kFaint = rgba(176, 156, 124),
                         kPale = rgba(240, 226, 198);

// Empty for kDeselect, which is drawn as a cross, and for kinds past the end of the array, such as
// the groups from 11 on. The array is indexed by kind, so its order has to follow the enum.
const char* nameOf(int kind) {
    constexpr std::array kNames{"Menu", "Stop", "Deploy", "Guard", "", "1998", "Pause"};
    return kind < static_cast<int>(kNames.size()) ? kNames[static_cast<std::size_t>(kind)] : "";
}

// Groups give their number, so kind 13 becomes "3". The peek label skips translation because it is
// a plain number, and kPause turns into "Resume" when resumes is set.
std::string labelOf(int kind, bool resumes) {
    if (kind >= kGroups) return std::to_string(kind - kGroups + 1);
    if (kind == kPeek) return nameOf(kind);
    if (kind == kDeselect) return {};
    return tr(kind == kPause && resumes ? "Resume" : nameOf(kind));
}

// None stands for the kinds that show text instead, which are the groups, kPeek and kMenu.
UiSkin::Icon iconOf(int kind, bool resumes) {
    switch (kind) {
    case kStop: return UiSkin::Icon::Stop;
    case kDeploy: return UiSkin::Icon::Drop;
    case kGuard: return UiSkin::Icon::Shield;
    case kDeselect: return UiSkin::Icon::Close;
    case kPause: return resumes ? UiSkin::Icon::Play : UiSkin::Icon::Pause;
    default: return UiSkin::Icon::None;
    }
}

} // namespace

// --- The row -----------------------------------------------------------------------------------------------

void TouchControls::layoutButtons(Session& session, Ui& ui) {
    // Rebuilt from nothing on each call, from handleEvent for every finger event and from draw for
    // every picture. An index such as pressed therefore stays meaningful only while the same
    // buttons come out in the same order.
    buttons.clear();
    pixelRatio = session.density;
    const SDL_Point size = drawingSize(ui.renderer);
    // The phone row is measured in pixels from the safe area, whereas the tablet row gets the
    // shorter side in window points, since its size limits are points.
    if (session.phoneLayout)
        layoutPhoneRow(session, static_cast<float>(size.y));
    else
        layoutTabletRow(session, static_cast<float>(std::min(size.x, size.y)) / pixelRatio);
}

void TouchControls::layoutPhoneRow(Session& session, float screenHeight) {
    // A collapsed display has no row at all, so buttonAt finds nothing. buttonSize keeps its
    // earlier value here, and that is one reason why the popup puts its own lower limit of 42
    // points on the phone.
    if (session.phone.hudCollapsed) return;
    const float s = pixelRatio, g6 = std::round(6 * s), g8 = std::round(8 * s);
    const SDL_FRect& safe = session.phone.safeRect;
    buttonSize = session.phoneIconPx();
    const float y = safe.y + safe.h - buttonSize - g6;
    // The touch strip starts above the visible buttons and runs to the bottom edge of the screen,
    // at least 44 points high. With a ratio of 2, a button of 60, a screen of 800 and a safe area
    // ending at 780, y is 708 and top is min(800 - 92, 692) = 692.
    const float top = std::min(screenHeight - std::max(44 * s, buttonSize + 2 * g8), y - g8);
    float x = safe.x + g6;
    const auto add = [&](int kind) {
        const float w = kind == kPeek ? std::round(1.5f * buttonSize) : buttonSize;
        // Touch areas may overlap: at a ratio of 2 a button of 60 is touched over 88 pixels while
        // its neighbour's centre is only 76 away. buttonAt settles such a tie by the nearer
        // centre.
        const float touched = std::max(44 * s, w + g8);
        buttons.push_back({{x, y, w, buttonSize},
                           kind >= kPeek && kind != kPause ? labelOf(kind, false) : std::string(),
                           kind,
                           {x + w / 2 - touched / 2, top, touched, screenHeight - top}});
        x += w + g8;
    };
    for (const int kind : {kStop, kDeploy, kGuard, kDeselect}) add(kind);
    if (session.tacticalPause || session.tacticalPauseAvailable()) add(kPause);
    if (settings.graphics != Settings::kOriginalLook && settings.classicView != 0) add(kPeek);
    x += g8;
    for (int kind = kGroups; kind <= kLastGroup; ++kind) add(kind);
}

void TouchControls::layoutTabletRow(Session& session, float windowSide) {
    const float s = pixelRatio;
    // A fifteenth of the shorter side, but from 44 to 64 points: 768 points give 51.2, while 600
    // would give 40 and are raised to 44.
    buttonSize = std::clamp(windowSide / 15, 44.0f, 64.0f) * s;
    const SDL_FRect field = session.touchBattlefield();
    const float y = field.y + field.h - buttonSize - 8 * s, right = field.x + field.w - 8 * s;
    float x = field.x + 8 * s;
    // The row ends with the first button that has no room.
    bool full = false;
    const auto add = [&](int kind) {
        const float w = kind < kGroups && kind != kDeselect ? 1.5f * buttonSize : buttonSize;
        // Once set, full stays set, so a narrow group button is not squeezed in after a wide one
        // that failed to fit. The groups come last and are the first to go.
        full |= x + w > right;
        if (full) return;
        buttons.push_back({{x, y, w, buttonSize},
                           labelOf(kind, session.tacticalPause),
                           kind,
                           {x - 3, y - 3, w + 6, buttonSize + 6}});
        // The wider gap after kDeselect, kPause and kPeek sets off what follows, the groups in
        // particular.
        x += w + 6 * s + (kind == kDeselect || kind == kPeek || kind == kPause ? 12 * s : 0);
    };
    for (const int kind : {kMenu, kStop, kDeploy, kGuard, kDeselect}) add(kind);
    if (session.tacticalPause || session.tacticalPauseAvailable()) add(kPause);
    if (settings.graphics != Settings::kOriginalLook && settings.classicView != 0) add(kPeek);
    for (int kind = kGroups; kind <= kLastGroup; ++kind) add(kind);
}

// Returns an index into buttons, not a kind, or -1. Where touch areas overlap, the button whose
// visible centre is nearest wins, and the earlier one on equal distance; squared distances are
// enough for the comparison.
int TouchControls::buttonAt(float x, float y) const {
    const SDL_FPoint at{x, y};
    int nearest = -1;
    float best = 0;
    for (std::size_t i = 0; i < buttons.size(); ++i) {
        if (!SDL_PointInRectFloat(&at, &buttons[i].hit)) continue;
        const SDL_FRect& r = buttons[i].rect;
        const float dx = x - r.x - r.w / 2, dy = y - r.y - r.h / 2, away = dx * dx + dy * dy;
        if (nearest >= 0 && away >= best) continue;
        nearest = static_cast<int>(i);
        best = away;
    }
    return nearest;
}

// Carries out a plain press. Setting a group is done by checkHeld instead, which passes true where
// the default branch passes false. Kinds not listed land in that branch, so a new button needs its
// own case.
void TouchControls::pressButton(int kind, Session& session) {
    using enum Session::TouchCommand;
    switch (kind) {
    case kMenu: session.touchCommand(Back); break;
    case kStop: session.touchCommand(Stop); break;
    case kDeploy: session.touchCommand(Deploy); break;
    case kGuard: session.touchCommand(Guard); break;
    case kDeselect: session.touchCommand(Deselect); break;
    case kPause: session.touchCommand(TacticalPause); break;
    // Pressing and releasing it are handled where the finger or mouse goes down and up, since the
    // effect has to end with the touch.
    case kPeek: break; // as long as it is held
    default:
        session.controlGroup(kind - kGroups + 1, false, false);
        session.groupPressed(kind - kGroups + 1, false);
        break;
    }
}

bool TouchControls::isLit(int kind, const Session& session) const {
    if (kind == kPeek) return session.classicPeek();
    if (kind == kPause) return session.tacticalPause;
    return kind >= kGroups && session.touchGroupUsed(kind - kGroups + 1);
}

// --- The popup menu ----------------------------------------------------------------------------------------

void TouchControls::openPopup(Session& session, Ui& ui, float x, float y, int type) {
    popup.clear();
    popupAnchor = {x, y};
    popupSel = -1;
    const bool queue = session.touchIcon(x, y) == Session::TouchIcon::Queued; // what its clicks will do
    // The rectangles stay empty at first, because the height of the menu depends on how many
    // entries there are.
    const auto add = [&](int action, const char* label) { popup.push_back({{}, tr(label), action}); };
    add(kBuild, "Build");
    if (queue) add(kBuildTen, "Build x10");
    add(kAlternative, queue ? "Repeat / Cancel" : "Hold / Cancel");
    if (queue) add(kOneFewer, "One fewer");
    if (type >= 0) add(kPin, session.touchQuickPinned(type) ? "Unpin" : "Pin");

    const SDL_Point output = drawingSize(ui.renderer);
    const auto screenW = static_cast<float>(output.x), screenH = static_cast<float>(output.y);
    const float u = session.phoneLayout ? std::max(buttonSize, 42 * pixelRatio) : buttonSize;
    // With u = 48 an entry is 45.6 high and the pitch 49.6, so the four entries of a queued icon
    // take 198.4.
    const float w = 3.4f * u, h = 0.95f * u, pitch = h + 4, total = static_cast<float>(popup.size()) * pitch;
    float left = 0, top = 0;
    if (type < 0) { // beside the finger
        left = std::max(4.0f, x - w - 0.6f * u);
        // Centred on the finger but kept 4 pixels inside the screen: a total of 198.4 around y =
        // 100 would start at 0.8 and is moved to 4. The inner max keeps a menu taller than the
        // screen from starting above it.
        top = y - total / 2 < 4 ? 4 : std::min(std::max(screenH - total - 4, 4.0f), y - total / 2);
    } else { // below it and the bar
        left = x - w / 2 < 4 ? 4 : std::min(std::max(screenW - w - 4, 4.0f), x - w / 2);
        top = std::max(y + 0.9f * u, session.phone.safeRect.y + buttonSize + 12 * pixelRatio);
    }
    for (std::size_t i = 0; i < popup.size(); ++i)
        popup[i].rect = {left, top + static_cast<float>(i) * pitch, w, h};
    // Puts the pointer on the icon that the menu belongs to.
    motion(session, ui, x, y);
}

void TouchControls::runPopup(int action, Session& session, Ui& ui) {
    // The clicks go to where the finger was held, not to the menu entry, so the icon there
    // receives them as if from a mouse with its modifier keys.
    const auto [x, y] = popupAnchor;
    switch (action) {
    case kBuild: click(session, ui, x, y, SDL_BUTTON_LEFT); break;
    case kBuildTen: click(session, ui, x, y, SDL_BUTTON_LEFT, SDL_KMOD_LSHIFT); break;
    case kAlternative: click(session, ui, x, y, SDL_BUTTON_RIGHT); break;
    case kOneFewer: click(session, ui, x, y, SDL_BUTTON_RIGHT, SDL_KMOD_LCTRL); break;
    case kPin: session.touchTogglePin(session.touchQuickType(x, y)); break;
    default: break;
    }
}

// --- Drawing -----------------------------------------------------------------------------------------------

void TouchControls::draw(Session& session, Ui& ui) {
    // From now on fingerDown lets a touch hit the buttons; before the first drawing they could not
    // be seen.
    rowShown = true;
    layoutButtons(session, ui);
    const SDL_FRect field = session.touchBattlefield();
    // The part of the battlefield's height that the row takes from below, counted from the top of
    // the touch area and at most half. A field from 0 to 1000 with that top at 920 gives 0.08.
    session.touchRowShare =
        buttons.empty() ? 0 : std::clamp(1 - (buttons.front().hit.y - field.y) / field.h, 0.0f, 0.5f);
    const bool modern = std::exchange(ui.modernText, true);
    if (session.phoneSkin())
        drawPhoneRow(session);
    else
        drawTabletRow(session, ui);

    // The same unit as in openPopup, so that the text fits the rectangles computed there. Both
    // places have to change together.
    const float u = session.phoneLayout ? std::max(buttonSize, 42 * pixelRatio) : buttonSize, f = u / 48;
    for (std::size_t i = 0; i < popup.size(); ++i) {
        const PopupItem& item = popup[i];
        ui.fill(item.rect, static_cast<int>(i) == popupSel ? rgba(120, 82, 40, 240) : rgba(30, 20, 13, 235));
        ui.outline(item.rect, rgba(150, 102, 52), 1.5f);
        ui.text(item.label, item.rect.x + item.rect.w / 2, item.rect.y + (item.rect.h - ui.textHeight(f)) / 2,
                kText, f, Align::Centre, true);
        render::recordDrawn("popup", item.label, item.rect);
    }
    // noticeUntilMs is on the clock of SDL_GetTicks, not on event time, and the text hangs above
    // the first button, so without a row it is not shown.
    if (!notice.empty() && SDL_GetTicks() < noticeUntilMs && !buttons.empty()) {
        const SDL_FRect& first = buttons.front().rect;
        ui.text(notice, first.x, first.y - ui.textHeight(f) - 8, rgba(240, 180, 84), f, Align::Left, true);
    }
    ui.modernText = modern;
}

void TouchControls::drawPhoneRow(Session& session) {
    UiSkin& skin = *session.phoneSkin();
    const float line = std::max(1.0f, std::round(pixelRatio));
    for (std::size_t i = 0; i < buttons.size(); ++i) {
        const Btn& b = buttons[i];
        const bool lit = isLit(b.kind, session), held = static_cast<int>(i) == pressed;
        // A held button and a running tactical pause are drawn at full strength, however faint the
        // player has set the rest.
        skin.opacity = held || (b.kind == kPause && session.tacticalPause)
                           ? 1
                           : std::clamp(session.phoneAlpha(), 0.0f, 1.0f);
        skin.fill(b.rect, held ? render::withAlpha(skin.accent, 200) : rgba(8, 6, 4, 120));
        skin.outline(b.rect, lit ? render::withAlpha(skin.accent, 230) : rgba(255, 236, 200, 60), line);
        if (b.label.empty()) {
            const float side = std::round(0.78f * b.rect.h);
            skin.glyph({b.rect.x + (b.rect.w - side) / 2, b.rect.y + (b.rect.h - side) / 2, side, side},
                       iconOf(b.kind, session.tacticalPause), kPale);
        } else {
            const float size = (b.kind == kPeek ? 0.46f : 0.6f) * b.rect.h / 10;
            skin.label(b.label, b.rect.x + (b.rect.w - skin.textW(b.label, size, true)) / 2,
                       b.rect.y + (b.rect.h - skin.textH(size)) / 2,
                       b.kind < kGroups || lit ? kPale : rgba(170, 160, 140, 200), size, true);
        }
        render::recordDrawn("touch", b.label.empty() ? nameOf(b.kind) : b.label, b.rect);
    }
    // The skin is shared with other drawing, which would otherwise inherit the last button's
    // opacity.
    skin.opacity = 1;
}

void TouchControls::drawTabletRow(Session& session, Ui& ui) {
    const float f = buttonSize / 48;
    for (std::size_t i = 0; i < buttons.size(); ++i) {
        const Btn& b = buttons[i];
        const bool lit = isLit(b.kind, session), held = static_cast<int>(i) == pressed;
        ui.fill(b.rect, held ? rgba(120, 82, 40, 220) : rgba(24, 16, 10, 150));
        ui.outline(b.rect, lit ? rgba(240, 180, 84) : rgba(150, 102, 52, 180), held ? 2.0f : 1.0f);
        const float cx = b.rect.x + b.rect.w / 2, cy = b.rect.y + b.rect.h / 2;
        if (b.kind == kDeselect) {
            const float a = 0.2f * b.rect.h;
            SDL_SetRenderDrawColor(ui.renderer, 238, 224, 196, 255);
            // SDL lines are one pixel thin, so each stroke is drawn repeatedly, half a pixel
            // further each time. At f = 1 that makes seven passes from -1.5 to 1.5.
            for (float e = -1.5f * f; e <= 1.5f * f; e += 0.5f) {
                SDL_RenderLine(ui.renderer, cx - a + e, cy - a, cx + a + e, cy + a);
                SDL_RenderLine(ui.renderer, cx - a + e, cy + a, cx + a + e, cy - a);
            }
        } else {
            ui.text(b.label, cx, cy - ui.textHeight(f) / 2, b.kind < kGroups || lit ? kText : kFaint, f,
                    Align::Centre, true);
        }
        render::recordDrawn("touch", b.label, b.rect);
    }
}

} // namespace vyr::platform
