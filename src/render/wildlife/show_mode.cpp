// For the developer: animals close to the middle of the view, a log of who is there, and a stage on which
// every kind shows what it can do.
#include "render/wildlife/wildlife.h"

#include "render/effects/effect_maths.h"
#include "switches/switches.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace vyr::render {

// Reads the developer's switches and directs the show. On a respawn runShow clears the stage and
// places specimens; on each frame it nudges the actors by setting states, timers and threats,
// which the usual updates in the same frame then act on. Its mouse act follows actClock_, which
// starts again with each new actor mouse, while the scorpion follows the common clock_. The
// switches are read on the first call and kept, so later changes go unnoticed. The census stands
// apart and also works outside the show.
const Wildlife::Switches& Wildlife::switches() {
    static const Switches read = [] {
        const auto text = [](SwitchName name) {
            const char* value = switchValue(name);
            return std::string(value ? value : "");
        };
        Switches s;
        const std::string mode = text("VYR_WILDLIFE_DEBUG");
        // Only the first character counts, and anything but 1 to 3 leaves the mode as it was.
        if (!mode.empty() && mode[0] >= '1' && mode[0] <= '3') s.mode = mode[0] - '0';
        s.show = text("VYR_WILDLIFE_SHOW");
        s.act = text("VYR_WILDLIFE_ACT");
        s.hawkHeight = text("VYR_WILDLIFE_HAWK_Z");
        // Whether there is a value matters, not what it says.
        s.log = switchValue("VYR_WILDLIFE_LOG") != nullptr;
        return s;
    }();
    return read;
}

// Hawks are kept, because addHawks looks after their number.
void Wildlife::placeSpecimens(Pt centre) {
    const Switches& s = switches();
    std::erase_if(critters, [](const Critter& c) { return c.kind != Kind::Hawk; });
    // Gives a reference into `critters`. Finish with it before the next add, which may move the
    // elements.
    const auto add = [&](Kind kind, float dx, float dy, float heading) -> Critter& {
        Critter c = make(kind, rnd());
        c.x = c.homeX = centre.x + dx;
        c.y = c.homeY = centre.y + dy;
        c.heading = heading;
        // So long that no state runs out by itself; the act decides what happens.
        c.timer = 1e9f;
        warmUp(c, 0.03f);
        // Set after the warm-up, so that the specimen starts its state afresh.
        c.age = 0;
        return critters.emplace_back(c);
    };
    if (s.shows("mouse")) {
        add(Kind::Mouse, -8, 3, 0.5f).actor = true;
        // Left out for "hop", where the actor has the stage to itself.
        if (s.act != "hop") add(Kind::Mouse, 9, -6, 2.4f);
    }
    actClock_ = 0;
    if (s.shows("scorpion")) {
        add(Kind::Scorpion, 10, 9, -2.2f);
        add(Kind::Scorpion, -15, -9, 0.3f).actor = true;
    }
    // With nothing named, bats come only when it is dark enough; once a show is named, shows
    // decides whatever the hour.
    if (s.show.empty() ? night_ > 0.3f : s.shows("bat")) {
        for (int i = 0; i < 4; ++i) {
            const float dx = 20 * chance() - 10, dy = 16 * chance() - 8;
            Critter& c = add(Kind::Bat, dx, dy, 0);
            c.homeX = c.fromX = centre.x;
            c.homeY = c.fromY = centre.y;
            c.radius = 26;
            c.cruiseZ = c.z = 12 + 10 * chance();
            c.targetX = c.x;
            c.targetY = c.y;
            c.state = Moving;
            c.speed = 60;
            c.phase = chance();
        }
    }
}

// Runs before the animals are updated, so what is set here takes effect in the same frame.
void Wildlife::runShow(float dt) {
    const Pt centre{(view_[0] + view_[2]) / 2, (view_[1] + view_[3]) / 2};
    if (respawn_) placeSpecimens(centre);
    respawn_ = false;
    bool acting = false;
    for (Critter& c : critters) {
        if (c.kind == Kind::Mouse) {
            acting = acting || c.actor;
            actMouse(c, centre, dt);
        } else if (c.kind == Kind::Scorpion && c.actor) {
            actScorpion(c);
        }
    }
    // The order of the tests matters: the clock runs only while there is no actor mouse and mice
    // are wanted. As each replacement sets it to 1.2, the next one comes 1.2 seconds after that
    // mouse is gone.
    if (acting || !switches().shows("mouse") || (spawnClock_ -= dt) > 0) return;
    // The last one has dug itself in.
    Critter c = make(Kind::Mouse, rnd());
    c.actor = true;
    c.x = centre.x + 14 * chance() - 12;
    c.y = centre.y + 12 * chance() - 5;
    c.heading = 1.5f * chance() - 0.6f;
    c.state = Emerging;
    // Wholly under the sand, from which Emerging brings it up.
    c.sink = 1;
    c.timer = 0.9f;
    c.timer2 = 0.05f;
    critters.push_back(c);
    spawnClock_ = 1.2f;
    actClock_ = 0;
}

// Only starts things off, by changing state, timer or threat. `resting` is taken before any
// change, so an act begins from a mouse that sits still.
void Wildlife::actMouse(Critter& c, Pt centre, float dt) {
    const std::string& act = switches().act;
    const bool resting = c.state == Idle && c.hop == NoHop;
    const auto become = [&](State state) {
        c.state = state;
        c.age = 0;
    };
    // Called on every frame of the alert, which sets the timer to 1 again and again and so holds
    // the state.
    const auto watch = [&](float dx, float dy) {
        c.timer = 1;
        c.threatX = centre.x + dx;
        c.threatY = centre.y + dy;
    };
    const auto flee = [&] {
        become(Fleeing);
        c.timer = 1;
        c.chain = c.scared = true;
        // The threat is put 70 pixels behind the mouse, so fleeing from it leads straight ahead.
        c.threatX = c.x - 70 * std::cos(c.heading);
        c.threatY = c.y - 70 * std::sin(c.heading);
    };
    if (!c.actor) {
        if (c.state == Idle && act != "hop") c.timer = 9;
        return;
    }
    actClock_ += dt;
    if (act == "hop") {
        if (c.state == Idle) c.timer = 9;
        // The clock counts only between hops, which gives half a second of rest after each.
        if (resting && (c.timer2 -= dt) <= 0) {
            actPoint_ = (actPoint_ + 1) % 6;
            // Six points, 60 degrees apart, on a flat ellipse. Point 3 is at 180 degrees: 12
            // pixels left of the centre and 2 below it.
            const float angle = static_cast<float>(actPoint_) * fx::kPi / 3;
            beginHop(c, centre.x - 2 + 10 * std::cos(angle), centre.y + 2 + 7 * std::sin(angle), 1.5f, 0.24f,
                     false);
            c.timer2 = 0.5f;
        }
    } else if (act == "still") {
        if (c.state == Idle) c.timer = 9;
    } else if (act == "alert") {
        if (c.state == Idle || c.state == Moving) become(Alert);
        if (c.state == Alert) watch(60, -80);
    } else if (act == "flee") {
        if (resting && actClock_ > 0.8f) flee();
    } else if (act == "dig") {
        if (resting && actClock_ > 1) {
            become(Hiding);
            c.timer2 = 0;
        }
    } else {
        // The full act: four seconds of its own life, then alert, and flight from the sixth
        // second. Flight starts from Alert alone, so it isn't set off again on the next frame.
        if (actClock_ > 4 && actClock_ < 6 && c.hop == NoHop && (c.state == Idle || c.state == Moving))
            become(Alert);
        if (c.state == Alert) {
            watch(70, -60);
            if (actClock_ >= 6 && c.hop == NoHop) flee();
        }
    }
}

// Repeats every nine seconds of clock_. At 14.5, t is 5.5 and the scorpion is put on alert; from
// 7.5 its timer is set to 0 to end that. The cap of 0.5 on Idle keeps it from resting long.
void Wildlife::actScorpion(Critter& c) const {
    const float t = std::fmod(clock_, 9.0f);
    if (t > 5 && t < 7.5f && (c.state == Idle || c.state == Moving)) {
        c.state = Alert;
        c.age = 0;
    }
    if (c.state == Alert)
        c.timer = t < 7.5f ? 0.5f : 0;
    else if (c.state == Idle)
        c.timer = std::min(c.timer, 0.5f);
}

void Wildlife::census(float dt) {
    if (debugMode_ == 0 && !switches().log) return;
    censusClock_ -= dt;
    if (censusClock_ > 0) return;
    censusClock_ = 2;
    // Indexed by Kind, as is `count`: the order must be that of the enumerators, and a new kind
    // needs room in both.
    constexpr const char* kNames[] = {"mouse", "hawk", "bat", "scorpion"};
    int count[4] = {};
    for (const Critter& c : critters) ++count[static_cast<std::size_t>(c.kind)];
    SDL_Log("Wildlife: %d mice, %d hawks, %d bats, %d scorpions; %zu grains; view %.0f,%.0f..%.0f,%.0f; "
            "night %.2f",
            count[0], count[1], count[2], count[3], grains.size(), static_cast<double>(view_[0]),
            static_cast<double>(view_[1]), static_cast<double>(view_[2]), static_cast<double>(view_[3]),
            static_cast<double>(night_));
    // A debug mode by itself gets the summary line; the list of animals needs the log switch.
    if (!switches().log) return;
    for (const Critter& c : critters)
        SDL_Log("Wildlife:   %s at %.0f,%.0f (cell %d,%d) z %.0f state %d",
                kNames[static_cast<std::size_t>(c.kind)], static_cast<double>(c.x), static_cast<double>(c.y),
                static_cast<int>(c.x / 32), static_cast<int>(c.y / 32), static_cast<double>(c.z), c.state);
}

} // namespace vyr::render
