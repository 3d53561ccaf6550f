/*
 * Runs the HTTP client against a small server inside the test process. A test sets the server's
 * answer, calls the fixture's get, then compares the returned result with what reached the two
 * callbacks, kept in answer and body, and with the requests the server recorded. Through accept
 * and most a test makes a callback refuse, and through cancel it ends a running transfer.
 */
#include "platform/downloads/http.h"

#include "platform/downloads/curl_library.h"
#include "support/http_server.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <array>
#include <chrono>

using namespace vyr::platform;
using vyr::test::HttpServer;

namespace {

class Http : public testing::Test {
protected:
    // Both strings are emptied first, so afterwards they tell of this request alone and stay empty
    // if no callback ran.
    http::Result get(const http::Request& request) {
        answer.clear();
        body.clear();
        return http::get(request,
                         {[&](int status, bool partial, std::int64_t length) {
                              // The answer may be reported just once for a request, even when
                              // redirects lie on the way: a second report would find the string
                              // filled.
                              EXPECT_TRUE(answer.empty());
                              answer = std::format("{}{} {}", status, partial ? " partial" : "", length);
                              return accept;
                          },
                          [&](std::span<const std::uint8_t> bytes) {
                              body.append(bytes.begin(), bytes.end());
                              // The bytes are kept before the limit is checked, so body can end up
                              // longer than most although the transfer is refused.
                              return body.size() <= most;
                          }},
                         cancel);
    }

    HttpServer server;
    std::atomic<bool> cancel = false;
    std::string answer, body;
    bool accept = true;
    // The largest value there is, so nothing is refused until a test lowers it.
    std::size_t most = ~0ull;
};

} // namespace

TEST_F(Http, OnlyThisComputerMayDoWithoutEncryption) {
    // Scheme and host are compared without regard to case. Plain http passes for the loopback
    // names alone, whatever port, query or fragment follows them.
    for (const char* url : {"https://a", "HTTPS://HOST/x", "http://localhost", "http://127.0.0.1:8080/x?y",
                            "http://[::1]:80/", "http://LOCALHOST#x"})
        EXPECT_TRUE(http::urlAllowed(url)) << url;
    for (const char* url :
         {"", "https://", "http://", "http://localhost.evil.com/", "http://localhost@evil.com/",
          "http://localhost:80@evil.com/", "http://[::1", "http://[::1]evil.com/", "http://192.168.1.1/",
          "file:///etc/passwd", "ftp://localhost/", "localhost", " https://a"})
        EXPECT_FALSE(http::urlAllowed(url)) << url;
    const http::Result refused = get({"http://example.com/"});
    EXPECT_EQ(refused.error, "refused: not an https:// URL");
    EXPECT_EQ(refused.status, 0);
}

TEST_F(Http, FetchesWholeFilesAndTheRest) {
    server.set("/a", {.body = "abcdef"});
    http::Result result = get({server.url("/a")});
    EXPECT_TRUE(result.ok) << result.error;
    EXPECT_EQ(answer, "200 6");
    EXPECT_EQ(body, "abcdef");
    EXPECT_THAT(server.requests()[0], testing::HasSubstr("User-Agent: Corvane/0.0.5\r\n"));
    EXPECT_THAT(server.requests()[0], testing::HasSubstr("Accept: */*\r\n"));
    EXPECT_THAT(server.requests()[0], testing::Not(testing::HasSubstr("Range")));

    // The second field is the offset to go on from: 4 into "abcdef" leaves "ef". The reported
    // length is that of the rest, 2, not of the whole file.
    result = get({server.url("/a"), 4});
    EXPECT_TRUE(result.ok && result.partial);
    EXPECT_EQ(answer, "206 partial 2");
    EXPECT_EQ(body, "ef");
    // A server without ranges sends the file from its start with status 200, although offset 4 was
    // asked for. That counts as success, so a caller must look at partial before appending to what
    // it has. A length of -1 means that none was announced.
    server.set("/a", {.body = "abcdef", .ranges = false, .length = false});
    EXPECT_TRUE(get({server.url("/a"), 4}).ok);
    EXPECT_EQ(answer, "200 -1");
    EXPECT_EQ(body, "abcdef");
    server.set("/a", {});
    EXPECT_TRUE(get({server.url("/a")}).ok);
    EXPECT_EQ(answer, "200 0");
}

TEST_F(Http, SaysWhatWentWrong) {
    http::Result result = get({server.url("/missing")});
    EXPECT_EQ(result.error, "HTTP 404");
    EXPECT_EQ(result.status, 404);
    // An error's page is not handed on: neither callback is called for a 404.
    EXPECT_EQ(answer + body, "");

    // The connection ends after 300 of 1000 bytes. By then status 200 and those bytes have been
    // passed on, so only ok tells that the file is incomplete.
    server.set("/a", {.body = std::string(1000, 'a'), .cutAfter = 300});
    result = get({server.url("/a")});
    EXPECT_FALSE(result.ok);
    EXPECT_EQ(result.status, 200);
    EXPECT_NE(result.error, "");
    EXPECT_EQ(body.size(), 300);

    server.set("/a", {.body = std::string(1000, 'a')});
    most = 10;
    EXPECT_EQ(get({server.url("/a")}).error, "write failed");
    // The refusal now comes from the first callback, before any of the body is delivered, and has
    // an error text of its own.
    accept = false;
    EXPECT_EQ(get({server.url("/a")}).error, "aborted");
    EXPECT_EQ(body, "");

    server.set("/a", {.body = "a", .length = false, .stalls = true});
    // most is still 10, which the single byte does not exceed, so the failure comes from the stall
    // and not from a callback.
    accept = true;
    result = get({server.url("/a"), 0, 20, 1});
    EXPECT_FALSE(result.ok);
    EXPECT_EQ(body, "a");
}

TEST_F(Http, FollowsRedirectsToEncryptedAddressesOnly) {
    // The server's plain http address may be asked directly but not reached by a redirect. The
    // single request shows that /b was never asked for.
    server.set("/a", {.body = "moved", .status = 302, .location = server.url("/b")});
    server.set("/b", {.body = "abc"});
    http::Result result = get({server.url("/a")});
    EXPECT_EQ(result.error, "refused a redirect to a non-https URL");
    EXPECT_EQ(result.status, 302);
    EXPECT_EQ(server.requests().size(), 1);

    server.set("/a", {.status = 301, .location = std::format("https://127.0.0.1:{}/b", server.port)});
    result = get({server.url("/a")});
    EXPECT_FALSE(result.ok); // it speaks no TLS
    // 0x16 is the first byte of a TLS handshake record, so the client did follow the redirect and
    // tried to encrypt.
    EXPECT_EQ(server.requests().back()[0], 0x16);
    EXPECT_EQ(answer + body, "");
}

TEST_F(Http, ASetFlagEndsASilentTransfer) {
    server.set("/a", {.body = "a", .length = false, .stalls = true});
    // The flag is set from a second thread because get blocks this one until the transfer ends.
    std::thread canceller([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
        cancel = true;
    });
    const auto start = std::chrono::steady_clock::now();
    const http::Result result = get({server.url("/a")});
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(30)); // a silent server has 60
    canceller.join();
    EXPECT_TRUE(result.cancelled);
    EXPECT_EQ(result.error, "cancelled");
}

TEST_F(Http, TextsHaveALimit) {
    std::string text;
    // An announced length can be refused at once, while without one the bytes must be counted as
    // they come. The limit itself is allowed: 101 bytes fail at 100 and pass at 101.
    for (const bool length : {true, false}) {
        server.set("/a", {.body = std::string(101, 'a'), .length = length});
        EXPECT_EQ(http::getText(server.url("/a"), text, 100, cancel).error, "response too large");
        EXPECT_TRUE(http::getText(server.url("/a"), text, 101, cancel).ok);
        EXPECT_EQ(text.size(), 101);
    }
}

TEST(CurlLibrary, SaysThatItIsMissing) {
    EXPECT_STREQ(http::CurlLibrary(std::array{"libnothing.so"}).error,
                 "libcurl not found (install libcurl4 / libcurl)");
    // The names are tried in order. The first cannot be loaded, the second can but lacks curl's
    // functions, which gives the other message.
    EXPECT_STREQ(http::CurlLibrary(std::array{"libnothing.so", "libz.so.1"}).error,
                 "libcurl is missing functions");
}
