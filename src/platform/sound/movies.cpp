/*
 * Finds the file or disc entry behind a film's name and has it played. A name first becomes a
 * stem, by the data folder's text table, a built-in list or the pattern of the briefings; the stem
 * is then looked for in the film folders and on the console disc. The place found decides which
 * decoder opens it. Queued films wait for render, which starts the next when none is playing.
 * Lookups are const but fill the caches of folders and of the opened disc, so they must not run on
 * several threads at once.
 */
#include "platform/sound/movies.h"

#include "formats/archives/ps1_disc.h"
#include "formats/data/disc_names.h"
#include "formats/data/files.h"
#include "formats/data/names.h"
#include "formats/text/folders.h"
#include "formats/text/text_tools.h"
#include "platform/data/data_folder.h"
#include "platform/data/language.h"

#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <filesystem>
#include <stdexcept>
#include <utility>

namespace vyr::platform {

namespace names = formats::names;
namespace fs = std::filesystem;

namespace {

constexpr int kFilmHouses = 3;
constexpr std::string_view kExtension = ".vqa";
constexpr std::string_view kOnDisc = "ps1:"; // begins the place of a film on the console's disc

char houseLetter(int house) {
    return formats::lowerChar(names::kHouseInitials[static_cast<std::size_t>(house)]);
}

std::string houseWord(int house) {
    return formats::lowerCase(names::kHouses[static_cast<std::size_t>(house)]);
}

// Ends in "_" and the letter of a language, like "v_br01_e"; a name with one "_" is short for all languages.
bool namesLanguage(std::string_view stem) {
    // Three characters at least, so that the second last one exists. "v_br01_e" passes; "intro_e"
    // has a single "_" and does not.
    return stem.size() >= 3 && stem[stem.size() - 2] == '_' &&
           std::string_view("efgs").contains(stem.back()) && std::ranges::count(stem, '_') >= 2;
}

} // namespace

void Movies::setData(const std::string& dataDir) {
    // Ends the film and empties the queue, since both belong to the old data folder. The folder
    // lists are forgotten below for the same reason; the opened disc does not depend on it and
    // stays.
    stop();
    dataDir_ = dataDir;
    texts_ = {};
    folders_.clear();
    const std::string path =
        formats::findFileNoCase(formats::findFileNoCase(dataDir, names::kUiData), names::kTextTable);
    if (path.empty()) return;
    try {
        // If loading throws, nothing is assigned: the table stays empty and baseStemFor falls back
        // on the built-in names.
        texts_ = formats::loadUib(path);
    } catch (const std::exception& error) {
        SDL_Log("Movies: %s: %s", path.c_str(), error.what());
    }
}

// --- Playing -----------------------------------------------------------------------------------------------

bool Movies::play(const std::string& name, int house, bool force) {
    if (!force && !settings_.cutscenes) return false;
    const std::string stem = stemFor(name, house), path = locate(stem);
    if (path.empty()) {
        SDL_Log("Movie %s (%s): no file", name.c_str(), stem.empty() ? "?" : stem.c_str());
        return false;
    }
    return startFile(name, path);
}

bool Movies::playFile(const std::string& path) {
    return startFile(formats::fileStem(path), path);
}

bool Movies::startFile(const std::string& name, const std::string& path) {
    std::string error;
    // For a place on the disc, what follows "ps1:" is the entry's name, and the image is the one
    // set now.
    std::unique_ptr<MovieDecoder> decoder =
        path.starts_with(kOnDisc) ? openPs1Movie(discImage(), path.substr(kOnDisc.size()), error)
                                  : openVqaMovie(path, error);
    if (!decoder) {
        SDL_Log("Movie %s: %s", path.c_str(), error.c_str());
        return false;
    }
    SDL_Log("Movie %s: %s (%dx%d, %d frames)", name.c_str(), path.c_str(), decoder->width(),
            decoder->height(), decoder->frameCount());
    // The louder of the two settings counts: music at 0.2 and sound at 0.7 give 0.7, and a film is
    // silent when both are 0.
    const float volume = std::clamp(std::max(settings_.musicVolume, settings_.soundVolume), 0.0f, 1.0f);
    if (player_.start(std::move(decoder), audio, volume)) return true;
    SDL_Log("Movie %s: holds no picture", path.c_str());
    return false;
}

void Movies::queue(const std::string& name, int house) {
    pending_.push_back({name, house, {}});
}

void Movies::stop() {
    // Without this the next render would go on with the next film in the queue.
    pending_.clear();
    player_.stop();
}

void Movies::render() {
    // A film that cannot start is dropped and the next one tried in the same call. With cutscenes
    // turned off, the whole queue empties here, because these films are not forced.
    while (!player_.playing() && !pending_.empty()) {
        const Entry next = std::move(pending_.front());
        pending_.erase(pending_.begin());
        play(next.name, next.house, false);
    }
    player_.render(settings_.graphics != Settings::kOriginalLook);
}

// --- From a name to a file ---------------------------------------------------------------------------------

std::string Movies::stemFor(const std::string& name, int house) const {
    std::string stem = baseStemFor(name, house);
    // With "g" as the language's letter, "v_br01_e" becomes "v_br01_g". Stems without a language
    // pass unchanged.
    if (namesLanguage(stem)) stem.back() = activeLanguage().cutsceneLetter;
    return stem;
}

// The text table of the data folder has the last word.
std::string Movies::baseStemFor(const std::string& name, int house) const {
    std::string key = formats::lowerCase(name);
    // This film differs by house, so the house's letter becomes part of the key. A house out of
    // range is taken as the nearest valid one, which keeps the index into the initials valid.
    if (key == names::kLostFilm) key += houseLetter(std::clamp(house, 0, kFilmHouses - 1));
    // An empty text counts as no entry, and the built-in names are tried.
    if (const std::string* text = texts_.findNoCase(key); text && !text->empty())
        return formats::lowerCase(*text);
    const auto* known =
        std::ranges::find(names::kFilmStems, key, &std::pair<std::string_view, std::string_view>::first);
    if (known != std::end(names::kFilmStems)) return std::string(known->second);
    for (int i = 0; i < kFilmHouses; ++i) {
        const std::string briefing = std::string(names::kBriefingFilm) + houseWord(i);
        // Exactly one character may follow the house, a digit from 1 to 9. The house comes from
        // the name, not from the argument: for a house with the letter v, mission 3 gives
        // "v_br03_e".
        if (key.size() == briefing.size() + 1 && key.starts_with(briefing) && key.back() >= '1' &&
            key.back() <= '9')
            return std::string{houseLetter(i)} + "_br0" + key.back() + "_e";
    }
    // An empty stem means an unknown name; locate then finds nothing.
    return {};
}

std::vector<std::string> Movies::searchFolders() const {
    const formats::lang::Resolved& language = activeLanguage();
    std::vector<std::string> folders = language.movieDirs;
    const auto add = [&](std::string folder) {
        if (!folder.empty()) folders.push_back(std::move(folder));
    };
    if (!dataDir_.empty()) {
        add(formats::dataSubdir(formats::parentFolder(dataDir_), "movies"));
        add(formats::findFileNoCase(dataDir_, "movies"));
    }
    // A folder that was set replaces the program's own one; it is not searched in addition.
    add(moviesDir.empty() ? appMoviesDir({}) : moviesDir);
    add(portableMoviesDir());
    for (const std::string& folder : documentsMovieDirs()) add(folder);
    // Those with films in the player's language come first: the data folder's may all be in another one.
    const std::string ending = std::string{'_', language.cutsceneLetter} + std::string(kExtension);
    // The order matters because locate accepts another language from the first folder that has the
    // film. The language's own folders stay in front, and the order within both groups is kept: if
    // of A, B and C just B has films in the language, the result is B, A, C.
    std::stable_partition(
        folders.begin() + std::ssize(language.movieDirs), folders.end(), [&](const std::string& folder) {
            return std::ranges::any_of(filmsIn(folder),
                                       [&](const auto& film) { return film.first.ends_with(ending); });
        });
    return folders;
}

bool Movies::available(const std::string& name, int house) const {
    return !locate(stemFor(name, house)).empty();
}

// In the first folder that has the film: in the wanted language, else in English, else in any.
std::string Movies::locate(const std::string& stem) const {
    if (stem.empty()) return {};
    // Who chose the disc's language wants its films.
    const std::string& languageDisc = activeLanguage().cutsceneDisc;
    // Here the disc goes before the folders; otherwise it is the last resort, at the end.
    if (!languageDisc.empty() && languageDisc == discImage())
        if (std::string found = locateOnDisc(stem); !found.empty()) return found;
    const std::string wanted = formats::lowerCase(stem) + std::string(kExtension);
    // In "v_br01_e.vqa", 12 characters long, this is 7, the place of the "e". The stem is not
    // empty, so the subtraction cannot go below 0.
    const std::size_t letter = wanted.size() - kExtension.size() - 1;
    const bool hasLanguage = letter >= 2 && wanted[letter - 1] == '_';
    for (const std::string& folder : searchFolders()) {
        const formats::FolderIndex& files = filmsIn(folder);
        auto found = files.find(wanted);
        if (found == files.end() && hasLanguage) {
            std::string variant = wanted;
            variant[letter] = 'e';
            found = files.find(variant);
            if (found == files.end())
                found = std::ranges::find_if(files, [&](const auto& file) {
                    // The file's own letter is put into the wanted name and the whole compared, so
                    // the names may differ in that letter alone: "v_br01_f.vqa" fits,
                    // "v_br02_f.vqa" does not. The length is checked first to keep the index
                    // within the file's name.
                    variant[letter] = file.first.size() == wanted.size() ? file.first[letter] : 'e';
                    return file.first == variant;
                });
        }
        if (found != files.end()) return folder + "/" + found->second;
    }
    return locateOnDisc(stem);
}

std::string Movies::locateOnDisc(const std::string& stem) const {
    const std::string& image = discImage();
    if (image != openedImage_) {
        // Noted before the attempt, so an image that fails is not opened and logged again at each
        // lookup, but when the path changes.
        openedImage_ = image;
        const bool opened = !image.empty() && disc_.open(image);
        // Otherwise entries of the disc opened before could still be found.
        if (!opened) disc_.fat.clear();
        if (!image.empty() && disc_.fat.empty())
            SDL_Log("PS1 disc image %s: %s", image.c_str(), opened ? "no DATA.FAT" : disc_.error.c_str());
    }
    std::string name = formats::lowerCase(stem); // the disc has one language
    // "v_br01_e" becomes "v_br01", the form without a language.
    if (name.size() >= 3 && name[name.size() - 2] == '_' && std::ranges::count(name, '_') >= 2)
        name.resize(name.size() - 2);
    for (const auto& [film, onDisc] : names::kPs1Montages)
        if (name == film) name = onDisc;
    const formats::ps1::FatEntry* entry = disc_.xaEntry(name + ".STR");
    // The prefix tells startFile to read from the disc image instead of a file.
    return entry ? std::string(kOnDisc) + entry->name : std::string();
}

// The page of films asks for all of them in every frame.
const formats::FolderIndex& Movies::filmsIn(const std::string& folder) const {
    constexpr std::uint64_t kKeptMs = 1000;
    Folder& known = folders_[folder];
    const std::uint64_t now = SDL_GetTicks();
    // A list read at 5000 ms serves until 5999 and is read anew at 6000, so a film copied in
    // meanwhile shows up within about a second.
    if (known.readAtMs != 0 && now - known.readAtMs < kKeptMs) return known.films;
    // At least 1, because 0 stands for a folder not yet read.
    known = {formats::indexFolder(folder), std::max<std::uint64_t>(now, 1)};
    std::erase_if(known.films, [&](const auto& file) {
        const fs::path path = fs::path(folder) / file.second;
        std::error_code failed;
        // An empty or unreadable file must not count as found, or it would hide a good one in a
        // later folder. A size that cannot be read is not 0, hence the check of the error as well.
        return !file.first.ends_with(kExtension) || !fs::is_regular_file(path, failed) ||
               fs::file_size(path, failed) == 0 || failed;
    });
    return known.films;
}

// An empty result means the image can be used, otherwise it is the reason why not. It opens a disc
// of its own and leaves the one in use alone.
std::string Movies::checkPs1Image(const std::string& path) {
    formats::ps1::Disc disc;
    if (!disc.open(path)) return disc.error;
    const bool usable = std::ranges::any_of(disc.fat, [](const formats::ps1::FatEntry& entry) {
        return entry.xa && formats::sameNoCase(entry.name, names::kPs1Film);
    });
    return usable ? "" : std::string("not a ") + names::kGameFolder + " PS1 disc (no DATA.XA movies)";
}

const std::vector<Movies::Entry>& Movies::gallery() {
    // Built at the first call and kept, 41 entries in all: 12 for each of three houses and 5
    // others. Films are listed whether or not their files exist; available tells that.
    static const std::vector<Entry> entries = [] {
        std::vector<Entry> list{{names::kShortIntro, 0, "Title"},
                                {names::kIntro[0], 0, "Introduction"},
                                {names::kIntro[1], 0, "Introduction, part 2"},
                                {"mve_unfold", 0, names::kPlanetTitle}};
        for (int house = 0; house < kFilmHouses; ++house) {
            const std::string word = houseWord(house), name = names::kHouses[static_cast<std::size_t>(house)];
            list.push_back({"mve_house_" + word, house, "House " + name});
            for (char n = '1'; n <= '9'; ++n)
                list.push_back({std::string(names::kBriefingFilm) + word + n, house, name + " mission " + n});
            list.push_back({"mve_" + word + "_wins", house, name + " victory"});
            // The name is the same for all three houses; baseStemFor tells the films apart by the
            // entry's house.
            list.push_back({std::string(names::kLostFilm), house, name + " defeat"});
        }
        list.push_back({"mve_sneakpeak", 0, names::kSneakPeekTitle});
        return list;
    }();
    return entries;
}

} // namespace vyr::platform
