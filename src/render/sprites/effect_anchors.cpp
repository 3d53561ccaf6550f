// Reads the points that an art pack's models.ini names, and places them on the objects of a running game.
// Points are in the units of the pack's models, a cell long, x to the east, z to the south and y up.
#include "render/sprites/effect_anchors.h"

#include "formats/data/names.h"
#include "formats/data/templates.h"
#include "formats/text/text_tools.h"
#include "game/world/world.h"
#include "render/effects/effects.h"
#include "render/sprites/art_pack.h"
#include "render/sprites/sprite_cache.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <filesystem>
#include <functional>
#include <map>
#include <numbers>
#include <span>
#include <sstream>
#include <system_error>
#include <tuple>
#include <utility>

namespace vyr::render {

using formats::Templates;

namespace {

// load() parses models.ini into sections, finds one for each building and unit type that the pack
// draws, and fills tables by type. Building points become pixels at once, since buildings do not
// turn; unit points stay in model units and are turned at each query. The queries look up a live
// object's type, pick the points of the wanted name and add the object's position. An empty table
// means that there is nothing to find. There is no lock, so load() must not overlap a query.
constexpr float kCell = 32;
// About 22.6 pixels, against 32 for a unit of width.
constexpr float kTilted = kCell * 0.70710677f; // a unit of depth or height, as the battlefield is drawn
// Sizes of the tables that load() indexes by type, so the templates must not hold more types than
// this.
constexpr int kBuildingTypes = 100, kUnitTypes = 60;
constexpr int kRodededHouse = 3; // whose barracks may look different
constexpr const char* kRodededBarracks = "EMPEROR_BARRACKS";

// These are prefixes when reading, so "fx_weld2" is kept as a building point too, but a query
// finds it only by that full name.
constexpr std::array<std::string_view, 4> kBuildingKinds{"fx_weld", "fx_landing", "fx_work", "fx_launch"};

// What one section of models.ini says, kept as written. Scale, yaw and lift are applied after the
// whole file is read, so their place among the anchor lines does not matter.
struct Section {
    float scale = 1, yaw = 0, lift = 0; // degrees; units
    float dy = 0;                       // screen pixels, of units
    // Tell a value that was written from the default, so that a "2d.scale = 1" can replace another
    // scale.
    bool ownScale = false, ownDy = false;
    std::vector<PackAnchors::UnitPoint> building, light, muzzle;
    std::array<float, 3> pivot{}; // of the turret
    bool overlayOff = false, overlayKeep = false;
    std::uint8_t glow = 0; // 0 none, 1 blink, 2 pulse

    // Scales and turns about the vertical axis. With a yaw of 90 and a scale of 1, the point (1,
    // 0) to the east becomes (0, 1) to the south.
    std::pair<float, float> turned(float x, float z) const {
        const float angle = yaw * std::numbers::pi_v<float> / 180;
        return {scale * (x * std::cos(angle) - z * std::sin(angle)),
                scale * (x * std::sin(angle) + z * std::cos(angle))};
    }
    PackAnchors::UnitPoint placed(PackAnchors::UnitPoint point) const {
        std::tie(point.x, point.z) = turned(point.x, point.z);
        // The lift is added after scaling and is not scaled itself: y 2, scale 0.5 and lift 1 give
        // 2.
        point.y = scale * point.y + lift;
        return point;
    }
};
using Sections = std::map<std::string, Section, std::less<>>;

bool startsWithOneOf(std::string_view text, std::span<const std::string_view> words) {
    return std::ranges::any_of(words, [&](std::string_view word) { return text.starts_with(word); });
}

// Reads "x y z", then optionally a size and the word "turret". A point with an unknown name or
// fewer than three numbers is dropped.
void readPoint(Section& section, std::string_view name, const std::string& value) {
    std::vector<PackAnchors::UnitPoint>* points = startsWithOneOf(name, kBuildingKinds) ? &section.building
                                                  : name.starts_with("fx_muzzle")       ? &section.muzzle
                                                  : name.starts_with("fx_light")        ? &section.light
                                                                                        : nullptr;
    std::istringstream values(value);
    PackAnchors::UnitPoint point;
    if (!points || !(values >> point.x >> point.y >> point.z)) return;
    point.name = name;
    // A failed read may leave 0 in size, hence the reset to 1. The word is looked for only after a
    // size: "0 1 0 1 turret" marks a turret point, "0 1 0 turret" does not.
    if (std::string word; !(values >> point.size))
        point.size = 1;
    else if (values >> word)
        point.turret = points == &section.muzzle && word == "turret";
    points->push_back(std::move(point));
}

void readSetting(Section& section, std::string_view key, const std::string& value) {
    // Text that does not start with a number gives 0, not the setting's default.
    const auto number = [&] {
        float result = 0;
        std::istringstream(value) >> result;
        return result;
    };
    if (key == "scale") {
        section.scale = number();
        section.ownScale = true;
    } else if (key == "yaw") {
        section.yaw = number();
    } else if (key == "y") {
        section.lift = number();
    } else if (key == "anchor2d_dy") {
        section.dy = number();
        section.ownDy = true;
    } else if (key == "overlay") {
        // Both flags are written each time, so the last "overlay" line wins and any other value
        // clears both.
        section.overlayOff = value == "off" || value == "0";
        section.overlayKeep = value == "keep";
    } else if (key == "glow") {
        section.glow = value == "blink" ? 1 : value == "pulse" ? 2 : 0;
    } else if (key == "turret_pivot") {
        std::istringstream values(value);
        // Read through a temporary because a failed read can write 0. With fewer than three
        // numbers, the remaining axes keep their values.
        for (float& axis : section.pivot)
            if (float read = 0; values >> read) axis = read;
    } else if (key.starts_with("anchor.")) {
        readPoint(section, key.substr(7), value);
    }
}

// Keys that begin with "2d." replace the others in the 2D looks.
Sections readModels(const std::string& path) {
    // The "2d." settings are gathered apart and merged at the end, so they win wherever they stand
    // in the file.
    Sections sections, flat;
    std::istringstream text(formats::readText(path).value_or(""));
    std::string name;
    for (std::string line; std::getline(text, line);) {
        std::string_view rest = line;
        if (rest.starts_with("\xEF\xBB\xBF")) rest.remove_prefix(3);
        // A '#' or ';' starts a comment anywhere in the line, also behind a value.
        rest = formats::trim(rest.substr(0, rest.find_first_of("#;")));
        if (rest.starts_with('[')) {
            // The case is kept, and sectionOf() searches in upper case, so a heading must be in
            // upper case to be found.
            name = formats::trim(rest.substr(1, rest.find(']') - 1));
            continue;
        }
        const std::size_t equals = rest.find('=');
        if (equals == std::string_view::npos || name.empty()) continue;
        // Point names are part of the key and become lower case with it, so the kind in a query
        // must be lower case.
        const std::string key = formats::lowerCase(formats::trim(rest.substr(0, equals)));
        const std::string value(formats::trim(rest.substr(equals + 1)));
        if (key.starts_with("2d."))
            readSetting(flat[name], std::string_view(key).substr(3), value);
        else
            readSetting(sections[name], key, value);
    }
    for (auto& [of, own] : flat) {
        // Creates the section if it has "2d." keys only.
        Section& section = sections[of];
        if (own.ownScale) section.scale = own.scale;
        if (own.ownDy) section.dy = own.dy;
        // A list is replaced as a whole. One "2d.anchor.fx_weld" therefore also removes the
        // ordinary fx_landing and fx_work points, which share the building list.
        for (const auto points : {&Section::building, &Section::light, &Section::muzzle})
            if (!(own.*points).empty()) section.*points = std::move(own.*points);
    }
    return sections;
}

// "Light Tank" looks for "LIGHT_TANK". The pointer leads into the map and is good only while that
// lives; an empty name finds nothing.
const Section* sectionOf(const Sections& sections, std::string_view typeName) {
    std::string name = formats::upperCase(typeName);
    std::ranges::replace(name, ' ', '_');
    const auto found = sections.find(name);
    return found != sections.end() && !name.empty() ? &found->second : nullptr;
}

// The middle of the cells that the building stands on, from the corner of its picture.
std::pair<float, float> centreOf(const formats::BuildingTemplate& traits) {
    // The mask is a grid of four columns and four rows, so bit 5 is column 1, row 1. For a block
    // of two by two (bits 0, 1, 4 and 5) the columns add up to 2; 2 / 4 + 0.5 is 1 cell, or 32
    // pixels, and the rows give the same.
    int cells = 0, columns = 0, rows = 0;
    for (int bit = 0; bit < 16; ++bit)
        if (traits.placementMask >> bit & 1) {
            ++cells;
            columns += bit % 4;
            rows += bit / 4;
        }
    // Without any cell there is nothing to average, and dividing would be by zero, so the middle
    // of the picture serves.
    if (cells == 0) return {traits.pixelWidth / 2.0f, traits.pixelHeight / 2.0f};
    const auto middle = [&](int sum) {
        return (static_cast<float>(sum) / static_cast<float>(cells) + 0.5f) * kCell;
    };
    return {middle(columns), middle(rows)};
}

void addBuildingPoints(const Section& section, const formats::BuildingTemplate& traits,
                       std::vector<PackAnchors::Point>& to) {
    const auto [centreX, centreY] = centreOf(traits);
    for (const PackAnchors::UnitPoint& point : section.building) {
        const PackAnchors::UnitPoint placed = section.placed(point);
        // Depth and height are shortened but kept apart, so that the caller gets a ground point
        // and a height above it. With the centre at (32, 32), a placed point of 1, 1, 1 gives x
        // 64, z about 54.6 and height about 22.6.
        to.push_back({placed.name, kCell * placed.x + centreX, kTilted * placed.z + centreY,
                      kTilted * placed.y, placed.size});
    }
    // Groups equal names, while points that share a name keep the order of the file.
    std::ranges::stable_sort(to, {}, &PackAnchors::Point::name);
}

std::vector<PackAnchors::UnitPoint> unitPoints(const Section& section) {
    std::vector<PackAnchors::UnitPoint> points;
    for (const auto* of : {&section.light, &section.muzzle})
        for (const PackAnchors::UnitPoint& point : *of) {
            PackAnchors::UnitPoint& placed = points.emplace_back(section.placed(point));
            placed.dy = section.dy;
            // The pivot goes through the same scale and yaw as the points, or the turret would
            // turn about the wrong spot. Lights keep a pivot of zero.
            if (of == &section.muzzle)
                std::tie(placed.pivotX, placed.pivotZ) = section.turned(section.pivot[0], section.pivot[2]);
        }
    std::ranges::stable_sort(points, {}, &PackAnchors::UnitPoint::name);
    return points;
}

// First picture of a building type's art that the pack draws, or -1.
int drawnFrame(const ArtPack& pack, const Templates& templates, int type) {
    const int art = templates.building(type).imageArt;
    if (!Templates::isBuildingArt(art) || art >= std::ssize(templates.buildingArtFrames)) return -1;
    const int frame = templates.buildingArtFrames[static_cast<std::size_t>(art)];
    // Either of the two pictures is enough, but the first one's number is returned; callers add 1
    // where they need the second.
    return pack.hasFrame(frame + 1) || pack.hasFrame(frame) ? frame : -1;
}

// For makers of packs: what still moves in the old look over new art.
void reportOldOverlays(const ArtPack& pack, const Templates& templates, const PackAnchors& anchors) {
    // Relies on the finished tables of `anchors`, so load() calls it after filling or clearing
    // them. A type is left out if its overlay is switched off, if it has fx_weld points, or if the
    // pack has any frame of the working animation.
    std::string names;
    for (int type = 0; type < templates.buildingCount(); ++type) {
        const formats::BuildingTemplate& traits = templates.building(type);
        const int frame = drawnFrame(pack, templates, type), art = traits.workingArt;
        if (!(traits.flags & game::building::HasWorkingArt) ||
            art >= std::ssize(templates.animationArtFrames) || frame < 0 || !pack.hasFrame(frame + 1) ||
            anchors.buildingOverlayOff(type))
            continue;
        const auto welds = [](const PackAnchors::Point& point) { return point.name.starts_with("fx_weld"); };
        // load() may have cleared the whole table, and then it must not be indexed.
        if (!anchors.buildings.empty() &&
            std::ranges::any_of(anchors.buildings[static_cast<std::size_t>(type)], welds))
            continue;
        bool replaced = false;
        for (int i = 0; i < templates.workingFrames(art); ++i)
            replaced |= pack.hasFrame(templates.animationArtFrames[static_cast<std::size_t>(art)] + i);
        if (replaced) continue;
        if (!names.empty()) names += ", ";
        names += templates.buildingName(type);
    }
    if (!names.empty()) SDL_Log("Art pack: original overlay over the redesigned art: %s", names.c_str());
}

} // namespace

void PackAnchors::load(const ArtPack* pack, const Templates& templates) {
    // Cleared before the early return, so that nothing of the previous pack remains when the new
    // one is null or has no models.ini.
    for (auto* table : {&buildings, &rodededBuildings}) table->clear();
    for (auto* table : {&overlayOff, &glowBlink, &overlayKeep}) table->clear();
    units.clear();
    std::error_code ignored;
    if (!pack || !std::filesystem::exists(pack->dir + "/models.ini", ignored)) return;
    const Sections sections = readModels(pack->dir + "/models.ini");

    buildings.resize(kBuildingTypes);
    for (auto* table : {&overlayOff, &glowBlink, &overlayKeep}) table->assign(kBuildingTypes, 0);
    const Section* variant = sectionOf(sections, kRodededBarracks);
    bool anySwitch = false;
    for (int type = 0; type < templates.buildingCount(); ++type) {
        const auto index = static_cast<std::size_t>(type);
        const Section* section = sectionOf(sections, templates.buildingName(type));
        // The art's name is tried only when the type has no section of its own.
        if (!section) section = sectionOf(sections, templates.buildingArtName(type));
        const int frame = drawnFrame(*pack, templates, type);
        // Points are taken only for art that the pack draws. A skipped type keeps empty lists and
        // zero switches.
        if (!section || frame < 0) continue;
        overlayOff[index] = section->overlayOff;
        glowBlink[index] = section->glow;
        overlayKeep[index] = section->overlayKeep;
        anySwitch |= section->overlayOff || section->glow != 0 || section->overlayKeep;
        const formats::BuildingTemplate& traits = templates.building(type);
        addBuildingPoints(*section, traits, buildings[index]);
        // The other look needs its own section, a type name with the barracks ending and a picture
        // of that variant in the pack. Its points are placed by the same cells as the ordinary
        // ones.
        if (!variant || !templates.buildingName(type).ends_with(formats::names::kBarracksEnding) ||
            !pack->hasFrame(kHouseVariant + frame + 1))
            continue;
        // Makes the table on first use; repeating it leaves lists that are already filled alone.
        rodededBuildings.resize(kBuildingTypes);
        addBuildingPoints(*variant, traits, rodededBuildings[index]);
    }
    const auto holdsNone = [](const auto& lists) {
        return std::ranges::all_of(lists, [](const auto& list) { return list.empty(); });
    };
    // `buildings` is kept even if only the variant has points, because buildingAnchors() gives up
    // at once when it is empty.
    if (holdsNone(buildings) && holdsNone(rodededBuildings))
        buildings.clear();
    else
        SDL_Log("Art pack: building anchors (fx_weld, fx_landing, fx_work, fx_launch) from models.ini");
    // Cleared switches read as 0 through at(), so the answers stay the same.
    if (!anySwitch)
        for (auto* table : {&overlayOff, &glowBlink, &overlayKeep}) table->clear();
    reportOldOverlays(*pack, templates, *this);

    units.resize(kUnitTypes);
    for (int type = 0; type < templates.unitCount(); ++type) {
        const formats::UnitTemplate& traits = templates.unit(type);
        std::int32_t x = 0, y = 0;
        // The index is checked before the frame is looked up. Only the result of hotspot() matters
        // here: a vehicle whose body picture has none in the pack gets no points, and x and y are
        // not used.
        if (traits.isInfantry || traits.bodyArt < 0 ||
            traits.bodyArt >= std::ssize(templates.unitArtFrames) ||
            !pack->hotspot(templates.unitArtFrames[static_cast<std::size_t>(traits.bodyArt)], x, y))
            continue;
        const Section* section = sectionOf(sections, templates.unitName(type));
        // Unlike for buildings, a section of the type's own is not enough: without a light or
        // muzzle point it gives way to the section named after the art.
        if (!section || (section->light.empty() && section->muzzle.empty()))
            section = sectionOf(sections, templates.unitArtName(type));
        if (section) units[static_cast<std::size_t>(type)] = unitPoints(*section);
    }
    if (holdsNone(units))
        units.clear();
    else
        SDL_Log("Art pack: vehicle fx_light / fx_muzzle anchors from models.ini");
}

// --- In a running game -------------------------------------------------------------------------------------

bool PackAnchors::buildingAnchors(const game::World& world, int side, int index, std::string_view kind,
                                  std::vector<EffectAnchor>& out) const {
    // Emptied before any check, so a false result does not leave points of an earlier query.
    out.clear();
    if (buildings.empty() || !startsWithOneOf(kind, kBuildingKinds) || side < 0 || side > 7) return false;
    const game::Side& owner = world.sides[static_cast<std::size_t>(side)];
    if (index < 0 || index >= std::ssize(owner.buildings)) return false;
    const game::Building& building = owner.buildings[static_cast<std::size_t>(index)];
    if (building.type >= buildings.size()) return false;
    const std::vector<Point>* points = &buildings[building.type];
    // If the variant has points, they replace the ordinary list completely; otherwise the house
    // uses the ordinary one.
    if (owner.house == kRodededHouse && !rodededBuildings.empty() && !rodededBuildings[building.type].empty())
        points = &rodededBuildings[building.type];
    for (const Point& point : *points)
        if (point.name == kind)
            out.push_back({point.x + kCell * static_cast<float>(building.cellX),
                           point.z + kCell * static_cast<float>(building.cellY), point.y, point.size});
    return !out.empty();
}

bool PackAnchors::unitAnchors(const game::World& world, int side, int index, std::string_view kind,
                              std::vector<EffectAnchor>& out) const {
    out.clear();
    if (units.empty() || !(kind.starts_with("fx_light") || kind.starts_with("fx_muzzle")) || side < 0 ||
        side > 7)
        return false;
    const std::vector<game::Unit>& pool = world.sides[static_cast<std::size_t>(side)].units;
    if (index < 0 || index >= std::ssize(pool)) return false;
    const game::Unit& unit = pool[static_cast<std::size_t>(index)];
    if (unit.inUse != 1 || unit.type >= units.size() || units[unit.type].empty()) return false;

    // A full turn has 32 steps. The masked facings serve when there is no visual for the unit;
    // otherwise its smoothed ones replace both, so lamps and muzzles turn with the picture.
    float body = static_cast<float>(unit.facing & 31), turret = static_cast<float>(unit.turretFacing & 31);
    if (const Effects::UnitVisual* visual = effects ? effects->unitVisual(side, index) : nullptr) {
        body = visual->facing;
        turret = visual->turretFacing;
    }
    const bool flies = unit.flags & (game::unit::Airborne | game::unit::Carried);
    // Positions have 16 fraction bits, so the shift leaves whole pixels. The height counts only
    // while the unit is airborne or carried.
    const float lift = flies ? static_cast<float>(unit.z >> 16) : 0;
    for (const UnitPoint& point : units[unit.type]) {
        if (point.name != kind) continue;
        // Sixteen steps are half a turn, so a facing of 8 is a quarter turn.
        const float angle = (point.turret ? turret : body) * std::numbers::pi_v<float> / 16;
        const float pivotX = point.turret ? point.pivotX : 0, pivotZ = point.turret ? point.pivotZ : 0;
        // Turret points turn about the pivot: it is taken off, the rest is turned, and it is put
        // back. With the pivot at (0, 0.25), the point (0, -0.75) and a turret facing of 8, (0,
        // -1) turns to (1, 0) and ends at (1, 0.25).
        const float x = point.x - pivotX, z = point.z - pivotZ;
        const float turnedX = x * std::cos(angle) - z * std::sin(angle) + pivotX;
        const float turnedZ = x * std::sin(angle) + z * std::cos(angle) + pivotZ;
        out.push_back({kCell * turnedX + static_cast<float>(unit.x) / 65536,
                       kTilted * turnedZ + point.dy + static_cast<float>(unit.y) / 65536,
                       kTilted * point.y + lift, point.size});
    }
    return !out.empty();
}

// Gives 0 for a negative or too large type and for a cleared table, so the three questions below
// can be asked without a pack.
static std::uint8_t at(const std::vector<std::uint8_t>& table, int type) {
    return type >= 0 && type < static_cast<int>(table.size()) ? table[static_cast<std::size_t>(type)] : 0;
}

bool PackAnchors::buildingOverlayOff(int type) const {
    return at(overlayOff, type) != 0;
}
int PackAnchors::buildingGlowBlink(int type) const {
    return at(glowBlink, type);
}
bool PackAnchors::buildingOverlayKeep(int type) const {
    return at(overlayKeep, type) != 0;
}

} // namespace vyr::render
