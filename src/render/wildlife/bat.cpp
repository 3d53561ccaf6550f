// A bat: a furred body and two wings of thin skin between long fingers. It is built with its snout along x;
// side -1 is its left.
#include "render/wildlife/critters.h"

namespace vyr::render {

using namespace wild;

namespace {

// Fur, belly, eye, ear, skin and bone colours; the skin is mixed towards kThinSkin by the thinness
// that each sheet reports.
constexpr V3 kFur{0.36f, 0.27f, 0.21f}, kBelly{0.55f, 0.44f, 0.35f}, kEye{0.03f, 0.02f, 0.02f},
    kEar{0.31f, 0.23f, 0.2f}, kSkin{0.24f, 0.18f, 0.16f}, kThinSkin{0.4f, 0.28f, 0.24f},
    kBone{0.58f, 0.43f, 0.36f};

// The constructor turns the flap, beat and glide channels into a few angles and the curve of the
// wing; build() then appends the parts in one common frame and places the whole animal as its last
// step.
class BatBody {
public:
    BatBody(const Wildlife::Critter& critter, WildMesh& mesh, float detail) : c(critter), b(mesh, detail) {
        using B = Wildlife::Bat;
        const float flap = c.anim[B::Flap], beat = kTurn * c.anim[B::Beat];
        bob_ = 0.3f * flap * std::sin(beat - 0.55f * kTurn);
        pitch_ = 0.12f + 0.1f * flap * std::cos(beat);
        // The slope below follows sin(beat) and so rises while cos(beat) is positive: the wing
        // folds on the upstroke, to 0.7 at beat 0 with full flap, and is nearly spread, at 0.08,
        // on the way down.
        fold_ = clamp01((0.62f * std::max(std::cos(beat), 0.0f) + 0.08f) * flap);
        // The hand follows the arm a little later.
        slope_ = 0.12f + 0.22f * c.anim[B::Glide] + 0.85f * flap * std::sin(beat);
        bend_ = 0.1f + 0.75f * flap * std::sin(beat - 1);
        // Adds up the bent spar in 20 pieces of length 0.2, each at the angle of its middle, so
        // bending changes the wing's outline but not its length along the spar. Entry 0 has to be
        // zero.
        for (int i = 0; i < kSteps; ++i) {
            const float angle = slope_ + bend_ * (static_cast<float>(i) + 0.5f) / kSteps;
            span_[i + 1] = span_[i] + kSpar / kSteps * std::cos(angle);
            rise_[i + 1] = rise_[i] + kSpar / kSteps * std::sin(angle);
        }
    }

    void build(float detail) {
        trunk();
        for (const float side : {-1.0f, 1.0f}) {
            b.ball(local({1.08f, 0.2f, 0.24f * side}), 0.055f, 4, 5, {kEye, 0.9f});
            ear(side);
        }
        for (const float side : {-1.0f, 1.0f}) {
            // onWing() mirrors by side_, so it has to be set before wing() runs.
            side_ = side;
            wing(detail > 0.45f);
        }
        // Sinking shrinks the bat: a sink of 0.25 leaves three quarters of its size, and from 1 on
        // the scale stays 0 instead of turning negative.
        b.place(c.heading, c.pitch, c.roll, Wildlife::scale(c) * std::max(0.0f, 1 - c.sink), 0);
    }

private:
    static constexpr float kSpar = 4; // the length along which a wing bends
    static constexpr int kSteps = 20;

    // Trunk, eyes, ears and wings take their points through here, so they rock and bob as one.
    V3 local(V3 p) const { return V3{0, bob_, 0} + pitched(p, pitch_); }

    void trunk() {
        Node nodes[] = {{{-1.0f, 0, 0}, 0.1f, 0.1f, 0.1f},       {{-0.55f, 0.02f, 0}, 0.4f, 0.36f, 0.33f},
                        {{0.1f, 0.05f, 0}, 0.5f, 0.45f, 0.4f},   {{0.62f, 0.08f, 0}, 0.4f, 0.37f, 0.33f},
                        {{0.98f, 0.1f, 0}, 0.36f, 0.33f, 0.28f}, {{1.3f, 0.02f, 0}, 0.13f, 0.12f, 0.12f}};
        for (Node& n : nodes) n.pos = local(n.pos);
        const std::uint32_t key = noiseKey(c.seed);
        b.tube(nodes, b.count(11, 5), b.count(10, 5), pitched({0, 1, 0}, pitch_),
               [key](float t, float up, float s) -> Paint {
                   const V3 fur = kFur * (1 + 0.1f * valueNoise(14 * t + 3 * s, 4 * up, key));
                   return {mix(fur, kBelly, ramp(0, 0.6f, -up)), 0.1f};
               });
    }

    void ear(float side) {
        const V3 ahead = pitched({1, 0, 0}, pitch_), up = pitched({0, 1, 0}, pitch_), out{0, 0, side};
        // Mirroring the two vectors flips the sign of their cross product; the factor side flips
        // it back, so front has the same sense for both ears.
        const V3 root = local({0.86f, 0.3f, 0.2f * side}), along = unit(ahead * 0.22f + up + out * 0.45f),
                 across = unit(ahead * 0.35f + out), front = cross(across, along) * side;
        const int rows = b.count(6, 3);
        V3* point = b.sheet(rows, 3).data();
        for (int k = 0; k < rows; ++k) {
            // Needs at least two rows. The half width grows from 0.19 at the root to 0.3 near t =
            // 0.42 and ends at about 0.05; max() keeps a negative base out of pow(), which would
            // give NaN.
            const float t = static_cast<float>(k) / static_cast<float>(rows - 1);
            const float half = 0.3f * std::pow(std::max(std::sin(kPi * (0.15f + 0.835f * t)), 0.0f), 0.6f);
            const V3 middle = root + along * (0.8f * t);
            *point++ = middle - across * half;
            *point++ = middle - front * 0.12f;
            *point++ = middle + across * half;
        }
        b.faceSheet(front);
        b.layer(0, true, [](int, int) -> Paint { return {kEar, 0.1f}; });
    }

    // From the flat wing (z outwards) to the bent one. What lies before or beyond the spar goes straight on.
    V3 onWing(V3 p) const {
        // Measured from the shoulder at z 0.32, y 0.22, which the last line adds back. For z 2.32,
        // out is 2, u 0.5 and i 10, the middle of the spar. At u = 1 the min() keeps i at 19, so
        // that i + 1 stays inside the arrays.
        const float out = p.z - 0.32f, up = p.y - 0.22f, u = clamp01(out / kSpar);
        const int i = std::min(kSteps - 1, static_cast<int>(kSteps * u));
        const float t = kSteps * u - static_cast<float>(i), angle = slope_ + bend_ * u;
        const float beyond = std::min(out, 0.0f) + std::max(out - kSpar, 0.0f), s = std::sin(angle),
                    co = std::cos(angle);
        const float span = std::lerp(span_[i], span_[i + 1], t) + beyond * co - up * s,
                    height = std::lerp(rise_[i], rise_[i + 1], t) + beyond * s + up * co;
        return local({p.x, 0.22f + height, side_ * (0.32f + span)});
    }

    // Skin: at(g, e) gives a point and its thinness, both from 0 to 1 over the sheet.
    template<class PointFn> void skin(int rows, int columns, PointFn&& at) {
        const auto part = [](int i, int n) { return static_cast<float>(i) / static_cast<float>(n - 1); };
        V3* point = b.sheet(rows, columns).data();
        float thin = 0;
        for (int i = 0; i < rows; ++i)
            for (int j = 0; j < columns; ++j) *point++ = onWing(at(part(i, rows), part(j, columns), thin));
        b.faceSheet({0, 1, 0});
        // The paint asks at() again for the thinness of the same point, so at() must give the same
        // answer for the same g and e.
        b.layer(0, true, [&](int i, int j) -> Paint {
            at(part(i, rows), part(j, columns), thin);
            return {mix(kSkin, kThinSkin, thin), 0.2f};
        });
    }

    void bone(V3 from, V3 to, float thick, float thin) {
        // Lifts the bone off the skin it runs along. Only its two ends are bent, so it is straight
        // between them.
        const V3 above{0, 0.02f, 0};
        const Node nodes[] = {{onWing(from + above), thick, thick, thick},
                              {onWing(to + above), thin, thin, thin}};
        b.tube(
            nodes, 2, 4, {0, 1, 0}, [](float, float, float) -> Paint { return {kBone, 0.2f}; }, None, true);
    }

    void wing(bool allBones) {
        const float f = fold_;
        // All joints lie in the flat wing. Folding draws elbow, wrist and fingertips in: at f =
        // 0.7 the wrist goes from z 2.55 to 1.745 and the first tip from 4.25 to 2.5. Hip, foot
        // and tail do not depend on f.
        const V3 shoulder{0.38f, 0.22f, 0.32f}, elbow{0.05f - 0.35f * f, 0.22f, 1.45f - 0.5f * f},
            wrist{0.9f - 0.15f * f, 0.22f, 2.55f - 1.15f * f}, hip{-0.75f, 0.1f, 0.26f},
            foot{-1.2f, 0.12f, 0.42f}, tailRoot{-0.95f, 0.08f, 0}, tailTip{-1.75f, 0.08f, 0};
        const V3 tips[] = {{-0.3f - 0.85f * f, 0.22f, 4.25f - 2.5f * f},
                           {-1.25f - 0.15f * f, 0.22f, 3.1f - 1.75f * f},
                           {-1.5f, 0.22f, 1.9f - 0.95f * f}};
        const int rows = b.count(5, 3), columns = b.count(6, 3);
        for (int i = 0; i < 2; ++i) { // between two fingers; the free edge is hollow
            // g runs from the wrist to the free edge, e from one finger to the next. middle is 0
            // at both fingers, so neighbouring skins share their edges; between them the free edge
            // is drawn in by up to a fifth.
            skin(rows, columns, [&](float g, float e, float& thin) {
                const float middle = std::sin(kPi * e);
                V3 p = wrist + (mix(tips[i], tips[i + 1], e) - wrist) * (g * (1 - 0.2f * middle));
                p.y -= 0.02f * middle * g;
                thin = 0.8f * middle * g;
                return p;
            });
        }
        skin(rows, columns, [&](float g, float e, float& thin) { // between the arm and the leg
            const V3 lead = e < 0.5f ? mix(shoulder, elbow, 2 * e) : mix(elbow, wrist, 2 * e - 1);
            const float middle = std::sin(kPi * e);
            V3 p = lead + (mix(foot, tips[2], e) - lead) * (g * (1 - 0.16f * middle));
            p.y -= 0.03f * middle * std::sin(kPi * g);
            thin = 0.7f * middle * std::sin(kPi * g);
            return p;
        });
        skin(3, 3, [&](float g, float e, float& thin) { // to the tail
            thin = 0;
            return mix(mix(hip, tailRoot, e), mix(foot, tailTip, e), g);
        });
        bone(shoulder, elbow, 0.085f, 0.07f);
        bone(elbow, wrist, 0.07f, 0.055f);
        if (!allBones) return;
        bone(wrist, tips[0], 0.045f, 0.02f);
        bone(wrist, tips[1], 0.04f, 0.02f);
        bone(wrist, tips[2], 0.04f, 0.02f);
        bone(hip, foot, 0.05f, 0.03f);
    }

    const Wildlife::Critter& c;
    Builder b;
    float bob_, pitch_, fold_, slope_, bend_;
    float span_[kSteps + 1]{}, rise_[kSteps + 1]{};
    float side_ = 1;
};

} // namespace

void poseBat(const Wildlife::Critter& critter, WildMesh& mesh, float detail) {
    BatBody(critter, mesh, detail).build(detail);
}

} // namespace vyr::render
