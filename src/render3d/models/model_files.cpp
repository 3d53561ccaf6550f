/*
 * Turns a type's name into a model file, reads it and adds what lies beside it: a simplified mesh,
 * a frame map and other poses. getModel() leads: it asks fileFor() for the path, takes what
 * readAhead() has left in preRead_ or reads the file itself, and appends the model. One index then
 * serves `models`, `animInfo` and `glow`, which grow together. modelByFile_ keeps the outcome for
 * each file, -1 for a failure, and fileFor() uses it to pass over overlay files that could not be
 * read. Threads run only inside readAhead(), which has to come before getModel() to save any time.
 */
#include "formats/data/files.h"
#include "formats/data/names.h"
#include "formats/text/text_tools.h"
#include "render3d/models/gltf_import.h"
#include "render3d/models/model_library.h"
#include "render3d/models/wing_beat.h"
#include "switches/switches.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdlib>
#include <exception>
#include <filesystem>
#include <format>
#include <thread>

namespace fs = std::filesystem;

namespace vyr::render3d {

using formats::exists;
using formats::MeshPart;
using Skeleton = Model3D::Skeleton;

namespace {

constexpr unsigned kMostReaders = 8;
// Pose n stands at n / 24 seconds in the pose animation.
constexpr float kPoseFrames = 24; // to a second

// Whether the player wants the model's previous form. `byName`: and has named it.
bool wantsPrevious(const std::string& key, bool byName) {
    // Built once, at the first call. The commas at both ends let a search match whole keys only:
    // "A,B" becomes ",A,B,", in which ",A," is found but a longer key that begins with A is not.
    static const std::string list = [] {
        const char* keys = switchValue("VYR_MODEL_PREVIOUS");
        const char* windTrap = switchValue("VYR_WINDTRAP_OLD");
        std::string text = std::string(",") + (keys ? keys : "");
        if (windTrap && *windTrap == '1') text.append(",").append(formats::names::kWindTrapModel);
        return text + ",";
    }();
    // The word "all" counts for every key unless the caller asks for keys given by name.
    return list.contains("," + key + ",") || (!byName && list.contains(",all,"));
}

std::size_t triangles(const MeshPart& a, const MeshPart& b, const MeshPart& c) {
    return (a.vertices.size() + b.vertices.size() + c.vertices.size()) / 3;
}

// The number of a pose file of that model ("KEY_pose07.glb"), or -1.
int poseNumber(std::string_view file, std::string_view key, bool& isRow) {
    // For the key "ABC", "ABC_unload03.glb" leaves "_unload03.glb": the suffix plus exactly 6
    // characters, so the result is 3. The exact length and the suffix right after the key keep
    // files of "ABCD" from being taken for poses of "ABC". `isRow` is only ever raised here, so
    // one flag can gather the answer over a whole folder.
    if (!file.starts_with(key)) return -1;
    file.remove_prefix(key.size());
    for (const std::string_view suffix : {"_pose", "_unload", "_row"}) {
        if (file.size() != suffix.size() + 6 || !file.starts_with(suffix) || !file.ends_with(".glb"))
            continue;
        const char tens = file[suffix.size()], ones = file[suffix.size() + 1];
        if (!formats::isDigit(tens) || !formats::isDigit(ones)) return -1;
        isRow |= suffix == "_row";
        return (tens - '0') * 10 + ones - '0';
    }
    return -1;
}

// The order has to match the 10 numbers that loadGltfNodeTrs() gives, as poseAnimation() compares
// and swaps the two freely.
std::array<float, 10> restOf(const Skeleton::Node& node) {
    return {node.translation.x, node.translation.y, node.translation.z, node.rotation.x, node.rotation.y,
            node.rotation.z,    node.rotation.w,    node.scale.x,       node.scale.y,    node.scale.z};
}

// One animation that jumps from pose to pose; poses without numbers of their own rest.
Skeleton::Animation poseAnimation(const Skeleton& skeleton, const std::vector<std::vector<float>>& poses) {
    // `poses` must not be empty, since the duration is taken from size - 1: 4 poses last 3 / 24 =
    // 0.125 seconds. An animation without channels means that no node leaves its rest, which
    // loadVariants() uses as a test.
    Skeleton::Animation animation{.name = "pose",
                                  .duration = static_cast<float>(poses.size() - 1) / kPoseFrames};
    for (std::size_t node = 0; node < skeleton.nodes.size(); ++node) {
        const std::array<float, 10> rest = restOf(skeleton.nodes[node]);
        const auto valuesOf = [&](const std::vector<float>& pose) {
            return pose.empty() ? rest.data() : &pose[10 * node];
        };
        // Files written separately differ in the last digits, so tiny differences count as rest.
        const auto moved = [&](const std::vector<float>& pose) {
            return !std::equal(rest.begin(), rest.end(), valuesOf(pose),
                               [](float a, float b) { return std::abs(a - b) <= 0.00001f; });
        };
        // A node that rests in all poses gets no channels and keeps its place from the skeleton.
        if (std::ranges::none_of(poses, moved)) continue;
        struct Track {
            Skeleton::Channel::Path path;
            std::size_t first, size;
        };
        using enum Skeleton::Channel::Path;
        // Start and length of each part within the 10 numbers. A node that moves in any way gets
        // all three channels.
        for (const Track track : {Track{Translation, 0, 3}, {Rotation, 3, 4}, {Scale, 7, 3}}) {
            Skeleton::Channel channel{
                .node = static_cast<std::int32_t>(node), .path = track.path, .step = true};
            // Each pose gets a key, resting ones too; without it a stepped channel would hold the
            // pose before.
            for (std::size_t n = 0; n < poses.size(); ++n) {
                const float* values = valuesOf(poses[n]) + track.first;
                channel.times.push_back(static_cast<float>(n) / kPoseFrames);
                channel.values.insert(channel.values.end(), values, values + track.size);
            }
            animation.channels.push_back(std::move(channel));
        }
    }
    return animation;
}

} // namespace

// Where the model's file would be. Keys come from rules tables, also downloaded ones: none leads out of the
// pack.
std::string ModelLibrary::fileFor(Kind kind, const std::string& key) const {
    // Such a key gives an empty path, which getModel() and addJob() then put to exists() like any
    // other. A zero byte is refused because system calls would end the path there.
    if (key.empty() || key.find_first_of("/\\") != std::string::npos || key.contains("..") ||
        key.contains('\0'))
        return {};
    static constexpr std::array<const char*, 3> kFolders = {"unit", "building", "prop"};
    const std::string folder = std::string("/") + kFolders[static_cast<std::size_t>(kind)] + "/";
    const std::string base = packDir_ + folder + key + ".glb";
    if (!overlayDir_.empty()) {
        // A file that has not been tried yet counts as usable; only a recorded failure rules it
        // out.
        const auto usable = [&](const std::string& file) { // a damaged one does not hide the pack's own
            const auto known = modelByFile_.find(file);
            return exists(file) && (known == modelByFile_.end() || known->second >= 0);
        };
        // The order of choice is the overlay's previous form, the pack's file if the key was
        // named, the overlay's file, then the pack's. With "all", a model that has no previous
        // form therefore keeps its overlay form, while a named key falls back to the pack.
        if (wantsPrevious(key, false)) {
            if (std::string file = overlayDir_ + folder + "previous/" + key + ".glb"; usable(file))
                return file;
        }
        if (wantsPrevious(key, true) && exists(base)) return base;
        if (std::string file = overlayDir_ + folder + key + ".glb"; usable(file)) return file;
    }
    // Only props fall back to the built-in folder. The path returned from here on may name a file
    // that does not exist, so callers have to check.
    if (kind == Kind::Prop && !exists(base))
        if (const std::string builtIn = builtInModelsDir(); !builtIn.empty())
            return builtIn + folder + key + ".glb";
    return base;
}

bool ModelLibrary::isOverlay(const std::string& file) const {
    if (overlayDir_.empty()) return false;
    const fs::path folder = fs::path(file).parent_path();
    // Matches both depths that fileFor() builds: overlayDir_/unit/KEY.glb and
    // overlayDir_/unit/previous/KEY.glb.
    return folder.parent_path() == overlayDir_ ||
           (folder.filename() == "previous" && folder.parent_path().parent_path() == overlayDir_);
}

// A section of the overlay replaces the pack's section of that name as a whole; the two are not
// merged. Without either, the defaults apply.
GltfAdjust ModelLibrary::adjustFor(const std::string& file, const std::string& section) const {
    if (isOverlay(file))
        if (const auto found = overlayAdjusts_.find(section); found != overlayAdjusts_.end())
            return found->second;
    const auto found = adjusts_.find(section);
    return found != adjusts_.end() ? found->second : GltfAdjust{};
}

// Every file is read at most once.
int ModelLibrary::getModel(Kind kind, const std::string& key, const std::string& section) {
    const std::string file = fileFor(kind, key);
    if (!exists(file)) return -1;
    if (const auto known = modelByFile_.find(file); known != modelByFile_.end()) return known->second;
    // The section may differ from the key, so that one model can use the settings of another.
    // These settings must agree with those in readAhead(), because a file read ahead is taken as
    // it is.
    GltfAdjust adjust = adjustFor(file, section.empty() ? key : section);
    adjust.prepareTextures = true;
    adjust.textureCaps = textureCaps;

    PreRead read;
    // An entry counts only once its reader has marked it ready. Moving it out and erasing it keeps
    // a single copy of the mesh and images.
    if (const auto ahead = preRead_.find(file); ahead != preRead_.end() && ahead->second.ready) {
        read = std::move(ahead->second);
        preRead_.erase(ahead);
    } else {
        read.ok = loadGltfModel(file, adjust, read.model, read.error);
    }
    // The failure is recorded before the second try, since that record makes fileFor() choose
    // another file. Without it, a damaged overlay file would be chosen again without end. Each
    // round rules out one overlay file, so the calls stop at the pack's own.
    if (!read.ok) {
        SDL_Log("3D models: %s", read.error.c_str());
        modelByFile_[file] = -1;
        return isOverlay(file) ? getModel(kind, key, section) : -1;
    }
    read.model.name = key;
    if (isOverlay(file)) readSimplified(read.model, file, key, adjust);

    const int index = static_cast<int>(models.size());
    // Appending may move the models, so references into `models` from before this call are no
    // longer valid. `animInfo` and `glow` are resized at once because the steps below use the same
    // index in them.
    models.push_back(std::move(read.model));
    animInfo.resize(models.size());
    glow.resize(models.size());
    glow.back() = adjust.glow;
    readFrameMap(index, kind, key);
    // Variants beside the overlay go first for an overlay model; the pack's are used if there are
    // none for this key.
    if (!isOverlay(file) || !loadVariants(index, reimaginedRoot, key, file, adjust))
        loadVariants(index, packRoot_, key, file, adjust);
    return modelByFile_[file] = index;
}

// Takes `adjust` by value, since it switches the textures off for the simplified file: only the
// meshes of that file are kept.
void ModelLibrary::readSimplified(Model3D& model, const std::string& file, const std::string& key,
                                  GltfAdjust adjust) {
    ++reimaginedCount;
    const std::string simplified = (fs::path(file).parent_path() / (key + "_lod1.glb")).string();
    if (exists(simplified)) {
        adjust.skipTextures = true;
        Model3D small;
        std::string error;
        if (loadGltfModel(simplified, adjust, small, error)) {
            using Node = Skeleton::Node;
            // The simplified mesh can follow the full model's skeleton only if both have the same
            // node names in the same order.
            if (!std::ranges::equal(small.skeleton.nodes, model.skeleton.nodes, {}, &Node::name, &Node::name))
                // Its joints are others: it stays stiff.
                for (MeshPart* part : {&small.body, &small.housePart})
                    for (formats::MeshVertex& vertex : part->vertices) vertex.weights = {};
            model.simplifiedBody = std::move(small.body);
            model.simplifiedTurret = std::move(small.turret);
            model.simplifiedHouse = std::move(small.housePart);
        } else {
            SDL_Log("3D models: %s", error.c_str());
        }
    }
    const std::string more =
        model.simplifiedBody.empty()
            ? ""
            : std::format(", simplified {}",
                          triangles(model.simplifiedBody, model.simplifiedTurret, model.simplifiedHouse));
    SDL_Log("3D models: %s from the Reimagined pack (%zu triangles%s%s)", key.c_str(),
            triangles(model.body, model.turret, model.housePart), model.pbr ? ", PBR maps" : "",
            more.c_str());
}

void ModelLibrary::readFrameMap(int index, Kind kind, const std::string& key) {
    const Skeleton& skeleton = models[static_cast<std::size_t>(index)].skeleton;
    // Looked for in the pack even when the model itself came from the overlay.
    const std::string file = packDir_ +
                             (kind == Kind::Unit       ? "/unit/"
                              : kind == Kind::Building ? "/building/"
                                                       : "/prop/") +
                             key + ".anim.json";
    if (skeleton.nodes.empty() || !exists(file)) return;
    AnimInfo& info = animInfo[static_cast<std::size_t>(index)];
    std::string error;
    if (!loadFrameMap(file, info.frameMap, error)) {
        SDL_Log("3D models: %s", error.c_str());
        return;
    }
    bool missing = false;
    // `frameAnims` gets one entry for each frame, in the same order, so a frame's number fits both
    // lists. Frames without an animation get -1; those that name one the model lacks get it too,
    // and are reported.
    for (const FrameMapEntry& entry : info.frameMap.frames) {
        const auto animation = std::ranges::find(skeleton.animations, entry.anim, &Skeleton::Animation::name);
        const bool found = !entry.anim.empty() && animation != skeleton.animations.end();
        info.frameAnims.push_back(found ? static_cast<std::int32_t>(animation - skeleton.animations.begin())
                                        : -1);
        missing |= !found && !entry.anim.empty();
    }
    SDL_Log("3D models: %s: frame map, %zu frames, %d glTF animations%s", key.c_str(),
            info.frameMap.frames.size(), static_cast<int>(skeleton.animations.size()),
            missing ? " (some frames name a missing animation: rest pose)" : "");
}

// Other poses of a model lie in files of their own: with moved nodes, or as whole meshes. False when the pack
// has none for the key.
bool ModelLibrary::loadVariants(int index, const std::string& root, const std::string& key,
                                const std::string& file, const GltfAdjust& adjust) {
    std::error_code failed;
    // The folder may lie in the root or under its "models" folder; the first one found is used.
    fs::path folder = fs::path(root) / "variants";
    if (!fs::is_directory(folder, failed)) folder = fs::path(root) / "models" / "variants";
    if (!fs::is_directory(folder, failed)) return false;
    Model3D& model = models[static_cast<std::size_t>(index)];
    AnimInfo& info = animInfo[static_cast<std::size_t>(index)];
    // A spec of the key's own goes before the one shared by the folder.
    if (!loadPoseSpec((folder / (key + ".spec.json")).string(), key, info.poses))
        loadPoseSpec((folder / "spec.json").string(), key, info.poses);

    std::vector<std::string> names;
    for (fs::directory_iterator entry(folder, failed), end; !failed && entry != end; entry.increment(failed))
        names.push_back(entry->path().filename().string());
    std::ranges::sort(names); // folders have no order of their own
    // One file for each number. Names come sorted, so of "_pose07" and "_unload07" the second
    // replaces the first, whatever order the folder had.
    std::map<int, std::string> variants;
    bool isRow = false;
    for (const std::string& name : names)
        if (const int number = poseNumber(name, key, isRow); number >= 0)
            variants[number] = (folder / name).string();
    if (variants.empty()) return false;
    info.artRows = isRow || !info.poses.rows.empty();
    std::vector<std::string> nodeNames;
    // Poses are matched to nodes by place, so a different number of nodes leaves the model without
    // poses. The answer is still true because the folder does have variants for the key.
    if (!loadGltfNodeNames(file, nodeNames) || nodeNames.size() != model.skeleton.nodes.size()) return true;

    // Taken from the highest number, not from how many files there are: 00, 02 and 05 give 6
    // places. The gaps stay empty and show the rest pose, so a pose's number remains its place.
    const auto count = static_cast<std::size_t>(variants.rbegin()->first) + 1;
    std::vector<std::vector<float>> poses(count);
    int nodePoses = 0, meshPoses = 0;
    for (const auto& [number, path] : variants) {
        const auto at = static_cast<std::size_t>(number);
        std::vector<float> trs;
        std::string error;
        if (!loadGltfNodeTrs(path, nodeNames, trs, error)) {
            SDL_Log("3D models: %s", error.c_str());
            continue;
        }
        poses[at] = std::move(trs);
        // Builds an animation from this pose alone to see whether any node moves. If none does,
        // the file must differ in its mesh, and is read again below as a whole model.
        if (!poseAnimation(model.skeleton, {poses[at]}).channels.empty()) {
            ++nodePoses;
            continue;
        }
        poses[at].clear(); // the nodes rest: the mesh itself is another
        GltfAdjust meshAdjust = adjust;
        meshAdjust.skipTextures = true;
        Model3D mesh;
        if (!loadGltfModel(path, meshAdjust, mesh, error)) {
            SDL_Log("3D models: %s", error.c_str());
            continue;
        }
        // Sized for all pose numbers, so the mesh of pose n stands at n and the empty parts
        // between mean that there is none. Only the body is taken from the file.
        model.meshPoses.resize(std::max(model.meshPoses.size(), count));
        model.meshPoses[at] = std::move(mesh.body);
        ++meshPoses;
    }
    // Built after the loop, when all poses are known. It goes behind the file's own animations, so
    // the indexes that readFrameMap() stored stay right.
    if (nodePoses > 0) {
        info.poseAnim = static_cast<std::int32_t>(model.skeleton.animations.size());
        model.skeleton.animations.push_back(poseAnimation(model.skeleton, poses));
    }
    info.poseCount = static_cast<std::int32_t>(count);
    if (meshPoses > 0 && info.artRows) buildWingBeat(model, info.poses.rows, info.wingBeat, info.wingBlur);
    SDL_Log("3D models: %s: %d pose variants (%d node poses, %d mesh poses)%s%s", key.c_str(),
            static_cast<int>(variants.size()), nodePoses, meshPoses, info.artRows ? ", unit art rows" : "",
            info.poses.empty() ? "" : ", pose spec");
    return true;
}

void ModelLibrary::addJob(std::vector<Job>& jobs, Kind kind, const std::string& key) const {
    std::string file = fileFor(kind, key);
    // A type's name and its art name can lead to one file, which needs only one job.
    if (exists(file) && !std::ranges::contains(jobs, file, &Job::file))
        jobs.push_back({std::move(file), key});
}

void ModelLibrary::addDamaged(std::vector<Job>& jobs) const {
    // The count is taken first because the list grows in the loop: the damaged forms added are not
    // searched in turn.
    for (std::size_t i = 0, count = jobs.size(); i < count; ++i) {
        // A copy, as push_back may move the list while the section is still needed.
        const Job job = jobs[i];
        if (!isOverlay(job.file) || fs::path(job.file).parent_path().filename() != "building") continue;
        // The damaged form is read with the section of the intact building. fileFor() may answer
        // with a file of the pack, which is left out here.
        std::string damaged = fileFor(Kind::Building, job.section + "_damaged");
        if (isOverlay(damaged) && exists(damaged)) jobs.push_back({std::move(damaged), job.section});
    }
}

// Reads the files on several threads. Each writes only to the entry of its own file, and all entries are
// there before the first begins.
void ModelLibrary::readAhead(const std::vector<Job>& jobs) {
    struct Work {
        const Job* job;
        PreRead* result;
    };
    std::vector<Work> work;
    for (const Job& job : jobs) {
        // Files with a known outcome, good or bad, are not read again.
        if (modelByFile_.contains(job.file)) continue;
        // The address of the entry is kept while more are added, so preRead_ must be a map whose
        // entries stay in place. Entries left from an earlier call get no second reader.
        if (const auto [entry, added] = preRead_.try_emplace(job.file); added)
            work.push_back({&job, &entry->second});
    }
    std::atomic<std::size_t> next = 0;
    const auto read = [&] {
        // Each number is handed out once, so no two threads share a file. Threads that finish
        // early take the next one, which evens out large and small files.
        for (std::size_t i = next++; i < work.size(); i = next++) {
            const auto [job, result] = work[i];
            // An exception that left a thread would end the program, so it becomes the error text
            // that getModel() logs later.
            try {
                GltfAdjust adjust = adjustFor(job->file, job->section);
                adjust.prepareTextures = true;
                adjust.textureCaps = textureCaps;
                result->ok = loadGltfModel(job->file, adjust, result->model, result->error);
            } catch (const std::exception& error) { // no memory, most likely
                result->ok = false;
                result->error = "cannot read " + job->file + ": " + error.what();
            }
            result->ready = true;
        }
    };
    // With 16 cores, 3 files get 3 readers and 40 files get 8. The core count may be reported as
    // 0, which is raised to 1.
    const std::size_t readers = std::min<std::size_t>({std::max(1u, std::thread::hardware_concurrency()),
                                                       kMostReaders, std::max<std::size_t>(1, work.size())});
    // The calling thread is one of the readers, so one fewer is started. The threads are joined
    // when this list goes out of scope, before `next` and `work` do, so all results are complete
    // on return.
    std::vector<std::jthread> threads;
    for (std::size_t i = 1; i < readers; ++i) threads.emplace_back(read);
    read();
}

} // namespace vyr::render3d
