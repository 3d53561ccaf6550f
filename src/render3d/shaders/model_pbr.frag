#version 450
#extension GL_GOOGLE_include_directive : require
// For models with maps of their material and their relief.
#define PBR 1
#include "model_surface.glsl"
