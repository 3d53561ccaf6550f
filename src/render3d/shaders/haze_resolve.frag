#version 450
#extension GL_GOOGLE_include_directive : require
// This frame's dust blended into what the last frames saw of the same place.
#define DEPTH_BINDING 0
#include "haze_volume.glsl"
layout(set = 2, binding = 4) uniform sampler2D marched;
layout(set = 2, binding = 5) uniform sampler2D history;
layout(location = 0) out vec4 result;

void main() {
    ivec2 pixel = ivec2(gl_FragCoord.xy), last = ivec2(V.view.xy * V.view.w) - 1;
    vec4 now = texelFetch(marched, pixel, 0);
    result = now;
    if (D.prevEye.w < 0.5) return;
    vec3 at = V.eye.xyz + rayAt(gl_FragCoord.xy / V.view.w) * now.a * V.view.z - D.prevEye.xyz;
    float z = dot(at, D.prevFwd.xyz);
    if (z <= 0) return;
    vec2 ndc = vec2(dot(at, D.prevRight.xyz) / D.prevFwd.w, dot(at, D.prevUp.xyz) / D.prevRight.w) / z;
    if (any(greaterThan(abs(ndc), vec2(1)))) return;
    vec2 uv = (ndc * vec2(0.5, -0.5) + 0.5) * V.view.xy * V.view.w * V.tex.xy;
    vec4 least = now, most = now;
    for (int i = 0; i < 9; ++i) {
        vec4 near = texelFetch(marched, clamp(pixel + ivec2(i % 3, i / 3) - 1, ivec2(0), last), 0);
        least = min(least, near);
        most = max(most, near);
    }
    result = mix(clamp(textureLod(history, uv, 0), least, most), now, D.prevUp.w);
}
