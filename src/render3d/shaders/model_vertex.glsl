// How the vertices of a model move: its joints, its wheels and tracks, and the parts of a new building.
layout(location = 0) in vec3 pos;
layout(location = 1) in vec3 nrm;
layout(location = 2) in vec2 uv;
layout(location = 3) in vec4 color;
layout(location = 4) in vec4 params; // house colour, lit, textured, one-sided
layout(location = 5) in vec2 pbr;    // gloss, metallic
layout(location = 6) in vec4 joints; // in 255ths
layout(location = 7) in vec4 weights;
// Of a building: a part's foot and one length. Of a vehicle: an axle's place, its radius or angle, a track's pitch.
layout(location = 8) in vec4 apart;
layout(location = 9) in vec4 atime;

layout(std430, set = 0, binding = 0) readonly buffer Palette {
    mat4 palette[];
};
layout(std140, set = 1, binding = 0) uniform VU {
    mat4 viewProj;
    mat4 model;
    vec4 sun;
    vec4 plane; // the ground: normal, distance
    vec4 skin;  // first joint, below 0 for none; 1 + progress of a drop; height; 1 + progress of an assembly
    vec4 drive; // on, distance driven, angle turned
};

const float kPi = 3.14159265;

vec3 skinned(vec3 v, float w) {
    if (skin.x < 0.0 || dot(weights, vec4(1)) < 0.001) return v;
    vec3 sum = vec3(0);
    for (int i = 0; i < 4; ++i)
        if (weights[i] > 0.0)
            sum += weights[i] * (palette[int(skin.x + 0.5) + int(joints[i] * 255.0 + 0.5)] * vec4(v, w)).xyz;
    return sum;
}

// --- A model that drops in unfolds from four bands, the lowest first ---------------------------------------

float unfoldY(float y, out float k) {
    k = 1.0;
    if (skin.y < 0.5 || y <= 0.0) return y;
    float t = skin.y - 1.0, band = max(skin.z, 1.0) * 0.25, below = 0.0;
    for (int i = 0; i < 4; ++i) {
        float e = clamp((t - 0.16 * float(i)) / 0.52, 0.0, 1.0) - 1.0;
        k = mix(0.28, 1.0, 1.0 + 2.3 * e * e * e + 1.3 * e * e);
        if (i == 3 || y < band * float(i + 1)) return below + (y - band * float(i)) * k;
        below += band * k;
    }
    return y;
}

// --- A building that is put together -----------------------------------------------------------------------

float easeBack(float t, float s) {
    float u = t - 1.0;
    return 1.0 + (s + 1.0) * u * u * u + s * u * u;
}

vec2 turned(vec2 v, float a) {
    return vec2(v.x * cos(a) - v.y * sin(a), v.x * sin(a) + v.y * cos(a));
}

// `edge`: 1 and more below a glowing cut; `seam`: how much a weld glows.
void assemble(inout vec3 p, inout vec3 n, out float edge, out float seam) {
    edge = 0.0;
    seam = 0.0;
    if (atime.w <= 0.0) return;
    vec3 foot = apart.xyz;
    float w = apart.w, progress = skin.w - 1.0;
    float s = clamp((progress - atime.x) / max(atime.y, 0.004), 0.0, 1.0);
    if (s >= 1.0) {
        float after = (progress - atime.x - atime.y) / 0.05;
        if (after < 1.0) seam = 0.85 * (1.0 - max(after, 0.0)) * clamp(1.0 - (p.y - foot.y) / 3.0, 0.0, 1.0);
        return;
    }
    if (s <= 0.0) {
        p = foot;
        return;
    }
    int motion = int(atime.z * 255.0 / 32.0 + 0.5);
    float angle = (atime.w * 255.0 - 1.0) / 254.0 * 2.0 * kPi;
    vec3 dir = vec3(cos(angle), 0, sin(angle));
    if (motion == 0) { // grows behind a glowing cut
        float cut = foot.y + w * (1.0 - (1.0 - s) * (1.0 - s));
        p.y = min(p.y, cut);
        edge = 1.0 + cut - p.y;
    } else if (motion == 1) { // is lowered into place
        p = foot + (p - foot) * mix(0.6, 1.0, smoothstep(0.0, 0.35, s));
        p.y += w * pow(1.0 - s, 2.2) + 0.07 * w * sin(kPi * clamp((s - 0.7) / 0.3, 0.0, 1.0));
    } else if (motion == 2) { // slides out
        p -= dir * w * (1.0 - easeBack(s, 1.2));
        p = foot + (p - foot) * mix(0.7, 1.0, min(2.5 * s, 1.0));
    } else if (motion == 3) { // swings up
        float a = (1.0 - easeBack(s, 0.9)) * kPi / 2.0;
        vec3 q = p - foot;
        vec2 at = turned(vec2(dot(q, dir), q.y), -a), facing = turned(vec2(dot(n, dir), n.y), -a);
        p = foot + q + dir * (at.x - dot(q, dir)) + vec3(0, at.y - q.y, 0);
        n += dir * (facing.x - dot(n, dir)) + vec3(0, facing.y - n.y, 0);
    } else { // comes out of what it stands on
        p.y = max(p.y - w * (1.0 - easeBack(s, 0.8)), foot.y);
        edge = 1.0 + p.y - foot.y;
    }
}

// --- Wheels and tracks -------------------------------------------------------------------------------------

void driveGear(inout vec3 p, inout vec3 n) {
    if (drive.x < 0.5 || atime.w > 0.0) return;
    int kind = int(atime.x * 255.0 + 0.5);
    if (kind < 1 || kind > 3) return;
    float across = (floor(atime.y * 255.0 + 0.5) * 256.0 + floor(atime.z * 255.0 + 0.5)) / 256.0 - 128.0;
    float way = drive.y - drive.z * across;
    if (kind == 3) {
        p.yz += fract(way / apart.w) * apart.xy;
        return;
    }
    float a = kind == 1 ? -way / max(apart.z, 0.01) : fract(way / apart.w) * apart.z;
    p.yz = turned(p.yz - apart.xy, a) + apart.xy;
    n.yz = turned(n.yz, a);
}

// Everything together, still in the model's own space.
void moveVertex(out vec3 p, out vec3 n, out float edge, out float seam) {
    p = pos;
    n = nrm;
    edge = 0.0;
    seam = 0.0;
    if (skin.w <= 0.5 && skin.y <= 0.5) driveGear(p, n);
    p = skinned(p, 1.0);
    n = skinned(n, 0.0);
    if (skin.w > 0.5) {
        assemble(p, n, edge, seam);
    } else if (skin.y > 0.5) {
        float k;
        p.y = unfoldY(p.y, k);
        n.y /= k;
    }
}
