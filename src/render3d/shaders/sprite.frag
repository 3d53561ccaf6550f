#version 450
#extension GL_GOOGLE_include_directive : require
// Pictures that stand in the scene or lie on the ground.
layout(location = 0) in vec2 texAt;
layout(location = 1) in vec4 tint;
layout(location = 2) in vec4 extra;
layout(location = 3) in vec3 shadowAt;
layout(location = 4) in vec4 world;
layout(set = 2, binding = 0) uniform sampler2D picture;
layout(set = 2, binding = 1) uniform sampler2D shroud;
layout(set = 2, binding = 2) uniform sampler2DShadow shadowMap;
layout(std140, set = 3, binding = 0) uniform FU {
    vec4 mode; // 0 lit, 1 light, 2 shadow, 3 relief; shroud on; map size
    vec4 fogColor;
    vec4 shadow; // on, texel, brightness in full shadow, bias
};
layout(location = 0) out vec4 result;
#define GRID_BINDING 3
#include "lighting.glsl"

void main() {
    vec4 c = texture(picture, texAt);
    float fog = extra.w * aerialK();
    vec2 ground = extra.yz, mapSize = mode.zw;
    float dark = mode.y > 0.5 ? shroudAt(shroud, ground, mapSize) : 0.0;

    if (mode.x > 2.5) { // the picture is a normal map, the colour the sun's direction on it
        vec2 tilt = c.rg * 2.0 - 1.0;
        vec3 n = vec3(tilt, sqrt(max(1.0 - dot(tilt, tilt), 0.0))), sun = normalize(tint.rgb * 2.0 - 1.0);
        float amb = 0.62, dif = 0.55 * shadowPCF(shadowMap, shadowAt, shadow);
        float lit = (amb * (0.55 + 0.45 * n.z) + dif * max(dot(n, sun), 0.0)) / (amb + dif * max(sun.z, 0.0));
        float k = c.a * tint.a * (1.0 - dark) * (1.0 - fog);
        result = vec4(vec3(0.5 * mix(1.0, clamp(lit * c.b * 2.0, 0.0, 2.0), k)), 1);
        return;
    }

    c *= tint;
    c.rgb = min(c.rgb + extra.x * c.a, vec3(1));
    // Only what flies may be seen beyond the map; its own transparency tells how much of it.
    bool outside = any(lessThan(ground, vec2(0))) || any(greaterThan(ground, mapSize));
    if (outside) dark = world.w > 0.5 ? 0.0 : 1.0;
    if (mode.x < 0.5) {
        if (c.a < 0.004 || dark > 0.996) discard;
        vec3 albedo = c.rgb;
        c.rgb *= mix(shadow.z, 1.0, shadowPCF(shadowMap, shadowAt, shadow));
        c.rgb = satur(c.rgb) * L.spriteTint.rgb;
        c.rgb += albedo * pointLights(world.xyz, vec3(0, 1, 0), world.w > 0.5 ? 0.4 : 0.8);
        c.rgb *= dustHaze(vec3(ground.x, 0, ground.y));
        c.rgb = mix(c.rgb, fogColor.rgb, fog) * (1.0 - dark);
    } else if (mode.x < 1.5) {
        c.rgb *= (1.0 - dark) * (1.0 - fog);
    } else {
        c.rgb = mix(c.rgb, vec3(1), max(dark, fog));
    }
    result = c;
}
