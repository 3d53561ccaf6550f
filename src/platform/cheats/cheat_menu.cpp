/*
 * Draws the cheat panel and handles its input in one pass per frame. frame() lays out the panel,
 * draws the side choice and the tabs, hands the remaining area to the current tab, and reports
 * whether the menu stays, closes or gives way to placing something on the map. The sizes in m_ are
 * set early in frame(), and the drawing helpers rely on them. The chosen side, tab, scroll
 * positions and status line last between frames, while ordered_ bridges the time until the world's
 * tick changes.
 */
#include "platform/cheats/cheat_menu.h"

#include "formats/data/names.h"
#include "formats/data/templates.h"
#include "game/world/world.h"
#include "render/battlefield/map_renderer.h"
#include "render/drawing.h"

#include <SDL3/SDL_keyboard.h>

#include <algorithm>
#include <cmath>

namespace vyr::platform {

using game::World;
using render::Colour;
using render::rgba;
using render::tr;
using render::trf;

namespace {

// A tab's place in the table is cast to Tab in setTab() and drawTabs(), so the order must match
// that enum. drawTabs() also counts on seven entries.
struct TabName {
    const char* name; // for setTab
    const char* label;
};
constexpr TabName kTabs[] = {{"money", "Money"},      {"tech", "Tech level"},     {"build", "Build list"},
                             {"deliver", "Delivery"}, {"reinforce", "Reinforce"}, {"spawn", "Spawn"},
                             {"toggles", "Toggles"}};
constexpr int kSwatchShade = 8;

// The place loses its fraction and the size is rounded up: x 10.6 with w 20.2 becomes 10 and 21.
SDL_Rect clipOf(const SDL_FRect& area) {
    return {static_cast<int>(area.x), static_cast<int>(area.y), static_cast<int>(std::ceil(area.w)),
            static_cast<int>(std::ceil(area.h))};
}

} // namespace

// A side chosen earlier is kept if it is still valid; otherwise the local side is taken.
void CheatMenu::open(const World& world, int localSide) {
    if (side_ < 0 || side_ >= game::kSides) side_ = localSide;
    // The slider counts in hundreds: 12,345 credits give 123, and from 200,000 on it stands at its
    // end, 2000.
    creditsSlider_ = std::clamp(world.credits(side_) / 100, 0, 2000);
    justOpened_ = true;
    placing = placingDrop_ = false;
    status_.clear();
}

// An unknown name leaves the tab as it is, but focus and scrolling still start afresh.
// "spawn-buildings" is not in the table: it opens the spawn tab with its list of buildings, while
// "spawn" keeps the list used last.
void CheatMenu::setTab(const std::string& name) {
    for (int i = 0; i < static_cast<int>(std::size(kTabs)); ++i)
        if (name == kTabs[i].name) tab_ = static_cast<Tab>(i);
    if (name == "spawn-buildings") {
        tab_ = Tab::Spawn;
        spawnBuildings_ = true;
    }
    justOpened_ = true;
    pageScroll_ = 0;
}

// --- What the tabs know of the world -----------------------------------------------------------------------

std::string CheatMenu::houseOf(const World& world, int of) const {
    // The cast turns a negative house into a huge number, so the one comparison below catches both
    // ends and gives "Neutral".
    const auto house = static_cast<std::size_t>(world.sides[static_cast<std::size_t>(of)].house);
    return tr(house < formats::names::kHouses.size() ? formats::names::kHouses[house] : "Neutral");
}

// Makes texts such as "2: Neutral (AI) - 3 bld / 12 units", or " - empty" at the end when the side
// has neither. The counts cover only what the live ranges yield.
std::string CheatMenu::sideLabel(const World& world, int of, int localSide) const {
    const game::Side& owner = world.sides[static_cast<std::size_t>(of)];
    std::string label = std::to_string(of) + ": " + houseOf(world, of);
    if (of == localSide)
        label += tr(" (you)");
    else if (world.aiActive(of))
        label += tr(" (AI)");
    int buildings = 0, units = 0;
    for ([[maybe_unused]] const game::Building& building : liveBuildings(owner)) ++buildings;
    for ([[maybe_unused]] const game::Unit& unit : liveUnits(owner)) ++units;
    return label + (buildings + units > 0 ? trf(" - %d bld / %d units", buildings, units) : tr(" - empty"));
}

// Prefers a value noted in ordered_ to the world's own, so that a control does not jump back
// before the order has taken effect. frame() empties the map when the world's tick has changed.
int CheatMenu::shown(int key, int current) const {
    const auto found = ordered_.find(key);
    return found == ordered_.end() ? current : found->second;
}

// A type without a name gets its number, so the result is not empty.
std::string CheatMenu::name(const Cell& cell) const {
    const std::string own(cell.building ? templates_.buildingName(cell.type)
                                        : templates_.unitName(cell.type));
    if (!own.empty()) return own;
    return cell.building ? trf("Building %d", cell.type) : trf("Unit %d", cell.type);
}

// Each cell keeps the template's number, which differs from its place in the list once a unit is
// skipped. Unnamed units are left out, and with deliverableOnly frigates and missiles as well.
std::vector<CheatMenu::Cell> CheatMenu::unitCells(bool deliverableOnly) const {
    std::vector<Cell> cells;
    for (int i = 0; i < templates_.unitCount(); ++i) {
        const int kind = templates_.unit(i).kind;
        const bool deliverable = kind != game::kind::Frigate && kind != game::kind::Missile;
        if (!templates_.unitName(i).empty() && (deliverable || !deliverableOnly)) cells.push_back({i, false});
    }
    return cells;
}

std::vector<CheatMenu::Cell> CheatMenu::buildingCells() const {
    std::vector<Cell> cells;
    for (int i = 0; i < templates_.buildingCount(); ++i)
        if (!templates_.buildingName(i).empty()) cells.push_back({i, true});
    return cells;
}

// --- The panel ---------------------------------------------------------------------------------------------

CheatMenu::Result CheatMenu::frame(Ui& ui, World& world, int localSide, render::SpriteCache* sprites,
                                   int outputW, int outputH) {
    // Also covers a menu that is drawn without open() having been called; side_ must be a valid
    // index before the world's sides are read with it.
    if (side_ < 0) open(world, localSide);
    // Orders noted during one tick are dropped at the first frame of another, when the world's own
    // values are shown again. While the tick stands still they stay.
    if (std::exchange(orderedAt_, world.ticks) != world.ticks) ordered_.clear();
    if (std::exchange(justOpened_, false)) {
        ui.focus = 0;
        ui.focusHold = 2;
    }
    // Two scales are in use: s for lengths and margins, text for letters. A row's height comes
    // from both, so that it holds a line of text.
    const float s = Ui::bodyScaleFor(outputW, outputH), text = Ui::labelScaleFor(outputW, outputH);
    ui.labelScale = ui.bodyScale = text;
    m_ = {.unit = s,
          .text = text,
          .line = ui.textHeight(text),
          .row = std::round(ui.textHeight(text) + 14 * s)};

    const auto w = static_cast<float>(outputW), h = static_cast<float>(outputH);
    ui.fill({0, 0, w, h}, 0x96000000);
    // At least 8 pixels stay free on each side. With s at 1, an output of 1280 by 720 gives a
    // panel of 1040 by 704 at 120, 8.
    SDL_FRect panel{0, 0, std::min(w - 16, 1040 * s), std::min(h - 16, 720 * s)};
    panel.x = std::round((w - panel.w) / 2);
    panel.y = std::round((h - panel.h) / 2);
    ui.panel(panel, theme::kPanel);
    const float left = panel.x + 18 * s, right = panel.x + panel.w - 18 * s;
    ui.text(tr("CHEATS"), left, panel.y + 14 * s, theme::kTitle, text + 1);
    if (world.cheats.used)
        ui.text(tr("cheats used in this game"), right, panel.y + 18 * s, theme::kDim, text, Align::Right);

    float y = panel.y + 14 * s + ui.textHeight(text + 1) + 12 * s;
    std::vector<std::string> sides;
    for (int i = 0; i < game::kSides; ++i) sides.push_back(sideLabel(world, i, localSide));
    // Leaves a row's height and a gap of 10 units at the right for the colour swatch.
    const SDL_FRect choice{left, y, panel.w - 36 * s - m_.row - 10 * s, m_.row};
    ui.choice(choice, tr("Side"), side_, sides);
    const auto slot = static_cast<std::size_t>(render::presetOf(world, side_));
    ui.fill({choice.x + choice.w + 10 * s, y + 4 * s, m_.row - 8 * s, m_.row - 8 * s},
            render::withAlpha(houseColours_[slot][kSwatchShade], 255));
    y += m_.row + 10 * s;
    drawTabs(ui, panel, y);
    y += m_.row + 14 * s;

    // Ends 18 units above the row with the status line and the Close button.
    const SDL_FRect area{left, y, panel.w - 36 * s, panel.y + panel.h - 36 * s - m_.row - y};
    bool place = false;
    const bool scrolled = tab_ == Tab::Money || tab_ == Tab::Tech || tab_ == Tab::Toggles;
    if (scrolled) {
        // A page's height is known only after it has been drawn, so scrolling works with the one
        // from the frame before. After a change of tab it is 0, and the page then takes the height
        // of the area.
        const float top = ui.beginScroll(area, pageScroll_, pageHeight_, std::max(5 * s, 4.0f));
        const SDL_FRect page{area.x, top, area.w, std::max(pageHeight_, area.h)};
        pageHeight_ = tab_ == Tab::Money  ? drawMoney(ui, world, page)
                      : tab_ == Tab::Tech ? drawTech(ui, world, page)
                                          : drawToggles(ui, world, page);
        ui.endScroll();
    } else if (tab_ == Tab::Build) {
        drawBuild(ui, world, area, sprites);
    } else if (tab_ == Tab::Deliver) {
        drawDeliver(ui, world, area, sprites);
    } else if (tab_ == Tab::Reinforce) {
        place = drawReinforce(ui, world, area, sprites);
    } else if (drawSpawn(ui, world, area, sprites)) {
        // A placement from the spawn tab is not a drop, so a flag left by an earlier one must not
        // stay set.
        place = true;
        placingDrop_ = false;
    }

    const float bottom = panel.y + panel.h - m_.row - 18 * s;
    if (!status_.empty())
        ui.text(ui.ellipsize(status_, panel.w - 256 * s, text), left, bottom + (m_.row - m_.line) / 2,
                theme::kAccent, text);
    const bool close =
        ui.button({right - 200 * s, bottom, 200 * s, m_.row}, tr("Close"), ButtonStyle::Emphasised);
    // Closing is decided before placing is set, so a frame that asks for both closes without
    // starting a placement. The back request is cleared as it is read, so that it acts once.
    if (close || std::exchange(ui.back, false)) return Result::Closed;
    placing |= place;
    return place ? Result::Place : Result::Stays;
}

void CheatMenu::drawTabs(Ui& ui, const SDL_FRect& panel, float y) {
    // The 72 units are 18 of margin at each side and six gaps of 6. A panel 1040 wide at scale 1
    // leaves about 138 for each tab.
    const float s = m_.unit, width = (panel.w - 72 * s) / 7;
    // One label that is too wide makes all seven smaller by one step, so that they keep the same
    // size: at scale 2 the share is 0.5, at 3 it is two thirds. At scale 1 or below they are only
    // shortened.
    const bool tight = m_.text > 1 && std::ranges::any_of(kTabs, [&](const TabName& tab) {
                           return ui.textWidth(tr(tab.label), m_.text) > width - 12 * s;
                       });
    const float share = tight ? (m_.text - 1) / m_.text : 1;
    for (int i = 0; i < 7; ++i) {
        const bool current = i == static_cast<int>(tab_);
        const SDL_FRect place{panel.x + 18 * s + static_cast<float>(i) * (width + 6 * s), y, width, m_.row};
        const std::string label = ui.ellipsize(tr(kTabs[i].label), width - 8 * s, m_.text * share);
        // The button stands first in the condition because the call also draws it. A press on the
        // current tab is ignored, which keeps its scroll position and the status line.
        if (!ui.button(place, label, current ? ButtonStyle::Emphasised : ButtonStyle::Normal, true, share) ||
            current)
            continue;
        tab_ = static_cast<Tab>(i);
        status_.clear();
        pageScroll_ = pageHeight_ = 0;
    }
}

// Returns the y just below the text, for whatever is drawn next. The large height is there so that
// long texts are not cut.
float CheatMenu::help(Ui& ui, const SDL_FRect& area, float y, const char* text) const {
    return y + ui.wrapped(text, {area.x, y, area.w, 10'000}, theme::kDim, m_.text).height;
}

// --- The grid of types -------------------------------------------------------------------------------------

CheatMenu::Picked CheatMenu::grid(Ui& ui, const World& world, const SDL_FRect& area,
                                  const std::vector<Cell>& cells, float& scroll, render::SpriteCache* sprites,
                                  const std::function<Look(const Cell&)>& lookOf) {
    // Aims at cells about 70 pixels wide, more with text above scale 1.5: an area of 980 gives 14
    // columns of 70 by 56. The columns are counted again below, since a width that was rounded up
    // may leave room for fewer.
    const float wanted = std::floor(area.w / (std::max(m_.text / 1.5f, 1.0f) * 70));
    const float cellW = std::round(std::max(area.w / std::max(wanted, 1.0f), 64.0f)),
                cellH = std::round(0.8f * cellW);
    // The division rounds up so that a part-filled last row counts: 30 cells in 14 columns make 3
    // rows.
    const int columns = std::max(static_cast<int>(area.w / cellW), 1),
              rows = (static_cast<int>(cells.size()) + columns - 1) / columns;
    const float content = static_cast<float>(rows) * cellH, most = std::max(content - area.h, 0.0f);
    // The wheel is used up only with the pointer over the grid; otherwise it is left for other
    // controls.
    if (ui.hovered(area)) scroll -= std::exchange(ui.wheel, 0) * cellH;
    // Clamped on every frame, as the list or the area may have shrunk. If all rows fit, most is 0
    // and the scroll goes back to the top.
    scroll = std::clamp(scroll - ui.touchScroll(area), 0.0f, most);

    Picked picked;
    ui.fill(area, 0x6e000000);
    // Holds until the function returns, so cells cut by the edge and the scroll bar stay inside
    // the area.
    const render::ClipGuard clip(ui.renderer, clipOf(area));
    for (int i = 0; i < static_cast<int>(cells.size()); ++i) {
        const Cell& cell = cells[static_cast<std::size_t>(i)];
        const SDL_FRect place{area.x + static_cast<float>(i % columns) * cellW + 2,
                              area.y + static_cast<float>(i / columns) * cellH - scroll + 2, cellW - 4,
                              cellH - 4};
        SDL_FRect visible{};
        // Cells scrolled out of view are neither drawn nor clickable, and no picture is fetched
        // for them.
        if (!SDL_GetRectIntersectionFloat(&place, &area, &visible)) continue;
        drawCell(ui, world, place, cell, sprites, lookOf(cell));
        bool active = false;
        // Only the visible part takes clicks, so a half-hidden cell does not react outside the
        // grid.
        if (ui.hotspot(visible, &active)) picked.clicked = i;
        // A cell can be active without the pointer on it. One under the pointer replaces an
        // earlier one, so the name shown follows the pointer.
        if (active && (picked.hovered < 0 || ui.hovered(visible))) picked.hovered = i;
    }
    if (most > 0) {
        // The bar is to the area as the area is to the content: 300 of 600 rows of pixels give a
        // bar of 150. As most is above 0, neither division is by zero.
        const float bar = area.h * area.h / content;
        ui.fill({area.x + area.w - 4, area.y + (area.h - bar) * scroll / most, 4, bar}, theme::kEdge);
    }
    return picked;
}

void CheatMenu::drawCell(Ui& ui, const World& world, const SDL_FRect& place, const Cell& cell,
                         render::SpriteCache* sprites, const Look& look) const {
    ui.fill(place, 0xe60c1218);
    const int icon = cell.type + (cell.building ? templates_.buildingIconFrame : templates_.unitIconFrame);
    // The picture uses the colours of the chosen side. Without a cache or a picture the type's
    // name is written instead.
    const render::Sprite* picture = sprites ? sprites->get(icon, render::presetOf(world, side_)) : nullptr;
    if (picture && picture->colour) {
        const auto w = static_cast<float>(picture->width), h = static_cast<float>(picture->height);
        // The smaller ratio fits the whole picture into the cell without distorting it.
        const float scale = std::min(place.w / w, place.h / h);
        const SDL_FRect at{place.x + (place.w - w * scale) / 2, place.y + (place.h - h * scale) / 2,
                           w * scale, h * scale};
        SDL_Texture* texture = picture->level(scale).colour;
        // The texture belongs to the sprite and may be drawn elsewhere, so its scale mode is put
        // back after this one use.
        SDL_ScaleMode before = SDL_SCALEMODE_LINEAR;
        SDL_GetTextureScaleMode(texture, &before);
        SDL_SetTextureScaleMode(texture, SDL_SCALEMODE_LINEAR);
        SDL_RenderTexture(ui.renderer, texture, nullptr, &at);
        SDL_SetTextureScaleMode(texture, before);
    } else {
        ui.text(ui.ellipsize(name(cell), place.w - 6, 1), place.x + 3, place.y + 3, theme::kDim, 1);
    }
    // Colour 0 means an unmarked cell, and its badge is then not drawn either.
    if (look.colour == 0) return;
    ui.outline(place, look.colour, std::max(m_.text, 2.0f));
    ui.fill(place, render::withAlpha(look.colour, 0x28));
    if (look.badge.empty()) return;
    const float t = std::max(m_.text - 1, 1.0f);
    const SDL_FRect box{place.x + place.w - 1 - ui.textWidth(look.badge, t) - 8 * t,
                        place.y + place.h - 1 - ui.textHeight(t) - 2 * t, ui.textWidth(look.badge, t) + 8 * t,
                        ui.textHeight(t) + 2 * t};
    ui.fill(box, 0xc8000000);
    ui.text(look.badge, box.x + 4 * t, box.y + t, look.colour, t);
}

void CheatMenu::hint(Ui& ui, const SDL_FRect& grid, const std::string& text, float gap) const {
    ui.text(ui.ellipsize(text, grid.w, m_.text), grid.x, grid.y + grid.h + gap * m_.unit, theme::kText,
            m_.text);
}

std::string CheatMenu::countGrid(Ui& ui, const World& world, const SDL_FRect& area, float& scroll,
                                 render::SpriteCache* sprites, Counts& counts, int& pick, int most) {
    constexpr Colour kPicked = 0xff50b8f0, kCounted = 0xff6ee65a;
    const std::vector<Cell> cells = unitCells(true);
    // Counts are kept by the unit's type and not by its place in the grid. The reference lets a
    // click change the stored number.
    const auto countOf = [&](const Cell& cell) -> int& {
        return counts[static_cast<std::size_t>(cell.type)];
    };
    // The picked unit's colour goes before that of a counted one, but the badge with the number
    // appears on both.
    const Picked picked = grid(ui, world, area, cells, scroll, sprites, [&](const Cell& cell) {
        const int count = countOf(cell);
        return Look{cell.type == pick ? kPicked
                    : count > 0       ? kCounted
                                      : 0,
                    count > 0 ? std::to_string(count) : ""};
    });
    if (picked.clicked >= 0) {
        const Cell& cell = cells[static_cast<std::size_t>(picked.clicked)];
        // Shift or Ctrl takes one away instead of adding one. The click also picks the unit, even
        // if its count stays at 0 or at the most allowed. The grid is already drawn by now, so the
        // change is seen in the next frame.
        const int step = SDL_GetModState() & (SDL_KMOD_SHIFT | SDL_KMOD_CTRL) ? -1 : 1;
        pick = cell.type;
        countOf(cell) = std::clamp(countOf(cell) + step, 0, most);
    }
    return picked.hovered < 0 ? "" : name(cells[static_cast<std::size_t>(picked.hovered)]);
}

void CheatMenu::pickedName(Ui& ui, const SDL_FRect& grid, float rowY, float room, int pick,
                           const std::string& under) const {
    const std::string picked = pick >= 0 ? name({pick, false}) : tr("(pick a unit)");
    // In a row with less than 100 pixels of room per step of text scale, the name moves to the
    // line under the grid. There it gives way to the text in under whenever that is not empty.
    const bool inRow = room >= 100 * m_.text;
    if (inRow)
        ui.text(ui.ellipsize(picked, room, m_.text), grid.x, rowY + (m_.row - m_.line) / 2, theme::kText,
                m_.text);
    hint(ui, grid, under.empty() && !inRow ? picked : under, 4);
}

} // namespace vyr::platform
