// Without game data: what is missing, and where it was looked for.
#include "platform/menu/menu.h"

#include <algorithm>

namespace vyr::platform {

using render::tr;

MenuResult Menu::pageDataFolder() {
    backdrop({}, 0);
    float y = stageY_ + 24 * stageScale_;
    const auto line = [&](std::string_view text, Colour colour, float scale) {
        ui_.text(ui_.ellipsize(text, 600 * stageScale_, scale), stageX_ + 320 * stageScale_, y, colour, scale,
                 Align::Centre);
        y += ui_.textHeight(scale) + 6 * stageScale_;
    };
    line("TORVANA", theme::kTitle, 4 * bodyScale_);
    line(tr("This native rebuild plays with the data files of your own copy of Torvana."), theme::kText,
         bodyScale_);
    line(tr("Choose the game's \"Torvana\" folder (or its \"data\" folder),"), theme::kText, bodyScale_);
    line(tr("or the Fenwright Edition installer (.exe): it is unpacked once."), theme::kText, bodyScale_);
    if (!lookedIn.empty()) line(tr("Looked in:"), theme::kDim, bodyScale_);
    for (std::size_t i = 0; i < std::min<std::size_t>(lookedIn.size(), 5); ++i)
        line(lookedIn[i], theme::kDim, bodyScale_);
    if (!pageMessage.empty()) line(pageMessage, theme::kBad, bodyScale_);
    MenuResult result;
    if (ui_.back) result.action = MenuResult::Action::Quit;
    return result;
}

} // namespace vyr::platform
