#version 450
// Small pieces on the ground, drawn many at a time.
layout(location = 0) in vec3 pos;
layout(location = 1) in vec3 nrm;
layout(location = 2) in vec2 uv;
layout(location = 3) in vec4 i0; // place, yaw
layout(location = 4) in vec4 i1; // scale, texture layer
layout(location = 5) in vec4 i2; // sun, height, dust, brightness
layout(location = 6) in vec4 i3; // slope of the ground, hue
layout(std140, set = 1, binding = 0) uniform VU {
    mat4 viewProj;
};
layout(location = 0) out vec3 world;
layout(location = 1) out vec3 normal;
layout(location = 2) out vec2 texAt;
layout(location = 3) out vec2 look;   // layer, hue
layout(location = 4) out vec4 shade;  // sun, share of its height, brightness, dust

void main() {
    float c = cos(i0.w), s = sin(i0.w);
    vec3 q = pos * i1.xyz, m = nrm / i1.xyz;
    vec2 r = vec2(c * q.x - s * q.z, s * q.x + c * q.z);
    world = vec3(r.x, q.y + dot(i3.xy, r), r.y) + i0.xyz;
    vec3 n = vec3(c * m.x - s * m.z, m.y, s * m.x + c * m.z);
    normal = vec3(n.x - i3.x * n.y, n.y, n.z - i3.y * n.y);
    gl_Position = viewProj * vec4(world, 1);
    texAt = uv;
    look = vec2(i1.w, i3.z);
    shade = vec4(i2.x, clamp(q.y / max(i2.y, 0.5), 0.0, 1.0), i2.w, i2.z);
}
