#include "sampledata/sample_game.h"

#include "sampledata/sprite_archive.h"
#include "sampledata/writers/bytes_writer.h"

namespace sampledata {

void writeSampleGame(const std::filesystem::path& root) {
    const std::filesystem::path data = root / "data";
    writeFile(data / "DATA.R16", spriteArchive());
}

} // namespace sampledata
