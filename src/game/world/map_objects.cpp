/*
 * Builds the starting world out of a map file's cells and supplies the routines that put units,
 * buildings and concrete on the ground. The cell loop in spawnMapObjects writes each cell's tile
 * and flags and only lists the objects it meets, because addUnit, addBuilding and addConcrete
 * change those same cells and need the ground finished first. The packed objects follow, then the
 * spice tiles, and last either the objects of the tile data or the players of a skirmish. Units
 * and buildings draw their slots from one allocator per side, and both report failure as -1. The
 * random draws happen in a fixed order, so moving one changes the results of those after it.
 */
#include "formats/data/names.h"
#include "formats/text/text_tools.h"
#include "game/computer/ai_fields.h"
#include "game/world/map_codes.h"
#include "game/world/spice_tiles.h"
#include "game/world/world.h"

#include <algorithm>

namespace vyr::game {
namespace {

// Indexed by the bloom's code minus FirstBloom: code 43 gives 25.
constexpr std::array<int, 5> kBloomRespawns{5, 10, 25, 50, 255};
// Masks in the layout forMaskCells reads. 51 is 0x33, a slab of 2 by 2 cells; 1911 is 0x777, 3 by
// 3; 65535 is the full 4 by 4.
constexpr std::array<u32, 3> kConcreteMasks{51, 1911, 65535};
constexpr std::array<u16, 3> kConcreteTiles{651, 671, 691};
// Pixel places of the five infantry spots inside a cell 32 pixels wide, whose middle is 16, 16.
// Spot 0 therefore stands 5 pixels below the middle.
constexpr std::array<std::array<int, 2>, 5> kSpot{{{16, 21}, {23, 14}, {23, 26}, {7, 26}, {7, 14}}};

// Replaces the flags taken from the tile attributes wherever the map puts spice or a bloom; the
// spice level is then added in its own bits.
constexpr u32 kOpenSand = cell::Sand | cell::VehiclesPass | cell::InfantryPasses;

// The meaning of type depends on what. For a unit or building it is the object number of the tile
// data, which unitFor or buildingFor must still translate for the side's house; for concrete it is
// an index into kConcreteMasks.
struct PlacedObject {
    int x, y;
    int type, side;
    enum { Unit, Building, Concrete } what;
};

// An entry is empty only when all three fields have every bit set; one field alone at that value
// does not make it so.
bool holdsNothing(const formats::TileDataEntry& entry) {
    return entry.object == 0xffff && entry.side == 0xff && entry.flags == 0xff;
}

// Bit row * 4 + column stands for a cell of a 4 by 4 block, visited row by row. Mask 51 has bits
// 0, 1, 4 and 5, so it visits (0,0), (1,0), (0,1) and (1,1).
template<class Visit> void forMaskCells(u32 mask, Visit visit) {
    for (int row = 0; row < 4; ++row) {
        for (int column = 0; column < 4; ++column) {
            if (mask >> (row * 4 + column) & 1) visit(column, row);
        }
    }
}

} // namespace

static void spawnSkirmishPlayers(World& world, const SkirmishSetup& setup,
                                 std::span<const MapObject> mapUnits);

void World::spawnMapObjects(const formats::MapFile& map, const formats::TileAtr& tileAttributes,
                            const TileData& tileData, const SkirmishSetup* setup) {
    // These two lists run in parallel, one taken mark for each position, so they are cleared and
    // extended together.
    startPositions.clear();
    startTaken.clear();

    // Objects wait in these lists until the loop ends. A building covers several cells, and the
    // loop would overwrite the flags it had set in cells not yet read.
    std::vector<PathPoint> encoded;
    std::vector<PlacedObject> placed;
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            const formats::MapCell source = map.cells[cellIndex(x, y)];
            Cell& cell = cells[cellIndex(x, y)];
            cell.tile = source.tile & 0xfff;
            cell.flags =
                cell.tile < tileAttributes.attributes.size() ? tileAttributes.attributes[cell.tile] : 0;
            cell.shroudByte = 17;
            cell.mark = 0;

            const int special = source.special;
            if (special == mapcode::ThinSpice) {
                // This tile is provisional: updateSpiceInRegion picks the final one from the
                // neighbours once the whole map is known. Level 2 counts there as thin, level 4 as
                // thick.
                cell.tile = 793;
                cell.flags = kOpenSand | 2 << cell::SpiceShift;
            } else if (special == mapcode::ThickSpice) {
                cell.tile = 749;
                cell.flags = kOpenSand | 4 << cell::SpiceShift;
            } else if (special == mapcode::StartPosition) {
                // Positions beyond one for each side are ignored, in the order of the rows.
                if (startPositions.size() < kSides) {
                    startPositions.push_back({x, y});
                    startTaken.push_back(0);
                }
            } else if (special >= mapcode::FirstBloom && special <= mapcode::LastBloom) {
                const int delay = 2000 + draw() % 1000;
                placeCrate(x, y, static_cast<u32>(delay), static_cast<int>(CrateType::BloomSeed), 4,
                           kBloomRespawns[special - mapcode::FirstBloom]);
                // A bloom lies on thin spice. The flags are assigned whole, so cell::Crate has to
                // be named again here.
                cell.tile = 793;
                cell.flags = kOpenSand | cell::Crate | 2 << cell::SpiceShift;
            } else if (special >= mapcode::PackedBuilding) {
                encoded.push_back({x, y});
            } else if (special > 3 && special < static_cast<int>(tileData.size()) &&
                       !holdsNothing(tileData[special])) {
                const formats::TileDataEntry& entry = tileData[special];
                if (special >= mapcode::FirstConcrete && special <= mapcode::LastConcrete) {
                    // Side 0 is a filler that gets the slab past the side check further down; the
                    // slab itself is laid for side 7.
                    placed.push_back({x, y, special - mapcode::FirstConcrete, 0, PlacedObject::Concrete});
                } else if (!(entry.flags & mapcode::MarkerFlags)) {
                    // Entries with any of the marker bits set are left out. Of the rest,
                    // BuildingFlag tells a building from a unit.
                    placed.push_back(
                        {x, y, entry.object, entry.side,
                         entry.flags & mapcode::BuildingFlag ? PlacedObject::Building : PlacedObject::Unit});
                }
            }
        }
    }

    for (const auto [x, y] : encoded) {
        const int special = map.cells[cellIndex(x, y)].special;
        // The order of these tests matters, since the lower marks double as data. A crate's type
        // sits in bits 11 to 14, so type 8 also sets PackedUnit, and a unit's drop mark is the
        // same bit as PackedBuilding.
        if (special & mapcode::PackedCrate) {
            const int type = special >> 11 & 15;
            const bool bloom = type >= 7 && type <= 10;
            // Only the bloom types 7 to 10 get a drawn delay and keep the low byte as their last
            // argument. Other crates get the largest signed 32-bit number as timer.
            const u32 timer = bloom ? static_cast<u32>(2000 + draw() % 1000) : 2147483647u;
            placeCrate(x, y, timer, type, special >> 8 & 7, bloom ? special & 0xff : 0);
        } else if (special & mapcode::PackedUnit) {
            const int side = mapcode::unitSide(special);
            // The packed type is used as it stands, without unitFor. For example 0x4445 is side 1,
            // type 5, with facing bits 2, which become facing 8.
            Unit* created = unit(side, addUnit(side, mapcode::unitType(special), x, y, x, y, 0, 0));
            if (!created) continue;
            // Three bits give eight directions on a circle of 32 steps, so 7 becomes 28.
            created->facing = created->turretFacing = created->turretWanted = (special >> 9 & 7) * 4;
            if (special & 0x1000) created->flags |= unit::CanCloak;
            created->dropMark = (special & 0x2000) != 0;
        } else {
            const int side = mapcode::buildingSide(special);
            // Bit 0x400 withholds the free harvester of a refinery. In a turret it is the low bit
            // of the facing instead, which does no harm because addBuilding uses the argument only
            // for refineries and construction yards.
            const int slot =
                addBuilding(side, mapcode::buildingType(special), x, y, true, (special & 0x400) != 0, false);
            Building* created = building(side, slot);
            if (!created) continue;
            if (classOf(*created) == buildingclass::Turret) {
                // Two bits give a quarter turn, so 3 becomes 24. Bit 0x800 belongs to this number,
                // which is why the test for a primary building is left to the other classes.
                created->turretFacing = (special >> 10 & 3) * 8;
            } else if (special & 0x800) {
                setBuildingAsPrimary(side, slot);
            }
            created->mapMark = (special & 0x1000) != 0;
        }
    }

    // Has to wait for the whole map, because the tile of thin spice depends on all eight
    // neighbours.
    updateSpiceInRegion(0, 0, width, height);

    // In a skirmish the buildings and slabs listed from the tile data are dropped and its units
    // are merely offered as candidates. Packed objects are already standing by now. The side check
    // matters because the callee indexes sides with it.
    if (setup) {
        std::vector<MapObject> mapUnits;
        for (const PlacedObject& object : placed) {
            if (object.what != PlacedObject::Unit || object.side >= kSides) continue;
            mapUnits.push_back({.x = object.x, .y = object.y, .side = object.side, .templ = object.type});
        }
        spawnSkirmishPlayers(*this, *setup, mapUnits);
        return;
    }

    for (const PlacedObject& object : placed) {
        if (object.side >= kSides) continue;
        const int house = sides[object.side].house;
        if (object.what == PlacedObject::Concrete) {
            // Only the first building type of the concrete class is wanted. addConcrete uses it
            // for revealing, while the mask decides the size of the slab.
            for (int type = 0; type < buildingTypeCount(); ++type) {
                if (buildingTemplate(type).buildingClass != buildingclass::Concrete) continue;
                addConcrete(7, type, object.x, object.y, kConcreteMasks[object.type]);
                break;
            }
        } else if (object.what == PlacedObject::Building) {
            // A negative answer means the object has no counterpart for this house, and it is left
            // out.
            const int type = buildingFor(object.type, house);
            if (type >= 0) addBuilding(object.side, type, object.x, object.y, true, false, false);
        } else {
            const int type = unitFor(object.type, house);
            if (type >= 0) addUnit(object.side, type, object.x, object.y, object.x, object.y, 0, 0);
        }
    }
}

// The players of a skirmish: houses of the computer sides, start positions, and what stands there.
// Of the units the map places only worms appear.
static void spawnSkirmishPlayers(World& world, const SkirmishSetup& setup,
                                 std::span<const MapObject> mapUnits) {
    // An empty player list counts as one human. The sum of humans and computer sides can exceed
    // kSides, so the loops below cap it again.
    const int humans =
        setup.players.empty() ? 1 : static_cast<int>(std::min<std::size_t>(setup.players.size(), kSides));
    const int players = humans + std::clamp(setup.aiPlayers, 0, kSides);

    // Side 0 is switched off first and then copied over all the others, so they start inactive
    // too. The copy also carries side 0's number, hence the rewrite after it.
    writeField(world.ai[0], mind::active, 0);
    for (int i = 1; i < kSides; ++i) {
        world.ai[i] = world.ai[0];
        writeField(world.ai[i], mind::sideNumber, static_cast<u8>(i));
    }
    for (int i = humans; i < std::min(players, kSides); ++i) {
        world.sides[i].house = world.draw() % 3;
        writeField(world.ai[i], mind::sideNumber, static_cast<u8>(i));
        writeField(world.ai[i], mind::active, 1);
    }

    // The search does not stop at a hit, so the last matching type wins. Only its group is used
    // later, to find the type that fits each player's house.
    int mcv = -1;
    for (int type = 0; type < world.unitTypeCount(); ++type) {
        if (world.unitTemplate(type).kind == kind::Mcv) mcv = type;
    }
    // Without such a type or a start position nothing is placed, worms included, though the
    // computer sides have been set up by then.
    if (mcv < 0 || world.startPositions.empty()) return;

    const int positions = static_cast<int>(world.startPositions.size());
    std::array<int, kSides> starts;
    starts.fill(-1);
    // A chosen place is not given to those who leave theirs to the game.
    for (int player = 0; player < std::min<int>(kSides, static_cast<int>(setup.players.size())); ++player) {
        // A wish that is out of range or already taken stays at -1 and goes to chooseStart. If two
        // players want position 2, the earlier one in the list gets it.
        const int wanted = setup.players[player].startPosition;
        if (wanted < 0 || wanted >= positions || world.startTaken[wanted]) continue;
        starts[player] = wanted;
        world.startTaken[wanted] = 1;
    }
    // Player 0 gets a random free position; the others get the free one whose nearest taken
    // position is farthest away.
    const auto chooseStart = [&](int player) {
        if (player == 0) {
            // The countdown moves on free positions only. With position 1 of four taken and 1
            // drawn, position 0 uses up the count and position 2 is returned. The lower bound of 1
            // avoids a division by zero when nothing is free.
            int drawn = world.draw() % std::max(static_cast<int>(std::ranges::count(world.startTaken, 0)), 1);
            for (int i = 0; i < positions; ++i)
                if (!world.startTaken[i] && drawn-- == 0) return i;
        }
        // The free position farthest from everybody.
        int best = 0;
        // Starting below zero lets the first free position win at any distance. With none free the
        // answer stays 0, so further players share that position.
        i64 bestDistance = -1;
        for (int i = 0; i < positions; ++i) {
            if (world.startTaken[i]) continue;
            i64 nearest = INT32_MAX;
            for (int j = 0; j < positions; ++j) {
                if (!world.startTaken[j]) continue;
                nearest = std::min(nearest, dist16(world.startPositions[i].x - world.startPositions[j].x,
                                                   world.startPositions[i].y - world.startPositions[j].y));
            }
            // The strict comparison gives ties to the lower index. While nothing is taken, every
            // position ties at INT32_MAX and the first one is chosen.
            if (nearest > bestDistance) {
                bestDistance = nearest;
                best = i;
            }
        }
        return best;
    };

    // Counted across all players, so setup.worms limits the total and not the number per player.
    int wormsPlaced = 0;
    for (int player = 0; player < std::min(players, kSides); ++player) {
        const int start = starts[player] >= 0 ? starts[player] : chooseStart(player);
        // Marked before the next player's turn, because chooseStart measures distances to the
        // taken positions.
        world.startTaken[start] = 1;
        const int startX = world.startPositions[start].x, startY = world.startPositions[start].y;
        int mcvX = startX, mcvY = startY;
        world.nearestFreeTile(mcvX, mcvY, 6);
        const int house = world.sides[player].house;
        const int mcvType = world.unitFor(world.unitTemplate(mcv).group, house);
        if (mcvType >= 0) world.addUnit(player, mcvType, mcvX, mcvY, mcvX, mcvY, 0, 0);

        // The house is the column read in unitTypes, which is why it must be 0 to 2 here.
        if (setup.techPositions && setup.techLevel <= 9 && house >= 0 && house <= 2) {
            for (int i = 0; i < std::min(setup.startingUnits, 10); ++i) {
                const formats::TechPosEntry& entry = setup.techPositions->levels[setup.techLevel][i];
                // 255 in the first column marks the whole row as unused, whatever the player's
                // house.
                if (entry.unitTypes[0] == 255) continue;
                int x = std::clamp(startX + entry.dx, 0, world.width - 1),
                    y = std::clamp(startY + entry.dy, 0, world.height - 1);
                world.nearestFreeTile(x, y, 6);
                const int type = world.unitFor(entry.unitTypes[house], house);
                if (type >= 0) world.addUnit(player, type, x, y, x, y, 0, 0);
            }
        }

        for (const MapObject& object : mapUnits) {
            // A worm keeps the side the map gave it, and its type is translated with that side's
            // house, not with the current player's.
            const int type = world.unitFor(object.templ, world.sides[object.side].house);
            if (type < 0 || world.unitTemplate(type).kind != kind::Worm) continue;
            if (wormsPlaced++ < setup.worms) {
                world.addUnit(object.side, type, object.x, object.y, object.x, object.y, 0, 0);
            }
        }
    }
}

// Returns the new unit's slot, or -1 if it is refused. A destination other than x, y makes the
// unit set off at once. The refusals come before any counter is raised, so a failed call leaves
// the side's counts alone.
int World::addUnit(int side, int type, int x, int y, int destX, int destY, int subX, int subY) {
    if (side < 0 || side >= kSides || type < 0 || type >= kUnitTypes) return -1;
    const formats::UnitTemplate& traits = unitTemplate(type);
    const bool noCell = kind::holdsNoCell(traits.kind);
    Cell* cell = cellAt(x, y);
    // Kinds that hold no cell may start anywhere, even off the map, where cell is null. Others
    // need a cell on the map, and a building there must belong to their own side.
    if (!noCell &&
        (!cell || ((cell->flags & cell::Building) && static_cast<int>(cell->flags & cell::Side) != side))) {
        return -1;
    }
    Side& owner = sides[side];
    if (!owner.present) return -1;
    const int slot = owner.allocObject(poolsGrow == 1);
    if (slot < 0) {
        messages.push_back({kPoolFullMessage, ticks});
        return -1;
    }
    ++owner.unitCount;
    ++owner.unitsMade[type];

    // Clears whatever an earlier user of the slot left behind; fields not set below start at zero.
    Unit& unit = owner.units[slot] = {};
    unit.inUse = 1;
    unit.slot = static_cast<u32>(slot);
    unit.side = unit.targetSide = static_cast<u32>(side);
    unit.type = static_cast<u32>(type);
    unit.creationTick = ticks;
    unit.health = static_cast<i32>(traits.maxHealth);
    unit.flags = traits.flags;
    unit.state = UnitState::Idle;
    unit.resumeState = UnitState::None;
    unit.bodyTurnWait = traits.bodyTurnDelay;
    unit.turretTurnWait = traits.turretTurnDelay;
    unit.reload = traits.reloadDelay;
    unit.deathTicks = traits.isInfantry ? 50 : 10;
    unit.stepSpeed = static_cast<i32>(traits.speed);

    // The position is the middle of the cell plus a signed offset: cell 3 with offset 0 gives
    // pixel 112. The casts read the offset as a signed byte, so 0xf0 means -16.
    unit.x = fromPixel(x * 32 + static_cast<i8>(subX) + 16);
    unit.y = fromPixel(y * 32 + static_cast<i8>(subY) + 16);
    unit.cellX = unit.nextCellX = unit.orderCellX = x;
    unit.cellY = unit.nextCellY = unit.orderCellY = y;
    unit.destX = destX;
    unit.destY = destY;
    // Adding 64 rounds before the shift, and the mask keeps multiples of 4 from 0 to 28, the same
    // eight directions a packed unit can have.
    if (destX != x || destY != y) unit.facing = ((headingOf(destX - x, destY - y) >> 4) + 64) >> 7 & 0x1c;

    owner.linkObject(slot, SlotKind::Unit);
    if (unitGrid.ready()) unitGrid.add(side, slot);
    ++owner.unitsAlive[type];

    constexpr i32 kFlightHeight = 60 << 16;
    switch (traits.kind) {
    case kind::Harvester:
        ++owner.harvesterCount;
        unit.homeSlot = static_cast<u32>(getRefineryIndex(side));
        break;
    case kind::Carryall: {
        ++owner.carryallCount;
        // Grows by one up to a ceiling of 32: 30 becomes 31, and both 31 and 32 give 32.
        owner.pickupQueueLength = owner.pickupQueueLength > 30 ? 32 : owner.pickupQueueLength + 1;
        ++owner.carryallsAlive;
        // A carryall comes in from the border. carryallEntryPoint turns the copied destination
        // into the entry cell, the unit starts there in the air, and the x, y of the call becomes
        // the place it flies to.
        int borderX = destX & 0xff, borderY = destY & 0xff;
        unit.facing = unit.turretFacing = carryallEntryPoint(borderX, borderY, 0);
        // Shifting by 21 multiplies by 32 pixels and by 65536, the fixed-point unit, so this is
        // the cell's corner and not its middle.
        unit.x = static_cast<i32>(static_cast<u32>(borderX) << 21);
        unit.y = static_cast<i32>(static_cast<u32>(borderY) << 21);
        unit.z = kFlightHeight;
        unit.flags |= unit::Airborne;
        unit.cellX = unit.nextCellX = unit.orderCellX = borderX & 0xff;
        unit.cellY = unit.nextCellY = unit.orderCellY = borderY & 0xff;
        unit.destX = x & 0xff;
        unit.destY = y & 0xff;
        unit.state = UnitState::Moving;
        break;
    }
    case kind::Frigate:
    case kind::Bomber:
    case 15:
        unit.z = kFlightHeight;
        unit.flags |= unit::Airborne;
        break;
    case kind::Missile:
        unit.flags |= unit::Missile | unit::Airborne;
        unit.z = kFlightHeight;
        unit.facing = 0;
        unit.cloakCounter = 8;
        unit.state = UnitState::Moving;
        unit.destX = width / 2;
        unit.destY = height / 2;
        break;
    default: break;
    }

    // Carryalls and missiles were set moving above and must not be given another state. For the
    // rest, a destination elsewhere outranks the harvester's work, and that outranks guarding.
    if (traits.kind != kind::Carryall && traits.kind != kind::Missile) {
        if (unit.destX != x || unit.destY != y) {
            unitAdjustState(unit, UnitState::LeavingBuilding);
        } else if (traits.kind == kind::Harvester) {
            unitAdjustState(unit, UnitState::Harvesting);
        } else if (!mpRules && side != localSide && traits.kind != kind::Frigate) {
            unitAdjustState(unit, UnitState::Guarding);
        }
    }
    // Comes after the choice of state, so that sleeping replaces the guarding a worm may just have
    // been given.
    if (traits.kind == kind::Worm) {
        unit.animTick = vars().sandworminitialsleep;
        unit.state = UnitState::WormSleeping;
        unit.flags |= unit::Hidden;
    }

    // A cell already marked with a vehicle keeps its marks. The test of noCell comes first because
    // cell may be null for those kinds.
    if (!noCell && !(cell->flags & cell::Vehicle)) {
        if (traits.isInfantry) {
            // Spots are tried from 4 down to 0 and the first free one is taken. The unit then
            // moves from the middle to that spot: spot 4 shifts it 9 pixels left and 2 up.
            for (int spot = 4; spot >= 0; --spot) {
                const u32 bit = cell::infantrySpot(spot);
                if (cell->flags & bit) continue;
                cell->flags = (cell->flags & ~(cell::Side | cell::Vehicle | cell::InfantrySide)) | bit |
                              static_cast<u32>(side) | static_cast<u32>(side) << cell::InfantrySideShift;
                unit.spot = unit.nextSpot = spot;
                unit.x += (kSpot[spot][0] - 16) * 65536;
                unit.y += (kSpot[spot][1] - 16) * 65536;
                break;
            }
        } else {
            cell->flags = (cell->flags & ~cell::Side) | cell::Vehicle | static_cast<u32>(side);
        }
        cellChanged(*cell);
    }

    if (traits.kind == kind::StealthInfantry || unitNamed(type, formats::names::kStealthUnit))
        unit.flags |= unit::CanCloak;
    return slot;
}

// Returns the slot or -1. With initial the building stands finished on its own concrete, without a
// build-up phase. The ground is not tested here, so the caller answers for the choice of place.
int World::addBuilding(int side, int type, int x, int y, bool initial, bool noFreeHarvester,
                       bool keepYardStill) {
    if (side < 0 || side >= kSides || type < 0 || type >= kBuildingTypes || !sides[side].present) return -1;
    Side& owner = sides[side];
    const int slot = owner.allocObject(poolsGrow == 1);
    if (slot < 0) {
        messages.push_back({kPoolFullMessage, ticks});
        return -1;
    }
    const formats::BuildingTemplate& traits = buildingTemplate(type);
    ++owner.buildingCount;
    ++owner.buildingsMade[type];

    Building& building = owner.buildings[slot] = {};
    building.inUse = 1;
    building.slot = static_cast<u32>(slot);
    building.side = static_cast<u32>(side);
    building.targetSide = side;
    building.type = static_cast<u32>(type);
    building.templ6 = traits.turretTurnDelay;
    building.templ7 = traits.reloadDelay;

    const bool yard = traits.buildingClass == buildingclass::ConstructionYard;
    // The slab must be laid before the count below, or the building would start with reduced
    // health. A construction yard gets one even during play, unless noFreeHarvester is set.
    if (!(traits.flags & building::FullHealth) && (initial || (!noFreeHarvester && yard))) {
        addConcrete(side, type, x, y, traits.placementMask);
    }
    int need = 0, have = 0;
    buildingConcreteCount(type, x, y, need, have);
    building.flags = traits.flags;
    building.health = static_cast<i32>(traits.maxHealth);
    if (!(traits.flags & building::FullHealth)) {
        // Half the health is certain and the other half follows the share of concrete. With a
        // maximum of 400 and 2 of 4 cells covered it is 100 + 200 = 300. Multiplying before
        // dividing keeps the fraction, and need is at least 1.
        building.health = static_cast<i32>(
            traits.maxHealth * static_cast<u32>(have) / 2 / static_cast<u32>(need) + traits.maxHealth / 2);
        if (have != need) building.flags |= building::PartlyOnSand;
    }

    building.x = static_cast<i32>(static_cast<u32>(x) << 21);
    building.y = fromPixel(y * 32 + traits.pixelHeight);
    // Right and bottom are the last cells the building occupies, not one past them: two columns
    // from x = 10 give 11.
    building.cellX = building.rightCell = x;
    building.cellY = building.bottomCell = y;
    forMaskCells(traits.occupiedMask, [&](int column, int row) {
        building.rightCell = std::max(building.rightCell, x + column);
        building.bottomCell = std::max(building.bottomCell, y + row);
    });

    building.creationTick = static_cast<i32>(ticks);
    if (!initial && templates().buildUpFrames(type)) {
        building.phaseTick = static_cast<i32>(ticks);
        building.flags |= building::BuildingUp;
    }
    ++owner.groupCount[traits.group % kBuildingTypes];
    owner.linkObject(slot, SlotKind::Building);
    if (unitGrid.ready()) unitGrid.addBuilding(side);
    updateIcons(side);

    const int primary = buildingclass::primaryIndex(traits.buildingClass);
    // The first building of a class becomes its primary one by itself; later ones leave that
    // choice alone. A negative index marks a class without a primary.
    if (primary >= 0 && owner.primary[primary] == kNoSlot) {
        owner.primary[primary] = slot;
        building.flags |= building::Primary;
    }
    if (!initial && !keepYardStill) {
        if (Building* yardBuilding = this->building(side, owner.primary[primary::ConstructionYard]))
            yardBuilding->flags |= building::WorksOnce;
    }
    if (isHuman(side)) revealBuildingType(side, type, x, y);

    markBuildingTiles(side, type, x, y);
    // Lets a cell lead back to its building through side and slot.
    forMaskCells(traits.occupiedMask, [&](int column, int row) {
        if (Cell* cell = cellAt(x + column, y + row)) {
            cell->buildingSide = static_cast<u16>(side);
            cell->buildingSlot = static_cast<u16>(slot);
        }
    });
    if (traits.buildingClass == buildingclass::Refinery && !noFreeHarvester) {
        // The free harvester is ordered as a delivery to a cell beside the refinery's origin. If
        // the order cannot be queued, the owner is credited with the harvester's price instead.
        const int harvester = special(Special::HarvesterType);
        if (!queueDelivery(owner, x + 2, y + 1, harvester, 1, 4))
            returnCredits(owner, unitCost(harvester, side));
    }
    if (traits.hasSkirt()) placeBuildingSkirt(x, y, type);
    return slot;
}

// Lays a slab on those cells of the mask that can take one and silently passes over the rest, so a
// partly blocked slab is still laid in part.
void World::addConcrete(int side, int buildingType, int x, int y, u32 mask) {
    forMaskCells(mask, [&](int column, int row) {
        Cell* cell = cellAt(x + column, y + row);
        if (!cell) return;
        // Comes before the tests, so a human side sees these cells even where no concrete can go.
        if (isHuman(side)) revealBuildingType(side, buildingType, x + column, y + row);
        // One comparison asks for Buildable to be set and the other three flags to be clear.
        // Existing concrete therefore keeps its tile and its side.
        if ((cell->flags & (cell::Buildable | cell::Occupied | cell::Concrete | cell::Crate)) !=
            cell::Buildable)
            return;
        if (y + row == 0 && !buildTopRow) return;
        cell->mark = 0;
        cell->tile = kConcreteTiles[draw() % 3];
        // The old side bits must go before the new ones are added; side 1 combined with side 2
        // would read as 3.
        cell->flags &= ~(cell::ConcreteSide | cell::Crate | cell::Concrete | cell::Occupied);
        cell->flags |= static_cast<u32>(side) << cell::ConcreteSideShift | cell::Concrete;
        cellChanged(*cell);
    });
}

// Counts the occupied cells and how many of them have concrete; a cell off the map is needed but
// cannot be covered. It also resets the marks under the placement mask, so it is more than a
// query.
void World::buildingConcreteCount(int type, int x, int y, int& need, int& have) {
    const formats::BuildingTemplate& traits = buildingTemplate(type);
    need = have = 0;
    forMaskCells(traits.placementMask, [&](int column, int row) {
        if (Cell* cell = cellAt(x + column, y + row)) cell->mark = 0;
    });
    forMaskCells(traits.occupiedMask, [&](int column, int row) {
        ++need;
        const Cell* cell = cellAt(x + column, y + row);
        if (cell && cell->flags & cell::Concrete) ++have;
    });
    // Callers divide by need, so an empty mask must not leave it at zero.
    need = std::max(need, 1);
}

// The placement mask only takes away the right to build, while the occupied mask makes cells part
// of the building. Units of other sides found there change owner before the cell is marked.
void World::markBuildingTiles(int side, int type, int x, int y) {
    const formats::BuildingTemplate& traits = buildingTemplate(type);
    forMaskCells(traits.placementMask, [&](int column, int row) {
        if (Cell* cell = cellAt(x + column, y + row)) cell->flags &= ~cell::Buildable;
    });
    forMaskCells(traits.occupiedMask, [&](int column, int row) {
        Cell* cell = cellAt(x + column, y + row);
        if (!cell) return;
        // Whoever stands where the building goes up now belongs to its side.
        for (int other = 0; other < kSides; ++other) {
            if (other == side) continue;
            int slot = kNoSlot;
            // slot is the cursor of the search: kNoSlot begins it, and the call is repeated until
            // no unit of that side is left on the cell.
            while (const Unit* found = getNextUnitOnTile(x + column, y + row, other, slot)) {
                // The loss is counted while found still refers to the unit under its old owner.
                ++sides[other].unitsLost;
                ++sides[other].unitsLostByType[found->type];
                changeUnitOwner(other, side, slot, false);
            }
        }
        cell->flags &= ~(cell::Buildable | cell::Side);
        cell->flags |= static_cast<u32>(side) | cell::Building;
        cellChanged(*cell);
    });

    const auto letIn = [&](int column, int row) {
        if (Cell* cell = cellAt(x + column, y + row)) {
            cell->flags |= cell::OwnVehiclesEnter;
            cellChanged(*cell);
        }
    };
    switch (traits.buildingClass) {
    case buildingclass::RepairPad:
        // Every occupied cell except the one at column 1, row 1 is opened to the owner's vehicles.
        forMaskCells(traits.occupiedMask, [&](int column, int row) {
            if (column != 1 || row != 1) letIn(column, row);
        });
        break;
    case buildingclass::LightFactory: letIn(2, 1); break;
    case buildingclass::HeavyFactory: letIn(0, 2); break;
    case buildingclass::Wall:
    case buildingclass::Turret:
        if (Cell* cell = cellAt(x, y)) {
            cell->flags |= cell::Wall;
            cellChanged(*cell);
        }
        break;
    default: break;
    }
}

// The region excludes x1 and y1 and is clipped to the map. Flags are only read and tiles only
// written, so the order of the cells does not affect the outcome.
void World::updateSpiceInRegion(int x0, int y0, int x1, int y1) {
    const auto holdsSpice = [&](int x, int y) {
        const Cell* cell = cellAt(x, y);
        // Cells off the map count as spice, so a field that reaches the map's edge gets no border
        // there.
        return !cell || cell->flags & cell::Spice;
    };
    for (int y = std::max(y0, 0); y < std::min(y1, height); ++y) {
        for (int x = std::max(x0, 0); x < std::min(x1, width); ++x) {
            Cell& cell = cells[cellIndex(x, y)];
            const u32 level = (cell.flags & cell::Spice) >> cell::SpiceShift;
            if (level == 0) continue;
            if (level >= 3) {
                cell.tile = thickSpiceTile(x, y);
                continue;
            }
            // Each neighbour gives one bit, row by row from the upper left with the middle
            // skipped. Spice only to the left and right sets bits 3 and 4, which makes 24.
            int neighbours = 0, bit = 0;
            for (int dy = -1; dy <= 1; ++dy) {
                for (int dx = -1; dx <= 1; ++dx) {
                    if (dx == 0 && dy == 0) continue;
                    neighbours |= holdsSpice(x + dx, y + dy) << bit++;
                }
            }
            cell.tile = thinSpiceTile(static_cast<u8>(neighbours));
        }
    }
}

bool World::unitNamed(int type, std::string_view name) const {
    return formats::sameNoCase(templates().unitName(type), name);
}

// Refuses negative coordinates and an index past the last cell, but does not hold x against the
// width. The pointer leads into cells and lasts only as long as that storage stays in place.
u32* World::linearCellFlags(int x, int y) {
    if (x < 0 || y < 0) return nullptr;
    const std::size_t index = cellIndex(x, y);
    return index < cells.size() ? &cells[index].flags : nullptr;
}

} // namespace vyr::game
