/*
 * Maps the sound names of a table to numbers and the numbers to decoded clips. resolve caches what
 * find gets from the mission's overlay, the PS1 disc, the archives and loose files, and both the
 * caller and the prefetch thread go through it under one mutex. table_ and overlay_ are read
 * outside that lock, so they may change only after stopPrefetch has joined the thread. After
 * setOverlay returns true, numbers must be looked up again and startPrefetch called for the new
 * table.
 */
#include "platform/sound/sound_bank.h"

#include "formats/data/files.h"
#include "formats/data/names.h"
#include "formats/data/string_table.h"
#include "formats/text/folders.h"
#include "formats/text/text_tools.h"
#include "platform/base/environment.h"
#include "platform/data/data_folder.h"
#include "platform/data/language.h"

#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <stdexcept>

namespace vyr::platform {

namespace names = formats::names;
namespace lang = formats::lang;
using formats::AudClip;
using formats::findFileNoCase;

namespace {

// Tables come with downloaded missions: a sound's file has a plain name, no path.
bool isPlainName(std::string_view file) {
    // The length 3 brings the NUL byte into the set, which a plain literal would end at. The
    // leading '*' is what resolve puts before full paths in its keys.
    return !file.starts_with('*') && !file.contains("..") &&
           file.find_first_of(std::string_view("/\\\0", 3)) == std::string_view::npos;
}

// True only if no sample leaves the range -64 to 64 of the 16-bit scale, so one sample of 65 is
// enough to count as sound. A clip without samples counts as silent.
bool nearlySilent(const AudClip& clip) {
    return std::ranges::all_of(clip.samples, [](std::int16_t s) { return s >= -64 && s <= 64; });
}

// The folder of a translation among the spoken lines that come with the program; empty: none.
const char* voiceFolder(lang::Id id) {
    if (lang::isRussian(id)) return "ru";
    if (id == lang::Id::French) return "fr";
    if (id == lang::Id::German) return "de";
    return id == lang::Id::Spanish ? "es" : "";
}

} // namespace

SoundBank::SoundBank(const std::string& dataDir) : dataDir_(dataDir), log_(isOn("VYR_SOUND_LOG")) {
    voicesDir_ = activeLanguage().voicesDir;
    const std::string& disc = activeLanguage().voicesDisc;
    if (!disc.empty() && !ps1Speech_.open(disc))
        SDL_Log("PS1 speech %s: %s", disc.c_str(), ps1Speech_.error.c_str());
    // Must come before the tables are loaded, because loadTable appends houseVoices_.
    findHouseVoices();
    // One failure ends the remaining steps; what was loaded before it stays in use.
    try {
        const std::string table =
            findFileNoCase(formats::dataSubdir(dataDir, names::kUiData), names::kSampleTable);
        if (!table.empty()) baseTable_ = loadTable(table);
        const std::string archive =
            findFileNoCase(formats::dataSubdir(dataDir, names::kEffects), names::kSoundArchive);
        if (!archive.empty()) archive_ = formats::SoundArchive::load(archive);
        const std::string voices = findFileNoCase(voicesDir_, names::kSoundArchive);
        if (!voices.empty()) voices_ = formats::SoundArchive::load(voices);
    } catch (const std::exception& error) {
        SDL_Log("Sound data unavailable: %s", error.what());
    }
    if (baseTable_.samples.empty())
        for (const Sample& line : houseVoices_) baseTable_.add(line);
    table_ = baseTable_;
}

SoundBank::~SoundBank() {
    stopPrefetch();
}

void SoundBank::Table::add(Sample sample) {
    // emplace keeps the first of equal names, yet each sample still takes a number: adding A, B, A
    // gives 0, 1 and 2, with A found as 0. The name is read before the sample is moved away.
    index.emplace(sample.name, static_cast<int>(samples.size()));
    samples.push_back(std::move(sample));
}

// The program's own lines follow those of the table, which win.
SoundBank::Table SoundBank::loadTable(const std::string& path) const {
    Table table;
    for (auto& [name, file] : formats::loadUib(path).entries) table.add({name, file});
    for (const Sample& line : houseVoices_)
        if (!table.index.contains(line.name)) table.add(line);
    return table;
}

void SoundBank::findHouseVoices() {
    const std::string voices =
        findFileNoCase(findFileNoCase(builtinCampaignsDir(), names::kSpokenCampaign), "voice");
    if (voices.empty()) return;
    std::map<std::string, std::string> lines; // name to file
    const auto scan = [&](const std::string& folder) {
        int count = 0;
        for (const auto& [lower, file] : formats::indexFolder(folder)) {
            if (!lower.ends_with(".aud")) continue;
            lines["E_" + formats::upperCase(formats::fileStem(file))] = folder + "/" + file;
            ++count;
        }
        return count;
    };
    // The translation is scanned second, so its files replace those with the same name, while
    // lines it lacks keep the original. A file hello.aud becomes E_HELLO either way.
    scan(voices);
    const std::string translation = findFileNoCase(voices, voiceFolder(activeLanguage().voices));
    const int translated = translation.empty() ? 0 : scan(translation);
    for (const auto& [name, file] : lines) houseVoices_.push_back({name, file, true});
    if (!lines.empty())
        SDL_Log("%s voice: %zu lines (%d translated)", names::kHouses[3], lines.size(), translated);
}

int SoundBank::idOf(const std::string& name) const {
    const auto found = table_.index.find(name);
    return found == table_.index.end() ? -1 : found->second;
}

std::string SoundBank::nameOf(int sample) const {
    // A negative number turns into a huge one here and fails the same test as one past the end.
    const auto at = static_cast<std::size_t>(sample);
    return at < table_.samples.size() ? table_.samples[at].name : std::string();
}

// Decodes on the spot if the prefetch has not got there. The pointer leads into clips_, a map
// whose entries are neither moved nor erased, not even when the overlay changes.
const AudClip* SoundBank::clip(int sample) {
    const auto at = static_cast<std::size_t>(sample);
    if (at >= table_.samples.size()) return nullptr;
    const Resolved& found = resolve(table_.samples[at]);
    return found.clip ? &*found.clip : nullptr;
}

std::string SoundBank::sourceOf(const std::string& name) {
    const int sample = idOf(name);
    return sample < 0 ? std::string() : resolve(table_.samples[static_cast<std::size_t>(sample)]).source;
}

// --- From a name to a clip ---------------------------------------------------------------------------------

const SoundBank::Resolved& SoundBank::resolve(const Sample& sample) {
    // The overlay is part of the key because one file name may mean another sound there: with
    // overlay m1, hello is kept as m1|hello beside the plain hello.
    const std::string key =
        (overlay_.empty() ? "" : overlay_ + "|") + (sample.isPath ? "*" : "") + sample.file;
    // Held while decoding too, so no clip is decoded twice, but the caller may have to wait for
    // the one in work.
    const std::lock_guard lock(mutex_);
    if (const auto known = clips_.find(key); known != clips_.end()) return known->second;
    Resolved found;
    try {
        found = find(sample);
    } catch (const std::exception& error) {
        SDL_Log("Sound %s: %s", sample.file.c_str(), error.what());
    }
    if (log_)
        SDL_Log("sound file: %s -> %s", sample.file.c_str(),
                found.source.empty() ? "[missing]" : found.source.c_str());
    // A failed search is stored as well, so it is neither repeated nor logged again.
    return clips_.emplace(key, std::move(found)).first->second;
}

// The mission's own folder, then the console's disc, then translated voices, then the game's own sounds; of
// each the archive before loose files. Who hears English gets the English ones of these first.
SoundBank::Resolved SoundBank::find(const Sample& sample) {
    if (sample.isPath) return {formats::loadAud(sample.file), sample.file};
    if (!isPlainName(sample.file)) return {};
    const std::string inArchive = sample.file + ".wav", loose = sample.file + ".aud";

    if (overlayArchive_ && overlayArchive_->contains(inArchive))
        return {overlayArchive_->clip(inArchive), "mods SOUND.RS"};
    if (!overlay_.empty())
        for (const char* folder : {names::kEffects, names::kEnglishEffects})
            if (const std::string path = findFileNoCase(findFileNoCase(overlay_, folder), loose);
                !path.empty())
                return {formats::loadAud(path), path};
    if (ps1Speech_.ok)
        if (auto clip = ps1Speech_.clip(sample.file)) {
            const auto place = formats::ps1::speechSlotFor(sample.file);
            return {std::move(clip), "ps1:" + place->bank + "#" + std::to_string(place->slot)};
        }

    const std::string english = formats::dataSubdir(dataDir_, names::kEnglishEffects);
    const bool translated = voicesDir_ != english;
    // If voicesDir_ is the English folder, the second row takes it and it is searched before
    // kEffects; otherwise kEnglishEffects comes last.
    const struct {
        const formats::SoundArchive* archive;
        std::string folder;
    } places[]{{voices_ ? &*voices_ : nullptr, translated ? voicesDir_ : ""},
               {archive_ ? &*archive_ : nullptr, translated ? "" : english},
               {nullptr, formats::dataSubdir(dataDir_, names::kEffects)},
               {nullptr, english}};
    for (const auto& place : places) {
        if (place.archive && place.archive->contains(inArchive))
            return {place.archive->clip(inArchive), "SOUND.RS"};
        const std::string path = findFileNoCase(place.folder, loose);
        if (path.empty()) continue;
        AudClip clip = formats::loadAud(path);
        // A silent file only holds the place of one in a later folder.
        if (&place == std::end(places) - 1 || !nearlySilent(clip)) return {std::move(clip), path};
    }
    return {};
}

// --- Changing and decoding ahead ---------------------------------------------------------------------------

bool SoundBank::setOverlay(const std::string& folder) {
    if (folder == overlay_) return false;
    // The thread walks table_ without a lock, so it has to end before the table is replaced.
    stopPrefetch();
    overlay_ = folder;
    // Back to the base first: a mission without a table, or with one that fails to load, keeps the
    // game's own names and numbers.
    table_ = baseTable_;
    overlayArchive_.reset();
    try {
        const std::string table = findFileNoCase(findFileNoCase(folder, names::kUiData), names::kSampleTable);
        if (!table.empty()) table_ = loadTable(table);
        const std::string archive =
            findFileNoCase(findFileNoCase(folder, names::kEffects), names::kSoundArchive);
        if (!archive.empty()) overlayArchive_ = formats::SoundArchive::load(archive);
    } catch (const std::exception& error) {
        SDL_Log("Mission sounds %s: %s", folder.c_str(), error.what());
    }
    return true;
}

void SoundBank::startPrefetch() {
    // Assigning to a std::thread that is still joinable would end the program.
    stopPrefetch();
    thread_ = std::thread([this] {
        const std::uint64_t start = SDL_GetTicksNS();
        for (const Sample& sample : table_.samples) {
            if (stop_) return;
            resolve(sample);
        }
        SDL_Log("Sounds: %zu samples decoded in the background in %.0f ms", table_.samples.size(),
                static_cast<double>(SDL_GetTicksNS() - start) / 1e6);
    });
}

void SoundBank::stopPrefetch() {
    if (!thread_.joinable()) return;
    stop_ = true;
    thread_.join();
    // Reset only after the join; earlier, the old thread could miss the signal and run on through
    // the whole table.
    stop_ = false;
}

} // namespace vyr::platform
