#shader Base/GPUDrivenTerrainApart
#keyword _SSBO_SUPPORTED ENABLE_MIP_DEBUG ENABLE_PATCH_DEBUG ENABLE_NODE_DEBUG _ALPHATEST_ON LIGHTMAP_ON ENABLE_BAKE_DEBUG CLIPMAP_AS_MIPMAP _SIMPLE_RVT _HORIZONVIEW _LAYER_SURFACE _ALL_BAKED
// A terrain whose layers have textures of their own, by GPUDrivenTerrainSetter.

uniform sampler2DArray _SplatArr = grey;                // how bright it is also says how high it stands
uniform sampler2DArray _NormalArr = normal;
uniform sampler2DArray _MSEArr = black;                 // metal, smoothness, and how much of the sky is hidden
uniform float _SplatSize = 128;             // pixels a side of a layer

vec4 pictureOf(int i, vec2 tile, float lod) {
    vec3 c = textureLod(_SplatArr, vec3(tile, i), lod).rgb;
    return vec4(c, dot(c, vec3(0.333)));
}
vec2 slopeOf(int i, vec2 tile, float lod) { return textureLod(_NormalArr, vec3(tile, i), lod).rg - 0.502; }
vec3 maskOf(int i, vec2 tile, float lod) { return textureLod(_MSEArr, vec3(tile, i), lod).rgb; }

#include terrain-layers.glsl
