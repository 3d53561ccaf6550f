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

// Numbers of two and of four bytes in a record of a script.
inline int half(const u8* bytes) {
    return bytes[0] | bytes[1] << 8;
}
inline i32 wide(const u8* bytes) {
    i32 value;
    std::memcpy(&value, bytes, sizeof value);
    return value;
}
// Scripts count like the older game: what is too large begins again at the other end.
inline i32 wrap(i64 value) {
    return static_cast<i32>(static_cast<u32>(value));
}

constexpr bool isUnitType(i32 type) {
    return type >= 0 && type < kUnitTypes;
}
constexpr bool isBuildingType(i32 type) {
    return type >= 0 && type < kBuildingTypes;
}
constexpr bool isWeapon(i32 weapon) {
    return weapon >= 0 && weapon < 64;
}

// What an event acts with; numbers from variables are looked up already. The names say what an operand mostly
// is. docs/extended-events.md tells it for each event, with the names on the right.
struct Operands {
    std::array<i32, 4> x{}, y{}; // X0 to X3, Y0 to Y3: cells
    i32 count = 0;               // V0, or how far, or a variable
    i32 side = 0;                // V1
    i32 type = 0;                // V2, or another side
    i32 mode = 0;                // V3: how it is done
    i32 option = 0;              // V4: 0 or 1
    i32 value = 0;               // V5
    const u8* data = nullptr;    // D0 to D24

    i32 wideData() const { return wide(data + 1); } // W
};

// What a criterion or a condition asks: at least so much, or exactly so much.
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
    Operands operandsOf(const ExtEvent& event) const;
    void onEachMatch(const ExtEvent& event, Operands& e);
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

    void executeAction(int kind, const Operands& e, int object);
    std::size_t workOf(int kind, const Operands& e) const;
    void worldAction(int kind, const Operands& e);
    void unitAction(int kind, const Operands& e, int slot);
    void buildingAction(int kind, const Operands& e, int slot);
    void cellAction(int kind, const Operands& e, int object);
    void orderAction(int kind, const Operands& e, int object);
    void scriptAction(int kind, const Operands& e);
    template<class Fits, class Give> void tellSelected(int side, const Operands& e, Fits fits, Give give);
    i32 valueOperation(i32 value, i32 operand, int op);
    void setVariable(int index, i32 value);

    // ---------------------------------------------------------------- ext_world.cpp

    void addDelivery(const Operands& e, int method);
    void setRelation(int side, int other, int relation, bool both);
    void eliminateSide(Side& s);
    void soundForAll(i32 sound, bool first);
    void moveView(int x, int y, bool centre, bool pixels);
    void setCondition(int number, i32 value);
    void restartCondition(int number);
    void changeComputerValue(AiBlock& computer, const Operands& e);
    void setCash(int side, int op, int value);
    void transferCredits(int side, int op, int amount);
    void setBuildingUpgrades(int side, int type, int op, int value);
    void refreshSpice(int x, int y, int right, int bottom);
    int concreteFor(int side) const;
    void layConcrete(const Operands& e);
    void spiceBloom(int x, int y, int radius, int mode, bool ragged);
    void changeMapTile(int x, int y, int tile, int mode);
    void changeTiles(const Operands& e);
    void replaceTiles(const Operands& e);
    void hideTile(int x, int y);
    void hideMap();
    void switchMySide(int side, int flags, bool reveal);

    // ---------------------------------------------------------------- ext_objects.cpp

    void spawnUnits(const Operands& e);
    void addUnit(const Operands& e);
    void addBuilding(const Operands& e);
    void addRuin(int side, int type, int x, int y);
    void addCrate(const Operands& e);
    void becomeType(Unit& u, int type);
    void becomeType(Side& s, Building& b, int type);
    void recountType(Side& s, const Unit& u, u32 before);
    void airliftUnit(int side, int x, int y, bool ownDestination, int slot);
    PathPoint aimedAt(const Operands& e, int corner);
    void randomSpread(int& x, int& y, int spreadX, int spreadY, bool polar);
    void strike(const Operands& e);
    void addExplosion(const Operands& e);
    void fireAtPoint(const Operands& e);
    void fireAtObject(const Operands& e);
    void fire(const Operands& e, int weapon, PathPoint from, PathPoint to, int targetSlot, int targetSide,
              int resultVariable);

    // ---------------------------------------------------------------- ext_fields.cpp

    // Writes valueOperation(old, value, op) into the field with that number and width.
    bool unitField(Unit& unit, int width, int number, int op, i32 value);
    bool buildingField(Building& building, int width, int number, int op, i32 value);
    void cellField(int x, int y, int width, int number, int op, i32 value);
    SlotKind slotKind(int side, int slot) const; // a unit, a building or Free
    // Whether a factory makes this type of unit. 0 stands for all factories.
    bool isMadeAt(int type, int factory) const;
    // Whether a script's orders go to a unit or building. What a player has selected differs from screen to
    // screen, so between several players scripts have a selection of their own.
    auto& chosen(auto& object) const { return world.mpRules ? object.scriptSelected : object.selected; }
    void selectionBackup(int side, bool units, bool buildings);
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
