/*
 * Implements Ui, UiStage and the device queries without drawing or reading input. Drawing calls do
 * nothing, widgets report no click and no change, and values passed by reference keep what the
 * caller put in them. The measuring methods still give plain figures, based on characters 8 units
 * wide and high, so that layout code has something to work with.
 */
#include "platform/ui/device.h"
#include "platform/ui/stage.h"
#include "platform/ui/ui.h"

namespace vyr::platform {
Ui::Ui(SDL_Renderer* r) : renderer(r) {}
float Ui::labelScaleFor(int, int) {
    return 1;
}
float Ui::bodyScaleFor(int, int) {
    return 1;
}
void Ui::handleEvent(const SDL_Event&) {}
void Ui::beginFrame() {}
void Ui::endFrame() {}
bool Ui::hovered(const SDL_FRect&) const {
    return false;
}
bool Ui::pressAndRelease(std::int32_t, bool) {
    return false;
}
void Ui::noteFocus(std::int32_t, const SDL_FRect&) {}
void Ui::fill(const SDL_FRect&, Colour) {}
void Ui::outline(const SDL_FRect&, Colour, float) {}
void Ui::gradient(const SDL_FRect&, Colour, Colour) {}
void Ui::panel(const SDL_FRect&, Colour) {}
void Ui::image(SDL_Texture*, const SDL_FRect&, float) {}
void Ui::focusRing(const SDL_FRect&) {}
// Code that asks for the font has to expect null here.
render::TtfFont* Ui::ttf() const {
    return nullptr;
}
float Ui::ttfPx(float) {
    return 8;
}
float Ui::textHeight(float s) const {
    return 8 * s;
}
// Counts bytes, not characters: "Start" at scale 2 gives 5 * 8 * 2 = 80, and a UTF-8 letter of two
// bytes counts twice.
float Ui::textWidth(std::string_view t, float s) const {
    return static_cast<float>(t.size()) * 8 * s;
}
// Returns the width although nothing is drawn, so that a caller can still place what follows the
// text.
float Ui::text(std::string_view t, float, float, Colour, float s, Align, bool) {
    return textWidth(t, s);
}
// The height is one textHeight of 8 * s and 3 * s more, however long the text is.
Ui::Wrapped Ui::wrapped(std::string_view, const SDL_FRect&, Colour, float s, float, bool) {
    return {1, 11 * s};
}
// The text comes back whole, even where it is wider than the room.
std::string Ui::ellipsize(std::string_view t, float, float) const {
    return std::string(t);
}
float Ui::fitScale(std::string_view, const SDL_FRect&, const std::vector<float>&) {
    return 1;
}
void Ui::setTip(const SDL_FRect&, std::string_view, const char*) {}
void Ui::describe(const SDL_FRect&, std::string_view, const char*) {}
bool Ui::overDescribed(const SDL_FRect&, std::string_view) const {
    return false;
}
void Ui::autoDescribe(const SDL_FRect&, std::string_view) {}
void Ui::extendDescription(const SDL_FRect&, std::string_view) {}
SDL_FRect Ui::infoRect(const SDL_FRect& r, std::string_view) const {
    return r;
}
void Ui::infoMark(const SDL_FRect&, std::string_view, float) {}
void Ui::rowNote(const SDL_FRect&, std::string_view, std::string_view) {}
bool Ui::button(const SDL_FRect&, std::string_view, ButtonStyle, bool, float) {
    return false;
}
bool Ui::hotspot(const SDL_FRect&, bool*) {
    return false;
}
bool Ui::toggle(const SDL_FRect&, std::string_view, bool&) {
    return false;
}
bool Ui::slider(const SDL_FRect&, std::string_view, float&) {
    return false;
}
bool Ui::slider(const SDL_FRect&, std::string_view, int&, int, int, std::string_view) {
    return false;
}
bool Ui::choice(const SDL_FRect&, std::string_view, int&, const std::vector<std::string>&) {
    return false;
}
// The result is where the content's top lies: a view at y 100 with an offset of 30 gives 70. The
// offset is neither limited nor changed.
float Ui::beginScroll(const SDL_FRect& view, float& offset, float, float) {
    return view.y - offset;
}
void Ui::endScroll() {}
float Ui::touchScroll(const SDL_FRect&) {
    return 0;
}
// -1 cannot be the index of a row, while 0 could be taken for the first.
int Ui::list(const SDL_FRect&, const std::vector<ListRow>&, int&, float&, float) {
    return -1;
}
UiStage UiStage::fit(SDL_Renderer*, bool) {
    return {};
}
std::string deviceModel() {
    return {};
}
DeviceTier deviceTierOf(std::string_view) {
    return DeviceTier::Standard;
}
DeviceTier deviceTier() {
    return DeviceTier::Standard;
}
const char* deviceTierName(DeviceTier) {
    return "standard";
}
bool isPhoneDevice() {
    return false;
}
} // namespace vyr::platform
