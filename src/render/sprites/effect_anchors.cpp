#include "render/sprites/effect_anchors.h"

namespace vyr::render {

void PackAnchors::load(const ArtPack*, const formats::Templates&) {}

bool PackAnchors::buildingAnchors(const game::World&, int, int, std::string_view,
                                  std::vector<EffectAnchor>& out) const {
    out.clear();
    return false;
}

bool PackAnchors::unitAnchors(const game::World&, int, int, std::string_view,
                              std::vector<EffectAnchor>& out) const {
    out.clear();
    return false;
}

static std::uint8_t at(const std::vector<std::uint8_t>& table, int type) {
    return type >= 0 && type < static_cast<int>(table.size()) ? table[static_cast<std::size_t>(type)] : 0;
}

bool PackAnchors::buildingOverlayOff(int type) const {
    return at(overlayOff, type) != 0;
}
int PackAnchors::buildingGlowBlink(int type) const {
    return at(glowBlink, type);
}
bool PackAnchors::buildingOverlayKeep(int type) const {
    return at(overlayKeep, type) != 0;
}

} // namespace vyr::render
