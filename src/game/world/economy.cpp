// Money, storage, power and the repair of buildings.
#include "game/world/world.h"

#include <algorithm>
#include <cstdlib>

namespace vyr::game {

namespace {

// One step of a pending change into its counter.
void drip(int& counter, int& pending, int step) {
    // Gains above one step. A pending equal to the step goes to the last branch and moves whole:
    // with step 10, a pending of 25 goes to 15, 5, then 0 and never overshoots.
    if (pending - step > 0) {
        counter += step;
        pending -= step;
    } else if (step < std::abs(pending)) {
        counter -= step;
        pending += step;
    } else {
        counter += pending;
        pending = 0;
    }
}

} // namespace

// Books the payment in the drips only; updateCashDrip moves the counters later. Spice pays first:
// with spice 100, no drips and amount 150, spiceDrip becomes -100 and creditsDrip -50.
bool Production::spend(int amount) {
    if (credits + spice + creditsDrip + spiceDrip < amount) return false;
    const int spiceLeft = spice + spiceDrip - amount;
    if (spiceLeft > 0) {
        spiceDrip -= amount;
    } else {
        creditsDrip += spiceLeft;
        spiceDrip = -spice;
    }
    return true;
}

ProductionSlot* Production::slotOf(int type) {
    const auto slot = std::ranges::find(unitSlots, type, &ProductionSlot::type);
    return slot == unitSlots.end() ? nullptr : &*slot;
}

void World::updateCashDrip(Side& s) {
    const int a = s.creditsDrip;
    const int b = s.spiceDrip;
    // Opposite changes cancel at once: the money moves between the two counters.
    if ((a > 0 && b < 0 && a >= -b) || (a < 0 && b > 0 && b <= -a)) {
        // With a at 50 and b at -20, credits gain 20, spice loses 20 and 30 stays pending, so each
        // counter plus its drip keeps its sum.
        s.creditsDrip = a + b;
        s.credits -= b;
        s.spice += b;
        s.spiceDrip = 0;
    } else if ((a > 0 && b < 0) || (a < 0 && b > 0)) {
        s.spiceDrip = a + b;
        s.spice -= a;
        s.credits += a;
        s.creditsDrip = 0;
    }
    // A sixteenth of what is pending, at least 10: 800 starts with a step of 50 and slows as it
    // shrinks.
    const int step = std::max(10, (std::abs(s.creditsDrip) + std::abs(s.spiceDrip)) >> 4);
    const auto tickSound = [&] {
        if (!isHuman(s.index)) return;
        speech("S_MONEYTICK", false, 15, 0);
        sounds.back().side = s.index;
    };
    if (s.creditsDrip != 0) {
        tickSound();
        drip(s.credits, s.creditsDrip, step);
    }
    if (s.spiceDrip != 0) {
        tickSound();
        drip(s.spice, s.spiceDrip, step);
    }
}

void World::updateStorage() {
    for (Side& s : sides) {
        updateCashDrip(s);
        s.storage = 0;
        for (int slot = s.first(SlotKind::Building); slot != -1; slot = s.next(slot)) {
            const int buildingClass = templateOf(s.buildings[slot]).buildingClass;
            if (buildingClass == buildingclass::Refinery) s.storage += 2000;
            if (buildingClass == buildingclass::Silo) s.storage += 1500;
        }
        if (static_cast<u32>(s.spice) > static_cast<u32>(s.storage)) {
            // A pending loss keeps its end value: spice 2100, drip -300 and storage 2000 leave a
            // drip of -200, still ending at 1800. A pending gain is dropped, as the store is full.
            s.spiceDrip = s.spiceDrip < 0 ? s.spice + s.spiceDrip - s.storage : 0;
            s.spice = s.storage;
        }
    }
}

void World::updatePower() {
    for (Side& s : sides) {
        s.powerOutput = s.powerDrain = 0;
        s.powerPercent = 0;
        if (s.first(SlotKind::Building) == -1) continue;
        int output = 0;
        int demand = 0;
        for (int slot = s.first(SlotKind::Building); slot != -1; slot = s.next(slot)) {
            const Building& b = s.buildings[slot];
            const auto& traits = templateOf(b);
            // Negative power marks a producer, whose output shrinks with its health: -300 at 150
            // of 200 health gives 225. Consumers draw in full however damaged they are.
            if (traits.power < 0)
                output -= traits.power * (b.health * 100 / std::max<int>(traits.maxHealth, 1)) / 100;
            else
                demand += traits.power;
        }
        // The free 200 also keeps the divisor above zero. Output 100 against demand 200 gives 300
        // * 100 / 400 = 75 percent.
        if (output != 0) {
            s.powerOutput = output + kPowerForFree;
            s.powerDrain = demand + kPowerForFree;
            s.powerPercent = static_cast<u32>(s.powerOutput * 100 / s.powerDrain);
        } else {
            s.powerPercent = demand != 0 ? 0 : 200;
        }
    }
    if (!mpRules) {
        powerSpeech(localSide);
    } else {
        for (int side = 0; side < 8; ++side)
            if (humanMask >> side & 1) powerSpeech(side);
    }
    // Has to come after the speeches, which compare the new percentage with that of the previous
    // call.
    for (Side& s : sides) s.previousPowerPercent = s.powerPercent;
}

void World::powerSpeech(int side) {
    const Side& s = sides[side];
    const u32 now = s.powerPercent;
    const u32 before = s.previousPowerPercent;
    if (before == kNoSlot) return;
    u8& radarAnnounced = side == localSide ? localLatches[1] : powerLatches[side];
    const auto announce = [&](const char* cue) {
        if (!isHuman(side)) return;
        speech(cue, false, 0, 0);
        sounds.back().side = side;
    };
    if (now < 100) {
        if (before >= 100) announce("S_POWERDOWN");
        return;
    }
    const bool radar = ownsBuildingOfClass(side, buildingclass::Radar);
    if (before < 100) {
        announce(radar ? "S_RADARONLINE" : "S_POWERUP");
        if (radar) radarAnnounced = 1;
    } else if (!radar) {
        // Losing the radar rearms the latch, so the next one is announced again; while the latch
        // is set, a standing radar stays silent.
        radarAnnounced = 0;
    } else if (!radarAnnounced) {
        announce("S_RADARONLINE");
        radarAnnounced = 1;
    }
}

void World::updateBuildingRepair() {
    // The low three bits of the tick pick the side, so eight ticks in a row serve sides 0 to 7
    // once each.
    const int side = static_cast<int>(ticks & 7);
    Side& s = sides[side];
    const int step = vars().buildingrepairvalue;
    for (int slot = s.first(SlotKind::Building); slot != -1; slot = s.next(slot)) {
        Building& b = s.buildings[slot];
        if (!(b.flags & building::Repairing)) continue;
        const int maxHealth = std::max<int>(templateOf(b).maxHealth, 1);
        if (b.health >= maxHealth) {
            b.flags &= ~building::Repairing;
            continue;
        }
        // Half the building's cost spread over its full health: cost 400, step 4 and health 200
        // give 400 * 4 / 2 / 200 = 4. A step costs at least 1.
        u32 price = (static_cast<u32>(buildingCost(b.type, 0, side)) * static_cast<u32>(step)) >> 1;
        price = price < static_cast<u32>(maxHealth) ? 1 : price / static_cast<u32>(maxHealth);
        if (static_cast<u32>(s.credits + s.spice) < price) {
            // Short of money, the repair is called off, not paused.
            b.flags &= ~building::Repairing;
            continue;
        }
        s.spend(static_cast<int>(price));
        b.health += step;
        if (b.health >= maxHealth) {
            b.health = maxHealth;
            b.flags &= ~building::Repairing;
        }
    }
}

} // namespace vyr::game
