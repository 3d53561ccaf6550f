// Fingers on a running game.
#pragma once

#include "platform/base/settings.h"
#include "platform/session/session.h"

namespace vyr::platform {

class TouchControls {
public:
    explicit TouchControls(Settings&) {}

    void handleEvent(const SDL_Event&, Session&, Ui&, SDL_Window*) {}
    void update(Session&, Ui&) {}
    void draw(Session&, Ui&) {}
    void reset() {}

    bool visible = false;
};

} // namespace vyr::platform
