// Draws the pictures that are shipped with the program: all that the graphics page can show with the default
// settings. Their list says what each is, so that a program with the same content finds them.
#include "platform/base/safefs.h"
#include "platform/downloads/version.h"
#include "platform/previews/graphics_previews.h"
#include "render/sprites/art_pack.h"
#include "render3d/terrain/terrain_baker.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <array>
#include <filesystem>
#include <format>
#include <set>
#include <vector>

namespace vyr::platform {

namespace fs = std::filesystem;
using render::ArtPack;
using Preset = Settings::GraphicsPreset;

namespace {

struct Planned {
    std::string key; // of the shipped set
    Settings settings;
    PreviewShot shot;
    std::string label;
};

std::string escaped(std::string_view text) {
    std::string out;
    for (const char c : text) {
        if (static_cast<unsigned char>(c) < 0x20) {
            out += std::format("\\u{:04x}", static_cast<int>(c));
            continue;
        }
        if (c == '"' || c == '\\') out += '\\';
        out += c;
    }
    return out;
}

// Walks through each look and, within it, through the values of each option, one option at a time;
// combinations of changed options are not planned. The order matters, since a limit on the number
// of pictures cuts the plan off at its end.
std::vector<Planned> planPictures(const PreviewKeys& keys, const Settings& user) {
    std::vector<Planned> plan;
    std::set<std::string> known; // an option that a look ignores gives the same picture again
    const auto add = [&](const Settings& settings, PreviewShot shot, const std::string& label) {
        // The key decides what is the same picture. The first label to arrive with a key stays,
        // and later ones with that key are dropped.
        std::string key = keys.shipped(settings, shot);
        if (known.insert(key).second) plan.push_back({std::move(key), settings, shot, label});
    };
    const auto addAll = [&](const Settings& base, const std::string& label, bool otherLooks) {
        add(base, PreviewShot::Overview, label);
        for (int i = 1; i < kPictureOptions; ++i) {
            const auto option = static_cast<PictureOption>(i);
            // The pass without the art pack belongs to one look, so stepping to another look would
            // leave it.
            if (option == PictureOption::GraphicsMode && !otherLooks) continue;
            const PreviewShot shot = previewShotFor(option);
            add(base, shot, label + " (" + previewShotName(shot) + ")");
            Settings stepped = base;
            const std::string first = pictureOptionValue(base, option);
            // Ends when the option cannot step further, when its value is the first one again, or
            // after eight steps for an option with a longer range.
            for (int step = 0; step < 8 && stepPictureOption(stepped, option, 1); ++step) {
                const std::string value = pictureOptionValue(stepped, option);
                if (value == first) break;
                add(stepped, shot, label + ": " + pictureOptionLabel(option) + " = " + value);
            }
        }
    };
    Settings enhanced = user;
    enhanced.applyPreset(Preset::Enhanced);
    for (const auto& [look, preset, label] :
         {std::tuple{Settings::kOriginalLook, Preset::Original, "Original"},
          {Settings::kEnhancedLook, Preset::Enhanced, "Enhanced"},
          {Settings::k3dLook, Preset::ThreeD, "3D"}}) {
        Settings base = user, unused;
        base.graphics = look;
        // Asked only whether the preset can be shown; what it fills in is thrown away. The scene
        // itself comes from standardScene, which picks the preset by base.graphics.
        if (presetSettings(preset, enhanced, unused))
            addAll(standardScene(base), label, true);
        else
            SDL_Log("--render-previews: the %s preset cannot be previewed here (no 3D art pack?)", label);
    }
    // With a redesigned pack chosen, the pictures above show its art, so the enhanced look is
    // planned once more with the original art.
    if (ArtPack::isRedesign(enhanced.artPack)) {
        enhanced.artPack = "original";
        addAll(enhanced, "Enhanced without the art pack", false);
    }
    return plan;
}

// The first search directory with a readable pack.ini decides, even when that file names no
// version; the answer is then empty, as it is when no directory has the file.
std::string packVersion(const std::string& name) {
    for (const std::string& dir : ArtPack::searchDirs()) {
        safefs::Bytes bytes;
        if (!safefs::readAll(fs::path(dir) / name / "pack.ini", bytes)) continue;
        std::string version;
        const std::string text(bytes.begin(), bytes.end());
        // Steps from line start to line start. In "a=1\nversion=2\n" the second line begins at 4,
        // its value at 12, and the line break at 13 gives the length 13 - 4 - 8 = 1. After the
        // last line break, or without one, the min makes at equal to the size and ends the loop.
        // Of several version lines the last one counts.
        for (std::size_t at = 0; at < text.size(); at = std::min(text.find('\n', at), text.size() - 1) + 1)
            if (constexpr std::string_view kKey = "version="; text.compare(at, kKey.size(), kKey) == 0)
                version = text.substr(at + kKey.size(), text.find_first_of("\r\n", at) - at - kKey.size());
        return version;
    }
    return {};
}

// Only pictures of ours that the set no longer has.
void removeOldPictures(const std::string& dir, const std::vector<Planned>& plan) {
    std::set<std::string> wanted;
    for (const Planned& picture : plan) wanted.insert(previewFileName(picture.key));
    // Collected first and removed afterwards, because removing files during the walk could disturb
    // the iterator.
    std::vector<fs::path> old;
    std::error_code failed;
    for (auto at = fs::directory_iterator(dir, failed); !failed && at != fs::directory_iterator();
         at.increment(failed))
        if (const std::string name = at->path().filename(); isPreviewFileName(name) && !wanted.contains(name))
            old.push_back(at->path());
    for (const fs::path& file : old) fs::remove(file, failed);
}

} // namespace

// Gives 0 only when each planned picture and the list were written. Missing game data, a failed
// picture, a failed list or being told to end gives 1.
int GraphicsPreviews::renderShippedSet(const std::string& dir, const Settings& settings, std::size_t most) {
    if (keys_.dataDir.empty()) {
        SDL_Log("--render-previews: no game data");
        return 1;
    }
    synchronous = presentsSteps_ = render3d::TerrainBaker::hasTime = true;
    surroundingsKnown(true);
    std::string error;
    if (!safefs::ensureDir(dir, &error)) SDL_Log("--render-previews: %s", error.c_str());

    std::vector<Planned> plan = planPictures(keys_, settings);
    // The shortened plan is also what the clean-up goes by, so pictures of ours beyond the limit
    // are removed from the directory.
    plan.resize(std::min(plan.size(), most));
    SDL_Log("--render-previews: %zu pictures", plan.size());
    std::string list;
    int drawn = 0, marked = 0, failures = 0;
    std::uintmax_t bytes = 0;
    for (std::size_t i = 0; i < plan.size(); ++i) {
        const Planned& wanted = plan[i];
        const bool watermark = showsOriginalArt(wanted.settings);
        PreviewPicture picture;
        try {
            picture = draw(wanted.settings, wanted.shot, watermark, toldToEnd);
            // Leaves before the list is written and before anything is removed, so an earlier list
            // stays as it was.
            if (toldToEnd()) return 1;
            // A picture in a simpler look would be filed under the key of the full one, so it is
            // discarded and counted as failed.
            if (!game_->complete()) {
                error = "this machine shows a simpler look";
                picture.reset();
            }
        } catch (const std::exception& failure) {
            error = failure.what();
            // The assignment did not happen, so picture is still empty and the check below counts
            // the failure. The loop goes on with the next one.
            release();
        }
        const std::string name = previewFileName(wanted.key), file = dir + "/" + name;
        if (!picture || !savePreview(*picture, file, error)) {
            SDL_Log("--render-previews: FAILED %s (%s)", wanted.label.c_str(), error.c_str());
            ++failures;
            continue;
        }
        std::error_code ignored;
        bytes += fs::file_size(file, ignored);
        marked += watermark;
        // The comma stands before each entry but the first, and drawn is counted up in the same
        // place. Failed pictures have left the loop body by now, so the list names only files that
        // were saved.
        list += std::format(
            "{}\n    {{\"file\": \"{}\", \"watermark\": {}, \"shot\": \"{}\", \"w\": {}, \"h\": {}, "
            "\"label\": \"{}\",\n     \"key\": \"{}\"}}",
            drawn++ > 0 ? "," : "", name, watermark, previewShotName(wanted.shot), picture->w, picture->h,
            escaped(wanted.label), escaped(wanted.key));
        SDL_Log("--render-previews: [%zu/%zu] %s%s", i + 1, plan.size(), wanted.label.c_str(),
                watermark ? " (watermark)" : "");
    }

    std::string packs;
    for (const auto& [name, fingerprint] : keys_.surroundings.packs)
        packs +=
            std::format("{}\n    \"{}\": {{\"fingerprint\": \"{}\", \"version\": \"{}\"}}",
                        packs.empty() ? "" : ",", escaped(name), fingerprint, escaped(packVersion(name)));
    const std::string index =
        std::format("{{\n  \"format\": 1,\n  \"scene_version\": {},\n  \"engine_version\": \"{}\",\n  "
                    "\"language\": \"{}\",\n"
                    "  \"map_hash\": \"{}\",\n  \"terrain_assets\": {},\n  \"packs\": {{{}\n  }},\n  "
                    "\"pictures\": [{}\n  ]\n}}\n",
                    kPreviewSceneVersion, escaped(appVersion()), escaped(language_),
                    keys_.surroundings.mapHash, keys_.surroundings.terrainAssets, packs, list);
    const std::span text(reinterpret_cast<const std::uint8_t*>(index.data()), index.size());
    // Written after all pictures, and old ones go only once the new list stands. The other way
    // round, a failed write could leave a list that names removed files.
    if (writeFileAtomic(dir + "/index.json", text, error)) {
        removeOldPictures(dir, plan);
    } else {
        SDL_Log("--render-previews: %s", error.c_str());
        ++failures;
    }
    SDL_Log("--render-previews: %d pictures (%d with the watermark), %.1f MB, %d failed -> %s", drawn, marked,
            static_cast<double>(bytes) / 1048576, failures, dir.c_str());
    return failures > 0;
}

} // namespace vyr::platform
