// A battle against computer players: the map, the opponents and the rules.
#include "formats/data/files.h"
#include "formats/data/map_file.h"
#include "platform/data/game_data.h"
#include "platform/menu/menu.h"
#include "platform/multiplayer/game_rules.h"
#include "platform/options/option_rows.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <exception>
#include <utility>

namespace vyr::platform {

using render::tr;
using render::trf;

namespace {

// The choices for the starting credits. A stored sum that is not among them is moved to the
// nearest.
constexpr std::array kCredits{1000, 2500, 3000, 3500, 4000,  4500,  5000,
                              5500, 6000, 6500, 7000, 10000, 15000, 20000};
constexpr std::array kUnits{0, 3, 5, 10};
constexpr std::array kColours{0, 1, 2, 3, 5, 6}; // the fourth is too close to the sand

// The texts "1" up to last, so index 0 stands for 1. Callers subtract one before the choice and
// add it again after.
std::vector<std::string> numbers(int last) {
    std::vector<std::string> texts;
    for (int i = 1; i <= last; ++i) texts.push_back(std::to_string(i));
    return texts;
}

// The index of the entry closest to the value. On a tie the earlier one wins: 1750 is 750 away
// from both 1000 and 2500 and gives 1000.
template<std::size_t kCount> int nearest(const std::array<int, kCount>& values, int value) {
    return static_cast<int>(
        std::ranges::min_element(values, {}, [&](int entry) { return std::abs(entry - value); }) -
        values.begin());
}

// Where the page's parts lie, in pixels.
struct Layout {
    SDL_FRect list, preview, back, start;
    SDL_FRect rows; // the first option row
    int columns;
    float stepX, stepY;

    // Fills line by line: with two columns, row 3 is the right one of the second line. With one
    // column i % columns is 0, so stepX has no effect.
    SDL_FRect row(int i) const {
        return {rows.x + stepX * static_cast<float>(i % columns),
                rows.y + stepY * static_cast<float>(i / columns), rows.w, rows.h};
    }
};

} // namespace

// Draws the page and takes its input in one pass. The order matters: the list may change the map,
// the preview and the number of opponents follow from it, and Start reads the settings that the
// rows have just put in range.
MenuResult Menu::pageSkirmish() {
    backdrop(multiplayerPicture_, 0);
    // Places on the stage; a phone replaces them below. The 13 rows end at 125 + 12 * 18.2 + 17 =
    // 360.4, just above the buttons at 367.
    Layout at{onStage(28, 56, 282, 296),
              onStage(326, 56, 286, 60),
              onStage(84, 367, 82, 22),
              onStage(470, 367, 82, 22),
              onStage(326, 125, 286, 17),
              1,
              0,
              18.2f * stageScale_};
    SDL_FRect rowsView{};
    if (phoneUi()) {
        const auto [w, h] = drawingSize();
        const float margin = std::round(14 * dp()), gap = std::round(6 * dp()),
                    height = std::round(48 * dp()), width = std::round(150 * dp());
        const float scale = std::round(1.3f * ui_.labelScale);
        ui_.text(tr("Skirmish"), margin, margin, theme::kTitle, scale);
        const float top = margin + ui_.textHeight(scale) + gap, bottom = h - margin - height;
        at.back = {margin, bottom, width, height};
        at.start = {w - margin - width, bottom, width, height};
        at.list = {margin, top, std::round(0.36f * w), bottom - 2 * gap - top};
        // Eight heights are kept free at the bottom: seven lines for 13 rows in two columns, and
        // one for the buttons.
        const float x = at.list.x + at.list.w + 2 * gap, rowsTop = h - margin - 8 * height - 8 * gap;
        // At least 84 dp, or a low screen would leave no picture; the rows then scroll in what
        // remains.
        at.preview = {x, top, w - margin - x, std::max(rowsTop - gap - top, 84 * dp())};
        at.stepY = height + gap;
        // Where the rows have no room below the preview they can be scrolled.
        const float viewTop = at.preview.y + at.preview.h + gap;
        rowsView = {x, viewTop, w - margin - x, bottom - gap - viewTop};
        // Two columns with a gap between them, and two more gaps left free at the right. A single
        // column leaves the same two gaps.
        const float half = (rowsView.w - 3 * gap) / 2;
        at.columns = half < 260 * dp() ? 1 : 2; // labels and values are not to be cut
        at.rows = {x, viewTop, at.columns == 2 ? half : rowsView.w - 2 * gap, height};
        at.stepX = at.rows.w + gap;
    } else {
        title(tr("Skirmish"), 30, 22);
    }

    // In the catalog's order, so the selected index holds for both lists.
    std::vector<ListRow> maps;
    for (const SkirmishMap& map : catalog_.skirmishMaps) {
        const MpMap shown = mpMapOf(map);
        maps.push_back({shown.title, shown.detail});
    }
    // A reference, so the list writes the player's choice straight into the menu's state.
    int& selected = selected_[std::to_underlying(List::Skirmish)];
    ui_.list(at.list, maps, selected, listScroll_);
    // After the list, so that the picture already belongs to the map chosen in this frame.
    refreshPreview();
    // Null for an empty catalog or an index outside it. Start is then disabled and the opponents
    // keep their full range.
    const SkirmishMap* map = selected >= 0 && selected < std::ssize(catalog_.skirmishMaps)
                                 ? &catalog_.skirmishMaps[selected]
                                 : nullptr;
    const float line = ui_.textHeight(bodyScale_); // the map's size stands between the picture and the rows
    // The picture gives up some height if needed, so that the line with the map's size fits above
    // the rows.
    if (!phoneUi()) at.preview.h = std::min(at.preview.h, at.rows.y - line - 2 * bodyScale_ - at.preview.y);
    ui_.fill(at.preview, 0xaa000000);
    preview_.draw({at.preview.x + 4, at.preview.y + 4, at.preview.w - 8, at.preview.h - 8});
    ui_.outline(at.preview, 0xdc000000);
    const float below = at.preview.y + at.preview.h + 4 * bodyScale_;
    if (map && !phoneUi() && preview_.width > 0)
        ui_.text(ui_.ellipsize(
                     trf("%d x %d cells  -  up to %d players", preview_.width, preview_.height, map->players),
                     at.preview.w, bodyScale_),
                 at.preview.x, std::min(below, at.rows.y - line), theme::kDim, bodyScale_);

    // Must cover the row numbers 0 to 12 used by skirmishRows, or the last ones cannot be scrolled
    // to.
    constexpr int kRows = 13;
    // Rounded up, so an odd last row still gets its line: 13 rows in two columns make 7.
    const auto lines = static_cast<float>((kRows + at.columns - 1) / at.columns);
    // The rows are moved to where the scrolled content starts. The call below reads at.rows only
    // afterwards, so this has to come first.
    if (phoneUi()) at.rows.y = ui_.beginScroll(rowsView, skirmishScroll_, lines * at.stepY, 4 * dp());
    // One place is the player's own: a map for 4 allows 3 opponents. Without a map the limit is 7.
    skirmishRows(map ? std::clamp(map->players, 2, 8) - 1 : 7, [&](int i) { return at.row(i); });
    if (phoneUi()) ui_.endScroll();

    const bool back = ui_.button(at.back, tr("Back"));
    const bool start = ui_.button(at.start, tr("Start"), ButtonStyle::Emphasised, map != nullptr);
    // | makes sure that ui_.back is cleared even if the button was pressed in the same frame.
    if (back | std::exchange(ui_.back, false)) open(MenuPage::Main);
    if (!start || !map) return {};
    // Only a started game stores its map in the settings; merely selecting another row does not.
    settings_.skirmishMap = map->name;
    MenuResult result;
    result.action = MenuResult::Action::StartGame;
    GameStart& game = result.start;
    game.map = map->mapFile;
    game.skirmish = true;
    game.title = tr("Skirmish") + std::string(" - ") + maps[selected].label;
    game.house = settings_.skirmishHouse;
    game.opponents = settings_.skirmishAi;
    game.techLevel = settings_.skirmishTech;
    game.credits = settings_.skirmishCredits;
    // skirmishUnits_ is an index and not a number of units: 2 gives 5.
    game.units = kUnits[std::clamp(skirmishUnits_, 0, 3)];
    game.worms = std::clamp(settings_.skirmishWorms, 0, 3);
    game.difficulty = settings_.skirmishDifficulty;
    game.crates = settings_.skirmishCrates;
    game.colour = settings_.skirmishColour;
    game.unitMovement = settings_.unitMovement;
    game.starportRetry = settings_.starportRetry;
    game.buildTopRow = settings_.buildTopRow;
    game.modernAi = settings_.modernAi;
    return result;
}

// The number given to row decides where a setting stands, not the order of the calls. Settings
// with fixed lists of numbers are put in range on every frame, even without a click, while worms
// and colour are written only when changed.
void Menu::skirmishRows(int mostOpponents, const std::function<SDL_FRect(int)>& row) {
    Settings& s = settings_;
    choiceRow(ui_, row(0), "Your house", s.skirmishHouse, {kHouseNames[0], kHouseNames[1], kHouseNames[2]});

    // A smaller map lowers the setting at once: 5 opponents become 1 on a map for two.
    // mostOpponents must be at least 1, or clamp would have its limits reversed.
    int index = std::clamp(s.skirmishAi, 1, mostOpponents) - 1;
    ui_.choice(row(1), tr("Opponents"), index, numbers(mostOpponents));
    s.skirmishAi = index + 1;

    std::vector<std::string> credits;
    for (const int amount : kCredits) credits.push_back(std::to_string(amount));
    // The nearest choice is shown and also written back, so a stored 3200 becomes 3000 as soon as
    // the page is drawn.
    index = nearest(kCredits, s.skirmishCredits);
    ui_.choice(row(2), tr("Starting credits"), index, credits);
    s.skirmishCredits = kCredits[index];

    index = std::clamp(s.skirmishTech, 1, 7) - 1;
    ui_.choice(row(3), tr("Tech level"), index, numbers(7));
    s.skirmishTech = index + 1;

    choiceRow(ui_, row(4), "AI difficulty", s.skirmishDifficulty, {"Easy", "Normal", "Hard"});
    std::vector<std::string> units{tr("MCV only")};
    // Starts at 1, because entry 0 has words of its own. The texts must stay in step with kUnits,
    // which pageSkirmish reads by the same index.
    for (std::size_t i = 1; i < kUnits.size(); ++i) units.push_back(trf("MCV + %d", kUnits[i]));
    ui_.choice(row(5), tr("Starting units"), skirmishUnits_, units);
    settingRow(ui_, s, row(6), &Settings::unitMovement, "Unit movement");
    switchRow(ui_, row(10), "Starport retries", s.starportRetry, "Off", "On");
    switchRow(ui_, row(11), "Build on top row", s.buildTopRow, "Off", "On");
    settingRow(ui_, s, row(12), &Settings::modernAi, "AI");
    switchRow(ui_, row(8), "Crates", s.skirmishCrates, "Off", "On");
    index = std::clamp(s.skirmishWorms, 0, 3);
    if (ui_.choice(row(9), tr("Worms"), index, wormWords())) s.skirmishWorms = index;
    // A colour that is not offered shows as the first one, but the setting keeps it until the
    // player chooses another. The six words below stand in the order of kColours: the fifth,
    // Brown, is colour 5.
    const auto* colour = std::ranges::find(kColours, s.skirmishColour);
    index = colour == kColours.end() ? 0 : static_cast<int>(colour - kColours.begin());
    if (ui_.choice(row(7), tr("Your colour"), index,
                   trList({"Blue", "Red", "Green", "Purple", "Brown", "Gold"})))
        s.skirmishColour = kColours[index];
}

// Builds the picture of the selected map. It is called on every frame, so it returns at once while
// the row is the same; a row outside the catalog leaves the last picture.
void Menu::refreshPreview() {
    const int row = selected_[std::to_underlying(List::Skirmish)];
    if (row == previewMap_ || row < 0 || row >= std::ssize(catalog_.skirmishMaps)) return;
    // Noted before loading, so that a map which cannot be read is tried once and not again on
    // every frame.
    previewMap_ = row;
    try {
        const std::string maps = formats::dataSubdir(dataDir_, formats::names::kMaps);
        const std::string& file = catalog_.skirmishMaps[row].mapFile;
        // The file is looked up without regard to case, as its name may be written differently on
        // disk.
        preview_.build(formats::loadMap(formats::findFileNoCase(maps, file)), skirmishTiles(dataDir_, file));
    } catch (const std::exception& error) {
        // A broken or absent map costs only its picture: the error is logged, and the page stays
        // usable.
        SDL_Log("Map preview: %s", error.what());
        preview_.clear();
    }
}

} // namespace vyr::platform
