/*
 * Keeps saved games in numbered files and describes them for lists and menus. Slots below
 * kManualSlots belong to the player and the next kAutoSlots to autosaves; slotPath turns either
 * into a file name under savesDir. listSaveSlots reads each file's metadata into SaveSlot records,
 * on which the title, detail and age functions work without touching the disk. saveMetaOf and
 * gameStartOf carry the setup of a game into a save and back.
 */
#include "platform/data/save_slots.h"

#include "platform/base/safefs.h"
#include "platform/base/settings.h"
#include "platform/data/catalog.h"
#include "render/text/translate.h"

#include <SDL3/SDL_log.h>

#include <chrono>
#include <ctime>
#include <filesystem>
#include <format>
#include <utility>

namespace vyr::platform {
namespace {

namespace fs = std::filesystem;

// Empty means no override, so setting an empty folder brings the usual one back.
std::string gOverride;

std::string word(const char* text, bool translate) {
    return translate ? std::string(render::tr(text)) : text;
}

std::uint64_t now() {
    return static_cast<std::uint64_t>(std::time(nullptr));
}

bool isUsable(const SaveSlot& slot) {
    return slot.exists && slot.readable;
}

std::int32_t asSwitch(bool on) {
    return on ? 1 : 0;
}

} // namespace

void setSavesDirOverride(const std::string& folder) {
    gOverride = folder;
}

// Without an override the folder is "saves" beside the settings file. An empty result means there
// is no place for saves, and slotPath passes that on as an empty path.
std::string savesDir() {
    if (!gOverride.empty()) return gOverride;
    const std::string settings = Settings::path();
    return settings.empty() ? "" : (fs::path(settings).parent_path() / "saves").string();
}

// Manual files count from 0 and autosaves from 1: slot 0 is SAVE0.SAV and slot kManualSlots is
// AUTOSAVE1.SAV.
std::string slotPath(int slot) {
    const std::string folder = savesDir();
    if (folder.empty()) return "";
    const bool automatic = slot >= kManualSlots && slot < kManualSlots + kAutoSlots;
    const std::string name =
        automatic ? std::format("AUTOSAVE{}.SAV", slot - kManualSlots + 1) : std::format("SAVE{}.SAV", slot);
    return (fs::path(folder) / name).string();
}

// An empty result means failure, with the reason in error. A file of zero length counts as one
// too, so callers need to test only for emptiness.
std::vector<std::uint8_t> readSaveSlot(int slot, std::string& error) {
    const std::string path = slotPath(slot);
    std::vector<std::uint8_t> file;
    if (!safefs::readAll(path, file, &error)) return {};
    if (file.empty()) error = path + " is empty";
    return file;
}

bool writeSaveSlot(int slot, std::span<const std::uint8_t> file, std::string& error) {
    const std::string path = slotPath(slot);
    if (path.empty()) {
        error = render::tr("no folder for save games");
        return false;
    }
    std::string reason;
    if (safefs::writeFileVerified(path, file, reason)) return true;
    error = "Could not save to " + path + ": " + reason;
    SDL_Log("%s", error.c_str());
    return false;
}

// Success is judged by whether the file is gone afterwards, so deleting an empty slot succeeds.
bool deleteSaveSlot(int slot, std::string& error) {
    const std::string path = slotPath(slot);
    if (path.empty()) {
        error = "no saves folder";
        return false;
    }
    std::error_code failure, ignored;
    fs::remove(path, failure);
    if (!fs::exists(path, ignored)) return true;
    error = "cannot remove " + path + (failure ? ": " + failure.message() : "");
    return false;
}

// A slot's index in the result equals its number, which nextAutoSaveSlot relies on. A damaged file
// stays listed as existing but not readable, with the reason in error.
std::vector<SaveSlot> listSaveSlots(bool withAutosaves) {
    std::vector<SaveSlot> slots(kManualSlots + (withAutosaves ? kAutoSlots : 0));
    for (int i = 0; i < std::ssize(slots); ++i) {
        SaveSlot& slot = slots[static_cast<std::size_t>(i)];
        slot.slot = i;
        std::error_code ignored;
        const std::string path = slotPath(i);
        if (path.empty() || !fs::exists(path, ignored)) continue;
        slot.exists = true;
        slot.writtenAt = fs::last_write_time(path, ignored);
        const std::vector<std::uint8_t> file = readSaveSlot(i, slot.error);
        if (file.empty()) continue;
        // readable is set only after the metadata has been parsed, so a SaveError leaves it false.
        try {
            slot.meta = game::readSaveMeta(file);
            slot.readable = true;
        } catch (const game::SaveError& error) {
            slot.error = error.what();
        }
    }
    return slots;
}

// An autosave slot that is empty or unreadable is taken before a good save is overwritten. If all
// are usable the oldest goes, and among equals the lowest number.
int nextAutoSaveSlot() {
    const std::vector<SaveSlot> slots = listSaveSlots(true);
    int oldest = kManualSlots;
    for (int i = kManualSlots; i < kManualSlots + kAutoSlots; ++i) {
        const SaveSlot& slot = slots[static_cast<std::size_t>(i)];
        if (!isUsable(slot)) return i;
        if (savedBefore(slot, slots[static_cast<std::size_t>(oldest)])) oldest = i;
    }
    return oldest;
}

bool savedBefore(const SaveSlot& one, const SaveSlot& other) {
    // The current time is read once, so both slots are measured alike. At time 1000 a save stamped
    // 1200 counts as 0 and thus as older than one stamped 900; without this it would stay the
    // newest until the clock caught up. Equal stamps are decided by the file's write time.
    const auto age = [latest = now()](const SaveSlot& slot) { // the clock was set back since a later one
        const std::uint64_t savedAt = slot.meta.savedAt;
        return std::pair(savedAt > latest ? 0 : savedAt, slot.writtenAt);
    };
    return age(one) < age(other);
}

// Returns a position in the given span, which is the slot number only if the span starts at slot
// 0, or -1 if nothing is readable. Among equals the first one stays.
int newestSave(std::span<const SaveSlot> slots) {
    const SaveSlot* newest = nullptr;
    for (const SaveSlot& slot : slots)
        if (slot.readable && (!newest || savedBefore(*newest, slot))) newest = &slot;
    return newest ? static_cast<int>(newest - slots.data()) : -1;
}

// Numbers shown start at 1, so slot 0 is "1. " and the first autosave is "Autosave 1. ". A save
// without a title shows its mission name.
std::string slotTitle(const SaveSlot& slot, bool translate) {
    const std::string number =
        slot.slot < kManualSlots
            ? std::format("{}. ", slot.slot + 1)
            : word("Autosave", translate) + std::format(" {}. ", slot.slot - kManualSlots + 1);
    if (!slot.exists) return number + word("(empty)", translate);
    if (!slot.readable) return number + word("(unreadable save)", translate);
    return number + (slot.meta.title.empty() ? slot.meta.mission : slot.meta.title);
}

std::string slotDetail(const SaveSlot& slot) {
    if (!slot.exists) return "";
    return slot.readable ? dateOf(slot.meta.savedAt) : slot.error;
}

std::string dateOf(std::uint64_t seconds) {
    const auto when = static_cast<std::time_t>(seconds);
    std::tm local{};
    char text[32] = "";
    // A time of zero, or one that cannot be converted, leaves the text empty. localtime_r fills
    // our own struct, not a buffer shared between threads.
    if (when > 0 && localtime_r(&when, &local)) std::strftime(text, sizeof text, "%Y-%m-%d %H:%M", &local);
    return text;
}

// Kind 1 is the campaign map; any other value is shown as a battle.
std::string slotKindLabel(const SaveSlot& slot, bool translate) {
    if (!slot.readable) return "";
    return word(slot.meta.kind == 1 ? "Campaign map" : "Battle", translate);
}

bool isCampaignMapSave(const SaveSlot& slot) {
    return slot.readable && slot.meta.kind == 1;
}

game::SaveMeta campaignSaveMeta(int house, int mission, int difficulty, const std::string& name) {
    game::SaveMeta meta;
    meta.kind = 1;
    meta.campaignHouse = meta.house = meta.localSide = house;
    meta.territoryMission = mission;
    meta.difficulty = difficulty;
    meta.savedAt = now();
    // A house outside 0 to 2 would run past the names this title may use, so it takes the first
    // one.
    const std::string_view houseName =
        kHouseNames[house >= 0 && house < 3 ? static_cast<std::size_t>(house) : 0];
    meta.title = name.empty() ? render::trf("%s - territory map %d",
                                            render::tr(std::string(houseName).c_str()), mission)
                              : name;
    return meta;
}

// Does not set savedAt or kind, which keep the defaults of SaveMeta; campaignSaveMeta sets both.
game::SaveMeta saveMetaOf(const GameStart& start, int localSide) {
    game::SaveMeta meta;
    meta.title = start.title.empty() ? start.map : start.title;
    meta.mission = start.map;
    meta.folder = start.tileset;
    meta.isMap = start.skirmish;
    meta.house = start.house;
    meta.computerPlayers = start.opponents;
    meta.techLevel = start.techLevel;
    meta.credits = start.credits;
    meta.startingUnits = start.units;
    meta.worms = start.worms;
    meta.difficulty = start.difficulty;
    meta.campaignHouse = start.origin;
    meta.campaignMission = start.originIndex;
    meta.localSide = localSide;
    meta.playAsSide = start.playAs;
    // The four options are numbers in GameStart but truth values in a save, and only 1 counts as
    // on. A 2 is stored as false and comes back from gameStartOf as 0.
    meta.modernMovement = start.unitMovement == 1;
    meta.starportRetries = start.starportRetry == 1;
    meta.topRowBuilding = start.buildTopRow == 1;
    meta.modernAi = start.modernAi == 1;
    return meta;
}

// The counterpart of saveMetaOf: a field added to one has to be added to the other, or it is lost
// on loading. localSide has no place in GameStart and must be taken from the metadata. A game
// started without a title comes back with its map name as the title.
GameStart gameStartOf(const game::SaveMeta& meta) {
    GameStart start;
    start.map = meta.mission;
    start.tileset = meta.folder;
    start.skirmish = meta.isMap;
    start.house = meta.house;
    start.opponents = meta.computerPlayers;
    start.techLevel = meta.techLevel;
    start.credits = meta.credits;
    start.units = meta.startingUnits;
    start.worms = meta.worms;
    start.difficulty = meta.difficulty;
    start.title = meta.title;
    start.origin = meta.campaignHouse;
    start.originIndex = meta.campaignMission;
    start.playAs = meta.playAsSide;
    start.unitMovement = asSwitch(meta.modernMovement);
    start.starportRetry = asSwitch(meta.starportRetries);
    start.buildTopRow = asSwitch(meta.topRowBuilding);
    start.modernAi = asSwitch(meta.modernAi);
    return start;
}

} // namespace vyr::platform
