// A desert mouse: a plump body, big ears, long hind legs and a long tail with a dark tuft. It is built with
// its nose along x; side -1 is its left.
#include "render/wildlife/critters.h"

namespace vyr::render {

using namespace wild;

namespace {

using M = Wildlife::Mouse;

constexpr V3 kFur{0.64f, 0.53f, 0.40f}, kDark{0.43f, 0.34f, 0.25f}, kBelly{0.98f, 0.96f, 0.92f},
    kPale{0.91f, 0.85f, 0.74f}, kPink{0.84f, 0.57f, 0.53f}, kEye{0.035f, 0.028f, 0.024f},
    kInnerEar{0.88f, 0.64f, 0.56f}, kEarBack{0.58f, 0.47f, 0.37f}, kTail{0.72f, 0.61f, 0.46f},
    kTuft{0.13f, 0.10f, 0.09f}, kTailTip{0.98f, 0.97f, 0.94f}, kWhisker{0.84f, 0.78f, 0.66f};

// The constructor works out where the body and the head sit, and the part methods read those
// results without changing them, so a part relies on the constructor and not on the other parts.
// Points fixed to the body go through onBody and points fixed to the head through onHead; the feet
// and the tail's floor add sunk_ themselves.
class MouseBody {
public:
    MouseBody(const Wildlife::Critter& critter, WildMesh& mesh, float detail)
        : c(critter), a(critter.anim), b(mesh, detail) {
        // Sinking shifts the mouse along a slanted line in proportion to sink. At sink 0.5 the
        // shift is (-0.85, -2.45) while Emerging and (1.5, -4) in other states.
        if (c.sink > 0)
            sunk_ = V3{c.state == Wildlife::Emerging ? -1.7f : 3.0f,
                       c.state == Wildlife::Emerging ? -4.9f : -8.0f, 0} *
                    c.sink;
        offset_ = V3{a[M::BodyX], a[M::BodyY], 0} + sunk_;
        // A Squash of 1 leaves the body 0.87 as long and 1.085 as thick. As 0.87 * 1.085 * 1.085
        // is about 1.02, its volume hardly changes.
        length_ = 1 - 0.13f * a[M::Squash];
        girth_ = 1 + 0.085f * a[M::Squash];
        // The order matters: onBody reads offset_, and onHead reads neck_. Taking neck_ away again
        // leaves the head's axes as pure directions.
        neck_ = onBody({2.5f * length_, 0.1f, 0});
        headX_ = onHead({1, 0, 0}) - neck_;
        headY_ = onHead({0, 1, 0}) - neck_;
        headZ_ = onHead({0, 0, 1}) - neck_;
        digging_ = c.state == Wildlife::Hiding;
    }

    void build(float detail) {
        trunk();
        head();
        // A gloss of 0.95 is above the 0.3 from which WildRaster::fill works out the highlight for
        // each sample, so the small glint does not depend on where the vertices lie.
        for (const float side : {-1.0f, 1.0f})
            b.ball(onHead({0.4f, 0.27f, 0.63f * side}), headX_ * 0.25f, headZ_ * 0.2f, headY_ * 0.25f,
                   b.count(8, 4), b.count(12, 6), {kEye, 0.95f});
        for (const float side : {-1.0f, 1.0f}) ear(side);
        for (const float side : {-1.0f, 1.0f}) hindLeg(side);
        for (const float side : {-1.0f, 1.0f}) frontLeg(side);
        tail();
        if (detail > 0.85f)
            for (const float side : {-1.0f, 1.0f})
                for (const float i : {0.0f, 1.0f, 2.0f}) whisker(side, i);
        // These two come after the last part because they work on what has been built; place then
        // takes the mouse out of its own frame, the one the parts are laid out in.
        b.shadeNearGround(1.1f, 0.4f, c.z);
        b.place(c.heading, 0, 0, Wildlife::scale(c), c.z);
    }

private:
    V3 onBody(V3 p) const { return offset_ + pitched(p, a[M::BodyPitch]); }
    // The head turns and nods on its own.
    V3 turnedHead(V3 p) const { return turned(pitched(p, a[M::HeadPitch]), a[M::HeadYaw]); }
    // The neck moves with the body, but BodyPitch does not turn the head itself: a tilted body
    // keeps a level head unless HeadPitch says otherwise.
    V3 onHead(V3 p) const { return neck_ + turnedHead(p); }

    void trunk() {
        Node nodes[] = {{{-1.0f, 0.04f, 0}, 0.30f, 0.30f, 0.28f}, {{-0.58f, 0.12f, 0}, 1.00f, 0.98f, 0.86f},
                        {{0.18f, 0.20f, 0}, 1.26f, 1.20f, 1.02f}, {{0.98f, 0.14f, 0}, 1.17f, 1.08f, 0.95f},
                        {{1.68f, 0.04f, 0}, 0.98f, 0.90f, 0.84f}, {{2.20f, 0.00f, 0}, 0.78f, 0.72f, 0.68f},
                        {{2.60f, 0.00f, 0}, 0.50f, 0.48f, 0.46f}};
        // Length stretches the spacing of the rings and girth their radii, so a squash moves the
        // two in opposite directions.
        for (Node& n : nodes)
            n = {onBody({n.pos.x * length_, n.pos.y, 0}), n.halfWidth * girth_, n.halfTop * girth_,
                 n.halfBottom * girth_};
        const std::uint32_t key = noiseKey(c.seed);
        // t runs from rump to neck, and up and s tell where on the ring a point lies. The noise
        // uses these and the seed rather than positions in space, so the pattern stays put on the
        // fur while the body moves.
        const auto coat = [key](float t, float up, float s) -> Paint {
            const float waver = valueNoise(9 * t, 2 * s, key);
            const float speckle = valueNoise(17 * t + 4.1f * s, 6 * up + 2.3f * s, key + 0x52E2C3ABu);
            const float edge = 0.1f + 0.2f * ramp(0.5f, 0.95f, t) + 0.05f * waver;
            // With waver 0 the rear half has its edge at 0.1: the belly is fully pale at up 0 and
            // gone at 0.23. Near the neck the edge climbs to 0.3, so the pale part reaches higher.
            const float belly = ramp(edge + 0.13f, edge - 0.1f, up);
            const float stripe = ramp(0.72f, 1, up) * (0.7f - 0.35f * ramp(0.7f, 1, t));
            const V3 fur = mix(mix(kFur, kDark, stripe) * (1 + 0.1f * speckle), kBelly, belly);
            const float haunch = 0.75f * (1 - belly) * bump((t - 0.12f) / 0.22f) * ramp(0.85f, 0.3f, up) *
                                 ramp(0.1f, 0.5f, std::abs(s));
            return {mix(fur, kBelly, haunch), 0.08f};
        };
        b.tube(nodes, b.count(18, 7), b.count(18, 7), pitched({0, 1, 0}, a[M::BodyPitch]), coat);
    }

    void head() {
        Node nodes[] = {{{-0.72f, 0.04f, 0}, 0.30f, 0.30f, 0.30f}, {{-0.26f, 0.13f, 0}, 0.81f, 0.77f, 0.65f},
                        {{0.30f, 0.11f, 0}, 0.81f, 0.71f, 0.60f},  {{0.80f, 0.00f, 0}, 0.57f, 0.49f, 0.45f},
                        {{1.12f, -0.09f, 0}, 0.35f, 0.31f, 0.28f}, {{1.30f, -0.13f, 0}, 0.16f, 0.15f, 0.14f}};
        for (Node& n : nodes) n.pos = onHead(n.pos);
        const auto face = [](float t, float up, float s) -> Paint {
            const float snout = ramp(0.55f, 0.9f, t);
            const V3 crown = mix(kFur, kDark, 0.5f * ramp(0.55f, 1, up));
            const V3 chin = mix(crown, kBelly, ramp(0.22f + 0.25f * snout, -0.12f + 0.25f * snout, up));
            // An ellipse round the eye, centred at t 0.47 and up 0.38. The ring fades out where
            // this reaches 1, which is about 0.18 away along t or 0.45 away in up.
            const float eye = 30 * (t - 0.47f) * (t - 0.47f) + 5 * (up - 0.38f) * (up - 0.38f);
            const V3 ringed = mix(chin, kPale, 0.75f * ramp(1, 0.3f, eye) * ramp(0.3f, 0.6f, std::abs(s)));
            // The nose tip gets enough gloss for a highlight per sample, while 0.08 on the fur
            // stays below the 0.1 at which WildRaster::shade adds one.
            return {mix(ringed, kPink, ramp(0.9f, 0.97f, t)), t > 0.93f ? 0.35f : 0.08f};
        };
        b.tube(nodes, b.count(15, 6), b.count(16, 7), headY_, face);
    }

    void ear(float side) {
        // tip is the angle by which the ear is laid back: at 0 it stands up, and towards a quarter
        // turn it points to the tail. An alert ear leans out less and turns its opening from 0.75
        // to 0.15 radians off straight ahead.
        const float tip = a[side < 0 ? M::LeftEar : M::RightEar], alert = a[M::AlertEars];
        const float lean = side * std::sin(0.42f - 0.2f * alert + 0.25f * clamp01(tip - 0.6f));
        const V3 along = turnedHead(unit({-0.92f * std::sin(tip), std::cos(tip), lean * std::cos(tip)}));
        const float turn = 0.75f - 0.6f * alert;
        const V3 ahead = turnedHead(unit({std::cos(turn), 0.15f, side * std::sin(turn)}));
        // Removing the part of ahead that runs along the ear leaves front at right angles to it,
        // so the sheet is not skewed however the ear is laid.
        const V3 front = unit(ahead - along * dot(along, ahead)), across = cross(along, front);
        const V3 root = onHead({-0.34f, 0.52f, 0.44f * side});

        // The lowest bit makes the number of columns odd, so one column lies at x = 0, where the
        // hollow is deepest. Three columns, for example, lie at -1, 0 and 1.
        const int rows = b.count(11, 4), columns = b.count(9, 3) | 1;
        const auto up = [&](int i) { return static_cast<float>(i) / static_cast<float>(rows - 1); };
        const auto out = [&](int j) {
            return 2 * static_cast<float>(j) / static_cast<float>(columns - 1) - 1;
        };
        V3* point = b.sheet(rows, columns).data();
        for (int i = 0; i < rows; ++i) {
            const float v = up(i);
            // The sine's angle runs from 0.1 to 0.985 of a half turn, which makes the ear widest a
            // little below its middle and almost pointed at the tip. The ramp narrows the root
            // further.
            const float half = 0.62f * std::pow(std::max(0.0f, std::sin(kPi * (0.885f * v + 0.1f))), 0.62f) *
                               (0.5f + 0.5f * ramp(0, 0.3f, v));
            for (int j = 0; j < columns; ++j) {
                // At the widest row the middle is pushed back by 0.4 and the rims by nothing,
                // which makes the cup; the v * v term bends the tip back by 0.22.
                const float x = out(j), hollow = (1 - x * x) * half * 0.4f / 0.62f + 0.22f * v * v;
                *point++ = root + along * (1.95f * v) + across * (half * x) - front * hollow;
            }
        }
        b.faceSheet(front);
        // The one sheet is laid down twice, 0.035 to either side, which gives the ear some
        // thickness and different colours inside and behind.
        b.layer(0.035f, true, [&](int i, int j) -> Paint {
            const float rim = std::max(ramp(0.82f, 1, up(i)), ramp(0.5f, 1, std::abs(out(j))));
            return {mix(kInnerEar, kEarBack, rim) * (0.82f + 0.18f * ramp(0, 0.35f, up(i))), 0.1f};
        });
        b.layer(-0.035f, false, [&](int i, int) -> Paint {
            return {mix(kEarBack, kDark, 0.3f * ramp(0.6f, 1, up(i))), 0.08f};
        });
    }

    void hindLeg(float side) {
        const V3 hip = onBody({0.1f * length_, -0.28f, 0}) + V3{0, 0, 0.8f * side};
        // The foot is posed apart from the body's pitch and bob, so it can stay planted while the
        // body moves over it.
        V3 toes = V3{a[M::FootX], a[M::FootY], 0.66f * side} + sunk_;
        float angle = a[M::FootAngle];
        // With scrape at 1 the toes move by (-1.7, 0.6) and the foot tilts to 0.9; at -1 they move
        // by (-0.1, 0.25) and it tilts to 0.1. The half cycle between the sides puts the two feet
        // at opposite ends.
        if (digging_ && c.sink > 0.05f) { // the feet scrape in turn
            const float scrape = std::sin(kTurn * (a[M::FootDig] + (side > 0 ? 0.5f : 0)));
            toes += {-0.9f - 0.8f * scrape, 0.25f + 0.35f * std::max(scrape, 0.0f), 0};
            angle = 0.5f + 0.4f * scrape;
        }
        const float c1 = std::cos(angle), s1 = std::sin(angle);
        // At angle 0 the heel lies 1.42 straight behind the toes, and a positive angle lifts it.
        // back lengthens the drawn foot a little past both ends.
        const V3 heel{-1.42f * c1, 1.42f * s1, 0}, back{-0.06f * c1, 0.06f * s1, 0};
        V3 ankle = toes + heel;
        // The last argument is the side to which the knee bends: forward, up and outwards. The
        // toes are then taken from the ankle again, so the foot keeps its length wherever joint
        // leaves the ankle.
        const V3 knee = Builder::joint(hip, ankle, 1.12f, 1.5f, {1, 0.55f, 0.35f * side});
        toes = ankle - heel;

        const Node thigh[] = {{hip, 0.50f, 0.62f, 0.62f},
                              {mix(hip, knee, 0.55f), 0.40f, 0.50f, 0.46f},
                              {knee, 0.22f, 0.25f, 0.25f}};
        // The tube's up vector points sideways here, so a low up is the inner side of the thigh,
        // which gets the belly's colour.
        b.tube(thigh, b.count(6, 3), b.count(9, 5), {0, 0, side}, [](float t, float up, float) -> Paint {
            return {mix(mix(kBelly, kPale, 0.4f), mix(kFur, kPale, 0.35f * t), ramp(-0.35f, 0.3f, up)),
                    0.08f};
        });
        const Node shin[] = {{knee, 0.2f, 0.22f, 0.22f}, {ankle, 0.12f, 0.13f, 0.13f}};
        b.tube(shin, b.count(4, 2), b.count(7, 4), {0, 0, side},
               [](float, float, float) -> Paint { return {kPale, 0.08f}; });
        const Node foot[] = {{ankle + back, 0.12f, 0.10f, 0.10f},
                             {mix(ankle, toes, 0.4f), 0.15f, 0.085f, 0.07f},
                             {mix(ankle, toes, 0.85f), 0.21f, 0.075f, 0.06f},
                             {toes - back, 0.10f, 0.04f, 0.04f}};
        b.tube(foot, b.count(6, 3), b.count(7, 4), {s1, c1, 0}, [](float t, float, float) -> Paint {
            return {mix(kPale, kPink, 0.35f * ramp(0.6f, 1, t)), 0.1f};
        });
    }

    void frontLeg(float side) {
        const V3 shoulder = onBody({2.02f * length_, -0.52f, 0}) + V3{0, 0, 0.46f * side};
        const V3 resting = onBody({2.02f * length_ + 0.5f, -0.94f, 0});
        // The paw reaches 1.9 below the neck but stops 0.08 above the sunken ground level. Its z
        // is set after the mix, as both ends have 0 there.
        const V3 ground{neck_.x + 0.55f, std::max(neck_.y - 1.9f, sunk_.y + 0.08f), 0};
        const float reach = a[M::PawReach];
        V3 paw = mix(resting, ground, reach);
        paw.z = side * (0.26f + 0.08f * reach);
        // As PawDig rises the paw lifts while it swings forward and stays down while it drags
        // back. The factor reach keeps tucked paws still.
        if (digging_) {
            const float stroke = kTurn * (a[M::PawDig] + (side > 0 ? 0.5f : 0));
            paw += V3{0.45f * std::sin(stroke), 0.3f * std::max(std::cos(stroke), 0.0f), 0} * reach;
        }
        const V3 elbow = Builder::joint(shoulder, paw, 0.55f, 0.62f, {-1, -0.4f, 0.6f * side});
        const Node leg[] = {
            {shoulder, 0.17f, 0.17f, 0.17f}, {elbow, 0.12f, 0.12f, 0.12f}, {paw, 0.10f, 0.09f, 0.09f}};
        b.tube(leg, b.count(5, 3), b.count(6, 4), {0, 1, 0}, [](float t, float, float) -> Paint {
            return {mix(kBelly, kPink, 0.5f * ramp(0.75f, 1, t)), 0.08f};
        });
    }

    // Leaves the rump along the body, bends, curls and sways, and never lies under the ground it can reach.
    void tail() {
        // The tail starts in line with the body, then turns to TailBend by f = 0.4, whatever the
        // pitch. Starting at -0.3 with a TailBend of 0.5, for example, bend is 0.8.
        const float base = std::asin(std::clamp(-std::sin(a[M::BodyPitch]), -1.0f, 1.0f));
        const float bend = a[M::TailBend] - base;
        const float ground = 0.14f - c.z, floor = sunk_.y + ground;
        const bool dug = digging_ && c.sink > 0.02f;
        Node nodes[10];
        V3 at = onBody({-length_, 0.08f, 0});
        for (int i = 0; i < 10; ++i) {
            const float f = static_cast<float>(i) / 9;
            const float thin = 0.17f - 0.095f * ramp(0, 0.7f, f);
            const float tuft = std::max(0.0f, bump((f - 0.7f) / 0.33f));
            const float high = thin + 0.03f * tuft;
            nodes[i] = {at, thin + 0.36f * std::pow(tuft, 0.8f), high, high};
            if (i == 9) nodes[i] = {at, 0.05f, 0.03f, 0.03f};

            float rise = base + bend * ramp(0, 0.4f, f) + 1.1f * a[M::TailCurl] * f * f;
            // This replaces bend and curl. From 0.7 or more below the ground the tail climbs at
            // 1.12 radians, levels out at the surface, and any part above it slopes back down.
            if (dug) { // what is under the sand points up
                const float above = at.y - ground;
                rise = above >= 0 ? -0.6f * ramp(0, 0.6f, above) : 1.12f - 1.12f * ramp(-0.7f, 0, above);
            }
            const float sideways = std::sin(4.3f * f + 0.5f) * a[M::TailSway] * (0.8f * f + 0.2f);
            // The direction has length 1, so the nine steps make a tail 7.3 long, apart from where
            // the lines below raise a point.
            at += V3{-std::cos(rise) * std::cos(sideways), std::sin(rise),
                     std::sin(sideways) * std::cos(rise)} *
                  0.8111112f;
            // This sets the height of the next node, as the current one is already stored. A
            // digging tail is lifted to the surface only from within 0.3 below it; deeper nodes
            // stay buried.
            if (!dug)
                at.y = std::max(at.y, floor);
            else if (at.y > ground - 0.3f)
                at.y = std::max(at.y, ground);
        }
        b.tube(nodes, b.count(26, 10), b.count(7, 4), {0, 1, 0}, [](float t, float up, float) -> Paint {
            const V3 fur = mix(kTail, kBelly, 0.45f * ramp(0.2f, -0.6f, up));
            return {mix(mix(fur, kTuft, ramp(0.7f, 0.75f, t)), kTailTip, ramp(0.885f, 0.91f, t)), 0.08f};
        });
    }

    void whisker(float side, float i) {
        const V3 root = onHead({1.02f, -0.06f - 0.05f * i, 0.3f * side});
        // The three whiskers fan out: number 0 points forward and up, number 2 back and down.
        // kDroop is taken off the height itself, so they sag downwards however the head is turned.
        const V3 along = turnedHead(unit({0.25f - 0.3f * i, 0.12f - 0.14f * i, side}));
        constexpr float kDroop[] = {0, 0.02f, 0.08f, 0.18f};
        V3* point = b.sheet(4, 2).data();
        for (int j = 0; j < 4; ++j) {
            const float f = static_cast<float>(j) / 3;
            const V3 at = root + along * (1.25f * f) - V3{0, kDroop[j], 0};
            const V3 half = headX_ * (0.016f * (1 - 0.8f * f));
            *point++ = at - half;
            *point++ = at + half;
        }
        b.faceSheet({0, 1, 0});
        b.layer(0, true, [](int, int) -> Paint { return {kWhisker, 0.1f}; });
    }

    // Both are references, so the critter must outlive this object; poseMouse uses it within a
    // single statement.
    const Wildlife::Critter& c;
    const std::array<float, 19>& a;
    Builder b;
    V3 sunk_, offset_, neck_;
    float length_, girth_; // of a squashed body
    V3 headX_, headY_, headZ_;
    bool digging_;
};

} // namespace

void poseMouse(const Wildlife::Critter& critter, WildMesh& mesh, float detail) {
    MouseBody(critter, mesh, detail).build(detail);
}

} // namespace vyr::render
