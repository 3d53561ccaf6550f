// Bullets, explosions, sand in the air, and the few marks that belong to no object.
#include "formats/data/r16_file.h"
#include "formats/data/templates.h"
#include "game/world/world.h"
#include "render/battlefield/map_renderer.h"
#include "render/cells.h"
#include "render/effects/effects.h"
#include "render/hud/order_feedback.h"
#include "render/sprites/tile_atlas.h"

#include <algorithm>
#include <cmath>

namespace vyr::render {

namespace {

// How the flags of bullets and explosions ask to be drawn.
constexpr std::uint32_t kSubtract = 0x2, kAdd = 0x4, kHouseColours = 0x8, kHalf = 0x10, kDelayed = 0x20,
                        kRedShift = 0x40, kGreenShift = 0x80, kAdditive = 0x200, kHidden = 0x800;
// Bullets read these two bits differently from explosions, where 0x2 subtracts and 0x800 hides.
// kAdditive means the same for both.
constexpr std::uint32_t kBulletShadow = 0x2, kBulletLens = 0x800;
// Explosions at a height of 20 pixels or more belong to the high pass of drawExplosions, lower
// ones to the other.
constexpr int kLowExplosion = 20 << 16;
// Bullets with a weapon number from here on are skipped before the number serves as an index.
constexpr std::uint32_t kWeapons = 64;

// An index past the end counts as unmarked, so a short or empty table leaves the object to the
// ordinary drawing.
bool marked(const std::vector<std::uint8_t>& table, std::uint32_t index) {
    return index < table.size() && table[index] != 0;
}

} // namespace

// Draws each active particle as a small square, and does nothing while effects_ is set.
void MapRenderer::drawParticles(const game::World& world, const Camera& camera, int w, int h) {
    if (effects_ || world.particleCount == 0) return;
    // At least one pixel, so that particles do not vanish when zoomed far out: zoom 0.4 would
    // round to 0.
    const float size = std::max(1.0f, std::round(camera.zoom));
    // Origin and particle are rounded separately, which puts each square on whole pixels. At zoom
    // 1.5, a particle at 10 and a camera at 3.3 give 15 - 5 = 10.
    const float originX = std::round(camera.x * camera.zoom), originY = std::round(camera.y * camera.zoom);
    const DrawStateGuard guard(renderer_);
    for (const game::Particle& particle : world.particles) {
        if (!particle.active) continue;
        const float x = std::nearbyint(particle.x), y = std::nearbyint(particle.y);
        const int cellX = cellOfPixel(x), cellY = cellOfPixel(y);
        // The map test comes first, so the shroud is looked up only for cells that exist.
        if (!world.onMap(cellX, cellY) || (shroudOn && isShrouded(world, cellX, cellY))) continue;
        const SDL_FRect rect{std::round(x * camera.zoom) - originX, std::round(y * camera.zoom) - originY,
                             size, size};
        // The top left corner decides, so a square that hangs over the left or upper edge is
        // dropped whole.
        if (rect.x < 0 || rect.y < 0 || rect.x >= static_cast<float>(w) || rect.y >= static_cast<float>(h))
            continue;
        // The ground's own colour, a little darker, in the older game's 15 bits.
        const Colour ground = atlas->pixel(particle.tile, particle.tileX, particle.tileY);
        // Cuts to 5 bits, darkens, and widens again by repeating the top bits: 200 becomes 25,
        // then 21, then 173.
        const auto channel = [](std::uint8_t value) {
            const int five = static_cast<int>(static_cast<float>(value >> 3) * 0.85f);
            return static_cast<std::uint8_t>(five << 3 | five >> 2);
        };
        SDL_SetRenderDrawColor(renderer_, channel(redOf(ground)), channel(greenOf(ground)),
                               channel(blueOf(ground)), 255);
        SDL_RenderFillRect(renderer_, &rect);
    }
}

// Meant for two passes, with high false and true. Each explosion passes the height test in exactly
// one of them, so other things can be drawn in between.
void MapRenderer::drawExplosions(const game::World& world, const Camera& camera, bool high) {
    for (const game::Side& side : world.sides) {
        for (const game::Explosion& explosion : liveExplosions(side)) {
            const std::uint32_t flags = explosion.flags;
            // The type is checked against the frame table before anything looks it up. Height is
            // subtracted from y because it lifts the picture up the screen.
            if ((flags & (kDelayed | kHidden)) || (explosion.z >= kLowExplosion) != high ||
                explosion.type >= templates_.explosionArtFrames.size() ||
                (effects_ && marked(effects_->drawsExplosion, explosion.type)) ||
                !nearView(static_cast<float>(explosion.x >> 16),
                          static_cast<float>((explosion.y - explosion.z) >> 16), 128, camera))
                continue;
            // Additive is only the starting choice, and the chain below overrides it in a fixed
            // order. Flags 0x206 ask for subtract, add and additive at once, and subtract wins.
            Blend blend = flags & kAdditive ? Blend::Additive : Blend::Normal;
            if (flags & kSubtract) {
                blend = Blend::Subtract;
            } else if (flags & kAdd) {
                blend = Blend::Add;
            } else if (flags & kHalf) {
                blend = Blend::Half;
            } else if (flags & kRedShift) {
                blend = Blend::RedShift;
            } else if (flags & kGreenShift) {
                blend = Blend::GreenShift;
            }
            // These four blends take the intensity form of the sprite, so the house colour flag
            // has no effect on them.
            const bool intensity = blend == Blend::Subtract || blend == Blend::Add ||
                                   blend == Blend::RedShift || blend == Blend::GreenShift;
            // explosion.frame counts from the start of its own animation, and the table gives that
            // animation's first frame in the sprite file.
            const int frame = explosion.frame + templates_.explosionArtFrames[explosion.type];
            const Sprite* sprite =
                intensity ? sprites_.getIntensity(frame)
                          : sprites_.get(frame, flags & kHouseColours ? colourSlotOf(world, side.index) : -1);
            if (!sprite) continue;
            blitScreen(
                *sprite, camera.screenX(static_cast<float>((explosion.x >> 16) - sprite->frame->x)),
                camera.screenY(static_cast<float>(((explosion.y - explosion.z) >> 16) - sprite->frame->y)),
                camera.zoom, blend);
        }
    }
}

// Draws bullets whose delay has run out: the shadow first, then the picture or lens above it.
void MapRenderer::drawBullets(const game::World& world, const Camera& camera) {
    for (const game::Side& side : world.sides) {
        for (const game::Bullet& bullet : liveBullets(side)) {
            if (bullet.delay != 0 || bullet.weapon >= kWeapons) continue;
            const bool lens = bullet.flags & kBulletLens;
            // With effects_ set, lenses and weapons that have a class there are left out here, so
            // they do not appear twice.
            if (effects_ && (lens || effects_->weaponClasses[bullet.weapon] != WeaponClass::None)) continue;
            const std::size_t art = templates_.weapon(bullet.weapon).art;
            if (art >= templates_.bulletArtFrames.size() ||
                !nearView(static_cast<float>(bullet.x >> 16), static_cast<float>((bullet.y - bullet.z) >> 16),
                          128, camera))
                continue;
            const Sprite* sprite = sprites_.get(bullet.frame + templates_.bulletArtFrames[art]);
            if (!sprite) continue;
            // ground leaves out the height, which only the picture gets: with y 100 and z 12, the
            // shadow is placed from 100 and the bullet from 88.
            const int left = (bullet.x >> 16) - sprite->frame->x,
                      ground = (bullet.y >> 16) - sprite->frame->y;
            const float x = camera.screenX(static_cast<float>(left));
            const float y = camera.screenY(static_cast<float>(ground - (bullet.z >> 16)));
            // The lens is square and takes its side from the width alone: 15 pixels at zoom 2 give
            // 30.
            const int size =
                static_cast<int>(std::round(static_cast<float>(sprite->frame->width) * camera.zoom));
            // Stands before the shadow, so a lens that cannot be built leaves no lone shadow
            // behind.
            if (lens && !buildLens(*sprite->frame, x, y, size)) continue;
            if (bullet.flags & kBulletShadow)
                blitScreen(*sprite, x, camera.screenY(static_cast<float>(ground)), camera.zoom,
                           Blend::Shadow);
            if (lens) {
                SDL_SetTextureBlendMode(lensTexture_.get(),
                                        bullet.flags & kAdditive ? SDL_BLENDMODE_ADD : SDL_BLENDMODE_BLEND);
                // Source and target have the same size because the zoom is already in it. With the
                // target on whole pixels, the lens is copied without scaling.
                const SDL_FRect source{0, 0, static_cast<float>(size), static_cast<float>(size)};
                const SDL_FRect target{std::trunc(x), std::trunc(y), source.w, source.h};
                SDL_RenderTexture(renderer_, lensTexture_.get(), &source, &target);
            } else {
                blitScreen(*sprite, x, y, camera.zoom,
                           bullet.flags & kAdditive ? Blend::Additive : Blend::Normal);
            }
        }
    }
}

// A negative first frame means that there is no picture for the puffs, and nothing is drawn.
void MapRenderer::drawCursorPuffs(const Camera& camera) {
    if (!orderFeedback || orderFeedback->puffFirstFrame < 0) return;
    for (const OrderFeedback::Puff& puff : orderFeedback->puffs) {
        // Frames count from 0, so with 5 frames a puff shows 0 to 4 and is skipped from 5 on.
        if (puff.frame >= orderFeedback->puffFrameCount) continue;
        if (const Sprite* sprite = sprites_.getIntensity(orderFeedback->puffFirstFrame + puff.frame))
            blitScreen(*sprite, camera.screenX(static_cast<float>(puff.x - sprite->frame->x)),
                       camera.screenY(static_cast<float>(puff.y - sprite->frame->y)), camera.zoom,
                       Blend::Subtract);
    }
}

void MapRenderer::drawMarker(const game::MapObject& object, const Camera& camera) {
    static constexpr Colour kColours[] = {rgba(255, 0, 255, 200), rgba(0, 255, 255, 200),
                                          rgba(255, 60, 0, 200), rgba(0, 200, 0, 200),
                                          rgba(255, 255, 255, 200)};
    // Kinds 2 to 6 have a colour each. Others take the nearest end, so 1 gets the first colour and
    // 9 the last, and the index stays inside the table.
    const Colour colour = kColours[std::clamp(object.kind - 2, 0, 4)];
    const DrawStateGuard guard(renderer_);
    SDL_SetRenderDrawBlendMode(renderer_, SDL_BLENDMODE_BLEND);
    SDL_SetRenderDrawColor(renderer_, redOf(colour), greenOf(colour), blueOf(colour), alphaOf(colour));
    // A square of 16 pixels in the middle of a 32 pixel cell: in cell 3, which spans 96 to 128, it
    // runs from 104 to 120. Only this part grows with the zoom.
    SDL_FRect rect{camera.screenX(static_cast<float>(object.x * 32 + 8)),
                   camera.screenY(static_cast<float>(object.y * 32 + 8)), 16 * camera.zoom, 16 * camera.zoom};
    SDL_RenderRect(renderer_, &rect);
    // The second outline lies 2 screen pixels inside the first at any zoom.
    rect = {rect.x + 2, rect.y + 2, rect.w - 4, rect.h - 4};
    SDL_RenderRect(renderer_, &rect);
}

} // namespace vyr::render
