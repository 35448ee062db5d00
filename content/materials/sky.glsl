#shader Bay/Sky
#cull off
#depth less-equal off
uniform colour _Above = vec4(0.361, 0.561, 0.788, 1);
uniform colour _Horizon = vec4(1, 0.824, 0.631, 1);
uniform colour _Cloud = vec4(1, 0.914, 0.824, 1);
uniform colour _Shade = vec4(0.64, 0.62, 0.76, 1);
uniform colour _Sun = vec4(1, 0.85, 0.66, 1);
uniform float _Cover = 0;                   // how much of the sky is under clouds, beyond a few
uniform float _Stars = 0;                   // at night, with a moon in the place of the sun
uniform int _isRainShadow = 0;              // lightning is at its brightest
varying vec3 place;
#pass Forward
#vertex
void main() {
    place = toWorld(vertexPosition);
    gl_Position = toClip(place);
    gl_Position.z = 0;                      // behind everything, also where a mirror cuts its picture off aslant
}
#fragment
float spot(vec2 p) { return fract(sin(dot(p, vec2(127.1, 311.7))) * 43758.5453); }

float noise(vec2 p) {
    vec2 i = floor(p), f = fract(p);
    f = f * f * (3 - 2 * f);
    return mix(mix(spot(i), spot(i + vec2(1, 0)), f.x), mix(spot(i + vec2(0, 1)), spot(i + vec2(1, 1)), f.x), f.y);
}

float clouds(vec2 p) { return noise(p) * 0.55 + noise(p * 2.1 + 7) * 0.28 + noise(p * 4.3 + 3) * 0.17; }

// A few bright ones among many, each with a glimmer of its own.
vec3 stars(vec3 d) {
    vec2 at = d.xz / (abs(d.y) + 0.6) * 70, cell = floor(at);
    float which = spot(cell), size = max(0, which - 0.86) * 7;
    vec2 away = at - cell - 0.2 - 0.6 * vec2(spot(cell + 3), spot(cell + 9));
    float shine = size * smoothstep(0.14, 0.02, length(away)) * (0.75 + 0.25 * sin(camera.time * (1 + which * 3) + which * 90));
    return mix(vec3(0.7, 0.8, 1), vec3(1, 0.9, 0.75), spot(cell + 5)) * shine * smoothstep(0.02, 0.3, d.y);
}

void main() {
    vec3 d = normalize(place - camera.position);
    float up = max(d.y, 0), towards = max(dot(d, light.sunDirection.xyz), 0);
    vec3 colour = mix(_Horizon.rgb, _Above.rgb, pow(smoothstep(0, 0.55, up), 0.62));
    float open = 1 - _Cover;
    if (_Stars > 0) colour += stars(d) * (_Stars * open);
    colour += _Sun.rgb * (pow(towards, 8) * 0.18 + mix(pow(towards, 900) * 4, smoothstep(0.9993, 0.9996, towards) * 0.9, _Stars)) * mix(1, 0.1, _Cover);
    // Clouds that drift, brighter on the side of the sun; wherever one looks, they lie long and flat across.
    if (d.y > 0.02) {
        vec2 at = d.xz / (d.y + 0.12);
        at = at * (0.32 * length(at)) + camera.time * 0.004;
        float thick = clouds(at), there = smoothstep(mix(0.52, 0.05, _Cover), mix(0.72, 0.4, _Cover), thick) * smoothstep(0.02, mix(0.16, 0.08, _Cover), d.y);
        float lit = clamp(0.6 + (thick - clouds(at + light.sunDirection.xz * 0.25)) * 3, 0, 1);
        colour = mix(colour, mix(_Shade.rgb, _Cloud.rgb, lit), there * mix(0.85, 1, _Cover));
        if (_isRainShadow > 0) colour += vec3(0.5, 0.55, 0.7) * (there * thick * thick);
    }
    colour = mix(colour, light.fogColour.rgb, 0.75 * exp(-up * 22));       // where it meets the sea
    // Before the dark of the sea lies a line of light, widest and warmest below the sun.
    float warm = pow(towards, 5);
    colour += mix(_Horizon.rgb, _Sun.rgb, warm) * ((0.12 + 0.3 * warm) * exp(-up * mix(60, 28, warm)) * open * (1 - 0.75 * _Stars));
    pixel = vec4(foggedLow(colour, d * 1500, 1500), 1);
}
