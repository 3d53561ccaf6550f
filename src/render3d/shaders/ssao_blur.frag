#version 450
#extension GL_GOOGLE_include_directive : require
// Smooths the occlusion, but not across the edges of things.
layout(set = 2, binding = 0) uniform sampler2D occlusion;
layout(set = 2, binding = 1) uniform sampler2D depthMap;
#include "ssao.glsl"
layout(location = 0) out vec4 result;

void main() {
    ivec2 px = ivec2(gl_FragCoord.xy), last = ivec2(tex.zw) - 1;
    float depth = texelFetch(depthMap, px, 0).r;
    result = vec4(1);
    if (depth >= 0.99999) return;
    float here = distanceOf(depth), pixel = here * proj.y * 2.0 / tex.w, total = 0.0; // world pixels
    vec2 sum = vec2(0);
    for (int y = -2; y <= 2; ++y)
        for (int x = -2; x <= 2; ++x) {
            ivec2 p = clamp(px + ivec2(x, y), ivec2(0), last);
            float away = length(vec2(x, y)), there = distanceOf(texelFetch(depthMap, p, 0).r);
            float w = clamp(1.0 - abs(there - here) / ((1.5 + 1.5 * away) * pixel + 0.5), 0.0, 1.0) * (1.0 - 0.06 * away * away);
            sum += w * texelFetch(occlusion, p, 0).rg;
            total += w;
        }
    result.rg = sum / total;
}
