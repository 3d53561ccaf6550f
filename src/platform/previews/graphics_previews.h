// Example pictures of the graphics options, for the menus. A picture is ready at once when it was shipped
// with the program or kept on disk; otherwise a hidden game draws it, a little in each frame of the menu.
// Main thread only; reading files is left to others.
#pragma once

#include "platform/options/picture_options.h"
#include "platform/previews/preview_game.h"
#include "platform/previews/preview_keys.h"
#include "platform/previews/preview_queue.h"
#include "render/drawing.h"
#include "render/text/text.h"

#include <cstdint>
#include <future>
#include <memory>
#include <string>
#include <unordered_map>

namespace vyr::platform {

class GraphicsPreviews {
public:
    // The texture stays with the service and is valid for the frame in which it was asked for. Without one
    // the picture is being drawn, or it will not come.
    struct Picture {
        SDL_Texture* texture = nullptr;
        int width = 0, height = 0;
        bool rendering = false;
        bool unavailable = false;
    };

    GraphicsPreviews(SDL_Renderer* renderer, render::TextRenderer& text) : renderer_(renderer), text_(text) {}

    // An empty cache folder: nothing is kept on disk.
    void setData(const std::string& dataDir, const std::string& languageKey, const std::string& cacheDir,
                 const std::string& textLanguage);
    void work();    // a little, once a frame
    void release(); // the hidden game

    // Background pictures are those that the player may want next.
    Picture picture(const Settings& settings, PreviewShot shot, bool background = false);
    Picture preset(Settings::GraphicsPreset preset, const Settings& settings, bool background = false);
    void prefetch(const Settings& settings);
    bool samePicture(const Settings& a, const Settings& b, PreviewShot shot) {
        return keys_.local(a, shot) == keys_.local(b, shot);
    }

    // Draws every picture that the menus can ask for into the folder, with a list of them: the shipped set.
    // Returns the program's exit code.
    int renderShippedSet(const std::string& dir, const Settings& settings);

    bool synchronous = false; // no work in the background: a picture is drawn when it is asked for

private:
    struct Entry {
        render::TexturePtr texture;
        int width = 0, height = 0;
        std::uint64_t shownAt = 0; // ns
        bool failed = false;
        std::string shippedFile; // empty: none
    };

    Picture result(const std::string& key, Entry& entry);
    bool load(Entry& entry, const std::string& file);
    void show(Entry& entry, SDL_Surface& picture);
    void keep(const std::string& key, SDL_Surface& picture);
    void trimTextures();
    void trimDisk();
    bool surroundingsKnown(bool wait);
    void readShippedIndex();
    bool makeGame(const Settings& settings, bool wait); // false: not yet, or it failed
    void workAt(PreviewQueue::Job& job);
    PreviewPicture draw(const Settings& settings, PreviewShot shot, bool watermark);
    void fail(const std::string& key, const char* why);

    SDL_Renderer* renderer_;
    render::TextRenderer& text_;
    PreviewKeys keys_;
    std::string cacheDir_, language_ = "en";
    std::unordered_map<std::string, std::string> shipped_; // files by shipped key
    std::future<PreviewSurroundings> gathering_;
    std::unordered_map<std::string, Entry> entries_;
    PreviewQueue queue_;
    std::future<std::unique_ptr<GameData>> loading_;
    std::unique_ptr<PreviewGame> game_;
    bool failed_ = false;        // the hidden game cannot be made
    std::uint64_t wantedAt_ = 0; // ms: when something on the screen was last asked for
    SDL_FPoint mouse_{-1, -1};
    std::string prefetched_; // key of the settings
};

// The settings of example pictures: preview_settings.cpp

PreviewShot previewShotFor(PictureOption option); // that shows the option best
// False: the preset cannot be shown, since its 3D models are missing.
bool presetSettings(Settings::GraphicsPreset preset, const Settings& from, Settings& out);
// What all comparisons start from: the player's look and packs, and else the defaults.
Settings standardScene(const Settings& user);
// Both sides of a comparison: the option as it is, and one step on.
struct Comparison {
    Settings now, stepped;
};
Comparison previewComparison(const Settings& user, PictureOption option, int direction);

} // namespace vyr::platform
