// From a frame of the sprite file to pixels: house colours, shadows, grey, enlarging and mip levels.

#include "render/sprites/art_pack.h"
#include "render/sprites/pictures.h"
#include "render/sprites/sprite_cache.h"

#include <utility>

namespace vyr::render {

static constexpr Colour kShadow = 0xff808080; // halves the ground
static constexpr int kFirstHouseIndex = 240;

namespace {
struct Layers {
    std::vector<Colour> colour, shadow;
};
} // namespace

// Splits a frame into a colour and a shadow layer. In 8-bit frames index 0 is transparent, index 1
// is shadow, and indices from 240 take the house's shades: index 243 for house 2 is houses[2][3].
// Without a valid house these come from the palette like the rest, and without a palette the index
// itself serves as grey.
static Layers layersOf(const formats::R16File& file, const formats::R16Frame& frame,
                       const HouseColours& houses, std::int32_t house) {
    if (frame.bits != 8) return {formats::decodeFrame(file, frame, true), {}};

    const auto* palette =
        frame.palette >= 0 ? &file.palettes[static_cast<std::size_t>(frame.palette)] : nullptr;
    Layers layers{std::vector<Colour>(frame.pixels.size()), {}};
    for (std::size_t i = 0; i < frame.pixels.size(); ++i) {
        const std::uint8_t index = frame.pixels[i];
        if (index == 0) continue;
        if (index == 1) {
            // Created with the first shadow pixel and white elsewhere, so that it multiplies by
            // one. An empty layer thus means that the frame has no shadow, and no texture is made
            // for it.
            if (layers.shadow.empty()) layers.shadow.assign(frame.pixels.size(), 0xffffffff);
            layers.shadow[i] = kShadow;
        } else if (index >= kFirstHouseIndex && house >= 0 && house < 16) {
            layers.colour[i] = houses[static_cast<std::size_t>(house)][index - std::size_t{kFirstHouseIndex}];
        } else {
            layers.colour[i] = palette ? (*palette)[index] : rgba(index, index, index);
        }
    }
    return layers;
}

// What cannot be had now is shown in dark, low-contrast grey.
static Colour greyOf(Colour colour) {
    if (alphaOf(colour) == 0) return colour;
    // Black gives 3 and so grey 24; white gives 31*3/6 + 3 = 18 and so 148. All results lie
    // between these two, and alpha is kept.
    const int value = (redOf(colour) / 8 + greenOf(colour) / 8 + blueOf(colour) / 8) / 6 + 3;
    const int grey = value * 8 + value / 4;
    return rgba(grey, grey, grey, alphaOf(colour));
}

SpriteCache::Prepared SpriteCache::prepare(std::int32_t frame, std::int32_t house, bool grey) const {
    static const formats::R16Frame kNoFrame{};
    // A negative number becomes a huge one here and falls under the same bounds check.
    const auto index = static_cast<std::size_t>(frame);
    const formats::R16Frame& source = index < file.frames.size() ? file.frames[index] : kNoFrame;

    Prepared result;
    if (pack && pack->hasFrame(frame)) {
        if (prepareFromPack(result, source, frame, house, grey)) {
            result.ok = true;
            return result;
        }
        // The attempt with the pack may have filled in some fields, so the plain picture starts
        // from an empty result.
        result = {};
    }
    if (source.type == 0 || source.width == 0 || source.height == 0) return result;

    result.width = source.width;
    result.height = source.height;
    result.drawW = static_cast<float>(source.width);
    result.drawH = static_cast<float>(source.height);
    auto [colour, shadow] = layersOf(file, source, houseColours, house);
    if (grey) {
        // Done before enlarging, while there is only a sixteenth of the pixels. The shadow layer
        // stays as it is.
        for (Colour& pixel : colour) pixel = greyOf(pixel);
    }
    int scale = 1;
    if (hq) {
        scale = 4;
        colour = scale4x(colour, source.width, source.height);
        if (!shadow.empty()) shadow = scale4x(shadow, source.width, source.height);
    }
    mips(result, std::move(colour), std::move(shadow), {}, source.width * scale, source.height * scale,
         static_cast<float>(scale), hq);
    result.ok = true;
    return result;
}

// Adds the picture and then its halves, largest first, as Sprite::level expects. A 64x48 frame
// enlarged four times gives 256x192 at scale 4, 128x96 at 2 and 64x48 at 1. Without linear
// filtering there is just the one level.
void SpriteCache::mips(Prepared& prepared, std::vector<Colour> colour, std::vector<Colour> shadow,
                       std::vector<Colour> glow, int width, int height, float scale, bool linear) {
    prepared.linear = linear;
    while (true) {
        prepared.levels.push_back(
            {width, height, scale, std::move(colour), std::move(shadow), std::move(glow)});
        if (!linear || width < 4 || height < 4 || scale <= 1.01f) return;
        // The layers were moved into the level, so the halves are read from there. The reference
        // holds only until the next push_back; width and height are overwritten meanwhile, which
        // is why the old size comes from here too.
        const Prepared::Lvl& last = prepared.levels.back();
        const auto half = [&](const std::vector<Colour>& layer) {
            return layer.empty() ? std::vector<Colour>()
                                 : downsample2(layer, last.width, last.height, width, height);
        };
        colour = half(last.colour);
        shadow = half(last.shadow);
        glow = half(last.glow);
        scale /= 2;
    }
}

} // namespace vyr::render
