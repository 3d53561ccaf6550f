// Players without the host's map or mission get its files in the lobby.
#include "platform/multiplayer/game_folders.h"
#include "platform/multiplayer/net_connect.h"
#include "platform/multiplayer/received_files.h"
#include "platform/multiplayer/start_records.h"

#include "support/port.h"
#include "support/temp_dir.h"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

using namespace vyr::platform;
using vyr::formats::sanitizeTransferPath;
using vyr::formats::TransferEntry;
namespace net = vyr::net;

namespace {

// Runs a host and a joiner in one process, connected over the local machine, each with a data
// folder of its own below dir. A test adds files, calls open() with the lobby's settings and then
// await() until the exchange has come to the state it expects.
class FileExchangeTest : public testing::Test {
protected:
    FileExchangeTest() {
        // Received files go below dir as well. The setting holds for the whole program, so the
        // destructor takes it back.
        setMpDownloadsRoot((dir / "received").string());
        for (const char* player : {"host", "joiner"}) {
            add(player, "data/maps/_SPAWN.MIS", "everybody has it");
            add(player, "data/bin/SPEED.BIN", "speeds");
        }
        add("host", "data/Missions/Raid.MAP", std::string(300'000, 'r'));
        add("host", "data/Missions/Raid.MIS", "raid");
        // This file ties the mission to its extra data: the two names lead to
        // CustomCampaignData/Camp/Mods, which has to travel with the map.
        add("host", "data/Missions/Raid.ini", "[Data]\nCampaignFolder=Camp\nModsFolder=Mods\n");
        add("host", "CustomCampaignData/Camp/Mods/data/bin/SPEED.BIN", "speeds"); // as in everybody's data
        add("host", "CustomCampaignData/Camp/Mods/data/bin/VARS.BIN", "other rules");
    }
    ~FileExchangeTest() override { setMpDownloadsRoot(""); }

    void add(const std::string& player, const std::string& path, const std::string& text) {
        vyr::test::writeText(dir / (player + "/" + path), text);
    }
    std::string data(const char* player) { return (dir / player).string() + "/data"; }

    // The host must listen before the joiner can connect. Content is attached last, when both ends
    // exist.
    void open(const net::LobbySettings& settings) {
        std::string error;
        host = NetConnect::host(settings, {.name = "Ann"}, vyr::test::ownPort(), 1, error);
        ASSERT_TRUE(host) << error;
        joiner = NetConnect::join("127.0.0.1:" + std::to_string(vyr::test::ownPort()), "Bob", 1, now, error);
        ASSERT_TRUE(joiner) << error;
        host->attachContent(data("host"));
        joiner->attachContent(data("joiner"));
    }
    // Both ends are polled in turn, since neither gets further without the other's answers. The
    // clock they see moves by 5 each round while the thread sleeps far less, so waiting times pass
    // quickly. It gives up after 300,000 rounds and returns whether the condition holds.
    bool await(const auto& happened) {
        for (int i = 0; i < 300'000 && !happened(); ++i, now += 5) {
            host->poll(now);
            joiner->poll(now);
            std::this_thread::sleep_for(std::chrono::microseconds(200));
        }
        return happened();
    }
    // The joiner has the second row. Until that row exists the state counts as still being
    // checked.
    net::FilesState files() const {
        return host->lobby().rows.size() < 2 ? net::FilesState::Checking : host->lobby().rows[1].files;
    }

    // Declared before the connections and therefore destroyed after them, so the folder is there
    // as long as they are.
    vyr::test::TempDir dir;
    std::unique_ptr<NetConnect> host, joiner;
    std::uint64_t now = 1000;
};

} // namespace

TEST_F(FileExchangeTest, AMissionArrivesWithItsData) {
    net::LobbySettings settings;
    settings.mode = net::LobbyMode::CoopMission;
    settings.mission = "Raid.MAP";
    // With this off the joiner only learns that files are missing and on offer; nothing moves
    // until requestFiles() is called.
    settings.autoSendFiles = false;
    open(settings);
    ASSERT_TRUE(
        await([&] { return files() == net::FilesState::Missing && joiner->files->canRequestFiles(); }));
    EXPECT_EQ(joiner->lobby().settings.filesOffer, 1);
    EXPECT_EQ(joiner->files->transfer.stage, TransferStatus::Idle); // nobody asked yet

    joiner->files->requestFiles(now);
    ASSERT_TRUE(await([&] { return files() == net::FilesState::Same; })) << joiner->files->transfer.text;
    // The folder is found by the hash of the content, which both sides know from the lobby.
    const std::string received = mpDownloadDir(host->lobby().settings.contentHash);
    ASSERT_FALSE(received.empty());
    EXPECT_EQ(vyr::test::readText(received + "/data/Missions/Raid.MAP"), std::string(300'000, 'r'));
    EXPECT_EQ(vyr::test::readText(received + "/CustomCampaignData/Camp/Mods/data/bin/VARS.BIN"),
              "other rules");
    EXPECT_EQ(vyr::test::readText(received + "/CustomCampaignData/Camp/Mods/data/bin/SPEED.BIN"), "speeds");
    EXPECT_LT(joiner->files->transfer.totalBytes, 300'100u); // the last one was copied
    // The folder with this ending is for unfinished transfers and must be gone once the files are
    // in place.
    EXPECT_FALSE(std::filesystem::exists(received + ".part"));
}

TEST_F(FileExchangeTest, ACampaignsDataArrivesWithItsFirstMission) {
    add("host", "CustomCampaignData/Camp/Mods/data/bin/BIG.BIN", std::string(100'000, 'b'));
    add("host", "data/Missions/Raid2.MAP", "the next map");
    add("host", "data/Missions/Raid2.MIS", "the next raid");
    add("host", "data/Missions/Raid2.ini", "[Data]\nCampaignFolder=Camp\nModsFolder=Mods\n");
    net::LobbySettings settings;
    settings.mode = net::LobbyMode::CoopMission;
    for (const char* mission : {"Raid.MAP", "Raid2.MAP"}) {
        settings.mission = mission;
        // Both ends go before open() makes new ones. It would otherwise ask for the same port
        // while the old host still holds it.
        joiner.reset();
        host.reset();
        open(settings);
        ASSERT_TRUE(await([&] { return files() == net::FilesState::Same; })) << joiner->files->transfer.text;
    }
    // The second mission's three files have 12, 13 and 43 bytes, 68 together. The campaign's
    // BIG.BIN alone, with 100,000, would break the limit, so it was not sent again.
    EXPECT_LT(joiner->files->transfer.totalBytes, 200u); // only the mission itself
}

TEST_F(FileExchangeTest, AMapArrivesByItselfAndOnlyOnce) {
    add("host", "data/maps/Ridge.map", "ridge");
    // The same name with other content: the joiner needs the host's map, yet must keep its own.
    add("joiner", "data/maps/Ridge.map", "an older ridge");
    net::LobbySettings settings;
    settings.map = "Ridge.map";
    open(settings);
    ASSERT_TRUE(await([&] { return files() == net::FilesState::Same; }));
    EXPECT_EQ(joiner->files->transfer.stage, TransferStatus::Received);

    // A second meeting finds the map received before, so the files match while the transfer is
    // still idle.
    joiner.reset();
    host.reset();
    open(settings);
    ASSERT_TRUE(await([&] { return files() == net::FilesState::Same; }));
    EXPECT_EQ(joiner->files->transfer.stage, TransferStatus::Idle);
    EXPECT_EQ(vyr::test::readText(dir / "joiner/data/maps/Ridge.map"), "an older ridge"); // never touched
}

TEST_F(FileExchangeTest, TheGamesOwnFilesAreNeverSent) {
    // The name is that of a map of the original game. The joiner lacks it and is told so, but the
    // host offers nothing and there is nothing to request.
    add("host", "data/maps/4PLAY1.MAP", "stock");
    net::LobbySettings settings;
    settings.map = "4PLAY1.MAP";
    open(settings);
    ASSERT_TRUE(await([&] { return files() == net::FilesState::Missing; }));
    EXPECT_EQ(host->lobby().settings.filesOffer, 0);
    EXPECT_FALSE(joiner->files->canRequestFiles());
}

TEST(ReceivedFiles, GoOnlyWhereTheGameLooksForThem) {
    // Allowed paths come back unchanged, capitals included. "com10" and "console" only resemble
    // the device names refused below.
    for (const char* path :
         {"Data/Maps/Ridge.MAP", "data/maps/com10.map", "data/maps/console.map", "campaigns/x.ini",
          "CustomCampaignData/c/Colours/c.bin", "CustomCampaignData/c/m/Data/UI_DATA/x.r16"})
        EXPECT_EQ(sanitizeTransferPath(path), path);
    // Refused paths come back empty. Windows reserves con, COM1 and lpt9 even with an extension,
    // and drops a dot or space at the end of a name, so that two spellings could mean one file.
    for (const char* path :
         {"", "/data/maps/x.map", "data/maps/x.map/", "data//maps/x.map", "data/maps/../x.map",
          "data/maps/..\\x.map", "data/maps /x.map", "data/maps/x.map.", "data/maps/x.exe", "data/maps/.map",
          "data/maps/con.map", "data/maps/COM1.map", "data/maps/lpt9.ini", "data/bin/x.bin", "x.map",
          "campaigns/sub/x.ini", "CustomCampaignData/c/m/n/x.r16", "data/maps/c:x.map",
          "CustomCampaignData/c/m/data/5/6/7/8/9/10/11.r16"})
        EXPECT_EQ(sanitizeTransferPath(path), "") << path;
}

TEST(ReceivedFiles, ABadOfferIsRefused) {
    const vyr::test::TempDir dir;
    const auto refusal = [&](std::vector<TransferEntry> entries) {
        return planTransfer({.entries = std::move(entries)}, {}, dir.path().string(),
                            (dir / "stage").string())
            .error;
    };
    const TransferEntry map{.name = "map", .path = "data/maps/x.map", .size = 5, .notSent = false};
    // Changes one thing in an entry that is otherwise accepted, so each refusal below has a single
    // cause.
    const auto with = [&](const auto& change) {
        TransferEntry entry = map;
        change(entry);
        return entry;
    };
    EXPECT_EQ(refusal({map}), "");
    EXPECT_EQ(refusal({}), "the host's offer is empty or too long");
    // The two paths differ only in capitals and count as the same file.
    EXPECT_EQ(refusal({map, with([](auto& e) { e.path = "Data/maps/X.map"; })}),
              "the host offered Data/maps/X.map twice");
    EXPECT_EQ(refusal({with([](auto& e) { e.path = "data/maps/../../x.map"; })}),
              "the host offered an unsafe file name: data/maps/../../x.map");
    EXPECT_EQ(refusal({with([](auto& e) { e.path = "data/maps/4PLAY1.MAP"; })}),
              "the host offered an original game file: data/maps/4PLAY1.MAP");
    // 32 << 20 is 33,554,432, so this size is a single byte over the limit.
    EXPECT_EQ(refusal({with([](auto& e) { e.size = (32 << 20) + 1; })}),
              "the host offered a file over the size limit");
    EXPECT_EQ(refusal({with([](auto& e) { e.dataPath = "../secret"; })}), "the host's offer is malformed");
    EXPECT_EQ(refusal({with([](auto& e) { e.notSent = true; })}),
              "Missing original game data: install the game data (x.map)");
    std::string error;
    // Five bytes are the size that was announced, so it is the hash that does not match.
    EXPECT_FALSE(
        storeTransferFile({.entries = {map}}, 0, std::vector<std::uint8_t>(5), dir.path().string(), error));
    EXPECT_EQ(error, "x.map failed its check (size or hash)");
}
