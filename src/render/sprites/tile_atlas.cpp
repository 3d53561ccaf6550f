/*
 * Lays the tiles out in a grid of cells and turns that into a texture, all in the constructor.
 * plainPicture() comes first and also fills `pixels`; above scale 1, scaledPicture() then makes a
 * larger grid from its result or from an art pack's pictures. From scale 4 on, a texture of half
 * the size is added. Afterwards nothing changes: drawing asks for a texture and a source
 * rectangle, which must be asked for with the same zoom to fit each other.
 */
#include "render/sprites/tile_atlas.h"

#include "formats/data/r16_file.h"
#include "render/sprites/art_pack.h"
#include "render/sprites/pictures.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_log.h>

#include <algorithm>
#include <span>
#include <stdexcept>
#include <string>
#include <utility>

namespace vyr::render {

static constexpr int kTile = 32;
static constexpr int kCell = kTile + 2; // with the gutter on both sides
// At scale 1 the picture is 40 * 34 = 1360 pixels wide, at scale 8 it is 10880.
static constexpr int kColumns = 40;

namespace {
// A picture made of square cells, kColumns to a row.
struct CellPicture {
    std::vector<Colour> pixels;
    int cell; // pixels of a cell's side

    // `pixels` is declared before `cell` and so is initialised first; its size has to come from
    // the argument.
    CellPicture(int count, int cellSize, Colour background)
        : pixels(static_cast<std::size_t>(width(cellSize)) *
                     static_cast<std::size_t>(height(count, cellSize)),
                 background),
          cell(cellSize) {}

    static int width(int cellSize) { return kColumns * cellSize; }
    // Rounded up to whole rows: 41 tiles take 2. Cells left over keep the background.
    static int height(int count, int cellSize) { return (count + kColumns - 1) / kColumns * cellSize; }

    // Index of the first pixel of row `y` in the tile's cell. Tile 43, y 5, cells of 34: row 34 +
    // 5 = 39 of 1360 pixels, plus 3 * 34, gives 53142.
    static std::size_t rowStart(int tile, int y, int cellSize) {
        return static_cast<std::size_t>(tile / kColumns * cellSize + y) *
                   static_cast<std::size_t>(width(cellSize)) +
               static_cast<std::size_t>(tile % kColumns * cellSize);
    }
    Colour* row(int tile, int y) { return pixels.data() + rowStart(tile, y, cell); }
};
} // namespace

// Fills pixels as well: the tiles without gutters.
std::vector<Colour> TileAtlas::plainPicture(const formats::R16File& tiles) {
    constexpr Colour kBlack = 0xff000000;
    CellPicture picture(count, kCell, kBlack);
    pixels.assign(static_cast<std::size_t>(count) * kTile * kTile, kBlack);
    for (int n = 0; n < count; ++n) {
        const formats::R16Frame& frame = tiles.frames[static_cast<std::size_t>(n)];
        // Larger frames are cut to 32 x 32. The rows of `decoded` keep the frame's full width,
        // hence the separate stride in rowOf.
        const int w = std::min(frame.width, kTile), h = std::min(frame.height, kTile);
        if (w <= 0 || h <= 0) continue;
        const std::vector<Colour> decoded = formats::decodeFrame(tiles, frame, false);
        const auto rowOf = [&](int y) {
            return decoded.data() + static_cast<std::ptrdiff_t>(y) * frame.width;
        };
        Colour* tile = pixels.data() + static_cast<std::ptrdiff_t>(n) * kTile * kTile;
        for (int y = 0; y < h; ++y) std::copy_n(rowOf(y), w, tile + y * kTile);
        for (int y = 0; y < kCell; ++y) {
            // The clamp makes the gutter: cell row 0 repeats tile row 0, and row 33 repeats row
            // 31. A frame only 20 high has its last row repeated from cell row 21 down, while in
            // `pixels` that part stays black.
            const Colour* from = rowOf(std::clamp(y - 1, 0, h - 1));
            Colour* to = picture.row(n, y);
            for (int x = 0; x < kCell; ++x) to[x] = from[std::clamp(x - 1, 0, w - 1)];
        }
    }
    // A member of a local is not moved by a plain return; without std::move the whole picture
    // would be copied.
    return std::move(picture.pixels);
}

static std::vector<Colour> enlarged(std::vector<Colour> cell, int scale) {
    // Doubles up to four times at most, then once more for 8, or resamples to the exact size.
    // Scale 3 goes 34, 68, 136 and back down to 102; scale 4 stops at 136 as it is.
    int size = kCell;
    for (int reached = 1; reached < scale && reached != 4; reached *= 2, size *= 2)
        cell = scale2x(cell, size, size);
    if (scale == 8) return scale2x(cell, size, size);
    return size == kCell * scale ? cell : resample(cell, size, size, kCell * scale, kCell * scale);
}

std::vector<Colour> TileAtlas::scaledPicture(const std::vector<Colour>& plain, const ArtPack* pack,
                                             std::string_view tileSet) {
    CellPicture picture(count, kCell * scale, 0);
    const int inner = kTile * scale;
    for (int n = 0; n < count; ++n) {
        ArtImage image;
        if (pack && pack->loadTile(tileSet, n, image)) {
            // Pack pictures may have any size; the loops below count on exactly `inner` pixels a
            // side.
            if (image.width != inner || image.height != inner)
                image.pixels = resample(image.pixels, image.width, image.height, inner, inner);
            for (int y = 0; y < picture.cell; ++y) {
                const Colour* from = image.pixels.data() +
                                     static_cast<std::ptrdiff_t>(std::clamp(y - scale, 0, inner - 1)) * inner;
                // The gutter is `scale` pixels wide here. At scale 4 the tile has 128 pixels, and
                // columns 0 to 3 repeat its first, 132 to 135 its last. The alpha bits are forced
                // on, so ground is opaque whatever the pack holds.
                Colour* to = picture.row(n, y);
                for (int x = 0; x < picture.cell; ++x)
                    to[x] = from[std::clamp(x - scale, 0, inner - 1)] | 0xff000000;
            }
            ++packTiles;
            continue;
        }
        std::vector<Colour> cell;
        cell.reserve(kCell * kCell);
        for (int y = 0; y < kCell; ++y) {
            // `plain` has cells of 34 whatever the scale. The cell is cut out with its gutter and
            // enlarged alone, so neighbouring tiles cannot bleed into its edges.
            const auto start =
                plain.begin() + static_cast<std::ptrdiff_t>(CellPicture::rowStart(n, y, kCell));
            cell.insert(cell.end(), start, start + kCell);
        }
        cell = enlarged(std::move(cell), scale);
        for (int y = 0; y < picture.cell; ++y)
            std::copy_n(cell.data() + static_cast<std::ptrdiff_t>(y) * picture.cell, picture.cell,
                        picture.row(n, y));
    }
    return std::move(picture.pixels);
}

static TexturePtr createAtlas(SDL_Renderer* renderer, int w, int h) {
    return TexturePtr(SDL_CreateTexture(renderer, SDL_PIXELFORMAT_ABGR8888, SDL_TEXTUREACCESS_STATIC, w, h));
}

TileAtlas::TileAtlas(SDL_Renderer* renderer, const formats::R16File& tiles, bool hq, const ArtPack* pack,
                     std::string_view tileSet)
    : count(static_cast<std::int32_t>(tiles.frames.size())), scale(hq ? 4 : 1) {
    // A pack without tiles for this set counts as none, which leaves the scale to `hq`.
    if (pack && (tileSet.empty() || pack->tileCount(tileSet) < 1)) pack = nullptr;
    if (pack) scale = std::clamp(pack->scale, 1, 8);

    // Some renderers take no picture as large as this can get.
    const auto limit = SDL_GetNumberProperty(SDL_GetRendererProperties(renderer),
                                             SDL_PROP_RENDERER_MAX_TEXTURE_SIZE_NUMBER, 0);
    // Reads `scale` anew at each call, as the loop below halves it. With 1000 tiles, scale 8 needs
    // 10880 pixels; a limit of 8192 brings it to 4, which needs 5440. A limit of 0 means none is
    // known.
    const auto largestSide = [&] {
        return std::max(CellPicture::width(kCell * scale), CellPicture::height(count, kCell * scale));
    };
    while (limit > 0 && scale > 1 && largestSide() > limit) scale /= 2;

    std::vector<Colour> picture = plainPicture(tiles);
    if (scale > 1) picture = scaledPicture(picture, pack, tileSet);
    // Only now is the scale final.
    const int w = CellPicture::width(kCell * scale), h = CellPicture::height(count, kCell * scale);

    texture = createAtlas(renderer, w, h);
    if (!texture) throw std::runtime_error(std::string("atlas texture: ") + SDL_GetError());
    uploadTextureLogged(texture.get(), picture.data(), w, h, "tile atlas");
    SDL_SetTextureScaleMode(texture.get(), scale > 1 ? SDL_SCALEMODE_LINEAR : SDL_SCALEMODE_NEAREST);

    if (scale >= 4) {
        int halfW = 0, halfH = 0;
        const std::vector<Colour> half = downsample2(picture, w, h, halfW, halfH);
        halfTexture = createAtlas(renderer, halfW, halfH);
        // Unlike the full texture, this one may be missing: usesHalf() then always says no.
        if (halfTexture) {
            uploadTextureLogged(halfTexture.get(), half.data(), halfW, halfH, "tile atlas (half)");
            SDL_SetTextureScaleMode(halfTexture.get(), SDL_SCALEMODE_LINEAR);
        }
    }
    if (packTiles > 0)
        SDL_Log("Art pack: %d %s tiles replaced (atlas scale %d)", packTiles, std::string(tileSet).c_str(),
                scale);
}

Colour TileAtlas::pixel(int tile, int x, int y) const {
    if (tile < 0 || tile >= count || x < 0 || x >= kTile || y < 0 || y >= kTile) return 0xff000000;
    // Tiles lie one after another, 32 pixels a row: tile 2, x 5, y 3 is (64 + 3) * 32 + 5 = 2149.
    return pixels[static_cast<std::size_t>((tile * kTile + y) * kTile + x)];
}

// Linear sampling must not reach into the gutter's neighbours.
SDL_FRect TileAtlas::rectAt(int tile, float atlasScale) const {
    // Half a texel off each side when the texture is sampled linearly. Tile 41 at scale 4 starts
    // at 0.5 + 4 * 35 = 140.5 in both directions and is 127 wide, within its own 140 to 268.
    const float inset = scale > 1 ? 0.5f : 0;
    const float side = kTile * atlasScale - 2 * inset;
    return {inset + atlasScale * static_cast<float>(kCell * (tile % kColumns) + 1),
            inset + atlasScale * static_cast<float>(kCell * (tile / kColumns) + 1), side, side};
}

bool TileAtlas::usesHalf(float zoom) const {
    // The half texture serves only while it has more texels than the screen has pixels. At scale
    // 4, zoom 1.9 takes it and zoom 2 takes the full one; the small margin keeps rounding from
    // tipping the choice.
    return halfTexture && zoom * 2 + 0.001f < static_cast<float>(scale);
}

SDL_Texture* TileAtlas::textureFor(float zoom) const {
    return usesHalf(zoom) ? halfTexture.get() : texture.get();
}

SDL_FRect TileAtlas::sourceRect(int tile, float zoom) const {
    return rectAt(tile, static_cast<float>(scale) / (usesHalf(zoom) ? 2 : 1));
}

SDL_FRect TileAtlas::sourceRect(int tile) const {
    return rectAt(tile, static_cast<float>(scale));
}

} // namespace vyr::render
