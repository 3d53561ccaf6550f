#version 450
// The designed ground's rocks, drawn many at a time.
layout(location = 0) in vec3 pos;
layout(location = 1) in vec3 nrm;
layout(location = 2) in vec2 uv;
layout(location = 3) in vec4 i0; // place, yaw
layout(location = 4) in vec4 i1; // scale, texture layer
layout(location = 5) in vec4 i2; // sun, ground, top, brightness
layout(std140, set = 1, binding = 0) uniform VU {
    mat4 viewProj;
};
layout(location = 0) out vec3 world;
layout(location = 1) out vec3 normal;
layout(location = 2) out vec2 texAt;
layout(location = 3) out vec4 look; // layer, sun, share of its height, brightness

void main() {
    float c = cos(i0.w), s = sin(i0.w);
    vec3 q = pos * i1.xyz, m = nrm / i1.xyz;
    world = vec3(c * q.x - s * q.z, q.y, s * q.x + c * q.z) + i0.xyz;
    normal = vec3(c * m.x - s * m.z, m.y, s * m.x + c * m.z);
    gl_Position = viewProj * vec4(world, 1);
    texAt = uv;
    look = vec4(i1.w, i2.x, clamp((world.y - i2.y) / max(i2.z - i2.y, 1.0), 0.0, 1.0), i2.w);
}
