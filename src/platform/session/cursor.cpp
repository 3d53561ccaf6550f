// Which pointer the player sees at a place of the screen.
#include "platform/session/session.h"
#include "render/hud/classic_sidebar.h"

#include <SDL3/SDL_keyboard.h>

#include <algorithm>

namespace vyr::platform {

// Chooses the picture, scale and variant of the pointer for a place on the screen. Keys, pointer
// mode and place are gathered in a query, which pickCursor() judges against the world; while the
// view scrolls, scrollCursor() may replace its answer. A paused or finished game returns the plain
// arrow before the world is asked at all.
Session::Pointer Session::cursorAt(float screenX, float screenY) {
    layout();
    const bool classic = classicOn();
    Pointer pointer{.cursor = render::Cursor::Arrow,
                    .scale = classic ? pictureScale_ : std::max(density, 1.0f),
                    .hq = !classic};
    SDL_FPoint picture{screenX, screenY}; // with the panels
    if (classic) {
        // From here on there are two positions: picture counts from the top of the whole picture,
        // as the classic sidebar needs it, and screenY from the top of the battlefield.
        picture = toPicture(screenX, screenY);
        screenX = picture.x;
        screenY = picture.y - static_cast<float>(fieldTop_);
    }
    if (paused || over()) return pointer;
    if (input.leftHeld) { // until it is clear whether this is a click or a box
        // This path does not write lastCursor_, so the pointer keeps its shape until the button is
        // released.
        pointer.cursor = lastCursor_;
        return pointer;
    }
    const SDL_Keymod keys = SDL_GetModState();
    render::CursorQuery query{.side = side,
                              .mode =
                                  input.placing >= 0 || cheatPlacing() ? PointerMode::Placement : input.mode,
                              .modern = modernControls(),
                              .overMap = onBattlefield(screenX, screenY),
                              .shroud = map_->shroudOn,
                              .ctrl = (keys & SDL_KMOD_CTRL) != 0,
                              .shift = (keys & SDL_KMOD_SHIFT) != 0,
                              .alt = (keys & SDL_KMOD_ALT) != 0,
                              .attackMove = attackMoveActive()};
    float worldX = 0, worldY = 0;
    if (query.overMap) {
        screenToWorld(screenX, screenY, worldX, worldY, true);
        query.worldX = static_cast<int>(worldX);
        query.worldY = static_cast<int>(worldY);
    } else if (radarOn()) {
        int x = 0, y = 0;
        // Only the yes or no is used; the world position found on the radar is dropped.
        query.onRadar = classic ? classic_->radarToWorld(picture.x, picture.y, *world, side, x, y)
                                : minimapPoint(screenX, screenY, worldX, worldY);
    }
    pointer.cursor = render::pickCursor(*world, query);
    // A pointer mode keeps its own cursor even at the edge of the screen, so the player still sees
    // what a click will do.
    if (query.mode == PointerMode::None)
        pointer.cursor = render::scrollCursor(pointer.cursor, scrolling_.dx, scrolling_.dy,
                                              scrolling_.atEdgeX, scrolling_.atEdgeY);
    lastCursor_ = pointer.cursor;
    return pointer;
}

} // namespace vyr::platform
