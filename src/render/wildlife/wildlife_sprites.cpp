/*
 * Draws the small animals from cached pictures packed into one atlas texture, and their marks,
 * shadows and sand as soft ellipses. The first pass of a frame does the work: it draws marks,
 * takes in pictures the painter has finished, queues a quad for each animal in sight, uploads the
 * changed part of the atlas, then draws shadows, ground animals and grains. Fliers stay queued in
 * `airQuads_` until the air pass, which must follow it. Ellipses and quads share `vertices_`, so
 * whatever waits there has to be flushed before quads are drawn.
 */
#include "render/wildlife/wildlife_sprites.h"

#include "render/effects/effect_maths.h"
#include "render/frame_probe.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

namespace vyr::render {

namespace {

constexpr int kAtlas = 1024, kPitch = 4 * kAtlas;
constexpr int kLargest = kAtlas - 2;
constexpr float kBorder = 64;      // drawn beyond the view, in screen pixels
constexpr float kClose = 5;        // zoom from which on every frame wants new pictures, and large ones
constexpr double kLateMost = 0.25; // seconds that a picture may be behind its animal

// How long its picture stays good, in seconds. Up close it is drawn anew whenever time goes on.
double pictureAge(const Wildlife::Critter& c, float zoom) {
    // Zero makes the limit in `queue` negative, so up close only a picture of this very moment
    // counts as fresh.
    return zoom > kClose ? 0 : Wildlife::poseLasts(c);
}

} // namespace

// The pointer is for use at once: adding or erasing an entry may move the others.
WildSpriteCache::Entry* WildSpriteCache::find(std::uint32_t seed, bool isShadow) {
    for (Entry& entry : entries)
        if (entry.seed == seed && entry.isShadow == isShadow) return &entry;
    return nullptr;
}

void WildSpriteCache::endFrame() {
    // `queue` sets the count back to 0, so an entry goes at the end of the 90th frame in a row
    // without use.
    std::erase_if(entries, [](Entry& entry) { return ++entry.idleFrames > 90; });
}

bool WildlifeSprites::Frame::onScreen(float x, float y, float reach) const {
    const float border = kBorder + reach;
    return x > -border && x < w + border && y > -border && y < h + border;
}

void WildlifeSprites::draw(const Wildlife& wildlife, const game::World& world, const Camera& camera, int w,
                           int h, Pass pass, const std::array<float, 3>& sun, float highlight) {
    if (pass == Pass::Air) return drawQuads(airQuads_);
    // Emptied before the early return, or the air pass would go on drawing fliers that are gone.
    groundQuads_.clear();
    shadowQuads_.clear();
    airQuads_.clear();
    if (wildlife.critters.empty() && wildlife.grains.empty() && wildlife.marks.empty()) return;

    // The detail is 0.3 at zoom 1 (0.25 before the clamp), 0.69 at zoom 5 and full from about 7.8.
    Frame frame{wildlife,
                world,
                camera,
                static_cast<float>(w),
                static_cast<float>(h),
                {},
                std::clamp(0.11f * camera.zoom + 0.14f, 0.3f, 1.0f),
                0,
                0};
    frame.view.scale = camera.zoom;
    frame.view.sun = wild::unit({sun[0], sun[1], sun[2]});
    frame.view.specular = highlight;
    WildRaster::shadowSlope(frame.view, frame.shadowX, frame.shadowZ);

    const DrawStateGuard state(renderer_);
    SDL_SetRenderDrawBlendMode(renderer_, SDL_BLENDMODE_BLEND);
    drawMarks(frame);
    prepareAtlas();
    // Zoom and light are painted into the pictures, so a change makes them all useless. The
    // tolerances, about one degree for the sun, keep a slowly moving light from repainting
    // everything in each frame.
    if (camera.zoom != zoom_ || std::abs(highlight - highlight_) > 0.03f ||
        dot(frame.view.sun, sun_) < 0.99985f) {
        cache_.entries.clear();
        forget();
        zoom_ = camera.zoom;
        highlight_ = highlight;
        sun_ = frame.view.sun;
    }
    // Comes after the clearing, so that late pictures for dropped entries find no owner, and
    // before the queueing, which can then use the new ones.
    takePictures();
    dirty_ = {};
    // The second try starts on empty shelves and reuses the pictures just painted. `vertices_` is
    // emptied too, since the first try has already put bat shadows there. What still finds no room
    // is left out of this frame.
    if (atlas_ && !queueAll(frame)) { // full: once more, with what this frame needs alone
        forget();
        groundQuads_.clear();
        shadowQuads_.clear();
        airQuads_.clear();
        vertices_.clear();
        queueAll(frame);
    }
    cache_.endFrame();
    upload();
    // Must come before `drawQuads`, which clears `vertices_` first.
    flush(); // the far bats' shadows
    drawQuads(shadowQuads_);
    drawQuads(groundQuads_);
    drawGrains(frame);
}

void WildlifeSprites::prepareAtlas() {
    if (atlas_) return;
    atlas_.reset(
        SDL_CreateTexture(renderer_, SDL_PIXELFORMAT_ABGR8888, SDL_TEXTUREACCESS_STREAMING, kAtlas, kAtlas));
    if (!atlas_) return; // tried again in the next frame
    SDL_SetTextureBlendMode(atlas_.get(), SDL_BLENDMODE_BLEND);
    // Pictures are painted at screen size and set on whole pixels, so nothing needs smoothing.
    SDL_SetTextureScaleMode(atlas_.get(), SDL_SCALEMODE_NEAREST);
    // A copy of the whole atlas in memory: `pack` writes here and `upload` sends one rectangle of
    // it.
    staging_.assign(static_cast<std::size_t>(kPitch) * kAtlas, 0);
    forget();
}

void WildlifeSprites::takePictures() {
    for (CritterPicture& picture : painter_.take()) {
        WildSpriteCache::Entry* entry = cache_.find(picture.seed, picture.isShadow);
        // A picture may arrive after its entry has gone, the zoom has changed or a newer one has
        // been painted; then it is dropped.
        if (!entry || entry->zoom != picture.zoom || entry->time >= picture.time) continue;
        // Only the picture part is moved; the entry keeps its own idle count. `renewed` then tells
        // `queue` that the atlas still holds the old pixels.
        static_cast<CritterPicture&>(*entry) = std::move(picture);
        entry->awaited = false;
        entry->renewed = true;
    }
}

// Only the bookkeeping goes; old pixels stay until overwritten. Quads queued before this point to
// slots that may be given away again, so they have to be dropped as well.
void WildlifeSprites::forget() {
    slots_.clear();
    cursorX_ = shelfY_ = shelfHeight_ = 0;
}

// False if any picture found no room; the `&=` still lets the remaining animals be queued.
bool WildlifeSprites::queueAll(Frame& frame) {
    const float zoom = frame.camera.zoom;
    bool fits = true;
    for (const Wildlife::Critter& c : frame.wildlife.critters) {
        if (!frame.wildlife.visible(frame.world, c)) continue;
        const float reach = Wildlife::reach(c) * zoom;
        if (Wildlife::flies(c)) {
            // The shadow slides away with height: at a slope of 0.5, a hawk 110 up has its shadow
            // 55 to the side. It is tested apart from the body, as either may be in sight alone.
            const float groundX = c.x + c.z * frame.shadowX, groundY = c.y + c.z * frame.shadowZ;
            const float x = frame.camera.exactX(groundX), y = frame.camera.exactY(groundY);
            if (frame.onScreen(x, y, reach) &&
                frame.wildlife.groundVisible(frame.world, groundX, groundY, false)) {
                // From afar a bat's shadow is a plain ellipse and takes no room in the atlas. It
                // shrinks to nothing as the bat sinks into its roost, and narrows as it rolls, to
                // 0.35 of its span at the least.
                if (c.kind == Wildlife::Kind::Bat && zoom <= kClose) {
                    const float size = (1 - c.sink) * Wildlife::scale(c) * zoom;
                    ellipse(x, y, 1.1f * size, 2.9f * size * std::max(std::cos(c.roll), 0.35f), c.heading,
                            {0, 0, 0, 0.2f * c.life}, 8);
                } else {
                    fits &= queue(frame, c, true, x, y, shadowQuads_);
                }
            }
        }
        const float x = frame.camera.exactX(c.x),
                    y = frame.camera.exactY(Wildlife::flies(c) ? c.y - c.z : c.y);
        if (frame.onScreen(x, y, reach))
            fits &= queue(frame, c, false, x, y, Wildlife::flies(c) ? airQuads_ : groundQuads_);
    }
    return fits;
}

bool WildlifeSprites::queue(Frame& frame, const Wildlife::Critter& c, bool isShadow, float x, float y,
                            std::vector<Quad>& quads) {
    const float zoom = frame.camera.zoom;
    const double now = frame.wildlife.lastTime;
    WildSpriteCache::Entry* entry = cache_.find(c.seed, isShadow);
    // The fractions of the position go into the picture, so that slow movement does not jump from
    // pixel to pixel.
    const CritterPose pose{c, isShadow, now, x - std::floor(x), y - std::floor(y), frame.detail, frame.view};
    bool good = false, packed = false;
    if (entry) {
        entry->idleFrames = 0;
        // A shadow may be twice as old as a body: with a pose that lasts 0.05 s the limits are
        // 0.048 and 0.098 s.
        const double age = now - entry->time, most = pictureAge(c, zoom) * (isShadow ? 2 : 1) - 0.002;
        const bool fits = entry->zoom == zoom && entry->width > 0;
        // A negative age means that time has gone back, and the picture is painted anew.
        good = fits && (age == 0 || (age > 0 && age < most));
        // Up close the old picture serves for up to 0.25 s while the painter is asked for the
        // next, once per wait. Anything older is painted here and now.
        if (!good && fits && zoom > kClose && age > 0 && age < kLateMost) {
            if (!std::exchange(entry->awaited, true)) painter_.ask(pose, kLargest);
            good = true;
        }
        packed = good && !std::exchange(entry->renewed, false);
    }
    if (!good) {
        const bool isNew = !entry;
        if (isNew) entry = &cache_.entries.emplace_back();
        // A failed painting counts as fitting, since emptying the atlas would not help. A new
        // entry is taken out again; an old one stays.
        if (!painter_.paint(pose, kLargest, *entry)) {
            if (isNew) cache_.entries.pop_back();
            return true;
        }
        entry->awaited = entry->renewed = false;
    }
    Quad quad;
    // Body and shadow get keys of their own: seed 7 gives 14 and 15. The 64 bits keep the doubling
    // from overflowing.
    if (!pack(2 * std::uint64_t{c.seed} + (isShadow ? 1 : 0), *entry, packed, quad.from)) return false;
    // Takes off the fraction the picture was painted with, not today's: painted at .3 and now at
    // 103.9, it goes to 104, less its origin.
    quad.x = std::round(x - entry->fracX) - static_cast<float>(entry->originX);
    quad.y = std::round(y - entry->fracY) - static_cast<float>(entry->originY);
    quad.alpha = c.life;
    quads.push_back(quad);
    return true;
}

// Pictures stand on shelves, with a free column and row between them.
bool WildlifeSprites::pack(std::uint64_t key, const WildSpriteCache::Entry& picture, bool unchanged,
                           Slot& slot) {
    const int w = picture.width, h = picture.height;
    const auto known = slots_.find(key);
    // A slot is used again while the picture fits in it. One that has outgrown its slot gets a new
    // place, and the old room is lost until `forget`.
    if (known != slots_.end() && known->second.width >= w && known->second.height >= h) {
        slot = known->second;
    } else {
        unchanged = false;
        if (w >= kAtlas || h >= kAtlas) return false;
        // Worked out on copies, so a picture that does not fit leaves the shelves as they were.
        // With the cursor at 1000, a width of 40 starts a new shelf, one row below the tallest
        // picture of this one.
        int x = cursorX_, y = shelfY_, shelf = shelfHeight_;
        if (x + w >= kAtlas) {
            x = 0;
            y += shelf + 1;
            shelf = 0;
        }
        if (y + h >= kAtlas) return false;
        slot = slots_[key] = {x, y, w, h};
        cursorX_ = x + w + 1;
        shelfY_ = y;
        shelfHeight_ = std::max(shelf, h);
    }
    // Only the caller's copy gets the picture's size; `slots_` keeps the reserved one, so a later,
    // larger picture may still fit.
    slot.width = w;
    slot.height = h;
    if (unchanged) return true;
    for (int row = 0; row < h; ++row)
        std::memcpy(&staging_[static_cast<std::size_t>((slot.y + row) * kPitch + 4 * slot.x)],
                    &picture.pixels[static_cast<std::size_t>(4 * row * w)], static_cast<std::size_t>(4 * w));
    const SDL_Rect changed{slot.x, slot.y, w, h};
    SDL_GetRectUnion(&dirty_, &changed, &dirty_);
    return true;
}

void WildlifeSprites::upload() {
    if (!atlas_ || dirty_.w <= 0 || dirty_.h <= 0) return;
    const FrameProbe::Scope probe("wildUpload");
    // The rectangle may span pictures that did not change, which is why the source is the full
    // copy with the atlas's own row length.
    const auto first = static_cast<std::size_t>(dirty_.y * kPitch + 4 * dirty_.x);
    if (SDL_UpdateTexture(atlas_.get(), &dirty_, &staging_[first], kPitch)) return;
    static int failures = 0;
    ++failures;
    if (failures <= 30 || failures % 200 == 0)
        SDL_Log("Texture upload failed: wildlife atlas %dx%d at %d,%d: %s", dirty_.w, dirty_.h, dirty_.x,
                dirty_.y, SDL_GetError());
}

void WildlifeSprites::drawQuads(const std::vector<Quad>& quads) {
    if (quads.empty() || !atlas_) return;
    vertices_.clear();
    for (const Quad& q : quads) {
        const auto corner = [&](int right, int bottom) {
            const auto dx = static_cast<float>(right * q.from.width),
                       dy = static_cast<float>(bottom * q.from.height);
            vertices_.push_back({{q.x + dx, q.y + dy},
                                 {1, 1, 1, q.alpha},
                                 {(static_cast<float>(q.from.x) + dx) / kAtlas,
                                  (static_cast<float>(q.from.y) + dy) / kAtlas}});
        };
        corner(0, 0);
        corner(1, 0);
        corner(1, 1);
        corner(0, 0);
        corner(1, 1);
        corner(0, 1);
    }
    SDL_RenderGeometry(renderer_, atlas_.get(), vertices_.data(), static_cast<int>(vertices_.size()), nullptr,
                       0);
    vertices_.clear();
}

// Fades from its middle to its rim, or from `core` of the way there.
void WildlifeSprites::ellipse(float x, float y, float radiusX, float radiusY, float angle, SDL_FColor colour,
                              int segments, float core) {
    const float s = std::sin(angle), c = std::cos(angle);
    SDL_FColor clear = colour;
    // Keeps the colour and drops only the alpha, so the rim does not darken as it fades.
    clear.a = 0;
    const auto rim = [&](int i, float share) {
        const float t = fx::kTurn * static_cast<float>(i) / static_cast<float>(segments);
        const float along = share * radiusX * std::cos(t), across = share * radiusY * std::sin(t);
        return SDL_FPoint{x + along * c - across * s, y + along * s + across * c};
    };
    const auto add = [&](SDL_FPoint p, const SDL_FColor& of) { vertices_.push_back({p, of, {0, 0}}); };
    for (int i = 0; i < segments; ++i) {
        const SDL_FPoint p0 = rim(i, 1), p1 = rim(i + 1, 1), q0 = rim(i, core), q1 = rim(i + 1, core);
        add({x, y}, colour);
        add(core > 0 ? q0 : p0, core > 0 ? colour : clear);
        add(core > 0 ? q1 : p1, core > 0 ? colour : clear);
        // Without a core one triangle per segment does. With one, the inner triangle is even in
        // colour and two more make the fading ring.
        if (core <= 0) continue;
        add(q0, colour);
        add(p0, clear);
        add(p1, clear);
        add(q0, colour);
        add(p1, clear);
        add(q1, colour);
    }
}

void WildlifeSprites::flush() {
    if (!vertices_.empty())
        SDL_RenderGeometry(renderer_, nullptr, vertices_.data(), static_cast<int>(vertices_.size()), nullptr,
                           0);
    vertices_.clear();
}

void WildlifeSprites::drawMarks(const Frame& frame) {
    const float zoom = frame.camera.zoom;
    for (const Wildlife::Mark& m : frame.wildlife.marks) {
        const float x = frame.camera.exactX(m.x), y = frame.camera.exactY(m.y);
        if (!frame.onScreen(x, y, 0) || !frame.wildlife.groundVisible(frame.world, m.x, m.y, true)) continue;
        const bool print = m.kind == Wildlife::Mark::Print;
        // A print is fully there after 0.25 s, a scrape after about 0.9 s. The cube holds the
        // fading back: at half its life a mark still has 0.875 of its strength.
        const float t = m.age / m.life, shown = std::min((print ? 4 : 1.1f) * m.age, 1.0f) * (1 - t * t * t);
        const float size = m.size * zoom, c = std::cos(m.heading), s = std::sin(m.heading);
        if (!print) {
            // The light heap lies behind the dark hole, against the heading.
            ellipse(x - 1.9f * size * c, y - 1.9f * size * s, 2.1f * size, 1.2f * size, m.heading,
                    {0.95f, 0.83f, 0.6f, 0.32f * shown}, 12);
            ellipse(x, y, 0.95f * size, 0.62f * size, 0, {0.13f, 0.09f, 0.06f, 0.62f * shown}, 12, 0.45f);
        } else if (zoom >= 2.5f) {
            for (const float side : {0.62f, -0.62f})
                ellipse(x + side * size * s, y - side * size * c, 0.62f * size, 0.26f * size, m.heading,
                        {0.2f, 0.13f, 0.07f, 0.26f * shown}, 6);
        }
    }
    // Marks have to be drawn before the animals are queued, because a second try there empties
    // `vertices_`.
    flush();
}

void WildlifeSprites::drawGrains(const Frame& frame) {
    const float zoom = frame.camera.zoom;
    for (const Wildlife::Grain& g : frame.wildlife.grains) {
        const float x = frame.camera.exactX(g.x), y = frame.camera.exactY(g.y - 0.7071068f * g.z);
        // Asks about the ground below the grain, not the raised place where it is drawn.
        if (!frame.onScreen(x, y, 0) || !frame.wildlife.groundVisible(frame.world, g.x, g.y, true)) continue;
        const float t = g.age / g.life;
        if (g.puff) {
            // A puff grows from 0.7 to 2.2 times its size while its alpha falls from 0.4 to 0;
            // halfway it is 0.1.
            const float radius = (1.5f * t + 0.7f) * g.size * zoom, alpha = 0.4f * (1 - t) * (1 - t);
            const SDL_FColor colour =
                g.rock ? SDL_FColor{0.62f, 0.56f, 0.5f, alpha} : SDL_FColor{0.93f, 0.81f, 0.6f, alpha};
            ellipse(x, y, radius, 0.8f * radius, 0, colour, 10);
        } else {
            // Grains never get smaller than 0.8 pixels in radius; tiny ones turn fainter instead:
            // size 0.5 at zoom 1 starts with an alpha of 0.525.
            const float radius = std::max(1.3f * g.size * zoom, 0.8f);
            const float alpha = (1 - t * t) * std::min(0.35f * g.size * zoom + 0.35f, 1.0f), s = g.shade;
            const SDL_FColor colour = g.rock ? SDL_FColor{0.55f * s, 0.48f * s, 0.42f * s, alpha}
                                             : SDL_FColor{0.98f * s, 0.86f * s, 0.64f * s, alpha};
            ellipse(x, y, radius, radius, 0, colour, 6, 0.4f);
        }
    }
    flush();
}

} // namespace vyr::render
