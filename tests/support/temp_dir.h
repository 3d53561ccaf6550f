// A folder of its own for a test, removed with everything in it.
#pragma once

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

#include <stdlib.h>

namespace vyr::test {

// Ties a uniquely named folder to an object's lifetime, and reads and writes whole files as raw
// bytes. Copying is barred because the first copy destroyed would take the other's folder along.
class TempDir {
public:
    TempDir() {
        // mkdtemp writes its choice over the six X's, so the name has to be a string that can be
        // changed.
        std::string name = (std::filesystem::temp_directory_path() / "corvane-test-XXXXXX").string();
        path_ = mkdtemp(name.data());
    }
    ~TempDir() {
        // With an error code a failed removal is passed over; an exception leaving a destructor
        // would end the program.
        std::error_code ignored;
        std::filesystem::remove_all(path_, ignored);
    }
    TempDir(const TempDir&) = delete;
    TempDir& operator=(const TempDir&) = delete;

    std::filesystem::path operator/(const std::string& name) const { return path_ / name; }
    const std::filesystem::path& path() const { return path_; }

private:
    std::filesystem::path path_;
};

inline std::string readText(const std::filesystem::path& path) {
    std::ifstream in(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(in), {}};
}

inline void writeText(const std::filesystem::path& path, const std::string& text) {
    std::filesystem::create_directories(path.parent_path());
    std::ofstream(path, std::ios::binary) << text;
}

} // namespace vyr::test
