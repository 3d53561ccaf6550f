#version 450
#extension GL_GOOGLE_include_directive : require
// The designed ground with the outlines, tones and cliffs of the map's own tiles, which the guide holds; on the
// map and, with the guide mirrored and then made up, on the land around it.
#define GRID_BINDING 13
#include "designed.glsl"
layout(set = 2, binding = 7) uniform sampler2D guideMap;  // rock, its height, tone, ruggedness
layout(set = 2, binding = 8) uniform sampler2D farMap;    // land beyond: rock, its height, weight against the mirrored map, cliffs
layout(set = 2, binding = 9) uniform sampler2DArray photoColours;
layout(set = 2, binding = 10) uniform sampler2DArray photoNormals;
layout(set = 2, binding = 11) uniform sampler2DArray photoLights; // occlusion, roughness, height
layout(set = 2, binding = 12) uniform sampler2D occlusion;
layout(std140, set = 3, binding = 2) uniform F3U {
    vec4 guide;       // cliff height, texels per world pixel, baked from above, tone relief
    vec4 level[5];    // colour of broken rock, upper edge of its tone; the last: raggedness of the edges
    vec4 cragTex;     // 1 / brightness, contrast, strength of the normals, world pixels of one repeat
    vec4 roughTex;    // 1 / brightness, contrast
    vec4 shade;       // faces: tone, by the side they look to, pale rim, share of the guide's fine tones
    vec4 face;        // gullies, ledges, darker foot, contact shadow on the sand
    vec4 slab;        // colour, speckle
    vec4 seamLight;
    vec4 seamDark;
    vec4 detailSun;   // of level ground; 1 / its light
    vec4 reliefLight; // of broken rock: ambient, diffuse, 1 / light of flat ground
    vec4 reim[4];     // on, spice glow, ripples, gravel; wind, strata, cavities; time, margin, blue of shadows, beyond;
                      // world pixels of a shadow texel, penumbra, sandstone, realistic
    vec4 photo[9];    // on, colour, normals, sheen; -; then 1 / mean colour, world pixels of one repeat
};

const int kPhotoSand = 0, kPhotoRipples = 1, kPhotoGravel = 2, kPhotoRock = 3, kPhotoRough = 4, kPhotoCliff = 5, kPhotoConcrete = 6;

// --- The guide ---------------------------------------------------------------------------------------------

vec2 mapSize() {
    return fog2.yz;
}

// Smooth between its texels where they are larger than the screen's pixels.
vec4 smoothGuide(vec2 p, float lod) {
    vec2 size = vec2(textureSize(guideMap, 0)), at = p / mapSize() * size;
    if (lod >= 1.0) return textureLod(guideMap, p / mapSize(), lod);
    vec2 middle = floor(at - 0.5) + 0.5, f = at - middle;
    vec2 w0 = f * (-0.5 + f * (1.0 - 0.5 * f)), w1 = 1.0 + f * f * (-2.5 + 1.5 * f);
    vec2 w2 = f * (0.5 + f * (2.0 - 1.5 * f)), w3 = f * f * (-0.5 + 0.5 * f), w12 = w1 + w2;
    vec2 t0 = (middle - 1.0) / size, t3 = (middle + 2.0) / size, t12 = (middle + w2 / w12) / size;
    vec4 sum = textureLod(guideMap, vec2(t12.x, t0.y), 0.0) * (w12.x * w0.y) + textureLod(guideMap, vec2(t0.x, t12.y), 0.0) * (w0.x * w12.y) +
               textureLod(guideMap, t12, 0.0) * (w12.x * w12.y) + textureLod(guideMap, vec2(t3.x, t12.y), 0.0) * (w3.x * w12.y) +
               textureLod(guideMap, vec2(t12.x, t3.y), 0.0) * (w12.x * w3.y);
    float total = w12.x * w0.y + w0.x * w12.y + w12.x * w12.y + w3.x * w12.y + w12.x * w3.y;
    vec4 fine = clamp(sum / total, 0.0, 1.0);
    return lod <= 0.5 ? fine : mix(fine, textureLod(guideMap, p / mapSize(), lod), lod * 2.0 - 1.0);
}

bool isLand() { // around the map
    return reim[2].w > 1.5;
}

vec4 farAt(vec2 p) {
    return textureLod(farMap, (p + reim[2].y + 4.0) / (mapSize() + 2.0 * reim[2].y + 8.0), 0.0);
}

// Where the land around the map no longer follows its mirror image.
vec4 withFar(vec4 g, vec2 p, vec4 far) {
    float tone = 0.5 + 0.3 * (hzNoise(p / 9.0) - 0.5) + 0.3 * (hzNoise(p / 3.7 + 5.0) - 0.5);
    return mix(g, vec4(far.r, far.g, tone, max(far.a, 0.5 * far.r * hzNoise(p / 60.0))), far.b);
}

vec4 guideAt(vec2 p, float lod) {
    vec4 g = textureLod(guideMap, p / mapSize(), lod);
    return isLand() ? withFar(g, p, farAt(p)) : g;
}

// World pixels above the sand.
float reliefOf(float g) {
    return guide.x * g * (reim[0].x > 0.5 ? 1.6 + 0.8 * smoothstep(0.0, 1.0, (g - 0.1333) / 0.8667) : 1.0);
}

// --- Patterns ----------------------------------------------------------------------------------------------

// Small stones on a lattice: how much one covers the point, its shade, and its slope.
vec4 pebbles(vec2 p, float size, float share) {
    vec2 q = p / size, cell = floor(q);
    vec4 best = vec4(0, 1, 0, 0);
    for (int j = 0; j < 2; ++j)
        for (int i = 0; i < 2; ++i) {
            vec2 c = cell + vec2(i, j) - step(fract(q), vec2(0.5));
            if (hzHash(c + 3.1) > share) continue;
            vec2 d = q - c - 0.5 - 0.5 * (vec2(hzHash(c + 9.7), hzHash(c + 23.9)) - 0.5);
            float radius = 0.16 + 0.2 * hzHash(c + 41.3), away = length(d * vec2(1, 1.0 + 0.5 * hzHash(c + 7.7))) / radius;
            float covers = 1.0 - smoothstep(0.75, 1.0, away);
            if (covers > best.x) best = vec4(covers, 0.8 + 0.4 * hzHash(c + 57.1), d / radius * covers);
        }
    return best;
}

// Lines where a noise crosses its middle.
float cracks(vec2 p, float width) {
    float a = abs(hzNoise(p / 11.0) + 0.35 * hzNoise(p / 3.3 + 7.0) - 0.675);
    return (1.0 - smoothstep(0.0, width, a)) * smoothstep(0.35, 0.65, hzNoise(p / 37.0 + 19.0));
}

vec3 toneRamp(float t, float aa) {
    vec4 s;
    for (int i = 0; i < 4; ++i) s[i] = smoothstep(level[i].a - aa, level[i].a + aa, t);
    vec3 colour = mix(mix(mix(mix(level[0].rgb, level[1].rgb, s.x), level[2].rgb, s.y), level[3].rgb, s.z), level[4].rgb, s.w);
    return colour * (1.0 + 0.35 * clamp(t - dot(s, vec4(0.31, 0.255, 0.25, 0.295)) + 0.75, -0.3, 0.3));
}

// How warm the map's own sand is: on pale or grey ground the warm tones of the desert stay away.
float warmth() {
    vec3 sand = lum[kSand].rgb;
    return sat(2.6 * (sand.r - sand.b) / max(sand.r, 0.01));
}

vec3 warmed(vec3 factor) {
    return mix(vec3(dot(factor, kLuma)), factor, warmth());
}

// Two slabs a cell, with the seams of the older game.
vec3 concreteSlabs(vec2 p, float px, float grain, out vec3 bump) {
    vec2 size = vec2(32, 16), cell = floor(p / size), f = p - cell * size;
    float own = hzHash(cell + 0.5), aa = max(px, 0.35);
    vec3 speckle = (grain - 1.0) * slab.a * vec3(0.7, 1.0, 1.1) * 1.6;
    vec3 colour = slab.rgb * (0.94 + 0.12 * own) * (1.0 + speckle);
    float grime = 0.6 * hzNoise(p / 21.0) + 0.4 * hzNoise(p / 6.0 + 3.0);
    colour *= 1.0 - 0.2 * smoothstep(0.45, 0.85, grime);
    colour *= 1.0 - 0.2 * smoothstep(0.8, 0.95, hzNoise(p / 11.0 + 40.0)); // stains
    if (own > 0.7) colour *= 1.0 - 0.25 * (1.0 - smoothstep(0.0, 0.03 + 0.03 * px, abs(hzNoise(p / 13.0 + own * 50.0) - 0.5))) * (1.0 - smoothstep(1.0, 3.0, px));
    float pale = max(smoothstep(14.0 - aa, 14.0 + aa, f.y), 1.0 - smoothstep(1.0 - 0.5 * aa, 1.0 + aa, f.x));
    float dark = max(1.0 - smoothstep(0.8, 0.8 + aa, f.y), smoothstep(31.2 - aa, 31.2, f.x));
    float strength = 1.0 - 0.6 * smoothstep(2.0, 6.0, px);
    colour = mix(colour, seamLight.rgb, 0.55 * pale * strength);
    colour = mix(colour, seamDark.rgb, 0.8 * dark * strength);
    float drifted = smoothstep(0.5, 0.8, hzNoise(p / 26.0 + 11.0)) * smoothstep(0.35, 0.65, hzNoise(p / 5.0 + 4.0));
    colour = mix(colour, tint[7].rgb, 0.3 * drifted);
    bump = vec3(0);
    return colour;
}

// --- Sandstone: what steep ground is made of ----------------------------------------------------------------

// As pale as the rest of the rock.
vec3 weathered(vec3 colour) {
    float bright = dot(colour, kLuma), own = reim[3].w > 0.5 ? 0.4 : 0.5;
    return mix(vec3(bright), colour, own + 0.4 * (1.0 - warmth())) * warmed(vec3(1.12, 1.0, 0.86)) * 1.15;
}

// One side of it; `s` runs along the face, `y` up it. Returns the shade, and how far the surface lies back.
vec3 sandstoneSide(float s, float y, vec2 p, float px, out float depth) {
    float bend = 5.0 * (hzNoise(vec2(s / 70.0, y / 40.0)) - 0.5) + 2.0 * (hzNoise(vec2(s / 19.0, y / 30.0 + 9.0)) - 0.5);
    float beds = (y + bend) / 14.0, bed = floor(beds), f = beds - bed, fine = 1.0 - smoothstep(0.7, 2.6, px);
    float own = hzHash(vec2(bed, 3.0));
    vec3 ochre = weathered(level[3].rgb), rust = weathered(mix(level[2].rgb, level[3].rgb, 0.5)) * warmed(vec3(1.1, 0.95, 0.88)),
         buff = weathered(mix(level[3].rgb, level[4].rgb, 0.7)) * warmed(vec3(1.12, 1.08, 1.02));
    vec3 colour = own < 0.4 ? mix(ochre, rust, own / 0.4) : mix(ochre, buff, (own - 0.4) / 0.6);
    // Thin layers in each bed.
    float layer = hzNoise(vec2(s / 60.0, (y + bend) / 2.3 + 17.0 * bed));
    colour *= 1.0 + 0.2 * (layer - 0.5);
    // Upright joints, other ones in every second bed.
    float row = floor(beds * 0.5 + 0.25), along = (s + 4.0 * (hzNoise(vec2(y / 13.0, row + 5.0)) - 0.5)) / 24.0 + 7.3 * hzHash(vec2(row, 11.0));
    float column = floor(along), join = 0.5 + 0.42 * (hzHash(vec2(column, row)) - 0.5), away = abs(along - column - join) * 24.0;
    float joint = (1.0 - smoothstep(0.4 + 0.3 * px, 1.8 + px, away)) * (0.35 + 0.65 * hzHash(vec2(column + 3.0, row))) * (1.0 - 0.7 * smoothstep(0.8, 2.5, px));
    float flute = hzNoise(vec2(s / 5.5, y / 60.0 + 3.0)) * 0.6 + hzNoise(vec2(s / 2.4, y / 30.0)) * 0.4;
    // Beds are round at their top and undercut at their foot.
    float lip = smoothstep(0.0, 0.2, f) * (1.0 - 0.75 * smoothstep(0.84, 1.0, f));
    depth = 3.0 * (1.0 - lip) * (0.5 + 0.5 * own) + 2.6 * joint + 2.2 * (1.0 - flute) * fine;
    float undercut = 1.0 - smoothstep(0.0, 0.16, f);
    colour *= 1.0 - (0.34 - 0.16 * smoothstep(0.8, 2.5, px)) * undercut - 0.4 * joint;
    colour *= 0.86 + 0.28 * flute;
    colour *= 1.0 + 0.12 * smoothstep(0.7, 0.9, f);
    // Dark varnish runs down from the ledges.
    float streak = smoothstep(0.6, 0.85, hzNoise(vec2(s / 4.0, y / 90.0 + 31.0))) * smoothstep(0.45, 0.7, hzNoise(vec2(s / 40.0, y / 30.0)));
    return colour * mix(vec3(1), vec3(0.72, 0.66, 0.64), 0.7 * streak);
}

vec3 sandstone(vec2 p, vec3 n, float ground, float px, out vec3 bump) {
    vec2 w = n.xz * n.xz;
    w = smoothstep(0.25, 0.75, w / max(w.x + w.y, 0.0001));
    vec3 colour = vec3(0);
    bump = vec3(0);
    float e = max(0.7, 0.6 * px), y = world.y, d, d1, d2;
    if (w.x > 0.01) {
        colour += w.x * sandstoneSide(world.z, y, p, px, d);
        sandstoneSide(world.z + e, y, p, px, d1);
        sandstoneSide(world.z, y + e, p, px, d2);
        bump += w.x * vec3(0, d2 - d, d1 - d) / e;
    }
    if (w.y > 0.01) {
        colour += w.y * sandstoneSide(world.x + 370.0, y, p, px, d);
        sandstoneSide(world.x + 370.0 + e, y, p, px, d1);
        sandstoneSide(world.x + 370.0, y + e, p, px, d2);
        bump += w.y * vec3(d1 - d, d2 - d, 0) / e;
    }
    bump = clamp(bump * 0.35, vec3(-0.9), vec3(0.9));
    colour *= 0.8 + 0.2 * smoothstep(2.0, 22.0, ground);
    return colour / max(w.x + w.y, 0.0001);
}

// --- Close-up pictures -------------------------------------------------------------------------------------

struct Scan {
    vec3 colour;  // against its mean
    vec2 bump;
    vec3 light;   // occlusion, roughness, height
};

Scan scanAt(int layer, vec2 at, vec2 dx, vec2 dy, float grain) {
    vec4 own = photo[2 + layer];
    vec2 uv = at / own.a, gx = dx / own.a, gy = dy / own.a;
    float l = 8.0 * hzNoise(uv / 5.0 + float(layer) * 5.3), i = floor(l), w = smoothstep(0.25, 0.75, l - i);
    vec3 a = vec3(uv + sin(vec2(3, 7) * i), layer), b = vec3(uv + sin(vec2(3, 7) * (i + 1.0)), layer);
    vec4 colour, n, light;
    readTiled(photoColours, a, b, gx, gy, w, colour);
    readTiled(photoNormals, a, b, gx, gy, w, n);
    readTiled(photoLights, a, b, gx, gy, w, light);
    Scan s;
    s.colour = max(1.0 + (colour.rgb * own.rgb - 1.0) * grain, vec3(0.05));
    vec2 lean = n.xy * 2.0 - 1.0;
    s.bump = vec2(lean.x, -lean.y) / sqrt(max(1.0 - dot(lean, lean), 0.15));
    s.light = light.rgb;
    return s;
}

void mixScan(inout Scan to, Scan other, float w) {
    // The higher of both comes through.
    float t = sat((w * 2.0 - 1.0 + other.light.b - to.light.b) / 0.3 + 0.5) * smoothstep(0.0, 0.05, w);
    t = w >= 0.999 ? 1.0 : t;
    to.colour = mix(to.colour, other.colour, t);
    to.bump = mix(to.bump, other.bump, t);
    to.light = mix(to.light, other.light, t);
}

// --- Shadows -----------------------------------------------------------------------------------------------

const vec2 kDisc[12] = vec2[](vec2(-0.326, -0.406), vec2(-0.840, -0.074), vec2(-0.696, 0.457), vec2(-0.203, 0.621),
                              vec2(0.962, -0.195), vec2(0.473, -0.480), vec2(0.519, 0.767), vec2(0.185, -0.893),
                              vec2(0.507, 0.064), vec2(0.896, 0.412), vec2(-0.322, -0.933), vec2(-0.792, -0.598));

// Sharp next to what throws them, soft far from it.
float shadowSoft(vec3 lp) {
    vec2 uv = vec2(lp.x * 0.5 + 0.5, 0.5 - lp.y * 0.5);
    if (shadow.x < 0.5 || any(lessThanEqual(uv, vec2(0))) || any(greaterThanEqual(uv, vec2(1))) || lp.z >= 1.0) return 1.0;
    float z = lp.z - shadow.w, pixel = shadow.y / reim[3].x; // uv of a world pixel
    float own = textureLod(shadowMap, vec3(uv, z), 0.0), around = 0.0;
    for (int i = 0; i < 4; ++i) {
        vec2 way = i < 2 ? vec2(i * 2 - 1, 0) : vec2(0, i * 2 - 5);
        around += textureLod(shadowMap, vec3(uv + way * 7.0 * pixel, z), 0.0);
    }
    if (own + around > 4.999) return 1.0;
    if (own + around < 0.001) return 0.0;
    float angle = 6.2831853 * fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715))));
    mat2 turn = mat2(cos(angle), sin(angle), -sin(angle), cos(angle));
    vec3 blocked = vec3(0.0001, 0, 0); // at all, from farther up, from far up
    for (int i = 0; i < 4; ++i) {
        vec2 at = uv + turn * kDisc[i * 3] * 9.0 * pixel;
        blocked += 1.0 - vec3(textureLod(shadowMap, vec3(at, z), 0.0), textureLod(shadowMap, vec3(at, z - 40.0 * shadow.w), 0.0),
                              textureLod(shadowMap, vec3(at, z - 120.0 * shadow.w), 0.0));
    }
    float away = 12.0 + 70.0 * blocked.y / blocked.x + 130.0 * blocked.z / blocked.x;
    float radius = clamp(0.6 + away * reim[3].y, 0.6, 7.0), sum = 0.0;
    for (int i = 0; i < 8; ++i) sum += textureLod(shadowMap, vec3(uv + turn * kDisc[i] * radius * pixel, z), 0.0);
    return sum / 8.0;
}

// --- All together ------------------------------------------------------------------------------------------

void main() {
    vec2 p = world.xz, at = p / mapSize();
    vec3 dx = dFdx(world), dy = dFdy(world);
    float px = max(0.5 * (length(dx.xz) + length(dy.xz)), 0.02), px3 = 0.5 * (length(dx) + length(dy));
    float dark = darkAt(p, mapSize());
    if (dark > 0.998) {
        result = vec4(0, 0, 0, 1);
        return;
    }
    vec3 up = normalize(normal);
    bool reimagined = reim[0].x > 0.5, realistic = reim[3].w > 0.5, baked = guide.z > 0.5, scans = photo[0].x > 0.5;
    vec4 a = textureLod(splatA, at, 0.0), b = textureLod(splatB, at, 0.0), near = textureLod(spiceMap, at, 0.0);
    vec4 far = isLand() ? farAt(p) : vec4(0);
    if (isLand()) { // what stands on the map has no mirror image
        b = vec4(0);
        near.rgb *= 1.0 - far.b;
        a.w = mix(a.w, 1.0, far.b);
    }

    // The guide, its steps bent into curves.
    float lod = max(0.0, log2(px * guide.y)), texel = 1.0 / guide.y;
    vec2 q = p + 0.9 * texel * (vec2(hzNoise(p / 2.3), hzNoise(p / 2.3 + 17.0)) - 0.5);
    vec4 g = smoothGuide(q, lod);
    if (isLand()) g = withFar(g, p, far);
    float rock = sat((g.r - 0.5) * 2.6 + 0.5 + (hzNoise(p / 1.6) - 0.5) * 0.25);
    vec4 wide = guideAt(p, lod + 3.0);

    // The shape of the rock.
    float height = reliefOf(g.g), blocked = a.w;
    vec2 slope = vec2(0);
    if (near.a > 0.0 || isLand()) {
        const float e = 1.5;
        slope = vec2(reliefOf(guideAt(p + vec2(e, 0), lod).g) - reliefOf(guideAt(p - vec2(e, 0), lod).g),
                     reliefOf(guideAt(p + vec2(0, e), lod).g) - reliefOf(guideAt(p - vec2(0, e), lod).g)) / (2.0 * e);
    }
    float steepness = length(slope), steep = smoothstep(0.45, 1.05, steepness), slopeW = smoothstep(0.25, 0.9, steepness);
    vec2 sunWay = sunDir.xz / max(length(sunDir.xz), 0.001);
    float facing = steepness > 0.01 ? dot(-slope / steepness, sunWay) : 0.0;
    float hF = sat((g.g - 0.1333) / 0.8667);
    float tone = g.b * 2.0 - 1.0 + (hzNoise(p / 1.3 + 3.0) - 0.5) * level[4].a, toneWidth = max(0.7 * fwidth(tone), 0.012);
    toneWidth = min(toneWidth, 0.3);

    // What lies where.
    float faceW = steep * sat(4.0 * g.g), rugged = sat(1.4 * g.a), concrete = smoothstep(0.5, 0.5 + max(fwidth(b.y), 0.001), b.y);
    float crag = rock * faceW * blocked, rough = (rock - crag) * rugged, plain = rock - crag - rough;
    vec2 field = vec2(0);
    float spice = 0.0;
    if (near.b > 0.0) {
        field = spiceField(p, mapSize()) * (isLand() ? 1.0 - far.b : 1.0);
        spice = spiceCover(p, field) * sat((1.0 - rock) * 1.6);
    }
    float ridges = a.y / max(a.x + a.y, 0.001), sand = (1.0 - rock) * (1.0 - spice);
    if (isLand()) ridges = mix(ridges, smoothstep(0.55, 0.75, hzNoise(p / 210.0)), far.b);
    bool cliffs = reim[3].z > 0.5 && !baked;
    float wall = cliffs ? 1.0 - smoothstep(0.42, 0.78, up.y + 0.1 * (hzNoise(p / 6.0) - 0.5)) : 0.0;

    vec3 albedo = vec3(0), bump = vec3(0);
    float broken = 0.0, sum = 0.0, highest = -1.0, grain = 1.0;
    if (concrete < 0.999 && wall < 0.999) {
        float weight[6] = float[](sand * (1.0 - ridges), sand * ridges, plain, crag, rough, spice);
        Texel t[6];
        for (int i = 0; i < 6; ++i) {
            if (weight[i] <= 0.004) continue;
            if (scans && i <= kRock) { // the scans bring its detail
                t[i] = Texel(textureLod(albedos, vec3(0.5, 0.5, i), 16.0), vec3(0));
            } else if (i == kCliff) {
                t[i] = material(kCrag, cragTex.w, cragTex.z, up, dx, dy, true);
            } else {
                t[i] = material(i, tint[i].a, lum[i].a, up, dx, dy, i == kRock || i == kRough);
            }
            highest = max(highest, t[i].colour.a + weight[i]);
        }
        for (int i = 0; i < 6; ++i) {
            if (weight[i] <= 0.004) continue;
            float share = max(t[i].colour.a + weight[i] - highest + params.y, 0.0), bright = dot(t[i].colour.rgb, kLuma);
            vec3 colour;
            if (i == kCliff) {
                float tier = 2.6 * hF + (hzNoise(p / 8.0) - 0.5) * 0.8, gully = hzNoise(p / 4.0 + 13.0) - 0.5;
                float ledge = (1.0 - smoothstep(0.0, 0.16, fract(tier))) * step(1.0, tier) * smoothstep(0.1, 0.3, hF);
                float t2 = shade.x + shade.y * facing + 0.5 * clamp(wide.b * 2.0 - 1.0, -0.35, 0.35) +
                           face.x * 0.5 * gully * (0.5 + 0.5 * sat(facing + 0.6)) - face.y * ledge -
                           face.z * (1.0 - smoothstep(0.03, 0.16, hF)) + 0.05 * (floor(tier) - 1.0) + (g.b - wide.b) * 2.0 * shade.w;
                colour = toneRamp(t2, toneWidth) * mix(1.0, pow(max(bright * cragTex.x, 0.02), cragTex.y), 0.45);
                broken += share;
            } else if (i == kRough) {
                float held = mix(max(tone, -0.18), tone, blocked);
                colour = toneRamp(held + 0.6 * slopeW * (-0.2 + 0.15 * facing), toneWidth) *
                         mix(1.0, pow(max(bright * roughTex.x, 0.02), roughTex.y), 0.8);
                broken += share;
            } else {
                colour = locked(i, t[i].colour.rgb);
                if (i == kRock) colour *= 1.0 + slopeW * (-0.2 + 0.15 * facing) * mix(0.3, 1.0, blocked);
            }
            albedo += share * colour;
            bump += share * t[i].bump;
            sum += share;
        }
        albedo /= max(sum, 0.0001);
        bump /= max(sum, 0.0001);
        broken /= max(sum, 0.0001);
    }
    float raised = reliefOf(wide.g) - height; // how much higher it is around here
    albedo *= 1.0 - face.w * (1.0 - rock) * sat(raised / guide.x * 5.0);
    albedo *= mix(macroVariation(p), 1.0, broken);
    if (concrete > 0.0 || (sum <= 0.0 && wall < 0.5)) {
        Texel t = material(kConcrete, tint[kConcrete].a, 0.4 * lum[kConcrete].a, up, dx, dy, false);
        vec3 lean, colour = concreteSlabs(p, px, dot(t.colour.rgb, kLuma) * lum[kConcrete].g / max(slab.g, 0.01), lean);
        albedo = mix(albedo, colour, concrete);
        bump = mix(bump, t.bump + lean, concrete);
        broken *= 1.0 - concrete;
    }
    albedo = spiceMounds(albedo, p, field, spice);

    float open = 1.0, glow = 0.0, gloss = 0.0;
    if (reimagined) {
        float L0 = dot(albedo, kLuma), sandW = (1.0 - rock) * (1.0 - concrete), rockOnly = rock * (1.0 - concrete);
        float fine = 1.0 - smoothstep(0.5, 1.8, px), mid = 1.0 - smoothstep(1.5, 5.0, px), bare = sandW * (1.0 - spice);
        if (realistic) {
            albedo = mix(vec3(L0), albedo, mix(0.32, 0.5, spice) + 0.5 * (1.0 - warmth())) * warmed(mix(vec3(1, 0.95, 0.845), vec3(1.08, 0.98, 0.83), spice));
            albedo = mix(albedo, vec3(dot(albedo, kLuma)) * vec3(0.98, 1, 1.02), 0.6 * concrete);
        } else {
            albedo = mix(vec3(L0), albedo, mix(0.42, 0.52, spice) + 0.4 * (1.0 - warmth())) * warmed(vec3(1.08, 0.98, 0.83));
        }
        float lift = rockOnly * (1.0 - spice) * mix(0.6, 0.9, faceW), Lr = mix(L0, 0.36, 0.45 * max(faceW, broken));
        vec3 lifted = realistic ? mix(vec3(Lr), vec3(0.3), 0.4) * warmed(vec3(1.12, 0.98, 0.84)) : Lr * warmed(vec3(1.2, 0.96, 0.76)) * (1.05 + 0.35 * faceW);
        albedo = mix(albedo, lifted, lift);
        albedo *= 1.0 + 0.14 * (hzNoise(p / 300.0 + 11.0) - 0.5) * sandW;

        if (scans) {
            // Only what can be seen is read.
            Scan s;
            if (rock < 0.99 && concrete < 0.99) {
                s = ridges < 0.98 ? scanAt(kPhotoSand, p, dx.xz, dy.xz, 1.7) : scanAt(kPhotoRipples, p, dx.xz, dy.xz, 1.4);
                if (ridges > 0.02 && ridges < 0.98) mixScan(s, scanAt(kPhotoRipples, p, dx.xz, dy.xz, 1.4), ridges);
                float stony = sat(smoothstep(0.62, 0.8, hzNoise(p / 90.0 + 7.0) * 0.7 + hzNoise(p / 31.0) * 0.3) + 0.9 * smoothstep(0.03, 0.3, wide.r));
                if (stony > 0.01) mixScan(s, scanAt(kPhotoGravel, p, dx.xz, dy.xz, 1.15), 0.85 * stony);
            }
            if (rock > 0.01 && concrete < 0.99) {
                Scan r = rugged < 0.95 ? scanAt(kPhotoRock, p, dx.xz, dy.xz, 1.15) : scanAt(kPhotoRough, p, dx.xz, dy.xz, 1.15);
                if (rugged > 0.05 && rugged < 0.95) mixScan(r, scanAt(kPhotoRough, p, dx.xz, dy.xz, 1.15), rugged);
                if (rock < 0.99) mixScan(s, r, rock); else s = r;
            }
            if (concrete > 0.01) {
                Scan c = scanAt(kPhotoConcrete, p, dx.xz, dy.xz, 0.8);
                c.bump *= 0.5;
                if (concrete < 0.99) {
                    s.colour = mix(s.colour, c.colour, concrete);
                    s.bump = mix(s.bump, c.bump, concrete);
                    s.light = mix(s.light, c.light, concrete);
                } else {
                    s = c;
                }
            }
            float bright = dot(s.colour, kLuma);
            vec3 detail = mix(vec3(bright), s.colour, 0.55 * (1.0 - 0.7 * spice));
            albedo = mix(albedo, albedo * detail, photo[0].y);
            bump = mix(bump, vec3(s.bump.x, 0, s.bump.y) * 0.9, photo[0].z * (1.0 - 0.6 * spice));
            open *= mix(1.0, s.light.r, 0.75);
            gloss = (1.0 - s.light.g) * (1.0 - spice);
        } else {
            float flat0 = 1.0 - smoothstep(0.02, 0.12, g.g);
            float size = bare * mid * reim[0].z * smoothstep(0.3, 0.75, hzNoise(p / 63.0 + 3.0)) * flat0;
            if (size > 0.01) {
                float phase = (dot(p, reim[1].xy) + 16.0 * hzNoise(p / 41.0) + 3.0 * hzNoise(p / 9.0 + 4.0)) * 6.2831853 / 7.0;
                bump.xz -= reim[1].xy * 0.28 * cos(phase) * size;
                albedo *= 1.0 + 0.03 * sin(phase) * size;
            }
            if (bare * fine > 0.01) {
                vec4 stone = pebbles(p, 3.4, 0.5 * smoothstep(0.5, 0.75, hzNoise(p / 27.0 + 13.0)));
                float covers = stone.x * bare * fine * reim[0].w;
                albedo *= mix(1.0, stone.y, covers);
                bump.xz += stone.zw * 0.5 * covers;
            }
            albedo *= 1.0 + 0.12 * (hzNoise(p * 1.7) - 0.5) * fine;
        }
        // Rubble lies along the foot of the rock.
        float foot = smoothstep(0.04, 0.14, wide.r) * (1.0 - smoothstep(0.2, 0.42, wide.r)) * bare * mid;
        if (foot > 0.01) {
            vec4 stone = pebbles(p + 3.0, 7.5, 0.7);
            vec3 own = mix(albedo, level[3].rgb * 0.95, 0.55) * stone.y;
            albedo = mix(albedo, own, stone.x * foot);
            bump.xz += stone.zw * 0.6 * stone.x * foot;
        }
        if (rockOnly * fine > 0.01) albedo *= 1.0 - (realistic ? 0.27 : 0.45) * cracks(p, 0.025 + 0.02 * px) * rockOnly * fine;

        if (spice > 0.01) { // granules, each a little dome
            vec3 rust = realistic ? mix(vec3(0.55, 0.29, 0.16), vec3(0.42, 0.19, 0.09), field.y) : mix(vec3(0.68, 0.36, 0.18), vec3(0.52, 0.23, 0.1), field.y);
            albedo = mix(albedo * mix(vec3(1), mix(vec3(0.95, 0.78, 0.66), vec3(0.8, 0.58, 0.48), field.y), spice), rust * (0.4 + 1.2 * min(dot(albedo, kLuma) * 2.0, 1.0)), 0.65 * spice);
            albedo *= 1.0 + 0.3 * (hzNoise(p / 3.1 + 5.0) - 0.5) * spice * mid;
            if (fine > 0.0) {
                vec4 grain2 = pebbles(p + 1.3, 2.6, 0.25 + 0.7 * sat(spice * (0.6 + 0.6 * field.y)));
                vec3 own = realistic ? mix(vec3(0.62, 0.3, 0.15), vec3(0.45, 0.18, 0.08), field.y) : mix(vec3(0.78, 0.38, 0.17), vec3(0.58, 0.2, 0.08), field.y);
                albedo = mix(albedo, own * grain2.y, grain2.x * spice * fine * 0.8);
                bump.xz += grain2.zw * 0.55 * grain2.x * spice * fine;
            }
            // Drifts: long to the wind, short behind.
            float along = dot(p, reim[1].xy) / 10.0 + 2.2 * hzNoise(p / 17.0 + 3.0), f = fract(along);
            bump.xz += reim[1].xy * (f < 0.72 ? -0.05 : 0.13) * spice * mid * smoothstep(0.0, 0.06, f) * (1.0 - smoothstep(0.94, 1.0, f));
            float sparkle = step(0.965, hzHash(floor(p / 0.8))) * fine;
            glow = spice * (reim[0].y * (0.35 + 0.65 * hzNoise(p / 9.0)) + 0.35 * sparkle) * (0.4 + 0.6 * field.y);
        }
        open *= 1.0 - reim[1].w * sat(raised / guide.x * 3.0) * (1.0 - 0.5 * concrete);

        if (wall > 0.0) {
            vec3 lean, stone = sandstone(p, up, world.y, px3, lean);
            if (scans) {
                vec2 w = up.xz * up.xz;
                bool x = w.x > w.y;
                Scan s = scanAt(kPhotoCliff, x ? vec2(world.z, -world.y) : vec2(world.x, -world.y), x ? vec2(dx.z, -dx.y) : dx.xy * vec2(1, -1),
                                x ? vec2(dy.z, -dy.y) : dy.xy * vec2(1, -1), 1.1);
                stone *= mix(vec3(1), mix(vec3(dot(s.colour, kLuma)), s.colour, 0.4), 0.75 * photo[0].y);
                lean += (x ? vec3(0, -s.bump.y, s.bump.x) : vec3(s.bump.x, -s.bump.y, 0)) * 0.6;
                open = mix(open, mix(1.0, s.light.r, 0.6), wall);
            }
            albedo = mix(albedo, stone, wall * (1.0 - concrete));
            bump = mix(bump, lean, wall);
            broken = max(broken, wall);
        }
    }

    // Light: level ground and broken rock each have their own.
    vec3 n = normalize(up + bump * (baked ? 1.0 : 0.9));
    float seen;
    if (shadow.x > 0.5 && reimagined && reim[3].y > 0.0) {
        vec4 lp = lightVP * vec4(world, 1);
        seen = shadowSoft(lp.xyz / lp.w);
    } else {
        seen = sunVisible();
    }
    if (baked) seen = mix(seen, 1.0, 0.5 * faceW);
    float vis = mix(light.w, 1.0, seen), built = realistic ? 1.0 - 0.62 * smoothstep(0.04, 0.72, b.z) : 1.0;
    float sky = min(built, ssaoAt(occlusion, gl_FragCoord.xy)) * open, sunShare = mix(1.0, built, 0.2);
    float ndlLevel = max(dot(n, detailSun.xyz), 0.0), ndlRelief = max(dot(n, sunDir.xyz), 0.0);
    vec3 lit = mix(sunAmb(light.x * sky, light.y * ndlLevel * vis * sunShare) * detailSun.w,
                   sunAmb(reliefLight.x * sky, reliefLight.y * ndlRelief * vis * sunShare) * reliefLight.z, broken);
    if (reimagined) { // what the sun does not reach is blue from the sky
        float sunlit = sat(ndlRelief * vis * 2.2), z = reim[2].z;
        lit *= mix(vec3(1.0 - 0.13 * z, 1.0 - 0.07 * z, 1.0 + 0.06 * z), vec3(1), sunlit);
    }
    vec3 rgb = satur(albedo) * lit + albedo * pointLights(world, n, 0.3);
    rgb += vec3(1, 0.42, 0.1) * glow * 0.35 * albedo.r;
    if (gloss > 0.0) {
        vec3 h = normalize(sunDir.xyz + normalize(fog.xyz - world));
        rgb += L.sunColor.rgb * pow(max(dot(n, h), 0.0), 18.0) * gloss * gloss * photo[0].w * seen;
    }
    rgb = moonSilver(rgb) * dustHaze(world);
    result = throughAir(rgb, p, mapSize(), dark, isLand());
}
