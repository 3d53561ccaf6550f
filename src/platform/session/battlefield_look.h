// The one place where settings become a picture of the battlefield. Both looks read the result: a new switch
// needs its member in BattlefieldLook and its line here.
#pragma once

#include "render/battlefield/battlefield_look.h"

namespace vyr::platform {

struct Settings;

void followSettings(render::BattlefieldLook& look, const Settings& settings);

} // namespace vyr::platform
