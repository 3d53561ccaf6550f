// Example pictures of the graphics options, drawn in a hidden game and kept on disk.
#pragma once

#include "platform/app/not_built.h"
#include "platform/app/settings.h"
#include "render/text/text.h"

#include <string>

namespace vyr::platform {

class GraphicsPreviews {
public:
    GraphicsPreviews(SDL_Renderer*, render::TextRenderer&) {}

    // An empty cache folder: nothing is kept on disk.
    void setData(const std::string& /*dataDir*/, const std::string& /*languageKey*/,
                 const std::string& /*cacheDir*/, const std::string& /*textLanguage*/) {}
    void work() {}    // a little, once a frame
    void release() {} // the hidden game
    int renderShippedSet(const std::string& /*dir*/, const Settings&) {
        return notBuilt("--render-previews");
    }

    bool synchronous = false; // no work in the background
};

} // namespace vyr::platform
