// A running network game on the sample data, with another player on a network inside the test.
#pragma once

#include "net/clock.h"
#include "net/fake_network.h"
#include "platform/multiplayer/net_connect.h"
#include "platform/multiplayer/start_records.h"
#include "platform/session/running_game.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <string>
#include <string_view>

namespace vyr::test {

class NetworkGame : public RunningGame {
protected:
    // Two players, the local one first.
    static game::MpStart twoPlayers() {
        game::MpStart record;
        record.map = "2PLAY1.MAP";
        record.players = {{.name = "Osprey", .side = 0}, {.name = "Kestrel", .side = 1}};
        record.inputDelay = 2;
        record.autoDelay = false;
        return record;
    }
    NetworkGame() { setenv("VYR_MP_REPLAY_DIR", (dir / "replays").c_str(), 1); }
    ~NetworkGame() override {
        if (local) local->session->state = net::NetSession::Finished; // nobody to say goodbye to
    }

    void play(const game::MpStart& record) {
        const GameStart wanted = gameStartOf(record);
        const auto sessionOf = [&](int player) {
            net::NetConfig config{.start = record, .localPlayer = player, .host = player == 0};
            config.links = {{.peer = 1 - player, .player = 1 - player}};
            config.linkTimeoutMs = 3'600'000; // a slow machine draws for long without a word
            return std::make_unique<net::NetSession>(network[player], config, net::clockMs());
        };
        local = std::make_shared<NetGame>();
        local->session = sessionOf(0);
        other = sessionOf(1);
        otherData = std::make_unique<GameData>(loadGameData(CORVANE_SAMPLE_DIR "/data", wanted));
        otherWorld = makeMpWorld(*otherData, record);
        SessionConfig config;
        config.interactive = true;
        config.netGame = local;
        start(wanted, config);
    }

    // A frame here, and whatever the other player can do meanwhile.
    void frame() {
        network.now = net::clockMs();
        other->poll(network.now);
        while (other->canTick(*otherWorld)) other->step(*otherWorld);
        other->flush(network.now);
        for (net::NetEvent& event : other->takeEvents()) heard.push_back(std::move(event));
        frames(1);
    }
    // Gives up after five seconds, but not before it has drawn what a quick machine draws in them.
    template<class Condition> bool playUntil(const Condition& condition) {
        const std::uint64_t end = net::clockMs() + 5000;
        for (int count = 0; !condition(); ++count, frame())
            if (net::clockMs() > end && count > 300) return false;
        return true;
    }
    bool shows(std::string_view text) {
        return std::ranges::any_of(
            look(), [&](const render::DrawnItem& item) { return item.text.starts_with(text); });
    }

    // As the program hands them on while the menu is open or the own game has ended.
    void send(const SDL_Event& event) {
        if (session->overlayEvent(event)) return;
        ui.handleEvent(event);
        session->handleEvent(event);
    }
    void key(SDL_Keycode code, bool down) {
        SDL_Event event{};
        event.type = down ? SDL_EVENT_KEY_DOWN : SDL_EVENT_KEY_UP;
        event.key.key = code;
        event.key.down = down;
        send(event);
    }
    void tap(SDL_Keycode code) {
        for (const bool down : {true, false}) {
            key(code, down);
            frame();
        }
    }
    void type(const char* text) {
        SDL_Event event{};
        event.type = SDL_EVENT_TEXT_INPUT;
        event.text.text = text;
        send(event);
    }
    void clickOn(std::string_view text) {
        const std::vector<render::DrawnItem> drawn = look();
        const auto item = std::ranges::find_if(drawn, [&](const render::DrawnItem& each) {
            return each.text == text && std::string_view(each.kind) != "text";
        });
        ASSERT_NE(item, drawn.end()) << text;
        for (const bool down : {true, false}) {
            send(mouseButtonEvent(down, item->rect.x + item->rect.w / 2, item->rect.y + item->rect.h / 2));
            frame();
        }
    }

    FakeNetwork network{2};
    std::shared_ptr<NetGame> local;
    std::unique_ptr<net::NetSession> other;
    std::unique_ptr<GameData> otherData;
    std::unique_ptr<game::World> otherWorld;
    std::vector<net::NetEvent> heard; // by the other player
};

} // namespace vyr::test
