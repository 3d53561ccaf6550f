// Marks that answer an order: puffs in the original look, drawn marks in the others.
#pragma once

#include <SDL3/SDL_render.h>

#include <array>
#include <cstdint>
#include <functional>
#include <vector>

namespace vyr::game {
class World;
} // namespace vyr::game

namespace vyr::render {

class OrderFeedback {
public:
    struct Puff {
        std::int32_t x = 0, y = 0;    // world pixels
        std::int32_t frame = 1 << 30; // free when not below puffFrameCount
        std::int32_t tick = 0;
    };
    enum class Mark : std::uint8_t { Move, AttackCell, AttackUnit, AttackBuilding, AttackMove, Outside };
    struct Marker {
        Mark kind = Mark::Move;
        float x = 0, y = 0; // world pixels; unused for units and buildings
        std::int32_t targetSide = -1, targetSlot = -1;
        float age = 0; // seconds
    };
    // World pixels to screen pixels; false when the point cannot be shown.
    using ToScreen = std::function<bool(float worldX, float worldY, float& screenX, float& screenY)>;

    void addPuff(int x, int y);
    void addMove(float x, float y, bool attackCell);
    void addAttackMove(float x, float y);
    void addAttackUnit(int side, int slot);
    void addAttackBuilding(int side, int slot);
    void addOutside(float x, float y);
    void hoverOutside(float x, float y);
    void update(double seconds); // once a frame, not while the game is paused
    void stepPuffs();            // one step of 1/60 s
    void clear();
    void drawModern(SDL_Renderer* renderer, const game::World& world, const ToScreen& toScreen) const;

    std::array<Puff, 10> puffs{};
    std::int32_t puffFirstFrame = -1; // sprite frame; -1: the game data has no puff
    std::int32_t puffFrameCount = 0;
    double puffClock = 0; // seconds not yet turned into steps
    std::vector<Marker> markers;
    float hoverX = 0, hoverY = 0;
    float hoverTime = 0; // seconds it still shows

private:
    void addTarget(Mark kind, int side, int slot);
};

} // namespace vyr::render
