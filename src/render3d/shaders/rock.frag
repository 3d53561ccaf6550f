#version 450
#extension GL_GOOGLE_include_directive : require
// Rocks in the colour of the map's cliffs.
layout(location = 0) in vec3 world;
layout(location = 1) in vec3 normal;
layout(location = 2) in vec2 texAt;
layout(location = 3) in vec4 look;
layout(set = 2, binding = 0) uniform sampler2DArray layers;
layout(set = 2, binding = 1) uniform sampler2D shroud;
layout(set = 2, binding = 2) uniform sampler2DShadow shadowMap;
layout(set = 2, binding = 3) uniform sampler2D occlusion;
layout(std140, set = 3, binding = 0) uniform FU {
    vec4 sunDir;
    vec4 light;    // ambient, diffuse, 1 / light of flat ground, darkest shadow
    vec4 fogColor;
    vec4 fog;      // eye, start
    vec4 fog2;     // end, map size; as on the ground
    vec4 tint[8];  // colour against the texture's brightness, that brightness
    mat4 lightVP;
    vec4 shadow;
};
layout(location = 0) out vec4 result;
#define GRID_BINDING 4
#include "lighting.glsl"

void main() {
    vec2 p = world.xz, mapSize = fog2.yz, edge = min(p, mapSize - p);
    float dark = fog2.w > 2.5 ? shroudAt(shroud, p, mapSize)
                 : fog2.w > 0.5 && fog2.w < 1.5 ? shroudLit(texture(shroud, p / mapSize).a) : 0.0;
    if (fog2.w < 1.5) dark = max(dark, 1.0 - smoothstep(0.0, 8.0, min(edge.x, edge.y)));
    int layer = min(int(look.x + 0.5), 7);
    vec3 t = texture(layers, vec3(texAt, float(layer))).rgb;
    if (dark > 0.996) discard;
    vec4 colour = tint[layer];
    float bright = dot(t, kLuma);
    vec3 albedo = colour.rgb * mix(colour.a, bright, 0.8) * mix(vec3(1), t / max(bright, 0.02), 0.1) * look.w;

    vec3 n = normalize(gl_FrontFacing ? normal : -normal);
    float seen = look.y;
    if (shadow.x > 0.5) {
        vec4 lp = lightVP * vec4(world, 1);
        seen = shadowPCF(shadowMap, lp.xyz / lp.w, shadow);
    }
    float sky = light.x * (0.78 + 0.22 * n.y) *
                min(mix(0.62, 1.0, smoothstep(0.0, 0.55, look.z)), ssaoAt(occlusion, gl_FragCoord.xy));
    float sun = light.y * max(dot(n, sunDir.xyz), 0.0) * mix(light.w, 1.0, seen);
    vec3 rgb = satur(albedo) * sunAmb(sky, sun) * light.z + albedo * pointLights(world, n, 0.3);
    rgb = moonSilver(rgb) * dustHaze(world);
    float f = smoothstep(fog.w, fog2.x, distance(world, fog.xyz)) * aerialK();
    result = vec4(mix(rgb, fogColor.rgb, f) * (1.0 - dark), 1);
}
