/*
 * Finds out where an art pack lies below the art-pack folder and turns each misplaced case into a
 * message for the player. Everything rests on one test of a folder's content, which is tried on
 * the proper place first, then one level deeper, then on the art-pack folder itself. The file
 * system is read anew on each call and nothing is kept between calls.
 */
#include "render/sprites/pack_layout.h"

#include "formats/data/files.h"
#include "formats/text/text_tools.h"

#include <algorithm>
#include <array>
#include <format>

namespace vyr::render::packlayout {

namespace fs = std::filesystem;

// Packs that can be told by their content as well.
static constexpr std::array<const char*, 4> kKnownNames{"corvane-redesign", "models-reimagined",
                                                        "photo-terrain", "ground-clutter"};

// With the error code, a path that is missing or cannot be read gives false instead of an
// exception.
static bool isFile(const fs::path& path) {
    std::error_code ignored;
    return fs::is_regular_file(path, ignored);
}

// In the order of their names.
static std::vector<fs::path> entriesOf(const fs::path& dir) {
    // The system lists a folder in no fixed order; sorting makes detect choose the same folder
    // each time if several hold the pack. An error ends the list early with what was found so far.
    std::vector<fs::path> entries;
    std::error_code failed;
    for (fs::directory_iterator entry(dir, failed), end; !failed && entry != end; entry.increment(failed))
        entries.push_back(entry->path());
    std::ranges::sort(entries);
    return entries;
}

static std::vector<fs::path> foldersOf(const fs::path& dir) {
    std::vector<fs::path> folders = entriesOf(dir);
    std::erase_if(folders, [](const fs::path& entry) {
        return entry.filename().string().starts_with('.') || !formats::isFolder(entry);
    });
    return folders;
}

static bool hasFolder(const fs::path& dir, std::string_view name) {
    return std::ranges::any_of(entriesOf(dir), [&](const fs::path& entry) {
        return formats::sameNoCase(entry.filename().string(), name) && formats::isFolder(entry);
    });
}

bool looksLikePack(const fs::path& dir, std::string_view name) {
    if (!formats::isFolder(dir)) return false;
    // A pack.ini is enough under any name. Without one, only the three packs below can be told by
    // their content; the redesign pack cannot.
    if (isFile(dir / "pack.ini")) return true;
    if (name == "models-reimagined") return hasFolder(dir, "models") || isFile(dir / "models.ini");
    if (name == "ground-clutter") return hasFolder(dir, "clutter");
    if (name != "photo-terrain") return false;
    return std::ranges::any_of(entriesOf(dir), [](const fs::path& entry) {
        return formats::sameNoCase(entry.extension().string(), ".vyrt");
    });
}

std::vector<fs::path> nestedContainers(const fs::path& dir) {
    std::vector<fs::path> containers = foldersOf(dir);
    std::erase_if(containers, [](const fs::path& folder) {
        // Removed here because the folder is a pack itself. Of the others, those stay that hold a
        // known pack under its own name or any subfolder with a pack.ini.
        if (isFile(folder / "pack.ini")) return true; // a pack
        const bool known = std::ranges::any_of(
            kKnownNames, [&](const char* name) { return looksLikePack(folder / name, name); });
        return !known && !std::ranges::any_of(entriesOf(folder), [](const fs::path& entry) {
            return isFile(entry / "pack.ini");
        });
    });
    return containers;
}

Detection detect(const fs::path& artpacks, const std::string& name) {
    // Relies on the redesign pack being the first entry of kKnownNames.
    const bool redesign = name == kKnownNames[0];
    const fs::path place = artpacks / name;
    if (looksLikePack(place, name)) return {Status::InPlace, place, {}};
    if (looksLikePack(place / name, name))
        return {Status::TooDeep, place / name,
                std::format("Found {} - one folder too deep. It is used as it is; to tidy up, move the inner "
                            "\"{}\" folder up into the artpacks folder.",
                            (place / name).string(), name)};
    // The pack's own folder is left out, as its inner folder was tested just above.
    for (const fs::path& folder : foldersOf(artpacks))
        if (folder.filename() != name && looksLikePack(folder / name, name))
            return {
                Status::TooDeep, folder / name,
                std::format("Found {} - one folder too deep (the zip was extracted into a folder named "
                            "after it). It is used as it is; to tidy up, move \"{}\" up into the artpacks "
                            "folder.",
                            (folder / name).string(), name)};
    // A loose pack.ini would pass the content test for any name, so it is put down to the redesign
    // pack alone. The other packs count as loose only if there is no pack.ini and their own
    // content is found.
    const bool packFile = isFile(artpacks / "pack.ini");
    if (redesign ? packFile : !packFile && looksLikePack(artpacks, name))
        return {Status::Loose, artpacks,
                std::format("The files of \"{}\" lie directly in {}. Create a folder named \"{}\" there and "
                            "move them into it (the zip contains that folder: extract it with its folder).",
                            name, artpacks.string(), name)};
    // Reached only after all places have failed, so a folder of the right name is known to hold no
    // pack here.
    if (formats::isFolder(place))
        return {
            Status::NoContent, place,
            std::format("The folder {} has no {}: the zip was not extracted completely, or into the wrong "
                        "place.",
                        place.string(), redesign ? "pack.ini" : "pack content")};
    return {Status::Missing, place, {}};
}

} // namespace vyr::render::packlayout
