// Where the files of archives and discs are written.
#pragma once

#include <map>
#include <string>
#include <string_view>

namespace vyr::formats {

// The paths below one folder. What is there already in another spelling keeps it, so that "MISSIONS" and
// "Missions" of two sources end in one folder, and a later file replaces an earlier one of the same name.
class TargetPaths {
public:
    explicit TargetPaths(std::string root) : root_(std::move(root)) {}
    // `relative` must be safe. The path need not exist, but counts as used from now on.
    std::string of(std::string_view relative);

private:
    using Names = std::map<std::string, std::string>; // in lower case, to the spelling in use
    const std::string& spelling(const std::string& folder, std::string_view name);

    std::string root_;
    std::map<std::string, Names> folders_;
};

} // namespace vyr::formats
