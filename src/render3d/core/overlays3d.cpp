/*
 * Draws the flat marks that lie on top of the 3D view: health bars, rows of pips, group badges and
 * the sign of a primary building, and also filled rectangles on the ground. For each mark a point
 * in the world is chosen and projected, the scale is measured at that point, and the rest is laid
 * out in screen pixels. The scale is kept in fields that the bar and pip helpers read, so
 * measuring has to come before drawing. Whatever cannot be projected is left out.
 */
#include "formats/data/templates.h"
#include "game/world/world.h"
#include "render/battlefield/control_groups.h"
#include "render/battlefield/marks.h"
#include "render3d/core/renderer3d.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>

namespace vyr::render3d {

namespace {

constexpr int kPrimaryMark = 18; // sprite frame

// Made anew for each call of drawOverlays. It holds only references and a borrowed renderer, so it
// must not outlive that call.
class Marks {
public:
    Marks(SDL_Renderer* renderer, render::SpriteCache& sprites, View3D& view, const Options3D& options)
        : renderer_(renderer), sprites_(sprites), view_(view), options_(options) {}

    void building(const game::World& world, const game::Building& building) {
        const formats::BuildingTemplate& traits = view_.templates.building(static_cast<int>(building.type));
        if (!render::showsHealth(options_, building, traits) || view_.buildingHidden(building)) return;
        const View3D::Footprint place = view_.footprint(building);
        const float top = view_.highestUnder(place);
        // Without a model the bar hangs over the middle of the footprint's edge with the smallest
        // y, just above the highest ground.
        Vec3 anchor{place.centreX(), top + 4, place.y};
        const float model =
            view_.models() ? view_.hook->buildingModelHeight(static_cast<int>(building.type)) : -1;
        if (model >= 0) { // over the middle of its cells
            // One bit for each cell of a block of 4 by 4, row by row. The placement mask goes
            // first; when it is zero, the occupied cells stand in.
            const std::uint32_t cells =
                (traits.placementMask ? traits.placementMask : traits.occupiedMask) & 0xffff;
            anchor = {place.centreX(), top + model + 6, place.centreY()};
            float columns = 0, rows = 0;
            // Averages the columns and rows of the set cells, so that an L-shaped building has its
            // bar over its bulk. Cells 0, 1 and 4 give a mean column of 1/3, and (1/3 + 0.5) * 32
            // puts the anchor about 27 from the left edge.
            for (int i = 0; i < 16; ++i) {
                columns += static_cast<float>((cells >> i & 1) * (static_cast<std::uint32_t>(i) % 4));
                rows += static_cast<float>((cells >> i & 1) * (static_cast<std::uint32_t>(i) / 4));
            }
            // An empty mask would divide by zero; the anchor then stays at the footprint's centre.
            if (const auto count = static_cast<float>(std::popcount(cells)); count > 0) {
                anchor.x = place.x + (columns / count + 0.5f) * 32;
                anchor.z = place.y + (rows / count + 0.5f) * 32;
            }
        }
        float x = 0, y = 0;
        if (!view_.camera.project(anchor, x, y)) return;
        measure(anchor);
        // Three world pixels narrower at each end than the footprint, but never under 20 screen
        // pixels in all, so that it can still be read from far away.
        const float half = std::max((place.width() / 2 - 3) * pixels_, 10.0f);
        const float barTop = y - 4 * scale_ - (model >= 0 ? thick_ : 0);
        bar(x, barTop, half, render::healthShare(building.health, traits.maxHealth));
        // Pips and the primary sign are only for the viewer's own selected buildings; the bar
        // above is already drawn.
        if (!building.selected || static_cast<int>(building.side) != options_.viewerSide) return;
        if (const int pips = render::spicePips(traits))
            if (const int filled = render::filledPips(world, building, pips); filled >= 0)
                pipRow(x - half, std::round(barTop + thick_ + 2 * scale_), 2 * std::round(half), thick_,
                       filled, pips, std::max(std::round(scale_), 1.0f));
        const render::Sprite* mark =
            building.flags & game::building::Primary ? sprites_.get(kPrimaryMark) : nullptr;
        if (mark) {
            // The sprite is enlarged by whole steps only, which keeps its pixels equally large.
            const float size = std::max(std::round(scale_), 1.0f), w = static_cast<float>(mark->width) * size,
                        h = static_cast<float>(mark->height) * size;
            const SDL_FRect where{std::round(x - half - w - 2 * scale_),
                                  std::round(barTop + thick_ / 2 - h / 2), w, h};
            SDL_RenderTexture(renderer_, mark->colour, nullptr, &where);
        }
    }

    // Draws the bar, the badge and the pips independently of each other: a unit in a group shows
    // its badge even when its health is not to be shown.
    void unit(const game::Unit& unit) {
        const formats::UnitTemplate& traits = view_.templates.unit(static_cast<int>(unit.type));
        const bool own = static_cast<int>(unit.side) == options_.viewerSide;
        const int group = render::shownGroup(options_, unit);
        const bool bars = render::showsHealth(options_, unit, traits);
        if ((group == 0 && !bars) || traits.maxHealth == 0 ||
            view_.pointHidden(static_cast<float>(unit.x >> 16), static_cast<float>(unit.y >> 16)))
            return;
        const float size = traits.isInfantry ? view_.infantryScale : 1,
                    wide = traits.isInfantry ? 9 * size : 14;
        const Vec3 anchor = view_.unitPoint(unit);
        float x = 0, y = 0;
        if (!view_.camera.project(anchor, x, y)) return;
        measure(anchor);
        // How far above the anchor the bar sits on the screen. A model's projected top can only
        // raise it; if there is no model or its top cannot be projected, the plain estimate holds.
        float rise = (6 * size + wide) * pixels_, topX = 0, topY = 0;
        const float model = view_.models() ? view_.hook->unitModelHeight(static_cast<int>(unit.type)) : -1;
        if (model >= 0 && view_.camera.project(anchor + Vec3{0, model + 3, 0}, topX, topY))
            rise = std::max(rise, 2 * scale_ + y - topY);
        const float half = wide * pixels_;
        if (bars) bar(x, y - rise - 3 * scale_, half, render::healthShare(unit.health, traits.maxHealth));
        if (group != 0)
            render::drawGroupBadge(renderer_, options_.badgeFont, group,
                                   std::round(x - half) - std::round(2 * scale_),
                                   std::round(y - rise - 3 * scale_) + std::round(1.5f * scale_), scale_);
        // For a harvester the number of filled pips, out of 7, is read from cloakCounter.
        if (unit.selected && own && traits.kind == game::kind::Harvester)
            pipRow(x - half, y - rise + scale_, 2 * half, 2 * scale_, unit.cloakCounter, 7,
                   std::round(scale_));
    }

private:
    // Sets the sizes for one mark. A nearer object has more screen pixels to a world pixel, so its
    // bar and pips come out larger.
    void measure(Vec3 anchor) {
        pixels_ = view_.pixelsPerWorldPixel(anchor);
        scale_ = render::markScale(pixels_);
        thick_ = std::round(3 * scale_);
    }
    void bar(float x, float y, float half, float share) {
        render::drawHealthBar(renderer_, std::round(x - half), std::round(y), std::round(2 * half), thick_,
                              share);
    }
    // The width includes the gaps between the pips: 62 wide with 7 pips and gaps of 1 leaves 8 for
    // each. The total must not be zero.
    void pipRow(float x, float y, float width, float height, int filled, int total, float gap) {
        const float pip = (width - static_cast<float>(total - 1) * gap) / static_cast<float>(total);
        for (int i = 0; i < total; ++i) {
            // Each pip is rounded from its exact place, so the errors do not add up along the row.
            const SDL_FRect rect{std::round(x + static_cast<float>(i) * (gap + pip)), std::round(y),
                                 std::max(std::round(pip), 1.0f), std::round(height)};
            if (i < filled)
                SDL_SetRenderDrawColor(renderer_, 240, 140, 30, 255);
            else
                SDL_SetRenderDrawColor(renderer_, 0, 0, 0, 180);
            SDL_RenderFillRect(renderer_, &rect);
        }
    }

    SDL_Renderer* renderer_;
    render::SpriteCache& sprites_;
    View3D& view_;
    const Options3D& options_;
    // Of the mark being drawn
    float pixels_ = 1; // screen pixels per world pixel
    float scale_ = 1, thick_ = 3;
};

} // namespace

void Renderer3D::drawOverlays(const game::World& world, const Options3D& options) {
    if (!view.built) return;
    // Puts the renderer's draw state back on return, so it has to stand before the blend mode is
    // changed.
    const render::DrawStateGuard guard(renderer_);
    SDL_SetRenderDrawBlendMode(renderer_, SDL_BLENDMODE_BLEND);
    Marks marks(renderer_, sprites_, view, options);
    for (const game::Side& side : world.sides) {
        for (const game::Building& building : liveBuildings(side)) marks.building(world, building);
        for (const game::Unit& unit : liveUnits(side)) marks.unit(unit);
    }
}

void Renderer3D::fillGroundRect(const SDL_FRect& place, SDL_FColor fill, SDL_FColor line) {
    std::array<SDL_Vertex, 4> corners{};
    std::array<SDL_FPoint, 5> outline{};
    for (std::size_t i = 0; i < 4; ++i) {
        // Goes round the rectangle. For x 10, y 20, width 32 and height 16 the corners are (10,
        // 20), (42, 20), (42, 36) and (10, 36).
        const float x = place.x + (i == 1 || i == 2 ? place.w : 0), y = place.y + (i >= 2 ? place.h : 0);
        corners[i].color = fill;
        // One corner that cannot be projected drops the whole rectangle, before anything is drawn
        // or any state changed.
        if (!view.worldToScreen(x, y, 1, corners[i].position.x, corners[i].position.y)) return;
        outline[i] = corners[i].position;
    }
    // SDL_RenderLines does not close the outline by itself, so the first point is repeated.
    outline[4] = outline[0];
    constexpr std::array kTriangles{0, 1, 2, 0, 2, 3};
    const render::DrawStateGuard guard(renderer_);
    SDL_SetRenderDrawBlendMode(renderer_, SDL_BLENDMODE_BLEND);
    SDL_RenderGeometry(renderer_, nullptr, corners.data(), 4, kTriangles.data(), 6);
    SDL_SetRenderDrawColorFloat(renderer_, line.r, line.g, line.b, line.a);
    SDL_RenderLines(renderer_, outline.data(), 5);
}

} // namespace vyr::render3d
