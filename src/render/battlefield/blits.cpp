#include "formats/data/r16_file.h"
#include "render/battlefield/map_renderer.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace vyr::render {

namespace {

SDL_BlendMode onColourOnly(SDL_BlendFactor source, SDL_BlendFactor target, SDL_BlendOperation operation) {
    return SDL_ComposeCustomBlendMode(source, target, operation, SDL_BLENDFACTOR_ZERO, SDL_BLENDFACTOR_ONE,
                                      SDL_BLENDOPERATION_ADD);
}

bool overlap(const SDL_FRect& a, const SDL_FRect& b) {
    return a.x + a.w > b.x && b.x + b.w > a.x && a.y + a.h > b.y && b.y + b.h > a.y;
}

// The picture as a quad that turns about `pivot` and leans with the vehicle's body.
void drawPosed(SDL_Renderer* renderer, SDL_Texture* texture, const SDL_FRect& rect, float angle,
               SDL_FPoint pivot, const auto& pose) {
    SDL_FColor colour;
    SDL_GetTextureColorModFloat(texture, &colour.r, &colour.g, &colour.b);
    SDL_GetTextureAlphaModFloat(texture, &colour.a);
    const float radians = angle * std::numbers::pi_v<float> / 180;
    const float c = std::cos(radians), s = std::sin(radians);
    const float px = rect.x + pivot.x, py = rect.y + pivot.y;
    SDL_Vertex vertices[4];
    for (int i = 0; i < 4; ++i) {
        const float u = i == 1 || i == 2 ? 1.0f : 0.0f, v = i >= 2 ? 1.0f : 0.0f;
        const float dx = rect.x + u * rect.w - px, dy = rect.y + v * rect.h - py;
        const float x = px + dx * c - dy * s, y = py + dx * s + dy * c;
        vertices[i] = {{x + pose.offsetX, y + pose.offsetY + pose.lift + pose.shearX * (x - pose.pivotX) +
                                              pose.shearY * (y - pose.pivotY)},
                       colour,
                       {u, v}};
    }
    static constexpr int kIndices[6] = {0, 1, 2, 0, 2, 3};
    SDL_RenderGeometry(renderer, texture, vertices, 4, kIndices, 6);
}

} // namespace

void MapRenderer::blit(const Sprite& sprite, float x, float y, const Camera& camera, Blend blend, float angle,
                       float pivotX, float pivotY) {
    blitScreen(sprite, camera.screenX(x), camera.screenY(y), camera.zoom, blend, angle,
               {camera.zoom * (pivotX - x), camera.zoom * (pivotY - y)});
}

void MapRenderer::blitUnit(const Sprite& sprite, float x, float y, const Camera& camera, Blend blend,
                           float angle) {
    const auto hotX = static_cast<float>(sprite.frame->x), hotY = static_cast<float>(sprite.frame->y);
    const float scale = object_.unitScale * camera.zoom;
    // A unit that is drawn larger or smaller keeps its feet, 4 pixels below its hotspot, where they were.
    const float feet = object_.unitScale == 1 ? 0 : 4;
    const SDL_FPoint pivot{std::round(hotX * scale), std::round(hotY * scale)};
    blitScreen(sprite, camera.screenX(x) - pivot.x,
               camera.screenY(y + feet) - std::round((hotY + feet) * scale), scale, blend, angle, pivot);
}

void MapRenderer::blitScreen(const Sprite& sprite, float x, float y, float scale, Blend blend, float angle,
                             SDL_FPoint pivot) {
    const SDL_FRect rect{x, y, std::round(sprite.drawW * scale), std::round(sprite.drawH * scale)};
    SDL_Texture* colour = sprite.colour;
    SDL_Texture* shadow = sprite.shadow;
    SDL_Texture* glow = nullptr;
    if (!sprite.levels.empty()) {
        const Sprite::Level& level = sprite.level(scale);
        colour = level.colour;
        shadow = level.shadow;
        glow = level.glow;
    }
    if (!colour) return;

    if (flyerCoverOn_) {
        if (blend == Blend::Shadow ||
            std::ranges::none_of(flyerCover_, [&](const SDL_FRect& cover) { return overlap(rect, cover); }))
            return;
        flyerCoverHit_ = true;
    }
    const TextureStateGuard coverGuard(flyerCoverOn_ ? colour : nullptr);
    if (flyerCoverOn_) {
        float red = 1, green = 1, blue = 1;
        SDL_GetTextureColorModFloat(colour, &red, &green, &blue);
        SDL_SetTextureColorModFloat(colour, red * coverTint_[0], green * coverTint_[1], blue * coverTint_[2]);
    }

    // A posed picture without filtering stays on whole pixels and does not lean.
    const BodyPose& pose = object_.pose;
    SDL_FRect posed = rect;
    bool quad = false;
    if (pose.on) {
        SDL_ScaleMode mode = SDL_SCALEMODE_LINEAR;
        SDL_GetTextureScaleMode(colour, &mode);
        quad = mode != SDL_SCALEMODE_NEAREST;
        posed.x += std::round(pose.offsetX);
        posed.y += std::round(pose.offsetY + pose.lift);
    }
    const auto draw = [&](SDL_Texture* texture, const SDL_FRect& where) {
        if (angle != 0) {
            SDL_RenderTextureRotated(renderer_, texture, nullptr, &where, angle, &pivot, SDL_FLIP_NONE);
        } else {
            SDL_RenderTexture(renderer_, texture, nullptr, &where);
        }
    };
    const auto drawColour = [&] {
        if (quad) {
            drawPosed(renderer_, colour, rect, angle, pivot, pose);
        } else {
            draw(colour, posed);
        }
    };
    const auto drawPaintedShadow = [&] {
        if (!shadow) return;
        if (shadowWarp_.on && object_.pivot.active) {
            drawShadow(shadow, rect, 0, angle, pivot, sprite.packHotspot);
        } else {
            draw(shadow, rect);
        }
    };
    const auto queueGlow = [&] {
        if (glow && angle == 0 && !flyerCoverOn_ && object_.glowStrength > 0.01f)
            glowQueues_[glowLayer_].push_back({glow, rect, object_.glowStrength});
    };

    switch (blend) {
    case Blend::Normal:
    case Blend::Flash:
        if (!flyerCoverOn_) drawPaintedShadow();
        drawColour();
        queueGlow();
        if (blend == Blend::Flash) {
            const TextureStateGuard guard(colour);
            constexpr float kFlash = 220.0f / 255;
            SDL_SetTextureBlendMode(colour, SDL_BLENDMODE_ADD);
            SDL_SetTextureColorModFloat(colour, coverTint_[0] * kFlash, coverTint_[1] * kFlash,
                                        coverTint_[2] * kFlash);
            drawColour();
        }
        return;
    case Blend::Additive: {
        const TextureStateGuard guard(colour);
        SDL_SetTextureBlendMode(colour, SDL_BLENDMODE_ADD);
        drawColour();
        queueGlow();
        return;
    }
    case Blend::Half: {
        const TextureStateGuard guard(colour);
        SDL_SetTextureAlphaMod(colour, 128);
        drawColour();
        return;
    }
    case Blend::Shadow: {
        const TextureStateGuard guard(colour);
        SDL_SetTextureColorMod(colour, 0, 0, 0);
        SDL_SetTextureAlphaMod(colour, 128);
        drawColour();
        return;
    }
    case Blend::Subtract:
    case Blend::Add:
    case Blend::RedShift:
    case Blend::GreenShift: {
        static const SDL_BlendMode kSub =
            onColourOnly(SDL_BLENDFACTOR_ONE, SDL_BLENDFACTOR_ONE, SDL_BLENDOPERATION_REV_SUBTRACT);
        static const SDL_BlendMode kAdd =
            onColourOnly(SDL_BLENDFACTOR_ONE, SDL_BLENDFACTOR_ONE, SDL_BLENDOPERATION_ADD);
        const TextureStateGuard guard(colour);
        const auto pass = [&](SDL_BlendMode mode, std::uint8_t red, std::uint8_t green, std::uint8_t blue) {
            if (!SDL_SetTextureBlendMode(colour, mode)) return;
            SDL_SetTextureColorMod(colour, red, green, blue);
            drawColour();
        };
        if (blend == Blend::Subtract) {
            pass(kSub, 255, 255, 255);
        } else if (blend == Blend::Add) {
            pass(kAdd, 255, 255, 255);
        } else if (blend == Blend::RedShift) {
            pass(kAdd, 255, 0, 0);
            pass(kSub, 0, 255, 255);
        } else {
            pass(kAdd, 0, 255, 0);
            pass(kSub, 255, 0, 0);
        }
        return;
    }
    case Blend::Wreck: {
        const float alpha = std::clamp(object_.wreck.alpha, 0.0f, 1.0f);
        const auto alphaByte = static_cast<std::uint8_t>(alpha * 255 + 0.5f);
        object_.shadowFade = alpha;
        if (shadow) drawShadow(shadow, rect, 0, angle, pivot, sprite.packHotspot);
        const TextureStateGuard guard(colour);
        const auto tint = [&](float strength, float red, float green, float blue) {
            SDL_SetTextureColorMod(colour, static_cast<std::uint8_t>(red * strength),
                                   static_cast<std::uint8_t>(green * strength),
                                   static_cast<std::uint8_t>(blue * strength));
        };
        tint(std::clamp(object_.wreck.brightness, 0.0f, 1.0f), 255, 232, 214);
        SDL_SetTextureAlphaMod(colour, alphaByte);
        drawColour();
        if (object_.wreck.ember > 0.02f) {
            SDL_SetTextureBlendMode(colour, SDL_BLENDMODE_ADD);
            tint(std::min(1.0f, object_.wreck.ember) * alpha, 125, 42, 8);
            SDL_SetTextureAlphaMod(colour, 255);
            drawColour();
        }
        return;
    }
    }
}

} // namespace vyr::render
