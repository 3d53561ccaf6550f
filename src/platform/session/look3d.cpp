// The 3D look of a running game: what draws it, its camera, and where its points lie. The camera of the flat
// looks stays the measure of the view: its middle is what the 3D camera looks at, its zoom how near it is.
#include "platform/base/environment.h"
#include "platform/session/net_play.h"
#include "platform/session/session.h"
#include "render/frame_probe.h"
#include "render3d/core/gpu.h"
#include "render3d/core/renderer3d.h"
#include "render3d/models/memory.h"
#include "render3d/models/renderer/model_renderer.h"

#include <SDL3/SDL_keyboard.h>
#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdlib>
#include <format>
#include <limits>
#include <numbers>

namespace vyr::platform {

using render3d::Camera3D;
using render3d::CameraPose;
using render3d::Renderer3D;

namespace {

// About 35 degrees. It is both the resting tilt that resetCamera3d puts back and the zero point of
// tiltZoomDelta, so the stored tilt and the share that comes from the zoom add up without counting
// the base twice.
constexpr float kBaseTilt = 0.61f; // radians

} // namespace

// sync3d keeps a renderer only while the 3D look is chosen and works. A peek at the classic look
// turns this false without dropping the renderer, so coming back costs nothing; code that needs
// the renderer itself must test the pointer.
bool Session::in3d() const {
    return look3d_.renderer && !classicPeek();
}

// --- What draws it -----------------------------------------------------------------------------------------

void Session::sync3d() {
    // Brings renderer and models in line with the settings. Leaving the look frees the renderer
    // but keeps the models that were read and the gaveUp mark, so after a failure a return to the
    // 3D look does not try the GPU again.
    Look3D& state = look3d_;
    if (look_ != Settings::k3dLook) {
        state.renderer.reset();
        return;
    }
    if (state.gaveUp) return;
    // The quality belongs to the renderer from its creation on, so a change cannot be applied to a
    // living one: it is dropped here, and the branch for a missing renderer below builds the new
    // one within the same call.
    const Renderer3D::Quality quality{settings_.msaa, settings_.aniso, hdrIfOn() != nullptr};
    if (state.renderer && state.renderer->quality != quality) {
        SDL_Log("Graphics: 3D quality changed - rebuilding the 3D renderer");
        state.renderer.reset();
    }
    if (state.renderer) {
        // The count of failures only matters against the value noted right after creation:
        // failures from before, or from the building itself, do not stop a renderer that came up.
        // The text is fetched before the reset, as the log and the notice both need it.
        if (render3d::gpuFailures() > state.failuresBefore) {
            const std::string reason = render3d::gpuFailureText();
            SDL_LogError(SDL_LOG_CATEGORY_APPLICATION,
                         "Graphics: 3D stopped (%s) - showing the Enhanced battlefield instead",
                         reason.c_str());
            state.renderer.reset();
            state.gaveUp = true;
            // The zoom is stored multiplied by the density, while its limits are meant without it.
            // With a density of 2 and a zoom of 3, withinZoom is asked about 1.5 and its answer is
            // doubled again.
            camera.zoom = withinZoom(camera.zoom / density) * density;
            notice = render::trf(
                "Graphics: 3D stopped working on this GPU (%s). This game continues with the Enhanced "
                "battlefield; Options > Graphics can switch to Enhanced for good.",
                reason.c_str());
            return;
        }
    } else {
        state.renderer = Renderer3D::create(renderer_, *sprites_, data->templates, quality);
        state.failuresBefore = render3d::gpuFailures();
        // The next frame takes this mark and sets the camera at once instead of easing it from a
        // pose the new renderer never had.
        state.jump = true;
        if (!state.renderer) {
            state.gaveUp = true;
            camera.zoom = withinZoom(camera.zoom / density) * density;
            SDL_Log("Graphics: 3D is not available here - showing the Enhanced battlefield instead");
            notice = render::tr("Graphics: 3D is not available on this GPU (see corvane.log). Showing the "
                                "Enhanced battlefield "
                                "instead.");
            return;
        }
    }
    state.renderer->setAtlas(*atlas_);
    if (world) syncModels();
}

// The models of a new game are read at once, while its loading picture is shown. All later ones are read
// beside the game, and the former are shown meanwhile: neither a menu nor an example picture stops for them.
void Session::syncModels() {
    // Compares the wanted models with those shown and those being read. A disc blanks the pack and
    // the reimagined flag in the choice, and a pack blanks the disc image, so changing a setting
    // that the present source does not use starts no new reading.
    Look3D& state = look3d_;
    const bool fromDisc = settings_.models3d == 1;
    const ModelChoice wanted{settings_.models3d, fromDisc ? "" : settings_.modelPack,
                             fromDisc ? settings_.ps1Image : "", !fromDisc && settings_.reimagined};
    // Waiting for zero seconds only asks whether the reading is done and never holds up the frame.
    // Taking the result also empties the future, which lets the next reading start further down.
    if (state.reading.valid() &&
        state.reading.wait_for(std::chrono::seconds(0)) == std::future_status::ready) {
        auto models = state.reading.get();
        // The choice may have changed during the reading. If pack A was being read when the player
        // turned to B, A is thrown away here and the reading of B starts in this same call.
        if (state.readingFor == wanted) takeModels(std::move(models), wanted);
    }
    // Only one reading runs at a time. Assigning over a future from std::async would wait for its
    // old task to end, so the test for a valid one also keeps the game from standing still.
    if ((!state.models || state.chosen != wanted) && !state.reading.valid()) {
        if (state.models || config_.previewFlag) {
            state.readingFor = wanted;
            state.reading = std::async(std::launch::async, modelReader(wanted));
        } else {
            takeModels(modelReader(wanted)(), wanted);
        }
    }

    // The original sprites serve a disc's models as well as the setting for flat infantry. Their
    // cache is made at the first need and kept, so switching back and forth does not build it
    // again.
    const bool oldPictures = fromDisc || settings_.infantry3d == 1;
    if (oldPictures && !state.oldSprites) {
        state.oldSprites =
            std::make_unique<render::SpriteCache>(renderer_, data->sprites, data->houseColours);
        state.oldSprites->setHq(true);
    }
    // These pointers are set on each pass, not only when something was read, because the renderer
    // may be a new one that knows neither the sprites nor the models.
    state.renderer->scene.originalSprites = oldPictures ? state.oldSprites.get() : nullptr;
    state.renderer->view.hook = state.models.get();
    if (!state.models) return;
    // What follows is not part of ModelChoice: it changes models already in memory, so these
    // settings act at once and without a new reading.
    render3d::ModelLibrary& library = state.models->library();
    library.infantryAsSprites = oldPictures;
    library.infantryHeightScale = infantryScaleDrawn();
    state.models->arrival = static_cast<render3d::ModelRenderer::Arrival>(settings_.buildingPlacement);
    state.models->flyerMotion =
        !fromDisc && settings_.reimagined && settings_.effects == 1 && settings_.vehicleAnimation == 1;
}

// True only for a reading beside the game. One done at once within syncModels never leaves a valid
// future behind.
bool Session::readsModels() const {
    return look_ == Settings::k3dLook && look3d_.renderer && look3d_.reading.valid();
}

// What reads them may run on any thread while the game's data lives.
std::function<std::unique_ptr<render3d::ModelRenderer>()>
Session::modelReader(const ModelChoice& choice) const {
    using render3d::ModelLibrary;
    // A named pack that is not installed falls back to the one found for an empty name; if that is
    // missing too, the path stays empty and the reading still goes ahead. The reimagined folder is
    // dropped when it is the chosen pack itself, so that the pack is not laid over itself.
    const bool fromDisc = choice.source == 1;
    std::string pack, over;
    if (!fromDisc) {
        pack = ModelLibrary::packPath(choice.pack, artChoice_);
        if (pack.empty() && !choice.pack.empty()) {
            SDL_Log("3D models: pack %s is not installed", choice.pack.c_str());
            pack = ModelLibrary::packPath("", artChoice_);
        }
        if (pack.empty()) SDL_Log("3D models: no model pack found (artpacks/<name>/models)");
        if (choice.reimagined && !pack.empty()) over = ModelLibrary::packPath("models-reimagined");
        if (over == pack) over.clear();
    }
    // The caller's choice is a local that is gone while the thread still reads, so its image is
    // copied. Texture abilities and the wanted types are worked out here, on the calling thread,
    // since they need the renderer and the living world. Only rules, art and colours are held by
    // reference and must outlive the reading.
    return [&rules = data->templates, &art = data->modArt, &colours = data->houseColours, fromDisc,
            image = choice.image, pack, over,
            caps = render3d::modelTextureCaps(render3d::gpuDeviceOf(renderer_)),
            types = render3d::wantedFor(data->templates, *world)] {
        const std::uint64_t start = SDL_GetTicks();
        auto library = std::make_unique<ModelLibrary>(rules);
        library->campaignUnits = {art.unitBaseName, art.unitBaseArt};
        library->campaignBuildings = {art.buildingBaseName, art.buildingBaseArt};
        library->reimaginedRoot = over;
        library->textureCaps.blockCompression = caps;
        library->wanted = types;
        library->lazy = true; // what appears later is read later
        library->load(fromDisc ? ModelLibrary::Source::Ps1Disc : ModelLibrary::Source::GltfPack, image, pack);
        SDL_Log("3D models: %d unit + %d building models read in %llu ms", library->unitModels(),
                library->buildingModels(), static_cast<unsigned long long>(SDL_GetTicks() - start));
        render::mem::checkpoint("3D models read");
        auto models = std::make_unique<render3d::ModelRenderer>(std::move(library), colours);
        models->plan();
        return models;
    };
}

void Session::takeModels(std::unique_ptr<render3d::ModelRenderer> models, const ModelChoice& choice) {
    Look3D& state = look3d_;
    // The view holds a bare pointer to the former models, which the next line destroys. It is
    // cleared first, and syncModels sets it to the new ones before it returns.
    state.renderer->view.hook = nullptr;
    state.models = std::move(models);
    state.chosen = choice;
    state.jump = true;
    logModelCoverage();
}

void Session::logModelCoverage() const {
    const render3d::ModelLibrary& library = look3d_.models->library();
    const formats::Templates& templates = data->templates;
    const bool each = environment("VYR_3D_COVERAGE").starts_with('1'),
               fromDisc = library.source == render3d::ModelLibrary::Source::Ps1Disc;
    int missing = 0, unseen = 0, campaigns = 0;
    // Finds what stands in for a missing model, in falling order: the original sprite with a disc,
    // then a frame of the art pack, then a sprite of the campaign, and else nothing. Each call
    // adds to missing; only the last case adds to unseen. Single lines are logged only if the
    // environment asks for them.
    const auto without = [&](bool building, int type, std::string_view name, int frame) {
        const char* shown = "no redesigned frame either (not drawn)";
        if (fromDisc)
            shown = "billboard of the original sprite";
        else if (artPack_ && frame >= 0 && artPack_->hasFrame(frame))
            shown = "billboard of the redesigned frame";
        else if (data->modArt.active && data->modArt.ownsPicture(frame, building, type)) {
            shown = "billboard of the campaign's own sprite";
            ++campaigns;
        } else {
            ++unseen;
        }
        ++missing;
        if (each)
            SDL_Log("3D coverage: %s %d %.*s: no model, %s", building ? "building" : "unit", type,
                    static_cast<int>(name.size()), name.data(), shown);
    };
    const auto frameOf = [](const std::vector<std::int32_t>& frames, int art, int next) {
        // Gives -1 for art that is absent or beyond the table, which the test for a redesigned
        // frame refuses. Buildings look one frame further than units: a table entry of 40 means
        // frame 41 for a building and 40 for a unit.
        return art >= 0 && art < std::ssize(frames) ? frames[static_cast<std::size_t>(art)] + next : -1;
    };
    // Worms, and concrete in the loop after this one, are left out on purpose, so the totals count
    // only types for which a model could be expected.
    for (int type = 0; type < templates.unitCount(); ++type)
        if (!library.hasUnitModel(type) && templates.unit(type).kind != game::kind::Worm)
            without(false, type, templates.unitName(type),
                    frameOf(templates.unitArtFrames, templates.unit(type).bodyArt, 0));
    for (int type = 0; type < templates.buildingCount(); ++type)
        if (!library.hasBuildingModel(type) &&
            templates.building(type).buildingClass != game::buildingclass::Concrete)
            without(true, type, templates.buildingName(type),
                    frameOf(templates.buildingArtFrames, templates.building(type).imageArt, 1));
    if (fromDisc)
        SDL_Log(
            "3D coverage: %d unit / building types without a PS1 model: billboards of the original sprites",
            missing);
    else
        SDL_Log(
            "3D coverage: %d unit / building types without a model, %d of them without a redesigned frame "
            "(art: %s)",
            missing, unseen, artPack_ ? artPack_->id.c_str() : "none");
    if (campaigns > 0)
        SDL_Log("3D coverage: %d types drawn with the campaign's own sprites (render/mod_art)", campaigns);
}

// --- Its camera --------------------------------------------------------------------------------------------

// How much the nearness of the view adds to its tilt.
float Session::tiltZoomDelta() const {
    // Zero once the player has tilted by hand, or while the flat picture is shown. The floor under
    // the density keeps the division finite. If the zoom asks for a tilt of 0.75, this gives 0.14
    // on top of the base of 0.61.
    if (!settings_.tiltWithZoom || look3d_.manualTilt || !in3d()) return 0;
    return Camera3D::tiltForZoom(camera.zoom / std::max(density, 0.01f)) - kBaseTilt;
}

void Session::setTilt(float tilt) {
    const float delta = tiltZoomDelta();
    // Limits the sum of stored tilt and zoom share rather than the stored value alone: with a
    // share of 0.14 the stored tilt may run from -0.14 to kMaxTilt - 0.14. The lower limit is
    // applied last and so wins if the two should ever cross.
    look3d_.tilt = std::max(std::min(tilt, Camera3D::kMaxTilt - delta), -delta);
}

void Session::resetCamera3d() {
    constexpr float kTurn = 2 * std::numbers::pi_v<float>;
    // Goes to the nearest full turn instead of to zero, because the drawn camera eases after this
    // value and would unwind all turns made so far. From a yaw of 7 it goes back to 6.28, a short
    // way, and not through a whole circle.
    look3d_.yaw = std::round(look3d_.yaw / kTurn) * kTurn;
    look3d_.tilt = kBaseTilt;
}

void Session::turnCamera3d(double seconds) {
    int count = 0;
    const bool* keys = SDL_GetKeyboardState(&count);
    // Gives 1 or 0, so that two opposite keys cancel each other in the differences below. Keys
    // count for nothing while the cheats are open or a chat line is typed, or the view would turn
    // with the letters.
    const auto held = [&](KeyAction action) {
        return config_.interactive && !cheatsOpen_ && !(netPlay_ && netPlay_->typing()) &&
                       actionHeld(action, {keys, static_cast<std::size_t>(count)}, keyContext())
                   ? 1.0f
                   : 0.0f;
    };
    // Speeds in radians per second. Without smoothing they are multiplied by the frame's time; the
    // smoothers get the time themselves, and what they return is added as it is.
    const float yaw = 1.6f * (held(KeyAction::TurnCameraRight) - held(KeyAction::TurnCameraLeft)),
                tilt = 0.8f * (held(KeyAction::TiltCameraDown) - held(KeyAction::TiltCameraUp));
    const auto time = static_cast<float>(seconds);
    look3d_.yaw += settings_.smoothCamera ? smoother.yawRate.step(yaw, time, 0.06f) : yaw * time;
    setTilt(look3d_.tilt +
            (settings_.smoothCamera ? smoother.tiltRate.step(tilt, time, 0.06f) : tilt * time));
    look3d_.renderer->view.constrainPose(look3d_.yaw, look3d_.tilt);
}

// The richest look has a ground of its own: only there is land around the map, and only there a calmer grade.
bool Session::richGround() const {
    return in3d() && settings_.reimagined && settings_.terrain3d == 2;
}

CameraPose Session::pose3d() const {
    // Joins the flat camera's middle and zoom with the 3D angles. The tilt is limited again here
    // because the zoom may have changed its share since setTilt last ran.
    const SDL_FPoint focus = viewCentre();
    return {focus.x, focus.y, camera.zoom, look3d_.yaw,
            std::clamp(look3d_.tilt + tiltZoomDelta(), Camera3D::kMinTilt, Camera3D::kMaxTilt)};
}

// The view that is asked for; what is drawn eases towards it.
Camera3D Session::wantedCamera3d() const {
    // Works on a copy, so asking for the goal does not disturb the easing of the drawn camera. The
    // offsets are cleared to keep them out of bounds and zoom, which have to rest on the pose
    // alone.
    Camera3D wanted = look3d_.renderer->view.camera;
    wanted.offsetX = wanted.offsetY = 0;
    wanted.update(pose3d(), wanted.focusHeight, 0, true);
    return wanted;
}

// Where the whole map lies on the screen. False where it does not fit into the window with a storm around it.
bool Session::mapInStorm3d(SDL_FRect& place) const {
    static const bool stormOff = switchValue("VYR_SANDSTORM_OFF") != nullptr;
    // The terrain heights and the camera used below belong to the view, so the answer is no until
    // the renderer has drawn once.
    if (settings_.shroudLook != 1 || stormOff || !look3d_.renderer->drawn()) return false;
    const Camera3D wanted = wantedCamera3d();
    SDL_FPoint low{1e9f, 1e9f}, high{-1e9f, -1e9f};
    // The two bits of the counter choose the corner: 0 is the origin, 1 the far end in x, 2 the
    // far end in y, 3 both. A cell is 32 units, so a map of 64 cells ends at 2048. A single corner
    // without a place on the screen settles the matter.
    for (int corner = 0; corner < 4; ++corner) {
        const float mapX = corner % 2 ? 32 * static_cast<float>(world->width) : 0,
                    mapY = corner / 2 ? 32 * static_cast<float>(world->height) : 0;
        float x = 0, y = 0;
        if (!wanted.project({mapX, look3d_.renderer->view.terrain.height(mapX, mapY), mapY}, x, y))
            return false;
        low = {std::min(low.x, x), std::min(low.y, y)};
        high = {std::max(high.x, x), std::max(high.y, y)};
    }
    place = {low.x, low.y, high.x - low.x, high.y - low.y};
    // Only the size is compared, not the position: a map that would fit but now hangs over an edge
    // still counts, and keepMapInWindow3d pushes it back. The panels are not part of the room.
    return place.w <= static_cast<float>(fieldWidth) && place.h <= static_cast<float>(fieldHeight);
}

// Where the middle of the view may lie.
SDL_FRect Session::centreRange3d() const {
    static const std::string margin = environment("VYR_CAM_MARGIN");
    // A map that fits into the window may lie anywhere in it.
    if (SDL_FRect place{}; mapInStorm3d(place)) return {-1e7f, -1e7f, 2e7f, 2e7f};
    // A margin from the environment is given in cells and goes before all else, even when it is
    // zero. Otherwise the rich ground with its surroundings allows 160 units, which is five cells,
    // beyond the map.
    const float beyond = !margin.empty() ? std::strtof(margin.c_str(), nullptr) * 32
                         : richGround() && settings_.mapSurroundings ? 160.0f
                                                                     : 0.0f;
    const float c = std::cos(look3d_.yaw), s = std::sin(look3d_.yaw);
    // The lower edge of the picture shows less of the map, and the corners must come into view there, too.
    const float lower = 1 / (1 + std::tan(pose3d().tilt) * std::tan(Camera3D::kHalfView)),
                less = (1 - lower) * static_cast<float>(viewWidth) / (2 * camera.zoom);
    const float hw = static_cast<float>(fieldWidth) / (2 * camera.zoom) - std::max(less - beyond, 0.0f),
                hh = static_cast<float>(fieldHeight) / (2 * camera.zoom);
    // Half a view is kept from each end. A map of 64 cells with a half view of 400 and no margin
    // gives 400 to 1648. One of 20 cells, 640 units, is smaller than the view: the range shrinks
    // to the single point 320, its middle.
    const auto range = [&](int cells, float half, float& from, float& length) {
        const float extent = 32 * static_cast<float>(cells);
        const bool room = 2 * beyond + extent > 2 * half;
        from = room ? half - beyond : extent / 2;
        length = room ? extent + 2 * beyond - 2 * half : 0;
    };
    SDL_FRect result{};
    // A turned view swaps width and height on the map: at a quarter turn the screen's width runs
    // along the map's y. The squares of cosine and sine add up to 1 and so blend the two halves
    // smoothly between.
    range(world->width, hw * c * c + hh * s * s, result.x, result.w);
    range(world->height, hh * c * c + hw * s * s, result.y, result.h);
    return result;
}

SDL_FPoint Session::viewCentre() const {
    // The flat camera stores its upper left corner, so the middle depends on the zoom. The full
    // width counts, panels included, but only the height of the field. setViewCentre is the exact
    // inverse and must use the same sizes.
    return {camera.x + static_cast<float>(viewWidth) / (2 * camera.zoom),
            camera.y + static_cast<float>(fieldHeight) / (2 * camera.zoom)};
}

void Session::setViewCentre(float worldX, float worldY) {
    camera.x = worldX - static_cast<float>(viewWidth) / (2 * camera.zoom);
    camera.y = worldY - static_cast<float>(fieldHeight) / (2 * camera.zoom);
}

// The middle of what the panels leave free: nothing of the map may stay under them for good.
SDL_FPoint Session::fieldCentre3d() const {
    // Half the width of the panels in map units: a view of 1280 with a field of 1080 at zoom 2
    // gives 50. The shift goes to the left of the screen, hence the turn by the yaw.
    const float hidden = static_cast<float>(viewWidth - fieldWidth) / (2 * camera.zoom);
    const SDL_FPoint centre = viewCentre();
    return {centre.x - hidden * std::cos(look3d_.yaw), centre.y - hidden * std::sin(look3d_.yaw)};
}

// The picture may run on under the panels; the place comes to lie in the middle of what they leave free.
void Session::centreView3d(float worldX, float worldY) {
    const Camera3D& drawn = look3d_.renderer->view.camera;
    // Because of the tilt, the ground in the middle of the field is not the focus. If it lies at
    // 130 while the focus is at 100, a wanted place at 500 needs the view's centre at 470. Before
    // a first valid camera the place simply becomes the centre.
    if (drawn.valid) {
        SDL_FPoint middle{};
        drawn.groundPoint(static_cast<float>(fieldWidth) / 2, static_cast<float>(fieldHeight) / 2, middle.x,
                          middle.y);
        worldX -= middle.x - drawn.focusX - drawn.offsetX;
        worldY -= middle.y - drawn.focusY - drawn.offsetY;
    }
    setViewCentre(worldX, worldY);
}

void Session::keepCamera3dInBounds() {
    // The limits are for the middle of the field, yet the correction can go straight to the
    // camera's corner: at a fixed zoom and yaw both move by the same amount. For a map within the
    // storm the range is so wide that nothing is cut, and the window check takes over.
    const SDL_FRect range = centreRange3d();
    const SDL_FPoint centre = fieldCentre3d();
    camera.x += std::clamp(centre.x, range.x, range.x + range.w) - centre.x;
    camera.y += std::clamp(centre.y, range.y, range.y + range.h) - centre.y;
    if (SDL_FRect place{}; mapInStorm3d(place)) return keepMapInWindow3d(place);

    // The pointer tells where the view goes no further. Directions are those of the screen.
    const float c = std::cos(look3d_.yaw), s = std::sin(look3d_.yaw);
    // The screen direction is turned into map directions first, and the way counts as closed only
    // if neither map axis can go on; when sliding along one edge is possible, it stays open. The
    // centre is the one from before the limiting, so a push beyond the edge counts as being there.
    const auto stuck = [&](float dx, float dy) {
        const auto goesOn = [](float way, float at, float from, float length) {
            constexpr float kNone = 0.01f, kNear = 0.5f;
            return way > kNone ? at < from + length - kNear : way < -kNone && at > from + kNear;
        };
        return !goesOn(dx * c - dy * s, centre.x, range.x, range.w) &&
               !goesOn(dx * s + dy * c, centre.y, range.y, range.h);
    };
    scrolling_.atEdgeX = stuck(static_cast<float>(scrolling_.dx), 0);
    scrolling_.atEdgeY = stuck(0, static_cast<float>(scrolling_.dy));
}

// A small map may wander through the storm, but not out of sight.
void Session::keepMapInWindow3d(const SDL_FRect& place) {
    const auto w = static_cast<float>(fieldWidth), h = static_cast<float>(fieldHeight);
    // How far the map must shift on the screen to lie inside: in a room of 800, a length of 300 at
    // 600 gives -100, and one at -40 gives 40. Since the caller made sure that the map fits, it
    // cannot hang over both sides.
    const auto back = [](float from, float length, float room) {
        return from < 0 ? -from : std::min(room - from - length, 0.0f);
    };
    const float right = back(place.x, place.w, w), down = back(place.y, place.h, h);
    if (right != 0 || down != 0) {
        const Camera3D wanted = wantedCamera3d();
        SDL_FPoint from{}, to{};
        // To shift the picture right, the camera must look at what now lies left of the middle,
        // hence the minus signs. The difference of two ground points turns pixels into map units
        // for any yaw and tilt.
        wanted.groundPoint(w / 2, h / 2, from.x, from.y);
        wanted.groundPoint(w / 2 - right, h / 2 - down, to.x, to.y);
        camera.x += to.x - from.x;
        camera.y += to.y - from.y;
    }
    constexpr float kNear = 0.5f;
    const auto touches = [](int direction, float from, float length, float room) {
        // Scrolling right moves the map left, so the end is reached when its left side meets the
        // window's left side, not its right one.
        return direction > 0 ? from <= kNear : from + length >= room - kNear;
    };
    scrolling_.atEdgeX = touches(scrolling_.dx, place.x, place.w, w);
    scrolling_.atEdgeY = touches(scrolling_.dy, place.y, place.h, h);
}

// The way given in directions of the screen. Where one edge of the map stops it, it slides along.
void Session::panView3d(float dx, float dy, bool slide) {
    // Takes the yaw of the drawn camera, not the one asked for, so that a push follows the picture
    // the player sees while a turn still eases. At a quarter turn, a step to the right becomes a
    // step along the map's y.
    const float yaw = look3d_.renderer->view.camera.yaw, c = std::cos(yaw), s = std::sin(yaw);
    const SDL_FPoint way{dx * c - dy * s, dx * s + dy * c}, centre = fieldCentre3d();
    const SDL_FRect range = centreRange3d();
    const auto kept = [](float at, float from, float length) { return std::clamp(at, from, from + length); };
    SDL_FPoint moved{kept(centre.x + way.x, range.x, range.w) - centre.x,
                     kept(centre.y + way.y, range.y, range.h) - centre.y};
    const float length = std::hypot(way.x, way.y);
    const auto blocked = [](float wanted, float got) {
        return std::abs(wanted) > 0.001f && std::abs(wanted - got) > 0.001f;
    };
    const bool blockedX = blocked(way.x, moved.x), blockedY = blocked(way.y, moved.y);
    // Sliding needs exactly one closed axis; in a corner, both are closed and there is nowhere to
    // go. The length is tested because the next line divides by it.
    if (slide && length >= 0.000001f && blockedX != blockedY) {
        const float free = blockedX ? way.y : way.x, share = std::abs(free) / length;
        // Blends between the plain leftover and full speed. A share up to 0.5 keeps its own part,
        // from 0.7071 (45 degrees) on the whole speed goes along the edge. For a way of 3 and 4
        // with x closed, the share is 0.8 and y moves by 5 instead of 4.
        const float t = std::clamp((share - 0.5f) / 0.2071068f, 0.0f, 1.0f);
        const float along = std::copysign((share + (1 - share) * t) * length, free);
        if (blockedX)
            moved.y = kept(centre.y + along, range.y, range.h) - centre.y;
        else
            moved.x = kept(centre.x + along, range.x, range.w) - centre.x;
    }
    camera.x += moved.x;
    camera.y += moved.y;
}

// The ground under the pointer stays there, though the zoom may tilt the view.
void Session::zoom3d(float factor, float screenX, float screenY) {
    // Asks the wanted camera, as the drawn one still lags behind the new zoom. Before the first
    // picture it gives the centre of the view, so the zoom then simply goes about the middle.
    const auto under = [&] {
        SDL_FPoint at = viewCentre();
        if (look3d_.renderer->drawn()) wantedCamera3d().groundPoint(screenX, screenY, at.x, at.y);
        return at;
    };
    const SDL_FPoint centre = viewCentre(), before = under();
    camera.zoom = withinZoom(factor * camera.zoom / density) * density;
    // The corner is what is stored, so the new zoom alone would have moved the middle. It is put
    // back before the second measurement; only then is the difference due to the pointer. Ground
    // at 100 before and 80 after moves the centre by 20.
    setViewCentre(centre.x, centre.y);
    const SDL_FPoint after = under();
    setViewCentre(centre.x + before.x - after.x, centre.y + before.y - after.y);
}

// --- Its points --------------------------------------------------------------------------------------------

bool Session::worldToScreen(float worldX, float worldY, float& screenX, float& screenY) const {
    // The point is taken at height 0. Only the 3D view can fail to give a place, so callers must
    // look at the result before they use the coordinates; the flat formula has an answer for every
    // point.
    if (in3d()) return look3d_.renderer->view.worldToScreen(worldX, worldY, 0, screenX, screenY);
    screenX = (worldX - camera.x) * camera.zoom;
    screenY = (worldY - camera.y) * camera.zoom;
    return true;
}

bool Session::pick3d(float screenX, float screenY, float& worldX, float& worldY, bool pick) const {
    if (!in3d() || !look3d_.renderer->drawn()) return false;
    render3d::View3D& view = look3d_.renderer->view;
    return pick ? view.pick(*world, screenX, screenY, worldX, worldY)
                : view.screenToGround(screenX, screenY, worldX, worldY);
}

void Session::markOutside(float screenX, float screenY, bool click) {
    float x = 0, y = 0;
    // The tests run from left to right: the view may only be asked once the 3D look is known to be
    // on and has drawn, and only a point it reports as outside fills x and y.
    if (!in3d() || paused || overUi(screenX, screenY) || !look3d_.renderer->drawn() ||
        !look3d_.renderer->view.outsidePoint(screenX, screenY, x, y))
        return;
    if (click)
        feedback_.addOutside(x, y);
    else
        feedback_.hoverOutside(x, y);
}

bool Session::unitInBox3d(const game::Unit& unit, const SDL_FRect& box) const {
    SDL_FPoint at{};
    // The unit's height goes into the projection, so a flyer is caught where it is seen and not at
    // the ground below it. The borders do not count, which means a box without width or height
    // catches nothing.
    return look3d_.renderer->view.worldToScreen(static_cast<float>(game::pixelOf(unit.x)),
                                                static_cast<float>(game::pixelOf(unit.y)),
                                                static_cast<float>(game::pixelOf(unit.z)), at.x, at.y) &&
           at.x > box.x && at.y > box.y && at.x < box.x + box.w && at.y < box.y + box.h;
}

// The ground in view, as an outline within the map.
std::vector<SDL_FPoint> Session::viewFootprint3d() const {
    constexpr int kEdge = 8;
    std::vector<SDL_FPoint> outline;
    const auto w = static_cast<float>(fieldWidth), h = static_cast<float>(fieldHeight);
    const auto add = [&](float x, float y) {
        SDL_FPoint& at = outline.emplace_back();
        look3d_.renderer->view.camera.groundPoint(x, y, at.x, at.y);
    };
    const auto part = [](int i, float length) { return static_cast<float>(i) * length / kEdge; };
    // Walks round the field clockwise from the upper left. Each side ends one step before its
    // corner, at 7/8, because the next side begins there; so the 32 points hold no corner twice.
    for (int i = 0; i < kEdge; ++i) add(part(i, w), 0);
    for (int i = 0; i < kEdge; ++i) add(w, part(i, h));
    for (int i = 0; i < kEdge; ++i) add(w - part(i, w), h);
    for (int i = 0; i < kEdge; ++i) add(0, h - part(i, h));

    // Keeps what lies on the inner side of one edge of the map.
    const auto cut = [&](float SDL_FPoint::* axis, float limit, float sign) {
        std::vector<SDL_FPoint> kept;
        for (std::size_t i = 0; i < outline.size(); ++i) {
            const SDL_FPoint from = outline[i], to = outline[(i + 1) % outline.size()];
            const float a = sign * (from.*axis - limit), b = sign * (to.*axis - limit);
            if (a >= 0) kept.push_back(from);
            if ((a >= 0) != (b >= 0)) {
                const float t = a / (a - b);
                kept.push_back({from.x + t * (to.x - from.x), from.y + t * (to.y - from.y)});
            }
        }
        outline = std::move(kept);
    };
    cut(&SDL_FPoint::x, 0, 1);
    cut(&SDL_FPoint::x, 32 * static_cast<float>(world->width), -1);
    cut(&SDL_FPoint::y, 0, 1);
    cut(&SDL_FPoint::y, 32 * static_cast<float>(world->height), -1);
    return outline;
}

void Session::fillCell3d(int cellX, int cellY, SDL_FColor fill, SDL_FColor line) const {
    look3d_.renderer->fillGroundRect({32 * static_cast<float>(cellX), 32 * static_cast<float>(cellY), 32, 32},
                                     fill, line);
}

// --- One frame ---------------------------------------------------------------------------------------------

void Session::drawBattlefield3d(float seconds, render::VehicleMotion* vehicles,
                                const render::SmoothDrive* drive) {
    Look3D& state = look3d_;
    render3d::View3D& view = state.renderer->view;
    // Comes before pose3d, which reads the same yaw and tilt for this frame.
    view.constrainPose(state.yaw, state.tilt);
    const SDL_FPoint focus = viewCentre();
    const CameraPose pose = pose3d();

    // Light and animals are needed where the camera sees, which is more than the flat view.
    const float w = static_cast<float>(viewWidth) / camera.zoom,
                h = static_cast<float>(fieldHeight) / camera.zoom;
    // Begins with twice the flat view in each direction around the focus and only grows from
    // there, so a camera that is not yet valid still leaves a usable area.
    float area[4] = {focus.x - w, focus.y - h, focus.x + w, focus.y + h};
    for (int i = 0; i < 9 && view.camera.valid; ++i) {
        constexpr float kRoom = 64;
        float x = 0, y = 0;
        // Nine points in a grid of three by three: the remainder picks left, middle or right, the
        // quotient top, middle or bottom. Points far off near the horizon are held to 64 units,
        // two cells, around the map, or the area would grow without need.
        view.camera.groundPoint(static_cast<float>(i % 3 * view.camera.width) / 2,
                                static_cast<float>(i / 3 * view.camera.height) / 2, x, y);
        x = std::clamp(x, -kRoom, 32 * static_cast<float>(world->width) + kRoom);
        y = std::clamp(y, -kRoom, 32 * static_cast<float>(world->height) + kRoom);
        area[0] = std::min(area[0], x);
        area[1] = std::min(area[1], y);
        area[2] = std::max(area[2], x);
        area[3] = std::max(area[3], y);
    }
    render::Effects* effects = map_->effects();
    if (state.models) // first, as lamps and effects ask how far buildings have arrived
        state.models->setMotion(vehicles, drive, effects,
                                settings_.smoothMotion ? static_cast<float>(ticksOwed_) : 0);
    const render::DropInSource* dropIn = view.models() ? state.models.get() : nullptr;
    if (lamps_) lamps_->dropIn = dropIn;
    const bool lit = prepareLighting(area);
    if (lit && map_->naturalGrade) render::calmDayCast(light_);
    updateWildlife(area, seconds);
    configureMap(seconds, lit, vehicles);
    static const bool noWrecks = !environment("VYR_WRECKS_OFF").empty();
    const bool wrecks = map_->reimagined && map_->wrecks && !noWrecks && view.models();
    constexpr int kDropIn = 1;
    const bool fromAbove = dropIn && settings_.buildingPlacement == kDropIn;
    if (effects) {
        const render::FrameProbe::Scope scope("fxUpdate3d");
        if (view.models()) effects->anchors = state.renderer.get();
        effects->dropInSource = fromAbove ? dropIn : nullptr;
        effects->assemblySource = view.models() ? state.models.get() : nullptr;
        effects->viewTilt = pose.tilt;
        effects->cinematicFeed = map_->reimagined;
        effects->wrecks3d = wrecks;
        // The list of flat hulks is switched off and emptied on each 3D frame, so none is left
        // over from a flat picture.
        effects->hulksOn = false;
        effects->hulks.clear();
        // Half the zoom over the same number of pixels shows twice the width, which matches the
        // starting area: 1000 pixels at zoom 2 are 500 units, and this camera covers 1000 units
        // from 500 left of the focus.
        const render::Camera wide{focus.x - w, focus.y - h, camera.zoom / 2};
        map_->updateEffects(*world, wide, viewWidth, fieldHeight);
        effects->cinematicFeed = effects->wrecks3d = false; // the next frame may be flat
        playDropInSounds();
    }

    render3d::Options3D options{*map_};
    options.wrecks = wrecks;
    options.hidePlacementRings = fromAbove; // dust rises where they come down
    // Reads the mark and clears it in one step, so a new renderer or new models make the camera
    // jump for one frame only.
    options.snapCamera = std::exchange(state.jump, false);
    options.effects = effects;
    if (options.aerialHaze && settings_.deviceProfile != "lite") { // bright light spreads by day, too
        if (!bloom_) bloom_ = std::make_unique<render::Bloom>(renderer_);
        options.bloom = bloom_.get();
    }
    options.hdr = hdrIfOn(); // whether or not there is light
    // Without real HDR output, the HDR stage is made here just for the grading, and used only if
    // this GPU offers it. It is kept for later frames.
    if (options.naturalGrade && !options.hdr) {
        if (!hdr_) hdr_ = std::make_unique<render::Hdr>(renderer_);
        if (hdr_->available()) options.grading = hdr_.get();
    }
    if (effects) {
        options.shakeX = effects->shakeX;
        options.shakeY = effects->shakeY;
    }
    SDL_Window* window = SDL_GetRenderWindow(renderer_);
    const SDL_DisplayMode* mode = SDL_GetCurrentDisplayMode(SDL_GetDisplayForWindow(window));
    // If the display names no rate, 60 is assumed. The longer of the two frame times becomes the
    // budget: at 144 Hz with a limit of 60 frames it is 16.7 ms, not 6.9.
    const double rate = mode && mode->refresh_rate > 0 ? static_cast<double>(mode->refresh_rate) : 60;
    // Both flags are masked and the result must be the focus alone, so a minimized window does not
    // count as watched even if it still has the focus.
    const bool watched = (SDL_GetWindowFlags(window) & (SDL_WINDOW_INPUT_FOCUS | SDL_WINDOW_MINIMIZED)) ==
                         SDL_WINDOW_INPUT_FOCUS;
    // The work time handed over is that of the frame before, as this one is not done. The last
    // value is false for pauses, fixed steps and unwatched windows, whose times say little about
    // the load of normal play.
    options.renderScale = state.resolution.update(
        settings_.resolution3d, viewWidth, fieldHeight, settings_.msaa,
        {static_cast<double>(seconds) * 1000, state.workMs,
         std::max(1000 / rate, settings_.fpsLimit >= 1 ? 1000.0 / settings_.fpsLimit : 0),
         config_.interactive && fixedFrameSeconds <= 0 && !paused && watched});
    // With a fixed resolution both scales are the same. Otherwise the targets take the largest
    // scale, and the scale that is drawn can move below it.
    options.targetScale = settings_.resolution3d >= 1
                              ? options.renderScale
                              : Resolution3D::largest(viewWidth, fieldHeight, settings_.msaa);
    render::FrameProbe::addNumber("3dScale%", 100 * static_cast<double>(options.renderScale));
    {
        const render::FrameProbe::Scope scope("3dRender");
        state.renderer->render(*world, pose, viewWidth, fieldHeight, seconds, options);
    }
    {
        const render::FrameProbe::Scope scope("3dOverlays");
        state.renderer->drawOverlays(*world, options);
    }
    // Taken after the overlays but before the effects' last pass, so that pass is not part of the
    // time. Nanoseconds become milliseconds for the next frame's choice of resolution.
    state.workMs = static_cast<double>(SDL_GetTicksNS() - lastFrameNs_) / 1e6;
    if (effects) effects->drawPost(viewWidth, fieldHeight);
}

} // namespace vyr::platform
