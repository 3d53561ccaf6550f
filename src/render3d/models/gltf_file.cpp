/*
 * Opens a glTF model, as plain JSON or as a binary container, and gives checked access to its
 * nodes and numbers. open() parses the JSON, then works out each node's parent and world matrix,
 * then loads the buffers if they are wanted. After that accessor() follows the indices from
 * accessor to view to buffer and returns a GltfAccessor, whose read() and whole() fetch single
 * elements. Nodes, views and accessors point into data that the GltfFile holds, so it must outlive
 * them.
 */
#include "render3d/models/gltf_file.h"

#include "formats/data/files.h"
#include "formats/text/text_tools.h"
#include "render3d/models/skinning.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <exception>
#include <limits>

namespace vyr::render3d {

using formats::Mat4;
using formats::json::field;
using formats::json::Value;

namespace {

// No model is so large; what is beyond it, or no number, would spoil all that is computed from it.
constexpr float kFarthest = 1e9f;
// Limits the sum of all buffers that are loaded through a uri, 512 MiB.
constexpr std::size_t kMostBytes = 512 << 20;

float sound(double number) {
    // NaN fails the comparison and becomes 0 like infinity and numbers too large.
    return std::abs(number) <= kFarthest ? static_cast<float>(number) : 0;
}

// The caller must make sure that four bytes follow `at`.
std::uint32_t littleWord(std::span<const std::uint8_t> bytes, std::size_t at) {
    return bytes[at] | static_cast<std::uint32_t>(bytes[at + 1]) << 8 |
           static_cast<std::uint32_t>(bytes[at + 2]) << 16 | static_cast<std::uint32_t>(bytes[at + 3]) << 24;
}

std::size_t componentSize(GltfAccessor::Component component) {
    using enum GltfAccessor::Component;
    switch (component) {
    case I8:
    case U8: return 1;
    case I16:
    case U16: return 2;
    case U32:
    case F32: return 4;
    }
    // Reached when the number in the file names no known component type; accessor() turns such a
    // type away by this 0.
    return 0;
}

// Copies the bytes because a value in a buffer may lie at any address, and reading it through a
// cast pointer would need it aligned.
template<class T> T readAs(const std::uint8_t* bytes) {
    T value;
    std::memcpy(&value, bytes, sizeof value);
    return value;
}

// Takes both the usual and the URL alphabet and stops at the first other character, be it padding
// or a line break.
std::vector<std::uint8_t> decodeBase64(std::string_view text) {
    std::vector<std::uint8_t> out;
    out.reserve(text.size() / 4 * 3);
    std::uint32_t bits = 0;
    int held = 0;
    for (const char c : text) {
        std::uint32_t value = 0;
        if (c >= 'A' && c <= 'Z')
            value = static_cast<std::uint32_t>(c - 'A');
        else if (c >= 'a' && c <= 'z')
            value = static_cast<std::uint32_t>(c - 'a' + 26);
        else if (c >= '0' && c <= '9')
            value = static_cast<std::uint32_t>(c - '0' + 52);
        else if (c == '+' || c == '-')
            value = 62;
        else if (c == '/' || c == '_')
            value = 63;
        else
            break;
        // Bits already written drift upward and are dropped by the cast below. After "TW", 19 and
        // 22, the word is 1238 with 12 bits held; shifted down by 4 it gives the byte 77, and 4
        // bits wait for the next letter.
        bits = bits << 6 | value;
        held += 6;
        if (held >= 8) {
            held -= 8;
            out.push_back(static_cast<std::uint8_t>(bits >> held));
        }
    }
    return out;
}

std::string decodePercent(std::string_view text) {
    const auto digit = [](char c) {
        c = formats::lowerChar(c);
        return formats::isDigit(c) ? c - '0' : c >= 'a' && c <= 'f' ? c - 'a' + 10 : -1;
    };
    std::string out;
    for (std::size_t i = 0; i < text.size(); ++i) {
        // A percent sign without two hex digits after it stays as it is: "a%20b" becomes "a b",
        // but "50%" is unchanged.
        const int high = text[i] == '%' && i + 2 < text.size() ? digit(text[i + 1]) : -1;
        const int low = high >= 0 ? digit(text[i + 2]) : -1;
        if (low >= 0) {
            out += static_cast<char>(high * 16 + low);
            i += 2;
        } else {
            out += text[i];
        }
    }
    return out;
}

// Packs are downloaded: a model reads no file outside its own folder.
bool staysInFolder(std::string_view name) {
    // Folders below the model's own are allowed. Two dots are refused anywhere, even within a name
    // such as "a..b". The name must be decoded by now, or dots written as %2e would pass unseen.
    return !name.empty() && !name.starts_with('/') && !name.contains('\\') && !name.contains("..") &&
           !name.contains(':') && !name.contains('\0');
}

Mat4 localMatrix(const Value* node) {
    Mat4 m;
    // A full matrix goes before the separate parts. Where one of those is missing, gltfNumbers()
    // leaves its default, so a bare node neither moves, turns nor scales.
    if (gltfNumbers(node, "matrix", m.m)) return m;
    std::array<float, 3> move{}, scale{1, 1, 1};
    std::array<float, 4> turn{0, 0, 0, 1};
    gltfNumbers(node, "translation", move);
    gltfNumbers(node, "rotation", turn);
    gltfNumbers(node, "scale", scale);
    return mat4FromTrs({move[0], move[1], move[2]}, {turn[0], turn[1], turn[2], turn[3]},
                       {scale[0], scale[1], scale[2]});
}

} // namespace

// `missing` stands for an absent member or one that is no number; a number beyond kFarthest gives
// 0 instead.
float gltfNumber(const Value* from, std::string_view member, float missing) {
    const Value* value = from ? field(*from, member) : nullptr;
    return value && value->kind == Value::Kind::Number ? sound(value->number) : missing;
}

bool gltfNumbers(const Value* from, std::string_view member, std::span<float> out) {
    const Value* value = from ? field(*from, member) : nullptr;
    // All or nothing: a list that is too short leaves `out` untouched, so callers can fill in
    // defaults first. Surplus items are ignored.
    if (!value || value->items.size() < out.size()) return false;
    for (std::size_t i = 0; i < out.size(); ++i) out[i] = sound(value->items[i].number);
    return true;
}

bool GltfAccessor::read(std::size_t element, std::span<float> out) const {
    if (source == Source::None || element >= count) return false;
    // Entries of `out` beyond the element's components keep what the caller put there, such as a
    // fourth value when the file has three.
    const std::size_t parts = std::min(out.size(), components);
    if (source == Source::Zeros) {
        std::ranges::fill(out.first(parts), 0.0f);
        return true;
    }
    // The stride leads from element to element, while the components of one element follow each
    // other directly.
    const std::uint8_t* at = data + element * stride;
    for (std::size_t i = 0; i < parts; ++i, at += componentSize(component)) {
        using enum Component;
        switch (component) {
        case I8: out[i] = readAs<std::int8_t>(at) / (normalised ? 127.0f : 1.0f); break;
        // Normalised whole numbers become fractions of their largest value: 51 in a U8 gives 0.2.
        case U8: out[i] = *at / (normalised ? 255.0f : 1.0f); break;
        case I16: out[i] = readAs<std::int16_t>(at) / (normalised ? 32767.0f : 1.0f); break;
        case U16: out[i] = readAs<std::uint16_t>(at) / (normalised ? 65535.0f : 1.0f); break;
        // A float holds whole numbers exactly only up to 2^24, so large indices should be read
        // with whole().
        case U32: out[i] = static_cast<float>(readAs<std::uint32_t>(at)); break;
        case F32: out[i] = sound(readAs<float>(at)); break;
        }
    }
    return true;
}

std::uint32_t GltfAccessor::whole(std::size_t element, std::size_t part) const {
    if (source != Source::Bytes || element >= count || part >= components) return 0;
    const std::uint8_t* at = data + element * stride + part * componentSize(component);
    using enum Component;
    switch (component) {
    // A negative number wraps to a very large one: -1 becomes 4294967295, which cannot be mistaken
    // for a small index.
    case I8: return static_cast<std::uint32_t>(readAs<std::int8_t>(at));
    case U8: return *at;
    case I16: return static_cast<std::uint32_t>(readAs<std::int16_t>(at));
    case U16: return readAs<std::uint16_t>(at);
    case U32: return readAs<std::uint32_t>(at);
    case F32: return 0;
    }
    return 0;
}

// To be called once for each object: parents of nodes, binary_ and held_ are not reset and would
// carry over. Without buffers the nodes are still complete, but accessors that need bytes come
// back without a source.
GltfFile::Error GltfFile::open(const std::string& path, bool buffers) {
    if (!parse(path) || !readNodes()) return Error::Parse;
    return !buffers || loadBuffers(path) ? Error::None : Error::Buffers;
}

bool GltfFile::parse(const std::string& path) {
    try {
        file_ = formats::readFile(path);
    } catch (const std::exception&) {
        return false;
    }
    std::span<const std::uint8_t> text = file_;
    if (file_.size() >= 4 && std::memcmp(file_.data(), "glTF", 4) == 0) {
        constexpr std::uint32_t kJson = 0x4e4f534a, kBinary = 0x004e4942;
        // The container starts with 12 bytes of header, then the length and type of the first
        // chunk, then from byte 20 the JSON. These checks must come first, as littleWord() does
        // not look at the size.
        if (file_.size() < 20 || littleWord(file_, 4) != 2 || littleWord(file_, 8) > file_.size() ||
            littleWord(file_, 16) != kJson)
            return false;
        const std::size_t length = littleWord(file_, 12);
        if (length > file_.size() - 20) return false;
        text = text.subspan(20, length);
        // Chunks start at multiples of four: a length of 10 takes up 12 bytes, so the next chunk
        // begins at 32. The binary chunk may be absent, and binary_ then stays empty.
        const std::size_t next = 20 + (length + 3) / 4 * 4;
        if (next + 8 <= file_.size() && littleWord(file_, next + 4) == kBinary) {
            if (littleWord(file_, next) > file_.size() - next - 8) return false;
            binary_ = std::span<const std::uint8_t>(file_).subspan(next + 8, littleWord(file_, next));
        }
    }
    while (!text.empty() && text.back() == 0) text = text.first(text.size() - 1); // padding
    std::string error;
    return formats::json::parse({reinterpret_cast<const char*>(text.data()), text.size()}, json_, error) &&
           json_.kind == Value::Kind::Object;
}

// False when nodes hang on each other in a circle, or one on two others.
bool GltfFile::readNodes() {
    const auto all = list("nodes");
    nodes_.resize(all.size());
    for (std::size_t i = 0; i < all.size(); ++i) {
        nodes_[i].json = &all[i];
        nodes_[i].name = formats::json::str(all[i], "name");
        const Value* children = field(all[i], "children");
        if (!children) continue;
        for (const Value& child : children->items) {
            // Checked as a double before the cast, since casting a number out of range is
            // undefined; the negation catches NaN too.
            if (!(child.number >= 0 && child.number < static_cast<double>(all.size()))) return false;
            GltfNode& node = nodes_[static_cast<std::size_t>(child.number)];
            // A parent that is already set means that two nodes, or one node twice, claim this
            // child.
            if (node.parent >= 0) return false;
            node.parent = static_cast<std::int32_t>(i);
        }
    }

    // Every node has one parent, so all are reached from the roots unless some go round in a circle.
    std::vector<std::size_t> open;
    for (std::size_t i = 0; i < nodes_.size(); ++i)
        if (nodes_[i].parent < 0) open.push_back(i);
    // The list grows while it is walked, so it goes by index. A node is added only when its parent
    // is worked out, so the parent's world matrix and turret mark are final by the time they are
    // used.
    for (std::size_t next = 0; next < open.size(); ++next) {
        GltfNode& node = nodes_[open[next]];
        node.world = localMatrix(node.json);
        node.onTurret = formats::sameNoCase(node.name, "turret");
        if (node.parent >= 0) {
            const GltfNode& parent = nodes_[static_cast<std::size_t>(node.parent)];
            node.world = parent.world * node.world;
            // Products of large but valid entries can still pass the limit, and would then spoil
            // all nodes further down.
            for (float& entry : node.world.m) entry = sound(entry);
            node.onTurret |= parent.onTurret;
        }
        if (const Value* children = field(*node.json, "children"))
            for (const Value& child : children->items) open.push_back(static_cast<std::size_t>(child.number));
    }
    // Nodes in a circle all have a parent, so no root leads to them. With three nodes of which two
    // claim each other, only one is reached and the file is refused.
    return open.size() == nodes_.size();
}

bool GltfFile::loadBuffers(const std::string& path) {
    const auto all = list("buffers");
    loaded_.resize(all.size());
    buffers_.resize(all.size());
    for (std::size_t i = 0; i < all.size(); ++i) {
        const std::uint64_t size = formats::json::size(all[i], "byteLength");
        const std::string uri = formats::json::str(all[i], "uri");
        std::span<const std::uint8_t> bytes;
        if (uri.empty()) {
            if (i != 0) continue; // whoever reads from it gets nothing
            // The first buffer, when it has no uri, is the container's binary chunk.
            bytes = binary_;
        } else {
            if (uri.starts_with("data:")) {
                const std::size_t comma = uri.find(',');
                if (comma == std::string::npos || !uri.substr(0, comma).ends_with(";base64")) return false;
                loaded_[i] = decodeBase64(std::string_view(uri).substr(comma + 1));
            } else {
                const std::string name = decodePercent(uri);
                if (!staysInFolder(name)) return false;
                try {
                    // If the path has no slash, find_last_of() gives npos, and adding 1 wraps to
                    // 0: the prefix is empty and the name stands alone.
                    loaded_[i] = formats::readFile(path.substr(0, path.find_last_of('/') + 1) + name);
                } catch (const std::exception&) {
                    return false;
                }
            }
            bytes = loaded_[i];
            held_ += bytes.size();
            if (held_ > kMostBytes) return false; // one file, named again and again
        }
        // Fewer bytes than declared fail the load. Surplus ones, such as the padding of a binary
        // chunk, are cut off.
        if (bytes.size() < size) return false;
        buffers_[i] = bytes.first(size);
    }
    return true;
}

std::span<const Value> GltfFile::list(std::string_view name) const {
    const Value* value = field(json_, name);
    return value ? std::span<const Value>(value->items) : std::span<const Value>();
}

std::optional<std::size_t> GltfFile::link(const Value* from, std::string_view member,
                                          std::size_t size) const {
    const Value* value = from ? field(*from, member) : nullptr;
    // Gives no index for a missing member, a negative one or one past the end; an empty list
    // therefore never yields one. A fraction is cut off, so 1.7 means 1.
    if (!value || value->kind != Value::Kind::Number || !(value->number >= 0) ||
        value->number >= static_cast<double>(size))
        return std::nullopt;
    return static_cast<std::size_t>(value->number);
}

const Value* GltfFile::linked(const Value* from, std::string_view member, std::string_view inList) const {
    const auto all = list(inList);
    const auto index = link(from, member, all.size());
    return index ? &all[*index] : nullptr;
}

std::span<const std::uint8_t> GltfFile::view(const Value* from, std::string_view member) const {
    const Value* view = linked(from, member, "bufferViews");
    // Also covers a missing view, as link() accepts null, so `view` can be dereferenced after the
    // check.
    const auto buffer = link(view, "buffer", buffers_.size());
    if (!buffer) return {};
    const std::uint64_t offset = formats::json::size(*view, "byteOffset");
    const std::uint64_t length = formats::json::size(*view, "byteLength");
    const auto bytes = buffers_[*buffer];
    // Compares with what is left after the offset, because offset + length could overflow.
    if (offset > bytes.size() || length > bytes.size() - offset) return {};
    return bytes.subspan(offset, length);
}

GltfAccessor GltfFile::accessor(const Value* from, std::string_view member) const {
    GltfAccessor result;
    const Value* json = linked(from, member, "accessors");
    // Sparse accessors are not read; the result keeps its default state, as it does on the other
    // early returns but the one for zeros.
    if (!json || field(*json, "sparse")) return result;
    struct Type {
        std::string_view name;
        std::size_t components;
    };
    static constexpr Type kTypes[] = {{"SCALAR", 1}, {"VEC2", 2}, {"VEC3", 3}, {"VEC4", 4},
                                      {"MAT2", 4},   {"MAT3", 9}, {"MAT4", 16}};
    const std::string typeName = formats::json::str(*json, "type");
    const auto* type = std::ranges::find(kTypes, typeName, &Type::name);
    // Fits: a sound float.
    result.component = static_cast<GltfAccessor::Component>(gltfNumber(json, "componentType", 0));
    const std::size_t partSize = componentSize(result.component);
    if (type == std::end(kTypes) || partSize == 0) return result;
    result.components = type->components;
    result.matrix = typeName.starts_with("MAT");
    const Value* normalised = field(*json, "normalized");
    result.normalised = normalised && normalised->boolean;
    result.count = formats::json::size(*json, "count");
    if (!field(*json, "bufferView")) {
        // An accessor without a view means all zeros in glTF. Its count is the file's own, with no
        // bytes to bound it.
        result.source = GltfAccessor::Source::Zeros;
        return result;
    }

    const auto bytes = view(json, "bufferView");
    const std::uint64_t offset = formats::json::size(*json, "byteOffset");
    const std::size_t element = partSize * result.components;
    // At least one whole element must fit. This also ends the case of a view that was not found,
    // so the link followed for the stride below is not null.
    if (bytes.size() < element || offset > bytes.size() - element) return result;
    result.stride = formats::json::size(*linked(json, "bufferView", "bufferViews"), "byteStride");
    // No stride means that the elements lie close together.
    if (result.stride == 0) result.stride = element;
    result.source = GltfAccessor::Source::Bytes;
    result.data = bytes.data() + offset;
    // Lowers the count to the elements that lie wholly within the view, so read() and whole() need
    // only compare with it. Elements of 12 bytes at a stride of 16 in 40 bytes give 28 / 16 + 1 =
    // 2; a third would end at 44.
    result.count = std::min(result.count, (bytes.size() - offset - element) / result.stride + 1);
    return result;
}

} // namespace vyr::render3d
