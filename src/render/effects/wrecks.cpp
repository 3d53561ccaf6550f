// The end of a building: a flash, rubble that flies, more blasts, dust and smoke, fires in what is left. Its
// picture sinks in slabs meanwhile.
#include "game/world/world.h"
#include "render/effects/effect_maths.h"
#include "render/effects/effects.h"
#include "switches/switches.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <optional>

namespace vyr::render {

using fx::hash01;

// First matches the dead buildings of the world to wrecks, then drops old wrecks, and then plays
// for each the time since its last update. The effects thus run on after the building's record is
// gone.
void Effects::updateWrecks(const Frame& frame) {
    // The record that the last owner of a building keeps for a moment.
    constexpr std::uint32_t kLost = game::building::StaysWhenDestroyed | game::building::Hidden;
    std::vector<std::int32_t> taken;
    const auto now = static_cast<float>(clock);
    for (Wreck& wreck : wrecks_) wreck.seen = false;
    for (const game::Side& side : frame.world.sides) {
        for (const game::Building& building : liveBuildings(side)) {
            if (!building.inUse || building.type >= game::kBuildingTypes) continue;
            if (building.state == game::UnitState::Dead) {
                // Skipped only when both flags are set; a record with just one of them still gets
                // its wreck.
                if ((building.flags & kLost) != kLost) findWreck(frame, building);
            } else if (building.flags & game::building::Captured) {
                // One number for side and slot, unique as long as slots stay below kPoolLimit.
                taken.push_back(side.index * game::kPoolLimit + static_cast<std::int32_t>(building.slot));
                // Flashes just when the building wasn't in the list of the frame before, so once
                // for each capture. On the first frame captured buildings are listed without a
                // flash, as they were taken earlier.
                if (!frame.first && !std::ranges::contains(taken_, taken.back()))
                    spawnCaptureFlash(frame, building);
            }
        }
    }
    // Replaced only after the scan, because the test above needs the list of the previous frame.
    taken_ = std::move(taken);
    // Thirty seconds outlast the longest effect here, the embers, which end at 16.
    std::erase_if(wrecks_, [&](const Wreck& wreck) { return now - wreck.start > 30; });

    const Area view = frame.view(160, 220);
    for (Wreck& wreck : wrecks_) {
        // The building's record is gone or reused. The smoke goes on, but findWreck and
        // collapseLook no longer match this wreck.
        if (!wreck.seen) wreck.alive = false;
        const float age = now - wreck.start, x = wreck.centreX(), y = wreck.centreY();
        const bool hidden = frame.hidden(x, y);
        // The fire light fades evenly to nothing over 1.8 seconds, so it is at half strength after
        // 0.9. The flicker swings between 0.6 and 1, and the seed shifts its phase for each wreck.
        if (age < 1.8f && !wreck.quiet && !hidden) {
            const float flicker = 0.2f * std::sin(27 * now + static_cast<float>(wreck.seed & 31)) + 0.8f;
            addLight(x, y - 0.2f * wreck.height, 3 * wreck.half() + 50,
                     fx::colourOf(255, 130, 50, (1 - age / 1.8f) * flicker * 75), true, 0.2f * wreck.height);
        }
        // No time has passed, as in a pause, so there is nothing to play.
        if (age <= wreck.lastTime) continue;
        if (!hidden && view.has(x, y)) runWreck(frame, wreck, wreck.lastTime, age);
        // Moves on even when the wreck is hidden or out of view. What happened meanwhile is
        // skipped, so scrolling to an old wreck doesn't set off its first blast.
        wreck.lastTime = age;
    }
    // Comes after the wrecks, so that fires lit in this frame are already in the list.
    updateFires(frame);
}

// Marks the wreck of a dead building as seen, or starts one. Type and cell are compared as well as
// side and slot, so another building that dies in a reused slot gets a wreck of its own.
void Effects::findWreck(const Frame& frame, const game::Building& building) {
    const auto side = static_cast<std::int32_t>(building.side),
               slot = static_cast<std::int32_t>(building.slot),
               type = static_cast<std::int32_t>(building.type);
    for (Wreck& wreck : wrecks_) {
        if (wreck.alive && wreck.side == side && wreck.slot == slot && wreck.type == type &&
            wreck.cellX == building.cellX && wreck.cellY == building.cellY) {
            wreck.seen = true;
            return;
        }
    }
    // Stands after the search on purpose: a known wreck stays seen when its timer reaches 0, but
    // no new one starts from such a record.
    if (building.deathTimer == 0) return;

    const formats::BuildingTemplate& traits = templates_.building(type);
    Wreck wreck{.side = side, .slot = slot, .type = type, .cellX = building.cellX, .cellY = building.cellY};
    // Also fills wreck.mask, which the count of cells below depends on.
    const Box box = footprintBox(type, &wreck.mask);
    const auto left = static_cast<float>(building.cellX * 32), top = static_cast<float>(building.cellY * 32);
    wreck.cells = std::popcount(wreck.mask);
    wreck.x0 = left + box.left;
    wreck.y0 = top + box.top;
    wreck.x1 = left + box.right;
    wreck.y1 = top + box.bottom;
    wreck.width = std::max<float>(traits.pixelWidth, 32);
    wreck.height = std::max<float>(traits.pixelHeight, 24);
    // Sampled 8 pixels below the footprint, so that the dust takes the colour of the open ground
    // and not of what lies under the building.
    wreck.ground = terrainColour(frame, wreck.centreX(), wreck.y1 + 8);
    // Grows with the footprint: 0 for one cell, 0.5 for five and 1 from nine cells on. Most sizes
    // and amounts below scale with it.
    wreck.power = fx::clamp01(static_cast<float>(wreck.cells - 1) / 8);
    // The timer runs down from 30, at 20 ticks a second. A wreck first met at 10 has had 20 ticks
    // and so started one second ago; a timer of 31 or more counts as just begun.
    const int passed = building.deathTimer < 31 ? 30 - building.deathTimer : 0;
    wreck.start = static_cast<float>(clock) - static_cast<float>(passed) / 20;
    const auto number = [](std::int32_t value) { return static_cast<std::uint32_t>(value); };
    // Mixes place, owner, type and tick, so that two wrecks rarely look alike. What must stay the
    // same from frame to frame is derived from this seed and not from rnd().
    wreck.seed = lowbias32(number(slot) * 0x9e3779b1u ^ number(side) * 7919 ^ number(type) * 40503 ^
                           frame.world.ticks * 977 ^ number(building.cellY + 131 * building.cellX));
    // Walls and buildings that don't burn get dust and stones, but no blasts, fires or smoke
    // column.
    wreck.quiet = !traits.burns() || traits.buildingClass == game::buildingclass::Wall;
    wrecks_.push_back(wreck);
    note({.kind = FxEvent::Kind::Wreck,
          .x = wreck.centreX(),
          .y = wreck.centreY(),
          .size = wreck.quiet ? 0 : 0.65f * wreck.power + 0.35f,
          .sand = (cellFlags(frame.world, wreck.centreX(), wreck.centreY()) & game::cell::Sand) != 0});
}

// A place in one of the occupied cells; a fixed one stays the same.
SDL_FPoint Effects::footprintPoint(const Wreck& wreck, int fixed) {
    float part = 0, dx = 0, dy = 0;
    // A negative number asks for a new random place at each call; otherwise the seed decides, and
    // the same number gives the same place.
    if (fixed < 0) {
        part = rnd();
        dx = rnd();
        dy = rnd();
    } else {
        const std::uint32_t base = static_cast<std::uint32_t>(fixed) * 0xdaa66d13u;
        part = hash01((base + 0x9e3779b1u) ^ wreck.seed);
        dx = hash01((base + 0x3c6ef362u) ^ wreck.seed);
        dy = hash01((base + 0xdaa66d13u) ^ wreck.seed);
    }
    // Which occupied cell to take, counted from 0. With four cells, a part of 0.6 gives 2 and so
    // the third one. The limit covers a part of exactly 1.
    int left = std::min(wreck.cells - 1, static_cast<int>(static_cast<float>(wreck.cells) * part));
    for (int bit = 0; bit < 16; ++bit) {
        // The count goes down only at occupied cells, since an empty one ends the test before it.
        if (!(wreck.mask >> bit & 1) || left-- > 0) continue;
        // The mask is a grid of four by four, row by row: bit 6 is column 2 in row 1. Points stay
        // 4 pixels inside the cell of 32.
        return {static_cast<float>((wreck.cellX + bit % 4) * 32) + 4 + 24 * dx,
                static_cast<float>((wreck.cellY + bit / 4) * 32) + 4 + 24 * dy};
    }
    // Reached when the mask is empty.
    return {wreck.centreX(), wreck.centreY()};
}

// Throws stones away from the middle of the building. The last argument says how many seconds ago
// they should have started.
void Effects::throwRubble(const Wreck& wreck, int count, float slow, float fast, float low, float high,
                          float top, float late) {
    static constexpr Colour kStones[] = {0xff9eb0be, 0xff80909c, 0xff66727c, 0xffa2c0d2, 0xff525a62};
    const std::size_t first = particles_.size();
    for (int i = 0; i < count; ++i) {
        const SDL_FPoint at = footprintPoint(wreck);
        const float dx = at.x - wreck.centreX(), dy = at.y - wreck.centreY();
        // Right at the middle the outward direction means nothing, so any direction will do there.
        const float angle =
            std::hypot(dx, dy) < 4 ? fx::kTurn * rnd() : std::atan2(dy, dx) + rnd(-0.8f, 0.8f);
        const float speed = rnd(slow, fast);
        const float size = (0.3f * wreck.power + 0.85f) * rnd(2.4f, 6) * (rnd() < 0.15f ? 1.7f : 1);
        // The factor 4.99 keeps the index at 4 or below, even if rnd() gives 1.
        const Colour stone = kStones[static_cast<std::size_t>(4.99f * rnd())];
        std::uint8_t flags = Particle::kDebris | Particle::kHoldColour;
        // Two separate draws, so a stone can both burn and leave a trail.
        if (!wreck.quiet && rnd() < 0.3f) flags |= Particle::kTrail;
        if (!wreck.quiet && rnd() < 0.1f) flags |= Particle::kBurningDebris;
        add({.at = {at.x, at.y, rnd(4, top)},
             .speed = {speed * std::cos(angle), 0.75f * speed * std::sin(angle), rnd(low, high)},
             .gravity = -420,
             .drag = 0.35f,
             .life = rnd(2.4f, 4.2f),
             .size = {size, size},
             .colour = {stone, stone},
             .tex = Tex::Chunk,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-14, 14),
             .flags = flags});
    }
    // Moves just the stones added since first ahead by the time they are late.
    preAge(first, late);
}

// The value of to is the wreck's age at its first update. A wreck met late gets its opening
// already advanced by that much.
void Effects::startWreck(const Frame& frame, const Wreck& wreck, float to) {
    const float x = wreck.centreX(), y = wreck.centreY(), half = wreck.half(), power = wreck.power;
    if (wreck.quiet) {
        addFlash(x, y - 8, 8, 3 * half + 40, 0x9678beff, 0.25f);
        addTrauma(frame, x, y, 0.08f);
        throwRubble(wreck, 2 * wreck.cells + 4, 25, 70, 50, 120, 0.4f * wreck.height, to);
        return;
    }
    const float lift = wreck.height / 4, force = 0.6f * power + 0.65f;
    // The flash is shortened by the time already gone: at an age of 0.2 it lasts 0.6 seconds, and
    // from 0.75 on the least, 0.05.
    addFlash(x, y - lift, lift, 6 * half + 80, 0xf55fafff, std::max(0.8f - to, 0.05f));
    flashes_.back().fed3d = cinematicFeed;
    const std::size_t first = particles_.size();
    addGlow({x, y, lift}, 0.2f, {1.6f * half + 20, 2.8f * half + 30}, {0xe6dcf6ff, 0x006ebeff});
    preAge(first, to);
    addTrauma(frame, x, y, 0.55f * power + 0.45f);
    // Left out for a wreck met later than 0.3 seconds, as the ring can't be advanced here and
    // would come too late.
    if (to < 0.3f) addScorch(x, y, 7 * half + 120, 0.8f, ScorchKind::ShockRing, 0.4f * power + 0.6f);
    // Buildings of six cells or more shake the view further, whatever their distance, up to a
    // limit of 1.25.
    if (power > 0.5f) trauma_ = std::min(trauma_ + 0.25f * power, 1.25f);
    throwRubble(wreck, 3 * wreck.cells + 8, 35 * force, 115 * force, 60, 170, 0.5f * wreck.height, to);
}

// What happens between two moments of its time.
void Effects::runWreck(const Frame& frame, Wreck& wreck, float from, float to) {
    // Only the first update starts from a negative time, so the opening plays once.
    if (from < 0) startWreck(frame, wreck, to);
    wreckSmoke(wreck, from, to);
    if (wreck.quiet) return;
    const float force = 0.6f * wreck.power + 0.65f;
    // Takes the end of the span but not its start, so a moment falls into exactly one update. For
    // 0.75, the update from 0.70 to 0.75 fires and the one from 0.75 to 0.80 doesn't.
    const auto due = [&](float time) { return from < time && time <= to; };

    // One cell gives three blasts, nine cells give eight.
    const int large = static_cast<int>(0.6f * static_cast<float>(wreck.cells)), blasts = large + 3;
    for (int i = 0; i < blasts; ++i) {
        // Has to come from the seed: the times are worked out anew in each update, and with rnd()
        // a blast could fire twice or not at all.
        const float part = hash01((0xb8ab03a8u + static_cast<std::uint32_t>(i) * 0x9e3779b1u) ^ wreck.seed);
        // Spreads the blasts in order over the first 1.34 seconds. The second blast of three, with
        // a part of 0.5, comes at about 0.59 seconds.
        const float time =
            std::pow((part * 0.6f + static_cast<float>(i)) / static_cast<float>(blasts), 0.85f) * 1.3f +
            0.04f;
        if (!due(time)) continue;
        const SDL_FPoint at = footprintPoint(wreck);
        // One blast in three is of the Rocket class. The last two of the row are the bigger ones,
        // and each is advanced by the time since it was due.
        spawnExplosion(frame, i % 3 == 2 ? ExClass::Rocket : ExClass::Bang, at.x, at.y,
                       rnd() * 0.35f * wreck.height,
                       {.late = to - time,
                        .crowded = i % 3 != 0,
                        .size = force * (i > large ? rnd(0.6f, 0.8f) : rnd(0.3f, 0.6f)),
                        .shake = 0.2f});
    }
    // A second, slower fall of stones as the building comes down.
    if (due(0.75f)) {
        addTrauma(frame, wreck.centreX(), wreck.centreY(), 0.4f * wreck.power + 0.2f);
        throwRubble(wreck, 2 * wreck.cells + 4, 12, 55 * force, 30, 110, 0.5f * wreck.height, to - 0.75f);
    }
    // One cell lights one fire, nine cells light four, 0.12 seconds apart. When the list is full a
    // fire is dropped for good, because its moment doesn't come again.
    for (int i = 0; i < wreck.cells / 3 + 1; ++i) {
        const float time = 1.2f + 0.12f * static_cast<float>(i);
        if (!due(time) || fires_.size() >= kMostFires) continue;
        const SDL_FPoint at = footprintPoint(wreck, i + 200);
        fires_.push_back({at.x, at.y, to - time, (0.5f * wreck.power + 0.7f) * rnd(7, 15),
                          (0.3f * wreck.power + 0.8f) * rnd(0.6f, 0.95f), 0, 0.18f});
    }
}

// Dust rolls off the ground, then smoke, a column and embers rise. None of it depends on the frame rate.
void Effects::wreckSmoke(Wreck& wreck, float from, float to) {
    const float power = wreck.power, force = 0.6f * power + 0.65f, cx = wreck.centreX(), cy = wreck.centreY();
    const float w = wreck.x1 - wreck.x0, h = wreck.y1 - wreck.y0;
    const Colour dust = fx::towards(wreck.ground, rgba(170, 150, 128), 0.35f);
    // Cuts the span into steps of at most 0.05 seconds and adds rate times step to what is owed. A
    // rate of 26 gives 1.3 in a full step: one particle now, 0.3 carried on in the wreck. Each
    // particle gets a random time within its step and is advanced from there, so long frames don't
    // release clumps.
    const auto emit = [&](float start, float end, float& owed, const auto& rate, const auto& make) {
        for (float a = std::max(from, start); a < std::min(to, end);) {
            const float b = std::min({a + 0.05f, to, end});
            for (owed += rate(a) * (b - a); owed >= 1; --owed) {
                const float time = rnd(a, b);
                const std::size_t first = particles_.size();
                add(make(time));
                preAge(first, to - time);
            }
            a = b;
        }
    };

    // Rolls out from the rim of the footprint, widened by 4 pixels. Edges 0 and 1 are top and
    // bottom, 2 and 3 left and right, and the speed points away from the middle.
    emit(
        0.1f, 1.7f, wreck.dust, [&](float) { return 44 * power + 26; },
        [&](float) {
            const float along = rnd(), grownW = w + 8, grownH = h + 8;
            const int edge = static_cast<int>(4 * rnd());
            const float x = wreck.x0 - 4 + (edge < 2 ? along * grownW : edge == 2 ? 0 : grownW);
            const float y = wreck.y0 - 4 + (edge >= 2 ? along * grownH : edge == 0 ? 0 : grownH);
            const float angle = std::atan2(y - cy, x - cx) + rnd(-0.4f, 0.4f), speed = rnd(25, 75) * force;
            return Particle{
                .at = {x, y, rnd(0, 4)},
                .speed = {speed * std::cos(angle) + 3.5f, 0.75f * speed * std::sin(angle), rnd(2, 8)},
                .drag = 1.3f,
                .life = rnd(2.4f, 3.8f),
                .size = {rnd(12, 18) * force, rnd(48, 70) * force},
                .colour = {withAlpha(fx::times(dust, rnd(0.92f, 1.06f)), 150), withAlpha(dust, 0)},
                .tex = Tex::Smoke,
                .angle = 6.28f * rnd(),
                .spin = rnd(-0.6f, 0.6f)};
        });
    // Rises along the bottom of the picture, across its width, where the slabs sink into the
    // ground.
    emit(
        0.12f, 1.6f, wreck.smoke, [&](float) { return 34 * power + 22; },
        [&](float) {
            return Particle{.at = {static_cast<float>(wreck.cellX * 32) + rnd(0.05f, 0.95f) * wreck.width,
                                   static_cast<float>(wreck.cellY * 32) + wreck.height + rnd(-6, 2),
                                   rnd(0, 6)},
                            .speed = {rnd(-12, 12) + 2.8f, rnd(-3, 5), rnd(10, 28)},
                            .drag = 1.1f,
                            .life = rnd(1.4f, 2.4f),
                            .size = {rnd(10, 18) * force, rnd(30, 52) * force},
                            .colour = {withAlpha(fx::times(dust, rnd(0.85f, 1)), 125), withAlpha(dust, 0)},
                            .tex = Tex::Smoke,
                            .angle = 6.28f * rnd(),
                            .spin = rnd(-0.6f, 0.6f)};
        });
    if (wreck.quiet) return;
    // Covers the smoke column alone and is closed before the embers.
    std::optional<FedScope> fed(*this);
    // Full strength until 2.5 seconds, then falling evenly, half at 6.75, but never below 0.12
    // before it ends at 11.
    emit(
        0.08f, 11, wreck.column,
        [&](float a) { return (10 * power + 8) * (a < 2.5f ? 1 : std::max(1 - (a - 2.5f) / 8.5f, 0.12f)); },
        [&](float time) {
            // In the first three seconds about three puffs in ten take another colour. The
            // starting height comes down with the building: for a height of 80 it is 32 at first,
            // 16 after 0.75 seconds and 4 from 1.5 on.
            const int g = static_cast<int>(rnd(24, 42));
            const bool early = time < 3 && rnd() < 0.3f;
            return Particle{
                .at = {cx + w * rnd(-0.35f, 0.35f), cy + h * rnd(-0.3f, 0.3f),
                       std::max(4.0f, (1 - std::min(time / 1.5f, 1.0f)) * 0.4f * wreck.height)},
                .speed = {rnd(-4, 4) + 11.2f, rnd(-5, 1), (0.3f * power + 0.85f) * rnd(26, 44)},
                .drag = 0.22f,
                .life = (time < 3 ? 1 : 0.85f) * rnd(4, 6.5f),
                .size = {rnd(12, 20) * force, rnd(55, 85) * force},
                .colour = {early ? 0xaf244070 : rgba(g, g - 2, g - 4, 185), rgba(g + 75, g + 72, g + 68, 0)},
                .tex = Tex::Smoke,
                .angle = 6.28f * rnd(),
                .spin = rnd(-0.4f, 0.4f)};
        });
    fed.reset();
    // The rate falls evenly and reaches 0 just as the embers end.
    emit(
        1.6f, 16, wreck.embers, [&](float a) { return (7 * power + 4) * (1 - a / 16); },
        [&](float) {
            const SDL_FPoint at = footprintPoint(wreck);
            return Particle{.at = {at.x, at.y, 2},
                            .speed = {rnd(1, 13), rnd(-6, 2), rnd(18, 50)},
                            .gravity = 8,
                            .drag = 0.7f,
                            .life = rnd(1, 2.2f),
                            .size = {rnd(2.2f, 3.2f), 1.1f},
                            .colour = {0xff6ec8ff, 0x001450ff},
                            .tex = Tex::Glow,
                            .blend = EffectBlend::Additive};
        });
}

// --- Its picture -------------------------------------------------------------------------------------------

bool Effects::collapseLook(int side, int slot, CollapseLook& look, float ageSeconds) const {
    // Read once, at the first call; a later change of the switch has no effect. The fade is on
    // unless the value begins with 0.
    static const bool fades = [] {
        const char* value = switchValue("VYR_BUILDING_DEATH_FADE");
        return !value || *value != '0';
    }();
    // Matches only while the building's record is still there, and false leaves the look
    // untouched.
    const auto found = std::ranges::find_if(
        wrecks_, [&](const Wreck& w) { return w.alive && w.side == side && w.slot == slot; });
    if (found == wrecks_.end()) return false;
    const Wreck& wreck = *found;
    const auto now = static_cast<float>(clock);
    // With the fade on, the caller's age counts if it is further along than the wreck's own; with
    // it off, the wreck's clock alone decides.
    const float shown = std::max(now - wreck.start, 0.0f), atLeast = std::max(ageSeconds, shown);
    const float age = fades ? atLeast : shown;

    // About one slab for each 22 pixels, plus one: a width of 64 gives three. The limits keep the
    // count between two and seven, which also keeps the middle below from being 0.
    const int parts = std::clamp(static_cast<int>(wreck.width / 22), 1, 6);
    look.slabCount = parts + 1;
    look.sink = 0;
    for (int i = 0; i < look.slabCount; ++i) {
        const std::uint32_t f = 0xfc0641d0u + static_cast<std::uint32_t>(i) * 0x9e3779b1u;
        // Both come from the seed and the slab's number, so a slab keeps its delay and lean in
        // each frame.
        const float late = hash01(wreck.seed ^ (f - 0x5c5581d4u)), lean = hash01(wreck.seed ^ f);
        const float middle = static_cast<float>(parts) / 2, aside = (static_cast<float>(i) - middle) / middle;
        // The slabs at the sides start later than the middle one. With the fade on, the middle
        // waits 0.08 to 0.26 seconds and the outer ones 0.16 to 0.34.
        const float wait = fades ? 0.08f * std::abs(aside) + 0.18f * late + 0.08f
                                 : 0.12f * std::abs(aside) + 0.25f * late + 0.1f;
        const float fall = fx::clamp01((age - wait) / (fades ? 0.9f : 1.15f));
        // The square makes a slab start slowly and speed up like something that falls.
        float drop = (0.12f * late + 0.88f) * fall * fall;
        // With the fade on, the last third of the fall brings each slab fully down. Without it a
        // slab stops at 0.97 at most, so a strip of the picture stays.
        drop = fades ? drop + smoothstep((fall - 0.7f) / 0.3f) * (1 - drop) : std::min(drop, 0.97f);
        // The middle slab has no side of its own, so the seed chooses one for it.
        const float way = aside != 0 ? aside : late < 0.5f ? -1 : 1;
        look.slabs[static_cast<std::size_t>(i)] = {
            static_cast<float>(i) / static_cast<float>(look.slabCount),
            static_cast<float>(i + 1) / static_cast<float>(look.slabCount), drop,
            (0.4f * lean + 0.6f) * std::sqrt(fall) * way * (6 * wreck.power + 2)};
        // The mean drop of the slabs, for what has to sink with the picture as a whole.
        look.sink += drop / static_cast<float>(look.slabCount);
    }
    look.brightness = 1 - 0.55f * smoothstep(age / 1.3f);
    // Opaque for the first 0.8 seconds and gone at 1.3.
    look.alpha = fades ? 1 - smoothstep((atLeast - 0.8f) / 0.5f) : 1;
    // The shake is strongest in the first 0.15 seconds and dies out at 1.6. A building of one cell
    // starts at 1.26 pixels.
    const float reach =
        (age < 0.15f ? 1.8f : 1.1f) * (1 - std::min(age / 1.6f, 1.0f)) * (0.8f * wreck.power + 0.7f);
    // Two unequal frequencies and separate bits of the seed keep the shake from running along one
    // line, and two wrecks from shaking together.
    look.shiftX = std::sin(71 * now + static_cast<float>(wreck.seed & 63)) * reach;
    look.shiftY = std::sin(53 * now + static_cast<float>(wreck.seed >> 6 & 63)) * 0.6f * reach;
    return true;
}

} // namespace vyr::render
