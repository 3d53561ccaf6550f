/*
 * Builds the rules from one binary file of either of two exact lengths. The fixed part is copied
 * whole and read in place as records, while explosions go into lists because the longer form adds
 * a second half. From the counts in both, each art gets its first frame number, and a table then
 * maps type and house to a record. The explosions have to be in before the numbering, which adds
 * up their frame counts.
 */
#include "formats/data/templates.h"

#include "formats/data/bytes.h"
#include "formats/data/files.h"

#include <algorithm>
#include <format>
#include <limits>
#include <stdexcept>

namespace vyr::formats {

namespace {

// Hands out frame numbers in file order. Modified files may claim any count.
class FrameCounter {
public:
    // Returns the number before the step, which is the first frame of the block. Counts come from
    // the file and may be negative or huge; even a product of two 32-bit values fits the 64-bit
    // sum, which is then held to 32 bits.
    std::int32_t take(std::int64_t frames) {
        const auto first = value();
        next = std::clamp<std::int64_t>(next + frames, std::numeric_limits<std::int32_t>::min(),
                                        std::numeric_limits<std::int32_t>::max());
        return first;
    }
    std::int32_t value() const { return static_cast<std::int32_t>(next); }

private:
    std::int64_t next = 206;
};

// The readers are taken by value, each a cursor of its own over one of four parallel tables. The
// lists grow together, so one index means the same explosion in all of them.
void appendExplosions(Templates& result, ByteReader templates, ByteReader names, ByteReader counts,
                      ByteReader values) {
    for (int i = 0; i < 64; i++) {
        ExplosionTemplate& explosion = result.explosions.emplace_back();
        std::memcpy(&explosion, templates.take(sizeof explosion).data(), sizeof explosion);
        result.explosionNames.push_back(fixedName(names, 50));
        result.explosionFrameCounts.push_back(static_cast<std::int32_t>(counts.u32()));
        result.explosionValues.push_back(static_cast<std::int32_t>(values.u32()));
    }
}

// The order of the blocks is the order of the frames, and each start depends on all counts before
// it. Moving or leaving out one block shifts every number after it.
void numberFrames(Templates& result) {
    FrameCounter frames;
    // Art numbers past the file's count keep the start of the unit block.
    result.unitArtFrames.assign(90, frames.value());
    for (int art = 0; art < result.unitArtCount(); art++)
        result.unitArtFrames[art] =
            frames.take(std::int64_t{result.unitArtFacings(art)} * result.unitArtSteps(art));
    result.buildingArtFrames.assign(120, frames.value());
    // Whole and damaged pictures for each state, and one base: 3 states take 7 frames.
    for (int art = 0; art < result.buildingArtCount(); art++)
        result.buildingArtFrames[art] = frames.take(std::int64_t{result.buildingArtStates(art)} * 2 + 1);
    result.bulletArtFrames.assign(64, frames.value());
    for (int art = 0; art < result.bulletArtCount(); art++)
        result.bulletArtFrames[art] = frames.take(result.bulletArtFrameCount(art));
    result.explosionArtFrames.assign(128, frames.value());
    for (int art = 0; art < result.explosionArtCount(); art++)
        result.explosionArtFrames[art] = frames.take(result.explosionFrameCounts[art]);

    // The counts as the file has them: its own frames were numbered with these.
    const int units = result.image[place::UnitCount], buildings = result.image[place::BuildingCount];
    result.unitIconFrame = frames.take(units + 10);
    result.buildingIconFrame = frames.take(buildings + 1);
    // Types past the count stay 0. A type without frames still gets the next number, which the
    // following type then shares.
    result.buildUpArtFrames.assign(100, 0);
    for (int type = 0; type < result.buildingCount(); type++)
        result.buildUpArtFrames[type] = frames.take(result.buildUpFrames(type));
    result.animationArtFrames.assign(100, 0);
    for (int type = 0; type < result.buildingCount(); type++)
        result.animationArtFrames[type] = frames.take(result.workingFrames(type));
}

// The record that serves a house: the last one that names it, else the type's first.
template<class Record>
void fillLookup(std::span<std::array<std::int32_t, 8>> lookup, int count, const Record& record) {
    for (auto& houses : lookup) houses.fill(-1);
    for (int i = 0; i < count; i++) {
        const auto& entry = record(i);
        // A group is a byte and can exceed the table's rows; such a record serves nobody.
        if (entry.group >= lookup.size()) continue;
        for (int house = 0; house < 8; house++) {
            std::int32_t& number = lookup[entry.group][house];
            // The first record of a type fills all eight houses, and later ones replace it only
            // where their mask has the house's bit. If record 2 has mask 1 and record 5 of the
            // same group has mask 2, house 0 gets 2, house 1 gets 5 and the others keep 2.
            if (number < 0 || entry.houseMask >> house & 1) number = i;
        }
    }
}

} // namespace

Templates parseTemplates(std::span<const std::uint8_t> bytes) {
    if (bytes.size() != Templates::kImageSize && bytes.size() != place::EndOfLongFile)
        throw std::runtime_error(std::format("Templates.bin: unexpected size {}", bytes.size()));
    Templates result;
    // The longer file's extra part stays out of the image; its explosions reach the lists below.
    std::ranges::copy(bytes.first(Templates::kImageSize), result.image.begin());
    const auto from = [bytes](std::size_t where) { return ByteReader(bytes, where); };
    appendExplosions(result, from(place::Explosions), from(place::ExplosionNames),
                     from(place::ExplosionFrames), from(place::ExplosionFlags));
    if (bytes.size() == place::EndOfLongFile)
        appendExplosions(result, from(place::MoreExplosions), from(place::MoreExplosionNames),
                         from(place::MoreExplosionFrames), from(place::MoreExplosionFlags));
    numberFrames(result);
    const std::span lookup(result.lookup);
    // Record numbers are stored and not pointers, so the table stays right when the result is
    // copied or moved. The lambda returns a reference to spare a copy of each record.
    fillLookup(lookup.first(60), result.unitCount(), [&](int i) -> const auto& { return result.unit(i); });
    fillLookup(lookup.subspan(60), result.buildingCount(),
               [&](int i) -> const auto& { return result.building(i); });
    return result;
}

Templates loadTemplates(const std::string& path) {
    return parseTemplates(readFile(path));
}

} // namespace vyr::formats
