#include "render/sprites/art_pack.h"

namespace vyr::render {

std::unique_ptr<ArtPack> ArtPack::open(const std::string&) {
    return nullptr;
}

std::string ArtPack::userDir() {
    return {};
}
void ArtPack::setUserDirOverride(const std::string&) {}
void ArtPack::setExclusiveDir(const std::string&) {}
std::vector<std::string> ArtPack::searchDirs() {
    return {};
}
std::vector<std::string> ArtPack::available() {
    return {};
}
std::string ArtPack::threeDPack(const std::string&) {
    return {};
}
bool ArtPack::isRedesign(const std::string&) {
    return false;
}
void ArtPack::invalidate() {}
std::int32_t ArtPack::generation() {
    return 0;
}

std::int32_t ArtPack::packFrame(std::int32_t frame) const {
    return frame;
}
bool ArtPack::hasFrame(std::int32_t) const {
    return false;
}
std::int32_t ArtPack::lifeFrames(std::int32_t, std::int32_t) const {
    return 0;
}
bool ArtPack::hotspot(std::int32_t, std::int32_t&, std::int32_t&) const {
    return false;
}
bool ArtPack::loadFrame(std::int32_t, ArtImage&, ArtImage&, ArtImage&) const {
    return false;
}
bool ArtPack::loadGlow(std::int32_t, ArtImage&) const {
    return false;
}

const ArtPack::TileDir& ArtPack::tileDir(std::string_view set) const {
    return tileDirs_[std::string(set)];
}
std::int32_t ArtPack::tileCount(std::string_view set) const {
    return static_cast<std::int32_t>(tileDir(set).tiles.size());
}
bool ArtPack::loadTile(std::string_view, std::int32_t, ArtImage&) const {
    return false;
}
bool ArtPack::hasSection(std::string_view) const {
    return false;
}
bool ArtPack::loadImage(std::string_view, std::int32_t, ArtImage&) const {
    return false;
}

} // namespace vyr::render
