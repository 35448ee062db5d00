// The sea. With _USE_WATER_REFLECTION it mirrors boats and houses out of the picture, and has to come after them: "queue" 2501 in its material.
#shader Base/TqFiveWater
#keyword _USE_WATER_REFLECTION _USE_WATER_CAUSTIC
#include picture-mirror.glsl
uniform colour _Near = vec4(0.247, 0.655, 0.639, 1);
uniform colour _Far = vec4(0.169, 0.373, 0.541, 1);
uniform colour _Sky = vec4(0.72, 0.72, 0.78, 1);
uniform colour _Foam = vec4(0.918, 0.965, 0.949, 1);
uniform colour _Horizon = vec4(1, 0.824, 0.631, 1);        // of the sky, and how clear it is there
uniform float _Waves = 1;
uniform float isIce = 0;                    // how much of it is under ice
uniform colour _IceColor = vec4(0.14, 0.39, 0.5, 1);
uniform sampler2D _IceNormalTex = normal;   // how uneven the ice is
uniform float _IceNormalScale = 0.075;
uniform float _IceDepthFade = 3.5;          // how far one sees into it from its edge
uniform sampler2D _WaterRampTexture = white;        // of a pond with colours of its own: from near to far, and what it mirrors from straight above to flat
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
    p += 3 * sin(p.yx * vec2(0.11, 0.17) + 0.6 * sin(p * 0.053));         // no wave is straight, or a bay looks combed from above
    vec2 high = 0.55 + 0.45 * sin(p * vec2(0.47, 0.39) + 2.1 * sin(p.yx * vec2(0.31, 0.37)) + t * 0.2);       // no crest is long
    vec2 s = vec2(0.8, 0.6) * cos(dot(p, vec2(0.8, 0.6)) * 0.9 + t * 1.1) * 0.085 * high.x * (1 - smoothstep(0.25, 1.5, seen * 0.9));
    s += vec2(-0.5, 0.87) * cos(dot(p, vec2(-0.5, 0.87)) * 1.7 - t * 1.3) * 0.1 * high.y * (1 - smoothstep(0.25, 1.5, seen * 1.7));
    float fine = clamp(1 - away / 90, 0, 1);
    s += vec2(0.97, -0.26) * cos(dot(p, vec2(0.97, -0.26)) * 3.9 + t * 1.9 + s.x * 9) * 0.07 * fine;
    s += vec2(0.2, 0.98) * cos(dot(p, vec2(0.2, 0.98)) * 6.1 - t * 2.3 + s.y * 11) * 0.06 * fine;
    return s * (1 - 0.7 * smoothstep(14, 40, camera.position.y - place.y));        // from high above the sea is calm
}

// Waves of about one length, with crests that bend and end.
vec2 wavesOf(vec2 p, float metres, float t) {
    p *= 6.28 / metres;
    t *= 3.5 * inversesqrt(metres);
    p += 1.3 * sin(p.yx * vec2(0.31, 0.43) + metres);
    vec2 high = 0.6 + 0.6 * sin(p * vec2(0.37, 0.29) + 2.3 * sin(p.yx * vec2(0.23, 0.19)) + t * 0.1);
    return vec2(0.35, 0.94) * (high.x * cos(dot(p, vec2(0.35, 0.94)) + t)) + vec2(-0.5, 0.87) * (high.y * cos(dot(p, vec2(-0.77, 1.34)) - t * 1.3));
}

// The slope of the open sea, seen from a height. Each pixel, so many metres wide, has the shortest waves that it can still tell apart: they get finer up
// to the horizon.
vec2 openSea(vec2 p, float wide, float t) {
    float octave = log2(max(5 * wide, 5)), metres = exp2(floor(octave));
    return mix(wavesOf(p, metres, t), wavesOf(p, metres * 2, t), fract(octave)) * ((0.07 + 0.07 * patchesAt(p * 0.017)) / (1 + metres / 120));
}

// The sun on the ground below calm water: bright lines that swim.
float netOfLight(vec2 p) {
    float t = camera.time * 0.7, bright = 0;
    for (int i = 1; i <= 2; i++) {
        vec2 q = p * (0.9 * i) + vec2(sin(p.y * 1.3 + t), cos(p.x * 1.1 - t * 0.8)) * 0.6;
        bright += pow(1 - abs(sin(q.x + sin(q.y * 1.4 + t * i))), 5) * 0.5;
    }
    return bright;
}

// Thin ice that has broken apart, and bears nobody: the water shows through, most at the edges. It drifts together where it is cold enough.
vec3 iceOver(vec3 water) {
    float field = smoothstep(0.9 - isIce * 0.75, 1.15 - isIce * 0.75, patchesAt(place.xz * 0.31) * 0.5 + patchesAt(place.zx * 0.53) * 0.5);
    if (field <= 0) return water;
    vec2 at = place.xz * 0.42 + 0.16 * sin(place.zx * 1.1), cell = floor(at), own = cell;
    float nearest = 8, next = 8;
    for (int y = -1; y <= 1; y++) for (int x = -1; x <= 1; x++) {
        vec2 other = cell + vec2(x, y), way = other + 0.5 + 0.7 * (vec2(spot(other), spot(other + 17)) - 0.5) - at;
        float far = length(way);
        if (far < nearest) { next = nearest; nearest = far; own = other; } else next = min(next, far);
    }
    float inside = next - nearest - mix(0.75, 0.07, field) - 0.25 * step(0.75, spot(own + 5)), soft = clamp(fwidth(at.x) + fwidth(at.y), 0.015, 0.6);
    vec2 uneven = (texture(_IceNormalTex, place.xz * 0.35).rg - 0.502) * (_IceNormalScale * 20);
    vec3 n = normalize(vec3(uneven.x, 1, uneven.y)), thin = mix(_IceColor.rgb, vec3(0.75, 0.85, 0.92), 0.55), thick = vec3(0.84, 0.9, 0.94) * (0.94 + 0.08 * spot(own));
    vec3 lit = ambientAt(n) + light.sunColour.rgb * (max(dot(n, light.sunDirection.xyz), 0) * sunAt(place, n));
    float deep = smoothstep(0, 0.1 * max(_IceDepthFade, 0.1), inside);
    return mix(water, mix(thin, thick, deep) * lit, smoothstep(-soft, soft, inside) * mix(0.3, 0.55, deep));
}

void main() {
    vec3 look = place - camera.position;
    float away = length(look);
    look /= away;
    vec2 s = slope(place.xz, camera.time, away);
    float rain = light._isRain.x * light._RainMaskIntensity.x * clamp(1 - away / 45, 0, 1);
    if (rain > 0) s += (ringsAt(place.xz * 0.53) + ringsAt(place.zx * 0.77 + 7)) * rain;
    float open = smoothstep(60, 160, away) * smoothstep(8, 30, camera.position.y - place.y) * smoothstep(-0.9, -0.5, look.y);
    float wide = max(length(dFdx(place.xz)), length(dFdy(place.xz)));
    if (open > 0) s += openSea(place.xz, wide, camera.time) * (open * min(_Waves, 1.5));       // on the quay there is none
    vec3 n = normalize(vec3(-s.x, 1, -s.y));
    float facing = clamp(dot(-look, n), 0, 1), mirror = 0.04 + 0.8 * pow(1 - facing, 4);
    vec3 own = mix(_Near.rgb, _Far.rgb, smoothstep(8, 110, away)), above = _Sky.rgb;
    if (textureSize(_WaterRampTexture, 0) == ivec2(16, 2)) {
        own = toLinear(textureLod(_WaterRampTexture, vec2(smoothstep(2, 40, away), 0.25), 0).rgb);
        above = toLinear(textureLod(_WaterRampTexture, vec2(1 - facing, 0.75), 0).rgb);
    }
    // Far waves mirror the low sky with their backs, and the high one with what faces her.
    vec3 shine = reflect(look, n), low = light.fogColour.rgb * 0.75 + _Horizon.rgb * (0.25 + 0.12 * _Horizon.a);
    above = mix(above, low, open * smoothstep(0.3, 0, shine.y));
#ifdef _USE_WATER_REFLECTION
    vec2 calm = slope(place.xz, camera.time, max(away, 90)) * 0.25;       // the smallest waves would tear it
    // Waves draw out what is mirrored. Each pixel looks a little elsewhere, and shares what it sees with its three neighbours.
    calm.y += (scattered() - 0.5) * 0.03;
    vec4 seen = mirroredInPicture(place, reflect(look, normalize(vec3(-calm.x, 1, -calm.y))));
    vec2 toNext = 0.5 - vec2(ivec2(gl_FragCoord.xy) & 1);
    seen += dFdx(seen) * toNext.x;
    seen += dFdy(seen) * toNext.y;
    above = mix(above, seen.rgb, seen.a * 0.8);
#endif
    float sun = sunAt(place, vec3(0, 1, 0));
#ifdef _USE_WATER_CAUSTIC
    own *= 1 + 1.5 * netOfLight(place.xz) * smoothstep(24, 4, away) * facing * sun;
#endif
    // A low sun glances off: little of it gets below, so that hardly a shadow is seen there.
    vec3 colour = mix(own * (1 - 0.45 * (1 - sun) * smoothstep(0.1, 0.3, light.sunDirection.y)), above, mirror);
    float glint = pow(max(dot(shine, light.sunDirection.xyz), 0), 160) * 1.6;
    // Of waves too small to see, those that lean as they must throw the sun over: a long path.
    vec3 between = light.sunDirection.xyz - look;
    vec2 leans = between.xz / max(between.y, 0.01) + s;
    glint = mix(glint, exp(-dot(leans, leans) * 60) * 1.2, open);
    colour += light.sunColour.rgb * glint;
    // Each lamp has a path of light on the waves.
    for (int i = 0; i < int(light.lampCount.x); i++) colour += light.lamps[i * 2 + 1].rgb * (glintOf(light.lamps[i * 2].xyz - place, shine, light.lamps[i * 2].w, 30) * 0.25);
    float crest = smoothstep(0.115, 0.15, length(s)) * clamp(1 - away / 60, 0, 1);
    colour = mix(colour, _Foam.rgb, crest * 0.35);
    if (isIce > 0) colour = iceOver(colour);
    // On clear days the haze leaves it a tone darker than the sky, so one sees where it ends.
    float deep = 0.34 * smoothstep(250, 1800, away) * smoothstep(1200, 2600, light._FogEndDistance.x);
    colour = mix(fogged(colour, place), colour, deep);
    // Further out it becomes the sky, as "sky.glsl" has it there.
    float warm = pow(max(dot(look, light.sunDirection.xyz), 0), 5);
    pixel = vec4(mix(colour, low + _Horizon.rgb * (_Horizon.a * 0.3 * warm), smoothstep(1500, 7000, away) * smoothstep(-0.4, -0.15, look.y)), 1);
}
