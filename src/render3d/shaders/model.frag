#version 450
#extension GL_GOOGLE_include_directive : require
#define PBR 0
#include "model_surface.glsl"
