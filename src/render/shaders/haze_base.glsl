// What every shader of the sandstorm over unexplored ground shares: noise, and how the dust moves. Places are
// world pixels, times seconds.
#ifndef HAZE_BASE
#define HAZE_BASE

const float kTau = 6.2832;

float hazeHash(vec2 p) {
    vec3 q = fract(p.xyx * 0.1031);
    q += dot(q, q.yzx + 33.33);
    return fract((q.x + q.y) * q.z);
}

// Value noise on the unit lattice, then its slope.
vec3 hazeNoiseD(vec2 p) {
    vec2 i = floor(p), f = fract(p);
    vec2 s = f * f * f * (f * (f * 6 - 15) + 10), ds = 30 * f * f * (f * (f - 2) + 1);
    float a = hazeHash(i), b = hazeHash(i + vec2(1, 0)), c = hazeHash(i + vec2(0, 1)),
          d = hazeHash(i + vec2(1, 1)), e = a - b - c + d;
    return vec3(a + (b - a) * s.x + (c - a) * s.y + e * s.x * s.y,
                ds * vec2(b - a + e * s.y, c - a + e * s.x));
}

float hazeNoise(vec2 p) {
    return hazeNoiseD(p).x;
}

vec2 across(vec2 axis) {
    return vec2(-axis.y, axis.x);
}

vec2 turned(vec2 v, float c, float s) {
    return vec2(v.x * c - v.y * s, v.x * s + v.y * c);
}

float saturate(float x) {
    return clamp(x, 0, 1);
}

// The storm's local clock, and how far the wind turned the dust aside. Areas run at different speeds.
vec3 hzMotion(vec2 p, float t) {
    float x1 = 0.029920 * t + kTau * hazeNoise(p / 980 + vec2(11.3, 5.7));
    float x2 = 0.018644 * t + kTau * hazeNoise(p / 1450 + vec2(29.1, 3.3));
    float y1 = 0.062832 * t + kTau * hazeNoise(p / 800 + vec2(7.9, 41.3));
    float y2 = 0.036960 * t + kTau * hazeNoise(p / 1920 + vec2(53.1, 17.7));
    return vec3(0.416667 * t + 0.0416667 * (33.42 * sin(x1) + 53.64 * sin(x2)),
                4.138 * vec2(sin(y1), -cos(y1)) + 3.788 * vec2(sin(y2), -cos(y2)));
}

// How dark it is beyond the map.
float hazeBeyond(float o) {
    return smoothstep(16, 224, o);
}

// The storm covers at least as much as the plain shroud would.
float hazeFloor(float d) {
    float x = saturate((1 - d) * 5);
    return 1 - x * x;
}
#endif
