// How the program writes files: whole, checked and in one step, so that a crash, a full disk or a pulled
// plug leaves the old file or the new one. All functions return false on failure and put a short English
// text into `error`; they throw nothing of their own and may be called from any thread.
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <span>
#include <string>
#include <vector>

namespace vyr::platform {

namespace safefs {

using Bytes = std::vector<std::uint8_t>;

// The folder with all its parents.
bool ensureDir(std::filesystem::path folder, std::string* error = nullptr);
// Writes, syncs and closes; the file may be left half-written on failure.
bool writeRaw(const std::filesystem::path& path, std::span<const std::uint8_t> bytes, std::string& error);
bool readAll(const std::filesystem::path& path, Bytes& out, std::string* error = nullptr);
// Replaces the target in one step, also when it lies on another file system; folders are only renamed.
bool movePath(const std::filesystem::path& from, const std::filesystem::path& to, std::string& error);

void removeTree(const std::filesystem::path& folder); // what cannot be deleted stays

struct WriteHooks { // for tests
    std::function<bool(const std::filesystem::path&, std::span<const std::uint8_t>, std::string&)> write;
};

// Makes the target hold exactly these bytes. Until that is certain the target stays as it was.
bool writeFileVerified(const std::filesystem::path& target, std::span<const std::uint8_t> bytes,
                       std::string& error, const WriteHooks* hooks = nullptr);

} // namespace safefs

// The same for a path given as text; the error names the file.
bool writeFileAtomic(const std::string& target, std::span<const std::uint8_t> bytes, std::string& error);

namespace user_data_detail {

// Copies a folder tree and checks that every file arrived with its size. Overwrites nothing.
bool copyTreeVerified(const std::filesystem::path& from, const std::filesystem::path& to, std::string& error,
                      std::uintmax_t& files, std::uintmax_t& bytes);

} // namespace user_data_detail

} // namespace vyr::platform
