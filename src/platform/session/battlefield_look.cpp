/*
 * Turns the player's settings into the fields of the look that the renderer reads, writing them
 * anew on each call. Most environment switches here can just take an effect away; the one for
 * group numbers replaces the setting.
 */
#include "platform/session/battlefield_look.h"

#include "platform/base/environment.h"
#include "platform/base/settings.h"

#include <cstdlib>
#include <string>

namespace vyr::platform {

void followSettings(render::BattlefieldLook& look, const Settings& settings) {
    // The environment is read once, at the first call, so later changes to it go unnoticed, while
    // changed settings take effect at the next call.
    static const bool hazeOff = switchValue("VYR_HAZE_OFF"), driftOff = switchValue("VYR_SAND_DRIFT_OFF"),
                      fadeOff = switchValue("VYR_SHROUD_FADE_OFF"), gradeOff = switchValue("VYR_GRADE_OFF"),
                      aerialOff = switchValue("VYR_AERIAL_OFF");
    static const std::string numbers = environment("VYR_GROUP_NUMBERS");
    const bool modern = settings.graphics != Settings::kOriginalLook;
    look.originalLook = !modern;
    look.softShroudOn = modern && settings.shroud == 1;
    look.shroudFade = look.softShroudOn && !fadeOff;
    look.sandstormHaze = modern && settings.shroudLook == 1;
    look.stormLightning = settings.stormLightning;
    look.dustHaze = modern && settings.dustHaze && !hazeOff;
    look.sandDrift = modern && settings.sandDrift && !driftOff;
    look.healthBarMode = settings.healthBars;
    // The original look shows none. Otherwise an empty text leaves the choice to the setting,
    // "off" gives 0, "selected" 1, and any other text 2.
    look.groupNumberMode = !modern                 ? 0
                           : numbers.empty()       ? settings.groupNumbers
                           : numbers == "off"      ? 0
                           : numbers == "selected" ? 1
                                                   : 2;

    look.reimagined = settings.reimagined;
    look.aerialHaze = settings.aerialHaze && settings.reimagined && !aerialOff;
    look.groundDust = settings.groundDust;
    look.wrecks = settings.vehicleWrecks;
    look.shadows = settings.shadows3d;
    look.ambientOcclusion = settings.ambientOcclusion;
    look.groundDetail = settings.groundDetail;
    look.designed = settings.terrain3d >= 1;
    look.faithful = settings.terrain3d == 2;
    // Reads look.faithful, so it must stay below that line. As faithful needs terrain3d == 2, a
    // value of 1 sets designed but never the natural grade.
    look.naturalGrade = settings.naturalGrade && settings.reimagined && look.faithful && !gradeOff;
    look.photoGround = settings.photoTerrain;
    look.surround = settings.mapSurroundings;
    look.surroundFull = settings.mapSurroundingsFull;
    look.originalInfantry = settings.infantry3d == 1 && settings.models3d == 0;
}

} // namespace vyr::platform
