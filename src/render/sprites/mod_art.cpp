#include "render/sprites/mod_art.h"

namespace vyr::render {

std::int32_t ModArt::packTile(std::string_view, std::int32_t tile) const {
    return tile;
}

ModArt analyseModArt(const ModArtInput& input) {
    ModArt result;
    result.ownTileAttributes = input.ownTileAttributes;
    return result;
}

} // namespace vyr::render
