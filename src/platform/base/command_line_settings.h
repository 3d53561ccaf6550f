// What the command line changes in the settings for one run.
#pragma once

#include "platform/base/options.h"
#include "platform/base/settings.h"

namespace vyr::platform {

// A run that is not interactive starts from defaults that look the same on every machine.
void applyOptions(const Options& options, Settings& settings, bool interactive);

} // namespace vyr::platform
