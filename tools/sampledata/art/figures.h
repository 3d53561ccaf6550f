#pragma once

#include "sampledata/art/art.h"

namespace sampledata {

std::vector<Frame> unitFrames(const ArtRequest& request);     // and turrets
std::vector<Frame> buildingFrames(const ArtRequest& request); // and their guns, sites and work
std::vector<Frame> iconFrames(const ArtRequest& request);

} // namespace sampledata
