// The pages of the original look: what stands where, and which commands belong to it.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace vyr::formats {

struct UilWidget {
    std::string kind;    // "BUTTON", "TEXTBOX" ...
    std::string variant; // empty, or begins with "_"
    std::string name;
    std::int32_t x = 0, y = 0;
    std::int32_t width = 0, height = 0;
    std::vector<std::string> fields; // first those that describe a widget of this kind, then its commands

    static std::size_t fixedFields(std::string_view kind);
    const std::string& field(std::size_t index) const; // empty when there is none
    std::vector<std::string> commands() const;
};

struct UilPage {
    std::vector<UilWidget> widgets;

    const UilWidget* find(std::string_view name) const; // null: none
};

UilPage parseUil(std::span<const std::uint8_t> bytes);
UilPage loadUil(const std::string& path);

// menus.uib: page names, with the names of their files without extension.
std::unordered_map<std::string, std::string> parseMenus(std::span<const std::uint8_t> bytes);
// colours.uib: 0xRRGGBB; the highest byte means nothing.
std::unordered_map<std::string, std::uint32_t> parseUiColours(std::span<const std::uint8_t> bytes);

} // namespace vyr::formats
