// The sandstorm over the 3D scene, as each of its passes sees it. World pixels, y up; the map lies in x and z.
// Before including it, define DEPTH_BINDING: the place of the scene's depth.
layout(set = 2, binding = DEPTH_BINDING) uniform sampler2D depthMap;
layout(set = 2, binding = 3) uniform sampler2D mask;
layout(std140, set = 3, binding = 0) uniform Haze {
    vec4 lo, mid, hi, wind, map, sun, warm, flash, flashCol;
    vec4 bolt[6], puff[4], disc[24];
};
layout(std140, set = 3, binding = 1) uniform Haze3U {
    vec4 eye;   // w: height of the plane that the storm lies on
    vec4 fwd;   // w: tangent of half the width of view
    vec4 right; // w: the same of its height
    vec4 up;    // w: near plane
    vec4 view;  // size in pixels, far plane, texels of the depth per pixel
    vec4 tex;   // 1 / size of the depth, darkness of the void, 1: the map fades into it
    vec4 edge;  // land around the map: as in lighting.glsl
    vec4 xtra;  // scale height of the dust over raised surfaces, 0: all the same; width of the edge
} V;

#include "../../render/shaders/haze_base.glsl"
#include "../../render/shaders/haze_events.glsl"

// Through a pixel; its part along the view is 1.
vec3 rayAt(vec2 pixel) {
    vec2 ndc = vec2(2, -2) * pixel / V.view.xy + vec2(-1, 1);
    return V.fwd.xyz + V.right.xyz * ndc.x * V.fwd.w + V.up.xyz * ndc.y * V.right.w;
}

float distanceOf(float depth) {
    return V.up.w * V.view.z / (V.view.z - depth * (V.view.z - V.up.w));
}

// Where a ray meets the plane of the storm.
float planeDistance(vec3 ray) {
    return ray.y < -0.0001 ? clamp((V.eye.w - V.eye.y) / ray.y, 0, V.view.z) : V.view.z;
}

float edgeDistance(vec2 p) {
    vec2 e = min(p, map.xy - p);
    return min(e.x, e.y);
}

float outside(vec2 p) {
    return length(max(max(-p, p - map.xy), 0));
}

float maskAt(vec2 p) {
    return textureLod(mask, clamp(p / map.xy, 0, 1), 0).a;
}

// The shroud's darkness at a surface, as the lit shaders have it.
float hz3Shroud(vec2 p) {
    float d = outside(p);
    if (V.edge.x < 0.5 || d <= 0) return maskAt(p);
    if (d >= 224) return 1;
    vec2 o = max(max(-p, p - map.xy), 0), e = clamp(p, vec2(0), map.xy);
    float r = 80 * smoothstep(0, 96, d), wx = o.x / (o.x + o.y), sum = 0, total = 0;
    for (int i = -3; i <= 3; ++i) {
        float w = exp(-float(i * i) / 5), along = float(i) * r / 3;
        sum += w * (wx * maskAt(e + vec2(0, along)) + (1 - wx) * maskAt(e + vec2(along, 0)));
        total += w;
    }
    return 1 - (1 - sum / total) * (1 - hazeBeyond(d));
}

// The same for dust that drifts over the ground.
float hz3Upwind(vec2 p) {
    float d = maskAt(p);
    if (V.edge.x >= 0.5) d = 1 - (1 - d) * (1 - hazeBeyond(outside(p)));
    if (V.tex.w > 0.5) d = max(d, 1 - smoothstep(0, 16, edgeDistance(p)));
    return d;
}

struct Surface {
    float dark;   // 1: nothing of it is explored
    float lowest; // how much of its light the shroud has taken
    vec3 at;
};

Surface texelSurface(ivec2 texel, vec2 ground) {
    texel = clamp(texel, ivec2(0), textureSize(depthMap, 0) - 1);
    float z = texelFetch(depthMap, texel, 0).r;
    Surface s;
    if (z >= 0.99999) {
        s.at = vec3(ground.x, V.eye.w, ground.y);
        s.dark = V.tex.z;
    } else {
        s.at = V.eye.xyz + rayAt((vec2(texel) + 0.5) / V.view.w) * distanceOf(z);
        s.dark = hz3Shroud(s.at.xz);
    }
    s.lowest = hazeFloor(s.dark);
    if (V.tex.w > 0.5) {
        float fade = 1 - smoothstep(0, 8, edgeDistance(s.at.xz));
        s.dark = max(s.dark, fade);
        s.lowest = max(s.lowest, fade);
    }
    return s;
}

// What the scene shows at a pixel: a mean of the four nearest texels of its depth.
Surface surfaceAt(vec2 pixel, vec2 ground) {
    vec2 q = pixel * V.view.w - (V.view.w > 0.75 ? 1.0 : 0.5), f = fract(q);
    ivec2 i = ivec2(floor(q));
    Surface a = texelSurface(i, ground), b = texelSurface(i + ivec2(1, 0), ground),
            c = texelSurface(i + ivec2(0, 1), ground), d = texelSurface(i + ivec2(1, 1), ground);
    vec4 w = vec4((1 - f.x) * (1 - f.y), f.x * (1 - f.y), (1 - f.x) * f.y, f.x * f.y);
    return Surface(dot(w, vec4(a.dark, b.dark, c.dark, d.dark)),
                   dot(w, vec4(a.lowest, b.lowest, c.lowest, d.lowest)),
                   w.x * a.at + w.y * b.at + w.z * c.at + w.w * d.at);
}
