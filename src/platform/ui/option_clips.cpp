/*
 * Plays short looping clips from sprite sheets, each a JPEG with a text sidecar that gives its
 * grid and speed. frame finds or loads the clip by name, keeps it in gClips and returns the
 * texture with the rectangle that belongs to the given time. Loads that fail are kept as well, so
 * that they are not tried in every frame. The state is shared by the whole program and bound to
 * one renderer; another renderer or a call of setDirectory empties it.
 */
#include "platform/ui/option_clips.h"

#include "platform/base/environment.h"
#include "platform/base/safefs.h"
#include "render/drawing.h"
#include "render/shipped_files.h"

#include <SDL3/SDL_log.h>

#define STB_IMAGE_IMPLEMENTATION
#define STB_IMAGE_STATIC
#define STBI_ONLY_JPEG
#define STBI_NO_STDIO
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-function"
#include <stb/stb_image.h>
#pragma GCC diagnostic pop

#include <algorithm>
#include <charconv>
#include <filesystem>
#include <limits>
#include <map>
#include <memory>
#include <sstream>
#include <vector>

namespace vyr::platform {

namespace fs = std::filesystem;

namespace {

constexpr int kMostTextures = 3;

struct Clip {
    render::TexturePtr texture; // null: it could not be loaded, and is not looked for again
    OptionClips::Meta meta;
    std::uint64_t lastUsed = 0;
};

std::map<std::string, Clip, std::less<>> gClips;
SDL_Renderer* gRenderer = nullptr; // the textures belong to it
std::string gDirectory;

// In order of preference: the first folder that has a sidecar wins.
std::vector<fs::path> clipFolders() {
    std::vector<fs::path> folders;
    if (!gDirectory.empty()) folders.emplace_back(gDirectory);
    if (const std::string wanted = environment("VYR_OPTION_CLIPS"); !wanted.empty())
        folders.emplace_back(wanted);
    for (const fs::path& folder : render::shippedFolders()) folders.push_back(folder / "assets/option-clips");
    return folders;
}

Clip load(SDL_Renderer* renderer, const std::string& name) {
    Clip clip;
    // A name with a dot or slash could lead out of the clip folder.
    if (name.find_first_of("./\\") != std::string::npos) return clip;
    safefs::Bytes text, sheet;
    fs::path folder;
    for (const fs::path& candidate : clipFolders()) {
        folder = candidate;
        // Leaves folder at the place of the sidecar, and the sheet is then read from there only.
        if (safefs::readAll(folder / (name + ".txt"), text) && !text.empty()) break;
    }
    if (text.empty()) return clip;
    if (!OptionClips::parseMeta({reinterpret_cast<const char*>(text.data()), text.size()}, clip.meta)) {
        SDL_Log("Option clip %s: bad sidecar", name.c_str());
        return clip;
    }
    int w = 0, h = 0, channels = 0;
    const auto free = [](stbi_uc* pixels) { stbi_image_free(pixels); };
    std::unique_ptr<stbi_uc, decltype(free)> pixels;
    if (safefs::readAll(folder / (name + ".jpg"), sheet) && sheet.size() <= std::numeric_limits<int>::max())
        pixels.reset(
            stbi_load_from_memory(sheet.data(), static_cast<int>(sheet.size()), &w, &h, &channels, 4));
    if (!pixels) {
        SDL_Log("Option clip %s: the sheet cannot be read", name.c_str());
        return clip;
    }
    const auto& meta = clip.meta;
    // Rounds up for a last row that is not full: 10 frames in 4 columns need 3 rows. parseMeta has
    // made sure that cols is at least 1.
    const int rows = (meta.frames + meta.cols - 1) / meta.cols;
    if (w < meta.w * meta.cols || h < meta.h * rows) {
        SDL_Log("Option clip %s: the sheet (%d x %d) is smaller than the sidecar says", name.c_str(), w, h);
        return clip;
    }
    clip.texture.reset(SDL_CreateTexture(renderer, SDL_PIXELFORMAT_ABGR8888, SDL_TEXTUREACCESS_STATIC, w, h));
    if (!render::uploadTexture(clip.texture.get(), pixels.get(), w, h)) clip.texture.reset();
    if (!clip.texture) return clip;
    SDL_SetTextureScaleMode(clip.texture.get(), SDL_SCALEMODE_LINEAR);
    SDL_SetTextureBlendMode(clip.texture.get(), SDL_BLENDMODE_NONE);
    return clip;
}

// Frees the least recently shown clips until at most two textures are left, which leaves room for
// one more. Entries without a texture neither count nor go, so failures stay remembered. As the
// count is at least 3 inside the loop, there is always an oldest one to erase.
void makeRoom() {
    const auto loaded = [](const auto& entry) { return entry.second.texture != nullptr; };
    while (std::ranges::count_if(gClips, loaded) >= kMostTextures) {
        auto oldest = gClips.end();
        for (auto at = gClips.begin(); at != gClips.end(); ++at)
            if (loaded(*at) && (oldest == gClips.end() || at->second.lastUsed < oldest->second.lastUsed))
                oldest = at;
        gClips.erase(oldest);
    }
}

} // namespace

bool OptionClips::parseMeta(std::string_view text, Meta& meta) {
    Meta read;
    const std::pair<std::string_view, int*> keys[]{
        {"frames", &read.frames}, {"cols", &read.cols}, {"w", &read.w}, {"h", &read.h}, {"fps", &read.fps}};
    std::istringstream words{std::string(text)};
    for (std::string word; words >> word;) {
        const std::size_t equals = word.find('=');
        const auto* key = std::ranges::find(keys, std::string_view(word).substr(0, equals),
                                            &std::pair<std::string_view, int*>::first);
        if (equals == std::string::npos || key == std::end(keys)) continue;
        *key->second = 0;
        // What is not a number or does not fit an int leaves the 0 set above, which fails the
        // tests of range below.
        std::from_chars(word.data() + equals + 1, word.data() + word.size(), *key->second);
    }
    const auto within = [](int value, int least, int most) { return value >= least && value <= most; };
    if (!within(read.w, 8, 2048) || !within(read.h, 8, 2048) || read.cols < 1 ||
        !within(read.frames, 1, 400) || !within(read.fps, 1, 60))
        return false;
    // With 3 frames and 5 columns only 3 columns are asked of the sheet.
    read.cols = std::min(read.cols, read.frames);
    meta = read;
    return true;
}

void OptionClips::release() {
    gClips.clear();
    gRenderer = nullptr;
}

void OptionClips::setDirectory(const std::string& folder) {
    gDirectory = folder;
    release();
}

OptionClips::Frame OptionClips::frame(SDL_Renderer* renderer, std::string_view name, std::uint64_t time) {
    if (!renderer || name.empty()) return {};
    if (renderer != gRenderer) release();
    gRenderer = renderer;
    auto found = gClips.find(name);
    if (found == gClips.end()) {
        // Before the load, so that no more than kMostTextures exist at once. This may free a
        // texture that an earlier call returned.
        makeRoom();
        found = gClips.emplace(name, load(renderer, std::string(name))).first;
    }
    Clip& clip = found->second;
    clip.lastUsed = time;
    if (!clip.texture) return {};
    const Meta& meta = clip.meta;
    // time is in nanoseconds and the clip loops: at 15 frames a second, 2 s give 30, and of 24
    // frames that is index 6. In 5 columns this is column 1 of row 1, counted from 0, so x is w
    // and y is h.
    const auto index =
        static_cast<int>(static_cast<std::uint64_t>(meta.fps * (static_cast<double>(time) / 1e9)) %
                         static_cast<std::uint64_t>(meta.frames));
    const auto w = static_cast<float>(meta.w), h = static_cast<float>(meta.h);
    return {clip.texture.get(),
            {static_cast<float>(index % meta.cols) * w, static_cast<float>(index / meta.cols) * h, w, h},
            w / h,
            w};
}

} // namespace vyr::platform
