/*
 * Keeps the options it is given; run returns 0 at once.
 */
#include "platform/app/app.h"

namespace vyr::platform {
App::App(Options o) : options(std::move(o)) {}
int App::run() {
    return 0;
}
} // namespace vyr::platform
