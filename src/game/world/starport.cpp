// The market: units bought for money and brought by the frigate.
#include "game/world/purchase.h"
#include "game/world/world.h"

#include <algorithm>
#include <array>

namespace vyr::game {

void World::initStarport(Side& s) {
    s.starportOffer.fill(-1);
    size_t offered = 0;
    for (int type = 0; type < unitTypeCount() && offered < s.starportOffer.size(); ++type) {
        const auto& traits = unitTemplate(type);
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
            const u32 variation = cost * static_cast<u32>(v.starportcostvariationpercent) / 100;
            s.starportPrice[type] = static_cast<int>(cost);
            if (variation)
                s.starportPrice[type] +=
                    static_cast<int>(static_cast<u32>(draw()) % variation) - static_cast<int>(variation);
        }
        s.starportPriceTimer = v.starportupdatedelay >> 3;
    }
    if (s.starportStockTimer != 0) {
        --s.starportStockTimer;
        return;
    }
    for (int type : s.starportOffer) {
        if (type < 0 || s.starportStock[type] > 4) continue;
        draw();
        if ((seed >> 16 & 0x64) <= static_cast<u32>(v.starportstockincreaseprob)) ++s.starportStock[type];
    }
    s.starportStockTimer = v.starportstockincreasedelay >> 3;
}

static u32 totalOf(const Side& s, const std::array<i32, kUnitTypes>& picked) {
    u32 total = 0;
    for (int type : s.starportOffer)
        if (type >= 0) total += static_cast<u32>(picked[type]);
    return total;
}

namespace {

// What is picked and what is left once the orders that wait are carried out: in a pause they wait long.
struct Shelf {
    std::array<i32, kUnitTypes> stock, picked;

    Shelf(const World& world, int side);
};

Shelf::Shelf(const World& world, int side) {
    const Side& s = world.sides[side];
    stock = s.starportStock;
    picked = s.starportPicked;
    int money = world.credits(side) + s.creditsDrip + s.spiceDrip;
    const auto putBack = [&](size_t type, int count) {
        picked[type] -= count;
        stock[type] += count;
        money += count * s.starportPrice[type];
    };
    for (const Order& order : world.pending) {
        if (order.side != side) continue;
        if (order.type == OrderType::StarportPurchase) return; // what comes later changes it no more
        if (order.type == OrderType::StarportCancel)
            for (size_t type = 0; type < picked.size(); ++type) putBack(type, picked[type]);
        if (order.x < 0 || order.x >= kUnitTypes) continue;
        const auto type = static_cast<size_t>(order.x);
        if (order.type == OrderType::StarportUnpick && picked[type] > 0) putBack(type, 1);
        if (order.type == OrderType::StarportPick && totalOf(s, picked) < kMostPicked && stock[type] > 0 &&
            picked[type] < 5 && money >= s.starportPrice[type])
            putBack(type, -1);
    }
}

} // namespace

u32 World::starportPickedTotal(int side) const {
    return side < 0 || side > 7 ? 0 : totalOf(sides[side], Shelf(*this, side).picked);
}

void World::starportPick(int side, int type) {
    side &= 7;
    type &= 0xffff;
    if (type >= kUnitTypes) return;
    Side& s = sides[side];
    if (s.frigateBusy || totalOf(s, s.starportPicked) >= kMostPicked || s.starportStock[type] == 0 ||
        s.starportPicked[type] >= 5)
        return;
    const int price = s.starportPrice[type];
    if (!spend(side, price)) {
        vessen(side, "LOWMONEY", true, 0, 0);
        return;
    }
    s.starportPaid += price;
    ++s.starportPicked[type];
    --s.starportStock[type];
}

void World::starportUnpick(int side, int type) {
    side &= 7;
    Side& s = sides[side];
    if (type < 0 || type >= kUnitTypes || s.starportPicked[type] == 0) return;
    --s.starportPicked[type];
    ++s.starportStock[type];
    returnCredits(side, s.starportPrice[type]);
    s.starportPaid -= s.starportPrice[type];
}

// Puts the picked units back on the shelf, without money.
static void returnPicks(Side& s) {
    for (int type = 0; type < kUnitTypes; ++type) s.starportStock[type] += s.starportPicked[type];
    s.starportPicked.fill(0);
}

bool World::starportRefund(Side& s) {
    const bool paid = s.starportPaid != 0;
    if (paid) returnCredits(s.index, s.starportPaid);
    s.starportPaid = 0;
    return paid;
}

void World::starportPurchase(int side) {
    Side& s = sides[side & 7];
    s.purchaseOrdered = 0;
    if (s.primary[primary::Starport] == kNoSlot) {
        starportRefund(s);
        returnPicks(s);
        return;
    }
    const auto free = std::ranges::find_if(s.deliveries, [](const Delivery& d) { return d.active != 1; });
    if (free == s.deliveries.end()) return;
    Delivery delivery;
    delivery.active = 1;
    delivery.tick = static_cast<int>(ticks) + vars().starportfrigatedelay;
    delivery.method = 2;
    delivery.value = kPurchase;
    size_t count = 0;
    for (int type = 0; type < kUnitTypes; ++type)
        for (int i = 0; i < s.starportPicked[type] && count + 1 < delivery.types.size(); ++i) {
            setPurchasePrice(delivery, count, s.starportPrice[type]);
            delivery.types[count++] = static_cast<u8>(type);
        }
    delivery.types[count] = 255;
    s.starportPicked.fill(0);
    if (count == 0) return;
    *free = delivery;
    s.frigateBusy = 1;
}

void World::starportCancel(int side) {
    Side& s = sides[side & 7];
    // What a ship under way brings stays paid.
    for (int type = 0; type < kUnitTypes; ++type) {
        const int price = s.starportPicked[type] * s.starportPrice[type];
        returnCredits(side & 7, price);
        s.starportPaid -= price;
    }
    returnPicks(s);
}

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
    return side >= 0 && side <= 7 ? sides[side].frigateBusy : 0;
}

std::vector<StarportOption> World::starportUnits(int side) const {
    if (side < 0 || side > 7) return {};
    const Side& s = sides[side];
    const Shelf now(*this, side);
    const bool open = totalOf(s, now.picked) < kMostPicked && !s.frigateBusy;
    std::vector<StarportOption> options;
    for (int type : s.starportOffer) {
        if (type < 0)
            options.push_back({-1, -1, 0, 0, 0, false});
        else
            options.push_back({type, type + templates().unitIconFrame, s.starportPrice[type], now.stock[type],
                               now.picked[type], open && now.stock[type] != 0});
    }
    return options;
}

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
    if (!mpRules) s.purchaseOrdered = 1;
    append({.type = OrderType::StarportPurchase, .side = side});
    uiVessen(side, "PORTORDER", false);
    return true;
}

bool World::orderStarportCancel(int side) {
    if (starportPickedTotal(side) == 0 || sides[side].purchaseOrdered) return false; // the ship comes
    append({.type = OrderType::StarportCancel, .side = side});
    uiVessen(side, "CANCELLED", false);
    return true;
}

} // namespace vyr::game
