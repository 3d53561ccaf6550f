// What is played in a lobby: the host decides, everybody sees it.
#include "game/missions/coop.h"
#include "net/clock.h"
#include "platform/menu/menu.h"
#include "platform/menu/net/lobby_pages.h"
#include "platform/multiplayer/game_rules.h"
#include "platform/options/option_rows.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace vyr::platform {

using net::LobbyMode;
using render::tr;
using render::trf;

namespace {

// In stage units, which at() turns into screen positions. A step is one unit more than a row's
// height, and that is the gap between rows.
constexpr float kLeft = 434, kWidth = 176, kHeight = 17, kStep = 18;

// Rows of the list: choices for the host, words for the others.
struct Rows {
    // One list is built per frame. Each row is drawn at y and moves it on, and changed collects
    // whether the host altered anything; it is never cleared, so the caller can read it once at
    // the end.
    Ui& ui;
    float scale;
    bool editable;
    // Passed in because this struct stands outside LobbyPages, whose at() is private.
    std::function<SDL_FRect(float, float, float, float)> at;
    float y;
    bool changed = false;

    // Where both are too long for the row, the label gets its share.
    void words(const std::string& label, const std::string& value, float share = 0.58f) {
        // Does not move y on: who calls this directly adds the step himself.
        const SDL_FRect r = at(kLeft, y, kWidth, kHeight);
        const float room = r.w - 14 * scale, labelWidth = ui.textWidth(label, scale);
        // With room 160, a label of 120 and a value of 100, the label gets the larger of 60 and
        // 92.8 and leaves 67.2 for the value. With a value of 30 the label may have 130, needs
        // 120, and both fit.
        const float labelRoom =
            std::max(room - ui.textWidth(value, scale), std::min(labelWidth, share * room));
        const auto text = [&](const std::string& words, float width, float x, Colour colour, Align align) {
            // First smaller letters, then an ellipsis for what is still too long.
            const float size = ui.scaleWithin(words, width, scale);
            ui.text(ui.ellipsize(words, width, size), x, r.y + (r.h - ui.textHeight(size)) / 2, colour, size,
                    align);
        };
        text(label, labelRoom, r.x + 4 * scale, theme::kDim, Align::Left);
        text(value, room - std::min(labelWidth, labelRoom), r.x + r.w - 4 * scale, theme::kText,
             Align::Right);
    }
    // Returns the index that holds now.
    int choice(const char* label, int index, const std::vector<std::string>& texts) {
        SDL_FRect row = at(kLeft, y, kWidth, kHeight);
        if (editable) {
            const float height = ui.choiceHeight(row, tr(label), texts);
            // The control may need more than one row's height. The ratio carries that over from
            // pixels to stage units: at double height y moves 17 here and 18 below.
            y += kHeight * (height / row.h - 1);
            row.h = height;
            changed |= ui.choice(row, tr(label), index, texts);
        } else {
            // Nobody can correct the value here, so an index outside the list shows as a question
            // mark instead of reading past its end.
            words(tr(label), index >= 0 && index < std::ssize(texts) ? texts[index] : "?");
        }
        y += kStep;
        return index;
    }
    void flag(const char* label, bool& value, const char* off = "Off", const char* on = "On") {
        value = choice(label, value, trList({off, on})) == 1;
    }
    // For rules whose value must come from a table: the position in the table is what the row
    // shows. The texts need one entry per value, in the same order, and "otherwise" is the
    // position for a value the table lacks.
    template<std::size_t kCount>
    void number(const char* label, int& value, const std::array<int, kCount>& values, int otherwise,
                const std::vector<std::string>& texts) {
        const auto* known = std::ranges::find(values, value);
        const int shown = known == values.end() ? otherwise : static_cast<int>(known - values.begin());
        value = values[choice(label, shown, texts)]; // what is shown holds, once anything is changed
    }
};

// On a tie the entry that comes first in the table wins.
int nearest(int credits) {
    return *std::ranges::min_element(kMpCredits, {}, [&](int entry) { return std::abs(entry - credits); });
}

// Each row takes its value from the settings and writes back what it shows. That is harmless for a
// viewer, since the settings are a copy that rulesPanel() passes on only after a change.
void mapRules(Rows& rows, net::LobbySettings& s) {
    std::vector<std::string> credits, units{tr("MCV only")};
    for (const int amount : kMpCredits) credits.push_back(std::to_string(amount));
    // Starts at 1 because the first entry has its own words above. The list must end up as long as
    // kMpUnits.
    for (std::size_t i = 1; i < kMpUnits.size(); ++i) units.push_back(trf("MCV + %d", kMpUnits[i]));
    // Snapped to the table first, so the lookup in the next row finds it and its fallback is not
    // needed.
    s.credits = nearest(s.credits);
    rows.number("Starting credits", s.credits, kMpCredits, 0, credits);
    // Levels run from 1 to 7, positions from 0 to 6: a stored 9 is clamped to 7, shown at position
    // 6 and written back as 7.
    s.techLevel =
        1 + rows.choice("Tech level", std::clamp(s.techLevel, 1, 7) - 1, {"1", "2", "3", "4", "5", "6", "7"});
    rows.number("Starting units", s.startingUnits, kMpUnits, 3, units);
    s.worms = rows.choice("Worms", std::clamp(s.worms, 0, 3), wormWords());
    rows.flag("Crates", s.crates);
    s.difficulty =
        rows.choice("AI difficulty", std::clamp(s.difficulty, 0, 2), trList({"Easy", "Normal", "Hard"}));
}

void commonRules(Rows& rows, net::LobbySettings& s) {
    rows.number("Game speed", s.gameSpeed, kMpSpeeds, 3, trList({"Slow", "Normal", "Fast", "Fastest"}));
    for (const RuleSwitch& rule : kRuleSwitches) {
        // Each switch sets or clears its own bit and leaves the others alone: with bit 4, rules of
        // 5 become 1 when it is turned off.
        bool on = s.rules & rule.bit;
        rows.flag(rule.label, on, rule.off, rule.on);
        s.rules = on ? s.rules | rule.bit : s.rules & ~rule.bit;
    }
    rows.number("Pauses per player", s.pausesPerPlayer, kMpPauses, 2, {"0", "1", "3", "5", tr("Unlimited")});
    // Read after the switches above have been applied. While these rows are hidden, their values
    // stay as they were.
    if (s.rules & game::mprule::TacticalPause) {
        rows.flag("Who may pause", s.pauseConsent, "Anyone", "With consent");
        rows.number("Longest pause", s.pauseMaxSeconds, kMpPauseSeconds, 0,
                    {tr("No limit"), trf("%d s", 30), trf("%d s", 60)});
        rows.flag("Orders while paused", s.ordersWhilePaused, "Not allowed", "Allowed");
    }
    // A start time of 0 means no sync, and 1 to 4 are the times in the list. Turning sync on finds
    // 0, which the clamp makes 1, so it begins with "Day".
    bool synced = s.startTime != 0;
    rows.flag("Sync day/night", synced);
    if (synced)
        s.startTime =
            static_cast<std::uint8_t>(1 + rows.choice("Start time", std::clamp<int>(s.startTime, 1, 4) - 1,
                                                      trList({"Day", "Dusk", "Night", "Dawn"})));
    else
        s.startTime = 0;
    // "Computer" comes first in the list, so the position is the reverse of the flag.
    s.takeover = rows.choice("A leaver's side", s.takeover ? 0 : 1, trList({"Computer", "Stays idle"})) == 0;
}

// Explains why a mode is not on offer; coopRows() asks only for those. Each mode keeps its code in
// a field of its own.
std::string coopReason(const net::LobbySettings& s, int mode) {
    const int code = mode == 1 ? s.allyReason : mode == 2 ? s.ownBaseReason : s.coopHint;
    const auto [format, limit] = game::coopReasonWords(static_cast<game::CoopReason>(code));
    return trf(format, static_cast<int>(s.ownBaseReasonValue), limit);
}

} // namespace

// A new game, or one of the saved ones. Returns where the next row begins.
float LobbyPages::savedGameRow(float y) {
    const std::uint64_t now = net::clockMs();
    // The page is drawn in each frame, but the saves are listed again only after three seconds. 0
    // means that they have not been read yet.
    if (savesReadAt_ == 0 || now - savesReadAt_ > 3000) {
        saves_ = listMpSaves(saves_);
        savesReadAt_ = now;
    }
    std::vector<std::string> texts{tr("New game")};
    int index = 0;
    for (std::size_t i = 0; i < saves_.size(); ++i) {
        const MpSaveEntry& save = saves_[i];
        // A save that cannot be used is still listed, by its bare name, so that choosing it can
        // tell why.
        texts.push_back(save.ok ? trf("%s (tick %u)",
                                      (save.meta.title.empty() ? save.name : save.meta.title).c_str(),
                                      save.meta.tick)
                                : save.name);
        // One more than its place among the saves, as "New game" is 0. Read from the lobby in each
        // frame, so after a failed choice the row shows again what really holds.
        if (save.ok && save.id == connect_->lobby().settings.savedGame) index = static_cast<int>(i) + 1;
    }
    if (ui_.choice(at(kLeft, y, kWidth, kHeight), tr("Game"), index, texts)) {
        std::string error;
        // No save means a new game, which goes to hostLoad() as an empty path. A broken one is not
        // loaded at all; its own error is shown.
        const MpSaveEntry* save = index > 0 ? &saves_[index - 1] : nullptr;
        if (save && !save->ok)
            error = save->error;
        else
            connect_->hostLoad(save ? save->path : "", error);
        if (!error.empty()) menu_.showNotice(trf("Cannot load that saved game: %s", error.c_str()));
    }
    return y + kStep;
}

// As short as the row: "Velantis 4a" of "Velantis - Mission 4a".
static std::string shortMissionTitle(std::string title) {
    // The longer pattern has to come first, because the short one is part of it: the short one
    // alone would make "Velantis Mission 4a". It serves titles without the word "Mission" in this
    // player's language.
    for (const std::string& between : {std::string(" - ") + tr("Mission") + " ", std::string(" - ")})
        if (const std::size_t found = title.find(between); found != std::string::npos)
            return title.replace(found, between.size(), " ");
    return title;
}

// In this player's language if he has the game too.
std::string LobbyPages::missionTitle(const net::LobbySettings& settings) {
    const auto own = std::ranges::find(games_.missions(), settings.mission, &MpMission::name);
    return own == games_.missions().end() ? settings.missionTitle : own->label;
}

std::string LobbyPages::gameTitle(const net::LobbySettings& settings) {
    if (settings.mode == LobbyMode::CoopMission) return shortMissionTitle(missionTitle(settings));
    // His own title if he has the map, else the one sent with the settings, and the file name as a
    // last resort.
    const auto own = std::ranges::find(games_.maps(), settings.map, &MpMap::mapFile);
    if (own != games_.maps().end()) return own->title;
    return settings.mapTitle.empty() ? settings.map : settings.mapTitle;
}

// Beside the row that names the mission: its whole title and how its briefing begins.
void LobbyPages::missionPanel(const net::LobbySettings& settings, float rowTop, float s) {
    constexpr std::size_t kLongest = 420; // bytes
    const MissionInfo* info = games_.missionInfo(settings.mission);
    const std::string title = missionTitle(settings);
    std::string text = info ? info->briefing : "";
    // Cuts at the last space within the first 420 bytes, so neither a word nor a character of
    // several bytes is split. A text without any space there stays whole.
    if (text.size() > kLongest) text = text.substr(0, text.rfind(' ', kLongest - 1)) + "...";
    const float t = menu_.bodyScale_, width = 230 * s, inner = width - 16 * s;
    // Both texts are measured first without drawing, since the panel's height depends on them. The
    // briefing is held to six lines.
    const float titleHeight = ui_.wrapped(title, {0, 0, inner, 1000}, theme::kAccent, t, 0, false).height;
    const float textHeight =
        text.empty() ? 0
                     : std::min(ui_.wrapped(text, {0, 0, inner, 1000}, theme::kText, t, 0, false).height,
                                6 * (3 * t + ui_.textHeight(t)));
    // The same rectangle as in rulesPanel(); if one is moved, the other must follow.
    const SDL_FRect rules = at(428, 56, 196, 302);
    SDL_FRect panel{rules.x - width - 6 * s, std::max(rules.y, rowTop), width,
                    14 * s + titleHeight + (text.empty() ? 0 : 6 * s + textHeight)};
    // Begins level with the mission's row, though not above the rules, and moves up if it would
    // reach below 360 on the stage.
    panel.y = std::min(panel.y, at(0, 360, 0, 0).y - panel.h);
    ui_.panel(panel, 0xf60d141e);
    ui_.outline(panel, theme::kAccent);
    const float x = panel.x + 8 * s, y = panel.y + 7 * s;
    ui_.wrapped(title, {x, y, inner, titleHeight}, theme::kAccent, t);
    if (!text.empty()) ui_.wrapped(text, {x, y + titleHeight + 6 * s, inner, textHeight}, theme::kText, t);
}

// Works on a copy of the settings: the rows write into it in each frame, and it reaches the host's
// lobby at the end only if something was changed. Players who joined go through the same code with
// rows they cannot edit.
void LobbyPages::rulesPanel(const View& view) {
    const SDL_FRect panel = at(428, 56, 196, 302);
    ui_.panel(panel, theme::kPanel);
    net::LobbySettings settings = view.state.settings;
    const bool mission = settings.mode == LobbyMode::CoopMission;
    games_.preview(settings, at(434, 60, 184, 92));

    const float unit = menu_.stageScale_, t = menu_.bodyScale_;
    // The scroll area needs a height before the rows are drawn, so the last frame's is used, and a
    // guess the first time. That guess may cut rulesScroll short, which is why the wanted position
    // is kept and put back below.
    const bool measured = rulesHeight_ > 0;
    const float wanted = rulesScroll;
    const float height = std::max(rulesHeight_, mission ? 342.0f : 396.0f);
    const float top = ui_.beginScroll(at(432, 156, 186, 198), rulesScroll, height * unit, 4 * unit);
    // Back from pixels to stage units, in which the rows count.
    const float start = (top - menu_.stageY_) / unit;
    Rows rows{.ui = ui_,
              .scale = view.scale,
              .editable = view.hosts && settings.savedGame == 0,
              .at = [this](float x, float y, float w, float h) { return at(x, y, w, h); },
              .y = start};
    if (view.hosts) rows.y = savedGameRow(rows.y);
    // Choosing a save may have replaced the lobby's settings during this frame. The copy is then
    // out of date and must not be written over them.
    const bool replaced = connect_->lobby().settings.savedGame != settings.savedGame;
    if (settings.savedGame != 0) {
        const std::string text =
            trf("Saved game: %s, tick %u", settings.savedName.c_str(), settings.savedTick);
        rows.y += ui_.wrapped(text, at(436, rows.y, 172, 200), theme::kAccent, t).height / unit + 4;
    }
    const SDL_FRect gameRow = at(kLeft, rows.y, kWidth, kHeight);
    const std::string name = gameTitle(settings);
    if (!rows.editable)
        rows.words(tr(mission ? "Mission" : "Map"), name, 0.3f);
    else if (ui_.button(gameRow, trf("%s: %s", tr(mission ? "Mission" : "Map"), name.c_str()))) {
        // The page opens on the row chosen last.
        aside = mission ? Aside::Missions : Aside::Maps;
        pickerRow_ = games_.chosen(mission);
        pickerScroll_ = 0;
    }
    const bool pointed = mission && ui_.hovered(gameRow);
    rows.y += kStep;
    if (const auto map = std::ranges::find(games_.maps(), settings.map, &MpMap::mapFile);
        !mission && map != games_.maps().end() && map->community) {
        const SDL_FRect place = at(kLeft, rows.y, 0, 0);
        ui_.text(tr("Community map"), place.x + 4 * view.scale, place.y, theme::kDim, t);
        rows.y += 12;
    }
    // coopRows() builds a list of its own, so position and change are handed over and back.
    if (mission)
        rows.y = coopRows(view, settings, rows.y, rows.editable, rows.changed);
    else
        mapRules(rows, settings);
    commonRules(rows, settings);
    // Has to be read before the next row: if only the file switch was pressed, changed becomes
    // true but confirm stays false.
    const bool confirm = rows.changed; // the rules of play; how files are sent concerns nobody's readiness
    rows.flag("Send missing files automatically", settings.autoSendFiles);
    // No shorter than what is shown: a rule that takes others away stays where it was pressed.
    rulesHeight_ = std::max(rows.y - start + 4, std::min(height, rulesScroll / unit + 199));
    ui_.endScroll();
    if (!measured) rulesScroll = wanted; // the guessed height must not hold it short of the end
    if (pointed) missionPanel(settings, gameRow.y, view.scale);

    // Also keeps out everyone but the host: only editable rows set changed, and they need
    // view.hosts. So lobbyHost is there below.
    if (!rows.changed || replaced) return;
    net::LobbyHost& host = *connect_->lobbyHost;
    host.state.settings = settings;
    host.changed(confirm);
    // The choices become the player's own defaults. A mission shows none of these rows, so its
    // values must not replace them; difficulty is a row in both.
    if (!mission) {
        settings_.skirmishTech = settings.techLevel;
        settings_.skirmishCredits = settings.credits;
        settings_.skirmishUnits = settings.startingUnits;
        settings_.skirmishWorms = settings.worms;
        settings_.skirmishCrates = settings.crates;
    }
    settings_.skirmishDifficulty = settings.difficulty;
    menu_.dirty = true;
}

float LobbyPages::coopRows(const View& view, net::LobbySettings& settings, float y, bool editable,
                           bool& changed) {
    const float s = view.scale, t = menu_.bodyScale_;
    // Open to everybody, as reading the briefing changes nothing in the lobby.
    if (ui_.button(at(kLeft, y, kWidth, kHeight), tr("Briefing"))) {
        aside = Aside::Briefing;
        briefingScroll_ = 0;
    }
    Rows rows{.ui = ui_,
              .scale = s,
              .editable = editable,
              .at = [this](float x, float top, float w, float h) { return at(x, top, w, h); },
              .y = y + kStep};
    settings.difficulty =
        rows.choice("Difficulty", std::clamp(settings.difficulty, 0, 2), trList({"Easy", "Normal", "Hard"}));
    rows.flag("Briefing before the mission", settings.sharedBriefing);
    // Kept before the row is drawn, since that moves y on and the description belongs to this
    // place.
    const SDL_FRect films = at(kLeft, rows.y, kWidth, kHeight);
    settings.cutscenes = static_cast<std::uint8_t>(
        rows.choice("Cutscenes", settings.cutscenes, trList({"Off", "Each player", "Together"})));
    if (editable) // the options have a row of this name with another meaning
        ui_.describe(films, tr("The films before and after the mission: none, watched by each player when he "
                               "likes, or by all at the same time."));
    if (settings.coopMode == 2 && settings.partnerSide >= 0)
        rows.flag("Partner house", settings.partnerHouseFree, "Mission", "Free choice");
    rows.words(tr("Co-op mode"), "");
    rows.y += kStep;
    for (int mode = 0; mode < 3; ++mode) {
        // One bit per mode: 5 offers modes 0 and 2 but not 1.
        const bool offered = settings.coopModes >> mode & 1, current = settings.coopMode == mode;
        const std::string label = coopModeLabel(settings, mode);
        const SDL_FRect rect = at(440, rows.y, 170, kHeight);
        if (editable) {
            // Pressing the mode that already holds is no change, so it does not bother the other
            // players.
            if (ui_.button(rect, label, current ? ButtonStyle::Emphasised : ButtonStyle::Normal, offered) &&
                !current) {
                settings.coopMode = static_cast<std::uint8_t>(mode);
                rows.changed = true;
            }
        } else {
            ui_.text(ui_.ellipsize((current ? "> " : "  ") + label, rect.w, s), rect.x + 4 * s,
                     rect.y + (rect.h - ui_.textHeight(s)) / 2,
                     !offered  ? theme::kDim
                     : current ? theme::kAccent
                               : theme::kText,
                     s);
        }
        rows.y += kStep;
        // The reason stands below its mode and may take several lines. Their height comes in
        // pixels and is turned into stage units before y moves on.
        const std::string reason = offered ? "" : coopReason(settings, mode);
        if (!reason.empty())
            rows.y += ui_.wrapped(reason, at(444, rows.y, 166, 200), render::rgba(150, 130, 110), t).height /
                          menu_.stageScale_ +
                      3;
    }
    // Added to what the caller already has, so an earlier change is not lost.
    changed |= rows.changed;
    return rows.y;
}

} // namespace vyr::platform
