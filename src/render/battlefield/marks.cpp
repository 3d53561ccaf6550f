// Selection marks, health bars, loads and group numbers, in the original look as sprites, else drawn.
#include "render/battlefield/marks.h"
#include "formats/data/r16_file.h"
#include "formats/data/templates.h"
#include "game/world/world.h"
#include "render/battlefield/control_groups.h"
#include "render/battlefield/footprint.h"
#include "render/battlefield/map_renderer.h"
#include "render/text/text.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>

namespace vyr::render {

namespace {

// Frames of the sprite file
constexpr int kCorners = 5; // top left, top right, bottom left, bottom right
// Sizes 0 to 5 take frames 9 to 14, right below the empty pip at 15, so a size must be clamped to
// 5 before it is added.
constexpr int kBox = 9;     // by selection size
constexpr int kEmptyPip = 15, kFullPip = 16;
// The digit 0 is here and the others follow: group 3 is frame 20, and group 10 wraps round to
// frame 17.
constexpr int kDigits = 17;
// Also the frame that is drawn for group 1, as 17 + 1 is 18.
constexpr int kPrimaryMark = 18;
constexpr int kAirliftMark = 112;

// World pixels for each selection size. There are six entries, so whoever indexes this limits the
// size to 5 first.
constexpr std::array<int, 6> kBoxHeight = {19, 24, 32, 64, 96, 32};

void fill(SDL_Renderer* renderer, const SDL_FRect& rect, Colour colour) {
    SDL_SetRenderDrawColor(renderer, redOf(colour), greenOf(colour), blueOf(colour), alphaOf(colour));
    SDL_RenderFillRect(renderer, &rect);
}

// The limits themselves fall to the worse colour: exactly half is yellow and exactly a quarter is
// red.
Colour healthColour(float fraction) {
    return fraction > 0.5f ? rgba(40, 220, 60) : fraction > 0.25f ? rgba(240, 200, 40) : rgba(230, 40, 30);
}

bool unmarked(const game::Unit& unit) {
    constexpr std::uint32_t kNotThere = game::unit::Carried | game::unit::Hidden | game::unit::UnderVehicle;
    return (unit.flags & kNotThere) || unit.state == game::UnitState::Dead;
}

} // namespace

// A selected building shows its bar in every mode. Modes 1 and 2 add the damaged ones and 3 adds
// all, but concrete and types without a maximum never have one.
bool showsHealth(const BattlefieldLook& look, const game::Building& building,
                 const formats::BuildingTemplate& traits) {
    if (building.state == game::UnitState::Dead || (building.flags & game::building::Hidden) ||
        traits.buildingClass == game::buildingclass::Concrete || traits.maxHealth == 0)
        return false;
    return building.selected || look.healthBarMode >= 3 ||
           (look.healthBarMode >= 1 && healthShare(building.health, traits.maxHealth) < 1);
}

bool showsHealth(const BattlefieldLook& look, const game::Unit& unit, const formats::UnitTemplate& traits) {
    const bool own = static_cast<int>(unit.side) == look.viewerSide;
    // A cloaked unit shows its bar to its own side only, even at mode 3, as the bar would give its
    // place away.
    if (unmarked(unit) || ((unit.flags & game::unit::Cloaked) && !own) || traits.maxHealth == 0) return false;
    // Damaged units need mode 2, where buildings are content with 1. The wide cast keeps the
    // comparison signed, so health below zero still counts as damaged.
    return unit.selected || look.healthBarMode >= 3 ||
           (look.healthBarMode == 2 && unit.health < static_cast<std::int64_t>(traits.maxHealth));
}

int shownGroup(const BattlefieldLook& look, const game::Unit& unit) {
    const bool wanted = look.groupNumberMode == 2 || (look.groupNumberMode == 1 && unit.selected);
    if (!wanted || static_cast<int>(unit.side) != look.viewerSide || unmarked(unit)) return 0;
    // The viewer's control groups, when there are any, take precedence over the number stored in
    // the unit.
    const int group = look.controlGroups ? look.controlGroups->groupOf(unit) : unit.group;
    return group >= 1 && group <= 10 ? group : 0;
}

// Follows the square root of the zoom, held between 1 and 2 and rounded to half steps. Zoom 2
// gives 1.41 and so 1.5; from zoom 4 on it stays at 2.
float markScale(float zoom) {
    const float root = std::sqrt(zoom);
    return root < 1 ? 1 : std::round(2 * std::min(root, 2.0f)) / 2;
}

float healthShare(int health, std::uint32_t maxHealth) {
    // Without a maximum there is nothing to divide by, and the share counts as full.
    if (maxHealth == 0) return 1;
    return std::clamp(static_cast<float>(health) / static_cast<float>(maxHealth), 0.0f, 1.0f);
}

void drawHealthBar(SDL_Renderer* renderer, float x, float y, float w, float h, float fraction) {
    fill(renderer, {x, y, w, h}, rgba(0, 0, 0, 180));
    fill(renderer, {x, y, std::round(w * fraction), h}, healthColour(fraction));
}

void drawGroupBadge(SDL_Renderer* renderer, TtfFont* font, int group, float x, float y, float scale) {
    if (!font || group < 1 || group > 10) return;
    // One digit is enough for ten groups, since group 10 is shown as 0.
    const char text[2] = {static_cast<char>('0' + group % 10), 0};
    const float size = std::round(11 * scale);
    const float textWidth = font->width(text, size);
    // The minimum of 0.8 of the height keeps a narrow digit such as 1 from getting a thin box. At
    // scale 1 the text size is 11, the height 12 and the width at least 10.
    const float h = std::round(size + 1), w = std::round(std::max(textWidth + 4 * scale, 0.8f * h));
    const SDL_FRect box{std::round(x - w), std::round(y - 0.5f * h), w, h};
    const DrawStateGuard guard(renderer);
    SDL_SetRenderDrawBlendMode(renderer, SDL_BLENDMODE_BLEND);
    fill(renderer, box, rgba(0, 0, 0, 175));
    SDL_SetRenderDrawColor(renderer, 255, 255, 255, 90);
    SDL_RenderRect(renderer, &box);
    font->draw(text, std::round(box.x + (w - textWidth) * 0.5f), box.y + std::round((h - size) * 0.5f), size,
               rgba(255, 236, 170));
}

int MapRenderer::groupOf(const game::Unit& unit) const {
    return controlGroups ? controlGroups->groupOf(unit) : unit.group;
}

// ---------------------------------------------------------------- The original look

void MapRenderer::drawMark(int frame, int x, int y, const Camera& camera) {
    // A frame that the sprite file lacks is skipped silently, so callers need not check for it.
    if (const Sprite* sprite = sprites_.get(frame))
        blit(*sprite, static_cast<float>(x), static_cast<float>(y), camera);
}

// Pips stand 3 world pixels apart and begin 2 to the right of x, so seven of them start at x + 2
// to x + 20. A count above the total just fills them all.
void MapRenderer::drawPips(int x, int y, int filled, int total, const Camera& camera) {
    for (int i = 0; i < total; ++i) drawMark(i < filled ? kFullPip : kEmptyPip, x + 2 + 3 * i, y, camera);
}

// (x, y) is the upper left of the box in world pixels. The corners begin 4 below y, under the
// health strip, and span the height of the size: at height 32 the lower ones end at y + 36. If the
// box or the corner sprite is missing, the strip is left out too.
void MapRenderer::drawClassicBox(int x, int y, int size, int health, int maxHealth, const Camera& camera) {
    size = std::clamp(size, 0, 5);
    const int height = kBoxHeight[size];
    const Sprite* box = sprites_.get(kBox + size);
    const Sprite* corner = sprites_.get(kCorners + 1);
    if (!box || !corner) return;
    const int right = x + box->width - corner->width, top = y + 4, bottom = y + 4 + height - corner->height;
    drawMark(kBox + size, x, y, camera);
    drawMark(kCorners, x, top, camera);
    drawMark(kCorners + 1, right, top, camera);
    drawMark(kCorners + 2, x, bottom, camera);
    drawMark(kCorners + 3, right, bottom, camera);

    if (maxHealth < 1) return;
    // Multiplied in 64 bits so that large health values can't overflow before the division. With a
    // box 35 wide and 100 of 200 health this is 32 * 100 / 200 = 16.
    const int length = static_cast<int>(static_cast<std::int64_t>(box->width - 3) * health / maxHealth);
    const float left = camera.screenX(static_cast<float>(x + 1)),
                upper = camera.screenY(static_cast<float>(y + 1));
    // Starts at x + 1 and ends at x + 2 + length, so full health stops one pixel short of the
    // box's right edge and zero health still leaves a strip one pixel wide.
    const SDL_FRect strip{left, upper, camera.screenX(static_cast<float>(x + 2 + length)) - left,
                          camera.screenY(static_cast<float>(y + 3)) - upper};
    const DrawStateGuard guard(renderer_);
    // Negative health can make the strip's width zero or less, and then nothing is filled. The
    // limits are a third and a half in whole numbers, unlike those of healthColour: of 100, red is
    // below 33 and yellow below 50.
    if (strip.w > 0)
        fill(renderer_, strip,
             health < maxHealth / 3   ? rgba(200, 0, 0)
             : health < maxHealth / 2 ? rgba(220, 220, 0)
                                      : rgba(0, 200, 0));
}

void MapRenderer::drawClassicUnitSelection(const game::Unit& unit, const Camera& camera) {
    const formats::UnitTemplate& traits = templates_.unit(unit.type);
    const int size = std::min<int>(traits.selectionSize, 5), height = kBoxHeight[size];
    const Sprite* box = sprites_.get(kBox + size);
    if (!box) return;
    // Unit positions are fixed point with 16 fraction bits, so the shift gives whole world pixels.
    // Half the box's width to the left centres it on the unit.
    const int left = (unit.x >> 16) - box->width / 2;
    // Five eighths of the height lie above the unit's point: at height 32 the box begins 20 above
    // it and ends 12 below. Subtracting z lifts the box along with a flying unit.
    const int top = ((unit.y - unit.z) >> 16) - (5 * height >> 3) - (traits.isInfantry ? 8 : 0);
    drawClassicBox(left, top, size, unit.health, static_cast<int>(traits.maxHealth), camera);
    // Units of other sides get the box and the health strip, but not their load, group or airlift
    // mark.
    if (static_cast<int>(unit.side) != viewerSide) return;

    const int bottom = top + height;
    // The group number sits higher when pips take up the lower edge, and 4 pixels lower for units
    // without them.
    int digit = -10;
    if (traits.kind == game::kind::Saboteur) {
        // Five pips stacked from the bottom up, one for each full 32 of the counter: at 100 the
        // lower three are filled.
        for (int i = 0; i < 5; ++i)
            drawMark(unit.cloakCounter >= 32 * (i + 1) ? kFullPip : kEmptyPip, left, bottom - 2 - 3 * i,
                     camera);
    } else if (traits.kind == game::kind::Harvester) {
        // For a harvester the same field is its load, counted directly in pips up to 7.
        drawPips(left, bottom - 1, unit.cloakCounter, 7, camera);
    } else {
        digit = -6;
    }
    if (const int group = groupOf(unit); group >= 1 && group <= 10)
        drawMark(kDigits + group % 10, left + 2, bottom + digit, camera);
    if (unit.state == game::UnitState::AwaitingAirlift) drawMark(kAirliftMark, left + 2, top + 6, camera);
}

void MapRenderer::drawClassicBuildingSelection(const game::World& world, const game::Building& building,
                                               const Sprite* sprite, const Camera& camera) {
    const formats::BuildingTemplate& traits = templates_.building(building.type);
    const int size = std::min<int>(traits.selectionSize, 5), height = kBoxHeight[size];
    // The caller may pass no sprite. It is then looked up in the side's colours, because the
    // height of the box depends on where the picture begins.
    if (!sprite && formats::Templates::isBuildingArt(traits.imageArt))
        sprite =
            sprites_.get(templates_.buildingArtFrames[traits.imageArt], colourSlotOf(world, building.side));
    const int x = building.cellX * 32;
    // Starts at the building's cell, goes down by its pixel height and then up by the sprite's
    // vertical offset, which is the same sum that drawBuildingMarks uses for the top of the
    // picture.
    int y = building.cellY * 32 + traits.pixelHeight;
    if (traits.buildingClass == game::buildingclass::Silo) y -= 6;
    if (formats::Templates::isBuildingArt(traits.art)) y -= 12;
    if (sprite) y -= sprite->frame->y;
    drawClassicBox(x, y, size, building.health, static_cast<int>(traits.maxHealth), camera);
    if (static_cast<int>(building.side) != viewerSide) return;

    if (building.flags & game::building::Primary) {
        const Sprite* corner = sprites_.get(kCorners + 1);
        // Ends up 8 pixels above the top of the lower left corner, which drawClassicBox puts at y
        // + 4 + height less the corner's height.
        drawMark(kPrimaryMark, x + 2, y + height - (corner ? corner->height : 0) - 4, camera);
    }
    // Both a building without pips and a side without storage end in -1. Zero is different: it
    // draws a row of empty pips.
    const int pips = spicePips(traits), filled = pips ? filledPips(world, building, pips) : -1;
    if (filled >= 0) drawPips(x, y + height - 1, filled, pips, camera);
}

// A refinery and a silo show how full the side's stores are; other buildings show nothing.
int spicePips(const formats::BuildingTemplate& traits) {
    return traits.buildingClass == game::buildingclass::Refinery ? 15
           : traits.buildingClass == game::buildingclass::Silo   ? 7
                                                                 : 0;
}

int filledPips(const game::World& world, const game::Building& building, int pips) {
    const game::Side& side = world.sides[building.side];
    if (side.storage < 1) return -1;
    // Fullness is split into one step more than there are pips, so the last pip lights before the
    // store is full. With 7 pips and a storage of 1000, 500 gives 8 * 500 / 1000 = 4 and 875
    // already gives 7. The cap is needed because a full store would give 8.
    return static_cast<int>(
        std::min(static_cast<std::int64_t>(pips + 1) * side.spice / side.storage, std::int64_t{pips}));
}

// ---------------------------------------------------------------- The other looks

namespace {

// Bars of what is at the map's upper edge stay on the map: beyond it the view ends or the storm begins.
float barTopOnMap(float top, float owner, const Camera& camera) {
    // An owner that is itself beyond the edge keeps its bar where it is. Otherwise the bar is
    // pushed down to at least 8 world pixels below the edge, even if it then overlaps its owner.
    return owner < camera.screenY(0) ? top : std::max(top, camera.screenY(8));
}

} // namespace

// Where a unit's marks go: its middle on the screen and half their size.
MapRenderer::UnitMark MapRenderer::unitMark(const game::Unit& unit, std::int32_t height,
                                            const Camera& camera) const {
    const float x = static_cast<float>(unit.x) / 65536;
    // The caller decides about the height: 0 leaves the mark on the ground, unit.z lifts it to the
    // flying body.
    float y = static_cast<float>(unit.y - height) / 65536, half = 14;
    if (templates_.unit(unit.type).isInfantry) {
        // Infantry is drawn at its own scale, so its middle moves down and its mark shrinks. At a
        // scale of 0.5 that is 2 pixels down and a half size of 4.5 instead of 9.
        y += (1 - infantryScale) * 4;
        half = 9 * infantryScale;
    }
    return {camera.screenX(x), camera.screenY(y), std::round(half * camera.zoom)};
}

void MapRenderer::drawSelection(const game::Unit& unit, const Camera& camera) {
    const formats::UnitTemplate& traits = templates_.unit(unit.type);
    // The frame stays at ground height even for a unit in the air, and drawHealthBars places the
    // group number of a selected unit to match.
    const UnitMark mark = unitMark(unit, 0, camera);
    const float scale = markScale(camera.zoom), arm = std::round(4 * scale);
    const float left = mark.x - mark.half, right = mark.x + mark.half;
    const float top = mark.y - mark.half, bottom = mark.y + mark.half;
    const DrawStateGuard guard(renderer_);
    SDL_SetRenderDrawBlendMode(renderer_, SDL_BLENDMODE_BLEND);
    SDL_SetRenderDrawColor(renderer_, 255, 255, 255, 230);
    // Each of the four corners gets a horizontal and a vertical arm. Comparing with the middle
    // turns both of them inwards.
    for (const float x : {left, right}) {
        for (const float y : {top, bottom}) {
            SDL_RenderLine(renderer_, x, y, x < mark.x ? x + arm : x - arm, y);
            SDL_RenderLine(renderer_, x, y, x, y < mark.y ? y + arm : y - arm);
        }
    }
    const float fraction = healthShare(unit.health, traits.maxHealth);
    // The bar belongs to the frame here, which is why drawHealthBars passes over selected units.
    SDL_FRect bar{left, barTopOnMap(top - std::round(5 * scale), mark.y, camera), 2 * mark.half,
                  std::round(3 * scale)};
    fill(renderer_, bar, rgba(0, 0, 0, 180));
    bar.w *= fraction;
    fill(renderer_, bar, healthColour(fraction));
    if (traits.kind == game::kind::Harvester && static_cast<int>(unit.side) == viewerSide)
        drawPipRow(left, std::round(bottom + 2 * scale), 2 * mark.half, std::round(3 * scale),
                   std::min<int>(unit.cloakCounter, 7), 7, scale);
}

// The pips share the width w exactly and only their drawn edges are rounded, so errors don't add
// up along the row. With w = 28, 7 pips and scale 1, the gap is 1, the exact width 3.14 and the
// drawn one 3; the last pip starts at 25 and ends at 28.
void MapRenderer::drawPipRow(float x, float y, float w, float h, int filled, int total, float scale) {
    fill(renderer_, {std::round(x) - 1, y - 1, std::round(w) + 2, h + 2}, rgba(0, 0, 0, 200));
    // Must come before the width is worked out, which divides by the total.
    if (total <= 0) return;
    const float gap = std::max(std::round(0.75f * scale), 1.0f);
    const float width = (w - static_cast<float>(total - 1) * gap) / static_cast<float>(total);
    const float pip = std::max(std::round(width), 1.0f);
    for (int i = 0; i < total; ++i) {
        const float left = std::round(x + static_cast<float>(i) * (gap + width));
        if (i < filled) {
            fill(renderer_, {left, y, pip, h}, rgba(40, 210, 60));
            fill(renderer_, {left, y, pip, std::max(std::round(h / 3), 1.0f)}, rgba(170, 255, 160));
        } else {
            fill(renderer_, {left, y, pip, h}, rgba(26, 26, 26));
            // The floor of 0 keeps the inner part from getting a negative size when a pip is less
            // than 2 pixels wide.
            fill(renderer_, {left + 1, y + 1, std::max(pip - 2, 0.0f), std::max(h - 2, 0.0f)}, rgba(4, 4, 4));
        }
    }
}

void MapRenderer::drawBuildingMarks(const game::World& world, const game::Building& building,
                                    const Camera& camera) {
    const formats::BuildingTemplate& traits = templates_.building(building.type);
    if (!showsHealth(*this, building, traits)) return;
    const float fraction = healthShare(building.health, traits.maxHealth);

    const float zoom = camera.zoom, scale = markScale(zoom);
    // The placement mask sets the frame's extent; the occupied cells stand in when it is empty.
    const CellBox box = cellBox(traits.placementMask ? traits.placementMask : traits.occupiedMask);
    const int topCell = (building.cellY + box.row0) * 32;
    const float left = camera.screenX(static_cast<float>((building.cellX + box.column0) * 32)) + 1;
    const float right = camera.screenX(static_cast<float>((building.cellX + box.column1 + 1) * 32)) - 1;
    const float bottom = camera.screenY(static_cast<float>((building.cellY + box.row1 + 1) * 32)) - 1;
    const float footTop = camera.screenY(static_cast<float>(topCell));
    // The higher of its base and its body carries the bar.
    float pictureTop = footTop;
    // The two parts are consecutive frames. A missing one is skipped, and with neither the upper
    // edge of the cells remains.
    for (int part = 0; part < 2 && formats::Templates::isBuildingArt(traits.imageArt); ++part) {
        const Sprite* picture = sprites_.get(templates_.buildingArtFrames[traits.imageArt] + part,
                                             colourSlotOf(world, building.side));
        if (picture)
            pictureTop =
                std::min(pictureTop, camera.screenY(static_cast<float>(
                                         building.cellY * 32 + traits.pixelHeight - picture->frame->y)));
    }

    const bool own = static_cast<int>(building.side) == viewerSide;
    const float barHeight = std::round(3 * scale), gap = std::round(2 * scale);
    // barTopOnMap works on the bar's upper edge, which is two bar heights above the picture. The
    // shift is undone afterwards, so that the frame, bar and pips below all move together.
    pictureTop = barTopOnMap(pictureTop - 2 * barHeight, footTop, camera) + 2 * barHeight;
    if (building.selected) {
        const float top = std::min(pictureTop, footTop) + 1;
        // At most a quarter of the width, so the arms of a small building don't meet.
        const float arm = std::round(std::min(0.25f * (right - left), 8 * scale));
        const float thick = std::max(std::round(scale), 1.0f);
        const SDL_FRect arms[8] = {{left, top, arm, thick},
                                   {left, top, thick, arm},
                                   {left, bottom - thick, arm, thick},
                                   {left, bottom - arm, thick, arm},
                                   {right - arm, top, arm, thick},
                                   {right - thick, top, thick, arm},
                                   {right - arm, bottom - thick, arm, thick},
                                   {right - thick, bottom - arm, thick, arm}};
        // All dark rims come before the first white arm; drawn in pairs, the rim of one arm would
        // darken its neighbour at the corner.
        for (const SDL_FRect& a : arms)
            fill(renderer_, {a.x - 1, a.y - 1, a.w + 2, a.h + 2}, rgba(0, 0, 0, 150));
        for (const SDL_FRect& a : arms) fill(renderer_, a, rgba(255, 255, 255, 235));
        const Sprite* primary =
            own && (building.flags & game::building::Primary) ? sprites_.get(kPrimaryMark) : nullptr;
        if (primary) {
            // Scaled by whole numbers, never below 1, so every pixel of the mark has the same
            // size: zoom 1.4 gives 1 and 1.5 gives 2.
            const float size = std::round(std::max(zoom, 1.0f));
            const SDL_FRect where{left + gap, top + gap, static_cast<float>(primary->width) * size,
                                  static_cast<float>(primary->height) * size};
            SDL_RenderTexture(renderer_, primary->colour, nullptr, &where);
        }
    }
    const float barWidth = std::max(right - left - std::round(6 * zoom), 8.0f);
    const float barLeft = std::round((left + right - barWidth) / 2);
    drawHealthBar(renderer_, barLeft, pictureTop - 2 * barHeight, barWidth, barHeight, fraction);
    const int pips = building.selected && own ? spicePips(traits) : 0;
    const int filled = pips ? filledPips(world, building, pips) : -1;
    // The row lies one gap below the health bar. At scale 1 the bar runs from 6 to 3 pixels above
    // pictureTop and the pips begin 1 above it.
    if (filled >= 0)
        drawPipRow(barLeft, pictureTop - barHeight + gap, barWidth, barHeight, filled, pips, scale);
}

void MapRenderer::drawHealthBars(const game::World& world, const Camera& camera) {
    const float scale = markScale(camera.zoom);
    const float barHeight = std::round(3 * scale), above = std::round(5 * scale);
    const DrawStateGuard guard(renderer_);
    // Stays on for the whole pass: drawBuildingMarks and drawHealthBar rely on it for their
    // translucent grounds.
    SDL_SetRenderDrawBlendMode(renderer_, SDL_BLENDMODE_BLEND);
    for (const game::Side& side : world.sides) {
        for (const game::Building& building : liveBuildings(side))
            if (nearView(building, camera)) drawBuildingMarks(world, building, camera);

        for (const game::Unit& unit : liveUnits(side)) {
            const int group = shownGroup(*this, unit);
            if (group == 0 || !nearView(unit, camera)) continue;
            // The number has to sit beside the bar, which is on the ground for a selected unit and
            // at flying height for the others.
            const UnitMark mark = unitMark(unit, unit.selected ? 0 : unit.z, camera);
            // The bar begins 5 * scale above the mark and is 3 * scale high, so adding 1.5 * scale
            // hits its middle.
            drawGroupBadge(renderer_, badgeFont, group, mark.x - mark.half - std::round(2 * scale),
                           mark.y - mark.half - above + std::round(1.5f * scale), scale);
        }
        // A second pass over the units, so that the bars of a side lie over its group numbers.
        for (const game::Unit& unit : liveUnits(side)) {
            const formats::UnitTemplate& traits = templates_.unit(unit.type);
            // A selected unit has its bar already, in its frame.
            if (unit.selected || !showsHealth(*this, unit, traits) || !nearView(unit, camera)) continue;
            const UnitMark mark = unitMark(unit, unit.z, camera);
            drawHealthBar(renderer_, mark.x - mark.half,
                          barTopOnMap(mark.y - mark.half - above, mark.y, camera), 2 * mark.half, barHeight,
                          healthShare(unit.health, traits.maxHealth));
        }
    }
}

} // namespace vyr::render
