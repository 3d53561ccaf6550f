/*
 * Answers every request with an empty frame, so nothing is drawn.
 */
#include "platform/options/option_clips.h"

namespace vyr::platform {

OptionClips::Frame OptionClips::frame(SDL_Renderer*, std::string_view, std::uint64_t) {
    return {};
}

} // namespace vyr::platform
