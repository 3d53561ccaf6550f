// Everything becomes a quad of one texture, and all quads of one way of blending one draw.
#include "render/effects/effect_maths.h"
#include "render/effects/effects.h"
#include "switches/switches.h"

#include <SDL3/SDL_log.h>

#include <cmath>

namespace vyr::render {

using fx::clamp01;

namespace {

// Turns tread prints, ground marks, particles and lights into textured quads and draws them with
// few calls. The passes drawGround, drawMarks and drawAir place things on the screen through the
// camera, and quad appends six vertices for each to the shared batch that fits its blending.
// Flushing draws a batch and empties it, so each pass must flush what it filled before the next
// one adds to it. The two larger passes flush alpha first, then lighten, then additive. Apart from
// that, drawPost tones the finished picture, and buildHaze fills a mesh for its caller without
// drawing it.
constexpr float kTreadLife = 9;
constexpr Colour kTreadColour = rgba(48, 36, 24);

// SDL_BLENDMODE_INVALID where the renderer knows no such mode.
SDL_BlendMode lightenMode() {
    // Composed once, at the first call. The source is multiplied by the picture and the picture
    // added, which gives picture * (1 + source): 0.4 under a light of 0.5 becomes 0.6, and black
    // changes nothing. The alpha of the target stays as it was.
    static const SDL_BlendMode mode =
        SDL_ComposeCustomBlendMode(SDL_BLENDFACTOR_DST_COLOR, SDL_BLENDFACTOR_ONE, SDL_BLENDOPERATION_ADD,
                                   SDL_BLENDFACTOR_ZERO, SDL_BLENDFACTOR_ONE, SDL_BLENDOPERATION_ADD);
    return mode;
}

Colour colourNow(const Particle& p, float t) {
    const auto [from, to] = p.colour;
    // Holding wins over easing and ignores the second colour. At t = 0.9 the factor is 4 * 0.1, so
    // 40% of the opacity is left.
    if (p.flags & Particle::kHoldColour) return fx::faded(from, std::min(4 * (1 - t), 1.0f) * alphaOf(from));
    // Squared, half of the life has made a quarter of the change.
    const float share = p.flags & Particle::kEaseColour ? t * t : t;
    const auto mix = [&](std::uint8_t a, std::uint8_t b) {
        // colourOf cuts off fractions, so the half added here makes it round to the nearest value.
        return static_cast<float>(a) + (static_cast<float>(b) - static_cast<float>(a)) * share + 0.5f;
    };
    return fx::colourOf(mix(redOf(from), redOf(to)), mix(greenOf(from), greenOf(to)),
                        mix(blueOf(from), blueOf(to)), mix(alphaOf(from), alphaOf(to)));
}

// Here alpha is a factor from 0 to 1 on the opacity the colour already has, whereas fx::faded
// replaces the opacity with a value from 0 to 255.
SDL_FColor faded(Colour colour, float alpha) {
    SDL_FColor result = floatColour(colour);
    result.a *= alpha;
    return result;
}

// Compares with the width and height alone, so x and y count from the viewport's own corner. With
// a reach of 40, something at x = -30 is still drawn.
bool outside(float x, float y, float reach, const SDL_Rect& view) {
    return x < -reach || y < -reach || x > static_cast<float>(view.w) + reach ||
           y > static_cast<float>(view.h) + reach;
}

} // namespace

// --- Quads -------------------------------------------------------------------------------------------------

void Effects::quad(std::vector<SDL_Vertex>& batch, float x, float y, float halfLength, float halfWidth,
                   float angle, SDL_FColor shade, Tex tex) {
    // (ax, ay) runs along the quad and (bx, by) across it, a quarter turn further. Unturned quads
    // skip the sine and cosine.
    const float c = angle == 0 ? 1 : std::cos(angle), s = angle == 0 ? 0 : std::sin(angle);
    const float ax = c * halfLength, ay = s * halfLength, bx = -s * halfWidth, by = c * halfWidth;
    float left = 0, top = 0, right = 0, bottom = 0;
    texRect(tex, left, top, right, bottom);
    const SDL_Vertex corners[4] = {{{x - ax - bx, y - ay - by}, shade, {left, top}},
                                   {{x + ax - bx, y + ay - by}, shade, {right, top}},
                                   {{x + ax + bx, y + ay + by}, shade, {right, bottom}},
                                   {{x - ax + bx, y - ay + by}, shade, {left, bottom}}};
    // Two triangles that share the diagonal from corner 0 to corner 2. drawParticle relies on
    // there being exactly six vertices for a quad.
    for (const int i : {0, 1, 2, 0, 2, 3}) batch.push_back(corners[i]);
}

// SelfLit shares the alpha batch, so both kinds overlap in the order they were added. What sets
// SelfLit apart is that drawParticle leaves its vertices untinted.
std::vector<SDL_Vertex>& Effects::batchOf(EffectBlend blend) {
    return blend == EffectBlend::Alpha || blend == EffectBlend::SelfLit ? alphaBatch_
           : blend == EffectBlend::Additive                             ? addBatch_
                                                                        : lightBatch_;
}

void Effects::flush(std::vector<SDL_Vertex>& batch, EffectBlend blend) {
    if (texture_ && !batch.empty()) {
        // Lighten starts out as additive too, which is what remains if the custom mode is refused
        // below.
        SDL_BlendMode mode = blend == EffectBlend::Alpha ? SDL_BLENDMODE_BLEND : SDL_BLENDMODE_ADD;
        if (blend == EffectBlend::Lighten && customBlendOk_) {
            // Once this fails, the flag keeps later flushes from trying and logging again, and
            // drawLight reads it to lay each light on once.
            customBlendOk_ = SDL_SetTextureBlendMode(texture_.get(), lightenMode());
            if (customBlendOk_)
                mode = lightenMode();
            else
                SDL_Log("Effects: no custom blend mode (%s), lights fall back to additive", SDL_GetError());
        }
        if (blend == EffectBlend::Lighten && !customBlendOk_) {
            // Adding ignores how dark the picture is, where lightening scales with it, so the
            // fallback is held back: 0.8 becomes 0.36.
            for (SDL_Vertex& vertex : batch) {
                vertex.color.r *= 0.45f;
                vertex.color.g *= 0.45f;
                vertex.color.b *= 0.45f;
            }
        }
        // All batches share this one texture, so its mode has to be set before each draw.
        SDL_SetTextureBlendMode(texture_.get(), mode);
        SDL_RenderGeometry(renderer_, texture_.get(), batch.data(), static_cast<int>(batch.size()), nullptr,
                           0);
    }
    // Emptied even when there was no texture to draw with, or the quads would pile up from frame
    // to frame.
    batch.clear();
}

// --- The passes --------------------------------------------------------------------------------------------

void Effects::treadMarks(std::vector<GroundMark>& out) const {
    if (lastTread_ == 0) return;
    for (const Tread& tread : treads_) {
        if (!tread.print || tread.age >= kTreadLife) continue;
        // The share of life left is squared for the opacity: a fresh print has 71 of 255, one of
        // 4.5 seconds has 17.
        const float c = std::cos(tread.angle), s = std::sin(tread.angle), left = 1 - tread.age / kTreadLife;
        const Colour colour = fx::faded(kTreadColour, 255 * 0.28f * left * left);
        // One print on each side, 5 pixels from the middle line and 6 behind the recorded place
        // along its angle.
        for (const float side : {-5.0f, 5.0f})
            out.push_back({tread.x - 6 * c + side * s, tread.y - 6 * s - side * c, 2.6f, 1.5f, tread.angle,
                           Tex::Print, EffectBlend::Alpha, colour});
    }
}

void Effects::drawGround(const Camera& camera) {
    // treadMarks appends, so last time's marks must go first. The member keeps its memory for the
    // next frame.
    treadScratch_.clear();
    treadMarks(treadScratch_);
    for (const GroundMark& mark : treadScratch_)
        quad(alphaBatch_, camera.exactX(mark.x), camera.exactY(mark.y), mark.halfLength * camera.zoom,
             mark.halfWidth * camera.zoom, mark.angle, floatColour(mark.colour), mark.tex);
    flush(alphaBatch_, EffectBlend::Alpha);
}

void Effects::drawMarks(const Camera& camera) {
    if (marks_.empty()) return;
    for (const GroundMark& mark : marks_)
        quad(batchOf(mark.blend), camera.exactX(mark.x), camera.exactY(mark.y), mark.halfLength * camera.zoom,
             mark.halfWidth * camera.zoom, mark.angle, floatColour(mark.colour), mark.tex);
    flush(alphaBatch_, EffectBlend::Alpha); // the tint of the hour comes over them with the ground
    // Lighten multiplies what is already painted, so it comes after the alpha marks to light them
    // too, and before the additive ones, whose glow it would otherwise raise again.
    flush(lightBatch_, EffectBlend::Lighten);
    flush(addBatch_, EffectBlend::Additive);
}

void Effects::drawAir(const Camera& camera) {
    SDL_Rect view{};
    SDL_GetRenderViewport(renderer_, &view);
    // Within a batch later quads cover earlier ones, so the alpha quads of the second list lie
    // over those of the first.
    for (const std::span<const Particle> list : particles())
        for (const Particle& particle : list) drawParticle(particle, camera, view);
    for (const EffectLight& light : lights_) drawLight(light, camera, view);
    flush(alphaBatch_, EffectBlend::Alpha);
    flush(lightBatch_, EffectBlend::Lighten);
    flush(addBatch_, EffectBlend::Additive);
}

bool Effects::hideParticles() {
    // Read once, so changing the switch while running has no effect. Unset, empty or beginning
    // with 0 means shown: "1" hides, "0" and "01" do not.
    static const bool hidden = [] {
        const char* value = switchValue("VYR_FX_HIDE");
        return value && *value && *value != '0';
    }();
    return hidden;
}

// These are views, not copies: use them before either list changes. Hidden particles give two
// empty spans, while drawAir still draws the lights.
std::array<std::span<const Particle>, 2> Effects::particles() const {
    if (hideParticles()) return {};
    return {looks_, particles_};
}

bool Effects::particleLook(const Particle& p, float& size, SDL_FColor& colour) const {
    // Still waiting: size and colour are left untouched, so the caller must not use them.
    if (p.age < 0) return false;
    const float t = p.age / p.life, left = 1 - t;
    // Grows fast at first and then slows. From 10 to 50, half of the life already gives 40.
    size = p.size[0] + (p.size[1] - p.size[0]) * (1 - left * left);
    Colour now = colourNow(p, t);
    // The opacity is worked into the colour instead: red 200 at opacity 128 becomes 100, and a
    // fully faded particle turns black, which lightens nothing.
    if (p.blend == EffectBlend::Lighten) // this mode knows no opacity
        now = withAlpha(fx::times(now, alphaOf(now) / 255.0f), 255);
    // Smoke fades in over the first 12% of its life, so that it doesn't pop up at full strength.
    float alpha = p.tex == Tex::Smoke && t < 0.12f ? t / 0.12f : 1;
    if (p.lifeCap > 0 || p.seeThrough > 0) alpha *= budgetAlpha(p);
    colour = faded(now, alpha);
    return true;
}

void Effects::drawParticle(const Particle& p, const Camera& camera, const SDL_Rect& view) {
    float size = 0;
    SDL_FColor colour{};
    if (!particleLook(p, size, colour)) return;
    size *= camera.zoom;
    // Height is taken off y, because y grows down the screen.
    const float x = camera.exactX(p.at.x), y = camera.exactY(p.at.y - p.at.z);
    // The reach is the full size, not half, which leaves room for turning: the corner of a square
    // is 0.71 of its size from the middle.
    if (outside(x, y, std::max(p.length * camera.zoom, size), view)) return;

    float halfLength = size / 2, angle = p.angle;
    // A fixed length takes precedence over streaking and keeps the particle's own angle.
    if (p.length > 0) {
        halfLength = p.length * camera.zoom / 2;
    } else if (p.streak) {
        const float vx = p.speed.x * camera.zoom, vy = (p.speed.y - p.speed.z) * camera.zoom;
        // As long as 0.03 seconds of travel, but between one and six times the size. At size 4, a
        // speed of 500 gives 15 pixels, 1000 is held to 24 and 100 is raised to 4.
        halfLength = std::max(std::min(0.03f * std::hypot(vx, vy), 6 * size), size) / 2;
        angle = std::atan2(vy, vx);
    }
    std::vector<SDL_Vertex>& batch = batchOf(p.blend);
    quad(batch, x, y, halfLength, size / 2, angle, colour, p.tex);
    if (tintOn && p.blend == EffectBlend::Alpha) {
        // The quad just added is the last six vertices, so nothing may be appended between that
        // call and this loop.
        for (std::size_t i = batch.size() - 6; i < batch.size(); ++i) {
            batch[i].color.r *= tint[0];
            batch[i].color.g *= tint[1];
            batch[i].color.b *= tint[2];
        }
    }
}

void Effects::drawLight(const EffectLight& light, const Camera& camera, const SDL_Rect& view) {
    const float x = camera.exactX(light.x), y = camera.exactY(light.y), size = light.size * camera.zoom;
    if (outside(x, y, size, view)) return;
    // Opacity serves as strength here. At 128 the factor is 0.8 and red 200 becomes 160; at 255 it
    // is 1.6 and channels stop at 255.
    const float strength = alphaOf(light.colour) / 255.0f * 1.6f;
    const Colour colour = withAlpha(fx::times(light.colour, strength), 255);
    if (!tintOn) return quad(lightBatch_, x, y, size / 2, size / 2, 0, floatColour(colour), Tex::Light);

    // The dark of the night has dimmed what the light falls on, so it must be stronger by as much. Above its
    // own full strength it is laid on in several passes.
    std::array<float, 3> rgb{static_cast<float>(redOf(colour)), static_cast<float>(greenOf(colour)),
                             static_cast<float>(blueOf(colour))};
    // The floor of 0.25 limits the gain to four times and avoids dividing by zero. Full red under
    // a tint of 0.5 gives 2.
    for (std::size_t i = 0; i < 3; ++i) rgb[i] = rgb[i] / 255 / std::max(tint[i], 0.25f);
    const float peak = std::max({rgb[0], rgb[1], rgb[2]});
    // One pass can at most double the picture. The split relies on multiplying, so the additive
    // fallback gets a single pass.
    const int passes = !customBlendOk_ || peak <= 1 ? 1 : peak <= 3 ? 2 : 3;
    for (float& value : rgb) {
        // Passes multiply up, so each takes the root of the whole gain: a value of 3 means four
        // times as bright, and two passes of 1 double it twice. 7 is the most that three passes
        // can reach.
        if (passes > 1) value = std::pow(std::min(value, 7.0f) + 1, 1 / static_cast<float>(passes)) - 1;
        value = std::min(value, 1.0f) * 255 + 0.5f;
    }
    for (int i = 0; i < passes; ++i)
        quad(lightBatch_, x, y, size / 2, size / 2, 0, floatColour(fx::colourOf(rgb[0], rgb[1], rgb[2])),
             Tex::Light);
}

// A warm tint over everything, and darker corners.
void Effects::drawPost(int w, int h) {
    const SDL_FRect all{0, 0, static_cast<float>(w), static_cast<float>(h)};
    const DrawStateGuard guard(renderer_);
    // Multiplying can only darken: white becomes 255, 250, 241. This mode applies to the filled
    // rectangle; the texture drawn after it uses its own.
    SDL_SetRenderDrawBlendMode(renderer_, SDL_BLENDMODE_MOD);
    SDL_SetRenderDrawColor(renderer_, 255, 250, 241, 255);
    SDL_RenderFillRect(renderer_, &all);
    if (postTexture_) SDL_RenderTexture(renderer_, postTexture_.get(), nullptr, &all);
}

// --- Refraction --------------------------------------------------------------------------------------------

// The picture behind each sonic beam, as a mesh whose corners look a little aside.
void Effects::buildHaze(std::vector<SDL_Vertex>& vertices, std::vector<int>& indices, const Project& project,
                        float w, float h, bool calmMiddle) const {
    vertices.clear();
    indices.clear();
    if (w <= 0 || h <= 0) return;
    // Tied to the division by 4 below, which spreads nine columns evenly from -1 to 1. Change both
    // together.
    constexpr int kColumns = 9;
    for (const SonicBeam& beam : beams_) {
        const float dx = beam.endX - beam.startX, dy = beam.endY - beam.startY, length = std::hypot(dx, dy);
        // While age is negative the effect grows over 0.1 seconds of beam.time; from age 0 it
        // fades over 0.45.
        const float strength =
            beam.age < 0 ? std::min(beam.time / 0.1f, 1.0f) : std::max(1 - beam.age / 0.45f, 0.0f);
        // Also keeps the division by length below away from zero.
        if (length < 3 || strength <= 0) continue;
        const float ux = dx / length, uy = dy / length, sideX = -uy, sideY = ux;
        // The mesh runs 12 pixels past both ends, in rows about 5 pixels apart. A length of 176
        // gives 40 parts and 41 rows; beyond 200 parts the rows grow longer instead.
        const float whole = length + 24;
        const int parts = std::clamp(static_cast<int>(whole / 5), 2, 200);
        const float clockNow = static_cast<float>(clock) + beam.phase;
        const auto first = static_cast<int>(vertices.size());
        bool shown = true;
        for (int row = 0; row <= parts && shown; ++row) {
            const float r = static_cast<float>(row) * whole / static_cast<float>(parts) - 12;
            // Three waves along the beam: the first and third travel towards its end, the second
            // back towards its start, so the pattern doesn't simply slide along.
            const float p0 = 0.21f * r - 9 * clockNow, p1 = 0.5f * r + 13 * clockNow,
                        p2 = 0.33f * r - 11 * clockNow;
            const float halfWidth = r < 0 ? 18.2f : 26 * (0.7f + 0.3f * std::min(r / 80, 1.0f));
            // Falls to zero at the first and last row, as the weight below does at the side edges.
            // There the mesh shows the picture unmoved, and no seam appears.
            const float rowWeight = smoothstep((length + 12 - r) / 18) * smoothstep((r + 12) / 24);
            for (int column = 0; column < kColumns; ++column) {
                const float part = static_cast<float>(column) / 4 - 1, a = part * halfWidth;
                float weight = (1 - part * part) * (1 - part * part);
                // The middle keeps 30% of the shift, rising to all of it 9 pixels to either side.
                if (calmMiddle) weight *= 0.3f + 0.7f * std::min(std::abs(a) / 9, 1.0f);
                const float reach = 2.6f * weight * rowWeight * strength;
                const float across =
                    reach * (0.6f * std::sin(0.17f * a + p0) + 0.4f * std::sin(-0.31f * a + p1));
                const float along = reach / 2 * std::sin(0.23f * a + p2 + 1.3f);
                const float x = beam.startX + ux * r + sideX * a, y = beam.startY + uy * r + sideY * a;
                SDL_FPoint at{}, seen{};
                // `at` is where the corner is drawn, `seen` is where it takes its picture from. If
                // either can't be projected, the whole beam is dropped.
                if (!project(x, y, at.x, at.y) || !project(x + ux * along + sideX * across,
                                                           y + uy * along + sideY * across, seen.x, seen.y)) {
                    shown = false;
                    break;
                }
                vertices.push_back({at, {1, 1, 1, 1}, {seen.x / w, seen.y / h}});
            }
        }
        if (!shown) {
            // Takes back the rows already added. Its indices are written only after this check, so
            // there are none to undo.
            vertices.resize(static_cast<std::size_t>(first));
            continue;
        }
        for (int row = 0; row < parts; ++row) {
            for (int column = 0; column + 1 < kColumns; ++column) {
                // Vertices lie row by row, so the same column one row on is kColumns further.
                // Counting from `first` lets all beams share one vertex list.
                const int v = first + row * kColumns + column;
                indices.insert(indices.end(),
                               {v, v + kColumns, v + 1, v + 1, v + kColumns, v + kColumns + 1});
            }
        }
    }
}

} // namespace vyr::render
