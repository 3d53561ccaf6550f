// The options of a running game: four tabs of rows that change the settings at once.
#include "platform/options/option_rows.h"
#include "platform/session/session.h"
#include "platform/ui/option_clips.h"
#include "render/text/translate.h"

#include <algorithm>

namespace vyr::platform {

using render::tr;

void Session::drawPauseOptions(Ui& ui) {
    const auto w = static_cast<float>(outputWidth), h = static_cast<float>(outputHeight);
    const float b = pageScale(), s = ui.labelScale;
    const float rowHeight = 34 * b, pitch = rowHeight + 6 * b;
    const float width = std::min(w - 20, 880 * b), height = std::min(h - 20, 1086 * b);
    const SDL_FRect panel = pausePanel(ui, width, height);
    // A phone has no room for a title. Elsewhere the rows stay in their places when its panels are tried out.
    const bool small = phoneLayout && h < 480 * b;
    const float head = small ? 8 * b : 70 * b;
    if (!small)
        ui.text(tr("Options"), panel.x + width / 2, panel.y + 18 * b, render::rgba(255, 214, 140), s + 1,
                Align::Centre);

    const float tabWidth = (width - 64 * b) / 4;
    const int clicked = optionsTabStrip(ui, pause_.optionsTab, [&](int i) {
        return SDL_FRect{panel.x + 20 * b + static_cast<float>(i) * (tabWidth + 6 * b), panel.y + head,
                         tabWidth, 34 * b};
    });
    if (clicked >= 0 && clicked != pause_.optionsTab) {
        pause_.optionsTab = clicked;
        OptionClips::release();
        pause_.optionsScroll = 0;
        ui.focus = clicked;
        ui.focusHold = 2;
    }

    const int tab = std::clamp(pause_.optionsTab, 0, 3);
    const SDL_FRect view{panel.x + 14 * b, panel.y + head + 50 * b, width - 34 * b,
                         height - head - (small ? 106 : 130) * b};
    const float content = static_cast<float>(pause_.optionsRows) * pitch + 2 * b;
    const float top = ui.beginScroll(view, pause_.optionsScroll, content, std::max(5 * b, 4.0f)) + 4 * b;
    pause_.optionsRows = 0; // follow from what is chosen
    const RowAt row = [&](int i) {
        pause_.optionsRows = std::max(pause_.optionsRows, i + 1);
        return SDL_FRect{panel.x + 20 * b, top + static_cast<float>(i) * pitch, width - 46 * b, rowHeight};
    };
    if (tab == 0) {
        // All players of a network game share its speed; the player's own is for other games.
        const int own = settings_.gameSpeed;
        if (data->start.mp) settings_.gameSpeed = data->start.mp->gameSpeed;
        const int next = generalGameRows(ui, settings_, row);
        if (data->start.mp) settings_.gameSpeed = own;
        ui.slider(row(next), tr("Music volume"), settings_.musicVolume);
        ui.slider(row(next + 1), tr("Sound volume"), settings_.soundVolume);
        settingRow(ui, settings_, row(next + 2), &Settings::musicShuffle);
    } else if (tab == 1) {
        controlsOptionRows(ui, settings_, row);
    } else if (tab == 2) {
        rulesOptionRows(ui, settings_, row);
    } else {
        inGameGraphicsRows(ui, settings_, row);
    }
    ui.endScroll();

    SDL_FRect back{panel.x + width / 2 - 100 * b, panel.y + height - (small ? 48 : 64) * b, 200 * b, 40 * b};
    if (tab == 3 && !originalLook()) { // beside the button that leads to the battlefield
        const char* label = tr("Adjust on the battlefield");
        const float adjust = std::min(std::max(28 * b + ui.textWidth(label, s), 200 * b), width - 258 * b);
        back.x = panel.x + width / 2 - (210 * b + adjust) / 2 + 10 * b + adjust;
        if (ui.button({back.x - 10 * b - adjust, back.y, adjust, back.h}, label)) return openLiveAdjust();
    }
    if (!ui.button(back, tr("Back"), ButtonStyle::Emphasised) && !ui.back) return;
    ui.back = false;
    pause_.options = false;
    OptionClips::release();
    ui.focus = 1;
    ui.focusHold = 2;
}

} // namespace vyr::platform
