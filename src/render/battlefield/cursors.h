// The game's animated mouse pointers, as pointers of the system where it can show them, else drawn by the
// game.
#pragma once

#include "render/sprites/sprite_cache.h"

#include <SDL3/SDL_mouse.h>
#include <SDL3/SDL_render.h>

#include <cstdint>
#include <memory>
#include <string>
#include <unordered_map>

namespace vyr::formats {
struct R16File;
} // namespace vyr::formats

namespace vyr::render {

// In the order of the pictures.
enum class Cursor : std::uint8_t {
    Arrow,
    Move,
    Attack,
    NoMove,
    Enter,
    Select,
    RadarMove,
    NoSell,
    NoRepair,
    AirStrike,
    Sell,
    Repair,
    Deploy,
    NoDeploy,
    ScrollN,
    ScrollNE,
    ScrollE,
    ScrollSE,
    ScrollS,
    ScrollSW,
    ScrollW,
    ScrollNW,
    NoScrollN,
    NoScrollNE,
    NoScrollE,
    NoScrollSE,
    NoScrollS,
    NoScrollSW,
    NoScrollW,
    NoScrollNW,
    DeathHand,
    Sabotage,
    InfantryMove,
};
inline constexpr int kCursors = 33;
const char* cursorName(Cursor cursor);

class CursorRenderer {
public:
    // Reads the pointer file; throws when it cannot be read or holds too few pictures.
    CursorRenderer(SDL_Renderer* renderer, const std::string& path);
    ~CursorRenderer();
    CursorRenderer(const CursorRenderer&) = delete;
    CursorRenderer& operator=(const CursorRenderer&) = delete;

    // Makes it the system's pointer; false when the game must draw it itself.
    bool showSystem(Cursor cursor, float uiScale, bool hq, float displayScale);
    // Draws it with its hotspot at a point of the render output.
    void draw(Cursor cursor, float x, float y, float scale, bool hq);

private:
    SDL_Cursor* makeSystem(Cursor cursor, float uiScale, bool hq, float displayScale) const;

    std::unordered_map<std::uint64_t, SDL_Cursor*> systemCursors_; // null: could not be made
    SDL_Cursor* current_ = nullptr;
    SDL_Renderer* renderer_;
    std::unique_ptr<formats::R16File> frames_;
    HouseColours colours_{};
    std::unique_ptr<SpriteCache> sprites_;
    std::uint64_t startTicks_ = 0; // milliseconds
};

} // namespace vyr::render
