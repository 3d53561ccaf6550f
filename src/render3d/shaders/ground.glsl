// What the ground of the map and the land around it have in common: the map's own tiles, and their light.
// Before including it, define GRID_BINDING (lighting.glsl).
layout(location = 0) in vec3 world;
layout(location = 1) in vec3 normal;
layout(location = 2) in float sunSeen;
layout(set = 2, binding = 0) uniform sampler2DArray tiles;
layout(set = 2, binding = 1) uniform sampler2D tileMap; // a texel for each cell: its tile, and a quarter more where something is built
layout(set = 2, binding = 2) uniform sampler2D shroud;
layout(set = 2, binding = 3) uniform sampler2DShadow shadowMap;
layout(std140, set = 3, binding = 0) uniform FU {
    vec4 sunDir;   // w: there is land around the map
    vec4 light;    // ambient, diffuse, 1 / light of flat ground, darkest shadow
    vec4 fogColor;
    vec4 fog;      // eye, start
    vec4 fog2;     // end, map size, shroud on
    mat4 lightVP;
    vec4 shadow;   // on, texel, -, bias
};
layout(location = 0) out vec4 result;
#include "lighting.glsl"

ivec2 cellAt(vec2 g) {
    return clamp(ivec2(floor(g)), ivec2(0), textureSize(tileMap, 0) - 1);
}

bool isBuiltOver(vec2 g) {
    return fract(texelFetch(tileMap, cellAt(g), 0).r) > 0.1;
}

// `g`: in cells.
vec3 mapTile(vec2 g, vec2 dx, vec2 dy) {
    ivec2 cell = cellAt(g);
    float tile = round(texelFetch(tileMap, cell, 0).r);
    return textureGrad(tiles, vec3(clamp(g - vec2(cell), vec2(0), vec2(1)), tile), dx, dy).rgb;
}

// `sky`: how much of its light arrives.
vec3 litGround(vec3 colour, float sky) {
    vec3 n = normalize(normal);
    float seen = sunSeen;
    if (shadow.x > 0.5) {
        vec4 lp = lightVP * vec4(world, 1);
        seen = shadowPCF(shadowMap, lp.xyz / lp.w, shadow);
    }
    float vis = mix(light.w, 1.0, seen);
    vec3 shade = sunAmb(light.x * sky, light.y * max(dot(n, sunDir.xyz), 0.0) * vis) * light.z;
    vec3 rgb = satur(colour) * shade + colour * pointLights(world, n, 0.3);
    return moonSilver(rgb) * dustHaze(world);
}

float groundFog() {
    return smoothstep(fog.w, fog2.x, distance(world, fog.xyz)) * aerialK();
}
