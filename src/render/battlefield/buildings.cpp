/*
 * Draws a building from the current world state in two steps. drawBuildingBase draws the ground
 * picture; drawBuilding draws the body, turret, work, lights and repair sign, or in the mask pass
 * the silhouette alone. Both ask risingProgress and collapseLook whether the building rises, falls
 * or stands, and must use the same answers or the layers come apart. Settings such as the shadow
 * pivot, glow strength and wreck look travel through object_, so they have to be set before the
 * blit that uses them.
 */
#include "formats/data/names.h"
#include "formats/data/r16_file.h"
#include "formats/data/templates.h"
#include "game/world/world.h"
#include "render/battlefield/building_state.h"
#include "render/battlefield/footprint.h"
#include "render/battlefield/map_renderer.h"
#include "render/battlefield/scene_lights.h"
#include "render/effects/effects.h"
#include "render/sprites/art_pack.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace vyr::render {

namespace {

// Either flag is enough to show the working art.
constexpr std::uint32_t kWorking = game::building::Producing | game::building::WorksOnce;
constexpr int kDamagedBase = 15; // of an art pack's extra frames
constexpr int kAnimations = 100; // build-up and working arts

// Each ordinary frame owns a block of 16 extra numbers: frame 10 starts at kLifeFrames + 160. The
// damaged base sits at 15, the last number of its block when there is no house variant.
int lifeFrame(int frame) {
    return kLifeFrames + 16 * frame;
}

} // namespace

// ---------------------------------------------------------------- What a building looks like now

float MapRenderer::tickFraction(const game::World& world) const {
    // The part of a tick that has passed since the world last moved. A renderTick of 120.4 at tick
    // 120 gives 0.4; the clamp keeps a late picture from running more than one tick ahead. A
    // negative renderTick turns this smoothing off.
    return renderTick >= 0 ? static_cast<float>(std::clamp(renderTick - world.ticks, 0.0, 1.0)) : 0;
}

float MapRenderer::deathAge(const game::World& world, const game::Building& building) const {
    // The timer runs down, so age is what is missing from 30: a timer of 10 with half a tick gives
    // 20.5 / 20 = 1.025. Timers above 30 count as no whole ticks yet.
    const int ticks = building.deathTimer <= 30 ? 30 - building.deathTimer : 0;
    return (static_cast<float>(ticks) + tickFraction(world)) / 20;
}

float MapRenderer::glowOf(const game::World& world, const game::Building& building) const {
    // Zero means no glow at all, so neutral light, daylight and the original look skip the work of
    // finding one.
    if (!sceneLight || sceneLight->neutral || sceneLight->night <= 0.001f || originalLook) return 0;
    const int blink = anchors ? anchors->buildingGlowBlink(building.type) : 0;
    return buildingGlow(world, templates_, building.side, building.slot, sceneLight->night,
                        std::max(renderTick, 0.0) / 20, false, blink);
}

// An art pack may have another barracks for the house that trains its own troops in it.
int MapRenderer::houseVariant(const game::World& world, const game::Building& building) const {
    constexpr int kHouse = 3;
    const ArtPack* pack = sprites_.pack;
    const int art = templates_.building(building.type).imageArt;
    // Returns an offset that callers add to a frame number, so 0 is the plain picture. The pack is
    // asked for the first body frame, not the base, before the variant is chosen.
    if (!pack || world.sides[building.side].house != kHouse || !formats::Templates::isBuildingArt(art) ||
        !templates_.buildingName(building.type).ends_with(formats::names::kBarracksEnding) ||
        !pack->hasFrame(templates_.buildingArtFrames[art] + 1 + kHouseVariant))
        return 0;
    return kHouseVariant;
}

void MapRenderer::placeShadow(const game::Building& building, const Camera& camera) {
    const formats::BuildingTemplate& traits = templates_.building(building.type);
    const CellBox box = cellBox(traits.occupiedMask ? traits.occupiedMask : traits.placementMask);
    const auto centre = [](int cell, int first, int last) {
        // The middle of the covered cells in world pixels. For cell 10 with columns 0 to 1 this is
        // 320 + 16 + 16 = 352, the line between the two cells.
        return static_cast<float>(32 * cell + 16 * (first + last) + 16);
    };
    // The reach is half the footprint less 4 pixels, in screen pixels: two columns give 28 rather
    // than 32. drawBuilding adds the 4 back when it needs the true depth, so both places must
    // change together.
    object_.pivot = {true, camera.exactX(centre(building.cellX, box.column0, box.column1)),
                     camera.exactY(centre(building.cellY, box.row0, box.row1)),
                     static_cast<float>(16 * (box.column1 - box.column0) + 12) * camera.zoom,
                     static_cast<float>(16 * (box.row1 - box.row0) + 12) * camera.zoom};
}

// ---------------------------------------------------------------- Drawing it

void MapRenderer::drawBuildingBase(const game::World& world, const game::Building& building,
                                   const Camera& camera) {
    const formats::BuildingTemplate& traits = templates_.building(building.type);
    if (!formats::Templates::isBuildingArt(traits.imageArt) || (building.flags & game::building::Hidden) ||
        !nearView(building, camera))
        return;
    const ObjectScope scope(*this);
    object_.glowStrength = glowOf(world, building);
    placeShadow(building, camera);

    const float progress = risingProgress(world, building);
    const bool rises = progress >= 0;
    // The pictures of the building site hold the base too.
    if (!rises && (building.flags & game::building::Changing) &&
        building.sellCountdown / 3 < traits.survivorsFrame)
        return;

    const int house = colourSlotOf(world, building.side);
    const int first = templates_.buildingArtFrames[traits.imageArt];
    const int states = templates_.buildingArtStates(traits.imageArt);
    const int variant = houseVariant(world, building);
    const bool hasBody = sprites_.get(first + 1, house) != nullptr;
    // Frames of a building art lie in a row: the base at first, then the whole states, then the
    // damaged ones.
    int frame = first + variant;
    if (isDamaged(building, traits)) {
        const int packBase = lifeFrame(first) + variant + kDamagedBase;
        // Without a body picture the base is all there is to the building, so it takes the damaged
        // frame itself, just past the whole states. With a body, only a pack can supply a damaged
        // base, and the whole one stays if it does not.
        if (!hasBody && states >= 1) {
            frame = first + 1 + states;
        } else if (hasBody && sprites_.pack && sprites_.pack->hasFrame(packBase)) {
            frame = packBase;
        }
    }
    const Sprite* base = sprites_.get(frame, house);
    if (!base) return;
    const float x = static_cast<float>(32 * building.cellX),
                y = static_cast<float>(32 * building.cellY + traits.pixelHeight);
    const auto left = [&](const Sprite& sprite) { return x - static_cast<float>(sprite.frame->x); };
    const auto top = [&](const Sprite& sprite) { return y - static_cast<float>(sprite.frame->y); };

    if (rises) {
        const Sprite* body = hasBody ? sprites_.get(first + variant + 1, house) : nullptr;
        // The cut is measured on the body when there is one, so that base and body emerge behind
        // the same edge although their pictures differ in height.
        const Sprite& measured = body ? *body : *base;
        prepareBuildup(world, building, progress);
        const float cut = buildupCut(measured, top(measured), y, camera, progress);
        const float rubbleEnd = x + static_cast<float>(traits.pixelWidth);
        // Rubble goes in two layers, 0 behind the picture and 1 in front. With a body drawBuilding
        // draws both, so drawing them here too would double them.
        if (!hasBody) drawBuildupRubble(building, x, rubbleEnd, cut, camera, progress, 0);
        blitBuildup(*base, left(*base), top(*base), camera, cut);
        if (!hasBody) drawBuildupRubble(building, x, rubbleEnd, cut, camera, progress, 1);
        return;
    }
    Effects::CollapseLook look;
    if (effects_ && building.state == game::UnitState::Dead &&
        effects_->collapseLook(building.side, building.slot, look, deathAge(world, building))) {
        object_.wreck = {look.brightness, 0, look.alpha};
        // Once the look has faded to zero nothing is drawn, and the return keeps the intact base
        // from coming back.
        if (look.alpha > 0) blit(*base, left(*base), top(*base), camera, Blend::Wreck);
        return;
    }
    blit(*base, left(*base), top(*base), camera);
}

const Sprite* MapRenderer::drawBuilding(const game::World& world, const game::Building& building,
                                        const Camera& camera) {
    const formats::BuildingTemplate& traits = templates_.building(building.type);
    if (!formats::Templates::isBuildingArt(traits.imageArt)) return nullptr;
    const ObjectScope scope(*this);
    placeShadow(building, camera);

    const int side = static_cast<int>(building.side), slot = static_cast<int>(building.slot);
    const int house = colourSlotOf(world, side);
    // Bit 1 of the flash counter picks the lit phases. The original look swaps in grey sprites,
    // the other look changes the blend instead.
    const bool flashes = building.flash & 2, grey = flashes && originalLook;
    const Blend blend = flashes && !originalLook ? Blend::Flash : Blend::Normal;
    const bool damaged = isDamaged(building, traits);
    const int variant = houseVariant(world, building);
    const int first = templates_.buildingArtFrames[traits.imageArt];
    const int states = templates_.buildingArtStates(traits.imageArt);
    const auto sprite = [&](int frame) { return sprites_.get(frame, house, grey); };

    // A silo shows its fill only while whole: damagedState stays 0 for it. Walls keep their shape
    // in both conditions, or a damaged piece would seem to lose its neighbours.
    int state = 0, damagedState = 0;
    if (traits.buildingClass == game::buildingclass::Silo) {
        state = fillLevel(world.sides[building.side], states);
    } else if (isWallPiece(traits)) {
        state = damagedState = wallShape(world, templates_, building);
    }
    const int whole = first + 1 + state;
    int frame = whole;
    // With first 100, 16 states and shape 6, the whole picture is 107 and the damaged one 123. If
    // the damaged picture is missing, frame stays at the whole one.
    if (damaged && sprite(first + 1 + states + damagedState + variant))
        frame = first + 1 + states + damagedState;
    const Sprite* body = sprite(frame + variant);
    // A house variant need not cover every state, so the common picture steps in.
    if (!body && variant) body = sprite(frame);
    const bool hasTurret = formats::Templates::isBuildingArt(traits.art);
    const Sprite* turret = hasTurret ? sprite(templates_.buildingArtFrames[traits.art] +
                                              traits.turretFrames[building.turretFacing & 31] + 1)
                                     : nullptr;

    // A building site, or work going on
    const Sprite* overlay = nullptr;
    Blend overlayBlend = blend;
    const float progress = risingProgress(world, building);
    const bool rises = progress >= 0;
    if (rises) {
        // The finished pictures are shown, cut off.
    } else if (building.flags & game::building::Changing) {
        // Each site picture lasts three counts. With survivorsFrame 4, a countdown of 11 gives
        // step 3 and the site alone, without turret; 12 gives step 4, and the site lies over the
        // finished body.
        const int step = building.sellCountdown / 3;
        const Sprite* site = traits.buildUpArt < kAnimations
                                 ? sprite(templates_.buildUpArtFrames[traits.buildUpArt] + step)
                                 : nullptr;
        if (!body || step < traits.survivorsFrame) {
            body = site;
            turret = nullptr;
        } else {
            overlay = site;
        }
    } else if ((building.flags & game::building::HasWorkingArt) && (building.flags & kWorking) && !damaged &&
               traits.workingArt < kAnimations) {
        // At least 1, since it divides the animation tick. With speed 2, tick 7 shows step 3;
        // steps past the last picture show nothing.
        const int speed = std::max<int>(templates_.building(traits.workingArt).workingSpeed, 1);
        const int step = building.animTick / speed;
        if (step < templates_.workingFrames(traits.workingArt))
            overlay = sprite(templates_.animationArtFrames[traits.workingArt] + step);
        if (traits.hasGlowingWork() && !grey) overlayBlend = Blend::Additive;
    }

    Effects::CollapseLook look;
    const bool collapses = effects_ && building.state == game::UnitState::Dead &&
                           effects_->collapseLook(side, slot, look, deathAge(world, building));

    const auto x = static_cast<float>(32 * building.cellX),
               y = static_cast<float>(32 * building.cellY + traits.pixelHeight);
    // The shift applies to body and turret alike. The work overlay and the repair sign are placed
    // from the plain x and y.
    const float offsetX = hasTurret ? traits.exitX : 0, offsetY = hasTurret ? traits.exitY : 0;
    const auto left = [&](const Sprite& s) { return x + offsetX - static_cast<float>(s.frame->x); };
    const auto top = [&](const Sprite& s) { return y + offsetY - static_cast<float>(s.frame->y); };

    const bool castsSilhouette = silhouettePass_ != SilhouettePass::None && body && body->packHotspot &&
                                 body->hasFoot && !(building.flags & game::building::Hidden);
    if (silhouettePass_ == SilhouettePass::Mask) {
        if (!castsSilhouette) return body;
        // The share of the full height that throws a shadow: it grows with the build-up stage and
        // shrinks as a wreck sinks, so a sink of 0.3 leaves 0.7.
        const float standing = rises ? buildupStage(progress) : collapses ? 1 - look.sink : 1;
        // Takes back the zoom and the 4 pixels that placeShadow took off: two rows give 2 * (28 +
        // 4) = 64, the full depth.
        const float halfHeight = object_.pivot.reachY / camera.zoom;
        sweepBuildingSilhouette(*body, left(*body), top(*body), camera, 2 * (halfHeight + 4), standing);
        return body;
    }
    // The picture's own shadow gives way by as much as the swept silhouette takes over, so the two
    // do not add up to a darker one.
    if (castsSilhouette) object_.shadowFade = 1 - shadowWarp_.silhouette;

    if (collapses) {
        // The shadow goes faster than the building: a sink of 0.09 leaves 0.8 of it, and 0.45
        // leaves none.
        object_.shadowFade *= std::max(1 - look.sink / 0.45f, 0.0f);
        if (body) drawCollapsed(*body, left(*body), top(*body), camera, look, false);
        if (turret) drawCollapsed(*turret, left(*turret), top(*turret), camera, look, true);
        return body;
    }
    if (rises) {
        if (!body) return nullptr;
        prepareBuildup(world, building, progress);
        // One cut serves body and turret, so both come out of the sand behind the same edge.
        const float cut = buildupCut(*body, top(*body), y, camera, progress);
        const float rubbleEnd = x + static_cast<float>(traits.pixelWidth);
        drawBuildupRubble(building, x, rubbleEnd, cut, camera, progress, 0);
        blitBuildup(*body, left(*body), top(*body), camera, cut);
        if (turret) blitBuildup(*turret, left(*turret), top(*turret), camera, cut);
        drawBuildupRubble(building, x, rubbleEnd, cut, camera, progress, 1);
        return body;
    }

    const float glow = glowOf(world, building);
    object_.glowStrength = glow;
    if (body) blit(*body, left(*body), top(*body), camera, blend);
    // Cleared before the turret is drawn, as blits read object_ and the glow belongs to the body.
    object_.glowStrength = 0;
    if (turret) blit(*turret, left(*turret), top(*turret), camera, blend);

    const bool changing = building.flags & game::building::Changing;
    // Life frames are drawn for the whole picture, so a building that shows its damaged one or is
    // changing gets none.
    if (body && frame == whole && !changing && sprites_.pack) {
        const game::Side& owner = world.sides[building.side];
        const bool powered = traits.power < 0 || owner.powerDrain == 0 || owner.powerPercent >= 100;
        const int frames = sprites_.pack->lifeFrames(whole, variant);
        if (frames > 1 && powered) {
            // Advances once every two ticks, and the slot shifts the start so that like buildings
            // do not move in step. Slot 4 at tick 100 with 8 frames gives (12 + 50) % 8 = 6. Step
            // 0 is the body already drawn.
            const int step =
                static_cast<int>((3 * slot + static_cast<std::int64_t>(ticksShown(world) * 0.5)) % frames);
            const Sprite* life = step > 0 ? sprite(lifeFrame(whole) + variant + step) : nullptr;
            if (life) blit(*life, left(*life), top(*life), camera, blend);
        }
    }
    const bool anchored = anchors && !changing;
    if (overlay) {
        if (!anchored || !hidesWorkingArt(world, building, *anchors)) {
            object_.glowStrength = glow;
            blit(*overlay, x - static_cast<float>(overlay->frame->x),
                 y - static_cast<float>(overlay->frame->y), camera, overlayBlend);
            object_.glowStrength = 0;
        }
        // The weld lights appear even where the working art itself is hidden.
        if (anchored) {
            weldGlows(world, building, templates_, *anchors, glowScratch_);
            drawGlowSpots(glowScratch_, camera);
        }
    }
    if (anchored) {
        workGlows(world, building, templates_, *anchors, glowScratch_);
        drawGlowSpots(glowScratch_, camera);
    }

    // Shown for 32 ticks and hidden for 32, with the slot shifting the phase from one building to
    // the next.
    if ((building.flags & game::building::Repairing) && ((world.ticks + building.slot) & 32)) {
        // The sign is centred on the picture, not the footprint; the base stands in when there is
        // no body.
        const Sprite* under = body ? body : sprites_.get(first, house);
        const Sprite* sign = sprites_.get(kRepairSign);
        if (under && sign)
            blit(*sign, x + static_cast<float>(under->width / 2 - under->frame->x - sign->width / 2),
                 y + static_cast<float>(under->height / 2 - under->frame->y - sign->height / 2), camera);
    }
    return body;
}

// ---------------------------------------------------------------- Its end, and its lights

void MapRenderer::drawCollapsed(const Sprite& sprite, float x, float y, const Camera& camera,
                                const Effects::CollapseLook& look, bool asOne) {
    const float zoom = camera.zoom;
    const float left = camera.screenX(x + look.shiftX), top = camera.screenY(y + look.shiftY);
    const float w = std::round(sprite.drawW * zoom), h = std::round(sprite.drawH * zoom);
    SDL_Texture* const shadow = sprite.levels.empty() ? sprite.shadow : sprite.level(zoom).shadow;
    SDL_Texture* const picture = sprite.levels.empty() ? sprite.colour : sprite.level(zoom).colour;
    if (shadow) drawShadow(shadow, {left, top, w, h}, 0, 0, {0, 0}, sprite.packHotspot);
    if (!picture) return;
    // A turret sinks as one full-width slab, while the body breaks into the slabs of the look.
    const Effects::CollapseLook::Slab whole{0, 1, look.sink, 0};
    const std::span<const Effects::CollapseLook::Slab> slabs =
        asOne ? std::span(&whole, 1)
              : std::span(look.slabs)
                    .first(std::min(static_cast<std::size_t>(look.slabCount), look.slabs.size()));
    const SDL_FColor colour{look.brightness, 0.93f * look.brightness, 0.86f * look.brightness, 1};
    vertices_.clear();
    indices_.clear();
    for (const Effects::CollapseLook::Slab& slab : slabs) {
        const int q = static_cast<int>(vertices_.size());
        const float x0 = left + slab.u0 * w, x1 = left + slab.u1 * w, lean = slab.lean * zoom;
        // The foot stays at the ground and the top comes down, with as much cut off the picture's
        // lower end. At height 100 a drop of 0.3 leaves 70 rows showing the upper 0.7 of the
        // picture, so it sinks rather than being squashed. The lean moves the top corners only.
        vertices_.push_back({{x0 + lean, top + slab.drop * h}, colour, {slab.u0, 0}});
        vertices_.push_back({{x1 + lean, top + slab.drop * h}, colour, {slab.u1, 0}});
        vertices_.push_back({{x1, top + h}, colour, {slab.u1, 1 - slab.drop}});
        vertices_.push_back({{x0, top + h}, colour, {slab.u0, 1 - slab.drop}});
        for (const int i : {0, 1, 2, 0, 2, 3}) indices_.push_back(q + i);
    }
    drawGeometry(picture);
}

void MapRenderer::drawGlowSpots(const std::vector<GlowSpot>& glows, const Camera& camera) {
    // Made on first use. If that fails nothing is drawn, and the next call tries again.
    if (!glowTexture_) glowTexture_ = makeWeldGlowTexture(renderer_);
    SDL_Texture* texture = glowTexture_.get();
    if (!texture) return;
    const TextureStateGuard guard(texture);
    for (const GlowSpot& glow : glows) {
        // The spot is centred on its point, raised by its height above the ground.
        const float x = (glow.x - camera.x) * camera.zoom,
                    y = (glow.y - glow.height - camera.y) * camera.zoom, size = glow.size * camera.zoom;
        SDL_SetTextureColorModFloat(texture, glow.colour[0], glow.colour[1], glow.colour[2]);
        SDL_SetTextureAlphaModFloat(texture, glow.alpha);
        const SDL_FRect rect{x - size / 2, y - size / 2, size, size};
        SDL_RenderTexture(renderer_, texture, nullptr, &rect);
    }
}

} // namespace vyr::render
