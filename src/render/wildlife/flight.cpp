// Hawks, which circle in warm air, and bats, which come out of the rock at night.
#include "render/wildlife/wildlife.h"

#include "game/world/world.h"
#include "render/effects/effect_maths.h"

#include <algorithm>
#include <cmath>

namespace vyr::render {

using fx::clamp01;
using fx::wrapAngle;

// The next place to circle: about 420 pixels away, or far from the danger.
void Wildlife::pickThermal(const game::World& world, Critter& c, const Pt* danger) {
    // Six random places between 12 and 88 percent of the map's width and height; the best score
    // wins. Without danger, a place 400 pixels away scores -20 and one 600 away -180. With danger,
    // the distance from it counts fully and the flight there costs 0.3 a pixel: 1000 from it but
    // 500 away gives 850.
    float best = -1e30f, bestX = 0, bestY = 0;
    for (int i = 0; i < 6; ++i) {
        const float x = (0.12f + 0.76f * chance()) * static_cast<float>(world.width) * 32,
                    y = (0.12f + 0.76f * chance()) * static_cast<float>(world.height) * 32;
        const float away = std::hypot(x - c.x, y - c.y);
        const float score =
            danger ? std::hypot(x - danger->x, y - danger->y) - 0.3f * away : -std::abs(away - 420);
        if (score <= best) continue;
        best = score;
        bestX = x;
        bestY = y;
    }
    c.homeX = bestX;
    c.homeY = bestY;
    c.radius = 70 + 50 * chance();
}

void Wildlife::updateHawk(const game::World& world, Critter& c, float dt) {
    const float w = static_cast<float>(world.width) * 32, h = static_cast<float>(world.height) * 32;
    const auto enter = [&](HawkState state, float flaps) {
        c.state = state;
        c.age = 0;
        c.flaps = flaps;
    };

    // Only these two states take fright, so a hawk already fleeing does not choose a new goal in
    // every frame. It flees from the mean of the threats within 320 pixels.
    if (c.state == Circling || c.state == GlidingOn) {
        Pt sum;
        int near = 0;
        for (const Pt& p : airThreats_) {
            if (std::hypot(p.x - c.x, p.y - c.y) >= 320) continue;
            sum.x += p.x;
            sum.y += p.y;
            ++near;
        }
        if (near > 0) {
            const Pt middle{sum.x / static_cast<float>(near), sum.y / static_cast<float>(near)};
            pickThermal(world, c, &middle);
            enter(Frightened, 6);
        }
    }
    // Leaving above 0.8 and returning below 0.7 leaves a gap in which the hawk keeps to its
    // choice, so it does not waver at dusk.
    if (night_ > 0.8f && (c.state == Circling || c.state == GlidingOn || c.state == Frightened)) {
        // Over the nearest edge
        const float nearest = std::min({c.x, w - c.x, c.y, h - c.y});
        c.homeX = c.x;
        c.homeY = c.y;
        if (nearest == c.x)
            c.homeX = -300;
        else if (nearest == w - c.x)
            c.homeX = w + 300;
        else if (nearest == c.y)
            c.homeY = -300;
        else
            c.homeY = h + 300;
        enter(AwayForNight, 5);
    } else if (night_ < 0.7f && c.state == AwayForNight) {
        pickThermal(world, c, nullptr);
        enter(ToThermal, 4);
    }

    const float dx = c.homeX - c.x, dy = c.homeY - c.y, distance = std::max(std::hypot(dx, dy), 1.0f);
    float wanted = std::atan2(dy, dx), speed = 46;
    if (c.state == Circling) {
        // Mixes the way along the circle with the way to its centre. On the radius inwards is 0
        // and the course is a pure tangent; at 1.2 radii it is 0.3, which draws the hawk in, and
        // inside the circle it is negative and pushes it out.
        const float inwards = std::clamp(1.5f * (distance - c.radius) / c.radius, -0.9f, 0.9f);
        wanted = std::atan2(inwards * dy - c.circleDir * dx, inwards * dx + c.circleDir * dy);
        speed = 34;
        if (!showMode()) c.cruiseZ = std::min(c.cruiseZ + 1.5f * dt, 134.0f);
        // Warm air drifts with the wind.
        c.homeX = std::clamp(c.homeX + 2.4f * dt, 0.1f * w, 0.9f * w);
        c.homeY = std::clamp(c.homeY + 1.1f * dt, 0.1f * h, 0.9f * h);
        c.timer -= dt;
        // The limit lies just under the cap of 134, so the climb can reach it.
        if (c.timer <= 0 || c.cruiseZ >= 133.5f) {
            pickThermal(world, c, nullptr);
            enter(GlidingOn, static_cast<float>(3 + rnd() % 3));
        } else if ((c.timer2 -= dt) <= 0) {
            c.timer2 = 7 + 9 * chance();
            c.flaps = static_cast<float>(3 + rnd() % 3);
        }
    } else if (c.state == AwayForNight) {
        if (distance <= 40) speed = 0;
        // dt / 5 makes this about once in five seconds at any frame rate.
        if (c.flaps < 0.5f && chance() < dt / 5) c.flaps = 3;
    } else {
        if (c.state == Frightened) {
            speed = 58;
            if (c.flaps < 1.5f) c.flaps = 3;
        } else {
            c.cruiseZ = std::max(c.cruiseZ - 2 * dt, 96.0f);
        }
        if (distance < 1.6f * c.radius) {
            // The sign tells on which side the centre lies, so the hawk joins the circle in the
            // sense it is already flying instead of turning round.
            c.circleDir = std::cos(c.heading) * dy - std::sin(c.heading) * dx > 0 ? 1.0f : -1.0f;
            enter(Circling, c.flaps);
            c.timer = 25 + 25 * chance();
            c.timer2 = 4 + 6 * chance();
        }
    }

    fx::approach(c.turnRate, std::clamp(2.2f * wrapAngle(wanted - c.heading), -1.25f, 1.25f), 2.6f, dt);
    c.heading = wrapAngle(c.heading + c.turnRate * dt);
    fx::approach(c.speed, speed, 1.2f, dt);
    c.x += dt * c.speed * std::cos(c.heading);
    c.y += dt * c.speed * std::sin(c.heading);

    // Steeper for a tighter or faster turn: a turnRate of 0.5 at speed 46 gives atan(0.85), about
    // 0.7. The seed shifts the two small swings so that hawks need not rock in step.
    const float bank = std::atan(c.turnRate * c.speed / 27) +
                       0.035f * std::sin(2.3f * clock_ + c.seedPart(0, 63)) +
                       0.02f * std::sin(5.1f * clock_ + c.seedPart(6, 63));
    fx::approach(c.roll, std::clamp(bank, -0.95f, 0.95f), 3.5f, dt);
    fx::approach(c.pitch, c.flaps > 0 ? 0.09f : c.state == Circling ? 0.03f : -0.05f, 2, dt);
    fx::approach(c.z, c.cruiseZ + 3.5f * std::sin(0.31f * clock_ + c.seedPart(0, 255)), 0.8f, dt);

    if (c.flaps > 0) {
        const float before = std::floor(c.phase);
        c.phase += 3.3f * dt;
        // flaps counts whole beats and drops only when phase passes an integer: with one left,
        // 4.98 + 0.05 ends the flapping and phase goes back to 5.
        if (std::floor(c.phase) > before && --c.flaps <= 0) { // stop where a beat begins
            c.flaps = 0;
            c.phase = std::floor(c.phase);
        }
    }
    // Fades over the last 64 pixels before the edge: 16 pixels inside gives 0.25, outside the map
    // 0.
    c.life = clamp01(std::min({c.x, w - c.x, c.y, h - c.y}) / 64);
}

void Wildlife::updateBat(Critter& c, float dt) {
    c.timer -= dt;
    if ((c.timer <= 0 || night_ < 0.35f) && c.state != Hiding && !showMode()) {
        c.state = Hiding;
        c.age = 0;
    }
    // The place it came from is the goal unless a state below sets another, so a hiding bat flies
    // back first and sinks only within 9 pixels of it.
    float goalX = c.fromX, goalY = c.fromY, height = 5;
    if (c.state == Hiding) {
        if (std::hypot(c.fromX - c.x, c.fromY - c.y) < 9) {
            c.sink = std::min(c.sink + dt / 0.35f, 1.0f);
            if (c.sink >= 1) c.life = 0;
        }
    } else {
        if (c.state == Emerging) {
            c.sink = 1 - smoothstep(2 * c.age);
            if (c.age >= 0.5f) {
                c.sink = 0;
                c.state = Moving;
                c.age = 0;
            }
        }
        c.timer2 -= dt;
        if (c.timer2 <= 0) { // somewhere else
            // The root spreads the goals evenly over the disc; without it they would crowd at the
            // centre. A draw of 0.25 becomes half the radius.
            const float angle = fx::kTurn * chance(), distance = c.radius * std::sqrt(chance());
            c.targetX = c.homeX + distance * std::cos(angle);
            c.targetY = c.homeY + 0.72f * distance * std::sin(angle);
            c.cruiseZ = 11 + 16 * chance();
            c.timer2 = 0.22f + 0.53f * chance();
            c.flaps = chance() < 0.14f ? 0.0f : 1.0f;
            c.speed = 50 + 24 * chance();
        }
        goalX = c.targetX;
        goalY = c.targetY;
        height = c.cruiseZ;
    }

    const float dx = goalX - c.x, dy = goalY - c.y, distance = std::max(std::hypot(dx, dy), 0.001f);
    const float before = std::atan2(c.vy, c.vx);
    // Only the velocity is steered, so the path curves after each new goal instead of breaking at
    // a corner.
    fx::approach(c.vx, c.speed * dx / distance, 5.5f, dt);
    fx::approach(c.vy, c.speed * dy / distance, 5.5f, dt);
    c.x += dt * c.vx;
    c.y += dt * c.vy;
    fx::approach(c.z, height, 3, dt);
    // When the bat is almost still its direction means little, so heading and roll stay as they
    // are.
    if (std::hypot(c.vx, c.vy) > 1) {
        const float direction = std::atan2(c.vy, c.vx);
        const float rate = dt > 0.00001f ? wrapAngle(direction - before) / dt * 0.22f : 0;
        fx::approach(c.roll, std::clamp(rate, -1.0f, 1.0f), 9, dt);
        c.heading = direction;
    }
    fx::approach(c.pitch, std::clamp(0.05f * (height - c.z), -0.45f, 0.45f), 6, dt);
    c.phase += dt * (8.6f + 1.2f * std::sin(3 * clock_ + c.seedPart(0, 31)));
}

} // namespace vyr::render
