// Which animals a frame shows, in which pose and where; and the pictures of their soft shadows.
#include "game/world/world.h"
#include "render3d/scenery/wildlife3d.h"
#include "render3d/terrain/terrain.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace vyr::render3d {

using render::Wildlife;
using render::WildMesh;
using Critter = Wildlife::Critter;

namespace {

// collect counts up after the frame's poses were taken, so a pose used in this frame already
// stands at 1. It goes at the end of the 89th frame in a row without use, when the count reaches
// 90.
constexpr int kKept = 89; // frames that a pose waits for its animal to be seen again

// A picture stays good a little less long than a pose, so that it never misses its turn.
bool stillGood(double age, double lasts) {
    // An age of 0 passes even when lasts is 0, so all who ask within one moment share one result.
    // A negative age, after the clock was set back, counts as stale.
    return age == 0 || (age > 0 && age < lasts - 0.002);
}

// The sand's light bleaches what is as pale as the sand.
std::array<float, 4> colourOf(render::wild::V3 c, float brightness) {
    // The weighted sum is how bright the colour looks. Each channel is then pushed away from it by
    // 1.3: (0.5, 0.4, 0.3) has grey 0.4185, and at brightness 1 becomes about (0.551, 0.394,
    // 0.246) with the warm tint.
    const float grey = 0.299f * c.x + 0.587f * c.y + 0.114f * c.z;
    const auto strong = [&](float channel) {
        // The push can take a weak channel below zero. Pure red has grey 0.299, so its green would
        // come to -0.09 and is held at 0.
        return std::max(grey + 1.3f * (channel - grey), 0.0f) * brightness;
    };
    return {strong(c.x) * 1.05f, strong(c.y), strong(c.z) * 0.93f, 1};
}

} // namespace

// Made anew by each collect and handed down to the helpers. It holds references, so it must not
// outlive that call.
struct Wildlife3D::Frame {
    const Wildlife& wildlife;
    const Terrain& terrain;
    const Camera3D& camera;
    const Light& light;
    render::WildView view;  // straight down, for shadows
    float shadowX, shadowZ; // where a point one pixel high throws its shadow

    float pixelsAt(Vec3 point) const { return camera.pixelsAt(camera.depthOf(point)); }
    bool sees(Vec3 point, float reach) const {
        float x = 0, y = 0;
        // The depth test comes first, so that nothing beside or behind the camera is projected.
        if (camera.depthOf(point) <= 1 || !camera.project(point, x, y)) return false;
        // Reach is in world units and becomes pixels at this depth. The 16 pixels more make the
        // test generous: it may let through an animal just outside the picture.
        const float margin = reach * pixelsAt(point) + 16;
        return x >= -margin && y >= -margin && x <= static_cast<float>(camera.width) + margin &&
               y <= static_cast<float>(camera.height) + margin;
    }
};

// Builds all lists anew for one frame: add puts meshes into one shared vertex and index list and
// shadows into another. The poses and shadow pictures outlive the frame.
void Wildlife3D::collect(const game::World& world, const Wildlife& wildlife, const Terrain& terrain,
                         const Camera3D& camera, const Light& light) {
    vertices.clear();
    indices.clear();
    fading.clear();
    shadows.clear();
    cursorX_ = shelfY_ = shelfHeight_ = 0;
    uploaded_ = false;

    Frame frame{wildlife, terrain, camera, light, {}, 0, 0};
    frame.view.tilt = render::wild::kPi / 2;
    frame.view.sun = {light.sun.x, light.sun.y, light.sun.z};
    // Needs the tilt and the sun set just above, and fills in the slopes by which add finds where
    // a shadow falls.
    render::WildRaster::shadowSlope(frame.view, frame.shadowX, frame.shadowZ);
    // The pictures hold shadows cast by the old sun, so they go once it has turned by about one
    // degree. sun_ changes only then, so that many tiny turns add up instead of passing unnoticed.
    if (formats::dot(light.sun, sun_) < 0.99985f) {
        pictures_.entries.clear();
        sun_ = light.sun;
    }

    enum Pass { Ground, Air, Fades };
    // One pass for each group keeps its triangles together in the index list: the ground animals
    // end at onGround, the flyers at solid, and the fading ones follow.
    for (const Pass pass : {Ground, Air, Fades}) {
        for (const Critter& critter : wildlife.critters) {
            // Fading is asked first, so a flyer with a life below 0.99 goes with the fading ones
            // and not into Air.
            const Pass of = critter.life < 0.99f ? Fades : Wildlife::flies(critter) ? Air : Ground;
            if (of != pass || !wildlife.visible(world, critter)) continue;
            const auto first = static_cast<std::uint32_t>(indices.size());
            add(frame, critter);
            const std::uint32_t count = static_cast<std::uint32_t>(indices.size()) - first;
            // Each fading animal keeps its own range, because each has its own life. The count is
            // 0 when add found nothing of it to show.
            if (pass == Fades && count > 0) fading.push_back({first, count, critter.life});
        }
        if (pass == Ground) onGround = static_cast<std::uint32_t>(indices.size());
        if (pass == Air) solid = static_cast<std::uint32_t>(indices.size());
    }
    pictures_.endFrame();
    // Must follow the passes, in which posed sets the count of each pose it hands out back to 0.
    std::erase_if(poses_, [](auto& entry) { return ++entry.second.idleFrames > kKept; });
}

void Wildlife3D::add(const Frame& frame, const Critter& c) {
    const float ground = frame.terrain.height(c.x, c.y), reach = Wildlife::reach(c);
    const bool flies = Wildlife::flies(c);
    // A soft shadow lies a little above the ground; one in the shadow map must not part from the feet.
    const float stands = frame.light.mapped ? 0.2f : 1.5f;
    // The map's y is z in this space. A flyer's c.z counts from the ground but its ceiling is
    // absolute: over ground of 40 with a ceiling of 200, a c.z of 180 is cut to 160.
    const Vec3 at{c.x, ground + (flies ? std::min(frame.light.highestFlyer - ground, c.z) : stands), c.y};
    // Detail grows with size on the screen: 0.3 up to 1.6 pixels for a world unit, 0.64 at 5, and
    // full from 8.6.
    const float detail = std::clamp(0.1f * frame.pixelsAt(at) + 0.14f, 0.3f, 1.0f);
    const bool seen = frame.sees(at, reach);
    const auto shadowOf = [&](float height) {
        return SDL_FPoint{c.x + frame.shadowX * height, c.y + frame.shadowZ * height};
    };
    const auto groundAt = [&](SDL_FPoint p) { return Vec3{p.x, frame.terrain.height(p.x, p.y), p.y}; };
    if (flies) {
        // How high it is over the place that its shadow falls on.
        const float height = at.y - groundAt(shadowOf(at.y - ground)).y;
        // A second, better guess. A bird 100 above ground of 50, with a slope of 1, first throws
        // its shadow 100 away; if the ground there is 80, it is only 70 higher, so the shadow is
        // put 70 away.
        const Vec3 under = groundAt(shadowOf(height));
        // Asked apart from the bird itself, as either can be in the picture without the other.
        // Height makes the shadow softer, up to 1.5 from 137.5 units on.
        if (frame.sees(under, 1.5f * reach))
            addShadow(frame, c, under, detail, std::clamp(0.4f + 0.008f * height, 0.45f, 1.5f),
                      (1 - c.sink) * c.life * (c.kind == Wildlife::Kind::Hawk ? 0.44f : 0.36f));
        if (!seen) return;
    } else {
        // An animal just outside the picture is still needed when its shadow reaches in.
        if (!seen && !frame.sees(groundAt(shadowOf(3)), 1.5f * reach)) return;
        if (!frame.light.mapped) addShadow(frame, c, at, detail, 0.4f, 0.4f);
    }
    append(frame, posed(frame, c, detail), at, flies);
}

const WildMesh& Wildlife3D::posed(const Frame& frame, const Critter& c, float detail) {
    constexpr float kNear = 0.64f; // detail from which on each frame shows a new pose
    // Keyed by seed, so the soft shadow and the mesh of one animal show the same pose in a frame.
    Posed& pose = poses_[c.seed];
    pose.idleFrames = 0;
    const double now = frame.wildlife.lastTime;
    // Near animals get a lifetime of 0 and a new pose whenever the time moves on; while it stands
    // still, the old one serves. Far off, detail rests at 0.3, so a moving camera does not spoil
    // the kept pose.
    if (detail != pose.detail || !stillGood(now - pose.time, detail > kNear ? 0 : Wildlife::poseLasts(c))) {
        pose.mesh.clear();
        Wildlife::pose(c, pose.mesh, detail);
        pose.detail = detail;
        pose.time = now;
    }
    return pose.mesh;
}

void Wildlife3D::append(const Frame& frame, const WildMesh& mesh, Vec3 at, bool flies) {
    float slopeX = 0, slopeZ = 0;
    if (!flies) {
        constexpr float kStep = 2.5f;
        const auto slope = [&](float dx, float dz) {
            const float rise =
                frame.terrain.height(at.x + dx, at.z + dz) - frame.terrain.height(at.x - dx, at.z - dz);
            // Rise over a run of 5 units: 2 units of rise give 0.4. The limit keeps a cliff from
            // stretching the animal.
            return std::clamp(rise / (2 * kStep), -1.2f, 1.2f);
        };
        slopeX = slope(kStep, 0);
        slopeZ = slope(0, kStep);
    }
    const auto first = static_cast<std::uint32_t>(vertices.size());
    for (const render::WildVertex& v : mesh.vertices) {
        formats::MeshVertex& vertex = vertices.emplace_back().mesh;
        // The mesh is sheared, not turned: each point moves only up or down, so the feet follow
        // the slope while the body stays upright. With a slope of 0.4, a foot 3 units along x
        // rises by 1.2.
        vertex.position = at + Vec3{v.pos.x, v.pos.y + v.pos.x * slopeX + v.pos.z * slopeZ, v.pos.z};
        // A sheared surface needs the opposite shear for its normals: on a slope of 0.4, straight
        // up becomes (-0.4, 1, 0) before its length is set back to 1.
        vertex.normal = formats::normalised(
            {v.normal.x - slopeX * v.normal.y, v.normal.y, v.normal.z - slopeZ * v.normal.y});
        vertex.colour = colourOf(v.paint.colour, frame.light.brightness);
        vertex.pbr.gloss = std::max(v.paint.gloss, 0.03f);
    }
    for (const std::uint32_t index : mesh.indices) indices.push_back(first + index);
}

// --- Soft shadows ------------------------------------------------------------------------------------------

void Wildlife3D::addShadow(const Frame& frame, const Critter& c, Vec3 ground, float detail, float blur,
                           float alpha) {
    if (alpha < 0.01f) return;
    constexpr float kNear = 10, kAnyDepth = -1e9f;
    const float pixels = frame.pixelsAt(ground), floor = Wildlife::flies(c) ? kAnyDepth : 0;
    // Texels for a world unit, in steps, because a kept picture is good only for exactly its own
    // scale. Without steps, each small zoom would draw it again.
    const float scale = pixels < 3 ? 1.5f : pixels < 5 ? 2 : pixels < 8 ? 3 : 4;
    const double now = frame.wildlife.lastTime,
                 lasts = pixels > kNear ? 0 : std::max(Wildlife::poseLasts(c), 0.025);
    render::WildSpriteCache::Entry* picture = pictures_.find(c.seed, true);
    if (!picture || picture->zoom != scale || !stillGood(now - picture->time, lasts)) {
        render::WildView view = frame.view;
        view.scale = scale;
        render::WildRaster::Sprite drawn;
        if (!raster_.shadow(posed(frame, c, detail), view, floor, 0, 0, 1, blur, drawn, kAtlas - 2)) return;
        // A new entry is made only once the drawing has succeeded, so a failure leaves no empty
        // picture behind.
        if (!picture) picture = &pictures_.entries.emplace_back();
        picture->seed = c.seed;
        picture->isShadow = true;
        picture->time = now;
        picture->zoom = scale;
        picture->width = drawn.width;
        picture->height = drawn.height;
        picture->originX = drawn.originX;
        picture->originY = drawn.originY;
        // Four bytes a texel and no gaps between rows, which pack relies on.
        picture->pixels.assign(drawn.pixels, drawn.pixels + std::ptrdiff_t{4} * drawn.width * drawn.height);
    }
    picture->idleFrames = 0;
    int x = 0, y = 0;
    // Without room the shadow is left out of this frame, but its picture stays kept.
    if (!pack(*picture, x, y)) return;
    const auto w = static_cast<float>(picture->width), h = static_cast<float>(picture->height);
    const auto part = [](float texel) { return texel / kAtlas; };
    const auto left = static_cast<float>(x), top = static_cast<float>(y);
    // The origin is the texel that belongs at the ground point, and the quad is placed by its
    // middle. With a width of 40, an originX of 12 and a scale of 2, the middle lies 4 units to
    // the right.
    shadows.push_back({{ground.x + (w / 2 - static_cast<float>(picture->originX)) / scale,
                        ground.z + (h / 2 - static_cast<float>(picture->originY)) / scale},
                       w / 2 / scale,
                       h / 2 / scale,
                       {part(left + 0.5f), part(top + 0.5f), part(left + w - 0.5f), part(top + h - 0.5f)},
                       alpha});
}

// Side by side on shelves, with a clear column and row between them. False: no room left in this frame.
bool Wildlife3D::pack(const render::WildSpriteCache::Entry& picture, int& x, int& y) {
    const int w = picture.width, h = picture.height;
    // The comparison leaves a column free for the clear edge, so x + w is still inside the atlas.
    if (cursorX_ + w >= kAtlas) {
        cursorX_ = 0;
        shelfY_ += shelfHeight_ + 1;
        shelfHeight_ = 0;
    }
    if (w >= kAtlas || shelfY_ + h >= kAtlas) return false;
    x = cursorX_;
    y = shelfY_;
    cursorX_ += w + 1;
    shelfHeight_ = std::max(shelfHeight_, h);
    constexpr std::size_t kPitch = 4 * kAtlas;
    // Takes memory the first time only. Old texels stay, which is why the clear edges have to be
    // written each time.
    atlas_.resize(kPitch * kAtlas);
    const auto row = static_cast<std::size_t>(4 * w);
    // Goes one row past the picture, to write the clear row below it. The edges above and to the
    // left come from the neighbours there.
    for (int i = 0; i <= h; ++i) {
        std::uint8_t* to =
            &atlas_[static_cast<std::size_t>(y + i) * kPitch + static_cast<std::size_t>(4 * x)];
        if (i < h)
            std::memcpy(to, &picture.pixels[static_cast<std::size_t>(i) * row], row);
        else
            std::memset(to, 0, row);
        std::memset(to + row, 0, 4);
    }
    return true;
}

} // namespace vyr::render3d
