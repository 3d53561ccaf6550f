// Buildings without a model: their pictures stand upright on their ground, flat ones lie on it. Places in a
// picture are those of the flat view, where a point at some height is shown that much further up.
#include "formats/data/r16_file.h"
#include "formats/data/templates.h"
#include "game/world/world.h"
#include "render/battlefield/building_state.h"
#include "render/battlefield/map_renderer.h"
#include "render3d/core/scene3d.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace vyr::render3d {

using Pipe = Card::Pipe;

namespace {

// Either flag is enough to count as working.
constexpr std::uint32_t kWorking = game::building::Producing | game::building::WorksOnce;
// Art numbers from here on mean that there is no such animation. The frame tables for build-up and
// working art are read only below it.
constexpr int kAnimations = 100;

// In map pixels, with 32 to a cell: cell (3, 5) and a pixelHeight of 64 give (96, 224). Callers
// subtract the frame's own x and y to get the picture's top left.
SDL_FPoint cornerOf(const game::Building& building, const formats::BuildingTemplate& traits) {
    return {static_cast<float>(32 * building.cellX),
            static_cast<float>(32 * building.cellY + traits.pixelHeight)};
}

} // namespace

// While a building changes, its base waits until the countdown, three to a step, has reached
// survivorsFrame. With a survivorsFrame of 4 it shows from a countdown of 12 on.
void Scene3D::addBuildingBase(const game::World& world, const game::Building& building) {
    const int type = static_cast<int>(building.type);
    const formats::BuildingTemplate& traits = templates_.building(type);
    if (!formats::Templates::isBuildingArt(traits.imageArt) || (building.flags & game::building::Hidden) ||
        ((building.flags & game::building::Changing) && building.sellCountdown / 3 < traits.survivorsFrame))
        return;
    const int colour = render::colourSlotOf(world, static_cast<int>(building.side));
    const int first = templates_.buildingArtFrames[static_cast<std::size_t>(traits.imageArt)],
              states = templates_.buildingArtStates(traits.imageArt);
    // The art begins with the base, then come the states of the body, then the same states
    // damaged. Only a building without a body picture shows its damage in the base; otherwise
    // addBuilding shows it in the body.
    const bool hasBody = objectSprite(first + 1, colour, {'b', "building", type});
    const int frame =
        !hasBody && states > 0 && render::isDamaged(building, traits) ? first + 1 + states : first;
    const render::Sprite* base = objectSprite(frame, colour, {'b', "building base", type});
    if (!base) return;
    const SDL_FPoint corner = cornerOf(building, traits);
    // Laid above the highest ground under the footprint, so that a slope does not cut through it.
    cards.decal(base, false, corner.x - static_cast<float>(base->frame->x),
                corner.y - static_cast<float>(base->frame->y),
                view_.highestUnder(view_.footprint(building)) + 0.6f, {});
}

// First settles the place that all layers share, then picks body, turret and overlay from the
// building's state, and last hands them to addLayer from back to front. The biases 0, 0.02 and
// 0.04 put each layer a little nearer to the eye than the one before. A picture that does not
// exist is null, and addLayer passes over it.
void Scene3D::addBuilding(const game::World& world, const game::Building& building) {
    const int type = static_cast<int>(building.type), side = static_cast<int>(building.side),
              slot = static_cast<int>(building.slot);
    const formats::BuildingTemplate& traits = templates_.building(type);
    if (!formats::Templates::isBuildingArt(traits.imageArt)) return;
    const int colour = render::colourSlotOf(world, side);
    const auto picture = [&](int frame) { return objectSprite(frame, colour, {'b', "building", type}); };

    BuildingPlace place;
    place.cells = view_.footprint(building);
    place.height = view_.highestUnder(place.cells) + 0.6f;
    // The pictures stand at the front of the footprint as the camera sees it.
    const float s = std::sin(view_.camera.yaw), c = std::cos(view_.camera.yaw);
    // Half the footprint's size as measured towards the camera. A footprint of 64 by 96 gives 48
    // at yaw 0 and 32 after a quarter turn. Going that far from the centre towards the eye puts
    // upright pictures at the near edge, so the ground of the footprint does not hide them.
    const float extent = std::abs(s * place.cells.width() / 2) + std::abs(c * place.cells.depth() / 2);
    place.front = {place.cells.centreX() - s * extent, place.cells.centreY() + c * extent};
    // Taken at the centre, not at the front, and used for all layers, so that the building sorts
    // as one thing.
    place.depth = view_.camera.depthOf({place.cells.centreX(), place.height, place.cells.centreY()});
    // Walls and concrete lie on the ground as decals instead of standing up.
    place.flat = traits.buildingClass == game::buildingclass::Wall ||
                 traits.buildingClass == game::buildingclass::Concrete;

    // What it looks like now
    const int first = templates_.buildingArtFrames[static_cast<std::size_t>(traits.imageArt)],
              states = templates_.buildingArtStates(traits.imageArt);
    const bool damaged = render::isDamaged(building, traits);
    const int wall = render::isWallPiece(traits) ? render::wallShape(world, templates_, building) : 0;
    // A silo's state is how full it is, a wall's is its shape, and all others have state 0.
    const int state = traits.buildingClass == game::buildingclass::Silo
                          ? render::fillLevel(world.sides[building.side], states)
                          : wall;
    // Damaged walls keep their shape, since it is added after the healthy states. A building
    // without a damaged picture falls back to its healthy one.
    const render::Sprite* body = damaged ? picture(first + 1 + states + wall) : nullptr;
    if (!body) body = picture(first + 1 + state);
    const bool hasTurret = formats::Templates::isBuildingArt(traits.art);
    // The facing is turned by the camera's yaw step, as the picture stands towards the camera. The
    // mask wraps it into 32 facings: facing 2 with step 5 gives -3, which becomes 29.
    const render::Sprite* turret =
        hasTurret
            ? picture(templates_.buildingArtFrames[static_cast<std::size_t>(traits.art)] + 1 +
                      traits.turretFrames[static_cast<std::size_t>((building.turretFacing - yawStep_) & 31)])
            : nullptr;
    const render::Sprite* overlay = nullptr;
    Pipe overlayPipe = Pipe::Alpha;
    const bool changing = building.flags & game::building::Changing;
    // Before survivorsFrame the building site stands in for the body and there is no turret. From
    // then on the body is shown with the site over it. Without a body picture the site stays alone
    // to the end.
    if (changing) {
        const int step = building.sellCountdown / 3;
        const render::Sprite* site = traits.buildUpArt < kAnimations
                                         ? picture(templates_.buildUpArtFrames[traits.buildUpArt] + step)
                                         : nullptr;
        if (body && step >= traits.survivorsFrame) {
            overlay = site;
        } else {
            body = site;
            turret = nullptr;
        }
    } else if ((building.flags & kWorking) && (building.flags & game::building::HasWorkingArt) && !damaged &&
               traits.workingArt < kAnimations) {
        // With a tick of 17 and a speed of 5 this is picture 3. The lower bound of 1 prevents a
        // division by zero.
        const int step =
            building.animTick / std::max<int>(templates_.building(traits.workingArt).workingSpeed, 1);
        // Past the last picture there is no overlay, so the animation rests until the tick starts
        // over.
        if (step < templates_.workingFrames(traits.workingArt))
            overlay = picture(templates_.animationArtFrames[traits.workingArt] + step);
        if (traits.hasGlowingWork()) overlayPipe = Pipe::Additive;
    }
    // Lives in this function while place.collapse points to it, so place must not be kept beyond
    // the call.
    render::Effects::CollapseLook look;
    // The timer runs down from 30, so 18 means 12 ticks dead, or 0.6 seconds. Larger values count
    // as just dead.
    const int deadTicks = building.deathTimer <= 30 ? 30 - building.deathTimer : 0;
    if (effects_ && building.state == game::UnitState::Dead &&
        effects_->collapseLook(side, slot, look, static_cast<float>(deadTicks) / 20))
        place.collapse = &look;

    // Tests one bit of the counter, so the building flickers: values 2 and 3 are bright, 0 and 1
    // are not.
    const float flash = building.flash & 2 ? 0.43f : 0;
    const SDL_FPoint corner = cornerOf(building, traits);
    // Only buildings with a turret are shifted. The overlay further down uses the plain corner.
    const SDL_FPoint shifted{corner.x + (hasTurret ? traits.exitX : 0),
                             corner.y + (hasTurret ? traits.exitY : 0)};
    addLayer(place, body, shifted, Pipe::Alpha, flash, 0);
    addLayer(place, turret, shifted, Pipe::Alpha, flash, 0.02f);

    // Without anchors there are no glows, so neither a changing nor a collapsing building has any.
    const render::EffectAnchors* anchors = changing || place.collapse ? nullptr : options_->anchors;
    // The list is shared by all buildings. As weldGlows may be skipped, what the last one left has
    // to go before addGlows draws.
    glows_.clear();
    if (overlay && anchors) render::weldGlows(world, building, templates_, *anchors, glows_);
    addGlows(place);
    // An additive overlay is light already and does not flash. Without anchors the working art is
    // shown in any case, since no glow takes its place.
    if (overlay && (!anchors || !render::hidesWorkingArt(world, building, *anchors)))
        addLayer(place, overlay, corner, overlayPipe, overlayPipe == Pipe::Additive ? 0 : flash, 0.04f);
    if (anchors) {
        render::workGlows(world, building, templates_, *anchors, glows_);
        addGlows(place);
    }
    const render::Sprite* sign = sprite(render::kRepairSign);
    // The sign blinks, 32 ticks on and 32 off. The slot shifts the beat, so buildings do not all
    // blink together.
    if ((building.flags & game::building::Repairing) && ((world.ticks + building.slot) & 32) && sign &&
        (body || picture(first)))
        cards.billboard(
            sign, place.cells.centreX(), place.cells.centreY(),
            place.height + 30 - view_.terrain.height(place.cells.centreX(), place.cells.centreY()),
            {Pipe::Alpha, kWhite, 0, 40},
            SDL_FPoint{-static_cast<float>(sign->width) / 2, -static_cast<float>(sign->height) / 2});
}

// The place of a picture is given in flat view pixels, and the depth comes from the building, less
// the bias.
void Scene3D::addLayer(const BuildingPlace& place, const render::Sprite* picture, SDL_FPoint at, Pipe pipe,
                       float flash, float bias) {
    if (!picture) return;
    at.x -= static_cast<float>(picture->frame->x);
    at.y -= static_cast<float>(picture->frame->y);
    if (place.collapse) {
        // Body and turret sink; the overlay with its bias of 0.04 is left out.
        if (pipe == Pipe::Alpha && bias < 0.03f) addSinking(place, *picture, at, bias);
        return;
    }
    if (picture->shadow) cards.decal(picture, true, at.x, at.y, -1, {Pipe::Multiply});
    if (place.flat)
        return cards.decal(picture, false, at.x, at.y, place.height + bias, {pipe, kWhite, flash});
    // Counted from the middle of the footprint's lower edge in the flat view, which place.front
    // stands for here. With a centre at x 128, a picture starting at 96 gets -32.
    const SDL_FPoint offset{at.x - place.cells.centreX(), at.y - place.cells.y - place.cells.depth()};
    // Only an accepted card may be changed: after a refusal the last one in the list belongs to
    // something else. The card's depth is replaced so that layers sort by the building's centre.
    if (cards.billboard(picture, place.front.x, place.front.y,
                        place.height - view_.terrain.height(place.front.x, place.front.y),
                        {pipe, kWhite, flash, 4 + bias}, offset, 0, at))
        cards.list.back().depth = place.depth - bias;
}

// A falling building is cut into slabs that sink out of sight.
void Scene3D::addSinking(const BuildingPlace& place, const render::Sprite& picture, SDL_FPoint at,
                         float bias) {
    // The turret, known by its bias, goes down in one piece by look.sink. The body uses the slabs
    // of the look, never more than the array holds.
    const render::Effects::CollapseLook& look = *place.collapse;
    at.x += look.shiftX;
    at.y += look.shiftY;
    // The shadow goes once the building has sunk by 45%.
    if (picture.shadow && look.sink < 0.45f) cards.decal(&picture, true, at.x, at.y, -1, {Pipe::Multiply});
    const render::Effects::CollapseLook::Slab whole{0, 1, look.sink, 0};
    const std::span<const render::Effects::CollapseLook::Slab> slabs =
        bias > 0.01f ? std::span(&whole, 1)
                     : std::span(look.slabs)
                           .first(std::min(static_cast<std::size_t>(look.slabCount), look.slabs.size()));
    const float w = picture.drawW, h = picture.drawH;
    // Takes the picture level that fits the building's size on the screen, if the picture has
    // levels.
    SDL_GPUTexture* texture = cards.textureOf(
        picture.levels.empty() ? picture.colour : picture.level(view_.camera.pixelsAt(place.depth)).colour);
    for (const auto& slab : slabs) {
        // The lower edge stays while the top comes down. For a picture of 64 by 80, a slab from
        // 0.25 to 0.5 with a drop of 0.3 starts 16 to the right and 24 down and is 16 by 56.
        const float left = at.x + slab.u0 * w, top = at.y + slab.drop * h, width = (slab.u1 - slab.u0) * w,
                    height = (1 - slab.drop) * h;
        if (height < 0.5f) continue;
        Cards::Look shade{
            Pipe::Alpha, {look.brightness, 0.93f * look.brightness, 0.86f * look.brightness, 1}, 0, 4 + bias};
        // Shows the upper 70% in that example. The part cut off is the bottom, so the slab seems
        // to slide into the ground and is not squeezed.
        shade.uv = {slab.u0, 0, slab.u1, 1 - slab.drop};
        if (place.flat) {
            cards.decal(texture, {left, top, width, height}, place.height + bias, shade);
            continue;
        }
        const Cards::Shape shape{left - place.cells.centreX(), top - place.cells.y - place.cells.depth(),
                                 width, height};
        // As in addLayer, a refused card must not be followed by changes to the last one.
        if (!cards.push(texture, {place.front.x, place.height, place.front.y}, shape, shade, {left, top},
                        true))
            continue;
        Card& card = cards.list.back();
        card.depth = place.depth - bias;
        // Only these two corners move, so the slab tilts instead of sliding sideways as a whole.
        for (const std::size_t corner : {0u, 1u})
            card.corner[corner] = card.corner[corner] + view_.camera.right * slab.lean;
    }
}

SDL_GPUTexture* Scene3D::glowTexture() {
    // Made at the first glow and then kept.
    if (!glow_) glow_ = render::makeWeldGlowTexture(renderer_);
    return cards.textureOf(glow_.get());
}

// Just in front of the building's pictures.
void Scene3D::addGlows(const BuildingPlace& place) {
    // Works on whatever glows_ holds, so it has to be called after each filling. A glow's height
    // moves it up in the picture, as in the flat view.
    for (const render::GlowSpot& glow : glows_) {
        if (glow.alpha <= 0.01f) continue;
        const SDL_FPoint at{glow.x - glow.size / 2, glow.y - glow.height - glow.size / 2};
        const Cards::Shape shape{at.x - place.cells.centreX(), at.y - place.cells.y - place.cells.depth(),
                                 glow.size, glow.size};
        const Cards::Look look{
            Pipe::Additive, {glow.colour[0], glow.colour[1], glow.colour[2], glow.alpha}, 0, 4.05f};
        // The bias of 0.05 is just beyond the overlay's 0.04, which keeps glows in front.
        if (cards.push(glowTexture(), {place.front.x, place.height, place.front.y}, shape, look, at, true))
            cards.list.back().depth = place.depth - 0.05f;
    }
}

// Models have their glows where their own points are.
void Scene3D::addModelGlows(const game::World& world) {
    if (!view_.models() || !modelAnchors) return;
    for (const game::Side& side : world.sides)
        for (const game::Building& building : liveBuildings(side)) {
            if ((building.flags & game::building::Changing) || !view_.hasModel(building) ||
                view_.buildingHidden(building))
                continue;
            // Here a glow is a card centred on its own point in space, not tied to a building's
            // front. The last argument is its place in the flat view.
            const auto add = [&](float bias) {
                for (const render::GlowSpot& glow : glows_) {
                    const float half = glow.size / 2;
                    cards.push(glowTexture(),
                               {glow.x, view_.terrain.height(glow.x, glow.y) + glow.height, glow.y},
                               {-half, -half, glow.size, glow.size},
                               {Pipe::Additive,
                                {glow.colour[0], glow.colour[1], glow.colour[2], glow.alpha},
                                0,
                                bias},
                               {glow.x - half, glow.y - glow.height - half});
                }
            };
            // Both kinds of glow use the same list, so each is added before the next call writes
            // to it.
            render::workGlows(world, building, templates_, *modelAnchors, glows_);
            add(10);
            // Weld glows are for working buildings only; they get a larger bias than the others.
            if (!(building.flags & kWorking)) continue;
            render::weldGlows(world, building, templates_, *modelAnchors, glows_);
            add(14);
        }
}

} // namespace vyr::render3d
