// The 27 territories of the campaign on the map, in pixels of a page of 640 x 400. They are numbered from 1.
#pragma once

#include <array>
#include <cstddef>
#include <span>

namespace vyr::game {

// The coordinates are signed because pointInRegion subtracts corners from one another, and those
// differences go below zero.
struct StagePoint {
    int x = 0, y = 0;
    bool operator==(const StagePoint&) const = default;
};

struct RegionShape {
    // Plays no part in the hit test, and it isn't the outline's smallest x and y: the first
    // territory has 1, 72 here while its corners begin at x 0 and y 73.
    StagePoint origin; // top left corner of its picture
    // How many entries of points are in use, at most 7. The entries after them are zero and must
    // not be taken for corners.
    std::size_t corners;
    std::array<StagePoint, 7> points;

    // The span looks into this object, so it must not outlive the shape it came from.
    constexpr std::span<const StagePoint> outline() const { return {points.data(), corners}; }
};

// Neighbours do not share all corners: a few pixels at a border belong to both or to none.
inline constexpr std::array<RegionShape, 27> kTerritoryShapes{{
    {{1, 72}, 5, {{{0, 74}, {64, 73}, {85, 121}, {54, 165}, {0, 175}}}},
    {{1, 166}, 5, {{{0, 175}, {37, 169}, {70, 234}, {49, 270}, {0, 271}}}},
    {{1, 245}, 6, {{{0, 271}, {49, 270}, {63, 247}, {122, 281}, {111, 327}, {0, 328}}}},
    {{34, 136}, 7, {{{38, 169}, {55, 165}, {73, 139}, {121, 147}, {102, 269}, {63, 247}, {70, 235}}}},
    {{63, 71}, 6, {{{64, 73}, {180, 73}, {194, 131}, {120, 147}, {73, 139}, {86, 121}}}},
    {{112, 130}, 5, {{{120, 147}, {194, 131}, {221, 149}, {217, 208}, {113, 201}}}},
    {{101, 198}, 5, {{{113, 202}, {217, 209}, {209, 261}, {122, 281}, {101, 268}}}},
    {{107, 256}, 4, {{{123, 281}, {209, 261}, {219, 327}, {111, 327}}}},
    {{178, 72}, 4, {{{181, 73}, {313, 73}, {221, 149}, {194, 131}}}},
    {{206, 111}, 6, {{{221, 149}, {267, 113}, {304, 175}, {271, 217}, {214, 232}, {217, 208}}}},
    {{203, 210}, 6, {{{214, 232}, {269, 216}, {286, 269}, {280, 327}, {220, 327}, {209, 261}}}},
    {{276, 71}, 5, {{{313, 73}, {396, 73}, {394, 114}, {369, 119}, {283, 99}}}},
    {{264, 101}, 6, {{{282, 100}, {369, 119}, {371, 156}, {324, 189}, {305, 175}, {267, 113}}}},
    {{263, 171}, 5, {{{305, 175}, {364, 218}, {351, 276}, {286, 268}, {271, 217}}}},
    {{275, 267}, 4, {{{286, 269}, {384, 280}, {470, 327}, {280, 327}}}},
    {{313, 109}, 6, {{{369, 119}, {395, 114}, {440, 186}, {364, 218}, {325, 189}, {371, 156}}}},
    {{347, 188}, 6, {{{364, 217}, {440, 188}, {449, 239}, {413, 295}, {384, 280}, {352, 276}}}},
    {{391, 73}, 5, {{{396, 73}, {471, 73}, {482, 132}, {411, 138}, {395, 114}}}},
    {{402, 115}, 5, {{{410, 138}, {518, 130}, {519, 181}, {444, 206}, {441, 188}}}},
    {{435, 178}, 6, {{{445, 207}, {519, 181}, {572, 196}, {566, 227}, {507, 245}, {449, 239}}}},
    {{406, 234}, 5, {{{449, 239}, {507, 245}, {505, 327}, {468, 327}, {412, 295}}}},
    {{470, 73}, 4, {{{471, 73}, {572, 73}, {555, 127}, {483, 132}}}},
    {{517, 126}, 6, {{{517, 130}, {555, 127}, {639, 142}, {639, 172}, {573, 195}, {520, 181}}}},
    {{563, 168}, 5, {{{573, 196}, {639, 172}, {639, 244}, {611, 259}, {566, 288}}}},
    {{501, 227}, 6, {{{508, 246}, {567, 228}, {611, 260}, {573, 290}, {571, 327}, {506, 327}}}},
    {{547, 73}, 4, {{{572, 73}, {639, 73}, {639, 141}, {555, 127}}}},
    {{563, 242}, 5, {{{573, 290}, {611, 260}, {638, 244}, {639, 327}, {570, 327}}}},
}};
inline constexpr int kTerritories = static_cast<int>(kTerritoryShapes.size());

constexpr bool isTerritory(int number) { // any other means none
    return number >= 1 && number <= kTerritories;
}

// Counts the borders between the pixel's middle and the right edge.
constexpr bool pointInRegion(int territory, int x, int y) {
    // Has to come before the table is read: for number 0 the index below would wrap round to a
    // huge value.
    if (!isTerritory(territory)) return false;
    const auto outline = kTerritoryShapes[static_cast<std::size_t>(territory - 1)].outline();
    // Corners are whole numbers, so a middle such as 100.5 is never level with one. An edge thus
    // lies clearly above, below or across the line.
    const double px = x + 0.5, py = y + 0.5;
    bool inside = false;
    // Starting from the last corner makes the first edge the one that closes the outline.
    StagePoint before = outline.back();
    for (const StagePoint& point : outline) {
        // Only an edge with one end above and one below counts, which also keeps the divisor from
        // being zero. For territory 9 and pixel 220, 100, the edge from 194, 131 to 181, 73 is
        // crossed at x 187.2, left of 220.5, and is passed over. The edge from 313, 73 to 221, 149
        // is crossed at 279.7 and flips inside to true.
        if ((before.y > py) != (point.y > py) &&
            px < (py - point.y) * (before.x - point.x) / (before.y - point.y) + point.x)
            inside = !inside;
        before = point;
    }
    return inside;
}

} // namespace vyr::game
