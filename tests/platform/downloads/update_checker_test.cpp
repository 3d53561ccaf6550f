/*
 * Checks how releases are looked up, compared with this build and reported. The checker works in
 * the background, so the fixture starts a check, waits until it is no longer busy and only then
 * reads the status. Each test publishes a release or an error on a local server first, and the
 * number of requests shows whether a check really took place.
 */
#include "platform/downloads/update_checker.h"

#include "support/http_server.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <chrono>

using namespace vyr::platform;
using vyr::test::HttpServer;
using State = AppUpdateChecker::State;

namespace {

class Updates : public testing::Test {
protected:
    Updates() { checker.urlOverride = server.url("/latest"); }
    AppUpdateChecker::Status check() {
        checker.check();
        checker.check(); // no second one
        while (checker.busy()) std::this_thread::sleep_for(std::chrono::milliseconds(2));
        return checker.status();
    }
    // The extra text lands between the assets and the closing brace, so it must begin with a
    // comma, as in ,"prerelease":true.
    void publish(const std::string& tag, const std::string& more = "") {
        server.set("/latest",
                   {.body = R"({"tag_name":")" + tag + R"(","html_url":"https://host/page","assets":[
                      {"name":"Corvane-linux-x86_64.tar.gz","browser_download_url":"https://host/a"}])" +
                            more + "}"});
    }

    // Declared before the checker and so destroyed after it: a check still running at a test's end
    // does not lose its server.
    HttpServer server;
    AppUpdateChecker checker;
};

} // namespace

TEST_F(Updates, FindNewerReleases) {
    publish("v0.0.6");
    AppUpdateChecker::Status status = check();
    EXPECT_EQ(status.state, State::Done);
    EXPECT_TRUE(status.newer);
    EXPECT_EQ(AppUpdateChecker::downloadUrl(status), "https://host/a");
    EXPECT_EQ(AppUpdateChecker::releasePage(status), "https://host/page");
    // The fixture asks for two checks in a row, so a single request shows that the second call
    // started nothing.
    EXPECT_EQ(server.requests().size(), 1);
    // An older or equal version is not newer, and the leading v may be missing.
    for (const char* tag : {"v0.0.5", "0.0.4"}) {
        publish(tag);
        EXPECT_FALSE(check().newer) << tag;
    }
    // The number is higher than that of v0.0.6, which was newer, so it is the prerelease mark that
    // rules it out.
    publish("v1", R"(,"prerelease":true)");
    EXPECT_FALSE(check().newer);

    // status still holds the first answer, as the later checks were not stored in it. An asset
    // without https is passed over for the release page.
    status.release.assets[0].url = "http://host/a"; // nobody should be led there
    EXPECT_EQ(AppUpdateChecker::downloadUrl(status), "https://host/page");
}

TEST_F(Updates, KeepTheLastAnswerWhenACheckFails) {
    publish("v0.0.6");
    check();
    const std::pair<HttpServer::Answer, const char*> cases[]{
        {{.status = 404}, "no release published yet (HTTP 404)"},
        {{.status = 429}, "GitHub's request limit reached - try again later (HTTP 429)"},
        {{.status = 500}, "HTTP 500"},
        {{.body = "{}"}, "bad release info: no tag_name"}};
    // Each failure follows the last without a success between them, so the release found at the
    // start must outlive all four.
    for (const auto& [answer, message] : cases) {
        server.set("/latest", answer);
        const AppUpdateChecker::Status status = check();
        EXPECT_EQ(status.state, State::Failed);
        EXPECT_EQ(status.message, message);
        EXPECT_TRUE(status.hasRelease && status.newer);
        EXPECT_NE(status.lastCheckTime, 0);
    }
}

TEST_F(Updates, AreLookedForOnceByThemselvesAndOnlyWhenAllowed) {
    publish("v0.0.6");
    // Both the argument and autoCheckAllowed must be true. With either one false the state stays
    // Idle, so no check was begun.
    checker.autoCheck(false);
    checker.autoCheckAllowed = false;
    checker.autoCheck(true);
    EXPECT_EQ(checker.status().state, State::Idle);
    checker.autoCheckAllowed = true;
    // Each round waits for the check to end, so the single request shows that a finished automatic
    // check is not repeated, not merely that a running one is left alone.
    for (int i = 0; i < 3; ++i) {
        checker.autoCheck(true);
        while (checker.busy()) std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    EXPECT_EQ(server.requests().size(), 1);
}

TEST_F(Updates, TellTheCommandLine) {
    publish("v0.0.6");
    std::vector<std::string> lines;
    const TextSink print = [&](const std::string& line) { lines.push_back(line); };
    // The return value tells whether the check worked, not whether there is something new: 0 here
    // although a newer release was found, 1 for the failure below.
    EXPECT_EQ(checker.runBlocking(print), 0);
    EXPECT_THAT(lines, testing::ElementsAre(testing::StartsWith("Release info: " + server.url("/latest")),
                                            "Latest: v0.0.6, 1 assets; NEWER than this build",
                                            "  * Corvane-linux-x86_64.tar.gz", "Download: https://host/a"));
    server.set("/latest", {.status = 404});
    EXPECT_EQ(checker.runBlocking(print), 1);
    // The lines of the first run are still in the list, so only the last one is compared.
    EXPECT_EQ(lines.back(), "Check failed: no release published yet (HTTP 404)");
}
