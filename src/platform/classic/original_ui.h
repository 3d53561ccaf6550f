// Everything that the pages of the original look take from the older game's data: layouts, pictures, colours
// and texts, each loaded on first use and kept until the data folder changes.
#pragma once

#include "formats/data/string_table.h"
#include "formats/data/ui_pages.h"
#include "render/battlefield/ui_images.h"
#include "render/colour.h"

#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>

namespace vyr::platform {

class OriginalUi {
public:
    explicit OriginalUi(SDL_Renderer* target) : renderer(target) {}

    // Binds to a data folder (empty: none) and its texts, which are not owned and may be null.
    void setData(const std::string& dataDir, const formats::StringTable* texts);
    void setSmooth(bool on); // how pictures are scaled from now on

    // A picture of the pages, or null. Names without a picture ("None") cost nothing.
    const render::UiImage* image(std::string_view name);
    const render::UiImage* imageIn(std::string_view folder, std::string_view name);
    const formats::UilPage* page(const std::string& stem); // a layout by its file; null: none
    std::string menuFile(std::string_view name) const;     // the layout file of a page; empty: none

    // `missing`: nothing should be drawn with it.
    render::Colour colour(const std::string& name, bool* missing = nullptr) const;
    bool hasText(const std::string& key) const;
    std::string text(const std::string& key) const; // empty: none

    SDL_Renderer* const renderer;

private:
    const render::UiImage* cached(std::string key, const auto& load);

    std::string gfxDir_, dataDir_;
    const formats::StringTable* strings_ = nullptr;
    bool smooth_ = false;
    // Failures are kept too, and not tried again.
    std::unordered_map<std::string, render::UiImage> images_;
    std::unordered_map<std::string, std::unique_ptr<formats::UilPage>> pages_;
    std::unordered_map<std::string, std::string> menus_; // by page name in capitals
    std::unordered_map<std::string, std::uint32_t> colours_;
};

// The layouts' word for "nothing here".
bool isNone(std::string_view text);

} // namespace vyr::platform
