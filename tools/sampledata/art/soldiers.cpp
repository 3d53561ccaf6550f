/*
 * Builds a person from tubes, balls and domes: the key picks a kit, the step a stance, and
 * figure() hangs body and weapon on the stance's points. Steps from 22 on go to fate(), which
 * builds an upright figure and then tilts, moves or flattens its finished faces. The ground is z =
 * 0 and the front is towards negative y, so weapons and flashes point that way. stanceOf() and
 * figure() both read the step, so a change to its ranges concerns both.
 */
#include "sampledata/art/soldiers.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace sampledata {

namespace {

using enum Finish;

enum class Arms { None, Rifle, HeavyGun, Launcher, Grenade };
// The chest's finish also covers the arms. THUMPER has no pack because figure() gives that key a
// staff in its place.
struct KitRow {
    std::string_view key;
    Arms arms;
    Finish helmet, chest, legs;
    bool pack, cloak;
};
// The first row also serves keys that are not listed.
constexpr KitRow kKits[] = {
    {"LIGHT_INF", Arms::Rifle, Armour, House, Cloth, false, false},
    {"TROOPER", Arms::Launcher, House, House, Iron, true, false},
    {"ENGINEER", Arms::None, Lamp, House, Cloth, true, false},
    {"THUMPER", Arms::None, Copper, House, Cloth, false, false},
    {"GRENADIER", Arms::Grenade, Iron, House, Iron, true, false},
    {"KHEMRATIS", Arms::HeavyGun, House, Iron, House, true, false},
    {"DALVIS", Arms::Rifle, House, House, Cloth, false, true},
    {"SABOTEUR", Arms::None, Black, Black, Black, true, false},
};

// The defaults are someone who stands; step 0 uses them as they are and fate() starts from them.
struct Stance {
    Vec hip{0, 0, 6.4}, neck{0, -0.2, 11.4};
    Vec feet[2] = {{-1.7, 0, 0.4}, {1.7, 0, 0.4}};
    double aim = 9.6; // height of the weapon
    bool lies = false;
    bool fires = false;
    double kick = 0;
};

// Steps 1 to 6 walk, 7 to 11 fire upright, 12 kneels and 13 to 21 lie down; of these, 14 to 16
// crawl and 17 to 21 fire.
Stance stanceOf(int step) {
    Stance s;
    const bool crawls = step >= 14 && step <= 16, walks = step >= 1 && step <= 6;
    if (walks) {
        for (int leg = 0; leg < 2; ++leg) {
            // Six steps make a full stride, with the legs half a stride apart. A foot is lifted
            // while it swings forward: at step 3 the first leg's phase is pi, so y is 0 and z is
            // 0.4 + 1.6 = 2, while the other foot is on the ground.
            const double phase = std::numbers::pi * (step / 3.0 + leg);
            s.feet[leg].y = 3.3 * std::sin(phase);
            s.feet[leg].z = 0.4 + 1.6 * std::max(0.0, std::cos(phase + std::numbers::pi));
        }
        // Highest at steps 3 and 6, when the legs pass each other. The neck is set afterwards so
        // that it rises too.
        s.hip.z += step % 3 == 0 ? 0.5 : 0;
        s.neck = s.hip + Vec{0, -0.9, 5};
    }
    if (step == 12) {
        s.hip.z = 4.2;
        s.neck = {0, -0.4, 9};
        s.feet[0].y = -2.4;
        s.feet[1].y = 3;
        s.aim = 8;
    }
    if (step >= 13 && step <= 21) {
        s.lies = true;
        s.hip = {0, 1.4, 1.9};
        s.neck = {0, -3.6, 2.7};
        // An offset of 3.1, nearly half a round, makes the legs crawl against each other.
        for (int leg = 0; leg < 2; ++leg)
            s.feet[leg] = {leg ? 2.0 : -2.0, 7.5 - (crawls ? 1.8 * std::sin(step * 2.1 + 3.1 * leg) : 0),
                           0.9};
        s.aim = 2.4;
    }
    s.fires = (step >= 7 && step <= 11) || (step >= 17 && step <= 21);
    if (s.fires) {
        // Moves the grip back at odd steps, and the weapon and hands with it.
        s.kick = step % 2 ? 0.8 : 0;
        if (!s.lies) s.aim = 11;
        if (!s.lies) s.feet[0].y = -1.8;
        if (!s.lies) s.feet[1].y = 1.8;
    }
    return s;
}

void figure(Solid& body, const KitRow& kit, const Stance& s, int step) {
    for (const Vec& foot : s.feet) {
        // The knee is half way, pushed outwards and, when upright, forwards.
        const Vec knee = (s.hip + foot) * 0.5 + Vec{foot.x * 0.3, s.lies ? 0 : -0.9, s.lies ? 0.3 : 0.2};
        body.tube(s.hip + Vec{foot.x * 0.4, 0, 0}, knee, 1.35, 1.15, kit.legs, 7);
        body.tube(knee, foot, 1.15, 0.95, kit.legs, 7);
        body.ball(foot + Vec{0, -0.4, 0}, 1.1, Iron);
    }
    body.tube(s.hip, s.neck, 2.1, 2.7, kit.chest, 10);
    const Vec spine = s.neck - s.hip, head = s.neck + (s.lies ? Vec{0, -2.2, 0.7} : Vec{0, -0.3, 1.9});
    body.ball(head, 1.75, Skin);
    body.dome(head + Vec{0, 0.1, 0.2}, 2.1, 2, kit.helmet);
    if (kit.cloak)
        body.tube(s.neck + Vec{0, 0.8, 0.4}, s.hip + Vec{0, s.lies ? 4.0 : 1.5, s.lies ? 0 : -3.6}, 2.5, 3.6,
                  Cloth, 9);

    // The way to the back: behind someone upright, upwards on someone lying face down.
    const Vec back = s.lies ? Vec{0, 0, 2.2} : Vec{0, 2.8, 0};
    if (kit.key == "THUMPER") { // the staff that calls the worm
        const Vec foot = s.neck - spine * 0.9 + back;
        body.tube(foot, foot + spine * 1.9, 1, 1, Steel, 8);
        body.tube(foot + spine * 1.5, foot + spine * 1.9, 1.9, 1.9, House, 8);
    } else if (kit.pack) {
        body.tube(s.hip + spine * 0.35 + back, s.neck - spine * 0.05 + back, 1.7, 1.7,
                  kit.key == "ENGINEER" ? Copper : Cloth, 8);
    }

    // The weapon lies to the right, both hands on it.
    const Vec grip{1.9, s.neck.y - 1.6 + s.kick, s.aim};
    // The right hand. The cases below may move it, so the arms are drawn after them.
    Vec reach = grip + Vec{-0.8, -3, 0};
    // How far in front of the grip the flash starts; 0 means that there is none.
    double muzzle = 0;
    switch (kit.arms) {
    case Arms::Rifle:
        body.tube(grip + Vec{0, 2, -0.3}, grip + Vec{-0.3, -6.5, 0.2}, 0.75, 0.55, Iron, 6);
        muzzle = 7.6;
        break;
    case Arms::HeavyGun:
        body.tube(grip + Vec{0, 2.4, -0.2}, grip + Vec{-0.3, -6.5, 0.2}, 1.4, 1, Steel, 8);
        muzzle = 7.8;
        break;
    case Arms::Launcher:
        // The launcher rests on the shoulder, so its height comes from the neck and not from
        // `aim`.
        if (!s.lies) reach.z = grip.z + 0.5;
        body.tube(Vec{2.6, grip.y + 5, s.neck.z + 0.6}, Vec{2.6, grip.y - 6, s.neck.z + 1.2}, 1.35, 1.35,
                  Armour, 9);
        body.tube(Vec{2.6, grip.y - 5.6, s.neck.z + 1.2}, Vec{2.6, grip.y - 6.8, s.neck.z + 1.2}, 1.7, 1.7,
                  Iron, 9);
        muzzle = 8.2;
        break;
    case Arms::Grenade: {
        // Steps 7 to 11 give 0, 1.5, 3, -3 and -1.5, and 17 to 21 the same. A positive swing
        // brings the hand in front of the neck.
        const double swing = s.fires ? (step % 5) * 1.5 - 3 : 0;
        reach = s.neck + Vec{3.4, -swing, s.fires && !s.lies ? 3.2 : -2.6};
        body.ball(reach, 1.1, RedLamp);
        break;
    }
    case Arms::None: reach = s.neck + Vec{2.7, s.lies ? -3.5 : -0.8, s.lies ? -1.2 : -4.4}; break;
    }
    // Without a weapon the left hand mirrors the right one; otherwise it goes near the grip.
    const Vec other = kit.arms == Arms::None ? Vec{-reach.x, reach.y, reach.z}
                                             : grip + Vec{-0.6, kit.arms == Arms::Grenade ? -0.5 : 0.5, 0};
    body.tube(s.neck + Vec{2.5, 0, -0.6}, reach, 1, 0.85, kit.chest, 7);
    body.tube(s.neck + Vec{-2.5, 0, -0.6}, other, 1, 0.85, kit.chest, 7);
    // Every third step is left out so that the flash flickers: 8, 9 and 11 show it, 7 and 10 do
    // not.
    if (s.fires && muzzle > 0 && step % 3 != 1) {
        const Vec tip{kit.arms == Arms::Launcher ? 2.6 : 1.6, grip.y - muzzle,
                      kit.arms == Arms::Launcher ? s.neck.z + 1.2 : grip.z};
        body.tube(tip, tip + Vec{0, -2.8, 0}, 1.3, 0.3, Flame, 7);
    }
}

// A face's first corner decides for the whole face.
void paint(Solid& body, Finish finish, double above) {
    for (Face& face : body.faces)
        if (face.corners[0].z >= above) face.finish = finish;
}

// The steps that do not turn, `moment` from 0 to 11.
Solid fate(const KitRow& kit, int column, int moment) {
    Solid body;
    Stance stance;
    // `fall` reaches 1 at moment 4 and stays there.
    const double fall = std::min(1.0, (moment + 1) / 5.0), turn = std::numbers::pi / 2;
    // The empty solid shows nobody: column 7 throughout, columns 1 to 4 after moment 7. Columns 0,
    // 5 and 6 keep their figure.
    if (column == 7 || (column != 0 && column != 5 && column != 6 && moment > 7)) return body;
    if (column == 5) stance.neck.y = -0.2 + 1.2 * std::sin(moment * 0.6);
    if (column == 6) stance.neck.x = 1.1 * std::sin(moment * 0.6);
    if (column < 4) { // limbs give way
        stance.feet[0].y = 2.2 * fall;
        stance.feet[1].x += 1.5 * fall;
        stance.aim = 9.6 - 4 * fall;
    }
    figure(body, kit, stance, 0);
    switch (column) {
    // A negative angle tips the head towards positive y, onto the back; a positive one tips it
    // onto the face.
    case 0: body.tilt(-turn * fall * 0.96); break;
    case 1:
        // Thrown backwards in an arc that is down again when `fall` reaches 1.
        body.tilt(-turn * fall * 1.1, {0, 0, 4});
        for (Face& face : body.faces)
            for (Vec& corner : face.corners)
                corner = corner + Vec{0, 9 * fall, 7 * std::sin(fall * std::numbers::pi)};
        break;
    case 2:
        // Painted before the flames are added, so that they keep their finish. They also come
        // after the tilt and so stay upright.
        if (moment > 4) paint(body, Black, -99);
        body.tilt(turn * std::clamp((moment - 3) / 3.0, 0.0, 0.96));
        for (int i = 0; moment < 7 && i < 5; ++i) {
            const double x = 2.6 * std::sin(i * 2.4 + moment), y = 2.6 * std::cos(i * 2.4 + moment);
            body.tube({x, y - (moment > 3 ? 4 : 0), 3},
                      {x * 0.6, y - (moment > 3 ? 4 : 0), 9.0 + i % 3 * 2 - moment}, 1.8, 0.2,
                      i % 2 ? Flame : Lamp, 6);
        }
        break;
    case 3:
        // Tumbles 72 degrees a moment, in an arc that ends at moment 7, the last one with a body.
        body.tilt(turn * 0.8 * moment, {0, 0, 7});
        for (Face& face : body.faces)
            for (Vec& corner : face.corners)
                corner =
                    corner + Vec{4 * fall, 0, 12 * std::sin(std::min(moment / 7.0, 1.0) * std::numbers::pi)};
        break;
    case 4:
        body.tilt(-turn * 0.96);
        for (Face& face : body.faces)
            for (Vec& corner : face.corners) corner.z *= 0.25;
        break;
    default: break;
    }
    // Starting at 0 means that a body in the air is not pulled down; one that the tilt pushed
    // under the ground is lifted onto it.
    double lowest = 0;
    for (const Face& face : body.faces)
        for (const Vec& corner : face.corners) lowest = std::min(lowest, corner.z);
    for (Face& face : body.faces)
        for (Vec& corner : face.corners) corner.z -= lowest;
    return body;
}

} // namespace

Solid soldier(std::string_view key, int step, int column) {
    const auto found = std::ranges::find(kKits, key, &KitRow::key);
    const KitRow& kit = found == std::end(kKits) ? kKits[0] : *found;
    Solid body;
    if (step >= 22) {
        body = fate(kit, column, step - 22);
    } else {
        figure(body, kit, stanceOf(step), step);
    }
    body.scale(1.08); // larger than life, or nobody would see them
    return body;
}

} // namespace sampledata
