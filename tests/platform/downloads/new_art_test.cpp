// The whole way of an art pack: offered by a server, installed from the menu, seen on the battlefield.
#include "formats/archives/sha256.h"
#include "platform/data/game_data.h"
#include "platform/downloads/art_pack_downloader.h"
#include "platform/downloads/update_checker.h"
#include "platform/menu/menu_pages.h"
#include "platform/session/session.h"
#include "render/sprites/art_pack.h"
#include "support/art_pack_maker.h"
#include "support/bytes.h"
#include "support/http_server.h"

#include <gtest/gtest.h>

#include <format>
#include <thread>

using namespace vyr;
using namespace vyr::platform;
using render::ArtPack;

namespace {

// Joins the menu, a local server and an empty folder for installed packs. The downloader, the
// update checker and the art pack's folder are shared by the whole process, so each test points
// them to its own server and folder before the first frame.
class NewArt : public test::MenuPages {
protected:
    NewArt() {
        ArtPack::setUserDir(dir.path());
        ArtPack::invalidate();
        ArtPackDownloader::instance().urlOverride = server.url("/manifest.json");
        AppUpdateChecker::instance().urlOverride = server.url("/latest");
        // Drawn by software: nothing costly
        settings.effects = settings.shroudLook = 0;
        settings.dustHaze = settings.sandDrift = false;
    }
    // Members are destroyed after this body, so the art pack is turned away from the folder while
    // dir still exists.
    ~NewArt() override {
        ArtPack::setUserDir("");
        ArtPack::invalidate();
    }

    // Draws a frame on each turn, because find sees only what the last frame drew and the
    // download's progress shows up there. Gives up after 10,000 waits of 10 ms, at least 100
    // seconds.
    bool await(std::string_view text) {
        for (int i = 0; i < 10'000; ++i) {
            frame();
            if (find(text)) return true;
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
        return false;
    }
    // Size and SHA-256 are taken from the very bytes that are served, so the manifest fits the
    // pack. The doubled braces are std::format's way to write single ones.
    void publish(const std::string& zip) {
        server.set("/pack.zip", {.body = zip});
        server.set(
            "/manifest.json",
            {.body = std::format(
                 R"({{"name":"corvane-redesign","title":"Exchanged colours","version":"1.0","size":{},)"
                 R"("sha256":"{}","file":"pack.zip","licence":"cc0-1.0"}})",
                 zip.size(), formats::Sha256::hex(test::bytesOf(zip)))});
    }
    static GameStart mission() {
        GameStart start;
        start.map = "V1V1.MAP";
        return start;
    }
    // A picture of the player's base.
    SDL_Surface* battlefield(const char* name) {
        SessionConfig config;
        config.interactive = true;
        // Each picture gets a new session with freshly loaded game data, so it is drawn with the
        // art selected at that time.
        Session session(screen.renderer,
                        std::make_unique<GameData>(loadGameData(CORVANE_SAMPLE_DIR "/data", mission())),
                        settings, nullptr, nullptr, config);
        // With a fixed step, two rounds cover the same game time in each picture, however fast the
        // machine is. Otherwise movement could count as a difference in art.
        session.fixedFrameSeconds = 1.0 / 30;
        for (int i = 0; i < 2; ++i) {
            session.update();
            ui.beginFrame();
            session.render(ui);
            ui.endFrame();
        }
        screen.save(name);
        // The caller owns the surface and must destroy it.
        return screen.read();
    }

    test::TempDir dir;
    test::HttpServer server;
};

// The size of a is used for both, so b must be at least as large.
int differingPixels(SDL_Surface* a, SDL_Surface* b) {
    int count = 0;
    for (int y = 0; y < a->h; ++y)
        for (int x = 0; x < a->w; ++x) {
            const auto at = [&](SDL_Surface* s) {
                // Rows are found through each surface's own pitch in bytes, as they may be padded,
                // and only then is x counted in colours.
                return reinterpret_cast<const render::Colour*>(static_cast<const char*>(s->pixels) +
                                                               y * s->pitch)[x];
            };
            count += at(a) != at(b);
        }
    return count;
}

} // namespace

TEST_F(NewArt, IsInstalledFromTheMenuAndSeenInTheGame) {
    std::vector<int> buildings;
    const GameData data = loadGameData(CORVANE_SAMPLE_DIR "/data", mission());
    // Two neighbouring frames are replaced for each building: a first frame of 10 would give 10
    // and 11.
    for (const int first : data.templates.buildingArtFrames)
        buildings.insert(buildings.end(), {first, first + 1});
    publish(test::artPackOf(data.sprites, buildings, "corvane-redesign"));
    // Taken before anything is installed, to compare with the same scene afterwards.
    SDL_Surface* before = battlefield("art_before");

    click("Options");
    ASSERT_TRUE(await("Art pack: not installed  >")); // the check has ended or not
    click("Art pack: not installed  >");
    ASSERT_TRUE(await("Exchanged colours"));
    frame();
    screen.save("art_pack_offered");
    // The pack's size depends on the sample sprites, so the button's label is built from the
    // manifest that was received.
    const std::string size = formatBytes(ArtPackDownloader::instance().status().manifest.size);
    click("Download (" + size + ")");
    ASSERT_TRUE(await("Installed. The redesigned art is selected (Options > Graphics)."));
    EXPECT_TRUE(find("v1.0"));
    screen.save("art_pack_installed");
    // Installing also selects the pack, without a visit to the graphics page, and marks the menu's
    // settings as changed.
    EXPECT_EQ(settings.artPack, "corvane-redesign");
    EXPECT_TRUE(menu.dirty);
    click("Back");
    EXPECT_EQ(menu.page, MenuPage::Options);

    SDL_Surface* after = battlefield("art_after");
    // Asks for a clear change, since a few differing pixels would not prove that the buildings
    // were redrawn.
    EXPECT_GT(differingPixels(before, after), 3000);
    SDL_DestroySurface(before);
    SDL_DestroySurface(after);
}

TEST_F(NewArt, ReleasesAreShown) {
    server.set("/latest", {.body = R"({"tag_name":"v9.1","html_url":"https://host/page",
                                      "published_at":"2030-01-02T03:04:05Z"})"});
    menu.openByName("updates-live");
    // Started directly, so the test does not depend on the rules for automatic checks.
    AppUpdateChecker::instance().check();
    ASSERT_TRUE(await("Corvane v9.1 is available."));
    // Only the day is shown: 2030-01-02T03:04:05Z becomes 2030-01-02.
    EXPECT_TRUE(find("v9.1, 2030-01-02"));
    EXPECT_TRUE(find("Release notes"));
    key(SDL_SCANCODE_ESCAPE);
    frame();
    EXPECT_TRUE(find("Updates: Corvane v9.1 available  >"));
}

TEST_F(NewArt, EveryMadeUpStateHasItsWords) {
    const std::pair<const char*, const char*> cases[]{
        {"artpack", "Get all for 3D (1.1 GB)"},
        {"artpack-update", "Update (612 MB)"},
        {"artpack-downloading", "Downloading: 276 MB of 612 MB  (6.4 MB/s)"},
        {"artpack-checking", "Checking for the latest version..."},
        {"artpack-offline", "Could not check for the latest version: The Internet connection appears to be "
                            "offline."},
        {"artpack-done", "v0.0.1"},
        {"artpack-prompt", "Corvane 3D art pack, 1.1 GB"},
        {"updates-uptodate", "Up to date."},
        {"updates-disabled", "Latest"},
        {"updates-failed", "Open download page"}};
    // All states are opened in the same menu one after another, so each must replace what the one
    // before had set up.
    for (const auto& [name, text] : cases) {
        EXPECT_TRUE(menu.openByName(name)) << name;
        frame();
        EXPECT_TRUE(find(text)) << name;
    }
    // A known beginning is not enough: an unknown state must be reported as false.
    EXPECT_FALSE(menu.openByName("artpack-other"));
    EXPECT_FALSE(menu.openByName("updates-other"));
}
