// Everything in the 3D view that is neither ground nor model is a textured quad: a card that faces the
// camera, or a decal that lies on the ground. This list is made anew for each frame.
#pragma once

#include "render3d/core/view3d.h"

#include <SDL3/SDL_gpu.h>
#include <SDL3/SDL_render.h>

#include <array>
#include <cstdint>
#include <optional>
#include <unordered_set>
#include <vector>

namespace vyr::render {
struct Sprite;
} // namespace vyr::render

namespace vyr::render3d {

struct Card {
    // Ways to blend, each with a pipeline of its own.
    enum class Pipe : std::uint8_t { Alpha, Additive, Subtractive, Multiply, Light, AlphaUnlit, Relief };
    static constexpr std::size_t kPipes = 7;

    SDL_GPUTexture* texture = nullptr;
    Pipe pipe = Pipe::Alpha;
    bool billboard = false;
    bool air = false;                          // of a flyer: lit from below, and seen beyond the map
    std::array<Vec3, 4> corner{};              // top left, top right, bottom left, bottom right
    Vec3 anchor;                               // all of a card is as far away as this
    std::array<Vec3, 4> spos{};                // whose sun shadow falls on the corner
    std::array<float, 4> groundX{}, groundZ{}; // whose shroud covers it
    std::array<float, 4> uv{0, 0, 1, 1};       // left, top, right, bottom
    std::array<float, 4> color{1, 1, 1, 1};
    float flash = 0; // grey that is added
    std::array<float, 4> cornerAlpha{1, 1, 1, 1};
    float depth = 0; // cards are sorted by it
};

using Tint = std::array<float, 4>;
inline constexpr Tint kWhite{1, 1, 1, 1};

class Cards {
public:
    explicit Cards(View3D& shown) : view(shown) {}

    void clear() { list.clear(); }
    // Notes that the frame reads it.
    SDL_GPUTexture* textureOf(SDL_Texture* texture);

    // A picture in the plane of the screen, in world pixels from the position: to the right and down.
    struct Shape {
        float x = 0, y = 0, width = 0, height = 0;
        float rotation = 0; // degrees
    };
    struct Look {
        Card::Pipe pipe = Card::Pipe::Alpha;
        Tint tint = kWhite;
        float flash = 0;
        float bias = 0; // nearer by so much
        std::array<float, 4> uv{0, 0, 1, 1};
    };
    // `ground` is the map point whose shroud covers the top left corner. False: it is not in view.
    bool push(SDL_GPUTexture* texture, Vec3 position, const Shape& shape, const Look& look, SDL_FPoint ground,
              bool probeGround = false);
    // A sprite that stands at a map point, (x, y) from it.
    bool billboard(const render::Sprite* sprite, float x, float z, float lift, const Look& look,
                   std::optional<SDL_FPoint> offset = {}, float rotation = 0,
                   std::optional<SDL_FPoint> ground = {});

    // Lies flat at this height, or on the ground below 0.
    void decal(SDL_GPUTexture* texture, const SDL_FRect& place, float height, const Look& look);
    void decal(const render::Sprite* sprite, bool shadow, float x, float z, float height, const Look& look);
    // On the ground, turned by the angle (radians); `fade`: hidden where the ground is steep.
    void groundQuad(SDL_GPUTexture* texture, SDL_FPoint centre, float halfWidth, float halfLength,
                    float angle, const Look& look, bool fade);
    bool offScreen(float screenX, float screenY, float margin) const;

    View3D& view;
    std::vector<Card> list;
    // Pictures drawn meanwhile grow about this map point.
    float scale = 1;
    SDL_FPoint pivot{0, 0};
    bool texturesAdded = false; // since it was last lowered

private:
    void pushGround(Card card, SDL_FPoint origin, SDL_FPoint a, SDL_FPoint b, float lift, bool fade);

    std::unordered_set<SDL_PropertiesID> seen_; // unlike an address never used again
};

} // namespace vyr::render3d
