// The designed ground: materials seen from close, mixed as the map has them and in its colours.
// Before including it, define GRID_BINDING (lighting.glsl).
layout(location = 0) in vec3 world;
layout(location = 1) in vec3 normal;
layout(location = 2) in float sunSeen;
layout(set = 2, binding = 0) uniform sampler2DArray albedos; // alpha: height
layout(set = 2, binding = 1) uniform sampler2DArray normals; // x to the right, y up the picture
layout(set = 2, binding = 2) uniform sampler2D splatA;
layout(set = 2, binding = 3) uniform sampler2D splatB;
layout(set = 2, binding = 4) uniform sampler2D spiceMap;     // presence, richness; near it, near relief
layout(set = 2, binding = 5) uniform sampler2D shroud;
layout(set = 2, binding = 6) uniform sampler2DShadow shadowMap;
layout(std140, set = 3, binding = 0) uniform FU {
    vec4 sunDir;
    vec4 light;    // ambient, diffuse, 1 / light of flat ground, darkest shadow
    vec4 fogColor;
    vec4 fog;      // eye, start
    vec4 fog2;     // end, map size; 0 no shroud, 1 shroud, 2 the ground alone, 3 shroud without a dark edge
    vec4 tint[8];  // of each material: colour, world pixels of one repeat
    vec4 lum[8];   // the same against its brightness, strength of its normals
    vec4 params;   // -, depth of the height blend, large variation, share of `lum`
    mat4 lightVP;
    vec4 shadow;   // on, texel, -, bias
};
layout(location = 0) out vec4 result;
#include "lighting.glsl"

const int kSand = 0, kRidges = 1, kRock = 2, kCliff = 3, kRough = 4, kSpice = 5, kConcrete = 6, kCrag = 7;

float sat(float x) {
    return clamp(x, 0.0, 1.0);
}

// --- Materials ---------------------------------------------------------------------------------------------

struct Texel {
    vec4 colour; // alpha: height
    vec3 bump;   // how the normal leans, in the world
};

// A texture that never shows its repeats: places far from each other show different parts of it.
void readTiled(sampler2DArray from, vec3 a, vec3 b, vec2 dx, vec2 dy, float w, out vec4 value) {
    value = w < 1.0 ? textureGrad(from, a, dx, dy) : vec4(0);
    if (w > 0.0) value = w < 1.0 ? mix(value, textureGrad(from, b, dx, dy), w) : textureGrad(from, b, dx, dy);
}

void sampleTiled(int layer, vec2 uv, vec2 dx, vec2 dy, out vec4 colour, out vec2 lean) {
    float l = 8.0 * hzNoise(uv / 5.0 + float(layer) * 3.7), i = floor(l), w = smoothstep(0.2, 0.8, l - i);
    vec3 a = vec3(uv + sin(vec2(3, 7) * i), layer), b = vec3(uv + sin(vec2(3, 7) * (i + 1.0)), layer);
    readTiled(albedos, a, b, dx, dy, w, colour);
    vec4 n;
    readTiled(normals, a, b, dx, dy, w, n);
    lean = (n.xy * 2.0 - 1.0) / max(n.z * 2.0 - 1.0, 0.25);
}

// `sides`: steep ground shows it from the side as well.
Texel material(int layer, float repeat, float strength, vec3 n, vec3 dx, vec3 dy, bool sides) {
    Texel t;
    vec2 lean, scale = vec2(1, layer == kCrag ? 0.62 : 1.0) / repeat; // crags are drawn out down the map
    sampleTiled(layer, world.xz * scale, dx.xz * scale, dy.xz * scale, t.colour, lean);
    t.bump = vec3(lean.x, 0, -lean.y) * strength;
    if (!sides || n.y >= 0.82) return t;
    vec3 w = n * n;
    w *= w;
    w /= w.x + w.y + w.z;
    t.colour *= w.y;
    t.bump *= w.y;
    vec4 colour;
    if (w.x > 0.01) {
        sampleTiled(layer, vec2(world.z, -world.y) / repeat, vec2(dx.z, -dx.y) / repeat, vec2(dy.z, -dy.y) / repeat, colour, lean);
        t.colour += w.x * colour;
        t.bump += w.x * strength * vec3(0, lean.y, lean.x);
    }
    if (w.z > 0.01) {
        sampleTiled(layer, vec2(world.x, -world.y) / repeat, vec2(dx.x, -dx.y) / repeat, vec2(dy.x, -dy.y) / repeat, colour, lean);
        t.colour += w.z * colour;
        t.bump += w.z * strength * vec3(lean.x, lean.y, 0);
    }
    return t;
}

// In the map's colours.
vec3 locked(int layer, vec3 texel) {
    return mix(texel * tint[layer].rgb, dot(texel, kLuma) * lum[layer].rgb, params.w);
}

// Where the corners of slabs have broken off; `f`: the place in a slab.
float chipped(vec2 cell, vec2 f, vec2 size, float aa) {
    vec2 far = step(0.5 * size, f), away = abs(f - far * size);
    float luck = hzHash(cell + far + 211.7), reach = luck < 0.22 ? 1.5 + 12.0 * luck : 0.0; // slabs that meet there share it
    float d = away.x + away.y + 1.5 * (hzNoise(away * 1.3 + 40.0 * luck) - 0.5);
    return reach > 0.0 ? 1.0 - smoothstep(reach - aa, reach + aa, d) : 0.0;
}

float macroVariation(vec2 p) {
    return 1.0 + params.z * (0.6 * hzNoise(p / 700.0) + 0.4 * hzNoise(p / 230.0 + 5.0) - 0.5);
}

// --- The resource ------------------------------------------------------------------------------------------

// Without the map's squares: how much there is at all, and how rich it is.
vec2 spiceField(vec2 p, vec2 mapSize) {
    vec2 q = p;
    q += 26.0 * (vec2(hzNoise(p / 45.0), hzNoise(p / 45.0 + 31.0)) - 0.5);
    q += 14.0 * (vec2(hzNoise(p / 17.0 + 3.0), hzNoise(p / 17.0 + 47.0)) - 0.5);
    q += 5.0 * (vec2(hzNoise(p / 6.5 + 7.0), hzNoise(p / 6.5 + 59.0)) - 0.5);
    vec2 centre = textureLod(spiceMap, q / mapSize, 0.0).rg;
    float presence = 0.28 * centre.r;
    for (int i = 0; i < 4; ++i) {
        vec2 way = i == 0 ? vec2(1, 0) : i == 1 ? vec2(-1, 0) : i == 2 ? vec2(0, 1) : vec2(0, -1);
        presence += 0.12 * textureLod(spiceMap, (q + 18.0 * way) / mapSize, 0.0).r;
        presence += 0.06 * textureLod(spiceMap, (q + 13.0 * vec2(way.x - way.y, way.x + way.y)) / mapSize, 0.0).r;
    }
    presence = sat(presence * 1.004);
    float clump = 0.55 * hzNoise(p / 21.0 + 9.1) + 0.3 * hzNoise(p / 47.0 + 2.7) + 0.15 * hzNoise(p / 9.0 + 5.5);
    return vec2(presence, sat(centre.g * 2.0 * presence * (0.4 + 1.9 * clump) - 0.12));
}

float spiceCover(vec2 p, vec2 field) {
    float amount = (field.x + field.y) * 2.0 / 7.0, grains = 0.6 * hzNoise(p / 5.0) + 0.4 * hzNoise(p / 15.0);
    float edge = 0.5 * hzNoise(p / 11.0 + 4.0) + 0.3 * hzNoise(p / 4.0 + 8.0) + 0.2 * hzNoise(p / 1.7);
    float cover = smoothstep(-0.12, 0.2, field.x - (0.15 + 0.6 * edge));
    return mix(0.78 * cover, 1.0, field.y) * smoothstep(1.0, 0.55, grains - 0.3 * amount) * 0.92;
}

// Darker mounds, scattered; `size`: of the lattice they lie on, `grow`: how large they are.
float spots(vec2 p, float size, float grow) {
    vec2 q = vec2(0.866 * p.x - 0.5 * p.y, 0.5 * p.x + 0.866 * p.y) / size, cell = floor(q);
    float best = 0.0;
    for (int j = -1; j <= 1; ++j)
        for (int i = -1; i <= 1; ++i) {
            vec2 c = cell + vec2(i, j);
            vec2 d = q - c - 0.5 - 0.9 * (vec2(hzHash(c + 0.3), hzHash(c + 71.7)) - 0.5);
            float turn = 6.283 * hzHash(c + 13.1), radius = (0.2 + 0.27 * hzHash(c + 37.9)) * grow;
            d = vec2(cos(turn) * d.x - sin(turn) * d.y, sin(turn) * d.x + cos(turn) * d.y);
            d.y *= 1.2 + 0.5 * hzHash(c + 5.3);
            best = max(best, 1.0 - smoothstep(0.5 * radius, radius, length(d)));
        }
    return best;
}

vec3 spiceMounds(vec3 albedo, vec2 p, vec2 field, float spice) {
    if (spice <= 0.01) return albedo;
    albedo *= mix(vec3(1), vec3(0.85, 0.61, 0.45), spots(p, 13.0, 0.3 + 0.7 * field.y) * spice);
    return albedo * mix(vec3(1), vec3(0.95, 0.84, 0.74), spice * field.y);
}

// --- Light and air -----------------------------------------------------------------------------------------

float darkAt(vec2 p, vec2 mapSize) {
    float dark = fog2.w > 2.5 ? shroudAt(shroud, p, mapSize)
                 : fog2.w > 0.5 && fog2.w < 1.5 ? shroudLit(texture(shroud, p / mapSize).a) : 0.0;
    vec2 edge = min(p, mapSize - p);
    return fog2.w < 1.5 ? max(dark, 1.0 - smoothstep(0.0, 8.0, min(edge.x, edge.y))) : dark;
}

float sunVisible() {
    if (shadow.x <= 0.5) return sunSeen;
    vec4 lp = lightVP * vec4(world, 1);
    return shadowPCF(shadowMap, lp.xyz / lp.w, shadow);
}

// On the way to the eye. `land`: around the map, paler and darker than it, so that its edge can be seen.
vec4 throughAir(vec3 rgb, vec2 p, vec2 mapSize, float dark, bool land) {
    float haze = smoothstep(fog.w, fog2.x, distance(world, fog.xyz)) * aerialK();
    if (land) {
        float away = length(beyond(p, mapSize)), out20 = smoothstep(0.0, 20.0, away);
        rgb = mix(rgb, vec3(dot(rgb, kLuma)), (L.edge.x > 1.5 ? 0.3 : 0.22) * out20) * (1.0 - (L.edge.x > 1.5 ? 0.12 : 0.15) * out20);
        rgb += vec3(1, 0.88, 0.66) * 0.055 * (1.0 - smoothstep(1.0, 4.0, away)) * dot(L.sunColor.rgb, kLuma);
        haze = max(haze, edgeHazeK(p, mapSize));
    }
    return vec4(mix(rgb, fogColor.rgb, haze) * (1.0 - dark), 1);
}
