// Makes a small art pack from the game's own pictures: twice their size, with red and green exchanged.
#pragma once

#include "formats/data/r16_file.h"
#include "render/colour.h"
#include "render/sprites/pictures.h"
#include "support/png.h"
#include "support/temp_dir.h"
#include "support/zip_writer.h"

#include <string>
#include <vector>

namespace vyr::test {

// The archive's bytes; the pack lies in its folder `name`.
inline std::string artPackOf(const formats::R16File& file, const std::vector<int>& frames,
                             const std::string& name) {
    // One scratch picture serves all frames: each is written over the last and read back into
    // memory, so nothing depends on the directory once the function returns.
    const TempDir dir;
    std::vector<ZipFile> files{{name + "/pack.ini", "name=Exchanged\nkind=redesign\nscale=2\n", true}};
    for (const int number : frames) {
        // Numbers outside the file are passed over, as are frames of type 0 or without area, so
        // they leave no entry in the archive.
        if (number < 0 || number >= std::ssize(file.frames)) continue;
        const formats::R16Frame& frame = file.frames[static_cast<std::size_t>(number)];
        if (frame.type == 0 || frame.width == 0 || frame.height == 0) continue;
        std::vector<render::Colour> pixels = formats::decodeFrame(file, frame, true);
        for (std::size_t i = 0; i < pixels.size(); ++i) {
            const render::Colour c = pixels[i];
            // Index 1 of an 8-bit frame counts as shadow and becomes 0, a pixel without alpha. The
            // depth is tested first, so the index is looked at for 8-bit frames alone.
            const bool shadow = frame.bits == 8 && frame.pixels[i] == 1;
            pixels[i] = shadow ? 0
                               : render::rgba(render::greenOf(c), render::redOf(c), render::blueOf(c),
                                              render::alphaOf(c));
        }
        // Must agree with "scale=2" in pack.ini: a frame of 10 by 6 becomes a picture of 20 by 12.
        writePng(dir / "picture.png", 2 * frame.width, 2 * frame.height,
                 render::scale2x(pixels, frame.width, frame.height));
        files.push_back({name + "/DATA/" + std::to_string(number) + ".png", readText(dir / "picture.png")});
    }
    return zipOf(files);
}

} // namespace vyr::test
