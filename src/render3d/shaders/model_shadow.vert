#version 450
#extension GL_GOOGLE_include_directive : require
// A model pressed flat onto its ground along the sun's rays.
#include "model_vertex.glsl"

void main() {
    vec3 p, n;
    float edge, seam;
    moveVertex(p, n, edge, seam);
    vec3 at = (model * vec4(p, 1)).xyz;
    at -= sun.xyz * max(dot(plane.xyz, at) - plane.w, 0.0) / max(dot(plane.xyz, sun.xyz), 0.2);
    at += plane.xyz * (plane.w - dot(plane.xyz, at) + 0.35);
    gl_Position = viewProj * vec4(at, 1);
}
