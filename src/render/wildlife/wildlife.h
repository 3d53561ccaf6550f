// The small animals of the desert: mice, hawks, bats and scorpions around the visible part of the map. They
// are only for the eye. They read the world and never change it, they have their own random numbers, and the
// same map, views and frame times give the same animals. Positions and heights are in world pixels, times in
// seconds, headings in radians from the x axis.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

namespace vyr::game {
class World;
} // namespace vyr::game

namespace vyr::render {

struct WildMesh;

class Wildlife {
public:
    enum class Kind : std::uint8_t { Mouse, Hawk, Bat, Scorpion };

    // ---------------------------------------------------------------- What an animal is doing
    // Mice and scorpions; bats know Emerging, Moving and Hiding (back to the roost).
    enum State : std::uint8_t { Emerging, Idle, Moving, Alert, Fleeing, Hiding };
    enum HawkState : std::uint8_t { ToThermal, Circling, GlidingOn, Frightened = 4, AwayForNight };
    enum Hop : std::uint8_t { NoHop, Crouch, PushOff, Airborne, Landing };

    // ---------------------------------------------------------------- What its body does: names for `anim`
    struct Mouse {
        enum : std::uint8_t {
            BodyX,
            BodyY,
            BodyPitch,
            FootX, // where the hind toes are
            FootY,
            FootAngle,
            Squash, // shorter and thicker
            HeadPitch,
            HeadYaw,
            LeftEar, // tipped backwards
            RightEar,
            AlertEars, // forward and up
            TailBend,
            TailCurl,
            TailSway,
            PawReach, // the front paws go to the ground
            PawDig,   // a phase in cycles, like the next but one
            SitUp,
            FootDig,
        };
    };
    struct Hawk {
        enum : std::uint8_t { Beat, Flap, Tuck, TailSpread, TailTwist, HeadYaw, HeadPitch, WingCurl };
    };
    struct Bat {
        enum : std::uint8_t { Beat, Flap, Glide };
    };
    struct Scorpion {
        enum : std::uint8_t {
            Gait,
            Stride,
            TailCurl,
            TailSway,
            LeftPincer,
            RightPincer,
            PincerRaise,
            BodyRaise
        };
    };

    struct Critter {
        Kind kind = Kind::Mouse;
        std::uint8_t state = Idle;
        std::uint8_t hop = NoHop;
        bool chain = false; // the next hop may start straight out of the landing
        float x = 0, y = 0, z = 0;
        float heading = 0, pitch = 0, roll = 0;
        float size = 1;
        float sink = 0; // 0 above the ground, 1 under the sand or in the roost
        float life = 1; // 0: to be removed; a hawk's fades at the map's edge
        float targetX = 0, targetY = 0;
        float timer = 0;
        float timer2 = 0; // mouse: next hop or dig; hawk: next wing beats; bat: next turn
        float age = 0;    // in this state
        float hopT = 0;   // how far the hop's phase is, 0 to 1
        float hopDur = 0.1f, hopHeight = 3, hopDir = 0, airTime = 0.25f;
        float fromX = 0, fromY = 0; // where the hop began; a bat's roost
        float speed = 0, turnRate = 0;
        float homeX = 0, homeY = 0, radius = 100; // the middle and size of its range
        float circleDir = 1;
        float cruiseZ = 110;
        float phase = 0; // of gait or wing beat, in cycles
        float flaps = 0; // hawk: wing beats still to do; bat: 1 flapping, 0 gliding
        float vx = 0, vy = 0;
        float threatX = 0, threatY = 0; // what a mouse watches or flees
        float lookTimer = 0, twitchTimer = 0, rearTimer = 0, sniffTimer = 0;
        float lookYaw = 0, rear = 0, sniff = 0;
        std::array<float, 19> anim{};
        std::array<float, 19> animVel{}; // of the channels that swing
        int group = -1;                  // a bat's colony
        bool scared = false;             // a mouse that will dig itself in after its next flight
        bool scraped = false;            // its digging has left a mark
        bool actor = false;              // of the show mode
        std::uint32_t seed = 1;          // never 0
        std::uint32_t rng = 0;           // for its fidgets, which leave the others' random numbers alone

        float seedPart(int shift, std::uint32_t mask) const {
            return static_cast<float>(seed >> shift & mask);
        }
    };

    struct Grain { // of sand, or a puff of dust
        float x = 0, y = 0, z = 0;
        float vx = 0, vy = 0, vz = 0;
        float age = 0, life = 0;
        float size = 0;
        float shade = 1;
        bool puff = false;
        bool rock = false; // the colour of rock, not of sand
    };

    struct Mark {
        enum Kind : std::uint8_t { Scrape, Print };
        float x = 0, y = 0, heading = 0;
        float age = 0, life = 0;
        float size = 0;
        Kind kind = Scrape;
    };

    struct Pt {
        float x = 0, y = 0;
    };

    std::vector<Critter> critters;
    std::vector<Grain> grains; // at most 220
    std::vector<Mark> marks;   // at most 64, the oldest first
    double lastTime = -1;

    // ---------------------------------------------------------------- wildlife.cpp

    // Once a frame. `time` stands still while the game does; `view` is left, top, right and bottom in world
    // pixels; `night` goes from 0 to 1; `shroud`: it hides what is under it.
    void update(const game::World& world, double time, const float (&view)[4], float night, bool shroud);
    void reset(); // after a load
    static Critter make(Kind kind, std::uint32_t seed);
    static bool flies(const Critter& critter) {
        return critter.kind == Kind::Hawk || critter.kind == Kind::Bat;
    }

    // ---------------------------------------------------------------- surroundings.cpp

    bool visible(const game::World& world, const Critter& critter) const;
    // With `strict` only where nothing of the shroud is left.
    bool groundVisible(const game::World& world, float x, float y, bool strict) const;

    // ---------------------------------------------------------------- animation.cpp

    static void animate(Critter& critter, float dt, float clock);
    static float scale(const Critter& critter);
    static float reach(const Critter& critter);      // how far it extends, in world pixels
    static double poseLasts(const Critter& critter); // how long a pose looks right from afar, in seconds
    static float blobRadius(const Critter& critter); // of its ground shadow
    // Appends its mesh. `detail` goes from 0.25 to 1.
    static void pose(const Critter& critter, WildMesh& mesh, float detail);

    // ---------------------------------------------------------------- ground_animals.cpp

    static void beginHop(Critter& mouse, float x, float y, float height, float air, bool chained);
    // True while a hop goes on.
    static bool stepHop(Critter& mouse, float dt);

private:
    // What the developer's environment variables ask for.
    struct Switches {
        int mode = 0; // 1 and 2: animals near the middle of the view; 3: a show of all kinds
        std::string show, act, hawkHeight;
        bool log = false;
        bool shows(const char* kind) const { return show.empty() || show.find(kind) != std::string::npos; }
    };
    static const Switches& switches();
    bool showMode() const { return debugMode_ == 3; }

    std::uint32_t rnd();
    float chance(); // 0 to 1

    void seedFrom(const game::World& world);
    void addHawks(const game::World& world);
    void spawn(const game::World& world, bool full);
    Pt pickCell(const game::World& world, const int (&cells)[4]);
    void spawnMouse(const game::World& world, const int (&cells)[4], bool full);
    void spawnScorpion(const game::World& world, const int (&cells)[4], bool full);
    void spawnColony(const game::World& world, const int (&cells)[4], bool full);
    void removeGone();
    void warmUp(Critter& critter, float step) const;

    // surroundings.cpp
    bool blocked(const game::World& world, float x, float y) const;
    bool openSand(const game::World& world, int cellX, int cellY) const;
    bool bareRock(const game::World& world, int cellX, int cellY) const;
    // Bare rock beside a cliff: gives the cliff's cell.
    bool rockEdge(const game::World& world, int cellX, int cellY, int& outX, int& outY) const;
    bool clearCell(const game::World& world, int cellX, int cellY) const;
    bool inView(float x, float y, float margin) const;
    void gatherThreats(const game::World& world);
    float nearestThreat(float x, float y, Pt& threat) const; // its distance

    // ground_animals.cpp
    bool hopTowards(const game::World& world, Critter& mouse, float heading, float distance, float height,
                    float air, bool chained);
    void updateMouse(const game::World& world, Critter& mouse, float dt);
    void updateScorpion(const game::World& world, Critter& scorpion, float dt);

    // flight.cpp
    void pickThermal(const game::World& world, Critter& hawk, const Pt* danger);
    void updateHawk(const game::World& world, Critter& hawk, float dt);
    void updateBat(Critter& bat, float dt);

    // traces.cpp
    void addPuff(float x, float y, float z, float size, bool rock);
    void spray(const Critter& critter, float back, int count, float speed);
    void addMark(float x, float y, float heading, float size, Mark::Kind kind, float life);
    void ageTraces(float dt);

    // show_mode.cpp
    void runShow(float dt);
    void placeSpecimens(Pt centre);
    void actMouse(Critter& mouse, Pt centre, float dt);
    void actScorpion(Critter& scorpion) const;
    void census(float dt);

    std::vector<Pt> threats_;    // for those on the ground: units and explosions near the view
    std::vector<Pt> airThreats_; // for hawks: explosions and bullets, at most 512
    std::uint32_t rngState_ = 1;
    std::array<float, 4> view_{};
    float night_ = 0;
    bool shroud_ = true;
    bool respawn_ = true; // fill the view at once
    float spawnClock_ = 0;
    int mapWidth_ = 0, mapHeight_ = 0;
    int nextColony_ = 0;
    float clock_ = 0;
    float actClock_ = 0;
    int actPoint_ = 0;
    float censusClock_ = 0;
    int debugMode_ = 0;
};

} // namespace vyr::render
