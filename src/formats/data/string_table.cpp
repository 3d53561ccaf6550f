/*
 * Reads a counted list of key and text pairs and makes it searchable. Each pair is stored once in
 * file order, and two maps, one by exact key and one by lower-cased key, lead to its position.
 */
#include "formats/data/string_table.h"

#include "formats/data/bytes.h"
#include "formats/data/files.h"
#include "formats/text/text_tools.h"

#include <algorithm>
#include <stdexcept>

namespace vyr::formats {

// The pointer leads into the entries, so adding to them can leave it dangling.
const std::string* StringTable::findNoCase(const std::string& key) const {
    const auto found = lowerIndex.find(lowerCase(key));
    return found == lowerIndex.end() ? nullptr : &entries[found->second].second;
}

StringTable parseUib(std::span<const std::uint8_t> bytes) {
    ByteReader reader(bytes);
    const std::uint32_t count = reader.u32();
    if (count > 100'000) throw std::runtime_error("UIB: implausible entry count");
    StringTable table;
    // Bounded by the bytes present, so a false count cannot reserve much.
    table.entries.reserve(std::min<std::size_t>(count, reader.remaining() / 4));
    for (std::uint32_t i = 0; i < count; i++) {
        std::string key = readString(reader);
        std::string text = readString(reader);
        // emplace keeps an existing key, so the first of repeated keys wins. This must precede the
        // moves below, which empty the key.
        table.index.emplace(key, i);
        table.lowerIndex.emplace(lowerCase(key), i);
        table.entries.emplace_back(std::move(key), std::move(text));
    }
    return table;
}

StringTable loadUib(const std::string& path) {
    return parseUib(readFile(path));
}

} // namespace vyr::formats
