// Until the pages are built: without game data, what is missing; with it, a skirmish at once.
#include "platform/menu/menu.h"

#include "platform/multiplayer/net_connect.h"
#include "render/text/translate.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cmath>

namespace vyr::platform {

using render::tr;

Menu::Menu(SDL_Window*, SDL_Renderer* renderer, Ui& ui, Settings& settings)
    : renderer_(renderer), ui_(ui), settings_(settings) {}
Menu::~Menu() = default;

void Menu::setData(const std::string& dataDir) {
    dataDir_ = dataDir;
}

void Menu::open(MenuPage wanted) {
    page = wanted;
    if (wanted != MenuPage::Load) pageMessage.clear();
}

bool Menu::openByName(const std::string& name) {
    if (name == "movies") {
        open(MenuPage::Movies);
        return true;
    }
    open(name.starts_with("datadir") ? MenuPage::DataDir : MenuPage::Main);
    return name.empty() || name == "main" || name.starts_with("datadir");
}

void Menu::showNotice(const std::string& text) {
    SDL_Log("Notice: %s", text.c_str());
    notice_ = text;
}

std::unique_ptr<NetConnect> Menu::takeNet() {
    return nullptr;
}

MenuResult Menu::frame() {
    MenuResult result;
    ui_.beginFrame();
    const bool modern = std::exchange(ui_.modernText, true);

    int w = 0, h = 0;
    SDL_GetCurrentRenderOutputSize(renderer_, &w, &h);
    const auto width = static_cast<float>(w), height = static_cast<float>(h);
    const float s = std::max(1.0f, std::floor(std::min(width / 640, height / 400)));
    ui_.gradient({0, 0, width, height}, 0xff0a121a, 0xff000000);
    if (page == MenuPage::Movies) {
        ui_.labelScale = Ui::labelScaleFor(w, h);
        ui_.bodyScale = Ui::bodyScaleFor(w, h);
        if (!moviesPage_.frame(ui_, movies_)) open(MenuPage::Main);
        ui_.endFrame();
        ui_.modernText = modern;
        return result;
    }
    float y = 0.06f * height;
    const auto line = [&](std::string_view text, Colour colour, float scale) {
        ui_.text(ui_.ellipsize(text, width - 40, scale), width / 2, y, colour, scale, Align::Centre);
        y += ui_.textHeight(scale) + 6 * s;
    };
    line("TORVANA", theme::kTitle, 4 * s);
    y += 12 * s;
    if (dataDir_.empty()) {
        line(tr("This native rebuild plays with the data files of your own copy of Torvana."), theme::kText,
             s);
        line(tr("Choose the game's \"Torvana\" folder (or its \"data\" folder),"), theme::kText, s);
        line(tr("or the Fenwright Edition installer (.exe): it is unpacked once."), theme::kText, s);
        if (!lookedIn.empty()) line(tr("Looked in:"), theme::kDim, s);
        for (std::size_t i = 0; i < std::min<std::size_t>(lookedIn.size(), 5); ++i)
            line(lookedIn[i], theme::kDim, s);
    } else if (!skirmishOffered_) {
        skirmishOffered_ = true;
        result.action = MenuResult::Action::StartGame;
        result.start.map = settings_.skirmishMap + ".MAP";
        result.start.skirmish = true;
    }
    for (const std::string& text : {pageMessage, notice_})
        if (!text.empty()) line(text, theme::kBad, s);
    if (ui_.back) result.action = MenuResult::Action::Quit;

    ui_.endFrame();
    ui_.modernText = modern;
    return result;
}

} // namespace vyr::platform
