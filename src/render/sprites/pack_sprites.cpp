// From an art pack's pictures to a sprite: house colours painted on, shadows and glow, and where the picture
// stands on the ground.
#include "render/sprites/art_pack.h"
#include "render/sprites/pictures.h"
#include "render/sprites/sprite_cache.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

namespace vyr::render {

namespace {

constexpr int kSolid = 128; // alpha from which a pixel belongs to the object

// The weights add up to 256, so the shift brings the result back to 0 to 255: white gives 255.
int luminance(Colour colour) {
    return (77 * redOf(colour) + 150 * greenOf(colour) + 29 * blueOf(colour)) >> 8;
}

// A house's colours from dark to light, into which the brightness of a picture is translated.
class HouseRamp {
public:
    // The colours must be in order of brightness, since painted walks up light_ until it passes
    // the wanted value.
    explicit HouseRamp(std::array<Colour, 16> colours) : colours_(colours) {
        std::ranges::stable_sort(colours_, {}, luminance);
        for (std::size_t i = 0; i < 16; ++i) light_[i] = static_cast<float>(luminance(colours_[i]));
    }

    Colour painted(Colour pixel, int weight) const { // 255: the house's colour alone
        // Stretches the pixel's brightness over the range of the ramp: with lights from 20 to 220,
        // a pixel of 51 wants 51 / 255 * 200 + 20 = 60.
        const float wanted =
            static_cast<float>(luminance(pixel)) / 255 * (light_[15] - light_[0]) + light_[0];
        // Stops at 14 at the latest, so that i + 1 is still one of the 16 colours.
        std::size_t i = 0;
        while (i < 14 && wanted > light_[i + 1]) ++i;
        // Neighbours may be equally bright, which would divide by zero; steps below 2 count as 1,
        // and the clamp keeps the part between the two colours.
        const float step = light_[i + 1] - light_[i];
        const float part = std::clamp((wanted - light_[i]) / (step < 2 ? 1 : step), 0.0f, 1.0f);
        const auto mix = [&](std::uint8_t (*channel)(Colour)) {
            const int dark = channel(colours_[i]), light = channel(colours_[i + 1]);
            const auto target =
                std::lround(static_cast<float>(light - dark) * part + static_cast<float>(dark));
            return (channel(pixel) * (255 - weight) + static_cast<int>(target) * weight) / 255;
        };
        return rgba(mix(redOf), mix(greenOf), mix(blueOf), alphaOf(pixel));
    }

private:
    std::array<Colour, 16> colours_;
    std::array<float, 16> light_{};
};

// A layer says how much of a pixel it means by its red. It may have another size than the picture.
class Mask {
public:
    // Keeps a reference, so the layer must outlive the mask. A missing layer is allowed here, but
    // weightAt may be called only if exists() is true, as it reads a pixel in any case.
    Mask(const ArtImage& layer, int width, int height) : layer_(layer), width_(width), height_(height) {}

    bool exists() const { return layer_.width >= 1 && layer_.height >= 1; }
    int weightAt(int x, int y) const {
        // Takes the nearest layer pixel: in a picture 200 wide with a layer 100 wide, x = 150
        // reads column 75.
        const int column = std::min(x * layer_.width / width_, layer_.width - 1);
        const int row = std::min(y * layer_.height / height_, layer_.height - 1);
        const Colour pixel = layer_.pixels[static_cast<std::size_t>(row) * layer_.width + column];
        // The layer's alpha scales the red, so a transparent pixel weighs nothing whatever its
        // colour.
        return alphaOf(pixel) * redOf(pixel) / 255;
    }

private:
    const ArtImage& layer_;
    int width_, height_;
};

// The same places in the older game's picture, whose palette indices tell what is what.
class Reference {
public:
    Reference(const formats::R16Frame& frame, float scale) : frame_(frame), scale_(scale) {}

    int indexAt(int x, int y) const {
        // Pack pixels are divided by the scale: at scale 4, x = 10 falls into column 2. A picture
        // slightly larger than the scaled frame reads the frame's last column or row.
        const int column = std::min(static_cast<int>(static_cast<float>(x) / scale_), frame_.width - 1);
        const int row = std::min(static_cast<int>(static_cast<float>(y) / scale_), frame_.height - 1);
        return frame_.pixels[static_cast<std::size_t>(row) * frame_.width + column];
    }

private:
    const formats::R16Frame& frame_;
    float scale_;
};

struct Box { // of the solid pixels; right and bottom belong to it
    int left = 0, top = 0, right = -1, bottom = -1;
    bool empty() const { return right < left; }
};

Box solidBox(const ArtImage& image) {
    // Starts inside out, with the left edge beyond the right one, so a picture without a solid
    // pixel comes back as empty.
    Box box{image.width, image.height, -1, -1};
    for (int y = 0; y < image.height; ++y)
        for (int x = 0; x < image.width; ++x) {
            if (alphaOf(image.pixels[static_cast<std::size_t>(y) * image.width + x]) < kSolid) continue;
            box = {std::min(box.left, x), std::min(box.top, y), std::max(box.right, x), y};
        }
    return box;
}

// How far down the object reaches, from its left to its right. Single deep pixels do not count.
std::array<float, 25> groundLine(const ArtImage& image, const Box& box, float scale) {
    // Holds the lowest solid row of each column, found by going up from the bottom of the box; -1
    // marks a column without one.
    std::vector<int> lowest(static_cast<std::size_t>(image.width), -1);
    for (int x = box.left; x <= box.right; ++x)
        for (int y = box.bottom; y >= box.top && lowest[static_cast<std::size_t>(x)] < 0; --y)
            if (alphaOf(image.pixels[static_cast<std::size_t>(y) * image.width + x]) >= kSolid)
                lowest[static_cast<std::size_t>(x)] = y;

    std::array<float, 25> line{};
    std::vector<int> rows;
    for (int k = 0; k < 25; ++k) {
        rows.clear();
        // The 25 points lie a 24th of the width apart, and each looks one 24th to both sides: in a
        // picture 240 wide, point 5 covers columns 40 to 60. At the ends the range is cut to the
        // picture.
        const int first = std::max(0, (k - 1) * image.width / 24);
        const int last = std::min((k + 1) * image.width / 24, image.width - 1);
        for (int x = first; x <= last; ++x)
            if (lowest[static_cast<std::size_t>(x)] >= 0) rows.push_back(lowest[static_cast<std::size_t>(x)]);
        // A point with no solid column near it takes the bottom of the whole object.
        int row = box.bottom;
        if (!rows.empty()) {
            // Rows count downwards, so the value three tenths up the sorted list lies above the
            // deepest ones: of 20 rows the seventh smallest is taken. A few columns that reach
            // further down thus have no effect.
            const auto middle = rows.begin() + std::ssize(rows) * 3 / 10;
            std::ranges::nth_element(rows, middle);
            row = *middle;
        }
        // One is added to reach the lower edge of the row; the division turns pack pixels into
        // those of the older picture.
        line[static_cast<std::size_t>(k)] = static_cast<float>(row + 1) / scale;
    }
    return line;
}

template<class Change> void forEachPixel(ArtImage& image, const Change& change) {
    Colour* pixel = image.pixels.data();
    for (int y = 0; y < image.height; ++y)
        for (int x = 0; x < image.width; ++x, ++pixel) change(*pixel, x, y);
}

} // namespace

// Loads the layers of one frame, paints the colour picture in place, derives the shadow and glow
// from it or its layers, and measures the object before the pixels are handed on. The order
// matters: the greying must follow the house colours, and the pixels are moved away in the last
// call.
bool SpriteCache::prepareFromPack(Prepared& prepared, const formats::R16Frame& r16Frame, std::int32_t frame,
                                  std::int32_t house, bool grey) const {
    const float scale = static_cast<float>(pack->scale);
    ArtImage colour, houseLayer, shadowLayer;
    // Nothing in prepared has been touched yet when this fails.
    if (!pack->loadFrame(frame, colour, houseLayer, shadowLayer)) return false;
    const int w = colour.width, h = colour.height;
    std::int32_t spotX = 0, spotY = 0;
    prepared.packHotspot = pack->hotspot(frame, spotX, spotY);
    const bool drawn = r16Frame.type != 0 && r16Frame.width != 0 && r16Frame.height != 0;
    // A picture with a place of its own need not fit the older one.
    const bool comparable = drawn && r16Frame.bits == 8 && !prepared.packHotspot;
    // Only stores the frame, so it may be made for an empty one; it is read only where comparable
    // is true.
    const Reference reference(r16Frame, scale);

    // A house layer in the pack wins over the older picture's indices. A house outside 0 to 15 has
    // no colours and leaves the picture as it is.
    if (const Mask mask(houseLayer, w, h);
        house >= 0 && house < 16 && (mask.exists() || (comparable && pack->deriveHouse))) {
        const HouseRamp ramp(houseColours[static_cast<std::size_t>(house)]);
        forEachPixel(colour, [&](Colour& pixel, int x, int y) {
            if (alphaOf(pixel) == 0) return;
            // From the older picture a pixel is either painted fully, from index 240 up, or not at
            // all; only a layer can give weights in between.
            const int weight = mask.exists() ? mask.weightAt(x, y) : reference.indexAt(x, y) >= 240 ? 255 : 0;
            if (weight > 0) pixel = ramp.painted(pixel, weight);
        });
    }

    std::vector<Colour> shadow;
    if (const Mask mask(shadowLayer, w, h); mask.exists() || (comparable && pack->deriveShadows)) {
        // White stands for no shadow, so pixels without weight need no work.
        ArtImage layer{w, h, std::vector<Colour>(colour.pixels.size(), 0xffffffff)};
        bool any = false;
        forEachPixel(layer, [&](Colour& pixel, int x, int y) {
            const int weight = mask.exists() ? mask.weightAt(x, y) : reference.indexAt(x, y) == 1 ? 255 : 0;
            if (weight == 0) return;
            // Full weight gives 128, half the brightness, and a weight of 128 gives 192.
            const int value = 255 - weight * 127 / 255;
            pixel = rgba(value, value, value);
            any = true;
        });
        // If no pixel has weight, the shadow stays empty instead of a whole layer of white.
        if (any) shadow = std::move(layer.pixels);
    }

    if (grey)
        for (Colour& pixel : colour.pixels)
            if (alphaOf(pixel) > 0) {
                // Halves the brightness and lifts it, so black becomes 24 and white 151. House
                // colours already painted on turn grey too.
                const int value = (luminance(pixel) >> 1) + 24;
                pixel = rgba(value, value, value, alphaOf(pixel));
            }

    prepared.fromPack = true;
    prepared.drawW = static_cast<float>(w) / scale;
    prepared.drawH = static_cast<float>(h) / scale;
    // A picture standing in for the older one reports that one's exact size, free of rounding;
    // otherwise the size follows from the pack's picture.
    const bool sameSize = drawn && !prepared.packHotspot;
    prepared.width = sameSize ? r16Frame.width : static_cast<std::int32_t>(prepared.drawW);
    prepared.height = sameSize ? r16Frame.height : static_cast<std::int32_t>(prepared.drawH);
    if (prepared.packHotspot) {
        const auto worldPixels = [&](int pixels) {
            return static_cast<std::int32_t>(std::lround(static_cast<float>(pixels) / scale));
        };
        // With a hotspot of its own, the picture gets a frame made from the pack's measures, in
        // pixels of the older game.
        prepared.ownFrame = true;
        prepared.frame.type = 1;
        // A picture of 1 pixel at scale 4 would round to 0, and a frame of width 0 counts as not
        // drawn.
        prepared.frame.width = std::max(1, worldPixels(w));
        prepared.frame.height = std::max(1, worldPixels(h));
        prepared.frame.x = worldPixels(spotX);
        prepared.frame.y = worldPixels(spotY);
        prepared.frame.bits = drawn ? r16Frame.bits : 8;
    }

    // Painting and greying keep the alpha, so the box is the same as that of the loaded picture.
    const Box box = solidBox(colour);
    // Without a solid pixel the edges fall back to those of the whole picture, and there is no
    // foot.
    prepared.top = box.empty() ? 0 : static_cast<float>(box.top) / scale;
    prepared.bottom = box.empty() ? prepared.drawH : static_cast<float>(box.bottom + 1) / scale;
    prepared.left = box.empty() ? 0 : static_cast<float>(box.left) / scale;
    prepared.right = box.empty() ? prepared.drawW : static_cast<float>(box.right + 1) / scale;
    prepared.hasFoot = prepared.packHotspot && !box.empty();
    if (prepared.hasFoot) prepared.foot = groundLine(colour, box, scale);

    ArtImage glow;
    // Looks at the colour bits alone: black means no glow, even where it is opaque.
    const auto shines = [](Colour pixel) { return (pixel & 0xffffff) != 0; };
    // The glow goes on with the same width and height as the colours, so one of another size is
    // dropped, as is one that is black throughout.
    if (!pack->loadGlow(frame, glow) || glow.width != w || glow.height != h ||
        std::ranges::none_of(glow.pixels, shines))
        glow.pixels.clear();
    for (Colour& pixel : glow.pixels) pixel = shines(pixel) ? withAlpha(pixel, 255) : 0;

    mips(prepared, std::move(colour.pixels), std::move(shadow), std::move(glow.pixels), w, h, scale, true);
    return true;
}

} // namespace vyr::render
