// Several programs and threads may want to change the same folder, such as that of the art packs: each takes
// the lock first and holds it until it is done.
#pragma once

#include <filesystem>

namespace vyr::platform {

class FolderLock {
public:
    explicit FolderLock(const std::filesystem::path& folder); // made when it is missing
    ~FolderLock();
    FolderLock(const FolderLock&) = delete;
    FolderLock& operator=(const FolderLock&) = delete;

    // False while somebody else has it. Where the file system knows no locks, nobody is waited for.
    bool take();

private:
    int folder_;
};

} // namespace vyr::platform
