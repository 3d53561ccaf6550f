// The command panel, the minimap, the marks of orders and the skin, each by itself.
#include "game/support/flat_world.h"
#include "render/drawn_items.h"
#include "render/hud/order_feedback.h"
#include "render/hud/skirmish.h"

#include <gtest/gtest.h>

#include <algorithm>

using namespace vyr;
using render::CommandPanel;
using render::OrderFeedback;
using render::rgba;
using render::UiSkin;
using Command = CommandPanel::Command;

namespace {

constexpr int kLeft = 1, kRight = 3;

// Compares without a tolerance, so it suits only layouts whose numbers a float holds exactly. A
// mismatch prints the actual x, y, w and h.
void expectRect(const SDL_FRect& rect, const SDL_FRect& wanted) {
    EXPECT_TRUE(rect.x == wanted.x && rect.y == wanted.y && rect.w == wanted.w && rect.h == wanted.h)
        << rect.x << " " << rect.y << " " << rect.w << " " << rect.h;
}

} // namespace

// --- Command panel ---------------------------------------------------------------------------------------

TEST(CommandPanel, LayoutAndClicks) {
    game::World world = test::skirmishWorld();
    test::Panels panels(1280, 800);
    CommandPanel& panel = panels.commands;
    panels.skin.setScale(1);
    panel.layout(1120, 1280, 800);
    // The panel is the strip from 1120 to 1280, 160 wide: a margin of 12, the radar's 136 and
    // another 12 fill it.
    expectRect(panel.radarRect(), {1132, 12, 136, 136});
    expectRect(panel.buttonRect(CommandPanel::Repair), {1128, 158, 34, 24});
    expectRect(panel.creditsRect(), {1022, 3, 92, 17});
    expectRect(panel.powerRect(), {934, 3, 84, 17});

    // In the order of the button indices. The loop below runs to kButtons, so a new button needs
    // its entry here, or the read goes past the end.
    constexpr Command kCommands[]{Command::ToggleRepair, Command::ToggleSell,   Command::Guard,
                                  Command::Retreat,      Command::ShowUpgrades, Command::ShowStarport,
                                  Command::OpenMenu};
    for (int i = 0; i < CommandPanel::kButtons; ++i) {
        const SDL_FRect box = panel.buttonRect(i);
        // Without the reset, the index from the previous round would still stand here and spoil
        // the check after the right click.
        panel.pressed = -1;
        EXPECT_EQ(panel.mouseDown(box.x, box.y, kRight, world, 0), Command::None);
        EXPECT_EQ(panel.pressed, -1);
        EXPECT_EQ(panel.mouseDown(box.x, box.y, kLeft, world, 0), kCommands[i]);
        EXPECT_EQ(panel.pressed, i);
        EXPECT_TRUE(panel.contains(box.x, box.y));
        EXPECT_EQ(panel.mouseDown(box.x + box.w, box.y, kLeft, world, 0), Command::None);
    }
    EXPECT_FALSE(panel.contains(1200, 212));

    // Nothing to upgrade and no starport: the buttons do nothing and say why.
    game::World empty(64, 64, world.rules, 0);
    panel.pressed = -1;
    const SDL_FRect starport = panel.buttonRect(CommandPanel::Starport);
    EXPECT_EQ(panel.mouseDown(starport.x, starport.y, kLeft, empty, 0), Command::None);
    EXPECT_EQ(panel.pressed, -1);
    EXPECT_EQ(panel.tooltipAt(starport.x, starport.y, empty, 0)[1].text, "Needs a Starport");
    EXPECT_FALSE(panel.enabled(CommandPanel::Upgrade, empty, 0));
}

TEST(CommandPanel, TimerAndCredits) {
    game::World world = test::skirmishWorld();
    test::Panels panels(1280, 800);
    const SDL_FRect timer = panels.commands.timerRect();
    // Ticks run at 25 a second and the fraction is dropped: 1499 / 25 = 59.96 shows 00:59, and
    // 90000 / 25 = 3600 shows 60:00, with no hours. A negative count means no timer.
    for (const auto& [ticks, text] :
         {std::pair{0, "00:00"}, {1499, "00:59"}, {1500, "01:00"}, {90000, "60:00"}, {-1, ""}}) {
        std::vector<render::DrawnItem> drawn;
        // draw() reports its items to the list set here. The pointer goes back to null before the
        // list dies at the end of the round, or a later draw would write into it.
        render::gDrawnItems = &drawn;
        world.missionTimer = ticks;
        // The two kinds of round also test both ends of the credits: -50 shows as 0, and 12345678
        // as 9999999.
        world.sides[0].credits = ticks < 0 ? -50 : 12345678;
        panels.draw(world);
        render::gDrawnItems = nullptr;
        EXPECT_EQ(test::shows(drawn, text), ticks >= 0) << ticks;
        // contains() is given no world, so it knows of the timer only from the last draw() and has
        // to be asked after it.
        EXPECT_EQ(panels.commands.contains(timer.x + 1, timer.y + 1), ticks >= 0);
        EXPECT_TRUE(test::shows(drawn, ticks < 0 ? "0" : "9999999"));
    }
}

TEST(CommandPanel, TheTimerCoversNothing) {
    for (const auto& [width, height] : {std::pair{800, 600}, {1024, 768}, {1280, 720}, {1920, 1080}}) {
        for (const float scale : {1.0f, 1.5f, 2.0f, 2.5f}) {
            test::Panels panels(width, height);
            // The scale goes first, because px() in the next line already reckons with it.
            panels.skin.setScale(scale);
            panels.commands.layout(static_cast<float>(width) - panels.skin.px(160), width, height);
            const SDL_FRect timer = panels.commands.timerRect();
            for (const SDL_FRect& other :
                 {panels.commands.powerRect(), panels.commands.buttonRect(CommandPanel::Options)})
                EXPECT_FALSE(SDL_HasRectIntersectionFloat(&timer, &other)) << width << " " << scale;
        }
    }
}

// --- Minimap ---------------------------------------------------------------------------------------------

TEST(Minimap, ShowsWhatTheSideSees) {
    const test::SkirmishData& data = test::skirmishData();
    testworld::Game game(64, 64);
    game.world.sides[0].house = 0;
    game.world.sides[1].house = 1;
    // One pixel a cell: map, screen and the rectangle drawn below all measure 64 by 64, so at(x,
    // y) reads cell (x, y).
    test::TestScreen screen(64, 64);
    render::Minimap minimap(screen.renderer, data.tiles, data.colours);
    // Entry 8 of the house colours marks a side. Full alpha is forced, since pixels read back from
    // the screen are opaque.
    const render::Colour own = data.colours[0][8] | 0xff000000, enemy = data.colours[1][8] | 0xff000000;
    const render::Colour ground = minimap.tileColours[0];

    game.unit(0, testworld::Tank, 10, 10);
    game.unit(1, testworld::Tank, 12, 10);
    const int cloaked = game.unit(1, testworld::Tank, 14, 10);
    game.at(1, cloaked).flags |= game::unit::Cloaked;
    game.unit(1, testworld::Carryall, 16, 10);
    game.unit(1, testworld::Worm, 18, 10);
    game.unit(1, testworld::Ornithopter, 20, 10);
    game.building(1, testworld::Silo, 30, 30);
    game.building(1, testworld::Silo, 40, 40);
    game.unit(1, testworld::Tank, 50, 50);
    // Byte 0 is in full view, 1 hides even the ground, and 16 shows the ground but not who stands
    // on it. The loop must run before the two exceptions, which it would wipe out.
    for (game::Cell& cell : game.world.cells) cell.shroudByte = 0;
    game.world.cellAt(40, 40)->shroudByte = 1;  // never seen
    game.world.cellAt(50, 50)->shroudByte = 16; // seen once

    const auto at = [&](int x, int y) { return screen.pixel(x, y); };
    const auto draw = [&](bool blank) {
        minimap.rebuild(game.world, 0, blank);
        // The view lies a million units away, so its frame falls outside the picture and colours
        // none of the pixels read below.
        minimap.draw({0, 0, 64, 64}, {1e6f, 1e6f, 1}, 32, 32);
    };
    draw(false);
    EXPECT_EQ(at(10, 10), own);
    EXPECT_EQ(at(12, 10), enemy);
    EXPECT_EQ(at(14, 10), ground) << "cloaked";
    EXPECT_EQ(at(16, 10), ground) << "in the air";
    EXPECT_EQ(at(18, 10), 0xffa5b5c6);
    EXPECT_EQ(at(20, 10), enemy) << "a bomber is worth knowing of";
    EXPECT_EQ(at(30, 30), enemy);
    EXPECT_EQ(at(40, 40), 0xff000000);
    EXPECT_EQ(at(50, 50), ground);
    draw(true);
    EXPECT_EQ(at(12, 10), 0xff000000);
    // With the shroud off the cells' bytes no longer count, so the silo and the tank hidden before
    // must both appear.
    minimap.shroudOn = false;
    draw(false);
    EXPECT_EQ(at(40, 40), enemy);
    EXPECT_EQ(at(50, 50), enemy);
}

TEST(Minimap, PlacesThePictureAndItsPoints) {
    testworld::Game game(64, 64);
    test::TestScreen screen(400, 300);
    render::Minimap minimap(screen.renderer, test::skirmishData().tiles, test::skirmishData().colours);
    // placement() is given no world, so it knows the map's 64 by 64 cells only from this call.
    minimap.rebuild(game.world, 0, true);
    // Two whole pixels a cell fit, 64 * 2 = 128, but three do not, 192 > 150. The rest is halved:
    // 10 + (200 - 128) / 2 = 46 and 20 + (150 - 128) / 2 = 31.
    expectRect(minimap.placement({10, 20, 200, 150}), {46, 31, 128, 128});
    EXPECT_EQ(minimap.placement({0, 0, 50, 50}).w, 50);
    minimap.wholePixels = false;
    expectRect(minimap.placement({0, 0, 100, 100}), {0, 0, 100, 100});
    minimap.wholePixels = true;

    // A cell is 32 world units and 2 pixels here, so a pixel stands for 16 units: the view's
    // corner at 320, 640 lands 20 right and 40 down.
    minimap.draw({10, 20, 200, 150}, {320, 640, 2}, 640, 320);
    EXPECT_EQ(screen.pixel(46 + 20, 31 + 40), rgba(230, 230, 230)) << "the view's corner";
    float x = 0, y = 0;
    // Goes by the place of the last draw(). One pixel below the corner gives 41 * 16 = 656.
    EXPECT_TRUE(minimap.screenToWorld(46 + 20, 31 + 41, x, y));
    EXPECT_EQ(x, 320);
    EXPECT_EQ(y, 656);
    // 45 is one pixel left of the picture, and 31 + 128 is one below its last row.
    EXPECT_FALSE(minimap.screenToWorld(45, 40, x, y));
    EXPECT_FALSE(minimap.screenToWorld(60, 31 + 128, x, y));
}

// --- Marks of orders -------------------------------------------------------------------------------------

TEST(OrderFeedback, PuffsRunAtTheirOwnPace) {
    OrderFeedback marks;
    marks.addPuff(1, 1);
    EXPECT_GE(marks.puffs[0].frame, 1000) << "the game data has no puff";
    marks.puffFirstFrame = 100;
    marks.puffFrameCount = 4;
    marks.addPuff(1, 1);
    marks.update(1);
    // Eight steps that end at frame 2, tick 2 fit three steps to a frame: 2 * 3 + 2 = 8.
    EXPECT_EQ(marks.puffs[0].frame, 2) << "a long frame counts for eight steps";
    EXPECT_EQ(marks.puffs[0].tick, 2);
    for (int i = 2; i <= 10; ++i) marks.addPuff(i, i);
    marks.addPuff(11, 11);
    EXPECT_EQ(marks.puffs[0].x, 11) << "the oldest makes room";
}

TEST(OrderFeedback, MarksEndAndRestart) {
    OrderFeedback marks;
    marks.addAttackUnit(1, 7);
    marks.update(0.5);
    // The same target again restarts its mark instead of adding one, and the second addOutside()
    // moves the first, so five calls leave three marks.
    marks.addAttackUnit(1, 7);
    marks.addOutside(5, 5);
    marks.addOutside(6, 6);
    marks.addMove(1, 2, false);
    marks.hoverOutside(3, 3);
    marks.update(0);
    ASSERT_EQ(marks.markers.size(), 3u);
    EXPECT_EQ(marks.markers[0].age, 0);
    EXPECT_EQ(marks.markers[1].x, 6);
    EXPECT_GT(marks.hoverTime, 0.4f);
    // Marks live for different times: one ends within 0.65, the next between 0.65 and 0.65 + 0.11
    // = 0.76, and the third outlasts both steps.
    marks.update(0.65);
    EXPECT_EQ(marks.markers.size(), 2u);
    marks.update(0.11);
    EXPECT_EQ(marks.markers.size(), 1u);
    marks.clear();
    EXPECT_TRUE(marks.markers.empty());
}

TEST(OrderFeedback, DrawsOnlyWhatTheViewerMaySee) {
    testworld::Game game(64, 64);
    const int slot = game.unit(1, testworld::Tank, 5, 5);
    const int silo = game.building(1, testworld::Silo, 10, 10);
    test::TestScreen screen(640, 640);
    const auto drawn = [&](const OrderFeedback& marks, bool shown = true) {
        screen.clear();
        // Maps the world onto the screen one to one, so the targets placed above lie within its
        // 640 pixels. The returned flag tells the mark whether its point may be seen.
        marks.drawModern(screen.renderer, game.world, [&](float x, float y, float& sx, float& sy) {
            sx = x;
            sy = y;
            return shown;
        });
        return 640 * 640 - screen.count(0xff000000) > 20;
    };
    OrderFeedback unitMark, buildingMark, lostMark, move, outside;
    unitMark.addAttackUnit(1, slot);
    buildingMark.addAttackBuilding(1, silo);
    lostMark.addAttackUnit(1, 5000);
    move.addMove(100, 100, false);
    outside.addOutside(100, 100);
    EXPECT_TRUE(drawn(unitMark));
    EXPECT_TRUE(drawn(buildingMark));
    EXPECT_FALSE(drawn(lostMark));
    EXPECT_TRUE(drawn(move));
    EXPECT_TRUE(drawn(outside));
    EXPECT_FALSE(drawn(move, false));
    // The unit is looked up at each draw, so cloaking hides the mark without a call to
    // OrderFeedback, while the unit's own side goes on seeing it.
    game.at(1, slot).flags |= game::unit::Cloaked;
    EXPECT_FALSE(drawn(unitMark));
    game.world.viewSide = 1;
    EXPECT_TRUE(drawn(unitMark));
}

// --- Skin ------------------------------------------------------------------------------------------------

TEST(UiSkin, ScaleHouseAndTextures) {
    EXPECT_EQ(UiSkin::scaleFor(1280, 800), 1.5f);
    EXPECT_EQ(UiSkin::scaleFor(100, 100), 1);
    EXPECT_EQ(UiSkin::scaleFor(8000, 5000), 4);

    render::HouseColours colours{};
    for (int i = 0; i < 16; ++i) {
        // 7 and 16 share no divisor, so i * 7 % 16 takes each value from 0 to 15 once. The accents
        // 120 and 50 are thus entries 12 and 5 by brightness, not by position. The alpha of 0 must
        // not reach them.
        colours[0][static_cast<std::size_t>(i)] = rgba(10 * (i * 7 % 16), 0, 0, 0); // out of order
        colours[3][static_cast<std::size_t>(i)] = rgba(0, 10 * i, 0);
    }
    test::TestScreen screen(100, 100);
    UiSkin skin(screen.renderer, nullptr, colours);
    EXPECT_EQ(skin.accent, rgba(120, 0, 0));
    EXPECT_EQ(skin.accentDark, rgba(50, 0, 0));
    EXPECT_EQ(skin.houseColour(3), rgba(0, 120, 0));
    skin.setHouse(3);
    // A house out of range falls back to 0 and does not keep the 3 set just before.
    skin.setHouse(16);
    EXPECT_EQ(skin.house, 0);

    skin.button({0, 0, 40, 20}, UiSkin::Icon::Gear, UiSkin::State::Normal);
    skin.button({50, 50, 40, 20}, UiSkin::Icon::Gear, UiSkin::State::Normal);
    // Position is no part of the cache's key: two buttons alike in size, icon, state and house
    // share one picture.
    EXPECT_EQ(skin.bakedCache.size(), 1u);
    skin.setHouse(3);
    skin.button({0, 0, 40, 20}, UiSkin::Icon::Gear, UiSkin::State::Normal);
    EXPECT_EQ(skin.bakedCache.size(), 2u);
    skin.setScale(2);
    skin.well({0, 0, 0, 0});
    EXPECT_EQ(skin.bakedCache.size(), 1u) << "another scale starts anew";
    EXPECT_EQ(skin.bakedCache.begin()->second.width, 4);
    // The widths 5 to 605 need a picture each. With the one above, 601 are held before the last
    // call, which empties the cache and leaves only its own.
    for (int i = 0; i < 601; ++i) skin.well({0, 0, 5.0f + static_cast<float>(i), 4});
    EXPECT_EQ(skin.bakedCache.size(), 1u) << "and so does a full cache";
}

TEST(UiSkin, ClockUncoversAQuarter) {
    test::TestScreen screen(100, 100);
    UiSkin skin(screen.renderer, nullptr, test::skirmishData().colours);
    const auto plain = [&](render::Colour colour) {
        return skin.upload(std::vector<render::Colour>(16, colour), 4, 4);
    };
    UiSkin::Tex white = plain(0xffffffff), grey = plain(0xff808080);
    render::Sprite picture, underlay;
    picture.colour = white.texture;
    underlay.colour = grey.texture;
    // The hand starts at the top and runs clockwise round the middle, (50, 40), so a quarter
    // uncovers the upper right alone. The point (55, 35) tests close to the middle.
    skin.clock(&picture, &underlay, {0, 0, 100, 80}, 0.25f);
    EXPECT_EQ(screen.pixel(80, 10), 0xffffffff);
    EXPECT_EQ(screen.pixel(55, 35), 0xffffffff);
    EXPECT_EQ(screen.pixel(80, 70), 0xff808080);
    EXPECT_EQ(screen.pixel(20, 10), 0xff808080);
    skin.clock(&picture, &underlay, {0, 0, 100, 80}, 0);
    EXPECT_EQ(screen.pixel(80, 10), 0xff808080);
    skin.clock(&picture, &underlay, {0, 0, 100, 80}, 1);
    EXPECT_EQ(screen.pixel(20, 10), 0xffffffff);
    UiSkin::drop(white);
    UiSkin::drop(grey);
}

TEST(UiSkin, IconDistances) {
    using enum UiSkin::Icon;
    // Distances are negative inside an icon and positive outside. No icon, or a number past the
    // last, is far from every point, so nothing would be painted.
    EXPECT_EQ(render::iconSd(None, 0.5f, 0.5f), 1e9f);
    EXPECT_EQ(render::iconSd(UiSkin::Icon{27}, 0.5f, 0.5f), 1e9f);
    // The numbers fit a ring of radius 0.38 and half width 0.05: the middle is 0.38 - 0.05 = 0.33
    // outside it, and 0.88 lies on its centre line, 0.05 deep.
    EXPECT_NEAR(render::iconSd(Coin, 0.5f, 0.5f), 0.33f, 1e-5f);
    EXPECT_NEAR(render::iconSd(Coin, 0.88f, 0.5f), -0.05f, 1e-5f);
    EXPECT_NEAR(render::iconSd(Gear, 0.5f, 0.5f), 0.12f, 1e-5f);
    for (int icon = 1; icon <= 26; ++icon) {
        int inside = 0;
        for (int i = 0; i < 400; ++i) {
            // Samples the middles of a 20 by 20 grid: the step is 0.05 and half of it 0.025, so u
            // and v run from 0.025 to 0.975.
            const float u = static_cast<float>(i % 20) / 20 + 0.025f,
                        v = static_cast<float>(i / 20) / 20 + 0.025f;
            inside += render::iconSd(UiSkin::Icon{icon}, u, v) < 0;
        }
        // An icon that is nearly empty, or has inside and outside swapped, falls out of these
        // bounds of about 6 and 60 percent.
        EXPECT_TRUE(inside > 25 && inside < 240) << icon << " covers " << inside << " of 400";
        EXPECT_GT(render::iconSd(UiSkin::Icon{icon}, 0, 0), 0) << icon;
    }
}
