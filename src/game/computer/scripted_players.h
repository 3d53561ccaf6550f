// Players whose orders follow from the tick alone. They stand in for people in tests and unattended games:
// the same world at the same tick always gets the same orders. Call each at most once a tick.
#pragma once

#include "game/world/types.h"

namespace vyr::game {

class World;

void scriptedOrders(World& world, int side, u32 tick);    // wanders, attacks, produces, builds and buys
void mpScriptedOrders(World& world, int side, u32 tick);  // first deploys its construction vehicle
void coopPartnerOrders(World& world, int side, u32 tick); // moves some units and orders new ones

} // namespace vyr::game
