/*
 * Compares a campaign's sprite frames, type templates and terrain tiles with the base game's and
 * records which of them an art pack made for the base game can still serve. Files are told apart
 * by path first, and only those that differ are looked at. Frame hashes come before the types,
 * because a type counts as unchanged only if the frames it points at have the same content. The
 * result holds translation lists in which an empty list means that nothing changed and -1 means
 * the campaign's own; the lookup methods at the end rely on both.
 */
#include "render/sprites/mod_art.h"

#include "formats/data/templates.h"
#include "formats/text/text_tools.h"
#include "render/sprites/frame_hashes.h"

#include <algorithm>
#include <exception>
#include <format>
#include <future>
#include <optional>

namespace vyr::render {

using formats::Templates;

namespace {

// The types of one game with the content of its sprite frames.
struct Art {
    // Both are references: the templates and the hash list must outlive the Art made from them.
    const Templates& templates;
    const FrameHashes& hashes;
};

// A range of sprite frames. Modified files may give any numbers.
struct Run {
    std::int64_t first, count;
};

// Tells whether each frame of run a that exists in hashesA has its equal at the same offset in run
// b. Frames outside hashesA are passed over: with 12 hashes, a run of 4 from 10 compares only 10
// and 11. It therefore says nothing about frames that only b has.
bool isSubset(const FrameHashes& hashesA, Run a, const FrameHashes& hashesB, Run b) {
    const std::int64_t end = std::min(a.first + a.count, std::ssize(hashesA));
    for (std::int64_t i = std::max<std::int64_t>(a.first, 0); i < end; i++) {
        const std::int64_t other = b.first + (i - a.first);
        if (other < 0 || other >= std::ssize(hashesB) || hashesA[i] != hashesB[other]) return false;
    }
    return true;
}

// Frames that are missing on both sides count as the same.
bool sameFrames(const Art& a, std::optional<Run> runA, const Art& b, std::optional<Run> runB) {
    // An art number out of range gives no run; two such sides are equal, one alone is a
    // difference.
    if (!runA || !runB) return !runA && !runB;
    // Both directions are needed, since each one skips the frames missing on its own side. A frame
    // present in only one file is caught by the check that starts from that file.
    return runA->count == runB->count && isSubset(a.hashes, *runA, b.hashes, *runB) &&
           isSubset(b.hashes, *runB, a.hashes, *runA);
}

// The run covers the steps of all facings: 8 facings of 3 steps are 24 frames. The product is
// formed in 64 bits, so large numbers from a modified file do not overflow.
std::optional<Run> unitFrames(const Templates& templates, std::int32_t art) {
    if (art < 0 || art >= templates.unitArtCount()) return {};
    return Run{templates.unitArtFrames[art],
               std::int64_t{templates.unitArtFacings(art)} * templates.unitArtSteps(art)};
}
std::optional<Run> buildingFrames(const Templates& templates, std::int32_t art) {
    if (art < 0 || art >= templates.buildingArtCount()) return {};
    return Run{templates.buildingArtFrames[art], std::int64_t{templates.buildingArtStates(art)} * 2 + 1};
}
std::optional<Run> buildUpFrames(const Templates& templates, int type) {
    if (type >= templates.buildingCount()) return {};
    return Run{templates.buildUpArtFrames[type], templates.buildUpFrames(type)};
}
std::optional<Run> workingFrames(const Templates& templates, int type) {
    if (type >= templates.buildingCount()) return {};
    return Run{templates.animationArtFrames[type], templates.workingFrames(type)};
}

// What sets two types apart in their looks; empty: nothing.
std::string unitDifference(const Art& own, int i, const Art& base, int j) {
    // The checks run in order and the first that fails names the reason, so a type with other art
    // and other directions is noted as "art" only.
    const formats::UnitTemplate &a = own.templates.unit(i), &b = base.templates.unit(j);
    const auto same = [&](std::int32_t artA, std::int32_t artB) {
        return sameFrames(own, unitFrames(own.templates, artA), base, unitFrames(base.templates, artB));
    };
    if (!same(a.bodyArt, b.bodyArt)) return "art";
    if (!same(a.turretArt, b.turretArt)) return "barrel art";
    if (a.isInfantry != b.isInfantry || a.kind != b.kind) return "behaviour";
    if (a.facingFrames != b.facingFrames) return "directions";
    return {};
}

std::string buildingDifference(const Art& own, int i, const Art& base, int j) {
    const formats::BuildingTemplate &a = own.templates.building(i), &b = base.templates.building(j);
    // Takes the function that finds the run as an argument, so the four kinds of building art go
    // through one comparison, each side with its own templates.
    const auto same = [&](auto framesOf, auto artA, auto artB) {
        return sameFrames(own, framesOf(own.templates, artA), base, framesOf(base.templates, artB));
    };
    if (a.pixelHeight != b.pixelHeight || a.pixelWidth != b.pixelWidth || a.placementMask != b.placementMask)
        return "size / footprint";
    if (a.buildingClass != b.buildingClass) return "behaviour";
    if (a.turretFrames != b.turretFrames) return "directions";
    if (!same(buildingFrames, a.imageArt, b.imageArt)) return "art";
    if (!same(buildingFrames, a.art, b.art)) return "barrel art";
    if (!same(buildUpFrames, a.buildUpArt, b.buildUpArt)) return "build-up art";
    if (!same(workingFrames, a.workingArt, b.workingArt)) return "animation art";
    return {};
}

// Units and buildings are matched the same way, by these.
struct Kind {
    const char* word;
    // Length of the lists made for this kind, whatever the number of types in the templates.
    int most;
    int (Templates::*count)() const;
    std::string_view (Templates::*name)(int) const;
    std::string_view (Templates::*artName)(int) const;
    std::uint8_t (*houses)(const Templates&, int);
    std::string (*difference)(const Art&, int, const Art&, int);
};

const Kind kUnits{"unit",
                  60,
                  &Templates::unitCount,
                  &Templates::unitName,
                  &Templates::unitArtName,
                  [](const Templates& t, int i) { return t.unit(i).houseMask; },
                  unitDifference};
const Kind kBuildings{"building",
                      100,
                      &Templates::buildingCount,
                      &Templates::buildingName,
                      &Templates::buildingArtName,
                      [](const Templates& t, int i) { return t.building(i).houseMask; },
                      buildingDifference};

struct TypeMap {
    // Indexed by the campaign's type number. An entry is -1 for a type that keeps its own art, and
    // also past the last type.
    std::vector<std::int32_t> base;
    std::vector<std::string> baseName, baseArt;
    std::int32_t ownTypes = 0;
    bool changed = false;
};

// A base type that looks the same, best one of the same houses.
std::optional<int> findSubstitute(const Kind& kind, const Art& own, int type, const Art& base) {
    const auto sameHouses = [&](int other) {
        return kind.houses(base.templates, other) == kind.houses(own.templates, type);
    };
    std::optional<int> best;
    for (int other = 0; other < (base.templates.*kind.count)(); other++) {
        // The first match is taken, and after that only one of the same houses can replace one of
        // other houses. If 3, 5 and 7 look the same and only 5 and 7 share the houses, 5 is the
        // result. The costlier look at the frames is made only for a candidate that would be
        // better.
        const bool better = !best || (sameHouses(other) && !sameHouses(*best));
        if (better && kind.difference(own, type, base, other).empty()) best = other;
    }
    return best;
}

// Looks for each campaign type's namesake in the base and compares the two. Where the name is
// missing or the looks differ, any base type with the same looks may stand in. Each type that
// fails the first comparison leaves a note, even if a substitute is found.
TypeMap matchTypes(const Kind& kind, const Art& own, const Art* base, std::vector<std::string>& notes) {
    TypeMap map;
    map.base.assign(kind.most, -1);
    map.baseName.resize(kind.most);
    map.baseArt.resize(kind.most);
    const int baseTypes = base ? (base->templates.*kind.count)() : 0;
    for (int type = 0; type < (own.templates.*kind.count)(); type++) {
        const std::string_view name = (own.templates.*kind.name)(type);
        int match = 0;
        while (match < baseTypes && (base->templates.*kind.name)(match) != name) match++;
        // The order matters: without a base, match and baseTypes are both 0, which would otherwise
        // read as a new type. The difference is worked out only when match is a real base type.
        std::string reason = !base                ? "no base Templates.bin"
                             : match == baseTypes ? "new / renamed type"
                                                  : kind.difference(own, type, *base, match);
        if (!reason.empty()) {
            std::string note = std::format("{} {} {}: {}", kind.word, type, name, reason);
            if (const auto substitute = base ? findSubstitute(kind, own, type, *base) : std::nullopt) {
                match = *substitute;
                note += std::format(" - drawn as base {}", (base->templates.*kind.name)(match));
                // With the reason cleared, the type goes on below as if its namesake had matched,
                // now under the substitute's number.
                reason.clear();
            }
            notes.push_back(std::move(note));
        }
        if (!reason.empty()) {
            map.ownTypes++;
            map.changed = true;
            continue;
        }
        map.base[type] = match;
        map.baseName[type] = (base->templates.*kind.name)(match);
        map.baseArt[type] = (base->templates.*kind.artName)(match);
        // A type with the same looks still counts as changed if its number or its art name is
        // another one in the base, because a lookup by the campaign's own number or name would
        // then miss.
        map.changed |= match != type || map.baseArt[type] != (own.templates.*kind.artName)(type);
    }
    return map;
}

void matchAllTypes(const ModArtInput& input, bool templatesDiffer, const FrameHashes& ownHashes,
                   const FrameHashes& baseHashes, ModArt& result) {
    // Declared before base, which keeps a reference to these templates, and so destroyed after it.
    std::optional<Templates> loaded;
    if (templatesDiffer) {
        try {
            loaded = formats::loadTemplates(input.baseTemplatesPath);
        } catch (const std::exception&) { // noted with every type
        }
    }
    const Art own{*input.templates, ownHashes};
    std::optional<Art> base;
    // With the same templates on both sides, only different frame content can set a type apart.
    if (!templatesDiffer)
        base.emplace(*input.templates, baseHashes);
    else if (loaded)
        base.emplace(*loaded, baseHashes);

    TypeMap units = matchTypes(kUnits, own, base ? &*base : nullptr, result.notes);
    TypeMap buildings = matchTypes(kBuildings, own, base ? &*base : nullptr, result.notes);
    result.ownUnits = units.ownTypes;
    result.ownBuildings = buildings.ownTypes;
    // Leaving the lists empty tells ownsPicture that each type stands for itself.
    if (!units.changed && !buildings.changed) return;
    result.unitBase = std::move(units.base);
    result.unitBaseName = std::move(units.baseName);
    result.unitBaseArt = std::move(units.baseArt);
    result.buildingBase = std::move(buildings.base);
    result.buildingBaseName = std::move(buildings.baseName);
    result.buildingBaseArt = std::move(buildings.baseArt);
}

std::string summaryOf(const ModArt& art, bool tilesDiffer) {
    std::string text = std::format("Mod art: {} DATA.R16 frames", art.newFrames);
    if (art.movedFrames != 0) text += std::format(" (+{} moved)", art.movedFrames);
    text += std::format(", {} types ({} units, {} buildings) use the campaign's own art; terrain: ",
                        art.ownUnits + art.ownBuildings, art.ownUnits, art.ownBuildings);
    if (!tilesDiffer)
        text += "base tileset";
    else if (art.newTiles == 0)
        text += std::format("tileset {} from the campaign (identical to the base set)", art.tileset);
    else
        text += std::format(
            "tileset {} from the campaign ({} of {} tiles not in the base set: no art-pack tiles there)",
            art.tileset, art.newTiles, art.tileMap.size());
    if (art.ownTileAttributes) text += ", campaign TILEATR";
    return text + "; designed terrain follows the mission's own tiles";
}

// Without anything to compare with, every frame is new.
SourceMap mapFrames(const FrameHashes& frames, const FrameHashes& base) {
    if (!base.empty()) return sourceMap(frames, base);
    return {std::vector<std::int32_t>(frames.size(), -1), static_cast<std::int32_t>(frames.size()), 0};
}

} // namespace

static std::int32_t entry(const std::vector<std::int32_t>& list, std::int32_t at) {
    return at >= 0 && at < std::ssize(list) ? list[static_cast<std::size_t>(at)] : -1;
}

bool ModArt::ownsFrame(std::int32_t frame) const {
    // In a filled map, a number outside the list counts as the campaign's own, as entry gives -1
    // for it. With an empty map no frame does.
    return !frameMap.empty() && entry(frameMap, frame) < 0;
}

bool ModArt::ownsPicture(std::int32_t frame, bool ofBuilding, std::int32_t type) const {
    const std::vector<std::int32_t>& types = ofBuilding ? buildingBase : unitBase;
    // A known picture still counts as owned if its type maps to another number: type 7 drawn as
    // base 4 is owned. A type of -1 yields -1 from entry, equals itself and adds nothing.
    return ownsFrame(frame) || (!types.empty() && entry(types, type) != type);
}

std::int32_t ModArt::packTile(std::string_view set, std::int32_t tile) const {
    // Only the campaign's tileset is translated; tiles of other sets keep their numbers.
    if (tileset.empty() || !formats::sameNoCase(set, tileset)) return tile;
    return tile >= 0 && tile < std::ssize(tileMap) ? tileMap[tile] : -1;
}

ModArt analyseModArt(const ModArtInput& input) {
    const auto differs = [](const void* loaded, const std::string& path, const std::string& basePath) {
        return loaded && !path.empty() && path != basePath;
    };
    const bool framesDiffer = differs(input.frames, input.framesPath, input.baseFramesPath);
    const bool templatesDiffer = differs(input.templates, input.templatesPath, input.baseTemplatesPath);
    const bool tilesDiffer = differs(input.tiles, input.tilesPath, input.baseTilesPath);
    // Lives to the end of the function, since the reference to the base hashes may be bound to it.
    const FrameHashes none;

    ModArt result;
    result.ownTileAttributes = input.ownTileAttributes;
    result.active = framesDiffer || templatesDiffer || tilesDiffer;
    if (!result.active) return result;

    if (framesDiffer || templatesDiffer) {
        // The two files are read through side by side: each may hold sixty megabytes of pictures.
        std::future<FrameHashes> hashing;
        // The task uses input by reference. The future's destructor waits for it, so input stays
        // valid even if reading the base throws; an exception in the task itself comes out of
        // get().
        if (framesDiffer)
            hashing = std::async(std::launch::async, [&] { return frameHashes(*input.frames); });
        const FrameHashes& base = input.baseFramesPath.empty() ? none : baseHashes(input.baseFramesPath);
        // When the frame files are the same, the base list stands for both sides and the
        // campaign's file is not hashed.
        const FrameHashes own = framesDiffer ? hashing.get() : base;
        if (framesDiffer) {
            SourceMap map = mapFrames(own, base);
            result.newFrames = map.newFrames;
            result.movedFrames = map.movedFrames;
            // The map is kept only if a frame is new or moved; otherwise it would map each frame
            // to itself.
            if (map.newFrames != 0 || map.movedFrames != 0) result.frameMap = std::move(map.source);
        }
        // Without base hashes the campaign's own list serves both sides, so types are compared by
        // their template data and the frames these point at.
        if (input.templates) matchAllTypes(input, templatesDiffer, own, base.empty() ? own : base, result);
    }
    if (tilesDiffer) {
        result.tileset = input.tilesetName;
        const bool hasBase = !input.noBaseTiles && !input.baseTilesPath.empty();
        // If there is no base set, or it cannot be read, each tile maps to -1 and packTile finds
        // none of them in a pack.
        SourceMap map =
            mapFrames(frameHashes(*input.tiles), hasBase ? baseHashes(input.baseTilesPath) : none);
        result.newTiles = map.newFrames + map.movedFrames;
        result.tileMap = std::move(map.source);
    }
    result.summary = summaryOf(result, tilesDiffer);
    return result;
}

} // namespace vyr::render
