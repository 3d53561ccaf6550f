// Thousands of loose missions, as keen players have them: read and put into campaigns.
#include "formats/text/community.h"
#include "formats/text/folders.h"
#include "support/temp_dir.h"

#include <benchmark/benchmark.h>

#include <format>

namespace vyr::formats {

// The argument is the number of mission files, written before the timed loop so that their
// creation is not measured.
static void looseMissions(benchmark::State& state) {
    const test::TempDir dir;
    const std::string data = (dir / "data").string(), missions = data + "/Missions";
    // Ten files share a campaign: file 1234 becomes Campaign 123, Mission 4, so 2000 files make
    // 200 campaigns.
    for (int i = 0; i < state.range(0); i++)
        test::writeText(std::format("{}/Mission{}.ini", missions, i),
                        std::format("[Basic]\nName=Campaign {} - Velantis Mission {}\nAuthor=Ann\nSideId=1\n"
                                    "Briefing=Hold the ridge._Then march north.\n[Text]\n1=Reinforcements\n",
                                    i / 10, i % 10));
    // Every pass lists the folder, reads all files and groups them afresh, with an empty list to
    // start from.
    for (auto _ : state) {
        std::vector<CommunityMissionRef> found;
        for (const auto& [key, name] : indexFolder(missions)) {
            const MissionIni ini = loadMissionIni(missions + "/" + name);
            found.push_back({key, ini.name, ini.author, ini.sideId, ini.campaignFolder, ""});
        }
        // Keeps the compiler from dropping a result that nobody reads.
        benchmark::DoNotOptimize(buildCommunityCampaigns(found, data));
    }
}
BENCHMARK(looseMissions)->Arg(2000)->Unit(benchmark::kMillisecond);

} // namespace vyr::formats
