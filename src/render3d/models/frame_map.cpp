/*
 * Reads the small JSON files that map pictures to moments of an animation, and animation steps to
 * poses. Both loaders go through readObject() and turn values into numbers with number(), which
 * forgives odd values, so one bad entry does not spoil a file.
 */
#include "render3d/models/frame_map.h"

#include "formats/archives/json.h"
#include "formats/text/text_tools.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <optional>

namespace vyr::render3d {

using formats::json::field;
using formats::json::Value;

namespace {

// Bounds the list below, which grows to the highest picture number named.
constexpr std::int64_t kLastFrame = 4096;

std::optional<Value> readObject(const std::string& path) {
    const std::optional<std::string> text = formats::readText(path);
    Value root;
    std::string error;
    if (!text || !formats::json::parse(*text, root, error) || root.kind != Value::Kind::Object)
        return std::nullopt;
    return root;
}

// Numbers may also stand in quotation marks; what is no number is 0.
float number(const Value* value, float missing) {
    if (!value) return missing;
    double result = value->kind == Value::Kind::Number ? value->number : 0;
    if (value->kind == Value::Kind::String)
        std::from_chars(value->string.data(), value->string.data() + value->string.size(), result);
    // The clamp keeps the later casts to std::int32_t within range. A string that does not start
    // with a number leaves 0, while "12px" gives 12.
    return std::isfinite(result) ? static_cast<float>(std::clamp(result, -1e9, 1e9)) : 0;
}

std::vector<std::int32_t> wholeNumbers(const Value& root, std::string_view name) {
    std::vector<std::int32_t> result;
    // A bad item becomes 0 and is not dropped, so those after it keep their places.
    if (const Value* list = field(root, name))
        for (const Value& item : list->items) result.push_back(static_cast<std::int32_t>(number(&item, 0)));
    return result;
}

} // namespace

bool loadFrameMap(const std::string& path, FrameMap& map, std::string& error) {
    // Emptied first, so a failed load leaves no old entries behind.
    map = {};
    const std::optional<Value> root = readObject(path);
    if (!root) {
        error = "cannot read " + path;
        return false;
    }
    map.dirs = std::max(1, static_cast<std::int32_t>(number(field(*root, "dirs"), 8)));
    const Value* frames = field(*root, "frames");
    if (!frames || frames->kind != Value::Kind::Object) {
        error = path + ": no \"frames\"";
        return false;
    }
    for (const formats::json::Member& member : frames->members) {
        const std::int64_t frame = formats::leadingNumber(member.name);
        if (frame < 0 || frame > kLastFrame) continue;
        const Value& json = member.value;
        FrameMapEntry entry{.anim = formats::json::str(json, "anim"),
                            .frame = number(field(json, "frame"), 0),
                            .yaw = number(field(json, "yaw"), 0),
                            .scale = number(field(json, "scale"), 1),
                            .alpha = number(field(json, "alpha"), 1)};
        // An entry without an animation counts as not mapped.
        if (entry.anim.empty()) continue;
        if (const Value* shift = field(json, "shift"); shift && shift->items.size() >= 2) {
            entry.shiftX = number(&shift->items[0], 0);
            entry.shiftY = number(&shift->items[1], 0);
        }
        const auto at = static_cast<std::size_t>(frame);
        // Pictures that are skipped over get empty entries: a first picture 5 makes the list 6
        // long. If a number comes twice, the later entry wins.
        if (map.frames.size() <= at) map.frames.resize(at + 1);
        map.frames[at] = std::move(entry);
    }
    // Here false comes without an error text: the file was readable but mapped nothing.
    return !map.frames.empty();
}

bool loadPoseSpec(const std::string& path, const std::string& key, PoseSpec& spec) {
    const std::optional<Value> root = readObject(path);
    // A file that names no key is taken for any model.
    if (!root || (field(*root, "key") && formats::json::str(*root, "key") != key)) return false;
    spec = {wholeNumbers(*root, "anim_frames"), wholeNumbers(*root, "levels"), wholeNumbers(*root, "rows")};
    return true;
}

} // namespace vyr::render3d
