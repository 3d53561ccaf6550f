/*
 * Keeps a locked file in a folder while a start is under way. leftIn has to be called first,
 * because it opens and locks the file; without that, write and remove do nothing.
 */
#include "platform/app/start_marker.h"

#include <format>

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

namespace vyr::platform {

StartMarker::~StartMarker() {
    if (file_ >= 0) close(file_);
}

bool StartMarker::leftIn(const std::string& folder) {
    if (folder.empty()) return false;
    path_ = folder + "starting.marker";
    // Asked before the open below, which would create the file and make every start look like a
    // failed one.
    const bool found = access(path_.c_str(), F_OK) == 0;
    file_ = open(path_.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0644);
    // A lock held elsewhere means that another copy is starting just now, so its file is no sign
    // of a failure and is left alone.
    if (file_ < 0 || flock(file_, LOCK_EX | LOCK_NB) == 0) return found;
    close(file_);
    file_ = -1;
    return false;
}

void StartMarker::write(std::string_view driver) {
    if (file_ < 0) return;
    std::string text =
        "Corvane is starting; this file is removed once the window has drawn for a few seconds.\n";
    if (!driver.empty()) text += std::format("driver={}\n", driver);
    written_ = ftruncate(file_, 0) == 0 &&
               pwrite(file_, text.data(), text.size(), 0) == static_cast<ssize_t>(text.size());
}

void StartMarker::remove() {
    if (file_ < 0) return;
    unlink(path_.c_str());
    close(file_);
    file_ = -1;
    written_ = false;
}

} // namespace vyr::platform
