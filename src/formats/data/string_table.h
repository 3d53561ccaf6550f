// The older game's texts: keys with their texts, in file order. Keys may repeat.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

namespace vyr::formats {

struct StringTable {
    std::vector<std::pair<std::string, std::string>> entries; // key, text in the file's code page
    std::unordered_map<std::string, std::uint64_t> index;     // exact key to its first entry
    std::unordered_map<std::string, std::uint64_t> lowerIndex;

    const std::string* findNoCase(const std::string& key) const; // null: no such key
};

StringTable parseUib(std::span<const std::uint8_t> bytes);
StringTable loadUib(const std::string& path);

} // namespace vyr::formats
