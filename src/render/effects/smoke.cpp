// Dust behind working harvesters, and smoke and flames of what is damaged.
#include "game/world/world.h"
#include "render/effects/effect_maths.h"
#include "render/effects/effects.h"

#include <cmath>

namespace vyr::render {

namespace {

// A maximum of 0 gives 0.4 instead of a division by zero. That counts as lightly damaged: the
// building smoke takes it as damage 0.2, and it is too healthy for the flames of a unit.
float shareLeft(std::int32_t health, std::uint32_t whole) {
    return whole ? static_cast<float>(health) / static_cast<float>(whole) : 0.4f;
}

} // namespace

void Effects::spawnHarvestDust(const Frame& frame, float x, float y, int direction, bool strong) {
    // The direction counts eighths of a turn: 0 faces up the picture, and 2 gives s = 1 and c = 0,
    // which faces right, so the dust starts 13 to the left.
    const float angle = static_cast<float>(direction) * fx::kPi / 4, s = std::sin(angle), c = std::cos(angle);
    const float backX = x - 13 * s, backY = y + 11 * c; // it faces (s, -c)
    const Colour ground = terrainColour(frame, backX, backY);
    const Colour light =
        fx::towards(fx::towards(ground, rgba(240, 168, 96), 0.5f), rgba(250, 222, 176), 0.45f);
    const Colour dark = fx::towards(ground, rgba(150, 70, 28), 0.35f);
    for (int i = 0; i < (strong ? 5 : 1); ++i) {
        // One draw of k sets both the sideways offset and the sideways speed, with the same sign,
        // so a puff that starts left or right of the track drifts further out on that side.
        const float k = rnd(-1, 1);
        const Colour colour = strong && i == 0 ? dark : fx::times(light, rnd(0.95f, 1.04f));
        add({.at = {backX - 6 * k * c + rnd(-2, 2), backY - 5 * k * s + rnd(-2, 2), rnd(1, 4)},
             .speed = {-s * rnd(4, 12) - c * k * rnd(4, 10) + 5.6f, c * rnd(4, 12) - s * k * rnd(3, 8) - 1,
                       rnd(9, 20)},
             .drag = 0.9f,
             .life = rnd(2.2f, 3.2f),
             .size = {rnd(8, 11), rnd(34, 48)},
             .colour = {fx::faded(colour, rnd(165, 200)), withAlpha(fx::times(light, 1.06f), 0)},
             .tex = Tex::Smoke,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-0.7f, 0.7f)});
    }
    // The cast drops the fraction, so a low load leaves no grains at all: 0.3 * 3 = 0.9 becomes 0.
    for (int i = static_cast<int>(load() * (strong ? 7 : 3)); i > 0; --i) {
        // The grains leave within 1.2 radians of the way it faces, and the vertical part is cut to
        // 0.8 to suit the slanted view of the ground.
        const float way = angle + rnd(-1.2f, 1.2f), speed = rnd(12, 38), size = rnd(1.6f, 2.6f);
        add({.at = {backX + rnd(-3, 3), backY + rnd(-3, 3), 2},
             .speed = {speed * std::sin(way), -0.8f * speed * std::cos(way), rnd(30, 62)},
             .gravity = -190,
             .drag = 0.6f,
             .life = rnd(0.45f, 0.8f),
             .size = {size, size},
             .colour = {rnd() < 0.5f ? 0xeb1c4696 : 0xeb3272ce, 0x783272ce},
             .tex = Tex::Chunk,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-10, 10),
             .flags = Particle::kHoldColour});
    }
    if (rnd() >= (strong ? 0.6f : 0.25f)) return;
    // The puff starts on one side, at right angles to the facing, and moves away from it because
    // offset and speed share the sign of side.
    const float side = rnd() < 0.5f ? -1.0f : 1.0f;
    add({.at = {x - 9 * side * c, y - 7 * side * s, 0.5f},
         .speed = {3.5f - rnd(6, 12) * side * c, -side * s * rnd(4, 9), rnd(1, 4)},
         .drag = 1.3f,
         .life = rnd(1.2f, 1.8f),
         .size = {rnd(8, 11), rnd(22, 30)},
         .colour = {withAlpha(fx::times(ground, 1.08f), 70), withAlpha(ground, 0)},
         .tex = Tex::Smoke,
         .angle = fx::kTurn * rnd(),
         .spin = rnd(-0.6f, 0.6f)});
}

// A damaged building at a place of its picture.
const game::Building* Effects::smokingBuildingAt(const game::World& world, float x, float y) const {
    // The first match wins, in the order of sides and their buildings, and null means that no
    // smoking building covers the place. Callers must pass a point of the picture, with any height
    // already taken off y.
    for (const game::Side& side : world.sides) {
        for (const game::Building& building : liveBuildings(side)) {
            if (!building.inUse || building.smokeTimer == 0 || building.type >= game::kBuildingTypes)
                continue;
            const formats::BuildingTemplate& traits = templates_.building(static_cast<int>(building.type));
            const auto left = static_cast<float>(building.cellX * 32),
                       top = static_cast<float>(building.cellY * 32);
            // The margin is wider above, 16 against 8 elsewhere, so smoke that starts a little
            // over the roof still finds its building.
            if (x >= left - 8 && x <= left + traits.pixelWidth + 8 && y >= top - 16 &&
                y <= top + traits.pixelHeight + 8)
                return &building;
        }
    }
    return nullptr;
}

// A building at the place takes precedence and ends the call. Otherwise the smoke is treated as a
// unit's, whose health is looked up by position since the caller passes none.
void Effects::spawnDamageSmoke(const Frame& frame, float x, float y, float z) {
    if (const game::Building* building = smokingBuildingAt(frame.world, x, y)) {
        const formats::BuildingTemplate& traits = templates_.building(static_cast<int>(building->type));
        // Damage is 0 down to half health and then grows to 1 at none: 40% health left gives 1 -
        // 0.8 = 0.2. The clamp also covers health outside its normal range.
        const float damage = fx::clamp01(1 - 2 * shareLeft(building->health, traits.maxHealth));
        // It stands at the building's front but shows where it was.
        const float ground = std::max(static_cast<float>(building->cellY * 32 + traits.pixelHeight - 14), y);
        const FedScope fed(*this);
        note({.kind = FxEvent::Kind::Smoke,
              .x = x,
              .y = ground,
              .height = ground - y,
              .size = shareLeft(building->health, traits.maxHealth)});
        // The second puff waits, through its negative age, for 0.05 to 0.15, then rises slower and
        // stays smaller, so the two do not look like one.
        for (const bool second : {false, true}) {
            // The grey darkens with damage, from 66 to 84 at damage 0 down to 30 to 48 at damage
            // 1.
            const int g = static_cast<int>(rnd(30, 48) + 36 * (1 - damage));
            // Height is drawn upwards, so ground and ground - y cancel out to the old place. With
            // cellY 10 and a picture 64 high the front is 320 + 64 - 14 = 370, and smoke at y 340
            // stands at 370 with height 30.
            add({.at = {x + rnd(-2.5f, 2.5f), ground + rnd(-2, 2), ground - y + rnd(0, 3)},
                 .speed = {rnd(-3, 3) + 9.1f, rnd(-4, 0),
                           rnd(18, 28) * (0.8f + 0.35f * damage) * (second ? 0.7f : 1)},
                 .drag = 0.3f,
                 .age = second ? -rnd(0.05f, 0.15f) : 0,
                 .life = rnd(1.8f, 2.8f) * (0.8f + 0.35f * damage),
                 .size = {rnd(8, 11), rnd(30, 42) * (0.85f + 0.35f * damage) * (second ? 0.85f : 1)},
                 .colour = {fx::faded(rgba(g, g - 2, g - 4), rnd(150, 185) + 45 * damage),
                            rgba(g + 62, g + 58, g + 54, 0)},
                 .tex = Tex::Smoke,
                 .angle = fx::kTurn * rnd(),
                 .spin = rnd(-0.5f, 0.5f)});
        }
        return;
    }

    // This holds if no unit is found near the place; being above 0.25, it gives smoke without
    // flames.
    float left = 0.4f;
    for (const game::Side& side : frame.world.sides) {
        for (const game::Unit& unit : liveUnits(side)) {
            if (!unit.inUse || unit.smokeLeft == 0 || unit.type >= game::kUnitTypes ||
                std::abs(static_cast<float>(unit.x) / 65536 - x) > 8 ||
                std::abs(static_cast<float>(unit.y) / 65536 - y) > 6)
                continue;
            left = shareLeft(unit.health, templates_.unit(static_cast<int>(unit.type)).maxHealth);
            break;
        }
    }
    // The puff is made before it is added because the flames below start from its shifted x and y.
    const Particle puff{.at = {x + rnd(-1.5f, 1.5f), y + rnd(-1.5f, 1.5f), z + 5},
                        .speed = {rnd(4, 10), rnd(-4, 0), rnd(14, 24)},
                        .drag = 0.4f,
                        .life = rnd(1, 1.6f),
                        .size = {rnd(5, 7), rnd(18, 26)},
                        .colour = {fx::faded(0x242628, rnd(165, 200)), 0x00565a5c},
                        .tex = Tex::Smoke,
                        .angle = fx::kTurn * rnd(),
                        .spin = rnd(-0.8f, 0.8f)};
    {
        // The inner block ends this scope after the note and the puff, so the flames and the flash
        // below are added outside it.
        const FedScope fed(*this);
        note({.kind = FxEvent::Kind::Smoke, .x = x, .y = y, .height = z + 5, .size = left});
        add(puff);
    }
    // Flames need less than a quarter of the health, and then come with one puff in five on
    // average.
    if (left >= 0.25f || rnd() >= 0.2f) return;
    for (const bool second : {false, true})
        add({.at = {puff.at.x + rnd(-2, 2), puff.at.y, z + 3},
             .speed = {rnd(-3, 3), rnd(-2, 2), rnd(18, 30)},
             .life = rnd(0.22f, 0.36f),
             .size = {rnd(6, 8), rnd(3, 5)},
             .colour = {second ? 0xc83c96ff : 0xe182d7ff, 0x000a3cc8},
             .tex = Tex::Blob,
             .blend = second ? EffectBlend::Alpha : EffectBlend::Additive,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-2, 2)});
    addFlash(x, y - z - 4, z + 4, 40, 0x96328cff, 0.25f, 0.03f);
}

void Effects::spawnFlame(const Frame& frame, float x, float y, float z) {
    float ground = y, height = z;
    // Buildings are found by their place in the picture, so the height comes off y first.
    if (const game::Building* building = smokingBuildingAt(frame.world, x, y - z)) {
        const formats::BuildingTemplate& traits = templates_.building(static_cast<int>(building->type));
        ground = std::max(static_cast<float>(building->cellY * 32 + traits.pixelHeight - 14), y - z);
        // Ground minus height stays y - z, so the flame keeps its place while it is sorted at the
        // front: y 350 and z 20 show at 330, and a front at 370 gives height 40.
        height = ground - (y - z);
    }
    const bool big = rnd() < 0.12f;
    const float small = rnd(0.65f, 1.15f), spread = big ? rnd(1.3f, 1.6f) : small, life = big ? 1.3f : 1;
    // A big flame has six blobs, the first three additive, and a small one has three with just the
    // first additive. The alpha blobs give the fire a body that still shows on bright ground.
    for (int i = 0; i < (big ? 6 : 3); ++i)
        add({.at = {x + rnd(-3, 3) * spread, ground + rnd(-2, 2), height + rnd(0, 2)},
             .speed = {rnd(-8, 8), rnd(-5, 5), rnd(15, 35) * spread},
             .life = rnd(0.28f, 0.5f) * life,
             .size = {rnd(7, 11) * spread, rnd(3, 6) * spread},
             .colour = {i == 0 ? 0xe191deff : 0xc846a0ff, 0x000a32aa},
             .tex = Tex::Blob,
             .blend = i == 0 || (big && i < 3) ? EffectBlend::Additive : EffectBlend::Alpha,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-2, 2)});
    // Sparks belong to the big flames alone; for a small one the condition fails at once and no
    // random numbers are drawn.
    for (int i = 0; big && i < 3; ++i)
        add({.at = {x + rnd(-3, 3), ground, height + 4},
             .speed = {rnd(-3, 17), rnd(-6, 6), rnd(30, 60)},
             .gravity = -20,
             .drag = 0.8f,
             .life = rnd(0.6f, 1.1f),
             .size = {2.6f, 1},
             .colour = {0xff6ec8ff, 0x001450ff},
             .tex = Tex::Glow,
             .blend = EffectBlend::Additive});
    addFlash(x, ground - height, height, big ? 70 : 44 * small, big ? 0xaa328cff : 0x6e328cff,
             big ? 0.5f : 0.35f, 0.05f);
}

} // namespace vyr::render
