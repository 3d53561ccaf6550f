/*
 * Turns a world into the bytes of a save and back. The fields templates and their helpers name the
 * members once, and the archive passed in decides whether they are written or read, so both
 * directions share one order. common handles the part that is always there; the tail after it
 * holds the growth of the pools, the attack moves and then optional sections, each behind a tag.
 * Loading writes over the given world in place: the object lists are checked before anything walks
 * them, and the values once all is read.
 */
#include "game/saves/world_section.h"

#include "game/saves/value_check.h"
#include "game/saves/world_state.h"
#include "game/world/world.h"

#include <algorithm>
#include <cassert>

namespace vyr::game {
namespace {

// Stored low byte first, so the file shows the letters in the order given: 0x4e444f4d becomes 4d
// 4f 44 4e. readTail asks for the tags once each, in the order in which writeTail puts them, which
// is the order of this list. A section written out of turn would not be found.
constexpr u32 kModernTag = 0x4e444f4d;      // "MODN"
constexpr u32 kMultiplayerTag = 0x4d4c5550; // "PULM"
constexpr u32 kRulesTag = 0x4c555352;       // "RSUL"
constexpr u32 kScriptTag = 0x53544353;      // "SCTS"
constexpr u32 kJourneysTag = 0x534e524a;    // "JRNS"

} // namespace

// ---------------------------------------------------------------- Objects
// The number of a record's members stands below the walk that saves them: a new one stops the build there.

template<class Archive> void fields(Archive& ar, Of<Unit> auto& u) {
    // The order of these calls is the file format. Nothing in the bytes names a member, so moving
    // or dropping one shifts all that follows it, and saves already written no longer read.
    ar.flags(u.inUse);
    ar(u.slot, u.side, u.type, u.stepSpeed, u.health, u.flags, u.targetSlot, u.state, u.resumeState);
    ar.local(u.selected);
    ar(u.bodyTurnWait, u.turretTurnWait, u.reload);
    ar.local(u.flash);
    ar(u.animFrame, u.animState, u.prone, u.animTick, u.targetSide);
    ar(u.smokeLeft, u.group, u.cloakCounter, u.sinceHit, u.sinceFired, u.stillTicks, u.deathTicks,
       u.trackedSide, u.cloakTimer);
    ar(u.trackedSlot, u.x, u.y, u.z, u.stepX, u.stepY, u.destX, u.destY, u.cellX, u.cellY, u.nextCellX,
       u.nextCellY);
    ar(u.halfSteps, u.stepsLeft);
    ar(u.orderCellX, u.orderCellY, u.nextSpot, u.spot, u.facing, u.turretFacing, u.turretWanted, u.homeSlot,
       u.padSlot);
    ar(u.routeX, u.routeY, u.routeLen, u.passLevel, u.pathLen, u.heldUp, u.waitTimer);
    ar.flags(u.waiting);
    ar(u.deviateLeft, u.rightfulSide, u.dropMark);
    ar.local(u.selectedBackup);
    // Saves from before this version have no such values; putAsideOlderOrders then derives them
    // from the rest of the unit. A further member should come in the same way, under a version of
    // its own.
    ar.since(saveversion::OrdersPutAside, u.aside.x, u.aside.y, u.aside.targetSlot, u.aside.targetSide);
}
// When the build stops here, decide where the new member is saved before changing the number. Not
// all are in the walk above: the modern ones, sentX and sentY, creationTick and scriptSelected go
// into the tail.
static_assert(memberCount<Unit>() == 84 && memberCount<Errand>() == 4);

template<class Archive> void fields(Archive& ar, Of<Building> auto& b) {
    ar.flags(b.inUse);
    ar(b.slot, b.side, b.type);
    ar(b.x, b.y, b.targetCellX, b.targetCellY, b.cellX, b.cellY, b.rightCell, b.bottomCell, b.scriptValue,
       b.turretFacing, b.health);
    ar(b.flags, b.targetSlot, b.state);
    ar.local(b.selected);
    ar(b.templ6, b.templ7);
    ar.local(b.flash);
    ar(b.deathTimer, b.targetSide, b.smokeTimer, b.sellCountdown, b.animTick, b.sinceHit);
    ar(b.phaseTick, b.creationTick, b.smokeEmitters, b.attackerSide, b.attackerSlot, b.mapMark);
    ar.local(b.selectedBackup);
    ar(b.scriptByte);
}
static_assert(memberCount<Building>() == 37);

template<class Archive> void fields(Archive& ar, Of<Bullet> auto& b) {
    ar.flags(b.inUse);
    ar(b.slot, b.side, b.ticksLeft, b.flags, b.dxStep, b.dyStep, b.speed);
    ar(b.sourceSlot, b.targetSlot, b.weapon, b.targetSide, b.weaponByte, b.targetX, b.targetY);
    ar(b.delay, b.x, b.y, b.z, b.vz, b.frame, b.direction, b.lastDirection, b.scriptTag);
}
static_assert(memberCount<Bullet>() == 24);

template<class Archive> void fields(Archive& ar, Of<Explosion> auto& e) {
    ar.flags(e.inUse);
    ar(e.slot, e.side, e.type, e.frame, e.countdown, e.flags);
    ar(e.attachedSlot, e.x, e.y, e.z, e.dx, e.dy, e.scriptTag);
}
static_assert(memberCount<Explosion>() == 14);

template<class Archive> void fields(Archive& ar, Of<Particle> auto& p) {
    ar(p.x, p.y, p.vx, p.vy, p.life, p.tile, p.tileX, p.tileY);
    ar.flags(p.active);
}
static_assert(memberCount<Particle>() == 9);

template<class Archive> void fields(Archive& ar, Of<ObjectLink> auto& l) {
    ar(l.next, l.prev, l.kind);
}
static_assert(memberCount<ObjectLink>() == 3);

// Kept apart from the unit's other fields because these are stored in the tail, and only when
// modern movement is on.
template<class Archive> void modernFields(Archive& ar, Of<Unit> auto& u) {
    ar(u.modernHeading, u.modernSpeed, u.modernLastX, u.modernLastY, u.modernAnchorX, u.modernAnchorY);
    ar(u.modernGoalX, u.modernGoalY, u.modernRouteX, u.modernRouteY, u.modernRouteLen, u.modernRouteIndex);
    ar(u.modernWait, u.modernReplanTimer, u.modernFlags);
}

// ---------------------------------------------------------------- Sides

template<class Archive> void fields(Archive& ar, Of<ProductionSlot> auto& s) {
    ar(s.type, s.progress, s.previousProgress, s.costAccrued, s.paid);
    ar.flags(s.onHold, s.orderPending);
}
static_assert(memberCount<ProductionSlot>() == 7);

template<class Archive> void fields(Archive& ar, Of<AutoBuildEntry> auto& e) {
    ar(e.type, e.count);
}
static_assert(memberCount<AutoBuildEntry>() == 2);

template<class Archive> void fields(Archive& ar, Of<PickupRequest> auto& r) {
    ar(r.pickupX, r.pickupY, r.destX, r.destY, r.value, r.state, r.unitSlot, r.carryallSlot, r.waitTicks,
       r.savedState);
}
static_assert(memberCount<PickupRequest>() == 10);

template<class Archive> void fields(Archive& ar, Of<Delivery> auto& d) {
    ar(d.x, d.y);
    ar.flags(d.launched, d.active);
    ar(d.tick, d.types, d.method, d.value, d.tag, d.edge);
}
static_assert(memberCount<Delivery>() == 10);

namespace {

// The reading archive has a member `in` and the writing one has not, which the requires expression
// finds out at compile time. Reading passes a limit because the size then comes from the file.
template<class Archive> void pools(Archive& ar, Of<Side> auto& s) {
    const auto each = [&](auto& pool) {
        if constexpr (requires { ar.in; })
            ar.pool(pool, static_cast<u32>(kPoolLimit));
        else
            ar.pool(pool);
    };
    each(s.units);
    each(s.buildings);
    each(s.bullets);
    each(s.explosions);
}

template<class Archive> void tallies(Archive& ar, Of<Side> auto& s) {
    ar(s.unitCount, s.buildingCount, s.unitsLost, s.buildingsLost, s.unitsKilled, s.buildingsKilled,
       s.harvesterCount, s.carryallCount);
    ar(s.unitsMade, s.unitsAlive, s.unitsLostByType, s.buildingsMade, s.groupCount, s.primary);
    ar(s.powerOutput, s.powerDrain, s.powerPercent, s.previousPowerPercent, s.spiceHarvested);
}

template<class Archive> void production(Archive& ar, Of<Side> auto& s) {
    ar(s.templateAvailable, s.upgradeLevel, s.buildableBuildings, s.buildableUnits, s.announcedBuildingCount,
       s.announcedUnitCount, s.baseBox, s.buildingSlot, s.unitSlots, s.upgradeSlot);
}

template<class Archive> void deliveries(Archive& ar, Of<Side> auto& s) {
    ar(s.pickupQueue, s.pickupQueueLength, s.carryallsAlive, s.deliveries, s.autoQueue);
    ar(s.starportOffer, s.starportPrice, s.starportStock, s.starportPicked);
    ar(s.starportPriceTimer, s.starportStockTimer, s.starportPaid);
    ar.flags(s.purchaseOrdered, s.frigateBusy);
    // Holds a place in the format: zero is written, and whatever is read there is dropped. Without
    // it the flag below would be read from the wrong bytes.
    i32 reserved = 0;
    ar(reserved);
    ar.flags(s.starportEnabled);
}

} // namespace

template<class Archive> void fields(Archive& ar, Of<Side> auto& s) {
    ar(s.index, s.house, s.credits, s.spice, s.storage, s.creditsDrip, s.spiceDrip, s.techLevel,
       s.startCredits, s.present);
    pools(ar, s);
    // Reading starts from exactly kPoolStep empty links, so that none are left from a larger pool
    // the world had before, and the loop below has elements to fill.
    if constexpr (requires { ar.in; }) s.links.assign(kPoolStep, {});
    // Only the first kPoolStep links go here, even when the pools have grown. writeTail stores the
    // rest, which leaves this part the same length for saves of every version.
    for (std::size_t i = 0; i < kPoolStep; ++i) ar(s.links[i]);
    // One list for each kind of object, 1 to 4, the same ones that checkPools follows. Element 0
    // is not stored.
    for (int kind = 1; kind <= 4; ++kind) ar(s.head[kind], s.tail[kind]);
    ar(s.freeSlots);
    tallies(ar, s);
    production(ar, s);
    deliveries(ar, s);
}
static_assert(memberCount<Side>() == 42 && memberCount<Production>() == 21);

// ---------------------------------------------------------------- The map and the world's own state

template<class Archive> void fields(Archive& ar, Of<Cell> auto& c) {
    ar(c.tile, c.flags, c.shroudByte, c.mark, c.buildingSide, c.buildingSlot);
}
static_assert(memberCount<Cell>() == 6);

template<class Archive> void fields(Archive& ar, Of<PathPoint> auto& p) {
    ar(p.x, p.y);
}
static_assert(memberCount<PathPoint>() == 2);

template<class Archive> void fields(Archive& ar, Of<PathFinder> auto& f) {
    ar(f.clockwise.points, f.clockwise.count, f.clockwise.mark);
    ar(f.counterClockwise.points, f.counterClockwise.count, f.counterClockwise.mark);
    ar(f.crossings.points, f.crossings.count);
}
static_assert(memberCount<PathFinder>() == 5);

template<class Archive> void fields(Archive& ar, Of<MisEvent> auto& e) {
    ar(e.x, e.y, e.value, e.conditionCount, e.kind, e.count, e.side, e.targetSide, e.allianceValue,
       e.deliveryTag, e.conditions, e.negate, e.data);
}
static_assert(memberCount<MisEvent>() == 13);

template<class Archive> void fields(Archive& ar, Of<MisCondition> auto& c) {
    ar(c.interval, c.counter, c.amount, c.x, c.y, c.ratio, c.side, c.kind, c.buildingType, c.unitType);
}
static_assert(memberCount<MisCondition>() == 10);

template<class Archive> void fields(Archive& ar, Of<MissionMessage> auto& m) {
    ar(m.code, m.tick);
}
static_assert(memberCount<MissionMessage>() == 2);

template<class Archive> void fields(Archive& ar, Of<Crate> auto& c) {
    ar(c.x, c.y, c.type, c.active, c.stage, c.respawns, c.timer);
}
static_assert(memberCount<Crate>() == 7);

template<class Archive> void fields(Archive& ar, Of<ScheduledReinforcement> auto& r) {
    ar(r.id, r.side, r.dueTick, r.createdTick, r.x, r.y, r.edge, r.types);
}
static_assert(memberCount<ScheduledReinforcement>() == 8);

template<class Archive> void fields(Archive& ar, Of<CheatState> auto& c) {
    ar(c.buildingOverride, c.unitOverride, c.deliveryQueue, c.instantBuild);
    ar.flags(c.used);
    ar(c.reinforcements);
}
static_assert(memberCount<CheatState>() == 6);

template<class Archive> void fields(Archive& ar, Of<ScriptVariable> auto& v) {
    ar(v.value, v.previous, v.changedTick);
}
static_assert(memberCount<ScriptVariable>() == 3);

template<class Archive> void fields(Archive& ar, Of<ExtMission> auto& m) {
    ar.flags(m.enabled);
    ar(m.events, m.conditions, m.next, m.elseIndex, m.variables, m.random, m.initialTiles, m.tileAttributes,
       m.breakCount, m.loopBreak, m.skipFlag);
}
static_assert(memberCount<ExtMission>() == 12);

template<class Archive> void fields(Archive& ar, Of<RallyPoint> auto& r) {
    ar(r.side, r.slot, r.creationTick, r.x, r.y);
}
static_assert(memberCount<RallyPoint>() == 5);

template<class Archive> void fields(Archive& ar, Of<RallyPending> auto& r) {
    ar(r.side, r.slot, r.tick, r.x, r.y);
}
static_assert(memberCount<RallyPending>() == 5);

template<class Archive> void fields(Archive& ar, Of<AttackMove> auto& m) {
    ar(m.side, m.slot, m.type, m.x, m.y, m.engaged, m.anchorX, m.anchorY);
}
static_assert(memberCount<AttackMove>() == 8);

namespace {

template<class Archive> void missionState(Archive& ar, Of<World> auto& w) {
    ar(w.events, w.conditions);
    ar.local(w.messages);
    ar(w.missionTimer);
    ar.flags(w.won, w.lost, w.gameDecided, w.endAnnounced);
    ar(w.hasBuildings, w.hasUnits, w.hasObjects, w.deadOrder, w.deadCount);
    ar.flags(w.skirmish);
}

// Chooses between reading and writing as pools does, with kMostElements as the limit.
template<class Archive> void particles(Archive& ar, Of<World> auto& w) {
    if constexpr (requires { ar.in; })
        ar.pool(w.particles, kMostElements);
    else
        ar.pool(w.particles);
    ar(w.particleCount);
}

// Width and height are overwritten too when reading, which is why load remembers the old ones
// first.
template<class Archive> void common(Archive& ar, Of<World> auto& w) {
    ar(w.width, w.height, w.cells, w.sides, w.alliance, w.ticks, w.seed, w.localSide, w.pending);
    ar(w.pathFinder, w.shakeTicks);
    ar.local(w.replyType, w.replyPending);
    ar(w.difficulty);
    for (auto& latch : w.localLatches) ar.flags(latch);
    ar(w.revealCursor, w.shakeOffset);
    missionState(ar, w);
    ar(w.ai, w.startPositions, w.startTaken, w.crates);
    particles(ar, w);
    ar(w.crateTarget, w.sideColours, w.cheats, w.nextReinforcementId, w.mission);
    ar.flags(w.rallyEnabled);
    ar(w.rallyLinks, w.rallies, w.playAsSide, w.playAsEnd);
}

// endMultiplayer resets the same members, so one that is added here needs a line there as well.
template<class Archive> void multiplayer(Archive& ar, Of<World> auto& w) {
    ar.flags(w.mpRules);
    ar(w.humanMask, w.shroud);
    for (auto& latch : w.noMoneyLatch) ar.flags(latch);
    for (auto& latch : w.powerLatches) ar.flags(latch);
    ar(w.sideOutcome, w.sideEndState, w.mpRuleBits, w.coopPartner);
}

template<class Archive> void army(Archive& ar, Of<ModernAiState> auto& a) {
    ar(a.phase, a.group, a.targetSide, a.targetX, a.targetY, a.stageX, a.stageY, a.rallyX, a.rallyY, a.legs,
       a.reserved1, a.reserved2, a.phaseStart, a.lastAdvance, a.bestGathered, a.bestGatheredAt, a.marchSize,
       a.nearCentreAtAssault, a.waves, a.skipHarvesters);
    // Older saves lack these three. readTail empties modernArmies before it reads, so they begin
    // at their defaults rather than at values from the world before.
    ar.since(saveversion::ArmyWaypoints, a.waypointX, a.waypointY, a.stagePlacedAt);
}
static_assert(memberCount<ModernAiState>() == 23);

// Gives a world without multiplayer rules one fixed set of values. Both directions use it: io
// before writing, and readTail before it looks for the section, so nothing stays behind from an
// earlier game.
void endMultiplayer(World& w) {
    w.mpRules = w.humanMask = 0;
    w.shroud = {};
    w.noMoneyLatch = w.powerLatches = w.sideOutcome = w.sideEndState = {};
    w.mpRuleBits = 0;
    w.coopPartner = 255;
}

// ---------------------------------------------------------------- The tail: sections that came later

void writeModernUnits(OutAr& ar, const Side& side) {
    // The count must rest on the same test as the loop, since the reader trusts it for the number
    // of records. Units in slots 2 and 5 give: 2, then 2 and its fields, then 5 and its fields.
    ar(static_cast<u32>(std::ranges::count_if(side.units, [](const Unit& u) { return u.inUse != 0; })));
    for (u32 slot = 0; slot < side.units.size(); ++slot) {
        if (!side.units[slot].inUse) continue;
        ar(slot);
        modernFields(ar, side.units[slot]);
    }
}

void readModernUnits(InAr& ar, Side& side) {
    SaveReader& in = ar.in;
    const u32 count = in.u32();
    // Each slot is written at most once, so a true count cannot exceed the pool.
    if (count > side.units.size()) throw SaveError("save game: bad modern unit count");
    for (u32 i = 0; i < count; ++i) {
        const u32 slot = in.u32();
        if (slot >= side.units.size()) throw SaveError("save game: bad modern unit index");
        modernFields(ar, side.units[slot]);
    }
}

// What scripts have selected, when they have; each object as its side and slot.
void writeScriptSelection(OutAr& ar, const World& w) {
    // An object is packed as side times 65536 plus slot: slot 5 of side 2 becomes 0x20005. The
    // reader takes it apart with a shift and a mask, so a slot must fit in 16 bits.
    std::vector<u32> units, buildings;
    for (const Side& side : w.sides) {
        for (const Unit& unit : liveUnits(side))
            if (unit.scriptSelected) units.push_back(side.index << 16 | unit.slot);
        for (const Building& building : liveBuildings(side))
            if (building.scriptSelected) buildings.push_back(side.index << 16 | building.slot);
    }
    // With nothing selected not even the tag is written, and the reader's question for it simply
    // fails. If one list has entries, both are stored, the empty one too.
    if (!units.empty() || !buildings.empty()) ar(kScriptTag, units, buildings);
}

void readScriptSelection(InAr& ar, World& w) {
    // The member pointer picks the pool, so one lambda serves both lists. They must be read in the
    // order written, units first, as nothing in the bytes tells them apart.
    const auto select = [&](auto pool) {
        std::vector<u32> objects;
        ar(objects);
        for (const u32 object : objects) {
            // The side is tested first; only then is it used as an index to ask for the size of
            // its pool.
            if (object >> 16 >= kSides || (object & 0xffff) >= (w.sides[object >> 16].*pool).size())
                throw SaveError("save game: bad selection");
            (w.sides[object >> 16].*pool)[object & 0xffff].scriptSelected = true;
        }
    };
    select(&Side::units);
    select(&Side::buildings);
}

// Older saves have the goal behind a blocker where a guard has its post, and a target's place only once.
void putAsideOlderOrders(World& w) {
    for (Side& side : w.sides)
        for (Unit& u : liveUnits(side)) {
            // A unit with nothing to resume has no order put aside and keeps its aside as it is.
            if (u.resumeState <= UnitState::Idle) continue;
            // Assigning a whole new value also returns x and y to their defaults. They are filled
            // in below just for a unit that is attacking a blocker.
            u.aside = {.targetSlot = static_cast<u16>(u.targetSlot),
                       .targetSide = static_cast<u8>(u.targetSide)};
            if (u.state != UnitState::AttackingBlocker) continue;
            // The narrowing is harmless in a world that is kept: checkLoadedValues refuses an
            // orderCellX or orderCellY beyond 1000 either way.
            u.aside.x = static_cast<i16>(u.orderCellX);
            u.aside.y = static_cast<i16>(u.orderCellY);
        }
}

// A negative sentX marks a unit that was not sent anywhere; sentY is not asked.
bool isSent(const Unit& u) {
    return u.inUse && u.sentX >= 0;
}

// Where the units on their way were sent, up to a slot that there is not.
void writeJourneys(OutAr& ar, const Side& side) {
    for (const Unit& u : side.units)
        if (isSent(u)) ar(u.slot, u.sentX, u.sentY);
    // Ends the side's list in place of a count. It is written as a u32 because the reader takes
    // every slot with u32().
    ar(u32{kNoSlot});
}

void readJourneys(InAr& ar, Side& side) {
    // A list without its end mark cannot run on for ever: the reader throws when the bytes are
    // used up.
    for (u32 slot = ar.in.u32(); slot != kNoSlot; slot = ar.in.u32()) {
        // Refuses slots that hold no unit, which relies on the links that checkPools has already
        // proved.
        if (!side.holds(static_cast<int>(slot), SlotKind::Unit)) throw SaveError("save game: bad journey");
        ar(side.units[slot].sentX, side.units[slot].sentY);
    }
}

void writeTail(OutAr& ar, const World& w) {
    ar.flags(w.poolsGrow);
    for (const Side& side : w.sides) {
        const std::size_t count = side.links.size();
        // Only the surplus is stored, and readTail adds kPoolStep again. The links must number at
        // least kPoolStep, or this subtraction wraps round.
        ar(static_cast<u32>(count - kPoolStep));
        for (std::size_t i = kPoolStep; i < count; ++i) ar(side.links[i]);
    }
    const bool rules = w.starportRetry || w.buildTopRow || w.modernAi;
    const bool journeys = std::ranges::any_of(
        w.sides, [](const Side& side) { return std::ranges::any_of(side.units, isSent); });
    // With no optional part the tail ends here, and the reader takes the lack of further bytes as
    // empty. A new section needs its own term in this condition, or it is lost whenever it is the
    // only one. Script selections need none, as they are written only under mpRules.
    if (w.attackMoves.empty() && !w.modernMovement && !w.mpRules && !rules && !journeys) return;
    // Has no tag, so it must be written even when empty as soon as anything follows. Otherwise the
    // reader would take the next tag for the start of this list.
    ar(w.attackMoves);
    if (w.modernMovement) {
        ar(kModernTag);
        for (const Side& side : w.sides) writeModernUnits(ar, side);
    }
    if (w.mpRules) {
        ar(kMultiplayerTag);
        multiplayer(ar, w);
        for (const Side& side : w.sides) {
            // Neither slots nor a count are stored. The reader walks the same lists in the same
            // order, which works because the links were restored earlier.
            for (const Unit& unit : liveUnits(side)) ar(unit.creationTick);
        }
    }
    if (rules) {
        ar(kRulesTag);
        // One bit for each rule: starportRetry and modernAi together give 1 + 4 = 5. The armies
        // follow only when bit 4 is set.
        ar(static_cast<u8>((w.starportRetry ? 1 : 0) | (w.buildTopRow ? 2 : 0) | (w.modernAi ? 4 : 0)));
        if (w.modernAi)
            for (const ModernAiState& state : w.modernArmies) army(ar, state);
    }
    if (w.mpRules && w.mission.enabled) writeScriptSelection(ar, w);
    if (!journeys) return;
    ar(kJourneysTag);
    for (const Side& side : w.sides) writeJourneys(ar, side);
}

// Consumes the tag when it comes next.
bool nextIs(SaveReader& in, u32 tag) {
    // Too few bytes for a tag means that the tail has ended, which is no damage; u32() would throw
    // here.
    if (in.left() < sizeof tag) return false;
    // Reads from a copy, so a tag that does not match stays in place for the next question.
    SaveReader ahead = in;
    if (ahead.u32() != tag) return false;
    in = ahead;
    return true;
}

// A side whose lists end, hold objects of their kind alone and stay inside the pool.
void checkPools(const Side& side, bool mayGrow) {
    const std::size_t size = side.links.size();
    // The four pools and the links share one numbering of slots, so they must all be the same
    // size.
    if (side.units.size() != size || side.buildings.size() != size || side.bullets.size() != size ||
        side.explosions.size() != size || (size > kPoolStep && !mayGrow)) {
        throw SaveError("save game: inconsistent object pool");
    }
    // Catches a slot that stands twice in the free list and would otherwise be given to two
    // objects.
    std::vector<bool> isFree(size);
    for (const i32 slot : side.freeSlots) {
        // By way of u32 a negative slot becomes huge, -1 for instance 4294967295, and fails the
        // test against size before it is used as an index.
        const auto at = static_cast<std::size_t>(static_cast<u32>(slot));
        if (at >= size || side.links[at].kind != SlotKind::Free || isFree[at])
            throw SaveError("save game: bad free slot");
        isFree[at] = true;
    }
    for (int kind = 1; kind <= 4; ++kind) {
        i32 previous = -1;
        // Take the links 3, 5 and back to 3: on the second visit previous is 5, but slot 3, as the
        // head, has -1 before it, and the walk stops with an error.
        for (i32 slot = side.head[kind]; slot != -1; slot = side.links[slot].next) {
            // A list that runs in a circle comes to a slot with another one before it.
            if (static_cast<u32>(slot) >= size || side.links[slot].prev != previous ||
                static_cast<int>(side.links[slot].kind) != kind) {
                throw SaveError("save game: bad object list");
            }
            previous = slot;
        }
        // The tail must be the last slot visited. For an empty list previous is still -1, so the
        // tail has to be -1 too.
        if (side.tail[kind] != previous) throw SaveError("save game: bad object list");
    }
}

void readTail(InAr& ar, World& w) {
    SaveReader& in = ar.in;
    w.poolsGrow = 0;
    if (ar.version >= saveversion::GrowingPools) {
        ar.flags(w.poolsGrow);
        for (Side& side : w.sides) {
            const u32 more = in.u32();
            // Tested before the resize, so that a damaged number cannot ask for a vast amount of
            // memory.
            if (more > kPoolLimit - kPoolStep) throw SaveError("save game: bad pool size");
            side.links.resize(kPoolStep + more);
            for (std::size_t i = kPoolStep; i < side.links.size(); ++i) ar(side.links[i]);
        }
    }
    // Must come before the first walk with liveUnits below, which a circular list would never let
    // end. Saves without growing pools are checked as well.
    for (const Side& side : w.sides) checkPools(side, w.poolsGrow);

    w.attackMoves.clear();
    // Even a new save may stop here, since writeTail returns early when it has nothing optional to
    // add.
    if (ar.version >= saveversion::AttackMoves && in.left() > 0) ar(w.attackMoves);

    w.modernMovement = ar.version >= saveversion::ModernMovement && nextIs(in, kModernTag);
    if (w.modernMovement) {
        for (Side& side : w.sides) readModernUnits(ar, side);
    }

    endMultiplayer(w);
    if (ar.version >= saveversion::Multiplayer && nextIs(in, kMultiplayerTag)) {
        multiplayer(ar, w);
        // The section's presence decides, whatever the flag stored inside it says.
        w.mpRules = 1;
        if (ar.version >= saveversion::CreationTicks) {
            for (Side& side : w.sides) {
                for (Unit& unit : liveUnits(side)) ar(unit.creationTick);
            }
        }
    }

    // Without the section the byte counts as 0, and the lines below then switch all three rules
    // off instead of leaving them as they were.
    const u8 rules = ar.version >= saveversion::Rules && nextIs(in, kRulesTag) ? in.u8() : 0;
    w.starportRetry = (rules & 1) != 0;
    w.buildTopRow = (rules & 2) != 0;
    w.modernAi = (rules & 4) != 0 && ar.version >= saveversion::ModernAi;
    w.modernArmies = {};
    if (w.modernAi)
        for (ModernAiState& state : w.modernArmies) army(ar, state);
    if (w.mpRules && nextIs(in, kScriptTag)) readScriptSelection(ar, w);
    // No version is asked here: the tag alone tells whether journeys follow.
    if (!nextIs(in, kJourneysTag)) return;
    for (Side& side : w.sides) readJourneys(ar, side);
}

} // namespace

// Saving also tidies the world it is given: rules become exactly 0 or 1, and what belongs to a
// rule that is off is reset. Loading produces the same values, so the running world and one read
// from these bytes agree in them.
void SaveAccess::io(OutAr& ar, World& world) {
    for (u8* rule :
         {&world.modernMovement, &world.mpRules, &world.starportRetry, &world.buildTopRow, &world.modernAi})
        *rule = *rule != 0;
    if (!world.mpRules) endMultiplayer(world);
    if (!world.modernAi) world.modernArmies = {};
    common(ar, world);
    writeTail(ar, world);
}

// The mission's map must be loaded already, as the saved size is compared with it. A throw on the
// way leaves the world partly overwritten, so the caller must not play on with it.
void SaveAccess::load(World& world, SaveReader& in, u32 version) {
    InAr ar{in, version};
    const i32 width = world.width, height = world.height;
    common(ar, world);
    // The product is formed in i64, because width times height from a damaged file could overflow
    // an i32.
    if (world.width != width || world.height != height ||
        std::cmp_not_equal(world.cells.size(), static_cast<i64>(width) * height)) {
        throw SaveError("save game map size does not match the loaded map");
    }
    readTail(ar, world);
    // Needs the lists that readTail has checked, and comes before checkLoadedValues so that the
    // places it fills in are checked too.
    if (version < saveversion::OrdersPutAside) putAsideOlderOrders(world);
    checkLoadedValues(world);

    if (world.poolsGrow) {
        for (Side& side : world.sides) side.reservePool(kPoolLimit);
    }
    // None of these are in the save; left alone, they would carry over from the world that was
    // here before.
    world.sounds.clear();
    world.uiSounds.clear();
    world.shots.clear();
    // What is remembered of the map for quick searches belongs to the world that was here.
    world.openCells = {};
    world.modernVehicleIndex.clear();
    world.routeCells.clear();
    world.routeStamp = 0;
    world.formationEntries.clear();
}

} // namespace vyr::game
