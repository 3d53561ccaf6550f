/*
 * Finds, names, reads and writes what network games keep on disk: shared saves, replays and the
 * folders of content received from hosts. A folder or path function returns an empty string when
 * there is no place for it, and the functions built on it pass that on as an empty list or an
 * error. Listings decode the files they find and keep a broken one as an entry with its error, so
 * it does not hide the rest. Save names derive from the game's start and download folders from the
 * content hash, so computers that agree on these agree on the names.
 */
#include "platform/multiplayer/game_folders.h"

#include "formats/text/text_tools.h"
#include "game/world/world.h"
#include "platform/base/environment.h"
#include "platform/base/safefs.h"
#include "platform/base/settings.h"
#include "platform/base/user_folders.h"
#include "platform/data/save_slots.h"
#include "render/text/translate.h"

#include <algorithm>
#include <ctime>
#include <filesystem>
#include <format>
#include <stdexcept>
#include <tuple>

namespace vyr::platform {

namespace fs = std::filesystem;

namespace {

constexpr std::size_t kLongestStem = 64; // of a map's name in the name of a file
constexpr const char* kSaveEnding = ".vyrmp";
constexpr const char* kReplayEnding = ".vyrrep";

// A static inside a function exists from its first use, so the root can be set at any time during
// startup.
std::string& downloadsRoot() {
    static std::string root;
    return root;
}

// Throws when the file cannot be read, so a missing file and a damaged one take the same way
// through the callers' catch blocks.
std::vector<std::uint8_t> readWhole(const std::string& path) {
    std::vector<std::uint8_t> file;
    std::string reason;
    if (!safefs::readAll(path, file, &reason)) throw std::runtime_error(reason);
    return file;
}

const std::string& gameOf(const game::MpStart& start) {
    return start.mission.empty() ? start.map : start.mission;
}

// Makes a name fit for any file system: folders and the ending go, the rest is cut to 64 bytes,
// and what is neither a letter nor a digit becomes '_'. "maps/Old Fort-2.map" gives "Old_Fort_2".
std::string stemOf(const std::string& name) {
    std::string stem = fs::path(name).stem().string().substr(0, kLongestStem);
    for (char& c : stem)
        if (!formats::isDigit(c) && !(formats::lowerChar(c) >= 'a' && formats::lowerChar(c) <= 'z')) c = '_';
    return stem;
}

std::vector<std::string> filesWith(const std::string& folder, const std::string& ending) {
    std::vector<std::string> files;
    std::error_code error;
    if (folder.empty()) return files;
    // Error codes instead of exceptions: a missing folder gives an empty list, and an error on the
    // way ends the loop with what was found so far. The order is whatever the file system yields,
    // so callers sort.
    for (fs::directory_iterator at(folder, error), end; !error && at != end; at.increment(error)) {
        std::error_code ignored;
        // The file's ending is put in lower case, so `ending` must be given that way.
        if (at->is_regular_file(ignored) && formats::lowerCase(at->path().extension().string()) == ending)
            files.push_back(at->path().string());
    }
    return files;
}

template<class Entry, class Time> void newestFirst(std::vector<Entry>& entries, const Time& time) {
    std::ranges::sort(entries, std::greater{}, [&](const Entry& entry) {
        // The name decides between equal times, which keeps the order the same from one listing to
        // the next.
        return std::pair(static_cast<std::int64_t>(time(entry)), entry.name);
    });
}

} // namespace

// --- Saved network games -----------------------------------------------------------------------------------

std::string mpSavesDir() {
    const std::string saves = savesDir();
    return saves.empty() ? "" : (fs::path(saves) / "mp").string();
}

std::string mpSaveFileName(const game::MpStart& start) {
    // Seed 0x1f and start tick 900 on V4V1.MAP give "V4V1-0000001f-t000900.vyrmp". The zeros make
    // saves of one game sort by tick. The same start gives the same name again.
    return std::format("{}-{:08x}-t{:06}{}", stemOf(gameOf(start)), start.seed, start.startTick, kSaveEnding);
}

MpSaveEntry readMpSave(const std::string& path) {
    MpSaveEntry entry{
        .path = path, .name = fs::path(path).filename().string(), .error = {}, .start = {}, .meta = {}};
    try {
        const game::MpSave save = game::decodeMpSave(readWhole(path));
        entry.meta = game::readSaveMeta(save.save);
        entry.start = save.start;
        entry.id = save.id;
        // Set last: if decoding throws half way, ok stays false even though other fields may be
        // filled already.
        entry.ok = true;
    } catch (const std::exception& error) {
        entry.error = error.what();
    }
    return entry;
}

std::vector<MpSaveEntry> listMpSaves(const std::vector<MpSaveEntry>& known) {
    std::vector<MpSaveEntry> saves;
    for (const std::string& path : filesWith(mpSavesDir(), kSaveEnding)) {
        std::error_code ignored;
        // Taken before the file is read. If it is rewritten in between, the entry carries the
        // older time and is read anew at the next listing.
        const fs::file_time_type written = fs::last_write_time(path, ignored);
        // `known` is an earlier listing; an entry with the same path and write time is copied from
        // it, which saves decoding the whole save again.
        const auto same = std::ranges::find_if(
            known, [&](const MpSaveEntry& entry) { return entry.path == path && entry.written == written; });
        saves.push_back(same == known.end() ? readMpSave(path) : *same);
        saves.back().written = written;
    }
    newestFirst(saves, [](const MpSaveEntry& entry) { return entry.meta.savedAt; });
    return saves;
}

std::string findMpSave(std::uint64_t id) {
    // 0 stands for no save. Otherwise the newest readable save with the id wins, as the list is
    // sorted.
    if (id == 0) return "";
    for (const MpSaveEntry& entry : listMpSaves())
        if (entry.ok && entry.id == id) return entry.path;
    return "";
}

std::string writeMpSave(const game::MpStart& start, game::SaveMeta meta, const game::World& world,
                        std::string& error) {
    const std::string folder = mpSavesDir();
    if (folder.empty()) {
        error = render::tr("no folder for save games");
        return "";
    }
    // Tick and time are taken here, whatever the caller's copy of meta held.
    meta.tick = world.ticks;
    meta.savedAt = static_cast<std::uint64_t>(std::time(nullptr));
    const std::string target = (fs::path(folder) / mpSaveFileName(start)).string();
    return writeFileAtomic(target, game::encodeMpSave(start, game::writeSharedSaveFile(meta, world)), error)
               ? target
               : "";
}

bool loadMpSaveWorld(game::World& world, const game::MpStart& start, const std::string& path,
                     ResumedWorld& resumed, std::string& error) {
    if (path.empty()) {
        error = "this computer does not have the saved game";
        return false;
    }
    try {
        const game::MpSave save = game::decodeMpSave(readWhole(path));
        std::span<const std::uint8_t> section;
        const game::SaveMeta meta = game::readSaveFile(save.save, section);
        // The world resumes with the start passed in, not with the one stored in the file.
        game::resumeMpWorld(world, start, section, meta.version);
        // section is a span and owns nothing, so the bytes are copied to outlive `save`. A failure
        // before this line leaves `resumed` as it was.
        resumed = {{section.begin(), section.end()}, meta.version};
        return true;
    } catch (const std::exception& failure) {
        error = failure.what();
        return false;
    }
}

// --- Replays -----------------------------------------------------------------------------------------------

std::string replaysDir() {
    // The environment comes first; otherwise replays lie beside the settings file.
    if (const std::string folder = environment("VYR_MP_REPLAY_DIR"); !folder.empty()) return folder;
    const std::string settings = Settings::path();
    return settings.empty() ? "" : (fs::path(settings).parent_path() / "replays").string();
}

game::Replay readReplayFile(const std::string& path) {
    return game::decodeReplay(readWhole(path));
}

std::vector<ReplayEntry> listReplays() {
    std::vector<ReplayEntry> replays;
    for (const std::string& path : filesWith(replaysDir(), kReplayEnding)) {
        // Added before decoding, so that a replay that fails to load still appears, with its
        // error.
        ReplayEntry& entry = replays.emplace_back();
        entry.path = path;
        entry.name = fs::path(path).filename().string();
        try {
            const game::Replay replay = readReplayFile(path);
            entry.title = replay.title;
            entry.map = gameOf(replay.start);
            entry.writtenAt = replay.writtenAt;
            entry.ticks = replay.endTick;
            // At least 1, so that ticks can be divided by it to get a length in seconds.
            entry.ticksPerSecond = static_cast<std::uint32_t>(
                std::max<double>(Settings::gameTicksPerSecond(replay.start.gameSpeed), 1));
            for (const game::MpPlayer& player : replay.start.players) {
                if (!player.human) continue;
                ++entry.humans;
                entry.players += (entry.players.empty() ? "" : ", ") + player.name;
            }
            entry.ok = true;
        } catch (const std::exception& error) {
            entry.error = error.what();
        }
    }
    newestFirst(replays, [](const ReplayEntry& entry) { return entry.writtenAt; });
    return replays;
}

std::string writeReplayFile(game::Replay replay, const game::World& world, const ResumedWorld& resumed,
                            const std::string& title, std::string& error, const std::string& target) {
    const std::time_t when = std::time(nullptr);
    // The world's hash belongs to the replay's end only if both stand at the same tick; otherwise
    // the endHash it came with is kept. `replay` is a copy, so the caller's recording does not
    // change.
    if (replay.endTick == world.ticks) replay.endHash = game::worldSyncHash(world);
    replay.resumeWorld = resumed.state;
    replay.resumeVersion = resumed.version;
    replay.title = title;
    replay.writtenAt = static_cast<std::uint64_t>(when);
    std::string path = target;
    // A given target is used as it is; only without one is a name made up in the replay folder.
    if (path.empty()) {
        const std::string folder = replaysDir();
        if (folder.empty()) {
            error = "no folder for replays";
            return "";
        }
        std::tm local{};
        localtime_r(&when, &local);
        // tm_year counts from 1900, tm_mon and the player from 0. The first player's name on
        // V4V1.MAP ends in "-V4V1-p1.vyrrep".
        path = (fs::path(folder) /
                std::format("{:04}-{:02}-{:02}_{:02}{:02}{:02}-{}-p{}{}", local.tm_year + 1900,
                            local.tm_mon + 1, local.tm_mday, local.tm_hour, local.tm_min, local.tm_sec,
                            stemOf(gameOf(replay.start)), replay.player + 1, kReplayEnding))
                   .string();
    }
    return writeFileAtomic(path, game::encodeReplay(replay), error) ? path : "";
}

// --- Files received from hosts -----------------------------------------------------------------------------

void setMpDownloadsRoot(const std::string& folder) {
    downloadsRoot() = folder;
}

std::string mpDownloadPath(std::uint64_t content) {
    // The root that was set comes first, then the environment, then the player's own folder.
    std::string root = downloadsRoot();
    if (root.empty()) root = environment("VYR_MP_DOWNLOADS");
    if (const std::string own = prefPath(); root.empty() && !own.empty())
        root = (fs::path(own) / "mp-downloads").string();
    // Sixteen hex digits, so 0xab becomes "00000000000000ab". Hash 0 means no content and gets no
    // path.
    return content == 0 || root.empty() ? "" : (fs::path(root) / std::format("{:016x}", content)).string();
}

// Lies next to the final folder, so putting a finished download in place is a move within one
// root.
std::string mpDownloadStage(std::uint64_t content) {
    const std::string path = mpDownloadPath(content);
    return path.empty() ? "" : path + ".part";
}

std::string mpDownloadDir(std::uint64_t content) {
    const std::string path = mpDownloadPath(content);
    std::error_code ignored;
    // Only a folder under its final name counts; one still being filled ends in ".part" and is not
    // found here.
    return !path.empty() && fs::is_directory(path, ignored) ? path : "";
}

} // namespace vyr::platform
