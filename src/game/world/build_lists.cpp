// What a side may build now, and what the sidebars read of its production and money.
#include "game/world/world.h"

#include <algorithm>
#include <array>

namespace vyr::game {

namespace {

// The loops in updateIcons add nothing to a list that already holds this many entries.
constexpr size_t kMaxListed = 60;

struct CellBox {
    int minX, minY, maxX, maxY;
};

// A template of the co-op partner's special buildings: both prerequisites set, the second of them the
// partner house's own.
bool isPartnerSpecial(const formats::BuildingTemplate& traits) {
    // House masks hold one bit per house, so this is house 3, the same house updateIcons asks for
    // when it looks for the partner.
    constexpr int kPartnerHouse = 1 << 3; // in a mask of houses
    // Bit 0x80 of the tech level keeps these templates apart from the ordinary ones, whose levels
    // partnerSpecialTechLevel accepts from 1 to 127.
    return traits.houseMask == kPartnerHouse && (traits.techLevel & 0x80) &&
           traits.buildingClass == buildingclass::Plain && traits.prerequisiteGroup != -1 &&
           traits.prerequisiteGroup2 != -1 && traits.prerequisiteHouseMask2 == kPartnerHouse;
}

} // namespace

// The tech level at which the co-op partner gets the special buildings of its house: the lowest of the
// ordinary buildings that ask for the same two prerequisites as one of them.
static int partnerSpecialTechLevel(const World& world) {
    // 128 lies just above the highest level the inner loop accepts, so it also means that nothing
    // matched, and 7 is returned then. Matches at levels 6 and 4 give 4.
    int level = 128;
    for (int special = 0; special < world.buildingTypeCount(); ++special) {
        const auto& s = world.buildingTemplate(special);
        if (!isPartnerSpecial(s)) continue;
        for (int i = 0; i < world.buildingTypeCount(); ++i) {
            const auto& traits = world.buildingTemplate(i);
            if (traits.buildingClass != buildingclass::Plain && !isPartnerSpecial(traits) &&
                traits.techLevel >= 1 && traits.techLevel <= 127 &&
                traits.prerequisiteGroup == s.prerequisiteGroup &&
                traits.prerequisiteGroup2 == s.prerequisiteGroup2)
                level = std::min<int>(level, traits.techLevel);
        }
    }
    return level == 128 ? 7 : level;
}

// Sets baseBox in map cells from the side's buildings, with a margin of two cells, or from its
// units when the box still starts at 0,0. A building's y is its lower edge, so its height is taken
// off minY and not added to maxY. For example, a building of 64 by 64 pixels at cell 10,12 gives
// 8,8 to 14,14.
static void measureBase(const World& world, Side& s) {
    CellBox box{0, 0, 0, 0};
    if (s.first(SlotKind::Building) != -1) {
        box = {world.width, world.height, 0, 0};
        for (int slot = s.first(SlotKind::Building); slot != -1; slot = s.next(slot)) {
            const Building& b = s.buildings[slot];
            const auto& traits = world.templateOf(b);
            const int x = (b.x >> 16) / 32;
            const int y = (b.y >> 16) / 32;
            box.minX = std::min(box.minX, x - 2);
            box.minY = std::min(box.minY, y - 2 - traits.pixelHeight / 32);
            box.maxX = std::max(box.maxX, x + traits.pixelWidth / 32 + 2);
            box.maxY = std::max(box.maxY, y + 2);
        }
    }
    // A corner at 0,0 stands for "no buildings", since that is the starting value. With no units
    // either, the minimum stays at the map's size and the maximum at 0, so readers must expect a
    // reversed box.
    if (box.minX == 0 && box.minY == 0) {
        box.minX = world.width;
        box.minY = world.height;
        for (int slot = s.first(SlotKind::Unit); slot != -1; slot = s.next(slot)) {
            const Unit& u = s.units[slot];
            const int x = (u.x >> 16) / 32;
            const int y = (u.y >> 16) / 32;
            box.minX = std::min(box.minX, x);
            box.minY = std::min(box.minY, y);
            box.maxX = std::max(box.maxX, x + 1);
            box.maxY = std::max(box.maxY, y + 1);
        }
    }
    // The clamp has to come before the mask: a minimum of -2 would otherwise turn into 254.
    s.baseBox = {std::max(box.minX, 0) & 0xff, std::max(box.minY, 0) & 0xff,
                 std::min(box.maxX, world.width - 1) & 0xff, std::min(box.maxY, world.height - 1) & 0xff};
}

// Rebuilds both build lists from the buildings the side owns, then compares them with the previous
// lists to refund production that is no longer allowed. The buildings are surveyed first, because
// every prerequisite test below reads the result.
void World::updateIcons(int side) {
    Side& s = sides[side];
    // The old lists are kept for the comparison at the end. A moved-from vector has unspecified
    // contents, hence the explicit clear of both members.
    const std::vector<int> oldBuildings = std::move(s.buildableBuildings);
    const std::vector<int> oldUnits = std::move(s.buildableUnits);
    s.buildableBuildings.clear();
    s.buildableUnits.clear();

    // For each building group, the combined house masks of the buildings owned in it. Two
    // buildings of one group with masks 1 and 8 leave 9, which satisfies a prerequisite asking for
    // either house.
    std::array<u8, 100> owned{};
    bool yard = false;
    for (int slot = s.first(SlotKind::Building); slot != -1; slot = s.next(slot)) {
        const auto& traits = templateOf(s.buildings[slot]);
        owned[traits.group % 100] |= traits.houseMask;
        // The yard is recognised by a tech level of exactly 9, not by its building class.
        yard |= traits.techLevel == 9;
    }
    measureBase(*this, s);

    // Once available, a building stays available while a yard stands.
    if (!yard || rulesExt().buildingsAlwaysNeedPrerequisites == 1) s.templateAvailable.fill(0);
    // A prerequisite is met when the side owns a building of the group for one of the wanted
    // houses and the group is upgraded far enough. Group -1 fails here, so an optional
    // prerequisite must be tested for -1 before the call.
    const auto met = [&](int group, int houseMask, int upgradeLevel) {
        return group >= 0 && group < 100 && (owned[group] & houseMask) &&
               s.upgradeLevel[group] >= upgradeLevel;
    };
    if (yard) {
        const bool partner = mpRules && side == coopPartner && s.house == 3;
        const int partnerLevel = partner ? partnerSpecialTechLevel(*this) : 0;
        for (int i = 0; i < buildingTypeCount(); ++i) {
            const auto& traits = buildingTemplate(i);
            // For the partner, a special building's own level, which has bit 0x80 set, is replaced
            // by the level derived from ordinary buildings. For everyone else the template's level
            // stands.
            const int level = partner && isPartnerSpecial(traits) ? partnerLevel : traits.techLevel;
            if (met(traits.prerequisiteGroup, traits.prerequisiteHouseMask,
                    traits.prerequisiteUpgradeLevel) &&
                s.techLevel >= level &&
                (traits.prerequisiteGroup2 == -1 ||
                 met(traits.prerequisiteGroup2, traits.prerequisiteHouseMask2,
                     traits.prerequisiteUpgradeLevel2)))
                s.templateAvailable[i] = 1;
        }
    }
    // This walks the availability flags and not the prerequisites, so buildings unlocked by an
    // earlier call are listed too. The list holds the version returned for this side, which may be
    // a different type from i; -1 means there is none to list.
    for (int i = 0; i < kBuildingTypes; ++i) {
        if (!s.templateAvailable[i] || s.buildableBuildings.size() >= kMaxListed) continue;
        const int version = sideVersionOfBuilding(side, buildingTemplate(i).group, true);
        if (version != -1) s.buildableBuildings.push_back(version);
    }
    // Units have no lasting availability flag: losing the factory or a prerequisite takes them off
    // the list at the next call.
    for (int i = 0; i < unitTypeCount(); ++i) {
        const auto& traits = unitTemplate(i);
        if (!met(traits.builtAt, traits.factoryHouseMask, traits.factoryUpgradeLevel)) continue;
        // Here a building of the group with any house bit will do, and no upgrade is asked for,
        // unlike for the factory above. -1 means no prerequisite, while other groups outside 0 to
        // 99 rule the unit out.
        if (traits.prerequisiteGroup != -1 &&
            (traits.prerequisiteGroup < 0 || traits.prerequisiteGroup >= 100 ||
             !owned[traits.prerequisiteGroup]))
            continue;
        if (s.techLevel < traits.techLevel) continue;
        // Such units need a skirmish or multiplayer rules, and a thumper also needs worms to be
        // enabled.
        if (traits.skirmishOnly && !((skirmish || mpRules) && (traits.kind != kind::Thumper || wormsEnabled)))
            continue;
        if (s.buildableUnits.size() >= kMaxListed) break;
        const int version = sideVersionOfUnit(side, traits.group, true);
        if (version != -1) s.buildableUnits.push_back(version);
    }
    // This must come before the comparison below, so that any change it makes to the lists decides
    // what is refunded.
    applyBuildOverrides(side);

    // Production of what can no longer be built is refunded and dropped.
    for (int type : oldBuildings)
        if (s.buildingSlot.type == type && type >= 0 && !std::ranges::contains(s.buildableBuildings, type))
            refundProduction(s, s.buildingSlot, buildingCost(type, 0, side));
    for (int type : oldUnits)
        if (type >= 0 && !std::ranges::contains(s.buildableUnits, type))
            for (ProductionSlot& slot : s.unitSlots)
                if (slot.type == type) {
                    // The slot loop goes on after a match, so each slot that holds the dropped
                    // type is refunded, at the unit's present cost.
                    refundProduction(s, slot, unitCost(type, side));
                    restFactory(type, side);
                }

    // The call is made in the update that brings the missile into the list. While it stays listed,
    // oldUnits contains it and nothing is repeated.
    const int missile = special(Special::MissileType);
    if (isHuman(side) && !std::ranges::contains(oldUnits, missile) &&
        std::ranges::contains(s.buildableUnits, missile))
        vessen(side, "DEATHPREPPING", true, 0, 0);
}

// Turns the list left by updateIcons into sidebar entries. Prices are worked out at each call, so
// they can change without the list being rebuilt.
std::vector<BuildOption> World::buildableBuildings(int side) const {
    side &= 7;
    std::vector<BuildOption> options;
    for (int type : sides[side].buildableBuildings)
        options.push_back({type, buildingTemplate(type).group, buildingCost(type, 0, side),
                           type + templates().buildingIconFrame, 0});
    return options;
}

std::vector<BuildOption> World::buildableUnits(int side) const {
    side &= 7;
    std::vector<BuildOption> options;
    for (int type : sides[side].buildableUnits)
        options.push_back(
            {type, unitTemplate(type).group, unitCost(type, side), type + templates().unitIconFrame, 0});
    return options;
}

// The current level indexes the tech level needed for the next upgrade: a group at level 1 reads
// entry 1 to go to level 2. A group at level 3 has no further step and is refused.
bool World::canSideUpgradeGroup(int side, int group) const {
    const Side& s = sides[side];
    if (group < 0 || group >= 100 || s.groupCount[group] <= 0) return false;
    const int level = s.upgradeLevel[group];
    if (level > 2) return false;
    const int version = sideVersionOfBuilding(side, group, false);
    return version != -1 && s.techLevel >= buildingTemplate(version).upgradeTechLevel[level];
}

// Gives one entry per building group, although several templates may share a group. The price is
// that of the level to be reached, while the entry carries the present level.
std::vector<BuildOption> World::upgradableBuildings(int side) const {
    side &= 7;
    const Side& s = sides[side];
    std::vector<BuildOption> options;
    std::array<bool, 256> seen{};
    for (int i = 0; i < buildingTypeCount(); ++i) {
        const auto& traits = buildingTemplate(i);
        // 255 as the first upgrade tech level marks a template without upgrades. It is skipped
        // before its group is marked as seen, so another template of the group can still stand for
        // it.
        if (traits.upgradeTechLevel[0] == 255 || seen[traits.group]) continue;
        seen[traits.group] = true;
        if (!canSideUpgradeGroup(side, traits.group)) continue;
        const int version = sideVersionOfBuilding(side, traits.group, false);
        const int level = s.upgradeLevel[traits.group];
        options.push_back({version, traits.group, buildingCost(version, level + 1, side),
                           version + templates().buildingIconFrame, level});
    }
    return options;
}

namespace {

// An empty slot, with a negative type, gives a default QueueState, so callers may pass one without
// checking. The fraction runs up to 1 at kProgressDone.
QueueState stateOf(const ProductionSlot& slot, int index, int price) {
    QueueState q;
    if (slot.type < 0) return q;
    q.active = 1;
    q.slot = index;
    q.type = slot.type;
    q.progress = slot.progress;
    q.fraction = static_cast<float>(slot.progress) / static_cast<float>(kProgressDone);
    q.paid = slot.paid;
    q.price = price;
    q.onHold = slot.onHold;
    q.ready = slot.progress == kProgressDone;
    return q;
}

} // namespace

// The index -1 tells the reader that this queue is a single slot, not one of the numbered unit
// slots.
QueueState World::buildingQueue(int side) const {
    const ProductionSlot slot = productionAhead(side & 7).buildingSlot;
    return stateOf(slot, -1, buildingCost(slot.type, 0, side & 7));
}

// Empty slots are left out, so an entry's place in the result is not its slot number. With slots 0
// and 4 busy, the result has two entries whose slot fields are 0 and 4.
std::vector<QueueState> World::unitQueues(int side) const {
    side &= 7;
    const Production own = productionAhead(side);
    std::vector<QueueState> queues;
    for (int i = 0; i < 10; ++i) {
        const ProductionSlot& slot = own.unitSlots[i];
        if (slot.type >= 0) queues.push_back(stateOf(slot, i, unitCost(slot.type, side)));
    }
    return queues;
}

QueueState World::unitQueueFor(int side, int type) const {
    side &= 7;
    const Production own = productionAhead(side);
    for (int i = 0; type >= 0 && i < 10; ++i) {
        const ProductionSlot& slot = own.unitSlots[i];
        if (slot.type == type) return stateOf(slot, i, unitCost(type, side));
    }
    return {};
}

QueueState World::upgradeQueue(int side) const {
    side &= 7;
    const ProductionSlot slot = productionAhead(side).upgradeSlot;
    return stateOf(slot, -1, nextUpgradeCost(side, slot.type));
}

// Position counts the other entries for the same factory before the first entry of this type; it
// counts entries, not units. With B x3, A x2, C x1, A x1 all from one factory, A gets position 1
// and count 3. If A is also in production, the count becomes 4.
AutoQueueState World::autoQueueFor(int side, int type) const {
    Production own = productionAhead(side & 7);
    AutoQueueState state{0, 0, -1};
    if (type < 0 || type >= kUnitTypes) return state;
    int ahead = 0;
    for (const AutoBuildEntry& entry : own.autoQueue) {
        if (entry.type == type) {
            if (state.position == -1) state.position = ahead;
            if (entry.count == -1)
                state.endless = 1;
            else
                state.count += entry.count;
        } else if (unitTemplate(entry.type).builtAt == unitTemplate(type).builtAt) {
            ++ahead;
        }
    }
    // An endless entry overrides the counted ones. The unit in production is added afterwards, so
    // an endless type being built shows 1.
    if (state.endless) state.count = 0;
    if (own.slotOf(type)) {
        ++state.count;
        if (state.position == -1) state.position = 0;
    }
    return state;
}

// A unit can be built while no slot holds another unit from the same factory. Special weapons in
// production don't block it, and with specialsAlways a special weapon skips the test altogether.
bool World::canUnitBeBuilt(const Production& own, int type, bool specialsAlways) const {
    const auto& traits = unitTemplate(type);
    if (specialsAlways && kind::isSpecialWeapon(traits.kind)) return true;
    return std::ranges::none_of(own.unitSlots, [&](const ProductionSlot& slot) {
        return slot.type >= 0 && unitTemplate(slot.type).builtAt == traits.builtAt &&
               !kind::isSpecialWeapon(unitTemplate(slot.type).kind);
    });
}

int World::credits(int side) const {
    const Side& s = sides[side & 7];
    return s.credits + s.spice;
}

SideEconomy World::economy(int side) const {
    const Side& s = sides[side & 7];
    int demand = s.powerDrain;
    if (s.powerOutput == 0 && s.powerPercent == 0) { // not counted without a plant, but to be shown
        // Negative power values are raised to 0, so buildings that supply power don't lower the
        // demand shown.
        for (int slot = s.first(SlotKind::Building); slot != -1; slot = s.next(slot))
            demand += std::max<int>(templateOf(s.buildings[slot]).power, 0);
        if (demand > 0) demand += kPowerForFree;
    }
    return {s.credits + s.spice, s.credits,     s.spice,
            s.storage,           s.creditsDrip, s.spiceDrip,
            s.powerOutput,       demand,        static_cast<int>(s.powerPercent)};
}

// Radar needs full power, 100 percent or more, as well as a radar building.
bool World::radarActive(int side) const {
    return sides[side & 7].powerPercent > 99 && ownsBuildingOfClass(side & 7, buildingclass::Radar);
}

} // namespace vyr::game
