/*
 * Writes a game's live units to a CSV file as rows of numbers, and takes its path, its interval
 * and some starting orders from the environment. UnitDump's constructor opens the file, writes the
 * header and a first table, then gives the orders; afterTick() and finish() add later tables
 * through dumpUnits(). Only the orders change the world here; the tables just read it.
 * forceOriginalMovement() stands apart: it takes vehicles out of modern driving.
 */
#include "platform/session/unit_dump.h"

#include "platform/base/environment.h"
#include "platform/base/numbers.h"

#include <algorithm>

namespace vyr::platform {

using game::World;

void dumpUnits(const World& world, std::FILE* file) {
    // Positions and speeds are fixed point with 16 bits of fraction: 98304 becomes 1.5.
    const auto real = [](game::i32 fixed) { return static_cast<double>(fixed) / 65536; };
    for (int side = 0; side < game::kSides; ++side) {
        for (const game::Unit& u : liveUnits(world.sides[static_cast<std::size_t>(side)])) {
            const auto& traits = world.templateOf(u);
            const game::Cell* cell = world.cellAt(game::cellOf(u.x), game::cellOf(u.y));
            // These 39 values must keep the order of the header in UnitDump's constructor. The
            // cell's flags are written in decimal (0 when there is no cell) but the unit's flags
            // in hex without a prefix.
            std::fprintf(
                file,
                "%u,%d,%d,%d,%d,%d,%d,%d,%d,%.2f,%.2f,%d,%d,%d,%d,%d,%d,%.4f,%d,%d,%d,%d,%d,%d,%d,%.4f,%d,"
                "%d,%d,%d,%d,%d,%d,%.4f,%d,%d,%u,%x,%d\n",
                world.ticks, side, static_cast<int>(u.slot), static_cast<int>(u.type),
                static_cast<int>(u.state), u.health, game::cellOf(u.x), game::cellOf(u.y), u.facing,
                real(u.x), real(u.y), u.orderCellX, u.orderCellY, u.destX, u.destY, u.stepsLeft, u.halfSteps,
                real(u.stepSpeed), u.passLevel, u.routeLen, u.waitTimer, u.waiting, u.modernHeading,
                u.modernGoalX, u.modernGoalY, real(u.modernSpeed), u.modernRouteLen, u.modernRouteIndex,
                u.modernWait, u.modernReplanTimer, u.modernFlags, static_cast<int>(u.targetSlot),
                u.stillTicks, real(static_cast<game::i32>(traits.speed)), traits.speedClass,
                static_cast<int>(traits.maxHealth), cell ? cell->flags : 0, u.flags,
                static_cast<int>(u.creationTick));
        }
    }
}

void forceOriginalMovement(World& world) {
    for (game::Side& side : world.sides) {
        for (game::Unit& unit : liveUnits(side)) {
            if (!world.isModernVehicle(unit)) continue;
            // Place, next cell and remaining steps are reset together, so the vehicle stands still
            // in its cell with no half-finished step or old route.
            unit.x = game::cellCentre(unit.cellX);
            unit.y = game::cellCentre(unit.cellY);
            unit.nextCellX = unit.cellX;
            unit.nextCellY = unit.cellY;
            unit.stepsLeft = 0;
            unit.routeLen = 0;
            World::clearModernSteering(unit);
        }
    }
    // Under multiplayer rules the rule bit decides, so modern movement can stay on there although
    // the vehicles have been reset.
    world.modernMovement = world.mpRules && (world.mpRuleBits & game::mprule::ModernMovement);
    std::fprintf(stderr, "movement forced to Original\n");
}

UnitDump::UnitDump(World& world, const formats::Templates& templates) : world_(world) {
    const std::string path = environment("VYR_UNIT_DUMP");
    // Without a path the cell dump and the orders further down are skipped too; a file that fails
    // to open does not stop them.
    if (path.empty()) return;
    interval_ = intFrom(environment("VYR_UNIT_DUMP_EVERY")).value_or(1);
    file_.reset(std::fopen(path.c_str(), "w"));
    if (file_) {
        std::fputs(
            "tick,side,idx,type,state,hp,tx,ty,facing,px,py,tgx,tgy,btx,bty,steps,stepsMax,speed,rmode,"
            "rsteps,"
            "rdelay,rblocked,mmHead,mmGx,mmGy,mmSpeed,wpN,wpI,stall,repath,mmFlags,enemy,b29,tSpeed,sType,"
            "maxHp,cflags,uflags,old\n",
            file_.get());
        for (int side = 0; side < game::kSides; ++side)
            std::fprintf(stderr, "unit dump: side %d house %d\n", side,
                         world.sides[static_cast<std::size_t>(side)].house);
        for (int type = 0; type < templates.unitCount(); ++type)
            std::fprintf(stderr, "unit type %d %s\n", type, std::string(templates.unitName(type)).c_str());
    }

    int x0 = 0, y0 = 0, x1 = 0, y1 = 0;
    // The form is x0:y0:x1:y1 in cells, both corners included and cut to the map.
    if (std::sscanf(environment("VYR_CELL_DUMP").c_str(), "%d:%d:%d:%d", &x0, &y0, &x1, &y1) == 4) {
        for (int y = std::max(y0, 0); y <= std::min(y1, world.height - 1); ++y) {
            std::fprintf(stderr, "cells y=%2d:", y);
            for (int x = std::max(x0, 0); x <= std::min(x1, world.width - 1); ++x)
                std::fprintf(stderr, " %08x", world.cellAt(x, y)->flags);
            std::fputc('\n', stderr);
        }
    }
    // Written before the orders are given, so the first table shows the units untouched.
    if (file_) dumpUnits(world, file_.get());
    int side = 0, unit = 0, x = 0, y = 0, length = 0;
    const std::string orders = environment("VYR_UNIT_ORDERS");
    // Orders are side:unit:x:y with ';' between them. In "0:3:10:12;1:0:5:5" the first match sets
    // length to 9, and the loop then steps over the ';'. Reading ends at the first text that does
    // not fit.
    for (const char* at = orders.c_str();
         std::sscanf(at, "%d:%d:%d:%d%n", &side, &unit, &x, &y, &length) == 4; at += *at == ';') {
        at += length;
        if (side >= 0 && side < game::kSides && unit >= 0 && world.onMap(x, y))
            world.orderMove(side, unit, x, y);
    }
}

void UnitDump::afterTick(int number) {
    // With an interval of 5, tables follow ticks 5, 10, 15; testing for above 0 first also keeps
    // the remainder from dividing by zero.
    if (file_ && interval_ > 0 && number % interval_ == 0) dumpUnits(world_, file_.get());
}

void UnitDump::finish() {
    if (file_ && interval_ <= 0) dumpUnits(world_, file_.get());
}

} // namespace vyr::platform
