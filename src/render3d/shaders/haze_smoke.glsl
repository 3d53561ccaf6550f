// Where a ray through the storm's smoke ends: at the scene, but on flat ground where nothing of it is explored,
// so that no hidden thing gives the smoke its shape.
#include "haze3d.glsl"

struct SmokeEnd {
    float away; // along the view
    float dark; // 1: nothing of the place is explored
    vec2 at;
};

SmokeEnd smokeEnd(vec2 depthAt, vec3 ray) {
    float z = textureLod(depthMap, depthAt, 0).r, ground = planeDistance(ray);
    if (z >= 0.99999) return SmokeEnd(ground, 1, V.eye.xz + ray.xz * ground);
    float t = distanceOf(z);
    vec2 at = V.eye.xz + ray.xz * t;
    float dark = hz3Shroud(at);
    return SmokeEnd(mix(t, ground, smoothstep(0.8, 0.98, dark)), dark, at);
}
