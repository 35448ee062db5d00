#shader Base/GPUDrivenTerrainAtlas
#keyword _SSBO_SUPPORTED ENABLE_MIP_DEBUG ENABLE_PATCH_DEBUG ENABLE_NODE_DEBUG _ALPHATEST_ON LIGHTMAP_ON ENABLE_BAKE_DEBUG CLIPMAP_AS_MIPMAP _HORIZONVIEW
// The ground of a terrain. Up to 16 layers lie side by side in an atlas, four in a row; how much of each lies where, four maps say.

uniform sampler2D _SplatAtlas = grey;
uniform sampler2D _SplatMap0 = black;
uniform sampler2D _SplatMap1 = black;
uniform sampler2D _SplatMap2 = black;
uniform sampler2D _SplatMap3 = black;
uniform int _SplatCount = 0;
uniform float _SplatSize = 128;             // pixels a side of a layer
uniform vec4 _tilingOffset[16];             // repeats across the whole terrain
uniform vec4 _TintColor[16];
uniform float _TerrainHeightWeight[16];     // how sharply what stands out covers its neighbours
uniform vec4 _SquareTerrainSize = vec4(1);

// Smooth, even randomness from 0 to 1, a step long.
float spotAt(vec2 place) {
    ivec2 cell = ivec2(floor(place));
    vec2 part = place - vec2(cell);
    part *= part * (3 - 2 * part);
    uvec4 h = uvec4(cell.x, cell.x + 1, cell.x, cell.x + 1) * 0x9E3779B1u ^ uvec4(cell.y, cell.y, cell.y + 1, cell.y + 1) * 0x85EBCA77u;
    h = (h ^ h >> 15u) * 0x2C1B3C6Du;
    vec4 c = vec4(h >> 16u) / 65535;
    return mix(mix(c.x, c.y, part.x), mix(c.z, c.w, part.x), part.y);
}

vec3 layerAt(int i, vec2 uv, vec2 across, vec2 up, inout float weight) {
    vec2 tile = uv * _tilingOffset[i].xy + _tilingOffset[i].zw;
    // Between the longer and the shorter side of what a pixel covers: neither flickering nor washed out.
    vec2 a = across * _tilingOffset[i].xy * _SplatSize, b = up * _tilingOffset[i].xy * _SplatSize;
    float wide = max(dot(a, a), dot(b, b)), area = abs(a.x * b.y - a.y * b.x), most = log2(_SplatSize);
    float lod = 0.5 * log2(max(max(area, wide / 64), 1e-8));
    lod = clamp(lod + max(0, lod - 1), 0, most);           // far ground is calm
    float inset = min(0.5, 0.5 * exp2(ceil(lod)) / _SplatSize);
    // At the edge of a tile half of the next one shows, or there would be lines on slopes.
    vec2 cell = vec2(i % 4, i / 4), within = fract(tile), at = clamp(within, inset, 1 - inset), over = (within - at) / inset;
    vec4 c = textureLod(_SplatAtlas, (cell + at) / 4, lod);
    if (over.x != 0) c = mix(c, textureLod(_SplatAtlas, (cell + vec2(1 - at.x, at.y)) / 4, lod), abs(over.x) * 0.5);
    if (over.y != 0) c = mix(c, textureLod(_SplatAtlas, (cell + vec2(at.x, 1 - at.y)) / 4, lod), abs(over.y) * 0.5);
    // Stones and tufts stand back behind whoever walks there: here more, there less.
    vec3 plain = textureLod(_SplatAtlas, (cell + 0.5) / 4, most).rgb;
    c.rgb = mix(plain, c.rgb, 0.35 + 0.4 * spotAt(uv * _SquareTerrainSize.xz / 5.3));
    weight *= exp2((c.a - 0.5) * _TerrainHeightWeight[i] * 14);
    return toLinear(c.rgb) * _TintColor[i].rgb;
}

// The colour of the ground at a place from 0 to 1, with what a pixel covers there.
vec3 groundAt(vec2 uv, vec2 across, vec2 up) {
    vec3 sum = vec3(0);
    float all = 0;
    for (int first = 0; first < _SplatCount; first += 4) {
        vec4 cover = first == 0 ? textureLod(_SplatMap0, uv, 0) : first == 4 ? textureLod(_SplatMap1, uv, 0) : first == 8 ? textureLod(_SplatMap2, uv, 0) : textureLod(_SplatMap3, uv, 0);
        for (int i = 0; i < 4; i++) {
            if (cover[i] < 0.004) continue;
            float weight = cover[i] * cover[i] * cover[i];          // maps are coarse: their soft edges become clear ones
            vec3 colour = layerAt(first + i, uv, across, up, weight);
            sum += colour * weight;
            all += weight;
        }
    }
    // Wide spots of light and warmth, so that nobody sees the layers repeat.
    vec2 spots = uv * _SquareTerrainSize.xz;
    float tone = spotAt(spots / 47) + 0.7 * spotAt(spots.yx / 13) + 0.4 * spotAt(spots / 4.1) - 1.05;
    return (all > 0 ? sum / all : vec3(0.35)) * (1 + tone * vec3(0.3, 0.2, 0.12));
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
uniform vec4 _BakeSteps;                    // of the target's colours; scattered, so that they leave no bands

vec4 baked() {
    vec2 uv = ground / _SquareTerrainSize.xz;
    float scatter = fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715)))) - 0.5;
    return vec4(toGamma(groundAt(uv, dFdx(uv), dFdy(uv))) + scatter * _BakeSteps.rgb, 1);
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
uniform mat4 _ObjectToWorldMatrix;
uniform sampler2D _SlopeMap = grey;
uniform sampler2D _TerrainHoleMap = white;
uniform sampler2D _ClipmapVTs0 = black;
uniform sampler2D _ClipmapVTs1 = black;
uniform sampler2D _ClipmapVTs2 = black;
uniform sampler2D _ClipmapVTs3 = black;
uniform sampler2D _HorizonTex = black;
uniform vec4 _ClipmapLTRBs[4];              // what each level shows, in the world
uniform float _RVTSize = 1;
uniform int _ClipmapCount = 0;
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

// Baked ground as far as it reaches and is as fine as the pixels; what lies under the feet or beyond is blended here.
vec3 colourAt(vec2 uv, vec2 at) {
    vec2 across = dFdx(at), up = dFdy(at), uvAcross = dFdx(uv), uvUp = dFdy(uv);
    float wide = max(dot(across, across), dot(up, up)), area = abs(across.x * up.y - across.y * up.x);
    float lod = 0.5 * log2(max(max(area, wide / 64), 1e-9)) - log2(patchScale.x / _RVTSize);
    vec3 colour = vec3(0);
    float near = _ClipmapCount > 0 ? clamp(-0.3 - lod, 0, 1) : 0, left = 1 - near;
    for (int level = 0; level < _ClipmapCount && left > 0; level++) {
        float part = left * insideOf(level, at) * clamp(level + 1.5 - max(lod, 0), 0, 1);
        if (part > 0) colour += levelAt(level, at) * part;
        left -= part;
    }
#ifdef _HORIZONVIEW
    if (left > 0) colour += toLinear(texture(_HorizonTex, uv).rgb) * left;
    left = 0;
#endif
    return left + near > 0 ? colour + groundAt(uv, uvAcross, uvUp) * (left + near) : colour;
}

void main() {
    vec2 uv = ground / _SquareTerrainSize.xz;
#ifdef _ALPHATEST_ON
    if (texture(_TerrainHoleMap, uv).r < 0.5) discard;
#endif
    vec2 slope = texture(_SlopeMap, uv).rg * 2 - 1;
    float tall = _ObjectToWorldMatrix[1].y / _ObjectToWorldMatrix[0].x;
    vec3 normal = normalize(vec3(slope.x * tall, sqrt(max(1 - dot(slope, slope), 0.01)), slope.y * tall));
    vec3 colour = colourAt(uv, place.xz);
#ifdef ENABLE_MIP_DEBUG
    colour *= fract(vec3(0.9, 0.37, 0.61) * (area.z + 1)) * 2;
#endif
#ifdef ENABLE_PATCH_DEBUG
    colour *= 0.5 + fract(dot(area.xy, vec2(0.3711, 0.2173)));
#endif
#ifdef ENABLE_NODE_DEBUG
    colour *= 0.5 + fract(dot(floor(area.xy / (WorldLodParams.y * exp2(area.z - float(_MaxLOD)))), vec2(0.3711, 0.2173)));
#endif
    pixel = vec4(fogged(litAt(colour, place, normal, 1), place), 1);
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
