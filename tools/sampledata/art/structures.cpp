/*
 * Builds the shapes of buildings, walls and gun turrets from boxes, tubes, domes and quads.
 * structureInParts() looks the row's art up in kStructures and runs its builder, which fills the
 * body, and where needed the gun and the list of parts, for one state and one moment of the
 * working cycle. structure() goes on from there: it joins the parts to the body, adds masts, lays
 * a floor and shades last, because shading has to see the finished shapes. stateOfPicture() and
 * scaffold() stand beside that path; the first turns a picture's number into a state, the second
 * puts poles and rails round the same solid cells. Nothing is kept between calls, so equal
 * arguments give equal shapes.
 */
#include "sampledata/art/structures.h"

#include "sampledata/art/render.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numbers>
#include <string>
#include <string_view>
#include <utility>

namespace sampledata {

namespace {

using enum Finish;

// --- Parts that many buildings share ----------------------------------------------------------------------

void vent(Solid& s, double x, double y, double z, double size = 7) {
    s.box({x, y, z}, {x + size, y + size * 0.8, z + 3}, Steel);
    // The dark opening ends 0.2 above the casing's top at z + 3. At the same height the two
    // surfaces would coincide and the opening would not show clearly.
    s.box({x + 1, y + 1, z + 2.8}, {x + size - 1, y + size * 0.8 - 1, z + 3.2}, Black, 0);
    // With the usual size of 7 the limit is 4.6, so slats begin at 1.6 and 3.5. The limit keeps
    // them off the southern rim.
    for (double line = 1.6; line < size * 0.8 - 1; line += 1.9)
        s.box({x + 1, y + line, z + 3}, {x + size - 1, y + line + 0.8, z + 3.6}, Iron, 0);
}

// Numbered as the game's models are: fan1, fan2.
void place(Structure& b, std::string_view name, Vec at, Solid shape = {}) {
    // Counts what is already there, so numbers follow the order of the calls: the first fan is
    // fan1. The test is on the beginning of the name, so a name that begins with another one's
    // text would be counted with it.
    const auto same =
        std::ranges::count_if(b.parts, [&](const Part& part) { return part.name.starts_with(name); });
    b.parts.push_back({std::string(name) + std::to_string(same + 1), at, std::move(shape)});
}

// The rim and the dark disc go into the body and stay still, while the blades become a part of
// their own. `work` is the share of the cycle that has passed.
void fan(Structure& b, Vec at, double radius, double work, Finish rim = Steel) {
    b.body.tube(at, at + Vec{0, 0, 2.5}, radius, radius, rim, 18);
    b.body.tube(at + Vec{0, 0, 2.4}, at + Vec{0, 0, 2.6}, radius - 1.2, radius - 1.2, Black, 18);
    // The blades are built round their own origin, so the part can be turned on its hub and then
    // set at its place.
    Solid blades;
    for (int blade = 0; blade < 4; ++blade) {
        // A full circle has 32 steps, so four blades stand 8 apart. Over a whole cycle each blade
        // moves 8 steps, to where the next one stood, and the last moment runs into the first
        // without a jump. At work 0.5 the first blade stands at 4 steps.
        const double turn = 8 * blade + 8 * work;
        // `out` is the blade's length and `wide` half its width. A fan of radius 7 has blades 5.4
        // long, whose corners lie about 5.6 from the hub and so inside the dark disc of 5.8.
        const Vec out = turned({0, radius - 1.6, 0}, turn), wide = turned({1.3, 0, 0}, turn);
        blades.quad(wide * -1, wide, out + wide, out - wide, Steel);
    }
    blades.dome({0, 0, -0.2}, 1.5, 1.2, House);
    place(b, "fan", at + Vec{0, 0, 3}, std::move(blades));
}

// `from` and `to` are heights above the ground, not a length. The effect sits at to + 1, the top
// of the steel lip, and callers that add further effects at the mouth have to use that same
// height.
void chimney(Structure& b, double x, double y, double from, double to, double radius) {
    Solid& s = b.body;
    place(b, "fx_smoke", {x, y, to + 1});
    s.tube({x, y, from}, {x, y, to}, radius * 1.15, radius, Iron, 12);
    // The band is half a unit wider than the upper shaft. The shaft tapers from 1.15 times the
    // radius at its foot, so a band much lower down would sink into it.
    s.tube({x, y, to - 5}, {x, y, to - 2.5}, radius + 0.5, radius + 0.5, House, 12);
    s.tube({x, y, to}, {x, y, to + 1}, radius + 0.5, radius + 0.5, Steel, 12);
    // A dark disc, 0.1 above the lip and narrower than it, makes the closed tube look hollow.
    s.tube({x, y, to + 1}, {x, y, to + 1.1}, radius - 0.6, radius - 0.6, Black, 12);
}

// What blows out of a gate when a vehicle leaves.
void gateEffects(Structure& b, double x, double y) {
    // The two last values are onTurret and toSouth, so these effects blow southwards out of the
    // gate. The numbers in the names are fixed here instead of counted by place(), so a second
    // call for one building would repeat the names.
    b.parts.push_back({"fx_snort1", {x - 8, y, 17}, {}, false, true});
    b.parts.push_back({"fx_snort2", {x + 8, y, 17}, {}, false, true});
    b.parts.push_back({"fx_roar1", {x, y, 3}, {}, false, true});
}

// Draws a tube between each point and the next. The list must hold at least one point, as the loop
// looks one ahead before it tests for the end; a single point draws nothing.
void pipe(Solid& s, std::initializer_list<Vec> way, double radius = 1.2, Finish finish = Copper) {
    for (const Vec* at = way.begin(); at + 1 != way.end(); ++at) {
        s.tube(at[0], at[1], radius, radius, finish, 8);
        // The ball fills the gap at a bend, where two tubes meet at an angle, and rounds the last
        // end. The first point gets none, so it is best sunk in a wall or a tank.
        s.ball(at[1], radius, finish);
    }
}

// On a south wall at `y`: a row of lit and dark windows.
void windows(Solid& s, double west, double east, double y, double z, double height = 3) {
    // Windows are 3 wide with gaps of 2, and one that would reach past `east` is left out. From 8
    // to 30 they begin at 8, 13, 18 and 23. The second of every three is lit, here the one at 13.
    int number = 0;
    for (double x = west; x + 3 <= east; x += 5, ++number)
        s.box({x, y - 0.3, z}, {x + 3, y + 0.25, z + height}, number % 3 == 1 ? Lamp : Glass, 0);
}

// `west` and `east` bound the opening; the frame takes 2 more on either side. `y` is the wall's
// southern face, and the door is measured from the ground, not from the top of a plinth.
void door(Solid& s, double west, double east, double y, double height, bool stripes = true) {
    s.box({west - 2, y - 1.5, 0}, {west, y + 1.2, height + 2}, Steel, 0);
    s.box({east, y - 1.5, 0}, {east + 2, y + 1.2, height + 2}, Steel, 0);
    s.box({west - 2, y - 1.5, height}, {east + 2, y + 1.4, height + 2.4}, House, 0);
    s.box({west, y - 1, 0}, {east, y + 0.3, height}, Black, 0);
    // The strips reach y + 0.5 and the dark opening y + 0.3, so they stand out from it. A door 15
    // high has them at 2, 5, 8 and 11, below 80 percent of its height. Without stripes the opening
    // stays plain.
    for (double z = 2; stripes && z < height * 0.8; z += 3)
        s.box({west + 1, y, z}, {east - 1, y + 0.5, z + 0.9}, Iron, 0);
}

// A long roof like half a barrel, running north to south.
void vault(Solid& s, double west, double north, double east, double south, double z, double height,
           Finish finish) {
    // Point 0 lies on the western edge and point 7 on the eastern, both at `z`. With an odd number
    // of strips none of the points is the very top: points 3 and 4 reach 0.975 of `height`, so a
    // height of 11 rises by about 10.7.
    constexpr int kParts = 7;
    const double middle = (west + east) / 2, half = (east - west) / 2;
    const auto at = [&](int i, double y) {
        const double angle = std::numbers::pi * i / kParts;
        return Vec{middle - half * std::cos(angle), y, z + height * std::sin(angle)};
    };
    for (int i = 0; i < kParts; ++i) {
        s.quad(at(i, north), at(i + 1, north), at(i + 1, south), at(i, south), finish);
        // Closes the southern end with one triangle for each strip, all meeting at the middle of
        // the base. A face has four corners, so the last is given twice. The normals point
        // straight south, which keeps the end flat, and it is Plaster whatever the roof's finish.
        s.faces.push_back({{at(i, south), at(i + 1, south), Vec{middle, south, z}, Vec{middle, south, z}},
                           {Vec{0, 1, 0}, Vec{0, 1, 0}, Vec{0, 1, 0}, Vec{0, 1, 0}},
                           {1, 1, 1, 1},
                           Plaster});
    }
}

// `height` is measured from `z` to the centre of the lamp, which itself reaches 1.1 higher. An
// unlit lamp is a ball of Iron, whatever `light` says.
void lampPost(Solid& s, double x, double y, double z, double height, bool lit, Finish light = RedLamp) {
    s.tube({x, y, z}, {x, y, z + height}, 0.6, 0.5, Iron, 6);
    s.ball({x, y, z + height}, 1.1, lit ? light : Iron);
}

// The foot belongs to the body and the bowl is a part of its own, set 6 above the foot so that its
// hub lies just over the stand. The part's name carries no number, so a second dish in one
// building would share it.
void dish(Structure& b, Vec foot, double radius, double turn) {
    b.body.tube(foot, foot + Vec{0, 0, 5}, 1.8, 1.2, Steel, 8);
    // Very nearly of length 1, so the multiples of the radius below are true distances. At turn 0
    // the bowl looks south and about 41 degrees upwards; a turn of 3 steps adds 33.75 degrees.
    const Vec look = turned({0, 0.75, 0.66}, turn);
    Solid bowl;
    bowl.tube({}, look * (radius * 0.45), radius * 0.35, radius, House, 18);
    // The pale lining is narrower than the bowl and ends just beyond its rim, at 0.47 of the
    // radius against 0.45, so it covers the bowl's flat end.
    bowl.tube(look * (radius * 0.44), look * (radius * 0.47), radius * 0.93, radius * 0.9, White, 18);
    bowl.tube(look * (radius * 0.46), look * (radius * 1.1), 0.6, 0.5, Iron, 6);
    bowl.ball(look * (radius * 1.1), 1.2, RedLamp);
    b.parts.push_back({"dish", foot + Vec{0, 0, 6}, std::move(bowl)});
}

// True for half a cycle after `from`, without either end. At work 0 it is false for any `from` of
// 0 or more, so a building at rest has no lamp blinking. With 0.2 the lamp is on between 0.2 and
// 0.7.
bool blinks(double work, double from) {
    return work > from && work < from + 0.5;
}

// --- Buildings --------------------------------------------------------------------------------------------

struct Moment {
    // The meaning depends on the builder: the silo takes it as its filling, the wall and both guns
    // as a set of joints, and the others do not read it.
    int state;
    // The share of the working cycle that has passed; 0 also stands for a building at rest, which
    // several builders test for.
    double work;
};

void constructionYard(Structure& b, const Moment& now) {
    Solid& s = b.body;
    s.box({1, 2, 0}, {95, 95, 1.2}, Concrete, 0); // what the crane moves over
    // The hall
    s.box({4, 10, 0}, {62, 58, 22}, Plaster, 1);
    s.box({2, 8, 0}, {64, 60, 4}, Concrete);
    for (const double y : {13.0, 28.0, 43.0}) {
        // The outline is high in the north and falls to the south. Each roof is 12 deep and they
        // begin 15 apart, which leaves strips of 3 between them. slab() needs the outline to stay
        // convex.
        s.slab({{y, 22}, {y, 30}, {y + 12, 23.5}, {y + 12, 22}}, 7, 59, House);
        s.box({9, y + 1, 26}, {57, y + 2.4, 29.6}, Armour, 0);
    }
    windows(s, 8, 30, 58, 12);
    door(s, 36, 56, 58, 15);
    // The office
    s.box({6, 68, 0}, {34, 90, 13}, Plaster, 1);
    s.box({8, 70, 13}, {32, 84, 15}, House, 1);
    windows(s, 9, 32, 90, 5);
    vent(s, 11, 72, 15);
    lampPost(s, 30, 72, 15, 9, blinks(now.work, 0.1));
    // What lies ready
    s.box({42, 72, 0}, {54, 78, 4}, Copper, 0.4);
    s.box({42, 80, 0}, {54, 86, 3}, Steel, 0.4);
    s.box({44, 73, 4}, {52, 77, 7}, Copper, 0.4);
    for (const double x : {60.0, 64.0, 68.0}) s.tube({x, 70, 1.6}, {x, 88, 1.6}, 1.6, 1.6, Iron, 8);
    // The crane turns over the yard
    const double turn = 19 + 5 * std::sin(now.work * 2 * std::numbers::pi);
    const Vec foot{80, 50, 0};
    s.box({70, 40, 0}, {90, 60, 5}, Concrete, 1);
    // The legs lean inwards: they start 5 from the middle each way and end 2.5 from it at height
    // 36, where the jib begins.
    for (const Vec& leg : {Vec{-5, -5, 0}, Vec{5, -5, 0}, Vec{-5, 5, 0}, Vec{5, 5, 0}})
        s.tube(foot + leg, foot + leg * 0.5 + Vec{0, 0, 36}, 1.1, 1, Copper, 6);
    for (const double z : {12.0, 24.0}) s.box({76, 46, z}, {84, 54, z + 1.5}, Iron, 0);
    // Built round the origin with its arm to the north, but at its real heights, as the foot lies
    // at z 0. Only then does the turn go round the mast and not round a corner of the yard.
    Solid jib;
    jib.box({-4, -5, 36}, {4, 6, 42}, House);
    jib.box({-1.5, -40, 39}, {1.5, 14, 41}, Copper, 0);
    jib.box({-3.5, 10, 35}, {3.5, 17, 41}, Iron);
    jib.tube({0, -32, 39}, {0, -32, 14}, 0.5, 0.5, Black, 4);
    jib.box({-2, -34, 11}, {2, -30, 14}, Iron, 0);
    // The turn swings between 14 and 24 steps, from a little east of south round to due west, so
    // the arm stays over the yard. The sine comes back to its start at the end of the cycle. The
    // jib is added to the body directly and is no part of its own.
    s.add(jib, foot, turn);
    b.parts.push_back({"fx_weld", {48, 40, 32}});
    b.parts.push_back({"fx_work", {20, 58, 18}});
}

void windTrap(Structure& b, const Moment& now) {
    Solid& s = b.body;
    s.box({3, 4, 0}, {61, 60, 7}, Concrete, 1);
    s.box({6, 40, 7}, {58, 58, 14}, Plaster, 1);
    windows(s, 10, 30, 58, 8);
    s.box({38, 57.6, 2}, {50, 58.6, 12}, Iron, 0);
    for (const double x : {19.0, 45.0}) { // two scoops that look into the wind
        s.block({x - 12, 8, x + 12, 36}, 7, {x - 8, 10, x + 8, 28}, 40, Plaster);
        // The collar starts wider than the scoop's top and widens further, so it stands out like a
        // lip.
        s.block({x - 8.6, 9.4, x + 8.6, 28.6}, 40, {x - 9.4, 8, x + 9.4, 30}, 45, House);
        s.box({x - 7.6, 10, 45}, {x + 7.6, 28, 45.2}, Black, 0);
        for (double y = 11; y < 27; y += 3.6) s.box({x - 7.6, y, 44.8}, {x + 7.6, y + 1.4, 46}, Steel, 0);
        for (const double z : {17.0, 23.0, 29.0}) { // slits in its southern side
            // The southern side slopes from y 36 at height 7 to y 28 at height 40, that is 8 over
            // 33. At height 17 this gives 33.6. The slit reaches 0.2 out from there, so a change
            // to the scoop's block has to be followed here.
            const double y = 36 - (z - 7) * 8 / 33;
            s.box({x - 5, y - 1.4, z}, {x + 5, y + 0.2, z + 1.8}, Iron, 0);
        }
        // The fans are not centred under the scoops but stand 18 to either side of the dome at x
        // 32. The western one is placed first and becomes fan1.
        fan(b, {x < 32 ? 14.0 : 50.0, 49, 14}, 5.5, now.work);
    }
    pipe(s, {{32, 20, 8}, {32, 20, 20}, {32, 44, 20}, {32, 44, 14}}, 2);
    s.tube({32, 49, 14}, {32, 49, 18}, 6, 5, House, 16);
    s.dome({32, 49, 18}, 4, 2.6, BlueLamp);
    place(b, "fx_smoke", {32, 44, 22});
    place(b, "fx_spark", {44, 58, 13});
    place(b, "fx_beacon", {32, 49, 21});
    for (const Vec& at : {Vec{11, 9, 45}, Vec{53, 9, 45}, Vec{37, 9, 45}}) place(b, "fx_glint", at);
}

void refinery(Structure& b, const Moment& now) {
    Solid& s = b.body;
    s.box({2, 4, 0}, {94, 62, 5}, Concrete, 1);
    // Two tanks
    for (const auto& [x, y, radius, height] :
         {std::array{14.0, 18.0, 11.0, 30.0}, std::array{14.0, 46.0, 10.0, 20.0}}) {
        s.tube({x, y, 5}, {x, y, height}, radius, radius, Plaster, 22);
        s.tube({x, y, height - 6}, {x, y, height - 2}, radius + 0.5, radius + 0.5, House, 22);
        s.dome({x, y, height}, radius, 6, Steel);
        s.tube({x, y, height + 5.4}, {x, y, height + 7.4}, 2.4, 2.4, Copper, 10);
    }
    // The hall with the dock's mouth
    s.box({32, 13, 5}, {70, 60, 24}, Plaster, 1);
    s.slab({{15, 24}, {18, 31}, {44, 31}, {50, 24}}, 34, 68, House);
    for (const double x : {40.0, 50.0, 60.0}) s.box({x, 17, 30.5}, {x + 3, 43, 32}, Armour, 0);
    s.box({34, 51, 24}, {68, 58, 26}, Steel);
    door(s, 37, 65, 60, 17, false);
    s.box({39, 58.6, 1}, {63, 60.5, 5}, Spice, 0);
    // The western lamp is red from 0.05 to 0.55 and the eastern from 0.5 to the end, so they take
    // turns with a short overlap. At rest both show the plain Lamp finish.
    for (const double x : {35.0, 67.0})
        s.ball({x, 62, 21}, 1.4, blinks(now.work, x < 50 ? 0.05 : 0.5) ? RedLamp : Lamp);
    // What burns off: the game's flames stand at (27, 8) and (70, -20) of the picture
    chimney(b, 27.5, 34, 5, 36, 2.6);
    chimney(b, 70, 7, 5, 37, 4);
    // These heights are the chimneys' tops of 36 and 37 with 1 added for the lip. They have to
    // move whenever the chimneys do.
    for (const Vec& at : {Vec{27.5, 34, 37}, Vec{70, 7, 38}}) place(b, "fx_flue", at);
    s.box({76, 8, 5}, {92, 24, 12}, Plaster, 1);
    vent(s, 80, 12, 12, 8);
    s.box({73, 30, 5}, {93, 58, 16}, Plaster, 1);
    fan(b, {83, 40, 16}, 7, now.work);
    windows(s, 75, 92, 58, 8);
    // Both ends are sunk into what they join: the tank reaches x 25 and the hall begins at 32.
    // That hides the open start of the pipe and leaves no gap.
    pipe(s, {{24, 20, 26}, {34, 20, 26}}, 2);
    pipe(s, {{23, 46, 16}, {33, 46, 16}}, 2);
    pipe(s, {{70, 22, 20}, {74, 18, 20}, {74, 9, 20}}, 1.8);
    pipe(s, {{70, 50, 13}, {75, 50, 13}}, 1.8);
    b.parts.push_back({"fx_inlet", {51, 64, 8}});
}

void silo(Structure& b, const Moment& now) {
    Solid& s = b.body;
    s.box({2, 2, 0}, {30, 30, 4}, Concrete, 1);
    s.tube({16, 15, 4}, {16, 15, 22}, 11.5, 11.5, Plaster, 22);
    s.tube({16, 15, 17}, {16, 15, 20}, 12, 12, House, 22);
    s.dome({16, 15, 22}, 11.5, 5.5, House);
    s.tube({16, 15, 27}, {16, 15, 29}, 3, 2.6, Steel, 12);
    // A window shows how full it is
    s.box({12.5, 25, 5}, {19.5, 27.2, 16}, Black, 0);
    // Each state adds 3.2 to the level: state 1 reaches 9 and state 3 reaches 15.4, just under the
    // window's top at 16, so a higher state would rise out of it. State 0 leaves a thin black
    // strip that does not show on the black pane.
    s.box({13.3, 26, 5.6}, {18.7, 27.6, 5.8 + 3.2 * now.state}, now.state > 0 ? Spice : Black, 0);
    pipe(s, {{27, 24, 3}, {27, 24, 14}, {25, 20, 14}}, 1);
    s.box({3.5, 20, 4}, {8, 28, 9}, Steel);
}

void barracksV(Structure& b, const Moment& now) { // two barrel roofs
    Solid& s = b.body;
    s.box({3, 8, 0}, {61, 60, 4}, Concrete, 1);
    for (const double x : {5.0, 33.0}) {
        s.box({x, 10, 4}, {x + 26, 57, 11}, Plaster, 0);
        vault(s, x, 10, x + 26, 57, 11, 11, House);
        // Bands that lie over the barrel: 0.6 wider on each side and 0.8 higher than the roof, so
        // that they stand out from it all the way round.
        for (const double y : {14.0, 30.0, 46.0}) vault(s, x - 0.6, y, x + 26.6, y + 2.5, 11, 11.8, Armour);
    }
    door(s, 11, 24, 57, 11);
    windows(s, 37, 57, 57, 6, 3.4);
    lampPost(s, 32, 54, 4, 26, blinks(now.work, 0.2));
    s.quad({32.5, 54, 29}, {42, 54, 28}, {42, 54, 22}, {32.5, 54, 22.5}, House);
    s.quad({32.5, 54.2, 22.5}, {42, 54.2, 22}, {42, 50, 24}, {32.5, 50, 25}, House);
}

void barracksM(Structure& b, const Moment& now) { // a stronghold
    Solid& s = b.body;
    s.box({3, 8, 0}, {61, 60, 5}, Concrete, 1);
    s.block({5, 10, 59, 58}, 5, {10, 14, 54, 56}, 18, Plaster);
    s.block({12, 16, 52, 48}, 18, {18, 20, 46, 42}, 26, House);
    s.box({24, 24, 26}, {40, 36, 28}, Armour);
    // Towers stand on three corners only. The south-western one is left free for the door.
    for (const Vec& at : {Vec{4, 8, 0}, Vec{50, 8, 0}, Vec{50, 49, 0}}) {
        s.block({at.x, at.y, at.x + 10, at.y + 10}, 0, {at.x + 1.5, at.y + 1.5, at.x + 8.5, at.y + 8.5}, 25,
                Plaster);
        // The roof's foot is half a unit wider on each side than the tower's top, which gives it
        // eaves.
        s.block({at.x + 1, at.y + 1, at.x + 9, at.y + 9}, 25, {at.x + 4, at.y + 4, at.x + 6, at.y + 6}, 31,
                House);
    }
    door(s, 9, 23, 58, 12);
    windows(s, 29, 47, 57, 8, 3.4);
    lampPost(s, 32, 30, 28, 8, blinks(now.work, 0.2));
}

void barracksI(Structure& b, const Moment& now) { // round houses
    Solid& s = b.body;
    s.box({3, 8, 0}, {61, 60, 3}, Concrete, 1);
    for (const auto& [x, y, radius] :
         {std::array{20.0, 28.0, 17.0}, std::array{46.0, 22.0, 13.0}, std::array{46.0, 46.0, 12.0}}) {
        s.tube({x, y, 3}, {x, y, 12}, radius, radius * 0.96, Plaster, 22);
        s.tube({x, y, 12}, {x, y, 14}, radius + 1, radius + 1, Armour, 22);
        // The roof's height grows with the radius, so the three houses keep the same slope. For a
        // radius of 17 it ends at 25.9, and the spike above adds 6 in each case.
        s.tube({x, y, 14}, {x, y, 14 + radius * 0.7}, radius, radius * 0.16, House, 22);
        s.tube({x, y, 14 + radius * 0.7}, {x, y, 20 + radius * 0.7}, 1, 0.4, Steel, 8);
    }
    s.box({10, 40, 3}, {25, 58, 13}, Plaster, 1);
    door(s, 11, 24, 58, 10);
    windows(s, 40, 54, 58, 5, 3);
    lampPost(s, 31, 52, 3, 18, blinks(now.work, 0.2), BlueLamp);
}

void lightFactory(Structure& b, const Moment& now) {
    Solid& s = b.body;
    s.box({2, 4, 0}, {94, 62, 4}, Concrete, 1);
    s.box({4, 7, 4}, {92, 59, 16}, Plaster, 1);
    // Each roof is 17 wide and they begin 19 apart. The ridge lies only 5 from the western edge,
    // so the glass is steep and the other side, 12 wide, is gentle.
    for (const double x : {7.0, 26.0, 45.0}) { // roofs like a saw, glass to the north-west
        for (int side = 0; side < 2; ++side) {
            const double ridge = x + 5;
            if (side == 0)
                s.quad({x, 10, 16}, {ridge, 10, 25}, {ridge, 56, 25}, {x, 56, 16}, Glass);
            else
                s.quad({ridge, 10, 25}, {x + 17, 10, 16}, {x + 17, 56, 16}, {ridge, 56, 25}, House);
        }
        // The two quads leave the southern end open; this triangle closes it. The last corner is
        // doubled because a face has four, and the normals point south to keep it flat.
        s.faces.push_back({{Vec{x, 56, 16}, Vec{x + 5, 56, 25}, Vec{x + 17, 56, 16}, Vec{x + 17, 56, 16}},
                           {Vec{0, 1, 0}, Vec{0, 1, 0}, Vec{0, 1, 0}, Vec{0, 1, 0}},
                           {1, 1, 1, 1},
                           Plaster});
        s.box({x + 4.4, 10, 24}, {x + 5.8, 56, 26}, Steel, 0);
    }
    s.box({66, 8, 4}, {92, 59, 22}, Plaster, 1);
    s.box({68, 10, 22}, {90, 40, 24}, House, 1);
    door(s, 68, 90, 59, 15);
    // The western lamp is red in the first half of the cycle and the eastern in the second. At
    // rest, and at exactly one half, neither is.
    for (const double x : {67.0, 91.0})
        s.ball({x, 61, 19}, 1.4, blinks(now.work, x < 80 ? 0 : 0.5) ? RedLamp : Lamp);
    fan(b, {79, 24, 24}, 7, now.work);
    windows(s, 8, 60, 59, 7);
    chimney(b, 86, 46, 22, 37, 2.6);
    chimney(b, 78, 46, 22, 33, 2.6);
    // 79 is the middle of the door, which runs from 68 to 90, so the effects have to move along
    // with it.
    gateEffects(b, 79, 60);
    place(b, "fx_spark", {40, 59, 14});
    b.parts.push_back({"fx_weld", {48, 40, 32}});
    b.parts.push_back({"fx_work", {20, 58, 18}});
}

void heavyFactory(Structure& b, const Moment& now) {
    Solid& s = b.body;
    s.box({2, 4, 0}, {94, 94, 5}, Concrete, 1);
    s.box({34, 8, 5}, {92, 90, 26}, Plaster, 1);
    for (int bay = 0; bay < 4; ++bay) { // four bays under arched roofs that run west to east
        // Bays begin at 11, 30, 49 and 68. Each is 17 deep, so a strip of 2 stays between
        // neighbours and the last one ends at 85, inside the hall.
        const double y = 11 + 19 * bay;
        s.slab({{y, 26}, {y + 2, 31}, {y + 6, 34}, {y + 11, 34}, {y + 15, 31}, {y + 17, 26}}, 37, 89, House);
        s.box({50, y + 5, 33}, {54, y + 12, 35.6}, Armour, 0);
        s.box({72, y + 5, 33}, {76, y + 12, 35.6}, Armour, 0);
    }
    windows(s, 38, 90, 90, 14, 4);
    s.box({36, 90, 3}, {90, 91, 6}, Copper, 0);
    // The hall where vehicles come out
    s.box({4, 30, 5}, {34, 91, 20}, Plaster, 1);
    s.box({6, 34, 20}, {32, 86, 22}, Armour, 1);
    for (const double y : {38.0, 50.0, 62.0, 74.0}) s.box({8, y, 22}, {30, y + 7, 23.4}, House);
    door(s, 5, 29, 91, 16);
    for (const double x : {4.0, 31.0})
        s.ball({x, 93, 21}, 1.5, blinks(now.work, x < 20 ? 0 : 0.5) ? RedLamp : Lamp);
    // Furnaces
    s.box({5, 8, 5}, {32, 27, 14}, Iron, 1);
    chimney(b, 11, 15, 14, 58, 4.2);
    chimney(b, 24, 15, 14, 50, 4.2);
    // The furnace's mouth changes four times in a cycle: at work 0.1 it is Lamp and at 0.2 Flame.
    // The test for 0 is needed because fmod gives 0 there, and a furnace at rest would show Lamp.
    s.box({13.5, 26, 7}, {22.5, 28, 12}, now.work > 0 && std::fmod(now.work * 4, 1.0) < 0.5 ? Lamp : Flame,
          0);
    pipe(s, {{18, 22, 14}, {18, 22, 26}, {36, 22, 26}}, 2.2);
    gateEffects(b, 17, 92);
    place(b, "fx_vent", {18, 17, 15});
    place(b, "fx_spark", {60, 91, 18});
    b.parts.push_back({"fx_weld", {48, 40, 32}});
    b.parts.push_back({"fx_work", {20, 58, 18}});
}

void highTechFactory(Structure& b, const Moment& now) {
    Solid& s = b.body;
    s.box({2, 4, 0}, {94, 62, 4}, Concrete, 1);
    // The landing deck
    s.block({4, 6, 60, 60}, 4, {6, 8, 58, 60}, 15, Plaster);
    // Discs laid on one another: each is narrower and a little higher than the one below, so a
    // ring of the lower one stays in sight and no two tops share a height.
    s.tube({32, 33, 15}, {32, 33, 16.5}, 24, 24, Iron, 28);
    s.tube({32, 33, 16.5}, {32, 33, 16.8}, 21, 21, House, 28);
    s.tube({32, 33, 16.8}, {32, 33, 17}, 18.4, 18.4, Iron, 28);
    s.box({22, 31, 17}, {42, 35, 17.2}, White, 0);
    s.box({30, 23, 17}, {34, 43, 17.2}, White, 0);
    for (int i = 0; i < 8; ++i) {
        // Eight lamps 4 steps apart, the first 2 steps past north. At 22.6 from the middle they
        // sit on the iron rim, between the coloured disc at 21 and the edge at 24.
        const Vec at = turned({0, -22.6, 0}, 4 * i + 2) + Vec{32, 33, 17};
        // The number of the lamp that is white at this moment, which makes the light run round the
        // deck: 0.3 gives lamp 2. At rest it would be 0 as well, which is why the next step also
        // asks for work above 0.
        const int running = static_cast<int>(now.work * 8);
        s.ball(at, 1.1, now.work > 0 && running == i ? White : BlueLamp);
    }
    door(s, 36, 56, 60, 10);
    windows(s, 8, 30, 60, 6, 3.5);
    // Hangar and control room
    s.box({62, 10, 4}, {92, 59, 18}, Plaster, 1);
    vault(s, 62, 10, 92, 42, 18, 9, House);
    vault(s, 61.5, 24, 92.5, 27, 18, 9.8, Armour);
    s.box({66, 44, 18}, {90, 58, 27}, Plaster, 1);
    s.box({67, 57.4, 20.5}, {89, 58.5, 25}, Glass, 0);
    s.box({66, 44, 27}, {90, 56, 28.5}, House);
    lampPost(s, 86, 48, 28, 10, blinks(now.work, 0.3));
    windows(s, 66, 90, 59, 8);
    b.parts.push_back({"fx_weld", {48, 40, 32}});
    b.parts.push_back({"fx_work", {20, 58, 18}});
}

void outpost(Structure& b, const Moment&) {
    Solid& s = b.body;
    s.box({3, 5, 0}, {61, 60, 4}, Concrete, 1);
    s.box({6, 30, 4}, {58, 57, 15}, Plaster, 1);
    s.box({8, 44, 15}, {56, 55, 17}, House, 1);
    windows(s, 10, 38, 57, 7, 3.5);
    s.box({44, 56.4, 4}, {52, 57.6, 13}, Iron, 0);
    s.block({16, 10, 48, 42}, 4, {23, 16, 41, 34}, 30, Plaster);
    s.tube({32, 25, 30}, {32, 25, 34}, 11, 12, Armour, 20);
    dish(b, {32, 25, 33}, 19, 3);
    vent(s, 10, 32, 15, 8);
    // This lamp is lit in every picture, as the builder does not look at the moment at all.
    lampPost(s, 54, 34, 15, 18, true);
    place(b, "fx_beacon", {54, 34, 34});
}

void starPort(Structure& b, const Moment& now) {
    Solid& s = b.body;
    s.block({3, 5, 93, 62}, 0, {6, 8, 92, 60}, 8, Concrete);
    s.tube({35, 34, 8}, {35, 34, 9.4}, 26, 26, Iron, 30);
    s.tube({35, 34, 9.4}, {35, 34, 9.8}, 23, 23, Lamp, 30);
    s.tube({35, 34, 9.8}, {35, 34, 10}, 21, 21, Iron, 30);
    s.tube({35, 34, 10}, {35, 34, 10.2}, 11, 11, House, 24);
    s.tube({35, 34, 10.2}, {35, 34, 10.4}, 6.5, 6.5, Iron, 20);
    for (int i = 0; i < 10; ++i) {
        const int running = static_cast<int>(now.work * 10);
        // Ten lamps at 3.2 steps make up the full 32. Two opposite ones are white at a time: at
        // work 0.25 `running` is 2, which lights lamp 2 and lamp 7, since (7 + 5) % 10 is 2 too.
        s.ball(turned({0, -24.6, 0}, 3.2 * i) + Vec{35, 34, 10}, 1.1,
               now.work > 0 && (running == i || running == (i + 5) % 10) ? White : RedLamp);
    }
    // The tower
    s.block({66, 10, 90, 34}, 8, {70, 13, 86, 29}, 40, Plaster);
    // Starts from the very rectangle on which the shaft ends, and the glass above does the same
    // with this one. The numbers have to change in pairs or a step shows between them.
    s.block({70, 13, 86, 29}, 40, {65, 9, 91, 33}, 45, Armour);
    s.block({65, 9, 91, 33}, 45, {66, 10, 90, 32}, 50, Glass);
    s.box({64, 8, 50}, {92, 34, 53}, House, 1);
    lampPost(s, 84, 16, 53, 12, blinks(now.work, 0.2));
    dish(b, {72, 22, 52}, 6, 14);
    // Freight
    s.box({66, 40, 8}, {78, 50, 15}, House);
    s.box({80, 40, 8}, {91, 50, 14}, Copper);
    s.box({70, 51, 8}, {82, 59, 14}, Armour);
    door(s, 37, 59, 61, 5, false);
    place(b, "fx_beacon", {84, 16, 66});
}

void repairPad(Structure& b, const Moment& now) {
    Solid& s = b.body;
    // The pad and its markings stay below height 4 on purpose: lowerFloor() moves faces that lie
    // wholly below that from the body to the ground.
    s.block({4, 4, 92, 92}, 0, {8, 8, 88, 88}, 2, Concrete);
    s.tube({48, 48, 2}, {48, 48, 2.6}, 33, 33, Iron, 32);
    s.tube({48, 48, 2.6}, {48, 48, 2.8}, 28, 28, House, 32);
    s.tube({48, 48, 2.8}, {48, 48, 3}, 24, 24, Iron, 32);
    s.box({46, 26, 3}, {50, 70, 3.1}, Lamp, 0);
    s.box({26, 46, 3}, {70, 50, 3.1}, Lamp, 0);
    s.box({40, 40, 3.1}, {56, 56, 3.3}, Steel, 0);
    const double reach = 4 * std::sin(now.work * 2 * std::numbers::pi);
    for (int i = 0; i < 3; ++i) { // arms at three corners; vehicles leave by the south
        const Vec foot =
            std::array{Vec{14, 14, 0}, Vec{82, 14, 0}, Vec{14, 80, 0}}[static_cast<std::size_t>(i)];
        // Close to length 1 for all three corners, since the middle lies about 48 from each foot.
        // The distances below can therefore be read as units along the ground.
        const Vec inwards = (Vec{48, 48, 0} - foot) * (1.0 / 48);
        s.box(foot - Vec{7, 7, 0}, foot + Vec{7, 7, 8}, Plaster, 1);
        s.tube(foot + Vec{0, 0, 8}, foot + Vec{0, 0, 13}, 4.5, 4, House, 14);
        // The elbow stays still and only the tip moves, between 20 and 28 from the foot, and
        // returns to 24 at the cycle's end.
        const Vec elbow = foot + inwards * 13 + Vec{0, 0, 24},
                  tip = foot + inwards * (24 + reach) + Vec{0, 0, 15};
        s.tube(foot + Vec{0, 0, 12}, elbow, 1.8, 1.4, Lamp, 8);
        s.ball(elbow, 2.1, Iron);
        s.tube(elbow, tip, 1.4, 0.8, Steel, 8);
        // The white spark goes from arm to arm every eighth of the cycle, in the order 0, 1, 2, 0
        // and so on. At rest all tips are Iron.
        s.ball(tip, 1.3, now.work > 0 && static_cast<int>(now.work * 8) % 3 == i ? White : Iron);
    }
    s.box({76, 74, 0}, {90, 90, 12}, Plaster, 1);
    s.box({77, 75, 12}, {89, 86, 13.4}, House);
    windows(s, 78, 90, 90, 5);
}

void researchCentre(Structure& b, const Moment&) {
    Solid& s = b.body;
    s.box({2, 4, 0}, {94, 62, 4}, Concrete, 1);
    s.box({4, 26, 4}, {92, 59, 14}, Plaster, 1);
    s.tube({30, 28, 4}, {30, 28, 20}, 24, 23, Plaster, 28);
    s.tube({30, 28, 20}, {30, 28, 22.5}, 24, 24, House, 28);
    s.dome({30, 28, 22.5}, 22.5, 17, Glass);
    for (int i = 0; i < 8; ++i) { // ribs of the dome
        // Half a circle is enough, because each rib runs up one side, over the top and down the
        // other; eight arches look like sixteen ribs.
        const double angle = std::numbers::pi * i / 8;
        for (int part = 0; part < 8; ++part) {
            const auto at = [&](int j) {
                const double up = std::numbers::pi * j / 8;
                // The ribs follow a shell 0.4 outside the dome in every direction, 22.9 against
                // 22.5 and 17.4 against 17, so they stand out from the glass.
                return Vec{30 + 22.9 * std::cos(up) * std::cos(angle),
                           28 + 22.9 * std::cos(up) * std::sin(angle), 22.5 + 17.4 * std::sin(up)};
            };
            s.tube(at(part), at(part + 1), 0.7, 0.7, White, 5);
        }
    }
    s.tube({30, 28, 39}, {30, 28, 42}, 3, 2, House, 12);
    s.tube({72, 24, 4}, {72, 24, 24}, 14, 13, Plaster, 22);
    s.tube({72, 24, 24}, {72, 24, 26}, 14, 14, House, 22);
    s.dome({72, 24, 26}, 12, 5, Steel);
    s.tube({72, 24, 30}, {72, 24, 52}, 1.4, 0.6, Steel, 8);
    // The rings shrink on the way up the mast, with radii of 6, 4.5 and 3.25.
    for (const double z : {36.0, 42.0, 47.0})
        s.tube({72, 24, z}, {72, 24, z + 1.2}, 6 - (z - 36) * 0.25, 6 - (z - 36) * 0.25, Copper, 16);
    s.ball({72, 24, 53}, 1.8, BlueLamp);
    s.box({50, 44, 14}, {90, 57, 16}, House, 1);
    vent(s, 56, 46, 16, 8);
    vent(s, 74, 46, 16, 8);
    windows(s, 8, 90, 59, 6, 4);
}

// What the four palaces share: the platform with its steps, the flag, the braziers and a glint.
// The platform's top is at 6, where the builders set their halls, and it begins at y 34, behind
// which they raise the tower from the ground.
void palaceFoot(Structure& b) {
    Solid& s = b.body;
    s.block({2, 34, 94, 94}, 0, {4, 36, 92, 93}, 6, Concrete);
    s.box({38, 92, 0}, {58, 95, 2}, Armour, 0);
    s.box({40, 90, 0}, {56, 93.4, 4}, Armour, 0);
    s.tube({62, 93, 0}, {62, 93, 24}, 0.6, 0.5, Iron, 6);
    // The flag hangs from its own origin at the top of the pole, so it can be moved as a part
    // without the pole.
    Solid flag;
    flag.quad({0, 0, 0}, {9, 0, -0.6}, {9, 0, -6}, {0, 0, -6.4}, House);
    flag.quad({0, 0, -6.4}, {9, 0, -6}, {9, -2, -5}, {0, -2, -5.4}, House);
    b.parts.push_back({"flag01", {62.6, 93, 23.6}, std::move(flag)});
    place(b, "fx_glint", {48, 19, 60});
    for (const double x : {34.0, 66.0}) { // bowls of fire beside the gate
        s.tube({x, 91, 6}, {x, 91, 11}, 1, 1, Iron, 8);
        s.tube({x, 91, 11}, {x, 91, 13}, 1.4, 2.8, Copper, 10);
        place(b, "fx_brazier", {x, 91, 13});
    }
}

void palaceV(Structure& b, const Moment& now) { // domes over arcades
    Solid& s = b.body;
    palaceFoot(b);
    s.box({6, 38, 6}, {90, 90, 22}, Plaster, 1);
    s.box({12, 42, 22}, {84, 82, 30}, Plaster, 1);
    s.box({14, 44, 30}, {82, 80, 31.5}, House, 1);
    // Openings begin every 8 from 9 to 81. Those at 41 and 49 are left out, as the gate stands
    // there. The outer two on each side are lit, the rest are glass.
    for (double x = 9; x < 88; x += 8)
        if (x < 36 || x > 52) s.box({x, 89.4, 8}, {x + 4.6, 90.4, 17}, x < 20 || x > 70 ? Lamp : Glass, 0);
    door(s, 41, 55, 90, 17, false);
    s.tube({48, 60, 31}, {48, 60, 40}, 17, 17, Plaster, 24);
    s.dome({48, 60, 40}, 17, 15, House);
    s.tube({48, 60, 54}, {48, 60, 60}, 1.6, 0.5, Lamp, 8);
    for (const Vec& at : {Vec{11, 43, 0}, Vec{85, 43, 0}, Vec{11, 85, 0}, Vec{85, 85, 0}}) {
        s.tube(at, at + Vec{0, 0, 36}, 5.5, 4.6, Plaster, 14);
        s.tube(at + Vec{0, 0, 36}, at + Vec{0, 0, 38}, 6, 6, Armour, 14);
        s.dome(at + Vec{0, 0, 38}, 5, 6, House);
    }
    s.block({36, 6, 60, 34}, 0, {39, 9, 57, 30}, 66, Plaster);
    s.box({37, 7, 66}, {59, 32, 70}, House, 1);
    s.dome({48, 19, 70}, 8, 7, Steel);
    lampPost(s, 48, 19, 76, 10, blinks(now.work, 0.2));
}

void palaceM(Structure& b, const Moment& now) { // a stepped mountain with horns
    Solid& s = b.body;
    palaceFoot(b);
    s.block({5, 37, 91, 91}, 6, {12, 42, 84, 88}, 22, Plaster);
    // Each step starts narrower than the top of the one below, which leaves a terrace round it.
    s.block({14, 43, 82, 84}, 22, {22, 48, 74, 78}, 36, House);
    s.block({24, 49, 72, 74}, 36, {32, 54, 64, 68}, 48, Plaster);
    s.box({34, 55, 48}, {62, 67, 50}, House);
    for (const double x : {10.0, 86.0}) {
        for (const double y : {42.0, 84.0}) {
            s.block({x - 6, y - 6, x + 6, y + 6}, 0, {x - 3.5, y - 3.5, x + 3.5, y + 3.5}, 30, Iron);
            s.block({x - 3.5, y - 3.5, x + 3.5, y + 3.5}, 30, {x - 0.4, y - 0.4, x + 0.4, y + 0.4}, 44,
                    House);
        }
    }
    door(s, 39, 57, 90, 17, false);
    for (const double x : {24.0, 31.0, 63.0, 70.0}) s.box({x, 87, 11}, {x + 2.4, 91, 18}, Flame, 0);
    s.block({34, 4, 62, 36}, 0, {41, 12, 55, 26}, 72, Plaster);
    // The tips lean outwards by 0.3 of the distance from the middle line at 48: the horn at 39
    // ends round 36.3 and the one at 57 round 59.7.
    for (const double x : {39.0, 57.0})
        s.block({x - 4, 14, x + 4, 24}, 40, {x - 0.8 + (x - 48) * 0.3, 18, x + 0.8 + (x - 48) * 0.3, 20}, 88,
                House);
    s.ball({48, 19, 76}, 3.2, blinks(now.work, 0.2) ? White : Flame);
    place(b, "fx_hornglow", {48, 19, 80});
}

void palaceI(Structure& b, const Moment& now) { // slender towers about a court
    Solid& s = b.body;
    palaceFoot(b);
    s.box({6, 38, 6}, {30, 90, 24}, Plaster, 1);
    s.box({66, 38, 6}, {90, 90, 24}, Plaster, 1);
    vault(s, 6, 38, 30, 90, 24, 10, House);
    vault(s, 66, 38, 90, 90, 24, 10, House);
    for (const double y : {46.0, 62.0, 78.0}) {
        // Bands over the wings' roofs, half a unit wider on each side and 0.8 higher, so that they
        // are not buried in the vaults.
        vault(s, 5.5, y, 30.5, y + 2.5, 24, 10.8, Armour);
        vault(s, 65.5, y, 90.5, y + 2.5, 24, 10.8, Armour);
    }
    s.box({30, 44, 6}, {66, 76, 16}, Plaster, 1);
    s.tube({48, 60, 16}, {48, 60, 18}, 14, 14, Copper, 24);
    s.dome({48, 60, 18}, 12, 9, Glass);
    s.box({30, 76, 6}, {66, 89, 12}, Armour, 1);
    door(s, 40, 56, 89, 13, false);
    windows(s, 9, 28, 90, 10, 6);
    windows(s, 69, 88, 90, 10, 6);
    s.tube({48, 20, 0}, {48, 20, 50}, 13, 7, Plaster, 20);
    s.tube({48, 20, 50}, {48, 20, 55}, 10, 11, House, 20);
    s.tube({48, 20, 55}, {48, 20, 62}, 9, 9, Glass, 20);
    s.tube({48, 20, 62}, {48, 20, 84}, 10, 0.6, House, 20);
    for (const double x : {33.0, 63.0}) {
        s.tube({x, 40, 0}, {x, 40, 46}, 4, 3, Plaster, 14);
        s.tube({x, 40, 46}, {x, 40, 60}, 4.6, 0.4, House, 14);
    }
    s.ball({48, 20, 85}, 1.6, blinks(now.work, 0.2) ? White : BlueLamp);
}

void palaceImperial(Structure& b, const Moment& now) { // one great ring of steel and gold
    Solid& s = b.body;
    palaceFoot(b);
    s.tube({48, 64, 6}, {48, 64, 24}, 28, 26, Steel, 30);
    s.tube({48, 64, 24}, {48, 64, 28}, 27, 27, House, 30);
    s.tube({48, 64, 28}, {48, 64, 40}, 19, 17, Steel, 26);
    s.dome({48, 64, 40}, 17, 13, Copper);
    for (const double x : {9.0, 87.0}) {
        s.block({x - 6, 40, x + 6, 90}, 6, {x - 4, 44, x + 4, 86}, 26, Steel);
        s.box({x - 4, 46, 26}, {x + 4, 84, 28}, House);
    }
    door(s, 39, 57, 91, 15, false);
    s.block({35, 5, 61, 35}, 0, {41, 12, 55, 27}, 70, Steel);
    s.tube({48, 19, 70}, {48, 19, 74}, 11, 12, Copper, 20);
    s.tube({48, 19, 74}, {48, 19, 90}, 7, 0.5, House, 16);
    s.ball({48, 19, 91}, 1.6, blinks(now.work, 0.2) ? White : Lamp);
}

// --- Walls and guns ---------------------------------------------------------------------------------------

void wallArms(Solid& s, int joints) {
    constexpr double kArms[4][4] = {{0, 11, 16, 21}, {11, 0, 21, 16}, {16, 11, 32, 21}, {11, 16, 21, 32}};
    for (int side = 0; side < 4; ++side) {
        if (!(joints >> side & 1)) continue;
        const auto& arm = kArms[side];
        s.box({arm[0], arm[1], 0}, {arm[2], arm[3], 10}, Plaster, 0);
        const bool level = side % 2 == 0; // runs west to east
        // The cap is 1.6 narrower on both long sides but keeps the arm's full length, so that the
        // caps of neighbouring cells meet without a notch.
        s.box({arm[0] + (level ? 0 : 1.6), arm[1] + (level ? 1.6 : 0), 10},
              {arm[2] - (level ? 0 : 1.6), arm[3] - (level ? 1.6 : 0), 12}, Armour, 0);
    }
}

void wall(Structure& b, const Moment& now) {
    Solid& s = b.body;
    wallArms(s, now.state);
    // 5 joins west and east, 10 north and south. A wall that runs straight on gets a slimmer post,
    // 11 wide instead of 15; ends, corners, crossings and lone posts get the thick one.
    const bool straight = now.state == 5 || now.state == 10;
    const double half = straight ? 5.5 : 7.5;
    s.box({16 - half, 16 - half, 0}, {16 + half, 16 + half, 13}, Plaster, 1);
    // Inset by 2.5 on each side whatever the post's size: a post 11 wide carries a cap of 6.
    s.box({18.5 - half, 18.5 - half, 13}, {13.5 + half, 13.5 + half, 14.5}, House, 0.5);
}

void mediumGun(Structure& b, const Moment& now) {
    wallArms(b.body, now.state);
    b.body.tube({16, 16, 0}, {16, 16, 4}, 14.5, 14, Concrete, 22);
    b.body.tube({16, 16, 4}, {16, 16, 13}, 12, 10, Plaster, 22);
    b.body.tube({16, 16, 13}, {16, 16, 14}, 10.4, 10.4, Steel, 22);
    // The gun is built round the origin and looks north, so that it can turn on its axis, while
    // the body stands round the middle of the cell at (16, 16). Its heights are real ones: it
    // begins at 14, where the body's steel ring ends.
    b.gun.tube({0, 0, 14}, {0, 0, 16}, 8.4, 8.4, Iron, 18);
    b.gun.block({-6.5, -6, 6.5, 8}, 16, {-4.6, -3, 4.6, 6.6}, 22, House);
    b.gun.box({-3, -7.4, 16.6}, {3, -4, 20.6}, Armour);
    for (const double x : {-1.7, 1.7}) {
        b.gun.tube({x, -6, 18.6}, {x, -19, 19.4}, 1.1, 0.95, Steel, 8);
        b.gun.tube({x, -17.4, 19.3}, {x, -19.6, 19.4}, 1.6, 1.6, Iron, 8);
    }
}

void largeGun(Structure& b, const Moment& now) {
    wallArms(b.body, now.state);
    b.body.block({1.5, 1.5, 30.5, 30.5}, 0, {3, 3, 29, 29}, 5, Concrete);
    b.body.block({4, 4, 28, 28}, 5, {6, 6, 26, 26}, 16, Plaster);
    b.body.tube({16, 16, 16}, {16, 16, 17}, 9.4, 9.4, Steel, 20);
    b.gun.tube({0, 0, 17}, {0, 0, 20}, 7.4, 7, Iron, 18);
    b.gun.box({-3, -3, 19}, {3, 5, 27}, Armour);
    for (const double x : {-6.2, 6.2}) { // a box of rockets on either side
        // The outline is given as y and z, so the box's mouth is at -9 to -8 in the north and
        // leans back slightly.
        b.gun.slab({{-9, 20}, {-8, 28}, {7, 26}, {7, 19}}, x - 3.4, x + 3.4, House);
        for (const double z : {22.0, 25.6}) {
            // The tube starts just behind the sloping front and ends before it, so the dark mouth
            // shows at both heights.
            b.gun.tube({x, -8.2, z}, {x, -9.3, z}, 1.7, 1.7, Black, 10);
            b.gun.tube({x, -9, z}, {x, -11, z + 0.2}, 1.1, 0.2, White, 8);
        }
    }
}

void concrete(Structure& b, const Moment&) {
    // Sixteen slabs, 16 apart and 15 wide, cover two cells each way and leave a joint of 1 between
    // them.
    for (const double x : {0.0, 16.0, 32.0, 48.0})
        for (const double y : {0.0, 16.0, 32.0, 48.0})
            b.body.box({x + 0.5, y + 0.5, 0}, {x + 15.5, y + 15.5, 1.5}, Concrete, 0.6);
}

// Ties the name of a building's art to the function that builds it. A builder only adds to the
// Structure it is given and expects it to be empty.
struct StructureRow {
    std::string_view art;
    void (*build)(Structure&, const Moment&);
};
// Searched by name, so the order does not matter, but the text has to match the row's art exactly.
// A building without an entry still gets a plain block from structureInParts().
constexpr StructureRow kStructures[] = {
    {"CONCRETE", concrete},
    {"CONSTRUCTION_YARD", constructionYard},
    {"WIND_TRAP", windTrap},
    {"REFINERY", refinery},
    {"SILO", silo},
    {"BARRACKS_V", barracksV},
    {"BARRACKS_M", barracksM},
    {"BARRACKS_I", barracksI},
    {"LIGHT_FACTORY", lightFactory},
    {"HEAVY_FACTORY", heavyFactory},
    {"HIGH_TECH_FACTORY", highTechFactory},
    {"OUTPOST", outpost},
    {"STAR_PORT", starPort},
    {"REPAIR_PAD", repairPad},
    {"RESEARCH_CENTRE", researchCentre},
    {"PALACE_V", palaceV},
    {"PALACE_M", palaceM},
    {"PALACE_I", palaceI},
    {"PALACE_IMPERIAL", palaceImperial},
    {"MEDIUM_GUN_TURRET", mediumGun},
    {"LARGE_GUN_TURRET", largeGun},
    {"WALL", wall},
};

// Westmost and last column and row of the cells that nobody drives through.
std::array<int, 4> solidCells(const BuildingRow& row) {
    // Starts inside out, so that the first solid cell sets all four values. If no bit is set it
    // stays that way, with the first cell beyond the last, so callers need a row with at least one
    // solid cell.
    std::array<int, 4> cells{3, 3, 0, 0};
    for (int i = 0; i < 16; ++i) {
        if (!(row.solid >> i & 1)) continue;
        // Bit i is column i % 4 and row i / 4. With bits 0, 1, 4 and 5 set the result is 0, 0, 1,
        // 1. It is a bounding rectangle, so gaps within it count as covered.
        cells = {std::min(cells[0], i % 4), std::min(cells[1], i / 4), std::max(cells[2], i % 4),
                 std::max(cells[3], i / 4)};
    }
    return cells;
}

// By night the game lights red lamps over the pictures of some buildings, at fixed shares of their solid
// cells. Here each has a mast that carries it.
void addMasts(Solid& body, const BuildingRow& row) {
    // `x` and `y` are shares of the width and depth of the solid cells. A group may have several
    // entries, and each gives a mast.
    struct Mast {
        std::string_view group;
        double x, y, height; // as it shows
        double forward = 0;  // it stands on a corner of the house, not behind it
    };
    constexpr Mast kMasts[] = {{"CONSTRUCTION_YARD", 0.82, 0.25, 36}, {"REFINERY", 0.88, 0.2, 34},
                               {"LIGHT_FACTORY", 0.85, 0.22, 34},     {"HEAVY_FACTORY", 0.85, 0.22, 34},
                               {"HIGH_TECH_FACTORY", 0.85, 0.22, 34}, {"PALACE", 0.12, 0.2, 40, 24},
                               {"PALACE", 0.88, 0.2, 40, 24}};
    const std::array<int, 4> cells = solidCells(row);
    for (const Mast& mast : kMasts) {
        if (mast.group != row.group) continue;
        // The last cell is counted in, hence the 1. If the solid cells span columns 0 to 2, a
        // share of 0.82 gives 32 * 0.82 * 3, about 78.7.
        const double x = 32 * (cells[0] + mast.x * (cells[2] - cells[0] + 1)),
                     y = 32 * (cells[1] + mast.y * (cells[3] - cells[1] + 1)) + mast.forward;
        // Heights are given as they show in the picture, so dividing by the view's tallness turns
        // them into heights of the shape. A mast moved forward is raised by the same amount first,
        // which makes up for standing lower in the picture. The lamp stays unlit, since the game
        // lights it.
        lampPost(body, x, y, 0, (mast.height + mast.forward) / View{}.tallness, false);
    }
}

// What a vehicle stands on while it is repaired lies under it.
void lowerFloor(Structure& pad) {
    // Every corner has to be below 4. The sides of a pillar that reach up to 8 therefore stay in
    // the body, while the pad's thin discs go.
    const auto isFloor = [](const Face& face) {
        return std::ranges::all_of(face.corners, [](const Vec& corner) { return corner.z < 4; });
    };
    // Copying has to come before erasing, and both use the same test, so each face ends up in
    // exactly one of the two shapes. It must also happen before shading, which cuts faces up.
    std::ranges::copy_if(pad.body.faces, std::back_inserter(pad.ground.faces), isFloor);
    std::erase_if(pad.body.faces, isFloor);
}

} // namespace

// Gives the raw building: parts still separate, no masts or floor, and nothing shaded. Use it
// where parts are to be moved one by one, and structure() for the finished shape.
Structure structureInParts(const BuildingRow& row, int state, double work) {
    Structure result;
    const auto found = std::ranges::find(kStructures, row.art, &StructureRow::art);
    if (found != std::end(kStructures)) {
        found->build(result, {state, work});
    } else {
        const std::array<int, 4> cells = solidCells(row);
        // A plain block with a coloured roof for art that has no builder, kept 3 inside the solid
        // cells to the west, east and south and 5 to the north.
        result.body.box({32.0 * cells[0] + 3, 32.0 * cells[1] + 5, 0},
                        {32.0 * cells[2] + 29, 32.0 * cells[3] + 29, 16}, Plaster, 1);
        result.body.box({32.0 * cells[0] + 6, 32.0 * cells[1] + 8, 16},
                        {32.0 * cells[2] + 26, 32.0 * cells[3] + 26, 18}, Finish::House, 1);
    }
    return result;
}

Structure structure(const BuildingRow& row, int state, double work) {
    Structure result = structureInParts(row, state, work);
    // Parts are copied into the body before shading, so they cast and receive shade like the rest.
    // They also stay in the list, which still tells where the effects begin; parts without a shape
    // add nothing here.
    for (const Part& part : result.parts) result.body.add(part.shape, part.at);
    addMasts(result.body, row);
    // Concrete and rows with sixteen or more states, such as walls with their joints, get no floor
    // of their own.
    if (row.group != "CONCRETE" && row.states < 16) {
        const std::array<int, 4> cells = solidCells(row);
        const bool tower = row.group == "PALACE"; // its highest row holds the tower alone
        // `tower` counts as 1 here, so a palace's floor starts one row further south: with a first
        // row of 0 it begins at y 33 instead of 1.
        result.ground.box({32.0 * cells[0] + 0.5, 32.0 * (cells[1] + tower) + 1, 0},
                          {32.0 * cells[2] + 31.5, 32.0 * cells[3] + 31.5, 0.6}, Concrete, 0);
        if (row.group == "REPAIR_PAD") lowerFloor(result);
        // The floor takes the body as something that stands in the way, so it darkens beneath and
        // beside the building. The body must be complete by now, masts included.
        result.ground.shade(&result.body);
    }
    result.body.shade(&result.gun);
    // Shaded without the body around it, so its shading depends on the gun's own shape alone.
    result.gun.shade();
    return result;
}

int stateOfPicture(const BuildingRow& row, int picture) {
    // The joints of a wall's sixteen pictures, as the game numbers them.
    constexpr int kWallJoints[16] = {0, 4, 1, 2, 8, 10, 5, 7, 14, 11, 13, 6, 3, 9, 15, 12};
    // For walls the picture is used as an index without a check and must lie between 0 and 15.
    // Each set of joints occurs once in the table: picture 6 gives 5, a wall from west to east,
    // and picture 14 gives 15, joined on all sides. Other buildings use the picture's number as
    // their state.
    return row.states == 16 ? kWallJoints[picture] : picture;
}

// Poles and rails round the edge of the solid cells, without anything inside. A palace is fenced
// from its second row on, like its floor. The result is not shaded here.
Solid scaffold(const BuildingRow& row, double height) {
    const std::array<int, 4> cells = solidCells(row);
    const bool tower = row.group == "PALACE";
    const double west = 32.0 * cells[0] + 2, north = 32.0 * (cells[1] + tower) + 4,
                 east = 32.0 * cells[2] + 30, south = 32.0 * cells[3] + 30;
    Solid result;
    const auto pole = [&](double x, double y) {
        result.tube({x, y, 0}, {x, y, height + 4}, 0.7, 0.7, Copper, 5);
    };
    // Poles stand about 18 apart. A width of 92 gives 5 gaps of 18.4 and so 6 poles; one cell, 28
    // wide, would give a single gap, but at least 2 are kept.
    const int columns = std::max(2, static_cast<int>((east - west) / 18)),
              rows = std::max(2, static_cast<int>((south - north) / 18));
    for (int i = 0; i <= columns; ++i) {
        pole(west + (east - west) * i / columns, north);
        pole(west + (east - west) * i / columns, south);
    }
    // Leaves out both ends, as the corner poles already stand in the northern and southern rows.
    for (int i = 1; i < rows; ++i) {
        pole(west, north + (south - north) * i / rows);
        pole(east, north + (south - north) * i / rows);
    }
    // Rails go round at 8, 19, 30 and so on, up to 3 above `height`. For a height of 20 that makes
    // two; below 5 there are none.
    for (double z = 8; z <= height + 3; z += 11) {
        result.box({west, north - 0.6, z}, {east, north + 0.6, z + 1.2}, Cloth, 0);
        result.box({west, south - 0.6, z}, {east, south + 0.6, z + 1.2}, Cloth, 0);
        result.box({west - 0.6, north, z}, {west + 0.6, south, z + 1.2}, Cloth, 0);
        result.box({east - 0.6, north, z}, {east + 0.6, south, z + 1.2}, Cloth, 0);
    }
    // Marks every pole and rail to stay whole where the building is cut off, so the scaffold can
    // surround one that is only partly drawn.
    for (Face& face : result.faces) face.standsAlone = true;
    return result;
}

} // namespace sampledata
