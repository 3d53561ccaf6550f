// The frame's light, shared by every lit shader of the 3D look. World pixels, y up; the map lies in x and z.
// Before including it, define GRID_BINDING: the place of the point lights after the shader's textures.

layout(std140, set = 3, binding = 1) uniform PointLights {
    vec4 info;       // point lights, specular, saturation, aerial haze
    vec4 sunColor;
    vec4 ambColor;
    vec4 spriteTint; // of what always faces the camera
    vec4 grid;       // origin, 1 / cell size, cells across
    vec4 grid2;      // cells down, start of the table, start of the lists
    vec4 haze;       // wind, distance drifted, strength
    vec4 grade;      // albedo scale and dust of models
    vec4 dustColor;
    vec4 ssao;       // pixels to uv, strength, share on the sun's light
    vec4 edge;       // land beyond the map: 1 band, 2 full; darkness; vignette; haze
    vec4 drift;      // wind, clock, strength
    vec4 driftColor;
    vec4 drift2;     // ribbons, flowing ground
    vec4 storm;      // 1: a sandstorm covers the shroud
} L;

layout(std430, set = 2, binding = GRID_BINDING) readonly buffer LightGrid {
    uvec4 lightGrid[];
};

float hzHash(vec2 p) {
    vec3 q = fract(p.xyx * 0.1031);
    q += dot(q, q.yzx + 33.33);
    return fract((q.x + q.y) * q.z);
}

float hzNoise(vec2 p) {
    vec2 i = floor(p), f = fract(p);
    f = f * f * (3.0 - 2.0 * f);
    return mix(mix(hzHash(i), hzHash(i + vec2(1, 0)), f.x),
               mix(hzHash(i + vec2(0, 1)), hzHash(i + vec2(1, 1)), f.x), f.y);
}

// --- The shroud --------------------------------------------------------------------------------------------

float shroudLit(float s) {
    if (L.storm.x <= 0.5) return s;
    float x = clamp((1.0 - s) * 5.0, 0.0, 1.0);
    return 1.0 - x * x;
}

vec2 beyond(vec2 p, vec2 mapSize) {
    return max(max(-p, p - mapSize), vec2(0));
}

// 0 lit, 1 black.
float shroudAt(sampler2D mask, vec2 p, vec2 mapSize) {
    vec2 o = beyond(p, mapSize);
    if (L.edge.x < 0.5 || o.x + o.y <= 0.0) return shroudLit(texture(mask, p / mapSize).a);
    float d = length(o);
    vec2 e = clamp(p, vec2(0), mapSize);
    float r = 80.0 * smoothstep(0.0, 96.0, d), wx = o.x / (o.x + o.y), sum = 0.0, total = 0.0;
    for (int i = -3; i <= 3; ++i) {
        float w = exp(-float(i * i) / 5.0), offset = float(i) * r / 3.0;
        vec2 alongY = vec2(e.x, clamp(e.y + offset, 0.0, mapSize.y)), alongX = vec2(clamp(e.x + offset, 0.0, mapSize.x), e.y);
        sum += w * (wx * textureLod(mask, alongY / mapSize, 0.0).a + (1.0 - wx) * textureLod(mask, alongX / mapSize, 0.0).a);
        total += w;
    }
    float a = sum / total;
    if (L.storm.x > 0.5) return shroudLit(1.0 - (1.0 - a) * (1.0 - smoothstep(16.0, 224.0, d)));
    if (L.edge.x < 1.5) return shroudLit(1.0 - (1.0 - a) * (1.0 - smoothstep(96.0, 176.0, d)));
    float so = mix(a, L.edge.y, smoothstep(0.0, 92.0, d));
    return shroudLit(1.0 - (1.0 - so) * (1.0 - L.edge.z * smoothstep(120.0, 1100.0, d)));
}

float edgeHazeK(vec2 p, vec2 mapSize) {
    return L.edge.x < 0.5 ? 0.0 : L.edge.w * smoothstep(96.0, 1400.0, length(beyond(p, mapSize)));
}

// --- Sun, sky and air --------------------------------------------------------------------------------------

const vec3 kLuma = vec3(0.299, 0.587, 0.114);

float aerialK() {
    return 1.0 - L.info.w;
}

vec3 sunAmb(float amb, float dif) {
    return amb * L.ambColor.rgb + dif * L.sunColor.rgb;
}

vec3 satur(vec3 c) {
    if (abs(L.info.z - 1.0) < 0.001) return c;
    return max(mix(vec3(dot(c, kLuma)), c, L.info.z), vec3(0));
}

// Moonlight turns pale ground to silver.
vec3 moonSilver(vec3 rgb) {
    float ls = dot(L.sunColor.rgb, kLuma);
    float night = clamp(((L.sunColor.b - L.sunColor.r) / max(ls, 0.0001) - 0.2) * 2.0, 0.0, 1.0);
    if (night <= 0.0) return rgb;
    vec3 m = normalize(L.sunColor.rgb - ls + vec3(0.00001, 0, 0));
    float y = dot(rgb, kLuma), p = max(dot(rgb - y, m), 0.0);
    return rgb - m * p * night * 0.85 * smoothstep(0.02, 0.14, y);
}

// High veils of dust, drifting with the wind.
vec3 dustHaze(vec3 p) {
    if (L.haze.w <= 0.0) return vec3(1);
    vec2 wind = L.haze.xy;
    float a = dot(p.xz, wind) - L.haze.z;
    float b = dot(p.xz, vec2(-wind.y, wind.x));
    b += (hzNoise(vec2(a / 800.0, b / 560.0) + 11.0) - 0.5) * 200.0; // the streaks wander
    float v = 0.6 * hzNoise(vec2(a / 950.0, b / 250.0)) + 0.28 * hzNoise(vec2(a / 420.0, b / 120.0) + 5.3) +
              0.12 * hzNoise(vec2(a / 170.0, b / 64.0) + 9.1);
    return mix(vec3(1), vec3(0.92, 0.86, 0.75), smoothstep(0.47, 0.7, v) * L.haze.w);
}

// The sun's visibility; `sh`: on, texel size, -, bias.
float shadowPCF(sampler2DShadow shadowMap, vec3 lp, vec4 sh) {
    vec2 uv = vec2(lp.x * 0.5 + 0.5, 0.5 - lp.y * 0.5);
    if (sh.x < 0.5 || any(lessThanEqual(uv, vec2(0))) || any(greaterThanEqual(uv, vec2(1))) || lp.z >= 1.0) return 1.0;
    float sum = 0.0;
    for (int j = -1; j <= 1; ++j)
        for (int i = -1; i <= 1; ++i)
            sum += textureLod(shadowMap, vec3(uv + vec2(i, j) * 1.25 * sh.y, lp.z - sh.w), 0.0);
    return sum / 9.0;
}

// --- Ambient occlusion -------------------------------------------------------------------------------------

// What is left of the sky's light.
float ssaoAt(sampler2D occlusion, vec2 pixel) {
    return L.ssao.z <= 0.0 ? 1.0 : mix(1.0, textureLod(occlusion, pixel * L.ssao.xy, 0.0).r, L.ssao.z);
}

// The same for models, and what is left of the sun's.
vec2 ssaoModelAt(sampler2D occlusion, vec2 pixel) {
    if (L.ssao.z <= 0.0) return vec2(1);
    vec2 a = textureLod(occlusion, pixel * L.ssao.xy, 0.0).rg;
    return vec2(mix(1.0, a.r * a.g, L.ssao.z), mix(1.0, a.g * mix(1.0, a.r, 0.3), L.ssao.w));
}

// --- Point lights ------------------------------------------------------------------------------------------

// `wrap`: 0 for a surface, 1 for what is lit from all sides alike.
vec3 pointLights(vec3 p, vec3 n, float wrap) {
    if (L.info.x < 0.5) return vec3(0);
    vec2 g = (p.xz - L.grid.xy) * L.grid.z;
    if (any(lessThan(g, vec2(0))) || g.x >= L.grid.w || g.y >= L.grid2.x) return vec3(0);
    uint cell = uint(floor(g.y) * L.grid.w + floor(g.x));
    uint entry = lightGrid[uint(L.grid2.y) + cell / 4u][cell % 4u];
    uint first = uint(L.grid2.z) * 4u + (entry >> 8), count = entry & 255u;
    vec3 sum = vec3(0);
    for (uint i = 0u; i < count; ++i) {
        uint at = first + i, light = lightGrid[at / 4u][at % 4u] * 3u;
        vec4 place = uintBitsToFloat(lightGrid[light]);
        vec3 d = place.xyz - p;
        float d2 = dot(d, d), r2 = place.w * place.w;
        if (d2 >= r2) continue;
        vec4 colour = uintBitsToFloat(lightGrid[light + 1u]), spot = uintBitsToFloat(lightGrid[light + 2u]);
        float att = 1.0 - d2 / r2;
        att *= att;
        vec3 dir = d / sqrt(max(d2, 0.0001));
        if (spot.w > -1.5) {
            float cs = dot(-dir, spot.xyz);
            if (colour.w > 0.5) {
                float t = clamp((1.0 - cs) / max(1.0 - spot.w, 0.0001), 0.0, 1.0);
                att *= max(exp(-3.2 * t) - 0.0408, 0.0) * 1.0425 / (1.0 + 6.0 * d2 / r2);
            } else {
                att *= smoothstep(spot.w, spot.w + (1.0 - spot.w) * 0.45, cs);
            }
        }
        sum += colour.rgb * att * clamp(dot(n, dir) * (1.0 - wrap) + wrap, 0.0, 1.0);
    }
    return sum;
}
