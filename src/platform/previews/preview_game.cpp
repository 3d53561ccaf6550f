/*
 * Runs a hidden session into a texture of fixed size and reads finished pictures back from it.
 * After begin(), step() is called until it returns true: it restarts the world, places the camera
 * and then plays and draws a few ticks, a little per call so that the caller is not held up for
 * the whole picture. picture() then cuts the useful part out of the last frame. The helpers load
 * the stripped scene that the constructor takes and save a surface as PNG.
 */
#include "platform/previews/preview_game.h"

#include "formats/data/names.h"
#include "game/world/scenario.h"
#include "platform/base/safefs.h"
#include "render/battlefield/hdr.h"
#include "render/drawn_items.h"

#include <SDL3/SDL_events.h>

#include <algorithm>
#include <array>
#include <stdexcept>
#include <utility>

namespace vyr::platform {

namespace {

constexpr int kTicksAhead = 45; // the armies meet
constexpr int kTicksDrawn = 10; // then smoke, tracks and lights build up
constexpr int kSmallestCut = 65;
constexpr int kNoWorld = -2, kNoView = -1; // in place of ticks

// In the order of PreviewShot, whose value is the index; each row is x, y, zoom, tilt and yaw.
constexpr std::array<PreviewGame::View, 4> kViews{{
    {288, 256, 1.0f, 50, 14},
    {192, 160, 1.6f, 48, 18},
    {400, 352, 2.0f, 46, 24},
    {512, 496, 1.4f, 52, 30},
}};

SessionConfig previewConfig() {
    SessionConfig config;
    config.previewFlag = true;
    config.ticks = kTicksAhead;
    config.fixedView = true;
    config.fixedViewWidth = PreviewGame::kWidth;
    config.fixedViewHeight = PreviewGame::kHeight;
    return config;
}

// What would change the picture's frame, not the battlefield, is the same in all of them.
Settings drawnSettings(const Settings& wanted) {
    Settings settings = wanted;
    settings.touchLayout = 2;
    settings.classicView = 0;
    settings.resolution = settings.uiScale = "auto";
    settings.resolution3d = 100;
    settings.fullscreen = false;
    return settings;
}

// The width without the black columns at the right, where the map ends; at least half.
int litWidth(SDL_Surface& picture) {
    const auto black = [&](int x, int y) {
        Uint8 r = 0, g = 0, b = 0;
        SDL_ReadSurfacePixel(&picture, x, y, &r, &g, &b, nullptr);
        return r + g + b == 0;
    };
    // Goes from the right edge inwards and looks at every second row. The first pixel that is not
    // pure black ends the search, so in a picture 500 wide with light at column 479 the result is
    // 480.
    for (int x = picture.w - 1; x >= picture.w / 2; --x)
        for (int y = 0; y < picture.h; y += 2)
            if (!black(x, y)) return x + 1;
    return picture.w / 2;
}

} // namespace

std::unique_ptr<GameData> loadPreviewScene(const std::string& dataDir) {
    GameStart start;
    start.map = formats::names::kPreviewMap;
    start.title = "Preview";
    auto data = std::make_unique<GameData>(loadGameData(dataDir, start));
    constexpr std::uint16_t kMostSpice = 2, kNothing = 0xffff;
    // Values up to 2 and the empty mark stay; all others become 0 before the scenario is built
    // from these cells.
    for (formats::MapCell& cell : data->map.cells)
        if (cell.special > kMostSpice && cell.special != kNothing) cell.special = 0;
    // Without events, conditions and timer the mission cannot step into the battle. This has to
    // happen before buildScenario, which reads the mission.
    formats::MisFile& mission = data->mission;
    mission.events.clear();
    mission.conditions.clear();
    mission.extEvents.clear();
    mission.extConditions.clear();
    mission.hasExtension = false;
    mission.extEventCount = mission.extConditionCount = 0;
    mission.timer = -1;
    data->scenario = game::buildScenario(data->map, data->mission, data->templates, data->tileData);
    data->music.clear();
    return data;
}

// SDL_HasEvent leaves the event in the queue, so later calls and other readers still find it.
bool toldToEnd() {
    SDL_PumpEvents();
    return SDL_HasEvent(SDL_EVENT_QUIT);
}

// The PNG is made in memory first, so a failed encoding never touches the file. On failure bytes
// stays empty, which is what the last line tests.
bool savePreview(SDL_Surface& picture, const std::string& file, std::string& error) {
    SDL_IOStream* const png = SDL_IOFromDynamicMem();
    std::vector<std::uint8_t> bytes;
    if (png && SDL_SavePNG_IO(&picture, png, false)) {
        // The memory belongs to the stream and goes with it, so it is copied before SDL_CloseIO.
        // The stream's position after writing is the length of the PNG.
        const void* data = SDL_GetPointerProperty(SDL_GetIOProperties(png),
                                                  SDL_PROP_IOSTREAM_DYNAMIC_MEMORY_POINTER, nullptr);
        const auto* first = static_cast<const std::uint8_t*>(data);
        bytes.assign(first, first + SDL_TellIO(png));
    } else {
        error = SDL_GetError();
    }
    if (png) SDL_CloseIO(png);
    return !bytes.empty() && writeFileAtomic(file, bytes, error);
}

PreviewGame::PreviewGame(SDL_Renderer* renderer, render::TextRenderer& text, std::unique_ptr<GameData> scene,
                         const Settings& settings)
    : renderer_(renderer), ui_(renderer), settings_(drawnSettings(settings)),
      target_(render::createTargetTexture(renderer, kWidth, kHeight, "example pictures")) {
    if (!target_) throw std::runtime_error(std::string("no render target: ") + SDL_GetError());
    ui_.textRenderer = &text;
    session_ =
        std::make_unique<Session>(renderer_, std::move(scene), settings_, nullptr, nullptr, previewConfig());
    session_->fixedFrameSeconds = 1.0 / 20; // a tick
}

// Only notes what is wanted; the work starts with the next step(). The session was built on
// settings_ and sees the new values there. view is cleared, so a caller's own view lasts for one
// picture.
void PreviewGame::begin(const Settings& settings, PreviewShot shot) {
    settings_ = wholeSettings ? settings : drawnSettings(settings);
    shot_ = shot;
    view.reset();
    ticks_ = kNoWorld;
}

// One stage per call, with ticks_ as the state: kNoWorld, kNoView, then 0 to 9. When no models
// have to be waited for, a picture takes 12 calls: the restart, the camera and ten ticks, the last
// of which returns true.
bool PreviewGame::step() {
    // While models are being read no tick passes, so slow loading does not use up the ten drawn
    // ticks and leave models out of the picture.
    if (ticks_ != kNoWorld && session_->readsModels()) {
        session_->syncGraphics();
        return false;
    }
    if (ticks_ == kNoWorld) {
        session_->restart();
        ticks_ = kNoView;
        return false;
    }
    if (ticks_ == kNoView) {
        draw(); // takes over the look, which the view's place depends on
        const View& from = view ? *view : kViews.at(static_cast<std::size_t>(shot_));
        session_->previewCamera(from.x, from.y, from.zoom, from.tilt, from.yaw);
        ticks_ = 0;
        return false;
    }
    session_->previewTick();
    draw();
    return ++ticks_ >= kTicksDrawn;
}

void PreviewGame::drawBetween(float part) {
    session_->previewBetween(static_cast<double>(part));
    draw();
}

void PreviewGame::draw() {
    // Makes the texture stand in for the screen during one frame and puts everything back, also
    // when rendering throws. The list of drawn items is taken away meanwhile, so the hidden frame
    // does not mix with that of the visible one.
    class AsScreen {
    public:
        AsScreen(SDL_Renderer* renderer, SDL_Texture* texture)
            : screen_(render::screenTarget()), drawn_(std::exchange(render::gDrawnItems, nullptr)),
              target_(renderer, texture) {
            render::setScreenTarget(texture);
        }
        ~AsScreen() {
            render::setScreenTarget(screen_);
            render::gDrawnItems = drawn_;
        }
        AsScreen(const AsScreen&) = delete;
        AsScreen& operator=(const AsScreen&) = delete;

    private:
        SDL_Texture* screen_;
        std::vector<render::DrawnItem>* drawn_;
        render::RenderTargetGuard target_;
    };
    const AsScreen screen(renderer_, target_.get());
    ui_.beginFrame();
    session_->render(ui_);
    if (over) over(ui_);
    ui_.endFrame();
}

// --- Reading it back ---------------------------------------------------------------------------------------

PreviewPicture PreviewGame::readBack(const SDL_Rect& area) const {
    // Reads from whatever target the renderer has at the moment, so the caller must have set
    // target_. Either a failed read or a failed conversion leaves picture null and ends in the
    // exception.
    const PreviewPicture read(SDL_RenderReadPixels(renderer_, &area));
    PreviewPicture picture(read ? SDL_ConvertSurface(read.get(), SDL_PIXELFORMAT_ARGB8888) : nullptr);
    if (!picture) throw std::runtime_error(std::string("read back failed: ") + SDL_GetError());
    return picture;
}

PreviewPicture PreviewGame::picture(bool watermark) {
    const render::RenderTargetGuard target(renderer_, target_.get());
    SDL_Rect area{0, 0, kWidth, kHeight};
    if (shot_ != PreviewShot::Overview) {
        const SDL_Rect field = session_->battlefieldRect();
        SDL_Rect both;
        // All shots but Overview show the battlefield alone. If less than 65 pixels of it lie
        // within the frame in either direction, the whole frame is kept.
        if (SDL_GetRectIntersection(&area, &field, &both) && both.w >= kSmallestCut && both.h >= kSmallestCut)
            area = both;
    }
    PreviewPicture picture = readBack(area);
    if (shot_ != PreviewShot::Overview) {
        const int width = litWidth(*picture);
        // Black edges of up to 8 columns are left alone. With an area 500 wide, a lit width of 480
        // is cut and read again, while 495 stays.
        if (width < area.w - 8) {
            area.w = width;
            picture = readBack(area);
        }
    }
    if (!watermark) return picture;
    // Drawn only after the cut is known, since it sits at the right edge of the area. It goes into
    // target_ itself, hence the second reading, and stays there until the next draw().
    drawWatermark(area);
    return readBack(area);
}

void PreviewGame::drawWatermark(const SDL_Rect& area) {
    constexpr const char* kCredit = "Original art of Torvana";
    constexpr float kSize = 12;
    if (!ui_.fontRegular) return;
    const float width = ui_.fontRegular->width(kCredit, kSize);
    // For an area of 640 x 400 and a text 120 wide, the text starts at 514, 384 and its dark box
    // reaches from 510 to 638, inside the picture.
    const float x = static_cast<float>(area.x + area.w) - width - 6,
                y = static_cast<float>(area.y + area.h - 16);
    ui_.fill({x - 4, y - 1, width + 8, 14}, 0x5a000000);
    ui_.fontRegular->draw(kCredit, x + 1, y + 1, kSize, 0x96000000);
    ui_.fontRegular->draw(kCredit, x, y, kSize, 0xbecde1eb);
}

} // namespace vyr::platform
