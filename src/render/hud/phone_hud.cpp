/*
 * Places the bar, minimap and drawer of the touch HUD and tells which control a press lands on.
 * layout comes before any query: it stores the parameters, empties the former layout and places
 * the bar, then the minimap and the drawer below it. Controls in the bar go into elems_, the
 * drawer's commands into drawerButtons_, and both keep a drawn rectangle and a larger touch area.
 * hit, contains and the other queries read just this stored result, so they answer for the last
 * layout and not for the world as it is now.
 */
#include "render/hud/phone_hud.h"

#include "game/world/world.h"
#include "render/text/translate.h"

#include <algorithm>
#include <cmath>

namespace vyr::render {

namespace {

constexpr float kFinger = 44; // points; no button is harder to touch
constexpr int kMostCredits = 9999999;
constexpr int kMostWeapons = 3;
constexpr int kDrawerButtons = 6;

// The place in a list; what is not in it comes last.
std::size_t rankIn(const std::vector<int>& list, int type) {
    const auto found = std::ranges::find(list, type);
    // Missing types share one rank, so a stable sort leaves them in the order they had.
    return found == list.end() ? std::size_t{0x100000} : static_cast<std::size_t>(found - list.begin());
}

// A rectangle without width holds no point. layout relies on this: it empties the rectangles of
// pieces that are not shown.
bool holds(const SDL_FRect& rect, float x, float y) {
    return rect.w > 0 && covers(rect, x, y);
}

} // namespace

// The touch area is centred on the drawn one, at least a finger wide, and runs from the top of the
// screen to hitBottom_. At uiScale 2 a button 60 wide gets 88, 14 more on each side. Neighbours
// may overlap; elemAt settles that.
void PhoneHud::add(Kind kind, const SDL_FRect& rect, int value, int specialClass, int icon) {
    const float width = std::max(kFinger * params_.uiScale, rect.w);
    elems_.push_back({.rect = rect,
                      .hit = {rect.x + rect.w / 2 - width / 2, 0, width, hitBottom_},
                      .kind = kind,
                      .value = value,
                      .specialClass = specialClass,
                      .icon = icon});
}

void PhoneHud::layout(const Params& params, const game::World& world, int side) {
    // Stored first, because add and the layout helpers read params_ and not the argument.
    params_ = params;
    elems_.clear();
    drawerButtons_.clear();
    label_.clear();
    timerShown_ = false;
    for (SDL_FRect* rect : {&bar, &minimap, &drawer, &drawerList, &tab, &tabHit, &credits, &power, &timer})
        *rect = {};

    const float s = params.uiScale;
    const SDL_FRect& safe = params.safe;
    iconPx_ = std::round(params.iconSize * s);
    const float top = safe.y + std::round(3 * s), g4 = std::round(4 * s);
    barBottom_ = safe.y + iconPx_ + std::round(6 * s);
    // Touches count a little below the bar too. With uiScale 1, safe.y 0 and icons of 30, the bar
    // ends at 36 and the touch areas at 46.
    hitBottom_ = std::max(kFinger * s, barBottom_ + std::round(10 * s));
    // Collapsed, a single button is left. Its touch area reaches the top and right edges of the
    // screen, beyond the safe area, and all other rectangles stay empty.
    if (params.collapsed) {
        const float w = std::round(0.8f * iconPx_), x = safe.x + safe.w - w - g4, left = x - 14 * s;
        elems_.push_back({.rect = {x, top, w, w},
                          .hit = {left, 0, static_cast<float>(params.screenW) - left,
                                  std::max(kFinger * s, top + w + 14 * s)},
                          .kind = Kind::Expand});
        return;
    }
    layoutBar(world, side);
    layoutMinimap();
    layoutDrawer();
}

void PhoneHud::layoutBar(const game::World& world, int side) {
    const float s = params_.uiScale, top = params_.safe.y + std::round(3 * s), size = iconPx_;
    const float g4 = std::round(4 * s), g8 = std::round(8 * s);
    bar = {0, 0, static_cast<float>(params_.screenW), barBottom_};
    float x = params_.safe.x + g4;
    // Each new piece stands right of the one before.
    const auto next = [&](float width) {
        // Each call moves x on, so the order of the calls is the order on screen, and what is left
        // out lets the later pieces move up.
        const SDL_FRect rect{x, top, width, size};
        x += width + g8;
        return rect;
    };
    add(Kind::Menu, next(size));

    // Placing goes before the mode: while placing in mode 3 the label is PLACE. An empty label
    // leaves out the Cancel button.
    const char* label = params_.placing                          ? tr("PLACE")
                        : params_.mode == 2                      ? tr("REPAIR")
                        : params_.mode == 3                      ? tr("SELL")
                        : params_.mode == 4 || params_.mode == 5 ? tr("TARGET")
                                                                 : "";
    label_ = label;
    if (!label_.empty())
        add(Kind::Cancel,
            next(std::round(0.8f * size + skin_.textW(label_, 0.5f * size / 10, true) + 10 * s)));

    const float moneySize = 0.56f * size / 10;
    const std::string money = std::to_string(std::clamp(world.economy(side).credits, 0, kMostCredits));
    // Room for five digits is the least, so the pieces to the right stay put while the sum is
    // short.
    const float moneyW = std::max(skin_.textW(money, moneySize, true), skin_.textW("00000", moneySize, true));
    credits = next(std::round(moneyW + 0.5f * size + 4 * s));
    power = next(std::round(0.6f * size + 30 * s));
    // A negative missionTimer means that no timer is shown.
    timerShown_ = world.missionTimer >= 0;
    if (timerShown_) timer = next(std::round(4 * s + skin_.textW("00:00", 0.52f * size / 10, true)));

    // These two are placed from the right edge inwards; what lies between them and x is left for
    // the icons.
    const float collapse = params_.safe.x + params_.safe.w - g4 - size, sizeButton = collapse - g8 - size;
    add(Kind::Collapse, {collapse, top, size, size});
    add(Kind::MinimapSize, {sizeButton, top, size, size});
    layoutIcons(world, side, x, sizeButton - g8);
}

// Special weapons at the right, and between them and what stands at the left the units that the player builds
// most.
void PhoneHud::layoutIcons(const game::World& world, int side, float left, float right) {
    const float s = params_.uiScale, top = params_.safe.y + std::round(3 * s);
    const float g4 = std::round(4 * s), width = std::round(iconPx_ * 60 / 47);
    std::vector<game::BuildOption> weapons, units;
    // What can be queued counts as a unit, everything else as a special weapon.
    for (const game::BuildOption& option : world.buildableUnits(side))
        (world.canBeQueued(option.type) ? units : weapons).push_back(option);
    if (weapons.size() > kMostWeapons) weapons.resize(kMostWeapons);
    // Placed from right to left, so going backwards leaves the first weapon leftmost.
    for (auto weapon = weapons.rbegin(); weapon != weapons.rend(); ++weapon) {
        right -= width;
        add(Kind::SpecialWeapon, {right, top, width, iconPx_}, weapon->type,
            world.unitTemplate(weapon->type).kind, weapon->icon);
        right -= g4;
    }

    sortOptions(units);
    right -= std::round(8 * s);
    const float room = right - left;
    // One gap fewer than icons: three icons of 60 with gaps of 4 need 188.
    const auto total = [&](int count) { return static_cast<float>(count) * (width + g4) - g4; };
    int count = std::min(params_.quickSlots, static_cast<int>(units.size()));
    while (count > 0 && total(count) > room) --count;
    if (count <= 0) return;
    // Centred on the screen if that fits. With a screen of 800 and a total of 188, x is 306; if
    // the pieces at the left reach to 320, the row is centred in the free room instead.
    float x = std::round(static_cast<float>(params_.screenW) / 2 - total(count) / 2);
    if (x < left || x + total(count) > right) x = std::round(left + (room - total(count)) / 2);
    for (int i = 0; i < count; ++i, x += width + g4) {
        const game::BuildOption& unit = units[static_cast<std::size_t>(i)];
        add(Kind::QuickBuild, {x, top, width, iconPx_}, unit.type, 0, unit.icon);
    }
}

// Pinned types first, then the most used ones.
void PhoneHud::sortOptions(std::vector<game::BuildOption>& options) {
    const auto used = [this](int type) {
        const auto found = useCounts_.find(type);
        return found == useCounts_.end() ? 0 : found->second;
    };
    // The sort is ascending, so the count is negated: 5 uses become -5 and come before 2 uses.
    // Equal entries keep the order in which the world lists them.
    std::ranges::stable_sort(options, {}, [&](const game::BuildOption& option) {
        return std::pair(rankIn(params_.pins, option.type), -std::int64_t{used(option.type)});
    });
    // Sorting again by the former order keeps icons from jumping under the finger. If order_ is 7,
    // 3 and the first sort gave 3, 9, 7, the result is 7, 3, 9: new types go to the end.
    if (params_.keepOrder && !order_.empty())
        std::ranges::stable_sort(
            options, {}, [&](const game::BuildOption& option) { return rankIn(order_, option.type); });
    order_.clear();
    for (const game::BuildOption& option : options) order_.push_back(option.type);
}

void PhoneHud::layoutMinimap() {
    // Mode 2 hides the minimap even with a radar; its rectangle then stays empty.
    if (!(params_.radarActive || params_.minimapWithoutRadar) || params_.minimapMode == 2) return;
    const float s = params_.uiScale, size = std::round((params_.minimapMode == 1 ? 6.8f : 3.8f) * iconPx_);
    float w = size, h = size;
    const auto mapW = static_cast<float>(params_.mapW), mapH = static_cast<float>(params_.mapH);
    // The longer side gets the full size and the other follows the map's shape: a 128 x 64 map at
    // size 200 becomes 200 x 100.
    if (mapW >= 1 && mapH >= 1) {
        if (mapW >= mapH)
            h = std::round(mapH * size / mapW);
        else
            w = std::round(mapW * size / mapH);
    }
    // Leaves 2.6 icon heights free below the minimap. One that is too tall shrinks in both
    // directions, so its shape is kept.
    const float room = params_.safe.y + params_.safe.h - barBottom_ - 2.6f * iconPx_;
    if (room > 0 && h > room) {
        w = std::round(w * room / h);
        h = std::round(room);
    }
    const float gap = std::round(6 * s);
    // Starts below the touch areas of the bar as well as below the bar itself, so a press on the
    // minimap does not hit a button.
    minimap = {params_.safe.x + gap, std::max(hitBottom_ + std::round(2 * s), barBottom_ + gap), w, h};
}

void PhoneHud::layoutDrawer() {
    const SDL_FRect& safe = params_.safe;
    const auto screenW = static_cast<float>(params_.screenW), screenH = static_cast<float>(params_.screenH);
    const float right = safe.x + safe.w, bottom = safe.y + safe.h;
    const float tabW = std::round(0.6f * iconPx_), tabH = std::round(2 * iconPx_),
                tabY = std::round((barBottom_ + bottom) / 2 - tabH / 2);
    if (!params_.drawerOpen) {
        tab = {right - tabW, tabY, tabW, tabH};
        const float left = tab.x - 0.9f * iconPx_;
        // Reaches past the safe area to the edge of the screen and one icon height above and
        // below, so the narrow tab is easy to hit.
        tabHit = {left, tabY - iconPx_, screenW - left, tabH + 2 * iconPx_};
        return;
    }
    const float x = std::round(right - params_.drawerWidth);
    drawer = {x, barBottom_, screenW - x, screenH - barBottom_};
    // Six buttons have five gaps between them, and the 8 covers the margins at both ends.
    const float gap = skin_.px(2),
                width = std::floor((params_.drawerWidth - skin_.px(8) - 5 * gap) / kDrawerButtons);
    for (int i = 0; i < kDrawerButtons; ++i) {
        const SDL_FRect rect{x + skin_.px(4) + static_cast<float>(i) * (width + gap),
                             barBottom_ + skin_.px(4), width, skin_.px(22)};
        // The kinds are counted up from Repair, so the enum must list the six drawer commands in
        // the order of the buttons.
        drawerButtons_.push_back(
            {.rect = rect,
             .hit = {rect.x - skin_.px(1), rect.y - skin_.px(4), rect.w + gap, rect.h + skin_.px(6)},
             .kind = static_cast<Kind>(Kind::Repair + i)});
    }
    const float top = barBottom_ + skin_.px(30);
    drawerList = {x, top, params_.drawerWidth, std::max(bottom - top, skin_.px(60))};
    tab = {x - tabW, tabY, tabW, tabH};
    // With the drawer open the touch area grows to the left and ends at the drawer's edge, so it
    // takes no presses from the drawer.
    tabHit = {tab.x - iconPx_, tabY - iconPx_, tabW + iconPx_, tabH + 2 * iconPx_};
}

// --- Presses -----------------------------------------------------------------------------------------------

// Where the touch areas of two elements overlap, the nearer one counts.
const PhoneHud::Elem* PhoneHud::elemAt(float x, float y) const {
    const Elem* nearest = nullptr;
    float best = 0;
    for (const Elem& elem : elems_) {
        if (!holds(elem.hit, x, y)) continue;
        const SDL_FRect& r = elem.rect;
        // The distance to the drawn rectangle, 0 inside it: with x 100 and width 40, a touch at
        // 150 is 10 away. Squares are enough for comparing, and at a tie the element added first
        // stays.
        const float dx = std::max(std::abs(x - r.x - r.w / 2) - r.w / 2, 0.0f),
                    dy = std::max(std::abs(y - r.y - r.h / 2) - r.h / 2, 0.0f), away = dx * dx + dy * dy;
        if (nearest && away >= best) continue;
        nearest = &elem;
        best = away;
    }
    return nearest;
}

std::pair<PhoneHud::Kind, int> PhoneHud::hit(float x, float y, int button) const {
    const bool primary = button == 1;
    const Elem* elem = elemAt(x, y);
    if (!params_.collapsed) {
        // The drawer's commands go first, then elements of the bar, then the tab, which gives way
        // where an element's touch area overlaps its own. A button other than 1 yields Absorb on
        // all of these except QuickBuild.
        for (const Elem& command : drawerButtons_)
            if (holds(command.hit, x, y)) return {primary ? command.kind : Kind::Absorb, -1};
        if (!elem && holds(tabHit, x, y)) return {primary ? Kind::DrawerTab : Kind::Absorb, -1};
    }
    // Quick build icons also answer the other buttons: 3 gives the alternative action, the rest
    // act like 1.
    if (elem && elem->kind == Kind::QuickBuild)
        return {button == 3 ? Kind::QuickBuildAlt : Kind::QuickBuild, elem->value};
    if (elem) return primary ? std::pair(elem->kind, elem->value) : std::pair(Kind::Absorb, -1);
    // The gaps between the buttons still belong to the bar, so a press there is reported as Absorb
    // and not as None.
    return {holds(bar, x, y) ? Kind::Absorb : Kind::None, -1};
}

// The body of the drawer does not count here; inDrawer answers for it.
bool PhoneHud::contains(float x, float y) const {
    const auto touched = [&](const Elem& elem) { return holds(elem.hit, x, y); };
    return std::ranges::any_of(elems_, touched) || std::ranges::any_of(drawerButtons_, touched) ||
           holds(bar, x, y) || holds(tabHit, x, y);
}

bool PhoneHud::inDrawer(float x, float y) const {
    return params_.drawerOpen && !params_.collapsed && holds(drawer, x, y);
}

bool PhoneHud::onDrawerTab(float x, float y) const {
    return !params_.collapsed && holds(tabHit, x, y);
}

int PhoneHud::quickTypeAt(float x, float y) const {
    const Elem* elem = elemAt(x, y);
    // Follows the same nearest-element rule as hit, so both name the same icon where touch areas
    // overlap.
    return elem && elem->kind == Kind::QuickBuild ? elem->value : -1;
}

std::vector<int> PhoneHud::quickTypes() const {
    std::vector<int> types;
    // Elements were added from left to right, so the types come in screen order, without those
    // that found no room.
    for (const Elem& elem : elems_)
        if (elem.kind == Kind::QuickBuild) types.push_back(elem.value);
    return types;
}

} // namespace vyr::render
