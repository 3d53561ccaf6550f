#version 450
// Lays what was drawn at half the size over the scene.
layout(set = 2, binding = 0) uniform sampler2D half_;
layout(std140, set = 3, binding = 0) uniform FU {
    vec4 scale; // of a pixel
};
layout(location = 0) out vec4 result;

void main() {
    result = texture(half_, gl_FragCoord.xy * scale.xy);
}
