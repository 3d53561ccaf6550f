// The main picture archive: which pictures stand at which numbers follows from the roster, as the rules file
// counts them.
#pragma once

#include "sampledata/art/art.h"

#include <vector>

namespace sampledata {

// Each request of the artist, in the archive's order. Requests without frames are not made.
std::vector<ArtRequest> spriteRequests();
std::vector<std::uint8_t> spriteArchive();

// Numbers of arts and types in the rules file; -1 when nothing has the name.
int unitArt(std::string_view key, bool turret = false);
int buildingArt(std::string_view key, bool gun = false);
int bulletArt(std::string_view key);
int explosionType(std::string_view name);
int weaponType(std::string_view name);

struct UnitArtRow {
    std::string_view key;
    bool turret;
    int facings, steps;
};
struct BuildingArtRow {
    std::string_view key;
    bool gun;
    int states, columns, rows;
};
const std::vector<UnitArtRow>& unitArts();
const std::vector<BuildingArtRow>& buildingArts();

} // namespace sampledata
