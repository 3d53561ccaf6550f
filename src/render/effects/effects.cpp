// The store of all effects, its generator of chance, and the small services that everything else uses.
#include "render/effects/effects.h"

#include "game/world/world.h"
#include "render/effects/effect_maths.h"
#include "render/sprites/tile_atlas.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace vyr::render {

namespace {

// When a list is full, particles and events refuse the newcomer, flashes drop the one at the
// front, and scorches give up only a burnt spot. The treads fill a ring of fixed size instead.
constexpr std::size_t kMostParticles = 9000, kMostFlashes = 256, kMostScorches = 420, kTreads = 8192,
                      kMostEvents = 2048;
constexpr Colour kSandColour = 0xff6ea0c8; // of the ground off the map

// The budget treats these more harshly than sparks or glows. Anything drawn as a streak or with a
// length is left out, whatever its texture.
constexpr bool isSoft(const Particle& p) {
    return p.blend == EffectBlend::Alpha &&
           (p.tex == Tex::Smoke || p.tex == Tex::Print || p.tex == Tex::Fireball) && p.length <= 0 &&
           !p.streak;
}

} // namespace

// Both the renderer and the templates are only referred to, so they must outlive this object.
Effects::Effects(SDL_Renderer* renderer, const formats::Templates& templates)
    : renderer_(renderer), templates_(templates) {
    buildTextures();
    buildCraterTexture();
    classify();
    particles_.reserve(kMostParticles);
    // Resized, not reserved: a serial is turned straight into an index modulo this size, so all
    // the slots must exist before the first tread is laid.
    treads_.resize(kTreads);
}

// Entries 9 and 13 of each of the 16 house rows become the body and the glow of its gas. Each
// channel is pushed away from the mean, then brightened: for the body, a red of 120 with a mean of
// 70 gives (50 * 1.5 + 70) * 1.05, about 152.
void Effects::setHouseColours(const HouseColours& colours) {
    const auto tinted = [](Colour from, float saturation, float brightness) {
        const float mean = static_cast<float>(redOf(from) + greenOf(from) + blueOf(from)) / 3;
        const auto mix = [&](std::uint8_t value) {
            return ((static_cast<float>(value) - mean) * saturation + mean) * brightness + 0.5f;
        };
        return fx::colourOf(mix(redOf(from)), mix(greenOf(from)), mix(blueOf(from)));
    };
    for (std::size_t house = 0; house < gasBodies_.size(); ++house) {
        gasBodies_[house] = tinted(colours[house][9], 1.5f, 1.05f);
        gasGlows_[house] = tinted(colours[house][13], 1.4f, 1.08f);
    }
}

// Forgets what was seen and shown, but keeps the settings, the clock, the gas colours and the
// state of the generator, so chance goes on where it was.
void Effects::reset() {
    particles_.clear();
    pending_.clear();
    looks_.clear();
    lights_.clear();
    marks_.clear();
    tailLights_.clear();
    flashes_.clear();
    scorches_.clear();
    fires_.clear();
    // Assigned, not cleared, so that the ring keeps its full size. Blank treads have serial 0,
    // which stands for none.
    treads_.assign(kTreads, {});
    lastTread_ = 0;
    beams_.clear();
    wrecks_.clear();
    taken_.clear();
    vents_.clear();
    spiceAims_.clear();
    grenadeAims_.clear();
    blooms_.clear();
    bloomsSeen_ = {};
    worms_.clear();
    burnSites_.clear();
    deathPoints_.clear();
    hulks.clear();
    dropIns_.clear();
    landings.clear();
    assemblies_.clear();
    events.clear();
    for (std::size_t side = 0; side < 8; ++side) {
        explosionsSeen_[side].clear();
        projectilesSeen_[side].clear();
        unitVisuals_[side].clear();
        lastShots_[side].clear();
    }
    primed_ = false;
    trauma_ = shakeX = shakeY = blastLoad_ = busy_ = 0;
    particleCount = 0;
    hasHaze = false;
}

// The pointer leads into the side's vector, so it must not be kept across a reset or anything that
// makes the vector grow.
const Effects::UnitVisual* Effects::unitVisual(int side, int slot) const {
    if (side < 0 || side >= 8 || slot < 0) return nullptr;
    const auto& visuals = unitVisuals_[static_cast<std::size_t>(side)];
    const auto index = static_cast<std::size_t>(slot);
    return index < visuals.size() && visuals[index].type >= 0 ? &visuals[index] : nullptr;
}

// --- Chance and room ---------------------------------------------------------------------------------------

float Effects::rnd() {
    // A 32-bit xorshift. The state must start at something other than 0, as it would stay 0 for
    // good; from any other start it never gets there.
    random_ ^= random_ << 13;
    random_ ^= random_ >> 17;
    random_ ^= random_ << 5;
    // The upper 24 bits fit a float exactly, so the result can be 0 but stays just below 1.
    return static_cast<float>(random_ >> 8) * 0x1p-24f;
}

Effects::Way Effects::anyWay() {
    const float angle = fx::kTurn * rnd();
    return {std::cos(angle), std::sin(angle)};
}

// Works on a copy because the budget may shrink, fade or shorten the particle. Outside a
// BudgetScope, or at the Cinematic level, the budget is not asked at all and its counter stands
// still.
void Effects::add(const Particle& particle) {
    if (particles_.size() >= kMostParticles) return;
    Particle kept = particle;
    if (fedDepth_ > 0) kept.flags |= Particle::kFed3d;
    if (budgetDepth_ <= 0 || level == Cinematic || passesBudget(kept)) particles_.push_back(kept);
}

void Effects::addGlow(Particle::Vector at, float life, std::array<float, 2> size,
                      std::array<Colour, 2> colour, float age) {
    add({.at = at, .age = age, .life = life, .size = size, .colour = colour, .blend = EffectBlend::Additive});
}

// Without the 3D look nothing is gathered here.
void Effects::note(const FxEvent& event) {
    if (cinematicFeed && events.size() < kMostEvents) events.push_back(event);
}

// Where much burns, soft smoke is thinned, shortened and faded.
bool Effects::passesBudget(Particle& p) {
    const bool soft = isSoft(p);
    // Clean behaves as if at least 0.7 busy, even when little is going on.
    const float pressure = level == Clean ? std::max(busy_, 0.7f) : busy_;
    if (soft || p.tex == Tex::Glow || p.tex == Tex::Chunk) {
        // At a pressure of 0.7 this keeps 0.615, so about 38 of 100 are dropped.
        const float keep = 1 - 0.55f * pressure;
        if (keep < 0.999f) {
            // A hashed counter decides, not rnd(), so thinning by itself draws nothing from the
            // generator.
            const std::uint32_t hash = lowbias32(++budgetCounter_ * 0x9e3779b1u);
            if (static_cast<float>(hash & 0xffffff) * 0x1p-24f > keep) return false;
        }
    }
    if (soft || (p.tex == Tex::Fireball && p.blend == EffectBlend::Alpha)) {
        // Outside Clean the cap falls from 3 at busy_ 0 to 1.2 at busy_ 1. Only lifeCap is set;
        // the particle's own life stays as it was.
        const float cap = level == Clean ? 1 : 3 - 1.8f * busy_;
        if (cap < p.life) p.lifeCap = cap;
    }
    if (soft && p.tex != Tex::Fireball && pressure > 0) {
        // 0.79 is what the other formula gives at 0.7, so the size does not jump when Clean passes
        // that point.
        const float size = level == Clean && busy_ <= 0.7f ? 0.79f : 1 - 0.3f * busy_;
        const float alpha = 1 - 0.4f * pressure;
        for (float& end : p.size) end *= size;
        for (Colour& end : p.colour) end = fx::faded(end, alphaOf(end) * alpha + 0.5f);
    }
    return true;
}

// Falls in steps, at 3600 and 6000 particles, well before add() starts to refuse them at 9000.
float Effects::load() const {
    return particles_.size() <= 3600 ? 1.0f : particles_.size() <= 6000 ? 0.7f : 0.45f;
}

// --- Lights, scorches and shakes ---------------------------------------------------------------------------

void Effects::addFlash(float x, float y, float z, float radius, Colour colour, float life, float rise) {
    // New flashes go to the back, so the front one was added first.
    if (flashes_.size() >= kMostFlashes) flashes_.erase(flashes_.begin());
    // The least life keeps it above 0, so age can be divided by it. Like particles, a flash
    // remembers whether it was added within a FedScope that was feeding the 3D look.
    flashes_.push_back({x, y, z, radius, colour, 0, std::max(life, 0.02f), rise, fedDepth_ > 0});
}

// The oldest burnt spot makes room for a new mark.
Effects::Scorch* Effects::addScorch(float x, float y, float size, float life, ScorchKind kind, float strength,
                                    Colour colour) {
    // Relies on the order of ScorchKind: only Scorch and FireScorch may be pushed out. If the list
    // holds none of them, the new mark is refused and the caller gets null.
    if (scorches_.size() >= kMostScorches) {
        const auto oldest = std::ranges::find_if(
            scorches_, [](const Scorch& scorch) { return scorch.kind <= ScorchKind::FireScorch; });
        if (oldest == scorches_.end()) return nullptr;
        scorches_.erase(oldest);
    }
    const float angle = fx::kTurn * rnd();
    // Goes through a signed integer first, since converting a negative float straight to an
    // unsigned one is undefined. Mixing in random_ lets two marks on the same spot differ.
    const auto place = static_cast<std::uint32_t>(static_cast<std::int64_t>(7 * x + 131 * y));
    scorches_.push_back({x, y, size, angle, 0, life, kind, lowbias32(place) ^ random_, strength, colour});
    // Good only until the list changes again; a later mark may move or erase it.
    return &scorches_.back();
}

void Effects::addLight(float x, float y, float size, Colour colour, bool smooth, float height) {
    lights_.push_back({x, y, size, colour, smooth, false, height});
}

// The view shakes less the further away it happens.
void Effects::addTrauma(const Frame& frame, float x, float y, float amount) {
    // The size of the view in world pixels, so zooming in narrows the range in which a blast is
    // felt.
    const float w = static_cast<float>(frame.w) / frame.camera.zoom,
                h = static_cast<float>(frame.h) / frame.camera.zoom;
    const float distance = std::hypot(frame.camera.x + w / 2 - x, frame.camera.y + h / 2 - y);
    // With a longer side of 800, the full amount counts up to 160 from the middle of the view, 0.2
    // of it at 800, and nothing from 960 on.
    const float near = fx::clamp01(1.2f - distance / std::max(w, h));
    // The sum stops at 1, and the outer maximum keeps a call from ever lowering the shake.
    trauma_ = std::max(trauma_, std::min(trauma_ + near * amount, 1.0f));
}

// --- Colours and places ------------------------------------------------------------------------------------

Colour Effects::gasBody(int colourSlot) const {
    // A colour of 0 counts as not set, so slots out of range and houses without colours yet both
    // get the green below.
    const Colour known =
        colourSlot >= 0 && colourSlot < 16 ? gasBodies_[static_cast<std::size_t>(colourSlot)] : 0;
    return known ? known : 0xff78af5a;
}

Colour Effects::gasGlow(int colourSlot) const {
    const Colour known =
        colourSlot >= 0 && colourSlot < 16 ? gasGlows_[static_cast<std::size_t>(colourSlot)] : 0;
    return known ? known : 0xffcdf5b9;
}

Colour Effects::terrainColour(const Frame& frame, float x, float y) {
    // Cells are 32 pixels wide, so x = 70 falls in column 2.
    const game::Cell* cell = frame.world.cellAt(static_cast<int>(x) >> 5, static_cast<int>(y) >> 5);
    if (!cell) return kSandColour;
    int red = 0, green = 0, blue = 0;
    // Four spots towards the corners are averaged, so that one odd pixel does not decide the
    // colour.
    for (const auto& [px, py] : {std::pair{6, 6}, {24, 6}, {6, 24}, {24, 24}}) {
        const Colour pixel = frame.atlas.pixel(cell->tile, px, py);
        red += redOf(pixel);
        green += greenOf(pixel);
        blue += blueOf(pixel);
    }
    return rgba(red >> 2, green >> 2, blue >> 2);
}

std::uint32_t Effects::cellFlags(const game::World& world, float x, float y) {
    const game::Cell* cell = world.cellAt(static_cast<int>(x) >> 5, static_cast<int>(y) >> 5);
    return cell ? cell->flags : 0;
}

Effects::Box Effects::footprintBox(int type, std::uint32_t* mask) const {
    const formats::BuildingTemplate& traits = templates_.building(type);
    // Each row of the footprint takes four bits, the lowest being the left column of the top row.
    // The placement mask steps in when no cell is marked as occupied.
    const std::uint32_t cells = (traits.occupiedMask ? traits.occupiedMask : traits.placementMask) & 0xffff;
    // A caller gets at least one cell, even where the box has to be taken from the picture's size.
    if (mask) *mask = cells ? cells : 1;
    if (!cells)
        return {0, 0, static_cast<float>(std::max(traits.pixelWidth >> 5, 1) * 32),
                static_cast<float>(std::max(traits.pixelHeight >> 5, 1) * 32)};
    // Lays the four rows over each other to find the columns in use. A mask of 0x0660 gives 6, so
    // left is 1 and right is 3; its lowest and highest bits, 5 and 10, give top 1 and bottom 3, a
    // box from 32 to 96 both ways.
    const std::uint32_t columns = (cells | cells >> 4 | cells >> 8 | cells >> 12) & 15;
    const int left = std::countr_zero(columns), right = 32 - std::countl_zero(columns);
    // Needs a mask other than 0, which the return above ensures.
    const int top = std::countr_zero(cells) / 4, bottom = (31 - std::countl_zero(cells)) / 4 + 1;
    return {static_cast<float>(left * 32), static_cast<float>(top * 32), static_cast<float>(right * 32),
            static_cast<float>(bottom * 32)};
}

} // namespace vyr::render
