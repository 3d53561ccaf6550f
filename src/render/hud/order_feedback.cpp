/*
 * Keeps the short-lived marks that answer orders and draws the modern ones. Puffs live in a fixed
 * pool and markers in a growing list; the add functions start them, update ages both and removes
 * markers whose time is up. drawModern turns the markers and the hover cross into shapes through
 * Brush, which works in world pixels and converts each vertex with the toScreen callback; it
 * leaves the puffs out. Marks on units and buildings store side and slot instead of a place, so
 * their target is looked up anew at each draw.
 */
#include "render/hud/order_feedback.h"

#include "game/world/world.h"
#include "render/battlefield/noise.h"
#include "render/drawing.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

namespace vyr::render {

using game::World;
using Mark = OrderFeedback::Mark;
using ToScreen = OrderFeedback::ToScreen;

namespace {

constexpr double kPuffStep = 1.0 / 60;
constexpr float kHoverSeconds = 0.45f;

// Shared by update, which removes a mark at this age, and by the draw functions, which divide the
// age by it. A changed length therefore stretches the whole animation and does not cut it short.
float secondsOf(Mark kind) {
    switch (kind) {
    case Mark::AttackUnit:
    case Mark::AttackBuilding: return 0.75f;
    case Mark::Outside: return 0.8f;
    default: return 0.6f;
    }
}

SDL_FColor withStrength(SDL_FColor colour, float alpha) {
    colour.a = alpha;
    return colour;
}

// Shapes on the ground, in world pixels. One that cannot be shown whole is left out.
struct Brush {
    SDL_Renderer* renderer;
    // Held by reference, so a Brush must not outlive the callback; drawModern makes a new one for
    // each call.
    const ToScreen& toScreen;

    bool vertex(float x, float y, const SDL_FColor& colour, SDL_Vertex& out) const {
        out.color = colour;
        return toScreen(x, y, out.position.x, out.position.y);
    }

    // Builds a band from 33 pairs of vertices, the inner one at the even index and the outer one
    // at the odd. The last pair repeats the first angle, which closes the band without wrapping
    // the indices. An inner radius of 0 gives a filled disc, and a flatness below 1 squashes the
    // shape vertically.
    void ring(float x, float y, float inner, float outer, const SDL_FColor& colour, float flatness) const {
        constexpr int kSides = 32;
        std::array<SDL_Vertex, 2 * (kSides + 1)> vertices{};
        std::array<int, 6 * kSides> indices{};
        for (int i = 0; i <= kSides; ++i) {
            const float angle = static_cast<float>(i) * 2 * std::numbers::pi_v<float> / kSides;
            const float dx = std::cos(angle), dy = std::sin(angle) * flatness;
            const auto at = static_cast<std::size_t>(2 * i);
            if (!vertex(x + dx * inner, y + dy * inner, colour, vertices[at]) ||
                !vertex(x + dx * outer, y + dy * outer, colour, vertices[at + 1]))
                return;
        }
        // Each segment is two triangles that share an edge: the first uses vertices 0, 1, 2 and 1,
        // 3, 2, the next one starts at 2.
        for (int i = 0; i < kSides; ++i) {
            const int at = 2 * i;
            std::ranges::copy(std::array{at, at + 1, at + 2, at + 1, at + 3, at + 2},
                              indices.begin() + std::ptrdiff_t{6} * i);
        }
        SDL_RenderGeometry(renderer, nullptr, vertices.data(), static_cast<int>(vertices.size()),
                           indices.data(), static_cast<int>(indices.size()));
    }

    // Each bar is a rectangle turned by 45 degrees that reaches size from the centre both ways.
    // For size 7, along is about 4.95 on each axis. Nothing is drawn until both bars have been
    // converted, so half a cross cannot appear.
    void cross(float x, float y, float size, float halfWidth, const SDL_FColor& colour) const {
        const float along = size * std::numbers::sqrt2_v<float> / 2;
        const float aside = halfWidth * std::numbers::sqrt2_v<float> / 2;
        std::array<SDL_Vertex, 8> vertices{};
        for (std::size_t bar = 0; bar < 2; ++bar) {
            // Flipping x turns the first diagonal into the other one.
            const float mirror = bar == 0 ? 1 : -1;
            const std::array<SDL_FPoint, 4> corners{{{-along + aside, -along - aside},
                                                     {along + aside, along - aside},
                                                     {along - aside, along + aside},
                                                     {-along - aside, -along + aside}}};
            for (std::size_t i = 0; i < 4; ++i)
                if (!vertex(x + mirror * corners[i].x, y + corners[i].y, colour, vertices[4 * bar + i]))
                    return;
        }
        static constexpr std::array<int, 12> kIndices{0, 1, 2, 0, 2, 3, 4, 5, 6, 4, 6, 7};
        SDL_RenderGeometry(renderer, nullptr, vertices.data(), 8, kIndices.data(), 12);
    }
};

// Two rings that close in on the point of an order.
void drawGroundMark(const Brush& brush, const OrderFeedback::Marker& mark) {
    constexpr float kFlat = 0.75f;
    const float t = std::clamp(mark.age / secondsOf(mark.kind), 0.0f, 1.0f);
    // Full strength up to 0.6 of the mark's life, then a straight fade to nothing: at t = 0.8 it
    // is 0.5.
    const float strength = t < 0.6f ? 1 : 1 - (t - 0.6f) / 0.4f;
    const SDL_FColor colour = mark.kind == Mark::Move         ? SDL_FColor{0.45f, 1, 0.45f, 1}
                              : mark.kind == Mark::AttackCell ? SDL_FColor{1, 0.32f, 0.22f, 1}
                                                              : SDL_FColor{1, 0.58f, 0.12f, 1};
    const SDL_FColor bright = withStrength(colour, 0.95f * strength);
    const float radius = 16 - 11 * easeOut(t);
    // The dark ring is a shadow, one world pixel right and down. It has to be drawn first or it
    // would cover the bright one.
    brush.ring(mark.x + 1, mark.y + 1, radius - 1.5f, radius + 1, {0, 0, 0, 0.45f * strength}, kFlat);
    brush.ring(mark.x, mark.y, radius - 1.2f, radius + 0.6f, bright, kFlat);
    // The second ring starts a quarter of the way in, and its own progress is stretched to run
    // from 0 to 1: t = 0.625 gives 0.5.
    if (t > 0.25f) {
        const float second = 14 - 10 * easeOut((t - 0.25f) / 0.75f);
        brush.ring(mark.x, mark.y, second - 0.8f, second + 0.4f, withStrength(colour, bright.a * 0.55f),
                   kFlat);
    }
    brush.ring(mark.x, mark.y, 0, 1.6f, bright, kFlat);
}

void drawOutsideMark(const Brush& brush, const OrderFeedback::Marker& mark) {
    const float t = std::clamp(mark.age / secondsOf(mark.kind), 0.0f, 1.0f);
    const float strength = t < 0.5f ? 1 : 1 - 2 * (t - 0.5f);
    // The growth is over at t = 0.25, since its argument is capped at 1; the last term then
    // shrinks the cross slowly until the end.
    const float size = 7 + 4 * easeOut(std::min(1.0f, 4 * t)) - 1.5f * t;
    brush.cross(mark.x + 1, mark.y + 1, size + 0.8f, 2.6f, {0, 0, 0, 0.55f * strength});
    brush.cross(mark.x, mark.y, size, 1.8f, {1, 0.16f, 0.12f, 0.95f * strength});
}

struct Target {
    float x, y, radius;
};

// Nothing when the target is gone or hidden from the viewer.
std::optional<Target> targetOf(const World& world, const OrderFeedback::Marker& mark) {
    // A marker's default side and slot are -1, so one without a target ends here, before the world
    // is asked.
    if (mark.targetSide < 0 || mark.targetSide >= game::kSides || mark.targetSlot < 0) return {};
    if (mark.kind == Mark::AttackUnit) {
        const game::Unit* unit = world.unit(mark.targetSide, mark.targetSlot);
        if (!unit || !unit->inUse) return {};
        // A viewSide that is not negative takes the place of the local side when deciding who may
        // see a cloaked unit.
        const int viewer = world.viewSide >= 0 ? world.viewSide : world.localSide;
        if ((unit->flags & game::unit::Cloaked) && mark.targetSide != viewer) return {};
        return Target{static_cast<float>(game::pixelOf(unit->x)), static_cast<float>(game::pixelOf(unit->y)),
                      world.templateOf(*unit).isInfantry ? 9.0f : 15.0f};
    }
    const game::Building* building = world.building(mark.targetSide, mark.targetSlot);
    if (!building || !building->inUse) return {};
    // The centre lies half a height less in y, so the stored y is the building's lower edge. A 64
    // x 96 building gives x + 32, y - 48 and a radius of 96 * 0.42 + 2 = 42.32.
    const formats::BuildingTemplate& traits = world.templateOf(*building);
    const float w = traits.pixelWidth, h = traits.pixelHeight;
    return Target{static_cast<float>(game::pixelOf(building->x)) + w / 2,
                  static_cast<float>(game::pixelOf(building->y)) - h / 2, std::max(w, h) * 0.42f + 2};
}

// Two pulses that close in on the target.
void drawTargetMark(const Brush& brush, const World& world, const OrderFeedback::Marker& mark) {
    const std::optional<Target> target = targetOf(world, mark);
    // The marker stays in the list and keeps ageing, so the mark shows again if its target comes
    // back into view in time.
    if (!target) return;
    const float t = std::clamp(mark.age / secondsOf(mark.kind), 0.0f, 1.0f);
    // Falls from 1 to 0 twice in the mark's life, starting again at t = 0.5. The ring goes from
    // 1.25 to 1 times the target's radius in each pulse: at phase 0.5 and radius 15 it is about
    // 15.9.
    const float phase = 1 - std::fmod(2 * t, 1.0f);
    const float strength = phase * (t < 0.5f ? 1 : 0.8f);
    const float radius = (1.25f - 0.25f * (1 - phase * phase)) * target->radius;
    brush.ring(target->x + 1, target->y + 1, radius - 2, radius + 1, {0, 0, 0, 0.4f * strength}, 1);
    brush.ring(target->x, target->y, radius - 1.6f, radius + 0.6f, {1, 0.25f, 0.2f, 0.95f * strength}, 1);
}

} // namespace

void OrderFeedback::addPuff(int x, int y) {
    // Without puff sprites there is nothing to show, and with a count of 0 every slot would look
    // free.
    if (puffFirstFrame < 0 || puffFrameCount <= 0) return;
    auto slot = std::ranges::find_if(puffs, [&](const Puff& puff) { return puff.frame >= puffFrameCount; });
    // When all slots are busy, the puff furthest into its animation gives way.
    if (slot == puffs.end()) slot = std::ranges::max_element(puffs, {}, &Puff::frame);
    *slot = {.x = x, .y = y, .frame = 0, .tick = 0};
}

void OrderFeedback::addMove(float x, float y, bool attackCell) {
    markers.push_back({.kind = attackCell ? Mark::AttackCell : Mark::Move, .x = x, .y = y});
}

void OrderFeedback::addAttackMove(float x, float y) {
    markers.push_back({.kind = Mark::AttackMove, .x = x, .y = y});
}

// A new order on the same target starts its mark anew.
void OrderFeedback::addTarget(Mark kind, int side, int slot) {
    std::erase_if(markers, [&](const Marker& mark) {
        return mark.kind == kind && mark.targetSide == side && mark.targetSlot == slot;
    });
    markers.push_back({.kind = kind, .targetSide = side, .targetSlot = slot});
}

void OrderFeedback::addAttackUnit(int side, int slot) {
    addTarget(Mark::AttackUnit, side, slot);
}

void OrderFeedback::addAttackBuilding(int side, int slot) {
    addTarget(Mark::AttackBuilding, side, slot);
}

void OrderFeedback::addOutside(float x, float y) {
    // There is one such mark at a time; a new one replaces the old.
    std::erase_if(markers, [](const Marker& mark) { return mark.kind == Mark::Outside; });
    markers.push_back({.kind = Mark::Outside, .x = x, .y = y});
}

void OrderFeedback::hoverOutside(float x, float y) {
    hoverX = x;
    hoverY = y;
    // Each call starts the time again, so repeated calls keep the cross up and it fades after the
    // last one.
    hoverTime = kHoverSeconds;
}

void OrderFeedback::update(double seconds) {
    if (seconds <= 0) return;
    // A long frame does not rush the puffs. The margin keeps rounding from eating the eighth step.
    puffClock = std::min(8 * kPuffStep, puffClock + seconds);
    // However long the frame, at most eight steps run: a frame of one second moves the puffs on by
    // 8/60 s, while the markers below age by the full second.
    while (puffClock >= kPuffStep - 1e-9) {
        // The margin lets a step run with slightly too little on the clock, which must not leave a
        // negative rest.
        puffClock = std::max(0.0, puffClock - kPuffStep);
        stepPuffs();
    }
    const auto passed = static_cast<float>(seconds);
    for (Marker& mark : markers) mark.age += passed;
    hoverTime = std::max(0.0f, hoverTime - passed);
    std::erase_if(markers, [](const Marker& mark) { return mark.age >= secondsOf(mark.kind); });
}

void OrderFeedback::stepPuffs() {
    for (Puff& puff : puffs) {
        if (puff.frame >= puffFrameCount) continue;
        // The old tick is compared, so it passes 0, 1 and 2 and the frame changes on the third
        // step. A frame lasts 1/20 s, and a puff of ten frames half a second.
        if (puff.tick++ > 1) {
            puff.tick = 0;
            ++puff.frame;
        }
    }
}

void OrderFeedback::clear() {
    // A default Puff has a frame far above any real count, which marks its slot as free.
    puffs.fill({});
    puffClock = 0;
    markers.clear();
    hoverTime = 0;
}

void OrderFeedback::drawModern(SDL_Renderer* renderer, const World& world, const ToScreen& toScreen) const {
    if (markers.empty() && hoverTime <= 0) return;
    const DrawStateGuard keep(renderer);
    SDL_SetRenderDrawBlendMode(renderer, SDL_BLENDMODE_BLEND);
    const Brush brush{renderer, toScreen};
    if (hoverTime > 0) {
        // Stays at 0.5 until 0.27 s are left, then fades: with 0.135 s left it is 0.25.
        const float strength = std::min(1.0f, hoverTime / 0.27f) * 0.5f;
        brush.cross(hoverX + 0.8f, hoverY + 0.8f, 7.6f, 2, {0, 0, 0, 0.5f * strength});
        brush.cross(hoverX, hoverY, 7, 1.3f, {0.95f, 0.2f, 0.16f, strength});
    }
    // Drawn in the order they were added, so newer marks cover older ones, and all of them cover
    // the hover cross.
    for (const Marker& mark : markers) {
        switch (mark.kind) {
        case Mark::AttackUnit:
        case Mark::AttackBuilding: drawTargetMark(brush, world, mark); break;
        case Mark::Outside: drawOutsideMark(brush, mark); break;
        default: drawGroundMark(brush, mark);
        }
    }
}

} // namespace vyr::render
