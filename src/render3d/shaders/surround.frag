#version 450
#extension GL_GOOGLE_include_directive : require
// The land around the map: next to it the map's tiles go on mirrored, farther out lie plain ones.
#define GRID_BINDING 6
#include "ground.glsl"
layout(set = 2, binding = 4) uniform sampler2D far;        // rock, its height, weight against the mirrored map
layout(set = 2, binding = 5) uniform sampler2D plainTiles; // a row of sand tiles, a row of rock tiles

const float kMargin = 640.0; // as far as `far` reaches

vec3 plainTile(vec2 g, int row, vec2 dx, vec2 dy) {
    vec2 cell = floor(g);
    int count = textureSize(plainTiles, 0).x, pick = min(int(hzHash(cell + 0.5) * float(count)), count - 1);
    float tile = round(texelFetch(plainTiles, ivec2(pick, row), 0).r);
    return textureGrad(tiles, vec3(g - cell, tile), dx, dy).rgb;
}

void main() {
    vec2 p = world.xz, g = p / 32.0, dx = dFdx(g), dy = dFdy(g), mapSize = fog2.yz;
    float width = clamp(length(dx) * 2.0, 0.03, 0.4); // of the rim, a pixel or more
    vec2 sx = vec2(length(dx), 0);
    float dark = fog2.w > 0.5 ? shroudAt(shroud, p, mapSize) : 0.0;
    if (dark > 0.998) {
        result = vec4(0, 0, 0, 1);
        return;
    }
    vec2 size = vec2(textureSize(far, 0)), steps = (p + kMargin) / (mapSize + 2.0 * kMargin) * (size - 1.0);
    vec4 land = textureLod(far, (steps + 0.5) / size, 0.0);

    // Rock ends in a torn rim with a dark foot, as it does on the map.
    vec3 n = normalize(normal);
    float steep = smoothstep(0.96, 0.7, n.y);
    // Rock begins where its height does: no sand lies on its slopes.
    float ragged = max(land.r, min(land.g * 6.0, 1.0)) + (hzNoise(p / 7.0) + 0.5 * hzNoise(p / 2.7) - 0.75) * 0.4;
    float rock = smoothstep(0.5 - width, 0.5 + width, ragged);
    vec3 colour = vec3(0);
    if (rock < 1.0) colour += (1.0 - rock) * plainTile(g, 0, dx, dy);
    if (rock > 0.0) {
        vec3 stone = plainTile(g, 1, dx, dy);
        if (steep > 0.0) { // seen from the side, the tiles would be drawn out
            vec2 gx = vec2(world.z, world.y) / 32.0, gz = vec2(world.x, world.y) / 32.0, w = n.xz * n.xz;
            vec3 face = (w.x * plainTile(gx, 1, sx, sx.yx) + w.y * plainTile(gz, 1, sx, sx.yx)) / max(w.x + w.y, 0.0001);
            stone = mix(stone, face * 0.75, steep);
        }
        colour += rock * stone;
    }
    colour *= 1.0 - 0.5 * smoothstep(0.3, 0.5, ragged) * (1.0 - smoothstep(0.5, 0.62, ragged));
    colour *= 0.93 + 0.14 * (0.6 * hzNoise(p / 700.0) + 0.4 * hzNoise(p / 230.0 + 5.0));
    if (land.b < 1.0) {
        vec2 cells = mapSize / 32.0, inside = clamp(cells - abs(cells - abs(g)), vec2(0), cells);
        // What stands on the map has no mirror image: there the plain ground begins at once.
        if (!isBuiltOver(inside)) colour = mix(mapTile(inside, dx, dy), colour, smoothstep(0.0, 1.0, land.b));
    }

    // Paler and darker than the map, so that its edge can be seen.
    float away = length(beyond(p, mapSize)), out20 = smoothstep(0.0, 20.0, away);
    vec3 rgb = litGround(colour, 1.0);
    rgb = mix(rgb, vec3(dot(rgb, kLuma)), (L.edge.x > 1.5 ? 0.3 : 0.22) * out20) * (1.0 - (L.edge.x > 1.5 ? 0.12 : 0.15) * out20);
    rgb += vec3(1, 0.88, 0.66) * 0.055 * (1.0 - smoothstep(1.0, 4.0, away)) * dot(L.sunColor.rgb, kLuma);
    result = vec4(mix(rgb, fogColor.rgb, max(groundFog(), edgeHazeK(p, mapSize))) * (1.0 - dark), 1);
}
