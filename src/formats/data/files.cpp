/*
 * Turns a folder and a name of any case into the path of what is on the disc, and reads whole
 * files into memory. A look-up tries the name as written first; when that misses, it goes through
 * the name one element after another, and each path found is the folder for the next. The look-ups
 * take a file system error for "not there", while readFile throws.
 */
#include "formats/data/files.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <memory>
#include <stdexcept>
#include <string_view>
#include <system_error>

namespace vyr::formats {

namespace fs = std::filesystem;

namespace {

std::string join(const std::string& folder, std::string_view name) {
    return folder + (folder.ends_with('/') ? "" : "/") + std::string(name);
}

bool sameName(std::string_view a, std::string_view b) {
    constexpr auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c; };
    // Folds A to Z alone, so the answer does not hang on the locale; other letters must match byte
    // for byte.
    return std::ranges::equal(a, b, {}, lower, lower);
}

std::string findEntry(const std::string& folder, std::string_view name) {
    std::string exact = join(folder, name);
    if (exists(exact)) return exact;
    std::string best;
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        std::string found = entry->path().filename().string();
        // A listing has no fixed order, so the smallest name is kept: for "maps", "MAPS" wins over
        // "Maps", since capitals sort first.
        if (sameName(found, name) && (best.empty() || found < best)) best = std::move(found);
    }
    return best.empty() ? best : join(folder, best);
}

} // namespace

std::string findFileNoCase(const std::string& folder, const std::string& name) {
    if (folder.empty() || name.empty()) return {};
    if (std::string exact = join(folder, name); exists(exact)) return exact;
    std::string path = folder;
    std::string_view rest = name;
    while (!rest.empty() && !path.empty()) {
        const std::size_t end = std::min(rest.find('/'), rest.size());
        path = findEntry(path, rest.substr(0, end));
        // Takes the slash off too; after the last element there is none, so the cut stops at the
        // end.
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
    return path == folder ? std::string() : path;
}

std::string dataSubdir(const std::string& dataDir, const std::string& name) {
    std::string found = findFileNoCase(dataDir, name);
    // A plain file of that name does not count; the joined text is then returned as it stands.
    return isFolder(found) ? found : join(dataDir, name);
}

bool exists(const std::string& path) {
    std::error_code error;
    return fs::exists(path, error);
}

bool isFolder(const std::string& path) {
    std::error_code unknown;
    return fs::is_directory(path, unknown);
}

std::vector<std::uint8_t> readFile(const std::string& path) {
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen(path.c_str(), "rb"), std::fclose);
    if (!file) throw std::runtime_error("cannot open " + path);
    std::error_code unknown;
    const std::uintmax_t expected = fs::file_size(path, unknown);
    std::vector<std::uint8_t> bytes(unknown ? 4096 : expected + 1); // one more shows where the file ends
    std::size_t length = 0;
    for (;;) { // it may have grown, or have no size at all
        // Doubling works because the size starts at 1 or more. A file of 100 bytes gets 101, and
        // the second read finds nothing, so the buffer never grows.
        if (length == bytes.size()) bytes.resize(length * 2);
        const std::size_t count = std::fread(bytes.data() + length, 1, bytes.size() - length, file.get());
        if (count == 0) break;
        length += count;
    }
    // A count of 0 means the end or a failure; only ferror tells which.
    if (std::ferror(file.get())) throw std::runtime_error("cannot read " + path);
    bytes.resize(length);
    return bytes;
}

} // namespace vyr::formats
