// The main page: the way to everything.
#include "formats/data/names.h"
#include "platform/downloads/version.h"
#include "platform/menu/menu.h"
#include "platform/sound/movies.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <string>
#include <utility>

namespace vyr::platform {

using render::tr;

namespace {

// The order matters: the desktop shows the entries as they stand, kPhoneOrder refers to them by
// index, and entry() treats index 0 as the campaign.
constexpr struct {
    const char* label;
    MenuPage opens; // Main: leaves the program
} kEntries[]{
    {"Campaign", MenuPage::Difficulty}, {"Select mission", MenuPage::Missions},
    {"Skirmish", MenuPage::Skirmish},   {"Multiplayer", MenuPage::Multiplayer},
    {"Community", MenuPage::Community}, {"Load game", MenuPage::Load},
    {"Options", MenuPage::Options},     {"Movies", MenuPage::Movies},
    {"Quit", MenuPage::Main},
};
constexpr int kEntryCount = static_cast<int>(std::size(kEntries));
// Each index has to occur once. A new entry must be added here too, as a missing number would be 0
// and show the campaign twice.
constexpr int kPhoneOrder[kEntryCount]{0, 2, 3, 1, 4, 5, 6, 7, 8}; // row by row

} // namespace

MenuResult Menu::pageMain() {
    backdrop(titlePicture_, 0);
    MenuResult result;
    // Draws one button and acts on it. Choosing Quit sets the action in result, other entries
    // change the page.
    const auto entry = [&](int index, const SDL_FRect& rect) {
        const auto& [label, opens] = kEntries[index];
        // Community can be chosen only when the catalog holds custom missions.
        const bool enabled = opens != MenuPage::Community || !catalog_.customMissions.empty();
        const ButtonStyle style = index == 0 ? ButtonStyle::Emphasised : ButtonStyle::Normal;
        const bool quits = opens == MenuPage::Main; // who clicks a film away may find it under the pointer
        if (!ui_.button(rect, tr(label), style, enabled, 1, quits ? "program" : "")) return;
        if (quits) {
            result.action = MenuResult::Action::Quit;
            return;
        }
        communityTab_ = 0;
        // On a phone the campaign skips the difficulty page and starts with the intro, if there
        // are movies.
        if (index == 0 && phoneUi()) { // the campaign's own pages ask the rest
            open(MenuPage::Campaign);
            if (movies_) movies_->play(formats::names::kIntro[1], 0, false);
            return;
        }
        open(opens);
    };
    const std::string version = std::string("Corvane v") + appVersion();
    // Draws a shadow and then the text over it, both ending at right. Returns the text's upper
    // edge, so that another line can be set above it.
    const auto versionAt = [&](float right, float bottom, float scale, float shadow) {
        const float y = bottom - ui_.textHeight(scale);
        ui_.text(version, right + shadow, y + shadow, 0x96000000, scale, Align::Right);
        ui_.text(version, right, y, 0xe6b4d7eb, scale, Align::Right);
        return y;
    };

    if (phoneUi()) { // two columns of large buttons, or three where five rows would cover the title
        const auto [w, h] = drawingSize();
        const SDL_FRect safe = safeArea();
        const float pad = std::round(10 * dp()), margin = std::round(8 * dp()),
                    versionScale = std::max(1.0f, std::round(1.25f * dp()));
        // The lowest edge the buttons may reach, which keeps them clear of the version text.
        const float end = safe.y + safe.h - margin - ui_.textHeight(versionScale) - pad;
        const float title = 0.3f * h, tall = std::round(52 * dp());
        // With h 400 and dp() 1 five rows would need 120 + 5 * 52 + 4 * 10 = 420, too much, so
        // there are three columns. The division rounds up: nine entries make 8 / 3 + 1 = 3 rows,
        // or 8 / 2 + 1 = 5 in two columns.
        const int columns = title + 5 * tall + 4 * pad > end ? 3 : 2, rows = (kEntryCount - 1) / columns + 1;
        const auto across = static_cast<float>(columns), down = static_cast<float>(rows);
        // Buttons become lower than 52 dp if the rows would not fit between the safe area's top
        // and end.
        const float buttonHeight = std::min(tall, std::floor((end - safe.y) / down - pad)),
                    pitch = buttonHeight + pad, height = down * pitch - pad;
        // The widest button that leaves a pad on both sides and between the columns. A safe width
        // of 640 with three columns and a pad of 10 gives (640 - 40) / 3 = 200.
        const float clearOfNotch = (safe.w - (across + 1) * pad) / across;
        const float buttonWidth = std::round(std::min({300 * dp(), 0.3f * w, clearOfNotch}));
        const float width = across * (buttonWidth + pad) - pad;
        const float x = std::round(safe.x + (safe.w - width) / 2);
        // The block stands 24 dp above the lower edge, but not higher than the title's space. The
        // outer min has the last word, so the version stays readable even if the title is partly
        // covered.
        const float y = std::round(std::min(std::max(h - height - 24 * dp(), title), end - height));
        ui_.fill({x - pad, y - pad, width + 2 * pad, height + 2 * pad}, 0x8c000000);
        for (int i = 0; i < kEntryCount; ++i)
            entry(kPhoneOrder[i], {x + static_cast<float>(i % columns) * (buttonWidth + pad),
                                   y + static_cast<float>(i / columns) * pitch, buttonWidth, buttonHeight});
        versionAt(safe.x + safe.w - margin, safe.y + safe.h - margin, versionScale, 1);
    } else {
        constexpr float kTop = 169, kStep = 16.25f;
        ui_.fill(onStage(232, kTop - 2, 175, kEntryCount * kStep + 4.75f), 0x78000000);
        const float labelScale = ui_.labelScale;
        // Enlarges the labels with the stage, rounded down to quarters: stageScale_ 2 gives 7.42,
        // floored to 7, so 1.75. It never falls below the current scale, which is put back at the
        // end.
        ui_.labelScale = std::max(labelScale, std::floor(4 * 11.6f * stageScale_ / 12.5f) / 4);
        for (int i = 0; i < kEntryCount; ++i)
            entry(i, onStage(240, kTop + kStep * static_cast<float>(i), 158, 14.5f));
        // An empty rectangle, used only to turn the corner's stage position into pixels.
        const SDL_FRect corner = onStage(632, 388, 0, 0);
        const float top =
            versionAt(corner.x, corner.y, 2.1f * bodyScale_, std::max(1.0f, std::round(0.5f * stageScale_)));
        ui_.text(tr("native rebuild"), corner.x, top - ui_.textHeight(bodyScale_), 0xa096b4c8, bodyScale_,
                 Align::Right);
        ui_.labelScale = labelScale;
    }
    // There is no page behind this one, so going back leaves the program.
    if (std::exchange(ui_.back, false)) result.action = MenuResult::Action::Quit;
    return result;
}

} // namespace vyr::platform
