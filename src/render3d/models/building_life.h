// What moves on a standing building without any help from the game: turbines and fans turn, vanes and flags
// follow the wind, dishes turn while the building works, searchlights sweep at night, and idle turrets look
// around. The moving parts are found by the names of a model's nodes.
#pragma once

#include "formats/data/model3d.h"
#include "game/world/world.h"
#include "render3d/core/game_clock.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace vyr::render3d {

class BuildingLife {
public:
    // Call it for every building model, with all its corners.
    void addModel(const formats::Model3D& model, std::size_t index);
    bool hasDish(std::size_t model) const { return model < models_.size() && models_[model].hasDish; }

    void beginFrame(const game::World& world, float seconds, float night);
    // Appends the matrices of the model's nodes to the palette and returns the number of the first, or -1
    // when nothing moves. `busy`: it is being built or sold. `turretSway` is in radians.
    int pose(const game::World& world, const game::Building& building, const formats::Model3D& model,
             std::size_t index, bool busy, bool hasTurret, std::vector<float>& palette, float& turretSway);
    // How the building's searchlight has turned in this frame, for what hangs on that node of the model; null
    // for all other nodes.
    const formats::Mat4* searchlight(const game::Building& building, std::size_t model, int node) const;

private:
    enum class Kind : std::uint8_t { Rotor, Anemometer, Vane, Dish, Flag, Searchlight };
    struct Spinner {
        std::size_t node = 0;
        int parent = -1; // the nearest spinner above it
        Kind kind = Kind::Rotor;
        int axis = 1;
        float rate = 0;
        float phase = 0;
        int chain = 0; // flags: how many hang above it
        float chainPhase = 0;
        formats::Mat4 rest = formats::Mat4::identity(), back = formats::Mat4::identity();
    };
    struct Moving {
        bool hasDish = false;
        std::vector<Spinner> spinners{};  // after those above them
        std::vector<int> spinnerOfNode{}; // -1: the node rests
    };
    struct State { // of one building
        std::int64_t type = -1, created = 0;
        double rotor = 0, wind = 0, dish = 0; // how far they have turned
        float speed = 0, run = 0, work = 0, beam = 0;
        float sway = 0, idle = 0;
        int facing = -1;
        std::uint32_t litFrame = 0; // in which the searchlight was posed last
        formats::Mat4 searchlight = formats::Mat4::identity();
    };
    static bool classify(const std::string& name, Kind& kind, float& rate);
    static bool findAxis(const formats::Model3D& model, std::size_t index, Spinner& spinner);
    void updateState(const game::World& world, const game::Building& building, bool busy, bool hasTurret,
                     State& state) const;
    void swayTurret(const game::World& world, const game::Building& building, bool busy, double clock,
                    State& state) const;
    float angleOf(const Spinner& spinner, const State& state, const game::Building& building) const;

    std::vector<Moving> models_{};
    std::array<std::vector<State>, game::kSides> states_{}; // by slot
    GameClock gameClock_;
    double clock_ = 0;
    float step_ = 0; // seconds of this frame
    float night_ = 0;
    std::uint32_t frame_ = 0;
};

} // namespace vyr::render3d
