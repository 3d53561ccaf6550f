/*
 * Checks the smoke, sparks and blasts that burnWrecks makes out of a list of hulks. Field fills
 * this list by hand and gives the effects a pointer to it, so a test decides where each wreck lies
 * and how far its fall has come. Time passes in frames of 0.05 s, and the particles are then told
 * apart by mode, glow and life.
 */
#include "render3d/effects/cinematic_fx.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace vyr::render3d {
namespace {

using Mode = CinematicFx::Mode;

struct Field {
    CinematicFx fx;
    Wrecks wrecks;
    Terrain terrain;

    // The pointer leads into this very object; a copied Field would go on reading the wrecks of
    // the first.
    Field() { fx.wrecks = &wrecks; }
    Wrecks::Hulk& add(int serial, float x) {
        Wrecks::Hulk& hulk = wrecks.hulks[static_cast<std::size_t>(wrecks.count++)] = {};
        hulk.active = true;
        hulk.serial = serial;
        hulk.x = x;
        hulk.age = 1;
        return hulk;
    }
    void burn(float seconds) {
        for (; seconds > 0; seconds -= 0.05f)
            fx.burnWrecks(terrain, 0.05f, 1, [](float, float) { return false; });
    }
    auto count(Mode mode) const { return std::ranges::count(fx.parts, mode, &CinematicFx::Part::mode); }
    auto fragments() const { // those that lie about for a while
        return std::ranges::count_if(fx.parts, [](const CinematicFx::Part& part) {
            return part.mode == Mode::Debris && part.life >= 16;
        });
    }
};

} // namespace

TEST(WreckFires, OnlyTheNewestWrecksSmoke) {
    struct Case {
        int level, smoking;
    };
    for (const auto& [level, smoking] : {Case{CinematicFx::Effects::Clean, 3},
                                         {CinematicFx::Effects::Balanced, 7},
                                         {CinematicFx::Effects::Cinematic, 12}}) {
        Field field;
        field.fx.intensity = level;
        field.fx.exempt = true;
        // Serial and x rise together: the newest wreck stands at 1200, and the x of a puff tells
        // whose it is.
        for (int i = 0; i < 12; ++i) field.add(i + 1, 100.0f * static_cast<float>(i + 1));
        field.burn(3);
        // Smoke is cold, flames are not; what stands far to the right is new.
        float oldest = 1e9f;
        for (const auto& part : field.fx.parts)
            if (part.emit.x == 0) oldest = std::min(oldest, part.pos.x);
        // With three smoking, the leftmost smoke is near 1000, and 12 - 10 + 1 = 3. Rounding to
        // whole hundreds absorbs the drift of the puffs.
        EXPECT_EQ(12 - static_cast<int>(std::lround(oldest / 100)) + 1, smoking);
    }
}

TEST(WreckFires, AFlyerBurnsOnItsWayAndBlowsUpOnce) {
    for (const bool carried : {false, true}) {
        Field field;
        Wrecks::Hulk& hulk = field.add(1, 100);
        hulk.crashing = true;
        hulk.carried = carried;
        hulk.fallTime = 2;
        field.burn(0.5f);
        EXPECT_GT(field.count(Mode::Puff), 3);
        // Carried cargo trails smoke but no sparks.
        EXPECT_EQ(field.count(Mode::Spark) > 0, !carried);
        EXPECT_TRUE(field.fx.delayedBlasts.empty());
        // Just past its fallTime of 2, so it has hit the ground.
        hulk.age = 2.1f;
        // Several frames follow the impact, and still there is only one blast.
        field.burn(0.2f);
        EXPECT_TRUE(hulk.impacted);
        EXPECT_EQ(field.fx.delayedBlasts.size(), carried ? 0u : 1u);
        EXPECT_EQ(field.fragments(), carried ? 0 : 3);
    }
}

} // namespace vyr::render3d
