/*
 * Adds glows and discs of light over the finished picture with SDL's 2D renderer. strength() turns
 * camera, sun and light into one factor, and draw() scales the alpha of each spot by it or draws
 * nothing at 0. The spots lie on a line through the picture's middle, in the direction of the sun
 * on the screen. Two white round textures, made at the first draw that needs them, serve all spots
 * and are tinted for each.
 */
#include "render3d/core/sun_glare.h"

#include "render/battlefield/scene_light.h"
#include "render3d/terrain/value_noise.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

namespace vyr::render3d {

namespace {

// alpha gets the distance from the middle, 1 at the middle of a side and about 1.41 in the
// corners. It has to reach 0 by 1, or the square's edges would show; negative results are cut to
// 0.
template<class AlphaFn> render::TexturePtr makeRound(SDL_Renderer* renderer, AlphaFn&& alpha) {
    constexpr int kSide = 128;
    render::TexturePtr texture(
        SDL_CreateTexture(renderer, SDL_PIXELFORMAT_ABGR8888, SDL_TEXTUREACCESS_STATIC, kSide, kSide));
    if (!texture) return nullptr;
    std::vector<render::Colour> pixels;
    // Takes the middle of a pixel: 0 gives -0.992 and 127 gives 0.992, so the shape is symmetric.
    const auto place = [](int i) { return (static_cast<float>(i) + 0.5f) / (kSide / 2) - 1; };
    for (int y = 0; y < kSide; ++y)
        for (int x = 0; x < kSide; ++x)
            pixels.push_back(render::rgba(
                255, 255, 255,
                static_cast<int>(255 * std::max(alpha(std::hypot(place(x), place(y))), 0.0f) + 0.5f)));
    render::uploadTextureLogged(texture.get(), pixels.data(), kSide, kSide, "glare");
    SDL_SetTextureBlendMode(texture.get(), SDL_BLENDMODE_ADD);
    SDL_SetTextureScaleMode(texture.get(), SDL_SCALEMODE_LINEAR);
    return texture;
}

} // namespace

float SunGlare::strength(const Camera3D& camera, Vec3 sun, const render::SceneLight& light, bool hdr) {
    if (light.neutral || !light.modern) return 0;
    // 1 up to an elevation of 0.66, 0 from 0.9 on, and 0.5 at 0.78.
    const float low = smoothstep(clamp01((0.9f - light.sunElevation) / 0.24f));
    const float level = std::hypot(camera.forward.x, camera.forward.z), across = std::hypot(sun.x, sun.z);
    // A camera looking straight down or a sun straight overhead has no level direction, and the
    // division below would be by 0.
    if (low <= 0 || level < 1e-4f || across < 1e-4f) return 0;
    const float facing = (camera.forward.x * sun.x + camera.forward.z * sun.z) / (level * across);
    const float tilted = smoothstep(clamp01((camera.tilt - 0.25f) / 0.8f));
    // The test of facing keeps pow from a negative base, which would give NaN. A sun 60 degrees to
    // the side has facing 0.5 and keeps 0.33. Bloom adds up to a quarter, all of it from 0.5 on.
    const float all = (hdr ? 1.15f : 1) * (0.75f + 0.25f * std::min(2 * light.bloom, 1.0f)) * low *
                      (facing > 0 ? std::pow(facing, 1.6f) : 0) * tilted;
    return all < 0.01f ? 0 : all;
}

void SunGlare::draw(SDL_Renderer* renderer, const Camera3D& camera, Vec3 sun, const render::SceneLight& light,
                    bool hdr, int width, int height) {
    const float all = strength(camera, sun, light, hdr);
    // The minus is there because y grows downwards on the screen.
    const float right = formats::dot(sun, camera.right), down = -formats::dot(sun, camera.up),
                length = std::hypot(right, down);
    if (all <= 0 || length < 1e-4f) return;
    // Falls off as a bell, 0.37 at r = 0.42, and the clamped factor takes it to 0 over the outer
    // third.
    if (!glow_)
        glow_ = makeRound(
            renderer, [](float r) { return clamp01(3 * (1 - r)) * std::exp(-(r / 0.42f) * (r / 0.42f)); });
    if (!disc_)
        disc_ = makeRound(renderer, [](float r) {
            // A faint disc of 0.3 with a bright rim at r = 0.82; the last eighth fades to 0.
            const float rim = (r - 0.82f) / 0.1f;
            return clamp01(8 * (1 - r)) * (0.3f + 0.7f * std::exp(-rim * rim));
        });
    if (!glow_ || !disc_) return;

    // Where the sun would leave the picture, seen from its middle.
    const float x = right / length, y = down / length, w = static_cast<float>(width) / 2,
                h = static_cast<float>(height) / 2;
    // The nearer border decides. In 1920x1080 with the direction 0.8, 0.6 the side is 1200 away
    // and the bottom 900, so reach is 900. 1e9 stands for a border that is never met.
    const float reach =
        std::min(std::abs(x) > 1e-4f ? w / std::abs(x) : 1e9f, std::abs(y) > 1e-4f ? h / std::abs(y) : 1e9f);
    // Scaled so that the strongest channel is 1, which keeps the sun's hue and drops its
    // brightness. The 0.001 avoids a division by 0.
    const float most = std::max({light.sun[0], light.sun[1], light.sun[2], 0.001f});
    const float red = light.sun[0] / most, green = light.sun[1] / most, blue = light.sun[2] / most;
    const float paleGreen = 0.5f * green + 0.5f, paleBlue = 0.6f * blue + 0.4f;
    const float size = 2 * std::min(w, h);
    struct Spot {
        SDL_Texture* texture;
        float at; // on the way from the middle to that place; below 0 beyond the middle
        float side;
        std::array<float, 3> colour;
        float alpha;
    };
    SDL_Texture *glow = glow_.get(), *disc = disc_.get();
    // The first glow sits right on the border. The second lies 0.08 * size beyond it whichever way
    // the sun is, 86 pixels for a size of 1080, as the division by reach cancels out.
    for (const Spot& spot :
         {Spot{glow, 1, 2.4f, {red, 0.95f * green, 0.85f * blue}, 0.2f},
          {glow, 1 + 0.08f * size / reach, 1.1f, {1, 0.45f * green + 0.5f, 0.5f * blue + 0.3f}, 0.28f},
          {disc, 0.45f, 0.07f, {red, 0.85f * paleGreen, 0.6f * paleBlue}, 0.1f},
          {disc, -0.25f, 0.05f, {0.7f * red, paleGreen, 0.8f * paleBlue}, 0.08f},
          {disc, -0.5f, 0.13f, {0.6f * red, 0.75f * paleGreen, paleBlue}, 0.06f},
          {disc, -0.85f, 0.2f, {red, 0.7f * paleGreen, 0.5f * paleBlue}, 0.045f},
          {disc, -1.15f, 0.09f, {0.8f * red, 0.6f * paleGreen, paleBlue}, 0.06f}}) {
        const float side = spot.side * size;
        const SDL_FRect place{w + spot.at * reach * x - side / 2, h + spot.at * reach * y - side / 2, side,
                              side};
        // The tint stays on a texture that several spots share, so colour and alpha are both set
        // anew for each.
        SDL_SetTextureColorModFloat(spot.texture, spot.colour[0], spot.colour[1], spot.colour[2]);
        SDL_SetTextureAlphaModFloat(spot.texture, std::min(spot.alpha * all, 1.0f));
        SDL_RenderTexture(renderer, spot.texture, nullptr, &place);
    }
}

} // namespace vyr::render3d
