layout(location = 0) in vec3 worldAt;
layout(location = 1) in vec3 normal;
layout(location = 2) in vec2 texAt;
layout(location = 3) in vec4 tint;
layout(location = 4) in vec4 kind;     // house colour, lit, textured, one-sided
layout(location = 5) in vec4 material; // gloss, metallic, edge, seam

layout(set = 2, binding = 0) uniform sampler2D albedo;
layout(set = 2, binding = 1) uniform sampler2D shroud;
layout(set = 2, binding = 2) uniform sampler2DShadow shadowMap;
#if PBR
layout(set = 2, binding = 3) uniform sampler2D materialMap; // occlusion, roughness, metal, house colour
layout(set = 2, binding = 4) uniform sampler2D normalMap;
layout(set = 2, binding = 5) uniform sampler2D occlusion;
#define GRID_BINDING 6
#else
layout(set = 2, binding = 3) uniform sampler2D occlusion;
#define GRID_BINDING 4
#endif

layout(std140, set = 3, binding = 0) uniform FU {
    vec4 house;    // and a flash
    vec4 sunDir;   // and the alpha
    vec4 light;    // ambient, diffuse, 1 / light of flat ground; shroud: 0 off, 1 on, 2 seen through from above
    vec4 fogColor; // and where the fog starts
    vec4 fog;      // the eye, and where it ends
    vec4 map;      // size, -, strength of what glows
    mat4 lightVP;
    vec4 shadow;   // on, texel, diffuse light left in full shadow, bias
    vec4 walk;     // cells of a building that are walked on: corner, mask, height
    vec4 walkMode; // 1 all but what is above them, 2 only that; height up to which it is built, glow below, drift
    vec4 gplane;   // the ground under it
    vec4 dust;     // 1 / height of the dusty foot, share; charred, glowing or crumbled
    vec4 ps1amb;   // light of the console's models; on
};
layout(location = 0) out vec4 result;
#include "lighting.glsl"

#if PBR
layout(std140, set = 3, binding = 2) uniform PbrU {
    vec4 tuning; // relief, its green's sign, highlight, reflection of the sky
    vec4 tuning2; // occlusion
};

// The relief's normal, along the texture as the screen shows it.
vec3 reliefNormal(vec3 n, vec3 relief) {
    vec3 dp1 = dFdx(worldAt), dp2 = dFdy(worldAt);
    vec2 du1 = dFdx(texAt), du2 = dFdy(texAt);
    vec3 a = cross(dp2, n), b = cross(n, dp1);
    vec3 t = a * du1.x + b * du2.x, u = a * du1.y + b * du2.y;
    float longest = max(dot(t, t), dot(u, u));
    if (longest < 1e-20) return n;
    float s = inversesqrt(longest);
    vec2 xy = relief.xy * tuning.x;
    return normalize(t * s * xy.x - u * s * xy.y * tuning.y + n * max(relief.z, 0.05));
}
#endif

float settledDust(vec2 q, float ny, float h, float share) {
    if (L.grade.y <= 0.0 || share <= 0.0) return 0.0;
    float nz = 0.6 * hzNoise(q) + 0.4 * hzNoise(3.7 * q + 7.0);
    float low = dust.x > 0.0 ? 1.0 - smoothstep(0.0, 1.0, (h + (nz - 0.5) * 2.0) * dust.x) : 0.0;
    float up = smoothstep(0.5, 0.95, ny) * (0.14 + 0.3 * smoothstep(0.35, 0.75, nz));
    return clamp((0.62 * low + up) * share * L.grade.y, 0.0, 1.0);
}

// A burnt hulk; alpha glows, below 0 nothing is left.
vec4 burnt(vec3 rgb, vec2 wreck, vec2 q, float seam) {
    float na = hzNoise(q), nb = hzNoise(3.1 * q + 17.0), nc = hzNoise(0.37 * q + 5.0);
    float gone = 0.65 * nb + 0.35 * na + 1.08 * wreck.y + 0.04;
    if (wreck.y < 0.0 && gone < 0.0) return vec4(0, 0, 0, -1);
    vec3 black = vec3(0.060, 0.044, 0.034) * (0.45 + 1.1 * na) + vec3(0.055, 0.024, 0.009) * smoothstep(0.55, 0.9, nb);
    rgb = mix(rgb, black, clamp(wreck.x * (0.84 + 0.14 * nc), 0.0, 1.0));
    float vein = 1.0 - smoothstep(0.0, 0.05, abs(nb - 0.5));
    float glow = wreck.y < 0.0 ? 1.0 - smoothstep(0.0, 0.09, gone)
                               : wreck.y * (vein * smoothstep(0.5, 0.78, nc) + 0.5 * seam * smoothstep(0.35, 0.7, na));
    return vec4(rgb, glow);
}

bool aboveWalkable() {
    ivec2 cell = ivec2(floor((worldAt.xz - walk.xy) / 32.0));
    return all(greaterThanEqual(cell, ivec2(0))) && all(lessThan(cell, ivec2(4))) && worldAt.y > walk.w &&
           (int(walk.z + 0.5) >> (4 * cell.y + cell.x) & 1) != 0;
}

void main() {
    if (kind.w > 0.5 && !gl_FrontFacing) discard;
    if (walkMode.x > 0.5 && aboveWalkable() != (walkMode.x > 1.5)) discard;

    vec3 rgb = tint.rgb;
    float emission = 0.0;
    bool textured = kind.z > 0.5;
    if (textured) {
        vec4 t = texture(albedo, texAt);
        if (t.a < 0.5) discard;
        rgb *= t.rgb;
        emission = clamp((1.0 - t.a) * 2.0, 0.0, 1.0) * map.w;
    }

    // Under construction: a hologram above the cut, a hot edge below it
    float band = 0.0;
    if (walkMode.z > 0.0) {
        float below = walkMode.y - worldAt.y;
        if (below < 0.0) {
            if (fract((worldAt.y - walkMode.w) / 3.0) > 0.25) discard;
            result = vec4(0.12, 0.6, 1.0, 0.4 * sunDir.w);
            return;
        }
        band = clamp(1.0 - below / walkMode.z, 0.0, 1.0);
    }
    // The cut glows along the walls: a roof that rises with it lies in it whole, and keeps its own look.
    vec3 face = cross(dFdx(worldAt), dFdy(worldAt));
    float steep = 1.0 - 0.85 * abs(face.y) * inversesqrt(max(dot(face, face), 1e-20));
    if (material.z > 0.5) band = max(band, 0.55 * steep * clamp(1.0 - (material.z - 1.0) / 2.5, 0.0, 1.0));
    // Of faces smaller than a pixel the corners' values may come from beyond them.
    band = clamp(max(band, material.w), 0.0, 1.0);
    vec3 glow = rgb / max(max(rgb.r, max(rgb.g, rgb.b)), 0.05);

#if PBR
    vec4 orm = vec4(1, 1.0 - material.x, material.y, 0);
    vec3 relief = vec3(0, 0, 1);
    if (textured) {
        orm = texture(materialMap, texAt);
        relief.xy = texture(normalMap, texAt).xy * 2.0 - 1.0;
        relief.z = sqrt(clamp(1.0 - dot(relief.xy, relief.xy), 0.0, 1.0));
    }
    float houseShare = kind.x > 1.5 ? kind.x : max(kind.x, orm.a), seam = clamp((0.5 - orm.r) * 3.0, 0.0, 1.0);
#else
    float houseShare = kind.x, seam = 0.0;
#endif
    float grade = L.grade.x > 0.0 ? L.grade.x : 1.0;
    rgb *= grade;
    if (houseShare > 1.5) rgb = house.rgb;
    else if (houseShare > 0.0) rgb = mix(rgb, clamp(house.rgb * dot(rgb, kLuma) / grade * 1.8, 0.0, 1.0), houseShare);

    float ember = 0.0;
    if (dust.z > 0.0) {
        vec4 hulk = burnt(rgb, dust.zw, textured ? texAt * 55.0 : worldAt.xz * 0.9 + worldAt.y * 0.7, seam);
        if (hulk.a < 0.0) discard;
        rgb = hulk.rgb;
        ember = hulk.a;
    }

    vec2 open = ssaoModelAt(occlusion, gl_FragCoord.xy); // to the sky, to the sun
    if (kind.y > 0.5) {
        vec3 n = normalize(gl_FrontFacing ? normal : -normal), toSun = sunDir.xyz, toEye = normalize(fog.xyz - worldAt);
        float settled = settledDust(texAt * 61.0, n.y, dot(gplane.xyz, worldAt) - gplane.w, dust.y) *
                        (1.0 - 0.5 * clamp(houseShare, 0.0, 1.0));
        rgb = mix(rgb, L.dustColor.rgb, settled);
        vec4 lp = lightVP * vec4(worldAt, 1);
        float seen = mix(shadow.z, 1.0, shadowPCF(shadowMap, lp.xyz / lp.w, shadow));
        vec3 base = rgb;
        rgb = satur(rgb);
#if PBR
        n = reliefNormal(n, relief);
#endif
        float sunlit = max(dot(n, toSun), 0.0) * seen;
        vec3 fill = normalize(vec3(-toSun.x, 0.25, -toSun.z)), h = normalize(toSun + toEye);
        float amb = light.x * (0.72 + 0.18 * n.y) + 0.4 * light.x * max(dot(n, fill), 0.0);
#if PBR
        float ao = mix(1.0, orm.r, clamp(tuning2.x, 0.0, 1.0));
        float rough = mix(clamp(orm.g, 0.06, 1.0), 0.95, settled), metal = clamp(orm.b, 0.0, 1.0) * (1.0 - settled);
        rough = mix(rough, 0.92, dust.z);
        metal *= 1.0 - 0.9 * dust.z;
        rgb *= sunAmb(amb * ao * open.x, light.y * sunlit * open.y) * light.z * (1.0 - 0.75 * metal);

        float ndv = max(dot(n, toEye), 0.001), ndh = max(dot(n, h), 0.0), vdh = max(dot(toEye, h), 0.0);
        float ndl = max(dot(n, toSun), 0.0), a = rough * rough, k = a / 2.0 + 0.0001;
        float q = ndh * ndh * (a * a - 1.0) + 1.0, spread = a * a / (3.14159 * q * q);
        float visible = 1.0 / (4.0 * (ndl * (1.0 - k) + k) * (ndv * (1.0 - k) + k));
        vec3 f0 = mix(vec3(0.04), base, metal), f = f0 + (1.0 - f0) * pow(1.0 - vdh, 5.0);
        rgb += spread * visible * 3.14159 * f * sunlit * light.y * light.z * tuning.z * L.info.y * L.sunColor.rgb;

        vec3 sky = L.ambColor.rgb * mix(vec3(0.62, 0.55, 0.46), vec3(0.80, 0.86, 0.95),
                                        clamp(0.6 * reflect(-toEye, n).y + 0.5, 0.0, 1.0));
        vec3 edge = f0 + (max(vec3(1.0 - rough), f0) - f0) * pow(1.0 - ndv, 5.0);
        rgb += sky * edge * ao * light.x * light.z * tuning.w * (1.0 - 0.6 * rough);
        rgb += base * (1.0 - 0.75 * metal) * pointLights(worldAt, n, 0.25);
#else
        if (material.x > 0.0) {
            rgb *= sunAmb(amb * open.x, light.y * sunlit * open.y) * light.z * (1.0 - 0.2 * material.y);
            float shine = pow(max(dot(n, h), 0.0), 6.0 + 90.0 * material.x * material.x) * material.x;
            if (sunlit > 0.0)
                rgb += shine * (0.25 + 0.45 * material.y) * mix(vec3(1), base, material.y) * L.info.y * L.sunColor.rgb;
        } else if (ps1amb.w > 0.5) {
            float flatLight = max(dot(n, vec3(-0.57735, 0.57735, 0.57735)), 0.0);
            rgb *= min(ps1amb.rgb * open.x + 0.812 * flatLight * seen * open.y, vec3(2)) * 1.35 *
                   sunAmb(light.x, light.y * max(toSun.y, 0.0)) * light.z;
        } else {
            rgb *= sunAmb(light.x * open.x, light.y * sunlit * open.y) * light.z;
        }
        rgb += base * pointLights(worldAt, n, 0.25);
#endif
    } else if (kind.y > 0.2) {
        rgb = satur(rgb) * L.spriteTint.rgb * open.y + rgb * pointLights(worldAt, vec3(0, 1, 0), 0.8);
    }

    rgb *= dustHaze(worldAt);
#if PBR
    if (house.a > 0.0) // the sun's highlights on metal may be brighter than white
#endif
        rgb = min(rgb + house.a, vec3(1));
    rgb += glow * emission + vec3(2.6, 0.7, 0.12) * ember;
    rgb += vec3(1.0, 0.55, 0.2) * 1.6 * band * band + vec3(1.0, 0.95, 0.85) * pow(band, 12.0);
    rgb = mix(rgb, fogColor.rgb, smoothstep(fogColor.a, fog.w, distance(worldAt, fog.xyz)) * aerialK());
    if (light.w > 0.5) {
        vec2 at = worldAt.xz;
        float drop = fog.y - worldAt.y;
        // A storm covers what is dark, and knows only what each thing is over.
        if (light.w > 1.5 && drop > 1.0 && L.storm.x <= 0.5)
            at += (at - fog.xz) * max(worldAt.y - gplane.w, 0.0) / drop;
        rgb *= 1.0 - shroudAt(shroud, at, map.xy);
    }
    result = vec4(rgb, sunDir.w);
}
