// Stand-ins until the readers of the game's files exist.
#include "render/sprites/sprite_cache.h"
#include "render/sprites/tile_atlas.h"
#include "render/text/text.h"

#include <string>

struct stbtt_fontinfo {};

namespace vyr::formats {
struct R16Frame {};
} // namespace vyr::formats

namespace vyr::render {
TextRenderer::TextRenderer(SDL_Renderer* r, const formats::Font& f) : renderer_(r), font_(f) {}
TextRenderer::~TextRenderer() = default;
// Draws nothing but returns the same width as width(), so text placed after it still moves on.
float TextRenderer::draw(std::string_view t, float, float, Colour, float s, bool) {
    return width(t, s);
}
// Counts 8 units for each byte, not each letter: "abc" at size 1.5 is 36 wide, and a two-byte
// UTF-8 letter counts as two.
float TextRenderer::width(std::string_view t, float s) const {
    return static_cast<float>(t.size()) * 8 * s;
}
// UiSkin::textH multiplies this by the size when there is no regular face, so size 1.5 gives 12.
int TextRenderer::lineHeight() const {
    return 8;
}
TtfFont::TtfFont(SDL_Renderer* r, const unsigned char*, std::size_t) : renderer_(r) {}
TtfFont::~TtfFont() = default;
float TtfFont::draw(std::string_view, float, float, float, Colour) {
    return 0;
}
// With a width of 0 a caption always seems to fit, so UiSkin::button never shrinks it.
float TtfFont::width(std::string_view, float) {
    return 0;
}
// Ignores the wanted size. There must be at least one level, as back() on an empty list is
// undefined.
const Sprite::Level& Sprite::level(float) const {
    return levels.back();
}
// Defined ahead of the constructor and destructor, which may need the complete type.
struct SpriteCache::Async {};
SpriteCache::SpriteCache(SDL_Renderer* r, const formats::R16File& f, const HouseColours& h)
    : renderer_(r), file_(f), houseColours_(h) {}
SpriteCache::~SpriteCache() = default;
// UiSkin::sprite returns at once on null, so no picture appears.
const Sprite* SpriteCache::get(std::int32_t, std::int32_t, bool) {
    return nullptr;
}
const Sprite* SpriteCache::getIntensity(std::int32_t) {
    return nullptr;
}
void SpriteCache::prefetch(std::int32_t, std::int32_t, std::int32_t) {}
void SpriteCache::setPrefetchGroups(std::vector<std::int32_t>) {}
void SpriteCache::stopAsync() {}
void SpriteCache::pump(double) {}
void SpriteCache::setHq(bool on) {
    hq_ = on;
}
// Keeps the pointer alone, so the pack stays the caller's to own.
void SpriteCache::setArtPack(const ArtPack* pack) {
    pack_ = pack;
}
void SpriteCache::setMemoryBudget(std::uint64_t, std::int32_t) {}
void SpriteCache::clear() {}
SpriteCache::Stats SpriteCache::stats() const {
    return {};
}
// Nothing is loaded in the background, so there is never anything to wait for.
bool SpriteCache::settled() const {
    return true;
}
TileAtlas::TileAtlas(SDL_Renderer*, const formats::R16File&, bool, const ArtPack*, std::string_view) {}
// Opaque black for any tile and position.
Colour TileAtlas::pixel(int, int, int) const {
    return 0xff000000;
}
SDL_Texture* TileAtlas::textureFor(float) const {
    return texture.get();
}
SDL_FRect TileAtlas::sourceRect(int, float) const {
    return {0, 0, 32, 32};
}
SDL_FRect TileAtlas::sourceRect(int) const {
    return {0, 0, 32, 32};
}
} // namespace vyr::render
