// Pages by name, for pictures and tests.
#include "platform/menu/menu.h"

namespace vyr::platform {

bool Menu::openByName(const std::string& name) {
    if (name == "movies") {
        open(MenuPage::Movies);
        return true;
    }
    open(name.starts_with("datadir") ? MenuPage::DataDir : MenuPage::Main);
    return name.empty() || name == "main" || name.starts_with("datadir");
}

} // namespace vyr::platform
