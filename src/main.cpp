#include "platform/app/app.h"

#include <utility>

int main(int argc, char** argv) {
    using namespace vyr::platform;
    App app(parseArgs(argc, argv));
    return app.run();
}
