// When a game is won or lost, and who hears of it.
#include "game/world/world.h"

namespace vyr::game {

namespace {

// Relations are stored per direction and setRelation writes just one of the two, so a match in
// either direction counts.
bool either(const World& w, int a, int b, u8 relation) {
    return w.alliance[static_cast<u32>(a)][static_cast<u32>(b)] == relation ||
           w.alliance[static_cast<u32>(b)][static_cast<u32>(a)] == relation;
}

} // namespace

bool World::sidePresent(int side) const {
    return hasBuildings[static_cast<u32>(side)] || hasUnits[static_cast<u32>(side)];
}

// Masking wraps side to 0..7. With mpRules in a skirmish the answer is the side's own sideOutcome,
// where a value above 2 reads as 0; otherwise all human sides share the world's result. A side
// that is not human gets 0.
int World::gameEndState(int side) const {
    side &= 7;
    if (mpRules && skirmish) {
        const int outcome = sideOutcome[static_cast<u32>(side)];
        return isHuman(side) && outcome <= 2 ? outcome : 0;
    }
    return isHuman(side) ? gameEndState() : 0;
}

// A skirmish ends when all sides left are friends, or when nobody left can fight.
void World::decideSkirmish() {
    bool hostilePair = false;
    bool someoneCanAct = false;
    // Each side counted below as having units but no buildings clears its hasObjects bits. A
    // single kind leaves 255 & ~1 = 254 or 255 & ~2 = 253; two sides with 1 and 2 leave 252, and
    // the tie-break is not taken.
    int kindMask = 255;
    for (int i = 0; i < kSides; ++i) {
        const u32 at = static_cast<u32>(i);
        if (hasObjects[at] == 0 || hasBuildings[at]) {
            someoneCanAct = true;
        } else if (hasUnits[at]) {
            kindMask &= ~hasObjects[at];
        }
        for (int j = 0; j < kSides && sidePresent(i); ++j) {
            // Relation 0 has to hold in both directions. j also meets i itself, so a lone side
            // ends the game only while its relation to itself is 0.
            if (sidePresent(j) &&
                !(alliance[at][static_cast<u32>(j)] == 0 && alliance[static_cast<u32>(j)][at] == 0)) {
                hostilePair = true;
            }
        }
    }
    if (!hostilePair) gameDecided = 1;
    if (sidePresent(localSide)) {
        if (gameDecided == 1 && !lost) won = 1;
    } else if (!won) {
        lost = 1;
    }
    int staleWinner = -1;
    if (!someoneCanAct && !gameDecided && (kindMask == 253 || kindMask == 254)) {
        gameDecided = 1;
        // The shift comes before the mask, so each side number holds for two ticks: ticks 20 and
        // 21 both give 10 & 7 = 2.
        staleWinner = static_cast<int>(ticks >> 1 & 7);
        (localSide == staleWinner ? won : lost) = 1;
    }
    if (!mpRules) return;
    for (int side = 0; side < kSides; ++side) {
        u8& outcome = sideOutcome[static_cast<u32>(side)];
        if (!isHuman(side) || outcome != 0) continue;
        // This test has to come first: the tie-break has already set gameDecided, and the last
        // branch would otherwise make every present human side a winner.
        if (staleWinner != -1) {
            outcome = side == staleWinner ? 1 : 2;
        } else if (!sidePresent(side)) {
            outcome = 2;
        } else if (gameDecided == 1) {
            outcome = 1;
        }
    }
}

void World::updateGameEnd() {
    const auto announce = [this](int side, bool victory) {
        vessen(side, victory ? "MISSIONWON" : "MISSIONFAILED", true, 0, 0);
    };
    if (mpRules && skirmish) {
        for (int side = 0; side < kSides; ++side) {
            u8& announced = sideEndState[static_cast<u32>(side)];
            const u8 outcome = sideOutcome[static_cast<u32>(side)];
            if (!isHuman(side) || outcome == 0 || announced) continue;
            announced = 1;
            announce(side, outcome == 1);
        }
        return;
    }
    if (endAnnounced || (!won && !lost)) return;
    endAnnounced = 1;
    for (int side = 0; side < kSides; ++side) {
        if (isHuman(side)) announce(side, won != 0);
    }
}

void World::missionOutcome(bool victory) {
    // Played as an enemy of the mission's own side, its victory is the player's defeat.
    if (playAsSide >= 0 && playAsSide != localSide && either(*this, playAsSide, localSide, 1))
        victory = !victory;
    if (victory) {
        // The first result stands: once won or lost is set, a later call cannot set the other.
        if (!lost) won = 1;
    } else if (!won) {
        lost = 1;
    }
}

void World::setDeadOrder() {
    for (int side = 0; side < kSides; ++side) {
        if (!sidePresent(side)) playerDefeated(side);
    }
}

// -1 marks a side without a rank, so later calls keep the first one. Sides found gone in the same
// setDeadOrder pass are ranked by side number.
void World::playerDefeated(int side) {
    i32& rank = deadOrder[static_cast<u32>(side) & 7];
    if (rank == -1) rank = deadCount++;
}

void World::resetEnemyForSide(int side, int enemy) {
    Side& s = sides[static_cast<u32>(side) & 7];
    enemy &= 0xff;
    for (Unit& u : liveUnits(s)) {
        if (kindOf(u) == kind::Carryall) continue; // its target is what it lifts
        if (static_cast<int>(u.targetSide) != enemy || u.targetSlot == kNoSlot) continue;
        u.targetSide = 255;
        u.targetSlot = kNoSlot;
    }
    for (Building& b : liveBuildings(s)) {
        if (b.targetSide != enemy || b.targetSlot == kNoSlot) continue;
        b.targetSide = 255;
        b.targetSlot = kNoSlot;
    }
}

// Changes one direction only; a mutual change takes a second call with the sides swapped. The
// calls for the partner pass coopPartner as one of the two sides, so the guard stops them after
// one level.
void World::setRelation(int side, int other, u8 relation) {
    alliance[side][other] = relation;
    if (relation == 0 || relation == 2) resetEnemyForSide(side, other);
    // A partner with a base of his own has the friends and enemies of the mission's side.
    if (coopPartner > 7 || side == coopPartner || other == coopPartner || side == other) return;
    if (side == playerSide()) setRelation(coopPartner, other, relation);
    if (other == playerSide()) setRelation(side, coopPartner, relation);
}

// Looks at one side per tick, so each gets its turn every eighth tick. One uncloaked unit that is
// neither airborne nor a worm ends the search; if all are cloaked, just the first is revealed.
void World::uncloakRemainingStealthUnit() {
    const u32 side = ticks & 7;
    if (!rulesExt().uncloakRemainingStealthUnit || hasBuildings[side]) return;
    Unit* hidden = nullptr;
    for (Unit& u : liveUnits(sides[side])) {
        if ((u.flags & unit::Airborne) || kindOf(u) == kind::Worm) continue;
        if (!(u.flags & unit::Cloaked)) return;
        if (!hidden) hidden = &u;
    }
    if (hidden) unitDecloak(*hidden);
}

} // namespace vyr::game
