// Brings what the library has read since the last call to the GPU: all its triangles in one pair of buffers.
#include "formats/data/free_memory.h"
#include "render3d/core/gpu.h"
#include "render3d/core/switches.h"
#include "render3d/models/memory.h"
#include "render3d/models/renderer/model_renderer.h"
#include "render3d/models/renderer/model_shading.h"
#include "render3d/models/running_gear.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <format>
#include <span>
#include <unordered_set>
#include <utility>

namespace vyr::render3d {

using formats::MeshPart;
using formats::MeshVertex;
using formats::PreparedTexture;
namespace mem = render::mem;

namespace {

// Every piece in a transfer buffer starts at a multiple of kAlignment. kBatch, 64 MiB, is the
// limit at which copyAll starts a new batch, and it is itself a multiple of 512, so rounding never
// pushes a full buffer slice over the limit.
constexpr std::size_t kBatch = std::size_t{64} << 20, kAlignment = 512;

// Appends to vectors it does not own, so successive parts land one after another in the same two
// lists. The indices count from the start of the shared vertex list, not from the start of a part.
struct Geometry {
    std::vector<ModelVertex>& vertices;
    std::vector<std::uint32_t>& indices;

    // Equal corners of a part become one vertex. Returns the number of indices added.
    std::uint32_t add(const MeshPart& part, const AssemblyPlan* plan, bool planKnowsTriangles,
                      const std::vector<DriveAttr>* gear) {
        // FNV-1a over the raw bytes of a vertex. The set stores vertex numbers and looks the data
        // up through the vector, since pointers would dangle as soon as emplace_back reallocates.
        const auto hash = [&](std::uint32_t i) {
            std::uint64_t h = 0xcbf29ce484222325;
            for (const std::byte b : std::as_bytes(std::span(&vertices[i], 1)))
                h = (h ^ std::to_integer<std::uint64_t>(b)) * 0x100000001b3;
            return h;
        };
        // Compares bytes as the hash does, so both agree on what is equal. Corners at one position
        // that differ in any other attribute stay separate.
        const auto equal = [&](std::uint32_t a, std::uint32_t b) {
            return std::memcmp(&vertices[a], &vertices[b], sizeof(ModelVertex)) == 0;
        };
        // The set lives for one call only, so corners are never shared between two parts, even
        // where they match.
        std::unordered_set<std::uint32_t, decltype(hash), decltype(equal)> known(part.vertices.size(), hash,
                                                                                 equal);
        AssemblyAttrs assembly;
        for (std::size_t i = 0; i < part.vertices.size(); ++i) {
            // The corners come as a plain list, three to a triangle, so the part is chosen once at
            // the first corner and `assembly` carries it over to the other two. Corner 7, for
            // example, uses what was set at corner 6.
            if (plan && !plan->parts.empty() && i % 3 == 0 && i + 2 < part.vertices.size()) {
                const Vec3 middle = (part.vertices[i].position + part.vertices[i + 1].position +
                                     part.vertices[i + 2].position) *
                                    (1 / 3.0f);
                // The table is indexed by triangle: corner 6 reads entry 2. It is used only if the
                // caller says it describes this part; otherwise, or past its end, the middle of
                // the triangle decides.
                const int of = planKnowsTriangles && i / 3 < plan->triangleParts.size()
                                   ? plan->triangleParts[i / 3]
                                   : assemblyPartAt(*plan, middle);
                if (of >= 0 && static_cast<std::size_t>(of) < plan->parts.size())
                    assembly = assemblyVertexAttrs(plan->parts[static_cast<std::size_t>(of)]);
            }
            ModelVertex& vertex = vertices.emplace_back(part.vertices[i], assembly.floats, assembly.bytes);
            // Running gear reuses the two fields that otherwise carry the assembly attributes.
            // They don't collide, because plan() works out gear only for models whose assembly
            // plan has no parts.
            if (gear && i < gear->size()) {
                const DriveAttr& attr = (*gear)[i];
                vertex.apart = attr.param;
                vertex.time = {static_cast<std::uint8_t>(attr.kind), attr.lateralHi, attr.lateralLo,
                               attr.reserved};
            }
            // The candidate must be complete and in the vector before this insert, as hash and
            // equal read it there. If an equal one is known, `same` points to the earlier number
            // and the candidate is taken off again. Two triangles sharing an edge with equal
            // corners thus give 6 indices but 4 vertices.
            const auto [same, fresh] = known.insert(static_cast<std::uint32_t>(vertices.size() - 1));
            if (!fresh) vertices.pop_back();
            indices.push_back(*same);
        }
        // Each corner adds exactly one index, shared or not, so the corner count is also the index
        // count. An empty part adds nothing and returns 0.
        return static_cast<std::uint32_t>(part.vertices.size());
    }
};

// --- Copies ------------------------------------------------------------------------------------------------

struct Piece {
    // A view, not a copy: the memory behind it has to stay alive and unmoved until copyAll
    // returns.
    std::span<const std::byte> bytes;
    // Either this or `texture` is set, and copyBatch chooses the kind of copy by it. `offset` goes
    // with the buffer; level, width and height go with the texture.
    SDL_GPUBuffer* buffer = nullptr;
    std::size_t offset = 0;
    SDL_GPUTexture* texture = nullptr;
    int level = 0, width = 0, height = 0;
};

// `size` has to be the sum of the rounded piece sizes, as copyAll computes it. Returns true only
// once the commands were submitted and their fence was waited for.
bool copyBatch(SDL_GPUDevice* device, std::span<const Piece> pieces, std::size_t size) {
    SDL_GPUTransferBufferCreateInfo info{};
    info.usage = SDL_GPU_TRANSFERBUFFERUSAGE_UPLOAD;
    info.size = static_cast<Uint32>(size);
    const GpuTransfer transfer(device, SDL_CreateGPUTransferBuffer(device, &info));
    auto* mapped =
        transfer ? static_cast<std::byte*>(SDL_MapGPUTransferBuffer(device, transfer.get(), false)) : nullptr;
    SDL_GPUCommandBuffer* commands = mapped ? gpuAcquire(device, "3D models upload") : nullptr;
    if (!commands) {
        SDL_Log("3D models: upload buffer of %zu bytes failed: %s", size, SDL_GetError());
        return false;
    }
    std::size_t at = 0;
    // Gives out places in order and rounds each size up. Pieces of 700 and 100 bytes are put at 0
    // and 1024, and the batch takes 1536 bytes.
    const auto next = [&](const Piece& piece) {
        const std::size_t place = at;
        at += (piece.bytes.size() + kAlignment - 1) / kAlignment * kAlignment;
        return place;
    };
    for (const Piece& piece : pieces)
        std::memcpy(mapped + next(piece), piece.bytes.data(), piece.bytes.size());
    SDL_UnmapGPUTransferBuffer(device, transfer.get());
    // The second walk has to start from 0 and visit the pieces in the same order, so that it
    // arrives at the places the bytes were written to.
    at = 0;
    SDL_GPUCopyPass* pass = SDL_BeginGPUCopyPass(commands);
    for (const Piece& piece : pieces) {
        const auto place = static_cast<Uint32>(next(piece));
        if (piece.buffer) {
            const SDL_GPUTransferBufferLocation from{transfer.get(), place};
            const SDL_GPUBufferRegion to{piece.buffer, static_cast<Uint32>(piece.offset),
                                         static_cast<Uint32>(piece.bytes.size())};
            SDL_UploadToGPUBuffer(pass, &from, &to, false);
        } else {
            const auto w = static_cast<Uint32>(piece.width), h = static_cast<Uint32>(piece.height);
            // The two zeros are row length and layer height; SDL then takes the data as tightly
            // packed for the size of the region.
            const SDL_GPUTextureTransferInfo from{transfer.get(), place, 0, 0};
            const SDL_GPUTextureRegion to{
                piece.texture, static_cast<Uint32>(piece.level), 0, 0, 0, 0, w, h, 1};
            SDL_UploadToGPUTexture(pass, &from, &to, false);
        }
    }
    SDL_EndGPUCopyPass(pass);
    if (SDL_GPUFence* fence = gpuSubmitWithFence(commands, "3D models upload")) {
        // Waiting here means that one batch is finished before the next transfer buffer is
        // created, so a large upload does not hold several of them at once.
        SDL_WaitForGPUFences(device, true, &fence, 1);
        SDL_ReleaseGPUFence(device, fence);
        return true;
    }
    return false;
}

// Splits the pieces into consecutive batches without reordering them. A failed batch does not stop
// the later ones, but makes the result false. With no pieces there is no batch and the result is
// true.
bool copyAll(SDL_GPUDevice* device, std::span<const Piece> pieces) {
    bool sound = true;
    for (std::size_t first = 0; first < pieces.size();) {
        std::size_t last = first, size = 0;
        while (last < pieces.size()) {
            const std::size_t more = (pieces[last].bytes.size() + kAlignment - 1) / kAlignment * kAlignment;
            // The first piece is taken whatever its size, so the outer loop always advances and a
            // texture level above kBatch gets a batch of its own. Pieces of 40, 20 and 10 MiB
            // become batches of 60 and 10.
            if (last > first && size + more > kBatch) break;
            size += more;
            ++last;
        }
        sound &= copyBatch(device, pieces.subspan(first, last - first), size);
        first = last;
    }
    return sound;
}

// Slices the data so that no buffer piece exceeds a batch: 150 MiB become 64, 64 and 22 at offsets
// 0, 64 and 128 MiB. Empty data adds nothing.
void addBuffer(std::vector<Piece>& pieces, SDL_GPUBuffer* buffer, std::span<const std::byte> bytes) {
    for (std::size_t at = 0; at < bytes.size(); at += kBatch)
        pieces.push_back({.bytes = bytes.subspan(at, std::min(kBatch, bytes.size() - at)),
                          .buffer = buffer,
                          .offset = at});
}

// --- Textures ----------------------------------------------------------------------------------------------

GpuTexture addTexture(SDL_GPUDevice* device, const PreparedTexture& texture, std::vector<Piece>& pieces) {
    // No data gives an empty handle, which upload() tests before it goes on to the other maps.
    if (texture.data.empty()) return {};
    // Indexed by the value of texture.format, so the order here must follow that enumeration.
    constexpr std::array kFormats = {
        SDL_GPU_TEXTUREFORMAT_R8G8B8A8_UNORM, SDL_GPU_TEXTUREFORMAT_BC1_RGBA_UNORM,
        SDL_GPU_TEXTUREFORMAT_BC3_RGBA_UNORM, SDL_GPU_TEXTUREFORMAT_BC5_RG_UNORM};
    GpuTexture made = makeTexture(device, kFormats[static_cast<std::size_t>(texture.format)], texture.width,
                                  texture.height, SDL_GPU_TEXTUREUSAGE_SAMPLER, texture.levels);
    if (!made) {
        SDL_Log("3D models: texture %dx%d failed: %s", texture.width, texture.height, SDL_GetError());
        return {};
    }
    // One piece for each mip level, pointing into texture.data. The texture must keep its data
    // until the copies are done, which is why dropUploaded runs last.
    for (int level = 0; level < texture.levels; ++level)
        pieces.push_back({.bytes = std::as_bytes(std::span(texture.data))
                                       .subspan(texture.levelOffset(level), texture.levelBytes(level)),
                          .texture = made.get(),
                          .level = level,
                          .width = texture.levelWidth(level),
                          .height = texture.levelHeight(level)});
    return made;
}

// Pictures that nobody prepared are shown as they are.
void prepareAlbedo(Model3D& model) {
    if (!model.albedoTexture.data.empty() || model.albedo.empty() || model.albedoWidth <= 0 ||
        model.albedoHeight <= 0)
        return;
    // A single level without mipmaps, four bytes a pixel. From here on upload() has only
    // albedoTexture to look at.
    model.albedoTexture = {.width = model.albedoWidth, .height = model.albedoHeight, .levels = 1};
    const std::span<const std::uint8_t> bytes(reinterpret_cast<const std::uint8_t*>(model.albedo.data()),
                                              model.albedo.size() * 4);
    model.albedoTexture.data.assign(bytes.begin(), bytes.end());
}

// --- What stays in the main memory -------------------------------------------------------------------------

void keepPoints(MeshPart& part) {
    // Returning early keeps the points of a part whose vertices were already given up; going on
    // would clear them.
    if (part.vertices.empty()) return;
    part.points.clear();
    part.points.reserve(3 * part.vertices.size());
    for (const MeshVertex& v : part.vertices)
        part.points.insert(part.points.end(), {v.position.x, v.position.y, v.position.z});
    formats::freeMemory(part.vertices);
}

// Body, turret and house part keep their positions as points; the other parts are emptied
// altogether. Call it only after the triangles are in the shared lists and the extents are
// measured, since both read the vertices.
void dropPlanned(Model3D& model) {
    for (MeshPart* part : {&model.body, &model.turret, &model.housePart}) keepPoints(*part);
    for (MeshPart* part :
         {&model.plainPart, &model.simplifiedBody, &model.simplifiedTurret, &model.simplifiedHouse})
        *part = {};
    for (MeshPart& pose : model.meshPoses) pose = {};
}

// Call it only after copyAll, as the pieces point into these textures.
void dropUploaded(Model3D& model) {
    for (PreparedTexture* texture : {&model.albedoTexture, &model.materialTexture, &model.normalTexture})
        *texture = {};
    for (auto* pixels : {&model.albedo, &model.materialMap, &model.normalMap}) formats::freeMemory(*pixels);
}

// Wheels that are joints of their own are turned by these.
std::vector<std::uint8_t> wheelNodes(const Model3D& model) {
    // One flag for each node in skeleton order, so a flag's index is the number of its joint.
    std::vector<std::uint8_t> flags;
    for (const auto& node : model.skeleton.nodes) flags.push_back(isWheelNode(node.name));
    return flags;
}

void logGear(const Model3D& model, const DriveGear& gear, const DriveGear& simple) {
    if (gear.wheels + gear.loops + simple.wheels + simple.loops == 0) return;
    const std::string more =
        model.simplifiedBody.empty()
            ? ""
            : std::format(", simplified {} / {} ({})", simple.wheels, simple.loops, simple.links);
    SDL_Log("3D models: %s running gear: %d wheels, %d track loops (%d links)%s", model.name.c_str(),
            gear.wheels, gear.loops, gear.links, more.c_str());
}

} // namespace

// How the new models move, and all their triangles: the slow half of the way to the GPU.
void ModelRenderer::plan() {
    ModelLibrary& library = *library_;
    // models_ grows along with the library, so its size is the first model not yet planned. With 5
    // planned and 7 read, the loop handles 5 and 6; a call with nothing new returns at once.
    const std::size_t first = models_.size();
    if (first >= library.models.size()) return;
    static const bool gearOff = isSet("VYR_GEAR_OFF");
    library.driveContacts.resize(library.models.size());

    Geometry geometry{planned_.vertices, planned_.indices};
    int assembled = 0;
    std::size_t parts = 0;
    for (std::size_t i = first; i < library.models.size(); ++i) {
        Model3D& model = library.models[i];
        const auto isOne = [&](const auto& table) {
            return std::ranges::find(table, static_cast<std::int32_t>(i)) != table.end();
        };
        AssemblyPlan plan;
        if (library.isBuilding(static_cast<int>(i))) {
            plan = planAssembly(model);
            life_.addModel(model, i);
        }
        assembled += !plan.parts.empty();
        parts += plan.parts.size();
        // Pushed for each model, even with no parts, so that the index stays the model number.
        assemblies_.push_back(plan.parts);
        DriveGear gear, simpleGear;
        if (plan.parts.empty() && isOne(library.unitModel) && !gearOff) {
            const std::vector<std::uint8_t> joints = wheelNodes(model);
            // The order of this array matters: attrs[0] belongs to the body and attrs[1] to the
            // house part, and the add calls below pick them by these numbers.
            gear = planDriveGear(std::array<const MeshPart*, 2>{&model.body, &model.housePart}, joints);
            if (!model.simplifiedBody.empty())
                simpleGear = planDriveGear(
                    std::array<const MeshPart*, 2>{&model.simplifiedBody, &model.simplifiedHouse}, joints);
            // The simplified shape supplies the contacts only where the detailed one yields none.
            library.driveContacts[i] = gear.contacts.empty() ? simpleGear.contacts : gear.contacts;
            logGear(model, gear, simpleGear);
        }
        if (isOne(library.unitModel))
            if (auto wheels = findWheelNodes(model, library.driveContacts[i]); !wheels.empty()) {
                SDL_Log("3D models: %s: %zu skeleton wheels", model.name.c_str(), wheels.size());
                wheels_[static_cast<int>(i)] = std::move(wheels);
            }
        // `at` is read before the part is added, so the range starts at its first index. Only the
        // body may use the plan's triangle table; the other parts are placed by the middle of each
        // triangle.
        const auto add = [&](const MeshPart& part, const DriveGear* moves = nullptr, std::size_t moved = 0) {
            const auto at = static_cast<std::uint32_t>(geometry.indices.size());
            return Range{at,
                         geometry.add(part, &plan, &part == &model.body,
                                      moves && moved < moves->attrs.size() ? &moves->attrs[moved] : nullptr)};
        };
        GpuModel& made = models_.emplace_back();
        // The number of the page that the next upload() will append. Models gathered by several
        // plan() calls before that upload share it, as they share planned_.
        made.page = pages_.size();
        made.body = add(model.body, &gear, 0);
        made.turret = add(model.turret);
        made.blob = add(model.plainPart);
        made.rider = add(model.housePart, &gear, 1);
        for (const MeshPart& pose : model.meshPoses) made.poses.push_back(add(pose));
        made.simplified = !model.simplifiedBody.empty();
        made.simpleBody = add(model.simplifiedBody, &simpleGear, 0);
        made.simpleTurret = add(model.simplifiedTurret);
        made.simpleRider = add(model.simplifiedHouse, &simpleGear, 1);
        made.riderOnTurret = model.houseAboveBody && !model.turret.empty();
        made.ownShadow = !model.plainPart.empty();
        made.pointSampled = model.fromPs1;
        made.glows = model.glowInAlpha;
        made.consoleLit = model.ps1Lit;
        // A start value above any real height; if no vertex lowers it, the bottom becomes 0 below.
        // Reach is measured from the model's origin, not from its middle.
        float bottom = 1e30f;
        for (const MeshPart* part : {&model.body, &model.turret, &model.housePart})
            for (const MeshVertex& v : part->vertices) {
                made.top = std::max(made.top, v.position.y);
                made.reach = std::max(made.reach, formats::length(v.position));
                bottom = std::min(bottom, v.position.y);
            }
        made.bottom = bottom < 1e30f ? bottom : 0;
        prepareAlbedo(model);
        dropPlanned(model);
    }
    if (assembled > 0)
        SDL_Log("3D models: Assemble parts for %d building models (%.1f parts each)", assembled,
                static_cast<double>(parts) / assembled);
}

void ModelRenderer::upload(SDL_GPUDevice* device) {
    plan();
    ModelLibrary& library = *library_;
    // Takes the old count as the start of the range and marks the new models as handled right
    // away, so a failed upload is not tried again by the next call.
    const std::size_t first = std::exchange(onGpu_, models_.size());
    if (first == models_.size()) return;
    mem::checkpoint("3D models: upload starts");
    std::vector<Piece> pieces;
    constexpr std::uint32_t kWhite = 0xffffffff;
    if (!white_) {
        white_ =
            makeTexture(device, SDL_GPU_TEXTUREFORMAT_R8G8B8A8_UNORM, 1, 1, SDL_GPU_TEXTUREUSAGE_SAMPLER);
        // All four bytes are 0xff, so the pixel is white in any channel order. It is queued only
        // in the call that creates the texture.
        pieces.push_back({.bytes = std::as_bytes(std::span(&kWhite, 1)),
                          .texture = white_.get(),
                          .width = 1,
                          .height = 1});
    }
    for (std::size_t i = first; i < models_.size(); ++i) {
        const Model3D& model = library.models[i];
        GpuModel& made = models_[i];
        made.albedo = addTexture(device, model.albedoTexture, pieces);
        // Material and relief maps are made only for a pbr model whose albedo texture exists;
        // otherwise their handles stay empty.
        if (!made.albedo || !model.pbr) continue;
        made.material = addTexture(device, model.materialTexture, pieces);
        made.relief = addTexture(device, model.normalTexture, pieces);
    }

    const auto vertexBytes = std::as_bytes(std::span(planned_.vertices)),
               indexBytes = std::as_bytes(std::span(planned_.indices));
    // Appended even when there are no triangles, because plan() has already given the new models
    // this page number.
    Page& page = pages_.emplace_back();
    if (!planned_.indices.empty()) {
        SDL_Log("3D models: %zu triangles, %zu vertices after sharing equal corners (%.1f MB)",
                planned_.indices.size() / 3, planned_.vertices.size(),
                static_cast<double>(vertexBytes.size() + indexBytes.size()) / 1048576);
        page.vertices =
            makeBuffer(device, SDL_GPU_BUFFERUSAGE_VERTEX, static_cast<std::uint32_t>(vertexBytes.size()));
        page.indices =
            makeBuffer(device, SDL_GPU_BUFFERUSAGE_INDEX, static_cast<std::uint32_t>(indexBytes.size()));
        // Indices are useless without their vertices, so nothing is queued unless both buffers
        // exist.
        if (page.vertices && page.indices) {
            addBuffer(pieces, page.vertices.get(), vertexBytes);
            addBuffer(pieces, page.indices.get(), indexBytes);
        }
    }
    std::int64_t textureBytes = 0;
    for (const Piece& piece : pieces)
        textureBytes += piece.texture ? static_cast<std::int64_t>(piece.bytes.size()) : 0;
    countMemory(textureBytes, page.vertices && page.indices
                                  ? static_cast<std::int64_t>(vertexBytes.size() + indexBytes.size())
                                  : 0);
    // Without all of its data a model would show anything.
    if (!copyAll(device, pieces)) page = {};
    // The pieces view these vectors, so they may go only after copyAll. Emptying them also lets
    // the next page count its indices from 0 again.
    formats::freeMemory(planned_.vertices);
    formats::freeMemory(planned_.indices);
    for (std::size_t i = first; i < models_.size(); ++i) dropUploaded(library.models[i]);
    library.account();
    mem::releaseFreeMemory();
    mem::checkpoint("3D models uploaded");
}

// Adds the same amounts to the renderer's own totals and to the program-wide categories, which
// keeps the two in step.
void ModelRenderer::countMemory(std::int64_t textures, std::int64_t buffers) {
    textureBytes_ += textures;
    bufferBytes_ += buffers;
    mem::add(mem::Cat::ModelGpuTextures, textures);
    mem::add(mem::Cat::ModelGpuBuffers, buffers);
}

} // namespace vyr::render3d
