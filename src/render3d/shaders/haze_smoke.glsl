// Where a ray through the storm's smoke ends: at the scene, but on flat ground where nothing of it is explored,
// so that no hidden thing gives the smoke its shape.
#include "haze3d.glsl"

float smokeEnd(vec2 depthAt, vec3 ray) {
    float z = textureLod(depthMap, depthAt, 0).r, ground = planeDistance(ray);
    if (z >= 0.99999) return ground;
    float t = distanceOf(z);
    return mix(t, ground, smoothstep(0.8, 0.98, hz3Shroud(V.eye.xz + ray.xz * t)));
}
