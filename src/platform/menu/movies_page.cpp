/*
 * Draws a page of films anew in every frame and starts the chosen one. Movies::gallery() supplies
 * the entries, and frame() builds one list row for each in the same order, so a row's index is
 * also the film's index. A row is enabled only when its film was found, and both the Play button
 * and the start of playback depend on that. Selection and scroll position are members, so they
 * carry over between frames.
 */
#include "platform/menu/movies_page.h"

#include "formats/data/names.h"
#include "platform/sound/movies.h"
#include "platform/ui/stage.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>
#include <vector>

namespace vyr::platform {

using render::tr;
using render::trf;

namespace {

// Names with the briefing prefix get a title composed of the house and the mission number; other
// films show their own title, translated.
std::string titleOf(const Movies::Entry& movie) {
    if (!movie.name.starts_with(formats::names::kBriefingFilm)) return tr(movie.title.c_str());
    const std::string format =
        std::string(formats::names::kHouses[static_cast<std::size_t>(movie.house)]) + " mission %d";
    // The name's last character is the mission digit: '3' - '0' gives 3. Only one digit is read.
    return trf(format.c_str(), movie.name.back() - '0');
}

} // namespace

bool MoviesPage::frame(Ui& ui, Movies* movies) {
    constexpr Colour kNoAccent = 0x0050b8f0;
    const UiStage stage = UiStage::fit(ui.renderer, true);
    const float s = stage.scale, body = ui.bodyScale;
    const auto place = [&](float x, float y, float w, float h) {
        return SDL_FRect{stage.x + x * s, stage.y + y * s, w * s, h * s};
    };

    const SDL_FRect title = place(24, 16, 0, 0);
    const float titleScale = std::round(1.5f * ui.labelScale);
    const float titleWidth = ui.text(tr("Movies"), title.x, title.y, theme::kTitle, titleScale);
    ui.gradient({title.x, title.y + ui.textHeight(titleScale) + 4 * body, titleWidth + 40 * body, 2 * body},
                theme::kAccent, kNoAccent);

    const std::vector<Movies::Entry>& all = Movies::gallery();
    std::vector<ListRow> rows;
    for (const Movies::Entry& movie : all) {
        // Without a Movies object every row is disabled, which also keeps the play() call below
        // from reaching a null pointer.
        const bool found = movies && movies->available(movie.name, movie.house);
        rows.push_back({titleOf(movie), found ? "" : tr("not found"), found});
    }
    const bool activated = ui.list(place(20, 60, 360, 296), rows, row_, scroll_) >= 0;
    row_ = std::clamp(row_, 0, static_cast<int>(rows.size()) - 1);

    const SDL_FRect panel = place(392, 60, 228, 296);
    ui.panel(panel, theme::kPanel);
    const float left = panel.x + 12 * s, top = panel.y + 12 * s;
    const auto found = static_cast<int>(std::ranges::count(rows, true, &ListRow::enabled));
    ui.text(trf("%d of %d movies found", found, static_cast<int>(rows.size())), left, top, theme::kTitle,
            body);
    std::string where = tr("The VQA files are looked up in:");
    if (movies)
        for (const std::string& folder : movies->searchFolders())
            where += "\n" + ui.foldPath(folder, panel.w - 24 * s, body);
    where += "\n\n" + std::string(tr("The data-folder page can add a Fenwright cutscene installer (.exe)."));
    const float whereTop = top + ui.textHeight(body) + 10 * body;
    ui.wrapped(where, {left, whereTop, panel.w - 24 * s, panel.y + panel.h - 10 * s - whereTop}, theme::kDim,
               body);

    // The plain | evaluates both sides, so the back flag is cleared even in the frame where the
    // button is pressed.
    const bool leaves = ui.button(place(20, 366, 96, 22), tr("Back")) | std::exchange(ui.back, false);
    const auto selected = static_cast<std::size_t>(row_);
    const bool plays =
        ui.button(place(476, 366, 144, 22), tr("Play"), ButtonStyle::Emphasised, rows[selected].enabled);
    if ((plays || activated) && rows[selected].enabled)
        movies->play(all[selected].name, all[selected].house, true);
    return !leaves;
}

} // namespace vyr::platform
