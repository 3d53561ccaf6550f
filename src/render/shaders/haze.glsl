// The look of the sandstorm over unexplored ground. Needs the record HazeLook as "Haze", and the noise textures
// cloudT and wispT.

#include "haze_base.glsl"
#include "haze_events.glsl"

vec3 hzMotion(vec2 p) {
    return hzMotion(p, wind.z);
}

// One noise texture laid over the ground along an axis: height, slope in the world, second pattern.
vec4 hzLayer(sampler2D noise, vec2 p, vec2 axis, float inv, float lod) {
    vec4 s = textureLod(noise, vec2(dot(p, axis), dot(p, across(axis))) * inv, lod);
    vec2 g = (s.yz - 0.50196) * 64.25 * inv;
    return vec4(s.x, axis * g.x + across(axis) * g.y, s.w);
}

vec2 drift(vec3 motion) {
    return wind.xy * motion.x + motion.yz;
}

// Where strong gusts stand, 0 to 1. `wd` is the drift, `t` the local clock.
float hzGust(vec2 p, vec2 wd, float t) {
    vec2 w = wind.xy, n = across(w);
    return smoothstep(0.62, 0.9, hazeNoise(vec2((dot(p, w) - 70 * dot(wd, w)) / 1800,
                                                (dot(p, n) - 70 * dot(wd, n)) / 2600 - 0.004 * t) + 71.3));
}

// The colour of the dense storm. `fp` is world pixels to a screen pixel: detail fades with the distance.
vec3 hazePattern(vec2 p, float fp, vec3 motion) {
    vec2 w = wind.xy, n = across(w), wd = drift(motion);
    float t = motion.x, lf = log2(max(fp, 0.03125)), det = mid.a;

    // Big masses and the walls of dust between them.
    vec2 wq = (p - 3 * wd) / 1100;
    vec2 wp = (vec2(hazeNoise(wq + vec2(5.3, 9.1)), hazeNoise(wq + vec2(41.7, 23.9))) - 0.5) * 320;
    vec2 q = (p - 2.5 * wd) / 1250;
    vec3 nA = hazeNoiseD(q + vec2(0.0025, -0.0017) * t);
    vec3 nB = hazeNoiseD(vec2(0.8 * q.x - 0.6 * q.y, 0.6 * q.x + 0.8 * q.y) * 2.07 +
                         vec2(17.1 - 0.0045 * t, 5.3));
    float mass = 0.64 * nA.x + 0.36 * nB.x;
    vec2 massSlope =
        0.64 * nA.yz + 0.745 * vec2(0.8 * nB.y + 0.6 * nB.z, -0.6 * nB.y + 0.8 * nB.z);
    vec3 nd = hazeNoiseD(vec2((dot(p, w) - 4 * dot(wd, w)) / 2100,
                              (dot(p, n) - 4 * dot(wd, n)) / 5200 + 0.0006 * t) + 31.7);
    float wx = saturate((nd.x - 0.52) / 0.28), wall = wx * wx * (3 - 2 * wx);
    vec2 wallSlope = (w * nd.y / 2100 + n * nd.z / 5200) * 6 * wx * (1 - wx) / 0.28;
    float thin = 1 - smoothstep(0.16, 0.44, nd.x), gust = hzGust(p, wd, t);

    // Finer layers, each bent by those before it.
    vec2 flow = vec2(-massSlope.y, massSlope.x);
    vec2 a2 = turned(w, 0.9397, 0.3420), a3 = turned(w, 0.8192, -0.5736), a4 = turned(w, 0.7660, 0.6428);
    vec4 c1 = hzLayer(cloudT, p - 4 * wd + 0.5 * t * n + 60 * flow + wp, w, 1.0 / 1900, max(lf - 2.89, 0) + 1);
    vec4 c2 = hzLayer(cloudT, p - 8 * wd + 80 * flow + 0.5 * wp + 8000 * c1.yz + vec2(311, 173), a2,
                      1.0 / 760, max(lf - 1.57, 0) + 1);
    vec4 c3 = hzLayer(cloudT, p - 13 * wd + 50 * flow + vec2(97, 541), a3, 1.0 / 290, max(lf - 0.18, 0) + 1);
    vec4 f4 = hzLayer(wispT, p - 18 * wd + 40 * flow + 5000 * c2.yz + vec2(419, 67), a4, 1.0 / 430, lf + 0.25);
    float height = 0.34 * mass + 0.14 * wall + 0.26 * c1.x + 0.17 * c2.x + 0.09 * c3.x;
    vec2 slope = massSlope * 250 / 1250 + 220 * wallSlope + 190 * c1.yz + 48 * c2.yz + 8 * c3.yz;

    float lit = -dot(slope, sun.xy) * lo.a * det * 0.9;
    lit /= sqrt(1 + lit * lit);
    float dens = smoothstep(0.38, 0.66, height + 0.06 * wall + 0.04 * gust);
    vec3 c = mid.rgb + (hi.rgb - mid.rgb) * saturate((1 - dens) * 0.9 + 0.35 * max(lit, 0)) * det +
             (lo.rgb - mid.rgb) * min(0.8 * dens + 0.35 * max(-lit, 0), 1) * det;
    c *= mix(1 + (1 - warm.rgb) * 0.2, warm.rgb, smoothstep(0.32, 0.68, c1.w) * warm.a);
    c *= 1 - 0.14 * wall;
    c = mix(c, hi.rgb, 0.10 * thin);
    c *= 1 + (f4.x - 0.5) * 0.10 * det;

    vec2 pg = p - 13 * wd + 50 * flow;
    float g1 = textureLod(wispT, vec2(dot(pg, a4), dot(pg, across(a4))) / 150 + vec2(0.41, 0.13), lf + 1.77).x;
    float g2 = textureLod(wispT, vec2(dot(pg, a2), dot(pg, across(a2))) / 62 + vec2(0.07, 0.59), lf + 3.05).x;
    c *= 1 + ((g1 - 0.5) * 0.20 + (g2 - 0.5) * 0.24) * det * (1 + 0.3 * gust);
    float k1 = textureLod(wispT, (pg + n * (mass - 0.5) * 60) / 150 + vec2(0.13, 0.71), lf + 1.77).w;
    float k2 = textureLod(wispT, (p - 21 * wd) / 210 + vec2(0.57, 0.29), lf + 1.29).w;
    c *= 1 - saturate(0.22 * smoothstep(0.3, 0.8, k1) + 0.14 * smoothstep(0.35, 0.85, k2)) *
                 (0.4 + 0.6 * dens) * det;
    return max(c + hzLightning(p, fp, height, slope), 0);
}

// --- The edge over explored ground -------------------------------------------------------------------------

// The shroud's darkness back to the distance from unexplored ground it was made of.
float hazeDist(float d) {
    return 56 - 80 * sin(asin(2 * saturate(d) - 1) / 3);
}

vec2 hazeEdgeWarp(vec2 p, vec3 motion) {
    vec4 c = textureLod(cloudT, (p - 4 * drift(motion)) / 540 + vec2(0.21, 0.67), 0);
    vec2 e = min(p, map.xy - p);
    return (vec2(c.x, c.w) - 0.5) * 2.7 * 40 * smoothstep(8, 72, abs(min(e.x, e.y)));
}

float hazeBeyondVeil(float o) {
    return 0.3 * smoothstep(0, 160, o);
}

// Dense dust, veil and loose sand. `dw` is the darkness here, m1 and m2 64 and 128 pixels upwind. `widen`
// draws the dense dust's edge out.
vec3 hazeFront(vec2 p, float fp, vec3 motion, float dw, float m1, float m2, float widen) {
    vec2 w = wind.xy, n = across(w), wd = drift(motion);
    float t = motion.x, lf = log2(max(fp, 0.03125));
    bool here = dw > 0.002;
    float xb = hazeDist(dw) - 16;
    float xu = min(m1 > 0.002 ? hazeDist(m1) + 48 : 1000, m2 > 0.002 ? hazeDist(m2) + 112 : 1000);
    float x = min(here ? xb + 220 * smoothstep(58, 80, xb) : 1000, xu); // from the full storm
    float up = here ? saturate(1 - (xu - xb) / 128) : 1, gust = hzGust(p, wd, t);

    float al = dot(p, w), ac = dot(p, n), wl = dot(wd, w), wc = dot(wd, n);
    float vn = textureLod(wispT, vec2((al - 25 * wl) / 1100, (ac - 25 * wc) / 340) + vec2(0.31, 0.77), lf + 0.98).x;
    float sr = textureLod(wispT, vec2((al - 34 * wl) / 1800, (ac - 34 * wc + 50 * (vn - 0.5)) / 520) +
                                     vec2(0.55, 0.08), lf + 0.5).x;
    float sn = textureLod(wispT, vec2((al - 30 * wl) / 520, (ac - 30 * wc + 36 * (vn - 0.5)) / 200) +
                                     vec2(0.83, 0.19), lf + 1.4).x;
    float curl = textureLod(cloudT, (p - 8 * wd + t * n) / 330 + vec2(0.47, 0.61), max(lf - 0.37, 0)).x;
    float lump = textureLod(cloudT, (p - 12 * wd - 0.7 * t * n + 30 * (vn - 0.5) * n) / 190 + vec2(0.09, 0.35),
                            max(lf + 0.43, 0)).x;
    float ph1 = textureLod(cloudT, (p - 3 * wd) / 420 + vec2(0.71, 0.27), 0).w;
    float ph2 = textureLod(cloudT, (p - 5 * wd + 1.5 * t * n) / 230 + vec2(0.13, 0.89), 0).w;
    float grow = 0.45 * sin(0.31 * t + 25 * ph1) + 0.3 * sin(0.47 * t + 31 * ph2);
    float cov = 1.3 - 1.35 * x / (44 * widen) + 1.4 * (curl - 0.5) + 1.1 * (lump - 0.5) + 0.4 * (vn - 0.5) + 1.2 * grow +
                0.2 * up * gust + 0.8 * (1 - smoothstep(0, 16, x));

    float f4 = 1 - smoothstep(16, 140 * (0.9 + 0.1 * gust), x);
    float halo = here ? 1 - smoothstep(6, 46, xb) : 0;
    float veil = max(f4 * (0.02 + 0.12 * smoothstep(0.4, 0.78, vn) + 0.08 * smoothstep(0.62, 0.86, sr)) *
                         (0.6 + 0.8 * saturate(grow + 0.5)),
                     halo * (0.02 + 0.16 * smoothstep(0.4, 0.74, (lump + vn) / 2)));
    float f5 = 1 - smoothstep(24, 150, x), blown = 0;
    for (int i = 0; i < 4; ++i) {
        vec2 dl = p - puff[i].xy;
        float pa = dot(dl, w) / puff[i].z, pc = dot(dl, n) / (0.42 * puff[i].z);
        blown = max(blown, puff[i].w * saturate(1 - (pa * pa * (pa > 0 ? 1.7 : 0.75) + pc * pc)));
    }
    veil = 1 - (1 - veil) * (1 - blown * (0.35 + 0.65 * smoothstep(0.25, 0.7, (vn + lump) / 2)) *
                                     smoothstep(0, 0.35, f5) * 1.4);
    float grain = textureLod(wispT, vec2((al - 50 * wl) / 420, (ac - 50 * wc) / 260) + vec2(0.13, 0.71), lf + 0.8).w;
    float sand = f5 * min(smoothstep(0.55, 0.84, sn) * (0.10 + 0.04 * gust) +
                              smoothstep(0.1, 0.55, grain) * (0.08 + 0.05 * gust), 0.3);
    return vec3(smoothstep(-0.15, 1.05, cov), min(veil, 0.5), sand);
}

// The three over the ground: colour times coverage, and coverage.
vec4 hazeOver(vec3 front, float lowest, vec3 pattern) {
    float dense = front.x, fv = front.y * (1 - lowest), fs = front.z * (1 - lowest);
    vec3 rgb = mix(mix(mid.rgb, hi.rgb, 0.4), pattern, smoothstep(0.08, 0.6, dense)) * dense +
               (mix(mid.rgb, hi.rgb, 0.5) * fs + mix(mid.rgb, hi.rgb, 0.55) * fv * (1 - fs)) * (1 - dense);
    float a = dense + (1 - dense) * (1 - (1 - fv) * (1 - fs));
    float more = max(lowest - a, 0);
    return vec4(rgb + pattern * more, a + more);
}

vec4 hazeClearOver(vec4 o, float k, float lowest) {
    if (k <= 0) return o;
    float a = max(o.a * (1 - k), lowest);
    return vec4(o.rgb * a / max(o.a, 1e-4), a);
}
