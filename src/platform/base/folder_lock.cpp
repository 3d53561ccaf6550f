/*
 * Holds an flock on an open descriptor of the folder; closing the descriptor gives the lock back.
 */
#include "platform/base/folder_lock.h"

#include "platform/base/safefs.h"

#include <cerrno>

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

namespace vyr::platform {

FolderLock::FolderLock(const std::filesystem::path& folder) {
    safefs::ensureDir(folder);
    folder_ = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
}

FolderLock::~FolderLock() {
    if (folder_ >= 0) close(folder_);
}

bool FolderLock::take() {
    // Only EWOULDBLOCK means another holder; other errors count as taken.
    return flock(folder_, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK;
}

} // namespace vyr::platform
