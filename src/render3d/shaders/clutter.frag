#version 450
#extension GL_GOOGLE_include_directive : require
// Stones, dry plants and clumps of the resource, in the colours of the ground they lie on.
layout(location = 0) in vec3 world;
layout(location = 1) in vec3 normal;
layout(location = 2) in vec2 texAt;
layout(location = 3) in vec2 look;
layout(location = 4) in vec4 shade;
layout(set = 2, binding = 0) uniform sampler2DArray layers;
layout(set = 2, binding = 1) uniform sampler2D shroud;
layout(set = 2, binding = 2) uniform sampler2DShadow shadowMap;
layout(std140, set = 3, binding = 0) uniform FU {
    vec4 sunDir;
    vec4 light;    // ambient, diffuse, 1 / light of flat ground, darkest shadow
    vec4 fogColor;
    vec4 fog;      // eye, start
    vec4 fog2;     // end, map size; 1 the shroud is on, 2 there is land around the map
    vec4 tint[12]; // of each layer: colour, mean brightness; below 0: as it was painted
    vec4 looks[12]; // own hue, contrast, dust
    vec4 dust;     // its colour, blue of the shadows
    mat4 lightVP;
    vec4 shadow;
};
layout(location = 0) out vec4 result;
#define GRID_BINDING 3
#include "lighting.glsl"

void main() {
    vec2 p = world.xz, mapSize = fog2.yz;
    bool hidden = mod(fog2.w, 2.0) > 0.5;
    float dark = hidden ? shroudAt(shroud, p, mapSize) : 0.0;
    vec2 edge = min(p, mapSize - p);
    if (fog2.w < 1.5) dark = max(dark, 1.0 - smoothstep(0.0, 8.0, min(edge.x, edge.y)));

    int layer = min(int(look.x + 0.5), 11);
    vec3 t = texture(layers, vec3(texAt, float(layer))).rgb;
    vec4 colour = tint[layer], own = looks[layer];
    float bright = dot(t, kLuma);
    vec3 albedo = colour.a > 0.0 ? colour.rgb * mix(colour.a, bright, own.y) * mix(vec3(1), t / max(bright, 0.02), own.x)
                                 : t * colour.rgb;
    if (dark > 0.996) discard;
    albedo *= shade.z * vec3(1.0 + 0.07 * look.y, 1, 1.0 - 0.07 * look.y);
    vec3 n = normalize(gl_FrontFacing ? normal : -normal);
    albedo = mix(albedo, dust.rgb, shade.w * own.z * smoothstep(0.35, 0.9, n.y));

    float seen = shade.x;
    if (shadow.x > 0.5) {
        vec4 lp = lightVP * vec4(world, 1);
        seen = shadowPCF(shadowMap, lp.xyz / lp.w, shadow);
    }
    float ndl = max(dot(n, sunDir.xyz), 0.0), vis = mix(light.w, 1.0, seen);
    float ambient = light.x * (0.74 + 0.26 * max(n.y, 0.0)) * mix(0.55, 1.0, smoothstep(0.0, 0.6, shade.y));
    vec3 rgb = satur(albedo) * sunAmb(ambient, light.y * ndl * vis) * light.z + albedo * pointLights(world, n, 0.25);
    rgb *= mix(vec3(1.0 - 0.13 * dust.a, 1.0 - 0.07 * dust.a, 1.0 + 0.06 * dust.a), vec3(1), seen * clamp(4.0 * ndl + 0.15, 0.0, 1.0));
    rgb = moonSilver(rgb) * dustHaze(world);

    float out20 = smoothstep(0.0, 20.0, length(beyond(p, mapSize)));
    vec2 faded = L.edge.x > 0.5 ? vec2(0.3, 0.12) : vec2(0.22, 0.15);
    rgb = mix(rgb, vec3(dot(rgb, kLuma)), faded.x * out20) * (1.0 - faded.y * out20);
    float f = smoothstep(fog.w, fog2.x, distance(world, fog.xyz)) * aerialK();
    result = vec4(mix(rgb, fogColor.rgb, max(f, edgeHazeK(p, mapSize))) * (1.0 - dark), 1);
}
