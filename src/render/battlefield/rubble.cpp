// What lies around a building that rises out of the sand: a dark stain, a heap of rocks that the building
// pushes up and buries again, dust and sparks. All of it follows from the building and the time, nothing is
// remembered.
#include "render/battlefield/buildup.h"
#include "render/battlefield/map_renderer.h"
#include "render/battlefield/noise.h"
#include "render/battlefield/scene_lights.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace vyr::render {

namespace {

constexpr float kPi = std::numbers::pi_v<float>;

// Scrambles the bits and turns the lowest 16 into a number from 0 to 1, both ends included. The
// multiplications wrap around, which unsigned numbers allow, and 0 stays 0.
float puffHash(std::uint32_t x) {
    x ^= x >> 15;
    x *= 0x85ebca77u;
    x ^= x >> 13;
    x *= 0xc2b2ae3du;
    return static_cast<float>((x ^ x >> 16) & 0xffff) / 65535;
}

// The digits of n in the given base, mirrored behind the point: evenly spread, without a pattern.
float halton(std::uint32_t n, std::uint32_t base) {
    // For n = 6 in base 2 the digits from the right are 0, 1, 1, which gives 0 + 0.25 + 0.125 =
    // 0.375. For n = 0 the result is 0.
    float result = 0, place = 1;
    for (; n > 0; n /= base) {
        place /= static_cast<float>(base);
        result += place * static_cast<float>(n % base);
    }
    return result;
}

struct Rock {
    float ground;     // the further down, the later it is drawn
    float x, y, size; // bottom middle, world pixels
    float alpha, shade;
    int variant;
};

// Everything random comes from the seed and the rock's number, so each frame finds the same rocks
// and only progress and cutY move them. The result is sorted for drawing.
void collectRocks(std::uint32_t seed, const SDL_FRect& box, float heapBase, float progress, float cutY,
                  std::vector<Rock>& rocks) {
    // Emptied before the check, since the caller reuses the vector and would otherwise draw the
    // rocks of the previous building.
    rocks.clear();
    if (box.w <= 0 || box.h <= 0) return;
    // The height of the heap in pixels. A box of 96 by 64 with a heapBase of 100 gives the smaller
    // of 18.8 and 35, so 18.8.
    const float heap = std::clamp(std::min(0.2f * std::min(box.w, box.h) + 6, 0.35f * heapBase), 6.0f, 26.0f);
    // Thirty rocks per area of 32 by 32 pixels, within 30 and 300: a box of 96 by 64 gets 180.
    const int count = std::clamp(static_cast<int>(box.w * box.h / 1024 * 30), 30, 300);
    for (int i = 0; i < count; ++i) {
        // The same salt always returns the same number for a rock. Salts used twice below, such as
        // 5 for height and shade, therefore tie the two properties together.
        const auto random = [&](std::uint32_t salt) { return buildupHash(seed, i, salt); };
        // The seed shifts the start so that heaps differ, and the 1 avoids n = 0, which halton
        // would put in the corner.
        const std::uint32_t n = (seed & 63) + i + 1;
        const float mx = std::clamp(halton(n, 2) + 0.06f * (random(1) - 0.5f), 0.0f, 1.0f);
        const float my = std::clamp(halton(n, 3) + 0.06f * (random(2) - 0.5f), 0.0f, 1.0f);
        // This is 0 in the middle, 1 at the middle of an edge and 2 in a corner, so the dome below
        // falls from 1 to 0.25 and then to 0.
        const float fromMiddle = (2 * mx - 1) * (2 * mx - 1) + (2 * my - 1) * (2 * my - 1);
        const float dome = std::max(0.0f, 1 - 0.75f * fromMiddle);
        const float high = (0.82f + 0.18f * random(5)) * std::pow(dome, 0.8f);

        // It falls into place early on, and the sand closes over it near the end.
        const float arrived =
            (progress - 0.015f - 0.3f * std::clamp(0.7f * high + 0.3f * random(4), 0.0f, 1.0f)) / 0.05f;
        // The last rock starts to sink at 0.66 + 0.28 = 0.94 and takes 0.06, so all are gone
        // exactly at progress 1. High rocks arrive later than low ones but tend to be buried
        // sooner.
        const float buried = std::clamp(
            (progress - 0.66f - 0.28f * std::clamp(0.6f * (1 - high) + 0.4f * random(6), 0.0f, 1.0f)) / 0.06f,
            0.0f, 1.0f);
        if (arrived <= 0 || buried >= 1) continue;
        // The share of the fall still to come. Its square lets a rock start 7 pixels up and settle
        // gently.
        const float above = 1 - std::min(arrived, 1.0f);
        // The product of the two equal random numbers favours small stones, and the few above 0.93
        // get 4 pixels more. Rocks near the middle of the dome are larger than those at the rim.
        const float whole =
            (random(3) > 0.93f ? 4.0f : 0.0f) + (7 * random(3) * random(3) + 6) * (0.55f * dome + 0.7f);
        const float lift = (1 - buried) * heap * high;
        // A rock being buried goes down by up to 55 percent of its size while it shrinks and
        // fades, which looks as if the sand closed over it.
        float sink = 0.55f * whole * buried - 7 * above * above;
        float size = (1 - 0.3f * buried) * whole;
        float alpha = (1 - buried * buried) * std::min(2.5f * arrived, 1.0f);
        // Reaches from 6 pixels below the top of the box to 3 below its bottom, so the front row
        // stands slightly before the building.
        const float ground = box.y + 6 + my * (box.h - 3);

        // The rising picture passes the rocks; those at the rim stay before it.
        const float covered = std::clamp((ground - lift - 0.8f * size - cutY) / 10, 0.0f, 1.0f);
        // The cover starts when the upper part of the rock drops below cutY and is complete 10
        // pixels further down. It also lowers the heap, since the lift is multiplied by what is
        // left of rise.
        float rise = 1 - 0.6f * covered;
        // The front and the two sides keep their opacity and only shrink by up to a fifth. The
        // others sink and fade away, and are dropped once they are fully covered.
        if (my > 0.8f || mx < 0.08f || mx > 0.92f) {
            size *= 1 - 0.2f * covered;
        } else {
            if (covered >= 1) continue;
            rise = 1 - 0.5f * covered;
            sink += (6 * random(6) + 8) * covered;
            alpha *= 1 - covered;
        }
        rocks.push_back({ground, box.x + 2 + mx * (box.w - 4), ground - lift * rise + sink, size, alpha,
                         0.16f * high + 0.28f * random(5) + 0.5f,
                         static_cast<int>(lowbias32(seed + 31 * static_cast<std::uint32_t>(i)) & 7)});
    }
    // Sorted by the ground and not by the drawn y, so that lift and sinking don't change which
    // rock covers which.
    std::ranges::sort(rocks, {}, &Rock::ground);
}

// Expects w * h pixels, row by row. Returns null when the texture can't be created, and the
// callers pass that on.
TexturePtr makeTexture(SDL_Renderer* renderer, const std::vector<Colour>& pixels, int w, int h) {
    TexturePtr texture(SDL_CreateTexture(renderer, SDL_PIXELFORMAT_ABGR8888, SDL_TEXTUREACCESS_STATIC, w, h));
    if (!texture) return nullptr;
    uploadTextureLogged(texture.get(), pixels.data(), w, h, "rubble");
    SDL_SetTextureBlendMode(texture.get(), SDL_BLENDMODE_BLEND);
    SDL_SetTextureScaleMode(texture.get(), SDL_SCALEMODE_LINEAR);
    return texture;
}

// Eight stones in four columns make a sheet of 128 by 64. The steps of 0.25 and 0.5 in drawRocks
// and the mask of 7 in collectRocks depend on these numbers.
constexpr int kRockSide = 32, kRockColumns = 4, kRocks = 8;

// One lobed, faceted stone, lit from the upper left.
Colour rockPixel(std::uint32_t rock, int column, int row) {
    // The seed is fixed, so the sheet comes out the same each time it is made.
    const auto random = [&](std::uint32_t salt) { return buildupHash(77, rock, salt); };
    const int lobes = 4 + static_cast<int>(3 * random(0));
    const auto angleOf = [&](int lobe) {
        return (static_cast<float>(lobe) + 0.35f * (random(10 + lobe) - 0.5f)) / static_cast<float>(lobes) *
               2 * kPi;
    };
    const float height = 10.5f + 2 * random(50);
    // Scales the stone to a radius of at most 1 around column 16, with its foot at 30.5. That
    // leaves a clear border of at least 1.5 pixels, so linear filtering doesn't pull in the
    // neighbouring stone.
    const float x = (static_cast<float>(column) + 0.5f - 16) / 13.5f;
    const float y = (static_cast<float>(row) + 0.5f - (30.5f - height)) / height;
    float angle = std::atan2(y, x);
    if (angle < 0) angle += 2 * kPi;
    // The last lobe is the starting value because an angle before the first corner belongs to the
    // lobe that runs across zero.
    int lobe = lobes - 1;
    for (int i = 0; i < lobes; ++i)
        if (angle >= angleOf(i)) lobe = i;
    const int next = (lobe + 1) % lobes;
    const float from = angleOf(lobe);
    // From the last corner to the first the end lies a full turn further on, otherwise the span
    // would be negative and t meaningless.
    const float to = from >= angleOf(next) ? angleOf(next) + 2 * kPi : angleOf(next);
    const float t = std::clamp(((angle < from ? angle + 2 * kPi : angle) - from) / (to - from), 0.0f, 1.0f);
    // Each corner has its own distance from the middle, and the outline runs evenly from one to
    // the next. As both lobes at a corner use the same value, it has no gaps.
    const float near = 0.6f + 0.4f * random(30 + lobe), far = 0.6f + 0.4f * random(30 + next);
    const float radius = near + (far - near) * t, distance = std::hypot(x, y);
    // Turns the distance to the outline into pixels, so the edge fades over roughly one pixel
    // instead of showing steps.
    const float cover = std::clamp((radius - distance) * 13.5f * 0.9f, 0.0f, 1.0f);
    if (cover <= 0) return 0;

    const float outwards = std::clamp(distance / radius, 0.0f, 1.0f);
    // The stone is nearly flat up to 0.4 of its radius and then falls away ever more steeply, up
    // to 1.66 at the rim.
    const float bulge = outwards < 0.4f ? 0.1f : 0.1f + 2.6f * (outwards - 0.4f);
    // One direction for the whole lobe, taken from its middle, is what makes it look like a flat
    // facet.
    const float facet = (from + to) / 2;
    const float nx = std::cos(facet) * bulge + 0.5f * (random(51) - 0.5f);
    const float ny = std::sin(facet) * bulge + 0.4f * (random(52) - 0.5f);
    // The light's direction (-0.48, -0.62, 0.62) has a length of about 1 and the root brings the
    // normal to 1, so this is the cosine between them.
    const float light = (-0.48f * nx - 0.62f * ny + 0.62f) / std::sqrt(nx * nx + ny * ny + 1);
    float grey = 0.38f + 0.72f * std::max(light, 0.0f) +
                 0.1f * (buildupHash(91, 4096 * rock + 32 * row + column, 0) - 0.5f);
    // Darkens the foot towards the ground and, below, a thin rim around the whole stone, so that
    // stones of the same soil colour stand out from each other.
    if (y > 0.35f) grey *= 1 - 0.35f * std::min((y - 0.35f) / 0.65f, 1.0f) * outwards;
    if (outwards > 0.86f) grey *= 0.82f;
    const int value = static_cast<int>(std::clamp(grey, 0.0f, 1.0f) * 255 + 0.5f);
    return rgba(value, value, value, static_cast<int>(cover * 255 + 0.5f));
}

// Lays the stones out with the column running fastest, the same order in which drawRocks finds a
// variant by remainder and quotient.
TexturePtr makeRocks(SDL_Renderer* renderer) {
    constexpr int kWidth = kRockSide * kRockColumns, kHeight = kRockSide * kRocks / kRockColumns;
    std::vector<Colour> pixels;
    for (int y = 0; y < kHeight; ++y)
        for (int x = 0; x < kWidth; ++x)
            pixels.push_back(
                rockPixel(x / kRockSide + kRockColumns * (y / kRockSide), x % kRockSide, y % kRockSide));
    return makeTexture(renderer, pixels, kWidth, kHeight);
}

TexturePtr makePuff(SDL_Renderer* renderer) {
    constexpr int kSide = 48;
    std::vector<Colour> pixels;
    for (int row = 0; row < kSide; ++row) {
        for (int column = 0; column < kSide; ++column) {
            const float x = (static_cast<float>(column) + 0.5f) / 24 - 1,
                        y = (static_cast<float>(row) + 0.5f) / 24 - 1;
            const float d = x * x + y * y;
            // The bell curve alone would not reach 0 at the edge of the picture; the first factor
            // takes it there over the last fifth of the radius. The puff is white so that drawSoft
            // can tint it.
            const float alpha = std::clamp((1 - std::sqrt(d)) * 5, 0.0f, 1.0f) * std::exp(-d / 0.2f);
            pixels.push_back(rgba(255, 255, 255, static_cast<int>(std::min(alpha, 1.0f) * 255 + 0.5f)));
        }
    }
    return makeTexture(renderer, pixels, kSide, kSide);
}

} // namespace

// A soft picture centred on a screen point.
void MapRenderer::drawSoft(SDL_Texture* texture, SDL_FPoint centre, float w, float h, const Rgb& colour,
                           float alpha) {
    // Also covers a texture that could not be made, so the callers don't check for it.
    if (!texture || alpha <= 0.004f) return;
    const TextureStateGuard guard(texture);
    SDL_SetTextureColorModFloat(texture, std::min(1.0f, colour[0]), std::min(1.0f, colour[1]),
                                std::min(1.0f, colour[2]));
    SDL_SetTextureAlphaModFloat(texture, std::min(1.0f, alpha));
    const SDL_FRect rect{centre.x - w / 2, centre.y - h / 2, w, h};
    SDL_RenderTexture(renderer_, texture, nullptr, &rect);
}

void MapRenderer::drawStain(const Camera& camera, float progress) {
    // Comes up during the first 8 percent and goes during the last 20; at progress 0.04 it is at
    // half strength. The quotients go far beyond 1, so this relies on smoothstep to limit them.
    const float strength = smoothstep(progress / 0.08f) * (1 - smoothstep((progress - 0.8f) / 0.2f));
    const SDL_FRect& box = buildup_.box;
    const auto& [red, green, blue] = buildup_.soil;
    const float zoom = camera.zoom;
    SDL_FPoint centre{camera.exactX(box.x + box.w / 2), camera.exactY(box.y + box.h / 2 + 3)};
    drawSoft(puffTexture_.get(), centre, 1.25f * box.w * zoom, 1.05f * box.h * zoom,
             {0.55f * red, 0.5f * green, 0.45f * blue}, 0.55f * strength);
    // The darker core starts at 35 percent of its size and is fully grown at progress 0.2, while
    // the outer stain keeps its size throughout.
    const float grown = 0.35f + 0.65f * std::clamp(progress / 0.2f, 0.0f, 1.0f);
    centre.y += 2 * zoom;
    drawSoft(puffTexture_.get(), centre, grown * 0.7f * box.w * zoom, grown * 0.55f * box.h * zoom,
             {0.38f * red, 0.33f * green, 0.3f * blue}, 0.5f * strength);
}

void MapRenderer::drawRocks(const Camera& camera, float progress, float cutY) {
    if (!rockTexture_) rockTexture_ = makeRocks(renderer_);
    if (!rockTexture_) return;
    // Static so that its memory is reused from frame to frame. All calls share it, so two must not
    // run at once.
    static std::vector<Rock> rocks;
    collectRocks(buildup_.seed, buildup_.box, buildup_.heapBase, progress, cutY, rocks);
    vertices_.clear();
    indices_.clear();
    // Places the picture by its bottom middle, as Rock gives it, and adds two triangles that share
    // a diagonal.
    const auto quad = [&](float x, float y, float side, int variant, SDL_FColor colour) {
        const float u = 0.25f * static_cast<float>(variant % kRockColumns);
        const float v = 0.5f * static_cast<float>(variant / kRockColumns);
        const int q = static_cast<int>(vertices_.size());
        vertices_.push_back({{x - side / 2, y - side}, colour, {u, v}});
        vertices_.push_back({{x + side / 2, y - side}, colour, {u + 0.25f, v}});
        vertices_.push_back({{x + side / 2, y}, colour, {u + 0.25f, v + 0.5f}});
        vertices_.push_back({{x - side / 2, y}, colour, {u, v + 0.5f}});
        for (const int i : {0, 1, 2, 0, 2, 3}) indices_.push_back(q + i);
    };
    const float zoom = camera.zoom;
    for (const Rock& rock : rocks) {
        const float x = camera.exactX(rock.x), y = camera.exactY(rock.y), size = rock.size * zoom;
        const auto lit = [&](std::size_t channel, float part) {
            return std::min(1.0f, buildup_.soil[channel] * part * 1.12f * rock.shade);
        };
        // The shadow is the same stone in black, a little larger and shifted. Added right before
        // its own stone, it also falls on the rocks further back.
        quad(x + 0.9f * zoom, y + 0.6f * zoom, 1.08f * size, rock.variant, {0, 0, 0, 0.38f * rock.alpha});
        quad(x, y, size, rock.variant, {lit(0, 1), lit(1, 0.97f), lit(2, 0.92f), rock.alpha});
    }
    if (!rocks.empty()) drawGeometry(rockTexture_.get());
}

void MapRenderer::drawDust(const Camera& camera, float x0, float x1, float cutY, float fade) {
    const double seconds = std::max(renderTick, 0.0) / 20;
    const SDL_FRect& box = buildup_.box;
    const float width = x1 - x0;
    // One puff per 14 pixels of width, but 4 when fewer than 5 fit and never more than 9: a width
    // of 100 gives 7.
    const int fitting = static_cast<int>(width / 14), count = fitting < 5 ? 4 : std::min(fitting, 9);
    for (int i = 0; i < count; ++i) {
        // A puff lives 1.6 seconds, and the step of 0.618 keeps the puffs from starting together.
        // The whole part of the phase goes into the hash, so each life begins at a new place; the
        // fraction is its age.
        const double phase = 0.618 * i + seconds / 1.6 + 0.01 * (buildup_.seed % 97);
        const auto cycle = static_cast<std::uint32_t>(std::floor(phase));
        const auto age = static_cast<float>(phase - std::floor(phase));
        const std::uint32_t hash = (cycle * 0x9e3779b1u) ^ buildup_.seed, item = 40503u * i;
        const float place = puffHash(hash ^ (item + 15838)), across = puffHash(hash ^ (item + 7919));
        const float size = puffHash(hash ^ (item + 23757));
        SDL_FPoint from{box.x + (0.08f + 0.84f * across) * box.w, box.y + (0.45f + 0.5f * size) * box.h};
        // Just under half of the puffs move to the rising edge, but only while that edge is truly
        // within the picture.
        if (place < 0.45f && buildup_.stage > 0.02f && buildup_.stage < 0.98f)
            from = {x0 + (0.12f + 0.76f * across) * width, cutY + 2}; // at the rising edge
        const float diameter = (11 * age + 7) * (0.5f * size + 0.8f) * camera.zoom;
        // The puff rises 18 pixels in its life while it grows. Its opacity is a half sine that is
        // back at 0 at an age of about 0.87, so the jump to the next place isn't seen.
        drawSoft(puffTexture_.get(),
                 {camera.exactX(from.x + (size - 0.5f) * 10 * age),
                  camera.exactY(from.y - 14 * age - 4 * age * age)},
                 1.3f * diameter, diameter,
                 {1.08f * buildup_.soil[0], 1.05f * buildup_.soil[1], buildup_.soil[2]},
                 std::sin(std::min(1.15f * age, 1.0f) * kPi) * 0.3f * fade);
    }
}

void MapRenderer::drawSparks(const Camera& camera, int slot, float x0, float x1, float cut, float fade) {
    if (!glowTexture_) glowTexture_ = makeWeldGlowTexture(renderer_);
    // Counted in lives of 0.45 seconds, at 20 ticks per second.
    const double time = std::max(renderTick, 0.0) / 20 / 0.45;
    for (int i = 0; i < 3; ++i) {
        // The slot shifts the phase, so buildings that rise at the same time don't spark in step.
        const double phase = 0.13 * slot + 0.43 * i + time;
        const auto cycle = static_cast<std::uint32_t>(std::floor(phase));
        const auto age = static_cast<float>(phase - std::floor(phase));
        const std::uint32_t hash = (cycle * 0x9e3779b1u) ^ buildup_.seed, item = 71271u + 40503u * i;
        // Drops almost half of the lives, which makes the sparks irregular.
        if (puffHash(hash ^ item) < 0.45f) continue;
        const float across = puffHash(hash ^ (item - 39595)), aside = puffHash(hash ^ (item - 31676));
        const float size = (1 - 0.5f * age) * (1.2f * aside + 1.6f) * camera.zoom, flight = 0.45f * age;
        const float x = x0 + (0.7f * across + 0.15f) * (x1 - x0) + (aside - 0.5f) * 30 * flight;
        // A throw with y pointing down: for aside = 0.5 the spark rises about 1.5 pixels within
        // 0.16 seconds and ends 3.6 below its start.
        const float fall = 60 * flight * flight - (14 * aside + 12) * flight;
        // The cut is already a screen row, so only the fall is scaled by the zoom, while x still
        // has to go through the camera.
        drawSoft(glowTexture_.get(), {camera.exactX(x), cut + fall * camera.zoom}, 2 * size, 2 * size,
                 {1, 0.78f, 0.45f}, (1 - age) * 0.45f * fade);
    }
}

// Called once per layer: 0 lays the stain, any other value draws rocks, dust and sparks over it.
// The puff texture is made first because both layers use it.
void MapRenderer::drawBuildupRubble(const game::Building& building, float x0, float x1, float cut,
                                    const Camera& camera, float progress, int layer) {
    if (!puffTexture_) puffTexture_ = makePuff(renderer_);
    if (layer == 0) {
        drawStain(camera, progress);
        return;
    }
    // Turns the screen row back into a world row with the camera's offset rounded to whole pixels:
    // a cut of 100 with the camera at 50 and zoom 2 gives 100.
    const float cutY = (cut + std::round(camera.y * camera.zoom)) / camera.zoom;
    drawRocks(camera, progress, cutY);
    // Full between one ninth and eight ninths of the progress, and 0 at both ends.
    const float fade = std::clamp(9 * std::min(progress, 1 - progress), 0.0f, 1.0f);
    // The rocks are already drawn here, so they appear without effects too; only dust and sparks
    // depend on them.
    if (!effects_ || fade <= 0.01f) return;
    drawDust(camera, x0, x1, cutY, fade);
    if (buildup_.stage > 0.05f && buildup_.stage < 0.95f)
        drawSparks(camera, building.slot, x0, x1, cut, fade);
}

} // namespace vyr::render
