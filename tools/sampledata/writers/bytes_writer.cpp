/*
 * Puts bytes or text on disk in place of what the file held; text takes the same path as bytes.
 */
#include "sampledata/writers/bytes_writer.h"

#include <fstream>
#include <stdexcept>

namespace sampledata {

void writeFile(const std::filesystem::path& path, std::span<const std::uint8_t> bytes) {
    std::filesystem::create_directories(path.parent_path());
    std::ofstream file(path, std::ios::binary | std::ios::trunc);
    file.write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
    // Closing flushes what is still buffered, so the check below also sees a late failure such as
    // a full disk.
    file.close();
    if (!file) throw std::runtime_error("cannot write " + path.string());
}

void writeFile(const std::filesystem::path& path, std::string_view text) {
    writeFile(path, std::span(reinterpret_cast<const std::uint8_t*>(text.data()), text.size()));
}

} // namespace sampledata
