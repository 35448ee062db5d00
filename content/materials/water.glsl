#shader Base/TqFiveWater
uniform colour _Near = vec4(0.247, 0.655, 0.639, 1);
uniform colour _Far = vec4(0.169, 0.373, 0.541, 1);
uniform colour _Sky = vec4(0.72, 0.72, 0.78, 1);
uniform colour _Foam = vec4(0.918, 0.965, 0.949, 1);
uniform float _Waves = 1;
uniform float isIce = 0;                    // how much of it is under ice
uniform colour _IceColor = vec4(0.14, 0.39, 0.5, 1);
varying vec3 place;
#pass Forward
#vertex
void main() {
    place = toWorld(vertexPosition);
    place.y += 0.05 * _Waves * (sin(place.x * 0.5 + camera.time) + sin(place.z * 0.4 + place.x * 0.2 - camera.time * 0.8));
    gl_Position = toClip(place);
}
#fragment
float spot(vec2 p) { return fract(sin(dot(p, vec2(127.1, 311.7))) * 43758.5453); }

// The slope of a few waves that run in different directions. Those that a pixel can't tell apart are smoothed away.
vec2 slope(vec2 p, float t, float away) {
    float seen = max(length(dFdx(p)), length(dFdy(p)));
    vec2 s = vec2(0.8, 0.6) * cos(dot(p, vec2(0.8, 0.6)) * 0.9 + t * 1.1) * 0.06 * (1 - smoothstep(0.4, 2.2, seen * 0.9));
    s += vec2(-0.5, 0.87) * cos(dot(p, vec2(-0.5, 0.87)) * 1.7 - t * 1.3) * 0.07 * (1 - smoothstep(0.4, 2.2, seen * 1.7));
    float fine = clamp(1 - away / 90, 0, 1);
    s += vec2(0.97, -0.26) * cos(dot(p, vec2(0.97, -0.26)) * 3.9 + t * 1.9 + s.x * 9) * 0.07 * fine;
    s += vec2(0.2, 0.98) * cos(dot(p, vec2(0.2, 0.98)) * 6.1 - t * 2.3 + s.y * 11) * 0.06 * fine;
    return s;
}

// Rings where drops fall.
vec2 drops(vec2 p, float t) {
    vec2 cell = floor(p), at = fract(p) - 0.5;
    float age = fract(t + spot(cell)), ring = length(at) - age * 0.5;
    return at * (cos(ring * 45) * exp(-ring * ring * 250) * (1 - age));
}

void main() {
    vec3 look = place - camera.position;
    float away = length(look);
    look /= away;
    vec2 s = slope(place.xz, camera.time, away);
    float rain = light._isRain.x * light._RainMaskIntensity.x * clamp(1 - away / 45, 0, 1);
    if (rain > 0) s += (drops(place.xz * 1.6, camera.time * 1.3) + drops(place.zx * 2.3 + 7, camera.time * 1.7)) * rain;
    vec3 n = normalize(vec3(-s.x, 1, -s.y));
    float facing = clamp(dot(-look, n), 0, 1), mirror = 0.04 + 0.8 * pow(1 - facing, 4);
    vec3 colour = mix(_Near.rgb, _Far.rgb, smoothstep(8, 110, away)) * (0.55 + 0.45 * sunAt(place, vec3(0, 1, 0)));
    colour = mix(colour, _Sky.rgb, mirror);
    vec3 shine = reflect(look, n);
    colour += light.sunColour.rgb * pow(max(dot(shine, light.sunDirection.xyz), 0), 160) * 1.6;
    // Each lamp has a path of light on the waves.
    for (int i = 0; i < int(light.lampCount.x); i++) colour += light.lamps[i * 2 + 1].rgb * (glintOf(light.lamps[i * 2].xyz - place, shine, light.lamps[i * 2].w) * 0.25);
    float crest = smoothstep(0.115, 0.15, length(s)) * clamp(1 - away / 60, 0, 1);
    colour = mix(colour, _Foam.rgb, crest * 0.35);
    if (isIce > 0) {
        float floe = patchesAt(place.xz * 0.7) * 0.6 + patchesAt(place.zx * 2.1) * 0.4;
        colour = mix(colour, (_IceColor.rgb * 0.5 + 0.4) * (ambientAt(vec3(0, 1, 0)) + light.sunColour.rgb * max(light.sunDirection.y, 0)), smoothstep(1.02 - isIce * 0.4, 1.06 - isIce * 0.4, floe) * 0.8);
    }
    pixel = vec4(fogged(colour, place), 1);
}
