// Buildings and ground units from back to front, so that what stands further down covers what is behind it.
// Before them their silhouettes are laid over the ground as one layer, so that two shadows are no darker than
// one.
#include "formats/data/templates.h"
#include "game/world/world.h"
#include "render/battlefield/map_renderer.h"
#include "render/battlefield/target_scope.h"
#include "render/effects/effects.h"
#include "render/frame_probe.h"
#include "switches/switches.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <optional>

namespace vyr::render {

// Is the object close enough to the view to be seen? Pictures reach beyond their place by up to the margins.
bool MapRenderer::nearView(const game::Building& building, const Camera& camera) const {
    // A cell is 32 pixels wide, so 48 more is one and a half cells in from the corner, the middle
    // of a block of three by three cells. The wide margin of 224 makes up for buildings of other
    // sizes and for pictures that reach beyond their cells.
    return nearView(static_cast<float>(building.cellX * 32 + 48),
                    static_cast<float>(building.cellY * 32 + 48), 224, camera);
}

// Positions are fixed point with 16 fraction bits, so the shift yields whole world pixels. The
// height z is taken off y because a raised unit appears further up on the screen.
bool MapRenderer::nearView(const game::Unit& unit, const Camera& camera) const {
    return nearView(static_cast<float>(unit.x >> 16), static_cast<float>((unit.y - unit.z) >> 16), 96,
                    camera);
}

// The margin comes in world pixels and grows with the zoom as the picture does: 96 at zoom 2 lets
// a point lie up to 192 screen pixels outside the view.
bool MapRenderer::nearView(float x, float y, float margin, const Camera& camera) const {
    const float screenX = (x - camera.x) * camera.zoom, screenY = (y - camera.y) * camera.zoom;
    margin *= camera.zoom;
    return screenX > -margin && screenY > -margin && screenX < static_cast<float>(viewWidth_) + margin &&
           screenY < static_cast<float>(viewHeight_) + margin;
}

// Fills entries_, which drawSilhouettes and drawSorted then both walk. The entries point into the
// world, so its units and buildings must stay where they are until both passes are through.
void MapRenderer::collect(const game::World& world, const Camera& camera) {
    // Read once per run. An unset or empty value, or one that begins with 0, leaves the units
    // visible.
    static const bool hideUnits = [] {
        const char* value = switchValue("VYR_HIDE_UNITS");
        return value && *value && *value != '0';
    }();
    constexpr std::uint32_t kElsewhere =
        game::unit::UnderVehicle | game::unit::Hidden | game::unit::Carried | game::unit::Airborne;
    // Only dead units are looked up, so a living unit is still drawn when a hulk bears the same
    // side and slot.
    const auto isHulk = [&](const game::Unit& unit) {
        return effects_ && unit.state == game::UnitState::Dead &&
               std::ranges::any_of(effects_->hulks, [&](const Effects::Hulk& hulk) {
                   return hulk.side == static_cast<std::int32_t>(unit.side) &&
                          hulk.slot == static_cast<std::int32_t>(unit.slot);
               });
    };
    entries_.clear();
    // Objects that are skipped are counted too. An object's number thus doesn't depend on which
    // others are in view, and ties don't flip while the camera moves.
    std::int32_t order = 0;
    for (const game::Side& side : world.sides) {
        for (const game::Building& building : liveBuildings(side)) {
            ++order;
            if (!nearView(building, camera)) continue;
            const formats::BuildingTemplate& traits = templates_.building(building.type);
            // The row is the lower edge of the picture, one cell less for a building that stands
            // back. At cellY 10 with a height of 96 that is 416, or 384 when it stands back and so
            // comes earlier.
            const int row = building.cellY * 32 + traits.pixelHeight - (traits.standsBack() ? 32 : 0);
            entries_.push_back({row, order, &building, nullptr});
        }
        for (const game::Unit& unit : liveUnits(side)) {
            ++order;
            if ((unit.flags & kElsewhere) || hideUnits || !nearView(unit, camera) || isHulk(unit)) continue;
            entries_.push_back({(unit.y - unit.z) >> 16, order, nullptr, &unit});
        }
    }
    // On equal rows the later object is drawn first and the earlier one covers it. As order is
    // unique, the result is fully determined although the sort itself isn't stable.
    std::ranges::sort(entries_, [](const Entry& a, const Entry& b) {
        return a.row != b.row ? a.row < b.row : a.order > b.order;
    });
}

void MapRenderer::drawSilhouettes(const game::World& world, const Camera& camera) {
    // Below 0.004, about one step in 255, the layer would be invisible, so the whole pass over the
    // objects is saved.
    const float strength = shadowWarp_.silhouette * shadowWarp_.silhouetteOpacity;
    if (!shadowWarp_.on || shadowWarp_.silhouette <= 0 || strength < 0.004f) return;
    SDL_Texture* mask = acquireTarget(silhouetteMask_, "silhouetteMask");
    if (!mask) return; // every object casts its own shadow
    {
        // The scope ends with this block, because the mask can't be the target and the source of a
        // draw at the same time.
        const TargetScope scope(renderer_, mask, {0, 0, 0, 0});
        const FrameProbe::Scope probe("unitShadows");
        silhouettePass_ = SilhouettePass::Mask;
        for (const Entry& entry : entries_) {
            if (entry.building) {
                drawBuilding(world, *entry.building, camera);
            } else {
                drawUnit(world, *entry.unit, camera);
            }
        }
    }
    // Stays set after the return, so when drawSorted calls drawBuilding and drawUnit again they
    // run with Done instead of Mask.
    silhouettePass_ = SilhouettePass::Done;

    const float opacity = std::min(1.0f, strength);
    const SDL_FRect all{0, 0, static_cast<float>(mask->w), static_cast<float>(mask->h)};
    const TextureStateGuard guard(mask);
    // The blur is given in world pixels and passed on in screen pixels. When blurMask returns
    // false the mask may already carry another blend mode, which is why everything needed is set
    // anew below.
    if (blurMask(mask, opacity, shadowWarp_.silhouetteBlur * camera.zoom)) {
        SDL_Texture* blurred = silhouetteBlur_.get();
        SDL_SetTextureScaleMode(blurred, SDL_SCALEMODE_LINEAR);
        // The blurred texture is half the size, rounded up. Taking exactly half as the source
        // keeps the scale at 2: a mask 101 wide has a texture of 51, of which 50.5 are drawn.
        const SDL_FRect source{0, 0, all.w / 2, all.h / 2};
        SDL_RenderTexture(renderer_, blurred, &source, &all);
        return;
    }
    // Multiplies the scene's colour by one minus the mask's alpha and leaves the scene's alpha
    // alone. With an opacity of 0.6, 40 percent of the light stays under a silhouette.
    static const SDL_BlendMode kDarken = SDL_ComposeCustomBlendMode(
        SDL_BLENDFACTOR_ZERO, SDL_BLENDFACTOR_ONE_MINUS_SRC_ALPHA, SDL_BLENDOPERATION_ADD,
        SDL_BLENDFACTOR_ZERO, SDL_BLENDFACTOR_ONE, SDL_BLENDOPERATION_ADD);
    // Shadows are black, so plain blending darkens alike where the renderer knows no other way.
    if (!SDL_SetTextureBlendMode(mask, kDarken)) SDL_SetTextureBlendMode(mask, SDL_BLENDMODE_BLEND);
    SDL_SetTextureScaleMode(mask, SDL_SCALEMODE_NEAREST);
    SDL_SetTextureAlphaModFloat(mask, opacity);
    SDL_RenderTexture(renderer_, mask, nullptr, &all);
}

// Leaves in silhouetteBlur_ how much of the scene's light remains. False when the mask is to be used as it
// is.
bool MapRenderer::blurMask(SDL_Texture* mask, float opacity, float radius) {
    // The mere presence of the switch turns the blur off, whatever its value, even 0.
    static const bool off = switchValue("VYR_SHADOW_NOBLUR") != nullptr;
    if (off || radius < 0.75f) return false;
    const int w = (mask->w + 1) / 2, h = (mask->h + 1) / 2;
    // The texture is kept between frames and made anew only when the size of the mask changes. The
    // old one is released first, so that the two never take up memory together.
    if (!silhouetteBlur_ || silhouetteBlur_->w != w || silhouetteBlur_->h != h) {
        silhouetteBlur_.reset();
        silhouetteBlur_.reset(createTargetTexture(renderer_, w, h, "silhouetteBlur"));
    }
    // The first multiplies what the target's alpha still lets through, the second the scene by that alpha.
    static const SDL_BlendMode kAlphaMul = SDL_ComposeCustomBlendMode(
        SDL_BLENDFACTOR_ZERO, SDL_BLENDFACTOR_ONE, SDL_BLENDOPERATION_ADD, SDL_BLENDFACTOR_ZERO,
        SDL_BLENDFACTOR_ONE_MINUS_SRC_ALPHA, SDL_BLENDOPERATION_ADD);
    // The blurred texture holds the remaining light in its alpha, so the scene is multiplied by
    // that alpha directly, not by its complement as with the plain mask.
    static const SDL_BlendMode kMulByAlpha =
        SDL_ComposeCustomBlendMode(SDL_BLENDFACTOR_ZERO, SDL_BLENDFACTOR_SRC_ALPHA, SDL_BLENDOPERATION_ADD,
                                   SDL_BLENDFACTOR_ZERO, SDL_BLENDFACTOR_ONE, SDL_BLENDOPERATION_ADD);
    // All of this is checked before anything is drawn, so a renderer without these blend modes
    // falls back to the sharp mask.
    if (!silhouetteBlur_ || !SDL_SetTextureBlendMode(silhouetteBlur_.get(), kMulByAlpha) ||
        !SDL_SetTextureBlendMode(mask, kAlphaMul))
        return false;

    struct Tap {
        float x, y, weight; // place as a part of the radius
    };
    constexpr float kDiagonal = 0.70710677f, kNear = 0.45f;
    // One tap in the middle, four at 0.45 of the radius and eight on the rim, the inner ones
    // turned to lie between the directions of the outer. The weights must add up to 1, as they do
    // here: 0.16 + 4 * 0.11 + 8 * 0.05.
    static constexpr Tap kTaps[13] = {{0, 0, 0.16f},
                                      {0.9249f * kNear, 0.3802f * kNear, 0.11f},
                                      {-0.3802f * kNear, 0.9249f * kNear, 0.11f},
                                      {-0.9249f * kNear, -0.3802f * kNear, 0.11f},
                                      {0.3802f * kNear, -0.9249f * kNear, 0.11f},
                                      {1, 0, 0.05f},
                                      {kDiagonal, kDiagonal, 0.05f},
                                      {0, 1, 0.05f},
                                      {-kDiagonal, kDiagonal, 0.05f},
                                      {-1, 0, 0.05f},
                                      {-kDiagonal, -kDiagonal, 0.05f},
                                      {0, -1, 0.05f},
                                      {kDiagonal, -kDiagonal, 0.05f}};
    // Starts with an alpha of 1, which is full light; each tap then multiplies it down.
    const TargetScope scope(renderer_, silhouetteBlur_.get(), {0, 0, 0, 1}, false);
    SDL_SetTextureScaleMode(mask, SDL_SCALEMODE_LINEAR);
    for (const Tap& tap : kTaps) {
        // The taps multiply, so each takes the power of its weight and together they leave exactly
        // 1 - opacity. At opacity 0.6 the middle tap takes about 0.136, and where all thirteen
        // overlap 0.4 remains.
        SDL_SetTextureAlphaModFloat(mask, 1 - std::pow(1 - opacity, tap.weight));
        // The target has half the resolution, so the offsets are halved as well.
        const SDL_FRect target{tap.x * radius / 2, tap.y * radius / 2, static_cast<float>(w),
                               static_cast<float>(h)};
        SDL_RenderTexture(renderer_, mask, nullptr, &target);
    }
    return true;
}

void MapRenderer::drawSorted(const game::World& world, const Camera& camera) {
    for (const Entry& entry : entries_) {
        if (entry.building) {
            const Sprite* sprite = drawBuilding(world, *entry.building, camera);
            // Drawn directly after its building and not at the end, so objects further down still
            // cover the mark. It needs the sprite that drawBuilding has just returned.
            if (originalLook && entry.building->selected)
                drawClassicBuildingSelection(world, *entry.building, sprite, camera);
        } else {
            drawUnit(world, *entry.unit, camera);
            if (entry.unit->selected) drawUnitMark(*entry.unit, camera);
        }
    }
}

void MapRenderer::drawUnitMark(const game::Unit& unit, const Camera& camera) {
    if (originalLook) {
        drawClassicUnitSelection(unit, camera);
    } else {
        drawSelection(unit, camera);
    }
}

} // namespace vyr::render
