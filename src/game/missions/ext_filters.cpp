// Which objects a script event acts on: a place, eight criteria, and how they are joined.
#include "game/missions/ext_runner.h"

#include <algorithm>
#include <cstdlib>

namespace vyr::game {

namespace {

// For a rectangle, a and b are the left and top cell, c and d the right and bottom one, all
// inclusive. For the other shapes a and b name the centre cell, c is the reach and d is not used.
struct Place {
    i64 a, b, c, d;
    int shape; // 0 rectangle, 1 square, 2 circle in cells, 3 circle in pixels
};

} // namespace

// posFlags packs the whole description: bit 0 turns the place on, bit 1 inverts it, bits 2 and 3
// give the shape, and bits 4 to 7 say which of the four numbers are variable numbers instead of
// plain values. 0x15 is thus a square whose first number comes from a variable.
static Place placeOf(const ExtMission& script, const Filter& filter) {
    std::array<i64, 4> p{};
    for (u32 i = 0; i < 4; ++i)
        p[i] = filter.posFlags >> (4 + i) & 1 ? script.variables[filter.pos[i]].value : filter.pos[i];
    return {p[0], p[1], p[2], p[3], filter.posFlags >> 2 & 3};
}

// Takes a point in map pixels; a filter without a place accepts every point. The shift by 5 turns
// pixels into cells of 32, which is what all shapes but the pixel circle work in.
bool ExtEventRunner::evalFilterPosition(const Filter& filter, int px, int py) const {
    if (!(filter.posFlags & 1)) return true;
    const Place p = placeOf(script, filter);
    const i64 x = px >> 5;
    const i64 y = py >> 5;
    bool inside = false;
    switch (p.shape) {
    case 0: inside = p.a <= x && x <= p.c && p.b <= y && y <= p.d; break;
    // The reach counts cells on each side of the centre, so a reach of 2 covers five by five
    // cells.
    case 1: inside = std::abs(x - p.a) <= p.c && std::abs(y - p.b) <= p.c; break;
    default: {
        // The pixel circle is measured from the middle of the centre cell: for cell 4 that is 4 *
        // 32 + 16 = 144, so a point at 144 has a distance of 0.
        const i64 dx = p.shape == 2 ? x - p.a : px - 32 * p.a - 16;
        const i64 dy = p.shape == 2 ? y - p.b : py - 32 * p.b - 16;
        inside = static_cast<u32>(dx * dx + dy * dy) <= static_cast<u32>(p.c * p.c);
    }
    }
    return inside != ((filter.posFlags & 2) != 0);
}

// Gives the inclusive range of cells that a caller has to visit for this filter. It only narrows
// the search; the exact shape is still decided by evalFilterPosition.
void ExtEventRunner::boundsForPosFilter(const Filter& filter, int& x0, int& y0, int& x1, int& y1) const {
    i64 left = 0, top = 0, right = world.width - 1, bottom = world.height - 1;
    // Only a place that is on and not inverted limits the range. An inverted one matches outside
    // its shape, so the whole map must be visited.
    if ((filter.posFlags & 3) == 1) {
        const Place p = placeOf(script, filter);
        if (p.shape == 0) {
            left = p.a;
            top = p.b;
            right = p.c;
            bottom = p.d;
        } else {
            // Rounding down loses no cell when cell centres are tested, as tileMatches and
            // crateMatches do, because centres lie whole multiples of 32 pixels apart: a radius of
            // 40 reaches one cell further, 20 none.
            const i64 r = p.shape == 3 ? p.c / 32 : p.c;
            left = p.a - r;
            top = p.b - r;
            right = p.a + r;
            bottom = p.b + r;
        }
    }
    // The limits differ by one at each end so that a place wholly off the map gives an empty
    // range. On a map 64 wide, columns 70 to 80 become 64 to 63, and -5 to -2 become 0 to -1.
    x0 = static_cast<int>(std::clamp<i64>(left, 0, world.width));
    y0 = static_cast<int>(std::clamp<i64>(top, 0, world.height));
    x1 = static_cast<int>(std::clamp<i64>(right, -1, world.width - 1));
    y1 = static_cast<int>(std::clamp<i64>(bottom, -1, world.height - 1));
}

// Operator 0 is "and", so two zero bytes join all eight criteria with "and".
static constexpr std::array<u8, 2> kAllMustHold{};

// Whole maps are asked one filter, so its answers are kept.
bool ExtEventRunner::evalExpression(const Filter& filter, const std::array<bool, 8>& criteria) {
    if (filter.operators == kAllMustHold) return std::ranges::find(criteria, false) == criteria.end();
    // The answer depends on nothing but the operators and the eight truth values, so filters with
    // equal operators can share the table. It must be emptied when the operators change; -1 marks
    // an answer not worked out yet.
    if (filter.operators != joinedFor) {
        joinedFor = filter.operators;
        joinedAnswers.fill(-1);
    }
    u32 held = 0;
    // Packs the truth values into a number from 0 to 255, criterion 0 in the lowest bit: if only
    // criteria 0 and 2 hold, the entry is 5.
    for (u32 i = 0; i < 8; ++i) held |= static_cast<u32>(criteria[i]) << i;
    i8& answer = joinedAnswers[held];
    if (answer < 0) answer = joinCriteria(filter, criteria);
    return answer != 0;
}

bool ExtEventRunner::joinCriteria(const Filter& filter, const std::array<bool, 8>& criteria) {
    std::array<bool, 8> value = criteria;
    std::array<int, 7> op{};
    // Seven operators of two bits each stand between the eight values, the lowest bits first. Odd
    // ones mean "or", even ones "and", and a higher number binds tighter. Bytes 4 and 0 therefore
    // mean A and (B or C) and D, and so on to H.
    for (u32 i = 0; i < 7; ++i) op[i] = (filter.operators[0] | filter.operators[1] << 8) >> (2 * i) & 3;
    u32 count = 8;
    for (int level = 3; level >= 0; --level)
        for (u32 i = 0; i + 1 < count;) {
            if (op[i] != level) {
                ++i;
                continue;
            }
            // The joined value takes the left place and the rest moves down by one. i stays where
            // it is, because the operator that has moved up to it may be of the same level; this
            // joins equal operators from left to right.
            value[i] = level & 1 ? value[i] || value[i + 1] : value[i] && value[i + 1];
            for (u32 j = i; j + 2 < count; ++j) {
                value[j + 1] = value[j + 2];
                op[j] = op[j + 1];
            }
            --count;
        }
    return value[0];
}

// Tests the eight criteria of a filter with f(kind, negate, atLeast, value) and joins the answers.
template<class F> static bool joined(ExtEventRunner& runner, const Filter& filter, F test) {
    std::array<bool, 8> results{};
    results.fill(true);
    for (u32 i = 0; i < 8; ++i) {
        // Only a byte that is wholly zero is skipped, which leaves its result true.
        if (filter.criterion[i] == 0) continue; // always holds
        const int value = filter.valueFromVariable >> i & 1
                              ? runner.script.variables[filter.criterionValue[i]].value
                              : filter.criterionValue[i];
        // The low six bits are the kind, 0x40 negates the test and 0x80 is passed on as atLeast.
        // 0xC1 is kind 1 with both.
        const u8 c = filter.criterion[i];
        results[i] = test(c & 0x3f, (c & 0x40) != 0, (c & 0x80) != 0, value);
        // One failure settles the answer only if everything is joined by "and"; with an "or" among
        // the operators the remaining criteria still count.
        if (!results[i] && filter.operators == kAllMustHold) return false;
    }
    return runner.evalExpression(filter, results);
}

bool ExtEventRunner::unitMatches(const Filter& filter, Unit& u, int side) {
    return evalFilterPosition(filter, pixelOf(u.x), pixelOf(u.y)) &&
           joined(*this, filter, [&](int kind, bool negate, bool atLeast, int value) {
               return unitCriteria(u, side, kind, negate, atLeast, value);
           });
}

bool ExtEventRunner::buildingMatches(const Filter& filter, Building& b, int side) {
    // The point tested lies 16 pixels right of the building's x and is raised by the template's
    // pixelHeight. With a y of 192 pixels and a height of 64 it is at 144, the middle of row 4.
    return evalFilterPosition(filter, pixelOf(b.x) + 16,
                              pixelOf(b.y) + 16 - world.templateOf(b).pixelHeight) &&
           joined(*this, filter, [&](int kind, bool negate, bool atLeast, int value) {
               return buildingCriteria(b, side, kind, negate, atLeast, value);
           });
}

bool ExtEventRunner::tileMatches(const Filter& filter, int x, int y) {
    // onMap comes first so that the criteria are asked only about cells that exist.
    return world.onMap(x, y) && evalFilterPosition(filter, x * 32 + 16, y * 32 + 16) &&
           joined(*this, filter, [&](int kind, bool negate, bool atLeast, int value) {
               return tileCriteria(x, y, kind, negate, atLeast, value);
           });
}

bool ExtEventRunner::crateMatches(const Filter& filter, const Crate& crate) {
    // An inactive crate is refused before the criteria, so a negated criterion cannot match it
    // either.
    return crate.active && evalFilterPosition(filter, crate.x * 32 + 16, crate.y * 32 + 16) &&
           joined(*this, filter, [&](int kind, bool negate, bool atLeast, int value) {
               const int type = static_cast<int>(crate.type);
               const auto test = [&] {
                   switch (kind) {
                   case 0: return true;
                   case 1: return compared(type, value, atLeast);
                   case 2: return compared(crate.stage, value, atLeast);
                   // Values 1 and 2 both accept types 7 to 10; other values fail before negation
                   // is applied.
                   case 3: return (value == 1 || value == 2) && type >= 7 && type <= 10;
                   case 4:
                   case 9: return compared(0, value, atLeast);
                   case 5: return false;
                   case 6: return compared(crate.respawns, value, atLeast);
                   case 7: return compared(crate.timer, value, atLeast);
                   case 8: return compared(static_cast<u32>(crate.timer) / 100, value, atLeast);
                   // Kinds from 10 up are asked of the cell the crate lies on, with 10 taken off:
                   // kind 12 becomes tile check 2. Negation is not passed along, as it is applied
                   // once to the final result.
                   default: return tileCheck(crate.x, crate.y, kind - 10, atLeast, value);
                   }
               };
               return test() != negate;
           });
}

bool ExtEventRunner::bulletMatches(const Filter& filter, const Bullet& b) {
    return evalFilterPosition(filter, pixelOf(b.x), pixelOf(b.y)) &&
           joined(*this, filter, [&](int kind, bool negate, bool atLeast, int value) {
               const auto& traits = world.weaponTemplate(static_cast<int>(b.weapon));
               const auto test = [&] {
                   switch (kind) {
                   case 0: return true;
                   case 1: return compared(b.weapon, value, atLeast);
                   // A value other than 0 accepts every weapon, and 0 only those with antiAir set.
                   case 2: return value != 0 || traits.antiAir != 0;
                   case 3: return compared(b.scriptTag, value, atLeast);
                   case 4: return compared(traits.damage, value, atLeast);
                   case 5: return compared(static_cast<i32>(traits.range), value, atLeast);
                   case 6: return compared(traits.speed, value, atLeast);
                   case 7: return compared(traits.warhead, value, atLeast);
                   case 8: return compared(traits.hitExplosion, value, atLeast);
                   case 9: return compared(static_cast<i8>(traits.trailExplosion), value, atLeast);
                   // The value is a bit number here, kept within 0 to 31, and atLeast has no
                   // effect.
                   case 10: return (b.flags >> (value & 31) & 1) != 0;
                   case 11: return compared(b.ticksLeft, value, atLeast);
                   case 12: return compared(b.dxStep, value, atLeast);
                   case 13: return compared(b.dyStep, value, atLeast);
                   // Slots are compared as signed half words, so a stored 0xffff matches a script
                   // value of -1.
                   case 14: return compared(static_cast<i16>(b.sourceSlot), value, atLeast);
                   case 15: return compared(static_cast<i16>(b.targetSlot), value, atLeast);
                   case 16: return compared(b.targetSide, value, atLeast);
                   case 17: return compared(b.targetX / 32, value, atLeast);
                   case 18: return compared(b.targetY / 32, value, atLeast);
                   case 19: return compared(b.z, value, atLeast);
                   case 20: return compared(b.frame, value, atLeast);
                   default: return compared(0, value, atLeast);
                   }
               };
               return test() != negate;
           });
}

bool ExtEventRunner::explosionMatches(const Filter& filter, const Explosion& e) {
    return evalFilterPosition(filter, pixelOf(e.x), pixelOf(e.y)) &&
           joined(*this, filter, [&](int kind, bool negate, bool atLeast, int value) {
               const auto test = [&] {
                   switch (kind) {
                   case 0: return true;
                   case 1: return compared(e.type, value, atLeast);
                   case 2: return compared(e.scriptTag, value, atLeast);
                   case 3: return (e.flags >> (value & 31) & 1) != 0;
                   case 4: return compared(e.frame, value, atLeast);
                   case 5: return compared(e.countdown, value, atLeast);
                   case 6: return compared(e.z, value, atLeast);
                   // An unknown kind compares 0 with the script's value, so it can still hold,
                   // unlike in sideMatches, where it fails.
                   default: return compared(0, value, atLeast);
                   }
               };
               return test() != negate;
           });
}

// Sides have no place, so only the criteria count. The side indexes the arrays directly and must
// be 0 to 7.
bool ExtEventRunner::sideMatches(const Filter& filter, int side) {
    const Side& s = world.sides[static_cast<u32>(side)];
    const int player = world.playerSide();
    const auto relation = [&](int other) {
        return world.alliance[static_cast<u32>(side)][static_cast<u32>(other) & 7];
    };
    return joined(*this, filter, [&](int kind, bool negate, bool atLeast, int value) {
        const auto test = [&] {
            switch (kind) {
            case 0: return true;
            case 1: return compared(side, value, atLeast);
            case 2: {
                // Under mpRules the co-op partner is reported with the player's house, not with
                // its own.
                const bool partner = world.mpRules && world.coopPartner == side;
                return compared(partner ? world.sides[static_cast<u32>(player)].house : s.house, value,
                                atLeast);
            }
            case 3: return compared(s.techLevel, value, atLeast);
            case 4:
                switch (value) {
                case 0: return side == player;
                case 1:
                case 2:
                // Values 1 to 3 stand for the alliance entries 0 to 2, seen from this side towards
                // the player. Kinds 5 to 7 below ask for the same three entries, but towards the
                // side named by the value.
                case 3: return relation(player) == value - 1;
                case 4: return world.aiActive(side);
                case 5: return s.present;
                case 6: return world.unitsExistFor(side);
                case 7: return world.buildingsExistFor(side);
                default: return false;
                }
            case 5:
            case 6:
            case 7: return relation(value) == kind - 5;
            // Added in 64 bits so that two large amounts cannot overflow.
            case 8: return compared(i64{s.credits} + s.spice, value, atLeast);
            case 9: return compared(s.spice, value, atLeast);
            case 10: return compared(s.credits, value, atLeast);
            case 11: return compared(s.storage, value, atLeast);
            case 12: return compared(s.powerPercent, value, atLeast);
            case 13: return compared(s.powerOutput, value, atLeast);
            case 14: return compared(s.powerDrain, value, atLeast);
            case 15:
            case 16:
            case 17: {
                const u32 type = static_cast<u32>(value) & 0xff;
                // Kinds 15, 16 and 17 ask for an upgrade level of at least 1, 2 and 3. The type is
                // checked first because it indexes upgradeLevel.
                return type < kBuildingTypes && s.upgradeLevel[type] >= kind - 14;
            }
            case 18: return compared(s.spiceHarvested, value, atLeast);
            case 19: return compared(s.unitCount, value, atLeast);
            case 20: return compared(s.buildingCount, value, atLeast);
            case 21: return compared(s.unitsLost, value, atLeast);
            case 22: return compared(s.buildingsLost, value, atLeast);
            case 23: return compared(s.unitsKilled, value, atLeast);
            case 24: return compared(s.buildingsKilled, value, atLeast);
            default: return false;
            }
        };
        return test() != negate;
    });
}

} // namespace vyr::game
