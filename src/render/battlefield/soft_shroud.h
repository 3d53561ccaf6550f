// The shroud of the enhanced looks: soft edges that fade in and out, as one texture over the whole map.
#pragma once

#include "render/battlefield/camera.h"
#include "render/battlefield/haze_look.h"
#include "render/battlefield/shroud_field.h"
#include "render/drawing.h"

#include <SDL3/SDL_render.h>

#include <cstddef>
#include <cstdint>
#include <vector>

namespace vyr::game {
class World;
} // namespace vyr::game

namespace vyr::render {

class ShroudHaze2D;

class SoftShroud {
public:
    explicit SoftShroud(SDL_Renderer* renderer);

    void forgetWorld();
    // Brings the texture up to date with the world.
    void sync(const game::World& world);
    // Syncs and draws; with `haze` and `look` as a sandstorm. Returns whether the storm was drawn.
    bool draw(const game::World& world, const Camera& camera, int w, int h, ShroudHaze2D* haze,
              const HazeLook* look);

    // Is anything in the rectangle (world pixels) dark at all?
    bool anyDark(float x0, float y0, float x1, float y1) const;
    float darknessAt(float x, float y) const;
    // How visible a flyer is, fading out under the shroud and beyond the map; map size in world pixels.
    float flyerFadeBeyond(float x, float y, float mapWidth, float mapHeight) const;

    int textureWidth() const { return field_.texWidth; }
    int textureHeight() const { return field_.texHeight; }

    TexturePtr texture;
    bool jumped = false;      // the last sync changed it at once
    bool animate = false;     // reveals fade in; set before each sync
    float pendingSeconds = 0; // frame time since the last sync, added by the owner

private:
    bool prepare(const game::World& world);
    void collectSources(const game::World& world);

    SDL_Renderer* renderer_;
    const game::World* world_ = nullptr; // only compared
    int width_ = 0, height_ = 0;         // cells
    ShroudField field_;
    std::vector<std::uint8_t> shroud_;
    std::vector<ShroudField::Source> sources_;
    bool unitLight_ = true;
    std::uint32_t lastTick_ = 0;
};

} // namespace vyr::render
