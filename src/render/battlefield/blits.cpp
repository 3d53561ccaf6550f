/*
 * Draws sprites on the screen in the blend modes of the battlefield. blit and blitUnit turn map
 * positions into screen rectangles and pass them to blitScreen, which chooses the textures for the
 * scale, sets the blending and draws through drawPicture. Scale, pose, wreck and glow strength
 * come from object_, which must describe the current object before the call. Glows are only queued
 * here.
 */
#include "formats/data/r16_file.h"
#include "render/battlefield/map_renderer.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace vyr::render {

namespace {

// Adds the colours or subtracts them, and leaves the target's alpha.
SDL_BlendMode onColourOnly(SDL_BlendOperation operation) {
    // The source's alpha takes no part in this: both colours count in full, so transparent pixels
    // must be black to have no effect.
    return SDL_ComposeCustomBlendMode(SDL_BLENDFACTOR_ONE, SDL_BLENDFACTOR_ONE, operation,
                                      SDL_BLENDFACTOR_ZERO, SDL_BLENDFACTOR_ONE, SDL_BLENDOPERATION_ADD);
}

// Rectangles that only touch at an edge do not overlap.
bool overlap(const SDL_FRect& a, const SDL_FRect& b) {
    return a.x + a.w > b.x && b.x + b.w > a.x && a.y + a.h > b.y && b.y + b.h > a.y;
}

// Multiplies with the tint already set instead of replacing it.
void tintFurther(SDL_Texture* texture, const Rgb& tint) {
    float red = 1, green = 1, blue = 1;
    SDL_GetTextureColorModFloat(texture, &red, &green, &blue);
    SDL_SetTextureColorModFloat(texture, red * tint[0], green * tint[1], blue * tint[2]);
}

// The angle is in degrees, clockwise, and the pivot is measured from the rectangle's top left
// corner.
void drawTurned(SDL_Renderer* renderer, SDL_Texture* texture, const SDL_FRect& rect, float angle,
                SDL_FPoint pivot) {
    if (angle != 0) {
        SDL_RenderTextureRotated(renderer, texture, nullptr, &rect, angle, &pivot, SDL_FLIP_NONE);
    } else {
        SDL_RenderTexture(renderer, texture, nullptr, &rect);
    }
}

// The picture as a quad that turns about `pivot` and leans with the vehicle's body.
void drawPosed(SDL_Renderer* renderer, SDL_Texture* texture, const SDL_FRect& rect, float angle,
               SDL_FPoint pivot, const auto& pose) {
    // SDL_RenderGeometry ignores the texture's colour and alpha modulation, so both are carried
    // over into the vertices.
    SDL_FColor colour;
    SDL_GetTextureColorModFloat(texture, &colour.r, &colour.g, &colour.b);
    SDL_GetTextureAlphaModFloat(texture, &colour.a);
    const float radians = angle * std::numbers::pi_v<float> / 180;
    const float c = std::cos(radians), s = std::sin(radians);
    const float px = rect.x + pivot.x, py = rect.y + pivot.y;
    SDL_Vertex vertices[4];
    for (int i = 0; i < 4; ++i) {
        // The corners go round from the top left: right, down, left. The indices below rely on
        // that order to make two triangles.
        const float u = i == 1 || i == 2 ? 1.0f : 0.0f, v = i >= 2 ? 1.0f : 0.0f;
        const float dx = rect.x + u * rect.w - px, dy = rect.y + v * rect.h - py;
        const float x = px + dx * c - dy * s, y = py + dx * s + dy * c;
        // The lean is applied after the turn and moves points only up or down: with shearX 0.1, a
        // corner 20 pixels right of the pose's pivot lies 2 lower. That pivot is a screen
        // position, unlike `pivot`.
        vertices[i] = {{x + pose.offsetX, y + pose.offsetY + pose.lift + pose.shearX * (x - pose.pivotX) +
                                              pose.shearY * (y - pose.pivotY)},
                       colour,
                       {u, v}};
    }
    static constexpr int kIndices[6] = {0, 1, 2, 0, 2, 3};
    SDL_RenderGeometry(renderer, texture, vertices, 4, kIndices, 6);
}

// Darkened by the fire, with embers that glow.
void drawWreck(SDL_Texture* picture, float brightness, float ember, float alpha, const auto& draw) {
    const auto tint = [&](float strength, float red, float green, float blue) {
        SDL_SetTextureColorMod(picture, static_cast<std::uint8_t>(red * strength),
                               static_cast<std::uint8_t>(green * strength),
                               static_cast<std::uint8_t>(blue * strength));
    };
    // Limited to 1 because a larger product would not fit into 8 bits. A brightness of 0.5 gives
    // 127, 116, 107.
    tint(std::clamp(brightness, 0.0f, 1.0f), 255, 232, 214);
    SDL_SetTextureAlphaMod(picture, static_cast<std::uint8_t>(alpha * 255 + 0.5f));
    draw();
    if (ember <= 0.02f) return;
    SDL_SetTextureBlendMode(picture, SDL_BLENDMODE_ADD);
    // The fading is put into the colour here and the alpha set to full, so that it counts once.
    // The changed state stays on the texture; blitScreen holds a guard for it.
    tint(std::min(1.0f, ember) * alpha, 125, 42, 8);
    SDL_SetTextureAlphaMod(picture, 255);
    draw();
}

} // namespace

void MapRenderer::blit(const Sprite& sprite, float x, float y, const Camera& camera, Blend blend, float angle,
                       float pivotX, float pivotY) {
    // The pivot becomes an offset from the picture's corner in screen pixels: x 100, pivotX 112
    // and zoom 2 give 24.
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
    // With unitScale 2, zoom 1 and hotY 20, the top lies 48 above y + 4. The feet, at 24 in the
    // sprite, are 48 below the top and so at y + 4, as at normal size.
    blitScreen(sprite, camera.screenX(x) - pivot.x,
               camera.screenY(y + feet) - std::round((hotY + feet) * scale), scale, blend, angle, pivot);
}

void MapRenderer::blitScreen(const Sprite& sprite, float x, float y, float scale, Blend blend, float angle,
                             SDL_FPoint pivot) {
    const Sprite::Level level = sprite.levels.empty()
                                    ? Sprite::Level{.colour = sprite.colour, .shadow = sprite.shadow}
                                    : sprite.level(scale);
    SDL_Texture* const picture = level.colour;
    if (!picture) return;
    const SDL_FRect rect{x, y, std::round(sprite.drawW * scale), std::round(sprite.drawH * scale)};

    // In this pass only pictures that overlap one of the flyerCover_ rectangles are drawn, and no
    // shadows. flyerCoverHit_ tells that at least one got through.
    if (flyerCoverOn_) {
        const auto isBelow = [&](const SDL_FRect& light) { return overlap(rect, light); };
        if (blend == Blend::Shadow || std::ranges::none_of(flyerCover_, isBelow)) return;
        flyerCoverHit_ = true;
    }

    // Most pictures are drawn as they are; a guard for each would make the frame a fifth slower.
    const bool asItIs = blend == Blend::Normal && !flyerCoverOn_;
    const TextureStateGuard guard(asItIs ? nullptr : picture);
    // Must follow the guard, which would otherwise take the tint for the texture's own state.
    if (flyerCoverOn_) tintFurther(picture, coverTint_);

    static const SDL_BlendMode kAdd = onColourOnly(SDL_BLENDOPERATION_ADD);
    static const SDL_BlendMode kSubtract = onColourOnly(SDL_BLENDOPERATION_REV_SUBTRACT);
    constexpr std::uint8_t kHalf = 128;
    constexpr float kFlash = 220.0f / 255;
    const auto draw = [&] { drawPicture(picture, rect, angle, pivot); };
    const auto drawAs = [&](SDL_BlendMode mode, float red, float green, float blue) {
        // A renderer may not support a composed mode. The pass is then left out, not drawn with
        // the wrong blending.
        if (!SDL_SetTextureBlendMode(picture, mode)) return;
        SDL_SetTextureColorModFloat(picture, red, green, blue);
        draw();
    };
    switch (blend) {
    case Blend::Normal:
    case Blend::Flash:
        // The shadow goes first so that the picture covers it.
        if (level.shadow && !flyerCoverOn_) {
            if (shadowWarp_.on && object_.pivot.active) {
                drawShadow(level.shadow, rect, 0, angle, pivot, sprite.packHotspot);
            } else {
                drawTurned(renderer_, level.shadow, rect, angle, pivot);
            }
        }
        draw();
        // Draws the picture a second time, added on top at 220/255 of its brightness.
        if (blend == Blend::Flash)
            drawAs(SDL_BLENDMODE_ADD, coverTint_[0] * kFlash, coverTint_[1] * kFlash, coverTint_[2] * kFlash);
        break;
    case Blend::Additive:
        SDL_SetTextureBlendMode(picture, SDL_BLENDMODE_ADD);
        draw();
        break;
    case Blend::Half:
        SDL_SetTextureAlphaMod(picture, kHalf);
        draw();
        break;
    case Blend::Shadow:
        // Black at half alpha turns the picture into a silhouette that roughly halves the ground:
        // 200 becomes about 100.
        SDL_SetTextureColorMod(picture, 0, 0, 0);
        SDL_SetTextureAlphaMod(picture, kHalf);
        draw();
        break;
    case Blend::Subtract: drawAs(kSubtract, 1, 1, 1); break;
    case Blend::Add: drawAs(kAdd, 1, 1, 1); break;
    // One blend mode cannot both add and subtract, so this takes two passes: red is added, then
    // green and blue are taken away.
    case Blend::RedShift:
        drawAs(kAdd, 1, 0, 0);
        drawAs(kSubtract, 0, 1, 1);
        break;
    case Blend::GreenShift:
        drawAs(kAdd, 0, 1, 0);
        drawAs(kSubtract, 1, 0, 0);
        break;
    case Blend::Wreck:
        // Stored before drawShadow is called, and also used as the wreck's own alpha, so it has to
        // be within 0 and 1.
        object_.shadowFade = std::clamp(object_.wreck.alpha, 0.0f, 1.0f);
        if (level.shadow) drawShadow(level.shadow, rect, 0, angle, pivot, sprite.packHotspot);
        drawWreck(picture, object_.wreck.brightness, object_.wreck.ember, object_.shadowFade, draw);
        break;
    }

    const bool shines = blend == Blend::Normal || blend == Blend::Flash || blend == Blend::Additive;
    // A queue entry has no angle, so turned pictures get no glow. The rectangle is the one without
    // the body's pose.
    if (shines && level.glow && angle == 0 && !flyerCoverOn_ && object_.glowStrength > 0.01f)
        glowQueues_[glowLayer_].push_back({level.glow, rect, object_.glowStrength});
}

// A vehicle's body leans with it. Without filtering it only moves, by whole pixels.
void MapRenderer::drawPicture(SDL_Texture* picture, const SDL_FRect& rect, float angle, SDL_FPoint pivot) {
    const BodyPose& pose = object_.pose;
    // Without a pose this stays at nearest, which leads to the plain drawing below.
    SDL_ScaleMode filter = SDL_SCALEMODE_NEAREST;
    if (pose.on) SDL_GetTextureScaleMode(picture, &filter);
    if (filter != SDL_SCALEMODE_NEAREST) {
        drawPosed(renderer_, picture, rect, angle, pivot, pose);
        return;
    }
    SDL_FRect moved = rect;
    if (pose.on) {
        // Rounded so that unfiltered pixels stay on the screen's grid; the lean is left out here.
        moved.x += std::round(pose.offsetX);
        moved.y += std::round(pose.offsetY + pose.lift);
    }
    drawTurned(renderer_, picture, moved, angle, pivot);
}

} // namespace vyr::render
