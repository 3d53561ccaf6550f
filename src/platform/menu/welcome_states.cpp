// The welcome page by name, in a state made up for pictures: those need no network, no pack and no films.
#include "platform/menu/welcome_page.h"
#include "platform/options/option_rows.h"
#include "platform/sound/movies.h"

#include <string_view>

namespace vyr::platform {

bool WelcomePage::openByName(const std::string& wanted) {
    constexpr std::string_view kSecondStep = "-step2", kCutscenes = "welcome-cutscenes-";
    std::string_view name = wanted;
    step_ = name.ends_with(kSecondStep);
    if (step_ == 1) name.remove_suffix(kSecondStep.size());

    if (name.starts_with(kCutscenes)) {
        const std::string_view state = name.substr(kCutscenes.size());
        const int films = static_cast<int>(Movies::gallery().size());
        if (state != "none" && state != "some" && state != "all") return false;
        madeUpFilms_ = state == "none" ? 0 : state == "some" ? films / 3 : films;
        name = "welcome";
    }
    if (!menu_.downloads_->pretend(name)) return false;
    wished_ = name == "welcome-downloading" ? static_cast<int>(Settings::GraphicsPreset::ThreeD) : -1;
    if (name != "welcome-live") menu_.settings_.applyPreset(Settings::GraphicsPreset::Enhanced);
    if (name.starts_with("welcome-graphics")) {
        overrideRedesignArtPackInstalled(0);
        return menu_.openGraphics(name.ends_with("custom") ? "custom" : "enhanced");
    }
    menu_.open(MenuPage::Welcome);
    return true;
}

} // namespace vyr::platform
