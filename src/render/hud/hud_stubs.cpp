// Stand-ins for parts of the panels that are still to come.
#include "render/hud/command_panel.h"
#include "render/hud/minimap.h"
#include "render/hud/order_feedback.h"
#include "render/hud/sidebar.h"
#include "render/hud/ui_skin.h"

namespace vyr::render {

// Skin
UiSkin::UiSkin(SDL_Renderer* renderer, TextRenderer* textRenderer, const HouseColours& houseColours)
    : renderer_(renderer), textRenderer_(textRenderer), houseColours_(houseColours) {
    (void)renderer_, (void)textRenderer_, (void)houseColours_;
}
UiSkin::~UiSkin() = default;
// The same scale for every window size, so layouts built on it don't adapt to the window.
float UiSkin::scaleFor(int, int) {
    return 1.5f;
}
// The scale is really kept, since px() below multiplies by it.
void UiSkin::setScale(float newScale) {
    scale = newScale;
}
void UiSkin::setHouse(int newHouse) {
    house = newHouse;
}
// Every house gets the accent colour, so sides can't be told apart by it.
Colour UiSkin::houseColour(int) const {
    return accent;
}
// Does the real conversion, to whole pixels: at scale 1.5, 17 units are 25.5 and become 26. Halves
// round away from zero.
float UiSkin::px(float units) const {
    return SDL_roundf(units * scale);
}
// There is no font to give, so a caller has to test for null before using the result.
TtfFont* UiSkin::font(bool) const {
    return nullptr;
}
float UiSkin::textH(float) const {
    return 10;
}
// A fixed width, whatever the text or size. Code that shrinks text until it fits sees no progress
// here and needs a lower limit of its own to stop.
float UiSkin::textW(std::string_view, float, bool) const {
    return 10;
}
// From here to tooltip() the drawing calls leave the screen as it is; bezelInner() alone returns
// something.
void UiSkin::label(std::string_view, float, float, Colour, float, bool) {}
void UiSkin::fill(const SDL_FRect&, Colour) {}
void UiSkin::outline(const SDL_FRect&, Colour, float) {}
void UiSkin::panel(const SDL_FRect&) {}
void UiSkin::well(const SDL_FRect&) {}
void UiSkin::frame(const SDL_FRect&) {}
void UiSkin::button(const SDL_FRect&, Icon, State, std::string_view) {}
void UiSkin::glyph(const SDL_FRect&, Icon, Colour) {}
void UiSkin::sprite(const Sprite*, const SDL_FRect&, std::uint8_t) {}
// Acts as a bezel of no thickness, so content placed inside it takes the whole rectangle.
SDL_FRect UiSkin::bezelInner(const SDL_FRect& rect) const {
    return rect;
}
void UiSkin::bezelUnder(const SDL_FRect&, Bezel) {}
void UiSkin::bezelOver(const SDL_FRect&, Bezel) {}
void UiSkin::lamp(float, float, float, Colour) {}
void UiSkin::meter(const SDL_FRect&, float, Colour, float) {}
void UiSkin::radarOff(const SDL_FRect&, float, std::string_view) {}
void UiSkin::segBar(const SDL_FRect&, float, int, bool, Colour) {}
void UiSkin::clock(const Sprite*, const Sprite*, const SDL_FRect&, float) {}
void UiSkin::tooltip(const std::vector<TipLine>&, float, float, float, float) {}

// Sidebar
Sidebar::Sidebar(UiSkin& skin, SpriteCache& sprites, const formats::StringTable* names)
    : skin_(skin), sprites_(sprites), names_(names) {
    (void)skin_, (void)sprites_, (void)names_;
}
// With no items and no upgrades, code that loops over these lists simply does nothing.
std::vector<Sidebar::Item> Sidebar::items(Tab, const game::World&, int) const {
    return {};
}
std::vector<game::BuildOption> Sidebar::upgradeList(const game::World&, int) const {
    return {};
}
// Claims no point, so clicks over the sidebar's place are not held back by it.
bool Sidebar::contains(float, float) const {
    return false;
}
SDL_FRect Sidebar::arrowRect(int) const {
    return {};
}
// -1 stands for no arrow. It goes with the empty rectangle above, so there is nothing to scroll
// by.
int Sidebar::arrowAt(float, float) const {
    return -1;
}
void Sidebar::scrollBy(float) {}
void Sidebar::scroll(float, float, float) {}
// Returns a value-initialised Click and changes no state, whichever button is used.
Sidebar::Click Sidebar::click(float, float, int, const game::World&, int) {
    return {};
}
void Sidebar::release() {}
void Sidebar::openSection(Section) {}
// Names come back empty rather than as a placeholder, here and in the free functions below.
std::string Sidebar::unitName(const game::World&, int) const {
    return {};
}
std::string Sidebar::buildingName(const game::World&, int) const {
    return {};
}
void Sidebar::draw(const SDL_FRect&, const game::World&, int, float, float) {}
void Sidebar::drawTooltip(float, float, const game::World&, int, float, float) {}
std::vector<UiSkin::TipLine> Sidebar::tooltipAt(float, float, const game::World&, int) const {
    return {};
}
std::string unitDisplayName(const game::World&, const formats::StringTable*, int) {
    return {};
}
std::string buildingDisplayName(const game::World&, const formats::StringTable*, int) {
    return {};
}

// Minimap
Minimap::Minimap(SDL_Renderer* renderer, const formats::R16File&, const HouseColours& houseColours)
    : renderer_(renderer), houseColours_(houseColours) {
    (void)renderer_, (void)houseColours_;
}
void Minimap::rebuild(const game::World&, int, bool) {}
// The map takes the whole frame, without fitting its shape to that of the world.
SDL_FRect Minimap::placement(const SDL_FRect& frame) const {
    return frame;
}
void Minimap::draw(const SDL_FRect&, const Camera&, int, int, float, bool, const std::vector<SDL_FPoint>*) {}
// Leaves both output references untouched, so callers may read them only after a true result.
bool Minimap::screenToWorld(float, float, float&, float&) const {
    return false;
}

// Command panel
CommandPanel::CommandPanel(UiSkin& skin) : skin_(skin) {
    (void)skin_;
}
// Keeps the sizes just as the full panel does, because they are public members that other code can
// read.
void CommandPanel::layout(float newBattlefieldWidth, int newScreenWidth, int newScreenHeight) {
    battlefieldWidth = newBattlefieldWidth;
    screenWidth = newScreenWidth;
    screenHeight = newScreenHeight;
}
// This and the other rectangles are empty, at the origin with no size, so anything placed by them
// has no area.
SDL_FRect CommandPanel::radarRect() const {
    return {};
}
SDL_FRect CommandPanel::buttonRect(int) const {
    return {};
}
SDL_FRect CommandPanel::creditsRect() const {
    return {};
}
SDL_FRect CommandPanel::powerRect() const {
    return {};
}
SDL_FRect CommandPanel::timerRect() const {
    return {};
}
// Every button counts as enabled, but hit() finds none and mouseDown() gives None, so no command
// comes from here.
bool CommandPanel::enabled(int, const game::World&, int) const {
    return true;
}
int CommandPanel::hit(float, float) const {
    return -1;
}
bool CommandPanel::contains(float, float) const {
    return false;
}
CommandPanel::Command CommandPanel::mouseDown(float, float, int, const game::World&, int) {
    return Command::None;
}
void CommandPanel::drawBlock(const game::World&, int, int, bool, bool, float, float) {}
// Does not touch timerShown, which therefore keeps its initial false.
void CommandPanel::drawTopBar(const game::World&, int, float, float) {}
// An empty list, which in the full panel also means that no tooltip is due.
std::vector<UiSkin::TipLine> CommandPanel::tooltipAt(float, float, const game::World&, int) const {
    return {};
}

// Order feedback
void OrderFeedback::addPuff(int, int) {}
// The add calls store nothing, so update(), stepPuffs() and clear() have no state to advance or
// drop, and drawModern() has nothing to show.
void OrderFeedback::addMove(float, float, bool) {}
void OrderFeedback::addAttackMove(float, float) {}
void OrderFeedback::addAttackUnit(int, int) {}
void OrderFeedback::addAttackBuilding(int, int) {}
void OrderFeedback::addOutside(float, float) {}
void OrderFeedback::hoverOutside(float, float) {}
void OrderFeedback::update(double) {}
void OrderFeedback::stepPuffs() {}
void OrderFeedback::clear() {}
void OrderFeedback::drawModern(SDL_Renderer*, const game::World&, const ToScreen&) const {}

} // namespace vyr::render
