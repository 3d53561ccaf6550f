// The older game's texts, by key. A mission names its messages by their place in this table.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace sampledata {

using Texts = std::vector<std::pair<std::string, std::string>>;

const Texts& gameTexts();
int textNumber(std::string_view key); // throws when there is no such text

std::vector<std::uint8_t> uibFile(std::span<const std::pair<std::string, std::string>> texts);

} // namespace sampledata
