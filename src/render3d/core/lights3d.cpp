// Smoke and sparks, the glow of lamps and the beams of headlights.
#include "render/cells.h"
#include "render3d/core/scene3d.h"
#include "render3d/core/switches.h"
#include "render3d/terrain/value_noise.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <numbers>

namespace vyr::render3d {

using Pipe = Card::Pipe;

namespace {

// Radians to the degrees in which the cards take their turn.
constexpr float kDegrees = 180 / std::numbers::pi_v<float>;
constexpr float kFireball = 64; // world pixels across, of a large one

// A blend that has no case here ends in the plain Alpha pipe, so a newly added one is drawn
// without complaint until it gets a line of its own.
Pipe pipeOf(render::EffectBlend blend) {
    return blend == render::EffectBlend::Additive  ? Pipe::Additive
           : blend == render::EffectBlend::Lighten ? Pipe::Light
           : blend == render::EffectBlend::SelfLit ? Pipe::AlphaUnlit
                                                   : Pipe::Alpha;
}

} // namespace

// Turns the particles into cards that face the camera. Map y becomes world z, and a particle's own
// z is added to the ground's height to give world y.
void Scene3D::addEffects(const render::Effects& effects) {
    SDL_GPUTexture* texture = cards.textureOf(effects.texture());
    if (!texture) return;
    const Vec3 right = view_.camera.right, up = view_.camera.up;
    for (const std::span<const render::Particle> list : effects.particles())
        for (const render::Particle& p : list) {
            if (particles3d && (p.flags & render::Particle::kFed3d)) continue;
            const auto [x, y, z] = p.at;
            float size = 0;
            SDL_FColor colour{};
            // The order counts: particleLook fills in size and colour, and the test for a nearly
            // invisible alpha reads what it left.
            if (!effects.particleLook(p, size, colour) || colour.a <= 0.002f || view_.pointHidden(x, y))
                continue;
            const Vec3 at{x, view_.terrain.height(x, y) + z + airLiftNear(x, y, z), y};
            float width = size, turn = p.angle;
            // A direction on the screen
            const auto seen = [&](Vec3 way) {
                // The parts of a world direction along the camera's right and up axes. Up is
                // negated because y grows downwards on the screen.
                return SDL_FPoint{formats::dot(way, right), -formats::dot(way, up)};
            };
            if (p.length > 0) width = p.length;
            if (p.groundAngle) {
                const SDL_FPoint along = seen({std::cos(p.angle), 0, std::sin(p.angle)});
                // Seen nearly end-on, a direction along the ground looks shorter, and the card
                // shrinks with it, but not below a fifth. With length 40 and a seen part of 0.1 it
                // is 8 wide, not 4.
                if (p.length > 0) width *= std::max(std::hypot(along.x, along.y), 0.2f);
                turn = std::atan2(along.y, along.x);
            } else if (p.streak) {
                // Speed is stored in map order with height last, so y and z change places here.
                const SDL_FPoint speed = seen({p.speed.x, p.speed.z, p.speed.y});
                // Without a length of its own a streak grows with its speed on the screen, between
                // one and six times its size. At size 4, a speed of 500 gives 15, 1000 would give
                // 30 and stops at 24, and 50 stays at 4.
                if (p.length <= 0)
                    width = std::max(std::min(0.03f * std::hypot(speed.x, speed.y), 6 * size), size);
                turn = std::atan2(speed.y, speed.x);
            }
            Cards::Look look{pipeOf(p.blend), {colour.r, colour.g, colour.b, colour.a}, 0, 6};
            render::Effects::texRect(p.tex, look.uv[0], look.uv[1], look.uv[2], look.uv[3]);
            // The last pair is the card's corner on the flat map, where height is taken off y. The
            // result is kept because list.back() may be changed only when a card was really added.
            const bool shown = cards.push(texture, at, {-width / 2, -size / 2, width, size, turn * kDegrees},
                                          look, {x - width / 2, y - z - size / 2});
            // Fire shines through the soot that it is mixed with, as it does in the flat view.
            if (shown && !particles3d && p.blend == render::EffectBlend::Additive)
                cards.list.back().depth -= kFireball;
        }
}

void Scene3D::addFlares(const render::SceneLights& lights) {
    SDL_GPUTexture* texture = cards.textureOf(lights.flareTexture());
    if (!texture) return;
    for (const render::Flare& flare : lights.flares) {
        // No cell under the flare means that it is off the map. Flyers out there keep their lights
        // although the point counts as hidden; anything else that is hidden is skipped.
        const bool beyond = !view_.world || !render::cellUnder(*view_.world, flare.x, flare.y);
        if (view_.pointHidden(flare.x, flare.y) && !(beyond && flare.airborne)) continue;
        const float fade = flare.airborne ? view_.flyerSeen(flare.x, flare.y) : 1;
        if (fade <= 0) continue;
        // The flare's size is half the width of its card: 12 gives a card 24 across.
        const float half = flare.size;
        const float lift = flare.flat ? airLiftNear(flare.x, flare.y, flare.height) : 0;
        if (cards.push(texture,
                       {flare.x, view_.terrain.height(flare.x, flare.y) + flare.height + lift, flare.y},
                       {-half, -half, 2 * half, 2 * half},
                       {Pipe::Additive,
                        {flare.red, flare.green, flare.blue, std::min(flare.intensity, 1.0f) * fade},
                        0,
                        flare.falloff},
                       {flare.x - half, flare.y - flare.height - half}))
            cards.list.back().air = flare.airborne;
    }
}

// Shafts of light along the beams: ribbons that face the camera and widen like a cone. Only those nearest to
// the middle of the view are shown.
void Scene3D::addBeams(const render::SceneLights& lights, float night, double seconds) {
    // These switches are read on the first call and kept until the program ends.
    static const bool off = isSet("VYR_BEAMS_OFF");
    static const std::size_t most = [] {
        // from_chars leaves the 96 alone when the text is empty or no number. Zero and negative
        // values become 1, so the cast below cannot wrap to a huge count.
        int wanted = 96;
        const std::string_view text = switchText("VYR_MAX_BEAMS");
        std::from_chars(text.data(), text.data() + text.size(), wanted);
        return static_cast<std::size_t>(std::max(wanted, 1));
    }();
    static const float gain = [] {
        const std::string_view text = switchText("VYR_SHAFT_GAIN");
        // Text that is no number gives a gain of 0, and then each shaft fails the strength test
        // below.
        return text.empty() ? 1.0f : std::strtof(text.data(), nullptr);
    }();
    SDL_GPUTexture* texture = cards.textureOf(lights.shaftTexture());
    if (!texture || off) return;
    struct Beam {
        const render::Lamp* lamp;
        // Squared, in map pixels: enough for comparing, and the fade at the rim works with the
        // same squares.
        float distance;
    };
    std::vector<Beam> beams;
    const Camera3D& camera = view_.camera;
    for (const render::Lamp& lamp : lights.lights) {
        if (lamp.shape != 1 || lamp.intensity < 0.02f || view_.pointHidden(lamp.x, lamp.y)) continue;
        const float x = lamp.x + lamp.dirX * lamp.reach / 2, y = lamp.y + lamp.dirY * lamp.reach / 2;
        const Vec3 middle{x, view_.terrain.height(x, y) + lamp.height, y};
        float screenX = 0, screenY = 0;
        if (!camera.project(middle, screenX, screenY)) continue;
        // How far the shaft may reach past its middle on the screen, so that one whose middle is
        // just outside still shows. For a reach of 100, focal 1000 and depth 500 it is 128 pixels.
        const float margin = lamp.reach * 0.6f * camera.focal / std::max(camera.depthOf(middle), 1.0f) + 8;
        if (screenX < -margin || screenY < -margin || screenX > static_cast<float>(camera.width) + margin ||
            screenY > static_cast<float>(camera.height) + margin)
            continue;
        beams.push_back(
            {&lamp, (x - camera.focusX) * (x - camera.focusX) + (y - camera.focusY) * (y - camera.focusY)});
    }
    // While no beam has to be left out, the cut stays so large that the fade below never starts.
    float cut = 1e30f;
    if (beams.size() > most) {
        // Moves the nearest ones to the front without sorting them. The element at index most is
        // then the nearest beam left out, and it has to be read before resize removes it.
        std::ranges::nth_element(beams, beams.begin() + static_cast<std::ptrdiff_t>(most), {},
                                 &Beam::distance);
        cut = beams[most].distance;
        beams.resize(most);
    }
    for (const auto& [lamp, distance] : beams) {
        float strength = std::min(lamp->intensity, 1.0f) * night * 0.85f * gain;
        // Beams close to the cut fade out, so that none vanishes at full strength when another
        // takes its place. With a cut of 10000, one at 7800 has half its strength.
        if (distance > 0.56f * cut) strength *= clamp01((cut - distance) / std::max(0.44f * cut, 1.0f));
        const float length = lamp->reach * 0.95f, endX = lamp->x + lamp->dirX * length,
                    endY = lamp->y + lamp->dirY * length;
        const Vec3 start{lamp->x, view_.terrain.height(lamp->x, lamp->y) + lamp->height, lamp->y};
        const Vec3 end{endX,
                       view_.terrain.height(endX, endY) +
                           std::max(0.3f * lamp->height + 0.5f * lamp->tilt * length, 1.5f),
                       endY};
        // The length test also keeps a direction from being taken from two points that nearly
        // coincide.
        if (strength < 0.004f || formats::length(end - start) < 4) continue;
        const Vec3 axis = formats::normalised(end - start);
        // Square to both the beam and the line to the camera, which turns the ribbon's face to the
        // viewer. Both factors have length 1, so the length of the product is the sine of the
        // angle between them.
        Vec3 side = formats::cross(axis, formats::normalised(camera.eye - (start + end) * 0.5f));
        const float across = formats::length(side),
                    facing = clamp01((across - 0.2f) / 0.35f); // not seen from its end
        // This has to come before the division: past it, across is above 0.2.
        if (facing <= 0) continue;
        side = side * (1 / across);
        strength *= facing;

        const float narrow = lamp->width * 0.8f + 1.5f, widens = length * std::tan(lamp->spread * 1.25f);
        // The lamp's id is scattered into a start of its own, so that neighbouring beams do not
        // drift in step. One round takes about 14 seconds.
        const double drift = static_cast<double>(lamp->id * 0x9E3779B1u >> 8) / (1 << 24) + seconds * 0.07;
        // Runs from 0.5 down towards 0 and jumps back, so the coordinates below stay within 0 to
        // 1. The jump goes unseen only if the two halves of the texture match.
        const auto scroll = static_cast<float>((1 - (drift - std::trunc(drift))) / 2);
        constexpr int kParts = 5;
        for (int i = 0; i < kParts; ++i) {
            Card card;
            card.texture = texture;
            card.pipe = Pipe::Additive;
            std::array<float, 2> along{};
            for (std::size_t k = 0; k < 2; ++k) {
                // The power makes the parts shorter near the lamp, where the brightness changes
                // fastest: their edges lie at about 0, 0.09, 0.25, 0.46, 0.72 and 1. Neighbours
                // share an edge, so no gap opens.
                const float u = std::pow(static_cast<float>(i + static_cast<int>(k)) / kParts, 1.5f);
                along[k] = u * 0.5f + scroll;
                const Vec3 at = start + (end - start) * u, out = side * ((narrow + widens * u) * 1.5f);
                card.corner[k] = at + out;
                card.corner[k + 2] = at - out;
                // Rises from 0.35 at the lamp to its full value within the first 4 percent of the
                // length, and is zero at the far end.
                const float fall = std::min(u / 0.06f + 0.35f, 1.0f) * std::pow(1 - u, 1.5f) / (1 + 2 * u);
                card.cornerAlpha[k] = card.cornerAlpha[k + 2] = fall;
            }
            // The copy, like groundX and groundZ, has to be taken before overGround moves the
            // corners.
            card.spos = card.corner;
            for (std::size_t k = 0; k < 4; ++k) {
                card.groundX[k] = card.corner[k].x;
                card.groundZ[k] = card.corner[k].z;
                // It leans: the ground would cut its lower half off along a hard line.
                card.corner[k] = view_.overGround(card.corner[k], 1.5f);
            }
            card.uv = {along[0], 0, along[1], 1};
            card.color = {lamp->red * strength, lamp->green * strength, lamp->blue * strength, 1};
            cards.list.push_back(card);
        }
    }
}

} // namespace vyr::render3d
