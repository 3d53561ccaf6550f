/*
 * Checks how a written list of regions becomes servers, how a room code or invite link picks one
 * of them, and how a directory measures them and gathers their games. Written lists go through
 * parseRegionList in each test, so the later tests lean on the parsing that the first one pins
 * down. The last test drives the directory and four test servers with a clock of its own: time
 * moves in its run lambda, which polls both sides.
 */
#include "net/online_regions.h"
#include "net/region_directory.h"

#include "support/rendezvous_server.h"

#include <gtest/gtest.h>

using namespace vyr::net;
using vyr::test::RendezvousServer;

TEST(OnlineRegions, TheSettingNamesThem) {
    // The round trip shows what parsing keeps: blanks go, codes become capitals, and entries
    // without a server vanish. The first '=' splits, so "A=b=c" stays whole. The code "e-u" is
    // dropped but its server stays; a dash is what ends the region in EU-ABCDEF.
    for (const auto& [text, written] : {std::pair{" eu = host:1 , other,us=,,", "EU=host:1,other"},
                                        {"e-u=host", "host"},
                                        {"A=b=c", "A=b=c"}})
        EXPECT_EQ(formatRegionList(parseRegionList(text)), written) << text;
    for (const char* none : {"", "  ", ",,", "EU="})
        EXPECT_EQ(formatRegionList(parseRegionList(none)), formatRegionList(defaultRegions()));
    const auto regions = parseRegionList("eu=host,bare");
    EXPECT_EQ(regionLabel(regions[0]), "Europe");
    EXPECT_EQ(regionLabel(regions[1]), "bare");
}

TEST(OnlineRegions, ACodeOrALinkLeadsToAServer) {
    struct Case {
        const char *text, *regions, *preferred, *server, *region, *error;
    };
    // A region in the code beats the preferred one, and an unknown preferred one falls back to the
    // first entry. A server in the link serves even a region that the list lacks. A lone entry
    // without a code takes EU-ABCDEF, but beside another entry it does not take XX.
    for (const auto& [text, list, preferred, server, region, error] : {
             Case{"EU-ABCDEF", "US=a,EU=b", "US", "b", "EU", ""},
             Case{"ABCDEF", "US=a,EU=b", "EU", "b", "EU", ""},
             Case{"ABCDEF", "US=a,EU=b", "XX", "a", "US", ""},
             Case{"corvane://join/XX-ABCDEF?server=c", "US=a", "", "c", "XX", ""},
             Case{"EU-ABCDEF", "a", "", "a", "EU", ""},
             Case{"XX-ABCDEF", "US=a,b", "", "", "",
                  "Unknown region \"XX\" in the room code (this game knows: US, b)"},
             Case{"what?", "US=a", "", "", "", "Not a room code or invite link: \"what?\" (e.g. EU-K7QZ3M)"},
         }) {
        std::string toServer, code, inRegion, why;
        EXPECT_EQ(resolveRoom(text, parseRegionList(list), preferred, toServer, code, inRegion, why),
                  !*error);
        EXPECT_EQ(why, error);
        if (*error) continue;
        EXPECT_EQ(toServer, server) << text;
        EXPECT_EQ(inRegion, region) << text;
        EXPECT_EQ(code, "ABCDEF");
    }
    std::string server, code, region, error;
    EXPECT_FALSE(resolveRoom("ABCDEF", {}, "", server, code, region, error));
    EXPECT_EQ(error, "No online server is set");
    const auto regions = parseRegionList("EU=b");
    // The link names the server only if the list would not lead there: EU is b, so c has to be
    // written out.
    EXPECT_EQ(inviteLinkFor("EU", "ABCDEF", "b", regions), "corvane://join/EU-ABCDEF");
    EXPECT_EQ(inviteLinkFor("EU", "ABCDEF", "c", regions), "corvane://join/EU-ABCDEF?server=c");
}

TEST(RegionDirectoryTest, RegionsAreMeasuredAndTheirGamesListed) {
    RendezvousServer near, far, silent, full;
    near.region = "NE";
    full.full = true;
    silent.answering = false;
    for (unsigned i = 0; i < 450; ++i)
        near.rooms[i] = {.code = corvane::makeRoomCode(i), .details = {}, .members = {}};
    far.rooms[0] = {.code = "ZZZZZZ", .details = {}, .members = {}};
    far.rooms[1].details.flags = 0; // private

    RegionDirectory directory;
    u64 now = 50'000;
    EXPECT_FALSE(directory.settled());
    ASSERT_TRUE(directory.start(parseRegionList("FA=" + far.address() + "," + near.address() + ",SI=" +
                                                silent.address() + ",FU=" + full.address() + ",XX=host:0"),
                                kProtocol, now));
    // The lookups take real time while the clock below is made up, so they must end before it
    // starts.
    for (const RegionDirectory::Region& region : directory.regions) region.lookUp.wait();
    const auto run = [&](u64 ms) {
        // Far answers in one step of five, near in each, so near measures as the closer one and
        // best() is 1.
        for (const u64 end = now + ms; now < end; now += 10) {
            near.poll(), full.poll(), silent.poll();
            if (now % 50 == 30) far.poll();
            directory.poll(now);
        }
    };
    run(1500);
    EXPECT_FALSE(directory.settled());
    run(300);
    EXPECT_TRUE(directory.settled());
    EXPECT_TRUE(directory.anyOnline());
    EXPECT_EQ(directory.regions[1].region.code, "NE");
    EXPECT_EQ(directory.best(), 1);
    EXPECT_EQ(directory.find("FU"), 3);
    EXPECT_EQ(directory.regions[2].state, RegionDirectory::Offline);
    EXPECT_EQ(directory.regions[3].state, RegionDirectory::Full);
    EXPECT_EQ(directory.regions[4].state, RegionDirectory::Offline);
    EXPECT_EQ(directory.regions[1].rooms, 450);
    const auto games = directory.games();
    // Near has 450 rooms but lists 400, and far adds its one public room. Near's come first
    // although the setting names far before it.
    ASSERT_EQ(games.size(), 401u);
    EXPECT_EQ(games[20].room.code, corvane::makeRoomCode(20));
    EXPECT_EQ(games[400].room.code, "ZZZZZZ");

    near.answering = false; // the list stays until the region is given up
    silent.answering = true;
    for (int i = 0; i < 2; ++i) directory.refresh(now), run(1600);
    EXPECT_EQ(directory.regions[1].state, RegionDirectory::Offline);
    EXPECT_EQ(directory.regions[2].state, RegionDirectory::Online);
    EXPECT_EQ(directory.games().size(), 1u);
}
