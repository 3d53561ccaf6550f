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
vec3 concreteSlabs(vec2 p, float px, float grain) {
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
    drifted = max(0.3 * drifted, 0.7 * chipped(cell, f, size, aa) * strength);
    return mix(colour, tint[7].rgb * (1.0 - 0.35 * strength * step(0.3, drifted)), drifted);
}

// --- Sandstone: what steep ground is made of ----------------------------------------------------------------

// As pale as the rest of the rock.
vec3 weathered(vec3 colour) {
    bool calm = reim[3].w > 0.5;
    float bright = dot(colour, kLuma), own = calm ? 0.25 : 0.42;
    return mix(vec3(bright), colour, own + 0.4 * (1.0 - warmth())) * warmed(vec3(1.12, 1.0, 0.86)) * (calm ? 0.9 : 1.0);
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
    colour *= (0.8 + 0.2 * smoothstep(2.0, 22.0, ground)) / max(w.x + w.y, 0.0001);
    // What fell down lies at the foot.
    bool lookX = w.x > w.y;
    float along = lookX ? p.y : p.x, heap = 1.0 - smoothstep(5.0, 15.0, ground + 9.0 * (hzNoise(vec2(along / 8.0, 3.0)) - 0.5));
    if (heap > 0.01) {
        vec2 q = vec2(along, 1.2 * y);
        vec4 stone = pebbles(q, 6.5, 1.0), small = pebbles(q + 2.7, 3.6, 1.0);
        if (small.x > stone.x) stone = small;
        heap *= 0.85 * (1.0 - smoothstep(1.5, 4.0, px));
        colour = mix(colour, weathered(level[3].rgb) * stone.y * mix(0.62, 0.95, stone.x), heap);
        bump = mix(bump, vec3(lookX ? 0.0 : stone.z, stone.w, lookX ? stone.z : 0.0) * 0.7, heap * stone.x);
    }
    return colour;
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

// --- One place of the ground -------------------------------------------------------------------------------

struct Place {
    vec2 p;                  // world pixels
    vec3 up, dx, dy;         // dx, dy: to the next pixels of the screen
    float px, px3;           // world pixels of one of them, on the map and along the surface
    vec4 guide, wide, far;   // as it is here, around here, and in the land around the map
    float lod;               // of the guide
    vec2 slope;              // of the rock's shape
    float steepness, facing; // facing: the sun 1, away from it -1
    float onFace;            // 0 at the foot of a face, 1 at its top
    float rock, blocked;     // blocked: nobody passes
    float raised;            // how much higher it is around here
};

struct Materials { // shares
    float sand, ridges, plain, crag, rough, spice, concrete;
    float faceW, wall; // of crags, of sandstone
    vec2 field;        // of the resource
};

struct Surface {
    vec3 albedo, bump;
    float broken;            // share of broken rock, which has a light of its own
    float open, glow, gloss; // open: to the sky
};

bool reimagined() {
    return reim[0].x > 0.5;
}
bool realistic() {
    return reim[3].w > 0.5;
}
bool baked() {
    return guide.z > 0.5;
}
bool scans() {
    return photo[0].x > 0.5;
}

Place placeAt(vec3 dx, vec3 dy, vec4 splat, float nearRelief, vec4 far) {
    Place at;
    at.p = world.xz;
    at.up = normalize(normal);
    at.dx = dx;
    at.dy = dy;
    at.px = max(0.5 * (length(at.dx.xz) + length(at.dy.xz)), 0.02);
    at.px3 = 0.5 * (length(at.dx) + length(at.dy));
    at.far = far;

    // The guide, its steps bent into curves.
    vec2 p = at.p;
    float texel = 1.0 / guide.y;
    at.lod = max(0.0, log2(at.px * guide.y));
    at.guide = smoothGuide(p + 0.9 * texel * (vec2(hzNoise(p / 2.3), hzNoise(p / 2.3 + 17.0)) - 0.5), at.lod);
    if (isLand()) at.guide = withFar(at.guide, p, far);
    at.wide = guideAt(p, at.lod + 3.0);
    at.rock = sat((at.guide.r - 0.5) * 2.6 + 0.5 + (hzNoise(p / 1.6) - 0.5) * 0.25);
    at.blocked = splat.w;

    at.slope = vec2(0);
    if (nearRelief > 0.0 || isLand()) {
        const float e = 1.5;
        at.slope = vec2(reliefOf(guideAt(p + vec2(e, 0), at.lod).g) - reliefOf(guideAt(p - vec2(e, 0), at.lod).g),
                        reliefOf(guideAt(p + vec2(0, e), at.lod).g) - reliefOf(guideAt(p - vec2(0, e), at.lod).g)) / (2.0 * e);
    }
    at.steepness = length(at.slope);
    at.facing = at.steepness > 0.01 ? dot(-at.slope / at.steepness, sunDir.xz / max(length(sunDir.xz), 0.001)) : 0.0;
    at.onFace = sat((at.guide.g - 0.1333) / 0.8667);
    at.raised = reliefOf(at.wide.g) - reliefOf(at.guide.g);
    return at;
}

Materials materialsAt(Place at, vec4 splatOne, vec4 splatTwo, float nearSpice) {
    Materials m;
    m.faceW = smoothstep(0.45, 1.05, at.steepness) * sat(4.0 * at.guide.g);
    m.concrete = smoothstep(0.5, 0.5 + max(fwidth(splatTwo.y), 0.001), splatTwo.y);
    m.crag = at.rock * m.faceW * at.blocked;
    m.rough = (at.rock - m.crag) * sat(1.4 * at.guide.a);
    m.plain = at.rock - m.crag - m.rough;
    m.field = vec2(0);
    m.spice = 0.0;
    if (nearSpice > 0.0) {
        m.field = spiceField(at.p, mapSize()) * (isLand() ? 1.0 - at.far.b : 1.0);
        m.spice = spiceCover(at.p, m.field) * sat((1.0 - at.rock) * 1.6);
    }
    m.ridges = splatOne.y / max(splatOne.x + splatOne.y, 0.001);
    if (isLand()) m.ridges = mix(m.ridges, smoothstep(0.55, 0.75, hzNoise(at.p / 210.0)), at.far.b);
    m.sand = (1.0 - at.rock) * (1.0 - m.spice);
    m.wall = reim[3].z > 0.5 && !baked() ? 1.0 - smoothstep(0.42, 0.78, at.up.y + 0.1 * (hzNoise(at.p / 6.0) - 0.5)) : 0.0;
    return m;
}

// --- The rock's own shapes ---------------------------------------------------------------------------------

// Upright columns of uneven width: how far across one a place lies, and a number of the column's own.
vec2 columnAt(float s, float width, float salt) {
    float at = s / width, cell = floor(at);
    vec3 border = vec3(cell - 1.0, cell, cell + 1.0);
    border += 0.6 * (vec3(hzHash(vec2(border.x, salt)), hzHash(vec2(border.y, salt)), hzHash(vec2(border.z, salt))) - 0.5);
    float after = cell + 2.0 + 0.6 * (hzHash(vec2(cell + 2.0, salt)) - 0.5);
    vec3 own = at < border.y ? vec3(border.xy, cell - 1.0) : at < border.z ? vec3(border.yz, cell) : vec3(border.z, after, cell + 1.0);
    return vec2((at - own.x) / (own.y - own.x), hzHash(vec2(own.z, salt + 5.0)));
}

// Rain has cut them: each column has a side to the sun and a dark one.
float gullies(Place at) {
    vec2 way = abs(at.slope) + 0.25 * at.steepness * (vec2(hzNoise(at.p / 23.0), hzNoise(at.p / 23.0 + 7.0)) - 0.5);
    bool alongX = way.y > way.x; // it looks north or south
    float s = alongX ? at.p.x : at.p.y, mirror = (alongX ? sunDir.x : sunDir.z) > 0.0 ? 1.0 : 0.0;
    vec2 wide = columnAt(s, 8.5, 3.0), fine = columnAt(s, 3.4, 11.0);
    float x = mix(wide.x, 1.0 - wide.x, mirror), y = mix(fine.x, 1.0 - fine.x, mirror);
    return mix(0.15, -0.32, smoothstep(0.42, 0.78, x)) * (0.45 + 1.1 * wide.y) +
           mix(0.06, -0.16, smoothstep(0.45, 0.8, y)) * (0.4 + fine.y) + (wide.y - 0.5) * 0.16;
}

float faceTone(Place at) {
    float tiers = 2.6 * at.onFace + (hzNoise(at.p / 8.0) - 0.5) * 0.8, tier = floor(tiers), f = tiers - tier;
    float ledge = (1.0 - smoothstep(0.0, 0.16, f)) * step(1.0, tier) * smoothstep(0.1, 0.3, at.onFace);
    return shade.x + shade.y * at.facing + 0.5 * clamp(at.wide.b * 2.0 - 1.0, -0.35, 0.35) +
           face.x * gullies(at) * (0.5 + 0.5 * sat(at.facing + 0.6)) - face.y * ledge -
           face.z * (1.0 - smoothstep(0.03, 0.16, at.onFace)) + 0.05 * (tier - 1.0) + 0.07 * smoothstep(0.75, 1.0, f) +
           (at.guide.b - at.wide.b) * 2.0 * shade.w;
}

// The upper edge of a face, which catches the light: the ground still rises below it, and no longer above.
float rimAt(Place at) {
    if (shade.z <= 0.0 || at.steepness < 0.05 || at.onFace < 0.3) return 0.0;
    vec2 way = 2.0 * at.slope / at.steepness;
    float here = guideAt(at.p, at.lod).g, climbed = here - guideAt(at.p - way, at.lod).g, climbing = guideAt(at.p + way, at.lod).g - here;
    return smoothstep(0.35, 0.6, (climbed - climbing) / (climbed + abs(climbing) + 0.004)) * smoothstep(0.012, 0.03, climbed) *
           smoothstep(0.3, 0.5, at.onFace) * smoothstep(0.3, 0.5, hzNoise(at.p / 7.0 + 23.0)) * sat(0.25 + 0.75 * at.facing);
}

// Light tones of broken rock stand out, dark ones lie back.
vec3 toneRelief(Place at) {
    const float e = 1.0;
    float here = guideAt(at.p, at.lod).b;
    vec2 lean = guide.w * (vec2(guideAt(at.p + vec2(e, 0), at.lod).b, guideAt(at.p + vec2(0, e), at.lod).b) - here) / e;
    if (scans()) lean *= smoothstep(0.2, 0.6, length(lean)); // those bring the small ones
    return vec3(-lean.x, 0, -lean.y);
}

// --- What the ground is made of ----------------------------------------------------------------------------

Surface mixedGround(Place at, Materials m) {
    Surface s = Surface(vec3(0), vec3(0), 0.0, 1.0, 0.0, 0.0);
    float tone = at.guide.b * 2.0 - 1.0 + (hzNoise(at.p / 1.3 + 3.0) - 0.5) * level[4].a;
    float toneWidth = clamp(0.7 * fwidth(tone), 0.012, 0.3), slopeW = smoothstep(0.25, 0.9, at.steepness), sum = 0.0, highest = -1.0;
    if (m.concrete < 0.999 && m.wall < 0.999) {
        float weight[6] = float[](m.sand * (1.0 - m.ridges), m.sand * m.ridges, m.plain, m.crag, m.rough, m.spice);
        Texel t[6];
        for (int i = 0; i < 6; ++i) {
            if (weight[i] <= 0.004) continue;
            if (scans() && i <= kRock) { // the scans bring its detail
                t[i] = Texel(textureLod(albedos, vec3(0.5, 0.5, i), 16.0), vec3(0));
            } else if (i == kCliff) {
                t[i] = material(kCrag, cragTex.w, cragTex.z, at.up, at.dx, at.dy, true);
            } else {
                t[i] = material(i, tint[i].a, lum[i].a, at.up, at.dx, at.dy, i == kRock || i == kRough);
            }
            highest = max(highest, t[i].colour.a + weight[i]);
        }
        for (int i = 0; i < 6; ++i) {
            if (weight[i] <= 0.004) continue;
            float share = max(t[i].colour.a + weight[i] - highest + params.y, 0.0), bright = dot(t[i].colour.rgb, kLuma);
            vec3 colour;
            if (i == kCliff) {
                colour = toneRamp(faceTone(at), toneWidth) * mix(1.0, pow(max(bright * cragTex.x, 0.02), cragTex.y), 0.45);
                s.broken += share;
            } else if (i == kRough) {
                float held = mix(max(tone, -0.18), tone, at.blocked);
                colour = toneRamp(held + 0.6 * slopeW * (-0.2 + 0.15 * at.facing), toneWidth) *
                         pow(max(bright * roughTex.x, 0.02), roughTex.y);
                s.broken += share;
            } else {
                colour = locked(i, t[i].colour.rgb);
                if (i == kRock) colour *= 1.0 + slopeW * (-0.2 + 0.15 * at.facing) * mix(0.3, 1.0, at.blocked);
            }
            s.albedo += share * colour;
            s.bump += share * t[i].bump;
            sum += share;
        }
        s.albedo /= max(sum, 0.0001);
        s.bump /= max(sum, 0.0001);
        s.broken /= max(sum, 0.0001);
        if (s.broken > 0.01) s.bump += s.broken * toneRelief(at);
        if (m.wall < 0.01) {
            float rim = rimAt(at) * shade.z * at.rock * at.blocked;
            s.albedo = mix(s.albedo, level[4].rgb * (0.92 + 0.16 * hzNoise(at.p / 2.7)), rim);
        }
    }
    s.albedo *= 1.0 - face.w * (1.0 - at.rock) * sat(at.raised / guide.x * 5.0);
    s.albedo *= mix(macroVariation(at.p), 1.0, s.broken);
    return s;
}

// Sand that the wind has laid over the edge of the slabs. `inside`: world pixels from their border.
float sandOnSlabs(vec2 p, float inside) {
    float torn = 0.6 * hzNoise(p / 13.0 + 5.0) + 0.4 * hzNoise(p / 3.1), far = hzNoise(p / 47.0 + 29.0);
    float reach = 0.6 + 15.4 * far * far * torn * 1.6;
    return max(1.0 - smoothstep(0.75 * reach - 0.4, reach + 0.4, inside), 0.3 * torn * (1.0 - smoothstep(4.0, 12.0, inside)));
}

// What lies under sand no longer shows: neither rock nor the gravel along it.
void bury(inout Place at, float covered) {
    at.rock *= 1.0 - covered;
    at.wide.r *= 1.0 - covered;
}

void layConcrete(inout Surface s, inout Place at, inout Materials m, float soft) {
    float inside = (soft - 0.5) * 24.0;
    bool torn = reimagined() && realistic() && soft > 0.0;
    if (m.concrete > 0.0) {
        Texel t = material(kConcrete, tint[kConcrete].a, 0.4 * lum[kConcrete].a, at.up, at.dx, at.dy, false);
        vec3 colour = concreteSlabs(at.p, at.px, dot(t.colour.rgb, kLuma) * lum[kConcrete].g / max(slab.g, 0.01)), bump = t.bump;
        float covered = torn && soft < 0.999 ? sandOnSlabs(at.p, inside) : 0.0;
        if (covered > 0.01) {
            Texel sand = material(kSand, tint[kSand].a, lum[kSand].a, at.up, at.dx, at.dy, false);
            colour = mix(colour, locked(kSand, sand.colour.rgb), covered);
            bump = mix(bump, sand.bump, covered);
        }
        s.albedo = mix(s.albedo, colour, m.concrete);
        s.bump = mix(s.bump, bump, m.concrete);
        s.broken *= 1.0 - m.concrete;
        m.concrete *= 1.0 - covered;
        bury(at, covered);
    } else if (torn && at.rock > 0.01) { // and before them, on the rock they stand on
        float reach = 1.0 + 8.0 * hzNoise(at.p / 9.0 + 3.0) * hzNoise(at.p / 2.7), dust = smoothstep(-9.0, -1.0, inside + 8.0 * (hzNoise(at.p / 9.0 + 3.0) - 0.5));
        float apron = at.rock * max(1.0 - smoothstep(0.4 * reach, reach, -inside), 0.6 * dust * smoothstep(0.3, 0.6, hzNoise(at.p / 4.0)));
        s.albedo = mix(s.albedo, tint[7].rgb, apron);
        s.broken *= 1.0 - apron;
        bury(at, apron);
    }
}

// --- The richer look ---------------------------------------------------------------------------------------

void paletteOf(inout Surface s, Place at, Materials m, float rockOnly) {
    float bright = dot(s.albedo, kLuma);
    if (realistic()) {
        s.albedo = mix(vec3(bright), s.albedo, mix(0.32, 0.5, m.spice) + 0.5 * (1.0 - warmth())) *
                   warmed(mix(vec3(1, 0.95, 0.845), vec3(1.08, 0.98, 0.83), m.spice));
        s.albedo = mix(s.albedo, vec3(dot(s.albedo, kLuma)) * vec3(0.98, 1, 1.02), 0.6 * m.concrete);
    } else {
        s.albedo = mix(vec3(bright), s.albedo, mix(0.42, 0.52, m.spice) + 0.4 * (1.0 - warmth())) * warmed(vec3(1.08, 0.98, 0.83));
    }
    float lift = rockOnly * (1.0 - m.spice) * mix(0.6, 0.9, m.faceW), raised = mix(bright, 0.36, 0.45 * max(m.faceW, s.broken));
    vec3 lifted = realistic() ? mix(vec3(raised), vec3(0.3), 0.4) * warmed(vec3(1.12, 0.98, 0.84))
                              : raised * warmed(vec3(1.2, 0.96, 0.76)) * (1.05 + 0.35 * m.faceW);
    s.albedo = mix(s.albedo, lifted, lift);
}

// Only what can be seen is read.
void photographed(inout Surface s, Place at, Materials m) {
    vec2 p = at.p, dx = at.dx.xz, dy = at.dy.xz;
    float rugged = sat(1.4 * at.guide.a);
    Scan all;
    if (at.rock < 0.99 && m.concrete < 0.99) {
        all = m.ridges < 0.98 ? scanAt(kPhotoSand, p, dx, dy, 1.7) : scanAt(kPhotoRipples, p, dx, dy, 1.4);
        if (m.ridges > 0.02 && m.ridges < 0.98) mixScan(all, scanAt(kPhotoRipples, p, dx, dy, 1.4), m.ridges);
        float stony = sat(smoothstep(0.62, 0.8, hzNoise(p / 90.0 + 7.0) * 0.7 + hzNoise(p / 31.0) * 0.3) + 0.9 * smoothstep(0.03, 0.3, at.wide.r));
        if (stony > 0.01) mixScan(all, scanAt(kPhotoGravel, p, dx, dy, 1.15), 0.85 * stony);
    }
    if (at.rock > 0.01 && m.concrete < 0.99) {
        Scan r = scanAt(rugged < 0.95 ? kPhotoRock : kPhotoRough, p, dx, dy, 1.15);
        if (rugged > 0.05 && rugged < 0.95) mixScan(r, scanAt(kPhotoRough, p, dx, dy, 1.15), rugged);
        if (at.rock < 0.99) mixScan(all, r, at.rock); else all = r;
    }
    if (m.concrete > 0.01) {
        Scan c = scanAt(kPhotoConcrete, p, dx, dy, 0.8);
        c.bump *= 0.5;
        if (m.concrete < 0.99) {
            all.colour = mix(all.colour, c.colour, m.concrete);
            all.bump = mix(all.bump, c.bump, m.concrete);
            all.light = mix(all.light, c.light, m.concrete);
        } else {
            all = c;
        }
    }
    vec3 detail = mix(vec3(dot(all.colour, kLuma)), all.colour, 0.55 * (1.0 - 0.7 * m.spice));
    s.albedo = mix(s.albedo, s.albedo * detail, photo[0].y);
    s.bump = mix(s.bump, vec3(all.bump.x, 0, all.bump.y) * 0.9, photo[0].z * (1.0 - 0.6 * m.spice));
    s.open *= mix(1.0, all.light.r, 0.75);
    s.gloss = (1.0 - all.light.g) * (1.0 - m.spice);
}

// Ripples, gravel and grain.
void sandDetail(inout Surface s, Place at, float bare, float fine, float mid) {
    vec2 p = at.p;
    float size = bare * mid * reim[0].z * smoothstep(0.3, 0.75, hzNoise(p / 63.0 + 3.0)) * (1.0 - smoothstep(0.02, 0.12, at.guide.g));
    if (size > 0.01) {
        float phase = (dot(p, reim[1].xy) + 16.0 * hzNoise(p / 41.0) + 3.0 * hzNoise(p / 9.0 + 4.0)) * 6.2831853 / 7.0;
        s.bump.xz -= reim[1].xy * 0.28 * cos(phase) * size;
        s.albedo *= 1.0 + 0.03 * sin(phase) * size;
    }
    if (bare * fine > 0.01) {
        vec4 stone = pebbles(p, 3.4, 0.5 * smoothstep(0.5, 0.75, hzNoise(p / 27.0 + 13.0)));
        float covers = stone.x * bare * fine * reim[0].w;
        s.albedo *= mix(1.0, stone.y, covers);
        s.bump.xz += stone.zw * 0.5 * covers;
    }
    s.albedo *= 1.0 + 0.12 * (hzNoise(p * 1.7) - 0.5) * fine;
}

// The resource lies in drifts, long to the wind and short behind, with crumbs on them. World pixels high.
float driftHeight(vec2 p) {
    float f = fract(dot(p, reim[1].xy) / 10.0 + 2.2 * hzNoise(p / 17.0 + 3.0));
    return 0.9 * smoothstep(0.0, 1.0, f < 0.72 ? f / 0.72 : (1.0 - f) / 0.28) + 0.8 * hzNoise(p / 2.4 + 7.0);
}

void granules(inout Surface s, Place at, Materials m, float fine, float mid) {
    vec2 p = at.p;
    float spice = m.spice, rich = m.field.y;
    vec3 thin = realistic() ? vec3(0.55, 0.29, 0.16) : vec3(0.64, 0.37, 0.21), thick = realistic() ? vec3(0.42, 0.19, 0.09) : vec3(0.52, 0.23, 0.1);
    s.albedo = mix(s.albedo * mix(vec3(1), mix(vec3(0.95, 0.78, 0.66), vec3(0.8, 0.58, 0.48), rich), spice),
                   mix(thin, thick, rich) * (0.45 + 0.9 * min(dot(s.albedo, kLuma) * 2.0, 1.0)), 0.65 * spice);
    s.albedo *= 1.0 + 0.3 * (hzNoise(p / 3.1 + 5.0) - 0.5) * spice * mid;
    if (fine > 0.0) { // each a little dome
        vec4 grain = pebbles(p + 1.3, 2.6, 0.25 + 0.7 * sat(spice * (0.6 + 0.6 * rich)));
        vec3 own = realistic() ? mix(vec3(0.62, 0.3, 0.15), vec3(0.45, 0.18, 0.08), rich) : mix(vec3(0.78, 0.38, 0.17), vec3(0.58, 0.2, 0.08), rich);
        s.albedo = mix(s.albedo, own * grain.y, grain.x * spice * fine * 0.8);
        s.bump.xz += grain.zw * 0.55 * grain.x * spice * fine;
    }
    if (mid > 0.0) { // a low sun draws the drifts' shadows
        float here = driftHeight(p), rise = sunDir.y / max(length(sunDir.xz), 0.001), behind = 0.0;
        vec2 way = sunDir.xz / max(length(sunDir.xz), 0.001);
        s.bump.xz -= 0.45 * spice * mid * vec2(driftHeight(p + vec2(1, 0)) - here, driftHeight(p + vec2(0, 1)) - here);
        for (float d = 1.6; d < 4.0; d += 2.0) behind = max(behind, driftHeight(p + way * d) - here - d * 0.35 * rise);
        s.albedo *= 1.0 - 0.45 * smoothstep(0.0, 0.6, behind) * spice * mid;
    }
    float sparkle = step(0.965, hzHash(floor(p / 0.8))) * fine;
    s.glow = spice * (reim[0].y * (0.35 + 0.65 * hzNoise(p / 9.0)) + 0.35 * sparkle) * (0.4 + 0.6 * rich);
}

void sandstoneWall(inout Surface s, Place at, Materials m) {
    vec3 lean, stone = sandstone(at.p, at.up, world.y, at.px3, lean);
    if (scans()) {
        vec2 w = at.up.xz * at.up.xz;
        bool x = w.x > w.y;
        Scan scan = scanAt(kPhotoCliff, x ? vec2(world.z, -world.y) : vec2(world.x, -world.y), x ? vec2(at.dx.z, -at.dx.y) : at.dx.xy * vec2(1, -1),
                           x ? vec2(at.dy.z, -at.dy.y) : at.dy.xy * vec2(1, -1), 1.1);
        stone *= mix(vec3(1), mix(vec3(dot(scan.colour, kLuma)), scan.colour, 0.4), 0.75 * photo[0].y);
        lean += (x ? vec3(0, -scan.bump.y, scan.bump.x) : vec3(scan.bump.x, -scan.bump.y, 0)) * 0.6;
        s.open = mix(s.open, mix(1.0, scan.light.r, 0.6), m.wall);
    }
    s.albedo = mix(s.albedo, stone, m.wall * (1.0 - m.concrete));
    s.bump = mix(s.bump, lean, m.wall);
    s.broken = max(s.broken, m.wall);
}

void reimagine(inout Surface s, Place at, Materials m) {
    vec2 p = at.p;
    float sandW = (1.0 - at.rock) * (1.0 - m.concrete), rockOnly = at.rock * (1.0 - m.concrete), bare = sandW * (1.0 - m.spice);
    float fine = 1.0 - smoothstep(0.5, 1.8, at.px), mid = 1.0 - smoothstep(1.5, 5.0, at.px);
    paletteOf(s, at, m, rockOnly);
    s.albedo *= 1.0 + 0.14 * (hzNoise(p / 300.0 + 11.0) - 0.5) * sandW;
    if (scans()) photographed(s, at, m); else sandDetail(s, at, bare, fine, mid);
    // Rubble lies along the foot of the rock.
    float foot = smoothstep(0.04, 0.14, at.wide.r) * (1.0 - smoothstep(0.2, 0.42, at.wide.r)) * bare * mid;
    if (foot > 0.01) {
        vec4 stone = pebbles(p + 3.0, 7.5, 0.7);
        s.albedo = mix(s.albedo, mix(s.albedo, level[3].rgb * 0.95, 0.55) * stone.y, stone.x * foot);
        s.bump.xz += stone.zw * 0.6 * stone.x * foot;
    }
    if (rockOnly * fine > 0.01) s.albedo *= 1.0 - (realistic() ? 0.27 : 0.45) * cracks(p, 0.025 + 0.02 * at.px) * rockOnly * fine;
    float strata = reim[1].z * m.faceW * rockOnly * (1.0 - m.wall);
    if (strata > 0.01) { // beds, with a ledge on each
        float beds = (reliefOf(at.guide.g) + 2.5 * (hzNoise(p / 14.0 + 2.0) - 0.5)) / 12.0, f = fract(beds);
        float tone = 0.9 + 0.2 * hzHash(vec2(floor(beds), 5.0)) - 0.2 * (1.0 - smoothstep(0.0, 0.2, f)) + 0.14 * smoothstep(0.8, 0.95, f);
        s.albedo *= mix(1.0, tone, strata);
    }
    if (m.spice > 0.01) granules(s, at, m, fine, mid);
    s.open *= 1.0 - reim[1].w * sat(at.raised / guide.x * 3.0) * (1.0 - 0.5 * m.concrete);
    if (m.wall > 0.0) sandstoneWall(s, at, m);
}

// --- Light -------------------------------------------------------------------------------------------------

float sunOn(float faceW) {
    if (shadow.x > 0.5 && reimagined() && reim[3].y > 0.0) {
        vec4 lp = lightVP * vec4(world, 1);
        return shadowSoft(lp.xyz / lp.w);
    }
    return baked() ? mix(sunVisible(), 1.0, 0.5 * faceW) : sunVisible();
}

// Level ground and broken rock each have their own. `beside`: buildings stand there.
vec3 lightOn(Surface s, vec3 n, float seen, float beside) {
    float vis = mix(light.w, 1.0, seen), built = realistic() ? 1.0 - 0.62 * smoothstep(0.04, 0.72, beside) : 1.0;
    float sky = min(built, ssaoAt(occlusion, gl_FragCoord.xy)) * s.open, sunShare = mix(1.0, built, 0.2);
    float onLevel = max(dot(n, detailSun.xyz), 0.0), onRock = max(dot(n, sunDir.xyz), 0.0);
    vec3 lit = mix(sunAmb(light.x * sky, light.y * onLevel * vis * sunShare) * detailSun.w,
                   sunAmb(reliefLight.x * sky, reliefLight.y * onRock * vis * sunShare) * reliefLight.z, s.broken);
    if (!reimagined()) return lit;
    float z = reim[2].z; // what the sun does not reach is blue from the sky
    return lit * mix(vec3(1.0 - 0.13 * z, 1.0 - 0.07 * z, 1.0 + 0.06 * z), vec3(1), sat(onRock * vis * 2.2));
}

// --- Sand in the wind --------------------------------------------------------------------------------------

// Streamers above the ground, seen where the eye looks through them: how much they cover.
float ribbons(vec2 p, float height, float apart, float wide, float speed, float salt) {
    vec2 wind = L.drift.xy, q = p + (fog.xz - p) * height / max(fog.y - world.y, 1.0);
    float a = dot(q, wind), b = dot(q, vec2(-wind.y, wind.x));
    b += apart * 1.4 * (hzNoise(vec2((a - 0.6 * speed * L.drift.z) / 90.0, b / 70.0 + salt)) - 0.5);
    float row = floor(b / apart), away = abs(b - (row + 0.5 + 0.5 * (hzHash(vec2(row, salt)) - 0.5)) * apart);
    float along = hzNoise(vec2((a - speed * L.drift.z) / (7.0 * apart), row * 3.7 + salt));
    return (1.0 - smoothstep(0.15 * wide, 0.5 * wide, away)) * smoothstep(0.42, 0.75, along);
}

vec3 sandDrift(vec3 rgb, Place at, float open, float seen) {
    float near = 1.0 - smoothstep(3.0, 4.5, at.px);
    if (L.drift.w <= 0.0 || near <= 0.0 || open <= 0.01) return rgb;
    vec2 p = at.p, wind = L.drift.xy;
    float a = dot(p, wind), b = dot(p, vec2(-wind.y, wind.x)), t = L.drift.z, activity = L.driftColor.a;
    float patches = 0.12 + 0.8 * hzNoise(vec2((a - 38.0 * t) / 560.0, (b + 3.0 * t) / 330.0)) + 0.2 * hzNoise(vec2((a - 38.0 * t) / 170.0, b / 110.0 + 5.0));
    float gust = smoothstep(0.84 - 0.14 * activity, 0.97 - 0.08 * activity, patches) * near * open * L.drift.w;
    if (gust <= 0.003) return rgb;
    vec3 grains = L.driftColor.rgb * sunAmb(light.x, light.y * max(sunDir.y, 0.0) * mix(light.w, 1.0, seen)) * light.z;
    if (L.drift2.y > 0.0) { // the ground's own grain begins to flow
        vec2 q = p + (fog.xz - p) * 2.0 / max(fog.y - world.y, 1.0) - wind * 62.0 * t;
        float along = dot(q, wind), across = dot(q, vec2(-wind.y, wind.x));
        float grain = 0.6 * hzNoise(vec2(along / 5.0, across / 1.3)) + 0.4 * hzNoise(vec2(along / 17.0, across / 3.4 + 9.0));
        float veil = smoothstep(0.35, 0.8, hzNoise(vec2(along / 46.0, across / 15.0 + 3.0))) * smoothstep(0.3, 0.75, grain);
        rgb = mix(rgb, grains * (0.86 + 0.28 * grain), min(0.62 * veil * gust * L.drift2.y, 0.9));
    }
    if (L.drift2.x > 0.0) {
        float fed = 0.75 + 0.5 * abs(dot(at.up.xz, wind)); // slopes to the wind and behind it give more
        float cover = 0.5 * ribbons(p, 1.5, 12.0, 2.8, 74.0, 3.0) + 0.4 * ribbons(p, 4.0, 26.0, 8.0, 52.0, 17.0);
        rgb = mix(rgb, grains, min(cover * fed * gust * L.drift2.x, 0.65));
    }
    return rgb;
}

// --- All together ------------------------------------------------------------------------------------------

void main() {
    vec2 p = world.xz, on = p / mapSize();
    vec3 dx = dFdx(world), dy = dFdy(world);
    float dark = darkAt(p, mapSize());
    if (dark > 0.998) {
        result = vec4(0, 0, 0, 1);
        return;
    }
    vec4 a = textureLod(splatA, on, 0.0), b = textureLod(splatB, on, 0.0), near = textureLod(spiceMap, on, 0.0), far = vec4(0);
    if (isLand()) { // what stands on the map has no mirror image
        far = farAt(p);
        b = vec4(0);
        near.rgb *= 1.0 - far.b;
        a.w = mix(a.w, 1.0, far.b);
    }
    Place at = placeAt(dx, dy, a, near.a, far);
    Materials m = materialsAt(at, a, b, near.b);
    Surface s = mixedGround(at, m);
    layConcrete(s, at, m, b.a);
    s.albedo = spiceMounds(s.albedo, p, m.field, m.spice);
    if (reimagined()) reimagine(s, at, m);

    vec3 n = normalize(at.up + s.bump * (baked() ? 1.0 : 0.9));
    float seen = sunOn(m.faceW);
    vec3 rgb = satur(s.albedo) * lightOn(s, n, seen, b.z) + s.albedo * pointLights(world, n, 0.3);
    rgb += vec3(1, 0.42, 0.1) * s.glow;
    if (s.gloss > 0.0) {
        vec3 h = normalize(sunDir.xyz + normalize(fog.xyz - world));
        rgb += L.sunColor.rgb * pow(max(dot(n, h), 0.0), 18.0) * s.gloss * s.gloss * photo[0].w * seen;
    }
    rgb = sandDrift(moonSilver(rgb), at, (1.0 - at.rock) * (1.0 - m.concrete) * (1.0 - m.spice) * (1.0 - m.wall), seen);
    result = throughAir(rgb * dustHaze(world), p, mapSize(), dark, isLand());
}
