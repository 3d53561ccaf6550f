#version 450
#extension GL_GOOGLE_include_directive : require
// What each column of the storm over the map holds: coverage, share of the storm's own look in its colour, how
// high its dust reaches, and the ground under it.
#define DEPTH_BINDING 0
#include "haze_volume.glsl"
layout(set = 2, binding = 1) uniform sampler2D cloudT;
layout(set = 2, binding = 2) uniform sampler2D wispT;
layout(set = 2, binding = 4) uniform sampler2D heights;
#include "../../render/shaders/haze.glsl"
layout(location = 0) out vec4 result;

float groundAt(vec2 p) {
    return textureLod(heights, (p - D.region.xy) / D.region.zw, 0).r * 512 - 64 - D.vol.z;
}

void main() {
    float texel = D.region.z / V.view.x;
    vec2 p = D.region.xy + gl_FragCoord.xy * texel;
    vec3 motion = hzMotion(p);
    vec2 wd = drift(motion);
    float d = hz3Upwind(p);
    float plume = smoothstep(0.55, 0.85, 0.6 * hazeNoise((p - 5 * wd) / 520) +
                                             0.5 * textureLod(cloudT, (p - 8 * wd) / 700, 0).w);
    float ground = groundAt(p), flatter = 1 - smoothstep(0.8, 0.98, d), h = ground * flatter;
    float high = (0.4 + 0.6 * d * d) * (1 + D.misc.z * plume * d * d * d * d) / (1 + D.misc.z);
    float coded = (h + 64) / 320;
    if (d >= 0.999) {
        result = vec4(1, 1, high, coded);
        return;
    }
    vec2 bent = p + hazeEdgeWarp(p, motion);
    float here = hz3Upwind(bent), m1 = hz3Upwind(bent - 64 * wind.xy), m2 = hz3Upwind(bent - 128 * wind.xy);
    float beyond = V.edge.x >= 0.5 ? hazeBeyondVeil(outside(p)) : 0;
    if (max(max(max(d, here), max(m1, m2)), beyond) < 0.002) {
        result = vec4(0, 1, high, coded);
        return;
    }
    vec3 front = hazeFront(p, texel, motion, here, m1, m2, 1);
    front.y = max(front.y, beyond);
    vec4 white = hazeOver(front, 0, vec3(1)), black = hazeOver(front, 0, vec3(0));
    // Dust gathers in hollows.
    float around = (groundAt(p + vec2(64, 0)) + groundAt(p - vec2(64, 0)) + groundAt(p + vec2(0, 64)) +
                    groundAt(p - vec2(0, 64))) / 4;
    float low = saturate((around - ground) / 40) * flatter;
    result = vec4(1 - pow(1 - min(white.a, 0.999), 1 + 0.8 * low), saturate((white.r - black.r) / max(white.a, 0.001)),
                  high, coded);
}
