// The tabs of network games, and those for the local network: host a game, join one, or watch a replay.
#include "formats/data/content.h"
#include "formats/text/text_tools.h"
#include "net/clock.h"
#include "platform/classic/original_menus.h"
#include "platform/data/save_slots.h"
#include "platform/menu/net/net_pages.h"
#include "platform/multiplayer/game_rules.h"
#include "platform/multiplayer/net_text.h"
#include "platform/multiplayer/start_records.h"

#include <algorithm>
#include <filesystem>
#include <format>
#include <utility>

namespace vyr::platform {

using render::tr;
using render::trf;

// Ends the running connection, if there is one, drops the LAN scanner and the directory, and goes
// to the main menu. The Back buttons of the tabs below end up here, except while the Host tab
// picks a map for a room.
void NetPages::leaveLan() {
    drop();
    scanner_.reset();
    directory_.reset();
    menu_.open(MenuPage::Main);
    // The exchange stands left of the &&, so the flag is cleared even when the original look is
    // off. One call of showGames therefore brings the player back to the original menu once at
    // most.
    if (std::exchange(fromOriginal_, false) && menu_.originalLook()) menu_.original_->openByName("mptype");
}

// Clearing picksForRoom_ makes the Host tab a plain one, with a port field and "Host game".
// fromOriginal_ is what leaveLan reads later to find the way back.
void NetPages::showGames(bool online) {
    tab_ = online ? Tab::Internet : Tab::Host;
    picksForRoom_ = false;
    fromOriginal_ = true;
    menu_.open(MenuPage::Multiplayer);
}

MenuResult NetPages::lanPage() {
    menu_.backdrop(menu_.multiplayerPicture_, 0);
    menu_.title(tr("Multiplayer"), 30, 22, 49);
    fields_.beginPage(ui_);
    // The saved port comes back only when nobody is typing in the field, so the player can empty
    // it and type another number.
    if (portText_.empty() && !fields_.editing(Port)) portText_ = std::to_string(settings_.mpPort);
    // While a join is under way the tab buttons are disabled, so the attempt must be cancelled or
    // finished before the tab changes.
    const bool joining = connect_ && connect_->lobbyClient, bold = ui_.bold;
    float x = 28;
    for (const auto& [tab, label] :
         {std::pair{Tab::Internet, "Internet"}, std::pair{Tab::Host, "Host on LAN"},
          std::pair{Tab::Join, "Join on LAN"}, std::pair{Tab::Replays, "Replays"}}) {
        ui_.bold = tab == tab_;
        if (ui_.button(at(x, 50, 140, 20), tr(label),
                       tab == tab_ ? ButtonStyle::Emphasised : ButtonStyle::Normal, !joining)) {
            // A tab starts afresh: the Host tab no longer picks for a room, and the dropped replay
            // list is read again when its tab is next drawn.
            tab_ = tab;
            picksForRoom_ = false;
            replays_.reset();
            fields_.stop();
        }
        x += 146;
    }
    ui_.bold = bold;

    MenuResult result;
    // The scanner lives only as long as the Join tab is shown; joinTab makes a new one when the
    // player comes back.
    if (tab_ != Tab::Join) scanner_.reset();
    if (tab_ == Tab::Internet)
        internetTab();
    else if (tab_ == Tab::Host)
        hostTab();
    if (tab_ == Tab::Join) joinTab();
    if (tab_ == Tab::Replays) replaysTab(result);
    return result;
}

// --- Host --------------------------------------------------------------------------------------------------

void NetPages::hostTab() {
    // The saved number may be out of range, and it is used as an index into the three mode names.
    // Mode 2 lists missions, the other two list maps.
    const int mode = std::clamp(settings_.mpMode, 0, 2);
    const bool mission = mode == 2;
    // This is a reference, so a click in the list changes the choice kept in games_, and
    // hostSettings finds it there later.
    int& choice = games_.chosen(mission);
    const std::vector<GameChoice::Entry> list = games_.entries(mission);
    games_.list(at(28, 100, 282, 252), list, choice, listScroll_);
    fields_.field(ui_, at(326, 100, 286, 20), tr("Your name"), settings_.playerName, Name,
                  TextFields::kPlayerName);

    const bool bold = ui_.bold;
    for (int i = 0; i < 3; ++i) {
        ui_.bold = i == mode;
        // The button stands first in the condition so that it is drawn for each mode. A click on
        // the mode that is already chosen changes nothing and keeps the list where it was
        // scrolled.
        if (!ui_.button(at(28 + 196 * static_cast<float>(i), 76, 190, 20), tr(kMultiplayerModes[i]),
                        i == mode ? ButtonStyle::Emphasised : ButtonStyle::Normal) ||
            i == mode)
            continue;
        // The list above was built for the old mode, so the new one shows on the next pass. The
        // scroll position belongs to the old list and starts again at the top.
        settings_.mpMode = i;
        listScroll_ = 0;
        menu_.dirty = true;
    }
    ui_.bold = bold;
    if (!picksForRoom_) fields_.field(ui_, at(326, 124, 286, 20), tr("UDP port"), portText_, Port, 5);

    std::string name;
    // With an empty list the choice points at nothing, so it is not used as an index and the
    // preview gets an empty name.
    if (!list.empty()) name = mission ? games_.missions()[choice].name : games_.maps()[choice].mapFile;
    games_.preview(name, mission, at(326, 150, 286, 150));
    if (!list.empty())
        ui_.wrapped(games_.summary(mission, choice), at(326, 304, 286, 40), theme::kDim, menu_.bodyScale_);

    const bool back = ui_.button(at(84, 367, 82, 22), tr("Back")) || std::exchange(ui_.back, false);
    const bool done = picksForRoom_ ? ui_.button(at(412, 367, 200, 22), tr("Use this and go back"),
                                                 ButtonStyle::Emphasised, !list.empty())
                                    : ui_.button(at(470, 367, 142, 22), tr("Host game"),
                                                 ButtonStyle::Emphasised, !list.empty());
    // Back and "Use this and go back" do the same here: mode and choice were stored as they were
    // clicked, so Back does not undo them.
    if (picksForRoom_ && (back || done)) {
        fields_.stop();
        picksForRoom_ = false;
        tab_ = Tab::Internet;
        menu_.dirty = true;
    } else if (back) {
        leaveLan();
    } else if (done) {
        host();
    }
}

// What the chosen map or mission and the player's own rules make of a new lobby.
bool NetPages::hostSettings(net::LobbySettings& lobby, net::LobbyPlayer& me) {
    // The enum shares its numbers with the mode buttons, so the setting has to be clamped before
    // the cast.
    lobby.mode = static_cast<net::LobbyMode>(std::clamp(settings_.mpMode, 0, 2));
    const bool mission = lobby.mode == net::LobbyMode::CoopMission;
    if (!mission) {
        // Only a mission can fail to fill the lobby. The player has then already seen a notice, so
        // a caller that gets false just stops, as host() does.
        games_.mapInto(lobby, games_.chosen(false));
    } else if (!games_.missionInto(lobby, games_.chosen(true))) {
        menu_.showNotice(tr("This mission cannot be played here"));
        return false;
    }
    // A new lobby starts with the values of the player's own skirmish settings.
    lobby.techLevel = settings_.skirmishTech;
    lobby.credits = settings_.skirmishCredits;
    lobby.startingUnits = settings_.skirmishUnits;
    lobby.worms = settings_.skirmishWorms;
    lobby.difficulty = settings_.skirmishDifficulty;
    lobby.crates = settings_.skirmishCrates;
    lobby.rules = lobbyRulesOf(settings_);
    lobby.gameSpeed = nearestMpSpeed(settings_.gameSpeed);
    lobby.takeover = lobby.mode == net::LobbyMode::Versus;
    me.name = playerName();
    me.house = settings_.skirmishHouse;
    // The mask keeps the preset within 0 to 7; a stored 9 would become 1.
    me.colour = settings_.skirmishColour & 7;
    // A value of 0 means that there is no custom colour, and the preset counts.
    me.rgb = static_cast<std::uint32_t>(settings_.customColour);
    return true;
}

// Needs a connection that hosts, so host() calls it only after it has checked connect_. The
// content is attached before the lobby page opens.
void NetPages::openHostedLobby() {
    connect_->attachContent(menu_.dataDir_);
    // In this mode the people share the host's base, so the computer player gives them somebody to
    // play against.
    if (connect_->lobby().settings.mode == net::LobbyMode::CoopSkirmish) connect_->lobbyHost->addComputer();
    menu_.open(MenuPage::Lobby);
}

void NetPages::host() {
    fields_.stop();
    // Empty text or words give 0 here, which the range check turns into the default port. So do 80
    // and 70000, while 28000 is kept.
    const int port = std::atoi(portText_.c_str());
    settings_.mpPort = port >= 1024 && port <= 65535 ? port : net::kGamePort;
    // The field then shows the port that is really used, also when the typed one was refused.
    portText_ = std::to_string(settings_.mpPort);

    net::LobbySettings lobby;
    net::LobbyPlayer me;
    // This comes before the connection is made, so a mission that cannot be played opens no port.
    if (!hostSettings(lobby, me)) return;
    std::string error;
    // On failure connect_ is empty afterwards and error holds the reason for the notice below.
    begin(NetConnect::host(lobby, me, static_cast<std::uint16_t>(settings_.mpPort),
                           formats::rulesFingerprint(menu_.dataDir_), error));
    if (!connect_)
        return menu_.showNotice(
            trf("Could not host on UDP port %d: %s", settings_.mpPort, trNet(error).c_str()));
    openHostedLobby();
}

// --- Join --------------------------------------------------------------------------------------------------

void NetPages::joinTab() {
    if (!scanner_) scanner_ = std::make_unique<net::LanScanner>();
    // Polling comes before the rows are built, so the list shows what has just arrived.
    scanner_->poll(net::clockMs());
    // The rows keep the order of scanner_->found, because a row number is used below as an index
    // into it. Leaving out or sorting rows here would join the wrong game.
    std::vector<ListRow> rows;
    for (const net::LanScanner::Found& found : scanner_->found) {
        const net::LanGame& game = found.game;
        rows.push_back({game.hostName + "  -  " + game.title,
                        std::string(tr(kMultiplayerModes[game.mode])) + "  " + std::to_string(game.players) +
                            "/" + std::to_string(game.maxPlayers) + "  " + game.address,
                        game.protocol == net::kProtocol});
    }
    const float t = menu_.bodyScale_, caption = ui_.textHeight(t) + 2 * t;
    SDL_FRect list = at(28, 82, 400, 250);
    // The caption stays below the tabs.
    const float lower = std::max(at(0, 72, 0, 0).y + caption - list.y, 0.0f);
    // The list moves down and loses the same height, so its lower edge stays. At scale 1 with a
    // caption 14 high, lower is 72 + 14 - 82 = 4: the list starts at 86, is 246 high and still
    // ends at 332.
    list.y += lower;
    list.h -= lower;
    ui_.text(tr("Games on this network"), list.x, list.y - caption, theme::kDim, t);
    int activated = -1;
    if (rows.empty()) {
        ui_.panel(list, theme::kPanel);
        const float inset = 10 * ui_.labelScale;
        ui_.wrapped(
            tr(scanner_->ok()
                   ? "Looking for games on this network... A host appears here when its lobby is open."
                   : "LAN discovery is not available here; type the host's address."),
            {list.x + inset, list.y + inset, list.w - 2 * inset, list.h - 2 * inset}, theme::kDim, t);
    } else {
        int row = static_cast<int>(rows.size()) - 1; // the game at the address that is joined; -1: none
        const std::string usual =
            std::format("{}:{}", settings_.mpLastIp, net::kGamePort); // typed without it
        const auto isAt = [&](const std::string& address) {
            return address == settings_.mpLastIp || address == usual;
        };
        while (row >= 0 && !isAt(scanner_->found[row].game.address)) --row;
        // Comparing with this after the list is drawn tells a row that the player picked from one
        // that was found by its address.
        const int before = row;
        activated = ui_.list(list, rows, row, lanScroll_);
        // Who hosted before may be gone: a game that is there comes first.
        const bool old = settings_.mpLastIp.empty() || settings_.mpLastIp == oldAddress_;
        // The address changes in two cases: the player picked another row, or no row fits and the
        // address is empty or is that of a listed game that has gone. The second case then takes
        // the first game. An address typed by hand differs from oldAddress_ and is left alone, as
        // is one being edited or connected to.
        if (row != before || (row < 0 && old && !connect_ && !fields_.editing(Address))) {
            row = std::max(row, 0);
            settings_.mpLastIp = scanner_->found[row].game.address;
        }
        // Noting the address while its game is listed lets a later pass see that the game has
        // gone, and not that the player typed something new.
        if (row >= 0) oldAddress_ = settings_.mpLastIp;
    }

    if (ui_.button(at(28, 337, 110, 20), tr("Refresh"), ButtonStyle::Normal, !connect_)) scanner_->ask();
    fields_.field(ui_, at(440, 76, 172, 20), tr("Name"), settings_.playerName, Name, TextFields::kPlayerName);
    const bool entered =
        fields_.field(ui_, at(440, 100, 172, 20), tr("Address"), settings_.mpLastIp, Address, 64);
    ui_.wrapped(tr("Pick a game on the left, or type the host's address (IP, or IP:port)."),
                at(440, 126, 172, 60), theme::kDim, t);
    if (connect_) {
        ui_.wrapped(trf("Connecting to %s...", connect_->targetText.c_str()), at(440, 196, 172, 60),
                    theme::kAccent, t);
        // It comes where "Join game" was.
        if (ui_.button(at(470, 367, 142, 22), tr("Cancel"), ButtonStyle::Normal, true, 1, "connection"))
            drop();
    } else {
        const bool clicked = ui_.button(at(470, 367, 142, 22), tr("Join game"), ButtonStyle::Emphasised,
                                        !settings_.mpLastIp.empty());
        // The button, Enter in the address field and an activated row all join the address in the
        // settings. An activated row needs no case of its own, since the list code above has
        // already put its address there.
        if ((clicked || entered || activated >= 0) && !settings_.mpLastIp.empty()) join();
    }
    if (ui_.button(at(84, 367, 82, 22), tr("Back")) || std::exchange(ui_.back, false)) leaveLan();
}

void NetPages::join() {
    fields_.stop();
    // With this cleared, joinTab does not take the address for that of a vanished game, so a typed
    // one stays in the field after a failed attempt.
    oldAddress_.clear();
    std::string error;
    settings_.mpLastIp = formats::trim(settings_.mpLastIp); // nobody sees a blank behind it
    begin(NetConnect::join(settings_.mpLastIp, playerName(), formats::rulesFingerprint(menu_.dataDir_),
                           net::clockMs(), error));
    if (connect_)
        connect_->attachContent(menu_.dataDir_);
    else
        menu_.showNotice(trNet(error));
}

// --- Replays -----------------------------------------------------------------------------------------------

void NetPages::showReplays() {
    // The list is dropped so that a replay recorded since the last visit appears.
    tab_ = Tab::Replays;
    replays_.reset();
    menu_.open(MenuPage::Multiplayer);
}

void NetPages::replaysTab(MenuResult& result) {
    // The list is read once and kept until something resets it, so the disk is not searched on
    // each pass. A delete question that was still open is forgotten with the old list.
    if (!replays_) {
        replays_ = listReplays();
        deleteAsked_.clear();
    }
    std::vector<ListRow> rows;
    // A replay that cannot be read keeps its row and shows its error, so row numbers match
    // *replays_ and it can still be deleted.
    for (const ReplayEntry& replay : *replays_) {
        if (replay.ok)
            rows.push_back({replay.title.empty() ? replay.map : replay.title,
                            dateOf(replay.writtenAt) + "  " + replay.players});
        else
            rows.push_back({replay.name, replay.error, false});
    }
    const SDL_FRect list = at(28, 76, 400, 276);
    const float t = menu_.bodyScale_;
    // The list may have shrunk: after the last of five is deleted, row 4 becomes 3. The inner max
    // keeps the upper bound at 0 for an empty list, since clamp needs a bound that is not below
    // the lower one.
    replayRow_ = std::clamp(replayRow_, 0, std::max(static_cast<int>(rows.size()) - 1, 0));
    const ReplayEntry* selected = nullptr;
    bool activated = false;
    if (rows.empty()) {
        ui_.panel(list, theme::kPanel);
        const float inset = 10 * ui_.labelScale;
        ui_.wrapped(tr("No replays yet. Every network game records one; it appears here after the game."),
                    {list.x + inset, list.y + inset, list.w - 2 * inset, list.h - 2 * inset}, theme::kDim, t);
    } else {
        activated = ui_.list(list, rows, replayRow_, replayScroll_) >= 0;
        // This points into *replays_ and is valid only until replays_ is reset.
        selected = &(*replays_)[replayRow_];
    }
    if (selected && selected->ok) {
        // With 4575 ticks at 15 a second this gives 305 seconds, shown as 5:05.
        const unsigned ticks = selected->ticks, seconds = ticks / selected->ticksPerSecond;
        ui_.wrapped(trf("Map: %s", selected->map.c_str()) + "\n" +
                        trf("Players: %s", selected->players.c_str()) + "\n" +
                        trf("Length: %u ticks (about %u:%02u)", ticks, seconds / 60, seconds % 60) + "\n\n" +
                        tr("In the viewer: Space pause, - / + speed, F9 whose view, R reveal the map, Esc "
                           "back."),
                    at(440, 76, 172, 220), theme::kDim, t);
    }
    const bool watch =
        ui_.button(at(470, 367, 142, 22), tr("Watch"), ButtonStyle::Emphasised, selected && selected->ok);
    // Deleting takes two clicks: the first stores the path, the second finds it stored and removes
    // the file. Choosing another replay changes the path, so that one has to be asked about anew.
    const bool sure = selected && deleteAsked_ == selected->path;
    if (ui_.button(at(360, 367, 100, 22), tr(sure ? "Really delete?" : "Delete"), ButtonStyle::Normal,
                   selected != nullptr, 1, sure ? selected->path : "")) {
        deleteAsked_ = selected->path;
        if (sure) {
            std::error_code ignored;
            // This overload reports an error instead of throwing. A file that could not be removed
            // simply appears again when the list is read anew.
            std::filesystem::remove(selected->path, ignored);
            replays_.reset();
            // The entry went with the list, and the test below must not start a replay that was
            // just deleted.
            selected = nullptr;
        }
    }
    if (selected && selected->ok && (watch || activated)) {
        result.action = MenuResult::Action::Replay;
        result.replay = selected->path;
    }
    if (ui_.button(at(84, 367, 82, 22), tr("Back")) || std::exchange(ui_.back, false)) leaveLan();
}

} // namespace vyr::platform
