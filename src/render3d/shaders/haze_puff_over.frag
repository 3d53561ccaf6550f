#version 450
#extension GL_GOOGLE_include_directive : require
// The smoke's small picture over the scene, without running over the edges of what stands before it.
#define DEPTH_BINDING 2
#include "haze_smoke.glsl"
layout(set = 2, binding = 0) uniform sampler2D sum;
layout(set = 2, binding = 1) uniform sampler2D thickness;
layout(set = 2, binding = 4) uniform sampler2D smallDepth;
layout(std140, set = 3, binding = 2) uniform PuffCU {
    vec4 scale; // the small picture: scene pixels of a texel, size
};
layout(location = 0) out vec4 result;

void main() {
    vec2 pixel = gl_FragCoord.xy, at = pixel / scale.xy;
    float end = smokeEnd(pixel * V.tex.xy, rayAt(pixel)).away, total = 0;
    ivec2 middle = ivec2(floor(at)), last = ivec2(scale.zw) - 1;
    vec4 colour = vec4(0);
    for (int i = 0; i < 9; ++i) {
        ivec2 texel = clamp(middle + ivec2(i % 3, i / 3) - 1, ivec2(0), last);
        vec2 off = vec2(texel) + 0.5 - at;
        float apart = abs(texelFetch(smallDepth, texel, 0).r - end) / (0.015 * end + 1);
        float w = exp(-1.6 * dot(off, off) - min(apart, 40));
        total += w;
        vec4 s = texelFetch(sum, texel, 0);
        float cover = 1 - exp(-texelFetch(thickness, texel, 0).r);
        if (s.a > 0) colour += w * vec4(s.rgb / s.a, 1) * cover;
    }
    colour /= total;
    result = colour.a < 0.002 ? vec4(0) : colour;
}
