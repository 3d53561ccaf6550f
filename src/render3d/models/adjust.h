// What a model pack's models.ini says about each of its models: how it stands, how it fits its building's
// ground, and where smoke, lamps and muzzles are. Lengths are in the units of the model's own file.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

namespace vyr::render3d {

// Whether the graphics card samples block-compressed textures.
struct TexCaps {
    bool blockCompression = false;
};

struct GltfAdjust {
    enum class Fit : std::uint8_t { Default, Centre, Off };
    enum class Glow : std::uint8_t { None, Blink, Pulse };

    struct Anchor {
        std::string name{}; // lower case
        float x = 0, y = 0, z = 0;
        float size = 1;
        bool turret = false; // turns with it
    };

    float scale = 1;
    float yaw = 0; // degrees
    float y = 0;
    Fit fit = Fit::Default;
    float x = 0, z = 0;
    bool shrink = true; // a model too large for its ground may be made smaller
    std::vector<Anchor> anchors{};
    Glow glow = Glow::None;

    // Set by the program that reads the model.
    bool skipTextures = false;
    bool prepareTextures = false;
    TexCaps textureCaps{};
};

using AdjustMap = std::map<std::string, GltfAdjust, std::less<>>; // by section

// A missing file has no sections.
AdjustMap readAdjust(const std::string& path);

} // namespace vyr::render3d
