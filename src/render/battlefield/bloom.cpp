/*
 * Turns the bright parts of a rendered scene into a soft halo and adds it over the current target.
 * apply() asks compute() for the halo, which shrinks the scene into the first level, subtracts a
 * threshold, blurs down through ever smaller levels and sums them back up into the first blur
 * texture. ensure() has to succeed before any of that, as it makes the textures for the scene's
 * size. If targets or blend modes can't be had, the effect stays off for the life of the object.
 */
#include "render/battlefield/bloom.h"

#include "render/battlefield/hdr.h"
#include "render/battlefield/target_scope.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cstdlib>

namespace vyr::render {

namespace {

// Colours combine at full weight by the given operation, while the target's alpha stays as it was.
// REV_SUBTRACT means target minus source.
SDL_BlendMode onColour(SDL_BlendOperation operation) {
    return SDL_ComposeCustomBlendMode(SDL_BLENDFACTOR_ONE, SDL_BLENDFACTOR_ONE, operation,
                                      SDL_BLENDFACTOR_ZERO, SDL_BLENDFACTOR_ONE, SDL_BLENDOPERATION_ADD);
}

SDL_FRect whole(const SDL_Texture* texture) {
    return {0, 0, static_cast<float>(texture->w), static_cast<float>(texture->h)};
}

} // namespace

Bloom::Bloom(SDL_Renderer* renderer) : renderer_(renderer) {}

// Zeroing the size makes ensure() build again. The white pixel and the off switch survive.
void Bloom::release() {
    for (Level& level : levels_) level = {};
    width_ = height_ = 0;
}

bool Bloom::ensure(int w, int h) {
    if (off_) return false;
    if (w == width_ && h == height_) return true;
    release();
    if (!white_) {
        white_.reset(SDL_CreateTexture(renderer_, SDL_PIXELFORMAT_ARGB8888, SDL_TEXTUREACCESS_STATIC, 1, 1));
        constexpr std::uint32_t kWhite = 0xffffffffu;
        if (!uploadTexture(white_.get(), &kWhite, 1, 1)) return false;
    }
    // Bigger scenes shrink more in the first step: 1920 x 1080 is about 2.07 million pixels, so 4
    // taps and a 480 x 270 level, while 2560 x 1440 takes 8 and gets 320 x 180.
    taps_ = static_cast<std::int64_t>(w) * h <= 3'000'000 ? 4 : 8;
    const auto target = [&](int targetW, int targetH) {
        // Coded like the scene: the renderer would decode a threshold for linear levels, but not the scene.
        TexturePtr texture = Hdr::createTarget(renderer_, targetW, targetH);
        if (!texture)
            texture.reset(SDL_CreateTexture(renderer_, SDL_PIXELFORMAT_ARGB8888, SDL_TEXTUREACCESS_TARGET,
                                            targetW, targetH));
        if (texture) SDL_SetTextureScaleMode(texture.get(), SDL_SCALEMODE_LINEAR);
        return texture;
    };
    // Small scenes run out of pixels to halve: a 16 x 16 scene gives levels 4, 2, 1 and 1 wide.
    int levelW = std::max(1, w / taps_), levelH = std::max(1, h / taps_);
    for (Level& level : levels_) {
        level.down = target(levelW, levelH);
        level.blur = target(levelW, levelH);
        if (!level.down || !level.blur) {
            SDL_Log("Bloom: no render targets (%s) - off", SDL_GetError());
            off_ = true;
            release();
            return false;
        }
        levelW = std::max(1, levelW / 2);
        levelH = std::max(1, levelH / 2);
    }
    // Setting a mode fails when the renderer lacks it, so this finds out before anything is drawn.
    if (!SDL_SetTextureBlendMode(levels_[0].down.get(), onColour(SDL_BLENDOPERATION_ADD)) ||
        !SDL_SetTextureBlendMode(white_.get(), onColour(SDL_BLENDOPERATION_REV_SUBTRACT))) {
        SDL_Log("Bloom: no custom blend modes (%s) - off", SDL_GetError());
        off_ = true;
        release();
        return false;
    }
    // Stored only after everything worked, so a half-made set is not taken for a ready one.
    width_ = w;
    height_ = h;
    return true;
}

// Adds a texture to the current target, moved by a part of its pixels.
void Bloom::add(SDL_Texture* texture, const SDL_FRect& source, const SDL_FRect& target, float weight) {
    static const SDL_BlendMode kAdd = onColour(SDL_BLENDOPERATION_ADD);
    SDL_SetTextureBlendMode(texture, kAdd);
    // The weight travels as colour modulation and is reset below, or the next draw of this texture
    // would be dimmed too.
    SDL_SetTextureColorModFloat(texture, weight, weight, weight);
    SDL_RenderTexture(renderer_, texture, &source, &target);
    SDL_SetTextureColorModFloat(texture, 1, 1, 1);
}

// Takes the threshold away, so that only what is brighter glows.
void Bloom::keepBright(float threshold, const Rgb* tint) {
    const SDL_FRect all = whole(levels_[0].down.get());
    static const SDL_BlendMode kSubtract = onColour(SDL_BLENDOPERATION_REV_SUBTRACT);
    SDL_SetTextureBlendMode(white_.get(), kSubtract);
    const float cut = std::clamp(threshold, 0.0f, 1.0f);
    Rgb level{cut, cut, cut};
    // A tint above 1 raises the bar for that channel: a cut of 0.7 with 1.05 becomes 0.735.
    // Without a tint all three channels share the cut.
    for (std::size_t i = 0; tint && i < 3; ++i) level[i] = std::clamp(cut * (*tint)[i], 0.0f, 1.0f);
    SDL_SetTextureColorModFloat(white_.get(), level[0], level[1], level[2]);
    SDL_RenderTexture(renderer_, white_.get(), nullptr, &all);
    // Float targets go below black, and the blur would spread that.
    static const SDL_BlendMode kAtLeast = onColour(SDL_BLENDOPERATION_MAXIMUM);
    // The maximum with black lifts negative values to zero. A renderer without this operation
    // skips the step.
    if (SDL_SetTextureBlendMode(white_.get(), kAtLeast)) {
        SDL_SetTextureColorModFloat(white_.get(), 0, 0, 0);
        SDL_RenderTexture(renderer_, white_.get(), nullptr, &all);
    }
    SDL_SetTextureColorModFloat(white_.get(), 1, 1, 1);
}

SDL_Texture* Bloom::compute(SDL_Texture* scene, int w, int h, float threshold, const Rgb* tint) {
    if (!scene || w <= 15 || h <= 15 || !ensure(w, h)) return nullptr;
    constexpr SDL_FColor kBlack{0, 0, 0, 1};
    {
        const TargetScope target(renderer_, levels_[0].down.get(), kBlack, false);
        const TextureStateGuard guard(scene);
        SDL_SetTextureScaleMode(scene, SDL_SCALEMODE_LINEAR);
        // A tent filter. With 4 taps the weights are 1, 3, 3, 1 and total 8, so a middle tap
        // counts 3 * 3 / 64 and all sixteen add up to 1.
        const auto tapWeight = [&](int k) { return static_cast<float>(taps_ - std::abs(2 * k + 1 - taps_)); };
        float total = 0;
        for (int k = 0; k < taps_; ++k) total += tapWeight(k);
        for (int i = 0; i < taps_; ++i) {
            for (int j = 0; j < taps_; ++j) {
                // Shifts the picture by odd pixel counts around the centre: -3, -1, 1 and 3 for 4
                // taps.
                const SDL_FRect source{static_cast<float>(1 - taps_ + 2 * i),
                                       static_cast<float>(1 - taps_ + 2 * j), static_cast<float>(w),
                                       static_cast<float>(h)};
                add(scene, source, whole(levels_[0].down.get()),
                    tapWeight(i) * tapWeight(j) / (total * total));
            }
        }
        // The cut comes after the averaging, so a lone bright pixel has to outshine its
        // neighbourhood to glow.
        keepBright(threshold, tint);
    }
    for (std::size_t k = 0; k < levels_.size(); ++k) {
        SDL_Texture *down = levels_[k].down.get(), *blur = levels_[k].blur.get();
        {
            const TargetScope target(renderer_, blur, kBlack, false);
            constexpr float kShift = 2.0f / 3;
            // Four diagonal copies at a quarter each blur the level and keep its brightness.
            for (const float y : {-kShift, kShift}) {
                for (const float x : {-kShift, kShift}) {
                    SDL_FRect source = whole(down);
                    source.x += x;
                    source.y += y;
                    add(down, source, whole(blur), 0.25f);
                }
            }
        }
        if (k + 1 == levels_.size()) break;
        const TargetScope target(renderer_, levels_[k + 1].down.get(), kBlack, false);
        // The blur texture may still be set to add from an earlier upward pass or apply(), and
        // here it has to replace.
        SDL_SetTextureBlendMode(blur, SDL_BLENDMODE_NONE);
        SDL_RenderTexture(renderer_, blur, nullptr, nullptr);
    }
    // From the smallest level up, so each sum already holds the wider ones. The last level reaches
    // the first at 0.85 cubed, about 0.61.
    for (std::size_t k = levels_.size() - 1; k > 0; --k) {
        SDL_Texture *wide = levels_[k].blur.get(), *into = levels_[k - 1].blur.get();
        const SDL_FRect all = whole(into);
        const RenderTargetGuard target(renderer_, into);
        add(wide, whole(wide), all, 0.85f);
    }
    // Still owned by this object: the next compute() draws over it, and release() or a new scene
    // size destroys it.
    return levels_[0].blur.get();
}

bool Bloom::apply(SDL_Texture* scene, int w, int h, const SDL_FRect& target, float strength, float threshold,
                  const Rgb* tint) {
    SDL_Texture* halo = strength > 0.001f ? compute(scene, w, h, threshold, tint) : nullptr;
    if (!halo) return false;
    // Strength above 1 takes several passes: 2.5 is drawn at 1, 1 and 0.5.
    for (; strength > 0.001f; strength -= 1) add(halo, whole(halo), target, std::min(strength, 1.0f));
    return true;
}

Rgb Bloom::nightTint(const Rgb& light) {
    const float grey = std::max(1e-4f, 0.299f * light[0] + 0.587f * light[1] + 0.114f * light[2]);
    // Grows from 0 to 0.06 as blue's lead over red, measured against grey, goes from 0.2 to about
    // 0.58.
    const float blue = 0.06f * std::clamp(((light[2] - light[0]) / grey - 0.2f) * 2.6f, 0.0f, 1.0f);
    Rgb tint;
    // Only channels above grey are raised. Light of 0.5, 0.6, 1 has a grey of 0.616, so blue gets
    // about 1.037 and the others stay at 1.
    for (std::size_t i = 0; i < 3; ++i) tint[i] = 1 + blue * std::max(0.0f, light[i] / grey - 1);
    return tint;
}

} // namespace vyr::render
