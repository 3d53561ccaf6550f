/*
 * Turns sprites, textures and marks into the textured quads of one frame, all of them appended to
 * `list`. Upright pictures go through `billboard` to `push`, which sets them in the plane of the
 * screen at a depth; flat ones go through `decal` or `groundQuad`, and those that follow the
 * terrain end in `pushGround`, which may add up to 64 cards for one mark. Each way in drops what
 * has no texture or is out of the picture before it builds a card. The camera and terrain in
 * `view` must therefore be current before anything is added.
 */
#include "render3d/core/cards.h"

#include "formats/data/r16_file.h"
#include "render/gpu_shader.h"
#include "render/sprites/sprite.h"
#include "render3d/core/switches.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace vyr::render3d {

SDL_GPUTexture* Cards::textureOf(SDL_Texture* texture) {
    if (!texture) return nullptr;
    // Keyed by the properties ID, so a new texture at a freed one's address still counts as new.
    // The flag is only ever raised here; whoever reads it has to lower it.
    texturesAdded |= seen_.insert(SDL_GetTextureProperties(texture)).second;
    return render::gpuTextureOf(texture);
}

bool Cards::offScreen(float screenX, float screenY, float margin) const {
    return screenX < -margin || screenY < -margin ||
           screenX > static_cast<float>(view.camera.width) + margin ||
           screenY > static_cast<float>(view.camera.height) + margin;
}

bool Cards::push(SDL_GPUTexture* texture, Vec3 position, const Shape& shape, const Look& look,
                 SDL_FPoint ground, bool probeGround) {
    const Camera3D& camera = view.camera;
    const auto& [x, y, width, height, rotation] = shape;
    // The test below is written as `!(depth > 1)` so that NaN fails it too, and one infinite or
    // NaN number makes the whole sum non-finite.
    const float depth = camera.depthOf(position), bottom = y + height;
    float screenX = 0, screenY = 0;
    // Numbers from art packs may be anything.
    if (!texture || !(depth > 1) || !std::isfinite(x + y + width + height + depth) ||
        !camera.project(position, screenX, screenY))
        return false;
    // The farthest extent along either axis, in world pixels; `pixelsAt` turns it into screen
    // pixels at this depth, and 8 more are spare.
    const float reach = std::max({std::abs(x), std::abs(x + width), std::abs(y), std::abs(bottom)});
    if (offScreen(screenX, screenY, reach * camera.pixelsAt(depth) + 8)) return false;

    Card card;
    card.texture = texture;
    card.pipe = look.pipe;
    card.billboard = true;
    const float angle = rotation * std::numbers::pi_v<float> / 180, c = std::cos(angle), s = std::sin(angle);
    // Beyond the map all is dark, but what stands on it may rise over its edge.
    const SDL_FPoint end{32 * static_cast<float>(view.terrain.mapWidth),
                         32 * static_cast<float>(view.terrain.mapHeight)};
    // Standing on the map, a card takes its shroud from inside it even where the picture hangs
    // over the edge: on a map 2048 wide, a corner at -5 reads 0.5 and one at 2050 reads 2047.5.
    // Off the map the points stay as they are.
    const bool onMap = position.x >= 0 && position.z >= 0 && position.x < end.x && position.z < end.y;
    const auto covering = [&](float at, float length) {
        return onMap ? std::clamp(at, 0.5f, length - 0.5f) : at;
    };
    // Bit 0 of `k` picks the right side and bit 1 the bottom, the corner order of `Card`. Shapes
    // count y downwards, hence the minus before `camera.up`.
    for (std::size_t k = 0; k < 4; ++k) {
        const float dx = k % 2 ? width : 0, dy = k / 2 ? height : 0;
        card.corner[k] = position + camera.right * ((x + dx) * c - (y + dy) * s) -
                         camera.up * ((x + dx) * s + (y + dy) * c);
        // One point for all four corners, so the sun's shadow falls evenly on the whole card.
        card.spos[k] = position + Vec3{0, 3, 0};
        card.groundX[k] = covering(ground.x + dx, end.x);
        card.groundZ[k] = covering(ground.y + dy, end.y);
    }
    card.uv = look.uv;
    card.color = look.tint;
    card.flash = look.flash;
    card.depth = depth - look.bias;

    // What reaches below its anchor is pulled forward, so that the ground does not cut its feet off.
    float anchorDepth = card.depth;
    if (bottom > 0) {
        // On level ground the depth falls by tan(tilt) for each world pixel down the screen. At a
        // tilt of 0.785, depth 1000 and bottom 10, the ground under the lower edge is at about
        // 990, and the card is pulled to 988. The clamp keeps the tangent finite.
        const float lean = std::clamp(camera.tilt, Camera3D::kMinTilt, Camera3D::kMaxTilt);
        const float foot = depth - std::tan(lean) * bottom;
        float pulled = foot - 2, nearest = 1e30f;
        // Probes the left end, middle and right end of the lower edge for terrain that rises
        // nearer than level ground would.
        for (int k = 0; k < 3 && probeGround; ++k) {
            float hit = 0;
            const Vec3 point =
                position + camera.right * (x + static_cast<float>(k) * width / 2) - camera.up * bottom;
            if (view.terrainDepthThrough(point, hit)) nearest = std::min(nearest, hit);
        }
        // With foot 990 and a hit at 980 the result is 978. A steep slope may pull the card no
        // nearer than 24 before the foot, here 966, or it would show through what stands in front.
        if (nearest < 1e29f) pulled = std::max(foot - 24, std::min(foot, nearest) - 2);
        anchorDepth = std::min(pulled, anchorDepth);
    }
    // Scaling the line from the eye to the position by wanted depth over real depth gives a point
    // at exactly the wanted depth, never nearer than 2.
    card.anchor = camera.eye + (position - camera.eye) * (std::max(anchorDepth, 2.0f) / depth);
    list.push_back(card);
    return true;
}

bool Cards::billboard(const render::Sprite* sprite, float x, float z, float lift, const Look& look,
                      std::optional<SDL_FPoint> offset, float rotation, std::optional<SDL_FPoint> ground) {
    if (!sprite || !sprite->colour) return false;
    const SDL_FPoint from = offset.value_or(
        SDL_FPoint{-static_cast<float>(sprite->frame->x), -static_cast<float>(sprite->frame->y)});
    const Vec3 anchor{x, view.terrain.height(x, z) + lift, z};
    SDL_Texture* texture = sprite->colour;
    // Picks the prepared size by screen pixels per world pixel at the anchor; the depth is held to
    // at least 1 to keep the quotient bounded.
    if (!sprite->levels.empty())
        texture = sprite->level(view.camera.focal / std::max(view.camera.depthOf(anchor), 1.0f)).colour;
    const SDL_FPoint under = ground.value_or(SDL_FPoint{x + from.x, z - lift + from.y});
    // Grown about the point 4 pixels below the anchor.
    const Shape shape{from.x * scale, (from.y - 4) * scale + 4, sprite->drawW * scale, sprite->drawH * scale,
                      rotation};
    return push(textureOf(texture), anchor, shape, look, under, true);
}

void Cards::decal(const render::Sprite* sprite, bool shadow, float x, float z, float height,
                  const Look& look) {
    if (!sprite) return;
    const float w = sprite->drawW, h = sprite->drawH;
    const float middleX = x + w / 2, middleZ = z + h / 2;
    SDL_Texture* texture = shadow ? sprite->shadow : sprite->colour;
    // The size is chosen at the middle of the picture before `scale` grows it. A missing shadow or
    // colour gives a null texture, which the other `decal` drops.
    if (!sprite->levels.empty()) {
        const auto& level = sprite->level(
            view.pixelsPerWorldPixel({middleX, view.terrain.height(middleX, middleZ), middleZ}));
        texture = shadow ? level.shadow : level.colour;
    }
    // Place and size grow together about the pivot: with pivot 100 and scale 2, a picture from 110
    // to 126 becomes one from 120 to 152.
    decal(textureOf(texture),
          {pivot.x + (x - pivot.x) * scale, pivot.y + (z - pivot.y) * scale, w * scale, h * scale}, height,
          look);
}

void Cards::decal(SDL_GPUTexture* texture, const SDL_FRect& place, float height, const Look& look) {
    const float middleX = place.x + place.w / 2, middleZ = place.y + place.h / 2;
    const Vec3 centre{middleX, height >= 0 ? height : view.terrain.height(middleX, middleZ), middleZ};
    float screenX = 0, screenY = 0;
    if (!texture || !view.camera.project(centre, screenX, screenY)) return;
    const float pixels = view.camera.focal / std::max(view.camera.depthOf(centre), 1.0f);
    if (offScreen(screenX, screenY, (std::max(place.w, place.h) + 40) * pixels + 40)) return;
    Card card;
    card.texture = texture;
    card.pipe = look.pipe;
    card.color = look.tint;
    card.flash = look.flash;
    card.uv = look.uv;
    // A negative height is a request to follow the terrain, not a height; zero already means a
    // flat quad at that level.
    if (height < 0) return pushGround(card, {place.x, place.y}, {place.w, 0}, {0, place.h}, 1, false);
    for (std::size_t k = 0; k < 4; ++k) {
        card.corner[k] = {place.x + (k % 2 ? place.w : 0), height, place.y + (k / 2 ? place.h : 0)};
        card.spos[k] = card.corner[k] + Vec3{0, 1.5f, 0};
        card.groundX[k] = card.corner[k].x;
        card.groundZ[k] = card.corner[k].z;
    }
    list.push_back(card);
}

void Cards::groundQuad(SDL_GPUTexture* texture, SDL_FPoint centre, float halfWidth, float halfLength,
                       float angle, const Look& look, bool fade) {
    const float reach = std::hypot(halfWidth, halfLength);
    const Vec3 middle{centre.x, view.terrain.height(centre.x, centre.y), centre.y};
    float screenX = 0, screenY = 0;
    if (!texture || !view.camera.project(middle, screenX, screenY) ||
        offScreen(screenX, screenY, (reach + 40) * view.pixelsPerWorldPixel(middle) + 40))
        return;
    Card card;
    card.texture = texture;
    card.pipe = look.pipe;
    card.color = look.tint;
    card.uv = look.uv;
    // The two edges of the turned rectangle, at right angles. For centre (100, 100), half sizes 10
    // and 20 and angle 0 they are (20, 0) and (0, 40), and the first corner is (90, 80).
    const SDL_FPoint a{2 * halfWidth * std::cos(angle), 2 * halfWidth * std::sin(angle)},
        b{-2 * halfLength * std::sin(angle), 2 * halfLength * std::cos(angle)};
    pushGround(card, {centre.x - (a.x + b.x) / 2, centre.y - (a.y + b.y) / 2}, a, b, 1.2f, fade);
}

// Cut into pieces that follow the ground, unless it is flat.
void Cards::pushGround(Card card, SDL_FPoint origin, SDL_FPoint a, SDL_FPoint b, float lift, bool fade) {
    // Read once per run. With "0" each mark stays a single quad and does not fade.
    static const bool cut = switchText("VYR_MARK_GRID") != "0";
    constexpr int kMost = 8;
    struct Point {
        Vec3 at;
        float alpha = 1;
    };
    const Terrain& terrain = view.terrain;
    const float piece = std::max(8.0f, 2 * terrain.spacing);
    const float longest = std::max(std::hypot(a.x, a.y), std::hypot(b.x, b.y));
    // The same count along both edges. With a spacing of 4 a piece is 8 long: a 20 pixel mark gets
    // 3 by 3, and a 100 pixel one would want 13 but stops at 8, the size of the grid.
    int n = cut ? std::clamp(static_cast<int>(std::ceil(longest / piece)), 1, kMost) : 1;
    std::array<std::array<Point, kMost + 1>, kMost + 1> grid; // [along b][along a]
    const auto place = [&](float across, float down) {
        return SDL_FPoint{origin.x + a.x * across + b.x * down, origin.y + a.y * across + b.y * down};
    };
    const SDL_FPoint middle = place(0.5f, 0.5f);
    const float reference = fade && cut ? terrain.height(middle.x, middle.y) : 0;
    const auto at = [&](auto index) -> Point& {
        return grid[static_cast<std::size_t>(index.first)][static_cast<std::size_t>(index.second)];
    };
    for (int i = 0; i <= n; ++i)
        for (int j = 0; j <= n; ++j) {
            const SDL_FPoint p = place(static_cast<float>(j) / static_cast<float>(n),
                                       static_cast<float>(i) / static_cast<float>(n));
            at(std::pair{i, j}) = {{p.x, terrain.height(p.x, p.y) + lift, p.y},
                                   fade && cut ? terrain.markFade(p.x, p.y, reference) : 1};
        }
    if (n > 1) {
        const float h00 = at(std::pair{0, 0}).at.y, h01 = at(std::pair{0, n}).at.y,
                    h10 = at(std::pair{n, 0}).at.y, h11 = at(std::pair{n, n}).at.y;
        // Flat means that no point is half a pixel or more off the surface spanned by the four
        // corners, so an even slope counts as well. A faded point keeps the mark cut up, since one
        // quad could not show it.
        bool flat = true;
        for (int i = 0; i <= n && flat; ++i)
            for (int j = 0; j <= n && flat; ++j) {
                const float u = static_cast<float>(j) / static_cast<float>(n),
                            v = static_cast<float>(i) / static_cast<float>(n);
                const float level = (1 - v) * ((1 - u) * h00 + u * h01) + v * ((1 - u) * h10 + u * h11);
                const Point& point = at(std::pair{i, j});
                flat = std::abs(point.at.y - level) < 0.5f && point.alpha >= 0.99f;
            }
        if (flat) {
            // Moves the outer corners into the first cell, so that the loop below emits one card.
            // `n` may change only afterwards, as it still addresses those corners.
            at(std::pair{0, 1}) = at(std::pair{0, n});
            at(std::pair{1, 0}) = at(std::pair{n, 0});
            at(std::pair{1, 1}) = at(std::pair{n, n});
            n = 1;
        }
    }
    // Kept aside because `card.uv` is overwritten for each piece. With 4 pieces over 0 to 1, piece
    // 1 shows 0.25 to 0.5.
    const std::array<float, 4> uv = card.uv;
    const auto part = [&](float from, float to, int i) {
        return from + (to - from) * static_cast<float>(i) / static_cast<float>(n);
    };
    for (int i = 0; i < n; ++i)
        for (int j = 0; j < n; ++j) {
            for (int k = 0; k < 4; ++k) {
                const Point& point = at(std::pair{i + k / 2, j + k % 2});
                const auto corner = static_cast<std::size_t>(k);
                card.corner[corner] = point.at;
                card.spos[corner] = point.at + Vec3{0, 1.5f, 0};
                card.groundX[corner] = point.at.x;
                card.groundZ[corner] = point.at.z;
                card.cornerAlpha[corner] = n > 1 ? point.alpha : 1;
            }
            card.uv = {part(uv[0], uv[2], j), part(uv[1], uv[3], i), part(uv[0], uv[2], j + 1),
                       part(uv[1], uv[3], i + 1)};
            list.push_back(card);
        }
}

} // namespace vyr::render3d
