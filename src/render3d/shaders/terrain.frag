#version 450
#extension GL_GOOGLE_include_directive : require
// The map's own tiles on the ground.
layout(location = 0) in vec3 world;
layout(location = 1) in vec3 normal;
layout(location = 2) in float sunSeen;
layout(set = 2, binding = 0) uniform sampler2DArray tiles;
layout(set = 2, binding = 1) uniform sampler2D tileMap; // a texel for each cell: its tile
layout(set = 2, binding = 2) uniform sampler2D shroud;
layout(set = 2, binding = 3) uniform sampler2DShadow shadowMap;
layout(std140, set = 3, binding = 0) uniform FU {
    vec4 sunDir;
    vec4 light;    // ambient, diffuse, 1 / light of flat ground, darkest shadow
    vec4 fogColor;
    vec4 fog;      // eye, start
    vec4 fog2;     // end, map size, shroud on
    mat4 lightVP;
    vec4 shadow;   // on, texel, -, bias
};
layout(location = 0) out vec4 result;
#define GRID_BINDING 4
#include "lighting.glsl"

void main() {
    vec2 g = world.xz / 32.0;
    ivec2 cell = clamp(ivec2(floor(g)), ivec2(0), textureSize(tileMap, 0) - 1);
    float tile = round(texelFetch(tileMap, cell, 0).r);
    // Slopes of the whole ground, not of one cell: no seam where the detail of the pictures changes.
    vec3 colour = textureGrad(tiles, vec3(clamp(g - vec2(cell), vec2(0), vec2(1)), tile), dFdx(g), dFdy(g)).rgb;

    vec3 n = normalize(normal);
    float seen = sunSeen;
    if (shadow.x > 0.5) {
        vec4 lp = lightVP * vec4(world, 1);
        seen = shadowPCF(shadowMap, lp.xyz / lp.w, shadow);
    }
    float vis = mix(light.w, 1.0, seen);
    vec3 shade = sunAmb(light.x, light.y * max(dot(n, sunDir.xyz), 0.0) * vis) * light.z;
    vec3 rgb = satur(colour) * shade + colour * pointLights(world, n, 0.3);
    rgb = moonSilver(rgb) * dustHaze(world);

    vec2 mapSize = fog2.yz, edge = min(world.xz, mapSize - world.xz);
    float dark = fog2.w > 0.5 ? shroudLit(texture(shroud, world.xz / mapSize).a) : 0.0;
    dark = max(dark, 1.0 - smoothstep(0.0, 8.0, min(edge.x, edge.y)));
    float haze = smoothstep(fog.w, fog2.x, distance(world, fog.xyz)) * aerialK();
    result = vec4(mix(rgb, fogColor.rgb, haze) * (1.0 - dark), 1);
}
