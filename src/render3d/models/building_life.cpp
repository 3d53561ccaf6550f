/*
 * Finds the nodes of a building model that can move and turns them by how the building fares.
 * addModel comes first and leaves, for a model, its spinners ordered from carrier to carried and a
 * table from node to spinner. beginFrame then sets the time step and the darkness that all
 * buildings share, and must come before that frame's pose. pose brings one building's State
 * forward, makes angles of it and appends a matrix per node to the palette. searchlight reads what
 * pose left in the State, so it has to follow pose within the same frame.
 */
#include "render3d/models/building_life.h"

#include "formats/text/text_tools.h"
#include "render3d/core/switches.h"
#include "render3d/models/skinning.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

namespace vyr::render3d {

namespace {

// Nodes past the first 255 are not searched for spinners, and spinners past the first 32 are not
// turned. Both still get an identity matrix in pose.
constexpr std::size_t kMostNodes = 255, kMostSpinners = 32;
constexpr double kTurn = 2 * std::numbers::pi;

// Scrambles the bits so that neighbouring seeds give unrelated numbers. 0 stays 0.
std::uint32_t mixed(std::uint32_t h) {
    h ^= h >> 16;
    h *= 0x7feb352d;
    h ^= h >> 15;
    h *= 0x846ca68b;
    return h ^ h >> 16;
}
// The low 16 bits become an angle from 0 to just under a full turn.
float randomPhase(std::uint32_t seed) {
    return static_cast<float>(static_cast<double>(mixed(seed) & 0xffff) / 65536 * kTurn);
}
std::uint32_t seedOf(std::size_t a, std::size_t b, std::uint32_t factor) {
    return static_cast<std::uint32_t>(a) + static_cast<std::uint32_t>(b) * factor;
}
float phaseOf(const game::Building& building) {
    return randomPhase((building.side * 1000 + building.slot) * 0x9e3779b9);
}

// Closes a share of the gap that depends on the time passed, not on the frame rate: about 63%
// after `time` seconds. A step of 0 changes nothing, and the value does not overshoot.
void ease(float& value, float target, float seconds, float time) {
    value += (target - value) * (1 - std::exp(-seconds / time));
}

float part(Vec3 v, int axis) {
    return axis == 0 ? v.x : axis == 1 ? v.y : v.z;
}

// 5 * m and 5 * o are places on the diagonal. For axis 1, m is 2 and o is 0, so the cosine goes to
// 10 and 0, the sine to 8 and its negative to 2.
Mat4 turnAbout(int axis, float angle) {
    const auto m = static_cast<std::size_t>((axis + 1) % 3), o = static_cast<std::size_t>((axis + 2) % 3);
    Mat4 r = Mat4::identity();
    r[5 * m] = r[5 * o] = std::cos(angle);
    r[4 * m + o] = std::sin(angle);
    r[4 * o + m] = -std::sin(angle);
    return r;
}

} // namespace

// The first word that the name starts with decides, whatever the case of its letters. Without a
// match, `kind` and `rate` stay as they were.
bool BuildingLife::classify(const std::string& name, Kind& kind, float& rate) {
    struct Word {
        const char* start;
        Kind kind;
        float rate;
    };
    // Rates are radians for each unit that State has added up: at full speed a turbine with 5
    // needs about 1.26 seconds for a turn. Kinds with 0 get their angle in angleOf without a rate.
    static constexpr Word kWords[] = {{"turbine", Kind::Rotor, 5},
                                      {"fan", Kind::Rotor, 8},
                                      {"rotor", Kind::Rotor, 7},
                                      {"propeller", Kind::Rotor, 7},
                                      {"anemometer", Kind::Anemometer, 4.5f},
                                      {"vane", Kind::Vane, 0},
                                      {"dish", Kind::Dish, 0.9f},
                                      {"radar", Kind::Dish, 0.9f},
                                      {"flag", Kind::Flag, 0},
                                      {"searchlight", Kind::Searchlight, 0}};
    for (const Word& word : kWords) {
        if (!formats::startsWithNoCase(name, word.start)) continue;
        // A flagpole also starts with "flag", but has to stand still.
        if (word.kind == Kind::Flag && formats::lowerCase(name).contains("pole")) continue;
        kind = word.kind;
        rate = word.rate;
        return true;
    }
    return false;
}

// Looks at the node's own triangles. False when there are none, or when they don't turn about the node.
bool BuildingLife::findAxis(const formats::Model3D& model, std::size_t index, Spinner& spinner) {
    // An empty box stays inside out. That does no harm, since its size is read for rotors alone,
    // and a rotor without triangles has left before that.
    constexpr float kFar = 1e30f;
    Vec3 low{kFar, kFar, kFar}, high{-kFar, -kFar, -kFar};
    double area = 0, middleX = 0, middleZ = 0;
    std::size_t triangles = 0;
    const auto isOwn = [&](const formats::MeshVertex& v) {
        return v.joints[0] == spinner.node && v.weights[0] >= 128;
    };
    for (const formats::MeshPart* mesh : {&model.body, &model.housePart}) {
        const auto& corners = mesh->vertices;
        for (std::size_t i = 0; i + 2 < corners.size(); i += 3) {
            if (!isOwn(corners[i]) || !isOwn(corners[i + 1]) || !isOwn(corners[i + 2])) continue;
            std::array<Vec3, 3> p{};
            for (std::size_t k = 0; k < 3; ++k) {
                // `back` undoes the node's place at rest, so the node itself lies at 0 and
                // distances from 0 are distances from its pivot.
                p[k] = formats::transformPoint(spinner.back, corners[i + k].position);
                low = {std::min(low.x, p[k].x), std::min(low.y, p[k].y), std::min(low.z, p[k].z)};
                high = {std::max(high.x, p[k].x), std::max(high.y, p[k].y), std::max(high.z, p[k].z)};
            }
            // The area as seen along y, which weights the middle so that many small triangles
            // don't outweigh a large one. Upright faces count for nothing; if there are no others,
            // the sum is 0 and the resting angle becomes 0.
            const double a = std::abs(static_cast<double>((p[2].z - p[0].z) * (p[1].x - p[0].x) -
                                                          (p[1].z - p[0].z) * (p[2].x - p[0].x))) /
                             2;
            area += a;
            middleX += a * static_cast<double>(p[0].x + p[1].x + p[2].x) / 3;
            middleZ += a * static_cast<double>(p[0].z + p[1].z + p[2].z) / 3;
            ++triangles;
        }
    }
    // A searchlight may have no triangles of its own and still turn what hangs on its node.
    if (spinner.kind != Kind::Searchlight && triangles == 0) return false;
    if (spinner.kind == Kind::Vane || spinner.kind == Kind::Flag) {
        // It rests along the wind.
        const double x = area > 0 ? middleX / area : 0, z = area > 0 ? middleZ / area : 0;
        const double rests = std::hypot(x, z) > 1e-4 ? std::atan2(z, x) : 0;
        const Vec3 wind = formats::transformDirection(spinner.back, {13, 0, -6});
        // The turn from the resting direction to the wind's, both measured in the node's own
        // space. With `back` as identity and a part resting along x, this is 0 - atan2(-6, 13),
        // about 0.43.
        spinner.phase = static_cast<float>(rests) - std::atan2(wind.z, wind.x);
        return true;
    }
    spinner.phase = randomPhase(seedOf(index, spinner.node, 0x9e3779b1));
    if (spinner.kind != Kind::Rotor) return true;
    const Vec3 size = high - low, middle = (high + low) * 0.5f;
    // The axis is the thin side of the box: a size of 1, 10, 10 gives x, 10, 10, 1 gives z, and
    // 10, 1, 10 stays with y.
    spinner.axis = size.x < size.y / 2 ? 0 : 1; // blades are flat
    if (size.z < size.y / 2 && size.z < part(size, spinner.axis)) spinner.axis = 2;
    const int u = (spinner.axis + 2) % 3, v = (spinner.axis + 1) % 3;
    const float radius = std::max(part(size, u), part(size, v)) / 2;
    // Blades whose middle is off the pivot would circle around it instead of spinning. With a
    // radius of 5, the middle may be 1.5 away.
    return radius >= 1e-4f && std::hypot(part(middle, u), part(middle, v)) <= 0.3f * radius;
}

void BuildingLife::addModel(const formats::Model3D& model, std::size_t index) {
    // Indexes may come in any order. Gaps hold an empty Moving, which pose takes as a model that
    // rests.
    models_.resize(std::max(models_.size(), index + 1));
    Moving& moving = models_[index] = {};
    const auto& nodes = model.skeleton.nodes;
    const std::size_t count = std::min(nodes.size(), kMostNodes);
    std::vector<Mat4> rest;
    restWorld(model.skeleton, rest);
    // `count` stands for "no parent", so loops that climb can stop at `node < count`.
    const auto above = [&](std::size_t node) {
        const auto parent = static_cast<std::size_t>(nodes[node].parent);
        return nodes[node].parent >= 0 && parent < count ? parent : count;
    };
    std::vector<char> spins(count, 0);
    for (std::size_t node = 0; node < count; ++node) {
        Spinner spinner{.node = node, .rest = model.skeleton.rootTransform * rest[node]};
        // The order matters: findAxis needs the kind from classify and the inverse in `back`. A
        // node whose matrix has no inverse is left at rest.
        if (!classify(nodes[node].name, spinner.kind, spinner.rate) ||
            !mat4Inverse(spinner.rest, spinner.back) || !findAxis(model, index, spinner))
            continue;
        moving.hasDish |= spinner.kind == Kind::Dish;
        spins[node] = 1;
        moving.spinners.push_back(spinner);
    }
    if (moving.spinners.empty()) return;

    // Those that carry others come first. The file's nodes don't go round in circles.
    const auto depth = [&](const Spinner& spinner) {
        int spinnersAbove = 0;
        for (std::size_t node = above(spinner.node); node < count; node = above(node))
            spinnersAbove += spins[node];
        return spinnersAbove;
    };
    // A carrier has fewer spinners above it than what it carries, so pose finds the parent's
    // matrix ready when it gets to the child. The order of nodes in the model does not promise
    // that.
    std::ranges::stable_sort(moving.spinners, {}, depth);
    // Filled after the sort, because these are positions in the sorted list.
    std::vector<int> own(count, -1);
    for (std::size_t i = 0; i < moving.spinners.size(); ++i)
        own[moving.spinners[i].node] = static_cast<int>(i);
    const auto nearest = [&](std::size_t node) {
        while (node < count && own[node] < 0) node = above(node);
        return node < count ? own[node] : -1;
    };
    // A node that is no spinner moves with the nearest one above it.
    for (std::size_t node = 0; node < count; ++node) moving.spinnerOfNode.push_back(nearest(node));
    std::string names;
    for (Spinner& spinner : moving.spinners) {
        // The search starts one node up, or a spinner would find itself.
        spinner.parent = nearest(above(spinner.node));
        if (spinner.kind == Kind::Flag) {
            const Spinner* parent =
                spinner.parent >= 0 ? &moving.spinners[static_cast<std::size_t>(spinner.parent)] : nullptr;
            const bool hangs = parent && parent->kind == Kind::Flag;
            // The parent comes earlier in the list, so its chain is already set. Three flag nodes
            // hanging one on the other get 0, 1 and 2 and share one phase, which lets a single
            // wave run through them.
            spinner.chain = hangs ? parent->chain + 1 : 0;
            spinner.chainPhase =
                hangs ? parent->chainPhase : randomPhase(seedOf(index, spinner.node, 0x9e3779b1));
        }
        names += (names.empty() ? "" : ", ") + nodes[spinner.node].name;
    }
    SDL_Log("3D models: %s: building life: %s", model.name.c_str(), names.c_str());
}

void BuildingLife::beginFrame(const game::World& world, float seconds, float night) {
    ++frame_;
    // Time has gone back, so this is another state of the game. Without their State, all buildings
    // start afresh.
    if (world.ticks < gameClock_.tick)
        for (auto& side : states_) side.clear();
    step_ = gameClock_.advance(world.ticks, seconds);
    clock_ += static_cast<double>(step_);
    night_ = std::clamp((night - 0.35f) / 0.45f, 0.0f, 1.0f);
}

// Call it once per building and frame: each call adds the whole step to the angles.
void BuildingLife::updateState(const game::World& world, const game::Building& building, bool busy,
                               bool hasTurret, State& state) const {
    const game::Side& side = world.sides[building.side];
    const formats::BuildingTemplate& traits = world.templateOf(building);
    // A slot can pass to another building, which must not inherit the angles of the last one.
    const bool isNew = state.type != building.type || state.created != building.creationTick;
    if (isNew)
        state = {.type = building.type, .created = building.creationTick, .facing = building.turretFacing};

    const float health =
        traits.maxHealth
            ? std::clamp(static_cast<float>(building.health) / static_cast<float>(traits.maxHealth), 0.0f,
                         1.0f)
            : 1;
    const float supplied = static_cast<float>(side.powerPercent) / 100;
    const float power = traits.power < 0 || side.powerDrain == 0 ? 1 : std::min(1.0f, supplied);
    // Working takes at least half the health: with 401 at most, 200 is too little. The wider type
    // keeps the doubling from overflowing.
    const bool works = building.flags & game::building::HasWorkingArt &&
                       building.flags & (game::building::Producing | game::building::WorksOnce) &&
                       2 * std::int64_t{building.health} >= traits.maxHealth;
    const float on = busy ? 0 : 1;
    // At half health and 60% power, the speed is 0.65 * 0.6 = 0.39. The beam comes on once `night`
    // reaches about 0.37.
    const float speed = on * (0.3f + 0.7f * health) * power, work = works ? on : 0,
                beam = night_ >= 0.05f ? on : 0;
    // A building that already stands when first seen is in full motion at once. One under
    // construction starts from 0 and gathers speed when it is done.
    if (isNew && !busy) {
        state.speed = speed;
        state.run = on;
        state.work = work;
        state.beam = beam;
    } else {
        ease(state.speed, speed, step_, speed > state.speed ? 2.2f : 1.4f);
        ease(state.run, on, step_, 1.5f);
        ease(state.work, work, step_, 0.8f);
        ease(state.beam, beam, step_, 1.5f);
    }
    const double clock = std::fmod(clock_, 3600);
    const double gust =
        1 + 0.3 * std::sin(0.45 * clock + 0.7 * building.slot) * std::sin(0.17 * clock + building.side);
    // Adding up the speed lets it change without a jump in the angle, which multiplying the clock
    // by it would cause.
    state.rotor += static_cast<double>(step_ * state.speed);
    state.wind += static_cast<double>(step_ * state.run) * gust;
    state.dish += static_cast<double>(step_ * state.work);
    if (hasTurret) swayTurret(world, building, busy, clock, state);

    static const bool logs = isOne("VYR_LIFE_LOG");
    if (logs && world.ticks % 2 == 0 && step_ != 0)
        SDL_Log("life: side %d bld %d type %d clock %.3f dt %.4f speed %.2f phi %.3f wind %.3f dish %.3f "
                "turret %.3f idle %.1f",
                static_cast<int>(building.side), static_cast<int>(building.slot),
                static_cast<int>(building.type), clock, static_cast<double>(step_),
                static_cast<double>(state.speed), state.rotor, state.wind, state.dish,
                static_cast<double>(state.sway), static_cast<double>(state.idle));
}

// A turret with nothing to do looks around, each in its own time.
void BuildingLife::swayTurret(const game::World& world, const game::Building& building, bool busy,
                              double clock, State& state) const {
    // Compared before `facing` is overwritten: any turn of the turret starts the wait again.
    state.idle = building.turretFacing == state.facing ? state.idle + step_ : 0;
    state.facing = building.turretFacing;
    const bool hasPower =
        !world.templateOf(building).weaponsNeedPower || world.sides[building.side].powerPercent >= 100;
    if (hasPower && !busy && building.state == game::UnitState::Idle && state.idle > 3) {
        const double angle = 0.28 * clock + (mixed(building.side * 1000 + building.slot) & 255) * 0.0245;
        // The sum goes beyond 1 and is cut there, so the turret lingers at both ends of its look.
        const double look = std::clamp(0.25 * std::sin(2.3 * angle) + 1.5 * std::sin(angle), -1.0, 1.0);
        // The look grows from nothing at 3 idle seconds to its full half radian at 5.
        ease(state.sway, std::min((state.idle - 3) * 0.5f, 1.0f) * static_cast<float>(look) * 0.5f, step_,
             0.9f);
    } else {
        // Back to the front quickly. Easing alone would leave a tiny rest, hence the cut to 0.
        ease(state.sway, 0, step_, 0.08f);
        if (std::abs(state.sway) < 0.001f) state.sway = 0;
    }
}

float BuildingLife::angleOf(const Spinner& spinner, const State& state,
                            const game::Building& building) const {
    const double clock = std::fmod(clock_, 3600), own = static_cast<double>(phaseOf(building));
    // The whole turns are taken off in double, before the float loses the fine part of a large
    // angle: rate 5 and 100 units make 500 radians, which leave about 3.63.
    const auto turned = [&](double way) {
        return static_cast<float>(std::fmod(static_cast<double>(spinner.rate) * way, kTurn)) + spinner.phase;
    };
    switch (spinner.kind) {
    case Kind::Rotor: return turned(state.rotor) + static_cast<float>(own);
    case Kind::Anemometer: return turned(state.wind) + static_cast<float>(own);
    case Kind::Dish: return turned(state.dish);
    case Kind::Searchlight:
        // Sweeps up to 1.22 radians to either side, once in 10 seconds. As `beam` fades, the lamp
        // returns to its resting place.
        return state.beam * 1.22f * static_cast<float>(std::sin(clock * kTurn / 10 + own));
    case Kind::Vane:
        return state.run * static_cast<float>(0.16 * std::sin(0.9 * clock + own) +
                                              0.07 * std::sin(2.6 * clock + 1.7 * own)) +
               spinner.phase;
    case Kind::Flag: break;
    }
    // Wrapping at 1000 turns does not show in the wave: the factor 1.7 below makes 1700 whole
    // turns of it.
    const double k = spinner.chain, c = static_cast<double>(spinner.chainPhase),
                 n = std::fmod(state.wind * 7.5, 1000 * kTurn);
    const double gust =
        0.6 * std::sin(0.45 * clock + 0.7 * building.slot) * std::sin(0.17 * clock + building.side);
    // The swing grows along the chain: 0.1 for the first flag, 0.19 for the next, 0.34 from the
    // sixth below it on, all times the gust.
    const double strength = static_cast<double>(state.run) * std::clamp(1 + gust, 0.4, 1.6) *
                            (spinner.chain > 0 ? std::min(k, 6.0) * 0.03 + 0.16 : 0.1);
    const double wave = std::sin(-0.9 * k + n + c + own) + 0.35 * std::sin(2.1 * c + 1.7 * n - 1.3 * k);
    // The first flag turns into the wind and carries the others with it, so they must not add that
    // angle again.
    return (spinner.chain > 0 ? 0 : spinner.phase) + static_cast<float>(strength * wave);
}

int BuildingLife::pose(const game::World& world, const game::Building& building,
                       const formats::Model3D& model, std::size_t index, bool busy, bool hasTurret,
                       std::vector<float>& palette, float& turretSway) {
    turretSway = 0;
    const bool moves = index < models_.size() && !models_[index].spinners.empty();
    if (building.side >= states_.size() || (!moves && !hasTurret)) return -1;
    std::vector<State>& states = states_[building.side];
    // New buildings may have come since the last frame. A slot beyond the side's list makes at()
    // throw.
    if (states.size() <= building.slot) states.resize(world.sides[building.side].buildings.size());
    State& state = states.at(building.slot);
    updateState(world, building, busy, hasTurret, state);
    turretSway = state.sway;
    if (!moves) return -1;

    const Moving& moving = models_[index];
    std::vector<Mat4> turns;
    for (const Spinner& spinner : moving.spinners) {
        if (turns.size() == kMostSpinners) break;
        // Read from the right: to the node's own space, the turn, and back to its place. The
        // parent's matrix then carries the result along.
        const Mat4 local =
            spinner.rest * turnAbout(spinner.axis, angleOf(spinner, state, building)) * spinner.back;
        turns.push_back(spinner.parent >= 0 ? turns[static_cast<std::size_t>(spinner.parent)] * local
                                            : local);
        // With several searchlights, the first in the list is the one that is kept.
        if (spinner.kind == Kind::Searchlight && state.litFrame != frame_) {
            state.litFrame = frame_;
            state.searchlight = turns.back();
        }
    }
    const auto first = static_cast<int>(palette.size() / 16);
    // Every node gets a matrix, resting ones too, so a node's number is its offset from `first`.
    for (std::size_t node = 0; node < model.skeleton.nodes.size(); ++node) {
        const int spinner = node < moving.spinnerOfNode.size() ? moving.spinnerOfNode[node] : -1;
        const Mat4 m = spinner >= 0 && static_cast<std::size_t>(spinner) < turns.size()
                           ? turns[static_cast<std::size_t>(spinner)]
                           : Mat4::identity();
        palette.insert(palette.end(), m.m.begin(), m.m.end());
    }
    return first;
}

// The pointer leads into `states_`: it ends when beginFrame clears the list or pose enlarges it,
// so don't keep it.
const Mat4* BuildingLife::searchlight(const game::Building& building, std::size_t model, int node) const {
    if (model >= models_.size() || building.side >= states_.size() ||
        building.slot >= states_[building.side].size())
        return nullptr;
    const Moving& moving = models_[model];
    const State& state = states_[building.side][building.slot];
    if (state.litFrame != frame_ || state.type != building.type || state.created != building.creationTick)
        return nullptr;
    int spinner = node >= 0 && static_cast<std::size_t>(node) < moving.spinnerOfNode.size()
                      ? moving.spinnerOfNode[static_cast<std::size_t>(node)]
                      : -1;
    // Climbs from spinner to spinner, so what sits on a moving part of the lamp counts as well.
    while (spinner >= 0 && moving.spinners[static_cast<std::size_t>(spinner)].kind != Kind::Searchlight)
        spinner = moving.spinners[static_cast<std::size_t>(spinner)].parent;
    return spinner >= 0 ? &state.searchlight : nullptr;
}

} // namespace vyr::render3d
