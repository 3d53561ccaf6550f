/*
 * Passes a scene through one fragment shader that handles halo, tone curve, grade and the player's
 * display settings, chosen by a block of uniforms. Hdr tests for support at first use, then keeps
 * one render state for composing and another for presenting. compose must succeed before
 * composeMesh, which draws with the state and uniforms it left. Output range and screen target are
 * globals shared by all users, and the range is read anew at each compose.
 */
#include "render/battlefield/hdr.h"
#include "switches/switches.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_log.h>

#include <algorithm>
#include <array>
#include <cstdio>
#include <cstdlib>
#include <utility>

namespace vyr::render {

namespace {

constexpr unsigned char kShader[] = {
#embed "tonemap.frag.spv"
};

bool gExtended = false; // the window shows more than white
float gHeadroom = 1;
SDL_Texture* gScreen = nullptr;

// What the shader reads, in its order.
struct Uniforms {
    float exposure = 1, peak = 1, knee = 1, haloStrength = 0;
    float haloScaleX = 1, haloScaleY = 1, linearInput = 0, linearOutput = 0;
    float highlightDesaturation = 0, adjusts = 0, unused[2] = {};
    float brightness = 0, contrast = 0, gamma = 1, saturation = 0;
    float desaturation = 0, toe = 0, cool = 0, lift = 0;
};
// Five rows of four floats. Fields must keep their order and fill whole rows, as the shader reads
// the block by position.
static_assert(sizeof(Uniforms) == 80);

float fromEnvironment(SwitchName name, float otherwise, float low, float high) {
    const char* text = switchValue(name);
    // The limits apply to the switch's value, not to the default.
    return text && *text ? std::clamp(static_cast<float>(std::atof(text)), low, high) : otherwise;
}

bool draw(SDL_Renderer* renderer, SDL_GPURenderState* state, const Uniforms& uniforms, SDL_Texture* texture,
          const SDL_FRect& source, const SDL_FRect& target) {
    if (!state || !SDL_SetGPURenderStateFragmentUniforms(state, 0, &uniforms, sizeof uniforms)) return false;
    SDL_BlendMode before = SDL_BLENDMODE_NONE;
    SDL_GetTextureBlendMode(texture, &before);
    // The shader's result has to replace the target, not blend with it by the scene's alpha. The
    // texture's own mode is put back afterwards.
    SDL_SetTextureBlendMode(texture, SDL_BLENDMODE_NONE);
    const bool drawn =
        SDL_SetGPURenderState(renderer, state) && SDL_RenderTexture(renderer, texture, &source, &target);
    // Reset even after a failure; otherwise later, unrelated draws would run through this shader.
    SDL_SetGPURenderState(renderer, nullptr);
    SDL_SetTextureBlendMode(texture, before);
    return drawn;
}

} // namespace

DisplayAdjust DisplayAdjust::fromSettings(int brightness, int contrast, int gamma, int saturation) {
    const auto within = [](int value, int low, int high) {
        return static_cast<float>(std::clamp(value, low, high));
    };
    // Whole settings become shader amounts: a brightness of 50 gives 0.25, a contrast of 50 gives
    // 0.3 and a gamma of 140 gives 1.4.
    return {within(brightness, -50, 50) / 200, within(contrast, -50, 50) * 0.006f,
            within(gamma, 80, 140) / 100, within(saturation, -50, 50) / 100};
}

Grade Grade::natural(float strength) {
    static const std::array<float, 4> base = [] {
        std::array<float, 4> v{0.22f, 0.035f, 1.0f, 0.03f};
        // sscanf stops at the first number it cannot read, and the values after it keep their
        // defaults.
        if (const char* text = switchValue("VYR_GRADE"))
            std::sscanf(text, "%f,%f,%f,%f", &v[0], &v[1], &v[2], &v[3]);
        v[0] = std::clamp(v[0], 0.001f, 0.9f);
        return v;
    }();
    const float s = std::clamp(strength, 0.0f, 1.0f);
    // Desaturation does not fade out fully: with the default base, strength 0 still gives 0.099
    // and strength 1 gives 0.22. It stays above zero because compose takes zero to mean no grade.
    // The last two values do go to 0.
    return {std::max(0.001f, (0.45f + 0.55f * s) * base[0]), base[1] * (0.4f + 0.6f * s), s * base[2],
            s * base[3]};
}

void setHdrOutput(bool extended, float headroom) {
    gExtended = extended;
    gHeadroom = std::max(1.0f, headroom);
}
bool hdrOutputExtended() {
    return gExtended;
}
float hdrOutputHeadroom() {
    // Without extended output this is 1, whatever headroom was set.
    return gExtended ? gHeadroom : 1;
}
void setScreenTarget(SDL_Texture* texture) {
    // Only the pointer is kept; the texture still belongs to the caller.
    gScreen = texture;
}
SDL_Texture* screenTarget() {
    return gScreen;
}

SDL_FRect frameIn(const SDL_Texture& scene, int w, int h) {
    const auto side = [](int frame, int whole) {
        // When the frame fills only part of the texture, half a pixel is left off so that
        // filtering does not reach texels outside it: 800 of 1024 gives 799.5, 1024 of 1024 stays
        // whole.
        return static_cast<float>(frame) - (frame < whole ? 0.5f : 0.0f);
    };
    return {0, 0, side(w, scene.w), side(h, scene.h)};
}

Hdr::Hdr(SDL_Renderer* renderer)
    : renderer_(renderer), shader_(renderer), exposure_(fromEnvironment("VYR_EXPOSURE", 1, 0.1f, 8)),
      knee_(fromEnvironment("VYR_SDR_KNEE", 0.6f, 0.3f, 0.95f)) {}

bool Hdr::available() {
    // Marked as tested before the test runs, so a failure is final for this object and is logged
    // once.
    if (std::exchange(tested_, true)) return usable_;
    usable_ = shader_.create(kShader);
    if (usable_) {
        // One black pixel serves as the halo when there is none, since the state always needs a
        // second texture.
        black_.reset(SDL_CreateTexture(renderer_, SDL_PIXELFORMAT_ARGB8888, SDL_TEXTUREACCESS_STATIC, 1, 1));
        constexpr std::uint32_t kBlack = 0xff000000;
        usable_ = uploadTexture(black_.get(), &kBlack, 1, 1) && bindHalo(nullptr);
    }
    if (!usable_)
        SDL_Log("HDR rendering: unavailable on this renderer (%s) - 8-bit lighting", SDL_GetError());
    return usable_;
}

// A state keeps the texture it was made with.
bool Hdr::bindHalo(SDL_Texture* halo) {
    SDL_Texture* wanted = halo ? halo : black_.get();
    SDL_GPUTexture* texture = gpuTextureOf(wanted);
    // The state is rebuilt only when the GPU texture differs. After a failed rebuild bound_ is
    // null and the next call tries again.
    if (composeState_ && texture == bound_) return true;
    composeState_ = shader_.state(wanted);
    bound_ = composeState_ ? texture : nullptr;
    return composeState_ != nullptr;
}

TexturePtr Hdr::createTarget(SDL_Renderer* renderer, int w, int h) {
    const SDL_PropertiesID wanted = SDL_CreateProperties();
    SDL_SetNumberProperty(wanted, SDL_PROP_TEXTURE_CREATE_FORMAT_NUMBER, SDL_PIXELFORMAT_RGBA64_FLOAT);
    SDL_SetNumberProperty(wanted, SDL_PROP_TEXTURE_CREATE_ACCESS_NUMBER, SDL_TEXTUREACCESS_TARGET);
    SDL_SetNumberProperty(wanted, SDL_PROP_TEXTURE_CREATE_WIDTH_NUMBER, w);
    SDL_SetNumberProperty(wanted, SDL_PROP_TEXTURE_CREATE_HEIGHT_NUMBER, h);
    // SDL treats float textures as linear unless told otherwise; naming sRGB keeps the colours
    // drawn into it unconverted.
    SDL_SetNumberProperty(wanted, SDL_PROP_TEXTURE_CREATE_COLORSPACE_NUMBER, SDL_COLORSPACE_SRGB);
    TexturePtr texture(SDL_CreateTextureWithProperties(renderer, wanted));
    SDL_DestroyProperties(wanted);
    // Four channels of 16 bits make 8 bytes a pixel: 1920 x 1080 takes 15.8 MB.
    const double megabytes = static_cast<double>(w) * h * 8 / (1 << 20);
    static int failedW = 0, failedH = 0;
    if (texture && megabytes >= 4) {
        // A failure is logged again only when the size changes, so that a retry in each frame does
        // not flood the log.
        SDL_Log("Target %s %dx%d (%.1f MB)", "HDR canvas", w, h, megabytes);
    } else if (!texture && (w != failedW || h != failedH)) {
        SDL_Log("Target %s %dx%d (%.1f MB) FAILED: %s", "HDR canvas", w, h, megabytes, SDL_GetError());
        failedW = w;
        failedH = h;
    }
    return texture;
}

bool Hdr::compose(SDL_Texture* scene, int w, int h, SDL_Texture* bloom, float bloomStrength,
                  const SDL_FRect& target, bool toneMap, const Grade& grade) {
    if (w <= 0 || h <= 0 || !scene || !available()) return false;
    // A halo that cannot be bound is dropped and the scene is composed without it; only a failure
    // with black as well gives up.
    if (bloom && !bindHalo(bloom)) bloom = nullptr;
    if (!bloom && !bindHalo(nullptr)) return false;
    Uniforms u;
    u.haloStrength = bloom ? std::max(0.0f, bloomStrength) : 0;
    // The ratio of texture to frame: a scene 1024 wide with a frame of 800 gives 1.28.
    u.haloScaleX = static_cast<float>(scene->w) / static_cast<float>(w);
    u.haloScaleY = static_cast<float>(scene->h) / static_cast<float>(h);
    u.highlightDesaturation = 0.5f;
    if (toneMap) {
        u.exposure = exposure_;
        // Peak is 1 on a normal screen and at most 4 on an extended one. Without tone mapping,
        // exposure, peak and knee all stay at 1.
        u.peak = std::min(4.0f, hdrOutputHeadroom());
        u.knee = u.peak > 1 ? 0.8f : knee_;
    }
    if (grade.desaturation > 0) {
        u.desaturation = grade.desaturation;
        u.toe = std::max(grade.toe, 1e-4f);
        u.cool = grade.cool;
        u.lift = grade.lift;
    }
    return draw(renderer_, composeState_.get(), u, scene, frameIn(*scene, w, h), target);
}

bool Hdr::composeMesh(SDL_Texture* scene, std::span<const SDL_Vertex> vertices,
                      std::span<const int> indices) {
    // Sets no uniforms of its own: the state still holds those of the last compose. Without a
    // state it returns false and draws nothing.
    const bool drawn =
        composeState_ && SDL_SetGPURenderState(renderer_, composeState_.get()) &&
        SDL_RenderGeometry(renderer_, scene, vertices.data(), static_cast<int>(vertices.size()),
                           indices.data(), static_cast<int>(indices.size()));
    SDL_SetGPURenderState(renderer_, nullptr);
    return drawn;
}

bool Hdr::presentCanvas(SDL_Texture* canvas, const SDL_FRect& target, bool extended,
                        const DisplayAdjust& adjust) {
    if (!canvas || !available()) return false;
    // A state of its own, so that presenting leaves the halo and uniforms of composeState_
    // untouched.
    if (!presentState_) presentState_ = shader_.state(black_.get());
    Uniforms u;
    u.peak = u.knee = 10000;
    u.linearOutput = extended;
    // Default settings leave `adjusts` at 0 and the neutral values in place.
    if (adjust != DisplayAdjust()) {
        u.adjusts = 1;
        u.brightness = adjust.brightness;
        u.contrast = adjust.contrast;
        u.gamma = std::max(adjust.gamma, 0.1f);
        u.saturation = adjust.saturation;
    }
    SDL_SetTextureScaleMode(canvas, SDL_SCALEMODE_NEAREST);
    return draw(renderer_, presentState_.get(), u, canvas,
                {0, 0, static_cast<float>(canvas->w), static_cast<float>(canvas->h)}, target);
}

} // namespace vyr::render
