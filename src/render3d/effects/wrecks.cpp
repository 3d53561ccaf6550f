// The store of wrecks, their fall and their burning down.
#include "render3d/effects/wrecks.h"

namespace vyr::render3d {

float Wrecks::rnd() {
    rng_ ^= rng_ << 13;
    rng_ ^= rng_ >> 17;
    rng_ ^= rng_ << 5;
    return static_cast<float>(rng_ & 0xffffff) / 16777216.0f;
}

void Wrecks::reset() {
    for (Hulk& hulk : hulks) hulk.active = false;
    count = 0;
    stall_ = 0;
}

Wrecks::Hulk* Wrecks::owner(int, int) {
    return nullptr;
}

Wrecks::Hulk& Wrecks::take() {
    return hulks[0];
}

Wrecks::HulkPose Wrecks::pose(const Hulk&) {
    return {};
}

void Wrecks::crashOf(Hulk&, const game::World&, const Terrain&, const game::Unit&, const Hulk*) {}

void Wrecks::update(const render::Effects&, const game::World&, const Terrain&, float, const Hidden&,
                    const HasModel&) {}

} // namespace vyr::render3d
