/*
 * Paints the phone display at places that layout() has already worked out, so layout() has to run
 * before it with the current parameters. draw() paints the bar with its icons and readouts, or
 * just the eye while the display is collapsed; drawDrawer() is a separate call for the panel at
 * the right and its command buttons. Both walk the stored elements and read queues, credits and
 * power afresh from the world. Text and symbols scale with iconPx_, lines and gaps with the UI
 * scale. What is drawn is also reported to recordDrawn() under a short name.
 */
#include "game/world/world.h"
#include "render/battlefield/map_renderer.h"
#include "render/drawn_items.h"
#include "render/hud/phone_hud.h"
#include "render/text/translate.h"

#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <format>

namespace vyr::render {

using Icon = UiSkin::Icon;

namespace {

constexpr Colour kPale = rgba(240, 226, 198), kDim = rgba(150, 140, 124, 200), kGold = rgba(240, 190, 100);
// Turns the mission timer's ticks into seconds: 1500 ticks are one minute.
constexpr int kTicksPerSecond = 25;

// Keeps the centre of the rectangle; a side longer than the rectangle sticks out equally on both
// sides.
SDL_FRect centredSquare(const SDL_FRect& rect, float side) {
    return {rect.x + (rect.w - side) / 2, rect.y + (rect.h - side) / 2, side, side};
}

// The kind's number is the index, so the names must stay in the order of PhoneHudAction::Kind,
// with one entry for each of its values. A kind added in the middle of the enum without a name
// here would shift all names after it.
const char* nameOf(PhoneHud::Kind kind) {
    constexpr std::array kNames{"",      "menu",    "cancel",  "collapse", "expand", "minimap",
                                "tab",   "quick",   "",        "weapon",   "repair", "sell",
                                "guard", "retreat", "upgrade", "starport", ""};
    return kNames[static_cast<std::size_t>(kind)];
}

} // namespace

void PhoneHud::draw(const game::World& world, int side, float alpha, bool queueMode) {
    // The opacity belongs to the shared skin, so both ways out of this method set it back to 1.
    // Otherwise whatever uses the skin next would fade along with the display.
    skin_.opacity = std::clamp(alpha, 0.0f, 1.0f);
    // Collapsed, the elements are all drawn as the eye, whatever their kind, and the bar, money,
    // power and timer are left out.
    if (params_.collapsed) {
        for (const Elem& elem : elems_) {
            skin_.fill(grown(elem.rect, 3 * params_.uiScale), rgba(0, 0, 0, 90));
            skin_.glyph(elem.rect, Icon::Eye, withAlpha(kPale, 200));
            recordDrawn("phone", nameOf(elem.kind), elem.rect);
        }
        skin_.opacity = 1;
        return;
    }
    drawBar();
    for (const Elem& elem : elems_) {
        drawElem(elem, world, side, queueMode);
        recordDrawn("phone", nameOf(elem.kind), elem.rect);
    }
    const game::SideEconomy economy = world.economy(side);
    drawMoney(economy.credits);
    drawPower(economy.powerPercent);
    if (timerShown_) drawTimer(world.missionTimer);
    skin_.opacity = 1;
}

// The bar fades downwards in six bands, with alpha 150, 138, 126 and so on to 90. Neighbouring
// bands round the same edge, so they meet on a whole pixel: with a bar 40 high at 0, the first
// ends at 7 and the second starts there. A gap or an overlap would show as a stripe, because the
// bands are translucent.
void PhoneHud::drawBar() {
    constexpr int kBands = 6;
    const float s = params_.uiScale;
    for (int k = 0; k < kBands; ++k) {
        const float from = std::round(bar.y + static_cast<float>(k) * bar.h / kBands),
                    to = std::round(bar.y + static_cast<float>(k + 1) * bar.h / kBands);
        skin_.fill({bar.x, from, bar.w, to - from}, rgba(8, 6, 4, 150 - 12 * k));
    }
    skin_.fill({bar.x, bar.y + bar.h, bar.w, std::max(1.0f, std::round(0.5f * s))}, rgba(255, 226, 170, 50));

    // The tab is not among the elements, so it is painted and recorded here. Its arrow points the
    // way the drawer will move.
    skin_.fill(tab, rgba(10, 8, 6, 150));
    skin_.outline(tab, withAlpha(skin_.accent, 140), std::max(1.0f, std::round(s)));
    skin_.glyph(centredSquare(tab, std::round(0.95f * tab.w)), params_.drawerOpen ? Icon::Right : Icon::Left,
                kPale);
    recordDrawn("phone", "tab", tab);
}

void PhoneHud::drawElem(const Elem& elem, const game::World& world, int side, bool queueMode) {
    const float s = params_.uiScale;
    const SDL_FRect& r = elem.rect;
    switch (elem.kind) {
    case Kind::Menu: skin_.glyph(r, Icon::Menu, kPale); break;
    case Kind::Cancel: {
        skin_.fill(r, withAlpha(skin_.accent, 90));
        skin_.outline(r, withAlpha(skin_.accent, 230), std::max(1.0f, std::round(s)));
        // The button's width is not checked against the label here; the text simply starts after
        // the cross.
        const float square = std::round(0.62f * iconPx_), size = 0.5f * iconPx_ / 10;
        skin_.glyph({r.x + 4 * s, r.y + (r.h - square) / 2, square, square}, Icon::Close, kPale);
        skin_.label(label_, r.x + 6 * s + square, r.y + (r.h - skin_.textH(size)) / 2, rgba(255, 240, 210),
                    size, true);
        break;
    }
    case Kind::Collapse: skin_.glyph(r, Icon::EyeOff, kPale); break;
    case Kind::MinimapSize: {
        // Dim comes first: without a radar, or the setting that does without one, the icon stays
        // dim even in the large mode.
        const bool shown = params_.radarActive || params_.minimapWithoutRadar;
        skin_.glyph(r, Icon::Radar,
                    !shown || params_.minimapMode == 2 ? kDim
                    : params_.minimapMode == 1         ? skin_.accent
                                                       : kPale);
        break;
    }
    case Kind::QuickBuild: drawUnitIcon(elem, world, side, false, queueMode); break;
    case Kind::SpecialWeapon: drawUnitIcon(elem, world, side, true, queueMode); break;
    // Kinds without a picture here draw nothing, though draw() still records them.
    default: break;
    }
}

void PhoneHud::drawMoney(int money) {
    const float s = params_.uiScale, cx = credits.x + 0.22f * iconPx_, cy = credits.y + credits.h / 2,
                r = 0.2f * iconPx_, size = 0.56f * iconPx_ / 10;
    // The diamond goes straight to SDL and past the skin, so the skin's opacity has to be put into
    // the vertex colours by hand.
    const SDL_FColor light{1, 0.86f, 0.5f, skin_.opacity}, dark{0.75f, 0.42f, 0.12f, skin_.opacity};
    // Clockwise from the top: top, right, bottom, left. The two triangles share the edge from top
    // to bottom, and the light left side blends into the dark right one.
    const std::array<SDL_Vertex, 4> corners{{{{cx, cy - r}, light, {}},
                                             {{cx + 0.8f * r, cy}, dark, {}},
                                             {{cx, cy + r}, dark, {}},
                                             {{cx - 0.8f * r, cy}, light, {}}}};
    constexpr std::array kTriangles{0, 1, 2, 0, 2, 3};
    SDL_RenderGeometry(skin_.renderer(), nullptr, corners.data(), 4, kTriangles.data(), 6);
    // A negative amount shows as 0, and the number never grows beyond seven digits.
    skin_.label(std::to_string(std::clamp(money, 0, 9999999)), credits.x + 0.5f * iconPx_ + 2 * s,
                cy - skin_.textH(size) / 2, rgba(255, 214, 130), size, true);
}

void PhoneHud::drawPower(int percent) {
    const float s = params_.uiScale, square = std::round(0.6f * iconPx_);
    // 50 is red, 51 to 99 yellow, and from 100 on it is green.
    const Colour colour = percent < 51    ? rgba(235, 80, 56)
                          : percent < 100 ? rgba(240, 200, 60)
                                          : rgba(100, 225, 100);
    skin_.glyph({power.x, power.y + (power.h - square) / 2, square, square}, Icon::Power, colour);
    const float h = std::max(3.0f, std::round(0.22f * iconPx_)), x = power.x + square + 3 * s,
                w = power.x + power.w - x, y = std::round(power.y + (power.h - h) / 2);
    skin_.fill({x, y, w, h}, rgba(0, 0, 0, 170));
    // The full width stands for 200 percent, so 100 ends exactly at the white mark in the middle.
    // With 80 pixels, 150 percent fills 60; anything above 200 looks like 200.
    skin_.fill({x, y, std::round(w * static_cast<float>(std::clamp(percent, 0, 200)) / 200), h}, colour);
    skin_.fill({std::round(x + w / 2), y - s, std::max(1.0f, std::round(s)), h + 2 * s},
               rgba(255, 255, 255, 150));
}

void PhoneHud::drawTimer(int ticks) {
    const float size = 0.52f * iconPx_ / 10;
    // Part seconds are dropped: 3110 ticks are 124 seconds, shown as 02:04. Minutes are not split
    // into hours, so a long timer just gets more digits.
    const int seconds = ticks / kTicksPerSecond;
    skin_.label(std::format("{:02}:{:02}", seconds / 60, seconds % 60), timer.x + 2 * params_.uiScale,
                timer.y + (timer.h - skin_.textH(size)) / 2, rgba(255, 90, 64), size, true);
}

// --- Icons of units ----------------------------------------------------------------------------------------

void PhoneHud::drawUnitIcon(const Elem& elem, const game::World& world, int side, bool special,
                            bool queueMode) {
    const float s = params_.uiScale;
    const SDL_FRect& r = elem.rect;
    const int factory = world.unitTemplate(elem.value).builtAt;
    // `busy` means that the unit's factory is taken by a queued unit; `own` means that this very
    // type is in a queue. A special weapon cannot be queued, so it starts out busy, and a weapon
    // in the list does not occupy a factory for others.
    bool busy = !world.canBeQueued(elem.value), own = false;
    for (const game::QueueState& queue : world.unitQueues(side)) {
        busy |= world.canBeQueued(queue.type) && world.unitTemplate(queue.type).builtAt == factory;
        own |= queue.type == elem.value;
    }
    // If a tank is being built, another unit of the same factory goes grey while the tank's icon
    // keeps its colour. In queue mode ordinary units stay lit, since they can line up behind it. A
    // special weapon is dimmed in either mode until it has an entry of its own.
    const bool dimmed = busy && !own && (!queueMode || special);
    const game::QueueState queue = world.unitQueueFor(side, elem.value);
    const int slot = colourSlotOf(world, side);
    const Sprite *colour = icons_.get(elem.icon, slot, false), *grey = icons_.get(elem.icon, slot, true);

    const float line = std::max(1.0f, std::round(s)), ring = std::max(2.0f, std::round(1.6f * s));
    skin_.fill(r, rgba(0, 0, 0, 120));
    const SDL_FRect inner = grown(r, -line);
    // A queue on hold is still active and not ready, so it keeps its clock and ring under the HOLD
    // text.
    const bool building = queue.active && !queue.ready && !dimmed;
    if (building)
        skin_.clock(colour, grey, inner, queue.fraction);
    else
        skin_.sprite((special ? !dimmed && queue.ready : !dimmed) ? colour : grey, inner);
    skin_.outline(r, rgba(255, 236, 200, 70), line);
    // Drawn after the outline so that the ring covers it.
    if (building) progressRing(r, withAlpha(skin_.accent, 255), queue.fraction, ring);

    const float size = 0.36f * iconPx_ / 10;
    if (queue.active && queue.ready) {
        // Climbs from 0 to 40 in about two thirds of a second and then starts over, which makes
        // the green frame pulse. Green peaks at 250, so no channel goes past 255.
        const int glow = static_cast<int>(SDL_GetTicks() / 16 % 41);
        skin_.outline(r, rgba(glow + 20, glow + 210, glow + 20), ring);
    } else if (queue.active && queue.onHold) {
        const char* text = tr("HOLD");
        const float w = skin_.textW(text, size, true), h = skin_.textH(size);
        const SDL_FRect box = rounded({r.x + (r.w - w) / 2 - 2 * s, r.y + (r.h - h) / 2, w + 4 * s, h});
        skin_.fill(box, rgba(0, 0, 0, 170));
        skin_.label(text, box.x + 2 * s, box.y, rgba(60, 240, 60), size, true);
    }
    // The star and the pin share the top left corner. They cannot collide, because badges are
    // drawn just for ordinary units.
    if (special) {
        const float star = std::round(0.38f * iconPx_);
        skin_.glyph({r.x - 0.2f * star, r.y - 0.25f * star, star, star}, Icon::Star, kGold);
    } else {
        drawUnitBadges(elem, world, side, size, queueMode);
    }
}

// How many more will be built, and whether the player pinned the icon.
void PhoneHud::drawUnitBadges(const Elem& elem, const game::World& world, int side, float size,
                              bool queueMode) {
    const float s = params_.uiScale, h = skin_.textH(size);
    const SDL_FRect& r = elem.rect;
    const game::AutoQueueState waiting = world.autoQueueFor(side, elem.value);
    // A single waiting unit gets a number only in queue mode; otherwise counts start at 2. Endless
    // production shows its sign in place of any count.
    if (waiting.endless || waiting.count > 1 || (queueMode && waiting.count == 1)) {
        const std::string count = std::to_string(waiting.count);
        const float w = waiting.endless ? 1.6f * h : skin_.textW(count, size, true) + 4 * s;
        const SDL_FRect box = rounded({r.x + r.w - w, r.y + r.h - h, w, h});
        skin_.fill(box, rgba(0, 0, 0, 200));
        if (waiting.endless)
            skin_.endless(box, kGold);
        else
            skin_.label(count, box.x + 2 * s, box.y, kGold, size, true);
    }
    if (std::ranges::contains(params_.pins, elem.value)) {
        const float pin = std::round(0.42f * iconPx_);
        skin_.glyph({r.x - 0.2f * pin, r.y - 0.25f * pin, pin, pin}, Icon::Pin, kGold);
    }
}

// Clockwise from the middle of the top edge.
void PhoneHud::progressRing(const SDL_FRect& r, Colour colour, float fraction, float k) {
    // The part of the outline still to be painted, in pixels. On a square of 40, a fraction of 0.5
    // gives 80: 20 along the top, 40 down the right side and 20 along the bottom, which ends at
    // its middle.
    float rest = std::clamp(fraction, 0.0f, 1.0f) * 2 * (r.w + r.h);
    // Each piece takes what it can from `rest`, and once that is 0 the later ones draw nothing.
    // The calls must therefore stay in clockwise order. Pieces that run left or up subtract their
    // length from the far end, so that they grow in the right direction.
    const auto piece = [&](float length, auto place) {
        const float part = std::min(length, rest);
        if (part > 0) skin_.fill(place(part), colour);
        rest -= part;
    };
    piece(r.w / 2, [&](float part) { return SDL_FRect{r.x + r.w / 2, r.y, part, k}; });
    piece(r.h, [&](float part) { return SDL_FRect{r.x + r.w - k, r.y, k, part}; });
    piece(r.w, [&](float part) { return SDL_FRect{r.x + r.w - part, r.y + r.h - k, part, k}; });
    piece(r.h, [&](float part) { return SDL_FRect{r.x, r.y + r.h - part, k, part}; });
    piece(r.w / 2, [&](float part) { return SDL_FRect{r.x, r.y, part, k}; });
}

// --- The drawer --------------------------------------------------------------------------------------------

void PhoneHud::drawDrawer(const game::World& world, int side, bool upgradesShown, bool starportShown,
                          float px, float py) {
    if (params_.collapsed || !params_.drawerOpen) return;
    skin_.panel(drawer);
    // The button stays usable while an upgrade runs, even if no building is left to upgrade.
    const bool upgrades = !world.upgradableBuildings(side).empty() || world.upgradeQueue(side).active;
    for (const Elem& button : drawerButtons_) {
        const Kind kind = button.kind;
        const bool disabled =
            (kind == Kind::Upgrade && !upgrades) || (kind == Kind::Starport && !world.starportOpen(side));
        const bool active =
            (kind == Kind::Repair && params_.mode == 2) || (kind == Kind::Sell && params_.mode == 3) ||
            (kind == Kind::Upgrade && upgradesShown) || (kind == Kind::Starport && starportShown);
        // The icon is found by counting on from Wrench as the kind counts on from Repair, so both
        // enums must list the drawer's buttons in the same order. Disabled wins over active, and
        // active over hover.
        skin_.button(button.rect, static_cast<Icon>(static_cast<int>(Icon::Wrench) + kind - Kind::Repair),
                     disabled                      ? UiSkin::State::Disabled
                     : active                      ? UiSkin::State::Active
                     : covers(button.rect, px, py) ? UiSkin::State::Hover
                                                   : UiSkin::State::Normal);
        recordDrawn("phone", nameOf(kind), button.rect);
    }
}

} // namespace vyr::render
