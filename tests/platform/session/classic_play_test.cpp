// The original look with the older game's panels, played with the mouse in windows of several sizes.
#include "platform/session/running_game.h"

using namespace vyr;
using platform::Settings;

namespace {

class ClassicPlay : public test::RunningGame {
protected:
    ClassicPlay() { settings.graphics = Settings::kOriginalLook; }

    game::World& world() const { return *session->world; }
    void deployBase() {
        for (const game::Unit& unit : liveUnits(world().sides[0]))
            if (world().kindOf(unit) == game::kind::Mcv) world().orderDeploy(0, static_cast<int>(unit.slot));
        ticks(200);
    }
    // Places in the picture, counted from its right edge and top.
    SDL_FPoint panel(float fromRight, float y) const {
        const auto right = static_cast<float>(session->fieldWidth + 160);
        const SDL_FPoint origin = session->toScreen(0, 0), next = session->toScreen(1, 0);
        const float scale = next.x - origin.x;
        return {origin.x + (right - fromRight) * scale, origin.y + (y - 20) * scale};
    }
    void clickPanel(float fromRight, float y, Uint8 button = SDL_BUTTON_LEFT) {
        click(panel(fromRight, y), button);
    }
    SDL_FPoint cell(int x, int y) const {
        return session->toScreen(static_cast<float>(x * 32 + 16) - session->camera.x,
                                 static_cast<float>(y * 32 + 16) - session->camera.y);
    }
};

TEST_F(ClassicPlay, ABuildingIsOrderedInTheStripAndPlacedOnTheGround) {
    start(skirmish());
    deployBase();
    const auto options = world().buildableBuildings(0);
    ASSERT_GE(options.size(), 2u);
    frames(1);
    clickPanel(109, 184 + 47 + 20); // the second of the building strip
    ticks(2);
    ASSERT_TRUE(world().buildingQueue(0).active);
    const int type = world().buildingQueue(0).type;
    EXPECT_EQ(type, options[1].type);
    clickPanel(109, 184 + 47 + 20, SDL_BUTTON_RIGHT); // holds it, and once more lets it go
    ticks(2);
    EXPECT_TRUE(world().buildingQueue(0).onHold);
    clickPanel(109, 184 + 47 + 20);
    for (int i = 0; i < 200 && !world().buildingQueue(0).ready; ++i) ticks(20);
    ASSERT_TRUE(world().buildingQueue(0).ready);

    clickPanel(109, 184 + 20); // wherever in the strip
    EXPECT_EQ(session->input.placing, type);
    const game::Building& yard = *liveBuildings(world().sides[0]).begin();
    session->centreViewOn(static_cast<float>(yard.cellX * 32), static_cast<float>(yard.cellY * 32));
    const auto count = [&] {
        int found = 0;
        for ([[maybe_unused]] const game::Building& building : liveBuildings(world().sides[0])) ++found;
        return found;
    };
    const int before = count();
    for (int y = yard.cellY - 4; y <= yard.cellY + 4 && count() == before; ++y)
        for (int x = yard.cellX - 4; x <= yard.cellX + 4 && count() == before; ++x)
            if (world().canPlaceBuilding(0, type, x, y, nullptr)) {
                click(cell(x, y), SDL_BUTTON_LEFT);
                ticks(3);
            }
    EXPECT_EQ(count(), before + 1);
}

// A finger held on an icon opens a menu; beside the icons there is nothing to choose.
TEST_F(ClassicPlay, OnlyIconsHaveAFingersMenu) {
    using Icon = platform::Session::TouchIcon;
    start(skirmish());
    deployBase();
    frames(1);
    const auto icon = [&](float fromRight, float y) {
        const SDL_FPoint at = panel(fromRight, y);
        return session->touchIcon(at.x, at.y);
    };
    ASSERT_FALSE(world().buildableBuildings(0).empty());
    ASSERT_TRUE(world().buildableUnits(0).empty());
    EXPECT_EQ(icon(109, 184 + 20), Icon::Single);
    EXPECT_EQ(icon(47, 184 + 20), Icon::None) << "an empty place of the unit strip";
    EXPECT_EQ(icon(5, 100), Icon::None) << "beside the radar";
}

// With the mouse of the older game one button selects, orders and chooses the primary factory.
TEST_F(ClassicPlay, AClickSelectsABuilding) {
    settings.controls = false;
    start(skirmish());
    deployBase();
    game::Building& yard = *liveBuildings(world().sides[0]).begin();
    session->centreViewOn(static_cast<float>(yard.cellX * 32), static_cast<float>(yard.cellY * 32));
    session->deselectAll();
    yard.flags |= game::building::BuildingUp;
    click(cell(yard.cellX, yard.cellY), SDL_BUTTON_LEFT);
    EXPECT_FALSE(yard.selected);
    yard.flags &= ~game::building::BuildingUp;
    click(cell(yard.cellX, yard.cellY), SDL_BUTTON_LEFT);
    EXPECT_TRUE(yard.selected);
}

// The whole window answers: what is enlarged on the screen is led back to the same places.
TEST_F(ClassicPlay, UnitsAreSelectedAndSentInEveryPictureSize) {
    for (const char* resolution : {"auto", "640x400", "800x500"}) {
        settings.resolution = resolution;
        start(skirmish());
        game::Unit& unit = tank();
        const int x = game::cellOf(unit.x), y = game::cellOf(unit.y);
        click(cell(x, y), SDL_BUTTON_LEFT);
        EXPECT_TRUE(unit.selected) << resolution;
        click(cell(x, y - 3), settings.controls ? SDL_BUTTON_RIGHT : SDL_BUTTON_LEFT);
        ticks(200);
        EXPECT_EQ(game::cellOf(unit.y), y - 3) << resolution;
    }
}

// The battlefield is only a part of the picture, and the picture has its own resolution.
TEST_F(ClassicPlay, AWishedCellStartsInTheMiddleOfTheBattlefield) {
    platform::SessionConfig config;
    config.at = {32, 30};
    start(skirmish(), config);
    EXPECT_NEAR(session->camera.x + static_cast<float>(session->fieldWidth) / 2, 32 * 32, 1);
    EXPECT_NEAR(session->camera.y + static_cast<float>(session->fieldHeight) / 2, 30 * 32, 1);
}

TEST_F(ClassicPlay, AnotherResolutionShowsTheSamePlace) {
    start(skirmish());
    const render::Camera before = session->camera;
    session->setPaused(true);
    for (const std::string& resolution : Settings::resolutionChoices()) {
        settings.resolution = resolution;
        frames(1); // the map's edge pushes the view of the largest
    }
    settings.resolution = "auto";
    frames(1);
    EXPECT_NEAR(session->camera.x, before.x, 1);
    EXPECT_NEAR(session->camera.y, before.y, 1);
}

} // namespace
