// The open cells of a best-first search, smallest estimate first; among equals the one nearest to the goal,
// then the first one of the map. Estimates never fall below the last one taken, so a cell lies in the
// row of its estimate and only the row in use is kept in order.
#pragma once

#include "game/world/types.h"

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <vector>

namespace vyr::game {

inline constexpr int kStraight = 10; // what a step costs
inline constexpr int kDiagonal = 14;

// What the way from one cell to another costs at least.
inline int leastCost(int x0, int y0, int x1, int y1) {
    const int dx = std::abs(x0 - x1), dy = std::abs(y0 - y1);
    return kStraight * std::max(dx, dy) + (kDiagonal - kStraight) * std::min(dx, dy);
}

class RouteQueue {
public:
    struct Entry {
        int estimate; // of the whole way through the cell
        int left;     // from the cell to the goal
        u8 x, y;
    };

    void start(int estimate) {
        for (std::size_t row = current; row < used; ++row) rows[row].clear();
        base = estimate;
        current = used = 0;
    }
    void push(const Entry& entry) {
        const auto row = static_cast<std::size_t>(entry.estimate - base) / 2; // all estimates are even
        if (row >= rows.size()) rows.resize(row + row / 2 + 64);
        used = std::max(used, row + 1);
        const auto key = static_cast<u32>(entry.left << 16 | entry.y << 8 | entry.x);
        std::vector<u32>& keys = rows[row];
        keys.push_back(key);
        if (row != current) return;
        // In order, smallest last: a new cell mostly belongs near the end.
        auto place = keys.end() - 1;
        for (; place != keys.begin() && place[-1] < key; --place) *place = place[-1];
        *place = key;
    }
    // False when no cell is left.
    bool pop(Entry& entry) {
        while (current < used && rows[current].empty())
            if (++current < used) std::ranges::sort(rows[current], std::greater{});
        if (current >= used) return false;
        std::vector<u32>& row = rows[current];
        const u32 key = row.back();
        entry = {base + 2 * static_cast<int>(current), static_cast<int>(key >> 16), static_cast<u8>(key),
                 static_cast<u8>(key >> 8)};
        row.pop_back();
        return true;
    }

private:
    std::vector<std::vector<u32>> rows;
    std::size_t current = 0, used = 0;
    int base = 0;
};

} // namespace vyr::game
