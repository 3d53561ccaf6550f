// Textures for the older game's panels, made from its interface art and its sprites.
#include "formats/data/fonts.h"
#include "formats/data/r16_file.h"
#include "formats/data/string_table.h"
#include "render/hud/classic_sidebar.h"
#include "render/text/fonts.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace vyr::render {

namespace {

constexpr int kArtWidth = 640, kArtHeight = 400, kAtlasWidth = 512;

struct ButtonPlace {
    int x, y;
};
// Upper left corners in the 640 by 400 art, indexed by the button numbers that buttonPress()
// switches on. Entries 9 and 12 share a place, as do 10 and 13; updateButtons() shows them on
// different pages, so they do not meet. The constructor reads one entry for each element of
// buttons_.
constexpr ButtonPlace kButtons[] = {{502, 374}, {531, 373}, {566, 374}, {595, 373}, {493, 138},
                                    {518, 138}, {549, 141}, {573, 138}, {599, 138}, {499, 167},
                                    {563, 167}, {0, 0},     {499, 167}, {563, 167}, {501, 374}};

// Halves the mean of the channels in five bits and lifts it by 3, so black becomes 24 and white
// 148: (31 + 31 + 31) / 6 + 3 = 18, then 18 * 8 + 18 / 4 = 148. Colours that are not fully opaque
// pass unchanged, which keeps shadows and transparent pixels as they are.
Colour toGrey(Colour colour) {
    if (alphaOf(colour) != 255) return colour;
    const int five = (redOf(colour) / 8 + greenOf(colour) / 8 + blueOf(colour) / 8) / 6 + 3,
              g = five * 8 + five / 4;
    return rgba(g, g, g);
}

} // namespace

// The size of uiFrames_ is read from the member assets_, since the parameter has been moved from
// by then; assets_ must therefore be initialised first. The pictures themselves are made later, by
// uiFrame().
ClassicSidebar::ClassicSidebar(SDL_Renderer* renderer, Assets assets)
    : renderer_(renderer), assets_(std::move(assets)), uiFrames_(assets_.uiArt->frames.size()) {
    const std::vector<std::uint8_t>& raw = assets_.backdrop;
    constexpr std::size_t kPixels = std::size_t{kArtWidth} * kArtHeight;
    // Two bytes a pixel, low byte first: 0x02, 0x0C gives 0x0C02. With fewer than 512000 bytes
    // nothing is read and backdrop_ stays empty, which buildFrame() takes as having no frame to
    // draw.
    for (std::size_t i = 0; raw.size() >= 2 * kPixels && i < kPixels; ++i)
        backdrop_.push_back(
            formats::rgb555ToRgba(static_cast<std::uint16_t>(raw[2 * i] | raw[2 * i + 1] << 8)));
    buildFont();
    for (std::size_t i = 0; i < buttons_.size(); ++i)
        buttons_[i] = {kButtons[i].x, kButtons[i].y, Button::Hidden};
}

// An empty span leaves the texture's contents unset, for callers that fill it themselves as
// workIcon() does. If SDL cannot make the texture, the picture comes back empty, so users test its
// texture.
ClassicSidebar::Picture ClassicSidebar::makePicture(std::span<const std::uint32_t> pixels, int w, int h,
                                                    bool streaming) const {
    TexturePtr texture(SDL_CreateTexture(renderer_, SDL_PIXELFORMAT_ABGR8888,
                                         streaming ? SDL_TEXTUREACCESS_STREAMING : SDL_TEXTUREACCESS_STATIC,
                                         w, h));
    if (!texture) return {};
    SDL_SetTextureBlendMode(texture.get(), SDL_BLENDMODE_BLEND);
    SDL_SetTextureScaleMode(texture.get(), SDL_SCALEMODE_NEAREST);
    if (!pixels.empty()) uploadTexture(texture.get(), pixels.data(), w, h);
    return {std::move(texture), w, h};
}

// Decodes a frame on its first use and keeps it. A number out of range gives a shared empty
// picture, and callers pass -1 to get just that.
const ClassicSidebar::Picture& ClassicSidebar::uiFrame(int i) {
    static const Picture kNone;
    if (i < 0 || i >= static_cast<int>(uiFrames_.size())) return kNone;
    Picture& picture = uiFrames_[static_cast<std::size_t>(i)];
    const formats::R16Frame& frame = assets_.uiArt->frames[static_cast<std::size_t>(i)];
    if (!picture.texture && frame.type != 0 && frame.width > 0 && frame.height > 0)
        picture = makePicture(formats::decodeFrame(*assets_.uiArt, frame, i < 51 && frame.bits == 8),
                              frame.width, frame.height);
    return picture;
}

// --- Icons -------------------------------------------------------------------------------------------------

std::vector<Colour> ClassicSidebar::iconPixels(int number, int house, bool grey) const {
    // An empty result means there is no such icon: the number is out of range, or the frame has no
    // type or no area. Otherwise there are exactly width * height pixels in the 8-bit case, which
    // the callers index by row.
    const formats::R16File& file = *assets_.sprites;
    if (number < 0 || number >= static_cast<int>(file.frames.size())) return {};
    const formats::R16Frame& frame = file.frames[static_cast<std::size_t>(number)];
    const std::size_t count = static_cast<std::size_t>(std::max(frame.width, 0)) * std::max(frame.height, 0);
    if (frame.type == 0 || count == 0) return {};
    std::vector<Colour> pixels;
    if (frame.bits == 16) {
        pixels = formats::decodeFrame(file, frame, true);
    } else {
        const bool coloured = frame.palette >= 0 && frame.palette < static_cast<int>(file.palettes.size());
        for (std::size_t i = 0; i < count && i < frame.pixels.size(); ++i) {
            const std::uint8_t v = frame.pixels[i];
            // The order matters: 0 is transparent and 1 a half transparent black before any colour
            // table is asked. Values from 240 up take the house's own colours, so 243 reads its
            // entry 3, but only for houses 0 to 15; otherwise they fall through to the frame's
            // palette, or to plain grey without one.
            pixels.push_back(v == 0   ? 0
                             : v == 1 ? 0x80000000
                             : v >= 240 && house >= 0 && house < 16
                                 ? (*assets_.houseColours)[static_cast<std::size_t>(house)][v - 240u]
                             : coloured ? file.palettes[static_cast<std::size_t>(frame.palette)][v]
                                        : rgba(v, v, v));
        }
        // Short pixel data is filled up with transparent pixels, so that the upload does not read
        // past the end.
        pixels.resize(count);
    }
    if (grey) std::ranges::transform(pixels, pixels.begin(), toGrey);
    return pixels;
}

const ClassicSidebar::Picture& ClassicSidebar::icon(int frame, int house, bool grey) {
    const auto [found, isNew] = icons_.try_emplace({frame, house, grey});
    // A failure is remembered too: the empty picture stays under its key and is not tried again.
    if (isNew) {
        if (const std::vector<Colour> pixels = iconPixels(frame, house, grey); !pixels.empty()) {
            const formats::R16Frame& from = assets_.sprites->frames[static_cast<std::size_t>(frame)];
            found->second = makePicture(pixels, from.width, from.height);
        }
    }
    return found->second;
}

// Clockwise from the top, what is done is in colour and the rest grey.
const ClassicSidebar::Picture& ClassicSidebar::workIcon(int slot, int frame, int house, int progress) {
    // Each slot keeps one texture and redraws it only when the frame, house or whole degree
    // changes. Progress counts 64 to a degree, so 5760 is 90 degrees and colours the upper right
    // quarter, and 23040 is the full circle.
    WorkIcon& work = workIcons_[static_cast<std::size_t>(std::clamp(slot, 0, 11))];
    const int angle = progress / 64;
    if (work.picture.texture && work.frame == frame && work.house == house && work.angle == angle)
        return work.picture;
    const std::vector<Colour> colour = iconPixels(frame, house, false);
    // Past this point the frame number is known to be in range, which the lookup below relies on.
    if (colour.empty()) return uiFrame(-1);
    std::vector<Colour> pixels = iconPixels(frame, house, true);
    const formats::R16Frame& from = assets_.sprites->frames[static_cast<std::size_t>(frame)];
    const int w = from.width, h = from.height;
    for (int y = 0; y < h; ++y) {
        for (int x = 0; x < w; ++x) {
            // Measured from the pixel's centre, with dy pointing up. Passing dx first to atan2
            // puts zero at the top and makes the angle grow clockwise: straight right gives 90,
            // and straight left gives -90, which becomes 270.
            const float dx = static_cast<float>(x) + 0.5f - static_cast<float>(w / 2),
                        dy = static_cast<float>(h / 2) - (static_cast<float>(y) + 0.5f);
            float degrees = std::atan2(dx, dy) * 180 / std::numbers::pi_v<float>;
            if (degrees < 0) degrees += 360;
            const auto i = static_cast<std::size_t>(y * w + x);
            if (static_cast<float>(angle) > degrees) pixels[i] = colour[i];
        }
    }
    // The streaming texture is reused while the size stays the same, so progress costs an upload
    // and no new texture.
    if (!work.picture.texture || work.picture.w != w || work.picture.h != h)
        work.picture = makePicture({}, w, h, true);
    SDL_UpdateTexture(work.picture.texture.get(), nullptr, pixels.data(), w * 4);
    work.frame = frame;
    work.house = house;
    work.angle = angle;
    return work.picture;
}

// --- Text --------------------------------------------------------------------------------------------------

void ClassicSidebar::buildFont() {
    // Without a font both atlases stay empty, and drawText() then draws nothing.
    if (!assets_.font) return;
    int height = 0;
    glyphRects_ = placeGlyphs(*assets_.font, kAtlasWidth, height);
    // Two atlases with one layout, so glyphRects_ serves both: one in the font's own colours, one
    // for tinting.
    std::vector<Colour> coloured(static_cast<std::size_t>(kAtlasWidth) * height), mask(coloured.size());
    for (std::size_t g = 0; g < glyphRects_.size(); ++g) {
        const formats::Glyph& glyph = assets_.font->glyphs[g];
        const SDL_Rect& at = glyphRects_[g];
        for (std::size_t i = 0; i < glyph.pixels.size(); ++i) {
            const std::uint8_t v = glyph.pixels[i];
            const int px = at.x + static_cast<int>(i) % glyph.width,
                      py = at.y + static_cast<int>(i) / glyph.width;
            if (v == 0 || py >= height) continue;
            const auto to = static_cast<std::size_t>(py * kAtlasWidth + px);
            coloured[to] = assets_.fontColours[v & 15u];
            // A tint multiplies the texture: white takes on the tint, while the pixels of value 1
            // stay black under any colour.
            mask[to] = v == 1 ? 0xff000000 : 0xffffffff;
        }
    }
    glyphs_ = makePicture(coloured, kAtlasWidth, height);
    glyphMask_ = makePicture(mask, kAtlasWidth, height);
}

// With a null tint the text has the font's own colours. Bytes without a glyph only move on by the
// width of a space.
void ClassicSidebar::drawText(std::string_view text, int x, int y, const Colour* tint) const {
    const Picture& atlas = tint ? glyphMask_ : glyphs_;
    if (!assets_.font || !atlas.texture) return;
    if (tint) SDL_SetTextureColorMod(atlas.texture.get(), redOf(*tint), greenOf(*tint), blueOf(*tint));
    for (const char byte : text) {
        const formats::Glyph* glyph = assets_.font->glyphFor(static_cast<std::uint8_t>(byte));
        if (!glyph) {
            x += assets_.font->spaceWidth;
            continue;
        }
        SDL_FRect from{};
        // The glyph's position in the font's array is also its index in glyphRects_, since
        // buildFont() keeps the same order.
        SDL_RectToFRect(&glyphRects_[static_cast<std::size_t>(glyph - assets_.font->glyphs.data())], &from);
        const SDL_FRect to{static_cast<float>(x), static_cast<float>(y), from.w, from.h};
        if (from.w > 0 && from.h > 0) SDL_RenderTexture(renderer_, atlas.texture.get(), &from, &to);
        x += glyph->width + assets_.font->spacing;
    }
    // The colour belongs to the texture and would otherwise stay on it after this call.
    if (tint) SDL_SetTextureColorMod(atlas.texture.get(), 255, 255, 255);
}

int ClassicSidebar::textWidth(std::string_view text) const {
    return assets_.font ? assets_.font->textWidth(text) : 0;
}
int ClassicSidebar::lineHeight() const {
    return assets_.font ? assets_.font->lineHeight : 12;
}

// An unknown key, or no table at all, gives the key itself, so something readable still appears.
std::string ClassicSidebar::lookUp(std::string_view key) const {
    const std::string* text = assets_.strings ? assets_.strings->findNoCase(std::string(key)) : nullptr;
    return text ? *text : std::string(key);
}

// --- The frame around everything ---------------------------------------------------------------------------

void ClassicSidebar::layout(int w, int h) {
    // The layout never goes below the size of the art, so moreWidth_ and moreHeight_ are not
    // negative. The panels hang on the right edge, and moreWidth_ is what shifts art positions
    // there.
    w = std::max(w, kArtWidth);
    h = std::max(h, kArtHeight);
    const bool changed = w != width_ || h != height_ || !frame_.texture;
    width_ = w;
    height_ = h;
    moreWidth_ = w - kArtWidth;
    moreHeight_ = h - kArtHeight;
    rows_ = (h - 212) / kRowHeight;
    if (changed) buildFrame();
}

// The backdrop stretched to a larger picture: the top bar's middle repeats to the left, the ground behind the
// strips downwards.
void ClassicSidebar::buildFrame() {
    frame_ = {};
    if (backdrop_.empty()) return;
    const auto art = [&](int x, int y) { return backdrop_[static_cast<std::size_t>(y * kArtWidth + x)]; };
    const int w = width_, h = height_;
    std::vector<Colour> pixels(static_cast<std::size_t>(w) * static_cast<std::size_t>(h), 0xff000000);
    const auto at = [&](int x, int y) -> Colour& { return pixels[static_cast<std::size_t>(y * w + x)]; };
    for (int y = 0; y < std::min(h, kArtHeight); ++y)
        for (int x = 0; x < kArtWidth; ++x) at(moreWidth_ + x, y) = art(x, y);
    if (w != kArtWidth || h != kArtHeight) {
        constexpr int kBarFrom = 71, kBarPeriod = 305, kStripFrom = 183, kStripPeriod = 159, kFoot = 29;
        const Colour slot = formats::rgb555ToRgba(0x0C02);
        for (int y = 0; y < kTopBar; ++y)
            for (int x = 0; x < moreWidth_ + kBarFrom; ++x) {
                // The remainder is negative left of the bar's start, so the period is added before
                // taking it again. With 160 extra columns the start is at 231: x = 230 has phase
                // -1, which becomes 304 and reads art column 375, the last of the repeated
                // stretch.
                const int phase = (x - kBarFrom - moreWidth_) % kBarPeriod;
                at(x, y) = art(kBarFrom + (phase + kBarPeriod) % kBarPeriod, y);
            }
        // Clears the art that the first copy put left of the column.
        for (int y = kTopBar; y < h; ++y)
            for (int x = 0; x < w - kColumn; ++x) at(x, y) = 0xff000000;
        // Rows 183 to 341 of the art repeat downwards: y = 342 reads row 183 again. The two bands
        // of 60 columns get one flat colour instead.
        for (int y = kStripFrom; y < h; ++y)
            for (int k = 0; k < kColumn; ++k)
                at(w - kColumn + k, y) = (k >= 21 && k <= 80) || (k >= 83 && k <= 142)
                                             ? slot
                                             : art(480 + k, kStripFrom + (y - kStripFrom) % kStripPeriod);
        // The art's last 29 rows go to the bottom edge, after the repeated ground because they
        // cover it.
        for (int y = 0; y < kFoot; ++y)
            for (int k = 0; k < kColumn; ++k) at(w - kColumn + k, h - kFoot + y) = art(480 + k, 371 + y);
    }
    frame_ = makePicture(pixels, w, h);
}

} // namespace vyr::render
