#shader Base/GPUDrivenTerrainAtlas
#keyword _SSBO_SUPPORTED ENABLE_MIP_DEBUG ENABLE_PATCH_DEBUG ENABLE_NODE_DEBUG _ALPHATEST_ON LIGHTMAP_ON ENABLE_BAKE_DEBUG CLIPMAP_AS_MIPMAP _SIMPLE_RVT _HORIZONVIEW _LAYER_SURFACE _ALL_BAKED
// A terrain whose layers lie side by side in an atlas, four in a row.

uniform sampler2D _SplatAtlas = grey;
uniform float _SplatSize = 128;             // pixels a side of a layer

#ifdef _ALL_BAKED
uniform sampler2DArray _SplatLayers = grey;             // the same pictures, each alone
vec4 pictureOf(int i, vec2 tile, float lod) { return textureLod(_SplatLayers, vec3(tile, i), lod); }
#else
vec4 pictureOf(int i, vec2 tile, float lod) {
    float inset = min(0.5, 0.5 * exp2(ceil(lod)) / _SplatSize);
    // At the edge of a tile half of the next one shows, or there would be lines on slopes.
    vec2 cell = vec2(i % 4, i / 4), within = fract(tile), at = clamp(within, inset, 1 - inset), over = (within - at) / inset;
    vec4 c = textureLod(_SplatAtlas, (cell + at) / 4, lod);
    if (over.x != 0) c = mix(c, textureLod(_SplatAtlas, (cell + vec2(1 - at.x, at.y)) / 4, lod), abs(over.x) * 0.5);
    if (over.y != 0) c = mix(c, textureLod(_SplatAtlas, (cell + vec2(at.x, 1 - at.y)) / 4, lod), abs(over.y) * 0.5);
    return c;
}
#endif

// Only colours and heights are there: these say how rough it is, and that what stands out shines.
vec2 slopeOf(int i, vec2 tile, float lod) {
    float step = exp2(lod) / _SplatSize, here = pictureOf(i, tile, lod).a;
    return (here - vec2(pictureOf(i, tile + vec2(step, 0), lod).a, pictureOf(i, tile + vec2(0, step), lod).a)) * 3;
}
vec3 maskOf(int i, vec2 tile, float lod) { return vec3(0, pictureOf(i, tile, lod).a, 0); }

#include materials/terrain-layers.glsl
