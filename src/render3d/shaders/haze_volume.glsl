// The storm as dust with real height. Heights count from the ground that the camera looks at.
#include "haze3d.glsl"
layout(std140, set = 3, binding = 2) uniform Haze3VU {
    vec4 region; // of the dust map: corner, size
    vec4 vol;    // lowest and highest dust, height of the camera's ground, steps
    vec4 light;  // sine of the sun's height, darkest and brightest dust, 0 or 1 + number of the frame
    vec4 misc;   // 1 / steps, scale height of the dust, what a plume adds to it, density
    vec4 toSun;  // w: how far the light is probed
    vec4 noise;  // 1 / period, rise, warp, drift with the wind
    vec4 prevEye; // the last frame's camera, as V has this one's; w: 1 when it may be used
    vec4 prevFwd;
    vec4 prevRight;
    vec4 prevUp; // w: weight of the new frame
} D;
