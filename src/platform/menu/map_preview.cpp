#include "platform/menu/map_preview.h"

namespace vyr::platform {

void MapPreview::build(const formats::MapFile&, const std::string&) {}
void MapPreview::clear() {
    texture_.reset();
    width = height = 0;
}
void MapPreview::draw(const SDL_FRect&) const {}

} // namespace vyr::platform
