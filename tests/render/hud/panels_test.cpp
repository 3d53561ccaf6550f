// The panels of a game in progress, looked at as a whole; saved when CORVANE_SCREENSHOTS names a folder.
#include "render/drawn_items.h"
#include "render/hud/skirmish.h"
#include "render/text/translate.h"

#include <gtest/gtest.h>

#include <format>

using namespace vyr;
using render::Sidebar;

namespace {

// Something of everything is in work, and some units are picked at the starport.
game::World busyWorld() {
    game::World world = test::skirmishWorld();
    game::Side& side = world.sides[0];
    const auto start = [&](game::ProductionSlot& slot, int type, double share) {
        slot.type = type;
        // The share is a fraction of kProgressDone, so 1 makes a finished slot.
        slot.progress = slot.previousProgress = static_cast<game::u16>(share * game::kProgressDone);
    };
    // Counts on the skirmish world to offer at least four buildings and two upgrades.
    start(side.buildingSlot, world.buildableBuildings(0)[3].type, 0.4);
    start(side.upgradeSlot, world.upgradableBuildings(0)[1].type, 0.6);
    int free = 0;
    // One flag for each sort, so that only the first infantry type and the first vehicle type
    // start. The conditional below yields the variable itself, which is why it can be assigned to.
    bool infantry = false, vehicle = false;
    for (const game::BuildOption& unit : world.buildableUnits(0)) {
        const auto& traits = world.unitTemplate(unit.type);
        const bool special = game::kind::isSpecialWeapon(traits.kind);
        if (special && side.unitSlots[0].type != unit.type) {
            // Each special weapon offered writes to slot 9 in turn, so the last of them is the one
            // that stays there, ready.
            start(side.unitSlots[9], unit.type, 1);
        } else if (!special && !(traits.isInfantry ? infantry : vehicle)) {
            (traits.isInfantry ? infantry : vehicle) = true;
            start(side.unitSlots[free++], unit.type, traits.isInfantry ? 0.25 : 0.7);
            side.autoQueue.push_back({unit.type, traits.isInfantry ? 4 : -1});
        }
    }
    // The stock goes up before the picks, so that both find something to take.
    side.starportStock[side.starportOffer[0]] = 5;
    for (int i = 0; i < 2; ++i) world.starportPick(side, side.starportOffer[0]);
    world.missionTimer = 1499;
    return world;
}

} // namespace

// Battlefield and panels cover the window without a gap, also with a tooltip open.
TEST(Panels, FillTheScreen) {
    game::World world = busyWorld();
    for (const auto& [w, h] : {std::pair{1280, 800}, std::pair{1920, 1080}}) {
        test::Panels panels(w, h, test::TestScreen::Gpu);
        render::TileAtlas atlas(panels.screen.renderer, test::skirmishData().tiles, true);
        render::MapRenderer map(panels.screen.renderer, atlas, panels.sprites,
                                test::skirmishData().templates);
        panels.sidebar.extendedQueue = true;
        for (int tab = 0; tab < Sidebar::kTabs; ++tab) {
            // Magenta goes on first and is counted after: a pixel that neither map nor panel
            // covers keeps it. No picture drawn here may therefore use this very colour.
            panels.screen.clear(render::rgba(255, 0, 255));
            panels.sidebar.tab = Sidebar::Tab{tab};
            map.draw(world, {}, panels.camera, static_cast<int>(panels.commands.battlefieldWidth), h);
            const SDL_FRect& list = panels.sidebar.listRect;
            // The pointer rests inside the list, 20 from its right edge and 30 below its top, to
            // open a tooltip.
            panels.draw(world, list.x + list.w - 20, list.y + 30);
            EXPECT_EQ(panels.screen.count(render::rgba(255, 0, 255)), 0) << w << ", tab " << tab;
            panels.screen.save(std::format("panels_{}_{}", w, tab));
        }
    }
}

// Every text lies inside the window and on no other text, in all languages.
TEST(Panels, TextsHaveRoom) {
    const game::World world = busyWorld();
    for (const auto& [w, h] : {std::pair{800, 600}, std::pair{1280, 800}, std::pair{1920, 1080}}) {
        test::Panels panels(w, h);
        for (const char* language : {"en", "fr", "de", "es", "ru"}) {
            render::setUiLanguage(language);
            for (int tab = 0; tab < Sidebar::kTabs; ++tab) {
                panels.sidebar.tab = Sidebar::Tab{tab};
                std::vector<render::DrawnItem> drawn;
                render::gDrawnItems = &drawn;
                panels.draw(world);
                render::gDrawnItems = nullptr;
                // A text may well lie on an item of another kind, so only texts are left to
                // compare.
                std::erase_if(drawn, [](const auto& item) { return std::string_view(item.kind) != "text"; });
                for (std::size_t i = 0; i < drawn.size(); ++i) {
                    const SDL_FRect& a = drawn[i].rect;
                    EXPECT_TRUE(a.x >= 0 && a.x + a.w <= static_cast<float>(w)) << language << drawn[i].text;
                    // Stopping at i meets each pair once and never sets a text against itself.
                    for (std::size_t j = 0; j < i; ++j) {
                        const SDL_FRect& b = drawn[j].rect;
                        // Sideways no overlap is allowed where heights meet, but boxes may share
                        // one pixel of height: with one ending at 22, a text starting at 21
                        // passes, as 21 + 1 < 22 is false, and one starting at 20 fails.
                        EXPECT_FALSE(a.x < b.x + b.w && b.x < a.x + a.w && a.y + 1 < b.y + b.h &&
                                     b.y + 1 < a.y + a.h)
                            << w << " " << language << ", tab " << tab << ": \"" << drawn[i].text
                            << "\" on \"" << drawn[j].text << "\"";
                    }
                }
            }
        }
    }
    // The language belongs to the whole program and not to these panels, so it is put back for the
    // tests that follow.
    render::setUiLanguage("en");
}

// While workers build the sprites, no slot shows its neighbour's picture.
TEST(Panels, FirstFrameShowsTheRightPictures) {
    const game::World world = test::skirmishWorld();
    test::Panels panels(1280, 800);
    render::TileAtlas atlas(panels.screen.renderer, test::skirmishData().tiles, false);
    render::MapRenderer map(panels.screen.renderer, atlas, panels.sprites, test::skirmishData().templates);
    // Prefetching must be on before the draw, as only then can the first frame meet pictures still
    // in work.
    map.enableArtPrefetch();
    // One draw and none before it: a second would find more pictures ready and prove less.
    panels.draw(world);
    EXPECT_EQ(panels.sprites.substitutes, 0u);
}
