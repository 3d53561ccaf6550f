// Example pictures of the graphics options, for the menus. A picture is ready at once when it was shipped
// with the program or kept on disk; otherwise a hidden game draws it, in a process of its own.
// Main thread only; reading files is left to others.
#pragma once

#include "platform/options/picture_options.h"
#include "platform/previews/preview_game.h"
#include "platform/previews/preview_keys.h"
#include "platform/previews/preview_painter.h"
#include "platform/previews/preview_queue.h"
#include "render/drawing.h"
#include "render/text/text.h"

#include <array>
#include <cstdint>
#include <functional>
#include <future>
#include <iosfwd>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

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
    void work();    // once a frame
    void release(); // whoever draws

    // Background pictures are those that the player may want next.
    Picture picture(const Settings& settings, PreviewShot shot, bool background = false);
    Picture preset(Settings::GraphicsPreset preset, const Settings& settings, bool background = false);
    void prefetch(const Settings& settings);
    bool samePicture(const Settings& a, const Settings& b, PreviewShot shot) {
        return keys_.local(a, shot) == keys_.local(b, shot);
    }

    // Draws every picture that the menus can ask for into the folder, with a list of them: the shipped set.
    // Returns the program's exit code. Tests draw fewer.
    int renderShippedSet(const std::string& dir, const Settings& settings, std::size_t most = SIZE_MAX);

    // Draws what a painter is told to, until nobody asks any more. Returns the program's exit code.
    int paintAsAsked(std::istream& asked, std::ostream& answers);

    bool synchronous = false; // no work in the background: a picture is drawn when it is asked for
    std::vector<std::string> painterArguments;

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
    void trimTextures();
    void trimDisk();
    bool surroundingsKnown(bool wait);
    void readShippedIndex();
    struct Desk {
        PreviewQueue queue;
        std::unique_ptr<PreviewPainter> painter;
        std::string file; // where its picture comes
    };
    Desk& deskFor(const Settings& settings);
    void begin(Desk& desk, const PreviewQueue::Job& job);
    void takeAnswer(Desk& desk);
    // Nothing once it is given up.
    PreviewPicture draw(const Settings& settings, PreviewShot shot, bool watermark,
                        const std::function<bool()>& givenUp = {});
    void fail(const std::string& key, const char* why);

    SDL_Renderer* renderer_;
    render::TextRenderer& text_;
    PreviewKeys keys_;
    std::string cacheDir_, language_ = "en";
    std::unordered_map<std::string, std::string> shipped_; // files by shipped key
    std::future<PreviewSurroundings> gathering_;
    std::unordered_map<std::string, Entry> entries_;
    std::array<Desk, 2> desks_;         // the 3D look has its own: it would keep the others waiting for long
    std::unique_ptr<PreviewGame> game_; // in this process: for pictures that are waited for
    bool failed_ = false;               // pictures cannot be drawn
    bool presentsSteps_ = false;        // without a menu's frames the driver would keep all that was drawn
    std::uint64_t wantedAt_ = 0;        // ms: when something on the screen was last asked for
    std::string prefetched_;            // key of the settings
    std::int32_t packs_ = -1;           // generation of the art packs that are drawn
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
