#include "sampledata/sample_game.h"

namespace sampledata {

void writeSampleGame(const std::filesystem::path& root) {
    std::filesystem::create_directories(root / "data");
}

} // namespace sampledata
