/*
 * Turns the record that a network game starts from into translated label and value rows, and maps
 * a player's own speed to one of those on offer. Numbers from the record are clamped or given a
 * default before they pick a word, so an unexpected value still gives a row. The rows differ
 * between missions and skirmishes, and some appear only when the rule they belong to is on.
 */
#include "platform/multiplayer/game_rules.h"

#include "platform/base/settings.h"
#include "render/text/translate.h"

#include <algorithm>
#include <cstdlib>

namespace vyr::platform {

using render::tr;
using render::trf;

// Distance is measured in ticks per second, not in the setting's own numbers. On a tie the entry
// that stands earlier in kMpSpeeds wins.
int nearestMpSpeed(int gameSpeed) {
    const auto ticks = [](int speed) { return Settings::gameTicksPerSecond(speed); };
    return *std::ranges::min_element(kMpSpeeds, {},
                                     [&](int each) { return std::abs(ticks(each) - ticks(gameSpeed)); });
}

std::vector<std::string> wormWords() {
    // The order is the meaning: mpRulesRows uses the worms value of the record as an index into
    // this list.
    std::vector<std::string> words;
    for (const char* word : {"Off", "Low", "Medium", "High"}) words.emplace_back(render::trOf("Worms", word));
    return words;
}

std::vector<std::pair<std::string, std::string>> mpRulesRows(const game::MpStart& start) {
    std::vector<std::pair<std::string, std::string>> rows;
    const auto add = [&](const char* label, std::string value) {
        rows.emplace_back(tr(label), std::move(value));
    };
    // With two words, -1 gives the first and 5 the second. The list must hold at least one word.
    const auto choice = [](int index, std::initializer_list<const char*> words) {
        return std::string(tr(words.begin()[std::clamp(index, 0, static_cast<int>(words.size()) - 1)]));
    };
    const auto difficulty = [&] {
        // Only 0 and 2 are told apart; anything else reads as Normal.
        return choice(start.difficulty == 0 ? 0 : start.difficulty == 2 ? 2 : 1, {"Easy", "Normal", "Hard"});
    };
    // Fewer sides than people means that some share one: three players on two sides make a co-op
    // skirmish. A mission takes precedence over this.
    const bool mission = !start.mission.empty(), shared = start.humanSideCount() < start.humanCount();
    add("Mode", tr(mission ? "Co-op mission" : shared ? "Co-op skirmish" : "Versus"));
    add(mission ? "Mission" : "Map", mission ? start.mission : start.map);
    if (mission) {
        add("Difficulty", difficulty());
    } else {
        add("Starting credits", std::to_string(start.credits));
        add("Tech level", std::to_string(start.techLevel));
        add("Starting units",
            start.startingUnits == 0 ? tr("MCV only") : trf("MCV + %d", start.startingUnits));
        add("Worms", wormWords()[static_cast<std::size_t>(std::clamp(start.worms, 0, 3))]);
        add("Crates", choice(start.crates, {"Off", "On"}));
        add("AI difficulty", difficulty());
    }
    // The words below must stand in the order of kMpSpeeds: 80 is at index 2 and reads "Fast". A
    // speed outside the list is shown as its number.
    const auto* speed = std::ranges::find(kMpSpeeds, start.gameSpeed);
    add("Game speed", speed == kMpSpeeds.end() ? std::to_string(start.gameSpeed)
                                               : choice(static_cast<int>(speed - kMpSpeeds.begin()),
                                                        {"Slow", "Normal", "Fast", "Fastest"}));
    for (const RuleSwitch& rule : kRuleSwitches)
        add(rule.label, tr(start.rules & rule.bit ? rule.on : rule.off));
    add("Pauses per player",
        start.pausesPerPlayer < 0 ? tr("Unlimited") : std::to_string(start.pausesPerPlayer));
    // These three settings are shown only with the tactical pause rule on, unlike the pause count
    // above.
    if (start.rules & game::mprule::TacticalPause) {
        add("Who may pause", choice(start.pauseConsent, {"Anyone", "With consent"}));
        add("Longest pause", start.pauseMaxSeconds < 1 ? tr("No limit") : trf("%d s", start.pauseMaxSeconds));
        add("Orders while paused", choice(start.ordersWhilePaused, {"Not allowed", "Allowed"}));
    }
    add("Sync day/night", choice(start.startTime, {"Off", "Day", "Dusk", "Night", "Dawn"}));
    add("A leaver's side", choice(start.takeover, {"Stays idle", "Computer"}));
    add("Input delay",
        start.autoDelay ? tr("Adaptive") : trf("%u ticks", static_cast<unsigned>(start.inputDelay)));
    // A game that begins at tick 0 gets no such row.
    if (start.startTick) add("Resumed from a save", trf("tick %u", start.startTick));
    return rows;
}

} // namespace vyr::platform
