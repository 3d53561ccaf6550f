// Small model files for the tests.
#pragma once

#include <bit>
#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// Bytes of a model's only buffer. Each call appends and returns the member that makes an accessor of it.
class GlbMaker {
public:
    // The view is added first, so `views_ - 1` is the one just made. `count` is in whole elements:
    // nine floats of three components give 3. `more` is pasted in as it stands and has to start
    // with a comma.
    template<class T>
    std::string accessor(std::string_view type, int componentType, const std::vector<T>& values,
                         std::size_t components, std::string_view more = "") {
        addView(std::as_bytes(std::span(values)));
        if (!accessors_.empty()) accessors_ += ',';
        accessors_ += R"({"bufferView":)" + std::to_string(views_ - 1) + R"(,"componentType":)" +
                      std::to_string(componentType) + R"(,"type":")" + std::string(type) + R"(","count":)" +
                      std::to_string(values.size() / components) + std::string(more) + "}";
        return std::to_string(accessorCount_++);
    }
    std::string floats(std::string_view type, std::size_t components, const std::vector<float>& values) {
        return accessor(type, 5126, values, components);
    }
    // Returns the number of a buffer view, not of an accessor, because images name a view. From
    // then on the two counts differ.
    std::string picture(std::span<const std::uint8_t> png) {
        addView(std::as_bytes(png));
        return std::to_string(views_ - 1);
    }
    // `members`: the file's other members, such as "nodes" and "meshes".
    std::string file(std::string_view members) const {
        std::string json = R"({"asset":{"version":"2.0"},"buffers":[{"byteLength":)" +
                           std::to_string(bytes_.size()) + R"(}],"bufferViews":[)" + viewList_ +
                           R"(],"accessors":[)" + accessors_ + "]," + std::string(members) + "}";
        // Chunks are multiples of four bytes long, and JSON may be filled up with spaces: 61 bytes
        // become 64.
        json.resize((json.size() + 3) / 4 * 4, ' ');
        std::string out = "glTF";
        // Numbers in the file are 32 bits wide, lowest byte first.
        const auto word = [&](std::size_t value) {
            for (int i = 0; i < 4; ++i) out += static_cast<char>(value >> (8 * i));
        };
        word(2);
        // 28 is the file header of 12 bytes and two chunk headers of 8.
        word(28 + json.size() + bytes_.size());
        word(json.size());
        out += "JSON" + json;
        word(bytes_.size());
        // The zero is added by itself, since a string made from a literal would end before it.
        out += std::string("BIN") + '\0' + bytes_;
        return out;
    }

private:
    void addView(std::span<const std::byte> bytes) {
        if (!viewList_.empty()) viewList_ += ',';
        // The offset is taken before the bytes go in, and the length leaves out the filling: 5
        // bytes are listed as 5 but take up 8, so the next view starts on a multiple of four.
        viewList_ += R"({"buffer":0,"byteOffset":)" + std::to_string(bytes_.size()) + R"(,"byteLength":)" +
                     std::to_string(bytes.size()) + "}";
        ++views_;
        bytes_.append(reinterpret_cast<const char*>(bytes.data()), bytes.size());
        bytes_.resize((bytes_.size() + 3) / 4 * 4);
    }

    std::string bytes_{}, viewList_{}, accessors_{};
    int views_ = 0, accessorCount_ = 0;
};
