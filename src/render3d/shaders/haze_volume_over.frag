#version 450
#extension GL_GOOGLE_include_directive : require
// The marched dust over the scene, in the colours of the storm.
#define DEPTH_BINDING 0
#include "haze_volume.glsl"
layout(set = 2, binding = 1) uniform sampler2D cloudT;
layout(set = 2, binding = 2) uniform sampler2D wispT;
layout(set = 2, binding = 5) uniform sampler2D dust;
#include "../../render/shaders/haze.glsl"
layout(location = 0) out vec4 result;

void main() {
    vec2 pixel = gl_FragCoord.xy;
    vec3 ray = rayAt(pixel);
    vec2 g = V.eye.xz + ray.xz * planeDistance(ray);
    float fp = max(length(dFdx(g)), length(dFdy(g)));
    Surface s = surfaceAt(pixel, g);

    // The nearest texels that see the same surface.
    vec2 q = pixel * V.view.w - 0.5, f = fract(q);
    ivec2 first = ivec2(floor(q)), last = ivec2(V.view.xy * V.view.w) - 1;
    float depth = dot(s.at - V.eye.xyz, V.fwd.xyz), nearest = 1e9, total = 0;
    float away[4];
    for (int i = 0; i < 4; ++i) {
        float z = texelFetch(depthMap, clamp(first + ivec2(i % 2, i / 2), ivec2(0), last), 0).r;
        away[i] = abs((z >= 0.99999 ? V.view.z : distanceOf(z)) - depth);
        nearest = min(nearest, away[i]);
    }
    vec4 seen = vec4(0);
    for (int i = 0; i < 4; ++i) {
        vec2 side = vec2(i % 2, i / 2), share = mix(1 - f, f, side);
        float alike = exp(-min((away[i] - nearest) / (0.03 * max(depth, 1)), 40));
        float w = share.x * share.y * mix(alike, 1, smoothstep(0.8, 0.98, s.dark)) + 1e-5;
        seen += w * texelFetch(dust, clamp(first + ivec2(side), ivec2(0), last), 0);
        total += w;
    }
    seen /= total;
    float lowest = s.lowest;
    if (max(seen.r, max(lowest, s.dark)) < 0.002) {
        result = vec4(0);
        return;
    }
    // The look lies half way between the flat storm and the dust itself, and is plainer seen from the side.
    vec3 at = V.eye.xyz + ray * seen.a * V.view.z;
    vec2 p = mix(g, at.xz + normalize(V.fwd.xz + 1e-5) * at.y, 0.5);
    vec3 pattern = hazePattern(p, fp * mix(2.2, 1, abs(V.fwd.y)), hzMotion(p)), veil = mix(mid.rgb, hi.rgb, 0.45);
    vec4 storm = vec4((pattern * seen.g + veil * (1 - seen.g)) * seen.b * seen.r, seen.r);
    float full = max(lowest, smoothstep(0.98, 0.999, s.dark)), more = max(full - storm.a, 0);
    storm += vec4(pattern * more, more);
    storm = hazeClearOver(storm, hzClear(s.at.xz), full);
    result = vec4(storm.rgb, max(1 - (1 - storm.a) / max(1 - lowest, 0.001), smoothstep(0.8, 0.98, s.dark)));
}
