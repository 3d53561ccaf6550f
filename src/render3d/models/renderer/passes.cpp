// How the frame's list of models is drawn: their depth for the sun's shadows, then the models themselves.
#include "render3d/core/gpu.h"
#include "render3d/core/shaders.h"
#include "render3d/core/switches.h"
#include "render3d/core/view3d.h"
#include "render3d/models/renderer/model_renderer.h"
#include "render3d/models/renderer/model_shading.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cstdio>
#include <limits>
#include <span>
#include <string>

namespace vyr::render3d {

namespace {

constexpr Uint8 kInShadow = 255; // in the stencil; no unit on a building has this number

// With any other format the flat shadows fall back to a depth test, and the walk pipelines are not
// made.
bool hasStencil(SDL_GPUTextureFormat format) {
    return format == SDL_GPU_TEXTUREFORMAT_D24_UNORM_S8_UINT ||
           format == SDL_GPU_TEXTUREFORMAT_D32_FLOAT_S8_UINT;
}

// How much of the relief, the sun's highlight, the sky's reflection and the occlusion is shown.
std::array<Float4, 2> materialTuning() {
    // sscanf stops at the first thing that is no number and leaves the remaining factors at 1:
    // "0.5 0" gives 0.5, 0, 1, 1, 1.
    std::array<float, 5> factors{1, 1, 1, 1, 1};
    const std::string text(switchText("VYR_PBR"));
    std::sscanf(text.c_str(), "%f %f %f %f %f", &factors[0], &factors[1], &factors[2], &factors[3],
                &factors[4]);
    return {{{factors[0], factors[1], factors[2], factors[3]}, {factors[4], 0, 0, 0}}};
}

} // namespace

// Remembers what is bound, so that drawOne and bindPage can skip repeated binds. The starting
// values match a fresh pass: no pipeline, no page and stencil reference 0. Code that changes one
// of these directly on the pass must put it back or record it here.
struct ModelRenderer::Drawing {
    static constexpr std::size_t kNone = std::numeric_limits<std::size_t>::max();

    SDL_GPURenderPass* pass;
    SDL_GPUCommandBuffer* commands;
    const ModelFrame& frame;
    ModelVertexUniforms vertex;
    ModelFragmentUniforms fragment{};
    const GpuPipeline* pipe = nullptr;
    std::size_t page = kNone;
    int stencil = 0;
    int calls = 0;
};

// --- Pipelines ---------------------------------------------------------------------------------------------

bool ModelRenderer::ensurePipelines(SDL_GPUDevice* device, const ModelFrame& frame) {
    static const bool walkOff = isOne("VYR_WALK_OFF");
    if (failed_) return false;
    const bool pbr = std::ranges::any_of(library_->models, &Model3D::pbr);
    const MadeFor wanted{frame.colorFormat, frame.depthFormat, frame.shadowFormat,
                         frame.samples,     frame.anisotropy,  pbr};
    if (pipes_[Blended] && madeFor_ == wanted) return true;
    madeFor_ = wanted;
    // Walk and map pipelines are not made in every setup. Without the reset, those from an earlier
    // setup would stay and be taken for valid ones.
    for (GpuPipeline& pipe : pipes_) pipe.reset();
    const bool stencil = hasStencil(frame.depthFormat);
    walkStencil_ = stencil && !walkOff;

    const GpuShaderHandle vertex = createShader(device, ShaderId::ModelVertex),
                          flat = createShader(device, ShaderId::ModelShadowVertex),
                          surface = createShader(device, ShaderId::ModelFragment),
                          shade = createShader(device, ShaderId::ModelShadowFragment),
                          depth = createShader(device, ShaderId::DepthFragment),
                          rich = pbr ? createShader(device, ShaderId::ModelPbrFragment) : GpuShaderHandle();
    // Fills one place of pipes_. If a shader is missing the place stays empty, which the check at
    // the end catches for the four pipelines that are always needed.
    const auto make = [&](Pipe pipe, const GpuShaderHandle& fragment, const char* name) {
        const bool shadow = pipe == Blob || pipe == FlatShadow, walk = pipe == Walk || pipe == WalkPbr,
                   opaque = pipe == Opaque || pipe == OpaquePbr;
        SDL_GPUGraphicsPipelineCreateInfo info = modelPipelineInfo(frame.depthFormat);
        info.vertex_shader = pipe == FlatShadow ? flat.get() : vertex.get();
        info.fragment_shader = fragment.get();
        info.multisample_state.sample_count = frame.samples;
        SDL_GPUDepthStencilState& state = info.depth_stencil_state;
        if (shadow) {
            // A pixel is darkened once, however many layers of a flattened model lie there.
            state.enable_depth_write = pipe == FlatShadow && !stencil;
            if (pipe == FlatShadow) state.compare_op = SDL_GPU_COMPAREOP_LESS;
            state.enable_stencil_test = stencil;
            state.compare_mask = state.write_mask = 0xff;
            // Passes where the stencil does not yet hold the reference, then writes it there, so
            // the next layer on that pixel fails. A layer hidden by depth leaves no mark.
            state.front_stencil_state =
                state.back_stencil_state = {SDL_GPU_STENCILOP_KEEP, SDL_GPU_STENCILOP_REPLACE,
                                            SDL_GPU_STENCILOP_KEEP, SDL_GPU_COMPAREOP_NOT_EQUAL};
        } else if (walkStencil_) {
            state.enable_stencil_test = true;
            state.compare_mask = 0xff;
            // Ordinary pipelines stamp their reference wherever they pass the depth test. The walk
            // pipelines stamp nothing and draw only where the stencil differs from their
            // reference, which spares the pixels of units carrying the same number.
            state.write_mask = walk ? 0 : 0xff;
            state.front_stencil_state = {
                SDL_GPU_STENCILOP_KEEP, walk ? SDL_GPU_STENCILOP_KEEP : SDL_GPU_STENCILOP_REPLACE,
                SDL_GPU_STENCILOP_KEEP, walk ? SDL_GPU_COMPAREOP_NOT_EQUAL : SDL_GPU_COMPAREOP_ALWAYS};
            state.back_stencil_state = state.front_stencil_state;
        }
        SDL_GPUColorTargetDescription colour{};
        colour.format = frame.colorFormat;
        colour.blend_state = opaque ? colourOnly() : alphaBlend();
        info.target_info.color_target_descriptions = &colour;
        info.target_info.num_color_targets = 1;
        if (info.vertex_shader && info.fragment_shader)
            pipes_[pipe] = {device, createPipeline(device, info, name)};
    };
    make(Blended, surface, "models meshPipe");
    make(Opaque, surface, "models meshOpaquePipe");
    make(Blob, shade, "models shadowPipe");
    make(FlatShadow, shade, "models projShadowPipe");
    if (walkStencil_) make(Walk, surface, "models walkPipe");
    // If the shader for maps could not be made, these places stay empty and drawOne uses the plain
    // pipelines even for models with maps.
    if (rich) {
        make(BlendedPbr, rich, "models meshPipe with maps");
        make(OpaquePbr, rich, "models meshOpaquePipe with maps");
        if (walkStencil_) make(WalkPbr, rich, "models walkPipe with maps");
    }

    SDL_GPUGraphicsPipelineCreateInfo shadowMap = modelPipelineInfo(frame.shadowFormat);
    shadowMap.vertex_shader = vertex.get();
    shadowMap.fragment_shader = depth.get();
    // The bias pushes stored depth away from the sun, more on steep faces, so that surfaces do not
    // shadow themselves through rounding.
    shadowMap.rasterizer_state.enable_depth_bias = true;
    shadowMap.rasterizer_state.depth_bias_constant_factor = 2;
    shadowMap.rasterizer_state.depth_bias_slope_factor = 2.5f;
    if (vertex && depth) depthPipe_ = {device, createPipeline(device, shadowMap, "models depthPipe")};
    // The same pipeline without bias, for depth that must match the surface itself. It may be
    // missing without counting as a failure, because drawShadowDepth then takes depthPipe_.
    shadowMap.rasterizer_state.enable_depth_bias = false;
    if (vertex && depth) viewDepthPipe_ = {device, createPipeline(device, shadowMap, "models viewDepthPipe")};

    SDL_GPUSamplerCreateInfo sampler{};
    sampler.address_mode_u = sampler.address_mode_v = sampler.address_mode_w =
        SDL_GPU_SAMPLERADDRESSMODE_CLAMP_TO_EDGE;
    // The filters are left at zero, which is nearest in SDL, so texels stay hard-edged.
    pointSampler_ = {device, SDL_CreateGPUSampler(device, &sampler)};
    linearSampler_ = makeMaterialSampler(device, frame.anisotropy);

    failed_ = !pipes_[Blended] || !pipes_[Opaque] || !pipes_[Blob] || !pipes_[FlatShadow] || !depthPipe_ ||
              !pointSampler_ || !linearSampler_;
    if (failed_) SDL_Log("3D models: pipeline failed: %s", SDL_GetError());
    return !failed_;
}

// Needs a copy pass, which SDL does not allow inside a render pass, so this has to run before the
// passes begin.
void ModelRenderer::uploadPalette(SDL_GPUDevice* device, SDL_GPUCommandBuffer* commands) {
    // Draws without joints still run with the buffer bound, and an empty one could not be made; a
    // single identity matrix fills it.
    if (palette_.empty()) { // the shaders are given one in any case
        const Mat4 rest = Mat4::identity();
        palette_.assign(rest.m.begin(), rest.m.end());
    }
    SDL_GPUCopyPass* pass = SDL_BeginGPUCopyPass(commands);
    const bool sent = pass && paletteBuffer_.upload(device, pass, SDL_GPU_BUFFERUSAGE_GRAPHICS_STORAGE_READ,
                                                    std::as_bytes(std::span(palette_)));
    if (pass) SDL_EndGPUCopyPass(pass);
    if (sent) return;
    SDL_Log("3D models: joint palette buffer failed: %s", SDL_GetError());
    // Without the palette the joint numbers in the list would point at missing or outdated
    // matrices. An empty list makes both passes return 0, and the next prepare tries again.
    draws_.clear();
}

// --- One model ---------------------------------------------------------------------------------------------

bool ModelRenderer::bindPage(Drawing& to, const GpuModel& model) const {
    const Page& page = pages_[model.page];
    if (!page.vertices || !page.indices) return false;
    if (to.page == model.page) return true;
    const SDL_GPUBufferBinding vertices{page.vertices.get(), 0}, indices{page.indices.get(), 0};
    SDL_BindGPUVertexBuffers(to.pass, 0, &vertices, 1);
    SDL_BindGPUIndexBuffer(to.pass, &indices, SDL_GPU_INDEXELEMENTSIZE_32BIT);
    to.page = model.page;
    return true;
}

// The vertex offset is 0, so a page's indices count from the start of the page, not of the model.
// The uniforms are pushed for every range because the matrix, skin and drive differ between parts.
void ModelRenderer::drawRange(Drawing& to, Range range, const Mat4& place) const {
    if (range.empty()) return;
    to.vertex.model = place;
    SDL_PushGPUVertexUniformData(to.commands, 0, &to.vertex, sizeof to.vertex);
    SDL_DrawGPUIndexedPrimitives(to.pass, range.count, 1, range.first, 0, 0);
    ++to.calls;
}

// Draws the hull, rider and turret with whatever pipeline is bound, which lets the colour, flat
// shadow and depth passes share it. The matrix before acts in world space, after the part has been
// placed.
void ModelRenderer::drawParts(Drawing& to, const Draw& draw, const Mat4& before) const {
    const GpuModel& model = models_[static_cast<std::size_t>(draw.model)];
    if (!bindPage(to, model)) return;
    const auto part = [&](Range range, bool turret) {
        // A draw limited to the hull skips turret parts and the reverse; All equals neither and
        // skips nothing.
        if (draw.parts == (turret ? Draw::Hull : Draw::Turret)) return;
        // The first number is where the model's joints begin in the palette. Turret parts get -1,
        // as the turret's own matrix moves them, and no drive values either.
        to.vertex.skin = {turret ? -1.0f : static_cast<float>(draw.joints), draw.unfolding, draw.height,
                          draw.assembly};
        to.vertex.drive = turret ? Float4{} : Float4{draw.drive[0], draw.drive[1], draw.drive[2], 0};
        drawRange(to, range, before * (turret ? draw.turret : draw.world));
    };
    // The simplified mesh wins over a pose, so pose is looked up only when the full model is
    // drawn.
    part(draw.simplified  ? model.simpleBody
         : draw.pose >= 0 ? model.poses[static_cast<std::size_t>(draw.pose)]
                          : model.body,
         false);
    // The rider counts as a turret part if it sits there: it then takes the turret's matrix and is
    // left out of a draw that shows the hull alone.
    part(draw.simplified ? model.simpleRider : model.rider, model.riderOnTurret);
    part(draw.simplified ? model.simpleTurret : model.turret, true);
}

// Draws one model in colour. walkMode is 0 for ordinary models, 1 for the first round of a
// building that units walk on, and 2 for its second round through the walk pipeline.
void ModelRenderer::drawOne(Drawing& to, const Draw& draw, float walkMode) const {
    const GpuModel& model = models_[static_cast<std::size_t>(draw.model)];
    const bool maps = model.pbr() && pipes_[BlendedPbr];
    const Pipe plain = walkMode > 1.5f ? Walk : draw.alpha < 1 || draw.cutBand > 0 ? Blended : Opaque;
    // Relies on the order of Pipe: the three map pipelines follow the plain ones in the same
    // sequence. Opaque is 1 and the distance is 3, giving 4, OpaquePbr.
    const GpuPipeline& pipe = pipes_[static_cast<std::size_t>(plain) + (maps ? BlendedPbr - Blended : 0)];
    if (&pipe != to.pipe) {
        SDL_BindGPUGraphicsPipeline(to.pass, pipe.get());
        SDL_GPUBuffer *joints = paletteBuffer_.get(), *grid = to.frame.lightGrid;
        SDL_BindGPUVertexStorageBuffers(to.pass, 0, &joints, 1);
        SDL_BindGPUFragmentStorageBuffers(to.pass, 0, &grid, 1);
        to.pipe = &pipe;
    }
    // Units keep their place in the stencil, so that the roof above them is not drawn over them.
    const int stencil = draw.walkId > 0 && (draw.walk[2] <= 0 || walkMode > 1.5f) ? draw.walkId : 0;
    // With walkId 7, the building's first round writes 0, a unit on it writes 7, and the second
    // round compares against 7 and so leaves out the unit's pixels. The reference has eight bits,
    // so numbers must stay below kInShadow.
    if (walkStencil_ && stencil != to.stencil) {
        SDL_SetGPUStencilReference(to.pass, static_cast<Uint8>(stencil));
        to.stencil = stencil;
    }

    // Shared by all draws of the pass: the frame's values stay, and whatever differs between
    // models must be set here each time or the previous model's value carries over.
    ModelFragmentUniforms& u = to.fragment;
    u.house = {draw.house[0], draw.house[1], draw.house[2], draw.flash};
    if (to.frame.lights && to.frame.lights->grade[0] > 0) { // calmer all around, so sides must be stronger
        // Moves each channel away from the colour's own grey. House colour 0.8, 0.2, 0.2 has grey
        // 0.379 and becomes about 0.947, 0.137, 0.137; a pure grey stays as it is. The flash in
        // the fourth place is not touched.
        const float grey = 0.299f * u.house[0] + 0.587f * u.house[1] + 0.114f * u.house[2];
        for (std::size_t i = 0; i < 3; ++i)
            u.house[i] = std::clamp((u.house[i] - grey) * 1.35f + grey, 0.0f, 1.0f);
    }
    u.consoleAmbient = draw.consoleAmbient;
    u.sunDir[3] = draw.alpha;
    // 0 when no shroud is shown, 1 for models on the ground, 2 for those in the air.
    u.light[3] = to.frame.view->shroudShown ? draw.air ? 2.0f : 1.0f : 0.0f;
    u.map[3] = draw.glow;
    u.walk = draw.walk;
    u.walkMode = {walkMode, draw.cut, draw.cutBand, draw.drift};
    u.ground = draw.ground;
    // The band goes over as its reciprocal, so 4 becomes 0.25, and 0 stands for no band instead of
    // dividing by zero. A negative charred is a crumbled share and leaves the second number at 1.
    u.dust = {draw.dustBand > 0 ? 1 / draw.dustBand : 0, draw.charred > 0 ? 0.25f : 1, draw.charred,
              draw.ember};
    SDL_PushGPUFragmentUniformData(to.commands, 0, &u, sizeof u);

    SDL_GPUSampler* sampler = model.pointSampled ? pointSampler_.get() : linearSampler_.get();
    std::array<SDL_GPUTextureSamplerBinding, 6> textures{
        {{model.albedo ? model.albedo.get() : white_.get(), sampler},
         to.frame.shroud,
         to.frame.shadowMap,
         {model.material.get(), linearSampler_.get()},
         {model.relief.get(), linearSampler_.get()}}};
    // The occlusion texture comes last in both layouts. With maps it takes slot 5; without them it
    // takes slot 3, replacing the empty material binding.
    const Uint32 count = maps ? 6 : 4;
    textures[count - 1] = to.frame.occlusion;
    SDL_BindGPUFragmentSamplers(to.pass, 0, textures.data(), count);
    drawParts(to, draw, Mat4::identity());
}

// --- The passes --------------------------------------------------------------------------------------------

Mat4 ModelRenderer::builtPart(const Draw& draw) {
    Mat4 squash = Mat4::identity();
    squash[5] = draw.shadowScale;
    squash[13] = draw.ground[3] * (1 - draw.shadowScale);
    return squash;
}

// Without the sun's shadows each model brings its own.
void ModelRenderer::drawFlatShadows(Drawing& to) const {
    const Float4 strength{0.45f, 0, 0, 0};
    SDL_GPUBuffer* joints = paletteBuffer_.get();
    to.vertex.sun = {to.frame.sun.x, to.frame.sun.y, to.frame.sun.z, 0};
    SDL_SetGPUStencilReference(to.pass, kInShadow);
    for (const Pipe pipe : {Blob, FlatShadow}) {
        // Bound without noting it in the Drawing, whose pipe is still null, so the first drawOne
        // binds its own pipeline and buffers.
        SDL_BindGPUGraphicsPipeline(to.pass, pipes_[pipe].get());
        SDL_BindGPUVertexStorageBuffers(to.pass, 0, &joints, 1);
        SDL_PushGPUFragmentUniformData(to.commands, 0, &strength, sizeof strength);
        for (const Draw& draw : draws_) {
            const GpuModel& model = models_[static_cast<std::size_t>(draw.model)];
            // Models that are partly see-through cast no flat shadow, whereas entries marked
            // onlyShadow do.
            if (draw.alpha < 1 || model.ownShadow != (pipe == Blob)) continue;
            if (pipe == FlatShadow) {
                to.vertex.plane = draw.ground;
                drawParts(to, draw, builtPart(draw));
            } else if (bindPage(to, model)) {
                // The shadow mesh has no joints or drive; the values of an earlier draw must not
                // bend it.
                to.vertex.skin = {-1, 0, 0, 0};
                to.vertex.drive = {};
                drawRange(to, model.blob, draw.blob);
            }
        }
    }
    // The Drawing still says 0, and drawOne would otherwise skip setting it and stamp kInShadow.
    SDL_SetGPUStencilReference(to.pass, 0);
}

// Returns the number of draw calls, flat shadows included. prepare must have filled the list for
// this frame, and without a light grid nothing is drawn, since the fragment shaders are given that
// buffer.
int ModelRenderer::draw(SDL_GPURenderPass* pass, SDL_GPUCommandBuffer* commands, const ModelFrame& frame) {
    if (draws_.empty() || !frame.lightGrid) return 0;
    Drawing to{.pass = pass,
               .commands = commands,
               .frame = frame,
               .vertex = {.viewProj = frame.viewProj},
               .fragment = ModelFragmentUniforms(frame)};

    if (frame.shadow[0] < 0.5f) drawFlatShadows(to);
    if (madeFor_.pbr) {
        // Read once and kept, so a change of the switch has no effect while the program runs.
        static const std::array<Float4, 2> tuning = materialTuning();
        SDL_PushGPUFragmentUniformData(commands, 2, &tuning, sizeof tuning);
    }
    // What is solid first, then what is being built, then what can be seen through
    const auto stage = [](const Draw& draw) { return draw.alpha < 1 ? 2 : draw.cutBand > 0 ? 1 : 0; };
    // Goes through the list once per stage, keeping its order within each. See-through models come
    // last so that they blend over the solid ones behind them.
    for (int now = 0; now < 3; ++now)
        for (const Draw& draw : draws_)
            if (!draw.onlyShadow && stage(draw) == now)
                drawOne(to, draw, draw.walkId > 0 && draw.walk[2] > 0 ? 1.0f : 0.0f);
    static const bool walkDebug = isSet("VYR_WALK_DEBUG"); // leaves out what is above units on buildings
    // This second round has to wait until the loop above has stamped every unit; a building drawn
    // here earlier would cover units that come later in the list.
    for (const Draw& draw : draws_)
        if (draw.walkId > 0 && draw.walk[2] > 0 && !walkDebug) drawOne(to, draw, 2);
    if (to.stencil != 0) SDL_SetGPUStencilReference(pass, 0);
    return to.calls;
}

// Writes the models' depth as seen through lightVP, either for the shadow map or, with forShadows
// off, for a depth picture without bias. Needs the same prepared list and palette as draw.
int ModelRenderer::drawShadowDepth(SDL_GPURenderPass* pass, SDL_GPUCommandBuffer* commands,
                                   const ModelFrame& frame) {
    if (draws_.empty()) return 0;
    Drawing to{.pass = pass, .commands = commands, .frame = frame, .vertex = {.viewProj = frame.lightVP}};
    SDL_GPUBuffer* joints = paletteBuffer_.get();
    SDL_BindGPUGraphicsPipeline(pass,
                                (frame.forShadows || !viewDepthPipe_ ? depthPipe_ : viewDepthPipe_).get());
    SDL_BindGPUVertexStorageBuffers(pass, 0, &joints, 1);
    // Fading models are left out of both uses. Entries that exist just for their shadow go into
    // the shadow map but not into the other depth picture, where they would hide things behind an
    // unseen model.
    for (const Draw& draw : draws_)
        if (draw.alpha >= 1 && (frame.forShadows || !draw.onlyShadow)) drawParts(to, draw, builtPart(draw));
    return to.calls;
}

} // namespace vyr::render3d
