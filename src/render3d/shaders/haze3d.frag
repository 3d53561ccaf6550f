#version 450
#extension GL_GOOGLE_include_directive : require
// The storm as a flat layer over the scene. Under the storm's smoke it is the opaque floor: its edge is plainer,
// ends soon, and lies low against what stands in it.
#define DEPTH_BINDING 0
#include "haze3d.glsl"
layout(set = 2, binding = 1) uniform sampler2D cloudT;
layout(set = 2, binding = 2) uniform sampler2D wispT;
layout(set = 2, binding = 4) uniform sampler2D eased; // the mask, clearing slowly
#include "../../render/shaders/haze.glsl"
layout(location = 0) out vec4 result;

bool underSmoke() {
    return V.xtra.x > 0;
}

float easedAt(float dark, vec2 p) {
    if (!underSmoke() || dark >= 0.999 || outside(p) > 0) return dark;
    return max(dark, textureLod(eased, p / map.xy, 0).a);
}

float upwind(vec2 p) {
    return easedAt(hz3Upwind(p), p);
}

float clearAt(vec2 p) {
    float k = hzClear(p);
    if (!underSmoke() || k <= 0) return k;
    float ragged = hazeNoise(p / 23) * 0.65 + hazeNoise(p / 9) * 0.35 - 0.5;
    return saturate(k * 1.5 + ragged * 0.9 * min(k * 4, 1));
}

void main() {
    vec2 pixel = gl_FragCoord.xy;
    vec3 ray = rayAt(pixel);
    vec2 g = V.eye.xz + ray.xz * planeDistance(ray);
    float fp = max(length(dFdx(g)), length(dFdy(g)));
    Surface s = surfaceAt(pixel, g);
    vec2 p = s.at.xz;
    s.dark = easedAt(s.dark, p);
    vec3 motion = hzMotion(g);
    if (s.dark >= 0.999) {
        result = vec4(hazePattern(g, fp, motion), 1);
        return;
    }

    vec2 bent = p + hazeEdgeWarp(p, motion);
    float here = upwind(bent), m1 = upwind(bent - 64 * wind.xy), m2 = upwind(bent - 128 * wind.xy);
    if (max(max(s.dark, here), max(m1, m2)) < 0.002) {
        result = vec4(0);
        return;
    }
    vec3 front = hazeFront(p, fp, motion, here, m1, m2, V.xtra.y);
    if (underSmoke()) {
        front.yz *= smoothstep(0.02, 0.3, here);
        front *= mix(exp(-max(s.at.y - V.eye.w, 0) / V.xtra.x), 1, smoothstep(0.8, 0.98, s.dark));
    }
    if (V.edge.x >= 0.5) front.y = max(front.y, hazeBeyondVeil(outside(p)));
    vec3 pattern = max(front.x, s.lowest) > 0.003 ? hazePattern(g, fp, motion) : mid.rgb;
    vec4 storm = hazeClearOver(hazeOver(front, s.lowest, pattern), clearAt(p), s.lowest);
    result = vec4(storm.rgb, max(1 - (1 - storm.a) / max(1 - s.lowest, 0.001), smoothstep(0.8, 0.98, s.dark)));
}
