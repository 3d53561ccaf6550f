// Draws into a texture of the viewport's size while it lives: cleared first, with the clip in force before.
#pragma once

#include <SDL3/SDL_render.h>

namespace vyr::render {

// Redirects drawing into a texture until the scope ends. The constructor records the old target,
// viewport and clip, switches over and clears; the destructor puts them back, so scopes must end
// in reverse order of their start.
class TargetScope {
public:
    TargetScope(SDL_Renderer* renderer, SDL_Texture* target, SDL_FColor clear, bool clipped = true)
        : renderer_(renderer), saved_(SDL_GetRenderTarget(renderer)),
          viewportSet_(SDL_RenderViewportSet(renderer)), clipSet_(SDL_RenderClipEnabled(renderer)) {
        // Read before the switch, because viewport and clip belong to the current target.
        SDL_GetRenderViewport(renderer, &viewport_);
        SDL_GetRenderClipRect(renderer, &clip_);
        SDL_SetRenderTarget(renderer, target);
        SDL_SetRenderViewport(renderer, nullptr);
        SDL_SetRenderClipRect(renderer, clipped && clipSet_ ? &clip_ : nullptr);
        SDL_FColor colour{};
        SDL_GetRenderDrawColorFloat(renderer, &colour.r, &colour.g, &colour.b, &colour.a);
        SDL_SetRenderDrawColorFloat(renderer, clear.r, clear.g, clear.b, clear.a);
        // The clear ignores the clip, so the whole texture takes the clear colour.
        SDL_RenderClear(renderer);
        // The draw colour belongs to the renderer, not the target, so it is handed back at once.
        SDL_SetRenderDrawColorFloat(renderer, colour.r, colour.g, colour.b, colour.a);
    }
    ~TargetScope() {
        // The target goes first: the next two calls act on whichever target is current.
        SDL_SetRenderTarget(renderer_, saved_);
        SDL_SetRenderViewport(renderer_, viewportSet_ ? &viewport_ : nullptr);
        SDL_SetRenderClipRect(renderer_, clipSet_ ? &clip_ : nullptr);
    }
    TargetScope(const TargetScope&) = delete;
    TargetScope& operator=(const TargetScope&) = delete;

private:
    SDL_Renderer* renderer_;
    SDL_Texture* saved_;
    SDL_Rect viewport_{}, clip_{};
    bool viewportSet_, clipSet_;
};

} // namespace vyr::render
