// The frame of the animals' lives: who comes, who goes.
#include "render/wildlife/wildlife.h"

#include "game/world/world.h"
#include "render/cells.h"
#include "render/effects/effect_maths.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <string>

namespace vyr::render {

using fx::kPi;
using fx::kTurn;

// Runs the animals frame by frame. update first notices a new map or a jump of the view, then
// gathers threats, tops up the hawks, and spawns or directs the show; after that it moves and
// poses each animal, removes those that are gone and ages their traces. Random choices share one
// xorshift state seeded from the map, so an added or dropped draw changes those that follow. Zero
// would keep that generator at zero, so it is replaced.
std::uint32_t Wildlife::rnd() {
    rngState_ ^= rngState_ << 13;
    rngState_ ^= rngState_ >> 17;
    rngState_ ^= rngState_ << 5;
    if (rngState_ == 0) rngState_ = 0x9e3779b9u;
    return rngState_;
}

// From 0 up to but not including 1. The 24 bits fit a float exactly, so the largest result is just
// under 1 and 3 * chance() cut to a whole number gives 0 to 2.
float Wildlife::chance() {
    return static_cast<float>(rnd() & 0xffffff) / 16777216;
}

// Gives a critter its look and starting pose, but no place; the caller sets position, state and
// timers. The draws here come from the critter's own generator, so the same seed makes the same
// animal and the shared state isn't touched.
Wildlife::Critter Wildlife::make(Kind kind, std::uint32_t seed) {
    Critter c;
    c.kind = kind;
    c.seed = seed == 0 ? 1 : seed;
    c.rng = c.seed * 93762557u + 87628868u;
    // Uses the upper 24 bits, as the low bits of such a generator repeat quickly.
    const float r = static_cast<float>(c.rng >> 8) / 16777216;
    switch (kind) {
    case Kind::Mouse:
        c.size = 0.92f + 0.2f * r;
        c.anim[Mouse::BodyY] = 1.22f;
        c.anim[Mouse::BodyPitch] = 0.44f;
        c.anim[Mouse::FootX] = 1.3f;
        c.anim[Mouse::LeftEar] = c.anim[Mouse::RightEar] = 0.2f;
        c.anim[Mouse::TailBend] = -0.45f;
        c.anim[Mouse::TailCurl] = 0.3f;
        // Each timer gets its own start between 0.3 and 2.5 seconds, so that mice don't all look,
        // twitch and sniff together.
        for (float* timer : {&c.lookTimer, &c.twitchTimer, &c.rearTimer, &c.sniffTimer}) {
            c.rng = c.rng * 1664525u + 1013904223u;
            *timer = 0.3f + 2.2f * static_cast<float>(c.rng >> 8) / 16777216;
        }
        break;
    case Kind::Hawk:
        c.size = 0.95f + 0.15f * r;
        c.anim[Hawk::TailSpread] = 0.8f;
        c.anim[Hawk::HeadPitch] = -0.28f;
        c.anim[Hawk::WingCurl] = 0.6f;
        c.speed = 34;
        break;
    case Kind::Bat:
        c.size = 0.9f + 0.25f * r;
        c.flaps = 1;
        c.anim[Bat::Flap] = 1;
        break;
    case Kind::Scorpion:
        c.size = 0.9f + 0.25f * r;
        c.anim[Scorpion::TailCurl] = 1;
        c.anim[Scorpion::LeftPincer] = c.anim[Scorpion::RightPincer] = 0.4f;
        break;
    }
    return c;
}

// Lets the pose settle before the animal is first seen: 20 steps of 0.03 make 0.6 seconds. clock_
// stands still meanwhile.
void Wildlife::warmUp(Critter& critter, float step) const {
    for (int i = 0; i < 20; ++i) animate(critter, step, clock_);
}

void Wildlife::reset() {
    critters.clear();
    grains.clear();
    marks.clear();
    // A negative time marks that there is no earlier frame, and the next step is then 0.
    lastTime = -1;
    respawn_ = true;
    mapWidth_ = mapHeight_ = 0;
    clock_ = 0;
}

// Mixes the map's size with the tiles of 64 scattered cells, so the same map starts with the same
// seed. The remainders keep the samples on the map.
void Wildlife::seedFrom(const game::World& world) {
    std::uint32_t h =
        (static_cast<std::uint32_t>(world.width) * 977u + static_cast<std::uint32_t>(world.height)) ^
        0x811c9dc5u;
    if (!world.cells.empty())
        for (int i = 0; i < 64; ++i)
            h = (world.cellAt(37 * i % world.width, 53 * i % world.height)->tile ^ h) * 16777619u;
    rngState_ = h == 0 ? 1 : h;
}

void Wildlife::update(const game::World& world, double time, const float (&view)[4], float night,
                      bool shroud) {
    // Time running back by more than a second counts as a new game. Smaller steps back are let
    // through and give a step of 0 below.
    if (world.width != mapWidth_ || world.height != mapHeight_ || time < lastTime - 1) {
        reset();
        mapWidth_ = world.width;
        mapHeight_ = world.height;
        seedFrom(world);
    }
    debugMode_ = switches().mode;

    // After a stall of 3 seconds the animals move on by 0.1, not by 3 seconds in one leap.
    const float dt = lastTime < 0 ? 0 : static_cast<float>(std::clamp(time - lastTime, 0.0, 0.1));
    lastTime = time;
    clock_ += dt;
    night_ = night;
    shroud_ = shroud;
    // A jump to another place
    if (std::abs(view[0] - view_[0]) > 0.6f * (view_[2] - view_[0]) ||
        std::abs(view[1] - view_[1]) > 0.6f * (view_[3] - view_[1]))
        respawn_ = true;
    // Only now, as the test above needs the view of the last frame. What follows already uses the
    // new one.
    std::copy(std::begin(view), std::end(view), view_.begin());

    // Before spawning and moving, since both ask for the nearest threat.
    gatherThreats(world);
    addHawks(world);
    if (showMode()) {
        runShow(dt);
    } else {
        spawnClock_ -= dt;
        if (respawn_) removeGone(); // those of the old place would take the new ones' room
        if (respawn_ || spawnClock_ <= 0) {
            // A full spawn fills a view that has just been reached with animals already at home
            // there; otherwise they come up one by one, every 1.5 to 3.5 seconds.
            spawn(world, respawn_);
            respawn_ = false;
            spawnClock_ = 1.5f + 2 * chance();
        }
    }

    for (Critter& critter : critters) {
        switch (critter.kind) {
        case Kind::Mouse: updateMouse(world, critter, dt); break;
        case Kind::Hawk: updateHawk(world, critter, dt); break;
        case Kind::Bat: updateBat(critter, dt); break;
        case Kind::Scorpion: updateScorpion(world, critter, dt); break;
        }
        // After the update, so that the pose follows this frame's state and position.
        animate(critter, dt, clock_);
    }
    // Kept out of the loop above, where erasing would disturb the iteration.
    removeGone();
    census(dt);
    ageTraces(dt);
}

// Hawks stay for the whole game.
void Wildlife::removeGone() {
    std::erase_if(critters, [this](const Critter& c) {
        if (c.kind == Kind::Hawk) return false;
        const bool bat = c.kind == Kind::Bat;
        // In the show, leaving the view doesn't matter, and bats stay even with no life left.
        if (showMode()) return !bat && c.life <= 0;
        // A bat is judged by its home, not by where it happens to fly, so a colony isn't thinned
        // out at the edge of the view.
        return c.life <= 0 || !inView(bat ? c.homeX : c.x, bat ? c.homeY : c.y, 192);
    });
}

// Called on each frame, but adds only what is lacking. A map of 96 by 96 cells (9216) gets two
// hawks, one of 64 by 64 gets one.
void Wildlife::addHawks(const game::World& world) {
    int present = 0, wanted = world.width * world.height > 8999 ? 2 : 1;
    if (showMode()) wanted = switches().shows("hawk") ? 1 : 0;
    for (const Critter& c : critters) present += c.kind == Kind::Hawk;
    const auto w = static_cast<float>(world.width) * 32, h = static_cast<float>(world.height) * 32;
    for (; present < wanted; ++present) {
        Critter c = make(Kind::Hawk, rnd());
        if (present == 0 && debugMode_ != 0) { // over the view, for good
            c.radius = showMode() ? 58 : 75;
            c.cruiseZ = showMode() ? 60 : 110;
            // Text that isn't a number reads as 0, which the clamp turns into 6.
            if (showMode() && !switches().hawkHeight.empty())
                c.cruiseZ = std::clamp(std::strtof(switches().hawkHeight.c_str(), nullptr), 6.0f, 140.0f);
            c.homeX = (view_[0] + view_[2]) / 2;
            // Height moves a hawk up the picture, so its circle is centred lower: 77 pixels for a
            // height of 110.
            c.homeY = (view_[1] + view_[3]) / 2 + (showMode() ? 0 : 0.7f * c.cruiseZ);
            c.timer = 1e9f;
        } else {
            c.homeX = (0.2f + 0.6f * chance()) * w;
            c.homeY = (0.2f + 0.6f * chance()) * h;
            c.radius = 70 + 50 * chance();
            c.cruiseZ = 100 + 25 * chance();
            c.timer = 15 + 30 * chance();
        }
        c.timer2 = 3 + 6 * chance();
        const float angle = kTurn * chance();
        c.circleDir = chance() < 0.5f ? -1.0f : 1.0f;
        c.x = c.homeX + c.radius * std::cos(angle);
        c.y = c.homeY + c.radius * std::sin(angle);
        c.z = c.cruiseZ;
        // A quarter turn from the radius: along the circle, in the direction of flight.
        c.heading = angle + c.circleDir * kPi / 2;
        // Speed over radius, in radians a second; 34 is the speed that make gives a hawk, so
        // change them together. With a radius of 70 the turn is about 0.49 and the roll about 0.55
        // radians.
        c.turnRate = c.circleDir * 34 / c.radius;
        c.roll = std::atan(c.turnRate * 34 / 27);
        c.state = Circling;
        // In deep night a hawk starts out already gone, left of the map and with no life.
        // removeGone spares hawks, so it remains for the update to handle.
        if (!showMode() && night_ > 0.8f) {
            c.state = AwayForNight;
            c.x = c.homeX = -300;
            c.homeY = c.y;
            c.life = 0;
        }
        warmUp(c, 0.05f);
        critters.push_back(c);
    }
}

// Adds at most one mouse, one scorpion and one colony in a pass: one pass for the trickle, six for
// a full view.
void Wildlife::spawn(const game::World& world, bool full) {
    const int cells[4] = {std::max(cellOfPixel(view_[0]), 0), std::max(cellOfPixel(view_[1]), 0),
                          std::min(cellOfPixel(view_[2]), world.width - 1),
                          std::min(cellOfPixel(view_[3]), world.height - 1)};
    // The range includes both ends, so this is true only when the view lies wholly off the map.
    if (cells[2] < cells[0] || cells[3] < cells[1]) return;
    const int area = (cells[2] - cells[0] + 1) * (cells[3] - cells[1] + 1);
    // A view of 40 by 30 cells (1200) allows five mice and one scorpion. Below 700 cells the
    // whole-number division leaves no scorpions, while one mouse is allowed in any view.
    int maxMice = std::clamp(area / 240, 1, 5), maxScorpions = std::min(area / 700, 2);
    if (debugMode_ != 0) {
        maxMice = 6;
        maxScorpions = 2;
    }
    const int maxColonies = night_ <= 0.45f ? 0 : area > 2500 ? 2 : 1;
    const auto count = [&](Kind kind) { return std::ranges::count(critters, kind, &Critter::kind); };
    // Counts different groups, not bats. Those in Hiding are left out, so a new colony may come
    // while the last one goes home.
    const auto colonies = [&] {
        std::vector<int> ids;
        for (const Critter& c : critters)
            if (c.kind == Kind::Bat && c.state != Hiding && std::ranges::find(ids, c.group) == ids.end())
                ids.push_back(c.group);
        return static_cast<int>(ids.size());
    };
    for (int pass = full ? 6 : 1; pass > 0; --pass) {
        if (count(Kind::Mouse) < maxMice) spawnMouse(world, cells, full);
        if (count(Kind::Scorpion) < maxScorpions) spawnScorpion(world, cells, full);
        if (colonies() < maxColonies) spawnColony(world, cells, full);
    }
}

// A cell of the view; near its middle for the developer.
Wildlife::Pt Wildlife::pickCell(const game::World& world, const int (&cells)[4]) {
    const float middleX = (view_[0] + view_[2]) / 2, middleY = (view_[1] + view_[3]) / 2;
    const auto onMap = [&](int x, int y) {
        return Pt{static_cast<float>(std::clamp(x, 0, world.width - 1)),
                  static_cast<float>(std::clamp(y, 0, world.height - 1))};
    };
    const float a = chance(), b = chance();
    // Mode 2 picks 20 to 70 pixels from the middle in any direction.
    if (debugMode_ == 2) {
        const float distance = 20 + 50 * b;
        return onMap(cellOfPixel(middleX + distance * std::cos(kTurn * a)),
                     cellOfPixel(middleY + distance * std::sin(kTurn * a)));
    }
    if (debugMode_ == 1)
        return onMap(cellOfPixel(middleX) + static_cast<int>(11 * a - 5),
                     cellOfPixel(middleY) + static_cast<int>(9 * b - 4));
    // As chance stays below 1, the last cell isn't passed: for cells 10 to 14 and a = 0.99, 5 *
    // 0.99 is cut to 4, which gives 14.
    return onMap(cells[0] + static_cast<int>(static_cast<float>(cells[2] - cells[0] + 1) * a),
                 cells[1] + static_cast<int>(static_cast<float>(cells[3] - cells[1] + 1) * b));
}

// Up to 14 tries, each dropped at the first test it fails. If none fits, no mouse comes this time.
void Wildlife::spawnMouse(const game::World& world, const int (&cells)[4], bool full) {
    const bool close = debugMode_ == 2;
    for (int tries = 0; tries < 14; ++tries) {
        const Pt cell = pickCell(world, cells);
        const float offsetX = 4 + 24 * chance(), offsetY = 4 + 24 * chance();
        float x = 32 * cell.x + offsetX, y = 32 * cell.y + offsetY;
        // A whole cell is too coarse for so small a ring, so the direction is kept and the
        // distance drawn again in pixels. The tests must follow this, as the cell may have
        // changed.
        if (close) {
            const float middleX = (view_[0] + view_[2]) / 2, middleY = (view_[1] + view_[3]) / 2;
            const float angle = std::atan2(y - middleY, x - middleX), distance = 20 + 50 * chance();
            x = middleX + distance * std::cos(angle);
            y = middleY + distance * std::sin(angle);
        }
        if (!openSand(world, cellOfPixel(x), cellOfPixel(y)) ||
            !clearCell(world, cellOfPixel(x), cellOfPixel(y)))
            continue;
        Pt threat;
        if (nearestThreat(x, y, threat) <= (close ? 86.0f : 170.0f)) continue;
        if (std::ranges::any_of(critters, [&](const Critter& c) {
                return c.kind == Kind::Mouse && std::hypot(c.x - x, c.y - y) < (close ? 24 : 48);
            }))
            continue;

        Critter c = make(Kind::Mouse, rnd());
        c.x = x;
        c.y = y;
        c.heading = kTurn * chance() - kPi;
        if (full) {
            c.timer = 0.2f + 2.8f * chance();
            warmUp(c, 0.03f);
            c.age = 0;
        } else {
            // Starts under the sand with a puff, because the player may be looking at the spot.
            c.state = Emerging;
            c.sink = 1;
            c.timer = 0.5f + 0.8f * chance();
            c.timer2 = 0.05f;
            addPuff(x, y, 0.2f, 1.2f, false);
        }
        critters.push_back(c);
        return;
    }
}

void Wildlife::spawnScorpion(const game::World& world, const int (&cells)[4], bool full) {
    for (int tries = 0; tries < 18; ++tries) {
        const Pt cell = pickCell(world, cells);
        const int cellX = static_cast<int>(cell.x), cellY = static_cast<int>(cell.y);
        int outX = 0, outY = 0;
        if (!rockEdge(world, cellX, cellY, outX, outY) || !clearCell(world, cellX, cellY)) continue;
        const auto dx = static_cast<float>(outX - cellX), dy = static_cast<float>(outY - cellY);
        const float offsetX = 12 * chance() - 6, offsetY = 12 * chance() - 6;
        // From the middle of the cell 11 pixels towards the edge: for an edge on the right, 27 of
        // 32 pixels across, give or take 6.
        const float x = 32 * cell.x + 16 + 11 * dx + offsetX, y = 32 * cell.y + 16 + 11 * dy + offsetY;
        Pt threat;
        if (nearestThreat(x, y, threat) <= 135) continue;
        if (std::ranges::any_of(critters, [&](const Critter& c) {
                return c.kind == Kind::Scorpion && std::hypot(c.x - x, c.y - y) < 96;
            }))
            continue;

        Critter c = make(Kind::Scorpion, rnd());
        c.x = x;
        c.y = y;
        // Faces away from the edge, up to 0.6 radians to either side.
        c.heading = std::atan2(-dy, -dx) + 1.2f * chance() - 0.6f;
        c.timer = 0.5f + 2.5f * chance();
        c.phase = chance();
        if (full) {
            warmUp(c, 0.03f);
            c.age = 0;
        } else {
            c.state = Emerging;
            c.sink = 1;
            addPuff(x, y, 0.2f, 1, true);
        }
        critters.push_back(c);
        return;
    }
}

// Places a whole colony at the first fitting rock edge. The bats share a group number, by which
// spawn counts colonies.
void Wildlife::spawnColony(const game::World& world, const int (&cells)[4], bool full) {
    for (int tries = 0; tries < 24; ++tries) {
        const Pt cell = pickCell(world, cells);
        const int cellX = static_cast<int>(cell.x), cellY = static_cast<int>(cell.y);
        int outX = 0, outY = 0;
        if (!rockEdge(world, cellX, cellY, outX, outY) || !clearCell(world, cellX, cellY)) continue;

        const int group = nextColony_++, bats = 3 + static_cast<int>(3 * chance());
        // Drawn once for all; each bat adds up to 4 seconds of its own, so the colony leaves
        // nearly together.
        const float stay = 25 + 20 * chance();
        for (int k = 0; k < bats; ++k) {
            Critter c = make(Kind::Bat, rnd());
            c.group = group;
            c.homeX = 32 * cell.x + 16;
            c.homeY = 32 * cell.y + 16;
            c.radius = 26 + 14 * chance();
            // The roost lies 13 pixels from the middle of the cell towards the edge, 3 short of
            // the border.
            c.fromX = c.homeX + 13 * static_cast<float>(outX - cellX);
            c.fromY = c.homeY + 13 * static_cast<float>(outY - cellY);
            if (full) {
                c.x = c.homeX + 40 * chance() - 20;
                c.y = c.homeY + 28 * chance() - 14;
                c.state = Moving;
                c.z = c.cruiseZ = 12 + 12 * chance();
            } else { // one after another out of the roost
                c.x = c.fromX;
                c.y = c.fromY;
                c.state = Emerging;
                c.sink = 1;
                c.z = c.cruiseZ = 5;
                // A negative age delays the start: the third bat, k = 2, begins at -0.5 and so is
                // half a second behind the first.
                c.age = -0.25f * static_cast<float>(k);
            }
            c.targetX = c.x;
            c.targetY = c.y;
            c.phase = chance();
            c.speed = 60;
            c.timer = stay + 4 * chance();
            critters.push_back(c);
        }
        return;
    }
}

} // namespace vyr::render
