/*
 * Reads ranges of bytes from a file or from a window on another source, and refuses a range that
 * passes the end.
 */
#include "formats/archives/byte_source.h"

#include <filesystem>
#include <system_error>

namespace vyr::formats {

FileSource::FileSource(const std::string& path) {
    std::error_code error;
    if (!std::filesystem::is_regular_file(path, error)) return; // a folder can be opened, but not read
    file_.open(path, std::ios::binary);
    file_.seekg(0, std::ios::end);
    const std::streamoff end = file_ ? std::streamoff(file_.tellg()) : -1;
    good_ = end >= 0;
    size_ = good_ ? static_cast<std::uint64_t>(end) : 0;
}

bool FileSource::read(std::uint64_t offset, std::span<std::uint8_t> to) {
    // Subtracting avoids the overflow that offset plus size could have.
    if (offset > size_ || to.size() > size_ - offset) return false;
    // Seeking and reading share one file position, so another thread must not come between them.
    const std::lock_guard lock(mutex_);
    // Flags left by an earlier failed read would make the seek fail too.
    file_.clear();
    file_.seekg(static_cast<std::streamoff>(offset));
    file_.read(reinterpret_cast<char*>(to.data()), static_cast<std::streamsize>(to.size()));
    return file_ && static_cast<std::size_t>(file_.gcount()) == to.size();
}

bool SubSource::read(std::uint64_t offset, std::span<std::uint8_t> to) {
    return offset <= length_ && to.size() <= length_ - offset && base_.read(start_ + offset, to);
}

} // namespace vyr::formats
