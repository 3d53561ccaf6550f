/*
 * Packs a save game into bytes and takes it apart again: magic, version, metadata, world section
 * and a checksum over all that stands before it. The three writers share writeFile, which writes
 * the current version only, while readHead accepts a range of versions. readSaveMeta stops after
 * the metadata and looks at neither world nor checksum; readSaveFile goes on and tests both.
 * Fields carry no tags, so writeMeta and readMeta must name them in the same order.
 */
#include "game/saves/save_file.h"

#include <algorithm>
#include <format>
#include <initializer_list>

namespace vyr::game {
namespace {

constexpr std::size_t kMostMessages = 1000;

void writeMeta(SaveWriter& out, const SaveMeta& meta) {
    out.str(meta.title);
    out.u64(meta.savedAt);
    out.str(meta.mission);
    out.str(meta.folder);
    out.u8(meta.isMap);
    // Negative values survive the cast: -1 is written as 0xFFFFFFFF and read back as -1.
    for (const i32 value :
         {meta.house, meta.computerPlayers, meta.techLevel, meta.credits, meta.startingUnits, meta.worms,
          meta.difficulty, meta.campaignHouse, meta.campaignMission, meta.localSide, meta.playAsSide}) {
        out.u32(static_cast<u32>(value));
    }
    out.f32(meta.cameraX);
    out.f32(meta.cameraY);
    out.f32(meta.zoom);
    out.u32(meta.tick);
    // The newest: more of them could not be read back.
    const std::span<const SaveMeta::Message> messages =
        std::span(meta.messages).last(std::min(meta.messages.size(), kMostMessages));
    out.u32(static_cast<u32>(messages.size()));
    for (const SaveMeta::Message& message : messages) {
        out.str(message.text);
        out.u32(message.tick);
    }
    // From here on readMeta asks the version before it reads, so the place of these fields at the
    // end matters: a field put further up would shift everything in older saves.
    out.u8(meta.kind);
    out.u32(static_cast<u32>(meta.territoryMission));
    out.u8(meta.modernMovement);
    // One bit each, and shifts bind tighter than the bars: the first and third set give 1 | 4 = 5.
    out.u8(static_cast<u8>(meta.starportRetries | meta.topRowBuilding << 1 | meta.modernAi << 2));
}

// The reader is a copy that holds the metadata's bytes alone. It can't run into the world section,
// and bytes left over are no error.
SaveMeta readMeta(SaveReader in, u32 version) {
    SaveMeta meta;
    meta.version = version;
    meta.title = in.str();
    meta.savedAt = in.u64();
    meta.mission = in.str();
    meta.folder = in.str();
    meta.isMap = in.u8() != 0;
    for (i32* value : {&meta.house, &meta.computerPlayers, &meta.techLevel, &meta.credits,
                       &meta.startingUnits, &meta.worms, &meta.difficulty, &meta.campaignHouse,
                       &meta.campaignMission, &meta.localSide, &meta.playAsSide}) {
        *value = static_cast<i32>(in.u32());
    }
    meta.cameraX = in.f32();
    meta.cameraY = in.f32();
    meta.zoom = in.f32();
    meta.tick = in.u32();
    const u32 messages = in.u32();
    // Tested before the resize, so a wrong count can't claim memory for messages that aren't
    // there.
    if (messages > kMostMessages) throw SaveError("save game: bad message count");
    meta.messages.resize(messages);
    for (SaveMeta::Message& message : meta.messages) {
        message.text = in.str();
        message.tick = in.u32();
    }
    // Whatever an older save lacks keeps the value that a new SaveMeta has.
    if (version < saveversion::CampaignMaps) return meta;

    meta.kind = in.u8();
    if (meta.kind > 1) throw SaveError("save game: unknown kind");
    meta.territoryMission = static_cast<i32>(in.u32());
    if (version >= saveversion::ModernMovement) meta.modernMovement = in.u8() != 0;
    if (version >= saveversion::Rules) {
        const u8 rules = in.u8();
        meta.starportRetries = (rules & 1) != 0;
        meta.topRowBuilding = (rules & 2) != 0;
        // A save with the rules byte but from before ModernAi has this bit ignored, even if it is
        // set.
        meta.modernAi = (rules & 4) != 0 && version >= saveversion::ModernAi;
    }
    return meta;
}

// Leaves the reader just behind the metadata, at the length of the world section, where
// readSaveFile goes on.
SaveMeta readHead(SaveReader& in) {
    if (!std::ranges::equal(in.take(kSaveMagic.size()), kSaveMagic)) throw SaveError("not a VYR save game");
    const u32 version = in.u32();
    if (version < kOldestSaveVersion || version > kSaveVersion)
        throw SaveError(std::format("unsupported save game version {} (expected {})", version, kSaveVersion));
    return readMeta(SaveReader(in.take(in.u32())), version);
}

// Without a world: a save of the territory map.
std::vector<u8> writeFile(SaveMeta meta, const World* world, bool shared = false) {
    // The world alone decides the kind; what the caller put there is overwritten in this copy.
    meta.kind = world ? 0 : 1;
    SaveWriter head;
    writeMeta(head, meta);
    SaveWriter out;
    out.bytes(kSaveMagic.data(), kSaveMagic.size());
    out.u32(kSaveVersion);
    out.u32(static_cast<u32>(head.buf.size()));
    out.bytes(head.buf.data(), head.buf.size());
    // Holds the place of the section's length, and is the right value already when there is no
    // world.
    out.u32(0);
    if (world) {
        const std::size_t start = out.buf.size();
        appendWorldState(*world, out, shared);
        SaveWriter length; // known only now
        length.u32(static_cast<u32>(out.buf.size() - start));
        // The section begins at start and its length takes the four bytes before: with start at
        // 200, bytes 196 to 199.
        std::ranges::copy(length.buf,
                          out.buf.begin() + static_cast<std::ptrdiff_t>(start - length.buf.size()));
    }
    out.u64(fnv1a64(out.buf));
    return std::move(out.buf);
}

} // namespace

std::vector<u8> writeSaveFile(const SaveMeta& meta, const World& world) {
    return writeFile(meta, &world);
}

std::vector<u8> writeSharedSaveFile(const SaveMeta& meta, const World& world) {
    return writeFile(meta, &world, true);
}

std::vector<u8> writeCampaignSaveFile(const SaveMeta& meta) {
    return writeFile(meta, nullptr);
}

SaveMeta readSaveMeta(std::span<const u8> file) {
    SaveReader in(file);
    return readHead(in);
}

SaveMeta readSaveFile(std::span<const u8> file, std::span<const u8>& world) {
    SaveReader in(file);
    const SaveMeta meta = readHead(in);
    // A view into the caller's file, not a copy: it is good only as long as those bytes are.
    world = in.take(in.u32());
    // Taken before the checksum is read, while the position still marks the end of what it covers.
    const std::span<const u8> checked = file.first(in.pos);
    const u64 checksum = in.u64();
    if (in.left() > 0) throw SaveError("save file: trailing data");
    if (checksum != fnv1a64(checked)) throw SaveError("save file is corrupt (checksum mismatch)");
    // Kind and section have to agree both ways, so a caller can tell from the kind whether there
    // is a world to load.
    if (meta.kind == 0 && world.empty()) throw SaveError("save file: battle save without a world");
    if (meta.kind == 1 && !world.empty())
        throw SaveError("save file: campaign-map save with a world section");
    return meta;
}

} // namespace vyr::game
