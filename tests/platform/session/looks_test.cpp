// A player may change the look while the game runs. What they see must not depend on the way there.
#include "game/saves/world_state.h"
#include "render3d/core/gpu.h"
#include "running_game.h"

#include <cstdlib>
#include <filesystem>
#include <map>
#include <utility>

namespace vyr::test {

// Draws real sessions into a texture of a hidden window and compares the pictures. A test sets up
// settings, gets a session from begin and lets picture draw some frames. The session goes on
// reading this same settings object, so changing it here changes the look of a running game.
class SlowLooks : public testing::Test {
protected:
    explicit SlowLooks(int width = 1280, int height = 800) : screen(width, height) {
        render::ArtPack::setUserDir(CORVANE_SAMPLE_DIR "/artpacks");
    }
    // The directory is shared by the whole process; left as it was, it would give the sample packs
    // to tests that come later.
    ~SlowLooks() override { render::ArtPack::setUserDir(""); }

    // One world and one place, drawn after each of these looks was on for a few frames.
    std::unique_ptr<Session> begin(int look) {
        settings.graphics = look;
        GameStart wanted;
        wanted.map = "V1V1.MAP";
        auto game = std::make_unique<Session>(
            screen.renderer, std::make_unique<GameData>(loadGameData(CORVANE_SAMPLE_DIR "/data", wanted)),
            settings, nullptr, nullptr, SessionConfig{});
        // A fixed step makes the pictures independent of how fast the machine draws.
        game->fixedFrameSeconds = 1.0 / 30;
        // Holds the world still, so that two pictures differ by the look and not by what happened
        // between them. Tests that need movement turn it off again.
        game->tacticalPause = true;
        return game;
    }
    void frame(Session& game) {
        SDL_SetRenderTarget(screen.renderer, nullptr); // only the window's own frames free what they used
        SDL_RenderPresent(screen.renderer);
        SDL_SetRenderTarget(screen.renderer, screen.target);
        game.update();
        SDL_SetRenderDrawColor(screen.renderer, 0, 0, 0, 255);
        SDL_RenderClear(screen.renderer);
        ui.beginFrame();
        game.render(ui);
        ui.endFrame();
    }
    // Draws the given number of frames and returns the last as a surface that the caller must
    // destroy. The default of 8 leaves time for things that ease in. The name serves for the file
    // when screenshots are wanted.
    SDL_Surface* picture(Session& game, const std::string& name, int frames = 8) {
        for (int i = 0; i < frames; ++i) {
            // Repeated before each frame, so that the picture shows the same place whatever has
            // moved the view since.
            game.centreViewOn(centre.x, centre.y);
            frame(game);
        }
        SDL_Surface* drawn = SDL_RenderReadPixels(screen.renderer, nullptr);
        // One known layout of four bytes a pixel, with green as the second byte, lets the
        // comparisons below work on plain bytes.
        SDL_Surface* result = SDL_ConvertSurface(drawn, SDL_PIXELFORMAT_ABGR8888);
        SDL_DestroySurface(drawn);
        if (const char* folder = std::getenv("CORVANE_SCREENSHOTS"))
            SDL_SavePNG(result, (std::string(folder) + "/" + name + ".png").c_str());
        return result;
    }
    // The mean difference of a channel.
    static double difference(const SDL_Surface* a, const SDL_Surface* b) {
        // Goes by pitch, as rows may be longer than their pixels, and takes both pictures to be of
        // the same size. Alpha counts as a channel too: if one pixel in a hundred changes by 50 in
        // red, green and blue, the result is 150 / 4 / 100 = 0.375.
        double sum = 0;
        for (int y = 0; y < a->h; ++y)
            for (int x = 0; x < 4 * a->w; ++x)
                sum += std::abs(static_cast<const Uint8*>(a->pixels)[y * a->pitch + x] -
                                static_cast<const Uint8*>(b->pixels)[y * b->pitch + x]);
        return sum / (4.0 * a->w * a->h);
    }

    Settings settings;
    SDL_FPoint centre{500, 450}; // of the view, world pixels
    // The game's own window; no other can show the 3D look.
    struct Window {
        SDL_Window* window = nullptr;
        SDL_Renderer* renderer = nullptr;
        SDL_Texture* target = nullptr;
        Window(int width, int height) {
            // The hint has to be there before SDL_Init, which chooses the driver.
            SDL_SetHint(SDL_HINT_VIDEO_DRIVER, "offscreen");
            SDL_Init(SDL_INIT_VIDEO);
            if (!render3d::createWindowAndRenderer("test", width, height, SDL_WINDOW_HIDDEN, window,
                                                   renderer))
                throw std::runtime_error(SDL_GetError());
            target = render::createTargetTexture(renderer, width, height, "test screen");
            SDL_SetRenderTarget(renderer, target);
        }
        // The texture belongs to the renderer and the renderer to the window, so they go in this
        // order. SDL counts the starts of a subsystem, and this takes back the one made in the
        // constructor.
        ~Window() {
            SDL_DestroyTexture(target);
            SDL_DestroyRenderer(renderer);
            SDL_DestroyWindow(window);
            SDL_QuitSubSystem(SDL_INIT_VIDEO);
        }
    } screen;
    // Declared after the screen because it uses its renderer; so it is also destroyed before it.
    Ui ui{screen.renderer};
};

TEST_F(SlowLooks, LookTheSameHoweverTheyWereReached) {
    settings.tacticalPause = true;
    settings.wildlife = false;
    settings.smoothCamera = false;
    // One picture of each look from a session that never had another, as the measure for the
    // running game below.
    std::map<int, SDL_Surface*> fresh;
    for (const int look : {Settings::k3dLook, Settings::kOriginalLook, Settings::kEnhancedLook})
        fresh[look] = picture(*begin(look), "fresh" + std::to_string(look));

    const auto game = begin(Settings::kOriginalLook);
    // Changing the look must not touch the game itself, so the hash has to stay the same through
    // all steps.
    const auto hash = game::worldStateHash(*game->world);
    int step = 0;
    // The way leads up to the 3D look and back, so the two flat looks are drawn both before and
    // after it.
    for (const int look : {Settings::kOriginalLook, Settings::kEnhancedLook, Settings::k3dLook,
                           Settings::kEnhancedLook, Settings::kOriginalLook}) {
        settings.graphics = look;
        SDL_Surface* now = picture(*game, "step" + std::to_string(++step));
        EXPECT_LT(difference(now, fresh[look]), 0.5) << "step " << step;
        EXPECT_EQ(game::worldStateHash(*game->world), hash);
        SDL_DestroySurface(now);
    }
    for (const auto& [look, surface] : fresh) SDL_DestroySurface(surface);
}

TEST_F(SlowLooks, AClickIn3dGoesPastAnAircraft) {
    settings.tacticalPause = true;
    centre = {550, 600}; // open ground
    const auto game = begin(Settings::k3dLook);
    SDL_DestroySurface(picture(*game, "no aircraft", 2));
    // Takes ten points, 20 to 110 screen pixels above the place, and notes which ground a click
    // there would mean. Whole numbers keep tiny differences of rounding out of the comparison.
    const auto clicks = [&] { // on what is seen above that place
        std::vector<int> found;
        SDL_FPoint at{}, meant{};
        EXPECT_TRUE(game->worldToScreen(centre.x, centre.y, at.x, at.y));
        for (int up = 20; up < 120; up += 10) {
            game->screenToWorld(at.x, at.y - static_cast<float>(up), meant.x, meant.y, true);
            found.push_back(static_cast<int>(std::lround(meant.y)));
        }
        return found;
    };
    const std::vector<int> before = clicks();
    int type = 0;
    while (!game::kind::isAircraft(game->data->templates.unit(type).kind)) ++type;
    const int slot = game->world->addUnit(0, type, 17, 18, 17, 18, 0, 0);
    ASSERT_GE(slot, 0);
    game::Unit& flyer = game->world->sides[0].units[static_cast<std::size_t>(slot)];
    // Pixel 550, 600 lies in cell 17, 18, where the unit was added, and is the centre of the view.
    // At a height of 60 pixels the aircraft is drawn above that place, where the clicks go.
    flyer.x = game::fromPixel(550);
    flyer.y = game::fromPixel(600);
    flyer.z = game::fromPixel(60);
    SDL_DestroySurface(picture(*game, "aircraft", 2));
    EXPECT_EQ(clicks(), before);
}

TEST_F(SlowLooks, SoldiersAreSeenAsModelsAndAsPictures) {
    settings.tacticalPause = true;
    settings.wildlife = false;
    settings.smoothCamera = false;
    // Choice 0 asks for no models, 1 for models of infantry, 2 for the console's models and 3 for
    // a pack that does not exist. Whichever it is, something must be drawn.
    for (const int choice : {0, 1, 2, 3}) {
        settings.infantry3d = choice == 1;
        settings.modelPack = choice == 3 ? "gone" : ""; // then another one serves
        settings.models3d = choice == 2;                // from the console's disc, of which there is none
        const auto game = begin(Settings::k3dLook);
        int type = 0;
        while (!game->data->templates.unit(type).isInfantry) ++type;
        // Cell 15, 14 begins at pixel 480, 448 and so contains the centre of the view, 500, 450.
        const int slot = game->world->addUnit(0, type, 15, 14, 15, 14, 0, 0);
        ASSERT_GE(slot, 0);
        game::Unit& soldier = game->world->sides[0].units[static_cast<std::size_t>(slot)];
        soldier.flags &= ~game::unit::Hidden;
        SDL_Surface* with = picture(*game, "soldier" + std::to_string(choice));
        // The same session is drawn again with just this flag changed, so the difference can come
        // from nothing but the soldier.
        soldier.flags |= game::unit::Hidden;
        SDL_Surface* without = picture(*game, "nobody" + std::to_string(choice));
        // A soldier covers few pixels. The picture has 1280 * 800 * 4 = 4096000 values, so 0.001
        // stands for a sum of about 4100.
        EXPECT_GT(difference(with, without), 0.001) << "choice " << choice;
        SDL_DestroySurface(with);
        SDL_DestroySurface(without);
    }
}

TEST_F(SlowLooks, ThePlaceLookedForLiesBesideTheTranslucentPanels) {
    settings.panelTransparency = 2;
    centre.x = 530; // far enough from the map's edge
    settings.tacticalPause = true;
    const auto game = begin(Settings::k3dLook);
    SDL_DestroySurface(picture(*game, "beside"));
    float x = 0, y = 0;
    // The middle of the field beside the panels is meant, not that of the wider view that goes on
    // beneath them.
    game->screenToWorld(static_cast<float>(game->fieldWidth) / 2, static_cast<float>(game->fieldHeight) / 2,
                        x, y, false);
    EXPECT_NEAR(x, centre.x, 8);
    EXPECT_NEAR(y, centre.y, 8);
}

TEST_F(SlowLooks, TheMapsCornersCanBeScrolledOutFromUnderTranslucentPanels) {
    settings.panelTransparency = 2;
    settings.tacticalPause = true;
    settings.mapSurroundings = false;
    settings.shroudLook = 0;
    for (const int look : {Settings::kEnhancedLook, Settings::k3dLook}) {
        const auto game = begin(look);
        game->fixedFrameSeconds = 1; // the drawn view has arrived after one frame
        for (int i = 0; i < 3; ++i) frame(*game);
        // If the view did not reach under the panels, the rest would prove nothing.
        ASSERT_GT(game->viewWidth, game->fieldWidth);
        const auto corner = [&](int column) {
            // Far more than any way across the map, so the view stops at its limit: bottom left
            // for column 0, otherwise bottom right.
            game->panView(column == 0 ? -1e5f : 1e5f, 1e5f);
            for (int i = 0; i < 3; ++i) frame(*game);
            SDL_FPoint at{};
            EXPECT_TRUE(game->worldToScreen(static_cast<float>(32 * column),
                                            static_cast<float>(32 * game->world->height), at.x, at.y));
            return at.x;
        };
        // The left corner must come into the window, and the right one must come out to the left
        // of the panel. 8 pixels are allowed for inexact drawing.
        EXPECT_GT(corner(0), -8) << look;
        EXPECT_LT(corner(game->world->width), static_cast<float>(game->fieldWidth + 8)) << look;
    }
}

// The older view ends at the map's edge, the 3D one further out.
TEST_F(SlowLooks, AGlanceAtTheOlderViewLeavesThe3dViewWhereItWas) {
    settings.classicView = 1;
    settings.mapSurroundings = settings.reimagined = true;
    settings.terrain3d = 2;
    const auto game = begin(Settings::k3dLook);
    // Holds the older view for a moment, moves it if asked to, and lets go. The updates between
    // are needed for the session to act on the press, the movement and the release. Returns where
    // the older view stood.
    const auto glance = [&](float movedMeanwhile) {
        game->classicPeekPress(true);
        game->update();
        game->panView(movedMeanwhile, 0);
        game->update();
        const float shown = game->camera.x;
        game->classicPeekPress(false);
        game->update();
        return shown;
    };
    for (const float zoom : {0.5f, 1.0f}) {
        game->camera.zoom = zoom;
        for (int i = 0; i < 3; ++i) frame(*game);
        game->panView(-1e5f, -1e5f);
        frame(*game);
        const render::Camera corner = game->camera;
        // The 3D view was pushed to the top left, beyond the map's edge, where the older one
        // cannot follow; so the older one must stand further right.
        EXPECT_GT(glance(0), corner.x);
        // Compared exactly: the old place has to be brought back, not worked out again from the
        // older view, which would lose the part beyond the edge.
        EXPECT_EQ(game->camera.x, corner.x) << zoom;
        EXPECT_EQ(game->camera.y, corner.y) << zoom;
    }
    // EXPECT_EQ takes its arguments by reference, so camera.x is read after the glance is over and
    // the 3D view is back.
    EXPECT_EQ(glance(60), game->camera.x); // where the player went
}

TEST_F(SlowLooks, TheGroundUnderThePointerStaysThereWhenTheViewComesNearer) {
    settings.tacticalPause = settings.tiltWithZoom = true;
    settings.terrain3d = 0;
    const auto game = begin(Settings::k3dLook);
    game->fixedFrameSeconds = 1; // the drawn view has arrived after one frame
    game->centreViewOn(1000, 1000);
    for (int i = 0; i < 3; ++i) frame(*game);
    // Away from the middle, since a zoom around the middle would look right there by chance.
    const SDL_FPoint pointer{200, 150};
    SDL_FPoint ground{}, now{};
    game->screenToWorld(pointer.x, pointer.y, ground.x, ground.y, false);
    // Ten steps of 1.1 make the view about 2.6 times as near. The tilt changes on the way, which
    // is why the place may be off by some pixels below.
    for (int i = 0; i < 10; ++i) game->zoomAround(1.1f, pointer.x, pointer.y);
    for (int i = 0; i < 3; ++i) frame(*game);
    ASSERT_TRUE(game->worldToScreen(ground.x, ground.y, now.x, now.y));
    EXPECT_NEAR(now.x, pointer.x, 25);
    EXPECT_NEAR(now.y, pointer.y, 25);
}

// On its way from cell to cell a unit may stand over one that it does not hold.
TEST_F(SlowLooks, AClickIn3dFindsAMovingUnit) {
    const auto game = begin(Settings::k3dLook);
    game->fixedFrameSeconds = 1; // the drawn view has arrived after one frame
    game::Unit& unit = *liveUnits(game->world->sides[0]).begin();
    // 36 pixels from the start of its cell is 4 pixels into the next one, while cellX stays. With
    // cellX 10 the unit stands at 356, in cell 11, yet a click on it must lead to cell 10, pixels
    // 320 to 351.
    unit.x = (unit.cellX * 32 + 36) << 16;
    const auto x = static_cast<float>(game::pixelOf(unit.x)), y = static_cast<float>(game::pixelOf(unit.y));
    game->centreViewOn(x, y);
    for (int i = 0; i < 3; ++i) frame(*game);
    SDL_FPoint at{}, met{};
    ASSERT_TRUE(game->worldToScreen(x, y, at.x, at.y));
    game->screenToWorld(at.x, at.y, met.x, met.y, true);
    EXPECT_EQ(static_cast<int>(met.x) / 32, unit.cellX);
}

TEST_F(SlowLooks, AMapSeenWholeIn3dCannotBeScrolledOutOfTheWindow) {
    settings.shroudLook = 1; // the storm around it lets it lie anywhere
    settings.tacticalPause = true;
    const auto game = begin(Settings::k3dLook);
    game->camera.zoom = 0.3f;
    game->fixedFrameSeconds = 1; // the drawn view has arrived after one frame
    for (int i = 0; i < 3; ++i) frame(*game);
    // Takes 0 or 1 for each direction and returns where that corner of the map is on the screen.
    const auto corner = [&](int x, int y) {
        SDL_FPoint at{};
        EXPECT_TRUE(game->worldToScreen(static_cast<float>(32 * x * game->world->width),
                                        static_cast<float>(32 * y * game->world->height), at.x, at.y));
        return at;
    };
    const float before = corner(0, 0).x;
    for (const float way : {-1.0f, 1.0f}) {
        for (int i = 0; i < 60; ++i) {
            // Forty pushes of 200 go well past the limit, and the twenty updates after them let
            // the view come to rest before it is measured.
            if (i < 40) game->panView(way * 200, way * 200, true);
            game->update();
        }
        frame(*game);
        EXPECT_GT(std::abs(corner(0, 0).x - before), 50); // it moves, though
        // All four corners are checked after each way, as a view stopped correctly on one side
        // could still have lost the other.
        for (const SDL_FPoint at : {corner(0, 0), corner(1, 0), corner(0, 1), corner(1, 1)}) {
            EXPECT_GT(at.x, -3);
            EXPECT_GT(at.y, -3);
            EXPECT_LT(at.x, static_cast<float>(game->fieldWidth + 3));
            EXPECT_LT(at.y, static_cast<float>(game->fieldHeight + 3));
        }
    }
}

// Without the effects of the reimagined look a ball of fire is a heap of flat pictures, half of them soot.
TEST_F(SlowLooks, FireIsBrighterThanItsSoot) {
    settings.reimagined = settings.wildlife = false;
    centre = {550, 600}; // open ground
    const auto game = begin(Settings::k3dLook);
    SDL_DestroySurface(picture(*game, "before"));
    const auto& names = game->data->templates.explosionNames;
    const auto blast = std::ranges::find(names, "EX_BUILDING");
    ASSERT_NE(blast, names.end());
    // The explosion needs a running game to burn. It is placed on the centre of the view, and
    // twelve frames of 1/30 second show it after 0.4 seconds.
    game->tacticalPause = false;
    game->world->addExplosion(0, static_cast<int>(blast - names.begin()), 550, 600);
    SDL_Surface* fire = picture(*game, "fire", 12);
    int bright = 0;
    const int x0 = game->fieldWidth / 2, y0 = game->fieldHeight / 2;
    // Looks at 40 by 40 pixels around the middle of the field and counts those whose green is
    // above 200. Green is high in yellow and white flames but low in soot. More than 100 of the
    // 1600 must be bright.
    for (int y = y0 - 20; y < y0 + 20; ++y)
        for (int x = x0 - 20; x < x0 + 20; ++x)
            bright += static_cast<const Uint8*>(fire->pixels)[y * fire->pitch + 4 * x + 1] > 200;
    EXPECT_GT(bright, 100);
    SDL_DestroySurface(fire);
}

// The same fixture with a small window, as its tests draw many pictures. They count changed pixels
// instead of taking a mean, because an option may change just a small part of the picture
// strongly.
class SlowSwitches : public SlowLooks {
protected:
    SlowSwitches() : SlowLooks(480, 320) { setenv("VYR_SAND_DRIFT_ACT", "1", 1); } // a gust just now

    // Pixels of the battlefield that are not the same.
    static int changed(const SDL_Surface* a, const SDL_Surface* b, int width) {
        // Looks at the first width columns, which leaves out the panels when the field's width is
        // given. A pixel counts once if red, green or blue differs by more than 3: 100 against 103
        // is the same, 100 against 104 is not. Alpha is ignored.
        int count = 0;
        for (int y = 0; y < a->h; ++y)
            for (int x = 0; x < width; ++x) {
                const auto at = [&](const SDL_Surface* from, int channel) {
                    return static_cast<const Uint8*>(from->pixels)[y * from->pitch + 4 * x + channel];
                };
                bool same = true;
                for (int i = 0; i < 3; ++i) same &= std::abs(at(a, i) - at(b, i)) <= 3;
                count += !same;
            }
        return count;
    }
};

// An option that a player can switch, and that changes nothing, is a promise not kept.
TEST_F(SlowSwitches, EachOfThe3dLookChangesThePicture) {
    const struct {
        const char* name;
        void (*change)(Settings&);
    } switches[] = {
        {"tiles", [](Settings& s) { s.terrain3d = 0; }},
        {"designed ground", [](Settings& s) { s.terrain3d = 1; }},
        {"sun shadows", [](Settings& s) { s.shadows3d = false; }},
        {"models of infantry", [](Settings& s) { s.infantry3d = 1; }},
        {"infantry size", [](Settings& s) { s.infantryScale = 150; }},
        {"reimagined", [](Settings& s) { s.reimagined = false; }},
        {"no stones and plants", [](Settings& s) { s.groundDetail = 0; }},
        {"some stones and plants", [](Settings& s) { s.groundDetail = 1; }},
        {"dust haze", [](Settings& s) { s.dustHaze = false; }},
        {"aerial haze", [](Settings& s) { s.aerialHaze = false; }},
        {"sand drift", [](Settings& s) { s.sandDrift = false; }},
        {"no land around the map", [](Settings& s) { s.mapSurroundings = false; }},
        {"much land around the map", [](Settings& s) { s.mapSurroundingsFull = true; }},
        {"realistic grade", [](Settings& s) { s.naturalGrade = true; }},
        {"photo terrain", [](Settings& s) { s.photoTerrain = false; }},
        {"ambient occlusion", [](Settings& s) { s.ambientOcclusion = false; }},
        {"black shroud", [](Settings& s) { s.shroudLook = 0; }},
        {"classic lighting", [](Settings& s) { s.lighting = 0; }},
        {"dusk", [](Settings& s) { s.timeOfDay = 2; }},
        {"half the resolution", [](Settings& s) { s.resolution3d = 50; }},
        {"anti-aliasing", [](Settings& s) { s.msaa = 4; }},
        {"health bars", [](Settings& s) { s.healthBars = 0; }},
    };
    settings.applyPreset(Settings::GraphicsPreset::ThreeD);
    // The preset comes first, and these lines then set a starting point from which each switch
    // below has something to change, such as msaa from 1 to 4.
    settings.wildlife = settings.smoothCamera = settings.mapSurroundingsFull = settings.naturalGrade = false;
    settings.shroudLook = 1;
    settings.resolution3d = 100;
    settings.msaa = 1;
    centre = {640, 1900}; // sand and rock at the map's edge
    const Settings before = settings;
    const auto game = begin(Settings::k3dLook);
    game->camera.zoom = 0.78f;
    // Cells 14 to 25 across and 52 to 63 down are pixels 448 to 831 and 1664 to 2047, the ground
    // around the centre of the view.
    for (int y = 52; y < 64; ++y)
        for (int x = 14; x < 26; ++x) game->world->cellAt(x, y)->shroudByte = 0;
    int count = 0;
    for (game::Unit& unit : liveUnits(game->world->sides[0])) { // all meet on this sand
        // Rows of five, 45 pixels apart: with count 7 a unit comes to 560 + 90 = 650 and 1850 + 45
        // = 1895.
        unit.x = (560 + 45 * (count % 5)) << 16;
        unit.y = (1850 + 45 * (count / 5)) << 16;
        ++count;
    }
    SDL_DestroySurface(picture(*game, "switches", 20)); // what eases in is there
    game->fixedFrameSeconds = 1e-6;                     // nothing moves any more
    const auto drawn = [&](const std::string& name) { return picture(*game, name, 2); };
    SDL_Surface* const usual = drawn("switch usual");
    SDL_Surface* const again = drawn("switch again");
    const int width = game->fieldWidth;
    // Two pictures with the same settings must agree almost entirely, or the changes found below
    // could be mere unrest in the picture.
    ASSERT_LT(changed(again, usual, width), 10);
    SDL_DestroySurface(again);
    std::map<std::string, SDL_Surface*> pictures{{"usual", usual}};
    for (const auto& each : switches) {
        each.change(settings);
        SDL_Surface* const now = drawn(std::string("switch ") + each.name);
        // Compared with the usual picture and with those of all earlier switches, so two options
        // that do the same are noticed as well. For the 22 switches that makes 253 comparisons.
        for (const auto& [name, other] : pictures)
            EXPECT_GT(changed(now, other, width), 40) << each.name << " and " << name;
        // The map keeps the surface until the end, for the comparisons still to come. The names
        // must differ, or one surface would replace another and never be destroyed.
        pictures[each.name] = now;
        // Without this the changes would add up, and a picture would no longer show one option
        // alone.
        settings = before;
    }
    for (const auto& [name, surface] : pictures) SDL_DestroySurface(surface);
}

// The older view hides the 3D one for a while; then nobody waits for the storm to clear.
TEST_F(SlowSwitches, WhatWasExploredMeanwhileIsSeenAtOnce) {
    settings.applyPreset(Settings::GraphicsPreset::ThreeD);
    settings.wildlife = settings.smoothCamera = settings.mapSurroundings = false;
    settings.shroudLook = 1;
    settings.msaa = 1;
    centre = {1500, 1400}; // far from the player's base
    const auto game = begin(Settings::k3dLook);
    game->world->ticks = 100;
    SDL_Surface* const storm = picture(*game, "storm", 2);
    // The clock jumps without the world being played, which to the view looks like a long time in
    // which it was not drawn.
    game->world->ticks += 500;
    game->world->revealMap();
    // A single frame, as more would give the storm time to clear in the ordinary way.
    SDL_Surface* const first = picture(*game, "first frame", 1);
    EXPECT_GT(difference(first, storm), 5); // it stood still otherwise
    SDL_DestroySurface(storm);
    SDL_DestroySurface(first);
}

// Packs that are still being downloaded when the game begins.
TEST_F(SlowSwitches, GroundThatArrivesIsSeenInTheRunningGame) {
    namespace fs = std::filesystem;
    // Declared before the game, so that the folder is still there when the session is destroyed.
    const TempDir packs;
    const fs::path sample = CORVANE_SAMPLE_DIR "/artpacks";
    fs::copy(sample / "sample3d", packs / "sample3d", fs::copy_options::recursive);
    // Takes the place of the sample directory set by the fixture, whose destructor resets it in
    // any case.
    render::ArtPack::setUserDir(packs.path().string());
    settings.applyPreset(Settings::GraphicsPreset::ThreeD);
    settings.wildlife = settings.smoothCamera = settings.dustHaze = settings.sandDrift = false;
    settings.shroudLook = settings.timeOfDay = 0;
    settings.resolution3d = 100;
    settings.msaa = 1;
    const auto game = begin(Settings::k3dLook);
    SDL_Surface* before = picture(*game, "ground before");
    for (const char* pack : {"ground-clutter", "photo-terrain"}) {
        fs::copy(sample / pack, packs / pack, fs::copy_options::recursive);
        // Tells the art packs that what they know of the folder is out of date; the session itself
        // is not started again.
        render::ArtPack::invalidate();
        SDL_Surface* after = picture(*game, std::string("ground with ") + pack);
        EXPECT_GT(changed(before, after, game->fieldWidth), 40) << pack;
        // Destroys the older picture and keeps the new one to compare with next. So the second
        // pack has to change what the first had already changed.
        SDL_DestroySurface(std::exchange(before, after));
    }
    SDL_DestroySurface(before);
}

// These show only once something happens.
TEST_F(SlowSwitches, TheseOfThe3dLookChangeWhatHappens) {
    // Each entry names an option and an act that gives it something to show. The act is the same
    // with the option off and on.
    const struct {
        const char* name;
        bool Settings::* option;
        void (*act)(Session&, game::Unit&);
    } switches[] = {
        {"ground dust", &Settings::groundDust,
         [](Session& game, game::Unit& unit) {
             game.world->orderMove(0, static_cast<int>(unit.slot), unit.cellX + 9, unit.cellY);
         }},
        {"wrecks", &Settings::vehicleWrecks,
         [](Session& game, game::Unit& unit) { game.world->destroyUnit(unit); }},
        {"tilt with zoom", &Settings::tiltWithZoom, [](Session& game, game::Unit&) { game.camera.zoom = 2; }},
    };
    settings.applyPreset(Settings::GraphicsPreset::ThreeD);
    settings.wildlife = settings.smoothCamera = false;
    settings.shroudLook = 0;
    const Settings usual = settings;
    for (const auto& each : switches) {
        SDL_Surface* shown[2];
        for (const int on : {0, 1}) {
            // Both runs start from the same settings and a new session, so they differ in the one
            // option.
            settings = usual;
            settings.*each.option = on == 1;
            const auto game = begin(Settings::k3dLook);
            game->tacticalPause = false;
            // Six frames of 0.2 seconds show what has come of the act after 1.2 seconds.
            game->fixedFrameSeconds = 0.2;
            SDL_DestroySurface(picture(*game, "before", 2));
            for (game::Unit& unit : liveUnits(game->world->sides[0]))
                if (!game->world->templateOf(unit).isInfantry) each.act(*game, unit);
            shown[on] = picture(*game, std::string(each.name) + (on ? " on" : " off"), 6);
        }
        // The session is gone by now, so the whole width is compared, panels included.
        EXPECT_GT(changed(shown[0], shown[1], shown[0]->w), 200) << each.name;
        for (SDL_Surface* surface : shown) SDL_DestroySurface(surface);
    }
}

// These make everything that draws in three dimensions anew while the game runs.
TEST_F(SlowSwitches, QualityChangedInAGameLooksAsIfItHadBegunWithIt) {
    const struct {
        const char* name;
        void (*change)(Settings&);
    } options[] = {
        {"anti-aliasing", [](Settings& s) { s.msaa = 4; }},
        {"texture filtering", [](Settings& s) { s.aniso = 16; }},
        {"HDR", [](Settings& s) { s.hdr = true; }},
    };
    settings.applyPreset(Settings::GraphicsPreset::ThreeD);
    settings.wildlife = settings.smoothCamera = settings.hdr = false;
    settings.shroudLook = 0;
    settings.resolution3d = 100;
    settings.msaa = settings.aniso = 1;
    // This one session lives through all the changes, while each fresh one is made for a single
    // picture.
    const auto game = begin(Settings::k3dLook);
    const Settings before = settings;
    SDL_Surface* const plain = picture(*game, "quality plain");
    for (const auto& each : options) {
        settings = before;
        each.change(settings);
        SDL_Surface* const changedTo = picture(*game, std::string("quality changed to ") + each.name);
        SDL_Surface* const fresh =
            picture(*begin(Settings::k3dLook), std::string("quality fresh ") + each.name);
        // Both checks are needed: the running game must look like the fresh one, and it must have
        // left the plain picture, since an option without effect would pass the first check too.
        EXPECT_LT(changed(changedTo, fresh, game->fieldWidth), 10) << each.name;
        EXPECT_GT(changed(changedTo, plain, game->fieldWidth), 40) << each.name;
        SDL_DestroySurface(changedTo);
        SDL_DestroySurface(fresh);
    }
    SDL_DestroySurface(plain);
}

} // namespace vyr::test
