// Draws the animals into the 2D battlefield. Each is posed and turned into a picture only when its last one
// has grown old; the pictures lie in one texture.
#pragma once

#include "render/battlefield/camera.h"
#include "render/drawing.h"
#include "render/wildlife/critter_painter.h"
#include "render/wildlife/wildlife.h"

#include <array>
#include <cstdint>
#include <unordered_map>
#include <vector>

namespace vyr::render {

// Pictures by animal, kept until nobody has looked at them for 90 frames.
class WildSpriteCache {
public:
    struct Entry : CritterPicture {
        int idleFrames = 0;
        bool awaited = false; // the helper draws its successor
        bool renewed = false; // not in the atlas yet
    };

    Entry* find(std::uint32_t seed, bool isShadow);
    void endFrame();

    std::vector<Entry> entries;
};

class WildlifeSprites {
public:
    enum class Pass { Ground, Air };

    explicit WildlifeSprites(SDL_Renderer* renderer) : renderer_(renderer) {}
    // Ground first: it prepares all pictures of the frame; Air draws those that fly. `sun` points to the sun.
    void draw(const Wildlife& wildlife, const game::World& world, const Camera& camera, int w, int h,
              Pass pass, const std::array<float, 3>& sun, float highlight);

private:
    struct Slot { // of the atlas
        int x = 0, y = 0, width = 0, height = 0;
    };
    struct Quad {
        Slot from;
        float x, y; // on the screen, whole pixels
        float alpha;
    };
    struct Frame { // what one ground pass is about
        const Wildlife& wildlife;
        const game::World& world;
        const Camera& camera;
        float w, h;
        WildView view;
        float detail;
        float shadowX, shadowZ; // where a point one pixel high throws its shadow

        bool onScreen(float x, float y, float reach) const;
    };

    void prepareAtlas();
    void takePictures();
    void forget();
    bool queueAll(Frame& frame); // false: the atlas is full
    bool queue(Frame& frame, const Wildlife::Critter& critter, bool isShadow, float x, float y,
               std::vector<Quad>& quads);
    bool pack(std::uint64_t key, const WildSpriteCache::Entry& picture, bool unchanged, Slot& slot);
    void upload();
    void drawQuads(const std::vector<Quad>& quads);

    void drawMarks(const Frame& frame);
    void drawGrains(const Frame& frame);
    void ellipse(float x, float y, float radiusX, float radiusY, float angle, SDL_FColor colour, int segments,
                 float core = 0);
    void flush();

    SDL_Renderer* renderer_;
    TexturePtr atlas_;
    std::vector<std::uint8_t> staging_; // a copy of the atlas
    CritterPainter painter_;
    WildSpriteCache cache_;
    float zoom_ = 0, highlight_ = 0; // that the pictures were made for
    wild::V3 sun_;
    std::vector<Quad> groundQuads_, shadowQuads_, airQuads_;
    int cursorX_ = 0, shelfY_ = 0, shelfHeight_ = 0;
    std::unordered_map<std::uint64_t, Slot> slots_;
    SDL_Rect dirty_{}; // of the atlas, in this frame
    std::vector<SDL_Vertex> vertices_;
};

} // namespace vyr::render
