/*
 * Builds models of vehicles, aircraft and a worm out of simple solids, with x running from west to
 * east, the front at negative y and z upwards. A builder puts fixed shapes into the body or turret
 * of a Machine, while wheels, sprockets and muzzle points become named parts with a place of their
 * own. machineInParts picks the builder from a table and scales what it made; machine then joins
 * the parts to body or turret and shades both, so it must come last. The worm stands apart: one
 * Solid for one moment of its rise and fall.
 */
#include "sampledata/art/machines.h"

#include <algorithm>
#include <cmath>
#include <string>

namespace sampledata {

namespace {

using enum Finish;

// Builders multiply x by these to mirror a shape. Left comes first, which settles the numbers that
// muzzle gives out.
constexpr int kSides[] = {-1, 1};

// A box on one side, or its mirror image on the other.
void sideBox(Solid& solid, int side, Vec low, Vec high, Finish finish, double bevel = 0.6) {
    // Negating x swaps the near and far faces, so they change places to keep low.x below high.x:
    // 2.2 to 4.8 becomes -4.8 to -2.2. The old high.x is read before it is overwritten.
    if (side < 0) {
        const double west = -high.x;
        high.x = -low.x;
        low.x = west;
    }
    solid.box(low, high, finish, bevel);
}

// Names as the game's models have them: Wheel_L1, SPROCKET_R.
std::string sideName(std::string_view what, double x, int number = 0) {
    // An x of exactly 0 counts as right, and a number of 0 is left out of the name.
    return std::string(what) + (x < 0 ? "L" : "R") + (number > 0 ? std::to_string(number) : "");
}

// By which a wheel is seen to turn.
void spokes(Solid& solid, double out, double length) {
    // Two thin bars crossed at the axle, built about the origin. Callers pass an out slightly
    // beyond the faces of the wheel, or the bars would be buried in it.
    for (const auto& [y, z] : {std::array{length, 0.35}, {0.35, length}})
        solid.box({-out, -y, -z}, {out, y, z}, Black, 0);
}

using Outline = std::vector<std::array<double, 2>>; // of (y, z) points

// Six points from the middle of the front up, along the top to the back and home underneath; links
// relies on this turn to know which side is inwards. For front -11, back 11, height 5.2 and no
// inset, slope is 2.34 and the top runs from y -8.66 to 8.66 at z 5.2.
Outline trackOutline(double front, double back, double height, double inset) {
    const double low = inset, top = height - inset, slope = 0.45 * height;
    return {{front + inset, height * 0.5},   {front + slope + inset / 2, top},
            {back - slope - inset / 2, top}, {back - inset, height * 0.5},
            {back - slope - inset / 2, low}, {front + slope + inset / 2, low}};
}

// One by one and all alike, so that the game sees a track that can run.
void links(Solid& solid, const Outline& outline, double west, double east) {
    // kPitch is only the wished spacing. The real pitch is stretched or shrunk until a whole
    // number of links fits: an outline 48.63 long holds 34.7 pitches, so it gets 35 links 1.389
    // apart. The outline must be at least 0.7 long, or the count rounds to 0 and is divided by.
    constexpr double kPitch = 1.4, kThick = 0.45;
    double around = 0;
    const auto edge = [&](std::size_t i) {
        // The remainder joins the last point to the first, which closes the loop.
        const auto &a = outline[i], &b = outline[(i + 1) % outline.size()];
        return std::array{b[0] - a[0], b[1] - a[1], std::hypot(b[0] - a[0], b[1] - a[1])};
    };
    for (std::size_t i = 0; i < outline.size(); ++i) around += edge(i)[2];
    const double pitch = around / std::round(around / kPitch);
    // Half a pitch also keeps the last link well clear of the closing corner, so that rounding
    // errors cannot add or drop one there.
    double next = pitch / 2; // from the corner
    for (std::size_t i = 0; i < outline.size(); ++i) {
        const auto [dy, dz, length] = edge(i);
        const double y = dy / length, z = dz / length; // inwards is to the right: (z, -y)
        for (; next < length; next += pitch) {
            // A point of the link: along the edge from its middle, and inwards from the outline.
            const auto at = [&](double along, double in) {
                return std::array{outline[i][0] + y * (next + along) + z * in,
                                  outline[i][1] + z * (next + along) - y * in};
            };
            // A link covers 0.72 of the pitch, and the rest is the gap that sets it off from the
            // next.
            const double half = 0.36 * pitch;
            solid.slab({at(-half, 0), at(half, 0), at(half, kThick), at(-half, kThick)}, west, east, Iron);
        }
        // What is left over carries past the corner, so the spacing stays even round the bend.
        // With a first edge of 3.50 and a pitch of 1.389, links sit at 0.69, 2.08 and 3.47, and
        // the next one 1.37 into the second edge.
        next -= length;
    }
}

// Makes both sides of a running gear: belt and links go into the body, wheels and sprockets into
// parts. Their shapes are built about the origin and placed by the part's position, so they can
// turn on their own axle.
void tracks(Machine& m, double inner, double outer, double front, double back, double height) {
    Solid& solid = m.body;
    for (const int side : kSides) {
        const double out = side * (outer + 0.1), hub = height * 0.5;
        int number = 0;
        // The number of wheels follows from the length: front -11, back 11 and height 5.2 give
        // wheels at y -2.68 and 3.04, as 8.76 is past the limit of 5.8. A track no longer than 2.6
        // times its height gets none.
        for (double y = front + 1.6 * height; y < back - height; y += 1.1 * height) {
            m.parts.push_back({sideName("Wheel_", side, ++number), {out, y, hub * 0.8}});
            m.parts.back().shape.tube({-0.5, 0, 0}, {0.5, 0, 0}, hub * 0.62, hub * 0.62, Steel, 10);
            spokes(m.parts.back().shape, 0.6, hub * 0.5);
        }
        m.parts.push_back({sideName("SPROCKET_", side), {out, front + height * 0.55, hub}});
        m.parts.back().shape.tube({-0.5, 0, 0}, {0.5, 0, 0}, hub * 0.7, hub * 0.7, Iron, 8);
        spokes(m.parts.back().shape, 0.6, hub * 0.5);
        // On the left side inner and outer swap order, and the slabs are given west before east.
        const double west = std::min(side * inner, side * outer), east = std::max(side * inner, side * outer);
        // The belt is inset by 0.3 and the links are 0.45 thick, so they stand out from it yet
        // leave no gap beneath.
        solid.slab(trackOutline(front, back, height, 0.3), west + 0.05, east - 0.05, Rubber);
        links(solid, trackOutline(front, back, height, 0), west, east);
    }
}

// Adds a free wheel that rests on the ground, since its radius is also its height. It takes its
// number from the wheels already on the same side, so the order of calls decides the names: the
// trike's front wheel at x 0 becomes Wheel_R1, and its right rear wheel Wheel_R2.
void wheel(Machine& m, double x, double y, double radius, double width) {
    const auto same = std::ranges::count_if(m.parts, [&](const Part& part) {
        return part.name.starts_with("Wheel_") && (part.at.x < 0) == (x < 0);
    });
    m.parts.push_back({sideName("Wheel_", x, static_cast<int>(same) + 1), {x, y, radius}});
    Solid& solid = m.parts.back().shape;
    solid.tube({-width / 2, 0, 0}, {width / 2, 0, 0}, radius, radius, Rubber, 12);
    // The hub cap sits on the outer face only and stands 0.3 proud of the tyre; the spokes reach
    // 0.1 further still.
    const double out = x < 0 ? -width / 2 : width / 2;
    solid.tube({out - 0.3, 0, 0}, {out + 0.3, 0, 0}, radius * 0.5, radius * 0.5, Steel, 10);
    spokes(solid, width / 2 + 0.4, radius * 0.75);
}

void grille(Solid& solid, double west, double east, double north, double south, double z) {
    solid.box({west, north, z - 0.5}, {east, south, z + 0.15}, Black, 0);
    // Bars 0.8 deep stand 0.35 above the black bed. From north 6 to south 9.4 there are two, at
    // 6.6 and 8.4.
    for (double y = north + 0.6; y < south - 0.5; y += 1.8)
        solid.box({west, y, z}, {east, y + 0.8, z + 0.5}, Iron, 0);
}

// Where shots leave.
void muzzle(Machine& m, Vec at, bool onTurret = false) {
    // Numbers run on over both sides and the turret, in the order of the calls. The part has no
    // shape of its own; it only marks a point.
    const auto others =
        std::ranges::count_if(m.parts, [](const Part& part) { return part.name.starts_with("fx_muzzle"); });
    m.parts.push_back({"fx_muzzle" + std::to_string(others + 1), at, {}, onTurret});
}

void barrel(Machine& m, double x, double from, double to, double z, double radius) {
    m.turret.tube({x, from, z}, {x, to, z}, radius, radius * 0.9, Steel, 8);
    m.turret.tube({x, to + 0.5, z}, {x, to - 1.8, z}, radius * 1.5, radius * 1.5, Iron, 8);
    muzzle(m, {x, to - 2, z}, true);
}

// --- Light vehicles ---------------------------------------------------------------------------------------

void trike(Machine& m) {
    Solid& b = m.body;
    wheel(m, 0, -8, 3, 2.6);
    for (const int side : kSides) {
        wheel(m, side * 6.0, 5.5, 3.4, 3);
        b.tube({side * 1.0, -6, 4}, {side * 2.2, -1, 5}, 0.8, 0.8, Steel, 6);
        sideBox(b, side, {2.2, 1, 3.4}, {4.8, 8, 5.2}, House);
    }
    // Outlines of slabs are (y, z) points that run from the front up, over the top and back
    // underneath, here and in the builders below.
    b.slab({{-5, 3}, {-3, 6}, {2, 7.5}, {7, 6.6}, {8.5, 3.4}, {6, 2}}, -3, 3, House);
    b.slab({{-2.6, 6.2}, {-0.6, 8.4}, {1.6, 8.6}, {2.4, 7}}, -2, 2, Glass);
    b.box({-2, 5, 6.2}, {2, 8.4, 7.8}, Armour);
    b.tube({0, 0, 8.8}, {0, -7, 9}, 0.7, 0.7, Iron, 6);
    // The same point as the end of the gun tube, so the two have to be moved together.
    muzzle(m, {0, -7, 9});
}

void raider(Machine& m) {
    Solid& b = m.body;
    wheel(m, 0, -8.5, 2.8, 2.4);
    for (const int side : kSides) {
        wheel(m, side * 6.6, 5.5, 3.4, 3);
        b.quad({side * 1.5, -8, 4.2}, {side * 8.0, 6, 6}, {side * 8.0, 10, 6.2}, {side * 1.5, 8, 5.4}, House);
        b.tube({side * 4.5, -1, 5.4}, {side * 4.5, -8, 5.6}, 0.7, 0.7, Iron, 6);
        // Called inside the loop, so the left gun is fx_muzzle1 and the right one fx_muzzle2.
        muzzle(m, {side * 4.5, -8, 5.6});
        b.tube({side * 2.4, 6, 5}, {side * 2.4, 10.5, 5}, 1.3, 1.5, Steel, 8);
    }
    b.slab({{-11, 3.4}, {-4, 6.2}, {2, 8}, {8, 6.5}, {9, 3.4}}, -2.2, 2.2, Armour);
    b.slab({{-3.5, 6}, {-0.5, 8.2}, {2, 8.8}, {3.4, 7.4}}, -1.5, 1.5, Glass);
}

void quad(Machine& m) {
    Solid& b = m.body;
    for (const int side : kSides) {
        wheel(m, side * 7.0, -6.5, 3.6, 3.4);
        wheel(m, side * 7.0, 6.5, 3.6, 3.4);
        sideBox(b, side, {4.8, -4, 4}, {7.2, 4, 5.6}, House);
        sideBox(b, side, {1.2, -1, 9}, {4.4, 7, 12}, House);
        // One point serves a pair of tubes: 2.8 is midway between 2.0 and 3.6.
        muzzle(m, {side * 2.8, -1.4, 10.6});
        for (const double x : {2.0, 3.6})
            b.tube({side * x, -1.4, 10.6}, {side * x, 0, 10.6}, 0.7, 0.7, White, 6);
    }
    b.slab({{-11, 3.5}, {-9, 6}, {-5, 7}, {8, 7.6}, {10, 5.4}, {9, 3}}, -4.8, 4.8, Armour);
    b.slab({{-6.5, 6.4}, {-4, 9}, {-1.4, 9.4}, {-0.8, 7}}, -3.2, 3.2, Glass);
    b.box({-1, 1, 7}, {1, 5, 10}, Iron, 0);
    grille(b, -3.4, 3.4, 7, 9.4, 7.4);
}

// --- Tanks ------------------------------------------------------------------------------------------------

void hull(Solid& b, double half, double front, double back, double height) {
    b.slab({{front, height * 0.5},
            {front + 3.5, height},
            {back - 1.5, height},
            {back, height * 0.6},
            {back - 1, height * 0.25},
            {front + 2, height * 0.2}},
           -half, half, Armour);
}

void combatTankV(Machine& m) { // rounded
    tracks(m, 5, 8.6, -11, 11, 5.2);
    hull(m.body, 5.6, -11, 10.5, 6.6);
    for (const int side : kSides) sideBox(m.body, side, {5, -7.5, 5.4}, {8.8, 8.5, 6.3}, House);
    grille(m.body, -3.8, 3.8, 6, 9.4, 6.5);
    // The turret starts at z 6.4, just below the hull's top at 6.6, so it has no gap under it. Its
    // shapes use the same coordinates as the body.
    m.turret.tube({0, 0.5, 6.4}, {0, 0.5, 8.6}, 5.8, 5.4, House, 16);
    m.turret.dome({0, 0.5, 8.6}, 5.4, 2.6, House);
    m.turret.tube({1.8, 2, 10}, {1.8, 2, 11.6}, 1.4, 1.4, Armour, 8);
    m.turret.box({-2, -6, 7.2}, {2, -3.6, 10}, Armour, 0.4);
    barrel(m, 0, -5, -15, 8.8, 1.05);
}

void combatTankM(Machine& m) { // broad and square, with two guns
    tracks(m, 5.4, 9.8, -11.5, 11.5, 5.8);
    hull(m.body, 6, -12, 11, 7.2);
    for (const int side : kSides) {
        sideBox(m.body, side, {5.6, -8, 5.8}, {10, -1, 7}, House);
        sideBox(m.body, side, {5.6, 0.5, 5.8}, {10, 9, 7}, House);
        m.body.tube({side * 3.0, 10, 6}, {side * 3.0, 12, 7.5}, 0.9, 1.1, Iron, 6);
    }
    grille(m.body, -4, 4, 6.4, 9.8, 7.1);
    m.turret.block({-6.4, -5, 6.4, 6.4}, 7, {-5, -3, 5, 5.4}, 12, House);
    m.turret.box({-4.2, -6, 8}, {4.2, -4, 10.6}, Iron, 0.4);
    m.turret.box({1, 1, 12}, {3.8, 3.8, 13}, Armour, 0.4);
    // Two calls make two muzzles, the left one first, both at y -16 and marked as on the turret.
    barrel(m, -2.3, -5, -14, 9.4, 1.1);
    barrel(m, 2.3, -5, -14, 9.4, 1.1);
}

void combatTankI(Machine& m) { // low and slender
    tracks(m, 4.4, 7.4, -10.5, 10.5, 4.6);
    // This nose is a longer wedge than hull can make, so the outline is written out here.
    m.body.slab({{-12, 2.6}, {-5, 6}, {8, 6.2}, {11, 4}, {9, 2}, {-9, 1.6}}, -4.8, 4.8, Armour);
    for (const int side : kSides)
        m.body.quad({side * 4.2, -9, 4.8}, {side * 8.0, -5, 5.4}, {side * 8.2, 10, 5.6}, {side * 4.2, 9, 6.3},
                    House);
    grille(m.body, -3, 3, 6, 8.6, 6.2);
    m.turret.block({-4, -6, 4, 6}, 6, {-1.8, -1.5, 1.8, 4.6}, 9.6, House);
    m.turret.slab({{-3, 8}, {-1.6, 9.6}, {0, 10}, {0.4, 9}}, -1, 1, Glass);
    barrel(m, 0, -4, -17, 7.8, 0.85);
}

void siegeTank(Machine& m) {
    tracks(m, 5.4, 9.4, -13, 13, 5.6);
    hull(m.body, 6, -13.5, 12.5, 6.8);
    for (const int side : kSides) {
        sideBox(m.body, side, {5.6, -9, 5.6}, {9.6, 10, 6.7}, House);
        sideBox(m.body, side, {3, 11, 2}, {6, 14.5, 3.6}, Steel); // spades
    }
    grille(m.body, -4.4, 4.4, -10, -7.6, 6.8);
    m.turret.block({-6, -3, 6, 8.5}, 6.6, {-4.6, -1.4, 4.6, 7.6}, 12.4, House);
    m.turret.box({-3.2, 1.5, 12.2}, {3.2, 6.5, 13.4}, Armour);
    m.turret.box({-2.6, -4.8, 8}, {2.6, -1, 12}, Iron, 0.4);
    // The barrel helper keeps z level, so this raised gun is made by hand. It climbs 0.3 for each
    // unit forwards, from 10.2 at y -3; collar and muzzle must stay on that line, which reaches
    // 10.2 + 17 * 0.3 = 15.3 at y -20.
    m.turret.tube({0, -3, 10.2}, {0, -19, 15}, 1.9, 1.5, Steel, 10);
    m.turret.tube({0, -16.5, 14.2}, {0, -20, 15.3}, 2.4, 2.4, Iron, 10);
    muzzle(m, {0, -20, 15.3}, true);
}

void carrier(Machine& m) { // what rockets, sound and gas ride on
    // Tracks, hull and cab without any weapon. Callers run it first and add their load to the
    // body, not the turret, so the turret stays empty and machine casts no turret shadow on them.
    tracks(m, 4.8, 8.4, -11, 11, 5);
    hull(m.body, 5.4, -11.5, 10.5, 6.2);
    for (const int side : kSides) sideBox(m.body, side, {4.8, -5, 5.2}, {8.6, 9, 6.2}, House);
    m.body.slab({{-9.5, 5.8}, {-7.6, 9}, {-4.6, 9.4}, {-4, 6}}, -4.4, 4.4, Armour);
    m.body.slab({{-9.2, 6.6}, {-8, 8.8}, {-7.2, 8.9}, {-7.2, 6.6}}, -3.6, 3.6, Glass);
}

void missileTank(Machine& m) {
    carrier(m);
    m.body.box({-2, -1, 6}, {2, 6, 8}, Iron, 0);
    // Rockets lie side by side on a frame that leans back.
    m.body.slab({{-4, 9.6}, {-3.4, 11.6}, {9.6, 8.6}, {9, 6.8}}, -6.8, 6.8, House);
    for (const double x : {-6.6, 6.6})
        m.body.slab({{-4.4, 9}, {-3.6, 14}, {9.8, 11}, {9, 6.6}}, x - 0.8, x + 0.8, House);
    // The muzzles are numbered from left to right, each at the tip of its red nose.
    for (const double x : {-4.2, 0.0, 4.2}) {
        m.body.tube({x, 9, 10.2}, {x, -3.4, 13}, 1.6, 1.6, White, 9);
        m.body.tube({x, -3.4, 13}, {x, -6.4, 13.7}, 1.6, 0.2, RedLamp, 9);
        muzzle(m, {x, -6.4, 13.7});
        m.body.tube({x, 8.6, 10.3}, {x, 6.6, 10.7}, 1.9, 1.9, Iron, 9);
    }
    m.body.box({-6.8, 1.4, 11.6}, {6.8, 2.8, 14.2}, Armour, 0);
}

void sonicTank(Machine& m) {
    carrier(m);
    m.body.box({-4, 1, 6}, {4, 9, 8.6}, Armour);
    // The test on y picks out the middle coil, at 4.5, for the House finish; the outer two are
    // copper.
    for (const double y : {2.0, 4.5, 7.0})
        m.body.tube({0, y, 9.6}, {0, y + 1.2, 9.6}, 3.2, 3.2, y > 4 && y < 5 ? House : Copper, 12);
    m.body.tube({0, 2, 9.8}, {0, -2, 10.4}, 1.6, 1.2, Steel, 8);
    m.body.tube({0, -0.5, 10.4}, {0, -4, 11.4}, 2, 6.6, House, 16); // the horn
    m.body.tube({0, -3.9, 11.3}, {0, -4.3, 11.5}, 5.6, 5.2, Glass, 16);
    m.body.ball({0, -4.6, 11.5}, 1.4, BlueLamp);
    // Level with the front of the blue ball: -4.6 less its radius of 1.4 is -6.
    muzzle(m, {0, -6, 11.7});
}

void deviator(Machine& m) {
    carrier(m);
    for (const int side : kSides) { // tanks of gas
        m.body.tube({side * 5.4, -1, 8.4}, {side * 5.4, 8, 8.4}, 2.3, 2.3, Copper, 10);
        // A ball of the tube's own radius rounds off the front end of the tank.
        m.body.ball({side * 5.4, -1, 8.4}, 2.3, Copper);
        m.body.tube({side * 5.4, 2.4, 8.4}, {side * 5.4, 4.4, 8.4}, 2.5, 2.5, House, 10);
    }
    m.body.slab({{-3, 8}, {-2, 12}, {9, 10}, {9, 6.5}}, -2.8, 2.8, House);
    m.body.tube({0, 4, 12.6}, {0, -6, 14.8}, 1.7, 1.7, White, 10);
    m.body.tube({0, -6, 14.8}, {0, -9.4, 15.5}, 1.7, 0.2, RedLamp, 10);
    muzzle(m, {0, -9.4, 15.5});
}

void devastator(Machine& m) {
    tracks(m, 7.6, 13, -15, 14, 7.4);
    hull(m.body, 8, -13, 13, 9);
    for (const int side : kSides) {
        sideBox(m.body, side, {7.6, -10, 7.4}, {13.4, 0, 9.2}, House);
        sideBox(m.body, side, {7.6, 1.4, 7.4}, {13.4, 11, 9.2}, House);
        sideBox(m.body, side, {5, -6, 9}, {10.2, 6, 14.4}, Armour, 1);
        // The guns belong to the body, as this machine has no turret. Each next piece reaches a
        // little further forwards: the collar to -18, the blue disc to -18.3 and the muzzle to
        // -18.4, so none hides the one after it.
        m.body.tube({side * 7.6, -5, 11.6}, {side * 7.6, -17, 11.8}, 2.3, 2, Steel, 10);
        m.body.tube({side * 7.6, -14.6, 11.8}, {side * 7.6, -18, 11.8}, 2.9, 2.9, Iron, 10);
        m.body.tube({side * 7.6, -17.8, 11.8}, {side * 7.6, -18.3, 11.8}, 1.7, 1.7, BlueLamp, 8);
        muzzle(m, {side * 7.6, -18.4, 11.8});
        m.body.tube({side * 4.0, 11, 9}, {side * 4.0, 12, 14}, 1.5, 1.3, Iron, 8);
    }
    m.body.block({-5.6, -6, 5.6, 10}, 9, {-4, -3.4, 4, 8}, 15.6, House);
    m.body.slab({{-6, 11}, {-4.2, 14.6}, {-3.6, 15}, {-3.6, 11}}, -2.8, 2.8, Glass);
    m.body.tube({0, 4, 15}, {0, 4, 17}, 2.6, 2.2, Steel, 12);
    m.body.dome({0, 4, 17}, 1.9, 1.4, BlueLamp);
}

// --- Great vehicles ---------------------------------------------------------------------------------------

void harvester(Machine& m) {
    Solid& b = m.body;
    tracks(m, 7.4, 11.6, -10, 16, 6.6);
    b.box({-8, -9, 3}, {8, 16, 8}, Armour);
    // The hopper: open above, heaped with what it gathered.
    b.box({-10, -2, 7.4}, {-7.8, 16, 15}, House);
    b.box({7.8, -2, 7.4}, {10, 16, 15}, House);
    b.box({-10, 13.8, 7.4}, {10, 16, 15}, House);
    b.box({-10, -3.6, 7.4}, {10, -1.4, 15.6}, House);
    // Fills exactly the space between the inner faces of the four walls, up to 11.6 under a rim at
    // 15. The domes start at 11.2, sunk into it, so that the heap has no seam below.
    b.box({-7.8, -1.4, 8}, {7.8, 13.8, 11.6}, Spice, 0);
    b.dome({-1.6, 4.4, 11.2}, 6, 3.4, Spice);
    b.dome({2.6, 9.4, 11.2}, 4.6, 2.6, Spice);
    for (const double y : {2.4, 8.4}) b.box({-10.4, y, 14.2}, {10.4, y + 1.2, 15.5}, Steel, 0);
    // The cab, and the wide mouth in front of it.
    b.slab({{-10.4, 7}, {-8.6, 13.4}, {-3.6, 13.8}, {-3.6, 7}}, -6, 6, Armour);
    b.slab({{-10.6, 9}, {-9.2, 13.2}, {-8, 13.4}, {-8, 9}}, -5, 5, Glass);
    b.slab({{-17, 1}, {-15, 5.6}, {-9, 7.6}, {-9, 2}}, -11.4, 11.4, Steel);
    b.box({-11.8, -16.6, 0.6}, {11.8, -14.6, 3.4}, Iron, 0);
    // Eight teeth, from x -10.6 to 10.4; the last ends at 11.6, still within the bar's 11.8.
    for (double x = -10.6; x < 11; x += 3) b.box({x, -18.4, 0.4}, {x + 1.2, -15, 2.6}, Steel, 0);
    for (const int side : kSides) {
        b.tube({side * 8.8, -4, 14}, {side * 8.8, -4, 18}, 1, 1, Iron, 8);
        b.ball({side * 5.0, -9.8, 8}, 0.9, Lamp);
    }
    m.parts.push_back({"fx_nozzle", {0, 16, 8}}); // it backs up to the refinery
}

void mcv(Machine& m) {
    Solid& b = m.body;
    tracks(m, 7, 11.4, -16, -3.6, 6.4);
    tracks(m, 7, 11.4, 2.4, 16, 6.4);
    b.box({-8.6, -14, 4}, {8.6, 16, 8.4}, Armour);
    b.slab({{-17.4, 5}, {-16, 12.6}, {-9.6, 13.6}, {-9.6, 5}}, -7.6, 7.6, Armour);
    b.slab({{-17.6, 8}, {-16.5, 12}, {-15, 12.6}, {-15, 8}}, -6.6, 6.6, Glass);
    // Folded walls of the yard that it turns into.
    b.box({-10.4, -8, 8}, {-1, 15.4, 15}, House, 1);
    b.box({1, -8, 8}, {10.4, 15.4, 15}, House, 1);
    b.box({-1, -7, 8}, {1, 14.6, 12}, Iron, 0);
    // The bands stand 0.4 out from the walls at the sides and 0.6 above them, or they would vanish
    // inside.
    for (const double y : {-4.0, 2.6, 9.2}) {
        b.box({-10.8, y, 9}, {-0.8, y + 1.4, 15.6}, Armour, 0);
        b.box({0.8, y, 9}, {10.8, y + 1.4, 15.6}, Armour, 0);
    }
    // Its crane lies along its back.
    b.tube({0, 12, 17}, {0, -11, 18}, 1.6, 1.1, Copper, 8);
    b.box({-2.4, 10, 14}, {2.4, 14.6, 18.6}, Iron);
    b.box({-1.4, -12.4, 15}, {1.4, -10, 18.4}, Iron, 0);
}

// --- Aircraft ---------------------------------------------------------------------------------------------

void carryall(Machine& m) {
    Solid& b = m.body;
    b.slab({{-20, 9}, {-15, 14}, {-4, 16}, {14, 14.5}, {19, 11}, {12, 8}, {-14, 7}}, -5, 5, Armour);
    b.slab({{-19, 10}, {-15.4, 14.2}, {-11, 15.2}, {-11, 11}}, -3.6, 3.6, Glass);
    b.box({-3, -6, 15}, {3, 10, 17}, House);
    for (const int side : kSides) {
        b.quad({side * 4.0, -9, 13}, {side * 17.0, -5, 13.5}, {side * 17.0, 3, 13.5}, {side * 4.0, 5, 13},
               House);
        b.tube({side * 17.0, -1, 10.5}, {side * 17.0, -1, 15}, 7.6, 8.2, Armour, 18);
        b.tube({side * 17.0, -1, 14.9}, {side * 17.0, -1, 15.1}, 6.6, 6.6, Black, 18);
        for (int blade = 0; blade < 3; ++blade) {
            // Angles count 32 to a full turn, so three blades are 10.67 apart, and the 3 added
            // turns them all a little. A corner of a blade is about 6.3 from the hub, inside the
            // black disc of 6.6.
            const Vec out = turned({0, 6.2, 0}, blade * 32.0 / 3 + 3),
                      wide = turned({1.1, 0, 0}, blade * 32.0 / 3 + 3), hub{side * 17.0, -1, 15.6};
            b.quad(hub - wide, hub + wide, hub + out + wide, hub + out - wide, Steel);
        }
        b.dome({side * 17.0, -1, 15}, 1.7, 1.5, House);
        b.quad({side * 3.0, 12, 14}, {side * 10.0, 16, 14}, {side * 10.0, 19, 14}, {side * 3.0, 18, 14},
               House);
        b.box({side * 5.0 - 1, -8, 3}, {side * 5.0 + 1, -6, 9}, Iron, 0); // claws
        b.box({side * 5.0 - 1, 6, 3}, {side * 5.0 + 1, 8, 9}, Iron, 0);
    }
    m.flies = true;
}

// One number poses both pairs of wings, and they move against each other. At wings 0 the front
// tips are at z 15.4 and the rear ones at 11.3; at 1 they are at 20.8 and 8.6.
void ornithopter(Machine& m, double wings) {
    Solid& b = m.body;
    b.tube({0, -11, 8}, {0, 2, 9}, 1.2, 3.2, Armour, 10);
    b.tube({0, 2, 9}, {0, 16, 8}, 3.2, 0.8, House, 10);
    b.ball({0, -8, 9}, 2.5, Glass);
    for (const int side : kSides) {
        const double tip = 9 + 9 * wings;
        b.quad({side * 2.0, -5, 10}, {side * 19.0, -10, 10 + tip * 0.6}, {side * 20.0, -6, 10 + tip * 0.6},
               {side * 2.0, 0, 10}, House);
        b.quad({side * 2.0, 2, 10}, {side * 16.0, 5, 10 - tip * 0.3 + 4},
               {side * 15.0, 9, 10 - tip * 0.3 + 4}, {side * 2.0, 6, 10}, House);
        // The spars repeat the heights of the leading edges plus 0.4, so a change to the wings
        // must be made here too.
        b.tube({side * 2.0, -5, 10.4}, {side * 19.0, -10, 10.4 + tip * 0.6}, 0.7, 0.5, Iron, 6);
        b.tube({side * 2.0, 2, 10.4}, {side * 16.0, 5, 14.4 - tip * 0.3}, 0.7, 0.5, Iron, 6);
        b.quad({0, 13, 9}, {side * 5.0, 16, 10}, {side * 5.0, 18, 10}, {0, 17, 9}, Armour);
    }
    m.flies = true;
}

void frigate(Machine& m) {
    Solid& b = m.body;
    b.slab({{-46, 12}, {-38, 20}, {-10, 26}, {30, 26}, {40, 20}, {36, 10}, {-30, 6}}, -10, 10, Armour);
    b.slab({{-44, 13}, {-37, 20.6}, {-28, 22.6}, {-28, 15}}, -6.5, 6.5, Glass);
    b.box({-6, -14, 25}, {6, 26, 30}, House, 1);
    b.box({-3.5, -4, 29.6}, {3.5, 14, 33}, Armour, 1);
    // Ribs wider and higher than the hull by 0.6 and 0.4, so that they show on its surface.
    for (const double y : {-8.0, 2.0, 12.0, 20.0}) b.box({-10.6, y, 18}, {10.6, y + 2, 26.4}, Iron, 0);
    for (const int side : kSides) {
        // Mirroring turns 10 to 20 into -10 to -20, so the lesser is picked as west.
        b.slab({{-20, 12}, {-8, 20}, {32, 20}, {36, 14}, {24, 10}}, std::min(side * 10.0, side * 20.0),
               std::max(side * 10.0, side * 20.0), Armour);
        sideBox(b, side, {12, -4, 20}, {18.4, 28, 22}, House);
        b.tube({side * 15.0, 30, 15}, {side * 15.0, 41, 15}, 4.4, 5.4, Iron, 14);
        // The glow begins inside the engine and ends 0.4 behind it, narrower than its rim.
        b.tube({side * 15.0, 40.9, 15}, {side * 15.0, 41.4, 15}, 4, 4, BlueLamp, 14);
        b.quad({side * 19.0, 4, 17}, {side * 32.0, 22, 15}, {side * 32.0, 32, 15}, {side * 19.0, 28, 17},
               House);
        b.ball({side * 32.0, 27, 15.6}, 1.3, RedLamp);
    }
    m.flies = true;
}

void greatMissile(Machine& m) {
    Solid& b = m.body;
    b.tube({0, 14, 8}, {0, -8, 8}, 3, 3, White, 12);
    b.tube({0, -8, 8}, {0, -17, 8}, 3, 0.3, House, 12);
    b.tube({0, 2, 8}, {0, -1, 8}, 3.2, 3.2, House, 12);
    // The side moves the first fin along x and the second along z about the axis at z 8, so two
    // rounds make four fins.
    for (const int side : kSides) {
        b.quad({side * 2.6, 6, 8}, {side * 8.0, 13, 8}, {side * 8.0, 16, 8}, {side * 2.6, 14, 8}, House);
        b.quad({0, 6, 8 + side * 2.6}, {0.8, 13, 8 + side * 8.0}, {0.8, 16, 8 + side * 8.0},
               {0, 14, 8 + side * 2.6}, House);
    }
    b.tube({0, 14, 8}, {0, 16, 8}, 2, 2.6, Iron, 10);
    b.tube({0, 16, 8}, {0, 22, 8}, 2.2, 0.2, Flame, 10);
    m.flies = true;
}

// One kind of machine: its key, the builder that fills an empty Machine, and the factor by which
// the result is scaled afterwards.
struct MachineRow {
    std::string_view key;
    void (*build)(Machine&);
    double size = 1;
};
// The order matters: machineInParts falls back on entry 4, COMBAT_TANK_V, so a row put in before
// it would change what unknown keys look like. Builders take no wing pose, hence the small
// function that gives the ornithopter 0.
constexpr MachineRow kMachines[] = {
    {"TRIKE", trike, 1.2},
    {"RAIDER", raider, 1.15},
    {"STEALTH_RAIDER", raider, 1.15},
    {"QUAD", quad, 1.15},
    {"COMBAT_TANK_V", combatTankV, 1.15},
    {"COMBAT_TANK_M", combatTankM, 1.12},
    {"COMBAT_TANK_I", combatTankI, 1.15},
    {"SIEGE_TANK", siegeTank, 1.08},
    {"MISSILE_TANK", missileTank, 1.15},
    {"SONIC_TANK", sonicTank, 1.15},
    {"DEVIATOR", deviator, 1.15},
    {"DEVASTATOR", devastator},
    {"HARVESTER", harvester},
    {"MCV", mcv},
    {"CARRYALL", carryall},
    {"ORNITHOPTER", [](Machine& m) { ornithopter(m, 0); }},
    {"FRIGATE", frigate},
    {"ZAZIV_UVUR", greatMissile},
};

} // namespace

// Builds the machine with its parts still separate and without shading. An unknown key gets the
// fallback row instead of an error.
Machine machineInParts(std::string_view key) {
    Machine result;
    const auto row = std::ranges::find(kMachines, key, &MachineRow::key);
    const MachineRow& chosen = row == std::end(kMachines) ? kMachines[4] : *row;
    chosen.build(result);
    result.body.scale(chosen.size);
    result.turret.scale(chosen.size);
    // A part's place and shape must grow by the same factor, or wheels would come away from the
    // body. The trike's front wheel moves from y -8, z 3 to -9.6, 3.6 and its radius grows from 3
    // to 3.6, so it still touches the ground.
    for (Part& part : result.parts) {
        part.at = part.at * chosen.size;
        part.shape.scale(chosen.size);
    }
    return result;
}

Machine machine(std::string_view key, double wings) {
    Machine result;
    // Called directly because the table cannot pass on wings. This skips the scaling, which fits
    // as long as the ornithopter's row keeps the size 1.
    if (key == "ORNITHOPTER") {
        ornithopter(result, wings);
    } else {
        result = machineInParts(key);
    }
    // Parts are joined before shading, so that wheels and hull are shaded together. They also stay
    // in the list, where muzzle points can still be found.
    for (const Part& part : result.parts)
        (part.onTurret ? result.turret : result.body).add(part.shape, part.at);
    Solid ring; // a turned turret darkens the same part of the hull
    // Round about the z axis, so it is the same at whatever angle the turret stands. Without a
    // turret it stays empty.
    if (!result.turret.faces.empty()) ring.tube({0, 0, 6.9}, {0, 0, 10}, 5.4, 5, Iron, 12);
    result.body.shade(&ring);
    result.turret.shade();
    return result;
}

// Shows the worm at a time from 0 to 1; times outside are held at the ends. It rises until 0.35,
// slowing towards the top, shuts its mouth from 0.38 to 0.58 and sinks from 0.62, ever faster.
// Height is 19.5 of 26 both halfway up, at 0.175, and halfway down, at 0.81.
Solid worm(double time) {
    Solid body;
    const double risen = std::clamp(time / 0.35, 0.0, 1.0), sunk = std::clamp((time - 0.62) / 0.38, 0.0, 1.0);
    const double height = 26 * (1 - (1 - risen) * (1 - risen)) * (1 - sunk * sunk),
                 open = 1 - std::clamp((time - 0.38) / 0.2, 0.0, 1.0); // of the mouth
    const double radius = 13;
    body.tube({0, 0, 0}, {0, 0, 2.5}, radius + 9, radius + 2, Sand, 28); // the sand it throws up
    // At least one ring, so that a body remains when height is below 5. At the full 26 there are
    // five, each 5.2 high; they widen upwards and stop 0.8 short of the next, which gives the
    // ridges.
    const int rings = std::max(1, static_cast<int>(height / 5));
    for (int ring = 0; ring < rings; ++ring) {
        const double low = height * ring / rings, high = height * (ring + 1) / rings;
        body.tube({0, 0, low}, {0, 0, high - 0.8}, radius - 0.5, radius + 0.6, Hide, 26);
    }
    // As the mouth closes, the rim shrinks from 13 to 3.25 and its top climbs from 1 to 8 above
    // height, which draws the head to a point.
    const double rim = radius * (0.25 + 0.75 * open), top = height + 7 * (1 - open) + 1;
    body.tube({0, 0, height - 0.8}, {0, 0, top}, radius + 0.4, rim, Hide, 26);
    body.tube({0, 0, top}, {0, 0, top + 0.1}, rim - 1.6, rim - 1.6, Black, 26);
    // The teeth go once the mouth is nearly shut, from time 0.56. They lean inwards: wide open,
    // they are rooted 12.2 from the middle and their tips are at 6.7.
    for (int tooth = 0; tooth < 18 && open > 0.1; ++tooth) {
        const Vec out = turned({0, rim - 0.8, 0}, tooth * 32.0 / 18);
        body.tube(out + Vec{0, 0, top}, out * 0.55 + Vec{0, 0, top + 1.5}, 1.3, 0.2, White, 6);
    }
    body.shade();
    return body;
}

} // namespace sampledata
