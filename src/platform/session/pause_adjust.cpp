// The picture tuned with the battlefield in view: one panel along its bottom edge.
#include "platform/options/option_rows.h"
#include "platform/session/session.h"
#include "render/text/translate.h"
#include "render3d/core/gpu.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <numeric>
#include <span>

namespace vyr::platform {

using render::tr;

namespace {

// Only values above 0 get a sign added: 7 gives "+7", 0 stays "0", and -7 keeps the minus that
// to_string writes.
std::string withSign(int value) {
    return (value > 0 ? "+" : "") + std::to_string(value);
}

} // namespace

// The order of the six values must be that of the std::tie in setPicture. Two values of one type
// swapped in just one of the places would still compile, and Reset would mix up the settings.
Session::Picture Session::picture() const {
    return {settings_.brightness, settings_.contrast,     settings_.gamma,
            settings_.saturation, settings_.naturalGrade, settings_.effectsIntensity};
}

void Session::setPicture(const Picture& picture) {
    std::tie(settings_.brightness, settings_.contrast, settings_.gamma, settings_.saturation,
             settings_.naturalGrade, settings_.effectsIntensity) = picture;
}

// Sets options as well as adjust, because drawPauseMenu shows this panel only when both are on.
// Closing clears adjust alone and so lands on the options page. The picture is kept here as the
// state that Reset goes back to.
void Session::openLiveAdjust() {
    if (originalLook()) return;
    pause_.options = pause_.adjust = pause_.fresh = true;
    pause_.pictureBefore = picture();
}

void Session::drawLiveAdjust(Ui& ui) {
    const auto close = [&] {
        pause_.adjust = false;
        ui.focus = 0;
        ui.focusHold = 2;
    };
    // When the look has become the original one with the panel still open, it closes before
    // anything is drawn.
    if (originalLook()) return close();

    // Cells of one line, or of up to three where the battlefield is narrow.
    const float k = pageScale(), rowHeight = 34 * k, gap = 8 * k, pad = 10 * k;
    // These counts must match the widgets taken from the cells below: four sliders or none, then
    // the effects row, with the colour grade before it in the 3D look only.
    const int sliders = render3d::gpuHdrOk() ? 4 : 0, choices = look_ == Settings::k3dLook ? 2 : 1;
    const SDL_FRect area = phoneLayout ? phone.safeRect
                                       : SDL_FRect{0, 0, static_cast<float>(std::max(fieldWidth, 64)),
                                                   static_cast<float>(outputHeight)};
    const float areaW = area.w;
    const float room = areaW - 2 * pad - 16 * k;
    const auto total = [&](int a, int b) {
        return static_cast<float>(a) * 400 * k + static_cast<float>(b) * 230 * k;
    };
    // The width of everything in one line: two buttons of 110, the sliders and choices, and the
    // gaps between them. At k = 1 with four sliders and two choices this is 220 + 2060 + 56 = 2336
    // pixels.
    const float needed =
        220 * k + total(sliders, choices) + 8 * k * static_cast<float>(sliders + choices + 1);
    std::vector<std::vector<float>> lines;
    std::vector<float> last(static_cast<std::size_t>(choices), 230 * k);
    last.insert(last.end(), 2, 110 * k);
    if (needed <= room) {
        last.insert(last.begin(), static_cast<std::size_t>(sliders), 400 * k);
    } else if (sliders > 0) {
        // At k = 1 four sliders need 4 * 400 + 3 * 8 = 1624 pixels for one line; with less room
        // they stand two by two.
        if (4 * 400 * k + 3 * 8 * k > room)
            lines = {{1, 1}, {1, 1}};
        else
            lines = {{1, 1, 1, 1}};
    }
    // Choices whose words would not fit beside the buttons get a line of their own.
    const float s = ui.labelScale, share = room / std::accumulate(last.begin(), last.end(), 0.0f);
    const float words = ui.textWidth(tr("Effects intensity"), s) + ui.textWidth(tr("Cinematic"), s) + 80 * s;
    if (needed > room && 230 * k * share < words) {
        lines.push_back(std::vector<float>(static_cast<std::size_t>(choices), 1));
        last = {1, 1};
    }
    lines.push_back(last);

    const auto count = static_cast<float>(lines.size());
    const float height = count * rowHeight + (count - 1) * gap + 2 * pad;
    const SDL_FRect panel{std::round(area.x + 8 * k), std::round(area.y + area.h - height - 8 * k),
                          std::round(areaW - 16 * k), std::round(height)};
    ui.panel(panel, render::rgba(30, 20, 13, 214));
    std::vector<SDL_FRect> cells;
    float y = panel.y + pad;
    for (const std::vector<float>& line : lines) {
        const float weights = std::accumulate(line.begin(), line.end(), 0.0f),
                    width = panel.w - 2 * pad - static_cast<float>(line.size() - 1) * gap;
        float x = panel.x + pad;
        for (const float weight : line) {
            // Weights count only relative to their line, so {1, 1} and {400, 400} come out the
            // same. Rounding down keeps a line from growing past the padding.
            cells.push_back({x, y, std::floor(weight * width / weights), rowHeight});
            x += cells.back().w + gap;
        }
        y += rowHeight + gap;
    }

    // Each widget takes the next cell, so they must be drawn in the order in which the lines were
    // filled: sliders, choices, Reset, Done. A widget without a cell would read past the end.
    auto cell = cells.begin();
    if (sliders > 0) {
        const auto slider = [&](const char* label, int& value) {
            ui.slider(*cell++, tr(label), value, -50, 50, withSign(value));
        };
        slider("Brightness", settings_.brightness);
        slider("Contrast", settings_.contrast);
        // Gamma is held in hundredths: 110 is shown as 1.10, and the slider runs from 0.80 to
        // 1.40.
        char gamma[16];
        std::snprintf(gamma, sizeof gamma, "%.2f", settings_.gamma / 100.0);
        ui.slider(*cell++, tr("Gamma"), settings_.gamma, 80, 140, gamma);
        slider("Saturation", settings_.saturation);
    }
    if (choices == 2) {
        int grade = settings_.naturalGrade;
        if (ui.choice(*cell++, tr("Colour grade"), grade, {tr("Vivid"), tr("Realistic")}))
            settings_.naturalGrade = grade == 1;
    }
    settingRow(ui, settings_, *cell++, &Settings::effectsIntensity, "Effects intensity");
    // Can be pressed only while something differs from the picture kept by openLiveAdjust.
    if (ui.button(*cell++, tr("Reset"), ButtonStyle::Normal, picture() != pause_.pictureBefore))
        setPicture(pause_.pictureBefore);
    // The sliders write straight into the settings, so Done and the back key both keep the
    // changes. The back flag is cleared lest another page act on it too.
    if (ui.button(*cell, tr("Done"), ButtonStyle::Emphasised) || std::exchange(ui.back, false)) close();
}

} // namespace vyr::platform
