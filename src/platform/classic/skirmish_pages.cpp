// A battle against computer players: its settings, its start, and the score after it.
#include "formats/text/languages.h"
#include "game/missions/score.h"
#include "platform/classic/original_menus.h"
#include "platform/classic/program_pages.h"
#include "platform/data/catalog.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace vyr::platform {

namespace lang = formats::lang;
namespace names = formats::names;
using render::tr;

namespace {

// Groups of check boxes, each box for one value of a setting.
constexpr struct {
    // A box, the setting it writes and the value it stands for. Boxes that name the same setting
    // form a group: at most one of them matches at a time, and none does when the setting holds a
    // value without a box, such as colour 4.
    const char* box;
    int Settings::* setting;
    int value;
} kChoices[]{
    {"easyCheck", &Settings::skirmishDifficulty, 0},
    {"normalCheck", &Settings::skirmishDifficulty, 1},
    {"hardCheck", &Settings::skirmishDifficulty, 2},
    {names::kHouseChecks[0], &Settings::skirmishHouse, 0},
    {names::kHouseChecks[1], &Settings::skirmishHouse, 1},
    {names::kHouseChecks[2], &Settings::skirmishHouse, 2},
    {"colourRedCheck", &Settings::skirmishColour, 0},
    {"colourGreenCheck", &Settings::skirmishColour, 1},
    {"colourBlueCheck", &Settings::skirmishColour, 2},
    {"colourGreyCheck", &Settings::skirmishColour, 3},
    {"colourPurpleCheck", &Settings::skirmishColour, 5}, // the fourth is too close to the sand
    {"colourBlackCheck", &Settings::skirmishColour, 6},
};

// Widgets whose number is copied unchanged between state.values and the setting. "wormsCheck"
// belongs here because its setting is a level from 0 to 3, not just on or off.
constexpr struct {
    const char* widget;
    int Settings::* setting;
} kValues[]{
    {"unitCountBar", &Settings::skirmishUnits}, {"techLevelBar", &Settings::skirmishTech},
    {"creditBar", &Settings::skirmishCredits},  {"aiBar", &Settings::skirmishAi},
    {"wormsCheck", &Settings::skirmishWorms},
};

// Of those wished for, as many as the map has room for.
int opponentsOn(const SkirmishMap& map, const Settings& settings) {
    // The user takes one place, so on a map for 4 a wish for 5 opponents gives 3, and a wish for 0
    // gives 1. The inner max keeps the upper bound at 1 or more, since std::clamp is undefined
    // when it lies below the lower bound.
    return std::clamp(settings.skirmishAi, 1, std::max(map.players, 2) - 1);
}

} // namespace

// Derives each box from the settings and overwrites what the click itself left in state.checks, so
// the settings decide what is shown.
void OriginalMenus::showChoices(UilState& state) const {
    for (const auto& [box, setting, value] : kChoices) state.checks[box] = settings.*setting == value;
}

void OriginalMenus::enterSkirmish(UilState& state) {
    // The edit field holds text in the bitmap font's codepage while the settings keep UTF-8;
    // skirmishEvent converts it back when the text changes.
    state.edits["nameEdit"] = lang::forBitmapFont(settings.playerName, lang::activeCodepage());
    state.focus = "nameEdit";
    showChoices(state);
    state.checks["crateCheck"] = settings.skirmishCrates;
    for (const auto& [widget, setting] : kValues) state.values[widget] = settings.*setting;

    // One row is added per map in the catalog's order, without gaps, so that a row number is also
    // an index into skirmishMaps. Both the use below and selectedMap rely on it.
    UilList& maps = state.lists["mapList"];
    for (const SkirmishMap& map : catalog_->skirmishMaps) {
        if (map.name == settings.skirmishMap) maps.selected = static_cast<int>(maps.rows.size());
        maps.rows.push_back(map.title);
    }
    // The remembered map may no longer be in the catalog. The first one is then selected, but the
    // setting changes only when a row is chosen or the battle starts.
    if (maps.selected < 0 && !maps.rows.empty()) maps.selected = 0;
    // Leaves up to three rows visible above the selection: row 10 puts row 7 at the top, while row
    // 2, or no selection, puts row 0 there.
    maps.top = std::max(maps.selected - 3, 0);
    if (maps.selected >= 0)
        state.values["aiBar"] =
            opponentsOn(catalog_->skirmishMaps[static_cast<std::size_t>(maps.selected)], settings);
}

void OriginalMenus::skirmishEvent(const UilEvents& events, UilState& state) {
    for (const auto& [box, setting, value] : kChoices)
        if (events.toggled == box) settings.*setting = value;
    // Has to follow the loop above: with the new value stored, the other boxes of the group go
    // off.
    showChoices(state); // a click on the box that is on leaves it on
    if (events.toggled == "crateCheck") settings.skirmishCrates = state.checks["crateCheck"];
    for (const auto& [widget, setting] : kValues)
        if (events.valueChanged == widget || events.toggled == widget)
            settings.*setting = state.values[widget];
    if (events.textChanged == "nameEdit")
        settings.playerName = lang::toUtf8(state.edits["nameEdit"], lang::activeCodepage());
    if (const SkirmishMap* map = selectedMap()) {
        if (events.rowSelected == "mapList") settings.skirmishMap = map->name;
        // Only the bar gets the limited number; the setting keeps the wish. A wish for 5 shows as
        // 3 on a map for 4 and as 5 again once a map for 8 is selected, unless the bar was moved
        // in between.
        state.values["aiBar"] = opponentsOn(*map, settings);
    }
}

void OriginalMenus::skirmishOverrides(UilOverrides& changes) {
    static constexpr const char* kWorms[]{"WormsOff", "WormsLow", "WormsMedium", "WormsHigh"};
    changes.hidden.insert("tooltip");
    // The clamps here and for the worms keep a setting that is out of range from reading past the
    // arrays.
    changes.texts["sideName"] = tr(kHouseNames[std::clamp(settings.skirmishHouse, 0, 2)]);
    changes.texts["crates"] = originalUi.text(settings.skirmishCrates ? "CratesOn" : "CratesOff");
    changes.texts["worms"] = originalUi.text(kWorms[std::clamp(settings.skirmishWorms, 0, 3)]);
    if (const SkirmishMap* map = selectedMap())
        changes.texts["chosenMap"] = map->title;
    else
        changes.disabled.insert("start");
}

// Returns null when no row is selected. The pointer leads into catalog_->skirmishMaps, so it must
// not be kept across a change of that vector.
const SkirmishMap* OriginalMenus::selectedMap() {
    const auto& maps = catalog_->skirmishMaps;
    const int row = selectedRow(pages::kSkirmish, "mapList", maps.size());
    return row < 0 ? nullptr : &maps[static_cast<std::size_t>(row)];
}

void OriginalMenus::startSkirmish() {
    const SkirmishMap* map = selectedMap();
    if (!map) return;
    // Needed for a map that was selected by default and never clicked, since skirmishEvent stores
    // the name only on a rowSelected event.
    settings.skirmishMap = map->name;
    action_.kind = Kind::Skirmish;
    GameStart& game = action_.start;
    game.map = map->mapFile;
    game.skirmish = true;
    // "Twin Peaks (6 players)" becomes "Twin Peaks". Without " (" find returns npos, and substr
    // then keeps the whole title.
    const std::string withoutPlayers = map->title.substr(0, map->title.find(" ("));
    game.title = tr("Skirmish") + (" - " + withoutPlayers);
    game.house = settings.skirmishHouse;
    // Limited again here, since the setting may still hold a wish that is too large for this map.
    game.opponents = opponentsOn(*map, settings);
    game.techLevel = settings.skirmishTech;
    game.credits = settings.skirmishCredits;
    game.units = settings.skirmishUnits;
    game.worms = settings.skirmishWorms;
    game.difficulty = settings.skirmishDifficulty;
    game.crates = settings.skirmishCrates;
    game.colour = settings.skirmishColour;
}

// Works in two passes, since a row's score depends on the totals of the whole battle: the first
// collects rows and sums, the second works out the scores. The rows are then sorted for drawScore.
void OriginalMenus::openScore(const game::ScoreInput& score) {
    scoreRows_.clear();
    std::int64_t unitsLost = 0, buildingsLost = 0, harvested = 0;
    for (int i = 0; i < std::ssize(score.sides); ++i) {
        const auto& side = score.sides[static_cast<std::size_t>(i)];
        // Absent sides get no row, so they don't count as players in the shares below either.
        if (!side.present) continue;
        ScoreRow& row = scoreRows_.emplace_back();
        row.name = i == score.side ? settings.playerName : originalUi.text("UI_Computer");
        if (row.name.empty()) row.name = tr(i == score.side ? "Player" : "Computer");
        // drawScore uses the house as an index into the icons and builds a colour name from the
        // colour, so both are brought into range here.
        row.house = std::clamp(side.house, 0, 2);
        row.colour = std::clamp(side.colour, 0, 7);
        // The order must match the binding in the scoring loop below and kColumns in drawScore.
        row.counts = {side.unitsKilled, side.unitsLost, side.buildingsLost, side.buildingsKilled, side.spice};
        unitsLost += side.unitsLost;
        buildingsLost += side.buildingsLost;
        harvested += side.spice;
    }
    // Each gets its share of 150, 100 and 50 points for every player. What it destroyed counts against it, as
    // in the older game.
    const std::int64_t players = std::ssize(scoreRows_);
    // Multiplies before it divides, so that whole numbers lose little, and gives 0 when there is
    // nothing to share. With two players who lost 10 and 30 units, the first gets 30 * 2 * 150 /
    // 40 = 225 and the second 75.
    const auto share = [&](std::int64_t part, std::int64_t all, int points) {
        return all == 0 ? 0 : part * players * points / all;
    };
    for (ScoreRow& row : scoreRows_) {
        const auto& [killed, lost, buildings, destroyed, spice] = row.counts;
        row.score = share(unitsLost - lost, unitsLost, 150) +
                    share(buildingsLost - buildings, buildingsLost, 100) + share(spice, harvested, 50) -
                    killed - destroyed;
    }
    // Highest score first; rows with equal scores stay in the order of their sides.
    std::ranges::stable_sort(scoreRows_, std::greater{}, &ScoreRow::score);
    setStack({pages::kMain, pages::kOpponents, pages::kScore});
}

void OriginalMenus::drawScore(const UiStage& stage) {
    static constexpr struct {
        const char* key;
        float x;
    } kGroups[]{{"PlayerNames", 162}, {"Casualties", 301.5f}, {"Buildings", 430}, {"Spice", 521.5f}},
        kColumns[]{
            {"Inflicted", 269.5f}, {"Received", 336}, {"Lost", 398}, {"Destroyed", 460}, {"Harvested", 521}};
    const float height = ui.textHeight(1);
    const auto line = [&](std::string_view text, float x, float top, float rowHeight, const char* colour,
                          Align align = Align::Centre) {
        // Centres the text in its row: a text 14 high in a row of 24 starts 5 below the top.
        UilView::text(ui, stage, text, x, top + std::round((rowHeight - height) / 2),
                      originalUi.colour(colour), align);
    };
    line(originalUi.text("TitlePracticeScore"), 320, 20, 25, "White");
    for (const auto& [key, x] : kGroups) line(originalUi.text(key), x, 53, 24, "White");
    for (const auto& [key, x] : kColumns) line(originalUi.text(key), x, 77, 24, "White");
    float y = 102;
    for (const ScoreRow& row : scoreRows_) {
        // The image needs its place and size already scaled to the stage, whereas the text helper
        // takes layout units together with the stage.
        if (const render::UiImage* icon = originalUi.image(names::kHouseIcons[row.house]))
            ui.image(icon->texture.get(), {stage.x + 87 * stage.scale, stage.y + y * stage.scale,
                                           24 * stage.scale, 24 * stage.scale});
        const std::string colour = "NetColour" + std::to_string(row.colour);
        // Shortened to 124 units, a name that starts at 113 ends by 237, clear of the first column
        // of numbers centred on 269.5.
        line(ui.ellipsize(row.name, 124, 1), 113, y - 1, 24, colour.c_str(), Align::Left);
        for (std::size_t i = 0; i < row.counts.size(); ++i)
            line(std::to_string(row.counts[i]), kColumns[i].x, y - 1, 24, "LGrey");
        y += 24;
    }
}

} // namespace vyr::platform
