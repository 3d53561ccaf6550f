/*
 * Derives the numbering of arts from the roster and draws the archive in an order taken from the
 * same tables. unitArts and buildingArts reduce the roster to distinct arts, and the lookups
 * return positions in those lists or in the roster's own. spriteRequests walks the lists in a
 * fixed order, and spriteArchive has each request drawn as a separate job, then joins the results
 * behind the fixed frames. Numbers and pictures agree only as long as both sides use these lists,
 * so a changed order or frame count moves every picture after it.
 */
#include "sampledata/sprite_archive.h"

#include "sampledata/parallel.h"
#include "sampledata/writers/r16_writer.h"

#include <algorithm>
#include <functional>
#include <stdexcept>
#include <string>

namespace sampledata {

namespace {

int stepsOf(Body body) {
    return body == Body::Infantry ? kInfantrySteps : body == Body::Flapper ? 3 : 1;
}

// Gives the position of the first row that satisfies the test, or -1. The lists and lookups below
// rest on it, so a position here is a number in the rules.
template<class Rows, class Same> int find(const Rows& rows, Same same) {
    const auto found = std::ranges::find_if(rows, same);
    return found == std::end(rows) ? -1 : static_cast<int>(found - std::begin(rows));
}

} // namespace

// One row for each pair of key and turret flag, in the order the roster first names it. The first
// unit with an art fixes its facings and steps; later units that share it add nothing.
const std::vector<UnitArtRow>& unitArts() {
    static const std::vector<UnitArtRow> arts = [] {
        std::vector<UnitArtRow> rows;
        const auto add = [&](std::string_view key, bool turret, int facings, int steps) {
            // An empty key means that the unit has no such art, a turret for instance, and takes
            // no number.
            if (key.empty() ||
                find(rows, [&](const auto& row) { return row.key == key && row.turret == turret; }) >= 0)
                return;
            rows.push_back({key, turret, facings, steps});
        };
        for (const UnitRow& row : unitRows()) {
            add(row.art, false, row.body == Body::Infantry ? kInfantryFacings : 32, stepsOf(row.body));
            add(row.turret, true, 32, 1);
        }
        return rows;
    }();
    return arts;
}

// Works like unitArts, with the gun on top as an art of its own. The size in cells comes from the
// first building that uses the art.
const std::vector<BuildingArtRow>& buildingArts() {
    static const std::vector<BuildingArtRow> arts = [] {
        std::vector<BuildingArtRow> rows;
        const auto add = [&](std::string_view key, bool gun, int states, const BuildingRow& building) {
            if (key.empty() ||
                find(rows, [&](const auto& row) { return row.key == key && row.gun == gun; }) >= 0)
                return;
            rows.push_back({key, gun, states, building.columns, building.rows});
        };
        for (const BuildingRow& row : buildingRows()) {
            add(row.art, false, row.states, row);
            // A gun top is given 16 states whatever its building has, which makes 2 * 16 + 1 = 33
            // frames in spriteRequests.
            add(row.gun, true, 16, row);
        }
        return rows;
    }();
    return arts;
}

int unitArt(std::string_view key, bool turret) {
    return find(unitArts(), [&](const auto& row) { return row.key == key && row.turret == turret; });
}
int buildingArt(std::string_view key, bool gun) {
    return find(buildingArts(), [&](const auto& row) { return row.key == key && row.gun == gun; });
}
int bulletArt(std::string_view key) {
    return find(bulletRows(), [&](const auto& row) { return row.art == key; });
}
int explosionType(std::string_view name) {
    return find(explosionRows(), [&](const auto& row) { return row.name == name; });
}
int weaponType(std::string_view name) {
    return find(weaponRows(), [&](const auto& row) { return row.name == name; });
}

// The order of the blocks is the archive's layout. A request with an empty key still takes up its
// frames, which reserves blank slots and keeps later numbers in place.
std::vector<ArtRequest> spriteRequests() {
    std::vector<ArtRequest> requests;
    for (const UnitArtRow& art : unitArts())
        requests.push_back({.kind = art.turret ? ArtKind::Turret : ArtKind::Unit,
                            .key = art.key,
                            .frames = art.facings * art.steps,
                            .facings = art.facings,
                            .steps = art.steps});
    for (const BuildingArtRow& art : buildingArts())
        requests.push_back({.kind = art.gun ? ArtKind::GunTop : ArtKind::Building,
                            .key = art.key,
                            .frames = 2 * art.states + 1,
                            .facings = 32,
                            .states = art.states,
                            .columns = art.columns,
                            .rows = art.rows});
    for (const BulletRow& row : bulletRows())
        requests.push_back(
            {.kind = ArtKind::Bullet, .key = row.art, .frames = row.frames, .facings = row.frames});
    for (const ExplosionRow& row : explosionRows())
        requests.push_back(
            {.kind = ArtKind::Explosion, .key = row.name, .frames = row.frames, .steps = row.frames});
    const ArtRequest emptySlots{.kind = ArtKind::UnitIcon, .key = "", .frames = 10};
    // One icon for each unit, not for each art, so units that share an art still have their own.
    for (const UnitRow& row : unitRows()) requests.push_back({.kind = ArtKind::UnitIcon, .key = row.name});
    requests.push_back(emptySlots);
    for (const BuildingRow& row : buildingRows())
        requests.push_back(
            {.kind = ArtKind::BuildingIcon, .key = row.art, .columns = row.columns, .rows = row.rows});
    requests.push_back({.kind = ArtKind::BuildingIcon, .key = "", .frames = 1});
    // House versions with the same look share the pictures of the first: the others' slots stay empty.
    for (const ArtKind kind : {ArtKind::BuildUp, ArtKind::Working}) {
        for (const BuildingRow& row : buildingRows()) {
            const int frames = kind == ArtKind::BuildUp ? row.buildUp : row.working;
            if (frames == 0) continue;
            // Compares addresses, not contents: only the first row with this art is drawn. If two
            // rows share an art and have 10 frames each, the second keeps 10 blank slots, so
            // counting by building still works.
            const bool first = &row == &*std::ranges::find(buildingRows(), row.art, &BuildingRow::art);
            requests.push_back({.kind = kind,
                                .key = first ? row.art : std::string_view(),
                                .frames = frames,
                                .steps = frames,
                                .columns = row.columns,
                                .rows = row.rows});
        }
    }
    return requests;
}

std::vector<std::uint8_t> spriteArchive() {
    const std::vector<ArtRequest> requests = spriteRequests();
    // Sized before the jobs are made and not resized afterwards, because each job holds a
    // reference to its own element. No two jobs write to the same place, so they may finish in any
    // order.
    std::vector<std::vector<Frame>> drawn(requests.size());
    std::vector<std::function<void()>> jobs;
    for (std::size_t i = 0; i < requests.size(); ++i) {
        jobs.emplace_back([&request = requests[i], &result = drawn[i]] {
            const auto count = static_cast<std::size_t>(request.frames);
            result = request.key.empty() ? std::vector<Frame>(count) : framesFor(request);
            // One picture too many or too few would shift all the following ones without a sign,
            // so a wrong count stops the work.
            if (result.size() != count)
                throw std::runtime_error("wrong number of pictures for " + std::string(request.key));
        });
    }
    runAll(jobs);
    std::vector<Frame> frames = fixedFrames();
    // Joined in the order of the requests, not in the order in which the jobs finished.
    for (std::vector<Frame>& some : drawn) std::ranges::move(some, std::back_inserter(frames));
    return r16Bytes(frames, spritePalette());
}

} // namespace sampledata
