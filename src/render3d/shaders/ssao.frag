#version 450
#extension GL_GOOGLE_include_directive : require
// How much of the sky the ground and the objects around each point take away: red widely, green in creases.
layout(set = 2, binding = 0) uniform sampler2D depthMap;
#include "ssao.glsl"
layout(location = 0) out vec4 result;

vec3 place(ivec2 p) {
    p = clamp(p, ivec2(0), ivec2(tex.zw) - 1);
    float z = distanceOf(texelFetch(depthMap, p, 0).r);
    return vec3(((vec2(p) + 0.5) / tex.zw * 2.0 - 1.0) * proj.xy * z, z);
}

void main() {
    ivec2 px = ivec2(gl_FragCoord.xy);
    result = vec4(1);
    if (texelFetch(depthMap, px, 0).r >= 0.99999) return;
    vec3 at = place(px);
    vec3 left = at - place(px - ivec2(1, 0)), right = place(px + ivec2(1, 0)) - at;
    vec3 above = at - place(px - ivec2(0, 1)), below = place(px + ivec2(0, 1)) - at;
    vec3 n = cross(abs(left.z) < abs(right.z) ? left : right, abs(above.z) < abs(below.z) ? above : below);
    n = normalize(dot(n, at) > 0.0 ? -n : n);

    float turn = 6.2831853 * fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715))));
    float pixels = tex.z * 0.5 / (at.z * proj.x); // of a world pixel here
    float radius = min(k.x * pixels, 40.0), hidden = 0.0;
    for (int i = 0; i < 10; ++i) {
        float angle = turn + float(i) * 2.399963, away = radius * pow((float(i) + 0.5) / 10.0, 0.75) + 0.8;
        vec3 v = place(ivec2(floor(gl_FragCoord.xy + vec2(cos(angle), sin(angle)) * away))) - at;
        hidden += max(dot(v, n) * inversesqrt(dot(v, v) + 0.001) - k.z, 0.0) * clamp(1.0 - dot(v, v) / (k.w * k.w), 0.0, 1.0);
    }
    result.r = mix(1.0, clamp(1.0 - hidden * k.y / 10.0, 0.0, 1.0), smoothstep(0.6, 1.6, radius));

    if (k2.x <= 0.0) return;
    radius = min(k2.x * pixels, 16.0);
    hidden = 0.0;
    for (int i = 0; i < 6; ++i) {
        float angle = turn + 1.3 + float(i) * 2.399963, away = radius * (float(i) + 0.5) / 6.0 + 0.8;
        vec3 v = place(ivec2(floor(gl_FragCoord.xy + vec2(cos(angle), sin(angle)) * away))) - at;
        hidden += max(dot(v, n) * inversesqrt(dot(v, v) + 0.001) - k.z, 0.0) * clamp(1.0 - dot(v, v) / (k2.z * k2.z), 0.0, 1.0);
    }
    result.g = mix(1.0, clamp(1.0 - hidden * k2.y / 6.0, 0.0, 1.0), smoothstep(0.6, 1.6, radius));
}
