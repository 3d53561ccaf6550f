// The designed ground on the GPU.
#include "formats/data/free_memory.h"
#include "render3d/core/switches.h"
#include "render3d/terrain/designed_pipelines.h"
#include "render3d/terrain/designed_terrain.h"
#include "render3d/terrain/photo_terrain.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <span>
#include <utility>

namespace vyr::render3d {

namespace {

using Frame = DesignedTerrain::Frame;

constexpr int kSize = DesignedTerrain::kTextureSize;

// The order and size of the fields must match the uniform block of the shader, since the struct is
// pushed as raw bytes.
struct GroundU { // designed.glsl
    Float4 sunDir, light, fogColor, fog, fog2;
    std::array<Float4, 8> tint, lum;
    Float4 params;
    Mat4 lightVP;
    Float4 shadow;
};
// Five vectors make 80 bytes, the two lists 256, params 16, the matrix 64 and shadow 16, together
// 432. The check catches padding or a changed field.
static_assert(sizeof(GroundU) == 432);

struct RockU { // rock.frag
    Float4 sunDir, light, fogColor, fog, fog2;
    std::array<Float4, 8> tint;
    Mat4 lightVP;
    Float4 shadow;
};
// As above but with one list and no params: 80 + 128 + 64 + 16 = 288.
static_assert(sizeof(RockU) == 288);

struct SkyAndSun { // strengths
    float ambient, diffuse;
};
// The reimagined look has fixed strengths and ignores those of the frame. Ground and rocks both
// ask here, so they stay equally bright.
SkyAndSun lightOf(const Frame& frame) {
    return frame.reimagined ? SkyAndSun{0.42f, 0.98f} : SkyAndSun{frame.ambient, frame.diffuse};
}

// Fills the fields that GroundU and RockU share by name; the rest is zero until the caller sets
// it.
template<class Uniforms> Uniforms commonUniforms(const Frame& frame) {
    const auto [ambient, diffuse] = lightOf(frame);
    Uniforms u{};
    u.sunDir = {frame.sunDir.x, frame.sunDir.y, frame.sunDir.z, 0};
    // The third value is one over the light on level ground, where the sun counts by its height.
    // With 0.42, 0.98 and a sun height of 0.6 the light is 1.008 and the value about 0.992, which
    // brings level ground back to its own brightness. The sum must not be zero.
    u.light = {ambient, diffuse, 1 / (ambient + diffuse * frame.sunDir.y), frame.shadowFloor};
    u.fogColor = {frame.fogColor[0], frame.fogColor[1], frame.fogColor[2], 1};
    u.fog = {frame.eye.x, frame.eye.y, frame.eye.z, frame.fogStart};
    u.fog2 = {frame.fogEnd, frame.mapSize[0], frame.mapSize[1], DesignedTerrain::surroundFog2(frame)};
    u.lightVP = frame.lightViewProj;
    u.shadow = frame.shadowParams;
    return u;
}

// Colour, relief and gloss that the close-up pictures bring.
Float4 photoLook() {
    // Read once and kept for the whole run. The first value is fixed at 1, because drawGround
    // takes a value above 0 there as the sign that photos are in use. The switch sets the other
    // three in order: "1.2,0.7" changes two of them and leaves 0.5, and the first part that is no
    // number ends the reading.
    static const Float4 look = [] {
        Float4 result{1, 1.0f, 0.85f, 0.5f};
        const char* at = switchValue("VYR_PHOTO_LOOK");
        for (std::size_t i = 1; at && i < 4; ++i) {
            char* end = nullptr;
            const float value = std::strtof(at, &end);
            if (end == at) break;
            result[i] = value;
            at = *end == ',' ? end + 1 : nullptr;
        }
        return result;
    }();
    return look;
}

// The rocks in the colours of the look.
std::array<Float4, 8> rockColours(const std::array<Float4, DesignedTerrain::kRocks>& tints,
                                  const Frame& frame) {
    // The shader's list has eight places; those without a rock stay zero, also after paling.
    std::array<Float4, 8> result{};
    std::ranges::copy(tints, result.begin());
    if (!frame.reimagined) return result;
    // Only the three colour parts are replaced, the fourth keeps its value.
    for (Float4& tint : result)
        std::ranges::copy(DesignedTerrain::paled({tint[0], tint[1], tint[2]}, frame.realistic), tint.begin());
    return result;
}

// A point is inside when a * x + b * y + c * z + d is at least 0. With (a, b, c) of length 1 that
// sum is the distance to the plane.
struct Plane {
    float a, b, c, d;
};

// Left, right, bottom and top of what a matrix shows.
std::array<Plane, 4> sidesOf(const Mat4& m) {
    std::array<Plane, 4> result{};
    // The matrix is stored by columns, and a point is visible while its x and y lie between -w and
    // w. Each side is therefore the w row plus or minus the x or y row: i = 0 and 1 give w + x and
    // w - x, 2 and 3 the same for y. Near and far are not tested.
    for (std::size_t i = 0; i < 4; ++i) {
        const std::size_t row = i / 2;
        const float sign = i % 2 ? -1.0f : 1.0f;
        const auto part = [&](std::size_t column) { return m[4 * column + 3] + sign * m[4 * column + row]; };
        Plane p{part(0), part(1), part(2), part(3)};
        // Scaled to length 1 so that cullRocks can compare the result with a radius. A row without
        // direction is left as it is, which avoids dividing by zero.
        if (const float squared = p.a * p.a + p.b * p.b + p.c * p.c; squared > 0) {
            const float scale = 1 / std::sqrt(squared);
            p = {p.a * scale, p.b * scale, p.c * scale, p.d * scale};
        }
        result[i] = p;
    }
    return result;
}

// Only a view: the list must stay alive and keep its size while the bytes are in use.
template<class T> std::span<const std::byte> bytesOf(const std::vector<T>& list) {
    return std::as_bytes(std::span(list));
}

} // namespace

// --- Before the passes -------------------------------------------------------------------------------------

Rgb DesignedTerrain::paled(Rgb colour, bool realistic) {
    // Pulls each part towards the mean, then warms and brightens it. A plain grey of 0.5 keeps its
    // mean and becomes about 0.604, 0.564 and 0.495. Nothing is clamped, so bright colours can
    // pass 1.
    const float saturation = realistic ? 0.36f : 0.45f, bright = realistic ? 1.06f : 1.15f,
                mean = (colour[0] + colour[1] + colour[2]) / 3;
    const Rgb warm = realistic ? Rgb{1.03f, 0.985f, 0.9f} : Rgb{1.05f, 0.98f, 0.86f};
    for (std::size_t i = 0; i < 3; ++i)
        colour[i] = ((colour[i] - mean) * saturation + mean) * warm[i] * bright;
    return colour;
}

void DesignedTerrain::cullRocks(const Mat4& viewProj, const Mat4* lightViewProj) {
    // Cleared first, so that leaving early does not let lists of an earlier frame pass as current.
    // While rocksDirty is set, the rocks have changed and wait for prepare, and no culling is
    // done.
    viewCulled = lightCulled = culledUploadPending = false;
    if (rocks.empty() || rocksDirty) return;
    const auto cull = [&](const Mat4& matrix, std::vector<RockInst>& out, RockSet& set) {
        const auto sides = sidesOf(matrix);
        out.clear();
        // The rocks lie in one run per kind, and the kept ones are appended in the same order. So
        // each kind is again one run: if 3 of the first kind and 2 of the second stay, their runs
        // begin at 0 and 3.
        for (std::size_t r = 0; r < kRocks; ++r) {
            set.first[r] = static_cast<std::uint32_t>(out.size());
            for (const RockInst& rock : std::span(rocks).subspan(rockRangeFirst[r], rockRangeCount[r])) {
                // A generous ball around the rock: 40 units for each unit of scale, with a scale
                // of at least 1, plus the height. A scale of 1.5 and a height of 20 give a radius
                // of 80 around a point 10 above the foot.
                const float high = std::max(rock.topY - rock.position.y, 0.0f),
                            radius = std::max(1.0f, std::max(rock.scale.x, rock.scale.z)) * 40 + high;
                const Vec3 centre{rock.position.x, rock.position.y + high / 2, rock.position.z};
                // Dropped only when the ball lies wholly beyond one side. Near a corner a rock out
                // of sight may stay, which costs a little drawing but loses nothing visible.
                if (std::ranges::all_of(sides, [&](const Plane& p) {
                        return p.a * centre.x + p.b * centre.y + p.c * centre.z + p.d >= -radius;
                    }))
                    out.push_back(rock);
            }
            set.count[r] = static_cast<std::uint32_t>(out.size()) - set.first[r];
        }
        return true;
    };
    viewCulled = cull(viewProj, culledView, viewRocks);
    // Without a light matrix lightCulled stays false, which also keeps the older light list from
    // being uploaded.
    if (lightViewProj) lightCulled = cull(*lightViewProj, culledLight, lightRocks);
    culledUploadPending = true;
}

void DesignedTerrain::uploadCulled(SDL_GPUCommandBuffer* commands) {
    // The exchange makes each culling go up once, even if this is called again before the next
    // one.
    if (!std::exchange(culledUploadPending, false) || (culledView.empty() && culledLight.empty())) return;
    SDL_GPUCopyPass* pass = SDL_BeginGPUCopyPass(commands);
    const auto upload = [&](bool& culled, const std::vector<RockInst>& list, StreamBuffer& buffer,
                            RockSet& set) {
        // The flag survives only if the copy was recorded, so a true flag after this means that
        // the list has reached its buffer. The set takes its handle after the upload and names the
        // buffer as it is then.
        culled = culled && pass && buffer.upload(device_, pass, SDL_GPU_BUFFERUSAGE_VERTEX, bytesOf(list));
        set.buffer = buffer.get();
    };
    upload(viewCulled, culledView, culledViewBuffer, viewRocks);
    upload(lightCulled, culledLight, culledLightBuffer, lightRocks);
    if (pass) SDL_EndGPUCopyPass(pass);
}

// Each of these tells whether all it stands for was recorded; what was not is tried again with the next
// frame.
bool DesignedTerrain::uploadPack(SDL_GPUCopyPass* pass) {
    // Each picture fills the layer of its own index. An empty one is skipped and counts as done,
    // so a rock that did not load cannot hold up the pack. A failed layer does not stop the
    // others.
    const auto layers = [&](const GpuTexture& texture, const auto& pictures) {
        bool all = true;
        for (std::size_t i = 0; i < pictures.size(); ++i)
            if (texture && !pictures[i].empty())
                all &= uploadTexture(device_, pass, texture, bytesOf(pictures[i]), kSize, kSize, 0,
                                     static_cast<int>(i));
        return all;
    };
    // Recorded before the chain below, which stops at the first texture that fails. No buffer
    // means nothing to copy and counts as done.
    const bool stones =
        !rockVertexBuffer || uploadBuffer(device_, pass, rockVertexBuffer, bytesOf(rockVertices));
    return layers(albedoArray, materialAlbedo) && layers(normalArray, materialNormal) &&
           layers(rockArray, rockAlbedo) && stones;
}

bool DesignedTerrain::uploadRocks(SDL_GPUCopyPass* pass) {
    if (rocks.empty()) return true;
    // The capacity counts rocks and not bytes. A buffer for 100 is kept for 80 rocks and replaced
    // for 120. If making it fails, the capacity drops to 0 and the next attempt makes a new one.
    if (rockInstanceCapacity < rocks.size()) {
        rockInstanceBuffer = makeBuffer(device_, SDL_GPU_BUFFERUSAGE_VERTEX,
                                        static_cast<std::uint32_t>(bytesOf(rocks).size()));
        rockInstanceCapacity = rockInstanceBuffer ? static_cast<std::uint32_t>(rocks.size()) : 0;
    }
    return uploadBuffer(device_, pass, rockInstanceBuffer, bytesOf(rocks));
}

void DesignedTerrain::prepare(SDL_GPUCommandBuffer* commands) {
    // Opens and closes a copy pass of its own, so it must come before the one below: passes of one
    // command buffer cannot overlap. For the same reason prepare has to run outside any render
    // pass.
    uploadCulled(commands);
    if (uploaded && splatDirty.empty() && !spiceDirty && !rocksDirty && !guideDirty) return;
    SDL_GPUCopyPass* pass = SDL_BeginGPUCopyPass(commands);
    if (!pass) return;
    // Copies whole rows from top up to but not including end. The texels lie without gaps: at a
    // width of 256 a row has 1024 bytes, so row 16 begins at byte 16384. A missing texture counts
    // as done.
    const auto toTexture = [&](const GpuTexture& texture, const std::vector<std::uint32_t>& texels, int width,
                               int top, int end) { // rows
        const std::size_t row = sizeof(std::uint32_t) * static_cast<std::size_t>(width);
        return !texture || uploadTexture(device_, pass, texture,
                                         bytesOf(texels).subspan(row * static_cast<std::size_t>(top),
                                                                 row * static_cast<std::size_t>(end - top)),
                                         width, end - top, 0, 0, top);
    };
    // What is recorded here goes into copied_, which submitted reads once the fate of the command
    // buffer is known. The pack counts as uploaded from now on, so this frame can already draw
    // with it.
    if (!uploaded) copied_.pack = uploaded = uploadPack(pass);
    copied_.splat = !splatDirty.empty();
    for (const CellRect& cells : splatDirty) {
        // y1 is the last cell and belongs to the rectangle, hence the + 1: with n texels per cell,
        // cells 2 to 3 are rows 2n to 4n - 1. The columns are not narrowed, the full width is
        // copied.
        const int top = kTexelsPerCell * cells.y0, end = kTexelsPerCell * (cells.y1 + 1);
        copied_.splat &= toTexture(splatTexA, splatA, splatTexSize[0], top, end) &&
                         toTexture(splatTexB, splatB, splatTexSize[0], top, end);
    }
    if (spiceDirty) {
        // The texels are built only now, so several changes between two frames cost one build.
        buildSpiceTex();
        copied_.spice = toTexture(spiceTex, spiceTexels, mapWidth, 0, mapHeight);
    }
    // A guide without texels counts as not copied and keeps guideDirty set for the next frame.
    if (guideDirty && guideTex && guide.active)
        copied_.guide = !guide.texels.empty() && uploadTexture(device_, pass, guideTex, bytesOf(guide.texels),
                                                               guideTexSize[0], guideTexSize[1]);
    if (rocksDirty) copied_.rocks = uploadRocks(pass);
    // The list is emptied only if each rectangle reached both textures; otherwise all of them are
    // copied again.
    if (copied_.splat) splatDirty.clear();
    spiceDirty = spiceDirty && !copied_.spice;
    // Also dropped when there is no texture or no active guide, or prepare would open a pass for
    // it in every frame.
    guideDirty = guideDirty && !copied_.guide && guideTex && guide.active;
    rocksDirty = rocksDirty && !copied_.rocks;
    SDL_EndGPUCopyPass(pass);

    // The smaller levels are made from the copied pictures, so this follows the copies in the same
    // command buffer. SDL does not allow it inside a pass, hence after the end above.
    if (copied_.pack)
        for (const GpuTexture* texture : {&albedoArray, &normalArray, &rockArray})
            if (*texture) SDL_GenerateMipmapsForGPUTexture(commands, texture->get());
    if (copied_.guide) SDL_GenerateMipmapsForGPUTexture(commands, guideTex.get());
}

void DesignedTerrain::submitted(bool done) {
    // Taken and cleared in one step, so that a second call without a new prepare changes nothing.
    const Copied copied = std::exchange(copied_, {});
    // The commands did not run, so what prepare had ticked off is marked as open again. Flags are
    // only added, which keeps changes made in the meantime.
    if (!done) { // all of it is copied again
        uploaded = uploaded && !copied.pack;
        // The single rectangles are gone by now, so the whole map takes their place. Its last cell
        // is counted in, hence the - 1.
        if (copied.splat) splatDirty = {{0, 0, mapWidth - 1, mapHeight - 1}};
        spiceDirty |= copied.spice;
        guideDirty |= copied.guide;
        rocksDirty |= copied.rocks;
        return;
    }
    // The pictures in memory are given up only after a successful submission, as a failed one
    // needs them again. From then on uploaded must stay true, since uploadPack would find nothing
    // to copy.
    if (copied.pack) {
        for (auto* pictures : {&materialAlbedo, &materialNormal})
            for (auto& picture : *pictures) formats::freeMemory(picture);
        for (auto& picture : rockAlbedo) formats::freeMemory(picture);
    }
    // The same holds for the guide: another upload needs its texels built anew.
    if (copied.guide) {
        formats::freeMemory(guide.texels);
        formats::freeMemory(guide.bakeHeight);
    }
}

// --- Drawing -----------------------------------------------------------------------------------------------

float DesignedTerrain::surroundFog2(const Frame& frame) {
    // The result works like two bits: 1 for the shroud, 2 for ground beyond the map. Shroud with
    // ground beyond gives 3. A frame baked for 2D gives 2 whatever the shroud.
    if (frame.bakedFor2D) return 2;
    if (frame.beyond >= 1) return frame.shroudOn ? 3 : 2;
    return frame.shroudOn ? 1 : 0;
}

bool DesignedTerrain::ensurePhoto() {
    // One attempt only: after a failure photoGround stays null and each later call answers false
    // at once.
    if (!photoTried) {
        photoTried = true;
        photoGround = PhotoTerrain::create(device_, anisotropy_);
    }
    return photoGround != nullptr;
}

void DesignedTerrain::bindLightGrid(SDL_GPURenderPass* pass, const Frame& frame) {
    SDL_GPUBuffer* grid = frame.lightGrid;
    // The shader's storage slot has to be bound even when the frame brings no lights, so an empty
    // grid stands in.
    if (!grid && emptyLightGrid.ensure(device_, 64)) grid = emptyLightGrid.buffer();
    if (grid) SDL_BindGPUFragmentStorageBuffers(pass, 0, &grid, 1);
}

DesignedTerrain::FaithU DesignedTerrain::faithUniforms(const Frame& frame, bool mirrored) const {
    const auto [ambient, diffuse] = lightOf(frame);
    // Starts from a copy of the stored look; what is not set below keeps the values from there,
    // which covers reim and photo outside the reimagined look.
    FaithU u = faithLook;
    // A detail sun at or below the horizon counts as not given, and the sun of the frame is used.
    // The fourth value evens out level ground as in commonUniforms, here for the chosen sun.
    const Vec3 sun = frame.detailSun.y > 0 ? frame.detailSun : frame.sunDir;
    u.detailSun = {sun.x, sun.y, sun.z, 1 / (ambient + diffuse * sun.y)};
    // Relief strengths of 0 or less mean that the frame has none of its own, so the common light
    // is used.
    const float onRock = frame.reliefLight[0] > 0 ? frame.reliefLight[0] : ambient,
                sunOnRock = frame.reliefLight[1] > 0 ? frame.reliefLight[1] : diffuse;
    u.reliefLight = {onRock, sunOnRock, 1 / (onRock + sunOnRock * frame.sunDir.y), 0};
    if (!frame.reimagined) return u;

    // Distant land needs the mirrored map, its texture and beyond == 2 together. Otherwise its
    // margin is 0.
    const bool land = mirrored && frame.farTex && frame.beyond == 2;
    const Mat4& m = frame.lightViewProj;
    // The squared length of the matrix row that yields x. The light sees a range of 2 in x, so 2
    // over the length is the width of its view in world units: a length of 0.01 gives 200. Below,
    // shadowParams[1] scales that width, and an empty row gives 1 instead of a division by zero.
    const float across = m[0] * m[0] + m[4] * m[4] + m[8] * m[8];
    u.reim[0] = {1, frame.realistic ? 0.07f : 0.22f, 1, 1};
    u.reim[1] = {0.8f, 0.6f, 1, 0.55f};
    u.reim[2] = {frame.time, land ? frame.beyondMargin : 0, 1.6f, land ? 2.0f : frame.beyond == 1 ? 1.0f : 0};
    u.reim[3] = {across > 0 ? frame.shadowParams[1] * 2 / std::sqrt(across) : 1, 0.03f, 1,
                 frame.realistic ? 1.0f : 0};
    // photo[0] gets its leading 1 only if photoGround exists, unless the stored look already has a
    // value there. The layers follow from the third entry on.
    if (frame.photoWanted && photoGround) {
        u.photo[0] = photoLook();
        std::ranges::copy(photoGround->layers, u.photo.begin() + 2);
    }
    return u;
}

void DesignedTerrain::drawGround(SDL_GPURenderPass* pass, SDL_GPUCommandBuffer* commands,
                                 const Frame& frame) {
    // All four must hold, or the ground is drawn with the plain pipeline, which needs neither
    // guide nor faithful uniforms.
    const bool faithfulNow = faithful && guide.active && faithPipe && guideTex;
    // The faithful ground mirrors only if the guide can be mirrored too; otherwise guide and map
    // would drift apart beyond the edge.
    const bool mirrored = frame.beyond >= 1 && frame.mirrorSampler && (!faithfulNow || guideMirrorSampler);
    SDL_BindGPUGraphicsPipeline(pass, (faithfulNow ? faithPipe : terrainPipe).get());
    bindLightGrid(pass, frame);
    SDL_PushGPUVertexUniformData(commands, 0, &frame.viewProj, sizeof frame.viewProj);
    auto u = commonUniforms<GroundU>(frame);
    std::ranges::copy(materialTint, u.tint.begin());
    std::ranges::copy(materialLum, u.lum.begin());
    // After the copies above, as the last place of both lists carries the look of the concrete
    // instead of a tint.
    u.tint[7] = concreteLook0;
    u.lum[7] = concreteLook1;
    u.params = {0, 0.22f, 0.16f, 0.5f};
    SDL_PushGPUFragmentUniformData(commands, 0, &u, sizeof u);

    // The textures that cover the map share one sampler, so they repeat alike beyond its edge.
    // Shroud and shadow keep their own.
    SDL_GPUSampler* const map = mirrored ? frame.mirrorSampler : frame.clampSampler;
    SDL_GPUSampler* const material = materialSampler.get();
    std::array<SDL_GPUTextureSamplerBinding, 13> textures{{{albedoArray.get(), material},
                                                           {normalArray.get(), material},
                                                           {splatTexA.get(), map},
                                                           {splatTexB.get(), map},
                                                           {spiceTex.get(), map},
                                                           {frame.shroudTex, frame.clampSampler},
                                                           {frame.shadowTex, frame.shadowSampler}}};
    // The plain shader takes the first seven textures, so the remaining places can stay empty.
    if (!faithfulNow) {
        SDL_BindGPUFragmentSamplers(pass, 0, textures.data(), 7);
        return;
    }
    const FaithU faith = faithUniforms(frame, mirrored);
    // Slot 2, because slot 0 holds the ground values and draw has put the point lights into slot
    // 1.
    SDL_PushGPUFragmentUniformData(commands, 2, &faith, sizeof faith);
    textures[7] = {guideTex.get(), (mirrored ? guideMirrorSampler : guideClampSampler).get()};
    // Each of the 13 places must hold a real texture, so the splat texture fills in where there is
    // no distant land.
    textures[8] = {frame.beyond == 2 && frame.farTex ? frame.farTex : splatTexA.get(), frame.clampSampler};
    // Decides whether photoGround is used below, so the value may be above 0 only if that object
    // exists. Without photos the places are filled with the albedo and normal arrays in turn.
    const bool photo = faith.photo[0][0] > 0;
    for (std::size_t i = 0; i < PhotoTerrain::kKinds; ++i)
        textures[9 + i] =
            photo ? SDL_GPUTextureSamplerBinding{photoGround->textures[i].get(), photoGround->sampler.get()}
                  : textures[i % 2];
    textures[12] = occlusionTexture(frame);
    SDL_BindGPUFragmentSamplers(pass, 0, textures.data(), textures.size());
}

SDL_GPUTextureSamplerBinding DesignedTerrain::occlusionTexture(const Frame& frame) const {
    // Texture and sampler are used only as a pair.
    if (frame.ssaoTex && frame.ssaoSampler) return {frame.ssaoTex, frame.ssaoSampler};
    return {splatTexA.get(), frame.clampSampler}; // never read
}

int DesignedTerrain::drawRocks(SDL_GPURenderPass* pass, const RockSet& set) const {
    // Slot 0 holds the meshes of all kinds and slot 1 the instances. The caller has already bound
    // the pipeline and pushed the uniforms.
    const std::array<SDL_GPUBufferBinding, 2> buffers{{{rockVertexBuffer.get(), 0}, {set.buffer, 0}}};
    SDL_BindGPUVertexBuffers(pass, 0, buffers.data(), buffers.size());
    int calls = 0;
    for (std::size_t r = 0; r < kRocks; ++r) {
        // A kind with no rocks in the set or no loaded mesh costs no call. The others take one
        // call each, however many rocks there are.
        if (set.count[r] == 0 || rockVertexCount[r] == 0) continue;
        SDL_DrawGPUPrimitives(pass, rockVertexCount[r], set.count[r], rockFirstVertex[r], set.first[r]);
        ++calls;
    }
    return calls;
}

// The given set or all rocks; without a buffer where none can be drawn.
DesignedTerrain::RockSet DesignedTerrain::drawableRocks(const RockSet* set) const {
    // An empty set has a null buffer, which is what draw and drawShadow test. The map's own list
    // decides first, so a given set does not count once there are no rocks.
    if (rocks.empty() || !rockVertexBuffer || !uploaded) return {};
    return set ? *set : RockSet{rockInstanceBuffer.get(), rockRangeFirst, rockRangeCount};
}

int DesignedTerrain::draw(SDL_GPURenderPass* pass, SDL_GPUCommandBuffer* commands, SDL_GPUBuffer* vertices,
                          SDL_GPUBuffer* indices, std::uint32_t indexCount, const Frame& frame,
                          std::uint32_t firstIndex, const RockSet* rockSet) {
    static constexpr PointLights kNone;
    // Pushed once for ground and rocks alike. Without lights a zeroed block goes in, so that no
    // older lights remain in the slot.
    SDL_PushGPUFragmentUniformData(commands, 1, frame.lights ? frame.lights : &kNone, sizeof(PointLights));
    if (!uploaded || !splatTexA || !splatTexB || !spiceTex) return 0;
    int calls = 0;
    // The ground may be left out; the rocks are then drawn alone.
    if (vertices && indices && indexCount > 0) {
        drawGround(pass, commands, frame);
        const SDL_GPUBufferBinding vertex{vertices, 0}, index{indices, 0};
        SDL_BindGPUVertexBuffers(pass, 0, &vertex, 1);
        SDL_BindGPUIndexBuffer(pass, &index, SDL_GPU_INDEXELEMENTSIZE_32BIT);
        SDL_DrawGPUIndexedPrimitives(pass, indexCount, 1, firstIndex, 0, 0);
        ++calls;
    }
    const RockSet set = drawableRocks(rockSet);
    // No rocks with beyond == 2, even if a set was given.
    if (!set.buffer || frame.beyond == 2) return calls;
    // A new pipeline needs its own textures and uniforms. Slot 0 now gets a RockU in place of the
    // larger GroundU, so the ground must be drawn before this point.
    SDL_BindGPUGraphicsPipeline(pass, rockPipe.get());
    bindLightGrid(pass, frame);
    SDL_PushGPUVertexUniformData(commands, 0, &frame.viewProj, sizeof frame.viewProj);
    auto u = commonUniforms<RockU>(frame);
    u.tint = rockColours(rockTint, frame);
    SDL_PushGPUFragmentUniformData(commands, 0, &u, sizeof u);
    const std::array<SDL_GPUTextureSamplerBinding, 4> textures{{{rockArray.get(), materialSampler.get()},
                                                                {frame.shroudTex, frame.clampSampler},
                                                                {frame.shadowTex, frame.shadowSampler},
                                                                occlusionTexture(frame)}};
    SDL_BindGPUFragmentSamplers(pass, 0, textures.data(), textures.size());
    return calls + drawRocks(pass, set);
}

int DesignedTerrain::drawShadow(SDL_GPURenderPass* pass, SDL_GPUCommandBuffer* commands, const Mat4& matrix,
                                SDL_GPUTextureFormat depthFormat, const RockSet* rockSet, bool sunShadow) {
    // A failed pipeline is remembered, which spares a new attempt and a log line in each frame.
    if (rockDepthFailed) return 0;
    if (!rockDepthPipe) { // in a map's first frame, even if no rock is in view
        // Both pipelines take the depth format of the first call, so later calls must come with
        // the same one.
        SDL_GPUGraphicsPipelineCreateInfo info = solidPipelineInfo(depthFormat);
        info.vertex_input_state = kRockInput;
        const auto pipeline = [&](const char* name) {
            return makePipeline(device_, info, ShaderId::RockVertex, ShaderId::DepthFragment, name);
        };
        // Made before the bias is switched on in the shared info, so it keeps the exact depth. If
        // it fails, the biased one is used in its place below.
        rockViewDepthPipe = pipeline("terrain_v2 rockViewDepthPipe");
        // Pushes the stored depth slightly back, more on steep faces, so that rocks do not speckle
        // themselves with their own shadow.
        info.rasterizer_state.enable_depth_bias = true;
        info.rasterizer_state.depth_bias_constant_factor = 2;
        info.rasterizer_state.depth_bias_slope_factor = 2.5f;
        rockDepthPipe = pipeline("terrain_v2 rockDepthPipe");
        if (!rockDepthPipe) {
            SDL_Log("3D terrain: rock shadow pipeline failed: %s", SDL_GetError());
            rockDepthFailed = true;
            return 0;
        }
    }
    const RockSet set = drawableRocks(rockSet);
    if (!set.buffer) return 0;
    SDL_BindGPUGraphicsPipeline(pass,
                                (sunShadow || !rockViewDepthPipe ? rockDepthPipe : rockViewDepthPipe).get());
    SDL_PushGPUVertexUniformData(commands, 0, &matrix, sizeof matrix);
    return drawRocks(pass, set);
}

} // namespace vyr::render3d
