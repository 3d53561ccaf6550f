/*
 * Supplies the older game's layouts, pictures, colours and texts by name. setData finds the
 * folders and reads the page table and colours at once, while pictures and layouts wait for their
 * first request. A caller turns a page name into a file stem with menuFile and hands that to page.
 * Returned picture and layout pointers belong to the maps here: setData ends them all, and a
 * change in setSmooth ends those to pictures.
 */
#include "platform/classic/original_ui.h"

#include "formats/data/files.h"
#include "formats/data/names.h"
#include "platform/data/game_text.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <exception>
#include <initializer_list>

namespace vyr::platform {

using formats::findFileNoCase;

namespace {

// Only A to Z change, so bytes outside ASCII pass through untouched whatever the locale.
std::string lower(std::string_view text) {
    std::string result(text);
    for (char& c : result)
        if (c >= 'A' && c <= 'Z') c = static_cast<char>(c + 32);
    return result;
}

} // namespace

bool isNone(std::string_view text) {
    return text.empty() || (text.size() == 4 && lower(text) == "none");
}

void OriginalUi::setData(const std::string& dataDir, const formats::StringTable* texts) {
    images_.clear();
    pages_.clear();
    menus_.clear();
    colours_.clear();
    strings_ = texts;
    gfxDir_ = dataDir.empty() ? "" : findFileNoCase(dataDir, formats::names::kUiPictures);
    dataDir_ = dataDir.empty() ? "" : findFileNoCase(dataDir, formats::names::kUiData);
    // The picture folder and the texts are set by now, so they work even without the data folder;
    // page then returns null for any stem.
    if (dataDir_.empty()) return;
    try {
        // Both tables share one try: if the page table throws, the colours stay empty, while a
        // failure in the colours leaves the menus already read.
        if (const std::string path = findFileNoCase(dataDir_, formats::names::kPageTable); !path.empty())
            for (const auto& [name, stem] : formats::parseMenus(formats::readFile(path)))
                menus_[lower(name)] = stem;
        if (const std::string path = findFileNoCase(dataDir_, formats::names::kUiColours); !path.empty())
            colours_ = formats::parseUiColours(formats::readFile(path));
    } catch (const std::exception& error) {
        SDL_Log("UI tables: %s", error.what());
    }
}

void OriginalUi::setSmooth(bool on) {
    if (on == smooth_) return;
    smooth_ = on;
    // The scaling is applied at loading, so pictures in the map would keep the old one.
    images_.clear();
}

const render::UiImage* OriginalUi::cached(std::string key, const auto& load) {
    // The empty entry goes in before loading, so a failed picture is found next time with a null
    // texture and not loaded again. Adding entries does not move the others, so earlier pointers
    // stay valid.
    const auto [place, added] = images_.try_emplace(std::move(key));
    if (added) place->second = load();
    return place->second.texture ? &place->second : nullptr;
}

const render::UiImage* OriginalUi::image(std::string_view name) {
    if (isNone(name) || gfxDir_.empty()) return nullptr;
    return cached(lower(name), [&] {
        // The overlay folder wins over the game's own, and in each .tga comes before .bmp. A file
        // that exists but does not load lets the search go on.
        for (const std::string& folder : {uiGfxOverlayDir(), gfxDir_}) {
            for (const char* ending : {".tga", ".bmp"}) {
                const std::string file = std::string(name) + ending;
                if (folder.empty() || findFileNoCase(folder, file).empty()) continue;
                render::UiImage picture = render::loadUiImage(renderer, folder, file, smooth_, true);
                if (picture.texture) return picture;
            }
        }
        return render::UiImage{};
    });
}

const render::UiImage* OriginalUi::imageIn(std::string_view folder, std::string_view name) {
    if (gfxDir_.empty()) return nullptr;
    // The slash keeps these keys apart from the plain names that image puts in the same map.
    return cached(lower(folder) + "/" + lower(name), [&] {
        const std::string path = findFileNoCase(gfxDir_, std::string(folder));
        const std::string file = std::string(name) + ".bmp";
        if (path.empty() || findFileNoCase(path, file).empty()) return render::UiImage{};
        return render::loadUiImage(renderer, path, file, smooth_, true);
    });
}

const formats::UilPage* OriginalUi::page(const std::string& stem) {
    if (dataDir_.empty() || stem.empty()) return nullptr;
    const auto [place, added] = pages_.try_emplace(lower(stem));
    if (!added) return place->second.get();
    const std::string path = findFileNoCase(dataDir_, stem + ".uil");
    if (path.empty()) return nullptr;
    try {
        place->second = std::make_unique<formats::UilPage>(formats::loadUil(path));
    } catch (const std::exception& error) {
        SDL_Log("%s: %s", path.c_str(), error.what());
    }
    return place->second.get();
}

std::string OriginalUi::menuFile(std::string_view name) const {
    const auto found = menus_.find(lower(name));
    return found == menus_.end() ? std::string() : found->second;
}

render::Colour OriginalUi::colour(const std::string& name, bool* missing) const {
    const auto found = colours_.find(name);
    // "None" and "Transparent" count as missing even when the table lists them.
    if (missing) *missing = found == colours_.end() || isNone(name) || lower(name) == "transparent";
    if (found == colours_.end()) return 0;
    const std::uint32_t rgb = found->second;
    // 0xC86432 becomes red 200, green 100 and blue 50, always opaque.
    return render::rgba(rgb >> 16 & 255, rgb >> 8 & 255, rgb & 255, 255);
}

bool OriginalUi::hasText(const std::string& key) const {
    return strings_ && strings_->index.contains(key);
}

// In the table byte 0xAC ends a line.
std::string OriginalUi::text(const std::string& key) const {
    if (!hasText(key) || key == "NoText") return {};
    std::string result = strings_->entries[strings_->index.at(key)].second;
    std::erase(result, '\r');
    std::ranges::replace(result, '\xac', '\n');
    return result;
}

} // namespace vyr::platform
