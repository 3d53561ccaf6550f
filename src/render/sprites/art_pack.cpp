/*
 * Finds the pictures of an art pack and loads them on demand. Opening a pack reads its settings
 * and sorts the file names in its DATA folder into one map for each layer, but decodes nothing.
 * The loaders later turn a frame number of the game into the pack's own through packFrame, look up
 * the file name and read the PNG. Tile folders are listed at their first use and remembered in
 * tileDirs_.
 */
#include "render/sprites/art_pack.h"

#include "formats/data/files.h"
#include "formats/text/text_tools.h"
#include "render/sprites/pack_settings.h"
#include "render/sprites/sprite_cache.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_log.h>

#include <algorithm>
#include <charconv>
#include <filesystem>
#include <optional>
#include <sstream>
#include <tuple>
#include <utility>

namespace vyr::render {

namespace fs = std::filesystem;
using formats::lowerCase;
using formats::readText;
using formats::trim;

namespace {

enum class Layer { Colour, House, Shadow, Glow };

struct PictureName {
    std::int32_t number;
    Layer layer;
};

// "12.png", "12.house.png", "12.shadow.png" and "12.glow.png".
std::optional<PictureName> parsePictureName(const std::string& fileName) {
    const std::string name = lowerCase(fileName);
    std::string_view stem = name;
    // Cuts from the end, so ".png" must go before the layer: "12.house.png" becomes "12.house" and
    // then "12". At most one layer is cut; "12.house.glow.png" leaves "12.house", which the digit
    // test refuses.
    const auto cut = [&](std::string_view ending) {
        if (!stem.ends_with(ending)) return false;
        stem.remove_suffix(ending.size());
        return true;
    };
    if (!cut(".png")) return {};
    const Layer layer = cut(".house")    ? Layer::House
                        : cut(".shadow") ? Layer::Shadow
                        : cut(".glow")   ? Layer::Glow
                                         : Layer::Colour;
    // Seven digits fit into 32 bits with room to spare, so the conversion below cannot overflow
    // and its result needs no check. Leading zeros are allowed: "007" is 7.
    if (stem.empty() || stem.size() > 7 || !std::ranges::all_of(stem, formats::isDigit)) return {};
    PictureName result{0, layer};
    std::from_chars(stem.data(), stem.data() + stem.size(), result.number);
    return result;
}

// A folder that cannot be read just ends the listing. The status of a single file has its own
// error code, so one bad entry does not stop the others.
template<class Take> void listPictures(const std::string& folder, const Take& take) {
    std::error_code failed, ignored;
    for (fs::directory_iterator entry(folder, failed), end; !failed && entry != end;
         entry.increment(failed)) {
        std::string name = entry->path().filename().string();
        if (const auto picture = parsePictureName(name); picture && entry->is_regular_file(ignored))
            take(*picture, std::move(name));
    }
}

// Returns an empty string when there is nothing of that name or it is not a folder; callers test
// for that.
std::string subfolder(const std::string& dir, std::string_view name) {
    std::string found = formats::findFileNoCase(dir, std::string(name));
    std::error_code ignored;
    return fs::is_directory(found, ignored) ? found : std::string();
}

// Without an entry for the number `out` is not touched.
bool load(const std::string& dir, const ArtPack::Pictures& pictures, std::int32_t number, ArtImage& out) {
    const auto found = pictures.find(number);
    return found != pictures.end() && loadPng(dir + "/" + found->second, out);
}

} // namespace

std::unique_ptr<ArtPack> ArtPack::open(const std::string& name) {
    // An empty name would otherwise match a pack.ini lying directly in a search folder.
    if (name.empty()) return nullptr;
    const std::vector<std::string> folders = searchDirs();
    const auto folder = std::ranges::find_if(folders, [&](const std::string& in) {
        std::error_code ignored;
        // The pack.ini is what makes a folder a pack; the first search folder that has one wins.
        return fs::exists(fs::path(in) / name / "pack.ini", ignored);
    });
    if (folder == folders.end()) {
        SDL_Log("Art pack '%s' not found (searched %zu folders)", name.c_str(), folders.size());
        if (isRedesign(name)) invalidate(); // it was there
        return nullptr;
    }

    std::unique_ptr<ArtPack> pack(new ArtPack);
    // The title starts as the folder's name and stays so if the settings give none. It and `dir`
    // must be set before readSettings, which may replace the one and reads from the other.
    pack->id = pack->title = name;
    pack->dir = (fs::path(*folder) / name).string();
    pack->readSettings();
    pack->dataDir_ = subfolder(pack->dir, "DATA");
    if (!pack->dataDir_.empty()) {
        listPictures(pack->dataDir_, [&](const PictureName& picture, std::string file) {
            Pictures& layer = picture.layer == Layer::House    ? pack->houseFrames
                              : picture.layer == Layer::Shadow ? pack->shadowFrames
                              : picture.layer == Layer::Glow   ? pack->glowFrames
                                                               : pack->frames;
            // If two names give the same number, such as "7.png" and "007.png", the one listed
            // last stays, and the order of a directory listing is not fixed.
            layer[picture.number] = std::move(file);
        });
        // Needs dataDir_, where the hotspots lie beside the pictures.
        pack->readHotspots();
    }
    SDL_Log("Art pack '%s' (%s): scale %d, %zu frames", pack->title.c_str(), pack->dir.c_str(), pack->scale,
            pack->frames.size());
    return pack;
}

void ArtPack::readSettings() {
    // An unreadable file counts as an empty one and leaves the defaults.
    for (const auto& [key, value] : packSettings(readText(dir + "/pack.ini").value_or(""))) {
        if (key == "name") {
            title = value;
        } else if (key == "derive_shadows") {
            // Anything but "0" switches it on, even an empty value or "no".
            deriveShadows = value != "0";
        } else if (key == "derive_house") {
            deriveHouse = value != "0";
        } else if (key == "scale") {
            std::int32_t number = 0;
            // Reads the leading number, so "2x" counts as 2, and 40 is brought down to 16. Text
            // without a number, or one too large for 32 bits, is logged and leaves the scale
            // alone.
            if (std::from_chars(value.data(), value.data() + value.size(), number).ec == std::errc{})
                scale = std::clamp(number, 1, 16);
            else
                SDL_Log("pack.ini: bad value for %s", key.c_str());
        }
    }
}

void ArtPack::readHotspots() {
    std::istringstream text(readText(dataDir_ + "/hotspots.txt").value_or(""));
    for (std::string line; std::getline(text, line);) {
        std::istringstream numbers(line); // a comment gives none
        std::int32_t frame = 0, x = 0, y = 0;
        // Needs three numbers and ignores the rest of the line: "12 5 -3 wing" puts frame 12 at
        // (5, -3). A later line for the same frame replaces the earlier one.
        if (numbers >> frame >> x >> y && frame >= 0) hotspots[frame] = {x, y};
    }
}

// --- Frames ------------------------------------------------------------------------------------------------

std::int32_t ArtPack::packFrame(std::int32_t frame) const {
    // Without a mod the numbers are the pack's own already. A negative result means that there is
    // no picture.
    if (!modArt) return frame;
    // The variant's offset comes off before the lookup and goes back on after it, but not onto a
    // -1, which would then look like a real frame.
    if (frame >= kHouseVariant) {
        const std::int32_t plain = packFrame(frame - kHouseVariant);
        return plain < 0 ? -1 : plain + kHouseVariant;
    }
    const std::vector<std::int32_t>& map = modArt->frameMap;
    if (map.empty()) return frame;
    const bool life = frame >= kLifeFrames;
    // Life frames come in groups of 16 for each frame. If the map sends frame 3 to 40, offset 3 *
    // 16 + 5 = 53 becomes 40 * 16 + 5 = 645. The `frame % 16` below yields that 5 as long as
    // kLifeFrames is a multiple of 16.
    const std::int32_t own = life ? (frame - kLifeFrames) / 16 : frame;
    if (own < 0 || own >= std::ssize(map)) return -1;
    const std::int32_t base = map[static_cast<std::size_t>(own)];
    return base < 0 || !life ? base : kLifeFrames + base * 16 + frame % 16;
}

bool ArtPack::hasFrame(std::int32_t frame) const {
    // File names give no negative numbers, so an unmapped frame is never found.
    return frames.contains(packFrame(frame));
}

std::int32_t ArtPack::lifeFrames(std::int32_t frame, std::int32_t stage) const {
    // Keeps frame * 16 below kLifeFrames.
    if (frame < 0 || frame >= kLifeFrames / 16) return 0;
    // Counts the given stage unseen and tests those after it: two followers in a row make 3. With
    // no follower there is no sequence, and the result is 0 instead of 1.
    std::int32_t count = 1;
    while (count < 16 && hasFrame(kLifeFrames + frame * 16 + stage + count)) ++count;
    return count == 1 ? 0 : count;
}

// On false x and y keep their values.
bool ArtPack::hotspot(std::int32_t frame, std::int32_t& x, std::int32_t& y) const {
    const auto found = hotspots.find(packFrame(frame));
    if (found == hotspots.end()) return false;
    std::tie(x, y) = found->second;
    return true;
}

bool ArtPack::loadFrame(std::int32_t frame, ArtImage& colour, ArtImage& house, ArtImage& shadow) const {
    const std::int32_t number = packFrame(frame);
    const auto picture = frames.find(number);
    if (picture == frames.end()) return false;
    // The colour picture is required; one that is listed but cannot be read is logged, while a
    // missing one is an ordinary false.
    if (!load(dataDir_, frames, number, colour)) {
        SDL_Log("Art pack: cannot read %s/%s: %s", dataDir_.c_str(), picture->second.c_str(), SDL_GetError());
        return false;
    }
    // House and shadow are optional, so their results are ignored. A layer without a file leaves
    // the image as the caller passed it, which should therefore be empty.
    load(dataDir_, houseFrames, number, house);
    load(dataDir_, shadowFrames, number, shadow);
    return true;
}

bool ArtPack::loadGlow(std::int32_t frame, ArtImage& glow) const {
    return load(dataDir_, glowFrames, packFrame(frame), glow);
}

// --- Tiles and other pictures ------------------------------------------------------------------------------

const ArtPack::TileDir& ArtPack::tileDir(std::string_view set) const {
    // The key is in lower case, so spellings of one set share an entry. A set without a folder is
    // remembered too and not searched for again; files added later go unnoticed. This const method
    // changes the map, so calls must not overlap.
    const auto [known, isNew] = tileDirs_.try_emplace(lowerCase(set));
    TileDir& tiles = known->second;
    if (isNew) {
        tiles.dir = subfolder(dir, set);
        if (!tiles.dir.empty())
            listPictures(tiles.dir, [&](const PictureName& picture, std::string file) {
                if (picture.layer == Layer::Colour) tiles.tiles[picture.number] = std::move(file);
            });
    }
    return tiles;
}

// Counts the pictures and says nothing of the highest number: tiles 0, 1 and 5 give 3.
std::int32_t ArtPack::tileCount(std::string_view set) const {
    return static_cast<std::int32_t>(tileDir(set).tiles.size());
}

bool ArtPack::loadTile(std::string_view set, std::int32_t index, ArtImage& out) const {
    // The index is mapped with the set's name as the game gave it, before the folder is looked up.
    if (modArt) index = modArt->packTile(set, index);
    const TileDir& tiles = tileDir(set);
    return load(tiles.dir, tiles.tiles, index, out);
}

bool ArtPack::hasSection(std::string_view section) const {
    return !subfolder(dir, section).empty();
}

// Looks for the folder on each call and builds the exact name, such as "7.png". A padded
// "007.png", which the listed folders accept, is not found here.
bool ArtPack::loadImage(std::string_view section, std::int32_t index, ArtImage& out) const {
    const std::string folder = subfolder(dir, section);
    return !folder.empty() && loadPng(folder + "/" + std::to_string(index) + ".png", out);
}

} // namespace vyr::render
