#version 450
// Smoke, fire, sparks, flashes, debris and marks on the ground, all from one volume of noise. The result is
// multiplied by its transparency already; what has none only adds light.
layout(location = 0) in vec2 quad;
layout(location = 1) in vec3 world;
layout(location = 2) in vec4 colour;
layout(location = 3) flat in vec3 axisX;
layout(location = 4) flat in vec3 axisY;
layout(location = 5) flat in vec3 rim;
layout(location = 6) flat in vec4 glow;  // and kind
layout(location = 7) flat in vec4 more;  // ground, -, softness, heat
layout(location = 8) flat in vec4 lamps; // and share of its life
layout(location = 9) flat in vec4 look;  // seed, noise scale, erosion, soot or rays
layout(set = 2, binding = 0) uniform sampler3D noise; // density and its slopes
layout(std140, set = 3, binding = 0) uniform FU {
    vec4 sunDir, sunCol, ambCol, fogColor;
    vec4 fog;  // eye, start
    vec4 fog2; // end, cut
};
layout(location = 0) out vec4 result;

const float kSpark = 1.0, kFlash = 2.0, kDebris = 3.0, kScorch = 4.0, kRing = 5.0;

float sat(float x) {
    return clamp(x, 0.0, 1.0);
}

float fall(float from, float to, float x) { // from 1 to 0
    return 1.0 - smoothstep(from, to, x);
}

void spark(float alpha) {
    float along = 0.5 * quad.x + 0.5;
    float k = exp(-6.0 * quad.y * quad.y) * along * along * fall(0.85, 1.0, quad.x);
    result = vec4(glow.rgb * k * alpha, 0);
}

void flash(float r, float alpha) {
    float r2 = r * r, rays = look.w, angle = atan(quad.y, quad.x);
    if (rays < -0.5) { // a glint
        float ray = pow(abs(cos(angle * -rays * 0.5)), 80.0) * exp(-2.6 * r) * sat(1.0 - r), core = exp(-70.0 * r2);
        float k = 1.6 * core + 0.18 * exp(-9.0 * r2) * sat(1.0 - r2) + 1.1 * ray;
        result = vec4((glow.rgb * k + dot(glow.rgb, vec3(1.0 / 3.0)) * 1.2 * core) * alpha, 0);
        return;
    }
    float k = 0.7 * exp(-5.0 * r2) + exp(-24.0 * r2);
    if (rays > 0.5)
        k += 0.9 * pow(abs(cos(angle * rays * 0.5 + 6.0 * look.x)), 10.0) * exp(-3.5 * r) +
             1.4 * exp(-40.0 * quad.y * quad.y) * sat(quad.x) * exp(-1.5 * quad.x);
    result = vec4(glow.rgb * k * sat(1.0 - r2) * alpha, 0);
}

void groundMark(float r, float mode, float haze) {
    float seed = look.x, t = lamps.w;
    vec3 p = vec3(0.55 * quad, 7.0 * seed), sky = ambCol.rgb * sunCol.w;
    float a = texture(noise, p).r, b = texture(noise, 2.7 * p + vec3(0.31, 0.17, 0)).r, n = 0.6 * a + 0.4 * b;
    if (mode > kRing + 0.5) { // the shadow of dust
        float dark = exp(-2.6 * r * r) * sat(0.6 + 1.6 * (n - 0.5)) * fall(0.6, 1.0, r) * colour.a * (1.0 - haze);
        if (dark < 0.002) discard;
        result = vec4(0, 0, 0, dark);
        return;
    }
    if (mode > kScorch + 0.5) {
        float u = (r - 0.7) / 0.17;
        float d = sat(exp(-u * u) * (0.45 + 1.1 * (n - 0.35)) + 0.3 * exp(-3.0 * r * r) * (1.0 - t) * n) *
                  fall(0.86, 1.0, r) * colour.a;
        if (d < 0.003) discard;
        vec3 lit = colour.rgb * (sky + sunCol.rgb * sat(0.7 * sunDir.y + 0.3) + lamps.rgb) * (0.8 + 0.4 * b);
        result = vec4(mix(lit, fogColor.rgb, haze) * d, d);
        return;
    }
    float angle = atan(quad.y, quad.x);
    float streak = texture(noise, vec3(0.45 * cos(angle), 0.45 * sin(angle), 3.0 * seed + 0.08 * r)).r;
    float d = sat((0.78 - r) * 2.2 + 1.3 * (n - 0.5) + 1.2 * r * (streak - 0.5) - 0.15);
    d = d * d * (3.0 - 2.0 * d);
    float rn = r + 0.18 * (n - 0.5);
    float wall = smoothstep(0.3, 0.5, rn) * (1.0 - smoothstep(0.55, 0.9, rn)), bowl = 1.0 - smoothstep(0.28, 0.5, rn);
    vec3 outward = (axisX * quad.x + axisY * quad.y) / max(r, 0.001);
    vec3 normal = normalize(vec3(0, 1, 0) + outward * (0.6 * wall - 0.8 * bowl * smoothstep(0.05, 0.4, r)));
    float shade = sat(0.8 * dot(normal, sunDir.xyz) + 0.35) / max(0.2, sat(0.8 * sunDir.y + 0.35));
    vec3 light = sky + sunCol.rgb * sat(sunDir.y) * shade + lamps.rgb;
    float burnt = d * (0.75 + 0.25 * bowl), thrown = wall * (0.35 + 0.4 * b) * (1.0 - burnt);
    float alpha = (burnt + thrown) * colour.a * fall(0.88, 1.0, r);
    if (alpha < 0.003) discard;
    vec3 lit = (colour.rgb * (0.65 + 0.7 * b) * burnt + rim * (0.8 + 0.35 * a) * thrown) * light /
               max(burnt + thrown, 0.0001);
    float embers = smoothstep(0.6, 0.82, b) * fall(0.05, 0.6, r) * more.w;
    lit = mix(lit, fogColor.rgb, haze) + vec3(1, 0.32, 0.05) * 4.0 * embers * (1.0 - haze);
    result = vec4(lit * alpha, alpha);
}

// From soot over red and yellow to white, and brighter on the way.
vec3 fireRamp(float t) {
    vec3 c = mix(vec3(0), vec3(0.42, 0.035, 0), smoothstep(0.03, 0.25, t));
    c = mix(c, vec3(1, 0.28, 0.035), smoothstep(0.2, 0.5, t));
    c = mix(c, vec3(1, 0.62, 0.17), smoothstep(0.45, 0.76, t));
    c = mix(c, vec3(1, 0.93, 0.78), smoothstep(0.74, 1.0, t));
    return c * (0.5 + 9.0 * t * t);
}

void main() {
    float mode = glow.w, r2 = dot(quad, quad), r = sqrt(r2), t = lamps.w, seed = look.x, heat = more.w;
    float haze = smoothstep(fog.w, fog2.x, distance(world, fog.xyz)) * (1.0 - fog2.y);
    if (mode > kSpark - 0.5 && mode < kDebris - 0.5) {
        if (mode < kFlash - 0.5)
            spark(colour.a * (1.0 - haze));
        else
            flash(r, colour.a * (1.0 - haze));
        return;
    }
    if (r2 >= 1.0) discard;
    if (mode > kScorch - 0.5) {
        groundMark(r, mode, haze);
        return;
    }

    float scale = look.y, ball = sqrt(1.0 - r2);
    vec3 p = vec3(0.42 * scale * quad, 0.3 * ball) + seed * vec3(13.7, 5.3, 9.1) + vec3(0, -0.32 * t, 0.22 * t);
    vec4 a = texture(noise, p), b = texture(noise, 2.6 * p + 0.2 * (a.gba - 0.5));
    float n = 0.62 * a.r + 0.38 * b.r;
    vec3 slope = 1.8 * (a.gba - 0.5) + (b.gba - 0.5), toEye = normalize(fog.xyz - world);
    vec3 sky = ambCol.rgb * sunCol.w;
    if (mode > kDebris - 0.5) {
        if (r > 0.5 + 0.9 * (n - 0.5)) discard;
        vec3 v = normalize(vec3(quad, ball) - 0.8 * slope), normal = axisX * v.x + axisY * v.y + toEye * v.z;
        float sun = sat(0.8 * dot(normal, sunDir.xyz) + 0.2);
        vec3 lit = colour.rgb * (sky * (0.7 + 0.3 * normal.y) + sunCol.rgb * sun + lamps.rgb);
        vec3 hot = glow.rgb * heat * (0.4 + 0.6 * b.r) * (1.0 - haze);
        result = vec4((mix(lit, fogColor.rgb, haze) + hot) * colour.a, colour.a);
        return;
    }

    // A ball with a ragged surface that wears away into wisps
    vec2 qw = quad * (1.12 + 0.8 * (a.r - 0.45)) + (a.gb - 0.5) * (0.5 + 0.5 * t);
    float ballW = sqrt(sat(1.0 - dot(qw, qw))), erode = look.z, soot = look.w;
    float density = sat((1.15 * ballW + (n - 0.5) * (1.5 + 0.5 * t) - erode) * (2.2 - 0.7 * soot)) *
                    fall(0.72, 1.0, r);
    float alpha = density * colour.a, above = world.y - more.x;
    if (more.z > 0.0) alpha *= smoothstep(0.0, more.z, above);
    if (alpha < 0.003) discard;
    vec3 v = normalize(vec3(qw, ballW + 0.12) - 0.7 * slope), normal = axisX * v.x + axisY * v.y + toEye * v.z;

    vec3 sun = vec3(dot(sunDir.xyz, axisX), dot(sunDir.xyz, axisY), dot(sunDir.xyz, toEye));
    vec2 qs = qw + 0.5 * sun.xy; // a step towards the sun: what lies there shades this
    float ballS = sqrt(sat(1.0 - dot(qs, qs))), nS = texture(noise, p + vec3(0.21 * scale * sun.xy, 0)).r;
    float before = sat(1.15 * ballS + 1.5 * (0.62 * nS + 0.38 * b.r - 0.5) - erode);
    float shadow = exp(-before * (1.2 + 0.5 * soot) * colour.a);

    float ndl = dot(normal, sunDir.xyz), thin = 1.0 - density, high = sat(above / 80.0);
    float sunlight = pow(sat(0.6 * ndl + 0.4), 1.5) * mix(1.0, shadow, 0.85 * density) +
                     thin * (0.08 + 0.22 * soot * sat(0.5 * ndl + 0.5) + pow(sat(-sun.z), 3.0) * (0.35 + 0.5 * soot));
    float upper = sat(0.5 * normal.y + 0.5), under = 1.0 - upper;
    float deep = 1.0 - soot * (0.3 * (1.0 - high) + 0.2 * density * density * under);
    float skylight = (0.5 + 0.5 * upper + 0.1 * thin) * deep;
    vec3 bounce = sunCol.rgb * vec3(1, 0.84, 0.62) * sat(sunDir.y) * under * 0.1, fire = lamps.rgb * (0.4 + 0.6 * under);
    vec3 lit = colour.rgb * (1.0 + 0.3 * soot * thin) *
                   (sky * vec3(0.94, 0.97, 1.04) * skylight +
                    sunCol.rgb * vec3(1.08, 1, 0.88) * sunlight * mix(1.0, deep, 0.5) + bounce + fire) +
               lamps.rgb * soot * density * (1.0 - high) * (0.12 + 0.25 * under);
    vec3 emission = vec3(0);
    if (heat > 0.001) {
        float core = 0.85 * ballW + 1.6 * (n - 0.5) + 0.2;
        emission = fireRamp(sat(0.98 * core * heat - 0.55 * (1.0 - heat))) * glow.rgb;
        lit *= 1.0 - 0.5 * sat(2.0 * heat - 0.6);
        alpha = min(1.0, alpha * (1.0 + 0.6 * heat));
    }
    result = vec4((mix(lit, fogColor.rgb, haze) + emission * (1.0 - haze)) * alpha, alpha);
}
