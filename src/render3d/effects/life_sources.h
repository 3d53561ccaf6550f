// Which points of the standing buildings show smoke, lamps and dust in this frame.
#pragma once

#include "game/world/types.h"
#include "render3d/core/model_hook.h"
#include "render3d/effects/cinematic_fx.h"

#include <array>
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

namespace vyr::render3d {

struct View3D;

class LifeSources {
public:
    using Source = CinematicFx::LifeSource;
    using Kind = CinematicFx::LifeKind;

    // Once a frame. `night` is the light's, 0 to 1. What it returns holds until the next call.
    std::span<const Source> collect(const game::World& world, const View3D& view, float night);

private:
    static constexpr std::uint16_t kUnknown = 0xffff;
    struct Site { // of the building at hand
        const game::World& world;
        const View3D& view;
        const game::Building& building;
        std::uint32_t key;
        bool ready; // a unit has just left it
    };

    void watchUnits(const game::World& world, const View3D& view);
    void noteReady(const game::World& world, const View3D& view, const game::Unit& unit);
    std::uint16_t& pointsOf(const View3D& view, const game::Building& building);
    void probe(const game::World& world, const View3D& view, const game::Building& building);
    void addBuilding(const Site& site, std::uint16_t points, float night);
    // Each anchor by itself; `scale` multiplies its size.
    void addEach(const Site& site, std::string_view name, Kind kind, std::uint32_t tag, float scale);
    // All share one key and know how many they are.
    void addGroup(const Site& site, std::string_view name, Source like, std::uint32_t tag);

    std::vector<Source> sources_;
    std::vector<ModelHook::AnchorWorld> anchors_; // scratch
    // By building type, for its usual model and for the other that it may have, whole and damaged: a bit for
    // each name.
    std::array<std::array<std::uint16_t, game::kBuildingTypes>, 4> points_{};
    const ModelHook* pointsFrom_ = nullptr;
    std::uint32_t tick_ = 0;

    std::array<std::vector<std::uint8_t>, game::kSides> unitsSeen_; // type + 1 by slot, 0: none
    bool unitsKnown_ = false;
    std::uint32_t unitsTick_ = 0;
    struct Factory {
        std::uint32_t side, slot;
    };
    std::vector<Factory> ready_;
};

} // namespace vyr::render3d
