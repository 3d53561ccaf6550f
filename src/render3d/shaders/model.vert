#version 450
#extension GL_GOOGLE_include_directive : require
#include "model_vertex.glsl"
layout(location = 0) out vec3 worldAt;
layout(location = 1) out vec3 normal;
layout(location = 2) out vec2 texAt;
layout(location = 3) out vec4 tint;
layout(location = 4) out vec4 kind;
layout(location = 5) out vec4 material; // gloss, metallic, edge, seam

void main() {
    vec3 p, n;
    float edge, seam;
    moveVertex(p, n, edge, seam);
    vec4 at = model * vec4(p, 1);
    worldAt = at.xyz;
    normal = mat3(model) * n;
    texAt = uv;
    tint = color;
    kind = params;
    material = vec4(pbr, edge, seam);
    gl_Position = viewProj * at;
}
