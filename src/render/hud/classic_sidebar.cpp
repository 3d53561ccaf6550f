/*
 * Paints the panels around the battlefield once per frame, reading the game through a const World
 * and changing only the sidebar's own drawing state. A frame runs through draw: button states and
 * the pulse are refreshed first, then the layers go down from backdrop to messages, so whatever
 * comes later covers what came before. One of three pages fills the place of the icon strips.
 * Scroll places, the radar's fade counter and the pulse carry over from frame to frame, so the
 * number and timing of calls to draw affect what is seen.
 */
#include "render/hud/classic_sidebar.h"

#include "formats/data/templates.h"
#include "game/world/world.h"
#include "render/battlefield/map_renderer.h"

#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <cmath>
#include <ranges>

namespace vyr::render {

using game::World;

namespace {

// Sprites and interface pictures by their numbers.
constexpr int kEmptySlot = 4, kSmallDigits = 17, kCreditDigits = 27, kNoDigit = 37;
// Frames 0 to 44 belong to the 15 buttons, three each. The level bars take 46 to 48 and the
// pictures of the dead radar 51 to 53, each group addressed by adding 0 to 2. The glow, 27, is 3 *
// 9, the ordinary face of button 9.
constexpr int kPowerFrame = 45, kPowerLevels = 46, kRadarOff = 51, kRadarGround = 54, kUpgradeGlow = 27;
// Counted in drawn frames, not in time.
constexpr int kOffFrames = 64;
constexpr int kMostEntries = 8; // of the market
constexpr Colour kViewFrame = rgba(0, 200, 0);

} // namespace

// --- Simple drawing ----------------------------------------------------------------------------------------

void ClassicSidebar::blit(const Picture& picture, int x, int y) const {
    blitPart(picture, {0, 0, picture.w, picture.h}, x, y);
}

// Copies without scaling. A missing texture or an empty part draws nothing, and callers lean on
// that: drawInStrip passes a negative height for a row wholly outside the strip, and drawPower a
// height of 0 when there is no power.
void ClassicSidebar::blitPart(const Picture& picture, const SDL_Rect& part, int x, int y) const {
    if (!picture.texture || part.w <= 0 || part.h <= 0) return;
    SDL_FRect from{};
    SDL_RectToFRect(&part, &from);
    const SDL_FRect to{static_cast<float>(x), static_cast<float>(y), from.w, from.h};
    SDL_RenderTexture(renderer_, picture.texture.get(), &from, &to);
}

// Blends by the colour's alpha, because draw sets the blend mode before any panel is painted.
void ClassicSidebar::fill(const SDL_Rect& rect, Colour colour) const {
    SDL_FRect to{};
    SDL_RectToFRect(&rect, &to);
    SDL_SetRenderDrawColor(renderer_, redOf(colour), greenOf(colour), blueOf(colour), alphaOf(colour));
    SDL_RenderFillRect(renderer_, &to);
}

// x1 and y1 lie just outside the frame: from x0 = 10 to x1 = 69 the last column painted is 68. The
// corners are painted twice, which shows only with a translucent colour.
void ClassicSidebar::outline(int x0, int y0, int x1, int y1, Colour colour) const {
    fill({x0, y0, 1, y1 - y0}, colour);
    fill({x0, y1 - 1, x1 - x0, 1}, colour);
    fill({x1 - 1, y0, 1, y1 - y0}, colour);
    fill({x0, y0, x1 - x0, 1}, colour);
}

// The right and lower edges are exclusive, so a point on the column's first pixel belongs to the
// column.
bool ClassicSidebar::inBattlefield(float x, float y) const {
    return x >= 0 && y >= kTopBar && x < static_cast<float>(width_ - kColumn) &&
           y < static_cast<float>(height_);
}

// Buttons keep to the picture's right and lower edges.
SDL_Point ClassicSidebar::placeOf(const Button& button) const {
    // Button places are written for a picture of 640 x 400, where the column begins at 480. With
    // moreWidth_ at 160, a button at x 500 lands at 660 while one at x 100 stays.
    return {button.x + (button.x >= 480 ? moreWidth_ : 0), button.y + (button.y >= 370 ? moreHeight_ : 0)};
}

// --- A frame -----------------------------------------------------------------------------------------------

void ClassicSidebar::draw(const World& world, int side, int cameraX, int cameraY,
                          std::span<const std::string> messages, float mouseX, float mouseY) {
    const std::uint64_t now = SDL_GetTicks();
    // One step for every full 16 ms. The time is stored only when a step was taken, so frames
    // shorter than that add up instead of stopping the pulse.
    if (const std::uint64_t steps = (now - pulseMs_) / 16; steps > 0) {
        // Stays within 0 to 40. The sum is made in 64 bits because the first frame counts from
        // pulseMs_ = 0 and can bring a great many steps.
        pulse_ = static_cast<int>((static_cast<std::uint64_t>(pulse_) + steps) % 41);
        pulseMs_ = now;
    }
    updateButtons(world, side);
    // Kept for drawButtons, which is given no World to ask.
    upgrading_ = world.upgradeQueue(side).active;
    const DrawStateGuard guard(renderer_);
    SDL_SetRenderDrawBlendMode(renderer_, SDL_BLENDMODE_BLEND);
    drawBackdrop();
    drawRadar(world, side, cameraX, cameraY);
    drawPower(world, side);
    drawCredits(world, side);
    if (page == Page::Strips) {
        drawStrip(world, side, false);
        drawStrip(world, side, true);
    } else if (page == Page::Starport) {
        drawStarport(world, side);
    } else {
        drawUpgrades(world, side);
    }
    drawButtons();
    if (tooltipsOn)
        drawTooltip(world, side, cameraX, cameraY, static_cast<int>(mouseX), static_cast<int>(mouseY));
    if (const int t = world.missionTimer; t >= 0) {
        char text[32];
        // The timer runs at 25 ticks a second, 1500 a minute: 3800 ticks give 2 minutes and 152 %
        // 60 = 32 seconds, "02:32". Zero is still shown; a negative value hides the timer.
        std::snprintf(text, sizeof text, "%02d:%02d", t / 1500, t / 25 % 60);
        drawText(text, moreWidth_ + 420, 24);
    }
    int y = 24;
    // The last message of the span comes out on top.
    for (std::string_view text : messages | std::views::reverse) {
        // Each pass draws one line and cuts it off the text, so a long message takes several lines
        // and y runs on into the next message. An empty one takes none.
        for (; !text.empty(); y += 20) { // the timer and the panels stay free
            // Only the line at y 24 shares its height with the timer and must end before it. The
            // 16 taken off below are a margin of 8 on both sides.
            const int end = y == 24 && world.missionTimer >= 0 ? moreWidth_ + 420 : width_ - kColumn;
            const std::size_t length = lineLength(text, end - 16);
            drawText(text.substr(0, length), 8, y);
            // Also drops the space at the break; the minimum guards the last line, which has none
            // after it.
            text.remove_prefix(std::min(length + 1, text.size()));
        }
    }
}

// Cuts whole words off the end until the rest fits: "Enemy unit near" is tried with 15 bytes, then
// 10, then 5. A single word that is too wide is returned whole and runs over. A leading space ends
// the search too, since a length of 0 would draw an empty line.
std::size_t ClassicSidebar::lineLength(std::string_view text, int width) const {
    std::size_t length = text.size();
    while (textWidth(text.substr(0, length)) > width) {
        const std::size_t space = text.substr(0, length).rfind(' ');
        if (space == std::string_view::npos || space == 0) break; // a single word
        length = space;
    }
    return length;
}

void ClassicSidebar::drawBackdrop() const {
    // The two parts meet without overlapping and leave the battlefield free, which was drawn
    // before. frame_ is laid out like the whole picture, so each part is copied to the place it
    // came from.
    const SDL_Rect bar{0, 0, width_ - kColumn, kTopBar}, column{width_ - kColumn, 0, kColumn, height_};
    if (frame_.texture) {
        blitPart(frame_, bar, bar.x, bar.y);
        blitPart(frame_, column, column.x, column.y);
    } else {
        fill({0, 0, width_, kTopBar}, rgba(60, 40, 25));
        fill(column, rgba(60, 40, 25));
    }
}

void ClassicSidebar::drawPower(const World& world, int side) {
    // One pixel for each percent, and the bar is 200 pixels high, so more than 200 percent looks
    // the same as 200.
    const int percent = world.economy(side).powerPercent, height = std::clamp(percent, 0, 200),
              x = moreWidth_ + 485;
    blit(uiFrame(kPowerFrame), x, moreHeight_ + 172);
    // Each comparison adds 0 or 1: up to 50 percent takes frame 46, 51 to 99 takes 47, and 100 or
    // more takes 48.
    const Picture& bar = uiFrame(kPowerLevels + (percent > 50) + (percent > 99));
    // Shows the lowest rows of the bar and keeps its foot at 372: 75 percent copies from row 125
    // on and starts at y 297, before moreHeight_ is added.
    blitPart(bar, {0, 200 - height, bar.w, height}, x, moreHeight_ + 372 - height);
}

void ClassicSidebar::drawCredits(const World& world, int side) {
    // The upper limit keeps left / place at 9 or less, so the digit added to kCreditDigits stays
    // among the ten digit sprites.
    int left = std::clamp(world.economy(side).credits, 0, 9'999'999), x = moreWidth_ + 390;
    bool begun = false;
    for (int place = 10'000'000; place > 0; place /= 10, x += 10) {
        // Blank until the first digit that counts; zeros after it are drawn. 1050 gives four
        // blanks, then 1, 0, 5, 0. The last place is drawn in any case, so no credits show as 0.
        begun |= left >= place || place == 1;
        blit(icon(begun ? kCreditDigits + left / place : kNoDigit, -1), x, 0);
        left %= place;
    }
}

void ClassicSidebar::drawButtons() {
    // Some share their place, so the covers of the hidden ones come first.
    for (const bool hidden : {true, false}) {
        for (int i = 0; i < static_cast<int>(buttons_.size()); ++i) {
            const Button& button = buttons_[static_cast<std::size_t>(i)];
            if ((button.state == Button::Hidden) != hidden) continue;
            const SDL_Point at = placeOf(button);
            // A tool in hand keeps its button down after the press has ended.
            const bool down = button.state == Button::Held || i == toolInHand;
            // The three frames of a button are up, down and cover: button 4 uses 12, 13 and 14.
            blit(uiFrame(3 * i + (hidden ? 2 : down)), at.x, at.y);
        }
    }
    const Picture& glow = uiFrame(kUpgradeGlow);
    // The reminder shows only where it can be acted on: on the strips page, with button 9 up and
    // no upgrade running.
    if (upgradePulse < 0 || page != Page::Strips || buttons_[9].state != Button::Up || upgrading_ ||
        !glow.texture)
        return;
    // Blend mode and alpha belong to the texture, and this one is also the ordinary face of button
    // 9. The guard has to stand before both changes, or they would carry over to the button
    // itself.
    const TextureStateGuard state(glow.texture.get());
    SDL_SetTextureBlendMode(glow.texture.get(), SDL_BLENDMODE_ADD);
    // Added over the face just drawn, at no more than 110 of 255: a pulse of 0.5 gives 55.
    SDL_SetTextureAlphaMod(glow.texture.get(),
                           static_cast<Uint8>(std::clamp(upgradePulse, 0.0f, 1.0f) * 110));
    const SDL_Point at = placeOf(buttons_[9]);
    blit(glow, at.x, at.y);
}

// --- The radar ---------------------------------------------------------------------------------------------

void ClassicSidebar::drawRadar(const World& world, int side, int cameraX, int cameraY) {
    const int left = moreWidth_ + 497, top = 8;
    blit(uiFrame(kRadarGround), left, top);
    const bool active = world.radarActive(side);
    if (!active && !radarWithoutBuilding) {
        const int house = world.sides[static_cast<std::size_t>(side)].house;
        // Houses 0 to 2 have a picture each; any other number falls back to the first.
        const Picture& off = uiFrame(kRadarOff + (house >= 0 && house <= 2 ? house : 0));
        if (off.texture) {
            const TextureStateGuard state(off.texture.get());
            // The picture fades in over the ground: after 32 frames its alpha is 32 * 255 / 64 =
            // 127. The counter stops at 65, and the minimum holds the alpha at 255 from then on.
            SDL_SetTextureAlphaMod(
                off.texture.get(),
                static_cast<Uint8>(std::min(radarOffFrames_, kOffFrames) * 255 / kOffFrames));
            blit(off, left, top);
        }
        if (radarOffFrames_ <= kOffFrames) ++radarOffFrames_;
        return;
    }
    // Back to 0 while the radar works, so that a later loss fades in from nothing.
    radarOffFrames_ = !active;
    const SDL_FRect place = radarPlace(world);
    if (place.w < 1 || place.h < 1) return;
    if (active) {
        // Must come before the texture is used, since it creates it on the first call and replaces
        // it when the map's size changes. That is also why the blend mode is set anew each time.
        paintRadar(world, side);
        SDL_SetTextureBlendMode(radar_.texture.get(), SDL_BLENDMODE_NONE);
        SDL_RenderTexture(renderer_, radar_.texture.get(), nullptr, &place);
    } else {
        SDL_SetRenderDrawColor(renderer_, 0, 0, 0, 255);
        SDL_RenderFillRect(renderer_, &place);
    }
    const float scale = place.w / static_cast<float>(world.width);
    // Divides by 32 pixels a cell in whole numbers, so the view frame moves cell by cell: with a
    // scale of 2, a camera at 100 is in cell 3 and gives 6 pixels.
    const auto cells = [&](int pixels) { return static_cast<int>(static_cast<float>(pixels / 32) * scale); };
    const int x = static_cast<int>(place.x) + cells(cameraX), y = static_cast<int>(place.y) + cells(cameraY),
              w = cells(width_ - kColumn), h = cells(height_ - kTopBar);
    fill({x, y, w, 1}, kViewFrame);
    fill({x, y + h, w, 1}, kViewFrame);
    // One pixel longer than h, because the lower line lies at y + h and the corners would stay
    // open.
    fill({x, y, 1, h + 1}, kViewFrame);
    fill({x + w - 1, y, 1, h + 1}, kViewFrame);
}

// Builds one pixel for each cell, ground first and units over it, and uploads them; drawRadar does
// the stretching.
void ClassicSidebar::paintRadar(const World& world, int side) {
    namespace cell = game::cell;
    const auto colourOf = [&](int of) {
        return (*assets_.houseColours)[static_cast<std::size_t>(colourSlotOf(world, of)) & 15][8] |
               0xff000000;
    };
    radarPixels_.assign(world.cells.size(), 0xff000000);
    for (std::size_t i = 0; i < radarPixels_.size(); ++i) {
        const game::Cell& ground = world.cells[i];
        // Skipped cells keep the black set above. Units are held to a stricter test below: a
        // shroud byte of 2 still shows the ground but hides a unit standing on it.
        if (shroudOn && (ground.shroudByte & 15) == 1) continue;
        // The first match wins, so a building on sand has its owner's colour. The owner's number
        // is read from the cell's own flags.
        radarPixels_[i] = ground.flags & cell::Building
                              ? colourOf(static_cast<int>(ground.flags & cell::Side))
                          : ground.flags & cell::Spice        ? rgba(99, 99, 99)
                          : ground.flags & cell::Sand         ? rgba(24, 24, 24)
                          : ground.flags & cell::VehiclesPass ? rgba(57, 49, 49)
                                                              : rgba(66, 66, 66);
    }
    for (const game::Side& owner : world.sides) {
        for (const game::Unit& unit : liveUnits(owner)) {
            const int x = game::cellOf(unit.x), y = game::cellOf(unit.y), kind = world.kindOf(unit);
            const game::Cell* ground = world.cellAt(x, y);
            // The null test has to come before the pixel is indexed, as a unit's position may have
            // no cell. Cloaked units stay visible to their own side.
            if (!ground || (shroudOn && ground->shroudByte != 0) ||
                (owner.index != side && unit.flags & game::unit::Cloaked))
                continue;
            Colour& pixel = radarPixels_[static_cast<std::size_t>(y * world.width + x)];
            // A worm has the same colour whoever owns it. Of the airborne units, only bombers and
            // worms are marked.
            if (kind == game::kind::Worm)
                pixel = rgba(198, 181, 165);
            else if (kind == game::kind::Bomber || !(unit.flags & game::unit::Airborne))
                pixel = colourOf(owner.index);
        }
    }
    if (radar_.w != world.width || radar_.h != world.height)
        radar_ = makePicture({}, world.width, world.height, true);
    if (radar_.texture)
        SDL_UpdateTexture(radar_.texture.get(), nullptr, radarPixels_.data(), world.width * 4);
}

// --- The strips of icons -----------------------------------------------------------------------------------

Colour ClassicSidebar::readyColour() const {
    // As pulse_ runs from 0 to 40, green climbs from 210 to 250 and the other two from 20 to 60,
    // then all jump back.
    return rgba(20 + pulse_, (210 + pulse_) % 256, 20 + pulse_);
}

void ClassicSidebar::drawInStrip(const Picture& picture, int x, int y) const {
    // With 4 rows the strip spans y 184 to 372. A picture 47 high placed at 161 loses its upper 23
    // rows and shows the other 24 from 184 on.
    const int top = std::max(y, kStripTop), bottom = std::min(y + picture.h, kStripTop + kRowHeight * rows_);
    blitPart(picture, {0, top - y, picture.w, bottom - top}, x, top);
}

// A strip that was scrolled shows for one frame half-way between its old and its new place.
void ClassicSidebar::drawStrip(const World& world, int side, bool units) {
    const Options list = units ? world.buildableUnits(side) : world.buildableBuildings(side);
    const auto count = static_cast<int>(list.size());
    // Index 0 holds the buildings, 1 the units. Both are references, so the changes below last
    // beyond this frame.
    int &first = scroll_[units], &shown = shownScroll_[units];
    // The list can shrink between frames; this pulls the strip back to its last full view, or to 0
    // when everything fits.
    if (first + rows_ > count) first = std::max(count - rows_, 0);
    const bool still = first == shown;
    // Going from 2 to 3 or from 3 to 2 gives the same picture: it starts at entry 2, shifted up by
    // 23 pixels. A longer jump shows only the half row before its goal.
    const int from = !still && first > shown ? first - 1 : first, x = moreWidth_ + (units ? 563 : 501);
    shown = first;
    // The half-row shift uncovers part of one more row at the bottom.
    for (int row = 0; row < rows_ + !still; ++row) {
        const int y = kStripTop - (still ? 0 : kRowHeight / 2) + kRowHeight * row, entry = from + row;
        if (entry < 0 || entry >= count)
            drawInStrip(icon(kEmptySlot, -1), x, y);
        else if (units)
            drawUnitRow(world, side, list[static_cast<std::size_t>(entry)], x, y, still);
        else
            drawBuildingRow(world, side, list[static_cast<std::size_t>(entry)], x, y, still);
    }
}

// What it waits for: the player to go on, or to take it.
void ClassicSidebar::drawState(const game::QueueState& queue, int x, int y) {
    const Colour colour = readyColour();
    const auto centred = [&](const std::string& text) {
        drawText(text, x + (kIconWidth - textWidth(text)) / 2, y + 16, &colour);
    };
    if (queue.onHold) centred(lookUp("Hold"));
    if (queue.progress < queue.total) return;
    centred(lookUp("Ready"));
    outline(x, y, x + kIconWidth - 1, y + kRowHeight - 1, colour);
}

void ClassicSidebar::drawBuildingRow(const World& world, int side, const game::BuildOption& option, int x,
                                     int y, bool still) {
    const int house = world.sides[static_cast<std::size_t>(side)].house;
    const game::QueueState queue = world.buildingQueue(side);
    // The queue holds one type, so while it is active the other buildings are grey.
    if (!queue.active || queue.type != option.type)
        return drawInStrip(icon(option.icon, house, queue.active), x, y);
    // Work icons have fixed slots: 0 for the building, 1 to 10 for units, 11 for the upgrade.
    drawInStrip(workIcon(0, option.icon, house, queue.progress), x, y);
    // Text and outline are not clipped to the strip, so they wait until it stands still.
    if (still) drawState(queue, x, y);
}

void ClassicSidebar::drawUnitRow(const World& world, int side, const game::BuildOption& option, int x, int y,
                                 bool still) {
    const int house = world.sides[static_cast<std::size_t>(side)].house;
    const auto& traits = world.unitTemplate(option.type);
    const bool special = game::kind::isSpecialWeapon(traits.kind);
    // A special weapon starts out busy and so stays grey unless it has an active queue of its own.
    bool busy = special;
    game::QueueState own;
    for (const game::QueueState& queue : world.unitQueues(side)) {
        const auto& built = world.unitTemplate(queue.type);
        // Units compete only with others built at the same place; a special weapon in production
        // holds up none of them.
        busy |= !game::kind::isSpecialWeapon(built.kind) && built.builtAt == traits.builtAt;
        if (queue.type == option.type) own = queue;
    }
    const auto count = [&] {
        // The digits are not clipped either, so only rows wholly inside the strip get them: with 4
        // rows, y from 184 to 325.
        if (still && y >= kStripTop && y <= kStripTop + kRowHeight * (rows_ - 1))
            drawQueueCount(world, side, option.type, x, y);
    };
    if (own.active) {
        // Keeps units off slots 0 and 11: a negative slot and slot 0 both give 1, and 9 or more
        // gives 10.
        drawInStrip(workIcon(own.slot < 0 ? 1 : std::min(own.slot + 1, 10), option.icon, house, own.progress),
                    x, y);
        if (!still) return;
        count();
        return drawState(own, x, y);
    }
    // With productionQueue set, a busy factory still takes orders, so its units keep their colours
    // and show their count.
    const bool waits = busy && (special || !productionQueue);
    drawInStrip(icon(option.icon, house, waits), x, y);
    if (!waits) count();
}

void ClassicSidebar::drawQueueCount(const World& world, int side, int type, int x, int y) {
    const game::AutoQueueState queue = world.autoQueueFor(side, type);
    if (queue.endless) {
        constexpr std::string_view kMark[] = {".##...##.", "#..#.#..#", "#...#...#", "#..#.#..#",
                                              ".##...##."};
        // All black 3 x 3 squares go first, then the white pixels; in a single pass the border of
        // one pixel would cover its white neighbour.
        for (const int border : {1, 0})
            for (int row = 0; row < 5; ++row)
                for (int column = 0; column < 9; ++column)
                    if (kMark[row][static_cast<std::size_t>(column)] == '#')
                        fill({x + 4 + column - border, y + 5 + row - border, 1 + 2 * border, 1 + 2 * border},
                             border ? 0xff000000 : 0xffffffff);
        return;
    }
    // A single unit is worth a number only where more can be queued.
    if (queue.count == 0 || (queue.count == 1 && !productionQueue)) return;
    const int house = world.sides[static_cast<std::size_t>(side)].house, shown = std::min(queue.count, 99);
    x += 4;
    if (shown >= 10) {
        const Picture& tens = icon(kSmallDigits + shown / 10, house);
        blit(tens, x, y + 4);
        // Moves on by the width of the tens digit, or by 6 if that is not between 1 and 5. A count
        // of 27 uses sprites 19 and 24.
        x += tens.w >= 1 && tens.w <= 5 ? tens.w : 6;
    }
    blit(icon(kSmallDigits + shown % 10, house), x, y + 4);
}

// --- The pages in their place ------------------------------------------------------------------------------

SDL_Point ClassicSidebar::pagePlace(int entry) const {
    // Fills row by row, left before right: entry 5 is on the right in row 2, at y 184 + 94 = 278.
    return {moreWidth_ + (entry % 2 ? 563 : 501), kStripTop + kRowHeight * (entry / 2)};
}

ClassicSidebar::Options ClassicSidebar::upgradeList(const World& world, int side) const {
    Options list = world.upgradableBuildings(side);
    const game::QueueState queue = world.upgradeQueue(side);
    // The type being upgraded may be absent from the world's list; it is put at the end so that
    // its progress stays visible.
    if (queue.active && !std::ranges::contains(list, queue.type, &game::BuildOption::type))
        list.push_back({.type = queue.type,
                        .group = world.buildingTemplate(queue.type).group,
                        .price = queue.price,
                        .icon = queue.type + assets_.templates->buildingIconFrame});
    return list;
}

void ClassicSidebar::drawUpgrades(const World& world, int side) {
    const int house = world.sides[static_cast<std::size_t>(side)].house;
    const Options list = upgradeList(world, side);
    const game::QueueState queue = world.upgradeQueue(side);
    // At least 8 places, even when the strips have fewer than 4 rows; those without an entry show
    // the empty slot.
    for (int i = 0; i < 2 * std::max(rows_, 4); ++i) {
        const SDL_Point at = pagePlace(i);
        if (i >= static_cast<int>(list.size())) {
            blit(icon(kEmptySlot, -1), at.x, at.y);
            continue;
        }
        const game::BuildOption& option = list[static_cast<std::size_t>(i)];
        const bool working = queue.active && option.type == queue.type;
        blit(working ? workIcon(11, option.icon, house, queue.progress)
                     : icon(option.icon, house, queue.active),
             at.x, at.y);
        if (!working || !queue.onHold) continue;
        const std::string hold = lookUp("Hold");
        drawText(hold, at.x + (kIconWidth - textWidth(hold)) / 2, at.y + 16);
    }
}

void ClassicSidebar::drawStarport(const World& world, int side) {
    const int house = world.sides[static_cast<std::size_t>(side)].house;
    const auto market = world.starportUnits(side);
    for (int i = 0; i < 2 * std::max(rows_, 4); ++i) {
        const SDL_Point at = pagePlace(i);
        // The size is tested before the entry is read. An entry with a negative type counts as
        // empty.
        if (i >= std::min<int>(static_cast<int>(market.size()), kMostEntries) ||
            market[static_cast<std::size_t>(i)].type < 0) {
            blit(icon(kEmptySlot, -1), at.x, at.y);
            continue;
        }
        const game::StarportOption& offer = market[static_cast<std::size_t>(i)];
        blit(icon(offer.icon, house, !offer.canPick), at.x, at.y);
        // Limited to one digit, since the sprite after the small 9 is already the first of the
        // credit digits.
        blit(icon(kSmallDigits + std::clamp(offer.picked, 0, 9), house), at.x + 4, at.y + 4);
    }
}

} // namespace vyr::render
