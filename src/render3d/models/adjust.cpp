/*
 * Reads models.ini line by line into one GltfAdjust per section. readAdjust strips comments,
 * tracks the current section and hands each key with its value to setKey, which writes the
 * matching field or appends an anchor. Numbers are taken off the front of a string view that moves
 * along, so one value can hold several in a row.
 */
#include "render3d/models/adjust.h"

#include "formats/text/text_tools.h"

#include <SDL3/SDL_log.h>

#include <array>
#include <charconv>
#include <cmath>
#include <optional>
#include <string_view>

namespace vyr::render3d {

namespace {

using formats::isBlank;

// Takes a number off the front of the text; blanks may precede it.
std::optional<float> takeNumber(std::string_view& text) {
    std::string_view rest = text;
    while (!rest.empty() && isBlank(rest.front())) rest.remove_prefix(1);
    // std::from_chars takes neither leading blanks nor a plus sign, so both are removed by hand.
    if (rest.starts_with('+')) rest.remove_prefix(1);
    float number = 0;
    const auto [end, error] = std::from_chars(rest.data(), rest.data() + rest.size(), number);
    // The finite test is needed because from_chars also accepts "inf" and "nan". `text` moves on
    // only after success, so a caller can still read the same spot as a word.
    if (error != std::errc{} || !std::isfinite(number)) return std::nullopt;
    text = rest.substr(static_cast<std::size_t>(end - rest.data()));
    return number;
}

// Text after the number is ignored, so "90 degrees" gives 90; without a number the result is 0.
float leadingFloat(std::string_view text) {
    return takeNumber(text).value_or(0);
}

// "x y z [size [turret]]"
std::optional<GltfAdjust::Anchor> readAnchor(std::string_view name, std::string_view value) {
    GltfAdjust::Anchor anchor{.name = formats::lowerCase(name)};
    for (float* field : {&anchor.x, &anchor.y, &anchor.z}) {
        const auto number = takeNumber(value);
        if (!number) return std::nullopt;
        *field = *number;
    }
    // The turret word is looked for only after a size: "10 20 5 2 turret" sets both, while "10 20
    // 5 turret" leaves size 1 and no turret.
    if (const auto size = takeNumber(value)) {
        anchor.size = *size;
        value = formats::trim(value);
        std::size_t end = 0;
        while (end < value.size() && !isBlank(value[end])) ++end;
        anchor.turret = value.substr(0, end) == "turret";
    }
    return anchor;
}

void setKey(GltfAdjust& adjust, const std::string& section, std::string_view key, std::string_view value) {
    constexpr std::string_view kAnchor = "anchor.";
    const float number = leadingFloat(value);
    if (key == "scale")
        adjust.scale = number;
    else if (key == "yaw")
        adjust.yaw = number;
    else if (key == "y")
        adjust.y = number;
    else if (key == "x")
        adjust.x = number;
    else if (key == "z")
        adjust.z = number;
    else if (key == "shrink")
        adjust.shrink = number != 0;
    else if (key == "glow")
        adjust.glow = value == "blink"   ? GltfAdjust::Glow::Blink
                      : value == "pulse" ? GltfAdjust::Glow::Pulse
                                         : GltfAdjust::Glow::None;
    else if (key == "fit")
        adjust.fit = value == "off" || value == "none"        ? GltfAdjust::Fit::Off
                     : value == "centre" || value == "center" ? GltfAdjust::Fit::Centre
                                                              : GltfAdjust::Fit::Default;
    else if (key.size() > kAnchor.size() && key.starts_with(kAnchor)) {
        // Anchors are appended, so a repeated name adds another one, whereas for the other keys
        // the last line wins.
        if (auto anchor = readAnchor(key.substr(kAnchor.size()), value))
            adjust.anchors.push_back(std::move(*anchor));
        else
            SDL_Log("3D models: models.ini [%s] %s: wants x y z [size [turret]]", section.c_str(),
                    std::string(key).c_str());
    }
}

} // namespace

AdjustMap readAdjust(const std::string& path) {
    AdjustMap adjusts;
    const std::optional<std::string> file = formats::readText(path);
    if (!file) return adjusts;
    std::string_view text = *file;
    if (text.starts_with("\xef\xbb\xbf")) text.remove_prefix(3);

    std::string section;
    while (!text.empty()) {
        const std::size_t end = text.find('\n');
        std::string_view line = text.substr(0, end);
        // The last line may lack a line break; npos + 1 would wrap to 0 and the loop would never
        // end.
        text.remove_prefix(end == std::string_view::npos ? text.size() : end + 1);
        line = formats::trim(line.substr(0, line.find_first_of("#;")));
        if (line.starts_with('[')) {
            // For "[tank]" the bracket is at 5, so 4 characters are taken. Without a closing
            // bracket the count is huge and substr stops at the line's end.
            section = formats::trim(line.substr(1, line.find(']') - 1));
            continue;
        }
        const std::size_t equals = line.find('=');
        if (equals == std::string_view::npos || section.empty()) continue;
        // The entry is created here, by the first line with an equals sign, so a section without
        // one is absent from the map. A section that appears twice goes on filling the same entry.
        setKey(adjusts[section], section, formats::trim(line.substr(0, equals)),
               formats::trim(line.substr(equals + 1)));
    }
    return adjusts;
}

} // namespace vyr::render3d
