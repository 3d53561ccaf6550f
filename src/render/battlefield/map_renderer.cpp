/*
 * Directs a frame of the battlefield: draw() advances the effects, since they supply the camera's
 * shake and say whether hot air is about, and then calls the passes from the ground up. Drawing
 * may be diverted into two nested targets, the scene for bloom outside and the one for hot air
 * inside. They are closed in reverse order, each before its picture is used, and bars, shroud and
 * markers come afterwards. Helper objects are made when first needed and kept between frames,
 * while the state of a single frame is wiped at its end. The colour functions choose the row of
 * house colours for a side.
 */
#include "render/battlefield/map_renderer.h"

#include "formats/data/player_colours.h"
#include "formats/data/templates.h"
#include "game/world/world.h"
#include "render/battlefield/hdr.h"
#include "render/battlefield/motion.h"
#include "render/battlefield/shroud_haze.h"
#include "render/battlefield/soft_shroud.h"
#include "render/battlefield/storm.h"
#include "render/battlefield/target_scope.h"
#include "render/battlefield/wind_layer.h"
#include "render/effects/effects.h"
#include "render/frame_probe.h"
#include "render/wildlife/wildlife_sprites.h"
#include "switches/switches.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <optional>

namespace vyr::render {

// A skirmish draws colours for its first six sides. The last two wear what is left, not their house's colour,
// which may be the player's own.
static int spareColour(const game::World& world, int side) {
    // Side 6 takes the first free colour if it has not chosen, so side 7 must then skip one. With
    // 4 and 7 both free, side 6 gets 4 and side 7 gets 7. The count only falls on free colours,
    // because && stops at a taken one.
    int before = side == 7 && world.sideColours[6] < 0;
    for (const int colour : {4, 7, 0, 1, 2, 3, 5, 6})
        if (!std::ranges::contains(world.sideColours, colour, formats::presetIn) && before-- == 0)
            return colour;
    return 4;
}

// A custom colour has a row of its own behind the eight presets: side 3 uses row 11. Only a side
// without a choice falls through to a spare colour or its house.
int colourSlotOf(const game::World& world, int side) {
    if (side < 0 || side >= game::kSides) return 0;
    const auto s = static_cast<std::size_t>(side);
    const int choice = world.sideColours[s];
    if (formats::isCustomColour(choice)) return 8 + side;
    if (choice >= 0 && choice < 8) return choice;
    return world.skirmish && side > 5 ? spareColour(world, side) : world.sides[s].house;
}

// A side out of range has slot 0, so it never reaches the array index.
int presetOf(const game::World& world, int side) {
    const int slot = colourSlotOf(world, side);
    return slot < 8 ? slot : formats::presetIn(world.sideColours[static_cast<std::size_t>(side)]);
}

// Sprites and templates are kept by reference and must outlive the renderer.
MapRenderer::MapRenderer(SDL_Renderer* renderer, TileAtlas& tiles, SpriteCache& sprites,
                         const formats::Templates& templates)
    : atlas(&tiles), renderer_(renderer), sprites_(sprites), templates_(templates) {}

// Defined here because the header only declares the helper classes, and unique_ptr needs the
// complete types to delete them.
MapRenderer::~MapRenderer() = default;

// Calling it with the state already set changes nothing, so running effects survive. The muzzle
// tips outlast switching off and are lent to the next Effects as a plain pointer.
void MapRenderer::setModernEffects(bool on) {
    if (on == (effects_ != nullptr)) return;
    lastEffectsTick_ = -1;
    if (!on) {
        effects_.reset();
        return;
    }
    effects_ = std::make_unique<Effects>(renderer_, templates_);
    effects_->setHouseColours(sprites_.houseColours);
    if (!muzzleTips_) muzzleTips_ = std::make_unique<MuzzleTips>(sprites_.file, templates_);
    effects_->muzzleTips = muzzleTips_.get();
}

void MapRenderer::resetEffects() {
    if (effects_) effects_->reset();
    // With no last tick, the next update advances by zero seconds instead of a jump.
    lastEffectsTick_ = -1;
}

int MapRenderer::effectParticles() const {
    return effects_ ? effects_->particleCount : 0;
}

void MapRenderer::forgetWorld() {
    resetEffects();
    if (softShroud_) softShroud_->forgetWorld();
}

double MapRenderer::ticksShown(const game::World& world) const {
    return renderTick >= 0 ? renderTick : world.ticks;
}

void MapRenderer::updateEffects(const game::World& world, const Camera& camera, int w, int h) {
    if (!effects_) return;
    // Read once per run. Text that is not a number gives 0, which stops the effects' time.
    static const double speed = [] {
        const char* value = switchValue("VYR_FX_DT_SCALE");
        return value ? std::atof(value) : 1.0;
    }();
    const double now = ticksShown(world);
    // Twenty ticks make a second: from tick 100 to 101.5 is 0.075 s. A long gap counts as at most
    // a quarter of a second, before the scale is applied.
    double seconds = lastEffectsTick_ < 0 ? 0 : std::clamp((now - lastEffectsTick_) / 20, 0.0, 0.25) * speed;
    if (now < lastEffectsTick_) { // an earlier state of the game was loaded
        effects_->reset();
        seconds = 0;
    }
    lastEffectsTick_ = now;
    effects_->update(world, *atlas, static_cast<float>(seconds), camera, w, h, shroudOn);
}

// The target at the size of the viewport; null when the pass has to do without.
SDL_Texture* MapRenderer::acquireTarget(TexturePtr& texture, const char* what) {
    float scaleX = 1, scaleY = 1;
    SDL_GetRenderScale(renderer_, &scaleX, &scaleY);
    SDL_Rect viewport{};
    SDL_GetRenderViewport(renderer_, &viewport);
    // The texture is sized in viewport units, which match pixels only at scale 1.
    if (scaleX != 1 || scaleY != 1 || viewport.w < 1 || viewport.h < 1) return nullptr;
    if (!texture || texture->w != viewport.w || texture->h != viewport.h) {
        // The old texture is released before the new one is made, so the two never take up memory
        // together. After a failure the pointer stays null and the next call tries again.
        texture.reset();
        texture.reset(createTargetTexture(renderer_, viewport.w, viewport.h, what));
        // Drawing the target later replaces what lies below instead of blending with it.
        if (texture) SDL_SetTextureBlendMode(texture.get(), SDL_BLENDMODE_NONE);
    }
    return texture.get();
}

SDL_Texture* MapRenderer::acquireScene() {
    const bool wanted = hdr && hdr->available();
    // acquireTarget() compares sizes only, so a target of the wrong kind has to be dropped here.
    if (wanted != sceneTargetHdr_) sceneTarget_.reset();
    SDL_Rect viewport{};
    SDL_GetRenderViewport(renderer_, &viewport);
    if (wanted && (!sceneTarget_ || sceneTarget_->w != viewport.w || sceneTarget_->h != viewport.h)) {
        sceneTarget_ = Hdr::createTarget(renderer_, viewport.w, viewport.h);
        if (sceneTarget_) SDL_SetTextureBlendMode(sceneTarget_.get(), SDL_BLENDMODE_NONE);
    }
    // If the HDR target could not be made, acquireTarget() below makes an ordinary one. The flag
    // then stays false, so the next frame drops that one and tries HDR again.
    sceneTargetHdr_ = wanted && sceneTarget_;
    return acquireTarget(sceneTarget_, "bloomScene");
}

void MapRenderer::draw(const game::World& world, const game::Scenario& scenario, const Camera& view, int w,
                       int h) {
    // Nothing of one frame reaches into the next, also when drawing throws.
    struct FrameEnd {
        MapRenderer& self;
        // Declared ahead of the target scopes, so it runs after they have closed. The entries
        // point into the world and must not outlive the frame.
        ~FrameEnd() {
            self.object_ = {};
            self.silhouettePass_ = SilhouettePass::None;
            self.flyerCoverOn_ = false;
            self.coverTint_ = {1, 1, 1};
            self.glowLayer_ = 0;
            self.entries_.clear();
            for (std::vector<GlowDraw>& glows : self.glowQueues_) glows.clear();
        }
    } const frameEnd{*this};
    viewWidth_ = w;
    viewHeight_ = h;
    const float light = sceneLight && !sceneLight->neutral ? sceneLight->specular : 1;

    static const bool warpOff = switchValue("VYR_NO_SHADOW_WARP") != nullptr;
    shadowWarp_ =
        sceneLight && !originalLook && !warpOff ? spriteShadowWarp(*sceneLight, sunAzimuth) : ShadowWarp{};

    // A copy, so the shake never reaches the caller's camera. The effects are updated with the
    // steady view, and the passes below use the shaken one.
    Camera camera = view;
    if (effects_) {
        const FrameProbe::Scope probe("fxUpdate");
        updateEffects(world, camera, w, h);
        camera.x += effects_->shakeX;
        camera.y += effects_->shakeY;
    }

    // The scene is opened first and hot air inside it, so hot air must be closed first. Without a
    // target the scope stays empty and the pass that depends on it is left out.
    std::optional<TargetScope> sceneScope, hazeScope;
    if (bloom && sceneLight && sceneLight->bloom > 0.001f) {
        if (SDL_Texture* target = acquireScene())
            sceneScope.emplace(renderer_, target, SDL_FColor{0, 0, 0, 1});
    }
    if (effects_ && effects_->hasHaze) {
        if (SDL_Texture* target = acquireTarget(hazeTarget_, "hazeTex"))
            hazeScope.emplace(renderer_, target, SDL_FColor{0, 0, 0, 1});
    }

    {
        const FrameProbe::Scope probe("terrain");
        drawTerrain(world, camera, w, h);
    }
    if (effects_) {
        const FrameProbe::Scope probe("fxGround");
        effects_->drawGround(camera);
    }
    if (dustHaze || sandDrift) {
        if (!windLayer_) windLayer_ = std::make_unique<WindLayer>(renderer_);
        const float night = sceneLight && !sceneLight->neutral ? sceneLight->night : 0;
        // Night is full for the wind layer from two thirds on: 0.5 gives 0.75.
        windLayer_->update(ticksShown(world) / 20, std::clamp(night * 1.5f, 0.0f, 1.0f));
        if (sandDrift) {
            const FrameProbe::Scope drift("sandDrift");
            windLayer_->drawDrift(world, camera, w, h);
        }
    }

    const FrameProbe::Scope objectsProbe("objects");
    // Infantry under vehicles goes first, with its marks, so that whatever is drawn later covers
    // it.
    for (const game::Side& side : world.sides) {
        for (const game::Unit& unit : liveUnits(side)) {
            if (!(unit.flags & game::unit::UnderVehicle) || (unit.flags & game::unit::Hidden) ||
                !templates_.unit(unit.type).isInfantry)
                continue;
            drawUnit(world, unit, camera);
            if (unit.selected) drawUnitMark(unit, camera);
        }
    }
    // The bases of all buildings come before the sorted pass, so none can cover a neighbour's
    // picture or a unit there.
    for (const game::Side& side : world.sides)
        for (const game::Building& building : liveBuildings(side)) drawBuildingBase(world, building, camera);
    if (effects_) {
        effects_->drawMarks(camera);
        drawHulks(world, camera);
    }
    drawParticles(world, camera, w, h);
    drawCrates(world, camera);
    if (wildlife) {
        const FrameProbe::Scope probe("wildlife");
        // The air pass further down relies on this having been made in the same frame.
        if (!wildlifeSprites_) wildlifeSprites_ = std::make_unique<WildlifeSprites>(renderer_);
        wildlifeSprites_->draw(*wildlife, world, camera, w, h, WildlifeSprites::Pass::Ground, sunDir, light);
    }

    collect(world, camera);
    const FrameProbe::Scope sortedProbe("sorted");
    drawSilhouettes(world, camera);
    drawSorted(world, camera);
    if (dustHaze && windLayer_) {
        const FrameProbe::Scope probe("dustHaze");
        windLayer_->drawHaze(camera, w, h);
    }

    const FrameProbe::Scope aboveProbe("above");
    drawExplosions(world, camera, false);
    flyersDrawn_ = false;
    // Glows queued from here on go above the flyers; those of the low explosions just drawn stay
    // below.
    glowLayer_ = 1;
    drawFlyers(world, camera, false);
    drawExplosions(world, camera, true);
    drawFlyers(world, camera, true);
    glowLayer_ = 0;
    drawBullets(world, camera);
    if (wildlife)
        wildlifeSprites_->draw(*wildlife, world, camera, w, h, WildlifeSprites::Pass::Air, sunDir, 1);

    if (hazeScope) {
        // A texture cannot be drawn from while it is the target. Tint, lamps and air effects
        // follow later and so do not waver.
        hazeScope.reset();
        drawRefraction(camera);
    }
    const bool tinted = drawAmbientTint(w, h);
    const FrameProbe::Scope lampsProbe("glowsLamps");
    drawLights(world, camera, w, h, tinted);
    if (effects_) {
        const FrameProbe::Scope probe("fxAir");
        effects_->drawAir(camera);
    }
    if (sceneScope) {
        const FrameProbe::Scope probe("bloom");
        // Closed before composing, for the same reason as hot air. Bars and shroud are drawn
        // afterwards and take no part in the bloom.
        sceneScope.reset();
        composeBloom(sceneTarget_.get());
    }

    if (originalLook) {
        drawCursorPuffs(camera);
    } else {
        const FrameProbe::Scope probe("hpBars");
        drawHealthBars(world, camera);
    }
    bool stormBeyondMap = false;
    if (shroudOn) {
        const FrameProbe::Scope probe("shroud");
        stormBeyondMap = drawShroudPass(world, camera, w, h);
    }
    if (effects_) {
        // A storm that goes on beyond the map also hides what the clip would leave out.
        std::optional<ClipGuard> clip;
        if (stormBeyondMap && SDL_RenderClipEnabled(renderer_))
            clip.emplace(renderer_, SDL_Rect{0, 0, w, h}, false);
        effects_->drawPost(w, h);
    }
    if (showMarkers) {
        for (const game::MapObject& object : scenario.objects)
            if (object.kind >= 2) drawMarker(object, camera);
    }
}

void MapRenderer::drawCrates(const game::World& world, const Camera& camera) {
    constexpr int kFirstFrame = 102;
    for (const game::Crate& crate : world.crates) {
        if (!crate.active || !world.onMap(crate.x, crate.y)) continue;
        // Relies on the bloom types standing side by side in the enum, from BloomSeed to
        // BloomLarge.
        const bool bloomOfSpice =
            crate.type >= game::CrateType::BloomSeed && crate.type <= game::CrateType::BloomLarge;
        if (bloomOfSpice && effects_) continue; // they draw it as a mound
        if (const Sprite* sprite = sprites_.get(kFirstFrame + crate.stage))
            blitScreen(*sprite, camera.screenX(static_cast<float>(crate.x * 32)),
                       camera.screenY(static_cast<float>(crate.y * 32)), camera.zoom);
    }
}

// Hot air: the finished picture is drawn once more through a wavering mesh.
void MapRenderer::drawRefraction(const Camera& camera) {
    // Needs effects_ and a filled hazeTarget_, which draw() ensures by calling it only after a
    // haze scope was open.
    SDL_Texture* scene = hazeTarget_.get();
    const SDL_FRect all{0, 0, static_cast<float>(scene->w), static_cast<float>(scene->h)};
    // The whole picture is first copied pixel for pixel; the mesh then goes over it, smoothed
    // because it samples between pixels.
    SDL_SetTextureScaleMode(scene, SDL_SCALEMODE_NEAREST);
    SDL_RenderTexture(renderer_, scene, nullptr, &all);
    vertices_.clear();
    indices_.clear();
    effects_->buildHaze(
        vertices_, indices_,
        [&](float x, float y, float& screenX, float& screenY) {
            screenX = camera.exactX(x);
            screenY = camera.exactY(y);
            return true;
        },
        all.w, all.h, false);
    if (indices_.empty()) return;
    SDL_SetTextureScaleMode(scene, SDL_SCALEMODE_LINEAR);
    drawGeometry(scene);
}

// Returns whether a storm was drawn that reaches beyond the map.
bool MapRenderer::drawShroudPass(const game::World& world, const Camera& camera, int w, int h) {
    if (!softShroudOn) {
        drawShroud(world, camera, w, h);
        return false;
    }
    if (!softShroud_) softShroud_ = std::make_unique<SoftShroud>(renderer_);
    // Added up, not set, so that time is not lost if several frames pass before it is used.
    softShroud_->pendingSeconds += frameSeconds;
    softShroud_->animate = shroudFade;
    if (!sandstormHaze || switchValue("VYR_SANDSTORM_OFF")) {
        softShroud_->draw(world, camera, w, h, nullptr, nullptr);
        return false;
    }

    // The three are made together, so testing one is enough.
    if (!shroudHaze_) {
        shroudHaze_ = std::make_unique<ShroudHaze2D>(renderer_);
        lightning_ = std::make_unique<StormLightning>();
        gusts_ = std::make_unique<StormGusts>();
    }
    static const bool mapOnly = switchValue("VYR_STORM_MAP_ONLY") != nullptr;
    if (hazeClock_ < 0) hazeClock_ = hazeClockStart();
    // Wraps after an hour, which keeps the number small: 3599.99 plus 0.02 becomes 0.01.
    hazeClock_ = std::fmod(hazeClock_ + frameSeconds, 3600);
    HazeLook look = hazeLook(sceneLight, hazeClock_, static_cast<float>(world.width * 32),
                             static_cast<float>(world.height * 32));
    // World pixels per screen pixel: 0.5 at zoom 2, and at most 20 because of the lower bound.
    look.wind[3] = 1 / std::max(camera.zoom, 0.05f);
    look.map[2] = mapOnly ? 0 : 1;
    // The view in world pixels: at zoom 2, a width of 800 from x = 100 ends at 500.
    const float right = camera.x + static_cast<float>(w) / camera.zoom;
    const float bottom = camera.y + static_cast<float>(h) / camera.zoom;
    const ViewQuad corners{{{camera.x, camera.y}, {right, camera.y}, {right, bottom}, {camera.x, bottom}}};
    const StormCovers covered = [&](int x, int y) { return isShrouded(world, x, y); };
    if (stormLightning) {
        // Lightning and gusts are each updated before they write into the look, and the look must
        // be finished before draw() receives it.
        lightning_->update(hazeClock_, corners, world.width, world.height, covered);
        lightning_->apply(look, 1);
    }
    gusts_->update(hazeClock_, corners, look.wind[0], look.wind[1], world.width, world.height, covered);
    gusts_->apply(look);
    stormClearDiscs(world, templates_, viewerSide, corners, !mapOnly, look);
    // draw() stands left of the &&, so the shroud is drawn even when the storm is kept to the map.
    return softShroud_->draw(world, camera, w, h, shroudHaze_.get(), &look) && !mapOnly;
}

} // namespace vyr::render
