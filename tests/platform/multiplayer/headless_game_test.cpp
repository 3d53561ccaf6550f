// Two whole programs play one game over the network.
#include "platform/multiplayer/from_options.h"

#include "support/port.h"
#include "support/temp_dir.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <thread>

using namespace vyr::platform;

TEST(NetworkGame, TwoProgramsPlayTheSameGame) {
    const vyr::test::TempDir reports;
    const std::string data = std::string(CORVANE_SAMPLE_DIR) + "/data";
    const auto play = [&](std::vector<const char*> arguments) {
        arguments.insert(arguments.begin(), "corvane");
        return runMpHeadless(parseArgs(static_cast<int>(arguments.size()), arguments.data()), Settings{},
                             data, reports.path().string());
    };
    testing::internal::CaptureStdout();
    const std::string port = std::to_string(vyr::test::ownPort()), host = "127.0.0.1:" + port;
    int joined = -1;
    std::thread other([&] { joined = play({"--join", host.c_str(), "--ticks", "600"}); });
    const int hosted = play({"--host", "--port", port.c_str(), "--ticks", "600", "--seed", "7"});
    other.join();
    const std::string output = testing::internal::GetCapturedStdout();
    EXPECT_EQ(hosted, 0) << output;
    EXPECT_EQ(joined, 0) << output;
    const auto hash = [&](const char* role) {
        const std::size_t line = output.find(std::string("role=") + role);
        return output.substr(output.find("hash=", line), 21);
    };
    EXPECT_EQ(hash("host"), hash("join")) << output;
    EXPECT_NE(output.find("checks=6"), std::string::npos) << output;
}
