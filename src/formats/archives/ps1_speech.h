// The spoken lines of a PS1 disc, by the names that the game uses for them.
#pragma once

#include "formats/archives/ps1_disc.h"
#include "formats/data/sound_file.h"

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace vyr::formats::ps1 {

struct SpeechSlot {
    std::string bank;
    int slot = 0;
    bool operator==(const SpeechSlot&) const = default;
};
// Where the disc has the line; nothing when it has none of that name.
std::optional<SpeechSlot> speechSlotFor(std::string_view speechName);

// Banks are read when a line of theirs is first asked for, and kept. One thread at a time.
class SpeechBanks {
public:
    bool open(const std::string& imagePath); // false: see `error`
    std::optional<AudClip> clip(std::string_view speechName);
    std::optional<AudClip> slotClip(const std::string& bank, std::size_t slot);
    std::size_t slotCount(const std::string& bank);

    bool ok = false;
    std::string error;

private:
    struct Bank {
        std::vector<std::uint8_t> data;
        std::vector<std::pair<std::uint32_t, std::uint32_t>> slots; // offset and size
    };
    const Bank& bank(const std::string& name);

    Disc disc_;
    std::map<std::string, Bank> banks_;
};

} // namespace vyr::formats::ps1
