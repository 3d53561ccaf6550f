#version 450
#extension GL_GOOGLE_include_directive : require
// The designed ground as the map's cells have it.
#define GRID_BINDING 7
#include "designed.glsl"

const int kShown = 6; // materials that are mixed by height; concrete lies over them

// Slabs, one for each cell; `bump`: how the normal leans.
void concreteSlab(vec2 p, float px, inout vec3 colour, out vec3 bump) {
    vec4 style = lum[7], dust = tint[7]; // panel detail, weathering, markings, drifted sand
    vec2 g = p / 32.0, cell = floor(g), f = g - cell, side = min(f, 1.0 - f);
    float edge = min(side.x, side.y), aa = px / 32.0, own = hzHash(cell + 0.5), pick = hzHash(cell + 17.3);
    float seam = 1.0 - smoothstep(0.012 - aa, 0.012 + aa, edge), fine = 1.0 - smoothstep(0.5, 2.5, px);
    float bevel = (1.0 - smoothstep(0.016, 0.075, edge)) * (1.0 - seam) * fine;
    vec2 out2 = side.x < side.y ? vec2(f.x < 0.5 ? -1 : 1, 0) : vec2(0, f.y < 0.5 ? -1 : 1);
    bump = vec3(out2.x, 0, out2.y) * 0.85 * bevel;
    vec3 factor = vec3(0.9 + 0.2 * own) * vec3(1.0 + 0.03 * (pick - 0.5), 1, 1.0 - 0.03 * (pick - 0.5));
    float groove = seam;
    if (fine > 0.0) {
        if (pick < 0.26 * style.x) { // an expansion joint
            groove = max(groove, fine * (1.0 - smoothstep(0.008, 0.02, abs((own < 0.5 ? f.x : f.y) - 0.5))));
        } else if (pick < 0.5 * style.x) { // bolt plates
            float plate = 1.0 - smoothstep(0.03, 0.045, length(side - 0.15));
            factor *= 1.0 - 0.18 * plate * fine;
        } else if (pick < 0.68 * style.x) { // drainage slots
            vec2 slot = abs(vec2(fract(f.x * 8.0) - 0.5, f.y - 0.5));
            groove = max(groove, 0.7 * fine * step(abs(f.x - 0.5), 0.25) * (1.0 - smoothstep(0.12, 0.2, slot.x)) * (1.0 - smoothstep(0.08, 0.1, slot.y)));
        }
    }
    if (hzHash(cell + 91.1) < style.z) { // worn paint
        float worn = smoothstep(0.35, 0.6, hzNoise(p / 3.0) * 0.6 + hzNoise(p / 9.0) * 0.4);
        float stripe = 1.0 - smoothstep(0.045, 0.055 + aa, abs(side.x - 0.14));
        if (pick > 0.6) stripe *= smoothstep(0.5 - 8.0 * aa, 0.5 + 8.0 * aa, abs(fract(4.0 * (f.x + f.y)) * 2.0 - 1.0)); // to warn
        colour = mix(colour, own < 0.5 ? vec3(0.74, 0.58, 0.2) : vec3(0.8, 0.8, 0.78), 0.7 * stripe * worn);
    }
    float grime = hzNoise(p / 19.0) * 0.6 + hzNoise(p / 6.0 + 3.0) * 0.4;
    factor *= 1.0 - 0.22 * style.y * smoothstep(0.45, 0.85, grime);
    factor *= 1.0 - 0.25 * style.y * smoothstep(0.8, 0.95, hzNoise(p / 13.0 + 40.0)); // oil
    float drifted = style.w * smoothstep(0.45, 0.8, hzNoise(p / 23.0 + 11.0)) * (1.0 - smoothstep(0.0, 0.2, edge));
    factor *= 1.0 - 0.55 * groove;
    drifted = max(drifted, chipped(cell, 32.0 * f, vec2(32), px) * fine);
    colour = mix(colour * factor, dust.rgb, 0.75 * max(drifted, 0.5 * groove * style.w * grime));
}

void main() {
    vec2 p = world.xz, mapSize = fog2.yz, at = p / mapSize;
    vec3 dx = dFdx(world), dy = dFdy(world);
    float px = 0.5 * (length(dx.xz) + length(dy.xz));
    vec4 a = texture(splatA, at), b = texture(splatB, at);
    float ramp = max(fwidth(b.y), 0.001);
    float dark = darkAt(p, mapSize);
    if (dark > 0.998) {
        result = vec4(0, 0, 0, 1);
        return;
    }
    vec3 n = normalize(normal);
    bool land = any(lessThan(p, vec2(0))) || any(greaterThan(p, mapSize)); // the map goes on mirrored
    float concrete = smoothstep(0.5 - ramp, 0.5 + ramp, b.y);
    if (land) { // but not what was built on it
        a.z = max(a.z, concrete);
        concrete = 0.0;
    }

    float weight[kShown] = float[](a.x, a.y, a.z, a.w, b.x, 0.0);
    vec2 field = vec2(0);
    if (textureLod(spiceMap, at, 0.0).b > 0.0) {
        field = spiceField(p, mapSize);
        float spice = spiceCover(p, field) * sat((a.x + a.y) * 1.6);
        weight[kSand] *= 1.0 - spice;
        weight[kRidges] *= 1.0 - spice;
        weight[kSpice] = spice;
    }
    vec3 albedo = vec3(0), bump = vec3(0);
    Texel texel[kShown];
    float highest = -1.0, sum = 0.0;
    for (int i = 0; i < kShown; ++i) {
        if (weight[i] <= 0.004 || concrete > 0.999) continue;
        texel[i] = material(i, tint[i].a, lum[i].a, n, dx, dy, i >= kRock && i <= kRough);
        highest = max(highest, texel[i].colour.a + weight[i]);
    }
    for (int i = 0; i < kShown; ++i) {
        if (weight[i] <= 0.004 || concrete > 0.999) continue;
        float share = max(texel[i].colour.a + weight[i] - highest + params.y, 0.0);
        albedo += share * locked(i, texel[i].colour.rgb);
        bump += share * texel[i].bump;
        sum += share;
    }
    albedo /= max(sum, 0.0001);
    bump /= max(sum, 0.0001);
    albedo = spiceMounds(albedo, p, field, weight[kSpice]) * macroVariation(p);
    if (concrete > 0.0 || sum <= 0.0) {
        Texel slab = material(kConcrete, tint[kConcrete].a, lum[kConcrete].a, n, dx, dy, false);
        vec3 colour = locked(kConcrete, slab.colour.rgb), lean;
        concreteSlab(p, px, colour, lean);
        float over = sum > 0.0 ? concrete : 1.0;
        albedo = mix(albedo, colour, over);
        bump = mix(bump, slab.bump + lean, over);
    }

    n = normalize(n + bump);
    float vis = mix(light.w, 1.0, sunVisible());
    vec3 rgb = satur(albedo) * sunAmb(light.x, light.y * max(dot(n, sunDir.xyz), 0.0) * vis) * light.z +
               albedo * pointLights(world, n, 0.3);
    rgb = moonSilver(rgb) * dustHaze(world);
    result = throughAir(rgb, p, mapSize, dark, land);
}
