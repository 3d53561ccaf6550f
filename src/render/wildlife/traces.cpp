// What the animals leave behind: dust, kicked up sand, holes and prints.
#include "render/effects/effect_maths.h"
#include "render/wildlife/wildlife.h"

#include <cmath>

namespace vyr::render {

namespace {
// Makes and ages the short-lived traces. Other code adds grains and marks; ageTraces moves them
// once a frame and then drops those whose time is up. The limits work differently: at the full
// number new grains are skipped, while a new mark pushes out the oldest.
constexpr std::size_t kGrains = 220, kMarks = 64;
} // namespace

void Wildlife::addPuff(float x, float y, float z, float size, bool rock) {
    if (grains.size() >= kGrains) return;
    Grain g;
    g.x = x + 1.2f * chance() - 0.6f;
    g.y = y + 1.2f * chance() - 0.6f;
    g.z = z;
    g.vx = 5 * chance() - 1; // the wind goes right and down
    g.vy = 4 * chance() - 1.4f;
    g.vz = 2 + 3 * chance();
    g.life = 0.55f + 0.4f * chance();
    g.size = size;
    g.puff = true;
    g.rock = rock;
    grains.push_back(g);
}

// Sand thrown backwards.
void Wildlife::spray(const Critter& c, float back, int count, float speed) {
    for (; count > 0 && grains.size() < kGrains; --count) {
        Grain g;
        const float direction = c.heading + fx::kPi + 1.1f * chance() - 0.55f;
        const float v = (0.55f + 0.7f * chance()) * speed;
        g.x = c.x - back * std::cos(c.heading) + chance() - 0.5f;
        g.y = c.y - back * std::sin(c.heading) + chance() - 0.5f;
        g.z = 0.3f;
        g.vx = v * std::cos(direction);
        g.vy = v * std::sin(direction);
        g.vz = (0.8f + 0.7f * chance()) * speed;
        g.life = 0.35f + 0.35f * chance();
        g.size = scale(c) * (0.18f + 0.18f * chance());
        const bool dark = chance() < 0.55f;
        g.shade = dark ? 0.5f + 0.2f * chance() : 0.85f + 0.15f * chance();
        grains.push_back(g);
    }
}

void Wildlife::addMark(float x, float y, float heading, float size, Mark::Kind kind, float life) {
    // Marks are appended and removal keeps their order, so the first is the oldest.
    if (marks.size() >= kMarks) marks.erase(marks.begin());
    marks.push_back({x, y, heading, 0, life, size, kind});
}

void Wildlife::ageTraces(float dt) {
    for (Grain& g : grains) {
        g.age += dt;
        g.x += g.vx * dt;
        g.y += g.vy * dt;
        g.z += g.vz * dt;
        if (g.puff) {
            // An exponential slows the puff alike at any frame rate: two steps of 0.05 seconds
            // give the same factor, about 0.78, as one of 0.1.
            g.vz *= std::exp(-2.5f * dt);
            g.vx *= std::exp(-1.2f * dt);
            g.vy *= std::exp(-1.2f * dt);
        } else {
            // Thrown sand falls instead. Touching the ground sets its age to its life, so the
            // sweep below removes it in the same frame.
            g.vz -= 70 * dt;
            if (g.z <= 0) g.age = g.life; // landed
        }
    }
    std::erase_if(grains, [](const Grain& g) { return g.age >= g.life; });
    for (Mark& m : marks) m.age += dt;
    std::erase_if(marks, [](const Mark& m) { return m.age >= m.life; });
}

} // namespace vyr::render
