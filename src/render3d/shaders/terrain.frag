#version 450
#extension GL_GOOGLE_include_directive : require
// The map's own tiles on the ground.
#define GRID_BINDING 5
#include "ground.glsl"
layout(set = 2, binding = 4) uniform sampler2D occlusion;

void main() {
    vec2 g = world.xz / 32.0;
    vec3 rgb = litGround(mapTile(g, dFdx(g), dFdy(g)), ssaoAt(occlusion, gl_FragCoord.xy));

    vec2 mapSize = fog2.yz, edge = min(world.xz, mapSize - world.xz);
    float dark = fog2.w > 0.5 ? shroudLit(texture(shroud, world.xz / mapSize).a) : 0.0;
    if (sunDir.w < 0.5) dark = max(dark, 1.0 - smoothstep(0.0, 8.0, min(edge.x, edge.y)));
    result = vec4(mix(rgb, fogColor.rgb, groundFog()) * (1.0 - dark), 1);
}
