// The market: units bought for money and brought by the frigate.
#include "game/world/purchase.h"
#include "game/world/world.h"

#include <algorithm>

namespace vyr::game {

// Fills the offer with one type per unit group, in the side's own version, until the list is full;
// unused places stay -1. Stock starts at 0, so nothing can be picked before updateStarport has
// added some.
void World::initStarport(Side& s) {
    s.starportOffer.fill(-1);
    size_t offered = 0;
    for (int type = 0; type < unitTypeCount() && offered < s.starportOffer.size(); ++type) {
        const auto& traits = unitTemplate(type);
        // Only the filled part is searched, because the -1 places behind it have no template.
        // Several types of one group thus yield a single offer.
        const bool known = std::any_of(s.starportOffer.begin(), s.starportOffer.begin() + offered,
                                       [&](int other) { return unitTemplate(other).group == traits.group; });
        if (traits.starportBuyable && !known)
            s.starportOffer[offered++] = sideVersionOfUnit(s.index, traits.group, false);
    }
    s.starportPrice.fill(0);
    s.starportStock.fill(0);
    s.starportPicked.fill(0);
    s.starportEnabled = 1;
}

// Runs two countdowns, one for prices and one for stock. While the price timer is running, the
// stock part below still gets its turn in the same call.
void World::updateStarport(Side& s) {
    if (s.starportEnabled != 1) return;
    const formats::Vars& v = vars();
    if (s.starportPriceTimer != 0) {
        --s.starportPriceTimer;
    } else {
        // Neither prices nor stock move while a purchase is being put together.
        if (std::ranges::any_of(s.starportPicked, [](int picked) { return picked != 0; })) return;
        for (int type : s.starportOffer) {
            if (type < 0) continue;
            const u32 cost = static_cast<u32>(unitCost(type, s.index));
            // With a cost of 1000 and 40 percent the variation is 400, and the price lands between
            // 600 and 999. A variation that rounds down to 0 keeps the plain cost and avoids a
            // remainder by zero.
            const u32 variation = cost * static_cast<u32>(v.starportcostvariationpercent) / 100;
            s.starportPrice[type] = static_cast<int>(cost);
            if (variation)
                s.starportPrice[type] +=
                    static_cast<int>(static_cast<u32>(draw()) % variation) - static_cast<int>(variation);
        }
        // A delay of 80 sets the timer to 10: ten calls count it down and the eleventh sets new
        // prices.
        s.starportPriceTimer = v.starportupdatedelay >> 3;
    }
    if (s.starportStockTimer != 0) {
        --s.starportStockTimer;
        return;
    }
    for (int type : s.starportOffer) {
        // Five in stock is the most this reaches; a type that has them is passed over without
        // drawing a number.
        if (type < 0 || s.starportStock[type] > 4) continue;
        draw();
        if ((seed >> 16 & 0x64) <= static_cast<u32>(v.starportstockincreaseprob)) ++s.starportStock[type];
    }
    s.starportStockTimer = v.starportstockincreasedelay >> 3;
}

static u32 pickedTotal(const Production& own) {
    u32 total = 0;
    for (int type : own.starportOffer)
        if (type >= 0) total += static_cast<u32>(own.starportPicked[type]);
    return total;
}

// Reads productionAhead instead of the side itself. A side out of range counts as having picked
// nothing.
u32 World::starportPickedTotal(int side) const {
    return side < 0 || side > 7 ? 0 : pickedTotal(productionAhead(side));
}

// Takes the money at the moment of picking. A null result covers both success and a silent
// refusal; only a lack of money returns a message. The type is used as an index unchecked, so the
// caller must keep it within the unit types.
const char* World::starportPick(Production& own, int type) const {
    if (own.frigateBusy || pickedTotal(own) >= kMostPicked || own.starportStock[type] == 0 ||
        own.starportPicked[type] >= 5)
        return nullptr;
    const int price = own.starportPrice[type];
    // Paying comes first, so that a pick that cannot be afforded leaves the stock, the picks and
    // starportPaid untouched.
    if (!own.spend(price)) return "LOWMONEY";
    own.starportPaid += price;
    ++own.starportPicked[type];
    --own.starportStock[type];
    return nullptr;
}

// The exact reverse of a pick: one unit back to stock, its price back to the side and off
// starportPaid.
const char* World::starportUnpick(Production& own, int type) const {
    if (own.starportPicked[type] == 0) return nullptr;
    --own.starportPicked[type];
    ++own.starportStock[type];
    returnCredits(own, own.starportPrice[type]);
    own.starportPaid -= own.starportPrice[type];
    return nullptr;
}

// Puts the picked units back on the shelf, without money.
static void returnPicks(Production& own) {
    // Clears the picks as well, so whatever needs them to work out money must run before this.
    for (int type = 0; type < kUnitTypes; ++type) own.starportStock[type] += own.starportPicked[type];
    own.starportPicked.fill(0);
}

// Gives back all that is recorded as paid and says whether there was something. Zeroing the sum
// makes a second call harmless.
bool World::starportRefund(Production& own) const {
    const bool paid = own.starportPaid != 0;
    if (paid) returnCredits(own, own.starportPaid);
    own.starportPaid = 0;
    return paid;
}

// Turns the picks into a delivery by frigate. No money changes hands, since each pick was paid
// when it was made.
const char* World::starportPurchase(Production& own) const {
    // Cleared before the checks, so that each way out lets the player order again.
    own.purchaseOrdered = 0;
    if (!starportOpen(own.index)) {
        starportRefund(own);
        returnPicks(own);
        return nullptr;
    }
    // If all deliveries are in use, the picks and the money stay as they are.
    const auto free = std::ranges::find_if(own.deliveries, [](const Delivery& d) { return d.active != 1; });
    if (free == own.deliveries.end()) return nullptr;
    Delivery delivery;
    delivery.active = 1;
    delivery.tick = static_cast<int>(ticks) + vars().starportfrigatedelay;
    delivery.method = 2;
    delivery.value = kPurchase;
    size_t count = 0;
    for (int type = 0; type < kUnitTypes; ++type)
        for (int i = 0; i < own.starportPicked[type] && count + 1 < delivery.types.size(); ++i) {
            setPurchasePrice(delivery, count, own.starportPrice[type]);
            delivery.types[count++] = static_cast<u8>(type);
        }
    delivery.types[count] = 255;
    // Stock is not touched, as the units left it when they were picked. starportPaid stays too, so
    // that starportLost can still pay it back.
    own.starportPicked.fill(0);
    if (count == 0) return nullptr;
    *free = delivery;
    // From here starportPick refuses, until the flag is cleared.
    own.frigateBusy = 1;
    return nullptr;
}

// Pays back only what the current picks cost: two picks at 300 return 600 and lower starportPaid
// by 600.
const char* World::starportCancel(Production& own) const {
    // What a ship under way brings stays paid.
    for (int type = 0; type < kUnitTypes; ++type) {
        const int price = own.starportPicked[type] * own.starportPrice[type];
        returnCredits(own, price);
        own.starportPaid -= price;
    }
    // Has to follow the loop, which needs the pick counts that this resets.
    returnPicks(own);
    return nullptr;
}

// Unlike a cancel, this pays back everything in starportPaid, including units on a ship already
// under way, and then strikes out the frigate deliveries.
void World::starportLost(Side& s) {
    s.frigateBusy = 0;
    starportRefund(s);
    returnPicks(s);
    for (Delivery& d : s.deliveries)
        if (d.method == 2) d.active = 0;
}

bool World::starportOpen(int side) const {
    return side >= 0 && side <= 7 && sides[side].primary[primary::Starport] != kNoSlot;
}

u8 World::starportBusy(int side) const {
    return side >= 0 && side <= 7 ? productionAhead(side).frigateBusy : 0;
}

// Returns one entry for each place of the offer, with empty places as type -1, so positions match
// starportOffer. The last field says whether a pick is open; it looks at stock, the total and the
// frigate, but not at money or the limit of five per type.
std::vector<StarportOption> World::starportUnits(int side) const {
    if (side < 0 || side > 7) return {};
    const Production own = productionAhead(side);
    const bool open = pickedTotal(own) < kMostPicked && !own.frigateBusy;
    std::vector<StarportOption> options;
    for (int type : own.starportOffer) {
        if (type < 0)
            options.push_back({-1, -1, 0, 0, 0, false});
        else
            options.push_back({type, type + templates().unitIconFrame, own.starportPrice[type],
                               own.starportStock[type], own.starportPicked[type],
                               open && own.starportStock[type] != 0});
    }
    return options;
}

// Only queues the order and returns whether it was accepted. Stock, money and the pick limits are
// left to starportPick.
bool World::orderStarportPick(int side, int type) {
    return side >= 0 && side <= 7 && type >= 0 && type < kUnitTypes && !sides[side].frigateBusy &&
           !sides[side].purchaseOrdered && append({.type = OrderType::StarportPick, .side = side, .x = type});
}

bool World::orderStarportUnpick(int side, int type) {
    return side >= 0 && side <= 7 && type >= 0 && type < kUnitTypes && !sides[side].frigateBusy &&
           append({.type = OrderType::StarportUnpick, .side = side, .x = type});
}

bool World::orderStarportPurchase(int side) {
    if (side < 0 || side > 7) return false;
    Side& s = sides[side];
    if (s.purchaseOrdered || starportPickedTotal(side) == 0) return false;
    // Without mpRules the flag is set at once, which blocks further picks, a second purchase and a
    // cancel until starportPurchase clears it.
    if (!mpRules) s.purchaseOrdered = 1;
    append({.type = OrderType::StarportPurchase, .side = side});
    uiVessen(side, "PORTORDER", false);
    return true;
}

bool World::orderStarportCancel(int side) {
    // A side out of range has a picked total of 0, so the test ends before sides is indexed.
    if (starportPickedTotal(side) == 0 || sides[side].purchaseOrdered) return false; // the ship comes
    append({.type = OrderType::StarportCancel, .side = side});
    uiVessen(side, "CANCELLED", false);
    return true;
}

} // namespace vyr::game
