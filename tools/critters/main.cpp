// Writes a picture of every animal of the desert in ten poses, to look at: critter-sheet FILE.png [SCALE]
#include "render/wildlife/raster.h"
#include "render/wildlife/wildlife.h"

#include <SDL3/SDL.h>

#include <cstdio>
#include <cstdlib>
#include <functional>
#include <memory>

using vyr::render::Wildlife;

namespace {

// Draws a sheet with one row for each of four kinds of animal and one column for each pose. For
// every cell, main makes a critter, lets the kind's function set the fields that define the pose,
// runs the animation for a while and turns the result into a mesh. The rasteriser makes a sprite
// from that mesh, which is blended onto the sand-coloured sheet. The mesh and the rasteriser are
// shared by all cells, so the cells are drawn strictly one after another.
constexpr int kPoses = 10;

using Pose = std::function<void(Wildlife::Critter&, int)>;

// Hops, digging and looking out of the sand go with the pose's number.
void mouse(Wildlife::Critter& c, int i) {
    // The column at has two meanings: with a hop it goes to hopT and age is 0, without one it goes
    // to age and hopT is 0. The mouse coming out of the sand therefore has age 0.5, the one
    // landing has hopT 0.3.
    constexpr struct {
        Wildlife::State state;
        Wildlife::Hop hop;
        float at; // of the hop, or the seconds in this state
        float sink;
    } kMoments[kPoses] = {
        {Wildlife::Idle, Wildlife::NoHop, 0, 0},         {Wildlife::Alert, Wildlife::NoHop, 0, 0},
        {Wildlife::Moving, Wildlife::Crouch, 0.9f, 0},   {Wildlife::Moving, Wildlife::PushOff, 0.9f, 0},
        {Wildlife::Moving, Wildlife::Airborne, 0.2f, 0}, {Wildlife::Fleeing, Wildlife::Airborne, 0.5f, 0},
        {Wildlife::Moving, Wildlife::Airborne, 0.9f, 0}, {Wildlife::Moving, Wildlife::Landing, 0.3f, 0},
        {Wildlife::Hiding, Wildlife::NoHop, 0.7f, 0.3f}, {Wildlife::Emerging, Wildlife::NoHop, 0.5f, 0.64f}};
    const auto& moment = kMoments[i];
    c.state = moment.state;
    c.hop = moment.hop;
    c.hopT = moment.hop ? moment.at : 0;
    c.age = moment.hop ? 0 : moment.at;
    c.sink = moment.sink;
    // A parabola over the hop that is 0 at both ends and 3 in the middle; at 0.2 it gives 12 * 0.2
    // * 0.8 = 1.92.
    if (c.hop == Wildlife::Airborne) c.z = 3 * 4 * moment.at * (1 - moment.at);
    c.threatX = 50;
}

// Poses 0 to 2 circle with a roll of -0.5, 0 and 0.5 and a turn rate of the same sign. Pose 3
// glides without flapping, and 4 to 9 go through one wing beat in sixths.
void hawk(Wildlife::Critter& c, int i) {
    c.state = i < 3 ? Wildlife::Circling : Wildlife::GlidingOn;
    c.roll = i < 3 ? 0.5f * static_cast<float>(i - 1) : 0;
    c.turnRate = 0.3f * static_cast<float>(i < 3 ? i - 1 : 0);
    c.flaps = i < 4 ? 0 : 3;
    c.phase = static_cast<float>(i - 4) / 6;
}

// Eight poses share one wing beat in steps of an eighth; the last two have flaps at 0.
void bat(Wildlife::Critter& c, int i) {
    c.state = Wildlife::Moving;
    c.flaps = i < 8 ? 1 : 0;
    c.phase = static_cast<float>(i) / 8;
}

// The five states come round twice, the second time with the phase half a cycle further: Moving is
// shown at 0.2 and at 0.7.
void scorpion(Wildlife::Critter& c, int i) {
    constexpr Wildlife::State kStates[] = {Wildlife::Idle, Wildlife::Alert, Wildlife::Moving,
                                           Wildlife::Fleeing, Wildlife::Emerging};
    c.state = kStates[i % 5];
    c.phase = static_cast<float>(i) / 10;
    c.sink = c.state == Wildlife::Emerging ? 0.4f : 0;
}

} // namespace

int main(int argc, char** argv) {
    if (argc < 2) {
        std::fputs("critter-sheet FILE.png [SCALE]\n", stderr);
        return 2;
    }
    const float scale = argc > 2 ? std::strtof(argv[2], nullptr) : 9;
    // At the default scale of 9 a cell is 198 pixels wide and high and the sheet 1980 by 792.
    const int cell = static_cast<int>(22 * scale);
    const std::unique_ptr<SDL_Surface, decltype(&SDL_DestroySurface)> sheet(
        SDL_CreateSurface(cell * kPoses, cell * 4, SDL_PIXELFORMAT_ABGR8888), SDL_DestroySurface);
    if (!sheet) return 1;
    SDL_FillSurfaceRect(sheet.get(), nullptr, SDL_MapSurfaceRGB(sheet.get(), 205, 165, 105));

    // The index is also cast to Wildlife::Kind below, so the order here has to follow that enum.
    const Pose kinds[] = {mouse, hawk, bat, scorpion};
    vyr::render::WildRaster raster;
    vyr::render::WildMesh mesh;
    for (int kind = 0; kind < 4; ++kind) {
        for (int i = 0; i < kPoses; ++i) {
            // The number depends on the column alone, 977 to 986, so each run asks for the same
            // animals.
            Wildlife::Critter c =
                Wildlife::make(static_cast<Wildlife::Kind>(kind), static_cast<std::uint32_t>(977 + i));
            c.heading = 0.7f * static_cast<float>(i) + 0.4f;
            kinds[kind](c, i);
            // Age is put back before each of the 40 steps, so the animation can run for 1.2 in all
            // without carrying the state far past the moment chosen for the pose.
            const float age = c.age;
            for (int step = 0; step < 40; ++step) {
                c.age = age;
                Wildlife::animate(c, 0.03f, 0.03f * static_cast<float>(step));
            }
            mesh.clear();
            Wildlife::pose(c, mesh, 1);
            vyr::render::WildView view;
            // The bat and the scorpion are drawn at twice the scale of the other two.
            view.scale = scale * (kind == 0 || kind == 1 ? 1.0f : 2.0f);
            view.sun = {-0.45f, 0.75f, -0.48f};
            // The hawk and the bat are shown in the air, so they are neither cut off at the ground
            // nor given a shadow.
            if (kind == 1 || kind == 2) view.groundClip = false;
            if (kind == 1 || kind == 2) view.shadowStrength = 0;
            vyr::render::WildRaster::Sprite sprite;
            // Without a sprite the cell stays bare sand and the sheet goes on.
            if (!raster.body(mesh, view, 0, 0, sprite, 4096)) continue;
            // The surface borrows the sprite's pixels instead of copying them, so it is destroyed
            // within this round. SDL asks for a pointer that is not const, but a blit only reads
            // its source.
            SDL_Surface* picture =
                SDL_CreateSurfaceFrom(sprite.width, sprite.height, SDL_PIXELFORMAT_ABGR8888,
                                      const_cast<std::uint8_t*>(sprite.pixels), 4 * sprite.width);
            // Puts the sprite's origin, not its corner, in the middle of the cell: for column 2 at
            // scale 9 that is x = 495. A blit ignores the width and height given here.
            const SDL_Rect at{i * cell + cell / 2 - sprite.originX, kind * cell + cell / 2 - sprite.originY,
                              0, 0};
            SDL_BlitSurface(picture, nullptr, sheet.get(), &at);
            SDL_DestroySurface(picture);
        }
    }
    return SDL_SavePNG(sheet.get(), argv[1]) ? 0 : 1;
}
