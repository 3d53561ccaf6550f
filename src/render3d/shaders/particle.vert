#version 450
// Six corners for each particle: a card before the camera, a streak, or a piece of the ground.
layout(location = 0) in vec4 posSize;
layout(location = 1) in vec4 velRot;  // velocity, angle
layout(location = 2) in vec4 albedo;  // and transparency
layout(location = 3) in vec4 emit;    // and kind
layout(location = 4) in vec4 extra;   // ground; streak or cell of a grid; softness; heat
layout(location = 5) in vec4 light;   // and share of its life
layout(location = 6) in vec4 aux;     // seed, noise scale, erosion, soot or rays
layout(location = 7) in vec4 corners; // of what lies on the ground: quarter pixels, and how much shows
layout(std140, set = 1, binding = 0) uniform VU {
    mat4 viewProj;
    vec4 right, up, eye;
};
layout(location = 0) out vec2 quad; // -1 to 1
layout(location = 1) out vec3 world;
layout(location = 2) out vec4 colour;
layout(location = 3) flat out vec3 axisX;
layout(location = 4) flat out vec3 axisY;
layout(location = 5) flat out vec3 rim;
layout(location = 6) flat out vec4 glow;
layout(location = 7) flat out vec4 more;
layout(location = 8) flat out vec4 lamps;
layout(location = 9) flat out vec4 look;

const vec2 kCorners[6] = vec2[](vec2(-1, -1), vec2(1, -1), vec2(1, 1), vec2(-1, -1), vec2(1, 1), vec2(-1, 1));

void main() {
    vec2 c = kCorners[gl_VertexIndex % 6];
    float size = posSize.w, turn = velRot.w, mode = emit.w, fade = 1.0;
    vec3 at = posSize.xyz;
    quad = c;
    if (mode > 0.5 && mode < 1.5) { // the head of a streak is the particle
        vec2 v = vec2(dot(velRot.xyz, right.xyz), dot(velRot.xyz, up.xyz));
        v = length(v) < 0.0001 ? vec2(1, 0) : normalize(v);
        axisX = right.xyz * v.x + up.xyz * v.y;
        axisY = up.xyz * v.x - right.xyz * v.y;
        at += axisX * (c.x - 1.0) * 0.5 * max(extra.y, size) + axisY * c.y * 0.5 * size;
    } else if (mode > 3.5) {
        axisX = vec3(cos(turn), 0, sin(turn));
        axisY = vec3(-sin(turn), 0, cos(turn));
        float packed = c.x < 0.0 ? (c.y < 0.0 ? corners.x : corners.w) : (c.y < 0.0 ? corners.y : corners.z);
        fade = clamp((packed - floor(packed)) / 0.99, 0.0, 1.0);
        float cells = floor(extra.y / 256.0 + 0.001), cell = extra.y - cells * 256.0, row = floor(cell / 16.0 + 0.001);
        quad = -1.0 + (vec2(cell - row * 16.0, row) + c * 0.5 + 0.5) * 2.0 / max(cells, 1.0);
        at += (axisX * quad.x + axisY * quad.y) * 0.5 * size;
        at.y = posSize.y + floor(packed) * 0.25;
        at += normalize(eye.xyz - at) * 1.5;
    } else {
        axisX = right.xyz * cos(turn) + up.xyz * sin(turn);
        axisY = up.xyz * cos(turn) - right.xyz * sin(turn);
        at += (axisX * c.x + axisY * c.y) * 0.5 * size;
    }
    gl_Position = viewProj * vec4(at, 1);
    world = at;
    colour = vec4(albedo.rgb, albedo.a * fade);
    rim = velRot.xyz;
    glow = emit;
    more = extra;
    lamps = light;
    look = aux;
}
