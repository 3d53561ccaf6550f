// Every way in which a download ends: installed, or with the old pack still whole.
#include "platform/downloads/art_pack_downloader.h"

#include "formats/archives/sha256.h"
#include "platform/data/language.h"
#include "render/sprites/art_pack.h"
#include "render/text/translate.h"
#include "support/bytes.h"
#include "support/http_server.h"
#include "support/temp_dir.h"
#include "support/zip_writer.h"

#include <SDL3/SDL_log.h>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <chrono>
#include <format>
#include <random>

using namespace vyr;
using namespace vyr::platform;
using render::ArtPack;
using test::HttpServer;
using test::readText;
using test::writeText;
using test::zipOf;
using State = ArtPackDownloader::State;

namespace fs = std::filesystem;

namespace {

// Builds one entry of the manifest as JSON, with size and hash taken from the archive itself.
// Doubled braces are literal ones for std::format. The text in more goes in as it stands, needs no
// comma in front, and may hold whole entries in turn, as the extras do. Name and version are not
// escaped.
std::string item(const std::string& name, const std::string& zip, const std::string& more = "",
                 const std::string& version = "1.0") {
    return std::format(R"({{"name":"{}","version":"{}","size":{},"sha256":"{}","file":"{}.zip"{}}})", name,
                       version, zip.size(), formats::Sha256::hex(test::bytesOf(zip)), name,
                       more.empty() ? "" : "," + more);
}

// Members are destroyed in reverse order: the downloader goes before the server and the folder it
// works with. The user folder of ArtPack is shared by the process and is therefore reset in the
// destructor.
class Downloads : public testing::Test {
protected:
    Downloads() {
        ArtPack::setUserDir(packs());
        downloader.urlOverride = server.url("/manifest.json");
    }
    ~Downloads() override { ArtPack::setUserDir(""); }

    std::string packs() const { return dir / "artpacks"; }
    // Publishes a main pack of about 300 KB that holds this text.
    void publish(const std::string& text, const std::string& version = "1.0", const std::string& more = "") {
        // Random bytes keep the archive large even if it is compressed. The fixed seed makes them
        // the same in each call, so two published archives differ only by the text.
        std::string noise(300'000, ' ');
        std::minstd_rand random(7);
        for (char& c : noise) c = static_cast<char>(random());
        zip =
            zipOf({{"art/pack.ini", "name=Art"}, {"art/text", text}, {"art/noise", noise}, {"readme", "x"}});
        server.set("/art.zip", {.body = zip});
        server.set("/manifest.json", {.body = item("art", zip, more, version)});
    }
    State download(const ArtPackDownloader::Names& names = {""}) {
        downloader.download(names);
        return wait();
    }
    State wait() {
        while (downloader.busy()) std::this_thread::sleep_for(std::chrono::milliseconds(2));
        return downloader.status().state;
    }
    // Where the downloader keeps an unfinished archive. The name holds the first 16 digits of the
    // hash of zip, so it changes with publish() and has to be asked for after it.
    fs::path partial() const {
        return fs::path(packs()) / ".download" /
               ("art-" + formats::Sha256::hex(test::bytesOf(zip)).substr(0, 16) + ".zip.part");
    }
    // Hidden entries count too, so a result of art alone shows that neither .download nor an .old-
    // folder remains. Sorted because a directory is listed in no fixed order.
    std::vector<std::string> left() const { // in the folder of packs
        std::vector<std::string> names;
        for (const auto& entry : fs::directory_iterator(packs())) names.push_back(entry.path().filename());
        std::ranges::sort(names);
        return names;
    }
    // Of the requests for the archive; "" for the whole file.
    std::vector<std::string> ranges() const {
        std::vector<std::string> found;
        for (const std::string& request : server.requests()) {
            if (!request.contains("/art.zip")) continue;
            const std::size_t at = request.find("Range: ");
            // Skips the 7 characters of the header name and its space and stops at the end of the
            // line: "Range: bytes=100000-" gives "bytes=100000-".
            found.push_back(
                at == std::string::npos ? "" : request.substr(at + 7, request.find('\r', at) - at - 7));
        }
        return found;
    }

    test::TempDir dir;
    HttpServer server;
    ArtPackDownloader downloader;
    std::string zip;
};

} // namespace

TEST_F(Downloads, InstallAPackAndItsUpdate) {
    // The raw string leaves the \n for JSON to decode. It is then a line break, which has to
    // become a space in installed.ini; otherwise the licence would add a second version line
    // there.
    publish("first", "1.0", R"("licence":"free\nversion=9","title":"Art")");
    ASSERT_EQ(download(), State::Done) << downloader.status().message;
    EXPECT_THAT(left(), testing::ElementsAre("art"));
    EXPECT_EQ(readText(packs() + "/art/text"), "first");
    EXPECT_EQ(readText(packs() + "/art/installed.ini"),
              std::format("; written by the Corvane art pack download (platform/artpack_download)\nname=art\n"
                          "version=1.0\nsha256={}\nlicence=free version=9\n",
                          formats::Sha256::hex(test::bytesOf(zip))));
    EXPECT_THAT(readText(packs() + "/art/artpack-manifest.json"), testing::HasSubstr("\"art\""));
    std::string name;
    // The first call takes the name, and a second one finds nothing until something new is
    // installed.
    EXPECT_TRUE(downloader.takeInstalled(name));
    EXPECT_EQ(name, "art");
    EXPECT_FALSE(downloader.takeInstalled(name));
    const auto known = [&] { return ArtPackDownloader::installed(downloader.status().manifest); };
    EXPECT_EQ(known().version, "1.0");
    EXPECT_FALSE(ArtPackDownloader::isUpdate(downloader.status().manifest, known()));

    publish("second", "1.0"); // the same version with another archive
    downloader.check();
    EXPECT_EQ(wait(), State::Ready);
    EXPECT_TRUE(ArtPackDownloader::isUpdate(downloader.status().manifest, known()));
    const std::int32_t generation = ArtPack::generation();
    EXPECT_EQ(download({"art"}), State::Done);
    EXPECT_EQ(readText(packs() + "/art/text"), "second");
    EXPECT_GT(ArtPack::generation(), generation);
    EXPECT_THAT(left(), testing::ElementsAre("art"));
}

TEST_F(Downloads, GoOnWhereTheConnectionBroke) {
    publish("text");
    // Of about 300,000 bytes, the first answer breaks off at 100,000 and the second at 200,000;
    // the third has no cut left and brings the rest.
    server.set("/art.zip", {.body = zip, .cutAfter = 100'000, .cuts = 2});
    EXPECT_EQ(download(), State::Done) << downloader.status().message;
    EXPECT_THAT(ranges(), testing::ElementsAre("", "bytes=100000-", "bytes=200000-"));
}

TEST_F(Downloads, StartAgainWhenTheServerSendsTheWholeFile) {
    publish("text");
    writeText(partial(), zip.substr(0, 150'000));
    // The server ignores the range and begins at byte 0. Adding its answer to the 150,000 bytes on
    // disk would spoil the archive, so the file has to be started anew, within the same request.
    server.set("/art.zip", {.body = zip, .ranges = false});
    EXPECT_EQ(download(), State::Done) << downloader.status().message;
    EXPECT_THAT(ranges(), testing::ElementsAre("bytes=150000-"));
}

TEST_F(Downloads, KeepWhatHasArrivedWhenNothingMoreComes) {
    publish("text");
    writeText(partial(), zip.substr(0, 150'000));
    server.set("/art.zip", {.status = 503, .ranges = false});
    EXPECT_EQ(download(), State::Failed);
    EXPECT_EQ(downloader.status().message, "HTTP 503");
    EXPECT_EQ(ranges().size(), 2);
    EXPECT_EQ(readText(partial()), zip.substr(0, 150'000));
    // A page in place of the archive, as a network with a login sends. It must not overwrite the
    // part that has arrived.
    for (const bool length : {true, false}) {
        server.set("/art.zip", {.body = "<html>Log in</html>", .ranges = false, .length = length});
        EXPECT_EQ(download(), State::Failed);
        EXPECT_EQ(readText(partial()), zip.substr(0, 150'000));
    }
}

TEST_F(Downloads, ASecondAttemptFindsThePackThatWasPublishedMeanwhile) {
    // The downloader holds the list from before the second publish(), so the first attempt fails
    // against the new archive and the second fetches the list again. The text "first" is as long
    // as "other", so the size gives no hint of the change, while "a longer one" has another
    // length.
    for (const char* newer : {"first", "a longer one"}) {
        publish("other");
        downloader.check();
        ASSERT_EQ(wait(), State::Ready);
        publish(newer, "2.0");
        EXPECT_EQ(download(), State::Failed);
        EXPECT_EQ(download(), State::Done) << downloader.status().message;
        EXPECT_EQ(readText(packs() + "/art/text"), newer);
    }
}

TEST_F(Downloads, TakeNothingButWhatWasPromised) {
    publish("text");
    for (const bool length : {true, false}) {
        server.set("/art.zip", {.body = zip + "more", .length = length});
        EXPECT_EQ(download(), State::Failed);
        // The part file may be gone, or at most as long as promised. It is removed so that the
        // second round starts from nothing.
        EXPECT_LE(fs::exists(partial()) ? fs::file_size(partial()) : 0, zip.size());
        fs::remove(partial());
    }
    std::string changed = zip;
    // One flipped bit leaves the size as promised, so the checksum alone can notice it.
    changed[zip.size() / 2] ^= 1;
    server.set("/art.zip", {.body = changed});
    EXPECT_EQ(download(), State::Failed);
    EXPECT_EQ(downloader.status().message, "checksum mismatch - the download was damaged, please retry");
    // A complete but wrong file must go, or the next attempt would build on it.
    EXPECT_FALSE(fs::exists(partial()));
    server.set("/art.zip", {.body = zip});
    EXPECT_EQ(download(), State::Done);
}

TEST_F(Downloads, LeaveTheOldPackWhenTheNewOneIsBad) {
    publish("old");
    ASSERT_EQ(download(), State::Done);
    // These archives match their entry in the manifest, so the refusal has to come from unpacking
    // or from the search for art/pack.ini. The last one has two folders with a pack.ini, and
    // neither is named art.
    const std::pair<std::vector<test::ZipFile>, const char*> bad[]{
        {{{"art/pack.ini", "x", false, 0, 0, 1}}, "unpacking failed: art/pack.ini: CRC mismatch"},
        {{{"art/pack.ini", "x"}, {"../up", "x"}}, "unpacking failed: unsafe path in the archive: ../up"},
        {{{"art/text", "x"}}, "the zip has no art/pack.ini"},
        {{{"pack.ini", "x"}}, "the zip has no art/pack.ini"},
        {{{"a/pack.ini", "x"}, {"b/pack.ini", "x"}}, "the zip has no art/pack.ini"},
    };
    for (const auto& [files, message] : bad) {
        zip = zipOf(files);
        server.set("/art.zip", {.body = zip});
        server.set("/manifest.json", {.body = item("art", zip, "", "2.0")});
        // Without a fresh check() the download would go by the manifest of the round before.
        downloader.check();
        wait();
        EXPECT_EQ(download(), State::Failed);
        EXPECT_EQ(downloader.status().message, message);
        EXPECT_EQ(readText(packs() + "/art/text"), "old");
    }
    EXPECT_EQ(ArtPackDownloader::installed("art").version, "1.0");
}

TEST_F(Downloads, AnUpdateCutShortLeavesTheOldPackInUse) {
    // As if the program had ended between moving the old pack aside and putting the new one in
    // place: art has nothing but its .old- copy, which comes back. The pack named other is there
    // already, so its old copy must not replace it.
    writeText(packs() + "/.old-art/pack.ini", "name=old");
    writeText(packs() + "/.old-other/pack.ini", "name=old");
    writeText(packs() + "/other/pack.ini", "name=new");
    ArtPackDownloader::restoreReplacedPacks();
    EXPECT_THAT(ArtPack::available(), testing::IsSupersetOf({"art", "other"}));
    EXPECT_EQ(ArtPack::open("art")->title, "old");
    EXPECT_EQ(ArtPack::open("other")->title, "new");
}

TEST_F(Downloads, OfTwoProgramsAtOnceLeaveOneWholePack) {
    ArtPackDownloader other;
    other.urlOverride = downloader.urlOverride;
    for (const char* version : {"1.0", "2.0", "3.0", "4.0"}) {
        publish(version, version);
        for (ArtPackDownloader* each : {&downloader, &other}) each->check();
        while (downloader.busy() || other.busy()) std::this_thread::sleep_for(std::chrono::milliseconds(2));
        // Runs in the background. The next line waits for the fixture's own downloader alone,
        // hence the second loop below.
        other.download();
        EXPECT_EQ(download(), State::Done) << downloader.status().message;
        while (other.busy()) std::this_thread::sleep_for(std::chrono::milliseconds(2));
        EXPECT_EQ(other.status().state, State::Done) << other.status().message;
        EXPECT_THAT(left(), testing::ElementsAre("art"));
        EXPECT_EQ(readText(packs() + "/art/text"), version);
    }
}

TEST_F(Downloads, BringExtrasInOrderAndOnlyWhatIsMissing) {
    const std::string models = zipOf({{"artpacks/models/models/a.glb", "x"}});
    const std::string voices = zipOf({{"voices/readme", "x"}});
    server.set("/models.zip", {.body = models});
    publish("text", "1.0",
            R"("extras":[)" + item("models", models, R"("for3d":true)") + "," +
                item("voices", voices, R"("min_engine":"99.0")") + "]");
    // The name @3d brings the main pack and the extra marked for3d; voices has no such mark and
    // stays out.
    EXPECT_EQ(download({"@3d"}), State::Done) << downloader.status().message;
    EXPECT_THAT(downloader.status().installedNames, testing::ElementsAre("art", "models"));
    EXPECT_TRUE(ArtPackDownloader::installed("models").hasModels);
    // Clears the record of requests. With everything present, the second order must not even ask
    // for the manifest.
    server.forget();
    EXPECT_EQ(download({"@3d"}), State::Done);
    EXPECT_TRUE(server.requests().empty());

    std::string name;
    downloader.takeInstalled(name);
    // models stands before voices in the manifest, and that order counts, not the one of the
    // request: voices is item 2.
    EXPECT_EQ(download({"voices", "models"}), State::Failed); // the second of the two
    EXPECT_EQ(downloader.status().message, "this art pack needs Corvane 99.0 or newer");
    EXPECT_EQ(downloader.status().itemIndex, 2);
    EXPECT_FALSE(downloader.takeInstalled(name));
    EXPECT_EQ(download({"", "voices"}), State::Failed);
    EXPECT_TRUE(downloader.takeInstalled(name)) << "what has arrived is used";
    EXPECT_EQ(download({"unknown"}), State::Failed);
    const formats::ArtPackManifest manifest = downloader.status().manifest;
    EXPECT_EQ(ArtPackDownloader::sizeOf(manifest, {"", "models", "unknown"}), zip.size() + models.size());
}

// A set that the player unpacks by hand while another arrives is the only copy.
TEST_F(Downloads, LeaveVoicesThatDidNotComeFromThem) {
    // Has to be set before defaultAiVoicesDir() is asked, so that the voices folder lies in this
    // test's own directory.
    setenv("VYR_PREF_DIR", (dir / "user").c_str(), 1);
    const std::string voices = zipOf({{"voices/GAMESFX/a.aud", "x"}});
    server.set("/voices.zip", {.body = voices});
    publish("text", "1.0", R"("extras":[)" + item("voices", voices, R"("install":"ai-voices")") + "]");
    // SDL takes a plain function pointer, so the lambda cannot capture and reaches the path
    // through a static. The value is assigned separately, since a static initialiser runs once and
    // the folder changes when the test is repeated.
    static std::string own;
    own = defaultAiVoicesDir() + "/GAMESFX/own.aud";
    const auto player = [](void*, int, SDL_LogPriority, const char* line) {
        // The log line marks the moment when the download is under way, so the file appears after
        // any look at the folder taken before the start.
        if (std::string_view(line).starts_with("Art pack: downloading")) writeText(own, "by hand");
    };
    SDL_SetLogOutputFunction(player, nullptr);
    EXPECT_EQ(download({"voices"}), State::Failed);
    SDL_SetLogOutputFunction(SDL_GetDefaultLogOutputFunction(), nullptr);
    EXPECT_EQ(readText(own), "by hand");
    unsetenv("VYR_PREF_DIR");
}

TEST_F(Downloads, SayWhyTheListCannotBeHad) {
    downloader.check();
    EXPECT_EQ(wait(), State::CheckFailed);
    EXPECT_EQ(downloader.status().message, "no art pack published yet (HTTP 404)");
    server.set("/manifest.json", {.body = "[]"});
    EXPECT_EQ(download(), State::CheckFailed);
    EXPECT_EQ(downloader.status().message, "bad manifest: the manifest is not a JSON object");
    downloader.urlOverride = "http://example.com/manifest.json";
    downloader.autoCheck(true);
    EXPECT_EQ(wait(), State::CheckFailed);
    EXPECT_EQ(downloader.status().message, "refused: not an https:// URL");
    downloader.urlOverride.clear();
    downloader.check();
    EXPECT_EQ(wait(), State::CheckFailed);
    EXPECT_THAT(downloader.status().message, testing::StartsWith("no address is set"));
}

TEST_F(Downloads, EndAtOnceWhenCancelled) {
    publish("text");
    server.set("/art.zip", {.body = zip, .cutAfter = 100'000, .stalls = true});
    // Not the helper, which would wait for an end the stalled server does not bring. The loop
    // below makes sure that cancel() comes in the middle of the transfer.
    downloader.download();
    while (downloader.status().done < 100'000) std::this_thread::sleep_for(std::chrono::milliseconds(2));
    const auto start = std::chrono::steady_clock::now();
    downloader.cancel();
    EXPECT_EQ(wait(), State::Cancelled);
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(30)); // a silent server has 60
    EXPECT_EQ(fs::file_size(partial()), 100'000);
    server.set("/art.zip", {.body = zip});
    EXPECT_EQ(download(), State::Done);
    EXPECT_THAT(ranges(), testing::ElementsAre("", "bytes=100000-"));
}

TEST_F(Downloads, TakeOrdersAtAnyTime) {
    publish("text");
    std::minstd_rand random(3);
    for (int i = 0; i < 200; ++i) {
        switch (random() % 4) {
        case 0: downloader.check(); break;
        case 1: downloader.download(); break;
        case 2: downloader.cancel(); break;
        default: std::this_thread::sleep_for(std::chrono::milliseconds(random() % 5));
        }
        downloader.status();
    }
    // Any end will do here. What counts is that the next order works from whatever state this
    // left.
    wait();
    EXPECT_EQ(download(), State::Done) << downloader.status().message;
    EXPECT_EQ(readText(packs() + "/art/text"), "text");
}

TEST_F(Downloads, TellTheCommandLine) {
    publish("text");
    std::vector<std::string> lines;
    const TextSink print = [&](const std::string& line) { lines.push_back(line); };
    // With false it only reports, with true it installs; the result is 0 for success and 1 for
    // failure.
    EXPECT_EQ(downloader.runBlocking(false, print), 0);
    EXPECT_THAT(lines.back(), testing::EndsWith("; installed: no"));
    EXPECT_EQ(downloader.runBlocking(true, print), 0);
    EXPECT_EQ(lines.back(), "Installed 1 pack(s) (art 1.0) in " + packs());
    server.set("/art.zip", {.status = 404});
    publish("new");
    // publish() has just put the archive back, so the 404 has to be set after it.
    server.set("/art.zip", {.status = 404});
    EXPECT_EQ(downloader.runBlocking(true, print), 1);
    EXPECT_EQ(lines.back(), "Install failed: HTTP 404");

    server.set("/abc", {.body = "abc"});
    EXPECT_EQ(httpGetToFile(server.url("/abc"), dir / "abc", print), 0);
    EXPECT_THAT(lines.back(), testing::AllOf(testing::StartsWith("result: ok, HTTP 200, 3 bytes in "),
                                             testing::EndsWith(" s, sha256 " +
                                                               formats::Sha256::hex(test::bytesOf("abc")))));
    EXPECT_EQ(readText(dir / "abc"), "abc");
    EXPECT_EQ(httpGetToFile(server.url("/missing"), dir / "abc", print), 1);
    EXPECT_THAT(lines.back(), testing::StartsWith("result: FAILED HTTP 404, HTTP 404, 0 bytes"));
    EXPECT_EQ(httpGetToFile(server.url("/abc"), "", print), 1);
    EXPECT_EQ(lines.back(), "cannot write ");
    // /dev/full can be opened but refuses writes, so this reaches the write error, while the empty
    // path above already fails at opening.
    EXPECT_EQ(httpGetToFile(server.url("/abc"), "/dev/full", print), 1); // a disk without room
    EXPECT_THAT(lines.back(), testing::StartsWith("result: FAILED write failed"));
}

TEST(FormatBytes, RoundsToWhatFits) {
    // Units go in steps of 1000, and the unit is picked before rounding: 999,999 is still below a
    // million, so it reads 1000 KB and not 1 MB.
    const std::pair<std::uint64_t, const char*> cases[]{
        {0, "0 KB"}, {999, "1 KB"}, {999'999, "1000 KB"}, {1'000'000, "1 MB"}, {1'500'000'000, "1.5 GB"}};
    for (const auto& [bytes, text] : cases) EXPECT_EQ(formatBytes(bytes), text);
    render::setUiLanguage("fr");
    EXPECT_EQ(shownBytes(12'000'000), "12 Mo");
    render::setUiLanguage("en");
}
