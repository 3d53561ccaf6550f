/*
 * Declares the makers of explosion and projectile pictures, in frame order.
 */
#pragma once

#include "sampledata/art/art.h"

namespace sampledata {

std::vector<Frame> explosionFrames(const ArtRequest& request);
std::vector<Frame> bulletFrames(const ArtRequest& request);

} // namespace sampledata
