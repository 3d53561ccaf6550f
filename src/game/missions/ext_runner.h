// The interpreter of extended mission scripts. Made on the stack for each use; the script's own state
// lives in the world's ExtMission. Script bytes may come from another player: every index is checked.
#pragma once

#include "game/missions/script_codes.h"
#include "game/world/world.h"

#include <array>
#include <cstring>

namespace vyr::game {

// Which objects a script event acts on; 24 bytes of an event or condition record.
struct Filter {
    std::array<u8, 4> pos{};
    u8 posFlags = 0;
    u8 valueFromVariable = 0;
    std::array<u8, 2> operators{};
    std::array<u8, 8> criterion{};
    std::array<u8, 8> criterionValue{};
};
static_assert(sizeof(Filter) == 24);

// A number of four bytes in a record of a script.
inline i32 wide(const u8* bytes) {
    i32 value;
    std::memcpy(&value, bytes, sizeof value);
    return value;
}

// What a criterion asks: at least so much, or exactly so much.
constexpr bool compared(i64 measured, int value, bool atLeast) {
    return atLeast ? measured >= value : measured == value;
}

class ExtEventRunner {
public:
    enum class BlockType { TopLevel, Called };

    explicit ExtEventRunner(World& w) : world(w), script(w.mission) {}

    World& world;
    ExtMission& script;
    std::array<bool, 256> results{}; // of the conditions, this tick

    // ---------------------------------------------------------------- ext_runner.cpp

    int findEndMarker(int index);
    void executeRange(int first, int end, BlockType type);
    void executeEvent(int index);
    void callBlock(int index);
    int callDepth = 0;
    int calledEvents = 0;
    // Once a script has looked at this many objects and cells in a tick, or done as much in other ways (about
    // a tenth of a second), its further events wait for the next tick. A guard against endless loops:
    // what the file itself lists fits in many times over.
    static constexpr std::size_t kMostWork = 1u << 23;
    std::size_t work = 0;
    void runOwedEvents();

    // ---------------------------------------------------------------- ext_conditions.cpp

    bool evaluateCondition(int index);
    bool countingCondition(const ExtCondition& condition);

    // ---------------------------------------------------------------- ext_filters.cpp

    bool evalFilterPosition(const Filter& filter, int px, int py) const;
    void boundsForPosFilter(const Filter& filter, int& x0, int& y0, int& x1, int& y1) const;
    bool evalExpression(const Filter& filter, const std::array<bool, 8>& criteria);
    static bool joinCriteria(const Filter& filter, const std::array<bool, 8>& criteria);
    std::array<u8, 2> joinedFor{}; // the operators whose answers these are; -1 is not yet known
    std::array<i8, 256> joinedAnswers{};
    bool unitMatches(const Filter& filter, Unit& unit, int side);
    bool buildingMatches(const Filter& filter, Building& building, int side);
    bool tileMatches(const Filter& filter, int x, int y);
    bool crateMatches(const Filter& filter, const Crate& crate);
    bool bulletMatches(const Filter& filter, const Bullet& bullet);
    bool explosionMatches(const Filter& filter, const Explosion& explosion);
    bool sideMatches(const Filter& filter, int side);

    // ---------------------------------------------------------------- ext_actions.cpp

    void executeAction(int kind, const std::array<i32, 4>& x, const std::array<i32, 4>& y,
                       const std::array<i32, 6>& v, const u8* data, int object);
    // By kind: 0 to 49, 50 to 69, 70 to 79, 80 to 119, and the rest.
    void worldAction(int kind, const std::array<i32, 4>& x, const std::array<i32, 4>& y,
                     const std::array<i32, 6>& v, const u8* data);
    void objectAction(int kind, const std::array<i32, 4>& x, const std::array<i32, 4>& y,
                      const std::array<i32, 6>& v, int object);
    void cellAction(int kind, const std::array<i32, 4>& x, const std::array<i32, 4>& y,
                    const std::array<i32, 6>& v, int object);
    void orderAction(int kind, const std::array<i32, 4>& x, const std::array<i32, 4>& y,
                     const std::array<i32, 6>& v, int object);
    void scriptAction(int kind, const std::array<i32, 4>& x, const std::array<i32, 4>& y,
                      const std::array<i32, 6>& v);
    void changeAiValue(int side, const std::array<i32, 6>& v, int offset);
    void fireAtObject(const std::array<i32, 4>& x, const std::array<i32, 4>& y, int side,
                      const std::array<i32, 6>& v, int resultVariable);
    std::size_t workOf(int kind, const std::array<i32, 4>& x, const std::array<i32, 4>& y,
                       const std::array<i32, 6>& v) const;
    i32 valueOperation(i32 value, i32 operand, int op);
    void setVariable(int index, i32 value);

    // ---------------------------------------------------------------- ext_world.cpp

    void addDelivery(int x, int y, int side, int count, int extra, int tag, int delay, int method,
                     const u8* types);
    void setCash(int side, int op, int value);
    void transferCredits(int side, int op, int amount);
    void unitSpawn(int x, int y, int side, int count, int direction, int tag, const u8* types);
    void randomSpread(int& x, int& y, int spreadX, int spreadY, bool polar);
    void addUnit(int x, int y, int side, int flags, int type, int placement, int direction, int tag,
                 int resultVariable);
    void addBuilding(int x, int y, int side, int flags, int type, int mode, int direction, int tag,
                     int resultVariable);
    void spiceBloom(int x, int y, int radius, int mode, bool ragged);
    void changeMapTile(int x, int y, int tile, int mode);
    void setBuildingUpgrades(int side, int type, int op, int value);
    void airliftUnit(int side, int x, int y, bool ownDestination, int slot);
    void hideTile(int x, int y);
    void hideMap();
    void switchMySide(int side, int flags, bool reveal);
    void refreshSpice(int x, int y, int right, int bottom);
    void layConcrete(const std::array<i32, 4>& x, const std::array<i32, 4>& y, int side, int mask);
    int concreteFor(int side) const;

    // ---------------------------------------------------------------- ext_fields.cpp

    // Writes valueOperation(old, value, op) into the field with that number and width.
    bool unitField(Unit& unit, int width, int number, int op, i32 value);
    bool buildingField(Building& building, int width, int number, int op, i32 value);
    SlotKind slotKind(int side, int slot) const; // a unit, a building or Free
    // Whether a script's orders go to a unit or building. What a player has selected differs from screen to
    // screen, so between several players scripts have a selection of their own.
    auto& chosen(auto& object) const { return world.mpRules ? object.scriptSelected : object.selected; }
    void selectionBackup(int side, bool units, bool buildings);
    template<class Fits, class Give> void forSelectedUnits(int side, Fits fits, Give give);
    void restoreUnitSelection(int side, bool restore);
    void restoreBuildingSelection(int side, bool restore);

    // ---------------------------------------------------------------- ext_criteria.cpp

    bool unitCriteria(Unit& unit, int side, int kind, bool negate, bool atLeast, int value);
    bool buildingCriteria(Building& building, int side, int kind, bool negate, bool atLeast, int value);
    bool tileCriteria(int x, int y, int kind, bool negate, bool atLeast, int value);
    bool unitCategory(const Unit& unit, int side, int category) const;
    bool buildingCategory(const Building& building, int side, int category) const;
    bool tileCheck(int x, int y, int kind, bool atLeast, int value) const;
    bool objectCheck(int side, int slot, int kind, int px, int py, bool atLeast, int value) const;
    bool relationIs(int side, int other, int relation) const;
    bool commonCategory(int side, int category, int targetSide, int targetSlot, int attackerSide,
                        int attackerSlot) const;
};

} // namespace vyr::game
