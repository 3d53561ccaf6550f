// The soft shroud drawn as a sandstorm over the flat battlefield.
#version 450
#extension GL_GOOGLE_include_directive : enable

layout(location = 0) in vec4 tint;
layout(location = 1) in vec2 place;
layout(location = 0) out vec4 result;

layout(set = 2, binding = 0) uniform sampler2D mask;
layout(set = 2, binding = 1) uniform sampler2D cloudT;
layout(set = 2, binding = 2) uniform sampler2D wispT;
layout(set = 3, binding = 0) uniform Haze {
    vec4 lo, mid, hi, wind, map, sun, warm, flash, flashCol;
    vec4 bolt[6], puff[4], disc[24];
};

#include "haze.glsl"

// How dark the shroud is at a point of the map, or beyond it.
float hzDark(vec2 q) {
    float d = textureLod(mask, clamp(q / map.xy, 0, 1), 0).a * tint.a;
    if (map.z > 1.5) {
        vec2 o = max(max(-q, q - map.xy), 0);
        if (o.x + o.y > 0) d = 1 - (1 - d) * (1 - hazeBeyond(length(o)));
    } else if (map.z > 0.5) {
        vec2 e = min(q, map.xy - q);
        d = max(d, 1 - smoothstep(0, 16, min(e.x, e.y)));
    }
    return d;
}

void main() {
    vec2 p = place * map.xy;
    float d = hzDark(p);
    bool deep = d >= 0.999;
    vec3 motion = hzMotion(p), front = vec3(1, 0, 0);
    if (!deep) {
        vec2 pw = p + hazeEdgeWarp(p, motion);
        float dw = hzDark(pw), m1 = hzDark(pw - 64 * wind.xy), m2 = hzDark(pw - 128 * wind.xy);
        if (max(max(d, dw), max(m1, m2)) < 0.002) {
            result = vec4(0);
            return;
        }
        front = hazeFront(p, wind.w, motion, dw, m1, m2, 1);
        if (map.z > 1.5) front.y = max(front.y, hazeBeyondVeil(length(max(max(-p, p - map.xy), 0))));
    }
    float lowest = hazeFloor(d);
    vec3 pattern = max(front.x, lowest) > 0.003 ? hazePattern(p, wind.w, motion) : mid.rgb;
    if (deep) {
        result = vec4(pattern, 1);
        return;
    }
    vec4 o = hazeClearOver(hazeOver(front, lowest, pattern), hzClear(p), lowest);
    result = vec4(o.rgb / max(o.a, 1e-4), o.a);
}
