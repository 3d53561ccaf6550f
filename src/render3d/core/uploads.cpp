// Everything of a frame that changed goes to the GPU in one pass.
#include "render3d/core/renderer3d.h"
#include "render3d/models/track_marks.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <span>

namespace vyr::render3d {

namespace {

// The 19 floats are those that packCards writes for each corner: 6 + 2 + 4 + 4 + 3. A card takes
// 304 bytes of vertices and 24 of indices. Change this together with the put calls and the vertex
// layout.
constexpr std::uint32_t kFloats = 19, kCardBytes = 4 * kFloats * sizeof(float),
                        kIndexBytes = 6 * sizeof(std::uint32_t);

// Only a view of the list, which must outlive its use. A temporary vector lasts until the end of
// the full expression, long enough for one upload call.
template<class T> std::span<const std::byte> bytesOf(const std::vector<T>& list) {
    return std::as_bytes(std::span(list));
}

} // namespace

// Binds the device and the open copy pass together for the upload methods; valid only until upload
// ends the pass.
struct Renderer3D::Uploads {
    SDL_GPUDevice* device;
    SDL_GPUCopyPass* pass;

    // Where a copy is not recorded, it is tried again with the next frame.
    bool toBuffer(const GpuBuffer& buffer, std::span<const std::byte> bytes) const {
        return uploadBuffer(device, pass, buffer, bytes);
    }
    bool toTexture(const GpuTexture& texture, std::span<const std::byte> bytes, int width, int height,
                   int level = 0) const {
        return uploadTexture(device, pass, texture, bytes, width, height, level);
    }
};

// --- Cards -------------------------------------------------------------------------------------------------

// What lies on the ground first, as it was added; then the cards from far to near. Where several are nearly
// as far away, the order of adding decides.
void Renderer3D::packCards() {
    // cards_ holds pointers into the scene's list, so that list must not change while they are in
    // use.
    cards_.clear();
    for (const bool billboards : {false, true})
        for (const Card& card : scene.cards.list)
            if (card.billboard == billboards) cards_.push_back(&card);
    const auto end = cards_.end();
    auto first = std::ranges::find(cards_, true, &Card::billboard);
    // Equal depths fall back to the address, which is the order of adding because the cards lie in
    // one list.
    std::ranges::sort(first, end, [](const Card* a, const Card* b) {
        return a->depth != b->depth ? a->depth > b->depth : a < b;
    });
    // Cuts the sorted cards into groups within 0.01 of their farthest card and puts each group
    // back in order of adding. Depths 5.005, 5.000 and 4.990 give a group of two and a group of
    // one. Measuring from the first card keeps a long chain of small gaps from becoming one group.
    while (first != end) {
        const auto last =
            std::find_if(first, end, [&](const Card* card) { return (*first)->depth - card->depth > 0.01f; });
        std::ranges::sort(first, last);
        first = last;
    }

    const auto count = static_cast<std::uint32_t>(cards_.size());
    if (count > cardRoom_) {
        // Room doubles from at least 8192, so 20000 cards get 32768 and small growth does not make
        // new buffers each frame.
        std::uint32_t room = std::max(cardRoom_, 8192u);
        while (room < count) room *= 2;
        cardBuffer_ = makeBuffer(device_, SDL_GPU_BUFFERUSAGE_VERTEX, room * kCardBytes);
        cardIndices_ = makeBuffer(device_, SDL_GPU_BUFFERUSAGE_INDEX, room * kIndexBytes);
        cardTransfer_ = makeTransfer(device_, room * kCardBytes);
        // If one of the three could not be made the room is 0, and the next frame with cards tries
        // again. The new index buffer is empty, hence the reset of cardsIndexed_.
        cardRoom_ = cardBuffer_ && cardIndices_ && cardTransfer_ ? room : 0;
        cardsIndexed_ = 0;
    }
    // Cycling lets SDL hand out other memory if the GPU still reads the last frame's cards.
    auto* out = count > 0 && cardRoom_ > 0
                    ? static_cast<float*>(SDL_MapGPUTransferBuffer(device_, cardTransfer_.get(), true))
                    : nullptr;
    // An empty list tells upload to copy no cards, as there is nothing new in the transfer buffer.
    if (!out) return cards_.clear();
    const auto put = [&](auto... values) { ((*out++ = values), ...); };
    for (const Card* each : cards_) {
        const Card& card = *each;
        for (std::size_t k = 0; k < 4; ++k) {
            // A standing card gives its four corners one common anchor; a lying one is anchored
            // corner by corner.
            const Vec3 corner = card.corner[k], anchor = card.billboard ? card.anchor : corner,
                       shaded = card.spos[k];
            put(corner.x, corner.y, corner.z, anchor.x, anchor.y, anchor.z);
            // Bit 0 of the corner chooses between left and right, bit 1 between top and bottom:
            // corner 1 reads uv[2] and uv[1], corner 2 reads uv[0] and uv[3].
            put(card.uv[k % 2 ? 2 : 0], card.uv[k / 2 ? 3 : 1]);
            put(card.color[0], card.color[1], card.color[2], card.color[3] * card.cornerAlpha[k]);
            // The first value tells the kinds apart: 2 in the air, 1 standing, 0 lying on the
            // ground.
            put(card.air ? 2.0f : card.billboard ? 1.0f : 0.0f, card.flash, card.groundX[k], card.groundZ[k]);
            put(shaded.x, shaded.y, shaded.z);
        }
    }
    SDL_UnmapGPUTransferBuffer(device_, cardTransfer_.get());
}

// --- The pass ----------------------------------------------------------------------------------------------

void Renderer3D::upload(SDL_GPUCommandBuffer* commands) {
    // Runs after packCards, whose transfer buffer it copies. Each part keeps its own flag until
    // its copy was recorded, so a failure, even of the pass itself, only delays that part.
    Uploads uploads{device_, SDL_BeginGPUCopyPass(commands)};
    if (!uploads.pass) return;
    if (!builtinsUploaded_) uploadBuiltins(uploads);
    if (terrainChanged_) uploadTerrain(uploads);
    if (surroundBuilt_ || surroundMoved_) uploadSurround(uploads);
    if (tileMapChanged_)
        tileMapChanged_ =
            !uploads.toTexture(tileMap_, bytesOf(tileOfCell_), view.terrain.mapWidth, view.terrain.mapHeight);

    if (!cards_.empty()) {
        // The indices depend on the card's place and not on its content, so they are written once
        // per buffer size. Card 1 gets 4, 5, 6 and 6, 5, 7.
        if (cardsIndexed_ != cardRoom_) {
            std::vector<std::uint32_t> indices;
            indices.reserve(std::size_t{6} * cardRoom_);
            for (std::uint32_t b = 0; b < 4 * cardRoom_; b += 4)
                indices.insert(indices.end(), {b, b + 1, b + 2, b + 2, b + 1, b + 3});
            if (uploads.toBuffer(cardIndices_, bytesOf(indices))) cardsIndexed_ = cardRoom_;
        }
        const SDL_GPUTransferBufferLocation from{cardTransfer_.get(), 0};
        const SDL_GPUBufferRegion to{cardBuffer_.get(), 0, static_cast<Uint32>(cards_.size()) * kCardBytes};
        // Cycling is allowed because every card in use is written anew; nothing of the old content
        // is needed.
        SDL_UploadToGPUBuffer(uploads.pass, &from, &to, true);
    }
    SDL_EndGPUCopyPass(uploads.pass);
}

// The flag becomes true only if every texture and every level went through; otherwise the whole
// set is sent again next frame.
void Renderer3D::uploadBuiltins(Uploads& uploads) {
    constexpr int kRing = 64, kDisc = 32;
    // White, as opaque as its distance from the middle says.
    const auto round = [](int size, auto&& alpha) {
        std::vector<std::uint32_t> pixels;
        for (int y = 0; y < size; ++y)
            for (int x = 0; x < size; ++x) {
                const auto place = [&](int i) {
                    // Pixel centres map to the range -1 to 1: with 64 pixels, 0 becomes about
                    // -0.98 and 63 about 0.98.
                    return (static_cast<float>(i) + 0.5f) / static_cast<float>(size / 2) - 1;
                };
                const float at = std::clamp(alpha(std::hypot(place(x), place(y))), 0.0f, 1.0f);
                pixels.push_back(0xffffffu | static_cast<std::uint32_t>(255 * at) << 24);
            }
        return pixels;
    };
    // Opaque at radius 0.86, falling to nothing at 0.77 and 0.95.
    const auto ring = round(kRing, [](float r) { return 1 - std::abs(r - 0.86f) / 0.09f; });
    // Opaque up to radius 0.45, then a smooth fall to nothing at the rim.
    const auto disc = round(kDisc, [](float r) {
        const float t = std::clamp((1 - r) / 0.55f, 0.0f, 1.0f);
        return t * t * (3 - 2 * t);
    });
    builtinsUploaded_ = uploads.toTexture(white_, bytesOf(std::vector{0xffffffffu}), 1, 1) &&
                        uploads.toTexture(clear_, bytesOf(std::vector{0u}), 1, 1) &&
                        uploads.toTexture(ring_, bytesOf(ring), kRing, kRing) &&
                        uploads.toTexture(disc_, bytesOf(disc), kDisc, kDisc);
    const TrackTexture tracks = buildTrackTexture();
    for (int level = 0; level < kTrackTextureLevels; ++level)
        builtinsUploaded_ &=
            uploads.toTexture(tracks_, bytesOf(tracks.levels[static_cast<std::size_t>(level)]),
                              tracks.width >> level, tracks.height >> level, level);
}

void Renderer3D::uploadTerrain(Uploads& uploads) {
    Terrain& terrain = view.terrain;
    // A new generation of ground needs a buffer of its own size. That buffer starts without
    // content, so all vertices are marked as undrawn, and the indices are dropped to be sent again
    // too.
    if (!terrainVertices_ || uploadedGround_ != terrain.generation) {
        terrainVertices_ = makeBuffer(device_, SDL_GPU_BUFFERUSAGE_VERTEX,
                                      static_cast<std::uint32_t>(bytesOf(terrain.vertices).size()));
        terrainIndices_.reset();
        uploadedGround_ = terrain.generation;
        terrain.undrawn = {0, 0, terrain.vertsX - 1, terrain.vertsY - 1};
    }
    if (!terrainIndices_ || uploadedIndices_ != terrain.indexVersion) {
        if (!terrainIndices_.upload(device_, uploads.pass, SDL_GPU_BUFFERUSAGE_INDEX,
                                    bytesOf(terrain.indices))) {
            terrainIndices_.reset(); // nothing is drawn before it is there
            return;
        }
        uploadedIndices_ = terrain.indexVersion;
        indexCount_ = terrain.indices.size();
    }
    // Leaving early keeps terrainChanged_ and the undrawn area, so the same rows are tried again.
    if (!terrain.undrawn.empty() && !uploadVertices(uploads.pass)) return;
    terrainChanged_ = false;
    ++terrainRevision_;
    terrain.undrawn = {};
}

// Of each row of the ground only what changed.
bool Renderer3D::uploadVertices(SDL_GPUCopyPass* pass) {
    const Terrain& terrain = view.terrain;
    const int first = terrain.undrawn.y0, last = terrain.undrawn.y1;
    // The undrawn area is a rectangle, so the first row's size holds for each row. Both ends
    // count: rows 3 to 5 need room for three.
    const std::size_t bytes = terrain.undrawnPart(first).size_bytes();
    const GpuTransfer transfer = makeTransfer(device_, bytes * static_cast<std::size_t>(last + 1 - first));
    void* mapped =
        transfer && terrainVertices_ ? SDL_MapGPUTransferBuffer(device_, transfer.get(), false) : nullptr;
    if (!mapped) return false;
    auto* out = static_cast<TerrainVertex*>(mapped);
    // Rows are packed without gaps in the transfer buffer; the loop below gives each its place in
    // the full grid.
    for (int y = first; y <= last; ++y) out = std::ranges::copy(terrain.undrawnPart(y), out).out;
    SDL_UnmapGPUTransferBuffer(device_, transfer.get());

    SDL_GPUTransferBufferLocation from{transfer.get(), 0};
    for (int y = first; y <= last; ++y) {
        // The GPU buffer mirrors the vertex list, so all that lies before the row is its byte
        // offset.
        const std::span before(terrain.vertices.data(), terrain.undrawnPart(y).data());
        const SDL_GPUBufferRegion to{terrainVertices_.get(), static_cast<Uint32>(before.size_bytes()),
                                     static_cast<Uint32>(bytes)};
        // Must not cycle: a fresh buffer would lose the vertices outside the changed area.
        SDL_UploadToGPUBuffer(pass, &from, &to, false);
        from.offset += to.size;
    }
    return true;
}

void Renderer3D::uploadSurround(Uploads& uploads) {
    Surround& surround = view.surround;
    if (surround.empty()) return;
    // A new surround needs all its buffers and the far texture. One that only moved skips this and
    // sends just its vertices.
    if (surroundBuilt_) {
        surroundVertices_ = makeBuffer(device_, SDL_GPU_BUFFERUSAGE_VERTEX,
                                       static_cast<std::uint32_t>(bytesOf(surround.vertices).size()));
        surroundIndices_ = makeBuffer(device_, SDL_GPU_BUFFERUSAGE_INDEX,
                                      static_cast<std::uint32_t>(bytesOf(surround.indices).size()));
        surroundFar_ = makeTexture(device_, SDL_GPU_TEXTUREFORMAT_R8G8B8A8_UNORM, surround.cols,
                                   surround.rows, SDL_GPU_TEXTUREUSAGE_SAMPLER);
        if (!uploads.toBuffer(surroundIndices_, bytesOf(surround.indices)) ||
            !uploads.toTexture(surroundFar_, bytesOf(surround.farTexel), surround.cols, surround.rows)) {
            surroundIndices_.reset(); // nothing is drawn before all is there
            return;
        }
    }
    if (!uploads.toBuffer(surroundVertices_, bytesOf(surround.vertices))) {
        surroundIndices_.reset();
        // The indices are gone now, so a mere move has to become a full build for the next frame
        // to bring them back.
        surroundBuilt_ = true;
        return;
    }
    surroundBuilt_ = surroundMoved_ = false;
}

} // namespace vyr::render3d
