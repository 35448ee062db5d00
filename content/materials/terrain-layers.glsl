// The ground of a terrain, in up to 16 layers; how much of each lies where, four maps say. Whoever includes this has their pictures: pictureOf gives colour and height.

uniform sampler2D _SplatMap0 = black;
uniform sampler2D _SplatMap1 = black;
uniform sampler2D _SplatMap2 = black;
uniform sampler2D _SplatMap3 = black;
uniform int _SplatCount = 0;
uniform vec4 _tilingOffset[16];             // repeats across the whole terrain
uniform vec4 _TintColor[16];
uniform float _TerrainHeightWeight[16];     // how sharply what stands out covers its neighbours; below 0: not at all
uniform float _TerrainHeightAOStart[16];    // between these heights of its picture it is darker: joints and cracks
uniform float _TerrainHeightAOEnd[16];
uniform float _TerrainUseOpacityAsDensityParam[16];     // the heights of its picture say where it is, too
uniform vec4 _SquareTerrainSize = vec4(1);

// Smooth, even randomness from 0 to 1, a step long: two numbers that know nothing of each other, or one.
vec2 spotsAt(vec2 place) {
    ivec2 cell = ivec2(floor(place));
    vec2 part = place - vec2(cell);
    part *= part * (3 - 2 * part);
    uvec4 h = uvec4(cell.x, cell.x + 1, cell.x, cell.x + 1) * 0x9E3779B1u ^ uvec4(cell.y, cell.y, cell.y + 1, cell.y + 1) * 0x85EBCA77u;
    h = (h ^ h >> 15u) * 0x2C1B3C6Du;
    vec4 weight = vec4(1 - part.x, part.x, 1 - part.x, part.x) * vec4(1 - part.yy, part.yy) / 65535;
    return vec2(dot(vec4(h >> 16u), weight), dot(vec4(h & 0xFFFFu), weight));
}
float spotAt(vec2 place) { return spotsAt(place).x; }

uniform float _ClipmapID;                   // the level that is baked, which is as coarse; below 0: each layer knows how coarse it may be
uniform float _SplatLod[16];
bool isBaked = false;

vec3 layerAt(int i, vec2 uv, vec2 across, vec2 up, inout float weight) {
    vec2 tile = uv * _tilingOffset[i].xy + _tilingOffset[i].zw;
    // Between the longer and the shorter side of what a pixel covers: neither flickering nor washed out.
    vec2 a = across * _tilingOffset[i].xy * _SplatSize, b = up * _tilingOffset[i].xy * _SplatSize;
    float wide = max(dot(a, a), dot(b, b)), area = abs(a.x * b.y - a.y * b.x), most = log2(_SplatSize);
    float lod = 0.5 * log2(max(max(area, wide / 64), 1e-8));
    float least = !isBaked ? 0 : _ClipmapID < 0 ? _SplatLod[i] : _ClipmapID;
    lod = clamp(lod + max(0, lod - 1), min(least, most), most);         // far ground is calm
    vec4 c = pictureOf(i, tile, lod);
    // Stones and tufts stand back behind whoever walks there: here more, there less.
    if (lod < most) c.rgb = mix(pictureOf(i, vec2(0.5), most).rgb, c.rgb, 0.35 + 0.4 * spotAt(uv * _SquareTerrainSize.xz / 5.3));
    weight *= exp2((c.a - 0.5) * max(_TerrainHeightWeight[i], 0) * 14) * mix(1, c.a, _TerrainUseOpacityAsDensityParam[i]);
    if (_TerrainHeightAOEnd[i] > _TerrainHeightAOStart[i]) c.rgb *= mix(0.6, 1, smoothstep(_TerrainHeightAOStart[i], _TerrainHeightAOEnd[i], c.a));
    return toLinear(c.rgb) * _TintColor[i].rgb;
}

vec4 coverAt(int first, vec2 uv) {
    return first == 0 ? textureLod(_SplatMap0, uv, 0) : first == 4 ? textureLod(_SplatMap1, uv, 0) : first == 8 ? textureLod(_SplatMap2, uv, 0) : textureLod(_SplatMap3, uv, 0);
}

// Where the pattern of the layers is laid on: from above, or from the side. Its place, what a pixel covers of it, and the wide spots of light and warmth over it.
struct Pattern { vec2 at, across, up, wide, middle, small; vec3 tone; };

Pattern fromAbove(vec2 uv, vec2 across, vec2 up) {
    vec2 metres = uv * _SquareTerrainSize.xz;
    return Pattern(uv, across, up, metres / 47, metres.yx / 13, metres / 4.1, vec3(0.3, 0.2, 0.12));
}

// The maps have a point every few metres: borders wander a little, or one would see their corners.
vec2 wanderAt(vec2 uv) {
    vec2 metres = uv * _SquareTerrainSize.xz;
    return spotsAt(metres / 2.3) + 0.5 * spotsAt(metres / 0.8) - 0.75;
}

// So that nobody sees the layers repeat.
vec3 toneOf(Pattern by) { return 1 + (spotAt(by.wide) + 0.7 * spotAt(by.middle) + 0.4 * spotAt(by.small) - 1.05) * by.tone; }

int strongest = 0;                          // of the layers that were blended last

// The colour of the ground at a place from 0 to 1. Most places have one layer or two, which take their turns: where no graphics card skips what isn't there, all would count in each pixel.
vec3 groundAt(vec2 uv, vec2 wander, Pattern by) {
    vec3 sum = vec3(0);
    float all = 0, most = 0;
    uv += wander * 2.2 / _SquareTerrainSize.xz;
    uvec4 covers = uvec4(packUnorm4x8(textureLod(_SplatMap0, uv, 0)), packUnorm4x8(textureLod(_SplatMap1, uv, 0)), 0u, 0u);
    if (_SplatCount > 8) covers.zw = uvec2(packUnorm4x8(textureLod(_SplatMap2, uv, 0)), packUnorm4x8(textureLod(_SplatMap3, uv, 0)));
    uint left = 0u;
    for (int i = 0; i < 16; i++) if ((covers[i / 4] >> i % 4 * 8 & 255u) > 1u) left |= 1u << i;
    left &= (1u << _SplatCount) - 1u;           // a map that isn't there is black, and black is solid
    for (; left != 0u; left &= left - 1u) {
        int i = findLSB(left);
        float cover = float(covers[i / 4] >> i % 4 * 8 & 255u) / 255, weight = cover * cover * cover;        // maps are coarse: their soft edges become clear ones
        vec3 colour = layerAt(i, by.at, by.across, by.up, weight);
        sum += colour * weight;
        all += weight;
        if (weight > most) strongest = i;
        most = max(most, weight);
    }
    return (all > 0 ? sum / all : vec3(0.35)) * toneOf(by);
}

varying vec2 ground;                        // metres on the terrain

// Baking: a piece of the ground fills its place in a level, in the colours of a screen.
uniform vec4 patchScale = vec4(96);         // how wide a level is; last: where the terrain begins
#ifdef engine_VERTEX
uniform vec4 patchScaleOffset;              // size and corner of the piece, in the world
uniform mat4 _DownViewMatrix;
uniform mat4 _DownProjectionMatrix;

vec4 bakePlace() {
    vec2 at = vertexPosition.xz * patchScaleOffset.xy + patchScaleOffset.zw;
    ground = at - patchScale.zw;
    vec4 clip = _DownProjectionMatrix * _DownViewMatrix * vec4(at.x, 50, at.y, 1);
    return vec4(clip.xy, 0.5, 1);           // between the near and the far plane, whichever way depth runs
}
#else
uniform mat4 _ObjectToWorldMatrix;
uniform sampler2D _SlopeMap = grey;

vec3 normalAt(vec2 uv) {
    vec2 slope = texture(_SlopeMap, uv).rg * 2 - 1;
    float tall = _ObjectToWorldMatrix[1].y / _ObjectToWorldMatrix[0].x;
    return normalize(vec3(slope.x * tall, sqrt(max(1 - dot(slope, slope), 0.01)), slope.y * tall));
}

uniform vec4 _BakeSteps;                    // of the target's colours; scattered, so that they leave no bands

vec4 baked() {
    vec2 uv = ground / _SquareTerrainSize.xz;
#ifdef _ALL_BAKED
    // Steep ground in even colours, for its pattern is laid on from the side. The last number says that it is steep, and whose pattern it has.
    vec2 wander = wanderAt(uv);
    bool isSteep = length(normalAt(uv).xz) + 0.1 * wander.x > 0.7;
    Pattern even = Pattern(uv, vec2(1), vec2(1), vec2(0), vec2(0), vec2(0), vec3(0)), sharp = fromAbove(uv, dFdx(uv) * 0.7, dFdy(uv) * 0.7);
    return vec4(toGamma(groundAt(uv, wander, isSteep ? even : sharp)), isSteep ? 0.5 + strongest / 32.0 : 0);
#else
    isBaked = true;
    float scatter = scattered() - 0.5;
    return vec4(toGamma(groundAt(uv, wanderAt(uv), fromAbove(uv, dFdx(uv), dFdy(uv)))) + scatter * _BakeSteps.rgb, 1);
#endif
}
#endif

#pass Forward
varying vec3 place;
varying vec4 area;                          // of the patch: its middle, its level
#vertex
uniform sampler2D _HeightMap = black;
uniform int _PatchQuadNum = 8;
uniform float _QuadSize = 1;
uniform mat4 _ObjectToWorldMatrix;
uniform vec4 _TerrainLightmapST;
#ifdef _SSBO_SUPPORTED
readonly buffer PatchList { uint patchWords[]; };
#else
uniform vec4 _PatchPosition[511];           // middle and level
uniform vec4 _PatchLODTrans[511];           // how much coarser the ground is beyond the edges at -x, -z, +x and +z
#endif

void main() {
#ifdef _SSBO_SUPPORTED
    uint at = uint(instanceNumber) * 7u;
    area = vec4(uintBitsToFloat(patchWords[at]), uintBitsToFloat(patchWords[at + 1u]), patchWords[at + 2u], 0);
    ivec4 coarser = ivec4(patchWords[at + 3u], patchWords[at + 4u], patchWords[at + 5u], patchWords[at + 6u]);
#else
    area = _PatchPosition[instanceNumber];
    ivec4 coarser = ivec4(_PatchLODTrans[instanceNumber]);
#endif
    // Corners on an edge to coarser ground move onto the corners there, so that nothing gapes.
    int side = _PatchQuadNum;
    ivec2 corner = ivec2(vertexPosition.xz + float(side) * 0.5 + 0.5);
    if (corner.x == 0) corner.y &= -1 << coarser.x; else if (corner.x == side) corner.y &= -1 << coarser.z;
    if (corner.y == 0) corner.x &= -1 << coarser.y; else if (corner.y == side) corner.x &= -1 << coarser.w;
    ground = clamp(area.xy + (vec2(corner) - float(side) * 0.5) * _QuadSize * exp2(area.z), vec2(0), _SquareTerrainSize.xz);
    vec2 pixels = vec2(textureSize(_HeightMap, 0));
    float height = textureLod(_HeightMap, (ground / _SquareTerrainSize.xz * (pixels - 1) + 0.5) / pixels, 0).r * _SquareTerrainSize.y;
    place = (_ObjectToWorldMatrix * vec4(ground.x, height, ground.y, 1)).xyz;
#ifdef LIGHTMAP
    engine_LightmapUv = ground / _SquareTerrainSize.xz * _TerrainLightmapST.xy + _TerrainLightmapST.zw;
#endif
    gl_Position = toClip(place);
}
#fragment
uniform sampler2D _TerrainHoleMap = white;
uniform sampler2D _ClipmapVTs0 = black;
uniform sampler2D _ClipmapVTs1 = black;
uniform sampler2D _ClipmapVTs2 = black;
uniform sampler2D _ClipmapVTs3 = black;
uniform sampler2D _HorizonTex = black;
uniform vec4 _ClipmapLTRBs[4];              // what each level shows, in the world
uniform float _RVTSize = 1;
uniform int _ClipmapCount = 0;
#ifdef _SIMPLE_RVT
const int levels = 1;
#else
#define levels _ClipmapCount
#endif
uniform vec4 WorldLodParams = vec4(1);      // sides of a patch and of a node of the coarsest level
uniform int _MaxLOD = 0;

vec3 levelAt(int level, vec2 at) {
    vec2 uv = at / (patchScale.x * exp2(float(level)));
    vec3 c = (level == 0 ? textureLod(_ClipmapVTs0, uv, 0) : level == 1 ? textureLod(_ClipmapVTs1, uv, 0) : level == 2 ? textureLod(_ClipmapVTs2, uv, 0) : textureLod(_ClipmapVTs3, uv, 0)).rgb;
#ifdef ENABLE_BAKE_DEBUG
    c *= vec3(level == 0 || level == 3 ? 1.3 : 0.6, level == 1 || level == 3 ? 1.3 : 0.6, level == 2 ? 1.5 : 0.6);
#endif
    return toLinear(c);
}

// From 1 in a level to 0 at its edge.
float insideOf(int level, vec2 at) {
    vec4 shown = _ClipmapLTRBs[level];
    vec2 left = min(at - shown.xy, shown.zw - at) / (patchScale.x * exp2(float(level)) * 0.08);
    return clamp(min(left.x, left.y), 0, 1);
}

// Steep ground has its pattern from the side, at its own height: from above it would be drawn out down the slope. Its stones are large and lie flat, in layers that aren't quite level.
Pattern fromSide(bool isAlongZ, vec3 across, vec3 up) {
    vec2 size = _SquareTerrainSize.xz * vec2(2.6, 1.5), at = isAlongZ ? place.zy : place.xy;
    float high = place.y + 1.5 * (sin(place.x / 19) + sin(place.z / 23)), calm = 1 + 7 * smoothstep(35, 110, length(place - camera.position));
    return Pattern(at / size, (isAlongZ ? across.zy : across.xy) / size * calm, (isAlongZ ? up.zy : up.xy) / size * calm,
        vec2((place.x + place.z) / 61, high / 3.7), vec2((place.x - place.z) / 23, high / 1.1), at / 4.1, vec3(0.34, 0.31, 0.28));
}

#ifdef _ALL_BAKED
uniform sampler2D _BakedGround = grey;      // levels in three rows of four, each twice as wide as the one before
uniform vec4 _BakedMiddle;                  // of the levels, in metres on the terrain; then the width of the finest, and the pixels along a side of each
uniform float _BakedLast;                   // the level that has the whole land
uniform vec4 _BakedReach[3];                // of each other level: ten by the metres that it reaches. On the last tenth it gives way to the next one

vec4 levelAt(float level) {
    float row = floor(level / 4);
    vec2 pixel = fract(ground / (_BakedMiddle.z * exp2(level))) * _BakedMiddle.w - 0.5, part = fract(pixel);
    pixel += part * part * (3 - 2 * part) - part;           // crisper than an even way from one to the next
    return textureLod(_BakedGround, (vec2(level - 4 * row, row) + (clamp(pixel, 0, _BakedMiddle.w - 1) + 0.5) / _BakedMiddle.w) / vec2(4, 3), 0);
}

// Of the two levels that are about as fine as the pixels, or the finest that are there. What a cliff's stones add to its even colour is seen from the side.
vec3 colourAt(vec2 uv, vec3 normal) {
    vec3 across = dFdx(place), up = dFdy(place);
    vec2 away = abs(ground - _BakedMiddle.xy);
    float wide = max(dot(across.xz, across.xz), dot(up.xz, up.xz)), area = abs(across.x * up.z - across.z * up.x), far = max(away.x, away.y);
    vec4 beyond = clamp(far * _BakedReach[0] - 9, 0, 1) + clamp(far * _BakedReach[1] - 9, 0, 1) + clamp(far * _BakedReach[2] - 9, 0, 1);
    float seen = 0.5 * log2(max(max(area, wide / 64), 1e-9)) - log2(_BakedMiddle.z / _BakedMiddle.w) - 0.4;
    float level = clamp(seen, dot(beyond, vec4(1)), _BakedLast), finer = floor(level);
    vec4 even = mix(levelAt(finer), levelAt(min(finer + 1, _BakedLast)), level - finer);

    int i = int(clamp(even.a * 32 - 15.5, 0, 15));
    float alongZ = smoothstep(-0.12, 0.12, abs(normal.x) - abs(normal.z)), weight = 1;
    Pattern x = fromSide(false, across, up), z = fromSide(true, across, up);
    vec3 stones = mix(layerAt(i, x.at, x.across, x.up, weight) * toneOf(x), layerAt(i, z.at, z.across, z.up, weight) * toneOf(z), alongZ);
    stones /= toLinear(pictureOf(i, vec2(0.5), log2(_SplatSize)).rgb) * _TintColor[i].rgb;
    return toLinear(even.rgb) * mix(vec3(1), stones, clamp(even.a * 4 - 1, 0, 1));
}
#else
// Baked ground as far as it reaches and is as fine as the pixels; what is seen closer, is steep or lies beyond is blended here.
vec3 colourAt(vec2 uv, vec3 normal) {
    vec3 across = dFdx(place), up = dFdy(place);
    // The slopes are smoothed, which hides how steep the foot of a cliff is. On lesser slopes one would see the corners of faces.
    vec3 face = normalize(cross(across, up));
    vec2 size = _SquareTerrainSize.xz, wander = wanderAt(uv);
    float wide = max(dot(across.xz, across.xz), dot(up.xz, up.xz)), area = abs(across.x * up.z - across.z * up.x);
    float seen = 0.5 * log2(max(max(area, wide / 64), 1e-9)), lod = seen - log2(patchScale.x / _RVTSize);
    float steep = max(length(normal.xz), length(face.xz) - 0.12), even = 1 - smoothstep(0.6, 0.8, steep), left = 1;
    vec3 colour = vec3(0);
    for (int level = 0; level < levels && left > 0; level++) {
        float part = left * even * insideOf(level, place.xz) * clamp(level + 1.5 - max(lod, 0), 0, 1) * clamp(lod + 1.3 - level, 0, 1);
        if (part > 0) colour += levelAt(level, place.xz) * part;
        left -= part;
    }
#ifdef _HORIZONVIEW
    float far = left * even * clamp(seen + 1.3 - log2(size.x / textureSize(_HorizonTex, 0).x), 0, 1);
    if (far > 0) colour += toLinear(textureGrad(_HorizonTex, uv, across.xz / size, up.xz / size).rgb) * far;
    left -= far;
#endif
    if (left <= 0) return colour;
    // Where a cliff turns from one side to the other, both patterns are seen.
    bool isSteep = steep + 0.1 * wander.x > 0.7;
    float alongZ = isSteep ? smoothstep(-0.12, 0.12, abs(normal.x) - abs(normal.z) + 0.1 * wander.y) : 0;
    for (int side = 0; side < 2; side++) {
        float part = left * (side == 0 ? 1 - alongZ : alongZ);
        if (part > 0) colour += groundAt(uv, wander, isSteep ? fromSide(side == 1, across, up) : fromAbove(uv, across.xz / size, up.xz / size)) * part;
    }
    return colour;
}
#endif

// Cliffs are hewn: they have blocks, of which each looks its own way. In three dimensions, so that there is no seam where a cliff turns.
vec3 hewn(vec3 normal, inout vec3 colour) {
    const vec3 size = vec3(4.6, 2.5, 4.6);
    float covers = max(length(dFdx(place)), length(dFdy(place))) / size.y;
    float share = smoothstep(0.55, 0.75, length(normal.xz)) * (1 - smoothstep(0.25, 0.8, covers));
    if (share <= 0) return normal;
    vec3 at = place / size + 0.8 * sin(place.yzx * 0.11 + sin(place.zxy * 0.07)), cell = floor(at - 0.5), own = vec3(0);
    float nearest = 9;
    for (int i = 0; i < 8; i++) {
        vec3 other = cell + vec3(i & 1, i >> 1 & 1, i >> 2);
        uvec3 h = uvec3(ivec3(other)) * uvec3(0x9E3779B1u, 0x85EBCA77u, 0xC2B2AE3Du);
        uint mixed = h.x ^ h.y ^ h.z;
        mixed = (mixed ^ mixed >> 15u) * 0x2C1B3C6Du;
        mixed ^= mixed >> 12u;
        vec3 chance = vec3(mixed & 1023u, mixed >> 10u & 1023u, mixed >> 20u & 1023u) / 511.5 - 1, way = other + 0.5 + 0.4 * chance - at;
        float far = dot(way, way);
        if (far < nearest) { nearest = far; own = chance; }
    }
    colour *= 1 + 0.1 * share * own.y;
    return normalize(normal + own * (0.18 * share));
}

#ifdef _LAYER_SURFACE
// What light does on the layers: only for grounds that have one which shines or is rough.
uniform float _TerrainNormalPower[16];
uniform float _TerrainNormalScale[16];
uniform float _TerrainMetallic[16];
uniform float _TerrainSmoothness[16];
uniform float _TerrainSpecular[16];
uniform float _TerrainHasMask[16];          // its own picture says it, in place of the numbers

// The slope of what stands out, then shine and metal.
vec4 surfaceAt(vec2 uv, float lod) {
    vec4 sum = vec4(0);
    float all = 1e-4;
    for (int first = 0; first < _SplatCount; first += 4) {
        vec4 cover = coverAt(first, uv);
        for (int k = 0; k < 4; k++) {
            int i = first + k;
            float weight = cover[k] * cover[k] * cover[k];
            if (weight < 0.001) continue;
            vec2 tile = uv * _tilingOffset[i].xy + _tilingOffset[i].zw;
            vec3 mask = _TerrainHasMask[i] > 0 ? maskOf(i, tile, lod) : vec3(_TerrainMetallic[i], max(_TerrainSmoothness[i], _TerrainSpecular[i]), 0);
            sum += vec4(slopeOf(i, tile, lod) * (_TerrainNormalPower[i] * _TerrainNormalScale[i]), mask.g * (1 - mask.b), mask.r) * weight;
            all += weight;
        }
    }
    return sum / all;
}
#endif

#include "sun-depth.glsl"

uniform float _SeaLevel = -10000;           // a height in the world

// The sea wets the foot of cliffs, and foams there: one sees that they stand in it, also from afar.
vec3 washed(vec3 colour, inout vec3 normal) {
    float steep = smoothstep(0.5, 0.75, length(normal.xz)), foam = 0.35 + 0.005 * distance(place, camera.position);
    float high = (place.y - _SeaLevel) / foam + 0.3 * sin(place.x * 0.4 + camera.time) * sin(place.z * 0.5 - camera.time * 0.7);
    colour *= 1 - 0.6 * steep * smoothstep(3.4, 1.6, high);
    steep *= smoothstep(1.2, 0.8, high);
    normal = mix(normal, vec3(0, 1, 0), steep);         // foam lies flat: it is bright in the shade of its cliff, too
    return mix(colour, vec3(0.95, 1, 0.98), steep);
}

void main() {
    vec2 uv = ground / _SquareTerrainSize.xz;
#ifdef _ALPHATEST_ON
    if (texture(_TerrainHoleMap, uv).r < 0.5) discard;
#endif
    vec3 normal = normalAt(uv), colour = colourAt(uv, normal);
    normal = hewn(normal, colour);
    colour = washed(colour, normal);
    keptOff = keptOffAt(place, normal);
#ifdef ENABLE_MIP_DEBUG
    colour *= fract(vec3(0.9, 0.37, 0.61) * (area.z + 1)) * 2;
#endif
#ifdef ENABLE_PATCH_DEBUG
    colour *= 0.5 + fract(dot(area.xy, vec2(0.3711, 0.2173)));
#endif
#ifdef ENABLE_NODE_DEBUG
    colour *= 0.5 + fract(dot(floor(area.xy / (WorldLodParams.y * exp2(area.z - float(_MaxLOD)))), vec2(0.3711, 0.2173)));
#endif
#ifdef _LAYER_SURFACE
    float covered = max(length(dFdx(place)), length(dFdy(place))) * _SplatSize * _tilingOffset[0].x / _SquareTerrainSize.x;
    vec4 surface = surfaceAt(uv, clamp(log2(max(covered, 1e-4)), 0, log2(_SplatSize))) * (1 - smoothstep(0.6, 0.8, length(normal.xz)));
    normal = normalize(normal + vec3(surface.x, 0, surface.y));
    vec3 ray = normalize(place - camera.position), mirrored = mirroredAt(reflect(ray, normal)) * mix(vec3(1), colour, clamp(surface.w, 0, 1));
    colour = mix(litAt(colour, place, normal, 1), mirrored, clamp(surface.z, 0, 1) * mix(0.15, 1, pow(1 - max(dot(normal, -ray), 0), 4)));
#else
    colour = litAt(colour, place, normal, 1);
#endif
    pixel = vec4(fogged(colour, place), 1);
}

#pass Bake
#cull off
#depth always off
#vertex
void main() { gl_Position = bakePlace(); }
#fragment
void main() { pixel = baked(); }

// The same for more layers.
#pass 16LayersBake
#cull off
#depth always off
#vertex
void main() { gl_Position = bakePlace(); }
#fragment
void main() { pixel = baked(); }

// The boxes that patches and nodes are chosen by, as wires; for developers.
#pass Bounds
#cull off
uniform int _BoundsOfNodes = 0;
varying vec3 corner;
#vertex
readonly buffer PatchBoundsList { vec4 boxes[]; };

void main() {
    int at = instanceNumber * 4 + _BoundsOfNodes * 2;
    corner = vertexPosition * 2;
    gl_Position = toClip(boxes[at].xyz + corner * boxes[at + 1].xyz);
}
#fragment
void main() {
    vec3 isEdge = step(1 - fwidth(corner) * 1.5, abs(corner));
    if (isEdge.x + isEdge.y + isEdge.z < 2) discard;
    pixel = _BoundsOfNodes == 1 ? vec4(1, 0.45, 0.1, 1) : vec4(0.2, 0.8, 1, 1);
}
