#version 450
#extension GL_GOOGLE_include_directive : require
// The shroud's darkness as the storm's smoke follows it: it covers at once, and lets go slowly and in rags.
#include "../../render/shaders/haze_base.glsl"
layout(set = 2, binding = 0) uniform sampler2D mask;
layout(set = 2, binding = 1) uniform sampler2D before;
layout(std140, set = 3, binding = 0) uniform SmoothU {
    vec4 k; // seconds, factor of a return, 1: there is a picture before; least step
};
layout(location = 0) out vec4 result;

void main() {
    ivec2 at = ivec2(gl_FragCoord.xy);
    float c = texelFetch(mask, at, 0).a, p = texelFetch(before, at, 0).r;
    float ragged = 0.65 * hazeNoise(vec2(at) / 5.3) + 0.35 * hazeNoise(vec2(at) / 1.9);
    float clearing = exp(-k.x / (0.75 * (0.45 + 1.1 * ragged)));
    if (k.z < 0.5 || c >= 0.999) result = vec4(c);
    else if (c < p) result = vec4(max(c, c + (p - c) * clearing - k.w));
    else result = vec4(min(c, c + (p - c) * k.y + 0.1 * k.w));
}
