layout(std140, set = 3, binding = 0) uniform SsaoU {
    vec4 proj; // tangents of half the field of view, near, far plane
    vec4 tex;  // 1 / texture size; the part of it in use, pixels
    vec4 k;    // radius, strength, angle bias, reach; world pixels
    vec4 k2;   // of creases: radius, strength, reach
};

float distanceOf(float depth) {
    return proj.z * proj.w / (proj.w - depth * (proj.w - proj.z));
}
