// The sandstorm for renderers without shaders of our own: first how much dust lies where, as the alpha of a
// picture as large as the view, then its colours, from layers of noise that move with the wind.
#pragma once

#include "render/battlefield/shroud_haze.h"

#include <span>

namespace vyr::render {

class ShroudHaze2D::Layers {
public:
    explicit Layers(SDL_Renderer* renderer);

    bool draw(SDL_Texture* mask, const SDL_FRect& map, const SDL_FRect& view, const HazeLook& look);

private:
    // The same noise at 512, 256, 128 and 64 pixels.
    using Mips = std::array<TexturePtr, 4>;
    // One noise texture over the ground: repeats every so many world pixels along an axis and across it.
    struct Layer {
        SDL_Texture* texture;
        float alongX, alongY;
        float period, periodAcross;
        float drift = 0;
        float offsetU = 0, offsetV = 0;
    };

    bool makeTextures();
    TexturePtr makeTexture(std::span<const std::uint8_t> rgba, int size) const;
    bool makeMips(Mips& mips, std::vector<std::uint8_t> rgba) const;
    static SDL_Texture* level(const Mips& mips, float period, const HazeLook& look);
    void lightRelief(const HazeLook& look);
    bool makeTargets(int w, int h);

    void lay(const Layer& layer, SDL_BlendMode blend, SDL_FColor colour) const;
    void fillOutside(const SDL_FRect& copy, float alpha, SDL_BlendMode blend) const;
    void drawMask(float downwind, float alpha, SDL_BlendMode blend) const;
    void drawPuffs() const;
    void drawCoverage();
    void drawPattern();

    SDL_Renderer* renderer_;
    bool software_;
    std::optional<bool> usable_;
    TexturePtr reliefLit_, reliefShade_, fineRelief_, softMask_, streaks_, glow_, billows_, puff_;
    Mips grain_, specks_, wisps_;
    std::vector<float> height_, slopeX_, slopeY_; // of the relief
    std::vector<std::uint8_t> halfCloud_;
    int litFor_ = -1'000'000;
    TexturePtr haze_, scratch_;
    int targetW_ = 0, targetH_ = 0;

    // Of the frame being drawn.
    SDL_Texture* mask_ = nullptr;
    const HazeLook* look_ = nullptr;
    SDL_FRect map_{}, work_{};
    float scale_ = 1; // screen pixels per world pixel
};

} // namespace vyr::render
