/*
 * Packs the start record of a network game and a save file into one file, and unpacks it again.
 * Behind the magic and the version stand two parts, each with its length in front, the start
 * first. The id is not stored: decodeMpSave works it out from what it has read.
 */
#include "game/saves/mp_save.h"

#include "game/saves/serializer.h"

#include <algorithm>
#include <array>

namespace vyr::game {

static constexpr std::array<u8, 8> kMagic{'V', 'Y', 'R', 'M', 'P', 'S', 'A', 'V'};
static constexpr u32 kVersion = 1;

u64 mpSaveContentHash(const MpStart& start, std::span<const u8> world) {
    MpStart nameless = start;
    // This field and the names are blanked in a copy, so two starts that differ only there hash
    // alike.
    nameless.savedGame = 0;
    for (MpPlayer& player : nameless.players) player.name.clear();
    std::vector<u8> bytes = encodeStart(nameless);
    bytes.insert(bytes.end(), world.begin(), world.end());
    return fnv1a64(bytes);
}

std::vector<u8> encodeMpSave(const MpStart& start, std::span<const u8> saveFile) {
    SaveWriter out;
    out.bytes(kMagic.data(), kMagic.size());
    out.u32(kVersion);
    for (const std::span<const u8> part : {std::span<const u8>(encodeStart(start)), saveFile}) {
        out.u32(static_cast<u32>(part.size()));
        out.bytes(part.data(), part.size());
    }
    return std::move(out.buf);
}

bool isMpSave(std::span<const u8> file) {
    // The size is tested first because first() must not ask for more bytes than there are.
    return file.size() >= kMagic.size() && std::ranges::equal(file.first(kMagic.size()), kMagic);
}

MpSave decodeMpSave(std::span<const u8> file) {
    if (!isMpSave(file)) throw SaveError("not a Corvane multiplayer save");
    SaveReader in(file.subspan(kMagic.size()));
    if (in.u32() != kVersion) throw SaveError("multiplayer save of another version");
    MpSave save;
    save.start = decodeStart(in.take(in.u32()));
    const std::span<const u8> carried = in.take(in.u32());
    if (in.left() > 0) throw SaveError("multiplayer save: trailing data");
    save.save.assign(carried.begin(), carried.end());
    std::span<const u8> world;
    readSaveFile(save.save, world);
    // Covers the world that readSaveFile gave back, not the whole save file.
    save.id = mpSaveContentHash(save.start, world);
    return save;
}

} // namespace vyr::game
