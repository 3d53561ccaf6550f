// Two whole programs play one game over the network.
#include "platform/multiplayer/from_options.h"

#include "support/port.h"
#include "support/rendezvous_server.h"
#include "support/temp_dir.h"

#include <SDL3/SDL_stdinc.h>
#include <gtest/gtest.h>

#include <functional>
#include <thread>

using namespace vyr::platform;

namespace {

class NetworkGame : public testing::Test {
protected:
    // The list holds bare pointers into the strings of arguments, which is taken by value and so
    // stays alive until runMpHeadless returns.
    int play(std::vector<std::string> arguments) {
        std::vector<const char*> list{"corvane", "--ticks", "600"};
        for (const std::string& each : arguments) list.push_back(each.c_str());
        return runMpHeadless(parseArgs(static_cast<int>(list.size()), list.data()), Settings{},
                             std::string(CORVANE_SAMPLE_DIR) + "/data", reports.path().string());
    }
    // The value after "key=" in the result line of one of them.
    std::string result(const std::string& role, const std::string& key) const {
        const std::size_t line = output.find("MP-RESULT role=" + role);
        // The leading space keeps a key from matching the tail of a longer one. The 2 skips that
        // space and the equals sign: "hash" has 4 letters, so its value begins 6 characters on and
        // runs to the next space or line end.
        const std::size_t from = output.find(" " + key + "=", line) + key.size() + 2;
        return line == output.npos ? "" : output.substr(from, output.find_first_of(" \n", from) - from);
    }
    void playBoth(
        const std::vector<std::string>& host, const std::vector<std::string>& joiner,
        const std::function<bool()>& canJoin = [] { return true; }) {
        SDL_GetEnvironment(); // made on first use, where two threads at once would leak one
        testing::internal::CaptureStdout();
        int joined = -1;
        // The joiner runs on a second thread and the host on this one, so canJoin is called beside
        // the running host and must read only what threads may share.
        std::thread other([&] {
            while (!canJoin()) std::this_thread::sleep_for(std::chrono::milliseconds(5));
            joined = play(joiner);
        });
        const int hosted = play(host);
        // Both must have ended before the capture is closed, as they write to the same standard
        // output and result() searches the text of both.
        other.join();
        output = testing::internal::GetCapturedStdout();
        EXPECT_EQ(hosted, 0) << output;
        EXPECT_EQ(joined, 0) << output;
        EXPECT_EQ(result("host", "hash"), result("join", "hash")) << output;
        // The count belongs to the 600 ticks set in play(); the two have to be changed together.
        EXPECT_EQ(result("join", "checks"), "6") << output;
    }

    const vyr::test::TempDir reports;
    std::string output;
};

} // namespace

TEST_F(NetworkGame, TwoProgramsPlayTheSameGame) {
    const std::string port = std::to_string(vyr::test::ownPort());
    playBoth({"--host", "--port", port, "--seed", "7"}, {"--join", "127.0.0.1:" + port});
    EXPECT_EQ(result("host", "path"), "\"lan\"");
}

TEST_F(NetworkGame, TheyMeetInAnOnlineRoomAndReachEachOtherDirectlyOrThroughTheServer) {
    for (const bool relayOnly : {false, true}) {
        vyr::test::RendezvousServer server;
        server.lost = relayOnly ? 20 : 0;
        server.nextCode = "ABCDEF";
        server.run();
        const std::string regions = "TT=" + server.address();
        std::vector<std::string> host{"--room", "private", "--server", regions, "--room-password", "sand"},
            joiner{"corvane://join/TT-ABCDEF?server=" + server.address(), "--room-password", "sand"};
        if (relayOnly)
            for (auto* each : {&host, &joiner}) each->push_back("--mp-no-punch");
        // The joiner waits until the server reports a host, since its link names that host's room.
        playBoth(host, joiner, [&] { return server.hosted.load(); });
        EXPECT_NE(output.find("MP-ROOM role=host code=TT-ABCDEF region=TT server=" + server.address()),
                  output.npos);
        for (const char* role : {"host", "join"}) {
            EXPECT_EQ(result(role, "path"), relayOnly ? "\"relay\"" : "\"direct\"");
            // With the relay forced the value must be 0, otherwise it must be something else; one
            // comparison covers both rounds.
            EXPECT_EQ(result(role, "direct") == "0", relayOnly) << output;
        }
    }
}
