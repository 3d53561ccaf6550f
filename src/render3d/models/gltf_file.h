// A glTF 2.0 file, text or binary, as far as models need it. Files come from downloaded packs: numbers that
// point nowhere count as missing, and no size is believed that the file's bytes do not back.
#pragma once

#include "formats/archives/json.h"
#include "formats/data/vectors.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace vyr::render3d {

struct GltfNode {
    std::int32_t parent = -1;
    std::string name{};
    formats::Mat4 world = formats::Mat4::identity();
    bool onTurret = false; // it or one above it is named "turret"
    const formats::json::Value* json = nullptr;
};

// Numbers that a file holds for each vertex, joint or key.
class GltfAccessor {
public:
    enum class Source : std::uint8_t { None, Zeros, Bytes };
    enum class Component : std::int32_t { I8 = 5120, U8, I16, U16, U32 = 5125, F32 };

    Source source = Source::None; // Zeros: the file names no bytes
    Component component = Component::F32;
    std::size_t components = 1;
    bool matrix = false;
    bool normalised = false;
    std::size_t count = 0; // as stated, without bytes; else no more than they hold
    std::size_t stride = 0;
    const std::uint8_t* data = nullptr;

    // How many elements the file really holds.
    std::size_t backed() const { return source == Source::Bytes ? count : 0; }
    // Fills as many of `out` as an element has. False, and `out` as it was, when there is nothing to read.
    bool read(std::size_t element, std::span<float> out) const;
    // The components as whole numbers; what is none gives 0.
    std::uint32_t whole(std::size_t element, std::size_t part = 0) const;
};

class GltfFile {
public:
    enum class Error { None, Parse, Buffers };

    GltfFile() = default;
    GltfFile(const GltfFile&) = delete; // the nodes point into it
    GltfFile& operator=(const GltfFile&) = delete;

    // With `buffers` false only the nodes can be asked for.
    Error open(const std::string& path, bool buffers);

    const std::vector<GltfNode>& nodes() const { return nodes_; }
    std::size_t bytes() const { return file_.size() + held_; } // with the buffers beside it
    // The elements of one of the file's lists ("materials", "meshes").
    std::span<const formats::json::Value> list(std::string_view name) const;
    // What the member points to in that list; null when it is missing or points beyond the list.
    const formats::json::Value* linked(const formats::json::Value* from, std::string_view member,
                                       std::string_view inList) const;
    std::optional<std::size_t> link(const formats::json::Value* from, std::string_view member,
                                    std::size_t size) const;

    // Without source when the number is missing, or the elements are stored as changes to others.
    GltfAccessor accessor(const formats::json::Value* from, std::string_view member) const;
    std::span<const std::uint8_t> view(const formats::json::Value* from, std::string_view member) const;

private:
    bool parse(const std::string& path);
    bool readNodes();
    bool loadBuffers(const std::string& path);

    formats::json::Value json_{};
    std::vector<std::uint8_t> file_{};
    std::span<const std::uint8_t> binary_{}; // the binary chunk
    std::vector<std::vector<std::uint8_t>> loaded_{};
    std::vector<std::span<const std::uint8_t>> buffers_{};
    std::size_t held_ = 0; // bytes of loaded_
    std::vector<GltfNode> nodes_{};
};

// Numbers of a JSON value as floats, missing and unreal ones as in `defaults`.
float gltfNumber(const formats::json::Value* from, std::string_view member, float missing);
bool gltfNumbers(const formats::json::Value* from, std::string_view member, std::span<float> out);

} // namespace vyr::render3d
