// Brings the scene's light to the screen: bloom, exposure, a shoulder for highlights, the colour grade and the
// player's picture settings.
#version 450

layout(location = 0) in vec4 tint;
layout(location = 1) in vec2 place;
layout(location = 0) out vec4 result;

layout(set = 2, binding = 0) uniform sampler2D scene;
layout(set = 2, binding = 1) uniform sampler2D halo;
layout(set = 3, binding = 0) uniform Settings {
    vec4 curve;   // exposure, peak, knee, strength of the halo
    vec4 spaces;  // scale of the halo's coordinates, input is linear, output is linear
    vec4 extra;   // desaturation of highlights, picture settings are on
    vec4 picture; // brightness, contrast, gamma, saturation
    vec4 grade;   // desaturation, toe, cool, lift
};

vec3 decode(vec3 c) {
    c = max(c, 0);
    return mix(pow((c + 0.055) / 1.055, vec3(2.4)), c / 12.92, lessThanEqual(c, vec3(0.04045)));
}

vec3 encode(vec3 c) {
    c = max(c, 0);
    return mix(1.055 * pow(c, vec3(1 / 2.4)) - 0.055, 12.92 * c, lessThanEqual(c, vec3(0.0031308)));
}

float luminance(vec3 c) {
    return dot(c, vec3(0.2126, 0.7152, 0.0722));
}

// The brightest channel bends towards the peak and keeps the hue; very hot light drifts to white.
vec3 shoulder(vec3 c) {
    float peak = curve.y, knee = curve.z, room = peak - knee, m = max(c.r, max(c.g, c.b));
    if (m <= knee) return c;
    if (room <= 1e-4) return min(c, peak);
    vec3 kept = c * (knee + room * (1 - exp(-(m - knee) / room))) / m;
    vec3 single = min(c, knee) + room * (1 - exp(-max(c - knee, 0) / room));
    return mix(kept, single, clamp((m - peak) / (3 * peak), 0, 1) * extra.x);
}

vec3 graded(vec3 c) {
    float y = luminance(c);
    c = max(y + (c - y) * (1 - grade.x), 0);
    float toned = y * (y + 0.35 * grade.y) / (y + grade.y) * (1 + grade.w * smoothstep(0.2, 0.85, y));
    c *= toned / max(y, 1e-5);
    float shadow = (1 - smoothstep(0, 0.2, y)) * grade.z;
    return c * vec3(1 - 0.07 * shadow, 1 - 0.015 * shadow, 1 + 0.07 * shadow);
}

// Black, white and what is brighter than white stay where they are.
vec3 adjusted(vec3 c) {
    float y = luminance(c);
    c = max(y + (c - y) * (1 + picture.w), 0);
    vec3 over = max(c - 1, 0), e = pow(encode(min(c, 1)), vec3(1 / picture.z));
    float p = picture.y >= 0 ? 1 + 2 * picture.y : 1 / (1 - 2 * picture.y);
    e = mix(1 - 0.5 * pow(2 * (1 - e), vec3(p)), 0.5 * pow(2 * e, vec3(p)), lessThan(e, vec3(0.5)));
    e = picture.x >= 0 ? e + picture.x * (1 - e) : e * (1 + picture.x);
    return decode(e) + over;
}

void main() {
    vec3 s = (texture(scene, place) * tint).rgb;
    vec3 bloom = max(texture(halo, place * spaces.xy).rgb, 0) * curve.w;
    vec3 c = spaces.z > 0.5 ? max(s, 0) + bloom : decode(s + bloom);
    c = shoulder(c * curve.x);
    if (grade.x > 0) c = graded(c);
    if (extra.y > 0.5) c = adjusted(c);
    result = vec4(spaces.w > 0.5 ? c : encode(c), 1);
}
