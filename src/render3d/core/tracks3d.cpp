// What vehicles and soldiers do to the ground under them: tracks pressed into it, and a dark touch where they
// stand.
#include "formats/data/templates.h"
#include "game/world/world.h"
#include "render3d/core/scene3d.h"
#include "render3d/core/switches.h"
#include "render3d/terrain/value_noise.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <format>
#include <numbers>
#include <string>
#include <utility>

namespace vyr::render3d {

using Tread = render::Effects::Tread;

namespace {

// -1 to 1, the same for a point in every frame.
float jitter(std::uint32_t serial, std::uint32_t which) {
    // Mixes the two numbers with unsigned arithmetic that is meant to wrap. The low 16 bits then
    // map 0 to -1 and 65535 to 1.
    std::uint32_t h = serial * 0x9E3779B1u + which * 0x9E37u;
    h = (h ^ h >> 16) * 0x7FEB352Du;
    h = (h ^ h >> 15) * 0x846CA68Bu;
    return static_cast<float>((h ^ h >> 16) & 0xFFFF) / 32767.5f - 1;
}

} // namespace

// Works out the contact of a type once and keeps it in contacts_. The type is used as an index
// unchecked, so it must not be negative; addTrackMarks() sees to that.
const TrackContact& Scene3D::contactOf(int type) {
    std::optional<TrackContact>& contact = contacts_[static_cast<std::size_t>(type)];
    if (contact) return *contact;
    contact.emplace();
    const std::string_view name = templates_.unitName(type);
    // Without a hook, or when it returns false, the fallback replaces whatever is in the contact
    // by then.
    if (!view_.hook || !view_.hook->unitTrackContact(type, *contact)) contact = fallbackTrackContact(name);
    static const bool log = isSet("VYR_TRACK_LOG");
    static std::array<bool, game::kUnitTypes> logged{};
    if (log && !std::exchange(logged[static_cast<std::size_t>(type)], true)) {
        std::string bands;
        for (const TrackContact::Band& band : contact->bands)
            bands += std::format(" {:f}/{:f}", band.centre, band.halfWidth);
        SDL_Log("3D track marks: %.*s pattern %d period %.1f depth %.2f bands%s",
                static_cast<int>(name.size()), name.data(), static_cast<int>(contact->pattern),
                static_cast<double>(contact->period), static_cast<double>(contact->depth), bands.c_str());
    }
    return *contact;
}

void Scene3D::addTrackMarks(SDL_GPUTexture* picture) {
    static const bool off = isSet("VYR_TRACKS_OFF");
    const std::vector<Tread>& ring = effects_->treads();
    if (off || !picture || effects_->lastTread() == 0) return;
    for (const Tread& to : ring) {
        // Serial 0 is a slot not yet used. A point whose before is 0 begins a mark, so no strip
        // ends there.
        if (to.serial == 0 || to.before == 0 || to.type < 0) continue;
        // A point's slot is its serial modulo the ring's size. In a ring of 1000, serial 1200 is
        // in slot 200 until 2200 takes it, which the comparison of serials below detects.
        const Tread& from = ring[to.before % ring.size()];
        if (from.serial == to.before) addTrack(from, to, picture); // else it was overwritten
    }
}

// The strip between two points of a mark.
void Scene3D::addTrack(const Tread& from, const Tread& to, SDL_GPUTexture* picture) {
    constexpr float kLife = 45, kFades = 11.25f, kFarthest = 24;
    // Full until an age of 11.25, then eased to 0 at 45. A point also fades by its place in the
    // ring: from 60 percent of the ring's length behind the newest on it weakens, to half at 80
    // percent and 0 at 100, so that strips do not vanish at a stroke.
    const auto strength = [&](const Tread& tread) {
        if (tread.age >= kLife) return 0.0f;
        float left = 1 - smoothstep(clamp01((tread.age - kFades) / (kLife - kFades)));
        // The oldest points are about to be overwritten.
        const float worn = static_cast<float>(effects_->lastTread() - tread.serial) /
                           static_cast<float>(effects_->treads().size());
        if (worn > 0.6f) left *= std::max(0.0f, (1 - worn) / 0.4f);
        return 0.9f * left * tread.grip;
    };
    // The very first point of a mark gets 0.3 of its strength, so that the mark starts softly.
    const float start = strength(from) * (from.before == 0 ? 0.3f : 1), end = strength(to);
    // Two points more than 24 apart are not joined. A strip goes for being hidden only when both
    // of its ends are.
    if ((start < 0.004f && end < 0.004f) || std::hypot(to.x - from.x, to.y - from.y) > kFarthest ||
        (view_.pointHidden(to.x, to.y) && view_.pointHidden(from.x, from.y)))
        return;
    const Terrain& terrain = view_.terrain;
    const Vec3 middle{(from.x + to.x) / 2, terrain.height((from.x + to.x) / 2, (from.y + to.y) / 2),
                      (from.y + to.y) / 2};
    float screenX = 0, screenY = 0;
    // Just the middle is tested, so the margin has to allow for the rest of the strip: 96 world
    // pixels at the scale there, and 32 on the screen.
    if (!view_.camera.project(middle, screenX, screenY) ||
        cards.offScreen(screenX, screenY, 96 * view_.pixelsPerWorldPixel(middle) + 32))
        return;

    const TrackContact& contact = contactOf(to.type);
    float u0 = 0, u1 = 1;
    trackColumnU(to.onSpot ? TrackPattern::Smooth : contact.pattern, kTrackTextureWidth, u0, u1);
    for (const TrackContact::Band& band : contact.bands) {
        struct End {
            SDL_FPoint inner, outer;
            float v;
        };
        // The jitter depends only on the point's serial, so a strip and the next one get the same
        // edge at the point they share and no gap opens. Half widths come out at 1.6 times the
        // band's, give or take 6 percent: 2 becomes 3.01 to 3.39. For v, a band at centre 6 with
        // turned at 0.5 has run 3 less than travel.
        const auto endOf = [&](const Tread& tread) {
            const float centre = band.centre + 0.12f * band.halfWidth * jitter(tread.serial, 1),
                        half = 1.6f * band.halfWidth * (1 + 0.06f * jitter(tread.serial, 2));
            const float acrossX = -std::sin(tread.angle), acrossZ = std::cos(tread.angle);
            const auto at = [&](float side) {
                return SDL_FPoint{tread.x + acrossX * side, tread.y + acrossZ * side};
            };
            // The inner side of a bend is shorter.
            return End{at(centre - half), at(centre + half),
                       (tread.travel - centre * tread.turned) / contact.period};
        };
        const End a = endOf(from), b = endOf(to);
        // The sum of both ends' directions across. Ends that point opposite ways cancel out, and
        // such a strip is skipped below since it has no direction to normalise.
        float acrossX = a.outer.x - a.inner.x + b.outer.x - b.inner.x,
              acrossZ = a.outer.y - a.inner.y + b.outer.y - b.inner.y;
        const float width = std::hypot(acrossX, acrossZ);
        if (width < 0.0001f) continue;
        acrossX /= width;
        acrossZ /= width;
        float alongX = (b.inner.x + b.outer.x - a.inner.x - a.outer.x) / 2,
              alongZ = (b.inner.y + b.outer.y - a.inner.y - a.outer.y) / 2;
        // Over less than 0.3 the way between the ends is too short to give a direction, so it is
        // taken at a right angle to the one across. At angle 0 across is (0, 1), which gives along
        // as (1, 0).
        if (const float length = std::hypot(alongX, alongZ); length > 0.3f) {
            alongX /= length;
            alongZ /= length;
        } else {
            alongX = acrossZ;
            alongZ = -acrossX;
        }
        // For this pipe the colour carries no colour: it holds the sun's part across, along and
        // upwards, each moved from -1..1 to 0..1, and the depth of the track as the fourth value.
        Card card;
        card.texture = picture;
        card.pipe = Card::Pipe::Relief;
        // Both corners of the older point, then both of the newer; cornerAlpha below relies on
        // this order.
        const std::array<SDL_FPoint, 4> corners{a.inner, a.outer, b.inner, b.outer};
        for (std::size_t k = 0; k < 4; ++k) {
            const auto [x, z] = corners[k];
            // Each corner takes the ground's height at its own place, so the strip follows a
            // slope, and is lifted a little to stay clear of the ground.
            card.corner[k] = {x, terrain.height(x, z) + 0.9f, z};
            card.spos[k] = card.corner[k] + Vec3{0, 1.5f, 0};
            card.groundX[k] = x;
            card.groundZ[k] = z;
        }
        card.uv = {u0, a.v, u1, b.v};
        card.cornerAlpha = {start, start, end, end};
        // The sun as the strip sees it.
        card.color = {0.5f + 0.5f * (acrossX * sun.x + acrossZ * sun.z),
                      0.5f + 0.5f * (alongX * sun.x + alongZ * sun.z), 0.5f + 0.5f * sun.y, contact.depth};
        cards.list.push_back(card);
    }
}

// --- Where units stand -------------------------------------------------------------------------------------

void Scene3D::addContactShadows(const game::World& world, SDL_GPUTexture* disc) {
    constexpr std::uint32_t kElsewhere =
        game::unit::Hidden | game::unit::Carried | game::unit::Airborne | game::unit::Cloaked;
    if (hidesUnits()) return;
    for (const game::Side& side : world.sides)
        for (const game::Unit& unit : liveUnits(side)) {
            const auto type = static_cast<int>(unit.type);
            // Positions are fixed point with 16 bits of fraction; the shift drops the fraction.
            const auto x = static_cast<float>(unit.x >> 16), y = static_cast<float>(unit.y >> 16);
            // The range of type is checked here, before it is used to look up the template.
            if ((unit.flags & kElsewhere) || unit.cloakTimer != 0 || type >= game::kUnitTypes) continue;
            const formats::UnitTemplate& traits = templates_.unit(type);
            if (traits.kind == game::kind::Worm || view_.pointHidden(x, y)) continue;
            const auto [width, length] = contactSize(type);
            const render::Effects::UnitVisual* visual =
                effects_ ? effects_->unitVisual(side.index, static_cast<int>(unit.slot)) : nullptr;
            // Both sources count 32 steps to a full turn, which is why pi / 16 turns them into
            // radians below: 8 gives a right angle.
            const float facing = visual ? visual->facing : static_cast<float>(unit.facing & 31);
            // Ambient occlusion already darkens the foot of things, so the disc is weakened with
            // it: 0.42 becomes 0.23.
            const float alpha = (traits.isInfantry ? 0.3f : 0.42f) * (options_->ambientOcclusion ? 0.55f : 1);
            cards.groundQuad(disc, {x, y}, 1.55f * width, 1.5f * length,
                             facing * std::numbers::pi_v<float> / 16,
                             {Card::Pipe::Alpha, {0.03f, 0.025f, 0.03f, alpha}}, false);
        }
}

// Half the size of what touches the ground.
SDL_FPoint Scene3D::contactSize(int type) {
    if (templates_.unit(type).isInfantry) return {2.6f, 2.6f};
    TrackContact contact;
    float width = 8;
    // models() is asked before the hook is used. Without models, or without bands, the width stays
    // 8.
    if (view_.models() && view_.hook->unitTrackContact(type, contact) && !contact.bands.empty()) {
        width = 0;
        for (const TrackContact::Band& band : contact.bands)
            width = std::max(width, std::abs(band.centre) + band.halfWidth);
        // The farthest edge of any band counts: centre -7 and half width 2 give 9, and a length of
        // 11.7. The limits keep odd contacts from making a tiny or huge shadow.
        width = std::clamp(width, 5.0f, 15.0f);
    }
    return {width, 1.3f * width};
}

} // namespace vyr::render3d
