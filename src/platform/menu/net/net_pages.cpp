// The connection of the pages for network games, from hosting or joining until the game starts.
#include "platform/menu/net/net_pages.h"

#include "net/clock.h"
#include "net/lobby_rules.h"
#include "platform/sound/movies.h"

#include <utility>

namespace vyr::platform {

// Carries one connection from the menu's network pages into the game. On each call, poll advances
// it, reports its errors, starts a hosted game when the lobby allows and moves a joiner to the
// lobby page; take hands it over once the game has started. The LobbyPages object is built on
// first use around the current connection, so begin and take destroy it before that connection is
// replaced or moved out.
void NetPages::begin(std::unique_ptr<NetConnect> connection) {
    lobby_.reset();
    connect_ = std::move(connection);
}

void NetPages::drop() {
    fields_.stop();
    if (connect_) connect_->leave();
    begin(nullptr);
    previewPeer_.reset();
}

bool NetPages::inLobby() const {
    return connect_ && (connect_->lobbyHost || connect_->lobbyClient->status == net::LobbyClient::InLobby);
}

LobbyPages& NetPages::lobby() {
    if (!lobby_) lobby_ = std::make_unique<LobbyPages>(menu_, fields_, games_, *connect_);
    return *lobby_;
}

MenuResult NetPages::lobbyPage() {
    menu_.backdrop(menu_.backPicture_, 0.2f);
    if (inLobby()) {
        lobby().draw();
        // Once the game has started, leaving the lobby no longer drops the connection, because
        // take still has to hand it over.
        if (!lobby_->left || connect_->started()) return {};
        drop();
    }
    menu_.open(MenuPage::Multiplayer);
    return {};
}

void NetPages::poll(MenuResult& result) {
    if (!connect_) return;
    connect_->poll(net::clockMs());
    if (previewPeer_) previewPeer_->poll(net::clockMs());
    const bool ownPage = menu_.page == MenuPage::Multiplayer || menu_.page == MenuPage::Lobby;
    // The text is copied because drop destroys the connection that holds it, and the notice is
    // shown after that.
    if (const std::string error = connect_->error; !error.empty()) {
        drop();
        if (ownPage) menu_.open(MenuPage::Multiplayer);
        menu_.showNotice(error);
        return;
    }
    if (net::LobbyHost* host = connect_->lobbyHost.get(); host && lobbyBlocker(host->state).empty()) {
        // beginMovies runs only when the briefing is complete. If it returns true, the start waits
        // for moviesComplete; if false, the game starts at once.
        const bool briefed = briefingComplete(host->state) && !host->beginMovies();
        if (briefed || moviesComplete(host->state)) connect_->hostStart(menu_.dataDir_, 0);
    }
    if (connect_->started()) {
        result.action = MenuResult::Action::NetGame;
        return;
    }
    if (menu_.page == MenuPage::Multiplayer && connect_->lobbyClient && inLobby()) {
        fields_.stop();
        menu_.open(MenuPage::Lobby);
    }
}

// No film keeps a player from the game that starts, and the lobby's own ends with the wait for it.
void NetPages::pollDuringMovie() {
    const bool ofLobby = lobby_ && lobby_->filmPlays(); // a lost connection takes the lobby along
    MenuResult result;
    poll(result);
    const bool unwanted = ofLobby && (!connect_ || (inLobby() && !connect_->lobby().moviesActive));
    if (menu_.movies_ && (unwanted || result.action == MenuResult::Action::NetGame)) menu_.movies_->stop();
}

std::unique_ptr<NetConnect> NetPages::take() {
    scanner_.reset();
    fields_.stop();
    lobby_.reset();
    return std::move(connect_);
}

std::string NetPages::playerName() {
    if (settings_.playerName.empty()) settings_.playerName = "Player";
    menu_.dirty = true;
    return settings_.playerName;
}

} // namespace vyr::platform
