// Light over the finished ground and objects: the tint of the hour, glows and lamps, and flyers above them.
#include "render/battlefield/bloom.h"
#include "render/battlefield/hdr.h"
#include "render/battlefield/map_renderer.h"
#include "render/battlefield/scene_lights.h"
#include "render/effects/effects.h"
#include "render/frame_probe.h"
#include "switches/switches.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace vyr::render {

// Lays light over a frame whose ground and objects are already drawn: the hour's tint darkens
// everything, then queued glows and lamps are added, and composeBloom brings the scene to its
// target with a halo. Lamps are strengthened to make up for the tint, so drawLights has to know
// whether it was laid. Glows wait in two queues: the first is drawn before the flyers are
// repeated, the second after them. Drawing a queue also empties it.
bool MapRenderer::drawAmbientTint(int w, int h) {
    const bool on = sceneLight && !sceneLight->neutral && ambientTint != Rgb{1, 1, 1};
    if (effects_) {
        // Set even when there is no tint, so that an earlier frame's colour does not stay in the
        // effects.
        effects_->tintOn = on;
        effects_->tint = on ? ambientTint : Rgb{1, 1, 1};
    }
    if (!on) return false;
    const auto channel = [](float value) {
        return static_cast<std::uint8_t>(std::clamp(std::lround(value * 255), 0l, 255l));
    };
    const DrawStateGuard guard(renderer_);
    // MOD multiplies what is there: a tint of 0.8 becomes 204 and turns a 200 into 160. Values
    // above 1 are cut to 255, so this pass can darken but not brighten.
    SDL_SetRenderDrawBlendMode(renderer_, SDL_BLENDMODE_MOD);
    SDL_SetRenderDrawColor(renderer_, channel(ambientTint[0]), channel(ambientTint[1]),
                           channel(ambientTint[2]), 255);
    const SDL_FRect all{0, 0, static_cast<float>(w), static_cast<float>(h)};
    SDL_RenderFillRect(renderer_, &all);
    return true;
}

void MapRenderer::drawGlows(std::vector<GlowDraw>& glows) {
    for (const GlowDraw& glow : glows) {
        const TextureStateGuard guard(glow.texture);
        // More than full strength takes a second, fainter copy.
        for (float left = std::min(glow.strength, 2.0f); left > 0.01f; left -= 1) {
            // Strength 1.4 draws one copy at 255 and one at 102; the cap of 2 allows no third.
            const auto grey = static_cast<std::uint8_t>(std::lround(std::min(left, 1.0f) * 255));
            SDL_SetTextureColorMod(glow.texture, grey, grey, grey);
            SDL_RenderTexture(renderer_, glow.texture, nullptr, &glow.rect);
        }
    }
    glows.clear();
}

void MapRenderer::drawLights(const game::World& world, const Camera& camera, int w, int h, bool tinted) {
    static const bool coverOff = switchValue("VYR_FLYER_COVER_OFF") != nullptr;
    const Rgb tint = tinted ? ambientTint : Rgb{1, 1, 1};
    if (sceneLights) {
        // The inverse of the tint: 0.5 gives a gain of 2. The floor of 0.25 holds the gain to 4
        // and avoids a division by zero.
        for (std::size_t i = 0; i < 3; ++i) sceneLights->gain[i] = 1 / std::max(tint[i], 0.25f);
    }
    const auto lamps = [&](SceneLights::Which which) {
        if (sceneLights) sceneLights->draw2D(camera, w, h, which);
    };

    flyerCover_.clear();
    if (flyersDrawn_ && !coverOff) {
        // The rectangles must be taken before drawGlows, which clears the queue.
        for (const GlowDraw& glow : glowQueues_[0]) flyerCover_.push_back(glow.rect);
        if (sceneLights) sceneLights->screenRects2D(camera, w, h, false, flyerCover_);
    }
    drawGlows(glowQueues_[0]);
    if (flyerCover_.empty()) {
        drawGlows(glowQueues_[1]);
        lamps(SceneLights::Which::All);
        return;
    }
    // Flyers pass over the light on the ground: they are drawn once more wherever it fell on them.
    lamps(SceneLights::Which::Ground);
    {
        const FrameProbe::Scope probe("flyerCover");
        for (std::size_t i = 0; i < 3; ++i) coverTint_[i] = std::clamp(tint[i], 0.0f, 1.0f);
        // Flag and tint hold for these two passes alone and are put back after them.
        flyerCoverOn_ = true;
        drawFlyers(world, camera, false);
        drawFlyers(world, camera, true);
        flyerCoverOn_ = false;
        coverTint_ = {1, 1, 1};
    }
    drawGlows(glowQueues_[1]);
    lamps(SceneLights::Which::Air);
}

void MapRenderer::composeBloom(SDL_Texture* scene) {
    const SDL_FRect target{0, 0, static_cast<float>(scene->w), static_cast<float>(scene->h)};
    SDL_SetTextureScaleMode(scene, SDL_SCALEMODE_NEAREST);
    if (sceneTargetHdr_ && hdr) {
        SDL_Texture* halo = bloom->compute(scene, scene->w, scene->h, sceneLight->bloomThreshold, nullptr);
        // When this fails, the plain copy and bloom->apply below still show the scene.
        if (hdr->compose(scene, scene->w, scene->h, halo, sceneLight->bloom, target, true, {})) return;
    }
    SDL_RenderTexture(renderer_, scene, nullptr, &target);
    bloom->apply(scene, scene->w, scene->h, target, sceneLight->bloom, sceneLight->bloomThreshold, nullptr);
}

} // namespace vyr::render
