// Presets of the graphics, and every picture option.
#include "platform/menu/menu.h"

#include <utility>

namespace vyr::platform {

using render::tr;

MenuResult Menu::pageGraphics() {
    backdrop(backPicture_, 0.45f);
    title(tr("Options"), 24, 16);
    if (ui_.button(onStage(20, 366, 96, 22), tr("Back")) | std::exchange(ui_.back, false))
        open(MenuPage::Main);
    return {};
}

} // namespace vyr::platform
