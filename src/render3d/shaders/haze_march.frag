#version 450
#extension GL_GOOGLE_include_directive : require
// The dust along each ray: coverage, share of the storm's own look, light, and how far away it lies.
#define DEPTH_BINDING 0
#include "haze_volume.glsl"
layout(set = 2, binding = 4) uniform sampler2D dustMap;
layout(set = 2, binding = 5) uniform sampler3D noiseT;
layout(location = 0) out vec4 result;

vec4 columnAt(vec2 p) {
    return textureLod(dustMap, (p - D.region.xy) / D.region.zw, 0);
}

float smokeAt(vec3 p) {
    vec2 moved = p.xz - D.noise.w * (wind.xy * 0.416667 * wind.z);
    vec3 q = vec3(moved.x, p.y - D.noise.y * wind.z, moved.y) * D.noise.x;
    float warp = textureLod(noiseT, q * 0.43 + 0.5, 0).r - 0.5;
    q += warp * D.noise.z * vec3(0.11, 0.07, -0.09);
    return 0.62 * textureLod(noiseT, q, 0).r + 0.38 * textureLod(noiseT, q * 2.17 + 0.31, 0).r;
}

// At a height over the column's ground.
float densityAt(vec3 p, vec4 column) {
    float scale = D.misc.y * (1 + D.misc.z) * max(column.b, 0.05), above = max(p.y - (column.a * 320 - 64), 0);
    float profile = exp(-above / scale);
    if (column.r <= 0 || profile < 0.004) return 0;
    float shape = smoothstep(0.30, 0.78, smokeAt(p) + 0.42 * profile);
    return -log(1 - min(column.r, 0.999)) / scale * profile * shape * D.misc.w;
}

void main() {
    vec3 ray = rayAt(gl_FragCoord.xy / V.view.w);
    float z = texelFetch(depthMap, ivec2(gl_FragCoord.xy), 0).r, ground = planeDistance(ray);
    float end = z >= 0.99999 ? ground : distanceOf(z);
    vec2 at = V.eye.xz + ray.xz * end;
    float dark = z >= 0.99999 ? V.tex.z : hz3Shroud(at);
    end = mix(end, ground, smoothstep(0.8, 0.98, dark));
    float thin = mix(0.6, 1, smoothstep(0.3, 0.9, dark)) * (1 - 0.9 * hzClear(at));

    // Only between the lowest and the highest dust.
    float down = min(ray.y, -0.0001);
    float first = max((D.vol.y - V.eye.y) / down, 0), last = min(end, (D.vol.x - V.eye.y) / down);
    result = vec4(0, 1, 1, end / V.view.z);
    if (last <= first) return;

    float jitter = 0.5;
    if (D.light.w > 0) {
        vec2 q = gl_FragCoord.xy + 5.588238 * (D.light.w - 1);
        jitter = fract(52.9829189 * fract(dot(q, vec2(0.06711056, 0.00583715))));
    }
    float clear = 1, total = 0;
    vec3 sum = vec3(0);
    int steps = int(D.vol.w);
    for (int i = 0; i < steps && clear > 0.003; ++i) {
        float s = 1 - (float(i) + jitter) * D.misc.x, s0 = 1 - float(i) * D.misc.x, s1 = s0 - D.misc.x;
        float t = first + (last - first) * (1 - s * s), stretch = (last - first) * (s0 * s0 - s1 * s1) * length(ray);
        vec3 p = V.eye.xyz + ray * t;
        vec4 column = columnAt(p.xz);
        float density = densityAt(p, column) * thin;
        if (density <= 0) continue;
        vec3 probe = p + D.toSun.xyz * D.toSun.w;
        float hidden = densityAt(probe, columnAt(probe.xz)) * D.toSun.w / max(D.light.x, 0.05);
        float lit = mix(D.light.y, D.light.z, exp(-0.9 * hidden)) * mix(0.92, 1.04, saturate((p.y + 20) / 120));
        float part = clear * (1 - exp(-density * stretch));
        clear *= exp(-density * stretch);
        sum += part * vec3(column.g, lit, t);
        total += part;
    }
    if (total > 0.0005) result = vec4(1 - clear, sum.xy / total, sum.z / total / V.view.z);
}
