// What every shader can use. Read before the text of each shader file, in the same language.

// Half the price of a power of 2.4 for each vertex, and nearer to it than a colour of 8 bits can tell.
vec3 toLinear(vec3 colour) {
    vec3 c = (max(colour, 0) + 0.055) / 1.055;
    return mix(colour / 12.92, c * c * (1.03235 * sqrt(c) - 0.11997 * c + 0.08762), greaterThan(colour, vec3(0.04045)));
}

vec3 toGamma(vec3 colour) {
    return mix(colour * 12.92, 1.055 * pow(max(colour, 0), vec3(1 / 2.4)) - 0.055, greaterThan(colour, vec3(0.0031308)));
}

// Of each renderer: 0 when it takes no shadows, and its place in the lightmaps, which may carry other data too.
instance float engine_TakesShadows = 1;
instance vec4 engine_LightmapST = vec4(1, 1, 0, 0);
instance float engine_LightmapIndex = -1;

// What moves has the stored light of the place where it is, when that has any: three vectors with the even and slanted part of what lamps
// bring, then how much of the sky is seen, and how much of the baked lamps is in there.
instance float engine_StandsIn = -1;
readonly buffer engine_Surroundings { vec4 engine_Surrounding[]; };
vec4 surrounding(int part) { return engine_Surrounding[int(engine_StandsIn) * 4 + part]; }

#ifdef LIGHTMAP
uniform sampler2D _CustomLightmap = black;
uniform sampler2D engine_LightDirection = black;
uniform bool engine_HasDirection;
uniform sampler2D _CustomShadowMask = white;
uniform bool engine_HoldsTimes;             // what the mask says is as for a sun of kind 6, whichever sun there is
varying vec2 engine_LightmapUv;

// Of a large picture a part may be there in finer pages, which repeat in their texture: its corners, and how it lies there.
uniform sampler2D _HighResLightmap = black;
uniform sampler2D _HighResShadowmask = white;
uniform vec4 _HighResLightmapST;
uniform vec4 _HighResUVRect;

// How much of the finer page counts here.
float engine_FineShare() {
    if (_HighResUVRect.z == 0) return 0;
    vec2 size = _HighResUVRect.zw - _HighResUVRect.xy, inside = min(engine_LightmapUv - _HighResUVRect.xy, _HighResUVRect.zw - engine_LightmapUv);
    return size.x > 0 ? clamp(min(inside.x / size.x, inside.y / size.y) * 10, 0, 1) : 0;
}

vec4 storedLight() {
    float share = engine_FineShare();
    vec4 stored = share < 1 ? texture(_CustomLightmap, engine_LightmapUv) : vec4(0);
    return share > 0 ? mix(stored, texture(_HighResLightmap, engine_LightmapUv * _HighResLightmapST.xy + _HighResLightmapST.zw), share) : stored;
}

vec4 storedMask() {
    float share = engine_FineShare();
    vec4 stored = share < 1 ? texture(_CustomShadowMask, engine_LightmapUv) : vec4(0);
    return share > 0 ? mix(stored, texture(_HighResShadowmask, engine_LightmapUv * _HighResLightmapST.xy + _HighResLightmapST.zw), share) : stored;
}
#endif

// Where the sun stands on its way over the day, for what knows when it reaches a place: the part of the way, how much that counts, and how
// bright the stored lamps burn.
uniform vec4 engine_SunOnWay;

// Times: from when to when, with a tenth to spare at both ends.
float sunByTime(vec2 times) {
    vec2 since = (engine_SunOnWay.x - (times * 1.2 - 0.1)) / 0.03;
    return mix(1, smoothstep(-1, 1, since.x) * smoothstep(-1, 1, -since.y), engine_SunOnWay.y);
}

#ifdef LIGHTMAP
// The times between four pixels of a mask. Where the sun is just coming or going, what a filter rounds to whole steps would be seen.
vec2 timesIn(sampler2D mask, vec2 at) {
    vec2 size = vec2(textureSize(mask, 0)), pixel = at * size - 0.5, part = fract(pixel);
    vec4 weight = vec4(1 - part.x, part.x, part.x, 1 - part.x) * vec4(part.yy, 1 - part.yy);
    vec2 corner = (floor(pixel) + 1) / size;
    return vec2(dot(textureGather(mask, corner, 0), weight), dot(textureGather(mask, corner, 1), weight));
}

vec2 storedTimes() {
    float share = engine_FineShare();
    vec2 times = share < 1 ? timesIn(_CustomShadowMask, engine_LightmapUv) : vec2(0);
    return share > 0 ? mix(times, timesIn(_HighResShadowmask, engine_LightmapUv * _HighResLightmapST.xy + _HighResLightmapST.zw), share) : times;
}
#endif

#ifdef engine_PROBES
varying uint engine_ProbeAt;
#endif

vec4 toClip(vec3 place) { return camera.toClip * vec4(place, 1); }

// How far ahead of a camera with perspective something is, by what _CameraDepthTexture says: 1 at the near plane, 0 at the far one.
float distanceOf(float depth) { return camera.near * camera.far / mix(camera.near, camera.far, depth); }

// The place in the world that is seen at a point of the picture, 0 to 1, by the depth there.
vec3 placeOf(vec2 at, float depth) {
    vec4 seen = camera.fromClip * vec4(at * 2 - 1, depth, 1);
    return seen.xyz / seen.w;
}

#ifdef engine_VERTEX
// Twelve floats a bone, column by column: from mesh space straight into the world.
readonly buffer engine_Bones { vec4 engine_Bone[]; };
instance uint engine_FirstBone = 0;

// Runs before the shader itself.
void engine_Begin() {
#ifdef engine_PROBES
    engine_ProbeAt = engine_Probes + engine_Number * 8u;
#endif
#ifdef LIGHTMAP
    engine_LightmapUv = vertexUv1.xy * engine_LightmapST.xy + engine_LightmapST.zw;
#endif
#ifdef SKINNED
    vec4 a = vec4(0), b = vec4(0), c = vec4(0);
#ifdef engine_ONEBONE
    const int bones = 1;
#else
    const int bones = 4;
#endif
    for (int i = 0; i < bones; i++) {
        float weight = bones == 1 ? 1 : vertexWeights[i];
        uint at = (engine_FirstBone + vertexBones[i]) * 3u;
        a += engine_Bone[at] * weight;
        b += engine_Bone[at + 1u] * weight;
        c += engine_Bone[at + 2u] * weight;
    }
    engine_Place = mat4x3(a.xyz, vec3(a.w, b.xy), vec3(b.zw, c.x), c.yzw);
#endif
}

vec3 toWorld(vec3 point) { return engine_Place * vec4(point, 1); }

// Also right for normals of objects that are stretched along one axis.
vec3 toWorldDirection(vec3 direction) {
    mat3 m = mat3(engine_Place);
    vec3 x = cross(m[1], m[2]), y = cross(m[2], m[0]), z = cross(m[0], m[1]);
    vec3 turned = mat3(x, y, z) * direction * (dot(m[0], x) < 0 ? -1 : 1);
    return turned * inversesqrt(max(dot(turned, turned), 1e-30));
}
#endif

// How far a place lies from the middle of a part of the shadow map: 1 at its edge.
float edgeOfShadow(int part, vec3 at) {
    vec4 area = light.shadows[part * 2], inMap = light.shadows[part * 2 + 1];
    vec2 away = abs(at.xy - area.xy) * area.z;
    return max(max(away.x, away.y), 1 - (at.z + inMap.w / inMap.z) * area.z);
}

// 25 pixels of the map in nine looks, weighted so that the edge is soft and doesn't show them.
float sunIn(int part, vec3 at, vec3 up) {
    vec4 area = light.shadows[part * 2], inMap = light.shadows[part * 2 + 1];
    float size = light.shadowSize.x;
    at += up * area.w;                          // off the surface, as far as the looks reach
    vec2 pixel = ((at.xy - area.xy) * area.z * (light.shadowSize.y > 1 ? 0.25 : 0.5) + inMap.xy) / size + 0.5;
    vec2 corner = floor(pixel), s = pixel - corner;
    vec3 across = vec3(4 - 3 * s.x, 7, 1 + 3 * s.x), along = vec3(4 - 3 * s.y, 7, 1 + 3 * s.y);
    vec3 x = (corner.x - 0.5 + vec3((3 - 2 * s.x) / across.x - 2, (3 + s.x) / 7, s.x / across.z + 2)) * size;
    vec3 y = (corner.y - 0.5 + vec3((3 - 2 * s.y) / along.x - 2, (3 + s.y) / 7, s.y / along.z + 2)) * size;
    float lit = 0, depth = at.z * inMap.z + inMap.w;
    for (int j = 0; j < 3; j++) for (int i = 0; i < 3; i++) lit += across[i] * along[j] * texture(engine_ShadowMap, vec3(x[i], y[j], depth));
    return lit / 144;
}

// How much of the sun reaches a place: looked up in the finest part of the shadow map that has it.
float sunAt(vec3 place, vec3 normal) {
    if (light.sunDirection.w == 0 || engine_TakesShadows == 0) return 1;
    float fade = clamp((distance(place, camera.position) - light.shadowSize.z) * light.shadowSize.w, 0, 1);
    if (fade >= 1) return 1;
    float facing = clamp(dot(normal, light.sunDirection.xyz), 0, 1);
    vec3 at = (light.toShadow * vec4(place, 1)).xyz, up = mat3(light.toShadow) * normal * (0.5 + 2.5 * sqrt(1 - facing * facing));
    int part = 0, last = int(light.shadowSize.y) - 1;
    while (part < last && edgeOfShadow(part, at) > 0.98) part++;
    if (edgeOfShadow(part, at) > 0.98) return 1;
    // Towards its edge a part gives way to the next one. As a loop, since no GPU goes through that for nothing.
    float lit = 0, left = 1;
    for (; left > 0; part++) {
        float share = part == last ? left : left * clamp((0.98 - edgeOfShadow(part, at)) * 10, 0, 1);
        lit += share * sunIn(part, at, up);
        left -= share;
    }
    return mix(lit, 1, fade);
}

#ifdef LIGHTMAP
vec4 engine_Mask = vec4(1);                 // read once for each place that is lit
#endif

#if defined(engine_PROBES) && !defined(engine_COMPUTE)
// Light that was measured at a place when the content was made: three vectors with its even and slanted part,
// three and one more with the finer part, then how much of the mixed lights arrives there.
vec4 engine_Probe(uint part) { return uintBitsToFloat(engine_Data[engine_ProbeAt + part]); }

vec3 ambientAt(vec3 normal, float open);

vec3 probeLight(vec3 n) {
    vec4 even = vec4(n, 1), fine = n.xyzz * n.yzzx;
    vec3 sum = vec3(dot(engine_Probe(0u), even), dot(engine_Probe(1u), even), dot(engine_Probe(2u), even))
        + vec3(dot(engine_Probe(3u), fine), dot(engine_Probe(4u), fine), dot(engine_Probe(5u), fine)) + engine_Probe(6u).rgb * (n.x * n.x - n.y * n.y);
    // When it tells the times of the sun, the sky is live and only the lamps are stored.
    return light.sunColour.w == 6 ? max(sum, vec3(0)) * engine_SunOnWay.z + ambientAt(n, engine_Probe(7u).b) : max(sum, vec3(0));
}
#endif

// How much of a light is not in the lightmap. 0: it is live; 1: all of it lies there; 2 to 5: a channel of the shadow mask says it;
// 6: two channels say from when to when, and a third how much of the sky is seen.
float liveLight(float bake) {
#ifdef LIGHTMAP
    if (bake > 0 && bake < 2) return 0;
    vec4 mask = engine_Mask;
#elif defined(engine_PROBES)
    if (bake > 0 && bake < 2) return 0;
    vec4 mask = bake > 0 ? engine_Probe(7u) : vec4(1);
#else
    return bake > 0 && bake < 2 && engine_StandsIn >= 0 ? 1 - surrounding(3).y : 1;
#endif
#if defined(LIGHTMAP) || defined(engine_PROBES)
    #ifdef LIGHTMAP
    if (bake == 6 && engine_HoldsTimes && light.sunDirection.w > 0) return 1;           // live shadows are sharper
#endif
    float lit = bake == 0 ? 1 : bake == 6 ? sunByTime(mask.xy) : mask[int(bake) - 2];
#ifdef LIGHTMAP
    if (bake == 6 && lit > 0 && lit < 1) lit = sunByTime(storedTimes());
#endif
    return lit;
#endif
}

vec3 lampsAt(vec3 place, vec3 normal) {
    vec3 sum = vec3(0);
#if defined(LIGHTMAP) || defined(engine_PROBES)
    // The others lie in what is stored, and of most of these nothing does. A loop that is written out may still meet one of the others.
    int count = int(light.lampCount.y);
    #define engine_LiveLamp(bake) (light.lampCount.z > 0 ? liveLight(bake) : float(bake == 0))
#else
    int count = int(light.lampCount.w);
    #define engine_LiveLamp(bake) liveLight(bake)
#endif
    for (int i = 0; i < count; i++) {
        vec3 way = light.lamps[i * 2].xyz - place;
        float square = dot(way, way), left = clamp(1 - square * light.lamps[i * 2].w, 0, 1);
        if (left > 0) sum += light.lamps[i * 2 + 1].rgb * engine_LiveLamp(light.lamps[i * 2 + 1].w) * (left * left / (1 + square)) * (dot(normal, way) * inversesqrt(square + 1e-6) * 0.5 + 0.5);
    }
    // Lamps of the game's own, with a soft edge each. "& 7" keeps the loop a loop: written out, all eight would be worked out where one is.
    for (int i = 0; i < int(light._FakerLightCount.x); i++) {
        vec4 colour = light._FakerLightColorRange[i & 7], edge = light._FakerLightSmoothStepRange[i & 7];
        vec3 way = light._FakerLightPositionIntensity[i & 7].xyz - place;
        float square = dot(way, way), near = inversesqrt(square + 1e-6), left = clamp(clamp(1 - square * near * colour.w, 0, 1) * edge.x + edge.y, 0, 1);
        sum += colour.rgb * (left * left * (edge.z - edge.w * left) * (dot(normal, way) * near * 0.5 + 0.5));
    }
    return sum;
}

// Light without a direction: from above, from the sides, from below.
vec3 ambientAt(vec3 normal) {
    return normal.y > 0 ? mix(light.equator.rgb, light.sky.rgb, normal.y) : mix(light.equator.rgb, light.ground.rgb, -normal.y);
}

// The same where only a part of the sky is seen. What stands there in its place sends some back, in the colour of the shade.
vec3 ambientAt(vec3 normal, float open) { return ambientAt(normal) * mix(0.3, 1, open); }

#ifdef LIGHTMAP
// What was worked out when the content was made. Live things cast their shadow into it.
vec3 bakedLight(vec3 normal, float sun) {
    vec3 baked = storedLight().rgb;
    if (light.sunColour.w == 6 || engine_HoldsTimes) return baked * engine_SunOnWay.z + ambientAt(normal, engine_Mask.b) * light._IndirectLightScale.x;
    if (engine_HasDirection) {
        vec4 from = texture(engine_LightDirection, engine_LightmapUv);
        baked *= (dot(normal, from.xyz - 0.5) + 0.5) / max(from.w, 0.01);
    }
    return light.sunColour.w == 1 ? baked * mix(light.shadowColour.rgb, vec3(1), sun) : baked;
}
#endif

// How much of the sun comes through the clouds. Their shadows drift over the land.
uniform sampler2D _CloudShadowTex = black;

float cloudsOver(vec3 place) {
    if (light._CloudTexSpeedDarkness.z <= 0) return 1;
    vec2 at = (place.xz - light.sunDirection.xz * (place.y / max(light.sunDirection.y, 0.1))) * light._CloudTexUVTillingOffset.xy + light._CloudTexUVTillingOffset.zw;
    return 1 - texture(_CloudShadowTex, at + light._CloudTexSpeedDarkness.xy * camera.time).r * light._CloudTexSpeedDarkness.z;
}

// The part of the sun that something keeps off here, for shaders that have looked for themselves, as by "sun-depth.glsl".
float keptOff = 0;

// What lamps bring, for shaders that have worked it out for each corner.
bool knowsLamps = false;
vec3 knownLamps;

// The light of the scene and of figures may be tinted apart.
vec3 untintedLightAt(vec3 place, vec3 normal) {
    vec3 n = normalize(normal);
#ifdef LIGHTMAP
    engine_Mask = storedMask();
#endif
    float facing = dot(n, light.sunDirection.xyz), clouds = facing > 0 ? cloudsOver(place) : 1, sun = facing > 0 ? sunAt(place, n) * (1 - keptOff) : 1;
    vec3 direct = light.sunColour.rgb * sun * (1 - (1 - clouds) * light._CloudShadowColor.rgb);
    sun *= clouds;
#ifdef LIGHTMAP
    vec3 sum = bakedLight(n, sun) + (knowsLamps ? knownLamps : lampsAt(place, n));
    if (engine_HoldsTimes || light.sunColour.w == 6) direct *= mix(0.7, 1, engine_Mask.b);          // the bright air round the sun is hidden in corners, too
#elif defined(engine_PROBES)
    vec3 sum = probeLight(n) + (knowsLamps ? knownLamps : lampsAt(place, n));
#else
    vec3 sum = knowsLamps ? knownLamps : lampsAt(place, n);
    if (engine_StandsIn < 0) sum += ambientAt(n) * light._IndirectLightScale.x;
    else {
        vec4 even = vec4(n, 1);
        sum += ambientAt(n, surrounding(3).x) * light._IndirectLightScale.x + max(vec3(dot(surrounding(0), even), dot(surrounding(1), even), dot(surrounding(2), even)), vec3(0));
    }
#endif
    if (facing > 0) sum += direct * (facing * liveLight(light.sunColour.w));
    return sum + light._GlobalShadowCorrectColor.rgb * (1 - max(facing, 0) * sun);
}

vec3 lightAt(vec3 place, vec3 normal) {
#ifdef SKINNED
    return untintedLightAt(place, normal) * light._PlayerLightColor.rgb;
#else
    return untintedLightAt(place, normal) * light._SceneColor.rgb;
#endif
}

// What a surface mirrors in a direction: the picture of the surroundings, or the light without a direction.
uniform samplerCube engine_Reflection = black;
uniform vec2 engine_ReflectionKind;         // how strong, and 1 when there is a picture

vec3 mirroredAt(vec3 direction) {
    return (engine_ReflectionKind.y > 0 ? texture(engine_Reflection, direction).rgb : ambientAt(direction)) * engine_ReflectionKind.x;
}

// Of a room whose picture was taken in its middle: where the way from a place meets its walls. Without a room the way itself.
uniform vec4 _BoxMin;
uniform vec4 _BoxMax;
uniform vec4 _BoxPosition;

vec3 insideOfRoom(vec3 place, vec3 way) {
    if (_BoxMax.x <= _BoxMin.x) return way;
    vec3 walls = max((_BoxMax.xyz - place) / way, (_BoxMin.xyz - place) / way);
    return place + way * min(min(walls.x, walls.y), walls.z) - _BoxPosition.xyz;
}

// A mirrored picture of the world, for level surfaces at the height of that mirror. Its plane is 0 while there is none.
uniform sampler2D _Global_ReflectionTex = black;
uniform vec4 _ReflectionPlane;

#ifdef engine_FRAGMENT
// From 0 to 1, another number in each pixel, in a fine and even pattern.
float scattered() { return fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715)))); }

// The same for what is there in part and lacks pixels: by a half it lacks every second one, as in a sieve.
float sieved() {
    vec2 pixel = floor(gl_FragCoord.xy), pair = floor(pixel / 2);
    return fract(pixel.x / 2 + pixel.y * pixel.y * 0.75) + fract(pair.x / 2 + pair.y * pair.y * 0.75) / 4;
}
#endif

// What is mirrored at this point of the picture, or the colour that is given.
vec3 worldMirroredAt(vec3 place, vec2 shift, vec3 otherwise) {
#ifdef engine_FRAGMENT
    if (_ReflectionPlane.y > 0 && abs(place.y + _ReflectionPlane.w) < 0.12) {
        vec4 seen = textureLod(_Global_ReflectionTex, gl_FragCoord.xy / camera.size + shift, 0);
        return mix(otherwise, seen.rgb, clamp(seen.a, 0, 1));
    }
#endif
    return otherwise;
}

// Even spots a few metres wide: where snow lies first.
float patchesAt(vec2 at) {
    return 0.5 + 0.25 * sin(at.x * 0.83 + 1.7 * sin(at.y * 0.41)) + 0.25 * sin(at.y * 1.13 + 1.3 * sin(at.x * 0.57));
}

// Where puddles stand on level ground, and the damp round them. Three sizes of patches make their shores uneven. Drinks: how much sinks in.
vec2 puddlesAt(vec2 place, float drinks) {
    float wide = patchesAt(place.yx * 0.6), deep = wide * 0.42 + patchesAt(place * 2.3 + wide * 2) * 0.43 + patchesAt(place.yx * 9 + wide * 5) * 0.15 - drinks;
    return smoothstep(vec2(0.58, 0.48), vec2(0.68, 0.6), vec2(deep));
}

// How much of a lamp is seen in what mirrors in a direction. Nearness: 1 / its range². Sharp: the smoother the mirror, the smaller the lamp in it.
float glintOf(vec3 lamp, vec3 way, float nearness, float sharp) {
    float square = dot(lamp, lamp), left = clamp(1 - square * nearness * 0.25, 0, 1);
    return left * left * pow(max(dot(way, lamp) * inversesqrt(square + 1e-6), 0), sharp);
}

// How drops bend the surface of water: rings that grow and fade, or those of a picture, whose red and green are the slope, and its blue when it begins.
uniform sampler2D _RainRippleTex = normal;

vec2 ringsAt(vec2 place) {
    vec2 at = place / max(light._RainRippleScale.x, 0.001) * 0.36;
    if (textureSize(_RainRippleTex, 0).x > 8) {
        vec3 drops = texture(_RainRippleTex, at * 0.125).rgb;
        return (drops.rg - 0.5) * (1 - fract(camera.time * 1.4 + drops.b)) * light._RainDistortionIntensity.x * 10;
    }
    vec2 cell = floor(at), inside = fract(at) - 0.5;
    float age = fract(camera.time * 1.4 + fract(sin(dot(cell, vec2(12.99, 78.23))) * 43758.5)), ring = length(inside) - age * 0.5;
    return inside * (cos(ring * 50) * exp(-ring * ring * 300) * (1 - age) * light._RainDistortionIntensity.x * 10);
}

// Where water runs down something steep: here and there a thin thread, almost straight, behind a drop. From afar it is fainter, and no thinner than a pixel.
float runsDown(vec3 place, vec3 n, float away) {
    float lane = (abs(n.x) > abs(n.z) ? place.z : place.x) / max(light._RainFlowScale.x, 0.01), which = fract(sin(floor(lane) * 78.23) * 43758.5);
    float off = abs(fract(lane) - 0.25 - 0.5 * fract(which * 37) - 0.05 * sin(place.y * (1.5 + which * 2) + which * 40)), thin = 0.07 + 0.01 * away;
    float since = fract(place.y * (0.3 + which * 0.4) + camera.time * light._RainMaskSpeed.x + which * 7);
    return smoothstep(thin, 0, off) * (0.07 / thin) * smoothstep(0, 0.03, since) * (1 - since) * step(0.6, which);
}

// Seen from above: how far below the top of a cube the roofs lie, as a part of its side, and how much they keep off. Its middle is known along x and z,
// then 1 / its side and its top.
uniform sampler2D _SnowRoofTex = white;

// How much of the snow, or of the rain, comes down to a place.
float fallsOn(vec3 place) {
    vec4 cube = light._SnowRoofs;
    vec3 at = vec3(place.xz - cube.xy, cube.w - place.y) * cube.z;
    if (cube.z <= 0 || max(abs(at.x), abs(at.y)) > 0.5) return 1;
    vec2 roof = textureLod(_SnowRoofTex, at.xy + 0.5, 0).rg;
    return 1 - roof.g * clamp((at.z - roof.r) / cube.z * 2 - 0.8, 0, 1);            // from 0.4 to 0.9 metres below
}

// How much snow lies on what faces a way, if it comes down there. Grown: 1 for what grows, where it comes later.
float snowOn(vec3 place, vec3 n, float grown) {
    float snow = light._SnowTransition.x;
    float early = patchesAt(place.xz) * 0.25 + patchesAt(place.zx * 4.7) * 0.15 + mix(light._SnowTerrainBlend.x, light._SnowGrassBlend.x, grown);
    return smoothstep(0, 0.2, n.y * 0.8 + early * (1.3 - snow) - mix(1.2, 0.35, snow));
}
vec3 snowed(vec3 colour, float lies) { return mix(colour, vec3(0.9, 0.95, 1) * light._SnowBrightness.x, lies); }

// The light that a surface of a colour sends back: rain makes it dark and bright with what it mirrors, snow lies on what faces up.
vec3 litAt(vec3 colour, vec3 place, vec3 normal, float grown) {
    vec3 n = normalize(normal), lit = lightAt(place, n);        // worked out in one place: drivers put every call in anew
#ifndef SKINNED
    float wet = light._isRain.x * light._RainMaskIntensity.x;
    if (light._SnowTransition.x > 0) {
        float lies = snowOn(place, n, grown);
        if (lies > 0) lies *= fallsOn(place);
        colour = snowed(colour, lies);
        wet *= 1 - lies;
    }
    if (wet > 0 && n.y > -0.2) {
        wet *= fallsOn(place);
        // From slopes it runs off, and soft ground drinks most of it.
        vec3 ray = place - camera.position;
        float away = length(ray), up = smoothstep(0.75, 0.98, n.y);
        vec2 puddle = n.y > 0.95 ? puddlesAt(place.xz, 0.08 * grown) * (smoothstep(0.95, 0.99, n.y) * smoothstep(70, 15, away)) : vec2(0);
        float stands = puddle.x;
        ray /= away;
        vec2 slope = up > 0 ? ringsAt(place.xz) * (0.8 * up) : vec2(0);
        vec3 skin = normalize(n + vec3(slope.x, 0, slope.y)), way = reflect(ray, skin);
        float mirror = min(wet * (0.1 + 1.1 * pow(1 - max(dot(skin, -ray), 0), 3)) * mix(0.12, 1, stands) * mix(0.25, 1, up), 0.85);
        if (up < 1 && away < 25 && light._RainFlowRange.x > 0) mirror += runsDown(place, n, away) * wet * light._RainFlowRange.x * (1 - up) * (1 - away / 25) * 0.2;
        vec3 seen = colour * mix(1, 0.35, wet * mix(0.75, 1.2, puddle.y)) * lit;
        // A puddle is shallow: the ground shows in what it mirrors of the sky, which is darker straight above than far away.
        vec3 air = mix(light.fogColour.rgb, light.sky.rgb, clamp(way.y * 1.5, 0, 1));
        vec3 shine = worldMirroredAt(place, slope * 0.04, mix(air, air * 0.6 + seen * 0.5, stands)) * (light._RainColor.rgb * 0.0395);         // (4, 4, 4) leaves it as it is
        float clear = mix(0.3, 1, stands), sharp = mix(30, 900, stands);          // rough ground scatters lamps
        for (int i = 0; i < int(light.lampCount.x); i++) shine += clear * light.lamps[i * 2 + 1].rgb * glintOf(light.lamps[i * 2].xyz - place, way, light.lamps[i * 2].w, sharp);
        for (int i = 0; i < int(light._FakerLightCount.x); i++) {
            vec4 colour = light._FakerLightColorRange[i & 7];
            shine += clear * colour.rgb * glintOf(light._FakerLightPositionIntensity[i & 7].xyz - place, way, colour.w * colour.w, sharp);
        }
        return mix(seen, shine, mirror);
    }
#endif
    return colour * lit;
}

// Fog in the colour of the air. Far things fade by one ramp; what lies low fades by the other, by how much of the low fog one looks through.
uniform sampler2D _DistanceFogTexture = black;
uniform sampler2D _HeightFogTexture = black;

vec3 inRamp(vec3 colour, vec4 ramp, float share) { return mix(colour, light.fogColour.rgb * ramp.rgb * ramp.rgb, ramp.a * share); }

vec3 foggedLow(vec3 colour, vec3 way, float away) {
    if (light._FogEndDistance.x <= 0 || light._BaseDensity.x <= 0) return colour;
    float falloff = light._DensityFalloff.x, rise = way.y * falloff, low = exp(min(-(camera.position.y - light._Height.x) * falloff, 4));
    float through = light._BaseDensity.x * low * away * (abs(rise) < 1e-3 ? 1 : (1 - exp(max(-rise, -30))) / rise), share = 1 - exp(-through);
    return share < 0.004 ? colour : inRamp(colour, textureLod(_HeightFogTexture, vec2(share, 0.5), 0), share);
}

// What lies low may have a haze of its own, however near it is.
vec3 hazed(vec3 colour, float height) {
    float least = light.HeightFog_MinHeight.x;
    return mix(colour, light.HeightFogColor.rgb, light.HeightFog_Intensity.x * (1 - smoothstep(least, max(light.HeightFog_MaxHeight.x, least + 0.01), height)));
}

// The last word of every surface: the strength and depth of the colours here, the dark round somebody blinded, and the fog.
vec3 fogged(vec3 colour, vec3 place) {
    vec3 way = place - camera.position;
    float away = length(way);
    colour *= light._FinalIntensity.x;
    if (light._Saturation.x != 0) colour = max(mix(vec3(dot(colour, vec3(0.3, 0.59, 0.11))), colour, 1 + light._Saturation.x), 0);
    if (light._BlindEnable.x > 0) {
        float far = distance(place, light._MainPlayerPos.xyz) / max(light._BlindDistance.x, 0.01);
        colour *= mix(1, light._BlindDarken.x, smoothstep(1 - clamp(light._BlindDistanceSoft.x, 0.01, 1), 1, far));
    }
    if (light.HeightFog_Intensity.x > 0) colour = hazed(colour, place.y);
    if (light._FogEndDistance.x > 0) return foggedLow(inRamp(colour, textureLod(_DistanceFogTexture, vec2(away / light._FogEndDistance.x, 0.5), 0), 1), way, away);
    if (light.fogColour.a == 0) return colour;
    float thick = away * light.fogRange.z;
    float left = light.fogColour.a == 1 ? 1 - clamp((away - light.fogRange.x) * light.fogRange.y, 0, 1) : light.fogColour.a == 2 ? exp(-thick) : exp(-thick * thick);
    return mix(light.fogColour.rgb, colour, left);
}
