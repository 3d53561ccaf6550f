/*
 * Places, draws and hit-tests the command buttons, the radar frame and the top bar's meters.
 * Nearly everything starts from one table of buttons and the sizes kept by layout(); rectangles
 * are worked out afresh at each call, so drawing, clicks and tooltips agree on them. A click goes
 * through hit() and enabled() before it becomes a command, and marks the button as pressed for
 * later drawing. drawTopBar() also notes whether the timer is shown, which contains() and
 * tooltipAt() rely on, so it has to run before them. The world is only read here; acting on a
 * command is left to the caller.
 */
#include "render/hud/command_panel.h"

#include "game/world/world.h"
#include "render/drawn_items.h"
#include "render/text/translate.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <format>

namespace vyr::render {

using game::World;
using Icon = UiSkin::Icon;

namespace {

// In skin units; x from the column's left edge, of OPTIONS from the window's.
struct ButtonDef {
    float x, y, w, h;
    Icon icon;
    const char* label; // null: the icon alone
    CommandPanel::Command command;
    const char* name;
    const char* hint;
    // May be null only where enabled() can't return false, since tooltipAt() passes it to tr() for
    // a disabled button.
    const char* hintDisabled;
};
using enum CommandPanel::Command;
// Indexed by CommandPanel::Button, so the rows must keep the order of that enum. A missing row
// would compile and leave null names.
constexpr std::array<ButtonDef, CommandPanel::kButtons> kButtonDefs{{
    {8, 158, 34, 24, Icon::Wrench, nullptr, ToggleRepair, "Repair",
     "Then click a building (or a damaged vehicle)", nullptr},
    {46, 158, 34, 24, Icon::Coin, nullptr, ToggleSell, "Sell", "Then click one of your buildings", nullptr},
    {84, 158, 34, 24, Icon::Shield, nullptr, Guard, "Guard", "Selected units hold and guard their area",
     nullptr},
    {122, 158, 34, 24, Icon::Back, nullptr, Retreat, "Retreat", "Selected units fall back to the base",
     nullptr},
    {8, 186, 72, 20, Icon::Upgrade, "UPGRADE", ShowUpgrades, "Upgrades", "Shows the building upgrades",
     "Nothing can be upgraded now"},
    {84, 186, 72, 20, Icon::Aircraft, "STARPORT", ShowStarport, "Starport",
     "Order units at today's prices (VORLA)", "Needs a Starport"},
    {4, 3, 70, 17, Icon::Gear, "OPTIONS", OpenMenu, "Options", "Pause menu (Esc)", nullptr},
}};

// The frame with 8 units on either side fills the column: 8 + 144 + 8 = 160. It ends at 152, just
// above the first row of buttons at 158.
constexpr float kRadarX = 8, kRadarY = 8, kRadarSize = 144, kRadarBorder = 4;
constexpr float kBarY = 3, kBarHeight = 17; // of the wells in the top bar
constexpr float kCreditsWidth = 92, kPowerWidth = 84, kTimerWidth = 64;

constexpr Colour kTitle = rgba(240, 190, 100);
constexpr Colour kHint = rgba(170, 155, 125);

// One of three colours: enough power, too little, far too little.
Colour byPower(int percent, Colour enough, Colour low, Colour bad) {
    // 100 and up is enough, 51 to 99 is low, and 50 or less is bad.
    return percent >= 100 ? enough : percent > 50 ? low : bad;
}

} // namespace

CommandPanel::CommandPanel(UiSkin& skin) : skin_(skin) {}

// battlefieldWidth serves both as the left edge of the column and as the right end of the top bar,
// from which credits, power and timer are placed.
void CommandPanel::layout(float newBattlefieldWidth, int newScreenWidth, int newScreenHeight) {
    battlefieldWidth = newBattlefieldWidth;
    screenWidth = newScreenWidth;
    screenHeight = newScreenHeight;
}

// The inside of the frame that drawBlock() draws: the border comes off both sides, so 144 units
// leave 136.
SDL_FRect CommandPanel::radarRect() const {
    const float size = skin_.px(kRadarSize) - 2 * skin_.px(kRadarBorder);
    return {battlefieldWidth + skin_.px(kRadarX) + skin_.px(kRadarBorder),
            skin_.px(kRadarY) + skin_.px(kRadarBorder), size, size};
}

// `button` must be 0 to 6. NoButton would read outside the table, so callers test for it first.
SDL_FRect CommandPanel::buttonRect(int button) const {
    const ButtonDef& def = kButtonDefs[static_cast<std::size_t>(button)];
    return {(button == Options ? 0 : battlefieldWidth) + skin_.px(def.x), skin_.px(def.y), skin_.px(def.w),
            skin_.px(def.h)};
}

SDL_FRect CommandPanel::creditsRect() const {
    return {battlefieldWidth - skin_.px(kCreditsWidth) - skin_.px(6), skin_.px(kBarY),
            skin_.px(kCreditsWidth), skin_.px(kBarHeight)};
}

// Placed from the credits, as the timer is from this one: a change to the width of the credits
// moves all three.
SDL_FRect CommandPanel::powerRect() const {
    return {creditsRect().x - skin_.px(kPowerWidth) - skin_.px(4), skin_.px(kBarY), skin_.px(kPowerWidth),
            skin_.px(kBarHeight)};
}

SDL_FRect CommandPanel::timerRect() const {
    const float width = skin_.px(kTimerWidth), height = skin_.px(kBarHeight), gap = skin_.px(4);
    const float middle = std::round(battlefieldWidth / 2 - width / 2);
    // Large panels leave no room in the middle: it moves beside the power meter, or below the bar.
    const float x = std::min(middle, powerRect().x - gap - width);
    // At one pixel per unit, a battlefield of 640 puts the timer at its middle, 288. At 300 the
    // power meter pushes it to 46, over OPTIONS, which ends at 74; so it returns to the middle,
    // 118, and drops to y 24, below the bar.
    const SDL_FRect options = buttonRect(Options);
    const bool fits = x >= options.x + options.w;
    return {fits ? x : middle, skin_.px(kBarY) + (fits ? 0 : height + gap), width, height};
}

bool CommandPanel::enabled(int button, const World& world, int side) const {
    // The button stays usable while an upgrade runs, even when nothing else can be upgraded, so
    // that its list can still be opened.
    if (button == Upgrade) return !world.upgradableBuildings(side).empty() || world.upgradeQueue(side).active;
    return button != Starport || world.starportOpen(side);
}

// Disabled buttons are found as well, because the tooltip has to say why they are disabled. Code
// that acts on the result must ask enabled() itself.
int CommandPanel::hit(float x, float y) const {
    for (int i = 0; i < kButtons; ++i)
        if (covers(buttonRect(i), x, y)) return i;
    return NoButton;
}

// Tells whether the panel covers the point. In the column that goes down to where the build
// sidebar begins, gaps between buttons included; in the top bar only the boxes count, and the
// battlefield shows between them.
bool CommandPanel::contains(float x, float y) const {
    return (x >= battlefieldWidth && y < skin_.px(kBlockHeight)) || covers(buttonRect(Options), x, y) ||
           covers(creditsRect(), x, y) || covers(powerRect(), x, y) ||
           (timerShown && covers(timerRect(), x, y));
}

CommandPanel::Command CommandPanel::mouseDown(float x, float y, int mouseButton, const World& world,
                                              int side) {
    if (mouseButton != SDL_BUTTON_LEFT) return Command::None;
    const int button = hit(x, y);
    if (button == NoButton || !enabled(button, world, side)) return Command::None;
    // Set only for an enabled button under a left click. It stays until the caller resets it, and
    // drawButton() shows the button as pressed meanwhile.
    pressed = button;
    return kButtonDefs[static_cast<std::size_t>(button)].command;
}

// --- Drawing ---------------------------------------------------------------------------------------------

void CommandPanel::drawButton(int button, bool isEnabled, bool lit, float mouseX, float mouseY) {
    const ButtonDef& def = kButtonDefs[static_cast<std::size_t>(button)];
    // The first match wins: disabled hides everything else, pressed comes before lit, and a lit
    // button does not change under the pointer.
    const UiSkin::State state = !isEnabled                      ? UiSkin::State::Disabled
                                : pressed == button             ? UiSkin::State::Pressed
                                : lit                           ? UiSkin::State::Active
                                : hit(mouseX, mouseY) == button ? UiSkin::State::Hover
                                                                : UiSkin::State::Normal;
    recordDrawn("button", def.name, buttonRect(button));
    skin_.button(buttonRect(button), def.icon, state, def.label ? tr(def.label) : "");
}

void CommandPanel::drawBlock(const World& world, int side, int pointerMode, bool upgradeListShown,
                             bool starportListShown, float mouseX, float mouseY) {
    // Covers the column down to the bottom of the window, so the minimap and the build sidebar
    // must be drawn after this.
    skin_.panel({battlefieldWidth, 0, static_cast<float>(screenWidth) - battlefieldWidth,
                 static_cast<float>(screenHeight)});
    skin_.frame({battlefieldWidth + skin_.px(kRadarX), skin_.px(kRadarY), skin_.px(kRadarSize),
                 skin_.px(kRadarSize)});
    // In the order of Button up to Starport. Guard and Retreat act at once and have no mode to
    // light.
    const std::array<bool, 6> lit{pointerMode == kRepairMode, pointerMode == kSellMode, false, false,
                                  upgradeListShown,           starportListShown};
    // Options is last in the enum and belongs to drawTopBar(), so the loop stops before it.
    for (int i = 0; i < Options; ++i)
        drawButton(i, enabled(i, world, side), lit[static_cast<std::size_t>(i)], mouseX, mouseY);

    // The reminder shows only while it is switched on, its list is closed, no upgrade is running
    // and there is something to upgrade.
    if (upgradeListShown || upgradePulse < 0 || world.upgradeQueue(side).active ||
        world.upgradableBuildings(side).empty())
        return;
    const float strength = std::min(1.0f, upgradePulse), inset = std::max(1.0f, skin_.px(1));
    SDL_FRect box = buttonRect(Upgrade);
    box = {box.x + inset, box.y + inset, box.w - 2 * inset, box.h - 2 * inset};
    // The alpha runs from 8 to 72 for the fill and from 20 to 220 for the outline. A phase of 0.5
    // gives 40 and 120.
    skin_.fill(box, withAlpha(skin_.accent, static_cast<int>(64 * strength + 8)));
    skin_.outline(box, withAlpha(skin_.accent, static_cast<int>(200 * strength + 20)),
                  std::max(1.0f, skin_.px(1.5f)));
}

void CommandPanel::drawTopBar(const World& world, int side, float mouseX, float mouseY) {
    drawButton(Options, true, false, mouseX, mouseY);
    drawCredits(world.economy(side).credits);
    drawPower(world, side);
    // A negative missionTimer means that there is none. Zero still shows, as 00:00.
    timerShown = world.missionTimer >= 0;
    if (timerShown) drawTimer(world.missionTimer);
}

void CommandPanel::drawCredits(int credits) {
    const SDL_FRect box = creditsRect();
    skin_.well(box);
    const float x = box.x + skin_.px(8), y = box.y + box.h / 2, half = skin_.px(4.5f);
    constexpr SDL_FColor kLight{1, 0.86f, 0.5f, 1}, kDark{0.75f, 0.42f, 0.12f, 1};
    // Top, right, bottom, left. The two triangles share the line from top to bottom, and the
    // lighter top and left corners make the gem look lit from there.
    const std::array<SDL_Vertex, 4> gem{{{{x, y - half}, kLight, {}},
                                         {{x + 0.8f * half, y}, kDark, {}},
                                         {{x, y + half}, kDark, {}},
                                         {{x - 0.8f * half, y}, kLight, {}}}};
    static constexpr std::array<int, 6> kIndices{0, 1, 2, 0, 2, 3};
    SDL_RenderGeometry(skin_.renderer(), nullptr, gem.data(), 4, kIndices.data(), 6);

    // Debts show as 0, and seven digits are the most the box is given. The text is aligned to the
    // right, so its last digit stays in place as the amount changes.
    const std::string text = std::to_string(std::clamp(credits, 0, 9999999));
    const float size = 1.15f * skin_.textScale;
    skin_.label(text, box.x + box.w - skin_.px(5) - skin_.textW(text, size, true),
                box.y + (box.h - skin_.textH(size)) / 2, rgba(255, 214, 130), size, true);
}

void CommandPanel::drawPower(const World& world, int side) {
    const game::SideEconomy economy = world.economy(side);
    const SDL_FRect box = powerRect();
    skin_.well(box);
    skin_.lamp(box.x + skin_.px(8), box.y + box.h / 2, skin_.px(8),
               byPower(economy.powerPercent, rgba(90, 230, 90), rgba(240, 200, 50), rgba(240, 60, 40)));

    const std::string text = std::format("{}/{}", economy.powerOutput, economy.powerDrain);
    // The 19 units are 15 on the left, where the lamp sits, and 4 on the right.
    const float room = box.w - skin_.px(19);
    // Shrinks in steps of 0.125 until the text fits or the size is no longer above 0.7. From 1 the
    // smallest is 0.625, so very long figures may still pass the edge.
    float size = skin_.textScale;
    while (size > 0.7f && skin_.textW(text, size) > room) size -= 0.125f;
    skin_.label(text, box.x + skin_.px(15) + (room - skin_.textW(text, size)) / 2,
                box.y + (box.h - skin_.textH(size)) / 2,
                byPower(economy.powerPercent, rgba(236, 222, 196), rgba(250, 205, 80), rgba(240, 96, 70)),
                size);
}

void CommandPanel::drawTimer(int ticks) {
    constexpr int kTicksPerSecond = 25;
    const SDL_FRect box = timerRect();
    skin_.well(box);
    // Part seconds are dropped: 2250 ticks are 90 seconds, shown as 01:30, and the last 24 ticks
    // read 00:00. Minutes don't turn into hours, so 6000 seconds read 100:00.
    const int seconds = ticks / kTicksPerSecond;
    const std::string text = std::format("{:02}:{:02}", seconds / 60, seconds % 60);
    const float size = 1.1f * skin_.textScale;
    skin_.label(text, box.x + (box.w - skin_.textW(text, size, true)) / 2,
                box.y + (box.h - skin_.textH(size)) / 2, rgba(255, 90, 64), size, true);
}

// The meters are tried before the buttons. An empty list means that there is nothing to tell at
// this point.
std::vector<UiSkin::TipLine> CommandPanel::tooltipAt(float x, float y, const World& world, int side) const {
    if (covers(powerRect(), x, y)) {
        const game::SideEconomy economy = world.economy(side);
        return {{std::format("{} {}%", tr("Power"), economy.powerPercent), kTitle},
                {std::format("{} {}   {} {}", tr("Output"), economy.powerOutput, tr("Demand"),
                             economy.powerDrain),
                 kHint},
                {tr("Below 100%: slower building, no radar"), kHint}};
    }
    if (covers(creditsRect(), x, y)) {
        const game::SideEconomy economy = world.economy(side);
        return {{tr("Credits"), kTitle},
                {std::format("{} {}   {} {} / {}", tr("Cash"), economy.cash, tr("Spice"), economy.spice,
                             economy.storage),
                 kHint},
                {tr("Refineries and silos store the spice"), kHint}};
    }
    if (timerShown && covers(timerRect(), x, y)) return {{tr("Mission timer"), kTitle}};
    const int button = hit(x, y);
    if (button == NoButton) return {};
    const ButtonDef& def = kButtonDefs[static_cast<std::size_t>(button)];
    return {{tr(def.name), kTitle}, {tr(enabled(button, world, side) ? def.hint : def.hintDisabled), kHint}};
}

} // namespace vyr::render
