// What the player puts on the battlefield with a click: new units and buildings, and where reinforcements
// land.
#include "formats/data/templates.h"
#include "game/world/world.h"
#include "platform/cheats/cheat_menu.h"
#include "render/cells.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace vyr::platform {

using game::World;
using render::Colour;
using render::rgba;
using render::tr;
using render::trf;

// Draws the tab for picking a type to spawn, and returns true in the frame in which "Place on map"
// is clicked. It orders nothing: the choice stays in spawnType_, spawnBuildings_, spawnCount_ and
// layConcrete_, which click() reads once the player points at the battlefield.
bool CheatMenu::drawSpawn(Ui& ui, World& world, const SDL_FRect& area, render::SpriteCache* sprites) {
    const float s = m_.unit;
    for (const bool buildings : {false, true}) {
        const SDL_FRect place{area.x + (buildings ? 188 * s : 0), area.y, 180 * s, m_.row};
        const ButtonStyle style =
            buildings == spawnBuildings_ ? ButtonStyle::Emphasised : ButtonStyle::Normal;
        // The button call stands first in the condition so that the selected button is drawn as
        // well; the second test makes a click on it do nothing.
        if (!ui.button(place, tr(buildings ? "Buildings" : "Units"), style) || buildings == spawnBuildings_)
            continue;
        spawnBuildings_ = buildings;
        // Units and buildings are numbered separately, so a type picked in one list would name
        // something else in the other.
        spawnType_ = -1;
    }
    const float x = area.x + 384 * s, rest = area.x + area.w - x;
    if (spawnBuildings_) {
        const char* label = tr("Lay concrete");
        const float width = ui.textWidth(label, m_.text) + ui.textWidth(tr("Off"), m_.text) + 100 * m_.text;
        ui.toggle({x, area.y, std::min(width, rest), m_.row}, label, layConcrete_);
    } else {
        const char* label = tr("Count per click");
        const float width = std::max((40 * s + ui.textWidth(label, m_.text)) / 0.46f, 420 * s);
        ui.slider({x, area.y, std::min(width, rest), m_.row}, label, spawnCount_, 1, 50,
                  std::to_string(spawnCount_));
    }

    SDL_FRect gridArea{area.x, area.y + m_.row + 10 * s, area.w, 0};
    // Keeps free, from the bottom up, the button row, a gap, one line of text for the hint and a
    // small gap.
    gridArea.h = area.y + area.h - m_.row - 12 * s - m_.line - 6 * s - gridArea.y;
    const std::vector<Cell> cells = spawnBuildings_ ? buildingCells() : unitCells(false);
    const Picked picked = grid(ui, world, gridArea, cells, spawnScroll_, sprites, [&](const Cell& cell) {
        return Look{cell.type == spawnType_ ? 0xff50b8f0 : 0, ""};
    });
    // The grid was drawn with the old highlight, which moves in the next frame; the label and
    // button below use the new type at once.
    if (picked.clicked >= 0) spawnType_ = cells[static_cast<std::size_t>(picked.clicked)].type;
    if (picked.hovered >= 0) hint(ui, gridArea, name(cells[static_cast<std::size_t>(picked.hovered)]), 4);

    const float bottom = area.y + area.h - m_.row;
    const std::string label =
        trf("%s for %s (side %d)", selectionText().c_str(), houseOf(world, side_).c_str(), side_);
    ui.text(ui.ellipsize(label, area.w - 280 * s, m_.text), area.x, bottom + (m_.row - m_.line) / 2,
            theme::kText, m_.text);
    return ui.button({area.x + area.w - 260 * s, bottom, 260 * s, m_.row},
                     ui.ellipsize(tr("Place on map"), 248 * s, m_.text), ButtonStyle::Emphasised,
                     spawnType_ >= 0);
}

std::string CheatMenu::selectionText() const {
    // Units carry the count per click, as in "5 x" and the name; a building is placed singly, so
    // its name stands alone.
    if (spawnType_ < 0) return tr("Pick a type");
    const std::string type = name({spawnType_, spawnBuildings_});
    return spawnBuildings_ ? type : std::to_string(spawnCount_) + " x " + type;
}

// --- On the battlefield ------------------------------------------------------------------------------------

// The upper left cell of what a click at the point places; a building lies around the pointer.
SDL_Point CheatMenu::placementTile(float worldX, float worldY) const {
    SDL_Point cell{render::cellOfPixel(worldX), render::cellOfPixel(worldY)};
    // A drop point and a unit take the cell under the pointer. The test for -1 also keeps the
    // lookup below from using it as a building type.
    if (placingDrop_ || !spawnBuildings_ || spawnType_ < 0) return cell;
    const auto& traits = templates_.building(spawnType_);
    if (traits.buildingClass == game::buildingclass::Concrete) return cell;
    // A cell is 32 pixels wide. A building of 96 pixels is 3 cells, so the corner moves (3 - 1) /
    // 2 = 1 cell left and the pointer is over the middle; with 2 cells the shift is 0 and the
    // pointer is over the left one.
    cell.x -= (std::max(traits.pixelWidth / 32, 1) - 1) / 2;
    cell.y -= (std::max(traits.pixelHeight / 32, 1) - 1) / 2;
    return cell;
}

// Turns a click into one order for the world and returns whether that was accepted. After a
// refusal placing stays on, so the player can try another cell.
bool CheatMenu::click(World& world, float worldX, float worldY, bool keep) {
    if (!placing) return false;
    const auto [x, y] = placementTile(worldX, worldY);
    bool accepted = false;
    // The choice of edge counts from 0 for "Nearest", the order from -1, hence the subtraction:
    // "North" is passed as 0.
    if (placingDrop_)
        accepted = world.orderCheatReinforce(side_, reinforceUnits(), reinforceDelayTicks(), x, y,
                                             reinforceEdge_ - 1);
    else if (spawnType_ >= 0)
        accepted = spawnBuildings_ ? world.orderCheatSpawnBuilding(side_, spawnType_, x, y, layConcrete_)
                                   : world.orderCheatSpawnUnit(side_, spawnType_, x, y, spawnCount_);
    if (accepted && !keep) {
        placing = false;
        // The counts are emptied only after a drop, and not while `keep` holds, because the next
        // click orders the same units again. Spawning leaves the counts of the reinforcement tab
        // alone.
        if (std::exchange(placingDrop_, false)) reinforceCounts_ = {};
    }
    return accepted;
}

std::string CheatMenu::placementHint() const {
    if (placingDrop_)
        return trf("Reinforcement drop point: %d units (side %d) - Shift: keep, right click/Esc: stop",
                   std::accumulate(reinforceCounts_.begin(), reinforceCounts_.end(), 0), side_);
    if (spawnType_ < 0) return {};
    return trf("Spawn %s (side %d) - Shift: keep, right click/Esc: stop", selectionText().c_str(), side_);
}

void CheatMenu::drawPlacement(Ui& ui, const World& world, float worldX, float worldY,
                              const Ground& ground) const {
    if (!placing || (!placingDrop_ && spawnType_ < 0)) return;
    const SDL_Point corner = placementTile(worldX, worldY);
    // spawnBuildings_ may still be set from the spawn tab while a drop point is picked, so the
    // drop has to be ruled out here.
    const bool building = spawnBuildings_ && !placingDrop_;
    const auto paint = [&](int x, int y, bool valid) {
        ground.paint(x, y, valid,
                     !valid         ? rgba(230, 50, 40, 110)
                     : building     ? rgba(60, 220, 90, 90)
                     : placingDrop_ ? rgba(240, 184, 80, 110)
                                    : rgba(240, 184, 80, 90),
                     rgba(255, 255, 255, placingDrop_ ? 160 : 120));
    };
    if (building) {
        const auto& traits = templates_.building(spawnType_);
        game::PlacementCells free{};
        // The result is not needed, since `free` receives the answer cell by cell and the loop
        // paints each cell by its own.
        world.canCheatSpawnBuilding(spawnType_, corner.x, corner.y, &free);
        const std::uint32_t mask = traits.buildingClass == game::buildingclass::Concrete
                                       ? traits.occupiedMask
                                       : traits.placementMask;
        // The mask covers 4 by 4 cells, row by row from the corner. Bit 6 is column 6 % 4 = 2 and
        // row 6 / 4 = 1.
        for (int bit = 0; bit < 16; ++bit)
            if (mask >> bit & 1)
                paint(corner.x + bit % 4, corner.y + bit / 4, free[static_cast<std::size_t>(bit)]);
    } else {
        paint(corner.x, corner.y, world.onMap(corner.x, corner.y));
    }

    const std::string text = placementHint();
    // The text mode is shared state of the Ui. It has to be set before the text is measured, and
    // is put back at the end for whatever is drawn next.
    const bool before = std::exchange(ui.modernText, true);
    int w = 0, h = 0;
    SDL_GetCurrentRenderOutputSize(ui.renderer, &w, &h);
    const float scale = w <= 1024 ? 0.8f : Ui::bodyScaleFor(w, h), width = ui.textWidth(text, scale),
                height = ui.textHeight(scale);
    const SDL_FPoint first = ground.screen(32 * corner.x, 32 * corner.y);
    // Keeps the text in the view: at width 800 a text of 300 starting at 700 moves to 496. The
    // left limit is applied last, so a text too wide for the view starts at 2 and runs out on the
    // right.
    const float x = std::max(std::min(static_cast<float>(ground.width) - width - 4, first.x), 2.0f),
                y = std::max(first.y - 2 - height, 2.0f);
    ui.fill({x - 3, y - 1, width + 6, height + 2}, 0xaa000000);
    ui.text(text, x, y, 0xffaae2ff, scale, Align::Left, false);
    ui.modernText = before;
}

} // namespace vyr::platform
