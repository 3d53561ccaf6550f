// The modern army layer of one computer player: gathers an army, marches it to a staging point near
// the enemy and attacks. Made for each update; what it remembers lives in the world's ModernAiState.
#pragma once

#include "game/computer/ai_fields.h"
#include "game/world/world.h"

#include <vector>

namespace vyr::game {

class ModernAiController {
public:
    ModernAiController(World& w, int s)
        : world(w), side(s & 7), own(w.sides[static_cast<u32>(s & 7)]), block(w.ai[static_cast<u32>(s & 7)]),
          state(w.modernArmies[static_cast<u32>(s & 7)]), templates(w.templates()) {}

    World& world;
    int side;
    Side& own;
    AiBlock& block;
    ModernAiState& state;
    const formats::Templates& templates;
    std::vector<Unit*> army;
    struct Threat { // an enemy that can fight
        i32 x, y;
        i64 worth;
    };
    std::vector<Threat> threats;

    // ---------------------------------------------------------------- modern_army.cpp

    void update();
    bool ensureGroup();
    void absorb();
    void collect();
    bool chooseTarget();
    bool sideCentre(int targetSide, int& x, int& y) const;
    i64 threatAt(int x, int y, int radius) const;
    void gather(u32 tick);
    bool march(u32 tick, int x, int y);
    void hold(u32 tick);
    void assault();
    void regroup();
    void sendTo(Unit& unit, int x, int y);
    void findThreats();
    void enter(i32 phase, u32 tick);
    void startGathering(u32 tick);
    void startAssault(u32 tick);
    bool isTarget(int other) const; // an enemy with something left
    i64 worth(const Unit& unit) const;
    i64 strength() const; // of the army, at least 1
    PathPoint centre() const;
    bool nearestTarget(int x, int y, bool unitsToo, int& outX, int& outY, int& building) const;
    void takePlaces(const std::vector<PathPoint>& places);
    int inPlace(const std::vector<PathPoint>& places, bool fightersCount) const;

    // ---------------------------------------------------------------- modern_staging.cpp

    void placeStage();
    bool avoidStageThreat(u32 tick);
    // Where no place was found before the enemy's base, the army would gather and stay in one place.
    bool hasStage() const { return state.stageX != state.rallyX || state.stageY != state.rallyY; }
    std::vector<PathPoint> formation(const std::vector<Unit*>& units, int x, int y, int faceX,
                                     int faceY) const;
    std::vector<PathPoint> route(int fromX, int fromY, int toX, int toY) const;
    std::vector<u8> flood(int x, int y, int limit) const;
    int narrowCost(int x, int y) const;
};

} // namespace vyr::game
