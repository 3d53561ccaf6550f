// The older game's CD as a list of files, whether it is an image or a folder.
#pragma once

#include "formats/archives/byte_source.h"

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace vyr::platform {

struct Disc {
    struct Item {
        std::string name; // from the disc's root, with "/"
        std::uint64_t size = 0;
    };

    virtual ~Disc() = default;
    // Null when the file cannot be read. What it gives must not outlive the disc.
    virtual std::unique_ptr<formats::ByteSource> open(const std::string& name) = 0;

    std::vector<Item> items;
    std::string label;
    std::string description;
};

// Throws a std::runtime_error that says why it is no disc.
std::unique_ptr<Disc> openDisc(const std::string& path);

// May the path be joined to a folder that it must not leave?
bool safeRelative(std::string_view path);

} // namespace vyr::platform
