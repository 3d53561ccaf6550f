/*
 * Parses the arguments after the relaunch step, then prints the help or runs the App, whose result
 * is the exit code.
 */
#include "platform/app/app.h"
#include "platform/base/relaunch.h"

#include <cstdio>

int main(int argc, char** argv) {
    using namespace vyr::platform;
    relaunchWithAllocatorSetting(argv);
    Options options = parseArgs(argc, argv);
    if (options.help) {
        std::fputs(optionsHelp().c_str(), stdout);
        return 0;
    }
    App app(std::move(options));
    return app.run();
}
