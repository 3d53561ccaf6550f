/*
 * Gathers one frame's pictures of craters, marks, crates, buildings, units, shots and signs into
 * cards, and the lens circles into rings. collect() is the way in: it empties both, stores the
 * options and effects that the add functions read through options_ and effects_, then runs those
 * functions from the ground up to the selection marks. The functions here share a pattern: walk
 * the world's records, skip what is hidden or drawn by other means, choose a frame and hand it to
 * cards. With effects_ set, much of the older art here gives way to it. Public pointers such as
 * atlas and originalSprites are read during collect(), so they have to be set before it.
 */
#include "render3d/core/scene3d.h"

#include "formats/data/r16_file.h"
#include "formats/data/templates.h"
#include "game/world/world.h"
#include "render/battlefield/map_renderer.h"
#include "render/battlefield/missile_flight.h"
#include "render/battlefield/scene_lights.h"
#include "render/battlefield/soft_shroud.h"
#include "render/sprites/tile_atlas.h"
#include "render3d/core/switches.h"
#include "render3d/terrain/designed_terrain.h"
#include "render3d/terrain/value_noise.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace vyr::render3d {

using Pipe = Card::Pipe;

namespace {

constexpr int kCrateFrame = 102;
// First frames of two runs of 32 crater pictures: addCraters adds 0 to 31, so rock takes 114 to
// 145 and sand starts right after at 146.
constexpr int kSandCraters = 146, kRockCraters = 114;

} // namespace

// Keeps references to the sprite cache and the view, and to the view's templates, so these must
// outlive the scene.
Scene3D::Scene3D(SDL_Renderer* renderer, render::SpriteCache& sprites, View3D& view)
    : cards(view), renderer_(renderer), sprites_(sprites), view_(view), templates_(view.templates) {}

// The order of the steps matters: options_ and effects_ are set before any add function reads
// them, and the ghosts are updated before the flight smoother adopts them. Both pointers refer to
// the caller's options and effects, which must stay alive while the frame is collected.
void Scene3D::collect(const game::World& world, const Options3D& options, const render::SoftShroud& shroud,
                      float dt, const Pictures& pictures) {
    cards.clear();
    rings.clear();
    options_ = &options;
    packAnchors = options.anchors;
    effects_ = options.effects;
    // Rounds the yaw to the nearest of 32 steps; the mask wraps full turns and negative angles. A
    // quarter turn gives 8, a quarter turn the other way gives -8 & 31 = 24, and a full turn gives
    // 32 & 31 = 0.
    yawStep_ = static_cast<int>(std::lround(view_.camera.yaw / (2 * std::numbers::pi_v<float>)*32)) & 31;
    view_.softShroud = &shroud;
    view_.flyersBeyond =
        options.shroudOn && options.sandstormHaze && !view_.surround.empty() && !isSet("VYR_SANDSTORM_OFF");
    const float seconds = clock_.advance(world.ticks, dt);
    // The fade callback is passed only when flyers may be seen beyond the map; otherwise the
    // ghosts get an empty function.
    ghosts.update(world, seconds,
                  view_.flyersBeyond ? [&](float x, float y) { return view_.flyerSeen(x, y); }
                                     : FlyerGhosts::Fade());
    view_.flight.beginFrame(seconds);
    // The key packs the side above the low 16 bits and the slot into them, so side 2, slot 5 gives
    // 131077. It stays unique only while slots are below 65536.
    for (const FlyerGhosts::Ghost& ghost : ghosts.ghosts)
        view_.flight.adopt(ghost.unit.side << 16 | ghost.slot, FlightSmoother::keyOf(ghost.unit));

    addCraters(world);
    // The contacts are cached for one frame only, so they are emptied before the track marks and
    // contact shadows are added.
    contacts_.fill({});
    if (effects_) addTrackMarks(pictures.tracks);
    if (options.faithful && options.reimagined && options.naturalGrade)
        addContactShadows(world, pictures.disc);
    // Bases get a pass of their own, ahead of the ground marks and of all building pictures, so
    // that no base is added after a neighbour's picture.
    for (const game::Side& side : world.sides)
        for (const game::Building& building : liveBuildings(side))
            if (!view_.hasModel(building) && !view_.buildingHidden(building))
                addBuildingBase(world, building);
    addGroundMarks(world, pictures);
    addCrates(world);

    struct Entry {
        int row, order;
        const game::Building* building;
    };
    std::vector<Entry> entries; // from back to front
    for (const game::Side& side : world.sides)
        for (const game::Building& building : liveBuildings(side)) {
            if (view_.hasModel(building) || view_.buildingHidden(building)) continue;
            const formats::BuildingTemplate& traits = templates_.building(static_cast<int>(building.type));
            // The row is the lower edge of the building's picture area in world pixels: cellY 10
            // with a pixelHeight of 64 gives 384. A type that stands back counts one cell less,
            // here 352, and so sorts behind others on that edge.
            entries.push_back({building.cellY * 32 + traits.pixelHeight - (traits.standsBack() ? 32 : 0),
                               static_cast<int>(entries.size()), &building});
        }
    // Smaller rows come first. On equal rows the building collected later goes first; order is
    // unique, so the result is fixed although the sort is not stable.
    std::ranges::sort(entries, [](const Entry& a, const Entry& b) {
        return a.row != b.row ? a.row < b.row : a.order > b.order;
    });
    for (const Entry& entry : entries) addBuilding(world, *entry.building);

    // A unit with any one of these flags is left out of the ground pass.
    constexpr std::uint32_t kElsewhere = game::unit::Hidden | game::unit::Carried | game::unit::Airborne;
    for (const game::Side& side : world.sides)
        for (const game::Unit& unit : liveUnits(side))
            if (!(unit.flags & kElsewhere) && !hidesUnits() && !view_.hasModel(unit) &&
                !view_.pointHidden(static_cast<float>(unit.x >> 16), static_cast<float>(unit.y >> 16)))
                addUnit(world, unit);
    addFlyers(world);
    noteAirborne(world);
    addExplosions(world);
    addBullets(world);

    if (effects_) addEffects(*effects_);
    if (options.sceneLights) {
        addFlares(*options.sceneLights);
        const float night = options.sceneLight ? options.sceneLight->night : 0;
        // No beams up to a night of 0.25, full strength from 0.9. A night of 0.575 gives (0.575 -
        // 0.25) / 0.65 = 0.5 before smoothing. Without a sceneLight the night is 0, so no beams
        // are added. The ticks go in as seconds at 20 to the second: tick 30 is 1.5.
        if (const float strength = smoothstep(clamp01((night - 0.25f) / 0.65f)); strength > 0)
            addBeams(*options.sceneLights, strength, world.ticks / 20.0);
    }
    addModelGlows(world);
    addRepairSigns(world);
    addWildlife(world, pictures);
    addSelection(world, pictures);
}

// --- On the ground -----------------------------------------------------------------------------------------

void Scene3D::addCraters(const game::World& world) {
    // On designed ground the craters come from the effects' own texture. This needs the atlas as
    // well, because craterDecals takes it; if any of these is absent, the older pictures below are
    // used.
    if (designedGround && effects_ && effects_->craterTexture() && atlas) {
        SDL_GPUTexture* texture = cards.textureOf(effects_->craterTexture());
        effects_->craterDecals(world, *atlas, 0, 0, world.width, world.height, view_.shroudShown, craters_);
        // The layer is the outer loop, so the first layers of all craters are handed over before
        // any second layer. With the loops swapped, a crater's ground-coloured base would come
        // after the finished picture of a neighbour it overlaps.
        for (std::size_t layer = 0; layer < 2; ++layer)
            for (const render::Effects::CraterDecal& crater : craters_) {
                const SDL_FColor tile = render::floatColour(crater.ground);
                Rgb ground{tile.r, tile.g, tile.b};
                if (view_.terrain.reimagined) ground = DesignedTerrain::paled(ground, options_->naturalGrade);
                Cards::Look look;
                // The first layer is opaque and takes the colour of the ground; the second keeps
                // its own colours and fades with the crater's strength. Both share u and differ in
                // v.
                look.tint = layer ? Tint{1, 1, 1, crater.strength} : Tint{ground[0], ground[1], ground[2], 1};
                look.uv = {crater.u0, crater.v0[layer], crater.u1, crater.v1[layer]};
                cards.groundQuad(texture, {crater.x, crater.y}, crater.size / 2, crater.size / 2, 0, look,
                                 true);
            }
        return;
    }
    // The older game's craters, a little out of line.
    constexpr std::array<int, 16> kShiftX{-9, -5, -9,  -1,  -11, -12, -2, -8,
                                          -4, -8, -11, -10, -8,  -12, -5, -9};
    // Both tables hold shifts of -12 to -1 pixels and are read with the same index, so they must
    // keep 16 entries each.
    constexpr std::array<int, 16> kShiftY{-2, -7, -2, -5, -3, -10, -12, -6, -12, -1, -7, -8, -11, -1, -9, -8};
    for (int y = 0; y < world.height; ++y)
        for (int x = 0; x < world.width; ++x) {
            const game::Cell& cell = world.cells[world.cellIndex(x, y)];
            // Marks up to 16 show nothing, so the lowest step drawn is 17 >> 4 = 1.
            if (cell.mark <= 16 || view_.cellHidden(x, y)) continue;
            // Buildable is tested first and wins if a cell is also Sand. Ground with neither flag
            // gets no crater.
            const int first = cell.flags & game::cell::Buildable ? kRockCraters
                              : cell.flags & game::cell::Sand    ? kSandCraters
                                                                 : -1;
            if (first < 0) continue;
            const auto shift = static_cast<std::size_t>((x + y) & 15);
            // The high bits of the mark choose the size step, and odd cells take the second set of
            // 16 pictures. For mark 40 on rock at cell (3, 2): 40 >> 4 = 2, the sum 5 is odd and
            // adds 16, so the frame is 114 + 18 = 132. Shift 5 moves it to (96 - 12, 64 - 10) =
            // (84, 54). The two parts don't overlap while marks stay below 256.
            cards.decal(sprite(first + (cell.mark >> 4 | ((x + y) & 1) << 4)), false,
                        static_cast<float>(32 * x + kShiftX[shift]),
                        static_cast<float>(32 * y + kShiftY[shift]), -1, {});
        }
}

void Scene3D::addGroundMarks(const game::World& world, const Pictures& pictures) {
    // The effects' marks replace the sand grains entirely: this branch returns even when there are
    // no marks.
    if (effects_) {
        SDL_GPUTexture* texture = cards.textureOf(effects_->texture());
        for (const render::GroundMark& mark : effects_->marks()) {
            if (view_.pointHidden(mark.x, mark.y)) continue;
            const SDL_FColor colour = render::floatColour(mark.colour);
            Cards::Look look;
            look.pipe = mark.blend == render::EffectBlend::Additive  ? Pipe::Additive
                        : mark.blend == render::EffectBlend::Lighten ? Pipe::Light
                                                                     : Pipe::Alpha;
            look.tint = {colour.r, colour.g, colour.b, colour.a};
            render::Effects::texRect(mark.tex, look.uv[0], look.uv[1], look.uv[2], look.uv[3]);
            cards.groundQuad(texture, {mark.x, mark.y}, mark.halfLength, mark.halfWidth, mark.angle, look,
                             true);
        }
        return;
    }
    // The grains take their colour from the map's tiles, so without an atlas none can be drawn.
    if (!atlas) return;
    for (const game::Particle& grain : world.particles) { // sand in the air, in the colour of its ground
        const float x = std::nearbyint(grain.x), y = std::nearbyint(grain.y);
        if (!grain.active || view_.pointHidden(x, y)) continue;
        const render::Colour ground = atlas->pixel(grain.tile, grain.tileX, grain.tileY);
        // Darkens in steps of 8, as with 5-bit colour: 200 / 8 = 25, times 0.85 is 21.25, cut to
        // 21, times 8 is 168, over 255 about 0.66. The integer division must come before the cast
        // for the steps to appear.
        const auto channel = [](std::uint8_t value) {
            return static_cast<float>(8 * static_cast<int>(static_cast<float>(value / 8) * 0.85f)) / 255;
        };
        Cards::Look look;
        look.tint = {channel(render::redOf(ground)), channel(render::greenOf(ground)),
                     channel(render::blueOf(ground)), 1};
        cards.decal(pictures.white, {x, y, 1.4f, 1.4f}, -1, look);
    }
}

void Scene3D::addCrates(const game::World& world) {
    for (const game::Crate& crate : world.crates) {
        if (!crate.active || view_.cellHidden(crate.x, crate.y)) continue;
        // Relies on the bloom types being neighbours in CrateType, from BloomSeed to BloomLarge.
        const bool bloom =
            crate.type >= game::CrateType::BloomSeed && crate.type <= game::CrateType::BloomLarge;
        // Blooms are left to the effects when there are any. Other crates are left to their model
        // in stages 0 to 3 only; from stage 4 on they keep the picture even where a model exists.
        // models() is asked before hook is used.
        if ((effects_ && bloom) ||
            (!bloom && crate.stage < 4 && view_.models() && view_.hook->hasCrateModel()))
            continue;
        const int frame = kCrateFrame + crate.stage;
        noteOriginalArt("crate", static_cast<int>(crate.type), frame);
        // The older picture needs both its sprite cache and a hook that asks for the fallback;
        // either may be null.
        const bool old = originalSprites && view_.hook && view_.hook->originalFallback();
        cards.decal(old ? originalSprites->get(frame) : sprite(frame), false,
                    static_cast<float>(32 * crate.x), static_cast<float>(32 * crate.y), -1, {});
    }
}

// --- In the air --------------------------------------------------------------------------------------------

void Scene3D::addExplosions(const game::World& world) {
    struct Layer {
        Pipe pipe;
        Tint tint;
    };
    // kShades joins 0x2, 0x4, 0x40 and 0x80, the flags whose frames are fetched as intensities. It
    // is tested before kHouseColours, so an explosion with 0x48 gets no house colour.
    constexpr std::uint32_t kHouseColours = 0x8, kShades = 0xc6;
    // The first matching flag decides, so 0x6 is subtractive and its 0x4 is ignored. 0x40 and 0x80
    // need two cards of the same frame: one adds red or green, the other takes away the two
    // remaining channels.
    const auto layers = [](std::uint32_t flags) -> std::vector<Layer> {
        if (flags & 0x2) return {{Pipe::Subtractive, kWhite}};
        if (flags & 0x4) return {{Pipe::Additive, kWhite}};
        if (flags & 0x10) return {{Pipe::Alpha, {1, 1, 1, 0.5f}}};
        if (flags & 0x40) return {{Pipe::Additive, {1, 0, 0, 1}}, {Pipe::Subtractive, {0, 1, 1, 1}}};
        if (flags & 0x80) return {{Pipe::Additive, {0, 1, 0, 1}}, {Pipe::Subtractive, {1, 0, 1, 1}}};
        return {{flags & 0x200 ? Pipe::Additive : Pipe::Alpha, kWhite}};
    };
    for (const game::Side& side : world.sides)
        for (const game::Explosion& explosion : liveExplosions(side)) {
            const std::size_t type = explosion.type;
            // The type is checked against both tables here, because it indexes them without a
            // further test. A type that the effects draw themselves is skipped.
            if ((explosion.flags & (game::explosion::Delayed | game::explosion::Hidden)) ||
                type >= templates_.explosionArtFrames.size() ||
                (effects_ && type < effects_->drawsExplosion.size() && effects_->drawsExplosion[type]))
                continue;
            // Positions are 16.16 fixed point and the shift drops the fraction: 0x28000 becomes 2.
            // addBullets divides instead and gets 2.5.
            const auto x = static_cast<float>(explosion.x >> 16);
            auto y = static_cast<float>(explosion.y >> 16), height = static_cast<float>(explosion.z >> 16);
            height += airLiftNear(x, y, height);
            if (static_cast<int>(type) == world.special(game::Special::MissileTrail))
                render::followMissile(world, side.index, x, y, height);
            if (view_.pointHidden(x, y)) continue;
            const int frame = explosion.frame + templates_.explosionArtFrames[type];
            const render::Sprite* picture =
                explosion.flags & kShades
                    ? sprites_.getIntensity(frame)
                    : sprite(frame,
                             explosion.flags & kHouseColours ? render::colourSlotOf(world, side.index) : -1);
            if (!picture) continue;
            noteOriginalArt("explosion", static_cast<int>(type), frame);
            for (const Layer& layer : layers(explosion.flags))
                cards.billboard(picture, x, y, height, {layer.pipe, layer.tint, 0, 10});
        }
}

void Scene3D::addBullets(const game::World& world) {
    constexpr std::uint32_t kShadow = 0x2, kAdditive = 0x200, kLens = 0x800;
    for (const game::Side& side : world.sides)
        for (const game::Bullet& bullet : liveBullets(side)) {
            // The weapon number is bounded before it indexes weaponClasses or the templates.
            if (bullet.delay != 0 || bullet.weapon >= 64) continue;
            const bool lens = bullet.flags & kLens;
            // With effects on, lens bullets and those of a weapon with a class of its own are
            // skipped, so rings are filled only when there are no effects.
            if (effects_ && (lens || effects_->weaponClasses[bullet.weapon] != render::WeaponClass::None))
                continue;
            const std::size_t art = templates_.weapon(static_cast<int>(bullet.weapon)).art;
            if (art >= templates_.bulletArtFrames.size()) continue;
            const int frame = bullet.frame + templates_.bulletArtFrames[art];
            const render::Sprite* picture = sprite(frame);
            const float x = static_cast<float>(bullet.x) / 65536, y = static_cast<float>(bullet.y) / 65536,
                        height = static_cast<float>(bullet.z) / 65536;
            if (!picture || view_.pointHidden(x, y)) continue;
            noteOriginalArt("projectile", static_cast<int>(bullet.weapon), frame);
            const auto left = static_cast<float>(picture->frame->x),
                       top = static_cast<float>(picture->frame->y);
            // A lens adds no card but a circle on the screen. scale is screen pixels per world
            // unit at that depth: focal 800 at depth 400 gives 2, so a picture 32 wide makes a
            // radius of 32. Depth is held at 1 or more, which keeps the division finite near the
            // camera. A point that can't be projected gives no ring.
            if (lens) {
                const Vec3 at{x, view_.terrain.height(x, y) + height, y};
                Ring ring;
                if (!view_.camera.project(at, ring.x, ring.y)) continue;
                const float scale = view_.camera.focal / std::max(view_.camera.depthOf(at), 1.0f),
                            half = static_cast<float>(picture->frame->width) / 2;
                rings.push_back(
                    {ring.x + scale * (half - left), ring.y + scale * (half - top), scale * half});
                continue;
            }
            // The shadow lies at the bullet's ground position; height and lift move only the
            // billboard.
            if (bullet.flags & kShadow)
                cards.decal(picture, false, x - left, y - top, -1, {Pipe::Alpha, {0, 0, 0, 0.5f}});
            cards.billboard(picture, x, y, height + bulletLift(world, bullet, height),
                            {bullet.flags & kAdditive ? Pipe::Additive : Pipe::Alpha, kWhite, 0, 14});
        }
}

// --- Signs -------------------------------------------------------------------------------------------------

void Scene3D::addRepairSigns(const game::World& world) {
    // Signs are added only when models are on, and below only for buildings that have one.
    const render::Sprite* sign = view_.models() ? sprite(render::kRepairSign) : nullptr;
    if (!sign) return;
    for (const game::Side& side : world.sides)
        for (const game::Building& building : liveBuildings(side)) {
            // Blinks 32 ticks on, 32 off. Slot 0 shows its sign in ticks 32 to 63; the slot shifts
            // the phase, so slot 5 starts at tick 27 and neighbours don't blink together.
            if (!(building.flags & game::building::Repairing) || !((world.ticks + building.slot) & 32) ||
                !view_.hasModel(building) || view_.buildingHidden(building))
                continue;
            const View3D::Footprint place = view_.footprint(building);
            // Ten above the model, which counts as at least 16 high: a height of 0 gives 26, one
            // of 50 gives 60.
            const float height =
                std::max(view_.hook->buildingModelHeight(static_cast<int>(building.type)), 16.0f) + 10;
            cards.billboard(
                sign, place.centreX(), place.centreY(), height, {Pipe::Alpha, kWhite, 0, 40},
                SDL_FPoint{-static_cast<float>(sign->width) / 2, -static_cast<float>(sign->height) / 2});
        }
}

void Scene3D::addSelection(const game::World& world, const Pictures& pictures) {
    for (const game::Side& side : world.sides) {
        const Tint tint =
            side.index == view_.viewerSide ? Tint{0.55f, 1, 0.6f, 0.95f} : Tint{1, 0.35f, 0.3f, 0.95f};
        for (const game::Unit& unit : liveUnits(side)) {
            const float x = static_cast<float>(unit.x) / 65536, y = static_cast<float>(unit.y) / 65536;
            if (!unit.selected || (unit.flags & game::unit::Hidden) || view_.pointHidden(x, y)) continue;
            // Half the side of the ring's square, so a vehicle's ring is 36 across, while an
            // infantry ring follows infantryScale.
            const float radius =
                templates_.unit(static_cast<int>(unit.type)).isInfantry ? 11 * view_.infantryScale : 18;
            cards.decal(pictures.ring, {x - radius, y - radius, 2 * radius, 2 * radius}, -1,
                        {Pipe::Alpha, tint});
        }
        for (const game::Building& building : liveBuildings(side)) {
            if (!building.selected || view_.buildingHidden(building)) continue;
            const View3D::Footprint place = view_.footprint(building);
            // All four edges share one height, 1 above the highest ground under the building, so
            // that a slope doesn't cover part of the frame.
            const float height = view_.highestUnder(place) + 1, w = place.width(), d = place.depth();
            const Cards::Look look{Pipe::Alpha, {tint[0], tint[1], tint[2], 0.9f}};
            // The strips are 2 wide and lie inside the footprint: at a depth of 64 the lower one
            // starts at 62.
            for (const SDL_FRect& edge :
                 {SDL_FRect{place.x, place.y, w, 2}, SDL_FRect{place.x, place.y + d - 2, w, 2},
                  SDL_FRect{place.x, place.y, 2, d}, SDL_FRect{place.x + w - 2, place.y, 2, d}})
                cards.decal(pictures.white, edge, height, look);
        }
    }
}

} // namespace vyr::render3d
