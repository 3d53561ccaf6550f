#version 450
layout(std140, set = 3, binding = 0) uniform FU {
    vec4 strength;
};
layout(location = 0) out vec4 result;

void main() {
    result = vec4(0, 0, 0, strength.x);
}
