// Everything that arrives by air: reinforcements, purchases, and the lifts of a side's own carryalls.
#include "game/world/pickup.h"
#include "game/world/purchase.h"
#include "game/world/world.h"

#include <algorithm>
#include <cstdlib>

namespace vyr::game {

namespace {

// Positions and heights carry 16 fraction bits, so this is one pixel.
constexpr int kPixel = 1 << 16;
constexpr int kCruising = 60 * kPixel;
constexpr int kLowest = 10 * kPixel;
constexpr int kWholeMap = 255; // how far round a closed place to look for another, in cells
constexpr u8 kDelivered = 254; // a type of the list that was set down already
constexpr u8 kEnd = 255;
// Carryalls that give up or finish a job drop these flags together.
constexpr u32 kMakesDelivery = unit::DeliveryFlyer | unit::OnJob | unit::Carried;

// A ship has unloaded. Another one may still be due, and money may be in it or in picked units.
void endFrigate(Side& s) {
    // Method 2 comes by frigate, method 1 by carryall. The delivery just finished must be inactive
    // before this runs, or it would count as still due.
    const auto due = [](const Delivery& d) { return d.active == 1 && d.method == 2; };
    const auto purchase = [&](const Delivery& d) { return due(d) && d.value == kPurchase; };
    s.frigateBusy = std::ranges::any_of(s.deliveries, due);
    const bool owed = std::ranges::any_of(s.deliveries, purchase) ||
                      std::ranges::any_of(s.starportPicked, [](int picked) { return picked != 0; });
    // The paid sum is the ceiling for refunds, so it is cleared only when no purchase is due and
    // nothing is picked.
    if (!owed) s.starportPaid = 0;
}

} // namespace

static void flap(World& world, Unit& u);
static bool centreFlyer(Unit& u);
static void steerFlyer(World& world, Unit& u);
static void landDelivery(World& world, Unit& u);
static void landCarryall(World& world, Unit& u);
static void setDownCargo(World& world, Unit& u, Unit& cargo, PickupRequest& request);
static void liftCargo(World& world, Unit& u, Unit& cargo, PickupRequest& request);

// False when all of the side's deliveries are still to come.
bool World::queueDelivery(Side& s, int x, int y, int type, int method, int value) {
    const auto free = std::ranges::find_if(s.deliveries, [](const Delivery& d) { return d.active != 1; });
    if (free == s.deliveries.end()) return false;
    Delivery d;
    d.active = 1;
    d.x = x & 0xff;
    d.y = y & 0xff;
    d.tick = static_cast<int>(ticks);
    d.value = value;
    // 255 lets updateDeliveries choose the map edge nearest the goal.
    d.edge = 255;
    d.method = method;
    d.types[0] = static_cast<u8>(type);
    d.types[1] = kEnd;
    *free = d;
    return true;
}

// Moves the point straight out over the nearest map edge and returns the facing, in 32 steps, that
// leads back in. On a 64 by 64 map, (50, 10) is 14 cells from the right and 10 from the top, so it
// becomes (50, -4) with facing 16, downward. A tie goes to the upper or lower edge.
int World::carryallEntryPoint(int& x, int& y, int margin) const {
    x = static_cast<i16>(x);
    y = static_cast<i16>(y);
    const bool right = x > width / 2;
    const bool bottom = y > height / 2;
    const auto toVertical = static_cast<u32>(right ? width - x : x);
    const auto toHorizontal = static_cast<u32>(bottom ? height - y : y);
    if (toVertical < toHorizontal) {
        x = right ? width + 4 + margin : -(4 + margin);
        return right ? 24 : 8;
    }
    y = bottom ? height + 4 + margin : -(4 + margin);
    return bottom ? 0 : 16;
}

// Like carryallEntryPoint, but for a given edge: 0 top, 1 right, 2 bottom, anything else left. The
// coordinate along the edge is kept.
int World::edgeEntryPoint(int& x, int& y, int edge) const {
    switch (edge) {
    case 0: y = -4; return 16;
    case 1: x = width + 4; return 24;
    case 2: y = height + 4; return 0;
    default: x = -4; return 8;
    }
}

// The cell above the starport at which the frigate unloads; false without a starport.
static bool frigateGoal(const Side& s, int& x, int& y) {
    if (s.primary[primary::Starport] == kNoSlot) return false;
    const Building& b = s.buildings[static_cast<size_t>(s.primary[primary::Starport]) % s.buildings.size()];
    // Pixels with 16 fraction bits become cells: a starport at cell (10, 12) is served from (11,
    // 10).
    x = (b.x >> 16) / 32 + 1;
    y = (b.y >> 16) / 32 - 2;
    return true;
}

void World::frigateSpeech(Side& s, const Delivery& d) {
    const int delay = vars().starportfrigatedelay;
    // With a delay of 400, cue 5 covers 300 ticks and more, cue 4 from 200, cue 3 from 100, cue 2
    // the rest, and cue 1 the moment it is due.
    const int left = d.tick - static_cast<int>(ticks);
    const char* cue = left <= 0               ? "FRIGATEIN1"
                      : left < delay / 4      ? "FRIGATEIN2"
                      : left < delay / 2      ? "FRIGATEIN3"
                      : left >= 3 * delay / 4 ? "FRIGATEIN5"
                                              : "FRIGATEIN4";
    vessen(s.index, cue, true, delay / 2, 0);
}

static bool isUnderWay(const Side& s, std::size_t delivery) {
    constexpr u32 kLoaded = unit::DeliveryFlyer | unit::Carried;
    // Delivery flyers keep the index of their delivery in stillTicks. One that is leaving the map
    // no longer counts, even if it still has its load.
    for (const Unit& u : liveUnits(s))
        if (u.stillTicks == delivery && (u.flags & (kLoaded | unit::LeavingMap)) == kLoaded) return true;
    return false;
}

// Follows each delivery from waiting to launched: relaunches or closes those that lost their
// transport, then sends a flyer for each one that is due. The flyer carries no units, only the
// index of its delivery; carryallDrop makes the units on the ground.
void World::updateDeliveries(Side& s) {
    const int frigate = special(Special::FrigateType);
    for (size_t index = 0; index < s.deliveries.size(); ++index) {
        Delivery& d = s.deliveries[index];
        // With retry on, a lost frigate is sent again while a starport stands. This has to come
        // before the next test, which would close the delivery for good.
        if (starportRetry == 1 && d.active == 1 && d.launched && d.method == 2 &&
            s.primary[primary::Starport] != kNoSlot && frigate < kUnitTypes && s.unitsAlive[frigate] == 0)
            d.launched = 0;
        if (d.active == 1 && d.launched && !isUnderWay(s, index)) {
            // A mission destroyed the transport. What was bought is paid back.
            d.active = 0;
            if (d.value == kPurchase) starportRefund(s);
            // Runs after active was cleared, since endFrigate looks for deliveries still due.
            if (d.method == 2) endFrigate(s);
        }
        if (d.active == 1 && !d.launched && d.method == 2 && isHuman(s.index)) frigateSpeech(s, d);
        if (d.active != 1 || d.launched || static_cast<int>(ticks) < d.tick) continue;
        d.launched = 1;

        int x = d.x;
        int y = d.y;
        int facing = 0;
        int slot = -1;
        if (d.method == 2) {
            // One frigate per side at a time; the delivery stays waiting until the other is gone.
            if (frigate < kUnitTypes && s.unitsAlive[frigate] != 0) {
                d.launched = 0;
                continue;
            }
            int goalX = 0, goalY = 0;
            if (!frigateGoal(s, goalX, goalY)) {
                starportRefund(s);
                s.frigateBusy = 0;
                d.active = 0; // paid back, it must not come when there is a starport again
                return;
            }
            x = goalX;
            y = goalY;
            // Moves x and y from the goal out to the map edge, while goalX and goalY keep the
            // place to unload.
            facing = carryallEntryPoint(x, y, 0);
            slot = addUnit(s.index, frigate, x & 0xff, y & 0xff, goalX, goalY, 0, 0);
            if (slot == -1) {
                // The pool is full; the goods are paid and wait.
                d.launched = 0;
                d.tick = static_cast<int>(ticks) + 64;
                continue;
            }
            s.units[slot].destX = goalX;
            s.units[slot].destY = goalY;
            // Transports are taken off the side's counts here and below, so they do not figure as
            // units it made.
            --s.unitsMade[frigate];
            s.frigateBusy = 1;
        } else if (d.method == 1) {
            // An edge of 255 asks for the nearest one.
            facing = d.edge == 255 ? carryallEntryPoint(x, y, 0) : edgeEntryPoint(x, y, d.edge);
            const int carryall = special(Special::CarryallType);
            slot = addUnit(s.index, carryall, x & 0xff, y & 0xff, d.x, d.y, 0, 0);
            if (slot == -1) {
                d.launched = 0; // tried again with the next update
                return;
            }
            s.units[slot].destX = d.x;
            s.units[slot].destY = d.y;
            --s.carryallCount;
            --s.unitsMade[carryall];
            if (d.value != 4) vessen(s.index, "REINFORCE", true, 0, 1);
        } else {
            return;
        }
        --s.unitCount;
        Unit& flyer = s.units[slot];
        // Cells become pixels with fraction in one shift: 5 bits for 32 pixels and 16 for the
        // fraction. Here x is unmasked, so -4 gives -128 pixels; the unsigned cast lets a negative
        // cell be shifted.
        flyer.x = static_cast<int>(static_cast<u32>(x) << 21);
        flyer.y = static_cast<int>(static_cast<u32>(y) << 21);
        flyer.facing = flyer.turretFacing = facing;
        // Links flyer and delivery; isUnderWay, landDelivery and carryallDrop rely on it.
        flyer.stillTicks = static_cast<u8>(index);
        // Unharmed makes damageTiles pass over the flyer, so blasts cannot cost the side its
        // delivery.
        flyer.flags |= unit::Unharmed | kMakesDelivery;
        // Cargo is shown only when the list holds exactly one item.
        if (d.method == 1 && d.types[0] != kEnd && d.types[1] == kEnd) flyer.flags |= unit::ShowsCargo;
        unitAdjustState(flyer, UnitState::Moving);
    }
}

// Positions beyond the edge have no cell and are ignored.
void World::markFlyer(int x, int y, bool on) {
    Cell* cell = cellAt(x & 0xff, y & 0xff);
    if (!cell) return;
    if (on)
        cell->flags |= cell::Aircraft;
    else
        cell->flags &= ~cell::Aircraft;
}

// Moves a flyer by one step and returns false only when it has come to rest over the middle of its
// goal. Circling ignores the goal and turns toward turretFacing, which the caller sets. A dead
// flyer is no longer steered and drifts on with its last heading and speed.
bool World::flyUnit(Unit& u, bool circling) {
    const auto& traits = templateOf(u);
    if (u.state != UnitState::Dead) {
        if (circling) {
            u.stepSpeed = static_cast<int>(traits.speed);
            rotateFlyerBody(u, u.turretFacing);
        } else {
            flap(*this, u);
            // Cells left of or above the map wrap to high bytes, -1 to 255, so on a map 64 wide
            // they pass the test against 68 just as the far side does. The flyer ends here without
            // destroyUnit, so with no explosion and no loss counted.
            if ((u.flags & unit::DeliveryFlyer) && (u.flags & unit::LeavingMap) &&
                ((u.nextCellX & 0xff) >= width + 4 || (u.nextCellY & 0xff) >= height + 4)) {
                unitAdjustState(u, UnitState::Dead);
                return true;
            }
            // Bombers do not stop over the goal but fly on across it.
            if (traits.kind != kind::Bomber && (u.nextCellX & 0xff) == (u.destX & 0xff) &&
                (u.nextCellY & 0xff) == (u.destY & 0xff))
                return centreFlyer(u);
            steerFlyer(*this, u);
        }
    }
    // Same table layout as in destroyUnit: 512 speeds for each facing. One pixel a step is entry
    // 32 of its facing.
    const int step = u.facing * 512 + (u.stepSpeed >> 11);
    u.x += sinTableFlat(step);
    u.y -= cosTableFlat(step);
    // The old cell is unmarked before the new one is marked; when both are the same, the mark
    // survives.
    markFlyer(u.nextCellX, u.nextCellY, false);
    u.cellX = u.nextCellX = u.x >> 21 & 0xff;
    u.cellY = u.nextCellY = u.y >> 21 & 0xff;
    markFlyer(u.cellX, u.cellY, true);
    u.stepsLeft = 0;
    return true;
}

// The wings of some flyers beat: up, down, and a longer rest below.
static void flap(World& world, Unit& u) {
    const int kind = world.templateOf(u).kind;
    if (kind != kind::Bomber && kind != kind::Wanderer) return;
    // animTick counts idle calls, so a value of 4 puts a change on every fifth call.
    if (u.animTick != 0) {
        --u.animTick;
        return;
    }
    u.animTick = 4;
    // prone serves as the direction of the beat. The frames run 0, 1, 2, rest there for 20 calls,
    // then 1 and 0, where the direction turns again.
    if (!u.prone) {
        if (++u.animFrame < 2) return;
        u.prone = 1;
        u.animTick = 20;
    } else if (--u.animFrame <= 0) {
        u.animFrame = 0;
        u.prone = 0;
    }
}

// Cells 252 to 255 lie beyond the left and the upper edge.
static int signedCell(int cell) {
    // Undoes the byte mask: 252 becomes -4 and 255 becomes -1.
    return (cell & 0xff) >= 252 ? (cell & 0xff) - 256 : cell & 0xff;
}

// Above its goal a flyer moves to the middle of the cell; false once it is there.
static bool centreFlyer(Unit& u) {
    const int centreX = signedCell(u.destX) * 32 + 16;
    const int centreY = signedCell(u.destY) * 32 + 16;
    const int px = u.x >> 16;
    const int py = u.y >> 16;
    // One pixel a call on each axis. Only whole pixels are compared, so the fraction cannot keep
    // the flyer moving to and fro.
    if (px != centreX) u.x += px < centreX ? kPixel : -kPixel;
    if (py != centreY) u.y += py < centreY ? kPixel : -kPixel;
    return px != centreX || py != centreY;
}

// Chooses speed and heading toward the destination.
static void steerFlyer(World& world, Unit& u) {
    // Sets turretFacing as the wanted heading and lets rotateFlyerBody turn the body toward it.
    // Bombers also release their bombs here.
    const auto& traits = world.templateOf(u);
    const bool bomber = traits.kind == kind::Bomber;
    const int goalX = signedCell(u.destX);
    const int goalY = signedCell(u.destY);
    const int cellX = signedCell(u.nextCellX);
    const int cellY = signedCell(u.nextCellY);
    const int px = u.x >> 16;
    const int py = u.y >> 16;
    // Squared, so 16 below means four cells.
    const int distance = (cellX - goalX) * (cellX - goalX) + (cellY - goalY) * (cellY - goalY);
    int speed = static_cast<int>(traits.speed);
    // Flyers on a job brake near the goal by 5 percent a call, from 4 pixels to 3.8 and so on, and
    // settle at one pixel a step. This lets them meet the goal cell instead of overshooting it.
    if (!(u.flags & unit::KeepsSpeed) && (u.flags & kMakesDelivery) && distance <= 16)
        speed = u.stepSpeed <= kPixel ? kPixel : toInt(u.stepSpeed * 0.95);

    bool steers = true;
    if (bomber) {
        // For bombers cloakCounter is the number of bombs left. One falls every eight ticks near
        // the goal; the slot shifts the beat so that several bombers do not drop together.
        if (distance <= 16 && ((world.ticks ^ u.slot) & 7) == 0 && u.cloakCounter != 0) {
            world.addBullet(static_cast<int>(u.side), traits.primaryWeapon, 0, static_cast<int>(u.slot), px,
                            py, px, py, -1, 255);
            --u.cloakCounter;
        }
        if (u.cloakCounter == 0) u.flags |= unit::LeavingMap;
        // Within 32, some five and a half cells, a bomber holds its course and so passes over the
        // goal; it also flies straight out once empty.
        steers = u.cloakCounter != 0 && distance >= 32;
    }
    // Reduces the heading to 32 facings: 16384 >> 11 is 8.
    u.turretFacing = headingOf(goalX * 32 + 16 - px, goalY * 32 + 16 - py) >> 11 & 31;
    u.flags |= unit::Steering;
    u.stepSpeed = speed;
    if (steers) world.rotateFlyerBody(u, u.turretFacing);
}

static void leaveOverNearestEdge(World& world, Unit& u) {
    int x = u.nextCellX;
    int y = u.nextCellY;
    world.carryallEntryPoint(x, y, 0);
    // Masked as elsewhere, so an exit at -4 is stored as 252 and read back by signedCell.
    u.destX = x & 0xff;
    u.destY = y & 0xff;
    world.unitAdjustState(u, UnitState::Moving);
}

// Decides what a flyer at cruising height does next. Deliveries head for their goal, land or
// leave. A side's own carryall takes its cargo to the drop, goes down for a unit it was sent for,
// accepts a new request, or circles. Climbing ends in this state, so every interrupted landing
// comes back through here.
void World::updateCarryallIdle(Unit& u) {
    const int side = static_cast<int>(u.side);
    Side& s = sides[side];
    const bool cargo = u.flags & unit::Carried;
    if (u.flags & unit::DeliveryFlyer) {
        if (cargo && !(u.flags & unit::LeavingMap)) {
            const bool there =
                (u.nextCellX & 0xff) == (u.destX & 0xff) && (u.nextCellY & 0xff) == (u.destY & 0xff);
            unitAdjustState(u, there ? UnitState::FlyingDown : UnitState::Moving);
        } else if (!(u.flags & unit::OnJob)) {
            leaveOverNearestEdge(*this, u);
        }
        return;
    }
    if (cargo) {
        // For a side's own carryall, cloakCounter is the index of its request, set when the
        // request was accepted.
        const PickupRequest& request = s.pickupQueue[u.cloakCounter & 31];
        if (u.nextCellX == request.destX && u.nextCellY == request.destY) {
            unitAdjustState(u, UnitState::FlyingDown);
            return;
        }
        u.flags &= ~(unit::OnJob | unit::DeliveryFlyer);
        // Read from the request each time, because landCarryall writes a new place there when the
        // old one is blocked.
        u.destX = request.destX;
        u.destY = request.destY;
        unitAdjustState(u, UnitState::Moving);
        return;
    }
    if (u.flags & unit::OnJob) {
        unitAdjustState(u, UnitState::FlyingDown);
        return;
    }
    const int entry = pickupEntryFor(s, u);
    if (entry == -1) {
        // It circles near its last goal, and where its player can see it: at the map's edge it would else fly
        // along that, farther and farther away.
        constexpr int kFar = 20; // cells; a circle takes some 14
        const bool known = onMap(u.destX, u.destY);
        const int x = cellOf(u.x), y = cellOf(u.y);
        if (!onMap(x, y) || (known && cellsApart(x, y, u.destX, u.destY) > kFar)) {
            // Without a usable goal it heads for the middle of the map: width * 32 / 2 pixels.
            const int goalX = known ? u.destX * 32 + 16 : width * 16;
            const int goalY = known ? u.destY * 32 + 16 : height * 16;
            u.turretFacing = headingOf(goalX - pixelOf(u.x), goalY - pixelOf(u.y)) >> 11 & 31;
        } else if (((ticks ^ u.slot) & 7) == 0)
            u.turretFacing = (u.turretFacing + 1) & 31;
        flyUnit(u, true);
        return;
    }
    PickupRequest& request = s.pickupQueue[entry];
    u.destX = request.pickupX;
    u.destY = request.pickupY;
    u.targetSlot = request.unitSlot;
    // targetSide does not hold a side here but the state the cargo returns to; setDownCargo reads
    // it.
    u.targetSide = static_cast<u32>(request.savedState & 0xff);
    u.cloakCounter = static_cast<u8>(entry);
    // Taken together with the slot is what leaveRequest searches for if this carryall is lost
    // before the lift.
    request.state = pickup::Taken;
    request.carryallSlot = u.slot;
    unitAdjustState(u, UnitState::Moving);
    u.flags |= unit::OnJob;
}

void World::updateFlyingDown(Unit& u) {
    if (u.flags & unit::DeliveryFlyer)
        landDelivery(*this, u);
    else
        landCarryall(*this, u);
}

// Runs on each call of the descent and checks the place anew. Lowers the flyer to 10 pixels, then
// calls carryallDrop until the list is done, and sends it away empty.
static void landDelivery(World& world, Unit& u) {
    const auto& traits = world.templateOf(u);
    const int side = static_cast<int>(u.side);
    Side& s = world.sides[side];
    if (traits.kind == kind::Frigate && !(u.flags & unit::LeavingMap)) {
        // The loss of its starport ends a delivery, even if another one stands there by now.
        const Delivery& d = s.deliveries[u.stillTicks % 10];
        int x = 0, y = 0;
        const bool open = d.active == 1 && d.launched && d.method == 2 && frigateGoal(s, x, y);
        // If another starport is primary by now, the frigate climbs and flies to that one.
        if (!open || u.nextCellX != x || u.nextCellY != y) {
            if (open) {
                u.destX = x;
                u.destY = y;
            } else {
                // Carried stays set, but with LeavingMap isUnderWay no longer counts this flyer,
                // so a delivery still active is closed and repaid by updateDeliveries.
                u.flags = (u.flags & ~unit::OnJob) | unit::LeavingMap;
            }
            // The speed was braked for the approach and has to be restored.
            u.stepSpeed = static_cast<int>(traits.speed);
            world.unitAdjustState(u, UnitState::FlyingUp);
            return;
        }
    } else if (u.z > kLowest && (!world.canUnitUseSquare(u.nextCellX, u.nextCellY, u, side, passes::Nobody) ||
                                 world.cellAt(u.nextCellX, u.nextCellY)->flags & cell::Building)) {
        int x = u.nextCellX;
        int y = u.nextCellY;
        world.nearestFreeTile(x, y, kWholeMap);
        u.destX = x;
        u.destY = y;
        world.unitAdjustState(u, UnitState::FlyingUp);
        return;
    }
    if (u.z > kLowest) {
        u.z -= kPixel;
        return;
    }
    // True means there is more to unload or to wait for, so the flyer stays down.
    if (world.carryallDrop(u)) return;
    if (traits.kind == kind::Frigate) endFrigate(s);
    u.flags = (u.flags & ~(unit::OnJob | unit::Carried)) | unit::LeavingMap;
    world.unitAdjustState(u, UnitState::FlyingUp);
    if (world.aiActive(side)) world.aiDeliveryDone(side, u.stillTicks % 10);
}

// Serves both ends of a lift: down empty to fetch a unit, down loaded to release it. Whatever
// happens at the bottom, the carryall climbs again afterwards.
static void landCarryall(World& world, Unit& u) {
    const int side = static_cast<int>(u.side);
    Side& s = world.sides[side];
    PickupRequest& request = s.pickupQueue[u.cloakCounter & 31];
    const bool carrying = u.flags & unit::Carried;
    // leaveRequest or another order has ended the request, so the descent is pointless and the
    // carryall is free again.
    if (!carrying && request.state == pickup::Finished) {
        u.flags &= ~kMakesDelivery;
        world.unitAdjustState(u, UnitState::FlyingUp);
        return;
    }
    if (u.targetSlot == kNoSlot && !carrying) return;
    if (carrying && !world.canUnitUseSquare(u.nextCellX, u.nextCellY, u, side, passes::Nobody)) {
        int x = u.nextCellX;
        int y = u.nextCellY;
        world.nearestFreeTile(x, y, kWholeMap);
        // The new place goes into the request, not into the carryall, since updateCarryallIdle
        // takes the goal from there.
        request.destX = x;
        request.destY = y;
        world.unitAdjustState(u, UnitState::FlyingUp);
        return;
    }
    Unit& cargo = s.units[u.targetSlot % s.units.size()];
    // Gone is set by destroyUnit when a hanging unit dies, so Carried alone does not prove there
    // is a cargo.
    const bool hangs =
        u.targetSlot != kNoSlot && (cargo.flags & (unit::Carried | unit::Gone)) == unit::Carried;
    if (carrying && !hangs) { // lost on the way
        request.state = pickup::Free;
        u.flags &= ~kMakesDelivery;
        world.unitAdjustState(u, u.z < kCruising ? UnitState::FlyingUp : UnitState::Idle);
        return;
    }
    // Before it goes down for a unit, it turns to that unit's facing at cruising height.
    if (!carrying && u.z >= kCruising && !world.rotateFlyerBody(u, cargo.facing)) return;
    if (u.z > kLowest) {
        u.z -= kPixel;
        return;
    }
    if (carrying)
        setDownCargo(world, u, cargo, request);
    else if ((cargo.flags & unit::Carried) || cargo.state != UnitState::AwaitingAirlift)
        u.flags = (u.flags & ~unit::OnJob) | unit::LeavingMap;
    else
        liftCargo(world, u, cargo, request);
    world.unitAdjustState(u, UnitState::FlyingUp);
}

// Puts the cargo back on the ground and frees the request. The cargo's cell must be right
// beforehand: dragCargo keeps it so in flight, and endAirlift sets it itself.
static void setDownCargo(World& world, Unit& u, Unit& cargo, PickupRequest& request) {
    cargo.flags &= ~unit::Carried;
    cargo.z = 0;
    // The low byte of targetSide is the state saved when the lift was requested.
    world.restartInState(cargo, static_cast<UnitState>(u.targetSide & 0xff));
    if (cargo.state == UnitState::Guarding) {
        cargo.orderCellX = cargo.destX;
        cargo.orderCellY = cargo.destY;
    }
    if (Cell* cell = world.cellAt(cargo.cellX, cargo.cellY)) {
        if (world.templateOf(cargo).isInfantry) {
            cargo.spot = cargo.nextSpot = 0;
            // The low three bits of a cell name the side of its occupant, so the old ones are
            // cleared first. For infantry the side is stored a second time from bit 25 up.
            cell->flags = (cell->flags & ~(7u | cell::InfantrySide)) | u.side | 0x20 | u.side << 25;
        } else {
            cell->flags = (cell->flags & ~7u) | cell::Vehicle | u.side;
        }
        world.cellChanged(*cell);
    }
    request.state = pickup::Free;
    u.flags &= ~unit::Carried;
}

static void liftCargo(World& world, Unit& u, Unit& cargo, PickupRequest& request) {
    // The ground cell is released first, while the unit's cell and spot still describe where it
    // stands.
    world.leaveCell(cargo, cargo.cellX, cargo.cellY, cargo.spot);
    u.flags = (u.flags | unit::Carried) & ~0x4000000u;
    cargo.selected = false;
    cargo.flags |= unit::Carried;
    world.restartInState(cargo, UnitState::Carried);
    request.state = pickup::Hanging;
}

void World::updateFlyingUp(Unit& u) {
    // Climbs one pixel a call and stops at 61.
    u.z = std::min(u.z + kPixel, kCruising + kPixel); // it may climb again and again while no place is free
    if (u.z > kCruising - 1) unitAdjustState(u, UnitState::Idle);
}

// Copies the carryall's place to the cargo. Delivery flyers are left out, because their load is a
// list and not a unit.
void World::dragCargo(Unit& u) {
    if (templateOf(u).kind != kind::Carryall || !(u.flags & unit::Carried) ||
        (u.flags & unit::DeliveryFlyer) || u.targetSlot == kNoSlot)
        return;
    Side& s = sides[u.side];
    Unit& cargo = s.units[u.targetSlot % s.units.size()];
    if (!(cargo.flags & unit::Carried)) return;
    cargo.cellX = u.cellX;
    cargo.cellY = u.cellY;
    cargo.nextCellX = u.nextCellX;
    cargo.nextCellY = u.nextCellY;
    cargo.stepsLeft = 0;
    cargo.x = u.x;
    cargo.y = u.y;
    // It hangs 10 pixels below, which is the height at which the carryall stops, so the cargo is
    // at 0 when it is released.
    cargo.z = u.z - 10 * kPixel;
    cargo.facing = u.facing;
    cargo.turretFacing = u.turretFacing;
}

// The unit that waits for this carryall does something else.
void World::leaveRequest(const Unit& carryall) {
    const int side = static_cast<int>(carryall.side);
    for (PickupRequest& request : sides[side].pickupQueue) {
        // Only requests still waiting for the lift match; one whose cargo already hangs is left
        // alone.
        if (request.state != pickup::Taken || (request.carryallSlot & 0xffff) != carryall.slot) continue;
        // Finished rather than Free, so that landCarryall notices if the carryall is still on its
        // way down.
        request.state = pickup::Finished;
        Unit* waiting =
            request.unitSlot == kNoSlot ? nullptr : unit(side, static_cast<int>(request.unitSlot));
        if (waiting) unitAdjustState(*waiting, static_cast<UnitState>(request.savedState));
    }
}

// Takes the unit, a carryall or what hangs under one, out of its airlift: the cargo is set down where it is.
// False when there is no room below.
bool World::endAirlift(Unit& u) {
    const int side = static_cast<int>(u.side);
    Unit *carryall = nullptr, *cargo = nullptr;
    if (kindOf(u) == kind::Carryall) {
        carryall = &u;
        // May be null; the dead or released are sorted out below.
        if (u.flags & unit::Carried) cargo = unit(side, static_cast<int>(u.targetSlot));
    } else if (u.flags & unit::Carried) {
        cargo = &u;
        // The cargo does not know its carrier, so the side's units are searched for the carryall
        // that names this slot.
        for (Unit& other : liveUnits(sides[side]))
            if (kindOf(other) == kind::Carryall && !(other.flags & unit::DeliveryFlyer) &&
                other.flags & unit::Carried && other.targetSlot == u.slot)
                carryall = &other;
    }
    if (!carryall) return true;
    // A cargo that died in the air may have left its slot to another unit.
    if (cargo && (cargo->state == UnitState::Dead || !(cargo->flags & unit::Carried))) cargo = nullptr;
    if (cargo) {
        int x = carryall->nextCellX, y = carryall->nextCellY;
        // Looks up to eight cells away. Nothing has been changed yet, so a failure leaves the
        // airlift as it was.
        if (!canUnitUseSquare(x, y, *cargo, side, passes::Nobody) && !nearestFreeTile(x, y, 8)) return false;
        cargo->cellX = cargo->nextCellX = x;
        cargo->cellY = cargo->nextCellY = y;
        cargo->x = cellCentre(x);
        cargo->y = cellCentre(y);
        // The position is set above because this marks the cell the cargo stands in.
        setDownCargo(*this, *carryall, *cargo, sides[side].pickupQueue[carryall->cloakCounter & 31]);
    }
    leaveRequest(*carryall);
    if (carryall->flags & (unit::OnJob | unit::Carried) || cargo) {
        carryall->flags &= ~kMakesDelivery;
        carryall->targetSlot = kNoSlot;
        unitAdjustState(*carryall, carryall->z < kCruising ? UnitState::FlyingUp : UnitState::Idle);
    }
    return true;
}

// Sets down at most one item of the list per call. True keeps the flyer on the ground, to go on or
// to try again; false means the delivery is closed and the flyer may leave.
bool World::carryallDrop(Unit& flyer) {
    const int side = static_cast<int>(flyer.side);
    Side& s = sides[side];
    const bool frigate = templateOf(flyer).kind == kind::Frigate;
    // Works on every eighth tick for a frigate and every fourth for a carryall, so the waiting
    // counts below are in those units.
    if (ticks & (frigate ? 7 : 3)) return true;
    Delivery& d = s.deliveries[flyer.stillTicks % 10];
    int x = flyer.nextCellX & 0xff;
    int y = flyer.nextCellY & 0xff;
    const Cell* cell = cellAt(x, y);
    const bool blocked = cell && (cell->flags & (frigate ? cell::Units : cell::Occupied));
    const auto finish = [&d] {
        d.active = 0;
        return false;
    };
    if (blocked && !frigate) {
        // After some 160 blocked ticks it climbs; on its next descent landDelivery looks for
        // another place.
        if (++flyer.sinceFired > 40) unitAdjustState(flyer, UnitState::FlyingUp);
        return true;
    }
    if (blocked && starportRetry != 1) {
        // Without retry a frigate waits 80 attempts, 640 ticks, then repays the rest and gives up.
        if (++flyer.sinceFired <= 80) return true;
        if (d.value == kPurchase) starportRefund(s); // what it takes home again
        return finish();
    }
    if (!blocked) flyer.sinceFired = 0;
    // Items are marked in place, so the first unmarked one is the next. Finding the end mark or
    // the end of the array means all are done.
    const auto next = std::ranges::find_if(d.types, [](u8 type) { return type != kDelivered; });
    if (next == d.types.end() || *next == kEnd) return finish();
    if (blocked) {
        if (flyer.sinceFired == 255) flyer.sinceFired = 0;
        // With retry a blocked frigate waits 80 attempts, then sets the item down on a free tile
        // within two cells.
        if (flyer.sinceFired < 80) {
            ++flyer.sinceFired;
            return true;
        }
        if (!nearestFreeTile(x, y, 2)) return true;
    }
    const int type = *next;
    const bool last = next + 1 == d.types.end() || next[1] == kEnd;
    // On the lowest difficulty, sides hostile to the human lose every item at an odd index: of
    // five, numbers 1 and 3 are skipped.
    if (difficulty == 0 && hostileToHuman(side) && ((next - d.types.begin()) & 1)) {
        *next = kDelivered;
        return true;
    }
    // Holds the list back while the delay for a full pool runs.
    if (static_cast<int>(ticks) < d.tick) return true;
    const int slot = type < kUnitTypes ? addUnit(side, type, x, y, x, y, 0, 0) : -1;
    // The item stays unmarked, so the same one is tried again after 64 ticks.
    if (slot == -1 && type < kUnitTypes && ((frigate && starportRetry == 1) || !s.hasRoom(poolsGrow == 1))) {
        d.tick = static_cast<int>(ticks) + 64; // a full pool may have room by then
        return true;
    }
    if (frigate && d.value == kPurchase) {
        // What is set down is no longer owed; what cannot stand there is paid back.
        const int price = purchasePrice(d, static_cast<std::size_t>(next - d.types.begin()));
        // Never more than is still recorded as paid: at a price of 500 with 300 left, the share is
        // 300.
        const int share = std::clamp(price, 0, std::max(s.starportPaid, 0));
        s.starportPaid -= share;
        if (slot == -1) returnCredits(s, share);
    }
    // An item that can never be placed, such as an unknown type, is marked too; otherwise the list
    // would stop at it for ever.
    if (slot == -1) {
        *next = kDelivered;
        return true;
    }
    Unit& u = s.units[slot];
    u.facing = flyer.facing;
    u.dropMark = d.tag;
    const int kind = unitTemplate(type).kind;
    // Used for frigate goods only: they roll off the pad and then follow the starport's rally
    // order, if the starport still stands.
    const auto leaveStarport = [&] {
        restartInState(u, UnitState::LeavingRepairPad);
        if (s.primary[primary::Starport] != kNoSlot)
            rallyUnitLeft(
                side, slot,
                s.buildings[static_cast<size_t>(s.primary[primary::Starport]) % s.buildings.size()]);
    };
    if (kind == kind::Harvester) {
        u.state = u.resumeState = UnitState::MovingToHarvest;
        if (frigate) {
            u.homeSlot = getRefineryIndex(side);
            leaveStarport();
        } else {
            // Without a refinery these stay at the drop cell, so the harvester only looks for a
            // place near where it landed.
            int dockX = x, dockY = y;
            if (const Building* refinery =
                    nearestBuildingWithBehaviour(x, y, side, buildingclass::Refinery, dockX, dockY))
                u.homeSlot = refinery->slot;
            findDriveOnTileNear(side, dockX, dockY);
            u.destX = dockX;
            u.destY = dockY;
            restartInState(u, UnitState::Moving);
        }
    } else {
        u.resumeState = UnitState::Idle;
        if (frigate) {
            // A carryall needs no way off the pad, so it is left as it was created.
            if (kind != kind::Carryall) leaveStarport();
        } else {
            // Drives the unit off the drop cell, which would otherwise block the next item.
            int freeX = x, freeY = y;
            findDriveOnTileNear(side, freeX, freeY);
            u.destX = freeX;
            u.destY = freeY;
            restartInState(u, UnitState::Moving);
        }
    }
    u.flags |= unit::Delivered | (last ? unit::LastDelivered : 0);
    // For delivered units this field holds the index of the delivery, not the countdown that
    // damageUnit starts.
    u.deviateLeft = flyer.stillTicks % 10;
    *next = kDelivered;
    return true;
}

} // namespace vyr::game
