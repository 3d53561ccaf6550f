// The blocks of bytes in which computer players keep what they know.
#include "formats/data/mis_file.h"
#include "game/computer/ai_controller.h"

namespace vyr::game {

// Defaults are laid down first for every side. A block from the file then replaces the whole
// block, so defaults are not mixed into it; they stay only for sides the file has no block for, or
// for all sides without a file.
void World::aiInit(const formats::MisFile* file) {
    for (int side = 0; side < kSides; ++side) {
        aiDefaults(side);
        const auto i = static_cast<std::size_t>(side);
        if (file && i < file->aiBlocks.size()) ai[i] = file->aiBlocks[i];
    }
}

void World::aiDefaults(int side) {
    using namespace mind;
    AiBlock& block = ai[static_cast<u32>(side) & 7];
    // Whatever is not set below starts as zero, so a field whose neutral value is something else
    // needs a line here.
    block.fill(0);
    // The type comes from the field alone; type_identity keeps the value out of the deduction, so
    // a plain 255 can be given for a byte field.
    const auto set = [&block]<class T>(AiField<T> field, std::type_identity_t<T> value) {
        writeField(block, field, value);
    };
    const auto fill = [&block]<class T>(AiField<T> field, int count, std::type_identity_t<T> value) {
        for (int i = 0; i < count; ++i) writeField(block, field, value, i);
    };
    set(sideNumber, static_cast<u8>(side));
    set(attackSide, 255);
    set(mind::upgradeBuildings, 1);
    set(unitChoiceSpread, 20);
    set(crushRange2, 9);
    set(attackSideTimer, 1);
    set(trackBaseAreas, 1);
    set(homeX, -1);
    set(homeY, -1);
    set(firstAttackDelay, 6000);
    set(attackInterval, 5000);
    set(timer2Delay, 6000);
    set(timer2Interval, 5000);
    set(fastUnitBuildInterval, 1);
    // These runs are addressed by bare byte offsets and adjoin: five bytes from 3900 end at 3904,
    // the next five start at 3905, the last two at 3910.
    fill(AiField<u8>{3900}, 5, 15);
    fill(AiField<u8>{3905}, 5, 2);
    fill(AiField<u8>{3910}, 2, 10);
    set(baseRadius2, 64);
    set(areaSizeFactor, 1000);
    set(unitDistanceWeight, 1);
    set(buildingDistanceWeight, 1);
    fill(buildingTargetSpread, 2, 50);
    set(timerSpread, 25);
    set(splitSpread, 20);
    fill(valueWeights, 19, 1);
    fill(hitPointWeights, 19, 1);
    fill(unusedByTask, 19, 1);
    fill(reserves, 9, 1800);
    fill(moraleByType, 19, 100);
    fill(unusedByBuilding, kBuildingTypes, 1);
    fill(buildingTargetWeights, kBuildingTypes, 1);
    fill(buildingRepairThresholds, kBuildingTypes, 0.66f);
    fill(lostBuildingValues, kBuildingTypes, 850);
    fill(buildingWeights, kBuildingTypes, 1);
    fill(buildingTargets, kBuildingTypes, 1);
    set(defenceGroupsOn, 1);
    fill(unitWeights, kUnitTypes, 1);
    fill(repairThresholds, kUnitTypes, 0.5f);
    set(harvestersPerRefinery, 2);
    set(carryallsPerRefinery, 1);
    set(defenceGroup, group::kNone);
    set(repairMaxUnits, 5);
    set(buildingRepairInterval, 8);
    set(repairInterval, 32);
    fill(AiField<u8>{7454}, 2, 25);
    set(AiField<u16>{7458}, 0xffff);
    set(unitBuildInterval, 1000);
    set(protectInterval, 4);
    set(recentHitTicks, 25);
    set(firstGroup, group::kNone);
}

namespace {

// The side and place that an offset reaches, counted from the start of a side's block.
struct Place {
    int side, offset;
    // An offset may leave the side's own block: side 2 with -4 lands four bytes before the end of
    // side 1's. Division rounds towards zero, so a negative position needs its own case, or it
    // would pass for side 0.
    Place(int from, int relative) {
        const int flat = from * kAiBlockSize + relative;
        side = flat >= 0 ? flat / kAiBlockSize : -1;
        offset = flat - side * kAiBlockSize;
    }
    // The whole value must fit: four bytes may start no later than four before the block's end.
    bool holds(int bytes) const {
        return side >= 0 && side < kSides && offset >= 0 && offset <= kAiBlockSize - bytes;
    }
};

// Reading may reach into another side's block; beyond all blocks, or across the end of one, it
// yields zero.
template<class T> T read(const World& world, int side, int offset) {
    const Place place(side, offset);
    if (!place.holds(sizeof(T))) return {};
    return readField(world.ai[static_cast<u32>(place.side)], AiField<T>{place.offset});
}
// Stricter than reading: a value that would land in another side's block is dropped silently, so
// no side can change what another knows.
template<class T> void write(World& world, int side, int offset, const T& value) {
    const Place place(side, offset);
    if (!place.holds(sizeof(T)) || place.side != side) return;
    writeField(world.ai[static_cast<u32>(side)], AiField<T>{place.offset}, value);
}

// The group is not checked here; a number out of range just gives a far offset, which Place then
// judges.
template<class T> int placeOf(int group, GroupField<T> field) {
    return group::kFirst + group::kSize * group + field.offset;
}
int placeOfArea(int area) {
    return mind::baseAreas.offset + static_cast<int>(sizeof(BaseArea)) * area;
}

} // namespace

template<class T> int AiController::get(int group, GroupField<T> field) const {
    return static_cast<int>(read<T>(world, side, placeOf(group, field)));
}
// The value is narrowed to the field's type: 300 written to a byte field is stored as 44.
template<class T> void AiController::set(int group, GroupField<T> field, int value) {
    write(world, side, placeOf(group, field), static_cast<T>(value));
}
// The template bodies exist only in this source file, so each field type used elsewhere must be
// instantiated here, or linking fails.
template int AiController::get(int, GroupField<u8>) const;
template int AiController::get(int, GroupField<u16>) const;
template int AiController::get(int, GroupField<i32>) const;
template void AiController::set(int, GroupField<u8>, int);
template void AiController::set(int, GroupField<u16>, int);
template void AiController::set(int, GroupField<i32>, int);

// Hands out a copy; changes to it count only once setBaseArea has written the whole record back.
BaseArea AiController::baseArea(int area) const {
    return read<BaseArea>(world, side, placeOfArea(area));
}
void AiController::setBaseArea(int area, const BaseArea& record) {
    write(world, side, placeOfArea(area), record);
}

} // namespace vyr::game
