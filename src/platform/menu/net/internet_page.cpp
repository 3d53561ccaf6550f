// Games in online rooms: the regions and their public games, joining by room code or link, and hosting.
#include "formats/data/content.h"
#include "net/clock.h"
#include "platform/menu/net/net_pages.h"
#include "platform/multiplayer/net_text.h"
#include "rendezvous/room_code.h"

#include <SDL3/SDL_clipboard.h>
#include <SDL3/SDL_stdinc.h>

#include <algorithm>
#include <utility>

namespace vyr::platform {

using net::InternetTransport;
using net::RegionDirectory;
using render::tr;
using render::trf;

namespace {

// Age at which regions() asks the servers again by itself, counted from the directory's last
// refresh.
constexpr std::uint64_t kRefreshMs = 15'000;
constexpr std::size_t kCodeBytes = 120, kPasswordBytes = 40;

// A negative ping means that none is known, so the state is shown in words alone. Offline leaves
// the switch for the last line.
std::string regionState(const RegionDirectory::Region& region) {
    const int ping = region.pingMs;
    switch (region.state) {
    case RegionDirectory::Pending: return "...";
    case RegionDirectory::Online: return ping < 0 ? tr("online") : trf("%d ms", ping);
    case RegionDirectory::Full: return ping < 0 ? tr("full") : trf("%d ms, full", ping);
    case RegionDirectory::Offline: break;
    }
    return tr("offline");
}

// What the setting calls a region: a server without a code is named by its address.
const std::string& keyOf(const net::OnlineRegion& region) {
    return region.code.empty() ? region.server : region.code;
}

// Finds a region by its setting key or by its code after normalizing, and gives -1 if none fits.
// Empty text matches nothing. The test for an empty code matters because servers without a code
// hold an empty one too, and text that normalizes to nothing would otherwise match the first of
// them.
int regionNamed(const RegionDirectory& directory, const std::string& text) {
    const std::string code = corvane::normalizeRegion(text);
    for (int i = 0; i < std::ssize(directory.regions) && !text.empty(); ++i) {
        const net::OnlineRegion& region = directory.regions[i].region;
        if (keyOf(region) == text || (!code.empty() && region.code == code)) return i;
    }
    return -1;
}

ListRow rowOf(const RegionDirectory::Game& game, const RegionDirectory::Region& region) {
    const corvane::RoomListing& room = game.room;
    // The mode number comes from the listing, so it is checked against the table before it is used
    // as an index; an unknown mode is left blank.
    const std::string mode = room.mode < std::size(kMultiplayerModes) ? tr(kMultiplayerModes[room.mode]) : "";
    return {room.name + "  -  " + room.map,
            (region.region.code.empty() ? trRegion(region.region) : region.region.code) + " " +
                (region.pingMs < 0 ? "?" : trf("%d ms", region.pingMs)) + "   " + mode + "  " +
                std::to_string(room.players) + "/" + std::to_string(room.capacity) +
                (room.flags & corvane::kPasswordSet ? std::string("  ") + tr("(password)") : ""),
            room.protocol == net::kProtocol && room.flags & corvane::kJoinable}; // else it has begun
}

} // namespace

// The servers' answers come in while the tab shows.
RegionDirectory& NetPages::regions() {
    // Must run in each frame that shows the tab, since poll() is what takes in the answers. A
    // changed server list replaces the whole directory, so references and indices from the old one
    // must not be kept across calls.
    const std::uint64_t now = net::clockMs();
    if (!directory_ || regionList_ != settings_.mpServers) {
        directory_ = std::make_unique<RegionDirectory>();
        regionList_ = settings_.mpServers;
        directory_->start(onlineRegionsOf(settings_), net::kProtocol, now);
    } else if (now - directory_->refreshedMs > kRefreshMs) {
        directory_->refresh(now);
    }
    directory_->poll(now);
    return *directory_;
}

void NetPages::internetTab() {
    menu_.keepTextsLow(10, 13);
    RegionDirectory& directory = regions();
    // True only for a connection that joins; a connect_ without a lobbyClient does not count,
    // which is why the calls that begin a connection test connect_ itself as well.
    const bool joining = connect_ && connect_->lobbyClient;
    const float t = menu_.bodyScale_, gap = ui_.labelScale;

    SDL_FRect place = at(28, 78, 0, 0);
    // text() returns the width that it drew, so the label and each region push the next one to the
    // right.
    place.x += ui_.text(tr("Regions:"), place.x, place.y, theme::kDim, t) + 8 * gap;
    for (const RegionDirectory::Region& region : directory.regions)
        place.x += ui_.text(trRegion(region.region) + " " + regionState(region), place.x, place.y,
                            region.state == RegionDirectory::Offline  ? theme::kBad
                            : region.state == RegionDirectory::Online ? theme::kText
                                                                      : theme::kDim,
                            t) +
                   14 * gap;

    // A join can come from the list, from either text field or from the button; all are gathered
    // in join and acted on once below. The list runs before the code field, so a newly selected
    // game's code shows in the field in the same frame.
    bool join = roomList(directory);
    if (ui_.button(at(28, 303, 90, 20), tr("Refresh"), ButtonStyle::Normal, directory.settled()))
        directory.refresh(net::clockMs());

    fields_.field(ui_, at(440, 76, 172, 20), tr("Name"), settings_.playerName, Name, TextFields::kPlayerName);
    place = at(440, 100, 0, 0);
    ui_.text(tr("Join with a room code"), place.x, place.y, theme::kAccent, t);
    // With |= the field is drawn and takes input even if join is already true; a short-circuiting
    // || would skip it for that frame.
    join |= fields_.field(ui_, at(440, 112, 116, 20), tr("Code"), settings_.mpRoomCode, Code, kCodeBytes);
    if (ui_.button(at(560, 112, 52, 20), tr("Paste"), ButtonStyle::Normal, !joining)) pasteRoomCode();
    join |= fields_.field(ui_, at(440, 136, 172, 20), tr("Password"), joinPassword_, JoinPassword,
                          kPasswordBytes, TextFields::Masked);

    // The region from the settings if the directory knows it, else the best one. Both can be
    // missing, so region may be -1 and is tested before it is used as an index.
    const int named = regionNamed(directory, settings_.mpRegion),
              region = named < 0 ? directory.best() : named;
    std::string itsRegion, code, server;
    // Only a code that parses gets a hint, and the hint is empty when its region is unknown or
    // near enough.
    if (corvane::parseInvite(settings_.mpRoomCode, itsRegion, code, server))
        ui_.wrapped(farRegionHint(directory.find(itsRegion)), at(124, 301, 304, 26), theme::kAccent, t);
    if (joining) {
        ui_.wrapped(trf("Connecting to %s...", connect_->targetText.c_str()), at(440, 160, 172, 20),
                    theme::kAccent, t);
        if (ui_.button(at(440, 178, 172, 20), tr("Cancel"))) drop();
    } else {
        join |= ui_.button(at(440, 160, 172, 20), tr("Join game"), ButtonStyle::Emphasised,
                           !settings_.mpRoomCode.empty());
        // The button is disabled without a code, but Enter in a field can still set join, so the
        // code is tested again. A connection that is already there must not be replaced.
        if (join && !settings_.mpRoomCode.empty() && !connect_)
            joinRoom(region < 0 ? "" : directory.regions[region].region.code);
    }

    if (hostRows(directory, region, joining)) return; // another tab shows now

    // Only the label goes through the format here; the loop appends the regions after it. The
    // address test leaves out the separator before the first one.
    std::string servers = trf("%s: %s", tr("Servers"), "");
    for (const RegionDirectory::Region& each : directory.regions)
        servers += (&each == directory.regions.data() ? "" : "  \u00b7  ") + trRegion(each.region) + " " +
                   regionState(each);
    ui_.wrapped(servers, at(28, 334, 210, 30), theme::kDim, t);
    int relay = settings_.mpRelayOnly;
    if (ui_.choice(at(244, 330, 184, 20), tr("Connection"), relay, {tr("Auto"), tr("Relay only")})) {
        settings_.mpRelayOnly = relay == 1;
        menu_.dirty = true;
    }
    const char* note =
        tr("Online play goes through the Corvane servers: they see your IP address and the game's "
           "name, and store nothing. Players connect directly when their routers allow it, else "
           "through the server's relay.");
    const SDL_FRect room = at(176, 353, 436, 36); // beside "Back"
    // Offers five text sizes, from the normal one down to 0.6 of it, to fit the note into its
    // fixed area.
    ui_.wrapped(note, room, theme::kDim,
                ui_.fitScale(note, room, {t, 0.9f * t, 0.8f * t, 0.7f * t, 0.6f * t}));
    if (ui_.button(at(84, 367, 82, 22), tr("Back")) || std::exchange(ui_.back, false)) leaveLan();
}

// True when a game was chosen to join at once.
bool NetPages::roomList(const RegionDirectory& directory) {
    // Entry 0 stands for all regions, so region i is entry i + 1. A filter of 2 therefore keeps
    // the games whose region is 1.
    std::vector<std::string> names{tr("All regions")};
    for (const RegionDirectory::Region& region : directory.regions) names.push_back(trRegion(region.region));
    // The filter outlives the directory, and a changed server list may have fewer regions than
    // before.
    roomFilter_ = std::clamp(roomFilter_, 0, static_cast<int>(names.size()) - 1);
    ui_.choice(at(28, 92, 220, 18), tr("Show"), roomFilter_, names);

    std::vector<RegionDirectory::Game> games = directory.games();
    std::erase_if(games,
                  [this](const auto& game) { return roomFilter_ > 0 && game.region != roomFilter_ - 1; });
    const SDL_FRect list = at(28, 114, 400, 184);
    const float t = menu_.bodyScale_;
    if (games.empty()) {
        ui_.panel(list, render::rgba(30, 20, 13, 214));
        const float inset = 10 * ui_.labelScale;
        SDL_FRect area{list.x + inset, list.y + inset, list.w - 2 * inset, list.h - 2 * inset};
        // An empty list has three causes, told apart in this order: answers are still due, servers
        // answer but have no games, or no server answers. Without the first test the page would
        // report a failure while it is still asking.
        if (!directory.settled()) {
            ui_.wrapped(tr("Asking the online servers for games..."), area, theme::kDim, t);
        } else if (directory.anyOnline()) {
            ui_.wrapped(tr("No public games right now. Host one, or join a friend's private game with its "
                           "room code."),
                        area, theme::kDim, t);
        } else {
            ui_.text(tr("Online server not available"), area.x, area.y, theme::kBad, t);
            area.y += ui_.textHeight(t) + 8 * ui_.labelScale;
            ui_.wrapped(tr("No region answers. Check the server list below, or play over LAN / direct IP on "
                           "the other tabs."),
                        area, theme::kDim, t);
        }
        return false;
    }
    std::vector<ListRow> rows;
    // The selection is kept as a room code and not as a row, so it follows its game when a refresh
    // moves the rows. A typed code that matches a listed game selects it in the same way.
    std::vector<std::string> codes;
    int row = -1; // the game whose code is joined
    for (const RegionDirectory::Game& game : games) {
        const RegionDirectory::Region& region = directory.regions[game.region];
        codes.push_back(corvane::displayRoomCode(region.region.code, game.room.code));
        if (codes.back() == settings_.mpRoomCode) row = static_cast<int>(rows.size());
        rows.push_back(rowOf(game, region));
    }
    const int before = row, activated = ui_.list(list, rows, row, roomScroll_);
    // Written only when the selection moves; otherwise a code typed by hand, which may match no
    // row, would be at risk in every frame.
    if (row != before) settings_.mpRoomCode = codes[row];
    if (activated < 0) return false;
    // Only an empty password field holds the join back here. Whether a typed password is right is
    // not checked at this point.
    const bool locked = (games[activated].room.flags & corvane::kPasswordSet) && joinPassword_.empty();
    if (locked) menu_.showNotice(tr("This game needs a password: type it, then press Join"));
    return !locked;
}

void NetPages::pasteRoomCode() {
    // SDL hands over ownership of the text, so it is copied and then released with SDL_free. A
    // null result becomes an empty string, which takes the same path as any other text without a
    // code.
    char* const clipboard = SDL_GetClipboardText();
    const std::string text = clipboard ? clipboard : "";
    SDL_free(clipboard);
    std::string region, code, server;
    // The parse decides whether the text is accepted, and the setting stays as it was if it fails.
    // A link is stored whole, because the short form made of region and code would lose its
    // server.
    if (!corvane::parseInvite(text, region, code, server))
        menu_.showNotice(tr("The clipboard holds no room code or invite link"));
    else // a link may name a server
        settings_.mpRoomCode = text.contains("/join/") ? text : corvane::displayRoomCode(region, code);
}

// Expects a non-empty room code and no connection, as internetTab() checks. The text fields are
// stopped first, since the page is about to give way to the connection.
void NetPages::joinRoom(const std::string& homeRegion) {
    fields_.stop();
    const std::string name = playerName();
    std::string server, code, region, error;
    std::vector<net::OnlineRegion> known; // also by the codes that servers gave themselves
    for (const RegionDirectory::Region& each : regions().regions) known.push_back(each.region);
    if (net::resolveRoom(settings_.mpRoomCode, known, homeRegion, server, code, region, error)) {
        // The password of the room before opens no room that has none.
        const bool open = std::ranges::any_of(regions().games(), [&](const RegionDirectory::Game& game) {
            return game.room.code == code && !(game.room.flags & corvane::kPasswordSet);
        });
        begin(NetConnect::joinOnline(
            server, corvane::displayRoomCode(region, code), open ? "" : joinPassword_, name,
            formats::rulesFingerprint(menu_.dataDir_), net::clockMs(), error, settings_.mpRelayOnly));
    }
    // An unresolved code and a connection that could not begin both end here with an empty
    // connect_, and error holds the text for either case.
    if (connect_)
        connect_->attachContent(menu_.dataDir_);
    else
        menu_.showNotice(trNet(error));
}

// --- Hosting -----------------------------------------------------------------------------------------------

// True when the player goes to choose the map.
bool NetPages::hostRows(const RegionDirectory& directory, int region, bool joining) {
    // Draws the hosting column and stores each change in the settings at once, with menu_.dirty
    // set for the choices. The region is passed in already resolved, so "Auto" and a named region
    // are hosted the same way.
    const float t = menu_.bodyScale_;
    SDL_FRect place = at(440, 190, 0, 0);
    ui_.text(tr("Host a game"), place.x, place.y, theme::kAccent, t);

    const int best = directory.best();
    std::vector<std::string> names{
        best < 0 ? tr("Auto") : trf("Auto: %s", trRegion(directory.regions[best].region).c_str())};
    for (const RegionDirectory::Region& each : directory.regions) names.push_back(trRegion(each.region));
    // Entry 0 is "Auto" and region i is entry i + 1. As regionNamed() gives -1 for an empty or
    // unknown name, 1 + -1 selects "Auto" without a case of its own.
    int index = 1 + regionNamed(directory, settings_.mpRegion);
    if (ui_.choice(at(440, 201, 172, 20), tr("Region"), index, names)) {
        // Stores the region's key and not its position, which could mean another server after the
        // list changes.
        settings_.mpRegion = index == 0 ? "" : keyOf(directory.regions[index - 1].region);
        menu_.dirty = true;
    }
    // The choice counts the other way round from the setting: entry 0 is public, so the flag is
    // inverted when read and compared with 0 when written.
    int privateRoom = !settings_.mpOnlinePublic;
    if (ui_.choice(at(440, 222, 172, 20), tr("Room"), privateRoom, {tr("Public"), tr("Private")})) {
        settings_.mpOnlinePublic = privateRoom == 0;
        menu_.dirty = true;
    }
    fields_.field(ui_, at(440, 243, 172, 20), tr("Password"), hostPassword_, HostPassword, kPasswordBytes,
                  TextFields::Masked);
    // The settings may hold a number outside the three modes, and the choice needs a valid entry.
    // The clamped value is written back only when the player changes it.
    int mode = std::clamp(settings_.mpMode, 0, 2);
    if (ui_.choice(at(440, 264, 172, 20), tr("Mode"), mode,
                   {tr(kMultiplayerModes[0]), tr(kMultiplayerModes[1]), tr(kMultiplayerModes[2])})) {
        settings_.mpMode = mode;
        // The mode decides whether maps or missions are listed, so the old scroll position would
        // belong to another list.
        listScroll_ = 0;
        menu_.dirty = true;
    }

    const bool mission = mode == 2;
    const std::vector<GameChoice::Entry> list = games_.entries(mission);
    place = at(440, 287, 172, 0);
    // chosen() gives 0 even for an empty list, so the index may be used only after this test.
    if (!list.empty())
        ui_.text(ui_.ellipsize(list[games_.chosen(mission)].label, place.w, t), place.x, place.y, theme::kDim,
                 t);
    if (ui_.button(at(440, 299, 172, 18), tr(mission ? "Choose mission..." : "Choose map..."),
                   ButtonStyle::Normal, !joining)) {
        // Choosing takes place on the Host tab. Text input ends first, because the fields of this
        // tab are no longer drawn there; picksForRoom_ records that the choice is for an online
        // room. The caller stops drawing on true.
        fields_.stop();
        picksForRoom_ = true;
        tab_ = Tab::Host;
        listScroll_ = 0;
        return true;
    }
    // The button stays disabled without a region, while joining or with nothing to host, which
    // also keeps a region of -1 from being used as an index. connect_ is tested after the button,
    // so the button is drawn in either case.
    if (ui_.button(at(440, 320, 172, 20),
                   tr(settings_.mpOnlinePublic ? "Host public game" : "Host private game"),
                   ButtonStyle::Emphasised, region >= 0 && !joining && !list.empty()) &&
        !connect_)
        hostRoom(directory.regions[region].region.server);
    return false;
}

void NetPages::hostRoom(const std::string& server) {
    fields_.stop();
    net::LobbySettings lobby;
    net::LobbyPlayer me;
    // Without valid settings nothing is begun, and no notice is shown from here.
    if (!hostSettings(lobby, me)) return;
    std::string error;
    // The chosen server is named separately from the full list of regions, which goes along too.
    // The lobby is opened only if connect_ is set afterwards.
    begin(NetConnect::hostOnline(lobby, me,
                                 {.server = server,
                                  .password = hostPassword_,
                                  .publicRoom = settings_.mpOnlinePublic,
                                  .relayOnly = settings_.mpRelayOnly,
                                  .regions = onlineRegionsOf(settings_)},
                                 formats::rulesFingerprint(menu_.dataDir_), error));
    if (connect_)
        openHostedLobby();
    else
        menu_.showNotice(trNet(error));
}

std::string NetPages::farRegionHint(int region) const {
    // The test for -1 must come first, as the ping is read by index. The index has to come from
    // the current directory_, so regions() must have run before.
    if (region < 0 || directory_->regions[region].pingMs < kFarAwayMs) return "";
    return trf("Your ping to %s is %d ms. Players connect directly when their routers allow it; if not, the "
               "game is relayed through that server and plays with more delay.",
               trRegion(directory_->regions[region].region).c_str(), directory_->regions[region].pingMs);
}

} // namespace vyr::platform
