// What the events of extended scripts do. Operands may come from variables and hold anything: a type, side,
// slot or index outside its table makes an action do nothing.
#include "game/computer/ai_fields.h"
#include "game/missions/ext_runner.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <string>

namespace vyr::game {

namespace {

int half(const u8* bytes) {
    return bytes[0] | bytes[1] << 8;
}

i32 wrap(i64 value) {
    return static_cast<i32>(static_cast<u32>(value));
}

constexpr int kMostOrders = 64;

} // namespace

i32 ExtEventRunner::valueOperation(i32 value, i32 operand, int op) {
    const i64 v = value;
    const int shift = operand & 31;
    const i64 r = op >= 19 && op <= 24 ? world.draw() : 0;
    switch (op) {
    case 0: return operand;
    case 1: return wrap(v + operand);
    case 2: return wrap(v - operand);
    case 3: return wrap(v * operand);
    case 4: return wrap(v * operand) / 100;
    case 5: return operand == 0 ? value : wrap(v / operand);
    case 6: return operand == 0 ? 0 : wrap(v % operand);
    case 7: return std::min(value, operand);
    case 8: return std::max(value, operand);
    case 9: return std::min(wrap(v + operand), 255);
    case 10: return std::max(wrap(v - operand), 0);
    case 11: return value & operand;
    case 12: return value | operand;
    case 13: return value ^ operand;
    case 14: return wrap(v << shift);
    case 15: return value >> shift;
    case 16: return wrap(static_cast<u32>(value) | 1u << shift);
    case 17: return wrap(static_cast<u32>(value) & ~(1u << shift));
    case 18: return wrap(static_cast<u32>(value) ^ 1u << shift);
    case 19: return operand == 0 ? 0 : wrap(r % operand);
    case 20: return operand == 0 ? value : wrap(v + r % operand);
    case 21: return operand == 0 ? value : wrap(v - r % operand);
    case 22: return operand == 0 ? 0 : wrap(v * (r % operand));
    case 23:
    case 24: {
        const i32 spread = wrap(v * operand) / 100;
        if (spread == 0) return value;
        return wrap(op == 23 ? v + r % spread : v - r % spread);
    }
    default: return value;
    }
}

// Gives an order to each selected unit of a side that `fits`, at most 64.
template<class Fits, class Give> void ExtEventRunner::forSelectedUnits(int side, Fits fits, Give give) {
    int given = 0;
    for (const Unit& u : liveUnits(world.sides[static_cast<u32>(side)])) {
        if (!chosen(u) || u.state == UnitState::Dead || !fits(world.templateOf(u))) continue;
        give(static_cast<int>(u.slot));
        if (++given == kMostOrders) return;
    }
}

// What an action costs, in objects looked at: more for what changes the surroundings of a place or goes
// through all that a side has.
std::size_t ExtEventRunner::workOf(int kind, const std::array<i32, 4>& x, const std::array<i32, 4>& y,
                                   const std::array<i32, 6>& v) const {
    constexpr std::size_t kSmall = 10, kCircle = 100, kSide = 1000;
    const std::size_t map = world.cells.size();
    const auto span = [](i64 from, i64 to, int size) {
        return static_cast<std::size_t>(std::clamp<i64>(to - from + 1, 1, size));
    };
    switch (kind) {
    case eventkind::SwitchSide:
    case eventkind::HideMap: return map;
    case eventkind::Reveal: return v[0] == 0 ? map : kCircle;
    case eventkind::SpawnUnits: return kCircle * static_cast<std::size_t>(std::clamp(v[0], 1, 25));
    case eventkind::Concrete: return kCircle + span(x[0], x[1], world.width) * span(y[0], y[1], world.height);
    case eventkind::Bloom:
        return kCircle + 2 * span(-i64{v[0]}, v[0], world.width) * span(-i64{v[0]}, v[0], world.height);
    case eventkind::ReplaceTiles: return map * static_cast<std::size_t>(std::clamp(v[0], 1, 6));
    case eventkind::Strike:
    case eventkind::AddUnit:
    case eventkind::ChangeTiles: return kCircle;
    case eventkind::RevealAround:
        return kSmall + 4 * static_cast<std::size_t>(std::clamp(v[0], 0, 7) * std::clamp(v[0], 0, 7));
    case eventkind::SetRelation:
    case eventkind::EliminateSide:
    case eventkind::TechLevel:
    case eventkind::AddBuilding:
    case eventkind::AddRuin:
    case eventkind::UpgradeBuildings: return kSide;
    case eventkind::BuildingOwner: return kCircle;
    case eventkind::Sound:
    case eventkind::Message:
    case eventkind::UnitOwner:
    case eventkind::HideCell:
    case eventkind::RepairUnit:
    case eventkind::Deploy:
    case eventkind::RepairBuilding:
    case eventkind::SellBuilding: return kSmall;
    default: return kind < eventkind::Move ? 1 : kind > eventkind::SpecialWeapon ? 0 : kSide;
    }
}

void ExtEventRunner::executeAction(int kind, const std::array<i32, 4>& x, const std::array<i32, 4>& y,
                                   const std::array<i32, 6>& v, const u8* data, int object) {
    work += workOf(kind, x, y, v);
    if (kind < eventkind::KillUnit)
        worldAction(kind, x, y, v, data);
    else if (kind < eventkind::RemoveCrate)
        objectAction(kind, x, y, v, object);
    else if (kind < eventkind::Move)
        cellAction(kind, x, y, v, object);
    else if (kind < eventkind::SetVariable)
        orderAction(kind, x, y, v, object);
    else
        scriptAction(kind, x, y, v);
}

void ExtEventRunner::worldAction(int kind, const std::array<i32, 4>& x, const std::array<i32, 4>& y,
                                 const std::array<i32, 6>& v, const u8* data) {
    const int side = v[1] & 7;
    const u32 at = static_cast<u32>(side);
    Side& s = world.sides[at];
    const i32 w = wide(data + 1);
    const auto aiValue = [&](int offset) {
        u8* place = &world.ai[at][static_cast<u32>(offset)];
        const i32 value = valueOperation(wide(place), v[5], v[3]);
        std::memcpy(place, &value, sizeof value);
    };
    // A sound that everybody hears, from nowhere.
    const auto soundForAll = [&](i32 sound, bool prio) {
        SoundEvent event;
        event.sound = sound;
        event.always = 1;
        event.prio = prio;
        world.sounds.push_back(event);
    };
    const bool isWeapon = v[2] >= 0 && v[2] <= 63;
    switch (kind) {
    case eventkind::CarryallDelivery:
    case eventkind::StarportDelivery:
        addDelivery(x[0], y[0], side, v[0], v[2], v[4], v[5], kind + 1, data);
        break;
    case eventkind::SetRelation: {
        const int other = v[2] & 7;
        world.alliance[at][static_cast<u32>(other)] = static_cast<u8>(v[3]);
        const bool ends = v[3] == 0 || v[3] == 2;
        if (ends) world.resetEnemyForSide(side, other);
        if (v[4] != 0) {
            world.alliance[static_cast<u32>(other)][at] = static_cast<u8>(v[3]);
            if (ends) world.resetEnemyForSide(other, side);
        }
        break;
    }
    case eventkind::EliminateSide:
        for (Building& b : liveBuildings(s))
            if (b.state != UnitState::Dead) world.destroyBuilding(b, true);
        for (Unit& u : liveUnits(s))
            if (u.state != UnitState::Dead && world.kindOf(u) != kind::Worm) world.destroyUnit(u);
        s.present = false;
        break;
    case eventkind::SellOff: writeField(world.ai[at], mind::sellOffMode, 1); break;
    case eventkind::Sound:
        if (v[4] != 0)
            world.playSound(v[5], x[0], y[0]);
        else
            soundForAll(v[5], v[3] != 0);
        break;
    case eventkind::UnitBuildInterval: aiValue(mind::unitBuildInterval.offset); break;
    case eventkind::AttackInterval: aiValue(mind::attackInterval.offset); break;
    case eventkind::Credits: setCash(side, v[3], v[5]); break;
    case eventkind::TechLevel:
        s.techLevel = valueOperation(s.techLevel, v[5], v[3]);
        if (v[4] != 0) world.updateIcons(side);
        break;
    case eventkind::Win:
    case eventkind::Lose: world.missionOutcome(kind == eventkind::Win); break;
    case eventkind::SwitchSide: switchMySide(side, v[3], v[4] != 0); break;
    case eventkind::HideMap: hideMap(); break;
    case eventkind::Reveal:
        if (v[0] == 0)
            world.revealMap();
        else
            world.revealCircle(x[0], y[0], v[0]);
        break;
    case eventkind::ShowTimer: world.missionTimer = valueOperation(world.missionTimer, v[5], v[3]); break;
    case eventkind::HideTimer: world.missionTimer = -1; break;
    case eventkind::Message:
        if (v[3] == 0) world.speech("S_CHATMSG", true, 0, 0);
        if (v[3] == 2 || v[3] == 3) soundForAll(w, v[3] == 3);
        world.messages.push_back({wide(data + 21), world.ticks});
        break;
    case eventkind::SpawnUnits: unitSpawn(x[0], y[0], side, v[0], v[3], v[5], data); break;
    case eventkind::SetCondition: {
        const int n = static_cast<int>(script.conditions.size());
        if (n > 0 && (side < n || v[1] < n)) {
            const i32 value = v[5];
            std::memcpy(&script.conditions[static_cast<u32>((v[1] & 255) % n)][8], &value, sizeof value);
        }
        break;
    }
    case eventkind::SetEventDone:
        if (v[5] >= 0 && static_cast<u32>(v[5]) < script.events.size()) {
            u8& flags = script.events[static_cast<u32>(v[5])][eventrecord::Flags];
            flags = static_cast<u8>(v[4] != 0 ? flags | eventflag::HasRun : flags & ~eventflag::HasRun);
        }
        break;
    case eventkind::Music: {
        const char* text = reinterpret_cast<const char*>(data);
        world.missionText.assign(text, std::find(text, text + 25, '\0'));
        break;
    }
    case eventkind::Strike: {
        int px = wrap(i64{x[0]} * 32 + x[2]);
        int py = wrap(i64{y[0]} * 32 + y[2]);
        randomSpread(px, py, x[3], y[3], v[3] != 0);
        if (px < 0 || py < 0 || px >= world.width * 32 || py >= world.height * 32 || !isWeapon) break;
        world.damageTiles(px, py, 0, v[2], side, kNoSlot, false);
        const int explosion = world.weaponTemplate(v[2]).hitExplosion;
        if (v[4] == 0 || explosion == -1) break;
        world.addExplosion(side, explosion, px, py);
        if (explosion < world.explosionCount())
            world.playSound(world.explosionTemplate(explosion).sound, x[0], y[0]);
        break;
    }
    case eventkind::AddUnit: addUnit(x[0], y[0], side, v[0], v[2], v[3], v[4], v[5], w); break;
    case eventkind::AddBuilding: addBuilding(x[0], y[0], side, v[0], v[2], v[3], v[4], v[5], w); break;
    case eventkind::FireAtPoint: {
        if (!isWeapon) {
            setVariable(data[1], -1);
            break;
        }
        int px = wrap(i64{x[1]} * 32 + x[2]);
        int py = wrap(i64{y[1]} * 32 + y[2]);
        randomSpread(px, py, x[3], y[3], v[3] != 0);
        const int slot = world.addBullet(side, v[2], 0, kNoSlot, wrap(i64{x[0]} * 32 + 16),
                                         wrap(i64{y[0]} * 32 + 16), px, py, kNoSlot, -1);
        setVariable(data[1], slot);
        if (slot >= 0) s.bullets[static_cast<u32>(slot)].scriptTag = static_cast<u8>(v[5]);
        if (v[4] != 0) world.playSound(world.weaponTemplate(v[2]).sound, x[0], y[0]);
        break;
    }
    case eventkind::AddExplosion: {
        int px = wrap(i64{x[0]} * 32 + x[2]);
        int py = wrap(i64{y[0]} * 32 + y[2]);
        randomSpread(px, py, x[3], y[3], v[3] != 0);
        const bool known = v[2] >= 0 && v[2] < world.explosionCount();
        const int slot = known ? world.addExplosion(side, v[2], px, py) : -1;
        setVariable(data[1], slot);
        if (slot >= 0) s.explosions[static_cast<u32>(slot)].scriptTag = static_cast<u8>(v[5]);
        if (v[4] != 0 && known) world.playSound(world.explosionTemplate(v[2]).sound, x[0], y[0]);
        break;
    }
    case eventkind::AddCrate: {
        const Cell* cell = world.cellAt(x[0], y[0]);
        if (cell && !(cell->flags & cell::Crate) && v[1] >= 0 && v[1] < static_cast<int>(CrateType::NoCrate))
            world.placeCrate(x[0], y[0], v[5] == 0 ? 0x7fffffff : static_cast<u32>(v[5]), v[1], v[0], v[3]);
        break;
    }
    case eventkind::Concrete: layConcrete(x, y, side, v[5]); break;
    case eventkind::Bloom: spiceBloom(x[0], y[0], v[0], v[3], v[4] != 0); break;
    case eventkind::Shake: world.shakeTicks = v[5]; break;
    case eventkind::MoveView: {
        const bool centre = v[3] == 0;
        const int scale = v[4] != 0 ? 1 : 32;
        const int middle = centre && v[4] == 0 ? 16 : 0;
        world.cameraRequest = {1, wrap(i64{x[0]} * scale + middle), wrap(i64{y[0]} * scale + middle), centre};
        break;
    }
    case eventkind::ChangeTiles: {
        const i64 columns = x[1];
        const i64 rows = y[1];
        if (columns * rows > 12) break;
        for (i64 j = 0; j < rows && columns > 0; ++j)
            for (i64 i = 0; i < columns; ++i)
                changeMapTile(wrap(x[0] + i), wrap(y[0] + j), half(data + 1 + 2 * (j * columns + i)), v[3]);
        refreshSpice(x[0], y[0], static_cast<int>(std::clamp<i64>(x[0] + columns + 1, 0, world.width)),
                     static_cast<int>(std::clamp<i64>(y[0] + rows + 1, 0, world.height)));
        break;
    }
    case eventkind::ReplaceTiles:
        if (v[0] > 6) break;
        for (int cy = 0; cy < world.height; ++cy)
            for (int cx = 0; cx < world.width; ++cx)
                for (int k = 0; k < v[0]; ++k) {
                    if (world.cellAt(cx, cy)->tile != half(data + 1 + 4 * k)) continue;
                    changeMapTile(cx, cy, half(data + 3 + 4 * k), v[3]);
                    break;
                }
        break;
    case eventkind::AddRuin: {
        if (v[2] < 0 || v[2] >= kBuildingTypes || !world.onMap(x[0], y[0])) break;
        const i32 shake = world.shakeTicks;
        const int slot = world.addBuilding(side, v[2], x[0], y[0], false, true, true);
        if (Building* b = world.building(side, slot)) {
            world.destroyBuilding(*b, false);
            --s.buildingCount;
            --s.buildingsMade[static_cast<u32>(v[2])];
            b->deathTimer = 1;
        }
        world.shakeTicks = shake;
        break;
    }
    case eventkind::FireAtObject: fireAtObject(x, y, side, v, w); break;
    case eventkind::RestartCondition:
        if (v[5] >= 0 && static_cast<u32>(v[5]) < script.conditions.size()) {
            ExtCondition& c = script.conditions[static_cast<u32>(v[5])];
            if (c[conditionrecord::Kind] != conditionkind::Interval &&
                c[conditionrecord::Kind] != conditionkind::Timer &&
                c[conditionrecord::Kind] != conditionkind::RandomInterval)
                break;
            const i32 now = static_cast<i32>(world.ticks);
            c[26] = 0;
            std::memcpy(&c[20], &now, sizeof now);
        }
        break;
    case eventkind::TransferCredits: transferCredits(side, v[3], v[5]); break;
    case eventkind::UpgradeBuildings: setBuildingUpgrades(side, v[2], v[3], v[5]); break;
    case eventkind::StarportStock:
        if (v[2] >= 0 && v[2] < kUnitTypes) {
            i32& stock = s.starportStock[static_cast<u32>(v[2])];
            stock = valueOperation(stock, v[5], v[3]);
        }
        break;
    case eventkind::StarportPrice:
        if (v[2] >= 0 && v[2] < kUnitTypes) {
            i32& price = s.starportPrice[static_cast<u32>(v[2])];
            price =
                v[4] != 0 ? world.unitTemplate(v[2]).cost : std::max(valueOperation(price, v[5], v[3]), 0);
        }
        break;
    case eventkind::StarportOffer:
        // 255 leaves the place empty.
        if (v[0] >= 0 && v[0] <= 7 && (v[2] == 255 || (v[2] >= -1 && v[2] < kUnitTypes)))
            s.starportOffer[static_cast<u32>(v[0])] = static_cast<i8>(v[2]);
        break;
    case eventkind::ComputerValue: changeAiValue(side, v, w); break;
    default: break;
    }
}

void ExtEventRunner::changeAiValue(int side, const std::array<i32, 6>& v, int offset) {
    const int width = v[0] == 0 ? 1 : v[0] == 1 ? 2 : 4;
    if (v[0] < 0 || v[0] > 3 || offset < 0 || offset > kAiBlockSize - width) return;
    u8* place = &world.ai[static_cast<u32>(side)][static_cast<u32>(offset)];
    i32 value = 0;
    std::memcpy(&value, place, static_cast<u32>(width));
    if (v[0] == 3) {
        const float f = std::bit_cast<float>(value);
        const float g = std::bit_cast<float>(v[5]);
        float result = f;
        switch (v[3]) {
        case 0: result = g; break;
        case 1: result = f + g; break;
        case 2: result = f - g; break;
        case 3: result = g * f; break;
        case 4: result = static_cast<float>(static_cast<double>(f * g) / 100.0); break;
        case 5: result = g == 0 ? f : f / g; break;
        case 7: result = g < f ? g : f; break;
        case 8: result = g > f ? g : f; break;
        default: break;
        }
        // The bits of "not a number" differ between processors.
        constexpr i32 kNotANumber = 0x7fc00000;
        value = v[3] == 0 ? v[5] : std::isnan(result) ? kNotANumber : std::bit_cast<i32>(result);
    } else {
        if (v[0] == 0) value = static_cast<i8>(value);
        if (v[0] == 1) value = static_cast<i16>(value);
        value = valueOperation(value, v[5], v[3]);
    }
    std::memcpy(place, &value, static_cast<u32>(width));
}

void ExtEventRunner::fireAtObject(const std::array<i32, 4>& x, const std::array<i32, 4>& y, int side,
                                  const std::array<i32, 6>& v, int resultVariable) {
    int targetSide = v[2] & 7;
    int targetSlot = script.variables[static_cast<u32>(v[3]) & 0xff].value;
    if (v[0] < 0 || v[0] > 63 || targetSlot < 0 || targetSlot > kNoSlot) {
        setVariable(resultVariable, -1);
        return;
    }
    const int px = wrap(i64{x[0]} * 32 + x[1]);
    const int py = wrap(i64{y[0]} * 32 + y[1]);
    int tx = 0, ty = 0;
    const SlotKind kind = slotKind(targetSide, targetSlot);
    if (kind == SlotKind::Building) {
        world.closestBuildingTile(px / 32, py / 32, *world.building(targetSide, targetSlot), tx, ty);
        tx = tx * 32 + 16;
        ty = ty * 32 + 16;
        targetSlot = kNoSlot;
        targetSide = -1;
    } else if (kind == SlotKind::Unit) {
        const Unit& target = *world.unit(targetSide, targetSlot);
        tx = pixelOf(target.x);
        ty = pixelOf(target.y);
    }
    const int slot = world.addBullet(side, v[0], 0, kNoSlot, px, py, tx, ty, targetSlot, targetSide);
    setVariable(resultVariable, slot);
    if (slot >= 0)
        world.sides[static_cast<u32>(side)].bullets[static_cast<u32>(slot)].scriptTag = static_cast<u8>(v[5]);
    if (v[4] != 0) world.playSound(world.weaponTemplate(v[0]).sound, px / 32, py / 32);
}

void ExtEventRunner::objectAction(int kind, const std::array<i32, 4>& x, const std::array<i32, 4>& y,
                                  const std::array<i32, 6>& v, int object) {
    const int side = v[1] & 7;
    Side& s = world.sides[static_cast<u32>(side)];
    const auto changedFlags = [&](u32 flags) {
        const u32 bit = 1u << (v[5] & 31);
        return v[3] == 0 ? flags | bit : v[3] == 1 ? flags & ~bit : v[3] == 2 ? flags ^ bit : flags;
    };
    const auto changedHealth = [&](i32 health, u32 most) {
        const i64 amount = v[4] != 0 ? i64{v[5]} * most / 100 : v[5];
        return static_cast<i32>(std::clamp<i64>(v[3] != 0 ? health + amount : health - amount, 0, most));
    };
    if (kind < eventkind::KillBuilding) {
        Unit* u = world.unit(side, object);
        if (!u) return;
        const auto& traits = world.templateOf(*u);
        const u32 type = u->type;
        const bool dead = u->state == UnitState::Dead;
        switch (kind) {
        case eventkind::KillUnit:
            if (dead) break;
            // Without a trace, what hangs under a carryall stays behind, if there is room below. A delivery
            // goes with its flyer.
            if (v[4] == 0 || (!(u->flags & unit::DeliveryFlyer) && !world.endAirlift(*u))) {
                world.destroyUnit(*u);
            } else {
                u->state = UnitState::Dead;
                u->deathTicks = 1;
                u->trackedSlot = kNoSlot;
            }
            break;
        case eventkind::UnitHealth:
            if (dead) break;
            u->health = changedHealth(u->health, traits.maxHealth);
            if (u->health == 0) world.destroyUnit(*u);
            break;
        case eventkind::UnitOwner:
            // An event for all sides meets the new owner's, too: they stay as they are.
            if (v[2] >= 0 && v[2] < kSides && v[2] != side) world.changeUnitOwner(side, v[2], object, false);
            break;
        case eventkind::UnitType:
            if (v[4] != 0 || v[2] < 0 || v[2] >= kUnitTypes) break;
            {
                const auto& next = world.unitTemplate(v[2]);
                u->health = std::max(1, wrap(i64{next.maxHealth} + u->health - traits.maxHealth));
                u->flags = (u->flags & ~traits.flags) | next.flags;
                u->stepSpeed = static_cast<i32>(next.speed);
                u->type = static_cast<u32>(v[2]);
            }
            break;
        case eventkind::UnitFlag: u->flags = changedFlags(u->flags); break;
        case eventkind::UnitField: unitField(*u, v[0], v[2], v[3], v[5]); break;
        case eventkind::SelectUnit:
            chosen(*u) = true;
            if (v[4] != 0) u->selectedBackup = false;
            break;
        case eventkind::AirliftUnit: airliftUnit(side, x[0], y[0], v[4] != 0, object); break;
        default: break;
        }
        if (u->type != type) { // it counts as what it is now
            const int nextKind = world.kindOf(*u);
            --s.unitsAlive[type];
            ++s.unitsAlive[u->type];
            s.harvesterCount += (nextKind == kind::Harvester) - (traits.kind == kind::Harvester);
            const int carryalls = (nextKind == kind::Carryall) - (traits.kind == kind::Carryall);
            if (!(u->flags & unit::DeliveryFlyer)) s.carryallCount += carryalls;
            s.carryallsAlive += carryalls;
        }
        return;
    }
    Building* b = world.building(side, object);
    if (!b) return;
    const auto& traits = world.templateOf(*b);
    const bool dead = b->state == UnitState::Dead;
    switch (kind) {
    case eventkind::KillBuilding:
        if (dead) break;
        if (v[4] == 0) {
            world.destroyBuilding(*b, false);
        } else {
            b->state = UnitState::Dead;
            b->deathTimer = 1;
            b->attackerSlot = kNoSlot;
        }
        break;
    case eventkind::BuildingHealth:
        if (dead) break;
        b->health = changedHealth(b->health, traits.maxHealth);
        if (b->health == 0) world.destroyBuilding(*b, false);
        break;
    case eventkind::BuildingOwner:
        if (v[2] < 0 || v[2] >= kSides || v[2] == side) break;
        b->flags |= building::InfiltratorEntering;
        if (!world.captureBuilding(side, v[2], object)) b->flags &= ~building::InfiltratorEntering;
        break;
    case eventkind::BuildingType:
        if (v[2] >= 0 && v[2] < kBuildingTypes) {
            const auto& next = world.buildingTemplate(v[2]);
            b->health = std::max(1, wrap(i64{next.maxHealth} + b->health - traits.maxHealth));
            b->flags = (b->flags & ~traits.flags) | next.flags;
            b->type = static_cast<u32>(v[2]);
            --s.groupCount[traits.group % kBuildingTypes];
            ++s.groupCount[next.group % kBuildingTypes];
        }
        break;
    case eventkind::BuildingFlag: b->flags = changedFlags(b->flags); break;
    case eventkind::BuildingField: buildingField(*b, v[0], v[2], v[3], v[5]); break;
    case eventkind::SelectBuilding:
        chosen(*b) = true;
        if (v[4] != 0) b->selectedBackup = false;
        break;
    default: break;
    }
}

void ExtEventRunner::cellAction(int kind, const std::array<i32, 4>& x, const std::array<i32, 4>& y,
                                const std::array<i32, 6>& v, int object) {
    if (kind == eventkind::RemoveCrate) {
        Crate& crate = world.crates[static_cast<u32>(object) % world.crates.size()];
        crate.active = false;
        if (Cell* cell = world.cellAt(crate.x, crate.y)) cell->flags &= ~cell::Crate;
        return;
    }
    Cell* cell = world.cellAt(x[0], y[0]);
    if (!cell) return;
    const std::size_t index = world.cellIndex(x[0], y[0]);
    switch (kind) {
    case eventkind::CellTile: changeMapTile(x[0], y[0], v[5], v[3]); break;
    case eventkind::CellFlag: {
        const u32 bit = 1u << (v[5] & 31);
        const u32 old = cell->flags;
        cell->flags = v[3] == 0 ? old | bit : v[3] == 1 ? old & ~bit : v[3] == 2 ? old ^ bit : old;
        world.cellChanged(*cell);
        for (u32 cover : {cell::Spice, cell::Concrete})
            if ((old & cover) && !(cell->flags & cover) && index < script.initialTiles.size())
                cell->tile = script.initialTiles[index];
        if (v[5] >= 20 && v[5] <= 22) refreshSpice(x[0], y[0], x[0] + 2, y[0] + 2);
        break;
    }
    case eventkind::CellField: {
        const auto operate = [&](i32 old) { return valueOperation(old, v[5], v[3]); };
        if (v[0] == 0 && v[2] == 0)
            cell->tile = static_cast<u16>((cell->tile & 0xff00) |
                                          static_cast<u8>(operate(static_cast<i8>(cell->tile))));
        else if (v[0] == 0 && v[2] == 1)
            cell->tile = static_cast<u16>((cell->tile & 0xff) |
                                          static_cast<u8>(operate(static_cast<i8>(cell->tile >> 8))) << 8);
        else if (v[0] == 0 && v[2] == 8)
            cell->shroudByte = static_cast<u8>(operate(static_cast<i8>(cell->shroudByte)));
        else if (v[0] == 0 && v[2] == 9)
            cell->mark = static_cast<u8>(operate(static_cast<i8>(cell->mark)));
        else if (v[0] == 1 && v[2] == 0)
            cell->tile = static_cast<u16>(operate(static_cast<i16>(cell->tile)));
        else if (v[0] == 1 && v[2] == 2 && index < script.initialTiles.size())
            script.initialTiles[index] =
                static_cast<u16>(operate(static_cast<i16>(script.initialTiles[index])));
        else if (v[0] == 2 && v[2] == 4)
            cell->flags = static_cast<u32>(operate(static_cast<i32>(cell->flags)));
        world.cellChanged(*cell);
        break;
    }
    case eventkind::RevealAround: world.revealCircle(x[0], y[0], v[0]); break;
    case eventkind::HideCell: hideTile(x[0], y[0]); break;
    default: break;
    }
}

void ExtEventRunner::orderAction(int kind, const std::array<i32, 4>& x, const std::array<i32, 4>& y,
                                 const std::array<i32, 6>& v, int object) {
    const int side = v[1] & 7;
    const int other = v[2] & 7;
    Side& s = world.sides[static_cast<u32>(side)];
    using T = formats::UnitTemplate;
    const auto all = [](const T&) { return true; };
    const auto armed = [](const T& t) { return t.primaryWeapon != -1; };
    const bool restore = v[4] != 0;
    switch (kind) {
    case eventkind::Move:
        forSelectedUnits(side, all, [&](int u) { world.orderMove(side, u, x[0], y[0]); });
        restoreUnitSelection(side, restore);
        break;
    case eventkind::Dock:
        forSelectedUnits(side, all, [&](int u) {
            world.append({.type = OrderType::DockAtRefinery,
                          .side = side,
                          .slot = u,
                          .targetSide = side,
                          .targetSlot = object});
        });
        restoreUnitSelection(side, restore);
        break;
    case eventkind::RepairAt:
        forSelectedUnits(
            side, [](const T& t) { return !t.isInfantry; },
            [&](int u) {
                world.append({.type = OrderType::RepairUnit,
                              .side = side,
                              .slot = u,
                              .targetSide = side,
                              .targetSlot = object});
            });
        restoreUnitSelection(side, restore);
        break;
    case eventkind::RepairUnit:
        if (const Unit* u = world.unit(side, object);
            u && u->state != UnitState::Dead && !world.templateOf(*u).isInfantry)
            world.append({.type = OrderType::RepairUnit, .side = side, .slot = object, .targetSide = side});
        break;
    case eventkind::AttackUnit:
        forSelectedUnits(other, armed, [&](int u) { world.orderAttackUnit(other, u, side, object); });
        restoreUnitSelection(other, restore);
        break;
    case eventkind::AttackBuilding:
        forSelectedUnits(
            other,
            [](const T& t) {
                return t.kind != kind::Harvester && t.kind != kind::Mcv && t.kind != kind::Thumper;
            },
            [&](int u) { world.orderAttackBuilding(other, u, side, object); });
        restoreUnitSelection(other, restore);
        break;
    case eventkind::AttackCell:
        forSelectedUnits(side, armed, [&](int u) { world.orderAttackTile(side, u, x[0], y[0]); });
        restoreUnitSelection(side, restore);
        break;
    case eventkind::Guard:
        forSelectedUnits(side, armed,
                         [&](int u) { world.append({.type = OrderType::Guard, .side = side, .slot = u}); });
        restoreUnitSelection(side, restore);
        break;
    case eventkind::Scatter:
        forSelectedUnits(side, all,
                         [&](int u) { world.append({.type = OrderType::Scatter, .side = side, .slot = u}); });
        restoreUnitSelection(side, restore);
        break;
    case eventkind::Retreat: {
        int bx = 0, by = 0;
        if (world.findBestBasePosition(side, bx, by))
            forSelectedUnits(side, all, [&](int u) {
                world.append({.type = OrderType::Retreat, .side = side, .slot = u, .x = bx, .y = by});
            });
        restoreUnitSelection(side, restore);
        break;
    }
    case eventkind::Deploy: world.append({.type = OrderType::Deploy, .side = side, .slot = object}); break;
    case eventkind::ReselectBuildings:
    case eventkind::ReselectBuildingsToo: restoreBuildingSelection(side, restore); break;
    case eventkind::SetPrimary: {
        int given = 0;
        for (const Building& b : liveBuildings(s)) {
            if (!chosen(b) || b.state == UnitState::Dead) continue;
            world.append({.type = OrderType::SetPrimary, .side = side, .slot = static_cast<int>(b.slot)});
            if (++given == kMostOrders) break;
        }
        restoreBuildingSelection(side, restore);
        break;
    }
    case eventkind::RepairBuilding:
        world.append({.type = OrderType::RepairBuilding, .side = side, .slot = object});
        break;
    case eventkind::SellBuilding:
        world.append({.type = OrderType::SellBuilding, .side = side, .slot = object});
        break;
    case eventkind::Stop:
        forSelectedUnits(side, all, [&](int u) { world.orderStop(side, u); });
        restoreUnitSelection(side, restore);
        restoreBuildingSelection(side, restore);
        break;
    case eventkind::BuildBuilding:
        world.append({.type = OrderType::BuildBuilding, .side = side, .x = v[2]});
        break;
    case eventkind::CancelBuilding:
        if (v[4] != 0) s.buildingSlot.onHold = 1;
        world.append({.type = OrderType::CancelBuilding, .side = side, .x = s.buildingSlot.type});
        break;
    case eventkind::PlaceBuilding:
        world.append({.type = OrderType::PlaceBuilding,
                      .side = side,
                      .x = x[0],
                      .y = y[0],
                      .targetSide = side,
                      .targetSlot = s.buildingSlot.type});
        break;
    case eventkind::BuildUnit: world.append({.type = OrderType::BuildUnit, .side = side, .x = v[2]}); break;
    case eventkind::CancelUnit:
        for (ProductionSlot& slot : s.unitSlots) {
            const int factory = slot.type < 0 ? -1 : world.unitTemplate(slot.type).builtAt;
            const bool inRange = v[3] > 0 && v[3] < 64;
            const bool matches =
                v[0] == 0 ? slot.type == v[2]
                          : v[3] == 0 || (inRange && factory == world.special(Special::CrateEffects,
                                                                              v[3] < 7 ? v[3] : v[3] + 3));
            if (!matches || slot.type < 0) continue;
            if (v[4] != 0) slot.onHold = 1;
            world.append({.type = OrderType::CancelUnit, .side = side, .x = slot.type});
        }
        break;
    case eventkind::StarportPick:
        if (!s.frigateBusy) world.append({.type = OrderType::StarportPick, .side = side, .x = v[2]});
        break;
    case eventkind::StarportUnpick:
        world.append({.type = OrderType::StarportUnpick, .side = side, .x = v[2]});
        break;
    case eventkind::StarportPurchase:
        world.append({.type = OrderType::StarportPurchase, .side = side});
        break;
    case eventkind::StarportCancel: world.append({.type = OrderType::StarportCancel, .side = side}); break;
    case eventkind::Upgrade: world.append({.type = OrderType::Upgrade, .side = side, .x = v[2]}); break;
    case eventkind::CancelUpgrade:
        if (v[4] != 0) s.upgradeSlot.onHold = 1;
        world.append({.type = OrderType::CancelUpgrade, .side = side, .x = s.upgradeSlot.type});
        break;
    case eventkind::SpecialWeapon:
        world.append({.type = OrderType::SpecialWeapon,
                      .side = side,
                      .x = x[0] & 0xffff,
                      .y = y[0] & 0xffff,
                      .targetSide = side,
                      .targetSlot = v[2]});
        break;
    default: break;
    }
}

void ExtEventRunner::scriptAction(int kind, const std::array<i32, 4>& x, const std::array<i32, 4>& y,
                                  const std::array<i32, 6>& v) {
    const auto variable = [this](i64 index) {
        return script.variables[static_cast<u32>(index) & 0xff].value;
    };
    switch (kind) {
    case eventkind::SetVariable: {
        const i64 target = i64{v[4] != 0 ? variable(v[2]) : 0} + v[0];
        setVariable(wrap(target), valueOperation(variable(target), v[5], v[3]));
        break;
    }
    case eventkind::CopyVariable:
        setVariable(v[0], variable(i64{v[1] != 0 ? variable(v[1]) : 0} + v[2]));
        break;
    case eventkind::RandomNumber: {
        const i64 range = i64{v[5]} - v[2];
        setVariable(v[0], range < 0 ? v[2] : wrap(v[2] + world.draw() % (range + 1)));
        break;
    }
    case eventkind::CountUnits:
    case eventkind::CountBuildings:
    case eventkind::CountBullets:
    case eventkind::CountExplosions:
    case eventkind::CountCrates:
    case eventkind::CountCells:
    case eventkind::CountSides: setVariable(v[0], wrap(i64{variable(v[0])} + 1)); break;
    case eventkind::CountSpice:
    case eventkind::CountMarks:
        if (const Cell* cell = world.cellAt(x[0], y[0])) {
            const int amount = kind == eventkind::CountSpice
                                   ? static_cast<int>((cell->flags & cell::Spice) >> cell::SpiceShift)
                                   : cell->mark;
            setVariable(v[0], wrap(i64{variable(v[0])} + amount));
        }
        break;
    case eventkind::GetTick: setVariable(v[0], static_cast<i32>(world.ticks)); break;
    case eventkind::GetSide: setVariable(v[0], world.playerSide()); break;
    case eventkind::GetDifficulty: setVariable(v[0], world.difficulty); break;
    case eventkind::Call: callBlock(v[5]); break;
    case eventkind::LeaveCall: ++script.breakCount; break;
    case eventkind::LeaveLoop: ++script.loopBreak; break;
    case eventkind::Skip: ++script.skipFlag; break;
    default: break;
    }
}

} // namespace vyr::game
