#version 450
layout(location = 0) in vec3 pos;
layout(location = 1) in vec3 anchor; // a card is as far away as this point
layout(location = 2) in vec2 uv;
layout(location = 3) in vec4 color;
layout(location = 4) in vec4 params; // 1: a card, 2: a flyer's; flash; the map point whose shroud covers it
layout(location = 5) in vec3 spos;   // the point whose shadow falls on it
layout(std140, set = 1, binding = 0) uniform VU {
    mat4 viewProj;
    vec4 eye; // and where the fog starts
    vec4 fogEnd;
    mat4 lightVP;
};
layout(location = 0) out vec2 texAt;
layout(location = 1) out vec4 tint;
layout(location = 2) out vec4 extra; // flash, map point, fog
layout(location = 3) out vec3 shadowAt;
layout(location = 4) out vec4 world; // and whether it flies

void main() {
    vec4 clip = viewProj * vec4(pos, 1);
    if (params.x > 0.5) {
        vec4 at = viewProj * vec4(anchor, 1);
        if (at.w > 0.0001) clip.z = clamp(at.z / at.w, 0.0, 1.0) * clip.w;
    }
    gl_Position = clip;
    texAt = uv;
    tint = color;
    extra = vec4(params.yzw, smoothstep(eye.w, fogEnd.x, distance(anchor, eye.xyz)));
    vec4 lp = lightVP * vec4(spos, 1);
    shadowAt = lp.xyz / lp.w;
    bool air = params.x > 1.5;
    world = vec4(pos.x, air ? spos.y - 3.0 : pos.y, pos.z, air ? 1.0 : 0.0);
}
