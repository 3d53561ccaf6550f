/*
 * Keeps one texture in step with the world's shroud bytes and lays it over the whole map, either
 * plainly or through a haze effect. Drawing syncs first: the field and texture are rebuilt if the
 * world changed, then shroud bytes, light sources and elapsed time go into the field, and its
 * changed pixels go to the texture. The darkness queries read the field on the CPU, so they answer
 * for the last sync. The owner has to set the animation flag and add frame time before each sync,
 * which uses that time up.
 */
#include "render/battlefield/soft_shroud.h"
#include "render/battlefield/noise.h"

#include "formats/data/templates.h"
#include "game/world/world.h"
#include "render/battlefield/shroud_haze.h"
#include "switches/switches.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <fstream>

namespace vyr::render {

namespace {

// Unset or empty text gives the fallback; text that is no number gives 0, because atof does.
float setting(SwitchName name, float otherwise) {
    const char* value = switchValue(name);
    return value && *value ? static_cast<float>(std::atof(value)) : otherwise;
}

// Looks at the first character only, so "0.5" switches off just like "0"; unset means on.
bool switchedOff(SwitchName name) {
    const char* value = switchValue(name);
    return value && *value == '0';
}

ShroudField::Tuning tuning() {
    ShroudField::Tuning result;
    result.edge = setting("VYR_SHROUD_EDGE", result.edge);
    result.smooth = setting("VYR_SHROUD_SMOOTH", result.smooth);
    result.gain = setting("VYR_SHROUD_GAIN", result.gain);
    result.target = setting("VYR_SHROUD_TARGET", result.target);
    result.outer = setting("VYR_SHROUD_OUTER", result.outer);
    result.chain = !switchedOff("VYR_SHROUD_CHAIN");
    return result;
}

// Every 60th state of the darkness as a grey picture, for whoever looks into it.
void dump(const ShroudField& field) {
    static const char* const path = switchValue("VYR_SHROUD_DUMP");
    static int count = 0;
    // The count advances only while a path is set, and each dump overwrites the one before.
    if (!path || !*path || ++count % 60 != 0) return;
    std::ofstream out(path, std::ios::binary);
    out << "P5\n" << field.texWidth << ' ' << field.texHeight << "\n255\n";
    for (const std::uint32_t pixel : field.pixels) out.put(static_cast<char>(pixel >> 24));
}

} // namespace

SoftShroud::SoftShroud(SDL_Renderer* renderer) : renderer_(renderer) {}

// Makes the next sync rebuild everything, even if a new world of equal size lies at the old
// address.
void SoftShroud::forgetWorld() {
    world_ = nullptr;
}

// Returns whether everything began anew.
bool SoftShroud::prepare(const game::World& world) {
    // Testing the texture too makes a failed creation try again at the next sync.
    if (world_ == &world && width_ == world.width && height_ == world.height && texture) return false;
    world_ = &world;
    width_ = world.width;
    height_ = world.height;
    texture.reset();
    if (world.cells.empty()) return true;
    unitLight_ = !switchedOff("VYR_SHROUD_UNIT_LIGHT");
    // Room for one source id per pool slot of each side, matching the ids that collectSources
    // builds.
    field_.reset(width_, height_, game::kPoolLimit * world.sides.size(), tuning());
    texture.reset(SDL_CreateTexture(renderer_, SDL_PIXELFORMAT_ABGR8888, SDL_TEXTUREACCESS_STATIC,
                                    field_.texWidth, field_.texHeight));
    if (!texture) return true;
    SDL_SetTextureBlendMode(texture.get(), SDL_BLENDMODE_BLEND);
    SDL_SetTextureScaleMode(texture.get(), SDL_SCALEMODE_LINEAR);
    pendingSeconds = 0;
    lastTick_ = world.ticks;
    return true;
}

void SoftShroud::sync(const game::World& world) {
    const bool fresh = prepare(world);
    if (!texture) return;
    shroud_.resize(world.cells.size());
    std::ranges::transform(world.cells, shroud_.begin(), &game::Cell::shroudByte);
    collectSources(world);
    // Time counts as jumped when it runs backwards or skips far: after tick 1000, tick 1200 still
    // fades, while 1201 or 999 changes at once.
    jumped = fresh || world.ticks < 12 || world.ticks < lastTick_ || world.ticks > lastTick_ + 200;
    lastTick_ = world.ticks;
    field_.update(shroud_, sources_, pendingSeconds, animate, jumped);
    pendingSeconds = 0;
    dump(field_);

    const int pitch = field_.texWidth * 4;
    // A new texture has no defined contents, so it needs the whole picture; later syncs send only
    // the changed rectangles.
    if (fresh) {
        uploadTextureLogged(texture.get(), field_.pixels.data(), field_.texWidth, field_.texHeight,
                            "soft shroud");
        return;
    }
    for (const ShroudField::Rect& dirty : field_.dirtyRects) {
        const SDL_Rect rect{dirty.x0, dirty.y0, dirty.x1 - dirty.x0, dirty.y1 - dirty.y0};
        // The pitch is that of the full picture, since the rectangle's rows lie inside it.
        SDL_UpdateTexture(texture.get(), &rect, &field_.pixels[dirty.y0 * field_.texWidth + dirty.x0], pitch);
    }
}

// The viewer's buildings, and the units of the viewer and all allies, light the ground around them.
void SoftShroud::collectSources(const game::World& world) {
    // Cleared before the switch is tested, so that no old lights stay behind.
    sources_.clear();
    if (!unitLight_) return;
    constexpr std::uint32_t kNoLight = game::unit::OffMap | game::unit::Hidden;
    const int viewer = (world.viewSide >= 0 ? world.viewSide : world.localSide) & 7;
    for (const game::Side& side : world.sides) {
        if (world.alliance[side.index][viewer] != 0) continue;
        const auto id = [&](std::uint32_t slot) {
            return static_cast<std::uint32_t>(game::kPoolLimit * side.index) + slot;
        };
        for (const game::Unit& unit : liveUnits(side)) {
            if ((unit.flags & kNoLight) || world.templates().unit(unit.type).sight == 0) continue;
            // Positions are 16.16 fixed point: 2097152 becomes pixel 32. A unit is a rectangle
            // without size, a building one with its pixel size.
            const float x = static_cast<float>(unit.x) / 65536, y = static_cast<float>(unit.y) / 65536;
            sources_.push_back({id(unit.slot), x, y, x, y});
        }
        if (side.index != viewer) continue;
        for (const game::Building& building : liveBuildings(side)) {
            const formats::BuildingTemplate& traits = world.templates().building(building.type);
            const auto x = static_cast<float>(building.cellX * 32),
                       y = static_cast<float>(building.cellY * 32);
            sources_.push_back({id(building.slot), x, y, x + traits.pixelWidth, y + traits.pixelHeight});
        }
    }
}

bool SoftShroud::draw(const game::World& world, const Camera& camera, int w, int h, ShroudHaze2D* haze,
                      const HazeLook* look) {
    sync(world);
    if (!texture) return false;
    const float scale = 32 * camera.zoom;
    const SDL_FRect map{-std::round(camera.x * camera.zoom), -std::round(camera.y * camera.zoom),
                        std::round(static_cast<float>(width_) * scale),
                        std::round(static_cast<float>(height_) * scale)};
    // The plain texture is the fallback for a haze that reports it drew nothing.
    if (haze && look &&
        haze->draw(texture.get(), map, {0, 0, static_cast<float>(w), static_cast<float>(h)}, *look))
        return true;
    SDL_RenderTexture(renderer_, texture.get(), nullptr, &map);
    return false;
}

bool SoftShroud::anyDark(float x0, float y0, float x1, float y1) const {
    if (!texture) return true;
    const auto texel = [](float v) { return static_cast<int>(std::floor(v / ShroudField::kTexel)); };
    // One texel more on each side, because linear filtering lets neighbours bleed into the
    // rectangle.
    for (int y = std::max(texel(y0) - 1, 0); y <= std::min(texel(y1) + 1, field_.texHeight - 1); ++y)
        for (int x = std::max(texel(x0) - 1, 0); x <= std::min(texel(x1) + 1, field_.texWidth - 1); ++x)
            if (field_.pixels[y * field_.texWidth + x] >> 24) return true;
    return false;
}

float SoftShroud::darknessAt(float x, float y) const {
    return texture ? field_.darknessAt(x, y) : 1;
}

float SoftShroud::flyerFadeBeyond(float x, float y, float mapWidth, float mapHeight) const {
    // Distance outside the map, 0 within it: 30 pixels left of it and 40 below gives 50.
    const float beyond = std::hypot(std::max({x - mapWidth, -x, 0.0f}), std::max({y - mapHeight, -y, 0.0f}));
    const float dark = darknessAt(std::clamp(x, 0.0f, mapWidth), std::clamp(y, 0.0f, mapHeight));
    if (beyond == 0) {
        // The share reaches 1 at darkness 0.65 and 0 at full darkness; the ends snap to exact
        // values.
        const float seen = smoothstep((1 - dark) / 0.35f);
        return seen > 0.996f ? 1 : seen < 0.004f ? 0 : seen;
    }
    // Distance starts to count 16 pixels outside and is complete at 224. Either distance or
    // darkness at the nearest map point can hide the flyer: 0.5 of both covers 0.75.
    const float away = smoothstep((beyond - 16) / 208);
    const float covered = 1 - (1 - away) * (1 - dark);
    return 1 - smoothstep((covered - 0.45f) * 2);
}

} // namespace vyr::render
