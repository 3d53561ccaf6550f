// What the designed ground of one map is made of, and its colours: those of the map's own tiles.
#include "render3d/terrain/designed_terrain.h"

#include "game/world/world.h"
#include "render/sprites/tile_atlas.h"
#include "switches/switches.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_log.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <format>

namespace vyr::render3d {

namespace {

// Sorts the cells of a map into materials and works out the colours and numbers they are drawn
// with. prepareGuide comes first, since build asks the guide whether the look follows it. build
// then classes the cells, fixes the colours in lockColours, lets faithfulLook replace some of
// them, has the splat and the stones or rocks made, and marks what the GPU still has to be given.
// The colours start from the tile means of tileMeans and fall back on a table where a map shows
// too little of a material.
struct MaterialLook {
    float scale, normals; // world pixels per repeat; strength
    Rgb fallback;         // for maps that show next to nothing of it
    float saturation;     // 0: the colour is taken as it is
    Rgb balance;
};
// In the order of Material, which indexes it; Crag, the last material, has no entry.
constexpr std::array<MaterialLook, DesignedTerrain::kTinted> kLooks{{
    {224, 0.45f, {214, 172, 112}, 1.25f, {0.98f, 0.95f, 0.90f}}, // sand
    {150, 0.6f, {220, 178, 116}, 1.25f, {0.98f, 0.95f, 0.90f}},  // ridges
    {150, 0.8f, {170, 110, 64}, 1.15f, {1.0f, 0.97f, 0.92f}},    // rock
    {120, 0.9f, {120, 76, 46}, 1.2f, {0.95f, 0.92f, 0.88f}},     // cliff
    {80, 0.9f, {150, 100, 62}, 1.3f, {0.88f, 0.84f, 0.80f}},     // rough
    {60, 0.6f, {205, 110, 50}, 0, {}},                           // the resource
    {72, 0.5f, {150, 140, 125}, 0, {}},                          // concrete
}};

struct ConcreteStyle {
    Rgb colour;
    float panels, weathering, markings, sandDrift;
};
// The first four can be chosen by the switch; the last one is used otherwise.
constexpr std::array<ConcreteStyle, 5> kConcreteStyles{{
    {{116, 116, 114}, 0.6f, 0.5f, 0.08f, 0.5f},   // grey
    {{104, 110, 118}, 1.0f, 0.45f, 0.16f, 0.45f}, // blue-grey
    {{114, 108, 98}, 0.5f, 0.95f, 0.06f, 0.85f},  // weathered
    {{168, 146, 112}, 0.5f, 0.9f, 0.05f, 0.9f},   // the same, with sand
    {{196, 142, 92}, 0.45f, 0.7f, 0.04f, 0.8f},   // tan, as the older game has it
}};

std::size_t concreteStyle() {
    constexpr std::size_t kUsual = 4;
    const char* wanted = switchValue("VYR_CONCRETE_STYLE");
    // Numbers outside 0 to 3 lead to the usual style, as does no switch at all; atoi gives 0 for
    // text that is no number.
    const int style = wanted ? std::atoi(wanted) : -1;
    return style >= 0 && style < 4 ? static_cast<std::size_t>(style) : kUsual;
}

Rgb scaled(const Rgb& colour, float by) {
    return {colour[0] * by, colour[1] * by, colour[2] * by};
}

// The colour that turns a material of this mean into `target`.
Float4 tintTo(const Rgb& target, const Rgb& mean, float w) {
    const auto part = [&](std::size_t c) {
        // The floor of 1 keeps a black mean from dividing by zero, and the clamp limits how far a
        // picture can be pushed: target 214 over mean 107 gives 2, target 200 over mean 20 gives 4
        // instead of 10.
        return std::clamp(target[c] / std::max(1.0f, mean[c]), 0.15f, 4.0f);
    };
    return {part(0), part(1), part(2), w};
}
// Divides by the brightness of the mean alone, so the ratio between the channels stays that of the
// target: {214, 172, 112} over a luma of 100 gives {2.14, 1.72, 1.12}.
Float4 overLuma(const Rgb& target, const Rgb& mean, float w) {
    const Rgb colour = scaled(target, 1 / std::max(4.0f, lumaOf(mean)));
    return {colour[0], colour[1], colour[2], w};
}

// The means of a group of tiles.
class Mixed {
public:
    void add(const float* colour) {
        for (std::size_t c = 0; c < 3; ++c) sum_[c] += static_cast<double>(colour[c]);
        ++count_;
    }
    bool any() const { return count_ > 0; }
    bool enough() const { return count_ >= 4; }
    // Needs at least one colour added, or it divides by zero; callers ask any or enough first.
    Rgb mean() const {
        const auto part = [&](std::size_t c) { return static_cast<float>(sum_[c] / count_); };
        return {part(0), part(1), part(2)};
    }

private:
    std::array<double, 3> sum_{};
    int count_ = 0;
};

} // namespace

// --- Before the height field is built ----------------------------------------------------------------------

std::vector<float> DesignedTerrain::tileMeans(const render::TileAtlas* atlas) {
    std::vector<float> means;
    if (!atlas || atlas->count <= 0) return means;
    means.reserve(3 * static_cast<std::size_t>(atlas->count));
    for (int tile = 0; tile < atlas->count; ++tile) {
        std::array<unsigned, 3> sums{};
        // Every second pixel in both directions makes 16 x 16 = 256 samples, hence the division by
        // 256 below. Channel c is byte c of the pixel, counted from the lowest.
        for (int y = 0; y < 32; y += 2)
            for (int x = 0; x < 32; x += 2)
                for (std::size_t c = 0; c < 3; ++c) sums[c] += atlas->pixel(tile, x, y) >> 8 * c & 255;
        for (const unsigned sum : sums) means.push_back(static_cast<float>(sum) / 256);
    }
    return means;
}

// Each path that returns null clears the guide first, so that build does not follow what an
// earlier map left in it. Otherwise the pointer is to the member, which the next call changes.
const TerrainGuide* DesignedTerrain::prepareGuide(const game::World& world, const render::TileAtlas* atlas,
                                                  bool reimagined) {
    guide.clear();
    if (!faithful) return nullptr;
    TerrainGuide::Params params;
    if (baked2D) {
        params = {20, 5, 10, 0, true, false};
    } else {
        params.reimagined = reimagined;
    }
    if (guide.build(world, atlas, params) && ensureFaithPipeline()) return &guide;
    guide.clear();
    return nullptr;
}

// --- The map -----------------------------------------------------------------------------------------------

GpuTexture DesignedTerrain::newTexture(int width, int height, int levels, int layers) const {
    GpuTexture texture = makeTexture(
        device_, SDL_GPU_TEXTUREFORMAT_R8G8B8A8_UNORM, width, height,
        SDL_GPU_TEXTUREUSAGE_SAMPLER | (levels > 1 ? SDL_GPU_TEXTUREUSAGE_COLOR_TARGET : 0), levels, layers);
    if (!texture)
        SDL_Log("3D terrain: texture %dx%dx%d failed: %s", width, height, std::max(layers, 1),
                SDL_GetError());
    return texture;
}

void DesignedTerrain::build(const game::World& world, const Terrain& terrain,
                            const std::vector<float>& tileMeans) {
    mapWidth = world.width;
    mapHeight = world.height;
    const std::size_t cells = world.cells.size();
    cellMaterial.assign(cells, Sand);
    concreteBits.assign(cells, 0);
    spiceAmount.assign(cells, 0);
    cellOcclusion.assign(cells, 0);
    for (std::size_t i = 0; i < cells; ++i) {
        using namespace game::cell;
        const std::uint32_t flags = world.cells[i].flags, kind = flags >> TerrainShift;
        constexpr std::uint32_t kUse = InfantryPasses | VehiclesPass | game::cell::Concrete | Wall | Building;
        if (flags & game::cell::Concrete) {
            cellMaterial[i] = Concrete;
        } else if (i >= terrain.cellClass.size() || terrain.cellClass[i] == Terrain::Cliff) {
            cellMaterial[i] = Cliff;
        } else if (terrain.cellClass[i] == Terrain::Rock) {
            // Rough is rock of kind 3 or 5, and rock that infantry can cross but vehicles cannot:
            // of the kUse bits only InfantryPasses is set, so there is no wall or building either.
            cellMaterial[i] = kind == 3 || kind == 5 || (flags & kUse) == InfantryPasses ? Rough : Rock;
        } else {
            cellMaterial[i] = kind == 2 ? Ridges : Sand;
        }
        concreteBits[i] = flags & game::cell::Concrete;
        spiceAmount[i] = spiceAmountOf(flags);
        if (groundOcclusion_) cellOcclusion[i] = occlusionOf(flags);
    }
    builtMaterial = cellMaterial;
    occlusionChanged_ = beginsAgain = false;
    const bool guided = faithful && guide.active;
    lockColours(world, tileMeans);
    if (guided) faithfulLook(tileMeans);

    const std::size_t splats = cells * kTexelsPerCell * kTexelsPerCell;
    splatA.assign(splats, 0);
    splatB.assign(splats, 0);
    buildWholeSplat();

    guideReach.clear();
    if (guided) {
        placeStones(terrain);
        findGuideReach();
        const std::array size{guide.texWidth, guide.texHeight};
        if (guideTexSize != size || !guideTex) {
            // bit_width of the longer side gives the full chain of levels: 1024 makes 11, down to
            // a single texel.
            guideTex = newTexture(size[0], size[1],
                                  std::bit_width(static_cast<unsigned>(std::max(size[0], size[1]))));
            // Noted even when creation failed; the test for a null texture makes the next build
            // try again.
            guideTexSize = size;
        }
        guideDirty = true;
    } else {
        placeRocks(terrain);
    }

    // 64 x 64 cells give splat textures of 512 x 512 and a resource texture of 64 x 64. All three
    // follow the map's size, so one test serves them.
    const std::array size{kTexelsPerCell * mapWidth, kTexelsPerCell * mapHeight};
    if (splatTexSize != size || !splatTexA || !splatTexB || !spiceTex) {
        splatTexA = newTexture(size[0], size[1]);
        splatTexB = newTexture(size[0], size[1]);
        spiceTex = newTexture(mapWidth, mapHeight);
        splatTexSize = size;
    }
    splatDirty = {{0, 0, mapWidth - 1, mapHeight - 1}};
    spiceDirty = rocksDirty = true;
}

// A cell counts as raised if at least one of its texels has a nonzero second byte; the mask is
// then widened by two cells. With no texels guideReach stays empty, as build left it.
void DesignedTerrain::findGuideReach() {
    if (guide.texels.empty()) return;
    std::vector<std::uint8_t> raised(cellMaterial.size(), 0);
    std::size_t texel = 0;
    for (int y = 0; y < guide.texHeight; ++y)
        for (int x = 0; x < guide.texWidth; ++x)
            if (guide.texels[texel++] & 0xff00)
                raised[cellIndex(x / guide.texelsPerCell, y / guide.texelsPerCell)] = 1;
    guideReach = dilateCells(raised, mapWidth, mapHeight, 2);
}

bool DesignedTerrain::setGroundOcclusion(bool on) {
    if (on == groundOcclusion_) return false;
    groundOcclusion_ = on;
    occlusionChanged_ = true;
    return true;
}

// --- Colours -----------------------------------------------------------------------------------------------

// The materials take the mean colours that the map's own tiles have, a little richer.
void DesignedTerrain::lockColours(const game::World& world, const std::vector<float>& tileMeans) {
    std::array<Mixed, kTinted> seen;
    for (std::size_t i = 0; i < cellMaterial.size(); ++i) {
        const std::size_t tile = world.cells[i].tile & 0xfffu;
        // All three numbers of the tile must be there. With no means at all every cell is skipped,
        // and the colours of the table stand.
        if (3 * tile + 2 >= tileMeans.size()) continue;
        // Cells with the resource count for it alone, or its colour would seep into the mean of
        // the sand.
        const bool spice = world.cells[i].flags & game::cell::Spice;
        seen[spice ? std::size_t{Spice} : cellMaterial[i]].add(&tileMeans[3 * tile]);
    }
    for (std::size_t m = 0; m < kTinted; ++m)
        lockColour[m] = seen[m].enough() ? seen[m].mean() : kLooks[m].fallback;
    // What the map hardly shows is made from its neighbour in kind.
    const auto derive = [&](Material material, Material from, float by) {
        if (!seen[material].enough() && seen[from].enough())
            lockColour[material] = scaled(lockColour[from], by);
    };
    // seen does not change here, so at most one of the first two lines acts: sand from ridges or
    // ridges from sand. If neither is seen enough, both keep their fallbacks.
    derive(Sand, Ridges, 0.98f);
    derive(Ridges, Sand, 1.02f);
    derive(Rough, Rock, 0.92f);
    derive(Cliff, Rock, 0.7f);
    for (std::size_t c = 0; c < 3; ++c) { // the resource stands out from the sand
        const float sand = lockColour[Sand][c];
        float& spice = lockColour[Spice][c];
        // Widens the distance to the sand: sand 200 and resource 190 become 176. A fallback is not
        // stretched. This has to come before the loop below, which alters the sand.
        if (seen[Spice].enough()) spice = (spice - sand) * 2.4f + sand;
        spice = std::clamp(spice, 20.0f, 250.0f);
    }
    // Stops at Rough: with their saturation of 0 and empty balance, the resource and concrete
    // would end at the lower limit of 8. For sand, a channel of 214 with grey 180 becomes (34 x
    // 1.25 + 180) x 0.98 = 218.
    for (std::size_t m = Sand; m <= Rough; ++m) {
        // Taken before the channels change, so that all three move around the same grey.
        const float grey = lumaOf(lockColour[m]);
        for (std::size_t c = 0; c < 3; ++c)
            lockColour[m][c] =
                std::clamp(((lockColour[m][c] - grey) * kLooks[m].saturation + grey) * kLooks[m].balance[c],
                           8.0f, 252.0f);
    }
    const std::size_t number = concreteStyle();
    const ConcreteStyle& style = kConcreteStyles[number];
    lockColour[Concrete] = style.colour;
    for (std::size_t c = 0; c < 3; ++c)
        concreteLook0[c] = std::clamp(lockColour[Sand][c] * 1.02f / 255, 0.0f, 1.0f);
    concreteLook0[3] = static_cast<float>(number);
    concreteLook1 = {style.panels, style.weathering, style.markings, style.sandDrift};
    // The baked ground has darker cliffs. The rocks below take this same colour, and so go without
    // their own factor of 0.95.
    if (baked2D) {
        lockColour[Cliff] = scaled(lockColour[Cliff], 0.72f);
        lockColour[Rough] = scaled(lockColour[Rough], 0.9f);
    }
    const auto text = [&](Material material) {
        const Rgb& colour = lockColour[material];
        return std::format("{:.0f},{:.0f},{:.0f}", colour[0], colour[1], colour[2]);
    };
    SDL_Log("3D terrain: colour lock sand %s rock %s cliff %s spice %s", text(Sand).c_str(),
            text(Rock).c_str(), text(Cliff).c_str(), text(Spice).c_str());
    for (std::size_t m = 0; m < kTinted; ++m) {
        materialTint[m] = tintTo(lockColour[m], materialMean[m], kLooks[m].scale);
        materialLum[m] = overLuma(lockColour[m], materialMean[m], kLooks[m].normals);
    }
    tintRocks(scaled(lockColour[Cliff], baked2D ? 1 : 0.95f));
}

void DesignedTerrain::tintRocks(const Rgb& colour) {
    for (std::size_t r = 0; r < kRocks; ++r)
        rockTint[r] = overLuma(colour, rockMean[r], std::max(4.0f, lumaOf(rockMean[r])) / 255);
}

void DesignedTerrain::faithfulLook(const std::vector<float>& tileMeans) {
    Mixed slabs;
    for (const std::size_t tile : {651u, 671u, 691u}) { // concrete
        if (3 * tile + 2 >= tileMeans.size()) break;
        slabs.add(&tileMeans[3 * tile]);
    }
    const Rgb slab = slabs.any() ? slabs.mean() : Rgb{204, 147, 90};
    // Only the colours are replaced; w keeps the repeat and the normal strength that lockColours
    // set.
    materialTint[Concrete] = tintTo(slab, materialMean[Concrete], materialTint[Concrete][3]);
    materialLum[Concrete] = overLuma(slab, materialMean[Concrete], materialLum[Concrete][3]);

    constexpr std::array<float, 5> kUpTo{-0.58f, -0.3f, -0.07f, 0.2f, 0.07f}; // tones; the last: ragged edges
    // Brings the mean of a picture to full brightness: a luma of 102 gives a factor of 2.5.
    const auto overLight = [&](Material material) {
        return 255 / std::max(4.0f, lumaOf(materialMean[material]));
    };
    // Shades the slab by channel, on a scale of 0 to 1. The red of the fallback slab gives 204 x
    // 1.07 / 255 = 0.86; at that factor the cap matters once red is above 238.
    const auto seam = [&](float red, float green, float blue) {
        const auto part = [&](std::size_t c, float by) { return std::min(1.0f, by * slab[c] / 255); };
        return Float4{part(0, red), part(1, green), part(2, blue), 0};
    };
    // Also zeroes the fields that are set for each draw.
    faithLook = {};
    faithLook.guide = {30, static_cast<float>(guide.texelsPerCell) / 32, baked2D ? 1.0f : 0, 2};
    for (std::size_t i = 0; i < kUpTo.size(); ++i) {
        const Rgb colour = scaled(guide.toneColours[i], 1 / 255.0f);
        faithLook.level[i] = {colour[0], colour[1], colour[2], kUpTo[i]};
    }
    faithLook.cragTex = {overLight(Crag), hasCrag ? 1.3f : 1.1f, 1, hasCrag ? 44.0f : 120.0f};
    faithLook.roughTex = {overLight(Rough), 1.2f, 0, 0};
    faithLook.shade = baked2D ? Float4{-0.38f, 0.2f, 0.85f, 0.3f} : Float4{-0.36f, 0, 0.7f, 0.3f};
    faithLook.face = baked2D ? Float4{1, 0.16f, 0.14f, 0.3f} : Float4{1, 0.14f, 0.12f, 0.2f};
    faithLook.slab = {slab[0] / 255, slab[1] / 255, slab[2] / 255, 0.45f};
    faithLook.seamLight = seam(1.07f, 1.24f, 1.39f);
    faithLook.seamDark = seam(0.56f, 0.46f, 0.42f);

    // Replaces the rock tint that lockColours took from the cliff. Channels of 100 and 60 mix to
    // 0.3 x 100 + 0.7 x 60 = 72.
    Rgb broken{};
    for (std::size_t c = 0; c < 3; ++c)
        broken[c] = 0.3f * guide.toneColours[1][c] + 0.7f * guide.toneColours[2][c];
    tintRocks(broken);
}

// Starts from the locked sand, so build must have run. Both looks pull the channels towards grey
// and then cut the blue most: red 214 at grey 180 becomes 190.9 for the photo look, 0.75 after the
// division.
Rgb DesignedTerrain::reimaginedSand(bool photo) const {
    const float saturation = photo ? 0.32f : 0.47f, grey = lumaOf(lockColour[Sand]);
    const Rgb balance = photo ? Rgb{1.0f, 0.95f, 0.845f} : Rgb{1.08f, 0.98f, 0.83f};
    Rgb result{};
    for (std::size_t c = 0; c < 3; ++c)
        result[c] = ((lockColour[Sand][c] - grey) * saturation + grey) * balance[c] / 255;
    return result;
}

} // namespace vyr::render3d
