#version 450
layout(location = 0) in vec3 pos;
layout(location = 1) in vec3 nrm;
layout(location = 2) in float sun;
layout(std140, set = 1, binding = 0) uniform VU {
    mat4 viewProj;
};
layout(location = 0) out vec3 world;
layout(location = 1) out vec3 normal;
layout(location = 2) out float sunSeen;

void main() {
    gl_Position = viewProj * vec4(pos, 1);
    world = pos;
    normal = nrm;
    sunSeen = sun;
}
