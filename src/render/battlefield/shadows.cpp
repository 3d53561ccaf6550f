// Shadows that follow the sun. Painted ones are bent: the further a pixel lies from the object's foot, the
// more it moves. Objects with exact outlines also cast their own silhouette.
#include "formats/data/r16_file.h"
#include "render/battlefield/map_renderer.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <ranges>

namespace vyr::render {

namespace {

// Zero counts as negative; drawShadow asks only about components clearly away from zero.
float sign(float value) {
    return value > 0 ? 1.0f : -1.0f;
}

// Takes degrees. As y points down on the screen, a positive angle turns clockwise. Angle 0 hands
// the point back untouched, free of rounding.
SDL_FPoint rotated(SDL_FPoint point, SDL_FPoint about, float angle) {
    if (angle == 0) return point;
    const float radians = angle * std::numbers::pi_v<float> / 180;
    const float c = std::cos(radians), s = std::sin(radians);
    const float dx = point.x - about.x, dy = point.y - about.y;
    return {about.x + dx * c - dy * s, about.y + dx * s + dy * c};
}

// Two triangles for each cell of a grid of points.
void addGrid(std::vector<int>& indices, int columns, int rows) {
    for (int row = 0; row + 1 < rows; ++row) {
        for (int column = 0; column + 1 < columns; ++column) {
            const int b = row * columns + column;
            for (const int i : {b, b + 1, b + columns + 1, b, b + columns + 1, b + columns})
                indices.push_back(i);
        }
    }
}

} // namespace

// Draws whatever vertices_ and indices_ hold, in the texture's current blend mode. These two are
// shared by the shadow methods here, so each one must refill both before it calls this.
void MapRenderer::drawGeometry(SDL_Texture* texture) {
    SDL_RenderGeometry(renderer_, texture, vertices_.data(), static_cast<int>(vertices_.size()),
                       indices_.data(), static_cast<int>(indices_.size()));
}

// Lays a grid over the painted shadow and shifts its points from the direction the shadow was
// painted in to that of the sun. Points within the caster's reach stay put, so the shadow remains
// attached to the object.
void MapRenderer::drawShadow(SDL_Texture* texture, const SDL_FRect& rect, float firstRow, float angle,
                             SDL_FPoint pivot, bool fromModel) {
    const float strength = shadowWarp_.opacity * object_.shadowFade;
    // Below about 1/255 nothing would be visible. A firstRow of 1 or more leaves no rows to draw.
    if (rect.w <= 0 || rect.h <= 0 || firstRow >= 1 || strength < 0.004f) return;
    const float length = fromModel ? shadowWarp_.modelLength : shadowWarp_.length;
    const auto& art = shadowWarp_.artDir;
    // The shift for each unit of distance from the foot: the wanted shadow vector less the painted
    // one. If they are equal, nothing moves.
    const float moveX = shadowWarp_.sunDir[0] * length - art[0];
    const float moveY = shadowWarp_.sunDir[1] * length - art[1];
    const ShadowPivot& caster = object_.pivot;
    const SDL_FPoint about{rect.x + pivot.x, rect.y + pivot.y};

    constexpr int kPoints = 13;
    vertices_.clear();
    indices_.clear();
    for (int row = 0; row < kPoints; ++row) {
        // firstRow is a fraction of the picture's height. The rows above it are left out, and the
        // grid's points spread over the rest.
        const float v = firstRow + static_cast<float>(row) * (1 - firstRow) / (kPoints - 1);
        for (int column = 0; column < kPoints; ++column) {
            const float u = static_cast<float>(column) / (kPoints - 1);
            SDL_FPoint p = rotated({rect.x + u * rect.w, rect.y + v * rect.h}, about, angle);
            // How far along the painted direction the point lies, measured on each axis by itself;
            // the larger answer wins. With art[0] = 0.5, a reach of 10 and a point 30 to the
            // right, it is (30 - 10) / 0.5 = 40. An axis with almost no painted shift can't tell
            // and would divide by zero.
            float distance = 0;
            if (std::abs(art[0]) > 0.0001f)
                distance =
                    std::max(distance, ((p.x - caster.x) * sign(art[0]) - caster.reachX) / std::abs(art[0]));
            if (std::abs(art[1]) > 0.0001f)
                distance =
                    std::max(distance, ((p.y - caster.y) * sign(art[1]) - caster.reachY) / std::abs(art[1]));
            p.x += distance * moveX;
            p.y += distance * moveY;
            // The strength has to scale colour and alpha alike. With kFade the result is scene *
            // (1 - alpha + colour), so scaling both fades evenly towards the unchanged scene:
            // colour 0.5 and alpha 1 at strength 0.5 give 1 - 0.5 + 0.25 = 0.75.
            vertices_.push_back({p, {strength, strength, strength, strength}, {u, v}});
        }
    }
    addGrid(indices_, kPoints, kPoints);
    static const SDL_BlendMode kFade = SDL_ComposeCustomBlendMode(
        SDL_BLENDFACTOR_DST_COLOR, SDL_BLENDFACTOR_ONE_MINUS_SRC_ALPHA, SDL_BLENDOPERATION_ADD,
        SDL_BLENDFACTOR_ZERO, SDL_BLENDFACTOR_ONE, SDL_BLENDOPERATION_ADD);
    const TextureStateGuard guard(texture);
    SDL_SetTextureBlendMode(texture, kFade);
    drawGeometry(texture);
}

// Where a unit's sprite lies on the screen, as blitUnit places it.
SDL_FRect MapRenderer::unitRect(const Sprite& sprite, float x, float y, const Camera& camera) const {
    const float scale = camera.zoom * object_.unitScale;
    // For a scaled unit the fixed point lies 4 pixels below the sprite's origin. That spot lands
    // on the same place for any unitScale, so the unit grows or shrinks from there.
    const float feet = object_.unitScale == 1 ? 0 : 4;
    return {camera.screenX(x) - std::round(static_cast<float>(sprite.frame->x) * scale),
            camera.screenY(y + feet) - std::round((static_cast<float>(sprite.frame->y) + feet) * scale),
            std::round(sprite.drawW * scale), std::round(sprite.drawH * scale)};
}

// Works out from the body what drawSilhouetteShadow and sweepSilhouette need, so it has to run
// before them. Every sprite they then draw shares this foot, squash and offset, and its shadow
// lines up with that of the body.
void MapRenderer::prepareSilhouette(const Sprite& body, float x, float y, const Camera& camera,
                                    bool infantry) {
    const float scale = camera.zoom * object_.unitScale;
    const SDL_FRect rect = unitRect(body, x, y, camera);
    // The share of the height that goes into the shadow's length; the rest stays upright. A body
    // 50 pixels high with 0.42 keeps 29 above the foot and gets an offset of 21 times
    // silhouetteLength.
    const float flat = infantry ? 0.8f : 0.42f;
    const float height = std::max(1.0f, scale * (body.bottom - body.top));
    silhouette_.foot = rect.y + scale * body.bottom;
    silhouette_.squash = 1 - flat;
    const float length = flat * height * shadowWarp_.silhouetteLength;
    const auto& light = shadowWarp_.lightDir;
    silhouette_.offset = {length * light[0], length * light[1]};
    float low = 0, high = 0;
    // The first corner sets both ends. Starting from 0 would stretch the span to the screen's
    // origin.
    bool first = true;
    // Projects the corners of the already squashed body onto the light direction, to find where it
    // begins and ends along it.
    for (const float cornerX : {rect.x + scale * body.left, rect.x + scale * body.right}) {
        for (const float cornerY : {silhouette_.foot - (1 - flat) * height, silhouette_.foot}) {
            const float along = light[0] * cornerX + light[1] * cornerY;
            low = first ? along : std::min(low, along);
            high = first ? along : std::max(high, along);
            first = false;
        }
    }
    silhouette_.spanMin = low;
    silhouette_.spanMax = high;
}

// Sprites with several levels give the one for this scale. Callers check the result for null.
static SDL_Texture* pictureAt(const Sprite& sprite, float scale) {
    return sprite.levels.empty() ? sprite.colour : sprite.level(scale).colour;
}

// Draws one stretched copy of the sprite in place of the many that sweepSilhouette makes. The side
// nearest the light stays, the far side moves by the whole offset, and what lies between moves in
// proportion.
void MapRenderer::drawSilhouetteShadow(const Sprite& sprite, float x, float y, const Camera& camera,
                                       float angle) {
    const float alpha = shadowWarp_.opacity * 0.5f * shadowWarp_.silhouette;
    const float scale = camera.zoom * object_.unitScale;
    SDL_Texture* texture = pictureAt(sprite, scale);
    const SDL_FRect rect = unitRect(sprite, x, y, camera);
    if (alpha < 0.004f || !texture || rect.w <= 0 || rect.h <= 0) return;
    // Where the sprite's origin lies on the screen, the point it turns about.
    const SDL_FPoint hotspot{rect.x + std::round(static_cast<float>(sprite.frame->x) * scale),
                             rect.y + std::round(static_cast<float>(sprite.frame->y) * scale)};
    // The lower bound keeps the division below from a zero span.
    const float span = std::max(silhouette_.spanMax - silhouette_.spanMin, 0.001f);
    vertices_.clear();
    indices_.clear();
    for (int row = 0; row <= 8; ++row) {
        for (int column = 0; column <= 8; ++column) {
            const float u = static_cast<float>(column) / 8, v = static_cast<float>(row) / 8;
            // The turn has to come before the squash, which works on the height the turned sprite
            // has on the screen.
            SDL_FPoint p = rotated({rect.x + u * rect.w, rect.y + v * rect.h}, hotspot, angle);
            // Points below the foot are on the ground already and keep their place.
            if (p.y < silhouette_.foot)
                p.y = silhouette_.foot - (silhouette_.foot - p.y) * silhouette_.squash;
            const float along = shadowWarp_.lightDir[0] * p.x + shadowWarp_.lightDir[1] * p.y;
            // With a span from 100 to 140, a point at 120 moves by half the offset. The clamp is
            // for sprites that stick out beyond the body, which would otherwise move against the
            // light or too far.
            const float t = std::clamp((along - silhouette_.spanMin) / span, 0.0f, 1.0f);
            p.x += t * silhouette_.offset.x;
            p.y += t * silhouette_.offset.y;
            vertices_.push_back({p, {0, 0, 0, alpha}, {u, v}});
        }
    }
    addGrid(indices_, 9, 9);
    // Leaves scene * (1 - alpha) and ignores the picture's colours, so just its outline counts.
    static const SDL_BlendMode kDarken = SDL_ComposeCustomBlendMode(
        SDL_BLENDFACTOR_ZERO, SDL_BLENDFACTOR_ONE_MINUS_SRC_ALPHA, SDL_BLENDOPERATION_ADD,
        SDL_BLENDFACTOR_ZERO, SDL_BLENDFACTOR_ONE, SDL_BLENDOPERATION_ADD);
    const TextureStateGuard guard(texture);
    SDL_SetTextureBlendMode(texture, kDarken);
    drawGeometry(texture);
}

// Into the silhouette mask, where the darkest shadow wins.
void MapRenderer::drawToMask(SDL_Texture* texture) {
    // Keeps the larger alpha and leaves the colour alone. The copies of a sweep overlap heavily
    // and would otherwise add up to a darker core.
    static const SDL_BlendMode kMax =
        SDL_ComposeCustomBlendMode(SDL_BLENDFACTOR_ZERO, SDL_BLENDFACTOR_ONE, SDL_BLENDOPERATION_ADD,
                                   SDL_BLENDFACTOR_ONE, SDL_BLENDFACTOR_ONE, SDL_BLENDOPERATION_MAXIMUM);
    const TextureStateGuard guard(texture);
    // Where the renderer has no maximum, overlaps do add up: two layers of 0.5 give 0.75.
    if (!SDL_SetTextureBlendMode(texture, kMax)) SDL_SetTextureBlendMode(texture, SDL_BLENDMODE_BLEND);
    drawGeometry(texture);
}

// Repeats the shape in points_, texturePoints_ and shape_ `steps` times more on its way to the offset.
void MapRenderer::sweep(SDL_FPoint offset, int steps) {
    const int count = static_cast<int>(points_.size());
    vertices_.clear();
    indices_.clear();
    // Both ends are included, so there are steps + 1 copies. Their alpha falls from 1 at the
    // object to 0.7 at the tip.
    for (int step = 0; step <= steps; ++step) {
        const float t = static_cast<float>(step) / static_cast<float>(steps);
        for (const auto [point, texturePoint] : std::views::zip(points_, texturePoints_))
            vertices_.push_back({{point.x + t * offset.x, point.y + t * offset.y},
                                 {0, 0, 0, 1 - 0.3f * t * t},
                                 texturePoint});
        for (const int index : shape_) indices_.push_back(count * step + index);
    }
}

// Needs prepareSilhouette first. Other than in drawSilhouetteShadow, the shape keeps its form and
// is repeated along the offset, into the mask.
void MapRenderer::sweepSilhouette(const Sprite& sprite, float x, float y, const Camera& camera, float angle) {
    const float scale = camera.zoom * object_.unitScale;
    SDL_Texture* texture = pictureAt(sprite, scale);
    const SDL_FRect rect = unitRect(sprite, x, y, camera);
    if (!texture || rect.w <= 0 || rect.h <= 0) return;
    const SDL_FPoint hotspot{rect.x + std::round(static_cast<float>(sprite.frame->x) * scale),
                             rect.y + std::round(static_cast<float>(sprite.frame->y) * scale)};
    points_.clear();
    texturePoints_.clear();
    shape_.clear();
    for (int row = 0; row < 5; ++row) {
        for (int column = 0; column < 5; ++column) {
            const float u = static_cast<float>(column) / 4, v = static_cast<float>(row) / 4;
            SDL_FPoint p = rotated({rect.x + u * rect.w, rect.y + v * rect.h}, hotspot, angle);
            if (p.y < silhouette_.foot)
                p.y = silhouette_.foot - (silhouette_.foot - p.y) * silhouette_.squash;
            points_.push_back(p);
            texturePoints_.push_back({u, v});
        }
    }
    addGrid(shape_, 5, 5);
    const float length = std::hypot(silhouette_.offset.x, silhouette_.offset.y);
    // Copies lie at most 1.5 pixels apart, so that no steps show: a length of 20 gives 14 steps.
    // Beyond 96 pixels the limit of 64 holds and the gaps grow.
    sweep(silhouette_.offset, std::clamp(static_cast<int>(std::ceil(length / 1.5f)), 1, 64));
    drawToMask(texture);
}

// An upright figure's shadow lies on the ground as a whole instead of being swept.
void MapRenderer::projectSilhouette(const Sprite& sprite, float x, float y, const Camera& camera, float k) {
    const float scale = camera.zoom * object_.unitScale;
    SDL_Texture* texture = pictureAt(sprite, scale);
    const SDL_FRect rect = unitRect(sprite, x, y, camera);
    if (!texture || rect.w <= 0 || rect.h <= 0) return;
    const auto& light = shadowWarp_.lightDir;
    const float foot = (sprite.bottom - 1) * scale + rect.y;
    const float height = std::max(1.0f, foot - (sprite.top * scale + rect.y));
    const float middle = camera.screenX(x);
    // Pixels of shadow for each pixel of height above the foot.
    const float length = k * shadowWarp_.silhouetteLength;
    // Together with narrowing this turns the figure's width until it lies square to the shadow, at
    // 0.9 of its size. For light (0.6, 0.8) a step of 1 to the side becomes (0.72, -0.54), which
    // is at right angles to the light. The sign keeps left and right from changing places.
    const float slant = 0.9f * (light[1] < 0 ? light[0] : -light[0]);
    const float narrowing = std::abs(light[1]) * 0.9f - 1;
    vertices_.clear();
    indices_.clear();
    for (int row = 0; row < 13; ++row) {
        const float v = static_cast<float>(row) / 12;
        const float rise = foot - (rect.y + rect.h * v);
        for (int column = 0; column < 7; ++column) {
            const float u = static_cast<float>(column) / 6;
            SDL_FPoint p{rect.x + rect.w * u, rect.y + rect.h * v};
            float alpha = 1;
            // What lies at or below the foot stays unchanged, so the shadow begins exactly at the
            // feet.
            if (rise > 0) {
                // The turn is complete at 30% of the height and eased on the way there: in a
                // figure 40 high, a rise of 6 gives g = 0.5 and half the turn, a rise of 12 all of
                // it.
                const float q = std::min(1.0f, rise / height), g = std::min(1.0f, q / 0.3f);
                const float eased = g * g * (3 - 2 * g);
                const float side = p.x - middle;
                p = {middle + side * (1 + narrowing * eased) + rise * length * light[0],
                     foot + side * eased * slant + rise * length * light[1]};
                // Fades to 0.7 at the top, the same as the far end of a sweep.
                alpha = 1 - 0.3f * q * q;
            }
            vertices_.push_back({p, {0, 0, 0, alpha}, {u, v}});
        }
    }
    addGrid(indices_, 7, 13);
    drawToMask(texture);
}

// Here x and y are the picture's top left corner, not an origin inside it. The shadow starts from
// the building's ground line, which may differ from column to column.
void MapRenderer::sweepBuildingSilhouette(const Sprite& sprite, float x, float y, const Camera& camera,
                                          float base, float reveal) {
    const float zoom = camera.zoom;
    SDL_Texture* texture = pictureAt(sprite, zoom);
    const float w = std::round(sprite.drawW * zoom), h = std::round(sprite.drawH * zoom);
    if (!texture || w <= 0 || h <= 0) return;
    const float solid = std::max(1.0f, sprite.bottom - sprite.top);
    // The larger the base compared with the height, the less of the building stands up to cast a
    // shadow. With height 100, a base of 50 gives 0.7, one of 100 gives 0.4, and one of 150 stops
    // at the lower bound of 0.25.
    const float standing = 1 - 0.6f * base / solid;
    // The share of the height turned into shadow length, the opposite of silhouette_.squash, which
    // is the share that stays.
    const float squash = standing < 0.25f ? 0.25f : std::min(0.7f, standing);
    // A building that is partly revealed casts a shorter shadow; at 0 the offset vanishes.
    const float length =
        solid * squash * zoom * shadowWarp_.silhouetteLength * std::clamp(reveal, 0.0f, 1.0f);
    const SDL_FPoint offset{length * shadowWarp_.lightDir[0], length * shadowWarp_.lightDir[1]};
    const float left = camera.screenX(x), top = camera.screenY(y);
    // The offset counts on both sides whatever its direction, so a shadow that reaches into the
    // view from outside is kept.
    if (left + w + std::abs(offset.x) < 0 || top + h + std::abs(offset.y) < 0 ||
        left - std::abs(offset.x) > static_cast<float>(viewWidth_) ||
        top - std::abs(offset.y) > static_cast<float>(viewHeight_))
        return;

    points_.clear();
    texturePoints_.clear();
    shape_.clear();
    // Three points for each column: the lowered top, the ground and the picture's bottom. foot
    // needs two entries or more, as its size less one is the divisor.
    for (std::size_t column = 0; column < sprite.foot.size(); ++column) {
        const float u = static_cast<float>(column) / static_cast<float>(sprite.foot.size() - 1);
        float ground = sprite.hasFoot ? sprite.foot[column] : sprite.bottom;
        // From here on ground is a fraction of the picture's height, fit for both the screen and
        // the texture.
        ground = std::clamp(ground, 0.0f, sprite.drawH) / sprite.drawH;
        const float groundX = left + u * w, groundY = top + ground * h;
        // Lowers the top towards the ground: with 80 pixels between them and squash 0.7 it sinks
        // by 56, and 24 remain. The strip below the ground line isn't squashed.
        points_.push_back({groundX, top + (groundY - top) * squash});
        points_.push_back({groundX, groundY});
        points_.push_back({groundX, top + h});
        texturePoints_.push_back({u, 0});
        texturePoints_.push_back({u, ground});
        texturePoints_.push_back({u, 1});
        // The first column has no neighbour on its left to form cells with.
        if (column == 0) continue;
        const int b = static_cast<int>(column - 1) * 3;
        // 0 to 2 are the points of the column before, 3 to 5 those of this one, which makes two
        // cells of two triangles each.
        for (const int i : {0, 3, 4, 0, 4, 1, 1, 4, 5, 1, 5, 2}) shape_.push_back(b + i);
    }
    // The distance between copies in pixels. A stronger blur hides wider gaps, so fewer copies
    // will do.
    const float step = std::clamp(zoom * shadowWarp_.silhouetteBlur, 2.0f, 4.0f);
    sweep(offset, std::clamp(static_cast<int>(std::ceil(length / step)), 1, 40));
    drawToMask(texture);
}

} // namespace vyr::render
