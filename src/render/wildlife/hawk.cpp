// A hawk: a body, a head that looks about, a fan of tail feathers, and two wings that fold, arch and beat. It
// is built around the middle of its body with the beak along x; side -1 is its left.
#include "render/wildlife/critters.h"

namespace vyr::render {

using namespace wild;

namespace {

using H = Wildlife::Hawk;

constexpr V3 kBrown{0.40f, 0.29f, 0.19f}, kTawny{0.60f, 0.46f, 0.30f}, kCream{0.90f, 0.82f, 0.66f},
    kSepia{0.25f, 0.18f, 0.12f}, kSoot{0.13f, 0.10f, 0.08f}, kBuff{0.74f, 0.62f, 0.44f},
    kRufous{0.66f, 0.36f, 0.18f}, kHorn{0.90f, 0.72f, 0.22f}, kBeakTip{0.14f, 0.12f, 0.11f},
    kPupil{0.05f, 0.035f, 0.02f}, kFoot{0.81f, 0.648f, 0.198f};

// The curve along which a wing bends, from the shoulder outwards.
struct WingCurve {
    // The wing's length along its curve, in the same units as the rest of the body.
    static constexpr float kLength = 9.4f;
    static constexpr int kSteps = 20;
    float bend[3]; // its slope: bend[0] + bend[1] v + bend[2] v * v
    float rise[kSteps + 1]{}, span[kSteps + 1]{};

    // Adds up kSteps straight pieces of kLength / kSteps = 0.47, each tilted by the slope at its
    // middle. Entry 0 stays zero, so rise[20] and span[20] hold the end of the curve. Bending thus
    // keeps the wing's length: a steeper slope gives more rise and less span.
    WingCurve(float a, float b, float c) : bend{a, b, c} {
        for (int i = 0; i < kSteps; ++i) {
            const float angle = slope((static_cast<float>(i) + 0.5f) / kSteps);
            rise[i + 1] = rise[i] + kLength / kSteps * std::sin(angle);
            span[i + 1] = span[i] + kLength / kSteps * std::cos(angle);
        }
    }
    // The result is an angle in radians; v runs from 0 at the shoulder to 1 at kLength.
    float slope(float v) const { return bend[0] + bend[1] * v + bend[2] * v * v; }
    // A point `out` along the flat wing and `height` above it: how far out and how high it lies on the curve.
    V3 at(float x, float out, float height) const {
        const float v = clamp01(out / kLength), angle = slope(v), s = std::sin(angle), c = std::cos(angle);
        // At v = 1 the product is 20, one piece too many; the limit gives i = 19 and t = 1
        // instead, the end of the last piece.
        const int i = std::min(kSteps - 1, static_cast<int>(kSteps * v));
        const float t = kSteps * v - static_cast<float>(i);
        // Points short of the shoulder or past kLength run on straight along the slope at that
        // end. Both happen: the panel's inner edge starts at out = -0.37, and the outermost
        // feathers of a spread wing pass 9.4.
        const float beyond = std::min(out, 0.0f) + std::max(out - kLength, 0.0f);
        return {x, std::lerp(rise[i], rise[i + 1], t) + beyond * s + height * c,
                std::lerp(span[i], span[i + 1], t) + beyond * c - height * s};
    }
};

class HawkBody {
public:
    // `c` and `a` are references, so the critter must outlive this object. fold_ reads beat_,
    // which works because members are initialised in the order of their declaration. The flap term
    // folds the wing a little while the shoulder's slope grows: with Tuck 0 and Flap 1, Beat 0
    // gives 0.3 and Beat 0.25 gives 0.
    HawkBody(const Wildlife::Critter& critter, WildMesh& mesh, float detail)
        : c(critter), a(critter.anim), b(mesh, detail), key_(noiseKey(critter.seed)),
          beat_(kTurn * a[H::Beat]),
          fold_(clamp01(a[H::Tuck] + 0.3f * a[H::Flap] * std::max(0.0f, std::cos(beat_)))) {}

    // The parts are made unturned and unscaled around the origin. place() must come last, since it
    // moves only the vertices that exist by then.
    void build() {
        trunk();
        head();
        for (const float side : {-1.0f, 1.0f})
            b.ball({-1.7f, -0.42f, 0.3f * side}, {0.42f, 0, 0}, {0, 0, 0.16f}, {0, 0.13f, 0}, b.count(6, 4),
                   b.count(7, 4), {kFoot, 0.3f});
        for (int i = 0; i < 9; ++i) tailFeather(static_cast<float>(i - 4) / 4);
        for (const float side : {-1.0f, 1.0f}) wing(side);
        b.place(c.heading, c.pitch, c.roll, Wildlife::scale(c), 0);
    }

private:
    // Pitches and turns a point about the head's pivot, then adds the pivot's place on the body.
    // For a direction, take the difference of two results, as head() does for `up`; otherwise the
    // pivot's offset stays in it.
    V3 onHead(V3 p) const { return V3{2.05f, 0.16f, 0} + turned(pitched(p, a[H::HeadPitch]), a[H::HeadYaw]); }

    void trunk() {
        const Node nodes[] = {
            {{2.2f, 0.12f, 0}, 0.36f, 0.34f, 0.32f},  {{1.45f, 0.12f, 0}, 0.74f, 0.62f, 0.62f},
            {{0.5f, 0.05f, 0}, 0.98f, 0.76f, 0.84f},  {{-0.7f, 0, 0}, 0.86f, 0.64f, 0.74f},
            {{-1.9f, 0.02f, 0}, 0.56f, 0.36f, 0.44f}, {{-2.75f, 0.06f, 0}, 0.34f, 0.12f, 0.16f}};
        // The nodes run from the head end to the tail, so t = 0 is the front. Each pattern shifts
        // the key by its own constant, so that the mottling and the flecks do not share their
        // corner values.
        b.tube(nodes, b.count(14, 6), b.count(14, 6), {0, 1, 0}, [this](float t, float up, float s) -> Paint {
            const float mottle = valueNoise(16 * t + 3 * s, 5 * up + 2 * s, key_ + 0x48180AB7u),
                        flecks = valueNoise(30 * t, 9 * s, key_ - 666361819u);
            const V3 back = mix(kBrown, kTawny, 0.35f * clamp01(mottle + 0.3f)) * (0.93f + 0.07f * mottle);
            const float streak = 0.6f * bump((t - 0.3f) / 0.4f) * ramp(0.15f, 0.55f, flecks);
            const float rump = 0.75f * ramp(0.78f, 0.9f, t) * ramp(0.2f, 0.8f, up);
            // The pale underside starts at up = 0.1 and is complete at up = -0.35, which blends it
            // over the flanks. The rump patch needs t above 0.78 and up above 0.2.
            return {mix(mix(back, kCream, rump), mix(kCream, kBrown, streak), ramp(-0.1f, 0.35f, -up)), 0.1f};
        });
    }

    void head() {
        Node skull[] = {{{-0.6f, 0, 0}, 0.44f, 0.42f, 0.4f},
                        {{0.05f, 0.08f, 0}, 0.62f, 0.57f, 0.48f},
                        {{0.6f, 0.03f, 0}, 0.48f, 0.42f, 0.38f},
                        {{0.94f, -0.05f, 0}, 0.23f, 0.2f, 0.2f}},
             beak[] = {{{0.88f, -0.02f, 0}, 0.2f, 0.19f, 0.17f},
                       {{1.26f, -0.1f, 0}, 0.13f, 0.14f, 0.12f},
                       {{1.4f, -0.4f, 0}, 0.03f, 0.035f, 0.035f}};
        for (Node& n : skull) n.pos = onHead(n.pos);
        for (Node& n : beak) n.pos = onHead(n.pos);
        const V3 up = onHead({0, 1, 0}) - onHead({});
        b.tube(skull, b.count(10, 5), b.count(12, 6), up, [](float t, float top, float s) -> Paint {
            const V3 crown = mix(kTawny, kBrown, 0.55f * ramp(0.3f, 0.9f, top));
            const V3 throat = mix(crown, kCream, 0.8f * ramp(0, 0.5f, -top));
            const float stripe =
                ramp(-0.2f, 0.3f, top) * ramp(0.5f, 0.85f, std::abs(s)) * 0.6f * bump((t - 0.35f) / 0.4f);
            return {mix(throat, kSepia, stripe), 0.1f};
        });
        // The last stretch of the beak drops 0.3 while it advances only 0.14, so it runs largely
        // against `up`. Each section therefore takes its direction from the one before.
        b.tube(
            beak, b.count(7, 4), b.count(8, 5), up,
            [](float t, float, float) -> Paint { return {mix(kHorn, kBeakTip, ramp(0.2f, 0.5f, t)), 0.55f}; },
            AtBoth, true);
        // The skull's half width falls from 0.48 to 0.38 around here, so a centre at 0.45 lets the
        // eye stand out of the surface.
        for (const float side : {-1.0f, 1.0f})
            b.ball(onHead({0.4f, 0.17f, 0.45f * side}), 0.115f, b.count(6, 4), b.count(8, 5),
                   {kPupil, 0.95f});
    }

    // A feather lies in rows of three: vane, shaft, vane. `paint` gives the shaft's colour.
    template<class PaintFn> void feather(float vane, float gloss, int rows, PaintFn&& paint) {
        // The caller must already have filled a sheet of `rows` by 3 points. Its front is found
        // from the points themselves, so neither the order of the vanes nor the mirroring of a
        // wing matters.
        b.faceSheet({0, 1, 0});
        b.layer(0, true, [&](int row, int column) -> Paint {
            const V3 colour = paint(static_cast<float>(row) / static_cast<float>(rows - 1));
            return {column == 1 ? colour : colour * vane, gloss};
        });
    }

    void tailFeather(float f) { // -1 to 1 across the fan
        const float angle = f * std::lerp(0.22f, 0.6f, clamp01(a[H::TailSpread]));
        // The outer feathers are shorter, 3.4 against 3.75, and each lies 0.014 below its inner
        // neighbour, which keeps the overlapping sheets apart.
        const float length = 3.75f - 0.35f * std::abs(f), drop = -0.056f * std::abs(f);
        // The tail points along negative x, so a positive pitch lowers its tip.
        const float pitch = 0.06f + 0.05f * a[H::Flap] * std::cos(beat_), s = std::sin(angle),
                    co = std::cos(angle);
        const int rows = b.count(8, 4);
        V3* point = b.sheet(rows, 3).data();
        for (int k = 0; k < rows; ++k) {
            const float v = static_cast<float>(k) / static_cast<float>(rows - 1);
            // The half width begins at 0.35 of 0.46, is full from about v = 0.3 and shrinks to
            // 0.45 of that at the tip.
            const float half = 0.46f * std::min(1.0f, 2.2f * v + 0.35f) * (1 - 0.55f * ramp(0.86f, 1, v));
            const V3 shaft{-v * length * co, 0.05f * v + drop, v * length * s};
            const V3 out = V3{s, 0, co} * half, down{0, 0.03f, 0};
            // Pitch and twist turn about the feathers' common root at x = -2.45, which is hidden
            // inside the trunk, whose end lies at -2.75.
            for (const V3 p : {shaft - out - down, shaft, shaft + out - down})
                *point++ = V3{-2.45f, 0.05f, 0} + rolled(pitched(p, pitch), a[H::TailTwist]);
        }
        feather(0.92f, 0.14f, rows, [](float v) {
            const V3 base = mix(kBuff, kRufous, ramp(0.08f, 0.4f, v));
            // Two faint bars lie at v = 0.38 to 0.46 and 0.56 to 0.64, then a dark band and a pale
            // tip. Colours are taken once for each row: with 8 rows, row 6 has v = 0.86 and falls
            // in the band.
            const V3 barred =
                mix(base, kSepia, 0.35f * (bump((v - 0.38f) / 0.08f) + bump((v - 0.56f) / 0.08f)));
            const V3 banded = mix(barred, kSoot, 0.85f * ramp(0.7f, 0.76f, v) * (1 - ramp(0.9f, 0.93f, v)));
            return mix(banded, kCream, ramp(0.9f, 0.95f, v));
        });
    }

    void wing(float side) {
        const float flap = a[H::Flap], curl = a[H::WingCurl];
        // The wing's root moves roughly against the stroke: the shoulder's slope peaks at Beat
        // 0.25, and the bob is lowest at 0.30.
        const float bob = 0.28f * flap * std::sin(kTurn * (a[H::Beat] - 0.55f));
        // The second term trails the shoulder by 1.15 radians, about 0.18 of a beat, so the outer
        // wing follows the inner one like a whip. Folding droops the wing only as far as it is not
        // flapping.
        const WingCurve curve(
            0.07f + 0.05f * curl + 0.62f * flap * std::sin(beat_),
            0.1f * curl + 0.5f * flap * std::sin(beat_ - 1.15f) - 0.25f * fold_ * (1 - flap), 0.22f * curl);
        // From the flat wing (z outwards from the body) to the bent one on its side.
        const auto bent = [&](float x, float z, float height) {
            // The curve counts from the shoulder, 0.72 out from the middle of the body, so that
            // distance is taken off before bending and put back after.
            const V3 p = curve.at(x, z - 0.72f, height);
            return V3{p.x, p.y + 0.3f + bob, side * (p.z + 0.72f)};
        };
        const auto bone = [](V3 from, float length, float angle) {
            return from + V3{-std::sin(angle), 0, std::cos(angle)} * length;
        };
        // Angle 0 points straight out and a positive one sweeps back. Folding swings the upper arm
        // back, the forearm forward and the hand back, a zigzag that brings the wrist from 4.8 to
        // 3.2 outside the shoulder.
        const float handAngle = std::lerp(0.34f, 1.3f, fold_);
        const V3 shoulder{0.95f, 0, 0.72f}, elbow = bone(shoulder, 2.1f, 0.12f + 0.83f * fold_),
                                            wrist = bone(elbow, 2.8f, std::lerp(-0.22f, -0.8f, fold_)),
                                            tip = bone(wrist, 1.8f, handAngle);
        const V3 leading[] = {{0.8f, 0, 0.35f}, shoulder, elbow, wrist, mix(wrist, tip, 0.55f)};

        // The arched panel, from the body (q = 0) to the hand and from the leading edge (u = 0) back
        const int rows = b.count(16, 6), columns = b.count(8, 4);
        const auto along = [&](int i) { return static_cast<float>(i) / static_cast<float>(rows - 1); };
        const auto back = [&](int j) { return static_cast<float>(j) / static_cast<float>(columns - 1); };
        V3* point = b.sheet(rows, columns).data();
        for (int i = 0; i < rows; ++i) {
            const float q = along(i);
            // Five points make four spans: q = 0.6 gives 2.4, which is 0.4 of the way from elbow
            // to wrist. The limit of 3 lets q = 1 end on the last point.
            const int g = std::min(3, static_cast<int>(4 * q));
            const V3 edge = mix(leading[g], leading[g + 1], 4 * q - static_cast<float>(g));
            const float chord = (4 - 0.5f * q) * (1 - 0.12f * fold_) * (0.9f + 0.1f * ramp(0, 0.2f, q));
            const float sweep = 0.5f * ramp(0.55f, 1, q);
            for (int j = 0; j < columns; ++j) {
                const float u = back(j);
                // u stays within 0 to 1, so the base of the power is not negative. At the body the
                // arch is 0.23 high in mid-chord and 0 at the rear edge.
                const float arch = 0.2f * (1 - 0.4f * q) * std::pow(4 * u * (1 - u), 0.8f) + 0.06f * (1 - u);
                *point++ = bent(edge.x + 0.62f - u * chord * std::cos(sweep),
                                edge.z + u * chord * std::sin(sweep), arch);
            }
        }
        const auto mottle = [&](float q, float u) { return valueNoise(19 * q, 7 * u, key_ - 123188479u); };
        b.faceSheet({0, 1, 0});
        // The upper and the lower skin use the same sheet, so both must be added before the
        // feathers below call sheet() again and overwrite it.
        b.layer(0.1f, true, [&](int i, int j) -> Paint {
            const float q = along(i), u = back(j), m = mottle(q, u);
            const V3 coverts = mix(mix(kBrown, kTawny, 0.4f * clamp01(m + 0.4f)), kBuff,
                                   0.55f * bump((u - 0.3f) / 0.3f) * ramp(0.15f, 0.5f, q));
            const V3 flight =
                mix(kSepia, kBrown, 0.45f + 0.25f * std::sin(30 * u)) * (0.9f + 0.1f * std::sin(70 * q));
            return {mix(coverts, flight, ramp(0.42f, 0.55f, u)) * (0.94f + 0.06f * m), 0.12f};
        });
        b.layer(-0.1f, false, [&](int i, int j) -> Paint {
            const float q = along(i), u = back(j);
            const V3 base = mix(kCream, kBuff, 0.3f + 0.3f * mottle(q, u));
            const V3 edged = mix(base, kSepia, 0.75f * ramp(0.82f, 0.97f, u));
            return {mix(edged, kSepia, 0.7f * bump((u - 0.2f) / 0.35f) * bump((q - 0.72f) / 0.2f)), 0.1f};
        });

        // The primaries fan out from the hand; the outermost continues it.
        for (int k = 0; k < 8; ++k) {
            const float f = static_cast<float>(k) / 7;
            const V3 root = mix(wrist, tip, 0.2f + 0.8f * f) + V3{0.12f, 0, 0};
            // On a spread wing the feathers fan from 1.39 radians at k = 0 to 0.28 at k = 7.
            // Folding narrows that fan to 0.3 of its width and turns it back with the hand.
            const float angle = std::lerp(1.05f, -0.06f, std::pow(f, 0.85f)) * (1 - 0.7f * fold_) +
                                handAngle + 0.084f * fold_;
            const V3 direction{-std::sin(angle), 0, std::cos(angle)},
                across{std::cos(angle), 0, std::sin(angle)};
            // The noise takes no side, so both wings get the same lengths; it shortens a feather
            // by 6% at most.
            const float length = (3.9f + 0.6f * std::sin(0.62f * kPi * f)) *
                                 (0.97f + 0.03f * noiseCorner(k, 0, key_ ^ 0x91C35F65u));
            // The outer feathers are half as wide as the inner ones, which leaves gaps like
            // fingers between their tips.
            const float width = 0.62f - 0.31f * ramp(0.25f, 0.8f, f);
            const int samples = b.count(9, 4);
            V3* at = b.sheet(samples, 3).data();
            for (int m = 0; m < samples; ++m) {
                const float g = static_cast<float>(m) / static_cast<float>(samples - 1);
                const float half = width * std::min(1.0f, 1.5f * g + 0.5f) * (1 - 0.7f * ramp(0.8f, 1, g));
                // Each feather lies 0.012 below the one before, so that overlapping ones do not
                // share a plane. Curl lifts mainly the tips of the outer ones.
                const float height =
                    -0.012f * static_cast<float>(k) - 0.05f + 0.25f * curl * g * g * ramp(0.3f, 0.9f, f);
                for (const float j : {-1.0f, 0.0f, 1.0f}) {
                    const V3 p = root + direction * (length * g) + across * (j * half);
                    *at++ = bent(p.x, p.z, height - 0.035f * std::abs(j));
                }
            }
            feather(0.9f, 0.16f, samples, [f](float g) {
                return mix(mix(kBrown, kSepia, 0.5f + 0.3f * std::sin(22 * g)), kSoot,
                           ramp(0.45f, 0.8f, g) * (0.6f + 0.4f * f));
            });
        }
    }

    const Wildlife::Critter& c;
    const std::array<float, 19>& a;
    Builder b;
    const std::uint32_t key_;
    // Must stay declared before fold_, whose initialiser reads it.
    const float beat_; // radians
    const float fold_; // 0 spread, 1 folded
};

} // namespace

// Appends to whatever the mesh already holds and does not clear it.
void poseHawk(const Wildlife::Critter& critter, WildMesh& mesh, float detail) {
    HawkBody(critter, mesh, detail).build();
}

} // namespace vyr::render
