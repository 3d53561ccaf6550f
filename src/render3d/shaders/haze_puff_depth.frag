#version 450
#extension GL_GOOGLE_include_directive : require
// Where the rays through the smoke's small picture end.
#define DEPTH_BINDING 0
#include "haze_smoke.glsl"
layout(location = 0) out vec4 result;

void main() {
    result = vec4(smokeEnd(gl_FragCoord.xy * V.tex.xy, rayAt(gl_FragCoord.xy)).away);
}
