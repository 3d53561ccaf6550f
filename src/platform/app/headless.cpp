// Modes that do one task without a window and end with its exit code.
#include "formats/data/names.h"
#include "platform/app/app.h"
#include "platform/base/environment.h"
#include "platform/base/user_folders.h"
#include "platform/data/data_folder.h"
#include "platform/data/game_data.h"
#include "platform/data/game_import.h"
#include "platform/data/language.h"
#include "platform/multiplayer/coop_table.h"
#include "platform/multiplayer/from_options.h"
#include "platform/multiplayer/game_folders.h"
#include "platform/multiplayer/start_records.h"
#include "platform/selftest/selftest.h"

#include <algorithm>
#include <cinttypes>
#include <cstdio>
#include <map>

namespace vyr::platform {

namespace {

// Runs the jobs that need no window: importing game data, writing the co-op table, network and
// simulation tests, replay checks and a listing of sound sources. The jobs look up the data folder
// first, with findDataDir or, where the language matters too, dataWithLanguage, and end with an
// exit code that is 0 for success. runInstallFrom instead produces the folder and stores it in
// options.dataDir, where a later findDataDir picks it up.
constexpr const char* kNoData = "no Torvana data folder found (use --data DIR)";

} // namespace

std::string App::findDataDir(std::vector<std::string>* examined) const {
    std::string dataDir = discoverDataDir(options.dataDir, settings.dataDir, examined);
    useFoldersOf(dataDir);
    return dataDir;
}

// An empty result means that no folder was found. The language is applied only when there is one.
std::string App::dataWithLanguage() {
    const std::string dataDir = findDataDir();
    if (!dataDir.empty()) applyLanguage(settings, dataDir, options.ps1, appMoviesDir(options.gameDataRoot));
    return dataDir;
}

// The rest of the start goes on with what was imported.
int App::runInstallFrom() {
    const std::string& source = options.installFrom;
    SDL_Log("Building the game data from %s ...", source.c_str());
    // No real tenth is -1, so the first report is logged even at 0%.
    int lastTenth = -1;
    const ImportProgress progress = [&](const formats::nsis::Progress& p) {
        // 45 of 200 bytes give 45 * 10 / 200 = 2, logged as 20%; further reports within the same
        // tenth stay silent. An unknown total of 0 counts as no progress and avoids a division by
        // zero.
        const int tenth = p.bytesTotal ? static_cast<int>(p.bytesDone * 10 / p.bytesTotal) : 0;
        if (std::exchange(lastTenth, tenth) != tenth)
            SDL_Log("  %3d%%  %zu/%zu files", tenth * 10, static_cast<std::size_t>(p.filesDone),
                    static_cast<std::size_t>(p.filesTotal));
        return true;
    };
    const std::string target = options.dataDir.empty() ? settings.dataDir : normalizeDataDir(options.dataDir);
    const ImportResult result = options.installFromCd || isCdSource(source)
                                    ? importCd(source, target, options.gameDataRoot, progress)
                                    : importInstaller(source, target, options.gameDataRoot, progress);
    if (!result.ok) {
        SDL_Log("Install from %s failed: %s", source.c_str(), result.message.c_str());
        return 1;
    }
    const double megabytes = static_cast<double>(result.bytes) / 1e6;
    if (result.reused)
        SDL_Log("Using the existing copy %s", result.dataDir.c_str());
    else if (result.moviesOnly)
        SDL_Log("Added %zu cutscene files (%.1f MB) in %.1f s to %s", static_cast<std::size_t>(result.files),
                megabytes, result.seconds, result.moviesDir.c_str());
    else
        SDL_Log("Unpacked %zu files (%.1f MB) in %.1f s -> %s", static_cast<std::size_t>(result.files),
                megabytes, result.seconds, result.dataDir.c_str());

    // An import can succeed without naming a game folder. The options and settings then stay as
    // they are.
    if (result.dataDir.empty()) return 0;
    options.dataDir = result.dataDir;
    // The folder is remembered only for an interactive run without a data root of its own, so that
    // a one-time run does not change the user's settings. An unchanged path is not written again.
    if (interactive && options.gameDataRoot.empty() && settings.dataDir != result.dataDir) {
        settings.dataDir = result.dataDir;
        persistSettings();
    }
    return 0;
}

// The whole table is built in memory before the file is opened, so a failure in coopTable does not
// empty a table written earlier.
int App::writeCoopTable() {
    const std::string dataDir = findDataDir();
    if (dataDir.empty()) {
        SDL_Log("--coop-table: %s", kNoData);
        return 1;
    }
    std::string table;
    try {
        table = coopTable(dataDir, options.coopReview);
    } catch (const std::exception& error) {
        SDL_Log("--coop-table: %s", error.what());
        return 1;
    }
    std::FILE* file = std::fopen(options.coopTable.c_str(), "wb");
    bool written = file && std::fwrite(table.data(), 1, table.size(), file) == table.size();
    // fclose stands before written so that the file is closed even after a short write. Its result
    // counts too, because buffered bytes may fail to reach the disk only at this point.
    written = file && std::fclose(file) == 0 && written;
    SDL_Log(written ? "Co-op table: %s" : "Co-op table: cannot write %s", options.coopTable.c_str());
    return written ? 0 : 1;
}

int App::runMpHeadlessMode() {
    const std::string dataDir = dataWithLanguage();
    if (dataDir.empty()) {
        std::printf("MP-RESULT status=error error=\"%s\"\n", kNoData);
        return 1;
    }
    // Fresh settings with only the data folder filled in, so that the user's own choices do not
    // reach the run through this argument.
    Settings defaults;
    defaults.dataDir = dataDir;
    return runMpHeadless(options, defaults, dataDir,
                         environmentOr("VYR_MP_REPORT_DIR", prefPath() + "desync"));
}

// Plays the recorded orders on a newly built world and reports in one line on stdout. The exit
// code is 0 for a match, 2 for a replay that ran but differed, and 1 when it could not be checked
// at all.
int App::runReplayVerify() {
    const auto failed = [](const char* error) {
        std::printf("REPLAY-RESULT status=error error=\"%s\"\n", error);
        std::fflush(stdout);
        return 1;
    };
    const std::string dataDir = findDataDir();
    if (dataDir.empty()) return failed(kNoData);
    try {
        const game::Replay replay = readReplayFile(options.replay);
        const GameData data = loadGameData(dataDir, gameStartOf(replay.start));
        const std::unique_ptr<game::World> world = makeReplayWorld(data, replay);
        const game::ReplayVerdict verdict = game::verifyReplay(*world, replay);
        std::printf("REPLAY-RESULT status=%s ticks=%u hash=%016" PRIx64 " recorded=%016" PRIx64
                    " checks=%u mismatches=%u first_mismatch=%u orders=%zu\n",
                    verdict.ok ? "ok" : "mismatch", verdict.ticks, verdict.hash, replay.endHash,
                    verdict.checks, verdict.mismatches, verdict.firstMismatch, replay.orders.size());
        std::fflush(stdout);
        return verdict.ok ? 0 : 2;
    } catch (const std::exception& error) {
        return failed(error.what());
    }
}

int App::runSimTest() {
    const std::string dataDir = dataWithLanguage();
    if (dataDir.empty()) {
        SDL_Log("Failed to load game data: %s", kNoData);
        return 1;
    }
    GameStart start;
    start.map = options.map;
    start.tileset = options.tileset;
    start.unitMovement = options.movement;
    if (options.mpSelftest) {
        // Only the two-player map is exchanged for the four-player one; another map from the
        // options is kept.
        if (start.map == formats::names::kTwoPlayerMap) start.map = formats::names::kFourPlayerMap;
        start.skirmish = true;
        start.opponents = 1;
        start.techLevel = 7;
        start.crates = true;
        // Comes last because hotSeatStart is given the start with the fields set above.
        start.mp = hotSeatStart(start, {0, 1}, Settings(), 12345, {});
    }

    GameData data;
    try {
        data = loadGameData(dataDir, start);
    } catch (const std::exception& error) {
        SDL_Log("Failed to load game data: %s", error.what());
        return 1;
    }
    logMap(data);

    if (options.mpSelftest) return runMpSelfTest(data);
    // The qualifier is needed: inside this method the plain name would find App::runSimTest itself
    // and not the free function.
    if (!options.balanceProbe) return platform::runSimTest(data);
    // The position in this list is what runBalanceProbe receives, so the order must not change:
    // "rush" is passed as 2. A name that is not listed falls back to 0, "idle".
    constexpr const char* pilots[] = {"idle", "ai", "rush", "hold", "build"};
    const auto* pilot = std::ranges::find(pilots, options.pilot);
    // Values that were not given get defaults here: ticks of 0 or less become 30000, a negative
    // difficulty becomes 1.
    return runBalanceProbe(data, {.ticks = options.ticks > 0 ? options.ticks : 30000,
                                  .pilot = pilot == std::end(pilots) ? 0 : static_cast<int>(pilot - pilots),
                                  .difficulty = options.difficulty >= 0 ? options.difficulty : 1,
                                  .seed = static_cast<int>(options.seed),
                                  .pilotFrom = options.pilotFrom,
                                  .buildLimit = options.buildLimit,
                                  .assaultFrom = options.assaultFrom,
                                  .strikeSide = options.strikeSide,
                                  .strikeFrom = options.strikeFrom});
}

// Says where the game's sounds come from.
int App::runSoundTest() {
    const std::string dataDir = dataWithLanguage();
    if (dataDir.empty()) {
        SDL_Log("No data folder");
        return 1;
    }
    SoundBank bank(dataDir);
    // Only the sounds of this first list decide the exit code. The count by source further down is
    // for information.
    int missing = 0;
    for (const char* name : formats::names::kTestSounds) {
        const std::string source = bank.sourceOf(name);
        SDL_Log("sound-test: %-16s -> %s", name, source.empty() ? "[missing]" : source.c_str());
        missing += source.empty() ? 1 : 0;
    }

    std::map<std::string, int> counts;
    // There is no count to go by: the numbers run upward until the first sample without a name.
    for (int sample = 0;; ++sample) {
        const std::string name = bank.nameOf(sample);
        if (name.empty()) break;
        std::string source = bank.sourceOf(name);
        // Cuts the file name off, so "data/sounds/a.wav" counts under "data/sounds". Without a
        // slash rfind gives the largest possible value, and min then keeps the whole string.
        source.resize(std::min(source.rfind('/'), source.size()));
        // All sources on the disc share one line, whatever follows the prefix.
        if (source.starts_with("ps1:")) source = "the PS1 disc";
        ++counts[source.empty() ? "[missing]" : source];
    }
    for (const auto& [source, count] : counts)
        SDL_Log("sound-test: %4d samples from %s", count, source.c_str());
    return missing > 0 ? 1 : 0;
}

} // namespace vyr::platform
