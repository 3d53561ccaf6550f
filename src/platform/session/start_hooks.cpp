// What the command line and the environment ask of a new world: selections, demo bases, things destroyed or
// built half-way. For pictures, tests and looking into faults; a normal game passes through here untouched.
#include "formats/data/names.h"
#include "platform/base/environment.h"
#include "platform/base/numbers.h"
#include "platform/selftest/demo_world.h"
#include "platform/selftest/scenes.h"
#include "platform/selftest/selftest.h"
#include "platform/session/session.h"
#include "render/hud/classic_sidebar.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>

namespace vyr::platform {

namespace {

// Whole words of a comma-separated list.
bool hasWord(const std::string& list, const std::string& word) {
    // Commas round both strings make only whole entries match: in "demo-base,drawer" the word
    // "demo" is looked for as ",demo," and not found, while "drawer" is found though nothing
    // follows it.
    return ("," + list + ",").contains("," + word + ",");
}

// buildDemoBase uses this list twice: units of these kinds get a build override first, and are
// passed over later when the demo queues are filled.
constexpr std::array<int, 4> kSpecialKinds{game::kind::Saboteur, game::kind::Bomber, game::kind::Missile,
                                           game::kind::StealthInfantry};

} // namespace

// The order counts. Selection comes before the demo base and scenes, so what those add is not
// selected by it. The groups and start orders come after them, so they count the added units too.
void Session::runStartHooks() {
    if (config_.battle) orderBattle(*world);
    if (config_.select) selectAtStart();
    const auto [killX, killY] = config_.killBuilding;
    // A negative x means no cell was named. With VYR_KILL_AT_TICK set, nothing happens here,
    // because localHooks does the work when that tick comes.
    if (killX >= 0 && environment("VYR_KILL_AT_TICK").empty()) {
        if (!environment("VYR_LIST_BUILDINGS").empty())
            for (int owner = 0; owner < game::kSides; ++owner)
                for (const game::Building& b : liveBuildings(world->sides[static_cast<std::size_t>(owner)]))
                    SDL_Log("BLD side %d type %u beh %d at %d %d", owner, b.type, world->classOf(b), b.cellX,
                            b.cellY);
        int owner = 0, slot = 0;
        game::Building* building = world->buildingAt(killX, killY, owner, slot);
        if (building) world->destroyBuilding(*building, false);
        SDL_Log("--kill-building %d %d: %s", killX, killY, building ? "destroyed" : "no building there");
    }

    // The parsers below share these. A failed sscanf may still have overwritten some of them, so
    // they are read only after the count of converted values was checked.
    int a = 0, b = 0, c = 0, d = 0, length = 0;
    const std::string reveal = environment("VYR_REVEAL_AT");
    // With "3 4 5;8 9 2" the first step goes from 0 to 6, just behind the semicolon. Then find
    // returns npos, min turns that into the last index, and adding 1 gives the size, which ends
    // the loop. An empty string never enters it, so size() - 1 cannot wrap.
    for (std::size_t at = 0; at < reveal.size(); at = std::min(reveal.find(';', at), reveal.size() - 1) + 1)
        if (std::sscanf(reveal.c_str() + at, "%d %d %d", &a, &b, &c) == 3 && world->onMap(a, b))
            world->revealCircle(a, b, std::clamp(c, 0, 7));
    if (std::sscanf(environment("VYR_FLYOUT_DEMO").c_str(), "%d %d %d %d", &a, &b, &c, &d) == 4 &&
        world->onMap(a, b)) {
        const game::u8 type = static_cast<game::u8>(d);
        if (type < world->unitTypeCount()) world->orderCheatReinforce(side, {&type, 1}, 0, a, b, c);
    }
    if (hasWord(config_.sidebarPage, "demo-base")) buildDemoBase();
    addDemoScenes();
    if (hasWord(config_.sidebarPage, "demo-groups")) {
        // Selection serves only as the carrier here: each round marks one group's units and lets
        // assign take them. Units 0 to 2 go to group 1, 3 to 5 to group 2, 27 to 29 to group 10,
        // and unit 30 starts again at group 1.
        for (int group = 1; group <= 10; ++group) {
            int k = 0;
            for (game::Unit& unit : liveUnits(ownSide())) unit.selected = k++ / 3 % 10 + 1 == group;
            groups.assign(*world, side, group);
        }
        // Without this the units of group 10 would stay selected. It also drops what selectAtStart
        // chose.
        deselectAll();
    }
    const std::string orders = environment("VYR_START_ORDERS");
    // Entries read "unit:x:y" with semicolons between them. %n stores the characters used but does
    // not count as a conversion, so a full entry still returns 3. The first entry that does not
    // parse ends the list.
    for (const char* at = orders.c_str(); std::sscanf(at, "%d:%d:%d%n", &a, &b, &c, &length) == 3;
         at += *at == ';') {
        at += length;
        for (const game::Unit& unit : liveUnits(ownSide())) {
            // The first number counts live units, not slots: 2 skips two units and orders the
            // third. If there are fewer units, the entry does nothing.
            if (a-- > 0) continue;
            if (world->onMap(b, c)) world->orderMove(side, static_cast<int>(unit.slot), b, c);
            break;
        }
    }
}

void Session::addDemoScenes() {
    const auto [x, y] = config_.at.value_or(std::pair{-1, -1});
    // Scenes stand relative to the wished cell: with 20, 20 the offset -8, 0 gives 12, 20. Without
    // a wished cell the offsets are ignored and each scene starts at 4, 4, so the -1, -1 above is
    // never used.
    const auto place = [&](int dx, int dy) {
        return config_.at ? std::pair{x + dx, y + dy} : std::pair{4, 4};
    };
    if (config_.previewFlag || switchValue("VYR_PREVIEW_SCENE")) presetPreviewScene(*world, side);
    if (switchValue("VYR_ATTACK_MOVE_DEMO")) {
        const auto [atX, atY] = place(-8, 0);
        attackMoveDemoScene(*world, side, atX, atY);
    }
    if (switchValue("VYR_INFANTRY_DEMO")) {
        // Three cells with all five of their spots taken.
        using namespace formats::names;
        auto [atX, atY] = place(-1, 0);
        for (const std::string_view name : {kLightInfantry, kTrooper, kLightInfantry}) {
            const int type = demoUnitType(*world, name);
            for (int spot = 0; spot < 5; ++spot)
                if (type >= 0 && world->onMap(atX, atY)) world->addUnit(side, type, atX, atY, atX, atY, 0, 0);
            // Moves on even when the unit type was not found, which leaves that cell empty and the
            // next kind in its usual place.
            ++atX;
        }
    }
    if (const char* list = switchValue("VYR_FACING_DEMO")) {
        const auto [atX, atY] = place(-10, -3);
        facingDemoScene(*world, side, list, atX, atY);
    }
}

// Every building at one step of its build-up, or of its sale ("s"), after rows of new ones ("g").
void Session::showBuildUp() {
    using namespace formats::names;
    const std::string wish = environment("VYR_BUILDUP");
    if (!switchValue("VYR_BUILDUP")) return;
    // No readable number counts as 0, the first step. Values above 1 are cut here, negative ones
    // only where the step is worked out.
    const double share = std::min(realFrom(wish).value_or(0), 1.0);
    const bool sells = wish.contains('s');
    // The new rows are placed before the loop over all sides below, so that they are set to the
    // wished step as well.
    if (wish.contains('g')) {
        std::string row = environment("VYR_BUILDUP_ROW");
        if (row.empty())
            for (const std::string_view name :
                 {kYardType, kRefineryType, kBarracksType, kWindTrapType, kHeavyFactoryType, kPalaceType})
                row += std::string(name) + ",";
        int left = 2, y = 2;
        // The corner changes only when both numbers were read; half an answer keeps 2, 2.
        if (int a = 0, b = 0; std::sscanf(environment("VYR_BUILDUP_AT").c_str(), "%d,%d", &a, &b) == 2)
            left = a, y = b;
        const int houses = std::clamp(intFrom(environment("VYR_BUILDUP_HOUSES")).value_or(3), 1, 3);
        for (int house = 0; house < houses; ++house, y += 5) {
            // Side and house get the same number, so that the side owning a row matches the name
            // prefix of its buildings. This overwrites the house the side had.
            world->sides[static_cast<std::size_t>(house)].house = house;
            int x = left;
            for (std::size_t at = 0; at < row.size();) {
                // Without a further comma the name runs to the end of the row. The comma that
                // closes the default row adds no empty name, because the next start is then
                // already the size.
                const std::size_t end = std::min(row.find(',', at), row.size());
                const int type =
                    demoBuildingType(*world, std::string(kBuildingPrefixes[static_cast<std::size_t>(house)]) +
                                                 row.substr(at, end - at));
                at = end + 1;
                if (type < 0) continue;
                demoAddBuilding(*world, house, type, x, y, true, true, true);
                // Steps by the width in cells, at least one, plus a free cell: 96 pixels are 3
                // cells, so the next building starts 4 further right.
                x += std::max(world->buildingTemplate(type).pixelWidth / 32, 1) + 1;
            }
        }
    }
    for (game::Side& owner : world->sides) {
        for (game::Building& building : liveBuildings(owner)) {
            const auto& traits = world->templateOf(building);
            // Art numbers from 100 up count as having no frames, and buildings without frames are
            // left as they are.
            const int frames = traits.buildUpArt < 100 ? data->templates.buildUpFrames(traits.buildUpArt) : 0;
            if (frames == 0 || traits.buildingClass == game::buildingclass::Wall ||
                traits.buildingClass == game::buildingclass::Concrete)
                continue;
            building.flags |= sells ? game::building::Selling : game::building::BuildingUp;
            // The countdown has three steps for each frame: 20 frames at a share of 0.5 give step
            // 30. A share of 1 would give 60 and is held at 59, the last step. The limit of 255
            // keeps the value within its byte, and a sale does not go below 1.
            const int step = static_cast<int>(std::lround(frames * 3 * std::max(share, 0.0)));
            building.sellCountdown =
                static_cast<game::u8>(std::clamp(step, sells ? 1 : 0, std::min(frames * 3 - 1, 255)));
            SDL_Log("VYR_BUILDUP: %s at %d %d (side %d)",
                    std::string(data->templates.buildingName(static_cast<int>(building.type))).c_str(),
                    building.cellX, building.cellY, owner.index);
        }
    }
}

void Session::playVfxDemo() {
    if (!config_.vfxDemo) return;
    // Effects are placed in world pixels, 32 to a cell. Without a wished cell they go to the
    // middle of the map, as half of width * 32 is width * 16.
    const auto [x, y] = config_.at ? std::pair{config_.at->first * 32, config_.at->second * 32}
                                   : std::pair{world->width * 16, world->height * 16};
    vfxDemoTick(*world, x, y);
}

// Runs before the first frame and leaves out what stepSimulation does around a tick, such as
// localHooks and afterTick. A replay stops at its end tick even if more ticks were asked for.
void Session::runTicksAhead() {
    for (int i = 0; i < config_.ticks; ++i) {
        if (replayPlayer_) {
            if (world->ticks >= replayPlayer_->endTick) break;
            playVfxDemo();
            replayPlayer_->step(*world);
        } else {
            playVfxDemo();
            world->tick();
        }
    }
    // Comes after the loop, so that the ticks run ahead cannot carry the buildings past the wished
    // step. It runs with zero ticks too.
    showBuildUp();
}

void Session::selectAtStart() {
    const std::string which = environment("VYR_SELECT");
    for (game::Unit& unit : liveUnits(ownSide())) {
        const bool infantry = world->templateOf(unit).isInfantry;
        // Any other value, or none, selects all units. The buildings below are selected whatever
        // the value is.
        unit.selected = which == "infantry" ? infantry : which == "vehicles" ? !infantry : true;
    }
    for (game::Building& building : liveBuildings(ownSide())) building.selected = true;
}

// What the panels show from the start.
void Session::applySidebarWords() {
    using render::ClassicSidebar, render::Sidebar;
    const std::string& words = config_.sidebarPage;
    phone.drawerOpen = hasWord(words, "drawer") || hasWord(words, "starport") || hasWord(words, "upgrade");
    phone.hudCollapsed = hasWord(words, "hide-ui");
    phone.minimapMode = hasWord(words, "radar-large") ? 1 : hasWord(words, "radar-off") ? 2 : 0;
    phone.hudIdle = hasWord(words, "idle");
    phone.hudAwake = hasWord(words, "awake");
    if (hasWord(words, "place")) {
        // Closes the drawer for placing and notes whether one of the words above had opened it.
        phone.reopenDrawer = std::exchange(phone.drawerOpen, false);
        const auto list = world->buildableBuildings(side);
        // Takes the third building on offer, or the first when there are fewer than three.
        if (!list.empty()) input.placing = list[list.size() < 3 ? 0 : 2].type;
    }
    if (hasWord(words, "starport")) {
        sidebar_->openSection(Sidebar::Starport);
        if (classic_) classic_->page = ClassicSidebar::Page::Starport;
    }
    if (hasWord(words, "upgrade")) {
        sidebar_->openSection(Sidebar::Upgrades);
        if (classic_) classic_->page = ClassicSidebar::Page::Upgrades;
    }
    const auto upgrades = world->upgradableBuildings(side);
    for (game::Building& building : liveBuildings(ownSide())) {
        const auto& traits = world->templateOf(building);
        // Only the group of the first upgradable building counts, even if the list holds several.
        const bool upgradable = !upgrades.empty() && traits.group == upgrades.front().group;
        if (!traits.burns()) continue;
        // These words are compared with the whole setting, not through hasWord, so they work only
        // when they stand alone.
        if (words == "select-building" || words == "select-buildings" ||
            (words == "select-upgradable" && upgradable))
            building.selected = true;
        // One building is enough except for "select-buildings". A building that was selected
        // before also ends the search.
        if (building.selected && words != "select-buildings") break;
    }
}

// --- A base with one of everything -------------------------------------------------------------------------

void Session::demoPlace(int type, int cellX, int cellY) {
    const auto free = [&](int x, int y) { return world->canCheatSpawnBuilding(type, x, y, nullptr); };
    // Searches square rings round the given cell, from 3 to 29 cells out. The top and bottom rows
    // of a ring are walked in full; in the rows between, the step of 2 * r jumps from the left
    // edge to the right one. Being a lambda, it can leave all three loops with one return.
    const auto place = [&] {
        for (int r = 3; r < 30; ++r)
            for (int dy = -r; dy <= r; ++dy)
                for (int dx = -r; dx <= r; dx += std::abs(dy) == r ? 1 : 2 * r) {
                    const int x = cellX + dx, y = cellY + dy;
                    // Asking for the two diagonal neighbours as well keeps some space between the
                    // buildings.
                    if (free(x, y) && free(x - 1, y - 1) && free(x + 1, y + 1) &&
                        world->orderCheatSpawnBuilding(side, type, x, y, true))
                        return;
                }
    };
    place();
    // The order is carried out by a tick, so the next call sees this building's ground as taken.
    world->tick();
}

void Session::buildDemoBase() {
    namespace bc = game::buildingclass;
    world->orderCheatTechLevel(side, 9);
    world->orderCheatSetCredits(side, 20000);
    // Shifting comes before the mask: with houseMask 5 and house 2, 5 >> 2 & 1 is 1 and the unit
    // belongs to the house.
    for (int type = 0; type < world->unitTypeCount(); ++type)
        if (world->unitTemplate(type).houseMask >> ownSide().house & 1 &&
            std::ranges::contains(kSpecialKinds, int{world->unitTemplate(type).kind}))
            world->orderCheatUnitOverride(side, type, static_cast<game::BuildOverride>(1));
    world->tick();
    const int first = ownSide().first(game::SlotKind::Building);
    // The first building is the centre that the others are placed round; a side without one gets
    // no base.
    if (first < 0) return;
    const int x = ownSide().buildings[static_cast<std::size_t>(first)].cellX,
              y = ownSide().buildings[static_cast<std::size_t>(first)].cellY;

    std::vector<int> placed;
    // A new building can bring others onto the list, so the list is asked for again until a pass
    // adds no type, at most 8 times. Starting at -1 lets the first pass run while nothing is
    // placed.
    for (int pass = 0, before = -1; pass < 8 && before != static_cast<int>(placed.size()); ++pass) {
        before = static_cast<int>(placed.size());
        for (const game::BuildOption& option : world->buildableBuildings(side)) {
            const int kind = world->buildingTemplate(option.type).buildingClass;
            if (kind == bc::ConstructionYard || kind == bc::Wall || kind == bc::Concrete ||
                kind == bc::Turret || std::ranges::contains(placed, option.type))
                continue;
            for (int i = placed.empty() ? 3 : 0; i > 0; --i)
                demoPlace(option.type, x, y); // power comes first
            // Noted whether or not a spot was found, so a type that does not fit is not tried
            // again in the next pass.
            placed.push_back(option.type);
            demoPlace(option.type, x, y);
        }
    }
    // Adds more of the first type, the power source, up to ten, until power reaches 130 percent.
    for (int i = 0; i < 10 && !placed.empty() && ownSide().powerPercent < 130; ++i)
        demoPlace(placed.front(), x, y);
    const auto units = world->buildableUnits(side);
    SDL_Log("demo-base: %zu structures, power %u%%, %zu unit icons", placed.size(), ownSide().powerPercent,
            units.size());
    int kept = 0;
    for (const game::BuildOption& option : units) {
        if (std::ranges::contains(kSpecialKinds, int{world->unitTemplate(option.type).kind})) continue;
        // Only units outside the special kinds are counted: the first is queued three times, the
        // second and fourth once, the third without end. Later icons stay untouched.
        switch (kept++) {
        case 0: world->orderAutoAdd(side, option.type, 3); break;
        case 1:
        case 3: world->orderAutoAdd(side, option.type, 1); break;
        case 2: world->orderAutoInfinite(side, option.type); break;
        default: break;
        }
    }
    world->tick();
}

} // namespace vyr::platform
