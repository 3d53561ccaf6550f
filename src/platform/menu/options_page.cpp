// The player's settings. Rows change them at once.
#include "platform/base/user_folders.h"
#include "platform/menu/downloads/download_pages.h"
#include "platform/menu/imports.h"
#include "platform/menu/menu.h"
#include "platform/options/option_rows.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

namespace vyr::platform {

using render::tr;

namespace {

// The page counts in units that onOptions turns into pixels. A pitch of 21 leaves one unit between
// rows of 20, and on a phone one pitch is 48 dp.
constexpr float kRowHeight = 20, kRowPitch = 21;            // page units
// In page units as well. pageOptions takes the larger of these and the measured height, so a tab
// not drawn yet already has a length to scroll. 195 is nine rows by the sum used there, 9 * 21 +
// 6, and 153 is seven.
constexpr std::array kLeastHeights{399.0f, 195.0f, 153.0f}; // of each tab's rows

} // namespace

// The pages are laid out in units of the stage; on a phone rows are as high as a finger.
SDL_FRect Menu::onOptions(float x, float y, float w, float h) const {
    if (!phoneUi()) return onStage(x, y, w, h);
    const auto [width, height] = drawingSize();
    // The 440 units from x = 100 fill the width between the margins: x = 100 lands on the left
    // margin, x = 540 on the right one.
    const float margin = std::round(10 * dp()), scaleX = (width - 2 * margin) / 440,
                scaleY = 48 * dp() / kRowPitch;
    // Heights are anchored at the bottom: y = 377, the Back button, starts 48 dp above the lower
    // margin, and other places are counted from there.
    return {margin + (x - 100) * scaleX, std::round(height - margin - 48 * dp()) + (y - 377) * scaleY,
            w * scaleX, h * scaleY};
}

// Draws the tab strip for both the options page and the graphics page and returns the tab that is
// now current. Tabs 0 to 2 are parts of the options page; 3 is a page of its own, so choosing it
// opens that page and leaves optionsTab_ as it was.
int Menu::optionsTabs(int current) {
    SDL_FRect first = onStage(104, 60, 105, 22);
    float step = onStage(0, 0, 107, 0).w;
    if (phoneUi() && page == MenuPage::Graphics) { // beside the title
        first = onStage(190, 8, 100, 44);
        step = onStage(0, 0, 102.5f, 0).w;
    } else if (phoneUi()) {
        const SDL_FRect panel = optionsPanel();
        const float unit = onOptions(0, 0, 1, 1).w;
        // Four tabs with three gaps of 4 dp, hence the 12 dp taken off before dividing.
        // pageOptions starts its scrolled view below the same 40 dp.
        first = {panel.x + 4 * unit, panel.y + 3 * onOptions(0, 0, 1, 1).h,
                 (panel.w - 14 * unit - 12 * dp()) / 4, std::round(40 * dp())};
        step = first.w + 4 * dp();
    }
    const int clicked = optionsTabStrip(ui_, current, [&](int i) {
        return SDL_FRect{first.x + static_cast<float>(i) * step, first.y, first.w, first.h};
    });
    if (clicked < 0 || clicked == current) return current;
    if (clicked == 3) {
        open(MenuPage::Graphics);
    } else {
        optionsTab_ = clicked;
        // The old tab's height means nothing for the new one. Zero lets kLeastHeights stand in
        // until the tab has been measured.
        optionsScroll_ = optionsHeight_ = 0;
        if (page != MenuPage::Options) open(MenuPage::Options);
        ui_.focus = clicked;
        ui_.focusHold = 2;
    }
    return clicked;
}

SDL_FRect Menu::optionsPanel() const {
    SDL_FRect panel = onOptions(100, 56, 440, 318);
    if (phoneUi()) {
        // The same 8 dp and 1.3 as optionsFrame uses for the title; change both together or the
        // title runs into the panel.
        panel.y = std::round(8 * dp()) + ui_.textHeight(std::round(1.3f * ui_.labelScale)) + 6 * dp();
        panel.h = onOptions(0, 377, 0, 0).y - 6 * dp() - panel.y;
    }
    return panel;
}

// The title and the panel below it, which is returned.
SDL_FRect Menu::optionsFrame(const char* words) {
    if (phoneUi())
        ui_.text(words, onOptions(110, 0, 0, 0).x, std::round(8 * dp()), theme::kTitle,
                 std::round(1.3f * ui_.labelScale));
    else
        title(words, 110, 30);
    const SDL_FRect panel = optionsPanel();
    ui_.panel(panel, theme::kPanel);
    return panel;
}

bool Menu::optionsBack() {
    // A plain | and not ||, so that ui_.back is cleared even when the button was pressed.
    // Otherwise the request would still stand in the next frame.
    return ui_.button(onOptions(100, 377, 110, phoneUi() ? kRowPitch : 22), tr("Back")) |
           std::exchange(ui_.back, false);
}

MenuResult Menu::pageOptions() {
    backdrop(backPicture_, 0.25f);
    const SDL_FRect panel = optionsFrame(tr("Options"));
    // The graphics page has been opened, so nothing more of this one is drawn.
    if (optionsTabs(optionsTab_) == 3) return {};

    // Width and height of onOptions are scaled without any offset, so a rectangle of one by one
    // gives the pixels per unit.
    const float unitX = onOptions(0, 0, 1, 1).w, unitY = onOptions(0, 0, 1, 1).h;
    SDL_FRect view = onOptions(104, 85, 426, 286);
    if (phoneUi()) {
        view.x = panel.x + 4 * unitX;
        view.w = panel.w - 14 * unitX;
        view.y = panel.y + 3 * unitY + std::round(40 * dp()) + 6 * dp();
        view.h = panel.y + panel.h - 6 * unitY - 6 * dp() - view.y;
    }
    // Also keeps the index into kLeastHeights in range.
    const int tab = std::clamp(optionsTab_, 0, 2);
    // The height comes from the last frame, since the rows are measured only while they are drawn.
    // What beginScroll returns is where the content starts, and each row counts from there.
    const float top =
        ui_.beginScroll(view, optionsScroll_, std::max(optionsHeight_, kLeastHeights[tab]) * unitY,
                        std::max(5 * unitY, 4.0f)) +
        2 * unitY;
    int first = 0; // of the block being drawn
    const SDL_FRect place = onOptions(116, 0, 408, kRowHeight);
    // Reads first anew at each call, so raising first moves the next block down and lets it count
    // its rows from 0.
    const RowAt row = [&](int i) {
        return SDL_FRect{place.x, top + static_cast<float>(first + i) * kRowPitch * unitY, place.w, place.h};
    };
    if (tab == 0) {
        first += languageOptionRows(ui_, settings_, row);
        soundRows(row);
        // Must match the four rows that soundRows draws, as it returns no count.
        first += 4;
        first += generalGameRows(ui_, settings_, row);
        if (ui_.button(row(0), downloads_->artPackLabel() + "  >"))
            downloads_->openArtPacks(MenuPage::Options);
        if (ui_.button(row(1), downloads_->updatesLabel() + "  >")) open(MenuPage::Updates);
        first += 2;
        // The folder block is measured in pixels, so its height is divided back into units; the
        // rest of the code multiplies by unitY again.
        optionsHeight_ = (folderRows(row(0).y + 4 * unitY) - top) / unitY + 8;
    } else {
        const int rows =
            tab == 1 ? controlsOptionRows(ui_, settings_, row) : rulesOptionRows(ui_, settings_, row);
        optionsHeight_ = static_cast<float>(rows) * kRowPitch + 6;
    }
    ui_.endScroll();

    if (optionsBack()) open(MenuPage::Main);
    MenuResult result;
    imports_->takeFolder(result);
    return result;
}

void Menu::soundRows(const std::function<SDL_FRect(int)>& row) {
    // Two switches make one choice: 0 is off, 1 on, 2 on with the intro. Without cutscenes it is
    // 0, whatever introOnStartup says.
    int films = settings_.cutscenes ? 1 + settings_.introOnStartup : 0;
    if (ui_.choice(row(0), tr("Cutscenes"), films, trList({"Off", "On", "On + intro"}))) {
        settings_.cutscenes = films > 0;
        settings_.introOnStartup = films == 2;
    }
    ui_.slider(row(1), tr("Music volume"), settings_.musicVolume);
    settingRow(ui_, settings_, row(2), &Settings::musicShuffle);
    ui_.slider(row(3), tr("Sound volume"), settings_.soundVolume);
}

// The data folder, and that of settings and saves. Returns where they end.
float Menu::folderRows(float y) {
    const SDL_FRect place = onOptions(121, 0, 398, 22);
    const float unitX = onOptions(0, 0, 1, 1).w, unitY = onOptions(0, 0, 1, 1).h;
    const float s = ui_.labelScale, t = bodyScale_, buttonWidth = 150 * unitX;
    // Draws a label with its path below and moves y past both. The step is at least 30 units but
    // grows with the text, so large letters don't overlap what follows.
    const auto folder = [&](const char* label, const std::string& path) {
        ui_.text(tr(label), place.x, y, theme::kText, s);
        ui_.text(ui_.ellipsize(path, place.w, t), place.x, y + ui_.textHeight(s) + 4 * t, theme::kDim, t);
        y += std::max(30 * unitY, ui_.textHeight(s) + ui_.textHeight(t) + 8 * t);
    };
    folder("Game data folder", dataDir_);
    if (ui_.button({place.x, y, buttonWidth, place.h}, tr("Change..."))) open(MenuPage::DataDir);
    // The message begins 10 units right of the button, which is 150 wide, and its 238 units reach
    // the block's right edge: 160 + 238 = 398.
    if (!pageMessage.empty())
        ui_.text(ui_.ellipsize(pageMessage, 238 * unitX, t), place.x + 160 * unitX, y + 5 * unitY,
                 theme::kBad, t);
    y += 30 * unitY;
    const std::string own = prefPath();
    folder("Settings and saves:", own);
    const char* label = tr("Open data folder");
    if (ui_.button({place.x, y, buttonWidth, place.h}, label, ButtonStyle::Normal, !own.empty()))
        openUserDataFolder();
    // The lower edge of the last button, from which pageOptions works out how far the tab scrolls.
    return y + place.h;
}

} // namespace vyr::platform
