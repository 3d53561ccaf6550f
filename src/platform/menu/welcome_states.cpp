// The welcome page by name, in a state made up for pictures: those need no network, no pack and no films.
#include "platform/menu/imports.h"
#include "platform/menu/welcome_page.h"
#include "platform/options/option_rows.h"
#include "platform/sound/movies.h"

#include <string_view>

namespace vyr::platform {

using render::trf;

// Takes the name apart from its end: "welcome-cutscenes-some-step2" gives step 1 and the state
// "some", and goes on as plain "welcome". An unknown name returns false, though step_ has been set
// by then.
bool WelcomePage::openByName(const std::string& wanted) {
    constexpr std::string_view kSecondStep = "-step2", kCutscenes = "welcome-cutscenes-";
    std::string_view name = wanted;
    step_ = name.ends_with(kSecondStep);
    if (step_ == 1) name.remove_suffix(kSecondStep.size());

    if (name.starts_with(kCutscenes)) {
        const std::string_view state = name.substr(kCutscenes.size());
        const int films = static_cast<int>(Movies::gallery().size());
        Imports& imports = *menu_.imports_;
        if (state == "none" || state == "importing")
            imports.madeUpCutscenes = 0;
        else if (state == "some")
            imports.madeUpCutscenes = films / 3;
        else if (state == "all" || state == "added")
            imports.madeUpCutscenes = films;
        else
            return false;
        // An import at 42%, with 18 of 43 files done and not being cancelled.
        if (state == "importing")
            imports.madeUp = {"Torvana_Fenwright_Edition_Cutscenes.exe", "", 0.42f, 18, 43, false};
        // trf turns the doubled percent sign into %s, which trs then fills with the folder's name.
        if (state == "added") imports.info = trs(trf("Added %d cutscene files to %%s", 43).c_str(), "Movies");
        name = "welcome";
    }
    if (!menu_.downloads_->pretend(name)) return false;
    wished_ = name == "welcome-downloading" ? static_cast<int>(Settings::GraphicsPreset::ThreeD) : -1;
    // Must come before insteadOf_ is read. With the older preset in there, fulfilWish() would take
    // the change for another choice and drop the wish.
    if (name != "welcome-live") menu_.settings_.applyPreset(Settings::GraphicsPreset::Enhanced);
    insteadOf_ = menu_.settings_.graphicsPreset;
    // These names lead to the graphics page instead of the welcome page.
    if (name.starts_with("welcome-graphics")) {
        overrideRedesignArtPackInstalled(0);
        return menu_.openGraphics(name.ends_with("custom") ? "custom" : "enhanced");
    }
    menu_.open(MenuPage::Welcome);
    return true;
}

} // namespace vyr::platform
