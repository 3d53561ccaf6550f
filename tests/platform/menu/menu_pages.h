#pragma once

#include "platform/base/mouse_events.h"
#include "platform/menu/menu.h"
#include "render/drawn_items.h"
#include "support/test_screen.h"

#include <gtest/gtest.h>

#include <string>
#include <string_view>
#include <vector>

namespace vyr::test {

using namespace vyr::platform;

// The menu on the sample game, used by the words that are on the screen.
class MenuPages : public testing::Test {
public:
    void SetUp() override {
        ui.patience = 0;
        settings.graphics = Settings::kEnhancedLook;
        menu.setPersistent(false);
        menu.setData(std::string(CORVANE_SAMPLE_DIR) + "/data");
    }
    void TearDown() override { render::gDrawnItems = nullptr; }

    MenuResult frame() {
        if (partner) partner->pollNetDuringMovie();
        drawn.clear();
        render::gDrawnItems = &drawn;
        return menu.frame();
    }
    const render::DrawnItem* find(std::string_view text) {
        const render::DrawnItem* found = nullptr; // what can be used comes before what only stands there
        for (const render::DrawnItem& item : drawn)
            if (item.text == text && (!found || item.kind != std::string_view("text"))) found = &item;
        return found;
    }
    MenuResult click(std::string_view text) {
        frame();
        const render::DrawnItem* item = find(text);
        if (!item) {
            ADD_FAILURE() << text << " is not on the page";
            return {};
        }
        // Left of the middle: a choice's label, not the way to its value before.
        const float x = item->rect.x + item->rect.w / 4, y = item->rect.y + item->rect.h / 2;
        ui.handleEvent(mouseMoveEvent(x, y));
        frame();
        return press(x, y);
    }
    MenuResult press(float x, float y) {
        MenuResult result;
        for (const bool down : {true, false}) {
            ui.handleEvent(mouseButtonEvent(down, x, y));
            result = frame();
        }
        return result;
    }
    MenuResult key(SDL_Scancode code) {
        frame();
        SDL_Event event{};
        event.type = SDL_EVENT_KEY_DOWN;
        event.key.scancode = code;
        event.key.key = SDL_GetKeyFromScancode(code, SDL_KMOD_NONE, false);
        ui.handleEvent(event);
        return frame();
    }

    test::TestScreen screen{1280, 800};
    Settings settings;
    Ui ui{screen.renderer};
    Menu menu{nullptr, screen.renderer, ui, settings};
    std::vector<render::DrawnItem> drawn;
    Menu* partner = nullptr; // in the same lobby: he goes on while this menu is used
};

} // namespace vyr::test
