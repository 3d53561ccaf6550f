// A scorpion: a flat ringed body, a tail that curls over its back, two pincers and eight legs. It is built
// with its head along x; side -1 is its left.
#include "render/wildlife/critters.h"

namespace vyr::render {

using namespace wild;

namespace {

using S = Wildlife::Scorpion;

// Builds a scorpion mesh from its animation values. The constructor works out how far the body is
// raised or sunk, and build then lays trunk, eyes, tail, pincers and legs into one Builder in the
// animal's own units, with the head along x. The parts share offset_, which carries the body,
// while the feet take sunk_ alone and so stay on the ground when the body rises. Shading near the
// ground and the final placing come after the last part, as they work on the mesh built so far.
constexpr V3 kShell{0.77f, 0.57f, 0.30f}, kDark{0.45f, 0.29f, 0.15f}, kPale{0.86f, 0.73f, 0.47f},
    kClaw{0.68f, 0.444f, 0.216f}, kFinger{0.62f, 0.36f, 0.16f}, kFingerTip{0.27f, 0.13f, 0.07f},
    kStingTip{0.14f, 0.07f, 0.05f}, kEye{0.03f, 0.02f, 0.02f};
constexpr float kShine = 0.42f;
constexpr V3 kUp{0, 1, 0};

Node round(V3 at, float half) {
    return {at, half, half, half};
}

// Lives for a single pose. It keeps references to the critter and its animation values, so both
// must outlast it.
class ScorpionBody {
public:
    ScorpionBody(const Wildlife::Critter& critter, WildMesh& mesh, float detail)
        : c(critter), a(critter.anim), b(mesh, detail) {
        // A sinking scorpion slides forward as it goes down: at a sink of 0.5 it is 0.8 ahead and
        // 0.75 lower.
        if (c.sink > 0) sunk_ = V3{1.6f, -1.5f, 0} * c.sink;
        // The trunk hangs 0.36 above the ground, or 0.5 with BodyRaise at 1.
        offset_ = sunk_ + V3{0, 0.36f + 0.14f * a[S::BodyRaise], 0};
    }

    void build() {
        trunk();
        for (const float side : {-1.0f, 1.0f})
            b.ball(V3{1.12f, 0.31f, 0.14f * side} + offset_, 0.06f, 4, 5, {kEye, 0.9f});
        tail();
        for (const float side : {-1.0f, 1.0f}) pincer(side);
        for (int side = 0; side < 2; ++side)
            for (int i = 0; i < 4; ++i) leg(side, i);
        // Must come before place: the heights given here are in the animal's own units, not yet
        // scaled.
        b.shadeNearGround(0.5f, 0.38f, 0);
        b.place(c.heading, 0, 0, Wildlife::scale(c), 0);
    }

private:
    void trunk() {
        Node nodes[] = {{{1.6f, 0, 0}, 0.6f, 0.16f, 0.13f},       {{1.25f, 0.02f, 0}, 0.8f, 0.3f, 0.2f},
                        {{0.45f, 0.04f, 0}, 0.94f, 0.4f, 0.24f},  {{-0.4f, 0.04f, 0}, 0.9f, 0.4f, 0.24f},
                        {{-1.15f, 0.02f, 0}, 0.66f, 0.32f, 0.2f}, {{-1.65f, 0, 0}, 0.4f, 0.24f, 0.17f},
                        {{-1.92f, 0, 0}, 0.22f, 0.18f, 0.14f}};
        for (Node& n : nodes) n.pos += offset_;
        // The noise key comes from the seed, so the mottling stays the same from pose to pose
        // although the mesh is built anew.
        const std::uint32_t key = noiseKey(c.seed);
        b.tube(nodes, b.count(26, 9), b.count(12, 6), kUp, [key](float t, float up, float s) -> Paint {
            // Cuts the rest of the trunk into seven rings. At t = 0.53 segment is about 2.78: the
            // third ring, 0.78 of the way along, where the dark band is already rising.
            const float segment = 7 * (t - 0.22f) / 0.78f; // behind the head's shield
            const float band = t < 0.22f ? 0 : 0.75f * ramp(0.6f, 0.95f, segment - std::floor(segment));
            const V3 back = mix(kShell, kDark, band * ramp(-0.3f, 0.3f, up));
            return {mix(back, kPale, 0.5f * ramp(0, 0.6f, -up)) *
                        (1 + 0.06f * valueNoise(20 * t, 5 * s, key)),
                    kShine};
        });
    }

    void tail() {
        // Each bend adds to the ones before it. With TailCurl at 1 the pitch runs through 1.0,
        // 1.62, 2.18, 2.8 and 3.54; past a quarter turn (1.57) the cosine is negative and the
        // links head forward again, over the back.
        constexpr float kBend[] = {0.78f, 0.62f, 0.56f, 0.62f, 0.74f},
                        kLength[] = {0.52f, 0.56f, 0.6f, 0.64f, 0.7f};
        Node nodes[11];
        V3 at = V3{-1.88f, 0.02f, 0} + offset_;
        float pitch = 0.22f, radius = 0.2f;
        for (int j = 0; j < 5; ++j) { // a narrow joint, then a bulge
            pitch += kBend[j] * a[S::TailCurl];
            // Sway grows towards the tip, from 0.15 at the first link to 1.35 at the fifth.
            const float yaw = (0.15f + 0.3f * static_cast<float>(j)) * a[S::TailSway];
            // unit keeps a link's length at kLength[j] whatever the angles. The added 0.3 leaves
            // some sideways movement in a link that stands upright, where the cosine of the pitch
            // is zero.
            const V3 next = at + unit({-std::cos(pitch) * std::cos(yaw), std::sin(pitch),
                                       std::sin(yaw) * (std::cos(pitch) + 0.3f)}) *
                                     kLength[j];
            nodes[2 * j] = round(at, 0.74f * radius);
            nodes[2 * j + 1] = round(mix(at, next, 0.5f), radius);
            radius *= 0.95f;
            at = next;
        }
        // Five links give two nodes each, at 0 to 9; this closes the last one and is where the
        // sting begins.
        nodes[10] = round(at, 0.7f * radius);
        b.tube(
            nodes, b.count(31, 11), b.count(8, 5), kUp,
            [](float t, float, float) -> Paint {
                // Whole values of 5 * t fall on the joints. There f is near 0 or 1, so abs(2 * f -
                // 1) nears 1 and the joint is darkened; the middle of a link, f = 0.5, gets 0.
                const float f = 5 * t - std::floor(5 * t);
                return {mix(kShell, kDark, 0.5f * ramp(0.75f, 1, std::abs(2 * f - 1)) + 0.25f * t), kShine};
            },
            AtBoth, true);

        // The sting bends on from the last link. With TailCurl at 1 it has a pitch of about 4.29,
        // so `along` is about (0.41, -0.91): forward and down. `top` is at right angles to it, and
        // the growing shift against `top` makes the barb a hook.
        const float sting = pitch + 0.75f * a[S::TailCurl];
        const V3 along{-std::cos(sting), std::sin(sting), 0}, top{std::sin(sting), std::cos(sting), 0};
        const Node barb[] = {round(at, 0.12f),
                             {at + along * 0.26f, 0.2f, 0.19f, 0.19f},
                             round(at + along * 0.5f - top * 0.03f, 0.1f),
                             round(at + along * 0.86f - top * 0.26f, 0.015f)};
        b.tube(
            barb, b.count(9, 5), b.count(8, 5), kUp,
            [](float t, float, float) -> Paint {
                return {mix(kShell, kStingTip, ramp(0.5f, 0.78f, t)), 0.6f};
            },
            AtBoth, true);
    }

    // Raising lifts the elbow and wrist and also spreads them, since both terms grow with `raise`.
    void pincer(float side) {
        const float raise = a[S::PincerRaise], open = a[side < 0 ? S::LeftPincer : S::RightPincer];
        const V3 wrist = V3{2.42f, 0.04f + 0.95f * raise, side * (0.92f + 0.35f * raise)} + offset_;
        const Node arm[] = {
            {V3{1.32f, 0.02f, 0.5f * side} + offset_, 0.17f, 0.14f, 0.13f},
            {V3{1.9f, 0.1f + 0.5f * raise, side * (1.18f + 0.25f * raise)} + offset_, 0.2f, 0.17f, 0.16f},
            {wrist, 0.16f, 0.15f, 0.14f}};
        b.tube(arm, b.count(7, 4), b.count(7, 4), kUp,
               [](float, float, float) -> Paint { return {kShell, kShine}; });

        // Points slightly inwards: the z part has the opposite sign to `side`.
        const V3 ahead = unit({1, 0.25f * raise, -0.22f * side});
        // Level and at right angles to `ahead`. The factor `side` turns it away from the middle
        // line for either pincer, so the finger angles below need no mirroring.
        const V3 outward = unit({-ahead.z, 0, ahead.x}) * side;
        const V3 root = wrist + ahead * 0.55f;
        const Node hand[] = {{wrist - ahead * 0.06f, 0.17f, 0.15f, 0.14f},
                             {wrist + ahead * 0.27f, 0.4f, 0.27f, 0.25f},
                             {root + ahead * 0.1f, 0.26f, 0.17f, 0.17f}};
        b.tube(hand, b.count(7, 4), b.count(9, 5), kUp,
               [](float, float, float) -> Paint { return {kClaw, kShine}; });

        // The outer finger opens; both bow towards each other.
        const auto finger = [&](float angle, float offset, float bow) {
            const V3 along = unit(ahead * std::cos(angle) + outward * std::sin(angle)),
                     from = root + outward * offset;
            const Node nodes[] = {{from, 0.12f, 0.1f, 0.1f},
                                  {from + along * 0.5f + outward * (0.6f * bow), 0.08f, 0.07f, 0.07f},
                                  round(from + along * 0.98f, 0.015f)};
            b.tube(nodes, b.count(6, 3), b.count(6, 4), kUp, [](float t, float, float) -> Paint {
                return {mix(kFinger, kFingerTip, ramp(0.2f, 0.9f, t)), 0.6f};
            });
        };
        finger(-0.1f, -0.12f, 0.12f);
        // The opening adds to a resting angle of 0.16: at the 0.4 a new scorpion starts with, the
        // finger stands at about 0.41 radians.
        finger(0.16f + 0.62f * open, 0.13f, -0.17f);
    }

    void leg(int side, int i) {
        struct Leg {
            float hipX, footX, footZ, upper, lower;
        };
        constexpr Leg kLegs[] = {{0.9f, 1.85f, 1.55f, 0.76f, 0.94f},
                                 {0.45f, 0.95f, 2.0f, 0.83f, 1.02f},
                                 {0, -0.2f, 2.1f, 0.85f, 1.04f},
                                 {-0.42f, -1.45f, 1.72f, 0.87f, 1.04f}};
        const Leg& l = kLegs[i];
        const float out = side == 0 ? -1.0f : 1.0f;
        // Neighbours step in turn: a while on the ground, going back, then forward through the air.
        float p = a[S::Gait] + 0.07f * static_cast<float>(i) + ((side + i) % 2 ? 0.5f : 0);
        // Brings the phase back to 0 up to 1, also for a negative Gait.
        p -= std::floor(p);
        const float swing = (p - 0.62f) / 0.38f;
        // The foot goes from 0.5 to -0.5 during the first 62% of the cycle and back in the rest.
        // Both branches give -0.5 at p = 0.62, and the end at 0.5 meets the start, so the foot
        // doesn't jump. At p = 0.81 it is halfway through the air at its full lift of 0.32.
        const float swung = p < 0.62f ? 0.5f - p / 0.62f : swing - 0.5f;
        const float lift = p < 0.62f ? 0 : 0.32f * std::sin(kPi * swing);
        // A negative Stride reverses the step; max keeps it from pressing the foot into the
        // ground.
        V3 foot = V3{l.footX + 0.95f * swung * a[S::Stride], 0.03f + std::max(0.0f, lift * a[S::Stride]),
                     out * l.footZ} +
                  sunk_;
        const V3 hip = V3{l.hipX, -0.02f, 0.56f * out} + offset_;
        // The direction points up and away from the trunk, mirrored by `out`, for the knee to bend
        // to.
        const V3 knee = Builder::joint(hip, foot, l.upper, l.lower, {0, 1, 0.6f * out});
        const Node upper[] = {round(hip, 0.12f), round(knee, 0.1f)},
                   lower[] = {round(knee, 0.095f), round(foot, 0.035f)};
        b.tube(
            upper, 2, b.count(5, 3), kUp, [](float, float, float) -> Paint { return {kPale, kShine}; }, None,
            true);
        b.tube(
            lower, b.count(3, 2), b.count(5, 3), kUp,
            [](float t, float, float) -> Paint { return {mix(kPale, kDark, 0.5f * t), kShine}; }, AtEnd,
            true);
    }

    const Wildlife::Critter& c;
    const std::array<float, 19>& a;
    Builder b;
    V3 sunk_, offset_;
};

} // namespace

void poseScorpion(const Wildlife::Critter& critter, WildMesh& mesh, float detail) {
    ScorpionBody(critter, mesh, detail).build();
}

} // namespace vyr::render
