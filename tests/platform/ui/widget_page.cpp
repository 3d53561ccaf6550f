/*
 * Draws one menu-like page anew on each call, laid out from the window size, while the struct's
 * fields carry choices and scroll offsets from call to call. Positions run down from title and
 * tabs into two columns, a scroll of options beside a mission list with its briefing. The buttons
 * hang from the bottom edge, and the columns end above them.
 */
#include "platform/ui/widget_page.h"

#include <cmath>
#include <format>
#include <string>
#include <vector>

namespace vyr::test {

using namespace platform;

void WidgetPage::draw(Ui& ui, int w, int h) {
    ui.labelScale = Ui::labelScaleFor(w, h);
    ui.bodyScale = Ui::bodyScaleFor(w, h);
    const float s = ui.labelScale, b = ui.bodyScale;
    const auto width = static_cast<float>(w), height = static_cast<float>(h);
    const float margin = 16 * s, gap = 8 * s, rowH = 26 * s;
    // Two columns and three margins fill the width: at scale 1 and 640 wide, columnW is (640 - 48)
    // / 2 = 296, right is 328, and the right column ends at 624.
    const float columnW = std::floor((width - 3 * margin) / 2);
    const float right = 2 * margin + columnW;

    ui.gradient({0, 0, width, height}, 0xff1c2834, 0xff0a1018);
    ui.panel({margin / 2, margin / 2, width - margin, height - margin}, 0xe0141c26);
    ui.bold = true;
    ui.text("Every widget", width / 2, margin, theme::kTitle, 1.5f * s, Align::Centre);
    ui.bold = false;

    float y = margin + 30 * s;
    const std::vector<std::string> tabs{"Game", "Graphics", "Sound", "Sehr lange Überschrift", "Графика"};
    const float tabW = (width - 2 * margin - 4 * gap) / 5;
    for (int i = 0; i < 5; ++i) {
        const SDL_FRect place{margin + static_cast<float>(i) * (tabW + gap), y, tabW, rowH};
        const auto style = i == tab ? ButtonStyle::Emphasised : ButtonStyle::Quiet;
        // The style was picked before this call, so a pressed tab is emphasised from the next draw
        // on.
        if (ui.button(place, tabs[static_cast<std::size_t>(i)], style, true, 0.85f)) tab = i;
    }
    y += rowH + gap;

    const float viewH = height - y - margin - rowH - gap;
    const SDL_FRect view{margin, y, columnW - 12 * s, viewH};
    // The 14 must match the number of row() calls before endScroll, or the content height no
    // longer fits the rows.
    const float top = ui.beginScroll(view, optionsOffset, 14 * (rowH + gap / 2), 6 * s);
    int line = 0;
    const auto row = [&] {
        return SDL_FRect{view.x, top + static_cast<float>(line++) * (rowH + gap / 2), view.w, rowH};
    };
    ui.toggle(row(), "Fullscreen", on);
    ui.toggle(row(), "Production queue", off);
    ui.toggleNote = "needs a pack";
    ui.toggle(row(), "3D models", off);
    ui.toggle(row(), "A label that is much too long for the room that this row can give it, so it is cut",
              on);
    ui.slider(row(), "Music volume", volume);
    ui.slider(row(), "Game speed (20 ticks/s)", speed, 0, 100, std::format("{} ticks/s", speed));
    ui.choice(row(), "Your house", house, {"Velantis", "Morvaskar", "Ilvar"});
    ui.choice(row(), "A choice with quite a long label", house,
              {"first", "a value with a long text of its own", "third"});
    // Kept in a variable because each row() call takes the next line, and the choice and its note
    // have to share one.
    const SDL_FRect noted = row();
    ui.choice(noted, "VSync", house, {"On", "Off", "Adaptive"});
    ui.rowNote(noted, "VSync", "60 Hz");
    for (int i = 0; i < 5; ++i) ui.toggle(row(), std::format("Row {}", i + 1), off);
    ui.endScroll();

    // Every third mission has an empty second text: mission 5 says 25 min, mission 6 nothing. The
    // fourth alone has false as its last field.
    std::vector<ListRow> missions;
    for (int i = 1; i <= 30; ++i)
        missions.push_back(
            {std::format("Mission {} with a name", i), i % 3 ? std::format("{} min", 5 * i) : "", i != 4});
    const float listH = std::floor(viewH * 0.6f);
    ui.list({right, y, columnW, listH}, missions, mission, missionsOffset);
    ui.wrapped(
        "The briefing is set in body text. It wraps at the edge of its column, keeps the paragraphs that the "
        "text has,\n\nand shows é, ß, ñ and кириллица like any other letter. AVAST, To, LT: kerned pairs.",
        {right, y + listH + gap, columnW, viewH - listH - gap}, theme::kText, b);

    const float buttonY = height - margin - rowH, buttonW = (columnW - 2 * gap) / 3;
    ui.button({margin, buttonY, buttonW, rowH}, "Back");
    ui.button({margin + buttonW + gap, buttonY, buttonW, rowH}, "Delete", ButtonStyle::Quiet);
    ui.button({margin + 2 * (buttonW + gap), buttonY, buttonW, rowH}, "Not now", ButtonStyle::Normal, false);
    ui.button({right + columnW - 1.5f * buttonW, buttonY, 1.5f * buttonW, rowH}, "Start mission",
              ButtonStyle::Emphasised);
    // Starts false on each draw, so hotspot has to run before the fill that reads it.
    bool lit = false;
    const SDL_FRect spot{right, buttonY, rowH, rowH};
    ui.hotspot(spot, &lit);
    ui.fill({spot.x + 4, spot.y + 4, spot.w - 8, spot.h - 8}, lit ? theme::kAccent : theme::kEdge);
}

} // namespace vyr::test
