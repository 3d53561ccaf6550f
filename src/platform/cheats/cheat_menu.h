// The cheat panel: seven tabs over a paused game. What it changes goes through the world's cheat orders,
// which wait for the next tick; until then it shows what was ordered.
//
// cheat_menu.cpp draws the panel and the grid of types, cheat_tabs.cpp most tabs, cheat_reinforce.cpp that of
// reinforcements, cheat_placement.cpp what is placed with a click on the battlefield.
#pragma once

#include "platform/ui/ui.h"
#include "render/battlefield/camera.h"
#include "render/sprites/sprite_cache.h"

#include <array>
#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <vector>

namespace vyr::formats {
struct Templates;
} // namespace vyr::formats

namespace vyr::game {
class World;
} // namespace vyr::game

namespace vyr::platform {

class CheatMenu {
public:
    enum class Tab { Money, Tech, Build, Deliver, Reinforce, Spawn, Toggles };
    enum class Result { Stays, Closed, Place }; // Place: the player now clicks on the battlefield

    CheatMenu(const formats::Templates& templates, const render::HouseColours& houseColours)
        : templates_(templates), houseColours_(houseColours) {}

    void open(const game::World& world, int localSide);
    void setTab(const std::string& name); // "money", "spawn-buildings"
    Result frame(Ui& ui, game::World& world, int localSide, render::SpriteCache* sprites, int outputW,
                 int outputH);

    // --- While something is placed: cheat_placement.cpp ----------------------------------------------------
    // Points are in world pixels. False: it cannot stand there. `keep`: the next click places another.
    bool click(game::World& world, float worldX, float worldY, bool keep);
    // The ground of a view: where a map point is seen, and how to paint one of its cells.
    struct Ground {
        std::function<SDL_FPoint(int worldX, int worldY)> screen;
        std::function<void(int cellX, int cellY, bool free, render::Colour fill, render::Colour line)> paint;
        int width = 0; // of the view, screen pixels
    };
    void drawPlacement(Ui& ui, const game::World& world, float worldX, float worldY,
                       const Ground& ground) const;

    bool placing = false;
    // Set at every opening.
    int ticksPerSecond = 20;
    bool* showMarkers = nullptr; // switches of the view; may be null
    bool* shroudOn = nullptr;

private:
    using Counts = std::array<int, 60>; // by unit type
    struct Cell {
        int type = 0;
        bool building = false;
    };
    struct Look {                  // of a cell in the grid
        render::Colour colour = 0; // 0: nothing special
        std::string badge;
    };
    struct Picked {
        int clicked = -1, hovered = -1; // places in the list of cells
    };
    // Sizes of the panel in force while a frame is drawn.
    struct Metrics {
        float unit = 1, text = 1, line = 0, row = 0;
    };

    // cheat_menu.cpp
    std::string sideLabel(const game::World& world, int of, int localSide) const;
    std::string houseOf(const game::World& world, int of) const;
    int shown(int key, int current) const; // what was ordered, else what the world has
    std::string name(const Cell& cell) const;
    std::vector<Cell> unitCells(bool deliverableOnly) const;
    std::vector<Cell> buildingCells() const;
    // Types to pick from; returns what was clicked and what the pointer is on, -1 for none.
    Picked grid(Ui& ui, const game::World& world, const SDL_FRect& area, const std::vector<Cell>& cells,
                float& scroll, render::SpriteCache* sprites, const std::function<Look(const Cell&)>& lookOf);
    void drawCell(Ui& ui, const game::World& world, const SDL_FRect& place, const Cell& cell,
                  render::SpriteCache* sprites, const Look& look) const;
    void hint(Ui& ui, const SDL_FRect& grid, const std::string& text, float gap) const;
    void drawTabs(Ui& ui, const SDL_FRect& panel, float y);
    float help(Ui& ui, const SDL_FRect& area, float y, const char* text) const; // returns the y below it
    // A grid on which units are counted; returns the name of the unit under the pointer.
    std::string countGrid(Ui& ui, const game::World& world, const SDL_FRect& area, float& scroll,
                          render::SpriteCache* sprites, Counts& counts, int& pick, int most);
    // The picked unit's name in the row of buttons at `rowY`, and `under` below the grid. Where the row has
    // no room for names, the picked one stands below the grid while the pointer is elsewhere.
    void pickedName(Ui& ui, const SDL_FRect& grid, float rowY, float room, int pick,
                    const std::string& under) const;

    // cheat_tabs.cpp: those of a scrolled tab return the height they took
    float drawMoney(Ui& ui, game::World& world, const SDL_FRect& area);
    float drawTech(Ui& ui, game::World& world, const SDL_FRect& area);
    float drawToggles(Ui& ui, game::World& world, const SDL_FRect& area);
    void drawBuild(Ui& ui, game::World& world, const SDL_FRect& area, render::SpriteCache* sprites);
    void drawDeliver(Ui& ui, game::World& world, const SDL_FRect& area, render::SpriteCache* sprites);

    // cheat_reinforce.cpp
    bool drawReinforce(Ui& ui, game::World& world, const SDL_FRect& area, render::SpriteCache* sprites);
    void drawPending(Ui& ui, game::World& world, const SDL_FRect& area, float y);
    std::vector<std::uint8_t> reinforceUnits() const;
    std::uint32_t reinforceDelayTicks() const;
    std::string timeText(std::uint32_t ticks) const;

    // cheat_placement.cpp
    bool drawSpawn(Ui& ui, game::World& world, const SDL_FRect& area, render::SpriteCache* sprites);
    SDL_Point placementTile(float worldX, float worldY) const;
    std::string selectionText() const;
    std::string placementHint() const;

    const formats::Templates& templates_;
    const render::HouseColours& houseColours_;
    Metrics m_;

    Tab tab_ = Tab::Money;
    int side_ = -1; // whom the tabs act on
    bool justOpened_ = true;
    float buildScroll_ = 0, deliverScroll_ = 0, spawnScroll_ = 0, reinforceScroll_ = 0;
    float pageScroll_ = 0, pageHeight_ = 0; // of the scrolled tabs
    std::string status_;
    bool statusWantsRunNote_ = false;
    std::map<int, int> ordered_;  // values that the world gets with its next tick, by key
    std::uint32_t orderedAt_ = 0; // tick

    int creditsSlider_ = 100; // hundreds
    bool buildListUnits_ = false;
    Counts deliverCounts_{}, reinforceCounts_{};
    int deliverPick_ = -1, reinforcePick_ = -1;
    int reinforceDelay_ = 0, reinforceEdge_ = 0; // choices
    int pendingPick_ = -1;
    float pendingScroll_ = 0;

    bool placingDrop_ = false; // a reinforcement lands where the player clicks; else something is spawned
    bool spawnBuildings_ = false, layConcrete_ = true;
    int spawnType_ = -1, spawnCount_ = 1;
};

} // namespace vyr::platform
