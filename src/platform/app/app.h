// The application: one per process, owner of every top-level object.
#pragma once

#include "platform/app/options.h"
#include "platform/app/settings.h"

namespace vyr::platform {

class App {
public:
    explicit App(Options options);
    App(const App&) = delete;
    App& operator=(const App&) = delete;

    int run(); // the process's exit code

private:
    Options options;
    Settings settings;
};

} // namespace vyr::platform
