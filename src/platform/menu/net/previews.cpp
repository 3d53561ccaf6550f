// Pages of network games opened by name, for screenshots: real lobbies, with a second player in this program.
#include "formats/data/content.h"
#include "formats/data/player_colours.h"
#include "net/clock.h"
#include "platform/menu/net/net_pages.h"
#include "rendezvous/room_code.h"
#include "switches/switches.h"

#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <cstdlib>
#include <random>
#include <string_view>

namespace vyr::platform {

namespace {

// Opens a menu page by name and fills it with enough state to be looked at. Fixed names are
// matched first, and some of them build a lobby through previewLobby and then alter it; every
// other name goes to previewLobby, which refuses what is not in its table. A lobby preview runs a
// host and a joiner in this process and polls them in turn until they have met. One end becomes
// connect_, which the page shows, and the other previewPeer_, which NetPages::poll keeps alive
// afterwards.
constexpr std::uint16_t kPort = 47190;
constexpr std::uint32_t kCustomColour = 0xC0A030, kColourLikeRed = 0xDA5046;
constexpr std::uint64_t kFilesBytes = 3'495'252;
constexpr const char *kHost = "Kestrel", *kJoiner = "Osprey";

enum class Game { Versus, CoopSkirmish, Mission, CommunityMission };

struct LobbyPreview {
    std::string_view name;
    Game game = Game::Versus;
    // Read only for the two mission games. For CommunityMission it is the fallback when no
    // mission's group starts with the translated word "Community".
    const char* mission = "";
    bool joinerView = false;
};
// Some entries differ only in name, because previewLobby compares the name again later to add
// pauses, file states or an open picker.
constexpr LobbyPreview kLobbies[]{
    {"lobby"},
    {"lobby-client", Game::Versus, "", true},
    {"lobby-coop", Game::CoopSkirmish},
    {"lobby-mission", Game::Mission, "V4V1.MAP"},
    {"lobby-own", Game::Mission, "I7V1.MAP"},
    {"lobby-shared", Game::Mission, "V1V1.MAP"},
    {"lobby-community", Game::CommunityMission, "V4V1.MAP"},
    {"lobby-pause"},
    {"lobby-files"},
    {"lobby-files-client", Game::Versus, "", true},
    {"lobby-transfer"},
    {"lobby-transfer-client", Game::Versus, "", true},
    {"lobby-transfer-offer", Game::Versus, "", true},
    {"lobby-picker"},
    {"lobby-picker-missions", Game::CommunityMission, "V4V1.MAP"},
};

template<class Items> int lastWhere(const Items& items, const auto& fits) { // 0 without one
    int found = 0;
    // There is no break, so matches at 1 and 3 give 3. A list without a match gives 0 as well,
    // which makes callers take the first entry.
    for (int i = 0; i < std::ssize(items); ++i)
        if (fits(items[i])) found = i;
    return found;
}

std::string randomWord() {
    std::random_device random;
    std::string word;
    while (word.size() < 5) word += static_cast<char>('a' + random() % 26);
    return word;
}

// Only for a connection made by joining, since lobbyClient is dereferenced.
bool joined(const NetConnect& joiner) {
    return joiner.lobbyClient->status == net::LobbyClient::InLobby;
}

} // namespace

bool NetPages::openPreview(const std::string& name) {
    constexpr std::pair<std::string_view, Tab> kTabs[]{{"multiplayer", Tab::Host},
                                                       {"multiplayer-mission", Tab::Host},
                                                       {"multiplayer-join", Tab::Join},
                                                       {"multiplayer-replays", Tab::Replays},
                                                       {"multiplayer-internet", Tab::Internet}};
    if (const auto* tab = std::ranges::find(kTabs, name, [](const auto& each) { return each.first; });
        tab != std::end(kTabs)) {
        tab_ = tab->second;
        if (name == "multiplayer-mission") settings_.mpMode = 2;
        // Waits before the page opens, so that its first frame can already show the regions'
        // answers.
        if (tab_ == Tab::Internet) awaitRegions();
        menu_.open(MenuPage::Multiplayer);
        return true;
    }
    if (name == "mp-result") return previewResult();
    if (name == "lobby-online") return previewRoom();
    if (name.starts_with("lobby-briefing")) {
        // Other names with this prefix are refused before previewLobby runs, so they leave the
        // present connection alone.
        if ((name != "lobby-briefing" && name != "lobby-briefing-phase") || !previewLobby("lobby-mission"))
            return false;
        if (name == "lobby-briefing") {
            lobby().aside = LobbyPages::Aside::Briefing;
        } else {
            // This variant takes the host through the briefing calls in order, while plain
            // "lobby-briefing" only opens the aside on the page.
            connect_->lobbyHost->beginBriefing();
            connect_->lobbyHost->hostBriefed();
        }
        return true;
    }
    if (name == "lobby-colour" || name == "lobby-colour-taken") {
        if (!previewLobby("lobby")) return false;
        ColourPicker& colours = lobby().colours;
        lobby().aside = LobbyPages::Aside::Colour;
        // The second argument is the preset's index: 2 goes with the colour of preset 2, and -1
        // with a colour that is given as a plain number.
        if (name != "lobby-colour")
            colours.open(kColourLikeRed, -1);
        else if (switchValue("VYR_PICKER_PRESET"))
            colours.open(formats::presetRgb(2), 2);
        else
            colours.open(kCustomColour, -1);
        return true;
    }
    if (name == "lobby-custom") {
        if (!previewLobby("lobby")) return false;
        net::LobbyPlayer& host = connect_->lobbyHost->state.rows[0];
        host.rgb = kCustomColour;
        // The row keeps the exact colour in rgb and the closest preset beside it. Both are written
        // straight into the state, so changed has to be called afterwards.
        host.colour = formats::nearestPreset(kCustomColour);
        connect_->lobbyHost->changed(false);
        return true;
    }
    return previewLobby(name);
}

bool NetPages::previewResult() {
    game::MpStart start;
    start.map = "4PLAY1.MAP";
    start.rules = game::mprule::RallyPoints | game::mprule::AttackMove | game::mprule::TacticalPause;
    start.pauseConsent = 1;
    start.pauseMaxSeconds = 60;
    // One row for each name in the loop below; the columns are units killed, units lost, buildings
    // killed, buildings lost and spice.
    constexpr int kCounts[3][5]{{40, 12, 9, 2, 21000}, {29, 19, 6, 5, 15500}, {18, 26, 3, 8, 10000}};
    game::ScoreInput score;
    for (int i = 0; const char* name : {kHost, kJoiner, "Computer"}) {
        game::MpPlayer player;
        player.name = name;
        player.human = i < 2;
        // The two humans get side and seat 0 and 1. The computer gets -1 for both, though its
        // counts still go into sides[2].
        player.side = player.human ? i : -1;
        player.seat = player.human ? i : -1;
        player.house = player.colour = i;
        start.players.push_back(player);
        auto& side = score.sides[static_cast<std::size_t>(i)];
        side.present = true;
        side.house = side.colour = i;
        side.unitsKilled = kCounts[i][0];
        side.unitsLost = kCounts[i][1];
        side.buildingsKilled = kCounts[i][2];
        side.buildingsLost = kCounts[i][3];
        side.spice = kCounts[i][4];
        ++i;
    }
    showResult(start, true, &score);
    return true;
}

// Both ends go on for so many steps of five milliseconds.
static void pump(NetConnect& host, NetConnect& joiner, int steps) {
    // The delay follows each step, so 60 steps block the caller for at least 300 ms. Both ends see
    // the same time within a step.
    for (int i = 0; i < steps; ++i, SDL_Delay(5)) {
        const std::uint64_t now = net::clockMs();
        host.poll(now);
        joiner.poll(now);
    }
}

bool NetPages::previewLobby(const std::string& name) {
    const auto* preview = std::ranges::find(kLobbies, name, &LobbyPreview::name);
    if (preview == std::end(kLobbies)) return false;
    // An earlier preview may still hold kPort, so its two ends must go before a new host is made
    // on the same port.
    drop();
    net::LobbySettings settings;
    if (preview->game == Game::Versus || preview->game == Game::CoopSkirmish) {
        if (preview->game == Game::CoopSkirmish) settings.mode = net::LobbyMode::CoopSkirmish;
        games_.mapInto(settings,
                       lastWhere(games_.maps(), [](const MpMap& map) { return map.name == "4PLAY1"; }));
    } else {
        settings.mode = net::LobbyMode::CoopMission;
        std::string wanted = preview->mission;
        const std::string community = render::tr("Community");
        const auto first = std::ranges::find_if(
            games_.missions(), [&](const MpMission& each) { return each.group.starts_with(community); });
        if (preview->game == Game::CommunityMission && first != games_.missions().end()) wanted = first->name;
        games_.missionInto(settings, lastWhere(games_.missions(),
                                               [&](const MpMission& each) { return each.name == wanted; }));
        // allySide is read only after missionInto has filled the settings for the chosen mission.
        if (name == "lobby-mission") settings.coopMode = settings.allySide >= 0 ? 1 : 0;
    }
    settings.rules = game::mprule::RallyPoints | game::mprule::AttackMove | game::mprule::TacticalPause;
    if (name == "lobby-pause") {
        settings.pausesPerPlayer = -1;
        settings.pauseConsent = true;
        settings.pauseMaxSeconds = 30;
        settings.startTime = 2;
    }

    // Both ends are given the same fingerprint, as they play from the same data folder.
    const std::uint64_t rulesHash = formats::rulesFingerprint(menu_.dataDir_);
    std::string error;
    auto host = NetConnect::host(settings, {.name = kHost}, kPort, rulesHash, error);
    if (!host) {
        SDL_Log("lobby preview: %s", error.c_str());
        return false;
    }
    host->attachContent(menu_.dataDir_);
    auto joiner =
        NetConnect::join("127.0.0.1:" + std::to_string(kPort), kJoiner, rulesHash, net::clockMs(), error);
    // Returning here also destroys the local host; connect_ is already empty after drop, and the
    // menu stays on its page.
    if (!joiner) return false;
    joiner->attachContent(menu_.dataDir_);
    if (settings.mode != net::LobbyMode::CoopMission) host->lobbyHost->addComputer();

    // Gives the joiner some 300 ms to get into the lobby. If it does not, its row and the chat
    // lines are skipped, but the page still opens.
    pump(*host, *joiner, 60);
    if (joined(*joiner)) {
        // want holds what the joiner asks for, and dirty marks it as changed. The 80 steps below
        // let the request and the chat lines travel before the page is shown.
        net::LobbyPlayer& row = joiner->lobbyClient->want;
        row.house = 1;
        row.team = settings.mode == net::LobbyMode::Versus ? 2 : 0;
        row.ready = true;
        joiner->lobbyClient->dirty = true;
        joiner->lobbyClient->say(render::tr("Ready when you are."));
        host->lobbyHost->say(render::tr("Welcome! Allied or not?"));
    }
    pump(*host, *joiner, 80);

    if (name == "lobby-transfer-offer") {
        net::LobbySettings& shared = host->lobbyHost->state.settings;
        shared.filesOffer = 1;
        shared.filesBytes = kFilesBytes;
        shared.autoSendFiles = false;
        host->lobbyHost->changed(false);
    }
    if (name.starts_with("lobby-files") || name.starts_with("lobby-transfer")) {
        // The resolver gives the same number whatever the settings are, in place of a result
        // worked out from the joiner's own content.
        joiner->lobbyClient->setContentResolver([](const net::LobbySettings&) { return 0x1234; });
        // Only "lobby-transfer" and "lobby-transfer-client" show a transfer under way. Its figures
        // agree: 0.42 of 3,495,252 bytes is about 1,468,006.
        if (name != "lobby-transfer-offer" && name.starts_with("lobby-transfer"))
            joiner->files->showInstead({.stage = TransferStatus::Getting,
                                        .fraction = 0.42f,
                                        .receivedBytes = 1'468'006,
                                        .totalBytes = kFilesBytes});
        pump(*host, *joiner, 120);
    }
    // The conditional picks one of the two pointers itself, so only that one is moved from: with
    // joinerView the joiner goes to connect_ and the host to previewPeer_. This must come before
    // the calls to lobby(), which builds its pages on *connect_.
    begin(std::move(preview->joinerView ? joiner : host));
    previewPeer_ = std::move(preview->joinerView ? host : joiner);
    if (name == "lobby-picker") lobby().aside = LobbyPages::Aside::Maps;
    if (name == "lobby-picker-missions") lobby().aside = LobbyPages::Aside::Missions;
    if (name == "lobby-pause") lobby().rulesScroll = 1e6f; // to the end
    menu_.open(MenuPage::Lobby);
    return true;
}

bool NetPages::previewRoom() {
    drop();
    net::LobbySettings settings;
    games_.mapInto(settings, lastWhere(games_.maps(), [](const MpMap& map) { return map.name == "2PLAY1"; }));
    const std::uint64_t rulesHash = formats::rulesFingerprint(menu_.dataDir_);
    const std::vector<net::OnlineRegion> regions = onlineRegionsOf(settings_);
    // Needs at least one region. The reference points into regions, which therefore has to live
    // until the loop below is done.
    const std::string& server = regions.front().server;
    // The room is not public, and the joiner below gets in with this same word.
    const std::string password = randomWord();
    std::string error;
    begin(NetConnect::hostOnline(
        settings, {.name = kHost},
        {.server = server, .password = password, .publicRoom = false, .regions = regions}, rulesHash, error));
    if (!connect_) return false;
    connect_->attachContent(menu_.dataDir_);
    // Valid only while connect_ keeps its connection. The loop polls that connection directly, as
    // NetPages::poll would drop it on an error and leave this reference dangling.
    const net::InternetTransport& room = *connect_->online;
    // At least 3.5 seconds if nothing ends it sooner. A joined peer ends it only after step 400,
    // so not before about two seconds.
    for (int i = 0; i < 700 && connect_->error.empty(); ++i, SDL_Delay(5)) {
        const std::uint64_t now = net::clockMs();
        connect_->poll(now);
        if (previewPeer_) previewPeer_->poll(now);
        if (previewPeer_ && joined(*previewPeer_) && i > 400) break; // by now the direct path is found
        // Goes on polling until the host is in its room and has a code to join by. With a peer
        // made, no second one is tried; a failed attempt is repeated on the next step.
        if (previewPeer_ || room.state != net::InternetTransport::InRoom) continue;
        previewPeer_ = NetConnect::joinOnline(server, corvane::displayRoomCode(room.region, room.roomCode),
                                              password, kJoiner, rulesHash, now, error, false);
        if (previewPeer_) previewPeer_->attachContent(menu_.dataDir_);
    }
    menu_.open(MenuPage::Lobby);
    return true;
}

// Until every region has told its games or is given up, for at most four seconds.
void NetPages::awaitRegions() {
    using net::RegionDirectory;
    // Answers from an earlier directory must not satisfy the check below.
    directory_.reset();
    for (const std::uint64_t begun = net::clockMs(); net::clockMs() - begun <= 4000; SDL_Delay(10)) {
        const RegionDirectory& directory = regions();
        // An offline region counts as done, so it does not use up the four seconds. With an empty
        // list all_of is true, and settled alone decides.
        if (directory.settled() &&
            std::ranges::all_of(directory.regions, [](const RegionDirectory::Region& region) {
                return region.state == RegionDirectory::Offline || region.listed;
            }))
            break;
    }
}

} // namespace vyr::platform
