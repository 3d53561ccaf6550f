// Buildings of an art pack rise out of the sand behind a jagged, dusty edge instead of showing building
// sites.
#include "render/battlefield/buildup.h"

#include "formats/data/templates.h"
#include "game/world/world.h"
#include "render/battlefield/footprint.h"
#include "render/battlefield/map_renderer.h"
#include "render/battlefield/noise.h"
#include "render/sprites/tile_atlas.h"

#include <algorithm>
#include <cmath>

namespace vyr::render {

namespace {

// Art numbers from here on have no build-up pictures, so they must not index those tables.
constexpr int kAnimations = 100;

// Random values from -1 to 1 at whole x, joined by a curve that is flat at both ends, so the edge
// has no kinks there. A quarter of the way along, the weight of the next value is about 0.16.
float smoothNoise(std::uint32_t seed, float x) {
    const float cell = std::floor(x), f = x - cell;
    const auto value = [&](float at) {
        return 2 * buildupHash(seed, static_cast<std::uint32_t>(static_cast<std::int32_t>(at)), 7) - 1;
    };
    const float a = value(cell), b = value(cell + 1);
    return a + (b - a) * f * f * (3 - 2 * f);
}

// How far the edge lies from its mean line at a world x, in world pixels.
float jag(std::uint32_t seed, float x, float stage) {
    // Full strength up to stage 5/6, then fading, so the edge is straight when the building is
    // complete: stage 0.9 leaves 0.6.
    const float strength = std::clamp((1 - stage) * 6, 0.0f, 1.0f);
    if (strength <= 0) return 0;
    const float n = 0.65f * smoothNoise(seed, x / 9) + 0.35f * smoothNoise(seed ^ 0x5bd1e995u, x / 3.5f);
    // The power lifts small values, 0.1 to about 0.2, which makes the edge more ragged while it
    // stays within 5 pixels.
    return std::copysign(std::pow(std::abs(n), 0.7f), n) * 5 * strength;
}

} // namespace

// The same three numbers always give the same value from 0 to 1, so nothing random has to be
// stored between pictures.
float buildupHash(std::uint32_t seed, std::uint32_t item, std::uint32_t salt) {
    const std::uint32_t h = lowbias32(lowbias32(item * 0x85ebca77u + salt) ^ (seed * 0x9e3779b1u));
    return static_cast<float>(h & 0xffffff) / 16777215;
}

float buildupProgress(const formats::Templates& templates, const game::Building& building, float fraction) {
    const int art = templates.building(building.type).buildUpArt;
    const int frames = art < kAnimations ? templates.buildUpFrames(art) : 0;
    if (!(building.flags & game::building::Changing) || frames == 0) return -1;
    const float direction = building.flags & game::building::BuildingUp ? 1.0f : -1.0f;
    // The countdown runs up while building and down otherwise, so the part of a tick is added or
    // taken away. With 10 frames, a countdown of 12 and half a tick, building gives 12.5 / 30 and
    // selling 11.5 / 30.
    return std::clamp(
        (std::clamp(fraction, 0.0f, 1.0f) * direction + static_cast<float>(building.sellCountdown)) /
            static_cast<float>(3 * frames),
        0.0f, 1.0f);
}

// A little of the time passes before anything shows, and after all of it does.
float MapRenderer::buildupStage(float progress) {
    // Progress 0.06 is stage 0, 0.49 is 0.5, and 0.92 is already 1.
    return std::clamp((progress - 0.06f) / 0.86f, 0.0f, 1.0f);
}

// The progress of a building that rises out of the sand; -1 for all others.
float MapRenderer::risingProgress(const game::World& world, const game::Building& building) {
    const formats::BuildingTemplate& traits = templates_.building(building.type);
    if (!(building.flags & game::building::Changing) || originalLook ||
        !formats::Templates::isBuildingArt(traits.imageArt))
        return -1;
    const int house = colourSlotOf(world, building.side);
    const int first = templates_.buildingArtFrames[traits.imageArt];
    const Sprite* body = sprites_.get(first + houseVariant(world, building) + 1, house);
    if (!body) body = sprites_.get(first, house);
    // Only pictures from a pack rise; the others keep their building site. The base is asked when
    // there is no body, since some buildings have nothing else.
    if (!body || !body->fromPack) return -1;
    // A pack that draws its own building sites keeps them.
    if (traits.buildUpArt < kAnimations) {
        const Sprite* site =
            sprites_.get(templates_.buildUpArtFrames[traits.buildUpArt] + building.sellCountdown / 3, house);
        if (site && site->fromPack) return -1;
    }
    return buildupProgress(templates_, building, tickFraction(world));
}

void MapRenderer::prepareBuildup(const game::World& world, const game::Building& building, float progress) {
    const formats::BuildingTemplate& traits = templates_.building(building.type);
    const CellBox box = cellBox(traits.occupiedMask ? traits.occupiedMask : traits.placementMask);
    const int x0 = building.cellX + box.column0, x1 = building.cellX + box.column1 + 1;
    const int y0 = building.cellY + box.row0, y1 = building.cellY + box.row1 + 1;
    // Built from values that do not depend on progress, so the jagged edge keeps its pattern from
    // one picture to the next.
    buildup_.seed = 7919 * building.slot + 1009 * building.side + 31 * building.type +
                    131 * static_cast<std::uint32_t>(building.cellX) +
                    337 * static_cast<std::uint32_t>(building.cellY);
    buildup_.stage = buildupStage(progress);
    buildup_.heapBase = traits.pixelHeight;
    buildup_.box = {static_cast<float>(32 * x0), static_cast<float>(32 * y0),
                    static_cast<float>(32 * (x1 - x0)), static_cast<float>(32 * (y1 - y0))};

    // The colour of the sand above and below the building
    int count = 0;
    std::array<int, 3> sum{};
    // Takes the row just below and the row just above, each one cell wider than the building at
    // both ends. Cells off the map or with a building are left out, as they would not show bare
    // ground.
    for (const int y : {y1, y0 - 1}) {
        for (int x = x0 - 1; x <= x1; ++x) {
            const game::Cell* cell = world.cellAt(x, y);
            if (!cell || cell->buildingSide < game::kSides) continue;
            for (const int px : {6, 24}) {
                for (const int py : {6, 24}) {
                    const Colour pixel = atlas->pixel(cell->tile, px, py);
                    sum[0] += redOf(pixel);
                    sum[1] += greenOf(pixel);
                    sum[2] += blueOf(pixel);
                    ++count;
                }
            }
        }
    }
    // Stands when no cell could be sampled, which also avoids dividing by zero.
    buildup_.soil = {0.78f, 0.63f, 0.44f};
    for (std::size_t i = 0; count > 0 && i < 3; ++i)
        buildup_.soil[i] = static_cast<float>(sum[i]) / (255 * static_cast<float>(count));
}

// The screen row above which nothing of a picture shows yet. It starts where the building meets the ground.
float MapRenderer::buildupCut(const Sprite& sprite, float topY, float groundY, const Camera& camera,
                              float progress) const {
    const float top = camera.screenY(topY), ground = camera.screenY(groundY);
    const float bottom = top + std::round(sprite.drawH * camera.zoom);
    // Held between the top and bottom of the picture. Screen rows grow downwards, so the cut
    // climbs as the stage grows: from 180 towards a top of 100, stage 0.25 gives 160.
    const float start = ground < top ? top : std::min(ground, bottom);
    return start - buildupStage(progress) * (start - top);
}

void MapRenderer::blitBuildup(const Sprite& sprite, float x, float y, const Camera& camera, float cut) {
    const float zoom = camera.zoom;
    const float left = camera.screenX(x), top = camera.screenY(y);
    const float w = std::round(sprite.drawW * zoom), h = std::round(sprite.drawH * zoom);
    SDL_Texture* colour = sprite.levels.empty() ? sprite.colour : sprite.level(zoom).colour;
    SDL_Texture* shadow = sprite.levels.empty() ? sprite.shadow : sprite.level(zoom).shadow;
    if (w <= 0 || h <= 0 || !colour) return;
    cut = std::clamp(cut, top, top + h);
    // One column for every two pixels of the picture, with a limit of 256.
    const int columns = std::clamp(static_cast<int>(std::ceil(sprite.drawW * 0.5f)), 1, 256);

    // Everything below the edge, or a band of the given height there
    const auto strip = [&](SDL_Texture* texture, float band, SDL_FColor upper, SDL_FColor lower,
                           SDL_BlendMode blend) {
        vertices_.clear();
        indices_.clear();
        for (int i = 0; i <= columns; ++i) {
            const float u = static_cast<float>(i) / static_cast<float>(columns);
            // The jag is taken at the world x, not the column, so base, body and turret share one
            // edge although their pictures start at different places.
            const float edge = std::clamp(
                cut + zoom * jag(buildup_.seed, x + sprite.drawW * u, buildup_.stage), top, top + h);
            const float end = band < 0 ? top + h : std::min(edge + band, top + h);
            const int q = static_cast<int>(vertices_.size());
            vertices_.push_back({{left + w * u, edge}, upper, {u, (edge - top) / h}});
            vertices_.push_back({{left + w * u, end}, lower, {u, (end - top) / h}});
            if (i == 0) continue;
            // Joins this column's two points to the previous pair, which is why the first column
            // adds no triangles.
            for (const int index : {q - 2, q, q + 1, q - 2, q + 1, q - 1}) indices_.push_back(index);
        }
        const TextureStateGuard guard(texture);
        SDL_SetTextureBlendMode(texture, blend);
        drawGeometry(texture);
    };
    constexpr SDL_FColor kWhite{1, 1, 1, 1};
    // A warped shadow goes through drawShadow and gets a straight cut at the mean line; otherwise
    // the strip gives it the same jagged edge as the picture.
    if (shadow && shadowWarp_.on && object_.pivot.active) {
        const float firstRow = (cut - top) / h;
        drawShadow(shadow, {left, top, w, h}, firstRow, 0, {0, 0}, sprite.packHotspot);
    } else if (shadow) {
        strip(shadow, -1, kWhite, kWhite, SDL_BLENDMODE_MOD);
    }
    strip(colour, -1, kWhite, kWhite, SDL_BLENDMODE_BLEND);
    if (buildup_.stage < 1) {
        // Dust in a darker shade of the sampled sand, drawn through the picture's own texture so
        // that it keeps to its outline. It holds full strength until stage 0.875 and is gone at 1.
        SDL_FColor dust{0.8f * buildup_.soil[0], 0.78f * buildup_.soil[1], 0.74f * buildup_.soil[2],
                        0.85f * std::clamp(8 * (1 - buildup_.stage), 0.0f, 1.0f)};
        SDL_FColor clear = dust;
        clear.a = 0;
        strip(colour, std::max(7 * zoom, 3.0f), dust, clear, SDL_BLENDMODE_BLEND);
    }
}

} // namespace vyr::render
