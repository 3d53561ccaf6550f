// Where a file of an archive is written.
#pragma once

#include <string>
#include <string_view>

namespace vyr::formats {

// The path below the folder `root`. A folder that is there already in another spelling is used, so that
// "MISSIONS" and "Missions" of two sources end in one. `relative` must be safe.
std::string targetPath(const std::string& root, std::string_view relative);

} // namespace vyr::formats
