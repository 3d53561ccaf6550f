// Lightning in the sandstorm, and the clear ground around the player's own. Needs haze_base.glsl and the record
// HazeLook as "Haze".
#ifndef HAZE_EVENTS
#define HAZE_EVENTS

vec2 boltPoint(int i) {
    return (i & 1) == 0 ? bolt[i / 2].xy : bolt[i / 2].zw;
}

float boltDistance(vec2 p, int first, int last) {
    float nearest = 1e9;
    for (int i = first; i < last; ++i) {
        vec2 a = boltPoint(i), b = boltPoint(i + 1) - a;
        nearest = min(nearest, length(p - a - b * saturate(dot(p - a, b) / max(dot(b, b), 1e-3))));
    }
    return nearest;
}

vec3 hzLightning(vec2 p, float fp, float height, vec2 slope) {
    if (flash.w <= 0) return vec3(0);
    vec2 d = p - flash.xy;
    float r2 = dot(d, d) / (flash.z * flash.z);
    if (r2 >= 1) return vec3(0);
    float win = (1 - r2) * (1 - r2), thin = clamp(1.75 - 1.9 * height, 0.25, 1.6);
    float face = 1 + clamp(dot(slope, d) / sqrt(dot(d, d) + 64) * 1.8, -0.6, 1);
    vec3 light = flashCol.rgb * flash.w * win * exp(-1.9 * r2) * thin * face;
    if (flashCol.a <= 0) return light;
    vec2 pb = p + (vec2(hazeNoise(p / 13 + 3.7), hazeNoise(p / 13 + 41.2)) - 0.5) * 11 +
              (vec2(hazeNoise(p / 37 + 9.1), hazeNoise(p / 37 + 77.7)) - 0.5) * 22;
    float dm = boltDistance(pb, 0, 7), db = boltDistance(pb, 8, 11), hw = max(fp, 1.2);
    float core = exp(-dm * dm / (hw * hw)) + 0.55 * exp(-db * db / (0.6 * hw * hw));
    float halo = exp(-min(dm, 1.4 * db) / (12 + 5 * fp));
    float cover = smoothstep(0.27, 0.50, height + (hazeNoise(p / 45 + 5.5) - 0.5) * 0.5);
    return light +
           (2.4 * flashCol.rgb + 0.3) * flashCol.a * win * (core * (1 - 0.93 * cover) + 0.3 * halo);
}

// How thin the discs around the player's own make the dust, 0 to 1.
float hzClear(vec2 p) {
    float k = 0;
    for (int i = 0; i < 24 && disc[i].w > 0; ++i) {
        float d = length(p - disc[i].xy);
        if (d < disc[i].w) k = max(k, 1 - smoothstep(disc[i].z, disc[i].w, d));
    }
    return k;
}
#endif
