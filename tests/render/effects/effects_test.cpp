#include "render/effects/effects.h"

#include "game/support/flat_world.h"
#include "render/effects/plain_tiles.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstring>

using namespace vyr;
using render::WeaponClass;

namespace {

constexpr int kWidth = 640, kHeight = 400;

enum Look { Bang, HarvestDust, Worm, Building, Unknown, Puff, Looks };

struct NamedRules : testworld::Data {
    NamedRules() {
        templates.explosionNames = {"EX_BANG13",   "EX_HARVDUST5", "EX_WORM",
                                    "EX_BUILDING", "EX_OTHER",     "EX_PUFF"};
        name(testworld::Rifle, "HMG");
        name(testworld::Cannon, "105MM GUN");
        name(testworld::Homing, "BIG ROCKET MM GUN");
        name(testworld::Bomb, "bomb");
        templates.weapon(testworld::SpiceShot).hitExplosion = Puff;
        for (int i = 0; i < testworld::BuildingTypes; ++i) templates.building(i).flags |= 0x200; // burns
    }
    void name(int weapon, const char* text) {
        std::memcpy(&templates.image[91196 + static_cast<std::size_t>(50 * weapon)], text,
                    std::strlen(text) + 1);
    }
};
const NamedRules& rules() {
    static const NamedRules shared;
    return shared;
}

struct EffectsTest : testing::Test {
    void show(float seconds, int frames = 1) {
        for (int i = 0; i < frames; ++i)
            effects.update(game.world, atlas, seconds, {0, 0, 1}, kWidth, kHeight, false);
    }
    int explode(int type) { return game.world.addExplosion(0, type, 200, 200, 0, 0, 0, 0, 0); }

    test::TestScreen screen{kWidth, kHeight};
    testworld::Game game{64, 64, 0, rules()};
    render::TileAtlas atlas{screen.renderer, test::plainTiles()};
    render::Effects effects{screen.renderer, rules().templates};
};

TEST_F(EffectsTest, NamesTellHowThingsLook) {
    const auto replaced = [&](int look) {
        return effects.drawsExplosion[static_cast<std::size_t>(look)] != 0;
    };
    EXPECT_TRUE(replaced(Bang));
    EXPECT_TRUE(replaced(HarvestDust));
    EXPECT_FALSE(replaced(Worm));
    EXPECT_FALSE(replaced(Unknown));
    EXPECT_EQ(effects.weaponClasses[testworld::Rifle], WeaponClass::SmallArms);
    EXPECT_EQ(effects.weaponClasses[testworld::Cannon], WeaponClass::Cannon);
    EXPECT_EQ(effects.weaponClasses[testworld::Homing], WeaponClass::Rocket);
    EXPECT_EQ(effects.weaponClasses[testworld::Bomb], WeaponClass::None);
}

TEST_F(EffectsTest, AnExplosionShowsOnceAndPasses) {
    effects.level = render::Effects::Cinematic;
    show(0);
    explode(Bang);
    show(0.02f);
    const int shown = effects.particleCount;
    EXPECT_GT(shown, 40);
    show(0); // paused: nothing comes, nothing goes
    EXPECT_EQ(effects.particleCount, shown);
    show(0.02f); // only the debris leaves some more behind it
    EXPECT_LT(effects.particleCount, shown + shown / 5);
    game.run(60);
    show(0.2f, 100);
    EXPECT_EQ(effects.particleCount, 0);

    // At a lower level the same explosion is made of less.
    effects.level = render::Effects::Clean;
    explode(Bang);
    show(0.02f);
    EXPECT_LT(effects.particleCount, shown);
    effects.reset();
    EXPECT_EQ(effects.particleCount, 0);
}

TEST_F(EffectsTest, ThereIsAnEndToWhatIsShown) {
    effects.level = render::Effects::Cinematic;
    show(0);
    for (int i = 0; i < 400; ++i)
        game.world.addExplosion(i % 8, Building, 60 + i, 50 + i % 200, 0, 0, 0, 0, 0);
    show(0.02f, 3);
    EXPECT_GT(effects.particleCount, 5000);
    EXPECT_LE(effects.particleCount, 9000);
}

// The mark runs on without a gap, and ends where the sand does.
TEST_F(EffectsTest, AVehicleLeavesAMarkOnSand) {
    for (int y = 0; y < 12; ++y)
        for (int x = 4; x < 12; ++x) game.world.cells[game.world.cellIndex(x, y)].flags |= game::cell::Sand;
    const int slot = game.unit(0, testworld::Tank, 1, 6);
    game.world.orderMove(0, slot, 16, 6);
    for (int i = 0; i < 400; ++i) {
        game.run(1);
        show(0.05f);
    }
    int points = 0, begins = 0, longest = 0;
    float left = 1e9f, right = 0;
    const auto& treads = effects.treads();
    for (const auto& tread : treads) {
        if (tread.serial == 0) continue;
        ++points;
        left = std::min(left, tread.x);
        right = std::max(right, tread.x);
        if (tread.before == 0) {
            ++begins;
            continue;
        }
        const auto& before = treads[tread.before % treads.size()];
        EXPECT_EQ(before.serial, tread.before);
        longest = std::max(longest, static_cast<int>(std::hypot(tread.x - before.x, tread.y - before.y)));
    }
    EXPECT_GT(points, 40);
    EXPECT_EQ(begins, 1);
    EXPECT_LT(longest, 24);
    EXPECT_NEAR(left, 4 * 32 - 16, 8);
    EXPECT_NEAR(right, 12 * 32 + 16, 8);
}

TEST_F(EffectsTest, ADestroyedBuildingSinksInSlabs) {
    const int slot = game.building(0, testworld::Factory, 5, 5),
              other = game.building(0, testworld::Silo, 12, 5);
    show(0.05f);
    render::Effects::CollapseLook look;
    EXPECT_FALSE(effects.collapseLook(0, slot, look, 0));
    game.world.destroyBuilding(game.buildingAt(0, slot), false);
    float sunk = 0;
    for (int tick = 0; tick < 20; ++tick) {
        show(0.05f);
        ASSERT_TRUE(effects.collapseLook(0, slot, look, 0)) << tick;
        EXPECT_GE(look.sink, sunk);
        EXPECT_LE(look.sink, 1);
        sunk = look.sink;
        game.world.tick();
    }
    EXPECT_GT(sunk, 0.7f);
    EXPECT_FALSE(effects.collapseLook(0, other, look, 0));
    EXPECT_GT(effects.particleCount, 50);
}

// The site opens in a ring of dust; a part that finds its seat flashes where it sits, however high.
TEST_F(EffectsTest, ABuildingIsPutTogetherInDustAndSparks) {
    struct Source final : render::AssemblySource {
        float progress = 0.02f;
        float buildingAssembly(const game::World&, int, int,
                               std::vector<render::AssemblyPartWorld>* parts) const override {
            *parts = {{.x = 200,
                       .y = 210,
                       .z = 40,
                       .sizeX = 14,
                       .sizeY = 14,
                       .height = 20,
                       .start = 0.2f,
                       .end = 0.5f,
                       .kind = 3}};
            return progress;
        }
    } source;
    effects.assemblySource = &source;
    const int slot = game.building(0, testworld::Factory, 5, 5);
    game.buildingAt(0, slot).flags |= game::building::BuildingUp;
    show(0.02f);
    const int ring = effects.particleCount;
    EXPECT_GT(ring, 15);
    show(0.02f);
    EXPECT_EQ(effects.particleCount, ring);
    const auto flash = [&] {
        return std::ranges::find_if(effects.lights(), [](const render::EffectLight& light) {
            return light.x == 200 && std::abs(light.y + light.height - 210) < 0.01f && light.height > 40;
        });
    };
    source.progress = 0.4f;
    show(0.02f);
    EXPECT_EQ(flash(), effects.lights().end());
    source.progress = 0.5f;
    show(0.02f);
    EXPECT_NE(flash(), effects.lights().end());
    EXPECT_GT(effects.particleCount, ring + 20); // its sparks
    EXPECT_TRUE(effects.landings.empty());
}

TEST_F(EffectsTest, ABuildingThatIsTakenOverFlashes) {
    const int own = game.building(0, testworld::Factory, 5, 5),
              other = game.building(1, testworld::Factory, 5, 9);
    game.world.sides[0].present = game.world.sides[1].present = true;
    show(0.02f);
    for (const auto& [from, slot] : {std::pair{0, own}, {1, other}}) {
        ASSERT_TRUE(game.world.captureBuilding(from, 1 - from, slot));
        game.run(1);
        show(0.02f);
        const int motes = effects.particleCount;
        EXPECT_GT(motes, 10) << "taken from side " << from;
        show(0.02f);
        EXPECT_EQ(effects.particleCount, motes);
        effects.reset(); // as after loading: it was taken long ago
        show(0.02f);
        show(0.02f);
        EXPECT_EQ(effects.particleCount, 0);
    }
}

TEST_F(EffectsTest, BlobsOfABloomSplashWhateverTheirExplosionLooksLike) {
    ASSERT_GE(game.world.addBullet(0, testworld::SpiceShot, 0, 0, 100, 100, 260, 200, game::kNoSlot, -1), 0);
    int most = 0; // one blob flies, many grains splash
    for (int tick = 0; tick < 100; ++tick) {
        game.run(1);
        show(0.05f);
        most = std::max(most, effects.particleCount);
    }
    EXPECT_GT(most, 10);
}

// Eight seconds of a battle, drawn with everything: nothing may depend on what died meanwhile.
TEST_F(EffectsTest, ABattleIsShownToItsEnd) {
    for (int side = 0; side < 2; ++side)
        for (int i = 0; i < 20; ++i)
            game.unit(side, i % testworld::UnitTypes, 4 + 8 * side + i % 4, 3 + i / 4);
    game.world.alliance[0][1] = game.world.alliance[1][0] = 1;
    for (int tick = 0; tick < 160; ++tick) {
        game.world.tick();
        show(0.05f);
        effects.drawGround({0, 0, 1});
        effects.drawMarks({0, 0, 1});
        effects.drawAir({0, 0, 1});
        effects.drawPost(kWidth, kHeight);
    }
    EXPECT_GT(effects.particleCount, 0);
    const auto* visual = effects.unitVisual(0, 0);
    EXPECT_TRUE(!visual || (visual->facing >= 0 && visual->facing < 32));
    EXPECT_EQ(effects.unitVisual(9, 0), nullptr);
}

} // namespace
