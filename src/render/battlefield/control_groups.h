// The numbered groups of the player's units, 1 to 10. In a world without multiplayer rules the number lives
// in the unit itself; under multiplayer rules, where it must not touch what the peers compare, in tables
// here.
#pragma once

#include "game/world/side.h"

#include <array>
#include <cstdint>
#include <vector>

namespace vyr::game {
class World;
} // namespace vyr::game

namespace vyr::render {

class ControlGroups {
public:
    static constexpr int kNone = 255;

    // Switching empties the tables.
    void setUseWorld(bool useWorld);
    void clear();

    int groupOf(const game::Unit& unit) const;
    // The selected units of the side become the group.
    void assign(game::World& world, int side, int group);
    // Selects the group's units; with `add` the others stay selected too.
    void select(game::World& world, int side, int group, bool add) const;
    bool used(const game::World& world, int side, int group) const;

private:
    struct Entry {
        std::uint8_t group = kNone;
        std::uint32_t serial = 0; // of the unit; the slot may have been given to another since
    };

    void set(const game::Unit& unit, int group);

    bool useWorld_ = true;
    std::array<std::vector<Entry>, game::kSides> entries_;
};

} // namespace vyr::render
