// Fire, smoke, dust and what flies through the air.
#include "sampledata/art/effects.h"

#include "sampledata/art/machines.h"
#include "sampledata/art/palette.h"
#include "sampledata/art/render.h"
#include "sampledata/terrain.h"

#include <cmath>
#include <numbers>

namespace sampledata {

namespace {

// Chooses the drawing function. explosionFrames sends Flames to flames and Sparkle to sparkle; the
// other three share cloud, which tells them apart by its burst and spread flags.
enum class Look {
    Burst,   // balls of fire that turn into smoke
    Flames,  // a fire that stands on the ground
    Puff,    // a cloud that rises and thins out
    Spread,  // a low cloud that spreads
    Sparkle, // a ring of glitter
};
struct CloudRow {
    std::string_view start; // of the explosion's name; the first that fits
    Look look;
    Ramp ramp;
    double radius; // pixels, at its largest
};
// explosionFrames takes the first row whose start begins the key and stops only at a match. So the
// bare "EX_" has to stay last, or it would hide the rows after it, and a key that gets this far
// must begin with "EX_".
constexpr CloudRow kClouds[] = {
    {"EX_BANG11", Look::Burst, kFireRamp, 15},
    {"EX_BANG13", Look::Burst, kFireRamp, 20},
    {"EX_BANG14", Look::Burst, kFireRamp, 28},
    {"EX_BUILDING", Look::Burst, kFireRamp, 24},
    {"EX_DEVDEATH", Look::Burst, kFireRamp, 36},
    {"EX_ZAZIVUVUR", Look::Burst, kFireRamp, 48},
    {"EX_NEW ROCKET", Look::Burst, kFireRamp, 14},
    {"EX_ROCKET", Look::Burst, kFireRamp, 11},
    {"EX_BAZOOKA", Look::Burst, kFireRamp, 10},
    {"EX_GRENADE", Look::Burst, kFireRamp, 12},
    {"EX_TANKGUN", Look::Burst, kFireRamp, 9},
    {"EX_155MMGUN", Look::Burst, kFireRamp, 18},
    {"EX_MG", Look::Puff, kDustRamp, 3.5},
    {"EX_HMG", Look::Puff, kDustRamp, 4.5},
    {"EX_FLASH", Look::Burst, kLampRamp, 10},
    {"EX_FLAME", Look::Flames, kFireRamp, 8},
    {"EX_WHITEN1", Look::Flames, kFireRamp, 11},
    {"EX_DEVASTATOR", Look::Burst, kGreenRamp, 16},
    {"EX_DEVSPARK", Look::Sparkle, kGreenRamp, 6},
    {"EX_DEVIATE", Look::Spread, kGreenRamp, 26},
    {"EX_GREENEXP", Look::Sparkle, kGreenRamp, 17},
    {"EX_WALL", Look::Spread, kStoneRamp, 14},
    {"EX_WORMDUST", Look::Spread, kDustRamp, 22},
    {"EX_HARVDUST", Look::Spread, kDustRamp, 10},
    {"EX_SPICEBLOOM", Look::Spread, kSpiceRamp, 30},
    {"EX_THPUFF", Look::Spread, kDustRamp, 14},
    {"EX_CRATE", Look::Sparkle, kLampRamp, 17},
    {"EX_PUFF", Look::Puff, kDustRamp, 6},
    {"EX_", Look::Puff, kSmokeRamp, 9}, // every other trail and cloud
};

// All pixels start as 0, empty. The origin has `half` rows below it, and `rise` adds rows only
// above, for what drifts upwards: reach 18 and rise 6 give half 20, a picture of 40 by 46 and the
// origin at (20, 26).
Frame emptyFrame(double reach, double rise = 0) {
    const int half = static_cast<int>(reach) + 2, height = 2 * half + static_cast<int>(rise);
    return {2 * half,
            height,
            half,
            height - half,
            std::vector<std::uint8_t>(static_cast<std::size_t>(2 * half * height)),
            {}};
}

// Many round clouds, each with a life of its own, lit from the upper left.
Frame cloud(const CloudRow& row, double time, std::uint32_t seed) {
    // Position and radius are in pixels from the frame's origin, with y growing downwards; age
    // runs from 0 to 1.
    struct Ball {
        double x, y, radius, age;
    };
    const bool burst = row.look == Look::Burst, spread = row.look == Look::Spread;
    // A low cloud needs more and smaller balls to cover its width: radius 26 gives 18 of them when
    // it spreads, while a burst of radius 15 gets 9.
    const int count = static_cast<int>(4 + row.radius * (spread ? 0.55 : 0.35));
    std::vector<Ball> balls;
    for (int i = 0; i < count; ++i) {
        // Ball 0 starts at once, so there is something to see from the first picture on. The
        // others start later, yet all reach age 1 at time 1: a ball with start 0.14 has age 0.36 /
        // 0.86 = 0.42 at time 0.5.
        const double start = i == 0 ? 0 : 0.28 * (noise(i, 1, seed) * 0.5 + 0.5),
                     age = (time - start) / (1 - start);
        if (age < 0) continue;
        // Steps of 2.4 radians, close to the golden angle, spread the balls around the middle
        // without lining them up. `out` is fast at first and then slows: 0.75 of the way is done
        // at age 0.5.
        const double angle = 2.4 * i + noise(i, 2, seed), out = 1 - (1 - age) * (1 - age);
        const double away = i == 0 ? 0
                                   : row.radius * (spread ? 0.85 : 0.58) * (0.55 + 0.45 * noise(i, 3, seed)) *
                                         (0.25 + 0.75 * out);
        // The square makes the climb start slowly: at age 0.5 only a quarter of it is done. It is
        // subtracted below because y grows downwards.
        const double rise = row.radius * (spread ? 0.12 : burst ? 0.45 : 0.9) * age * age;
        // Grows along with `out`, then shrinks once age passes 0.7, down to 65 percent at age 1.
        // The middle ball is the largest and holds the cloud together.
        const double size = row.radius * (i == 0 ? 0.58 : spread ? 0.30 : 0.40) * (0.62 + 0.38 * out);
        balls.push_back({away * std::cos(angle), away * std::sin(angle) * (spread ? 0.7 : 0.85) - rise,
                         size * (1 - 0.35 * std::max(0.0, age - 0.7) / 0.3), age});
    }
    Frame frame = emptyFrame(row.radius * 1.2, row.radius * (burst ? 0.4 : 0.8));
    for (int y = 0; y < frame.height; ++y) {
        for (int x = 0; x < frame.width; ++x) {
            const double px = x - frame.x + 0.5, py = y - frame.y + 0.5;
            // Two layers of noise, the finer one moving faster. Adding time to y makes the pattern
            // drift upwards from picture to picture, and dividing by the radius keeps the curls in
            // proportion to the cloud.
            const double curl = noise(px * 3.4 / row.radius + 7, (py + 6 * time) * 3.4 / row.radius, seed) +
                                0.55 * noise(px * 8 / row.radius, (py + 9 * time) * 8 / row.radius, seed + 1);
            // Works like a depth buffer for one pixel: the ball that bulges furthest towards the
            // viewer sets light and heat. If highest is still 0 after the loop, no ball covers the
            // pixel and it stays empty.
            double highest = 0, light = 0, heat = 0;
            for (const Ball& ball : balls) {
                const double dx = (px - ball.x) / ball.radius, dy = (py - ball.y) / ball.radius;
                // Positive inside the ball; the curl pushes the edge in and out, which makes the
                // outline ragged. The limit below which curl tears a hole climbs from -0.75 at age
                // 0.55 to 0.42 at age 1.
                const double bulge = 1 - dx * dx - dy * dy + 0.34 * curl;
                // As it ages, holes open in it.
                if (bulge < 0 || (ball.age > 0.55 && curl < 2.6 * (ball.age - 0.55) - 0.75)) continue;
                const double up = std::sqrt(bulge) * ball.radius;
                if (up <= highest) continue;
                highest = up;
                light = 0.52 - 0.28 * dx - 0.34 * dy + 0.16 * curl;
                // Falls with age and towards the rim, so a ball cools from the outside in. Without
                // curl its centre passes the limit of 0.16 at an age of about 0.66.
                heat = 1.32 - 1.75 * ball.age - 0.55 * (dx * dx + dy * dy) + 0.30 * curl;
            }
            if (highest == 0) continue;
            std::uint8_t& pixel = frame.indexed[static_cast<std::size_t>(y * frame.width + x)];
            // Only a burst uses heat: its hot parts take the row's ramp and the cooled ones turn
            // to smoke. Puffs and low clouds keep their own ramp and are shaded by light alone.
            if (burst && heat > 0.16)
                pixel = shadeOf(row.ramp, 0.24 + 0.78 * heat);
            else
                pixel = shadeOf(burst ? kSmokeRamp : row.ramp,
                                (burst ? 0.10 : 0.18) + (burst ? 0.55 : 0.72) * light);
        }
    }
    return frame;
}

// Tongues that lick upwards; smaller at the end of their life.
Frame flames(const CloudRow& row, double time, std::uint32_t seed) {
    Frame frame = emptyFrame(row.radius, row.radius * 0.9);
    // Grows to full strength in the first fifth of the time, holds until the middle, then sinks to
    // a quarter at the end.
    const double strength = std::min(1.0, 5 * time) * (1 - 0.75 * std::max(0.0, time - 0.5) * 2);
    for (int y = 0; y < frame.height; ++y) {
        for (int x = 0; x < frame.width; ++x) {
            // Both are shares of the fire's size: px is 0 in the middle and about 1 at the side,
            // up is 0 two rows below the origin and 1 at 2.1 radii above that.
            const double px = (x - frame.x + 0.5) / row.radius, up = (frame.y + 2 - y) / (2.1 * row.radius);
            // Gives the fire a rounded foot: in the middle it may reach down to up = -0.12, while
            // at px = 1 it begins only at 0.08.
            if (up < -0.02 - 0.1 * (1 - 2 * px * px)) continue;
            // Subtracting time moves the noise upwards, the finer layer at a different pace, so
            // the tongues seem to climb and change shape.
            const double lick = noise(px * 2.6 + 5, up * 3.2 - time * 9, seed) +
                                0.5 * noise(px * 6, up * 7 - time * 17, seed + 1);
            // Height and distance from the middle both cool the flame, and the sides cool faster
            // higher up, which draws it to a point.
            const double heat = strength * (1.15 - 1.25 * up) -
                                1.5 * px * px * (1 + 1.6 * std::max(up, 0.0)) + 0.42 * lick - 0.12;
            if (heat > 0.08)
                frame.indexed[static_cast<std::size_t>(y * frame.width + x)] =
                    shadeOf(kFireRamp, 0.30 + 0.85 * heat);
        }
    }
    return frame;
}

Frame sparkle(const CloudRow& row, double time, std::uint32_t seed) {
    Frame frame = emptyFrame(row.radius, row.radius * 0.5);
    const int count = 10 + static_cast<int>(row.radius);
    for (int i = 0; i < count; ++i) {
        const double angle = 2.4 * i,
                     away = row.radius * (0.35 + 0.65 * std::sqrt(time)) * (0.75 + 0.25 * noise(i, 4, seed));
        const int x = frame.x + static_cast<int>(std::lround(away * std::cos(angle))),
                  y = frame.y +
                      static_cast<int>(std::lround(away * std::sin(angle) * 0.75 - row.radius * 0.4 * time));
        // Dims with time, and the noise over time * 12 makes each glint twinkle. Halfway and
        // without noise, shine is 0.55, which gives arms of one pixel; above 0.75 they have two,
        // and at 0.35 or less a single dot is left.
        const double shine = 1.05 - time + 0.3 * noise(i, time * 12, seed);
        const int size = shine > 0.75 ? 2 : shine > 0.35 ? 1 : 0;
        for (int d = -size; d <= size; ++d) {
            for (const auto& [dx, dy] : {std::pair{d, 0}, std::pair{0, d}}) {
                // The arms of a cross can reach past the frame's margin, so each dot is checked
                // before it is written.
                if (x + dx < 0 || y + dy < 0 || x + dx >= frame.width || y + dy >= frame.height) continue;
                frame.indexed[static_cast<std::size_t>((y + dy) * frame.width + x + dx)] =
                    shadeOf(row.ramp, shine - 0.22 * std::abs(d));
            }
        }
    }
    return frame;
}

// A back that pushes the sand up for a moment.
Frame wormSign(int frames, int step, std::uint32_t seed) {
    Solid mound;
    // Dividing by frames + 1 leaves out both flat ends of the wave, so each picture shows some
    // mound: three frames give 0.71, 1 and 0.71.
    const double swell = std::sin(std::numbers::pi * (step + 1) / (frames + 1));
    // The seed is the last character of the key; its remainder by 6 picks one of six headings for
    // the back.
    const Vec way = turned({0, 7, 0}, 32.0 * (seed % 6) / 6);
    for (int i = -1; i <= 1; ++i)
        mound.dome(way * i, 7.5 - 2 * i * i, (5.5 - 2 * i * i) * swell, Finish::Sand);
    mound.shade();
    return render(mound, {});
}

// A ring of dust that spreads and thins. Its pixels say how much darker the ground becomes, 0 to 31.
Frame clickRing(double time) {
    constexpr double kReach = 12;
    Frame frame = emptyFrame(kReach);
    for (int y = 0; y < frame.height; ++y) {
        for (int x = 0; x < frame.width; ++x) {
            // Dividing y by 0.75 flattens the circle, as a ring lying on the ground looks from a
            // slant.
            const double away = std::hypot(x - frame.x + 0.5, (y - frame.y + 0.5) / 0.75);
            // The ring's middle line moves from 3 to 12 pixels away, and it fades to nothing 3
            // pixels to either side.
            const double thick = 1 - std::abs(away - kReach * (0.25 + 0.75 * time)) / 3;
            if (thick > 0)
                frame.indexed[static_cast<std::size_t>(y * frame.width + x)] =
                    static_cast<std::uint8_t>(1 + 14 * thick * (1 - time));
        }
    }
    return frame;
}

// A tongue of fire before a barrel that looks into one of 32 directions.
Frame muzzle(int facing, double length) {
    // The flame starts 12 pixels from the middle and is at most 12 long in the calls below, so 26
    // to each side holds it in any direction.
    constexpr int kHalf = 26;
    Frame frame{2 * kHalf, 2 * kHalf, kHalf, kHalf, std::vector<std::uint8_t>(4 * kHalf * kHalf), {}};
    const double turn = facing * std::numbers::pi / 16;
    for (int y = 0; y < 2 * kHalf; ++y) {
        for (int x = 0; x < 2 * kHalf; ++x) {
            const double dx = x - kHalf + 0.5, dy = y - kHalf + 0.5;
            // The pixel's place seen from the barrel: `along` counts from the muzzle in the
            // direction of fire, `across` sideways. Facing 0 points up and facing 8 to the right.
            const double along = dx * std::sin(turn) - dy * std::cos(turn) - 12,
                         across = dx * std::cos(turn) + dy * std::sin(turn);
            if (along < 0 || along > length) continue;
            // The cone is widest at the muzzle and closes at its tip: with length 12 it reaches
            // 5.2 pixels to each side at the start.
            const double heat = 1 - along / length - std::abs(across) / (1 + 0.35 * (length - along));
            if (heat > 0)
                frame.indexed[static_cast<std::size_t>(y * 2 * kHalf + x)] = shadeOf(kFireRamp, 0.5 + heat);
        }
    }
    return frame;
}

} // namespace

// Special keys are tried first, and the rest go through kClouds. The frame number means a
// direction for the muzzle flashes and a moment for most others.
std::vector<Frame> explosionFrames(const ArtRequest& request) {
    std::vector<Frame> frames;
    for (int i = 0; i < request.frames; ++i) {
        if (request.key == "MUZ_GUN" || request.key == "EX_TRIKEM") {
            frames.push_back(muzzle(i, request.key == "MUZ_GUN" ? 12 : 6));
        } else if (request.key == "EX_CLICK") {
            // Time stays below 1, so even the last ring still darkens the ground a little.
            frames.push_back(clickRing(static_cast<double>(i) / request.frames));
        } else if (request.key == "EX_HARV") {
            frames.push_back(render(machine("HARVESTER").body, {.facing = 12}));
        } else if (request.key == "EX_WORM") {
            // Here time runs from 0 to 1 with both ends included, which takes at least two frames.
            frames.push_back(render(worm(static_cast<double>(i) / (request.frames - 1)), {}));
        } else if (request.key.starts_with("EX_WORMSN")) {
            frames.push_back(wormSign(request.frames, i, static_cast<std::uint32_t>(request.key.back())));
        } else {
            const CloudRow* row = std::begin(kClouds);
            while (!request.key.starts_with(row->start)) ++row;
            // The middle of each picture's share of time: five frames give 0.1, 0.3, 0.5, 0.7 and
            // 0.9, so neither the bare start nor the very end is drawn.
            const double time = (i + 0.5) / request.frames;
            // Made from the key alone, so all pictures of an explosion share one noise pattern and
            // follow on from each other. "EX_PUFF" gives 7 * 7 + 70 = 119.
            const auto seed = static_cast<std::uint32_t>(request.key.size() * 7 +
                                                         static_cast<unsigned char>(request.key.back()));
            frames.push_back(row->look == Look::Flames    ? flames(*row, time, seed)
                             : row->look == Look::Sparkle ? sparkle(*row, time, seed)
                                                          : cloud(*row, time, seed));
        }
    }
    return frames;
}

namespace {

// What is hard enough to have a shape; its middle is the origin.
Solid missile(std::string_view key) {
    using enum Finish;
    Solid solid;
    // The rocket's nose points to negative y and its fire trails to positive y. bulletFrames turns
    // it from there.
    if (key.ends_with("ROCKET")) {
        const double size = key == "BIG_ROCKET" ? 1.35 : 1;
        solid.tube({0, 3.5, 0}, {0, -3, 0}, 1.1, 1.1, White, 8);
        solid.tube({0, -3, 0}, {0, -5.5, 0}, 1.1, 0.2, RedLamp, 8);
        for (const double side : {-1.0, 1.0})
            solid.quad({side, 1.5, 0}, {side * 2.6, 4.2, 0}, {side * 2.6, 5, 0}, {side, 4, 0}, Iron);
        solid.tube({0, 3.5, 0}, {0, 8.5, 0}, 1.3, 0.2, Flame, 8);
        // Wider at the nozzle than the flame around it but shorter, so it shows as a bright core
        // with the flame's tip behind it.
        solid.tube({0, 3.5, 0}, {0, 6, 0}, 1.35, 0.6, Lamp, 8);
        solid.scale(size);
    } else if (key == "GRENADE") {
        solid.tube({0, 0, -2.6}, {0, 0, 1}, 0.8, 0.8, Copper, 7);
        solid.tube({0, 0, 0.6}, {0, 0, 3}, 1.7, 1.7, Iron, 8);
    } else if (key == "BOMB") {
        // Narrow end down, with two crossed plates as fins on top.
        solid.tube({0, 0, -3.5}, {0, 0, 2}, 1.2, 2.3, Iron, 10);
        solid.box({-2.4, -0.4, 2}, {2.4, 0.4, 4.5}, Steel, 0);
        solid.box({-0.4, -2.4, 2}, {0.4, 2.4, 4.5}, Steel, 0);
    } else { // a torn plate
        solid.box({-2.6, -1.6, -0.6}, {2.2, 1.8, 0.5}, House, 0);
        solid.box({-1.4, -2.2, -0.9}, {1.8, 0.6, 0.9}, Iron, 0);
    }
    return solid;
}

// A drop of light: bright within, fading outwards.
Frame spark(double radius, Ramp ramp, double flicker) {
    Frame frame = emptyFrame(radius);
    for (int y = 0; y < frame.height; ++y) {
        for (int x = 0; x < frame.width; ++x) {
            const double away = std::hypot(x - frame.x + 0.5, y - frame.y + 0.5) / radius;
            // Four points around the drop: the edge lies between 0.74 and 1.06 of the radius.
            // Flicker shifts the phase, so the points jump round from picture to picture.
            const double rays =
                0.16 * std::cos(4 * std::atan2(y - frame.y + 0.5, x - frame.x + 0.5) + flicker * 3);
            if (away < 0.9 + rays)
                frame.indexed[static_cast<std::size_t>(y * frame.width + x)] =
                    shadeOf(ramp, 1.25 - 0.85 * away);
        }
    }
    return frame;
}

// Nine dots through the origin, the front half in the lamp's ramp. Brightness climbs from 0.44 at
// the tail to 1 at the head; turn 0 points up.
Frame tracer(double turn) {
    Frame frame = emptyFrame(6);
    for (int i = -4; i <= 4; ++i) {
        const int x = frame.x + static_cast<int>(std::lround(i * std::sin(turn))),
                  y = frame.y - static_cast<int>(std::lround(i * std::cos(turn)));
        frame.indexed[static_cast<std::size_t>(y * frame.width + x)] =
            shadeOf(i > 0 ? kLampRamp : kFireRamp, 0.72 + 0.07 * i);
    }
    return frame;
}

} // namespace

// One picture for each frame number, which stands for a direction, a flicker or a tumble,
// depending on the key. A key that no branch knows ends up as the torn plate in missile.
std::vector<Frame> bulletFrames(const ArtRequest& request) {
    std::vector<Frame> frames;
    for (int i = 0; i < request.frames; ++i) {
        const double share = static_cast<double>(i) / request.frames;
        if (request.key == "SOUND") { // the game bends the picture below it
            // The only picture here with colours of its own: the indexed pixels stay empty and 16
            // * 16 = 256 direct colours take their place.
            frames.push_back({16, 16, 8, 8, {}, std::vector<std::uint16_t>(256, rgb(0.2, 0.2, 0.3))});
        } else if (request.key == "TRACER") {
            frames.push_back(tracer(2 * std::numbers::pi * share));
        } else if (request.key == "SHELL" || request.key == "BIG_SHELL") {
            frames.push_back(spark(request.key == "SHELL" ? 2.4 : 3.4, kFireRamp, 0));
        } else if (request.key == "PLASMA") {
            frames.push_back(spark(5.5, kGreenRamp, i));
        } else if (request.key == "SPICE") {
            frames.push_back(spark(2.5, kSpiceRamp, i));
        } else {
            // Built anew for each picture, because tilt changes the solid and is given the whole
            // angle from the start, not a step.
            Solid solid = missile(request.key);
            const bool flies = request.key.ends_with("ROCKET");
            if (!flies) solid.tilt(2 * std::numbers::pi * share); // turns over
            // Rockets go through the 32 facings; the rest keep facing 4 and show only their
            // tumbling.
            frames.push_back(render(solid, {.facing = flies ? 32 * share : 4, .shadow = false}));
        }
    }
    return frames;
}

} // namespace sampledata
