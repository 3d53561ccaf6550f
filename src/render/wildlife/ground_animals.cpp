// Mice, which move by hops and dig themselves in, and scorpions, which live at the edges of rock.
#include "render/wildlife/wildlife.h"

#include "game/world/world.h"
#include "render/cells.h"
#include "render/effects/effect_maths.h"

#include <algorithm>
#include <cmath>

namespace vyr::render {

using fx::wrapAngle;

namespace {

float directionTo(const Wildlife::Critter& c, Wildlife::Pt p) {
    return std::atan2(p.y - c.y, p.x - c.x);
}

void enter(Wildlife::Critter& c, std::uint8_t state, float timer) {
    c.state = state;
    c.age = 0;
    c.timer = timer;
}

// Turns by at most `most` and gives what is left to turn. Its legs move with it.
float turnTo(Wildlife::Critter& scorpion, float heading, float most) {
    // With 1 left to turn and most at 0.3 it turns by 0.3 and returns 0.7. The difference is
    // wrapped, so the shorter way round is taken even when heading itself has grown past a full
    // turn.
    const float wanted = wrapAngle(heading - scorpion.heading), turn = std::clamp(wanted, -most, most);
    scorpion.heading += turn;
    scorpion.phase += 0.55f * std::abs(turn);
    return wanted - turn;
}

// A step towards its target; false once it is there.
bool walk(Wildlife::Critter& scorpion, float speed, float turnSpeed, float dt) {
    const float distance = std::hypot(scorpion.targetX - scorpion.x, scorpion.targetY - scorpion.y);
    if (distance < 0.6f) return false;
    const float rest =
        turnTo(scorpion, directionTo(scorpion, {scorpion.targetX, scorpion.targetY}), turnSpeed * dt);
    // The cosine of what is left to turn slows the step: half speed at 60 degrees off, none from
    // 90 on, where it turns on the spot. The min() keeps it from overshooting.
    const float step = std::min(speed * dt * std::max(std::cos(rest), 0.0f), distance);
    scorpion.x += step * std::cos(scorpion.heading);
    scorpion.y += step * std::sin(scorpion.heading);
    scorpion.phase += step / (1.53f * Wildlife::scale(scorpion));
    return true;
}

} // namespace

void Wildlife::beginHop(Critter& c, float x, float y, float height, float air, bool chained) {
    c.fromX = c.x;
    c.fromY = c.y;
    c.targetX = x;
    c.targetY = y;
    c.hopHeight = height;
    c.hopDir = directionTo(c, {x, y});
    // stepHop() divides by the duration, so it must not be zero.
    c.airTime = std::max(air, 0.08f);
    c.z = 0;
    c.hopT = 0;
    // Read before hop is overwritten below. A chained hop begun while landing goes straight to the
    // push-off.
    const bool onwards = chained && c.hop == Landing; // without a crouch
    c.hop = onwards ? PushOff : Crouch;
    c.hopDur = onwards ? 0.04f : chained ? 0.05f : 0.1f;
}

bool Wildlife::stepHop(Critter& c, float dt) {
    if (c.hop == NoHop) return false;
    // Spends dt phase by phase, so a hop lasts equally long at any frame rate. With a crouch of
    // 0.1 and dt 0.12, the last 0.02 goes into the push-off of 0.05 and leaves hopT at 0.4.
    while (dt > 0) {
        const float step = std::min((1 - c.hopT) * c.hopDur, dt);
        c.hopT += step / c.hopDur;
        if (c.hop != Landing) c.heading += (1 - std::exp(-18 * step)) * wrapAngle(c.hopDir - c.heading);
        if (c.hop == Airborne) {
            const float f = std::min(c.hopT, 1.0f);
            c.x = std::lerp(c.fromX, c.targetX, f);
            c.y = std::lerp(c.fromY, c.targetY, f);
            // A parabola: 0 at both ends, hopHeight at f = 0.5 and three quarters of it at 0.25.
            c.z = c.hopHeight * 4 * f * (1 - f);
        }
        // Not 1, because the sum of the steps may fall just short of it by rounding.
        if (c.hopT < 0.9999f) return true;

        c.hopT = 0;
        dt -= step;
        switch (c.hop) {
        case Crouch:
            c.hop = PushOff;
            c.hopDur = 0.05f;
            break;
        case PushOff:
            c.hop = Airborne;
            c.hopDur = c.airTime;
            break;
        case Airborne:
            c.hop = Landing;
            c.hopDur = 0.16f;
            c.x = c.targetX;
            c.y = c.targetY;
            c.z = 0;
            break;
        default: c.hop = NoHop; return false;
        }
    }
    return true;
}

// A hop in about this direction, where there is open sand.
bool Wildlife::hopTowards(const game::World& world, Critter& c, float heading, float distance, float height,
                          float air, bool chained) {
    for (int k = 0; k < 6; ++k) {
        // The first try keeps the heading; try k strays by up to 1.1 * k radians, so the search
        // widens. Only the landing place is tested, and when all six fail the animal stays as it
        // was.
        const float angle = k == 0 ? heading : heading + static_cast<float>(k) * (2.2f * chance() - 1.1f);
        const float x = c.x + distance * std::cos(angle), y = c.y + distance * std::sin(angle);
        if (!showMode() && !openSand(world, cellOfPixel(x), cellOfPixel(y))) continue;
        beginHop(c, x, y, height, air, chained);
        return true;
    }
    return false;
}

void Wildlife::updateMouse(const game::World& world, Critter& c, float dt) {
    const int cellX = cellOfPixel(c.x), cellY = cellOfPixel(c.y);
    // If the ground under it is not open sand the mouse is gone at once; one that is already
    // digging in may finish.
    if (!showMode() && c.state != Hiding && !openSand(world, cellX, cellY)) {
        c.life = 0;
        return;
    }
    Pt threat;
    const float distance = nearestThreat(c.x, c.y, threat);
    const auto watch = [&] {
        c.threatX = threat.x;
        c.threatY = threat.y;
    };
    // Under 82 it flees, under 150 it watches, and only beyond 174 does it calm down in Alert, so
    // a threat that hovers around one limit does not make it flicker between states.
    if ((c.state == Idle || c.state == Moving || c.state == Alert) && distance < 82) {
        enter(c, Fleeing, 0.8f + 0.6f * chance());
        c.chain = true;
        watch();
    } else if (c.state == Idle || c.state == Moving) {
        if (distance < 150 && c.hop == NoHop) {
            enter(c, Alert, 0.6f);
            watch();
        }
    } else if ((c.state == Alert || c.state == Fleeing) && distance < 1e6f) {
        watch();
    }

    const float size = scale(c);
    const std::uint8_t phase = c.hop;
    stepHop(c, dt);
    // Comparing the phase before and after the step catches the moment of touchdown.
    if (phase == Airborne && c.hop == Landing) {
        addMark(c.x + 1.2f * size * std::cos(c.heading), c.y + 1.2f * size * std::sin(c.heading), c.heading,
                size, Mark::Print, 16);
        if (c.state == Fleeing) {
            spray(c, -0.6f, 3, 9);
            addPuff(c.x, c.y, 0.3f, 1, false);
        }
    }
    const bool hopping = c.hop != NoHop;
    // A chained hop may begin from 0.42 of the landing, about 0.07 seconds after touchdown;
    // otherwise the mouse has to come to rest first.
    const bool free = !hopping || (c.hop == Landing && c.hopT >= 0.42f && c.chain);
    // The random numbers of a hop are drawn in a fixed order.
    const auto hop = [&](float heading, float length, float lengthSpread, float height, float heightSpread,
                         float air, float airSpread, bool chained) {
        // The parts of one declaration are evaluated from left to right; as arguments of a call
        // their order would be open.
        const float l = length + lengthSpread * chance(), h = height + heightSpread * chance(),
                    a = air + airSpread * chance();
        return hopTowards(world, c, heading, l, h, a, chained);
    };

    switch (c.state) {
    case Emerging: { // for `timer` seconds only the head looks out
        // Time since the look ended, negative while it lasts. The head comes up in 0.3 seconds to
        // a sink of 0.64, and after the look the rest follows in 0.4.
        const float out = c.age - 0.3f - c.timer;
        if (c.age < 0.3f)
            c.sink = 1 - 0.36f * smoothstep(c.age / 0.3f);
        else
            c.sink = 0.64f * (1 - smoothstep(out / 0.4f));
        if (c.timer2 > 0) {
            c.timer2 -= dt;
            if (c.timer2 <= 0) spray(c, 0.5f, 4, 8);
        }
        if (distance < 82 && c.sink > 0.5f) { // back down from this depth
            c.state = Hiding;
            // Enters Hiding part-way: a sink of 0.64 gives age 1.05, which leaves half a second of
            // the 1.55 instead of a whole dig.
            c.age = 1.25f * c.sink + 0.25f;
        } else if (out >= 0.4f) {
            c.sink = 0;
            enter(c, Idle, 0.5f + chance());
            addMark(c.x, c.y, c.heading, size, Mark::Scrape, 22);
        }
        break;
    }
    case Idle:
        c.timer -= dt;
        if (hopping || c.timer > 0) break;
        if (!showMode() && chance() < 0.1f) {
            enter(c, Hiding, 0);
            break;
        }
        c.heading = wrapAngle(c.heading);
        enter(c, Moving, 1.2f + 2.3f * chance());
        c.timer2 = 0;
        c.chain = false;
        break;
    case Moving:
        c.timer -= dt;
        if (hopping) {
            if (free && c.chain) {
                // Drawn afresh at each landing; this hop is tried either way, and the draw decides
                // only about the one after it.
                c.chain = chance() < 0.5f;
                const float heading = c.heading + 0.8f * chance() - 0.4f;
                hop(heading, 4.5f, 2.5f, 1, 0.5f, 0.19f, 0.04f, true);
            }
        } else if (c.timer <= 0) {
            enter(c, Idle, 1.5f + 3.5f * chance());
        } else if ((c.timer2 -= dt) <= 0) {
            const float d = chance();
            c.chain = chance() < 0.35f;
            // Only the first hop may turn round.
            const float heading = c.heading + (c.age < 0.05f ? 3.4f * d - 1.7f : 1.4f * d - 0.7f);
            if (!hop(heading, 4.5f, 3, 1, 0.6f, 0.19f, 0.05f, false)) enter(c, Idle, 1 + chance());
            c.timer2 = 0.15f + 0.55f * chance();
        }
        break;
    case Alert:
        if (distance > 174) {
            c.timer -= dt;
            if (c.timer <= 0) {
                enter(c, Idle, 0.6f + 1.4f * chance());
                c.scared = false;
            }
            break;
        }
        // Within 174 the clock is wound up again, so calm needs 0.6 seconds with the threat beyond
        // that.
        c.timer = 0.6f;
        if (!hopping && c.age > 0.35f && std::abs(wrapAngle(directionTo(c, threat) - c.heading)) > 1.5f) {
            c.chain = false;
            hopTowards(world, c, directionTo(c, threat) + chance() - 0.5f, 1.6f, 0.9f, 0.16f, false);
            c.age = 0;
        }
        break;
    case Fleeing:
        c.timer -= dt;
        if (!free) break;
        if (c.timer > 0) {
            // Beyond 260 the last remembered place is used, so the flight keeps a direction even
            // when no threat is near.
            const Pt from = distance < 260 ? threat : Pt{c.threatX, c.threatY};
            c.chain = true;
            const float heading = std::atan2(c.y - from.y, c.x - from.x) + 1.1f * chance() - 0.55f;
            if (!hop(heading, 12, 4.5f, 2.1f, 0.8f, 0.19f, 0.03f, true)) {
                // No open sand was found: an ended timer and scared together send it into Hiding
                // once it is at rest.
                c.timer = 0;
                c.scared = true;
            }
        } else if (hopping) {
            // Lets the current hop land fully; the choice below is made only when it is over.
            c.chain = false;
        } else if (distance < 130 || c.scared) {
            enter(c, Hiding, 0);
        } else {
            enter(c, Alert, 0.6f);
            // A second flight before it has calmed down ends in Hiding.
            c.scared = true;
        }
        break;
    case Hiding:
        // Begins after 0.25 seconds and is complete at 1.5, just before the mouse goes at 1.55.
        c.sink = smoothstep((c.age - 0.25f) / 1.25f);
        if (c.age > 0.12f && c.age < 1 && (c.timer2 -= dt) <= 0) {
            c.timer2 = 0.11f;
            spray(c, 1.2f * size * (1 - c.sink), 5, 15);
            if (chance() < 0.65f)
                addPuff(c.x - 2 * std::cos(c.heading), c.y - 2 * std::sin(c.heading), 0.5f,
                        1.5f + 0.7f * chance(), false);
        }
        if (c.age > 0.3f && !c.scraped) {
            c.scraped = true;
            addMark(c.x + 1.6f * size * std::cos(c.heading), c.y + 1.6f * size * std::sin(c.heading),
                    c.heading, size, Mark::Scrape, 27);
        }
        if (c.age >= 1.55f) c.life = 0;
        break;
    default: break;
    }
}

void Wildlife::updateScorpion(const game::World& world, Critter& c, float dt) {
    if (!showMode() && c.state != Hiding && blocked(world, c.x, c.y)) {
        c.life = 0;
        return;
    }
    Pt threat;
    const float distance = nearestThreat(c.x, c.y, threat);
    if ((c.state == Idle || c.state == Moving || c.state == Alert) && distance < 70) {
        // To the nearest point of a cliff close by; without one, a little straight on.
        const int cellX = cellOfPixel(c.x), cellY = cellOfPixel(c.y);
        int outX = 0, outY = 0;
        bool found = false;
        // Squares of growing size around its own cell, 5 by 5 at most; the first edge found ends
        // all three loops, so a smaller square wins over a larger one.
        for (int r = 0; r <= 2 && !found; ++r)
            for (int y = cellY - r; y <= cellY + r && !found; ++y)
                for (int x = cellX - r; x <= cellX + r && !found; ++x)
                    found = rockEdge(world, x, y, outX, outY);
        // The nearest value inside the cell widened by a pixel: for cell 3 the range is 95 to 129,
        // so 90 becomes 95 and 100 stays.
        const auto into = [](float value, int cell) {
            const auto low = static_cast<float>(32 * cell);
            return std::clamp(value, low - 1, low + 33);
        };
        c.targetX = found ? into(c.x, outX) : c.x + 6 * std::cos(c.heading);
        c.targetY = found ? into(c.y, outY) : c.y + 6 * std::sin(c.heading);
        enter(c, Fleeing, 2.5f);
    } else if ((c.state == Idle || c.state == Moving) && distance < 125) {
        enter(c, Alert, 0.8f);
    }

    switch (c.state) {
    case Emerging:
        c.sink = 1 - smoothstep(c.age / 0.6f);
        c.phase += 3.2f * dt;
        if (c.age >= 0.6f) {
            c.sink = 0;
            enter(c, Idle, 1 + 2 * chance());
        }
        break;
    case Idle:
        c.timer -= dt;
        if (c.timer > 0) break;
        // If all six tries miss bare rock, it waits one to three seconds and tries again. In show
        // mode the goals lie around its home and the ground is not tested.
        for (int tries = 0; tries < 6; ++tries) {
            const float angle = fx::kTurn * chance(), length = 10 + 24 * chance();
            const float fromX = showMode() ? c.homeX : c.x, fromY = showMode() ? c.homeY : c.y,
                        part = showMode() ? 0.4f : 1.0f;
            const float x = fromX + part * length * std::cos(angle),
                        y = fromY + part * length * std::sin(angle);
            if (!showMode() && !bareRock(world, cellOfPixel(x), cellOfPixel(y))) continue;
            c.targetX = x;
            c.targetY = y;
            enter(c, Moving, 9);
            return;
        }
        c.timer = 1 + 2 * chance();
        break;
    case Moving:
        c.timer -= dt;
        // walk() stands first so that it also moves in the frame where time runs out; the limit of
        // 9 seconds frees one that does not arrive.
        if (!walk(c, 6.5f, 2.2f, dt) || c.timer <= 0) enter(c, Idle, 2.5f + 5.5f * chance());
        break;
    case Alert:
        if (distance < 1e6f) turnTo(c, directionTo(c, threat), 2.4f * dt);
        // It becomes alert under 125 but is held so up to 145, and then for 0.8 seconds more, so
        // small movements of the threat do not toggle it.
        if (distance <= 145)
            c.timer = 0.8f;
        else if ((c.timer -= dt) <= 0)
            enter(c, Idle, 1.5f + 2.5f * chance());
        break;
    case Fleeing:
        c.timer -= dt;
        if (!walk(c, 30, 9, dt) || c.timer <= 0) {
            enter(c, Hiding, 0);
            addPuff(c.x, c.y, 0.3f, 1.2f, true);
        }
        break;
    case Hiding:
        c.phase += 4.5f * dt;
        // Fully sunk at 0.45 seconds, just before it is removed at 0.5.
        c.sink = smoothstep(c.age / 0.45f);
        if (c.age >= 0.5f) c.life = 0;
        break;
    default: break;
    }
}

} // namespace vyr::render
