// The page that lists every film of the game and plays them.
#pragma once

#include "platform/ui/ui.h"

namespace vyr::platform {

class Movies;

class MoviesPage {
public:
    // Draws on the backdrop that is there. False: the user leaves the page. Films may be missing (null).
    bool frame(Ui& ui, Movies* movies);

private:
    // Kept when the page is left.
    int row_ = 0;
    float scroll_ = 0;
};

} // namespace vyr::platform
