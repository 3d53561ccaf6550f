#version 450
#extension GL_GOOGLE_include_directive : require
// One puff of the storm's smoke: a ball of noise that turns in the world, not with the view.
#define DEPTH_BINDING 0
#include "haze_smoke.glsl"
layout(set = 2, binding = 1) uniform sampler3D noiseT;
layout(std140, set = 3, binding = 2) uniform PuffFU {
    vec4 toSun; // w: softness against the scene, in radii
    vec4 misc;  // distance of the camera; depth over which nearer puffs win, world pixels
};
layout(location = 0) in vec2 corner;
layout(location = 1) flat in vec4 ball;
layout(location = 2) flat in vec4 look;
layout(location = 3) flat in vec4 place;
layout(location = 0) out vec4 sum;
layout(location = 1) out vec4 thickness;

float smoke(vec3 at) {
    return 0.64 * textureLod(noiseT, at, 0).r + 0.36 * textureLod(noiseT, at * 2.3 + 0.37, 0).r;
}

void main() {
    float r2 = dot(corner, corner);
    if (r2 >= 1) discard;
    vec3 toEye = normalize(V.eye.xyz - ball.xyz);
    vec3 x = normalize(V.right.xyz - toEye * dot(V.right.xyz, toEye)), y = cross(toEye, x);
    vec3 n = x * corner.x + y * corner.y + toEye * sqrt(1 - r2), at = ball.xyz + n * ball.w;

    vec2 pixel = gl_FragCoord.xy;
    SmokeEnd end = smokeEnd(pixel * V.tex.xy, rayAt(pixel));
    float z = dot(at - V.eye.xyz, V.fwd.xyz), soft = saturate((end.away - z) / (toSun.w * ball.w) + 0.35);
    // What the player may see stays in sight when smoke rises before it.
    soft *= mix(0.08, 1, smoothstep(0.05, 0.85, end.dark)) * (1 - 0.9 * hzClear(end.at));
    if (soft <= 0) discard;

    float c = cos(look.y), s = sin(look.y);
    mat3 turn = mat3(c, 0, -s, 0, 1, 0, s, 0, c);
    vec3 q = turn * n * 0.3 + vec3(look.z, look.z * 1.7, look.z * 0.6);
    float body = smoke(q), towardsSun = smoke(q + turn * toSun.xyz * 0.05);
    float cover = smoothstep(0, 0.62, (1 - r2) * 0.95 + (body - 0.5) * 1.5 * (0.35 + r2) - 0.06 - place.w);
    float a = look.x * cover * soft;
    if (a < 0.003) discard;

    float light = 0.46 + 0.34 * dot(n, toSun.xyz) + 1.6 * (body - towardsSun);
    light = light * mix(0.7, 1.04, 0.5 + 0.5 * n.y) * mix(0.7, 1.15, saturate(place.y * 1.6)) + place.x;
    light = mix(0.6 + place.x, light, smoothstep(0.1, 0.7, cover));
    light = saturate(light);
    vec3 rgb = light < 0.5 ? mix(lo.rgb, mid.rgb, light * 2) : mix(mid.rgb, hi.rgb, light * 2 - 1);
    rgb *= mix(1 + (1 - warm.rgb) * 0.2, warm.rgb, smoothstep(0.32, 0.68, place.z) * warm.a * 0.7);
    rgb += hzLightning(at.xz, z * V.right.w * 2 / V.view.y, 0.25 + 0.4 * body, n.xz * 0.5);

    float weight = exp(clamp((end.away - z) / misc.y, 0, 6)) * a;
    sum = vec4(rgb * a, a) * weight;
    thickness = vec4(-log(1 - min(a, 0.99)));
}
