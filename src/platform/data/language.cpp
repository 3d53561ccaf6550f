/*
 * Works out which languages the text, voices and cutscenes use, and makes the outcome current for
 * the program. applyLanguage gathers the folders and files it finds into Sources, has
 * lang::resolve match them with the user's selection, and publishes both as one record.
 * activeLanguage and languageSources read that record through an atomic pointer, so they take no
 * lock; before the first applyLanguage they see a default record. The small path functions choose
 * between a folder from the settings and a default one. languageKey condenses the inputs taken
 * from the settings into a string to compare.
 */
#include "platform/data/language.h"

#include "formats/archives/ps1_disc.h"
#include "formats/data/disc_names.h"
#include "formats/data/files.h"
#include "formats/text/folders.h"
#include "formats/text/text_tools.h"
#include "platform/data/data_folder.h"
#include "render/shipped_files.h"
#include "render/sprites/art_pack.h"
#include "render/text/translate.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <atomic>
#include <filesystem>
#include <format>
#include <map>
#include <memory>
#include <mutex>
#include <system_error>
#include <vector>

namespace vyr::platform {

namespace fs = std::filesystem;
namespace lang = formats::lang;
namespace names = formats::names;
using formats::findFileNoCase;

namespace {

// Sources and result share one record so that a single pointer swap replaces both together.
struct Language {
    lang::Sources sources;
    lang::Resolved resolved;
};

const Language kNoLanguage; // until the first one is applied
std::atomic<const Language*> gLanguage = &kNoLanguage;
// Part of languageKey once it is above zero.
std::atomic<std::int32_t> gAiVoicesGeneration = 0;

// Takes ownership and makes the record current. The mutex keeps two publishers from changing the
// list at once; readers go through gLanguage alone, so nothing may ever be removed from the list.
void publish(std::unique_ptr<const Language> language) {
    static std::mutex mutex;
    static std::vector<std::unique_ptr<const Language>> all; // workers may still read the older ones
    const std::scoped_lock lock(mutex);
    gLanguage = language.get();
    all.push_back(std::move(language));
}

// An empty file counts as missing, so callers fall through to their next choice. The error_code
// overloads turn a file system failure into false instead of an exception.
bool hasContent(const fs::path& file) {
    std::error_code error;
    return fs::is_regular_file(file, error) && fs::file_size(file, error) > 0 && !error;
}

// True only if the image opens, holds DATA.MIX, and that archive has both the speech file and a
// text file containing the marker. Any missing piece gives false.
bool examinePs1Disc(const std::string& image) {
    constexpr std::uint32_t largestText = 0xFFFFF;
    constexpr std::string_view marker = "MOPBACKAP"; // in the texts of the Russian disc alone
    formats::ps1::Disc disc;
    formats::ps1::Disc::DirEntry archive;
    if (!disc.open(image) || !disc.find("DATA.MIX", archive)) return false;
    bool hasSpeech = false;
    const formats::ps1::FatEntry* text = nullptr;
    for (const formats::ps1::FatEntry& entry : disc.fat) {
        if (entry.xa) continue;
        hasSpeech |= formats::sameNoCase(entry.name, std::string(names::kPs1Speech[0]) + ".dat");
        if (formats::sameNoCase(entry.name, names::kPs1Text)) text = &entry;
    }
    // The size comes from the image itself, so this bounds the read below: a text of 1048575 bytes
    // is still read, a larger one is refused.
    if (!hasSpeech || !text || text->size > largestText) return false;
    // Sectors in the table count from the start of the archive, so an archive at 200 with its text
    // at sector 30 is read from 230.
    const auto bytes = disc.readForm1(archive.lba + text->sector, text->size);
    return !std::ranges::search(bytes, marker, [](std::uint8_t a, char b) { return a == b; }).empty();
}

} // namespace

// Each part falls back on its own: first its own code, then the general language, then English. If
// only languageVoices holds a known code, the voices use it while text and cutscenes are English.
lang::Selection languageSelection(const Settings& settings) {
    const lang::Id base = lang::fromCode(settings.language).value_or(lang::Id::English);
    lang::Selection selection;
    selection.text = lang::fromCode(settings.languageText).value_or(base);
    selection.voices = lang::fromCode(settings.languageVoices).value_or(base);
    selection.cutscenes = lang::fromCode(settings.languageMovies).value_or(base);
    selection.ruText = lang::ruTextFromCode(settings.russianText).value_or(lang::RuText::Fixes);
    selection.originalLook = settings.graphics == Settings::kOriginalLook;
    return selection;
}

// Getting the English name back is the sign that the active codepage cannot write the language's
// own name; only then is it translated. The result can therefore change after applyLanguage sets
// another codepage.
std::string languageName(lang::Id id, bool shortAiName) {
    const std::string name = lang::displayName(id, lang::activeCodepage(), shortAiName);
    return name == lang::englishName(id) ? render::tr(name.c_str()) : name;
}

std::string languageKey(const Settings& settings) {
    // The separators keep neighbouring fields apart: "a" followed by an empty field gives "a|", an
    // empty field followed by "a" gives "|a".
    std::string key = std::format("{}|{}|{}|{}|{}|{}|{}|{}", settings.language, settings.languageText,
                                  settings.languageVoices, settings.languageMovies, settings.translationDir,
                                  settings.aiVoicesDir, settings.ps1Image, settings.russianText);
    // Only Russian text depends on the look: the original one needs Cyrillic bitmap fonts.
    const auto text = lang::fromCode(settings.textLanguage());
    if (text && lang::isRussian(*text) && settings.graphics == Settings::kOriginalLook) key += "|original";
    // New voice files can arrive while every setting stays the same, so the counter has to be in
    // the key. After two calls of noteAiVoicesChanged the key ends in "|voices2"; at zero nothing
    // is added.
    if (const std::int32_t generation = aiVoicesGeneration()) key += std::format("|voices{}", generation);
    return key;
}

void noteAiVoicesChanged() {
    gAiVoicesGeneration++;
}
std::int32_t aiVoicesGeneration() {
    return gAiVoicesGeneration;
}

// For a data folder "/games/x/data" the search is in "/games/x" for the sample game and in
// "/games" for others. Returns an empty string if no folder is found.
std::string defaultTranslationDir(const std::string& dataDir) {
    if (dataDir.empty()) return {};
    const std::string game = formats::parentFolder(fs::path(dataDir).lexically_normal().string());
    // The sample game brings its own; for others it lies beside the game's folder.
    const std::string installation = isSampleGame(dataDir) ? game : formats::parentFolder(game);
    // The first name that leads to a directory wins; a plain file of that name is passed over.
    for (const char* name : {"ru-pc", "ru_pc", "Russian"}) {
        std::error_code error;
        const std::string found = findFileNoCase(installation, name);
        if (!found.empty() && fs::is_directory(found, error)) return found;
    }
    return {};
}

std::string translationDir(const Settings& settings, const std::string& dataDir) {
    return settings.translationDir.empty() ? defaultTranslationDir(dataDir) : settings.translationDir;
}

// The portable folder is used only if it is found. The one in the user's folder is returned
// without a check, so callers must cope with a path that does not exist yet.
std::string defaultAiVoicesDir() {
    if (const std::string voices = findFileNoCase(findFileNoCase(portableDir(), "Voices"), "ru-ai");
        !voices.empty())
        return voices;
    const std::string user = prefPath();
    return user.empty() ? std::string() : (fs::path(user) / "Voices" / "ru-ai").string();
}

std::string aiVoicesDir(const Settings& settings) {
    return settings.aiVoicesDir.empty() ? defaultAiVoicesDir() : settings.aiVoicesDir;
}

// A text lying with the AI voices goes before the shipped one. An empty folder name skips the
// first step, as the path would otherwise be relative to the working directory.
std::string findOwnRuText(const std::string& folder) {
    if (const fs::path own = fs::path(folder) / "text_ru.tsv"; !folder.empty() && hasContent(own))
        return own.string();
    const fs::path shipped = render::shippedPath("assets/lang/ru/text_ru.tsv");
    return hasContent(shipped) ? shipped.string() : std::string();
}

// Remembers the answer for each path until the program ends. The lock is held during the
// examination too, so a second caller waits for the real answer and cannot pick up the provisional
// false.
bool ps1DiscIsRussian(const std::string& image) {
    if (image.empty()) return false;
    static std::mutex mutex;
    static std::map<std::string, bool> known;
    const std::scoped_lock lock(mutex);
    const auto [entry, isNew] = known.emplace(image, false);
    if (isNew) entry->second = examinePs1Disc(image);
    return entry->second;
}

void applyLanguage(const Settings& settings, const std::string& dataDir, const std::string& ps1Image,
                   const std::string& extraMovieDir) {
    auto language = std::make_unique<Language>();
    lang::Sources& sources = language->sources;
    sources.dataDir = dataDir;
    const std::string translation = translationDir(settings, dataDir);
    sources.translation = lang::scanTranslation(translation);
    // The translation folder goes last in the list, after the art pack folders.
    std::vector<std::string> fixes = render::ArtPack::searchDirs();
    fixes.push_back(translation);
    sources.ruFixesDir = lang::findRuFixes(fixes);
    // An image passed by the caller goes before the one in the settings.
    sources.ps1Image = ps1Image.empty() ? settings.ps1Image : ps1Image;
    sources.ps1Russian = ps1DiscIsRussian(sources.ps1Image);
    sources.aiVoicesRoot = aiVoicesDir(settings);
    sources.aiVoicesDir = lang::findAiVoices(sources.aiVoicesRoot);
    sources.ownRuText = findOwnRuText(sources.aiVoicesRoot);
    for (const std::string& folder :
         {findFileNoCase(formats::parentFolder(dataDir), "movies"), extraMovieDir, portableMoviesDir()})
        if (!folder.empty()) sources.movieDirs.push_back(folder);

    // Sources must be complete by now, since the choice is made from what they list.
    language->resolved = lang::resolve(languageSelection(settings), sources);
    const lang::Resolved& resolved = language->resolved;
    const auto named = [](const char* label, const std::string& path) {
        return path.empty() ? std::string() : label + path;
    };
    SDL_Log("Language: text %s, voices %s, cutscenes %s%s%s%s", lang::code(resolved.text).c_str(),
            lang::code(resolved.voices).c_str(), lang::code(resolved.cutscenes).c_str(),
            named("; translation folder ", translation).c_str(),
            named("; text fixes ", resolved.fixesFile).c_str(),
            named("; Corvane text ", resolved.ownTextFile).c_str());
    if (resolved.voices == lang::Id::RussianAi)
        SDL_Log("Language: AI voices %s", sources.aiVoicesDir.c_str());

    // The codepage and the font switch live outside the record, so they are set before it is
    // published. Cyrillic bitmap fonts need both a Cyrillic codepage and fonts that have the
    // letters.
    lang::setActiveCodepage(resolved.textCodepage);
    lang::setBitmapFontsCyrillic(resolved.textCodepage == lang::kCyrillic && resolved.fontsCyrillic);
    publish(std::move(language));
}

const lang::Resolved& activeLanguage() {
    return gLanguage.load()->resolved;
}
// Loads the pointer separately from activeLanguage, so two calls around an applyLanguage on
// another thread can come from different records.
const lang::Sources& languageSources() {
    return gLanguage.load()->sources;
}

} // namespace vyr::platform
