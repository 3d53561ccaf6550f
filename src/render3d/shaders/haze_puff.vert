#version 450
#extension GL_GOOGLE_include_directive : require
// The puffs of the storm's smoke. None is remembered: each follows from its place in a grid over the world and
// from the storm's clock.
#include "../../render/shaders/haze_base.glsl"
layout(set = 0, binding = 0) uniform sampler2D mask;
layout(set = 0, binding = 1) uniform sampler2D heights;
layout(std140, set = 1, binding = 0) uniform PuffVU {
    vec4 eye;    // w: height of the ground that the storm lies on
    vec4 fwd;    // w: tangent of half the width of view
    vec4 right;  // w: the same of its height
    vec4 up;     // w: near plane
    vec4 view;   // far plane, distance of the camera, clock, height of the tallest
    vec4 grid;   // first slot, slots in a row, their distance
    vec4 wind;   // direction, size of the map
    vec4 region; // of the heights: corner, size
    vec4 flags;  // there is land around the map, it ends in nothing, puffs of a slot, strength
    vec4 size;   // least and greatest radius, shortest and longest life
    vec4 disc[24];
} V;
layout(location = 0) out vec2 corner;
layout(location = 1) flat out vec4 ball;  // centre, radius
layout(location = 2) flat out vec4 look;  // strength, turn, place in the noise, age
layout(location = 3) flat out vec4 place; // brightness of the storm here, how high, warmth, thinning

vec3 random(ivec3 at) {
    uvec3 v = uvec3(at) * 1664525u + 1013904223u;
    v.x += v.y * v.z;
    v.y += v.z * v.x;
    v.z += v.x * v.y;
    v ^= v >> 16u;
    v.x += v.y * v.z;
    v.y += v.z * v.x;
    v.z += v.x * v.y;
    return vec3(v >> 8u) / 16777216.0;
}

float darkAt(vec2 p) {
    vec2 mapSize = V.wind.zw, e = min(p, mapSize - p);
    float d = textureLod(mask, clamp(p / mapSize, 0, 1), 0).a;
    if (V.flags.x > 0.5) d = 1 - (1 - d) * (1 - hazeBeyond(length(max(-e, 0))));
    if (V.flags.y > 0.5) d = max(d, 1 - smoothstep(0, 16, min(e.x, e.y)));
    return d;
}

vec2 driftAt(vec2 p, float t) {
    vec3 motion = hzMotion(p, t);
    return V.wind.xy * motion.x + motion.yz;
}

float clearAt(vec2 p) {
    float k = 0;
    for (int i = 0; i < 24 && V.disc[i].w > 0; ++i) k = max(k, 1 - smoothstep(V.disc[i].z, V.disc[i].w, length(p - V.disc[i].xy)));
    return k;
}

void main() {
    gl_Position = vec4(2, 2, 2, 1); // not drawn
    corner = vec2(0);
    ball = look = place = vec4(0);

    int lives = int(V.flags.z), perRow = int(V.grid.z), index = gl_InstanceIndex / lives, number = gl_InstanceIndex % lives;
    ivec2 slot = ivec2(V.grid.xy) + ivec2(index % perRow, index / perRow);
    vec3 own = random(ivec3(slot, number));
    float life = mix(V.size.z, V.size.w, own.x), phase = V.view.z / life + own.y + float(number) / float(lives);
    float age = fract(phase);
    int birth = int(floor(phase));
    vec3 r = random(ivec3(slot, 16 * birth + number + 7)), q = random(ivec3(slot.yx, 16 * birth + number + 11));

    vec2 born = (vec2(slot) + 0.5 + (r.xy - 0.5) * 0.9) * V.grid.w;
    vec2 wd = driftAt(born, V.view.z), p = born + 6 * (wd - driftAt(born, V.view.z - age * life));
    float d = darkAt(p);
    if (d < 0.85) return;
    float near = 0, far = 0;
    for (int i = 0; i < 4; ++i) {
        vec2 way = vec2(i < 2 ? 1 : -1, (i & 1) == 0 ? 1 : -1);
        near += darkAt(p + 80 * ((i & 1) == 0 ? vec2(way.x, 0) : vec2(0, way.x))) / 4;
        far += darkAt(p + 113 * way) / 4;
    }
    float deep = smoothstep(0.6, 1, min(d, near));
    float tall = mix(0.25, 1, deep) * mix(0.4, 1, smoothstep(0.75, 1, far));
    // Around the map the smoke sinks, and ends before its grid does.
    vec2 beyond = max(-p, p - V.wind.zw);
    float ending = 1 - smoothstep(100, 240, length(max(beyond, 0)));
    tall *= 1 - smoothstep(-200, 200, max(beyond.x, beyond.y));
    float tower = smoothstep(0.3, 0.75, hazeNoise(born / 270));

    float alpha = smoothstep(0, 0.22, age) * (1 - smoothstep(0.6, 1, age)) * smoothstep(0.85, 0.99, d) *
                  mix(0.55, 1.15, deep) * mix(0.7, 1.05, tower) * mix(0.75, 1.05, r.z) * ending * V.flags.w;
    alpha *= 1 - 0.9 * clearAt(p);
    float radius = mix(V.size.x, V.size.y, q.x) * mix(0.6, 1, deep) * mix(0.75, 1.15, tower * deep) *
                   (0.78 + mix(0.45, 0.3, deep) * age);
    float ground = textureLod(heights, (p - V.region.xy) / V.region.zw, 0).r * 512 - 64 - V.eye.w;
    float high = tall * q.y * mix(0.12, 1, tower);
    vec3 centre = vec3(p.x, mix(ground, 0, smoothstep(0.8, 0.98, d)) + 0.3 * radius + V.view.w * high + 14 * age * tall, p.y);

    vec3 away = centre - V.eye.xyz;
    float z = dot(away, V.fwd.xyz);
    alpha *= smoothstep(0.4, 1.6, (z - V.up.w) / radius); // right before the eye
    if (alpha < 0.004) return;
    vec3 toEye = -normalize(away), x = normalize(V.right.xyz - toEye * dot(V.right.xyz, toEye)), y = cross(toEye, x);
    corner = vec2(gl_VertexIndex == 1 || gl_VertexIndex > 3 ? 1 : -1, gl_VertexIndex == 2 || gl_VertexIndex == 3 || gl_VertexIndex == 5 ? 1 : -1);
    vec3 at = away + (x * corner.x + y * corner.y) * radius;
    z = dot(at, V.fwd.xyz);
    gl_Position = vec4(dot(at, V.right.xyz) / V.fwd.w, dot(at, V.up.xyz) / V.right.w, 0.5 * z, z);
    ball = vec4(centre, radius);
    look = vec4(min(alpha, 1), kTau * q.z + (own.z - 0.5) * mix(0.22, 0.05, deep) * age * life, r.x + r.y * 7, age);
    // The big masses of dust that the floor of the storm shows, too.
    float mass = 0.64 * hazeNoise((p - 2.5 * wd) / 1250) + 0.36 * hazeNoise((p - 2.5 * wd) / 480 + 17.1);
    vec2 tinted = turned(p - 4 * wd, 0.8, 0.6);
    float warmth = 0.65 * hazeNoise(tinted / 640 + 3.3) + 0.35 * hazeNoise(tinted / 210 + 9.7);
    place = vec4((0.5 - mass) * 0.9 + (r.z - 0.5) * 0.1, high, warmth, 0.35 * (1 - deep) * smoothstep(0.35, 1, age));
}
