/*
 * Records the passes of a 3D frame into one command buffer: depth as the light sees it, depth as
 * the camera sees it for the ambient occlusion, then the picture itself. The main pass samples the
 * shadow map and pushes lights_, so the shadow and occlusion passes have to be recorded before it.
 * The passes pick the ground's triangles through the same range methods, which keeps depth and
 * picture in step. The draws are summed up in drawCalls.
 */
#include "render/frame_probe.h"
#include "render3d/core/renderer3d.h"
#include "render3d/core/switches.h"

#include <algorithm>
#include <array>

namespace vyr::render3d {

namespace {

// Shared by the terrain and the cards, so that a card in shadow darkens by the same light as the
// ground around it.
constexpr float kAmbient = 0.62f, kDiffuse = 0.55f;

// Leaves both buffers bound for the draws that follow. The index buffers must hold 32-bit values.
void bindVertices(SDL_GPURenderPass* pass, const GpuBuffer& vertices, const GpuBuffer& indices) {
    const SDL_GPUBufferBinding vertex{vertices.get(), 0}, index{indices.get(), 0};
    SDL_BindGPUVertexBuffers(pass, 0, &vertex, 1);
    SDL_BindGPUIndexBuffer(pass, &index, SDL_GPU_INDEXELEMENTSIZE_32BIT);
}

// Draws nothing but depth, over all that the texture held.
SDL_GPURenderPass* beginDepthPass(SDL_GPUCommandBuffer* commands, SDL_GPUTexture* depth) {
    // The depth must be stored, as it is read after the pass: the shadow map by the main pass, the
    // other by the occlusion.
    const SDL_GPUDepthStencilTargetInfo target = clearedDepth(depth, SDL_GPU_STOREOP_STORE);
    return SDL_BeginGPURenderPass(commands, nullptr, 0, &target);
}

} // namespace

// Of two lists the one with fewer triangles is for views from afar.
Renderer3D::IndexRange Renderer3D::terrainRange() const {
    // One index buffer holds both lists, one behind the other. With 90000 indices and an
    // adaptiveIndexCount of 60000, a near view draws {0, 60000} and a far one {60000, 30000}, as
    // first and count.
    const Terrain& terrain = view.terrain;
    const auto all = static_cast<std::uint32_t>(indexCount_),
               fine = static_cast<std::uint32_t>(terrain.adaptiveIndexCount);
    // Without a second list the whole buffer is drawn. The test against all also keeps the
    // unsigned all - fine from wrapping or being zero.
    if (terrain.vertsPerCell != 8 || fine == 0 || fine >= all) return {0, all};
    return seenFromNear() ? IndexRange{0, fine} : IndexRange{fine, all - fine};
}

// Uses the same tests of cell size and distance as terrainRange(), so that the land around changes
// its list at the same zoom as the map. The near range starts at the buffer's beginning, the far
// one leaves out the first edgeCount indices and runs to the end.
Renderer3D::IndexRange Renderer3D::surroundRange() const {
    const Surround& land = view.surround;
    if (view.terrain.vertsPerCell != 8 || seenFromNear()) return {0, land.skirtEnd};
    return {land.edgeCount, land.indexCount - land.edgeCount};
}

// Judged once for the camera's own distance and not per cell. The shadow pass asks this too, about
// the camera and not the light, since shadows from another list than the drawn one would not fit
// the ground.
bool Renderer3D::seenFromNear() const {
    return view.camera.pixelsAt(view.camera.distance) >= 1.5f;
}

// The pipeline and both buffers must be bound before.
void Renderer3D::drawRange(SDL_GPURenderPass* pass, IndexRange range) {
    SDL_DrawGPUIndexedPrimitives(pass, range.count, 1, range.first, 0, 0);
    ++drawCalls;
}

void Renderer3D::shadowPass(SDL_GPUCommandBuffer* commands, const ModelFrame& models) {
    const render::FrameProbe::Scope scope("3dShadowRec");
    SDL_GPURenderPass* pass = beginDepthPass(commands, shadowMap_.get());
    if (!pass) return;
    // The terrain and the surround share this pipeline and the matrix in vertex slot 0, so they
    // are drawn before the calls that may set others.
    SDL_BindGPUGraphicsPipeline(pass, terrainDepthPipe_.get());
    SDL_PushGPUVertexUniformData(commands, 0, &lightVP_, sizeof lightVP_);
    bindVertices(pass, terrainVertices_, terrainIndices_);
    drawRange(pass, terrainRange());
    if (surroundSeen_) {
        bindVertices(pass, surroundVertices_, surroundIndices_);
        drawRange(pass, surroundRange());
    }
    if (ground_.designed)
        drawCalls += designed_->drawShadow(pass, commands, lightVP_, shadowFormat_,
                                           designed_->lightCulled ? &designed_->lightRocks : nullptr, true);
    if (clutterShown_) drawCalls += clutter_->drawShadow(pass, commands, models);
    if (view.models()) {
        // A copy, because the flag must not reach the caller's frame, which the later passes use
        // as well.
        ModelFrame shadows = models;
        shadows.forShadows = true;
        drawCalls += view.hook->drawShadowDepth(pass, commands, shadows);
    }
    if (scene.wildlife) drawCalls += scene.wildlife->drawDepth(pass, commands, lightVP_, shadowFormat_, true);
    SDL_EndGPURenderPass(pass);
}

// The depth of what the camera sees, at a share of the picture's size.
bool Renderer3D::viewDepthPass(SDL_GPUCommandBuffer* commands, SDL_GPUTexture* depth, float scale,
                               const ModelFrame& models, const Options3D& options) {
    // On failure the caller leaves the occlusion off for this frame.
    SDL_GPURenderPass* pass = beginDepthPass(commands, depth);
    if (!pass) return false;
    const Camera3D& camera = view.camera;
    // Covers the frame's share of the texture from its corner: a frame of 1920 x 1080 at a scale
    // of 0.5 fills 960 x 540.
    const SDL_GPUViewport viewport{
        0, 0, static_cast<float>(frameWidth_) * scale, static_cast<float>(frameHeight_) * scale, 0, 1};
    SDL_SetGPUViewport(pass, &viewport);
    SDL_BindGPUGraphicsPipeline(pass, terrainViewDepthPipe_.get());
    SDL_PushGPUVertexUniformData(commands, 0, &camera.viewProj, sizeof camera.viewProj);
    bindVertices(pass, terrainVertices_, terrainIndices_);
    drawRange(pass, terrainRange());
    if (surroundSeen_ && options.sandstormHaze && options.shroudOn) {
        bindVertices(pass, surroundVertices_, surroundIndices_);
        drawRange(pass, surroundRange());
    }
    // The camera has its own list of rocks, apart from the light's: a rock outside the picture can
    // still throw a shadow into it.
    if (ground_.designed)
        drawCalls += designed_->drawShadow(pass, commands, camera.viewProj, shadowFormat_,
                                           designed_->viewCulled ? &designed_->viewRocks : nullptr, false);
    if (view.models()) {
        // The hook's depth drawing looks through lightVP, so putting the camera's matrix there
        // makes it draw the camera's view. The copy keeps the real light matrix for the main pass.
        ModelFrame depthOnly = models;
        depthOnly.lightVP = camera.viewProj;
        drawCalls += view.hook->drawShadowDepth(pass, commands, depthOnly);
    }
    if (scene.wildlife)
        drawCalls += scene.wildlife->drawDepth(pass, commands, camera.viewProj, shadowFormat_, false);
    SDL_EndGPURenderPass(pass);
    return true;
}

void Renderer3D::occlusionPass(SDL_GPUCommandBuffer* commands, ModelFrame& models, const Options3D& options) {
    // Both switches are read at the first call and hold for the rest of the run.
    static const bool off = isSet("VYR_SSAO_OFF");
    static const auto tuning = Ssao::Tuning::from(switchText("VYR_SSAO"));
    // The white texture stands in until the occlusion is really there, so that each early return
    // below leaves the models and the ground a texture to bind.
    models.occlusion = occlusion_ = {white_.get(), linear_.get()};
    occlusionDepthDrawn_ = false;
    // ensure() comes last, so that it is not asked for textures when another condition already
    // rules the occlusion out.
    if (!richGround() || !options.ambientOcclusion || off || timing_.leavesOut(FrameTiming::Occlusion) ||
        !terrainVertices_ || !terrainIndices_ || !ssao_.ensure(targetWidth_, targetHeight_, shadowFormat_))
        return;
    if (!viewDepthPass(commands, ssao_.depth(), 0.5f, models, options)) return;
    occlusionDepthDrawn_ = true;

    const Camera3D& camera = view.camera;
    const float halfWidth = static_cast<float>(frameWidth_) / 2,
                halfHeight = static_cast<float>(frameHeight_) / 2;
    // Tangent of half the vertical angle of view. With a height of 1080 and a focal length of 1200
    // it is 540 / 1200 = 0.45, and a width of 1920 gives 0.45 * 1920 / 1080 = 0.8 across.
    const float tangent = static_cast<float>(camera.height) / 2 / camera.focal;
    ssao_.compute(
        commands,
        {tangent * static_cast<float>(camera.width) / static_cast<float>(std::max(camera.height, 1)), tangent,
         0.05f * camera.distance, 12 * camera.distance, halfWidth, halfHeight, tuning});
    // Factors from a pixel of the full picture to a texture coordinate; the 0.5 goes with the half
    // scale above. In a texture 960 wide, pixel 960 of the picture lands at 960 * 0.5 / 960 = 0.5.
    // They travel in lights_, which the main pass pushes.
    lights_.ssao = {0.5f / static_cast<float>(ssao_.width()), 0.5f / static_cast<float>(ssao_.height()),
                    tuning.onSky, tuning.onSun};
    models.occlusion = occlusion_ = ssao_.result();
}

// Returns false when the pass cannot begin; nothing is drawn then.
bool Renderer3D::mainPass(SDL_GPUCommandBuffer* commands, const ModelFrame& models,
                          const Options3D& options) {
    SDL_GPUColorTargetInfo colour{};
    // With multisampling the samples are resolved into scene_ at the end of the pass, without it
    // scene_ is drawn to directly. Either way the finished picture is in scene_.
    colour.texture = multisampled_ ? multisampled_.get() : scene_.get();
    colour.clear_color = {0, 0, 0, 1};
    colour.load_op = SDL_GPU_LOADOP_CLEAR;
    colour.store_op = multisampled_ ? SDL_GPU_STOREOP_RESOLVE : SDL_GPU_STOREOP_STORE;
    colour.resolve_texture = multisampled_ ? scene_.get() : nullptr;
    SDL_GPUDepthStencilTargetInfo depth = clearedDepth(depth_.get(), SDL_GPU_STOREOP_DONT_CARE);
    // Only a format with a stencil part has one to clear.
    if (depthFormat_ == SDL_GPU_TEXTUREFORMAT_D24_UNORM_S8_UINT ||
        depthFormat_ == SDL_GPU_TEXTUREFORMAT_D32_FLOAT_S8_UINT)
        depth.stencil_load_op = SDL_GPU_LOADOP_CLEAR;
    const Pass pass{SDL_BeginGPURenderPass(commands, &colour, 1, &depth), commands};
    if (!pass.pass) return false;
    const SDL_GPUViewport viewport{0, 0, static_cast<float>(frameWidth_), static_cast<float>(frameHeight_),
                                   0, 1};
    SDL_SetGPUViewport(pass.pass, &viewport);
    // Pushed data stay with the command buffer, so slot 1 serves the draws of the whole pass. Slot
    // 0 is for what each kind of draw pushes itself.
    SDL_PushGPUFragmentUniformData(commands, 1, &lights_, sizeof lights_);
    // Designed ground needs models.world to be set, as it is dereferenced here.
    if (ground_.designed)
        drawDesigned(pass, *models.world, options);
    else
        drawTerrain(pass, options);
    // The order matters for whatever blends: cards and particles come last, when the ground, the
    // models and the animals are already in the picture.
    if (clutterShown_) drawCalls += clutter_->draw(pass.pass, commands, models);
    if (view.models()) drawCalls += view.hook->draw(pass.pass, commands, models);
    if (scene.wildlife) drawCalls += scene.wildlife->draw(pass.pass, commands, models, white_.get());
    drawCards(pass, options);
    if (particlesOn_) drawCalls += particles_->draw(pass.pass, commands, particleFrame_);
    SDL_EndGPURenderPass(pass.pass);
    return true;
}

// To be called after a pipeline is bound and before its draws. buildPointLights() makes the buffer
// even when there are no lights.
void Renderer3D::bindLightGrid(const Pass& pass) {
    SDL_GPUBuffer* buffer = gridBuffer_.buffer();
    if (buffer) SDL_BindGPUFragmentStorageBuffers(pass.pass, 0, &buffer, 1);
}

void Renderer3D::drawTerrain(const Pass& pass, const Options3D& options) {
    if (!terrainVertices_ || !terrainIndices_ || !tiles_ || !tileMap_) return;
    const Camera3D& camera = view.camera;
    // Spare fourth components carry single values: fog holds the eye and the fog's start, fog2 the
    // fog's end, the map's size at 32 to a cell and the shroud switch. The third value of light is
    // one over the brightness of level ground in the sun: for sun_.y = 0.8 it is 1 / (0.55 * 0.8 +
    // 0.62), about 0.94.
    struct {
        Float4 sunDir, light, fogColor, fog, fog2;
        Mat4 lightVP;
        Float4 shadow;
    } const uniforms{{sun_.x, sun_.y, sun_.z, 0},
                     {kAmbient, kDiffuse, 1 / (kDiffuse * sun_.y + kAmbient), shadow_[0] > 0 ? 0.12f : 0.42f},
                     {air_.fogColor[0], air_.fogColor[1], air_.fogColor[2], 1},
                     {camera.eye.x, camera.eye.y, camera.eye.z, air_.fogStart},
                     {air_.fogEnd, 32 * static_cast<float>(view.terrain.mapWidth),
                      32 * static_cast<float>(view.terrain.mapHeight), options.shroudOn ? 1.0f : 0},
                     lightVP_,
                     shadow_};
    // The layout must match the shader's block byte for byte: five Float4 make 80, the matrix 64,
    // the last Float4 16.
    static_assert(sizeof uniforms == 160);
    SDL_BindGPUGraphicsPipeline(pass.pass, terrainPipe_.get());
    bindLightGrid(pass);
    SDL_PushGPUVertexUniformData(pass.commands, 0, &camera.viewProj, sizeof camera.viewProj);
    SDL_PushGPUFragmentUniformData(pass.commands, 0, &uniforms, sizeof uniforms);
    // The place in the array is the sampler slot in the shader, so the order is fixed.
    const std::array<SDL_GPUTextureSamplerBinding, 4> textures{{{tiles_.get(), trilinear_.get()},
                                                                {tileMap_.get(), nearest_.get()},
                                                                {shroudTexture_, linear_.get()},
                                                                {shadowMap_.get(), shadowSampler_.get()}}};
    SDL_BindGPUFragmentSamplers(pass.pass, 0, textures.data(), textures.size());
    bindVertices(pass.pass, terrainVertices_, terrainIndices_);
    drawRange(pass.pass, terrainRange());
}

// Neighbours in cards_ with the same texture and pipe go out as one draw. The list is not
// reordered: textures A A B A make three draws, as joining the last A to the first two would draw
// it before B.
void Renderer3D::drawCards(const Pass& pass, const Options3D& options) {
    if (cards_.empty() || cardsIndexed_ == 0) return;
    const Camera3D& camera = view.camera;
    struct {
        Mat4 viewProj;
        Float4 eye, fogEnd;
        Mat4 lightVP;
    } const vertex{camera.viewProj,
                   {camera.eye.x, camera.eye.y, camera.eye.z, air_.fogStart},
                   {air_.fogEnd, 0, 0, 0},
                   lightVP_};
    static_assert(sizeof vertex == 160);
    // Pushed once, since it holds for the cards of all pipes.
    SDL_PushGPUVertexUniformData(pass.commands, 0, &vertex, sizeof vertex);
    // Brightness in shadow as a share of that in the sun. For sun_.y = 0.8 it is (0.62 + 0.0528) /
    // 1.06, about 0.63.
    const float inShadow = (kAmbient + 0.12f * kDiffuse * sun_.y) / (kAmbient + kDiffuse * sun_.y);

    // bound starts with a value that may be a real pipe, so without this flag the first card could
    // go without its pipeline and buffers.
    bool first = true;
    Card::Pipe bound{};
    for (std::size_t start = 0; start < cards_.size();) {
        const Card& card = *cards_[start];
        std::size_t end = start + 1;
        while (end < cards_.size() && cards_[end]->texture == card.texture && cards_[end]->pipe == card.pipe)
            ++end;
        if (first || bound != card.pipe) {
            const float mode = card.pipe == Card::Pipe::Alpha      ? 0
                               : card.pipe == Card::Pipe::Multiply ? 2
                               : card.pipe == Card::Pipe::Relief   ? 3
                                                                   : 1;
            struct {
                Float4 mode, fogColor, shadow;
            } const fragment{{mode, options.shroudOn ? 1.0f : 0,
                              32 * static_cast<float>(view.terrain.mapWidth),
                              32 * static_cast<float>(view.terrain.mapHeight)},
                             {air_.fogColor[0], air_.fogColor[1], air_.fogColor[2], 1},
                             {shadow_[0], shadow_[1], inShadow, shadow_[3]}};
            // The enum's value is the index, so cardPipes_ must be filled in the order of
            // Card::Pipe.
            SDL_BindGPUGraphicsPipeline(pass.pass, cardPipes_[static_cast<std::size_t>(card.pipe)].get());
            bindLightGrid(pass);
            bindVertices(pass.pass, cardBuffer_, cardIndices_);
            SDL_PushGPUFragmentUniformData(pass.commands, 0, &fragment, sizeof fragment);
            bound = card.pipe;
            first = false;
        }
        const std::array<SDL_GPUTextureSamplerBinding, 3> textures{
            {{card.texture, (card.pipe == Card::Pipe::Relief ? trackSampler_ : linear_).get()},
             {shroudTexture_, linear_.get()},
             {shadowMap_.get(), shadowSampler_.get()}}};
        SDL_BindGPUFragmentSamplers(pass.pass, 0, textures.data(), textures.size());
        // Each card has six indices, in the order of cards_. A run from card 2 up to, but not
        // including, card 5 draws 18 indices from index 12 on.
        SDL_DrawGPUIndexedPrimitives(pass.pass, static_cast<Uint32>(6 * (end - start)), 1,
                                     static_cast<Uint32>(6 * start), 0, 0);
        ++drawCalls;
        start = end;
    }
}

} // namespace vyr::render3d
