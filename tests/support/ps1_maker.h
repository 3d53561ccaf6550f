// Makes images of PS1 discs for tests: packed files, films and their pictures.
#pragma once

#include "support/cd_maker.h"

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

namespace vyr::test {

// A whole sector with its frame, as rawCd() makes them too.
inline constexpr std::size_t kRawSectorSize = 2352;

// A raw sector of a film, with its sub-header.
inline std::string filmSector(char channel, char submode, char coding, const std::string& data) {
    // The mode, 2, is byte 15; the sub-header follows twice, so the data starts at byte 24. Data
    // over 2328 bytes is cut.
    const std::string subheader{'\1', channel, submode, coding};
    return padded(std::string(15, '\0') + '\2' + subheader + subheader + data, kRawSectorSize);
}

inline std::string soundSector(char channel, bool stereo, const std::string& groups) {
    return filmSector(channel, 4, stereo ? 1 : 0, groups);
}

// The sectors that carry one picture.
inline std::vector<std::string> pictureSectors(std::uint32_t number, int width, int height,
                                               const std::string& picture) {
    std::vector<std::string> sectors;
    // Rounded up: 5000 bytes take three sectors, with 2016, 2016 and 968 bytes. Each repeats the
    // picture's number, size and measures in a head of 32 bytes, with its own index and the count.
    // An empty picture gives no sectors.
    const std::size_t count = (picture.size() + 2015) / 2016;
    for (std::size_t i = 0; i < count; i++)
        sectors.push_back(
            filmSector(0, 8, 0,
                       padded(little(0x80010160, 4) + little(i, 2) + little(count, 2) + little(number, 4) +
                                  little(picture.size(), 4) + little(static_cast<std::uint64_t>(width), 2) +
                                  little(static_cast<std::uint64_t>(height), 2),
                              32) +
                           picture.substr(i * 2016, 2016)));
    return sectors;
}

// Bits in 16-bit words, each from its highest.
class PictureBits {
public:
    // Keeps the bits as characters, highest first: put(2, 2) appends "10". Bits of the value above
    // `count` are dropped.
    void put(std::uint32_t value, int count) {
        for (int i = count; i-- > 0;) bits_ += value >> i & 1 ? '1' : '0';
    }
    std::string picture(int scale, int version = 2) const {
        std::string out = little(0, 2) + little(0x3800, 2) + little(static_cast<std::uint64_t>(scale), 2) +
                          little(static_cast<std::uint64_t>(version), 2);
        // Fills the last word with zeros. The outer remainder keeps full words from getting 16
        // more: 20 bits get 12, 32 get none.
        const std::string all = bits_ + std::string((16 - bits_.size() % 16) % 16, '0');
        for (std::size_t at = 0; at < all.size(); at += 16)
            out += little(std::stoul(all.substr(at, 16), nullptr, 2), 2);
        return out;
    }

private:
    std::string bits_;
};

// A picture of one brightness.
inline std::string plainPicture(int macroblocks, std::uint32_t luma, int version = 2) {
    PictureBits bits;
    // Six blocks to a macroblock: the first two, for colour, hold 0 and the other four the
    // brightness. Each takes 12 bits, ten for the value and two for the end.
    for (int i = 0; i < macroblocks * 6; i++) {
        bits.put(i % 6 < 2 ? 0 : luma, 10);
        bits.put(2, 2); // the block ends
    }
    return bits.picture(1, version);
}

// Its sectors must be whole raw ones, as filmSector() makes them, since ps1DiscOf() places them by
// that size.
struct Film {
    std::string name;
    std::vector<std::string> sectors;
};

// Builds an ordinary disc with an empty DATA.XA of the right length, gives it raw frames, and then
// lays the films' sectors over that file, because their sub-headers would be lost in a plain
// image.
inline std::string ps1DiscOf(const std::vector<CdFile>& packed, const std::vector<Film>& films = {},
                             const std::vector<CdFile>& others = {}) {
    std::string fat = little(packed.size(), 4) + little(films.size(), 4), mix;
    const auto entry = [&](const std::string& name, std::size_t sector, std::size_t size) {
        fat += padded(name, 16) + little(sector, 4) + little(size, 4) + little(0, 4);
    };
    for (const CdFile& file : packed) {
        // Sectors are counted from the start of DATA.MIX, not of the disc.
        entry(file.path, mix.size() / kCdSector, file.data.size());
        mix += padded(file.data, (file.data.size() + kCdSector - 1) / kCdSector * kCdSector);
    }
    std::string stream;
    for (const Film& film : films) {
        // Films count in raw sectors from the start of DATA.XA, and their size takes 2336 bytes
        // for each, a raw sector without its first 16.
        entry(film.name, stream.size() / kRawSectorSize, film.sectors.size() * 2336);
        for (const std::string& sector : film.sectors) stream += sector;
    }
    std::vector<CdFile> files{{"DATA.FAT", fat}, {"DATA.MIX", padded(mix, mix.size() + kCdSector)}};
    // Must follow the layout of cdOf(): files lie from sector 19 on in the order given. The two
    // before DATA.XA are never empty, so rounding up is enough.
    std::size_t streamAt = 19;
    for (const CdFile& file : files) streamAt += (file.data.size() + kCdSector - 1) / kCdSector;
    // One sector of content stands for each raw sector of the films; the extra byte adds one more,
    // so the file is not empty even without films.
    files.push_back({"DATA.XA", std::string(stream.size() / kRawSectorSize * kCdSector + 1, '\0')});
    files.insert(files.end(), others.begin(), others.end());
    // As many bytes go in as come out, so nothing behind the films moves.
    return rawCd(cdOf(files), 2).replace(streamAt * kRawSectorSize, stream.size(), stream);
}

} // namespace vyr::test
