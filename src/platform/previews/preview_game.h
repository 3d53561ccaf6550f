// The hidden game behind the example pictures: the ground of one map with a small battle on it.
#pragma once

#include "platform/previews/preview_keys.h"
#include "platform/session/session.h"
#include "render/drawing.h"

#include <functional>
#include <memory>
#include <optional>
#include <string>

namespace vyr::platform {

// A change of the battle or its views makes all older pictures useless.
inline constexpr int kPreviewSceneVersion = 2;

// The map's ground without what stands on it. Any thread; throws when a file is missing or damaged.
std::unique_ptr<GameData> loadPreviewScene(const std::string& dataDir);

struct SurfaceDeleter {
    void operator()(SDL_Surface* surface) const { SDL_DestroySurface(surface); }
};
using PreviewPicture = std::unique_ptr<SDL_Surface, SurfaceDeleter>;
bool toldToEnd(); // Ctrl+C, SIGTERM: for runs that make files for minutes and look at no events
bool savePreview(SDL_Surface& picture, const std::string& file, std::string& error); // as PNG

class PreviewGame {
public:
    static constexpr int kWidth = 640, kHeight = 400;

    // Throws when the game cannot be built.
    PreviewGame(SDL_Renderer* renderer, render::TextRenderer& text, std::unique_ptr<GameData> scene,
                const Settings& settings);

    void begin(const Settings& settings, PreviewShot shot); // a picture; an unfinished one is given up
    bool step();                                            // until it returns true
    PreviewPicture picture(bool watermark);                 // the finished one; throws when it cannot be read
    // For clips: the game itself, another view than the shot's, what is drawn over it, and a frame between
    // two ticks.
    Session& session() { return *session_; }
    struct View {
        float x = 0, y = 0, zoom = 1, tilt = 0, yaw = 0; // world pixels, degrees
    };
    std::optional<View> view;   // set after begin
    bool wholeSettings = false; // set before: also those of the panels
    std::function<void(Ui&)> over;
    void drawBetween(float part);
    bool complete() const { return session_->showsWholeLook(); } // else this machine shows something simpler

private:
    void draw();
    void drawWatermark(const SDL_Rect& area);
    PreviewPicture readBack(const SDL_Rect& area) const;

    SDL_Renderer* renderer_;
    Ui ui_;
    Settings settings_; // the game refers to it
    render::TexturePtr target_;
    std::unique_ptr<Session> session_;
    PreviewShot shot_ = PreviewShot::Overview;
    int ticks_ = 0; // since the battle was set up
};

} // namespace vyr::platform
