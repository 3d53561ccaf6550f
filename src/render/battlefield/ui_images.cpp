/*
 * Turns a picture file into a texture with its size. loadUiImage finds the file and picks the way
 * by its ending: TGA pixels are uploaded directly, other formats pass through a surface that can
 * be given a transparent colour. Blending and scaling are set last, once a texture exists.
 * Failures are logged rather than thrown on, so callers have to test the texture.
 */
#include "render/battlefield/ui_images.h"

#include "formats/data/files.h"
#include "formats/data/tga.h"
#include "formats/text/text_tools.h"
#include "render/sprites/pictures.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cctype>
#include <exception>
#include <filesystem>

namespace vyr::render {

namespace {

// Takes over the surface, which is freed on return. Without one the image stays empty; if only the
// texture fails, the size is still filled in.
UiImage fromSurface(SDL_Renderer* renderer, SurfacePtr surface) {
    UiImage image;
    if (!surface) return image;
    image.texture.reset(SDL_CreateTextureFromSurface(renderer, surface.get()));
    image.width = surface->w;
    image.height = surface->h;
    return image;
}

UiImage fromTga(SDL_Renderer* renderer, const std::string& path) {
    // An exception from here passes up to loadUiImage, which logs it.
    const formats::TgaImage picture = formats::loadTga(path);
    UiImage image;
    image.width = static_cast<int>(picture.width);
    image.height = static_cast<int>(picture.height);
    image.texture.reset(SDL_CreateTexture(renderer, SDL_PIXELFORMAT_ABGR8888, SDL_TEXTUREACCESS_STATIC,
                                          image.width, image.height));
    if (image.texture)
        uploadTextureLogged(image.texture.get(), picture.pixels.data(), image.width, image.height,
                            "UI image");
    return image;
}

// Needs a texture. Blending must be on for transparent pixels to let the background through.
void finish(UiImage& image, bool smooth) {
    SDL_SetTextureBlendMode(image.texture.get(), SDL_BLENDMODE_BLEND);
    SDL_SetTextureScaleMode(image.texture.get(), smooth ? SDL_SCALEMODE_LINEAR : SDL_SCALEMODE_NEAREST);
}

} // namespace

UiImage loadUiImage(SDL_Renderer* renderer, const std::string& folder, const std::string& name, bool smooth,
                    bool colourKey) {
    const std::string path = formats::findFileNoCase(folder, name);
    if (path.empty()) {
        SDL_Log("UI image %s not found", name.c_str());
        return {};
    }
    UiImage image;
    try {
        if (formats::endsWithNoCase(path, ".tga")) {
            image = fromTga(renderer, path);
        } else {
            SurfacePtr surface = loadPicture(path);
            if (surface && colourKey) {
                // A palette without magenta would name its nearest colour, which belongs to the picture.
                surface.reset(SDL_ConvertSurface(surface.get(), SDL_PIXELFORMAT_ABGR8888));
                // The key has to be set before the texture is made, because that step turns the
                // keyed pixels into transparent ones. In the 32-bit format only exact 255, 0, 255
                // matches.
                SDL_SetSurfaceColorKey(surface.get(), true, SDL_MapSurfaceRGB(surface.get(), 255, 0, 255));
            }
            image = fromSurface(renderer, std::move(surface));
        }
    } catch (const std::exception& error) {
        // The image is still empty at this point, so the message for a missing texture follows as
        // well.
        SDL_Log("UI image %s: %s", path.c_str(), error.what());
    }
    if (image.texture) {
        finish(image, smooth);
    } else {
        SDL_Log("UI image %s could not be loaded: %s", path.c_str(), SDL_GetError());
    }
    return image;
}

} // namespace vyr::render
