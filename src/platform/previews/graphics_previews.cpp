/*
 * Finds or draws the example pictures and hands them out as textures. A request goes through
 * picture(): a texture in entries_, then a shipped file, then one kept in the cache folder, and
 * last the queue of one of two desks. work() has to run once a frame, because it alone starts
 * queued drawings and takes the answers of the painters. In the painter's role the same class runs
 * paintAsAsked(), which draws with a PreviewGame and answers one line for each order. setData()
 * comes first: without a data folder every picture is unavailable.
 */
#include "platform/previews/graphics_previews.h"

#include "formats/archives/json.h"
#include "platform/base/environment.h"
#include "platform/base/safefs.h"
#include "render/shipped_files.h"
#include "render/sprites/art_pack.h"

#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <filesystem>
#include <istream>
#include <ostream>
#include <stdexcept>
#include <utility>
#include <vector>

namespace vyr::platform {

namespace fs = std::filesystem;
namespace json = formats::json;

namespace {

// Upper limits for textures held in entries_ and for preview files left in the cache folder;
// beyond them the oldest go first.
constexpr std::size_t kMostTextures = 40, kMostFiles = 200;
constexpr std::uint64_t kIdle = 8000; // ms until the painter goes

// Waits zero seconds, so it only looks whether the result is there and does not hold up the frame.
// The future has to be valid.
template<class Result> bool ready(const std::future<Result>& future) {
    return future.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
}

} // namespace

// Starts afresh for another data folder, language or cache. Emptying entries_ and failed_ also
// gives pictures that failed before another try.
void GraphicsPreviews::setData(const std::string& dataDir, const std::string& languageKey,
                               const std::string& cacheDir, const std::string& textLanguage) {
    // Must come before the keys change: the painters and the game were started for the old data.
    release();
    // Dropping a future from std::async waits until its task has ended, so no old gathering goes
    // on beside a new one.
    gathering_ = {};
    entries_.clear();
    for (Desk& desk : desks_) desk.queue.clear();
    prefetched_.clear();
    failed_ = false;
    keys_ = {};
    keys_.dataDir = dataDir;
    keys_.languageKey = languageKey;
    cacheDir_ = cacheDir;
    language_ = textLanguage.empty() ? "en" : textLanguage;
    readShippedIndex();
    // Called only to start the gathering early; its answer does not matter yet. Only shipped keys
    // need the surroundings, hence the index is read before this.
    if (!dataDir.empty() && !shipped_.empty()) surroundingsKnown(false);
}

// Ends the running jobs together with their painters. work() calls takeAnswer() for a desk that is
// drawing, and that needs a painter. Jobs that still wait stay in the queues, and painters and
// game are made anew when next needed.
void GraphicsPreviews::release() {
    for (Desk& desk : desks_) {
        desk.queue.finish();
        desk.painter.reset();
    }
    game_.reset();
}

// --- What is asked for -------------------------------------------------------------------------------------

GraphicsPreviews::Picture GraphicsPreviews::result(const std::string& key, Entry& entry) {
    // The time of the last request decides which texture trimTextures() drops first.
    entry.shownAt = SDL_GetTicksNS();
    Picture picture{entry.texture.get(), entry.width, entry.height};
    // A texture wins over any failure. Without one the picture is either unavailable, or rendering
    // if a desk's queue holds its key, or neither.
    picture.unavailable = !entry.texture && (entry.failed || failed_);
    picture.rendering = !entry.texture && !picture.unavailable &&
                        std::ranges::any_of(desks_, [&](const Desk& desk) { return desk.queue.holds(key); });
    return picture;
}

GraphicsPreviews::Picture GraphicsPreviews::picture(const Settings& settings, PreviewShot shot,
                                                    bool background) {
    if (keys_.dataDir.empty()) return {.unavailable = true};
    const std::uint64_t now = SDL_GetTicks();
    // Background requests do not count as wanted, so prefetching alone does not keep the painters
    // alive past kIdle.
    if (!background) wantedAt_ = now;
    const std::string key = keys_.local(settings, shot);
    auto known = entries_.find(key);
    if (known == entries_.end()) {
        std::string shippedFile;
        if (!shipped_.empty()) {
            // No entry is made while the shipped key cannot be built, so the next call looks for
            // the shipped file again. A synchronous caller waits here instead.
            if (!surroundingsKnown(synchronous)) return {.rendering = !background};
            const auto file = shipped_.find(keys_.shipped(settings, shot));
            if (file != shipped_.end()) shippedFile = file->second;
        }
        trimTextures();
        known = entries_.try_emplace(key).first;
        known->second.shippedFile = shippedFile;
        std::error_code ignored;
        const fs::path kept = fs::path(cacheDir_) / previewFileName(key);
        // The disk is looked at only when the entry is new, not on each frame, and only if no
        // shipped picture matches.
        if (shippedFile.empty() && !cacheDir_.empty() && fs::exists(kept, ignored)) load(known->second, kept);
    }
    Entry& entry = known->second;
    if (!entry.texture && !entry.shippedFile.empty()) {
        // A shipped picture loads quickly when it is really shown, so a background request neither
        // loads nor draws it. The empty result also tells prefetch() that there is nothing to wait
        // for.
        if (background) return {};
        if (!load(entry, entry.shippedFile))
            SDL_Log("Graphics previews: %s: %s (rendering it instead)", entry.shippedFile.c_str(),
                    SDL_GetError());
        // Cleared after success and failure alike: the file is tried once, and after a failure the
        // code below has the picture drawn.
        entry.shippedFile.clear();
    }
    if (entry.texture || entry.failed || failed_) return result(key, entry);
    if (!synchronous) {
        // Reached on every call until the picture arrives or fails, each time with the current
        // time and whether it is still only a background wish.
        deskFor(settings).queue.ask(key, settings, shot, background, now);
        return result(key, entry);
    }
    try {
        const PreviewPicture drawn = draw(settings, shot, false);
        if (drawn) show(entry, *drawn);
        entry.failed = !drawn;
    } catch (const std::exception& error) {
        fail(key, error.what());
    }
    return result(key, entry);
}

GraphicsPreviews::Picture GraphicsPreviews::preset(Settings::GraphicsPreset preset, const Settings& settings,
                                                   bool background) {
    Settings wanted;
    if (!presetSettings(preset, settings, wanted)) return {.unavailable = true};
    return picture(wanted, PreviewShot::Overview, background);
}

void GraphicsPreviews::prefetch(const Settings& settings) {
    if (synchronous || keys_.dataDir.empty() || failed_) return;
    // Without this, picture() would answer background requests with "not rendering" and ask for
    // nothing, and the settings would be marked as prefetched all the same.
    if (!shipped_.empty() && !surroundingsKnown(false)) return;
    std::string key = keys_.local(settings, PreviewShot::Overview);
    if (key == prefetched_) return;

    using Preset = Settings::GraphicsPreset;
    // Stops at the first preset of the player's own kind of look that is still being drawn; a
    // later call goes on from there. With a 2D look, Original holds back Enhanced and both 3D
    // presets. With the 3D look the first two are asked for but do not hold up the rest. The
    // comparison relies on the 3D presets standing last in the enum.
    for (const Preset preset : {Preset::Original, Preset::Enhanced, Preset::ThreeD, Preset::ThreeDClassic})
        if (this->preset(preset, settings, true).rendering &&
            (preset >= Preset::ThreeD) == (settings.graphics == Settings::k3dLook))
            return; // these come first
    prefetched_ = std::move(key);

    using enum PictureOption;
    std::vector<PictureOption> options{Terrain, Art, Effects, TimeOfDay, Lighting, Shroud, HealthBars};
    if (settings.graphics == Settings::kOriginalLook) options = {GraphicsMode};
    if (settings.graphics == Settings::k3dLook)
        options = {Terrain3d, Effects, TimeOfDay, Lighting, SunShadows, Models3d, HealthBars};
    for (const PictureOption option : options) {
        const PreviewShot shot = previewShotFor(option);
        const Comparison both = previewComparison(settings, option, 1);
        picture(both.now, shot, true);
        picture(both.stepped, shot, true);
    }
}

// --- Drawing -----------------------------------------------------------------------------------------------

GraphicsPreviews::Desk& GraphicsPreviews::deskFor(const Settings& settings) {
    // The comparison serves as index: 0 for the other looks, 1 for 3D. begin() tells the painter
    // the same by the desk's place in the array.
    return desks_[settings.graphics == Settings::k3dLook];
}

void GraphicsPreviews::work() {
    if (synchronous) return;
    // packs_ starts at -1, so the first call normally ends up here too, which does no harm before
    // anything is drawn.
    if (const std::int32_t packs = render::ArtPack::generation(); packs != packs_) {
        packs_ = packs;
        release(); // who draws has read the art packs as they were
    }
    const std::uint64_t now = SDL_GetTicks();
    bool busy = false;
    for (Desk& desk : desks_) {
        if (desk.queue.drawing()) takeAnswer(desk);
        // busy holds what the desks before this one are doing, so the second desk learns whether
        // the first is drawing, but not the other way round.
        if (const PreviewQueue::Job* job = desk.queue.next(now, busy)) begin(desk, *job);
        busy |= desk.queue.drawing();
    }
    if (!busy && now - wantedAt_ > kIdle) release();
}

void GraphicsPreviews::begin(Desk& desk, const PreviewQueue::Job& job) {
    std::error_code ignored;
    std::string error;
    // Without a cache folder the picture still has to pass through a file, so it goes to the
    // temporary folder and takeAnswer() removes it after loading.
    const fs::path folder = cacheDir_.empty() ? fs::temp_directory_path(ignored) : fs::path(cacheDir_);
    desk.file = (folder / previewFileName(job.key)).string();
    try {
        if (!safefs::ensureDir(folder.string(), &error)) throw std::runtime_error(error);
        if (!desk.painter || desk.painter->ended)
            desk.painter = std::make_unique<PreviewPainter>(painterArguments, &desk != desks_.data());
        desk.painter->paint(job.settings, job.shot, desk.file);
    } catch (const std::exception& failure) {
        SDL_Log("Graphics previews: %s", failure.what());
        // A painter that cannot be started is taken as final for all pictures: nothing more is
        // queued until setData() resets the flag.
        failed_ = true;
        for (Desk& each : desks_) each.queue.clear();
    }
}

void GraphicsPreviews::takeAnswer(Desk& desk) {
    // No value means that the painter is still at work. An empty answer is success, and any other
    // text is the reason for the failure.
    const std::optional<std::string> answer = desk.painter->answer();
    if (!answer) return;
    const std::string key = desk.queue.finish();
    if (desk.painter->ended) desk.painter.reset(); // the next picture starts another
    Entry& entry = entries_[key];
    if (!answer->empty()) return fail(key, answer->c_str());
    if (!load(entry, desk.file)) return fail(key, SDL_GetError());
    if (cacheDir_.empty()) {
        std::error_code ignored;
        fs::remove(desk.file, ignored);
    } else {
        trimDisk();
    }
    trimTextures();
}

PreviewPicture GraphicsPreviews::draw(const Settings& settings, PreviewShot shot, bool watermark,
                                      const std::function<bool()>& givenUp) {
    // The game is kept between pictures, so the scene is loaded once; begin() then sets it to each
    // picture's settings and shot.
    if (!game_)
        game_ = std::make_unique<PreviewGame>(renderer_, text_, loadPreviewScene(keys_.dataDir), settings);
    game_->begin(settings, shot);
    while (!game_->step()) {
        // Asked between steps, so an order that is no longer wanted ends after the current step
        // and not after the whole picture.
        if (givenUp && givenUp()) return nullptr;
        if (!presentsSteps_) continue;
        // A null target is the window in SDL, and presenting must not happen while a texture is
        // the target.
        const render::RenderTargetGuard window(renderer_, nullptr);
        SDL_RenderPresent(renderer_);
    }
    return game_->picture(watermark);
}

int GraphicsPreviews::paintAsAsked(std::istream& asked, std::ostream& answers) {
    presentsSteps_ = true;
    PaintOrders orders(asked);
    while (const auto order = orders.next()) {
        Settings wanted;
        for (const std::string& line : order->settings) {
            // Splits at the first equals sign only, so a value may hold more of them: "a=b=c" sets
            // a to "b=c".
            const std::size_t equals = line.find('=');
            wanted.set(line.substr(0, equals), line.substr(equals + 1));
        }
        const auto givenUp = [&] { return orders.givenUp(*order); };
        std::string error;
        try {
            const PreviewPicture drawn = givenUp() ? nullptr : draw(wanted, order->shot, false, givenUp);
            if (!drawn)
                error = "given up";
            else if (wanted.graphics == Settings::k3dLook && !game_->complete())
                error = "the 3D look cannot be shown here";
            else
                savePreview(*drawn, order->file, error);
        } catch (const std::exception& failure) {
            error = failure.what();
            // An exception may leave the game half way through a picture, so the next order gets a
            // new one.
            game_.reset();
        }
        // An answer is exactly one line, so line breaks in an error would be read as further
        // answers. The flush by endl lets the asking side see it at once.
        std::ranges::replace(error, '\n', ' ');
        answers << error << std::endl;
    }
    return 0;
}

void GraphicsPreviews::fail(const std::string& key, const char* why) {
    SDL_Log("Graphics previews: %s", why);
    entries_[key].failed = true;
}

// --- Pictures in memory and on disk ------------------------------------------------------------------------

bool GraphicsPreviews::load(Entry& entry, const std::string& file) {
    // Null if the file is missing or no PNG. The entry then stays as it was, and callers report
    // SDL_GetError().
    const PreviewPicture picture(SDL_LoadPNG(file.c_str()));
    if (picture) show(entry, *picture);
    return entry.texture != nullptr;
}

void GraphicsPreviews::show(Entry& entry, SDL_Surface& picture) {
    entry.texture.reset(SDL_CreateTextureFromSurface(renderer_, &picture));
    entry.width = picture.w;
    entry.height = picture.h;
    // Counts as just shown, so the trimming that follows in takeAnswer() does not pick the new
    // picture as the oldest.
    entry.shownAt = SDL_GetTicksNS();
    if (entry.texture) SDL_SetTextureScaleMode(entry.texture.get(), SDL_SCALEMODE_LINEAR);
}

void GraphicsPreviews::trimTextures() {
    const auto shown = [](const auto& entry) { return entry.second.texture != nullptr; };
    while (std::ranges::count_if(entries_, shown) > static_cast<std::ptrdiff_t>(kMostTextures)) {
        auto oldest = entries_.end();
        for (auto at = entries_.begin(); at != entries_.end(); ++at)
            if (shown(*at) && (oldest == entries_.end() || at->second.shownAt < oldest->second.shownAt))
                oldest = at;
        // The whole entry goes, so a later request looks for the shipped or kept file again.
        // Entries without a texture are neither counted nor removed.
        entries_.erase(oldest);
    }
}

void GraphicsPreviews::trimDisk() {
    std::vector<std::pair<fs::file_time_type, fs::path>> files;
    std::error_code failed;
    for (auto at = fs::directory_iterator(cacheDir_, failed); !failed && at != fs::directory_iterator();
         at.increment(failed)) {
        std::error_code ignored;
        if (isPreviewFileName(at->path().filename().string()))
            files.emplace_back(at->last_write_time(ignored), at->path());
    }
    if (files.size() <= kMostFiles) return;
    // Pairs sort by time first, so the oldest files stand in front: of 203 files the first 3 are
    // removed.
    std::ranges::sort(files);
    for (std::size_t i = 0; i < files.size() - kMostFiles; ++i) fs::remove(files[i].second, failed);
}

// --- The shipped set ---------------------------------------------------------------------------------------

// What shipped keys are made of; known for the art packs that are installed now.
bool GraphicsPreviews::surroundingsKnown(bool wait) {
    const std::int32_t generation = render::ArtPack::generation();
    // Runs again if the art packs changed during the gathering: a result for generation 3 does not
    // match 4, so it is replaced and a new gathering starts. The loop ends only if the result
    // carries the generation it was asked for.
    while (keys_.surroundings.generation != generation) {
        if (!gathering_.valid())
            gathering_ =
                std::async(std::launch::async, PreviewSurroundings::gather, keys_.dataDir, generation);
        if (!wait && !ready(gathering_)) return false;
        // get() leaves the future invalid, which is what lets the next round start another
        // gathering.
        keys_.surroundings = gathering_.get();
    }
    return true;
}

// "-" in the variable: none.
static std::string shippedFolder() {
    if (const std::string wanted = environment("VYR_SHIPPED_PREVIEWS"); !wanted.empty())
        return wanted == "-" ? "" : wanted;
    return render::shippedPath("assets/previews/index.json").parent_path();
}

void GraphicsPreviews::readShippedIndex() {
    // Emptied first, so each early return below means that there is no shipped set and pictures
    // are drawn locally.
    shipped_.clear();
    const std::string folder = shippedFolder();
    if (folder.empty()) return;
    safefs::Bytes bytes;
    json::Value index;
    std::string error;
    if (!safefs::readAll(folder + "/index.json", bytes, &error) ||
        !json::parse({reinterpret_cast<const char*>(bytes.data()), bytes.size()}, index, error)) {
        SDL_Log("Graphics previews: %s/index.json: %s", folder.c_str(), error.c_str());
        return;
    }
    // A missing field or one that is no number gives -1, which fails the format check below.
    const auto number = [&](const char* name) {
        const json::Value* value = json::field(index, name);
        return value && value->kind == json::Value::Kind::Number ? value->number : -1;
    };
    if (number("format") != 1 || number("scene_version") != kPreviewSceneVersion) {
        SDL_Log("Graphics previews: the shipped set is for another engine (scene version %.0f, this one %d): "
                "rendering locally",
                number("scene_version"), kPreviewSceneVersion);
        return;
    }
    if (const json::Value* pictures = json::field(index, "pictures"))
        for (const json::Value& picture : pictures->items) {
            const std::string key = json::str(picture, "key"), file = json::str(picture, "file");
            // Only bare file names are taken, since they are joined to the index's own folder.
            // Incomplete items are skipped, and of two with the same key the later one counts.
            if (!key.empty() && !file.empty() && !file.contains('/')) shipped_[key] = folder + "/" + file;
        }
    SDL_Log("Graphics previews: %zu shipped pictures (engine %s, %s)", shipped_.size(),
            json::str(index, "engine_version").c_str(), folder.c_str());
}

} // namespace vyr::platform
