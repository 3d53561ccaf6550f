// What every test here finds around it: a user folder of its own, so that nobody's real one is touched, and
// one built-in campaign, since the program looks for those once per run.
#include "support/tiny_game.h"

#include <cstdlib>

namespace vyr::test {
namespace {

struct Surroundings {
    TempDir dir;

    Surroundings() {
        const auto add = [&](const char* path, const std::string& text) { writeText(dir / path, text); };
        add("campaigns/sample/campaign.ini", "[Campaign]\nAllMissionsOpen=YES\n");
        add("campaigns/sample/alpha.ini", "[Basic]\nName=Sample - Mission 1\nSideId=2\nBaseMap=2PLAY1\n");
        add("campaigns/sample/alpha.fr.ini", "[Basic]\nName=Exemple - Mission 1\n");
        add("campaigns/sample/alpha.MIS", misBytes("BLOXBASE", "TILEATR1") + std::string("\x05\x01\0\0", 4));
        add("campaigns/sample/Beta.ini", "[Basic]\nBaseMap=none\n");
        add("campaigns/sample/Beta.MIS", "x");
        add("campaigns/.git/x.ini", "");
        setenv("VYR_CAMPAIGNS_DIR", (dir / "campaigns").c_str(), 1);
        setenv("VYR_PREF_DIR", (dir / "user").c_str(), 1);
    }
} gSurroundings;

} // namespace
} // namespace vyr::test
