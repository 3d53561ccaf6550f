// Chooses a player's colour: by square, hue bar and sliders, or one of the presets. Whoever shows it says
// which colours may be taken.
#pragma once

#include "platform/ui/ui.h"
#include "render/drawing.h"

#include <cstdint>
#include <functional>
#include <string>

namespace vyr::platform {

class ColourPicker {
public:
    struct Verdict {
        std::string message;       // in English, why the colour may not be taken; empty: it may
        std::uint32_t nearest = 0; // 0xRRGGBB that may; 0: none
    };
    enum class Result { Choosing, Apply, Cancel };

    void open(std::uint32_t rgb, int presetIndex); // -1: a custom colour
    // Lays itself out in units that `place` turns into pixels.
    Result draw(Ui& ui, const std::function<SDL_FRect(float x, float y, float w, float h)>& place,
                const std::function<Verdict(std::uint32_t rgb, int preset)>& judge);
    std::uint32_t rgb() const;

    int preset = -1;

private:
    enum class Drag { None, Square, Bar };
    void drawSquare(Ui& ui, const SDL_FRect& square, const SDL_FRect& bar);
    void fillTextures(SDL_Renderer* renderer);
    void drawShades(Ui& ui, const SDL_FRect& swatch, const SDL_FRect& shades);
    void drawPresets(Ui& ui, const std::function<SDL_FRect(float, float, float, float)>& place);

    float hue_ = 220, saturation_ = 0.7f, brightness_ = 0.8f;
    Drag drag_ = Drag::None;
    render::TexturePtr square_, bar_;
    float squareHue_ = -1; // that the square was filled for
};

} // namespace vyr::platform
