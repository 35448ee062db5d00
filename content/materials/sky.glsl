#shader Bay/Sky
#cull off
#depth less-equal off
uniform colour _Above = vec4(0.361, 0.561, 0.788, 1);
uniform colour _Horizon = vec4(1, 0.824, 0.631, 1);
uniform colour _Cloud = vec4(1, 0.914, 0.824, 1);
uniform colour _Shade = vec4(0.64, 0.62, 0.76, 1);
uniform colour _Sun = vec4(1, 0.85, 0.66, 1);
varying vec3 place;
#pass Forward
#vertex
void main() {
    place = toWorld(vertexPosition);
    gl_Position = toClip(place);
}
#fragment
float spot(vec2 p) { return fract(sin(dot(p, vec2(127.1, 311.7))) * 43758.5453); }

float noise(vec2 p) {
    vec2 i = floor(p), f = fract(p);
    f = f * f * (3 - 2 * f);
    return mix(mix(spot(i), spot(i + vec2(1, 0)), f.x), mix(spot(i + vec2(0, 1)), spot(i + vec2(1, 1)), f.x), f.y);
}

float clouds(vec2 p) { return noise(p) * 0.55 + noise(p * 2.1 + 7) * 0.28 + noise(p * 4.3 + 3) * 0.17; }

void main() {
    vec3 d = normalize(place - camera.position);
    float up = max(d.y, 0), towards = max(dot(d, light.sunDirection.xyz), 0);
    vec3 colour = mix(_Horizon.rgb, _Above.rgb, pow(smoothstep(0, 0.55, up), 0.62));
    colour += _Sun.rgb * (pow(towards, 8) * 0.18 + pow(towards, 900) * 4);
    // Long flat clouds that drift, brighter on the side of the sun.
    if (d.y > 0.02) {
        vec2 at = d.xz / (d.y + 0.12) * vec2(0.9, 1.6) + camera.time * 0.004;
        float thick = clouds(at), there = smoothstep(0.52, 0.72, thick) * smoothstep(0.02, 0.16, d.y);
        float lit = clamp(0.6 + (thick - clouds(at + light.sunDirection.xz * 0.25)) * 3, 0, 1);
        colour = mix(colour, mix(_Shade.rgb, _Cloud.rgb, lit), there * 0.85);
    }
    pixel = vec4(colour, 1);
}
